/*
 * Pours blood by hand and checks what becomes of it on the ground: how far pools spread, when one
 * hides another, and whether a wound's loss arrives in full. Time passes only through `update`, so
 * no renderer or clock is needed. An emitter takes volume through `carry`, shares it among its
 * drops and hands it to the pools as they land. The expected radii follow from a volume lying 2.5
 * mm deep. The ground provider belongs to the whole module, so it is reset after each test.
 */
import { Group, Matrix4, Vector3 } from 'three'
import { afterEach, expect, it } from 'vitest'
import { BloodPools, DripEmitter, groundHeight, setGroundProvider } from './pools'

afterEach(() => setGroundProvider(null))

const STEP = 1 / 60
const run = (seconds: number, ...things: { update(step: number): void }[]) => {
  for (let t = 0; t < seconds; t += STEP) for (const thing of things) thing.update(STEP)
}

it('spreads to the radius of what was poured, and no further than a pool can', () => {
  const pools = new BloodPools(new Group())
  // NaN is refused along with zero and negative amounts, because `pour` asks whether `ml > 0`
  // holds.
  for (const nothing of [0, -5, NaN]) pools.pour(0, 0, nothing)
  expect(pools.total + pools.pools.length).toBe(0)
  pools.pour(0, 0, 100)
  // 100 mL is 1e-4 m³; at a depth of 0.0025 m it covers 0.04 m², and √(0.04 / π) is 0.11284.
  expect(pools.pools[0]!.target).toBeCloseTo(0.11284, 5)
  pools.pour(3, 0, 5000)
  // Uncapped, 5000 mL would reach about 0.798 m.
  expect(pools.pools[1]!.target).toBe(0.75)
  run(1, pools)
  // A new pool starts at 0.001 m and gains 0.09 m in a second. The loose tolerance leaves room for
  // one step too many from adding up sixtieths.
  expect(pools.pools[1]!.r).toBeCloseTo(0.091, 2)
  run(9, pools)
  expect(pools.pools[1]!.mesh.scale.x).toBe(0.75)
  // 0.1 m lies within nine tenths of the first pool's target, 0.1016 m, so this joins it and makes
  // 1000 mL.
  pools.pour(0.1, 0, 900)
  expect(pools.pools).toHaveLength(2)
  expect(pools.pools[0]!.target).toBeCloseTo(Math.sqrt(0.4 / Math.PI), 5)
})

it('shows no small pool inside a large one, until it has outgrown it', () => {
  const pools = new BloodPools(new Group())
  pools.pour(0, 0, 300)
  // The large pool's target is 0.195 m and it takes in what lands within 0.176 m, so at 0.2 m a
  // second pool starts.
  pools.pour(0.2, 0, 3)
  run(0.1, pools)
  const shown = () => pools.pools.map(({ mesh }) => mesh.visible)
  expect(shown()).toEqual([true, true])
  // 2800 mL reach 0.597 m. The small pool, 0.02 m wide at most from its middle, then lies well
  // inside nine tenths of that.
  pools.pour(0, 0, 2500)
  run(8, pools)
  expect(shown()).toEqual([true, false])
  // Set by hand, since pouring here would feed the large pool. At 0.7 m it is no longer under half
  // the other's radius, so it shows again.
  pools.pools[1]!.target = 0.7
  run(8, pools)
  expect(shown()).toEqual([true, true])
})

it('holds 80: then a pour finds the nearest, a splash is lost', () => {
  const group = new Group()
  const pools = new BloodPools(group)
  for (let i = 0; i < 81; i++) pools.add(i, 0)
  expect(pools.pools).toHaveLength(80)
  // The tenth pool lies nine lifts of 0.05 mm above the base of 1.2 mm.
  expect(pools.pools[9]!.mesh.position.y).toBeCloseTo(0.00165, 6)
  const before = pools.ml
  pools.add(200, 0)
  expect(pools.ml).toBe(before)
  pools.pour(200, 0, 100)
  expect(pools.pools[79]!.ml).toBeGreaterThan(100)
  pools.dispose()
  expect(group.children).toHaveLength(0)
})

