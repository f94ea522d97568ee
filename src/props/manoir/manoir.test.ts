import {
  Box3,
  DoubleSide,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Raycaster,
  Triangle,
  Vector3,
} from 'three'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { buildInterior } from '../../world/interior'
import { setRenderMode } from '../../world/models/catalog'
import { registerHooks } from '../../world/registre'
import type { MapItem, MapWorld, Point2, Triple } from '../../world/types'
import { rectangle, type SalleDEssai, salleDEssai } from '../dev/salle-essai'
import { hangHeight, MANOR_PASSES } from '.'
import { ROOM_STYLES } from './style'

const ROOM = 'ess-0'
const WINDOW = { type: 'window', width: 1, x: 4, y: 0 }

beforeAll(() => {
  registerHooks(MANOR_PASSES)
  setRenderMode('final')
})

/** The builder skips an item that fails, with a warning. */
function house(options: SalleDEssai, change: (items: MapItem[]) => void = () => {}): MapWorld {
  const map = salleDEssai(options)
  change(map.items)
  const warn = vi.spyOn(console, 'warn')
  const world = buildInterior(map)
  expect(warn.mock.calls).toEqual([])
  return world
}

function partsOf(world: MapWorld, id = ROOM): Object3D[] {
  return world.floors.flatMap(({ group }) => group.children).filter(({ userData }) => userData.itemId === id)
}

function mesh(world: MapWorld, name: string, id = ROOM): Mesh {
  return partsOf(world, id).find(part => part.name === `final:manoir:${name}`) as Mesh
}

function area({ geometry: { attributes } }: Mesh): number {
  let sum = 0
  for (let i = 0; i < attributes.position.count; i += 3) {
    sum += new Triangle().setFromAttributeAndIndices(attributes.position, i, i + 1, i + 2).getArea()
  }
  return sum
}

/** The dressing that faces a ray first, by its material. */
function seen(world: MapWorld, from: Triple, way: Triple, id = ROOM): string | undefined {
  const fixed = partsOf(world, id).filter(({ userData }) => userData.fixe)
  const [hit] = new Raycaster(new Vector3(...from), new Vector3(...way).normalize()).intersectObjects(fixed)
  return hit?.object.name.replace('final:manoir:', '')
}

const farWall = (world: MapWorld, x: number, y: number) => seen(world, [x, y, 1], [0, 0, -1])
const above = (world: MapWorld, x: number, z: number, id = ROOM) => seen(world, [x, 1, z], [0, 1, 0], id)

describe('floor and walls', () => {
  test.each([
    [4, 0.085],
    [10, 0.081],
  ])('a room of %s m is dressed %s m inside its walls', (side, inset) => {
    const floor = mesh(house({ taille: [side, side] }), 'sol:parquet')
    const { min, max } = new Box3().setFromObject(floor)
    expect([min.x, min.z, side - max.x, side - max.z]).toEqual(Array(4).fill(expect.closeTo(inset, 5)))
    expect(floor.userData.lustre).toBe(0.4)
  })

  test.each([false, true])(
    'bands face the room and leave doors and windows free (drawn backwards: %s)',
    backwards => {
      const objets = [WINDOW, { type: 'door', width: 0.9, x: 6.5, y: 0 }]
      const world = house(
        { salle: { name: 'Library' }, objets },
        ([room]) => backwards && room.pts!.reverse(),
      )
      const column = (x: number) => [0.1, 0.6, 1.5, 2.8, 3.2].map(y => farWall(world, x, y)?.split(':')[0])
      expect(column(1)).toEqual(['moulure', 'lambris', 'mur', 'mur', 'moulure'])
      expect(column(4)).toEqual(['moulure', 'lambris', undefined, 'mur', 'moulure'])
      expect(column(6.5)).toEqual([undefined, undefined, undefined, 'mur', 'moulure'])
      expect(farWall(world, 7, 1.5)).toBe('moulure:#2e1a10')
    },
  )

  test('a side without a wall stays open', () => {
    const world = house({}, ([, wall]) => wall.pts!.splice(0, 1, [3, 0]))
    expect([farWall(world, 1.5, 2), farWall(world, 5, 2)]).toEqual([undefined, 'mur:rayures'])
  })

  test.each([
    ['tableau', [3.32, 4.68]],
    ['bibliothèque', [3.32]],
  ])('drapes beside a %s hang at %s', (kind, places) => {
    const world = house({ objets: [WINDOW, { kind, x: 5.6, y: 0.3 }] })
    expect(world._tissus!.groupes[0].list.map(({ T }) => T.x)).toEqual(places.map(x => expect.closeTo(x)))
  })

  test('sconces keep clear of pictures, and only those that burn ask for a light', () => {
    const taille: [number, number] = [10.162, 10.162]
    const bare = house({ taille })
    const sconces = (world: MapWorld) => [2.241, 5.841, 9.441].map(x => farWall(world, x, 2.1) === 'laiton')
    expect(sconces(bare)).toEqual([true, true, false])
    expect(sconces(house({ taille, objets: [{ kind: 'tableau', x: 3.3, y: 0.1 }] }))).toEqual([
      false,
      true,
      false,
    ])
    const flames = partsOf(bare).find(part =>
      (part as Mesh<never, Material>).material.name.includes('flamme'),
    ) as Mesh
    expect(bare.lightReqs.filter(({ kind }) => kind === 'bougie').length).toBe(
      flames.geometry.attributes.position.count / 12,
    )
  })

  test.each(Object.keys(ROOM_STYLES))('%s is closed above, sound, and the same twice', name => {
    const numbers = (world: MapWorld) =>
      partsOf(world).flatMap(part =>
        Object.values((part as Mesh).geometry.attributes).flatMap(({ array }) => [...array]),
      )
    const [world, again] = [0, 1].map(() => house({ salle: { name }, objets: [WINDOW] }))
    for (const [x, z] of [
      [1, 1],
      [4, 2],
      [4.1, 3.4],
      [6, 5],
    ])
      expect(above(world, x, z)).toBeDefined()
    expect(numbers(world).every(Number.isFinite)).toBe(true)
    expect(numbers(world).join()).toBe(numbers(again).join())
  })
})

