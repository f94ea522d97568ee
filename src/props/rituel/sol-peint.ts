// The picture of the ritual ground: trodden red earth, worn emblems, chalk, blood, and a rim that frays away.

import type { Texture } from 'three'
import { type Context2D, canvas2d, fillRect, readPixels } from '../../shared/canvas'
import { clamp, fract, TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import type { Point } from '../../shared/shapes'
import { keepPicture, restorePicture } from '../../world/textures/kept-pictures'
import type { FbmSpec } from '../../world/textures/painter'
import {
  fbmSpec,
  painterInputTexture,
  queuePainterJob,
  registerPainterMode,
} from '../../world/textures/painter'
import { fbm, type Painter } from '../../world/textures/tex'
import { around, fillEllipse, fillStar, jitter, lerpRgb, strokePath, tracePolyline } from '../bric/kit'
import { type Emblem, sectEmblem } from './emblemes'
import { paintedImage, ritualCanvasTex } from './textures'

/**
 * Pixels a side. `groundPainter` indexes the layers by it, so picture and layers must share it.
 */
const SIZE = 512
const DITHER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5]
/** The layer of strokes holds chalk in its green and blood in its blue. */
const CHALK = '#00ff00'
const blood = (strength: number) => `rgb(0,0,${strength})`

/** It covers the square round a disc of `radius` metres; its top row is at −z. */
export function ritualGroundTex(
  key: string,
  radius: number,
  emblems: readonly Emblem[],
  seed: number,
): Texture {
  // Three ways to the picture: take the kept one, leave it to the painter's queue, or paint it
  // here at once and keep it under the same key.
  const draw = (ctx: Context2D, w: number, h: number, texture: Texture) => {
    if (restorePicture(key, ctx)) return
    // Earth, grit, wear and fray, in the order both painters read them. A different seed for each
    // keeps them from rising and falling together.
    const noises = [
      [6, 4],
      [48, 2],
      [18, 3],
      [5, 3],
    ].map(([base, octaves], k) => fbmSpec((seed + k) % 997, base, octaves))
    // Strokes, then emblems: the shader reads them as `uE0` and `uE1`.
    const layers = [strokesLayer(radius, rng(seed)), emblemsLayer(radius, emblems)]
    const painter = groundPainter(radius, noises, layers)
    const job = () => ({ mode: 'rituel', p: [[radius]], f: noises, e: layers.map(painterInputTexture) })
    const whole = () => paintedImage(ctx, painter)
    const samples = (points: readonly Point[]) => points.flatMap(([x, y]) => painter(x / w, y / h, x, y))
    if (queuePainterJob(key, ctx.canvas, texture, w, h, job, whole, samples)) return
    const image = whole()
    ctx.putImageData(image, 0, 0)
    keepPicture(key, image)
  }
  return ritualCanvasTex(key, SIZE, SIZE, draw, { mip: true })
}

/**
 * `metre` is pixels to a metre: a radius of 12.8 gives 512 / 25.6 = 20. The canvas starts
 * transparent, so the alpha tells the painter how much paint is there.
 */
function emblemsLayer(radius: number, emblems: readonly Emblem[]): ImageData {
  const { canvas, ctx } = canvas2d(SIZE, SIZE)
  const metre = SIZE / (2 * radius)
  for (const { x, z, size, rot } of emblems)
    sectEmblem(ctx, SIZE / 2 + x * metre, SIZE / 2 + z * metre, size * metre, rot)
  return readPixels(canvas)
}

function strokesLayer(radius: number, R: Generator): ImageData {
  const { canvas, ctx } = canvas2d(SIZE, SIZE)
  const metre = SIZE / (2 * radius)
  const circle = (r: number, colour: string, width: number) => {
    ctx.beginPath()
    ctx.arc(0, 0, Math.max(0, r * metre), 0, TAU)
    strokePath(ctx, colour, width)
  }
  fillRect(ctx, '#000', 0, 0, SIZE, SIZE)
  ctx.translate(SIZE / 2, SIZE / 2)
  // Channels add up from black, so blood laid over chalk leaves the chalk's green in place for the
  // painter.
  ctx.globalCompositeOperation = 'lighter'
  ctx.lineJoin = 'round'
  for (const inset of [0.45, 0.85]) circle(radius - inset, CHALK, 2.2)
  const tally = radius - 0.65
  // The tally marks run midway between the two circles, a group of two or three strokes for each
  // 0.55 metres.
  for (let arc = 0; arc < TAU * tally; arc += 0.55) {
    const [x, , y] = around(arc / tally, tally, 0)
    const near = (): Point => [(x + jitter(R, 0.14)) * metre, (y + jitter(R, 0.14)) * metre]
    for (let strokes = R() < 0.5 ? 2 : 3; strokes > 0; strokes--) {
      tracePolyline(ctx, near(), near())
      strokePath(ctx, CHALK, 1.2)
    }
  }
  fillStar(ctx, blood(110), 0, 0, 4.1 * metre, 1.9 * metre)
  // The star's path is still the current one, so this draws its outline.
  strokePath(ctx, blood(255), 3)
  circle(4.45, blood(255), 2)
  for (let k = 0; k < 40; k++) {
    const [x, , y] = around(TAU * R(), (2.8 + 2.2 * R()) * metre, 0)
    fillEllipse(ctx, blood(200), x, y, 1 + 3 * R(), 1 + 2 * R(), 3 * R())
  }
  return readPixels(canvas)
}

