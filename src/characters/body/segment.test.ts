/*
 * Checks segment geometry against numbers worked out by hand: how clothes widen a radius, how
 * points are turned back into coordinates, and how the surface is cut into atlas bands. Most cases
 * build one segment from a few garment layers and ask it directly. The band cases call `emit`
 * before `tToY`, because `tToY` reads the pairs that `emit` stores.
 */
import { describe, expect, it } from 'vitest'
import { essaiCorps, essaiSegment } from '../dev/essai-corps'
import { createDefaultSpec } from '../spec'
import type { ChainName, GarmentLayer } from '../types'

/**
 * The material is named after the order, so order 1 gives `m1` and the tests can tell layers apart
 * by `mat`.
 */
const layer = (
  chain: ChainName,
  from: number,
  to: number,
  order: number,
  thick: number,
  loose: number,
  more: Partial<GarmentLayer> = {},
): GarmentLayer => ({ chain, from, to, layer: order, mat: `m${order}`, thick, loose, ...more })

describe('dressing', () => {
  it('pulls loose cloth in under a belt, widens flared trousers at the hem and thickens only soles', () => {
    const shirt = layer('trunk', 0.5, 1, 1, 0.003, 0.17)
    const belt = layer('trunk', 0.9, 1, 3.5, 0.004, 0, { cinch: 0.7 })
    const pelvis = essaiSegment('pelvis', [shirt, belt])
    // The belt keeps 0.7 of the shirt's looseness, 0.7 * 0.17 = 0.119, and both thicknesses add up
    // to 0.007. Alone it has nothing to hold in, so only its own 0.004 is left.
    expect(pelvis.dress(0.15, pelvis.layers(0.95), 0.95, 0)).toBeCloseTo(0.15 * 1.119 + 0.007, 9)
    expect(pelvis.dress(0.15, [belt], 0.95, 0)).toBeCloseTo(0.154, 9)

    const jeans = [layer('leg', -0.1, 1, 2, 0.005, 0.1, { flare: 0.14 })]
    const shin = essaiSegment('shin_L', jeans)
    // The flare starts 0.3 before the hem at 1: nothing of it at 0.7, all 0.14 at the hem.
    expect(shin.dress(0.05, jeans, 0.7, 0)).toBeCloseTo(0.05 * 1.1 + 0.005, 9)
    expect(shin.dress(0.05, jeans, 1, 0)).toBeCloseTo(0.05 * 1.24 + 0.005, 9)

    const shoe = [layer('foot', -0.3, 1.3, 1, 0.006, 0)]
    const foot = essaiSegment('foot_L', shoe, 0.03)
    // Of the 0.03 sole, 0.006 is taken off, and the other 0.024 lies fully at the angle opposite
    // the instep.
    expect(foot.dress(0.04, shoe, 0.5, Math.PI)).toBeCloseTo(0.046 + 0.024, 9)
    expect(foot.dress(0.04, shoe, 0.5, 0)).toBeCloseTo(0.046, 9)
  })

  it('gives what ends or begins at the waist to one of the two parts there', () => {
    const items = [layer('trunk', 0.6, 1, 1, 0.01, 0), layer('trunk', 1, 1.4, 2, 0.01, 0)]
    const mats = (name: 'torso' | 'pelvis') =>
      essaiSegment(name, items)
        .layers(1)
        .map(l => l.mat)
    expect([mats('pelvis'), mats('torso')]).toEqual([['m1'], ['m2']])
  })
})

it('finds the way back from a point of any part to where it was asked for', () => {
  const woman = createDefaultSpec('female')
  woman.body.neckLength = 1.3
  const { parts } = essaiCorps(woman)
  for (const part of Object.values(parts)) {
    for (const [t, theta] of [
      [0.08, 0.4],
      [0.5, -2],
      [0.8, 3],
    ]) {
      // The angles must stay within half a turn either way, since `project` gets them from
      // `atan2`.
      const at = part.project(part.point(t, theta, { clothed: false }))
      expect(at.t).toBeCloseTo(t, 6)
      expect(at.th).toBeCloseTo(theta, 6)
      expect(at.r).toBeCloseTo(part.skinR(t, theta) + part.backD(t, theta), 9)
    }
  }
  const { upperarm_L: left, upperarm_R: right, foot_L: foot } = parts
  expect([left.dir(Math.PI / 2).x, right.dir(Math.PI / 2).x]).toEqual([
    expect.closeTo(1, 1),
    expect.closeTo(-1, 1),
  ])
  expect(foot.dir(0).y).toBeCloseTo(1, 2)
})

describe('the bands of the atlas', () => {
  it('run from cap to cap, and bare skin has no steps', () => {
    const shin = essaiSegment('shin_L')
    const { bands } = shin.emit(2)
    expect(bands.map(band => band.type).join(' ')).toMatch(/^cap( tube)+ cap$/)
    expect(bands.every(band => band.stack.join() === 'skin')).toBe(true)
    expect(bands[0].y0).toBe(0)
    expect(bands.at(-1)!.y1).toBe(shin.region.h)
    expect(bands.slice(1).map(band => band.y0)).toEqual(bands.slice(0, -1).map(band => band.y1))
  })

  it('break at the edge of a garment, which takes the place of a ring that is too near', () => {
    const bare = essaiSegment('shin_L')
    const rings = bare.profile.rings.map(ring => ring.t)
    // The edge lies 0.02 past a ring, nearer than the 0.03 at which a ring gives way.
    const edge = rings[3] + 0.02
    const shin = essaiSegment('shin_L', [layer('leg', -1, 0.5 + 0.5 * edge, 1, 0.01, 0.1)])
    const { bands, tyPairs } = shin.emit(2)
    // One ring goes and the edge comes in twice, so there is one interval more than before; one of
    // them is the step.
    expect(bands.filter(band => band.type === 'tube')).toHaveLength(rings.length - 1)
    const step = bands.find(band => band.type === 'step')!
    expect(step.stack).toEqual(['m1', 'skin'])
    expect(bands[bands.indexOf(step) + 1].stack).toEqual(['skin'])
    expect(tyPairs.map(([t]) => t)).not.toContain(rings[3])
    expect(shin.tToY(edge)).toBeCloseTo(step.y0, 6)
    expect(shin.tToY(edge + 1e-5)).toBeCloseTo(step.y1, 1)
  })

  it('cover a bust more finely, and keep every other ring at the lowest detail', () => {
    const torso = essaiSegment('torso')
    const tubes = () => torso.emit(1).bands.filter(band => band.type === 'tube').length
    expect(tubes()).toBe(9)
    torso.ringStep = 2
    // Rings 0, 2, 4, 6 and 8 stay and the last is added: six rings, five tubes.
    expect(tubes()).toBe(5)
    torso.ringStep = 1
    torso.extraTs = [0.5, 0.51]
    const ts = torso.emit(1).tyPairs.map(([t]) => t)
    expect(ts).toContain(0.51)
    // Only the profile's rings give way to extra ones; the two extras stay though they are 0.01
    // apart.
    expect(ts.every(t => t === 0.5 || t === 0.51 || Math.abs(t - 0.5) >= 0.03)).toBe(true)
  })
})
