// The machine under the game, as the pilot wants it: frames only when he steps them, a clock that counts those
// frames, workers that are always in time, and a graphics card that costs nothing until a picture is wanted.
import type { PlayerApi } from '../../../src/engine/types'
import { rngOf } from '../../../src/shared/random'
import type { Reglages } from '../types'

/** Seconds of a frame. */
export const PAS = 1 / 20
/** Milliseconds that pass with each look at the clock: whoever spins until a time gets there. */
const TIC = 1e-4
/** Frames in a row: between two batches the browser lays the page out, which costs as much as a frame. */
const D_AFFILEE = 10
const CLE_PAGES = 'pilote.pages'
const TRACES = ['drawArrays', 'drawElements', 'drawArraysInstanced', 'drawElementsInstanced'] as const

let maintenant: number | null = null
let images = 0
let dessin = false
const commandes = new Set<unknown>()

export function preparerMachine({ carteGraphique, chauffe, hasard }: Reglages): void {
  // Other draws on every page, or he would die the same death for ever.
  const pages = Number(sessionStorage.getItem(CLE_PAGES)) + 1
  sessionStorage.setItem(CLE_PAGES, String(pages))
  Math.random = rngOf(`${hasard}:${pages}`)
  const vraie = performance.now.bind(performance)
  performance.now = () => (maintenant === null ? vraie() : (maintenant += TIC))
  suivreOuvriers()
  preterSouris()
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

export const patienter = (ms: number) => new Promise(suite => setTimeout(suite, ms))

/** One frame of the game. Creatures plan their ways by the clock, so from the first one on it is the frames'. */
export async function image(): Promise<void> {
  const { vp } = globalThis.__player!
  maintenant = (maintenant ?? performance.now()) + 1000 * PAS
  vp.onFrame!(PAS, maintenant / 1000)
  // What drawing does on the side, and the next frame reads. From the scene itself, it would move the map too.
  for (const objet of vp.scene.children) objet.updateMatrixWorld()
  if (++images % D_AFFILEE === 0) await ceder()
  while (commandes.size) await patienter(5)
}

export function dessiner(): void {
  dessin = true
  try {
    globalThis.__player!.focus.render()
  } finally {
    dessin = false
  }
}

const canal = new MessageChannel()

/** Lets timers, workers and promises have their turn, without a timer's least delay. */
function ceder(): Promise<unknown> {
  return new Promise(suite => {
    canal.port1.onmessage = suite
    canal.port2.postMessage(null)
  })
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
