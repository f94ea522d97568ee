import { expect, test, vi } from 'vitest'
import type { InteractionTarget, Jeu } from '../types'
import { key } from './clavier'

const thing = { item: {} }
const wayHome = { trigger: { kind: 'changement de carte' } }
const door = { door: {} }

/** What E does so many seconds after he has taken something. */
function press(cible: object, seconds: number): boolean {
  const run = vi.fn()
  const jeu = {
    sound: { unlock() {} },
    ui: { open: null },
    pret: true,
    P: { life: { dead: false }, moves: { act: null } },
    p: { temps: 60 },
    ecranT: 0,
    occupeT: 60 - seconds,
    near: () => cible as InteractionTarget,
    run,
  }
  const event = { key: 'e', code: 'KeyE', preventDefault() {}, stopImmediatePropagation: vi.fn() }
  key(jeu as unknown as Jeu, event as unknown as KeyboardEvent)
  expect(event.stopImmediatePropagation, 'the engine would draw his gun').toHaveBeenCalled()
  return run.mock.calls.length > 0
}

test('a press too many after a thing taken takes the next one, and never leaves the map', () => {
  const acts = (seconds: number) => [thing, wayHome, door].map(cible => press(cible, seconds))
  expect(acts(0.2)).toEqual([true, false, false])
  expect(acts(0.6)).toEqual([true, true, true])
})
