// The walls of a blockout building with their windows, and its doorways. Ruins are rows of stumps that hold what
// is left of the windows.
import { BoxGeometry, type Color, Vector3 } from 'three'
import type { BatchBuilder, BuildingCondition, BuildingDoorSpot, MapItem } from '../types'

export const WALL_THICKNESS = 0.25
/** Windows keep this far from a door on the ground floor. */
const DOOR_CLEARANCE = 1.6
const WINDOW_WIDTH = 0.95
/** Least height of a window that a crumbling wall still frames. */
const WINDOW_REST = 0.3

const BOX = new BoxGeometry(1, 1, 1)

/** One metre of a ruined wall. */
interface Stump {
  from: number
  to: number
  height: number
}

/** A stretch of wall as it lies on the map; in a ruin it may be gone, and then its height is 0. */
export interface WallStretch {
  a: Vector3
  b: Vector3
  height: number
}

/** Four hollow walls round length × depth, standing on the frame; doors are given in the same frame. */
export function buildingWalls(
  batch: BatchBuilder,
  length: number,
  depth: number,
  height: number,
  x: number,
  material: string,
  color: Color,
  cond: BuildingCondition,
  random: () => number,
  doors: readonly BuildingDoorSpot[],
  noWindows = false,
): WallStretch[] {
  const stretches: WallStretch[] = []
  // front, back, then the sides: `out` says on which side of the wall's own frame the open air is
  const walls = [
    { wx: 0, wz: depth / 2, yaw: 0, out: 1, size: length, corner: WALL_THICKNESS },
    { wx: 0, wz: -depth / 2, yaw: 0, out: -1, size: length, corner: WALL_THICKNESS },
    { wx: length / 2, wz: 0, yaw: Math.PI / 2, out: 1, size: depth, corner: -WALL_THICKNESS },
    { wx: -length / 2, wz: 0, yaw: Math.PI / 2, out: -1, size: depth, corner: -WALL_THICKNESS },
  ]
  for (const { wx, wz, yaw, out, size, corner } of walls) {
    batch.frame(x + wx, 0, wz, yaw, () => {
      let stumps: Stump[] | null = null
      const stretch = (from: number, to: number, tall: number) => {
        const [a, b] = [from, to].map(at => new Vector3(at, 0, 0).applyMatrix4(batch.top))
        stretches.push({ a, b, height: tall })
      }
      if (cond.ruin) {
        stumps = crumble(size, height, cond, random)
        for (const { from, to, height: h } of stumps) {
          if (h) batch.box(to - from, h, WALL_THICKNESS, (from + to) / 2, 0, 0, color, material)
          stretch(from, to, h)
        }
      } else {
        // the front and the back own the corners
        batch.box(size + corner, height, WALL_THICKNESS, 0, 0, 0, color, material)
        stretch(-size / 2, size / 2, height)
      }
      if (noWindows) return
      // along the wall's own x, from its middle
      const near = doors.map(({ lx, lz }) => {
        const dx = lx - x - wx
        const dz = lz - wz
        return yaw ? [-dz, dx] : [dx, dz]
      })
      addWindows(batch, size, height, out, material, cond, random, near, stumps)
    })
  }
  return stretches
}

function crumble(size: number, height: number, { burnt }: BuildingCondition, random: () => number): Stump[] {
  const stumps: Stump[] = []
  for (let from = -size / 2; from < size / 2 - 0.01; from++) {
    const to = Math.min(from + 1, size / 2)
    const gone = random() < 0.12
    stumps.push({ from, to, height: gone ? 0 : height * (0.3 + 0.7 * random()) * (burnt ? 0.8 : 1) })
  }
  return stumps
}

function addWindows(
  batch: BatchBuilder,
  size: number,
  height: number,
  out: number,
  material: string,
  { lit, boarded }: BuildingCondition,
  random: () => number,
  doors: readonly number[][],
  stumps: readonly Stump[] | null,
): void {
  const count = Math.floor((size - 1) / 3)
  const tall = material === 'stone' && height >= 6
  const rows = tall ? 1 : Math.round(height / 3)
  for (let row = 0; row < rows; row++) {
    for (let i = 0; i < count; i++) {
      const x = -size / 2 + (size / count) * (i + 0.5)
      if (row === 0 && doors.some(([dx, dz]) => Math.hypot(dx - x, dz) < DOOR_CLEARANCE)) continue
      const base = tall ? 1.2 : 3 * row + 1
      const h = tall ? 2.6 : 1.2
      const isLit = random() < lit
      const isBoarded = random() < boarded
      const left = stumps ? Math.min(h, wallTop(stumps, x) - base) : h
      if (left < WINDOW_REST) continue
      const pane = isLit ? '#e8b860' : '#0c0f12'
      batch.box(WINDOW_WIDTH, left, 0.06, x, base, out * 0.14, pane, 'glow', 0, { jitter: 0.15 })
      batch.box(1.15, 0.08, 0.08, x, base - 0.06, out * 0.16, '#d8d0c0', 'wood')
      if (!isBoarded || left < h) continue
      for (const s of [1, -1]) {
        const y = base + h * (0.5 + 0.15 * s)
        batch.put(BOX, '#6a5038', 'boards', x, y, out * 0.19, 0, 0, 0.35 * s, 1.25, 0.16, 0.04)
      }
    }
  }
}

/** The lowest stump behind a window. */
function wallTop(stumps: readonly Stump[], x: number): number {
  const reach = WINDOW_WIDTH / 2
  return Math.min(
    ...stumps.filter(({ from, to }) => from < x + reach && to > x - reach).map(stump => stump.height),
  )
}

/**
 * A shut door with its step; one that leads somewhere is framed in light. The step reaches down to the ground,
 * `drop` metres under the floor.
 */
export function buildingDoorway(
  batch: BatchBuilder,
  { item: door, lx, lz, nx, nz, width = 1 }: BuildingDoorSpot,
  building: MapItem,
  { burnt }: BuildingCondition,
  lit: boolean,
  drop = 0,
): void {
  const { id } = batch
  // a click on the door means the door
  batch.id = door?.id ?? building.id
  batch.frame(lx, 0, lz, Math.atan2(nx, nz), () => {
    batch.box(width, 2.15, 0.08, 0, 0, 0.14, burnt ? '#0a0a0a' : '#3a281c', 'wood')
    if (lit) {
      for (const s of [-1, 1]) {
        batch.box(0.08, 2.2, 0.04, s * (width / 2 + 0.05), 0, 0.19, '#ffb040', 'glow')
      }
      batch.box(width + 0.18, 0.08, 0.04, 0, 2.2, 0.19, '#ffb040', 'glow')
    }
    const step = Math.max(0.18, drop + 0.1)
    batch.box(width + 0.6, step, 0.8, 0, -step, 0.5, '#6a6660', 'stone')
  })
  batch.id = id
}
