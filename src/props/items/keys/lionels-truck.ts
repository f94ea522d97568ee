// The key of Lionel's truck, on a split ring with a small brass key and the dealer's leather fob.

import type { BufferGeometry } from 'three'
import { DEGREES } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  chamferedSlab,
  discBands,
  ellipsePoints,
  extrudeOutline,
  grainPainter,
  groovedBlade,
  hangOnRing,
  ItemAtlas,
  itemPart,
  type KeyRing,
  keyBladeOutline,
  METAL_PALETTES,
  noiseRamp,
  paintMetalBand,
  roundedRectPoints,
  rowBands,
  small,
  splitRing,
  strokeLine,
  tones,
  torusPart,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter } from '../types'

/**
 * Some regions serve several parts: teteChant covers the head's edge, the whole neck and the
 * badge's edge, and laitonDos the back of both the brass head and its blade. Repainting one
 * changes all of its users.
 */
const REGIONS = {
  tete: [0, 0, 48, 48],
  teteDos: [48, 0, 48, 48],
  teteChant: [96, 0, 32, 16],
  logo: [96, 16, 32, 32],
  lame: [0, 48, 64, 16],
  lameDos: [64, 48, 64, 16],
  acier: [0, 64, 32, 16],
  anneau: [32, 64, 32, 16],
  laiton: [64, 64, 32, 16],
  oeillet: [96, 64, 16, 16],
  cuir: [0, 80, 64, 32],
  cuirDos: [64, 80, 64, 32],
  cuirChant: [0, 112, 32, 16],
  laitonLame: [32, 112, 64, 16],
  laitonDos: [96, 112, 32, 16],
} as const

const { laiton, boue } = METAL_PALETTES
const PLASTIC = { dark: '#0c0c0e', mid: '#1b1b1e', light: '#36363c', hi: '#55555e' }
const STEEL = { dark: '#464a52', mid: '#8a8f98', light: '#bfc3c9', hi: '#e6e8ea' }
const LEATHER = { dark: '#2a160a', mid: '#5e361a', light: '#87532a', hi: '#b07c44' }

/**
 * The ring's rightmost point, -0.0433 + 0.0118 = -0.0315, is the centre of HEAD_HOLE. The fob and
 * the brass key are hung from this same object, but the head has fixed coordinates, so a change of
 * centre or radius must keep that sum or move the hole.
 */
const RING: KeyRing = { centre: [-0.0433, 0], radius: 0.0118, tilt: 0.12 }
const HEAD = roundedRectPoints(-0.037, -0.0128, -0.0085, 0.0128, 0.0075, 3)
const HEAD_HOLE = ellipsePoints(-0.0315, 0, 0.0024, 10)
// biome-ignore format: a drawing
const FOB: Profile = [
  [-0.0045, -0.002], [-0.003, -0.0046], [0.008, -0.0049], [0.016, -0.0112], [0.05, -0.0115],
  [0.054, -0.009], [0.0562, -0.0045], [0.0566, 0], [0.0562, 0.0045], [0.054, 0.009], [0.05, 0.0115],
  [0.016, 0.0112], [0.008, 0.0049], [-0.003, 0.0046], [-0.0045, 0.002],
]

export function buildLionelsTruckKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 21)
  const noise = valueNoise(21, 6)
  const head = extrudeOutline(HEAD, -0.0029, 0.0029, 0.0011, [HEAD_HOLE])
  const fob = extrudeOutline(FOB, -0.0016, 0.0016, 0.0008, [ellipsePoints(0, 0, 0.0019, 8)])
  // One grommet sits on each face of the leather, at the fob's own half thickness of 0.0016. The
  // inner radius, 0.0026 - 0.00055 = 0.00205, is just wider than the hole's 0.0019, so the rim
  // does not narrow the opening.
  const grommets = [0.0016, -0.0016].map(z =>
    itemPart(torusPart(0.0026, 0.00055, 10, 4).translate(0, 0, z), 'oeillet'),
  )
  const parts = [
    ...ignitionKey(head),
    ...splitRing(...RING.centre, RING.radius, 0.00075, 'anneau', RING.tilt),
    ...hangOnRing(
      [itemPart(fob, { R: 'cuir', L: 'cuirDos', side: 'cuirChant' }), ...grommets],
      RING,
      205 * DEGREES,
    ),
    ...hangOnRing(brassKey(), RING, 118 * DEGREES, -0.0008),
  ]
  // The painters come before assembleItem because paintHead and paintFob read the bounding boxes
  // of geometries that assembly may still move. The fob must be measured in its own frame, where
  // its hole is at the origin.
  paintHead(atlas, noise, head)
  paintSteel(atlas, noise)
  paintFob(atlas, noise, fob)
  paintBrass(atlas, noise)
  return assembleItem("Lionel's Truck Key", [[parts, atlas]], { vue: [-42, 0, -6] })
}

