/*
 * Checks the builder, the shapes emitted into it and the atlas regions they are drawn from,
 * without rendering anything. Shapes go into a fresh builder, and the tests then read its flat
 * lists: positions three to a vertex, texture coordinates two, indices three to a triangle. Which
 * way a surface faces is judged from the winding of its triangles, apart from the stored normals,
 * so that both have to be right. The layout tests stand alone and look only at rectangles.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { atlasLayout } from '../atlas'
import type { SkinWeights } from '../types'
import { allocateBands, emitGrid, emitStrip, emitTube, MeshBuilder } from './mesh-builder'

const rect = { x: 10, y: 20, w: 30, h: 40 }
const bone: SkinWeights = [[3, 1]]

/** Smallest agreement between each triangle's own normal and a direction away from the inside. */
function facing(builder: MeshBuilder, outward: (centre: Vector3) => Vector3): number {
  const point = (i: number) => new Vector3().fromArray(builder.pos, 3 * i)
  // 1 is the most that two unit vectors can agree, so any triangle can only lower it.
  let worst = 1
  for (let i = 0; i < builder.idx.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map(k => point(builder.idx[i + k]))
    const normal = b.clone().sub(a).cross(c.clone().sub(a))
    // Triangles without area, as at the tip of a tube, have no direction to compare.
    if (normal.length() < 1e-9) continue
    const centre = a.clone().add(b).add(c).divideScalar(3)
    worst = Math.min(worst, normal.normalize().dot(outward(centre).normalize()))
  }
  return worst
}

describe('allocateBands', () => {
  // In the first case a share of 20 / 102 leaves the two small weights under 2 rows, so they get 2
  // each and the large one the other 16. Weights of zero all get the minimum, and the last band
  // stretches to the total. Four bands in 3 rows leave the last one empty.
  it.each([
    { weights: [1, 1, 100], total: 20, min: 2, ends: [2, 4, 20] },
    { weights: [0, 0, 0], total: 20, min: 2, ends: [2, 4, 20] },
    { weights: [1, 1, 2], total: 40, min: 2, ends: [10, 20, 40] },
    { weights: [5, 5, 5, 5], total: 3, min: 1, ends: [1, 2, 3, 3] },
  ])('$weights over $total rows', ({ weights, total, min, ends }) => {
    const bands = allocateBands(weights, total, min)
    expect(bands.map(b => b.y1)).toEqual(ends)
    expect(bands.map(b => b.y0)).toEqual([0, ...ends.slice(0, -1)])
  })
})

describe('MeshBuilder', () => {
  it('turns a triangle outward, keeps four weights, and stores texels as shares of the atlas', () => {
    const builder = new MeshBuilder(64)
    const up = new Vector3(0, 1, 0)
    // One more than a vertex has room for; the fifth, bone 9, must be gone from the result.
    const weights: SkinWeights = [
      [1, 0.3],
      [2, 0.3],
      [4, 0.2],
      [5, 0.1],
      [9, 0.1],
    ]
    builder.vertex(new Vector3(), up, [32, 16], weights)
    builder.vertex(new Vector3(0, 0, 1), up, [0, 0], bone)
    builder.vertex(new Vector3(1, 0, 0), up, [0, 0], bone)
    // The corners as given wind towards +y. The first call keeps them, the second swaps the last
    // two, and the third has no direction to check and keeps its own order.
    builder.tri(0, 1, 2, up)
    builder.tri(0, 1, 2, up.clone().negate())
    builder.tri(0, 2, 1)
    expect([...builder.idx]).toEqual([0, 1, 2, 0, 2, 1, 0, 2, 1])

    const geometry = builder.build()
    expect(Array.from(geometry.attributes.uv.array.slice(0, 2))).toEqual([0.5, 0.25])
    expect(Array.from(geometry.attributes.skinIndex.array.slice(0, 8))).toEqual([1, 2, 4, 5, 3, 0, 0, 0])
    expect(geometry.attributes.skinIndex.array).toBeInstanceOf(Uint16Array)
    // No two attributes may share a buffer.
    const buffers = Object.values(geometry.attributes).map(a => a.array.buffer)
    expect(new Set(buffers).size).toBe(buffers.length)
  })

  it('keeps all it was given as it grows, and leaves nothing of it to the builder that inherits its lists', () => {
    const up = new Vector3(0, 1, 0)
    const first = new MeshBuilder(64)
    // More than 65,535 vertices, so the index needs 32 bits, and the lists have to grow several
    // times on the way.
    const xs = Array.from({ length: 70_000 }, (_, i) => i)
    // The new vertex is added before `tri` runs, and its number equals x, which the check of the
    // index below relies on.
    for (const x of xs) first.tri(0, 0, first.vertex(new Vector3(x, 0, 0), up, [0, 0], [...bone, [7, 0.5]]))
    const { attributes, index } = first.build()
    first.dispose()

    const next = new MeshBuilder(64)
    // This vertex lands on the first one of the builder before. Its single bone must also clear
    // the second slot, where bone 7 was.
    next.vertex(new Vector3(-1, -1, -1), up.clone().negate(), [0, 0], bone)
    expect([[...next.pos], [...next.si], [...next.idx]]).toEqual([[-1, -1, -1], [3, 0, 0, 0], []])
    // The finished geometry must hold copies: the new vertex has just overwritten the list it was
    // built from.
    expect(xs.every(x => attributes.position.getX(x) === x && index!.getX(3 * x + 2) === x)).toBe(true)
    expect(attributes.normal.getY(0)).toBe(1)
  })
})

