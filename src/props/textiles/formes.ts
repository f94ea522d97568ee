// The upholsterer's shapes: rounded blocks, piping, cushions, buttoned panels, rosettes, pillows and ruffles.
// Those with hollows carry an `ao` attribute, which the shading reads.

import {
  BufferGeometry,
  Float32BufferAttribute,
  PlaneGeometry,
  RingGeometry,
  Shape,
  SphereGeometry,
  Vector3,
} from 'three'
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js'
import { clamp, fract, mod, ramp, saturate, smoothstep, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbm } from '../../world/textures/tex'
import { displaceVertices } from '../final'
import type { Place } from '../meubles/assemblage'

const { abs, exp, max, min, sin, cos, PI } = Math

/** Centred on the origin. */
export function roundedBlock(w: number, h: number, d: number, radius: number, segments = 2): BufferGeometry {
  return new RoundedBoxGeometry(w, h, d, segments, radius)
}

/** Open at its ends. The radius may change along it, from 0 to 1. */
export function polylineTube(
  places: readonly Place[],
  radius: number | ((s: number) => number),
  sides = 4,
  closed = false,
): BufferGeometry {
  const points = places.map(([x, y, z]) => new Vector3(x, y, z))
  const { length } = points
  const point = (t: number) => points[closed ? mod(t, length) : clamp(t, 0, length - 1)]
  const steep = abs(point(1).clone().sub(points[0]).normalize().y) > 0.9
  // carried from ring to ring, so that the tube doesn't twist
  const u = steep ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0)
  const vertices: Vector3[] = []
  const index: number[] = []
  for (let t = 0; t < length; t++) {
    const tangent = point(t + 1)
      .clone()
      .sub(point(t - 1))
      .normalize()
    u.addScaledVector(tangent, -u.dot(tangent)).normalize()
    const w = tangent.cross(u)
    const r = typeof radius === 'number' ? radius : radius(t / max(1, length - 1))
    for (let k = 0; k < sides; k++) {
      const angle = (TAU * k) / sides
      vertices.push(
        points[t]
          .clone()
          .addScaledVector(u, r * cos(angle))
          .addScaledVector(w, r * sin(angle)),
      )
      if (!closed && t === length - 1) continue
      const [ring, next, beside] = [t * sides, ((t + 1) % length) * sides, (k + 1) % sides]
      index.push(ring + k, ring + beside, next + k, ring + beside, next + beside, next + k)
    }
  }
  return smoothed(new BufferGeometry().setFromPoints(vertices).setIndex(index))
}

/** Level, turning from +x towards +z. */
export function roundedRectLoop(
  halfW: number,
  halfD: number,
  radius: number,
  y = 0,
  perCorner = 4,
): Vector3[] {
  // biome-ignore format: four corners
  return [[1, 1], [-1, 1], [-1, -1], [1, -1]].flatMap(([sx, sz], corner) =>
    Array.from({ length: perCorner + 1 }, (_, k) => {
      const angle = ((corner + k / perCorner) * PI) / 2
      return new Vector3(sx * (halfW - radius) + radius * cos(angle), y, sz * (halfD - radius) + radius * sin(angle))
    }),
  )
}

/** A domed top with a hollow where one sits, and a front edge rolled down towards −z. */
export function seatCushion(
  w: number,
  h: number,
  d: number,
  { r = 0.05, bulge = 0.025, sag = 0, front = 0, seg = 3 } = {},
): BufferGeometry {
  return displaceVertices(roundedBlock(w, h, d, r, seg), p => {
    const across = max(0, 1 - (p.x / (w / 2)) ** 2)
    const back = p.z / (d / 2)
    const dome = across * max(0, 1 - back ** 2)
    p.y +=
      p.y > 0 ? bulge * dome - sag * dome ** 3 - front * max(0, -back) ** 3 * across : -0.3 * bulge * dome
  })
}

/** Diamonds of padding in the xy plane, puffed towards +z, with a button in every dimple. */
export function tuftedPanel(
  w: number,
  h: number,
  cols: number,
  rows: number,
  { puff = 0.042, depth = 0.032, tuck = 0.03, edge = 0.05, sub = 6, seed = 1, br = 0.013 } = {},
): { geo: BufferGeometry; buttons: BufferGeometry[] } {
  const [cw, ch] = [w / cols, h / rows]
  const noise = fbm(seed, 6, 2)
  const relief = (x: number, y: number) => {
    const [column, line] = [(x + w / 2) / cw, (y + h / 2) / (2 * ch)]
    const [a, b] = [fract(column + line), fract(column - line)]
    const dimple = exp(-(min(a, 1 - a) ** 2 + min(b, 1 - b) ** 2) / 0.01)
    const puffs = puff * Math.sqrt(max(0, sin(PI * a) * sin(PI * b))) - depth * dimple
    const inside = ramp(min(w / 2 - abs(x), h / 2 - abs(y)) / edge)
    return puffs * inside - tuck * (1 - inside) ** 2 + 0.006 * (noise(0.7 * x + 0.5, 0.7 * y + 0.5) - 0.5)
  }
  const geo = sculpt(new PlaneGeometry(w, h, cols * sub, max(2, Math.round((rows * sub) / 2))), p => {
    p.z = relief(p.x, p.y)
    return clamp(0.42 + (0.68 * (p.z + depth)) / (puff + depth), 0.35, 1.08)
  })

  const buttons: BufferGeometry[] = []
  for (let row = 1; row < rows; row++) {
    for (let k = row % 2 ? 0.5 : 1; k < cols - 0.01; k++) {
      const [x, y] = [k * cw - w / 2, row * ch - h / 2]
      const button = new SphereGeometry(br, 6, 4).scale(1, 1, 0.55).translate(x, y, relief(x, y) + 0.25 * br)
      buttons.push(occluded(button, () => 0.75))
    }
  }
  return { geo, buttons }
}

