/*
 * Holds the game's real texts against the English table, then tries the finders and the entry
 * check on small samples. The real files are read by relative paths, so the tests must run from
 * the project's root.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { MapItem } from '../../src/world/types'
import { defautDe, defautsDe, lireTable } from './table'
import { DU_MOTEUR, rassembler, textesDeLaCarte, textesDeLaPage, textesDuCode } from './textes'

test('every text that a player can be shown has its English', () => {
  const { textes, composes } = rassembler()
  expect(composes, 'texts put together before they are translated').toEqual([])
  expect(defautsDe(textes, lireTable()), 'voir outils/langue/langue.ts').toEqual([])
})

test("the engine's texts that are listed by hand are still the engine's", () => {
  // The quotes belong to the search: a text must stand there as a whole single-quoted literal.
  for (const [fichier, textes] of Object.entries(DU_MOTEUR)) {
    for (const texte of textes) expect(readFileSync(fichier, 'utf8')).toContain(`'${texte}'`)
  }
})

test('texts are found in calls, on the page and in maps', () => {
  // Both branches of a choice count; a bare variable is passed over, while `'Case ' + n` is the
  // one counted as composed.
  const source = `translate('Un', { n }); translate(a ? "Deux" : b || 'Trois'); o.note?.('Quatre')
    autre('Non'); translate(nom); translate('Case ' + n) // translate('Non plus')`
  expect(textesDuCode(source, ['translate', 'note'])).toEqual({
    textes: ['Un', 'Deux', 'Trois', 'Quatre'],
    composes: 1,
  })
  expect(textesDeLaPage('<p data-t>Un</p><p data-x>Non</p><b id="b" data-t hidden>Deux</b>')).toEqual([
    'Un',
    'Deux',
  ])
  // Jo's name stays out because he lacks the behaviour `parle`, the pine's because trees aren't
  // among the named types.
  const items = [
    { type: 'item', name: 'Clé', description: 'Objet requis : Pince. Rouillée. -> int-a' },
    { type: 'npc', name: 'Jo', texte: 'Jo : Salut.', salut: 'Hé !' },
    { type: 'tree', name: 'Pin' },
  ] as MapItem[]
  expect(textesDeLaCarte({ name: 'Ferme', items })).toEqual({
    montres: ['Ferme', 'Clé', 'Rouillée.'],
    dits: ['Jo : Salut.', 'Hé !'],
  })
})

test.each([
  ['Pris : {objet}', 'Taken: {objet}', false, null],
  ['Pris : {objet}', '', false, /sans anglais/],
  ['Pris : {objet}', 'Taken: {item}', false, /trous/],
  ['Un.|Deux.', 'One. Two.', true, /nombre/],
  ['Jo : Un.|Dada : Deux.', 'Jo : One.|Dada: Two.', true, /orateur/],
  ['Jo : Un.|Deux.', 'Jo : One.|Two.', true, null],
])('%s → %s', (francais, anglais, parle, defaut) => {
  // A null `defaut` passes through `&&` and demands null itself; a pattern need only match part of
  // the message.
  expect(defautDe(francais, anglais, parle)).toEqual(defaut && expect.stringMatching(defaut))
})
