// A program with more than 16 texture units draws nothing on a player's card, and the software renderer has 32:
// so they are counted here, from the materials and lights of the game's maps, without compiling.
import { readdirSync, readFileSync } from 'node:fs'
import type { Material, Mesh, Object3D, SpotLight, Texture, WebGLRenderer } from 'three'
import { ShaderLib } from 'three'
import { expect, test } from 'vitest'
import { appliquer } from '../shared/evenements'
import type { Shader } from '../shared/patch'
import { buildExterior } from '../world/build'
import { buildInterior } from '../world/interior'
import type { MapDocument } from '../world/types'
import './registres'

const UNITS = 16
/** What the engine brings to every map: the shadow of the sky's light, the flashlight's shadow and its pattern. */
const ENGINE_UNITS = 3
/** The engine fills these with white, so that materials share programs. */
const ALWAYS = ['map', 'emissiveMap']
const ALWAYS_STANDARD = [...ALWAYS, 'roughnessMap', 'metalnessMap', 'dfgLUT']
const SAMPLERS = /uniform (?:highp )?sampler\w+ ([\w, ]+);/g

const WORLDS = new URL('../../app/jeu/worlds/', import.meta.url)
const read = (id: string) => JSON.parse(readFileSync(new URL(`${id}.json`, WORLDS), 'utf8'))
const ids = readdirSync(WORLDS)
  .filter(file => /^(ext|int)-(?!essai).*\.json$/.test(file))
  .map(file => file.replace('.json', ''))

function mapOf(id: string): MapDocument {
  const stored = read(id)
  return stored.base ? appliquer(read(stored.base), stored) : stored
}

function samplersOf(material: Material): Set<string> {
  const names = new Set('isMeshStandardMaterial' in material ? ALWAYS_STANDARD : ALWAYS)
  for (const [name, value] of Object.entries(material)) if ((value as Texture)?.isTexture) names.add(name)
  const { vertexShader, fragmentShader } = ShaderLib.physical
  // Without the samplers that three declares for maps which the material may not have.
  const shader = {
    vertexShader,
    fragmentShader: fragmentShader.replace(SAMPLERS, ''),
    uniforms: {},
  } as Shader
  material.onBeforeCompile(shader, {} as WebGLRenderer)
  for (const [, list] of shader.fragmentShader.matchAll(SAMPLERS))
    for (const name of list.split(',')) names.add(name.trim())
  return names
}

function mostUnits(root: Object3D): { name: string; units: number } {
  let lights = ENGINE_UNITS
  const lit = new Set<Material>()
  root.traverse(object => {
    const { isLight, castShadow, map } = object as SpotLight
    if (isLight) lights += Number(castShadow) + Number(!!map)
    for (const material of [(object as Mesh).material ?? []].flat())
      if (/Standard|Physical|Lambert|Phong/.test(material.type)) lit.add(material)
  })
  return [...lit]
    .map(material => ({ name: material.name, units: lights + samplersOf(material).size }))
    .reduce((a, b) => (b.units > a.units ? b : a))
}

test.each(ids)('no material of %s needs more texture units than a graphics card has', id => {
  const map = mapOf(id)
  const { name, units } = mostUnits(
    (map.kind === 'interieur' ? buildInterior(map) : buildExterior(map)).group,
  )
  expect(units, name).toBeLessThanOrEqual(UNITS)
})

test('nor on a map with a whole row of lit jeeps', () => {
  const map = mapOf('ext-essai')
  const jeeps = [0, 1, 2, 3, 4].map(i => ({ id: `j${i}`, type: 'prop', kind: 'jeep', x: 10 + 6 * i, y: 70 }))
  const { name, units } = mostUnits(buildExterior({ ...map, items: jeeps }).group)
  expect(units, name).toBeLessThanOrEqual(UNITS)
})