/** The gathered end of a rolled arm, facing +z. */
export function pleatedRosette(radius: number, petals = 12): BufferGeometry {
  return sculpt(new RingGeometry(0.0001, radius, 3 * petals, 3), p => {
    const out = Math.hypot(p.x, p.y) / radius
    p.z = 0.012 * out ** 0.6 * (0.5 + 0.5 * cos(petals * Math.atan2(p.y, p.x))) - 0.004 * out ** 4
    return 0.6 + 0.45 * saturate(p.z / 0.012)
  })
}

/** It rests on y = 0; `base` is the height of the seam between its halves. */
export function pillowShape(
  w: number,
  d: number,
  h: number,
  { seed = 1, dent = 0.28, pinch = 0.08, flat = 0.55, nu = 16, nv = 12, lean = 0 } = {},
): { top: BufferGeometry; bottom: BufferGeometry; seam: Vector3[]; base: number } {
  const g = rng(seed)
  const [headX, headZ, phase] = [(g() - 0.5) * 0.3, (g() - 0.5) * 0.3, 6 * g()]
  const base = 0.5 * h * flat * 0.42
  const square = () => new PlaneGeometry(2, 2, nu, nv).rotateX(-PI / 2)
  const fullness = ({ x, z }: Vector3) => max(0, (1 - abs(x) ** 2.4) * (1 - abs(z) ** 2.4))
  const stuffed = (p: Vector3) => (h / 2) * fullness(p) ** 0.42
  /** From the square −1..1 to the pillow, whose edges are pinched in at their middles. */
  const place = (p: Vector3, y: number) => {
    const { x, z } = p
    return p.set(
      (w / 2) * x * (1 - pinch * (1 - z * z)),
      y + base + (lean * z * w) / 2,
      (d / 2) * z * (1 - pinch * (1 - x * x)),
    )
  }

  const top = sculpt(square(), p => {
    const [full, undented] = [fullness(p), stuffed(p)]
    const head = dent * exp(-((p.x - headX) ** 2) / 0.22 - (p.z - headZ) ** 2 / 0.3)
    const ripple = 0.03 * sin(5 * p.x + phase) * sin(4 * p.z - phase) * full
    const y = undented + h * (cornerWrinkles(p, phase) + ripple - head)
    place(p, y)
    return clamp(0.55 + 0.45 * full ** 0.35 - (0.9 * max(0, undented - y)) / h, 0.45, 1)
  })
  const underside = square()
  underside.index!.array.reverse()
  const bottom = sculpt(underside, p => {
    place(p, -min(stuffed(p) * flat, base))
    return 0.6
  })
  const side = (n: number, at: (t: number) => [number, number]) =>
    Array.from({ length: n }, (_, k) => at((2 * k) / n - 1)).map(([x, z]) => place(new Vector3(x, 0, z), 0))
  const seam = [
    side(nu, t => [t, -1]),
    side(nv, t => [1, t]),
    side(nu, t => [-t, 1]),
    side(nv, t => [-1, -t]),
  ].flat()
  return { top, bottom, seam, base }
}

/** A wavy frill outward from a closed loop; its texture goes round twelve times. */
export function ruffleStrip(loop: readonly Vector3[], width = 0.045, wave = 0.012): BufferGeometry {
  const n = loop.length
  const centre = loop.reduce((sum, p) => sum.add(p), new Vector3()).divideScalar(n)
  const outer = loop.map((p, i) =>
    p
      .clone()
      .sub(centre)
      .setY(0)
      .setLength(width)
      .setY(wave * sin(1.7 * i))
      .add(p),
  )
  // biome-ignore format: two triangles, as point and whether it is on the loop
  const corners = loop.flatMap((_, i) => [[i, 1], [i + 1, 1], [i, 0], [i + 1, 1], [i + 1, 0], [i, 0]])
  return new BufferGeometry()
    .setFromPoints(corners.map(([i, inner]) => (inner ? loop : outer)[i % n]))
    .setAttribute(
      'uv',
      new Float32BufferAttribute(
        corners.flatMap(([i, inner]) => [(12 * i) / n, inner]),
        2,
      ),
    )
}

/** Centred; the apex of its arch lies at h/2. */
export function archedPanelShape(w: number, h: number, rise: number): Shape {
  return new Shape()
    .moveTo(-w / 2, -h / 2)
    .lineTo(w / 2, -h / 2)
    .lineTo(w / 2, h / 2 - rise)
    .quadraticCurveTo(0, h / 2 + rise, -w / 2, h / 2 - rise)
    .lineTo(-w / 2, -h / 2)
}

function cornerWrinkles({ x, z }: Vector3, phase: number): number {
  let sum = 0
  for (const f of [1, -1]) {
    for (const e of [1, -1]) {
      const distance = Math.hypot(x - e, z - f)
      const fan = sin(9 * Math.atan2(z - f, x - e) + phase + 2 * e + f)
      sum += 0.06 * fan * exp(-2.2 * distance) * smoothstep(0.05, 0.4, distance)
    }
  }
  return sum
}

/** `shape` may move each vertex, and answers its occlusion. */
function occluded(geo: BufferGeometry, shape: (p: Vector3) => number): BufferGeometry {
  const ao: number[] = []
  displaceVertices(geo, p => ao.push(shape(p)))
  return geo.setAttribute('ao', new Float32BufferAttribute(ao, 1))
}

function sculpt(geo: BufferGeometry, shape: (p: Vector3) => number): BufferGeometry {
  return smoothed(occluded(geo, shape))
}

function smoothed(geo: BufferGeometry): BufferGeometry {
  geo.computeVertexNormals()
  return geo
}
