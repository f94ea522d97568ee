// How people stand, walk, talk and stumble: closed formulas of time, so that any moment can be posed at once.
// Every owner of a character poses it here once a frame; recorded clips go through the same door.

import {
  AnimationClip,
  type Bone,
  Quaternion,
  QuaternionKeyframeTrack,
  Vector3,
  VectorKeyframeTrack,
} from 'three'
import { clamp, mod, smoothstep } from '../../shared/maths'
import type { Jiggle, Side } from '../types'
import { type Footfall, setFeet } from './footfall'
import { LEGS } from './leg-solver'
import { mixamoInfo, mixamoPose } from './mixamo'

/**
 * Keyed by bone name. A skeleton may lack some of them: `turn` passes over a name that isn't
 * there.
 */
type Bones = Record<string, Bone>

/**
 * `bakeClips` names its clips by these labels. `idleAuto` has a label but no base duration.
 */
export const ANIMS: Readonly<Record<string, string>> = {
  rest: 'Pose de liaison',
  idleAuto: 'Attente (auto)',
  idle: 'Attente 1',
  idle2: 'Attente 2',
  walk: 'Marche',
  run: 'Course',
  tpose: 'Pose T',
}

/** Seconds that a base clip takes to come round. */
const BASE_DURATIONS = new Map([
  ['idle', 4],
  ['idle2', 8],
  ['walk', 1.1],
  ['run', 0.7],
  ['tpose', 1],
  ['rest', 1],
])

/** Metres a second at which the feet of a gait keep to the ground. */
export const GAIT_SPEEDS = { walk: 1.25, walk_sad: 0.85, walk_injured: 0.65, walk_text: 1 } as const

/** Seconds: one cycle of a gait, or how long one utterance or shove is played. */
export const CLIP_DURATIONS = {
  walk_sad: 1.35,
  walk_injured: 1.3,
  walk_text: 1.2,
  talk_1: 4.2,
  talk_2: 3.6,
  talk_f: 4.8,
  yell: 3.2,
  shoved: 1,
} as const

/** Poses the bones with a clip at `t` seconds; an unknown name leaves them at rest. */
export function applyPose(bones: Bones, name: string, t: number): void {
  // This one blends two clips by calling `applyPose` for each, so it leaves before the reset
  // below.
  if (name === 'idleAuto') {
    idleAuto(bones, t)
    return
  }
  // A clip turns only the bones it needs. Without the reset the others would keep what the last
  // clip gave them, and `setFeet`, which lowers the hips from where they are, would sink them
  // further each frame.
  toRest(bones)
  // A recorded clip that could be posed goes before a formula of the same name.
  if (mixamoPose(bones, name, t)) return
  // One function plays all the talking and the yelling, and tells them apart by the name it is
  // handed. For an unknown name there is no clip, and the rest pose stays.
  const clip = name.startsWith('talk') || name === 'yell' ? talk : CLIPS.get(name)
  clip?.(bones, t, name)
}

const { sin, cos, PI, max, min } = Math
const SIDES: readonly Side[] = ['L', 'R']

/**
 * The functions named here are declared further down, which works because function declarations
 * are hoisted. Those written inline fix what differs between variants: the length of the cycle, or
 * the side and the legs of a shove.
 */
const CLIPS = new Map<string, (bones: Bones, t: number, name: string) => void>([
  [
    'tpose',
    b => {
      turn(b, 'upperarm.L', 0, 0, 1.4)
      turn(b, 'upperarm.R', 0, 0, -1.4)
    },
  ],
  ['idle', idle],
  ['idle2', idle2],
  ['walk', (b, t) => stride(b, (2 * PI * t) / 1.1, false)],
  ['run', (b, t) => stride(b, (2 * PI * t) / 0.7, true)],
  ['walk_sad', walkSad],
  ['walk_injured', walkInjured],
  ['walk_text', walkText],
  ['shoved', (b, t) => shove(b, t, 1, true)],
  ['shoved_still', (b, t) => shove(b, t, 1, false)],
  ['shoved_L', (b, t) => shove(b, t, -1, true)],
  ['shoved_still_L', (b, t) => shove(b, t, -1, false)],
])

