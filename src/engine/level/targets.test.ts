/*
 * Sends rays, shots and volleys through `Targets` and checks what they meet first, who owns it,
 * and what is fired, marked or reported. `beforeEach` hands over closures on the variables below,
 * so a test changes the scene by assigning `world` or `frame` after `targets` is built. `stand`
 * adds a real mannequin's skin with mocked shooting: the geometry is tested for real, while the
 * damage model merely records its calls. While `world` is null a flat floor lies at height 0; once
 * it is set, its `cast` takes the floor's place.
 */
import {
  BoxGeometry,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshBasicMaterial,
  Ray,
  Raycaster,
  Vector3,
} from 'three'
import { beforeEach, expect, it, vi } from 'vitest'
import { makeMannequin } from '../../wounds/dev/mannequin'
import type { ShootMode } from '../../wounds/types'
import { GONE, GONE_FROM } from '../render/see-through-cut'
import type { BulletHoles, CivilianRecord, MonsterRecord, Shootable, WorldRuntime } from '../types'
import { Targets } from './targets'

const FORWARD = new Vector3(0, 0, 1)
const CHEST = new Vector3(0, 1.25, 0)

let people: Shootable[]
let wall: Mesh
let world: Pick<WorldRuntime, 'cast'> | null
let frame: number
let holes: BulletHoles
let targets: Targets

beforeEach(() => {
  people = []
  world = null
  frame = 1
  holes = { add: vi.fn() } as unknown as BulletHoles
  wall = new Mesh(new BoxGeometry(4, 4, 0.1), new MeshBasicMaterial())
  // `castMeshes` skips a hidden wall, so the backstop is met only where a test shows it.
  wall.visible = false
  targets = new Targets({
    list: () => people,
    wall: () => wall,
    floorR: 30,
    frame: () => frame,
    holes,
    world: () => world as WorldRuntime | null,
  })
  targets.onImpact = vi.fn()
  targets.onBody = vi.fn()
})

/**
 * Adds a body at `z`, with its matrices updated by hand as nothing renders here. `fireRays`
 * reports a hit for the first direction alone, which tells pellets that met a body from pellets
 * that got a report. `kind` is the key that `castBodies` looks at: with `m` the hit is a
 * 'monstre', otherwise a 'cible'.
 */
function stand(z: number, kind: 'm' | 'h' = 'h'): Shootable {
  const c = makeMannequin()
  c.root.position.z = z
  c.root.rotation.y = Math.PI
  c.root.updateMatrixWorld(true)
  const shooter = {
    size: 1,
    pieces: [],
    loose: [],
    fireRay: vi.fn(() => ({ piece: 'x' })),
    fireRays: vi.fn((_origin: Vector3, dirs: Vector3[]) => dirs.map((_, i) => (i ? null : { piece: 'x' }))),
  } as unknown as ShootMode
  const who: Shootable = { c, shooter, [kind]: {} as MonsterRecord & CivilianRecord }
  people.push(who)
  return who
}
/**
 * `normalize` works in place, so the direction is cloned to leave the shared `FORWARD` as it is.
 */
const cast = (from = CHEST, to = FORWARD) => targets.cast(new Ray(from, to.clone().normalize()))

it('hits a body where its skin is now, once it has moved and in the next frame', () => {
  const { c } = stand(4)
  const hit = cast()!
  expect([hit.kind, hit.owner]).toEqual(['cible', people[0]])
  expect(hit.distance).toBeGreaterThan(3.7)
  expect(hit.distance).toBeLessThan(4)
  expect(hit.normal.z).toBeLessThan(-0.5)
  // between arm and trunk, well within the bones' box
  expect(cast(new Vector3(0.26, 1, 0))).toBeNull()

  // The skin is worked out once a frame: the raised hand is missed while `frame` stays the same,
  // and met after `frame++`.
  c.bones['upperarm.R'].rotation.z = -1.5
  c.root.updateMatrixWorld(true)
  const hand = new Vector3().setFromMatrixPosition(c.bones['hand.R'].matrixWorld).setZ(0)
  expect(cast(hand)).toBeNull()
  frame++
  expect(cast(hand)?.kind).toBe('cible')
})

it('is not hit from inside', () => {
  stand(0)
  expect(cast(new Vector3(0, 1.25, 0))).toBeNull()
})

it('hits who stands between his shoulder and the muzzle, whatever bush he stands in', () => {
  const { shooter } = stand(0.5)
  // Leaves at z = 0.2, met only by rays that start before them.
  world = {
    cast: ({ origin: { z } }) =>
      z < 0.2 ? { distance: 0.2 - z, point: new Vector3(), normal: FORWARD, surface: 'feuillage' } : null,
  }
  const muzzle = new Vector3(0, 1.25, 0.8)
  expect(targets.shoot(muzzle, FORWARD).hit).toBeNull()
  // The muzzle at 0.8 is already past the body at 0.5. With `back` 0.7 the ray starts at 0.1,
  // skips the leaves 0.1 ahead, and meets the skin less than 0.7 on, so the distance from the
  // muzzle is negative.
  expect(targets.along(muzzle, FORWARD, 0.7)!.distance).toBeLessThan(0)
  expect(targets.shoot(muzzle, FORWARD, { back: 0.7 }).owner).toBe(people[0])
  // A negative distance makes `startOf` fire from the shoulder: 0.8 - 0.7 = 0.1.
  expect(vi.mocked(shooter.fireRay).mock.calls[0][0].z).toBeCloseTo(0.1)
  expect(targets.volley(muzzle, [FORWARD], { back: 0.7 }).owners).toEqual(people)
})

