// The figures of a play-through, read off the game after every frame. They outlive the page in the tab's storage.
import type { Jeu, WeaponKey } from '../../../src/jeu/types'
import type { Cartouches, Chiffres } from '../types'
import { PAS } from './machine'
import { aPlat } from './mains'

const CLE = 'pilote.compte'
const SIGNES_PAR_SECONDE = 16
const ARMES: readonly WeaponKey[] = ['pistol', 'shotgun', 'rifle']

const aucune = (): Cartouches => ({ pistol: 0, shotgun: 0, rifle: 0 })

export const cartouches = ({ p }: Jeu) => p.armes.reduce((n, arme) => n + p.munitions[arme], 0)

export function lieuDe({ P, carte, levels }: Jeu): string {
  const { x, z } = P.dada.root.position
  return `${carte} ${x.toFixed(1)},${z.toFixed(1)}${levels ? ` ${P.world.floor}` : ''}`
}

export class Compte {
  chapitres: Record<number, Chiffres> = JSON.parse(sessionStorage.getItem(CLE) ?? '{}')
  private readonly chapitre: number
  private avant: ReturnType<Compte['relever']>
  private calme = 0

  constructor(private readonly jeu: Jeu) {
    this.chapitre = jeu.p.chapitre
    this.avant = this.relever()
    addEventListener('pagehide', () => sessionStorage.setItem(CLE, JSON.stringify(this.chapitres)))
  }

  get chiffres(): Chiffres {
    this.chapitres[this.chapitre] ??= {
      secondes: 0,
      lecture: 0,
      metres: 0,
      trouvees: aucune(),
      tirees: aucune(),
      restent: aucune(),
      auPlusBas: cartouches(this.jeu),
      evites: 0,
      degats: 0,
      trousses: 0,
      morts: 0,
      calme: { secondes: 0, ou: '' },
    }
    return this.chapitres[this.chapitre]
  }

  /** After a frame of play. */
  update(): void {
    const { chiffres, avant, jeu } = this
    const apres = this.relever()
    chiffres.secondes += PAS
    chiffres.metres += aPlat(avant.ou, apres.ou)
    chiffres.degats += Math.max(0, avant.vie - apres.vie)
    chiffres.restent = apres.munitions
    chiffres.auPlusBas = Math.min(chiffres.auPlusBas, cartouches(jeu))
    for (const arme of ARMES) {
      const plus = apres.munitions[arme] - avant.munitions[arme]
      chiffres[plus > 0 ? 'trouvees' : 'tirees'][arme] += Math.abs(plus)
    }
    for (const { sorte, texte } of jeu.p.objets.slice(avant.objets))
      if (sorte === 'document') this.lire(texte)
    this.calme =
      apres.acquis > avant.acquis || apres.vie < avant.vie || jeu.cine || jeu.rebours.on
        ? 0
        : this.calme + PAS
    if (this.calme > chiffres.calme.secondes) chiffres.calme = { secondes: this.calme, ou: lieuDe(jeu) }
    this.avant = apres
  }

  lire(texte: string): void {
    this.chiffres.lecture += texte.length / SIGNES_PAR_SECONDE
    this.evenement()
  }

  evenement(): void {
    this.calme = 0
  }

  private relever() {
    const { p, P, taken } = this.jeu
    const { x, y, z } = P.dada.root.position
    const acquis = taken.size + Object.keys(p.faits).length
    const munitions = { ...p.munitions }
    return { ou: { x, y, z }, vie: P.life.hp, munitions, objets: p.objets.length, acquis }
  }
}
