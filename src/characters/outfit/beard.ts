// The part of beards and moustaches that stands off the skin. The face's painter does the rest.
import type { Vector3 } from 'three'
import { emitGrid, emitTube } from '../body/mesh-builder'
import { FACE_LANDMARKS } from '../body/template'
import { beardHighLine, beardLowLine } from '../paint/face'
import type { BodySegment, BuildStep } from '../types'
import { ON_HEAD } from './hat-kit'

/**
 * Raises beards and moustaches off the head as geometry, then queues one hair paint job for the
 * atlas region they share. A beard is a grid between two height lines on the face, a moustache a
 * tube through a few knots. Both start from points on the unclothed head and move them out along
 * an estimated normal. If the spec names neither a known beard nor a known moustache, nothing is
 * emitted or queued.
 */
const { abs, max, min } = Math
const { chinT, mouthT } = FACE_LANDMARKS

interface BeardStyle {
  thick: number
  /** How far it goes round to either side, radians. */
  span: number
  upper: (theta: number) => number
}
const BEARD_STYLES = new Map<string, BeardStyle>([
  ['short', { thick: 0.005, span: 1.5, upper: beardHighLine }],
  ['full', { thick: 0.012, span: 1.5, upper: beardHighLine }],
  ['goatee', { thick: 0.009, span: 0.3, upper: () => mouthT - 0.035 }],
  ['chinstrap', { thick: 0.005, span: 1.5, upper: theta => beardLowLine(theta) + 0.06 }],
])

type Knot = readonly [t: number, theta: number, radius: number]
const LIP = mouthT + 0.035
/** From the right end to the left. */
const thick: Knot[] = [
  [LIP - 0.01, -0.3, 0.004],
  [LIP, -0.12, 0.0055],
  [LIP + 0.004, 0, 0.005],
  [LIP, 0.12, 0.0055],
  [LIP - 0.01, 0.3, 0.004],
]
/**
 * Knots must run in order from one side to the other, because the tube follows them as listed. The
 * added ends turn up for the handlebar and down towards the chin for the horseshoe.
 */
const MOUSTACHES = new Map<string, Knot[]>([
  ['thick', thick],
  ['handlebar', [[LIP + 0.04, -0.42, 0.003], ...thick, [LIP + 0.04, 0.42, 0.003]]],
  ['horseshoe', [[chinT + 0.02, -0.3, 0.004], ...thick, [chinT + 0.02, 0.3, 0.004]]],
])

export const buildFacialHair: BuildStep = (builder, { atlas, detail, parts: { head }, spec }, extras) => {
  const { face, hair } = spec
  const beard = BEARD_STYLES.get(face.beard)
  const moustache = MOUSTACHES.get(face.moustache)
  if (!beard && !moustache) return
  const rect = atlas.regions.beard

  if (beard) {
    const { thick, span, upper } = beard
    const thetas = Array.from({ length: detail.hair + 1 }, (_, i) => -span + (2 * span * i) / detail.hair)
    const rows: Vector3[][] = []
    const normals: Vector3[][] = []
    for (let k = 0; k <= 5; k++) {
      const f = k / 5
      const heights = thetas.map(theta => {
        const low = beardLowLine(theta)
        return low + (upper(theta) - low) * f
      })
      const out = thetas.map((theta, i) => faceNormal(head, heights[i], theta))
      normals.push(out)
      rows.push(
        thetas.map((theta, i) => {
          // The smallest limit wins, so the beard thins towards its borders. Halfway across the
          // grid, the lower edge gives 0.3, f = 0.2 gives 1, f = 0.8 gives 0.6 and the upper edge
          // 0. The last term fades the outer quarter of the span on either side; the 0.0015 keeps
          // even the thinnest points off the skin.
          const taper = min(1, 3 * (1 - f), 4 * f + 0.3, (span - abs(theta)) / (0.25 * span))
          return bare(head, heights[i], theta).addScaledVector(out[i], 0.0015 + thick * max(0, taper))
        }),
      )
    }
    emitGrid(builder, { rows, rect, weights: () => ON_HEAD, outward: (row, column) => normals[row][column] })
  }
  if (moustache) {
    const points = moustache.map(([t, theta]) =>
      bare(head, t, theta).addScaledVector(faceNormal(head, t, theta), 0.004),
    )
    const radii = moustache.map(([, , radius]) => radius)
    emitTube(builder, points, radii, 5, rect, () => ON_HEAD)
  }
  extras.push({ kind: 'hair', rect, color: face.beardColor || hair.color })
}

const bare = (head: BodySegment, t: number, theta: number) => head.point(t, theta, { clothed: false })

function faceNormal(head: BodySegment, t: number, theta: number): Vector3 {
  const across = bare(head, t, theta + 0.01).sub(bare(head, t, theta - 0.01))
  const along = bare(head, t + 0.01, theta).sub(bare(head, t - 0.01, theta))
  const normal = across.cross(along).normalize()
  // The cross product's sign depends on the order of its factors, so a normal that points into the
  // head is turned round.
  return normal.dot(head.dir(theta)) < 0 ? normal.negate() : normal
}
