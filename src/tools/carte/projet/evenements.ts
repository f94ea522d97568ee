// Making an event: the open map at another moment of the story, stored as what differs from its base.
import { differences } from '../../../shared/evenements'
import { raison } from '../../client'
import type { MapListEntry } from '../../serveur/types'
import { flashMessage, promptForFields } from '../dialogues'
import { exigerBase } from '../document'
import { entreeDe, etat, eventsOf } from '../etat'
import { idDEvenement } from '../mots'
import { lireEvenement, mettreAuPropre, ouvrir, rangerCarte } from './fichiers'
import { postJournal } from './journal'
import { loadMapList } from './liste'

/**
 * An entry without changes counts as 0 in all three places.
 */
export function decompte({ changes }: MapListEntry): string {
  return `${changes?.ajouts ?? 0} ajouté(s), ${changes?.modifs ?? 0} modifié(s), ${changes?.retraits ?? 0} retiré(s)`
}

export async function createEventDialog(): Promise<void> {
  if (!(await mettreAuPropre())) return
  const depart = etat.map.evenement
  // An event made from another event hangs on the same base, so events don't stack on one another.
  const base = depart?.base ?? etat.map.id
  const nomDeBase = depart ? (etat.base?.name ?? base) : etat.map.name
  const saisie = await demander(nomDeBase, depart?.nom)
  if (!saisie) return
  const nom = saisie.nom.trim() || 'Événement'
  const description = saisie.description.trim()

  // The refreshed list serves twice: to find an id that isn't taken and to place the event last.
  // With orders 1 and 3 the new one gets 4, and the first event of a map gets 1.
  await loadMapList()
  const copie = {
    ...etat.map,
    id: idDEvenement(base, nom, id => Boolean(entreeDe(id))),
    name: `${nomDeBase} · ${nom}`,
    evenement: { base, nom, ordre: 1 + Math.max(0, ...eventsOf(base).map(e => e.ordre ?? 0)) },
    ...(description && { description }),
  }
  try {
    // From a plain map, the copy is compared with that map itself, so it starts with no changed
    // items. From an event, etat.map already contains its changes, so the real base is fetched and
    // the stored event is passed along as the origin. A failure in reading, comparing or storing
    // ends here, before the journal entry.
    const origine = depart && (await lireEvenement(etat.fileId, etat.lu))
    await rangerCarte(differences(depart ? await exigerBase() : etat.map, copie, origine))
  } catch (erreur) {
    return flashMessage(`Événement refusé : ${raison(erreur)}`)
  }
  void postJournal({
    carte: copie.id,
    nomCarte: copie.name,
    action: 'créé',
    resume: `Événement « ${nom} » créé sur « ${nomDeBase} »${depart ? ` (copie de « ${depart.nom} »)` : ''}`,
    ...(description && { details: [description] }),
  })
  // Opened after it is stored, because ouvrir is given nothing but the id.
  await ouvrir(copie.id)
  flashMessage(
    `Événement « ${nom} » créé : ce que tu ajoutes, retires ou changes ici ne touche pas la carte de base`,
  )
}

function demander(nomDeBase: string, depart: string | undefined) {
  const suite =
    depart === undefined ? '' : ` Départ : une copie de l'événement « ${depart} », avec ses changements.`
  return promptForFields({
    title: 'Nouvel événement',
    text: `Même carte que « ${nomDeBase} » (relief, sols, forêts, éléments), à un autre moment de l'histoire : tu y ajoutes, retires ou changes des éléments (scientifiques, matériel, barrières, destructions…) et la lumière ou la météo. Une retouche de la carte de base se retrouve dans tous ses événements.${suite}`,
    fields: [
      { key: 'nom', label: "Nom de l'événement", placeholder: 'Ex. : Arrivée des scientifiques' },
      {
        key: 'description',
        label: 'Ce qui se passe',
        placeholder:
          'Ex. : les scientifiques ont monté un périmètre autour du météore : barrières, tentes, projecteurs, génératrice…',
        multiline: true,
      },
    ],
    ok: 'Créer',
  })
}
