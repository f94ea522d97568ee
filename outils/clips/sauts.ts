// What Dada does with his whole weight: jumps, a vault, a roll, steps aside.
import { type Movement, mirrorMovement, thrown, together } from './mouvement'
import { RUNNING } from './poses'

/**
 * Frames at which `jump` leaves the ground and meets it again, so he is in the air for 16 of them.
 * The pair feeds `takeoff`, `touchdown` and `thrown`, but the steps and keys write the same
 * moments out as plain numbers: both feet end their first step at 12, the left lands at 28 and the
 * right at 28.6, and `freeL` and `freeR` go back to 0 at 28. Move one and the others have to be
 * moved by hand. The cast keeps it a pair, where a bare literal would widen to `number[]`.
 */
const UP = [12, 28] as [number, number]

/** On the spot: he sinks, throws his arms up, and lands on the balls of his feet. */
export const jump: Movement = {
  frames: 53,
  takeoff: UP[0],
  touchdown: UP[1],
  steps: [
    { side: 'L', from: 0, to: 12, yaw: 8, rise: 8.5, push: 50 },
    { side: 'R', from: 0, to: 12, yaw: -8, rise: 8.5, push: 50 },
    { side: 'L', from: 28, to: 52, at: [2, 2], yaw: 12, strike: -30, flat: 2.5 },
    { side: 'R', from: 28.6, to: 52, at: [-2, -3], yaw: -12, strike: -30, flat: 2.5 },
  ],
  keys: together(thrown(UP, [8, 5]), {
    0: { pelvis: [0, 0, 0], hips: [0, 0, 0], chest: [2, 0, 0], head: [0, 0, 0], armL: [2, 7], armR: [2, 7] },
    3: { armL: [8, 12, 6, 20], armR: [8, 12, 6, 20] },
    4: { pelvis: [0, -6, -2], hips: [12, 0, 0] },
    7: {
      armL: [-46, 14, 4, 12],
      armR: [-46, 14, 4, 12],
      hips: [30, 0, 0],
      chest: [40, 0, 0],
      head: [4, 0, 0],
    },
    8: { pelvis: [0, -29, -5] },
    11: {
      armL: [50, 14, 4, 50, 10, 0, 40],
      armR: [54, 12, 4, 54, 10, 0, 40],
      chest: [14, 0, 0],
      hips: [6, 0, 0],
      head: [-14, 0, 0],
      freeL: 0,
      freeR: 0,
    },
    14: {
      freeL: 1,
      freeR: 1,
      legL: [-2, 4, 4, 12, 42],
      legR: [-4, 4, 4, 16, 42],
      chest: [4, 0, 0],
      armL: [82, 20, 4, 44],
      armR: [86, 18, 4, 48],
    },
    20: {
      legL: [44, 6, 8, 66, 22],
      legR: [36, 6, 8, 58, 24],
      hips: [7, 0, 0],
      chest: [12, 0, 0],
      head: [6, 0, 0],
      armL: [58, 40, 2, 40],
      armR: [60, 38, 2, 44],
    },
    25.5: {
      freeL: 1,
      freeR: 1,
      legL: [22, 5, 8, 26, 22],
      legR: [18, 5, 8, 24, 24],
      armL: [48, 46, 2, 34],
      armR: [50, 44, 2, 36],
    },
    28: { freeL: 0, freeR: 0, hips: [10, 0, 0], chest: [16, 0, 0], head: [14, 0, 0] },
    33: {
      pelvis: [0, -30, -4],
      hips: [26, 0, 0],
      chest: [38, 0, 0],
      armL: [16, 32, 6, 30, 20, 0, 20],
      armR: [18, 30, 6, 32, 20, 0, 20],
      head: [14, 0, 0],
    },
    39: { pelvis: [0, -14, -2], armL: [-6, 18, 6, 20], armR: [-4, 18, 6, 22], head: [2, 0, 0] },
    47: { pelvis: [0, -1, 0], hips: [1, 0, 0], chest: [3, 0, 0], armL: [4, 8, 6, 16], armR: [4, 8, 6, 16] },
    52: { pelvis: [0, 0, 0], hips: [0, 0, 0], chest: [2, 0, 0], head: [0, 0, 0], armL: [2, 7], armR: [2, 7] },
  }),
}

