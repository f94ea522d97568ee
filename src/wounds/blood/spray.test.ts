/*
 * Fires shots, steps the flight by hand and looks at where the blood ended up. Obstacles come in
 * two ways: as meshes given to the spatter, or through the finder that `mapOf` installs for a
 * whole map. Results are read from the stain mesh itself, where slot `n` owns the vertices `4n` to
 * `4n + 3` and `owner[n]` tells what it lies on. Only the first test fixes the random numbers;
 * elsewhere, counts that depend on chance are checked against bounds.
 */
import {
  BoxGeometry,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  type Ray,
  Raycaster,
  Scene,
  Vector3,
} from 'three'
import { afterEach, expect, it, vi } from 'vitest'
import { setObstacleFinder } from './obstacles'
import { setGroundProvider } from './pools'
import { BloodSpatter } from './spray'

// Random numbers, ground and finder are shared by the module, so a leftover would change the next
// test.
afterEach(() => {
  vi.restoreAllMocks()
  setGroundProvider(null)
  setObstacleFinder(null)
})

/**
 * The bullet flies towards negative z and leaves at z = -0.1, so walls that are to be hit stand at
 * a lower z.
 */
const SHOT = { entry: new Vector3(0, 1.3, 0.1), exit: new Vector3(0, 1.3, -0.1), dir: new Vector3(0, 0, -1) }

function wallAt(z: number, width = 3, name = 'mur'): Mesh {
  const wall = new Mesh(new BoxGeometry(width, 3, 0.1), new MeshBasicMaterial())
  wall.name = name
  // Half the thickness is taken off, so that the front face, not the middle, lies at `z`. Half the
  // height puts its foot at 0.
  wall.position.set(0, 1.5, z - 0.05)
  return wall
}

function run(spatter: BloodSpatter, seconds: number): void {
  for (let t = 0; t < seconds; t += 1 / 60) spatter.update(1 / 60)
}

it('throws as much blood as the shot is strong, and a little back', () => {
  // Worked from the factors at calibre 1: with chance 0, 2.4 × 25 = 60 drops, 2.4 × 12 = 28.8 or
  // 29 of mist, 2 jets, and 1.8 × 5 = 9 back. Near 1 it is 2.4 × 40 = 96, 2.4 × 20 = 48 and 1.8 ×
  // 10 = 18.
  for (const [chance, expected] of [
    [0, [60, 29, 2, 9]],
    [0.9999, [96, 48, 2, 18]],
  ] as const) {
    vi.spyOn(Math, 'random').mockReturnValue(chance)
    const { drops, mist, jets, back, live } = new BloodSpatter(new Group()).emit(SHOT)
    expect([drops, mist, jets, back]).toEqual(expected)
    expect(live).toBe(drops + mist + jets + back)
  }
  const blind = new BloodSpatter(new Group()).emit({ ...SHOT, exit: null })
  expect([blind.drops, blind.mist, blind.jets, blind.back > 0]).toEqual([0, 0, 0, true])
})

it('refuses drops beyond its limit', () => {
  const spatter = new BloodSpatter(new Group())
  // Nothing lands, as there is no update in between, so the drops pile up until the limit turns
  // the rest away.
  while (spatter.drops.length < 3500) spatter.emit({ ...SHOT, k: 4 })
  // `live` counts the drops that found room; the other figures of a report tell how many were
  // asked for.
  expect(spatter.emit(SHOT).live).toBe(0)
  expect(spatter.drops).toHaveLength(3500)
})

