// How people get about: gaits on two feet, upright and crouched. Loops; the second half mirrors the first.
import type { Movement } from './mouvement'
import { ON_KNEE, RUNNING } from './poses'

/** A heavy man's walk: he falls onto the heel, the hip takes it, the shoulders roll against the hips. */
export const walk: Movement = {
  frames: 33,
  loop: true,
  mirror: true,
  speed: 1.25,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 20,
      at: [-1.6, 32.5],
      yaw: 8,
      strike: 19,
      flat: 3.6,
      rise: 8.5,
      push: 43,
      lift: 0.5,
      peak: 0.3,
      trail: 13,
      swing: 14,
    },
  ],
  keys: {
    0: { hips: [2, -6, 0.5], armL: [-19, 6, 2, 14, 22, 0, 22], armR: [14, 5, 10, 27, 14, 2, 18] },
    1.5: {
      pelvis: [0.7, -4, 0.3],
      chest: [4, 5.5, 0],
      head: [2, 0.5, 0],
      armL: [-19, 6, 2, 11],
      armR: [13, 5, 12, 33],
    },
    4.5: { hips: [3, -4, 3.6], head: [3.2, 0.8, -0.3] },
    6.5: { chest: [4.8, 3, -1.8] },
    9.5: {
      pelvis: [2.4, -0.8, -0.5],
      hips: [2, 1, 1.4],
      armL: [-1, 7, 6, 12, 20, 0, 22],
      armR: [-4, 7, 6, 24, 18, 0, 20],
    },
    13: { chest: [3.2, -3.5, -1], head: [1.2, -0.2, -0.5] },
  },
}

/** Not a runner's run: the weight comes down hard, the heel swings up behind, the fists go to the breastbone. */
export const run: Movement = {
  frames: 21,
  loop: true,
  mirror: true,
  speed: 3.2,
  follow: { arm: [6, 0.7, 0.8] },
  steps: [
    { side: 'L', from: 0, to: 7.3, at: [-3.4, 24], yaw: 6, strike: 10, flat: 1.8, rise: 2.8, ...RUNNING },
  ],
  keys: {
    0: { hips: [10, -7, 1], head: [5, 1, 0], kneeL: 3 },
    3: { pelvis: [1.4, -8.5, 0], hips: [12, -3, 4.5], chest: [16, 6, -2.5] },
    4.5: { head: [8, 0.5, -0.5], armL: [-10, 14, 8, 84, 12, 0, 58], armR: [-14, 15, 4, 90, 12, 0, 58] },
    8.6: { pelvis: [0.5, -1.6, 0.8], hips: [9, 7, 0.5] },
    9.6: { chest: [12, -12, -0.5], armL: [24, 9, 22, 102, 6, 0, 62], armR: [-44, 17, 0, 78, 14, 0, 54] },
  },
}

/** Crouched and listening: the weight on the front foot, a forearm over the knee, ready to get up. */
export const crouch: Movement = {
  frames: 120,
  loop: true,
  on: { L: 'thigh.L' },
  steps: [
    { side: 'L', from: 0, to: 120, at: [4, 15], yaw: 14 },
    { side: 'R', from: 0, to: 120, at: [-4, -21], yaw: -20, tiptoe: 30 },
  ],
  keys: {
    0: {
      pelvis: [1, -42, -7],
      hips: [19, -8, 0],
      chest: [33, -3, 0],
      head: [5, 4, 0],
      gripL: 1,
      holdL: ON_KNEE,
      armL: [34, 20, 16, 62, 20, 0, 34],
      armR: [28, 20, 6, 40, 26, 0, 28],
      kneeL: 8,
      kneeR: 6,
    },
    22: { chest: [30.5, -3, 0.5], armR: [27, 22, 10, 43] },
    30: { head: [3, 21, -1], pelvis: [1.8, -41.4, -6.5] },
    46: { head: [3, 19, -1], chest: [33, 1, 0] },
    60: { chest: [32, -1, 0], hips: [19.5, -7, 1] },
    66: { pelvis: [0, -42.4, -7.4], armR: [29, 21, 10, 38] },
    76: { head: [4, -19, 1] },
    84: { chest: [30.5, -6, -0.5] },
    100: { head: [5, -16, 1] },
  },
}

/** Crouched walk: the foot feels for the ground before it takes the weight, and the head keeps level. */
export const sneak: Movement = {
  frames: 36,
  loop: true,
  mirror: true,
  speed: 1.1,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 22.5,
      at: [0, 31],
      yaw: 11,
      strike: 13,
      flat: 4.5,
      rise: 9,
      push: 46,
      lift: 5,
      trail: 10,
      swing: 18,
    },
  ],
  keys: {
    0: { hips: [21, -9, 0], head: [5, 1, 0], kneeL: 6 },
    1.5: { chest: [35, 6, 0], armL: [6, 22, 8, 76, 30, 0, 30], armR: [46, 13, 20, 72, 36, 4, 24] },
    4: { pelvis: [1.4, -27.5, -3] },
    6: { hips: [23, -5, 3.5], head: [6.5, 1, -0.5] },
    8: { chest: [37.5, 2, -3] },
    12: { pelvis: [3.6, -24, -4.5], armL: [30, 20, 12, 72], armR: [21, 22, 8, 80] },
  },
}