/** Waves the right arm over the pose that the bones have, `t` seconds after the wave began. */
export function applyWave(bones: Bones, t: number, weight = 1): void {
  // Fades in over 0.35 s and out between 1.75 s and 2.2 s. Outside that time the weight is 0 and
  // the pose stays untouched.
  const w = smoothstep(0, 0.35, t) * (1 - smoothstep(1.75, 2.2, t)) * weight
  if (w <= 0) return
  const a = 2 * PI * 2.2 * t
  // Mixes the angle that the pose has with that of the wave. At half weight an upper arm at 0.06
  // goes to 0.06 · 0.5 − 1.05 · 0.5 = −0.495. It starts from what it finds, so the pose must be
  // set anew before each call, or the mixing adds up from frame to frame.
  const towards = (name: string, x: number, y: number, z: number) => {
    const r = bones[name]?.rotation
    r?.set(r.x * (1 - w) + x * w, r.y * (1 - w) + y * w, r.z * (1 - w) + z * w)
  }
  towards('upperarm.R', -0.6, 0, -1.05)
  // The forearm swings 2.2 times a second, and the hand runs 0.7 rad ahead of it.
  towards('forearm.R', -0.25, 0, -1.5 + 0.22 * sin(a))
  towards('hand.R', 0, 1.4, 0.3 * sin(a + 0.7))
  if (bones['fingers.R']) bones['fingers.R'].rotation.z = -0.6 * w
  if (bones.spine) bones.spine.rotation.z -= 0.04 * w
}

/** Turns chest and head towards an angle about y, as far as a standing person would. */
export function applyLook(bones: Bones, angle: number, weight: number): void {
  // Written as a negation so that NaN leaves here too.
  if (!(weight > 0.001)) return
  const a = clamp(angle, -1.2, 1.2) * weight
  // Added to what the pose has, so it belongs once after each `applyPose`. The two shares make up
  // the whole angle: 1.2 becomes 0.66 for the chest and 0.54 for the head.
  if (bones.spine) bones.spine.rotation.y += 0.55 * a
  if (bones.head) bones.head.rotation.y += 0.45 * a
}

/** Samples clips into keyframes for an exported figure; a name that can't be sampled is left out. */
export function bakeClips(
  bones: Bones,
  names: readonly string[] = ['idle', 'idle2', 'walk', 'run'],
  { jiggle = null }: { jiggle?: Jiggle | null } = {},
): AnimationClip[] {
  const baked: AnimationClip[] = []
  for (const name of names) {
    const info = mixamoInfo(name)
    // A recorded clip brings its own length. A name known to neither source has none, and is
    // skipped.
    const duration = info?.dur ?? BASE_DURATIONS.get(name)
    if (duration === undefined) continue
    const loop = info?.loop ?? true
    // Steps between keys, not keys. A formula gets 30 a second, so `walk` has 33 steps. A
    // recording that loops needs one more step, from its last frame back to its first. At least 1,
    // since the times below are divided by it.
    const count = max(1, info ? info.frames - (loop ? 0 : 1) : Math.round(duration * 30))
    const sample = (t: number) => {
      // A recorded clip is laid over the rest pose by a direct call, as it needs the extra
      // argument that `applyPose` doesn't pass.
      applyPose(bones, info ? 'rest' : name, t)
      if (info) mixamoPose(bones, name, t, true)
    }
    // Springs that started from standstill would make the first keys differ from the last. So a
    // loop is run through twice beforehand, and a clip that doesn't loop holds its first pose for
    // 30 frames, one second.
    if (jiggle) {
      jiggle.reset()
      for (let k = 0; k < (loop ? 2 * count : 30); k++) {
        sample(loop ? ((k % count) / count) * duration : 0)
        jiggle.update(1 / 30)
      }
    }

    const times: number[] = []
    // Turns are collected for all bones, but places only for the hips and the bones that swing.
    const turns = new Map(Object.keys(bones).map(bone => [bone, [] as number[]]))
    const moves = new Map(['hips', ...(jiggle?.names ?? [])].map(bone => [bone, [] as number[]]))
    // Runs up to and including `count`, so that a closed cycle ends on the pose it began with.
    for (let e = 0; e <= count; e++) {
      const t = (e / count) * duration
      times.push(t)
      sample(t)
      // `sample` has just put the swinging bones back to rest, so the springs must write their
      // offsets again. No time at all would make them do nothing; a millionth of a second does it
      // and hardly moves them on.
      jiggle?.update(e === 0 ? 1e-6 : 1 / 30)
      for (const [bone, values] of turns) values.push(...bones[bone].quaternion.toArray())
      for (const [bone, values] of moves) values.push(...bones[bone].position.toArray())
    }
    // Turns are compared with (0, 0, 0, 1), no rotation, which is what `toRest` gives a bone. One
    // that never strays from it by more than 1e-5 gets no track.
    const tracks = [
      ...[...turns]
        .filter(([, values]) => values.some((v, i) => Math.abs(v - (i % 4 === 3 ? 1 : 0)) > 1e-5))
        .map(([bone, values]) => new QuaternionKeyframeTrack(`${bone}.quaternion`, times, values)),
      ...[...moves].map(([bone, values]) => new VectorKeyframeTrack(`${bone}.position`, times, values)),
    ]
    baked.push(new AnimationClip(info ? `Mixamo - ${info.label}` : ANIMS[name], duration, tracks))
  }
  // The caller's skeleton was used for sampling and is handed back at rest, not in the last pose
  // baked.
  applyPose(bones, 'rest', 0)
  return baked
}

