// What the page's address asks for: the title, or which game on which map.
import { CHAPTERS } from './etat/chapitres'
import { gameAtChapter, loadCurrentGame, newGame } from './etat/partie'
import type { GameState } from './types'

const ID_CARTE = /^[A-Za-z0-9_-]{1,80}$/

export function titreVoulu(params: URLSearchParams): boolean {
  const a = (nom: string) => params.has(nom)
  return ['titre', 'prechauffe'].some(a) || !['carte', 'nouvelle', 'chapitre'].some(a)
}

/** The stored game, a chapter with its kit, or a new game. */
export function partieVoulue(params: URLSearchParams): GameState {
  const carte = params.get('carte')
  if (carte && !ID_CARTE.test(carte)) throw new Error(`carte « ${carte} » introuvable`)
  const n = Number(params.get('chapitre'))
  const partie = partieDeDepart(params, n)
  if (carte) partie.carte = carte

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
  const gardee = params.has('nouvelle') || params.has('chapitre') ? null : loadCurrentGame()
  return gardee ?? { ...newGame(), annonce: true }
}
