/*
 * Tests the bones laid out in bodies of several builds: bones and organs must stay under the skin
 * at rest and while a joint bends, cavities must have room, and the same spec must give the same
 * mesh. Each build is made once in beforeAll, and its tests share the character, the mesh part and
 * the layout. Points are judged by how often the skin winds round them, and in bent poses by rays
 * as well. The last groups need no character: they check which channels cut bone, and how single
 * tubes are fitted, asked and drawn.
 */
import { Ray, Vector3 } from 'three'
import { beforeAll, describe, expect, test } from 'vitest'
import { buildCharacter } from '../../characters/index'
import { BONE_INDEX } from '../../characters/rig'
import { createDefaultSpec } from '../../characters/spec'
import type { BodySpec, Character, Sex } from '../../characters/types'
import { isSkin } from '../cutting/cutplane'
import { holePrism } from '../cutting/prism'
import { CHANNEL_RADIUS } from '../measures'
import type { InteriorPart } from '../types'
import {
  boneTube,
  fitTube,
  ringFrames,
  ringPoints,
  skeletonGeometry,
  tubeContains,
  tubeSegments,
} from './bone-tube'
import { buildOrgans } from './organs'
import { buildSkeletonInterior, type SkeletonLayout, skeletonCutPrism, skeletonLayout } from './skeleton'
import { bodyShells, PART_BONES, SkinDepthMap, type SkinTriangle } from './skin-depth'
import { runToEnd } from './slices'

const v = (x: number, y: number, z: number) => new Vector3(x, y, z)

/** How many times a closed skin winds round a point: about 0 outside, 1 and more inside. */
function windings(skin: SkinTriangle[], p: Vector3): number {
  const [a, b, c] = [v(0, 0, 0), v(0, 0, 0), v(0, 0, 0)]
  let sum = 0
  for (const [A, B, C] of skin) {
    a.subVectors(A, p)
    b.subVectors(B, p)
    c.subVectors(C, p)
    const [la, lb, lc] = [a.length(), b.length(), c.length()]
    // This must come before the atan2 line, where b.cross(c) overwrites b. Each atan2 gives half
    // the solid angle of one triangle, so a closed skin seen from inside adds up to 2π and the
    // result is 1.
    const below = la * lb * lc + a.dot(b) * lc + b.dot(c) * la + c.dot(a) * lb
    sum += Math.atan2(a.dot(b.cross(c)), below)
  }
  return sum / (2 * Math.PI)
}

/** Every so many corners of these parts that stand out of the skin while a bone is bent forward. */
function outsideWhen(character: Character, bone: string, bend: number, parts: InteriorPart[], every: number) {
  const { bones, root, mesh } = character
  const { index, attributes } = mesh.geometry
  // The matrices must be updated after the turn, since getVertexPosition poses skinned corners by
  // them.
  bones[bone]!.rotation.x = bend
  root.updateMatrixWorld(true)
  const vertex = (i: number) => (index ? index.getX(i) : i)
  const corner = (i: number) => mesh.getVertexPosition(vertex(i), new Vector3())
  const skin: SkinTriangle[] = []
  for (let i = 0; i < (index ?? attributes.position!).count; i += 3)
    if (isSkin(mesh.geometry, vertex(i))) skin.push([corner(i), corner(i + 1), corner(i + 2)])
  // In the fold of a fat belly the skin goes through itself: what counts as outside there is covered all the same.
  const sides = [v(1, 0, 0), v(0, 0, 1), v(0, 1, 1), v(0, -1, 1)].flatMap(side => [
    side,
    side.clone().negate(),
  ])
  // A point counts as seen when at least one of the eight directions meets no skin. Triangles stop
  // a ray from either side, because culling is off.
  const isSeen = (p: Vector3) =>
    sides.some(
      side => !skin.some(corners => new Ray(p, side).intersectTriangle(...corners, false, v(0, 0, 0))),
    )
  // Array.from drops the fraction of the length: 100 corners with every = 41 give 2 samples,
  // corners 0 and 41. The winding test goes first, so rays are cast only for points it puts
  // outside.
  const outside = parts.flatMap(({ name, mesh: part }) =>
    Array.from({ length: part!.geometry.attributes.position!.count / every }, (_, i) =>
      part!.getVertexPosition(every * i, new Vector3()),
    )
      .filter(p => windings(skin, p) < 0.5 && isSeen(p))
      .map(p => `${name} ${p.toArray().map(x => x.toFixed(3))}`),
  )
  // The character is shared between tests, so the next bend has to start from an upright bone.
  bones[bone]!.rotation.x = 0
  return outside
}

function person(sex: Sex, body: Partial<BodySpec>): Character {
  const spec = createDefaultSpec(sex)
  Object.assign(spec.body, body)
  return buildCharacter(spec)
}

