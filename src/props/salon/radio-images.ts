// The radio's surfaces: walnut, speaker cloth, its printed dial and the small pictures of its fittings.

import { MeshBasicMaterial, type Texture } from 'three'
import { lerp, TAU } from '../../shared/maths'
import { fbm, makeTexture } from '../../world/textures/tex'
import { finalMaterial } from '../final'
import { lerpRgb } from '../manoir-tex'
import { drawnTexture, type Pen } from '../meubles/plume'
import { QUARTER } from '../meubles/solides'
import { textured } from './matieres'

const INK = '#2a1a0e'
/**
 * `y` is the height of the scale line on the 72-pixel dial, `from` and `to` its end values.
 * Stations are split at spaces, so a name of two words needs a hyphen, as in Radio-Paris.
 */
const BANDS = [
  { name: 'GO', y: 18, from: 1000, to: 2000, stations: 'Radio-Paris Luxembourg Droitwich Kalundborg' },
  { name: 'PO', y: 40, from: 200, to: 550, stations: 'Lille Bruxelles Londres Toulouse Rome Lyon Alger' },
  { name: 'OC', y: 62, from: 16, to: 50, stations: 'Daventry Moscou Schenectady Rabat' },
]

/**
 * Every entry is a maker, and its picture is drawn when the material is first built, not at load.
 */
export const RADIO_MATERIALS = {
  walnut: textured('noyer-verni', burlWalnutTexture, 0.22),
  cloth: textured('toile-hp', speakerClothTexture, 1),
  dial: glowing('cadran-radio', () => drawnTexture('radio:cadran', 192, 72, dial)),
  eye: glowing('œil-magique', () => drawnTexture('radio:œil magique', 32, 32, tuningEye)),
  bands: textured('radio-gammes', () => drawnTexture('radio:gammes', 48, 10, bandLabel), 0.4),
  back: textured('radio-dos', () => drawnTexture('radio:dos', 32, 16, vents), 1),
  grille: textured('grille-micro', grilleTexture, 0.4, { metalness: 0.5 }),
}

/**
 * Unlit, so dial and eye show their full colours in a dark room. The key has the same prefix as in
 * `textured`, so a name must be unique across both.
 */
function glowing(name: string, map: () => Texture) {
  return () => finalMaterial(`final:meuble:${name}`, () => new MeshBasicMaterial({ map: map() }))
}

function burlWalnutTexture(): Texture {
  return makeTexture('noyer ronceux', 64, () => {
    const [burl, tone] = [fbm(7821, 3, 4), fbm(7822, 12, 3)]
    // With tone between 0 and 1 the blend stays between 0.1 and 0.9, so neither end colour is
    // reached. The sine's 2 * u makes whole cycles, which match at the side borders.
    return (u, v) =>
      lerpRgb(
        [42, 26, 14],
        [116, 76, 40],
        0.225 * Math.sin(TAU * (6 * burl(u, v) + 2 * u)) + 0.35 * tone(u, v) + 0.325,
      )
  })
}

function speakerClothTexture(): Texture {
  return makeTexture('radio:toile', 32, () => {
    const wear = fbm(7811, 4, 2)
    return (u, v, x, y) => {
      // Diagonal threads repeat every 4 texels, and a zigzag every 16 across and 8 down. All
      // divide 32, so the weave tiles. Texel (2, 0) is dark in both: 0.82 * 0.9 = 0.738.
      const weave = ((x + y) % 4 < 2 ? 1 : 0.82) * ((Math.abs((x % 16) - 8) + y) % 8 < 4 ? 1 : 0.9)
      return lerpRgb([70, 52, 30], [150, 118, 70], weave * (0.7 + 0.4 * wear(u, v)))
    }
  })
}

function grilleTexture(): Texture {
  return makeTexture(
    'grille du micro',
    16,
    () => (_u, _v, x, y) => ((x + y) % 2 ? [40, 40, 40] : [140, 140, 136]),
  )
}

function dial(pen: Pen): void {
  pen.glow(96, 36, 10, 0.6 * 192, ['#f2e2a8', '#c8a860'])
  for (const { name, y, from, to, stations } of BANDS) {
    pen.line(INK, 0.8, [16, y], [184, y])
    // Twenty steps of 8.4 fill the line from 16 to 184; every fifth tick is longer and takes a
    // number from the next loop, 42 apart.
    for (let k = 0; k <= 20; k++) pen.line(INK, 0.8, [16 + 8.4 * k, y], [16 + 8.4 * k, y - (k % 5 ? 2 : 4)])
    pen.text(INK, 'bold 8px sans-serif', name, 8, y + 3)
    // Values are spaced evenly and rounded: PO reads 200, 288, 375, 463, 550.
    for (let k = 0; k <= 4; k++)
      pen.text(INK, '5px sans-serif', String(Math.round(lerp(from, to, k / 4))), 16 + 42 * k, y + 6)
    const names = stations.split(' ')
    // Names are spread evenly over 152 pixels, whatever their wavelength: four names centre on 45,
    // 83, 121 and 159.
    for (const [i, station] of names.entries())
      pen.text(INK, 'italic 5px serif', station, 26 + (152 * (i + 0.5)) / names.length, y - 6)
  }
  pen.text(INK, 'bold 6px sans-serif', 'ÉTOILE · T.S.F.', 96, 8)
  // The stain and the darkened ends come last, so that they tint the printing too.
  pen.oval('rgba(80,50,20,0.25)', 150, 50, 18, 9, 0.3)
  for (const x of [0, 186]) pen.rect('rgba(60,40,10,0.18)', x, 0, 6, 72)
}

function tuningEye(pen: Pen): void {
  pen.fill('#0a1a0c')
  pen.shape('#46e070', ctx => {
    ctx.moveTo(16, 16)
    // The arc leaves out 1 radian centred on straight up. Starting the path at the centre makes
    // that a wedge, and the dark oval then covers the point where its sides meet.
    ctx.arc(16, 16, 15, 0.5 - QUARTER, TAU - 0.5 - QUARTER)
  })
  pen.oval('#0c2a12', 16, 16, 5)
}

function bandLabel(pen: Pen): void {
  pen.fill('#2a160a')
  pen.text('#d8c8a0', 'bold 7px sans-serif', 'GO  PO  OC', 24, 8)
}

function vents(pen: Pen): void {
  pen.fill('#5a4a32')
  // Seven columns by four rows of slots, the last ending at x = 28 and y = 12, inside the 32 by 16
  // canvas.
  for (let x = 2; x <= 26; x += 4) for (let y = 2; y <= 11; y += 3) pen.rect('#0a0806', x, y, 2, 1)
}
