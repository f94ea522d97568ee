// Poses that many movements begin and end with.
import type { Arm, Pose, Step } from './mouvement'

export const HANG: Arm = [2, 7, 6, 14, 24, 0, 14]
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
