// What the marble fireplace is finished with: black marble, the cast insert, two kinds of tile, a dial, a foxed glass.

import { RepeatWrapping, type Texture } from 'three'
import { saturate, TAU } from '../../../shared/maths'
import { type Generator, rng } from '../../../shared/random'
import { fbm, makeTexture } from '../../../world/textures/tex'
import { type Dot, lerpRgb } from '../../manoir-tex'
import { drawnTexture, type Pen } from '../../meubles/plume'
import { SIDES } from '../../meubles/solides'
import { crazing, grey, reliefCanvasTexture, textured } from '../matieres'

/**
 * Pairs texture painters with the surface numbers of the materials that the fireplace and its
 * garniture ask for. The painters work in three ways: colour computed from u and v with noise,
 * shapes drawn with a pen on a small canvas, or a grey relief drawing that is then coloured by
 * height and slope. They are handed over as functions, not called here, and being function
 * declarations they can be named above their bodies.
 */
export const blackMarbleMaterial = textured('marbre-noir-veiné', blackMarbleTexture, 0.18)
export const insertMaterial = textured('fonte-noircie', castIronInsertTexture, 0.4, { metalness: 0.55 })
export const hearthTilesMaterial = textured('carreaux-foyer', hearthTilesTexture, 0.35)
export const tulipTilesMaterial = textured('carreaux-victoriens', tulipTilesTexture, 0.2)
export const mantelDialMaterial = textured('cadran-pendule', mantelClockDialTexture, 0.3)
export const foxedGlassMaterial = textured('miroir-piqué', overmantelMirrorTexture, 0.12, { metalness: 0.25 })

function blackMarbleTexture(): Texture {
  return makeTexture('marbre noir veiné', 64, () => {
    const [wander, tone] = [fbm(7401, 3, 4), fbm(7402, 8, 3)]
    return (u, v) => {
      // A vein lies wherever the sine crosses zero; the noise added to its phase bends what would
      // be straight slanting stripes.
      const vein = Math.abs(Math.sin(8 * (0.6 * u + v) + 9 * wander(u, v)))
      // Only values under 0.04 lighten the stone: 0 gives a weight of 0.7, 0.02 gives 0.35, and
      // 0.04 gives nothing.
      return lerpRgb(
        lerpRgb([20, 19, 18], [44, 42, 40], tone(u, v)),
        [170, 166, 158],
        0.7 * (1 - vein / 0.04),
      )
    }
  })
}

function castIronInsertTexture(): Texture {
  return reliefCanvasTexture('cheminée:insert de fonte', 48, 64, castScrolls, (x, y, height, slope) => {
    const c = lerpRgb(
      lerpRgb([22, 22, 24], [52, 52, 56], height),
      slope > 0 ? [130, 132, 140] : [4, 4, 4],
      0.6 * Math.abs(slope),
    )
    // Darkens an oval about (24, 22), the centre of the two arches in castScrolls. The weight is
    // 0.6 at the centre, 0.3 at x = 33, and zero from 18 pixels sideways or 16 up and down.
    return lerpRgb(c, [6, 5, 5], 0.6 * saturate(1 - Math.hypot((x - 24) / 18, (y - 22) / 16)))
  })
}

/**
 * Draws the relief in greys, which come back to the colouring step as height and slope. The
 * coordinates are fixed for a 48 by 64 canvas, so a change of size there means redrawing here.
 */
function castScrolls(pen: Pen): void {
  pen.fill(grey(90))
  pen.frame(grey(200), 2, 2, 2, pen.w - 4, pen.h - 3)
  for (const s of SIDES) {
    for (const y of [12, 30, 48]) {
      const x = 24 + 18 * s
      pen.ring(grey(170), 1.5, x, y, 4)
      // Ends 14 below its ring's centre, which is the top of the next ring 18 further down, so the
      // scrolls join into a chain.
      pen.bow(grey(170), 1.5, [x, y + 4], [x - 4 * s, y + 10], [x, y + 14])
    }
  }
  for (const r of [13, 16]) pen.stroke(grey(170), 1.5, ctx => ctx.arc(24, 22, r, Math.PI, TAU))
  pen.oval(grey(210), 24, 4.5, 2.5)
}

function tulipTilesTexture(): Texture {
  // Five tiles of 35.2 pixels fill the 176. The strip is 4.4 times as tall as wide, like the 0.2
  // by 0.88 panels it covers, so the tiles are not stretched.
  return drawnTexture('cheminée:carreaux', 40, 176, pen => {
    const R = rng(7411)
    // One generator serves the whole strip, so the cracks differ from tile to tile.
    for (let k = 0; k < 5; k++) pen.turned([0, 35.2 * k], 0, () => tulipTile(pen, R))
    pen.rect('rgba(10,8,6,0.5)', 0, 0, 40, 12)
  })
}

