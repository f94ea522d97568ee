// What draws the picture: a graphics card, or a program in its place, in which the game is a slide show.

/** The names of renderers that have no graphics card. */
const SOFTWARE = /swiftshader|llvmpipe|basic render/i

export const isSoftware = (renderer: string): boolean => SOFTWARE.test(renderer)

/** The renderer's name as WebGL tells it; empty where the browser keeps it to itself. */
export function rendererName(gl: WebGLRenderingContext | WebGL2RenderingContext): string {
  const info = gl.getExtension('WEBGL_debug_renderer_info')
  return info ? String(gl.getParameter(info.UNMASKED_RENDERER_WEBGL)) : ''
}
