// How people get about: gaits on two feet, upright and crouched. Loops; the second half mirrors the first.
import type { Movement } from './mouvement'

export const walk: Movement = {
  frames: 33,
  loop: true,
  mirror: true,
  speed: 1.25,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 20.5,
      at: [-3.8, 30],
      yaw: 7,
      strike: 20,
      flat: 3.2,
      rise: 9.5,
      push: 52,
      lift: 2,
    },
  ],
  keys: {
    0: { hips: [2, -6, 0], chest: [3, 5, 0], head: [1, 1, 0], armL: [-17, 7, 8, 12, 24, 0, 16] },
    2: { pelvis: [0.4, -3.6, 0.6] },
    4: { hips: [3, -3, 3.2], chest: [4.2, 3, -1.4], armL: [-20, 8, 8, 10] },
    9: { pelvis: [2.2, -0.4, 0], hips: [2, 1, 1.5], armL: [-8, 7, 8, 13], armR: [6, 7, 8, 18] },
    13: { head: [2.2, -1, 0.5] },
  },
}

export const run: Movement = {
  frames: 21,
  loop: true,
  mirror: true,
  speed: 3.2,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 6.8,
      at: [-5, 22],
      yaw: 5,
      strike: 9,
      flat: 1.6,
      rise: 3,
      push: 56,
      lift: 25,
      swing: 30,
    },
  ],
  keys: {
    0: { hips: [9, -9, 0], chest: [13, 9, 0], head: [4, 1, 0], armL: [-38, 12, 4, 82, 10, 0, 45], kneeL: 3 },
    1.5: { armL: [-42, 13, 4, 80] },
    2.8: { pelvis: [0.8, -8.5, 0], hips: [11, -4, 4], chest: [15, 5, -2] },
    6: { head: [6, -1, 0] },
    8.8: { pelvis: [0.3, -1, 0.8], hips: [8, 5, 1] },
    6.5: { armL: [-8, 10, 10, 92], armR: [4, 10, 10, 96] },
  },
}

/** Crouched and listening: the weight on the front foot, ready to get up. */
export const crouch: Movement = {
  frames: 120,
  loop: true,
  steps: [
    { side: 'L', from: 0, to: 120, at: [2, 17], yaw: 12 },
    { side: 'R', from: 0, to: 120, at: [-2, -21], yaw: -24, tiptoe: 46 },
  ],
  keys: {
    0: {
      pelvis: [0.5, -43, -4],
      hips: [13, -8, 0],
      chest: [27, -3, 0],
      head: [4, 4, 0],
      // One hand on the knee, the other near the ground.
      gripL: 1,
      holdL: { at: [15, 60, 24], fingers: [-0.25, -0.45, 1], palm: [0, -1, -0.3], elbow: [0.7, 0.1, -1] },
      armL: [34, 10, 16, 62, 20, 0, 30],
      armR: [18, 13, 8, 28, 20, 0, 26],
      kneeL: 10,
      kneeR: 14,
    },
    22: { chest: [24.5, -3, 0.5], armR: [20, 14, 8, 30] },
    30: { head: [3, 17, -1], pelvis: [1.2, -42.4, -3.5] },
    46: { head: [3, 16, -1] },
    60: { chest: [27.5, -1, 0], hips: [13.5, -7, 1] },
    66: { pelvis: [-0.4, -43.4, -4.4], armR: [16, 13, 8, 26] },
    78: { head: [4, -13, 1] },
    84: { chest: [24.8, -4, -0.5] },
    98: { head: [4.5, -12, 1] },
  },
}

/** Crouched walk: the foot feels for the ground before it takes the weight. */
export const sneak: Movement = {
  frames: 36,
  loop: true,
  mirror: true,
  speed: 1.1,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 22,
      at: [-3, 33],
      yaw: 9,
      strike: 9,
      flat: 4.5,
      rise: 12,
      push: 44,
      lift: 7,
      swing: 12,
    },
  ],
  keys: {
    0: { hips: [17, -8, 0], chest: [30, 5, 0], head: [5, 1, 0], armL: [8, 11, 16, 48, 22, 0, 28], kneeL: 10 },
    3: { pelvis: [0.5, -27.5, 1] },
    5: { hips: [18, -5, 3], chest: [32, 3, -2], armL: [4, 12, 16, 46] },
    11: { pelvis: [2.6, -24.4, 0], armL: [16, 11, 16, 52], armR: [24, 11, 16, 56] },
    14: { head: [6.5, -1, 0] },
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
      armR: [60, 40, 10, 120, 20, 0, 14],
      holdR: { at: [-5, 155, -10], fingers: [0.9, 0.35, -0.25], palm: [0.2, 0.1, 1], elbow: [-1, 0.55, 0.5] },
    },
    96: { gripR: 1, head: [17, 4, -4], chest: [5, 4, -3] },
    102: {
      holdR: { at: [-7, 157, -9], fingers: [0.9, 0.35, -0.25], palm: [0.2, 0.1, 1], elbow: [-1, 0.6, 0.5] },
    },
    109: {
      holdR: { at: [-4, 153, -10], fingers: [0.9, 0.3, -0.25], palm: [0.2, 0.1, 1], elbow: [-1, 0.5, 0.5] },
      head: [19, 0, -6],
    },
    116: {
      holdR: { at: [-7, 157, -9], fingers: [0.9, 0.35, -0.25], palm: [0.2, 0.1, 1], elbow: [-1, 0.6, 0.5] },
    },
    122: { gripR: 1, head: [12, -2, -3] },
    134: { gripR: 0, armR: [24, 14, 10, 62, 20, 0, 14], head: [2, -2, 0], chest: [3, -1, 0] },
    142: { pelvis: [-3.4, -1, 0], hips: [0, 2, -1], armL: [2, 7, 8, 15], armR: [3, 8, 8, 18, 24, 0, 14] },
    164: { pelvis: [-3, -2, 1], hips: [0, 5, -3], chest: [4, 2, 1.6] },
    184: { chest: [1.4, 1, 1.2], armL: [6, 9, 10, 24], armR: [1, 5, 8, 13] },
    200: { head: [1, -34, -2], chest: [3, -6, 1] },
    226: { head: [2, -30, -1], chest: [1.2, -7, 1] },
    240: { head: [4, -4, 0], pelvis: [-3.4, -1.4, 0.6], hips: [0, 4, -2] },
    268: { pelvis: [1.4, -0.8, 0], hips: [0, -1, 1.6], chest: [3, 0, 0] },
    284: { chest: [1, -1, -0.6], armL: [1, 7, 8, 17], armR: [3, 9, 8, 21] },
  },
}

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
    { side: 'R', from: -10.5, to: -3.3, at: [5, -85], yaw: -5, push: 56, lift: 24, swing: 30 },
    {
      side: 'L',
      from: 0,
      to: 9,
      at: [-5, 28],
      yaw: 5,
      strike: 9,
      flat: 1.6,
      rise: 4,
      push: 54,
      lift: 14,
      swing: 20,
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
      armL: [-38, 12, 4, 82, 10, 0, 45],
      armR: [34, 12, 4, 92, 10, 0, 45],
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
