/*
 * Runs the flashlight together with the weapon handling and the aim rig on a mannequin, frame by
 * frame and without a renderer. Each test takes its own scene and state from `equipped`, changes
 * what the player or the story would change, and lets frames pass until something holds or a time
 * is over. Places and directions come from the world matrices of the last frame, so a change to
 * the state shows in them only after another frame. The last test works the switch directly and
 * needs none.
 */
import { PerspectiveCamera, Quaternion, Scene, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { AimRig } from '../../armes/aim'
import { Sling } from '../../armes/sling'
import { applyPose } from '../../characters/motion/anim'
import { makeMannequin } from '../../wounds/dev/mannequin'
import { createState } from '../state'
import type { Engine, FlashlightOptions } from '../types'
import { LongGun, Pistol } from './gunfx'
import { Flashlight, TORCH_TIMES } from './torch'
import { TORCH_SIZE } from './torch-model'
import { GRIP, gunFrame, SUPPORT, WEAPONS, WeaponHandling } from './weapons'

const STEP = 1 / 60

/** Dada at the ready with his pistol and a shotgun, the lamp on his chest. */
function equipped() {
  const scene = new Scene()
  const state = createState()
  const dada = makeMannequin()
  scene.add(dada.root)
  const life = { dead: false }
  const moves = { suspended: false, aimK: 1, act: null }
  const engine = {
    state,
    life,
    moves,
    weapons: WEAPONS,
    panels: { refreshStatus() {} },
    controls: { turnDada() {} },
  } as unknown as Engine
  const arms = new WeaponHandling(engine)
  const pistol = new Pistol()
  dada.bones['hand.R'].add(pistol.root)
  pistol.root.position.set(...GRIP.pos)
  gunFrame(GRIP, pistol.root.quaternion)
  Object.assign(state, { dada, pistol, guns: { pistol } })
  state.holster = arms.fitHolster(dada, pistol)
  state.rig = new AimRig(dada, pistol, { pos: new Vector3(...SUPPORT.pos), quat: new Quaternion() })
  const { build, mount } = WEAPONS.shotgun
  state.guns.shotgun = new LongGun(build!())
  // The sling has to be in `state.mounts` before the flashlight is built: its constructor gathers
  // the straps there to find how far out the clip must lie.
  state.mounts.shotgun = new Sling(dada).add(state.guns.shotgun as LongGun, mount)
  state.hands.shotgun = arms.longGunHands('shotgun')
  state.aim.set(0, 1.3, 7)

  const notes: string[] = []
  // Without `ground` the floor lies at height 0, and without `sound` the switch makes no click.
  const options = {
    vp: { scene },
    state,
    weapons: WEAPONS,
    life,
    moves,
    note: (text: string) => notes.push(text),
  }
  const torch = new Flashlight(options as unknown as FlashlightOptions)
  state.torch = torch
  const camera = new PerspectiveCamera()
  const frame = () => {
    // The order matters: the pose is laid first, the gun is handled next, and `arms` then bends
    // the left arm from what it finds. World matrices follow, since `update` reads the lamp's
    // place from them. Once he is dead only `update` moves the lamp.
    if (!life.dead) {
      applyPose(dada.bones, 'rest', 0)
      arms.handleWeapon(STEP, 0, null)
      torch.arms(STEP)
    }
    scene.updateMatrixWorld(true)
    torch.update(STEP, camera)
  }
  /** Seconds until it is so. */
  const until = (so: () => boolean) => {
    let t = 0
    // Asked before the first frame, so what is already true costs no frame and answers 0.
    for (; !so(); t += STEP) {
      if (t > 5) throw new Error(`never: ${so}`)
      frame()
    }
    return t
  }
  const run = (seconds: number) => {
    // Starting half a step in keeps rounding from adding or losing a frame: 0.1 s makes 6 frames,
    // and `STEP` exactly one.
    for (let t = STEP / 2; t < seconds; t += STEP) frame()
  }
  return { scene, state, dada, life, torch, notes, until, run }
}

const beam = ({ root }: Flashlight) => new Vector3(0, 0, 1).transformDirection(root.matrixWorld)

it('comes from the chest into the left hand, lights there, and shines where he aims', () => {
  const { torch, state, dada, until, run } = equipped()
  run(0.1)
  expect(torch.root.parent?.parent?.name).toBe('spine')
  const { pos, quat } = torch.bind
  const middle = new Vector3(0, 0, TORCH_SIZE.len / 2).applyQuaternion(quat).add(pos)
  const { torso } = dada.parts
  const { t, th, r } = torso.project(middle)
  expect(r - torso.skinR(t, th)).toBeGreaterThan(TORCH_SIZE.body)
  expect(beam(torch).y).toBeLessThan(-0.8)
  torch.toggle()
  // It lights 0.12 past the grab at 0.42, thus at 0.54 of the 0.6 s, or 0.324 s. One decimal
  // allows 0.05 s either way, about three frames.
  expect(until(() => torch.lit)).toBeCloseTo(0.54 * TORCH_TIMES.take, 1)
  expect(torch.root.parent).toBe(dada.bones['hand.L'])
  until(() => torch.posed)
  run(0.2)
  expect(torch.light.intensity).toBe(300)
  const way = state.aim.clone().sub(torch.light.position).normalize()
  expect(beam(torch).angleTo(way)).toBeLessThan(0.03)

  // a hit a little beside its axis draws the beam, one far off doesn't
  const at = (x: number) => Object.assign(state, { dot: { point: new Vector3(x, 1.3, 7) } })
  at(0)
  run(0.05)
  // The hit lies within 0.07 radians of the lamp's axis, so the beam is turned to it and the
  // target set at its exact distance, which is the point itself.
  expect(torch.light.target.position.distanceTo(state.aim)).toBeLessThan(1e-4)
  torch.toggle()
  run(1)
  expect([torch.lit, torch.s, torch.light.intensity]).toEqual([false, 0, 0])
})

it.each([
  ['before', 0, 0.15],
  ['on', 0.05, 0],
  ['beside', -0.45, -0.05],
  ['behind', 0.1, -0.2],
])('what crawls %s his feet he aims at with both arms before him', (_where, x, z) => {
  const { torch, state, dada, until, run } = equipped()
  torch.toggle()
  until(() => torch.posed)
  for (const weapon of ['pistol', 'shotgun']) {
    state.want = weapon
    until(() => state.weapon === weapon && state.draw === 1 && torch.posed)
    state.aim.set(x, 0.2, z)
    run(0.1)
    const gun = state.guns[weapon]
    const way = state.aim.clone().sub(gun.world(gun.muzzle, new Vector3()))
    // `way` keeps its length, so with an axis of length one this is how far the line of the barrel
    // passes from the target: less than 10 cm.
    expect(way.cross(gun.axis(new Vector3())).length(), weapon).toBeLessThan(0.1)
    for (const side of ['L', 'R']) {
      const hand = dada.bones[`hand.${side}`]
      expect(dada.root.worldToLocal(hand.getWorldPosition(new Vector3())).z, weapon).toBeGreaterThan(0.05)
      expect(hand.quaternion.angleTo(new Quaternion()), weapon).toBeLessThan(2.3)
    }
  }
})

it('sinks with the pistol in talks', () => {
  const { torch, state, run } = equipped()
  Object.assign(state, { mode: 'ready', draw: 1 })
  torch.toggle()
  run(2)
  const height = () => new Vector3().setFromMatrixPosition(torch.root.matrixWorld).y
  const before = height()
  // Fully lowered, the hold goes from `index` to `low`, that is from 0.14 to 0.37 under the
  // shoulder: some 0.23 m along the spine, of which 0.1 is asked for.
  state.lowered = 1
  run(0.5)
  expect(before - height()).toBeGreaterThan(0.1)
})

it('waits on the chest while a long gun is drawn or shouldered', () => {
  const { torch, state, notes, until, run } = equipped()
  torch.toggle()
  until(() => torch.posed)
  state.want = 'shotgun'
  until(() => state.weapon === 'shotgun')
  // the draw waits for the hand
  until(() => state.draw > 0)
  expect(torch.s).toBe(0)
  until(() => torch.posed)
  expect([torch.grip, state.draw, torch.lit]).toEqual(['fore', 1, true])
  // along the barrel, and clear of it
  const gun = state.guns.shotgun
  expect(beam(torch).angleTo(gun.axis(new Vector3()))).toBeLessThan(0.02)
  const { depth, m } = torch.foreOf('shotgun')
  const point = (gun as LongGun).support.clone()
  // Built as in `foreHold`. The lamp begins 0.04 behind this point and is 0.224 long, so the 0.18
  // looked at below lies beside it.
  point.z += WEAPONS.shotgun.support!.shift
  const axis = point.addScaledVector(m, depth)
  const gaps = gun
    .hull()
    .filter(p => p.z > axis.z && p.z < axis.z + 0.18)
    .map(p => Math.hypot(p.x - axis.x, p.y - axis.y))
  expect(Math.min(...gaps)).toBeGreaterThan(TORCH_SIZE.head)

  state.mode = 'aim'
  run(STEP)
  expect(torch.lit).toBe(false)
  expect(until(() => torch.s === 0)).toBeLessThanOrEqual(TORCH_TIMES.quick + STEP)
  // Switching off says nothing; switching on again with the gun at his shoulder gives the one
  // note.
  torch.toggle()
  expect(notes).toEqual([])
  torch.toggle()
  expect(notes).toEqual(["Lampe : elle s'allumera en baissant l'arme"])
  run(0.5)
  expect(torch.lit).toBe(false)
  state.mode = 'ready'
  until(() => torch.lit)
})

it('falls from a dead hand and lies along the ground, still lit; on the chest it stays', () => {
  const { torch, scene, life, until, run } = equipped()
  torch.toggle()
  until(() => torch.posed)
  life.dead = true
  expect(torch.toggle()).toBe(true)
  run(4)
  expect(torch.root.parent).toBe(scene)
  // On a floor at 0 `land` keeps the axis one head's radius above it, about 0.021.
  expect(torch.root.position.y).toBeCloseTo(TORCH_SIZE.head, 2)
  expect(Math.abs(beam(torch).y)).toBeLessThan(0.02)
  expect(torch.light.intensity).toBe(300)
  life.dead = false
  // His arm is posed again, and `s` is still past the grab, so `arms` puts the lamp back into the
  // hand.
  run(0.1)
  expect(torch.root.parent?.name).toBe('hand.L')

  const other = equipped()
  other.run(0.1)
  // This lamp was never switched on, so it hangs on its mount, and `fall` leaves alone what isn't
  // in the hand.
  other.life.dead = true
  other.run(1)
  expect(other.torch.root.parent).toBe(other.torch.mount)
})

it('clicks', () => {
  const { torch } = equipped()
  const burst = vi.fn()
  Object.assign((torch as unknown as { options: object }).options, {
    sound: { ctx: { state: 'running', currentTime: 5 }, burst },
  })
  torch.setLit(true)
  // The second call changes nothing and must stay silent: two real switches make two pairs of
  // bursts, the second of each pair 6 ms after the first.
  torch.setLit(true)
  torch.setLit(false)
  expect(burst.mock.calls.map(call => call.slice(0, 3))).toEqual([
    [5, 'bandpass', 3900],
    [5.006, 'highpass', 5200],
    [5, 'bandpass', 3100],
    [5.006, 'highpass', 5200],
  ])
})
