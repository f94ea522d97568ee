// The boot of the game's page, which is loaded anew for the title and for every visit to a map. It covers the
// screen, reads the address and rewrites it so that a reload comes back here, then starts the engine and its owner.

import { partieVoulue, titreVoulu } from './depart'
import { bindTranslatedText, loadLanguage, markForTranslation } from './etat/langue'
import { saveCurrentGame } from './etat/partie'
import {
  doorShown,
  doorStarted,
  doorVisible,
  freezeRendering,
  showStartFailure,
  startLoadingScreen,
  waitForEngine,
} from './interface/chargement'
import { makeElement } from './interface/elements'
import { restoreWindow } from './interface/fenetre'
import { type PrewarmEntry, prewarmGame, prewarmNextMap, prewarmStep } from './prechauffe'
import type { GameState } from './types'

/** The clearing with the meteorite. */
const DECOR_DU_TITRE = 'ext-v3ts4y'

const params = new URLSearchParams(location.search)

let socle: Promise<unknown>

/** `charge` is what every page stands on: all there is to build takes its time, and the screen is covered without it. */
export async function amorcer(charge: Promise<unknown>): Promise<void> {
  socle = charge
  tenirLaPage()
  restoreWindow()
  startLoadingScreen()
  await Promise.all([loadLanguage(), doorStarted()])
  globalThis.__attenteRendu = doorVisible
  globalThis.__attenteBatir = doorShown
  avertirDuPortrait()

  const titre = titreVoulu(params)
  const aChauffer = await prewarmStep(params, titre)
  if (aChauffer) await chauffer(aChauffer)
  else if (titre) await tenter('titre', montrerTitre)
  else await tenter('jeu', async () => jouer(await partieVoulue(params, revenue())))
}

/** One map that fails keeps nobody from the others, nor from the title. */
async function chauffer(entry: PrewarmEntry): Promise<void> {
  try {
    await jouer(prewarmGame(entry), '&prechauffe')
  } catch (error) {
    console.error('préchargement', entry.carte, error)
    prewarmNextMap()
  }
}

/** The browser's own ways back: none may bring up an old state of the game, or leave it in the middle of a fight. */
function tenirLaPage(): void {
  addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
  // The mouse's side buttons are "back" and "forward".
  for (const type of ['mousedown', 'mouseup'] as const)
    addEventListener(type, event => event.button > 2 && event.preventDefault(), true)
}

function revenue(): boolean {
  const [visite] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return ['reload', 'back_forward'].includes(visite?.type)
}

async function tenter(label: string, depart: () => Promise<void>): Promise<void> {
  try {
    await depart()
  } catch (error) {
    console.error(label, error)
    showStartFailure(error)
  }
}

/** The engine takes its map from the address. */
async function lancerMoteur(carte: string, suite: string): Promise<void> {
  const tactile = params.has('tactile') ? '&tactile' : ''
  history.replaceState(null, '', `?carte=${encodeURIComponent(carte)}${suite}${tactile}`)
  await socle
  await import('../engine/main')
}

async function montrerTitre(): Promise<void> {
  // No shot is fired on the title: the engine is spared its warm-up, and draws nothing behind the loading screen.
  globalThis.__chauffeAuJeu = true
  await lancerMoteur(DECOR_DU_TITRE, '&titre')
  freezeRendering(globalThis.__player)
  await waitForEngine()
  globalThis.__chauffeAuJeu = false
  const { Titre } = await import('./titre')
  await new Titre().attach()
}

async function jouer(partie: GameState, suite = ''): Promise<void> {
  saveCurrentGame(partie)
  globalThis.__chauffeAuJeu = true
  await lancerMoteur(partie.carte, suite)
  freezeRendering(globalThis.__player)
  const { Jeu } = await import('./session')
  await new Jeu(partie).attach()
}

/** The style sheet shows it on a phone that is held upright. */
function avertirDuPortrait(): void {
  const avis = document.body.appendChild(makeElement('div'))
  avis.id = 'portrait'
  bindTranslatedText(avis)
  avis.textContent = markForTranslation('Tourne ton téléphone à l’horizontale')
}
