// The lamps of a built world. A map may ask for any number of lights, but the number of real ones is settled
// when the world is finished: a change would compile every lit material again in the middle of the game.
import { type ColorRepresentation, PointLight, Vector3 } from 'three'
import { runFlameClock } from '../../shared/horloge'
import { LIGHT_POOL_SIZE } from '../geo'
import type { LightRequest, MapItem, MapWorld } from '../types'

export const LIGHT_POOL_TUNING = {
  /** Seconds between two choices of the lights that matter. */
  every: 0.25,
  /** Fade per second. */
  fade: 3.5,
  /** Metres that one step of priority is worth. */
  prioK: 6,
  /** Metres by which the lamps of the camera's own room come before others: a flame that one sees throws light. */
  ownRoom: 12,
  /** Pooled lights that cast shadows, indoors. */
  shadows: 4,
}

/** Kind → frequency and amplitude; those at 0 have a rhythm of their own. */
export const LIGHT_FLICKER: ReadonlyMap<string, readonly [number, number]> = new Map([
  ['bougie', [9, 0.18]],
  ['feu', [7, 0.3]],
  ['néon clignotant', [0, 0]],
  ['cœur', [0, 0]],
])

const DECAY = 1.4
const RESERVE = 3
/** How much more a storey counts than the way across the room. */
const VERTICAL = 1.5
/** Share of its range within which a lamp must stand of an opening to light the floor beyond. */
const THROUGH = 0.5

const _lamp = new Vector3()

/** What a light of the world says of itself, in its `userData`. */
interface LightState {
  /** Intensity before the flicker. */
  base: number
  floor: string | null
  kind: string | null
  /** Set by the floor view. */
  off?: boolean
  reserve?: boolean
}

/** One that serves a request after another. */
interface PooledState extends LightState {
  q: PooledRequest | null
  /** Served once this one has faded out. */
  next: PooledRequest | null
  /** 0 dark to 1. */
  k: number
}

/** A request, and how much it matters from where the camera is. */
export interface RankedLamp {
  request: LightRequest
  room: MapItem | null
  /** The lower, the sooner it is served; infinite when nothing of its light comes to the camera's floor. */
  score: number
}

interface PooledRequest extends RankedLamp {
  intensity: number
  range: number
  phase: number
  chosen: boolean
}

/** Two beats every 3.33 s. */
export function heartbeat(t: number): number {
  const x = (0.3 * t) % 1
  return beat(x) + 0.6 * beat(x - 0.16) + beat(x - 1)
}

/** Makes the lights that the handlers asked for, and the reserve of the game. */
export function lightWorld(world: MapWorld): void {
  const requests = [...world.lightReqs].sort((a, b) => (b.prio ?? 1) - (a.prio ?? 1) || b.power - a.power)
  if (requests.length > LIGHT_POOL_SIZE) lightPool(world, requests)
  else fixedLights(world, requests)
  reserveLights(world)
}

