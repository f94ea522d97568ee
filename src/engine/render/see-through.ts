// Keeps Dada in view and out of his own way: what stands between him and the camera is thinned out, his head fades
// from his own sight, and his body leaves the picture while he looks through a scope.
import {
  type Bone,
  BufferAttribute,
  type BufferGeometry,
  type Camera,
  type Light,
  type Material,
  type Mesh,
  NormalBlending,
  type Object3D,
  type PerspectiveCamera,
  type Scene,
  type SkinnedMesh,
  Vector3,
  Vector4,
} from 'three'
import { FACE_LANDMARKS } from '../../characters/body/template'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { TERRAIN_MATERIAL } from '../../props/sol/peau'
import { meteorites } from '../../props/sol/terrain'
import { clamp, DEGREES, lerp, saturate, smoothstep } from '../../shared/maths'
import { addPatch, OCCLUSION_PATCH, patchOf, type ShaderPatch } from '../../shared/patch'
import { applyRetroSnapShared } from '../../world/render/snap'
import { standsOpen } from '../../world/scene/doors'
import type { MapWorld } from '../../world/types'
import type { FirstPersonHead, OcclusionUniforms } from '../types'
import {
  AS_ONE,
  BODIES,
  CROWNS,
  CUT,
  GONE,
  GONE_FROM,
  growthOf,
  isOfHouse,
  OCCLUSION_CONE,
} from './see-through-cut'

export const HEAD_BONES = ['head', 'hair.1', 'hair.2', 'lock.L', 'lock.R'].map(name => BONE_INDEX[name])
/** From the middle of the head to the skin between the eyes. */
const EYE_DEPTH = 0.55

/** Metres from the lens to the middle of a limb, within which it would look into him. */
const AT_LENS = 0.3
/** Seconds in which a thing leaves the picture whole. */
const FADE = 0.2
/**
 * The leaf of an open door does when it stands between the lens and Dada, who is so wide to both sides, or when it is `near`
 * the lens and takes up more than `cover` of the picture's width.
 */
const LEAF = { high: 2.6, near: 1.7, cover: 0.2, him: 0.35 }
/** The rock and its notches, and none of what it threw up. */
const METEORITE = /^final:meteor(:encoche)?$/

const THINNED = new Set(
  ['Standard', 'Physical', 'Lambert', 'Phong', 'Basic', 'Toon', 'Matcap'].map(kind => `Mesh${kind}Material`),
)

/**
 * Both devices let go of the same pixels: an ordered pattern of 4 × 4, worked out from the bits of their place. Direct3D
 * would fill a table of it anew for each pixel.
 */
const THRESHOLD = /* glsl */ `
#ifndef SEUIL_TRAME
#define SEUIL_TRAME
float seuilTrame() {
  ivec2 p = ivec2(gl_FragCoord.xy);
  int autre = p.x ^ p.y;
  int rang = (autre & 1) << 3 | (p.y & 1) << 2 | (autre & 2) | (p.y & 2) >> 1;
  return (float(rang) + 0.5) / 16.0;
}
#endif`

// ------------------------------------------------------------------------ what stands between him and the camera

const NEVER = new Vector3()
/** What goes at the lens. */
type AtLens = 'crowns' | 'plants' | 'bodies'

/** The ground behind him may lie higher than his feet: it stays. */
const NO_WALL = new Vector4(0, 0, 0, -1)

function wallsFor(
  { name }: Material,
  { uOccC, uOccD, house }: OcclusionUniforms,
): readonly [Vector4, Vector4] {
  if (name === TERRAIN_MATERIAL) return [NO_WALL, NO_WALL]
  return isOfHouse(name) ? house : [uOccC.value, uOccD.value]
}

