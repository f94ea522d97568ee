// Living roots: from a knot on the floor they spread all round, from one at the foot of a wall they climb it.

import { type Group, SphereGeometry, Vector3 } from 'three'
import { lerp, smoothstep, TAU } from '../../shared/maths'
import { displaceVertices } from '../final'
import { dome, QUARTER, times } from '../meubles/solides'
import { fadedStain, stainDisc } from './flaques'
import { CELLAR_FLOOR_LIFT, type CellarBuilder, cellarBuilder, finishCellarPiece } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { livingTube, polylineLength, stations, taper } from './tube-vivant'
import { tendrilMaterial } from './vivant'

/**
 * Both kinds of root are built alike: a knot, stones and a stain, then strands, each a line of
 * points that `livingTube` wraps in a skin. Every strand gets two branches, which start on one of
 * its points and take over its number `k` and the length `d0` already run, so that `wf` carries on
 * from the fork instead of starting at zero. `wf` says how freely a point moves: on the floor 1.4
 * along gives 0.35, on the wall 2 along gives 0.33.
 */
const CREEPING = { step: 0.11, flat: 0.82, wf: (distance: number) => (distance / 2.8) ** 1.5 }
const CLIMBING = { wf: (distance: number) => (distance / 4) ** 1.6 }

export function buildRoots(variant: number): Group {
  const b = cellarBuilder(4900 + variant, 2.5)
  // Variant 0 lies on the floor; any other number climbs the wall and only changes the seed.
  return variant ? wallRoots(b) : floorRoots(b)
}

function floorRoots(b: CellarBuilder): Group {
  const knot = displaceVertices(dome(1, 16, 8).scale(0.34, 0.2, 0.3), p => {
    // Taken before `p.x` changes, so both shifts use the same value. Height is only added, never
    // taken away.
    const t = 0.02 * Math.sin(29 * p.x) * Math.sin(31 * p.z)
    p.x += t
    p.y += 0.5 * Math.abs(t)
  })
  b.add(knot, M.root(), { y1: 1 })
  b.add(stainDisc(0, 0, 0.62, 0.58, 4921, { h: 0.012, y: CELLAR_FLOOR_LIFT, lobes: 0.35, c1: 1 }), M.dirt(), {
    y1: 1,
  })
  b.add(fadedStain(0, 0, 1.3, 1.2, 4922, [0.3, 0.18, 0.15], 0.55, { lobes: 0.4 }), M.stain())
  // A ninth of a turn is 0.70 and the jitter stays under 0.3, so neighbours keep at least 0.39
  // apart.
  const headings = times(9, k => (TAU * k) / 9 + 0.3 * b.R())
  for (let k = 0; k < 9; k += 2) {
    // Stones sit midway between two roots. The ninth root has no next one, so the first is taken a
    // full turn on; without that the mean would point across the knot.
    const angle = (headings[k] + (headings[k + 1] ?? headings[0] + TAU)) / 2
    const [d, w, depth] = [0.52 + 0.08 * b.R(), 0.13 + 0.06 * b.R(), 0.13 + 0.04 * b.R()]
    b.box(w, 0.04, depth, d * Math.cos(angle), 0, d * Math.sin(angle), M.stone(), {
      rz: 0.2 + 0.25 * b.R(),
      ry: -angle,
    })
  }
  // `k` must be a whole number: `livingTube` adds the freedom of movement to it as a fraction
  // below 1.
  for (const [i, heading] of headings.entries()) floorRoot(b, 7 + 19 * i, heading)
  return finishCellarPiece(b, 'racines', { flat: true })
}

function floorRoot(b: CellarBuilder, k: number, heading: number): void {
  const [length, r0, phase] = [1.5 + 1.8 * b.R(), 0.06 + 0.035 * b.R(), TAU * b.R()]
  const points = stations(0.12, length, 0.16).map(rho => {
    // A sideways shift in metres, turned into an angle by the division below. It is zero up to
    // 0.45, so roots leave the knot straight.
    const aside = 0.14 * Math.sqrt(rho) * smoothstep(0.45, 1, rho) * Math.sin(2.2 * rho + phase)
    const angle = heading + aside / Math.max(rho, 0.3)
    // Inside the knot the root slopes down from 0.048. Beyond, its axis lies at 0.82 of its
    // radius, the same factor as `CREEPING.flat`, so the squashed tube just touches the floor;
    // change both together.
    const y = rho < 0.3 ? 0.06 - 0.1 * rho : 0.82 * taper(r0, 0.006, (rho - 0.12) / (length - 0.12))
    return new Vector3(rho * Math.cos(angle), y, rho * Math.sin(angle))
  })
  livingTube(b, M.floorRoots(), points, { ...CREEPING, r0, r1: 0.006, sides: 6, k })
  for (let branch = 0; branch < 2; branch++) {
    // Forks lie from the fourth point to the third from last, clear of the knot and the tip.
    const at = 3 + Math.floor(b.R() * (points.length - 5))
    const [fork, d0] = [points[at], polylineLength(points.slice(0, at + 1))]
    const angle = Math.atan2(fork.z, fork.x) + (b.R() < 0.5 ? -1 : 1) * (0.5 + 0.4 * b.R())
    const reach = 0.4 + 0.8 * b.R()
    const r = Math.max(0.018, 0.6 * taper(r0, 0.006, at / points.length))
    const side = sixths(
      t =>
        new Vector3(
          fork.x + Math.cos(angle) * t * reach,
          0.82 * lerp(r, 0.005, t),
          fork.z + Math.sin(angle) * t * reach,
        ),
    )
    // The branch takes up the colour ramp about where its parent had got to.
    livingTube(b, M.floorRoots(), [fork, ...side], { ...CREEPING, r0: r, sides: 5, k, d0, c0: d0 / length })
  }
}

