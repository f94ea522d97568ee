/*
 * Grows ligaments on a mannequin and runs them through simulated time at 60 steps a second, with
 * no renderer. Each test gets its own strands from `grown`, while the mannequin is shared and
 * stays in one pose. The checks read the tubes' points, the lists and the progress of reaches and
 * bridges. The waits follow from the rates of growth and withering, so a changed rate can move a
 * check to the wrong side of its moment.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { cutPlaneAt } from '../../../wounds/cutting/cutplane'
import { makeMannequin } from '../../../wounds/dev/mannequin'
import { type TendrilOptions, Tendrils } from './tendrils'
import type { FibreSprout } from './types'

const STEP = 1 / 60
const c = makeMannequin()
// Strands are placed by the bones' world matrices, and nothing is rendered here that would refresh
// them.
c.root.updateMatrixWorld(true)
const cut = (bone: string, t = 0.5) => cutPlaneAt(c, bone, t)
const tuft = (part: FibreSprout['part'], lie: number): FibreSprout => ({
  part,
  t: 0.7,
  th: 1,
  len: 0.08,
  thick: 0.003,
  lie,
  n: 2,
  seed: 4,
})
/**
 * Two fibres in each tuft: four standing and four lying in all, half of each kind on the left arm.
 */
const SPROUTS = [tuft('torso', 0), tuft('torso', 1), tuft('forearm_L', 0), tuft('hand_L', 1)]

function grown(options: TendrilOptions) {
  const tendrils = new Tendrils(c, options)
  // A call with STEP runs exactly one update.
  const live = (seconds: number) => {
    for (let t = 0; t < seconds; t += STEP) tendrils.update(STEP)
  }
  // Cloned, because the tubes overwrite their points in place.
  const tips = () => tendrils.stumps[0].roots.map(({ tube }) => tube.x.at(-1)!.clone())
  const count = (kind: string) => tendrils.strands.filter(strand => strand.kind === kind).length
  live(0.1)
  return { tendrils, live, tips, count }
}

it('follows the cuts: the highest makes the stump, and healing brings the sprouts back', () => {
  const { tendrils, live, count } = grown({ sprouts: SPROUTS })
  const after = (...cuts: ReturnType<typeof cut>[]) => {
    tendrils.syncCuts(cuts)
    live(STEP)
    expect(tendrils.mesh.geometry.drawRange.count).toBe(3 * tendrils.triangles)
    expect(tendrils.mesh.geometry.attributes.position.array.every(Number.isFinite)).toBe(true)
    return [tendrils.stumps.map(({ bone }) => bone).join(), count('fiber'), tendrils.lies.length]
  }
  // The cut runs beyond the forearm's tuft, so only the two lying fibres of the hand are lost.
  expect(after(cut('forearm.L', 0.95))).toEqual(['forearm.L', 4, 2])
  // The upper cut takes the lower stump along, and the forearm's standing fibres with it.
  expect(after(cut('forearm.L', 0.95), cut('upperarm.L'))).toEqual(['upperarm.L', 2, 2])
  // No cuts after two counts as healing.
  expect(after()).toEqual(['', 4, 4])
})

it('sheds branches, then fibres, then roots down to four, to keep its budget', () => {
  const within = (budget: number) => {
    const { tendrils, count } = grown({ stumps: [cut('thigh.R')], sprouts: SPROUTS, budget })
    return [
      count('branch'),
      count('fiber'),
      tendrils.lies.length,
      count('root'),
      tendrils.stumps[0].roots.length,
    ]
  }
  const [branches, , , roots] = within(9999)
  expect(branches).toBeGreaterThan(0)
  // 48 triangles for a root, 30 for a lying fibre and 24 for a standing one: room for all four
  // lying fibres and two of the standing.
  expect(within(48 * roots + 4 * 30 + 2 * 24)).toEqual([0, 2, 4, roots, roots])
  expect(within(48 * roots + 30)).toEqual([0, 0, 1, roots, roots])
  // Even without a budget a stump keeps its four roots.
  expect(within(0)).toEqual([0, 0, 0, 4, 4])
})

it('writhes, hangs when it is limp, rises when it swells, and stays above the floor', () => {
  const { tendrils, live, tips } = grown({ stumps: [cut('head', 0.05)] })
  /** Of the tips, over a whole curl. */
  const height = () => {
    // Averages over 20 seconds, so that a single swing of a tip doesn't decide the check.
    const seen = Array.from({ length: 40 }, () => {
      live(0.5)
      return tips()
    }).flat()
    return seen.reduce((sum, { y }) => sum + y / seen.length, 0)
  }
  const [calm, before] = [height(), tips()]
  live(1)
  expect(Math.max(...tips().map((tip, i) => tip.distanceTo(before[i])))).toBeGreaterThan(0.02)
  tendrils.stumps[0].growTo = 2.4
  // At 0.8 per second five seconds bring the growth to about 2.37.
  live(5)
  expect(height()).toBeGreaterThan(calm + 0.04)
  tendrils.mou = true
  live(8)
  expect(height()).toBeLessThan(calm - 0.04)
  tendrils.floor = 2
  live(STEP)
  expect(height()).toBeGreaterThan(2)
})

it('reaches a target, lets go of one that is too far, and frees its roots once it is back', () => {
  const { tendrils, live } = grown({ stumps: [cut('forearm.L')] })
  // About 0.82 away, so the reach gains 0.8 per second and grabs after 1.25 seconds, between the
  // two waits below.
  const target = tendrils.stumps[0].P.clone().add(new Vector3(0.2, 0, 0.8))
  const reach = tendrils.reach(target)!
  expect(tendrils.reach('leg.L', target)).toBeNull()
  live(1)
  expect(reach.grabbed).toBe(false)
  live(0.5)
  expect(reach.strands).toHaveLength(4)
  for (const { tube } of reach.strands) expect(tube.x.at(-1)!.distanceTo(target)).toBeLessThan(0.06)
  // Now about 1.81 away, beyond the default of 1.2, so the reach draws back, though it stays
  // active.
  target.z += 1
  live(1)
  expect(reach).toMatchObject({ out: true, grabbed: false, progress: 0 })
  target.z -= 1
  live(2)
  tendrils.release(reach)
  // Drawing back from full takes about 0.77 seconds: still bound after 0.5, freed after 0.9.
  live(0.5)
  expect(reach.strands[0].reach).toBe(reach)
  live(0.4)
  expect([reach.strands[0].reach, tendrils.reaches.size]).toEqual([null, 0])
})

it('grows a bridge from end to end, keeps its growth when asked again, and withers', () => {
  const { tendrils, live } = grown({ stumps: [cut('forearm.L')] })
  const end = new Vector3(1, 1, 1)
  const bridge = tendrils.bridges.get(tendrils.bridge('b', 'arm.L', end, { thickness: 0.026 }))!
  const gap = () => bridge.tubes[0].x.at(-1)!.distanceTo(end)
  // Half grown after 0.4 seconds. The second call must keep that, since 0.45 seconds from nothing
  // would not reach the end.
  live(0.4)
  expect([bridge.K, gap() > 0.3]).toEqual([6, true])
  tendrils.bridge('b', 'arm.L', end, { thickness: 0.026 })
  live(0.45)
  expect(gap()).toBeLessThan(0.01)
  expect(tendrils.release('b')).toBe(true)
  // Withering from full takes 0.625 seconds.
  live(0.7)
  expect([tendrils.bridges.size, tendrils.release('b')]).toEqual([0, false])
})
