/*
 * Checks the composed shader text and the program key of real three.js materials without a
 * graphics card: `compiler` calls a material's hook on the library's Lambert source, and `suite`
 * makes small patches whose code is easy to find in the result.
 */
import { MeshLambertMaterial, ShaderLib, type WebGLRenderer } from 'three'
import { expect, test } from 'vitest'
import { addPatch, copyPatches, OCCLUSION_PATCH, patchNames, removePatch, type Shader } from './patch'

/**
 * The hook rewrites the object it is handed, so a fresh one for each call keeps `ShaderLib`
 * unchanged; an empty renderer will do because no patch here reads it.
 */
function compiler(material: MeshLambertMaterial): Shader {
  const { vertexShader, fragmentShader } = ShaderLib.lambert
  const shader = { vertexShader, fragmentShader, uniforms: {} } as unknown as Shader
  material.onBeforeCompile(shader, {} as WebGLRenderer)
  return shader
}

const suite = (name: string, uniforms = {}) => ({
  name,
  uniforms,
  fragment: { declare: `float ${name};`, after: { color_fragment: `// ${name}` } },
})

test('patches follow their chunk in the order of the list, the snap always first', () => {
  const temps = { value: 3 }
  const material = new MeshLambertMaterial()
  addPatch(material, suite('boue', { temps }))
  addPatch(material, suite('pluie'))
  addPatch(material, suite('snap'))
  // The name is already on the material, so this patch is dropped with its 9, and the holder with
  // 3 stays bound.
  addPatch(material, suite('boue', { temps: { value: 9 } }))

  expect(material.customProgramCacheKey()).toBe('snap|boue|pluie')
  const { fragmentShader, uniforms } = compiler(material)
  expect(fragmentShader).toContain('#include <color_fragment>\n// snap\n// boue\n// pluie\n')
  expect(fragmentShader.indexOf('float boue;')).toBeLessThan(fragmentShader.indexOf('void main'))
  expect(uniforms.temps).toBe(temps)

  const copie = copyPatches(material, material.clone())
  expect(compiler(copie).fragmentShader).toBe(fragmentShader)
  removePatch(copie, 'boue')
  expect(patchNames(copie)).toEqual(['snap', 'pluie'])
  expect(material.customProgramCacheKey()).toBe('snap|boue|pluie')
})

test('a person has one program, whether he was thinned out before he got wet or after', () => {
  const cle = (...noms: string[]) =>
    noms
      .reduce((material, nom) => addPatch(material, suite(nom)), new MeshLambertMaterial())
      .customProgramCacheKey()
  // Each newcomer slips in ahead of a closing `occ`, so both sides give pale|mouille|film|occ.
  expect(cle('pale', OCCLUSION_PATCH, 'mouille', 'film')).toBe(
    cle('pale', 'mouille', 'film', OCCLUSION_PATCH),
  )
  expect(cle('mouille', 'pale')).not.toBe(cle('pale', 'mouille'))
})

test('a hook set by hand runs first and keeps its program apart', () => {
  const material = new MeshLambertMaterial()
  material.onBeforeCompile = shader => {
    shader.fragmentShader += '// main'
  }
  // Read before the first patch replaces the key function; by default three.js takes the key from
  // the hook's source text.
  const cle = material.customProgramCacheKey()
  addPatch(material, { name: 'fin', rewrite: s => void (s.fragmentShader += ' fin') })
  expect(material.customProgramCacheKey()).toBe(`${cle}|fin`)
  expect(compiler(material).fragmentShader).toMatch(/\/\/ main fin$/)
})
