// The camcorder's programs and targets. They go to the graphics context directly, since the scene's renderer
// can't bind slices of a uniform buffer: whoever uses them resets the renderer's state afterwards.

import type { Matrix4 } from 'three'

export type Size = readonly [width: number, height: number]

const HEAD = '#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2D;\n'
/** One triangle over everything, from the vertex index alone. */
const VERTEX =
  'void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1); }'
/** By their binding point. */
const WEIGHT_BLOCKS = ['PoidsA', 'PoidsB']

/** For the programs that read the scene's depth. */
export const GLSL_DEPTH = /* glsl */ `
uniform sampler2D tP;
uniform mat4 uProjInv;
bool isSky(float depth) { return depth >= 0.999999; }
vec3 inView(vec2 uv, float depth) {
  vec4 p = uProjInv * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
  return p.xyz / p.w;
}`

/** Compiles while frames go on. A draw reads `use().texture(…).vec2(…).draw()`; its fragment stage writes `o`. */
export class PhotoProgram {
  private readonly program: WebGLProgram
  private readonly fragment: WebGLShader
  private readonly places = new Map<string, WebGLUniformLocation | null>()
  private unit = 0

  constructor(
    private readonly gl: WebGL2RenderingContext,
    source: string,
  ) {
    this.program = gl.createProgram()
    this.attach(gl.VERTEX_SHADER, VERTEX)
    this.fragment = this.attach(gl.FRAGMENT_SHADER, `out vec4 o;\n${source}`)
    gl.linkProgram(this.program)
  }

  get compiled(): boolean {
    const parallel = this.gl.getExtension('KHR_parallel_shader_compile')
    return !parallel || this.gl.getProgramParameter(this.program, parallel.COMPLETION_STATUS_KHR)
  }

  /** Once, ahead of its first use. */
  finish(): void {
    const { gl, program } = this
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
      throw new Error(
        `shader : ${gl.getShaderInfoLog(this.fragment) || gl.getProgramInfoLog(program)}`.slice(0, 400),
      )
    }
    for (let i = 0; i < gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS); i++) {
      const { name } = gl.getActiveUniform(program, i)!
      this.places.set(name.replace(/\[0\]$/, ''), gl.getUniformLocation(program, name))
    }
    WEIGHT_BLOCKS.forEach((name, point) => {
      const block = gl.getUniformBlockIndex(program, name)
      if (block !== gl.INVALID_INDEX) gl.uniformBlockBinding(program, block, point)
    })
  }

  /** Into the whole of a target; without one, onto the canvas. */
  use(target: PhotoTarget | null): this {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null)
    gl.viewport(0, 0, target?.w ?? gl.drawingBufferWidth, target?.h ?? gl.drawingBufferHeight)
    gl.useProgram(this.program)
    this.unit = 0
    return this
  }

  texture(name: string, texture: WebGLTexture): this {
    const { gl } = this
    gl.activeTexture(gl.TEXTURE0 + this.unit)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.uniform1i(this.place(name), this.unit++)
    return this
  }

  float(name: string, x: number): this {
    this.gl.uniform1f(this.place(name), x)
    return this
  }

  vec2(name: string, x: number, y: number): this {
    this.gl.uniform2f(this.place(name), x, y)
    return this
  }

  ivec2(name: string, x: number, y: number): this {
    this.gl.uniform2i(this.place(name), x, y)
    return this
  }

  size(name: string, size: Size): this {
    return this.ivec2(name, size[0], size[1])
  }

  mat4(name: string, { elements }: Matrix4): this {
    this.gl.uniformMatrix4fv(this.place(name), false, elements)
    return this
  }

  draw(): void {
    this.gl.drawArrays(this.gl.TRIANGLES, 0, 3)
  }

  private place(name: string): WebGLUniformLocation | null {
    return this.places.get(name) ?? null
  }

  private attach(stage: number, source: string): WebGLShader {
    const { gl } = this
    const shader = gl.createShader(stage)!
    gl.shaderSource(shader, HEAD + source)
    gl.compileShader(shader)
    gl.attachShader(this.program, shader)
    return shader
  }
}

/** A texture of four floats to the texel, with the framebuffer that draws into it. */
export class PhotoTarget {
  readonly texture: WebGLTexture
  readonly framebuffer: WebGLFramebuffer

  constructor(
    private readonly gl: WebGL2RenderingContext,
    readonly w: number,
    readonly h: number,
    { format = gl.RGBA16F, filter = gl.NEAREST }: { format?: number; filter?: number } = {},
  ) {
    this.texture = gl.createTexture()
    gl.bindTexture(gl.TEXTURE_2D, this.texture)
    gl.texStorage2D(gl.TEXTURE_2D, 1, format, w, h)
    for (const which of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_2D, which, filter)
    for (const edge of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T])
      gl.texParameteri(gl.TEXTURE_2D, edge, gl.CLAMP_TO_EDGE)
    this.framebuffer = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.framebuffer)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, this.texture, 0)
    const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER)
    if (status !== gl.FRAMEBUFFER_COMPLETE) {
      this.dispose()
      throw new Error(`cible ${w}×${h} incomplète (${status})`)
    }
  }

  dispose(): void {
    this.gl.deleteFramebuffer(this.framebuffer)
    this.gl.deleteTexture(this.texture)
  }
}
