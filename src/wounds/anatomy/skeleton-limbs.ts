// Lays out the bones of arms and legs. Long bones follow the rig's joints, those of hand and foot the shape of
// their own skin.
import { Vector3 } from 'three'
import type { BodySegment, Side } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { perpendicularUnit } from '../measures'
import { FOOT_BONE_MARGIN, HAND_BONE_MARGIN, ringFrames, TUBE_SHAPES, type TubeRing } from './bone-tube'
import { type Layout, mix, moved, SIDES, times, X, Y, Z } from './skeleton-layout'
import { hipSocket } from './skeleton-trunk'
import {
  distanceToSkin,
  handTipPoint,
  pullInside,
  SkinDepthMap,
  type SkinOwner,
  type SkinTriangle,
} from './skin-depth'

const DOWN = new Vector3(0, -1, 0)
const { box: BOX, tri: TRI, r5: R5, r6: R6 } = TUBE_SHAPES

/** Along a limb, forward, and away from the body. */
function limbFrame(from: Vector3, to: Vector3, sign: number): [d: Vector3, fwd: Vector3, lat: Vector3] {
  const d = to.clone().sub(from).normalize()
  const fwd = perpendicularUnit(Z, d)
  // An arm hanging straight down has d = (0, -1, 0) and fwd = (0, 0, 1); their cross product is
  // (1, 0, 0), the body's left. The sign turns it round for the other side, so lat points away
  // from the trunk on both.
  return [d, fwd, fwd.clone().cross(d).multiplyScalar(sign)]
}

// -------------------------------------------------------------------------------------------- arms

/** The joints of the rig, those of the arms brought to the middle of the flesh: arms turn about lines near their skin. */
export function fleshJoints({ rig, parts }: Pick<SkinOwner, 'rig' | 'parts'>): Record<string, Vector3> {
  // A shallow copy: entries are replaced, the rig's own record is not touched. The joints left as
  // they are remain the rig's vectors, so code that takes them must clone before moving a point.
  const J = { ...rig.J }
  for (const [side] of SIDES) {
    const upper = parts[`upperarm_${side}`]
    const lower = parts[`forearm_${side}`]
    // A side that lacks either part keeps the rig's joints. Otherwise the shoulder is
    // extrapolated: a factor of -0.72 on the stretch from 0.5 to 1 lands near 0.5 - 0.36 = 0.14 on
    // a straight, evenly spaced arm.
    if (!upper || !lower) continue
    // Its topmost outline reaches into the trunk: the line of the arm below says where the shoulder is.
    J[`shoulder_${side}`] = mix(upper.center(0.5), upper.center(1), -0.72)
    J[`elbow_${side}`] = mix(upper.center(1), lower.center(0), 0.5)
    J[`wrist_${side}`] = lower.center(1)
  }
  return J
}

export function layoutArms(layout: Layout, owner: SkinOwner): void {
  for (const [side, sign] of SIDES) {
    layoutArm(layout, owner, side, sign)
    layoutHand(layout, owner, side, sign)
  }
}

/**
 * The skin of an arm by its outlines, measured around the flesh. The maps of the mesh see too little of it: the
 * rig's line may run outside a thin arm, and the shoulder is open towards the trunk.
 */
function sleeveOf(part: BodySegment, from: Vector3, to: Vector3): SkinDepthMap {
  // Nine rings of eight points, joined into 8 x 8 x 2 = 128 triangles; the ends stay open.
  const [rows, sides] = [8, 8]
  const rings = Array.from({ length: rows + 1 }, (_, i) =>
    Array.from({ length: sides }, (_, j) =>
      part.point(i / rows, (TAU * j) / sides, { clothed: false }).clone(),
    ),
  )
  // Dropping the first ring makes index i point at the ring before the current one, so rings[i]
  // and ring are neighbours.
  const triangles = rings.slice(1).flatMap((ring, i) =>
    ring.flatMap((p, j): SkinTriangle[] => {
      const next = (j + 1) % sides
      return [
        [p, ring[next]!, rings[i]![next]!],
        [p, rings[i]![next]!, rings[i]![j]!],
      ]
    }),
  )
  return new SkinDepthMap(triangles, from, to)
}

