// The intestines: a small bowel coiled in two layers behind the belly wall, and the colon around it.
import { Box3, CatmullRomCurve3, type Color, Vector3 } from 'three'
import { trunkWeights } from '../../characters/body/waist'
import type { Character } from '../../characters/types'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import type { CavityMap } from './cavity-map'
import { type Cell, mazeLoop } from './maze'
import { type IntestinesOrgan, srgbColor, TriangleSoup, tubeInto } from './organ-shapes'

/** Skin and muscle over the guts. */
const WALL = 0.02
const BOWEL = srgbColor(0.9, 0.56, 0.55)
const COLON = srgbColor(0.74, 0.5, 0.42)

/** Evenly spaced points on a smooth line, `spacing` apart at most, all of them inside the skin. */
function smoothPath(points: Vector3[], spacing: number, map: CavityMap, margin: number): Vector3[] {
  // An open curve; the centripetal kind avoids loops and cusps where control points lie unevenly.
  const curve = new CatmullRomCurve3(points, false, 'centripetal')
  // Eight samples for each control point, so that a long bowel is not measured with chords that
  // skip its bends.
  curve.arcLengthDivisions = Math.max(200, 8 * points.length)
  // Rounding up keeps the steps within the spacing: a length of 1 at 0.3 gives 4 steps of 0.25,
  // hence 5 points.
  const count = Math.ceil(curve.getLength() / spacing)
  return curve.getSpacedPoints(count).map(p => map.clamp(p, margin))
}

/**
 * Measures to the points of the path, not to the lines between them, so it needs a path with close
 * points. An empty path is near nothing.
 */
const near = (p: Vector3, path: readonly Vector3[], radius: number) =>
  path.some(q => q.distanceToSquared(p) < radius * radius)

/**
 * Sets the limits of the belly, fills the middle with small bowel, then lays the colon around it.
 * The bowel takes its random numbers first, so a change in how many it draws also changes the
 * colon's shades.
 */
export function buildIntestines(
  { rig }: Pick<Character, 'rig'>,
  map: CavityMap,
  rand: Generator,
): IntestinesOrgan {
  const { neck, waist, hips, crotch } = rig.J as Record<'neck' | 'waist' | 'hips' | 'crotch', Vector3>
  const k = rig.H / 1.78
  const yT = waist.y + 0.18 * (neck.y - waist.y)
  const yF = hips.y - 0.25 * (hips.y - crotch.y)
  const Rc = 0.019 * k
  // The narrowest half width, sampled every 0.01 of height, so that straight columns of colon fit
  // all the way up.
  let half = Infinity
  for (let y = yF; y <= yT; y += 0.01)
    half = Math.min(half, map.rTh(y, Math.PI / 2), map.rTh(y, -Math.PI / 2))
  // The outer edge of a column, xc + Rc, then stays 0.022 within that narrowest half width.
  const xc = half - 0.022 - Rc
  const backAt = (y: number) => map.cz(y) - map.rTh(y, Math.PI) + 0.085 * k

  const soup = new TriangleSoup()
  // The tube's radius swings between 0.86 and 1 of rs, so it does not grow past the room its coils
  // were given.
  const { path: bowel, radius: rs } = smallBowel(map, rand, { k, xc, yF, yT, Rc, backAt })
  if (bowel.length) {
    // One random shade for each ring, drawn when its first side asks and kept for the others. It
    // is cloned before the sides are tinted, or the tints would pile up.
    const shades: Color[] = []
    tubeInto(
      soup,
      bowel,
      6,
      i => rs * (0.93 + 0.07 * Math.sin(1.3 * i)),
      (i, side) => {
        shades[i] ??= BOWEL.clone().multiplyScalar(0.84 + 0.22 * rand())
        return shades[i]!.clone().multiplyScalar(side % 2 ? 0.96 : 1.04)
      },
    )
  }

  // Up on the right, across under the lungs, down on the left, back and down in the middle.
  const ym = (yF + yT) / 2
  const side = (x: number, y: number) => map.front(x, y) - WALL - Rc - 0.012
  const across = (x: number) => map.front(x, yT) - WALL - Rc
  const back = backAt(yF) + Rc
  // The order is the course of the colon. The last two points take their depth from the back limit
  // instead of the belly wall, which makes the line dive inwards at the middle.
  const bends = [
    [-xc, yF + 0.6 * Rc, side(-xc, yF)],
    [-xc, ym, side(-xc, ym)],
    [-0.95 * xc, yT, side(-xc, yT)],
    [-0.5 * xc, yT - 0.006, across(-0.5 * xc)],
    [0, yT - 0.014, across(0)],
    [0.5 * xc, yT - 0.004, across(0.5 * xc)],
    [0.95 * xc, yT + 0.008, side(xc, yT)],
    [xc, ym, side(xc, ym)],
    [xc, yF + Rc, side(xc, yF)],
    [0.45 * xc, yF - 0.006, side(0.45 * xc, yF) - 0.01],
    [0, yF - 0.004, back + 0.008],
    [0, yF - 0.03 * k, back + 0.004],
  ].map(([x, y, z]) => new Vector3(x, y, z))
  // The margin includes the radius because it is the centre line that is clamped, not the tube's
  // surface.
  const colon = smoothPath(bends, 0.022 * k, map, WALL + Rc)
  // Every second ring is drawn in to 0.82 of the radius and darkened, which gives pouches. Sides 1
  // and 5 of the 8 are darker still and form two bands along the tube.
  tubeInto(
    soup,
    colon,
    8,
    i => (i % 2 ? 0.82 * Rc : Rc),
    (i, j) =>
      COLON.clone().multiplyScalar((i % 2 ? 0.86 : 1) * (j % 4 === 1 ? 0.88 : 1) * (0.94 + 0.1 * rand())),
  )

  // A cheap test before the walk along both paths. It is grown by the larger reach, so the box
  // alone rejects nothing that near would accept.
  const around = new Box3().setFromPoints([...bowel, ...colon]).expandByScalar(Math.max(rs + 0.004, Rc))
  around.min.y = Math.max(around.min.y, yF - 0.06)
  around.max.y = Math.min(around.max.y, yT + Rc + 0.01)
  const inside = (p: Vector3) =>
    around.containsPoint(p) && (near(p, bowel, rs + 0.004) || near(p, colon, 0.95 * Rc))
  // They bend as the belly over them does, or they would come through it.
  const geo = soup.build(({ y }) => trunkWeights(y > waist.y ? 'spine' : 'hips', waist.y, y))
  return { name: 'intestins', geo, inside, yF, yT, Rc, xc }
}

