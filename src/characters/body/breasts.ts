// Breasts: two low domes laid on the dressed torso, carried partly by bones of their own so that they can move.

import { Vector3 } from 'three'
import { lerp, smoothstep } from '../../shared/maths'
import { rayTriangle } from '../../shared/space'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BreastParams, SkinWeights, WorkTriangle } from '../types'

const { max, min } = Math

/** `x` is the body's `sex`, `amount` how much there is to show. Metres. */
export function breastParams(x: number, amount: number): BreastParams {
  // At sex 1 an amount of 0.5 gives 0.045 + 0.0175 = 0.0625. At sex 0 the amount leaves the radius
  // at 0.07 and affects the height alone.
  const R = lerp(0.07, 0.045 + 0.035 * amount, x)
  return {
    tip: [0.77 - 0.1375 * x, 0.61 + 0.01 * x],
    R,
    Rv: lerp(0.05, R, x),
    Rvb: lerp(0.05, 0.85 * R, x),
    h: lerp(0.012 * amount, 0.05 * amount ** 0.8, x) + 0.004,
  }
}

/**
 * Eight points round the rim, beginning at the top and going first away from the middle. The
 * triangle indices below rely on there being eight.
 */
const OUTLINE: [across: number, along: number][] = [
  [0, 1],
  [0.6, 0.59],
  [1, -0.035],
  [0.83, -0.79],
  [0, -0.99],
  [-0.84, -0.79],
  [-1, -0.035],
  [-0.6, 0.59],
]

/** Across (away from the middle), along (up), and the share of the height: fuller below. */
const DOME: [s: number, l: number, z: number][] = [
  ...OUTLINE.map(([s, l]): [number, number, number] => [s, l, 0]),
  ...ringOf(0.74, 0.42, 0.62),
  ...ringOf(0.42, 0.72, 0.92),
  [0, 0, 1],
]

function ringOf(scale: number, below: number, above: number): [number, number, number][] {
  // Points with l at 0.3 or more get the share `above`, those at -0.5 or less get `below`, and the
  // two at -0.035 something between.
  return OUTLINE.map(([s, l]) => [s * scale, l * scale, below + (above - below) * smoothstep(-0.5, 0.3, l)])
}

const DOME_TRIS: [number, number, number][] = []
// Corners 0 to 7 are the rim, 8 to 15 and 16 to 23 the raised rings, 24 the tip. The modulo closes
// each ring: j = 7 gives [7, 0, 8] and [7, 8, 15].
for (const ring of [0, 8]) {
  for (let j = 0; j < 8; j++) {
    const next = (j + 1) % 8
    DOME_TRIS.push([ring + j, ring + next, ring + 8 + next], [ring + j, ring + 8 + next, ring + 8 + j])
  }
}
for (let j = 0; j < 8; j++) DOME_TRIS.push([16 + j, 16 + ((j + 1) % 8), 24])

/** The domes, left before right, on the torso's finished triangles. Sets `breastAnchors`. */
export function breastTris(torso: BodySegment, triangles: WorkTriangle[]): WorkTriangle[] {
  const { tip, R, Rv, Rvb, h } = torso.breast!
  const [tipT, tipTheta] = tip
  const domes: WorkTriangle[] = []
  const anchors = {} as { L: Vector3; R: Vector3 }

  for (const side of ['L', 'R'] as const) {
    const e = side === 'L' ? 1 : -1
    const base = castSurface(torso, triangles, tipT, e * tipTheta)
    // The torso's radius at the tip, which turns metres across into an angle: 0.05 m at a radius
    // of 0.125 m is 0.4 radians.
    const distance = base.distanceTo(torso.center(tipT))
    // Never past the breastbone, the collarbones or the belly.
    const inward = min(R, tipTheta * distance)
    const up = min(Rv, (0.97 - tipT) * torso.len)
    const down = min(Rvb, (tipT - 0.12) * torso.len)
    const push = torso.f
      .clone()
      .multiplyScalar(0.8)
      .addScaledVector(torso.dir(e * tipTheta), 0.35)
      .normalize()

    const points = DOME.map(([s, l, z]) => {
      // At s = -1 the angle is `tipTheta - inward / distance`. With `inward` capped at `tipTheta *
      // distance` it cannot fall below 0, so neither dome crosses the middle.
      const theta = e * (tipTheta + (s * (s < 0 ? inward : R)) / distance)
      const p = castSurface(torso, triangles, tipT + (l * (l < 0 ? down : up)) / torso.len, theta)
      const out = torso.dir(theta)
      // The rim stands 3 mm off the surface, so that its edge does not lie in the very triangles
      // it was cast on.
      if (z === 0) return p.addScaledVector(out, 0.003)
      // Points further out lean towards their own outward direction, by up to 0.6 * 0.74 = 0.444
      // on the wider raised ring. Inner ones follow `push`.
      const radial = 0.6 * max(0, s)
      const towards = push
        .clone()
        .multiplyScalar(1 - radial)
        .addScaledVector(out, radial)
        .normalize()
      return p.addScaledVector(towards, h * z)
    })

    // A point 6 cm behind the base, taken as the inside when the faces are oriented.
    const inside = base.clone().addScaledVector(push, -0.06)
    const sums = points.map(() => new Vector3())
    const faces = DOME_TRIS.map(([a, b, c]) => {
      const [pa, pb, pc] = [points[a], points[b], points[c]]
      const normal = new Vector3().subVectors(pb, pa).cross(new Vector3().subVectors(pc, pa)).normalize()
      const centroid = new Vector3().add(pa).add(pb).add(pc).divideScalar(3)
      const inverted = normal.dot(centroid.sub(inside)) < 0
      // The mirrored angles reverse the winding on one side. Normal and corner order are turned
      // together, so that they keep agreeing.
      if (inverted) normal.negate()
      // Adding up the normals of the faces round a corner gives it a smooth shading normal.
      for (const i of [a, b, c]) sums[i].add(normal)
      return inverted ? [a, c, b] : [a, b, c]
    })
    const normals = sums.map((sum, i) => {
      sum.normalize()
      // The rim is shaded like the chest round it.
      return i < 8 ? sum.add(torso.dir(torso.project(points[i]).th)).normalize() : sum
    })

    const chest = BONE_INDEX[torso.bone]
    const breast = BONE_INDEX[`breast.${side}`]
    // The height share is also the breast bone's weight: the rim stays fixed to the chest, the tip
    // moves wholly with the breast. The two weights sum to 1.
    const weights = DOME.map(
      ([, , z]): SkinWeights =>
        z === 0
          ? [[chest, 1]]
          : [
              [breast, z],
              [chest, 1 - z],
            ],
    )
    for (const [a, b, c] of faces) {
      domes.push({
        P: [points[a], points[b], points[c]],
        N: [normals[a], normals[b], normals[c]],
        W: [weights[a], weights[b], weights[c]],
      })
    }
    anchors[side] = base
  }
  torso.breastAnchors = anchors
  return domes
}

/** The outermost surface of the triangles at a place on the torso. */
function castSurface(torso: BodySegment, triangles: WorkTriangle[], t: number, theta: number): Vector3 {
  const from = torso.center(t)
  const towards = torso.dir(theta)
  let farthest = 0
  // The farthest hit wins, so clothing counts before the skin beneath it. The list holds no domes
  // yet, so the left one cannot lift the right. Where nothing is hit, the torso's computed surface
  // stands in.
  for (const { P } of triangles) farthest = max(farthest, rayTriangle(from, towards, P[0], P[1], P[2], 1e-6))
  return farthest > 0 ? from.addScaledVector(towards, farthest) : torso.point(t, theta)
}
