// What people do with things: pick them up, open them, push them, climb them.
import { HANG, type Hold, type Movement, together } from './mouvement'
import { NEUTRAL, ON_KNEE, stand } from './poses'

/** Down on one heel, the right hand to the floor, and up again with what lay there. */
export const pickup: Movement = {
  frames: 61,
  on: { L: 'thigh.L' },
  steps: [
    { side: 'L', from: 0, to: 61, yaw: 10 },
    {
      side: 'R',
      from: 0,
      to: 61,
      yaw: -10,
      heel: [
        [0, 0],
        [9, 4],
        [21, 30],
        [30, 30],
        [42, 6],
        [50, 0],
      ],
    },
  ],
  keys: {
    0: { ...NEUTRAL, holdL: ON_KNEE, kneeL: 12, kneeR: -8 },
    5: { head: [14, -5, 0], pelvis: [0.6, -3, -1.5], gripL: 0 },
    10: { armR: [26, 16, 4, 22, 10, 0, 8], armL: [18, 16, 8, 44] },
    12: {
      holdR: {
        at: [-31, 36, 42],
        fingers: [0.1, -0.9, 0.45],
        palm: [0.5, -0.3, -0.8],
        elbow: [-1, 0.3, -0.4],
      },
      hips: [30, -3, 0, 0],
      chest: [46, -2, 0, 8],
      gripR: 0.2,
    },
    22: {
      holdR: {
        at: [-29, 19, 39],
        fingers: [0.1, -0.85, 0.55],
        palm: [0.4, -0.5, -0.75],
        elbow: [-1, 0.3, -0.4],
      },
      pelvis: [1, -51, -10],
      hips: [46, -6, 0, 4],
      chest: [74, -6, 0, 20],
      head: [56, -14, 0],
      gripR: 1,
      gripL: 1,
      armL: [28, 24, 12, 70, 20, 0, 20],
      armR: [40, 8, 8, 14, 10, 0, 6],
    },
    25: { armR: [40, 8, 8, 14, 10, 0, 10] },
    28: {
      holdR: {
        at: [-29, 18.5, 38],
        fingers: [0.1, -0.85, 0.55],
        palm: [0.4, -0.5, -0.75],
        elbow: [-1, 0.3, -0.4],
      },
      pelvis: [1, -51.5, -10],
      chest: [75, -6, 0, 21],
      armR: [40, 8, 8, 14, 10, 0, 52],
      gripR: 1,
      gripL: 1,
    },
    36: {
      gripR: 0.25,
      hips: [24, -4, 0, 0],
      chest: [36, -2, 0, 6],
      head: [34, -2, 0],
      armR: [30, 20, 8, 66, 10, 0, 54],
    },
    43: {
      gripR: 0,
      gripL: 0,
      armL: [8, 12, 8, 34],
      armR: [24, 10, 18, 86, 0, 0, 52],
      pelvis: [0.6, -8, -2],
      hips: [6, 0, 0],
      chest: [9, 0, 0, 0],
      head: [22, -5, 0],
    },
    50: { armR: [16, 8, 18, 70, 6, 0, 46], pelvis: [0, -1.5, 0] },
    60: { ...NEUTRAL, armR: [4, 7, 8, 22, 24, 0, 30] },
  },
}

