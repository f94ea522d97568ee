/*
 * Builds a male and a female body in an open coat, skins the vertices near the waist by hand, and
 * compares gaps at rest with gaps at half a radian of bend either way. Vertices are picked out of
 * the shared mesh by colour and height, so the tails must be added before any are gathered.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { PART_COLORS } from '../atlas'
import { essaiCorps } from '../dev/essai-corps'
import { buildSkirt } from '../outfit/skirt'
import { BONE_INDEX } from '../rig'
import { createDefaultSpec } from '../spec'
import type { Rgb } from '../types'
import { DETAIL_LEVELS } from '../workshop/detail'

it.each(['male', 'female'] as const)(
  '%s: hem, hips and coat tails stay together when the back bends',
  sex => {
    const spec = createDefaultSpec(sex)
    Object.assign(spec.outfit.coat, { type: 'mid', open: true })
    const body = essaiCorps(spec)
    const { gb, rig, atlas, garments } = body
    const { tails, tailsLining } = atlas.regions
    const context = { ...body, detail: DETAIL_LEVELS.normal, glass: gb }
    buildSkirt(gb, context, garments.extras.tails!, [], tails, tailsLining)

    const { waist } = rig.J
    const bent = (vertex: number, angle: number) => {
      const rest = new Vector3().fromArray(gb.pos, 3 * vertex)
      const turned = rest
        .clone()
        .sub(waist)
        .applyAxisAngle(new Vector3(1, 0, 0), angle)
        .add(waist)
      const slots = [0, 1, 2, 3].map(slot => 4 * vertex + slot)
      const spine = slots.reduce((sum, i) => sum + (gb.si[i] === BONE_INDEX.spine ? gb.sw[i] : 0), 0)
      // Blends linearly, with everything but the spine held still: at a spine weight of 0.5 the
      // vertex goes half of the straight way.
      return rest.lerp(turned, spine)
    }
    /** Each place round the waist once: at rest, and bent back and forward. */
    const near = (tag: Rgb, reach: number) => {
      const places = new Map<string, Vector3[]>()
      for (let i = 0; i < gb.count; i++) {
        if (Math.abs(gb.pos[3 * i + 1] - waist.y) > reach || tag.some((c, k) => c !== gb.col[3 * i + k]))
          continue
        // Triangles repeat their corners, so the first vertex at a place stands for all of them.
        const key = gb.pos.slice(3 * i, 3 * i + 3).join()
        if (!places.has(key))
          places.set(
            key,
            [0, -0.5, 0.5].map(angle => bent(i, angle)),
          )
      }
      return [...places.values()]
    }
    const hem = near(PART_COLORS.torso, 0.045)
    // With an empty hem the loops below would compare nothing and pass.
    expect(hem.length).toBeGreaterThan(30)
    for (const under of [near(PART_COLORS.pelvis, 0.06), near(PART_COLORS.extra, 0.06)]) {
      for (const [rest, ...poses] of hem) {
        const closest = under.reduce((a, b) => (rest.distanceTo(b[0]) < rest.distanceTo(a[0]) ? b : a))
        poses.forEach((p, i) => {
          // Only widening counts: 5 mm at rest must stay under 17 mm. Index 0 is the rest pose,
          // hence `i + 1`.
          expect(p.distanceTo(closest[i + 1]) - rest.distanceTo(closest[0])).toBeLessThan(0.012)
        })
      }
    }
  },
)
