// From the network's image to the camcorder's: steadied over time, exposed and focused by a slow automatic, shaken,
// blurred, and put on worn tape.

import type { PostfxHost } from '../types'
import { GLSL_DEPTH, PhotoProgram, PhotoTarget, type Size } from './photo-gl'
import { PreviousCamera, Shake } from './photo-hand'
import { GLSL_HASH, GLSL_LUMA } from './screen'

/** Seconds. */
const SHUTTER = 1 / 50
/** The share of the frame before in each frame. */
const MEMORY = 0.6
/** So that the shaken picture's edges never show. */
const ZOOM = 1.035
/** Metres: in first person nothing nearer is blurred. */
const EYE_CUT = 1.3

/**
 * Runs three passes a frame: the first blends the new image with the last steadied one, the second
 * measures light and distance into a one-texel state, the third draws the finished picture from
 * both. Call `allocate` before the first `draw`, and `free` before allocating again, since the
 * arrays are simply replaced.
 */
export class CamcorderFinish {
  /**
   * Their owner must call `finish` on each before drawing; until then uniforms have no known place
   * and their values go nowhere.
   */
  readonly programs: PhotoProgram[]
  /** Two of each, the newest first. The state is one texel: exposure, its speed, focus distance, luminance. */
  hist: PhotoTarget[] = []
  etat: PhotoTarget[] = []
  private size: Size = [0, 0]
  /** The targets hold nothing yet. */
  private init = true
  private readonly prec = new PreviousCamera()
  private readonly sec: Shake

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly player: PostfxHost,
  ) {
    this.programs = [STABLE, STATE, FINAL].map(source => new PhotoProgram(gl, source))
    // Starts from the shots already fired, so that they don't jolt the first frame.
    this.sec = new Shake(player.state.shots)
  }

  allocate(size: Size): void {
    const { gl } = this
    this.size = size
    // Linear, because the past is read at reprojected points that fall between texels.
    this.hist = [0, 1].map(() => new PhotoTarget(gl, ...size, { filter: gl.LINEAR }))
    this.etat = [0, 1].map(() => new PhotoTarget(gl, 1, 1, { format: gl.RGBA32F }))
    this.init = true
  }

  free(): void {
    // Emptying the arrays makes a second call harmless.
    for (const target of [...this.hist.splice(0), ...this.etat.splice(0)]) target.dispose()
  }

  /** Onto the canvas. */
  draw(image: WebGLTexture, depth: WebGLTexture, step: number, time: number): void {
    // Once a frame and first: it replaces the remembered camera, and the passes below read its
    // matrix and its cut flag.
    this.prec.matrices(this.player.vp.camera)
    this.steady(image, depth)
    this.measure(depth, step)
    this.record(depth, step, time)
    // Last, since both the steadying and the measuring pass still need to know that their past is
    // empty.
    this.init = false
  }

  private steady(image: WebGLTexture, depth: WebGLTexture): void {
    // Swaps in place: the older target is overwritten and last frame's becomes the source, so no
    // pass samples what it draws into. Index 0 is then the new image for the passes that follow.
    const [now, before] = this.hist.reverse()
    this.programs[0]
      .use(now)
      .texture('tN', image)
      .texture('tH', before.texture)
      .texture('tP', depth)
      .mat4('uRepro', this.prec.repro)
      .size('uT', this.size)
      .float('uK', this.init || this.prec.coupe ? 0 : MEMORY)
      .draw()
  }

  private measure(depth: WebGLTexture, step: number): void {
    const [now, before] = this.etat.reverse()
    this.programs[1]
      .use(now)
      .texture('tS', this.hist[0].texture)
      .texture('tE0', before.texture)
      .texture('tP', depth)
      .mat4('uProjInv', this.player.vp.camera.projectionMatrixInverse)
      .size('uT', this.size)
      .float('uDt', step)
      .float('uInit', this.init ? 1 : 0)
      .draw()
  }

  private record(depth: WebGLTexture, step: number, time: number): void {
    const { gl, prec } = this
    const { vp, focus, state } = this.player
    // Advances the recoil and the walk, so it may run only once a frame.
    const shake = this.sec.secousses(step, time, state)
    // The part of a frame's motion that the open shutter sees: 0.5 at 25 frames a second, 1.2 at
    // 60. The step must be above zero.
    const frames = SHUTTER / step
    // After a cut the camera's motion blur is off, while the hand's remains. Without a bokeh pass
    // the aperture is 0, which leaves focusing to the automatic.
    this.programs[2]
      .use(null)
      .texture('tS', this.hist[0].texture)
      .texture('tE', this.etat[0].texture)
      .texture('tP', depth)
      .mat4('uRepro', prec.repro)
      .mat4('uProjInv', vp.camera.projectionMatrixInverse)
      .size('uT', this.size)
      .vec2('uRes', gl.drawingBufferWidth, gl.drawingBufferHeight)
      .vec2('uSecousse', shake.x, shake.y)
      .vec2('uVitSec', shake.vx * frames, shake.vy * frames)
      .float('uRot', shake.r)
      .float('uZoom', ZOOM)
      .float('uTemps', time)
      .float('uFlou', prec.coupe ? 0 : frames)
      .float('uOuv', Number(focus.bokeh?.uniforms.aperture.value ?? 0))
      .float('uMap', Number(focus.bokeh?.uniforms.focus.value ?? 6))
      .float('uYeux', focus.eyes ? EYE_CUT : 0)
      .float('uGrain', 1)
      .draw()
  }
}

