// The library page: one job a load, for the map editor that holds it in a hidden frame, and for nobody else.
import '../../socle'
import { setRenderMode } from '../../world/models/catalog'
import { parId } from '../elements'
import { approveToLibrary, exportMapsGlb } from './travaux'
import type { Avancement } from './types'

const parametres = new URLSearchParams(location.search)

function noter(ligne: string): void {
  parId('journal').append(`\n${ligne}`)
  if (estChezSoi()) parent.postMessage({ type: 'avancement', ligne } satisfies Avancement, location.origin)
}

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
    await approveToLibrary(
      { carte, version, maps: enIds(parametres.get('maps') ?? carte), depuis: parametres.get('depuis') },
      noter,
    ),
    location.origin,
  )
}

if (estChezSoi()) await travailler()
else
  noter(
    "Rien n'est écrit : cette page travaille pour l'éditeur de cartes (« ✔ Approuver », « Exporter ▾ »), avec le serveur de cartes.",
  )
document.documentElement.dataset.pret = ''
