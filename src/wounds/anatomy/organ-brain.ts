// The brain in its skull: two folded halves, the cerebellum under them, and the stem.
import { IcosahedronGeometry, Vector3 } from 'three'
import { BONE_INDEX, NECK_SPLIT } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { saturate } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import type { Ellipsoid } from './cavities'
import type { CavityMap } from './cavity-map'
import { type BrainOrgan, brainFolds, sphereInto, srgbColor, TriangleSoup, tubeInto } from './organ-shapes'

/** Skin and bone over the brain. */
const WALL = 0.018
/** The halves are flat towards each other, and flatter below. */
const INNER = 0.42
const UNDER = 0.85

const FURROW = srgbColor(0.5, 0.36, 0.38)
const RIDGE = srgbColor(0.84, 0.69, 0.68)
const CEREBELLUM_FURROW = srgbColor(0.55, 0.38, 0.4)
const CEREBELLUM_RIDGE = srgbColor(0.78, 0.6, 0.6)

/** Squared distance from the centre, 1 on the surface. */
function within(p: Vector3, center: Vector3, radii: Vector3): number {
  return (
    ((p.x - center.x) / radii.x) ** 2 + ((p.y - center.y) / radii.y) ** 2 + ((p.z - center.z) / radii.z) ** 2
  )
}

/**
 * Works out the room in the head first, then adds the two halves, the cerebellum and the stem to
 * one soup, passing their points through bound. The volume is that of the ellipsoid with half axes
 * R, not of the folded mesh.
 */
