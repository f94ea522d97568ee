// What the page's address asks for: the title, or which game on which map.
import { CHAPTERS, carteDuChapitre, chapterByNumber, horsRecit, ID_CARTE } from './etat/chapitres'
import { currentGameDamaged, gameAtChapter, gameOver, loadCurrentGame, newGame } from './etat/partie'
import type { GameState } from './types'

/** A new game is asked for, not the stored one. */
const neuve = (params: URLSearchParams) => ['nouvelle', 'chapitre'].some(nom => params.has(nom))

/** Also in place of a game that is over, or can't be read: none begins over it unasked. */
export function titreVoulu(params: URLSearchParams): boolean {
  if (['titre', 'prechauffe'].some(nom => params.has(nom))) return true
  if (neuve(params)) return false
  const gardee = loadCurrentGame()
  return !params.has('carte') || (gardee ? gameOver(gardee) : currentGameDamaged())
}

/**
 * The stored game, a chapter with its kit, or a new game. A page that was reloaded or gone back to is `revenue`: its
 * address may be older than the stored game, which then knows better where Dada is.
 */
export async function partieVoulue(params: URLSearchParams, revenue = false): Promise<GameState> {
  const carte = params.get('carte')
  if (carte && !ID_CARTE.test(carte)) throw new Error(`carte « ${carte} » introuvable`)
  const n = Number(params.get('chapitre'))
  const partie = await partieDeDepart(params, n)
  if (carte && (neuve(params) || (!revenue && (await peutSuivre(partie, carte))))) partie.carte = carte

  const [x, z] = ['x', 'z'].map(nom => Number(params.get(nom) ?? Number.NaN))
  if (n && Number.isFinite(x) && Number.isFinite(z)) {
    const floor = params.get('etage')
    partie.arrivee = { carte: partie.carte, x, z, ...(floor && { floor }) }
  }
  return partie
}

async function partieDeDepart(params: URLSearchParams, n: number): Promise<GameState> {
  if (n >= 1 && n <= CHAPTERS.length)
    return { ...gameAtChapter(n), ...(!params.has('x') && { annonce: true }) }
  const gardee = neuve(params) ? null : loadCurrentGame()
  if (!gardee) return { ...newGame(), annonce: true }
  if (!(await disparue(gardee.carte))) return gardee
  console.warn('carte disparue, la partie continue sur celle du chapitre', gardee.carte)
  return { ...gardee, carte: chapterByNumber(gardee.chapitre).carte, arrivee: null }
}

async function peutSuivre({ carte, chapitre, finale }: GameState, vers: string): Promise<boolean> {
  return carte !== vers && !finale && carteDuChapitre(chapitre, vers) && !(await disparue(vers))
}

/**
 * Whether its author has deleted or renamed a map since it was named, or the base of an event. One that fails in any other
 * way may come again: the engine says what is wrong with it, and the game keeps its place there.
 */
async function disparue(carte: string): Promise<boolean> {
  if (!horsRecit(carte)) return false
  const reponse = await fetch(`./api/cartes/${carte}`, { cache: 'no-store' }).catch(() => null)
  // The engine asks for it again.
  reponse?.body?.cancel().catch(() => {})
  if (!reponse || reponse.ok) return false
  const [base] = carte.split('--')
  return reponse.status === 404 || (base !== carte && disparue(base))
}
