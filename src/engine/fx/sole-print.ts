// The print of Dada's boot: its relief, worked out from the outline of the sole, and the material that presses it into
// the ground that is already drawn.
import {
  AddEquation,
  CustomBlending,
  DataTexture,
  LinearMipmapLinearFilter,
  MeshPhongMaterial,
  NearestFilter,
  OneFactor,
  SrcAlphaFactor,
  ZeroFactor,
} from 'three'
import { fract, lerp, saturate, smoothstep } from '../../shared/maths'
import { addPatch } from '../../shared/patch'

const COLUMNS = 20
const ROWS = 48
/** The area that the picture covers, round a sole of 0.3 m. */
export const PRINT_LENGTH = 0.34
/**
 * Follows from the grid so that texels are square: about 7 mm each way, 0.142 m across.
 */
export const PRINT_WIDTH = (PRINT_LENGTH * COLUMNS) / ROWS

/** A rounded box. Metres: x across the foot, y along it, the heel at the negative end. */
interface Pad {
  /**
   * `x` and `y` are the middle, `a` and `b` the half sizes, and `turn` is in radians. A `power` of
   * 2 would be an ellipse; higher ones square the corners.
   */
  x: number
  y: number
  a: number
  b: number
  power: number
  turn: number
}
const HEEL: Pad = { x: 0.003, y: -0.11, a: 0.05, b: 0.04, power: 4.5, turn: 0 }
const ARCH: Pad = { x: 0.006, y: -0.036, a: 0.04, b: 0.046, power: 5, turn: 0 }
const FOREFOOT: Pad = { x: -0.002, y: 0.058, a: 0.057, b: 0.092, power: 3.4, turn: -0.04 }

/**
 * `groove` is a range of distances inward from the edge. `bar` and `lug` are the spacings of the
 * pattern in metres, the gaps are shares of them, and `pressed` is the share of depth left in a
 * groove.
 */
const TREAD = { groove: [0.008, 0.014], bar: 0.021, barGap: 0.34, lug: 0.03, lugGap: 0.24, pressed: 0.45 }

/**
 * −1 in the middle of the pad, 0 on its outline, above 0 outside.
 */
function field({ x, y, a, b, power, turn }: Pad, px: number, py: number): number {
  const [dx, dy] = [px - x, py - y]
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  return Math.abs((dx * c + dy * s) / a) ** power + Math.abs((dy * c - dx * s) / b) ** power - 1
}

/** About how far a point lies outside the pad. */
function distance(pad: Pad, x: number, y: number): number {
  const e = 5e-4
  // The field isn't in metres; divided by its slope it nearly is, close to the outline. In the
  // middle the slope vanishes, and the lower limit turns the result into a huge negative number,
  // which still reads as inside.
  const gx = (field(pad, x + e, y) - field(pad, x - e, y)) / (2 * e)
  const gy = (field(pad, x, y + e) - field(pad, x, y - e)) / (2 * e)
  return field(pad, x, y) / Math.max(1e-6, Math.hypot(gx, gy))
}

function smoothMin(a: number, b: number, width: number): number {
  // From a difference of `width` on this is the plain minimum. For equal inputs it lies a quarter
  // of `width` lower, which fills the notch where two pads meet: 3 mm for a width of 0.012.
  const h = saturate(0.5 + (0.5 * (b - a)) / width)
  return lerp(b, a, h) - width * h * (1 - h)
}

function noise(x: number, y: number): number {
  const [i, j] = [Math.floor(x), Math.floor(y)]
  const [u, v] = [smoothstep(0, 1, x - i), smoothstep(0, 1, y - j)]
  // The value hangs on the grid point alone, so the sole comes out the same each time it is built.
  const at = (a: number, b: number) => fract(Math.sin(a * 127.1 + b * 311.7) * 43758.5453)
  return lerp(lerp(at(i, j), at(i + 1, j), u), lerp(at(i, j + 1), at(i + 1, j + 1), u), v)
}

/** Between the lugs the soil stands higher. */
function isGroove(x: number, y: number, edge: number, onHeel: boolean): boolean {
  const { groove, bar, barGap, lug, lugGap } = TREAD
  const depth = -edge
  // The outermost 8 mm stay solid, and a groove of 6 mm follows them round.
  if (depth < groove[0]) return false
  if (depth < groove[1]) return true
  const row = Math.floor(y / bar)
  if (y / bar - row < barGap) return true
  // Only the forefoot has lugs, and every other row is shifted by half a lug. For odd rows below 0
  // the remainder is −1, which counts as true as well.
  return !onHeel && fract(x / lug + (row % 2 ? 0.5 : 0)) < lugGap
}

