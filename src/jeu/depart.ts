// What the page's address asks for: the title, or which game on which map.
import { CHAPTERS, carteDuChapitre } from './etat/chapitres'
import { currentGameDamaged, gameAtChapter, gameOver, loadCurrentGame, newGame } from './etat/partie'
import type { GameState } from './types'

const ID_CARTE = /^[A-Za-z0-9_-]{1,80}$/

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
export function partieVoulue(params: URLSearchParams, revenue = false): GameState {
  const carte = params.get('carte')
  if (carte && !ID_CARTE.test(carte)) throw new Error(`carte « ${carte} » introuvable`)
  const n = Number(params.get('chapitre'))
  const partie = partieDeDepart(params, n)
  const suivie = !revenue && !partie.finale && carteDuChapitre(partie.chapitre, carte ?? '')
  if (carte && (neuve(params) || suivie)) partie.carte = carte

  const [x, z] = ['x', 'z'].map(nom => Number(params.get(nom) ?? Number.NaN))
  if (n && Number.isFinite(x) && Number.isFinite(z)) {
    const floor = params.get('etage')
    partie.arrivee = { carte: partie.carte, x, z, ...(floor && { floor }) }
  }
  return partie
}

function partieDeDepart(params: URLSearchParams, n: number): GameState {
  if (n >= 1 && n <= CHAPTERS.length)
    return { ...gameAtChapter(n), ...(!params.has('x') && { annonce: true }) }
  const gardee = neuve(params) ? null : loadCurrentGame()
  return gardee ?? { ...newGame(), annonce: true }
}
