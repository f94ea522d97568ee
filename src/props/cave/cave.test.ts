/*
 * Checks of the cellar props that need no renderer: pipework, bones, the bone heap and the cocoon.
 * The pipe tests go through a helper that lays pipes in a bare-bones world and hands back their
 * vertices, so each test only asks where those points lie. The rest look at meshes directly, at
 * their index, resting height, materials and attributes.
 */
import { Box3, type Mesh, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { InteriorFloor, MapItem, MapWorld, Point2 } from '../../world/types'
import { CELLAR_MODELS } from '.'
import { type BoneKey, boneGeometry } from './os'
import { BONE_SHAPES } from './os-champs'
import { Heap } from './ossements'
import { pipework } from './tuyauterie'

// biome-ignore format: four corners
const ROOM: Point2[] = [[0, 0], [12, 0], [12, 8], [0, 8]]

function pipes(pts: Point2[], ...items: Partial<MapItem>[]): Vector3[] {
  const meshes: Mesh[] = []
  // Only `map.items` and `add` are supplied, so `pipework` may use nothing else of the world here.
  const world = { map: { items }, add: (mesh: Mesh) => meshes.push(mesh) } as unknown as MapWorld
  pipework(world, { id: 'roo-1', pts } as MapItem, { id: 'f0', elevation: 0, height: 4.8 } as InteriorFloor)
  return meshes.flatMap(
    ({
      geometry: {
        attributes: { position },
      },
    }) => Array.from({ length: position.count }, (_, i) => new Vector3().fromBufferAttribute(position, i)),
  )
}

test('the pipes are the same however the outline was drawn', () => {
  const [a, b, c, d] = ROOM
  // A checksum weighted by axis and by `i % 7`, so that swapped coordinates or reordered vertices
  // show too.
  const print = (pts: Point2[]) =>
    pipes(pts).reduce((sum, { x, y, z }, i) => sum + (x + 2 * y + 3 * z) * (i % 7), 0)
  expect(
    [
      [d, c, b, a],
      [a, d, c, b],
      [a, b, b, c, d, a],
    ].map(print),
  ).toEqual(Array(3).fill(print(ROOM)))
  expect(
    new Box3(new Vector3(0, 0, 0), new Vector3(12, 4.8, 8)).containsBox(
      new Box3().setFromPoints(pipes(ROOM)),
    ),
  ).toBe(true)
  // An outline that encloses no area gets no pipes.
  expect(pipes([a, b, b, a])).toEqual([])
})

test('pipes keep away from furniture, and from above the boiler', () => {
  // An item's y on the map is z in the room, hence 0.8 against z.
  const low = ({ x, y, z }: Vector3) => y < 2.5 && Math.hypot(x - 1, z - 0.8) < 0.9
  expect(
    [pipes(ROOM), pipes(ROOM, { type: 'furniture', kind: 'table', x: 1, y: 0.8 })].map(all => all.some(low)),
  ).toEqual([true, false])
  // No limit on y: a pipe at any height over the boiler counts.
  const over = ({ x, z }: Vector3) => Math.abs(x - 6) < 2.4 && Math.abs(z - 4) < 1.2
  expect(
    [pipes(ROOM), pipes(ROOM, { type: 'furniture', kind: 'chaudière', x: 6, y: 4 })].map(all =>
      all.some(over),
    ),
  ).toEqual([true, false])
})

test.each(Object.keys(BONE_SHAPES) as BoneKey[])('the %s is a closed mesh', key => {
  const index = [...boneGeometry(key).index!.array]
  // The third corner of a triangle leads back to its first.
  const edges = index.map((a, i) => [a, index[i % 3 === 2 ? i - 2 : i + 1]])
  const known = new Set(edges.map(String))
  expect(edges.length).toBeGreaterThan(300)
  // Each edge must also be run the other way by a neighbour, which proves both closure and one
  // consistent winding.
  expect(edges.filter(([a, b]) => !known.has(`${b},${a}`))).toEqual([])
})

test('a bone rests on the floor, or on what was laid before it', () => {
  const heap = new Heap()
  const restsAt = (x: number) => heap.restingPlace([new Vector3()], x, 0, 0, [0, 0, 0]).elements[13]
  heap.stamp([new Vector3(-0.2, 0.1, -0.2), new Vector3(0.2, 0.1, -0.2), new Vector3(0, 0.1, 0.2)])
  // At x = 0 the triangle at 0.1 carries the point, plus 0.0005 of clearance; at 0.4 and 2 there
  // is only floor.
  expect([0, 0.4, 2].map(x => restsAt(x).toFixed(4))).toEqual(['0.1005', '0.0005', '0.0005'])
})

test("the cocoon's shadow moves with its flesh, and its silk throws none", () => {
  const cocoon = CELLAR_MODELS['furniture/cocon']({}) as Object3D
  const [flesh, silk] = ['chair-du-cocon', 'soie-voile'].map(
    name => cocoon.getObjectByName(`final:cave:${name}`) as Mesh,
  )
  expect(flesh.customDistanceMaterial?.customProgramCacheKey()).toContain('cave-ombre')
  expect([flesh.castShadow, silk.castShadow, silk.geometry.attributes.color.itemSize]).toEqual([
    true,
    false,
    4,
  ])
})
