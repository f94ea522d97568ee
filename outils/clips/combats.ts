// Blows given and taken. The hips turn first, the blade or the fist comes last.
import type { Arm, Hold, Movement, Triple } from './mouvement'
import { NEUTRAL, ON_CHEST, stand } from './poses'

/**
 * Describes fights as data: step entries with the frames they cover, and sparse keys, where a
 * channel may be left out. animate turns each movement into frames, and a channel's curve runs
 * through its own keys, rests at extremes and holds its value past the last one. That staggers a
 * blow: in punch_R the hips are across at 12, the chest and arm at 14. Inside a key the spread
 * pose comes first, so later entries override it. The last key sits at frames - 1, except in the
 * looping block. Five movements share QUICK; hit and death bring their own numbers.
 */
const QUICK = { hips: [11, 0.9, 1], chest: [8, 0.75, 0.9], head: [5, 0.85, 0.5], arm: [8.5, 0.7, 1] } as const

/** Struck in the chest: thrown back, three steps to find the ground again, a hand on what hurts. */
export const hit: Movement = {
  frames: 64,
  on: { R: 'spine' },
  follow: { chest: [7, 0.7, 0.9], head: [3.6, 0.6, 0.2], arm: [3.8, 0.5, 0.3] },
  travel: [
    [0, 0, 0],
    [8, 0, -1],
    [14, 0, -15],
    [21, 0, -33],
    [29, 0, -52],
    [38, 0, -66],
    [46, 0, -71],
    [63, 0, -72],
  ],
  steps: [
    { side: 'L', from: 0, to: 10, yaw: 7, rise: 7, push: 8, lift: 6, swing: 4 },
    { side: 'L', from: 17, to: 29.5, at: [3, -52], yaw: 12, strike: -24, flat: 3, lift: 4, swing: 6 },
    { side: 'L', from: 38, to: 63, at: [2, -66], yaw: 12, strike: -12, flat: 3 },
    { side: 'R', from: 0, to: 18.5, yaw: -9, lift: 6, swing: 6 },
    { side: 'R', from: 28, to: 63, at: [-5, -88], yaw: -22, strike: -26, flat: 4 },
  ],
  keys: {
    0: { ...NEUTRAL, holdR: ON_CHEST },
    7: { ...NEUTRAL, chest: [3, 0, 0] },
    10: {
      chest: [-17, 16, 4],
      hips: [-5, 5, 0],
      pelvis: [0, -3, -5],
      armL: [34, 30, 4, 34, 20, -10, 6],
      armR: [28, 26, 4, 40, 20, -10, 6],
    },
    13: { head: [16, 4, 0] },
    17: {
      chest: [-9, 12, 6],
      hips: [4, 6, 3],
      pelvis: [2, -13, 3],
      armL: [44, 54, 0, 36],
      armR: [30, 34, 8, 84],
    },
    18: { head: [-9, 6, 4], gripR: 0 },
    27: {
      chest: [11, 4, -4],
      hips: [9, 0, -3],
      pelvis: [-2, -11, 6],
      armL: [20, 46, 0, 44],
    },
    33: {
      gripR: 1,
      chest: [24, -6, 4],
      head: [22, -4, 0],
      pelvis: [-3, -17, 5],
      hips: [14, -3, 2],
      armR: [30, 4, 40, 110, 20, 0, 30],
    },
    42: {
      chest: [21, -4, 2],
      head: [16, -4, 0],
      pelvis: [-1, -13, 1],
      armL: [14, 26, 4, 38],
    },
    50: {
      chest: [15, -2, 1],
      hips: [8, -3, 0],
      head: [6, 0, 0],
      pelvis: [-0.5, -9, -1],
      armL: [8, 16, 6, 30, 20, 0, 20],
    },
    63: {
      chest: [12, -2, 1],
      hips: [6, -3, 0],
      head: [3, 0, 0],
      pelvis: [-0.5, -8, -1],
      gripR: 1,
      armL: [6, 14, 6, 28],
    },
  },
}

