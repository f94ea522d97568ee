// The viewer's two cameras: the one that flies freely and the one that circles the walker. Nothing here knows
// the page.
import { type Camera, Vector3 } from 'three'
import { angleDelta, clamp, lerp, ramp } from '../../shared/maths'
import type { MapWorld, Triple } from '../../world/types'
import { estInterieur } from './etat'
import type { Walker, WalkInput } from './marcheur'
import type { ArrivalPoint, CameraFlight, CameraPose, MoveInput, ViewerState } from './types'

/** Radians for a pixel. */
const MOUSE_SENSITIVITY = 0.0028
/**
 * Pitch is in radians and positive when the camera is above the pivot; the distance is in metres.
 * The upper pitch stays short of π/2, where `lookAt` would have no clear upward direction.
 */
const ORBIT_LIMITS = { pitch: [-0.25, 1.35], dist: [1.6, 16] } as const
const CRAN_MOLETTE = 1.2
/**
 * `pitch` stops just short of straight up or down (π/2 ≈ 1.571). `presse` multiplies the speed and
 * `duree` is in seconds.
 */
const VOL = { pitch: 1.55, vitesse: [0.5, 120], presse: 3, auSol: 0.35, duree: 0.8 } as const
const ORBITE = { pivot: 1.55, auSol: 0.3, auMur: 0.25, auPlusPres: 0.6, mursBas: 1.05, surLesMurs: 0.3 }
/** The free camera behind and above an arrival. */
const RECUL = {
  dedans: { derriere: 4.5, dessus: 5.5, pitch: -0.8 },
  dehors: { derriere: 9, dessus: 6, pitch: -0.35 },
}

/**
 * These are physical key codes, so the keys keep their place on the keyboard whatever its layout.
 */
const TOUCHES = {
  avant: ['KeyW', 'ArrowUp'],
  arriere: ['KeyS', 'ArrowDown'],
  droite: ['KeyD', 'ArrowRight'],
  gauche: ['KeyA', 'ArrowLeft'],
  haut: ['Space', 'PageUp'],
  hautEnVol: ['Space', 'PageUp', 'KeyE'],
  bas: ['KeyC', 'KeyQ', 'PageDown'],
  vite: ['ShiftLeft', 'ShiftRight'],
}

/**
 * These four are shared and rewritten on each use: read them at once and don't keep a reference.
 */
const _entree: MoveInput = { f: 0, r: 0, u: 0, run: false }
const _pas: WalkInput = { f: 0, l: 0, run: false }
const _pivot = new Vector3()
const _bras = new Vector3()

/** The answer is overwritten by the next call. */
function readMoveInput({ keys, mode }: ViewerState): MoveInput {
  // Opposite keys held together cancel out.
  _entree.f = tenue(keys, TOUCHES.avant) - tenue(keys, TOUCHES.arriere)
  _entree.r = tenue(keys, TOUCHES.droite) - tenue(keys, TOUCHES.gauche)
  _entree.u = tenue(keys, mode === 'fly' ? TOUCHES.hautEnVol : TOUCHES.haut) - tenue(keys, TOUCHES.bas)
  _entree.run = tenue(keys, TOUCHES.vite) === 1
  return _entree
}

/**
 * Answers 1 however many of the codes are held, so W with the up arrow goes no faster than W
 * alone.
 */
function tenue(keys: Set<string>, codes: string[]): number {
  for (const code of codes) if (keys.has(code)) return 1
  return 0
}

/** The mouse went so many pixels. */
export function tourner(S: ViewerState, x: number, y: number): void {
  const { orbit, fly } = S
  // The signs of the pitch differ because this camera looks back at its pivot: it rises in order
  // to look down. For the reviewer, pulling the mouse down looks down in both modes.
  if (S.mode === 'walk') {
    orbit.yaw -= x * MOUSE_SENSITIVITY
    orbit.pitch = clamp(orbit.pitch + y * MOUSE_SENSITIVITY, ...ORBIT_LIMITS.pitch)
    return
  }
  // The hand takes over from the flight, at the pose reached so far.
  S.flight = null
  fly.yaw -= x * MOUSE_SENSITIVITY
  fly.pitch = clamp(fly.pitch - y * MOUSE_SENSITIVITY, -VOL.pitch, VOL.pitch)
}

