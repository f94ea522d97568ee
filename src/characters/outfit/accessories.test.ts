// Collars, hoods, glasses and beards on a bare figure.
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { MeshBuilder } from '../body/mesh-builder'
import { FACE_LANDMARKS } from '../body/template'
import { essaiCorps } from '../dev/essai-corps'
import { createDefaultSpec } from '../spec'
import type { BuildContext, CharacterSpec, CollarExtra, PaintJob } from '../types'
import { buildFacialHair } from './beard'
import { buildCollar, buildHood } from './collar'
import { buildGlasses } from './glasses'

type Emit = (builder: MeshBuilder, context: BuildContext, extras: PaintJob[]) => void

/**
 * `change` has to run before the body is built from the spec. Passing the same builder as `glass`
 * gathers what goes there with the rest, so counts and spots cover both. A spot is a vertex in the
 * head's terms: `t` up its axis, `th` the azimuth from the front, `r` the distance.
 */
function wear(emit: Emit, change: (spec: CharacterSpec) => void = () => {}) {
  const spec = createDefaultSpec('male')
  change(spec)
  const body = essaiCorps(spec)
  const builder = new MeshBuilder(512)
  const jobs: PaintJob[] = []
  emit(builder, { ...body, glass: builder }, jobs)
  const { head } = body.parts
  const spots = Array.from({ length: builder.count }, (_, i) =>
    head.project(new Vector3().fromArray(builder.pos, 3 * i)),
  )
  return { builder, jobs, spots }
}
/**
 * Lowest, then highest; an empty list gives [Infinity, -Infinity].
 */
const extent = (values: number[]) => [Math.min(...values), Math.max(...values)]

describe('collars and hoods', () => {
  it.each([
    ['shirt', 0.32],
    ['band', 0.12],
    ['lapel', 0.62],
    ['coat', 0.4],
  ] as const)('opens a %s collar by %d to either side', (type, gap) => {
    const { spots } = wear((builder, context, jobs) =>
      buildCollar(builder, context, { type, mat: 'top' }, jobs),
    )
    // Azimuth 0 is the front, so the smallest |th| marks the edge of the opening. One decimal
    // means within 0.05: a shirt passes from 0.27 to 0.37.
    expect(Math.min(...spots.map(({ th }) => Math.abs(th)))).toBeCloseTo(gap, 1)
  })

  it.each([
    ['shirt', 0.06],
    ['band', 0.05],
    ['lapel', 0.04],
    ['coat', 0.1],
  ] as const)('stands a %s collar up to %d of the head, under the chin', (type, top) => {
    const { spots } = wear((b, context, jobs) => buildCollar(b, context, { type, mat: 'top' }, jobs))
    const [, highest] = extent(spots.map(({ t }) => t))
    // Two decimals leave 0.005 either way, enough to tell a shirt's 0.06 from a band's 0.05.
    expect(highest).toBeCloseTo(top, 2)
    expect(highest).toBeLessThan(FACE_LANDMARKS.chinT)
  })

  it('builds nothing for a collar that nobody knows', () => {
    const unknown = { type: 'ruff', mat: 'top' } as unknown as CollarExtra
    const { builder, jobs } = wear((b, context, extras) => buildCollar(b, context, unknown, extras))
    expect([builder.count, jobs.length]).toEqual([0, 0])
  })

  it('rolls a hood up behind the neck', () => {
    const { spots } = wear((builder, context, jobs) => buildHood(builder, context, { mat: 'jacket' }, jobs))
    const reach = (from: number, to: number) =>
      Math.max(...spots.filter(({ th }) => Math.abs(th) >= from && Math.abs(th) < to).map(({ r }) => r))
    // Straight behind is PI, so the first band takes the back from 2.5 on, left and right
    // together.
    expect(reach(2.5, 4)).toBeGreaterThan(reach(0, 1.5) + 0.02)
  })
})

describe('glasses', () => {
  const glasses = (type: string) =>
    wear(buildGlasses, spec => Object.assign(spec.outfit.glasses, { type, color: '#123456' }))

  it('darkens sunglasses only, and stands off the face', () => {
    // Comparing index counts cancels what both pairs share and leaves 144 indices, or 48
    // triangles, for the dark lenses.
    const [clear, dark] = [glasses('glasses'), glasses('sunglasses')]
    expect(glasses('none').builder.count).toBe(0)
    // Two lenses, twelve corners, seen from both sides.
    expect(dark.builder.idx.length - clear.builder.idx.length).toBe(3 * 2 * 12 * 2)
    for (const { jobs } of [clear, dark]) {
      // Clear glasses carry the dark job too, and the order counts. A job without a colour yields
      // false and fails the match.
      expect(jobs.map(job => 'color' in job && job.color)).toEqual(['#123456', '#101418'])
    }
  })
})

describe('beards and moustaches', () => {
  const grow = (beard: string, moustache: string, beardColor = '') =>
    wear(buildFacialHair, spec => {
      Object.assign(spec.face, { beard, moustache, beardColor })
      // A known hair colour shows whether a beard fell back on it or took its own.
      spec.hair.color = '#aa5500'
    })

  it('leaves stubble and thin moustaches to the painter', () => {
    const { builder, jobs } = grow('stubble', 'thin')
    expect([builder.count, jobs.length]).toEqual([0, 0])
  })

  it('takes the colour of the hair unless the sheet names one', () => {
    // The array must match in length too: exactly one job, whose other fields are left open.
    expect(grow('full', 'none').jobs).toMatchObject([{ kind: 'hair', color: '#aa5500' }])
    expect(grow('full', 'none', '#eeeeee').jobs).toMatchObject([{ kind: 'hair', color: '#eeeeee' }])
  })

  it('keeps each to its part of the face', () => {
    const span = (beard: string, moustache: string) => {
      const { spots } = grow(beard, moustache)
      return { t: extent(spots.map(({ t }) => t)), th: extent(spots.map(({ th }) => th)) }
    }
    // `th[1]` is the farthest azimuth on the positive side; PI / 2 would be the side of the head.
    expect(span('goatee', 'none').th[1]).toBeLessThan(0.35)
    expect(span('full', 'none').th[1]).toBeGreaterThan(1.3)
    expect(span('none', 'handlebar').t[1]).toBeGreaterThan(span('none', 'thick').t[1])
    // `t` grows upward, so `t[0]` is the lowest point: the horseshoe hangs more than 0.08 below
    // the thick one.
    expect(span('none', 'horseshoe').t[0]).toBeLessThan(span('none', 'thick').t[0] - 0.08)
  })
})
