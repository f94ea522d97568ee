// What the passes over the finished image stand on. They read and write the canvas's own display-encoded
// colours, at its drawing size: in the retro look one of their pixels is one big pixel.

import {
  FramebufferTexture,
  type IUniform,
  type MagnificationTextureFilter,
  ShaderMaterial,
  type Texture,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three'
import { FullScreenQuad } from 'three/addons/postprocessing/Pass.js'

/** A canvas with a shorter side is left as it is. */
export const MIN_SIDE = 8

export const GLSL_LUMA = 'float luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }'

export const GLSL_HASH = /* glsl */ `
float hash(vec2 p) {
  vec2 q = fract(p * vec2(123.34, 456.21));
  q += dot(q, q + 45.32);
  return fract(q.x * q.y);
}
float hash(float x, float y) { return hash(vec2(x, y)); }`

const quad = new FullScreenQuad()

/** Its fragment stage is given `tSrc` and `vUv`. */
export function screenMaterial(
  name: string,
  uniforms: Record<string, IUniform>,
  fragment: string,
): ShaderMaterial {
  return new ShaderMaterial({
    name,
    uniforms,
    vertexShader: 'varying vec2 vUv;\nvoid main() { vUv = uv; gl_Position = vec4(position.xy, 0.0, 1.0); }',
    fragmentShader: `uniform sampler2D tSrc;\nvarying vec2 vUv;\n${fragment}`,
    depthTest: false,
    depthWrite: false,
  })
}

/** Over the whole target; null is the canvas. */
export function drawScreen(
  renderer: WebGLRenderer,
  material: ShaderMaterial,
  target: WebGLRenderTarget | null,
): void {
  renderer.setRenderTarget(target)
  quad.material = material
  quad.render(renderer)
}

/** The canvas as a texture, so that a pass can draw it again. */
export class FrameCopy {
  private texture: FramebufferTexture | null = null

  constructor(private readonly filter: MagnificationTextureFilter) {}

  take(renderer: WebGLRenderer, w: number, h: number): Texture {
    if (this.texture?.image.width !== w || this.texture.image.height !== h) {
      this.texture?.dispose()
      this.texture = new FramebufferTexture(w, h)
      this.texture.minFilter = this.texture.magFilter = this.filter
    }
    renderer.setRenderTarget(null)
    renderer.copyFramebufferToTexture(this.texture)
    return this.texture
  }
}
