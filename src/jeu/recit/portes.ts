// Doors that lead to another map. Their key must be carried at every passage, and one of them may end a chapter.

import type { WorldDoor } from '../../world/types'
import { CHAPTERS } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { hasItem, saveCurrentGame } from '../etat/partie'
import { describeDoor } from '../porte/description'
import type { FactKey, InteractionTarget, Jeu } from '../types'
import { INTERACTION_RADII } from './mesures'
import { battantPres, devantDada, distanceADada, faitDePorte, sonEtage } from './presence'
import { nomDePorte, utiliser } from './serrures'

/** The door on the other side bears the same name. */
export const doorName = (door: WorldDoor): string => door.item?.name || door.name

export function cibleDePorte(jeu: Jeu): InteractionTarget | null {
  for (const door of jeu.W.doors) {
    const [x, z] = battantPres(jeu, door)
    if (!door.to || !sonEtage(jeu, door) || !devantDada(jeu, x, z)) continue
    if (distanceADada(jeu, x, z) <= INTERACTION_RADII.door) return proposer(jeu, door)
  }
  return null
}

function proposer(jeu: Jeu, door: WorldDoor): InteractionTarget {
  const { item } = door
  const porte = nomDePorte(doorName(door))
  if (item && !jeu.chapitreOk(item)) {
    return { door, prompt: { texte: translate('{porte} — fermée', { porte }), non: true } }
  }
  if (item?.key && item.key !== 'aucune') {
    if (!hasItem(jeu.p, item.key)) {
      const manque = { porte: nomDePorte(door.name), cle: translate(item.key) }
      return { door, prompt: { texte: translate('{porte} — fermée (il faut : {cle})', manque), non: true } }
    }
    const deverrouille = faitDePorte(jeu, item.id)
    if (!jeu.p.faits[deverrouille]) return { door, deverrouille, prompt: utiliser(item.key) }
  }
  const texte = door.building
    ? translate('Entrer : {porte}', { porte })
    : translate('Sortir : {porte}', { porte })
  return { door, prompt: { texte } }
}

export async function franchir(jeu: Jeu, door: WorldDoor, deverrouille?: FactKey): Promise<void> {
  if (deverrouille) {
    jeu.p.faits[deverrouille] = true
    saveCurrentGame(jeu.p)
  }
  const { item, to } = door
  const { chapitre } = jeu.p
  const arrivee = { from: jeu.carte, porte: doorName(door) }
  jeu.passage = describeDoor(door, jeu.map)
  if (item && Number(item.fin) === chapitre && jeu.siOk(item)) {
    const suite = CHAPTERS.find(({ n }) => n === chapitre + 1)?.carte
    await jeu.finChapitre(chapitre, suite, suite === to ? arrivee : null)
  } else jeu.aller(to!, arrivee)
}
