// The camcorder's convolutional network, run by fragment programs. A tensor is one texture: its groups of four
// channels lie side by side, and each group is one draw with its own slice of the weights.

import type { Matrix4 } from 'three'
import { GLSL_DEPTH, PhotoProgram, PhotoTarget, type Size } from './photo-gl'
import { INPUT, type LayerPlan, type LoadedModel, outputSize } from './photo-model'

/**
 * One texture that holds all groups of a layer side by side, so the target is `size[0] * groups`
 * wide. With 8 output channels at 32 × 24, it is 64 × 24 and group 1 begins at x = 32.
 */
interface Tensor {
  target: PhotoTarget
  /** Of one group. */
  size: Size
}

/**
 * One uniform buffer with the weights of every output group of a layer. Group `g` reads `size`
 * bytes from offset `g * stride`.
 */
interface WeightSlices {
  buffer: WebGLBuffer
  /** In bytes. */
  size: number
  /**
   * In bytes, `size` rounded up to the card's offset alignment: 80 bytes under an alignment of 256
   * give 256. Bound at any other offset, a range would be refused.
   */
  stride: number
}

/**
 * A plan with what the card needs to run it. The position in `blocks` is the binding point: 0 for
 * the weights on `a`, 1 for those on `b`, the latter absent when `gb` is 0.
 */
interface Layer extends LayerPlan {
  program: PhotoProgram
  /** By binding point. */
  blocks: WeightSlices[]
}

export class PhotoNetwork {
  /**
   * Every program of the network, so that the caller can wait until all have compiled before the
   * first frame.
   */
  readonly programs: PhotoProgram[]
  /**
   * In the order of the model, which is also the order of drawing: planLayers accepts as `a` or
   * `b` just the input or an earlier layer.
   */
  private readonly couches: Layer[]
  private readonly prep: PhotoProgram
  private readonly affine: { nom: string; program: PhotoProgram } | null
  /**
   * By layer name, with the network's input under INPUT. Empty until allocate(), and again after
   * free().
   */
  private readonly tensors = new Map<string, Tensor>()
  /**
   * The image's own target, needed only with an affine layer; otherwise the last layer's tensor is
   * the image.
   */
  private sortie: PhotoTarget | null = null

  constructor(
    private readonly gl: WebGL2RenderingContext,
    { layers, affine, weights }: LoadedModel,
  ) {
    this.prep = new PhotoProgram(gl, PREP)
    // Weights and programs don't depend on the working size, so they are made once here and
    // outlive free() and allocate().
    this.couches = layers.map(plan => ({
      ...plan,
      blocks: uploadWeights(gl, plan, weights),
      program: new PhotoProgram(gl, photoLayerShader(plan)),
    }))
    this.affine = affine ? { nom: affine, program: new PhotoProgram(gl, AFFINE) } : null
    this.programs = [this.prep, ...this.couches.map(layer => layer.program)]
    if (this.affine) this.programs.push(this.affine.program)
  }

  /** Makes the tensors for this working size. */
  allocate(working: Size): void {
    // Call free() before a second allocation: setting a name again would drop the earlier target
    // without disposing of it. When a size check throws, the targets made so far stay in the map,
    // where free() finds them.
    const { gl, tensors } = this
    const add = (nom: string, size: Size, groups: number) =>
      tensors.set(nom, { size, target: new PhotoTarget(gl, size[0] * groups, size[1]) })
    // The shader reads `b` texel for texel at the output's size, without scaling, so any other
    // size would shift or cut the picture.
    const demandSize = (nom: string, [w, h]: Size) => {
      const { size } = tensors.get(nom)!
      if (size[0] !== w || size[1] !== h) throw new Error(`couche ${nom} : taille ${w}×${h} attendue`)
    }
    add(INPUT, working, 2)
    for (const layer of this.couches) {
      // planLayers has made sure that `a` was named earlier, so its tensor exists by now. From 64
      // × 48, a stride of 2 gives 32 × 24, and a doubling layer brings that back to 64 × 48, where
      // it can take the input as `b`.
      const size = outputSize(layer, tensors.get(layer.a)!.size)
      if (layer.b) demandSize(layer.b, size)
      add(layer.nom, size, layer.go)
    }
    // The affine layer may be smaller than the image, since its transforms are blended up to the
    // working size. Without one, the last layer has to end at that size itself.
    if (this.affine) this.sortie = new PhotoTarget(gl, ...working)
    else demandSize(this.couches.at(-1)!.nom, working)
  }

