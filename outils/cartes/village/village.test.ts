/*
 * Builds the village by day, the village of the baptism and the two interiors once, and lets all
 * tests share them. One group checks the layout: nothing stuck in something else, no fence across
 * a street, a level stage for the endings. The other hands the day village and the interiors to a
 * solver and plays chapter 3 from its starting state. Most layout tests gather their offenders in
 * a list and compare it with an empty one, so that a failure names the things and their places.
 */
import { describe, expect, test } from 'vitest'
import { gameAtChapter } from '../../../src/jeu/etat/partie'
import { SPAWN } from '../../../src/jeu/rencontres/apparitions-vue'
import { ACCESSORY_MODELS } from '../../../src/props/accessoires'
import { BRIC_MODELS } from '../../../src/props/bric'
import { polylineDistance, toBuildingLocal } from '../../../src/world/geo'
import type { MapItem } from '../../../src/world/types'
import { deType } from '../../recit/cartes'
import { etatDe, Solveur } from '../../recit/solveur'
import { jalons } from '../chantier'
import { encombrements } from '../encombrement'
import { bapteme } from './bapteme'
import { village } from './base'
import { presbytere } from './presbytere'
import { salle } from './salle'

const [jour, aube, ...dedans] = [village(), bapteme(), salle(), presbytere()]
/**
 * Without the map of the baptism, since only chapter 3 is played here.
 */
const solveur = new Solveur(new Map([jour, ...dedans].map(map => [map.id, map])))
/** Half the width of a yard's things; the rest are within 0.3 m of their point. */
const RAYONS = new Map(
  Object.entries({
    voiture: 1,
    potager: 1.6,
    charrette: 1.1,
    poulailler: 0.9,
    puits: 1,
    pompe: 0.8,
    latrines: 0.7,
    cage: 0.7,
  }),
)

const rayon = ({ kind = '' }: MapItem) => RAYONS.get(kind) ?? 0.3
/**
 * Things drawn as a line may have no x of their own and are then named by their id.
 */
const nom = ({ kind, type, x, y, id }: MapItem) => (x ? `${kind ?? type} (${x}, ${y})` : id)

/**
 * Takes the thing as a circle about its point. A car, radius 1, has to stay 1.1 m off a fence and
 * 2 m off a well. In a street only the middle counts, 1.67 m either side for a width of 5, so the
 * verges can be used; items may lie there, and the main road is left out. For a building the point
 * is first turned into the building's own axes, so that slanted houses are measured rightly.
 */
function gene(chose: MapItem, autre: MapItem): boolean {
  const { x, y } = chose
  if (autre.type === 'fence') return polylineDistance(autre.pts!, x, y) < rayon(chose) + 0.1
  if (autre.type === 'prop') return Math.hypot(autre.x - x, autre.y - y) < rayon(chose) + rayon(autre)
  if (autre.type === 'path')
    return (
      chose.type !== 'item' && autre.kind !== 'route' && polylineDistance(autre.pts!, x, y) < autre.width! / 3
    )
  if (autre.type !== 'building') return false
  const [u, v] = toBuildingLocal(autre, x, y)
  return Math.abs(u) < autre.w! / 2 + rayon(chose) && Math.abs(v) < autre.d! / 2 + rayon(chose)
}

test('has twenty houses, and every kind of village prop, accessory and fence', () => {
  expect(jour.items.filter(({ kind }) => kind === 'maison')).toHaveLength(20)
  const sortes = new Set([...jour.items, ...aube.items].map(({ type, kind }) => `${type}/${kind}`))
  const clotures = ['palissade', 'muret de pierre', 'haie'].map(kind => `fence/${kind}`)
  // The keys of both model tables are compared as type/kind, so a model added there fails this
  // test until one of the two villages shows it.
  const voulues = [
    ...Object.keys({ ...ACCESSORY_MODELS, ...BRIC_MODELS }),
    ...clotures,
    'prop/place rituelle',
  ]
  expect(voulues.filter(cle => !sortes.has(cle))).toEqual([])
})

test.each([jour, aube])('$id has nothing in a wall, a fence, a street or another thing', map => {
  const choses = map.items.filter(({ type }) => ['prop', 'tree', 'item'].includes(type))
  const genes = choses.flatMap(chose =>
    map.items.filter(o => o !== chose && gene(chose, o)).map(o => `${nom(chose)} dans ${nom(o)}`),
  )
  const rues = deType(map, 'path')
  // Walks each fence in steps of 1 m. The palisade passes at the south gate because it stops 2.8 m
  // from the axis, while Main Street counts for 1.67 m.
  for (const cloture of deType(map, 'fence'))
    for (const [x, y] of jalons(cloture.pts!, 1))
      if (rues.some(({ pts, width }) => polylineDistance(pts!, x, y) < width! / 3))
        genes.push(`clôture en ${x}, ${y}`)
  expect(genes).toEqual([])
})

test.each(dedans)('$id has no furniture in a wall, in other furniture or before a door', map => {
  expect(encombrements(solveur.plan(map.id).world)).toEqual([])
})

test('leaves the stage of the endings level and empty, within sight of the manor', () => {
  const fin = aube.items.find(({ kind }) => kind === 'fin du jeu')!
  const manoir = aube.items.find(({ kind }) => kind === 'manoir')!
  expect(manoir.x).toBe(fin.x)
  expect(fin.y - manoir.y).toBeGreaterThanOrEqual(60)
  expect(fin.y - manoir.y).toBeLessThanOrEqual(70)
  // Reaches further left and south of the ending than right and north; with FIN it spans x 95 to
  // 110 and y 92 to 108.
  const enScene = (x: number, y: number) => x > fin.x - 9 && x < fin.x + 6 && y > fin.y - 2 && y < fin.y + 14
  const intrus = aube.items.filter(
    ({ type, pts, x, y }) =>
      type !== 'path' &&
      type !== 'trigger' &&
      (pts ? jalons(pts, 1) : [[x, y]]).some(([u, v]) => enScene(u, v)),
  )
  expect(intrus.map(nom)).toEqual([])
  const { cols, step, height } = aube.terrain!
  // The heights are one flat list, row after row: k % cols is the column and the whole quotient
  // the row, both times step for metres.
  const hauteurs = height.filter((_, k) => enScene((k % cols) * step, Math.floor(k / cols) * step))
  expect(Math.max(...hauteurs) - Math.min(...hauteurs)).toBeLessThan(0.1)
})

describe('chapter 3', () => {
  const debut = etatDe(gameAtChapter(3))

  test('takes one who hurries through the hall and the deacon’s house', () => {
    const { fini, actions } = solveur.bacler(debut, 'premiers')
    expect(fini).toBe(true)
    // The list is exact, so an extra errand or another order fails as well.
    expect(actions.map(({ item }) => item.name)).toEqual([
      "Deacon's House Key",
      'Star Seal',
      'Grille du domaine',
    ])
  })

  test('has the porters by the road before he turns into it, and not out of thin air before him', () => {
    const porteurs = jour.items.find(({ name }) => name === 'The Porters')!
    const [x, y] = jour.items.find(({ name }) => name === 'Church Lane')!.pts![0]
    expect(Math.hypot(porteurs.x - x, porteurs.y - y)).toBeLessThan(SPAWN.max)
  })

  test('gives what the next chapter starts with', () => {
    const { objets } = solveur.jouer(debut).etat
    // Names are lowered before the lookup because the solver's state holds them in lower case.
    expect(gameAtChapter(4).objets.filter(({ nom }) => !objets.has(nom.toLowerCase()))).toEqual([])
    expect(objets).toContain('remington 700 scoped rifle')
  })
})