function layoutArm(layout: Layout, { parts }: SkinOwner, side: Side, sign: number): void {
  const { J, k } = layout
  const shoulder = J[`shoulder_${side}`]!
  const elbow = J[`elbow_${side}`]!
  const wrist = J[`wrist_${side}`]!
  const upperSkin = sleeveOf(parts[`upperarm_${side}`], shoulder, elbow)
  const lowerSkin = sleeveOf(parts[`forearm_${side}`], elbow, wrist)

  const [d, fwd, lat] = limbFrame(shoulder, elbow, sign)
  const head = moved(shoulder, [lat, -0.004 * k])
  // Five stations from the ball of the shoulder to just past the elbow. The lists of sizes below
  // pair with them by position, so a station added here needs a size in both. Near the elbow the
  // bone is broad and flat, 30 mm against 13 mm at k = 1.
  const humerus = [
    head,
    moved(head, [d, 0.034 * k]),
    mix(shoulder, elbow, 0.55),
    moved(elbow, [d, -0.014 * k]),
    moved(elbow, [d, 0.006 * k], [fwd, 0.003 * k]),
  ]
  const wide = times([0.023, 0.013, 0.0115, 0.03, 0.022], k)
  const deep = times([0.023, 0.013, 0.0115, 0.013, 0.015], k)
  layout.add(`upperarm.${side}`, ringFrames(humerus, wide, deep, lat), {
    shape: R5,
    // The shoulder is the trunk's skin.
    hulls: [upperSkin, lowerSkin, ...layout.maps(`upperarm_${side}`, 'torso')],
    tip0: moved(head, [d, -0.017 * k], [lat, -0.004 * k]),
  })

  const [e, front, out] = limbFrame(elbow, wrist, sign)
  const bone = `forearm.${side}`
  const hulls = [lowerSkin, upperSkin, ...layout.maps(`forearm_${side}`, `hand_${side}`)]
  // The ulna keeps behind the line of the forearm along its length; the radius starts on the outer
  // side and ends in front. Near the wrist they lie 0.011 + 0.013 = 0.024 times k apart.
  const ulna = [
    moved(elbow, [front, -0.012 * k], [out, -0.008 * k]),
    moved(mix(elbow, wrist, 0.25), [front, -0.01 * k], [out, -0.004 * k]),
    moved(mix(elbow, wrist, 0.7), [front, -0.011 * k]),
    moved(wrist, [e, -0.015 * k], [front, -0.013 * k]),
  ]
  const ulnaWide = times([0.012, 0.009, 0.0075, 0.008], k)
  const ulnaDeep = times([0.01, 0.009, 0.0075, 0.008], k)
  layout.add(bone, ringFrames(ulna, ulnaWide, ulnaDeep, front), {
    shape: R5,
    hulls,
    // The point of the elbow.
    tip0: moved(elbow, [e, -0.022 * k], [front, -0.016 * k], [out, -0.006 * k]),
    tip1: moved(wrist, [front, -0.013 * k], [e, 0.002]),
  })
  const radius = [
    moved(elbow, [e, 0.008 * k], [front, 0.002 * k], [out, 0.012 * k]),
    moved(elbow, [e, 0.03 * k], [out, 0.01 * k]),
    moved(mix(elbow, wrist, 0.5), [front, 0.006 * k], [out, 0.006 * k]),
    moved(wrist, [e, -0.02 * k], [front, 0.011 * k]),
    moved(wrist, [e, 0.002], [front, 0.012 * k]),
  ]
  const radiusWide = times([0.011, 0.007, 0.0085, 0.016, 0.017], k)
  const radiusDeep = times([0.011, 0.007, 0.0085, 0.01, 0.01], k)
  layout.add(bone, ringFrames(radius, radiusWide, radiusDeep, front), { shape: R5, hulls })
}

