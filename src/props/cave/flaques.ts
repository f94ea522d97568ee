// What lies on the cellar's floor or runs down to it: pools, stains, heaps, trickles and drops.

import {
  type BufferGeometry,
  Float32BufferAttribute,
  IcosahedronGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { angleDelta, lerp, smoothstep, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import type { Place } from '../meubles/kit'
import { facing, gridIndices, indexedGeometry, times, toward, vec } from '../meubles/solides'
import { recolorVertices, type Tone } from './kit'

export interface StainOptions {
  /** Its rim lies at `y`, its middle `h` higher. */
  y?: number
  h?: number
  /** Points round it. */
  n?: number
  lobes?: number
  tongues?: readonly (readonly [angle: number, amount: number, width: number])[]
  rot?: number
  /** Greys of its middle and its rim. */
  c0?: number
  c1?: number
}

/** Where it hangs, and how far it falls. */
export type Drop = readonly [x: number, y: number, z: number, fall: number]

/** Shares of a pool's radius, height and colour ramp. */
// biome-ignore format: a table
const POOL_RINGS = [[0.4, 1, 0.1], [0.72, 0.97, 0.3], [0.88, 0.85, 0.55], [0.96, 0.55, 0.8], [1, 0.04, 1]]

/** A low dome with a lobed outline. */
export function stainDisc(
  x: number,
  z: number,
  rx: number,
  rz: number,
  seed: number,
  { y = 0.008, h = 0.004, n = 40, lobes = 0.3, tongues = [], rot = 0, c0 = 0.6, c1 = 1.2 }: StainOptions = {},
): BufferGeometry {
  const R = rng(seed)
  const harmonics = times(6, k => [(lobes * R()) / (k + 1.3), TAU * R()])
  const outline = times(n, i => {
    const angle = (TAU * i) / n
    let reach = 1
    for (const [k, [amplitude, phase]] of harmonics.entries())
      reach += amplitude * Math.cos((k + 2) * angle + phase)
    for (const [at, amount, width] of tongues)
      reach += amount * Math.exp(-((angleDelta(at, angle) / width) ** 2))
    reach = Math.max(0.25, reach)
    const [a, b] = [Math.cos(angle) * reach * rx, Math.sin(angle) * reach * rz]
    return [a * Math.cos(rot) - b * Math.sin(rot), a * Math.sin(rot) + b * Math.cos(rot)]
  })
  const rings = POOL_RINGS.map(([r, height]) =>
    outline.map(([dx, dz]) => new Vector3(x + r * dx, y + h * height, z + r * dz)),
  )
  const geo = ringedSurface(new Vector3(x, y + h, z), rings)
  const greys = [c0, ...POOL_RINGS.flatMap(([, , share]) => times(n, () => lerp(c0, c1, share)))]
  return geo.setAttribute(
    'color',
    new Float32BufferAttribute(
      greys.flatMap(g => [g, g, g]),
      3,
    ),
  )
}

/** For the stain material: towards `rgb` in the middle, and white, which changes nothing, at the rim. */
export function fadedStain(
  x: number,
  z: number,
  rx: number,
  rz: number,
  seed: number,
  [r, g, b]: Tone,
  strength = 0.5,
  options: StainOptions = {},
): BufferGeometry {
  return recolorVertices(
    stainDisc(x, z, rx, rz, seed, { y: 0.007, h: 0, c0: 0, c1: 1, ...options }),
    share => {
      const t = (1 - smoothstep(0.1, 1, share)) * strength
      return [lerp(1, r, t), lerp(1, g, t), lerp(1, b, t)]
    },
  )
}

/** A heap over an ellipse whose outline `fr` swells by angle; `s` scales its texture. */
export function moundGeometry(
  x: number,
  z: number,
  rx: number,
  rz: number,
  heightAt: (x: number, z: number) => number,
  { n = 36, rings = 9, fr = (_angle: number): number => 1, s = 1, edge = 0.0055 } = {},
): BufferGeometry {
  const point = (ring: number, angle: number) => {
    const k = (ring / rings) * fr(angle)
    const [px, pz] = [x + Math.cos(angle) * rx * k, z + Math.sin(angle) * rz * k]
    return new Vector3(px, ring === rings ? edge : Math.max(edge, heightAt(px, pz)), pz)
  }
  return ringedSurface(
    new Vector3(x, heightAt(x, z), z),
    times(rings, f => times(n, p => point(f + 1, (TAU * p) / n))),
    s,
  )
}

/** Rings from the innermost, each going from +x towards +z. It faces up, and its texture lies as the floor does. */
export function ringedSurface(centre: Vector3, rings: Vector3[][], uvScale = 1): BufferGeometry {
  const n = rings[0].length
  const points = [centre, ...rings.flat()]
  const fan = times(n, i => [0, 1 + ((i + 1) % n), 1 + i]).flat()
  const quads = gridIndices(rings.length, n, { wrap: true }).map(i => i + 1)
  const uv = points.flatMap(({ x, z }) => [uvScale * x, uvScale * z])
  return indexedGeometry(
    points.flatMap(p => p.toArray()),
    [...fan, ...quads],
    { uv },
  )
}

/** A trickle that clings to a surface with these normals; with `bead`, also the drop at its end. */
export function ribbonStrip(
  points: readonly Place[],
  normals: readonly Place[],
  widthAt: (u: number) => number,
  thicknessAt: (u: number) => number,
  { across = 4, bead = 0 } = {},
): BufferGeometry[] {
  const last = points.length - 1
  const [positions, uv, col]: number[][] = [[], [], []]
  for (const [i, point] of points.entries()) {
    const side = vec(points[Math.min(last, i + 1)])
      .sub(vec(points[Math.max(0, i - 1)]))
      .cross(vec(normals[i]))
      .normalize()
    for (let d = 0; d <= across; d++) {
      const f = (2 * d) / across - 1
      const swell = 1 - f * f
      const p = toward(
        toward(point, side, (f * widthAt(i / last)) / 2),
        normals[i],
        thicknessAt(i / last) * swell + 0.0008,
      )
      positions.push(...p)
      uv.push(p.x + p.z, p.y)
      col.push(...times(3, () => 0.85 + 0.3 * swell))
    }
  }
  const ribbon = indexedGeometry(positions, gridIndices(points.length, across + 1), { uv, col })
  if (!bead) return [ribbon]
  const end = toward(points[last], normals[last], 0.35 * bead)
  end.y -= 0.3 * bead
  return [ribbon, facing(new SphereGeometry(bead, 8, 6).scale(1, 1.25, 1), end, normals[last])]
}

/** Seen only through a `gouttes` material, which blows each up along its normals. uv is its key and its fall. */
export function dropPoints(drops: readonly Drop[], key = 0): BufferGeometry {
  const directions = [...new IcosahedronGeometry(1, 0).attributes.position.array]
  const perVertex = (of: (drop: Drop, i: number) => number[]) =>
    drops.flatMap((drop, i) => times(directions.length / 3, () => of(drop, i)).flat())
  const uv = perVertex((drop, i) => [((key + 37 * i) % 199) + 0.5, drop[3]])
  return indexedGeometry(
    perVertex(([x, y, z]) => [x, y, z]),
    null,
    { uv },
  ).setAttribute(
    'normal',
    new Float32BufferAttribute(
      drops.flatMap(() => directions),
      3,
    ),
  )
}