/**
 * Take-off and landing of `jump_run`, 19 frames apart. The left foot's step ends at 12 and the
 * right foot's begins at 31, both as plain numbers, and `leapZ` and `travel` repeat them too, with
 * the 19 worked out beforehand. A change here alone would part the flight from the feet and from
 * the way he covers.
 */
const LEAP = [12, 31] as [number, number]
/**
 * Centimetres a frame while he runs: 320 cm a second at 30 frames a second, about 10.67. It holds
 * both before the take-off and after the landing, so he runs on as fast as he came.
 */
const RUN = 320 / 30
/**
 * Centimetres a frame in the air, about 12.67, which is faster than the run. Over the 19 frames of
 * flight that makes some 240.7 cm, where the running pace would give 202.7.
 */
const FLY = 380 / 30
/**
 * How far along he is at a frame, in cm: run, flight and run again, each at a steady pace. The
 * pieces must meet at their ends: at 12 both give 128, and at 31 both give about 368.7, because `f
 * - 19` counts just the frames spent running. Nothing is clamped, and the steps count on that, for
 * some begin before frame 0 or after the last one: `leapZ(-6)` is -64, so that right foot stands
 * at -64 + 27 = -37. The 27 to 34 added in the steps set each foot down ahead of this point.
 */
const leapZ = (f: number) =>
  f < 12 ? RUN * f : f < 31 ? RUN * 12 + FLY * (f - 12) : RUN * (f - 19) + FLY * 19

/** Off the left foot at a run, over something, and on with the right. */
export const jump_run: Movement = {
  frames: 53,
  takeoff: LEAP[0],
  touchdown: LEAP[1],
  even: true,
  travel: [0, 12, 31, 52].map(f => [f, 0, leapZ(f)]),
  steps: [
    {
      side: 'R',
      from: -6,
      to: 0.5,
      at: [4, leapZ(-6) + 27],
      yaw: -5,
      rise: -3,
      ...RUNNING,
    },
    { side: 'L', from: -16.5, to: -9.3, at: [-5, leapZ(-16.5) + 27], yaw: 5, ...RUNNING },
    {
      side: 'L',
      from: 4.5,
      to: 12,
      at: [-4, leapZ(4.5) + 34],
      yaw: 5,
      strike: 10,
      flat: 1.6,
      rise: 8,
      push: 52,
    },
    {
      side: 'R',
      from: 31,
      to: 38.6,
      at: [4, leapZ(31) + 30],
      yaw: -5,
      strike: -14,
      flat: 3,
      rise: 35,
      ...RUNNING,
    },
    {
      side: 'L',
      from: 41.5,
      to: 49,
      at: [-5, leapZ(41.5) + 27],
      yaw: 5,
      strike: 9,
      flat: 1.6,
      rise: 44.5,
      ...RUNNING,
    },
    { side: 'R', from: 52, to: 59, at: [5, leapZ(52) + 27], yaw: -5, strike: 9, flat: 1.6 },
    { side: 'L', from: 62.5, to: 70, at: [-5, leapZ(62.5) + 27], yaw: 5, strike: 9, flat: 1.6 },
  ],
  keys: together(thrown(LEAP, [4, 0]), {
    0: {
      pelvis: [0, -2, 0],
      hips: [9, 5, 0],
      chest: [13, -8, 0],
      head: [4, 0, 0],
      armL: [24, 10, 20, 100, 10, 0, 58],
      armR: [-40, 17, 0, 80, 10, 0, 58],
    },
    7: {
      pelvis: [0, -13, -1],
      hips: [8, -8, 3],
      chest: [14, 6, -1],
      armL: [-20, 16, 4, 86],
      armR: [10, 12, 8, 90],
    },
    11: {
      freeL: 0,
      freeR: 0,
      hips: [4, 2, 0],
      armL: [-48, 18, 4, 70],
      armR: [66, 14, 4, 84],
      legR: [70, 4, 4, 84, 12],
      legL: [-18, 3, 4, 10, 50],
    },
    13: { freeR: 1, chest: [4, 8, 0], head: [0, 0, 0] },
    14.5: { freeL: 1, legL: [-28, 4, 4, 22, 46], legR: [84, 4, 4, 80, 6] },
    21: {
      legR: [74, 5, 4, 46, -2],
      legL: [-22, 6, 6, 66, 34],
      hips: [10, 8, 0],
      chest: [14, 4, 0],
      armL: [-30, 44, 4, 46],
      armR: [72, 40, 4, 50],
    },
    27: {
      legR: [42, 4, 4, 22, 2],
      legL: [4, 5, 6, 84, 26],
      chest: [16, 0, 0],
      armL: [6, 46, 4, 50],
      armR: [38, 44, 4, 50],
    },
    29: { freeR: 1, head: [12, 0, 0] },
    31: { freeR: 0, freeL: 1, hips: [10, 8, 0], legL: [10, 4, 6, 84, 24] },
    35: {
      pelvis: [-1, -15, 2],
      hips: [15, 2, -4],
      chest: [24, -4, 2],
      armL: [20, 22, 8, 80],
      armR: [-6, 24, 8, 74],
      legL: [44, 4, 4, 92, 12],
    },
    38.5: { freeL: 0, head: [5, 0, 0] },
    41.5: {
      pelvis: [0, -2, 1],
      hips: [9, -8, 0],
      chest: [14, 8, 0],
      armL: [-40, 17, 0, 80],
      armR: [24, 10, 20, 100],
    },
    44.5: { pelvis: [0.8, -9, 0], hips: [11, -4, 4] },
    52: {
      pelvis: [0, -2, 0],
      hips: [9, 8, 0],
      chest: [13, -8, 0],
      head: [4, 0, 0],
      armL: [24, 10, 20, 100],
      armR: [-40, 17, 0, 80],
    },
  }),
}

