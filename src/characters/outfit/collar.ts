// What stands or lies around the neck: collars, and the hood on the back of a hoodie.

import { Vector3 } from 'three'
import { clamp, TAU } from '../../shared/maths'
import { rayTriangle } from '../../shared/space'
import { emitGrid, emitStrip, emitTube } from '../body/mesh-builder'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BuildContext, CollarExtra, MeshBuilder, PaintJob, SkinWeights } from '../types'
import { backness } from './hat-line'

interface CollarStyle {
  /** Height along the head's axis of its lower and upper edge: the neck joint is 0. */
  t: readonly [number, number]
  /** How far the edges stand off the neck, metres. */
  off: readonly [number, number]
  /** Half the opening in front, radians. */
  gap: number
}
export const COLLAR_STYLES = new Map<string, CollarStyle>([
  ['shirt', { t: [-0.02, 0.06], off: [0.008, 0.016], gap: 0.32 }],
  ['band', { t: [-0.04, 0.05], off: [0.012, 0.016], gap: 0.12 }],
  ['lapel', { t: [-0.08, 0.04], off: [0.014, 0.04], gap: 0.62 }],
  ['coat', { t: [-0.06, 0.1], off: [0.02, 0.045], gap: 0.4 }],
])
const { max, min } = Math
const CLOTH = 0.004
const LONGEST_GAP = 0.06
/** How far under the neck joint a hood may come to lie. */
const DEEPEST = 0.09
const DOWN = new Vector3(0, -1, 0)
const ON_SPINE: SkinWeights = [[BONE_INDEX.spine, 1]]

export function buildCollar(
  builder: MeshBuilder,
  { atlas, detail, parts: { head, torso } }: BuildContext,
  { type, mat }: CollarExtra,
  extras: PaintJob[],
): void {
  const style = COLLAR_STYLES.get(type)
  if (!style) return
  const { t, off, gap } = style
  const rect = atlas.regions.collar
  const azimuths = Array.from(
    { length: detail.extra + 1 },
    (_, i) => gap + ((TAU - 2 * gap) * i) / detail.extra,
  )
  const weights = () => ON_SPINE
  const outward = azimuths.map(a => head.dir(a))
  // The upper edge goes round the neck, not round the jaw above it.
  const neck = azimuths.map((a, i) => head.point(t[0], a).sub(head.center(t[0])).dot(outward[i]))
  const rows = t.map((height, k) =>
    azimuths.map((a, i) => {
      const centre = head.center(height)
      const skin = head.point(height, a).sub(centre).dot(outward[i])
      return centre.addScaledVector(outward[i], min(skin, neck[i]) + off[k])
    }),
  )
  // Long necks leave a gap between the collar and the garment that it is sewn to.
  for (const p of rows[0]) p.y = clamp(heightOn(torso, p) - CLOTH, p.y - LONGEST_GAP, p.y)
  const inside = rows.map(row => row.map((p, i) => p.clone().addScaledVector(outward[i], -CLOTH)))

  const facing = (_: number, column: number) => outward[column]
  emitGrid(builder, { rows, rect, weights, outward: facing })
  emitGrid(builder, { rows: inside, rect, weights, outward: facing, flip: true })
  emitStrip(builder, rows[1], inside[1], rect, weights, new Vector3(0, 1, 0))
  for (const [column, side] of [
    [0, -1],
    [detail.extra, 1],
  ]) {
    const edge = (of: Vector3[][]) => of.map(row => row[column])
    emitStrip(builder, edge(rows), edge(inside), rect, weights, new Vector3(side, 0, 0.4))
  }
  extras.push({ kind: 'fabric', rect, mat, circ: 0.4, len: 0.05 })
}

/** The height of a part's top over or under a point; −Infinity beside it. */
function heightOn({ meshPositions: p = [], meshTris = [] }: BodySegment, at: Vector3): number {
  const from = at.clone().setY(at.y + 1)
  let height = -Infinity
  for (let i = 0; i < meshTris.length; i += 3) {
    const d = rayTriangle(from, DOWN, p[meshTris[i]], p[meshTris[i + 1]], p[meshTris[i + 2]])
    if (d > 0) height = max(height, from.y - d)
  }
  return height
}

/** The hood's edges, from the throat up to its roll: azimuth, metres off the neck, radius. */
const HOOD_EDGE = [
  [0.06, 0.022, 0.007],
  [0.5, 0.03, 0.017],
]

/** Rolled up behind the neck, thickest at the back; its edges run down to meet at the throat. */
export function buildHood(
  builder: MeshBuilder,
  { atlas, parts: { head, torso } }: BuildContext,
  { mat }: { mat: string },
  extras: PaintJob[],
): void {
  const rect = atlas.regions.hood
  const roll = Array.from({ length: 8 }, (_, i) => {
    const a = 0.95 + ((TAU - 1.9) * i) / 7
    const b = backness(a)
    const point = head.point(-0.1, a, { extra: 0.03 + 0.025 * b })
    point.y += -0.01 + 0.02 * b
    return { point, radius: 0.022 + 0.022 * b }
  })
  const edge = (side: number) =>
    HOOD_EDGE.map(([a, extra, radius]) => {
      const point = head.point(-0.1, side * a, { extra })
      point.y = clamp(heightOn(torso, point) + 0.4 * radius, head.A.y - DEEPEST, roll[0].point.y)
      return { point, radius }
    })
  const line = [...edge(1), ...roll, ...edge(-1).reverse()]
  const points = line.map(({ point }) => point)
  const radii = line.map(({ radius }) => radius)
  emitTube(builder, points, radii, 6, rect, () => ON_SPINE)
  extras.push({ kind: 'fabric', rect, mat, circ: 0.25, len: 0.6 })
}
