// People who talk, greet and shout: the hands say it before the arm has got there, the head stresses it.
import { HANG, type Movement } from './mouvement'
import { NEUTRAL, ON_CHEST, stand } from './poses'

/** Small beats of the hands come through. */
const LIVELY = { arm: [6.5, 0.6, 0.9] } as const

/** Explains something, and has no answer to it either. */
export const talk: Movement = {
  frames: 121,
  follow: LIVELY,
  steps: stand(121),
  keys: {
    0: NEUTRAL,
    9: { armR: [6, 8, 8, 40, 10, 0, 18], head: [2, -3, 0] },
    14: { armR: [20, 8, 10, 88, -14, -8, 16], chest: [1, -5, 0] },
    18: { pelvis: [-2.4, -0.5, 0], hips: [0, -2, -1.6], head: [5, 2, -2] },
    20: { armR: [25, 13, 4, 66, -42, 6, 10], chest: [4, -3, 0] },
    25: { armR: [19, 10, 8, 86, -26, -10, 14], head: [0, 3, -2], armL: HANG },
    31: { armR: [27, 15, 2, 64, -50, 8, 8], head: [6, 4, -1], chest: [4.5, -2, 0] },
    36: { armL: [8, 8, 8, 44, 4, 0, 18] },
    39: { armR: [18, 10, 8, 84, -28, -6, 14], head: [1, 2, 1] },
    44: { chest: [1, 1, 0], pelvis: [-2, -0.2, 0], armL: [16, 10, 10, 82, -24, -6, 16] },
    49: {
      armL: [20, 24, -10, 74, -66, 4, 6],
      armR: [22, 24, -10, 72, -66, 4, 6],
      head: [3, 0, 6],
      chest: [-1, 2, 0],
    },
    60: {
      armL: [18, 22, -8, 76, -60, 2, 8],
      armR: [20, 23, -8, 74, -62, 2, 8],
      head: [4, -2, 5],
      chest: [1, 2, 0],
    },
    66: { pelvis: [1.4, -0.4, 0], hips: [0, 2, 1] },
    70: { armL: [9, 9, 8, 48, 0, 0, 18], armR: [24, 6, 18, 92, 12, -8, 24], head: [1, 3, 0] },
    76: { armR: [30, 8, 14, 68, 22, 8, 20], head: [7, 2, -1], chest: [5, 2, 0] },
    82: { armL: HANG, armR: [24, 7, 16, 84, 16, -4, 22], head: [2, 1, -1] },
    88: { armR: [28, 9, 12, 66, 18, 8, 18], head: [6, -1, 0], chest: [4, 0, 0] },
    100: { armR: [8, 8, 8, 34, 20, 2, 16], pelvis: [0.6, -0.2, 0], hips: [0, 0, 0.5] },
    112: NEUTRAL,
    120: NEUTRAL,
  },
}

/** One thumb in the belt; the other hand shows where it happened. */
export const talk_2: Movement = {
  frames: 121,
  on: { R: 'hips' },
  follow: LIVELY,
  steps: stand(121),
  keys: {
    0: NEUTRAL,
    8: {
      armR: [-4, 16, 8, 46, 30, 0, 30],
      holdR: { at: [-27, 110, 9], fingers: [0.35, -1, 0.5], palm: [1, 0.1, -0.5], elbow: [-1, 0, -0.8] },
    },
    16: { gripR: 1, pelvis: [-3, -0.8, 0], hips: [0, -3, -2.4], armL: [14, 9, 10, 66, 6, 0, 20] },
    24: { armL: [34, 34, -12, 58, 4, -6, 16], head: [0, 20, 0], chest: [2, 9, 0] },
    30: { armL: [40, 42, -14, 40, 10, 4, 12], head: [1, 28, 0] },
    40: { armL: [37, 40, -14, 46, 8, 0, 14], head: [2, 24, 1] },
    46: { armL: [24, 14, 8, 80, -8, -8, 16], head: [1, -2, -2], chest: [2, 0, 0] },
    52: { armL: [29, 17, 4, 60, -34, 8, 10], head: [6, -3, -2] },
    58: { armL: [22, 13, 8, 82, -20, -8, 16], head: [1, -2, -1] },
    64: { armL: [30, 18, 2, 58, -44, 8, 8], head: [6, -1, 0], chest: [5, -1, 0], pelvis: [-2.4, -1, 0] },
    74: { armL: [26, 17, 4, 66, -38, 2, 10], head: [3, 3, 4] },
    82: { armL: [26, 10, 16, 92, 20, -6, 24], chest: [2, -3, 0] },
    87: { armL: [32, 14, 10, 62, 30, 10, 18], head: [7, 0, 0] },
    92: { gripR: 1, pelvis: [-1, -0.4, 0], hips: [0, -1, -1] },
    100: { armL: [6, 8, 8, 32, 22, 2, 16] },
    106: { gripR: 0, armR: [0, 12, 6, 26, 26, 0, 20] },
    114: NEUTRAL,
    120: NEUTRAL,
  },
}

