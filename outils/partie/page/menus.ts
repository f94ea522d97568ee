// The pilot in the menus, which he reads as a player does, in English. Each round fails where a button is missing,
// can't be got at with his hands, or doesn't do what it says.
import { commandesDe } from '../../../src/jeu/interface/fleches'
import { REPIT } from '../../../src/jeu/recit/mesures'
import type { Tournee } from '../types'
import { image, PAS, patienter, quitterLaPage } from './machine'
import type { Mains } from './mains'

const texteDe = (selecteur: string) => document.querySelector(selecteur)?.textContent ?? ''

function exiger(vrai: unknown, faute: string): void {
  if (!vrai) throw new Error(faute)
}

export class Menus implements Record<Tournee, () => Promise<void>> {
  constructor(private readonly mains: Mains) {}

  /** From the title's prompt, by way of the options. */
  async nouvellePartie(): Promise<void> {
    await this.touche('e')
    await this.choisir('Options')
    await this.options()
    await this.partirPar('New game')
  }

  /** With one in his pocket. */
  async papier(): Promise<void> {
    await this.touche('Tab')
    await this.choisir('Documents')
    await this.choisir('', '.carre')
    exiger(texteDe('.inv .page'), 'the paper is blank')
    while (commandesDe(document.body).some(({ textContent }) => textContent === '▶')) await this.choisir('▶')
    await this.choisir('Back')
    await this.choisir('Close')
    exiger(!document.querySelector('.jeu-menu'), 'the inventory stays open')
  }

  /** At a radio: the pause and its options, then a new save, which he loads. */
  async radio(): Promise<void> {
    await this.pause()
    await this.choisir('Options')
    await this.options()
    await this.choisir('Resume')
    for (let t = 0; t < REPIT; t += PAS) await image()
    await this.touche('e')
    const avant = document.querySelectorAll('.grille .case').length
    await this.choisir('+ New save')
    exiger(document.querySelectorAll('.grille .case').length === avant + 1, 'the radio made no save')
    await this.choisir('', '.grille .case + .case')
    await this.partirPar('Load')
  }

  async auTitre(): Promise<void> {
    await this.pause()
    await this.partirPar('Back to title')
  }

  /** From the title's prompt, the newest save. */
  async charger(): Promise<void> {
    await this.touche('e')
    await this.choisir('Load')
    await this.partirPar('', '.grille .case')
  }

  private pause(): Promise<void> {
    return this.touche('Escape')
  }

  private async options(): Promise<void> {
    for (const libelle of ['Pixels: on', 'Pixels: off', 'Français', 'English', 'Privacy', 'Back', 'Back'])
      await this.choisir(libelle)
    exiger(!document.querySelector('.options'), 'the options stay open')
  }

  private async touche(key: string): Promise<void> {
    this.mains.touche(key)
    await souffler()
  }

  private async choisir(debut: string, selecteur = 'button'): Promise<void> {
    this.mains.cliquer(bouton(debut, selecteur))
    await souffler()
  }

  private partirPar(debut: string, selecteur = 'button'): Promise<never> {
    this.mains.cliquer(bouton(debut, selecteur))
    return quitterLaPage()
  }
}

async function souffler(): Promise<void> {
  await patienter(0)
  await image()
}

/** On the uppermost screen, the first whose text begins so. */
function bouton(debut: string, selecteur: string): HTMLElement {
  const [ecran] = ['.jeu-mentions', '.jeu-menu', '.titre-menu'].flatMap(
    nom => document.querySelector(nom) ?? [],
  )
  const trouve =
    ecran && commandesDe(ecran, selecteur).find(({ textContent }) => textContent.startsWith(debut))
  if (!trouve)
    throw new Error(`no "${debut || selecteur}" in: ${ecran?.textContent ?? 'a screen without a menu'}`)
  return trouve
}
