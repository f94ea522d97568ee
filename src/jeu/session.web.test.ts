import { Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { loadMixamoAll } from '../characters/motion/mixamo'
import { WorldGround } from '../engine/level/world-ground'
import type { MapItem } from '../world/types'
import { annoncer } from './arrivee'
import { sessionDEssai } from './dev/faux-moteur'
import { gameAtChapter, lastSave, listSaves, loadCurrentGame, newGame, saveCurrentGame } from './etat/partie'
import { leaveFor, loadPage } from './interface/chargement'
import { barrage, mist } from './recit/dangers'
import { clipWindow, ramasserA } from './recit/gestes'
import { recommencer } from './recit/voyage'
import type { GameState, HandProfile, MapNpc } from './types'

vi.mock('./interface/chargement', async original => ({
  ...(await original<object>()),
  leaveFor: vi.fn(),
  loadPage: vi.fn(),
}))

const departs = () => [...vi.mocked(leaveFor).mock.calls, ...vi.mocked(loadPage).mock.calls].flat()
const porter = (partie: GameState, ...noms: string[]) =>
  partie.objets.push(...noms.map(nom => ({ nom, sorte: 'clé', texte: '' })))
const touche = (key: string) => new KeyboardEvent('keydown', { key, cancelable: true })

/** Two rooms with a wall between them at y = 10, and these items. */
function maison(items: Partial<MapItem>[], partie = newGame()) {
  const mur = {
    type: 'wall',
    kind: 'cloison',
    pts: [
      [2, 10],
      [20, 10],
    ],
  } as MapItem
  const floors = [{ id: 'f0', name: '', elevation: 0 }]
  return sessionDEssai(
    [...items, mur].map(item => ({ ...item, floor: 'f0' })),
    { partie, carte: { kind: 'interieur', floors } },
  )
}

beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
})
afterEach(() => {
  // A door that was passed would open in the next file's loading screen.
  sessionStorage.clear()
  vi.restoreAllMocks()
  document.body.replaceChildren()
})

describe('triggers', () => {
  test('a message fires by itself, once; gives; and brings what waited for it', async () => {
    const { jeu, poser, dits } = sessionDEssai([
      { type: 'trigger', kind: 'message', name: 'Appel', texte: 'Allô', donne: 'Pass; Rien' },
      { type: 'item', kind: 'clé', name: 'Pass', si: '—' },
      { type: 'item', kind: 'clé', name: 'Tard', si: 'Appel', x: 20 },
    ])
    const visibles = () => jeu.items.map(({ id }) => jeu.markers.get(id)![0].visible)
    expect(visibles()).toEqual([false, false])
    poser(10, 10)
    for (let i = 0; i < 3; i++) {
      jeu.update(0.1)
      await vi.waitUntil(() => !jeu.busy, 60_000)
    }
    expect(dits).toEqual(['Allô'])
    expect(loadCurrentGame()).toMatchObject({ faits: { 'essai:o0': true }, pris: { essai: ['o1'] } })
    expect(visibles()).toEqual([false, true])
  })

  test.each<[Partial<MapItem>, boolean]>([
    [{ chapitre: '4, 6' }, true],
    [{ chapitre: '14' }, false],
    [{ si: 'Personne' }, false],
    [{ apres: 'Meute' }, false],
    [{ apres: 'o0' }, true],
    [{ apres: 'Personne' }, false],
  ])('%j is present in chapter 4 with half a pack finished: %s', (conditions, present) => {
    const partie = { ...gameAtChapter(4), morts: { essai: ['o0'] } }
    const { jeu } = sessionDEssai(
      [
        { type: 'monster', name: 'Meute' },
        { type: 'monster', name: 'Meute' },
      ],
      { partie },
    )
    expect(jeu.here(conditions as MapItem)).toBe(present)
  })

  test('a barrier puts him back and speaks, until he carries its item', async () => {
    const { jeu, poser, dits } = sessionDEssai([
      { type: 'trigger', kind: 'barrage', requis: 'Pass', texte: 'Non', redit: 'Toujours non' },
    ])
    poser(10, 8.9)
    expect(barrage(jeu)).toBe(false)
    for (let i = 0; i < 2; i++) {
      poser(10, 9.1)
      expect(barrage(jeu)).toBe(true)
      await vi.waitUntil(() => !jeu.busy, 60_000)
    }
    expect([jeu.P.dada.root.position.z, dits]).toEqual([8.9, ['Non', 'Toujours non']])
    porter(jeu.p, 'Pass')
    poser(10, 9.1)
    expect(barrage(jeu)).toBe(false)
  })

  test('3.5 s in a danger zone cost 6 hit points and one note', () => {
    const { jeu, poser, notes } = sessionDEssai([
      {
        type: 'zone',
        kind: 'danger',
        pts: [
          [5, 5],
          [15, 5],
          [10, 15],
        ],
      },
    ])
    poser(10, 10)
    for (let i = 0; i < 35; i++) {
      jeu.p.temps += 0.1
      mist(jeu, 0.1)
    }
    expect([jeu.P.life.hp, notes]).toEqual([94, ['Brume : ça brûle la gorge']])
  })
})

