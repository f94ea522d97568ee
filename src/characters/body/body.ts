// What the sliders of a sheet do to a body, and the joints, bones and clothes of its 15 parts.
import { Quaternion, Vector3 } from 'three'
import { smoothstep as S } from '../../shared/maths'
import { NECK_SPLIT } from '../rig'
import type {
  BodySpec,
  BodyTemplate,
  CharacterSpec,
  PartKind,
  PartProfile,
  Rig,
  SegmentContext,
  SegmentDefinition,
  SegmentShapes,
  Side,
} from '../types'
import { breastParams } from './breasts'
import { BodySegment } from './segment'
import { BODY_TEMPLATES, profileAt } from './template'

const { PI, cos, sin, max, exp } = Math

/** The templates' shins are measured in trousers. */
const SHIN_GIRTH = 0.88

/**
 * It is 1 at the centre, about 0.37 one width away and about 0.02 two widths away, so a bump never
 * ends quite sharply. The width must not be 0.
 */
export function gaussBump(v: number, centre: number, width: number): number {
  return exp(-(((v - centre) / width) ** 2))
}

/** A lobe towards an azimuth; the higher the power, the narrower. */
export function cosLobe(theta: number, towards: number, power: number): number {
  const c = cos(theta - towards)
  // The side facing away gives 0. Without that, a fractional power such as 1.2 would turn a
  // negative cosine into NaN, and an even one would raise a second lobe at the back.
  return c > 0 ? c ** power : 0
}

/** How a sheet reshapes the template's outlines, part by part. */
export function segmentShapes(body: BodySpec, face?: Partial<CharacterSpec['face']>): SegmentShapes {
  const { weight: w, muscle: m, belly: b, chest: c, butt, sex: x } = body
  const G = gaussBump
  const L = cosLobe
  // Gaining and losing have separate slopes that meet at weight 0: weight 1 gives 1.3, weight -1
  // gives 0.84.
  const trunk = 1 + (w > 0 ? 0.3 : 0.16) * w
  const limb = 1 + (w > 0 ? 0.24 : 0.14) * w
  // Four fifths of the limb's change, for forearm, shin and wrist: a limb factor of 1.24 becomes
  // 1.192.
  const lesser = 1 + 0.8 * (limb - 1)
  // The result is in metres and is added to a radius, not multiplied. `t` is measured on the
  // torso, upward from the waist.
  const bellyAt = (t: number, theta: number, side: number) =>
    b * (0.07 * G(t, 0.08, 0.26) * L(theta, 0, 1.2) + 0.02 * G(t, 0.05, 0.22) * side)
  // Centred so that a middle nose, or no face at all, changes nothing.
  const nose = (face?.nose ?? 0.5) - 0.5

  return {
    head(t, theta, r) {
      // Weight thickens the neck below the split and fades out within 0.05 on either side of it,
      // so the skull keeps its size.
      let F = 1 + 0.25 * w * (1 - S(NECK_SPLIT - 0.05, NECK_SPLIT + 0.05, t))
      F *= 1 + 0.06 * w * G(t, 0.2, 0.12)
      F *= 1 - 0.07 * x * G(t, 0.15, 0.1) * sin(theta) ** 2
      const bridge = G(t, 0.35, 0.035) * L(theta, 0, 24) + 0.35 * G(t, 0.42, 0.05) * L(theta, 0, 40)
      return r * F + 0.012 * nose * bridge - 0.004 * x * G(t, 0.35, 0.04) * L(theta, 0, 24)
    },
    torso(t, theta, r) {
      const side = sin(theta) ** 2
      // Sex 1 leaves the outline alone here. Sex 0 takes off 15 % in front and behind and 12 % at
      // the sides from t 0.3 up, and from t 1 only 40 % of that.
      let F =
        1 - (1 - x) * (0.15 * cos(theta) ** 2 + 0.12 * side) * S(0.1, 0.3, t) * (1 - 0.6 * S(0.85, 1, t))
      F *= 1 - 0.2 * x * side * S(0.78, 0.95, t)
      F *= 1 + (trunk - 1) * (1 - 0.5 * S(0.8, 1.05, t))
      F *= 1 - 0.25 * S(0.95, 1.08, t)
      // Weighted by `side`, so broad shoulders widen the torso without deepening it.
      F *= 1 + (body.shoulderWidth - 1) * S(0.55, 0.95, t) * side
      F *= 1 + (body.waist - 1) * G(t, 0.12, 0.28)
      F *= 1 + 0.12 * m * G(t, 0.72, 0.2)
      return r * F + bellyAt(t, theta, side)
    },
    pelvis(t, theta, r) {
      const side = sin(theta) ** 2
      // The whole trunk factor applies at t -0.2, above the waist, and 95 % of it from t 0.1 down.
      let F = (1 - 0.07 * (1 - x) * side) * (1 + (trunk - 1) * (0.95 + 0.05 * (1 - S(-0.2, 0.1, t))))
      F *= 1 + (body.hipWidth - 1) * S(-0.2, 0.4, t) * side
      F *= 1 + (body.waist - 1) * G(t, -0.1, 0.25)
      // Two lobes, each half a radian from the middle of the back.
      const buttocks = L(theta, PI - 0.5, 4) + L(theta, PI + 0.5, 4)
      // The pelvis counts t downward from the waist and the torso upward, hence the minus; 0.45
      // converts the scale. Pelvis t 0.4 reads the belly at torso t -0.18.
      return r * F + bellyAt(-0.45 * t, theta, side) + 0.045 * butt * G(t, 0.55, 0.22) * buttocks
    },
    upperarm: (t, _theta, r) => r * body.armThickness * limb * (1 + 0.35 * m * G(t, 0.45, 0.3)),
    forearm: (t, _theta, r) => r * body.armThickness * lesser * (1 + 0.2 * m * G(t, 0.2, 0.3)),
    hand(t, _theta, r) {
      // The wrist follows the forearm; the fingers hardly do.
      const wrist = body.armThickness * lesser
      // For an arm thickness of 1.2 at weight 0 the factor is 1.2 up to t 0.05, 1.1 at t 0.225 and
      // 1 from t 0.4 on.
      return r * (wrist + (1 + 0.06 * w - wrist) * S(0.05, 0.4, t))
    },
    thigh: (t, theta, r) =>
      r * (1 - 0.15 * S(-0.05, 0.35, t)) * body.legThickness * limb * (1 + 0.12 * m) +
      (body.hipWidth - 1) * 0.08 * G(t, 0, 0.25) * L(theta, PI / 2, 1) +
      0.02 * butt * G(t, 0.05, 0.18) * L(theta, PI, 2),
    shin: (t, theta, r) =>
      r * SHIN_GIRTH * body.legThickness * lesser * (1 + 0.22 * m * G(t, 0.3, 0.2) * L(theta, PI, 1)),
    foot: (_t, _theta, r) => r,
    backRelief: x > 0.05 ? (t, theta) => 0.022 * x * G(t, 0.78, 0.28) * L(theta, PI, 1.5) : null,
    breast: c > 0.02 ? breastParams(x, c + 8 * max(0, c - 0.5) ** 2) : null,
  }
}

