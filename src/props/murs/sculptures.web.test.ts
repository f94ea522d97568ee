/*
 * Builds pieces through the catalogue and finds their parts by substrings of the mesh names, which
 * echo the material keys. Sums of vertex data stand for whole geometries when two builds are
 * compared. One test goes round the catalogue and calls addTrophyHead on a bare builder, to reach
 * its fur option.
 */
import { Box3, type Group, type Mesh } from 'three'
import { expect, test } from 'vitest'
import { furnitureBuilder } from '../meubles/kit'
import { decodeTrophyMesh } from '../sculptures/trophees'
import { SCULPTURE_MODELS } from './sculptures'
import { addTrophyHead } from './trophee'

const build = (key: string, variant?: number) => SCULPTURE_MODELS[`furniture/${key}`]({ variant }) as Group
const meshesOf = (model: Group) => model.children as Mesh[]
const named = (model: Group, part: string) => meshesOf(model).filter(mesh => mesh.name.includes(part))
/**
 * One sum per attribute and mesh. A single NaN or infinite value spoils its sum, so checking the
 * sums checks the vertices.
 */
const sumsOf = (model: Group) =>
  meshesOf(model).flatMap(({ geometry }) =>
    Object.values(geometry.attributes).map(({ array }) => (array as Float32Array).reduce((a, b) => a + b)),
  )

test.each([
  ['tête de cerf', 0, { wall: true }, 3],
  ['tête de cerf', 1, { wall: true }, 3],
  ['tête de cerf', 2, { wall: true }, 3],
  ['tête de cerf', 3, { wall: true }, 3],
  ['ours', 0, { box: [1, 0.86] }, 3],
  ['buste', 0, { box: [0.56, 0.56] }, 0],
  ['statue', 0, { box: [1.05, 1.05] }, 0],
])('%s %i builds whole, and the same twice', (key, variant, info, shells) => {
  const model = build(key, variant)
  expect(model.userData.info).toEqual(info)
  expect(named(model, 'poils')).toHaveLength(shells)
  // Distinct names mean that parts sharing a material have ended up in one mesh.
  expect(new Set(meshesOf(model).map(mesh => mesh.name)).size).toBe(model.children.length)
  expect(sumsOf(model).every(Number.isFinite)).toBe(true)
  expect(sumsOf(build(key, variant))).toEqual(sumsOf(model))
})

// With four heads, 5 wraps to 1, -1 to 3, and 2.5 drops to 2.
test.each([
  [undefined, 'WHITETAIL'],
  [5, 'MOOSE'],
  [-1, 'BOAR'],
  [2.5, 'BEAR'],
])('variant %s is the %s', (variant, label) => {
  expect(named(build('tête de cerf', variant), label)).toHaveLength(1)
})

test('a region without triangles adds no part', () => {
  const [deer, bear] = [build('tête de cerf', 0), build('tête de cerf', 2)]
  expect([deer, bear].map(model => named(model, 'trophée:bois').length)).toEqual([1, 0])
  expect([deer, bear].map(model => named(model, 'gueule').length)).toEqual([0, 1])
})

test('shorn, the shells lie on the hide', () => {
  const b = furnitureBuilder(1)
  addTrophyHead(b, 'ours', { fur: 0 })
  const { sv, si } = decodeTrophyMesh('ours')
  const outer = b.parts.find(part => part.mat.name.endsWith('poils:3'))!
  // The geometry is unindexed, so its vertex 0 is the one named by si[0]; sv is in millimetres.
  expect(outer.geo.attributes.position.getY(0)).toBeCloseTo(sv[3 * si[0] + 1] / 1000, 5)
})

test("the shield's face looks into the room", () => {
  const { position, normal } = named(build('tête de cerf'), 'noyer')[0].geometry.attributes
  // The board's front lies at -0.038 and the raised panel's at -0.044, so the maximum picks the
  // board. Inside out, its back at 0 would win.
  const facing = Array.from({ length: position.count }, (_, k) => k).filter(k => normal.getZ(k) < -0.99)
  expect(Math.max(...facing.map(k => position.getZ(k)))).toBeCloseTo(-0.038, 3)
})

test('the bust rests on its socle', () => {
  const height = new Box3().setFromObject(build('buste')).max.y - 1.25
  // One digit of precision allows 0.05 either way.
  expect(height).toBeCloseTo(0.58, 1)
})
