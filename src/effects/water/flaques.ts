// The puddles of a rainy map. The exterior's builder calls the hook; the engine tells them who walks, and wetness,
// mirrors and the sound of steps ask them how deep they are.

import { type HemisphereLight, Vector2, type Vector3, Vector4 } from 'three'
import type { Character } from '../../characters/types'
import { remembered } from '../../shared/kept'
import { clamp, TAU } from '../../shared/maths'
import { between, pick } from '../../shared/random'
import { mapWeather, RAIN_UNIFORMS } from '../../world/outdoors/weather'
import { skyReflectionColor } from '../../world/scene/light-presets'
import type { FinalHooks, MapWorld } from '../../world/types'
import type { PuddleApi, PuddleUniforms } from '../types'
import { computePuddleField, PUDDLE_LIFT, type PuddleField } from './flaques-champ'
import { Footfalls, SplashPool } from './flaques-gouttes'
import { bilinear, binOf, vertexX, vertexZ } from './flaques-sol'
import { buildPuddleMesh, SPLASH_SLOTS } from './flaques-surface'
import { rainWetness } from './rain'

/** Rain throws up droplets in the bins around the camera: so many to the square metre and second, up to `most`. */
const PATTER = { bin: 4, reach: 6, moved: 3, density: 7, most: 260 }

export const PUDDLE_PASSES: FinalHooks = { puddles }

/**
 * Stops on a dry map, without a field or without a mesh, so it sets world.puddles only where there
 * is a mesh to go with it. The mesh builder and Puddles share one uniforms object.
 */
function puddles(world: MapWorld): void {
  if (!rainWetness(world)) return
  const start = performance.now()
  const field = remembered('flaques', () => computePuddleField(world, mapWeather(world.map)))
  if (!field) return
  // uRain is the weather's own holder, not a copy. In uSplash, z is a start time: -100 puts the
  // unused slots long before the clock's 0, with strength 0 in w.
  const uniforms: PuddleUniforms = {
    uRain: RAIN_UNIFORMS.uRain,
    uTime: { value: 0 },
    uFlash: { value: 0 },
    uSky: { value: skyReflectionColor(world.map, 6.6) },
    uSplash: { value: Array.from({ length: SPLASH_SLOTS }, () => new Vector4(0, 0, -100, 0)) },
  }
  const mesh = buildPuddleMesh(field, uniforms)
  if (!mesh) return
  world.group.add(mesh)
  const api = new Puddles(world, field, mesh, uniforms)
  world.anims.push((elapsed, step) => api.update(elapsed, step))
  world.puddles = api
  // Not enumerable: custom data is copied as JSON, and this leads back to the mesh.
  Object.defineProperty(mesh.userData, 'api', { value: api })
  world.stats = { ...world.stats, flaques: field.count, flaquesMs: Math.round(performance.now() - start) }
}

class Puddles implements PuddleApi {
  readonly count: number
  readonly stats = { steps: 0, splashes: 0 }
  private readonly patter: Patter
  private readonly splashes: SplashPool
  private readonly footfalls: Footfalls
  private readonly lightning: HemisphereLight | undefined
  /**
   * Counts up without end; its remainder by SPLASH_SLOTS picks the entry of uSplash to overwrite,
   * which is the oldest.
   */
  private slot = 0

  constructor(
    private readonly world: MapWorld,
    private readonly field: PuddleField,
    readonly mesh: PuddleApi['mesh'],
    readonly uniforms: PuddleUniforms,
  ) {
    this.count = field.count
    this.patter = new Patter(world, field)
    this.splashes = new SplashPool(world, 900, '#b8c3cd', 0.045, 'flaques : éclaboussures')
    // Footfalls receives this object half built: count, patter and splashes are set by now,
    // lightning is not.
    this.footfalls = new Footfalls(world, this)
    this.lightning = (world.group.children as HemisphereLight[]).find(light => light.isHemisphereLight)
  }

  update(elapsed: number, step = 1 / 60): void {
    // After a stall of 0.5 the droplets still move on by only 0.1, while uTime takes the full
    // elapsed time.
    const dt = Math.min(0.1, step)
    const { uTime, uFlash, uRain } = this.uniforms
    uTime.value = elapsed
    uFlash.value = Math.min(1.2, (this.lightning?.intensity ?? 0) / 3)
    this.patter.update(dt, uRain.value, this.world.sky?.position)
    this.splashes.update(dt)
  }

  depthAt(x: number, z: number): number {
    return Math.max(0, this.sample(this.field.D, x, z))
  }

  /**
   * Null rather than 0 for dry ground, since 0 is a possible height of water.
   */
  levelAt(x: number, z: number): number | null {
    return this.depthAt(x, z) > 0 ? this.sample(this.field.Y, x, z) : null
  }

