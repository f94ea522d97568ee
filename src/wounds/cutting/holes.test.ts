/*
 * Checks `HoleDamage` by shooting channels through generated characters and reading the resulting
 * geometry, caches and queues back. Most cases go through `hurt`, which defers walls and
 * interiors. A shot there cuts the skin at once, while `wallUp` or `flushInteriors` has to run
 * before walls can be looked at. Expected values follow from channel radii and metre coordinates
 * in bind space, so a change to the channel's size or the bridging rule shifts several of them.
 */
import { type BufferGeometry, Group, Mesh, Raycaster, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { buildCharacter } from '../../characters/index'
import { BONE_INDEX } from '../../characters/rig'
import { createDefaultSpec } from '../../characters/spec'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS } from '../measures'
import type { Hole, InteriorPart } from '../types'
import { cutPlaneAt } from './cutplane'
import { triangleTable } from './cutting'
import { HoleDamage } from './holes'
import { bonesReached } from './prism'

const SPINE = BONE_INDEX.spine!
/**
 * Runs front to back along z and widens by a quarter, so halfway, at z = 0, the radius is 1.125
 * times that of the entry.
 */
const through = (x: number, y: number, calibre = 1, bone = SPINE): Hole => ({
  A: new Vector3(x, y, 0.12),
  B: new Vector3(x, y, -0.12),
  r: CHANNEL_RADIUS * calibre,
  rOut: CHANNEL_RADIUS * calibre * 1.25,
  b1: bone,
  b2: bone,
})

function hurt(part?: InteriorPart) {
  const character = makeMannequin({ hat: false })
  const damage = new HoleDamage(character, new Group())
  damage.deferInteriors = true
  if (part) damage.addInterior(part)
  return { character, damage, intact: character.mesh.geometry }
}

const wallUp = (damage: HoleDamage) => {
  // Each call fits one waiting channel, a further one shows all the walls, and the next returns
  // false and ends the loop.
  while (damage.wallStep());
}

/** The edges that belong to one triangle only, as pairs of points. */
function openEdges(geometry: BufferGeometry): [Vector3, Vector3][] {
  const position = geometry.attributes.position!
  const edges = new Map<string, { n: number; ends: [Vector3, Vector3] }>()
  const name = (p: Vector3) => p.toArray().map(x => Math.round(x * 1e5))
  for (let i = 0; i < position.count; i += 3) {
    const corners = [0, 1, 2].map(k => new Vector3().fromBufferAttribute(position, i + k))
    for (let k = 0; k < 3; k++) {
      const ends = [corners[k]!, corners[(k + 1) % 3]!] as [Vector3, Vector3]
      const [a, b] = ends.map(p => name(p).join())
      // An edge whose ends round to the same point has no direction to cancel against, and would
      // be reported as open.
      if (a === b) continue
      const edge = edges.get(a! < b! ? `${a} ${b}` : `${b} ${a}`) ?? { n: 0, ends }
      // Neighbours with the same winding run along a shared edge in opposite directions, so it
      // sums to 0. An edge without a partner keeps 1 or −1.
      edge.n += a! < b! ? 1 : -1
      edges.set(a! < b! ? `${a} ${b}` : `${b} ${a}`, edge)
    }
  }
  return [...edges.values()].filter(({ n }) => n !== 0).map(({ ends }) => ends)
}

it('opens the skin round each channel and nowhere else', () => {
  const { character, damage } = hurt()
  damage.addMany([through(0.05, 1.3), through(-0.06, 1.2), through(0.1, 0.7, 1, BONE_INDEX['thigh.L'])])
  const open = openEdges(character.mesh.geometry)
  // Without this an uncut skin would pass, as the loop below would have nothing to check.
  expect(open.length).toBeGreaterThan(60)
  for (const [a, b] of open) {
    const rim = damage.prisms.some(({ planes }) =>
      planes.some(({ n, d }) => Math.abs(n.dot(a) - d) < 2e-5 && Math.abs(n.dot(b) - d) < 2e-5),
    )
    expect(rim).toBe(true)
  }
  // And the wall begins on the skin's rim.
  expect(damage.walls.geometry.attributes.position!.count).toBe(0)
  wallUp(damage)
  const { cells } = damage.prisms[0]!
  for (const { a0, f0 } of cells!)
    if (f0 === 0) expect(Math.min(...open.flat().map(p => p.distanceTo(a0)))).toBeLessThan(1e-5)
})

