// Planks and logs, mapped onto the atlases of boards and of log ends. Their length runs along x.

import { Box3, type BufferGeometry, Matrix4, Vector2, Vector3 } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import { QUARTER, SIDES } from '../../accessoires/formes'
import { mapUv } from '../../vegetation/formes'
import { BOARD_COUNT, BOARD_SPAN, boardV } from './atlas-planches'
import { facesGeometry, flatShape, jitter, type Spot, times, vec, Z_AXIS } from './formes'

export type BoardPick = [row: number, u0: number, flipU: boolean, flipV: boolean]

/** A board of the atlas, and a start on it that leaves room for `length`. */
export function pickBoard(R: Generator, length: number): BoardPick {
  return [Math.floor(BOARD_COUNT * R()), R() * Math.max(0, 1 - length / BOARD_SPAN), R() < 0.5, R() < 0.5]
}

/** Lays a random board over a shape without index, the grain along its longest side. */
export function boardUv(geometry: BufferGeometry, R: Generator): BufferGeometry {
  const { position, uv } = geometry.attributes
  const bounds = new Box3().setFromArray(position.array)
  const long = dominantAxis(bounds.getSize(new Vector3()))
  const [row, u0] = [Math.floor(BOARD_COUNT * R()), R()]
  for (let i = 0; i < position.count; i += 3) {
    const [a, b, c] = times(3, k => new Vector3().fromBufferAttribute(position, i + k).sub(bounds.min))
    const dropped = dominantAxis(vec(b).sub(a).cross(vec(c).sub(a)))
    const axes = [0, 1, 2].filter(axis => axis !== dropped)
    const [p, q] = axes[1] === long ? axes.reverse() : axes
    for (const [k, corner] of [a, b, c].entries())
      uv.setXY(
        i + k,
        u0 + corner.getComponent(p) / BOARD_SPAN,
        1 - (row + 0.02 + corner.getComponent(q) / 0.14) / BOARD_COUNT,
      )
  }
  return geometry
}

function dominantAxis(vector: Vector3): number {
  const sizes = vector.toArray().map(Math.abs)
  return sizes.indexOf(Math.max(...sizes))
}

/** Its width along y, its thickness along z, its long edges bevelled by `radius`. */
export function plankGeometry(
  length: number,
  width: number,
  thickness: number,
  radius: number,
  row = 0,
  u0 = 0,
  flipU = false,
  flipV = false,
): BufferGeometry {
  const [c, l] = [width / 2, thickness / 2]
  const b = Math.min(radius, 0.45 * c, 0.45 * l)
  // biome-ignore format: an octagon of (z, y)
  const section = [[l - b, c], [b - l, c], [-l, c - b], [-l, b - c], [b - l, -c], [l - b, -c], [l, b - c], [l, c - b]]
  const [near, far] = SIDES.map(end => section.map(([z, y]) => [(end * length) / 2, y, z]))
  const texel = ([x, y]: number[]) => [
    u0 + (length / 2 + (flipU ? -x : x)) / BOARD_SPAN,
    boardV(row, (c + (flipV ? -y : y)) / width),
  ]
  const sides = times(8, k => [near[k], far[k], far[(k + 1) % 8], near[(k + 1) % 8]])
  return facesGeometry(face => {
    for (const corners of [...sides, near, [far[0], ...far.slice(1).reverse()]])
      face(corners, corners.map(texel))
  })
}

/** A plank that shows a random board. */
export function randomPlank(
  R: Generator,
  length: number,
  width: number,
  thickness: number,
  radius = 0.006,
): BufferGeometry {
  return plankGeometry(length, width, thickness, radius, ...pickBoard(R, length))
}

/** Its width lies towards `up`: a level plank stands on edge unless `up` is level too. */
export function plankBetween(
  a: Spot,
  b: Spot,
  width: number,
  thickness: number,
  R: Generator,
  up: Spot = UP,
  radius = 0.006,
): BufferGeometry {
  const along = vec(b).sub(vec(a))
  const plank = randomPlank(R, along.length(), width, thickness, radius)
  const reference = Math.abs(along.normalize().dot(vec(up))) > 0.98 ? Z_AXIS : up
  const through = vec(along).cross(vec(reference)).normalize()
  return plank.applyMatrix4(
    new Matrix4().makeBasis(along, vec(through).cross(along), through).setPosition(vec(a).lerp(vec(b), 0.5)),
  )
}

