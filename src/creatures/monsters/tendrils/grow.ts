// What grows out of a monster, as it is drawn by chance: roots and branches from a stump, fibres from the skin.
import { type Color, Vector3 } from 'three'
import { BONE_INDEX } from '../../../characters/rig'
import type { BodySegment } from '../../../characters/types'
import { LIGAMENT_COLORS } from '../../../effects/ligament'
import { clamp, TAU } from '../../../shared/maths'
import { type Generator, hashStr, rng, uniform } from '../../../shared/random'
import { UP } from '../../../shared/space'
import { points, rampTube, Tube } from './tube'
import type { FibreSprout, LyingFibre, StrandOrigin, TendrilStrand, TendrilStump } from './types'

/** Points and sides of a tube. */
const SHAPES = { root: [7, 4], branch: [4, 3], fiber: [5, 3], lie: [6, 3] } as const
/** Metres by which a strand starts inside the flesh. */
const ROOTED = 0.003
const X_AXIS = new Vector3(1, 0, 0)
const { dark, red, mid, mid2, tip, tip2, skin, vein } = LIGAMENT_COLORS

export const mixed = (a: Color, b: Color, k: number): Color => a.clone().lerp(b, k)
const jitter = (g: Generator) => new Vector3(g() - 0.5, g() - 0.5, g() - 0.5)

/** Each root is followed by its branches. */
export function growRoots(stump: TendrilStump, g: Generator): TendrilStrand[] {
  // `f` and `p` span the plane of the cut, and each root leaves along the normal with a lean
  // outwards in that plane.
  const { n, r, C, bi } = stump
  // Near a vertical normal the cross product with UP would shrink towards zero and give no
  // direction, so the x axis takes over.
  const f = new Vector3().crossVectors(n, Math.abs(n.y) < 0.9 ? UP : X_AXIS).normalize()
  const p = new Vector3().crossVectors(n, f)
  // Five to twelve roots. The least is above the four that the budget leaves to a stump.
  const count = 5 + Math.floor(8 * g())
  const stout = clamp(r / 0.04, 0.7, 1.4)
  const strands: TendrilStrand[] = []
  for (let i = 0; i < count; i++) {
    // Each root has its own sector and starts within the first 70 percent of it. With five roots a
    // sector is 72 degrees, and the last 21.6 stay free before the next.
    const a = ((i + 0.7 * g()) / count) * TAU
    const off = 0.25 + 0.6 * Math.sqrt(g())
    const out = f.clone().multiplyScalar(Math.cos(a)).addScaledVector(p, Math.sin(a))
    const base = C.clone()
      .addScaledVector(out, r * off)
      .addScaledVector(n, -ROOTED)
    const dir = n.clone().addScaledVector(out, 0.4 + 1.1 * off * g())
    dir.addScaledVector(jitter(g), 0.5).normalize()
    // The power favours short roots: a draw of 0.5 gives about 0.145 and not 0.175.
    const len = 0.05 + 0.25 * g() ** 1.4
    const root = strand(g, { kind: 'root', stump, base, dir }, bi, len, (0.0045 + 0.0055 * g()) * stout)
    // A root stands in two lists, the stump's and the body's, and whoever removes one must take it
    // out of both.
    stump.roots.push(root)
    strands.push(root)
    // A fifth of the roots stay bare, 56 percent get one branch and 24 percent two.
    for (let left = g() < 0.2 ? 0 : g() < 0.7 ? 1 : 2; left > 0; left--)
      strands.push(branchOf(root, stump, g))
  }
  return strands
}

function branchOf(parent: TendrilStrand, stump: TendrilStump, g: Generator): TendrilStrand {
  // Point 1 to 4 of the root's seven, so a branch never leaves from the base or the tip. `left` is
  // the share of the root beyond it: at point 3 it is a half, and a root of 0.3 gets a branch of
  // 0.075 to 0.1275.
  const at = 1 + Math.floor(4 * g())
  const left = 1 - at / 6
  const len = Math.max(0.025, parent.len * left * (0.5 + 0.35 * g()))
  const side = jitter(g).normalize()
  const angle = 0.45 + 0.6 * g()
  return strand(
    g,
    { kind: 'branch', stump, parent, at, side, angle },
    parent.bi,
    len,
    parent.r0 * left * 0.75,
  )
}

function strand(g: Generator, origin: StrandOrigin, bi: number, len: number, r0: number): TendrilStrand {
  const fibre = origin.kind === 'fiber'
  const [n, sides] = SHAPES[origin.kind]
  // The draws follow the order of the fields, and a draw added or moved here changes all that come
  // after it for the same seed.
  const motion = {
    f: uniform(g, 0.1, 0.35),
    k: uniform(g, 0.25, 0.65),
    ph: [TAU * g(), TAU * g(), TAU * g()],
    amp: (fibre ? 0.3 : 0.38) * uniform(g, 0.7, 1.3),
    sag: (0.05 + 0.25 * Math.min(1, len / 0.3)) * (fibre ? 0.5 : 1),
    curlAx: jitter(g).normalize(),
    curl: uniform(g, 0.12, 0.37),
    cf: uniform(g, 0.05, 0.17),
  }
  const tube = rampTube(
    new Tube(n, sides),
    fibre ? mixed(skin, dark, 0.5 * g()) : mixed(dark, red, g()),
    mixed(mid, mid2, g()),
    mixed(tip, tip2, g()),
    origin.kind === 'branch' ? 0.35 : 0,
  )
  // The tip keeps about a tenth of `r0`, and the small addend stops it from thinning to nothing.
  const rest = tube.r.map((_, i) => r0 * (1 - (0.85 * i) / (n - 1)) ** 1.2 + 0.00035)
  const springs = { pos: points(n), vel: points(n), tgt: points(n), init: false }
  return { ...origin, bi, len, r0, ...motion, ...springs, tube, rest, reach: null, rj: 0 }
}

