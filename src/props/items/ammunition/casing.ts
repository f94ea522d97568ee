// One fired .30-30 case, tarnished, with a struck primer and soot at its neck.

import {
  assembleItem,
  CARTRIDGE_3030,
  cartridgeParts,
  ItemAtlas,
  METAL_PALETTES,
  mixRgb,
  paintCartridgeHead,
  scaleRgb,
  tones,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'
import { roundShade } from './paint'

const REGIONS = {
  etui: [0, 0, 64, 16],
  culot: [0, 16, 32, 32],
  creux: [32, 16, 16, 16],
} as const

const { laiton } = METAL_PALETTES

/**
 * The axis drops 0.0004 over its length of 0.052, so the case lies slightly tilted rather than
 * level.
 */
export function buildCasing3030(): InventoryItemModel {
  const atlas = new ItemAtlas(64, REGIONS, 117)
  const parts = cartridgeParts(CARTRIDGE_3030, [-0.026, 0.00645, 0], [0.026, 0.00605, 0], {
    n: 12,
    creux: true,
  })
  atlas.paint('etui', firedBrass(valueNoise(117, 6)), 5)
  paintCartridgeHead(atlas, 'culot', laiton, {
    amorce: 0.32,
    percute: true,
    marques: ['W-W', '30-30', 'WIN'],
    ech: 1.1,
  })
  atlas.paint('creux', '#0c0806')
  return assembleItem('.30-30 Casing', [[parts, atlas]], { repos: 'debout', vue: [-24, 34, 0] })
}

function firedBrass(noise: Noise): Painter {
  return (u, v) => {
    // Turns u into a distance along the case, so the limits below are lengths: 0.0017 is u 0.03
    // and 0.042 is u 0.81. The test for 0.042 must come before the one for 0.0385, which the
    // sooted neck would also pass.
    const x = 0.0518 * u
    let c = roundShade(v, laiton)
    if (x > 0.042) c = tones(c, '#3a2a14', 0.3 + 0.4 * noise(4 * u, 4 * v), 3)
    else if (x > 0.0385) c = scaleRgb(c, 1.1)
    else if (x < 0.0017) c = scaleRgb(laiton.mid, v < 0.4 ? 1.3 : 0.8)
    // The offsets 3 and 7 make the two layers of stains read different places in the same noise.
    // The finer, darker spots go on last, over the broad ones.
    if (noise(2.5 * u + 3, 1.5 * v) > 0.7) c = mixRgb(c, '#5a4a2c', 0.45)
    return noise(9 * u + 7, 5 * v) > 0.82 ? mixRgb(c, '#3a2c1a', 0.7) : c
  }
}