/** Planks that face up and together fill a disc. */
export function plankDisc(radius: number, R: Generator, n = 4): BufferGeometry[] {
  return times(n, i => {
    const y0 = radius * ((2 * i) / n - 1) + (i > 0 ? 0.002 : 0)
    const y1 = radius * ((2 * (i + 1)) / n - 1) - (i < n - 1 ? 0.002 : 0)
    const right = times(5, k => lerp(y0, y1, k / 4)).map(
      (y): Point => [Math.sqrt(Math.max(0, radius ** 2 - y * y)), y],
    )
    const left = right
      .filter(([x]) => x > 1e-6)
      .map(([x, y]): Point => [-x, y])
      .reverse()
    const [row, u0] = pickBoard(R, 2 * radius)
    return mapUv(flatShape([...right, ...left]), ({ x, y }) => [
      u0 + (x + radius) / BOARD_SPAN,
      boardV(row, (y - y0) / (y1 - y0)),
    ]).rotateX(-QUARTER)
  })
}

export interface LogOptions {
  /** Sides of the whole log. */
  n?: number
  /** Below 1 it is split: that part of a turn, from the angle `a0`. */
  part?: number
  a0?: number
  /** How far from square the saw went, and how far from round the tree grew. */
  slant?: number
  jit?: number
}

export function logGeometry(
  length: number,
  radius: number,
  R: Generator,
  { n = 9, part = 1, a0 = 0, slant = 0.12, jit = 0.14 }: LogOptions = {},
): { bark: BufferGeometry; split: BufferGeometry | null; caps: BufferGeometry } {
  const whole = part >= 0.999
  const sides = whole ? n : Math.max(2, Math.round(n * part))
  const profile = times(whole ? n : sides + 1, k => {
    const [angle, r] = [a0 + (k / sides) * TAU * (whole ? 1 : part), radius * (1 + (R() - 0.57) * jit)]
    return new Vector2(r * Math.cos(angle), r * Math.sin(angle))
  })
  if (!whole) profile.push(new Vector2())
  const centre = profile.reduce((sum, point) => sum.add(point), new Vector2()).divideScalar(profile.length)
  const edges = profile.map((point, k) => [point, profile[(k + 1) % profile.length]])
  const [near, far] = SIDES.map(side => sawnEnd((side * length) / 2, radius, slant, R))
  const flank = ([p, q]: Vector2[]) => [near.at(p), near.at(q), far.at(q), far.at(p)]

  const bark = facesGeometry(face => {
    let girth = 0
    for (const edge of edges.slice(0, sides)) {
      const [from, to] = [girth, (girth += edge[0].distanceTo(edge[1]))]
      const corners = flank(edge)
      face(
        corners,
        corners.map(([x], k) => [[from, to, to, from][k] / 0.45, x / 0.6]),
      )
    }
  })
  const split = facesGeometry(face => {
    for (const corners of edges.slice(sides).map(flank))
      face(
        corners,
        corners.map(([x], k) => [x / 0.4, [0, 0.5, 0.5, 0][k]]),
      )
  })
  const caps = facesGeometry(face => {
    for (const [p, q] of edges) {
      face([centre, q, p].map(near.at), [centre, q, p].map(near.texel))
      face([centre, p, q].map(far.at), [centre, p, q].map(far.texel))
    }
  })
  return { bark, split: whole ? null : split, caps }
}

/** Where a point of the profile lies on this end, and where in the atlas. */
function sawnEnd(x: number, radius: number, slant: number, R: Generator) {
  const [ty, tz, quadrant, turn] = [jitter(R, slant), jitter(R, slant), Math.floor(4 * R()), TAU * R()]
  const middle = new Vector2(quadrant % 2 ? 0.75 : 0.25, quadrant < 2 ? 0.75 : 0.25)
  return {
    at: (p: Vector2) => [x + p.x * ty + p.y * tz, p.x, p.y],
    texel: (p: Vector2) =>
      p
        .clone()
        .multiplyScalar(0.215 / radius)
        .add(middle)
        .rotateAround(middle, turn)
        .toArray(),
  }
}
