// Poses that many movements begin and end with.
import { HANG, type Hold, type Pose } from './mouvement'
import type { Step } from './pas'

export const NEUTRAL: Pose = {
  pelvis: [0, 0, 0],
  hips: [0, 0, 0],
  chest: [2, 0, 0],
  head: [0, 0, 0],
  armL: HANG,
  armR: HANG,
  gripL: 0,
  gripR: 0,
}
/** Feet that stay where they are. */
export const stand = (frames: number): Step[] => [
  { side: 'L', from: 0, to: frames, yaw: 7 },
  { side: 'R', from: 0, to: frames, yaw: -9 },
]
/** How a foot leaves the ground at a run: the heel swings up behind. */
export const RUNNING = { push: 46, lift: 14, peak: 0.3, trail: 36, swing: 42 } as const
/** The right hand on the breastbone, and the left on its knee; they go along with `spine` and `thigh.L`. */
export const ON_CHEST: Hold = {
  at: [-14, 131, 22],
  fingers: [0.9, 0.35, -0.1],
  palm: [0, 0, -1],
  elbow: [-1, -0.7, 0.2],
}
export const ON_KNEE: Hold = {
  at: [21, 62, 17],
  fingers: [-0.35, -1, -0.15],
  palm: [0, 0.1, -1],
  elbow: [1, 0.8, 0],
}