/** A long step to the left, low and without turning away from what he looks at. */
export const dodge_L: Movement = {
  frames: 25,
  travel: [
    [0, 0, 0],
    [2, 2, 0],
    [6, 22, 0],
    [11, 72, 0],
    [16, 106, 0],
    [24, 112, 0],
  ],
  steps: [
    { side: 'L', from: 0, to: 2.5, yaw: 6, rise: 0.5, push: 22, lift: 7, swing: 4 },
    { side: 'R', from: 0, to: 9, yaw: -8, rise: 4, push: 48, lift: 6, swing: 16 },
    { side: 'L', from: 10, to: 24, at: [116, 3], yaw: 22, strike: 6, flat: 1.5 },
    { side: 'R', from: 16.5, to: 24, at: [110, -4], yaw: -8, strike: -22, flat: 2 },
  ],
  keys: {
    0: {
      pelvis: [0, -1, 0],
      hips: [2, 0, 0],
      chest: [4, 0, 0],
      head: [0, 0, 0],
      armL: [6, 9, 6, 30],
      armR: [6, 9, 6, 30],
    },
    3: {
      pelvis: [5, -17, 0],
      hips: [12, 0, -9],
      chest: [18, -4, -3],
      armL: [14, 16, 8, 62],
      armR: [12, 12, 8, 60],
    },
    7: {
      pelvis: [6, -20, 0],
      hips: [10, -6, -13],
      chest: [16, -3, -15],
      head: [4, 0, -3],
      armL: [30, 44, 4, 58],
      armR: [18, 16, 8, 70],
    },
    11: { pelvis: [-2, -24, 0], hips: [14, 4, -4], chest: [22, 2, -12] },
    14: {
      pelvis: [-6, -25, 0],
      hips: [14, 6, 7],
      chest: [24, 4, 4],
      head: [4, 0, -4],
      armL: [22, 34, 8, 56],
      armR: [26, 40, 4, 50],
    },
    19: {
      pelvis: [0, -10, 0],
      hips: [6, 1, 2],
      chest: [10, 0, 4],
      armL: [12, 14, 8, 46],
      armR: [14, 18, 8, 46],
      head: [2, 0, 1],
    },
    24: {
      pelvis: [0, -2, 0],
      hips: [2, 0, 0],
      chest: [4, 0, 0],
      head: [0, 0, 0],
      armL: [6, 9, 6, 32],
      armR: [6, 9, 6, 32],
    },
  },
}
/**
 * Made from the left one while the module loads, so `dodge_L` has to be declared above it. Keys,
 * steps and travel are written once, for the left; whatever is changed there goes into this one as
 * well, so look at both sides after an edit.
 */
