/*
 * Builds the manor as the game would get it and checks it in two ways: as a place, for its
 * furniture and its lamps, and as a story, by letting a solver play chapters 4 and 6 in it. One
 * map and one `Solveur` serve all the tests, and the solver knows no other map. Most checks
 * collect the offenders and expect an empty list, so that a failure names the room or the model at
 * fault.
 */
import { Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import { gameAtChapter } from '../../../src/jeu/etat/partie'
import { ROOM_STYLES } from '../../../src/props/manoir/style'
import { INTERIOR_MODELS } from '../../../src/props/meubles'
import { LIGHT_POOL_SIZE, polygonEdgeDistance } from '../../../src/world/geo'
import { rankedLamp, rankLamps } from '../../../src/world/scene/lights'
import { cartesDuJeu, deType } from '../../recit/cartes'
import { etatDe, PORTEES, Solveur } from '../../recit/solveur'
import { encombrements } from '../encombrement'
import { manoir } from '.'

const map = manoir()
const solveur = new Solveur(new Map([[map.id, map]]))
const COUPS_AU_COEUR = 6
/** Metres above the floor. */
const CAMERA = 1.9

// Styles are matched by room name, so a room renamed in `plan.ts` without its style fails here.
test('has every styled room, and every kind of furniture that no other house has for itself', () => {
  const noms = new Set(map.items.filter(({ type }) => type === 'room').map(({ name }) => name))
  expect(Object.keys(ROOM_STYLES).filter(nom => !noms.has(nom))).toEqual([])
  const maisons = [map, ...cartesDuJeu().values()]
  const sortes = new Set(maisons.flatMap(({ items }) => items.map(({ type, kind }) => `${type}/${kind}`)))
  expect(Object.keys(INTERIOR_MODELS).filter(cle => !sortes.has(cle))).toEqual([])
})

test('has no furniture in a wall, in other furniture or before a door', () => {
  expect(encombrements(solveur.plan(map.id).world)).toEqual([])
})

// A door counts for both rooms it touches, whichever declared it.
test('lights every room with a lamp of its own, seen from any of its doors', () => {
  const { world } = solveur.plan(map.id)
  const lampes = world.lightReqs.map(lampe => rankedLamp(world, lampe))
  const obscures = deType(map, 'room').filter(piece =>
    deType(map, 'door')
      .filter(porte => porte.floor === piece.floor && polygonEdgeDistance(piece.pts!, porte.x, porte.y) < 0.1)
      .some(porte => {
        // The camera must be moved before each ranking, since the scores sorted below depend on
        // it. Map y goes into the third coordinate, height being the second.
        world.camPos = new Vector3(porte.x, world.baseY(porte) + CAMERA, porte.y)
        rankLamps(world, lampes)
        return !lampes
          .toSorted((a, b) => a.score - b.score)
          .slice(0, LIGHT_POOL_SIZE)
          .some(({ room }) => room === piece)
      }),
  )
  expect(obscures.map(({ name }) => name)).toEqual([])
})

describe('the story', () => {
  // The order of the names counts too: a shortcut between wings changes this list.
  test('of chapter 4 takes one who hurries through every wing, and not into the cellar', () => {
    const debut = etatDe(gameAtChapter(4))
    const { fini, actions } = solveur.bacler(debut, 'premiers')
    expect(fini).toBe(true)
    expect(actions.filter(({ sorte }) => sorte !== 'ouvrir').map(({ item }) => item.name)).toEqual([
      'Passe de la gouvernante',
      'Trophy Room Key',
      'Stag Medallion',
      'Jo in the Library',
      'Clé du grenier',
      'FBI Radio',
      'The Camp Attack',
    ])
    expect(solveur.jouer(debut).actions.filter(({ item }) => item.floor === 'b1')).toEqual([])
  })

  // Starts already inside the manor. Sorting makes the order of the rescues indifferent.
  test('of chapter 6 needs no key of the house to free both and start the clock', () => {
    const { etat } = solveur.jouer({ ...etatDe(gameAtChapter(6)), carte: map.id })
    expect([...etat.sauves].sort()).toEqual(['Deputy Jo Pierce', 'Kevin Dawson'])
    expect(etat.rebours).toBe(true)
  })

  // Rounds count only if every region they can be picked up from lies on the Heart's side. The sum
  // must reach 4 × 6 = 24, for example two `BOITE` of 12; a box of shells adds just 1.
  test('of chapter 6 keeps rounds for the Heart behind the Root Wall, where none can be spent beforehand', () => {
    const plan = solveur.plan(map.id)
    const coeur = map.items.find(({ name }) => name === 'The Heart')!
    const derriere = plan.regionsDe(coeur, 0)
    const gardees = map.items.filter(
      item =>
        item.kind === 'munitions' &&
        [...plan.regionsDe(item, PORTEES.objet)].every(region => derriere.has(region)),
    )
    expect(gardees.reduce((n, { qty }) => n + qty!, 0)).toBeGreaterThanOrEqual(4 * COUPS_AU_COEUR)
  })
})
