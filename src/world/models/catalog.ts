// Which 3D model an item has: a file of the model catalogue, or one made in code by a family of props. Without
// either the caller draws its sketch. Also the render mode, and the cache of everything built in code.

import {
  Box3,
  Group,
  LinearMipmapLinearFilter,
  type Material,
  type Mesh,
  NearestFilter,
  type Object3D,
  type Texture,
  Vector3,
} from 'three'
import { writeStoredText } from '../../shared/storage'
import { FINAL_MODELS, SERVICES } from '../registre'
import { applyRetroSnap } from '../render/snap'
import type {
  BuiltModel,
  CatalogEntry,
  CatalogModel,
  MapDocument,
  ModelCatalogue,
  ModelInfo,
  ModelQuery,
} from '../types'

const MODE_KEY = 'vantorel.monde.rendu'

interface LoadedFile {
  root: Object3D
  size: Vector3
}

let _mode = storedMode()
let _catalogue: ModelCatalogue = { models: {} }
/** Null for a file that could not be read. */
const _files = new Map<string, LoadedFile | null>()
const _loading = new Map<string, Promise<LoadedFile | null>>()
const _built = new Map<string, BuiltModel>()

/** `final` is the game's look; anything else is the blockout. */
export function renderMode(): string {
  return _mode
}

export function setRenderMode(mode: string, store = false): string {
  _mode = mode === 'esquisse' ? 'esquisse' : 'final'
  if (store) writeStoredText(MODE_KEY, _mode)
  return _mode
}

/** Catalogue keys of an item, the one with its state first. */
export function catalogKeys(item: ModelQuery): string[] {
  const base = item.kind ? `${item.type}/${item.kind}` : item.type
  const state = item.condition || (item.etat !== 'intact' && item.etat)
  return state ? [`${base}:${state}`, base] : [base]
}

export function catalogModel(item: ModelQuery): CatalogModel | null {
  const keys = catalogKeys(item)
  if (_mode !== 'final') return fileModel(keys, false)
  return fileModel(keys, true) ?? finalCodeModel(keys, item.variant || 0) ?? fileModel(keys, false)
}

/** The code-built model of the first key that has one. */
export function finalCodeModel(keys: readonly string[], variant = 0): CatalogModel | null {
  const key = keys.find(k => k in FINAL_MODELS)
  if (!key) return null
  const build = FINAL_MODELS[key]
  const cacheKey = `final:${key}#${variant}`
  const { group, size } = cachedBuild(cacheKey, () => build({ variant }))
  if (hasFarForm(key) && !group.userData.lod) {
    group.userData.lod = cachedBuild(`${cacheKey}:loin`, () => build({ variant, lod: true })).group
  }
  return { root: group, size, entry: { key, scale: 1, offset: [0, 0, 0], rotY: 0 }, final: true }
}

/** Trees, and the fences that go round whole villages. */
function hasFarForm(key: string): boolean {
  return key.startsWith('tree/') || key === 'fence/muret de pierre' || key === 'fence/palissade'
}

/** Built once for each key and page, and shared by all who ask. */
export function cachedBuild(
  key: string,
  build: () => Object3D | { group: Object3D; info?: ModelInfo },
): BuiltModel {
  let entry = _built.get(key)
  if (!entry) {
    const made = build()
    const group = 'group' in made ? made.group : made
    const info = ('group' in made && made.info) || {}
    // whoever places the model finds there what it asks for
    if ('group' in made && made.info) group.userData.info ??= made.info
    group.updateMatrixWorld(true)
    entry = { group, info, size: new Box3().setFromObject(group).getSize(new Vector3()) }
    _built.set(key, entry)
  }
  return entry
}

/** A catalogue that is missing or unreadable counts as empty. */
export async function loadCatalog(): Promise<ModelCatalogue> {
  // the old one stays in use until then
  let next: ModelCatalogue = { models: {} }
  try {
    const answer = await fetch('monde/catalog.json', { cache: 'no-store' })
    const read = answer.ok ? await answer.json() : null
    if (read?.models) next = read
  } catch {
    // every item then has its code-built model or its sketch
  }
  _catalogue = next
  return _catalogue
}

