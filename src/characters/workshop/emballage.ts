// How a person who was built in a worker crosses to the page: numbers and pictures are handed over without a
// copy, plain values are copied, and what follows from the sheet is left out and computed again on the page.
import { Box3, BufferAttribute, BufferGeometry, CanvasTexture, Sphere, Vector3 } from 'three'
import { type AnyCanvas, canvas2d, context2d } from '../../shared/canvas'
import { atlasLayout } from '../atlas'
import { restoreBodySegments } from '../body/body-segments'
import { standingRig } from '../body/carriage'
import { clearanceFromTables } from '../body/clearance'
import { garmentLayers } from '../body/garments'
import { PERSISTED_PART_FIELDS } from '../body/segment'
import { bodyTemplate } from '../body/template'
import { repaintTorso } from '../paint/paint'
import type {
  BuildOptions,
  CharacterBuild,
  CharacterSpec,
  ClearanceTables,
  HairCollision,
  HairJoints,
  InteriorData,
  PersistedPart,
  SegmentName,
} from '../types'
import { detailOf, textureSizeOf } from './detail'
import { hazmatHair } from './wear'

/** One person to build. */
export interface BuildRequest {
  id: number
  /** Prepared. */
  spec: CharacterSpec
  opts: Pick<BuildOptions, 'detail' | 'textureSize' | 'interieur'>
  /** The number on a hazmat suit. */
  badge: string
  /** Seed of a monster's skin. */
  monstre: number | null
}

export type BuildReply =
  | { pret: true }
  | { id: number; ok: false; err: string }
  | ({
      id: number
      ok: true
      /** Milliseconds of work. */
      ms: number
      /** The torso has soft edges, which every thread draws its own way: the page paints it again. */
      retouche: boolean
      /** The monster's skin is painted. */
      peau: boolean
    } & PackedBuild)

/** Vectors are `{ $v3 }`, lists of them `{ $v3a }`; all else is what it was. */
export type Packed = unknown

export interface PackedGeometry {
  attrs: [name: string, array: BufferAttribute['array'], itemSize: number, normalized: boolean][]
  index: BufferAttribute['array'] | null
  name: string
  groups: BufferGeometry['groups']
  drawRange: BufferGeometry['drawRange']
  userData: Packed
  /** Bounding box and sphere, where they were computed. */
  bb: number[] | null
  bs: number[] | null
}

export interface PackedTexture {
  bmp: ImageBitmap
  props: Record<string, unknown>
  userData: Packed
  /** State of the drawing context: painters go on where the worker's left off. */
  ctx: Record<string, unknown> & { transform: number[]; dash: number[] }
}

export interface PackedBuild {
  parts: Record<string, Packed>
  geo: PackedGeometry
  glass: PackedGeometry | null
  map: PackedTexture
  finishMap: PackedTexture | null
  hairJoints: Packed
  hairLength?: number
  hairCol: Packed | null
  clearance: ClearanceTables | null
  interieur: Packed | null
}

// ------------------------------------------------------------------------------------------- values

/** `path` names the place in the messages of what can't travel. */
export function packValue(value: unknown, path = ''): Packed {
  if (typeof value === 'function') throw new Error(`emballage : fonction en ${path}`)
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  if (value instanceof Vector3) return { $v3: value.toArray() }
  if (Array.isArray(value)) {
    if (value.every(isNumber)) return value
    if (!value.every(item => item instanceof Vector3)) {
      return value.map((item, i) => packValue(item, `${path}[${i}]`))
    }
    const flat = new Float64Array(3 * value.length)
    value.forEach((vector, i) => void vector.toArray(flat, 3 * i))
    return { $v3a: flat }
  }
  const prototype = Object.getPrototypeOf(value)
  if (prototype !== Object.prototype && prototype !== null) {
    throw new Error(`emballage : objet ${value.constructor?.name} en ${path}`)
  }
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, packValue(item, `${path}.${key}`)]),
  )
}

export function reviveValue(value: Packed): unknown {
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  if (Array.isArray(value)) return value.every(isNumber) ? value : value.map(reviveValue)
  if ('$v3' in value) return vectorAt(value.$v3 as number[])
  if ('$v3a' in value) {
    const flat = value.$v3a as Float64Array
    return Array.from({ length: flat.length / 3 }, (_, i) => vectorAt(flat, 3 * i))
  }
  const record: Record<string, unknown> = { ...value }
  for (const key in record) record[key] = reviveValue(record[key])
  return record
}

