// The row of discs, rings and hexagons that a lamp leaves in the lens, from itself through the middle of the
// screen. All ghosts of a frame are one draw.

import {
  AdditiveBlending,
  Color,
  DynamicDrawUsage,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  LinearFilter,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  ShaderMaterial,
  type Texture,
  Vector2,
  type WebGLRenderer,
} from 'three'
import { canvas2d, writePixels } from '../../shared/canvas'
import { mod, smoothstep } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'

/**
 * Room for eight lamps with the eight ghosts each has below. The instance buffers are allocated at
 * this size once.
 */
const FLARE_MAX_QUADS = 64
const CELL = 64
/**
 * Index into SHAPES and, at the same time, place in the atlas, so both lists must keep the same
 * order. VERTEX divides by 4.0, which has to follow if a shape is added.
 */
const [DISC, RING, HEXAGON, STAR] = [0, 1, 2, 3]

/** `t`: 0 on the lamp, 0.5 in the middle of the screen. `s`: width and height in screen heights. */
const FLARE_GHOSTS = [
  { t: 0, s: [0.34, 0.34], cell: DISC, a: 0.45, tint: [1, 0.93, 0.78] },
  { t: 0, s: [0.22, 0.22], cell: STAR, a: 0.55, tint: [1, 0.96, 0.88] },
  { t: 0, s: [1.1, 0.06], cell: STAR, a: 0.4, tint: [0.78, 0.86, 1] },
  { t: 0.4, s: [0.05, 0.05], cell: HEXAGON, a: 0.2, tint: [0.65, 1, 0.75] },
  { t: 0.62, s: [0.12, 0.12], cell: RING, a: 0.18, tint: [1, 0.72, 0.42] },
  { t: 0.86, s: [0.035, 0.035], cell: DISC, a: 0.3, tint: [0.72, 0.82, 1] },
  { t: 1.12, s: [0.08, 0.08], cell: HEXAGON, a: 0.14, tint: [0.85, 0.62, 1] },
  { t: 1.4, s: [0.2, 0.2], cell: RING, a: 0.09, tint: [0.6, 0.9, 1] },
]

/** The atlas's cells: brightness at (x, y) in −1..1, `d` from the centre. */
const SHAPES: ((x: number, y: number, d: number) => number)[] = [
  (_x, _y, d) => Math.max(0, 1 - d) ** 2.4 + 0.6 * Math.exp(-40 * d * d),
  (_x, _y, d) => 0.9 * Math.exp(-(((d - 0.78) / 0.07) ** 2)) + 0.12 * Math.max(0, 0.75 - d),
  (x, y, d) => {
    // Distance from the centre to the hexagon's side in this direction: 1 towards a corner, as at
    // angle 0, and 0.866 towards the middle of a side, at 30 degrees. `d / edge` is therefore 1
    // all along the outline.
    const edge = Math.cos(Math.PI / 6) / Math.cos(mod(Math.atan2(y, x), Math.PI / 3) - Math.PI / 6)
    return (1 - smoothstep(0.82, 0.95, d / edge)) * (0.3 + 0.55 * smoothstep(0.6, 0.9, d / edge))
  },
  (x, y, d) => ray(x, y) + ray(y, x) + Math.max(0, 1 - d) ** 4,
]

const ray = (along: number, across: number) =>
  Math.exp(-45 * Math.abs(across)) * Math.max(0, 1 - Math.abs(along)) ** 1.5

/**
 * The renderer asks for a camera, but VERTEX writes clip coordinates itself and uses none of its
 * matrices.
 */
const camera = new OrthographicCamera()
let mesh: Mesh<InstancedBufferGeometry, ShaderMaterial> | null = null

const _colour = new Color()

/** Answers the number of quads. */
export function drawGhosts(
  renderer: WebGLRenderer,
  lamps: readonly { ndc: Vector2; k: number; color: Color }[],
  w: number,
  h: number,
): number {
  mesh ??= buildFlareMesh()
  const { iPos, iSize, iColor, iCell } = mesh.geometry.attributes
  let n = 0
  for (const { ndc, k, color } of lamps) {
    // A lamp is drawn with all its ghosts or not at all. Lamps past the eighth are dropped, so the
    // caller's order decides which ones stay.
    if (n + FLARE_GHOSTS.length > FLARE_MAX_QUADS) break
    // Converted to sRGB here, because FRAGMENT writes its colour out without any conversion.
    const { r, g, b } = _colour.copyLinearToSRGB(color).multiplyScalar(k)
    for (const { t, s, cell, a, tint } of FLARE_GHOSTS) {
      // Slides along the line through the middle of the screen. For a lamp at x = 0.8, t = 0 gives
      // 0.8, t = 0.62 gives -0.19 and t = 1.4 gives -1.44, where the centre is already off the
      // screen.
      iPos.setXY(n, ndc.x * (1 - 2 * t), ndc.y * (1 - 2 * t))
      // Half sizes in pixels, both taken from the height so that discs stay round. With h = 270 a
      // size of 0.34 becomes 45.9, which VERTEX turns into 0.34 to each side in clip space, or
      // 0.34 of the height across.
      iSize.setXY(n, (s[0] * h) / 2, (s[1] * h) / 2)
      iColor.setXYZ(n, r * tint[0] * a, g * tint[1] * a, b * tint[2] * a)
      // The index moves on in the last of the four writes, so this line must stay last.
      iCell.setX(n++, cell)
    }
  }
  iPos.needsUpdate = iSize.needsUpdate = iColor.needsUpdate = iCell.needsUpdate = true
  // Entries past `n` still hold ghosts of earlier frames; the count keeps them from being drawn.
  mesh.geometry.instanceCount = n
  mesh.material.uniforms.uRes.value.set(w, h)
  renderer.render(mesh, camera)
  return n
}

