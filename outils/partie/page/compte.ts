// The figures of a play-through, read off the game after every frame. They outlive the page in the tab's storage.
import type { Jeu, WeaponKey } from '../../../src/jeu/types'
import type { Cartouches, Chiffres } from '../types'
import { apresChaqueDessin, PAS } from './machine'
import { aPlat } from './mains'
import { partNoire, Regard } from './vue'

const CLE = 'pilote.compte'
const SIGNES_PAR_SECONDE = 16
/** Seconds between two looks at what there is to see of Dada, and the share from which he counts as hidden. */
const VUE = { chaque: 0.5, cache: 0.5 }
const ARMES: readonly WeaponKey[] = ['pistol', 'shotgun', 'rifle']

const aucune = (): Cartouches => ({ pistol: 0, shotgun: 0, rifle: 0 })

/**
 * Counts the rounds for weapons he carries; those for a gun not in `armes` are left out.
 */
export const cartouches = ({ p }: Jeu) => p.armes.reduce((n, arme) => n + p.munitions[arme], 0)

export function lieuDe({ P, carte, levels }: Jeu): string {
  const { x, z } = P.dada.root.position
  return `${carte} ${x.toFixed(1)},${z.toFixed(1)}${levels ? ` ${P.world.floor}` : ''}`
}

export class Compte {
  /**
   * Picks up what the page before left in the tab's storage, so a chapter spread over several
   * pages goes on adding to the same figures.
   */
  chapitres: Record<number, Chiffres> = JSON.parse(sessionStorage.getItem(CLE) ?? '{}')
  private readonly chapitre: number
  private avant: ReturnType<Compte['relever']>
  private calme = 0
  private readonly regard: Regard
  private regarde = 0
  private cache = 0

  constructor(private readonly jeu: Jeu) {
    this.chapitre = jeu.p.chapitre
    this.avant = this.relever()
    this.regard = new Regard(jeu.P)
    apresChaqueDessin(() => this.mesurerImage())
    addEventListener('pagehide', () => sessionStorage.setItem(CLE, JSON.stringify(this.chapitres)))
  }

  /**
   * Makes the chapter's row on first use. `auPlusBas` starts from the rounds in hand, not from 0,
   * because `update` only ever lowers it.
   */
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
      cache: { secondes: 0, daffilee: 0, ou: '' },
      noir: null,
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
    // Works on the net change of one frame: from 10 to 16 rounds adds 6 to `trouvees`, from 10 to
    // 9 adds 1 to `tirees`. A find and a shot in the same frame partly cancel out.
    for (const arme of ARMES) {
      const plus = apres.munitions[arme] - avant.munitions[arme]
      chiffres[plus > 0 ? 'trouvees' : 'tirees'][arme] += Math.abs(plus)
    }
    // Only what was added to the end of the list since the last frame. This comes before the sum
    // for `calme` below, as `lire` sets that back to 0.
    for (const { sorte, texte } of jeu.p.objets.slice(avant.objets))
      if (sorte === 'document') this.lire(texte)
    this.calme =
      apres.acquis > avant.acquis || apres.vie < avant.vie || jeu.cine || jeu.rebours.on
        ? 0
        : this.calme + PAS
    // Holds the longest calm so far; while it is still growing, `ou` moves along with him.
    if (this.calme > chiffres.calme.secondes) chiffres.calme = { secondes: this.calme, ou: lieuDe(jeu) }
    this.avant = apres
    this.regarde += PAS
    if (this.regarde >= VUE.chaque) this.regarder()
  }

  private mesurerImage(): void {
    const { jeu, chiffres } = this
    if (__reglages.carteGraphique !== 'tout' || jeu.cine || jeu.ui.open || !jeu.pret) return
    const part = partNoire(jeu.P)
    // The -1 lets a first share of 0 be recorded too; after that only a darker picture replaces
    // it.
    if (part > (chiffres.noir?.part ?? -1)) chiffres.noir = { part, ou: lieuDe(jeu) }
  }

  private regarder(): void {
    const { cache } = this.chiffres
    const part = this.regard.cache()
    // A hidden look counts for the whole time since the look before, about half a second; a look
    // that gives null ends the run just as being seen does.
    this.cache = part !== null && part > VUE.cache ? this.cache + this.regarde : 0
    if (this.cache) cache.secondes += this.regarde
    if (this.cache > cache.daffilee) Object.assign(cache, { daffilee: this.cache, ou: lieuDe(this.jeu) })
    this.regarde = 0
  }

  lire(texte: string): void {
    // A text of 800 characters adds 50 seconds.
    this.chiffres.lecture += texte.length / SIGNES_PAR_SECONDE
    this.evenement()
  }

  evenement(): void {
    this.calme = 0
  }

  /**
   * Position and rounds are copied into new objects, since `update` compares two of these records:
   * a shared reference would change along with the game and show no difference.
   */
  private relever() {
    const { p, P, taken } = this.jeu
    const { x, y, z } = P.dada.root.position
    const acquis = taken.size + Object.keys(p.faits).length
    const munitions = { ...p.munitions }
    return { ou: { x, y, z }, vie: P.life.hp, munitions, objets: p.objets.length, acquis }
  }
}