describe('what Dada is offered', () => {
  const radio = { type: 'trigger', kind: 'sauvegarde' }
  const sortie = (name: string) => ({ type: 'trigger', kind: 'changement de carte', name })
  const cle = { type: 'item', kind: 'clé', name: 'Key' }
  test.each<[string, Partial<MapItem>[], string | undefined]>([
    ['a radio from 0.8 m outside', [{ ...radio, x: 11.7 }], 'Radio — sauvegarder'],
    ['the last exit before a radio', [sortie('Un'), sortie('Deux'), radio], 'Deux'],
    ['an item before an exit', [sortie('Un'), cle], 'Ramasser : Key'],
    ['no exit behind his back', [{ type: 'door', to: 'ext-essai', y: 9 }], undefined],
    ['nothing at 1.6 m', [{ ...cle, x: 11.6 }], undefined],
    ['a box at 1.9 m', [{ ...cle, x: 11.9, description: 'Dans le Coffre' }], 'Fouiller : Key'],
    [
      'a blocked item hides the radio',
      [radio, { ...cle, requis: 'Pince' }],
      'Hors de portée — il faut : Pince',
    ],
    [
      'a trigger whose item he carries first',
      [cle, { type: 'trigger', kind: 'autre', requis: "sheriff's star" }],
      "Utiliser : sheriff's star",
    ],
    ['no countdown without its item', [{ type: 'trigger', kind: 'compte à rebours' }], undefined],
    [
      'nothing behind his back',
      [
        { ...cle, y: 9 },
        { ...radio, y: 8.6 },
      ],
      undefined,
    ],
  ])('%s', (_, items, texte) => {
    const { jeu, poser } = sessionDEssai(items)
    poser(10, 10)
    expect(jeu.near()?.prompt?.texte).toBe(texte)
  })

  const jo = (plus: Partial<MapItem> = {}) =>
    ({
      o: { id: 'jo', name: 'Jo', behavior: 'parle', texte: 'Salut', ...plus },
      x: 10,
      z: 11.7,
      routine: { kind: 'still' },
    }) as MapNpc

  test('a companion with nothing new to say leaves the key to all else, and speaks when he faces her', () => {
    const { jeu, poser } = sessionDEssai([{ ...radio, y: 13 }])
    jeu.people = () => [jo({ suit: 'oui' })]
    const offert = (neuf: boolean, z: number, yaw: number) => {
      jeu.aDire = () => neuf
      poser(10, z, yaw)
      return jeu.near()?.prompt?.texte
    }
    expect([
      offert(true, 11.3, 0),
      offert(false, 11.3, 0),
      offert(false, 10, 0),
      offert(false, 10, 1),
    ]).toEqual(['Parler : Jo', 'Radio — sauvegarder', 'Parler : Jo', undefined])
  })

  test('the action key rests for half a second after a text', () => {
    const { jeu } = sessionDEssai([])
    const tire = () => {
      const event = touche('e')
      jeu.key(event)
      return !event.defaultPrevented
    }
    jeu.ui.open = { kind: 'texte', key: () => {} }
    jeu.update(0.1)
    jeu.ui.open = null
    const vu = Array.from({ length: 6 }, () => {
      jeu.update(0.1)
      return tire()
    })
    expect(vu).toEqual([false, false, false, false, true, true])
  })

  test('after a thing taken it takes the next at once, and draws no gun where there is none', () => {
    const { jeu, poser } = sessionDEssai([{ ...cle, x: 8.6 }])
    const run = vi.spyOn(jeu, 'run').mockResolvedValue()
    const vu = [10, 30].map(z => {
      Object.assign(jeu.P.moves, { act: { kind: 'geste' } })
      jeu.update(0.1)
      Object.assign(jeu.P.moves, { act: null })
      poser(10, z)
      jeu.update(0.1)
      const event = touche('e')
      jeu.key(event)
      return [event.defaultPrevented, run.mock.calls.length]
    })
    expect(vu).toEqual([
      [true, 1],
      [true, 1],
    ])
  })

  test('somebody in front wins over an item beside him only with something new to say', () => {
    const { jeu, poser } = sessionDEssai([{ ...cle, x: 8.6 }])
    jeu.people = () => [jo()]
    poser(10, 10)
    for (const [neuf, texte] of [
      [true, 'Parler : Jo'],
      [false, 'Ramasser : Key'],
    ] as const) {
      jeu.aDire = () => neuf
      expect(jeu.near()?.prompt?.texte).toBe(texte)
    }
  })

  test('guns that he lacks, and shots without rounds, never reach the engine', () => {
    const { jeu, notes } = sessionDEssai([])
    const retenues = ['1', '2', '3', 'w', 'x', 'e'].map(touche).filter(event => {
      jeu.key(event)
      return event.defaultPrevented
    })
    expect(retenues.map(({ key }) => key)).toEqual(['2', '3', 'x'])
    Object.assign(jeu.P.state, { mode: 'ready', lockAsked: true, shots: 20 })
    jeu.update(0.1)
    const clic = new PointerEvent('pointerdown', { button: 0, cancelable: true })
    jeu.pointer(clic)
    expect([jeu.p.munitions.pistol, clic.defaultPrevented]).toEqual([0, true])
    expect(notes).toEqual(['Emplacement vide', "Tu n'as pas encore cette arme", 'Plus de munitions (9 mm)'])
  })
})

