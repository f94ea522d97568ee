// The moving part of every open fire that a model asks for: nine tongues of flame, and sparks that rise from them.
import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  type Matrix4,
  Points,
  Sphere,
  Sprite,
  SpriteMaterial,
  type Texture,
  Vector3,
} from 'three'
import { emberMaterial } from '../../effects/air/braises'
import { TAU } from '../../shared/maths'
import { type Generator, rngOf } from '../../shared/random'
import { makeTexture, type Painter } from '../../world/textures/tex'
import type { FrameCallback, MapItem, MapWorld, ModelInfo } from '../../world/types'

const FLAMES = 9
const EMBERS = 40
/** Seconds that a spark lives at most, metres above the fire's foot where it is born, and metres a second that it rises. */
const EMBER_LIFE = 2.5
const EMBER_START = 0.5
const EMBER_SPEED = 1.6
/**
 * Added light looks the same in whatever order the flames are drawn, and without depth writing
 * none cuts a hole in another. Fog would add its own colour to the glow.
 */
const GLOWING = { transparent: true, blending: AdditiveBlending, depthWrite: false, fog: false }

interface Hearth {
  base: Vector3
  /** Radius over which it burns, and the height of its tallest flame. */
  r: number
  h: number
  random: Generator
}

export function fire(world: MapWorld, item: MapItem, info: ModelInfo, placement: Matrix4): void {
  // The model must have a `fire` entry; only its radius and height have defaults.
  const { y, r = 0.7, h = 2.4 } = info.fire!
  // Placement moves the foot of the fire but does not scale r or h. The id is the seed, so a fire
  // burns alike each time. Flames draw from the generator before embers, and swapping them would
  // change both.
  const hearth = { base: new Vector3(0, y, 0).applyMatrix4(placement), r, h, random: rngOf(item.id || 'feu') }
  const flicker = addFlames(world, hearth)
  const rise = addEmbers(world, hearth)
  world.anims.push((t, step) => {
    flicker(t, step)
    rise(t, step)
  })
}

export function flameTex(): Texture {
  const painter: Painter = (u, v) => {
    const up = 1 - v
    // 1 on the middle line, 0 at the flame's edge. The width grows with v: at v = 1 the edge is
    // 0.55 of the way out, near v = 0 the flame is a point, and 0.05 keeps the division from zero.
    const core = 1 - Math.abs(2 * u - 1) / Math.max(0.05, v ** 0.8 * (0.55 + 0.45 * Math.sin(3.1 * up)))
    // Fades over the first quarter of v and the last sixth, so the square of the sprite does not
    // show.
    const alpha = 255 * Math.max(0, core) * Math.min(1, 4 * v) * Math.min(1, 6 * up)
    return [255, 120 + 120 * core * v, 40 + 80 * core * v * v, alpha]
  }
  return makeTexture('flamme', 64, () => painter, { alpha: true, repeat: false })
}

function addFlames(world: MapWorld, { base, r, h, random }: Hearth): FrameCallback {
  const sprites = Array.from({ length: FLAMES }, (_, k) => {
    const angle = (TAU * k) / FLAMES
    // The first flame stands in the middle at full height; the others ring it at 0.3 to 0.8 of the
    // radius and 0.45 to 0.85 of the height.
    const [distance, height] = k ? [r * (0.3 + 0.5 * random()), h * (0.45 + 0.4 * random())] : [0, h]
    // A material for each flame, because each has its own opacity.
    const sprite = new Sprite(new SpriteMaterial({ ...GLOWING, map: flameTex(), color: '#ffb060' }))
    sprite.renderOrder = 4
    sprite.userData = {
      x: base.x + Math.cos(angle) * distance,
      z: base.z + Math.sin(angle) * distance,
      h: height,
      ph: 10 * random(),
    }
    return sprite
  })
  world.group.add(...sprites)
  const flicker = (t: number) => {
    for (const { userData, scale, position, material } of sprites) {
      const { x, z, h, ph } = userData
      // Stays between 0.5 and 1. Two sines of different speed keep the beat from being heard as
      // one, and `ph` sets the flames apart.
      const leap = 0.75 + 0.25 * Math.sin(9 * t + ph) * Math.sin(5.3 * t + 2 * ph)
      scale.set(0.55 * h * (0.9 + 0.2 * Math.sin(7 * t + ph)), h * leap, 1)
      // A sprite is placed by its middle, so half its present height is added and the foot stays
      // on the ground while the flame leaps.
      position.set(x + 0.05 * Math.sin(3 * t + ph), base.y + (h * leap) / 2, z)
      material.opacity = 0.65 + 0.35 * leap
    }
  }
  // Gives the sprites size and place before the first frame calls.
  flicker(0)
  return flicker
}

function addEmbers(world: MapWorld, { base, r, h, random }: Hearth): FrameCallback {
  // Twice as high as the flames, or those of a fireplace would fly up before its chimney.
  const life = Math.min(EMBER_LIFE, (2 * h - EMBER_START) / EMBER_SPEED)
  // Sets a new place and drift but not the age, which is the caller's to set.
  const relight = (ember: { t: number; x: number; z: number; vx: number; vz: number }) => {
    ember.x = base.x + r * (random() - 0.5)
    ember.z = base.z + r * (random() - 0.5)
    ember.vx = 0.4 * (random() - 0.5)
    ember.vz = 0.4 * (random() - 0.5)
    return ember
  }
  // Ages are spread over 3 s, or all the sparks would rise in one cloud.
  const embers = Array.from({ length: EMBERS }, () => relight({ t: 3 * random(), x: 0, z: 0, vx: 0, vz: 0 }))
  const position = new BufferAttribute(new Float32Array(3 * EMBERS), 3)
  const geometry = new BufferGeometry().setAttribute('position', position)
  // Set by hand: three.js would compute it once, from positions that are still zero, and could
  // hide the sparks wrongly. It covers the highest spark, 4.5 m above the foot.
  geometry.boundingSphere = new Sphere(base.clone().setY(base.y + 2.5), 3 + r)
  world.group.add(new Points(geometry, emberMaterial({ color: '#ffb050', size: 0.06 })))

  return (_t, step) => {
    for (let i = 0; i < EMBERS; i++) {
      const ember = embers[i]
      ember.t += step
      // The remainder is kept, so sparks stay spread whatever the step: with a life of 2.5, an age
      // of 2.53 becomes 0.03.
      if (ember.t > life) relight(ember).t %= life
      const { t, x, z, vx, vz } = ember
      position.setXYZ(
        i,
        x + vx * t + 0.1 * Math.sin(4 * t + i),
        base.y + EMBER_START + EMBER_SPEED * t,
        z + vz * t,
      )
    }
    // Without this the new positions would not reach the graphics card.
    position.needsUpdate = true
  }
}
