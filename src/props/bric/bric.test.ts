/*
 * Checks the models of BRIC_MODELS against a table of names and infos, then tests the kit's
 * geometry and a few finished props. The table is flattened into VARIANTS, which drives the tests
 * of identity, repeatability and build order; they compare models through fingerprints, since two
 * builds are never the same objects. The later tests measure real vertices, rays and material
 * uniforms, so they catch a shape that is wrong though its name and info are right.
 */
import {
  Box3,
  type BufferGeometry,
  type Material,
  type Mesh,
  type MeshStandardMaterial,
  type Object3D,
  Raycaster,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { expect, test, vi } from 'vitest'
import { patchNames, patchOf } from '../../shared/patch'
import { rng } from '../../shared/random'
import { verticesOf } from '../../shared/shapes'
import type { FinalModels, ModelInfo } from '../../world/types'
import { BRIC_MODELS } from '.'
import { packCord } from './ferme/tas-de-bois'
import {
  bricParts,
  corrugatedSheet,
  logGeometry,
  BRIC_MATERIALS as M,
  placeMatrix,
  plankGeometry,
  poolGeometry,
  subAssembly,
  tubeGeometry,
} from './kit'

const r = (radius: number) => ({ r: radius })
const box = (w: number, d: number): ModelInfo => ({ box: [w, d] })
/**
 * Only the number of wall segments is compared, not where they lie.
 */
const walls = (count: number) => ({ segs: expect.objectContaining({ length: count }) })
/** Each variant's name and info. */
// biome-ignore format: a table
const MODELS: Record<string, [string, ModelInfo][]> = {
  tonneau: [['tonneau', r(0.34)], ['tonneau', r(0.34)], ['tonneau couché', r(0.4)], ['baril brûlant', {
    r: 0.32, fire: { y: 0.72, r: 0.18, h: 0.95 }, light: { y: 1.2, z: 0, color: '#ff8a40', power: 1.4, kind: 'feu', prio: 2 } }]],
  caisse: [['caisse', r(0.36)], ['pile de caisses', box(1.4, 0.75)], ['caisse éventrée', r(0.42)]],
  'tas de bois': [['bois cordé', box(3, 0.9)], ['tas de rondins', r(0.9)], ['billot', r(0.4)]],
  brouette: [['brouette', r(0.5)], ['brouette', r(0.6)]],
  banc: [['banc', box(1.7, 0.6)], ['banc de rondin', box(2.2, 0.45)]],
  'botte de foin': [['botte de foin', r(0.45)], ['meule de foin', box(2.8, 0.6)], ['botte éventrée', r(0.5)]],
  outils: [['outils', r(0.25)], ['chevalet', r(0.5)], ['meule', r(0.45)]],
  seau: [['seaux', r(0.3)], ['bidons à lait', r(0.45)]],
  épouvantail: [['épouvantail', r(0.15)]],
  potager: [['potager', { low: true, ...walls(10) }]],
  latrines: [['latrines', box(1.3, 1.3)]],
  poulailler: [['poulailler', { ...box(1.7, 1.15), low: true, ...walls(3) }]],
  cage: [['cage', walls(5)], ['cage', walls(4)]],
  totem: [['totem', r(0.3)]],
  pilori: [['pilori', box(2, 1.4)]],
  séchoir: [['séchoir à peaux', box(2.8, 0.4)], ['gibier pendu', r(0.4)]],
  pompe: [['pompe', box(2.2, 1.5)]],
  pneus: [['pneus', r(0.5)]],
  bidons: [['fûts', r(0.7)], ['jerricans', r(0.35)], ['jerricans', r(0.35)]],
  panneau: new Array(4).fill(['panneau', r(0.25)]),
  'boîte aux lettres': new Array(4).fill(['boîte aux lettres', r(0.15)]),
  chaise: [['chaise berçante', r(0.35)], ['chaise renversée', r(0.35)]],
  lanterne: [['lanterne sur crosse', r(0.1)]],
  bougies: new Array(2).fill(['bougies', { r: 0, light: { y: 0.6, z: 0, color: '#ffb060', power: 0.9, kind: 'bougie', prio: 0 } }]),
  'autel de route': [['autel de route', r(0.25)]],
  indice: [['vélo couché', r(0.35)], ['laine aux barbelés', r(0)], ['laisse', r(0)]],
}
/**
 * Carries the number of variants of its kind along with each one, so that a test can ask for a
 * variant past the end.
 */
const VARIANTS = Object.entries(MODELS).flatMap(([kind, list]) =>
  list.map(([name, info], variant) => ({ kind, variant, name, info, count: list.length })),
)

/**
 * The table can be swapped, which lets a freshly loaded copy of the models be built in the same
 * way.
 */
const build = (kind: string, variant = 0, table: FinalModels = BRIC_MODELS) =>
  table[`prop/${kind}`]({ variant }) as Object3D
const meshOf = (model: Object3D, name: string) => model.getObjectByName(`final:${name}`) as Mesh

/** Each mesh's name, a sum over its vertices that is NaN as soon as one is, and its material's look. */
function fingerprint(model: Object3D) {
  return (model.children as Mesh[]).map(({ name, geometry, material }) => {
    // Takes in each attribute the geometry has, so a change in normals, uvs or colours shows as
    // well as one in positions.
    const arrays = Object.values(geometry.attributes).map(({ array }) => array as Float32Array)
    // The weights run from 1 to 7 by index, so two unequal values that trade places change the sum
    // unless their indices differ by a multiple of 7. The total is carried from one attribute into
    // the next.
    const sum = arrays.reduce(
      (total, array) => array.reduce((part, value, i) => part + value * (1 + (i % 7)), total),
      0,
    )
    // Plain values instead of the material itself, so that models from two separate loads of the
    // modules can be equal.
    const { color, roughness, metalness, side, map } = material as MeshStandardMaterial
    return { name, sum, look: [color?.getHex(), roughness, metalness, side, map?.name] }
  })
}

test.each(VARIANTS)('$kind $variant is its model, the same twice', ({ kind, variant, name, info, count }) => {
  const model = build(kind, variant)
  const meshes = fingerprint(model)
  expect([model.name, model.userData.info]).toEqual([name, info])
  // Filtering instead of asking yes or no makes a failure list the meshes concerned.
  expect(meshes.filter(({ sum }) => !Number.isFinite(sum))).toEqual([])
  // Names must be unique within a model, or meshOf would find only the first of those that share
  // one.
  expect(new Set(meshes.map(mesh => mesh.name)).size).toBe(meshes.length)
  // The variant has to wrap round before it seeds anything: tonneau has 4, so its variant 5 must
  // equal variant 1.
  expect(fingerprint(build(kind, variant + count))).toEqual(meshes)
})

test('no two variants are alike, and none depends on which was built first', async () => {
  const first = VARIANTS.map(({ kind, variant }) => fingerprint(build(kind, variant)))
  // The table holds 54 variants and each must have its own sum in its first mesh. Adding or
  // removing a row's entry means changing this number.
  expect(new Set(first.map(meshes => meshes[0].sum)).size).toBe(54)
  // Empties the module cache, so the import below runs the modules anew, with nothing left over
  // from the first round. Building backwards and then turning the list round again exposes a model
  // that depends on an earlier one. VARIANTS is copied because reverse works in place.
  vi.resetModules()
  const fresh = (await import('.')).BRIC_MODELS
  expect(
    [...VARIANTS]
      .reverse()
      .map(({ kind, variant }) => fingerprint(build(kind, variant, fresh)))
      .reverse(),
  ).toEqual(first)
})

// The expected volumes can be worked out by hand. The plank is 1 * 0.2 * 0.1, its bevel being too
// small to matter at four decimals. The tube has a square section of 2 * 0.5 * 0.5 = 0.5 and a
// length of 2, giving 1. The log's half section is 1 and its length 2, giving 2.
test.each([
  ['a plank', plankGeometry(1, 0.2, 0.1, 0.001), 0.02],
  [
    'a tube',
    tubeGeometry(
      [
        [0, 0, 0],
        [0, 2, 0],
      ],
      0.5,
      4,
    ),
    1,
  ],
  [
    'half a log',
    mergeGeometries(
      Object.values(logGeometry(2, 1, rng(1), { n: 4, part: 0.5, jit: 0, slant: 0 })) as BufferGeometry[],
    ),
    2,
  ],
])('%s is closed and faces outwards', (_name, geometry, expected) => {
  const points = verticesOf(geometry)
  let volume = 0
  // Each triangle adds the signed volume of the tetrahedron it forms with the origin; one that
  // faces inwards subtracts instead. This needs three points per triangle in winding order. The
  // cross product overwrites points[i + 1], which is harmless as each point is used once.
  for (let i = 0; i < points.length; i += 3) volume += points[i].dot(points[i + 1].cross(points[i + 2])) / 6
  expect(volume).toBeCloseTo(expected, 4)
})

test('a pool faces up, and a tin roof has its waves', () => {
  const pool = poolGeometry(1, 2, 0.4, 0.3, 7, { rot: 1 })
  // Recomputed from the winding, so a triangle wound the wrong way would point down and fail,
  // whatever normals the geometry came with.
  pool.computeVertexNormals()
  expect(Math.min(...pool.attributes.normal.array.filter((_, i) => i % 3 === 1))).toBeGreaterThan(0.9)
  const heights = verticesOf(corrugatedSheet(1.56, 1)).map(({ y }) => y)
  expect(heights.filter(y => y > 0.0109)).toHaveLength(2 * 18)
})

test('a piece put on the ground rests at its lift', () => {
  const parts = bricParts(1)
  // Both the tilt and the height of 5 are there to be overcome: the lowest vertex must end at 0.01
  // all the same.
  subAssembly(parts)
    .log(1, 0.2, { bark: M.bark() })
    .put(placeMatrix(0.3, 1, 0.4, 0, 5, 0), { ground: true, lift: 0.01 })
  expect(Math.min(...parts.parts.flatMap(({ geo }) => verticesOf(geo)).map(({ y }) => y))).toBeCloseTo(
    0.01,
    5,
  )
})

test('every corded log rests on the board or on another, between the posts and under the roof', () => {
  const logs = packCord(rng(3300))
  expect(logs.length).toBeGreaterThan(100)
  // Relies on the list being in stacking order, since each log is measured only against those
  // before it. The first has no others, so it must lie on the board.
  for (const [k, [x, y, radius]] of logs.entries()) {
    const gaps = logs.slice(0, k).map(([ox, oy, other]) => Math.hypot(x - ox, y - oy) - radius - other)
    // The board's top is at 0.06, so a log of radius 0.1 lying on it has y = 0.16 and a gap of 0.
    // A smallest gap above 0 means the log floats; one below 0 means it cuts into something.
    expect(Math.min(y - radius - 0.06, ...gaps)).toBeCloseTo(0, 6)
    expect(Math.max(Math.abs(x) + radius - 1.353, y + radius - 1.5)).toBeLessThan(1e-9)
  }
})

test("the carcass's ropes end on it", () => {
  const model = build('séchoir', 1)
  // The height limit leaves out the upper ends of the ropes.
  const ends = verticesOf(meshOf(model, 'bric:corde').geometry).filter(({ y }) => y < 2.2)
  const carcass = verticesOf(meshOf(model, 'bric:ia-village').geometry)
  // Also guards the loop below, which would pass without checking anything if no ends were found:
  // an empty box has size 0.
  expect(new Box3().setFromPoints(ends).getSize(new Vector3()).length()).toBeGreaterThan(0.6)
  for (const end of ends) expect(carcass.some(point => point.distanceTo(end) < 0.01)).toBe(true)
})

test("one can see through the privy's crescent, and only there", () => {
  const door = meshOf(build('latrines'), 'wood:planche-usee')
  // The ray starts at z = -1 and reaches only 0.5 far, so nothing beyond z = -0.5 counts as a hit.
  const solid = (x: number) =>
    new Raycaster(new Vector3(x - 0.005, 1.51, -1), new Vector3(0, 0, 1), 0, 0.5).intersectObject(door)
      .length > 0
  // Wood, opening, wood: the hole lies to one side of the middle.
  expect([0, 0.06, 0.1].map(solid)).toEqual([true, false, true])
})

test('ribbons share a program but not a pivot, and their shadows swing with them', () => {
  const meshes = [
    meshOf(build('totem'), 'bric:rubans-vent'),
    meshOf(build('autel de route'), 'bric:rubans-autel'),
  ]
  const [totem, shrine] = meshes.map(({ material }) => material as Material)
  // Reads the pivot from the material's last patch, so the ribbon patch has to be the last one
  // applied.
  const pivot = (material: Material) =>
    patchOf(material, patchNames(material).at(-1)!)!.uniforms!.uPend.value.x
  // Equal keys let three.js use one compiled program for both, so the pivot must be a uniform and
  // not be written into the shader.
  expect(totem.customProgramCacheKey()).toBe(shrine.customProgramCacheKey())
  // The depth and distance materials draw the shadows, the latter for point lights. With another
  // pivot the shadow would swing apart from its ribbon.
  expect(
    [totem, shrine, meshes[1].customDepthMaterial!, meshes[1].customDistanceMaterial!].map(pivot),
  ).toEqual([3.4, 1.18, 1.18, 1.18])
})
