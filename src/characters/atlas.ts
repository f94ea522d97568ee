// Where each thing is painted on a character's one texture, and the tag colours of its vertices.
import type { Atlas, AtlasKey, AtlasRegion, BodyRegion, PartKind, Rgb } from './types'

/**
 * Column, row, width and height on a grid of 16 × 16 cells. Left and right limbs share a region, hands
 * excepted. Rain wets the cells of `hair`, `hairTail` and `beard` as hair: they can't move.
 */
export const ATLAS_CELLS: Record<AtlasKey, readonly [number, number, number, number]> = {
  head: [0, 0, 5, 5],
  torso: [5, 0, 5, 5],
  pelvis: [10, 0, 4, 3],
  upperarm: [14, 0, 2, 3],
  hair: [10, 3, 4, 3],
  forearm: [14, 3, 2, 3],
  thigh: [0, 5, 3, 4],
  shin: [3, 5, 3, 4],
  skirt: [6, 5, 4, 4],
  hat: [10, 6, 3, 3],
  hand: [13, 6, 3, 2],
  handR: [13, 11, 3, 2],
  foot: [13, 8, 3, 3],
  hood: [0, 9, 3, 3],
  collar: [3, 9, 3, 2],
  hairTail: [6, 9, 2, 3],
  glasses: [8, 9, 1, 1],
  lining: [9, 9, 1, 1],
  lens: [8, 10, 1, 1],
  sole: [9, 10, 1, 1],
  tails: [0, 12, 4, 4],
  tailsLining: [10, 9, 1, 1],
  beard: [10, 12, 3, 2],
  mask: [4, 12, 4, 4],
  maskStrap: [8, 12, 1, 1],
  maskHorn: [8, 13, 1, 3],
}

/** Regions that wrap round a part: their last columns repeat the first, so the seam doesn't show. */
const PADDED = new Set<AtlasKey>([
  'head',
  'torso',
  'pelvis',
  'upperarm',
  'forearm',
  'hand',
  'handR',
  'thigh',
  'shin',
  'foot',
] satisfies BodyRegion[])
const PAD_SHARE = 0.15

/**
 * What a vertex belongs to. The colours never show: hats find the hair by them, and wounds tell hair and
 * accessories from the body.
 */
export const PART_COLORS: Record<PartKind | 'hair' | 'extra', Rgb> = {
  head: [0.95, 0.8, 0.3],
  torso: [0.85, 0.3, 0.3],
  pelvis: [0.4, 0.4, 0.9],
  upperarm: [0.3, 0.8, 0.4],
  forearm: [0.2, 0.6, 0.8],
  hand: [0.9, 0.5, 0.9],
  thigh: [0.9, 0.55, 0.2],
  shin: [0.5, 0.8, 0.9],
  foot: [0.6, 0.4, 0.3],
  hair: [0.35, 0.25, 0.15],
  extra: [0.7, 0.7, 0.7],
}

/** The regions, in pixels, of an atlas with edges of `size` pixels. */
export function atlasLayout(size: number): Atlas {
  const cell = size / 16
  const regions = {} as Record<AtlasKey, AtlasRegion>
  for (const key of Object.keys(ATLAS_CELLS) as AtlasKey[]) {
    const [column, row, width, height] = ATLAS_CELLS[key]
    const pad = PADDED.has(key) ? Math.max(1, Math.round(PAD_SHARE * width * cell)) : 0
    regions[key] = { key, x: column * cell, y: row * cell, w: width * cell - pad, h: height * cell, pad }
  }
  return { size, regions }
}
