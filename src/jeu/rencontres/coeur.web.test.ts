import { Group, Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import type { MapItem, Point2, WorldGate } from '../../world/types'
import { essaiRencontres } from '../dev/essai-rencontres'
import { gameAtChapter, loadCurrentGame } from '../etat/partie'
import { finale } from '../fins/fins'
import { endingFor, pagesDeLAube } from '../fins/textes'
import { pivoter } from '../recit/serrures'
import { locks } from '../recit/verrous'
import type { Jeu } from '../types'
import { hasC4Key } from './c4-racines'
import type { CraneFight } from './crane'

vi.mock('../fins/fins', () => ({ finale: vi.fn() }))
afterEach(() => {
  vi.clearAllMocks()
  for (const cadran of document.querySelectorAll('.jeu-rebours')) cadran.remove()
})

const DEDANS = { carte: { kind: 'interieur' } } as const
const CHARGES = { id: 'charges', type: 'trigger', x: 0, y: 0 } as MapItem
const CARRE: Point2[] = [
  [10, 10],
  [30, 10],
  [30, 30],
  [10, 30],
]

async function combat(preparer = (_: Jeu) => {}) {
  const essai = await essaiRencontres([
    { id: 'boss', type: 'monster', kind: 'boss', name: 'Silas Crane', x: 20, y: 10 },
    { type: 'furniture', kind: 'cocon', x: 10, y: 10 },
  ])
  preparer(essai.jeu)
  essai.vivre(0.1)
  const crane = essai.jeu.crane as CraneFight
  await expect.poll(() => crane.phase).toBeTruthy()
  const toucher = () => {
    const attente = essai.vivre(30, () => crane.heart.k > 0.55)
    essai.tirer(crane.core)
    essai.vivre(1)
    return attente
  }
  return { ...essai, crane, toucher }
}

test('the Heart takes one hit in each opening: three change Crane, three more end the fight', async () => {
  const { jeu, crane, horde, notes, poser, vivre, tirer, toucher } = await combat()
  poser(20, 35)
  tirer(crane.core)
  vivre(9, () => crane.heart.k > 0.3)
  tirer(crane.core)
  vivre(1)
  tirer(new Vector3(21, 0.3, 10))
  expect(crane.hits).toBe(0)
  tirer(crane.core)
  tirer(crane.core)
  expect(crane.hits).toBe(1)
  vivre(1)
  // Through his chest, to the wall behind him.
  for (const _ of [1, 2]) tirer(new Vector3(20, 1.4, 0))
  expect(notes.filter(note => note.includes('protège'))).toHaveLength(1)
  toucher()
  expect(crane.phase).toBe(1)
  toucher()
  expect([crane.phase, horde.immortal, horde.list.length]).toEqual([2, true, 2])
  for (const m of horde.list) m.fige = true
  expect(toucher() + 1).toBeCloseTo(21.35, 0)
  const tombe = () => notes.filter(note => note.startsWith('Crane tombe'))
  expect(tombe()).toEqual([])
  horde.list[0].fige = false
  for (const _ of [1, 2]) {
    horde.list[0].shooter.reactor!.kill({ strength: 0.2 })
    vivre(0.2)
  }
  expect(tombe()).toHaveLength(1)
  toucher()
  toucher()
  expect([crane.done, horde.immortal, horde.alive(), crane.heart.k]).toEqual([true, false, 0, 1])
  const { morts, faits } = loadCurrentGame()!
  expect([morts.essai, faits['essai:boss:boss'], jeu.P.life.hp]).toEqual([['boss'], true, 100])
})

test('on a hill, the Heart and its charges lie on the ground', async () => {
  const { jeu, crane } = await combat(({ P }) => {
    P.world.ground = () => 5
  })
  jeu.rebours.start(CHARGES)
  const charges = jeu.W.group.getObjectByName('minuteur')!
  expect([crane.core.y, charges.position.y]).toEqual([5.3, expect.closeTo(5.65)])
})

test('Crane stands there before his first words, as safe from bullets as in the fight', async () => {
  const { jeu, notes, vivre, tirer } = await essaiRencontres([
    { id: 'boss', type: 'monster', kind: 'boss', name: 'Silas Crane', x: 20, y: 30, si: 'Heart' },
    { id: 'mots', type: 'trigger', name: 'Heart' },
  ])
  const eclairs = vi.spyOn(jeu, 'muzzle')
  const touches = (x: number) => {
    eclairs.mockClear()
    tirer(new Vector3(x, 1.4, 40))
    return eclairs.mock.calls.length
  }
  vivre(0.1)
  await expect.poll(() => jeu.who('Crane')).toBeTruthy()
  const [lui] = jeu.P.state.people!.list
  expect([touches(24), touches(20), touches(20)]).toEqual([0, 1, 1])
  // Before his chest, where one sees it.
  expect(lui.z - eclairs.mock.calls[0][0].z).toBeCloseTo(0.4)
  expect(jeu.crane).toBeNull()
  jeu.p.faits['essai:mots'] = true
  // The frame in which the fight begins, and the fight itself.
  expect(touches(20)).toBe(1)
  await expect.poll(() => (jeu.crane as CraneFight).phase).toBe(1)
  expect(touches(20)).toBe(1)
  expect(notes.filter(note => note.includes('protège'))).toHaveLength(1)
  expect([(jeu.crane as CraneFight).human, jeu.P.state.people!.list.length]).toEqual([lui, 1])
})

test.each(['preparer', 'add'] as const)(
  'the fight begins although Crane’s body fails to build (%s)',
  async etape => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { crane, toucher } = await combat(({ P }) => {
      vi.spyOn(P.state.people!, etape).mockImplementation(() => {
        throw new Error('atelier')
      })
    })
    toucher()
    expect([crane.phase, crane.hits]).toEqual([1, 1])
  },
)