/** A point of the skin: along the hand (0 at the wrist, 1 at the tip), across it, and towards the palm or back. */
interface HandPoint {
  t: number
  x: number
  y: number
}
/**
 * Dividing by 1 for an empty list gives a zero point, the origin of the hand's frame, instead of
 * NaN.
 */
const mean = (points: HandPoint[]): HandPoint => ({
  t: points.reduce((sum, p) => sum + p.t, 0) / (points.length || 1),
  x: points.reduce((sum, p) => sum + p.x, 0) / (points.length || 1),
  y: points.reduce((sum, p) => sum + p.y, 0) / (points.length || 1),
})
/**
 * An empty list throws, as reduce has no start value; the callers make sure of points first. Of
 * equals the first wins.
 */
const extreme = (points: HandPoint[], of: (p: HandPoint) => number) =>
  points.reduce((best, p) => (of(p) > of(best) ? p : best))

function layoutHand(layout: Layout, owner: SkinOwner, side: Side, sign: number): void {
  const { J, k, shells } = layout
  const part = owner.parts[`hand_${side}`]
  if (!part) return
  const hand = `hand.${side}`
  const fingers = `fingers.${side}`
  const origin = part.A
  const along = (handTipPoint(owner, `hand_${side}`) ?? part.B).clone().sub(origin)
  const length = along.length()
  along.normalize()
  const across = perpendicularUnit(Z, along)
  const palm = across.clone().cross(along).multiplyScalar(sign)
  // local and at undo one another because along, across and palm are perpendicular unit vectors:
  // what is measured on the skin with one can be placed in the body with the other.
  const local = (p: Vector3): HandPoint => {
    const d = p.clone().sub(origin)
    return { t: d.dot(along) / length, x: d.dot(across), y: d.dot(palm) }
  }
  const at = (t: number, x: number, y: number) => moved(origin, [along, t * length], [across, x], [palm, y])

  const margin = HAND_BONE_MARGIN
  const hulls = layout.maps(`hand_${side}`)
  const handSkin = shells.verts([hand]).map(local)
  const fingerSkin = shells.verts([fingers]).map(local)
  const wrist = mean(handSkin.filter(p => p.t > 0.05 && p.t < 0.3))
  const carpals = [at(0.05, wrist.x, wrist.y), at(0.22, wrist.x, wrist.y)]
  layout.add(hand, ringFrames(carpals, 0.019 * k, 0.009 * k, across), {
    shape: R6,
    hulls: layout.maps(`hand_${side}`, `forearm_${side}`),
    margin,
  })

  const joint = J[`fingers_${side}`]
  if (joint && fingerSkin.length) {
    const F = local(joint)
    const xMax = extreme(fingerSkin, p => p.x).x
    const xMin = extreme(fingerSkin, p => -p.x).x
    // Four equal lanes, one for each finger. With skin from -0.04 to 0.04 a lane is 0.02 wide and
    // the centres fall at 0.03, 0.01, -0.01 and -0.03.
    const width = (xMax - xMin) / 4
    const middle = (xMin + xMax) / 2
    // Bent fingers leave the axis of the hand: their skin is measured along their own.
    const tips = extreme(fingerSkin, p => p.t).t
    const ends = mean(fingerSkin.filter(p => p.t > tips - 0.1))
    const tipsAt = at(tips, ends.x, ends.y)
    const grip = new SkinDepthMap(shells.tris([hand, fingers]), joint, tipsAt)
    const fingerHulls = [grip, ...hulls]
    for (let i = 0; i < 4; i++) {
      const centre = xMax - (i + 0.5) * width
      const near = fingerSkin.filter(p => Math.abs(p.x - centre) < 0.5 * width)
      const lane = near.length > 2 ? near : fingerSkin

      // A lane's offset counts for 0.85 at the knuckle and 0.45 at the base, so the bones of the
      // palm fan out: 30 mm off the middle becomes 25.5 and 13.5 mm.
      const knuckle = at(F.t - 0.02, F.x + (centre - middle) * 0.85, F.y)
      const base = at(0.24, wrist.x + (centre - middle) * 0.45, wrist.y)
      layout.add(hand, ringFrames([base, knuckle], 0.0042 * k, 0.0042 * k, across), {
        shape: BOX,
        hulls,
        margin,
      })

      const from = local(knuckle).x
      const to = from + (centre - from) * 0.6
      const far = extreme(lane, p => p.t).t
      const reach = (f: number) => F.t + f * (far - F.t)
      const inMiddle = lane.filter(p => p.t > reach(0.35) && p.t < reach(0.7))
      // The middle stretch may hold no vertices, hence the fallback. The list for the tip can't be
      // empty, since the furthest vertex itself lies within 0.06 of far.
      const halfway = mean(inMiddle.length ? inMiddle : lane)
      const tip = mean(lane.filter(p => p.t > far - 0.06))
      // The last joint stays 0.06 of the hand's length short of the skin's tip. pullInside gets as
      // its anchor the point at the same share of the way from the finger joint to the tips.
      const phalanges = [
        { t: F.t + 0.01, x: from, y: F.y },
        { t: (F.t + far) / 2, x: to, y: halfway.y },
        { t: far - 0.06, x: to, y: tip.y },
      ].map(({ t, x, y }) =>
        pullInside(fingerHulls, at(t, x, y), 0.003 + 0.004 * k, mix(joint, tipsAt, (t - F.t) / (tips - F.t))),
      )
      const girth = times([0.0048, 0.0042, 0.0034], k)
      layout.add(fingers, ringFrames(phalanges, girth, girth, across), {
        shape: TRI,
        hulls: fingerHulls,
        margin,
      })
    }
  }

  if (!handSkin.length) return
  // The thumb stands off to the front and to the side of the palm.
  const score = (p: HandPoint) => p.x - p.y
  const most = score(extreme(handSkin, score))
  // Two cuts on the same score: the strict one at 0.75 of the maximum finds how far the thumb
  // reaches along the hand, the loose one at 0.4 then gathers its flesh around that stretch. With
  // a maximum of 0.06 they lie at 0.045 and 0.024.
  const crest = handSkin.filter(p => score(p) > 0.75 * most && p.t > 0.05)
  if (crest.length <= 2) return
  const high = extreme(crest, p => p.t).t
  const low = extreme(crest, p => -p.t).t
  const half = (low + high) / 2
  const thumb = handSkin.filter(p => score(p) > 0.4 * most && p.t > low - 0.03 && p.t <= high)
  const [root, tip] = [thumb.filter(p => p.t < half), thumb.filter(p => p.t >= half)].map(end => {
    const { t, x, y } = mean(end.length > 2 ? end : thumb)
    return at(t, x, y)
  }) as [Vector3, Vector3]
  const line = [root, mix(root, tip, 0.5), tip]
  const flesh = new SkinDepthMap(shells.tris([hand]), root, tip)
  // So thin a part leaves no room for the usual fitting: the bone takes a share of the flesh around it.
  const girth = times([0.0055, 0.005, 0.004], k).map((size, i) =>
    Math.min(size, 0.6 * Math.max(0.004, flesh.depth(line[i]!))),
  )
  layout.add(hand, ringFrames(line, girth, girth, palm), { shape: R6, margin })
}