/** The right arm holds a machete before the body. */
const READY: Arm = [30, 12, 14, 66, 6, 0, 80]

/** Down from the right shoulder to the left knee, with a step into it. Strikes at 0.87 s. */
export const attack_1h: Movement = {
  frames: 56,
  follow: QUICK,
  steps: [
    { side: 'L', from: 0, to: 13, yaw: 8, rise: 10, push: 22, lift: 7, swing: 0 },
    { side: 'L', from: 21, to: 42, at: [2, 42], yaw: 6, strike: 12, flat: 2, rise: 38, push: 14, lift: 5 },
    { side: 'L', from: 51, to: 56, at: [0, 4], yaw: 8, strike: -8, flat: 2 },
    {
      side: 'R',
      from: 0,
      to: 56,
      at: [-2, -6],
      yaw: -22,
      heel: [
        [0, 0],
        [18, 0],
        [26, 38],
        [36, 36],
        [50, 2],
        [55, 0],
      ],
    },
  ],
  keys: {
    0: { ...NEUTRAL, pelvis: [0, -5, 0], chest: [8, -6, 0], armL: [16, 14, 10, 50, 20, 0, 40], armR: READY },
    9: { pelvis: [-3, -8, -5], hips: [0, -20, 0], chest: [-2, -34, 4], armR: [84, 36, -16, 100, 10, 0, 84] },
    16: {
      pelvis: [-4, -6, -3],
      hips: [-4, -28, 0],
      chest: [-10, -46, 9],
      head: [2, -6, 0],
      armR: [142, 34, -14, 86, 0, -14, 86],
      armL: [52, 22, 10, 30, 20, 0, 30],
    },
    20: { hips: [4, -4, 0], pelvis: [0, -9, 12] },
    22: { chest: [0, -22, 6], armR: [146, 26, -6, 84, 0, -16, 86] },
    25.5: {
      chest: [22, 16, -6],
      armR: [88, 6, 6, 20, 0, 10, 86],
      pelvis: [4, -18, 24],
      hips: [16, 18, 0],
      armL: [10, 24, 8, 60, 20, 0, 50],
    },
    30: {
      chest: [36, 36, -8],
      armR: [56, -8, 20, 20, 10, 16, 86],
      head: [12, 8, 0],
      pelvis: [4, -21, 25],
      armL: [-26, 24, 8, 56],
    },
    36: { chest: [32, 32, -6], armR: [44, -4, 20, 36, 10, 6, 84], pelvis: [3, -19, 22], hips: [14, 16, 0] },
    47: {
      chest: [12, 0, 0],
      hips: [3, 0, 0],
      pelvis: [0, -7, 4],
      head: [2, 0, 0],
      armR: [30, 9, 14, 62, 6, 0, 80],
    },
    55: { ...NEUTRAL, pelvis: [0, -5, 0], chest: [8, -6, 0], armL: [16, 14, 10, 50, 20, 0, 40], armR: READY },
  },
}

/** A hilt held in both fists: the wrist of the right hand, and where the knuckles point. */
const hilt = (at: Triple, fingers: Triple): { holdL: Hold; holdR: Hold } => ({
  holdR: { at, fingers, palm: [1, 0, 0], elbow: [-1, -0.6, 0.1] },
  holdL: {
    at: [at[0] + 14, at[1] - 6 * Math.abs(fingers[2]), at[2] - 6 * fingers[1] - 3],
    fingers,
    palm: [-1, 0, 0],
    elbow: [1, -0.6, 0.1],
  },
})

/**
 * Over the head with both hands, straight down. Strikes at 0.78 s. The game swings the whole body 1.5 rad to
 * the left up to the strike and back after it: the clip turns it away by as much, so that the feet stay put.
 */
