// The pistol's magazine: blued steel, two rounds under the lips, thirteen witness holes down its back.

import type { BufferGeometry, Vector3 } from 'three'
import { saturate } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  CARTRIDGE_9MM,
  cartridgeParts,
  chamferedSlab,
  deformPositions,
  extrudeOutline,
  fillBox,
  ItemAtlas,
  itemPart,
  litTop,
  METAL_PALETTES,
  paintCartridgeHead,
  rowBands,
  small,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Painter } from '../types'
import { paintPistolRounds } from './paint'

const REGIONS = {
  flanc: [0, 0, 32, 112],
  flancG: [32, 0, 32, 112],
  dos: [64, 0, 16, 112],
  devant: [80, 0, 16, 112],
  dessus: [96, 0, 32, 16],
  talon: [96, 16, 32, 32],
  talonF: [96, 48, 32, 16],
  etui: [96, 64, 32, 16],
  balle: [96, 80, 32, 16],
  culot: [96, 96, 16, 16],
  acier: [112, 96, 16, 16],
} as const

const [DARK, MID, LIGHT, HI] = ['#0e0f12', '#26282e', '#3e424c', '#646d80']
const { laiton } = METAL_PALETTES
// biome-ignore format: a drawing
const BODY: Profile = [
  [0, 0], [0.0335, 0], [0.0335, 0.116], [0.031, 0.1195], [0.0175, 0.1222], [0.007, 0.1262],
  [0.0018, 0.1275], [0, 0.1268],
]

/**
 * The body is narrowed before anything uses it, because paintBody measures that same geometry to
 * place its lettering and holes.
 */
export function buildNineMmMagazine(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 223)
  const body = deformPositions(extrudeOutline(BODY, -0.0106, 0.0106, 0.0012), feedLips)
  // The flanks have a region each because their lettering differs, while both sides of the base
  // share one. The two rounds are staggered, 0.0064 apart in height and 0.007 across, which puts
  // their axes about 0.0095 apart.
  const parts = [
    itemPart(body, { R: 'flanc', L: 'flancG', back: 'dos', front: 'devant', top: 'dessus', bot: 'acier' }),
    itemPart(chamferedSlab(-0.0012, 0.0352, -0.0068, 0.0006, -0.0118, 0.0118, 0.0014), {
      R: 'talon',
      L: 'talon',
      side: 'talonF',
    }),
    itemPart(chamferedSlab(0.0272, 0.0352, -0.0068, -0.0012, -0.0112, 0.0112, 0.0008), 'talonF'),
    itemPart(chamferedSlab(0.012, 0.0215, 0.006, 0.1, 0.0098, 0.0112, 0.0005), 'acier'),
    itemPart(chamferedSlab(0.012, 0.0215, 0.006, 0.1, -0.0112, -0.0098, 0.0005), 'acier'),
    ...cartridgeParts(CARTRIDGE_9MM, [0.0026, 0.1222, 0.0034], [0.033, 0.1225, 0.0034]),
    ...cartridgeParts(CARTRIDGE_9MM, [0.0026, 0.1158, -0.0036], [0.033, 0.1161, -0.0036]),
  ]
  paintBody(atlas, body)
  atlas.paint('dessus', rowBands([HI, MID], [3]), 3)
  atlas.paint('acier', rowBands([HI, MID, DARK], [2, 14]), 3)
  // Rows 0, 4, 8 and so on are darker, which draws grooves across the base without any geometry.
  atlas.paint('talon', (_u, _v, _col, row) => (row % 4 === 0 ? '#0a0a0c' : '#1c1c20'), 3)
  atlas.paint('talonF', rowBands(['#3a3a40', '#16161a'], [3]), 3)
  paintPistolRounds(atlas)
  paintCartridgeHead(atlas, 'culot', laiton, { amorce: 0.36 })
  return assembleItem('9mm Magazine', [[parts, atlas]], { vue: [-28, 0, -16] })
}

/**
 * Narrows the body towards its mouth by changing the point in place. Up to y 0.108 nothing moves;
 * at 0.117 the width is 81% and from 0.126 it stays at 62%, so a half-width of 0.0106 ends near
 * 0.0066.
 */
function feedLips(p: Vector3): void {
  p.z *= 1 - 0.38 * saturate((p.y - 0.108) / 0.018)
}

/**
 * The mapper converts between model lengths and texture coordinates, so marks are placed by their
 * height on the magazine and keep that height if the outline changes.
 */
function paintBody(atlas: ItemAtlas, body: BufferGeometry): void {
  const map = bboxMapper(body)
  const noise = valueNoise(223, 6)
  const steel = (u: number, v: number, shine = 0) =>
    tones(MID, LIGHT, 0.3 + 0.4 * noise(2 * u, 8 * v) + shine, 3)
  // The shift moves the place where the noise is read, so that the left flank doesn't repeat the
  // right one's pattern. The first two columns get extra shine, as a worn edge.
  const flank = (shift: number) => litTop(2, HI, (u, v, col) => steel(u + shift, v, col < 2 ? 0.4 : 0))
  // Finds the nearest of thirteen holes, 0.0072 apart from y 0.024 up to 0.1104, then tests
  // whether the texel is inside it. At y 0.0385, k is 2 and the distance 0.0001, so brass shows.
  // Without the limits on k the holes would run on past both ends of the row.
  const back: Painter = (u, v, col) => {
    const y = map.y(v) - 0.024
    const k = Math.round(y / 0.0072)
    const witness = k >= 0 && k <= 12 && Math.abs(y - 0.0072 * k) < 0.0016 && Math.abs(u - 0.5) < 0.22
    if (witness) return k % 2 ? laiton.mid : laiton.light
    return col < 1 || col > 14 ? HI : steel(u, v)
  }
  // Beside the rib, which covers the middle of each flank.
  const stamp = small(HI, { rot: -Math.PI / 2 })
  atlas.paint('flanc', flank(0), 4)
  // The rib covers roughly u 0.36 to 0.64, so lettering centred at 0.2 here and at 0.8 on the
  // other flank stays clear of it. It has to follow the fill of its region, which would cover it.
  atlas.lettres('flanc', 'CAL.9', 0.2, map.v(0.07), stamp)
  atlas.lettres('flanc', 'PARA', 0.2, map.v(0.04), stamp)
  atlas.draw('flanc', (g, X, Y) =>
    fillBox(g, DARK, Math.round(X(map.u(0.027))), Math.round(Y(map.v(0.064))), 3, 4),
  )
  atlas.paint('flancG', flank(2), 4)
  atlas.lettres('flancG', '92 FS', 0.8, map.v(0.06), stamp)
  atlas.paint('dos', back, 3)
  atlas.paint('devant', (u, v, col) => (col < 2 || col > 13 ? HI : steel(u, v)), 3)
}
