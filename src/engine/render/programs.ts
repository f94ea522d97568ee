// Compiling shaders is what makes a game halt. Here materials are made alike, so that few programs serve them all, and
// those are compiled before play.
import {
  type BufferGeometry,
  type Camera,
  DataTexture,
  type InstancedMesh,
  Material,
  Matrix4,
  type Mesh,
  Object3D,
  Scene,
  SRGBColorSpace,
  type Texture,
  Vector3,
  type WebGLProgram,
  type WebGLRenderer,
} from 'three'
import { applyRetroSnapShared, isOnlySnapped } from '../../world/render/snap'
import { isOpaque, occlusionUniforms, patchOcclusion } from './see-through'
import { assignShadowDepthMaterials } from './shadow-materials'

export type Program = WebGLProgram & { isReady(): boolean }
/** Who is drawn with a material. */
type Use = readonly [geometry: BufferGeometry, object: Object3D]

const READY_CHECK_MS = 8

/** Leaves every colour as it is. */
export const WHITE_TEXTURE = new DataTexture(new Uint8Array([255, 255, 255, 255]), 1, 1)
WHITE_TEXTURE.name = 'blanc'
WHITE_TEXTURE.colorSpace = SRGBColorSpace
WHITE_TEXTURE.userData.blanc = true
WHITE_TEXTURE.needsUpdate = true

/** Maps that a material of a kind always has. */
const MAPS = new Map<string, readonly (keyof Maps)[]>([
  ['MeshStandardMaterial', ['map', 'emissiveMap', 'roughnessMap', 'metalnessMap']],
  ['MeshPhysicalMaterial', ['map', 'emissiveMap', 'roughnessMap', 'metalnessMap']],
  ['MeshLambertMaterial', ['map', 'emissiveMap']],
  ['MeshPhongMaterial', ['map', 'emissiveMap']],
  ['MeshBasicMaterial', ['map']],
  ['SpriteMaterial', ['map']],
])
interface Maps {
  map: Texture | null
  emissiveMap: Texture | null
  roughnessMap: Texture | null
  metalnessMap: Texture | null
}
type Fixable = Material & Partial<Maps> & { flatShading?: boolean; envMap?: Texture | null }

/** Strength 0 for good: these materials thin nothing, they only share the program of those that do. */
const IDLE = occlusionUniforms()

/** Starts compiling all that the scene lacks, and answers what that is. */
export function compileScene(renderer: WebGLRenderer, scene: Scene, camera: Camera): Program[] {
  prepareMaterials(scene)
  const programs = () => (renderer.info.programs ?? []) as Program[]
  const before = new Set(programs())

  const reflecting = new Map<Texture, Object3D>()
  scene.traverse(object => {
    for (const { envMap } of materialsOf(object)) {
      if (envMap && !reflecting.has(envMap)) reflecting.set(envMap, object)
    }
  })
  if (reflecting.size) {
    const first = new Scene()
    first.traverse = visit => reflecting.forEach(visit)
    renderer.compile(first, camera, scene)
  }
  renderer.compile(scene, camera)
  return programs().filter(program => !before.has(program))
}

export async function waitForPrograms(renderer: WebGLRenderer, programs: Program[]): Promise<void> {
  const waiting = () => {
    const held = renderer.info.programs as Program[] | null
    return programs.some(program => held?.includes(program) && !program.isReady())
  }
  while (waiting()) await new Promise(resolve => setTimeout(resolve, READY_CHECK_MS))
}

export function prepareMaterials(scene: Scene): void {
  installHooks()
  for (const before of (scene.userData.avantCompilation ?? []) as (() => void)[]) before()
  assignShadowDepthMaterials(scene)
  const uses = new Map<Fixable, Use[]>()
  scene.traverse(object => {
    const { geometry } = object as Mesh
    for (const material of materialsOf(object)) {
      if (_fixed.has(material)) continue
      const list = uses.get(material)
      if (list) list.push([geometry, object])
      else uses.set(material, [[geometry, object]])
    }
  })
  for (const [material, list] of uses) fixMaterial(material, list)
}

// ------------------------------------------------------------------------------------------------- one material

const _fixed = new WeakSet<Material>()
/** Lit materials that lost their flat shading, with the geometries that did without it. */
const _watched = new WeakMap<Material, WeakSet<BufferGeometry>>()

