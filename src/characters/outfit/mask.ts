// The bark mask of the baptised: a carved shell over the face, rags under the chin, a strap, antlers.
// The sheet's id and the mask's variant choose the carving, so everybody keeps his own.
import { Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { chance, rngOf, uniform } from '../../shared/random'
import { FACE_LANDMARKS } from '../body/template'
import { MASK_SCULPTS } from '../data/mask-sculpts'
import { BARK_REFERENCE, CLOTH_DEFAULT } from '../paint/mask-paint'
import { BONE_INDEX } from '../rig'
import type {
  Atlas,
  BodySegment,
  BuildContext,
  BuildStep,
  CharacterSpec,
  MaskJob,
  MeshBuilder,
  Rect,
} from '../types'
import { type Antlers, aroundHead, BESIDE, BINS, binOf, buildAntlers, drawAntlers } from './antlers'
import { type HatFrame, hatFrame, liesIn, ON_HEAD, rectPoint, spreadOver } from './hat-kit'
import { hatLine } from './hat-line'
import {
  fitMaskDepth,
  liftOverFace,
  limitDepth,
  MASK_CLEARANCE,
  pushOffFace,
  type Shell,
  shellHeightAt,
  shellOf,
  type Triangle,
} from './mask-fit'

const { PI, abs, floor, max, min } = Math

/** Eye to chin of a mask over that of the face. */
const MASK_HEIGHT_SCALE = 1.45
/** Cheek to cheek of a mask over the width of the head at the nose. */
const MASK_WIDTH_SCALE = 1.1
const STRAP_WIDTH = 0.016
/** Where the strap runs on the head's axis. */
const STRAP_T = 0.62
/** What a hat leaves free under its line, on the head's axis. */
const HAT_MASK_MARGIN = new Map([
  ['cap', 0.06],
  ['fedora', 0.05],
  ['tuque', 0.025],
  ['beret', 0.025],
])

export const MASK_BUILDERS = new Map<string, BuildStep>([['cult', buildBarkMask]])

export const wearsMask = ({ outfit }: CharacterSpec): boolean => MASK_BUILDERS.has(outfit.mask?.type)

export const buildMask: BuildStep = (builder, context, extras) =>
  MASK_BUILDERS.get(context.spec.outfit.mask?.type)?.(builder, context, extras)

export interface MaskParams extends Antlers {
  /** Which carving. */
  base: number
  mirror: boolean
  width: number
  /** Share of the carved horns that is left, when no antlers stand there. */
  horns: number
  /** Share of the rags that is left. */
  cloth: number
}

export function maskParams({ id, outfit }: CharacterSpec): MaskParams {
  const g = rngOf(`masque:${id || ''}:${outfit.mask.variant || 0}`)
  return {
    base: floor(g() * MASK_SCULPTS.length),
    mirror: chance(g, 0.5),
    width: uniform(g, 0.95, 1.06),
    horns: chance(g, 0.65) ? 1 : uniform(g, 0.2, 0.6),
    cloth: chance(g, 0.5) ? 1 : uniform(g, 0.25, 0.75),
    ...drawAntlers(g),
  }
}

/** On the skin of the head. */
const onSkin = (head: BodySegment, t: number, theta: number) =>
  head.center(t).addScaledVector(head.dir(theta), head.skinR(t, theta))

/** The mask's own coordinates, from between the eyes. */
export function maskFrame(head: BodySegment): HatFrame {
  const { eyeT, eyeTheta } = FACE_LANDMARKS
  const eyes = onSkin(head, eyeT, eyeTheta).lerp(onSkin(head, eyeT, -eyeTheta), 0.5)
  const front = head.dir(0)
  return hatFrame(eyes, head.axis, front, new Vector3().crossVectors(head.axis, front))
}

export function buildBarkMask(builder: MeshBuilder, context: BuildContext, extras: unknown[]): void {
  const { spec, atlas, parts } = context
  const { head } = parts
  const params = maskParams(spec)
  const { v, uv, tri, feat } = MASK_SCULPTS[params.base]
  const frame = maskFrame(head)

  const { noseT, chinT } = FACE_LANDMARKS
  const eyeX = (feat.eyeL[0] + feat.eyeR[0]) / 2
  const eyeY = (feat.eyeL[1] + feat.eyeR[1]) / 2
  const cheeks = abs(feat.cheekL[0] - feat.cheekR[0])
  const chinDrop = -frame.loc(onSkin(head, chinT, 0)).y
  const sy = (chinDrop / (eyeY - feat.chin[1])) * MASK_HEIGHT_SCALE
  const headWidth = head.skinR(noseT, PI / 2) + head.skinR(noseT, -PI / 2)
  const sx = (headWidth * MASK_WIDTH_SCALE) / cheeks
  const sz = (sy + sx) / 2
  const across = sx * params.width * (params.mirror ? -1 : 1)
  const positions = Array.from(
    { length: v.length / 3 },
    (_, i) => new Vector3((v[3 * i] - eyeX) * across, (v[3 * i + 1] - eyeY) * sy, v[3 * i + 2] * sz),
  )

  // What this wearer has left of horns and rags, and no triangle that looks backward.
  const ys = positions.map((_, i) => v[3 * i + 1])
  const meanY = (t: Triangle) => (ys[t[0]] + ys[t[1]] + ys[t[2]]) / 3
  const lowest = ys.reduce((a, b) => min(a, b))
  const highest = ys.reduce((a, b) => max(a, b))
  const topY = feat.top[1]
  const chinY = feat.chin[1]
  const top = params.antlers === 'aucun' ? topY + (highest - topY) * params.horns : topY + 0.02
  const bottom = chinY - (chinY - lowest) * params.cloth
  const hornsY = (topY - eyeY) * sy
  let kept: Triangle[] = []
  for (let i = 0; i < tri.length; i += 3) {
    const triangle: Triangle = params.mirror
      ? [tri[i], tri[i + 2], tri[i + 1]]
      : [tri[i], tri[i + 1], tri[i + 2]]
    const y = meanY(triangle)
    if (y < bottom - 1e-6 || y > top + 1e-6) continue
    const normal = faceNormal(positions, triangle)
    const facing = normal.z / (normal.length() || 1)
    if (facing > 0.12 || (facing > -0.25 && middleOf(positions, triangle).y > hornsY)) kept.push(triangle)
  }

  const shell = shellOf(positions, kept)
  limitDepth(shell)
  const face = faceSurfacePoints(builder, context).map(frame.loc)
  // The throat lies far behind the chin: it would draw the mask's lower edge and the rags into the chest.
  fitMaskDepth(
    shell,
    face.filter(p => p.y >= -chinDrop),
  )
  liftOverFace(shell, face)
  pushOffFace(shell, face)
  // Rags lie on the chest, whatever is worn there.
  const world = positions.map(({ x, y, z }, i) => {
    const point = frame.glob(x, y, z)
    return ys[i] < chinY - 0.02 ? layOnChest(context, point, frame.forward) : point
  })

  const { type } = spec.outfit.hat
  const margin = HAT_MASK_MARGIN.get(type) ?? 0
  kept = kept.filter(triangle => {
    const { t, th } = head.project(middleOf(world, triangle))
    const line = hatLine(type, th)
    return line === null || t <= line - margin
  })

  tuckHair(builder, atlas, frame, shellOf(positions, kept))

  // What stands out past the head is seen from behind, too.
  const beside = kept.filter(triangle => {
    const { x, y } = middleOf(positions, triangle)
    return abs(x) > 0.4 * headWidth || y < -chinDrop || y > 0.35 * head.len
  })
  emitShell(builder, world, kept, beside, uv, atlas.regions.mask)

  // A dark second skin behind eyes and mouth.
  const dark = rectPoint(atlas.regions.maskStrap, 0.5, 0.02)
  const half = (0.6 * cheeks * sx) / 2
  const chin = (chinY - eyeY) * sy
  for (const triangle of kept) {
    const middle = middleOf(positions, triangle)
    if (abs(middle.x) > half || middle.y > 0.045 || middle.y < chin) continue
    const [a, b, c] = triangle.map(i => {
      const behind = world[i].clone().addScaledVector(frame.forward, -0.003)
      return builder.vertex(behind, frame.forward, dark, ON_HEAD)
    })
    builder.tri(a, b, c, frame.forward)
  }

  buildMaskStrap(builder, context, world, kept)
  buildAntlers(builder, context, params)

  const { color, color2 } = spec.outfit.mask
  const job: MaskJob = {
    kind: 'mask',
    rect: atlas.regions.mask,
    strap: atlas.regions.maskStrap,
    horn: atlas.regions.maskHorn,
    base: params.base,
    color: color || BARK_REFERENCE,
    color2: color2 || CLOTH_DEFAULT,
    cloth: kept
      .filter(triangle => meanY(triangle) < chinY - 0.02)
      .map(triangle => triangle.map(i => [uv[2 * i], uv[2 * i + 1]])),
  }
  extras.push(job)
}

/** Moves a point forward until it hangs clear of coat, collar and chest. */
function layOnChest({ clearance }: BuildContext, point: Vector3, forward: Vector3): Vector3 {
  if (!clearance) return point
  const { axis } = clearance
  for (let step = 0; step < 50; step++) {
    const [x, z] = [point.x - axis.x, point.z - axis.z]
    const reach = clearance(point.y, Math.atan2(x, z), { dy: 0.012, da: 0.07, margin: 0.006 })
    if (Math.hypot(x, z) >= reach) break
    point.addScaledVector(forward, 0.004)
  }
  return point
}

function faceNormal(points: Vector3[], [a, b, c]: Triangle): Vector3 {
  const ab = points[b].clone().sub(points[a])
  return ab.cross(points[c].clone().sub(points[a]))
}

const middleOf = (points: Vector3[], [a, b, c]: Triangle) =>
  points[a].clone().add(points[b]).add(points[c]).divideScalar(3)

/** Thickness of the bark where its inside shows. */
const THICK = 0.002

/** Smooth where corners meet: those closer than a twentieth of a millimetre share a normal. */
function emitShell(
  builder: MeshBuilder,
  world: Vector3[],
  kept: Triangle[],
  backs: Triangle[],
  uv: ArrayLike<number>,
  { x, y, w, h }: Rect,
): void {
  const place = (p: Vector3) =>
    p
      .toArray()
      .map(n => Math.round(n * 20000))
      .join()
  const normals = new Map<string, Vector3>()
  for (const triangle of kept) {
    const normal = faceNormal(world, triangle)
    for (const i of triangle) {
      const key = place(world[i])
      const sum = normals.get(key)
      if (sum) sum.add(normal)
      else normals.set(key, normal.clone())
    }
  }
  const emit = (triangles: Triangle[], side: 1 | -1) => {
    const emitted = new Map<number, number>()
    for (const i of [...new Set(triangles.flat())].sort((a, b) => a - b)) {
      const normal = normals.get(place(world[i]))!.clone().normalize()
      const at = [x + min(1, max(0, uv[2 * i])) * w, y + min(1, max(0, uv[2 * i + 1])) * h]
      const point = side > 0 ? world[i] : world[i].clone().addScaledVector(normal, -THICK)
      emitted.set(i, builder.vertex(point, normal.multiplyScalar(side), at, ON_HEAD))
    }
    for (const triangle of triangles) {
      const [a, b, c] = triangle.map(i => emitted.get(i)!)
      if (side > 0) builder.tri(a, b, c)
      else builder.tri(a, c, b)
    }
  }
  emit(kept, 1)
  emit(backs, -1)
}

// ------------------------------------------------------------------------------- the face under the mask

const SAMPLE = 0.008

/** Everything that the mask has to clear: skin, the hair that lies flat, the beard. */
export function faceSurfacePoints(
  builder: MeshBuilder,
  { atlas, parts }: { atlas: Atlas; parts: { head: BodySegment } },
): Vector3[] {
  const { head } = parts
  const found: Vector3[] = []
  const infront = (t: number, th: number) => t >= -0.08 && t <= 0.98 && abs(th) <= 1.1

  const spread = (a: Vector3, b: Vector3, c: Vector3) => {
    for (const p of spreadOver(a, b, c, SAMPLE)) {
      const { t, th } = head.project(p)
      if (infront(t, th)) found.push(p)
    }
  }
  const skin = head.meshPositions ?? []
  const triangles = head.meshTris ?? []
  for (let i = 0; i < triangles.length; i += 3) {
    spread(skin[triangles[i]], skin[triangles[i + 1]], skin[triangles[i + 2]])
  }

  const { pos, si, idx, count } = builder
  const { beard, hair } = atlas.regions
  const at = (i: number) => new Vector3().fromArray(pos, 3 * i)
  for (let i = 0; i < count; i++) {
    if (si[4 * i] !== BONE_INDEX.head || !liesIn(builder, i, hair)) continue
    const p = at(i)
    const { t, th, r } = head.project(p)
    // A thick head of hair lies over the mask's edge, not under it.
    const limit = abs(th) < 0.7 && t > 0.6 ? 0.025 : 0.012
    if (infront(t, th) && r - head.skinR(t, th) <= limit) found.push(p)
  }
  // The corners of a moustache lie far apart: what is between them counts, too.
  for (let i = 0; i < idx.length; i += 3) {
    if (si[4 * idx[i]] !== BONE_INDEX.head || !liesIn(builder, idx[i], beard)) continue
    spread(at(idx[i]), at(idx[i + 1]), at(idx[i + 2]))
  }
  return found
}

/** Presses down the hair that would come through the bark. */
function tuckHair(builder: MeshBuilder, { regions }: Atlas, frame: HatFrame, shell: Shell): void {
  const { pos, count } = builder
  const p = new Vector3()
  for (let i = 0; i < count; i++) {
    if (!liesIn(builder, i, regions.hair) && !liesIn(builder, i, regions.hairTail)) continue
    const { x, y, z } = frame.loc(p.fromArray(pos, 3 * i))
    const under = shellHeightAt(shell, x, y).z - MASK_CLEARANCE
    if (under > -Infinity && z > under) p.addScaledVector(frame.forward, under - z).toArray(pos, 3 * i)
  }
}

// ----------------------------------------------------------------------------------------------- strap

/** From one edge of the shell round the back of the head to the other: over the hair, under a hat. */
export function buildMaskStrap(
  builder: MeshBuilder,
  { spec, parts, atlas }: BuildContext,
  world: Vector3[],
  kept: Triangle[],
): void {
  const { head } = parts
  const ends = [...new Set(kept.flat())]
    .map(i => ({ point: world[i], ...head.project(world[i]) }))
    .filter(({ t }) => abs(t - STRAP_T) <= 0.06)
    .sort((a, b) => b.th - a.th)
  const left = ends[0]
  const right = ends[ends.length - 1]
  if (!left || left.th <= right.th) return

  const table = new Float64Array(BINS)
  const lift = (t: number, theta: number, r: number) => {
    if (abs(t - STRAP_T) <= 0.05) table[binOf(theta)] = max(table[binOf(theta)], r)
  }
  aroundHead(builder, head, lift)
  // The corners of the hair lie far apart, and a strap that passed between them would sink in.
  const { pos, idx } = builder
  const level = head.axisPoint(STRAP_T).y
  for (let i = 0; i < idx.length; i += 3) {
    if (!liesIn(builder, idx[i], atlas.regions.hair)) continue
    const [a, b, c] = [0, 1, 2].map(k => new Vector3().fromArray(pos, 3 * idx[i + k]))
    if (min(a.y, b.y, c.y) > level || max(a.y, b.y, c.y) < level) continue
    for (const p of spreadOver(a, b, c, 2 * SAMPLE)) {
      const { t, th, r } = head.project(p)
      lift(t, th, r)
    }
  }
  const reach = (theta: number) =>
    max(
      head.skinR(STRAP_T, theta),
      ...[theta, theta - BESIDE, theta + BESIDE].map(angle => table[binOf(angle)]),
    )
  const from = left.th + 0.35
  const to = right.th + TAU - 0.35
  const centre = head.center(STRAP_T)
  const path = [left.point]
  for (let k = 0; k <= 12; k++) {
    const theta = from + ((to - from) * k) / 12
    path.push(centre.clone().addScaledVector(head.dir(theta), reach(theta) + 0.004))
  }
  path.push(right.point)

  const cell = atlas.regions.maskStrap
  const up = head.axis.clone().multiplyScalar(STRAP_WIDTH / 2)
  const covered = (p: Vector3) => {
    const line = hatLine(spec.outfit.hat.type, head.project(p).th)
    return line !== null && line < STRAP_T
  }
  for (let i = 0; i + 1 < path.length; i++) {
    if (covered(path[i]) && covered(path[i + 1])) continue
    const outward = path[i]
      .clone()
      .add(path[i + 1])
      .multiplyScalar(0.5)
      .sub(centre)
    outward.addScaledVector(head.axis, -outward.dot(head.axis)).normalize()
    const high = cell.y + (i % 2 === 0 ? 0 : cell.h / 2) + 0.5
    const low = high + cell.h / 2 - 1
    const corner = (p: Vector3, side: 1 | -1, x: number) =>
      builder.vertex(p.clone().addScaledVector(up, side), outward, [x, side > 0 ? high : low], ON_HEAD)
    const [x0, x1] = [cell.x + 0.5, cell.x + cell.w - 0.5]
    const a = corner(path[i], -1, x0)
    const b = corner(path[i + 1], -1, x1)
    const c = corner(path[i + 1], 1, x1)
    const d = corner(path[i], 1, x0)
    builder.quad(a, b, c, d, outward)
  }
}
