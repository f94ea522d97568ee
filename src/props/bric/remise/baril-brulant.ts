// A steel drum with a fire in it, glowing through where the rust has eaten it.

import type { BufferGeometry, Group } from 'three'
import { angleDelta, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import { fbm, type Noise } from '../../../world/textures/tex'
import { displaceVertices } from '../../final'
import {
  around,
  type Collector,
  facesGeometry,
  finishBricModel,
  flatDisc,
  hoop,
  jitter,
  BRIC_MATERIALS as M,
  QUARTER,
  times,
} from '../kit'

const [RADIUS, HEIGHT] = [0.29, 0.88]
/**
 * Holes are cut by leaving out whole triangles, so this grid sets how fine their edges are.
 */
const [RINGS, COLUMNS] = [24, 48]

/** Its outline is an ellipse with two and with three lobes laid over it: size and phase of each. */
interface Hole {
  /**
   * hx and hy are half the width and half the height of the ellipse; y and angle place its centre
   * on the drum.
   */
  hy: number
  y: number
  angle: number
  hx: number
  two: Point
  three: Point
}

/**
 * The one hole that is not drawn at random. Its half height of 0.07 is more than a rust hole can
 * reach, which stays under 0.06.
 */
const DRAUGHT: Hole = { hy: 0.07, y: 0.13, angle: -QUARTER - 0.4, hx: 0.1, two: [0.35, 1], three: [0.3, 2] }

export function buildBurningBarrel(parts: Collector): Group {
  // Holes, shell and sticks draw from this one generator in turn, so one draw more or less changes
  // whatever comes after it.
  const { R } = parts
  const noise = fbm(3171, 4, 2)
  const holes = [...times(11, k => rustHole(k, R)), DRAUGHT]
  parts.add(shell(holes, noise, R), M.rust(), { y1: 0.9, dark: 0.4 })
  parts.add(flatDisc(RADIUS, 16).translate(0, 0.004, 0), M.rust(), { dark: 0.3 })
  parts.addAll(
    [hoop(0.296, 0.013, 0.3, 3, 18), hoop(0.296, 0.013, 0.6, 3, 18), hoop(0.288, 0.018, HEIGHT, 3, 18)],
    M.rust(),
  )
  // An inner wall of embers, from 0.01 to 0.63, is what shows through the holes. The uneven disc
  // that follows closes it near 0.64.
  parts.cyl(0.262, 0.262, 0.62, 14, 0, 0.32, 0, M.embers(), { open: true })
  parts.add(
    displaceVertices(flatDisc(0.27, 14), v => v.setY(0.64 + (noise(v.x + 0.5, v.z + 0.5) - 0.5) * 0.06)),
    M.embers(),
  )
  for (let k = 0; k < 6; k++) {
    const angle = TAU * R()
    parts.cyl(0.04, 0.05, 0.55, 5, ...around(angle, 0.1, 0.78), M.dead(), { dark: 0.3, rz: 0.5, ry: angle })
  }
  return finishBricModel(parts, 'baril brûlant', {
    r: 0.32,
    fire: { y: 0.72, r: 0.18, h: 0.95 },
    light: { y: 1.2, z: 0, color: '#ff8a40', power: 1.4, kind: 'feu', prio: 2 },
  })
}

function rustHole(index: number, R: Generator): Hole {
  // The first eight are large and sit at the foot; the other three are smaller and higher up.
  const [size, floor] = index < 8 ? [1, 0.04] : [0.6, 0.36]
  // The half height is drawn first because y depends on it: keeping hy clear of both ends holds
  // the plain ellipse between 0.04 and 0.24, or 0.36 and 0.56 for the small ones, and so between
  // the hoops at 0.3 and 0.6.
  const hy = (0.025 + 0.035 * R()) * size
  return {
    hy,
    y: floor + hy + R() * (0.2 - 2 * hy),
    angle: (index * TAU) / 11 + jitter(R, 0.5),
    hx: (0.04 + 0.06 * R()) * size,
    two: [jitter(R, 0.6), TAU * R()],
    three: [jitter(R, 0.5), TAU * R()],
  }
}

function isInside({ hx, hy, two, three, ...centre }: Hole, angle: number, y: number, noise: Noise): boolean {
  // The angle becomes a length along the wall before it is divided by hx, so both numbers are 1 on
  // the ellipse. angleDelta takes care of holes that straddle the full turn.
  const [dx, dy] = [(angleDelta(centre.angle, angle) * RADIUS) / hx, (y - centre.y) / hy]
  const s = Math.atan2(dy, dx)
  const lobes = two[0] * Math.cos(2 * s + two[1]) + three[0] * Math.cos(3 * s + three[1])
  // The limit is 1 for a plain ellipse. The lobes push it in and out, and the noise, centred on
  // 0.5, frays the edge.
  return Math.hypot(dx, dy) < 1 + lobes + (noise(angle / TAU, y) - 0.5) * 0.9
}

/** Its rings crowd towards the foot, where the holes are. */
function shell(holes: Hole[], noise: Noise, R: Generator): BufferGeometry {
  // The power of 1.35 does the crowding: ring 12 of 24 lies at 0.5 ** 1.35 * 0.88 = 0.345 instead
  // of 0.44.
  const grid = times(RINGS + 1, ring => {
    const row = times(COLUMNS, column => {
      // The first and last rings are not shifted. This keeps foot and rim level, and a negative
      // shift on ring 0 would make the fractional power NaN.
      const [aside, up] = ring > 0 && ring < RINGS ? [jitter(R, 0.6), jitter(R, 0.6)] : [0, 0]
      const r = RADIUS * (1 + (noise(column / COLUMNS, ring / RINGS) - 0.5) * 0.05)
      return { angle: ((column + aside) / COLUMNS) * TAU, y: ((ring + up) / RINGS) ** 1.35 * HEIGHT, r }
    })
    // The row is closed by its first point a full turn on, not by the same point. With its old
    // angle, the last faces would have a wrong mean angle and their texture would run backwards.
    return [...row, { ...row[0], angle: row[0].angle + TAU }]
  })
  return facesGeometry(face => {
    for (let i = 0; i < RINGS; i++) {
      for (let j = 0; j < COLUMNS; j++) {
        const [a, b, c, d] = [grid[i][j], grid[i + 1][j], grid[i + 1][j + 1], grid[i][j + 1]]
        for (const corners of [
          [a, b, c],
          [a, c, d],
        ]) {
          // A triangle is kept or dropped by its centre, and one hole is enough to drop it.
          const mean = (key: 'angle' | 'y') => corners.reduce((sum, corner) => sum + corner[key] / 3, 0)
          if (holes.some(hole => isInside(hole, mean('angle'), mean('y'), noise))) continue
          face(
            corners.map(({ angle, r, y }) => around(angle, r, y)),
            corners.map(({ angle, y }) => [(3 * angle) / TAU, y / 0.6]),
          )
        }
      }
    }
  })
}