it('stains the wall and the ground, and the wall can be cleaned', () => {
  setGroundProvider(() => 0)
  const surfaces: Object3D[] = [wallAt(-1.5)]
  const spatter = new BloodSpatter(new Group(), () => surfaces)
  spatter.emit(SHOT)
  run(spatter, 3)
  const { on, drops } = spatter.info()
  expect(drops).toBe(0)
  // Stains are counted under the name of the mesh they lie on, and under `sol` when they have no
  // owner.
  expect(on.mur).toBeGreaterThan(30)
  expect(on.sol).toBeGreaterThan(3)
  const { position, normal } = spatter.stains.geometry.attributes
  for (let slot = 0; slot < spatter.used; slot++) {
    if (!spatter.owner[slot]) continue
    for (let i = 4 * slot; i < 4 * slot + 4; i++) {
      // A stain is lifted 0.8 to 2.21 mm off its surface, so it must lie in front of the wall by
      // less than 3 mm.
      expect(position!.getZ(i)).toBeGreaterThan(-1.5)
      expect(position!.getZ(i)).toBeLessThan(-1.497)
      expect(normal!.getZ(i)).toBeCloseTo(1)
    }
  }
  spatter.removeOn(surfaces[0]!)
  // Cleaned slots lose their owner too, but their state keeps them from being counted as ground.
  expect(spatter.info().on).toEqual({ sol: on.sol })
})

it('lets no stain hang over the edge of a narrow post, and leaves none far from an empty stage', () => {
  // Stains shrink in steps to 0.343 of their size to fit the 2 cm post; one that still hangs over
  // is dropped.
  const post = wallAt(-0.5, 0.02)
  const spatter = new BloodSpatter(new Group(), () => [post])
  for (let shot = 0; shot < 6; shot++) {
    spatter.emit({ entry: null, exit: new Vector3(0, 1.3, 0), dir: new Vector3(0, 0, -1) })
  }
  run(spatter, 1)
  expect(spatter.info().on.mur).toBeGreaterThan(5)
  const { position } = spatter.stains.geometry.attributes
  for (let i = 0; i < 4 * spatter.used; i++) {
    // Half the post, the 4 mm that a stain may overhang, and its lift off the surface.
    if (spatter.owner[i >> 2]) expect(Math.abs(position!.getX(i))).toBeLessThan(0.01 + 0.004 + 0.002)
  }
  spatter.clear()
  // Without a ground provider only 6 m around the middle can be stained. At 40 m the drops fall
  // through and end a metre below, or at the age of 4 s at the latest.
  spatter.emit({ entry: null, exit: new Vector3(40, 1.3, 0), dir: new Vector3(0, 0, -1) })
  run(spatter, 4.5)
  expect(spatter.info()).toMatchObject({ drops: 0, stains: 0 })
})

/** A map of these meshes. */
function mapOf(...meshes: Mesh[]) {
  const caster = new Raycaster()
  // Wrapped as a mock so that a test can count the casts.
  const cast = vi.fn((ray: Ray, far: number) => {
    caster.set(ray.origin, ray.direction)
    caster.far = far
    const [hit] = caster.intersectObjects(meshes, false)
    // Normals of a face are in the mesh's own space, and the finder has to answer in world space.
    return hit
      ? { ...hit, normal: hit.face!.normal.clone().transformDirection(hit.object.matrixWorld) }
      : null
  })
  setObstacleFinder(cast)
  return cast
}

