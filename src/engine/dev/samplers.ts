/** The types of uniforms that take a texture unit each. */
export const samplerTypes = (gl: WebGL2RenderingContext): readonly number[] => [
  gl.SAMPLER_2D,
  gl.SAMPLER_3D,
  gl.SAMPLER_CUBE,
  gl.SAMPLER_2D_ARRAY,
  gl.SAMPLER_2D_SHADOW,
  gl.SAMPLER_CUBE_SHADOW,
  gl.INT_SAMPLER_2D,
  gl.UNSIGNED_INT_SAMPLER_2D,
]