/** Loads the catalogue and every model file that a map needs; never fails for a file. */
export async function preloadMapModels(map: MapDocument, extraKeys: readonly string[] = []): Promise<void> {
  await loadCatalog()
  const files = new Set<string>()
  for (const item of map.items) {
    const file = catalogKeys(item)
      .map(fileOf)
      .find(name => name)
    if (file) files.add(file)
  }
  for (const key of extraKeys) {
    const file = fileOf(key)
    if (file) files.add(file)
  }
  await Promise.all([
    ...[...files].map(loadModelFile),
    SERVICES.preloadItemModels(map.items.filter(item => item.type === 'item')).catch(error =>
      console.warn('Vue 3D : modèles des objets à ramasser absents', error),
    ),
  ])
}

/** Changes when a world that was built from the catalogue would now look different. */
export function catalogSignature(): string {
  return Object.entries(_catalogue.models)
    .filter(([, entry]) => entry.file)
    .map(([key, { file, scale = 1, rotY = 0, offset = [0, 0, 0], floors = '', length = '' }]) =>
      [`${key}=${file}`, _files.get(file!) ? 1 : 0, scale, rotY, offset.join(','), floors, length].join(':'),
    )
    .join('|')
}

export function catalogStats(): { entries: number; withFile: number; loaded: number } {
  const entries = Object.values(_catalogue.models)
  return {
    entries: entries.length,
    withFile: entries.filter(entry => entry.file).length,
    loaded: [..._files.values()].filter(file => file).length,
  }
}

function storedMode(): string {
  try {
    return new URLSearchParams(location.search).get('rendu') || localStorage.getItem(MODE_KEY) || 'final'
  } catch {
    return 'final'
  }
}

/** A file exported from code is one variant without lights or motion: it stands in only for a missing builder. */
function entryOf(key: string): Partial<CatalogEntry> | undefined {
  const entry = Object.hasOwn(_catalogue.models, key) ? _catalogue.models[key] : undefined
  return renderMode() === 'final' && entry?.source === 'code' && key in FINAL_MODELS ? undefined : entry
}

function fileOf(key: string): string | null | undefined {
  return entryOf(key)?.file
}

function fileModel(keys: readonly string[], codeOnly: boolean): CatalogModel | null {
  for (const key of keys) {
    const entry = entryOf(key)
    const loaded = entry?.file && (!codeOnly || entry.source === 'code') ? _files.get(entry.file) : null
    if (loaded) return { ...loaded, entry: { key, scale: 1, offset: [0, 0, 0], rotY: 0, ...entry } }
  }
  return null
}

function loadModelFile(file: string): Promise<LoadedFile | null> {
  const known = _files.get(file)
  if (known !== undefined) return Promise.resolve(known)
  let pending = _loading.get(file)
  if (!pending) {
    pending = readModelFile(file).then(loaded => {
      _files.set(file, loaded)
      _loading.delete(file)
      return loaded
    })
    _loading.set(file, pending)
  }
  return pending
}

async function readModelFile(file: string): Promise<LoadedFile | null> {
  try {
    const { GLTFLoader } = await import('three/addons/loaders/GLTFLoader.js')
    const { scene } = await new GLTFLoader().loadAsync(catalogFileUrl(file))
    return normaliseModel(scene)
  } catch (error) {
    const reason = error instanceof Error ? error.message : error
    console.warn(`Vue 3D : modèle ${file} illisible, forme faite en code à la place`, reason)
    return null
  }
}

function catalogFileUrl(file: string): string {
  return `./monde/${file.replace(/^\.\//, '').replace(/^assets\/monde\//, '')}`
}

/** Puts the origin under the middle of the model, and gives its materials the look of the rest. */
function normaliseModel(scene: Object3D): LoadedFile {
  const box = new Box3().setFromObject(scene)
  const centre = box.getCenter(new Vector3())
  scene.position.sub(new Vector3(centre.x, box.min.y, centre.z))
  const copies = new Map<Material, Material>()
  scene.traverse(object => {
    const mesh = object as Mesh
    if (!mesh.isMesh) return
    mesh.material = Array.isArray(mesh.material)
      ? mesh.material.map(material => pixelled(material, copies))
      : pixelled(mesh.material, copies)
  })
  const root = new Group().add(scene)
  root.updateMatrixWorld(true)
  return { root, size: box.getSize(new Vector3()) }
}

function pixelled(material: Material, copies: Map<Material, Material>): Material {
  let copy = copies.get(material) as (Material & { map?: Texture; emissiveMap?: Texture }) | undefined
  if (!copy) {
    copy = applyRetroSnap(material.clone())
    for (const texture of [copy.map, copy.emissiveMap]) {
      if (!texture) continue
      texture.magFilter = NearestFilter
      texture.minFilter = LinearMipmapLinearFilter
      texture.needsUpdate = true
    }
    copies.set(material, copy)
  }
  return copy
}
