// What a polished floor shows: its own room's furniture and lamps and whoever stands there, but none of the small
// things that would cost a draw each and be lost in the blur.

import {
  Box3,
  type InstancedMesh,
  type Light,
  type Object3D,
  type Scene,
  type SkinnedMesh,
  Vector3,
  type Vector4,
} from 'three'
import { isEmissiveMaterial, MIRROR_THRESHOLDS } from '../../shared/reflets'
import type { MapWorld } from '../../world/types'
import type { ReflectionStats } from '../types'
import { REFLECTION_SETTINGS } from './miroirs'
import type { InstanceTest } from './miroirs-instances'
import { type MirrorTile, type RoomRect, roomMirrorRect, UNDER_FLOOR } from './miroirs-tuiles'
import { type Curtain, firstMaterial, holdsLight, ownBox } from './reflets-scene'

const NEVER_REFLECTED = new Set([
  'flammèches',
  "éclats d'impact",
  'empreintes',
  'cône de la lampe',
  'lueur de la lampe',
  'point laser',
  'ligaments',
  'ligaments rompus',
])
/** What wounds lay open, by its own name or its material's. */
const HIDDEN_ON_ACTORS = new Set(['squelette', 'parois des trous', 'organes', 'cerveau', 'os'])
const LASER_BEAM = 'faisceau laser'
/** Metres outside the room's box at which somebody still shows. */
const ACTOR_REACH = 1.5
/** Square metres: rooms that share more are one space. */
const OVERLAP = 0.5
const SCENE_DEPTH = 3

/** Of an object with all that hangs under it. */
interface Facts {
  box: Box3
  lit: boolean
  /** Holds a skinned mesh. */
  dyn: boolean
  /** Too small or too faint. */
  cut: boolean
  room: string | null
}

export interface MirroredRoom extends RoomRect {
  id: string
  hidden: Object3D[]
  actors: Object3D[]
  /** Which instances its proxies take. */
  shows: InstanceTest
}

const _at = new Vector3()

export class FloorRooms {
  private readonly rects = new Map<string, RoomRect>()
  private readonly facts = new Map<Object3D, Facts>()
  private objects = -1
  private room: MirroredRoom | null = null

  constructor(
    private readonly world: MapWorld,
    tiles: readonly MirrorTile[],
  ) {
    for (const tile of tiles)
      if (!this.rects.has(tile.room)) this.rects.set(tile.room, roomMirrorRect(world, tile))
  }

  /** The room that the eye is in, else the nearest of these tiles'. `never`: what is hidden anyway. */
  choose(tiles: readonly MirrorTile[], eye: Vector3, never: ReadonlySet<Object3D>): MirroredRoom {
    const { group } = this.world
    let objects = group.children.length
    for (const { children } of group.children) objects += children.length
    if (objects !== this.objects) {
      this.objects = objects
      this.room = null
      this.facts.clear()
      this.study(group)
    }
    const { room } =
      tiles.find(tile => holds(this.rects.get(tile.room)!.rect, eye)) ??
      tiles.reduce((a, b) => (b.box.distanceToPoint(eye) < a.box.distanceToPoint(eye) ? b : a))
    if (this.room?.id !== room) this.room = this.furnish(room, never)
    return this.room
  }

  /** `proxies` is a child of the scene too. */
  hide(
    curtain: Curtain,
    room: MirroredRoom,
    scene: Scene,
    eye: Vector3,
    proxies: Object3D,
  ): ReflectionStats['sol'] {
    for (const object of room.hidden) curtain.hide(object)
    let actors = 0
    for (const actor of room.actors) if (actor.visible && admitActor(curtain, actor, room, eye)) actors++
    for (const child of scene.children) {
      if (child !== this.world.group && child !== proxies) thinOut(curtain, child, room, eye, SCENE_DEPTH)
    }
    return { room: this.world.items.get(room.id)?.name || room.id, cut: room.hidden.length, actors }
  }

  private study(object: Object3D): Facts {
    const dyn = 'isSkinnedMesh' in object
    const box = dyn || 'isInstancedMesh' in object ? new Box3() : ownBox(object)
    const material = firstMaterial(object)
    const slight = !!material?.transparent || box.getSize(_at).length() < MIRROR_THRESHOLDS.small
    const { itemId } = object.userData
    const facts: Facts = {
      box,
      dyn,
      lit: !!(object as Light).isLight,
      cut: !object.children.length && !isEmissiveMaterial(material) && slight,
      room: this.world.items.get(itemId)?.type === 'room' ? itemId : null,
    }
    for (const child of object.children) {
      const under = this.study(child)
      box.union(under.box)
      facts.lit ||= under.lit
      facts.dyn ||= under.dyn
    }
    this.facts.set(object, facts)
    return facts
  }

