// The two reference figures that every body is blended from, and how their outlines are read.
import { lerp, mod, TAU } from '../../shared/maths'
import { BODY_TEMPLATES } from '../data/body-templates'
import type { BodyTemplate, PartKind, PartProfile, ProfileRing, TemplateJoint } from '../types'

export { BODY_TEMPLATES }

/**
 * Where the features of a face lie: along the head's axis from the neck joint (0) to the crown (1), and
 * as angles from the front. Paint, glasses, beards, masks and the first-person eye agree on them.
 */
export const FACE_LANDMARKS = {
  chinT: 0.13,
  mouthT: 0.245,
  noseT: 0.34,
  eyeT: 0.5,
  browT: 0.565,
  hairFrontT: 0.76,
  eyeTheta: 0.43,
  earTheta: 1.7,
  earT: [0.3, 0.5],
} as const

const blended = new Map<number, BodyTemplate>()

/** The figure between man (0) and woman (1). Shared: don't change it. */
export function bodyTemplate(sex: number): BodyTemplate {
  const key = Math.round(sex * 1000)
  let template = blended.get(key)
  if (!template) {
    template = blend(BODY_TEMPLATES.male, BODY_TEMPLATES.female, key / 1000)
    blended.set(key, template)
  }
  return template
}

function blend(a: BodyTemplate, b: BodyTemplate, w: number): BodyTemplate {
  const numbers = (from: ArrayLike<number>, to: ArrayLike<number>) =>
    Array.from(from, (v, i) => lerp(v, to[i], w))
  const joints = {} as Record<TemplateJoint, number[]>
  for (const joint of Object.keys(a.joints) as TemplateJoint[]) {
    joints[joint] = numbers(a.joints[joint], b.joints[joint])
  }
  const parts = {} as Record<PartKind, PartProfile>
  for (const kind of Object.keys(a.parts) as PartKind[]) {
    const from = a.parts[kind]
    const to = b.parts[kind]
    parts[kind] = {
      t0: lerp(from.t0, to.t0, w),
      t1: lerp(from.t1, to.t1, w),
      rings: from.rings.map((ring, i) => ({
        t: lerp(ring.t, to.rings[i].t, w),
        c: numbers(ring.c, to.rings[i].c),
        r: Float32Array.from(numbers(ring.r, to.rings[i].r)),
      })),
    }
  }
  return { joints, parts }
}

/** The outline at `t`; beyond the ends, the end ring itself. */
export function profileAt(profile: PartProfile, t: number): ProfileRing {
  const { rings } = profile
  const last = rings.length - 1
  if (t <= rings[0].t) return rings[0]
  if (t >= rings[last].t) return rings[last]
  let i = 1
  while (rings[i].t < t) i++
  const below = rings[i - 1]
  const above = rings[i]
  const w = (t - below.t) / (above.t - below.t)
  // A typed array of this size would be allocated outside the heap, thousands of times a build.
  const r = new Array<number>(16)
  for (let k = 0; k < 16; k++) r[k] = lerp(below.r[k], above.r[k], w)
  return { t, c: [lerp(below.c[0], above.c[0], w), lerp(below.c[1], above.c[1], w)], r }
}

/** The radius of an outline at an angle from forward towards the outer side. */
export function radiusAt(r: ArrayLike<number>, angle: number): number {
  const p = mod((angle / TAU) * 16, 16)
  const i = Math.floor(p)
  return lerp(r[i % 16], r[(i + 1) % 16], p - i)
}