/** Depth, rim, share of the toes, and how early water gathers: 0 to 1 at a point of the sole. */
function soleRelief(x: number, y: number): [number, number, number, number] {
  const heel = distance(HEEL, x, y)
  const toes = distance(FOREFOOT, x, y)
  const edge = smoothMin(smoothMin(heel, distance(ARCH, x, y), 0.012), toes, 0.016)
  const onHeel = saturate(-heel / 0.003)
  // The forefoot pad reaches back to about y = −0.034; the cut near 0 leaves the arch its shallow
  // depth.
  const onToes = saturate(-toes / 0.003) * smoothstep(-0.012, 0.004, y)
  const pad = Math.max(onHeel, onToes)
  const inside = edge < 0

  let depth = 0
  let water = 0
  if (inside) {
    depth = lerp(0.38, 1, pad)
    if (pad > 0.5 && isGroove(x, y, edge, onHeel >= onToes)) depth *= TREAD.pressed
    // The last 5 mm towards the edge press in up to 0.25 deeper; the sum is capped at 1.25, by
    // which the result is divided in the end.
    depth = Math.min(1.25, depth + 0.25 * (1 - saturate(-edge / 0.005)))
    depth *= 0.9 + 0.2 * noise(x * 160 + 3, y * 160)
    const ripple = (noise(x * 70, y * 70 + 5) - 0.5) * 0.16
    // High values fill first: the middle of the pads before the arch, and the edge last.
    water = saturate(lerp(0.45, 1, pad) * saturate(-edge / 0.055) ** 1.4 + ripple)
  }
  let rim = 0
  if (edge > -0.003) {
    const crumbs = saturate(noise(x * 60 + 11, y * 60 + 7) * 1.6 - 0.35)
    // The ridge of pushed-up soil is highest 9 mm outside the edge and broken into crumbs; the
    // next line raises it by up to 60 % at heel and tip.
    rim = Math.exp(-(((edge - 0.009) / 0.0075) ** 2)) * (0.25 + 0.9 * crumbs)
    rim *= 1 + 0.6 * saturate((Math.abs(y) - 0.09) / 0.05)
    if (inside) rim *= saturate(1 + edge / 0.004)
  }
  return [saturate(depth / 1.25), Math.min(1, rim), smoothstep(-0.075, 0.03, y), water]
}

function soleTexture(): DataTexture {
  const data = new Uint8Array(4 * COLUMNS * ROWS)
  for (let j = 0; j < ROWS; j++) {
    for (let i = 0; i < COLUMNS; i++) {
      // Sampled at the middle of a texel. Row 0 is the heel, which the vertex shader relies on.
      const x = ((i + 0.5) / COLUMNS - 0.5) * PRINT_WIDTH
      const y = ((j + 0.5) / ROWS - 0.5) * PRINT_LENGTH
      const texel = soleRelief(x, y).map(value => Math.round(255 * value))
      data.set(texel, 4 * (j * COLUMNS + i))
    }
  }
  const texture = new DataTexture(data, COLUMNS, ROWS)
  // Close up the texels stay sharp; from afar the mipmaps keep the tread from flickering.
  texture.magFilter = NearestFilter
  texture.minFilter = LinearMipmapLinearFilter
  texture.generateMipmaps = true
  texture.needsUpdate = true
  return texture
}

/**
 * Built at the first call and shared by all materials made afterwards.
 */
let sole: DataTexture | null = null

/** Reads `aPrint` (side, strength, water, running) and `aSoil` (deep, smooth, rim) of each instance. */
export function printMaterial(): MeshPhongMaterial {
  sole ??= soleTexture()
  const material = new MeshPhongMaterial({
    name: 'empreintes',
    specular: '#5a6472',
    shininess: 60,
    transparent: true,
    depthWrite: false,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -4,
    // what is drawn already, darkened by the alpha, and the print's own light on it
    blending: CustomBlending,
    blendEquation: AddEquation,
    blendSrc: OneFactor,
    blendDst: SrcAlphaFactor,
    blendSrcAlpha: ZeroFactor,
    blendDstAlpha: OneFactor,
  })
  return addPatch(material, {
    name: 'empreintes',
    uniforms: { uSemelle: { value: sole } },
    vertex: { declare: VERTEX_HEAD, after: { project_vertex: VERTEX } },
    fragment: {
      declare: FRAGMENT_HEAD,
      after: { specularmap_fragment: PRESS, emissivemap_fragment: SKY, colorspace_fragment: BLEND },
    },
    rewrite: shader => {
      // The usual fog would mix in the fog's colour, and the blending would add that to ground
      // which is fogged already.
      shader.fragmentShader = shader.fragmentShader.replace('#include <fog_fragment>', FOG)
    },
  })
}