export const attack_2h: Movement = {
  frames: 51,
  follow: QUICK,
  // Depends on the frame number alone and answers in radians, negative against the game's swing to
  // the left, so that the two cancel. Left out, the swing would carry the feet along: a foot 40
  // units ahead of the centre would be swept about 2 × 40 × sin 0.75 = 55 units aside at the
  // strike. The left foot has a single entry from 0 to 51, so a mismatch would show there as a
  // slide. If the game's swing changes its timing or its 1.5 rad, this has to change with it.
  away: frame => {
    // Seconds, because the ramps below are timed in seconds while keys and steps count frames. The
    // 30 is written out here and must match the FPS that encode stores in the file, or the turn
    // slides against the swing. The strike at 0.78 s is frame 23.4, just after the key at 23 and
    // between whole frames: 23 gives 0.767 and 24 gives 0.8. The hilt is then on its way down,
    // from height 172 at frame 20.5 to 86 at 27.
    const t = frame / 30
    // Two straight ramps that meet at 1 at the strike. The first climbs from 0.05 s (frame 1.5)
    // over 0.73 s, the second falls over 0.77 s to 1.55 s (frame 46.5), before the last key at 50.
    // Frame 12 is 0.4 s and gives 0.35 / 0.73 = 0.48; frame 35 is 1.167 s and gives 1 - 0.387 /
    // 0.77 = 0.50. The strike time also hides in 0.73, which is 0.78 - 0.05: move the strike and
    // all of these numbers must move together, or the first ramp no longer arrives at 1 on time.
    const e = t < 0.78 ? (t - 0.05) / 0.73 : 1 - (t - 0.78) / 0.77
    // Outside the ramps the share runs below zero and the clamp holds it at 0, so the clip begins
    // and ends unturned. Frame 0 gives -0.068 and frame 50 gives -0.152; unclamped, they would
    // turn the body 0.10 and 0.23 rad the wrong way. The upper limit has no effect with the
    // present times, since the ramps peak at 1, but it keeps the turn within 1.5 rad if those are
    // changed. The whole frames nearest the strike reach -1.47 at 23 and -1.46 at 24.
    return -1.5 * Math.min(1, Math.max(0, e))
  },
  steps: [
    { side: 'R', from: 0, to: 8, yaw: -10, rise: 5, push: 24, lift: 8, swing: 0 },
    { side: 'R', from: 17, to: 38, at: [2, 40], yaw: -6, strike: 10, flat: 2, rise: 34, push: 14, lift: 5 },
    { side: 'R', from: 47, to: 51, at: [0, 4], yaw: -8, strike: -8, flat: 2 },
    {
      side: 'L',
      from: 0,
      to: 51,
      at: [2, -6],
      yaw: 20,
      heel: [
        [0, 0],
        [15, 0],
        [23, 34],
        [32, 32],
        [45, 2],
        [50, 0],
      ],
    },
  ],
  keys: {
    0: {
      ...NEUTRAL,
      ...hilt([-7, 124, 38], [0, -0.1, 1]),
      pelvis: [0, -5, 0],
      chest: [8, 0, 0],
      armL: READY,
      armR: READY,
      gripL: 1,
      gripR: 1,
    },
    7: { ...hilt([-9, 156, 34], [0, 0.6, 0.8]), pelvis: [2, -9, -5], hips: [-2, 0, 0] },
    13: {
      ...hilt([-8, 189, 2], [0, 1, -0.5]),
      pelvis: [2, -4, -4],
      chest: [-13, 0, 0],
      hips: [-7, 0, 0],
      head: [-2, 0, 0],
    },
    17: { ...hilt([-8, 190, 12], [0, 1, -0.7]), chest: [-13, 0, 0], hips: [-5, 0, 0], pelvis: [0, -7, 12] },
    20.5: { ...hilt([-7, 172, 52], [0, 0.6, 0.8]) },
    23: {
      ...hilt([-8, 124, 76], [0, -0.5, 0.85]),
      pelvis: [-2, -17, 25],
      chest: [24, 0, 0],
      hips: [16, 0, 0],
      head: [6, 0, 0],
    },
    27: {
      ...hilt([-8, 86, 76], [0, -0.9, 0.4]),
      pelvis: [-2, -23, 26],
      chest: [44, 0, 0],
      hips: [20, 0, 0],
      head: [16, 0, 0],
    },
    33: { ...hilt([-8, 90, 70], [0, -0.8, 0.5]), pelvis: [-2, -20, 23], chest: [37, 0, 0] },
    43: {
      ...hilt([-8, 119, 45], [0, -0.2, 1]),
      pelvis: [0, -8, 4],
      chest: [12, 0, 0],
      hips: [3, 0, 0],
      head: [1, 0, 0],
    },
    50: {
      ...NEUTRAL,
      ...hilt([-7, 124, 38], [0, -0.1, 1]),
      pelvis: [0, -5, 0],
      chest: [8, 0, 0],
      armL: READY,
      armR: READY,
      gripL: 1,
      gripR: 1,
    },
  },
}