// -------------------------------------------------------------------------------------------- legs

export function layoutLegs(layout: Layout, owner: SkinOwner): void {
  for (const [side, sign] of SIDES) {
    layoutThigh(layout, side, sign)
    layoutShin(layout, side, sign)
    layoutFoot(layout, owner, side, sign)
  }
}

function layoutThigh(layout: Layout, side: Side, sign: number): void {
  const { J, s, k } = layout
  const hip = J[`hip_${side}`]!
  const knee = J[`knee_${side}`]!
  // The pelvis puts its cup at the same point, so a change to hipSocket moves ball and cup
  // together.
  const socket = hipSocket(layout, side)
  const [m, fwd, lat] = limbFrame(hip, knee, sign)
  const bone = `thigh.${side}`
  const hulls = layout.maps(`thigh_${side}`, 'pelvis', `shin_${side}`)

  const trochanter = moved(hip, [X, sign * 0.04 * k], [Y, 0.004 * s], [Z, -0.006 * s])
  // Moves the trochanter in place, which is why it comes before root and femur, both derived from
  // it.
  pullInside(hulls, trochanter, 0.01 + 0.016 * k, moved(hip, [Y, -0.05 * s]))
  const root = moved(trochanter, [Y, -0.035 * s], [lat, -0.008 * k])
  const neck = root.clone().sub(socket).normalize()
  // The ball and neck of the femur: rings 13 mm before the socket's centre, at it, and 25 mm
  // beyond, then the root on the shaft. At k = 1 the ball's 22.5 mm compare with 28 mm at the rim
  // of the cup.
  const head = [moved(socket, [neck, -0.013 * k]), socket, moved(socket, [neck, 0.025 * k]), root]
  const girth = times([0.018, 0.0225, 0.014, 0.017], k)
  layout.add(bone, ringFrames(head, girth, girth, Y), {
    shape: R5,
    hulls,
    tip0: moved(socket, [neck, -0.024 * k]),
  })

  const end = moved(knee, [fwd, -0.004 * k])
  const femur = [
    trochanter,
    mix(trochanter, end, 0.12),
    moved(mix(trochanter, end, 0.45), [fwd, 0.005 * s]),
    mix(trochanter, end, 0.8),
    moved(end, [m, -0.018 * s]),
    moved(end, [m, 0.004 * s]),
  ]
  const wide = times([0.019, 0.0135, 0.0125, 0.015, 0.036, 0.034], k)
  const deep = times([0.016, 0.0135, 0.0125, 0.015, 0.026, 0.024], k)
  layout.add(bone, ringFrames(femur, wide, deep, lat), {
    shape: R5,
    hulls,
    tip0: moved(trochanter, [Y, 0.012 * s], [lat, -0.004 * k]),
  })
}