/**
 * Puts all bones back to where they were when first seen. That place is stored once in
 * `userData.rest`, so a skeleton must come here before anything moves its bones. `setFeet` reads
 * the same field. At rest no bone has a rotation of its own.
 */
function toRest(bones: Bones): void {
  for (const name in bones) {
    const bone = bones[name]
    bone.userData.rest ??= bone.position.clone()
    bone.position.copy(bone.userData.rest)
    bone.rotation.set(0, 0, 0)
  }
}

/**
 * Sets the angles in radians and doesn't add to them: the last call for a bone wins, and an axis
 * left out goes to 0.
 */
function turn(bones: Bones, name: string, x: number, y = 0, z = 0): void {
  bones[name]?.rotation.set(x, y, z)
}

// ------------------------------------------------------------------------------------------ standing

function idle(b: Bones, t: number): void {
  const breath = sin(1.6 * t)
  const sway = 0.02 * sin(0.5 * t)
  turn(b, 'spine', 0.02 + 0.015 * breath)
  // Two slow sines multiplied make the glances irregular, and keep them within 0.25 either way.
  turn(b, 'head', 0.03 * sin(0.7 * t), 0.25 * sin(0.45 * t) * sin(0.2 * t))
  turn(b, 'hips', 0, 0, sway)
  turn(b, 'upperarm.L', 0, 0, -0.06 + 0.01 * breath)
  turn(b, 'upperarm.R', 0, 0, 0.06 - 0.01 * breath)
  turn(b, 'forearm.L', -0.15)
  turn(b, 'forearm.R', -0.15)
  turn(b, 'thigh.L', 0, 0, sway)
  turn(b, 'thigh.R', 0, 0, sway)
}

/** On the right leg, and once a cycle a look at the raised left wrist. */
function idle2(b: Bones, t: number): void {
  // Share of the 8 s cycle. `mod` matters here, since `idleAuto` asks for times below 0: −0.5 s
  // counts as 7.5 s.
  const c = mod(t, 8) / 8
  const breath = sin(1.5 * t)
  // Rises from 4 s to 4.8 s, holds, and is gone again between 6.24 s and 7.04 s.
  const look = smoothstep(0.5, 0.6, c) * (1 - smoothstep(0.78, 0.88, c))
  turn(b, 'hips', 0, 0, -0.06)
  // Undoes the tilt of the hips, so the leg that bears stays upright.
  turn(b, 'thigh.R', 0, 0, 0.06)
  turn(b, 'thigh.L', -0.14, 0, 0.07)
  turn(b, 'shin.L', 0.3)
  turn(b, 'foot.L', -0.12)
  turn(b, 'spine', 0.02 + 0.012 * breath, 0, 0.08)
  turn(b, 'upperarm.R', 0, 0, 0.08 + 0.01 * breath)
  turn(b, 'forearm.R', -0.12)
  turn(b, 'upperarm.L', -0.3 * look, -0.95 * look, -0.06 + 0.01 * breath)
  turn(b, 'forearm.L', -0.15 - 1.35 * look)
  // The idle wandering of the head fades out as the look at the wrist fades in, so the two never
  // pull against each other at full strength.
  turn(b, 'head', 0.04 + 0.4 * look, 0.12 * sin(0.4 * t) * (1 - look) + 0.25 * look, -0.03)
}

