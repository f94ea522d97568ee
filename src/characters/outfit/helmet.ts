// The closed helmet of a hazmat suit: a shell around the head, a cape over the shoulders, a respirator, and
// a visor of glass that is a mesh of its own.
import {
  type BufferGeometry,
  type Material,
  MeshStandardMaterial,
  ShaderChunk,
  type Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { clamp, TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { wetSheen } from '../../shared/wet'
import { PART_COLORS } from '../atlas'
import { emitGrid } from '../body/mesh-builder'
import { BONE_INDEX } from '../rig'
import type { BuildContext, BuildStep, HatPart, MeshBuilder, Rect, SkinWeights } from '../types'
import {
  emitBand,
  emitFacet,
  emitFan,
  inflateShell,
  liesIn,
  type Obstacle,
  ON_HEAD,
  rectCentre,
  rectPoint,
  splitRect,
  spreadOver,
  type Uv,
} from './hat-kit'

const { PI, abs, cos, hypot, max, min, round, sin } = Math

/** Azimuths of the shell's columns, symmetric about the face. */
const HELMET_ANGLES = [0, 27, 55, 85, 120, 150, 180, 210, 240, 275, 305, 333]
/**
 * Rings are stored without a repeated last point, so neighbours are looked up modulo this number.
 */
const COLUMNS = HELMET_ANGLES.length
/** Heights of the shell's rings on the head: 0 at the neck joint, 1 at the crown. */
const HELMET_RINGS = [0.03, 0.11, 0.31, 0.5, 0.68, 0.84, 0.95]
/** How far rings 1 to 6 stand off the bare head, in front and behind. */
const HELMET_OFFSETS = [
  [0.03, 0.022],
  [0.035, 0.03],
  [0.04, 0.034],
  [0.035, 0.036],
  [0.032, 0.034],
  [0.026, 0.028],
]
/** How far the rows of the cape hang below the shell; 45 % less over the shoulders. */
const HELMET_SKIRT_DROPS = [0.03, 0.06, 0.09]
/**
 * Ring indices of the window's lower edge, middle and upper edge; `isWindow` and the frame in
 * `helmetParts` spell out the same rings and must change with them.
 */
const HELMET_VISOR_ROWS = [2, 3, 4]
/**
 * Ordered from -55 to 55 degrees across the face, which is why the list wraps from column 11 to 0.
 * Five columns enclose four facets.
 */
const HELMET_VISOR_COLUMNS = [10, 11, 0, 1, 2]
/**
 * Thickness of the shell in metres, by which the inner skin is set back from the outer one.
 */
const WALL = 0.003

const { head: HEAD, spine: SPINE } = BONE_INDEX
/**
 * Full weight on the spine, shared by the cape's lowest row and its underside so that the hem
 * can't come apart when the head turns.
 */
const ON_SPINE: SkinWeights = [[SPINE, 1]]
/** The cape lies on the shoulders and only follows the head where it is sewn on. */
const SKIRT_WEIGHTS: SkinWeights[] = [
  ON_HEAD,
  [
    [HEAD, 0.67],
    [SPINE, 0.33],
  ],
  [
    [HEAD, 0.33],
    [SPINE, 0.67],
  ],
  ON_SPINE,
]

/** The last of the visor's columns ends the window. */
const isWindow = (k: number, j: number) =>
  (k === 2 || k === 3) && HELMET_VISOR_COLUMNS.slice(0, -1).includes(j)

/** Around the atlas from the back of the head; the face lies in the middle. */
const turnOf = (j: number) => ((HELMET_ANGLES[j] + 180) % 360) / 360
/** Both sides of a column of facets: past the seam the second one ends at 1. */
const turnsOf = (j: number): [number, number] => {
  // Column 5 at 150 degrees starts at 330/360, about 0.917, while column 6 at 180 degrees maps to
  // 0. Left as it is, that facet would run backwards across the whole texture.
  const from = turnOf(j)
  const to = turnOf((j + 1) % COLUMNS)
  return [from, to < from ? 1 : to]
}
/**
 * Ring 0 lies at 1 and ring 6 at 1/7; the last seventh is left to the triangles that meet at the
 * apex.
 */
const heightOf = (k: number) => 1 - k / 7

/**
 * Shapes the rings, pushes them clear of the head, takes normals from the result, and then hands
 * both to the shell, the cape, the visor and the respirator, which therefore share their seam
 * points exactly. Does nothing for another type of hat.
 */
export const buildHazmatHelmet: BuildStep = (builder, context, extras) => {
  const { hat } = context.spec.outfit
  if (hat.type !== 'hazmat') return
  const { head } = context.parts
  const { axis } = head
  const centre = head.center(0.6)
  const rects = splitRect(context.atlas.regions.hat, {
    shell: [0, 0, 1, 0.62],
    lining: [0, 0.62, 0.5, 0.74],
    edge: [0.5, 0.62, 0.75, 0.74],
    resp: [0.75, 0.62, 1, 0.74],
    cart: [0, 0.74, 0.5, 0.87],
    band: [0.5, 0.74, 1, 0.87],
    valve: [0, 0.87, 0.5, 1],
    skirt: [0.5, 0.87, 1, 1],
  })

  const angles = HELMET_ANGLES.map(a => (a * PI) / 180)
  const rings = HELMET_RINGS.map((t, k) =>
    angles.map(theta => {
      // The neck ring leaves `clothed` at its default, unlike the others, which are measured from
      // the bare head.
      if (k === 0) return head.point(t, theta, { extra: 0.012 })
      const [front, back] = HELMET_OFFSETS[k - 1]
      // Blends by the cosine of the azimuth: the first number at the face, the second at the back,
      // their mean at 90 degrees. Ring 2 gets 0.035, 0.03 and 0.0325 there.
      const extra = back + ((front - back) * (1 + cos(theta))) / 2
      return head.point(t, theta, { clothed: false, extra })
    }),
  )
  const apex = head.axisPoint(head.profile.t1).addScaledVector(axis, 0.024)
  // Ring 0 is held back, so the neck keeps its fit. The slice holds the same points as `rings`,
  // not copies of them, and the normals have to wait until this is done.
  inflateShell(centre, rings.slice(1), apex, helmetObstacles(builder, context))

  // Smooth normals from the neighbours on either side and the rings above and below. The apex
  // stands in above the last ring, and ring 0 serves as its own lower neighbour.
  const normals = rings.map((ring, k) => {
    const middle = head.axisPoint(HELMET_RINGS[k])
    return ring.map((p, j) => {
      const along = ring[(j + 1) % COLUMNS].clone().sub(ring[(j + COLUMNS - 1) % COLUMNS])
      const up = (rings[k + 1]?.[j] ?? apex).clone().sub(rings[max(0, k - 1)][j])
      // The order of the cross product needn't be known: the result is flipped if it points
      // towards the head's axis.
      return turned(along.cross(up), p.clone().sub(middle)).normalize()
    })
  })

  emitShell(builder, rings, normals, apex, axis, rects)
  emitSkirt(builder, context, rings[0], normals[0], rects)
  emitVisor(builder, context, rings, normals, rects.edge)
  emitRespirator(
    builder,
    rings[1][0].clone().lerp(rings[2][0], 0.45),
    normals[1][0].clone().lerp(normals[2][0], 0.45).addScaledVector(axis, -0.15).normalize(),
    head.dir(PI / 2),
    rects,
  )
  extras.push({ kind: 'hatParts', parts: helmetParts(rects, hat.color, hat.color2) })
}

/** All that the shell must pass outside of: the face, the hair, the beard. */
export function helmetObstacles(builder: MeshBuilder, { parts, atlas }: BuildContext): Obstacle[] {
  const { head } = parts
  const obstacles: Obstacle[] = []
  // Points below 0.06 on the head's axis are dropped, as the shell is pushed out from ring 1
  // upwards. In front of the face the margin grows to 12 mm: 0.95 radians is about 54 degrees, and
  // the heights 0.24 to 0.74 take in the window's 0.31 to 0.68.
  const add = (point: Vector3, margin: number) => {
    const { t, th } = head.project(point)
    if (t < 0.06) return
    const onFace = abs(th) < 0.95 && t > 0.24 && t < 0.74
    obstacles.push({ point, margin: onFace ? 0.012 : margin })
  }

  const points = head.meshPositions ?? []
  // Without positions the indices would lead nowhere, so they are ignored too and the hair and
  // beard remain as obstacles.
  const triangles = points.length > 0 ? (head.meshTris ?? []) : []
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [points[triangles[i]], points[triangles[i + 1]], points[triangles[i + 2]]]
    // Corners alone would leave the middle of a large triangle free to poke through, so points are
    // spread over its surface as well.
    for (const point of spreadOver(a, b, c, 0.01)) add(point, 0.005)
  }

  const { pos, si } = builder
  const { regions } = atlas
  // Sees what earlier steps have put into the builder; hair and beard have to be built before the
  // helmet.
  for (let i = 0; i < builder.count; i++) {
    // There are four bone slots per vertex, and the first one decides whether it counts as part of
    // the head.
    if (si[4 * i] !== HEAD) continue
    if (![regions.beard, regions.hair, regions.hairTail].some(region => liesIn(builder, i, region))) continue
    add(new Vector3(pos[3 * i], pos[3 * i + 1], pos[3 * i + 2]), 0.004)
  }
  return obstacles
}

/**
 * Flips the vector in place, so pass one that nobody else holds.
 */
function turned(normal: Vector3, facing: Vector3): Vector3 {
  return normal.dot(facing) < 0 ? normal.negate() : normal
}

/** A smooth triangle or quad. */
function emitSmooth(
  builder: MeshBuilder,
  points: Vector3[],
  normals: Vector3[],
  uvs: Uv[],
  weights: SkinWeights[],
): void {
  // With three points `d` stays undefined, and that picks the triangle below. Weights beyond the
  // number of points are ignored, so a list of four serves both shapes.
  const [a, b, c, d] = points.map((p, i) =>
    builder.vertex(p, normals[i], uvs[i], weights[i], PART_COLORS.extra),
  )
  // The sum of three corner normals says which side is the front, so winding and shading agree.
  const facing = normals[0].clone().add(normals[1]).add(normals[2])
  if (d === undefined) builder.tri(a, b, c, facing)
  else builder.quad(a, b, c, d, facing)
}

function emitShell(
  builder: MeshBuilder,
  rings: Vector3[][],
  normals: Vector3[][],
  apex: Vector3,
  axis: Vector3,
  rects: Record<'shell' | 'lining', Rect>,
): void {
  const weights = [ON_HEAD, ON_HEAD, ON_HEAD, ON_HEAD]
  const lining = rectCentre(rects.lining)
  // Emits a facet and its lining. The wall has two skins because one looks into the helmet through
  // the window and from below.
  const both = (points: Vector3[], normal: Vector3[], uvs: Uv[], inner: Vector3[]) => {
    emitSmooth(builder, points, normal, uvs, weights)
    // Cloned first: neighbouring facets share these normals, and negating them in place would turn
    // the shell's shading inside out.
    const reversed = normal.map(n => n.clone().negate())
    emitSmooth(builder, inner, reversed, [lining, lining, lining, lining], weights)
  }
  const last = rings.length - 1
  for (let j = 0; j < COLUMNS; j++) {
    const next = (j + 1) % COLUMNS
    const [u0, u1] = turnsOf(j)
    for (let k = 0; k < last; k++) {
      // Leaves out both skins, and the glass and its rim fill the hole.
      if (isWindow(k, j)) continue
      const corners = [
        [k, j],
        [k, next],
        [k + 1, next],
        [k + 1, j],
      ]
      const points = corners.map(([r, i]) => rings[r][i])
      const normal = corners.map(([r, i]) => normals[r][i])
      const uvs = [u0, u1, u1, u0].map((u, i) => rectPoint(rects.shell, u, heightOf(corners[i][0])))
      both(
        points,
        normal,
        uvs,
        points.map((p, i) => p.clone().addScaledVector(normal[i], -WALL)),
      )
    }
    // The crown closes with triangles. The apex takes the texture turn halfway between its two
    // columns, since it belongs to no single one.
    const points = [rings[last][j], rings[last][next], apex]
    both(
      points,
      [normals[last][j], normals[last][next], axis],
      [
        rectPoint(rects.shell, u0, heightOf(last)),
        rectPoint(rects.shell, u1, heightOf(last)),
        rectPoint(rects.shell, (u0 + u1) / 2, 0),
      ],
      points.map(p => p.clone().addScaledVector(axis, -WALL)),
    )
  }
}

/** The cape: it falls from the shell and lies on whatever the shoulders wear. */
function emitSkirt(
  builder: MeshBuilder,
  { parts, clearance }: BuildContext,
  top: Vector3[],
  topNormals: Vector3[],
  rects: Record<'skirt' | 'lining', Rect>,
): void {
  const { head } = parts
  // Only x and z are read. The clearance measures from its own axis, so radii must be taken from
  // that axis too if there is one.
  const axis = clearance?.axis ?? head.axisPoint(0)
  const away = (p: Vector3) => hypot(p.x - axis.x, p.z - axis.z)
  const angles = HELMET_ANGLES.map(a => (a * PI) / 180)
  const at = (theta: number, radius: number, y: number) =>
    new Vector3(axis.x + radius * sin(theta), y, axis.z + radius * cos(theta))
  // How far the body reaches at this height and azimuth, whichever of trunk and neck is larger.
  // Without a clearance the answer is 0, and the cape then simply widens by 4 mm per row.
  const body = (y: number, theta: number, dy: number, margin: number) => {
    if (!clearance) return 0
    const window = { dy, da: PI / 12, margin }
    return max(clearance.trunk(y, theta, window), clearance.neck(y, theta, window))
  }

  const rows = [top]
  for (const drop of HELMET_SKIRT_DROPS) {
    const above = rows[rows.length - 1]
    // In front the last row hangs the full 90 mm, at 85 degrees only about 50, because the
    // shoulders rise to meet it.
    const heights = angles.map((theta, j) => top[j].y - drop * (1 - 0.45 * abs(sin(theta))))
    // Each row stands clear of the body and at least 4 mm outside the row above. The outer `min`
    // has the last word here: no more than 90 mm beyond the top edge.
    let radii = angles.map((theta, j) =>
      min(away(top[j]) + 0.09, max(body(heights[j], theta, 0.012, 0.012), away(above[j]) + 0.004)),
    )
    // Fills in hollows between columns without pulling a point inwards: 0.10 between two
    // neighbours of 0.13 becomes 0.126. Reading from `from` keeps a pass independent of the order
    // of the columns.
    for (let pass = 0; pass < 2; pass++) {
      const from = radii
      radii = from.map((r, j) =>
        max(r, (from[(j + COLUMNS - 1) % COLUMNS] + from[(j + 1) % COLUMNS]) / 2 - 0.004),
      )
    }
    rows.push(angles.map((theta, j) => at(theta, radii[j], heights[j])))
  }

  const last = rows.length - 1
  const normals = rows.map((row, k) =>
    row.map((p, j) => {
      const along = row[(j + 1) % COLUMNS].clone().sub(row[(j + COLUMNS - 1) % COLUMNS])
      // The rows run downwards, so the upper neighbour comes first; the ends use themselves in
      // place of a missing row.
      const up = rows[max(0, k - 1)][j].clone().sub(rows[min(last, k + 1)][j])
      const outward = new Vector3(p.x - axis.x, 0, p.z - axis.z)
      const normal = turned(along.cross(up), outward).normalize()
      // The top row is averaged with the shell's normals, which softens the crease where the cape
      // is sewn on.
      return k === 0 ? normal.add(topNormals[j]).normalize() : normal
    }),
  )
  const down = head.axis.clone().negate()
  const downs = [down, down, down, down]
  const lining = rectCentre(rects.lining)
  const spine = [ON_SPINE, ON_SPINE, ON_SPINE, ON_SPINE]
  // The inner edge of the hem lies 4 mm lower and 1 mm off the body. Where the body gives 0 it
  // falls back to 12 mm inside the hem. The result stays between 2 cm and the hem's own radius.
  const inner = rows[last].map((p, j) => {
    const y = p.y - 0.004
    const radius = body(y, angles[j], 0.006, 0.001) || away(p) - 0.012
    // Where the cape ends in the shoulder, its underside must not stand out past it.
    return at(angles[j], clamp(radius, 0.02, away(p)), y)
  })
  for (let j = 0; j < COLUMNS; j++) {
    const next = (j + 1) % COLUMNS
    const [u0, u1] = turnsOf(j)
    // Row k takes its weights from SKIRT_WEIGHTS[k], so a further drop needs a further entry there
    // and another divisor than 3 for the texture.
    for (let k = 0; k < last; k++) {
      emitSmooth(
        builder,
        [rows[k][j], rows[k][next], rows[k + 1][next], rows[k + 1][j]],
        [normals[k][j], normals[k][next], normals[k + 1][next], normals[k + 1][j]],
        [
          rectPoint(rects.skirt, u0, k / 3),
          rectPoint(rects.skirt, u1, k / 3),
          rectPoint(rects.skirt, u1, (k + 1) / 3),
          rectPoint(rects.skirt, u0, (k + 1) / 3),
        ],
        [SKIRT_WEIGHTS[k], SKIRT_WEIGHTS[k], SKIRT_WEIGHTS[k + 1], SKIRT_WEIGHTS[k + 1]],
      )
    }
    const under = [rows[last][j], rows[last][next], inner[next], inner[j]]
    emitSmooth(builder, under, downs, [lining, lining, lining, lining], spine)
  }
}

/** The glass, set back in its frame, and the rubber rim between the two. */
function emitVisor(
  builder: MeshBuilder,
  { glass }: BuildContext,
  rings: Vector3[][],
  normals: Vector3[][],
  edge: Rect,
): void {
  const shell = HELMET_VISOR_ROWS.map(k => HELMET_VISOR_COLUMNS.map(j => rings[k][j]))
  const outward = HELMET_VISOR_ROWS.map(k => HELMET_VISOR_COLUMNS.map(j => normals[k][j]))
  // Set back 4 mm along the shell's normals, so the pane keeps the curve of the opening.
  const pane = shell.map((row, r) => row.map((p, i) => p.clone().addScaledVector(outward[r][i], -0.004)))
  // The glass goes to a builder of its own. Without one the pane is left out, while the rim is
  // still built.
  if (glass) {
    emitGrid(glass, {
      rows: pane,
      rect: { x: 0, y: 0, w: 1, h: 1 },
      weights: () => ON_HEAD,
      outward: (r, i) => outward[r][i],
    })
  }
  // Twelve grid points in one loop: along the lower edge, up one side, back along the upper edge
  // and down the other. The modulo below joins the last to the first.
  const border = [...[0, 1, 2, 3, 4].map(i => [0, i]), [1, 4], ...[4, 3, 2, 1, 0].map(i => [2, i]), [1, 0]]
  const uv = rectCentre(edge)
  border.forEach(([r, i], n) => {
    const [s, m] = border[(n + 1) % border.length]
    // The rim faces the middle of the pane, since it is seen through the opening.
    const inward = pane[1][2].clone().sub(shell[r][i])
    emitFacet(builder, [shell[r][i], shell[s][m], pane[s][m], pane[r][i]], [uv, uv, uv, uv], inward)
  })
}

function emitRespirator(
  builder: MeshBuilder,
  base: Vector3,
  forward: Vector3,
  headSide: Vector3,
  rects: Record<'resp' | 'valve' | 'cart' | 'band', Rect>,
): void {
  // Takes out the part that lies along `forward`, which is tipped downwards and not quite square
  // to the head's side. The cross product then gives an upward axis at right angles to both.
  const side = headSide.clone().addScaledVector(forward, -headSide.dot(forward)).normalize()
  const up = new Vector3().crossVectors(forward, side)
  const uv = {
    resp: rectCentre(rects.resp),
    valve: rectCentre(rects.valve),
    cart: rectCentre(rects.cart),
    band: rectCentre(rects.band),
  }
  // Starts 6 mm behind the surface, so that the shell's curve leaves no gap around the flat base.
  const seat = base.clone().addScaledVector(forward, -0.006)
  const body = emitFrustum(
    builder,
    seat,
    forward,
    side,
    up,
    [0.042, 0.03],
    [0.024, 0.018],
    0.034,
    8,
    uv.resp,
    uv.resp,
  )
  const valve = body.tip.clone().addScaledVector(forward, -0.002)
  emitFrustum(builder, valve, forward, side, up, [0.012, 0.012], [0.011, 0.011], 0.009, 6, uv.valve, uv.valve)
  // The two cartridges mirror each other: `s` changes the sign of both the sideways direction and
  // the sideways position.
  for (const s of [-1, 1]) {
    const out = new Vector3()
      .addScaledVector(forward, 0.45)
      .addScaledVector(side, 0.85 * s)
      .addScaledVector(up, -0.15)
      .normalize()
    const from = base
      .clone()
      .addScaledVector(forward, 0.012)
      .addScaledVector(side, 0.036 * s)
      .addScaledVector(up, -0.004)
    // Makes `up` square to the cartridge's own axis, which leans outwards and slightly down;
    // without this the round ends would be sheared.
    const u = up.clone().addScaledVector(out, -up.dot(out)).normalize()
    const v = new Vector3().crossVectors(out, u)
    const R = 0.024
    // Passing null leaves the far end open, because the coloured band carries on from `tip` and
    // closes it.
    const { low, tip } = emitFrustum(builder, from, out, u, v, [R, R], [R, R], 0.014, 6, uv.cart, null)
    // From the other side one looks at its back.
    emitFan(
      builder,
      low,
      from,
      () => uv.cart,
      () => out.clone().negate(),
    )
    emitFrustum(builder, tip, out, u, v, [R, R], [0.96 * R, 0.96 * R], 0.007, 6, uv.band, uv.cart)
  }
}

/** A cone's stump or a cylinder along an axis, open at the bottom; `endUv` closes the top. */
export function emitFrustum(
  builder: MeshBuilder,
  base: Vector3,
  axis: Vector3,
  side: Vector3,
  up: Vector3,
  lowRadii: readonly [number, number],
  highRadii: readonly [number, number],
  length: number,
  segments: number,
  sideUv: Uv,
  endUv: Uv | null,
): { low: Vector3[]; high: Vector3[]; tip: Vector3 } {
  // An ellipse with the first radius along `side` and the second along `up`. The first point isn't
  // repeated at the end.
  const ring = ([a, b]: readonly [number, number], offset: number) =>
    Array.from({ length: segments }, (_, c) => {
      const angle = (TAU * c) / segments
      return base
        .clone()
        .addScaledVector(axis, offset)
        .addScaledVector(side, a * cos(angle))
        .addScaledVector(up, b * sin(angle))
    })
  const low = ring(lowRadii, 0)
  const high = ring(highRadii, length)
  const tip = base.clone().addScaledVector(axis, length)
  // The middle of a lower edge seen from the base. The slope of the side is ignored, as the
  // direction merely has to tell outside from inside.
  const outward = (c: number) =>
    low[c]
      .clone()
      .add(low[(c + 1) % segments])
      .multiplyScalar(0.5)
      .sub(base)
  emitBand(builder, low, high, () => sideUv, outward)
  if (endUv) {
    emitFan(
      builder,
      high,
      tip,
      () => endUv,
      () => axis,
    )
  }
  return { low, high, tip }
}

// ------------------------------------------------------------------------------------------------- paint

/** A cut-out of a rectangle, by shares; never thinner than a pixel. */
export function subRect(
  { x, y, w, h }: Rect,
  left: number,
  top: number,
  right: number,
  bottom: number,
): Rect {
  // Edges are rounded, not widths, so two cuts that meet at the same share meet at the same pixel.
  // In a rectangle 100 wide at 0, shares 0.333 to 0.667 give x 33 and width 34.
  const x0 = round(x + w * left)
  const y0 = round(y + h * top)
  return {
    x: x0,
    y: y0,
    w: max(1, round(x + w * right) - x0),
    h: max(1, round(y + h * bottom) - y0),
  }
}

function helmetParts(
  rects: Record<'shell' | 'lining' | 'edge' | 'resp' | 'cart' | 'band' | 'valve' | 'skirt', Rect>,
  color: string,
  color2: string,
): HatPart[] {
  // Columns 10 and 2 are the sides of the window, at 125/360 and 235/360; rings 4 and 2 are its
  // top and bottom, at 3/7 and 5/7 of the height.
  const left = turnOf(10)
  const right = turnOf(2)
  const top = heightOf(4)
  const bottom = heightOf(2)
  // The frame reaches a texel into the window, where nothing is drawn: no line of the shell shows there.
  const px = 1 / rects.shell.w
  const py = 1 / rects.shell.h
  // Cut from the shell's own rectangle, so these pieces colour the shell and add no geometry. Keep
  // them behind the shell's entry, which covers the whole of that rectangle.
  const rubber = (...box: [number, number, number, number]): HatPart => ({
    rect: subRect(rects.shell, ...box),
    color: color2,
    finish: 'rubber',
  })
  return [
    { rect: rects.shell, color },
    // The seal at the neck, the frame of the window, the piece over the chin.
    rubber(0, heightOf(0) - 0.06, 1, 1),
    rubber(left - 0.022, top - 0.05, right + 0.022, top + py),
    rubber(left - 0.022, bottom - py, right + 0.022, bottom + 0.05),
    rubber(left - 0.022, top, left + px, bottom),
    rubber(right - px, top, right + 0.022, bottom),
    rubber(left - 0.03, bottom, right + 0.03, heightOf(1) + 0.02),
    { rect: rects.lining, color, dark: 0.55, finish: 'matte' },
    { rect: rects.edge, color: color2, finish: 'rubber' },
    { rect: rects.resp, color: color2, finish: 'rubber' },
    { rect: rects.cart, color: '#3a3b3f', finish: 'plastic' },
    { rect: rects.band, color: '#b8337a', finish: 'plastic' },
    { rect: rects.valve, color: color2, dark: -0.18, finish: 'rubber' },
    { rect: rects.skirt, color },
  ]
}

// ------------------------------------------------------------------------------------------------- glass

const GLASS_OPACITY = 0.12

/** Nearly clear glass whose glints stay as bright as on a solid. */
const GLASS_PATCH: ShaderPatch = {
  name: 'visiere',
  fragment: {
    before: {
      opaque_fragment:
        'outgoingLight = totalDiffuse * diffuseColor.a + totalSpecular + totalEmissiveRadiance;',
    },
  },
  // Removes the stock premultiply step, which would multiply by alpha a second time and dim the
  // glints that the patch above leaves at full strength.
  rewrite: shader => {
    // The colour is multiplied by its alpha already, so the fog that comes over it must be too.
    const fog = ShaderChunk.fog_fragment.replaceAll('fogColor', 'fogColor * gl_FragColor.a')
    // The fog text is given as a function, so that a dollar sign in it can't be read as a
    // replacement pattern.
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <premultiplied_alpha_fragment>', '')
      .replace('#include <fog_fragment>', () => fog)
  },
}

export function visorGlassMaterial(): MeshStandardMaterial {
  // Writes no depth, so the glass can't hide what is drawn behind it later. `premultipliedAlpha`
  // makes the blending match the colour that the patched shader puts out.
  const material = new MeshStandardMaterial({
    name: 'visière (verre)',
    color: '#d2e6df',
    roughness: 0.05,
    metalness: 0,
    transparent: true,
    opacity: GLASS_OPACITY,
    depthWrite: false,
    premultipliedAlpha: true,
    envMapIntensity: 1.2,
  })
  return wetSheen(addPatch(material, GLASS_PATCH))
}

/** The visor as a mesh on the body's skeleton; it fades with the body. */
export function visorMesh(
  geometry: BufferGeometry,
  body: SkinnedMesh<BufferGeometry, Material>,
  skeleton: Skeleton,
): SkinnedMesh<BufferGeometry, Material> {
  // Changes the geometry that was passed in. The glass takes its colour from the material, so the
  // vertex colours aren't needed.
  geometry.deleteAttribute('color')
  // A material for each visor, since its opacity is rewritten to follow one particular body.
  const material = visorGlassMaterial()
  const mesh = new SkinnedMesh<BufferGeometry, Material>(geometry, material)
  mesh.name = 'visière'
  // Without culling, no bounding volume has to keep up with the pose.
  mesh.frustumCulled = false
  mesh.receiveShadow = false
  // Callers switch shadows on for every mesh of a person: glass throws none all the same.
  Object.defineProperty(mesh, 'castShadow', { get: () => false, set: () => {} })
  mesh.userData.src = geometry
  // Uses the body's bind matrix, so both meshes deform alike and the pane stays in its frame.
  mesh.bind(skeleton, body.bindMatrix)
  // Reads the body's material at each draw, so a later change or swap is picked up. A body fading
  // at 0.5 gives the glass 0.06; the opacity of an opaque body is ignored.
  mesh.onBeforeRender = () => {
    const { transparent, opacity = 1 } = body.material
    material.opacity = GLASS_OPACITY * (transparent ? opacity : 1)
  }
  return mesh
}
