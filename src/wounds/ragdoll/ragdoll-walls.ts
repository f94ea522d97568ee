// What a falling body comes up against: the wall behind its back, the side of a table. Each segment knows the plane
// that it may not pass.
import { type Plane, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { OUT_SPEED } from './body-shapes'
import type { RagdollBody } from './ragdoll-body'

/** The nearest upright surface between two places, in the ragdoll's own frame; its normal points to the first one. */
export type WallFinder = (from: Vector3, to: Vector3) => Plane | null
/** The two sides of the staircase on which a place lies. */
export type SidesFinder = (at: Vector3) => Plane[] | null

/** Segments that are looked after in a frame, and how far ahead of them, so that the others miss nothing. */
const LOOKS = 3
const AHEAD = 0.35
/** How far round the hips a wall is looked for at first, and in how many directions. */
const ROUND = { reach: 1, ways: 8 }
/** Cosine between two walls that count as one. */
const ALIKE = 0.8
/** Rays pass over rugs and thresholds. */
const LIFT = 0.12

const _from = new Vector3()
const _to = new Vector3()

export class Walls {
  /** By segment: one, or the two of a corner. */
  private readonly planes = new Map<RagdollBody, Plane[]>()
  private readonly owner: RagdollBody[] = []
  private next = 0
  private turn = 0

  constructor(
    private readonly find: WallFinder,
    private readonly sides: SidesFinder,
    private readonly body: { bodies: readonly RagdollBody[]; root: RagdollBody; x: readonly Vector3[] },
  ) {
    const { bodies, root } = body
    for (const segment of bodies) for (const i of segment.pts) this.owner[i] = segment
    this.planes.set(root, sides(root.c) ?? this.round(root))
  }

  /** Once a frame. */
  look(): void {
    const { bodies } = this.body
    for (let n = 0; n < Math.min(LOOKS, bodies.length); n++) {
      const segment = bodies[this.next]
      this.planes.set(segment, this.sides(segment.c) ?? this.at(segment))
      this.next = (this.next + 1) % bodies.length
      if (!this.next) this.turn = 1 - this.turn
    }
  }

  /** Holds a particle of radius `r` on this side; one that was beyond comes back without a leap. */
  hold(i: number, before: Vector3, r: number, h: number): void {
    const planes = this.planes.get(this.owner[i])
    if (!planes) return
    const x = this.body.x[i]
    for (const plane of planes) {
      const allowed = Math.max(0, r - plane.distanceToPoint(before) - OUT_SPEED * h)
      const depth = r - plane.distanceToPoint(x) - allowed
      if (depth > 0) x.addScaledVector(plane.normal, depth)
    }
  }

  /** The way out into the room, for a segment that is at a wall. */
  facing(segment: RagdollBody): Vector3 | null {
    const [wall] = this.planes.get(segment) ?? []
    return wall && wall.distanceToPoint(segment.c) < segment.reach + AHEAD ? wall.normal : null
  }

  /** All round the hips, at first. */
  private round({ c }: RagdollBody): Plane[] {
    _from.copy(c).y += LIFT
    const round = Array.from({ length: ROUND.ways }, (_, k) => {
      const angle = (TAU * k) / ROUND.ways
      _to.set(Math.sin(angle), 0, Math.cos(angle)).multiplyScalar(ROUND.reach).add(_from)
      return this.find(_from, _to)
    })
    const far = (plane: Plane) => plane.distanceToPoint(c)
    return corner(round.filter(plane => plane !== null).sort((a, b) => far(a) - far(b)))
  }

  private at(segment: RagdollBody): Plane[] {
    const { bodies, root } = this.body
    const known = [...(this.planes.get(segment) ?? []), ...(this.planes.get(bodies[segment.parent]) ?? [])]
    const found = corner(known).map(plane => this.beside(segment, plane))
    // Who is at one wall looks for another every second time.
    const looks = this.next % 2 === this.turn || !found.some(Boolean)
    if (looks && segment !== root) found.push(this.towards(segment))
    return corner(found)
  }

  /** A wall that it knew, or that its parent knows, where it stands beside the segment now. */
  private beside({ c, reach }: RagdollBody, { normal }: Plane): Plane | null {
    _from.copy(c).addScaledVector(normal, AHEAD).y += LIFT
    return this.find(_from, _to.copy(_from).addScaledVector(normal, -2 * AHEAD - reach))
  }

  /** What stands between the hips and the segment, or a little farther. */
  private towards({ c }: RagdollBody): Plane | null {
    const { root } = this.body
    const far = c.distanceTo(root.c)
    if (far < 1e-3) return null
    _from.copy(root.c).y += LIFT
    _to.copy(c).y += LIFT
    return this.find(_from, _to.lerpVectors(_from, _to, 1 + AHEAD / far))
  }
}

/** The first two that don't face the same way. */
function corner(planes: (Plane | null)[]): Plane[] {
  const first = planes.find(plane => plane !== null)
  if (!first) return []
  const second = planes.find(plane => plane && plane.normal.dot(first.normal) < ALIKE)
  return second ? [first, second] : [first]
}