/** A step down (positive) slows the free camera, or takes the other one further from the walker. */
export function moletter({ mode, orbit, fly }: ViewerState, delta: number): void {
  // Only the sign of `delta` counts, not its size. One step down takes a distance of 5 to 6 and a
  // speed of 6 to 5.
  const facteur = delta > 0 ? 1 / CRAN_MOLETTE : CRAN_MOLETTE
  if (mode === 'walk') orbit.dist = clamp(orbit.dist / facteur, ...ORBIT_LIMITS.dist)
  else fly.speed = clamp(fly.speed * facteur, ...VOL.vitesse)
}

// ------------------------------------------------------------------------------------------ free camera

export function updateFly(S: ViewerState, camera: Camera, step: number): void {
  const { fly, world } = S
  // Keys aren't read during a flight.
  if (S.flight) suivreLeVol(S, S.flight, step)
  else voler(fly, readMoveInput(S), step)
  // A flight may pass through the ground on its way. On the frame that ends it `S.flight` is null
  // again, so an end that lies too low is lifted here.
  if (world?.heightAt && !S.flight) {
    fly.pos.y = Math.max(fly.pos.y, world.heightAt(fly.pos.x, fly.pos.z) + VOL.auSol)
  }
  camera.position.copy(fly.pos)
  // With this order the pitch turns about the camera's own sideways axis after the yaw, which
  // keeps the horizon level.
  camera.rotation.set(fly.pitch, fly.yaw, 0, 'YXZ')
}

/** The pose at `pos` that looks along a unit direction. */
export function poseVers(pos: Vector3, { x, y, z }: Vector3): CameraPose {
  // A camera at yaw 0 looks towards −z, hence the minus signs: (0, 0, −1) gives 0 and (−1, 0, 0)
  // gives π/2. The clamp is for a length that rounding has pushed just over 1, where `asin` would
  // give NaN.
  return { pos: pos.clone(), yaw: Math.atan2(-x, -z), pitch: Math.asin(clamp(y, -1, 1)) }
}

export function partirEnVol(S: ViewerState, { pos, dir }: { pos: Triple; dir: Triple }): void {
  const { yaw, pitch } = S.fly
  const to = poseVers(new Vector3(...pos), new Vector3(...dir).normalize())
  // The start is cloned because the flight itself moves `S.fly.pos`.
  S.flight = { t: 0, dur: VOL.duree, from: { pos: S.fly.pos.clone(), yaw, pitch }, to }
}

/** Puts both cameras behind an arrival, and the walker on it. */
export function arriver(S: ViewerState, arrivee: ArrivalPoint): void {
  const { x, y, z, dir } = arrivee
  const { derriere, dessus, pitch } = estInterieur(S.map) ? RECUL.dedans : RECUL.dehors
  // `dir` is a pair, x then z. Outdoors, an arrival at the origin facing (0, −1) puts the camera
  // at (0, 6, 9) with a yaw of 0.
  S.fly.pos.set(x - dir[0] * derriere, y + dessus, z - dir[1] * derriere)
  S.fly.yaw = Math.atan2(-dir[0], -dir[1])
  S.fly.pitch = pitch
  S.flight = null
  S.start = arrivee
  placeWalkerAtStart(S, arrivee)
}

/**
 * The walker faces (sin yaw, cos yaw) but a camera looks along (−sin yaw, −cos yaw), so the same
 * direction gives two angles half a turn apart. The floor is passed on for interiors alone.
 */