/**
 * One wrist target for both sword clips, so the hand leaves the sheath and finds it at the same
 * spot. draw_sword names it at 0 and again at 14: equal neighbours give a flat curve, and the
 * target waits while gripR rises from 0.1 at frame 5 to 1 at 11. sheathe_sword comes to it at 29,
 * through heights 134, 127 and 117; they keep falling, so the curve passes frame 21 without
 * stopping, at about 0.58 a frame. sheathe_sword starts with the chest and arms that draw_sword
 * ends on; change the two together.
 */
const SCABBARD: Hold = { at: [6, 117, 31], fingers: [0.8, -0.6, -0.1], palm: [0, 0, -1], elbow: [-0.8, 0, 1] }

/** From the left hip up across the body; the legs take no part. */
export const draw_sword: Movement = {
  frames: 37,
  steps: stand(37),
  keys: {
    0: {
      ...NEUTRAL,
      holdR: SCABBARD,
    },
    5: { armR: [30, 12, 26, 72, 20, 0, 6], gripR: 0.1, head: [14, 12, 0], armL: [-14, 16, 8, 56, 20, 0, 30] },
    11: { gripR: 1, chest: [15, 36, 0], armR: [44, 6, 40, 74, 30, 0, 84] },
    14: { holdR: SCABBARD },
    20: {
      gripR: 1,
      holdR: { at: [-2, 136, 40], fingers: [0.7, -0.1, 0.6], palm: [0.4, -0.3, -1], elbow: [-1, 0.2, 0.2] },
      head: [4, 4, 0],
    },
    26: {
      gripR: 0.3,
      chest: [1, -12, 0],
      armR: [62, 22, 10, 56, 4, -6, 86],
      armL: [4, 14, 8, 36, 20, 0, 40],
    },
    30: { gripR: 0, head: [1, 0, 0] },
    36: { ...NEUTRAL, chest: [4, -6, 0], armL: [8, 12, 8, 36, 20, 0, 40], armR: [42, 12, 8, 62, 6, -4, 84] },
  },
}

/** Looks for the mouth of the sheath, finds it with the thumb, and pushes home. */
export const sheathe_sword: Movement = {
  frames: 49,
  steps: stand(49),
  keys: {
    0: {
      ...NEUTRAL,
      chest: [4, -6, 0],
      armL: [8, 12, 8, 36, 20, 0, 40],
      armR: [42, 12, 8, 62, 6, -4, 84],
      holdR: { at: [-3, 134, 40], fingers: [0.7, -0.1, 0.6], palm: [0.4, -0.3, -1], elbow: [-1, 0.2, 0.2] },
    },
    8: { head: [18, 14, 0], armL: [-8, 14, 10, 44, 20, 0, 40] },
    15: { gripR: 1, chest: [10, 26, 0], armR: [36, 0, 40, 84, 20, 0, 84] },
    21: { holdR: { at: [3, 127, 37], fingers: [0.6, -0.5, 0.5], palm: [0.4, 0, -1], elbow: [-1, 0.1, 0.4] } },
    29: {
      gripR: 1,
      holdR: SCABBARD,
      chest: [15, 36, 0],
      head: [20, 14, 0],
    },
    33: { armR: [38, 10, 32, 72, 20, 0, 70] },
    39: { gripR: 0, armR: [20, 10, 16, 52, 24, 0, 20], armL: [0, 9, 8, 22, 24, 0, 20] },
    48: NEUTRAL,
  },
}

