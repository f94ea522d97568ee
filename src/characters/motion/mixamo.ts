// Motion clips: files of rotations, hips, feet and travel measured in leg lengths, so that one clip fits every
// body. Whoever moves a person plays them here, and asks them for their timing and their travel.

import { type Bone, Quaternion, Vector3 } from 'three'
import { clamp, lerp, mod, ramp } from '../../shared/maths'
import type { Side } from '../types'
import { LEGS, solveLeg } from './leg-solver'

/** What lies in `anims/mixamo/<name>.json`. Base64 fields hold little-endian signed 16-bit integers. */
export interface MixamoClipFile {
  fps: number
  frames: number
  loop: boolean
  /** Seconds. */
  duration: number
  bones: string[]
  speed: number
  /** Per frame and bone: x, y, z, w of its local rotation, times 32767. */
  q: string
  /** Per frame, times `posScale`, in leg lengths: offset of the hips from rest. */
  hips: string
  /** The same of the left ankle, then of the right. */
  feet: string
  /** Travel to the left and forward. */
  root: string
  posScale: number
  /** Frames where a jump leaves the ground and lands. */
  takeoff?: number | null
  touchdown?: number | null
}

export interface MixamoClip {
  fps: number
  frames: number
  loop: boolean
  dur: number
  bones: string[]
  speed: number
  q: Float32Array
  hips: Float32Array
  feet: Float32Array
  root: Float32Array
  takeoff: number | null
  touchdown: number | null
  /** What a pose of the clip turns: its bones, and the legs that stand on its feet. */
  moves: string[]
}

/** Plays the clip's steps longer or shorter, and in another direction, from a moment of the clip on. */
export interface MixamoRemap {
  stride?: number
  /** Seconds. */
  from?: number
  turn?: number
}
export interface MixamoBlendOptions extends MixamoRemap {
  /** Only these bones; `hips` stands for the hips' position too. */
  only?: ReadonlySet<string> | null
}
export interface MixamoInfo {
  dur: number
  loop: boolean
  frames: number
  fps: number
  label: string
  /** Seconds. */
  takeoff: number | null
  touchdown: number | null
}

export const MX = 'mx.'

type Entry = [id: string, label: string]
const menu = (titre: string, ...entries: Entry[]): [string, Entry[]] => [
  titre,
  entries.map(([name, label]): Entry => [MX + name, label]),
]

export const MIXAMO_MENU: readonly [category: string, clips: Entry[]][] = [
  menu(
    'Déplacements',
    ['idle', 'Attente'],
    ['idle_long', 'Attente longue'],
    ['walk', 'Marche'],
    ['run', 'Course'],
    ['run_stop', 'Arrêt de course'],
    ['crouch', 'Accroupi'],
    ['sneak', 'Marche accroupie'],
  ),
  menu(
    'Sauts et esquives',
    ['jump', 'Saut sur place'],
    ['jump_run', 'Saut en courant'],
    ['vault', 'Saut par-dessus'],
    ['roll', 'Roulade'],
    ['dodge_L', 'Esquive gauche'],
    ['dodge_R', 'Esquive droite'],
  ),
  menu(
    'Combat et actions',
    ['punch_L', 'Coup de poing gauche'],
    ['punch_R', 'Coup de poing droit'],
    ['block', 'Garde'],
    ['hit', 'Coup reçu'],
    ['death', 'Mort'],
    ['climb', 'Échelle'],
    ['pickup', 'Ramasser'],
    ['open', 'Ouvrir'],
    ['push', 'Pousser'],
  ),
  menu('Objets', ['lift', 'Ramasser au sol (Lifting)'], ['lid', 'Fouiller une boîte (Opening A Lid)']),
  menu(
    'Dialogues et gestes',
    ['talk', 'Parler'],
    ['talk_2', 'Parler 2'],
    ['talk_f', 'Parler (femme)'],
    ['wave', 'Saluer'],
    ['yell', 'Crier'],
    ['angry', 'Geste de colère'],
  ),
  menu(
    'Épée et bouclier',
    ['draw_sword', 'Dégainer'],
    ['sheathe_sword', 'Rengainer'],
    ['attack_1h', 'Épée une main'],
    ['attack_2h', 'Épée deux mains'],
    ['block_hit', 'Parade bouclier'],
  ),
  menu('Nage', ['tread', 'Nage sur place'], ['swim', 'Nage']),
]