describe.each([
  ['a usual man', 'male', {}],
  ['a thin woman', 'female', { height: 158, weight: -1, muscle: 0 }],
  ['a fat man', 'male', { weight: 1, belly: 1 }],
  ['a short, heavy woman', 'female', { height: 145, weight: 0.8, chest: 1 }],
  ['a tall, gaunt man', 'male', { height: 205, weight: -1, muscle: 0 }],
] as const)('the skeleton of %s', (_, sex, body) => {
  let character: Character
  let part: InteriorPart
  let layout: SkeletonLayout
  beforeAll(() => {
    character = person(sex, body)
    ;[part] = runToEnd(buildSkeletonInterior(character)) as [InteriorPart]
    // The builder above has already stored this layout for the character, so this returns the same
    // tubes that the mesh was made from.
    layout = runToEnd(skeletonLayout(character))
  })

  test('lies inside the skin', () => {
    const skin = bodyShells(character).tris(Object.values(PART_BONES).flat())
    // The inverted tube is the skull's hollow, not bone, and is left out. Tips are optional, hence
    // the check on p. Each stray point becomes a text with bone and place, so a failure tells
    // where to look.
    const outside = layout.tubes
      .filter(tube => !tube.inv)
      .flatMap(({ bone, rings, shape, tip0, tip1 }) =>
        [...rings.flatMap(ring => ringPoints(ring, shape)), tip0, tip1]
          .filter(p => p && windings(skin, p) < 0.5)
          .map(p => `${bone} ${p!.toArray().map(x => x.toFixed(3))}`),
      )
    expect(outside).toEqual([])
  })

  test.each([0, -0.35, 0.9])('holds organs that stay under the skin when the back bends by %f', bend => {
    const organs = buildOrgans(character)
    const outside = outsideWhen(character, 'spine', bend, organs, 41)
    // Without this an empty list of organs would pass the next check.
    expect(organs).toHaveLength(3)
    expect(outside).toEqual([])
  })

  test.each(['upperarm.L', 'thigh.R'])('keeps the shaft of %s at its girth', name => {
    const tubes = layout.tubes.filter(({ bone }) => bone === name)
    // A bone may have several tubes; the one whose box is tallest is taken as the shaft.
    const { rings } = tubes.reduce((a, b) => (b.box.max.y - b.box.min.y > a.box.max.y - a.box.min.y ? b : a))
    // A ring without factors counts as full size. The product is the share of the cross-section
    // that is left: 0.7 both ways gives 0.49 and fails.
    const { fa = 1, fb = 1 } = rings[2]!
    expect(fa * fb).toBeGreaterThan(0.5)
  })

  test('has all its bones', () => {
    const count = (bone: string) => layout.tubes.filter(tube => tube.bone === bone).length
    expect(count('forearm.L')).toBe(2)
    expect(count('shin.R')).toBe(3)
    expect(count('fingers.R')).toBe(4)
    expect(layout.tubes.filter(tube => tube.paint?.(9, 0) === 'cart')).toHaveLength(24)
    // Other tests and the mesh builder tell bone from hollow by this flag.
    expect(layout.tubes.at(-1)!.inv).toBe(true)
  })

  test('leaves room for organs, and knows what is bone', () => {
    const { skull, thorax, belly } = layout.cavities
    // The middle of the skull is cavity and not bone, so the two inside functions must give
    // opposite answers here.
    expect(part.inside!(skull.center)).toBe(false)
    expect(skull.inside(skull.center)).toBe(true)
    // This relies on the order of layout: the first tube has to be the skull. At 0.94 of the
    // half-width b behind the ring's centre the point lies within the wall, not in the hollow.
    const wall = layout.tubes[0]!.rings[3]!
    expect(part.inside!(moved(wall.c, 0, 0, -wall.b * 0.94))).toBe(true)
    for (const { center, radii } of [skull, belly, ...thorax.lungs])
      expect(Math.min(...radii.toArray()), `${center.toArray()}`).toBeGreaterThan(0.012)
    // Slices must run from the top down. toSorted makes a copy, so the heights are compared with
    // their own order.
    const heights = thorax.slices.map(({ y }) => y)
    expect(heights).toEqual(heights.toSorted((a, b) => b - a))
    expect(thorax.inside(moved(thorax.center, 0.04, 0, 0))).toBe(true)
    expect(thorax.inside(moved(thorax.center, 0, 0.3, 0))).toBe(false)
  })

  test('is the same each time', () => {
    // A new person is needed: layouts are kept per character object, so asking with the old one
    // would compare a layout with itself.
    const [again] = runToEnd(buildSkeletonInterior(person(sex, body))) as [InteriorPart]
    const { position, color } = part.mesh!.geometry.attributes
    expect(again.mesh!.geometry.attributes.position!.array).toEqual(position!.array)
    expect(again.mesh!.geometry.attributes.color!.array).toEqual(color!.array)
  })
})

