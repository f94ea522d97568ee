// In the water: there is no ground to stand on, the legs go by their own angles.
import type { Movement } from './mouvement'

/** Keeps his head out: the legs stir one after the other, the hands smooth the water. */
export const tread: Movement = {
  frames: 48,
  loop: true,
  mirror: true,
  follow: { arm: [4, 0.8, 0.8] },
  keys: {
    0: {
      pelvis: [0, 9, 0],
      hips: [10, -3, 2],
      chest: [12, 2, -1],
      head: [-6, 0, 0],
      freeL: 1,
      freeR: 1,
      legL: [52, 24, 16, 64, 6],
      armL: [44, 34, -6, 54, 66, -6, 6],
    },
    6: { legL: [38, 30, 4, 26, 24], armL: [40, 52, -18, 42, 46, 4, 4] },
    12: {
      pelvis: [0, 12.5, 0.6],
      legL: [20, 12, 4, 14, 44],
      armL: [38, 60, -24, 40, 76, 8, 4],
      head: [-8, 2, 0],
    },
    18: { legL: [22, 6, 10, 54, 30], armL: [42, 48, -10, 50, 96, 0, 6] },
  },
}

/** Breaststroke: pull, breathe, kick, and glide on it. */
export const swim: Movement = {
  frames: 50,
  loop: true,
  follow: { arm: [6, 0.85, 1] },
  keys: {
    0: {
      pelvis: [0, -4, 0],
      hips: [84, 0, 0],
      chest: [86, 0, 0],
      head: [70, 0, 0],
      freeL: 1,
      freeR: 1,
      legL: [2, 4, 0, 6, 58],
      legR: [2, 4, 0, 6, 58],
      armL: [168, 4, 0, 6, 80, 0, 4],
      armR: [168, 4, 0, 6, 80, 0, 4],
    },
    8: {
      armL: [160, 24, 0, 8, 100, 4, 4],
      armR: [160, 24, 0, 8, 100, 4, 4],
      legL: [3, 4, 0, 8, 56],
      legR: [3, 4, 0, 8, 56],
    },
    16: {
      pelvis: [0, 1, 0],
      hips: [72, 0, 0],
      chest: [62, 0, 0],
      armL: [112, 58, -10, 50, 60, 8, 6],
      armR: [112, 58, -10, 50, 60, 8, 6],
      head: [34, 0, 0],
    },
    22: {
      pelvis: [0, 3, 0],
      hips: [66, 0, 0],
      chest: [48, 0, 0],
      head: [12, 0, 0],
      armL: [64, 16, 26, 112, 30, 0, 8],
      armR: [64, 16, 26, 112, 30, 0, 8],
      legL: [26, 16, 8, 78, 20],
      legR: [26, 16, 8, 78, 20],
    },
    28: {
      pelvis: [0, 1, 0],
      hips: [72, 0, 0],
      legL: [46, 32, 20, 116, -12],
      legR: [46, 32, 20, 116, -12],
      armL: [104, 4, 16, 86, 50, 0, 6],
      armR: [104, 4, 16, 86, 50, 0, 6],
      chest: [62, 0, 0],
      head: [40, 0, 0],
    },
    33: {
      legL: [26, 40, 10, 44, 6],
      legR: [26, 40, 10, 44, 6],
      armL: [148, 2, 4, 34, 70, 0, 4],
      armR: [148, 2, 4, 34, 70, 0, 4],
    },
    38: {
      pelvis: [0, -4, 0],
      hips: [85, 0, 0],
      chest: [88, 0, 0],
      head: [84, 0, 0],
      legL: [4, 16, 0, 6, 50],
      legR: [4, 16, 0, 6, 50],
      armL: [170, 2, 0, 6, 80, 0, 4],
      armR: [170, 2, 0, 6, 80, 0, 4],
    },
    44: { legL: [0, 3, 0, 4, 60], legR: [0, 3, 0, 4, 60] },
  },
}
