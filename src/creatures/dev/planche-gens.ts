// Humans on the looking page: the map's people in each pose and with each weapon, and a civilian's fear.

import { Group } from 'three'
import { loadMixamoAll } from '../../characters/motion/mixamo'
import type { Planche } from '../../shared/planche-types'
import type { MapItem } from '../../world/types'
import { pose } from '../civilians/body'
import { People } from '../people'
import type { CivilianRecord } from '../types'
import { essaiCivils } from './essai-civils'
import { essaiItem, essaiMonde, pendant } from './essai-gens'

const GUARD = { tenue: 'garde armé' }
/**
 * The keys are the names that `qui` accepts, and they also begin the ids of the items.
 */
const CAST: Record<string, Partial<MapItem>> = {
  debout: { pose: 'debout', tenue: 'blouse' },
  adossé: { pose: 'adossé' },
  penché: { pose: 'penché', tenue: 'combinaison' },
  accroupi: { pose: 'accroupi', tenue: 'blouse' },
  assis: { pose: 'assis' },
  allongé: { pose: 'allongé' },
  attaché: { pose: 'attaché' },
  marche: { pose: 'marche', tenue: 'combinaison' },
  porte: { pose: 'porte' },
  garde: { pose: 'garde', ...GUARD, arme: 'fusil' },
  patrouille: { pose: 'patrouille', ...GUARD, arme: 'carabine' },
  mort: { pose: 'mort', ...GUARD },
  pistolet: { pose: 'garde', ...GUARD, arme: 'pistolet' },
  machette: { tenue: 'baptisé', arme: 'machette' },
  baptisé: { tenue: 'baptisé', arme: 'fusil' },
}
/**
 * Laid over a fresh civilian; the last sets no state and so keeps the one he was spawned with.
 */
const MOODS: Partial<CivilianRecord>[] = [
  { state: 'alert', t: 0.27 },
  { state: 'cornered' },
  { state: 'held' },
  { aimT: 1 },
]
const GAP = 1.5

export default {
  gens: {
    texte: `the map's people in a row: qui=<some of ${Object.keys(CAST).join(', ')}>; who stand near each other chat`,
    exemple: ['vue=grand&taille=1600x500', 'qui=garde,pistolet', 'qui=debout,adossé&vue=bande&temps=4,5,6,7'],
    montrer: async question => {
      const names = question.get('qui')?.split(',') ?? Object.keys(CAST)
      const items = names.map((name, i) => {
        // Centres the row on the origin: three names stand at -1.5, 0 and 1.5.
        const x = (i - (names.length - 1) / 2) * GAP
        // `graine` changes the ids and leaves the cast alone. A name that is not in the cast still
        // gives a person, with no pose or outfit of his own.
        return essaiItem(`${name}${question.get('graine') ?? ''}`, x, 0, { rot: 180, ...CAST[name] })
      })
      const world = essaiMonde(items)
      const people = new People(world)
      // Both loads must end before the first update, so that the people are posed with everything
      // at hand.
      await Promise.all([people.load(), loadMixamoAll()])
      people.update(0)
      let now = 0
      // Takes a moment, not a duration: after 4, asking for 5 steps one second more. An earlier
      // moment runs no frame, so time never goes back.
      const temps = (seconds: number) => void (now += pendant(seconds - now, step => people.update(step)))
      return { objet: world.group, seul: true, temps }
    },
  },
  peur: {
    texte: "a civilian's fear: startled, cornered, held, hands up",
    exemple: 'vue=grand&taille=1200x500',
    montrer: () => {
      const { civ, human } = essaiCivils()
      const row = new Group()
      for (const [i, mood] of MOODS.entries()) {
        // The mood is written straight into the record, and `civ.update` never runs here, so no
        // decision replaces it. The 1.5 centres four moods and depends on their number.
        const h = Object.assign(human((i - 1.5) * GAP, 0), mood)
        // A second of frames lets the pose settle, with the civilians' clock standing still.
        pendant(1, step => pose(h, step, civ.time))
        // Adding the root to the row takes it out of its former parent, so the picture holds the
        // four humans without Dada or the horde.
        row.add(h.c.root)
      }
      return { objet: row, seul: true }
    },
  },
} satisfies Planche