export const dodge_R: Movement = mirrorMovement(dodge_L)

/** Metres a second at the start of a roll; the engine lets it lose 55 % on the way. */
const ROLL = 3
/**
 * Counts frame 0, so the last one is 36 and the roll takes 36 / 30 = 1.2 seconds. The length of
 * `travel` and the scale of `rollZ` follow from it, but the keys and steps do not: the last key is
 * written as 36, and the feet have frames of their own.
 */
const ROLL_FRAMES = 37
/**
 * Way covered in the roll at a frame, in cm from its start. `travel` takes it for every frame, and
 * the hands and feet are placed by it too, so that they fit the same way. The hands use
 * `rollZ(8)`, about 78, at the keys 5, 8.2 and 10 alike: a fixed frame gives a fixed spot, and
 * between 8.2 and 10 they stay at the same distance while the body goes on over them. Putting each
 * key's own frame in there would drag them along.
 */
const rollZ = (f: number) => {
  // Share of the roll that is over, 0 at the first frame and 1 at the last; frame 18 gives 0.5.
  // Dividing by one less than the count is what makes the last frame come out at exactly 1. The
  // limits matter because the formula below holds for 0 to 1 only: past 1 its speed would climb
  // again instead of staying at the end value.
  const s = Math.min(1, Math.max(0, f / (ROLL_FRAMES - 1)))
  // The speed summed up over time. Its slope is `1 - 0.55 * (3 * s ** 2 - 2 * s ** 3)`, which
  // starts at the full 3 m a second, eases down and ends at 45 % of it, 1.35, with no jolt at
  // either end. The 100 turns metres into cm and the 30 turns frames into seconds. At an even
  // speed he would cover 360 cm; here it is about 161 at frame 18 and 360 * 0.725 = 261 at the
  // end. The 0.55 is the loss named at `ROLL` and has to agree with it.
  return (100 * ROLL * (ROLL_FRAMES - 1) * (s - 0.55 * (s ** 3 - s ** 4 / 2))) / 30
}

