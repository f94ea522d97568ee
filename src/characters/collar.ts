// What stands or lies around the neck: collars, and the hood on the back of a hoodie.
import { Vector3 } from 'three'
import { clamp, lerp, smoothstep, TAU } from '../shared/maths'
import { rayTriangle } from './hat-kit'
import { backness } from './hat-line'
import { emitGrid, emitStrip, emitTube } from './mesh-builder'
import { BONE_INDEX } from './rig'
import type {
  BodySegment,
  BuildContext,
  CollarExtra,
  MeshBuilder,
  PaintJob,
  Rect,
  SkinWeights,
} from './types'

interface CollarStyle {
  /** Height along the head's axis of its lower and upper edge: the neck joint is 0. */
  t: readonly [number, number]
  /** How far its stand and its free edge lie off the neck, metres. */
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
const { cos, max, min } = Math
const CLOTH = 0.004
/** How far under the neck joint cloth may come to lie. */
const DEEPEST = 0.09
/** In front a collar's top runs this much lower on the head's axis: under the jaw. */
const UNDER_JAW = 0.1
/** Where the neck is all neck, on the head's axis. */
const THROAT = -0.06
/** The least that a collar stands above the back, and the most that its leaf falls. */
const STAND = 0.02
const LEAF = 0.05
/** At the opening the leaf ends in a point, this much further out. */
const POINT = 0.016
const DOWN = new Vector3(0, -1, 0)
const ON_SPINE: SkinWeights = [[BONE_INDEX.spine, 1]]

/** A stand close round the neck and, on all but a plain band, a leaf turned down from it onto the shoulders. */
export function buildCollar(
  builder: MeshBuilder,
  { atlas, detail, parts }: BuildContext,
  { type, mat }: CollarExtra,
  extras: PaintJob[],
): void {
  const style = COLLAR_STYLES.get(type)
  if (!style) return
  const { head, torso } = parts
  const { t, off, gap } = style
  const turned = type !== 'band'
  const rect = atlas.regions.collar
  const azimuths = Array.from(
    { length: detail.extra + 1 },
    (_, i) => gap + ((TAU - 2 * gap) * i) / detail.extra,
  )
  const deepest = head.A.y - DEEPEST

  const top = azimuths.map(a => {
    const ahead = smoothstep(-0.6, 1, cos(a))
    const p = roundNeck(head, t[1] - UNDER_JAW * ahead, a, off[turned ? 0 : 1])
    // Between high shoulders it still stands.
    return p.setY(max(p.y, heightOn(torso, p) + lerp(STAND, 2 * CLOTH, ahead)))
  })
  const edge = azimuths.map((a, i) => {
    const tip = turned ? smoothstep(0.1, cos(gap), cos(a)) : 0
    const spread = a + (a < Math.PI ? 0.22 : -0.22) * tip
    const p = roundNeck(head, t[0], spread, turned ? CLOTH + off[1] + POINT * tip : off[0])
    const lying = () => heightOn(torso, p) + (turned ? 2 : -1) * CLOTH
    // Down a steep back the leaf is no wider than on the shoulders.
    const lowest = top[i].y - LEAF - 2 * POINT * tip
    for (let step = 0; turned && step < 8 && lying() < lowest; step++)
      p.addScaledVector(head.dir(spread), -off[1] / 10)
    return p.setY(clamp(lying(), turned ? lowest : deepest, top[i].y - 2 * CLOTH))
  })
  const sunk = (p: Vector3, y: number) => p.clone().setY(min(p.y, y) - 3 * CLOTH)
  const inward = (row: Vector3[]) =>
    row.map((p, i) => p.clone().addScaledVector(head.dir(azimuths[i]), -CLOTH))
  const innerTop = inward(top)
  const foot = innerTop.map(p => sunk(p, max(deepest, heightOn(torso, p))))
  const under = inward(edge).map(p => sunk(p, p.y))

  const weights = () => ON_SPINE
  const outward = (_: number, column: number) => head.dir(azimuths[column])
  emitGrid(builder, { rows: [top, edge], rect, weights, outward })
  emitGrid(builder, { rows: [innerTop, foot], rect, weights, outward, flip: true })
  emitGrid(builder, { rows: [top, innerTop], rect: { ...rect, h: 1 }, weights, outward: () => head.axis })
  emitStrip(builder, edge, under, rect, weights, column => outward(0, column))
  for (const [column, side] of [
    [0, -1],
    [detail.extra, 1],
  ]) {
    const [outer, inner] = [
      [top, edge, under],
      [innerTop, foot, foot],
    ].map(rows => rows.map(row => row[column]))
    emitStrip(builder, outer, inner, { ...rect, h: rect.h >> 1 }, weights, new Vector3(side, 0, 0.4))
  }
  extras.push({ kind: 'fabric', rect, mat, circ: 0.4, len: 0.05 }, ...foldAndHem(rect))
}

/** Light on the fold and shade under the hem: else a collar is lost on the garment of the same cloth. */
function foldAndHem({ x, y, w, h }: Rect): PaintJob[] {
  const line = max(1, Math.round(h / 10))
  return [
    { kind: 'solid', rect: { x, y, w, h: 2 * line }, color: '#ffffff14' },
    { kind: 'solid', rect: { x, y: y + h - line, w, h: line }, color: '#00000066' },
  ]
}

/** Off the dressed neck. Higher up it stays as narrow as the neck is: the jaw doesn't count. */
function roundNeck(head: BodySegment, t: number, azimuth: number, off: number): Vector3 {
  const out = head.dir(azimuth)
  const [point, throat] = [head.point(t, azimuth), head.point(min(t, THROAT), azimuth)]
  const jaw = cos(azimuth) > 0 ? max(0, point.clone().sub(throat).dot(out)) : 0
  return point.addScaledVector(out, off - jaw)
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
