// The ammunition truck's three keys, on a split ring with a stamped olive plate that has blood on it.

import type { BufferGeometry } from 'three'
import { DEGREES } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  chamferedSlab,
  ellipsePoints,
  extrudeOutline,
  groovedBlade,
  hangOnRing,
  ItemAtlas,
  itemPart,
  type KeyRing,
  keyBladeOutline,
  litTop,
  METAL_PALETTES,
  noiseRamp,
  paintMetalBand,
  roundedRectPoints,
  rowBands,
  small,
  splitRing,
  strokeBox,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Palette } from '../types'

/**
 * Left, top, width and height in pixels on the 128-pixel atlas, without overlap; the lowest 16
 * rows are free. 'dos' and 'lameDos' are shared by all three keys, so nothing that belongs to one
 * key may be painted there.
 */
const REGIONS = {
  plaque: [0, 0, 64, 32],
  plaqueDos: [64, 0, 64, 32],
  plaqueChant: [0, 32, 32, 16],
  anneau: [32, 32, 32, 16],
  acier: [64, 32, 32, 16],
  laiton: [96, 32, 32, 16],
  tete1: [0, 48, 32, 32],
  tete2: [32, 48, 32, 32],
  tete3: [64, 48, 32, 32],
  dos: [96, 48, 32, 32],
  lame1: [0, 80, 64, 16],
  lame2: [64, 80, 64, 16],
  lame3: [0, 96, 64, 16],
  lameDos: [64, 96, 64, 16],
} as const

const { laiton, sang } = METAL_PALETTES
const STEEL = { dark: '#3c3e42', mid: '#7a7e86', light: '#acb0b6', hi: '#d8dade' }
const OLIVE = { dark: '#2a2e1c', mid: '#4a5132', light: '#636b44', hi: '#7e8658' }
/**
 * Both the ring and what hangs on it are placed from this, so they move together.
 */
const RING: KeyRing = { centre: [0, 0], radius: 0.0145, tilt: 0.1 }

/**
 * Each hanging part is drawn along positive x with its hole at or near the origin, and only then
 * put on the ring at its own angle. The angles keep neighbours at least 44 degrees apart. The
 * order of painting matters: the plate's ground, then its letters, then the blood, each over the
 * one before.
 */
export function buildAmmoTruckKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 33)
  const noise = valueNoise(33, 7)
  // The hole is centred on the origin with radius 0.0022 and the plate begins at -0.004, which
  // leaves 1.8 mm of metal around the ring.
  const plate = extrudeOutline(
    roundedRectPoints(-0.004, -0.0135, 0.056, 0.0135, 0.0035),
    -0.0006,
    0.0006,
    0.00025,
    hole(0, 0.0022),
  )
  const parts = [
    ...splitRing(...RING.centre, RING.radius, 0.00095, 'anneau', RING.tilt, 26),
    ...hangOnRing(
      [itemPart(plate, { R: 'plaque', L: 'plaqueDos', side: 'plaqueChant' })],
      RING,
      196 * DEGREES,
      -0.0012,
    ),
    ...hangOnRing(roundKey(), RING, 18 * DEGREES, 0.0012),
    ...hangOnRing(squareKey(), RING, 62 * DEGREES, -0.001),
    ...hangOnRing(brassKey(), RING, 138 * DEGREES, 0.0006),
  ]
  paintPlate(atlas, noise)
  stampPlate(atlas, plate)
  paintPlateBack(atlas, noise)
  paintKeys(atlas, noise)
  return assembleItem('Ammo Truck Key', [[parts, atlas]], { vue: [-40, 0, 12] })
}

/**
 * A list, because an outline can have several holes; here it is a single one on the part's long
 * axis.
 */
function hole(x: number, radius: number): Profile[] {
  return [ellipsePoints(x, 0, radius, 8)]
}

/**
 * The collar bridges head and blade: it runs from 0.0175 to 0.0215, while the head ends at 0.0183
 * and the blade starts at 0.021. Both overlaps are needed, or light would show between them.
 */
function roundKey(): ItemPart[] {
  const head = extrudeOutline(
    ellipsePoints(0.0085, 0, 0.0098, 16),
    -0.0011,
    0.0011,
    0.0003,
    hole(0.0018, 0.0024),
  )
  const blade = keyBladeOutline(0.021, 0.031, 0.0074, [0.6, 0.2, 0.8, 0.4, 0.9])
  return [
    itemPart(head, { R: 'tete1', L: 'dos', side: 'acier' }),
    itemPart(chamferedSlab(0.0175, 0.0215, -0.0052, 0.0052, -0.0011, 0.0011, 0.0003), 'acier'),
    itemPart(extrudeOutline(blade, -0.001, 0.001, 0.00025), { R: 'lame1', L: 'lameDos', side: 'acier' }),
  ]
}

function squareKey(): ItemPart[] {
  // The head ends at 0.0175, just past the blade's start at 0.0172, so this key needs no collar.
  const outline = roundedRectPoints(-0.0022, -0.0095, 0.0175, 0.0095, 0.0028)
  const blade = keyBladeOutline(0.0172, 0.027, 0.0078, [0.4, 0.8, 0.3, 0.9, 0.5], {
    prof: 0.0015,
    double: true,
  })
  return [
    itemPart(extrudeOutline(outline, -0.0011, 0.0011, 0.0003, hole(0.0015, 0.0023)), {
      R: 'tete2',
      L: 'dos',
      side: 'acier',
    }),
    itemPart(extrudeOutline(blade, -0.001, 0.001, 0.00025), { R: 'lame2', L: 'lameDos', side: 'acier' }),
  ]
}