/** Both hands under the edge of a lid; he lifts it, looks, and feels about inside. */
export const lid: Movement = {
  frames: 97,
  steps: [
    { side: 'L', from: 0, to: 97, yaw: 14 },
    {
      side: 'R',
      from: 0,
      to: 97,
      yaw: -12,
      heel: [
        [0, 0],
        [8, 3],
        [20, 26],
        [74, 26],
        [86, 4],
        [92, 0],
      ],
    },
  ],
  keys: {
    0: { ...NEUTRAL, kneeL: 0, kneeR: 0 },
    8: { head: [16, 0, 0], pelvis: [0.5, -5, -2] },
    14: { armL: [40, 14, 6, 34, 30, 0, 12], armR: [40, 14, 6, 34, 30, 0, 12], gripL: 0.1, gripR: 0.1 },
    22: {
      holdL: { at: [26, 63, 52], fingers: [-0.1, 0.1, 1], palm: [0, 1, -0.2], elbow: [1, -0.3, -0.6] },
      holdR: { at: [-26, 63, 52], fingers: [0.1, 0.1, 1], palm: [0, 1, -0.2], elbow: [-1, -0.3, -0.6] },
      gripL: 1,
      gripR: 1,
      pelvis: [1, -44, -12],
      hips: [26, 0, 0],
      chest: [44, 0, 0],
      head: [30, 0, 0],
    },
    28: { pelvis: [1, -45, -12], chest: [46, 0, 0] },
    42: {
      holdL: { at: [25, 96, 56], fingers: [-0.1, 0.9, 0.4], palm: [0, 0.3, -1], elbow: [1, -0.5, -0.3] },
      holdR: { at: [-25, 96, 56], fingers: [0.1, 0.9, 0.4], palm: [0, 0.3, -1], elbow: [-1, -0.5, -0.3] },
      pelvis: [1, -40, -7],
      chest: [32, 0, 0, 0],
      head: [28, 0, 0],
      gripL: 1,
    },
    49: {
      holdR: { at: [-25, 84, 52], fingers: [0.2, 0.2, 1], palm: [1, -0.2, -0.2], elbow: [-1, -0.2, -0.4] },
      head: [40, -3, 0],
    },
    56: {
      holdR: {
        at: [-24, 64, 58],
        fingers: [0.2, -0.8, 0.6],
        palm: [0.3, -0.5, -0.7],
        elbow: [-1, 0.2, -0.4],
      },
      chest: [52, 0, 0, 8],
      head: [44, 0, 0],
      pelvis: [2, -46, -6],
    },
    61: {
      holdR: {
        at: [-18, 63, 60],
        fingers: [0.3, -0.8, 0.6],
        palm: [0.3, -0.5, -0.7],
        elbow: [-1, 0.2, -0.4],
      },
    },
    66: {
      holdR: {
        at: [-27, 61, 57],
        fingers: [0.1, -0.85, 0.5],
        palm: [0.3, -0.5, -0.7],
        elbow: [-1, 0.2, -0.4],
      },
      chest: [54, 0, 0, 8],
      gripR: 1,
      gripL: 1,
      armR: [36, 16, 8, 72, 10, 0, 50],
    },
    74: {
      gripR: 0,
      gripL: 0.5,
      chest: [26, 2, 0, 0],
      hips: [16, 0, 0],
      pelvis: [1, -34, -5],
      head: [30, -4, 0],
    },
    78: { gripL: 0, armL: [34, 12, 8, 46, 20, 0, 14] },
    85: {
      pelvis: [0.4, -6, -1],
      chest: [8, 0, 0],
      hips: [4, 0, 0],
      head: [14, -4, 0],
      armR: [18, 8, 18, 72, 6, 0, 48],
    },
    96: { ...NEUTRAL, armR: [4, 7, 8, 22, 24, 0, 30] },
  },
}

