// The outfit of a sheet as layers of cloth along the body: what covers what, how thick, how loose.
import { shadeColor } from '../../shared/colours'
import type {
  ChainName,
  CharacterSpec,
  CollarType,
  FabricSpec,
  GarmentLayer,
  GarmentMaterial,
  Garments,
  ShoeType,
} from '../types'

/** Looseness by fit. */
export const GARMENT_FIT = {
  top: { tight: 0, normal: 0.05, loose: 0.16 },
  jacket: { tight: 0.04, normal: 0.09, loose: 0.18 },
  coat: { tight: 0.06, normal: 0.11, loose: 0.2 },
  bottom: { tight: 0, normal: 0.05, loose: 0.17 },
}

/** Where a garment ends: sleeves as an arm coordinate, the others as a leg coordinate. */
export const SLEEVE_ENDS = { none: 0.03, short: 0.24, threeQuarter: 0.74, long: 0.965 }
export const TROUSER_ENDS = { short: 0.2, bermuda: 0.44, threeQuarter: 0.74, long: 0.985 }
export const SKIRT_ENDS = { short: 0.22, bermuda: 0.42, threeQuarter: 0.72, long: 0.95 }
export const COAT_ENDS = { short: 0.2, mid: 0.55, long: 0.82 }

/** Metres. */
export const TOP_THICKNESS = { tshirt: 0.003, sweater: 0.007, shirt: 0.003, turtleneck: 0.006, hazmat: 0.008 }
/**
 * Added to the looseness of the fit: a loose suit top has 0.16 + 0.08 = 0.24.
 */
export const HAZMAT_LOOSENESS = 0.08

/** `bottom` is a trunk coordinate. */
export const JACKET_TYPES = {
  bomber: { bottom: 0.82, thick: 0.012, sleeves: true },
  blazer: { bottom: 0.5, thick: 0.008, sleeves: true },
  vest: { bottom: 0.72, thick: 0.012, sleeves: false },
  hoodie: { bottom: 0.66, thick: 0.012, sleeves: true },
}

export interface ShoeRow {
  /** Metres. */
  sole: number
  /** Leg coordinate of the shaft's upper end. */
  top: number
  /**
   * Metres, for the foot and the shaft alike.
   */
  thick: number
  /** 1 under the trousers, 7 over them. */
  layer: number
  /**
   * Looseness of the shaft round the leg. Left out, it is 0.06 for layer 7 and 0.02 for the
   * others.
   */
  shaft?: number
}
export const SHOE_TYPES: Record<ShoeType, ShoeRow> = {
  barefoot: { sole: 0, top: 1, thick: 0, layer: 0 },
  shoes: { sole: 0.015, top: 0.965, thick: 0.006, layer: 1 },
  sneakers: { sole: 0.025, top: 0.955, thick: 0.01, layer: 1 },
  boots: { sole: 0.03, top: 0.8, thick: 0.008, layer: 7 },
  tallBoots: { sole: 0.03, top: 0.56, thick: 0.008, layer: 7 },
  rubber: { sole: 0.03, top: 0.6, thick: 0.01, layer: 7, shaft: 0.1 },
}

const UNDERWEAR = '#e9e5dc'

/** A sheet may hold options that no table knows. */
function row<T>(table: Record<string, T>, key: string): T | undefined {
  // Only own keys count: `constructor` would otherwise find an inherited function. The undefined
  // lets callers fall back with `??`.
  return Object.hasOwn(table, key) ? table[key] : undefined
}

