// The English table as a file, and what an entry must keep of its French for the game to read it.
import { readFileSync, writeFileSync } from 'node:fs'
import { replique } from '../../src/jeu/interface/pages'
import type { Textes } from './textes'

const TABLE = 'app/jeu/langues/en.json'

/** French → English; the empty text stands for "not translated yet". */
export type Table = Map<string, string>

export function lireTable(fichier = TABLE): Table {
  return new Map(Object.entries(JSON.parse(readFileSync(fichier, 'utf8'))))
}

/** Sorted, so that two people's additions merge. */
export function ecrireTable(table: Table): void {
  const entrees = [...table].sort(([a], [b]) => (a < b ? -1 : 1))
  writeFileSync(TABLE, `${JSON.stringify(Object.fromEntries(entrees), null, 2)}\n`)
}

const trous = (texte: string) => [...new Set(texte.match(/\{\w+\}/g))].sort().join()

/** `parle`: it is said, and its pages are asked for their speakers after translation. */
export function defautDe(francais: string, anglais: unknown, parle: boolean): string | null {
  if (typeof anglais !== 'string' || !anglais) return 'sans anglais'
  if (trous(francais) !== trous(anglais)) return 'pas les mêmes {trous}'
  const [fr, en] = [francais, anglais].map(texte => texte.split('|').map(page => replique(page.trim()).qui))
  if (fr.length !== en.length) return 'pas le même nombre de « | »'
  if (parle && fr.some((qui, i) => !qui !== !en[i])) return 'un orateur garde son « : » entre deux blancs'
  return null
}

export function defautsDe(textes: Textes, table: Table): string[] {
  return [...textes].flatMap(([francais, { fichier, parle }]) => {
    const defaut = defautDe(francais, table.get(francais), parle)
    return defaut ? [`${fichier} : ${defaut} : ${francais}`] : []
  })
}
