// A clothesline: two posts on the terrain, two sagging lines, and laundry that the wind and walkers move.

import { Vector3 } from 'three'
import { DEGREES } from '../../shared/maths'
import { type Generator, pick, rngOf } from '../../shared/random'
import { UP } from '../../shared/space'
import type { MapItem, MapWorld } from '../../world/types'
import {
  bricParts,
  cutOutMaterial,
  laundryTex,
  BRIC_MATERIALS as M,
  SIDES,
  shifted,
  vec,
  X_AXIS,
} from '../bric/kit'
import { finalMaterial, mergeByMaterial } from '../final'
import { hangRags, type Rag } from '.'

/**
 * Sideways distances of the two lines from the posts' axis.
 */
const LINES = [-0.22, 0.22]
const [LINE_HEIGHT, SAG, PIECES] = [2.08, 0.28, 12]
const LIGHT_CLOTH = { cn: 4, flutter: 3 }
// biome-ignore format: a table
const LAUNDRY = {
  drap: { w: 1.1, h: 1.35, air: { cn: 3.2, flutter: 2.2 }, tints: [[0.92, 0.9, 0.84], [0.8, 0.78, 0.7], [0.75, 0.62, 0.5]] },
  chemise: { w: 0.6, h: 0.75, air: LIGHT_CLOTH, tints: [[0.85, 0.82, 0.72], [0.45, 0.5, 0.6], [0.6, 0.3, 0.25]] },
  pantalon: { w: 0.42, h: 0.95, air: LIGHT_CLOTH, tints: [[0.3, 0.32, 0.4], [0.4, 0.35, 0.28]] },
  robe: { w: 0.6, h: 1.3, air: LIGHT_CLOTH, tints: [[0.5, 0.08, 0.06], [0.42, 0.06, 0.05]] },
}
/**
 * Repeats are weights: a sheet is drawn twice as often as trousers.
 */
const WASH = ['drap', 'drap', 'chemise', 'chemise', 'pantalon', 'robe'] as const

/** The point at a part of a line's length. */
type Line = (u: number) => Vector3
type Garment = Rag & { kind: string }

/**
 * Each line is a function from 0 to 1 that both the rope and the laundry use, so garments hang
 * exactly on the curve. The garments are then hung kind by kind, since each kind has its own
 * texture and its own response to the air.
 */
export function buildClothesline(world: MapWorld, item: MapItem): void {
  const [span, yaw] = [6 * (item.scale ?? 1), -(item.rot ?? 0) * DEGREES]
  const along = vec(X_AXIS).applyAxisAngle(UP, yaw)
  const feet = SIDES.map(side => {
    const foot = new Vector3(item.x, 0, item.y).addScaledVector(along, (side * span) / 2)
    return foot.setY(world.heightAt(foot.x, foot.z))
  })
  // Goes straight from foot to foot, so it follows the slope, then dips as a parabola: nothing at
  // the ends, 0.21 m at a quarter, 0.28 m in the middle. Sine and cosine of the yaw give the
  // direction across the line.
  const lines = LINES.map(
    (aside): Line =>
      u =>
        shifted(
          vec(feet[0]).lerp(feet[1], u),
          aside * Math.sin(yaw),
          LINE_HEIGHT - 4 * SAG * u * (1 - u),
          aside * Math.cos(yaw),
        ),
  )

  const parts = bricParts(5600)
  for (const { x, y, z } of feet) {
    const shade = { y0: y, y1: y + 2.2 }
    parts.cyl(0.05, 0.06, 2.25, 6, x, y + 1.1, z, M.dead(), shade)
    parts.box(0.06, 0.06, 0.6, x, y + 2.1, z, M.dead(), { ...shade, ry: yaw })
    world.obstacles.circle(x, z, 0.1)
  }
  for (const line of lines)
    for (let k = 0; k < PIECES; k++)
      parts.beam(line(k / PIECES), line((k + 1) / PIECES), 0.007, M.rope(), { seg: 3, y1: 1 })
  for (const mesh of [...mergeByMaterial(parts.parts, 'corde à linge').children]) world.add(mesh, item, false)

  // Seeded by the item, so a line keeps its wash each time it is built; those without an id share
  // one. Both lines draw from the same generator, one after the other.
  const R = rngOf(item.id || 'linge')
  const garments = lines.flatMap(line => pegOut(line, span, along, R))
  for (const [kind, { air }] of Object.entries(LAUNDRY)) {
    const cloth = finalMaterial(`final:bric:linge:${kind}`, () =>
      cutOutMaterial(laundryTex(kind), { flatShading: true }),
    )
    hangRags(
      world,
      item,
      garments.filter(garment => garment.kind === kind),
      cloth,
      null,
      air,
    )
  }
}

/** About one place in seven stays empty. */
function pegOut(line: Line, span: number, ax: Vector3, R: Generator): Garment[] {
  const garments: Garment[] = []
  // `u` is the left edge of the next garment, as a share of the line. On a 6 m span a sheet of 1.1
  // m takes 0.183 of it, so its middle is 0.092 further on, followed by a gap of 0.03 to 0.11.
  for (let u = 0.06 + 0.05 * R(); u < 0.94; ) {
    const kind = pick(R, WASH)
    const { h, tints } = LAUNDRY[kind]
    const w = LAUNDRY[kind].w * (0.9 + 0.2 * R())
    const middle = u + w / (2 * span)
    // Ends the line at the first garment whose middle is too near the post, even if a narrower one
    // would still fit.
    if (middle > 0.95) break
    if (R() < 0.85) garments.push({ kind, T: line(middle), ax, w, h, tint: pick(R, tints), ph: 100 * R() })
    // Moves on whether or not the garment was hung, which is what leaves a hole of its width.
    u += w / span + 0.03 + 0.08 * R()
  }
  return garments
}