const occlusionPatch = (
  uniforms: OcclusionUniforms,
  [behind, beside]: readonly [Vector4, Vector4],
  lens: Vector3,
): ShaderPatch => ({
  name: OCCLUSION_PATCH,
  // holders of the material's own, so that it can move to another set
  uniforms: {
    uOccA: { value: uniforms.uOccA.value },
    uOccB: { value: uniforms.uOccB.value },
    uOccC: { value: behind },
    uOccD: { value: beside },
    uOccF: { value: lens },
  },
  vertex: {
    declare: `varying vec3 vOcc;\nattribute float ${GONE};\nvarying float vGone;`,
    after: {
      project_vertex: /* glsl */ `
vec4 occ = vec4(transformed, 1.0);
#ifdef USE_BATCHING
occ = batchingMatrix * occ;
#endif
#ifdef USE_INSTANCING
occ = instanceMatrix * occ;
#endif
vOcc = (modelMatrix * occ).xyz;
vGone = max(0.0, ${GONE} - ${GONE_FROM.toFixed(1)});`,
    },
  },
  fragment: {
    declare: `varying vec3 vOcc;\nvarying float vGone;\nuniform vec4 uOccA;\nuniform vec4 uOccB;\nuniform vec4 uOccC;\nuniform vec4 uOccD;\nuniform vec3 uOccF;${THRESHOLD}`,
    after: { clipping_planes_fragment: CUT },
  },
})

export const occlusionUniforms = (): OcclusionUniforms => ({
  uOccA: { value: new Vector4() },
  // no way to anybody yet
  uOccB: { value: new Vector4(0, 0, 0, 0) },
  uOccC: { value: NO_WALL.clone() },
  uOccD: { value: NO_WALL.clone() },
  house: [NO_WALL.clone(), NO_WALL.clone()],
  crowns: new Vector3(0, 0, CROWNS.way),
  plants: new Vector3(CROWNS.low, 0, CROWNS.way),
  bodies: new Vector3(BODIES.near, 0, 0),
})

/** Thins a material by these uniforms, whatever thinned it before. */
export function patchOcclusion(
  material: Material,
  uniforms: OcclusionUniforms,
  kind: AtLens | null = growthOf(material.name),
): void {
  const lens = kind ? uniforms[kind] : NEVER
  const walls = wallsFor(material, uniforms)
  const own = patchOf(material, OCCLUSION_PATCH)?.uniforms
  if (!own) {
    addPatch(material, occlusionPatch(uniforms, walls, lens))
    return
  }
  own.uOccA.value = uniforms.uOccA.value
  own.uOccB.value = uniforms.uOccB.value
  own.uOccC.value = walls[0]
  own.uOccD.value = walls[1]
  own.uOccF.value = lens
}

export function isOpaque({ transparent, blending, depthWrite }: Material): boolean {
  return !transparent && blending === NormalBlending && depthWrite
}

/**
 * `followed` answers where Dada's feet are; `strength` 0 while nothing may be thinned, else 1, and `crowns` the same for
 * what grows: from his own eyes, too, a branch is all that he would see.
 */
export function installOcclusionDither(
  world: MapWorld,
  camera: Camera,
  followed: () => Vector3,
  strength: () => number,
  crowns = strength,
): OcclusionUniforms {
  const uniforms = occlusionUniforms()
  const { group, floors } = world
  const radius = floors.length ? OCCLUSION_CONE.inside : OCCLUSION_CONE.r
  const parents = [...new Set<Object3D>([group, ...floors.map(floor => floor.group)])]
  const known = new WeakSet<Material>()
  const met = new WeakSet<Object3D>()

  const takeMesh = (object: Object3D) => thin(object, uniforms, known, kindOf)

  let children = -1
  /** What was built or dropped since the last picture. */
  const takeNew = () => {
    let count = 0
    for (const parent of parents) count += parent.children.length
    if (count === children) return
    children = count
    for (const parent of parents) {
      for (const child of parent.children) {
        if (met.has(child)) continue
        met.add(child)
        child.traverse(takeMesh)
      }
    }
  }

  const look = () => {
    const { x, y, z } = followed()
    const eye = camera.position
    uniforms.uOccA.value.set(eye.x, eye.y, eye.z, radius)
    const [least, whole] = OCCLUSION_CONE.from
    const chest = y + OCCLUSION_CONE.chest
    const room = smoothstep(least, whole, Math.hypot(eye.x - x, eye.y - chest, eye.z - z))
    uniforms.uOccB.value.set(x, chest, z, OCCLUSION_CONE.k * room * strength())
    uniforms.crowns.x = Math.min(eye.distanceTo(followed()), CROWNS.most)
    uniforms.crowns.y = CROWNS.k * crowns()
    uniforms.plants.y = uniforms.crowns.y
    uniforms.bodies.y = BODIES.k * crowns()
  }

  group.traverse(takeMesh)
  takeNew()
  beforeDrawing(group, takeNew)
  const scene = sceneOf(group)
  if (scene) {
    scene.userData.avantCompilation ??= []
    scene.userData.avantCompilation.push(takeNew)
  }
  everySecond(world, look, () => group.traverse(takeMesh))
  return uniforms
}

