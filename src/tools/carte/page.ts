// The map editor's page: wires its controls, opens a map, and runs the frames.
import { AVEC_PROJET } from '../client'
import { parId } from '../elements'
import { reprendreVisite, writeLocalCopy } from './copie-locale'
import { noterGeste, redoMap, showMap, undoMap } from './document'
import { brancherClavier } from './edition/clavier'
import { brancherSouris, tenirPinceau } from './edition/souris'
import { ecouter, entreeDe, etat, perime, requestRedraw } from './etat'
import {
  NOUVEL_EVENEMENT,
  renderEventSelector,
  renderMapInfo,
  renderMapSelector,
  updateStatusLine,
} from './panneau/barres'
import { renderFloorBar } from './panneau/etages'
import { renderLayerToggles, renderToolPalette } from './panneau/palette'
import { rafraichirEvenements, renderPropertyPanel } from './panneau/proprietes'
import { createMapDialog, importMapFile } from './projet/creation'
import { envoyerDemande, openRequestDialog, requestReview } from './projet/demandes'
import { createEventDialog } from './projet/evenements'
import { approveMap, downloadMapsGlb, interiorClosure } from './projet/exports'
import {
  downloadMapJson,
  openParentMap,
  openProjectMap,
  ouvrir,
  ouvrirVue3d,
  saveMap,
} from './projet/fichiers'
import { openMapManager, renderMapManager } from './projet/gestionnaire'
import { openJournal, renderJournal } from './projet/journal'
import { loadMapList } from './projet/liste'
import { pollProject, reloadFromProject } from './projet/veille'
import { drawMap } from './toile/dessin'
import { fitCanvas } from './toile/vue'

/**
 * Startup runs from top to bottom with awaits between the steps: views and controls are bound
 * first, then the last visit is taken up and shown, the frame loop starts, and only then is the
 * project asked what it holds. Everything shares `etat`. The views don't get called by the
 * commands here but listen to topics ('carte', 'panneau', 'statut', 'liste'), and the canvas is
 * drawn by the frame loop when `perime.dessin` says so.
 */
const VEILLE = 5000
/**
 * In seconds. After frames have paused for 3 s, as in a hidden tab, the brush still gets a step of
 * 0.05 and not of 3.
 */
const PLUS_LONG_PAS = 0.05

const toile = parId<HTMLCanvasElement>('toile')
const ctx = toile.getContext('2d', { alpha: false })!
const selecteurDeFichier = parId<HTMLInputElement>('fichier')

/** By the id of their button. */
const COMMANDES: Record<string, () => unknown> = {
  parent: openParentMap,
  gerer: openMapManager,
  exterieur: () => createMapDialog('exterieur'),
  interieur: () => createMapDialog('interieur'),
  annuler: undoMap,
  retablir: redoMap,
  enregistrer: saveMap,
  vue3d: ouvrirVue3d,
  demander: openRequestDialog,
  'demande-envoyer': envoyerDemande,
  reviser: requestReview,
  approuver: approveMap,
  'export-json': downloadMapJson,
  'export-glb': () => downloadMapsGlb([etat.map.id]),
  'export-tout': async () => downloadMapsGlb(await interiorClosure(etat.map.id)),
  'journal-ouvrir': openJournal,
  'journal-toutes': renderJournal,
  importer: () => selecteurDeFichier.click(),
  'gestion-importer': () => selecteurDeFichier.click(),
}

let precedente: number | undefined

/**
 * The next frame is asked for first, so an exception in the brush or the drawing doesn't end the
 * loop. Timestamps are in milliseconds: 1000 then 1020 give a step of 0.02 s. The first frame has
 * no predecessor and takes 0.016.
 */
function editorFrame(instant: number): void {
  requestAnimationFrame(editorFrame)
  tenirPinceau(precedente === undefined ? 0.016 : Math.min(PLUS_LONG_PAS, (instant - precedente) / 1000))
  precedente = instant
  if (perime.dessin) drawMap(ctx)
}

