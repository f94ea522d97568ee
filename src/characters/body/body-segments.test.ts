/*
 * Builds whole bodies from character sheets and checks the resulting mesh, then tries single
 * building steps on small inputs. `sheet` gives a default spec with some sliders changed,
 * `essaiCorps` turns it into parts and one mesh `gb`, and the tests read that mesh through flat
 * arrays: three numbers a vertex in `pos` and `col`, two in `uv`, four in `si`. The pelvis group
 * builds one body for its cases and moves only fresh points, so their order is free. The expected
 * girths, ring counts and breast sizes follow from coefficients in the code under test and must
 * change with them.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { PART_MESHES } from '../data'
import { essaiContexte, essaiCorps, essaiSegment } from '../dev/essai-corps'
import { BONE_INDEX } from '../rig'
import { createDefaultSpec } from '../spec'
import type { CharacterSpec, PersistedPart, SegmentName, WorkTriangle } from '../types'
import { segmentShapes } from './body'
import { restoreBodySegments } from './body-segments'
import { breastParams } from './breasts'
import { capTop, insertVertexAt, remapTemplateVertex } from './deform'
import { handUvPacker } from './hand-uv'
import { PERSISTED_PART_FIELDS } from './segment'
import { convexHull2D } from './waist'

const sheet = (sex: 'male' | 'female', body: Partial<CharacterSpec['body']> = {}) => {
  const spec = createDefaultSpec(sex)
  Object.assign(spec.body, body)
  return spec
}

describe('a built body', () => {
  it.each(['male', 'female'] as const)(
    '%s: lies inside its regions, skinned, with outward triangles',
    sex => {
      const { gb, parts, atlas, rig } = essaiCorps(sheet(sex, { chest: sex === 'female' ? 0.5 : 0 }))
      // Head, torso and pelvis, plus six limb parts on each side: 3 + 2 * 6 = 15.
      expect(Object.keys(parts)).toHaveLength(15)
      for (const list of [gb.pos, gb.nor, gb.uv]) expect(list.every(Number.isFinite)).toBe(true)
      for (const uv of gb.uv) expect(uv >= 0 && uv <= 1).toBe(true)
      let low = Infinity
      let high = -Infinity
      for (let i = 1; i < gb.pos.length; i += 3) {
        low = Math.min(low, gb.pos[i])
        high = Math.max(high, gb.pos[i])
      }
      // The lowest vertex has to lie within 12 mm of the ground at y 0, the highest within 30 mm
      // of the rig's `headTop`.
      expect(Math.abs(low)).toBeLessThan(0.012)
      expect(Math.abs(high - rig.J.headTop.y)).toBeLessThan(0.03)

      // The signed volume of each kind of part is positive when its faces look outward.
      const volume = new Map<string, number>()
      const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]
      // Volumes are measured from the body's midline at waist height, so a part that is open at an
      // end still counts from a point well inside the body.
      const middle = new Vector3(0, rig.J.waist.y, 0)
      for (let i = 0; i < gb.idx.length; i += 3) {
        const [ia, ib, ic] = gb.idx.slice(i, i + 3)
        // A triangle is filed under the colour of its first corner and the side that corner lies
        // on, so an inverted left limb cannot be outweighed by a sound right one.
        const key = `${gb.col.slice(3 * ia, 3 * ia + 3)} ${gb.pos[3 * ia] > 0 ? 'L' : 'R'}`
        a.fromArray(gb.pos, 3 * ia).sub(middle)
        b.fromArray(gb.pos, 3 * ib).sub(middle)
        c.fromArray(gb.pos, 3 * ic).sub(middle)
        // This is six times the signed volume of the tetrahedron from `middle` to the triangle.
        // `cross` overwrites `b`, which does no harm because all three vectors are filled anew for
        // the next triangle.
        volume.set(key, (volume.get(key) ?? 0) + a.dot(b.cross(c)))
      }
      for (const [key, v] of volume) expect(v, key).toBeGreaterThan(0)

      const { head } = atlas.regions
      // An even index i in `uv` is the u of vertex i / 2, whose four bone slots start at 4 * (i /
      // 2) = 2 * i. For i = 6 that is vertex 3 and slot 12.
      const inHead = gb.uv.filter((_, i) => i % 2 === 0 && gb.si[2 * i] === BONE_INDEX.head)
      expect(Math.min(...inHead) * atlas.size).toBeGreaterThanOrEqual(head.x)
      expect(Math.max(...inHead) * atlas.size).toBeLessThanOrEqual(head.x + head.w + head.pad)
    },
  )

  it('has no pinholes: where a triangle was split, its neighbour has the same corner', () => {
    const { gb } = essaiCorps(sheet('male', { belly: 0.8 }))
    const at = (i: number) => new Vector3().fromArray(gb.pos, 3 * i)
    // Part by part: behind a seam between two of them lies a lid.
    const key = (p: Vector3, i: number) => `${p.toArray()} ${gb.col.slice(3 * i, 3 * i + 3)}`
    // Corners are compared as text, position and colour together, so two count as the same only
    // when their coordinates agree exactly.
    const corners = new Set(Array.from({ length: gb.count }, (_, i) => key(at(i), i)))
    for (let i = 0; i < gb.idx.length; i += 3) {
      for (const [a, b] of [
        [0, 1],
        [1, 2],
        [2, 0],
      ]) {
        const middle = at(gb.idx[i + a])
          .add(at(gb.idx[i + b]))
          .multiplyScalar(0.5)
        // If one triangle had been split in the middle of an edge and its neighbour not, the
        // neighbour would still have the long edge, and that edge's midpoint would be a corner in
        // the set.
        expect(corners.has(key(middle, gb.idx[i]))).toBe(false)
      }
    }
  })

  it('comes back from what a worker sends', () => {
    const built = essaiCorps(sheet('female', { chest: 0.4, butt: 1 }))
    const saved: Partial<Record<SegmentName, PersistedPart>> = {}
    for (const part of Object.values(built.parts)) {
      const fields: PersistedPart = {}
      for (const field of PERSISTED_PART_FIELDS) Object.assign(fields, { [field]: part[field] })
      // The copy keeps the restored part from writing its region into the built part's
      // `paintInfo`. The empty region shows that restoring puts the segment's own one back.
      const paintInfo = { ...part.paintInfo!, region: {} as never }
      saved[part.name] = { ...fields, paintInfo }
    }
    const restored = restoreBodySegments(built, saved)
    expect(Object.keys(restored)).toEqual(Object.keys(built.parts))
    for (const part of Object.values(built.parts)) {
      const twin = restored[part.name]
      expect(twin.point(0.4, 1).toArray()).toEqual(part.point(0.4, 1).toArray())
      expect(twin.tToY(0.37)).toBe(part.tToY(0.37))
      expect(twin.paintInfo!.region).toEqual(part.region)
      expect(twin.meshTris).toBe(part.meshTris)
    }
    // Sends one point through the pelvis's fit and then through the thigh's `backRef`; both move
    // `p` in place. Equal results show that restoring linked torso, pelvis and thigh in the right
    // order, since a thigh takes over the pelvis's `fitObj` as it stands when the thigh is joined.
    const fitted = (parts: typeof restored) => {
      const p = parts.pelvis.point(0.3, 2.8, { extra: 0.05 })
      parts.pelvis.fitObj!.fit(p, 0.3, 2.8)
      parts.thigh_L.backRef!.back(p, 0.003)
      return p.toArray()
    }
    expect(fitted(restored)).toEqual(fitted(built.parts))
  })

  it('has bust rings, breasts and a back only as far as the sheet gives them', () => {
    const of = (sex: number, chest: number) => segmentShapes({ ...sheet('female').body, sex, chest })
    // Both limits are exclusive: a chest of exactly 0.02 has no breast, and a sex of exactly 0.05
    // has no back relief.
    expect([of(1, 0.02).breast, of(0.05, 0.3).backRelief]).toEqual([null, null])
    expect(of(1, 0.3).breast).not.toBeNull()
    expect(of(0.06, 0.3).backRelief).not.toBeNull()
    const girls = essaiCorps(sheet('female', { chest: 0.05 }))
    expect(girls.parts.torso.extraTs).toEqual([])
    // Four rings up to the fold, the fold itself and two above it make seven. At 0.05, one step
    // lower, there are none.
    expect(essaiCorps(sheet('female', { chest: 0.06 })).parts.torso.extraTs).toHaveLength(7)
  })

  it('bears its weight on trunk and limbs', () => {
    const girth = (weight: number) => {
      // With muscle and belly at 0 and waist at 1, weight alone is left to act. Theta 0 also
      // removes the sideways terms, and t -0.2 is where the pelvis takes the whole trunk factor.
      const shapes = segmentShapes({ ...sheet('female').body, weight, muscle: 0, belly: 0, sex: 1, waist: 1 })
      return [shapes.upperarm(0.5, 0, 1) / sheet('female').body.armThickness, shapes.pelvis(-0.2, 0, 1)]
    }
    // Losing weight works more weakly than gaining it: 1 - 0.14 = 0.86 and 1 - 0.16 = 0.84 here,
    // against 1 + 0.24 and 1 + 0.3 below.
    expect(girth(-1)).toEqual([expect.closeTo(0.86, 9), expect.closeTo(0.84, 9)])
    expect(girth(1)).toEqual([expect.closeTo(1.24, 9), expect.closeTo(1.3, 9)])
  })
})

it('tucks the ends of torso and pelvis into their neighbours', () => {
  expect(remapTemplateVertex('torso', 1.09, 1.3, 0)).toEqual({ t: expect.closeTo(1.01, 9), s: 0.95 })
  expect(remapTemplateVertex('pelvis', -0.16, 1, 0).sInt).toBeCloseTo(0.679, 9)
  expect(remapTemplateVertex('pelvis', 0, 1, 0).sInt).toBeCloseTo(0.97, 9)
  expect(remapTemplateVertex('pelvis', 0.72, 1.4, 1)).toEqual({ t: expect.closeTo(0.61, 9), s: 1 })
  // A foot's vertex comes through unchanged.
  expect(remapTemplateVertex('foot', 0.5, 1.9, 0)).toEqual({ t: 0.5, s: 1.9 })
})

it('closes a thigh at the hip, unless its rim is too short', () => {
  const { parts } = essaiCorps()
  const { thigh_L: thigh } = parts
  // A three-sided tube without ends: corners 0 to 2 are the upper rim, 3 to 5 the lower one, and
  // each side is two triangles.
  const tube = { v: [], g: [0, 1, 2, 3, 4, 5], tri: [0, 1, 4, 0, 4, 3, 1, 2, 5, 1, 5, 4, 2, 0, 3, 2, 3, 5] }
  const rim = (t: number) => [0, 2, 4].map(theta => thigh.point(t, theta, { clothed: false }))
  const cap = capTop(thigh, tube, [...rim(0), ...rim(0.6)])
  expect(cap).toHaveLength(3)
  // The thigh's axis runs from hip to knee, so a normal opposite to it looks up, out of the open
  // top.
  for (const { N } of cap) expect(N[0].dot(thigh.axis)).toBeCloseTo(-1, 9)
  expect(capTop(thigh, tube, [...rim(0.5), ...rim(0.9)])).toEqual([])
})

it('splits the outermost triangle under a point, and none where there is none', () => {
  const torso = essaiSegment('torso')
  const patch = (extra: number): WorkTriangle => {
    const at = (t: number, theta: number) => torso.point(t, theta, { extra })
    const n = new Vector3(0, 0, 1)
    return { P: [at(0.4, -0.3), at(0.4, 0.3), at(0.7, 0)], N: [n, n, n] }
  }
  // Two copies of one triangle, the second 2 cm further out. The second is the one that has to be
  // split.
  const triangles = [patch(0), patch(0.02)]
  insertVertexAt(torso, triangles, 0.5, Math.PI)
  // Theta PI is the middle of the back, where neither triangle lies, so the list stays as it was.
  expect(triangles).toHaveLength(2)
  insertVertexAt(torso, triangles, 0.5, 0.02)
  // The hit triangle gives way to three that meet in the new corner: 2 - 1 + 3 = 4.
  expect(triangles).toHaveLength(4)
  const at = torso.project(triangles[1].P[2])
  expect([at.t, at.th]).toEqual([expect.closeTo(0.5, 2), expect.closeTo(0.02, 2)])
})

describe('hands', () => {
  it('pack every piece of the picture into their region, without distortion', () => {
    const { atlas } = essaiContexte()
    for (const [name, region] of [
      ['hand_L', atlas.regions.hand],
      ['hand_R', atlas.regions.handR],
    ] as const) {
      const place = handUvPacker(name, region)
      // An equal copy of the region has to give the very same packer, so the lookup goes by the
      // region's values and not by object identity.
      expect(handUvPacker(name, { ...region })).toBe(place)
      const { tri } = PART_MESHES[name]
      expect(tri.length).toBeGreaterThan(90)
      const { gb } = essaiCorps()
      const bone = BONE_INDEX[`hand.${name.slice(-1)}`]
      for (let i = 0; i < gb.count; i++) {
        // Looks at vertices whose first bone is the hand; those led by the finger bone are passed
        // over.
        if (gb.si[4 * i] !== bone) continue
        const [x, y] = [gb.uv[2 * i] * atlas.size, gb.uv[2 * i + 1] * atlas.size]
        expect(x >= region.x && x <= region.x + region.w && y >= region.y && y <= region.y + region.h).toBe(
          true,
        )
      }
    }
  })

  it('bend at the knuckles with all fingers, not with the base of the thumb', () => {
    const { parts, gb } = essaiCorps()
    const { hand_L: hand } = parts
    const knuckles = hand.project(hand.fingerJoint!)
    expect(knuckles.t).toBeGreaterThan(0.5)
    expect(knuckles.t).toBeLessThan(0.63)
    let fingers = 0
    for (let i = 0; i < gb.count; i++) {
      if (gb.si[4 * i] !== BONE_INDEX['fingers.L']) continue
      fingers++
      // The finger bone starts a little beyond the joint it turns about. The 1e-9 allows for
      // rounding in the projection.
      expect(hand.project(new Vector3().fromArray(gb.pos, 3 * i)).t).toBeGreaterThanOrEqual(0.66 - 1e-9)
    }
    // Without this count the loop would also pass if no vertex followed the finger bone at all.
    expect(fingers).toBeGreaterThan(20)
  })
})

it('gives breasts their size, and carries them partly by bones of their own', () => {
  const man = breastParams(0, 0.3)
  expect([man.R, man.Rv, man.Rvb, man.h, ...man.tip]).toEqual(
    [0.07, 0.05, 0.05, 0.0076, 0.77, 0.61].map(v => expect.closeTo(v, 9)),
  )
  // An amount of 3 is what a chest of 1 comes to in segmentShapes: 1 + 8 * 0.5 ** 2. The radius is
  // then 0.045 + 0.035 * 3 = 0.15.
  const woman = breastParams(1, 3)
  expect([woman.R, woman.Rv, woman.Rvb, woman.h, ...woman.tip]).toEqual(
    [0.15, 0.15, 0.1275, 0.1244, 0.6325, 0.62].map(v => expect.closeTo(v, 4)),
  )
  const { parts, gb } = essaiCorps(sheet('female', { chest: 0.5 }))
  const { L, R } = parts.torso.breastAnchors!
  expect(L.x).toBeCloseTo(-R.x, 2)
  expect(L.x).toBeGreaterThan(0.03)
  const moved = gb.si.filter((bone, i) => i % 4 === 0 && bone === BONE_INDEX['breast.L']).length
  // 8 triangles with the tip, 32 with one to three corners above the rim.
  expect(moved).toBe(3 * 24 + 8 + 16)
})

describe('where the pelvis meets the torso', () => {
  const { parts } = essaiCorps()
  const { pelvis, torso } = parts
  const W = pelvis.axisPoint(0)
  const edge = torso.meshPositions!.filter(p => torso.project(p).t <= 0.15)
  // How far the torso's lower edge reaches forward of the waist; the cases below measure from
  // there.
  const front = Math.max(...edge.map(p => p.clone().sub(W).dot(pelvis.f)))
  const at = (forward: number, depth: number) =>
    W.clone().addScaledVector(pelvis.f, forward).addScaledVector(pelvis.axis, depth)

  it.each([
    [0.4, 0.004],
    [0.6, 0.01],
  ])('a belly at t %f stands out %f m', (t, out) => {
    // The point starts 10 mm in front of the torso's edge. At t 0.4 it is drawn back to 4 mm, at t
    // 0.6 it keeps its 10 mm.
    const p = at(front + 0.01, 0.1)
    pelvis.fitObj!.fit(p, t, 0)
    expect(p.sub(W).dot(pelvis.f) - front).toBeCloseTo(out, 6)
  })

  it('holds in what stands out behind, except near the crotch', () => {
    const behind = at(-0.4, 0.08)
    pelvis.fitObj!.back(behind, 0)
    expect(behind.sub(W).dot(pelvis.f)).toBeGreaterThan(-0.25)
    // The same distance behind, but far down the pelvis: here `back` has to leave the point where
    // it is.
    const low = at(-0.4, 0.85 * pelvis.len + 0.06)
    pelvis.fitObj!.back(low, 0)
    expect(low.sub(W).dot(pelvis.f)).toBeCloseTo(-0.4, 9)
  })

  it('hull', () => {
    // The third number is a label that has to travel with its point. Both points labelled 9 must
    // drop out, one inside the square and one on its lower edge; the others come back in order
    // round the outline.
    const hull = convexHull2D([
      [0, 0, 1],
      [2, 0, 2],
      [1, 0.5, 9],
      [2, 2, 3],
      [1, 0, 9],
      [0, 2, 4],
    ])
    expect(hull.map(p => p[2])).toEqual([1, 2, 3, 4])
  })
})