/** `look` runs in each frame, and again before drawing: the camera moves after the world. */
function everySecond({ group, anims }: MapWorld, look: () => void, search: () => void): void {
  let since = 0
  anims.push((_time, step) => {
    since += step
    if (since > OCCLUSION_CONE.every) {
      since = 0
      search()
    }
    look()
  })
  beforeDrawing(group, look)
}

function beforeDrawing(object: Object3D, act: () => void): void {
  const scene = sceneOf(object)
  if (!scene) return
  const before = scene.onBeforeRender
  scene.onBeforeRender = function (...picture) {
    before.apply(this, picture)
    act()
  }
}

/** Of a thing that somebody wears or carries. */
interface Worn {
  /** Null for spectacles and the small lights on guns: what shines through can't be thinned. */
  mark: BufferAttribute | null
  casts: boolean
}

/** Somebody who is in the picture whole or not at all, with all that he wears and carries. */
export class WholeBody {
  private readonly known = new WeakSet<Material>()
  private readonly worn = new Map<Object3D, Worn>()
  private readonly met = new Set<Object3D>()
  private share = 0

  /** `shadow`: his stays when he goes. */
  constructor(
    private readonly parts: () => (Object3D | null | undefined)[],
    private readonly uniforms: OcclusionUniforms,
    private readonly shadow = false,
  ) {
    this.search()
  }

  /** For what he has taken since, and what he has put down. */
  search(): void {
    this.met.clear()
    for (const part of this.parts()) part?.traverse(this.take)
    for (const [thing, worn] of this.worn) {
      if (this.met.has(thing)) continue
      this.worn.delete(thing)
      this.show(thing, worn, 0)
    }
  }

  /** `share` of him goes. */
  fade(share: number): void {
    if (share === this.share) return
    this.share = share
    for (const [thing, worn] of this.worn) this.show(thing, worn, share)
  }

  private readonly take = (thing: Object3D) => {
    const { material, geometry, castShadow } = thing as Mesh
    if (!material) return
    this.met.add(thing)
    thin(thing, this.uniforms, this.known, () => 'bodies')
    const thinned = [material].flat().every(each => patchOf(each, OCCLUSION_PATCH))
    const mark = thinned ? markOf(geometry) : null
    const before = this.worn.get(thing)
    if (before?.mark === mark) return
    const worn = { mark, casts: before?.casts ?? castShadow }
    this.worn.set(thing, worn)
    if (mark || this.share) this.show(thing, worn, this.share)
  }

  private show(thing: Object3D, { mark, casts }: Worn, share: number): void {
    const hidden = share > 0.5
    if (mark) write(mark, GONE_FROM + AS_ONE + share)
    else thing.layers.mask = hidden ? 0 : 1
    if (casts && !this.shadow) thing.castShadow = !hidden
  }
}

/**
 * He is in the picture as he is, or not at all: with the lens in his coat one would see into a sleeve, and rifles without
 * a back. `fromEyes` answers whether he sees himself while the camera is in his eyes, and null while it isn't; `tell` hears
 * whether he is left out.
 */
export function hideAtLens(
  him: Object3D,
  world: MapWorld,
  { uOccA }: OcclusionUniforms,
  fromEyes: () => boolean | null,
  tell: (hidden: boolean) => void = () => {},
): void {
  const body = new WholeBody(() => [him], occlusionUniforms(), true)
  const bones: Object3D[] = []
  him.traverse(object => {
    if ((object as Bone).isBone) bones.push(object)
  })
  let hidden = false
  const look = () => {
    const { x, y, z } = uOccA.value
    _eye.set(x, y, z)
    const touches = (bone: Object3D) => _at.setFromMatrixPosition(bone.matrixWorld).distanceTo(_eye) < AT_LENS
    const hide = !(fromEyes() ?? !bones.some(touches))
    if (hide === hidden) return
    hidden = hide
    tell(hide)
    body.fade(Number(hide))
  }
  everySecond(world, look, () => body.search())
}