it('passes through the leaves round him, and is caught by those farther off', () => {
  const twigs = [0.4, 1.2, 2]
  world = {
    cast: ({ origin }) => {
      const z = twigs.find(z => z > origin.z)
      return z
        ? { distance: z - origin.z, point: new Vector3(0, 1.25, z), normal: FORWARD, surface: 'feuillage' }
        : null
    },
  }
  const muzzle = new Vector3(0, 1.25, 0.1)
  // From the muzzle the twigs are 0.3, 1.1 and 1.9 away, all under `LEAVES.past` (2.5), so the
  // cast restarts just behind each and ends with nothing. The twig at 4 is 3.9 away and stops it.
  expect(targets.along(muzzle, FORWARD, 0.5)).toBeNull()
  twigs.push(4)
  expect(targets.along(muzzle, FORWARD, 0.5)!.distance).toBeCloseTo(3.9)
  const who = stand(3)
  expect(targets.shoot(muzzle, FORWARD, { back: 0.5 }).owner).toBe(who)
})

/**
 * `x` and `z` place the body and `from` is the muzzle's x; the shot always starts at z = 1.
 */
interface InDoorway {
  x: number
  z?: number
  from?: number
  wall?: boolean
  faded?: boolean
  open?: boolean
}

// The leaf lies at x = 0 and covers nothing of a body less than `IN_LEAF` (0.3) from it: 0.25 is
// in it, 0.6 is behind it. At z = 2.6 the leaf's end at 1.5 is more than a metre off, so he isn't
// in it, and the muzzle at -0.08 makes the slanting ray cross the leaf at about z = 1.3.
it.each<[string, InDoorway, boolean]>([
  ['in an open leaf', { x: 0.25 }, true],
  ['in it, but behind a wall', { x: 0.25, wall: true }, false],
  ['behind it', { x: 0.6 }, false],
  ['behind it once it has faded before the lens', { x: 0.6, faded: true }, true],
  ['past its edge', { x: 0.25, z: 2.6, from: -0.08 }, false],
  ['behind one that is shut', { x: 0.25, open: false }, false],
])('who stands %s', (_, { x, z = 1, from = -1, wall = false, faded = false, open = true }, met) => {
  const box = (w: number, d: number) => new Mesh(new BoxGeometry(w, 2, d), new MeshBasicMaterial())
  // It hangs along z, from 0.5 to 1.5.
  const leaf = box(1, 0.04)
  leaf.geometry.translate(0.5, 1, 0)
  // A box has 24 vertices, each with one value; `isUnseen` reads the first, and above `GONE_FROM`
  // the cast goes on behind the leaf.
  leaf.geometry.setAttribute(GONE, new Float32BufferAttribute(Array(24).fill(faded ? GONE_FROM + 1 : 0), 1))
  // `standsIn` looks for the pivot two parents above the mesh that was hit, hence the group
  // between them.
  const pivot = new Group().add(new Group().add(leaf))
  pivot.position.z = 0.5
  pivot.rotation.y = -Math.PI / 2
  const between = box(0.01, 1)
  // Its near face is at x = 0.045. The second look behind the leaf starts 0.05 past the leaf's
  // face at -0.02, so at 0.03, still in front of this wall.
  between.position.set(0.05, 1, 1)
  for (const thing of [pivot, between]) thing.updateMatrixWorld(true)
  const things = wall ? [leaf, between] : [leaf]
  const caster = new Raycaster()
  // A leaf whose turn equals `th0` counts as shut, and nobody stands in a shut one.
  const battants = [{ w: 1, leaves: [{ pivot, th0: open ? 0 : pivot.rotation.y, sd: 1 }] }]
  world = {
    W: { battants },
    cast(ray: Ray, far: number) {
      caster.ray.copy(ray)
      caster.far = far
      // The hit must carry its `object`, or `castCover` couldn't tell that it is a door's leaf.
      const [hit] = caster.intersectObjects(things, false)
      return hit ? { ...hit, normal: FORWARD, surface: 'bois' } : null
    },
  } as unknown as WorldRuntime
  const who = stand(z)
  who.c.root.position.x = x
  who.c.root.rotation.y = -Math.PI / 2
  who.c.root.updateMatrixWorld(true)
  const muzzle = new Vector3(from, 1.25, 1)
  const way = new Vector3(x, 1.25, z).sub(muzzle).normalize()
  expect(targets.along(muzzle, way)?.kind).toBe(met ? 'cible' : 'décor')
  expect(targets.shoot(muzzle, way, { back: 0.2 }).owner === who).toBe(met)
})