describe('taking things', () => {
  test.each<[Partial<MapItem>, object, string]>([
    [
      { kind: 'munitions', name: '12-Gauge Shells', qty: 2 },
      { munitions: { shotgun: 16 } },
      '12-Gauge Shells (+16)',
    ],
    [
      { kind: 'munitions', name: '9mm Ammo Box', qty: 15 },
      { munitions: { pistol: 30 } },
      '9mm Ammo Box (+15)',
    ],
    [{ kind: 'soin', name: 'First Aid Kit', qty: 2 }, { soins: 2 }, 'First Aid Kit × 2'],
    [{ kind: 'arme', name: 'Remington 700' }, { armes: ['pistol', 'rifle'] }, 'Remington 700 — touche 3'],
    [
      { kind: 'document', name: 'Note', description: 'Objet requis : X. Lue.' },
      { objets: [{}, { texte: 'Lue.' }] },
      'Pris : Note',
    ],
  ])('%j', async (item, partie, note) => {
    const { jeu, poser, agir, notes } = sessionDEssai([{ type: 'item', ...item }])
    poser(10, 10)
    await agir()
    expect(loadCurrentGame()).toMatchObject(partie)
    expect([notes, jeu.near()]).toEqual([[note], null])
  })

  test('one note names all that he is given', () => {
    const { jeu, notes } = sessionDEssai([
      { type: 'item', kind: 'clé', name: 'Pass' },
      { type: 'item', kind: 'soin', name: 'First Aid Kit', qty: 2 },
      { type: 'item', kind: 'soin', name: 'First Aid Kit' },
    ])
    jeu.donner('Pass; First Aid Kit; First Aid Kit')
    expect([notes, jeu.p.soins]).toEqual([['Pris : Pass, First Aid Kit × 2, First Aid Kit'], 3])
  })

  test('the hand stops at the height of the thing, and he squats for what lies lower than the clip reaches', () => {
    const profil: HandProfile = {
      rows: [
        [0, 0.9],
        [0.5, 0.8],
        [1, 0.5],
        [1.5, 0.3],
      ],
      bas: 0.3,
      tBas: 1.5,
      from: 0.5,
    }
    const [sol, table] = [ramasserA(profil, 0), ramasserA(profil, 0.5)]
    expect([sol.low, sol.to, sol.map!(sol.at!), sol.map!(sol.to!)].map(n => n!.toFixed(2))).toEqual([
      '0.24',
      '2.30',
      '1.50',
      '0.50',
    ])
    expect([table.low, table.map!(table.at!)]).toEqual([0, 1])
  })

  test('the pick-up clip acts between its start and its end', async () => {
    await loadMixamoAll()
    const { from, at, to } = clipWindow('mx.pickup')!
    expect(from + 0.2 < at && at + 0.2 < to).toBe(true)
  })

  test('killed while he opens a door, he still gets the death menu, and the door stays shut', async () => {
    const { jeu, poser, agir, corps } = maison([{ type: 'door', key: "Sheriff's Star" }])
    corps.gestes = true
    poser(10, 11, Math.PI)
    const action = agir()
    jeu.P.life.set(0)
    jeu.update(0.1)
    await action
    jeu.update(2.5)
    expect([jeu.locked[0].open, document.querySelector('h2')?.textContent]).toEqual([false, 'Tu es mort'])
  })
})