function placeWalkerAtStart(S: ViewerState, { x, y, z, dir: [dx, dz], floor }: ArrivalPoint): void {
  S.walker?.place(x, y, z, Math.atan2(dx, dz), estInterieur(S.map) ? floor : null)
  S.orbit.yaw = Math.atan2(-dx, -dz)
}

function suivreLeVol(S: ViewerState, vol: CameraFlight, step: number): void {
  const { from, to } = vol
  vol.t += step
  const s = ramp(vol.t / vol.dur)
  S.fly.pos.lerpVectors(from.pos, to.pos, s)
  // Added to the starting yaw, so the result may go beyond ±π; it is used as an angle of rotation,
  // where that makes no difference.
  S.fly.yaw = from.yaw + angleDelta(from.yaw, to.yaw) * s
  S.fly.pitch = lerp(from.pitch, to.pitch, s)
  if (vol.t >= vol.dur) S.flight = null
}

function voler(
  { pos, yaw, pitch, speed }: ViewerState['fly'],
  { f, r, u, run }: MoveInput,
  step: number,
): void {
  const d = speed * (run ? VOL.presse : 1) * step
  // Looking up or down shortens the level part of a forward move, and the sine below gives the
  // rest to the height. Moves to the side stay level, and `u` is straight up whatever the pitch.
  const aPlat = Math.cos(pitch) * f
  pos.x += (-Math.sin(yaw) * aPlat + Math.cos(yaw) * r) * d
  pos.z += (-Math.cos(yaw) * aPlat - Math.sin(yaw) * r) * d
  pos.y += (Math.sin(pitch) * f + u) * d
}

// ---------------------------------------------------------------------------------------- with the walker

export function marcher(S: ViewerState, walker: Walker, world: MapWorld, step: number): void {
  const { f, r, run } = readMoveInput(S)
  _pas.f = f
  // The keys count to the right, the walker to the left.
  _pas.l = -r
  _pas.run = run
  walker.update(step, _pas, S.orbit.yaw, world)
}

/** Walls pull the camera in, unless it looks over them. */
export function orbiter(S: ViewerState, walker: Walker, world: MapWorld, camera: Camera): void {
  const { yaw, pitch, dist } = S.orbit
  const { position } = camera
  _pivot.copy(walker.root.position).y += ORBITE.pivot
  // A unit vector from the pivot towards the camera, so lengths along it are metres.
  _bras.set(Math.sin(yaw) * Math.cos(pitch), Math.sin(pitch), Math.cos(yaw) * Math.cos(pitch))
  position.copy(_pivot).addScaledVector(_bras, dist)

  // A camera above the walls keeps its full distance and needs no ray.
  if (position.y <= hautDesMurs(world, walker.floor, S.floor.low) + ORBITE.surLesMurs) {
    // The ray is cast on the plan, from the pivot to the camera, and answers the free share of
    // that way. The share is the same along the sloping arm: a wall at 2 m of 5 gives 0.4, so 5 ·
    // 0.4 − 0.25 = 1.75.
    const libre = world.obstacles.cast(_pivot.x, _pivot.z, position.x, position.z, walker.floor ?? '*')
    if (libre < 1) {
      position.copy(_pivot).addScaledVector(_bras, Math.max(ORBITE.auPlusPres, dist * libre - ORBITE.auMur))
    }
  }
  // This may raise the camera, so `lookAt` has to come after it.
  if (world.heightAt) position.y = Math.max(position.y, world.heightAt(position.x, position.z) + ORBITE.auSol)
  camera.lookAt(_pivot)
}

/** Outdoors nothing tells how high a wall is: all of them stop the camera. */
function hautDesMurs({ floors }: MapWorld, floor: string | null, bas: boolean): number {
  for (const { id, elevation, height } of floors) {
    if (id === floor) return elevation + (bas ? ORBITE.mursBas : height)
  }
  // A walker without a floor, or on one that the map doesn't list, ends up here too.
  return Infinity
}
