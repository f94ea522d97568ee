// The title screen: the camera circles the meteorite, and over it stand the name, a prompt, then the main menu.

import { isSoftware, rendererName } from '../shared/graphics-card'
import { SoundKit } from '../sons/son-kit'
import type { MapDocument } from '../world/types'
import { estUneAide, estUneNappe } from './aides'
import { GamepadController } from './commandes/manette'
import { TouchControls } from './commandes/tactile'
import { chapterByNumber } from './etat/chapitres'
import { onLanguageChange, translate } from './etat/langue'
import { inDesktopApp } from './etat/options'
import {
  ENTAMEE,
  formatPlayTime,
  gameOver,
  listSaves,
  loadCurrentGame,
  saveCurrentGame,
  saveLines,
  storageDamaged,
} from './etat/partie'
import { poserFiltre } from './interface/affichage'
import {
  finishLoading,
  leaveFor,
  loadPage,
  showLoading,
  waitForEngine,
  waitUntilReady,
} from './interface/chargement'
import { bloc, fiche, makeElement, touche } from './interface/elements'
import { bouton, dualLabel } from './interface/libelles'
import { renderOptionsMenu } from './interface/menu-options'
import { peutRemplacer } from './interface/remplacer'
import { SealCanvas } from './interface/sceau'
import { GameUi } from './interface/ui'
import { GameAudio } from './son/son'
import type { GameState, Moteur, SaveSlot } from './types'
import './titre.css'

/** In scales of the meteorite; radians, and radians a second. */
const ORBITE = { rayon: 9, hauteur: 3.2, visee: 0.9, depart: 0.6, vitesse: 0.035 }
/** Milliseconds: a beep is heard out before the page leaves or the window closes; a click follows its press. */
const MS = { partir: 250, quitter: 150, clic: 700 }
const MODIFICATEURS = new Set(['Tab', 'Alt', 'Control', 'Meta', 'Shift'])
const SENS = new Map([
  ['arrowdown', 1],
  ['s', 1],
  ['arrowup', -1],
  ['w', -1],
  ['z', -1],
])

export class Titre {
  readonly ui = new GameUi()
  readonly sound = new SoundKit()
  readonly sous = bloc('sous')
  /** The prompt; off the page once the menu has opened. */
  readonly touche = bloc('touche')
  readonly boite = bloc('boite')
  son?: GameAudio
  manette?: GamepadController
  /** The game draws without a graphics card. */
  lent = false

  async attach(): Promise<void> {
    const P = await waitForEngine()
    const { W, map } = P.world
    document.body.classList.add('titre')
    P.dada.root.visible = false
    P.horde.immortal = false
    cacherAides(P)
    this.son = new GameAudio({ P, W, map, carte: map.id, levels: false, ui: this.ui, sound: this.sound })
    this.lent = isSoftware(rendererName(P.vp.renderer.getContext()))
    this.tourner(P)
    await poserFiltre(P)
    globalThis.__titre = this
    this.manette = new GamepadController({ ui: this.ui, titre: this })
    this.ecran()
    // The title never takes the mouse, and never fires.
    P.vp.renderer.domElement.addEventListener('pointerdown', event => event.stopImmediatePropagation(), true)
    await waitUntilReady(P)
    await finishLoading()
  }

  ecran(): void {
    const logo = bloc('logo', makeElement('h1', null, 'VANTOREL'), this.sous)
    this.ui.hudEl.hidden = true
    this.boite.append(logo)
    document.body.append(bloc('jeu-titre', this.boite, this.touche))
    new SealCanvas(logo, { taille: 470, tour: 48 })
    this.traduire()
    onLanguageChange(() => this.traduire())
    addEventListener('keydown', event => this.key(event), true)
    addEventListener('pointerdown', event => this.touche.isConnected && this.entrer(event), true)
  }

  menu(): void {
    const place = this.boutons().indexOf(document.activeElement as HTMLButtonElement)
    this.boite.querySelector('.titre-menu')?.remove()
    const choix = this.entrees().map(([lignes, action]) => {
      const button = fiche(lignes, () => {
        this.son?.bip(660)
        action?.()
      })
      button.disabled = !action
      return button
    })
    const avis: string[] = []
    if (storageDamaged())
      avis.push(translate('Une partie enregistrée est illisible : elle a été laissée de côté.'))
    if (this.lent) avis.push(translate('Aucune carte graphique utilisable : le jeu sera très lent.'))
    this.boite.append(bloc('titre-menu', ...choix, ...avis.map(texte => bloc('avis', texte))))
    this.boite.classList.add('avec-menu')
    if (!this.ui.open) choix[Math.max(0, place)]?.focus()
  }

  async charger(): Promise<void> {
    const slot = await this.sousMenu(() =>
      this.ui.menu<SaveSlot>((panneau, close) => {
        const cases = listSaves().map(slot => fiche(saveLines(slot), () => close(slot)))
        const aide = dualLabel(translate('Échap : retour'), translate('{b} : retour', { b: bouton('b') }))
        panneau.append(
          makeElement('h2', null, translate('Charger')),
          bloc('grille', ...cases),
          bloc(
            'actions',
            touche(translate('Retour'), () => close()),
          ),
          bloc('aide', aide),
        )
      }),
    )
    if (!slot) return
    if (!(await this.accord(translate('Charger')))) return this.charger()
    if (saveCurrentGame(structuredClone(slot.partie))) leaveFor(requeteDe(slot.partie))
    // The next page would load the game that was there before.
    else await this.ui.texte(translate('Sauvegarde impossible (stockage plein ?)'))
  }

  async nouvelle(): Promise<void> {
    if (await this.accord(translate('Nouvelle partie'))) partir('nouvelle')
  }

