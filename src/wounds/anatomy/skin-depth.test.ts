/*
 * Checks the maps that tell how deep a point lies under the skin, mostly on an upright tube of
 * radius 0.05 whose depths are known in advance. The helpers build on each other: tube makes the
 * triangles and map measures them along the axis. Later tests use these maps for distances and
 * pulls, then turn to a height field and to a whole mannequin with its stored maps and hands.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { TAU } from '../../shared/maths'
import { makeMannequin } from '../dev/mannequin'
import {
  bodyShells,
  distanceToSkin,
  handTipPoint,
  pullInside,
  SkinDepthMap,
  type SkinTriangle,
  skinDepth,
  topHeightField,
} from './skin-depth'

const v = (x: number, y: number, z: number) => new Vector3(x, y, z)
const R = 0.05

/** An upright tube of skin, open at both ends, over a share of the circle. */
function tube(share = 1, [y0, y1] = [0, 0.2]): SkinTriangle[] {
  // With 256 strips the flat sides stay within 0.000004 of the true circle, far below the
  // tolerances used here.
  const at = (i: number, y: number) => {
    const angle = (TAU * i) / 256
    return v(R * Math.sin(angle), y, R * Math.cos(angle))
  }
  return Array.from({ length: 256 * share }, (_, i) => [
    [at(i, y0), at(i + 1, y0), at(i + 1, y1)] as const,
    [at(i, y0), at(i + 1, y1), at(i, y1)] as const,
  ]).flat()
}
const map = (triangles = tube()) => new SkinDepthMap(triangles, v(0, 0, 0), v(0, 0.2, 0))

test.each([
  ['on the axis', v(0, 0.1, 0), 0.05],
  ['outside', v(0.06, 0.1, 0), -0.01],
  ['near the skin', v(0, 0.1, 0.045), 0.005],
  ['beyond the end', v(0, 0.24, 0), -Infinity],
])('depth %s', (_, p, depth) => {
  const got = map().depth(p)
  // Infinity minus itself is NaN and would fail the comparison, so the endless depth is compared
  // directly.
  if (Number.isFinite(depth)) expect(Math.abs(got - depth)).toBeLessThan(0.001)
  else expect(got).toBe(depth)
})

test('past its last slice the body closes over the length of one', () => {
  const skin = map()
  const last = skin.has.lastIndexOf(true)
  // The middle of the last slice plus a quarter of a slice length of 0.01. Depth falls evenly from
  // there to nothing one slice on, which leaves 0.75 of R.
  const beyond = skin.s0 + (last + 0.5 + 0.25) * 0.01
  expect(skin.depth(v(0, beyond, 0))).toBeCloseTo(0.75 * R, 3)
})

test('skin that covers half the way round tells nothing, a single gap is closed', () => {
  expect(map(tube(0.5)).has).not.toContain(true)
  // Takes out the strips that start within TAU / 50 of the angle TAU / 64, an opening of about 14
  // degrees.
  const gap = new SkinDepthMap(
    tube().filter(([a]) => Math.abs(Math.atan2(a.x, a.z) - TAU / 64) > TAU / 50),
    v(0, 0, 0),
    v(0, 0.2, 0),
  )
  const slice = gap.has.indexOf(true)
  // The map keeps 32 radii for each slice in one flat array, so a slice starts at 32 times its
  // number.
  const row = [...gap.r.slice(slice * 32, slice * 32 + 32)]
  expect(row.filter(Number.isFinite)).toHaveLength(30)
})

test('distances and pulls stop under the skin', () => {
  const maps = [map()]
  const middle = v(0, 0.1, 0)
  const side = distanceToSkin(maps, middle, v(1, 0, 0))
  // The distance may fall a little short of the skin but must not pass it.
  expect(side).toBeLessThanOrEqual(R)
  expect(side).toBeGreaterThan(R - 0.0005)
  expect(distanceToSkin([], middle, v(1, 0, 0))).toBeLessThan(0.004)
  // The last argument caps the search: the skin is 0.05 away, so the cap itself comes back.
  expect(distanceToSkin(maps, middle, v(1, 0, 0), 0.03)).toBe(0.03)

  const p = pullInside(maps, v(0.09, 0.1, 0), 0.01, middle)
  expect(skinDepth(maps, p)).toBeGreaterThanOrEqual(0.01)
  // The pull must not go further than needed: a depth of 0.01 is reached near x = 0.04.
  expect(p.x).toBeGreaterThan(0.035)
  // An anchor that is no better helps nothing.
  const lost = v(0.09, 0.1, 0)
  // This anchor is only 0.005 deep where 0.01 is asked, so the point stays where it was.
  expect(pullInside(maps, lost, 0.01, v(0.045, 0.1, 0)).x).toBe(0.09)
})

test('a surface from above', () => {
  const roof = topHeightField([
    [v(0, 1, 0), v(0.1, 1, 0), v(0, 1.1, 0.1)],
    [v(0, 0.5, 0), v(0.1, 0.5, 0), v(0, 0.5, 0.1)],
  ])
  // The upper triangle rises by 0.1 over 0.1 in z, so at z = 0.05 it stands at 1.05 and wins over
  // the one at 0.5. The height of the asking point plays no part.
  expect(roof(v(0.02, 0, 0.05))).toBeCloseTo(1.05)
  expect(roof(v(0.2, 0, 0.05))).toBe(-Infinity)
})

test('a body brings its maps along, and hats are no skin', () => {
  const character = makeMannequin()
  const shells = bodyShells(character)
  const { head, tris: _, verts: __, ...rest } = shells
  expect(Object.keys(rest)).toHaveLength(14)
  const high = Math.max(...shells.verts(['head']).map(p => p.y))
  expect(high).toBeLessThan(character.rig.J.headTop!.y + 0.01)

  const { A, u, L, e1, e2, s0, nt, r, has } = head!
  // The stored map has plain fields and its own copy of the radii. Equal depths below show that
  // these fields are enough to restore it.
  character.interieur = { membres: {}, coques: { head: { A, u, L, e1, e2, s0, nt, r: r.slice(), has } } }
  const again = bodyShells(character).head!
  const p = character.rig.J.neck!.clone().lerp(character.rig.J.headTop!, 0.6)
  expect(again).not.toBe(head)
  expect(again.depth(p)).toBe(head!.depth(p))
})

test('a hand ends past its finger joint', () => {
  const { parts, rig } = makeMannequin()
  const { A } = parts.hand_L
  rig.J.fingers_L = A.clone().add(v(0, -0.005, 0))
  // A finger joint only 0.005 from the hand's start gives no usable direction, so there is no tip.
  expect(handTipPoint({ parts, rig }, 'hand_L')).toBeNull()
  rig.J.fingers_L = A.clone().add(v(0, -0.1, 0))
  expect(handTipPoint({ parts, rig }, 'hand_L')!.y).toBeCloseTo(A.y - 0.16)
  expect(handTipPoint({ parts, rig }, 'foot_L')).toBeNull()
})
