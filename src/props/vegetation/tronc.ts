// The giant fallen log that fills a zone of the kind `tronc`, and that Dada vaults.
import { type BufferGeometry, CylinderGeometry, Vector3 } from 'three'
import { clamp, lerp } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { UP } from '../../shared/space'
import type { MapItem, MapWorld, Point2 } from '../../world/types'
import { bakeVertexShade, displaceVertices, mergeByMaterial } from '../final'
import type { Part } from '../types'
import { limbBetween, partsOf, splinterRing, surfaceNoise, turnTowards } from './formes'
import { barkMaterial, brokenWoodMaterial } from './matieres'

/** The radius of the thin end, as a part of the thick end's. */
const TAPER = 0.86

/**
 * The placed log in world coordinates, worked out once by `layLog` and read by every step that
 * adds geometry. `a` is the thick end, and both ends lie on the centre line.
 */
interface Log {
  a: Vector3
  b: Vector3
  /** Unit vector from `a` to `b`. */
  axis: Vector3
  /** On the ground plane. */
  length: number
  /**
   * At `a`; the end at `b` has `TAPER` times this.
   */
  r: number
  seed: number
  /**
   * Lowest and highest point of the bole before its surface noise, shared by bole and ends so that
   * their baked shading follows one scale.
   */
  heights: { y0: number; y1: number }
}

export function bigLog(world: MapWorld, zone: MapItem): void {
  if (!zone.pts?.length) throw new Error('tronc sans contour')
  const log = layLog(world, zone)
  const { a, b, r } = log
  const group = mergeByMaterial([bole(log), ...brokenEnds(log), ...stubs(log)], 'tronc')
  // Loops over a copy, since a mesh that is added to another parent leaves `group.children` and a
  // live loop would then skip its neighbour.
  for (const mesh of [...group.children]) {
    mesh.receiveShadow = true
    world.add(mesh, zone)
  }
  // The obstacle and the jump carry the same tag, which ties the two together.
  const tag = `saut:${zone.id}`
  world.obstacles.seg(a.x, a.z, b.x, b.z, 0.95 * r, '*', tag)
  world.jumps ??= []
  world.jumps.push({ ax: a.x, az: a.z, bx: b.x, bz: b.z, r, top: 1.76 * r, tag })
}

/** Along the outline's longest edge, resting on the highest ground under it. */
function layLog({ heightAt }: MapWorld, zone: MapItem): Log {
  const points = zone.pts ?? []
  const [ux, uz] = longestEdge(points)
  // Turns the outline into a frame along and across the longest edge. A 6 by 1.2 rectangle gives a
  // length of 6 and r = 0.6, with the centre line halfway across.
  const along = points.map(([x, z]) => x * ux + z * uz)
  const across = points.map(([x, z]) => z * ux - x * uz)
  const [a0, a1, c0, c1] = [Math.min(...along), Math.max(...along), Math.min(...across), Math.max(...across)]
  // At least 1, stretched evenly about the middle, so the ends never coincide and `axis` can be
  // normalised.
  const length = Math.max(1, a1 - a0)
  const r = clamp((c1 - c0) / 2, 0.25, 0.9)
  const [a, b] = [-1, 1].map(side => {
    const [s, c] = [(a0 + a1 + side * length) / 2, (c0 + c1) / 2]
    const [x, z] = [s * ux - c * uz, s * uz + c * ux]
    return new Vector3(x, heightAt(x, z), z)
  })
  // Starting at 0 means that hollows under the log never lower it; only ground above the straight
  // line between the ends counts, at eleven samples.
  let hump = 0
  for (let i = 0; i <= 10; i++) {
    const { x, y, z } = a.clone().lerp(b, i / 10)
    hump = Math.max(hump, heightAt(x, z) - y)
  }
  // Both ends rise equally, which keeps the slope. With 0.88 r instead of r, the thick end's
  // radius reaches 0.12 r below the ground where the hump decides.
  a.y += hump + 0.88 * r
  b.y += hump + 0.88 * r
  const heights = { y0: Math.min(a.y, b.y) - r, y1: Math.max(a.y, b.y) + r }
  return { a, b, axis: b.clone().sub(a).normalize(), length, r, seed: hashStr(zone.id), heights }
}

