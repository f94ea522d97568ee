// Two Persian rugs and a hall runner: a rippled pile with one curled corner, corded sides and knotted fringes.

import { CatmullRomCurve3, type Group, OctahedronGeometry, PlaneGeometry, TubeGeometry, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { displaceVertices, overlay } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { gridIndices, indexedGeometry, moveTo, QUARTER, SIDES, times } from '../meubles/solides'
import { textured } from './matieres'
import { RUNNER, runnerTexture } from './tapis-passage'
import { persianRugTexture, RUG } from './tapis-persan'

/** A rug by its length between the fringes and its span across: `at` gives a place, on the pile unless told. */
interface Layout {
  /**
   * Taken as the larger of W and D, so the fringes end up on the short sides.
   */
  length: number
  span: number
  /**
   * For the runner the long axis is Z, for the rugs X; callers need not know which.
   */
  at(long: number, across: number, y?: number): Vector3
}

/**
 * Builds pile, cords and fringes on one height function, so that they rise together at the curled
 * corner. Variant 2 is the runner; 0 and 1 go on to persianRugTexture as its schemes.
 */
export function buildRug(variant: number): Group {
  const b = furnitureBuilder(8000 + variant)
  const runner = variant === 2
  const { W, D } = runner ? RUNNER : RUG
  // A base of 12 mm, ripples of up to 4 mm and a corner lifted by up to 5 cm. The square lets the
  // curl start without a crease: 16 cm from its peak it adds 0.05 * 0.25, or 12.5 mm.
  const rugPileHeight = (x: number, z: number) =>
    0.012 +
    0.004 * Math.max(0, Math.sin(2.3 * x + 1.7 * z)) +
    0.05 * Math.max(0, 1 - Math.hypot(x - W / 2 + 0.02, z + D / 2 - 0.02) / 0.32) ** 2
  const layout: Layout = {
    length: Math.max(W, D),
    span: Math.min(W, D),
    at(long, across, y) {
      const [x, z] = runner ? [across, long] : [long, across]
      return new Vector3(x, y ?? rugPileHeight(x, z), z)
    },
  }
  const wool = textured(
    `tapis:${variant}`,
    () => (runner ? runnerTexture() : persianRugTexture(variant)),
    1,
    overlay(3),
  )
  // The plane is laid flat first, because the heights are then set on Y from X and Z. Eight
  // segments to a metre give the curl vertices to bend.
  const pile = new PlaneGeometry(W, D, Math.round(8 * W), Math.round(8 * D)).rotateX(-QUARTER)
  b.add(
    displaceVertices(pile, p => p.setY(rugPileHeight(p.x, p.z))),
    wool(),
    { dark: 0.92 },
  )
  for (const side of SIDES) cord(b, layout, side, variant === 1 ? '#5a1410' : '#1a2440')
  for (const side of SIDES) addRugFringes(b, layout, side, runner)
  return finishFurniture(b, 'tapis', { flat: true })
}

function cord(b: FurnitureBuilder, { length, span, at }: Layout, side: number, colour: string): void {
  const n = Math.round(length / 0.15)
  // Taking the points from `at` keeps the cord on the pile's ripples and curl. It stops 3 cm short
  // of both ends.
  const points = times(n + 1, i => at(lerp(-1, 1, i / n) * (length / 2 - 0.03), (side * span) / 2))
  b.add(
    new TubeGeometry(new CatmullRomCurve3(points), n, 0.006, 3).translate(0, -0.004, 0),
    M.velvet(colour),
    { dark: 0.8 },
  )
}

function addRugFringes(b: FurnitureBuilder, layout: Layout, side: number, runner: boolean): void {
  const { length, span, at } = layout
  // The seed comes from the size and the side, so the two ends differ yet a rebuilt rug has the
  // same fringe.
  const R = rng(Math.round(500 * length + 77 * span + 13 * (side + 1)))
  const [end, count, cotton] = [(side * length) / 2, Math.round(span / 0.035), M.cloth('#cfc2a0')]
  const corners: Vector3[] = []
  for (let k = 0; k < count; k++) {
    const across = span * ((k + 0.5) / count - 0.5)
    const pile = at(end, across).y
    const knot = new OctahedronGeometry(0.009).scale(runner ? 1 : 1.3, 0.6, runner ? 1.3 : 1)
    b.add(moveTo(knot, at(end + 0.006 * side, across, pile - 0.003)), cotton, {
      dark: 0.9,
      tint: [0.9, 0.88, 0.84],
    })
    // Three strands to a knot, with about one in twelve left out as if lost.
    for (const offset of [-0.006, 0, 0.006])
      if (R() >= 0.08) corners.push(...strand(R, layout, side, across + offset, pile))
  }
  // The strands share one geometry. Each has eight points, so the indices of strand `s` start at 8
  // * s, and a strand of another length would break both this and the uv below.
  const indices = times(corners.length / 8, s => gridIndices(4, 2).map(i => i + 8 * s)).flat()
  const uv = corners.flatMap((_, i) => [i % 2, ((i % 8) >> 1) / 3])
  b.add(
    indexedGeometry(
      corners.flatMap(p => p.toArray()),
      indices,
      { uv },
    ),
    cotton,
    { two: true, dark: 0.85 },
  )
}

/** Four pairs of points, from the pile down to the floor and curling along it. */
function strand(
  R: Generator,
  { length: whole, at }: Layout,
  side: number,
  root: number,
  pile: number,
): Vector3[] {
  let [long, across, angle] = [(side * whole) / 2, root, 0.7 * (R() - 0.5)]
  const [length, curl] = [0.05 + 0.07 * R(), 0.5 * (R() - 0.5)]
  return times(4, t => {
    // The height falls to the floor by the third pair: a pile of 12 mm gives 12, 4.4, 1.8 and 1.8
    // mm before the ripple. The first pair gets no ripple, so the root stays on the pile.
    const y = Math.max(0.0018, pile * (1 - (1.9 * t) / 3)) + (t ? 0.0008 * Math.sin(2.3 * t + 40 * root) : 0)
    const [outward, sideways] = [side * Math.cos(angle), Math.sin(angle)]
    // the room's floor is laid 4 mm above its storey
    const pair = SIDES.map(s =>
      at(long - 0.00325 * s * sideways, across + 0.00325 * s * outward, y + (t ? 0.004 : 0)),
    )
    // The pair is placed before the step, so the first one sits at the root. The turn grows with
    // `t`, which curls the tip more than the start.
    long += (outward * length) / 3
    across += (sideways * length) / 3
    angle += curl * (0.6 + t / 3)
    return pair
  }).flat()
}