function layoutShin(layout: Layout, side: Side, sign: number): void {
  const { J, s, k } = layout
  const knee = J[`knee_${side}`]!
  const ankle = J[`ankle_${side}`]!
  const [d, fwd, lat] = limbFrame(knee, ankle, sign)
  const bone = `shin.${side}`
  const hulls = layout.maps(`shin_${side}`, `thigh_${side}`)

  // What is left in front of the knee after a 10 mm margin and the kneecap's own half depth. At k
  // = 1, skin 50 mm away gives 31 mm, used as it is; 60 mm gives 41 and is cut to 38; 25 mm gives
  // 6 and is raised to 10.
  const room = distanceToSkin(hulls, knee, fwd) - 0.01 - 0.009 * k
  const cap = moved(knee, [fwd, Math.max(0.01, Math.min(0.038 * k, room))], [Y, 0.01 * s])
  const kneecap: TubeRing = { c: cap, u: lat.clone(), v: fwd.clone(), a: 0.019 * k, b: 0.009 * k }
  layout.add(bone, [kneecap], {
    shape: R6,
    hulls,
    tip0: moved(cap, [Y, 0.018 * k]),
    tip1: moved(cap, [Y, -0.022 * k]),
  })

  // Starts 6 mm beyond the knee, where the femur's last ring lies 4 mm times s beyond it, so in a
  // straight leg with s = 1 the two end rings are laid 2 mm apart.
  const tibia = [
    moved(knee, [d, 0.006]),
    moved(knee, [d, 0.04 * s], [fwd, 0.006 * k]),
    moved(mix(knee, ankle, 0.55), [fwd, 0.004 * k], [lat, -0.003 * k]),
    moved(ankle, [d, -0.012 * s], [lat, -0.004 * k]),
  ]
  const wide = times([0.035, 0.024, 0.0135, 0.019], k)
  const deep = times([0.025, 0.022, 0.0135, 0.016], k)
  layout.add(bone, ringFrames(tibia, wide, deep, lat), {
    shape: R5,
    hulls,
    // The knob on the inner side of the ankle.
    tip1: moved(ankle, [d, 0.012 * s], [lat, -0.014 * k]),
  })

  // Runs outside and behind the tibia, begins lower and ends lower: its tip lies 0.006 + 0.016 =
  // 0.022 times s past the ankle, the tibia's 0.012.
  const fibula = [
    moved(knee, [d, 0.035 * s], [lat, 0.026 * k], [fwd, -0.012 * k]),
    moved(mix(knee, ankle, 0.5), [lat, 0.02 * k], [fwd, -0.01 * k]),
    moved(ankle, [d, -0.03 * s], [lat, 0.022 * k], [fwd, -0.008 * k]),
    moved(ankle, [d, 0.006 * s], [lat, 0.025 * k], [fwd, -0.006 * k]),
  ]
  const girth = times([0.0085, 0.0055, 0.0065, 0.0085], k)
  layout.add(bone, ringFrames(fibula, girth, girth, lat), {
    shape: BOX,
    hulls,
    tip0: moved(fibula[0]!, [d, -0.008]),
    tip1: moved(fibula[3]!, [d, 0.016 * s]),
  })
}

