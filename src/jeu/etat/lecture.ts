// Reads a stored game field by field: it may have been cut short, or come from a version with a fault. What the game
// can do without, or work out, is mended. One that has lost a part of its story is refused.
import type { Arrival, EndingId, EscortEntry, GameState, InventoryEntry } from '../types'
import { CHAPTERS, carteSure, isWeapon, STARTING_KITS, WEAPON_KEYS } from './chapitres'

export const FORMAT = 'vantorel-partie'
const FINS: readonly unknown[] = ['A', 'B', 'C'] satisfies EndingId[]
const ETAPES: readonly unknown[] = ['route', 'cratere', 'generique'] satisfies NonNullable<
  GameState['finale']
>['etape'][]

type Table = Record<string, unknown>

export function lirePartie(lu: unknown): GameState | null {
  if (!estTable(lu) || lu.format !== FORMAT) return null
  const chapitre = CHAPTERS.find(({ n }) => n === lu.chapitre)
  const [objets, pris, morts] = [lireObjets(lu.objets), lireListes(lu.pris), lireListes(lu.morts)]
  if (!chapitre || !objets || !pris || !morts || !estTable(lu.faits)) return null

  const { n } = chapitre
  const armes = textes(lu.armes)?.filter(isWeapon)
  const munitions = estTable(lu.munitions) ? lu.munitions : {}
  const partie: GameState = {
    ...lu,
    format: FORMAT,
    version: 1,
    creee: texte(lu.creee) ?? '',
    chapitre: n,
    carte: '',
    arrivee: lireArrivee(lu.arrivee),
    armes: armes?.length ? armes : [...STARTING_KITS[n].armes],
    munitions: { pistol: 0, shotgun: 0, rifle: 0 },
    soins: nombre(lu.soins) ?? 0,
    objets,
    pris,
    morts,
    // What is written there has happened.
    faits: Object.fromEntries(Object.keys(lu.faits).map(fait => [fait, true])),
    temps: nombre(lu.temps) ?? 0,
  }
  for (const arme of WEAPON_KEYS) partie.munitions[arme] = nombre(munitions[arme]) ?? 0
  for (const [cle, lire] of Object.entries(FACULTATIFS)) {
    const valeur = lire(lu[cle], n)
    if (valeur === undefined) delete partie[cle as keyof GameState]
    else Object.assign(partie, { [cle]: valeur })
  }
  partie.carte = carteSure(n, lu.carte, partie.finale)
  if (partie.carte !== lu.carte) partie.arrivee = null
  return partie
}

/** Fields that a record may lack; undefined takes them away. */
const FACULTATIFS: Readonly<Record<string, (lu: unknown, chapitre: number) => unknown>> = {
  maj: texte,
  vie: lu => nombre(lu) || undefined,
  annonce: lu => lu === true || undefined,
  debutChapitre(lu, chapitre) {
    const debut = estTable(lu) ? lirePartie({ ...lu, debutChapitre: null }) : null
    return debut?.chapitre === chapitre ? debut : lu === null ? null : undefined
  },
  sauvegarde: texte,
  sauves: textes,
  escorte: lu => (Array.isArray(lu) ? lu.flatMap(entree => lireCompagnon(entree) ?? []) : undefined),
  // Without it the charges can be set again.
  rebours(lu) {
    if (!estTable(lu) || nombre(lu.reste) === undefined || !texte(lu.carte) || !texte(lu.at)) return undefined
    const { reste, carte, at, fini, sauves } = lu
    return { reste, carte, at, ...(fini === true && { fini, sauves: textes(sauves) ?? [] }) }
  },
  fin(lu) {
    if (!estTable(lu) || !FINS.includes(lu.id)) return undefined
    return {
      ...lu,
      sauves: textes(lu.sauves) ?? [],
      temps: nombre(lu.temps) ?? 0,
      date: texte(lu.date) ?? '',
    }
  },
  finale: lu => (estTable(lu) && FINS.includes(lu.id) && ETAPES.includes(lu.etape) ? lu : undefined),
  prechauffe: () => undefined,
}

/** A part that is missing takes its whole place away: Dada then stands at the map's start. */
function lireArrivee(lu: unknown): Arrival | null {
  if (!estTable(lu)) return null
  const arrivee: Arrival = {}
  for (const cle of ['carte', 'from', 'porte', 'floor'] as const)
    if (typeof lu[cle] === 'string') arrivee[cle] = lu[cle]
  const { x, z, yaw } = lu
  if (estNombre(x) && estNombre(z)) Object.assign(arrivee, { x, z })
  if (estNombre(yaw)) arrivee.yaw = yaw
  return arrivee
}

/** Null when one is lost: it may have been the key to the rest of the game. */
function lireObjets(lu: unknown): InventoryEntry[] | null {
  if (!Array.isArray(lu) || !lu.every(objet => estTable(objet) && texte(objet.nom))) return null
  return lu.map(({ nom, sorte, texte: description, carte }) => ({
    nom,
    sorte: texte(sorte) ?? '',
    texte: texte(description) ?? '',
    ...(typeof carte === 'string' && { carte }),
  }))
}

function lireListes(lu: unknown): Record<string, string[]> | null {
  if (!estTable(lu)) return null
  const lignes = Object.entries(lu).map(([carte, ids]) => [carte, textes(ids)] as const)
  return lignes.every(([, ids]) => ids) ? (Object.fromEntries(lignes) as Record<string, string[]>) : null
}

function lireCompagnon(lu: unknown): EscortEntry | null {
  if (!estTable(lu) || !texte(lu.id) || !estTable(lu.o)) return null
  const o: EscortEntry['o'] = {}
  for (const cle of ['name', 'role', 'tenue', 'perso', 'compte'] as const)
    if (typeof lu.o[cle] === 'string') o[cle] = lu.o[cle]
  return { id: lu.id as string, o }
}

// ----------------------------------------------------------------------------------------------- the kinds

export function estTable(lu: unknown): lu is Table {
  return typeof lu === 'object' && lu !== null && !Array.isArray(lu)
}

export function texte(lu: unknown): string | undefined {
  return typeof lu === 'string' ? lu : undefined
}

const estNombre = (lu: unknown): lu is number => Number.isFinite(lu)

/** None of the game's counts is ever below zero. */
function nombre(lu: unknown): number | undefined {
  return estNombre(lu) && lu >= 0 ? lu : undefined
}

function textes(lu: unknown): string[] | undefined {
  return Array.isArray(lu) ? lu.filter(element => typeof element === 'string') : undefined
}
