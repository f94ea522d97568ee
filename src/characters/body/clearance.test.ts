/*
 * Checks the clearance tables against small triangles whose answers can be worked out by hand,
 * then against a whole dressed body. `mesurer` puts such triangles into a real `MeshBuilder` and
 * passes it to `buildClearance`, so a measured point runs through sampling, tables and queries
 * alike. The heights it is given end in 5 mm, which puts them in the middle of a 1 cm row, away
 * from rounding at its edges.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { essaiCorps } from '../dev/essai-corps'
import { BONE_INDEX } from '../rig'
import { buildClearance, clearanceFromTables } from './clearance'
import { MeshBuilder } from './mesh-builder'

const { parts } = essaiCorps()
const neck = parts.head.axisPoint(0)

/** Small triangles, each on a bone, at a height under the neck and an offset from its axis. */
function mesurer(...points: [bone: string, y: number, x: number, z: number][]) {
  const builder = new MeshBuilder(512)
  for (const [bone, y, x, z] of points) {
    // All the weight goes to one bone, because a triangle's table is chosen by the first bone of
    // its first corner.
    const corner = (dx: number, dy: number) =>
      builder.vertex(
        new Vector3(neck.x + x + dx, neck.y + y + dy, neck.z + z),
        new Vector3(0, 0, 1),
        [0, 0],
        [[BONE_INDEX[bone], 1]],
      )
    builder.tri(corner(0, 0), corner(0.001, 0), corner(0, 0.001))
  }
  return buildClearance(parts, builder)
}

describe('the clearance of a dressed body', () => {
  const bare = { margin: 0 }

  it('keeps trunk, neck and upper arms apart, and leaves out what hangs lower', () => {
    const c = mesurer(
      ['spine', -0.105, 0, -0.1],
      ['head', -0.005, 0, -0.06],
      ['upperarm.L', -0.105, 0.2, 0],
      ['forearm.L', -0.105, 0.3, 0],
      ['breast.L', -0.205, 0, 0.15],
    )
    const [y, left] = [neck.y - 0.105, Math.PI / 2]
    expect(c(y, Math.PI, bare)).toBeCloseTo(0.1, 4)
    // Bins 11 and 12 are read. The upper arm answers with its farthest corner, 0.2 + 0.001; the
    // forearm at 0.3 is in no table.
    expect(c(y, left, { da: 0.1, margin: 0 })).toBeCloseTo(0.201, 4)
    expect(c.trunk(y, left, { da: 0.1 })).toBe(0)
    expect(c.neck(neck.y - 0.005, Math.PI, { da: 0.1, margin: 0 })).toBeCloseTo(0.06, 4)
    // The default margin counts here: 0.15 + 0.012.
    expect(c.trunk(neck.y - 0.205, 0.01)).toBeCloseTo(0.162, 3)
    expect([0.19, 0.21].map(r => c.beyond(y, r, 0))).toEqual([false, true])
    expect([0.19, 0.21].map(r => c.beyond(y, r, 0.02))).toEqual([false, false])
    expect(c.beyond(neck.y - 2, 0.01, 0)).toBe(true)
    expect(c.backDepth(y, 0)).toBeCloseTo(0.11, 4)
    expect(c.backDepth(y, 0.1)).toBe(-1)
    expect(c.backDepth(y, 0.1, { dx: 0.11, margin: 0 })).toBeCloseTo(0.1, 4)
  })

  it('goes on round the turn', () => {
    const c = mesurer(['spine', -0.105, -0.01, 0.1])
    const y = neck.y - 0.105
    // Both angles fall in bin 47 of 48, one by wrapping from -1.
    for (const angle of [-0.1, 2 * Math.PI - 0.1]) expect(c(y, angle, bare)).toBeCloseTo(0.1, 2)
    expect(c(y, 0.1, bare)).toBe(0)
    expect(c(y, 0.1, { da: 0.15, margin: 0 })).toBeCloseTo(0.1, 2)
  })

  it('says how far to rise above a shoulder', () => {
    const c = mesurer(['spine', -0.105, 0, -0.1], ['spine', -0.095, 0, -0.1])
    const y = neck.y - 0.105
    // Rows 69 and 70 are filled, so row 71 is the first free one: 0.105 - 0.09 + 0.001 = 0.016.
    const rise = c.trunk.up(y, Math.PI, 0.05)
    expect(rise).toBeGreaterThan(0.01)
    expect(rise).toBeLessThan(0.03)
    expect(c.trunk.up(y, Math.PI, 0.05, { max: 0.01 })).toBe(Number.POSITIVE_INFINITY)
    expect(c.trunk.up(y, Math.PI, 0.2)).toBeLessThanOrEqual(0.001)
  })

  it('answers the same from its tables alone', () => {
    const { gb } = essaiCorps()
    const c = buildClearance(parts, gb)
    const again = clearanceFromTables(structuredClone(c.tables), c)
    for (let i = 0; i < 40; i++) {
      const [y, angle] = [neck.y - 0.012 * i, 0.7 * i]
      expect(again(y, angle, { da: 0.2 })).toBe(c(y, angle, { da: 0.2 }))
      expect(again.trunkBack(y, 0.01 * i)).toBe(c.trunkBack(y, 0.01 * i))
    }
    expect(c(neck.y - 0.15, Math.PI)).toBeGreaterThan(0.08)
  })
})