function brassKey(): ItemPart[] {
  const head = extrudeOutline(
    ellipsePoints(0.0045, 0, 0.0068, 12),
    -0.0009,
    0.0009,
    0.00025,
    hole(0.0012, 0.0021),
  )
  const blade = keyBladeOutline(0.0115, 0.019, 0.0058, [0.7, 0.3, 0.8])
  return [
    itemPart(head, { R: 'tete3', L: 'dos', side: 'laiton' }),
    itemPart(extrudeOutline(blade, -0.0008, 0.0008, 0.0002), { R: 'lame3', L: 'lameDos', side: 'laiton' }),
  ]
}

function paintPlate(atlas: ItemAtlas, noise: Noise): void {
  const chipped: Painter = (u, v, col, row) => {
    // The first column and row are bright, like an edge that catches the light.
    if (col < 1 || row < 1) return OLIVE.hi
    // One noise gives both the chips and their borders: above 0.8 the steel is bare, and from 0.76
    // to 0.8 the paint is bright. As the noise changes gradually, the bright band runs around each
    // chip. A value of 0.78 is border, 0.85 is steel.
    const chip = noise(6 * u + 3, 6 * v)
    if (chip > 0.8) return tones(STEEL.dark, STEEL.mid, noise(20 * u, 20 * v), 2)
    return chip > 0.76 ? OLIVE.hi : tones(OLIVE.mid, OLIVE.light, 0.3 + 0.5 * noise(3 * u, 3 * v), 3)
  }
  atlas.paint('plaque', chipped, 4)
}

/** Upside down, as the plate hangs; each line has a lit lip. */
function stampPlate(atlas: ItemAtlas, plate: BufferGeometry): void {
  // Lets the lines be placed in metres on the plate instead of fractions of the region.
  const map = bboxMapper(plate)
  const stamp = (text: string, y: number, police: 3 | 5) => {
    // The bright copy goes first, shifted by 0.035 of the region's 32 pixels, about one pixel; the
    // dark one then covers all of it but the lip.
    atlas.lettres('plaque', text, map.u(0.023), map.v(y) - 0.035, { police, rot: Math.PI, couleur: OLIVE.hi })
    atlas.lettres('plaque', text, map.u(0.023), map.v(y), { police, rot: Math.PI, couleur: OLIVE.dark })
  }
  // As the text is turned by half a turn, the line with the lowest y is read first.
  stamp('AMMO', -0.0062, 5)
  stamp('TRUCK', 0.0016, 5)
  stamp('U.S. M35 17', 0.0092, 3)
  for (const y of [-0.0098, 0.0098]) atlas.screw('plaque', map, 0.002, y, 1.2, STEEL.light, OLIVE.dark, false)
}

/** Its back and edge, then the blood over its front. */
function paintPlateBack(atlas: ItemAtlas, noise: Noise): void {
  const olive = noiseRamp(OLIVE.dark, OLIVE.mid, noise, 3, 3)
  atlas.paint('plaqueDos', (u, v) => (noise(6 * u, 6 * v) > 0.8 ? STEEL.dark : olive(u, v)), 4)
  atlas.paint('plaqueChant', rowBands([STEEL.light, OLIVE.mid], [4]), 4)
  // This must run after paintPlate and stampPlate: the paint would wipe the stains out, and the
  // letters would lie on top of them.
  atlas.tache('plaque', 0.78, 0.3, 0.05, '#4a0806', { alpha: 0.9, n: 4 })
  atlas.tache('plaque', 0.86, 0.48, 0.025, sang, { alpha: 0.85, n: 3 })
}

function paintKeys(atlas: ItemAtlas, noise: Noise): void {
  // Makes the painter for one metal, so that the steel blades and the brass one have the same
  // grooves.
  const blade = (metal: Palette) =>
    groovedBlade(metal, [6, 10], 0.06, 0.85, (u, v) => tones(metal.mid, metal.light, noise(3 * u, v), 3))
  paintMetalBand(atlas, 'anneau', STEEL, noise, 4)
  paintMetalBand(atlas, 'acier', STEEL, noise)
  paintMetalBand(atlas, 'laiton', laiton, noise)
  for (const head of ['tete1', 'tete2']) {
    atlas.paint(head, noiseRamp(STEEL.mid, STEEL.light, noise, 4, 3), 5)
    atlas.draw(head, (g, X, Y) =>
      strokeBox(g, STEEL.hi, 1, X(0.08), Y(0.08), X(0.92) - X(0.08), Y(0.92) - Y(0.08)),
    )
  }
  // The letters stand right of the middle because the hole is at the left: on the round head it
  // reaches to (0.0042 + 0.0013) / 0.0196, about 0.28 of the width.
  atlas.lettres('tete1', 'US', 0.62, 0.38, small(STEEL.dark))
  atlas.lettres('tete1', '17', 0.62, 0.66, small(STEEL.dark))
  atlas.lettres('tete2', 'MIL', 0.6, 0.5, small(STEEL.dark))
  atlas.paint('tete3', noiseRamp(laiton.mid, laiton.light, noise, 4, 3), 5)
  atlas.lettres('tete3', 'A', 0.6, 0.5, small(laiton.dark))
  atlas.paint('dos', noiseRamp(STEEL.dark, STEEL.mid, noise, 4, 3), 5)
  atlas.paint('lame1', blade(STEEL), 5)
  atlas.paint('lame2', blade(STEEL), 5)
  atlas.paint('lame3', blade(laiton), 5)
  atlas.paint(
    'lameDos',
    litTop(2, STEEL.hi, (u, _v, _col, row) => (row === 8 && u > 0.1 ? STEEL.dark : STEEL.mid)),
    5,
  )
}