/** Rings that let the atlas follow a bust. */
function bustRings(chest: number): number[] {
  if (chest <= 0.05) return []
  // A fuller chest has a lower fold and rings spread further below it. Chest 0.5 puts the fold at
  // 0.595 and the lowest ring at 0.595 - 0.145 = 0.45.
  const underBustT = 0.62 - 0.05 * chest
  const underBustSpread = 0.12 + 0.05 * chest
  return [
    ...[1, 0.8, 0.55, 0.25].map(share => underBustT - share * underBustSpread),
    underBustT,
    underBustT + 0.08,
    underBustT + 0.17,
  ]
}

/** Everybody's hands are the measured ones, scaled to the wrist. */
export function handProfile(template: BodyTemplate): PartProfile {
  const { forearm, hand } = BODY_TEMPLATES.raw.parts
  // The last ring but one of the raw forearm serves as the wrist, and both forearms are measured
  // at its t, so the ratio compares like with like.
  const wrist = forearm.rings[forearm.rings.length - 2].t
  const girth = (profile: PartProfile) =>
    Array.from(profileAt(profile, wrist).r).reduce((sum, r) => sum + r, 0)
  const ratio = girth(template.parts.forearm) / girth(forearm)
  const scaled = (values: ArrayLike<number>) => Array.from(values, v => v * ratio)
  // Centres and radii grow with the wrist while t stays, so the hand's proportions along its axis
  // are kept. New rings are made because the raw template is shared.
  return { ...hand, rings: hand.rings.map(({ t, c, r }) => ({ t, c: scaled(c), r: scaled(r) })) }
}

