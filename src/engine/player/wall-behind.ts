// With his back to a wall Dada is to be seen all the same: the camera goes into the wall, and of the wall and all that
// lies behind it nothing is drawn. Things that stand behind him count as walls.
import { Quaternion, Ray, Vector3, type Vector4 } from 'three'
import { damp, saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Doorway } from '../../world/types'
import type { Engine, WorldCast } from '../types'
import { across, type CameraWalls, faceOf } from './camera-walls'

/**
 * Metres from his eyes to which it draws back. What hangs on the wall goes as well, as far as `trim`. Both sides of the
 * picture come out of the wall into his room, or the next would show: beside him he has so much of it, `wide` at most.
 * For a thing beside him, which would stand there as a dark slab, the camera comes no closer than `least`.
 */
const DRAWS_BACK = { far: 1.05, least: 0.8, trim: 0.08, wide: 8, rate: 8 }
/**
 * So close it looks past his head, `beside` it: from `near` on, and quite `over` metres closer. Where it doesn't get `well`
 * away from him, to the side and back together, it changes to the other shoulder if that is `better` by so much. From
 * farther away than `open` it doesn't glide there.
 */
const SHOULDER = {
  beside: 0.38,
  near: 1.25,
  over: 0.35,
  gap: 0.2,
  rate: 6,
  well: 1.35,
  better: 0.15,
  open: 1.6,
}
/** Metres from his eyes within which nothing stands behind him. */
const LEAST = 0.25
/** Half of his back's width, and metres from his eyes down to the middle of it. */
const BACK = 0.22
const CHEST = 0.5
/** Metres from his eyes to behind his back and what hangs on it. */
const CLEAR = 0.45
/** Metres from its place behind him at which the camera has come back there. */
const ARRIVED = 0.01
/** Metres by which a thing stands before the wall behind it. */
const DEEP = 0.15
/** Two hits are one wall when they face the same way, and lie in one plane. */
const SAME = { way: 0.98, plane: 0.1 }
/** Metres behind him in which one looks for walls. */
const FAR = DRAWS_BACK.far + BACK
/** Metres before a wall at which one looks along it. */
const ALONG = 0.1
/** Metres from the middle of a house's wall to what hangs on it. */
const HALF = 0.2

interface Wall {
  /** Level, and towards him. */
  normal: Vector3
  /** Metres along it from which on his room is. */
  from: number
  /** A thing before the house's walls, which stay. */
  thing: boolean
}

const newWall = (): Wall => ({ normal: new Vector3(), from: 0, thing: false })

export class WallBehind {
  /** The wall, and in a corner the next. */
  private readonly walls: readonly Wall[] = [newWall(), newWall()]
  private found = 0
  /** The house's own wall, behind whatever stands before it. */
  private readonly house = newWall()
  /** 1 over his right shoulder, −1 over his left; and how far it looks past it: not at all in the open. */
  private shoulder = 1
  private near = 0
  /** It does, or is still on its way back. */
  private past = false
  /** Metres from his eyes to the camera. */
  private back = 0
  private aside = 0
  /** Metres from his eyes that it keeps even if a side of the picture shows the next room. */
  private least = 0
  /** The picture's way towards the camera, and its right. */
  private readonly way = new Vector3()
  private readonly side = new Vector3()
  /** Where one looks into his room: its lamps count, and not those of the next, where the camera may be. */
  private readonly window = new Vector3()

  constructor(private readonly engine: Engine) {}

