// A small closed box with three loose rounds before it: any ammunition that has no model of its own.

import { lcg } from '../../../shared/random'
import {
  assembleItem,
  CARTRIDGE_9MM,
  cardboardPaint,
  cartridgeParts,
  ItemAtlas,
  METAL_PALETTES,
  openBoxParts,
  paintCartridgeHead,
  small,
  valueNoise,
} from '../kit'
import type { InventoryItemModel } from '../types'
import { lying, paintPistolRounds, printed } from './paint'

/**
 * Pixel rectangles as x, y, width and height in a 128-pixel square. They must not overlap, or
 * painting one region would spoil its neighbour.
 */
const REGIONS = {
  devant: [0, 0, 64, 32],
  fond: [64, 0, 64, 32],
  cote: [0, 32, 32, 32],
  dedans: [32, 32, 16, 16],
  chantC: [48, 32, 16, 8],
  dessous: [64, 32, 32, 32],
  couvercle: [0, 64, 64, 48],
  couvercleDos: [64, 64, 32, 32],
  rabat: [96, 32, 32, 16],
  etui: [64, 96, 64, 16],
  balle: [96, 64, 32, 16],
  culot: [96, 80, 16, 16],
} as const

const [GREEN, TAN, INK] = ['#3a5a2a', '#d8ccaa', '#1e1e1a']

export function buildGenericAmmunition(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 239)
  const random = lcg(241)
  // The fixed seed repeats the scatter as long as the draws keep their order: yaw, then roll,
  // round by round. With draws from 0 to 1, the yaw stays within 0.4 either way, and the middle
  // round gets 0.5 more so the three don't lie parallel. At y -0.041 to -0.047 they clear the box,
  // whose half depth is 0.025.
  const rounds = [0, 1, 2].flatMap(k => {
    const yaw = (random() - 0.5) * 0.8 + (k === 1 ? 0.5 : 0)
    const ends = lying([-0.02 + 0.022 * k, -0.041 - 0.003 * k, 0.005], 0.0148, yaw)
    return cartridgeParts(CARTRIDGE_9MM, ...ends, { roule: random() * 3 })
  })
  const parts = [...openBoxParts(0.08, 0.05, 0.03, { ouvre: 0 }), ...rounds]
  paintBox(atlas)
  paintPistolRounds(atlas)
  paintCartridgeHead(atlas, 'culot', METAL_PALETTES.laiton, { amorce: 0.36 })
  return assembleItem('Munitions', [[parts, atlas]], { vue: [-48, 18, 0] })
}

function paintBox(atlas: ItemAtlas): void {
  const noise = valueNoise(239, 5)
  const card = cardboardPaint(TAN, noise)
  // Lettering follows the paint of its region, which would otherwise cover it. The pale words sit
  // at v 0.15, on the near side of the 0.3 given to printed, and the dark ones at 0.6, beyond it.
  atlas.paint('devant', printed(card, GREEN, 0.3), 3)
  atlas.lettres('devant', 'AMMUNITION', 0.5, 0.15, small('#f0ecd8'))
  atlas.lettres('devant', '50 CARTRIDGES', 0.5, 0.6, small(INK))
  atlas.paint('fond', card, 3)
  atlas.paint('cote', printed(card, GREEN, 0.3), 3)
  atlas.paint('dedans', '#8a8270', 3)
  atlas.paint('chantC', '#c8bc9c', 3)
  atlas.paint('dessous', cardboardPaint('#a89c80', noise), 3)
  atlas.paint('couvercle', printed(card, GREEN, 0, 0.75), 3)
  atlas.lettres('couvercle', 'AMMO', 0.5, 0.4, { couleur: INK, ech: 1.5 })
  atlas.paint('couvercleDos', cardboardPaint('#b8ac90', noise), 3)
  atlas.paint('rabat', printed(card, GREEN, 0.5), 3)
}
