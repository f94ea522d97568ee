// Between two maps that a door joins: the old page goes black, and the new one plays the door over its loading.
import { readStoredText } from '../../shared/storage'
import { pixelScale, readOptions } from '../etat/options'
import { makeElement } from '../interface/elements'
import type { DoorDescription, DoorTransition } from '../types'
import { storeDoorHandOff } from './description'
import type { DoorOrder, DoorWorkerMessage } from './messages'
import type { DoorScene } from './porte-scene'
import { type DoorSoundPlayer, doorSoundPlayer } from './porte-son'
import { DOOR_DURATION, DOOR_TIMELINE, horloge } from './temps'

/** Milliseconds: before it gives up, before the boot goes on without it, before a freed worker is ended anyway. */
const PATIENCE = { depart: 6000, amorce: 700, ouvrier: 800 }
/** Whoever stores anything under this key finds a picture for every 0.3 s in `__porte`. */
const CLE_CAPTURES = 'vantorel.porte.images'
const ENTRE_CAPTURES = 0.3

/** On the page that leaves. */
export function beginDoorTransition(description: DoorDescription): void {
  // Stored before the early return, so that the next page gets its door even if this one has no
  // layer to blacken.
  storeDoorHandOff(description)
  const couche = document.getElementById('chargement')
  if (!couche) return
  document.documentElement.classList.add('porte')
  // Without a transition the layer is black at once instead of fading in; the empty string at the
  // end hands the fade back to the style sheet.
  couche.style.transition = 'none'
  couche.hidden = false
  couche.classList.remove('fini')
  // Reading the size shows it black before its fade comes back.
  void couche.offsetWidth
  couche.style.transition = ''
}

/** On the page that arrives. */
export function startDoorTransition(couche: HTMLElement, description: DoorDescription): DoorTransition {
  return new Transition(couche, description)
}

/**
 * Plays the door in a worker, or on the page if the worker can't be had or fails before the start.
 * Both ways meet in `commencer`, which sets the timers. `debut` at 0 means not started, and `fini`
 * stops any later start.
 */
class Transition implements DoorTransition {
  /**
   * None of these is ever rejected, and resolving one again does nothing, so the timers, the
   * worker and `finir` may overlap. `fin` gives false only when the door was given up before it
   * started.
   */
  private readonly promesses = {
    fin: promesse<boolean>(),
    demarre: promesse<void>(),
    montree: promesse<void>(),
    visible: promesse<void>(),
  }
  /**
   * Fields are set in the order they are written, so `promesses` has to stay above these four.
   */
  readonly fin = this.promesses.fin.promise
  readonly demarre = this.promesses.demarre.promise
  readonly montree = this.promesses.montree.promise
  readonly visible = this.promesses.visible.promise

  private readonly options = readOptions()
  private readonly son: DoorSoundPlayer | null
  private toile = nouvelleToile()
  private ouvrier: Worker | null = null
  private scene: DoorScene | null = null
  private image = 0
  private readonly minuteries: ReturnType<typeof setTimeout>[] = []
  private cree: number | null = null
  private debut = 0
  private surPage = false
  private fini = false

  constructor(
    couche: HTMLElement,
    private readonly d: DoorDescription,
  ) {
    couche.append(this.toile)
    this.son = doorSoundPlayer(d)
    // Lets the boot go on, but the door may still start later, up to the limit set on the next
    // line.
    this.dans(PATIENCE.amorce, this.promesses.demarre.resolve)
    this.dans(PATIENCE.depart, () => this.debut || this.fini || this.renoncer('trop long à démarrer'))
    addEventListener('resize', this.redimensionner)
    try {
      this.embaucher()
    } catch {
      void this.dessinerIci()
    }
  }

  get noire(): boolean {
    return !!this.debut && horloge() < this.debut + 1000 * DOOR_TIMELINE.decouvre[0]
  }

