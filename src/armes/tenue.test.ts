/*
 * Runs the aim rig, the hand frames and the sling on a mannequin with guns from their real
 * builders, and checks where things end up in world space. Guns pass through `carried`, which
 * gives them a root that can hang from a hand bone or a sling mount. Tests then pose the man, or
 * ask for a pose, and compare muzzles, butts and wrists with the target by distance and angle. The
 * man is rebuilt before each test, but within one test he keeps whatever pose the last rig call
 * left him in.
 */
import { Group, Matrix4, Quaternion, Vector3 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import type { Character } from '../characters/types'
import { UP } from '../shared/space'
import { makeMannequin } from '../wounds/dev/mannequin'
import { AimRig, FORE_HOLD, gunLook, handOn, invert, LONG } from './aim'
import { buildRifle } from './carabine'
import { buildShotgun } from './fusil'
import { buildBeretta } from './pistolet'
import { SLING, Sling } from './sling'
import type { GunModel } from './types'

/** A gun as the engine carries it: a root with the model in it. */
function carried({ model, points }: GunModel) {
  const root = new Group()
  root.name = model.name
  root.add(model)
  return {
    root,
    muzzle: points.muzzle,
    bore: points.muzzle.y,
    butt: points.butt!,
    support: points.pump ?? points.fore!,
    hull() {
      const found: Vector3[] = []
      root.updateMatrixWorld(true)
      // Inverts a copy, since inverting `root.matrixWorld` itself would corrupt the transform that
      // the vertices are about to go through. Going to the world and back gives root-frame points
      // wherever the root hangs.
      const toRoot = new Matrix4().copy(root.matrixWorld).invert()
      root.traverse(o => {
        const position = (o as { geometry?: { attributes: { position: never } } }).geometry?.attributes
          .position
        // `traverse` also visits groups, which have no geometry.
        if (!position) return
        const { count } = position as { count: number }
        for (let i = 0; i < count; i++) {
          found.push(
            new Vector3().fromBufferAttribute(position, i).applyMatrix4(o.matrixWorld).applyMatrix4(toRoot),
          )
        }
      })
      return found
    },
  }
}

/** The two points, one of each list, that lie nearest as seen from behind. */
function closest(as: Vector3[], bs: Vector3[]): [Vector3, Vector3] {
  // Both lists need at least one point. On a tie the earlier pair stays, because only a strictly
  // smaller distance replaces it.
  let best: [Vector3, Vector3] = [as[0], bs[0]]
  // Leaves z out, so that the caller can compare the depths of two lines that cross in x and y.
  const far = (a: Vector3, b: Vector3) => Math.hypot(a.x - b.x, a.y - b.y)
  for (const a of as) for (const b of bs) if (far(a, b) < far(...best)) best = [a, b]
  return best
}
/**
 * Uses the world matrix as last computed, so matrices must be up to date before the call. `turnOf`
 * refreshes them itself. The point is cloned and stays in its own frame.
 */
const worldOf = (o: { matrixWorld: Matrix4 }, point: Vector3) => point.clone().applyMatrix4(o.matrixWorld)
const turnOf = (o: Group | Character['bones'][string]) => o.getWorldQuaternion(new Quaternion())

let man: Character
beforeEach(() => {
  man = makeMannequin()
})

function withPistol() {
  const gun = carried(buildBeretta())
  gun.root.position.set(0.026, -0.058, 0.004)
  // The barrel runs down the hand bone's −y, along the fingers, tilted a little towards +z.
  const barrel = new Vector3(0, -1, 0.18).normalize()
  const up = new Vector3(0, 0.18, 1)
  // A basis needs right angles. These two already have them (−1 × 0.18 + 0.18 × 1 = 0), so only
  // the length changes here, but the subtraction keeps the basis valid if either vector is
  // altered.
  up.addScaledVector(barrel, -up.dot(barrel)).normalize()
  // `up` × `barrel` gives x, in that order, for a right-handed basis. The reverse order would
  // mirror the gun, which no quaternion can express.
  gun.root.quaternion.setFromRotationMatrix(
    new Matrix4().makeBasis(new Vector3().crossVectors(up, barrel), up, barrel),
  )
  man.bones['hand.R'].add(gun.root)
  man.root.updateMatrixWorld(true)
  return { gun, rig: new AimRig(man, gun, handOn('L', new Vector3(0, 0.02, 0), FORE_HOLD)) }
}

describe('pistol', () => {
  it.each([
    ['ahead', [0, 1.3, 7]],
    ['up on the left', [2, 3.5, 4]],
    ['at the feet on the right', [-1.5, 0, 3]],
    ['an arm away', [0, 1.4, 0.6]],
  ] as const)('its barrel meets the target: %s', (_name, [x, y, z]) => {
    const { gun, rig } = withPistol()
    const target = new Vector3(x, y, z)
    rig.apply(target, 1 / 60, 0, null)
    const muzzle = worldOf(gun.root, gun.muzzle)
    const axis = new Vector3(0, 0, 1).applyQuaternion(turnOf(gun.root))
    // The cross product with a unit axis has the length of the target's distance from the bore
    // line. For a target 7 m off, an error of 0.25° gives 7 × sin 0.25° ≈ 0.03.
    const miss = new Vector3().crossVectors(target.clone().sub(muzzle), axis).length()
    // A target nearer than a metre is aimed at in its direction only.
    expect(miss).toBeLessThan(z < 1 ? 0.15 : 0.03)
    const shoulder = man.bones['upperarm.R'].getWorldPosition(new Vector3())
    const wrist = man.bones['hand.R'].getWorldPosition(new Vector3())
    // The arm stays just short of straight, at 97% of its two segments' summed length.
    expect(shoulder.distanceTo(wrist)).toBeCloseTo(0.97 * (rig.R.a + rig.R.b), 3)
    expect(gun.root.getWorldPosition(new Vector3()).distanceTo(rig.gunPos)).toBeLessThan(1e-5)
  })

  it('kicks up and back, and leaves the left arm alone with one hand', () => {
    const { gun, rig } = withPistol()
    const before = man.bones['upperarm.L'].quaternion.clone()
    const target = new Vector3(0, 1.4, 8)
    rig.apply(target, 0, 0, 0, { two: 0 })
    // Exactly zero, with no tolerance: with `two` at 0 the left upper arm must keep its rotation.
    expect(man.bones['upperarm.L'].quaternion.angleTo(before)).toBe(0)
    const calm = worldOf(gun.root, gun.muzzle)
    // This second pistol hangs from the same man, so `calm` has to be read before its rig moves
    // the arm. `worldOf` returns a new vector, which later moves don't touch.
    const other = withPistol()
    other.rig.apply(target, 0, 1, 0, { two: 0 })
    const kicked = worldOf(other.gun.root, other.gun.muzzle)
    expect(kicked.y).toBeGreaterThan(calm.y + 0.04)
  })
})

describe('turning', () => {
  it('keeps a free angle, a top speed and the edge of its cone', () => {
    const rig = new AimRig(man)
    // A point 5 m away at heading `a`, measured from +z towards +x.
    const at = (a: number) => new Vector3(Math.sin(a) * 5, 1.4, Math.cos(a) * 5)
    rig.turn(at(0.34), 0.1)
    expect(rig.yaw).toBe(0)
    // Just under half a turn, so the shorter way round is still the positive one. The yaw gained
    // is 0.22 in 0.1 s, or 2.2 radians a second.
    rig.turn(at(Math.PI - 0.01), 0.1)
    expect(rig.yaw).toBeCloseTo(0.22)
    expect(man.root.rotation.y).toBe(rig.yaw)
    const near = at(1)
    // Inside the cone the very same vector comes back, not a copy: heading 1 is 0.78 from the yaw
    // of 0.22.
    expect(rig.cone(near)).toBe(near)
    // Heading 3 is 2.78 from the yaw, beyond the edge, so it is brought back to 0.22 + 1.75 = 1.97
    // with its distance of 5 kept.
    const edge = rig.cone(at(3))
    expect(Math.atan2(edge.x, edge.z) - rig.yaw).toBeCloseTo(1.75)
    expect(Math.hypot(edge.x, edge.z)).toBeCloseTo(5)
    // Turned by hand it ignores the target.
    rig.turn(at(0), 0.1, -1)
    // One step of −1 over the same 0.1 s takes off exactly the 0.22 gained before.
    expect(rig.yaw).toBeCloseTo(0)
  })
})

describe('arms', () => {
  it.each([
    ['within reach', [-0.3, 1.2, 0.35], 0],
    ['too far', [-0.2, 1.4, 3], 2.4],
    ['straight down, along the pole', [-0.185, 1, -0.015], 0],
  ] as const)('puts a wrist where it is asked: %s', (_name, place, short) => {
    const rig = new AimRig(man)
    const wanted = new Vector3(...place)
    const turn = new Quaternion().setFromAxisAngle(UP, 0.6)
    // The identity turn and zero offset make the hand bone itself the thing to be placed. In the
    // last case the arm lies along the downward pole, so the pole alone can't tell which way the
    // elbow bends.
    const miss = rig.place(
      'R',
      new Quaternion(),
      new Vector3(),
      { pos: wanted, quat: turn },
      new Vector3(0, -1, 0),
    )
    const hand = man.bones['hand.R']
    // The returned miss must equal the real gap between wrist and wanted point, also when the arm
    // is too short.
    expect(hand.getWorldPosition(new Vector3()).distanceTo(wanted)).toBeCloseTo(miss, 4)
    if (short) expect(miss).toBeGreaterThan(short)
    else expect(miss).toBeLessThan(1e-4)
    expect(turnOf(hand).angleTo(turn)).toBeLessThan(1e-3)
  })

  it('lays a palm on a gun, and looks level even straight up', () => {
    // `fingers` isn't square to `palm`; its palm part is dropped, leaving +z. The wrist then sits
    // at 1 − 0.1 = 0.9 in x and 3 − 0.2 = 2.8 in z.
    const frame = handOn('R', new Vector3(1, 2, 3), {
      palm: [1, 0, 0],
      fingers: [1, 0, 5],
      depth: 0.1,
      reach: 0.2,
    })
    expect(frame.pos.toArray()).toEqual([0.9, 2, 2.8].map(v => expect.closeTo(v)))
    // Fingers run down a hand bone.
    expect(new Vector3(0, -1, 0).applyQuaternion(frame.quat).z).toBeCloseTo(1)
    const back = invert(frame)
    expect(frame.pos.clone().applyQuaternion(back.quat).add(back.pos).length()).toBeCloseTo(0)
    // Looking along `UP` leaves no sideways axis to derive from the two, so this direction needs
    // an answer of its own.
    expect(new Vector3(0, 0, 1).applyQuaternion(gunLook(UP)).y).toBeCloseTo(1)
  })
})

describe('long guns', () => {
  it.each([
    ['shotgun', buildShotgun],
    ['rifle', buildRifle],
  ])('%s: butt in the shoulder, bore on the target, both hands on it', (_name, build) => {
    const gun = carried(build())
    man.bones['hand.R'].add(gun.root)
    gun.root.position.set(0.03, -0.06, 0)
    gun.root.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), new Vector3(0, -1, 0.42).normalize())
    const rig = new AimRig(man)
    const target = new Vector3(0.5, 1.7, 9)
    // `longPose` gives a world frame only. The gun is still where it hung, so muzzle and butt are
    // carried through `pose` by hand below.
    const pose = rig.longPose(gun, target, 1 / 60)
    const muzzle = gun.muzzle.clone().applyQuaternion(pose.q).add(pose.p)
    const axis = new Vector3(0, 0, 1).applyQuaternion(pose.q)
    expect(new Vector3().crossVectors(target.clone().sub(muzzle), axis).length()).toBeLessThan(0.02)
    const butt = gun.butt.clone().applyQuaternion(pose.q).add(pose.p)
    const shoulder = man.bones['upperarm.R'].getWorldPosition(new Vector3())
    const { pocket } = LONG
    expect(butt.distanceTo(shoulder)).toBeCloseTo(Math.hypot(pocket.in, pocket.down, pocket.fwd), 4)

    // The left wrist goes 6 cm behind the support point, towards the butt.
    const support = handOn('L', gun.support.clone().add(new Vector3(0, 0, -0.06)), FORE_HOLD)
    rig.hold(gun, pose.q, pose.p, { pole: pose.poleR, other: support, otherPole: pose.poleL, two: 1 })
    expect(rig.miss.R).toBeLessThan(0.001)
    expect(rig.miss.L).toBeLessThan(0.03)
    // The gun is a child of the right hand, so it reaches the pose only if the wrist was placed to
    // suit the way it hangs there.
    expect(gun.root.getWorldPosition(new Vector3()).distanceTo(pose.p)).toBeLessThan(1e-4)
    expect(turnOf(gun.root).angleTo(pose.q)).toBeLessThan(1e-3)
  })
})