  /**
   * Releases what depends on the working size and nothing else, so allocate() may follow directly.
   * Calling it twice does no harm.
   */
  free(): void {
    for (const { target } of this.tensors.values()) target.dispose()
    this.tensors.clear()
    this.sortie?.dispose()
    this.sortie = null
  }

  /** From the scene's colour and depth to the network's image. */
  run(colour: WebGLTexture, depth: WebGLTexture, projectionInverse: Matrix4): WebGLTexture {
    const { affine, sortie, tensors } = this
    const input = tensors.get(INPUT)!
    // One draw fills both groups, and the shader tells them apart by x: at a width of 64, x = 70
    // is texel 6 of the normals.
    this.prep.use(input.target).texture('tC', colour).texture('tP', depth)
    this.prep.mat4('uProjInv', projectionInverse).size('uT', input.size).draw()
    for (const layer of this.couches) this.convolve(layer, input)
    // The texture returned here still belongs to the network: the next run draws over it and
    // free() disposes of it.
    if (!affine || !sortie) return tensors.get(this.couches.at(-1)!.nom)!.target.texture
    // Twelve channels in three groups, each group being one row of a 3 × 4 matrix that is applied
    // to the input's colour with 1 as fourth component.
    const transforms = tensors.get(affine.nom)!
    affine.program.use(sortie).texture('tK', transforms.target.texture).texture('tE', input.target.texture)
    affine.program.size('uTK', transforms.size).size('uT', input.size).draw()
    return sortie.texture
  }

  /**
   * Draws one layer, a group at a time, into neighbouring strips of the same target. The uniforms
   * set first hold for all groups; between draws only the weights, the viewport and `uOrig`
   * change.
   */
  private convolve({ nom, a, b, go, program, blocks }: Layer, input: Tensor): void {
    const { gl, tensors } = this
    const { target, size } = tensors.get(nom)!
    const first = tensors.get(a)!
    program.use(target).size('uTA', first.size).size('uT', size).texture('tE', input.target.texture)
    // Without `b`, `GB` is 0 and the shader doesn't read `tB`; it gets the texture of `a` again.
    program.texture('tA', first.target.texture).texture('tB', tensors.get(b || a)!.target.texture)
    for (let group = 0; group < go; group++) {
      for (let point = 0; point < blocks.length; point++) {
        const slices = blocks[point]
        gl.bindBufferRange(gl.UNIFORM_BUFFER, point, slices.buffer, group * slices.stride, slices.size)
      }
      // The viewport keeps the draw within the group's strip, but gl_FragCoord still counts from
      // the target's corner. The shader therefore subtracts `uOrig`: in group 1 of a tensor 32
      // wide, fragment x = 40 is texel 8.
      gl.viewport(group * size[0], 0, size[0], size[1])
      program.ivec2('uOrig', group * size[0], 0).draw()
    }
  }
}

/**
 * The model's file stores, for each output group, its weights on `a` with the bias, then those on
 * `b`. This sorts them into one buffer per input, each group at an aligned offset.
 */
