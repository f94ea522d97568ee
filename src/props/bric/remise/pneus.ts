// Old tyres: a stack with foul water in it, one leaning, one made into a planter.

import { DoubleSide, type Group, type Matrix4, RepeatWrapping, type Texture } from 'three'
import { type Context2D, fillRect } from '../../../shared/canvas'
import { TAU } from '../../../shared/maths'
import {
  bricColorMaterial,
  bricLiquidMaterial,
  bricParts,
  bricSurface,
  canvasTex,
  dryGrassMaterial,
  fillText,
  finishBricModel,
  flatDisc,
  flatPlane,
  jitter,
  liquidDisc,
  placeMatrix,
  QUARTER,
  RAW,
  scatterTufts,
  solidEarthMaterial,
  tyreGeometry,
} from '../kit'

/**
 * The planter's tyre, earth and grass all take their place from here.
 */
const PLANTER = { x: -0.72, z: 0.36 }

export function buildTyreStack(): Group {
  const parts = bricParts(4800)
  const { R } = parts
  const rubber = bricSurface('final:bric:pneu', tyreTex)
  // A fresh geometry is made for each tyre, since applyMatrix4 changes it in place; the rubber is
  // shared.
  const tyre = (place: Matrix4) => parts.add(tyreGeometry().applyMatrix4(place), rubber, { dark: 0.6, y1: 1 })
  // The middles are 0.186 apart, at 0.094, 0.28, 0.466 and 0.652, with a little shift and tilt to
  // each.
  for (let k = 0; k < 4; k++) {
    const [x, z] = [jitter(R, 0.06), jitter(R, 0.06)]
    tyre(placeMatrix(jitter(R, 0.04), TAU * R(), 0, x, 0.094 + 0.186 * k, z))
  }
  parts.add(liquidDisc(0.2, 0.025, { n: 12 }), bricLiquidMaterial('eau-croupie', '#1e2418'), RAW)
  const leaf = bricColorMaterial('feuille-noyee', '#6a4a22', { side: DoubleSide })
  // The leaves float at 0.03, just above the water at 0.025, so that the two surfaces do not
  // flicker.
  for (let k = 0; k < 5; k++)
    parts.add(
      flatPlane(0.06, 0.04)
        .rotateY(3 * R())
        .translate(jitter(R, 0.25), 0.03, jitter(R, 0.25)),
      leaf,
      { two: true },
    )
  // Tilted 0.22 short of upright, so it leans.
  tyre(placeMatrix(QUARTER - 0.22, 0.35, 0, 0.62, 0.352, 0.18))

  const { x, z } = PLANTER
  tyre(placeMatrix(0, 3 * R(), 0, x, 0.094, z))
  parts.add(flatDisc(0.23, 12).translate(x, 0.12, z), solidEarthMaterial(), { dark: 0.7 })
  // The disc is just the ground from which the tufts are scattered and is not added itself. It
  // lies a little above the earth and is smaller, which keeps the roots off the rubber.
  const grass = scatterTufts(flatDisc(0.2, 8).translate(x, 0.125, z), 14, R, {
    len: [0.1, 0.22],
    lift: [0.9, 1.4],
    skipDown: false,
  })
  parts.add(grass, dryGrassMaterial(), { two: true, tint: [0.55, 0.65, 0.35] })
  return finishBricModel(parts, 'pneus', { r: 0.5 })
}

function tyreTex(): Texture {
  const texture = canvasTex('pneu', 128, 64, paintTyre)
  // The texture goes round the tyre more than once, so it must repeat; clamped, its last column
  // would smear over the rest.
  texture.wrapS = RepeatWrapping
  return texture
}

/** Its rows follow the thirteen points of the tyre's profile, from below. */
function paintTyre(ctx: Context2D, w: number, h: number): void {
  // Canvas rows count downwards, so point 0 is the bottom row and point 12 the top: with h = 64,
  // point 1 gives 59 and point 8 gives 21.
  const row = (point: number) => Math.round((1 - point / 12) * h)
  fillRect(ctx, '#1c1b1a', 0, 0, w, h)
  fillRect(ctx, '#262422', 0, row(8), w, row(1) - row(8))
  // Three rows of blocks, 5 wide in steps of 8, with one dark row between them. The middle row is
  // shifted by half a step. The step divides the canvas width of 128, so the rhythm carries on
  // over the seam.
  for (const point of [4, 5, 6])
    for (let x = 4 * (point % 2); x < w; x += 8)
      fillRect(ctx, '#34312e', x, row(point + 1), 5, row(point) - row(point + 1) - 1)
  ctx.textBaseline = 'middle'
  // once round a third of the tyre: twice, it would run over itself
  for (const point of [2, 8]) {
    // Halfway between two points of the profile, so the words sit in the middle of their strip.
    const y = (row(point) + row(point + 1)) / 2
    fillText(ctx, '#3c3936', 'bold 6px sans-serif', 'ALL WEATHER · 6.00-16 ·', 2, y)
  }
  fillRect(ctx, '#121110', 0, 0, w, row(10))
}
