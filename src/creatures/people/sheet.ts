// Who a map's person is: the project's sheet that the item names, or somebody drawn from its id and dressed for the part.
import { type PartialSpec, randomSpec } from '../../characters/random-spec'
import { dressHazmat, normalizeSpec } from '../../characters/spec'
import type { CharacterSpec, OutfitSpec } from '../../characters/types'
import { type Generator, hashStr, pick } from '../../shared/random'
import type { MapItem } from '../../world/types'

const BLACK = '#1b1b1d'
const NONE = { type: 'none' } as const

/** By `tenue`. The draws happen in the order written. */
const OUTFITS = new Map<string, (draw: Generator) => PartialSpec<OutfitSpec>>([
  ['blouse', labCoat],
  ['garde armé', fatigues],
  ['baptisé', robe],
])

/**
 * A `perso` that the sheets don't hold falls through to a drawn person, as if none were named.
 */
export function npcSheet(item: MapItem, sheets: ReadonlyMap<string, unknown> | null): CharacterSpec {
  const named = item.perso ? sheets?.get(item.perso) : undefined
  // The deep copy keeps the stored sheet apart from the spec handed out, so two people with the
  // same `perso` share no objects.
  if (named) return normalizeSpec(structuredClone(named))

  // The seed hangs on the id alone: moving the item or changing its `name` keeps it, a new id
  // draws somebody else.
  const seed = hashStr(item.id)
  const spec = randomSpec(seed)
  if (item.name) spec.name = item.name
  if (item.tenue === 'combinaison') return dressHazmat(spec)
  // A `tenue` without an entry gives an empty outfit, so the clothes that `randomSpec` drew stay
  // on.
  const outfit = OUTFITS.get(item.tenue ?? '')?.(npcRng(seed)) ?? {}
  for (const [garment, look] of Object.entries(outfit)) {
    // Merges field by field: what an outfit leaves out keeps its drawn value. `NONE` thus replaces
    // only the `type`, and being only a source here, the shared object is never written to.
    Object.assign(spec.outfit[garment as keyof OutfitSpec], look)
  }
  return spec
}

export function npcRng(seed: number): Generator {
  let state = seed >>> 0
  return () => {
    // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so the quotient stays
    // from 0 to just under 1. Seed 0 first gives 1831565813 / 2 ** 32, about 0.426.
    state = (Math.imul(state ^ (state >>> 15), 2246822507) + 1831565813) >>> 0
    return state / 2 ** 32
  }
}

function labCoat(draw: Generator): PartialSpec<OutfitSpec> {
  const shirt = pick(draw, ['#c9d8ea', '#e9e7e1', '#6c8ebf', '#a7a9ad'])
  const trousers = pick(draw, ['#2d3b55', '#3a3a3e', '#5a3a26'])
  return {
    coat: { type: 'mid', open: true, color: '#ecece6', pattern: 'solid', fit: 'normal', finish: 'matte' },
    top: { style: 'shirt', sleeves: 'long', color: shirt, pattern: 'solid' },
    bottom: { type: 'pants', length: 'long', color: trousers, pattern: 'solid' },
    shoes: { type: 'shoes', color: BLACK, color2: BLACK },
    jacket: NONE,
    hat: NONE,
    glasses: draw() < 0.45 ? { type: 'glasses' } : NONE,
  }
}

/**
 * Takes no draws, so guards differ only in what isn't set here, such as the belt.
 */
function fatigues(): PartialSpec<OutfitSpec> {
  const camo = { pattern: 'camo', color: '#4a5d3a', fit: 'normal' } as const
  return {
    top: { style: 'sweater', sleeves: 'long', ...camo, color2: '#2a3324' },
    bottom: { type: 'pants', length: 'long', ...camo, color2: '#2a2c22' },
    jacket: { type: 'vest', color: '#2c2f26', pattern: 'solid', open: false },
    coat: NONE,
    shoes: { type: 'boots', color: BLACK, color2: BLACK, finish: 'leather' },
    gloves: { type: 'full', color: BLACK, finish: 'leather' },
    hat: { type: 'beret', color: '#2a2d28' },
    glasses: NONE,
    mask: NONE,
  }
}

/**
 * The mask's second colour repeats the coat's cloth. Its variant runs from 0 to 29: a draw of
 * 0.426 gives 12.
 */
function robe(draw: Generator): PartialSpec<OutfitSpec> {
  const cloth = pick(draw, ['#5a1612', '#4a1410', '#3a2a22', '#6a1a14', '#2a1e18'])
  const bark = pick(draw, ['#cbc2b2', '#b8ab94', '#d6cebe'])
  return {
    coat: { type: 'long', open: false, color: cloth, pattern: 'solid', fit: 'loose', finish: 'matte' },
    top: { style: 'sweater', sleeves: 'long', color: '#2a2220', pattern: 'solid' },
    bottom: { type: 'pants', length: 'long', color: '#1e1a18', pattern: 'solid' },
    shoes: { type: 'boots', color: BLACK, color2: BLACK },
    mask: { type: 'cult', color: bark, color2: cloth, variant: Math.floor(draw() * 30) },
    jacket: NONE,
    hat: NONE,
    glasses: NONE,
    gloves: draw() < 0.5 ? { type: 'full' } : NONE,
    belt: { enabled: true, color: '#2a1a10' },
  }
}