/** The hand finds the handle, turns it at 1.35 s, and the weight goes into the door. */
export const open: Movement = {
  frames: 100,
  steps: stand(100),
  keys: {
    0: NEUTRAL,
    10: { head: [12, -7, 0], armR: HANG },
    18: { armR: [26, 10, 8, 66, 30, 0, 10], gripR: 0, pelvis: [-0.8, -0.4, 0.5] },
    20: { holdR: { at: [-20, 116, 36], fingers: [0.1, 0, 1], palm: [0.3, -1, 0], elbow: [-1, -0.6, -0.5] } },
    32: {
      holdR: { at: [-19, 114, 40], fingers: [0.15, -0.4, 1], palm: [0.2, -1, 0], elbow: [-1, -0.6, -0.5] },
      gripR: 1,
      armR: [34, 10, 8, 50, 30, 0, 8],
      pelvis: [-1.5, -1, 2.5],
      hips: [3, 0, 0],
      chest: [7, 5, 0],
    },
    38: { armR: [34, 10, 8, 50, 30, 0, 58], head: [14, -6, 0] },
    41: {
      holdR: { at: [-19, 110, 40], fingers: [0.2, -0.75, 1], palm: [0.5, -1, -0.4], elbow: [-1, 0, -0.4] },
    },
    46: {
      holdR: { at: [-19, 111, 41], fingers: [0.2, -0.7, 1], palm: [0.5, -1, -0.3], elbow: [-1, -0.1, -0.4] },
      pelvis: [-1, -2, 4],
      chest: [9, 6, 0],
    },
    62: {
      holdR: { at: [-13, 113, 53], fingers: [0.3, -0.3, 1], palm: [0.2, -1, 0.1], elbow: [-1, -0.5, -0.3] },
      pelvis: [0, -3, 7],
      hips: [6, 4, 0],
      chest: [13, 14, 0],
      head: [4, -2, 0],
      gripR: 1,
    },
    68: { armR: [44, 8, 10, 30, 24, 0, 20] },
    74: { gripR: 0, armR: [30, 9, 8, 34, 24, 0, 14], chest: [8, 6, 0], pelvis: [0, -1.5, 3] },
    92: { ...NEUTRAL, head: [1, 0, 0] },
    99: NEUTRAL,
  },
}

/** From the knees, with a straight back: something heavy comes up to the belt. */
export const lift: Movement = {
  frames: 82,
  steps: [
    { side: 'L', from: 0, to: 82, at: [0, 3], yaw: 10 },
    {
      side: 'R',
      from: 0,
      to: 82,
      at: [0, -3],
      yaw: -10,
      heel: [
        [0, 0],
        [10, 0],
        [22, 20],
        [34, 20],
        [46, 0],
      ],
    },
  ],
  keys: {
    0: NEUTRAL,
    7: { head: [16, 0, 0], pelvis: [0, -5, -3] },
    13: { armL: [30, 16, 4, 24, 20, 0, 8], armR: [30, 16, 4, 24, 20, 0, 8], gripL: 0.1, gripR: 0.1 },
    24: {
      holdL: { at: [31, 28, 40], fingers: [-0.3, -0.7, 0.6], palm: [-1, 0.2, 0], elbow: [1, 0.2, -0.6] },
      holdR: { at: [-31, 28, 40], fingers: [0.3, -0.7, 0.6], palm: [1, 0.2, 0], elbow: [-1, 0.2, -0.6] },
      gripL: 1,
      gripR: 1,
      pelvis: [0, -55, -13],
      hips: [42, 0, 0],
      chest: [62, 0, 0],
      head: [36, 0, 0],
      kneeL: -4,
      kneeR: -4,
    },
    32: {
      holdL: { at: [30, 28, 40], fingers: [-0.3, -0.7, 0.6], palm: [-1, 0.2, 0], elbow: [1, 0.2, -0.6] },
      holdR: { at: [-30, 28, 40], fingers: [0.3, -0.7, 0.6], palm: [1, 0.2, 0], elbow: [-1, 0.2, -0.6] },
      pelvis: [0, -54, -12],
      head: [6, 0, 0],
    },
    37: { pelvis: [0, -46, -14], hips: [42, 0, 0], chest: [54, 0, 0] },
    52: {
      holdL: { at: [28, 96, 27], fingers: [-0.3, -0.2, 1], palm: [-1, 0.3, 0], elbow: [1, -0.5, -0.8] },
      holdR: { at: [-28, 96, 27], fingers: [0.3, -0.2, 1], palm: [1, 0.3, 0], elbow: [-1, -0.5, -0.8] },
      pelvis: [0, -10, -5],
      hips: [12, 0, 0],
      chest: [8, 0, 0],
      head: [0, 0, 0],
    },
    62: {
      holdL: { at: [27, 116, 27], fingers: [-0.35, 0.1, 1], palm: [-0.8, 0.7, 0], elbow: [1, -0.7, -0.8] },
      holdR: { at: [-27, 116, 27], fingers: [0.35, 0.1, 1], palm: [0.8, 0.7, 0], elbow: [-1, -0.7, -0.8] },
      pelvis: [0, 0.5, 2],
      hips: [-4, 0, 0],
      chest: [-9, 0, 0],
      head: [2, 0, 0],
    },
    72: { pelvis: [0, -1.5, 1.5], chest: [-6, 0, 0], kneeL: 6, kneeR: 6 },
    81: {
      holdL: { at: [27, 114, 27], fingers: [-0.35, 0.1, 1], palm: [-0.8, 0.7, 0], elbow: [1, -0.7, -0.8] },
      holdR: { at: [-27, 114, 27], fingers: [0.35, 0.1, 1], palm: [0.8, 0.7, 0], elbow: [-1, -0.7, -0.8] },
      pelvis: [0, -1, 1.5],
      hips: [-3, 0, 0],
      chest: [-7, 0, 0],
      head: [3, 0, 0],
      gripL: 1,
      gripR: 1,
    },
  },
}