/** Fists up before the chin. */
const GUARD_L: Arm = [52, 14, 26, 108, 10, 0, 86]
/**
 * The right arm differs from the left in its first, second and fourth numbers, so the fists are no
 * mirror images. Each punch returns to this pair, at frame 18 in punch_L and 22 in punch_R. In
 * punch_R the fourth number goes from 124 at 6 to 132 at 9.5, then 4 at 14, 12 at 16.5 and 124 at
 * 22. The curve rests at 9.5 and 14 and passes 16.5 at about 5 a frame, against an average of 20
 * after it, so the arm lingers out before it returns. Keys share these arrays by reference:
 * altering one in place would alter them all.
 */
const GUARD_R: Arm = [40, 12, 26, 124, 10, 0, 86]
/**
 * The trunk of the guard without the arms, because punch_L gives its left arm other numbers at
 * frame 5. Each punch spreads it twice, going in and coming back. On the way back the pelvis is
 * named after the spread, with 9 or 10 as its third number; placed before the spread it would be
 * lost. In punch_R the second number of the hips goes from -20 to -32 at 9.5 and over to 12 at
 * frame 12, while the chest reaches 38 only at 14. Without the casts the arrays would widen to
 * number[], which does not fit a tuple of three.
 */
const BOXING = {
  pelvis: [0, -9, 0] as Triple,
  hips: [4, -20, 0] as Triple,
  chest: [12, -18, 0] as Triple,
  head: [8, 0, 0] as Triple,
}

/** A straight left out of the guard. */
export const punch_L: Movement = {
  frames: 34,
  follow: QUICK,
  steps: [
    { side: 'L', from: 0, to: 3, rise: 1, push: 10, lift: 5, swing: 0 },
    { side: 'L', from: 8, to: 24, at: [0, 26], yaw: -4, strike: 6, flat: 2, rise: 21, push: 10, lift: 4 },
    { side: 'L', from: 30, to: 34, strike: -6, flat: 2 },
    {
      side: 'R',
      from: 0,
      to: 34,
      at: [-2, -10],
      yaw: -38,
      heel: [
        [0, 0],
        [6, 12],
        [11, 30],
        [18, 26],
        [30, 0],
      ],
    },
  ],
  keys: {
    0: NEUTRAL,
    5: { ...BOXING, armL: [44, 16, 24, 116, 10, 0, 86], armR: GUARD_R },
    7.5: { pelvis: [0, -11, 2], chest: [8, -24, 0], armL: [40, 16, 24, 122] },
    11: {
      pelvis: [2, -12, 13],
      hips: [6, -34, 0],
      chest: [14, -44, 0],
      armL: [92, 8, 4, 4, 70, 0, 90],
      head: [10, 4, 0],
    },
    13: { armL: [91, 8, 4, 8, 70, 0, 90], armR: [46, 12, 28, 126] },
    18: { ...BOXING, pelvis: [0, -9, 9], armL: GUARD_L, armR: GUARD_R },
    25: { armL: [24, 12, 14, 64, 20, 0, 50], armR: [24, 12, 14, 64, 20, 0, 50], pelvis: [0, -4, 3] },
    33: NEUTRAL,
  },
}

