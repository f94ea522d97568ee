/*
 * Checks that arms are carried clear of the hips without being stretched. Random bodies are posed
 * at twelve steps of the walk, and a ray goes outward from each corner of the left hand; if it
 * meets thigh or hips, the hand is inside them. The last test compares the rig in use with the
 * plain one from `computeRig`.
 */
import { Ray, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { essaiContexte, essaiCorps, essaiPose } from '../dev/essai-corps'
import { applyPose } from '../motion/anim'
import { randomSpec } from '../random-spec'
import { BONE_INDEX, computeRig } from '../rig'
import { createDefaultSpec } from '../spec'

const HAND = ['hand.L', 'fingers.L'].map(name => BONE_INDEX[name])
const HIP = ['thigh.L', 'hips'].map(name => BONE_INDEX[name])

it.each([
  ['whoever comes along', {}],
  [
    'the heaviest women',
    { sex: 1, weight: 1, belly: 1, hipWidth: 1.19, shoulderWidth: 0.86, legThickness: 1.15 },
  ],
  ['the heaviest men', { sex: 0, weight: 1, belly: 1, hipWidth: 1.12, shoulderWidth: 0.9, muscle: 0.7 }],
])('no hand goes through a thigh in walking: %s', (who, build) => {
  const outward = new Ray(new Vector3(), new Vector3(1, 0, 0))
  const hit = new Vector3()
  for (let n = 0; n < 12; n++) {
    const body = essaiCorps(randomSpec(`${who} ${n}`, { body: build }))
    const of = (bones: number[]) =>
      Array.from({ length: body.gb.count }, (_, i) => i).filter(i => bones.includes(body.gb.si[4 * i]))
    // A triangle owns three consecutive vertices, so every third index stands for a whole
    // triangle.
    const [hand, hip] = [of(HAND), of(HIP).filter(i => i % 3 === 0)]
    for (let step = 0; step < 12; step++) {
      const posed = essaiPose(body, bones => applyPose(bones, 'walk', (1.1 * step) / 12))
      // Keyed by x, so a corner repeated in neighbouring triangles is tried once.
      const corners = new Map(hand.map(i => [posed[i].x, posed[i]]))
      const buried = [...corners.values()].filter(p => {
        outward.origin.copy(p)
        // Culling is off because a ray from inside meets the back of the skin.
        return hip.some(i => outward.intersectTriangle(posed[i], posed[i + 1], posed[i + 2], false, hit))
      })
      expect(buried, `sheet ${n}, step ${step}`).toEqual([])
    }
  }
})

it('leaves the joints alone where the arms hang free, and never stretches an arm', () => {
  const rigs = (spec = createDefaultSpec('male')) => {
    const { rig, prof, garments } = essaiContexte(spec)
    return [rig.J, computeRig(spec, prof, garments.sole).J]
  }
  const [his, plain] = rigs()
  expect(his).toEqual(plain)
  const [hers, narrow] = rigs(createDefaultSpec('female'))
  // The right side has negative x, so a smaller value is further out.
  expect(hers.wrist_R.x).toBeLessThan(narrow.wrist_R.x)
  expect(hers.wrist_R.distanceTo(hers.shoulder_R)).toBeCloseTo(
    narrow.wrist_R.distanceTo(narrow.shoulder_R),
    9,
  )
})
