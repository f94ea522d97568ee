// The whole game with a pad alone. Once a display frame, on a loop of its own since menus stop the engine's, it
// reads the pads, sees what the screen shows, and hands the pad in use to the play or to the menu.
import { readStoredJson, writeStoredText } from '../../shared/storage'
import { translate } from '../etat/langue'
import { readOptions } from '../etat/options'
import { libererSouris } from '../interface/elements'
import {
  familleGardee,
  gamepadActive,
  PAD_FAMILY_KEY,
  type PadFamily,
  padFamily,
  setPadFamily,
} from '../interface/libelles'
import type { GameUi, Jeu } from '../types'
import { touche } from './doublure'
import { carteDAide, doublerLutte } from './manette-aide'
import { ManetteEnJeu } from './manette-jeu'
import { lireBoutons, PAD_TUNING, Prise, Repetition } from './manette-lecture'
import { Curseur, choisir, naviguer, onglet, retour } from './manette-menus'

const CLE_VUES = `${PAD_FAMILY_KEY}.vues`
/** Some systems send these for a pad's buttons as well. */
const PAD_ECHO_KEYS = new Set([
  'Escape',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'Enter',
  ' ',
  'Unidentified',
  'GoBack',
  'BrowserBack',
])
const PAS_MAX = 0.05
/** A stick pushed this far means the pad; a mouse moved so many pixels, without a pause, means the mouse. */
const STICK_VOULU = 0.35
const SOURIS_VOULUE = { pixels: 14, pauseMs: 300 }

type Contexte = 'jeu' | 'menu' | 'texte' | 'cine' | 'ecran' | 'appel' | 'titre' | null

export interface PadOwner {
  ui: GameUi
  jeu?: Jeu | null
  titre?: { touche: HTMLElement; boite: HTMLElement } | null
}

export class GamepadController {
  ctx: Contexte = null
  /** Of the pad in use. */
  private index: number | null = null
  private vus = new Map<number, boolean[]>()
  private sorteGardee: PadFamily | null = null
  private appuiT = -Infinity
  /** One of its sticks is away from the middle. */
  private pousse = false
  private vib = readOptions().vibrations
  private carte: HTMLElement | null = null
  private readonly enJeu: ManetteEnJeu | null
  private readonly repetition = new Repetition()
  private readonly curseur = new Curseur()

  constructor(private readonly owner: PadOwner) {
    this.enJeu = owner.jeu ? new ManetteEnJeu(owner.jeu) : null
    if (owner.jeu) doublerLutte()
    // Every door loads the page anew, and the pad is still in his hands.
    this.garder(familleGardee())
    this.ecouter()
    this.tourner()
  }

  get active(): boolean {
    return gamepadActive()
  }

  image(step: number): void {
    const prise = this.lire()
    if (prise) this.traiter(step, prise)
    this.enJeu?.retours(prise && this.active && this.vib !== false ? prise.pad : null)
  }

  private tourner(): void {
    let avant = performance.now()
    let signalee = false
    const boucle = (t: number) => {
      requestAnimationFrame(boucle)
      try {
        this.image(Math.min(PAS_MAX, Math.max(0, t - avant) / 1000))
      } catch (erreur) {
        if (!signalee) console.warn('manette', erreur)
        signalee = true
      }
      avant = t
    }
    requestAnimationFrame(boucle)
  }

  /** The pad in use is the last one on which a button went down, be it on the page before. */
  private lire(): Prise | null {
    const pads = (navigator.getGamepads?.() ?? []).filter(
      (pad): pad is Gamepad => !!pad?.connected && pad.buttons.length > 0,
    )
    if (pads.length === 0 && this.vus.size === 0) return null
    const vus = new Map<number, boolean[]>()
    const prises = pads.map(pad => {
      const avant = this.vus.get(pad.index)
      if (!avant) this.connue(pad)
      vus.set(pad.index, lireBoutons(pad, avant ?? []))
      return new Prise(pad, vus.get(pad.index)!, avant ?? [])
    })
    this.vus = vus
    const prise =
      prises.find(({ pad, unAppui }) => unAppui && pad.index !== this.index) ??
      prises.find(({ pad }) =>
        this.index === null ? padFamily(pad.id) === this.sorteGardee : pad.index === this.index,
      )
    if (!prise && this.index !== null) this.enJeu?.lacher()
    // Its number is kept until the page says that it was unplugged.
    if (prise) this.index = prise.pad.index
    return prise ?? null
  }

  private traiter(step: number, prise: Prise): void {
    const { axes } = prise.pad
    if (prise.unTenu) this.appuiT = performance.now()
    const pousse = [0, 2].some(i => Math.hypot(axes[i] ?? 0, axes[i + 1] ?? 0) > STICK_VOULU)
    if (prise.unAppui || pousse) this.activer(prise.pad)
    // The buttons speak as keys do, which start the sound; after a door he may push nothing but a stick.
    if (pousse && !this.pousse) this.owner.jeu?.sound.unlock()
    this.pousse = pousse
    const ctx = this.contexte()
    if (ctx !== this.ctx) this.changer(ctx, prise)
    const zone = this.zone()
    if (ctx === 'jeu') {
      this.enJeu?.update(step, prise, this.active)
      if (prise.appui('select')) this.aide(!this.carte)
    } else if (zone) this.dansLeMenu(step, prise, zone)
    else if (ctx === 'appel' && prise.unAppui) touche('Enter')
    else if (ctx && prise.appui('a', 'b', 'start')) touche('e')
    this.curseur.marquer(this.active ? zone : null)
  }