  async options(): Promise<void> {
    await this.sousMenu(() => this.ui.menu((panneau, close) => renderOptionsMenu(panneau, () => close())))
  }

  /** The focus comes back to the button that opened it, also when the language has changed meanwhile. */
  private async sousMenu<T>(ouvrir: () => Promise<T>): Promise<T> {
    const place = this.boutons().indexOf(document.activeElement as HTMLButtonElement)
    const choix = await ouvrir()
    this.boutons()[Math.max(0, place)]?.focus()
    return choix
  }

  private accord(action: string): Promise<boolean> {
    return this.sousMenu(() => peutRemplacer(this.ui, loadCurrentGame(), action))
  }

  /** Two lines, and what the button does; nothing for one that is disabled. */
  private entrees(): [[string, string], (() => void) | null][] {
    const partie = loadCurrentGame()
    const enCours =
      partie && !gameOver(partie) && (partie.temps > ENTAMEE || partie.chapitre > 1) ? partie : null
    const n = listSaves().length
    const quitter = inDesktopApp
      ? () => close()
      : globalThis.VantorelAndroid?.quitter?.bind(globalThis.VantorelAndroid)
    const remplace = translate('La partie en cours sera remplacée (les sauvegardes restent)')
    const combien =
      n > 1
        ? translate('{n} sauvegardes', { n })
        : n
          ? translate('1 sauvegarde')
          : translate('Aucune sauvegarde')
    const entrees: ReturnType<Titre['entrees']> = [
      [
        [
          translate('Nouvelle partie'),
          enCours ? remplace : translate('Chapitre {n} — {nom}', { ...chapterByNumber(1) }),
        ],
        () => this.nouvelle(),
      ],
      [[translate('Charger'), combien], n ? () => this.charger() : null],
      [['Options', translate('Volumes, langue, plein écran')], () => this.options()],
    ]
    if (enCours) {
      const valeurs = { ...chapterByNumber(enCours.chapitre), temps: formatPlayTime(enCours.temps) }
      entrees.unshift([
        [translate('Continuer'), translate('Chapitre {n} — {nom} · {temps}', valeurs)],
        () => partir(requeteDe(enCours)),
      ])
    }
    if (quitter)
      entrees.push([
        [translate('Quitter'), translate('Fermer le jeu')],
        () => setTimeout(quitter, MS.quitter),
      ])
    return entrees
  }

  private key(event: KeyboardEvent): void {
    event.stopImmediatePropagation()
    if (this.touche.isConnected) {
      if (!MODIFICATEURS.has(event.key)) this.entrer(event)
    } else if (this.ui.open) {
      event.preventDefault()
      this.ui.open.key(event)
    } else {
      const sens = SENS.get(event.key.toLowerCase())
      const libres = this.boutons().filter(({ disabled }) => !disabled)
      const ici = libres.indexOf(document.activeElement as HTMLButtonElement)
      if (sens) libres.at(ici < 0 ? 0 : (ici + sens) % libres.length)?.focus()
      // The key that opened the menu is still down.
      if (sens || event.repeat) event.preventDefault()
    }
  }

  private entrer(event: Event): void {
    event.preventDefault()
    event.stopImmediatePropagation()
    if (event.type === 'pointerdown') {
      const avaler = (clic: Event) => clic.stopImmediatePropagation()
      addEventListener('click', avaler, { capture: true, once: true, signal: AbortSignal.timeout(MS.clic) })
    }
    this.sound.unlock()
    this.touche.remove()
    this.menu()
  }

  private traduire(): void {
    this.sous.textContent = translate('LE MORVAIN')
    const appel = TouchControls.voulu() ? translate("Touche l'écran") : translate('Appuie sur une touche')
    this.touche.replaceChildren(dualLabel(appel, translate('Appuie sur un bouton')))
    if (!this.touche.isConnected) this.menu()
  }

  private boutons(): HTMLButtonElement[] {
    return [...this.boite.querySelectorAll('button')]
  }

  private tourner(P: Moteur): void {
    const { vp, world } = P
    const { x, y: z, scale = 1 } = centreDe(world.map)
    const visee = [x, world.ground(x, z) + ORBITE.visee * scale, z]
    const oeil = [0, 0, 0]
    const moteur = vp.onFrame!
    let angle = ORBITE.depart
    vp.onFrame = (step, elapsed) => {
      angle += ORBITE.vitesse * step
      oeil[0] = x + Math.cos(angle) * ORBITE.rayon * scale
      oeil[2] = z + Math.sin(angle) * ORBITE.rayon * scale
      oeil[1] = world.ground(oeil[0], oeil[2]) + ORBITE.hauteur * scale
      P.view(oeil, visee)
      moteur(step, elapsed)
      this.son?.update(step)
    }
    // Shadows are cast round Dada: unseen, he stands where the camera looks.
    P.dada.root.position.set(x + 2 * scale, visee[1], z)
  }
}

function centreDe({ items, size }: MapDocument): { x: number; y: number; scale?: number } {
  return (
    items.find(({ type, kind }) => type === 'prop' && kind === 'météorite') ?? {
      x: size[0] / 2,
      y: size[1] / 2,
      scale: 3,
    }
  )
}

function cacherAides({ world: { W, map } }: Moteur): void {
  const aides = new Set(map.items.filter(estUneAide).map(({ id }) => id))
  W.group.traverse(object => {
    if (aides.has(object.userData.itemId) || estUneNappe(object)) object.visible = false
  })
}

function requeteDe({ carte }: GameState): string {
  return `carte=${encodeURIComponent(carte)}`
}

function partir(query: string): void {
  showLoading()
  setTimeout(() => loadPage(query), MS.partir)
}

declare global {
  var __titre: Titre | undefined
}
