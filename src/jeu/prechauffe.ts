// Before the first title screen of a build, every map is visited once behind the loading screen, a page load each,
// so that the graphics driver has its shaders ready when the player gets there. It can be skipped, and it resumes.
import { isSoftware, rendererName } from '../shared/graphics-card'
import { readStoredJson, writeStoredText } from '../shared/storage'
import { translate } from './etat/langue'
import { coarsePointer, inDesktopApp, inMobileApp } from './etat/options'
import { disableSaving, gameAtChapter } from './etat/partie'
import { writeStoredJson } from './etat/stockage'
import { bouton } from './interface/libelles'
import type { GameState } from './types'

export interface PrewarmEntry {
  carte: string
  chapitre: number
}

export const PREWARM_MAPS: readonly PrewarmEntry[] = [
  { carte: 'ext-v3ts4y--the-fall', chapitre: 1 },
  { carte: 'ext-v3ts4y--scientists-on-site', chapitre: 2 },
  { carte: 'ext-elk-hollow', chapitre: 3 },
  { carte: 'int-meeting-hall', chapitre: 3 },
  { carte: 'int-deacons-house', chapitre: 3 },
  { carte: 'int-ashford-manor', chapitre: 4 },
  { carte: 'ext-v3ts4y--camp-overrun', chapitre: 5 },
  { carte: 'ext-elk-hollow--the-baptism', chapitre: 6 },
]
/** Seconds that the bar gives a map before any was timed, and after which a map is passed over. */
const PREWARM_BAR_SECONDS = 6
const PREWARM_MAP_TIMEOUT = 120
const MANETTE_MS = 100
const TOUCHES_LIBRES = ['F11', 'F12']

/** The run lies in the session's storage, where the page's head reads it too; how far it got, in the lasting one. */
const CLE_TOURNEE = 'vantorel.prechauffe'
const CLE_ETAT = 'vantorel.shaders'

interface PrewarmRun {
  liste: readonly PrewarmEntry[]
  i: number
  empreinte: string
  debut: number
  durees: { carte: string; ms: number }[]
  affiche?: { texte: string; compte: string; passer: string; part: number }
}

/** Where this module leaves the page for; tests look at it. */
export const sortie = { vers: (adresse: string) => location.replace(adresse) }

let parti = false

/** The map that this page load warms up, or null. */
export async function prewarmStep(params: URLSearchParams, titleDue: boolean): Promise<PrewarmEntry | null> {
  let run = params.has('prechauffe') ? lireTournee() : null
  const force = params.has('shaders')
  if (!run && titleDue && (force || inDesktopApp || inMobileApp)) run = await nouvelleTournee(force)
  const entry = run?.liste[run.i]
  if (!run || !entry) {
    ecrireTournee(null)
    return null
  }
  showPrewarmScreen(run)
  return entry
}

export function prewarmGame({ carte, chapitre }: PrewarmEntry): GameState {
  disableSaving()
  return { ...gameAtChapter(chapitre), carte, prechauffe: true }
}

/** This map is warm, or won't be: on to the next. */
export function prewarmNextMap(): void {
  if (parti) return
  const run = lireTournee()
  if (!run) {
    partir('titre')
    return
  }
  run.durees.push({ carte: run.liste[run.i].carte, ms: Math.round(performance.now()) })
  run.i++
  writeStoredJson(CLE_ETAT, { empreinte: run.empreinte, faites: run.i })
  if (run.i >= run.liste.length) {
    endPrewarmRun(run, false)
    return
  }
  if (run.affiche) Object.assign(run.affiche, avancement(run))
  ecrireTournee(run)
  remplir(run.i / run.liste.length, '0.2s linear')
  partir('prechauffe')
}

/** None without WebGL, where every map would only fail; nor unasked in software, where each takes minutes. */
async function nouvelleTournee(force: boolean): Promise<PrewarmRun | null> {
  const carte = carteGraphique()
  if (carte === null || (!force && isSoftware(carte))) return null
  const empreinte = await shaderFingerprint(carte)
  const garde = readStoredJson(CLE_ETAT, {}) as { empreinte?: string; faites?: number }
  const i = !force && garde.empreinte === empreinte && Number.isInteger(garde.faites) ? garde.faites! : 0
  if (i < PREWARM_MAPS.length) writeStoredJson(CLE_ETAT, { empreinte, faites: i })
  return { liste: PREWARM_MAPS, i, empreinte, debut: Date.now(), durees: [] }
}