export function buildBrain(
  { rig }: Pick<Character, 'rig'>,
  map: CavityMap,
  rand: Generator,
  cavity?: Ellipsoid | null,
): BrainOrgan {
  const { neck, headTop } = rig.J as Record<'neck' | 'headTop', Vector3>
  const yT = headTop.y
  const chin = neck.y + ((yT - neck.y) * rig.head.map(NECK_SPLIT)) / rig.head.map(1)
  const c = yT - chin
  // The brain begins 46% of the way from chin to crown; with c at 0.2 that is 0.092 above the
  // chin.
  let yb = chin + 0.46 * c
  let yt = yT - WALL - 0.006
  const ym = (yb + yt) / 2
  const zm = map.cz(ym)
  let zf = zm + map.rTh(ym, 0) - 0.02
  let zb = zm - map.rTh(ym, Math.PI) + 0.02
  // The narrower side counts for both, since the halves mirror each other about x = 0.
  let w = Math.min(map.rTh(ym, Math.PI / 2), map.rTh(ym, -Math.PI / 2)) - 0.02

  // A cavity with a half axis of 0.02 or less is ignored, and the skin alone then sets the limits.
  const skull = cavity && Math.min(...cavity.radii.toArray()) > 0.02 ? cavity : null
  if (skull) {
    const { center, radii } = skull
    w = Math.min(w, radii.x)
    yb = Math.max(yb, center.y - radii.y)
    yt = Math.min(yt, center.y + radii.y)
    zf = Math.min(zf, center.z + radii.z)
    zb = Math.max(zb, center.z - radii.z)
  }
  // The small excess lets points that bound has put exactly on the ellipsoid pass despite
  // rounding.
  const inSkull = (p: Vector3) => !skull || within(p, skull.center, skull.radii) <= 1.0001

  const O = new Vector3(0, (yb + yt) / 2, (zf + zb) / 2)
  const R = new Vector3(w, (yt - yb) / 2, (zf - zb) / 2)
  const direction = new Vector3()
  // Moves the point itself and returns the same object, which the fold lookup below depends on.
  const bound = (p: Vector3): Vector3 => {
    const distance = direction.subVectors(p, O).length()
    if (distance > 0) {
      const [exit, cosine] = map.exit(O, direction.divideScalar(distance))
      // A slanted ray crosses more wall: at a cosine of 0.5 it gives up 0.036 instead of 0.018.
      // The floor of 0.4 stops this at 0.045.
      const limit = exit - WALL / Math.max(0.4, cosine)
      if (distance > limit) p.copy(O).addScaledVector(direction, Math.max(0, limit))
    }
    // Dividing the offset by the root of its squared distance lands it on the surface: at 4 the
    // offset is halved. The centre is added back inside the call because p has already been made
    // relative to it.
    if (skull && !inSkull(p))
      p.sub(skull.center)
        .divideScalar(Math.sqrt(within(p.clone().add(skull.center), skull.center, skull.radii)))
        .add(skull.center)
    return p
  }

  const soup = new TriangleSoup()
  const folded = (
    detail: number,
    dark: typeof FURROW,
    light: typeof RIDGE,
    place: (u: Vector3) => [Vector3, fold: number],
  ) => {
    // Keyed by the point object, not its coordinates. It works because sphereInto hands the colour
    // callback the very vectors that put returned.
    const folds = new Map<Vector3, number>()
    const put = (u: Vector3) => {
      const [p, fold] = place(u)
      folds.set(bound(p), fold)
      return p
    }
    sphereInto(soup, new IcosahedronGeometry(1, detail), put, (a, b, d) => {
      const fold = (folds.get(a)! + folds.get(b)! + folds.get(d)!) / 3
      // Cloned first, as lerp would otherwise change the shared constant. A mean fold of -1 gives
      // the dark colour, 0 the middle and 1 the light one.
      return dark
        .clone()
        .lerp(light, saturate(0.5 + 0.5 * fold))
        .multiplyScalar(0.94 + 0.12 * rand())
    })
  }

  // The centre stands at 0.3 w, so the outer side reaches 0.3 + 0.7 = 1 w. The inner side spans
  // 0.42 × 0.7 = 0.294 w and stops just short of the middle before the folds swell it.
  const radius = new Vector3(0.7 * w, R.y, R.z)
  const halfCentre = (sign: number) => new Vector3(0.3 * sign * w, O.y, O.z)
  for (const sign of [-1, 1]) {
    const centre = halfCentre(sign)
    folded(3, FURROW, RIDGE, u => {
      const inner = u.x * sign < 0 ? INNER : 1
      const lobe = new Vector3(
        u.x * radius.x * inner * (1 - 0.1 * u.z),
        u.y * radius.y * (u.y < 0 ? UNDER : 1),
        u.z * radius.z,
      )
      // The opposite phases keep the halves from having the same furrows.
      const fold = brainFolds(u, 1.7 * sign)
      return [lobe.multiplyScalar(1 + 0.05 * fold).add(centre), fold]
    })
  }

  const low = new Vector3(0, O.y - 0.8 * R.y, O.z - 0.5 * R.z)
  const lowR = new Vector3(0.72 * w, 0.42 * R.y, 0.4 * R.z)
  // Only the colour is banded here, by height; the ball itself stays smooth.
  folded(1, CEREBELLUM_FURROW, CEREBELLUM_RIDGE, u => [u.clone().multiply(lowR).add(low), Math.sin(9 * u.y)])

  const stem = [
    new Vector3(0, O.y - 0.5 * R.y, O.z - 0.12 * R.z),
    new Vector3(0, yb - 0.008, O.z - 0.24 * R.z),
    new Vector3(0, yb - (0.022 * c) / 0.2, O.z - 0.3 * R.z),
  ].map(bound)
  const stemColour = RIDGE.clone().multiplyScalar(0.85)
  tubeInto(
    soup,
    stem,
    6,
    () => (0.008 * c) / 0.2,
    () => stemColour,
  )

  // Undoes the shaping of a half to get back to the unit ball. Depth comes first because the width
  // depends on it. The limit 0.92 is about 0.96 of the radius, close to the floor of furrows that
  // dig in by 5%.
  const inHalf = (p: Vector3, sign: number) => {
    const centre = halfCentre(sign)
    const z = (p.z - centre.z) / radius.z
    const y = (p.y - centre.y) / (radius.y * (p.y < centre.y ? UNDER : 1))
    const inner = (p.x - centre.x) * sign < 0 ? INNER : 1
    const x = (p.x - centre.x) / (radius.x * inner * (1 - 0.1 * z))
    return x * x + y * y + z * z <= 0.92
  }
  // The plain shapes know nothing of what bound pushed in, so skin and skull are tested again.
  const inside = (p: Vector3) =>
    p.y <= yT - WALL &&
    (inHalf(p, -1) || inHalf(p, 1) || within(p, low, lowR) <= 0.85) &&
    map.room(p) >= WALL &&
    inSkull(p)

  const head = BONE_INDEX.head!
  const vol = (4 / 3) * Math.PI * R.x * R.y * R.z
  return { name: 'cerveau', geo: soup.build(() => head), inside, C: O, R, vol }
}