describe('a room drawn inside a larger one', () => {
  const inside = { id: 'dedans', type: 'room', name: 'Kitchen', pts: rectangle(5, 0, 8, 3) }
  // biome-ignore format: corners
  const partition: Partial<MapItem> = { type: 'wall', kind: 'cloison', pts: [[5, 0], [5, 3], [8, 3]] }
  const nested = (options: SalleDEssai = {}) =>
    house({ salle: { name: 'Library' }, ...options, objets: [inside, partition, { ...WINDOW, x: 6.5 }] })

  test('shows nothing of it', () => {
    const world = nested()
    // biome-ignore format: down, up, and to the wall that both share
    const ways: Triple[] = [[0, -1, 0], [0, 1, 0], [0, 0, -1]]
    const round = (x: number, z: number) => ways.map(way => seen(world, [x, 1.5, z], way))
    expect(round(7.6, 1.3)).toEqual([undefined, undefined, undefined])
    expect(round(2, 5)).not.toContain(undefined)
    expect(farWall(world, 4.5, 1.5)).toBe('mur:damas vert')
    expect(world._tissus).toBeUndefined()
    expect(seen(world, [7.6, 1.5, 1.3], [0, 0, -1], 'dedans')).toBe('mur:pierre')
  })

  test('leaves it the wall and the ceiling above its own', () => {
    const world = nested({ salle: { name: 'Library', height: 6 } })
    expect([1.5, 4.5].map(y => farWall(world, 7.6, y))).toEqual([undefined, 'mur:damas vert'])
    expect(seen(world, [7.6, 4.5, 1.3], [0, 1, 0])).toBeDefined()
  })

  test('is not the corridor round its corner', () => {
    // biome-ignore format: corners
    const pts: Point2[] = [[8, 0], [9, 0], [9, 8], [0, 8], [0, 7], [8, 7]]
    const world = house({ objets: [{ type: 'room', pts }] })
    expect(seen(world, [4, 1.5, 3], [1, 0, 0])).toBe('mur:rayures')
  })
})

