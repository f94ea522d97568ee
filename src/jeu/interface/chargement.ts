// The layer that covers every page load, with the seal or first with the door just passed, and the waits that hold it
// there until a map's first frame is ready.

import type { PlayerApi } from '../../engine/types'
import { markForTranslation, translate } from '../etat/langue'
import { readOptions } from '../etat/options'
import { takeDoorHandOff } from '../porte/description'
import { startDoorTransition } from '../porte/porte-anim'
import type { DoorTransition, GameOptions, Moteur } from '../types'
import { bloc, libererSouris, makeElement, touche } from './elements'
import { releaseShaders } from './liberer'
import { drawLoadingPicture } from './pellicule'
import { loadingPixelSize } from './sceau'

const MS = { porte: 1000, moteur: 150, gens: 60, image: 120, manette: 100, fondu: 800 }
/** Seconds after which a wait stops holding the page. */
const PATIENCE = 25

/** Why the engine may not start, as it says it; a name in quotation marks is `{nom}`. */
const PANNES = [
  markForTranslation('carte « {nom} » introuvable'),
  markForTranslation('carte abîmée : le champ « {nom} » est invalide'),
  markForTranslation("ce fichier n'est pas une carte Vantorel"),
  markForTranslation('la fiche de Dada est introuvable'),
]

let dessin: { toile: HTMLCanvasElement; film: HTMLElement; cle: string } | null = null
let porte: DoorTransition | null = null
let options: GameOptions | null = null
let thawRendering: (() => void) | null = null
let visible: Promise<void> | null = null
let parti = false
/** The one button of a start that has failed. */
let issue: HTMLElement | null = null

const couche = () => document.getElementById('chargement')
const classesRacine = () => document.documentElement.classList
const delai = (ms: number) => new Promise<void>(fini => setTimeout(fini, ms))

// ------------------------------------------------------------------------------------------------ the layer

export function startLoadingScreen(): void {
  const element = couche()
  if (!element || dessin || porte) return
  const passee = takeDoorHandOff()
  classesRacine().toggle('porte', !!passee)
  if (passee) {
    porte = startDoorTransition(element, passee)
    porte.fin.then(jouee => jouee || oublierPorte())
  }
  // Under the door as well, which uncovers it when the map takes longer.
  dessin = { toile: makeElement('canvas', 'fond'), film: bloc('film'), cle: '' }
  element.append(dessin.toile, dessin.film)
  element.classList.add('toile')
  drawLoadingScreen()
  addEventListener('resize', () => element.hidden || drawLoadingScreen())
  // First in line: a session or a title that never got ready would hold every key back.
  addEventListener(
    'keydown',
    event => {
      if (!issue?.isConnected) return
      event.stopImmediatePropagation()
      issue.focus()
    },
    true,
  )
  addEventListener('vantorel-options', ({ detail }) => {
    options = detail
    drawLoadingScreen()
  })
}

function drawLoadingScreen(): void {
  if (!dessin) return
  options ??= readOptions()
  const cle = [innerWidth, innerHeight, loadingPixelSize(options), options.tramage].join()
  if (cle === dessin.cle) return
  dessin.cle = cle
  drawLoadingPicture(dessin.toile, dessin.film, options)
}

function oublierPorte(): void {
  porte?.liberer()
  porte = null
  classesRacine().remove('porte')
  couche()?.classList.remove('noir')
}

/** Just before the page leaves. */
export function showLoading(): void {
  const element = couche()
  if (!element) return
  oublierPorte()
  element.hidden = false
  // Reading the size lets it fade in from where it is.
  void element.offsetWidth
  element.classList.remove('fini')
  if (dessin) drawLoadingScreen()
  else startLoadingScreen()
}

/** Loads the game's page anew with this query. No way leads back to the map that is left, which knows nothing of the rest. */
export async function loadPage(query: string): Promise<void> {
  if (parti) return
  parti = true
  const tactile = new URLSearchParams(location.search).has('tactile') ? '&tactile' : ''
  await releaseShaders(globalThis.__player).catch(error => console.warn('départ', error))
  location.replace(`./jeu.html?${query}${tactile}`)
}

/** The same, under the loading screen. */
export function leaveFor(query: string): void {
  showLoading()
  loadPage(query)
}

/** Ends as the fade begins. */
export async function finishLoading(): Promise<void> {
  const element = couche()
  if (!element || element.classList.contains('fini') || 'fin' in element.dataset) return
  globalThis.__chargement = { ...globalThis.__chargement, pret: performance.now() }
  element.dataset.fin = ''
  await porte?.fin
  delete element.dataset.fin
  // The map comes straight out of the dark.
  if (porte?.noire) element.classList.add('noir')
  element.classList.add('fini')
  setTimeout(() => {
    if (!element.classList.contains('fini')) return
    element.hidden = true
    oublierPorte()
    document.documentElement.dataset.pret = ''
  }, MS.fondu)
}

