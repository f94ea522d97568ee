// The Heart: the fragment of the star in its crater, and twelve tentacles that crawl out over the rim.

import { type Group, IcosahedronGeometry, TorusGeometry, Vector3 } from 'three'
import { saturate, smoothstep, TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import { displaceVertices } from '../final'
import { disc, QUARTER, times } from '../meubles/solides'
import { cellarMaterial, ON_FLOOR } from './base'
import { type CellarBuilder, cellarBuilder, finishCellarPiece } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { livingTube, stations, taper } from './tube-vivant'
import { tendrilMaterial } from './vivant'

/**
 * Once flattened, the rim covers radii 1.85 to 2.95 and stands about 0.3 high before rimLift. Both
 * the mesh and groundAt use these values, so the tentacles follow a change here.
 */
const RIM = { radius: 2.4, tube: 0.55, squash: 0.55 }
const FLOOR = { radius: 2, y: 0.008 }
const STONES = 10

export function buildHeartFragment(): Group {
  const b = cellarBuilder(4400)
  crater(b)
  const stones = times(STONES, k => rimStone(b, k))
  core(b)
  // Each heading is midway between two neighbouring stones, so tentacles leave through the gaps.
  // The last stone has no successor and uses the first plus a full turn: 5.65 and 0 + 6.28 give
  // 5.97.
  const gaps = stones.map((angle, k) => (angle + (stones[k + 1] ?? stones[0] + TAU)) / 2)
  for (const [j, heading] of [...gaps, gaps[2] + 0.12, gaps[6] - 0.1].entries()) tentacle(b, j, heading)
  return finishCellarPiece(b, 'le Cœur', {
    box: [5.4, 5.4],
    light: { y: 0.9, color: '#ff2a14', power: 5, kind: 'cœur', prio: 6 },
  })
}

function crater(b: CellarBuilder): void {
  const rim = new TorusGeometry(RIM.radius, RIM.tube, 6, 22).rotateX(QUARTER).scale(1, RIM.squash, 1)
  b.add(
    displaceVertices(rim, p => (p.y += rimLift(Math.atan2(p.z, p.x)))),
    M.dirt(),
    { y1: 0.6 },
  )
  const bottom = cellarMaterial('fond-du-cratère', '#141010', { roughness: 0.9, ...ON_FLOOR })
  b.add(disc(FLOOR.radius, 24, [0, FLOOR.y, 0], UP), bottom, { y1: 0.6 })
}

/** A flagstone that was heaved up. Answers its angle. */
function rimStone(b: CellarBuilder, k: number): number {
  // The jitter of at most 0.3 is less than the spacing of 0.63, so the angles stay in ascending
  // order, which the gap midpoints depend on.
  const angle = (TAU * k) / STONES + 0.3 * b.R()
  b.box(0.9, 0.12, 0.6, 2.9 * Math.cos(angle), 0.05, 2.9 * Math.sin(angle), M.stone(), {
    rz: 0.4 + 0.3 * b.R(),
    ry: -angle,
  })
  return angle
}

function core(b: CellarBuilder): void {
  const rock = new IcosahedronGeometry(0.42, 1).scale(1.2, 0.8, 1)
  displaceVertices(rock, p => p.multiplyScalar(1 + 0.05 * Math.sin(9 * p.x) * Math.cos(7 * p.z)))
  b.add(rock.translate(0, 0.3, 0), M.heart(), { y1: 1 })
}

/** Straight and still inside the crater; beyond it, it snakes and writhes. Every third one rears its tip. */
function tentacle(b: CellarBuilder, j: number, heading: number): void {
  const [length, r0, phase, sway] = [3.6 + 3.8 * b.R(), 0.07 + 0.04 * b.R(), TAU * b.R(), 0.25 + 0.35 * b.R()]
  const points = stations(0.3, length, 0.22).map(rho => {
    const aside =
      sway * smoothstep(3.2, 4.2, rho) * Math.sin(1.3 * rho + phase) + 0.05 * Math.sin(3.1 * rho + phase)
    // Dividing by the distance turns a sideways shift into an angle; the floor of 0.5 stops it
    // swinging wildly near the centre.
    const angle = heading + aside / Math.max(rho, 0.5)
    const r = 1.12 * taper(r0, 0.006, (rho - 0.3) / (length - 0.3))
    // Takes the highest ground under the tube's inner edge, axis and outer edge, so it does not
    // cut into the rim's slope. The 0.8 matches the `flat` given to livingTube.
    const lying = Math.max(...[rho - r, rho, rho + r].map(at => groundAt(at, angle))) + 0.8 * r
    const reared = j % 3 ? 0 : 0.25 * smoothstep(length - 0.5, length, rho)
    return new Vector3(
      rho * Math.cos(angle),
      (rho < 0.55 ? 0.24 - 0.3 * rho : lying) + reared,
      rho * Math.sin(angle),
    )
  })
  // The weight depends on distance from the centre, not on the share of length: zero up to 2.45,
  // just past the rim's crest, then growing towards the tip.
  const wf = (_distance: number, _fraction: number, { x, z }: Vector3) => {
    const rho = Math.hypot(x, z)
    return 0.95 * smoothstep(2.45, 3, rho) * saturate((rho - 2.45) / (length - 2.45)) ** 1.1
  }
  livingTube(b, tendrilMaterial('tentacules-du-cœur', 'sol', 0.5), points, {
    r0,
    r1: 0.006,
    step: 0.1,
    k: 3 + 13 * j,
    flat: 0.8,
    wf,
  })
}

function groundAt(rho: number, angle: number): number {
  const floor = rho < FLOOR.radius ? FLOOR.y : 0
  const across = (rho - RIM.radius) / RIM.tube
  // Returning early also keeps the square root below from a negative number.
  if (Math.abs(across) >= 1) return floor
  return Math.max(floor, rimLift(angle) + RIM.tube * RIM.squash * Math.sqrt(1 - across ** 2))
}

/**
 * Five whole waves fit in a turn, so there is no step where atan2 jumps from pi to -pi. The lift
 * runs from -0.03 to 0.13.
 */
function rimLift(angle: number): number {
  return 0.05 + 0.08 * Math.sin(5 * angle)
}
