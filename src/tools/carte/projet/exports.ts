// What leaves the editor: an approved version with its models, and downloads. The 3D is built by the library
// page, in a frame that nobody sees.
import { downloadBlob } from '../../../shared/download'
import type { Avancement, LibraryExportReply, ReponseApprobation } from '../../bibliotheque/types'
import { chemin, envoyer, lireTexte, raison } from '../../client'
import { el, parId } from '../../elements'
import type { ApprovalReply } from '../../serveur/types'
import { flashMessage, promptForFields } from '../dialogues'
import { etat } from '../etat'
import { countWord, slugify } from '../mots'
import { requestContext, sendRequest } from './demandes'
import { downloadMapJson, mettreAuPropre, saveMap } from './fichiers'
import { postJournal } from './journal'
import { lireListe } from './liste'

/** Milliseconds without a word from the library page after which it counts as stuck. */
const DELAI_APPROBATION = 180_000
/**
 * Counted from the last progress message, like the other delay, since enCoulisse restarts it at
 * each one.
 */
const DELAI_TELECHARGEMENT = 120_000

/** The last approval whose library page fell silent: its models needn't be stored again. */
let interrompue: { carte: string; date: string } | null = null

type Bilan = Pick<ReponseApprobation, 'ok' | 'errors' | 'models' | 'scenes'>

export async function approveMap(): Promise<void> {
  const saisie = await promptForFields({
    title: `Approuver « ${etat.map.name} »`,
    text: '• La carte et tous ses intérieurs deviennent une version officielle (worlds/officiel/).\n• Leurs modèles 3D finaux sont sauvegardés dans la bibliothèque (assets/monde/bibliotheque/) et réutilisés ensuite.',
    fields: [{ key: 'commentaire', label: 'Commentaire de version (facultatif)', multiline: true }],
    ok: 'Approuver',
  })
  if (!saisie) return
  // Another click would make another version.
  const touche = parId<HTMLButtonElement>('approuver')
  touche.disabled = true
  try {
    // A cancelled save stops the approval without a message; otherwise the version would be made
    // from the map as stored, without the latest changes.
    if ((await saveMap()) !== 'annulée') await approuver(saisie.commentaire.trim())
  } catch (erreur) {
    flashMessage(`Approbation impossible : ${raison(erreur)}`)
  } finally {
    // Runs after success, cancellation and failure alike, so the button can't stay blocked.
    touche.disabled = false
  }
}

async function approuver(comment: string): Promise<void> {
  // Building takes a while, and another map may be open by then.
  const contexte = requestContext()
  // The official version is made before its models are built. A silent library page therefore
  // doesn't undo it: the approval is still recorded, with the error in its report.
  const officielle = await envoyer<ApprovalReply>('POST', chemin('officiel', etat.map.id), { comment })
  const { id, version, dir, maps, notesOuvertes } = officielle
  flashMessage(`Version officielle v${version} : sauvegarde des modèles dans la bibliothèque…`)
  const { models, scenes, errors } = await runLibraryPage(officielle)

  const bibliotheque = { modeles: models.length, scenes, erreurs: errors }
  await sendRequest('approuver', comment || 'Carte approuvée', { ...contexte, version, dir, bibliotheque })
  const ranges = `${models.length} modèle(s), ${scenes.length} scène(s)`
  void postJournal({
    carte: id,
    nomCarte: contexte.mapName,
    action: 'approuvé',
    resume: `Version officielle v${version}${comment && ` : ${comment}`}`,
    details: [
      `Cartes : ${maps.join(', ')} (${dir})`,
      `Bibliothèque : ${ranges}`,
      ...errors.map(e => `Erreur : ${e}`),
    ],
  })
  // A count of 0 is dropped by the filter, so errors and open notes appear only when there are
  // some.
  const message = [
    `Approuvée : v${version} (${maps.length} carte(s))`,
    `bibliothèque : ${ranges}`,
    errors.length && `${errors.length} erreur(s)`,
    notesOuvertes && `${notesOuvertes} note(s) encore à faire`,
  ]
  flashMessage(message.filter(Boolean).join(' · '))
}

