// Which lamps of a map draw their shadows anew in this frame: those that moved, or that somebody moves under, the
// nearest first. The sun has its own every frame.
import {
  type Camera,
  Frustum,
  type Light,
  Matrix4,
  type PointLight,
  Sphere,
  type SpotLight,
  Vector3,
} from 'three'
import type { MapWorld } from '../../world/types'

export const SHADOW_BUDGET = {
  /** Lamps drawn in every frame; of each further one, one frame in `tour`. */
  max: 2,
  tour: 3,
  /** One frame in so many while somebody stands still under it. */
  lent: 6,
  /** Metres that count as a move. */
  pas: 0.015,
}

/** Range of a lamp that has none, in metres. */
const UNLIMITED = 60
const STOREY = 2.8
/** Somebody's middle and head above his feet. */
const MIDDLE = 1
const HEAD = 1.9
/** Half a person's width, as his shadow needs it. */
const BODY = 0.8

type Lamp = PointLight | SpotLight
interface LampData {
  ombrePos?: Vector3
  ombreSale?: boolean
  ombreVive?: boolean
  floor?: string | null
}
/** Heights between which a lamp of a storey throws shadows. */
type Band = readonly [low: number, high: number]

const _frustum = new Frustum()
const _view = new Matrix4()
const _eye = new Vector3()
const _lamp = new Vector3()
const _aim = new Vector3()
const _middle = new Vector3()
const _sphere = new Sphere()
const _due: { lamp: Lamp; key: number }[] = []
const _moving: boolean[] = []
const _last = new WeakMap<Vector3, Vector3>()
const NOBODY: readonly Vector3[] = []

/** Called once a frame, before the scene is drawn. `movers` are live positions: the same objects in every frame. */
export function scheduleShadows(
  world: MapWorld,
  camera: Camera,
  fogFar = Infinity,
  movers: readonly Vector3[] = NOBODY,
): void {
  world.ombres ??= collectLamps(world)
  if (!world.ombres.length) return
  const frame = (world.ombresN = (world.ombresN ?? 0) + 1)
  _view.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
  _frustum.setFromProjectionMatrix(_view)
  _eye.setFromMatrixPosition(camera.matrixWorld)
  noteMoves(movers)

  _due.length = 0
  world.ombres.forEach((lamp, i) => {
    const data = lamp.userData as LampData
    const range = lamp.distance || UNLIMITED
    _lamp.setFromMatrixPosition(lamp.matrixWorld)
    const cone = coneOf(lamp)
    reachSphere(lamp, range, cone)
    lamp.shadow.autoUpdate = false
    if (!data.ombrePos || data.ombrePos.distanceTo(_sphere.center) > 0.01) {
      data.ombrePos = (data.ombrePos ?? new Vector3()).copy(_sphere.center)
      data.ombreSale = true
    }

    const band = bandOf(world, data.floor, _lamp.y)
    let moving = Infinity
    let anybody = Infinity
    movers.forEach((mover, m) => {
      const reach = shadowReach(lamp, _lamp, range, cone, band, mover)
      anybody = Math.min(anybody, reach)
      if (_moving[m]) moving = Math.min(moving, reach)
    })
    if (moving < Infinity) {
      data.ombreSale = data.ombreVive = true
    } else if (anybody < Infinity) {
      data.ombreVive = false
      if ((frame + i) % SHADOW_BUDGET.lent === 0) data.ombreSale = true
    } else if (data.ombreVive) {
      data.ombreVive = false
      data.ombreSale = true
    }

    const seen =
      lamp.intensity > 0 && _frustum.intersectsSphere(_sphere) && _sphere.distanceToPoint(_eye) < fogFar
    if (seen && data.ombreSale) _due.push({ lamp, key: moving })
  })

  // Infinity − Infinity is not a number: lamps without movers keep their order
  _due.sort((a, b) => a.key - b.key || 0)
  _due.forEach(({ lamp }, n) => {
    if (n >= SHADOW_BUDGET.max && (frame + n) % SHADOW_BUDGET.tour !== 0) return
    lamp.shadow.needsUpdate = true
    const data = lamp.userData as LampData
    if (!data.ombreVive) data.ombreSale = false
  })
}

/** Squared distance to somebody whose shadow a lamp throws; infinite when it throws none. */
export function shadowReach(
  lamp: Light,
  position: Vector3,
  range: number,
  cone: Vector3 | null,
  band: Band | null,
  mover: Vector3,
): number {
  if (band && (mover.y + HEAD < band[0] || mover.y > band[1] - 0.2)) return Infinity
  _middle.copy(mover)
  _middle.y += MIDDLE
  const squared = _middle.distanceToSquared(position)
  if (squared > (range + 0.5) ** 2) return Infinity
  if (cone) {
    const distance = Math.sqrt(squared)
    const angle = cone.angleTo(_middle.sub(position))
    if (distance > 0 && angle > (lamp as SpotLight).angle + Math.atan2(BODY, distance)) return Infinity
  }
  return squared
}

function collectLamps({ group }: MapWorld): Lamp[] {
  const lamps: Lamp[] = []
  group.traverse(object => {
    const lamp = object as Lamp & { isPointLight?: boolean; isSpotLight?: boolean }
    if (!(lamp.isPointLight || lamp.isSpotLight) || !lamp.castShadow) return
    lamp.shadow.needsUpdate = true
    lamps.push(lamp)
  })
  return lamps
}

function noteMoves(movers: readonly Vector3[]): void {
  movers.forEach((mover, m) => {
    const last = _last.get(mover)
    _moving[m] = !last || last.distanceTo(mover) > SHADOW_BUDGET.pas
    if (last) last.copy(mover)
    else _last.set(mover, mover.clone())
  })
}

/** Where a spot lamp shines; null for the others. */
function coneOf(lamp: Lamp): Vector3 | null {
  if (!('target' in lamp)) return null
  return _aim.setFromMatrixPosition(lamp.target.matrixWorld).sub(_lamp).normalize()
}

/** Into `_sphere`; round a narrow cone it is smaller than round the lamp. */
function reachSphere(lamp: Lamp, range: number, cone: Vector3 | null): void {
  _sphere.set(_lamp, range)
  if (!cone) return
  const half = range / 2
  const radius = Math.hypot(half, range * Math.tan(Math.min((lamp as SpotLight).angle, 1.4)))
  if (radius >= range) return
  _sphere.center.addScaledVector(cone, half)
  _sphere.radius = radius
}

const _band: [number, number] = [0, 0]

/** Null for lamps of no floor, and in houses with one. */
function bandOf({ floors }: MapWorld, id: string | null | undefined, height: number): Band | null {
  const floor = id != null && floors.length > 1 ? floors.find(f => f.id === id) : undefined
  if (!floor) return null
  _band[0] = floor.elevation
  _band[1] = Math.max(floor.elevation + (floor.height || STOREY), height + 0.5)
  return _band
}
