// An open fire of sprites: tall flames, tongues that break off, sparks, smoke and a halo. Its light is the caller's to ask for.

import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  Color,
  NormalBlending,
  Points,
  Sprite,
  SpriteMaterial,
  type SpriteMaterialParameters,
  Vector3,
} from 'three'
import { emberMaterial, emberSimulation, stepEmbers } from '../../effects/air/braises'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { haloTex, smokeTex } from '../../world/textures/textures'
import type { FrameCallback, MapWorld } from '../../world/types'
import { around, jitter, times } from '../bric/kit'
import { WIND_UNIFORMS } from '../final'
import { tallFlameTex } from './textures'

/**
 * Radians from one flame to the next. With the square root in `flame`, it scatters them evenly
 * over the foot, without spokes.
 */
const GOLDEN_ANGLE = 2.39996
/**
 * A frame of 0.4 moves the fire by 0.05, so a stall does not throw tongues and puffs through a
 * whole life at once.
 */
const MAX_STEP = 0.05
const [LIT_SMOKE, COLD_SMOKE] = [new Color('#7a4426'), new Color('#2a2522')]

export const GLOWING = { transparent: true, blending: AdditiveBlending, depthWrite: false, fog: false }

export interface FireSettings {
  /** The radius of its foot, and its height. */
  r: number
  h: number
  /** How many flames. */
  n: number
  tongues?: number
  sparks?: number
  smoke?: number
  halo?: boolean
  /** A factor on the flames' width. */
  wide?: number
}

interface Hearth extends FireSettings {
  world: MapWorld
  base: Vector3
  R: Generator
}

/** `R` goes on being drawn from for as long as it burns. */
export function addFireEffect(world: MapWorld, base: Vector3, settings: FireSettings, R: Generator): void {
  const hearth = { ...settings, world, base, R }
  const { n, tongues = 0, sparks = 0, smoke = 0 } = settings
  // `R` is drawn from in this order while building: another order gives a different fire from the
  // same seed.
  const movers = [
    ...times(n, k => flame(hearth, k)),
    ...times(tongues, k => tongue(hearth, k)),
    ...(sparks ? [sparkCloud(hearth, sparks)] : []),
    ...times(smoke, k => puff(hearth, k / smoke)),
  ]
  if (settings.halo) world.anims.push(halo(hearth))
  world.anims.push((t, step) => {
    for (const move of movers) move(t, Math.min(step, MAX_STEP))
  })
}

/**
 * Each sprite has a material of its own, because the callbacks change opacity, turn and colour one
 * by one. Orders run from 3 for smoke and halo to 5 for the inner flames: the higher is drawn
 * later.
 */
function addSprite(world: MapWorld, order: number, settings: SpriteMaterialParameters): Sprite {
  const sprite = new Sprite(new SpriteMaterial(settings))
  sprite.renderOrder = order
  world.group.add(sprite)
  return sprite
}

/** They cover each other: added up, two dozen flames are one white blot. */
function flameSprite(world: MapWorld, color: string, order = 4): Sprite {
  return addSprite(world, order, { ...GLOWING, blending: NormalBlending, map: tallFlameTex(), color })
}

/**
 * Flame 0 stands in the middle at full height, and the rest get lower outwards. With 24 flames,
 * flame 6 has `out` = 0.85 * 0.5 = 0.425 and a height of 0.42 + 0.5 * 0.575 = 0.71 of `h`, before
 * chance moves it by up to 15 %.
 */
function flame({ world, base, r, h, n, wide = 1, R }: Hearth, k: number): FrameCallback {
  const inner = k % 3 === 2
  const out = Math.sqrt(k / n) * 0.85
  const [dx, , dz] = around(GOLDEN_ANGLE * k, r * out, 0)
  const height = h * (k ? 0.42 + 0.5 * (1 - out) : 1) * (0.85 + 0.3 * R()) * (inner ? 0.62 : 1)
  const [width, ph] = [height * (inner ? 0.3 : 0.42) * (0.8 + 0.3 * R()) * wide, 10 * R()]
  const { scale, position, material } = inner
    ? flameSprite(world, '#ffd890', 5)
    : flameSprite(world, '#ff7424')
  const flicker = (t: number) => {
    const wind = WIND_UNIFORMS.uWind.value
    const leap = 0.78 + 0.22 * Math.sin(7.3 * t + ph) * Math.sin(4.1 * t + 2 * ph)
    const tall = height * leap
    scale.set(width * (0.9 + 0.14 * Math.sin(6 * t + ph)), tall, 1)
    // A sprite is placed by its middle: 0.47 of its height keeps the foot just under the base,
    // however high it leaps.
    position
      .set(
        dx + 0.06 * r * Math.sin(2.7 * t + ph) + 0.08 * tall * wind.x,
        0.47 * tall,
        dz + 0.08 * tall * wind.y,
      )
      .add(base)
    material.rotation = 0.05 * Math.sin(1.9 * t + ph)
    material.opacity = 0.7 + 0.3 * leap
  }
  // Gives it a place and a size before the first frame.
  flicker(0)
  return flicker
}