/**
 * Shared by the three passes. View space looks down negative z, hence the sign in `distanceAt`,
 * and sky counts as 10 km away. `frameBefore` gives the place a point had on the last screen; it
 * needs no `uProjInv`, so the steadying pass doesn't set it.
 */
const SCENE = /* glsl */ `${GLSL_DEPTH}
uniform mat4 uRepro;
uniform ivec2 uT;
float depthAt(vec2 uv) { return texelFetch(tP, clamp(ivec2(uv * vec2(uT)), ivec2(0), uT - 1), 0).r; }
float distanceAt(vec2 uv) { return isSky(depthAt(uv)) ? 10000.0 : -inView(uv, depthAt(uv)).z; }
vec2 frameBefore(vec2 uv) {
  vec4 p = uRepro * vec4(vec3(uv, depthAt(uv)) * 2.0 - 1.0, 1.0);
  return p.xy / p.w * 0.5 + 0.5;
}`

// The past counts only as far as it lies between the colours around the pixel, so that nothing leaves a trail.
const STABLE = /* glsl */ `${SCENE}
uniform sampler2D tN, tH;
uniform float uK;

void main() {
  ivec2 p = ivec2(gl_FragCoord.xy);
  vec3 c = texelFetch(tN, p, 0).rgb, least = c, most = c;
  for (int i = 0; i < 9; i++) {
    vec3 near = texelFetch(tN, clamp(p + ivec2(i % 3, i / 3) - 1, ivec2(0), uT - 1), 0).rgb;
    least = min(least, near);
    most = max(most, near);
  }
  vec2 was = frameBefore(gl_FragCoord.xy / vec2(uT));
  if (uK > 0.0 && was == clamp(was, 0.0, 1.0)) c = mix(c, clamp(textureLod(tH, was, 0.0).rgb, least, most), uK);
  o = vec4(c, 1.0);
}`

/**
 * Light is averaged over 16 × 9 points as logarithms, with 0.002 added so that black stays finite.
 * A luminance of 0.06 aims at exposure 1; 0.02 would give 1.47 and is held at 1.45. The spring's
 * damping, 4.2, is below the critical 2√14 ≈ 7.5, hence the overshoot. Focus seeks the nearest of
 * five points around the centre, at most 60 m so that sky can't drag it away, and covers about 6 %
 * of the gap in 0.02 s. The first frame takes its goals directly, as there is no old state.
 */
const STATE = /* glsl */ `${SCENE}
uniform sampler2D tS, tE0;
uniform float uDt, uInit;

// A geometric mean in which the middle counts more.
float luminance() {
  vec2 sum = vec2(0.0);
  for (int i = 0; i < 16 * 9; i++) {
    vec2 uv = (vec2(i % 16, i / 16) + 0.5) / vec2(16.0, 9.0);
    vec3 c = textureLod(tS, uv, 0.0).rgb;
    sum += (1.0 - 0.6 * length(uv - 0.5)) * vec2(log(dot(c * c, vec3(0.2126, 0.7152, 0.0722)) + 0.002), 1.0);
  }
  return exp(sum.x / sum.y);
}

float probe(int x, int y) { return distanceAt((vec2(uT / 2 + ivec2(x, y) * (uT / ivec2(12, 10))) + 0.5) / vec2(uT)); }

void main() {
  float L = luminance();
  // The night stays dark: it is lifted only a little.
  float goal = clamp(pow(0.06 / L, 0.35), 0.8, 1.45);
  float z = min(min(min(probe(-1, 0), probe(1, 0)), min(probe(0, -1), probe(0, 1))), min(probe(0, 0), 60.0));
  if (uInit > 0.5) {
    o = vec4(goal, 0.0, z, L);
    return;
  }
  // A spring that overshoots a little.
  vec4 old = texelFetch(tE0, ivec2(0), 0);
  float speed = old.y + ((goal - old.x) * 14.0 - old.y * 4.2) * uDt;
  o = vec4(clamp(old.x + speed * uDt, 0.5, 2.4), speed, mix(old.z, z, 1.0 - exp(-3.0 * uDt)), L);
}`