function longestEdge(points: readonly Point2[]): Point2 {
  let direction: Point2 = [1, 0]
  let longest = 0
  points.forEach(([x, z], i) => {
    const [nx, nz] = points[(i + 1) % points.length]
    const length = Math.hypot(nx - x, nz - z)
    // Also skips edges of zero length, which would divide by zero below. Of equal edges the first
    // wins, and without a usable edge the direction stays along x.
    if (length <= longest) return
    longest = length
    direction = [(nx - x) / length, (nz - z) / length]
  })
  return direction
}

/**
 * Moves a shape built along +y so that its origin lands on the given point. It changes the
 * geometry in place, which is why `bole` can ignore the result.
 */
function pointing(geometry: BufferGeometry, direction: Vector3, { x, y, z }: Vector3): BufferGeometry {
  return geometry.applyQuaternion(turnTowards(direction)).translate(x, y, z)
}

function bole({ a, b, axis, length, r, seed, heights }: Log): Part {
  const noise = surfaceNoise(seed)
  const rings = Math.max(4, Math.round(1.5 * length))
  // An open tube, closed by the discs of `brokenEnds`. Its top, the narrow radius, ends up at `b`.
  // The height is the true distance, longer than `length` on a slope.
  const tube = displaceVertices(new CylinderGeometry(TAPER * r, r, a.distanceTo(b), 14, rings, true), v => {
    const swell = 1 + 0.07 * noise(v, 2.2) + 0.04 * noise(v, 7)
    v.set(v.x * swell, v.y, v.z * swell)
  })
  pointing(tube, axis, a.clone().lerp(b, 0.5))
  const geo = bakeVertexShade(tube, { ...heights, dark: 0.35, seed, uvScale: [2, Math.max(1, length / 1.6)] })
  return { geo, mat: barkMaterial('chêne') }
}

function brokenEnds({ a, b, axis, r, seed, heights }: Log): Part[] {
  const end = (at: Vector3, out: Vector3, radius: number, k: number) => {
    // Lies just inside the end, from 0.05 to 0.01 behind it, and the splinters start at the same
    // depth.
    const disc = new CylinderGeometry(0.96 * radius, 0.96 * radius, 0.04, 14).translate(0, -0.03, 0)
    return [
      bakeVertexShade(pointing(disc, out, at), { ...heights, dark: 0.6, seed: seed + 5 + k }),
      ...splinterRing(0.95 * radius, -0.05, seed + 11 + 2 * k, 9).map(splinter =>
        pointing(splinter, out, at),
      ),
    ]
  }
  return partsOf(
    [...end(a, axis.clone().negate(), r, 0), ...end(b, axis, TAPER * r, 1)],
    brokenWoodMaterial(),
  )
}

function stubs({ a, b, axis, length, r, seed }: Log): Part[] {
  const random = rng(seed + 3)
  const side = axis.clone().cross(UP).normalize()
  // Perpendicular to the log and facing up, even when the log slopes.
  const top = side.clone().cross(axis).normalize()
  return Array.from({ length: Math.max(2, Math.round(length / 2)) }, (_, k) => {
    const t = lerp(0.15, 0.85, random())
    // 0.55 to 1.4 radians to either side of the top, so no stub leaves from the crest or from
    // underneath.
    const round = (random() < 0.5 ? -1 : 1) * (0.55 + random() * 0.85)
    const out = top.clone().multiplyScalar(Math.cos(round)).addScaledVector(side, Math.sin(round))
    // At 0.75 r the root is buried in the wood, as even the thin end has 0.86 r.
    const root = a
      .clone()
      .lerp(b, t)
      .addScaledVector(out, 0.75 * r)
    // This changes `out` itself, so `root` has to be computed before it.
    const direction = out.addScaledVector(axis, (random() - 0.5) * 1.2).normalize()
    const tip = root.clone().addScaledVector(direction, 0.22 + random() * 0.35)
    const splinters = splinterRing(0.12 * r, 0, seed + 40 + k, 3).map(splinter =>
      pointing(splinter, direction, tip),
    )
    return [
      { geo: limbBetween(root, tip, 0.17 * r, 0.1 * r, seed + 20 + k, 4), mat: barkMaterial('chêne') },
      ...partsOf(splinters, brokenWoodMaterial()),
    ]
  }).flat()
}
