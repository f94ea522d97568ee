/*
 * Compiles the shaders of a whole camp on a real WebGL context and counts the texture units that
 * each program takes. Night, rain and a moon with shadows are switched on together to load the
 * materials heavily.
 */
import { DirectionalLight, PerspectiveCamera, Scene, WebGLRenderer } from 'three'
import { expect, it, vi } from 'vitest'
import { fieldCamp, pitched } from '../dev/essai-camp'

/** What players' cards have; the software renderer has more, and would never complain. */
const TEXTURE_UNITS = 16
/** Shadow maps that the game adds to a map's own. */
const SPARE = 3

it('a whole camp in the rain compiles, with texture units to spare', () => {
  const errors = vi.spyOn(console, 'error')
  const renderer = new WebGLRenderer()
  const gl = renderer.getContext() as WebGL2RenderingContext
  const moon = new DirectionalLight()
  renderer.shadowMap.enabled = moon.castShadow = true
  const { group } = pitched({ ...fieldCamp(), lumiere: 'nuit', meteo: 'pluie' })
  renderer.compile(new Scene().add(group, moon), new PerspectiveCamera())

  // Sampler types that are counted; each active one takes a texture unit.
  const samplers: number[] = [gl.SAMPLER_2D, gl.SAMPLER_2D_SHADOW, gl.SAMPLER_CUBE, gl.SAMPLER_CUBE_SHADOW]
  const units = renderer.info.programs!.map(({ program }) => {
    const linked = program as WebGLProgram
    expect(gl.getProgramParameter(linked, gl.LINK_STATUS)).toBe(true)
    const uniforms = Array.from(
      { length: gl.getProgramParameter(linked, gl.ACTIVE_UNIFORMS) },
      (_, i) => gl.getActiveUniform(linked, i)!,
    )
    // An array of samplers is one uniform whose `size` is its length, so sizes are added rather
    // than uniforms counted.
    return uniforms.reduce((sum, { type, size }) => sum + (samplers.includes(type) ? size : 0), 0)
  })
  // 16 - 3 leaves 13 units for the greediest program.
  expect(Math.max(...units)).toBeLessThanOrEqual(TEXTURE_UNITS - SPARE)
  expect(errors).not.toHaveBeenCalled()
  renderer.dispose()
})
