import { describe, expect, test, vi } from 'vitest'
import { CHAPTERS } from '../../src/jeu/etat/chapitres'
import { gameAtChapter, newGame } from '../../src/jeu/etat/partie'
import type { MapDocument, MapItem } from '../../src/world/types'
import { Chantier } from '../cartes/chantier'
import { relireAbords } from './abords'
import { cartesDuJeu, nommes } from './cartes'
import { arriver, raconter } from './coupure'
import { relire, relireSurPlace } from './relecture'
import { type Action, accomplir, type Etat, etatDe, Solveur } from './solveur'

describe('on a small map', () => {
  const [{ carte: ID }] = CHAPTERS
  const SORTIE = { kind: 'changement de carte', x: 35, y: 10, fin: 1, chapitre: '1' }

  /** A field, cut in two by a barrier that wants a key. */
  function champ(...items: [string, Partial<MapItem>][]): MapDocument {
    const lieu = new Chantier('exterieur', { id: ID, size: [40, 20] })
    lieu.pose('spawn', { x: 3, y: 10 })
    lieu.pose('trigger', { kind: 'barrage', x: 20, y: 10, w: 2, d: 30, requis: 'Key' })
    lieu.pose('trigger', SORTIE)
    for (const [type, fields] of items) lieu.pose(type, fields)
    return lieu.map
  }
  const solveur = (map: MapDocument) => new Solveur(new Map([[ID, map]]))
  const cle = (x: number, plus = {}): [string, Partial<MapItem>] => [
    'item',
    { name: 'Key', x, y: 10, ...plus },
  ]

  test.each([
    ['before its lock', [cle(8)], true],
    ['behind its lock', [cle(30)], false],
    [
      'in a closed yard',
      [
        cle(8),
        [
          'fence',
          {
            height: 2,
            pts: [
              [5, 7],
              [11, 7],
              [11, 13],
              [5, 13],
              [5, 7],
            ],
          },
        ],
      ],
      false,
    ],
    [
      'given by somebody',
      [cle(30, { si: '—' }), ['npc', { x: 9, y: 4, behavior: 'parle', texte: '…', donne: 'Key' }]],
      true,
    ],
  ] as [string, [string, Partial<MapItem>][], boolean][])('a key %s', (_, items, fini) => {
    expect(solveur(champ(...items)).jouer(etatDe(newGame())).fini).toBe(fini)
  })

  test('who hurries takes only what he must', () => {
    const { actions } = solveur(champ(['item', { name: 'Note', x: 6, y: 4 }], cle(8))).bacler(
      etatDe(newGame()),
      'premiers',
    )
    expect(actions.map(({ item }) => item.name)).toEqual(['Key'])
  })

  test.each([
    [cle(8, { si: 'Nothing' }), 'nomme 0 déclencheurs'],
    [['npc', { x: 4, y: 4, donne: 'Hat' }], "n'est pas sur cette carte"],
    [['npc', { x: 4, y: 4, name: 'Kevin Dawson', compte: 'oui' }], 'ne peut pas être sauvé'],
    [['door', { x: 4, y: 4, to: 'int-nowhere' }], "n'existe pas"],
    [['trigger', { x: 4, y: 4, fin: 3 }], 'il lui faut ce chapitre'],
    [['trigger', { x: 4, y: 4, variante: 'Hat' }], '« Hat » : 0 sens'],
    [['trigger', { x: 4, y: 4, montre: '12.5' }], "n'est pas un point"],
    [['trigger', { x: 4, y: 4, montre: '12,9|Jo' }], "ni quelqu'un"],
    [['trigger', { x: 4, y: 4, montre: '12,9,fermée' }], 'aucune porte'],
    [['trigger', { x: 4, y: 4, montre: '12,90' }], 'trop loin'],
    [['trigger', { x: 4, y: 4, montre: '6,4||12,90' }], 'trop loin'],
    [['trigger', { x: 4, y: 4, variante: 'Key', name: 'Key' }], '« Key » : 2 sens'],
  ] as [[string, Partial<MapItem>], string][])('the proof-reader finds %j', (item, faute) => {
    const map = champ(cle(9), item)
    expect(relire(map, new Map([[ID, map]]))).toEqual([expect.stringContaining(faute)])
  })
})