const MENU_ENTRIES = MIXAMO_MENU.flatMap(([, clips]) => clips)
const PHASES = [
  ['_start', 'départ'],
  ['_air', 'vol'],
  ['_land', 'réception'],
]
const PHASE_ENTRIES = ['jump', 'jump_run'].flatMap(jump => {
  const label = MENU_ENTRIES.find(([id]) => id === MX + jump)![1]
  return PHASES.map(([suffix, word]): Entry => [MX + jump + suffix, `${label} (${word})`])
})

export const MIXAMO_LABELS: Readonly<Record<string, string>> = Object.fromEntries([
  ...MENU_ENTRIES,
  ...PHASE_ENTRIES,
])
export const MIXAMO_EXPORT: readonly string[] = [...MENU_ENTRIES, ...PHASE_ENTRIES].map(([id]) => id)

/** A one-shot clip holds its last frame, then goes back to its first. */
const HOLD = 1
const RETURN = 0.4
const MOST_BONES = 17
/** Seconds before a clip that could not be loaded is asked for again by the bodies that play it. */
const RETRY = 5
const LEG_BONES = [LEGS.L, LEGS.R].flatMap(leg => Object.values(leg))

/** All three by id, prefix included. */
const clips = new Map<string, MixamoClip>()
const pending = new Map<string, Promise<MixamoClip>>()
const failed = new Map<string, number>()

interface Sample {
  q: Float32Array
  hips: Float32Array
  feet: Float32Array
}
const newSample = (): Sample => ({
  q: new Float32Array(4 * MOST_BONES),
  hips: new Float32Array(3),
  feet: new Float32Array(6),
})
const _sample = newSample()
const _reference = newSample()
const _target = new Vector3()
const _keptHips = new Vector3()
const _kept = Array.from({ length: MOST_BONES + LEG_BONES.length }, () => new Quaternion())

export function isMixamo(id: unknown): id is `mx.${string}` {
  return typeof id === 'string' && id.startsWith(MX)
}

/** Fetches a clip once. A failed request is forgotten, so that the next call tries again. */
export function loadMixamo(name: string): Promise<MixamoClip> {
  const id = isMixamo(name) ? name : MX + name
  const ready = clips.get(id)
  if (ready) return Promise.resolve(ready)
  let request = pending.get(id)
  if (!request) {
    request = fetchClip(id.slice(MX.length))
      .then(clip => {
        clips.set(id, clip)
        failed.delete(id)
        return clip
      })
      .finally(() => pending.delete(id))
    pending.set(id, request)
  }
  return request
}

export async function loadMixamoAll(): Promise<void> {
  await Promise.all(MIXAMO_EXPORT.map(loadMixamo))
}

/**
 * Poses the bones with a clip at `t` seconds. The bones' rest positions must be known, as they are after any
 * `applyPose`. A clip that isn't there yet is asked for, and leaves the pose as it was.
 */
export function mixamoPose(
  bones: Record<string, Bone>,
  id: string,
  t: number,
  loop = false,
  remap: MixamoRemap | null = null,
): boolean {
  if (!isMixamo(id)) return false
  const clip = wanted(id)
  if (!clip) return true

  if (loop || clip.loop) sampleAt(clip, t * clip.fps, true, _sample)
  else sampleOnce(clip, t)
  if (remap) bend(clip, remap)

  for (let i = 0; i < clip.bones.length; i++) {
    bones[clip.bones[i]]?.quaternion.fromArray(_sample.q, 4 * i).normalize()
  }
  const L = legLength(bones)
  const { hips, feet } = _sample
  const rest = restOf(bones.hips)
  bones.hips.position.set(rest.x + hips[0] * L, rest.y + hips[1] * L, rest.z + hips[2] * L)
  placeFoot(bones, 'L', feet, 0, L)
  placeFoot(bones, 'R', feet, 3, L)
  return true
}

/** Blends a looping clip over the pose that the bones have; false while the clip isn't there. */
export function mixamoBlend(
  bones: Record<string, Bone>,
  id: string,
  t: number,
  weight: number,
  options: MixamoBlendOptions | null = null,
): boolean {
  if (!(weight > 0)) return true
  const clip = isMixamo(id) ? wanted(id) : null
  if (!clip) return false

  const only = options?.only
  const full = Math.min(1, weight)
  const { moves } = clip
  for (let i = 0; i < moves.length; i++) {
    const bone = bones[moves[i]]
    if (bone) _kept[i].copy(bone.quaternion)
  }
  _keptHips.copy(bones.hips.position)
  mixamoPose(bones, id, t, true, options)
  for (let i = 0; i < moves.length; i++) {
    const bone = bones[moves[i]]
    const a = only && !only.has(moves[i]) ? 0 : full
    if (bone && a < 1) bone.quaternion.copy(_kept[i].slerp(bone.quaternion, a))
  }
  const a = only && !only.has('hips') ? 0 : full
  if (a < 1) bones.hips.position.lerp(_keptHips, 1 - a)
  return true
}