/**
 * Kept between calls, so that a change-over allocates only for the first time. The index follows
 * the order of keys in `bones`, which is why both loops below go through them alike.
 */
const _turns: Quaternion[] = []
const _places: Vector3[] = []

/** Nine seconds of one idle, nine of the other, with a second to change over. */
function idleAuto(bones: Bones, t: number): void {
  const n = mod(t, 20)
  // 0 for the first idle, 1 for the second: at 9.5 s it is 0.5, at 15 s 1, at 19.5 s 0.5 again.
  const r = smoothstep(9, 10, n) * (1 - smoothstep(19, 20, n))
  if (r <= 0) {
    applyPose(bones, 'idle', t)
    return
  }
  if (r < 1) {
    // The second `applyPose` resets the skeleton, so the first pose must be put aside before it.
    applyPose(bones, 'idle', t)
    let i = 0
    for (const name in bones) {
      _turns[i] ??= new Quaternion()
      _places[i] ??= new Vector3()
      _turns[i].copy(bones[name].quaternion)
      _places[i++].copy(bones[name].position)
    }
  }
  // Ten seconds back, so that in the first round the second idle is at its beginning when it has
  // fully taken over.
  applyPose(bones, 'idle2', t - 10)
  if (r >= 1) return
  let i = 0
  for (const name in bones) {
    const bone = bones[name]
    // The stored turn is itself changed into the blend. The index moves on only in the next line,
    // so these two must stay in this order.
    bone.quaternion.copy(_turns[i].slerp(bone.quaternion, r))
    bone.position.copy(_places[i++].lerp(bone.position, r))
  }
}

/**
 * A base for the arms and head to be laid over. The offset shifts the breathing and decides how
 * far the hips lean; 0 gives no lean.
 */
function standing(b: Bones, t: number, offset: number): void {
  const lean = sin(3.1 * offset)
  turn(b, 'spine', 0.02 + 0.012 * sin(1.5 * t + offset))
  turn(b, 'hips', 0, 0, 0.03 * lean)
  turn(b, 'thigh.L', 0, 0, 0.03)
  turn(b, 'thigh.R', 0, 0, -0.03 + 0.03 * lean)
  turn(b, 'upperarm.L', 0, 0, -0.06)
  turn(b, 'upperarm.R', 0, 0, 0.06)
  turn(b, 'forearm.L', -0.18)
  turn(b, 'forearm.R', -0.18)
}

function talk(b: Bones, t: number, name: string): void {
  const yells = name === 'yell'
  // Comes first, because the turns below replace those it gives to the arms. The length of the
  // name serves as offset.
  standing(b, t, name.length)
  const w = 2 * PI * (yells ? 2.4 : 1.4)
  const force = yells ? 1.5 : 1
  // Swells and fades with the upper half of a slow sine of about 7 s, and is 0 for the other half,
  // when the arm rests. `max` comes before the power, since the root of a negative number is NaN.
  const active = (x: number) => max(0, sin(0.9 * t + x)) ** 0.5
  const u = force * active(0)
  // The left arm joins in fully for a yell and `talk_f`. Otherwise it moves at about a third, and
  // at other times than the right.
  const d = force * (yells || name === 'talk_f' ? active(2.1) : 0.35 * active(3.3))
  const second = name === 'talk_2' ? u : 0
  turn(b, 'upperarm.R', -0.35 * u - 0.1 * u * sin(w * t), 0.25 * second, 0.06 + 0.15 * u)
  turn(b, 'forearm.R', -0.18 - u - 0.25 * u * sin(w * t + 0.6) - 0.2 * second)
  turn(b, 'hand.R', 0, 0, 0.3 * u * sin(0.5 * w * t))
  turn(b, 'upperarm.L', -0.3 * d - 0.08 * d * sin(w * t + 1.4), 0, -0.06 - 0.15 * d)
  turn(b, 'forearm.L', -0.18 - 0.9 * d - 0.2 * d * sin(w * t + 2))
  const nod = sin(0.5 * w * t)
  turn(b, 'head', yells ? 0.04 - 0.1 * nod - 0.12 : 0.04 + 0.06 * nod, 0.15 * sin(0.7 * t))
  if (!b.spine) return
  // Set by single axes, since `turn` would wipe out the breathing that `standing` gave the chest.
  b.spine.rotation.y = 0.1 * sin(0.5 * t)
  if (yells) b.spine.rotation.x = 0.1 + 0.05 * sin(w * t)
}