const VERTEX_HEAD = /* glsl */ `
attribute vec4 aPrint;
attribute vec4 aSoil;
varying vec2 vSemelle;
varying vec3 vPas;
varying vec3 vSol;`

/**
 * The picture shows a left sole, so side −1 mirrors it. At strength 0 all corners land on one
 * point outside the view, and nothing is drawn.
 */
const VERTEX = /* glsl */ `
vSemelle = vec2(aPrint.x < 0.0 ? 0.5 - position.x : position.x + 0.5, position.z + 0.5);
vPas = aPrint.yzw;
vSol = aSoil.xyz;
if (aPrint.y <= 0.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);`

const FRAGMENT_HEAD = /* glsl */ `
uniform sampler2D uSemelle;
varying vec2 vSemelle;
varying vec3 vPas;
varying vec3 vSol;`

/**
 * Weight at heel and toes is 1 and 0.85 when walking, 0.4 and 1.15 when running. Water of 0.35
 * covers texels from 0.65 on, fully from 0.8. What would change nothing is discarded. `SKY` and
 * `BLEND` use these variables, so this has to run before them.
 */
const PRESS = /* glsl */ `
vec4 pasT = texture2D(uSemelle, vSemelle);
float pasK = vPas.x;
float pasPoids = mix(mix(1.0, 0.4, vPas.z), mix(0.85, 1.15, vPas.z), pasT.b);
float pasEau = vPas.y > 0.001 ? smoothstep(1.0 - vPas.y, 1.15 - vPas.y, pasT.a) * pasK : 0.0;
float pasTasse = vSol.y * saturate(3.0 * pasT.r) * pasK;
float pasOmbre = (1.0 - vSol.x * pasT.r * pasPoids * pasK) * (1.0 - 0.35 * pasEau);
float pasBord = pasT.g * (1.0 + 0.9 * vPas.z * pasT.b) * vSol.z * pasK;
if (pasTasse < 0.003 && pasOmbre > 0.997 && pasBord < 0.003) discard;
specularStrength = 0.6 * pasEau;`

/**
 * Water shines four times as strongly at a grazing angle (2.0) as seen from straight above (0.5).
 */
const SKY = /* glsl */ `
float pasRasant = pow(1.0 - saturate(dot(normalize(vViewPosition), normal)), 3.0);
totalEmissiveRadiance += vec3(0.012, 0.016, 0.026) * pasEau * (0.5 + 1.5 * pasRasant);`

/**
 * The alpha is the share of the drawn ground that stays. With `pasTasse` 0.4 and `pasOmbre` 0.7,
 * 0.42 of the ground remains and 0.28 of the print's own colour is added, together the 0.7 of the
 * shade. Both parts are converted to output colours first, as they are added to a picture that is
 * already converted.
 */
const BLEND = /* glsl */ `
vec3 pasSol = reflectedLight.directDiffuse + reflectedLight.indirectDiffuse;
vec3 pasReflet = reflectedLight.directSpecular + reflectedLight.indirectSpecular + totalEmissiveRadiance;
gl_FragColor = vec4(
  linearToOutputTexel(vec4(pasSol, 1.0)).rgb * (pasTasse * pasOmbre + pasBord)
    + linearToOutputTexel(vec4(pasReflet, 1.0)).rgb,
  (1.0 - pasTasse) * pasOmbre);`

/** Into fog the print vanishes, and the fogged ground stays as it is. */
const FOG = /* glsl */ `
#ifdef USE_FOG
  #ifdef FOG_EXP2
    float pasBrume = 1.0 - exp(-fogDensity * fogDensity * vFogDepth * vFogDepth);
  #else
    float pasBrume = smoothstep(fogNear, fogFar, vFogDepth);
  #endif
  gl_FragColor = vec4(gl_FragColor.rgb * (1.0 - pasBrume), mix(gl_FragColor.a, 1.0, pasBrume));
#endif`
