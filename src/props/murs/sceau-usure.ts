// Feet have worn the sigil: its three layers become one cut-out picture, dithered where it fades, so that it
// needs no blending. A million texels, so the graphics card has a twin of the formula.

import type { Texture } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { saturate } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import { keepPicture, restorePicture } from '../../world/textures/kept-pictures'
import {
  type FbmSpec,
  fbmSpec,
  painterInputTexture,
  queuePainterJob,
  registerPainterMode,
} from '../../world/textures/painter'
import type { Rgb } from '../../world/textures/tex'
import { lerpRgb, noisesOf } from '../manoir-tex'

/**
 * Merges three painted layers into one picture whose alpha is either 0 or 255. A picture already
 * kept under the key is restored and the layers are not drawn at all; otherwise their pixels go to
 * a painter job, or to a loop on the processor when the job is not taken. The formula stands
 * twice, in `composer` and in the shader below, and a change to one must be made in the other.
 */
const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5]
const CHALK: Rgb = [232, 224, 204]

/** `drawLayers` answers blood, wash and chalk, each `size` pixels wide. `K` is pixels a metre. */
export function wornSigil(
  key: string,
  n: number,
  size: number,
  drawLayers: () => Context2D[],
  K: number,
  hole: number,
): Texture {
  const { canvas, ctx } = canvas2d(size, size)
  const texture = canvasTexture(canvas, { name: key })
  texture.anisotropy = 4
  if (restorePicture(key, ctx)) return texture

  const images = drawLayers().map(layer => layer.getImageData(0, 0, size, size))
  // The order counts: the shader reads these by index, `fbm(0)` to `fbm(2)`, where `composer`
  // calls them A, B and C.
  const f = [fbmSpec(3961 + n, 6, 4), fbmSpec(3962 + n, 40, 2), fbmSpec(3963 + n, 14, 3)]
  const compose = composer(images, f, hole * K)
  const reference = () => {
    const image = ctx.createImageData(size, size)
    for (let k = 0; k < size * size; k++) compose(k % size, Math.floor(k / size), image.data, 4 * k)
    return image
  }
  const sample = (points: readonly (readonly [number, number])[]) => {
    const bytes = new Uint8ClampedArray(4 * points.length)
    for (const [k, [x, y]] of points.entries()) compose(x, y, bytes, 4 * k)
    return bytes
  }
  // Here `hole` stays in metres and the shader multiplies it by `K`, while `composer` gets the
  // product. The layers must keep the order blood, wash, chalk, which both versions read by
  // position.
  const job = () => ({ mode: 'sceau', p: [[size / 2, K, hole]], f, e: images.map(painterInputTexture) })

  if (!queuePainterJob(key, canvas, texture, size, size, job, reference, sample)) {
    const image = reference()
    ctx.putImageData(image, 0, 0)
    keepPicture(key, image)
  }
  return texture
}

/** Writes one texel at `to` of bytes that are still zero. `hole` is in pixels. */
function composer(images: ImageData[], specs: FbmSpec[], hole: number) {
  const size = images[0].width
  const [blood, wash, chalk] = images.map(image => image.data)
  const [A, B, C] = noisesOf(specs)
  return (x: number, y: number, bytes: Uint8ClampedArray, to: number): void => {
    const i = 4 * (y * size + x)
    if (!blood[i + 3] && !wash[i + 3] && !chalk[i + 3]) return
    const [u, v] = [x / size, y / size]
    // What is left of the paint. With A at 0.5 it is 0.775; a C patch brings that to 0.325, and a
    // B patch on top of it to 0.075. Solid blood then keeps 0.425 of its alpha, chalk 0.325 and
    // wash 0.175.
    const left = 0.55 + 0.45 * A(u, v) - (C(u, v) > 0.62 ? 0.45 : 0) - (B(u, v) > 0.78 ? 0.25 : 0)
    let colour: Rgb = [blood[i], blood[i + 1], blood[i + 2]]
    let alpha = (blood[i + 3] / 255) * Math.min(1, 0.35 + left)
    const washed = (wash[i + 3] / 255) * saturate(left + 0.1)
    // On a bare texel the wash gives its colour whole. Mixing it with the empty blood layer, whose
    // bytes are zero, would darken the faded edges. The chalk below follows the same rule.
    if (washed > 0) colour = lerpRgb(colour, [wash[i], wash[i + 1], wash[i + 2]], alpha > 0 ? washed : 1)
    alpha = Math.max(alpha, washed)
    const chalked = (chalk[i + 3] / 255) * saturate(left + 0.25)
    if (chalked > 0) colour = lerpRgb(colour, CHALK, alpha > 0 ? chalked : 1)
    // A hole of 0 cuts nothing, since no distance is below zero.
    alpha = Math.hypot(x - size / 2, y - size / 2) < hole ? 0 : Math.max(alpha, chalked)
    bytes.set(colour, to)
    // Thresholds run from 0.5/16 to 15.5/16, so alpha 0 never passes and alpha 1 always does. An
    // alpha of 0.425 passes for the entries 0 to 6, which leaves 7 texels of every 16.
    bytes[to + 3] = alpha > (BAYER[(x % 4) + 4 * (y % 4)] + 0.5) / 16 ? 255 : 0
  }
}

registerPainterMode(
  'sceau',
  /* glsl */ `
const int BAYER[16] = int[16](${BAYER.join(', ')});
vec4 peindre_sceau(int x, int y, float u, float v) {
  vec4 sang = lire(uE0, x, y);
  vec4 lavis = lire(uE1, x, y);
  float craie = lire(uE2, x, y).a;
  if (sang.a + lavis.a + craie == 0.0) return vec4(0.0);
  float reste = 0.55 + 0.45 * fbm(0, u, v) - (fbm(2, u, v) > 0.62 ? 0.45 : 0.0) - (fbm(1, u, v) > 0.78 ? 0.25 : 0.0);
  vec3 c = sang.rgb;
  float alpha = sang.a / 255.0 * min(1.0, 0.35 + reste);
  float lave = lavis.a / 255.0 * clamp(reste + 0.1, 0.0, 1.0);
  if (lave > 0.0) c = mixC(c, lavis.rgb, alpha > 0.0 ? lave : 1.0);
  alpha = max(alpha, lave);
  float blanchi = craie / 255.0 * clamp(reste + 0.25, 0.0, 1.0);
  if (blanchi > 0.0) c = mixC(c, vec3(${CHALK.join(', ')}), alpha > 0.0 ? blanchi : 1.0);
  alpha = length(vec2(x, y) - uP[0].x) < uP[0].y * uP[0].z ? 0.0 : max(alpha, blanchi);
  return vec4(c, alpha > (float(BAYER[x % 4 + 4 * (y % 4)]) + 0.5) / 16.0 ? 255.0 : 0.0);
}`,
)
