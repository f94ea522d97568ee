// What a worker prepares for people who will be shot at, so that their first wound doesn't keep the page waiting.
import type { InteriorData, SegmentName } from '../characters/types'
import { bodyShells, PART_BONES } from '../wounds/anatomy/skin-depth'
import { LimbAssessment } from '../wounds/damage/limbs'
import type { LightCharacter } from './construction'

export function prepareInterior(character: LightCharacter): InteriorData {
  return { membres: new LimbAssessment(character).geo, coques: shellsSnapshot(character) }
}

/** The skin maps without their class, which can't travel; the page gives it back to them. */
export function shellsSnapshot(character: LightCharacter): Partial<Record<SegmentName, object>> {
  const shells = bodyShells(character)
  const names = (Object.keys(PART_BONES) as SegmentName[]).filter(name => shells[name])
  return Object.fromEntries(names.map(name => [name, { ...shells[name] }]))
}