/** The wall is the plane z = 0. */
function wallRoots(b: CellarBuilder): Group {
  // This half of the sphere has z below 0, the room's side of the wall.
  const knot = new SphereGeometry(1, 16, 8, Math.PI, Math.PI, 0, QUARTER).scale(0.5, 0.28, 0.26)
  displaceVertices(knot, p => {
    const t = 0.025 * Math.sin(31 * p.x) * Math.sin(23 * p.z)
    p.x += t
    p.y += Math.abs(t)
  })
  b.add(knot, M.root(), { y1: 1 })
  for (let k = 0; k < 5; k++) {
    const [angle, d, w] = [Math.PI + 0.3 + (Math.PI - 0.6) * b.R(), 0.45 + 0.15 * b.R(), 0.22 + 0.12 * b.R()]
    b.box(w, 0.04, 0.16, d * Math.cos(angle), 0, 0.5 * d * Math.sin(angle) - 0.17, M.stone(), {
      rz: 0.15 + 0.25 * b.R(),
      ry: -angle,
    })
  }
  b.add(fadedStain(0, -0.34, 0.75, 0.26, 4911, [0.25, 0.14, 0.12], 0.7, { lobes: 0.2 }), M.stain())
  for (let i = 0; i < 7; i++) wallRoot(b, 5 + 17 * i, 0.55 * (i / 6 - 0.5))
  return finishCellarPiece(b, 'racines au mur', { wall: true })
}

/** Its tips curl into the room. */
function wallRoot(b: CellarBuilder, k: number, x0: number): void {
  const material = tendrilMaterial('racines-mur', 'mur', 0.32)
  // The fan opens outwards: the middle root has `x0` = 0 and no drift, the outer ones lean up to
  // 0.59.
  const [height, drift] = [2.6 + 1.7 * b.R(), (x0 / 0.28) * (0.25 + 0.35 * b.R())]
  const [r0, phase] = [0.065 + 0.035 * b.R(), TAU * b.R()]
  const points = stations(0.05, height, 0.2).map(y => {
    const t = y / height
    // The first point hides in the knot. Above it the axis keeps about one radius from the wall,
    // and from 0.88 of the height the tip swings out by 0.22.
    const z = y < 0.1 ? -0.12 : -0.95 * taper(r0, 0.007, t) - 0.004 - 0.22 * smoothstep(0.88, 1, t)
    return new Vector3(
      x0 + drift * t ** 0.8 + 0.07 * t * Math.sin(2.3 * y + phase),
      y + 0.06 * smoothstep(0.9, 1, t),
      z,
    )
  })
  livingTube(b, material, points, { ...CLIMBING, r0, r1: 0.007, sides: 6, step: 0.12, k })
  for (let branch = 0; branch < 2; branch++) {
    // The highest fork is the fourth point from the end, which is still below the stretch that
    // curls.
    const at = 3 + Math.floor(b.R() * (points.length - 6))
    const [fork, d0] = [points[at], polylineLength(points.slice(0, at + 1))]
    const [sign, reach] = [b.R() < 0.5 ? -1 : 1, 0.5 + 0.9 * b.R()]
    const side = sixths(t => {
      const n = 0.04 * (1 - t) + 0.006
      // Of the six points only the last, t = 1, passes 0.85, so it alone bends out, to −0.156.
      const z = t > 0.85 ? -n - 0.15 * smoothstep(0.85, 1, t) : -0.95 * n - 0.004
      return new Vector3(
        fork.x + 0.75 * sign * t * reach + 0.04 * Math.sin(4 * t + branch),
        fork.y + 0.65 * t * reach,
        z,
      )
    })
    const r = Math.max(0.02, 0.6 * taper(r0, 0.007, at / points.length))
    livingTube(b, material, [fork, ...side], { ...CLIMBING, r0: r, sides: 5, step: 0.11, k, d0, c0: d0 / 4 })
  }
}

function sixths(pointAt: (t: number) => Vector3): Vector3[] {
  // Leaves out t = 0: callers put the fork itself in front, and it would otherwise come twice.
  return times(6, j => pointAt((j + 1) / 6))
}