/** The game can't start: says why, in place of a wait without end. */
export function showStartFailure(error: unknown): void {
  const element = couche()
  if (!element) return
  showLoading()
  libererSouris()
  const message = traduirePanne(error instanceof Error ? error.message : String(error))
  const retour = touche(translate('Retour au titre'), () => leaveFor('titre'))
  element.append(bloc('echec', makeElement('p', null, translate('Erreur : {message}', { message })), retour))
  issue = retour
  retour.focus()
  presserALaManette(retour)
  document.documentElement.dataset.pret = ''
}

function traduirePanne(message: string): string {
  const nom = /« (.*) »/.exec(message)?.[1] ?? ''
  const panne = PANNES.find(modele => modele.split('{nom}').join(nom) === message)
  return panne ? translate(panne, { nom }) : translate(message)
}

/** Without a game, nobody else reads the pad. A button that is still down from the page before doesn't count. */
function presserALaManette(bouton: HTMLElement): void {
  let avant = true
  const guet = setInterval(() => {
    const presse = (navigator.getGamepads?.() ?? []).some(pad => pad?.buttons[0]?.pressed)
    if (presse && !avant) bouton.click()
    if (!bouton.isConnected) clearInterval(guet)
    avant = presse
  }, MS.manette)
}

// ------------------------------------------------------------------------------------------------ the waits

export const doorStarted = async (): Promise<void> => porte?.demarre
/** Building the map blocks the page: a door that isn't on the screen by then would never be seen. */
export const doorShown = async (): Promise<unknown> => porte && Promise.race([porte.montree, delai(MS.porte)])
/** The moment of the door's animation from which the map may draw behind it. */
export const doorVisible = async (): Promise<void> => porte?.visible

/** Until Dada and the map stand and the engine's frame runs. Fails with what the engine's loading line reports. */
export async function waitForEngine(): Promise<Moteur> {
  for (;;) {
    const player = globalThis.__player
    if (player?.world && player.dada && player.vp.onFrame) return player as Moteur
    const panne = document.querySelector('#loading.erreur')
    if (panne) throw new Error(panne.textContent.replace(/^Erreur : /, ''))
    await delai(MS.moteur)
  }
}

/** Nothing moves or is drawn behind the layer until `waitUntilReady`. */
export function freezeRendering(player?: PlayerApi): void {
  const vp = player?.vp
  if (!vp) return
  const { frame } = vp
  vp.frame = () => {}
  // Each question about a shader waits for the graphics card: they are asked once all are there.
  vp.renderer.debug.checkShaderErrors = false
  thawRendering = () => {
    vp.frame = frame
    thawRendering = null
    reportBrokenShaders(vp)
  }
}

function reportBrokenShaders({ renderer }: PlayerApi['vp']): void {
  renderer.debug.checkShaderErrors = true
  const gl = renderer.getContext()
  for (const { name, program } of renderer.info.programs ?? []) {
    const linked = program as WebGLProgram
    if (gl.getProgramParameter(linked, gl.LINK_STATUS) !== false) continue
    console.error('shader', name, gl.getProgramInfoLog(linked))
  }
}

/** Starts compiling the scene's shaders, once, as soon as that can't make the door's animation stutter. */
export function onVisible({ state, vp, focus }: PlayerApi): Promise<void> {
  visible ??= doorVisible().then(() => {
    // The guns' flash counts among the lights that the shaders are made for.
    const light = Object.values(state.guns)[0]?.light
    if (light && !light.parent) vp.scene.add(light)
    focus.lancer()
  })
  return visible
}

export async function waitForPeople({ state }: PlayerApi, cap = PATIENCE): Promise<void> {
  const fin = performance.now() + cap * 1000
  while (state.people && !state.people.ready && performance.now() < fin) await delai(MS.gens)
}

/** The last wait before the layer may fade. */
export async function waitUntilReady(player: PlayerApi, cap = PATIENCE): Promise<void> {
  await waitForPeople(player, cap)
  await doorVisible()
  await visible
  await Promise.race([chauffer(player), delai(cap * 1000)])
  thawRendering?.()
  for (let i = 0; i < 3; i++) await Promise.race([new Promise(requestAnimationFrame), delai(MS.image)])
}

function chauffer(player: PlayerApi): Promise<void> {
  const compiler = () => player.focus.prechauffer()
  if (!globalThis.__chauffeAuJeu) return compiler()
  globalThis.__chauffeAuJeu = false
  return player.warmUp(compiler)
}