/** Against something that would rather stay: short steps, and the back leg does the work. */
export const push: Movement = {
  frames: 44,
  loop: true,
  mirror: true,
  speed: 0.5,
  steps: [
    {
      side: 'L',
      from: 0,
      to: 31,
      at: [-2, 2],
      yaw: 9,
      strike: -14,
      flat: 4,
      rise: 9,
      push: 46,
      lift: 4,
      swing: 20,
    },
  ],
  keys: {
    0: {
      pelvis: [0, -19, -16],
      hips: [34, -4, 0],
      chest: [40, 3, 0],
      head: [26, 0, 0],
      armL: [80, 10, 10, 30, 20, 0, 4],
      armR: [80, 10, 10, 30, 20, 0, 4],
      gripL: 1,
      gripR: 1,
      holdL: { at: [19, 121, 56], fingers: [0.1, 1, 0.25], palm: [0, -0.2, 1], elbow: [1, -0.7, -0.2] },
      holdR: { at: [-19, 121, 56], fingers: [-0.1, 1, 0.25], palm: [0, -0.2, 1], elbow: [-1, -0.7, -0.2] },
    },
    6: { pelvis: [1.5, -21.5, -18], chest: [43, 2, -2], head: [33, 2, 0] },
    13: { pelvis: [1.8, -17.5, -14], hips: [32, 2, 2], chest: [38, 0, -2] },
  },
}

/**
 * Distance between two rungs, in the units of the hand and foot positions. It reaches the climb
 * through SINK alone: a change alters how far hands and feet travel, while the top of a hand's
 * path stays at 182 and the bottom of a foot's at 2. Left and right run half a round apart, which
 * puts them one rung from each other. When the left hand takes hold at frame 20, at 182, the right
 * has held for 20 frames and sunk 20 * 1.5 = 30, to 152; for the feet it is 45.5 against 15.5.
 */
const RUNG = 30
/**
 * Frames in one loop of the climb, in which a hand or foot has one hold and one move. The left
 * hand and right foot start 20 frames after the right hand and left foot, which is half a round,
 * and `climb` writes that 20 out as a number. Its hand keys are fixed too: 14 of them, three
 * frames apart, the last at 13 * 3 = 39, just inside the loop. Another ROUND needs those numbers
 * changed with it. It must also stay above HELD, since the difference is the time for the move: 40
 * - 29 = 11 frames.
 */
const ROUND = 40
/** Frames that a hand or foot keeps to its rung; it sinks past him all the while. */
const HELD = 29
/**
 * How far the ladder sinks in a frame: 2 * 30 / 40 = 1.5. Over a round that makes 60, two whole
 * rungs, so the loop closes with the rungs in the same places. `sinking` turns the rate into a
 * foot's path, seven points on a straight line: frame 0 at 2 + 1.5 * 29 = 45.5, frame 14.5 at
 * 23.75, frame 29 at 2. `reaching` lowers a holding hand at the same rate; if the two differed,
 * hands and feet would slide against each other on the ladder.
 */