function uploadWeights(gl: WebGL2RenderingContext, plan: LayerPlan, weights: Float32Array): WeightSlices[] {
  const { nom, w, go, sizeA, sizeB } = plan
  const bytes = 4 * Math.max(sizeA, sizeB)
  const largest: number = gl.getParameter(gl.MAX_UNIFORM_BLOCK_SIZE)
  // WebGL 2 promises no more than 16384 bytes per block. A 3 × 3 kernel on 128 channels needs (9 ·
  // 32 · 4 + 1) · 16 = 18448, so such a layer runs on some cards and is refused here on others.
  if (bytes > largest) {
    throw new Error(`couche ${nom} trop grande pour un tampon d'uniformes (${bytes} > ${largest})`)
  }
  const alignment: number = gl.getParameter(gl.UNIFORM_BUFFER_OFFSET_ALIGNMENT)
  const slices = (start: number, floats: number): WeightSlices => {
    const stride = Math.ceil((4 * floats) / alignment) * alignment
    const data = new Float32Array((go * stride) / 4)
    for (let group = 0; group < go; group++) {
      // Skips both parts of the earlier groups, whichever part is being copied. planLayer has
      // checked that the last group ends within the file.
      const from = start + group * (sizeA + sizeB)
      data.set(weights.subarray(from, from + floats), (group * stride) / 4)
    }
    const buffer = gl.createBuffer()
    gl.bindBuffer(gl.UNIFORM_BUFFER, buffer)
    gl.bufferData(gl.UNIFORM_BUFFER, data, gl.STATIC_DRAW)
    gl.bindBuffer(gl.UNIFORM_BUFFER, null)
    return { buffer, size: 4 * floats, stride }
  }
  // No second buffer for an empty part: the shader declares `PoidsB` only when `GB` is above 0,
  // and a range of 0 bytes can't be bound.
  return sizeB ? [slices(w, sizeA), slices(w + sizeA, sizeB)] : [slices(w, sizeA)]
}

/**
 * Writes one convolution as shader source. `k` and `pas` enter the text as they are, so the plan
 * must have passed planLayer. The sum starts from the bias, and taps outside the picture add
 * nothing; with K = 3, tap 4 is the centre. Each tap multiplies four input channels by a mat4
 * whose columns belong to the input channels. A doubling layer places its taps at the output's
 * size and halves the position to read `a`.
 */
const photoLayerShader = ({ k, pas, ga, gb, haut, act }: LayerPlan) => /* glsl */ `
#define K ${k}
#define STRIDE ${pas}
#define GA ${ga}
#define GB ${gb}
#define DOUBLES ${haut ? 1 : 0}
#define RESIDUAL ${act === 'residu' ? 1 : 0}
#define LINEAR ${act === 'aucune' ? 1 : 0}
uniform sampler2D tA, tB, tE;
uniform ivec2 uTA, uT, uOrig;
layout(std140) uniform PoidsA { vec4 WA[K * K * GA * 4 + 1]; };
#if GB > 0
  layout(std140) uniform PoidsB { vec4 WB[K * K * GB * 4]; };
#endif

bool inside(ivec2 q, ivec2 size) { return q.x >= 0 && q.y >= 0 && q.x < size.x && q.y < size.y; }

void main() {
  ivec2 p = ivec2(gl_FragCoord.xy) - uOrig;
  vec4 acc = WA[K * K * GA * 4];
  for (int t = 0; t < K * K; t++) {
    ivec2 q = p * STRIDE + ivec2(t % K, t / K) - (K - 1) / 2;
    if (inside(q, DOUBLES == 1 ? uT : uTA)) {
      for (int j = 0; j < GA; j++) {
        int w = 4 * (t * GA + j);
        acc += mat4(WA[w], WA[w + 1], WA[w + 2], WA[w + 3]) * texelFetch(tA, q / (1 + DOUBLES) + ivec2(j * uTA.x, 0), 0);
      }
    }
    #if GB > 0
      if (inside(q, uT)) {
        for (int j = 0; j < GB; j++) {
          int w = 4 * (t * GB + j);
          acc += mat4(WB[w], WB[w + 1], WB[w + 2], WB[w + 3]) * texelFetch(tB, q + ivec2(j * uT.x, 0), 0);
        }
      }
    #endif
  }
  #if RESIDUAL
    o = vec4(clamp(texelFetch(tE, p, 0).rgb + acc.rgb, 0.0, 1.0), 1.0);
  #elif LINEAR
    o = acc;
  #else
    o = max(acc, 0.0);
  #endif
}`

