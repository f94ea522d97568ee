// The one way to change a built-in material's shader: named patches, kept in a list for each material and
// composed into one `onBeforeCompile`. The program key is made of their names, so equal lists share a program.

import { type IUniform, Material, type WebGLProgramParametersWithUniforms, type WebGLRenderer } from 'three'

export type Shader = WebGLProgramParametersWithUniforms

export interface StagePatch {
  /** Declarations and functions, ahead of `main` (after the shader's `common` chunk). */
  declare?: string
  /** Code by the name of the chunk that it follows. */
  after?: Record<string, string>
  /** Code by the name of the chunk that it precedes. */
  before?: Record<string, string>
}

export interface ShaderPatch {
  /** Stands for the patch in the program key: one name, one text. What differs goes into uniforms. */
  name: string
  /** These very holders are bound: writing their `value` reaches the shader. */
  uniforms?: Record<string, IUniform>
  vertex?: StagePatch
  fragment?: StagePatch
  /** What insertions can't say; runs after all of them, in the order of the list. */
  rewrite?: (shader: Shader, renderer: WebGLRenderer) => void
}

/** The patch that stands first whenever it is on a material. */
export const SNAP_PATCH = 'snap'
/** The one that stands last: it comes sooner or later, and the order alone would make two programs. */
export const OCCLUSION_PATCH = 'occ'

const _listes = new WeakMap<Material, ShaderPatch[]>()
const _signales = new Set<string>()

/** Puts a patch on a material, behind those that it has. One that is on already stays as it is. */
export function addPatch<M extends Material>(material: M, patch: ShaderPatch): M {
  let liste = _listes.get(material)
  if (!liste) {
    liste = patch.name === SNAP_PATCH ? [] : ancienCrochet(material)
    _listes.set(material, liste)
    installer(material, liste)
  }
  if (liste.some(p => p.name === patch.name)) return material
  if (patch.name === SNAP_PATCH) liste.unshift(patch)
  else if (liste.at(-1)?.name === OCCLUSION_PATCH) liste.splice(-1, 0, patch)
  else liste.push(patch)
  material.needsUpdate = true
  return material
}

export function removePatch(material: Material, name: string): boolean {
  const liste = _listes.get(material)
  const i = liste ? liste.findIndex(p => p.name === name) : -1
  if (i < 0) return false
  liste!.splice(i, 1)
  material.needsUpdate = true
  return true
}

/** The patch of that name, with this material's own uniforms. */
export function patchOf(material: Material, name: string): ShaderPatch | undefined {
  return _listes.get(material)?.find(p => p.name === name)
}

export function patchNames(material: Material): string[] {
  return (_listes.get(material) ?? []).map(p => p.name)
}

/** `clone()` drops patches: this hands them on, uniforms included, to a copy. */
export function copyPatches<M extends Material>(from: Material, to: M): M {
  for (const patch of _listes.get(from) ?? []) addPatch(to, patch)
  return to
}

/** True while nobody has touched the material's shader. */
export function isUnpatched(material: Material): boolean {
  const liste = _listes.get(material)
  if (liste) return liste.length === 0
  const { onBeforeCompile, customProgramCacheKey } = Material.prototype
  return (
    material.onBeforeCompile === onBeforeCompile && material.customProgramCacheKey === customProgramCacheKey
  )
}

function installer(material: Material, liste: ShaderPatch[]): void {
  material.onBeforeCompile = (shader, renderer) => composer(liste, shader, renderer)
  material.customProgramCacheKey = () => liste.map(p => p.name).join('|')
}

/** A hook that came with the material runs ahead of the patches; the snap takes its place. */
function ancienCrochet(material: Material): ShaderPatch[] {
  if (material.onBeforeCompile === Material.prototype.onBeforeCompile) return []
  const hook = material.onBeforeCompile
  return [{ name: material.customProgramCacheKey(), rewrite: (s, r) => hook.call(material, s, r) }]
}

function composer(liste: ShaderPatch[], shader: Shader, renderer: WebGLRenderer): void {
  for (const patch of liste) Object.assign(shader.uniforms, patch.uniforms)
  shader.vertexShader = inserer(shader.vertexShader, liste, 'vertex')
  shader.fragmentShader = inserer(shader.fragmentShader, liste, 'fragment')
  for (const patch of liste) patch.rewrite?.(shader, renderer)
}

/** Code of several patches at one chunk follows in the order of the list. */
function inserer(source: string, liste: ShaderPatch[], etage: 'vertex' | 'fragment'): string {
  const avant = new Map<string, string>()
  const apres = new Map<string, string>()
  let tete = ''
  for (const patch of liste) {
    const { declare, before, after } = patch[etage] ?? {}
    if (declare) tete += `${declare}\n`
    for (const [table, codes] of [
      [avant, before],
      [apres, after],
    ] as const) {
      for (const [chunk, code] of Object.entries(codes ?? {})) {
        if (source.includes(`#include <${chunk}>`)) table.set(chunk, `${table.get(chunk) ?? ''}${code}\n`)
        else signaler(patch.name, chunk)
      }
    }
  }
  const texte = source.replace(/#include <(\w+)>/g, (include, chunk: string) => {
    const a = avant.get(chunk)
    const b = apres.get(chunk)
    return a || b ? `${a ?? ''}${include}\n${b ?? ''}` : include
  })
  if (!tete) return texte
  const commun = '#include <common>'
  return texte.includes(commun) ? texte.replace(commun, () => `${commun}\n${tete}`) : `${tete}${texte}`
}

/** The snap passes over things that have no projection of their own, such as sprites. */
function signaler(name: string, chunk: string): void {
  const cle = `${name} ${chunk}`
  if (name === SNAP_PATCH || _signales.has(cle)) return
  _signales.add(cle)
  console.warn(`Matériau : la retouche « ${name} » ne trouve pas « ${chunk} »`)
}
