/*
 * Checks how far `createJiggle` moves bones from their rest, first by springs that lag behind the
 * body, then by hair that is pushed out of it. A test builds a new skeleton, creates the springs
 * on it, moves the body, calls `update` and measures the offset. Skeletons aren't shared, because
 * the tests move their roots and the springs keep state from one update to the next. The hair
 * tests give their spring no gain, so that what they measure is the push alone.
 */
import { type Bone, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { essaiSquelette } from '../dev/essai-squelette'
import type { HairCollision, RadialQuery } from '../types'
import { applyPose } from './anim'
import { breastSprings, createJiggle } from './jiggle'

/**
 * Posing at rest is needed, not just tidy: it stores `userData.rest`, which `offset` subtracts.
 */
const setup = () => {
  const { byName } = essaiSquelette()
  applyPose(byName, 'rest', 0)
  return byName
}
/**
 * Measured in the frame of the bone's parent, so it stays the same when the whole body is moved or
 * turned.
 */
const offset = (bone: Bone) => bone.position.clone().sub(bone.userData.rest)

describe('springs', () => {
  it('start without lag, trail behind a body that moves, and come to rest with it', () => {
    const bones = setup()
    const jiggle = createJiggle(bones, breastSprings(0.5))!
    expect(jiggle.names).toEqual(['breast.L', 'breast.R'])
    // The first update takes the body where it is, so nothing lags yet.
    jiggle.update(1 / 60)
    expect(offset(bones['breast.L']).length()).toBeLessThan(1e-9)
    // A second at 3 m/s towards +z; the offset must point the other way.
    for (let i = 0; i < 60; i++) {
      bones.root.position.z += 0.05
      jiggle.update(1 / 60)
    }
    expect(offset(bones['breast.L']).z).toBeLessThan(-0.005)
    // Five seconds of standing still, enough for the swing to die down below 0.1 mm.
    for (let i = 0; i < 300; i++) jiggle.update(1 / 60)
    expect(offset(bones['breast.L']).length()).toBeLessThan(1e-4)
    bones.root.position.z += 3
    // After a jump of 3 m the springs would be left far behind. `reset` makes the next update
    // start from the new place, like a first one.
    jiggle.reset()
    jiggle.update(0.02)
    expect(offset(bones['breast.L']).length()).toBeLessThan(1e-9)
  })

  it('never go past their limit, whichever way the body faces', () => {
    const bones = setup()
    const jiggle = createJiggle(bones, breastSprings(1))!
    jiggle.update(0.01)
    bones.root.rotation.y = Math.PI / 2
    jiggle.reset()
    jiggle.update(0.01)
    bones.root.position.x += 10
    // Next to no time, so the spring can't catch up and the limit alone decides. The lag is along
    // x in the world, but along z for a body turned by a quarter.
    jiggle.update(1e-6)
    // The mass stayed 10 m behind a body that faces +x.
    expect(offset(bones['breast.L']).z).toBeCloseTo(-0.05, 6)
  })

  it('do nothing without time, and count a long frame as a short one', () => {
    const moved = (dt: number) => {
      const bones = setup()
      const jiggle = createJiggle(bones, breastSprings(0.5))!
      jiggle.update(0.01)
      bones.root.position.y += 0.1
      jiggle.update(dt)
      return offset(bones['breast.L']).y
    }
    // Without time nothing is written, although the body has already moved by 10 cm.
    expect(moved(0)).toBe(0)
    expect(moved(-1)).toBe(0)
    // A frame of a second counts as 0.05 s.
    expect(moved(1)).toBeCloseTo(moved(0.05), 12)
  })

  it('exist only for bones that exist', () => {
    const bones = setup()
    const { 'breast.L': _, ...others } = bones
    // A spring whose bone is missing is dropped. If none is left the result is null, which callers
    // have to expect.
    expect(createJiggle(others, breastSprings(0.5))!.names).toEqual(['breast.R'])
    expect(createJiggle({ head: bones.head }, breastSprings(0.5))).toBeNull()
    expect(breastSprings(0.01)).toEqual([])
    expect(breastSprings(0.5)[0]).toEqual({ name: 'breast.L', f: 3.5, zeta: 0.15, gain: 1, max: 0.03 })
  })
})

describe('hair against the body', () => {
  // Answer of a query where there is no body. As a radius it is smaller than any distance, so
  // nothing lies inside.
  const NONE = -1
  /** A round body that ends at a height above the neck. */
  const round = (radius: number, top: number): RadialQuery =>
    Object.assign((y: number) => (y < top ? radius : NONE), {
      // How far it is up to the end of the body; negative above it.
      up: (y: number) => top - y,
      beyond: (y: number, r: number) => y >= top || radius <= r,
    })
  /** One sample of the scalp's hair (or of the left lock), at a place measured from the neck. */
  const pushed = (
    at: [number, number, number],
    options: Partial<HairCollision> & {
      /**
       * Radius, and the height of its end above the neck.
       */
      trunk?: [number, number]
      lock?: number
      planar?: number
      turn?: number
    } = {},
  ) => {
    const bones = setup()
    const neck = new Vector3().setFromMatrixPosition(bones.head.matrixWorld)
    const name = options.lock ? 'lock.L' : 'hair.1'
    // Test places are given from the neck, but the sample wants them in the world.
    const p = new Vector3(...at).add(neck)
    // `gain: 0` keeps the spring's own lag out of the result. `options` is spread last, so a test
    // can replace any of the bodies set here.
    const jiggle = createJiggle(bones, [{ name, f: 2, zeta: 0.3, gain: 0, max: 0.1 }], {
      samples: new Float32Array([p.x, p.y, p.z, 1, 0, options.lock ?? 0, options.planar ?? 0]),
      neck,
      back: new Vector3(0, 0, -1),
      side: new Vector3(1, 0, 0),
      radial: round(options.trunk?.[0] ?? NONE, neck.y + (options.trunk?.[1] ?? 9)),
      depth: () => NONE,
      neckRadial: round(NONE, 9),
      limbs: [],
      gap: 0.01,
      ...options,
    })!
    // Turned only after the springs were created, so the sample belongs to the unturned head and
    // is carried round with it.
    bones.head.rotation.y = options.turn ?? 0
    jiggle.update(0.01)
    return offset(bones[name])
  }
  const near = (v: Vector3, x: number, y: number, z: number) =>
    expect(v.distanceTo(new Vector3(x, y, z))).toBeLessThan(1e-5)

  it('goes out by the shortest way', () => {
    // From 0.06 out to the neck's radius of 0.08 makes 0.02.
    near(pushed([0, -0.1, 0.06], { neckRadial: round(0.08, 9) }), 0, 0, 0.02)
    near(pushed([0, -0.2, 0.1], { trunk: [0.13, 9] }), 0, 0, 0.03)
    // The body ends 0.01 above this point, so up is shorter than the 0.03 outwards. The lock in
    // the next case goes outwards all the same.
    near(pushed([0, -0.2, 0.1], { trunk: [0.13, -0.19] }), 0, 0.01, 0)
    near(pushed([0, -0.2, 0.1], { trunk: [0.13, -0.19], lock: 1 }), 0, 0, 0.03)
    // A planar sample is pushed straight back, to the depth of 0.02 behind the neck. The next one
    // is already 0.1 behind, past its depth of 0.08, and stays.
    near(pushed([0.1, -0.2, 0], { trunk: [0.18, 9], depth: () => 0.02, planar: 1 }), 0, 0, -0.02)
    near(pushed([0, -0.2, -0.1], { trunk: [0.18, 9], depth: () => 0.08, planar: 1 }), 0, 0, 0)
  })

  // In the world the push goes along +x, but the bone moves in the head's frame, where it is the
  // same 0.03 along z as without the turn.
  it('is pushed in the frame of a head that has turned', () => {
    // Turned a quarter to the left, what hung in front hangs over the left shoulder.
    near(pushed([0, -0.2, 0.1], { trunk: [0.13, 9], turn: Math.PI / 2 }), 0, 0, 0.03)
  })

  it('lies on an arm that is raised under it', () => {
    const bones = setup()
    const neck = new Vector3().setFromMatrixPosition(bones.head.matrixWorld)
    const a = neck.clone().add(new Vector3(0.1, -0.2, 0))
    // The sample is 0.04 beside the arm's axis. It must be 0.06 away, the radius of 0.05 and the
    // gap of 0.01, so it moves by 0.02.
    const arm = { bones: ['upperarm.L'], a, b: a.clone().add(new Vector3(0, -0.3, 0)), r: 0.05 }
    near(pushed([0.14, -0.3, 0], { limbs: [arm] }), 0.02, 0, 0)
  })

  it('moves no bone by more than 25 cm', () => {
    // Getting out of a body of 2 m would take 1.9 m.
    expect(pushed([0, -0.2, 0.1], { trunk: [2, 9] }).length()).toBeCloseTo(0.25, 6)
  })
})
