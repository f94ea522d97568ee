// Everything that Dada can pick up, for the inventory and the world builder: icons, models and pick-up markers.
// Each model is built or loaded once for the page and shared; who shows one clones it.

import {
  Box3,
  Euler,
  Group,
  LinearMipmapLinearFilter,
  type Material,
  type Mesh,
  MeshLambertMaterial,
  type MeshStandardMaterial,
  NearestFilter,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three'
import { buildRifle } from '../../armes/carabine'
import { buildShotgun } from '../../armes/fusil'
import { buildBeretta } from '../../armes/pistolet'
import { applyRetroSnap } from '../../world/render/snap'
import { ITEM_BUILDERS } from './builders'
import { recordingLamp } from './gear/recording-lamp'
import { type Given, referenceForKind, resolveItem, weaponReference } from './names'
import type { InventoryItemModel, ItemKey, ItemReference } from './types'

export { itemIcon, resolveItem, weaponIcon } from './names'

/** Metres: smaller things are enlarged, so that they are seen on the ground. */
const MARKER_MIN_SIZE = 0.2
const MARKER_GLOW = 0.3

/** Long guns are shown aslant, by `slant` radians, to fill the square showcase. */
const GUNS = new Map([
  ['pistol', { build: buildBeretta, slant: 0 }],
  ['shotgun', { build: buildShotgun, slant: 0.5 }],
  ['rifle', { build: buildRifle, slant: 0.5 }],
])

type Found = InventoryItemModel | null

const _built = new Map<ItemKey, InventoryItemModel>()
/** Null for a key that has failed: it is not tried again. */
const _models = new Map<ItemKey, Found>()
const _loads = new Map<ItemKey, Promise<Found>>()

/** The model at once, or its promise while its file loads. */
export function inventoryModel(name: Given, kind?: Given): InventoryItemModel | Promise<Found> {
  return inventoryModelNow(name, kind) ?? inventoryModelAsync(name, kind)
}

/** Null for a model file that has not arrived yet. A builder that fails gives way to its kind's generic model. */
export function inventoryModelNow(name: Given, kind?: Given): Found {
  const reference = resolveItem(name, kind)
  const model = modelForReference(reference)
  return model || !reference?.code ? model : modelForReference(referenceForKind(kind))
}

export async function inventoryModelAsync(name: Given, kind?: Given): Promise<Found> {
  return inventoryModelNow(name, kind) ?? loadItemModel(resolveItem(name, kind))
}

export function inventoryWeaponModel(id: Given): Promise<Found> {
  return loadItemModel(weaponReference(id))
}

/** Loads the model files that a map's pick-ups need, so that their markers are right from the start. */
export async function preloadItemModels(
  items: readonly { type: string; name?: string; kind?: string }[] = [],
): Promise<void> {
  const filed = items.filter(
    ({ type, name, kind }) => type === 'item' && resolveItem(name || kind, kind)?.url,
  )
  await Promise.all(filed.map(({ name, kind }) => inventoryModelAsync(name || kind, kind)))
}

/** The copy that glows and spins in the world. */
export function itemMarkerModel(model: Object3D): Group {
  const data: InventoryItemModel['userData'] = model.userData
  const size = data.taille ? Math.max(...data.taille) : MARKER_MIN_SIZE
  const copy = model.clone()
  copy.scale.multiplyScalar(Math.max(1, MARKER_MIN_SIZE / size))
  const glowing = (data.sol ??= new Map<Material, Material>())
  const glow = (material: Material) => {
    if (!glowing.has(material)) glowing.set(material, glowingCopy(material as MeshLambertMaterial))
    return glowing.get(material)!
  }
  for (const mesh of meshesOf(copy)) {
    mesh.castShadow = false
    swapMaterials(mesh, glow)
  }
  if (data.lampe) copy.add(recordingLamp(data.lampe))
  return new Group().add(copy)
}

function modelForReference(reference: ItemReference | null): Found {
  if (!reference) return null
  const { cle, code, arme } = reference
  if (_models.has(cle) || !(code || arme)) return _models.get(cle) ?? null
  let model: Found = null
  try {
    model = code ? buildItemModel(code) : weaponDisplayModel(arme)
  } catch (error) {
    console.warn(`objet 3D ${cle} : modèle en échec`, (error as Error).message)
  }
  return keep(model, reference)
}

/** Never fails: a file that can't be read gives null. */
export function loadItemModel(reference: ItemReference | null): Promise<Found> {
  if (!reference?.url || _models.has(reference.cle)) return Promise.resolve(modelForReference(reference))
  const { cle, url } = reference
  if (!_loads.has(cle))
    _loads.set(
      cle,
      readModelFile(cle, url).then(model => keep(model, reference)),
    )
  return _loads.get(cle)!
}

function buildItemModel(key: ItemKey): Found {
  const build = ITEM_BUILDERS.get(key)
  if (build && !_built.has(key)) _built.set(key, measured(build()))
  return _built.get(key) ?? null
}

function keep(model: Found, reference: ItemReference): Found {
  _models.set(reference.cle, stampItemModel(model, reference))
  return model
}

function stampItemModel(model: Found, { cle }: ItemReference): Found {
  if (!model) return null
  model.name = `objet3d:${cle}`
  return measured(model)
}

function measured(model: InventoryItemModel): InventoryItemModel {
  model.updateMatrixWorld(true)
  model.userData.taille ??= new Box3().setFromObject(model, true).getSize(new Vector3())
  return model
}

/** The gun that Dada fires, laid on its side. */
function weaponDisplayModel(id: Given): Found {
  const gun = GUNS.get(id ?? '')
  if (!gun) return null
  const { model } = gun.build()
  model.rotation.set(0, 0, Math.PI / 2)
  const group: InventoryItemModel = new Group().add(model)
  group.updateMatrixWorld(true)
  const box = new Box3().setFromObject(group, true)
  const centre = box.getCenter(new Vector3())
  model.position.sub(centre.setY(box.min.y))
  const view = new Quaternion().setFromEuler(new Euler(0, Math.PI / 2, gun.slant, 'ZYX'))
  group.userData.vue = view.multiply(model.quaternion.clone().invert())
  return group
}

async function readModelFile(key: ItemKey, url: string): Promise<Found> {
  try {
    const { GLTFLoader } = await import('three/addons/loaders/GLTFLoader.js')
    return normaliseGlbItem(await new GLTFLoader().loadAsync(url))
  } catch (error) {
    console.warn(`objet 3D ${key} illisible : forme provisoire à la place`, (error as Error).message)
    return null
  }
}

/** Gives a file's meshes the flat, hard-pixelled look of the items built in code. */
function normaliseGlbItem({ scene }: { scene: Group }): InventoryItemModel {
  for (const mesh of meshesOf(scene)) {
    const vertexColors = mesh.geometry.hasAttribute('color')
    swapMaterials(mesh, own => {
      const { map = null, name } = own as MeshStandardMaterial
      if (map)
        Object.assign(map, {
          magFilter: NearestFilter,
          minFilter: LinearMipmapLinearFilter,
          generateMipmaps: true,
        })
      own.dispose()
      return applyRetroSnap(new MeshLambertMaterial({ map, name, vertexColors, flatShading: true }))
    })
    mesh.receiveShadow = true
  }
  const { vue } = scene.userData
  const valid = Array.isArray(vue) && vue.length === 4 && vue.every(Number.isFinite)
  const model: InventoryItemModel = new Group().add(scene)
  model.userData.vue = valid ? new Quaternion().fromArray(vue) : new Quaternion()
  return model
}

function glowingCopy(material: MeshLambertMaterial): Material {
  const copy = applyRetroSnap(material.clone())
  if (!copy.emissive) return copy
  copy.emissive.set(material.map ? '#ffffff' : material.color)
  copy.emissiveMap = material.map
  copy.emissiveIntensity = MARKER_GLOW
  return copy
}

function meshesOf(root: Object3D): Mesh[] {
  return root.getObjectsByProperty('isMesh', true) as Mesh[]
}

function swapMaterials(mesh: Mesh, swap: (material: Material) => Material): void {
  mesh.material = Array.isArray(mesh.material) ? mesh.material.map(swap) : swap(mesh.material)
}