/** Once for each material. */
export function fixMaterial(material: Fixable, uses: readonly Use[]): void {
  if (_fixed.has(material)) return
  _fixed.add(material)
  const maps = MAPS.get(material.type)
  if (!maps) return
  let changed = false
  for (const map of maps) {
    if (material[map]) continue
    material[map] = WHITE_TEXTURE
    changed = true
  }

  const unlit = material.type === 'MeshBasicMaterial'
  // what an unlit material mirrors follows its faces: that one stays as it is
  const needless = unlit ? !material.envMap : uses.length > 0 && uses.every(use => hasFlatNormals(...use))
  if (material.flatShading && needless) {
    material.flatShading = false
    changed = true
    if (!unlit) _watched.set(material, new WeakSet(uses.map(([geometry]) => geometry)))
  }

  if (material.type !== 'SpriteMaterial') {
    applyRetroSnapShared(material)
    if (isOpaque(material) && isOnlySnapped(material)) patchOcclusion(material, IDLE)
  }
  if (changed) material.needsUpdate = true
}

const _face = new Vector3()
const _edge = new Vector3()
const _normal = new Vector3()
const _corners = [new Vector3(), new Vector3(), new Vector3()]
const _matrix = new Matrix4()
const _flat = new WeakMap<BufferGeometry, boolean>()

/** True when smooth shading gives this geometry the same picture as flat shading. */
export function hasFlatNormals(geometry: BufferGeometry | undefined, object: Object3D): boolean {
  if (!geometry || 'isSkinnedMesh' in object || (object as Mesh).morphTargetInfluences?.length) return false
  if (geometry.morphAttributes.position || isMirrored(object as InstancedMesh)) return false
  let flat = _flat.get(geometry)
  if (flat === undefined) _flat.set(geometry, (flat = measureFlatness(geometry)))
  return flat
}

function isMirrored(mesh: InstancedMesh): boolean {
  if (!mesh.isInstancedMesh) return false
  for (let i = 0; i < mesh.count; i++) {
    mesh.getMatrixAt(i, _matrix)
    if (_matrix.determinant() < 0) return true
  }
  return false
}

function measureFlatness({ attributes, index }: BufferGeometry): boolean {
  const { position, normal } = attributes
  if (position?.itemSize !== 3 || normal?.itemSize !== 3) return false
  const count = index?.count ?? position.count
  const [a, b, c] = _corners
  for (let i = 0; i + 2 < count; i += 3) {
    const at = (k: number) => index?.getX(i + k) ?? i + k
    for (let k = 0; k < 3; k++) _corners[k].fromBufferAttribute(position, at(k))
    _face.subVectors(b, a).cross(_edge.subVectors(c, a))
    const length = _face.length()
    if (length < 1e-12) continue
    for (let k = 0; k < 3; k++) {
      _normal.fromBufferAttribute(normal, at(k))
      const own = _normal.length()
      // written so that what is not a number counts as not flat
      if (!(own > 0 && _normal.dot(_face) >= 0.9999 * own * length)) return false
    }
  }
  return true
}

const _one: Fixable[] = []
const NONE: Fixable[] = []

/** Good until the next call. */
function materialsOf(object: Object3D): Fixable[] {
  const { material } = object as Mesh
  if (!material || !('isMesh' in object || 'isSprite' in object)) return NONE
  if (Array.isArray(material)) return material.filter(Boolean)
  _one[0] = material
  return _one
}

// ------------------------------------------------------------------------------- what appears while one plays

const NO_RENDER_HOOK = Material.prototype.onBeforeRender
const NO_SHADOW_HOOK = Object3D.prototype.onBeforeShadow

function installHooks(): void {
  if (Material.prototype.onBeforeRender === NO_RENDER_HOOK) Material.prototype.onBeforeRender = firstRenderFix
  if (Object3D.prototype.onBeforeShadow === NO_SHADOW_HOOK) Object3D.prototype.onBeforeShadow = dropShadowMap
}

function firstRenderFix(
  this: Material,
  _renderer: WebGLRenderer,
  _scene: Scene,
  _camera: Camera,
  geometry: BufferGeometry,
  object: Object3D,
): void {
  if (!_fixed.has(this)) fixMaterial(this, [[geometry, object]])
  const seen = _watched.get(this)
  if (!seen || seen.has(geometry)) return
  seen.add(geometry)
  if (hasFlatNormals(geometry, object)) return
  ;(this as Fixable).flatShading = true
  this.needsUpdate = true
  _watched.delete(this)
}

/** Without alpha testing, a shadow takes nothing from a colour map but a program of its own. */
const dropShadowMap: Object3D['onBeforeShadow'] = (...args) => {
  const depth = args[5] as Fixable
  if (depth.map && !(depth.alphaTest > 0)) depth.map = null
}
