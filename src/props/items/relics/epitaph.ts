// Edmund Ashford's epitaph: a bronze plaque, engraved, with a last line that somebody has scratched in.

import { fromCentre } from '../../../shared/maths'
import type { Point, Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  chamferedSlab,
  extrudeOutline,
  ItemAtlas,
  itemPart,
  latheAlong,
  litTop,
  METAL_PALETTES,
  noiseRamp,
  rectPoints,
  roundedRectPoints,
  rowBands,
  toBorder,
  tones,
  valueNoise,
} from '../kit'
import type { Colour, InventoryItemModel, Noise, Painter } from '../types'

/**
 * Builds a bronze plate with a raised frame and four corner screws, then paints its metal, green
 * patina and lettering into one atlas. A single patina function, made from two noise fields, is
 * shared by the field, the frame and the plate's edge, each with its own threshold. Within a
 * region the metal has to be painted before the outlines, letters and scratches that lie on it.
 */
const REGIONS = {
  champ: [0, 0, 192, 128],
  dos: [0, 128, 96, 64],
  cadre: [96, 128, 96, 64],
  chant: [192, 0, 64, 16],
  vis: [192, 16, 32, 32],
  cadreChant: [192, 48, 64, 16],
} as const

const { bronze } = METAL_PALETTES
const [PATINA, PALE_PATINA, CUT, SCRATCH] = ['#4e7462', '#6e927c', '#1a1006', '#e6cc92']
/**
 * The frame's band lies between 0.108 and 0.118 across, and between 0.068 and 0.078 up. The screws
 * sit at 0.113 and 0.073, halfway, so they must move if either outline does.
 */
const FRAME = roundedRectPoints(-0.118, -0.078, 0.118, 0.078, 0.003, 1)
const OPENING = roundedRectPoints(-0.108, -0.068, 0.108, 0.068, 0.002, 1)
// biome-ignore format: a drawing
const SCREW: Profile = [
  [0, 0.0046], [0.0007, 0.0045], [0.0015, 0.0035], [0.002, 0.0018], [0.0021, 0],
]

/** The colour of the patina where there is more of it than `threshold`. */
type Patina = (u: number, v: number, threshold: number) => Colour | null

export function buildAshfordEpitaph(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 103)
  const [noise, damp] = [valueNoise(103, 6), valueNoise(104, 3)]
  // The weights add up to 1, which keeps the threshold on the noise's own scale. With damp 0.8 and
  // noise 0.7 the sum is 0.76: a threshold of 0.71 leaves 0.05, so the tone is taken at 0.2, while
  // 0.8 gives null and lets the caller's metal show.
  const patina: Patina = (u, v, threshold) => {
    const excess = 0.6 * damp(7 * u, 7 * v) + 0.4 * noise(9 * u, 9 * v) - threshold
    return excess > 0 ? tones(PATINA, PALE_PATINA, 4 * excess, 2) : null
  }
  const plate = chamferedSlab(-0.12, 0.12, -0.08, 0.08, 0, 0.007, 0.0015)
  // The head's base is sunk 0.0001 below the frame's top at 0.0094, so no slit shows under it.
  const screw = (at: Point) => itemPart(latheAlong(SCREW, { n: 10, axe: 'z', at: [...at, 0.0093] }), 'vis')
  const parts = [
    itemPart(plate, { R: 'champ', L: 'dos', side: 'chant' }),
    itemPart(extrudeOutline(FRAME, 0.0062, 0.0094, 0.0009, [OPENING]), { R: 'cadre', side: 'cadreChant' }),
    ...rectPoints(-0.113, -0.073, 0.113, 0.073).map(screw),
  ]
  paintField(atlas, noise, patina)
  atlas.paint(
    'cadre',
    (u, v) => patina(u, v, 0.66) ?? tones(bronze.mid, bronze.light, 0.4 + 0.5 * noise(5 * u, 5 * v), 3),
    5,
  )
  atlas.outline('cadre', bboxMapper(plate), OPENING, PATINA, 2)
  atlas.outline('cadre', bboxMapper(plate), FRAME, '#d8b070')
  atlas.paint('cadreChant', rowBands([bronze.light, bronze.dark], [4]), 4)
  atlas.paint('vis', screwHead, 4)
  // Adding 2 to v reads another stretch of the noise, so the edge doesn't repeat the stains of the
  // face.
  atlas.paint(
    'chant',
    litTop(3, bronze.light, (u, v) => patina(u, v + 2, 0.55) ?? bronze.mid),
    4,
  )
  atlas.paint('dos', noiseRamp('#2a1a0a', bronze.dark, noise, 6, 3), 6)
  return assembleItem('Ashford Epitaph', [[parts, atlas]], { vue: [-26, 0, 0] })
}

function paintField(atlas: ItemAtlas, noise: Noise, patina: Patina): void {
  // The lower threshold within 0.08 of the border lets more patina through there than in the
  // middle.
  const metal: Painter = (u, v) =>
    patina(u, v, toBorder(u, v) < 0.08 ? 0.56 : 0.71) ??
    tones(bronze.dark, bronze.mid, 0.3 + 0.5 * noise(4 * u, 4 * v), 4)
  atlas.paint('champ', metal, 5)
  engrave(atlas, 'EDMUND ASHFORD', 0.24, 1.5)
  engrave(atlas, '1838 * 1902', 0.39)
  engrave(atlas, 'HE SAW THE STAR,', 0.55)
  engrave(atlas, 'AND HE WAITED.', 0.66)
  // The dark line and the pale one just above it imitate the cut and lit edge that `engrave` gives
  // to letters.
  atlas.trait('champ', CUT, 1, [0.38, 0.465], [0.62, 0.465])
  atlas.trait('champ', '#d8b878', 1, [0.38, 0.455], [0.62, 0.455])
  // Bypasses `engrave`: one tilted, slightly transparent pass without shadow or bright edge, so it
  // reads as scratched by hand.
  atlas.lettres('champ', 'SHE CAME.', 0.53, 0.845, { couleur: SCRATCH, rot: -0.05, alpha: 0.85 })
  atlas.rayures('champ', 6, SCRATCH, { alpha: 0.5, long: 0.04 })
  atlas.rayures('champ', 14, bronze.light, { alpha: 0.3, long: 0.1 })
}

/** A green shadow below right and a bright edge above left. */
function engrave(atlas: ItemAtlas, text: string, v: number, ech = 1): void {
  const [, , w, h] = REGIONS.champ
  // Shifts are in pixels, made into fractions of the region: one pixel is 1/191 across and 1/127
  // down. The passes overlap, so the shadow and cut come first; drawn later they would cover the
  // letter's face.
  const pass = (shift: number, couleur: Colour, alpha = 1) =>
    atlas.lettres('champ', text, 0.5 + shift / (w - 1), v + shift / (h - 1), { couleur, alpha, ech })
  pass(2, PATINA, 0.7)
  pass(1, CUT)
  pass(0, bronze.light)
  pass(-1, '#ecd29a', 0.5)
}

function screwHead(u: number, v: number): Colour {
  const r = fromCentre(u, v)
  // The slot is tested before the highlight, whose disc reaches v 0.54 and would otherwise spill
  // into the slot's band from 0.43 to 0.57.
  if (Math.abs(v - 0.5) < 0.07 && r < 0.8) return CUT
  if (r > 0.86) return PATINA
  return Math.hypot(u - 0.38, v - 0.36) < 0.18 ? '#e0c080' : bronze.light
}
