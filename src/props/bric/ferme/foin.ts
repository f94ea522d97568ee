// Bales of hay: one, a stack of eight, and one whose string was cut.

import { BoxGeometry, type BufferGeometry, type Group, Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import { verticesOf } from '../../../shared/shapes'
import { displaceVertices } from '../../final'
import {
  around,
  bricMatte,
  bricParts,
  type Collector,
  dome,
  finishBricModel,
  jitter,
  lowestPoint,
  lump,
  BRIC_MATERIALS as M,
  mapUv,
  placeMatrix,
  QUARTER,
  remapUv,
  ribbed,
  SIDES,
  STRAW_SHADE,
  scatterTufts,
  strawCardMaterial,
  strawSkirt,
  times,
  tubeGeometry,
} from '../kit'

/**
 * The stack uses HEIGHT as its row spacing, and the strings and texture coordinates are worked out
 * from both sizes.
 */
const [HEIGHT, DEPTH] = [0.42, 0.46]
/** The strings lie this part of its length from a bale's middle. */
const STRINGS = 0.28
// biome-ignore format: x, z, two radii, height
const HEAPS: [number, number, number, number, number][] = [
  [-0.9, 0.35, 0.28, 0.2, 0.1], [-0.75, -0.45, 0.22, 0.17, 0.07], [0.75, 0.45, 0.25, 0.18, 0.08],
  [0.25, -0.7, 0.2, 0.15, 0.05], [-1.1, -0.05, 0.16, 0.13, 0.05],
]
// biome-ignore format: tilt, distance from the open end
const FLAKES = [[-0.4, -0.2], [QUARTER, -0.42], [QUARTER - 0.15, -0.62]]

/** Into the texture's upper half, which shows stalks from the side. */
const stalkV = (v: number) => 0.52 + 0.46 * v
/**
 * One swell every 0.18 along the bale, 2% either way.
 */
const ripple = (x: number) => 1 + 0.02 * Math.sin((Math.PI * x) / 0.09 + 0.7)

/**
 * Variant 0 is the single bale and 1 the stack; any other number gives the burst one.
 */
export function buildHayBale(variant: number): Group {
  const parts = bricParts(3600 + variant)
  if (variant) return (variant === 1 ? haystack : burstBale)(parts)
  addHayBale(parts, 0, 0, 0)
  return finishBricModel(parts, 'botte de foin', { r: 0.45 })
}

function haystack(parts: Collector): Group {
  // k runs on from row to row, so bales that stand forward by 0.05 alternate: the middle one in
  // the first row, the outer two in the second. The top row has two bales at x = -0.46 and 0.46,
  // over the joints of the three below.
  let k = 0
  for (const [row, count] of [3, 3, 2].entries()) {
    for (let a = 0; a < count; a++, k++) {
      const [x, z] = [-0.46 * (count - 1) + 0.92 * a, 0.05 * (k % 2) + (row === 2 ? 0.1 : 0)]
      // Only the bottom row gets loose straw at its foot, since the others do not touch the
      // ground.
      addHayBale(
        parts,
        x,
        HEIGHT * row,
        z,
        jitter(parts.R, 0.06),
        row ? { cards: 50, foot: 0 } : { cards: 60, foot: 14 },
      )
    }
  }
  return finishBricModel(parts, 'meule de foin', { box: [2.8, 0.6] })
}

function burstBale(parts: Collector): Group {
  const { R } = parts
  addHayBale(parts, 0.1, 0, 0, 0.3, { L: 0.62, broken: true, cards: 70, foot: 22 })
  // The middle of the bale's open end: half of the length 0.62, under the same turn of 0.3 and
  // shift of 0.1 as the bale above. Change one and the flakes no longer lie in front of it.
  const end = new Vector3(-0.31, 0, 0).applyMatrix4(placeMatrix(0, 0.3, 0, 0.1))
  for (const [k, [tilt, dx]] of FLAKES.entries()) {
    const flake = remapUv(new BoxGeometry(0.085, 0.4, 0.44, 1, 3, 3), (u, v) => [u, stalkV(v)])
    // Raised by half its height first, so that the tilt turns the flake about its foot.
    displaceVertices(flake, v => v.set(v.x + 0.012 * Math.sin(19 * v.y + 13 * v.z), v.y + 0.2, v.z))
    flake.applyMatrix4(placeMatrix(0, 0.3 + 0.4 * k, tilt, end.x + dx, 0, end.z + 0.15 * (k - 1)))
    // The tilt changes how low the flake reaches, so it is set on the ground only after being
    // turned. The tufts come later still, because they are scattered over its final position.
    flake.translate(0, -lowestPoint(flake), 0)
    parts.add(scatterTufts(flake, 16, R), strawCardMaterial(), STRAW_SHADE)
    parts.add(flake, M.bale(), { dark: 0.65, y1: 0.45 })
  }
  for (const heap of HEAPS) addHayHeap(parts, ...heap, R)
  strawSkirt(parts, -0.1, 0, 1.6, 1.3, 0.2, 40, R, 0.25)
  return finishBricModel(parts, 'botte éventrée', { r: 0.5 })
}

function addHayBale(
  parts: Collector,
  x: number,
  y: number,
  z: number,
  ry = 0,
  { L = 0.9, cards = 80, foot = 18, broken = false } = {},
): void {
  // The middle is raised by 2% less than the swollen half height, so the bale settles about 0.004
  // into whatever is under it. The strings are built around the bale's own centre and go through
  // this same matrix.
  const place = placeMatrix(0, ry, 0, x, y + (HEIGHT / 2) * ripple(0) * 0.98, z)
  const bale = baleGeometry(L).applyMatrix4(place)
  const shade = { y0: y, y1: y + HEIGHT }
  // A turn by ry carries +x towards -z, while around measures its angle towards +z; hence the
  // minus sign, which keeps the stalks parallel to the bale.
  parts.add(scatterTufts(bale, cards, parts.R, { along: around(-ry, 1, 0) }), strawCardMaterial(), {
    ...shade,
    two: true,
    dark: 0.7,
  })
  parts.add(bale, M.bale(), { ...shade, dark: 0.6 })
  for (const side of SIDES) {
    const s = side * STRINGS * L
    // Half the pinched height and depth at this string, less 0.002, so that the cord of radius
    // 0.005 is partly sunk in the hay. Only the string on the -x side, next to the open end, is
    // cut.
    const [hy, hz] = [HEIGHT, DEPTH].map(size => (size / 2) * girth(s, L) - 0.002)
    for (const piece of (broken && side < 0 ? cutString : tiedString)(s, hy, hz))
      parts.add(piece.applyMatrix4(place), bricMatte('ficelle', '#4e4536'), { dark: 0.85 })
  }
  if (foot > 0) strawSkirt(parts, x, z, L, DEPTH, ry, foot, parts.R)
}

/** Swelling with each flake, pinched by the strings. */
function girth(x: number, length: number): number {
  // Narrowest at a string, by 7.5%, and back to full size 0.055 away on either side.
  return ripple(x) * (1 - 0.075 * Math.max(0, 1 - Math.abs(Math.abs(x) - STRINGS * length) / 0.055))
}

function baleGeometry(length: number): BufferGeometry {
  // A bale of 0.9 gets nine slices, which puts vertices at 0.25, right beside the string at 0.252.
  // Slices that miss the narrow pinch would flatten it.
  const box = new BoxGeometry(length, HEIGHT, DEPTH, Math.max(4, Math.round(length / 0.1)), 3, 4)
  const { normal, uv } = box.attributes
  // The ends take the lower half of the texture and the long faces the upper half. This is done on
  // the straight box, before the vertices move.
  for (const [i, { x, y, z }] of verticesOf(box).entries()) {
    if (normal.getX(i)) uv.setXY(i, z / DEPTH + 0.5, 0.02 + 0.46 * (y / HEIGHT + 0.5))
    else uv.setXY(i, x / 0.45, stalkV((normal.getY(i) ? z / DEPTH : y / HEIGHT) + 0.5))
  }
  // The shift depends on position alone, never on the face, so the doubled vertices along the
  // box's edges move together and no seam opens.
  return displaceVertices(box, v => {
    const onEdge = Math.abs(v.y) > HEIGHT / 2 - 1e-4 && Math.abs(v.z) > DEPTH / 2 - 1e-4
    const k = girth(v.x, length) * (onEdge ? 0.93 : 1)
    v.set(v.x + 0.008 * Math.sin(23 * v.y + 17 * v.z), v.y * k, v.z * k)
  })
}

function tiedString(x: number, hy: number, hz: number): BufferGeometry[] {
  const bend = 0.035
  // Three points round each corner, at 0, 45 and 90 degrees of its bend. The signs follow the
  // angle: corner 0 goes from the top to the +z side, corner 1 from there to the underside, and so
  // on round. The first point is repeated below to close the loop.
  const loop = times(12, k => {
    const corner = Math.floor(k / 3)
    const [angle, sy, sz] = [(corner + (k % 3) / 2) * QUARTER, [1, -1, -1, 1][corner], corner < 2 ? 1 : -1]
    return [x, sy * (hy - bend) + bend * Math.cos(angle), sz * (hz - bend) + bend * Math.sin(angle)]
  })
  return [
    tubeGeometry([...loop, loop[0]], 0.005, 4, { caps: false }),
    lump(0.012).translate(x, hy + 0.006, 0.05),
  ]
}

function cutString(x: number, hy: number, hz: number): BufferGeometry[] {
  // biome-ignore format: a path
  return SIDES.map(t => tubeGeometry(
    [[x, hy, 0.06 * t], [x, hy - 0.01, 0.14 * t], [x, 0.2 * hy, -hz - 0.03], [x, 0.04 - hy, -hz - 0.06 - 0.02 * t]], 0.005, 4,
  ))
}

function addHayHeap(
  parts: Collector,
  x: number,
  z: number,
  rx: number,
  rz: number,
  h: number,
  R: Generator,
  cards = 40,
): void {
  const phase = TAU * R()
  const heap = ribbed(
    dome(9, 4).scale(rx, h, rz),
    a => 1 + 0.2 * Math.sin(3 * a + phase) + 0.1 * Math.sin(7 * a + 2 * phase),
  )
  // The height is scaled by 0.6 to 1, which leaves the rim at y = 0 on the ground.
  displaceVertices(heap, v => v.setY(v.y * (0.8 + 0.2 * Math.sin(21 * v.x + 13 * v.z))))
  // The coordinates are measured from the heap's own middle, so they must be set before it is
  // moved to x and z.
  mapUv(heap, v => [2.2 * v.x, stalkV(v.z / (2 * rz) + 0.5)]).translate(x, 0, z)
  parts.add(scatterTufts(heap, cards, R, { lift: [0.3, 1.2] }), strawCardMaterial(), STRAW_SHADE)
  parts.add(heap, M.bale(), { dark: 0.65, y1: 0.4 })
}
