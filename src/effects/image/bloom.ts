// The glow stage of every frame, once the scene is on the canvas: bright parts bleed, a lamp that shines into the
// eye grows rays and veils the rest, and the lens's ghosts come on top.

import {
  AdditiveBlending,
  type Camera,
  Color,
  HalfFloatType,
  LinearFilter,
  type Scene,
  type ShaderMaterial,
  type Texture,
  Vector2,
  Vector4,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { bindSwitch, switchedOn } from '../switches'
import { drawFlares, flareGlare, updateFlares } from './flares'
import { drawScreen, FrameCopy, GLSL_LUMA, MIN_SIDE, screenMaterial } from './screen'

/**
 * Length of the uniform arrays and, through the template, of the arrays and the loop in COMPOSE.
 * Both sides must agree, so change it here alone.
 */
const GLARES = 4

export const BLOOM_SETTINGS = {
  on: switchedOn('bloom'),
  /** The brightest channel at which the glow begins, and the width of its soft start. */
  threshold: 0.8,
  knee: 0.17,
  strength: 0.55,
  glare: 1,
  stats: { ms: 0, size: [0, 0] },
}

/**
 * Targets and materials hold resources of one renderer, so each has its own set. The weak key lets
 * a discarded renderer go.
 */
const kits = new WeakMap<WebGLRenderer, BloomPasses>()

const _size = new Vector2()

/**
 * Draws on top of what is already on the canvas, so automatic clearing must be off or each pass
 * would wipe the picture. With `autoReset` off, the renderer's counts add up over the passes.
 * updateFlares() goes first, because the glares that the composition reads come from the flares.
 * The state is put back even if a stage throws.
 */
export function renderBloom(renderer: WebGLRenderer, scene: Scene, camera: Camera): void {
  const start = performance.now()
  const target = renderer.getRenderTarget()
  const { autoClear, info } = renderer
  const { autoReset } = info
  renderer.autoClear = info.autoReset = false
  try {
    updateFlares(renderer, scene, camera)
    renderBloomDirect(renderer)
  } finally {
    renderer.setRenderTarget(target)
    renderer.autoClear = autoClear
    info.autoReset = autoReset
    BLOOM_SETTINGS.stats.ms = Math.round((performance.now() - start) * 1000) / 1000
  }
}

export function bindBloomButton(button: HTMLElement | null | undefined): void {
  bindSwitch(button, 'Bloom', BLOOM_SETTINGS)
}

export function bloomPasses(renderer: WebGLRenderer): BloomPasses {
  if (!kits.has(renderer)) kits.set(renderer, new BloomPasses())
  return kits.get(renderer)!
}

function renderBloomDirect(renderer: WebGLRenderer): void {
  const { x: w, y: h } = renderer.getDrawingBufferSize(_size)
  // On a canvas this small neither glow nor flares are drawn, and `stats.size` keeps its last
  // value.
  if (w < MIN_SIDE || h < MIN_SIDE) return
  if (BLOOM_SETTINGS.on) bloomPasses(renderer).render(renderer, w, h)
  // The flares are drawn even when the glow is switched off, so the canvas is made the target here
  // whatever ran before.
  renderer.setRenderTarget(null)
  drawFlares(renderer, w, h)
  _size.toArray(BLOOM_SETTINGS.stats.size)
}

class BloomPasses {
  /** A half, a quarter and an eighth of the canvas. */
  readonly levels = [0, 1, 2].map(
    () => new WebGLRenderTarget(1, 1, { type: HalfFloatType, depthBuffer: false }),
  )
  readonly uniforms = {
    tSrc: { value: null as Texture | null },
    uTexel: { value: new Vector2() },
    uKnee: { value: new Vector2() },
    tBloom: { value: this.levels[0].texture },
    uStrength: { value: 0 },
    uRes: { value: new Vector2() },
    /** Place on the screen, strength. */
    uG: { value: Array.from({ length: GLARES }, () => new Vector4()) },
    uGC: { value: Array.from({ length: GLARES }, () => new Color()) },
    uVeil: { value: 0 },
    uVeilC: { value: new Color() },
  }
  private readonly copy = new FrameCopy(LinearFilter)
  /**
   * The shader texts are constants declared further down. That works because an instance is first
   * built inside a call to bloomPasses(), when the module has run to its end.
   */
  private readonly bright = screenMaterial('bloom : clair', this.uniforms, BRIGHT)
  private readonly down = screenMaterial('bloom : réduit', this.uniforms, DOWN)
  private readonly up = screenMaterial('bloom : agrandi', this.uniforms, UP)
  private readonly compose = screenMaterial('bloom', this.uniforms, COMPOSE)

  constructor() {
    // Going up, the coarser glow is added to what the finer level already holds; plain blending
    // would replace it and lose the tight part of the glow.
    this.up.blending = AdditiveBlending
  }

  render(renderer: WebGLRenderer, w: number, h: number): void {
    // The canvas can't be sampled while it is drawn on, so the passes read a copy of the frame.
    const frame = this.copy.take(renderer, w, h)
    this.runBloomChain(renderer, frame, w, h)
    this.uniforms.uStrength.value = BLOOM_SETTINGS.strength
    this.setGlareUniforms(w, h)
    this.pass(renderer, this.compose, frame, null)
  }

  /** Answers how thick the veil is. */
  setGlareUniforms(w: number, h: number): number {
    const { uG, uGC, uRes, uVeil, uVeilC } = this.uniforms
    let sum = 0
    // Fills all the slots, also those without a source: they get strength 0, which the shader
    // skips, so the colour left there from an earlier frame doesn't matter.
    for (let i = 0; i < GLARES; i++) {
      const source = flareGlare.at(i)
      const strength = (source?.dazzle ?? 0) * BLOOM_SETTINGS.glare
      uG.value[i].set(source?.ndc.x ?? 0, source?.ndc.y ?? 0, strength, 0)
      if (source) uGC.value[i].copyLinearToSRGB(source.color)
      sum += strength
    }
    uRes.value.set(w, h)
    uVeilC.value.copy(uGC.value[0])
    // Grows with the summed strength but levels off below 1: a sum of 1 gives about 0.59, a sum of
    // 2 about 0.83. Many lamps therefore can't drive the dimming past its limit.
    uVeil.value = 1 - Math.exp(-0.9 * sum)
    return uVeil.value
  }

  private runBloomChain(renderer: WebGLRenderer, frame: Texture, w: number, h: number): void {
    const { levels } = this
    const { threshold, knee } = BLOOM_SETTINGS
    // Divides by 2, 4 and 8 and rounds up, so no side becomes 0. A canvas of 480 by 270 gives 240
    // by 135, 120 by 68 and 60 by 34. Setting an unchanged size costs no new allocation.
    for (let i = 0; i < levels.length; i++)
      levels[i].setSize(Math.ceil(w / (2 << i)), Math.ceil(h / (2 << i)))
    this.uniforms.uKnee.value.set(threshold, threshold + knee)
    // The order matters: bright parts into the half, reduced twice, then added back from the
    // eighth to the quarter and from there to the half. The result ends in `levels[0]`, which
    // `tBloom` points to. No pass reads the level it writes.
    this.pass(renderer, this.bright, frame, levels[0])
    this.pass(renderer, this.down, levels[0].texture, levels[1])
    this.pass(renderer, this.down, levels[1].texture, levels[2])
    this.pass(renderer, this.up, levels[2].texture, levels[1])
    this.pass(renderer, this.up, levels[1].texture, levels[0])
  }

  private pass(
    renderer: WebGLRenderer,
    material: ShaderMaterial,
    from: Texture,
    to: WebGLRenderTarget | null,
  ): void {
    // All four materials share these uniforms, so source and texel size must be set anew before
    // each draw. The texel is that of the texture read, not of the target.
    this.uniforms.tSrc.value = from
    this.uniforms.uTexel.value.set(1 / from.width, 1 / from.height)
    drawScreen(renderer, material, to)
  }
}

/**
 * Uses `tSrc` and `vUv` without declaring them, so screenMaterial() has to supply both.
 */
const TAPS = /* glsl */ `
uniform vec2 uTexel;
vec3 tap(float x, float y) { return texture2D(tSrc, vUv + vec2(x, y) * uTexel).rgb; }
vec3 diagonals() { return tap(-1.0, -1.0) + tap(1.0, -1.0) + tap(-1.0, 1.0) + tap(1.0, 1.0); }`

/**
 * Each tap is weighed before averaging, so a small bright point isn't first diluted below the
 * threshold by its dark surroundings. With the settings above, a brightest channel of 0.8 gives
 * nothing, 0.885 half and 0.97 everything.
 */
const BRIGHT = /* glsl */ `${TAPS}
uniform vec2 uKnee;
vec3 glow(float x, float y) {
  vec3 c = tap(x, y);
  return c * smoothstep(uKnee.x, uKnee.y, max(c.r, max(c.g, c.b)));
}
void main() {
  gl_FragColor = vec4((glow(-1.0, -1.0) + glow(1.0, -1.0) + glow(-1.0, 1.0) + glow(1.0, 1.0)) / 4.0, 1.0);
}`

/**
 * The centre counts 4 and the corners 1 each, 8 in all, so an even area keeps its brightness.
 */
const DOWN = /* glsl */ `${TAPS}
void main() { gl_FragColor = vec4((4.0 * tap(0.0, 0.0) + diagonals()) / 8.0, 1.0); }`

/**
 * Four taps two texels away and four diagonals counted twice make 12, which again keeps the
 * brightness of an even area.
 */
const UP = /* glsl */ `${TAPS}
void main() {
  vec3 axes = tap(-2.0, 0.0) + tap(2.0, 0.0) + tap(0.0, -2.0) + tap(0.0, 2.0);
  gl_FragColor = vec4((axes + 2.0 * diagonals()) / 12.0, 1.0);
}`

/**
 * Distances from a lamp are stretched by the aspect ratio, so the halo stays round on a wide
 * canvas. The angle is set to 0 at the very centre, where `atan` is undefined. The cosine of three
 * times the angle peaks six times in a turn, hence six rays. Noise is added just where the glow
 * reaches about one step of 8 bits, so untouched dark areas get no grain.
 */
const COMPOSE = /* glsl */ `
uniform sampler2D tBloom;
uniform float uStrength, uVeil;
uniform vec2 uRes;
uniform vec4 uG[${GLARES}];
uniform vec3 uGC[${GLARES}], uVeilC;
${GLSL_LUMA}

// A halo, six thin rays and a level streak.
float glare(vec2 d) {
  float r = length(d), a = r > 0.0 ? atan(d.y, d.x) : 0.0;
  return 0.35 * exp(-22.0 * r * r) + 0.1 / (1.0 + 8.0 * r)
    + pow(abs(cos(3.0 * a + 0.35)), 60.0) * exp(-3.5 * r) * 0.35
    + pow(abs(cos(a)), 400.0) * exp(-1.8 * r) * 0.25;
}

void main() {
  vec3 add = texture2D(tBloom, vUv).rgb * uStrength;
  for (int i = 0; i < ${GLARES}; i++) {
    if (uG[i].z > 0.0) add += uGC[i] * uG[i].z * glare((2.0 * vUv - 1.0 - uG[i].xy) * vec2(uRes.x / uRes.y, 1.0));
  }
  // against banding
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  if (max(add.r, max(add.g, add.b)) >= 0.004) add += (noise - 0.5) / 255.0;
  // The dazzled eye sees the rest pale and dark, in a haze of the lamp's tint.
  vec3 c = texture2D(tSrc, vUv).rgb;
  c = mix(c, vec3(luma(c)), 0.3 * uVeil) * (1.0 - 0.3 * uVeil) + uVeilC * 0.045 * uVeil;
  gl_FragColor = vec4(c + add, 1.0);
}`
