// Damage of every kind, done to the stored game and to the list of saves, then read by the game and played on.
import { afterEach, expect, test } from 'vitest'
import { type Generator, pick, rngOf } from '../../shared/random'
import { annoncer } from '../arrivee'
import { sessionDEssai } from '../dev/faux-moteur'
import { Escort } from '../recit/escorte'
import { FinalCountdown } from '../rencontres/rebours'
import type { GameState } from '../types'
import {
  gameAtChapter,
  listSaves,
  loadCurrentGame,
  saveCurrentGame,
  saveLines,
  storageDamaged,
  writeSave,
} from './partie'

const DEGATS = 1000
const PAS = 0.25
/**
 * Wrong types, empty containers and odd numbers. By `lirePartie`, -1 in `soins` is read as 0 while
 * 1e12 and 0.5 pass as they are, so play must cope with those too.
 */
const VALEURS = [null, 'x', '', -1, 1e12, 0.5, true, {}, [], [null], { id: 3 }]

afterEach(() => localStorage.clear())

/** With every field that a play-through ever has. */
function partieRiche(): GameState {
  const partie: GameState = {
    ...gameAtChapter(6),
    arrivee: { carte: 'essai', x: 9, z: 9, yaw: 1, floor: 'f0' },
    pris: { essai: ['o1'] },
    morts: { essai: ['o9'] },
    temps: 4000,
    vie: 62,
    sauves: ['Kevin Dawson'],
    escorte: [{ id: 'jo', o: { name: 'Jo', role: 'adjointe', tenue: 'police', compte: 'oui' } }],
    rebours: { reste: 40, carte: 'essai', at: 'o2' },
    annonce: true,
  }
  // The chapter's start is itself a record, one level deep: its own `debutChapitre` is null, as
  // the reader makes it.
  return { ...partie, debutChapitre: { ...gameAtChapter(6), debutChapitre: null } }
}

/** The text cut short or with a character changed, or one of its values taken away or replaced. */
function abimer(texte: string, g: Generator): string {
  const i = Math.floor(g() * texte.length)
  // One draw picks the damage: below 0.05 a cut, from there to 0.15 one changed character,
  // otherwise a change of value that leaves valid JSON.
  const sorte = g()
  if (sorte < 0.05) return texte.slice(0, i)
  if (sorte < 0.15) return texte.slice(0, i) + pick(g, ['"', '0', ',', 'é', '}']) + texte.slice(i + 1)
  const racine = JSON.parse(texte)
  for (let lieu = racine; ; ) {
    const cle = pick(g, Object.keys(lieu))
    // Only containers with something in them are entered, so `pick` has a key at the next level.
    // Six times in ten the walk goes deeper, otherwise the whole branch is hit.
    if (lieu[cle] && typeof lieu[cle] === 'object' && Object.keys(lieu[cle]).length && g() < 0.6) {
      lieu = lieu[cle]
      continue
    }
    // Deleting from an array would only leave a hole, written as null, so its elements are
    // replaced instead.
    if (g() < 0.2 && !Array.isArray(lieu)) delete lieu[cle]
    else lieu[cle] = pick(g, VALEURS)
    return JSON.stringify(racine)
  }
}

const items = [
  { type: 'item', kind: 'munitions', name: 'Rifle Rounds', qty: 5 },
  { type: 'item', kind: 'clé', name: 'Clé', x: 20 },
  { type: 'trigger', kind: 'autre', name: 'Charges', x: 30 },
]

/** A minute on a map, with what is taken, looked at and chosen on the way. */
async function vivre(partie: GameState): Promise<void> {
  const { jeu, agir } = sessionDEssai(items, { partie })
  Object.assign(jeu.sound, { now: () => null })
  Object.assign(jeu.baptises, { people() {} })
  jeu.escorte = new Escort(jeu)
  jeu.rebours = new FinalCountdown(jeu)
  jeu.arrive()
  if (partie.vie) jeu.P.life.set(partie.vie)
  if (partie.annonce) {
    // The key is pressed before the promise is awaited: a card that waits for it would otherwise
    // hold up the test.
    const carte = annoncer(jeu)
    jeu.key(new KeyboardEvent('keydown', { key: 'e' }))
    await carte
  }
  // 60 / 0.25 makes 240 updates.
  for (let t = 0; t < 60; t += PAS) jeu.update(PAS)
  await agir()
  const menus = [() => jeu.inventaire(), () => jeu.pause(), () => jeu.mort()]
  for (const ouvrir of menus) {
    // Not awaited, so the menu's button must be there as soon as the call returns.
    void ouvrir()
    expect(document.querySelector('.jeu-menu button')).toBeTruthy()
    jeu.ui.fermer()
  }
  const { x, z } = jeu.P.dada.root.position
  // NaN fails here too, since its comparisons are false.
  expect(Math.min(x, z) >= 0 && Math.max(x, z) <= 40).toBe(true)
  const nombres = [jeu.p.temps, jeu.p.soins, jeu.P.life.hp, ...Object.values(jeu.p.munitions)]
  expect(nombres.every(Number.isFinite)).toBe(true)
  // A button left over would satisfy the next life's search for a menu.
  document.body.replaceChildren()
}

test(`${DEGATS} damaged records are mended and played on, or refused and kept aside`, async () => {
  saveCurrentGame(partieRiche())
  for (const lieu of ['Jeep', 'Tente']) writeSave(partieRiche(), lieu, { x: 5, z: 5 })
  const sains = ['vantorel.partie', 'vantorel.sauvegardes'].map(cle => [cle, localStorage.getItem(cle)!])
  const comptes = { mended: 0, refused: 0 }
  for (let i = 0; i < DEGATS; i++) {
    // The seed is the round's number, so a failing damage can be replayed alone. Both texts draw
    // from the same generator, the game first.
    const g = rngOf(`degat ${i}`)
    localStorage.clear()
    const [[partie, sauves], abimes] = [sains.map(([cle]) => cle), sains.map(([, texte]) => abimer(texte, g))]
    localStorage.setItem(partie, abimes[0])
    localStorage.setItem(sauves, abimes[1])
    try {
      const lue = loadCurrentGame()
      comptes[lue ? 'mended' : 'refused']++
      for (const slot of listSaves()) saveLines(slot)
      if (lue) await vivre(lue)
      else {
        // The refused text must outlive the new game saved over it, character for character.
        expect(storageDamaged()).toBe(true)
        saveCurrentGame(gameAtChapter(1))
        expect(localStorage.getItem(`${partie}.abime`)).toBe(abimes[0])
      }
      const [slot] = listSaves()
      if (slot && i % 4 === 0) await vivre(slot.partie)
    } catch (error) {
      throw new Error(`damage ${i}: ${abimes[0]}`, { cause: error })
    }
  }
  // More than 500 mended and more than 50 refused: a reader that turned everything away, or
  // accepted everything, would fail.
  expect(comptes.mended).toBeGreaterThan(DEGATS / 2)
  expect(comptes.refused).toBeGreaterThan(DEGATS / 20)
})