/**
 * Makes the input's two groups: colour with distance, then the view-space normal with a sky flag.
 * Distance is log2(1 + d) / 8, so 7 gives 0.375 and everything from 255 on gives 1, like the sky.
 * Where a normal can't be computed it points at the camera. When none of the nine samples is
 * finite, the colour is black, as the divisor is at least 1.
 */
const PREP = /* glsl */ `${GLSL_DEPTH}
uniform sampler2D tC;
uniform ivec2 uT;

bool inside(ivec2 p) { return p.x >= 0 && p.y >= 0 && p.x < uT.x && p.y < uT.y; }
float depthAt(ivec2 p) { return texelFetch(tP, p, 0).r; }
vec3 placeOf(ivec2 p) { return inView((vec2(p) + 0.5) / vec2(uT), depthAt(p)); }
bool solid(ivec2 p) { return inside(p) && !isSky(depthAt(p)); }
// By the exponent's bits: drivers may take isnan() for always false.
bool finite(vec3 c) { return all(notEqual(floatBitsToUint(c) & 0x7f800000u, uvec3(0x7f800000u))); }

// The edge of the flashlight's beam gives samples that are no numbers: their neighbours stand in.
vec3 colourAt(ivec2 p) {
  vec3 c = texelFetch(tC, p, 0).rgb;
  if (finite(c)) return clamp(c, 0.0, 1.0);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 9; i++) {
    ivec2 q = p + ivec2(i % 3, i / 3) - 1;
    if (!inside(q)) continue;
    c = texelFetch(tC, q, 0).rgb;
    if (finite(c)) sum += vec4(clamp(c, 0.0, 1.0), 1.0);
  }
  return sum.rgb / max(sum.a, 1.0);
}

// Towards the neighbour that is on the same surface.
vec3 slope(ivec2 p, vec3 here, ivec2 axis) {
  bool hasNext = solid(p + axis), hasLast = solid(p - axis);
  vec3 ahead = hasNext ? placeOf(p + axis) - here : vec3(0.0);
  vec3 behind = hasLast ? here - placeOf(p - axis) : vec3(0.0);
  return hasNext && (!hasLast || abs(ahead.z) < abs(behind.z)) ? ahead : behind;
}

void main() {
  ivec2 texel = ivec2(gl_FragCoord.xy), p = ivec2(texel.x % uT.x, texel.y);
  bool sky = isSky(depthAt(p));
  vec3 here = placeOf(p);
  if (texel.x < uT.x) {
    o = vec4(colourAt(p), sky ? 1.0 : clamp(log2(1.0 + max(-here.z, 0.0)) / 8.0, 0.0, 1.0));
  } else if (sky) {
    o = vec4(0.0, 0.0, 1.0, 1.0);
  } else {
    vec3 n = cross(slope(p, here, ivec2(1, 0)), slope(p, here, ivec2(0, 1)));
    o = vec4(length(n) > 1e-12 ? normalize(n) : vec3(0.0, 0.0, 1.0), 0.0);
  }
}`

// The colour transforms come at a lower size, and are blended between their texels.
const AFFINE = /* glsl */ `
uniform sampler2D tK, tE;
uniform ivec2 uTK, uT;

vec4 row(int group, ivec2 q) { return texelFetch(tK, min(q, uTK - 1) + ivec2(group * uTK.x, 0), 0); }

void main() {
  vec2 s = max(gl_FragCoord.xy * vec2(uTK) / vec2(uT) - 0.5, 0.0), f = fract(s);
  ivec2 q = ivec2(s);
  vec4 c = vec4(texelFetch(tE, ivec2(gl_FragCoord.xy), 0).rgb, 1.0), result = vec4(1.0);
  for (int i = 0; i < 3; i++) {
    vec4 m = mix(mix(row(i, q), row(i, q + ivec2(1, 0)), f.x), mix(row(i, q + ivec2(0, 1)), row(i, q + 1), f.x), f.y);
    result[i] = clamp(dot(m, c), 0.0, 1.0);
  }
  o = result;
}`