describe('ceilings', () => {
  const UPSTAIRS = { id: 'haut', type: 'room', floor: 'f1', pts: rectangle(0, 0, 8, 7) }
  const inside = (8 - 0.162) * (7 - 0.162)

  test('a stairwell that crosses the outline takes only its share of ceiling and floor, and stops the beams', () => {
    const flight = { type: 'stairs', kind: 'escalier', toFloor: 'f1', w: 2, d: 4, x: 4, y: 1 }
    const world = house({ salle: { name: 'Kitchen' }, objets: [flight, UPSTAIRS] })
    expect(area(mesh(world, 'plâtre'))).toBeCloseTo(inside - 2 * (3 - 0.081), 3)
    expect(area(mesh(world, 'sol:parquet', 'haut'))).toBeCloseTo(
      (8 - 0.312) * (7 - 0.312) - 2 * (3 - 0.156),
      3,
    )
    expect([above(world, 3.2, 1.5), above(world, 3.2, 5)]).toEqual([undefined, 'moulure:#2a180e'])
  })

  test('a gallery inside a tall hall has no ceiling of its own, and takes its wall from the hall', () => {
    const world = house({ salle: { height: 6.6 }, objets: [{ ...UPSTAIRS, pts: rectangle(0, 0, 3, 3) }] })
    expect(mesh(world, 'plâtre', 'haut')).toBeUndefined()
    expect([farWall(world, 1.5, 5), farWall(world, 5, 5)]).toEqual([undefined, 'mur:rayures'])
  })

  test('a breach opens the attic to sky and rain, and is patched in the room below', () => {
    const marker = { kind: 'trou rapiécé', floor: 'f1', x: 4, y: 3.5 }
    const world = house({ objets: [{ ...UPSTAIRS, name: 'Breach Attic' }, marker] })
    expect(area(mesh(world, 'plâtre', 'haut'))).toBeCloseTo((8 - 0.312) * (7 - 0.312) - Math.PI * 2.6 ** 2, 0)
    expect([mesh(world, 'ciel-brèche', 'haut'), mesh(world, 'trou-noir')]).not.toContain(undefined)
    expect(world._rabats!.items.length).toBe(4)
    const { position } = (world.group.getObjectByName('pluie de la brèche') as Mesh).geometry.attributes
    const before = position.getY(0)
    for (const anim of world.anims) anim(0.01, 0.01)
    expect(before - position.getY(0)).toBeCloseTo(0.013 * (2.8 - 0.17 + 1.5), 4)
  })

  test("the dome's slit turns with the telescope", () => {
    const world = house({
      salle: { name: 'Observatory' },
      objets: [{ kind: 'télescope', x: 4, y: 3.5, rot: 90 }],
    })
    const towards = (x: number) => seen(world, [4, 3.9, 3.5], [x, 0.55, 0.03])
    expect([towards(1), towards(-1)]).toEqual(['ciel-coupole', expect.stringMatching(/planches|fer/)])
  })
})

describe('stairs', () => {
  test.each([
    [0, 'chemin-escalier'],
    [-3, 'pierre'],
  ])('from %s m one treads on %s, where the world says that the ground is', (niveau, tread) => {
    const flight = {
      id: 'volée',
      type: 'stairs',
      kind: 'escalier',
      toFloor: 'f1',
      w: 1.2,
      d: 5,
      rot: 90,
      x: 4,
      y: 3.5,
    }
    const world = house({ niveau, objets: [flight] })
    for (const x of [2.1, 4.1, 6.1]) {
      const [hit] = new Raycaster(new Vector3(x, 9, 3.5), new Vector3(0, -1, 0)).intersectObjects(
        partsOf(world, 'volée'),
      )
      expect(hit.object.name).toBe(`final:manoir:${tread}`)
      expect(Math.abs(hit.point.y - world.ground(x, 3.5, { floor: 'f0' }))).toBeLessThan(0.2)
    }
  })

  test('a railing of 2.6 m has 16 balusters between two posts', () => {
    const pts: [number, number][] = [
      [2, 2],
      [2, 4.6],
      [2.04, 4.6],
    ]
    const { geometry } = mesh(
      house({ objets: [{ id: 'rampe', type: 'wall', kind: 'grillage', pts }] }),
      'chêne',
      'rampe',
    )
    const hits = new Raycaster(new Vector3(2.01, 0.5, 0), new Vector3(0, 0, 1)).intersectObject(
      new Mesh(geometry, new MeshBasicMaterial({ side: DoubleSide })),
    )
    expect(hits.length).toBe(2 * (16 + 2))
  })
})

test.each([
  ['over a wainscot of 1.2', 'Library', 3.6, [], 0.24],
  ['on full panelling', 'Trophy Room', 3.6, [], 0],
  ['under a low cornice', 'Library', 2.6, [], 0.1],
  ['over a counter', 'Kitchen', 3.6, [{ kind: 'plan de travail', x: 5.2, y: 0.4 }], 0.37],
  ['beside a short one', 'Kitchen', 3.6, [{ kind: 'plan de travail', variant: -1, x: 5.3, y: 0.4 }], 0],
  ['with a sink behind the wall', 'Kitchen', 3.6, [{ kind: 'évier', x: 4, y: -0.3 }], 0],
])('a picture %s', (_, name, hauteur, objets, raise) => {
  const picture = { id: 'toile', type: 'furniture', x: 4, y: 0.1, rot: 180 }
  const world = house({ salle: { name }, hauteur, objets })
  expect(hangHeight(world, picture, { bottom: 1.1, top: 1.95 })).toBeCloseTo(raise)
  expect(hangHeight(world, { ...picture, y: -1 }, { bottom: 1.1, top: 1.95 })).toBe(0)
})
