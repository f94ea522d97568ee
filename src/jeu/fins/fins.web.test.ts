/*
 * Plays the endings from the countdown's end to the last menu on a small made-up map, with no real
 * frame loop: `regarder` steps the cinematic by hand and turns its pages. The cases cover who
 * appears in an ending, the departure for the crater, a reload in the middle of a step and a scene
 * that throws. What links the two halves of a reload is the saved game, which the second `route`
 * is built from.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { essaiRencontres } from '../dev/essai-rencontres'
import { loadCurrentGame, newGame } from '../etat/partie'
import type { Jeu } from '../types'
import { finale, reprendre } from './fins'

afterEach(() => document.body.replaceChildren())

const CRATERE = 'ext-v3ts4y--camp-overrun'

/**
 * The person of chapter 9 is there to be left out: the lists of those present must not contain
 * `absent`.
 */
async function route(partie = newGame()) {
  const { jeu } = await essaiRencontres(
    [
      { type: 'trigger', kind: 'fin du jeu', x: 20, y: 30 },
      { type: 'building', kind: 'manoir', x: 20, y: 8, w: 12, d: 8 },
      { type: 'npc', id: 'absent', name: 'Sam', chapitre: '9' },
    ],
    { partie },
  )
  // `setupEndingStage` calls both, so they are replaced by functions that do nothing.
  Object.assign(jeu.P, { setMode: () => {} })
  Object.assign(jeu.P.moves, { cancel: () => {} })
  return jeu
}

/** Turns every page as soon as it can be turned, up to this step of the ending. */
async function regarder(jeu: Jeu, fin: Promise<void>, jusqua?: string): Promise<void> {
  let finie = false
  const suite = fin.finally(() => (finie = true))
  while (!finie) {
    // Checked before the frame is stepped, so the game is left at the very start of the wanted
    // step, just after it was saved.
    if (jusqua && jeu.p.finale?.etape === jusqua) return
    jeu.cine?.frame(0.5)
    jeu.cine?.next?.()
    // A timer lets the pending promises run, so that the script can reach its next wait before the
    // next half second is played.
    await new Promise(image => setTimeout(image))
  }
  // Passes on a rejection of the ending, which then fails the test.
  await suite
}

test.each([
  [['Deputy Jo Pierce', 'Kevin Dawson'], 'A', ['fin-jo', 'fin-kevin', 'fin-medic', 'fin-reyes']],
  [['Kevin Dawson'], 'B', ['fin-kevin', 'fin-medic', 'fin-reyes']],
])('%j: ending %s shows them, and leads to the last menu', async (sauves, id, gens) => {
  const jeu = await route()
  await regarder(jeu, finale(jeu, sauves))
  expect([jeu.p.fin?.id, jeu.ui.open?.kind]).toEqual([id, 'menu'])
  const presents = jeu.P.state.people?.list.filter(({ gone }) => !gone)
  expect(presents?.map(({ o }) => o.id).sort()).toEqual(gens)
})

test('alone, the ending goes on at the crater', async () => {
  const jeu = await route()
  // Answering true stands for a page that is leaving: `finale` then returns with the step still at
  // `cratere` and no menu open.
  const aller = vi.spyOn(jeu, 'aller').mockReturnValue(true)
  await regarder(jeu, finale(jeu, []))
  expect(aller).toHaveBeenCalledWith(CRATERE, null)
  expect([jeu.p.finale?.etape, jeu.ui.open]).toEqual(['cratere', null])
  jeu.carte = CRATERE
  await regarder(jeu, reprendre(jeu))
  expect([jeu.p.finale, jeu.p.fin?.id, jeu.ui.open?.kind]).toEqual([undefined, 'C', 'menu'])
})

test.each([
  ['A', 'route', ['Deputy Jo Pierce', 'Kevin Dawson']],
  ['B', 'generique', ['Kevin Dawson']],
  ['C', 'route', []],
])('a page that is closed in ending %s at its step "%s" takes it up again', async (id, etape, sauves) => {
  const avant = await route()
  // A running countdown, so that the check after the reload shows that the ending has stopped it
  // for good.
  avant.rebours.start({ id: 'charges', type: 'trigger', x: 0, y: 0 })
  await regarder(avant, finale(avant, sauves), etape)
  document.body.replaceChildren()

  const jeu = await route(loadCurrentGame()!)
  expect([jeu.rebours.on, jeu.p.finale]).toEqual([false, { id, etape }])
  // A refused journey: ending C must then skip the epilogue and go straight to its titles.
  vi.spyOn(jeu, 'aller').mockImplementation(() => {
    jeu.carte = CRATERE
    return false
  })
  await regarder(jeu, reprendre(jeu))
  const menu = document.querySelector('.jeu-menu')?.textContent
  expect(menu).toContain(sauves.join(', ') || 'personne')
  expect([loadCurrentGame()?.finale, loadCurrentGame()?.fin?.id]).toEqual([undefined, id])
})

test('a scene that fails costs the scene: the titles come all the same', async () => {
  const erreur = vi.spyOn(console, 'error').mockImplementation(() => {})
  const jeu = await route()
  // The one logged error is the one that `scene` catches; the menu shows that the titles still
  // followed.
  jeu.baptises.people = () => Promise.reject(new Error('atelier'))
  await regarder(jeu, finale(jeu, ['Kevin Dawson']))
  expect([erreur.mock.calls.length, jeu.ui.open?.kind]).toEqual([1, 'menu'])
})