  /** With the camera where the walls have left it, and what has stopped it. */
  drawBack(eyes: Vector3, { stop, doorway, inDoorway }: CameraWalls, cut: boolean, step: number): void {
    const { vp, world, state } = this.engine
    const { position, quaternion } = vp.camera
    this.found = 0
    // From the open it leaps in with the wall: gliding on from there it would pass through his hat.
    const leaps = cut || (!this.past && this.back > SHOULDER.open)
    const near = saturate((SHOULDER.near - position.distanceTo(eyes)) / SHOULDER.over)
    this.near = world && state.fpK < 1 ? near : 0
    this.past = this.near > 0 || (this.past && !cut && !!world && state.fpK < 1)
    this.least = inDoorway ? DRAWS_BACK.least : 0
    const { way, side } = this
    way.set(0, 0, 1).applyQuaternion(quaternion)
    side.set(1, 0, 0).applyQuaternion(quaternion)
    const here = _here.copy(position)
    let goal = _goal.set(_v.subVectors(here, eyes).dot(side), _v.dot(way), 0)
    if (!this.past) {
      this.shoulder = 1
      this.aside = goal.x
      // Who was put elsewhere has his eyes there from the next frame on.
      this.back = cut ? 2 * SHOULDER.open : goal.y
      return
    }
    if (this.near) {
      this.found = doorway ? this.findDoorway(eyes, doorway, inDoorway) : this.find(eyes, here, stop)
      goal = this.over(this.shoulder, eyes, here, _goal)
    } else if (Math.abs(goal.x - this.aside) < ARRIVED) this.past = false
    if (this.found && goal.z < SHOULDER.well) {
      const other = this.over(-this.shoulder, eyes, here, _other)
      if (other.z > goal.z + SHOULDER.better) {
        this.shoulder = -this.shoulder
        goal = other
      }
    }
    this.aside += (goal.x - this.aside) * (leaps ? 1 : damp(SHOULDER.rate, step))
    this.back += (goal.y - this.back) * (leaps || goal.y < this.back ? 1 : damp(DRAWS_BACK.rate, step))
    const from = _v.subVectors(here, eyes)
    const behind = from.dot(way)
    this.back = Math.max(behind, this.back)
    position
      .copy(here)
      .addScaledVector(side, this.aside - from.dot(side))
      .addScaledVector(way, this.back - behind)
  }

  /** Once the camera is where this frame shows it, and unless it stands free there: from before a wall one sees it. */
  leaveOut(blocked: boolean): void {
    const { vp, state, world } = this.engine
    const { camera } = vp
    if (world) world.W.lookout = undefined
    const high = Math.tan((camera.fov * Math.PI) / 360)
    for (let i = 0; i < 2; i++) {
      const wall = !blocked || state.view || i >= this.found ? null : this.walls[i]
      const within = putInto(state.thinning?.[i ? 'uOccD' : 'uOccC'].value, wall, camera.position)
      const house = wall?.thing ? (i ? null : this.house) : wall
      putInto(state.thinning?.house[i], house, camera.position)
      if (!wall || within <= 0) continue
      const { normal } = wall
      if (world)
        world.W.lookout = this.window
          .copy(world.W.lookout ?? camera.position)
          .addScaledVector(normal, within + ALONG)
      // Panes and smoke can't be thinned: they end where the first ray comes out of the wall.
      const { x, y, z } = _v.copy(normal).applyQuaternion(_turn.copy(camera.quaternion).invert())
      const out = (0.95 * within) / (high * (camera.aspect * Math.abs(x) + Math.abs(y)) - z)
      const near = Math.min(out, this.back - CLEAR, wall.thing ? this.wallsFrom() : Infinity)
      if (near <= camera.near) continue
      camera.near = near
      camera.updateProjectionMatrix()
    }
  }

  /** Metres before the lens from which a house's walls are to be seen, at the picture's sides. */
  private wallsFrom(): number {
    const { vp, world } = this.engine
    if (!world?.floor) return Infinity
    const { position, fov, aspect } = vp.camera
    const { x, z } = position
    const half = Math.tan((fov * Math.PI) / 360) * aspect
    let least = 1
    for (let sign = -1; sign < 2; sign += 2) {
      const to = _v
        .copy(this.side)
        .multiplyScalar(sign * half)
        .sub(this.way)
        .add(position)
      const far = world.W.obstacles.cast(x, z, to.x, to.z, world.floor)
      if (far < 1) least = Math.min(least, far - HALF / half)
    }
    return least
  }

