// What all the damage to a map's palisades is gathered in, and how its loose pieces come to lie on the ground.
import { BoxGeometry, Matrix4, Vector3 } from 'three'
import { distanceToSegment, lerp, saturate, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { UP } from '../../shared/space'
import type { FallenTrunk, FenceSection, MapWorld } from '../../world/types'
import { bakeVertexShade, displaceVertices } from '../final'
import type { Part } from '../types'
import { turnTowards } from '../vegetation/formes'
import { at, palisadeMaterials, transformed } from './pieux'

/** A point of the ground plane. */
export interface Spot {
  x: number
  z: number
}

/** How a placed section is stretched along the fence and upwards, and its own x and z on the ground. */
export interface SectionFrame {
  matrix: Matrix4
  sx: number
  sy: number
  X: Vector3
  Z: Vector3
}

export function sectionFrame({ rec: { m } }: FenceSection): SectionFrame {
  const [x, y, z] = [0, 1, 2].map(column => new Vector3().setFromMatrixColumn(m, column))
  return { matrix: m, sx: x.length(), sy: y.length(), X: x.setY(0).normalize(), Z: z.setY(0).normalize() }
}

export function pointToSegment(p: Spot, a: Spot, b: Spot): number {
  return distanceToSegment(p.x, p.z, a.x, a.z, b.x, b.z)
}

export function segmentToSegment(a: Spot, b: Spot, c: Spot, d: Spot): number {
  const side = (p: Spot, q: Spot, r: Spot) => (q.x - p.x) * (r.z - p.z) - (q.z - p.z) * (r.x - p.x)
  if (side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0) return 0
  return Math.min(
    pointToSegment(a, c, d),
    pointToSegment(b, c, d),
    pointToSegment(c, a, b),
    pointToSegment(d, a, b),
  )
}

/** The point of a trunk's axis that is nearest on the ground plane, its radius there, and the distance `d`. */
export function nearestOnTrunk({ pts }: FallenTrunk, x: number, z: number) {
  let nearest = { d: Infinity, x, z, y: 0, r: 0 }
  for (let i = 1; i < pts.length; i++) {
    const [a, b] = [pts[i - 1], pts[i]]
    const [dx, dz] = [b.x - a.x, b.z - a.z]
    const t = saturate(((x - a.x) * dx + (z - a.z) * dz) / (dx * dx + dz * dz || 1))
    const on = { x: a.x + dx * t, z: a.z + dz * t, y: lerp(a.y, b.y, t), r: lerp(a.r, b.r, t) }
    const d = Math.hypot(x - on.x, z - on.z)
    if (d < nearest.d) nearest = { d, ...on }
  }
  return nearest
}

export function distanceToTrunks({ futs = [] }: MapWorld, { x, z }: Spot): number {
  return Math.min(...futs.map(trunk => nearestOnTrunk(trunk, x, z).d))
}

export class BreachKit {
  readonly materials = palisadeMaterials()
  readonly parts: Part[] = []
  private readonly laid: { start: Spot; end: Spot; radius: number }[] = []

  constructor(readonly world: MapWorld) {}

  ground(x: number, z: number): number {
    return this.world.walkAt(x, z)
  }

  put(parts: Part[], matrix?: Matrix4): void {
    this.parts.push(...(matrix ? transformed(parts, matrix) : parts))
  }

  /**
   * Finds how a log that is built standing lies from `start` along `heading`, on the highest bumps under it. Null
   * where something stands or lies already. `offset` is the height at which its geometry begins.
   */
  lay(
    length: number,
    radius: number,
    start: Spot,
    heading: Vector3,
    spin: number,
    offset = 0,
  ): Matrix4 | null {
    const along = (metres: number): Spot => ({
      x: start.x + heading.x * metres,
      z: start.z + heading.z * metres,
    })
    const end = along(length)
    for (let metres = 0; metres <= length; metres += 0.25)
      if (this.blocked(along(metres), radius)) return null
    if (this.laid.some(log => segmentToSegment(start, end, log.start, log.end) < radius + log.radius + 0.02))
      return null

    const intervals = Math.max(3, Math.ceil(length / 0.3))
    const rests = Array.from({ length: intervals + 1 }, (_, i) => {
      const { x, z } = along((length * i) / intervals)
      return this.ground(x, z) + radius
    })
    const { first, rise } = supportLine(rests)
    this.laid.push({ start, end, radius })
    return new Matrix4()
      .makeRotationFromQuaternion(turnTowards(new Vector3(heading.x * length, rise, heading.z * length)))
      .setPosition(start.x, first - 0.06 * radius, start.z)
      .multiply(new Matrix4().makeRotationY(spin))
      .multiply(at(0, -offset, 0))
  }

  chip(random: Generator, x: number, z: number, bark: boolean): void {
    if (this.blocked({ x, z }, 0.03)) return
    const [width, length, thickness] = bark
      ? [0.04 + 0.07 * random(), 0.06 + 0.14 * random(), 0.012]
      : [0.012 + 0.022 * random(), 0.05 + 0.22 * random(), 0.008 + 0.01 * random()]
    const chip = new BoxGeometry(width, thickness, length).translate(0, thickness / 2, 0)
    if (!bark) displaceVertices(chip, v => v.setX(v.x * (1 - 1.6 * Math.max(0, v.z / length))))
    const slope = (dx: number, dz: number) => this.ground(x - dx, z - dz) - this.ground(x + dx, z + dz)
    chip
      .rotateX((random() - 0.5) * 0.25)
      .rotateZ((random() - 0.5) * 0.3)
      .rotateY(random() * TAU)
      .applyQuaternion(turnTowards(new Vector3(slope(0.15, 0), 0.3, slope(0, 0.15))))
      .translate(x, this.ground(x, z) - 0.003, z)
    const geo = bakeVertexShade(chip, { y0: -10, y1: 10, dark: 0.85, seed: Math.floor(1e6 * random()) })
    this.parts.push({ geo, mat: bark ? this.materials.bark : this.materials.cut })
  }

  private blocked({ x, z }: Spot, radius: number): boolean {
    const pushed = this.world.obstacles.resolve({ x, z }, radius)
    return Math.hypot(pushed.x - x, pushed.z - z) > 0.0001
  }
}

/** A heading turned about the vertical. */
export function veered(heading: Vector3, angle: number): Vector3 {
  return heading.clone().applyAxisAngle(UP, angle)
}

/** Of the lines through two samples that no sample rises above, the one with the least air under it. */
function supportLine(heights: readonly number[]): { first: number; rise: number } {
  let best = { first: Math.max(...heights), rise: 0, air: Infinity }
  for (let i = 0; i < heights.length; i++) {
    for (let j = i + 1; j < heights.length; j++) {
      const slope = (heights[j] - heights[i]) / (j - i)
      const first = heights[i] - slope * i
      const gaps = heights.map((height, k) => first + slope * k - height)
      const air = gaps.reduce((sum, gap) => sum + gap)
      if (air < best.air && gaps.every(gap => gap >= -0.004))
        best = { first, rise: slope * (heights.length - 1), air }
    }
  }
  return best
}
