// The library page: one job a load, for the map editor that holds it in a hidden frame, and for nobody else.
import '../../socle'
import { setRenderMode } from '../../world/models/catalog'
import { parId } from '../elements'
import { approveToLibrary, exportMapsGlb } from './travaux'

const parametres = new URLSearchParams(location.search)

const noter = (ligne: string): void => parId('journal').append(`\n${ligne}`)

const enIds = (texte: string): string[] => texte.split(',').filter(Boolean)

/** A mere link or a foreign page must not make this one write into the project. */
function estChezSoi(): boolean {
  try {
    return parent !== window && parent.location.origin === location.origin
  } catch {
    return false
  }
}

async function travailler(): Promise<void> {
  setRenderMode('final')
  const aTelecharger = parametres.get('telecharger')
  if (aTelecharger !== null) {
    const reponse = await exportMapsGlb(enIds(aTelecharger), noter)
    parent.postMessage(
      reponse,
      location.origin,
      reponse.files.map(fichier => fichier.buffer),
    )
    return
  }
  const carte = parametres.get('carte') ?? ''
  const version = Number(parametres.get('version')) || 1
  parent.postMessage(
    await approveToLibrary(carte, version, enIds(parametres.get('maps') ?? carte), noter),
    location.origin,
  )
}

if (estChezSoi()) await travailler()
else
  noter(
    "Rien n'est écrit : cette page travaille pour l'éditeur de cartes (« ✔ Approuver », « Exporter ▾ »), avec le serveur de cartes.",
  )
document.documentElement.dataset.pret = ''
