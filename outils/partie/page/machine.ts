// The machine under the game, as the pilot wants it: frames only when he steps them, a clock that counts those
// frames, workers and files that are always in time, luck that doesn't depend on who came first, and a graphics card
// that costs nothing until a picture is wanted.
import type { PlayerApi } from '../../../src/engine/types'
import { type Generator, rngOf } from '../../../src/shared/random'
import { PATIENCE } from '../../navigateur.mjs'
import type { Reglages } from '../types'

/** Seconds of a frame. */
export const PAS = 1 / 20
/** Milliseconds that pass with each look at the clock: whoever spins until a time gets there. */
const TIC = 1e-4
/** Frames in a row: between two batches the browser lays the page out, which costs as much as a frame. */
const D_AFFILEE = 10
/** Milliseconds on the clock at the first frame, however long the loading took: a sum rounds by its size. */
const ORIGINE = 2 ** 20
/** Callers by which a draw is told from others: `between` is two of them. */
const APPELANTS = 3
const CLE_PAGES = 'pilote.pages'
const TRACES = ['drawArrays', 'drawElements', 'drawArraysInstanced', 'drawElementsInstanced'] as const

let maintenant: number | null = null
let images = 0
let dessin = false
/** What a frame has set going, and the next must find done. */
const commandes = new Set<unknown>()
let graine = ''
/** The luck of the frame, or the timer, that is running. */
let sort: Generator | null = null
const sorts = new Map<string, Generator>()
const minuter = setTimeout.bind(globalThis)
const aAfficher = new Map<number, FrameRequestCallback>()
let heureAffichee = 0
let apresImage = () => {}
let apresDessin = () => {}

export function preparerMachine({ carteGraphique, chauffe, hasard, mains }: Reglages): void {
  // Other draws on every page, or he would die the same death for ever.
  const pages = Number(sessionStorage.getItem(CLE_PAGES)) + 1
  sessionStorage.setItem(CLE_PAGES, String(pages))
  graine = `${hasard}:${pages}`
  Math.random = tirer
  const vraie = performance.now.bind(performance)
  performance.now = () => (maintenant === null ? vraie() : (maintenant += TIC))
  suivreOuvriers()
  suivreTaches()
  allumerSon()
  preterSouris()
  if (mains !== 'clavier') tenirAffichage()
  if (carteGraphique === 'tout') refuserCalcul()
  else couperTraces()
  if (carteGraphique === 'rien') couperShaders()
  let moteur: PlayerApi | undefined
  Object.defineProperty(globalThis, '__player', {
    get: () => moteur,
    set: (P: PlayerApi) => {
      moteur = P
      P.vp.renderer.setAnimationLoop(null)
      if (!chauffe) retenirDessin(P)
    },
  })
}

export const patienter = (ms: number) => new Promise(suite => minuter(suite, ms))

/** The page is leaving: Node hears of it by the loss of its question. */
export async function quitterLaPage(): Promise<never> {
  await patienter(PATIENCE)
  throw new Error('the game has stopped, and its page stays')
}

/** One frame of the game. Creatures plan their ways by the clock, so from the first one on it is the frames'. */
export async function image(): Promise<void> {
  const { vp } = globalThis.__player!
  if (commandes.size) await recevoir()
  const debut = ORIGINE + 1000 * PAS * images
  maintenant = debut
  avecSort(rngOf(`${graine}:${images}`), () => {
    heureAffichee = debut
    rafraichir()
    apresImage()
    vp.onFrame!(PAS, debut / 1000)
  })
  // What drawing does on the side, and the next frame reads. From the scene itself, it would move the map too.
  for (const objet of vp.scene.children) objet.updateMatrixWorld()
  if (++images % D_AFFILEE === 0) await ceder()
  if (commandes.size) await recevoir()
  maintenant = debut + 500 * PAS
}

/** What was set going and isn't done yet. */
async function recevoir(): Promise<void> {
  for (const fin = Date.now() + PATIENCE; commandes.size; await patienter(2))
    if (Date.now() > fin) throw new Error(`${commandes.size} of the game's workers and files never come`)
}

function avecSort(sien: Generator, tache: () => void): void {
  sort = sien
  try {
    tache()
  } finally {
    sort = null
  }
}

/** Between frames, loading, timers and music draw in whatever order they come: each place in the code has its own luck. */
function tirer(): number {
  if (sort) return sort()
  const { prepareStackTrace, stackTraceLimit } = Error
  const trace = { stack: '' }
  Error.stackTraceLimit = APPELANTS
  Error.prepareStackTrace = (_erreur, appels) => appels.map(appel => appel.getPosition()).join()
  Error.captureStackTrace(trace, tirer)
  const lieu = trace.stack
  Object.assign(Error, { prepareStackTrace, stackTraceLimit })
  if (!sorts.has(lieu)) sorts.set(lieu, rngOf(`${graine}:${lieu}`))
  return sorts.get(lieu)!()
}

/** A frame of the display alone, in no time: the pad is read, the touch controls show or hide. */
export function rafraichir(): void {
  const rappels = [...aAfficher.values()]
  aAfficher.clear()
  for (const rappel of rappels) rappel(heureAffichee)
}

/** Called once the display has had its share of a frame. */
export function apresChaqueImage(rappel: () => void): void {
  apresImage = rappel
}

export function dessiner(): void {
  dessin = true
  try {
    globalThis.__player!.focus.render()
    apresDessin()
  } finally {
    dessin = false
  }
}

