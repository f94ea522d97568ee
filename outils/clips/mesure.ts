// What the eye can't tell of a clip, measured on real bodies: soles that sink, hover or slide, hands in the
// flesh, limbs that snap.
import { Box3, Triangle, Vector3 } from 'three'
import { applyPose } from '../../src/characters/motion/anim'
import { mixamoPose } from '../../src/characters/motion/mixamo'
import { makeFigure } from './figure'
import type { Part, Person } from './gens'
import { FPS } from './mouvement'

/** The worst of something, and the frame where it is. */
export interface Worst {
  most: number
  at: number
}

export interface Contact {
  /** Metres that the feet, and the rest of the body, go into the ground. */
  feet: Worst
  body: Worst
  /** Metres between the ground and the lowest point of the body. */
  hover: Worst
  /** Metres a second at which the stillest point of a bearing sole moves. */
  slide: Worst
  /** Frames that the left foot bears, and the right. */
  bears: [number, number]
}

/** A point of a sole this close to the ground bears weight, metres. */
const TOUCH = 0.006
/** Cloth and hair give way. */
const SOFT: readonly Part[] = ['extra', 'hair']
const FLESH: readonly Part[] = ['torso', 'pelvis', 'thigh', 'head']
/** Nothing is looked for deeper than this under the skin, metres. */
const DEEPEST = 0.07

const none = (): Worst => ({ most: 0, at: 0 })
function note(worst: Worst, value: number, at: number): void {
  if (value > worst.most) Object.assign(worst, { most: value, at })
}
const pointsOf = (person: Person, part: Part) => person.parts.flatMap((p, i) => (p === part ? [i] : []))

/** `turned` is what the game adds to the body's heading at a frame. */
export function measureContact(
  person: Person,
  id: string,
  frames: number,
  turned = (_: number) => 0,
): Contact {
  const out: Contact = { feet: none(), body: none(), hover: none(), slide: none(), bears: [0, 0] }
  const soles = [1, -1].map(side => pointsOf(person, 'foot').filter(i => person.side(i) === side))
  const path = Array.from({ length: frames }, (_, frame) => {
    const travel = person.pose(id, frame / FPS, turned(frame))
    let lowest = Number.POSITIVE_INFINITY
    person.points.forEach(({ y }, i) => {
      if (SOFT.includes(person.parts[i])) return
      note(person.parts[i] === 'foot' ? out.feet : out.body, -y, frame)
      lowest = Math.min(lowest, y)
    })
    note(out.hover, lowest, frame)
    return soles.map(sole => sole.map(i => person.points[i].clone().add(travel)))
  })
  path.forEach((feet, frame) => {
    feet.forEach((sole, side) => {
      const down = (at: number) => path[at]?.[side].some(p => p.y < TOUCH)
      if (down(frame)) out.bears[side]++
      // A foot that only brushes the ground as it comes or goes doesn't bear.
      if (![-2, -1, 0, 1].every(by => down(frame + by))) return
      const before = path[frame - 1][side]
      note(
        out.slide,
        FPS * Math.min(...sole.map((p, i) => Math.hypot(p.x - before[i].x, p.z - before[i].z))),
        frame,
      )
    })
  })
  return out
}

/** Metres that the hands, or another part, go into the trunk, the thighs or the head. */
export function measureDepth(person: Person, id: string, frames: number, part: Part = 'hand'): Worst {
  const out = none()
  const { points, parts } = person
  const own = pointsOf(person, part)
  const skins = FLESH.flatMap(flesh =>
    (flesh === 'thigh' ? [1, -1] : [0]).map(side =>
      person.triangles
        .filter(([a]) => parts[a] === flesh && (!side || person.side(a) === side))
        .map(([a, b, c]) => new Triangle(points[a], points[b], points[c])),
    ),
  )
  for (let frame = 0; frame < frames; frame++) {
    person.pose(id, frame / FPS)
    for (const skin of skins) {
      const box = new Box3().setFromPoints(skin.flatMap(({ a, b, c }) => [a, b, c]))
      for (const i of own) if (box.containsPoint(points[i])) note(out, depthUnder(skin, points[i]), frame)
    }
  }
  return out
}

const _near = new Vector3()
const _normal = new Vector3()

/** 0 for a point outside the skin, or beyond one of its open ends. */
function depthUnder(skin: Triangle[], point: Vector3): number {
  let nearest = DEEPEST
  let depth = 0
  for (const triangle of skin) {
    if (triangle.a.distanceToSquared(point) > 0.04) continue
    const far = triangle.closestPointToPoint(point, _near).distanceTo(point)
    if (far >= nearest) continue
    nearest = far
    depth = _near.sub(point).dot(triangle.getNormal(_normal)) > 0.9 * far ? far : 0
  }
  return depth
}

/** Where a limb snaps: the largest change of a bone's turn from one frame to the next, radians a frame. */
export function measureJerk(id: string, frames: number, loop: boolean): Worst & { bone: string } {
  const { bones } = makeFigure()
  const out = { ...none(), bone: '' }
  const poses = Array.from({ length: frames }, (_, i) => {
    applyPose(bones, 'rest', 0)
    mixamoPose(bones, id, i / FPS, true)
    return new Map(Object.entries(bones).map(([name, bone]) => [name, bone.quaternion.clone()]))
  })
  for (const name of Object.keys(bones)) {
    const spin = (i: number) => {
      const a = poses[(i + frames - 1) % frames].get(name)!
      const b = poses[i % frames].get(name)!
      const q = a.clone().invert().multiply(b)
      return new Vector3(q.x, q.y, q.z).multiplyScalar(q.w < 0 ? -2 : 2)
    }
    for (let i = loop ? 0 : 2; i < frames; i++) {
      const most = spin(i).distanceTo(spin((i + frames - 1) % frames))
      if (most > out.most) Object.assign(out, { most, bone: name, at: i })
    }
  }
  return out
}