function brancherVues(): void {
  const selecteurs = [renderMapSelector, renderEventSelector]
  ecouter(
    'carte',
    renderMapInfo,
    ...selecteurs,
    renderToolPalette,
    renderFloorBar,
    renderPropertyPanel,
    renderLayerToggles,
    updateStatusLine,
  )
  ecouter('panneau', renderPropertyPanel)
  ecouter('statut', updateStatusLine)
  // News of the list refills only the events section of the panel, so a field in which somebody
  // types stays in place.
  ecouter('liste', ...selecteurs, rafraichirEvenements)
  new ResizeObserver(() => fitCanvas(toile)).observe(toile.parentElement!)
}

function brancherCommandes(): void {
  // The wrapper keeps the click event from reaching a command as its first argument.
  for (const [id, commande] of Object.entries(COMMANDES))
    parId(id).addEventListener('click', () => commande())
  for (const liste of ['cartes', 'moments'].map(parId<HTMLSelectElement>)) {
    // '+' is an entry but not a map, so the selector is drawn again to show the open map before
    // the dialog comes up.
    liste.onchange = () => {
      const choisie = liste.value
      liste.blur()
      if (choisie !== NOUVEL_EVENEMENT) return openProjectMap(choisie)
      renderEventSelector()
      return createEventDialog()
    }
  }
  selecteurDeFichier.onchange = async () => {
    const fichier = selecteurDeFichier.files?.[0]
    // Emptied so that choosing the same file again still fires `change`; the file is taken out
    // beforehand, since this clears the list.
    selecteurDeFichier.value = ''
    if (fichier) await importMapFile(fichier)
    await renderMapManager()
  }
  addEventListener('click', ({ target }) => {
    const menu = parId('menu-export')
    // A click on the export button flips the menu; a click anywhere else hides it.
    menu.hidden = target !== parId('exporter') || !menu.hidden
    if (target instanceof Element && target.matches('.fermer')) target.closest('dialog')?.close()
  })
  // In the capture phase, so the gesture is noted before the target's own handlers run, even if
  // one stops the event.
  for (const geste of ['keydown', 'pointerdown']) addEventListener(geste, noterGeste, true)
  addEventListener('beforeunload', evenement => {
    if (!etat.dirty) return
    writeLocalCopy()
    evenement.preventDefault()
  })
}

/** `ailleurs`: the map of the last visit, when another window works on it. This one shows what the project has. */
async function rejoindreProjet(ailleurs: string | null): Promise<void> {
  // The list has to be there before `entreeDe` can find the open map in it.
  await loadMapList()
  // The address wins over the last visit. If neither names another map, the open one is reloaded
  // from the project, unless it has unsaved changes.
  const demandee = new URLSearchParams(location.search).get('carte') ?? ailleurs
  const ouverte = entreeDe(etat.fileId)
  if (demandee && demandee !== etat.fileId) await ouvrir(demandee)
  else if (ouverte && !etat.dirty) await reloadFromProject(ouverte.updated, true)
}

brancherVues()
brancherCommandes()
brancherSouris(toile)
brancherClavier(toile)
parId('sans-projet').hidden = AVEC_PROJET
// Text on a canvas isn't redrawn when its font arrives, hence the wait. `allSettled` lets the page
// go on if a font fails.
await Promise.allSettled([document.fonts.load('14px Pictogrammes', '🌲'), document.fonts.ready])
fitCanvas(toile)
const ailleurs = await reprendreVisite()
showMap(true)
requestAnimationFrame(editorFrame)
Object.assign(window, { __carte: etat })
await rejoindreProjet(ailleurs)
// In milliseconds, and only started once the first exchange with the project is over.
setInterval(pollProject, VEILLE)
requestRedraw()
// The loop's own frame was asked for earlier and so runs before this one: the mark appears after
// the requested drawing.
requestAnimationFrame(() => {
  document.documentElement.dataset.pret = ''
})
