// A heap of human bones. Each is dropped on what lies there already, and tilted until it sits lowest.

import { Euler, type Group, Matrix4, Vector3 } from 'three'
import { clamp, TAU } from '../../shared/maths'
import { verticesOf } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { QUARTER } from '../meubles/solides'
import { fadedStain } from './flaques'
import { type CellarBuilder, cellarBuilder, finishCellarPiece, recolorVertices } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { type BoneKind, bonePieces } from './os'

/**
 * Bones go one after another into a single height field. For each, `lay` asks `restingPlace` for
 * the best pose against the heights so far, bakes that matrix into the bone's pieces, and stamps
 * them so that the next bone meets them; the order of the calls in `buildBonePile` therefore
 * shapes the heap. The grid lies centred on the origin: 300 cells of 0.005 make 1.5, twice `half`,
 * so the three figures must change together.
 */
const GRID = { cells: 300, size: 0.005, half: 0.75 }
const TILTS = [-0.36, -0.18, 0, 0.18, 0.36]
const UPRIGHT: Triple = [0, 0, 0]
const ON_ITS_SIDE: Triple = [0, 0, QUARTER]

export function buildBonePile(): Group {
  const b = cellarBuilder(4800, 0.35)
  const { R } = b
  const heap = new Heap()
  const lying = (): Triple => [TAU * R(), 0, QUARTER]
  const scatter = (kind: BoneKind, count: number, within: number, pose: () => Triple) => {
    for (let k = 0; k < count; k++) {
      // The square root spreads bones evenly by area: a draw of 0.25 gives half the radius, and
      // that inner disc is a quarter of the whole.
      const [angle, distance] = [TAU * R(), Math.sqrt(R()) * within]
      lay(b, heap, kind, Math.cos(angle) * distance, 0.85 * Math.sin(angle) * distance, pose())
    }
  }
  for (const kind of ['fémur', 'tibia', 'fémur', 'humérus'] as const) scatter(kind, 1, 0.16, lying)
  scatter('bassin', 1, 0.12, () => [0.4 * (R() - 0.5) - QUARTER, 0, 0])
  scatter('côte', 6, 0.26, () => (R() < 0.5 ? UPRIGHT : [Math.PI, 0, 0]))
  scatter('tibia cassé', 1, 0.3, lying)
  scatter('vertèbre', 3, 0.3, () => (R() < 0.5 ? UPRIGHT : ON_ITS_SIDE))
  scatter('mâchoire', 1, 0.32, () => (R() < 0.6 ? UPRIGHT : ON_ITS_SIDE))
  // Both skulls have a fixed spot and pose, but `lay` still draws their yaw and settles them on
  // what the earlier bones left.
  lay(b, heap, 'crâne et mâchoire', 0.12, -0.16, [0.15, 0.4, 0])
  lay(b, heap, 'crâne', -0.2, 0.12, [0, -0.6, QUARTER - 0.15])
  scatter('phalange', 7, 0.4, () => ON_ITS_SIDE)
  b.add(fadedStain(0, 0, 0.62, 0.55, 4811, [0.45, 0.38, 0.3], 0.5, { lobes: 0.35 }), M.stain())
  return finishCellarPiece(b, "tas d'os", { r: 0.5 })
}

function lay(b: CellarBuilder, heap: Heap, kind: BoneKind, x: number, z: number, pose: Triple): void {
  const pieces = bonePieces(kind, b.R)
  // All the pieces are measured together and share one matrix, so a bone stays whole. This must
  // come before any stamping, or the bone would come to rest on itself.
  const place = heap.restingPlace(
    pieces.flatMap(([geo]) => verticesOf(geo)),
    x,
    z,
    TAU * b.R(),
    pose,
  )
  for (const [geo, [red, green, blue]] of pieces) {
    const part = b.addSmooth(geo.applyMatrix4(place), M.bone(), 0, 0.3, 0.5)
    heap.stamp(verticesOf(part))
    recolorVertices(part, (shade, i) => {
      // A part without an `ao` attribute counts as 1, which leaves the shade alone to darken the
      // tint.
      const k = shade * (part.attributes.ao?.getX(i) ?? 1)
      return [k * red, k * green, k * blue]
    })
  }
}

