// A grave: three old ones under turf, and a fresh one. The headstone stands at the origin, the plot runs to −z.
import type { Group } from 'three'
import { rng } from '../../shared/random'
import { Assembly } from './formes'
import { archedHeadstone, brokenHeadstone, crossHeadstone } from './steles'
import { graveMound } from './tertre'
import { freshGrave } from './tombe-fraiche'

const HEADSTONES = [archedHeadstone, crossHeadstone, brokenHeadstone]

/** `variant` is 0 to 3. */
export function buildGrave(variant: number): Group {
  const grave = new Assembly(1700)
  const random = rng(500 + variant)
  const headstone = HEADSTONES.at(variant)
  if (headstone) {
    graveMound(grave, random, { broken: headstone === brokenHeadstone })
    headstone(grave, random)
  } else freshGrave(grave, random)
  return grave.finish('tombe', { r: 0.45, rim: true })
}