interface Belly extends Pick<IntestinesOrgan, 'yF' | 'yT' | 'Rc' | 'xc'> {
  k: number
  /** How far back guts may lie at a height. */
  backAt: (y: number) => number
}

function smallBowel(
  map: CavityMap,
  rand: Generator,
  { k, xc, yF, yT, Rc, backAt }: Belly,
): { path: Vector3[]; radius: number } {
  // Leaves 0.002 between the grid and the inner edge of the colon's columns.
  const x0 = -(xc - Rc - 0.002)
  const width = 2 * Math.abs(x0)
  const height = yT - Rc - 0.002 - yF
  const nominal = 0.0095 * k
  const pitch = 2 * nominal + 0.001
  // Even counts, since the maze works in blocks of 2 × 2 and would leave an odd column empty. With
  // k = 1 the pitch is 0.02, so a width of 0.2 gives 10 columns.
  const columns = Math.max(2, 2 * Math.round(width / (2 * pitch)))
  const rows = Math.max(2, 2 * Math.round(height / (2 * pitch)))
  const [cw, ch] = [width / columns, height / rows]
  // Cells are stretched or squeezed to fill the belly, and the tube thins with them: a side of
  // 0.018 allows 0.00882 instead of 0.0095.
  const radius = Math.min(nominal, 0.49 * Math.min(cw, ch))

  // The centre of a cell. Layer 1 lies one diameter and 0.001 behind layer 0.
  const pointOf = (i: number, j: number, layer: number): Vector3 => {
    const x = x0 + (i + 0.5) * cw
    const y = yF + (j + 0.5) * ch
    return new Vector3(x, y, map.front(x, y) - WALL - radius - layer * (2 * radius + 0.001))
  }
  const loopOf = (layer: number): Cell[] =>
    mazeLoop(
      columns,
      rows,
      (i, j) => {
        const p = pointOf(i, j, layer)
        // The tube's rear must stay before the back limit, and its centre needs the wall and its
        // own radius of room, less an allowance of 0.004.
        return p.z - radius >= backAt(p.y) && map.room(p) >= WALL + radius - 0.004
      },
      rand,
    ) ?? []

  const outer = loopOf(0)
  const deeper = loopOf(1)
  const end = outer.at(-1)
  if (end && deeper.length) {
    const apart = ([x, y]: Cell) => (x - end[0]) ** 2 + (y - end[1]) ** 2
    const entry = deeper.reduce((best, cell, i) => (apart(cell) < apart(deeper[best]!) ? i : best), 0)
    // Turns the loop so that it starts at the cell nearest the outer loop's end, which keeps the
    // passage between layers short. With entry 2, a b c d becomes c d a b; the loop is closed, so
    // neighbours stay neighbours.
    deeper.push(...deeper.splice(0, entry))
  }
  const cells = [...outer.map(cell => [...cell, 0] as const), ...deeper.map(cell => [...cell, 1] as const)]
  // A loop has four cells for each block, so this means that neither layer found room.
  if (cells.length <= 3) return { path: [], radius }

  // Bent out of its grid as far as the next loop allows.
  const phases = Array.from({ length: 4 }, () => TAU * rand()) as [number, number, number, number]
  const slack = (size: number) => 0.4 * (size - 2 * radius) + 0.1 * radius
  // The argument is the whole span: a jolt of 2 × slack moves a point by at most one slack either
  // way.
  const jolt = (most: number) => (rand() - 0.5) * most
  const points = cells.map(([i, j, layer]) => {
    const p = pointOf(i, j, layer)
    // Slow waves over the grid move neighbouring cells together, so the coils bend without running
    // into each other as freely random shifts would. The layer term sets the two layers apart.
    const sway = Math.sin(1.3 * j + 2.1 * layer + phases[0]) * Math.sin(0.7 * i + phases[1])
    const heave = Math.sin(1.1 * i + 1.7 * layer + phases[2]) * Math.sin(0.8 * j + phases[3])
    p.x += 0.3 * cw * sway + jolt(2 * slack(cw))
    p.y += 0.3 * ch * heave + jolt(2 * slack(ch))
    p.z += jolt(0.4 * radius)
    return p
  })
  return { path: smoothPath(points, 2.3 * radius, map, WALL + radius), radius }
}