/** Fourteen lights that go, faded out and in, to the requests that matter most near the camera. */
export function lightPool(world: MapWorld, requests: readonly LightRequest[]): void {
  const pooled: PooledRequest[] = requests.map(request => ({
    ...rankedLamp(world, request),
    intensity: intensityOf(request),
    range: rangeOf(request),
    phase: randomPhase(),
    chosen: false,
  }))
  const lights = Array.from({ length: LIGHT_POOL_SIZE }, (_, i) => {
    const light = new PointLight('#ffffff', 0, 10, DECAY)
    if (world.floors.length && i < LIGHT_POOL_TUNING.shadows) castShadows(light)
    const state: PooledState = { base: 0, floor: null, kind: null, q: null, next: null, k: 0 }
    light.userData = state
    world.group.add(light)
    world.lights.push(light)
    return { light, state }
  })

  const eligible: PooledRequest[] = []
  /** In the order of their scores. */
  const choose = (): PooledRequest[] => {
    eligible.length = 0
    rankLamps(world, pooled)
    for (const q of pooled) {
      q.chosen = false
      if (q.score < Infinity && isFloorShown(world, q.request.floor)) eligible.push(q)
    }
    eligible.sort((a, b) => a.score - b.score)
    eligible.length = Math.min(eligible.length, LIGHT_POOL_SIZE)
    for (const q of eligible) q.chosen = true
    return eligible
  }

  choose().forEach((q, i) => {
    serve(lights[i].light, lights[i].state, q)
    lights[i].state.k = 1
    lights[i].state.base = lights[i].light.intensity = q.intensity
  })

  let sinceChoice = 0
  world.anims.push((t, step) => {
    sinceChoice += step
    if (sinceChoice > LIGHT_POOL_TUNING.every) {
      sinceChoice = 0
      const newcomers = choose().filter(q => !lights.some(({ state }) => state.q === q || state.next === q))
      for (const { light, state } of lights) {
        if (!newcomers.length) break
        if (!state.q) serve(light, state, newcomers.shift()!)
        else if (!state.q.chosen && !state.next) state.next = newcomers.shift()!
      }
    }
    const fade = LIGHT_POOL_TUNING.fade * step
    for (const { light, state } of lights) {
      if (state.next) {
        state.k = Math.max(0, state.k - fade)
        if (state.k === 0) {
          serve(light, state, state.next)
          state.next = null
        }
      } else if (state.q?.chosen) {
        state.k = Math.min(1, state.k + fade)
      } else if (state.q) {
        state.k = Math.max(0, state.k - fade)
        if (state.k === 0) state.q = null
      }
      const { q } = state
      if (!q) {
        state.base = light.intensity = 0
        state.kind = null
        continue
      }
      state.base = q.intensity * state.k
      // the meteorite's own effect makes its lights pulse
      if (state.kind !== 'météorite') light.intensity = flicker(state.kind, state.base, t, q.phase)
    }
  })
}

export function rankedLamp(world: MapWorld, request: LightRequest): RankedLamp {
  return { request, room: roomAt(world, request.x, request.z, request.floor), score: 0 }
}

export function rankLamps(world: MapWorld, lamps: readonly RankedLamp[]): void {
  const eye = world.lookout ?? world.camPos
  const floor = eye ? floorUnder(world, eye.y) : null
  const room = eye && floor ? roomAt(world, eye.x, eye.z, floor) : null
  for (const lamp of lamps) {
    const prio = (lamp.request.prio ?? 1) * LIGHT_POOL_TUNING.prioK
    const own = room && lamp.room === room ? LIGHT_POOL_TUNING.ownRoom : 0
    lamp.score = (eye ? wayTo(world, lamp.request, eye, floor) : 0) - prio - own
  }
}

/**
 * Metres from the camera. A lamp of another floor shines there through stairs, high rooms and gratings alone, or it
 * would burn in place of one beside the player.
 */
function wayTo(world: MapWorld, request: LightRequest, eye: Vector3, here: string | null): number {
  const { x, y, z, floor } = request
  const straight = Math.hypot(x - eye.x, (y - eye.y) * VERTICAL, z - eye.z)
  if (!world.etages || !here || !floor || floor === here) return straight
  const lamp = _lamp.set(x, y, z)
  let through = Infinity
  for (const { box, ids } of world.etages.ouvertures) {
    if (!ids.includes(here) || !ids.includes(floor)) continue
    const beyond = box.distanceToPoint(lamp)
    if (beyond < THROUGH * rangeOf(request)) through = Math.min(through, beyond + box.distanceToPoint(eye))
  }
  return Math.max(straight, through)
}

function serve(light: PointLight, state: PooledState, q: PooledRequest): void {
  const { request } = q
  state.q = q
  state.k = 0
  state.floor = request.floor ?? null
  state.kind = request.kind ?? null
  light.position.set(request.x, request.y, request.z)
  light.color.set(request.color)
  light.distance = q.range
  light.shadow.camera.far = q.range
  light.shadow.camera.updateProjectionMatrix()
}