it('spares the ribs beside an arm that was hit, but not the chest in its shoulder', () => {
  const { character, damage } = hurt()
  const bone = BONE_INDEX['upperarm.L']!
  const across = (t: number): Hole => {
    const A = character.parts.upperarm_L.center(t).clone().setX(0.32)
    return { A, B: A.clone().setX(0.12), r: CHANNEL_RADIUS, b1: bone, b2: bone }
  }
  damage.add(across(0.6))
  const { hangs } = triangleTable(damage.src)
  // Uncut triangles are null in the cache. One that is wholly gone has an empty array, which is
  // still truthy and so counts as cut.
  const cutOf = (arm: boolean) =>
    damage.cache.some((cut, e) => cut && Boolean(hangs[e]! & (1 << bone)) === arm)
  expect([cutOf(true), cutOf(false)]).toEqual([true, false])
  damage.add(across(0.05))
  expect(damage.prisms.map(prism => Boolean(bonesReached(prism) & (1 << SPINE)))).toEqual([false, true])
})

it('cuts the same whether channels come one by one or at once, and heals', () => {
  const holes = [through(0.03, 1.3), through(0.05, 1.31, 2), through(-0.05, 1.25), through(0.06, 1.29)]
  const [one, all] = [hurt(), hurt()]
  // Each shot recuts the triangles near it from the intact skin with all channels so far, not from
  // the last result. That is why the order of arrival leaves no trace.
  for (const hole of holes) one.damage.add(hole)
  all.damage.addMany(holes)
  expect(one.damage.holes).toEqual(all.damage.holes)
  const places = ({ character }: typeof one) => character.mesh.geometry.attributes.position!.array
  expect(places(one)).toEqual(places(all))
  one.damage.dispose()
  expect(one.character.mesh.geometry).toBe(one.intact)
})

it('draws no wall inside a bone, nor inside another channel until that closes', () => {
  const { damage } = hurt({ inside: ({ z }) => z < -0.03 })
  const walled = (x: number, z: number) => {
    wallUp(damage)
    // The ray starts on the first channel's axis and reaches 0.025 m, past the wall but not far
    // beyond it. A plain `Mesh` is hit where its vertices are stored, without the bones moving
    // them.
    const ray = new Raycaster(new Vector3(0, 1.3, z), new Vector3(x, 0.1, 0).normalize(), 0, 0.025)
    return ray.intersectObject(new Mesh(damage.walls.geometry, damage.walls.material)).length > 0
  }
  damage.add(through(0, 1.3))
  expect([walled(1, 0.03), walled(-1, 0.03), walled(-1, -0.06)]).toEqual([true, true, false])
  damage.add(through(0.025, 1.3))
  expect([walled(1, 0.03), walled(-1, 0.03)]).toEqual([false, true])
  damage.holes.length = 1
  // Holes and prisms share one order, so both keep just the first. What `splice` takes out, the
  // second channel and its bridges, tells `rebuild` where to cut anew.
  damage.changed = damage.prisms.splice(1)
  damage.rebuild()
  expect([walled(1, 0.03), walled(1, -0.06)]).toEqual([true, false])
})

it('keeps the last 120 channels', () => {
  const { damage } = hurt()
  // Neighbours are at least 0.12 m apart, too far for bridges, which would count towards the limit
  // as well.
  const spread = Array.from({ length: 121 }, (_, i) => through(-0.6 + (i % 11) * 0.12, (i / 11) * 0.12))
  damage.addMany(spread.slice(0, 120))
  expect(damage.changed).toHaveLength(120)
  expect([damage.pending?.length, damage.pendingAll]).toEqual([120, false])
  damage.add(spread[120]!)
  expect(damage.holes).toEqual(spread.slice(1))
  expect([damage.changed, damage.pendingAll]).toEqual([null, true])
})