describe('doors', () => {
  test('two medallions go in one by one; the door then lets through and stays open', async () => {
    const items = [
      { type: 'door', name: 'Chapel', key: 'Stag + Doe' },
      { type: 'door', key: 'Aucune', x: 15 },
    ]
    const { jeu, poser, agir } = maison(items)
    const barre = ({ W } = jeu) => W.obstacles.cast(10, 11, 10, 9, 'f0') < 1
    poser(10, 11, Math.PI)
    porter(jeu.p, 'Doe')
    await agir()
    expect([jeu.locked.length, barre(), jeu.near()?.prompt]).toEqual([
      1,
      true,
      { texte: 'Chapel — fermée à clé (il faut : Stag)', non: true },
    ])
    porter(jeu.p, 'Stag')
    await agir()
    jeu.update(1)
    const encore = maison(items, loadCurrentGame()!).jeu
    for (const session of [jeu, encore]) {
      const [{ pivot, th0 }] = session.locked[0].leaves!
      expect(Math.abs(pivot.rotation.y - th0)).toBeCloseTo(Math.PI / 2)
      expect(barre(session)).toBe(false)
    }
  })

  test('a free door opens in 0.45 s, and shuts when he has been away for 1.4 s', () => {
    const { jeu, poser } = maison([{ type: 'door' }])
    const [{ pivot, th0 }] = jeu.W.battants![0].leaves
    const apres = (z: number, secondes: number) => {
      poser(10, z)
      for (let i = 0; i < secondes * 20; i++) jeu.battants.update(0.05)
      return Math.round((Math.abs(pivot.rotation.y - th0) * 180) / Math.PI)
    }
    expect([apres(12, 1), apres(11.6, 0.45), apres(12, 5), apres(13, 1.3), apres(13, 1.1)]).toEqual([
      0, 90, 90, 90, 0,
    ])
  })

  test('a free door that somebody else opens is heard from there', () => {
    const { jeu, poser } = maison([{ type: 'door' }])
    const autre = new Vector3(10, 0, 9)
    const porte = vi.spyOn(jeu.son, 'porte')
    jeu.P.world.movers = () => [jeu.P.dada.root.position, autre]
    poser(10, 16)
    jeu.battants.update(0.05)
    jeu.battants.update(0.05)
    expect(porte.mock.calls).toEqual([[autre]])
  })

  test("a door to a base map enters the chapter's event of it, and one arrives at the door of the same name", async () => {
    const portes = ['Front', 'Back'].map((name, i) => ({
      type: 'door',
      name,
      to: 'ext-v3ts4y',
      x: 5 + 10 * i,
    }))
    const { jeu, poser, agir } = maison(portes)
    jeu.p.arrivee = { from: 'ext-v3ts4y--the-fall', porte: 'Back' }
    jeu.arrive()
    expect(jeu.P.dada.root.position.toArray().map(n => n.toFixed(1))).toEqual(['15.0', '0.0', '8.4'])
    poser(5, 9)
    await agir()
    expect(departs()).toEqual(['carte=ext-v3ts4y--the-fall'])
    expect(loadCurrentGame()?.arrivee).toEqual({ from: 'essai', porte: 'Front' })
  })

  test('who was left on the stairs is put back on the step where he stood', () => {
    const pts = [0, 20].flatMap(x => [
      [x, x],
      [x, 20 - x],
    ]) as MapItem['pts']
    const floors = [0, 3].map((elevation, i) => ({ id: `f${i}`, name: '', elevation }))
    const { jeu } = sessionDEssai(
      [
        { type: 'stairs', w: 2, d: 4, floor: 'f0', toFloor: 'f1' },
        ...floors.map(({ id: floor }) => ({ type: 'room' as const, pts, floor })),
      ],
      { carte: { kind: 'interieur', floors } },
    )
    const { position } = jeu.P.dada.root
    const sol = new WorldGround(jeu.W, 'f0')
    sol.followed = () => position
    jeu.P.world.ground = (x, z, h) => sol.height(x, z, h)
    for (const [z, y, floor] of [
      [11, 0.75, 'f0'],
      [9, 2.25, 'f1'],
      [15, 0, 'f0'],
      [15, 3, 'f1'],
    ] as const) {
      jeu.p.arrivee = { carte: 'essai', x: 10, z, floor }
      jeu.arrive()
      expect([sol.collide(position).y, sol.floor]).toEqual([y, floor])
    }
  })

  test('a door ends its chapter once its trigger has fired: a card, an automatic save, the next map', async () => {
    const items = [
      { type: 'door', to: 'ext-elk-hollow', fin: 4, si: 'Attack' },
      { type: 'trigger', name: 'Attack', x: 30 },
    ]
    const { jeu, poser, agir } = maison(items, { ...gameAtChapter(4), faits: { 'essai:o1': true } })
    poser(10, 9)
    const action = agir()
    expect(document.querySelector('.jeu-chap .n')?.textContent).toBe('Fin du chapitre 4')
    jeu.key(touche('e'))
    await action
    const suite = { chapitre: 5, carte: 'ext-v3ts4y--camp-overrun', annonce: true }
    expect(loadCurrentGame()).toMatchObject({ ...suite, arrivee: null })
    expect(listSaves()).toMatchObject([{ id: `auto-ch5-${jeu.p.creee}`, partie: suite }])
  })

  test('after a save the stored game is the saved one: however often it is cut short, it goes on from there', () => {
    const { jeu, poser } = sessionDEssai([{ type: 'trigger', kind: 'sauvegarde', name: 'Jeep' }])
    for (const x of [5, 20]) {
      poser(x, 9)
      jeu.p.temps = x
      jeu.save(jeu.triggers[0], null)
    }
    for (let i = 0; i < 2; i++) {
      const { jeu: reprise } = sessionDEssai([], { partie: loadCurrentGame()! })
      reprise.arrive()
      saveCurrentGame(reprise.p)
      expect([reprise.P.dada.root.position.x, lastSave(reprise.p)?.temps]).toEqual([20, 20])
    }
  })

  test('when storage refuses the record he is told, and stays in his chapter on his map', async () => {
    const { jeu, notes } = sessionDEssai([])
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('plein')
    })
    const fin = jeu.finChapitre(1)
    jeu.key(touche('e'))
    const dit = () => document.querySelector('.jeu-texte')?.textContent
    await expect.poll(dit).toContain('Sauvegarde automatique impossible')
    // One press ends the typing, the next the page.
    for (let i = 0; i < 2; i++) jeu.key(touche('e'))
    await fin
    expect([departs(), jeu.pret, jeu.p.chapitre, jeu.p.carte, jeu.p.annonce]).toEqual([
      [],
      true,
      1,
      'essai',
      undefined,
    ])
    expect(notes.at(-1)).toMatch(/^Impossible de continuer/)
  })

  test('restarting twice starts twice from the chapter as it began', () => {
    const { jeu } = sessionDEssai([])
    annoncer(jeu)
    for (let i = 0; i < 2; i++) {
      jeu.p.munitions.pistol = 0
      recommencer(jeu)
      expect(loadCurrentGame()).toMatchObject({
        annonce: true,
        munitions: { pistol: 15 },
        carte: 'ext-v3ts4y--the-fall',
      })
    }
  })
})

test.each<[Partial<MapItem>, number, object]>([
  [{ behavior: 'erre' }, 30, { du: true }],
  [{ behavior: 'surgit' }, 8, { du: true }],
  [{ behavior: 'surgit' }, 8.1, { du: false, proche: true }],
  [{ behavior: 'dort', radius: 10 }, 25, { du: true }],
  [{ behavior: 'dort' }, 21, { du: false, proche: false }],
])('the group %j at %d m', (groupe, d, statut) => {
  const { jeu, poser } = sessionDEssai([])
  poser(0, d)
  expect(jeu.etat({ o: { x: 0, y: 0, ...groupe } as MapItem, mons: [], up: false }, 20)).toMatchObject(statut)
})