/**
 * Works in this order: shake, motion blur, defocus, sharpening, exposure, colour, vignette, grain,
 * tape lines. Motion is shortened to 0.05 of the screen. With the aperture at 0, a point at 2 m
 * and focus at 6 m blur by 0.9 × 4 / 2 = 1.8 pixels; from an aperture of 0.0025 on, the engine's
 * focus rules alone. The sum is divided by 13 because the incoming colour counts beside the 12
 * samples. Exposure works on squared colours and compresses highlights before the root. Grain is
 * stronger in the dark and changes 30 times a second, whatever the frame rate.
 */
const FINAL = /* glsl */ `${SCENE}
uniform sampler2D tS, tE;
uniform vec2 uRes, uSecousse, uVitSec;
uniform float uRot, uZoom, uTemps, uFlou, uOuv, uMap, uYeux, uGrain;
${GLSL_LUMA}
${GLSL_HASH}

vec3 image(vec2 uv) { return textureLod(tS, uv, 0.0).rgb; }

vec2 shaken(vec2 uv) {
  vec2 aspect = vec2(uRes.x / uRes.y, 1.0);
  float c = cos(uRot), s = sin(uRot);
  return mat2(c, s, -s, c) * ((uv - 0.5) * aspect) / uZoom / aspect + 0.5 + uSecousse;
}

// Along the motion, with the colours drawn apart towards the edges.
vec3 smeared(vec2 uv) {
  vec2 v = (uv - frameBefore(uv)) * uFlou + uVitSec, fringe = (uv - 0.5) * 0.0045;
  v *= 0.05 / max(length(v), 0.05);
  vec3 sum = vec3(0.0);
  for (float i = 0.0; i < 8.0; i++) {
    vec2 w = uv + v * ((i + hash(gl_FragCoord.xy + i)) / 8.0 - 0.5);
    sum += vec3(image(w + fringe).r, image(w).g, image(w - fringe).b);
  }
  return sum / 8.0;
}

// While Dada aims, the engine's focus takes over from the automatic.
vec3 defocused(vec3 c, vec2 uv, float autofocus) {
  float z = distanceAt(uv), focus = mix(autofocus, uMap, min(1.0, 400.0 * uOuv));
  float radius = min((0.9 + 2600.0 * uOuv) * abs(z - focus) / max(z, 0.05), 2.5 + 1400.0 * uOuv);
  if (z < uYeux || radius <= 0.7) return c;
  for (float i = 0.0; i < 12.0; i++) {
    c += image(uv + vec2(cos(2.39996 * i), sin(2.39996 * i)) * sqrt((i + 0.5) / 12.0) * radius / uRes);
  }
  return c / 13.0;
}

vec3 edges(vec2 uv) {
  vec3 d = vec3(1.0 / vec2(uT), 0.0);
  return image(uv) - (image(uv - d.xz) + image(uv + d.xz) + image(uv - d.zy) + image(uv + d.zy)) / 4.0;
}

vec3 exposed(vec3 c, float exposure) {
  vec3 light = max(c, 0.0) * max(c, 0.0) * exposure;
  return sqrt(light / (1.0 + 0.35 * light) * 1.18);
}

uint pcg(uint v) {
  uint state = v * 747796405u + 2891336453u;
  uint word = ((state >> ((state >> 28u) + 4u)) ^ state) * 277803737u;
  return (word >> 22u) ^ word;
}
float noise(uvec2 p, uint frame) { return float(pcg(p.x + pcg(p.y + pcg(frame)))) / 4294967295.0; }

vec3 grain(uint frame) {
  uvec2 p = uvec2(gl_FragCoord.xy);
  vec3 tint = vec3(noise(p, frame + 2027u), noise(p, frame + 4093u), noise(p, frame + 8191u)) - 0.5;
  return noise(p, frame) + noise(p + uvec2(7u, 3u), frame + 1013u) - 1.0 + 0.4 * tint;
}

void main() {
  vec4 state = texelFetch(tE, ivec2(0), 0);
  vec2 screen = gl_FragCoord.xy / uRes, uv = shaken(screen);
  vec3 c = exposed(defocused(smeared(uv), uv, state.z) + 0.3 * edges(uv), state.x);
  float y = luma(c), frame = floor(30.0 * uTemps);
  c = mix(vec3(y), c, 0.86) * vec3(1.0, 1.02, 0.98) + vec3(0.004, 0.006, 0.008) * (1.0 - y);
  c *= 1.0 - 0.55 * smoothstep(0.32, 0.85, length((screen - 0.5) * vec2(1.0, 0.85)));
  c += grain(uint(frame)) * uGrain * (0.022 + 0.07 * (1.0 - y)) * (0.7 + 0.3 * state.x);
  // the odd line of worn tape
  if (hash(floor(gl_FragCoord.y / 3.0), frame) > 0.9985) c = mix(c, vec3(1.4 * luma(c)), 0.6);
  o = vec4(clamp(c, 0.0, 1.0), 1.0);
}`
