/*
 * Checks the organs from the ground up: first the map of the space under the skin, then the maze
 * that lays out the bowel, then the finished meshes. The map and organs are measured on
 * mannequins, while the maze gets small grids whose cell counts can be worked out by hand. The
 * numbers for the body are heights and distances on the default mannequin, so a change to its
 * proportions can break them.
 */
import { type SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import { rng } from '../../shared/random'
import { makeMannequin } from '../dev/mannequin'
import { cavityMap, vertexBones } from './cavity-map'
import { mazeLoop } from './maze'
import { buildOrgans } from './organs'

function torsoOf(character = makeMannequin({ hat: false })) {
  const bones = [BONE_INDEX.hips!, BONE_INDEX.spine!]
  const { crotch, neck } = character.rig.J
  const map = cavityMap(character, vertexBones(character.mesh.geometry), bones, crotch!.y, neck!.y, 0)!
  return { character, map }
}

it('measures the inside of the skin', () => {
  const { character, map } = torsoOf()
  const skin = character.parts.torso.point(0.5, Math.PI / 2, { clothed: false })
  // Two digits allow an error of just under 0.005.
  expect(map.room(skin)).toBeCloseTo(0, 2)
  expect(map.room(new Vector3(0, 1.25, map.cz(1.25)))).toBeGreaterThan(0.08)
  const axis = new Vector3(0, 1.25, map.cz(1.25))
  const [distance, cosine] = map.exit(axis, new Vector3(0, 0, 1))
  expect(distance).toBeCloseTo(map.rTh(1.25, 0), 2)
  expect(cosine).toBeGreaterThan(0.8)
  expect(map.front(0, 1.25)).toBeCloseTo(axis.z + distance, 2)
  // So far to the side no skin lies in front, and the answer falls back to the centre depth.
  expect(map.front(9, 1.25)).toBe(map.cz(1.25))
  const far = map.clamp(new Vector3(1, 1.25, 0), 0.02)
  expect(map.room(far)).toBeGreaterThan(0.0199)
  // The upper bound shows that the point is not pulled much deeper than asked.
  expect(map.room(far)).toBeLessThan(0.061)
  // Cloned because clamp works on the vector it is given.
  expect(map.clamp(axis.clone(), 0.02)).toEqual(axis)
  // No part of the body reaches heights 5 to 6.
  expect(cavityMap(character, vertexBones(character.mesh.geometry), [BONE_INDEX.hips!], 5, 6, 0)).toBeNull()
})

// In the second case the blocks at x = 4 and 6 join, and the one at x = 0 is cut off, which leaves
// 2 × 4 cells. The chequered grid has open cells but no whole block.
it.each([
  ['a full square', 4, 4, () => true, 16],
  ['two regions that no block joins', 8, 2, (x: number) => x < 2 || x >= 4, 4 * 2],
  ['no block', 4, 4, (x: number, y: number) => (x + y) % 2 === 0, 0],
] as const)('a gut winds through %s in one closed loop', (_, width, height, open, cells) => {
  const path = mazeLoop(width, height, open, rng(7)) ?? []
  expect(path).toHaveLength(cells)
  expect(new Set(path.map(cell => cell.join())).size).toBe(cells)
  path.forEach(([x, y], i) => {
    // The remainder wraps round, so the step from the last cell to the first is checked too.
    const [nx, ny] = path[(i + 1) % path.length]!
    expect(Math.abs(nx - x) + Math.abs(ny - y)).toBe(1)
  })
})

it('gives each body the same organs every time, inside its skin', () => {
  const [first, second] = [makeMannequin(), makeMannequin()].map(buildOrgans) as [
    ReturnType<typeof buildOrgans>,
    ReturnType<typeof buildOrgans>,
  ]
  expect(first.map(({ name }) => name)).toEqual(['cerveau', 'poumons', 'intestins'])
  const { map } = torsoOf()
  for (const [i, part] of first.entries()) {
    const { position } = (part.mesh as SkinnedMesh).geometry.attributes
    // Exact equality: both builds must draw the same random numbers in the same order.
    expect(position!.array).toEqual((second[i]!.mesh as SkinnedMesh).geometry.attributes.position!.array)
    const corner = new Vector3()
    let out = 0
    for (let v = 0; v < position!.count; v++) {
      corner.fromBufferAttribute(position!, v)
      expect(Number.isFinite(corner.length())).toBe(true)
      // Skips the brain at index 0, as this map only spans the trunk from crotch to neck.
      if (i && map.room(corner) < 0.008) out++
    }
    expect(out).toBe(0)
  }
  const [, lungs] = first
  expect(lungs!.inside!(new Vector3(0.08, 1.3, 0))).toBe(true)
  // This close to the middle the point falls in the gap between the lungs.
  expect(lungs!.inside!(new Vector3(0.01, 1.3, 0))).toBe(false)
})