function tulipTile(pen: Pen, R: Generator): void {
  pen.rect('#d8ccb0', 0, 0, 40, 35)
  pen.frame('#6a3a22', 2, 2, 2, 36, 31)
  pen.bow('#3e5a32', 2, [20, 31], [17, 18], [20, 8])
  for (const s of SIDES) pen.oval('#4a6a3a', 20 + 7 * s, 22, 7, 2.5, -0.6 * s)
  pen.shape('#8a2a1a', ctx => {
    ctx.moveTo(20, 4)
    ctx.quadraticCurveTo(29, 8, 25, 15)
    ctx.lineTo(20, 11)
    ctx.lineTo(15, 15)
    ctx.quadraticCurveTo(11, 8, 20, 4)
  })
  pen.rect('#c89a3a', 19, 8, 2, 4)
  for (const x of [4, 35]) for (const y of [4, 30]) pen.rect('#3a4a6a', x, y, 2, 2)
  for (let k = 0; k < 4; k++)
    pen.line('rgba(60,40,20,0.35)', 1, ...crazing(R, [40 * R(), 35 * R()], 3, 10, 8))
  // Covers the sliver between this tile's 35 pixels and the next one's start at 35.2.
  pen.rect('#5a5248', 0, 34.6, 40, 1)
}

function hearthTilesTexture(): Texture {
  const texture = drawnTexture('cheminée:carreaux du foyer', 32, 32, pen => {
    for (let k = 0; k < 16; k++) {
      // Adding the row number shifts the pattern by one in alternate rows. Without it, four fields
      // to a row would put the same colour down a whole column.
      const [x, y, odd] = [8 * (k % 4), 8 * (k >> 2), (k + (k >> 2)) % 2]
      const diamond: Dot[] = [
        [x + 4, y + 1],
        [x + 7, y + 4],
        [x + 4, y + 7],
        [x + 1, y + 4],
      ]
      pen.rect(odd ? '#6a3a24' : '#c8b898', x, y, 8, 8)
      pen.polygon(odd ? '#c8b898' : '#2a3a4a', ...diamond)
      pen.rect('#4a4238', x, y + 7.6, 8, 0.6)
      pen.rect('#4a4238', x + 7.6, y, 0.6, 8)
    }
    pen.rect('rgba(30,24,20,0.35)', 0, 0, 32, 10)
  })
  // The hearth asks for more than one repeat across, and clamped edges would smear there instead
  // of tiling.
  texture.wrapS = texture.wrapT = RepeatWrapping
  return texture
}

function mantelClockDialTexture(): Texture {
  return drawnTexture('cheminée:cadran de pendule', 32, 32, pen => {
    pen.oval('#e8e0cc', 16, 16, 15.5)
    for (const r of [13, 9.5]) pen.ring('#1a1612', 1, 16, 16, r)
    // The marks are bars from radius 9.6 to 12.4, which fit between the rings at 9.5 and 13.
    for (let k = 0; k < 12; k++)
      pen.turned([16, 16], (TAU * k) / 12, () => pen.rect('#1a1612', -0.7, -12.4, 1.4, 2.8))
    pen.oval('rgba(120,100,60,0.3)', 21, 22, 5)
  })
}

function overmantelMirrorTexture(): Texture {
  return makeTexture(
    'miroir piqué',
    64,
    () => {
      const [tone, spots, foxing] = [fbm(7421, 4, 3), fbm(7422, 20, 2), fbm(7423, 6, 3)]
      return (u, v) => {
        let c = lerpRgb([34, 38, 38], [70, 74, 72], 0.6 * tone(u, v) + 0.3 * (1 - v))
        // A slanting pale streak centred on u = 0.32 + 0.15v; its weight peaks at 0.42 and fades
        // out 0.07 to either side.
        c = lerpRgb(c, [120, 124, 118], 6 * (0.07 - Math.abs(u - 0.32 - 0.15 * v)))
        const edge = Math.min(u, 1 - u, v, 1 - v)
        // The noise needed for a stain rises with the distance from the edge: above 0.45 right at
        // it, above 0.6 at 0.05, so stains thin out inwards.
        if (edge < 0.12 && foxing(u, v) > 0.45 + 3 * edge) c = lerpRgb(c, [26, 22, 18], 0.8)
        return spots(u, v) > 0.78 ? lerpRgb(c, [74, 58, 40], 0.6) : c
      }
    },
    { repeat: false },
  )
}