  private contexte(): Contexte {
    const { ui, jeu, titre } = this.owner
    if (ui.open?.kind === 'texte') return 'texte'
    if (ui.open)
      return voile()?.querySelector('.jeu-chap') && !voile()?.querySelector('button') ? 'ecran' : 'menu'
    if (jeu?.cine) return 'cine'
    if (titre) return titre.touche.isConnected ? 'appel' : titre.boite.querySelector('.titre-menu') && 'titre'
    return jeu?.pret && !jeu.P.life.dead ? 'jeu' : null
  }

  private changer(ctx: Contexte, prise: Prise): void {
    if (this.ctx === 'jeu') this.enJeu?.lacher()
    if (ctx !== 'jeu') this.aide(false)
    this.repetition.bloquer(prise.direction)
    this.ctx = ctx
  }

  private zone(): Element | null {
    if (this.ctx === 'titre') return this.owner.titre!.boite
    return this.ctx === 'menu' ? (document.querySelector('.jeu-mentions') ?? voile()) : null
  }

  private dansLeMenu(step: number, prise: Prise, zone: Element): void {
    if (this.active) this.curseur.garderFocus(zone, this.ctx!)
    const direction = this.repetition.update(step, prise.direction)
    if (this.ctx === 'titre') {
      if (direction === 'haut' || direction === 'bas') naviguer(zone, direction)
      if (prise.appui('a', 'start')) choisir(zone)
      return
    }
    const { jeu } = this.owner
    const inventaire = zone.querySelector('.jeu-menu.inv')
    // The menus of death and of the end have no way back.
    const fige = jeu?.P.life.dead || jeu?.p.fin
    if (direction) naviguer(zone, direction)
    if (prise.appui('a')) choisir(zone)
    else if (prise.appui('b') && !fige) retour(zone)
    else if (prise.appui('y') && inventaire) touche('Tab')
    else if (prise.appui('start') && !fige) touche(inventaire ? 'Tab' : 'Escape')
    else if (prise.appui('lb', 'rb') && inventaire) onglet(inventaire, prise.appui('rb') ? 1 : -1)
  }

  private aide(montree: boolean): void {
    this.carte?.remove()
    this.carte = montree ? document.body.appendChild(carteDAide()) : null
  }

  // ------------------------------------------------------------------------------------- pad or keyboard

  private activer({ id }: Gamepad): void {
    const sorte = padFamily(id)
    if (this.active && sorte === this.sorteGardee) return
    setPadFamily(sorte)
    this.aide(!!this.carte)
    this.garder(sorte)
    if (this.owner.jeu) libererSouris()
  }

  private clavier(): void {
    if (!this.active) return
    const { jeu, ui } = this.owner
    this.garder(null)
    this.enJeu?.lacher()
    this.curseur.marquer(null)
    if (!jeu || document.pointerLockElement || ui.open || jeu.tactile) return
    jeu.P.state.lockAsked = false
    jeu.reprendreSouris()
  }

  /** Pad mode with this family, or none. */
  private garder(sorte: PadFamily | null): void {
    this.sorteGardee = sorte
    document.body.classList.toggle('manette', sorte !== null)
    retenir(PAD_FAMILY_KEY, sorte)
  }

  private connue({ id }: Gamepad): void {
    const vues = annoncees()
    if (vues.includes(id)) return
    retenir(CLE_VUES, JSON.stringify([...vues, id]))
    this.owner.jeu?.P.note(translate('Manette connectée'))
  }

  private debranchee({ id, index }: Gamepad): void {
    retenir(CLE_VUES, JSON.stringify(annoncees().filter(autre => autre !== id)))
    if (index !== this.index) return
    const { jeu } = this.owner
    this.index = null
    this.enJeu?.lacher()
    this.enJeu?.viser(false)
    jeu?.P.note(translate('Manette débranchée'))
    if (!this.active) return
    this.garder(null)
    if (this.contexte() === 'jeu' && !jeu!.busy) void jeu!.pause()
  }

  private ecouter(): void {
    addEventListener('vantorel-options', ({ detail }) => (this.vib = (detail ?? readOptions()).vibrations))
    addEventListener('gamepaddisconnected', ({ gamepad }) => this.debranchee(gamepad))
    addEventListener('keydown', event => event.isTrusted && this.touchePhysique(event), true)
    for (const type of ['pointerdown', 'wheel'])
      addEventListener(type, event => event.isTrusted && this.clavier(), { capture: true, passive: true })
    let [chemin, dernier] = [0, 0]
    const bouger = ({ isTrusted, movementX, movementY, timeStamp }: PointerEvent) => {
      if (!isTrusted || !this.active) return
      chemin = (timeStamp - dernier > SOURIS_VOULUE.pauseMs ? 0 : chemin) + Math.hypot(movementX, movementY)
      dernier = timeStamp
      if (chemin > SOURIS_VOULUE.pixels) this.clavier()
    }
    addEventListener('pointermove', bouger, true)
  }

  private touchePhysique(event: KeyboardEvent): void {
    if (PAD_ECHO_KEYS.has(event.key) && performance.now() - this.appuiT < 1000 * PAD_TUNING.echo) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else this.clavier()
  }
}

function voile(): Element | null {
  return [...document.querySelectorAll('.jeu-voile')].at(-1) ?? null
}

/** The pads that have been announced in this sitting, on whatever map. */
function annoncees(): string[] {
  const vues = readStoredJson(CLE_VUES, [], 'session')
  return Array.isArray(vues) ? vues : []
}

function retenir(cle: string, valeur: string | null): void {
  writeStoredText(cle, valeur, 'session')
}