it('stops at the walls of a map and stains the face that it meets, which takes its stains along', () => {
  setGroundProvider(() => 0)
  const scene = new Scene()
  // The door hangs from a pivot at the origin, so turning the pivot swings the door and its front
  // face round.
  const pivot = new Group()
  const door = wallAt(-0.6, 1, 'porte')
  const wall = wallAt(-1)
  scene.add(pivot.add(door), wall)
  // No renderer updates the matrices here, and the raycasts depend on them.
  scene.updateMatrixWorld(true)
  wall.matrixAutoUpdate = false
  const cast = mapOf(door, wall)
  const spatter = new BloodSpatter(new Group())
  // The spatter's group joins the scene because updating the scene is what later makes the stains
  // follow the door.
  scene.add(spatter.stains.parent!)
  spatter.emit({ ...SHOT, k: 2 })
  let frames = 0
  for (; spatter.drops.length; frames++) spatter.update(1 / 60)
  // All drops of a spatter share 80 looks in a frame, however many are in the air.
  expect(cast.mock.calls.length / frames).toBeLessThan(80)
  expect(spatter.info().on.porte).toBeGreaterThan(20)
  expect(spatter.info().on.mur).toBeGreaterThan(0)

  const { position, normal } = spatter.stains.geometry.attributes
  const at = new Vector3()
  // Gives vertex indices, not slots; `i >> 2` leads from a vertex back to its stain.
  const stains = (owner: Object3D | null) =>
    Array.from({ length: 4 * spatter.used }, (_, i) => i).filter(i => spatter.owner[i >> 2] === owner)
  for (const i of stains(wall)) expect(position!.getZ(i)).toBeCloseTo(-1, 2)
  // Blood on the ground must not have come through the wall.
  for (const i of stains(null)) expect(position!.getZ(i)).toBeGreaterThan(-1)

  pivot.rotation.y = Math.PI / 2
  scene.updateMatrixWorld()
  // Measured in the door's own space, where the front face stays at half the thickness of 0.1
  // whichever way the door turns.
  for (const i of stains(door)) {
    // What faced the shot now faces east.
    expect(door.worldToLocal(at.fromBufferAttribute(position!, i)).z).toBeCloseTo(0.05, 2)
    expect(normal!.getX(i)).toBeCloseTo(1)
  }
  // The door keeps its parent and only the pivot leaves the scene, yet its stains must go as well.
  pivot.removeFromParent()
  scene.updateMatrixWorld()
  expect(spatter.info().on.porte).toBeUndefined()
})

it('lies along a hillside', () => {
  setGroundProvider((_x, z) => -0.4 * z)
  const hill = new Mesh(new BoxGeometry(20, 0.1, 20), new MeshBasicMaterial())
  // Tilts the top to the provider's slope; the shift along the box's own y axis then puts that top
  // through the origin.
  hill.rotation.x = Math.atan(0.4)
  hill.translateY(-0.05)
  hill.updateMatrixWorld()
  mapOf(hill)
  const spatter = new BloodSpatter(new Group())
  spatter.emit(SHOT)
  run(spatter, 3)
  const { position } = spatter.stains.geometry.attributes
  expect(spatter.used).toBeGreaterThan(20)
  for (let i = 0; i < 4 * spatter.used; i++) {
    // Height over the hill at this corner. A stain laid level would stand 4 cm off it only 10 cm
    // from its middle.
    const above = position!.getY(i) + 0.4 * position!.getZ(i)
    expect(Math.abs(above)).toBeLessThan(0.03)
  }
})

it('dries on the processor within eight seconds, and the oldest stain gives way to the 1001st', () => {
  setGroundProvider(() => 0)
  const spatter = new BloodSpatter(new Group())
  spatter.emit(SHOT)
  // Stops at the first landing, while slot 0 is still fresh.
  while (!spatter.used) spatter.update(1 / 60)
  const { color } = spatter.stains.geometry.attributes
  // Dividing by the stain's own random tint leaves the drying colour alone.
  const red = () => color!.getX(0) / spatter.tint[0]!
  const fresh = red()
  // 1.6 s is the time constant of drying, so 1 - 1/e, about 63 % of the change, should have
  // happened.
  run(spatter, 1.6)
  const half = red()
  // Past the age of 8 s the colour is set to fully dried and the state to 1, after which the stain
  // is left alone.
  run(spatter, 7)
  const dried = red()
  expect((fresh - half) / (fresh - dried)).toBeCloseTo(1 - Math.exp(-1), 1)
  expect(spatter.state[0]).toBe(1)

  const first = spatter.born[0]!
  // `serial` counts stains ever made, while slots wrap after 1000, so the 1001st lands in slot 0.
  // The bound on `n` ends the loop should too few stains appear.
  for (let n = 0; spatter.serial <= 1000 && n < 40; n++) {
    spatter.emit({ ...SHOT, k: 4 })
    run(spatter, 1.5)
  }
  expect(spatter.used).toBe(1000)
  expect(spatter.born[0]).toBeGreaterThan(first)
})
