import { expect, test } from 'vitest'
import type { Jeu, MapNpc } from '../types'
import { who } from './gens-noms'

const personne = (id: string, x: number, o: object) => ({ o: { id, ...o }, x, z: 0 }) as unknown as MapNpc

const gens = [
  personne('jo', 1, { name: 'Deputy Jo Pierce', tenue: 'garde armé', suit: 'oui' }),
  { ...personne('vozi', 2, { name: 'Vozi Brenner', tenue: 'garde armé' }), escorte: true },
  personne('planton', 4, { name: 'Pvt. Alvarez', tenue: 'garde armé' }),
  personne('sas', 6, { role: 'factionnaire', tenue: 'garde armé' }),
]
const jeu = { people: () => gens, P: { dada: { root: { position: { x: 0, z: 0 } } } } } as unknown as Jeu

test.each([
  ['Garde', 'planton'],
  ['Jo (radio)', 'jo'],
  ['Agent Brenner', 'vozi'],
  ['Sentinelle', 'planton'],
  ['Reyes', undefined],
])('« %s » is %s', (nom, id) => {
  expect((who(jeu, nom) as MapNpc | null)?.o.id).toBe(id)
})