  private furnish(id: string, never: ReadonlySet<Object3D>): MirroredRoom {
    const place = this.rects.get(id)!
    const room: MirroredRoom = { ...place, id, hidden: [], actors: [], shows: instancesOf(place) }
    const space = new Set([id, ...overlapping(this.world, place.rect)])
    const floor = place.box.min.y + UNDER_FLOOR + MIRROR_THRESHOLDS.flat
    const sort = (object: Object3D) => {
      const facts = this.facts.get(object)
      if (!facts || never.has(object)) return
      const { box, lit, dyn, cut } = facts
      const foreign = facts.room !== null && !space.has(facts.room)
      if (isActor(object)) {
        if (!lit) room.actors.push(object)
      } else if (!lit && !dyn && (cut || foreign || box.max.y < floor || !box.intersectsBox(place.box))) {
        room.hidden.push(object)
      } else object.children.forEach(sort)
    }
    this.world.group.children.forEach(sort)
    return room
  }
}

function holds(rect: Vector4, { x, z }: Vector3, margin = 0): boolean {
  return x >= rect.x - margin && z >= rect.y - margin && x <= rect.z + margin && z <= rect.w + margin
}

function overlapping({ polys }: MapWorld, rect: Vector4): string[] {
  return polys.flatMap(({ o, bb: [x0, z0, x1, z1] }) => {
    const w = Math.min(x1, rect.z) - Math.max(x0, rect.x)
    const d = Math.min(z1, rect.w) - Math.max(z0, rect.y)
    return o.type === 'room' && w > 0 && w * d > OVERLAP ? o.id : []
  })
}

/** Lamps always; else what is large enough and stands up from the floor, but no picture on a wall. */
function instancesOf({ y: floor, rect, box }: RoomRect): InstanceTest {
  const { small, flat, thin, hung } = MIRROR_THRESHOLDS
  return (place, scale, shape) => {
    if (!holds(rect, place, 0.3) || place.y < box.min.y || place.y > box.max.y) return false
    if (shape.glows) return true
    const picture = shape.thinnest * scale < thin && place.y + shape.bottom * scale > floor + hung
    return (
      !shape.transparent &&
      shape.radius * scale >= small &&
      place.y + shape.top * scale > floor + flat &&
      !picture
    )
  }
}

const isSkinned = (object: Object3D): object is SkinnedMesh => 'isSkinnedMesh' in object
const isActor = ({ children }: Object3D) => children.some(isSkinned)

/** True when he shows, and then without his insides. */
function admitActor(curtain: Curtain, actor: Object3D, room: RoomRect, eye: Vector3): boolean {
  _at.setFromMatrixPosition((actor.children.find(isSkinned)?.skeleton?.bones[0] ?? actor).matrixWorld)
  if (_at.distanceTo(eye) > REFLECTION_SETTINGS.sol.far || room.box.distanceToPoint(_at) > ACTOR_REACH) {
    curtain.hide(actor)
    return false
  }
  for (const child of actor.children) {
    if (HIDDEN_ON_ACTORS.has(child.name) || HIDDEN_ON_ACTORS.has(firstMaterial(child)?.name ?? ''))
      curtain.hide(child)
  }
  return true
}

/** For what the engine keeps in the scene, beside the world. */
function thinOut(curtain: Curtain, object: Object3D, room: RoomRect, eye: Vector3, depth: number): void {
  if (!object.visible || holdsLight(object)) return
  if (isFleeting(object)) curtain.hide(object)
  else if (isActor(object)) admitActor(curtain, object, room, eye)
  else if (depth > 0) for (const child of object.children) thinOut(curtain, child, room, eye, depth - 1)
}

function isFleeting(object: Object3D): boolean {
  if (NEVER_REFLECTED.has(object.name) || 'isSprite' in object || 'isPoints' in object) return true
  if ('isLine' in object) return object.name !== LASER_BEAM
  return 'isInstancedMesh' in object && (object as InstancedMesh).count === 0
}
