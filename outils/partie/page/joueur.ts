// The player on one page of the game: he lets frames pass, and does without thinking what every moment may ask of
// him. He reads dialogues and cards, tears himself free, loads his last save, and sits through an ending.
import { REPIT } from '../../../src/jeu/recit/mesures'
import type { Jeu, Moteur } from '../../../src/jeu/types'
import { Compte, cartouches, lieuDe } from './compte'
import { dessiner, image, PAS, patienter, quitterLaPage } from './machine'
import type { Mains } from './mains'

/** Seconds between two pictures, and two of an ending; that a page of dialogue stays, and one of an ending; between two tugs at a hold. */
const RYTHME = { photo: 30, plan: 8, page: 0.2, scene: 3, lutte: 0.17 }
/** Health below which a first aid kit is worth its points. */
const BLESSE = 48

/** Thrown out of whatever he was doing when the last menu is up. */
export class FinDuJeu extends Error {}

export class Joueur {
  readonly P: Moteur
  readonly compte: Compte
  /** Seconds played on this page. */
  temps = 0
  /** When what he is doing now must be over. */
  echeance = Infinity
  private photoT = 1.5
  private luttes = 0

  constructor(
    readonly jeu: Jeu,
    readonly mains: Mains,
  ) {
    this.P = jeu.P
    this.compte = new Compte(jeu)
  }

  get ici() {
    return this.P.dada.root.position
  }

  dire(ligne: string): Promise<void> {
    const secondes = Math.round(this.compte.chiffres.secondes)
    return __journal(
      `${this.jeu.p.chapitre} ${String(secondes).padStart(4)} s  ${lieuDe(this.jeu)}  ${ligne}`,
    )
  }

  /** One frame, and all that it takes until Dada is his to command again. */
  async pas(): Promise<void> {
    do await this.vivre()
    while (await this.reagir())
  }

  /** The action key, and the gesture to its end. */
  async agir(): Promise<void> {
    await this.reprendreSouffle()
    this.mains.touche('e')
    do await this.pas()
    while (this.jeu.busy || this.P.moves.act)
  }

  /** At the radio that is offered: the first button makes a new save. */
  async sauver(): Promise<void> {
    await this.reprendreSouffle()
    for (const touche of ['e', 'e', 'Escape']) {
      this.mains.touche(touche)
      await image()
    }
    await this.pas()
    await this.reprendreSouffle()
  }

  /** Until the game listens to the action key again. */
  private async reprendreSouffle(): Promise<void> {
    this.mains.tenir()
    while (this.jeu.p.temps - this.jeu.occupeT < REPIT) await this.pas()
  }

  private async vivre(): Promise<void> {
    if (!this.jeu.pret && !this.jeu.ui.open) await quitterLaPage()
    if (this.temps > this.echeance) throw new Error(`${lieuDe(this.jeu)}: one errand takes him for ever`)
    await image()
    this.temps += PAS
    this.compte.update()
    this.photoT = Math.min(this.photoT, this.jeu.cine ? RYTHME.plan : RYTHME.photo) - PAS
    // In an ending, only while a line is spoken: between two there may be the curtain.
    if (this.photoT <= 0 && (!this.jeu.cine || this.jeu.cine.next)) await this.photographier()
  }

  private async photographier(): Promise<void> {
    this.photoT = RYTHME.photo
    // Fades and bands go by the wall's clock, which is behind the game's.
    for (const fondu of document.getAnimations()) if (fondu instanceof CSSTransition) fondu.finish()
    dessiner()
    const secondes = String(Math.round(this.compte.chiffres.secondes)).padStart(4, '0')
    await globalThis.__cliche?.(`ch${this.jeu.p.chapitre}-${secondes}s ${lieuDe(this.jeu)}`)
  }

  /** True while he isn't free. */
  private async reagir(): Promise<boolean> {
    const { jeu, mains, P } = this
    while (jeu.ui.open) await this.lireEcran()
    if (jeu.cine || P.life.dead || !jeu.pret || jeu.p.rebours?.fini) {
      mains.tenir()
      // The credits roll to their end.
      if (jeu.cine?.next && this.sonne(RYTHME.scene) && !document.querySelector('.cine-generique'))
        mains.touche('e')
      return true
    }
    if (P.life.infest.held) {
      mains.tenir()
      if (this.sonne(RYTHME.lutte)) mains.touche(this.luttes++ % 2 ? 'a' : 'd')
      return true
    }
    if (P.life.hp < BLESSE && jeu.p.soins > 0 && !jeu.busy) {
      await this.seSoigner()
      // So quick that the mouse comes free only now: that pauses, and the menu is to be read, not clicked beside.
      return this.reagir()
    }
    if (P.state.mouseOff) mains.clic(2)
    return false
  }

  /** Once in every `periode`. */
  private sonne(periode: number): boolean {
    return Math.floor(this.temps / periode) !== Math.floor((this.temps - PAS) / periode)
  }

  private async lireEcran(): Promise<void> {
    const { jeu, mains, compte } = this
    mains.tenir()
    if (jeu.termine && jeu.p.fin) throw new FinDuJeu()
    if (jeu.termine) {
      compte.chiffres.morts++
      await this.dire(`dead, with ${cartouches(jeu)} rounds`)
    } else if (jeu.ui.open?.kind === 'texte') {
      compte.lire(document.querySelector('.jeu-texte .dit')?.textContent ?? '')
      // The first press only ends the typing.
      if (document.querySelector('.jeu-texte .reste')?.textContent) mains.touche('e')
      for (let t = 0; t < RYTHME.page; t += PAS) await image()
    }
    // After a death, the first button is the last save.
    mains.touche('e')
    await patienter(0)
  }

  private async seSoigner(): Promise<void> {
    const { mains, jeu } = this
    const avant = jeu.p.soins
    const cliquer = (selecteur: string) => {
      const bouton = document.querySelector<HTMLElement>(selecteur)
      if (bouton) mains.cliquer(bouton)
    }
    mains.tenir()
    mains.touche('Tab')
    cliquer('.inv .carre[aria-label^="First Aid Kit"]')
    cliquer('.inv .fiche .actions button')
    await patienter(0)
    if (jeu.p.soins === avant) throw new Error('the inventory gives no first aid')
    this.compte.chiffres.trousses++
  }
}