describe('emitters', () => {
  it('a tube is closed, faces outward everywhere, and stays in its region', () => {
    const builder = new MeshBuilder(64)
    const points = [0, 1, 2, 3].map(i => new Vector3(Math.sin(i / 2), i, 0))
    emitTube(builder, points, [0.2, 0.3, 0.2, 0], 8, rect, () => bone)
    // The points stand at heights 0 to 3, so a height alone finds the stretch of axis beside it.
    const onAxis = (p: Vector3) => {
      const y = Math.min(3, Math.max(0, p.y))
      const i = Math.min(2, Math.floor(y))
      return points[i].clone().lerp(points[i + 1], y - i)
    }
    expect(facing(builder, centre => centre.clone().sub(onAxis(centre)))).toBeGreaterThan(0)
    const xs = builder.uv.filter((_, i) => i % 2 === 0).map(u => u * 64)
    // Centres of the first and last texel across: 10 + 0.5 and 10 + 30 - 0.5.
    expect([Math.min(...xs), Math.max(...xs)]).toEqual([10.5, 39.5])
    expect(builder.nor.every(Number.isFinite)).toBe(true)
  })

  it('the seam of a closed grid has one normal, and a flipped one faces inward', () => {
    // Six directions and the first one again, since a closed grid repeats its first column as its
    // last.
    const ring = (y: number) =>
      [0, 1, 2, 3, 4, 5, 0].map(k => new Vector3(Math.sin((k * Math.PI) / 3), y, Math.cos((k * Math.PI) / 3)))
    const rows = [ring(0), ring(1)]
    const outward = (d: number, f: number) => rows[d][f].clone().setY(0)
    for (const flip of [false, true]) {
      const builder = new MeshBuilder(64)
      emitGrid(builder, { rows, closed: true, rect, weights: () => bone, outward, flip })
      // Columns 0 and 6 are the same place, and the normal of vertex 6 starts at entry 18.
      expect(builder.nor.slice(0, 3)).toEqual(builder.nor.slice(18, 21))
      const sign = flip ? -1 : 1
      expect(facing(builder, c => c.clone().setY(0).multiplyScalar(sign))).toBeGreaterThan(0.9)
      expect(Math.sign(builder.nor[2])).toBe(sign)
    }
  })

  it('a strip samples the last row of its region', () => {
    const builder = new MeshBuilder(64)
    const row = (z: number) => [0, 1, 2].map(x => new Vector3(x, 0, z))
    // The direction is given with length 2, yet the stored normal must come out with length 1.
    emitStrip(builder, row(0), row(1), rect, () => bone, new Vector3(0, -2, 0))
    // Row 20 + 40 - 0.5, the centre of the region's last texel, for both edges of the strip.
    expect(new Set(builder.uv.filter((_, i) => i % 2))).toEqual(new Set([59.5 / 64]))
    expect(facing(builder, () => new Vector3(0, -1, 0))).toBe(1)
    expect(builder.nor[1]).toBe(-1)
  })
})

describe('atlasLayout', () => {
  it('at 512 and at 128 pixels', () => {
    const at512 = atlasLayout(512).regions
    expect(at512.head).toEqual({ key: 'head', x: 0, y: 0, w: 136, h: 160, pad: 24 })
    expect(at512.hand).toEqual({ key: 'hand', x: 416, y: 192, w: 82, h: 64, pad: 14 })
    const at128 = atlasLayout(128).regions
    expect(at128.upperarm).toEqual({ key: 'upperarm', x: 112, y: 0, w: 14, h: 24, pad: 2 })
    expect(at128.head).toMatchObject({ w: 34, pad: 6 })
  })

  it('no two regions share a pixel', () => {
    const seen = new Map<string, string>()
    for (const { key, x, y, w, h, pad } of Object.values(atlasLayout(16).regions)) {
      // The padding to the right of a region belongs to it too, so a neighbour may not start
      // there.
      for (let i = x; i < x + w + pad; i++) {
        for (let j = y; j < y + h; j++) {
          expect(seen.get(`${i},${j}`), `${key} at ${i},${j}`).toBeUndefined()
          seen.set(`${i},${j}`, key)
        }
      }
    }
  })
})
