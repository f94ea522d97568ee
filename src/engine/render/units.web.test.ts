// A program with more texture units than a graphics card has draws nothing. Players' cards have 16, and the software
// renderer 32: so the game's maps are lit here as in play, their programs linked, and what each samples is counted.
import { expect, it } from 'vitest'
import { buildCharacter } from '../../characters'
import { randomSpec } from '../../characters/random-spec'
import { tameStrongLight } from '../../effects/image/strong-light'
import { installCharacterWetness } from '../../effects/water/wetness'
import '../../props/registres'
import { appliquer } from '../../shared/evenements'
import { Viewport } from '../../world/render/viewport'
import type { MapDocument } from '../../world/types'
import { samplerTypes } from '../dev/samplers'
import { buildBeam } from '../gear/torch-model'
import { loadWorld } from '../level/load-map'
import { FocusRenderer } from './frame-renderer'
import { type Program, waitForPrograms } from './programs'
import { installOcclusionDither } from './see-through'

const UNITS = 16

const read = async (id: string) => (await fetch(`/worlds/${id}.json`)).json()
async function mapOf(id: string): Promise<MapDocument> {
  // A stored map may name a base; its own content is then applied to that base, which is read
  // first.
  const stored = await read(id)
  return stored.base ? appliquer(await read(stored.base), stored) : stored
}

/** The program that samples most, with a name for each of its texture units. */
async function hungriest(map: MapDocument): Promise<{ name: string; units: string[] }> {
  tameStrongLight()
  document.body.innerHTML = '<div id="view" style="width: 64px; height: 36px"></div>'
  const vp = new Viewport(document.getElementById('view')!, { orbit: false })
  // Stops the viewport's own loop, so that no frames run beside the steps below.
  vp.renderer.setAnimationLoop(null)
  buildBeam(vp.scene)
  const { W } = await loadWorld(map, vp)
  installOcclusionDither(
    W,
    vp.camera,
    () => vp.camera.position,
    () => 1,
  )
  // A wet character joins the scene, so that the programs for such a body are counted too.
  const somebody = buildCharacter(randomSpec(7), { detail: 'normal', textureSize: 256 })
  installCharacterWetness(somebody)
  vp.scene.add(somebody.root)

  const focus = new FocusRenderer(vp)
  focus.lancer()
  // The programs must be ready before their uniforms are asked for.
  await waitForPrograms(vp.renderer, focus.enCours)
  const gl = vp.renderer.getContext() as WebGL2RenderingContext
  // Keeps plain names and lists, read while the context is still in use; they outlast the
  // `dispose` below.
  const programs = (vp.renderer.info.programs as Program[]).map(({ name, program }) => ({
    name,
    units: unitsOf(gl, program as WebGLProgram),
  }))
  vp.dispose()
  // On a tie the earlier program stays. With no programs at all `reduce` throws, so an empty list
  // cannot pass.
  return programs.reduce((most, each) => (each.units.length > most.units.length ? each : most))
}

/**
 * WebGL reports an array of samplers as one uniform with a size, yet each element takes a unit: a
 * size of 4 adds its name four times. Uniforms that are not samplers add nothing, and those the
 * linked program does not use are not listed.
 */
function unitsOf(gl: WebGL2RenderingContext, program: WebGLProgram): string[] {
  const samplers = samplerTypes(gl)
  return Array.from(
    { length: gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) },
    (_, i) => gl.getActiveUniform(program, i)!,
  ).flatMap(({ name, type, size }) => (samplers.includes(type) ? Array<string>(size).fill(name) : []))
}

it.each([
  'ext-v3ts4y--the-fall',
  'ext-v3ts4y--scientists-on-site',
  'ext-v3ts4y--camp-overrun',
  'ext-elk-hollow',
  'ext-elk-hollow--the-baptism',
  'int-meeting-hall',
  'int-deacons-house',
  'int-ashford-manor',
])('%s is drawn on every card', async id => {
  const { name, units } = await hungriest(await mapOf(id))
  // A floor under the count: a map whose lit programs were never built would otherwise pass
  // easily.
  expect(units.length).toBeGreaterThan(10)
  // The message names the program and its samplers, which shows what to save when the limit is
  // passed.
  expect(units.length, `${name}: ${units}`).toBeLessThanOrEqual(UNITS)
})

it('and so is a row of lit jeeps', async () => {
  const map = await mapOf('ext-v3ts4y--the-fall')
  // Five jeeps, 6 apart, from x = 20 to x = 44.
  const jeeps = [0, 1, 2, 3, 4].map(i => ({ id: `j${i}`, type: 'prop', kind: 'jeep', x: 20 + 6 * i, y: 70 }))
  const { name, units } = await hungriest({ ...map, items: [...map.items, ...jeeps] })
  // Exactly 16, not merely at most: this row is expected to fill the limit, so a count that drops
  // fails as well.
  expect(units.length, `${name}: ${units}`).toBe(UNITS)
})