export function mixamoInfo(id: string): MixamoInfo | null {
  const clip = clips.get(id)
  if (!clip) return null
  const seconds = (frame: number | null) => (frame === null ? null : frame / clip.fps)
  return {
    dur: clip.dur,
    loop: clip.loop,
    frames: clip.frames,
    fps: clip.fps,
    label: Object.hasOwn(MIXAMO_LABELS, id) ? MIXAMO_LABELS[id] : id,
    takeoff: seconds(clip.takeoff),
    touchdown: seconds(clip.touchdown),
  }
}

/** Travel at `t`, in leg lengths: x to the left, z forward. */
export function mixamoRoot(id: string, t: number, out = { x: 0, z: 0 }): { x: number; z: number } {
  const clip = clips.get(id)
  out.x = clip ? valueAt(clip, clip.root, 2, 0, t) : 0
  out.z = clip ? valueAt(clip, clip.root, 2, 1, t) : 0
  return out
}

/** Height of the hips above their rest at `t`, in leg lengths. */
export function mixamoHipsY(id: string, t: number): number {
  const clip = clips.get(id)
  return clip ? valueAt(clip, clip.hips, 3, 1, t) : 0
}

/** Height of the lower foot above its rest at `t`, in leg lengths. */
export function mixamoFeetLow(id: string, t: number): number {
  const clip = clips.get(id)
  return clip ? Math.min(valueAt(clip, clip.feet, 6, 1, t), valueAt(clip, clip.feet, 6, 4, t)) : 0
}

/** Time of the frame that looks most like the given orientations, as far as `names` go. */
export function mixamoNearest(
  id: string,
  orientations: Readonly<Record<string, Quaternion | undefined>>,
  names: Iterable<string>,
): number {
  const clip = clips.get(id)
  if (!clip) return 0
  const compared: [at: number, q: Quaternion][] = []
  for (const name of names) {
    const i = clip.bones.indexOf(name)
    const q = orientations[name]
    if (i >= 0 && q) compared.push([4 * i, q])
  }
  let best = 0
  let lowest = Number.POSITIVE_INFINITY
  for (let frame = 0; frame < clip.frames; frame++) {
    let cost = 0
    for (const [at, q] of compared) {
      const o = 4 * clip.bones.length * frame + at
      cost += 1 - Math.abs(clip.q[o] * q.x + clip.q[o + 1] * q.y + clip.q[o + 2] * q.z + clip.q[o + 3] * q.w)
    }
    if (cost < lowest) {
      lowest = cost
      best = frame
    }
  }
  return best / clip.fps
}

/** Height of the hip joints above the ankles at rest, in metres. */
export function legLength(bones: Record<string, Bone>): number {
  const left = restOf(bones['shin.L']).y + restOf(bones['foot.L']).y
  const right = restOf(bones['shin.R']).y + restOf(bones['foot.R']).y
  return -(left + right) / 2
}

function decodeMixamo(file: MixamoClipFile): MixamoClip {
  const { frames, bones } = file
  const numbers = (text: string, scale: number, perFrame: number) => {
    const bytes = Uint8Array.from(atob(text), c => c.charCodeAt(0))
    if (bytes.length !== 2 * perFrame * frames) throw new Error('clip Mixamo endommagé')
    const view = new DataView(bytes.buffer)
    return Float32Array.from({ length: perFrame * frames }, (_, i) => view.getInt16(2 * i, true) / scale)
  }
  if (!(frames > 0) || bones.length > MOST_BONES) throw new Error('clip Mixamo endommagé')
  return {
    fps: file.fps,
    frames,
    loop: file.loop,
    dur: file.duration,
    bones,
    speed: file.speed,
    q: numbers(file.q, 32767, 4 * bones.length),
    hips: numbers(file.hips, file.posScale, 3),
    feet: numbers(file.feet, file.posScale, 6),
    root: numbers(file.root, file.posScale, 2),
    takeoff: file.takeoff ?? null,
    touchdown: file.touchdown ?? null,
    moves: [...new Set([...bones, ...LEG_BONES])],
  }
}

