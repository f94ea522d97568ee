// What one garment does to the rest of a sheet before anything is built.
import { saturate } from '../../shared/maths'
import { createDefaultSpec, normalizeSpec } from '../spec'
import type { CharacterSpec } from '../types'

const DEFAULTS = createDefaultSpec()

/** The sheet as it is built; finished builds are found again by it. */
export function prepareSpec(sheet: unknown): CharacterSpec {
  const spec = normalizeSpec(sheet)
  // Sheets keep these numbers as they were given: one that isn't a number would tear the whole body.
  const { face, hair, shading } = spec
  face.age = saturate(numberOr(face.age, DEFAULTS.face.age))
  face.nose = saturate(numberOr(face.nose, DEFAULTS.face.nose))
  hair.lockPosition = saturate(numberOr(hair.lockPosition, DEFAULTS.hair.lockPosition))
  shading.skin = numberOr(shading.skin, DEFAULTS.shading.skin)
  shading.clothes = numberOr(shading.clothes, DEFAULTS.shading.clothes)
  if (spec.outfit.top.style !== 'hazmat') return spec
  return { ...spec, body: { ...spec.body, chest: 0 } }
}

function numberOr(value: unknown, otherwise: number): number {
  const number = Number(value)
  return Number.isFinite(number) ? number : otherwise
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
