// A small wooden casket with brass fittings: any object that has no model of its own.

import {
  assembleItem,
  chamferedSlab,
  ItemAtlas,
  itemPart,
  jitterVertices,
  latheAlong,
  litTop,
  METAL_PALETTES,
  mixRgb,
  noiseRamp,
  straight,
  toBorder,
  tones,
  torusPart,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, ItemPart, Noise, Painter } from '../types'

/**
 * Models a lidded box from slabs, a ring and two hinge barrels, and paints them all from one
 * 256-pixel atlas. The geometry functions return parts that name atlas regions, and the two paint
 * functions fill those same regions, so a region's name must agree in the table, the parts and the
 * painting. One noise field serves both wood and brass.
 */
const REGIONS = {
  devant: [0, 0, 128, 48],
  dos: [128, 0, 128, 48],
  cote: [0, 48, 64, 48],
  dessus: [64, 48, 128, 80],
  couvDevant: [0, 128, 128, 24],
  couvCote: [192, 48, 64, 24],
  dessous: [192, 72, 64, 48],
  laiton: [128, 128, 64, 16],
  serrure: [128, 144, 32, 32],
  panneau: [0, 152, 128, 80],
  couvDos: [160, 144, 96, 24],
} as const

const WOOD = { dark: '#2a160a', mid: '#4a2a14', light: '#6e4222', hi: '#8e5a30' }
const { laiton } = METAL_PALETTES
const CAP = 0.0122

export function buildGenericObject(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 261)
  const noise = valueNoise(261, 6)
  const parts = [...woodwork(), ...cornerCaps(), ...lockAndHinges()]
  paintWood(atlas, noise)
  paintBrass(atlas, noise)
  return assembleItem('Objet', [[parts, atlas]], { vue: [-44, 20, 0] })
}

/**
 * The box ends at z 0.055 and the lid starts at 0.0554, which leaves a thin seam, and the lid
 * overhangs by 0.0008 on each side. The raised panel starts at 0.076, inside the lid's top at
 * 0.077, so no gap shows beneath it.
 */
function woodwork(): ItemPart[] {
  const box = { bot: 'devant', top: 'dos', L: 'dessous', R: 'dessus', side: 'cote', murs: true }
  const lid = { bot: 'couvDevant', top: 'couvDos', R: 'dessus', side: 'couvCote', murs: true }
  return [
    itemPart(chamferedSlab(-0.08, 0.08, -0.05, 0.05, 0, 0.055, 0.0018), box),
    itemPart(chamferedSlab(-0.0808, 0.0808, -0.0508, 0.0508, 0.0554, 0.077, 0.0035), lid),
    itemPart(chamferedSlab(-0.064, 0.064, -0.036, 0.036, 0.076, 0.081, 0.003), {
      R: 'panneau',
      side: 'couvCote',
    }),
  ]
}

function cornerCaps(): ItemPart[] {
  const cap = (x: number, y: number, z0: number, z1: number) =>
    itemPart(chamferedSlab(x, x + CAP, y, y + CAP, z0, z1, 0.0012), 'laiton')
  // Each second value is the far edge less `CAP`: 0.069 + 0.0122 = 0.0812, mirroring -0.0812, and
  // likewise 0.039 for 0.0512. Change `CAP` and these must change too. The caps stand 0.0004 proud
  // of the lid's sides, which keeps the faces from coinciding. Two x, two y and two heights make
  // eight caps.
  return [-0.0812, 0.069].flatMap(x =>
    [-0.0512, 0.039].flatMap(y => [cap(x, y, -0.0004, 0.011), cap(x, y, 0.066, 0.0776)]),
  )
}

function lockAndHinges(): ItemPart[] {
  const hinges = [-0.045, 0.045]
  // Turned while still centred on the origin, then moved; the other order would swing the ring
  // away from the lock plate, whose front lies at y -0.0524.
  const ring = torusPart(0.0042, 0.0011, 10, 4)
    .rotateX(Math.PI / 2)
    .translate(0, -0.0534, 0.049)
  // The barrel's axis sits at z 0.0552, within the seam between box and lid, where the hinge
  // plates span both.
  const barrel = (x: number) =>
    latheAlong(straight(-0.012, 0.012, 0.0022), { n: 6, axe: 'x', at: [x, 0.0516, 0.0552] })
  return [
    itemPart(chamferedSlab(-0.008, 0.008, -0.0524, -0.0504, 0.043, 0.067, 0.0008), {
      bot: 'serrure',
      side: 'laiton',
      murs: true,
    }),
    itemPart(jitterVertices(ring, 0.00008, 3), 'laiton'),
    ...hinges.map(x =>
      itemPart(chamferedSlab(x - 0.012, x + 0.012, 0.0498, 0.0514, 0.041, 0.069, 0.0005), 'laiton'),
    ),
    ...hinges.map(x => itemPart(barrel(x), 'laiton')),
  ]
}

function paintWood(atlas: ItemAtlas, noise: Noise): void {
  const plank = (region: string, closeness: number, phase: number) => {
    const grain: Painter = (u, v) => {
      // `closeness` sets how many grain lines cross the region: the sine runs through 11 cycles
      // over v at 1 and 22 at 2. `phase` shifts both the waves and the noise, so that no two faces
      // repeat each other.
      const wave = 22 * closeness * v + 0.8 * Math.sin(3 * u + phase) + 0.15 * Math.sin(17 * u + phase)
      const c = tones(
        WOOD.dark,
        WOOD.light,
        0.5 + 0.3 * Math.sin(Math.PI * wave) + 0.15 * noise(3 * u + phase, 3 * v),
        5,
      )
      return toBorder(u, v) < 0.035 ? mixRgb(c, WOOD.hi, 0.6) : c
    }
    atlas.paint(region, grain, 5)
  }
  plank('devant', 1, 0)
  plank('dos', 1, 2)
  plank('cote', 0.8, 4)
  plank('dessus', 0.7, 6)
  plank('panneau', 0.7, 8)
  // Drawn after the panel's planks, which would otherwise paint over the frame.
  atlas.cadre('panneau', WOOD.hi, 0.06, 0.08, 0.94, 0.92)
  plank('couvDevant', 2, 1)
  plank('couvDos', 2, 3)
  plank('couvCote', 2, 5)
  atlas.paint('dessous', noiseRamp(WOOD.dark, WOOD.mid, noise, 5, 3), 5)
}

function paintBrass(atlas: ItemAtlas, noise: Noise): void {
  const tarnish = mixRgb(laiton.dark, '#4a5a3a', 0.4)
  const lock: Painter = (u, v) => {
    // A disc with a slot below it: the slot is 0.08 wide and runs from the disc's centre at v 0.62
    // down to 0.85.
    const keyhole = Math.hypot(u - 0.5, v - 0.62) < 0.1 || (Math.abs(u - 0.5) < 0.04 && v > 0.62 && v < 0.85)
    if (keyhole) return '#0c0806'
    return Math.hypot(u - 0.4, v - 0.3) < 0.2 ? laiton.light : laiton.mid
  }
  atlas.paint(
    'laiton',
    litTop(3, laiton.light, (u, v) => (noise(6 * u, 6 * v) > 0.62 ? tarnish : laiton.mid)),
    4,
  )
  atlas.paint('serrure', lock, 4)
}