function fixedLights(world: MapWorld, requests: readonly LightRequest[]): void {
  requests.forEach((request, i) => {
    const base = intensityOf(request)
    const kind = request.kind ?? null
    const light = new PointLight(request.color, base, rangeOf(request), DECAY)
    light.position.set(request.x, request.y, request.z)
    if (world.floors.length && i < LIGHT_POOL_TUNING.shadows) castShadows(light)
    const state: LightState = { base, floor: request.floor ?? null, kind }
    light.userData = state
    world.group.add(light)
    world.lights.push(light)
    if (!kind || !LIGHT_FLICKER.has(kind)) return
    const phase = randomPhase()
    world.anims.push(t => {
      if (!state.off) light.intensity = flicker(kind, state.base, t, phase)
    })
  })
}

/** Lights for what happens in the game, there from the start so that no shader is compiled for them. */
function reserveLights(world: MapWorld): void {
  const reserve = Array.from({ length: RESERVE }, () => {
    const light = new PointLight('#ffffff', 0, 1, 2)
    light.position.set(0, -1000, 0)
    light.userData.reserve = true
    world.group.add(light)
    return light
  })
  world.reserveLumieres = reserve
  world.emprunterLumiere = (color: ColorRepresentation, range: number, decay: number) => {
    let light = reserve.pop()
    if (!light) {
      console.warn('réserve de lumières vide : lumière ajoutée en jeu (shaders recompilés)')
      light = new PointLight()
      world.group.add(light)
    }
    light.color.set(color)
    light.intensity = 0
    light.distance = range
    light.decay = decay
    return light
  }
}

function castShadows(light: PointLight): void {
  const { shadow } = light
  light.castShadow = true
  shadow.mapSize.set(1024, 1024)
  shadow.camera.near = 0.3
  shadow.camera.far = light.distance
  shadow.camera.updateProjectionMatrix()
  shadow.bias = -0.003
  shadow.normalBias = 0.03
}

function flicker(kind: string | null, base: number, t: number, phase: number): number {
  // on the clock of the Heart's own glow, or the two would beat apart
  if (kind === 'cœur') return base * (0.35 + 0.9 * heartbeat(runFlameClock().value))
  if (kind === 'néon clignotant') {
    return Math.sin(13 * t + phase) > -0.7 && Math.sin(2.3 * t) > -0.9 ? base : 0.05 * base
  }
  const rhythm = kind && LIGHT_FLICKER.get(kind)
  if (!rhythm) return base
  const [frequency, amplitude] = rhythm
  const wave = 0.5 * Math.sin(frequency * t + phase) + 0.5 * Math.sin(2.7 * frequency * t)
  return base * (1 - amplitude + amplitude * wave)
}

function beat(x: number): number {
  return Math.exp(-((x / 0.05) ** 2))
}

function intensityOf({ power, room }: LightRequest): number {
  return power * (room ? 2.2 : 4)
}

function rangeOf({ power, room }: LightRequest): number {
  return 5 + power * (room ? 2.5 : 3.5)
}

/** Lamps that burn side by side must not flicker alike; nobody sees the same night twice. */
function randomPhase(): number {
  return Math.random() * 10
}

function isFloorShown(world: MapWorld, floor: string | null | undefined): boolean {
  if (!floor) return true
  return world.floors.find(({ id }) => id === floor)?.group.visible ?? true
}

function roomAt(world: MapWorld, x: number, z: number, floor: string | null | undefined): MapItem | null {
  const area = floor ? world.polyAt(x, z, floor) : null
  return area?.type === 'room' ? area : null
}

function floorUnder({ floors }: MapWorld, y: number): string | null {
  let under: MapWorld['floors'][number] | null = null
  for (const floor of floors) {
    if (floor.elevation <= y + 0.1 && floor.elevation > (under?.elevation ?? -Infinity)) under = floor
  }
  return under?.id ?? null
}
