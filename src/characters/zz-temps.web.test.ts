/*
 * Times the painting of one default male body, in whole milliseconds, and logs the results as a
 * single line. The separate painters run first on one canvas, then the whole atlas is painted six
 * times, then shading, hand and face are timed on a fresh canvas. The order matters: later runs
 * meet code that has already been run, so the two hand and face figures can be compared as early
 * and late.
 */
import { it } from 'vitest'
import { essaiCorps } from './essai-corps'
import { bodyRelief, skinRelief } from './relief'
import { paintAtlas, paintSegmentBands } from './paint'
import { shadeBand } from './shade'
import { canvas2d } from '../shared/canvas'
import { createDefaultSpec } from './spec'
import { paintHand } from './paint-hands'
import { paintFace } from './face'
import { rng } from '../shared/random'
it('t', () => {
  const spec = createDefaultSpec('male')
  const corps = essaiCorps(spec, 512)
  const geometry = corps.gb.build()
  const e = { atlas: corps.atlas, body: corps, extras: [], mats: corps.garments.mats, spec, badge: '', geometry }
  const out: string[] = []
  const { ctx: c0 } = canvas2d(512, 512)
  const m0 = (nom: string, f: () => void) => { const t = performance.now(); f(); out.push(`${nom} ${(performance.now() - t).toFixed(0)}`) }
  m0('relief', () => { skinRelief('head', 0, 0, 0); bodyRelief('torso', 0.5, 0, 0); bodyRelief('thigh', 0.5, 0, 0) })
  m0('hand', () => paintHand(c0, corps.parts.hand_L, corps.garments.mats, 0.7))
  m0('face', () => paintFace(c0, corps.parts.head, spec, rng(1)))
  m0('bandes', () => { for (const info of Object.values(corps.paint)) paintSegmentBands(c0, info, corps.garments.mats, spec) })
  // The same work again on the same canvas; the gap to the entry before it is what only the first
  // pass costs.
  m0('bandes', () => { for (const info of Object.values(corps.paint)) paintSegmentBands(c0, info, corps.garments.mats, spec) })
  for (let i = 0; i < 6; i++) { const t = performance.now(); paintAtlas(e); out.push((performance.now() - t).toFixed(0)) }
  const { ctx } = canvas2d(512, 512)
  const mesure = (nom: string, f: () => void) => { const t = performance.now(); f(); out.push(`${nom} ${(performance.now() - t).toFixed(0)}`) }
  // Bands count from the top of their region: with region.y 100, y0 20 and y1 50, the rectangle
  // starts at 120 and is 30 high.
  mesure('shade', () => { for (const info of Object.values(corps.paint)) for (const b of info.bands) shadeBand(ctx, info, { x: info.region.x, y: info.region.y + b.y0, w: info.region.w, h: b.y1 - b.y0 }, 0.7, 0, false) })
  mesure('hand', () => paintHand(ctx, corps.parts.hand_L, corps.garments.mats, 0.7))
  mesure('face', () => paintFace(ctx, corps.parts.head, spec, rng(1)))
  console.log(out.join(', '))
})
