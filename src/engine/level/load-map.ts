// Loads a map and builds it round Dada. What comes out is all that the rest of the engine, the creatures and the game
// know of the world: ground, collisions, rays, light, and its update once a frame.

import {
  AdditiveBlending,
  DoubleSide,
  type InstancedMesh,
  type Light,
  type Material,
  type Mesh,
  type Object3D,
  type PointLight,
  type Vector3,
} from 'three'
import { navGridOf } from '../../creatures/nav'
import { mod, TAU } from '../../shared/maths'
import { buildExterior } from '../../world/build'
import { checkMap } from '../../world/check-map'
import { buildInterior } from '../../world/interior'
import { preloadMapModels, setRenderMode } from '../../world/models/catalog'
import { TREE_SPECIES } from '../../world/models/figures'
import type { Viewport } from '../../world/render/viewport'
import { lightPreset } from '../../world/scene/light-presets'
import { installGpuPainter } from '../../world/textures/painter'
import type { MapDocument, MapWorld } from '../../world/types'
import { setObstacleFinder } from '../../wounds/blood/obstacles'
import { setGroundProvider } from '../../wounds/blood/pools'
import { setStairs } from '../../wounds/ragdoll/ragdoll-stairs'
import { installInstanceBuckets } from '../render/buckets'
import { cullInstances } from '../render/buckets-culling'
import { drawDecorByItem } from '../render/decor-pieces'
import { installFloorCulling } from '../render/floor-culling'
import { installRoomCulling } from '../render/room-culling'
import { installShadowCache } from '../render/shadow-cache'
import { assignShadowDepthMaterials } from '../render/shadow-materials'
import { scheduleShadows } from '../render/shadow-plan'
import type { WorldRuntime } from '../types'
import { vault } from './vault'
import { WorldGround } from './world-ground'
import { WorldLight } from './world-light'
import { seeThroughObjects, WorldSight } from './world-sight'

/** Frames after which new meshes get the shared materials of shadows. */
const NEW_MESHES_EVERY = 60

/** Once for each load of the page: going to another map loads the page again. */
export async function loadWorld(map: MapDocument, vp: Viewport): Promise<WorldRuntime> {
  installGpuPainter(vp.renderer)
  setRenderMode(new URLSearchParams(location.search).get('rendu') ?? 'final')
  await preloadMapModels(
    map,
    [...TREE_SPECIES.keys()].map(species => `tree/${species}`),
  )
  const world = enterWorld(map, vp)
  setGroundProvider(world.ground)
  setObstacleFinder(world.cast)
  setStairs(world.W.stairs)
  return world
}

export async function fetchMap(id: string): Promise<MapDocument> {
  const answer = await fetch(`./api/cartes/${encodeURIComponent(id)}`, { cache: 'no-store' }).catch(
    () => null,
  )
  if (!answer?.ok) throw new Error(`carte « ${id} » introuvable`)
  return checkMap(await answer.json().catch(() => null))
}

