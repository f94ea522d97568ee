// The pieces of a log palisade, whole and broken. A section runs along x; its rails are behind, at −z.
import {
  type BufferGeometry,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  Euler,
  type Material,
  Matrix4,
  MeshStandardMaterial,
  PlaneGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { barkTex, brokenWoodTex } from '../../world/textures/textures'
import { bakeVertexShade, displaceVertices, finalMaterial, outdoorRoughMaterial } from '../final'
import type { Part, ShadeOptions } from '../types'
import { mapUv, triangleSoup } from '../vegetation/formes'

/**
 * Eight posts at 0.25 fill a section from -1 to 1, with their axes from -0.875 to 0.875.
 */
export const PALISADE_POSTS = 8
export const POST_SPACING = 0.25
export const RAIL_HEIGHTS = [0.75, 2.25] as const
/** Where the rails and their lashings lie across the section. */
export const RAIL_Z = -0.1
export const LASHING_Z = -0.06
export const PAINTED_POST = 2
const SAWN_POST = 5
/**
 * Shafts and end caps must have the same number of sides, or a cap's rim wouldn't meet the log's.
 */
const SIDES = 7

export interface PalisadeMaterials {
  bark: Material
  cut: Material
  rope: Material
  paint: Material
}

export interface Post {
  k: number
  x: number
  r: number
  /** Height of the shaft, and of the point on it. */
  h: number
  tip: number
  /** Turns about z and about x. */
  lean: number
  tilt: number
  dz: number
}

export interface PostOptions {
  /** How jagged its top and its foot are broken; 0 is whole. */
  top?: number
  low?: number
  /** Closes the foot of a post that is broken at the top. */
  foot?: boolean
  seed?: number
  /** With few sides, and straight. */
  far?: boolean
}

export function palisadeMaterials(): PalisadeMaterials {
  return {
    bark: finalMaterial('final:bark:palissade', () => outdoorRoughMaterial(barkTex('pin'), { bumpScale: 7 })),
    cut: finalMaterial('final:wood:palissade', () => outdoorRoughMaterial(brokenWoodTex(), { bumpScale: 4 })),
    rope: finalMaterial('final:palissade:corde', () =>
      outdoorRoughMaterial(null, { color: '#8a7a56', roughness: 1 }),
    ),
    paint: finalMaterial(
      'final:palissade:peinture',
      () =>
        new MeshStandardMaterial({
          color: '#7a1410',
          roughness: 0.8,
          polygonOffset: true,
          polygonOffsetFactor: -2,
        }),
    ),
  }
}

/**
 * The seed is fixed, so each call gives the same eight posts in new objects. `paintMarks` and the
 * rebuilding of crushed sections rely on this to find the posts where the whole section has them.
 */
export function palisadePostLayout(): Post[] {
  const random = rng(4401)
  return Array.from({ length: PALISADE_POSTS }, (_, k) => {
    const r = 0.105 + 0.02 * random()
    const h = k === SAWN_POST ? 2.1 + 0.3 * random() : 2.75 + 0.35 * random()
    // Drawn for the sawn post too, though it has no use for it, so that the draws of the posts
    // after it don't shift.
    const point = 0.32 + 0.1 * random()
    const [lean, tilt, dz] = [0.04, 0.03, 0.04].map(range => (random() - 0.5) * range)
    return { k, x: -0.875 + k * POST_SPACING, r, h, tip: k === SAWN_POST ? 0 : point, lean, tilt, dz }
  })
}

/**
 * The turns are about the foot, which stays on the ground line while the top moves.
 */
export function postMatrix(post: Post, tilt = post.tilt, lean = post.lean): Matrix4 {
  return new Matrix4().makeRotationFromEuler(new Euler(tilt, 0, lean)).setPosition(post.x, 0, post.dz)
}

export function at(x: number, y: number, z: number): Matrix4 {
  return new Matrix4().makeTranslation(x, y, z)
}

/**
 * Shading uses heights in the piece's own space, so it must be baked before `transformed` moves
 * the piece. The options may replace the usual range of 0 to 3.
 */
function shaded(geometry: BufferGeometry, mat: Material, options: ShadeOptions): Part {
  return { geo: bakeVertexShade(geometry, { y0: 0, y1: 3, ...options }), mat }
}

/**
 * Changes the geometries themselves and returns the same array, so a second call moves the pieces
 * once more.
 */
export function transformed(parts: Part[], matrix: Matrix4): Part[] {
  for (const { geo } of parts) geo.applyMatrix4(matrix)
  return parts
}

/** How far a break stands out at each angle round the log. */
export function breakProfile(seed: number, amplitude: number): (angle: number) => number {
  const random = rng(seed)
  // The frequencies are whole numbers, so the curve closes after a full turn without a step. It
  // stays within 1.1 times the amplitude, and an amplitude of 0 gives a flat break.
  const [p1, p2, p3] = [random() * TAU, random() * TAU, random() * TAU]
  return a =>
    amplitude * (0.55 * Math.sin(2 * a + p1) + 0.3 * Math.sin(3 * a + p2) + 0.25 * Math.sin(5 * a + p3))
}

/**
 * Starts at +z and turns towards +x as three's cylinders do, so the rim falls on the shaft's
 * corners. `upward` swaps the order of the rim points and so the side that the triangles face.
 */
export function logEndCap(radius: number, y: number, upward: boolean): BufferGeometry {
  const rim = (i: number) => [radius * Math.sin((i / SIDES) * TAU), y, radius * Math.cos((i / SIDES) * TAU)]
  const fan = Array.from({ length: SIDES }, (_, i) => [
    0,
    y,
    0,
    ...rim(upward ? i : i + 1),
    ...rim(upward ? i + 1 : i),
  ])
  return mapUv(triangleSoup(fan.flat()), v => [0.5 + (0.2 * v.x) / radius, 0.5 + (0.2 * v.z) / radius])
}

/** A log is never quite straight: how far its axis is off in x at a height. */
function crook(k: number, y: number): number {
  return 0.012 * Math.sin(1.7 * y + k)
}

/**
 * Builds the log upright with its foot at 0, then moves all its pieces by `matrix`. The shaft
 * comes first, then its upper end (a break, a point with a collar, or a flat sawn disc), then its
 * foot. A break takes precedence over `tip`. An unbroken foot is left open if the top is broken,
 * unless `foot` asks for a cap.
 */
export function palisadePost(
  { bark, cut }: PalisadeMaterials,
  k: number,
  radius: number,
  height: number,
  tip: number,
  matrix: Matrix4,
  { top = 0, low = 0, foot = false, seed = 0, far = false }: PostOptions = {},
): Part[] {
  const [topBreak, lowBreak] = [breakProfile(seed + 1, top), breakProfile(seed + 2, low)]
  const random = rng(seed + 3)
  // Shaft and cap both go through this, so their rims get the same jagged line and the same bend
  // and stay joined.
  const bent = (geometry: BufferGeometry) =>
    displaceVertices(geometry, v => {
      const [angle, onAxis] = [Math.atan2(v.x, v.z), Math.hypot(v.x, v.z) < 1e-6]
      // The middle of a break is hollow: with `top` at 0.1 it lies 0.06 below `height`, while the
      // rim wavers by up to 0.11 either way. A foot mirrors this.
      if (top && v.y > height - 0.0001) v.y = onAxis ? height - 0.6 * top : height + topBreak(angle)
      else if (low && v.y < 0.0001) v.y = onAxis ? 0.6 * low : -lowBreak(angle)
      v.x += crook(k, v.y)
    })
  const [sides, rows] = far ? [5, 1] : [SIDES, 3]
  // Lids of the cylinder would stay flat across a jagged break, so broken logs go without and get
  // caps below.
  const open = far || top > 0 || low > 0
  const shaft = new CylinderGeometry(radius, 1.04 * radius, height, sides, rows, open).translate(
    0,
    height / 2,
    0,
  )
  const parts = [shaded(bent(shaft), bark, { dark: 0.55, seed: 11 + k, uvScale: [1, 2.5] })]

  if (top) {
    parts.push(shaded(bent(logEndCap(radius, height, true)), cut, { dark: 0.8, seed: 30 + k }))
    parts.push(...splinters(cut, random, radius, height, 1, topBreak, seed))
  } else if (tip) {
    const point = new ConeGeometry(radius, tip, sides, 1, far).translate(0, height + tip / 2, 0)
    // A narrow band of bark, slightly wider than the shaft, hides the seam under the point.
    const collar = new CylinderGeometry(1.01 * radius, 1.01 * radius, 0.08, SIDES).translate(
      0,
      height - 0.02,
      0,
    )
    parts.push(shaded(point, cut, { y1: 3.3, dark: 0.7, seed: 40 + k }))
    if (!far) parts.push(shaded(collar, bark, { seed: 50 + k }))
  } else {
    parts.push(
      shaded(new CylinderGeometry(0.9 * radius, radius, 0.12, SIDES).translate(0, height + 0.06, 0), cut, {
        seed: 30 + k,
      }),
    )
  }

  if (low) {
    parts.push(shaded(bent(logEndCap(1.04 * radius, 0, false)), cut, { dark: 0.8, seed: 35 + k }))
    parts.push(...splinters(cut, random, 1.04 * radius, 0, -1, lowBreak, seed))
  } else if (top && foot)
    parts.push(shaded(bent(logEndCap(1.04 * radius, 0, false)), bark, { dark: 0.4, seed: 36 + k }))
  return transformed(parts, matrix)
}

/** `way` is 1 on a top and −1 under a foot. */
function splinters(
  wood: Material,
  random: Generator,
  radius: number,
  y: number,
  way: number,
  profile: (angle: number) => number,
  seed: number,
): Part[] {
  return Array.from({ length: 2 + Math.floor(3 * random()) }, (_, i) => {
    const [angle, length] = [random() * TAU, 0.06 + 0.2 * random()]
    const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
    // The cone's base is put at the origin first, so that it turns about its root. The axis lies
    // square to `angle`, and `way` flips the turn for a foot, so splinters lean outwards at both
    // ends. They are sunk 2 cm into the break.
    const cone = new ConeGeometry(radius * (0.13 + 0.17 * random()), length, 3)
      .translate(0, length / 2, 0)
      .rotateX(way > 0 ? 0 : Math.PI)
      .rotateY(random() * TAU)
      .applyMatrix4(new Matrix4().makeRotationAxis(new Vector3(cos, 0, -sin), way * (0.1 + 0.35 * random())))
      .translate(0.6 * radius * sin, y + (profile(angle) - 0.02) * way, 0.6 * radius * cos)
    return shaded(cone, wood, { dark: 0.75, seed: seed + 20 + i })
  })
}

/** Half a log along x, its flat side to +z. `ends` lists the ends (−1, 1) that are frayed. */
export function halfLogRail(
  { bark, cut }: PalisadeMaterials,
  length: number,
  seed: number,
  matrix: Matrix4,
  { face = true, ends = [] }: { face?: boolean; ends?: readonly number[] } = {},
): Part[] {
  // The half turn from a quarter onwards covers the side with negative z, so the bark faces away
  // from the posts.
  const shell = new CylinderGeometry(0.08, 0.08, length, 6, 1, true, Math.PI / 2, Math.PI).rotateZ(
    Math.PI / 2,
  )
  const parts = [shaded(shell, bark, { dark: 0.6, seed, uvScale: [1, 2] })]
  if (face)
    parts.push(
      shaded(new PlaneGeometry(length, 0.16), cut, {
        dark: 0.75,
        seed: seed + 1,
        uvScale: [length / 2, 0.2],
      }),
      ...[-1, 1].map(end =>
        shaded(
          new CircleGeometry(0.08, 6, (-end * Math.PI) / 2, Math.PI)
            .rotateY((end * Math.PI) / 2)
            .translate((end * length) / 2, 0, 0),
          cut,
          { dark: 0.75, seed: seed + 1 },
        ),
      ),
    )
  const random = rng(seed + 2)
  // Three splinters an end, each rooted 2 cm inside the rail so that no gap shows.
  for (const end of ends) {
    for (let i = 0; i < 3; i++) {
      const long = 0.05 + 0.14 * random()
      const splinter = new ConeGeometry(0.012 + 0.02 * random(), long, 3)
        .rotateZ((-end * Math.PI) / 2)
        .translate(end * (length / 2 + long / 2 - 0.02), (random() - 0.5) * 0.1, -0.07 * random())
      parts.push(shaded(splinter, cut, { dark: 0.75, seed: seed + 5 + i }))
    }
  }
  return transformed(parts, matrix)
}

/** The seed that shades the rail at a height. */
export function railSeed(y: number): number {
  // Gives 68.5 at 0.75 and 83.5 at 2.25, for whole and rebuilt rails alike.
  return 61 + 10 * y
}

/**
 * The ring is turned to stand across x, so that it goes round the rail.
 */
export function ropeLashing({ rope }: PalisadeMaterials, k: number, matrix: Matrix4): Part {
  return transformed(
    [shaded(new TorusGeometry(0.13, 0.014, 3, 8).rotateY(Math.PI / 2), rope, { seed: 70 + k })],
    matrix,
  )[0]
}

/** The sect's star, just outside the bark of its post. */
export function paintMarks({ paint }: PalisadeMaterials): Part[] {
  const post = palisadePostLayout()[PAINTED_POST]
  // Takes a point on the front of the bark through the post's own tilt, so the paint stays in
  // front of it at this height.
  const { z } = new Vector3(0, 1.55, 1.02 * post.r).applyMatrix4(postMatrix(post))
  // Four strips through one centre, 45 degrees apart, make eight rays.
  return [0, 1, 2, 3].map(k => ({
    geo: new PlaneGeometry(0.2, 0.025).rotateZ((k * Math.PI) / 4).translate(post.x, 1.55, z + 0.004),
    mat: paint,
  }))
}