// ------------------------------------------------------------------------------------------- walking

const both = (share: number) => ({ L: share, R: share })
/**
 * `travel` is speed times cycle, and must change with either of them: a walk goes 1.25 m/s · 1.1 s
 * = 1.375 m. If they disagree, the feet slide over the ground.
 */
const FOOTFALLS = {
  walk: { travel: 1.375, bears: both(0.54), sink: 0.034, bob: 0.052, lift: 0.04 },
  run: { travel: 2.24, bears: both(0.32), sink: 0.03, bob: -0.03, lift: 0.18, behind: 0.09, trails: 0.12 },
  walk_sad: { travel: 1.1475, bears: both(0.56), sink: 0.032, bob: 0.044, lift: 0.025 },
  // The lame leg steps short, and bears as briefly.
  walk_injured: { travel: 0.845, bears: { L: 0.4, R: 0.66 }, sink: 0.028, bob: 0.036, lift: 0.025 },
  walk_text: { travel: 1.2, bears: both(0.55), sink: 0.032, bob: 0.046, lift: 0.035 },
} satisfies Record<string, Footfall>

function stride(b: Bones, phase: number, runs: boolean): void {
  for (const side of SIDES) {
    // The right leg does the same half a cycle later.
    const p = side === 'L' ? phase : phase + PI
    // Bends the knee while the leg swings forward, and is 0 while it goes back. It is cut off at 0
    // before the power, which would give NaN below it.
    const lift = max(0, cos(p + 0.3)) ** 1.5
    const thigh = runs ? -0.7 * sin(p) - 0.25 : -0.45 * sin(p)
    const shin = runs ? 0.3 + 1.3 * lift : 0.08 + 0.7 * lift
    turn(b, LEGS[side].thigh, thigh)
    turn(b, LEGS[side].shin, shin)
    // Walking, the toes come up as the foot passes the other.
    turn(b, LEGS[side].foot, -0.21 * (thigh + shin) - (runs ? 0 : 0.3 * lift))
    // The opposite sign of the thigh, so an arm swings against the leg on its side.
    const arm = runs ? 0.6 * sin(p) - 0.15 : 0.35 * sin(p)
    turn(b, side === 'L' ? 'upperarm.L' : 'upperarm.R', arm, 0, side === 'L' ? -0.08 : 0.08)
    turn(b, side === 'L' ? 'forearm.L' : 'forearm.R', runs ? -1.3 : -0.25 - 0.2 * max(0, -sin(p)))
  }
  turn(b, 'hips', 0, 0.08 * sin(phase))
  turn(b, 'spine', runs ? 0.18 : 0.05, -0.12 * sin(phase))
  turn(b, 'head', runs ? -0.12 : -0.03)
  // Has to come last: it takes the tilt of the feet from the turns set above, lowers the hips, and
  // solves the legs anew. It wants the share of the cycle, not the phase in radians.
  setFeet(b, phase / (2 * PI), runs ? FOOTFALLS.run : FOOTFALLS.walk)
}

/** Steps of the slower gaits; a limp of 1 spares the left leg. */
function legs(b: Bones, phase: number, swing: number, bend: number, limp = 0): void {
  for (const side of SIDES) {
    const p = side === 'L' ? phase : phase + PI
    // A limp of 1 leaves the left thigh 0.6 of its swing and the knee 0.2 of its bend. For
    // `walk_injured` that is 0.192 instead of 0.32, and 0.12 instead of 0.6.
    const l = side === 'L' ? limp : 0
    const thigh = -swing * (1 - 0.4 * l) * sin(p)
    const lift = max(0, cos(p + 0.3)) ** 1.5
    const shin = 0.08 + bend * (1 - 0.8 * l) * lift
    turn(b, LEGS[side].thigh, thigh)
    turn(b, LEGS[side].shin, shin)
    turn(b, LEGS[side].foot, -0.2 * (thigh + shin) - 0.2 * lift)
  }
}

