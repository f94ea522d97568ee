// The ritual place while it is built: its measures, its generator, and the parts gathered so far.
// Angles run from −z towards +x. A part's place in its list seeds its shade, so order is part of the look.

import { type BufferGeometry, CylinderGeometry, Float32BufferAttribute, type Material, Vector3 } from 'three'
import { type Generator, pick, rngOf } from '../../shared/random'
import { verticesOf } from '../../shared/shapes'
import { UP } from '../../shared/space'
import type { MapItem, MapWorld } from '../../world/types'
import {
  beamGeometry,
  CANDLE_TINTS,
  type PartOptions,
  type Spot,
  shadedFor,
  shifted,
  times,
  withBlankUv,
} from '../bric/kit'
import type { Rag } from '../chiffons'
import type { Part } from '../types'
import { ritualMaterials } from './matieres'

/** Metres. Radii and distances grow with the item's scale; heights never do. */
export const RITUAL_LAYOUT = {
  /** The painted disc, and its height over the terrain. */
  R: 11.5,
  lift: 0.1,
  ring: 12.6,
  /** Half a gate's opening, in radians. */
  gate: 0.3,
  perArc: 9,
  pole: 3.7,
  arch: 5.6,
  rope: 3.45,
  sag: 0.45,
  bench: 14.6,
  /** The altar's and the seat's distance from the centre. */
  altar: 9.5,
  /** Radius and height of the lower and the upper drum. */
  // biome-ignore format: a table
  plinth: [[2.8, 0.28], [2.3, 0.27]],
  foot: 0.28,
  bowl: 2.4,
  depth: 0.78,
  flame: 10,
  logs: 4.3,
} as const

export const ALTAR_ANGLE = 1.5 * Math.PI
export const SEAT_ANGLE = 0.5 * Math.PI

const WAX_TINTS = [CANDLE_TINTS[0], ...CANDLE_TINTS]

/** The yaw that turns a part's −z side to the centre. */
export function facing(angle: number): number {
  return Math.PI - angle
}

export function ritualBeam(a: Spot, b: Spot, r0: number, r1 = 0.7 * r0, sides = 5): BufferGeometry {
  return beamGeometry(a, b, r0, r1, sides)
}

/** A cylinder from the height `from` up. */
export function upright(
  top: number,
  bottom: number,
  height: number,
  sides: number,
  from = 0,
): BufferGeometry {
  return new CylinderGeometry(top, bottom, height, sides).translate(0, from + height / 2, 0)
}

export class Site {
  readonly scale: number
  readonly centre: Vector3
  readonly R: Generator
  readonly mats = ritualMaterials()
  readonly still: Part[] = []
  readonly swaying: Part[] = []
  readonly rags: Rag[] = []
  readonly lamps: Vector3[] = []
  readonly wicks: Vector3[] = []

  constructor(
    readonly world: MapWorld,
    readonly item: MapItem,
  ) {
    this.scale = item.scale ?? 1
    this.centre = this.ground(item.x, item.y)
    this.R = rngOf(item.id || 'rituel')
  }

  ground(x: number, z: number, above = 0): Vector3 {
    return new Vector3(x, this.world.heightAt(x, z) + above, z)
  }

  /** On the terrain, `distance` times the scale from the centre. */
  polar(angle: number, distance: number): Vector3 {
    const d = distance * this.scale
    return this.ground(this.centre.x + d * Math.sin(angle), this.centre.z - d * Math.cos(angle))
  }

  phase(): number {
    return 100 * this.R()
  }

  /** Shades a part where it was built, then turns it and moves it to `at`. */
  place(
    geometry: BufferGeometry,
    mat: Material,
    at = new Vector3(),
    yaw = 0,
    options: PartOptions = {},
  ): void {
    const geo = shadedFor(mat, geometry, { y1: 2, dark: 0.55, seed: 7 * this.still.length + 1, ...options })
    this.still.push({ geo: geo.rotateY(yaw).translate(at.x, at.y, at.z), mat })
  }

  /** A sculpted skull, which brings its own colours. Each is followed by twenty unused draws. */
  placeMesh(mesh: BufferGeometry, at: Vector3, yaw = 0, mat = this.mats.deerSkull): void {
    this.still.push({ geo: withBlankUv(mesh).rotateY(yaw).translate(at.x, at.y, at.z), mat })
    times(20, this.R)
  }

  /** A part built under the origin, `drop` metres deep, turned and hung at `hook`. */
  shadeHanging(geometry: BufferGeometry, mat: Material, drop: number, hook: Vector3, yaw = 0): Part {
    const geo = shadedFor(mat, geometry, { y0: -drop, y1: 0, dark: 0.6, seed: this.swaying.length + 3 })
    return { geo: geo.rotateY(yaw).translate(hook.x, hook.y, hook.z), mat }
  }

  /** It swings by `k` for each metre that it hangs under `hookY`. */
  sway(part: Part, hookY: number, k: number, phase: number): void {
    const swings = verticesOf(part.geo).flatMap(({ y }) => [k * Math.max(0, hookY - y), phase])
    part.geo.setAttribute('aSway', new Float32BufferAttribute(swings, 2))
    this.swaying.push(part)
  }

  candle(at: Vector3, height: number, radius = 0.035, lit = true): void {
    const tint = pick(this.R, WAX_TINTS)
    this.place(upright(radius, 1.08 * radius, height, 6), this.mats.wax, at, 0, {
      y1: height,
      dark: 0.8,
      tint,
    })
    this.place(upright(2.2 * radius, 2.6 * radius, 0.02, 7), this.mats.wax, at, 0, { dark: 0.85, tint })
    if (lit) this.wicks.push(shifted(at, 0, height, 0))
  }
}

/** The frame of a piece of furniture: `a` runs to its side, `b` to its back. */
export class Stand {
  constructor(
    private readonly site: Site,
    readonly origin: Vector3,
    readonly yaw: number,
  ) {}

  at(a: number, b: number, height = 0): Vector3 {
    return new Vector3(a, height, b).applyAxisAngle(UP, this.yaw).add(this.origin)
  }

  /** On the terrain there, whatever the frame's own height. */
  ground(a: number, b: number, above = 0): Vector3 {
    const { x, z } = this.at(a, b)
    return this.site.ground(x, z, above)
  }

  place(
    geometry: BufferGeometry,
    mat: Material,
    [a, b, height = 0]: readonly number[] = [0, 0],
    options?: PartOptions,
  ): void {
    this.site.place(geometry, mat, this.at(a, b, height), this.yaw, options)
  }

  block(width: number, depth: number, a = 0, b = 0): void {
    const { x, z } = this.at(a, b)
    this.site.world.obstacles.rect(x, z, width, depth, -this.yaw)
  }
}