describe('the game', () => {
  const cartes = cartesDuJeu()
  const solveur = new Solveur(cartes)
  /** Who vaults finds ways round what should hold him. */
  const sauteur = new Solveur(cartes, { sauts: true })

  test.each([...cartes.keys()])('%s has no fault in its story, and all of it can be reached', id => {
    expect([...relire(cartes.get(id)!, cartes), ...relireSurPlace(solveur.plan(id))]).toEqual([])
  })

  test.each([...cartes.keys()])('%s: who stands before a thing is offered that thing', id => {
    expect(relireAbords(solveur.plan(id))).toEqual([])
  })

  test.each(CHAPTERS)('chapter $n can be ended from its own kit, from wherever one goes', ({ n }) => {
    expect(solveur.jouer(etatDe(gameAtChapter(n)))).toMatchObject({ fini: true, pieges: [] })
  })

  test.each(['premiers', 'derniers'] as const)(
    'who skips all he can (the %s first) can still save both',
    ordre => {
      let etat: Etat = etatDe(newGame())
      for (const { n, carte } of CHAPTERS.slice(0, -1)) {
        expect(etat).toMatchObject({ chapitre: n, carte })
        etat = sauteur.bacler(etat, ordre).etat
      }
      const { fini, etat: fin } = solveur.jouer(etat)
      expect([fini, [...fin.sauves].sort()]).toEqual([true, ['Deputy Jo Pierce', 'Kevin Dawson']])
    },
  )

  /** Something of the story hangs on having heard him, or on the trigger's having fired. */
  function compte({ sorte, carte, item }: Action): boolean {
    const { donne, fuite, emmene, soin, requis, kind, fin, to } = item
    if (sorte !== 'parler' && sorte !== 'declencher') return false
    const attendu = cartes
      .get(carte)!
      .items.some(({ si }) => si && nommes(cartes.get(carte)!, 'trigger', si)[0] === item)
    return (
      attendu ||
      !!(donne || fuite || emmene || soin || requis || fin || to || item.compte) ||
      /rebours/.test(kind!)
    )
  }

  test('a page that is closed in the middle of a text leads on to every ending that the whole text leads to', async () => {
    const garde = new Map<string, string>()
    vi.stubGlobal('localStorage', {
      getItem: (cle: string) => garde.get(cle) ?? null,
      setItem: (cle: string, texte: string) => garde.set(cle, texte),
    })
    const etat = etatDe(newGame())
    for (const { n } of CHAPTERS) {
      const { actions, etat: suite } = solveur.jouer(etat)
      for (const action of actions) {
        const map = cartes.get(action.carte)!
        const { name, kind, donne } = action.item
        if (compte(action)) {
          const fins = async (coupe: boolean) =>
            solveur.fins(etatDe(await raconter(map, etat, action.item, { coupe })))
          const voulues = await fins(false)
          expect([n, name, voulues]).toEqual([n, name, expect.arrayContaining(['A'])])
          expect([n, name, await fins(true)]).toEqual([n, name, voulues])
        }
        if (action.sorte === 'declencher' && (donne || kind === 'compte à rebours')) {
          // As older versions left it: it has fired, and nothing came of it.
          const bloque = { ...etat, faits: new Set([...etat.faits, action.fait]) }
          expect([n, name, solveur.fins(etatDe(arriver(map, bloque)))]).toEqual([
            n,
            name,
            expect.arrayContaining(['A']),
          ])
        }
        accomplir(action, map, etat)
      }
      Object.assign(etat, suite)
    }
    vi.unstubAllGlobals()
  })

  test.each([
    ['B', ['Kevin Dawson']],
    ['B', ['Deputy Jo Pierce']],
    ['C', ['Kevin Dawson', 'Deputy Jo Pierce']],
  ])('ending %s is reached by leaving %j', (_, laisses) => {
    const debut = etatDe(gameAtChapter(6))
    const paroles = solveur
      .jouer(debut)
      .actions.filter(({ item }) => item.compte && laisses.includes(item.name!))
    const refus = paroles.flatMap(({ carte, item }) => [`${carte}:${item.id}`, `${carte}:${item.id}:avec`])
    const { fini, etat } = solveur.jouer(debut, new Set(refus))
    expect([fini, etat.sauves.size]).toEqual([true, 2 - laisses.length])
  })
})
