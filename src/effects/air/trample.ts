// Grass and bushes give way to feet, hips and heads, stay down a moment and rise again. `trample` follows the
// characters once a frame; the plants' materials bend their own vertices about the points that it sends.

import { type Material, type Object3D, Vector2, Vector3, Vector4 } from 'three'
import type { Character } from '../../characters/types'
import { smoothstep } from '../../shared/maths'
import { addPatch, type StagePatch } from '../../shared/patch'

const TRAMPLE_MAX_POINTS = 32
/** A drop's weight grows by one a second, and it is gone past this. */
const TRAMPLE_DROP_LIMIT = 2
const TRAMPLE_MAX_DROPS = 5
/** A faster foot leaves no trail. */
const TRAMPLE_SLOW_SPEED = 0.7
const TRAMPLE_MAX_REACH = 1.7

/** `back`: seconds to rise. `base`: distances count from the vertex (0) or from the plant's foot (1). */
const TRAMPLE_KINDS = {
  herbe: { reach: 1.35, bend: 1.2, back: 1.4, spring: false, base: 0.65 },
  buisson: { reach: 1.7, bend: 0.6, back: 2, spring: true, base: 0.25 },
}

/** Contact fades between the two heights of `lift`: metres, or hip heights for the `low` parts. */
const TRAMPLE_PARTS = [
  { bone: 'foot.L', radius: 0.4, lift: [0.3, 0.6], gap: 0.22, press: 0, low: false },
  { bone: 'foot.R', radius: 0.4, lift: [0.3, 0.6], gap: 0.22, press: 0, low: false },
  { bone: 'hips', radius: 0.62, lift: [0.5, 0.9], gap: 0.35, press: 0.25, low: true },
  { bone: 'head', radius: 0.45, lift: [0.3, 0.55], gap: 0.3, press: 0.2, low: true },
]

export const TRAMPLE_UNIFORMS = {
  /** x, z, radius, weight */
  uTramp: { value: Array.from({ length: TRAMPLE_MAX_POINTS }, () => new Vector4()) },
  uTrampN: { value: 0 },
  uTrampBox: { value: new Vector4(1, 1, -1, -1) },
  /** Some material bends. */
  actif: false,
}

/** A place that is pressed: `w` is negative under a body, 0 under a foot, and up to 0.9 for a touch. */
interface Press {
  x: number
  z: number
  r: number
  w: number
}

interface Track {
  /** NaN until the part was seen. */
  x: number
  z: number
  drops: Press[]
}

interface Actor {
  hip: number
  parts: Track[]
  seen: number
}

interface Surroundings {
  ground?: (x: number, z: number) => number
  eye?: Vector3 | null
}

const trampleActors = new Map<Character, Actor>()
const candidates: (Press & { priority: number })[] = []
const spare: typeof candidates = []
let updates = 0

const _at = new Vector3()

/** Goes on ahead of the material's sway. Without a kind it never bends, but shares the program of those that do. */
export function applyTrample<M extends Material>(material: M, kind?: string | null): M {
  const { base, reach, back, bend, spring } = TRAMPLE_KINDS[kind === 'buisson' ? kind : 'herbe']
  const { uTramp, uTrampN, uTrampBox } = TRAMPLE_UNIFORMS
  if (kind) TRAMPLE_UNIFORMS.actif = true
  const uFoule = { value: new Vector4(base, reach, back, bend) }
  const uFoule2 = { value: new Vector2(spring ? 1 : 0, kind ? 1 : 0) }
  return addPatch(material, {
    name: 'foule',
    uniforms: { uTramp, uTrampN, uTrampBox, uFoule, uFoule2 },
    vertex: BEND,
  })
}

export const trample = {
  update(step: number, characters: readonly Character[], around: Surroundings = {}): void {
    if (!TRAMPLE_UNIFORMS.actif) return
    updates++
    while (candidates.length) spare.push(candidates.pop()!)
    for (const character of characters) if (character.bones) actorOf(character).seen = updates
    for (const [character, actor] of trampleActors) {
      const here = actor.seen === updates
      let drops = 0
      for (let i = 0; i < TRAMPLE_PARTS.length; i++) {
        trackTramplePart(actor, i, here ? character.bones[TRAMPLE_PARTS[i].bone] : undefined, step, around)
        drops += actor.parts[i].drops.length
      }
      if (!here && drops === 0) trampleActors.delete(character)
    }
    sendPoints()
  },

  clear(): void {
    trampleActors.clear()
    TRAMPLE_UNIFORMS.uTrampN.value = 0
  },

  get points(): number[][] {
    const { uTramp, uTrampN } = TRAMPLE_UNIFORMS
    return uTramp.value.slice(0, uTrampN.value).map(p => p.toArray().map(v => Number(v.toFixed(3))))
  },
}

function actorOf(character: Character): Actor {
  let actor = trampleActors.get(character)
  if (!actor) {
    const parts = TRAMPLE_PARTS.map(() => ({ x: Number.NaN, z: Number.NaN, drops: [] }))
    actor = { hip: character.rig?.J.hips?.y ?? 1, parts, seen: 0 }
    trampleActors.set(character, actor)
  }
  return actor
}

