// What one garment does to the rest of a sheet before anything is built.
import { normalizeSpec } from './spec'
import type { CharacterSpec } from './types'

/** The sheet as it is built; finished builds are found again by it. */
export function prepareSpec(sheet: unknown): CharacterSpec {
  const spec = normalizeSpec(sheet)
  if (spec.outfit.top.style !== 'hazmat') return spec
  return { ...spec, body: { ...spec.body, chest: 0 } }
}

export function wearsHazmatHelmet({ outfit }: CharacterSpec): boolean {
  return outfit.hat.type === 'hazmat'
}

/** Under the helmet of a hazmat suit hair is short, whatever the sheet says. */
export function hazmatHair(spec: CharacterSpec): CharacterSpec {
  if (!wearsHazmatHelmet(spec)) return spec
  const style = spec.hair.style === 'bald' ? 'bald' : 'buzz'
  return { ...spec, hair: { ...spec.hair, style, locksLeft: '0', locksRight: '0' } }
}
