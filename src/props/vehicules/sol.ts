// What cars leave on the ground: two ruts back towards the road they came from, and round a wreck the burnt earth
// and its debris.

import {
  BoxGeometry,
  type BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  IcosahedronGeometry,
  Line3,
  type Matrix4,
  Mesh,
  MeshLambertMaterial,
  MeshStandardMaterial,
  NoColorSpace,
  QuadraticBezierCurve3,
  type Texture,
  Vector3,
} from 'three'
import { fillRect } from '../../shared/canvas'
import { ramp, saturate, TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { surfaceAt } from '../../world/outdoors/roads'
import type { MapItem, MapWorld, ModelInfo } from '../../world/types'
import { displaceVertices, mergeByMaterial } from '../final'
import { canvasTexture } from '../manoir-tex/cache'
import { triangleSoup } from '../vegetation/formes'
import { cylinder, plane, range, SIDES, triangles, unindexed } from './formes'
import { carMaterials, type Settings } from './matieres'
import { tiling } from './textures'

/**
 * `length` stands in when the item gives no number in `traces`. `lift` holds the strip clear of
 * the terrain, and `tread` is the ground that one repeat of the picture covers.
 */
const RUT = { length: 12, steps: 36, halfWidth: 0.15, lift: 0.07, tread: 0.9, behindAxle: 0.2 }
const RUT_COLOUR = [0.06, 0.045, 0.03]
const ROADS = ['chemin', 'route']
/**
 * The grid has 37 by 49 vertices, so 36 by 48 cells. Round the default box of 2 by 5.4 the margin
 * makes it 11.2 by 14.6, and a cell about 0.31 by 0.30. Heights are read at the vertices alone, so
 * larger cells follow the terrain less closely.
 */
const BURN = { margin: 4.6, columns: 37, rows: 49, lift: 0.065, tile: 3, pieces: 150 }
/** A full turn, as the wreck's draws count it. */
const TURN = 6.28

const DEBRIS = {
  verre: {
    color: '#8a9a98',
    roughness: 0.08,
    metalness: 0.3,
    transparent: true,
    opacity: 0.75,
    side: DoubleSide,
  },
  tôle: { color: '#1e1a17', roughness: 0.8, metalness: 0.4, flatShading: true },
  fondu: { color: '#0c0b0a', roughness: 0.35, flatShading: true },
  chrome: { color: '#4a4844', roughness: 0.4, metalness: 0.75, flatShading: true },
  papier: { color: '#3a3128', roughness: 1, side: DoubleSide },
} satisfies Record<string, Settings>
type Bucket = keyof typeof DEBRIS
type Piece = [bucket: Bucket, geometry: BufferGeometry, lift: number]

/**
 * Parallel arrays for one indexed mesh. A vertex takes three numbers in `positions`, four in
 * `colours` and two in `uvs`, and must go into all three together or the rest slip out of step.
 */
interface Stain {
  positions: number[]
  /** With alpha. */
  colours: number[]
  uvs: number[]
  index: number[]
}

const emptyStain = (): Stain => ({ positions: [], colours: [], uvs: [], index: [] })

function addStain(world: MapWorld, stain: Stain, name: string, word: string, map: Texture): void {
  const geometry = triangleSoup(stain.positions)
    .setAttribute('color', new Float32BufferAttribute(stain.colours, 4))
    .setAttribute('uv', new Float32BufferAttribute(stain.uvs, 2))
    .setIndex(stain.index)
  geometry.computeVertexNormals()
  // The stain lies just over the terrain, so the negative offset brings it nearer in the depth
  // test and keeps the two from flickering. It writes no depth, so stains that overlap blend
  // instead of hiding one another.
  const onTop = { depthWrite: false, polygonOffset: true, polygonOffsetFactor: -3, polygonOffsetUnits: -6 }
  const material = carMaterials.named(
    word,
    () =>
      new MeshLambertMaterial({
        map,
        vertexColors: true,
        transparent: true,
        userData: { ps1: true },
        ...onTop,
      }),
  )
  const mesh = Object.assign(new Mesh(geometry, material), { name, receiveShadow: true, renderOrder: 1 })
  mesh.userData.noPick = true
  world.group.add(mesh)
}

// ------------------------------------------------------------------------------------------------- ruts

/** Curves and lengths are those of the map; only the vertices follow the terrain. */
export function tireTracks(world: MapWorld, item: MapItem, { wheels }: ModelInfo, matrix: Matrix4): void {
  if (!wheels) return
  const length = typeof item.traces === 'number' ? item.traces : RUT.length
  // The third column is the model's z axis in the world, which points to the rear. Without its
  // height and its length it is a level direction of length 1, whatever the slope.
  const back = new Vector3().setFromMatrixColumn(matrix, 2).setY(0).normalize()
  const behind = (x: number) => new Vector3(x, 0, wheels.rear + RUT.behindAxle).applyMatrix4(matrix).setY(0)
  const straight = behind(0).addScaledVector(back, length)
  // Both ruts share this end: the nearest point of a road less than `length` from the straight
  // end, or else the straight end itself.
  const end = nearestRoad(world, straight, length) ?? straight
  for (const side of SIDES) {
    const x = (side * wheels.track) / 2
    const wheel = behind(x)
    // `back` turned a quarter on the ground is the model's x axis, so each far end keeps its
    // wheel's side and its distance from the middle.
    const far = new Vector3(back.z, 0, -back.x).multiplyScalar(x).add(end)
    // The control point lies straight behind the wheel, so the rut leaves it in line with the car
    // before it bends to the road. With no road and an end 12 away, it is 6 back on the same line
    // and the rut stays straight.
    const bend = wheel.clone().addScaledVector(back, 0.5 * far.distanceTo(wheel))
    const points = new QuadraticBezierCurve3(far, bend, wheel).getPoints(RUT.steps)
    addStain(world, rut(world, points), 'ornières', 'ornieres', rutTexture())
  }
}

function nearestRoad(world: MapWorld, from: Vector3, within: number): Vector3 | null {
  let nearest: Vector3 | null = null
  for (const { type, kind = '', pts = [] } of world.map.items) {
    if (type !== 'path' || !ROADS.includes(kind)) continue
    const corners = pts.map(([x, z]) => new Vector3(x, 0, z))
    for (let i = 1; i < corners.length; i++) {
      const [a, b] = [corners[i - 1], corners[i]]
      // A segment of no length has no direction to project on, so its corner stands for it.
      // Elsewhere `true` holds the point between the two corners.
      const point = a.equals(b) ? a : new Line3(a, b).closestPointToPoint(from, true, new Vector3())
      if (point.distanceTo(from) < (nearest?.distanceTo(from) ?? within)) nearest = point
    }
  }
  return nearest
}

/** `points` run from the far end, where the rut is gone, to the wheel. */
function rut(world: MapWorld, points: Vector3[]): Stain {
  const stain = emptyStain()
  let run = 0
  for (const [i, point] of points.entries()) {
    // The last point has none after it and borrows the direction of the step before: of the 37
    // points, number 36 uses the step from 35 to 36.
    const from = Math.min(i, RUT.steps - 1)
    const along = points[from + 1].clone().sub(points[from])
    const across = new Vector3(-along.z, 0, along.x).setLength(RUT.halfWidth)
    if (i) run += point.distanceTo(points[i - 1])
    for (const side of SIDES) {
      const { x, z } = point.clone().addScaledVector(across, side)
      stain.positions.push(x, surfaceAt(world, x, z) + RUT.lift, z)
      // Opacity is 0 at the far end, about 0.41 at point 18 and 0.95 at the wheel.
      stain.colours.push(...RUT_COLOUR, 0.95 * (i / RUT.steps) ** 1.2)
      stain.uvs.push((side + 1) / 2, run / RUT.tread)
    }
    const e = 2 * (i - 1)
    // The first point has no row before it to join. For `i` of 1 the triangles are 0-1-2 and
    // 1-3-2.
    if (i) stain.index.push(e, e + 1, e + 2, e + 1, e + 3, e + 2)
  }
  return stain
}

function rutTexture(): Texture {
  const texture = canvasTexture('voiture:ornière', 16, 32, ctx => {
    fillRect(ctx, 'rgba(255,255,255,0.75)', 0, 0, 16, 32)
    for (let y = 0; y < 32; y += 6) {
      fillRect(ctx, '#ffffff', 1, y, 6, 3)
      fillRect(ctx, '#ffffff', 9, y + 3, 6, 3)
    }
  })
  texture.colorSpace = NoColorSpace
  return tiling(texture)
}

// ----------------------------------------------------------------------------------------------- scorch

export function scorch(world: MapWorld, item: MapItem, { box = [2, 5.4] }: ModelInfo, matrix: Matrix4): void {
  // The seed is a hash of the id, so a wreck keeps its debris from one load to the next. Starting
  // from 7, 'x' gives 31 × 7 + 120 = 337; `>>> 0` holds the sum to 32 unsigned bits.
  const random = rng([...(item.id ?? 'x')].reduce((h, c) => (31 * h + c.charCodeAt(0)) >>> 0, 7))
  // Ground and debris draw from one generator in turn, so one draw more or less in `burntGround`
  // changes the pieces that follow.
  addStain(world, burntGround(world, box, matrix, random), 'sol brûlé', 'brûlure', burntGroundTexture())

  const fallen: { bucket: Bucket; geo: BufferGeometry }[] = []
  const drop = (angle: number, gap: number, [bucket, geometry, lift]: Piece) => {
    const place = new Vector3(Math.cos(angle) * (box[0] / 2 + gap), 0, Math.sin(angle) * (box[1] / 2 + gap))
    const { x, z } = place.applyMatrix4(matrix)
    geometry
      .rotateX((random() - 0.5) * 0.25)
      .rotateY(TURN * random())
      .rotateZ((random() - 0.5) * 0.25)
    fallen.push({ bucket, geo: unindexed(geometry.translate(x, surfaceAt(world, x, z) + lift, z)) })
  }
  // The power of 1.6 crowds the pieces near the wreck: a draw of 0.5 gives a gap of about 1.54,
  // where an even spread would give 2.25.
  for (let i = 0; i < BURN.pieces; i++)
    drop(TURN * random(), 0.15 + 4.2 * random() ** 1.6, debrisPiece(random))
  drop(TURN * random(), 1.2 + 1.5 * random(), hubCap(random))

  for (const bucket of Object.keys(DEBRIS) as Bucket[]) {
    const mat = carMaterials.named(`débris:${bucket}`, () => new MeshStandardMaterial(DEBRIS[bucket]))
    const parts = fallen.filter(piece => piece.bucket === bucket).map(({ geo }) => ({ geo, mat }))
    const [mesh] = mergeByMaterial(parts, 'débris').children
    if (!mesh) continue
    const castShadow = bucket !== 'papier' && bucket !== 'verre'
    Object.assign(mesh, { name: `débris ${bucket}`, castShadow, receiveShadow: true }).userData.noPick = true
    world.group.add(mesh)
  }
}

function burntGround(world: MapWorld, [w, l]: [number, number], matrix: Matrix4, random: Generator): Stain {
  const { margin, columns, rows, lift, tile } = BURN
  // Each wave is a phase, a size from 0.4 to 1.3 and a count from 1 to 4. The count must be whole,
  // or the outline would not meet itself after a full turn.
  const waves = range(9).map(() => [TURN * random(), 0.4 + 0.9 * random(), 1 + Math.floor(4 * random())])
  const reach = (angle: number) =>
    waves.reduce((sum, [phase, size, count]) => sum + 0.6 * size * Math.sin(count * angle + phase), 2.7)
  const stain = emptyStain()
  for (const row of range(rows)) {
    for (const column of range(columns)) {
      const u = (w + 2 * margin) * (column / (columns - 1) - 0.5)
      const v = (l + 2 * margin) * (row / (rows - 1) - 0.5)
      // Distance from the box, and 0 over it. With the default one, u = 4 and v = 6.7 lie 3 and 4
      // outside, so the gap is 5.
      const gap = Math.hypot(Math.max(0, Math.abs(u) - w / 2), Math.max(0, Math.abs(v) - l / 2))
      // Before `ramp` the value is 1.25 over the box and 0.25 where the gap equals the reach, give
      // or take 0.15 by chance. The waves can bring the reach down to zero or below, so 0.8 is the
      // least it is divided by.
      const opacity = ramp(1.25 - gap / Math.max(0.8, reach(Math.atan2(v, u))) + 0.3 * (random() - 0.5))
      const light = gap < 0.05 ? 0.3 : 0.35 + 0.65 * saturate(gap / 3.2)
      const { x, z } = new Vector3(u, 0, v).applyMatrix4(matrix)
      stain.positions.push(x, surfaceAt(world, x, z) + lift, z)
      stain.colours.push(light, 0.96 * light, 0.9 * light, 0.97 * opacity)
      // Taken from the world and not from the grid, so the picture keeps its scale whatever the
      // box. It runs past 1 and needs the repeat that `tiling` sets.
      stain.uvs.push(x / tile, z / tile)
      const e = columns * (row - 1) + column - 1
      if (row && column) stain.index.push(e, e + columns, e + 1, e + 1, e + columns, e + columns + 1)
    }
  }
  return stain
}

function debrisPiece(random: Generator): Piece {
  // One draw picks the kind: of 150 pieces, about 57 are glass, 36 sheet, 30 lumps and 27 paper.
  const kind = random()
  if (kind < 0.38) {
    const size = 0.05 + 0.1 * random()
    const second = new Vector3(size, 0, -0.4 * size * random())
    const third = new Vector3(size * random(), 0, -size * (0.6 + 0.6 * random()))
    return ['verre', triangles([[0, 0, 0], second, third]), 0.075]
  }
  if (kind < 0.62) {
    // The three segments along x give the sheet vertices between its ends, which the sine below
    // needs to bend it.
    const sheet = new BoxGeometry(0.1 + 0.4 * random(), 0.008 + 0.012 * random(), 0.06 + 0.25 * random(), 3)
    return ['tôle', displaceVertices(sheet, v => v.setY(v.y + 0.015 * Math.sin(9 * v.x) * random())), 0.075]
  }
  if (kind < 0.82) {
    const lump = new IcosahedronGeometry(0.04 + 0.07 * random(), 1)
    return ['fondu', lump.scale(1 + random(), 0.25 + 0.2 * random(), 1 + 0.6 * random()), 0.07]
  }
  return ['papier', plane(0.06 + 0.1 * random(), 0.05 + 0.08 * random(), '+y'), 0.078]
}

function hubCap(random: Generator): Piece {
  return ['chrome', cylinder([0.19, 0.2], 0.04, 14).rotateZ((random() - 0.5) * 0.3), 0.09]
}

function burntGroundTexture(): Texture {
  const texture = canvasTexture('voiture:sol brûlé', 128, 128, ctx => {
    const random = rng(7741)
    const somewhere = (): [number, number] => [128 * random(), 128 * random()]
    fillRect(ctx, '#1a1714', 0, 0, 128, 128)
    for (let speck = 0; speck < 900; speck++) {
      const v = 14 + 50 * random()
      const colour = `rgba(${v + 8},${v + 4},${v},${0.25 + 0.5 * random()})`
      fillRect(ctx, colour, ...somewhere(), 1 + 3 * random(), 1 + 2 * random())
    }
    for (let flake = 0; flake < 70; flake++) {
      const v = 90 + 60 * random()
      ctx.fillStyle = `rgba(${v},${v - 4},${v - 10},${0.3 + 0.4 * random()})`
      ctx.beginPath()
      ctx.ellipse(...somewhere(), 1 + 4 * random(), 0.6 + 2 * random(), 3 * random(), 0, TAU)
      ctx.fill()
    }
    ctx.strokeStyle = 'rgba(8,6,5,0.8)'
    for (let crack = 0; crack < 60; crack++) {
      const [x, y, angle, length] = [...somewhere(), TURN * random(), 3 + 8 * random()]
      ctx.beginPath()
      ctx.moveTo(x, y)
      ctx.lineTo(x + length * Math.cos(angle), y + length * Math.sin(angle))
      ctx.stroke()
    }
    for (let streak = 0; streak < 40; streak++) {
      const colour = `rgba(${70 + 30 * random()},${45 + 20 * random()},22,0.35)`
      fillRect(ctx, colour, ...somewhere(), 1, 2 + 4 * random())
    }
  })
  return tiling(texture)
}
