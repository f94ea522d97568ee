// What can be measured on a clip without looking at it: bearing feet that slide, soles in the ground, jerks.
import { Vector3 } from 'three'
import { applyPose } from '../../src/characters/anim'
import { mixamoPose, mixamoRoot } from '../../src/characters/mixamo'
import type { Side } from '../../src/characters/types'
import { type Figure, makeFigure } from './figure'

export interface Soles {
  /** Lowest point of the feet, metres. */
  low: number
  /** Fastest that a point of a sole moves over the ground while it bears, m/s, and when. */
  slide: number
  slideAt: number
  /** Seconds that each foot bears. */
  bears: Record<Side, number>
}

const SIDES: readonly Side[] = ['L', 'R']
/** A sole point this close to the ground bears weight, metres. */
const TOUCH = 0.004

/** `turned` is what the game adds to the hips' heading at a moment of the clip. */
export function measureSoles(id: string, from: number, to: number, turned = (_t: number) => 0): Soles {
  const fps = 30
  const figure = makeFigure()
  const out: Soles = { low: 0, slide: 0, slideAt: 0, bears: { L: 0, R: 0 } }
  const frames = Math.round((to - from) * fps)
  const path = Array.from({ length: frames + 1 }, (_, i) => solePoints(id, from + i / fps, figure, turned))
  path.forEach((points, i) => {
    for (const side of SIDES) {
      const [a, b] = side === 'L' ? [0, 2] : [2, 4]
      if (points.slice(a, b).some(p => p.y < TOUCH)) out.bears[side] += 1 / fps
    }
    points.forEach((p, k) => {
      out.low = Math.min(out.low, p.y)
      // A point that only brushes the ground as the foot comes or goes doesn't bear.
      const around = [path[i - 2]?.[k], path[i - 1]?.[k], p, path[i + 1]?.[k]]
      if (around.some(q => !q || q.y > TOUCH)) return
      const old = around[1]
      const speed = Math.hypot(p.x - old.x, p.z - old.z) * fps
      if (speed > out.slide) Object.assign(out, { slide: speed, slideAt: from + i / fps })
    })
  })
  return out
}

/** Heel and ball of both feet on their way over the ground. */
function solePoints(id: string, t: number, f: Figure, turned: (t: number) => number): Vector3[] {
  applyPose(f.bones, 'rest', 0)
  mixamoPose(f.bones, id, t, true)
  f.bones.root.rotation.y = turned(t)
  f.bones.root.updateMatrixWorld(true)
  const root = mixamoRoot(id, t)
  return SIDES.flatMap(side =>
    [f.heel, f.ball].map(p => {
      const at = f.bones[`foot.${side}`].localToWorld(p.clone())
      return at.set(at.x + root.x * f.L, at.y, at.z + root.z * f.L)
    }),
  )
}

export interface Jerk {
  /** Fastest change of a bone's turn from one frame to the next, radians a frame. */
  most: number
  bone: string
  at: number
}

/** Where a limb snaps: its turn changes at once, not over a few frames. */
export function measureJerk(id: string, frames: number, loop: boolean): Jerk {
  const { bones } = makeFigure()
  const out: Jerk = { most: 0, bone: '', at: 0 }
  const poses = Array.from({ length: frames }, (_, i) => {
    applyPose(bones, 'rest', 0)
    mixamoPose(bones, id, i / 30, true)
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