/**
 * The pieces run along x and overlap so that no seam opens: the neck starts at -0.0096 inside the
 * head, which ends at -0.0085, the steel collar starts at -0.004 inside the neck, and the blade at
 * 0.0006 inside the collar. The badge spans z 0.0022 to 0.0034, so it is sunk into the head's
 * front face at 0.0029 and stands 0.0005 proud of it.
 */
function ignitionKey(head: BufferGeometry): ItemPart[] {
  const neck = roundedRectPoints(-0.0096, -0.0066, -0.0035, 0.0066, 0.002, 1)
  const badge = ellipsePoints(-0.0215, 0, 0.0074, 14, 0, 0.0056)
  const blade = keyBladeOutline(0.0006, 0.0295, 0.0085, [0.7, 0.3, 0.9, 0.5, 0.2, 0.8], {
    prof: 0.0017,
    double: true,
  })
  return [
    itemPart(head, { R: 'tete', L: 'teteDos', side: 'teteChant' }),
    itemPart(extrudeOutline(neck, -0.0023, 0.0023, 0.0008), 'teteChant'),
    itemPart(extrudeOutline(badge, 0.0022, 0.0034, 0.0003), { R: 'logo', side: 'teteChant' }),
    itemPart(chamferedSlab(-0.004, 0.0012, -0.0058, 0.0058, -0.0011, 0.0011, 0.0003), 'acier'),
    itemPart(extrudeOutline(blade, -0.00105, 0.00105, 0.00025), { R: 'lame', L: 'lameDos', side: 'acier' }),
  ]
}

/**
 * Modelled about the origin for hangOnRing, with the origin inside the head's hole. The head names
 * no R region, so regionFor falls back to side and its front takes laiton as well. The collar from
 * 0.0098 to 0.0138 overlaps both the head, which ends at 0.011, and the start of the blade at
 * 0.0135.
 */
function brassKey(): ItemPart[] {
  const head = extrudeOutline(ellipsePoints(0.0042, 0, 0.0068, 14), -0.0009, 0.0009, 0.00025, [
    ellipsePoints(0.0012, 0, 0.0024, 8),
  ])
  const blade = keyBladeOutline(0.0135, 0.0225, 0.0062, [0.5, 0.9, 0.3, 0.7], { prof: 0.0014 })
  return [
    itemPart(head, { L: 'laitonDos', side: 'laiton' }),
    itemPart(chamferedSlab(0.0098, 0.0138, -0.0034, 0.0034, -0.0009, 0.0009, 0.0002), 'laiton'),
    itemPart(extrudeOutline(blade, -0.0008, 0.0008, 0.0002), {
      R: 'laitonLame',
      L: 'laitonDos',
      side: 'laiton',
    }),
  ]
}

function paintHead(atlas: ItemAtlas, noise: Noise, head: BufferGeometry): void {
  const map = bboxMapper(head)
  const plastic = noiseRamp(PLASTIC.dark, PLASTIC.mid, noise, 3, 3)
  atlas.paint('tete', plastic, 3)
  atlas.outline('tete', map, HEAD, PLASTIC.light, 2)
  atlas.outline('tete', map, HEAD_HOLE, PLASTIC.hi)
  atlas.rayures('tete', 6, PLASTIC.hi, { alpha: 0.4, long: 0.2 })
  atlas.paint('teteDos', plastic, 3)
  // The back faces take u as 1 - x, while map follows the front. Reflecting x within the head's
  // extent makes up for that: -0.0455 is the sum of its two ends, so -0.037 becomes -0.0085 and
  // the reverse.
  atlas.outline(
    'teteDos',
    map,
    HEAD.map(([x, y]) => [-0.0455 - x, y]),
    PLASTIC.light,
    2,
  )
  atlas.paint('teteChant', rowBands([PLASTIC.light, PLASTIC.mid], [3]), 3)
  atlas.paint('logo', discBands(0.5, 0.5, [PLASTIC.mid, PLASTIC.dark, PLASTIC.hi], [0.37, 0.43]), 3)
  atlas.lettres('logo', 'IGN', 0.5, 0.5, small(PLASTIC.hi))
}