/** Both hands at once, a hand to the chest, the weight on one hip. */
export const talk_f: Movement = {
  frames: 127,
  on: { R: 'spine' },
  follow: LIVELY,
  steps: stand(127),
  keys: {
    0: NEUTRAL,
    12: {
      armL: [14, 4, 22, 92, 10, -6, 16],
      armR: [16, 4, 22, 94, 10, -6, 16],
      pelvis: [3, -0.9, 0],
      hips: [0, 3, 3],
    },
    18: {
      armL: [20, 8, 12, 80, -36, 6, 8],
      armR: [22, 9, 12, 78, -38, 6, 8],
      head: [4, -4, 5],
      chest: [3, -2, -2],
    },
    24: { armL: [15, 5, 20, 96, -10, -8, 14], armR: [17, 5, 20, 98, -10, -8, 14], head: [0, -3, 4] },
    30: {
      armL: [22, 14, 4, 76, -50, 8, 6],
      armR: [24, 15, 4, 74, -52, 8, 6],
      head: [5, 2, 3],
      chest: [4, 0, -2],
    },
    38: { armL: [12, 6, 16, 84, -4, 0, 14], armR: [20, 6, 20, 96, 0, 0, 14], head: [1, 5, -3] },
    40: {
      holdR: ON_CHEST,
      gripR: 0,
    },
    48: { gripR: 1, armL: [8, 6, 14, 66, 20, 0, 18], chest: [-1, 3, -1], head: [5, 7, -5] },
    62: { gripR: 1, head: [2, 3, -6], pelvis: [2.4, -0.6, 0] },
    70: { gripR: 0, armR: [30, 14, 8, 84, -30, -6, 10], chest: [2, 0, 0] },
    75: { armR: [36, 24, -4, 56, -56, 8, 6], head: [6, -5, 2], armL: [14, 6, 18, 88, 4, -4, 16] },
    82: {
      armR: [28, 14, 6, 84, -34, -6, 12],
      armL: [22, 12, 6, 74, -42, 8, 8],
      head: [1, -2, 3],
      pelvis: [-1, -0.4, 0],
      hips: [0, -1, -1],
    },
    89: {
      armR: [33, 22, -2, 60, -54, 8, 6],
      armL: [16, 8, 12, 88, -16, -6, 12],
      head: [6, 0, 3],
      chest: [4, 1, 0],
    },
    98: { armR: [14, 5, 20, 88, 10, 0, 18], armL: [14, 5, 20, 88, 10, 0, 18] },
    108: {
      armR: [5, 7, 10, 34, 22, 0, 16],
      armL: [5, 7, 10, 34, 22, 0, 16],
      pelvis: [-0.4, -0.1, 0],
      hips: [0, 0, 0],
    },
    118: NEUTRAL,
    126: NEUTRAL,
  },
}

/** Sees somebody he knows, a way off, and wants to be seen. */
export const wave: Movement = {
  frames: 178,
  follow: LIVELY,
  steps: stand(178),
  keys: {
    0: NEUTRAL,
    8: { head: [-3, 0, 0], chest: [-1, 0, 0] },
    12: { armR: [30, 20, 0, 70, 10, 0, 16], pelvis: [1.5, -0.3, 0] },
    22: {
      armR: [30, 70, -74, 100, 20, 0, 4],
      chest: [-2, -6, -3],
      head: [-4, 0, 3],
      pelvis: [2.6, 0.6, 0],
      hips: [0, -2, 2],
    },
    30: { armR: [28, 78, -78, 76, 20, -12, 2], head: [-3, 0, 2] },
    38: { armR: [30, 70, -74, 120, 20, 12, 4], chest: [-1.5, -6, -2] },
    46: { armR: [28, 78, -78, 74, 20, -14, 2], head: [-4, 1, 4] },
    54: { armR: [30, 70, -74, 118, 20, 12, 4], armL: [2, 9, 6, 18] },
    62: { armR: [28, 77, -78, 78, 20, -12, 2], head: [-2, 0, 2] },
    70: { armR: [30, 69, -74, 116, 20, 10, 4], chest: [-1, -5, -2] },
    79: { armR: [28, 74, -76, 84, 20, -10, 3], pelvis: [2.2, 0.3, 0] },
    88: { armR: [32, 66, -72, 112, 20, 8, 5], head: [-3, -1, 3] },
    98: { armR: [34, 64, -68, 100, 20, 0, 6] },
    112: { armR: [32, 54, -56, 108, 14, -6, 12], head: [1, 0, 1], chest: [0, -4, -1] },
    124: { armR: [28, 40, -36, 104, 10, 0, 14], head: [4, 0, 0] },
    140: { armR: [12, 14, -2, 50, 20, 4, 16], pelvis: [1, 0, 0], hips: [0, -1, 1] },
    154: { ...NEUTRAL, head: [2, 0, 0], armR: [-2, 8, 6, 12, 24, 0, 14] },
    168: NEUTRAL,
    177: NEUTRAL,
  },
}