/** Where a thing's vertices say how far it has gone: others may have its material, but not its shape. */
function markOf(geometry: BufferGeometry): BufferAttribute {
  const known = geometry.getAttribute(GONE) as BufferAttribute | undefined
  if (known) return known
  const mark = new BufferAttribute(new Float32Array(geometry.attributes.position.count), 1)
  geometry.setAttribute(GONE, mark)
  return mark
}

function write(mark: BufferAttribute, value: number): void {
  mark.array.fill(value)
  mark.needsUpdate = true
}

/** A thing that leaves the picture whole. */
class Fading {
  private readonly marks: BufferAttribute[]
  private gone = 0

  constructor(meshes: readonly Mesh[]) {
    this.marks = meshes.map(({ geometry }) => markOf(geometry))
  }

  update(hide: boolean, step: number): void {
    const gone = saturate(this.gone + (hide ? step : -step) / FADE)
    if (gone === this.gone) return
    this.gone = gone
    for (const mark of this.marks) write(mark, gone && GONE_FROM + gone)
  }
}

function meshesOf(object: Object3D, wanted: (mesh: Mesh) => boolean = () => true): Mesh[] {
  const meshes: Mesh[] = []
  object.traverse(part => {
    if ((part as Mesh).isMesh && wanted(part as Mesh)) meshes.push(part as Mesh)
  })
  return meshes
}

/** With his back to the meteorite the camera gets among its bulges, and they would fill the picture. */
export function fadeMeteorite({ anims, group, map }: MapWorld, camera: PerspectiveCamera): void {
  const [rock] = meteorites(map)
  if (!rock) return
  const fading = new Fading(
    meshesOf(group, ({ material }) => METEORITE.test(([material].flat() as Material[])[0].name)),
  )
  anims.push((_time, step) => {
    _at.set(rock.x, camera.position.y, rock.z).sub(camera.position)
    const within = _at.length() < rock.radius
    fading.update(within && camera.getWorldDirection(_eye).dot(_at) < 0, step)
  })
}

/** The leaf of an open door would hide him, or stand beside the lens as a dark slab: it fades whole. */
export function fadeOpenLeaves(
  { anims, battants = [] }: MapWorld,
  camera: PerspectiveCamera,
  followed: () => Vector3,
): void {
  const leaves = battants.flatMap(({ y, w, leaves }) =>
    leaves.map(leaf => {
      const { pivot } = leaf
      return { leaf, pivot, y, width: w / leaves.length, fading: new Fading(meshesOf(pivot)) }
    }),
  )
  anims.push((_time, step) => {
    for (const { leaf, pivot, y, width, fading } of leaves) {
      const above = camera.position.y - y
      const open = standsOpen(leaf) && above > 0 && above < LEAF.high
      const hide =
        open && (hidesHim(pivot, width, camera, followed()) || coverOf(pivot, width, camera) > LEAF.cover)
      fading.update(hide, step)
    }
  })
}

/** Seen from above. A leaf hangs along its pivot's x axis. */
function hidesHim(
  { position, rotation }: Object3D,
  width: number,
  { position: eye }: Object3D,
  him: Vector3,
): boolean {
  const cos = Math.cos(rotation.y)
  const sin = Math.sin(rotation.y)
  const across = ({ x, z }: Vector3) => (x - position.x) * sin + (z - position.z) * cos
  const along = ({ x, z }: Vector3) => (x - position.x) * cos - (z - position.z) * sin
  const [a, b] = [across(eye), across(him)]
  if (a * b > 0 || a === b) return false
  const at = lerp(along(eye), along(him), a / (a - b))
  return at > -LEAF.him && at < width + LEAF.him
}

