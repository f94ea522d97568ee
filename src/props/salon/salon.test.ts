/*
 * Builds the furniture of the salon and the cellar and measures the result, without drawing
 * anything. The registered models are spread into pairs of kind and variant, which feed both the
 * test of single pieces and the room that holds them all. Tests that need a room go through one
 * helper, which sets the render mode first and then builds; they read heights, boxes or vertex
 * counts from what it returns. The last test needs no model and takes the globe's outlines as
 * plain polygons.
 */
import { Box3, type Mesh, type Object3D } from 'three'
import { expect, test, vi } from 'vitest'
import { pointInPolygon } from '../../shared/maths'
import { buildInterior } from '../../world/interior'
import { setRenderMode } from '../../world/models/catalog'
import type { MapItem, Point2 } from '../../world/types'
import { CELLAR_MODELS } from '../cave'
import { salleDEssai } from '../dev/salle-essai'
import { times } from '../meubles/solides'
import '../registres'
import { SALON_MODELS } from '.'
import { GLOBE_OUTLINES } from './data/cotes'

const MODELS = { ...SALON_MODELS, ...CELLAR_MODELS }
const VARIANTS: Record<string, number> = {
  cheminée: 3,
  bibliothèque: 4,
  tapis: 3,
  lustre: 2,
  sang: 3,
  creux: 2,
  casier: 2,
  cocon: 3,
  racines: 2,
}
/**
 * The part of the key after the slash is the kind. One that VARIANTS doesn't list counts as having
 * a single variant.
 */
const PIECES = Object.keys(MODELS)
  .map(key => key.split('/')[1])
  .flatMap(kind => times(VARIANTS[kind] ?? 1, variant => ({ kind, variant })))

function furnished(hauteur: number, ...objets: Partial<MapItem>[]) {
  setRenderMode('final')
  return buildInterior(salleDEssai({ hauteur, objets: objets.map(item => ({ x: 4, y: 3, ...item })) }))
}

test.each(PIECES)(
  '$kind $variant is whole, and the same twice',
  ({ kind, variant }) => {
    // The second build asks for the variant plus the count, so tapis 1 is compared with tapis 4:
    // numbers past the end must wrap round, and a repeat must give the same geometry.
    const [first, second] = [variant, variant + (VARIANTS[kind] ?? 1)].map(variant => {
      const model = MODELS[`furniture/${kind}`]({ variant }) as Object3D
      const arrays = (model.children as Mesh[]).flatMap(({ geometry }) =>
        Object.values(geometry.attributes).map(({ array }) => array as Float32Array),
      )
      expect(model.userData.info).toBeDefined()
      // One NaN or infinity anywhere in an array spoils its sum, so checking the sums checks the
      // arrays.
      return arrays.map(array => array.reduce((sum, x) => sum + x))
    })
    expect(first.every(Number.isFinite)).toBe(true)
    expect(second).toEqual(first)
  },
  30_000,
)

test('a room that holds them all builds without a warning', () => {
  const warn = vi.spyOn(console, 'warn')
  furnished(4.8, ...PIECES)
  // The 24 is the number of registered kinds and must change when a model is added or removed.
  expect([Object.keys(MODELS).length, warn.mock.calls]).toEqual([24, []])
})

test.each([
  [3, 2.36],
  [4.5, 3.86],
])('on a storey of %d m a bookcase is %d m high', (storey, height) => {
  const [models] = furnished(storey, { kind: 'bibliothèque' }).placed.values()
  expect(new Box3().setFromObject([...models.keys()][0]).max.y).toBeCloseTo(height, 3)
})

test.each([
  [5.2, 8],
  [4.5, 0],
])('in a room of %d m a chandelier gets %d more links', (height, links) => {
  let vertices = 0
  furnished(height, { kind: 'lustre' }).group.traverse(object => {
    if (object.userData.noPick && object.name === 'final:meuble:fonte')
      vertices += (object as Mesh).geometry.attributes.position.count
  })
  // A link counts 108 vertices, so eight more make 864.
  expect(vertices / (3 * 6 * 6)).toBe(links)
})

test('a chandelier comes down from a low ceiling', () => {
  const boxes = [...furnished(3.5, { kind: 'lustre' }).placed.values()].flatMap(models =>
    [...models].flatMap(([model, places]) =>
      places.map(({ m }) => new Box3().setFromObject(model).applyMatrix4(m)),
    ),
  )
  const { min, max } = boxes.reduce((box, other) => box.union(other))
  expect([max.y < 3.5, min.y > 2]).toEqual([true, true])
})

test('towns lie on their continents, and the seas between them stay open', () => {
  // An outline is a flat list of longitude, latitude, longitude and so on. A point in no outline
  // gives undefined, which is what the two seas expect.
  const landAt = ([lon, lat]: number[]) =>
    Object.entries(GLOBE_OUTLINES).find(([, flat]) =>
      pointInPolygon(
        times(flat.length / 2, (i): Point2 => [flat[2 * i], flat[2 * i + 1]]),
        lon,
        lat,
      ),
    )?.[0]
  // Bangor, Madrid, Madurai, Riyadh, Timbuktu, Lima's hinterland; Hudson Bay, the Mediterranean
  const places = [
    [-68.8, 45.2],
    [-3.7, 40.4],
    [78, 10],
    [46.7, 24.7],
    [-3, 16.8],
    [-75, -11],
    [-85, 59],
    [18, 35],
  ]
  expect(places.map(landAt)).toEqual(['amn', 'eur', 'eur', 'eur', 'afr', 'ams', undefined, undefined])
})