/** Builds a map on the stage, lights it, and makes ready what spares the renderer work. */
export function enterWorld(map: MapDocument, vp: Viewport): WorldRuntime {
  const { scene, camera, renderer, lights } = vp
  const inside = map.kind === 'interieur'
  const drawn = { ...map, items: map.items.filter(({ type }) => type !== 'note') }
  const W = inside ? buildInterior(drawn, { pieces: true }) : buildExterior(drawn)
  scene.add(W.group)
  vp.floor.visible = vp.spot.visible = vp.spotBulb.visible = false
  const light = new WorldLight(vp, lightPreset(map), inside)

  if (inside) {
    const lamps = shadowLamps(W)
    W.couches = installShadowCache(renderer, scene, W, [...lamps, lights.key])
  } else W.seaux = installInstanceBuckets(W)
  W.group.traverse(drawGlowOnce)
  freeze(W)
  // Or the scene would count as moved in every frame, and with it all that it holds.
  scene.matrixAutoUpdate = false

  const start = map.items.findLast(({ type }) => type === 'spawn')
  const ground = new WorldGround(W, start?.floor ?? null)
  const sight = new WorldSight(W, ground)
  if (!inside) drawDecorByItem(W)
  if (W.seaux) cullInstances(renderer, scene, camera, W, W.seaux)
  const followed = () => ground.followed?.() ?? null
  if (ground.several) W.etages = installFloorCulling(renderer, scene, camera, W, () => ground.floor)
  if (inside) W.vues = installRoomCulling(renderer, scene, camera, W, followed)

  let frame = 0
  const alone: Vector3[] = []
  const world: WorldRuntime = {
    W,
    map,
    spawn: {
      x: start?.x ?? W.size[0] / 2,
      z: start?.y ?? W.size[1] / 2,
      yaw: yawOf(start?.rot ?? 0),
    },
    get floor() {
      return ground.floor
    },
    set floor(id) {
      ground.floor = id
    },
    set follow(position: () => Vector3) {
      ground.followed = position
    },
    get chemins() {
      return navGridOf(W)
    },
    ground: (x, z, h) => ground.height(x, z, h),
    groundKind: (x, z) => ground.kindAt(x, z),
    groundName: (x, z) => ground.nameAt(x, z),
    floorAt: height => ground.floorAt(height),
    collide: (point, radius, tag) => ground.collide(point, radius, tag),
    vault: (position, velocity, moves) => vault(W.jumps, position, velocity, moves),
    cast: (ray, far, past) => sight.cast(ray, far, past),
    vue: (a, b, margin) => sight.vue(a, b, margin),
    voit: (a, b, margin) => sight.voit(a, b, margin),
    blockCamera: (from, to) => sight.blockCamera(from, to),
    transparent: () => seeThroughObjects(W),
    placeLights: point => light.place(point, ground.height(point.x, point.z)),

    update(elapsed, step) {
      W.camPos ??= camera.position
      for (const anim of W.anims) anim(elapsed, step)
      light.follow(camera, W)
      alone.length = 0
      const dada = followed()
      if (dada) alone.push(dada)
      const { far } = scene.fog as { far?: number }
      scheduleShadows(W, camera, far, world.movers?.() ?? alone)
      if (frame++ % NEW_MESHES_EVERY === 0) assignShadowDepthMaterials(W.group)
    },
  }
  return world
}

/** Map degrees to a yaw in (−π, π]: a spawn without a turn looks north. */
function yawOf(degrees: number): number {
  return Math.PI - mod((degrees / 360) * TAU, TAU)
}

function shadowLamps({ group }: MapWorld): PointLight[] {
  const lamps: PointLight[] = []
  group.traverse(object => {
    const lamp = object as PointLight & Light
    if (lamp.isPointLight && lamp.castShadow) lamps.push(lamp)
  })
  return lamps
}

/** Added light is the same from both sides, so back and front need no draw of their own. */
function drawGlowOnce(object: Object3D): void {
  for (const material of [(object as Mesh).material ?? []].flat() as Material[]) {
    const { transparent, side, blending, depthWrite } = material
    if (transparent && side === DoubleSide && blending === AdditiveBlending && !depthWrite) {
      material.forceSinglePass = true
    }
  }
}

/** What never moves is placed once, which also lets rays find it by its place. */
function freeze({ group, floors }: MapWorld): void {
  const still = (object: Object3D) =>
    object === group ||
    floors.some(floor => floor.group === object) ||
    ((object as InstancedMesh).isInstancedMesh && object.userData.ids) ||
    object.userData.fixe ||
    object.name === 'decor' ||
    object.name.startsWith('decor:')
  group.traverse(object => {
    if (!still(object)) return
    object.updateMatrix()
    object.matrixAutoUpdate = false
    object.matrixWorldNeedsUpdate = true
  })
  group.updateMatrixWorld(true)
}