/** The upper surface of what has been laid, as heights on a grid. */
export class Heap {
  /**
   * Starts at zero, which is the floor, and `raise` never lowers a cell.
   */
  private readonly heights = new Float32Array(GRID.cells ** 2)

  /**
   * For each of 25 tilts it finds the least lift that keeps every vertex on or above the cell
   * beneath it. A vertex at −0.03 over a height of 0.05 needs 0.08, one at −0.04 over bare floor
   * needs 0.04, so the bone rests at 0.08.
   */
  restingPlace(vertices: Vector3[], x: number, z: number, yaw: number, pose: Triple): Matrix4 {
    const base = new Matrix4().makeRotationFromEuler(new Euler(...pose))
    const p = new Vector3()
    let best = { score: Infinity, place: base }
    for (const a of TILTS) {
      for (const c of TILTS) {
        // Read from the right: the pose first, then the two tilts, and the yaw last, so the tilts
        // follow the bone whatever its heading.
        const turn = new Matrix4().makeRotationFromEuler(new Euler(a, yaw, c, 'YXZ')).multiply(base)
        let rest = -Infinity
        for (const vertex of vertices) {
          p.copy(vertex).applyMatrix4(turn)
          // Off the grid `cellAt` gives −1, the lookup is undefined, and the floor's 0 stands in.
          rest = Math.max(rest, (this.heights[cellAt(x + p.x, z + p.z)] ?? 0) - p.y)
        }
        // Tilting has a small price: 0.36 both ways costs 0.00288, so such a pose must lie that
        // much lower to beat a level one.
        const score = rest + 0.004 * (Math.abs(a) + Math.abs(c))
        if (score < best.score) best = { score, place: turn.setPosition(x, rest + 0.0005, z) }
      }
    }
    return best.place
  }

  /** `corners` come in threes. */
  stamp(corners: Vector3[]): void {
    for (let i = 0; i < corners.length; i += 3) this.stampTriangle(corners[i], corners[i + 1], corners[i + 2])
    // The corners are raised as well, because a small triangle may cover no cell's centre.
    for (const { x, y, z } of corners) this.raise(cellAt(x, z), y)
  }

  private stampTriangle(a: Vector3, b: Vector3, c: Vector3): void {
    const [firstColumn, lastColumn] = span(a.x, b.x, c.x)
    const [firstRow, lastRow] = span(a.z, b.z, c.z)
    const area = (b.z - c.z) * (a.x - c.x) + (c.x - b.x) * (a.z - c.z)
    for (let row = firstRow; row <= lastRow; row++) {
      for (let column = firstColumn; column <= lastColumn; column++) {
        const dx = (column + 0.5) * GRID.size - GRID.half - c.x
        const dz = (row + 0.5) * GRID.size - GRID.half - c.z
        // `u` and `v` are the weights of `a` and `b` at the cell's centre, seen from above; `c`
        // has the rest. At `a` itself they are 1 and 0.
        const u = ((b.z - c.z) * dx + (c.x - b.x) * dz) / area
        const v = ((c.z - a.z) * dx + (a.x - c.x) * dz) / area
        const cell = row * GRID.cells + column
        // Seen from above, an upright triangle is a line and its weights mean nothing, so the
        // cells in its bounds take its highest corner.
        if (Math.abs(area) < 1e-10) this.raise(cell, Math.max(a.y, b.y, c.y))
        else if (Math.min(u, v, 1 - u - v) >= -0.05) this.raise(cell, u * a.y + v * b.y + (1 - u - v) * c.y)
      }
    }
  }

  private raise(cell: number, y: number): void {
    if (cell >= 0) this.heights[cell] = Math.max(this.heights[cell], y)
  }
}

function line(at: number): number {
  return Math.floor((at + GRID.half) / GRID.size)
}

/** −1 outside the grid. */
function cellAt(x: number, z: number): number {
  const [column, row] = [line(x), line(z)]
  return Math.min(column, row) < 0 || Math.max(column, row) >= GRID.cells ? -1 : row * GRID.cells + column
}

function span(...ends: number[]): number[] {
  // Clamped so that a triangle reaching past the edge visits only cells that exist.
  return [Math.min(...ends), Math.max(...ends)].map(at => clamp(line(at), 0, GRID.cells - 1))
}
