// Five rifle rounds lying side by side, bullets towards +x.

import { lcg } from '../../../shared/random'
import {
  assembleItem,
  CARTRIDGE_RIFLE,
  cartridgeParts,
  ItemAtlas,
  METAL_PALETTES,
  mixRgb,
  paintCartridgeHead,
  scaleRgb,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'
import { lying, roundShade } from './paint'

const REGIONS = {
  etui: [0, 0, 128, 16],
  balle: [0, 16, 64, 16],
  culot: [64, 16, 32, 32],
  etui2: [0, 32, 64, 16],
  balle2: [0, 48, 64, 16],
} as const

const { laiton, cuivre } = METAL_PALETTES
/**
 * A copy with one colour replaced, so the shared copper palette stays as it was.
 */
const JACKET = { ...cuivre, hi: '#f0b080' }

export function buildRifleRounds(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 233)
  const noise = valueNoise(233, 6)
  const random = lcg(235)
  const parts = [0, 1, 2, 3, 4].flatMap(k => {
    // Rounds sit 0.0125 apart, from y -0.025 to 0.025. The jitter moves one by at most 0.0005, so
    // neighbours stay at least 0.0115 apart. Four draws go to a round, in the order y, x, yaw,
    // roll, and another draw put among them would change the rounds that follow.
    const y = (k - 2) * 0.0125 + (random() - 0.5) * 0.001
    const x = (random() - 0.5) * 0.008
    const ends = lying([x, y, 0.006], 0.0419, (random() - 0.5) * 0.07)
    // Rounds 1 and 3 take the second case and bullet regions, so neighbours differ; the head
    // region is shared.
    const reg = k % 2 ? { etui: 'etui2', balle: 'balle2' } : {}
    return cartridgeParts(CARTRIDGE_RIFLE, ...ends, { n: 10, roule: random() * 3, reg })
  })
  atlas.paint('etui', brass(noise, 0), 4)
  atlas.paint('etui2', brass(noise, 5), 4)
  atlas.paint('balle', bullet(1), 4)
  atlas.paint('balle2', bullet(0.92), 4)
  paintCartridgeHead(atlas, 'culot', laiton, { amorce: 0.34, marques: ['R-P', '30-06', 'SPRG'], ech: 1.05 })
  return assembleItem('Rifle Rounds', [[parts, atlas]], { vue: [-42, 0, 12] })
}

/** Dark in the extractor's groove, bright on the shoulder, tarnished in patches. */
function brass(noise: Noise, shift: number): Painter {
  return (u, v) => {
    // Turns u into a distance along the case: the groove ends near u 0.05 and the shoulder runs
    // from about 0.78 to 0.85, whatever the region's width.
    const x = 0.0633 * u
    const c = scaleRgb(roundShade(v, laiton), x < 0.0031 ? 0.85 : x > 0.0495 && x < 0.0535 ? 1.08 : 1)
    return noise(3 * u + shift, 2 * v) > 0.74 ? mixRgb(c, '#6a5228', 0.35) : c
  }
}

function bullet(brightness: number): Painter {
  return (_u, v, col) => {
    // Pixel columns 3 and 4, so the ring moves if the region's width changes.
    const cannelure = col > 2 && col < 5
    return scaleRgb(roundShade(v, JACKET), brightness * (cannelure ? 0.7 : 1))
  }
}