it.each([
  ['a hillside', (x: number, z: number) => 0.2 * x - 0.1 * z, true],
  ['a step', (x: number) => (x > 0.1 ? 0.18 : 0), false],
])('lies on %s', (_, ground, follows) => {
  setGroundProvider(ground)
  const pools = new BloodPools(new Group())
  pools.pour(0, 0, 2000)
  // One long step is enough: growth stops at the target, here about 0.505 m.
  pools.update(10)
  const { mesh } = pools.pools[0]!
  for (const rim of [new Vector3(1, 0, 0), new Vector3(0, 0, 1)]) {
    const { x, y, z } = mesh.localToWorld(rim)
    expect(y).toBeCloseTo(0.0012 + (follows ? ground(x, z) : 0), 6)
  }
})

it('carries all that a wound loses to the ground below it', () => {
  // A step down at x = 1.
  setGroundProvider(x => (x < 1 ? 2 : x < 5 ? 0.5 : NaN))
  expect(groundHeight(9, 0)).toBe(0)
  const group = new Group()
  const pools = new BloodPools(group)
  let flow = 5
  const dir = () => new Vector3(1, 0, 0)
  // The wound is 2 cm short of the edge and bleeds towards it, so drops that set out over the
  // height 2 can come down on 0.5.
  const drips = new DripEmitter(group, pools, () => new Vector3(0.98, 3, 0), {
    flow: () => flow,
    ref: 5,
    dir,
  })
  let bled = 0
  for (let i = 0; i < 120; i++) {
    // Volume goes in before the update, so that the drops born in that step can share it.
    drips.carry(flow * STEP)
    bled += flow * STEP
    drips.update(STEP)
  }
  expect(drips.mesh.count).toBe(drips.drops.length)
  expect(drips.drops.length).toBeGreaterThan(0)
  flow = 0
  // With no flow left, the first update pours what no drop had taken, and the rest arrives as the
  // drops land.
  run(2, drips)
  expect(drips.done).toBe(true)
  expect(pools.total).toBeCloseTo(bled, 5)
  const heights = new Set(pools.pools.map(pool => pool.mesh.position.y.toFixed(1)))
  expect(heights).toContain('0.5')
})

it('draws a drop with its size as radius, and longer the faster it falls', () => {
  const drips = new DripEmitter(new Group(), new BloodPools(new Group()), () => null)
  const fall = (speed: number) => {
    // The drop hangs far above the ground and the step is 0, so neither gravity nor landing alters
    // the speed under test.
    drips.drops = [{ p: new Vector3(0, 9, 0), v: new Vector3(0, -speed, 0), s: 0.01, g: 0, ml: 0 }]
    drips.update(0)
    return new Vector3().setFromMatrixScale(drips.mesh.getMatrixAt(0, new Matrix4()))
  }
  expect(fall(2).distanceTo(new Vector3(0.01, 0.028, 0.01))).toBeLessThan(1e-6)
  expect(fall(6).y).toBeCloseTo(0.045, 6)
  const { position } = drips.mesh.geometry.attributes
  expect(new Vector3().fromBufferAttribute(position!, 0).length()).toBeCloseTo(1, 6)
})

it('drips for its time, and no more once it was stopped', () => {
  const pools = new BloodPools(new Group())
  const emitter = (options = {}) => new DripEmitter(new Group(), pools, () => new Vector3(0, 1, 0), options)
  const whole = emitter()
  // Without a flow the emitter runs for its default 14 s. The next 1.5 s also cover the fall of
  // the last drops from 1 m.
  run(13.9, whole)
  expect(whole.live).toBe(true)
  run(1.5, whole)
  expect(whole.done).toBe(true)
  // Drops without a flow land as splashes, which add to a pool's `ml` but not to the poured
  // `total`.
  expect(pools.total).toBe(0)
  expect(pools.ml).toBeGreaterThan(0)
  const stopped = emitter({ max: 3 })
  run(0.3, stopped)
  expect(stopped.drops).toHaveLength(3)
  stopped.stop()
  run(0.6, stopped)
  expect(stopped.done).toBe(true)
  // Volume handed over after the stop still counts as unfinished, and the next update pours it
  // below the source.
  stopped.carry(7)
  expect(stopped.done).toBe(false)
  stopped.update(STEP)
  expect(pools.total).toBe(7)
})