describe('sling', () => {
  it('hangs two guns on a back, the second over the first, each with a strap of its own', () => {
    const sling = new Sling(man)
    // Copied before any gun is added, so clearance is measured from the bare back whatever `add`
    // does to the grid.
    const skin = sling.grid.slice()
    const guns = [carried(buildShotgun()), carried(buildRifle())]
    // Order matters: the shotgun goes on first and the rifle lies over it.
    const [shotgun, rifle] = [sling.add(guns[0], 'R'), sling.add(guns[1], 'L')]
    for (const [mount, gun] of [
      [shotgun, guns[0]],
      [rifle, guns[1]],
    ] as const) {
      mount.group.add(gun.root)
      man.root.updateMatrixWorld(true)
      let least = Infinity
      for (const point of gun.hull()) {
        const p = worldOf(gun.root, point)
        const cell = sling.cell(p.x, p.y)
        // Skips points off the grid and cells without a body depth. The back faces −z, so skin
        // minus point is positive for a gun behind it.
        if (cell >= 0 && skin[cell] < Infinity) least = Math.min(least, skin[cell] - p.z)
      }
      expect(least, gun.root.name).toBeGreaterThanOrEqual(SLING.gap - 1e-4)
      expect(worldOf(gun.root, gun.muzzle).y).toBeGreaterThan(1.5)
    }
    // Where they cross, the rifle lies behind the shotgun.
    const middle = (gun: (typeof guns)[number], at: number) =>
      worldOf(gun.root, gun.muzzle.clone().lerp(gun.butt, at))
    // Samples each muzzle-to-butt line at every hundredth and takes the pair that meets when seen
    // from behind.
    const crossing = closest(
      Array.from({ length: 101 }, (_, k) => middle(guns[0], k / 100)),
      Array.from({ length: 101 }, (_, k) => middle(guns[1], k / 100)),
    )
    expect(crossing[1].z).toBeLessThan(crossing[0].z - 0.03)
    expect(shotgun.group.name).toBe('Remington 870 dans le dos')
    expect(worldOf(guns[0].root, guns[0].muzzle).x).toBeLessThan(0)
    expect(worldOf(guns[1].root, guns[1].muzzle).x).toBeGreaterThan(0)
    // Compares how far each strap reaches in +z; the rifle's must go at least 3 mm further than
    // the shotgun's.
    const width = (mount: typeof rifle) => {
      mount.strap.geometry.computeBoundingBox()
      return mount.strap.geometry.boundingBox!.max.z
    }
    expect(width(rifle)).toBeGreaterThan(width(shotgun) + 0.003)
    expect(shotgun.strap.geometry.attributes.position.count).toBe(240)
  })

  it('carries a gun from the back into the hands without a jump', () => {
    const sling = new Sling(man)
    const gun = carried(buildShotgun())
    const mount = sling.add(gun, 'R')
    // Moves the man after the gun was slung, so the path has to start from where the mount is now,
    // not where it was when added.
    man.root.position.set(3, 0, 2)
    man.root.rotation.y = 1
    man.root.updateMatrixWorld(true)
    const target = { p: new Vector3(3, 1.3, 2.4), q: new Quaternion().setFromAxisAngle(UP, 1) }
    const hold = new Vector3(0, 0.01, 0.1)
    const start = mount.path(0, target, hold)
    expect(start.p.distanceTo(mount.group.getWorldPosition(new Vector3()))).toBeLessThan(1e-5)
    expect(start.q.angleTo(turnOf(mount.group))).toBeLessThan(1e-3)
    expect(start.a).toBe(0)
    // Copies, so the step lengths stay right even if `path` reuses its vectors.
    let last = start.p.clone()
    const turn = start.q.clone()
    // The bound lies half a step past 1, so rounding in the summed `t` can't drop the final step.
    for (let t = 0.01; t < 1.005; t += 0.01) {
      const step = mount.path(t, target, hold)
      expect(step.p.distanceTo(last), `at ${t}`).toBeLessThan(0.06)
      expect(step.q.angleTo(turn), `at ${t}`).toBeLessThan(0.16)
      last = step.p.clone()
      turn.copy(step.q)
    }
    // Times past 1 stay at the target instead of overshooting it.
    const end = mount.path(1.4, target, hold)
    expect(end.p.distanceTo(target.p)).toBeLessThan(1e-5)
    expect(end.a).toBe(1)
  })
})