/** Stands, breathes, and lets the weight go from one leg to the other. */
export const idle: Movement = {
  frames: 120,
  loop: true,
  steps: [
    { side: 'L', from: 0, to: 120, at: [1, 2], yaw: 10 },
    { side: 'R', from: 0, to: 120, at: [-1, -2], yaw: -13 },
  ],
  keys: {
    0: {
      pelvis: [2.6, -0.9, 0],
      hips: [0, -2, 2.6],
      chest: [3, -1, -1],
      head: [1, -2, 0],
      armL: [2, 6, 8, 15],
      armR: [4, 8, 8, 19],
    },
    18: { chest: [1, -1, -0.6], armL: [1, 7, 8, 17], armR: [3, 9, 8, 21] },
    40: { chest: [3.4, 0, -0.4], head: [2, 4, 1], armL: [2, 6, 8, 14], armR: [4, 8, 8, 18] },
    58: { pelvis: [-0.6, -0.5, 0.6], hips: [0, 0, 0], chest: [1.2, 0, 0.4] },
    74: { pelvis: [-2, -0.8, 0.2], hips: [0, 1, -2], head: [1, 5, 1], armL: [4, 8, 8, 18] },
    80: { chest: [3.2, 1, 0.8], armR: [2, 6, 8, 14] },
    99: { chest: [1, 0, 0.2], head: [0, -3, -1], armL: [2, 7, 8, 17], armR: [2, 7, 8, 16] },
  },
}

/** Has been waiting for a while: looks along the road, rubs his neck, looks the other way. */
export const idle_long: Movement = {
  frames: 300,
  loop: true,
  on: { R: 'spine' },
  steps: [
    { side: 'L', from: 0, to: 148, at: [1, 2], yaw: 10, rise: 143, push: 20, lift: 4 },
    { side: 'L', from: 157, to: 252, at: [6, 6], yaw: 20, strike: 5, flat: 2, rise: 247, push: 20, lift: 4 },
    { side: 'L', from: 261, to: 300, at: [1, 2], yaw: 10, strike: -8, flat: 2 },
    { side: 'R', from: 0, to: 300, at: [-1, -2], yaw: -13 },
  ],
  keys: {
    0: {
      pelvis: [2.6, -0.9, 0],
      hips: [0, -2, 2.6],
      chest: [3, -1, -1],
      head: [1, -2, 0],
      armL: [2, 6, 8, 15],
      armR: [4, 8, 8, 19],
      gripR: 0,
    },
    20: { chest: [1, -1, -0.8] },
    34: { head: [0, 32, 2], chest: [2.6, 8, 0] },
    58: { head: [-2, 38, 1], chest: [1, 10, 0] },
    74: { head: [2, 4, 0], chest: [3, 2, 0], pelvis: [1.6, -0.6, 0], armR: [4, 8, 8, 20], gripR: 0 },
    86: {
      armR: [70, 58, -24, 112, 20, 0, 14],
      holdR: { at: [-19, 163, -12], fingers: [0.9, -0.1, -0.3], palm: [0.2, 0.1, 1], elbow: [-0.8, 0.2, 1] },
    },
    88: { gripR: 0 },
    97: { gripR: 1, head: [17, 4, -4], chest: [5, 4, -3] },
    102: {
      holdR: { at: [-20, 164, -11], fingers: [0.9, -0.1, -0.3], palm: [0.2, 0.1, 1], elbow: [-0.8, 0.25, 1] },
    },
    109: {
      holdR: { at: [-17, 161, -13], fingers: [0.9, -0.2, -0.3], palm: [0.2, 0.1, 1], elbow: [-0.8, 0.15, 1] },
      head: [19, 0, -6],
    },
    116: {
      holdR: { at: [-20, 164, -11], fingers: [0.9, -0.1, -0.3], palm: [0.2, 0.1, 1], elbow: [-0.8, 0.25, 1] },
    },
    120: { gripR: 1, head: [12, -2, -3], armR: [110, 50, -20, 132] },
    131: { gripR: 0, armR: [62, 40, -14, 108] },
    141: { armR: [18, 14, 6, 56, 20, 0, 14], head: [2, -2, 0], chest: [3, -1, 0] },
    149: { pelvis: [-3.4, -1, 0], hips: [0, 2, -1], armL: [2, 7, 8, 15], armR: [3, 8, 8, 18, 24, 0, 14] },
    164: { pelvis: [-3, -2, 1], hips: [0, 5, -3], chest: [4, 2, 1.6] },
    184: { chest: [1.4, 1, 1.2], armL: [6, 9, 10, 24], armR: [1, 5, 8, 13] },
    200: { head: [1, -34, -2], chest: [3, -6, 1] },
    226: { head: [2, -30, -1], chest: [1.2, -7, 1] },
    240: { head: [4, -4, 0], pelvis: [-3.4, -1.4, 0.6], hips: [0, 4, -2] },
    268: { pelvis: [1.4, -0.8, 0], hips: [0, -1, 1.6], chest: [3, 0, 0] },
    284: { chest: [1, -1, -0.6], armL: [1, 7, 8, 17], armR: [3, 9, 8, 21] },
  },
}