function trackTramplePart(
  actor: Actor,
  index: number,
  bone: Object3D | undefined,
  step: number,
  { ground, eye }: Surroundings,
): void {
  const part = TRAMPLE_PARTS[index]
  const track = actor.parts[index]
  const { drops } = track
  for (const drop of drops) drop.w += step
  while (drops.length && drops[0].w > TRAMPLE_DROP_LIMIT) drops.shift()
  if (bone) {
    const { x, y, z } = bone.getWorldPosition(_at)
    const unit = part.low ? actor.hip : 1
    const contact = 1 - smoothstep(part.lift[0] * unit, part.lift[1] * unit, y - (ground?.(x, z) ?? 0))
    const speed = step > 0 && !Number.isNaN(track.x) ? Math.hypot(x - track.x, z - track.z) / step : 0
    track.x = x
    track.z = z
    if (contact > 0.05) {
      const w = (1 - contact) * 0.9 - part.press * contact
      const lingers = part.low || speed < TRAMPLE_SLOW_SPEED
      if (!lingers || !leaveDrop(track, part, w)) pushTramplePoint(x, z, part.radius, w, eye)
    }
  }
  for (const { x, z, r, w } of drops) pushTramplePoint(x, z, r, w, eye)
}

/** Presses the newest drop again or leaves another; true when the drop is near enough to stand for the part. */
function leaveDrop(
  { x, z, drops }: Track,
  { gap, radius }: (typeof TRAMPLE_PARTS)[number],
  w: number,
): boolean {
  const newest = drops.at(-1)
  const away = newest ? Math.hypot(x - newest.x, z - newest.z) : Number.POSITIVE_INFINITY
  if (newest && away < gap) {
    newest.w = Math.min(newest.w, w)
    return away <= 0.4 * gap
  }
  if (drops.push({ x, z, r: radius, w }) > TRAMPLE_MAX_DROPS) drops.shift()
  return true
}

/** Fresh presses near the camera come first. */
function pushTramplePoint(x: number, z: number, r: number, w: number, eye?: Vector3 | null): void {
  const point = spare.pop() ?? { x, z, r, w, priority: 0 }
  point.x = x
  point.z = z
  point.r = r
  point.w = w
  point.priority = Math.max(0, w) / TRAMPLE_DROP_LIMIT + (eye ? Math.hypot(x - eye.x, z - eye.z) / 25 : 0)
  candidates.push(point)
}

function sendPoints(): void {
  const { uTramp, uTrampN, uTrampBox } = TRAMPLE_UNIFORMS
  if (candidates.length > TRAMPLE_MAX_POINTS) candidates.sort((a, b) => a.priority - b.priority)
  uTrampN.value = Math.min(TRAMPLE_MAX_POINTS, candidates.length)
  const box = uTrampBox.value.set(1, 1, -1, -1)
  for (let i = 0; i < uTrampN.value; i++) {
    const { x, z, r, w } = candidates[i]
    const reach = TRAMPLE_MAX_REACH * r
    uTramp.value[i].set(x, z, r, w)
    if (i === 0) box.set(x, z, x, z)
    box.set(
      Math.min(box.x, x - reach),
      Math.min(box.y, z - reach),
      Math.max(box.z, x + reach),
      Math.max(box.w, z + reach),
    )
  }
}

const BEND: StagePatch = {
  declare: /* glsl */ `
uniform vec4 uTramp[${TRAMPLE_MAX_POINTS}];
uniform int uTrampN;
uniform vec4 uTrampBox;
uniform vec4 uFoule; // base, reach, back, bend
uniform vec2 uFoule2; // spring, on

vec3 trampled(vec3 p, mat4 toWorld) {
  vec3 wp = (toWorld * vec4(p, 1.0)).xyz;
  vec3 origin = toWorld[3].xyz;
  vec2 q = mix(wp.xz, origin.xz, uFoule.x);
  if (any(lessThanEqual(q, uTrampBox.xy)) || any(greaterThanEqual(q, uTrampBox.zw))) return p;
  vec2 push = vec2(0.0);
  float amount = 0.0;
  for (int i = 0; i < uTrampN; i++) {
    vec4 press = uTramp[i];
    vec2 d = q - press.xy;
    float l = length(d), r = press.z * uFoule.y;
    if (l >= r) continue;
    float a = clamp(press.w / uFoule.z, 0.0, 1.0), k = 1.0 - l / r;
    float down = uFoule2.x > 0.5 ? (1.0 - a) * (1.0 - a) * cos(4.0 * a) : 1.0 - a * a * (3.0 - 2.0 * a);
    float s = down * k * k * (3.0 - 2.0 * k) * (1.0 + max(-press.w, 0.0));
    push += d / max(l, 0.06) * s;
    amount = max(amount, abs(s));
  }
  if (amount <= 0.002) return p;
  float height = max(0.0, wp.y - origin.y), angle = min(uFoule.w * amount, 1.5), pl = length(push);
  vec2 h = pl > 0.0001 ? push / pl * min(1.0, pl / amount) * sin(angle) * height : vec2(0.0);
  return p + inverse(mat3(toWorld)) * vec3(h.x, height * (cos(angle) - 1.0), h.y);
}`,
  after: {
    begin_vertex: /* glsl */ `
if (uTrampN > 0 && uFoule2.y > 0.5) {
  #ifdef USE_INSTANCING
    transformed = trampled(transformed, modelMatrix * instanceMatrix);
  #else
    transformed = trampled(transformed, modelMatrix);
  #endif
}`,
  },
}