function buildFlareMesh(): Mesh<InstancedBufferGeometry, ShaderMaterial> {
  const square = new PlaneGeometry(2, 2)
  const geometry = new InstancedBufferGeometry()
  geometry.setIndex(square.index)
  geometry.setAttribute('position', square.attributes.position)
  geometry.setAttribute('uv', square.attributes.uv)
  // Names and sizes must match the attributes that VERTEX declares.
  for (const [name, size] of Object.entries({ iPos: 2, iSize: 2, iColor: 3, iCell: 1 })) {
    const attribute = new InstancedBufferAttribute(new Float32Array(FLARE_MAX_QUADS * size), size)
    geometry.setAttribute(name, attribute.setUsage(DynamicDrawUsage))
  }
  const ghosts = new Mesh(
    geometry,
    new ShaderMaterial({
      name: "reflets d'objectif",
      uniforms: { tAtlas: { value: paintFlareAtlas() }, uRes: { value: new Vector2() } },
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      blending: AdditiveBlending,
      transparent: true,
      depthTest: false,
      depthWrite: false,
    }),
  )
  // The geometry is a plain square around the origin and the real places are known to the shader
  // alone, so culling by its bounds would hide ghosts wrongly.
  ghosts.frustumCulled = false
  return ghosts
}

/** Each cell keeps an empty ring of pixels, so that its neighbours don't bleed in. */
function paintFlareAtlas(): Texture {
  const { canvas, ctx } = canvas2d(CELL * SHAPES.length, CELL)
  const image = ctx.createImageData(canvas.width, CELL)
  // Scaled so that the drawn pixels 1 to 62 run from -0.98 to 0.98, while the empty ring falls
  // just outside -1..1.
  const centred = (i: number) => (i + 0.5 - CELL / 2) / (CELL / 2 - 1)
  SHAPES.forEach((shape, cell) => {
    for (let row = 1; row < CELL - 1; row++) {
      for (let column = 1; column < CELL - 1; column++) {
        const [x, y] = [centred(column), centred(row)]
        // Capped because a shape may exceed 1: the disc reaches nearly 1.6 near its centre.
        const grey = Math.round(Math.min(1, shape(x, y, Math.hypot(x, y))) * 255)
        image.data.set([grey, grey, grey, 255], 4 * (row * canvas.width + cell * CELL + column))
      }
    }
  })
  writePixels(ctx, image, 0, 0)
  const texture = canvasTexture(canvas, { filter: 'smooth', data: true })
  // Without mipmaps the filter mustn't ask for any. Smaller levels would also blend neighbouring
  // cells, since the empty ring is a single pixel wide.
  texture.minFilter = LinearFilter
  texture.generateMipmaps = false
  return texture
}

/**
 * Stays 1% inside the cell at either side: cell 1 reads u from 0.2525 to 0.4975, away from its
 * neighbours.
 */
const VERTEX = /* glsl */ `
uniform vec2 uRes;
attribute vec2 iPos;
attribute vec2 iSize;
attribute vec3 iColor;
attribute float iCell;
varying vec2 vUv;
varying vec3 vTint;

void main() {
  vUv = vec2((iCell + 0.01 + 0.98 * uv.x) / 4.0, uv.y);
  vTint = iColor;
  gl_Position = vec4(iPos + position.xy * iSize / uRes * 2.0, 0.0, 1.0);
}`

/**
 * The atlas is grey, so its red channel alone gives the brightness. Black adds nothing under
 * additive blending, which is why the quad's corners don't show.
 */
const FRAGMENT = /* glsl */ `
uniform sampler2D tAtlas;
varying vec2 vUv;
varying vec3 vTint;

void main() {
  gl_FragColor = vec4(texture2D(tAtlas, vUv).r * vTint, 1.0);
}`
