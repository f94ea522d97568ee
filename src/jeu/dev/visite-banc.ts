// A visit to one of the game's maps for the benchmarks: the game's own page in a tiny frame, stepped by hand.
// Shaders are compiled and every command is sent, but nothing is traced: what is left is the time of the script.
import type { Mesure } from '../../shared/banc'
import type { Jeu, Moteur } from '../types'

export const PAS = 1 / 60
/** Milliseconds. Only what hangs takes that long, however busy the machine. */
const DELAI = 600_000

/** What the built-in graphics of a laptop draw sixty times a second. */
const TRIANGLES = 1_500_000
/** Frames after which every mirror and every shadow had its turns. */
const TOURS = 24

type Fenetre = Window & typeof globalThis & { gc?: () => void }

export const patienter = (ms = 0) => new Promise(suite => setTimeout(suite, ms))

export class Visite {
  /** Milliseconds from the page's start at which each stage of its loading ended. */
  readonly etapes = new Map<string, number>()
  /** Every program that the page has linked, in order. */
  readonly programmes: WebGLProgram[] = []
  /** How many of them behind the loading screen. */
  chauffes = 0
  /** What was sent to be drawn since it was last set to 0, shadows and mirrors with it. */
  readonly traces = { appels: 0, triangles: 0 }
  private temps = 0
  private readonly pixel = new Uint8Array(4)

  private constructor(readonly page: Fenetre) {}

  static async ouvrir(adresse: string): Promise<Visite> {
    const cadre = document.createElement('iframe')
    cadre.style.cssText = 'width: 64px; height: 36px; border: 0; opacity: 0'
    cadre.src = `./jeu.html?${adresse}`
    document.body.append(cadre)
    // The page will keep the window of the empty frame, and with it what is changed here.
    const visite = new Visite(cadre.contentWindow as Fenetre)
    visite.epierCarteGraphique()
    visite.epierChargement()
    for (const fin = performance.now() + DELAI; !visite.etapes.has('first frames'); await patienter(100)) {
      const echec = cadre.contentDocument?.querySelector('#chargement .echec')
      if (echec || performance.now() > fin) throw new Error(`${adresse}: ${echec?.textContent ?? 'too long'}`)
    }
    visite.P.vp.renderer.setAnimationLoop(null)
    visite.P.life.setInvincible(true)
    return visite
  }

  get P(): Moteur {
    return this.page.__player as Moteur
  }

  get jeu(): Jeu {
    return this.page.__jeu!
  }

  /** A frame of the game without its picture. */
  avancer(pas = PAS): void {
    this.temps += pas
    this.P.vp.onFrame!(pas, this.temps)
  }

  readonly image = (): void => {
    this.avancer()
    this.P.focus.render()
  }

  /** Milliseconds of a call. A full queue of commands would make it wait: that is emptied first. */
  chrono(appel: () => void): number {
    const gl = this.P.vp.renderer.getContext()
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, this.pixel)
    const debut = performance.now()
    appel()
    return performance.now() - debut
  }

  /** Bytes in use, with the garbage. */
  tas(): number {
    return (performance as Performance & { memory?: { usedJSHeapSize: number } }).memory?.usedJSHeapSize ?? 0
  }

  /** Whoever speaks to Dada stops the world: he doesn't listen. */
  async passerLesTextes(): Promise<void> {
    for (let i = 0; i < 200 && (this.jeu.ui.open || this.jeu.cine); i++) {
      for (const type of ['keydown', 'keyup'])
        this.page.document.body.dispatchEvent(new this.page.KeyboardEvent(type, { key: 'e', bubbles: true }))
      for (let n = 0; n < 5; n++) this.avancer(0.1)
      await patienter(20)
    }
  }

  /** Until the groups round him have come, the shadows are kept and the code is warm. */
  async seCalmer(): Promise<void> {
    for (let i = 0; i < 20; i++) {
      await this.passerLesTextes()
      for (let n = 0; n < 10; n++) this.chrono(this.image)
      await patienter(20)
    }
  }

  fermer(): void {
    this.P.vp.renderer.forceContextLoss()
    this.page.frameElement?.remove()
  }

  private epierCarteGraphique(): void {
    const { page, programmes, traces } = this
    const gl = page.WebGL2RenderingContext.prototype
    const { linkProgram } = gl
    gl.linkProgram = function (programme) {
      programmes.push(programme)
      linkProgram.call(this, programme)
    }
    const compter = (mode: number, sommets: number, exemplaires = 1) => {
      traces.appels++
      if (mode === gl.TRIANGLES) traces.triangles += (sommets / 3) * exemplaires
    }
    const muets = {
      clear() {},
      blitFramebuffer() {},
      drawArrays: (mode, _premier, sommets) => compter(mode, sommets),
      drawElements: (mode, sommets) => compter(mode, sommets),
      drawArraysInstanced: (mode, _premier, sommets, n) => compter(mode, sommets, n),
      drawElementsInstanced: (mode, sommets, _type, _debut, n) => compter(mode, sommets, n),
    } satisfies Partial<WebGL2RenderingContext>
    // Textures are painted by the card while the map is built.
    for (const nom of Object.keys(muets) as (keyof typeof muets)[]) {
      const tracer = gl[nom] as (...args: unknown[]) => void
      gl[nom] = function (this: unknown, ...args: unknown[]) {
        if (page.__player?.world) Object.assign(gl, { [nom]: muets[nom] })
        else tracer.apply(this, args)
      }
    }
  }

  private epierChargement(): void {
    const { page, etapes } = this
    const noter = (etape: string) => etapes.has(etape) || etapes.set(etape, page.performance.now())
    const guetter = <T>(nom: string, vu: (valeur: T) => void) => {
      let valeur: T
      const set = (nouvelle: T) => vu((valeur = nouvelle))
      Object.defineProperty(page, nom, { get: () => valeur, set })
    }
    const { fetch } = page
    page.fetch = (...args) => {
      if (String(args[0]).includes('api/cartes/')) noter('files')
      return fetch.apply(page, args)
    }
    guetter<Moteur>('__player', ({ vp, focus }) => {
      noter('modules')
      vp.scene.addEventListener('childadded', ({ child }) => {
        if (etapes.has('files') && child.children.length) noter('map')
      })
      const prechauffer = focus.prechauffer.bind(focus)
      focus.prechauffer = async () => {
        noter('people and monsters')
        await prechauffer()
        noter('shaders')
      }
    })
    guetter('__jeu', () => noter('session'))
    guetter<{ pret?: number }>('__chargement', ({ pret }) => {
      if (!pret) return
      noter('first frames')
      this.chauffes = this.programmes.length
    })
  }
}

/**
 * What a frame asks of the graphics card: the mean, since mirrors and shadows take turns. `traces`: draws of the same
 * place before its instances were culled.
 */
export function charge({ traces: compte, image }: Visite, traces: number): Mesure[] {
  compte.appels = compte.triangles = 0
  for (let i = 0; i < TOURS; i++) image()
  return [
    { nom: 'triangles', valeur: compte.triangles / TOURS, max: TRIANGLES },
    { nom: 'draws', valeur: compte.appels / TOURS, max: Math.round(1.1 * traces) },
  ]
}