/** Everything a prepared sheet wears. */
export function garmentLayers(spec: CharacterSpec): Garments {
  const { top, jacket, coat, bottom, shoes, gloves, belt } = spec.outfit
  const items: GarmentLayer[] = []
  const mats: Record<string, GarmentMaterial> = {}
  const extras: Garments['extras'] = { collar: null, hood: null, skirt: null, tails: null }

  // The layer number alone decides what covers what, not the order of the calls: 0.5 underwear, 1
  // low shoes, 1.5 a tucked top, 2 trousers or skirt, 3 a top, 3.5 the belt, 4 jacket, 5 coat, 6
  // gloves, 7 boots.
  const cover = (
    chain: ChainName,
    from: number,
    to: number,
    layer: number,
    mat: string,
    thick: number,
    loose: number,
    more?: { flare?: number; cinch?: number },
  ) => items.push({ chain, from, to, layer, mat, thick, loose, ...more })
  const material = (m: GarmentMaterial) => {
    mats[m.id] = m
  }
  // Missing cloth options get defaults here; a scale of 0 or one that is no number becomes 1.
  // `more` is spread last and so wins over them.
  const fabric = (
    garment: 'top' | 'jacket' | 'coat' | 'bottom',
    cloth: FabricSpec,
    style: string,
    more?: Partial<GarmentMaterial>,
  ) =>
    material({
      id: garment,
      kind: 'fabric',
      garment,
      style,
      color: cloth.color,
      pattern: cloth.pattern || 'solid',
      color2: cloth.color2 || '#ffffff',
      scale: Number(cloth.patternScale) || 1,
      finish: cloth.finish,
      ...more,
    })

  material({ id: 'skin', kind: 'skin', color: spec.body.skin })
  material({ id: 'under', kind: 'fabric', color: UNDERWEAR, pattern: 'solid' })

  // Trousers, skirt, or underwear.
  const suitBottom = bottom.type === 'hazmat'
  const trousers = bottom.type === 'pants' || bottom.type === 'jeans' || suitBottom
  if (trousers) {
    fabric('bottom', bottom, bottom.type)
    const wide = bottom.fit === 'loose'
    const loose = (row(GARMENT_FIT.bottom, bottom.fit) ?? 0.05) + (suitBottom ? HAZMAT_LOOSENESS : 0)
    // Only long, loose trousers run to the very end of the leg; an unknown length counts as long.
    const end = bottom.length === 'long' && wide ? 1 : (row(TROUSER_ENDS, bottom.length) ?? 0.985)
    const thick = bottom.type === 'jeans' ? 0.005 : suitBottom ? 0.007 : 0.004
    // The trunk coordinate grows upward and the leg's downward. Both pieces start below zero so
    // that they overlap where the chains meet, and the hips get half the looseness of the legs.
    cover('trunk', -0.2, 1.06, 2, 'bottom', thick, loose * 0.5)
    cover('leg', -0.1, end, 2, 'bottom', thick, loose, { flare: wide ? 0.14 : 0.02 })
  } else if (bottom.type === 'skirt') {
    fabric('bottom', bottom, 'skirt')
    material({ id: 'lining', kind: 'lining', color: bottom.color })
    cover('trunk', -0.2, 1.06, 2, 'bottom', 0.003, 0.02)
    // Under a skirt only the trunk gets underwear. The part round the legs is no layer but a shape
    // of its own, described in `extras.skirt`.
    cover('trunk', -0.2, 0.7, 0.5, 'under', 0.001, 0)
    extras.skirt = {
      top: 1,
      end: row(SKIRT_ENDS, bottom.length) ?? 0.42,
      fit: bottom.fit,
      mat: 'bottom',
      open: false,
      lining: 'lining',
    }
  } else {
    cover('trunk', -0.2, 1, 0.5, 'under', 0.002, 0)
    cover('leg', -0.1, 0.04, 0.5, 'under', 0.002, 0)
  }
  // A skirt counts as covering: it can hold a tucked top and a belt.
  const bareLegs = !trousers && bottom.type !== 'skirt'

  if (top.style !== 'none') {
    const suit = top.style === 'hazmat'
    fabric('top', top, top.style, { sleeves: top.sleeves })
    const loose = (row(GARMENT_FIT.top, top.fit) ?? 0.05) + (suit ? HAZMAT_LOOSENESS : 0)
    const thick = row(TOP_THICKNESS, top.style) ?? 0.003
    // With bare legs there is nothing to tuck into, so the wish is ignored.
    const tucked = top.tucked && !bareLegs
    cover('trunk', 1, 2.3, tucked ? 1.5 : 3, 'top', thick, loose)
    // The waist band takes 0.4 of the looseness, so 0.16 becomes 0.064. Over bare legs the same
    // cloth hangs lower, to 0.6, and lies outside.
    if (tucked) cover('trunk', 0.9, 1, 1.5, 'top', thick, loose * 0.4)
    else if (bareLegs) cover('trunk', 0.6, 1, 3, 'top', thick, loose * 0.4)
    // An untucked suit goes on over the hips down to the legs.
    if (suit && !tucked) cover('trunk', -0.2, 1, 3, 'top', thick, loose * 0.85)
    if (top.sleeves !== 'none') {
      cover('arm', -0.4, row(SLEEVE_ENDS, top.sleeves) ?? 0.24, 3, 'top', thick, loose)
    }
    if (top.style === 'turtleneck') cover('neck', -0.5, 0.03, 3, 'top', thick, 0.04)
    if (suit) cover('neck', -0.5, 0.06, 3, 'top', thick, 0.12)
    if (top.style === 'shirt') extras.collar = { type: 'shirt', mat: 'top' }
  } else if (spec.body.sex >= 0.5) {
    // Without a top, a band of underwear covers the chest of a woman's body.
    cover('trunk', 1.52, 1.78, 0.5, 'under', 0.002, 0)
  }

  // Both `none` and an unknown type find no row, and then there is no jacket.
  const cut = row(JACKET_TYPES, jacket.type)
  if (cut) {
    fabric('jacket', jacket, jacket.type, { open: jacket.open })
    const loose = row(GARMENT_FIT.jacket, jacket.fit) ?? 0.09
    cover('trunk', cut.bottom, 2.3, 4, 'jacket', cut.thick, loose)
    if (cut.sleeves) cover('arm', -0.4, 0.965, 4, 'jacket', cut.thick, loose)
    if (jacket.type === 'hoodie') extras.hood = { mat: 'jacket' }
    const asked = jacket.collar || 'auto'
    const own: CollarType | null =
      jacket.type === 'hoodie' ? null : jacket.type === 'blazer' ? 'lapel' : 'band'
    // Three outcomes: a named collar replaces the shirt's; `none` leaves the shirt's showing;
    // `auto` on a hoodie, which has none of its own, clears it to make room for the hood.
    const type = asked === 'auto' ? own : asked === 'none' ? null : asked
    if (type) extras.collar = { type, mat: 'jacket' }
    else if (asked === 'auto') extras.collar = null
  }

  // Compared with undefined, so a coat exists only for a type with a row in the table.
  const tails = row(COAT_ENDS, coat.type)
  if (tails !== undefined) {
    fabric('coat', coat, coat.type, { open: coat.open })
    material({ id: 'coatLining', kind: 'lining', color: shadeColor(coat.color, -0.35) })
    const loose = row(GARMENT_FIT.coat, coat.fit) ?? 0.11
    cover('trunk', -0.2, 2.3, 5, 'coat', 0.014, loose)
    cover('arm', -0.4, 0.975, 5, 'coat', 0.014, loose)
    extras.tails = {
      top: 0.55,
      end: tails,
      fit: coat.fit,
      mat: 'coat',
      open: coat.open,
      lining: 'coatLining',
    }
    // Set after top and jacket, so a coat's collar replaces whatever they chose.
    extras.collar = { type: 'coat', mat: 'coat' }
  }

  // An unknown type becomes sneakers, so a sole height is always found.
  const shoe: ShoeType = Object.hasOwn(SHOE_TYPES, shoes.type) ? shoes.type : 'sneakers'
  const { sole, top: shaftTop, thick, layer, shaft } = SHOE_TYPES[shoe]
  if (shoe !== 'barefoot') {
    material({
      id: 'shoes',
      kind: 'shoes',
      style: shoe,
      color: shoes.color,
      color2: shoes.color2,
      finish: shoes.finish,
    })
    cover('foot', -0.3, 1.3, layer, 'shoes', thick, 0.04)
    // The shaft runs past the ankle to 1.2 and the foot's layer begins at -0.3, which leaves no
    // gap between them.
    cover('leg', shaftTop, 1.2, layer, 'shoes', thick, shaft ?? (layer === 7 ? 0.06 : 0.02))
  }

  // Layer 6 puts gloves over every sleeve. Rubber ones reach up to 0.8 of the arm and stand off
  // it; others begin at 0.94, just enough to cover the end of a long sleeve at 0.965.
  if (gloves.type !== 'none') {
    material({ id: 'gloves', kind: 'gloves', style: gloves.type, color: gloves.color, finish: gloves.finish })
    if (gloves.type === 'rubber') {
      cover('hand', -0.4, 1.3, 6, 'gloves', 0.004, 0.04)
      cover('arm', 0.8, 1.1, 6, 'gloves', 0.005, 0.16)
    } else {
      cover('hand', -0.4, 1.3, 6, 'gloves', 0.003, 0.02)
      cover('arm', 0.94, 1.1, 6, 'gloves', 0.003, 0.03)
    }
  }

  if (belt.enabled && !bareLegs) {
    material({ id: 'belt', kind: 'belt', color: belt.color, finish: belt.finish })
    // The same stretch as the band of a tucked top. Layer 3.5 lies over trousers and top but under
    // a jacket.
    cover('trunk', 0.9, 1, 3.5, 'belt', 0.004, 0, { cinch: 0.7 })
  }

  return { items, mats, extras, sole, shoe }
}

/** What covers a point of a chain, innermost first. */
export function layersAt(items: GarmentLayer[], chain: ChainName, x: number): GarmentLayer[] {
  // `filter` makes a new array, so sorting leaves the caller's list as it was. Both ends count: at
  // exactly 1 a tucked top appears twice, once for each of its pieces.
  return items
    .filter(item => item.chain === chain && item.from <= x && x <= item.to)
    .sort((a, b) => a.layer - b.layer)
}

/** Every place on a chain where a garment begins or ends. */
export function layerEdges(items: GarmentLayer[], chain: ChainName): number[] {
  // In the order the garments were added, not sorted; a place counts as the same only if the
  // numbers are exactly equal.
  return [...new Set(items.filter(item => item.chain === chain).flatMap(item => [item.from, item.to]))]
}