  /**
   * Marks the end first, so that a scene still being imported is not built afterwards. The worker
   * is asked to free its scene and is ended when it answers `libere`; the timer ends it if no
   * answer comes.
   */
  liberer(): void {
    removeEventListener('resize', this.redimensionner)
    for (const minuterie of this.minuteries) clearTimeout(minuterie)
    this.finir(true)
    this.son?.fermer()
    cancelAnimationFrame(this.image)
    const { ouvrier } = this
    this.ordonner({ type: 'liberer' })
    if (ouvrier) setTimeout(() => ouvrier.terminate(), PATIENCE.ouvrier)
    this.scene?.liberer()
    this.scene = null
    this.toile.remove()
  }

  /** Throws where a canvas can't be handed to a worker. */
  private embaucher(): void {
    const toile = this.toile.transferControlToOffscreen()
    this.cree = horloge()
    const ouvrier = new Worker(new URL('./porte-ouvrier.ts', import.meta.url), {
      type: 'module',
      name: 'porte',
    })
    this.ouvrier = ouvrier
    ouvrier.onmessage = ({ data }) => this.ecouter(data)
    ouvrier.onerror = event => {
      // Keeps the browser from also reporting the error as uncaught; `ecouter` decides what to do
      // with it.
      event.preventDefault()
      this.ecouter({ type: 'erreur', message: event.message })
    }
    // One more, for the picture at 0: a duration of 2 s would give 7 captures, from 0 to 1.8 s.
    const combien = Math.floor(DOOR_DURATION / ENTRE_CAPTURES) + 1
    const images = readStoredText(CLE_CAPTURES)
      ? Array.from({ length: combien }, (_, i) => i * ENTRE_CAPTURES)
      : null
    // The canvas has to be in the transfer list as well, since it can't be copied into a message.
    this.ordonner({ type: 'init', toile, d: this.d, ...this.taille(), effet: this.options.tramage, images }, [
      toile,
    ])
  }

  private ecouter(message: DoorWorkerMessage): void {
    const porte = globalThis.__porte
    switch (message.type) {
      case 'pret':
        this.promesses.demarre.resolve()
        break
      case 'debut':
        this.commencer(message.debut, message.charge, message.profil)
        break
      case 'image':
        porte?.images.push(message)
        break
      case 'fin': {
        const { images, pire, lentes, origine } = message
        // The worker counts from its own time origin, and this moves its times to the page's. With
        // origins at 10,000 for the page and 10,200 for the worker, 500 becomes 700.
        const lents = message.lents.map(([de, duree]): [number, number] => [
          Math.round(de + origine - performance.timeOrigin),
          duree,
        ])
        if (porte) porte.cadence = { images, pire, lentes, lents }
        break
      }
      case 'erreur':
        // Once started, the door is not begun again: the timers from `commencer` still bring it to
        // its end.
        if (this.debut) console.warn('transition de porte :', message.message)
        else void this.dessinerIci()
        break
      case 'libere':
        this.ouvrier?.terminate()
    }
  }

  private async dessinerIci(): Promise<void> {
    if (this.surPage || this.fini) return
    // Set before the first `await`, so that a second error can't start a second scene.
    this.surPage = true
    this.promesses.demarre.resolve()
    this.ouvrier?.terminate()
    this.ouvrier = null
    // One that was handed over can't be drawn on any more.
    const neuve = nouvelleToile()
    this.toile.replaceWith(neuve)
    this.toile = neuve
    try {
      const { scenePorte } = await import('./porte-scene')
      // `liberer` or the time limit may have ended the transition during the import.
      if (this.fini) return
      const scene = scenePorte(neuve, this.d, { ...this.taille(), effet: this.options.tramage })
      this.scene = scene
      const debut = horloge()
      const dessiner = () => {
        const t = (horloge() - debut) / 1000
        scene.rendre(t)
        // The last request is kept in `image` so that `liberer` can cancel it.
        if (t < DOOR_TIMELINE.decouvre[1]) this.image = requestAnimationFrame(dessiner)
      }
      dessiner()
      this.commencer(debut, null, scene.profil)
    } catch (erreur) {
      this.renoncer(erreur)
    }
  }