const SINK = (2 * RUNG) / ROUND
const sinking = (from: number, low: number): [number, number][] =>
  Array.from({ length: 7 }, (_, i) => [from + (HELD * i) / 6, low + SINK * HELD * (1 - i / 6)])

/** A hand on its rung, or on its way two rungs up; `from` is the frame at which it takes hold. */
const reaching = (s: 1 | -1, from: number, frame: number): Hold => {
  // Frames since this hand last took hold, from 0 up to but not including 40. ROUND is added first
  // because % keeps the sign of a negative number: for the left hand, which takes hold at 20,
  // frame 0 gives (0 - 20 + 40) % 40 = 20, a hold carried over from the round before. A bare -20
  // would put the hand at 212, above its highest rung. Frame 21 gives 41 % 40 = 1. Adding one
  // ROUND is enough as long as `from` is at most ROUND and `frame` is not negative.
  const phase = (frame - from + ROUND) % ROUND
  // Share of the reach already done: 0 while the hand holds, then rising evenly over the 11 free
  // frames. The left hand at frame 12 is in phase 32, so 3 / 11 = 0.27. Without the max, phase 20
  // would give -9 / 11 and the sine below would shift a hand that should keep to its rung. That
  // sine bends the path: z is 30 at both ends and 20 halfway, so the hand swings from rung to rung
  // in an arc. Phase 39 gives 10 / 11, and the next frame is phase 0, where z is 30 again.
  const way = Math.max(0, (phase - HELD) / (ROUND - HELD))
  // Sinking to take off the top height of 182, counted in frames. A holding hand counts one for
  // one, so phase 20 stands at 182 - 30 = 152. After phase 29 the count eases back to 0, slow at
  // both ends: in phase 32 the eased share is 0.18, the count 23.7 and the height 146.4. Both
  // branches give 138.5 at phase 29, and the reach ends at 182 where the next hold begins, so
  // nothing jumps. The hand itself rises 43.5; the other 16.5 of the two rungs is the ladder
  // sinking meanwhile.
  const sunk = phase <= HELD ? phase : HELD * (1 - way * way * (3 - 2 * way))
  return {
    at: [s * 17, 182 - SINK * sunk, 30 - 10 * Math.sin(Math.PI * way)],
    fingers: [-s * 0.1, 0.75, 0.7],
    palm: [0, -0.6, 0.8],
    elbow: [s * 0.8, -1, -0.2],
  }
}

/** Up a ladder, opposite hand and foot together; the rungs go by, he stays. */
export const climb: Movement = {
  frames: ROUND,
  loop: true,
  steps: [
    { side: 'L', from: 0, to: HELD, at: [-2, 16], up: sinking(0, 2), tiptoe: 10, lift: 7, swing: 6 },
    { side: 'R', from: 20, to: 20 + HELD, at: [2, 16], up: sinking(20, 2), tiptoe: 10, lift: 7, swing: 6 },
  ],
  keys: together(
    Object.fromEntries(
      Array.from({ length: 14 }, (_, i) => [
        i * 3,
        { holdL: reaching(1, 20, i * 3), holdR: reaching(-1, 0, i * 3) },
      ]),
    ),
    {
      0: {
        pelvis: [-1.5, 13, -13],
        hips: [8, 4, -3],
        chest: [4, -3, 3],
        head: [-18, -3, 0],
        gripL: 1,
        gripR: 1,
        kneeL: 18,
        kneeR: 18,
      },
      10: { pelvis: [2.5, 17, -11], hips: [6, 0, 2], head: [-22, 2, 0], armL: [120, 10, 6, 40, 10, 0, 78] },
      20: { pelvis: [1.5, 13, -13], hips: [8, -4, 3], chest: [4, 3, -3], head: [-18, 3, 0] },
      30: {
        pelvis: [-2.5, 17, -11],
        hips: [6, 0, -2],
        head: [-22, -2, 0],
        armR: [120, 10, 6, 40, 10, 0, 78],
      },
    },
  ),
}
