// Every item that is modelled in code, by its key. A builder always gives the same model, and a new one each time.

import { buildCasing3030 } from './ammunition/casing'
import { buildNineMmMagazine } from './ammunition/magazine'
import { buildNineMmAmmoBox } from './ammunition/pistol-box'
import { buildGenericAmmunition } from './ammunition/plain-box'
import { buildRifleRounds } from './ammunition/rifle-rounds'
import { buildShotgunShells } from './ammunition/shells'
import { buildAshfordJournal } from './documents/ashford-journal'
import { buildAutopsyReport } from './documents/autopsy'
import { buildCranesJournal } from './documents/cranes-journal'
import { buildFollowersDiary } from './documents/diary'
import { buildFbiFile } from './documents/fbi-file'
import { buildHymnSheet } from './documents/hymn'
import { buildGenericDocument } from './documents/loose-sheets'
import { buildTrooperNotebook } from './documents/notebook'
import { buildFederalPass } from './documents/pass'
import { buildRiteScroll } from './documents/rite'
import { buildElkHollowMap } from './documents/road-map'
import { buildBookOfWormwood } from './documents/wormwood'
import { buildCamcorder } from './gear/camcorder'
import { buildJosCap } from './gear/cap'
import { buildFirstAidKit } from './gear/first-aid-kit'
import { buildGenericHealing } from './gear/gauze'
import { buildFbiRadio } from './gear/radio'
import { buildSheriffsStar } from './gear/star'
import { buildAmmoTruckKey } from './keys/ammo-truck'
import { buildCellarKey } from './keys/cellar'
import { buildCellKey } from './keys/cells'
import { buildDeaconsHouseKey } from './keys/deacons-house'
import { buildLionelsTruckKey } from './keys/lionels-truck'
import { buildObservatoryKey } from './keys/observatory'
import { buildGenericKey } from './keys/plain'
import { buildTrophyRoomKey } from './keys/trophy-room'
import { buildGenericObject } from './relics/casket'
import { buildAshfordEpitaph } from './relics/epitaph'
import { buildDoeMedallion, buildStagMedallion } from './relics/medallions'
import { buildPaintingTheFall } from './relics/painting'
import { buildTornRedRobe } from './relics/robe'
import { buildStarSeal } from './relics/seal'
import type { InventoryItemModel, ItemKey } from './types'

/**
 * Holds functions, not models, so filling the map builds nothing and a model is made when a caller
 * runs the entry. The type rejects a misspelt key but does not demand that all of ItemKey be
 * present, so get can return undefined and callers must allow for it. The generique entries are
 * plain keys like the rest: the map does not fall back to them by itself, and the caller has to
 * ask for one. If a key were listed twice, the later builder would silently win. Importing this
 * module also loads all the builder modules named above.
 */
export const ITEM_BUILDERS = new Map<ItemKey, () => InventoryItemModel>([
  ['sheriffs-star', buildSheriffsStar],
  ['kevins-camcorder', buildCamcorder],
  ['fbi-radio', buildFbiRadio],
  ['lionels-truck-key', buildLionelsTruckKey],
  ['ammo-truck-key', buildAmmoTruckKey],
  ['trophy-room-key', buildTrophyRoomKey],
  ['observatory-key', buildObservatoryKey],
  ['cellar-key', buildCellarKey],
  ['cell-key', buildCellKey],
  ['deacons-house-key', buildDeaconsHouseKey],
  ['stag-medallion', buildStagMedallion],
  ['doe-medallion', buildDoeMedallion],
  ['star-seal', buildStarSeal],
  ['federal-pass', buildFederalPass],
  ['trooper-dales-notebook', buildTrooperNotebook],
  ['ashford-epitaph', buildAshfordEpitaph],
  ['fbi-file-crane-1993', buildFbiFile],
  ['map-of-elk-hollow', buildElkHollowMap],
  ['preliminary-autopsy-report', buildAutopsyReport],
  ['30-30-casing', buildCasing3030],
  ['torn-red-robe', buildTornRedRobe],
  ['ashford-family-journal-1891', buildAshfordJournal],
  ['hymn-of-the-star', buildHymnSheet],
  ['the-rite-of-baptism', buildRiteScroll],
  ['cranes-journal', buildCranesJournal],
  ['painting-the-fall', buildPaintingTheFall],
  ['the-book-of-wormwood', buildBookOfWormwood],
  ['a-followers-diary', buildFollowersDiary],
  ['9mm-ammo-box', buildNineMmAmmoBox],
  ['9mm-magazine', buildNineMmMagazine],
  ['jos-cap', buildJosCap],
  ['12-gauge-shells', buildShotgunShells],
  ['rifle-rounds', buildRifleRounds],
  ['first-aid-kit', buildFirstAidKit],
  ['generique-cle', buildGenericKey],
  ['generique-document', buildGenericDocument],
  ['generique-munitions', buildGenericAmmunition],
  ['generique-soin', buildGenericHealing],
  ['generique-objet', buildGenericObject],
])