/**
 * Centimetres covered by each frame, left and then forward; `travelOf` divides them by 100 and
 * runs a curve through the keys. The first 53 cm in 5 frames make 53 / 5 * 30 = 318 cm/s, close to
 * the 3.2 m/s of `run`, so the body comes in at running pace. The next stretches average 288, 205,
 * 103 and 30 cm/s, and the last 19 frames add 1 cm. The steps of `run_stop` stand at places on
 * this same ground: the last two, at 186 and 172, have the final 175 between them. Change these
 * distances and those steps must move too, or the legs reach for footfalls the hips have missed.
 */
const BRAKE: [frame: number, x: number, z: number][] = [
  [0, 0, 0],
  [5, 0, 53],
  [10, 0, 101],
  [16, 0, 142],
  [23, 0, 166],
  [31, 0, 174],
  [50, 0, 175],
]

/** Out of a run: the heel goes in, the weight arrives late, and he has to breathe. */
export const run_stop: Movement = {
  frames: 51,
  travel: BRAKE,
  steps: [
    { side: 'R', from: -10.5, to: -3.3, at: [5, -85], yaw: -5, ...RUNNING },
    {
      side: 'L',
      from: 0,
      to: 9,
      at: [-5, 28],
      yaw: 5,
      strike: 9,
      flat: 1.6,
      rise: 4,
      ...RUNNING,
      lift: 8,
    },
    {
      side: 'R',
      from: 8.5,
      to: 22,
      at: [2, 128],
      yaw: -14,
      strike: 22,
      flat: 4,
      rise: 17,
      push: 30,
      lift: 5,
      swing: 8,
    },
    { side: 'L', from: 17, to: 50, at: [1, 186], yaw: 12, strike: 16, flat: 4 },
    { side: 'R', from: 29, to: 50, at: [-2, 172], yaw: -13, strike: -8, flat: 3 },
  ],
  keys: {
    0: {
      pelvis: [0, -5, 0],
      hips: [9, -9, 0],
      chest: [13, 9, 0],
      head: [4, 1, 0],
      armL: [-42, 17, 0, 78, 14, 0, 54],
      armR: [24, 9, 22, 102, 6, 0, 62],
    },
    4: { pelvis: [0.6, -8, -1] },
    9: {
      hips: [-4, 8, 0],
      chest: [-2, -6, 0],
      pelvis: [0, -8, -9],
      armL: [26, 24, 6, 76],
      armR: [-30, 26, 6, 64],
    },
    14: {
      hips: [-8, 6, -2],
      chest: [-6, 2, 0],
      pelvis: [-1, -18, -12],
      head: [8, 0, 0],
      armL: [36, 36, 6, 58, 20, 0, 20],
      armR: [20, 36, 6, 56, 20, 0, 20],
    },
    21: {
      hips: [4, -3, 2],
      chest: [14, 0, 0],
      pelvis: [1, -14, -2],
      armL: [34, 26, 6, 46],
      armR: [32, 26, 6, 46],
    },
    27: {
      hips: [8, 0, 0],
      chest: [21, 0, 0],
      pelvis: [0.5, -8, 3],
      head: [10, 0, 0],
      armL: [12, 14, 6, 26],
      armR: [12, 14, 6, 26],
    },
    35: {
      hips: [2, 0, 0],
      chest: [5, 0, 0],
      pelvis: [0, -2, 0],
      head: [-2, 0, 0],
      armL: [0, 10, 6, 18],
      armR: [0, 10, 6, 18],
    },
    43: { chest: [8, 0, 0], pelvis: [0, -2, 0], head: [2, 0, 0], armL: [5, 9, 6, 20], armR: [5, 9, 6, 20] },
    50: {
      hips: [1, 0, 0],
      chest: [4, 0, 0],
      pelvis: [0, -1.4, 0],
      head: [0, 0, 0],
      armL: [2, 8, 6, 16, 24, 0, 14],
      armR: [2, 8, 6, 16, 24, 0, 14],
    },
  },
}
