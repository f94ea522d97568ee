// The figures of a play-through as a table, a line a chapter.
import type { Resultat } from './seance'
import type { Cartouches, Chiffres } from './types'

const parArme = ({ pistol, shotgun, rifle }: Cartouches) => `${pistol}/${shotgun}/${rifle}`
const minutes = (secondes: number) => (secondes / 60).toFixed(1)

/**
 * Takes a share of one, not a percentage: 0.034 becomes "3.4 %".
 */
const pourCent = (part: number) => `${(100 * part).toFixed(1)} %`

/**
 * Heading and cell stand in one pair, so the two can't drift apart; their order is that of the
 * table. "which ends at", "until" and "at" each speak of the column to their left and must move
 * with it.
 */
const COLONNES: readonly [titre: string, valeur: (chiffres: Chiffres) => string | number][] = [
  ['minutes', c => minutes(c.secondes)],
  ['+reading', c => minutes(c.lecture)],
  ['metres', c => Math.round(c.metres)],
  ['found', c => parArme(c.trouvees)],
  ['fired', c => parArme(c.tirees)],
  ['left', c => parArme(c.restent)],
  ['fewest', c => c.auPlusBas],
  ['ran past', c => c.evites],
  ['damage', c => Math.round(c.degats)],
  ['kits', c => c.trousses],
  ['deaths', c => c.morts],
  ['longest lull', c => `${Math.round(c.calme.secondes)} s`],
  ['which ends at', c => c.calme.ou],
  ['hidden', c => pourCent(c.cache.secondes / c.secondes)],
  ['in a row', c => `${c.cache.daffilee.toFixed(1)} s`],
  ['until', c => c.cache.ou],
  ['black', c => (c.noir ? pourCent(c.noir.part) : '')],
  ['at', c => c.noir?.ou ?? ''],
]

/** Rounds are pistol/shotgun/rifle. Below the table: where he got stuck, and what he had to leave. */
export function bilan({ chiffres, accrocs }: Resultat): string {
  // A chapter in which he covered a metre or less gets no line. The cells are made strings here
  // because the widths are taken from their lengths.
  const lignes = [
    ['chapter', ...COLONNES.map(([titre]) => titre)],
    ...Object.entries(chiffres)
      .filter(([, { metres }]) => metres > 1)
      .map(([n, siens]) => [n, ...COLONNES.map(([, valeur]) => String(valeur(siens)))]),
  ]
  const largeur = (i: number) => Math.max(...lignes.map(ligne => ligne[i].length))
  const table = lignes.map(ligne => ligne.map((texte, i) => texte.padEnd(largeur(i))).join('  '))
  // A snag that came up several times is listed once, where it first came.
  return [...table.map(ligne => ligne.trimEnd()), ...new Set(accrocs)].join('\n')
}