  private commencer(debut: number, charge: number | null, profil: [string, number][]): void {
    // Only the first start counts, and one that arrives after the door was given up is ignored.
    if (this.debut || this.fini) return
    const { d, cree, son, promesses } = this
    this.debut = debut
    promesses.demarre.resolve()
    const fil = this.surPage ? 'principal' : 'worker'
    globalThis.__porte = {
      d,
      debut,
      cree,
      charge,
      profil,
      fil,
      duree: DOOR_DURATION,
      son: son?.etat ?? 'aucun',
      images: [],
    }
    son?.jouer(debut)
    // The page has to lay out its first picture; the others reach the screen without it.
    requestAnimationFrame(() => requestAnimationFrame(() => promesses.montree.resolve()))
    // The worker's message may be handled late, so the time already gone is taken off each delay:
    // 300 ms late means timers 300 ms shorter.
    const ecoule = horloge() - debut
    // Should the worker's last pictures not get through to a blocked page, the style sheet still takes the door away.
    const parti = Math.round(1000 * DOOR_TIMELINE.decouvre[1] - ecoule)
    // If `parti` is negative, CSS starts the animation partway through; `forwards` keeps its last
    // state.
    this.toile.style.animation = `porte-tarde 0.4s ${parti}ms forwards`
    // Only settles the promises; the canvas and the worker stay until `liberer`.
    this.dans(1000 * DOOR_DURATION - ecoule, () => this.finir(true))
    this.dans(1000 * DOOR_TIMELINE.libre - ecoule, promesses.visible.resolve)
  }

  private renoncer(raison: unknown): void {
    console.warn('transition de porte indisponible :', raison)
    if (this.debut) return
    this.son?.fermer()
    this.finir(false)
  }

  /**
   * Resolves all four, so that nobody is left waiting for a step that won't come. If `fin` already
   * has its answer, it keeps it.
   */
  private finir(jouee: boolean): void {
    const { fin, demarre, montree, visible } = this.promesses
    this.fini = true
    demarre.resolve()
    montree.resolve()
    visible.resolve()
    fin.resolve(jouee)
  }

  /**
   * An arrow kept in a field, so that `removeEventListener` gets the very function that was added.
   * It reaches whichever of the worker and the page's scene exists.
   */
  private readonly redimensionner = (): void => {
    const { w, h } = this.taille()
    this.ordonner({ type: 'taille', w, h })
    this.scene?.taille(w, h)
  }

  private taille(): { w: number; h: number } {
    const px = this.options.pixels ? pixelScale(3) : 1
    // Rounded up and at least 1, so that a window of no size still gives a valid canvas. At a
    // scale of 3, 1000 pixels become 334.
    return { w: Math.max(1, Math.ceil(innerWidth / px)), h: Math.max(1, Math.ceil(innerHeight / px)) }
  }

  private ordonner(ordre: DoorOrder, transfer: Transferable[] = []): void {
    this.ouvrier?.postMessage(ordre, transfer)
  }

  private dans(ms: number, action: () => unknown): void {
    // Each timer is kept for `liberer` to clear; a delay already past counts as 0.
    this.minuteries.push(setTimeout(action, Math.max(0, ms)))
  }
}

function nouvelleToile(): HTMLCanvasElement {
  return makeElement('canvas', 'porte-toile')
}

function promesse<T>(): { promise: Promise<T>; resolve(value: T): void } {
  let resolve!: (value: T) => void
  // The function given to `Promise` runs at once, so `resolve` is set before the return.
  const promise = new Promise<T>(tenir => (resolve = tenir))
  return { promise, resolve }
}