function layoutFoot(layout: Layout, owner: SkinOwner, side: Side, sign: number): void {
  const { J, k } = layout
  const part = owner.parts[`foot_${side}`]
  if (!part) return
  const ankle = J[`ankle_${side}`]!
  const hulls = layout.maps(`foot_${side}`)
  // Levelled, so that the slope of the segment doesn't tilt the bones; heights come from the sole
  // and the ankle instead.
  const forward = perpendicularUnit(part.B.clone().sub(part.A), Y)
  const length = part.A.distanceTo(part.B)
  const out = Y.clone().cross(forward).multiplyScalar(sign)
  const sole = ankle.y - distanceToSkin(hulls, ankle, DOWN)
  const heel = ankle.clone().sub(part.A)
  const beside = heel.dot(out)
  const ya = heel.dot(forward) / length
  /** Along the foot, beside the ankle, and as a share of the ankle's height. */
  const at = (t: number, x: number, q: number) => {
    const p = moved(part.A, [forward, t * length], [out, x + beside])
    p.y = sole + q * (ankle.y - sole)
    return p
  }
  const add = (line: Vector3[], wide: number | number[], deep: number | number[], options = {}) =>
    layout.add(`foot.${side}`, ringFrames(line, wide, deep, out), {
      shape: R5,
      hulls,
      margin: FOOT_BONE_MARGIN,
      ...options,
    })

  add([at(ya - 0.03, 0, 0.82), at(ya + 0.07, -0.003, 0.76)], 0.017 * k, 0.012 * k, {
    tip0: at(ya - 0.08, 0, 0.78),
    tip1: at(ya + 0.13, -0.004, 0.66),
  })
  add([at(ya + 0.08, 0.004, 0.42), at(ya - 0.05, 0.002, 0.42)], 0.016 * k, times([0.014, 0.019], k), {
    tip1: at(0.07, 0, 0.36),
  })
  const midfoot = [at(ya + 0.15, 0, 0.55), at(ya + 0.25, 0.003, 0.47)]
  add(midfoot, times([0.022, 0.026], k), times([0.014, 0.012], k))

  // Five rays from the big toe on the inner side outwards. At k = 1 they start 8.5 mm apart and
  // spread to 13 mm at the ball, the second reaching furthest there: 0.695, 0.72, 0.695, 0.67,
  // 0.645 of the length.
  for (let i = 0; i < 5; i++) {
    const big = i === 0
    const girth = (big ? 0.008 : 0.0055) * k
    const base = (-0.017 + 0.0085 * i) * k
    const toe = (-0.026 + 0.013 * i) * k
    const ball = 0.72 - 0.025 * Math.abs(i - 1)
    const ray = [
      at(ya + 0.26, base, 0.42 - 0.03 * i),
      at(ball, toe, 0.2),
      at(ball + (big ? 0.17 : 0.12) - 0.02 * i, 1.05 * toe, 0.15),
    ]
    layout.add(`foot.${side}`, ringFrames(ray, times([1, 1, 0.8], girth), times([1, 1, 0.7], girth), Y), {
      shape: big ? BOX : TRI,
      hulls,
      margin: FOOT_BONE_MARGIN,
    })
  }
}