  /**
   * The clamp keeps the burst between 17 and 59 droplets; the default strength of 0.6 throws 32.
   */
  splash(x: number, z: number, strength = 0.6, dx = 0, dz = 0): void {
    const s = clamp(strength, 0.1, 1.5)
    const y = (this.levelAt(x, z) ?? this.world.walkAt(x, z) + PUDDLE_LIFT) + 0.02
    // Only the direction of dx, dz counts: (3, 4) at strength 0.6 gives 0.108 and so adds (0.324,
    // 0.432), 0.54 long. Without a direction the divisor is 1, which avoids 0 / 0.
    const push = (0.9 * s) / (Math.hypot(dx, dz) || 1)
    for (let n = Math.round(14 + 30 * s); n > 0; n--) {
      const bearing = between(0, TAU)
      const [cos, sin] = [Math.cos(bearing), Math.sin(bearing)]
      const from = between(0.05, 0.17)
      const out = between(0.3, 1.4) * (0.55 + 0.8 * s)
      const up = between(0.8, 2.4) * (0.6 + 0.7 * s)
      this.splashes.add(
        x + cos * from,
        y,
        z + sin * from,
        cos * out + dx * push,
        up,
        sin * out + dz * push,
        1.2,
      )
    }
    const { uSplash, uTime } = this.uniforms
    uSplash.value[this.slot++ % SPLASH_SLOTS].set(x, z, uTime.value, Math.min(1.3, 0.45 + 0.6 * s))
  }

  feet(step: number, characters: readonly Character[]): void {
    this.footfalls.update(step, characters)
  }

  /** 0 off the grid. */
  private sample(values: Float32Array, x: number, z: number): number {
    const { x0, z0, cs, nx, nz } = this.field
    const i = (x - x0) / cs
    const j = (z - z0) / cs
    // The last vertex is nx - 1, so a point exactly on the far edge still counts.
    return i >= 0 && j >= 0 && i <= nx - 1 && j <= nz - 1 ? bilinear(values, nx, nz, i, j) : 0
  }
}

/** The droplets that rain knocks out of the water near the camera. */
class Patter {
  private readonly pool: SplashPool
  private readonly bins = new Map<number, number[]>()
  /** The wet vertices around `centre`. */
  private near: number[] = []
  /**
   * Infinitely far away, so that the first update gathers. Its y holds a world z.
   */
  private readonly centre = new Vector2(Number.POSITIVE_INFINITY, 0)
  /**
   * Strikes due but not yet made. The fraction carries over, so rates below one per frame are not
   * lost.
   */
  private owed = 0

  constructor(
    world: MapWorld,
    private readonly field: PuddleField,
  ) {
    this.pool = new SplashPool(world, 700, '#9aa8bc', 0.022, 'flaques : gouttelettes')
    field.D.forEach((depth, v) => {
      if (depth <= 0.003) return
      const bin = binOf(vertexX(field, v), vertexZ(field, v), PATTER.bin)
      // push returns the new length, at least 1, so the right side runs only for a bin without a
      // list.
      if (!this.bins.get(bin)?.push(v)) this.bins.set(bin, [v])
    })
  }

  update(step: number, rain: number, eye?: Vector3): void {
    if (eye && rain > 0) {
      if (Math.hypot(eye.x - this.centre.x, eye.z - this.centre.y) > PATTER.moved) this.gather(eye)
      // Each near vertex stands for one cell of area: 100 of them at a cs of 0.5 make 25 square
      // metres and 175 strikes a second, about 2.9 in a step of 1/60 at rain 1. The cap applies
      // before rain scales it.
      this.owed += Math.min(PATTER.most, this.near.length * this.field.cs ** 2 * PATTER.density) * rain * step
      for (; this.owed >= 1 && this.near.length; this.owed--) this.strike(pick(Math.random, this.near))
    }
    this.pool.update(step)
  }

  /**
   * Collects 13 by 13 bins, six on each side of the eye's own. That is 24 m, so the 3 m it may
   * move before the next gather matter little.
   */
  private gather({ x, z }: Vector3): void {
    const { bin, reach } = PATTER
    this.centre.set(x, z)
    this.near = []
    for (let j = -reach; j <= reach; j++) {
      for (let i = -reach; i <= reach; i++)
        this.near.push(...(this.bins.get(binOf(x + i * bin, z + j * bin, bin)) ?? []))
    }
  }

  private strike(v: number): void {
    const { field } = this
    const x = vertexX(field, v) + between(-0.5, 0.5) * field.cs
    const z = vertexZ(field, v) + between(-0.5, 0.5) * field.cs
    for (let n = Math.random() < 0.4 ? 2 : 1; n > 0; n--) {
      const bearing = between(0, TAU)
      const out = between(0.15, 0.6)
      this.pool.add(
        x,
        field.Y[v] + 0.005,
        z,
        Math.cos(bearing) * out,
        between(0.7, 1.5),
        Math.sin(bearing) * out,
        0.4,
      )
    }
  }
}
