/*
 * Checks the posing formulas by measuring the bones of one test skeleton that all tests here
 * share. A test poses it at a chosen second, then reads single angles or a snapshot of the whole
 * skeleton as numbers. The tests can follow one another because `applyPose` begins from rest,
 * whatever the last test left behind; `applyWave` and `applyLook` change the pose they find, so a
 * pose must come before them. The gait tests go further and rebuild the ground under the feet, and
 * the last ones compare baked keyframes with the same skeleton.
 */
import { type Bone, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import { essaiSquelette } from '../dev/essai-squelette'
import { applyLook, applyPose, applyWave, bakeClips } from './anim'
import { breastSprings, createJiggle } from './jiggle'

const { byName: bones } = essaiSquelette()
/**
 * The numbers are copied out, so a result stays as it was when the skeleton is posed again.
 */
const pose = (name: string, t: number) => {
  applyPose(bones, name, t)
  return snapshot(bones)
}
/**
 * Seven numbers a bone, four of its turn and three of its place, in the order of the record's
 * keys.
 */
const snapshot = (b: Record<string, Bone>) =>
  Object.values(b).flatMap(bone => [...bone.quaternion.toArray(), ...bone.position.toArray()])
/**
 * Values are paired by index, so both lists must come from the same skeleton. Nine digits allow a
 * difference of 5e-10.
 */
const expectSame = (a: number[], b: number[]) => {
  a.forEach((v, i) => {
    expect(v).toBeCloseTo(b[i], 9)
  })
}
const rest = pose('rest', 0)
// There is no server to ask for a clip.
vi.spyOn(console, 'warn').mockImplementation(() => {})

describe('applyPose', () => {
  it('walks: legs apart, chest against the hips, and round again after 1.1 s', () => {
    // A quarter of the 1.1 s cycle, where the sine of the phase is 1: the left leg is furthest
    // ahead and the chest at its full −0.12.
    applyPose(bones, 'walk', 0.275)
    bones.root.updateMatrixWorld(true)
    const ahead = (name: string) => bones[name].getWorldPosition(new Vector3()).z
    expect(ahead('foot.L') - ahead('foot.R')).toBeGreaterThan(0.5)
    expect(bones.spine.rotation.y).toBeCloseTo(-0.12, 9)
    expectSame(pose('walk', 0), pose('walk', 1.1))
    expectSame(pose('run', 0.1), pose('run', 0.8))
  })

  it.each([
    ['walk', 1.1, 1.25, 0],
    ['walk_sad', 1.35, 0.85, 0],
    ['walk_text', 1.2, 1, 0],
    ['walk_injured', 1.3, 0.65, 0],
    ['run', 0.7, 3.2, 0.03],
  ])('a foot that bears in a %s stays where it came down', (clip, cycle, speed, flight) => {
    // At rest the foot is level, so the height of its ankle is how far the sole lies below it.
    applyPose(bones, 'rest', 0)
    bones.root.updateMatrixWorld(true)
    const height = bones['foot.L'].getWorldPosition(new Vector3()).y
    // Where heel and toes of both feet are on the ground that goes by.
    const soles = (t: number) => {
      // The clips walk on the spot. Adding `speed * t` to z gives places on the ground, where a
      // foot that bears keeps its z.
      applyPose(bones, clip, t)
      bones.root.updateMatrixWorld(true)
      return ['foot.L', 'foot.R'].map(name =>
        bones[name].userData.sole.map((z: number) => {
          const at = bones[name].localToWorld(new Vector3(0, -height, 0.88 * z))
          return at.setZ(at.z + speed * t)
        }),
      )
    }
    const bore = [0, 0]
    // Steps of 10 ms, so 110 for a walk of 1.1 s.
    const [step, n] = [0.01, Math.round(cycle / 0.01)]
    let before = soles(cycle - step)
    for (let k = 0; k < n; k++) {
      const now = soles(cycle + k * step)
      const lowest = now.map((sole: Vector3[]) => Math.min(...sole.map(({ y }) => y)))
      // No sole may sink more than 2 mm into the ground. One must also touch it, except in a run,
      // which may be 3 cm up between two steps.
      expect(Math.min(...lowest)).toBeGreaterThan(-0.002)
      expect(Math.min(...lowest)).toBeLessThan(flight + 0.002)
      now.forEach((sole: Vector3[], side) => {
        // A point in the air counts as moving. One still point is enough, since a foot rolls from
        // heel to toe.
        const moved = sole.map((point, i) => (point.y < 2e-3 ? point.distanceTo(before[side][i]) : Infinity))
        // Still means under a tenth of the way the ground goes in a step: 1.25 mm in a walk.
        const still = Math.min(...moved) < 0.1 * speed * step
        if (still) bore[side]++
      })
      before = now
    }
    // The shortest share that a foot is meant to bear is 0.32, for the run.
    for (const frames of bore) expect(frames / n).toBeGreaterThan(0.28)
  })

  it('leaves nothing of the last pose behind', () => {
    const idle = pose('idle', 1)
    for (const name of ['run', 'walk_injured', 'talk_f', 'yell', 'shoved_L', 'tpose']) {
      // Without this, a clip that did nothing would pass the comparison below.
      expect(pose(name, 0.3)).not.toEqual(rest)
      expectSame(pose('idle', 1), idle)
    }
    expectSame(pose('nobody knows this', 2), rest)
    expectSame(pose('mx.not_loaded', 2), rest)
  })

  it('changes over between its two idles', () => {
    expectSame(pose('idleAuto', 5), pose('idle', 5))
    expectSame(pose('idleAuto', 15), pose('idle2', 5))
    // Half-way through the change from 9 s to 10 s the weight is 0.5, and the second idle is then
    // at 9.5 − 10 = −0.5 s.
    applyPose(bones, 'idle', 9.5)
    const first = bones['thigh.L'].quaternion.clone()
    applyPose(bones, 'idle2', -0.5)
    const half = first.slerp(bones['thigh.L'].quaternion, 0.5)
    applyPose(bones, 'idleAuto', 9.5)
    expect(half.angleTo(bones['thigh.L'].quaternion)).toBeLessThan(1e-6)
  })

  it('shoves to either side, and only the legs go on after half a second', () => {
    // A quarter of the shove is the peak of its push, so the chest shows the full 0.55.
    applyPose(bones, 'shoved', 0.25)
    const turn = bones.spine.rotation.y
    applyPose(bones, 'shoved_L', 0.25)
    expect(turn).toBeCloseTo(-0.55, 9)
    expect(bones.spine.rotation.y).toBeCloseTo(0.55, 9)
    applyPose(bones, 'shoved', 0.6)
    expect(bones.spine.rotation.y).toBeCloseTo(0, 9)
    expect(bones['shin.L'].rotation.x).toBeGreaterThan(0.05)
  })
})

// The weight of the wave is 0 at both ends and 1 in between, so at 1 s the arm has exactly the
// target angle. A look of 3 is held to 1.2, of which the chest takes 0.55 and the head 0.45.
it('waves over a pose for 2.2 s, and looks no further than a neck turns', () => {
  const idle = pose('idle', 1)
  applyWave(bones, 0)
  applyWave(bones, 2.2)
  expectSame(snapshot(bones), idle)
  applyWave(bones, 1)
  expect(bones['upperarm.R'].rotation.z).toBeCloseTo(-1.05, 9)
  applyPose(bones, 'rest', 0)
  applyLook(bones, 3, 1)
  expect(bones.spine.rotation.y).toBeCloseTo(0.66, 9)
  expect(bones.head.rotation.y).toBeCloseTo(0.54, 9)
})

describe('bakeClips', () => {
  it('samples a closed cycle, without tracks for bones that never turn', () => {
    const [walk, ...others] = bakeClips(bones, ['walk', 'mx.not_loaded'])
    expect(others).toEqual([])
    expect(walk.name).toBe('Marche')
    expect(walk.duration).toBeCloseTo(1.1, 9)
    const names = walk.tracks.map(t => t.name)
    expect(names).toContain('hips.position')
    expect(names).toContain('thigh.L.quaternion')
    expect(names).not.toContain('hand.L.quaternion')
    for (const track of walk.tracks) {
      // 1.1 s at 30 a second are 33 steps, and both ends get a key.
      expect(track.times).toHaveLength(34)
      const size = track.getValueSize()
      expectSame([...track.values.slice(0, size)], [...track.values.slice(-size)])
    }
    expectSame(snapshot(bones), rest)
  })

  it('takes along what swings', () => {
    const jiggle = createJiggle(bones, breastSprings(0.8))
    const [run] = bakeClips(bones, ['run'], { jiggle })
    const track = run.tracks.find(t => t.name === 'breast.L.position')!
    // Positions lie in the track as x, y, z in turn, so index 1 of three is the height.
    const heights = [...track.values].filter((_, i) => i % 3 === 1)
    expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(0.002)
  })
})