/** The right one, from the back heel up. */
export const punch_R: Movement = {
  frames: 38,
  follow: QUICK,
  steps: [
    { side: 'L', from: 0, to: 2, rise: 1, push: 8, lift: 5, swing: 0 },
    { side: 'L', from: 8, to: 28, at: [0, 28], yaw: 6, strike: 6, flat: 2, rise: 25, push: 10, lift: 4 },
    { side: 'L', from: 34, to: 38, strike: -6, flat: 2 },
    {
      side: 'R',
      from: 0,
      to: 38,
      at: [-2, -10],
      yaw: -28,
      heel: [
        [0, 0],
        [8, 6],
        [14, 48],
        [20, 44],
        [32, 0],
      ],
    },
  ],
  keys: {
    0: NEUTRAL,
    6: { ...BOXING, armL: GUARD_L, armR: GUARD_R },
    9.5: {
      pelvis: [-2, -13, 3],
      hips: [4, -32, 0],
      chest: [8, -40, 2],
      armR: [14, 18, 20, 132, 10, 0, 88],
      armL: [60, 12, 20, 92],
    },
    12: { hips: [8, 12, 0] },
    14: {
      pelvis: [4, -15, 17],
      chest: [20, 38, -4],
      armR: [96, 6, 4, 4, 70, 0, 90],
      armL: [34, 16, 26, 126],
      head: [12, 6, 0],
    },
    16.5: { armR: [92, 2, 8, 12, 70, 0, 90], hips: [9, 18, 0], chest: [22, 42, -4] },
    22: { ...BOXING, pelvis: [0, -9, 10], armL: GUARD_L, armR: GUARD_R },
    29: { armL: [24, 12, 14, 64, 20, 0, 50], armR: [24, 12, 14, 64, 20, 0, 50], pelvis: [0, -4, 3] },
    37: NEUTRAL,
  },
}

/** Behind both forearms, never quite still. */
export const block: Movement = {
  frames: 60,
  loop: true,
  steps: [
    { side: 'L', from: 0, to: 60, at: [2, 16], yaw: 4 },
    { side: 'R', from: 0, to: 60, at: [-3, -16], yaw: -36, tiptoe: 12 },
  ],
  keys: {
    0: {
      pelvis: [0, -13, 0],
      hips: [8, -20, 0],
      chest: [22, -16, 0],
      head: [14, 0, 0],
      armL: [78, 6, 30, 118, 0, 0, 88],
      armR: [72, 6, 30, 126, 0, 0, 88],
    },
    15: { pelvis: [2.2, -14.6, 1], chest: [24, -14, -2], armL: [81, 6, 30, 120] },
    24: { head: [16, 4, -2], armR: [76, 6, 30, 127] },
    30: { pelvis: [0.5, -12.4, 0], chest: [21, -17, 0] },
    45: { pelvis: [-2.2, -14.8, -1], chest: [24, -19, 2], armL: [76, 6, 30, 116], armR: [70, 6, 30, 124] },
    54: { head: [15, -4, 2] },
  },
}

/** A blow on the shield of the left arm: it gives, the whole man behind it gives, and comes back. */
export const block_hit: Movement = {
  frames: 37,
  follow: QUICK,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 37,
      at: [0, 14],
      yaw: 4,
      heel: [
        [0, 0],
        [9, 0],
        [12, -7],
        [18, 0],
      ],
    },
    { side: 'R', from: 0, to: 11, at: [-4, -16], yaw: -34, rise: 9, push: 8, lift: 4, swing: 4 },
    { side: 'R', from: 16, to: 37, at: [-5, -32], yaw: -36, strike: -18, flat: 3 },
  ],
  keys: {
    0: {
      ...NEUTRAL,
      pelvis: [0, -9, 0],
      hips: [5, -22, 0],
      chest: [12, -22, 0],
      head: [4, 0, 0],
      armL: [60, 22, 46, 88, 0, 0, 80],
      armR: READY,
    },
    7: { armL: [82, 18, 52, 84, 0, 0, 84], chest: [17, -26, 0], pelvis: [0, -12, 4], head: [12, 0, 0] },
    10.5: {
      armL: [60, 16, 54, 106, 0, 0, 88],
      chest: [-4, -8, 6],
      hips: [-2, -16, 0],
      pelvis: [-1, -11, -10],
      head: [16, 4, 0],
      armR: [10, 34, 8, 60],
    },
    17: {
      armL: [64, 16, 52, 102],
      chest: [10, -14, 4],
      hips: [8, -20, 0],
      pelvis: [-1, -20, -15],
      armR: [8, 30, 10, 72],
    },
    25: { armL: [74, 18, 52, 92], chest: [18, -24, 0], pelvis: [0, -15, -9], head: [8, 0, 0] },
    36: {
      pelvis: [0, -11, -7],
      hips: [5, -22, 0],
      chest: [12, -22, 0],
      head: [4, 0, 0],
      armL: [60, 22, 46, 88, 0, 0, 80],
      armR: READY,
    },
  },
}