  // -------------------------------------------------------------------------------------------- where it may go

  /**
   * Where it gets to past that shoulder: metres to the right of his eyes and behind them, and how good that is. Moves the
   * camera about.
   */
  private over(shoulder: number, eyes: Vector3, here: Vector3, out: Vector3): Vector3 {
    const { vp, world } = this.engine
    const { side } = this
    const at = _v.subVectors(here, eyes).dot(side)
    let aside = this.near * (SHOULDER.beside * shoulder - at)
    const sign = Math.sign(aside)
    const free = world!.blockCamera(here, _v.copy(here).addScaledVector(side, aside + sign * SHOULDER.gap))
    if (free !== null) aside = sign * Math.max(0, free - SHOULDER.gap)
    const { position } = vp.camera
    position.copy(here).addScaledVector(side, aside)
    position.addScaledVector(this.way, this.room(eyes))
    const from = _v.subVectors(position, eyes)
    return out.set(at + aside, from.dot(this.way), from.length() + Math.abs(at + aside))
  }

  /** How far back it may go from where it is. */
  private room(eyes: Vector3): number {
    const from = _v.subVectors(this.engine.vp.camera.position, eyes)
    const behind = from.dot(this.way)
    const beside = from.lengthSq() - behind ** 2
    const until = (far: number) => Math.sqrt(Math.max(0, far ** 2 - beside)) - behind
    let walls = until(DRAWS_BACK.far)
    let things = walls
    for (let i = 0; i < this.found; i++) {
      walls = Math.min(walls, this.depth(this.walls[i], eyes, false))
      things = Math.min(things, this.depth(this.walls[i], eyes, true))
    }
    return Math.max(0, until(this.least), Math.min(walls, Math.max(things, until(DRAWS_BACK.least))))
  }

  /** The same for one wall, with the next walls beside him, or all that stands there. */
  private depth({ normal, from }: Wall, eyes: Vector3, things: boolean): number {
    const { vp, world } = this.engine
    const { position, fov, aspect } = vp.camera
    const half = Math.tan((fov * Math.PI) / 360) * aspect
    const straight = -normal.dot(this.way)
    const within = from - normal.dot(position)
    const along = _along.crossVectors(UP, normal)
    const foot = _foot.copy(eyes).addScaledVector(normal, from + ALONG - normal.dot(eyes))
    const before = -within / straight
    let most = Infinity
    for (let sign = -1; sign < 2; sign += 2) {
      const ray = _v
        .copy(this.side)
        .multiplyScalar(sign * half)
        .sub(this.way)
      const opens = normal.dot(ray)
      // That side of the picture never comes out of the wall.
      if (opens < 0.001) return before
      // It comes out `at` metres along the wall, and for each metre that the camera goes back, so much farther.
      const slope = ray.dot(along) / opens
      const at = _look.subVectors(position, eyes).dot(along) + within * slope
      const farther = this.way.dot(along) + straight * slope
      const out = Math.sign(farther)
      _look.copy(foot).addScaledVector(along, out * DRAWS_BACK.wide)
      const room = things
        ? (world!.blockCamera(foot, _look) ?? DRAWS_BACK.wide)
        : DRAWS_BACK.wide * world!.W.obstacles.cast(foot.x, foot.z, _look.x, _look.z, world!.floor ?? '*')
      most = Math.min(most, Math.max(before, (out * room - at) / farther))
    }
    return most
  }

  // ------------------------------------------------------------------------------------------ what is behind him

