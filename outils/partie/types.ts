// What the guide, in Node, and the pilot, in the game's page, say to each other.
import type { GameState, WeaponKey } from '../../src/jeu/types'

/** Rounds, all guns together, at which he is short of them. */
export const DERNIER_CHARGEUR = 15

export interface Point {
  x: number
  y: number
  z: number
}

export type SorteDeMains = 'clavier' | 'manette' | 'tactile'

/** A round of the menus; all but `papier` end with the page leaving. */
export type Tournee = 'nouvellePartie' | 'papier' | 'radio' | 'auTitre' | 'charger'

/** How a page is set up before the game starts. */
export interface Reglages {
  /** `rien`: no shader is compiled and nothing drawn. `shaders`: compiled and linked, never run. */
  carteGraphique: 'rien' | 'shaders' | 'tout'
  /** The loading screen's warm-up is run. */
  chauffe: boolean
  invincible: boolean
  /** Seeds the page's chance. */
  hasard: string
  mains: SorteDeMains
}

/** One errand: walk this way, and at its end do that to the map item with this id. */
export interface Ordre {
  sorte: 'prendre' | 'parler' | 'declencher' | 'ouvrir' | 'abattre' | 'sauver' | 'franchir' | 'detoner'
  id: string
  nom: string
  /** Where the thing is. */
  but: Point
  chemin: Point[]
}

/**
 * `derange`: a fight, a barrier or the story came between, and the guide should think again.
 * `coince`: he doesn't get on. `refuse`: he is there, and the game doesn't offer it.
 */
export type Issue = 'fait' | 'derange' | 'coince' | 'refuse' | 'fin'

export interface Rapport {
  issue: Issue
  partie: GameState
  ou: Point
  etage: string | null
  /** Where those stand who can be talked to, by id. */
  gens: Record<string, Point>
  /** The charge that waits for its detonator. */
  charge: Point | null
  /** The id of the boss, while he fights. */
  boss: string | null
  chiffres: Record<number, Chiffres>
}

export type Cartouches = Record<WeaponKey, number>

/** Of one chapter, with what he played again after a death. */
export interface Chiffres {
  /** Seconds on his feet; and those that the texts take to read. */
  secondes: number
  lecture: number
  metres: number
  trouvees: Cartouches
  tirees: Cartouches
  restent: Cartouches
  /** The fewest rounds that he carried, all guns together. */
  auPlusBas: number
  /** Enemies who came for him, and whom he ran past for want of rounds. */
  evites: number
  degats: number
  trousses: number
  morts: number
  /** The longest stretch in which nothing happened, and where it ended. */
  calme: { secondes: number; ou: string }
  /** Seconds in which less than half of Dada was to be seen: in all, and the longest stretch and where it ended. */
  cache: { secondes: number; daffilee: number; ou: string }
  /** Share of the blackest picture that is as good as black, and where it was taken; null without pictures. */
  noir: { part: number; ou: string } | null
}

export interface Pilote {
  /** Waits until the game can be played, carries the order out and reports. Never answers when the page leaves. */
  faire(ordre: Ordre | 'attendre' | null): Promise<Rapport>
  /** From the last menu, back to the start of the last chapter. */
  rejouer(): Promise<void>
  parcourir(tournee: Tournee): Promise<void>
  /** Steps until `vrai` holds, for so many seconds at most. With `dessin`, every frame is drawn. */
  jusqua(vrai: () => unknown, secondes: number, dessin?: boolean): Promise<boolean>
  dessiner(): void
  /** Draws, and answers the share of Dada's body that is hidden and that of the picture that is as good as black. */
  regarder(): { cache: number | null; noir: number }
}

declare global {
  var __pilote: Pilote
  var __reglages: Reglages
  /** Node's ears: a line for the log, and a picture of the page as it is. */
  var __journal: (ligne: string) => Promise<void>
  /** Node's finger on the browser's own mouse: presses a button or lets go of it, in this order. */
  var __souris: (button: 'left' | 'right', ...enfonce: boolean[]) => Promise<void>
  var __cliche: ((nom: string) => Promise<void>) | undefined
}