/**
 * Lays coat over coat: earth, a pale band, a dark middle, emblems, chalk, blood, rim. Later coats
 * cover earlier ones, so their order matters. Colours and alpha run from 0 to 255.
 */
function groundPainter(radius: number, noises: FbmSpec[], [strokes, emblems]: ImageData[]): Painter {
  const [earth, grit, wear, fray] = noises.map(spec => fbm(...spec))
  return (u, v, x, y) => {
    const [lx, lz, i] = [(2 * u - 1) * radius, (2 * v - 1) * radius, 4 * (y * SIZE + x)]
    const [r, fine, worn] = [Math.hypot(lx, lz), grit(u, v), wear(u, v)]
    let c = lerpRgb([88, 40, 24], [142, 76, 46], 0.85 * earth(u, v) + 0.3 * fine)
    c = lerpRgb(c, [156, 98, 64], 0.2 * (1 - Math.abs(r - 4.1) / 1.5))
    // Full strength up to 2.4 metres from the middle, none at 3.4.
    c = lerpRgb(c, [40, 26, 20], 0.55 * Math.min(1, 3.4 - r))
    // Wear from two causes, which add up to 0.85 where they meet.
    const scuff = (r > 3 && r < 5.6 ? 0.4 : 0) + (worn > 0.63 ? 0.45 : 0)
    // With `worn` at 0.7 an emblem keeps 0.45 + 0.49 - 0.27 = 0.67 of its paint outside the ring
    // of wear and 0.43 within it, before the grit takes its share.
    const paint =
      (emblems.data[i + 3] / 255) * clamp(0.45 + 0.7 * worn - 0.6 * scuff, 0.3, 1) * (fine > 0.72 ? 0.6 : 1)
    if (paint) c = lerpRgb(c, [...emblems.data.subarray(i, i + 3)], paint)
    // The 0.2 is added after the floor of 0, so a scuffed chalk line still shows faintly.
    c = lerpRgb(
      c,
      [238, 228, 202],
      (strokes.data[i + 1] / 255) * Math.min(1, Math.max(0, 0.55 + 0.6 * worn - scuff) + 0.2),
    )
    if (strokes.data[i + 2])
      c = lerpRgb(c, [50, 10, 7], (strokes.data[i + 2] / 255) * (0.65 + 0.35 * earth(2 * u, 2 * v)))
    // The noise is read by bearing alone, so the rim wanders as one line: noise from 0 to 1 puts
    // it between 9.2 and 9.9 metres for a radius of 10.
    const edge = radius * (0.955 + 0.07 * (fray(fract(Math.atan2(lx, -lz) / TAU), 0.5) - 0.5))
    if (r > edge - 0.6) c = lerpRgb(c, [70, 52, 36], 0.4)
    // Alpha is all or nothing; the fade over 0.3 metres comes from thinning out the pixels. At
    // 0.15 inside the edge the ratio is 0.5, which passes 8 of the 16 thresholds.
    return [...c, (edge - r) / 0.3 > (DITHER[(x % 4) + 4 * (y % 4)] + 0.5) / 16 ? 255 : 0]
  }
}

// The same steps as `groundPainter`: change both together.
registerPainterMode(
  'rituel',
  /* glsl */ `
const int DITHER[16] = int[](${DITHER.join(', ')});
vec4 peindre_rituel(int x, int y, float u, float v) {
  vec2 l = (2.0 * vec2(u, v) - 1.0) * uP[0].x;
  vec4 strokes = lire(uE0, x, y) / 255.0, emblem = lire(uE1, x, y);
  float r = length(l), fine = fbm(1, u, v), worn = fbm(2, u, v);
  vec3 c = mixC(vec3(88, 40, 24), vec3(142, 76, 46), 0.85 * fbm(0, u, v) + 0.3 * fine);
  c = mixC(c, vec3(156, 98, 64), 0.2 * (1.0 - abs(r - 4.1) / 1.5));
  c = mixC(c, vec3(40, 26, 20), 0.55 * min(1.0, 3.4 - r));
  float scuff = (r > 3.0 && r < 5.6 ? 0.4 : 0.0) + (worn > 0.63 ? 0.45 : 0.0);
  c = mixC(c, emblem.rgb, emblem.a / 255.0 * clamp(0.45 + 0.7 * worn - 0.6 * scuff, 0.3, 1.0) * (fine > 0.72 ? 0.6 : 1.0));
  c = mixC(c, vec3(238, 228, 202), strokes.g * min(1.0, max(0.0, 0.55 + 0.6 * worn - scuff) + 0.2));
  c = mixC(c, vec3(50, 10, 7), strokes.b * (0.65 + 0.35 * fbm(0, 2.0 * u, 2.0 * v)));
  float turn = r > 0.0 ? fract(atan(l.x, -l.y) / 6.283185307) : 0.5;
  float edge = uP[0].x * (0.955 + 0.07 * (fbm(3, turn, 0.5) - 0.5));
  if (r > edge - 0.6) c = mixC(c, vec3(70, 52, 36), 0.4);
  return vec4(c, (edge - r) / 0.3 > (float(DITHER[x % 4 + 4 * (y % 4)]) + 0.5) / 16.0 ? 255.0 : 0.0);
}`,
)