test.each(['upperarm.L', 'thigh.R'])('no bone stands out of a man who lifts %s', bone => {
  const character = person('male', {})
  // The skeleton is built as an argument, thus before the bone is turned, and is then carried
  // along by the pose.
  expect(outsideWhen(character, bone, -1.5, runToEnd(buildSkeletonInterior(character)), 5)).toEqual([])
})

/**
 * Works on a clone, because the points passed in belong to the shared layout.
 */
const moved = (p: Vector3, x: number, y: number, z: number) => p.clone().add(v(x, y, z))

test.each([
  ['spine', 3, null],
  ['spine', 4, 0.3],
  ['breast.L', 4, 0.3],
  ['thigh.L', 1, 1],
])('a channel through %s of calibre %d cuts bones by %s of its radius', (bone, calibre, share) => {
  const b = BONE_INDEX[bone]!
  const r = CHANNEL_RADIUS * calibre
  const prism = holePrism({ A: v(0, 1, 0.2), B: v(0, 1, 0), r, rOut: 1.25 * r, b1: b, b2: b })
  expect(skeletonCutPrism(prism)?.hole.r ?? null).toBe(share && r * share)
})

describe('a bone', () => {
  /** Skin of radius 0.05 around the y axis, from 0 to 0.2. */
  const at = (i: number, y: number) => v(0.05 * Math.sin(i / 10), y, 0.05 * Math.cos(i / 10))
  // 63 strips of 0.1 radian make 6.3, just over a full turn of 6.283, so the last strip overlaps
  // the first and leaves no slit.
  const skin = Array.from({ length: 63 }, (_, i): SkinTriangle[] => [
    [at(i, 0), at(i + 1, 0), at(i + 1, 0.2)],
    [at(i, 0), at(i + 1, 0.2), at(i, 0.2)],
  ]).flat()
  const hulls = [new SkinDepthMap(skin, v(0, 0, 0), v(0, 0.2, 0))]
  // Off the axis by 0.03 with a radius of 0.02, the bone just touches the skin at 0.05, and its
  // last ring lies 0.06 past the skin's end.
  const line = [0.05, 0.1, 0.15, 0.26].map(y => v(0.03, y, 0))
  // A function, because fitTube changes the rings of its tube in place and each test needs fresh
  // ones.
  const rings = () => ringFrames(line, 0.02, 0.02, v(1, 0, 0))

  test('is shrunk under the skin and ends where the skin does', () => {
    const limb = boneTube('thigh.L', rings(), { hulls, tip1: v(0.03, 0.27, 0) })
    fitTube(limb)
    const corners = limb.rings.flatMap(ring => ringPoints(ring, limb.shape))
    expect(Math.max(...corners.map(p => Math.hypot(p.x, p.z)))).toBeLessThan(0.041)
    expect(Math.max(...corners.map(p => p.y))).toBeLessThan(0.2)
  })

  test('stays as it is without skin', () => {
    const free = boneTube('thigh.L', rings())
    fitTube(free)
    expect(free.rings).toEqual(rings())
  })

  test('knows what lies in it, tips included', () => {
    const tube = boneTube('thigh.L', rings(), { tip0: v(0.03, 0.02, 0) })
    tubeSegments(tube)
    expect(tubeContains(tube, v(0.03, 0.12, 0.01))).toBe(true)
    // A six-sided ring of radius 0.02 reaches only 0.0173 at the middle of a side, so 0.019 is out
    // until the margin of 0.004 is added.
    expect(tubeContains(tube, v(0.03, 0.12, 0.019))).toBe(false)
    expect(tubeContains(tube, v(0.03, 0.12, 0.019), 0.004)).toBe(true)
    // The tip tapers from the ring at 0.05 to a point at 0.02. At 0.03 a third of the radius is
    // left, about 0.0067, which holds 0.002 but not 0.012.
    expect(tubeContains(tube, v(0.03, 0.03, 0.002))).toBe(true)
    expect(tubeContains(tube, v(0.03, 0.03, 0.012))).toBe(false)
  })

  test('faces outward, and a triangle without area is left out', () => {
    const [a, b] = rings()
    // Shrunk to a point, this ring takes the area from one triangle of each side and from the
    // whole end cap.
    const flat = { ...b!, a: 0, b: 0 }
    const { position, normal } = skeletonGeometry([boneTube('thigh.L', [a!, flat])]).attributes
    // Six sides with one triangle each, and the cap at the start.
    expect(position!.count).toBe(3 * (6 + 4))
    for (let i = 0; i < position!.count; i++) {
      // The centre is on the axis between the two rings. The shape is convex, so every outward
      // normal points away from it.
      const out = new Vector3().fromBufferAttribute(position!, i).sub(v(0.03, 0.07, 0))
      expect(out.dot(new Vector3().fromBufferAttribute(normal!, i))).toBeGreaterThan(0)
    }
  })
})
