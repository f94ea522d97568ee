// The mirrors of a built world. The builders call the hook, which finds puddles, open water and polished floors;
// from then on a pass ahead of each frame draws the scene into those that are near the viewer.

import {
  type Camera,
  Frustum,
  type Material,
  Matrix4,
  type Mesh,
  type Object3D,
  type PerspectiveCamera,
  type Scene,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { materialForKind } from '../../world/models/batch'
import type { FinalHooks, MapWorld } from '../../world/types'
import type { ReflectionApi, ReflectionStats, ReflectionUniforms } from '../types'
import { floorMirrorTarget, REFLECTION_SETTINGS, renderMirror, waterMirrorTarget } from './miroirs'
import { NearInstances } from './miroirs-instances'
import {
  patchFloorReflection,
  patchPuddleReflection,
  reflectionUniforms,
  reflectiveWaterMaterial,
} from './miroirs-surfaces'
import {
  FLOOR_MIRROR_GRID,
  groupMirrorPlanes,
  type MirrorPlane,
  type MirrorTile,
  mirrorTiles,
  pickMirrorHeight,
  waterMirrorTiles,
} from './miroirs-tuiles'
import { MirrorStage } from './reflets-rendu'
import { Curtain, SceneLists } from './reflets-scene'
import { FloorRooms, type MirroredRoom } from './reflets-sol'

/** Puddles and water that differ less in height share a mirror. */
const PLANE_MERGE_DISTANCE = 0.35

export const REFLECTION_PASSES: FinalHooks = { reflets }

type Kind = keyof ReflectionApi['uniforms']
type WaterMirror = MirrorPlane & { sets: ReflectionUniforms[] }

/**
 * One set for a scene, made together with the wrapper around its onBeforeRender, so that worlds
 * which share a scene share one wrapper. The weak keys let a dropped scene go.
 */
const sceneReflectionPasses = new WeakMap<Scene, Set<ReflectionApi>>()
const floorOwners = new WeakMap<Material, ReflectionApi>()

const _eye = new Vector3()
const _view = new Frustum()
const _matrix = new Matrix4()

function reflets(world: MapWorld): void {
  const surfaces: Record<Kind, Mesh[]> = {
    puddles: world.puddles ? [world.puddles.mesh] : [],
    water: [],
    floors: [],
  }
  world.group.traverse(object => {
    const mesh = object as Mesh
    // Found by identity with the shared water material, so this has to run before the constructor
    // of Reflections gives these meshes another one.
    if (mesh.material === materialForKind('water')) surfaces.water.push(mesh)
    else if (mesh.isMesh && mesh.userData.lustre) surfaces.floors.push(mesh)
  })
  if (!Object.values(surfaces).flat().length) return
  const api = new Reflections(world, surfaces)
  world.anims.push(elapsed => api.advance(elapsed))
  world.reflets = api
  // Not enumerable: custom data is copied as JSON, and this leads back to the group.
  Object.defineProperty(world.group.userData, 'reflets', { value: api, configurable: true })
}

/** Those that run ahead of each render of a scene. */
function passesOf(scene: Scene): Set<ReflectionApi> {
  const known = sceneReflectionPasses.get(scene)
  if (known) return known
  const passes = new Set<ReflectionApi>()
  sceneReflectionPasses.set(scene, passes)
  const before = scene.onBeforeRender
  // The hook that was there keeps working: it runs first, with the same arguments. Of these the
  // first is the renderer and the third the camera.
  scene.onBeforeRender = function (...picture) {
    before.apply(this, picture)
    for (const api of passes) {
      // A world taken out of the scene drops out here, which a Set allows while it is iterated.
      // `advance` puts it back once the world hangs in a scene again.
      if (api.alive(scene)) api.pass(picture[0], scene, picture[2])
      else passes.delete(api)
    }
  }
  return passes
}

class Reflections implements ReflectionApi {
  readonly stats: ReflectionStats = {
    frames: 0,
    ms: 0,
    calls: 0,
    tris: 0,
    mirrors: 0,
    y: [],
    size: [],
    sol: null,
  }
  readonly uniforms = {
    puddles: reflectionUniforms(),
    water: reflectionUniforms(),
    floors: reflectionUniforms(),
  }
  /**
   * Set by `advance` and cleared by `pass`, so that a second render without an advance between
   * reuses the images instead of drawing them again.
   */
  due = false
  private readonly sets = Object.values(this.uniforms)
  private readonly surfaces: Set<Object3D>
  private readonly tiles: Record<Kind, MirrorTile[]>
  private readonly polished: Material[]
  private readonly rooms: FloorRooms
  private readonly callbacks: Parameters<ReflectionApi['during']>[0][] = []
  private readonly curtain = new Curtain()
  /** Hides from the floor alone. */
  private readonly roomCurtain = new Curtain()
  /** Mean milliseconds of a pass. */
  private readonly cost = { water: 0, floors: 0 }
  private sorted: { lists: SceneLists; outdoors: NearInstances; indoors: NearInstances } | null = null
  private passes = 0
  /**
   * True while mirrors are drawn. Rendering the scene calls its onBeforeRender, which leads back
   * to `pass`; this stops it there, even if a callback has set `due` again.
   */
  private busy = false

  constructor(
    private readonly world: MapWorld,
    { puddles, water, floors }: Record<Kind, Mesh[]>,
  ) {
    const { uniforms } = this
    this.polished = [...new Set(floors.flatMap(mesh => mesh.material))]
    this.claimFloors()
    if (world.puddles) patchPuddleReflection(world.puddles.mesh.material, uniforms.puddles)
    const mirroring = water.length ? reflectiveWaterMaterial(uniforms.water) : []
    for (const mesh of water) mesh.material = mirroring
    // Meshes marked with userData.water get their tiles from the world, asked for as soon as one
    // is marked. The others are grouped from their own geometry.
    const ponds = water.filter(mesh => !mesh.userData.water)
    this.tiles = {
      puddles: groupMirrorPlanes(puddles, (mesh, vertex) => mesh.geometry.attributes.aWater.getX(vertex) > 0),
      water: [...(ponds.length < water.length ? waterMirrorTiles(world) : []), ...groupMirrorPlanes(ponds)],
      floors: mirrorTiles(floors),
    }
    this.rooms = new FloorRooms(world, this.tiles.floors)
    this.surfaces = new Set([...puddles, ...water, ...floors])
  }

  during(before: Parameters<ReflectionApi['during']>[0]): void {
    this.callbacks.push(before)
  }

  alive(scene: Scene): boolean {
    return this.root === scene
  }

  advance(elapsed: number): void {
    this.due = true
    this.claimFloors()
    for (const { uReflT } of this.sets) uReflT.value = elapsed
    const scene = this.root as Scene
    if (scene.isScene) passesOf(scene).add(this)
  }

  pass(renderer: WebGLRenderer, scene: Scene, camera: Camera): void {
    // These tests come before `due` is cleared: a render with an override material or an
    // orthographic camera leaves the mirrors to the next perspective one.
    if (this.busy || !this.due || scene.overrideMaterial || !('isPerspectiveCamera' in camera)) return
    this.due = false
    const { on, every, budget, sol } = REFLECTION_SETTINGS
    if (!on) for (const { uReflK } of this.sets) uReflK.value = 0
    // With `every` at 3, passes 3, 6 and 9 draw and those between keep their images. The lower
    // limit of 1 matters for 0, as a remainder by 0 is NaN and nothing would be drawn. While
    // switched off, the count stands still.
    if (!on || ++this.passes % Math.max(1, every) !== 0) return

    const start = performance.now()
    _eye.setFromMatrixPosition(camera.matrixWorld)
    _view.setFromProjectionMatrix(
      _matrix.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse),
    )
    // What costs too much keeps its image for two frames; water and floors then take turns.
    const odd = this.passes % 2 === 1
    // Over budget, water is drawn on odd passes and floors on even ones. A skipped kind doesn't go
    // through `planeOf`, so its strength isn't zeroed and the last image stays visible.
    const waters = this.cost.water > budget && !odd ? [] : this.waterMirrors()
    const floor = this.cost.floors > sol.budget && odd ? null : this.planeOf('floors', sol.far)
    if (!waters.length && !floor) return
    this.drawMirrors(renderer, scene, camera as PerspectiveCamera, waters, floor)

    const { stats, cost } = this
    stats.frames++
    stats.mirrors = stats.y.length
    stats.ms = Math.round((performance.now() - start) * 100) / 100
    const spender = floor ? 'floors' : 'water'
    // A running mean that moves a tenth of the way to the newest time: from 0, two passes of 10 ms
    // give 1 and then 1.9. One slow frame thus hardly upsets the turns.
    cost[spender] += (stats.ms - cost[spender]) * 0.1
  }

  /** Worlds share the materials of floors, and the map viewer comes back to a world that it has left. */
  private claimFloors(): void {
    for (const material of this.polished) {
      // Another world may have patched the material since; then it is patched again, or these
      // floors would read the uniforms of that world. `advance` repeats this check, which is one
      // lookup a material while nothing has changed.
      if (floorOwners.get(material) === this) continue
      floorOwners.set(material, this)
      patchFloorReflection(material, this.uniforms.floors)
    }
  }

  private get root(): Object3D {
    let root: Object3D = this.world.group
    while (root.parent) root = root.parent
    return root
  }

  /** Its surfaces show nothing until that plane is drawn. */
  private planeOf(kind: Kind, reach: number): MirrorPlane | null {
    this.uniforms[kind].uReflK.value = 0
    return pickMirrorHeight(this.tiles[kind], _eye, _view, reach, kind === 'floors')
  }

  private waterMirrors(): WaterMirror[] {
    const mirrors = (['puddles', 'water'] as const).flatMap(kind => {
      const plane = this.planeOf(kind, REFLECTION_SETTINGS.far)
      return plane ? { ...plane, sets: [this.uniforms[kind]] } : []
    })
    // Two planes close in height become one, at their mean weighted by `w`: heights 0 and 0.2 with
    // weights 3 and 1 give 0.05 and weight 4. Its image then goes to the uniforms of both kinds.
    // With one plane or none, `b` is undefined and the list stays as it is.
    const [a, b] = mirrors
    if (!b || Math.abs(a.y - b.y) >= PLANE_MERGE_DISTANCE) return mirrors
    const w = a.w + b.w
    return [
      { y: (a.y * a.w + b.y * b.w) / w, w, tiles: [...a.tiles, ...b.tiles], sets: [...a.sets, ...b.sets] },
    ]
  }

  private sortWorld(): NonNullable<Reflections['sorted']> {
    const { lod } = REFLECTION_SETTINGS
    if (this.sorted && !this.sorted.lists.stale(lod)) return this.sorted
    const lists = new SceneLists(this.world, this.surfaces, lod)
    // Somebody who comes, or a gun that falls, leaves the forest as it is: its proxies take several frames to make.
    if (this.sorted?.lists.hasSourcesOf(lists)) return Object.assign(this.sorted, { lists })
    // Reached on the first call or when the sources differ. The old proxies are disposed of before
    // their replacements are made.
    this.sorted?.outdoors.dispose()
    this.sorted?.indoors.dispose()
    const { puddles, water, floors } = this.tiles
    this.sorted = {
      lists,
      outdoors: new NearInstances(puddles.length + water.length ? lists.sources : []),
      indoors: new NearInstances(floors.length ? lists.sources : []),
    }
    return this.sorted
  }

  private drawMirrors(
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
    waters: WaterMirror[],
    floor: MirrorPlane | null,
  ): void {
    const { far, sol } = REFLECTION_SETTINGS
    const { stats, curtain } = this
    const { lists, outdoors, indoors } = this.sortWorld()
    const room = floor && this.rooms.choose(floor.tiles, _eye, lists.never)
    if (room) indoors.inside(room.id, room.shows)
    if (waters.length) outdoors.update(_eye, far)

    const stage = new MirrorStage(renderer, scene)
    const afterwards: ((() => void) | undefined)[] = []
    this.busy = true
    try {
      if (waters.length) lists.hideBeyond(curtain, _eye, far)
      lists.hide(curtain, scene)
      // A callback may return its undoing. The newest goes to the front, so they are undone in
      // reverse order, and if a later callback throws, those already collected still run.
      for (const before of this.callbacks) afterwards.unshift(before())
      stats.calls = stats.tris = stats.y.length = 0
      stats.sol = null
      scene.add(outdoors.root)
      for (const [i, { y, tiles, sets }] of waters.entries()) {
        renderMirror(waterMirrorTarget(i), renderer, camera, y, tiles)
        stage.draw(waterMirrorTarget(i), sets, far, stats)
      }
      if (!floor || !room) return
      scene.remove(outdoors.root).add(indoors.root)
      // Floors of several rooms can lie at one height and so in one plane; the mirror is narrowed
      // to the tiles of the chosen room.
      const tiles = floor.tiles.filter(tile => tile.room === room.id)
      renderMirror(floorMirrorTarget(), renderer, camera, floor.y, tiles, sol.res, FLOOR_MIRROR_GRID.minH)
      this.drawFloor(stage, scene, room, indoors.root)
    } finally {
      // Undone from the inside out: the room's curtain hid things last, the callbacks ran before
      // it, and the shared curtain came first. Removing a root that isn't in the scene does
      // nothing, so this works wherever the try stopped.
      stage.restore()
      scene.remove(outdoors.root, indoors.root)
      this.roomCurtain.lift()
      for (const after of afterwards) after?.()
      curtain.lift()
      this.busy = false
    }
  }

  private drawFloor(stage: MirrorStage, scene: Scene, room: MirroredRoom, proxies: Object3D): void {
    const { far, dim, gain } = REFLECTION_SETTINGS.sol
    const { floors } = this.uniforms
    this.stats.sol = this.rooms.hide(this.roomCurtain, room, scene, _eye, proxies)
    // Comes after the water mirrors, which use the same stage, so that they are drawn before it
    // takes effect.
    stage.lightFromBelow()
    stage.draw(floorMirrorTarget(), [floors], far, this.stats)
    floors.uReflRect.value.copy(room.rect)
    floors.uReflSol.value.set(dim, gain)
  }
}
