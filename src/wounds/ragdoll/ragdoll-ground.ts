// The ground under a corpse that doesn't lie on a plane: asked for once at the corners of a grid, and taken as
// even between them, so that a body lies on a stair as on a ramp.
import type { Vector3 } from 'three'
import { lerp } from '../../shared/maths'

const CELL = 0.28
/** Ground that rises faster than this is a wall. */
export const STEEP = 1.5

/** Height of the ground under a point, for the part of a body that is at `from`, in the ragdoll's own frame. */
export type GroundUnder = (x: number, y: number, z: number, from: Vector3) => number

export class UnevenGround {
  /** Whether the last place that was asked for lies on a wall. */
  steep = false
  private readonly heights = new Map<number, number>()
  /** The cell that was asked for last, and its corners. */
  private i = NaN
  private j = NaN
  private readonly corners = new Float64Array(4)

  constructor(private readonly under: GroundUnder) {}

  heightAt(at: Vector3): number {
    const u = at.x / CELL
    const w = at.z / CELL
    const i = Math.floor(u)
    const j = Math.floor(w)
    if (i !== this.i || j !== this.j) this.enter(i, j, at)
    const { corners } = this
    return lerp(lerp(corners[0], corners[1], u - i), lerp(corners[2], corners[3], u - i), w - j)
  }

  private enter(i: number, j: number, from: Vector3): void {
    const { corners: c } = this
    this.i = i
    this.j = j
    for (let k = 0; k < 4; k++) c[k] = this.corner(i + (k & 1), j + (k >> 1), from)
    this.steep = Math.max(c[0], c[1], c[2], c[3]) - Math.min(c[0], c[1], c[2], c[3]) > STEEP * CELL
  }

  private corner(i: number, j: number, from: Vector3): number {
    const key = i * 32768 + j
    let height = this.heights.get(key)
    if (height === undefined) {
      height = evened((x, z) => this.under(x, from.y, z, from), i * CELL, j * CELL)
      this.heights.set(key, height)
    }
    return height
  }
}

/** The mean height within a cell; where that is a stair, the height of its edges. */
function evened(ground: (x: number, z: number) => number, x: number, z: number): number {
  const here = ground(x, z)
  let height = here
  for (const [dx, dz] of [
    [CELL / 4, 0],
    [0, CELL / 4],
  ]) {
    const line = [-2, -1, 0, 1, 2].map(k => ground(x + k * dx, z + k * dz))
    const steps = line.slice(1).map((h, k) => Math.abs(h - line[k]))
    const even = Math.abs(line[4] - line[0]) / 4
    height += line.reduce((sum, h) => sum + h) / 5 - here
    height += Math.min(0.1, (2 / 3) * (Math.max(...steps) - even))
  }
  return height
}