const isNumber = (item: unknown) => typeof item === 'number'

// ----------------------------------------------------------------------------------------- geometry

/** The geometry's arrays go on the transfer list, and are gone from here once the message is sent. */
export function packGeometry(geometry: BufferGeometry, transfer: Transferable[]): PackedGeometry {
  if (Object.keys(geometry.morphAttributes).length > 0) throw new Error('emballage : géométrie à morphoses')
  const { index, name, groups, drawRange, userData, boundingBox: box, boundingSphere: sphere } = geometry
  const attrs = Object.entries(geometry.attributes).map(([key, { array, itemSize, normalized }]) => {
    transfer.push(array.buffer as ArrayBuffer)
    return [key, array, itemSize, normalized] satisfies PackedGeometry['attrs'][number]
  })
  if (index) transfer.push(index.array.buffer as ArrayBuffer)
  return {
    attrs,
    index: index?.array ?? null,
    name,
    groups,
    drawRange: { ...drawRange },
    userData: packValue(userData),
    bb: box && [...box.min.toArray(), ...box.max.toArray()],
    bs: sphere && [...sphere.center.toArray(), sphere.radius],
  }
}

export function unpackGeometry(packed: PackedGeometry): BufferGeometry {
  const geometry = new BufferGeometry()
  geometry.name = packed.name
  for (const [key, array, itemSize, normalized] of packed.attrs) {
    geometry.setAttribute(key, new BufferAttribute(array, itemSize, normalized))
  }
  if (packed.index) geometry.setIndex(new BufferAttribute(packed.index, 1))
  for (const { start, count, materialIndex } of packed.groups) geometry.addGroup(start, count, materialIndex)
  Object.assign(geometry.drawRange, packed.drawRange)
  geometry.userData = reviveValue(packed.userData) as BufferGeometry['userData']
  const { bb, bs } = packed
  if (bb) {
    geometry.boundingBox = new Box3(vectorAt(bb), vectorAt(bb, 3))
  }
  if (bs) geometry.boundingSphere = new Sphere(vectorAt(bs), bs[3])
  return geometry
}

// ----------------------------------------------------------------------------------------- textures

const TEXTURE_SETTINGS = [
  'name',
  'flipY',
  'magFilter',
  'minFilter',
  'generateMipmaps',
  'colorSpace',
  'wrapS',
  'wrapT',
  'anisotropy',
  'format',
  'type',
  'premultiplyAlpha',
  'unpackAlignment',
  'mapping',
] as const satisfies readonly (keyof CanvasTexture)[]

const DRAWING_STATE = [
  'imageSmoothingEnabled',
  'imageSmoothingQuality',
  'globalAlpha',
  'globalCompositeOperation',
  'lineWidth',
  'lineCap',
  'lineJoin',
  'miterLimit',
  'lineDashOffset',
  'font',
  'textAlign',
  'textBaseline',
  'direction',
  'filter',
  'shadowBlur',
  'shadowColor',
  'shadowOffsetX',
  'shadowOffsetY',
] as const satisfies readonly (keyof CanvasRenderingContext2D)[]

const pick = (from: object, keys: readonly string[]) =>
  Object.fromEntries(keys.map(key => [key, (from as Record<string, unknown>)[key]]))

/** Takes the picture away: the canvas is empty afterwards. */
export function packCanvasTexture(texture: CanvasTexture, transfer: Transferable[]): PackedTexture {
  const canvas = texture.image as AnyCanvas as OffscreenCanvas
  const context = context2d(canvas)
  const { a, b, c, d, e, f } = context.getTransform()
  const colours = (['fillStyle', 'strokeStyle'] as const).filter(key => typeof context[key] === 'string')
  const ctx = {
    ...pick(context, [...DRAWING_STATE, ...colours]),
    transform: [a, b, c, d, e, f],
    dash: context.getLineDash(),
  }
  const userData = packValue(texture.userData)
  const bmp = canvas.transferToImageBitmap()
  transfer.push(bmp)
  // Or its megabyte goes on counting towards the worker's next full collection.
  canvas.width = 0
  return { bmp, props: pick(texture, TEXTURE_SETTINGS), userData, ctx }
}

