/*
 * Drives the real weapon code frame by frame on a mannequin, with the rest of the engine replaced
 * by small stubs, and checks timing, poses, hits and what shots leave behind. Most tests start
 * from armed(), which builds a fresh state; take() then asks for a gun through `state.want` and
 * lets frames() run until it is in hand. Time passes only through frames(), so a test sets the
 * state, runs some seconds and reads the result. The tests of shells and holes mostly do without
 * Dada and step those objects themselves.
 */
import { Group, Mesh, Quaternion, Scene, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import { AimRig } from '../../armes/aim'
import { Sling } from '../../armes/sling'
import { applyPose } from '../../characters/motion/anim'
import { SoundKit } from '../../sons/son-kit'
import { makeMannequin } from '../../wounds/dev/mannequin'
import { createState } from '../state'
import type { Engine, Shootable } from '../types'
import { buckshotDirections } from './firing'
import { BulletHoles, LongGun, Pistol, ShellCasings } from './gunfx'
import { lowerGun } from './lowering'
import { GRIP, gunFrame, SUPPORT, WEAPONS, WeaponHandling } from './weapons'

const STEP = 1 / 60

/** Dada with his guns and nobody else; shots hit `struck`. */
function armed() {
  const scene = new Scene()
  const state = createState()
  const dada = makeMannequin()
  scene.add(dada.root)
  const struck: Shootable[] = []
  const shells = new ShellCasings(scene)
  // The stubs read `struck` at the moment of the shot, so a test may fill it after armed() has
  // returned. While it is empty everything misses; otherwise a single shot hits, and of a volley
  // the first four directions do.
  const engine = {
    state,
    shells,
    weapons: WEAPONS,
    sound: new SoundKit(),
    shooter: { size: 1, setEnabled() {} },
    life: { dead: false },
    moves: { suspended: false },
    panels: { refreshStatus() {} },
    controls: { turnDada() {} },
    horde: { list: [], noise: vi.fn(), hurt: vi.fn() },
    civ: { list: [], noise: vi.fn(), shot: vi.fn() },
    targets: {
      shoot: vi.fn(() => ({ hit: struck.length ? {} : null, owner: struck[0] ?? null })),
      volley: vi.fn((_from, dirs: Vector3[]) => ({
        hits: dirs.map((_, i) => (struck.length && i < 4 ? {} : null)),
        owners: struck,
      })),
    },
  } as unknown as Engine
  const arms = new WeaponHandling(engine)
  state.dada = dada
  const pistol = new Pistol()
  state.pistol = pistol
  state.guns = { pistol }
  dada.bones['hand.R'].add(pistol.root)
  pistol.root.position.set(...GRIP.pos)
  gunFrame(GRIP, pistol.root.quaternion)
  state.holster = arms.fitHolster(dada, pistol)
  state.rig = new AimRig(dada, pistol, { pos: new Vector3(...SUPPORT.pos), quat: new Quaternion() })
  state.sling = new Sling(dada)
  // placeGun() is given no more than the key, so the gun, its mount and its hands are entered in
  // the state before it is called.
  for (const key of ['shotgun', 'rifle']) {
    const { build, name, flash, shell, laser, mount } = WEAPONS[key]
    const gun = new LongGun(build!(), { name, flash, shell, laser })
    state.guns[key] = gun
    state.mounts[key] = state.sling.add(gun, mount)
    state.hands[key] = arms.longGunHands(key)
    arms.placeGun(key, false)
  }
  state.aim.set(0, 1.4, 8)
  // Runs whole frames, so 0.3 s is 18 of them. The order matters: the cycle moves on, the idle
  // pose is laid on the bones, and only then does handleWeapon() put arms and gun over it. `each`
  // comes last and sees the finished frame.
  const frames = (seconds: number, each?: () => void) => {
    for (let i = 0; i < Math.round(seconds / STEP); i++) {
      state.time += STEP
      state.frame++
      state.kickT += STEP
      arms.stepCycle(STEP)
      arms.poseGunCycles()
      applyPose(dada.bones, 'idle', state.time)
      // The pose changes the bones' local turns; world places are brought up to date before the
      // weapon code runs, and again after it for `each`.
      dada.root.updateMatrixWorld()
      arms.handleWeapon(STEP, arms.recoilKick(), null)
      dada.root.updateMatrixWorld()
      each?.()
    }
  }
  const take = (weapon: string, mode: 'ready' | 'aim' = 'ready') => {
    state.want = weapon
    state.mode = mode
    // Long enough for any change: the slowest, between the two long guns, takes 1.85 s to stow and
    // draw, and the shoulder 0.3 s more.
    frames(2.5)
  }
  return { engine, state, arms, frames, take, shells, struck, dada }
}

describe('cadence', () => {
  it('fires the pistol faster with both hands', () => {
    const { state, arms, take, frames } = armed()
    take('pistol', 'aim')
    expect(arms.pullTrigger()).not.toBeNull()
    frames(0.3)
    expect(arms.pullTrigger()).not.toBeNull()
    take('pistol', 'ready')
    expect(arms.pullTrigger()).not.toBeNull()
    // The same 0.3 s that sufficed with two hands is too short with one; 0.45 s is enough. The
    // refused pull is not counted, hence four shots in the end.
    frames(0.3)
    expect(arms.pullTrigger()).toBeNull()
    frames(0.15)
    expect(arms.pullTrigger()).not.toBeNull()
    expect(state.shots).toBe(4)
  })

  // The times follow from the weapon table. The shotgun's shell flies when the pump is back, 0.3 +
  // 0.17 = 0.47 s; the rifle's at the bolt's third phase, 0.32 + 0.48 * 0.78 = 0.694 s. Each fires
  // again after `total` plus `after`: 0.68 + 0.08 and 1.1 + 0.1.
  it.each([
    ['shotgun', 0.47, 0.76],
    ['rifle', 0.694, 1.2],
  ])('%s: its shell flies at %d s, it fires again after %d s', (key, shell, again) => {
    const { arms, take, frames, shells } = armed()
    take(key, 'aim')
    arms.pullTrigger()
    let t = 0
    let flew = 0
    let ready = 0
    frames(1.3, () => {
      t += STEP
      if (!flew && shells.list.length) flew = t
      // The trigger is pulled in every frame until a shot goes off; refused pulls must not put the
      // next shot off.
      if (!ready && arms.pullTrigger()) ready = t
    })
    expect(flew).toBeGreaterThanOrEqual(shell - 1e-6)
    expect(flew).toBeLessThan(shell + 2 * STEP)
    expect(ready).toBeGreaterThan(again - 1e-6)
    expect(ready).toBeLessThan(again + 2 * STEP)
  })

  it('stays silent while guns change hands, and throws the shell of a broken cycle', () => {
    const { state, arms, take, frames, shells } = armed()
    take('rifle', 'aim')
    arms.pullTrigger()
    // Still within the bolt's delay of 0.32 s, so the shell has not yet flown when the change of
    // guns breaks the cycle.
    frames(0.3)
    state.want = 'pistol'
    frames(0.05, () => expect(arms.pullTrigger()).toBeNull())
    expect(shells.list).toHaveLength(1)
    expect(state.pumpT).toBe(Number.POSITIVE_INFINITY)
    frames(2)
    expect(state.weapon).toBe('pistol')
    expect(arms.pullTrigger()).not.toBeNull()
  })
})

describe('shots', () => {
  it('are heard, and those who are hit know from where', () => {
    const { engine, arms, take, struck } = armed()
    const shooter = { setEnabled: vi.fn() }
    const monster = { id: 'm1', shooter }
    engine.horde.list.push(monster as never)
    struck.push({ m: monster, shooter } as never)
    take('shotgun')
    const result = arms.pullTrigger()
    // Seven pellets fly and the stub lets four hit. They share one owner, who is named once and
    // hurt once, not once for each pellet.
    expect(result).toMatchObject({ touched: 4, owners: ['m1'] })
    expect(engine.horde.noise).toHaveBeenCalledWith(expect.anything(), 35, 'coup de feu')
    expect(engine.horde.hurt).toHaveBeenCalledOnce()
    expect(engine.state.focus).toBe(shooter)
    expect(shooter.setEnabled).toHaveBeenCalledWith(true)
  })

  it('spread buckshot about the bore', () => {
    const bore = new Vector3(0.3, -0.2, 1).normalize()
    const dirs = buckshotDirections(bore)
    // Each direction is stretched until it reaches 1 along the bore, which puts all pellets on one
    // flat target. If they lie evenly about its centre, their sideways parts cancel and the sum
    // points along the bore.
    const middle = dirs.reduce((sum, d) => sum.addScaledVector(d, 1 / d.dot(bore)), new Vector3())
    expect(dirs).toHaveLength(7)
    expect(middle.normalize().distanceTo(bore)).toBeLessThan(1e-6)
    expect(Math.max(...dirs.map(d => d.angleTo(bore)))).toBeGreaterThan(0.005)
  })

  it('kick to their full height in a fifth of the recoil', () => {
    const { state, arms } = armed()
    const kick = (gun: string, one: boolean, t: number) => {
      Object.assign(state, { kickGun: gun, kickOne: one, kickT: t })
      return arms.recoilKick()
    }
    // The state is set by hand, so no shot is needed. A fifth of the rifle's recoilT of 0.36 s is
    // 0.072 s; at 0.121 s the pistol's 0.12 s are over and nothing is left of the kick.
    expect(kick('rifle', false, 0.072)).toBeCloseTo(1)
    expect(kick('pistol', true, 0.052)).toBeCloseTo(1.7)
    expect(kick('pistol', false, 0.121)).toBe(0)
  })
})

describe('while a text is read', () => {
  it.each(['pistol', 'shotgun'])('the %s points at the ground, he looks on, and no shot goes off', key => {
    const { state, arms, take, frames, dada } = armed()
    take(key)
    const look = () =>
      new Vector3(0, 0, 1).applyQuaternion(dada.bones.head.getWorldQuaternion(new Quaternion()))
    const before = look()
    // The height of the barrel's unit axis: 0 is level and -1 straight down, so below -0.5 means
    // more than 30 degrees under the horizon.
    const points = () => state.guns[key].axis(new Vector3()).y
    // lowerGun() runs after handleWeapon() in each frame, since it turns down a gun that has
    // already been placed.
    const through = (seconds: number) => frames(seconds, () => lowerGun(state, STEP))
    state.reads = true
    through(1)
    expect(points()).toBeLessThan(-0.5)
    expect(look().angleTo(before)).toBeLessThan(0.35)
    expect(arms.pullTrigger()).toBeNull()
    state.reads = false
    // With the text put away, a friend 2 m ahead must be reason enough to keep the gun down. Once
    // he stands 3 m to the side it comes up and fires again.
    const friend = { c: { root: new Group() }, o: {}, gone: false }
    friend.c.root.position.set(0, 0, 2)
    state.people = { list: [friend] } as unknown as typeof state.people
    through(1)
    expect(points(), 'a friend stands before him').toBeLessThan(-0.5)
    friend.c.root.position.x = 3
    through(1)
    expect(points()).toBeGreaterThan(-0.2)
    expect(arms.pullTrigger()).not.toBeNull()
  })

  it('an aim stays where it is', () => {
    const { state, take, frames } = armed()
    take('pistol', 'aim')
    const axis = state.guns.pistol.axis(new Vector3())
    state.reads = true
    frames(1, () => lowerGun(state, STEP))
    expect(state.guns.pistol.axis(new Vector3()).angleTo(axis)).toBeLessThan(0.05)
  })
})

describe('changing guns', () => {
  it.each([
    ['pistol', 'shotgun', 'ready'],
    ['shotgun', 'rifle', 'aim'],
    ['rifle', 'pistol', 'aim'],
    ['pistol', 'rifle', 'ready'],
  ] as const)('%s to %s (%s): nothing jumps', (from, to, mode) => {
    const { state, take, frames, dada } = armed()
    take(from, mode)
    const watched = [
      ...Object.values(state.guns).map(gun => gun.root),
      dada.bones['hand.L'],
      dada.bones['hand.R'],
    ]
    // World places, because a gun changes parents between hand and back; its local position could
    // leap while nothing moves in the picture.
    const place = () => watched.map(o => o.getWorldPosition(new Vector3()))
    const turn = () => watched.map(o => o.getWorldQuaternion(new Quaternion()))
    let [p, q] = [place(), turn()]
    state.want = to
    frames(2.5, () => {
      const [np, nq] = [place(), turn()]
      watched.forEach((o, i) => {
        const at = `${o.name} at ${state.weapon} ${state.draw.toFixed(2)}`
        // Speeds against the frame before: 9 m/s allows 15 cm in one frame, and 45 rad/s allows
        // 0.75 rad.
        expect(np[i].distanceTo(p[i]) / STEP, at).toBeLessThan(9)
        expect(nq[i].angleTo(q[i]) / STEP, at).toBeLessThan(45)
      })
      ;[p, q] = [np, nq]
    })
    expect(state.weapon).toBe(to)
    expect(state.draw).toBe(1)
  })

  it('waits until a move has given the arms back', () => {
    const { engine, state, take, frames } = armed()
    take('rifle')
    // While the move holds the arms the wish for another gun is only kept: after 12 frames the
    // rifle is still fully drawn.
    Object.assign(engine.moves, { suspended: true, act: null })
    state.want = 'shotgun'
    frames(0.2)
    expect(state.draw).toBe(1)
  })
})

describe('what a shot leaves', () => {
  it('shells bounce, clink and lie along the slope; the oldest vanish', () => {
    const scene = new Scene()
    const clink = vi.fn()
    const shells = new ShellCasings(scene, clink)
    const slope = new Vector3(0.3, 1, 0).normalize()
    shells.ground = () => 2
    shells.normal = () => slope
    shells.eject(new Vector3(0, 3.4, 0), new Vector3(-2, 1.5, 0), '12')
    for (let i = 0; i < 200; i++) shells.update(STEP)
    const { group, rest, r } = shells.list[0]
    expect(rest).toBe(true)
    // At rest the shell's middle lies its own radius above the ground, and its long axis, +z, is
    // at right angles to the slope's normal.
    expect(group.position.y).toBeCloseTo(2 + r)
    expect(new Vector3(0, 0, 1).applyQuaternion(group.quaternion).dot(slope)).toBeCloseTo(0)
    expect(clink.mock.calls.length).toBeGreaterThan(1)
    expect(clink.mock.calls[0][0]).toBe(1)
    // With the one already lying there 32 are thrown, and 30 may stay. A kind that the tables
    // don't know must still give a shell.
    for (let i = 0; i < 31; i++) shells.eject(new Vector3(), new Vector3(), 'inconnue')
    expect(shells.list).toHaveLength(30)
    expect(scene.children.filter(o => o.visible)).toHaveLength(30)
  })

  it('holes stay, their dust blows away', () => {
    const scene = new Scene()
    const holes = new BulletHoles(scene)
    const down = new Vector3(0, -1, 0)
    // One hole more than the 60 that are kept. The 31 steps after it are just over half a second,
    // by which time the dust has to be gone.
    for (let i = 0; i < 61; i++) holes.add(new Vector3(i, 3, 0), down)
    expect(new Vector3(0, 0, 1).applyQuaternion(holes.list[0].quaternion).dot(down)).toBeCloseTo(1)
    for (let i = 0; i < 31; i++) holes.update(STEP)
    expect(holes.puffs).toHaveLength(0)
    expect(scene.children.filter(o => o.visible)).toHaveLength(60)
  })

  it('blood leaps from whom a shot enters, and is gone in half a second', () => {
    const { engine, arms, take } = armed()
    const scene = new Scene()
    const holes = new BulletHoles(scene)
    Object.assign(engine, { holes, vp: { scene } })
    take('pistol')
    arms.pullTrigger()
    expect(holes.puffs).toHaveLength(0)
    const point = new Vector3(0, 1.3, 6)
    Object.assign(engine.targets, { shoot: () => ({ hit: { bone: 'chest', point }, owner: null }) })
    // Puts the last shot far enough back for the next pull to fire without any frames in between.
    engine.state.lastShot = -9
    arms.pullTrigger()
    expect(holes.puffs.map(({ sprite }) => sprite.position.distanceTo(point) < 0.1)).toEqual([true])
    for (let i = 0; i < 31; i++) holes.update(STEP)
    expect(holes.puffs).toHaveLength(0)
  })

  it('a hole in a door swings with it, stays while it is hidden, and goes when it is blown up', () => {
    const scene = new Scene()
    const pivot = new Group()
    const [door, wall] = [new Mesh(), new Mesh()]
    wall.matrixAutoUpdate = false
    scene.add(pivot.add(door), wall)
    const holes = new BulletHoles(scene)
    const ahead = new Vector3(0, 0, 1)
    holes.add(new Vector3(1, 1, 0), ahead, door)
    holes.add(new Vector3(1, 1, 0), ahead, wall)
    pivot.rotation.y = Math.PI / 2
    scene.updateMatrixWorld()
    const [inDoor, inWall] = holes.list.map(hole => hole.getWorldPosition(new Vector3()))
    // A hole sits a millimetre off the surface along the given direction. The quarter turn takes
    // (1, 1, 0.001) to (0.001, 1, -1), while the hole in the wall stays put.
    expect(inDoor.distanceTo(new Vector3(0.001, 1, -1))).toBeLessThan(1e-6)
    expect(inWall.distanceTo(new Vector3(1, 1, 0.001))).toBeLessThan(1e-6)
    const shown = () => holes.list.map(({ visible }) => visible)
    // as while a picture leaves out the storey
    pivot.visible = false
    scene.updateMatrixWorld()
    expect(shown()).toEqual([true, true])
    // Taking the door out of the scene differs from hiding it: only now does its hole go, and the
    // one in the wall remains.
    pivot.removeFromParent()
    scene.updateMatrixWorld()
    expect(shown()).toEqual([false, true])
  })

  it('the flash lasts frames, and one light serves all guns', () => {
    const { state } = armed()
    const { pistol, shotgun } = state.guns
    const seen: number[] = []
    shotgun.fire()
    for (let i = 0; i < 4; i++) {
      shotgun.update(STEP)
      // The idle pistol is updated after the shotgun in every frame and must not put out the light
      // they share. The flash is 1.9 * 64 in its first frame, 1.9 * 40 = 76 for two more, then
      // dark.
      pistol.update(STEP)
      seen.push(shotgun.light.intensity)
    }
    expect(shotgun.light).toBe(pistol.light)
    expect(seen).toEqual([1.9 * 64, 76, 76, 0].map(v => expect.closeTo(v)))
  })
})