// Each thing added is nearer than the last: backstop at about 6, body at 5, hat at 3, world at 2.
// Each must win over all that came before.
it('finds the nearest of bodies, hats, backstop and world', () => {
  wall.position.set(0, 1, 6)
  wall.visible = true
  expect(cast()?.kind).toBe('mur')
  stand(5, 'm')
  expect(cast()?.kind).toBe('monstre')
  const hat = new Mesh(new BoxGeometry(0.3, 0.3, 0.3), new MeshBasicMaterial())
  hat.position.set(0, 1.25, 3)
  people[0].shooter.loose.push({ mesh: hat } as unknown as ShootMode['loose'][number])
  expect([cast()?.kind, cast()?.owner]).toEqual(['accessoire', people[0]])
  const surface = { distance: 2, point: new Vector3(), normal: FORWARD, surface: 'bois' as const }
  // `far` is by then the distance of the hat, so the world is asked only for what lies before it.
  world = { cast: (_ray, far = 80) => (far > 2 ? surface : null) }
  expect(cast()).toMatchObject({ kind: 'décor', surface: 'bois', owner: null })
})

it('finds the floor of the range only from above, and only as far as it reaches', () => {
  expect(cast(CHEST, new Vector3(0, -1, 1))).toMatchObject({ kind: 'sol', normal: { y: 1 } })
  // From 1.25 up, this ray comes down at z = 37.5: within a shot's reach, but outside `floorR`
  // (30).
  expect(cast(CHEST, new Vector3(0, -1, 30))).toBeNull()
  expect(cast(CHEST, FORWARD)).toBeNull()
})

// Without `back` no leaves are passed through, so the shot stops at them: they burst but keep no
// hole.
it.each([
  ['bois', 1, 1],
  ['feuillage', 0, 1],
] as const)('a shot at %s leaves %d holes and %d bursts', (surface, marks, bursts) => {
  world = { cast: () => ({ distance: 2, point: new Vector3(), normal: FORWARD, surface }) }
  expect(targets.shoot(CHEST, FORWARD)).toMatchObject({ hit: null, owner: null, kind: 'décor' })
  expect(holes.add).toHaveBeenCalledTimes(marks)
  expect(targets.onImpact).toHaveBeenCalledTimes(bursts)
})

it('a shot goes into the body with its own calibre, and gives the old one back even when it fails', () => {
  const { shooter } = stand(4)
  vi.mocked(shooter.fireRay).mockImplementation(() => {
    // If the calibre were wrong, this would throw another error than 'raté', and the test would
    // fail below.
    expect(shooter.size).toBe(3)
    throw new Error('raté')
  })
  expect(() => targets.shoot(CHEST, FORWARD, { size: 3 })).toThrow('raté')
  expect(shooter.size).toBe(1)
  vi.mocked(shooter.fireRay).mockReturnValue(null)
  // The body was met but gave no report: `kind` still names it, `owner` is null, and no hole is
  // left since `mark` skips whatever has an owner.
  expect(targets.shoot(CHEST, FORWARD)).toMatchObject({ hit: null, owner: null, kind: 'cible' })
  expect(holes.add).not.toHaveBeenCalled()
})

it('the pellets of a volley go into each body together', () => {
  const near = stand(4)
  const far = stand(6)
  far.c.root.position.x = 2
  far.c.root.updateMatrixWorld(true)
  const towards = (x: number, y: number, z: number) => new Vector3(x, y - 1.25, z).normalize()
  // In turn: the far body, the near one, the floor at about z = 1.1, the near one again, and the
  // empty sky.
  const directions = [
    towards(2, 1.25, 6),
    towards(0, 1.25, 4),
    towards(0, -1, 2),
    towards(0, 1.3, 4),
    towards(0, 9, 1),
  ]
  const { hits, owners } = targets.volley(CHEST, directions, { size: 2 })
  // Bodies come in the order in which pellets first met them, not by distance.
  expect(owners).toEqual([far, near])
  expect(near.shooter.fireRays).toHaveBeenCalledOnce()
  // Two pellets in one body push it √2 times as hard as one, and `onBody` is called once for both.
  const touches = vi.mocked(targets.onBody!).mock.calls.map(([{ owner }, force]) => [owner, force])
  expect(touches).toEqual([
    [far, 1],
    [near, Math.SQRT2],
  ])
  // The fourth pellet met the near body but got no report, so it has neither hit nor hole; the
  // only hole is the floor's.
  expect(hits.map(hit => !!hit)).toEqual([true, true, false, false, false])
  expect(holes.add).toHaveBeenCalledOnce()
})

it('tests the pieces of a body where they lie', () => {
  const who = stand(40)
  const { mesh, root } = makeMannequin()
  const piece = { root: new Group().add(root), body: mesh }
  // Its matrices are left stale on purpose: `castBodies` must update a piece's root before it
  // tests the skin. The owner's own body, at 40, is in reach too but farther.
  piece.root.position.z = 3
  who.shooter.pieces.push(piece as unknown as ShootMode['pieces'][number])
  expect([cast()?.kind, cast()?.owner]).toEqual(['morceau', who])
})