  /** The wall of a doorway that he has come through; who stands `within` it has its posts beside him. */
  private findDoorway(eyes: Vector3, doorway: Doorway, within: boolean): number {
    const [wall] = this.walls
    const { normal } = wall
    let before = CLEAR
    if (within) normal.copy(this.way).setY(0).normalize().negate()
    else {
      const away = across(doorway, eyes)
      normal.set(doorway.n[0], 0, doorway.n[1]).multiplyScalar(Math.sign(away))
      before = Math.max(before, Math.abs(away) - faceOf(doorway))
    }
    before -= DRAWS_BACK.trim
    wall.from = normal.dot(eyes) - before
    wall.thing = false
    return within ? 1 : this.corner(eyes, before)
  }

  /** Answers how many walls there are; they have left the camera `here`, and it is stopped at `stop`. */
  private find(eyes: Vector3, here: Vector3, stop: Vector3 | null): number {
    const { way } = this
    const middle = this.look(eyes, 0)
    const right = this.look(eyes, BACK)
    const left = this.look(eyes, -BACK)
    const nearest = closest(closest(middle, right), left)
    const [wall] = this.walls
    const { normal } = wall
    if (!nearest) return this.acrossTheView(eyes, here, stop)
    const flat = isOne(left, right) || isOne(left, middle) ? left : isOne(middle, right) ? right : null
    // Bottles and bars face anywhere: then it is the line from one to the next.
    if (!flat && left && right && Math.abs(left.distance - right.distance) < 4 * BACK)
      normal.subVectors(right.point, left.point).cross(UP)
    else normal.copy((flat ?? nearest).normal)
    if (!stand(normal, way)) return this.acrossTheView(eyes, here, stop)
    wall.from = normal.dot((flat ?? nearest).point)
    reachOut(wall, middle)
    reachOut(wall, right)
    reachOut(wall, left)
    reachOut(wall, this.look(eyes, 0, CHEST))
    // Not every ray meets the wires of a fence. In a house it may be the wall beside him that stops the camera.
    if (stop && !(flat && this.engine.world!.floor)) wall.from = Math.max(wall.from, normal.dot(stop))
    this.findHouse(eyes)
    wall.thing = this.wallAt(eyes) > nearest.distance + LEAST + DEEP
    if (wall.thing) {
      // What stands on a shelf would hang in the air: there all goes, up to his back.
      normal.copy(way).setY(0).normalize().negate()
      wall.from = normal.dot(eyes) - CLEAR
    } else if (this.engine.world!.floor && this.house.normal.dot(normal) > SAME.way) {
      // A window's pane lies deep in the wall.
      wall.from = Math.max(wall.from, this.house.from - DRAWS_BACK.trim)
    }
    wall.from += DRAWS_BACK.trim
    return this.corner(eyes, normal.dot(eyes) - wall.from)
  }

  /** Looks along the wall that he stands so far `before`, to where the camera goes. */
  private corner(eyes: Vector3, before: number): number {
    const { way } = this
    const [{ normal }, next] = this.walls
    const { origin, direction } = _ray
    origin.copy(eyes).addScaledVector(normal, ALONG - before)
    direction.copy(way).addScaledVector(normal, -normal.dot(way)).setY(0)
    const far = direction.length() * DRAWS_BACK.far
    if (far < BACK) return 1
    direction.normalize()
    const corner = this.engine.world!.cast(_ray, far + BACK, true)
    if (!corner || corner.surface === 'feuillage' || !stand(next.normal.copy(corner.normal), way)) return 1
    next.from = next.normal.dot(corner.point)
    // One that ends before the camera is no wall of his room.
    if (next.normal.dot(this.engine.vp.camera.position) < next.from) return 1
    next.from += DRAWS_BACK.trim
    next.thing = !this.engine.world!.W.floors?.some(({ walls }) => walls === corner.object?.parent)
    return 2
  }

  /** Metres to the wall of the house behind him, as far as one looks for it. */
  private wallAt(eyes: Vector3, aside = 0): number {
    const { W, floor } = this.engine.world!
    const from = _foot.copy(eyes).addScaledVector(this.side, aside)
    const to = _v.copy(from).addScaledVector(this.way, FAR)
    return FAR * W.obstacles.cast(from.x, from.z, to.x, to.z, floor ?? '*')
  }

