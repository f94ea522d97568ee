// What years of mud roads do to paint, computed on the card from one small mask: bare metal on chipped edges, rust
// round the wheels and along the sills, dust on top, mud below, and on a wreck the fire.

import { type IUniform, type MeshStandardMaterial, type Texture, Vector3, Vector4 } from 'three'
import { useSkyReflection } from '../../effects/air/vitre'
import { canvas2d } from '../../shared/canvas'
import { mod } from '../../shared/maths'
import { addPatch } from '../../shared/patch'
import { rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { applyRetroSnap } from '../../world/render/snap'
import { fbm } from '../../world/textures/tex'
import { TRUCK_WHEELS } from './roues'

/** Each scales one layer, and is 1 when not given. Above 1 the blend overshoots. */
export interface WearAmounts {
  chips?: number
  rust?: number
  dust?: number
  mud?: number
}

export interface CarWear extends WearAmounts {
  /** The axles along z. */
  wheels?: readonly number[]
  /** Radius of the wheels. */
  r?: number
  burn?: number
  /** How much the fire spared the lower body. */
  low?: number
}

const MASK_SIZE = 64
const MASKS = {
  jeep: { seed: 171, scratches: 26, length: 14, chips: 70 },
  vehicle: { seed: 271, scratches: 30, length: 16, chips: 80 },
}
const [RED, GREEN, BLUE, ALPHA] = [0, 1, 2, 3]

/** `layers` sets chip, rust, dust and mud from the mask's sample w, the model's point p, `up` and `edge`. */
interface WearStyle {
  name: string
  mask: keyof typeof MASKS
  /** Metres that the mask covers. */
  tile: string
  layers: string
  rustColour: string
  mudCover: string
  declare?: string
  /**
   * Runs after the four layers are mixed and before the colour is written, so it may still change
   * `c` and `worn`.
   */
  afterwards?: string
}

const JEEP: WearStyle = {
  name: 'jeep-usure',
  mask: 'jeep',
  tile: '1.6',
  rustColour: '0.15, 0.045, 0.012',
  mudCover: '0.92',
  layers: /* glsl */ `
  float well = min(distance(p.zy, vec2(-1.3, 0.4)), distance(p.zy, vec2(1.25, 0.4)));
  float chip = uUsure.x * saturate(edge * step(0.42, w.b) + 0.8 * step(0.95, w.b) + 0.85 * step(0.55, w.g));
  float rust = uUsure.y * saturate(below(0.5, 0.66, well + 0.25 * blur) * step(0.56, w.r)
    + below(0.52, 0.6, p.y) * step(0.66, w.r) + chip * step(0.7, w.r));
  float dust = uUsure.z * smoothstep(0.6, 0.95, up) * (0.35 + 0.5 * w.r);
  float mud = uUsure.w * max(below(0.4, 0.66, p.y + 0.3 * blur), 0.85 * below(0.47, 0.6, well + 0.18 * blur));`,
}

/**
 * The axles are written into the shader as constants, so moving a wheel in `TRUCK_WHEELS` moves
 * the rust and mud round it too. The names take exactly three axles.
 */
const [FRONT, MIDDLE, REAR] = TRUCK_WHEELS.z.map(z => `distance(p.zy, vec2(${z}, ${TRUCK_WHEELS.r}))`)

/**
 * The spread comes first so that what follows replaces the jeep's values; the rust colour and the
 * mud cover stay. Taking 0.15 off `well` makes a threshold of 0.5 mean 0.65 from the axle.
 */
const TRUCK: WearStyle = {
  ...JEEP,
  name: 'camion-usure',
  mask: 'vehicle',
  tile: '1.9',
  layers: /* glsl */ `
  float well = min(${FRONT}, min(${MIDDLE}, ${REAR})) - 0.15;
  float chip = uUsure.x * saturate(edge * step(0.42, w.b) + 0.8 * step(0.95, w.b) + 0.85 * step(0.55, w.g));
  float rust = uUsure.y * saturate(below(0.5, 0.7, well + 0.25 * blur) * step(0.56, w.r)
    + below(0.72, 0.85, p.y) * step(0.64, w.r) + chip * step(0.7, w.r));
  float dust = uUsure.z * smoothstep(0.6, 0.95, up) * (0.4 + 0.5 * w.r);
  float mud = uUsure.w * max(below(0.55, 0.95, p.y + 0.35 * blur), 0.9 * below(0.47, 0.66, well + 0.2 * blur));`,
}

/**
 * Cars differ in their wheels, so these come as uniforms. `uRoues` holds front, rear and radius:
 * `.xz` and `.yz` are the two wheel centres as (z, y). `uUsure2` holds burn, low, the radius of
 * the well and a flag. With the flag at 0 the distance is 9, far past each threshold, and no well
 * gathers rust or mud.
 */
const CAR: WearStyle = {
  name: 'voiture-usure',
  mask: 'vehicle',
  tile: '1.6',
  rustColour: '0.17, 0.055, 0.015',
  mudCover: '0.85',
  declare: 'uniform vec4 uUsure2;\nuniform vec3 uRoues;',
  layers: /* glsl */ `
  float well = (uUsure2.w > 0.5 ? min(distance(p.zy, uRoues.xz), distance(p.zy, uRoues.yz)) : 9.0) - uUsure2.z;
  float chip = uUsure.x * saturate(edge * step(0.45, w.b) + 0.8 * step(0.95, w.b) + 0.6 * step(0.6, w.g));
  float rust = uUsure.y * saturate(below(0.15, 0.35, well + 0.2 * blur) * step(0.52, w.r)
    + below(0.45, 0.62, p.y) * step(0.6, w.r) + chip * step(0.68, w.r));
  float dust = uUsure.z * smoothstep(0.6, 0.95, up) * (0.4 + 0.5 * w.r);
  float mud = uUsure.w * max(below(0.38, 0.62, p.y + 0.25 * blur), 0.9 * below(0.1, 0.3, well + 0.15 * blur));`,
  afterwards: /* glsl */ `
  float burn = uUsure2.x * (1.0 - uUsure2.y * below(0.42, 0.62, p.y + 0.3 * (w.g - 0.5)));
  if (burn > 0.001) {
    float soot = saturate(burn * (0.7 + 0.5 * w.r));
    float heat = burn * smoothstep(0.58, 0.8, w.r + 0.2 * w.b);
    float ash = burn * smoothstep(0.5, 0.95, up) * (0.45 + 0.55 * w.g);
    c = mix(c, vec3(0.03, 0.026, 0.024) * (0.6 + 0.8 * w.r) * ao, soot);
    c = mix(c, vec3(0.22, 0.075, 0.025) * (0.5 + 0.7 * w.g) * ao, 0.75 * heat);
    c = mix(c, vec3(0.4, 0.39, 0.37) * ao, 0.7 * ash);
    c = mix(c, vec3(0.18, 0.17, 0.15) * ao, burn * step(0.86, w.b) * (1.0 - heat));
    worn = vec4(0.0, max(worn.yzw, vec3(heat, 0.7 * ash, 0.7 * soot)));
  }`,
}

/**
 * Position and normal are those of the model, so the dirt stays in its place on the body when the
 * vehicle moves.
 */
const VARYINGS = 'varying vec3 vWearP;\nvarying vec3 vWearN;'

/**
 * `below` is 1 up to `a` and falls to 0 at `b`, so `a` must be the smaller. `underLayers` lays x,
 * y, z and w over the paint in that order, and a full weight hides what came before.
 */
const DECLARATIONS = /* glsl */ `${VARYINGS}
uniform sampler2D tWear;
uniform vec4 uUsure;
float below(float a, float b, float x) { return 1.0 - smoothstep(a, b, x); }
float underLayers(float paint, vec4 layers, vec4 weights) {
  return mix(mix(mix(mix(paint, layers.x, weights.x), layers.y, weights.y), layers.z, weights.z), layers.w, weights.w);
}`

/**
 * `worn` is declared outside the braces because `SURFACE_STEP` reads it later; the rest stays
 * local. The mask is projected along the normal's longest axis. `edge` tells bevels by their
 * normals: the parts of one along an axis sum to 1 and give 0, those at 45° sum to 1.41 and give
 * 1. `vColor` exists only if the material uses vertex colours, and its mean darkens each layer as
 * it does the paint.
 */
const colourStep = ({ tile, layers, rustColour, mudCover, afterwards = '' }: WearStyle) => /* glsl */ `
vec4 worn;
{
  vec3 p = vWearP;
  vec3 axes = abs(vWearN);
  vec2 flatP = axes.x > axes.y && axes.x > axes.z ? p.zy : axes.y > axes.z ? p.xz : p.xy;
  vec3 w = texture2D(tWear, flatP / ${tile}).rgb;
  float blur = w.r - 0.5;
  float ao = 0.333 * (vColor.r + vColor.g + vColor.b);
  float up = vWearN.y / length(vWearN);
  float edge = smoothstep(1.2, 1.4, (axes.x + axes.y + axes.z) / length(vWearN));
  ${layers}
  worn = vec4(chip * (1.0 - rust), rust, 0.6 * dust, mud);
  vec3 c = mix(diffuseColor.rgb, vec3(0.3, 0.3, 0.29) * ao, worn.x);
  c = mix(c, vec3(${rustColour}) * ao * (0.7 + 0.6 * w.r), rust);
  c = mix(c, vec3(0.24, 0.2, 0.14) * ao, worn.z);
  c = mix(c, vec3(0.045, 0.03, 0.017) * ao * (0.8 + 0.4 * w.r), ${mudCover} * mud);
  ${afterwards}
  diffuseColor.rgb = max(c, 0.0);
}`

/**
 * The weights follow the order of `worn`: chip, rust, dust, mud. On paint with metalness 0 a full
 * chip gives 0.9, and full mud over it brings that back to 0.
 */
const SURFACE_STEP = /* glsl */ `
roughnessFactor = underLayers(roughnessFactor, vec4(0.28, 0.9, 0.78, 0.96), worn);
metalnessFactor = saturate(underLayers(metalnessFactor, vec4(0.9, 0.12, 0.1, 0.0), worn));`

/**
 * One texture per mask, painted on first use and then shared; the truck and the cars have the same
 * one.
 */
const _masks: Partial<Record<keyof typeof MASKS, Texture>> = {}

export function jeepWearMaterial(material: MeshStandardMaterial, amounts: WearAmounts = {}) {
  return wear(material, JEEP, amounts)
}

/** Its wheel wells are the truck's. */
export function vehicleWearMaterial(material: MeshStandardMaterial, amounts: WearAmounts = {}) {
  return wear(material, TRUCK, amounts)
}

export function carWearMaterial(material: MeshStandardMaterial, options: CarWear = {}) {
  const { wheels = [], r = 0.35, burn = 0, low = 0 } = options
  if (wheels.length > 2) throw new Error('voiture : deux essieux au plus')
  // A single axle counts as both. With none both are 0, and the flag in `uUsure2.w` switches them
  // off.
  const [front = 0, rear = front] = wheels
  return wear(material, CAR, options, {
    uUsure2: { value: new Vector4(...[burn, low, r + 0.08].map(hundredths), wheels.length ? 1 : 0) },
    uRoues: { value: new Vector3(...[front, rear, r].map(hundredths)) },
  })
}

const hundredths = (value: number) => Number(value.toFixed(2))

function wear(
  material: MeshStandardMaterial,
  style: WearStyle,
  { chips = 1, rust = 1, dust = 1, mud = 1 }: WearAmounts,
  uniforms: Record<string, IUniform> = {},
): MeshStandardMaterial {
  // The patch below goes on `material` itself and not on what these calls return, so the material
  // given is changed in place.
  useSkyReflection(applyRetroSnap(material)).userData.ps1 = true
  return addPatch(material, {
    name: style.name,
    uniforms: {
      tWear: { value: (_masks[style.mask] ??= paintWearMask(MASKS[style.mask])) },
      uUsure: { value: new Vector4(...[chips, rust, dust, mud].map(hundredths)) },
      ...uniforms,
    },
    vertex: { declare: VARYINGS, after: { begin_vertex: 'vWearP = position;\nvWearN = normal;' } },
    fragment: {
      declare: `${DECLARATIONS}\n${style.declare ?? ''}`,
      after: { color_fragment: colourStep(style), metalnessmap_fragment: SURFACE_STEP },
    },
  })
}

/** Red is smooth noise, green the scratches, blue the chips. */
function paintWearMask({ seed, scratches, length, chips }: typeof MASKS.jeep): Texture {
  const { canvas, ctx } = canvas2d(MASK_SIZE, MASK_SIZE)
  const image = ctx.createImageData(MASK_SIZE, MASK_SIZE)
  // Coordinates wrap, so a mark that leaves one side comes in on the other and the mask can
  // repeat: x = 65 lands on 1. The brighter value stays where marks overlap, so their order does
  // not matter.
  const mark = (x: number, y: number, channel: number, value: number) => {
    const k = 4 * (mod(Math.round(y), MASK_SIZE) * MASK_SIZE + mod(Math.round(x), MASK_SIZE)) + channel
    image.data[k] = Math.max(image.data[k], Math.round(value))
  }
  const noise = fbm(seed, 4, 3)
  for (let y = 0; y < MASK_SIZE; y++) {
    for (let x = 0; x < MASK_SIZE; x++) {
      mark(x, y, RED, 255 * noise(x / MASK_SIZE, y / MASK_SIZE))
      // A canvas keeps its colours multiplied by alpha, so the three channels would be lost if
      // this stayed 0.
      mark(x, y, ALPHA, 255)
    }
  }
  const random = rng(seed + 2)
  for (let i = 0; i < scratches; i++) {
    const [x, y, angle] = [MASK_SIZE * random(), MASK_SIZE * random(), Math.PI * random()]
    // At least 150 of 255 is 0.59, so each scratch passes the 0.55 step of the jeep and the truck;
    // the car's 0.6 drops the very faintest.
    const [steps, value] = [4 + length * random(), 150 + 105 * random()]
    for (let k = 0; k < steps; k++) mark(x + k * Math.cos(angle), y + 0.6 * k * Math.sin(angle), GREEN, value)
  }
  for (let i = 0; i < chips; i++) {
    const [x, y] = [Math.floor(MASK_SIZE * random()), Math.floor(MASK_SIZE * random())]
    // From 120 to 255, or 0.47 to 1: on an edge each chip passes the steps of 0.42 and 0.45. On
    // flat paint the step is 0.95, which about one in eleven reaches.
    const value = 120 + 135 * random()
    mark(x, y, BLUE, value)
    // About a third of the chips grow to three pixels in an L.
    if (random() >= 0.35) continue
    mark(x + 1, y, BLUE, value)
    mark(x, y + 1, BLUE, value)
  }
  ctx.putImageData(image, 0, 0)
  return canvasTexture(canvas, { filter: 'pixels', repeat: true, data: true, name: `usure:${seed}` })
}