/** The clip when it is there; otherwise it is asked for, not more than once every few seconds. */
function wanted(id: string): MixamoClip | null {
  const clip = clips.get(id)
  if (clip) return clip
  const last = failed.get(id)
  if (pending.has(id) || (last !== undefined && performance.now() - last < 1000 * RETRY)) return null
  loadMixamo(id).catch((error: unknown) => {
    if (!failed.has(id)) console.warn(error instanceof Error ? error.message : String(error))
    failed.set(id, performance.now())
  })
  return null
}

async function fetchClip(name: string): Promise<MixamoClip> {
  const missing = (status: number) => new Error(`clip Mixamo « ${name} » introuvable (${status})`)
  // Names reach this from maps and sheets too.
  if (!/^\w+$/.test(name)) throw missing(404)
  const reply = await fetch(`./anims/mixamo/${name}.json`)
  if (!reply.ok) throw missing(reply.status)
  return decodeMixamo(await reply.json())
}

const restOf = (bone: Bone): Vector3 => bone.userData.rest ?? bone.position

function placeFoot(bones: Record<string, Bone>, side: Side, feet: Float32Array, o: number, L: number): void {
  const { thigh, shin, foot } = LEGS[side]
  _target.copy(restOf(bones.hips)).add(restOf(bones[thigh])).add(restOf(bones[shin])).add(restOf(bones[foot]))
  _target.x += feet[o] * L
  _target.y += feet[o + 1] * L
  _target.z += feet[o + 2] * L
  solveLeg(bones, side, _target)
}

/** Samples into `out` at frame position `x`; a looping clip's last frame leads into its first. */
function sampleAt(clip: MixamoClip, x: number, loop: boolean, out: Sample): void {
  const n = clip.frames
  const at = loop ? mod(x, n) : clamp(x, 0, n - 1)
  const i = Math.min(Math.floor(at), n - 1)
  const j = loop ? (i + 1) % n : Math.min(i + 1, n - 1)
  mixFrames(clip, i, j, at - i, out)
}

function sampleOnce(clip: MixamoClip, t: number): void {
  const cycle = clip.dur + HOLD + RETURN
  const u = mod(t, cycle)
  if (u <= clip.dur + HOLD) {
    sampleAt(clip, Math.min(u, clip.dur) * clip.fps, false, _sample)
    return
  }
  mixFrames(clip, clip.frames - 1, 0, ramp((u - clip.dur - HOLD) / RETURN), _sample)
}

function mixFrames(clip: MixamoClip, i: number, j: number, f: number, out: Sample): void {
  const { q } = clip
  const size = 4 * clip.bones.length
  for (let b = 0; b < size; b += 4) {
    const a = i * size + b
    const c = j * size + b
    const dot = q[a] * q[c] + q[a + 1] * q[c + 1] + q[a + 2] * q[c + 2] + q[a + 3] * q[c + 3]
    const g = dot < 0 ? -f : f
    for (let k = 0; k < 4; k++) out.q[b + k] = q[a + k] * (1 - f) + q[c + k] * g
  }
  for (let k = 0; k < 3; k++) out.hips[k] = lerp(clip.hips[3 * i + k], clip.hips[3 * j + k], f)
  for (let k = 0; k < 6; k++) out.feet[k] = lerp(clip.feet[6 * i + k], clip.feet[6 * j + k], f)
}

/** Scales and turns the horizontal way that hips and feet have gone since `from`. */
function bend(clip: MixamoClip, { stride = 1, from = 0, turn = 0 }: MixamoRemap): void {
  sampleAt(clip, from * clip.fps, clip.loop, _reference)
  const cos = Math.cos(turn) * stride
  const sin = Math.sin(turn) * stride
  turnAbout(_sample.hips, _reference.hips, cos, sin)
  turnAbout(_sample.feet, _reference.feet, cos, sin)
}

function turnAbout(points: Float32Array, pivots: Float32Array, cos: number, sin: number): void {
  for (let o = 0; o < points.length; o += 3) {
    const dx = points[o] - pivots[o]
    const dz = points[o + 2] - pivots[o + 2]
    points[o] = pivots[o] + dx * cos + dz * sin
    points[o + 2] = pivots[o + 2] - dx * sin + dz * cos
  }
}

function valueAt(clip: MixamoClip, values: Float32Array, size: number, k: number, t: number): number {
  const x = clamp(t * clip.fps, 0, clip.frames - 1)
  const i = Math.floor(x)
  const j = Math.min(i + 1, clip.frames - 1)
  return lerp(values[size * i + k], values[size * j + k], x - i)
}