export function unpackCanvasTexture({ bmp, props, userData, ctx: state }: PackedTexture): CanvasTexture {
  const { canvas, ctx } = canvas2d(bmp.width, bmp.height)
  ctx.drawImage(bmp, 0, 0)
  bmp.close()
  const { transform, dash, ...values } = state
  Object.assign(ctx, values)
  ctx.setTransform(...(transform as [number, number, number, number, number, number]))
  ctx.setLineDash(dash)
  const texture = new CanvasTexture(canvas)
  Object.assign(texture, props)
  texture.userData = reviveValue(userData) as CanvasTexture['userData']
  return texture
}

// -------------------------------------------------------------------------------------- whole people

/** `build` can't be used any more after this. */
export function packBuildResult(build: CharacterBuild): { msg: PackedBuild; transfer: Transferable[] } {
  const transfer: Transferable[] = []
  const parts: PackedBuild['parts'] = {}
  for (const [name, segment] of Object.entries(build.parts)) {
    const kept: Record<string, Packed> = {}
    for (const field of PERSISTED_PART_FIELDS) {
      let value: unknown = segment[field]
      if (value === undefined) continue
      // The page's own segment knows its region.
      if (field === 'paintInfo') value = { ...segment.paintInfo, region: null }
      kept[field] = packValue(value, `${name}.${field}`)
    }
    if (kept.meshPositions)
      transfer.push((kept.meshPositions as { $v3a: Float64Array }).$v3a.buffer as ArrayBuffer)
    parts[name] = kept
  }

  let hairCol: Packed | null = null
  if (build.hairCol) {
    const { radial, depth, neckRadial, ...plain } = build.hairCol
    hairCol = packValue(plain, 'hairCol')
  }
  const msg: PackedBuild = {
    parts,
    geo: packGeometry(build.geometry, transfer),
    glass: build.glass && packGeometry(build.glass, transfer),
    map: packCanvasTexture(build.map, transfer),
    finishMap: build.finishMap && packCanvasTexture(build.finishMap, transfer),
    hairJoints: packValue(build.hairJoints, 'hairJoints'),
    hairLength: build.hairLength,
    hairCol,
    clearance: hairCol ? (build.clearance?.tables ?? null) : null,
    interieur: build.interieur ? packValue(build.interieur, 'interieur') : null,
  }
  return { msg, transfer }
}

/** The build as the page would have made it, from a worker's answer and the sheet that was sent. */
export function rebuildCharacterBuild(
  reply: PackedBuild & { retouche: boolean },
  spec: CharacterSpec,
  options: BuildOptions,
  badge: string,
): CharacterBuild {
  const atlas = atlasLayout(textureSizeOf(options))
  const prof = bodyTemplate(spec.body.sex)
  const garments = garmentLayers(spec)
  const sheet = { spec, prof, garments, atlas, detail: detailOf(options) }
  const rig = standingRig(sheet)
  const saved = reviveValue(reply.parts) as Partial<Record<SegmentName, PersistedPart>>
  const parts = restoreBodySegments({ ...sheet, rig }, saved)

  let hairCol: HairCollision | null = null
  let clearance: CharacterBuild['clearance']
  if (reply.hairCol && reply.clearance) {
    const plain = reviveValue(reply.hairCol) as Omit<HairCollision, 'radial' | 'depth' | 'neckRadial'>
    const { neck: axis, back, side } = plain
    clearance = clearanceFromTables(reply.clearance, { axis, back, side })
    hairCol = {
      ...plain,
      radial: clearance.trunk,
      depth: clearance.trunkBack,
      neckRadial: clearance.neck,
    }
  }

  const geometry = unpackGeometry(reply.geo)
  const map = unpackCanvasTexture(reply.map)
  if (reply.retouche) {
    const { mats } = garments
    repaintTorso(map.image, { atlas, parts, mats, spec: hazmatHair(spec), badge, geometry })
  }
  return {
    spec,
    rig,
    parts,
    geometry,
    glass: reply.glass && unpackGeometry(reply.glass),
    map,
    finishMap: reply.finishMap && unpackCanvasTexture(reply.finishMap),
    hairJoints: reviveValue(reply.hairJoints) as HairJoints,
    hairLength: reply.hairLength,
    hairCol,
    clearance,
    interieur: reviveValue(reply.interieur) as InteriorData | null,
  }
}

/**
 * Not `fromArray`. Arrays from a worker hold their numbers boxed; three reads matrices through that same method, and
 * once it has seen both kinds the browser boxes every matrix of the page: garbage with each product, in every frame.
 */
function vectorAt(numbers: ArrayLike<number>, at = 0): Vector3 {
  return new Vector3(numbers[at], numbers[at + 1], numbers[at + 2])
}