  /** Through where the house's wall is met to the left of him, and to the right; across the view where it ends between. */
  private findHouse(eyes: Vector3): void {
    const { house, way, side } = this
    const left = this.wallAt(eyes, -BACK)
    const right = this.wallAt(eyes, BACK)
    const nearest = Math.min(left, right)
    const { normal } = house
    normal.copy(side)
    if (Math.max(left, right) < FAR) normal.multiplyScalar(2 * BACK).addScaledVector(way, right - left)
    normal.cross(UP)
    const isThere = nearest < FAR && stand(normal, way)
    const met = _v
      .copy(eyes)
      .addScaledVector(side, left < right ? -BACK : BACK)
      .addScaledVector(way, nearest)
    house.from = isThere ? normal.dot(met) + HALF : -Infinity
  }

  /** Beside a sign's edge, or through a car's panes, he sees no wall: then all goes that stands behind his back. */
  private acrossTheView(eyes: Vector3, here: Vector3, stop: Vector3 | null): number {
    const [wall] = this.walls
    const normal = wall.normal.copy(this.way).setY(0).normalize().negate()
    const back = Math.max(0, DRAWS_BACK.far - here.distanceTo(eyes))
    if (!stop || normal.dot(_v.copy(here).addScaledVector(this.way, back).sub(stop)) > 0) return 0
    wall.from = Math.max(normal.dot(stop), normal.dot(eyes) - CLEAR)
    wall.thing = true
    this.findHouse(eyes)
    return 1
  }

  private look(eyes: Vector3, aside: number, down = 0): WorldCast | null {
    _ray.direction.copy(this.way)
    if (down) _ray.direction.setY(0).normalize()
    _ray.origin.copy(eyes).addScaledVector(this.way, LEAST).addScaledVector(this.side, aside)
    _ray.origin.y -= down
    const hit = this.engine.world!.cast(_ray, FAR - LEAST, true)
    return hit?.surface === 'feuillage' ? null : hit
  }
}

const _ray = new Ray()
const _along = new Vector3()
const _foot = new Vector3()
const _look = new Vector3()
const _here = new Vector3()
const _goal = new Vector3()
const _other = new Vector3()
const _v = new Vector3()
const _turn = new Quaternion()

function closest(a: WorldCast | null, b: WorldCast | null): WorldCast | null {
  return a && (!b || a.distance < b.distance) ? a : b
}

function isOne(a: WorldCast | null, b: WorldCast | null): boolean {
  if (!a || !b || a.normal.dot(b.normal) < SAME.way) return false
  return Math.abs(a.normal.dot(_v.subVectors(a.point, b.point))) < SAME.plane
}

/** Makes the shader leave out a wall that the camera is in. Answers how many metres deep. */
function putInto(plane: Vector4 | undefined, wall: Wall | null, eye: Vector3): number {
  const within = wall ? wall.from - wall.normal.dot(eye) : 0
  if (wall && within > 0) plane?.set(wall.normal.x, 0, wall.normal.z, wall.from)
  else plane?.set(0, 0, 0, -1)
  return within
}

/** A mantelpiece, or a chair's back, stands out from the wall. */
function reachOut(wall: Wall, hit: WorldCast | null): void {
  if (hit && hit.normal.dot(wall.normal) > 0.5) wall.from = Math.max(wall.from, wall.normal.dot(hit.point))
}

/** Makes it a wall's, level and towards him; false when he looks along that wall. */
function stand(normal: Vector3, way: Vector3): boolean {
  normal.setY(0)
  if (normal.lengthSq() < 0.01) normal.copy(way).setY(0)
  normal.normalize()
  if (normal.dot(way) > 0) normal.negate()
  return normal.dot(way) < -0.1
}
