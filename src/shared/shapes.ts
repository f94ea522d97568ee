// Plates, tubes, rods and drums that guns and other things are cut from. Their length runs along +x, +y is up.

import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Float32BufferAttribute,
  Path,
  Quaternion,
  Shape,
  Vector2,
  Vector3,
} from 'three'

type Triple = readonly [number, number, number]
export type Point = readonly [number, number]
export type Profile = readonly Point[]
/** x and radius; an oval has its radius up and its radius across. */
export type Ring = readonly [number, number] | readonly [number, number, number]

/** The `n` points of a quadratic curve after its first. */
export function curve(n: number, a: Point, c: Point, b: Point): Point[] {
  return Array.from({ length: n }, (_, i) => {
    const t = (i + 1) / n
    const s = 1 - t
    return [
      s * s * a[0] + 2 * s * t * c[0] + t * t * b[0],
      s * s * a[1] + 2 * s * t * c[1] + t * t * b[1],
    ] as const
  })
}

/** A plate of this outline from z0 to z1. A bevel chamfers its edges; the outline stays the widest section. */
export function extrude(
  profile: Profile,
  z0: number,
  z1: number,
  bevel = 0,
  holes: Profile[] = [],
): BufferGeometry {
  const shape = new Shape(profile.map(([x, y]) => new Vector2(x, y)))
  for (const hole of holes) shape.holes.push(new Path(hole.map(([x, y]) => new Vector2(x, y))))
  const geometry = new ExtrudeGeometry(shape, {
    depth: z1 - z0 - 2 * bevel,
    curveSegments: 1,
    bevelEnabled: bevel > 0,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelOffset: -bevel,
    bevelSegments: 1,
  })
  return geometry.translate(0, 0, z0 + bevel)
}

/** Rings of `n` vertices along x, closed at both ends; `flat` turns a face up in place of an edge. */
export function tube(
  rings: readonly Ring[],
  { n = 8, y = 0, z = 0, flat = true }: { n?: number; y?: number; z?: number; flat?: boolean } = {},
): BufferGeometry {
  const positions: number[] = []
  for (const [x, up, across = up] of rings) {
    for (let k = 0; k < n; k++) {
      const a = (2 * Math.PI * k) / n + (flat ? Math.PI / n : 0)
      positions.push(x, y + up * Math.cos(a), z + across * Math.sin(a))
    }
  }
  const index: number[] = []
  for (let i = 0; i + 1 < rings.length; i++) {
    for (let k = 0; k < n; k++) {
      const [a, b] = [i * n + k, i * n + ((k + 1) % n)]
      index.push(a, b, b + n, a, b + n, a + n)
    }
  }
  const last = (rings.length - 1) * n
  for (let k = 1; k + 1 < n; k++) index.push(0, k + 1, k, last, last + k, last + k + 1)
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
  geometry.setIndex(index)
  return geometry
}

/** A round bar between two points. */
export function rod(a: Triple, b: Triple, radius: number, n = 6): BufferGeometry {
  const from = new Vector3(...a)
  const to = new Vector3(...b).sub(from)
  const bar = tube(
    [
      [0, radius],
      [to.length(), radius],
    ],
    { n, flat: false },
  )
  const turn = new Quaternion().setFromUnitVectors(new Vector3(1, 0, 0), to.normalize())
  return bar.applyQuaternion(turn).translate(...a)
}

export function box(x0: number, x1: number, y0: number, y1: number, z0: number, z1: number): BufferGeometry {
  return new BoxGeometry(x1 - x0, y1 - y0, z1 - z0).translate((x0 + x1) / 2, (y0 + y1) / 2, (z0 + z1) / 2)
}

/** A cylinder that lies across the gun, or stands. */
export function drum(
  radius: number,
  length: number,
  n: number,
  at: Triple,
  axis: 'across' | 'up',
): BufferGeometry {
  const geometry = new CylinderGeometry(radius, radius, length, n)
  if (axis === 'across') geometry.rotateX(Math.PI / 2)
  return geometry.translate(...at)
}

/** Half widths along x, in place of the one that the part was drawn with. */
export function taper(part: BufferGeometry, widths: readonly Point[], drawn: number): BufferGeometry {
  const { position } = part.attributes
  for (let i = 0; i < position.count; i++) {
    position.setZ(i, (position.getZ(i) * widthAt(widths, position.getX(i))) / drawn)
  }
  return part
}

function widthAt(widths: readonly Point[], x: number): number {
  if (x <= widths[0][0]) return widths[0][1]
  for (let i = 1; i < widths.length; i++) {
    const [x0, w0] = widths[i - 1]
    const [x1, w1] = widths[i]
    if (x <= x1) return w0 + ((w1 - w0) * (x - x0)) / (x1 - x0)
  }
  return widths[widths.length - 1][1]
}

/** Ties a part's side picture to the places of its drawing: fractions, from the left and from the top. */
export interface PartMap {
  u(x: number): number
  v(y: number): number
  x(u: number): number
  y(v: number): number
}

export function partMap(part: BufferGeometry): PartMap {
  part.computeBoundingBox()
  const { min, max } = part.boundingBox!
  const [w, h] = [max.x - min.x, max.y - min.y]
  return {
    u: x => (x - min.x) / w,
    v: y => (max.y - y) / h,
    x: u => min.x + u * w,
    y: v => max.y - v * h,
  }
}

export function boxAt(w: number, h: number, d: number, x = 0, y = 0, z = 0): BufferGeometry {
  return new BoxGeometry(w, h, d).translate(x, y, z)
}

export function verticesOf({ attributes: { position } }: BufferGeometry): Vector3[] {
  return Array.from({ length: position.count }, (_, i) => new Vector3().fromBufferAttribute(position, i))
}

export function outline(points: Profile): Shape {
  return new Shape(points.map(([x, y]) => new Vector2(x, y)))
}
