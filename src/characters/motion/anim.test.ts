import { type Bone, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import { essaiSquelette } from '../dev/essai-squelette'
import { applyLook, applyPose, applyWave, bakeClips } from './anim'
import { breastSprings, createJiggle } from './jiggle'

const { byName: bones } = essaiSquelette()
const pose = (name: string, t: number) => {
  applyPose(bones, name, t)
  return snapshot(bones)
}
const snapshot = (b: Record<string, Bone>) =>
  Object.values(b).flatMap(bone => [...bone.quaternion.toArray(), ...bone.position.toArray()])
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
    applyPose(bones, 'walk', 0.275)
    expect(bones['thigh.L'].rotation.x).toBeCloseTo(-0.45, 9)
    expect(bones['thigh.R'].rotation.x).toBeCloseTo(0.45, 9)
    expect(bones.spine.rotation.y).toBeCloseTo(-0.12, 9)
    expectSame(pose('walk', 0), pose('walk', 1.1))
    expectSame(pose('run', 0.1), pose('run', 0.8))
  })

  it.each(['walk', 'walk_sad', 'walk_injured', 'walk_text'])(
    'keeps the lower foot of a %s on the ground',
    clip => {
      applyPose(bones, 'rest', 0)
      bones.root.updateMatrixWorld(true)
      const sole = bones['foot.L'].getWorldPosition(new Vector3()).y
      for (let t = 0; t < 1.4; t += 0.05) {
        applyPose(bones, clip, t)
        bones.root.updateMatrixWorld(true)
        const soles = ['foot.L', 'foot.R'].flatMap(name =>
          [-0.05, 0.12].map(z => bones[name].localToWorld(new Vector3(0, -sole, z)).y),
        )
        expect(Math.min(...soles)).toBeCloseTo(0, 3)
      }
    },
  )

  it('leaves nothing of the last pose behind', () => {
    const idle = pose('idle', 1)
    for (const name of ['run', 'walk_injured', 'talk_f', 'yell', 'shoved_L', 'tpose']) {
      expect(pose(name, 0.3)).not.toEqual(rest)
      expectSame(pose('idle', 1), idle)
    }
    expectSame(pose('nobody knows this', 2), rest)
    expectSame(pose('mx.not_loaded', 2), rest)
  })

  it('changes over between its two idles', () => {
    expectSame(pose('idleAuto', 5), pose('idle', 5))
    expectSame(pose('idleAuto', 15), pose('idle2', 5))
    applyPose(bones, 'idle', 9.5)
    const first = bones['thigh.L'].quaternion.clone()
    applyPose(bones, 'idle2', -0.5)
    const half = first.slerp(bones['thigh.L'].quaternion, 0.5)
    applyPose(bones, 'idleAuto', 9.5)
    expect(half.angleTo(bones['thigh.L'].quaternion)).toBeLessThan(1e-6)
  })

  it('shoves to either side, and only the legs go on after half a second', () => {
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
    const heights = [...track.values].filter((_, i) => i % 3 === 1)
    expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(0.002)
  })
})