/** Called with each picture, while it can still be read back. */
export function apresChaqueDessin(rappel: () => void): void {
  apresDessin = rappel
}

const canal = new MessageChannel()

/** Lets timers, workers and promises have their turn, without a timer's least delay. */
function ceder(): Promise<unknown> {
  return new Promise(suite => {
    canal.port1.onmessage = suite
    canal.port2.postMessage(null)
  })
}

/** Pad and touch controls run on the display's frames: from the game's first frame on, those are the pilot's too. */
function tenirAffichage(): void {
  const demander = requestAnimationFrame.bind(window)
  window.cancelAnimationFrame = numero => aAfficher.delete(numero)
  window.requestAnimationFrame = rappel => {
    const numero = demander(temps => maintenant === null && aAfficher.delete(numero) && rappel(temps))
    aAfficher.set(numero, rappel)
    return numero
  }
}

/** The finished image wraps `render` later on: every wrapper gets the same gate. */
function retenirDessin({ focus, vp }: PlayerApi): void {
  let rendre = focus.render
  Object.defineProperty(focus, 'render', {
    get: () => {
      const actuel = rendre
      return () => dessin && actuel.call(focus)
    },
    set: autre => {
      rendre = autre
    },
  })
  vp.renderer.compile = () => new Set()
  focus.prechauffer = async () => focus.lancer()
}

/** A worker's answer bears the id of its order. */
function suivreOuvriers(): void {
  globalThis.Worker = class extends Worker {
    private readonly siennes = new Map<unknown, object>()

    constructor(...args: ConstructorParameters<typeof Worker>) {
      super(...args)
      this.addEventListener('message', ({ data }) => commandes.delete(this.siennes.get(data?.id)))
    }

    override postMessage(message: { id?: unknown }, suite?: Transferable[] | StructuredSerializeOptions) {
      if (message?.id !== undefined) {
        this.siennes.set(message.id, message)
        commandes.add(message)
      }
      super.postMessage(message, suite as Transferable[])
    }

    override terminate(): void {
      for (const commande of this.siennes.values()) commandes.delete(commande)
      super.terminate()
    }
  }
}

/** The next frame waits for this. */
export function suivre<T>(attente: Promise<T>): Promise<T> {
  commandes.add(attente)
  return attente.finally(() => commandes.delete(attente))
}

/** Files that are asked for, and work that is only put off to a task of its own. */
function suivreTaches(): void {
  const { fetch } = globalThis
  const { json } = Response.prototype
  globalThis.fetch = (...args) => suivre(fetch(...args))
  Response.prototype.json = function (this: Response) {
    return suivre(json.call(this))
  }
  // What waits for the real clock only shows or sounds, and a sound may draw for every sample.
  const fortuit = rngOf(graine)
  const remettre = (tache: () => void, ms?: number) => {
    if (ms) return minuter(() => avecSort(fortuit, tache), ms)
    const minuterie = minuter(tache)
    suivre(patienter(0))
    return minuterie
  }
  Object.assign(globalThis, { setTimeout: remettre })
}

/** Sounds draw their luck only once the card runs, which it would start to when it pleases. */
function allumerSon(): void {
  Object.defineProperty(BaseAudioContext.prototype, 'state', { get: () => 'running' })
}

/** A browser without a window grants the mouse when it pleases; this one always does, at once. */
function preterSouris(): void {
  let tenant: Element | null = null
  const donner = (element: Element | null) => {
    if (element === tenant) return
    tenant = element
    queueMicrotask(() => document.dispatchEvent(new Event('pointerlockchange')))
  }
  Object.defineProperty(document, 'pointerLockElement', { get: () => tenant })
  document.exitPointerLock = () => donner(null)
  Element.prototype.requestPointerLock = async function (this: Element) {
    donner(this)
  }
}

/** Rain, leaves and cloth then move on the processor, and the card rests between two pictures. */
function refuserCalcul(): void {
  const gl = WebGL2RenderingContext.prototype
  const { getParameter } = gl
  gl.getParameter = function (this: WebGL2RenderingContext, quoi: number) {
    return quoi === gl.MAX_TRANSFORM_FEEDBACK_SEPARATE_ATTRIBS ? 0 : getParameter.call(this, quoi)
  }
}

const rien = () => {}

/** In software it is the first draw with a program that takes the seconds. */
function couperTraces(): void {
  const gl = WebGL2RenderingContext.prototype
  for (const nom of [...TRACES, 'clear', 'blitFramebuffer', 'generateMipmap'] as const) gl[nom] = rien
  // Nor need the browser put the page's layers together.
  addEventListener('DOMContentLoaded', () => document.documentElement.style.setProperty('opacity', '0'))
}

/** Every program links, and has neither uniforms nor attributes. */
function couperShaders(): void {
  const gl = WebGL2RenderingContext.prototype
  const muets = ['compileShader', 'linkProgram', 'useProgram', 'uniformBlockBinding'] as const
  for (const nom of [...muets, 'beginTransformFeedback', 'endTransformFeedback'] as const) gl[nom] = rien
  gl.getProgramParameter = (_programme, quoi) =>
    quoi === gl.ACTIVE_UNIFORMS || quoi === gl.ACTIVE_ATTRIBUTES ? 0 : true
  gl.getShaderParameter = () => true
  gl.getProgramInfoLog = gl.getShaderInfoLog = () => ''
  gl.getUniformLocation = () => null
}
