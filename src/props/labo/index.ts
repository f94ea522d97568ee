// The army's field camp round the meteorite.

import type { FinalHooks, FinalModels } from '../../world/types'
import { buildEquipmentCrates } from '../vehicules/caisses'
import { buildMilitaryTruck } from '../vehicules/camion'
import { buildEvidenceMarker, buildMeshBarrier, placeBarrierSigns } from './barriere'
import { cable } from './cables'
import { buildTripodCamera } from './camera'
import { dressMilitaryTent } from './campement'
import { buildGlassEnclosure } from './enceinte'
import { figure } from './figurants'
import { buildGenerator } from './generateur'
import { buildWorkstation, dressWorkstation } from './poste'
import { buildFloodlight, lamps } from './projecteur'
import { buildMilitaryTent } from './tente'

/**
 * Builders that take a variant are wrapped to pick it out of an options object, which may itself
 * be missing. A marker with no variant, or with 0, becomes number 1.
 */
export const CAMP_MODELS: FinalModels = {
  'prop/camion militaire': ({ variant } = {}) => buildMilitaryTruck(variant),
  'prop/tente militaire': ({ variant } = {}) => buildMilitaryTent(variant),
  'prop/caméra': buildTripodCamera,
  'prop/poste de travail': ({ variant } = {}) => buildWorkstation(variant),
  'prop/caisses de matériel': ({ variant } = {}) => buildEquipmentCrates(variant),
  'prop/projecteur': buildFloodlight,
  'prop/générateur': buildGenerator,
  'prop/marqueur jaune': ({ variant } = {}) => buildEvidenceMarker(variant || 1),
  'fence/barrière métallique': buildMeshBarrier,
}

/**
 * Keys use a colon here and a slash above. The workstation, the tent and the barrier are in both
 * tables: a model to build, and a pass that works on the item as placed on the map. The glass
 * enclosure has only a pass.
 */
export const CAMP_PASSES: FinalHooks = {
  cable,
  figure,
  lamps,
  'prop:enceinte de verre': buildGlassEnclosure,
  'prop:poste de travail': dressWorkstation,
  'prop:tente militaire': dressMilitaryTent,
  'fence:barrière métallique': placeBarrierSigns,
}