/** From the belly, through both hands. */
export const yell: Movement = {
  frames: 97,
  on: { L: 'head', R: 'head' },
  steps: [
    { side: 'L', from: 0, to: 10, rise: 6, push: 18, lift: 5 },
    { side: 'L', from: 17, to: 76, at: [2, 24], yaw: 8, strike: 12, flat: 3, rise: 72, push: 14, lift: 4 },
    { side: 'L', from: 84, to: 97, strike: -8 },
    { side: 'R', from: 0, to: 97, yaw: -14 },
  ],
  keys: {
    0: NEUTRAL,
    8: {
      pelvis: [-2, -2, -2],
      chest: [-7, 0, 0],
      head: [-8, 0, 0],
      armL: [-10, 14, 6, 40, 10, 0, 30],
      armR: [-10, 14, 6, 40, 10, 0, 30],
    },
    15: { armL: [60, 30, 20, 118, -10, 0, 10], armR: [60, 30, 20, 118, -10, 0, 10] },
    18: {
      holdL: { at: [13, 146, 23], fingers: [-0.3, 1, -0.1], palm: [-1, 0, -0.5], elbow: [0.8, -1, 0.2] },
    },
    19: {
      holdR: { at: [-13, 146, 23], fingers: [0.3, 1, -0.1], palm: [1, 0, -0.5], elbow: [-0.8, -1, 0.2] },
      gripL: 0.7,
      gripR: 0.7,
      pelvis: [1, -4, 10],
      hips: [8, 0, 0],
      chest: [14, 0, 0],
      head: [-6, 0, 0],
    },
    22: { gripL: 1, gripR: 1 },
    27: { chest: [19, 0, 0], head: [-13, 0, 0], pelvis: [1, -5.5, 12] },
    36: { chest: [13, 0, 0], head: [-3, 0, 0], pelvis: [1, -4, 10] },
    44: { chest: [6, 1, 0], head: [-6, 2, 0], pelvis: [0, -3, 7] },
    52: { chest: [20, 0, 0], head: [-14, 0, 0], pelvis: [1, -6, 13] },
    66: { chest: [15, 0, 0], head: [-6, 0, 0], gripL: 1, gripR: 1 },
    75: {
      gripL: 0,
      gripR: 0,
      armL: [34, 18, 10, 70, 10, 0, 16],
      armR: [34, 18, 10, 70, 10, 0, 16],
      pelvis: [-2, -4, 6],
    },
    82: { chest: [4, 0, 0], head: [-2, 0, 0], hips: [1, 0, 0], pelvis: [-2, -1.5, 0] },
    92: NEUTRAL,
    96: NEUTRAL,
  },
}

/** Throws it down, turns half away, and has to say it again. */
export const angry: Movement = {
  frames: 103,
  steps: stand(103),
  follow: { arm: [5.5, 0.55, 0.9] },
  keys: {
    0: NEUTRAL,
    7: { chest: [-3, -10, 0], pelvis: [-2, -2, -1], head: [0, 0, 0] },
    11: { armR: [70, 22, 8, 112, 20, 0, 72], chest: [-4, -14, 2] },
    17: {
      armR: [24, 10, 14, 34, 30, 0, 84],
      chest: [17, 9, 0],
      head: [3, 2, 0],
      pelvis: [1.5, -3.5, 3],
      hips: [6, 4, 0],
      armL: [-8, 16, 8, 42, 20, 0, 76],
    },
    24: { armR: [22, 12, 14, 42, 30, 0, 84], chest: [12, 7, 0], pelvis: [1.5, -2, 2] },
    32: { armR: [66, 24, 6, 108, 20, 0, 80], chest: [0, -8, 0], head: [-2, 0, 0], pelvis: [0, -1, 0] },
    38: {
      armR: [26, 12, 12, 36, 30, 0, 86],
      chest: [18, 8, 0],
      head: [4, 2, 0],
      pelvis: [2, -4, 4],
      hips: [7, 4, 0],
    },
    50: { armR: [12, 12, 10, 46, 24, 0, 60], chest: [8, 12, 0], head: [9, 22, 0], pelvis: [2.5, -2, 0] },
    58: {
      armL: [30, 36, -20, 78, -50, 6, 6],
      armR: [28, 34, -20, 74, -50, 6, 6],
      chest: [0, 2, 0],
      head: [-5, -6, 0],
    },
    64: {
      armL: [34, 46, -24, 60, -62, 10, 4],
      armR: [32, 44, -24, 58, -62, 10, 4],
      head: [-7, -10, 3],
      hips: [0, 0, 0],
    },
    74: {
      armL: [14, 16, 4, 34, 10, 0, 20],
      armR: [14, 16, 4, 34, 10, 0, 20],
      chest: [6, 0, 0],
      head: [8, -12, 0],
      pelvis: [0, -1.5, 0],
    },
    88: { ...NEUTRAL, head: [6, -6, 0], chest: [4, 0, 0] },
    102: NEUTRAL,
  },
}