function tongue({ world, base, r, h, R }: Hearth, k: number): FrameCallback {
  const sprite = flameSprite(world, k % 2 ? '#ffb050' : '#ff6a1e')
  const start = new Vector3()
  // A first age between 0 and 1.2 against a life of 1 staggers the births; one that starts above 1
  // is born on its first step.
  let [age, life, size] = [1.2 * R(), 1, 0]
  // Hidden until its birth sets `start` and `size`.
  sprite.visible = false
  return (_t, step) => {
    age += step
    if (age > life) {
      age = 0
      life = 0.5 + 0.7 * R()
      start.set(...around(TAU * R(), 0.6 * r * R(), h * (0.3 + 0.4 * R()))).add(base)
      size = 0.2 * h * (0.6 + 0.6 * R())
      sprite.visible = true
    }
    const f = age / life
    const wind = WIND_UNIFORMS.uWind.value
    sprite.position.set(0.12 * f * h * wind.x, 0.5 * (h * f + size), 0.12 * f * h * wind.y).add(start)
    sprite.scale.set(0.45 * size * (1 - 0.6 * f), size * (1 - 0.5 * f), 1)
    sprite.material.opacity = 0.9 * (1 - f)
  }
}

function sparkCloud({ world, base, r, h, R }: Hearth, count: number): FrameCallback {
  const geometry = new BufferGeometry()
  for (const name of ['position', 'color'])
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(3 * count), 3))
  const points = new Points(geometry, emberMaterial({ size: h > 4 ? 0.13 : 0.06, vertexColors: true }))
  // three.js keeps the bounds it first worked out, and would cull the sparks by them after they
  // had moved.
  points.frustumCulled = false
  points.renderOrder = 5
  world.group.add(points)
  const life = times(count, () => ({ t: 4 * R(), life: 0, p: new Vector3(), v: new Vector3() }))
  const [fire, simulation] = [{ points, life, base, r, h }, emberSimulation(world)]
  simulation.ajouter(fire)
  return (_t, step) => {
    // Stepped here only when the shared simulation is not active; both work on the same `fire`.
    if (!simulation.actif()) stepEmbers(fire, step, R)
  }
}

/**
 * `head` runs from 0 to just below 1 and spreads the first births over a life of 9: with 16 puffs
 * the last starts at 8.44 and is born after 0.56, the first after 9.
 */
function puff({ world, base, r, h, R }: Hearth, head: number): FrameCallback {
  const sprite = addSprite(world, 3, {
    map: smokeTex(),
    color: '#2a2420',
    opacity: 0,
    transparent: true,
    depthWrite: false,
  })
  const start = new Vector3()
  let [age, life, ph] = [9 * head, 9, 0]
  sprite.visible = false
  return (t, step) => {
    age += step
    if (age > life) {
      age = 0
      life = 8 + 3 * R()
      start.set(jitter(R, r), 0.75 * h, jitter(R, r)).add(base)
      ph = 10 * R()
      sprite.visible = true
    }
    const f = age / life
    const wind = WIND_UNIFORMS.uWind.value
    sprite.position
      .set(1.2 * f * h * wind.x + 0.5 * Math.sin(0.3 * t + ph), 1.6 * h * f, 1.2 * f * h * wind.y)
      .add(start)
    sprite.scale.setScalar(h * (0.35 + 0.9 * f))
    // Nothing at birth and at death, so neither shows; the peak is 0.42, a sixth of the way
    // through.
    sprite.material.opacity = Math.min(1, 6 * f) * (1 - f) * 0.5
    // The smoke has gone cold after 0.4 of its life. Both colours are shared, and `lerpColors`
    // writes to the sprite's own.
    sprite.material.color.lerpColors(LIT_SMOKE, COLD_SMOKE, Math.min(1, 2.5 * f))
    sprite.material.rotation = ph + 0.05 * t
  }
}

function halo({ world, base, h }: Hearth): FrameCallback {
  const { position, scale, material } = addSprite(world, 3, {
    ...GLOWING,
    map: haloTex(),
    color: '#ff7a2a',
    opacity: 0.34,
  })
  position.copy(base).y += 0.3 * h
  scale.setScalar(1.4 * h)
  return t => {
    material.opacity = 0.34 + 0.08 * Math.sin(6.3 * t) * Math.sin(2.9 * t)
  }
}