async function runLibraryPage({ id, version, maps }: ApprovalReply): Promise<Bilan> {
  // If the page fell silent for this map, the next approval sends the start date of that first run
  // again. Should it fall silent too, the same date is kept, so models stored since the very first
  // try still count. A reply clears the memory, and a silence on another map replaces it.
  const date = interrompue?.carte === id ? interrompue.date : new Date().toISOString()
  const reprise = interrompue?.carte === id ? `&depuis=${date}` : ''
  const parametres = `carte=${encodeURIComponent(id)}&version=${version}&maps=${enAdresse(maps)}${reprise}`
  const reponse = await enCoulisse(parametres, 'bibliotheque', DELAI_APPROBATION)
  interrompue = reponse ? null : { carte: id, date }
  const errors = ['plus de nouvelles depuis 3 min : approuve de nouveau pour la suite']
  return reponse ?? { ok: false, errors, models: [], scenes: [] }
}

export async function downloadMapsGlb(ids: string[]): Promise<void> {
  if (ids.includes(etat.map.id)) await mettreAuPropre()
  flashMessage(`Construction de la 3D finale (${countWord(ids.length, 'carte')})…`)
  const reponse = await enCoulisse(`telecharger=${enAdresse(ids)}`, 'glb', DELAI_TELECHARGEMENT)
  if (!reponse) return flashMessage('Export 3D : délai dépassé (2 min)')
  const { files } = reponse
  const erreurs = reponse.errors.join(' ; ')
  if (!files.length) return flashMessage(`Export 3D impossible : ${erreurs}`)

  const noms = files.map(({ name }) => `${slugify(name)}.glb`)
  for (const [i, { buffer }] of files.entries())
    downloadBlob(new Blob([buffer], { type: 'model/gltf-binary' }), noms[i])
  // Sizes above 1024 Ko are shown in Mo: 1,572,864 bytes are 1536 Ko and appear as 1.5 Mo.
  const ko = files.reduce((somme, { buffer }) => somme + buffer.byteLength, 0) / 1024
  const taille = ko > 1024 ? `${(ko / 1024).toFixed(1)} Mo` : `${Math.round(ko)} Ko`
  flashMessage(`3D finale téléchargée : ${noms.join(', ')} (${taille})${erreurs && ` · ${erreurs}`}`)
}

export async function interiorClosure(id: string): Promise<string[]> {
  const liste = new Map((await lireListe())?.map(entree => [entree.id, entree]))
  const ids = new Set([id])
  // A set goes on to visit ids added during the loop, so interiors of interiors are followed too,
  // and two maps that refer to each other don't loop because a known id isn't added again. Links
  // to maps absent from the list are skipped. Without a list the result is the given id alone.
  for (const carte of ids)
    for (const interieur of liste.get(carte)?.interiors ?? []) if (liste.has(interieur)) ids.add(interieur)
  return [...ids]
}

export async function downloadProjectMap(id: string): Promise<void> {
  if (id === etat.map.id) return downloadMapJson()
  // The text is passed on as received, without parsing it. Comparing with null keeps an empty file
  // apart from a failed request.
  const texte = await lireTexte(`${chemin('cartes', id)}?brut=1`).catch(() => null)
  if (texte === null) flashMessage('Carte introuvable')
  else downloadBlob(new Blob([texte], { type: 'application/json' }), `${id}.json`)
}

/**
 * Encoding comes before joining, so the commas between ids stay separators.
 */
const enAdresse = (ids: string[]): string => ids.map(encodeURIComponent).join(',')

/** One run of the library page: its reply, or nothing once it has been silent for too long. */
function enCoulisse<T extends LibraryExportReply['type']>(parametres: string, type: T, delai: number) {
  type Reponse = Extract<LibraryExportReply, { type: T }>
  return new Promise<Reponse | null>(repondre => {
    const cadre = el('iframe', {
      className: 'coulisse',
      src: `./bibliotheque.html?${parametres}`,
      tabIndex: -1,
    })
    // Ends the run once and for all: listener, timer and frame go together, so a late message
    // can't answer again.
    const finir = (reponse: Reponse | null) => {
      removeEventListener('message', recevoir)
      clearTimeout(minuterie)
      cadre.remove()
      repondre(reponse)
    }
    const recevoir = ({ source, origin, data }: MessageEvent) => {
      // Other frames and windows can post messages here too, and so can another run of this
      // function; the source ties a message to this frame.
      if (source !== cadre.contentWindow || origin !== location.origin) return
      if (data?.type === type) finir(data)
      if (data?.type !== 'avancement') return
      flashMessage((data as Avancement).ligne)
      // A sign of life grants the full delay again, so a long build may take longer than the delay
      // in total.
      clearTimeout(minuterie)
      minuterie = setTimeout(() => finir(null), delai)
    }
    let minuterie = setTimeout(() => finir(null), delai)
    // Listening starts before the frame is attached, because its page loads from that moment and
    // might speak at once.
    addEventListener('message', recevoir)
    document.body.append(cadre)
  })
}