function walkSad(b: Bones, t: number): void {
  const p = (2 * PI * t) / CLIP_DURATIONS.walk_sad
  legs(b, p, 0.3, 0.45)
  turn(b, 'upperarm.L', 0.14 * sin(p), 0, -0.03)
  turn(b, 'upperarm.R', 0.14 * sin(p + PI), 0, 0.03)
  turn(b, 'forearm.L', -0.12)
  turn(b, 'forearm.R', -0.12)
  turn(b, 'spine', 0.2, -0.05 * sin(p))
  turn(b, 'head', 0.32)
  setFeet(b, t / CLIP_DURATIONS.walk_sad, FOOTFALLS.walk_sad)
}

/** The left leg limps, and the left arm holds the side. */
function walkInjured(b: Bones, t: number): void {
  const even = (2 * PI * t) / CLIP_DURATIONS.walk_injured
  // Makes the limp uneven: the phase runs at 0.55 of its pace at the start of the cycle and at
  // 1.45 in the middle. The factor must stay below 1, or it would run backwards for a while. At
  // both ends the sine is 0, so the cycle still closes.
  const p = even - 0.45 * sin(even)
  legs(b, p, 0.32, 0.6, 1)
  turn(b, 'hips', 0, 0, 0.07 * sin(p))
  turn(b, 'spine', 0.12, 0, -0.1 * sin(p) - 0.03)
  turn(b, 'upperarm.L', -0.35, 0, 0.12)
  turn(b, 'forearm.L', -1.1)
  turn(b, 'upperarm.R', 0.25 * sin(p + PI))
  turn(b, 'forearm.R', -0.2)
  turn(b, 'head', 0.12)
  // Given the even time, not `p`, because the ground goes by at a steady speed.
  setFeet(b, t / CLIP_DURATIONS.walk_injured, FOOTFALLS.walk_injured)
}

/** Reading something in the right hand. */
function walkText(b: Bones, t: number): void {
  const p = (2 * PI * t) / CLIP_DURATIONS.walk_text
  legs(b, p, 0.36, 0.6)
  turn(b, 'upperarm.L', 0.28 * sin(p), 0, -0.06)
  turn(b, 'forearm.L', -0.25)
  turn(b, 'upperarm.R', -0.35, 0.35, 0.12)
  // Bobs twice a cycle, once for each step.
  turn(b, 'forearm.R', -1.55 + 0.03 * sin(2 * p))
  turn(b, 'hand.R', 0.25)
  turn(b, 'spine', 0.08)
  turn(b, 'head', 0.42)
  setFeet(b, t / CLIP_DURATIONS.walk_text, FOOTFALLS.walk_text)
}

/** Pushed aside: `from` is 1 or −1, the side that the push comes from. */
function shove(b: Bones, t: number, from: number, walks: boolean): void {
  // Stays at 1 once the shove is over, so later times hold its last pose.
  const i = min(1, t / CLIP_DURATIONS.shoved)
  // One push in the first half: 1 at a quarter, back to 0 at the half and 0 from there on. Only
  // the legs move after that.
  const e = i < 0.5 ? sin(2 * PI * i) : 0
  // One cycle of steps whose swing shrinks to nothing. Without `walks` the person takes the push
  // standing.
  if (walks) legs(b, 2 * PI * i, 0.25 * (1 - i), 0.5)
  else standing(b, t, 0)
  // The side flips the turn and the tilt, while the bend about x is the same for both.
  turn(b, 'spine', -0.08 * e, -0.55 * from * e, 0.2 * from * e)
  turn(b, 'head', -0.15 * e, 0.4 * from * e)
  turn(b, 'upperarm.L', 0, 0, -0.06 + 0.7 * e)
  turn(b, 'upperarm.R', 0, 0, 0.06 - 0.7 * e)
  turn(b, 'forearm.L', -0.3 - 0.4 * e)
  turn(b, 'forearm.R', -0.3 - 0.4 * e)
}
