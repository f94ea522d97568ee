// Where rain and snow come down: the ground with a margin round the map, the roofs, and a dome over each rock or prop
// that sits in a rim of earth.
import { clamp, lerp } from '../../shared/maths'
import type { MapWorld } from '../../world/types'

/** Metres beyond each edge of the map. */
export const MARGIN = 10
export const SPACING = 0.5
/** Metres between two nodes that make an edge: no slope leads from a roof down to the ground. */
export const EDGE = 1.5
/** To the farthest points that a node answers for at an edge. */
const AROUND = [-SPACING / 2, 0, SPACING / 2]
/** Metres over a roof: its ridge, between two nodes, is higher than they are. */
const CLEARANCE = 0.15

export class LandingGrid {
  /** The box in which it falls: origin x and z, size x and z. */
  readonly box: [number, number, number, number]
  readonly columns: number
  readonly rows: number
  readonly heights: Float32Array

  constructor({ map, heightAt, roofs = [], _rims = [] }: MapWorld) {
    const [w, d] = map.size
    this.box = [-MARGIN, -MARGIN, w + 2 * MARGIN, d + 2 * MARGIN]
    this.columns = Math.ceil(this.box[2] / SPACING) + 2
    this.rows = Math.ceil(this.box[3] / SPACING) + 2
    this.heights = new Float32Array(this.columns * this.rows)
    for (let j = 0, k = 0; j < this.rows; j++) {
      for (let i = 0; i < this.columns; i++)
        this.heights[k++] = heightAt(clamp(metres(i), 0, w), clamp(metres(j), 0, d))
    }
    for (const [x, z, , profile, top] of _rims) {
      if (!profile || top === null) continue
      const radius = profile.reduce((sum, r) => sum + r, 0) / profile.length
      const foot = heightAt(x, z)
      this.raise(x, z, radius, (px, pz) => {
        const q = Math.hypot(px - x, pz - z) / radius
        return q < 1 ? lerp(foot, top, Math.sqrt(1 - q * q)) : null
      })
    }
    for (const { x, z, r, at } of roofs) {
      this.raise(x, z, r + SPACING, (px, pz) => {
        const beside = () => AROUND.flatMap(dx => AROUND.map(dz => at(px + dx, pz + dz) ?? -Infinity))
        return (at(px, pz) ?? Math.max(...beside())) + CLEARANCE
      })
    }
  }

  at(x: number, z: number): number {
    const { columns, heights } = this
    const u = clamp((x + MARGIN) / SPACING, 0, columns - 1.001)
    const v = clamp((z + MARGIN) / SPACING, 0, this.rows - 1.001)
    const k = Math.floor(v) * columns + Math.floor(u)
    const [a, b, c, d] = [heights[k], heights[k + 1], heights[k + columns], heights[k + columns + 1]]
    let [along, across] = [u - Math.floor(u), v - Math.floor(v)]
    if (Math.max(a, b, c, d) - Math.min(a, b, c, d) > EDGE) {
      along = Number(along >= 0.5)
      across = Number(across >= 0.5)
    }
    return lerp(lerp(a, b, along), lerp(c, d, along), across)
  }

  private raise(
    x: number,
    z: number,
    radius: number,
    heightOf: (x: number, z: number) => number | null,
  ): void {
    const node = (at: number, count: number) => clamp(Math.round((at + MARGIN) / SPACING), 0, count - 1)
    for (let j = node(z - radius, this.rows); j <= node(z + radius, this.rows); j++) {
      for (let i = node(x - radius, this.columns); i <= node(x + radius, this.columns); i++) {
        const k = j * this.columns + i
        this.heights[k] = Math.max(this.heights[k], heightOf(metres(i), metres(j)) ?? this.heights[k])
      }
    }
  }
}

function metres(node: number): number {
  return node * SPACING - MARGIN
}