/** Where one fibre of a tuft starts on its part, and its size. */
interface FibreStart {
  t: number
  th: number
  len: number
  r: number
}

export function growSprout(
  sprout: FibreSprout,
  part: BodySegment,
): { strands: TendrilStrand[]; lies: LyingFibre[] } {
  // The same tuft grows back the same after healing. Without a seed only its part and `t` count,
  // so two such tufts that differ only in `th` share their draws.
  const g = rng(sprout.seed ?? hashStr(`${sprout.part}:${sprout.t}`))
  const strands: TendrilStrand[] = []
  const lies: LyingFibre[] = []
  for (let i = 0; i < sprout.n; i++) {
    const start = {
      t: clamp(sprout.t + 0.06 * (g() - 0.5), 0.1, 0.9),
      th: sprout.th + 0.4 * (g() - 0.5),
      len: sprout.len * (0.6 + 0.5 * g()),
      r: sprout.thick * (0.7 + 0.5 * g()),
    }
    // One value decides for the whole tuft, so it either lies or stands; 0.5 itself still stands.
    if (sprout.lie > 0.5) lies.push(lyingFibre(g, sprout, part, start))
    else strands.push(standingFibre(g, sprout, part, start))
  }
  return { strands, lies }
}

function standingFibre(
  g: Generator,
  sprout: FibreSprout,
  part: BodySegment,
  start: FibreStart,
): TendrilStrand {
  const { t, th, len, r } = start
  const P = part.point(t, th)
  const normal = P.clone().sub(part.center(t)).normalize()
  const along = part.axis.clone().multiplyScalar(g() - 0.5)
  along.addScaledVector(part.dir(th + Math.PI / 2), g() - 0.5).normalize()
  // At a `lie` of 0 the fibre tilts by about 17 degrees from the skin's normal, and at 0.5, the
  // most that gets here, by about 52.
  const dir = normal
    .clone()
    .addScaledVector(along, 0.3 + 2 * sprout.lie)
    .normalize()
  const base = P.clone().addScaledVector(normal, -ROOTED)
  return strand(g, { kind: 'fiber', sprout, P, base, dir }, BONE_INDEX[part.bone], len, r)
}

/** It comes up through the skin and wanders over it. */
function lyingFibre(g: Generator, sprout: FibreSprout, part: BodySegment, start: FibreStart): LyingFibre {
  const [n, sides] = SHAPES.lie
  const heading = TAU * g()
  // n points are joined by n - 1 strides.
  const stride = start.len / (n - 1)
  const pts: Vector3[] = []
  const nrm: Vector3[] = []
  let { t, th } = start
  for (let i = 0; i < n; i++) {
    // Only the first point is sunk into the skin; the others ride just above it.
    const point = part.point(t, th, { extra: i === 0 ? -0.002 : 0.0016 })
    const out = point.clone().sub(part.center(t))
    // Strays from one fixed heading by at most 0.4 rad, so the fibre wanders without curling back
    // on itself.
    const way = heading + 0.8 * (g() - 0.5)
    // The stride is split: the part along the axis becomes a share of the part's length, the part
    // around it an angle. The angle needs the true radius, so `out` is normalised only afterwards,
    // and the floor of 0.02 tames thin spots.
    t = clamp(t + (Math.cos(way) * stride) / part.len, 0.1, 0.9)
    th += (Math.sin(way) * stride) / Math.max(0.02, out.length())
    pts.push(point)
    nrm.push(out.normalize())
  }
  const colours = [mixed(vein, dark, 0.6 * g()), mixed(dark, mid, g()), mixed(mid2, tip2, 0.5 * g())] as const
  const tube = rampTube(new Tube(n, sides), ...colours)
  for (let i = 0; i < n; i++) tube.r[i] = 1.3 * start.r * (1 - (0.6 * i) / (n - 1)) + 0.0004
  // `P` is where the fibre leaves the skin, and that point alone decides whether a cut took it.
  return {
    bi: BONE_INDEX[part.bone],
    pts,
    nrm,
    side: nrm.map(normal => normal.clone().cross(part.axis).normalize()),
    tube,
    sprout,
    P: pts[0],
    f: uniform(g, 0.1, 0.35),
    ph: TAU * g(),
    ph2: TAU * g(),
    amp: uniform(g, 0.003, 0.009),
    curl: uniform(g, 0.006, 0.018),
  }
}