/** Out of a crouch and into it again: over the hands, one shoulder and the back, with the head tucked aside. */
export const roll: Movement = {
  frames: ROLL_FRAMES,
  even: true,
  travel: Array.from({ length: ROLL_FRAMES }, (_, f) => [f, 0, rollZ(f)]),
  follow: { hips: [14, 1, 1], chest: [14, 1, 1], head: [14, 1, 1], arm: [9, 0.9, 1] },
  steps: [
    { side: 'L', from: 0, to: 5, at: [2, 8], yaw: 6, rise: 0.5, push: 58 },
    { side: 'R', from: 0, to: 6.5, at: [-1, 26], yaw: -6, rise: 2, push: 62 },
    {
      side: 'L',
      from: 22.5,
      to: 36,
      at: [0, rollZ(24) + 26],
      yaw: 8,
      strike: 14,
      flat: 2,
      rise: 27,
      push: 40,
    },
    {
      side: 'R',
      from: 22.5,
      to: 27.5,
      at: [-2, rollZ(24) + 32],
      yaw: -8,
      strike: 14,
      flat: 2,
      lift: 5,
      swing: 12,
    },
    { side: 'R', from: 35, to: 45, at: [-1, rollZ(35) + 26], yaw: -11, strike: 10 },
  ],
  keys: {
    0: {
      pelvis: [0, -30, 0],
      hips: [26, 0, 0, 0],
      chest: [42, 0, 0, 0],
      head: [18, 0, 0, 0],
      armL: [50, 16, 8, 60, 40, 0, 20],
      armR: [56, 16, 8, 54, 40, 0, 20],
      freeL: 0,
      freeR: 0,
    },
    3.5: { gripL: 0, gripR: 0 },
    3: { freeL: 0 },
    4: {
      pelvis: [0, -34, 10],
      hips: [60, 0, 0],
      chest: [82, 0, 4, 0],
      head: [74, 0, 0, 0],
      armL: [92, 12, 10, 52],
      armR: [96, 16, 10, 52],
      freeR: 0,
    },
    8.2: {
      holdL: { at: [20, 9, rollZ(8) + 40], fingers: [-0.6, 0, 1], palm: [0, -1, 0], elbow: [1, 0.3, 0] },
      holdR: { at: [-34, 9, rollZ(8) + 38], fingers: [0.2, 0, 1], palm: [0, -1, 0], elbow: [-1, 0.6, -0.2] },
    },
    5: {
      holdL: {
        at: [22, 30, rollZ(8) + 30],
        fingers: [-0.4, -0.3, 1],
        palm: [0, -1, 0],
        elbow: [1, 0.2, -0.6],
      },
      holdR: {
        at: [-32, 30, rollZ(8) + 28],
        fingers: [0.2, -0.3, 1],
        palm: [0, -1, 0],
        elbow: [-1, 0.2, -0.6],
      },
      legL: [46, 6, 4, 56, 26],
      legR: [70, 6, 4, 60, 26],
    },
    7.5: { gripL: 1, gripR: 1 },
    8: {
      pelvis: [2, -30, 18],
      hips: [108, 0, 4, 0],
      chest: [134, 0, 16, -12],
      head: [166, 0, 30, -14],
      lies: 0,
    },
    8.5: { freeL: 1 },
    10: {
      holdL: { at: [22, 17, rollZ(8) + 40], fingers: [-0.6, 0.2, 1], palm: [0, -1, 0], elbow: [1, 0.2, 0.2] },
      holdR: {
        at: [-34, 14, rollZ(8) + 38],
        fingers: [0.2, 0.2, 1],
        palm: [0, -1, 0],
        elbow: [-1, 0.5, -0.2],
      },
    },
    11: { freeR: 1, legL: [62, 8, 6, 70, 30], legR: [78, 8, 6, 70, 34], lies: 1 },
    12: { pelvis: [8, -42, 24], hips: [168, 0, 12, -8], chest: [200, 0, 26, -18], head: [246, 0, 42, -16] },
    13: { gripL: 0, gripR: 0, armL: [62, 26, 48, 74, 40, 0, 24], armR: [58, 30, 46, 74, 40, 0, 24] },
    16: {
      pelvis: [6, -76, 20],
      hips: [232, 0, 8, 4],
      chest: [264, 0, 14, -4],
      head: [304, 0, 18, 0],
      legL: [108, 6, 4, 112, 14],
      legR: [106, 6, 4, 110, 14],
    },
    20: {
      pelvis: [2, -90, 4],
      hips: [288, 0, 0, 2],
      chest: [324, 0, 2, 0],
      head: [350, 0, 2],
      legL: [116, 4, 2, 120, 4],
      legR: [116, 4, 2, 114, 0],
      freeL: 1,
      freeR: 1,
      lies: 1,
      armL: [56, 34, 8, 56],
      armR: [58, 34, 8, 56],
    },
    22.5: { freeR: 0, freeL: 0 },
    24: {
      lies: 0,
      pelvis: [0, -77, -6],
      hips: [346, 0, 0, 0],
      chest: [384, 0, 0],
      head: [378, 0, 0],
      armL: [76, 26, 8, 36],
      armR: [78, 26, 8, 36],
    },
    29: {
      pelvis: [3, -49, 0],
      hips: [388, 2, 2],
      chest: [410, -2, -2],
      head: [374, 0, 0],
      armL: [56, 22, 10, 56],
      armR: [40, 26, 8, 66],
    },
    36: {
      pelvis: [0, -31, -3],
      hips: [382, 8, 0],
      chest: [396, -5, 0],
      head: [365, 0, 0],
      armL: [40, 15, 18, 72, 36, 0, 26],
      armR: [14, 22, 8, 74, 30, 0, 30],
    },
  },
}

/**
 * Centimetres a frame over the whole vault, 160 cm a second, so he covers 224 cm by frame 42. At
 * this pace he is level with the rail, 96 cm on, at frame 18, and that is the key with the pelvis
 * highest and the hips tilted farthest. The feet stand at plain distances, 33 before the rail and
 * 164 beyond it, so another pace or another place for the rail means setting keys and steps anew.
 */