test.each([
  [1.2, 88],
  [1.3, 100],
])('who has stepped %f m from a lash keeps %i health', async (pas, hp) => {
  const { jeu, crane, poser, vivre } = await combat()
  vivre(3, () => crane.lashes.length)
  poser(20 + pas, 20)
  vivre(1.3)
  expect([jeu.P.life.hp, crane.lashes]).toEqual([hp, []])
})

test('a root wall is blown from 6 m, before anything else that is on offer there', async () => {
  expect([['C4 Charges'], ['C4B']].map(keys => hasC4Key({ keys }))).toEqual([true, false])
  const { jeu, agir, poser, vivre } = await essaiRencontres(
    [
      { type: 'wall', pts: CARRE },
      { id: 'mur', type: 'door', key: 'C4 Charges', x: 20, y: 10 },
      { type: 'item', kind: 'soin', name: 'First Aid Kit', x: 20, y: 16.5 },
    ],
    { ...DEDANS, partie: gameAtChapter(6) },
  )
  const [mur] = jeu.locked
  poser(20, 11, Math.PI)
  await agir()
  expect([mur.open, mur.charge?.group.position.z]).toEqual([false, 10.25])
  poser(20, 15.9)
  expect(jeu.near()?.item).toBeDefined()
  poser(20, 16)
  await agir()
  const { faits } = loadCurrentGame()!
  expect([faits['essai:porte:mur'], mur.obs?.off, jeu.P.life.hp]).toEqual([true, true, 100])
  const { debris, light } = jeu.boom!
  vivre(9.3)
  expect([jeu.boom, light.intensity, debris.every(({ repos }) => repos)]).toEqual([null, 0, true])
})

test.each([
  [-1, 11],
  [1, 9],
])('a gate is blown open, away from the charge (%i)', async (sens, z) => {
  const { jeu, agir, poser } = await essaiRencontres([], { partie: gameAtChapter(6) })
  jeu.P.world.ground = () => 5
  const o = { id: 'grille', type: 'door', key: 'C4 Charges', x: 20, y: 10 } as MapItem
  const leaf = { pivot: new Group(), th0: 0, sd: 1 }
  jeu.W.gates = [{ o, leaves: [leaf], obs: {} } as unknown as WorldGate]
  jeu.locked = locks(jeu)
  poser(20, z, z > 10 ? Math.PI : 0)
  await agir()
  const { y, z: charge } = jeu.charged!.charge!.group.position
  expect([y, charge]).toEqual([6.05, z > 10 ? 10.25 : 9.75])
  pivoter(jeu, 9)
  expect(leaf.pivot.rotation.y).toBe(0)
  poser(20, 17)
  await agir()
  pivoter(jeu, 9)
  expect(leaf.pivot.rotation.y).toBeCloseTo((sens * Math.PI) / 2)
})

test('the clock starts at 3:00, blinks from 0:30, and kills at zero indoors', async () => {
  const { jeu, vivre } = await essaiRencontres([], DEDANS)
  jeu.rebours.start(CHARGES)
  const cadran = document.querySelector('.jeu-rebours')!
  const lire = () => [cadran.firstChild?.textContent, cadran.classList.contains('vite')]
  expect(lire()).toEqual(['3:00', false])
  vivre(149.5)
  expect(lire()).toEqual(['0:31', false])
  vivre(1)
  expect(lire()).toEqual(['0:30', true])
  vivre(30)
  expect([jeu.P.life.dead, jeu.causeMort?.includes('Cœur'), jeu.p.rebours?.fini]).toEqual([
    true,
    true,
    undefined,
  ])
})

test('a hall costs 30 health at most, until Dada has been out of it for 3 s', async () => {
  // So narrow that whatever falls in it falls on him.
  const pts: Point2[] = [
    [19.5, 19],
    [20.5, 19],
    [20.5, 22],
    [19.5, 22],
  ]
  const { jeu, poser, vivre } = await essaiRencontres([{ type: 'room', kind: 'hall', pts }], DEDANS)
  jeu.rebours.start({ ...CHARGES, duree: 9999 })
  const sante = [0, 2.9, 3.1].map(dehors => {
    poser(5, 5)
    vivre(dehors)
    poser(20, 20.9)
    vivre(200)
    return jeu.P.life.hp
  })
  expect(sante).toEqual([70, 70, 40])
})

test.each([
  [100, 1],
  [0, 0],
])('at zero outdoors with %i health, %i ending starts', async (hp, fins) => {
  const { jeu, vivre } = await essaiRencontres([])
  jeu.p.sauves = ['Jo', 'Kevin']
  jeu.escorte.sauves = () => ['Kevin']
  jeu.rebours.start({ ...CHARGES, duree: 1 })
  jeu.P.life.set(hp)
  vivre(2)
  await jeu.rebours.fin()
  await vi.dynamicImportSettled()
  expect(vi.mocked(finale).mock.calls.map(([, sauves]) => sauves)).toEqual(Array(fins).fill(['Jo', 'Kevin']))
})

test.each([
  [['Deputy Jo Pierce', 'Kevin Dawson'], 'A', 'Jo ramasse'],
  [['Jo'], 'B', 'Jo est assise'],
  [['Kevin Dawson'], 'B', 'Kevin, sous'],
  [['Joanna'], 'B', 'Kevin, sous'],
  [[], 'C', 'Derrière lui'],
])('%j saved: ending %s', (sauves, id, debut) => {
  expect(endingFor(sauves)).toBe(id)
  expect(pagesDeLAube(endingFor(sauves), sauves).slice(0, 3).at(-1)).toContain(debut)
})