/** To his knees first, then on his face; the hands no longer help. */
export const death: Movement = {
  frames: 88,
  on: { R: 'spine' },
  follow: { chest: [6, 0.8, 0.9], head: [4.5, 0.7, 0.7], arm: [5, 0.8, 0.8] },
  steps: [
    { side: 'L', from: 0, to: 22, yaw: 8, rise: 11, push: 52 },
    { side: 'R', from: 0, to: 19, yaw: -8, rise: 9, push: 52 },
  ],
  keys: {
    0: { ...NEUTRAL, freeL: 0, freeR: 0, holdR: ON_CHEST },
    4: { chest: [-10, 8, 2], pelvis: [0, -2, -3], gripR: 0 },
    9: { armL: [18, 24, 6, 40, 20, 0, 10], armR: [26, 16, 30, 90] },
    13: { gripR: 1, chest: [24, 2, 0], hips: [12, 0, 0], pelvis: [1, -14, 0], head: [26, 0, 0] },
    18: { freeR: 0 },
    20: { freeL: 0, legL: [36, 6, 6, 104, 30], legR: [28, 6, 6, 104, 30] },
    27: {
      freeL: 1,
      freeR: 1,
      pelvis: [1, -52, 22],
      hips: [8, 0, 0],
      chest: [16, 4, 0],
      legL: [24, 7, 4, 112, 56],
      legR: [22, 7, 4, 110, 56],
      armL: [8, 20, 6, 24, 20, 0, 10],
    },
    31: { pelvis: [1, -52, 23], chest: [24, 4, 2], head: [38, 0, 4], gripR: 1 },
    38: {
      pelvis: [0, -50.5, 31],
      hips: [8, 2, 0],
      chest: [12, 6, -3],
      head: [8, 4, -8, 0],
      legL: [10, 7, 4, 98, 60],
      legR: [9, 7, 4, 97, 60],
      armR: [16, 16, 16, 50, 20, 0, 14],
    },
    41: { gripR: 0 },
    46: {
      hips: [34, 2, 0],
      chest: [44, 4, 0, 0],
      pelvis: [0, -56.5, 55],
      legL: [4, 7, 4, 66, 60],
      legR: [3, 7, 4, 65, 60],
      armL: [26, 40, -30, 40],
      armR: [10, 20, 20, 24],
      lies: 0,
    },
    53: {
      lies: 0,
      hips: [78, 2, 0],
      chest: [84, 3, 0, 4],
      head: [70, 4, 0, 36],
      pelvis: [0, -87, 77],
      legL: [0, 9, 26, 26, 60],
      legR: [-1, 9, 22, 20, 60],
      armL: [4, 72, -78, 66, 10, 0, 10],
      armR: [2, 22, 60, 14, 30, 0, 16],
    },
    56: {
      lies: 1,
      pelvis: [0, -90, 79],
      chest: [86, 3, 0, 4],
      head: [88, 4, 0, 62],
      legL: [1, 10, 40, 30, 58],
    },
    63: {
      hips: [87, 2, 0],
      chest: [90, 3, 0, 4],
      legL: [5, 13, 62, 10, 62],
      legR: [5, 9, 56, 2, 62],
      head: [84, 4, 0, 66],
    },
    72: { armL: [6, 76, -86, 76, 0, 0, 14], armR: [8, 20, 80, 12, 30, 0, 18], head: [91, 4, 0, 68] },
    87: { hips: [88, 2, 0], pelvis: [0, -90, 79], armL: [6, 76, -86, 76, 0, 0, 26] },
  },
}