function paintSteel(atlas: ItemAtlas, noise: Noise): void {
  // Rows 6 and 11 come right after the grooves at rows 5 and 10, and the u limits match the
  // grooves' own, so each groove gets a bright lip along its full length. Moving a groove means
  // moving its row here too.
  const front: Painter = (u, v, _col, row) => {
    const lip = (row === 6 || row === 11) && u > 0.05 && u < 0.86
    return lip ? STEEL.hi : tones(STEEL.mid, STEEL.light, 0.35 + 0.4 * noise(3 * u, v), 3)
  }
  const back: Painter = (u, v) => tones(STEEL.mid, STEEL.light, 0.3 + 0.4 * noise(3 * u, v + 2), 3)
  atlas.paint('lame', groovedBlade(STEEL, [5, 10], 0.05, 0.86, front), 5)
  // The span is the front's seen from behind: 1 - 0.86 = 0.14 and 1 - 0.05 = 0.95. Rows 7 and 8
  // touch, so they read as one wide groove.
  atlas.paint('lameDos', groovedBlade(STEEL, [7, 8], 0.14, 0.95, back), 5)
  paintMetalBand(atlas, 'acier', STEEL, noise)
  paintMetalBand(atlas, 'anneau', STEEL, noise, 4)
}

function paintFob(atlas: ItemAtlas, noise: Noise, fob: BufferGeometry): void {
  const map = bboxMapper(fob)
  // Peaks at 0.75 around u = 0.6 on the middle line and falls by 1.8 per unit of distance. It
  // reaches zero about 0.42 away and is negative beyond, as at the u = 0 end, where it is -0.33.
  const thumbed: Noise = (u, v) => 0.75 - 1.8 * Math.hypot(u - 0.6, v - 0.5)
  // The filter drops the narrow neck near the grommet and keeps the points of the wide body in
  // order. Those are then pulled inwards, x from 0.0566 to about 0.0541 and y to 78 %, so the
  // stitches run inside the edge.
  const seam = FOB.filter(([x]) => x > 0.012).map(([x, y]) => [map.u(0.93 * x + 0.0015), map.v(0.78 * y)])
  // The fob hangs to the left, so its stamp is upside down.
  const stamp = small(LEATHER.dark, { rot: Math.PI })
  atlas.paint('cuir', grainPainter(LEATHER.mid, valueNoise(23, 9), 1, 0.08, thumbed, atlas.r), 5)
  // Canvas coordinates fall between pixels, so a line one pixel wide is sharp only when centred on
  // a half. Rounding and adding 0.5 does that for each corner of the seam.
  atlas.draw('cuir', (g, X, Y) => {
    g.setLineDash([2, 2])
    strokeLine(
      g,
      LEATHER.hi,
      1,
      seam.map(([u, v]) => [Math.round(X(u)) + 0.5, Math.round(Y(v)) + 0.5]),
      true,
    )
  })
  atlas.lettres('cuir', 'SPRUCE', map.u(0.0201), map.v(-0.0034), stamp)
  atlas.lettres('cuir', 'MOTORS', map.u(0.0201), map.v(0.0034), stamp)
  atlas.paint('cuirDos', noiseRamp(LEATHER.light, LEATHER.hi, noise, 8, 3), 6)
  atlas.paint('cuirChant', rowBands([LEATHER.hi, LEATHER.dark], [4]), 4)
  // Laid after the stitching, so that it covers the thread where they meet.
  atlas.tache('cuir', 0.85, 0.6, 0.1, boue, { alpha: 0.5, n: 4 })
}

function paintBrass(atlas: ItemAtlas, noise: Noise): void {
  paintMetalBand(atlas, 'oeillet', laiton, noise, 3)
  atlas.paint('laiton', noiseRamp(laiton.mid, laiton.light, noise, 5, 4), 6)
  // Infinity leaves the groove without an end: u never reaches it, so the groove runs from 0.1 to
  // the edge of the region, unlike those on the steel blade, which stop short.
  atlas.paint(
    'laitonLame',
    groovedBlade(laiton, [8], 0.1, Infinity, (u, v) => tones(laiton.mid, laiton.light, noise(4 * u, v), 3)),
    5,
  )
  atlas.paint('laitonDos', noiseRamp(laiton.dark, laiton.mid, noise, 5, 3), 5)
}
