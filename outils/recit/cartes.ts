// The game's maps as the game gets them: events applied to their bases, and checked.
import { readdirSync } from 'node:fs'
import { carte } from '../../app/serveur/http'
import { checkMap } from '../../src/world/check-map'
import type { MapDocument, MapItem } from '../../src/world/types'

const DOSSIER = 'app/jeu/worlds'

export type Cartes = ReadonlyMap<string, MapDocument>

/** All but the developers' trial maps. */
export function cartesDuJeu(): Cartes {
  const ids = readdirSync(DOSSIER)
    .filter(nom => /^(ext|int)-.*\.json$/.test(nom) && !nom.includes('essai'))
    .map(nom => nom.slice(0, -'.json'.length))
  return new Map(ids.map(id => [id, checkMap(carte(DOSSIER, id))]))
}

export function deType(map: MapDocument, type: string): MapItem[] {
  return map.items.filter(item => item.type === type)
}

/** What a story field lists, "A; B" or "A + B". */
export function noms(texte: string | null | undefined, separateur: ';' | '+'): string[] {
  return (texte ?? '')
    .split(separateur)
    .map(nom => nom.trim())
    .filter(Boolean)
}

/** The keys that a door asks for. */
export function clesDe({ key }: MapItem): string[] {
  return noms(key, '+').filter(cle => cle.toLowerCase() !== 'aucune')
}

/** A door inside a map that stays shut without its keys. */
export function estSerrure(map: MapDocument, porte: MapItem): boolean {
  const ferme = map.kind === 'interieur' || porte.kind === 'grille'
  return porte.type === 'door' && ferme && !porte.to && clesDe(porte).length > 0
}

export function nommes(map: MapDocument, type: string, nom: string): MapItem[] {
  return deType(map, type).filter(item => item.name === nom || item.id === nom)
}

export function auChapitre({ chapitre }: MapItem, n: number): boolean {
  return !chapitre || chapitre.split(/\D+/).map(Number).includes(n)
}

export function destinationDe({ to, description }: MapItem): string | null {
  return to || /->\s*([\w-]+)/.exec(description ?? '')?.[1] || null
}