function endPrewarmRun({ empreinte, liste, i, debut, durees }: PrewarmRun, skipped: boolean): void {
  if (parti) return
  const duree = Math.round((Date.now() - debut) / 1000)
  writeStoredJson(CLE_ETAT, { empreinte, faites: liste.length, ...(skipped && { passe: i }), duree, durees })
  ecrireTournee(null)
  partir('titre')
}

function partir(query: string): void {
  parti = true
  dropGpuContext()
  sortie.vers(`./jeu.html?${query}${tactileDemande() ? '&tactile' : ''}`)
}

// ----------------------------------------------------------------------------------------------- the screen

function showPrewarmScreen(run: PrewarmRun): void {
  const { i, liste, durees } = run
  const passer = tactileDemande() || coarsePointer ? translate('Passer') : translate('Échap : passer')
  const affiche = { texte: translate('Chargement des shaders…'), passer, ...avancement(run) }
  run.affiche = affiche
  ecrireTournee(run)
  applyPrewarmTexts(affiche)

  const attendu = durees.length
    ? durees.reduce((total, { ms }) => total + ms, 0) / durees.length / 1000
    : PREWARM_BAR_SECONDS
  remplir(i / liste.length, '0s')
  remplir((i + 0.94) / liste.length, `${attendu.toFixed(1)}s cubic-bezier(0.25, 0.6, 0.4, 1)`)

  const abandonner = () => endPrewarmRun(run, true)
  document.querySelector('.pc-passer')?.addEventListener('click', abandonner)
  const filtrer = (event: KeyboardEvent) => {
    if (TOUCHES_LIBRES.includes(event.key)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (event.key === 'Escape') abandonner()
  }
  addEventListener('keydown', filtrer, true)
  const guet = setInterval(() => {
    const boutons = (navigator.getGamepads?.() ?? []).flatMap(pad => [...(pad?.buttons.entries() ?? [])])
    const presses = boutons.filter(([, { pressed }]) => pressed).map(([numero]) => numero)
    if (presses.length)
      applyPrewarmTexts({ ...affiche, passer: translate('{b} : passer', { b: bouton('b') }) })
    if (!presses.includes(1)) return
    clearInterval(guet)
    abandonner()
  }, MANETTE_MS)
  setTimeout(() => {
    console.warn('préchargement : la carte ne vient pas, on passe', liste[i])
    prewarmNextMap()
  }, PREWARM_MAP_TIMEOUT * 1000)
}

function avancement({ i, liste }: PrewarmRun): { compte: string; part: number } {
  return { compte: `${i + 1} / ${liste.length}`, part: i / liste.length }
}

/** The style sheet shows them; the page's head does the same before any module has loaded. */
function applyPrewarmTexts({ part, ...textes }: NonNullable<PrewarmRun['affiche']>): void {
  const { classList, style } = document.documentElement
  classList.add('prechauffe')
  for (const [nom, texte] of Object.entries(textes)) style.setProperty(`--pc-${nom}`, JSON.stringify(texte))
  style.setProperty('--pc-part', String(part))
}

function remplir(part: number, transition: string): void {
  const plein = document.querySelector<HTMLElement>('.pc-barre i')
  if (!plein) return
  plein.style.transition = `transform ${transition}`
  plein.style.transform = `scaleX(${part})`
  // Reading the size starts the next move from here.
  void plein.offsetWidth
}

// ---------------------------------------------------------------------------------------------- the machine

/** Changes with whatever makes compiled shaders useless: the build, the browser, the graphics card. */
async function shaderFingerprint(carte: string): Promise<string> {
  const version = await fetch('./version.json', { cache: 'no-cache' })
    .then(reponse => reponse.json())
    .catch(() => null)
  return [version?.empreinte ?? new URL(import.meta.url).pathname, navigator.userAgent, carte].join(' | ')
}

function carteGraphique(): string | null {
  const gl = document.createElement('canvas').getContext('webgl2')
  if (!gl) return null
  const nom = rendererName(gl)
  gl.getExtension('WEBGL_lose_context')?.loseContext()
  return nom
}

function dropGpuContext(): void {
  try {
    const renderer = globalThis.__player?.vp.renderer
    renderer?.dispose()
    renderer?.forceContextLoss()
  } catch {
    // The page is leaving anyway.
  }
}

function tactileDemande(): boolean {
  return new URLSearchParams(location.search).has('tactile')
}

function lireTournee(): PrewarmRun | null {
  const run = readStoredJson(CLE_TOURNEE, null, 'session') as PrewarmRun | null
  return Array.isArray(run?.liste) && Array.isArray(run.durees) ? run : null
}

function ecrireTournee(run: PrewarmRun | null): void {
  // When the storage refuses, the next page goes to the title.
  writeStoredText(CLE_TOURNEE, run && JSON.stringify(run), 'session')
}
