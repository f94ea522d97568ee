/*
 * Cuts a limb or head off a mannequin and checks the piece that results, mostly by stepping it in
 * sixtieths of a second. One helper builds everything a piece needs, from the posed character to
 * the cut plane and the blood pools, and the tests then read the piece's simulation, bones and
 * meshes. Besides flight, rest and collision, they check who moves the bones while the piece is
 * held and who keeps a wound's picture in use.
 */
import { Group, Plane, Quaternion, type SkinnedMesh, Vector3 } from 'three'
import { afterEach, expect, it, vi } from 'vitest'
import { rngOf } from '../../shared/random'
import { WoundDecal } from '../blood/bleeding'
import { setObstacleFinder } from '../blood/obstacles'
import { BloodPools } from '../blood/pools'
import { cutPlaneAt } from '../cutting/cutplane'
import { HoleDamage } from '../cutting/holes'
import { lowestVertex } from '../dev/essai-peau'
import { makeMannequin } from '../dev/mannequin'
import { jointLimits } from '../ragdoll/joints'
import { SeveredPiece } from './pieces'

// Both replacements outlive the test that made them: a wall left standing would stop the pieces of
// later tests.
afterEach(() => {
  vi.restoreAllMocks()
  setObstacleFinder(null)
})

function sever(
  bone: string,
  t: number,
  speed = 1,
  dir: Vector3 | null = new Vector3(0, 0, -1),
  attached: SkinnedMesh[] = [],
) {
  const character = makeMannequin()
  character.root.updateMatrixWorld(true)
  const damage = new HoleDamage(character, new Group())
  const P = character.skeleton.bones.map(b => b.getWorldPosition(new Vector3()))
  const Q = P.map(() => new Quaternion())
  const pools = new BloodPools(new Group())
  // Present and previous pose are the same arrays, so the body brings no movement of its own and
  // the throw alone sets the speed.
  const pose = { P, Q, Pp: P, Qp: Q, dt: 1 / 60 }
  const cut = cutPlaneAt(character, bone, t)
  return new SeveredPiece(character, { cut, damage, attached, pose, dir, limits: jointLimits, pools, speed })
}

/** Of its middle, about which it spins. */
function flight({ sim: { v, m, root } }: SeveredPiece): Vector3 {
  // Weighted by mass, the spin cancels out round the middle and only the push is left.
  const sum = root.pts.reduce((total, i) => total.addScaledVector(v[i]!, m[i]!), new Vector3())
  return sum.divideScalar(root.pts.reduce((mass, i) => mass + m[i]!, 0))
}

it.each([
  ['forearm.L', 0.4, 1, -0.8, 0.3],
  ['head', 0, 2.4, -1.92, 0.72],
])('%s flies off along the shot and a little up', (bone, t, speed, along, up) => {
  const v = flight(sever(bone, t, speed))
  expect(v.z).toBeCloseTo(along)
  expect(v.y).toBeCloseTo(up)
})

it('holds what lay beyond the cut, and nothing else', () => {
  const { body, cut, meshes } = sever('forearm.L', 0.4)
  const { position, skinIndex } = body!.geometry.attributes
  for (let i = 0; i < position!.count; i++) {
    // Signed distance from the cut plane, positive beyond it; vertices that the cut itself made
    // lie at about zero, hence the tolerance.
    const height = cut.n.dot(new Vector3().fromBufferAttribute(position!, i)) - cut.d
    expect(height).toBeGreaterThan(-1e-6)
    expect(cut.sub.has(skinIndex!.getX(i))).toBe(true)
  }
  expect(meshes.map(({ name }) => name)).toEqual(['morceau', 'dedans', 'coupe'])
})

it.each([
  ['forearm.L', 0.5],
  ['forearm.L', 0.9],
  ['thigh.R', 0.2],
  ['thigh.R', 0.85],
  ['shin.L', 0.9],
])('%s cut at %f comes to rest on the ground, neither in it nor above', (bone, t) => {
  // Seeded by bone and place, so each case repeats its own sequence.
  vi.spyOn(Math, 'random').mockImplementation(rngOf(bone + t))
  const piece = sever(bone, t)
  for (let i = 0; i < 360; i++) piece.update(1 / 60)
  expect(piece.sim.asleep).toBe(true)
  expect(Math.abs(lowestVertex(piece.body!))).toBeLessThan(0.02)
})

it('falls, bleeds where it lies, obeys who holds it, and falls again', () => {
  const piece = sever('forearm.L', 0.4)
  const height = () => piece.bones[piece.cut.bi]!.position.y
  const run = (seconds: number) => {
    for (let t = 0; t < seconds; t += 1 / 60) piece.update(1 / 60)
  }
  run(3)
  expect(height()).toBeLessThan(0.15)
  expect(piece.pooled).toBe(true)

  // A holder without a hit method swallows the kick, and update leaves the bones alone, so the
  // height must stay exactly equal.
  piece.hold = {}
  for (const i of piece.order) piece.bones[i]!.position.y += 1
  piece.kick(new Vector3(), new Vector3(0, 1, 0))
  const held = height()
  run(0.5)
  expect(height()).toBe(held)

  piece.release()
  run(3)
  expect(height()).toBeLessThan(0.15)
})

it('stays on this side of a wall', () => {
  // The plane z = -0.4, facing the piece that flies towards -z.
  const wall = new Plane(new Vector3(0, 0, 1), 0.4)
  setObstacleFinder((ray, far) => {
    const distance = ray.distanceToPlane(wall)
    const normal = wall.normal.clone()
    return distance !== null && distance < far
      ? { distance, normal, point: ray.at(distance, new Vector3()) }
      : null
  })
  const piece = sever('head', 0, 2.4)
  for (let i = 0; i < 240; i++) piece.update(1 / 60)
  expect(piece.bones[piece.cut.bi]!.position.z).toBeGreaterThan(-0.4)
})

it('keeps the blood that it took along, whatever else is painted', () => {
  const body = makeMannequin()
  body.root.updateMatrixWorld(true)
  const wound = () => new WoundDecal(body, body.parts.forearm_L.point(0.7, 0), new Vector3(0, 0, 1))
  const blood = wound()
  const piece = sever('forearm.L', 0.4, 1, null, [blood.mesh!])
  expect(piece.meshes.some(({ material }) => material === blood.mat)).toBe(true)
  blood.dispose()
  // Enough new wounds to take the picture again if disposing of the decal had already given it
  // back.
  const others = Array.from({ length: 20 }, wound)
  expect(others.map(({ cv }) => cv)).not.toContain(blood.cv)
  piece.dispose()
  expect(wound().cv).toBe(blood.cv)
})