/** Share of the picture's width that a leaf takes up, if it is near. */
function coverOf({ position, rotation }: Object3D, width: number, camera: PerspectiveCamera): number {
  _at.set(Math.cos(rotation.y), 0, -Math.sin(rotation.y))
  _eye.subVectors(camera.position, position).setY(0)
  const nearest = clamp(_eye.dot(_at), 0, width)
  if (_eye.addScaledVector(_at, -nearest).length() > LEAF.near) return 0
  const half = Math.tan((camera.fov / 2) * DEGREES) * camera.aspect
  const [a, b] = [0, width].map(along => {
    _eye.copy(position).addScaledVector(_at, along).setY(camera.position.y)
    _eye.applyMatrix4(camera.matrixWorldInverse)
    return clamp(_eye.x / Math.max(0.01, -_eye.z), -half, half)
  })
  return Math.abs(a - b) / (2 * half)
}

const _at = new Vector3()
const _eye = new Vector3()

function thin(
  object: Object3D,
  uniforms: OcclusionUniforms,
  known: WeakSet<Material>,
  kindOf: (object: Object3D) => AtLens | undefined,
): void {
  const { isMesh, material } = object as Mesh
  if (!isMesh) return
  for (const each of [material].flat()) {
    if (!each || known.has(each) || !THINNED.has(each.type)) continue
    known.add(each)
    // An airlock's clear strips too: they would lie over the whole picture as milk.
    if (!isOpaque(each) && !object.userData.loose) continue
    patchOcclusion(applyRetroSnapShared(each), uniforms, kindOf(object))
  }
}

/** Cloth that hangs loose gives way to Dada, and lies over him as a bush does. Of all others their materials tell. */
function kindOf(object: Object3D): AtLens | undefined {
  let kind: AtLens | undefined = object.userData.loose ? 'plants' : undefined
  for (let at: Object3D | null = object; at; at = at.parent) {
    // Skin and clothes, and what hangs on a bone: hats, glasses, guns.
    if ((at as SkinnedMesh).isSkinnedMesh || (at as Bone).isBone) kind = 'bodies'
  }
  return kind
}

function sceneOf(object: Object3D): Scene | null {
  let top = object
  while (top.parent) top = top.parent
  return (top as Scene).isScene ? (top as Scene) : null
}

// -------------------------------------------------------------------------------------------- his own head and body

const headPatch = (uHideHead: { value: number }): ShaderPatch => ({
  name: 'fps',
  uniforms: { uHideHead },
  vertex: {
    declare: 'varying float vTete;',
    after: {
      begin_vertex: /* glsl */ `
vTete = 0.0;
#ifdef USE_SKINNING
${HEAD_BONES.map(bone => `if (abs(skinIndex.x - ${bone.toFixed(1)}) < 0.5) vTete = 1.0;`).join('\n')}
#endif`,
    },
  },
  fragment: {
    declare: `varying float vTete;\nuniform float uHideHead;${THRESHOLD}`,
  },
  rewrite: shader => {
    shader.fragmentShader = shader.fragmentShader.replace(
      /void main\(\) \{/,
      main => `${main}\nif (vTete > 0.5 && uHideHead > seuilTrame()) discard;`,
    )
  },
})

export function firstPersonHead({ mesh, glass, parts, skeleton, bones }: Character): FirstPersonHead {
  const hidden = { value: 0 }
  addPatch((mesh.userData.baseMaterial as Material | undefined) ?? mesh.material, headPatch(hidden))

  const { head } = parts
  const { eyeT } = FACE_LANDMARKS
  const between = head
    .center(eyeT)
    .addScaledVector(head.dir(0), EYE_DEPTH * head.skinR(eyeT, 0))
    .applyMatrix4(mesh.bindMatrix)
    .applyMatrix4(skeleton.boneInverses[skeleton.bones.indexOf(bones.head)])

  return {
    get amount() {
      return hidden.value
    },
    set(amount) {
      hidden.value = amount
      if (glass) glass.visible = amount < 0.5 && !glass.userData.off
    },
    eye: (out = new Vector3()) => out.copy(between).applyMatrix4(bones.head.matrixWorld),
  }
}

/** Takes an object out of every picture, its shadow too, without touching what shows or hides its parts. */
export function maskLayers(object: Object3D, hide: boolean): void {
  if (Boolean(object.userData.masque) === hide) return
  object.userData.masque = hide
  object.traverse(part => {
    if ((part as Light).isLight) return
    const { layers, userData } = part
    if (hide) {
      userData.calques = layers.mask
      layers.mask = 0
    } else if (userData.calques !== undefined) {
      layers.mask = userData.calques
      delete userData.calques
    }
  })
}