// The radius is about 0.01544, so 0.02 m gives ceil(0.02 / 0.01235) − 1 = 1 bridge of 0.95 ×
// 0.01544 = 0.01467. At 0.006 the channels are closer than half a radius, and 0.06 exceeds the
// reach of 0.05.
it.each([
  [0.02, [0.0146656]],
  [0.006, []],
  [0.06, []],
])('tears the flesh between channels %s m apart', (apart, radii) => {
  const { damage } = hurt()
  damage.add(through(0, 1.3))
  damage.add(through(apart, 1.3))
  const bridges = damage.holes.filter(hole => hole.bridge)
  expect(bridges.map(({ r }) => Number(r.toFixed(7)))).toEqual(radii)
  // This lies 0.02 m from the second channel in the first row, and only the different bone
  // prevents another bridge.
  damage.add(through(0, 1.3, 1, BONE_INDEX['thigh.L']))
  expect(damage.holes.filter(hole => hole.bridge)).toHaveLength(radii.length)
})

it('takes a limb off for good: shots that come later do not bring it back', () => {
  const mesh = makeMannequin({ hat: false }).mesh
  const { character, damage } = hurt({ mesh })
  damage.add(through(0, 1.3))
  const cut = cutPlaneAt(character, 'forearm.L', 0.5)
  expect([...cut.names]).toEqual(['forearm.L', 'hand.L', 'fingers.L'])
  damage.addCut(cut)
  // This shot cuts the skin from its intact geometry, forearm included, so the stored plane has to
  // be applied again.
  damage.add(through(0.05, 1.2))
  expect(damage.flushInteriors()).toBe(true)
  expect(damage.flushInteriors()).toBe(false)
  for (const { geometry } of [character.mesh, mesh]) {
    const { position, skinIndex } = geometry.attributes
    let beyond = 0
    for (let i = 0; i < position!.count; i++) {
      const height = cut.n.dot(new Vector3().fromBufferAttribute(position!, i)) - cut.d
      // The plane has no end, so other parts of the body may rightly lie beyond it. Only vertices
      // whose first bone belongs to the severed side count.
      if (cut.sub.has(skinIndex!.getX(i)) && height > 1e-6) beyond++
    }
    expect(beyond).toBe(0)
  }
})

it('says how much of a bone the channels took', () => {
  const { damage } = hurt()
  const [A, B] = [new Vector3(0, 1.3, 0.05), new Vector3(0, 1.3, -0.05)]
  expect(damage.removedFraction(SPINE, A, B, 0.01, 0.5)).toBe(0)
  damage.add(through(0, 1.3))
  expect(damage.removedFraction(SPINE, A, B, 0.01, 0.5)).toBe(1)
  // The share of the areas is (0.01737 / 0.04)² ≈ 0.19. With 64 samples the result moves in steps
  // of 1/64, hence the loose precision.
  expect(damage.removedFraction(SPINE, A, B, 0.04, 0.5)).toBeCloseTo(
    (CHANNEL_RADIUS * 1.125) ** 2 / 0.04 ** 2,
    1,
  )
})

it('leaves no wall in the air over a furrow through tousled hair', () => {
  const spec = { ...createDefaultSpec('male'), id: 'KZV-EPLBNV' }
  spec.hair.style = 'messy'
  const character = buildCharacter(spec)
  const top = character.mesh.geometry.boundingBox!.max.y
  for (const z of [-0.04, -0.02, 0, 0.02]) {
    // At calibre 3 the radius is about 0.046, so a channel 0.03 m below the top rises some 0.016 m
    // above it. Walls left there would break the limit of 0.005.
    const A = new Vector3(0.05, top - 0.03, z)
    const damage = new HoleDamage(character, new Group())
    damage.add({ ...through(0, 0, 3, BONE_INDEX.head), A, B: A.clone().setX(-0.05) })
    const { position } = damage.walls.geometry.attributes
    expect(position!.count).toBeGreaterThan(0)
    for (let i = 0; i < position!.count; i++) expect(position!.getY(i)).toBeLessThan(top + 0.005)
    // The next round takes the mesh's current geometry as its intact skin, so the furrow must be
    // healed first.
    damage.dispose()
  }
})