/** The end of the hand's axis: at the wrist it turns from the forearm as it does on the male template. */
export function handAxisEnd(J: Rig['J'], side: Side): Vector3 {
  const { joints } = BODY_TEMPLATES.male
  const at = (name: 'elbow' | 'wrist' | 'handEnd') => {
    // The template's joints serve the left side as they are; the right side mirrors x.
    const [x, y, z] = Array.from(joints[name])
    return new Vector3(side === 'R' ? -x : x, y, z)
  }
  const wrist = at('wrist')
  // The shortest rotation from the direction of the forearm to that of the hand. `wrist` is cloned
  // for the first direction because the second needs it unchanged.
  const turn = new Quaternion().setFromUnitVectors(
    wrist.clone().sub(at('elbow')).normalize(),
    at('handEnd').sub(wrist).normalize(),
  )
  // This is the rig's own joint, so the chain below works on a clone. The hand keeps the rig's
  // length from wrist to `handEnd`; its direction alone is replaced.
  const from = J[`wrist_${side}`]
  return from
    .clone()
    .sub(J[`elbow_${side}`])
    .normalize()
    .applyQuaternion(turn)
    .multiplyScalar(from.distanceTo(J[`handEnd_${side}`]))
    .add(from)
}

/** What is particular to a part; `make` adds what all share. */
export type SegmentRow = Pick<SegmentDefinition, 'name' | 'kind' | 'A' | 'B' | 'bone' | 'chain' | 'radial'> &
  Partial<SegmentDefinition>

/**
 * The parts in the order in which they are built: the pelvis is fitted under the torso, the thighs under the
 * pelvis.
 */
export function bodySegmentDefs(context: SegmentContext): {
  defs: SegmentRow[]
  make: (row: SegmentRow) => BodySegment
  body: BodySpec
} {
  const { spec, prof, rig, garments, atlas, detail } = context
  const { body } = spec
  const { J } = rig
  const shapes = segmentShapes(body, spec.face)

  // The name is at first just the kind, which is right for head, torso and pelvis. `limbs`
  // replaces it with one that carries the side.
  const row = (
    kind: PartKind,
    A: Vector3,
    B: Vector3,
    bone: string,
    chain: SegmentDefinition['chain'],
    radial: number,
    more?: Partial<SegmentDefinition>,
  ): SegmentRow => ({ name: kind as SegmentDefinition['name'], kind, A, B, bone, chain, radial, ...more })

  const limbs = (side: Side): SegmentRow[] => {
    const j = (name: string) => J[`${name}_${side}`]
    const { limb, hand, foot } = detail
    return [
      row('upperarm', j('shoulder'), j('elbow'), 'upperarm', ['arm', 0, 0.5], limb),
      row('forearm', j('elbow'), j('wrist'), 'forearm', ['arm', 0.5, 0.5], limb),
      row('hand', j('wrist'), handAxisEnd(J, side), 'hand', ['hand', 0, 1], hand, { ringStep: 1 }),
      row('thigh', j('hip'), j('knee'), 'thigh', ['leg', 0, 0.5], limb),
      row('shin', j('knee'), j('ankle'), 'shin', ['leg', 0.5, 0.5], limb),
      row('foot', j('heelMid'), j('toeMid'), 'foot', ['foot', 0, 1], foot, { ringStep: 1 }),
    ].map(part => ({
      ...part,
      side,
      name: `${part.kind}_${side}` as SegmentDefinition['name'],
      bone: `${part.bone}.${side}`,
    }))
  }

  const defs = [
    row('head', J.neck, J.headTop, 'head', ['neck', 0, 1], detail.head, {
      axisLen: rig.head.len,
      map: rig.head.map,
      unmap: rig.head.unmap,
      ringStep: 1,
      kR: rig.k * body.headSize,
    }),
    row('torso', J.waist, J.neck, 'spine', ['trunk', 1, 1], detail.torso, { extraTs: bustRings(body.chest) }),
    row('pelvis', J.waist, J.crotch, 'hips', ['trunk', 1, -1], detail.torso),
    ...limbs('L'),
    ...limbs('R'),
  ]

  // Worked out once; both hands share it.
  const hand = handProfile(prof)
  // A row's own fields come after the defaults and win, as the head's `kR` and the hands'
  // `ringStep` do. Profile, shape, breast, relief and region come last, so a row cannot replace
  // them. `uvTol` is stated for an atlas of 512 and doubles at 1024.
  const make = (part: SegmentRow) =>
    new BodySegment({
      ringStep: detail.ringStep,
      subdiv: detail.subdiv,
      uvTol: (detail.uvTol * atlas.size) / 512,
      kR: rig.k,
      items: garments.items,
      sole: garments.sole,
      ...part,
      profile: part.kind === 'hand' ? hand : prof.parts[part.kind],
      shape: shapes[part.kind],
      breast: part.kind === 'torso' ? shapes.breast : null,
      backRelief: part.kind === 'torso' ? shapes.backRelief : null,
      region: atlas.regions[part.name === 'hand_R' ? 'handR' : part.kind],
    })
  return { defs, make, body }
}
