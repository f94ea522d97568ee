// Keeps hands and elbows out of the trunk and the thighs of a body: corpses and limp limbs ask it.
import { Quaternion, Vector3 } from 'three'
import type { BodySegment, Character, SegmentName } from '../../characters/types'
import { lerp, mod, TAU } from '../../shared/maths'

/** What got into a body leaves it no faster than this: it must not leap out. */
export const OUT_SPEED = 2
/** Nothing is pushed out of the ends of a part, where its neighbours begin. */
const [T0, T1] = [0.03, 0.97]
/** Cells of a part's surface, along and around. */
const [ROWS, COLUMNS] = [16, 24]

const _point = new Vector3()
const _inverse = new Quaternion()

/** How far the clothed surface lies from the part's centre line, measured where it is first asked for. */
class Surface {
  private readonly radii = new Float32Array((ROWS + 1) * COLUMNS)

  constructor(readonly part: BodySegment) {}

  at(t: number, theta: number): number {
    const row = ((t - T0) / (T1 - T0)) * ROWS
    const column = (mod(theta, TAU) / TAU) * COLUMNS
    const [i, j] = [Math.min(Math.floor(row), ROWS - 1), Math.floor(column) % COLUMNS]
    const next = (j + 1) % COLUMNS
    const f = column - Math.floor(column)
    return lerp(
      lerp(this.node(i, j), this.node(i, next), f),
      lerp(this.node(i + 1, j), this.node(i + 1, next), f),
      row - i,
    )
  }

  private node(i: number, j: number): number {
    const cell = i * COLUMNS + j
    if (!this.radii[cell]) {
      const t = T0 + ((T1 - T0) * i) / ROWS
      this.radii[cell] = this.part.point(t, (TAU * j) / COLUMNS).distanceTo(this.part.center(t))
    }
    return this.radii[cell]
  }
}

export class BodyShapes {
  private readonly surfaces: Map<string, Surface>

  constructor(character: Character) {
    this.surfaces = new Map(Object.entries(character.parts).map(([name, part]) => [name, new Surface(part)]))
  }

  /**
   * Moves `point` out of a part that hangs on a bone, as far as `margin` from its surface. `joint` is where
   * the bone's joint lies in bind space; `most` is how far it may be moved at once. True when the point was inside.
   */
  push(
    name: SegmentName,
    bonePosition: Vector3,
    boneRotation: Quaternion,
    joint: Vector3,
    point: Vector3,
    margin: number,
    most = Infinity,
  ): boolean {
    const surface = this.surfaces.get(name)
    if (!surface) return false
    const { part } = surface
    const { x, y, z, w } = boneRotation
    _point
      .copy(point)
      .sub(bonePosition)
      .applyQuaternion(_inverse.set(-x, -y, -z, w))
      .add(joint)
    const { t, th, r } = part.project(_point)
    if (!(t > T0 && t < T1)) return false
    const outside = surface.at(t, th) + margin
    if (r >= outside) return false
    const way = part.center(t).addScaledVector(part.dir(th), outside).sub(_point)
    point.add(way.clampLength(0, most).applyQuaternion(boneRotation))
    return true
  }
}