const PACE = 160 / 30
/** Where the obstacle lies on the way: 1.09 leg lengths. Its top comes up to his hips. */
const RAIL = 96
/**
 * Height of the rail in cm. Only the left hand is placed by it: the hold is at `TOP + 7`, so 80 cm
 * up, and at `RAIL - 2`, so 94 cm along. The pelvis and the legs that swing over are keyed with
 * numbers of their own, so a higher rail lifts the hand but not the body.
 */
const TOP = 73

/** A hand on the rail, and both legs swung over to the other side. */
export const vault: Movement = {
  frames: 43,
  even: true,
  travel: [
    [0, 0, 0],
    [42, 0, PACE * 42],
  ],
  follow: { hips: [9, 0.9, 1], chest: [7, 0.9, 0.8] },
  steps: [
    { side: 'L', from: -9, to: 3.5, at: [-4, -14], yaw: 5, rise: -2, push: 50, lift: 10 },
    { side: 'R', from: 0.5, to: 10, at: [1, 33], yaw: -6, strike: 14, flat: 2, rise: 5.5, push: 58 },
    { side: 'L', from: 26, to: 40, at: [0, 164], yaw: 10, strike: -16, flat: 2, rise: 32, push: 46, lift: 6 },
    { side: 'R', from: 30.5, to: 44, at: [2, 204], yaw: -6, strike: 12, flat: 2.5 },
  ],
  keys: {
    0: {
      pelvis: [0, -4, 0],
      hips: [7, 4, 0],
      chest: [10, -5, 0],
      head: [5, 0, 0],
      armL: [14, 10, 8, 40],
      armR: [-6, 10, 8, 40],
      gripL: 0,
      freeL: 0,
    },
    4: {
      holdL: {
        at: [36, TOP + 7, RAIL - 2],
        fingers: [0.5, -0.1, 1],
        palm: [0, -1, 0.1],
        elbow: [1, 0.2, -0.8],
      },
      armL: [58, 12, 8, 30],
    },
    6: {
      pelvis: [1, -17, 2],
      hips: [16, -4, 0],
      chest: [26, -4, 0],
      head: [14, 0, 0],
      armR: [-30, 22, 8, 40],
      gripL: 0.2,
    },
    7: { freeL: 0, legL: [34, 8, 6, 70, 20] },
    10.5: { gripL: 1 },
    9.5: { freeL: 1, freeR: 0, legR: [-10, 10, 4, 20, 46] },
    11: { pelvis: [4, 6, 4], hips: [26, 0, -22], chest: [50, 2, -20], armR: [10, 50, 4, 40] },
    12: { freeR: 1, legL: [62, -14, 6, 70, 24] },
    18: {
      pelvis: [-8, 32, 2],
      hips: [26, 6, -84],
      chest: [34, 4, -58],
      head: [16, 0, -24],
      legL: [80, -4, 4, 30, 26],
      legR: [70, 12, 4, 24, 28],
      armR: [40, 70, 4, 30],
    },
    20: { gripL: 1 },
    22: { pelvis: [-3, 18, 2] },
    23: {
      freeL: 1,
      legL: [40, 0, 4, 20, 10],
      legR: [56, 8, 4, 40, 20],
      hips: [14, 4, -26],
      chest: [22, 4, -16],
    },
    25: { gripL: 0 },
    26: { freeL: 0, pelvis: [1, -2, 0], armL: [-22, 30, 4, 34], armR: [34, 40, 4, 46] },
    27: { freeR: 1, legR: [62, 4, 4, 78, 6] },
    29.5: { pelvis: [2, -17, 0], hips: [14, -3, 4], chest: [24, -2, 2], head: [10, 0, 0] },
    30.5: { freeR: 0 },
    36: {
      pelvis: [0, -6, 0],
      hips: [6, 5, -2],
      chest: [10, -4, 0],
      armL: [14, 12, 8, 30],
      armR: [-8, 12, 8, 30],
    },
    42: {
      pelvis: [0, -3, 0],
      hips: [3, 4, 0],
      chest: [5, -4, 0],
      head: [3, 0, 0],
      armL: [18, 8, 8, 24],
      armR: [-14, 8, 8, 18],
    },
  },
}
