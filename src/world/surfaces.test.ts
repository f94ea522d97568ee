/*
 * Pins the surface told by a material's name, above all where parts from several rows occur in it.
 */
import { expect, test } from 'vitest'
import { surfaceOf } from './surfaces'

test.each([
  ['final:meuble:acajou', 'bois'],
  ['final:meuble:livres:2', 'bois'],
  ['final:meuble:fonte', 'métal'],
  ['final:meuble:contrecœur', 'métal'],
  ['final:camion:métal', 'métal'],
  ['final:voiture:pickup:rouge', 'métal'],
  ['final:cave:chair-du-cocon', 'terre'],
  ['final:meuble:textiles:velours2:#3a2a24', 'terre'],
  ['final:meuble:porcelaine', 'pierre'],
  ['final:meuble:marbre-noir', 'pierre'],
  ['final:card:chêne', 'feuillage'],
  ['final:manoir:mur:feuillage', 'pierre'],
  ['final:bric:liquide:eau-noire', 'eau'],
  ['final:labo:panneau', 'pierre'],
  ['final:voiture:vitre', 'pierre'],
  [undefined, 'pierre'],
])('%s is %s', (name, surface) => {
  // Order decides: `final:card:chêne` has a wood's name, but `card` stands in an earlier row.
  expect(surfaceOf(name)).toBe(surface)
})
