/*
 * Checks the sheet edits and the undo history without any page. Changes go through `modifier` with
 * a path and a commit flag, as the panel sends them, and act on the given sheet in place. The
 * history is driven by `push` and `aller`, which store and return copies as JSON text, so a test
 * may go on changing one and the same sheet.
 */
import { expect, test } from 'vitest'
import { createDefaultSpec } from '../../characters/spec'
import { defautsDe, modifier, reinitialisee, UndoHistory } from './fiche'

test('a change of sex takes the other defaults, except where the user has set his own', () => {
  const spec = createDefaultSpec('male')
  // No longer the male default, so the change of sex must leave it alone; the untouched height
  // goes to 165.
  modifier(spec, 'body.muscle', 0.93, true)
  modifier(spec, '@sex', 1, true)
  const femme = createDefaultSpec('female')
  expect(spec.body).toMatchObject({ sex: 1, height: 165, chest: femme.body.chest, muscle: 0.93 })
  expect(spec.hair.style).toBe(femme.hair.style)
})

test('a reset takes the defaults of the sex that the person had, and shares nothing with them', () => {
  const spec = createDefaultSpec('female')
  modifier(spec, 'body.height', 190, true)
  modifier(spec, '@reset', ['body.height', 'outfit.hat'], true)
  // Written after the reset on purpose: had the hat's object been taken over uncloned, this would
  // turn the shared default into a cap too.
  modifier(spec, 'outfit.hat.type', 'cap', true)
  expect(spec.body.height).toBe(165)
  expect(defautsDe(spec).outfit.hat.type).toBe('none')
  expect(reinitialisee({ ...spec, name: 'Jo', updated: '2026' })).toEqual({
    ...defautsDe(spec),
    id: spec.id,
    name: 'Jo',
    created: spec.created,
  })
})

test('a garment takes the colours of its new type only once the change is committed', () => {
  const spec = createDefaultSpec('male')
  const { color } = spec.outfit.top
  modifier(spec, 'outfit.top.style', 'hazmat', false)
  expect(spec.outfit.top.color).toBe(color)
  modifier(spec, 'outfit.top.style', 'hazmat', true)
  expect(spec.outfit.top.color).toBe('#e8c61a')
})

test('the date of a save is no step of the history', () => {
  const [fiche, historique] = [createDefaultSpec('male'), new UndoHistory()]
  historique.push(fiche)
  historique.push({ ...fiche, name: 'Nora' })
  const revenue = historique.aller(-1)!
  // Only the date differs from the current state, so `push` drops it. Otherwise it would cut off
  // Nora's state, and there would be nothing to redo.
  historique.push({ ...revenue, updated: '2026-01-01' })
  expect(historique.peutRetablir).toBe(true)
})

test('the history keeps 150 states, none twice in a row, and forgets what was undone', () => {
  const spec = createDefaultSpec('male')
  const historique = new UndoHistory()
  const grandir = (taille: number) => {
    spec.body.height = taille
    historique.push(spec)
  }
  // Of 200 states the last 150 stay, heights 51 to 200. The repeated 200 after the loop is
  // dropped.
  for (let taille = 1; taille <= 200; taille++) grandir(taille)
  grandir(200)
  expect(historique.aller(1)).toBeNull()
  expect(historique.aller(-1)?.body.height).toBe(199)
  // Pushed while standing on 199, it replaces the undone 200. The 149 states from 51 to 199 and
  // this one make 150 again, so 51 remains the oldest.
  grandir(7)
  expect(historique.peutRetablir).toBe(false)
  let derniere = 0
  while (historique.peutAnnuler) derniere = historique.aller(-1)!.body.height
  expect(derniere).toBe(51)
})
