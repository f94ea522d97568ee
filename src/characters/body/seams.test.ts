/*
 * Builds whole bodies from extreme settings and checks that neighbouring parts meet. The parts
 * give the corners and stitches of each seam, while the emitted vertices show, at rest and in a
 * bent pose, whether both sides are really there and move together. Other checks look at the
 * outline of the shoulder, the overlap at the hem and the facing of the skin behind a bare arm.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { PART_SEAMS } from '../data'
import { essaiCorps, essaiPose } from '../dev/essai-corps'
import { BONE_INDEX } from '../rig'
import { createDefaultSpec } from '../spec'

describe.each([
  ['a heavy man in a loose coat', 'male', { weight: 1, belly: 1, shoulderWidth: 0.9 }, 'long'],
  ['a thin, strong man', 'male', { weight: -1, muscle: 1, legThickness: 1.2, shoulderWidth: 1.15 }, 'none'],
  ['a small woman with wide hips', 'female', { height: 130, weight: 0.5, hipWidth: 1.2 }, 'none'],
] as const)('%s', (_who, sex, build, coat) => {
  const spec = createDefaultSpec(sex)
  Object.assign(spec.body, build)
  Object.assign(spec.outfit.coat, { type: coat, fit: 'loose' })
  // Built once for the three tests below, which only read it.
  const body = essaiCorps(spec)
  const { gb, parts } = body

  it('is sewn at shoulders, hips, elbows and knees, and stays so at the first two in any pose', () => {
    const rest = essaiPose(body, () => {})
    const bent = essaiPose(body, bones => {
      for (const name of ['spine', 'upperarm.L', 'upperarm.R', 'thigh.L', 'thigh.R']) {
        bones[name].rotation.set(-1.2, 0.3, 0.6)
      }
    })
    expect(PART_SEAMS.map(seam => seam.stitches.length)).toEqual(Array(8).fill(8))
    for (const { upper, lower, stitches, soft } of PART_SEAMS) {
      for (const [, [below]] of stitches) {
        const corner = parts[lower].meshPositions![below]
        // Finds the vertices by place, since one corner is emitted several times. Position i in
        // the pose goes with the skin entries from 4 * i.
        const there = rest.flatMap((p, i) => (p.distanceTo(corner) < 1e-6 ? [i] : []))
        const bones = new Set(there.map(i => gb.si[4 * i]))
        // Both bones must turn up, which shows that each part has a vertex of its own at the
        // corner.
        expect(bones).toEqual(new Set([upper, lower].map(name => BONE_INDEX[parts[name].bone])))
        if (soft) for (const i of there) expect(bent[i].distanceTo(bent[there[0]])).toBeLessThan(1e-6)
      }
    }
  })

  it('falls from the neck to the arm without a notch', () => {
    const { torso, upperarm_L: arm } = parts
    /** The top of the outline, seen from the front. */
    const heightAt = (x: number) => {
      let top = 0
      for (const { meshPositions, meshTris } of [torso, arm]) {
        const corners = Array.from(meshTris!, i => meshPositions![i])
        corners.forEach((a, i) => {
          // The next corner of the same triangle: from corner 2 it goes back to corner 0.
          const b = corners[i % 3 === 2 ? i - 2 : i + 1]
          // An upright edge divides by zero, and the infinity or NaN fails the range test, so the
          // edge is skipped.
          const along = (x - a.x) / (b.x - a.x)
          if (along >= 0 && along <= 1) top = Math.max(top, new Vector3().lerpVectors(a, b, along).y)
        })
      }
      return top
    }
    for (let x = 0.09; x < arm.A.x; x += 0.01) expect(heightAt(x + 0.01)).toBeLessThan(heightAt(x))
  })

  it('has no slit under the hem: all round, the hips reach up into the trunk', () => {
    const { torso, pelvis } = parts
    const rim = pelvis.meshPositions!.slice(0, 9)
    // The hem is the lowest t of the trunk, and each rim point of the hips must lie above it.
    const hem = Math.min(...torso.meshPositions!.map(p => torso.project(p).t))
    for (const p of rim) expect(torso.project(p).t).toBeGreaterThan(hem)
  })
})

it('has no skin folded over behind a bare shoulder in a vest', () => {
  const spec = createDefaultSpec('female')
  Object.assign(spec.outfit.top, { style: 'tshirt', sleeves: 'none' })
  spec.outfit.jacket.type = 'vest'
  const arm = essaiCorps(spec).parts.upperarm_L
  const corners = Array.from(arm.meshTris!, i => arm.meshPositions![i])
  for (let i = 0; i < corners.length; i += 3) {
    const [a, b, c] = corners.slice(i, i + 3)
    const middle = new Vector3().add(a).add(b).add(c).divideScalar(3)
    const normal = b.clone().sub(a).cross(c.clone().sub(a)).normalize()
    // Leaning is allowed up to 120 degrees from straight out, whose cosine is -0.5; beyond that
    // the skin counts as folded over.
    expect(normal.dot(arm.dir(arm.project(middle).th)), middle.toArray().join()).toBeGreaterThan(-0.5)
  }
})
