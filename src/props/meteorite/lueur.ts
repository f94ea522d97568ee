// Brings a placed meteorite to life: its glow in the air and on the ground, three low lights, red smoke and the
// tentacles. All of it pulses together.
import {
  AdditiveBlending,
  DoubleSide,
  Float32BufferAttribute,
  type Matrix4,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { fract, TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { haloTex, smokeTex } from '../../world/textures/textures'
import type { MapItem, MapWorld, ModelInfo } from '../../world/types'
import { builtMaterial, bumpCopy } from '../final'
import { addGroundMesh } from '../sol/bourrelets'
import { gridIndex, METEORITE_RADIUS } from '../sol/terrain'
import { triangleSoup } from '../vegetation/formes'
import { METEOR_MATERIAL } from './roche'
import { meteorTentacles } from './tentacules'

/**
 * Marks the lights asked for here, and is how the animation finds them again among the world's
 * lights.
 */
const LIGHT_KIND = 'météorite'
const PUFFS = 26
/**
 * `lift` holds the disc above the ground, or the two surfaces would flicker through each other.
 */
const DISC = { rings: 10, sides: 32, lift: 0.12 }
const GLOWING = { blending: AdditiveBlending, transparent: true, depthWrite: false }

/**
 * What is drawn once for a puff. Its place, size and opacity at any time follow from these and
 * `t`.
 */
interface Puff {
  sprite: Sprite
  start: Vector3
  phase: number
  life: number
  rise: number
  size: number
  driftX: number
  driftZ: number
}

/**
 * Sets everything up around the glow's centre in the world, then adds one animation that works out
 * each value from `t`.
 */
export function meteorFx(
  world: MapWorld,
  item: MapItem,
  info: ModelInfo,
  placement: Matrix4,
  scale: number,
): void {
  // Without a glow the halo has size 0, and without notches no tentacles are made.
  const { glow = { y: 0, size: 0 }, notches = [] } = info
  const centre = new Vector3(0, glow.y, 0).applyMatrix4(placement)
  const halo = addHalo(world, centre, glow.size * scale * 1.15)
  const pool = addGroundGlow(world, centre, METEORITE_RADIUS * scale * 2.3)
  askLights(world, centre, scale)
  const puffs = addSmoke(world, centre, scale, hashStr(item.id) + 7)
  const writhe = notches.length ? meteorTentacles(world, notches, placement, scale, hashStr(item.id)) : null

  world.anims.push(t => {
    // Swings between 0.5 and 1.06 at the widest. The slower sine carries the beat and the faster
    // one keeps it uneven.
    const pulse = 0.78 + 0.22 * Math.sin(1.3 * t) + 0.06 * Math.sin(4.7 * t + 1)
    // Looked up by name at each frame, and skipped when there is none. The material belongs to the
    // rock, not to this placement.
    const rock = builtMaterial<MeshStandardMaterial>(METEOR_MATERIAL)
    if (rock) rock.emissiveIntensity = 2.6 * pulse
    // 1 while the world sets no value. It scales the halo, the pool and the lights, but not the
    // rock's own glow.
    const life = world.lueurMeteorite ?? 1
    halo.opacity = Math.min(1, 0.5 * pulse * life)
    pool.opacity = Math.min(1, 0.6 * pulse * life)
    // Starts from each light's `base`, not its last intensity, or the factor would multiply up
    // frame after frame. At a life of 1 it runs from about 0.88 to 1.07.
    for (const light of world.lights) {
      if (light.userData.kind === LIGHT_KIND)
        light.intensity = light.userData.base * (0.7 + 0.35 * pulse) * life
    }
    // The tentacles move here only while `lueurMeteorite` has no value.
    if (world.lueurMeteorite === undefined) writhe?.(t)
    for (const puff of puffs) drift(puff, t)
  })
}

function addSprite(world: MapWorld, material: SpriteMaterial, order: number): Sprite {
  const sprite = new Sprite(material)
  sprite.renderOrder = order
  sprite.userData.noPick = true
  world.group.add(sprite)
  return sprite
}

/**
 * Answers the material, because the pulse changes only the opacity.
 */
function addHalo(world: MapWorld, centre: Vector3, size: number): SpriteMaterial {
  const material = new SpriteMaterial({
    ...GLOWING,
    map: bumpCopy(haloTex()),
    color: '#ff6a24',
    opacity: 0.5,
  })
  const sprite = addSprite(world, material, 6)
  sprite.position.copy(centre)
  sprite.scale.setScalar(size)
  return material
}

/**
 * A round grid whose vertices each take the height of the ground, so the glow follows slopes.
 */
function addGroundGlow(world: MapWorld, centre: Vector3, radius: number): MeshBasicMaterial {
  const positions: number[] = []
  const uvs: number[] = []
  // Both loops include their end: 11 rings of 33 vertices. The last vertex of a ring repeats the
  // first in place, which closes the circle.
  for (let i = 0; i <= DISC.rings; i++) {
    for (let k = 0; k <= DISC.sides; k++) {
      const [out, angle] = [i / DISC.rings, (k / DISC.sides) * TAU]
      const [u, v] = [out * Math.cos(angle), out * Math.sin(angle)]
      const [x, z] = [centre.x + u * radius, centre.z + v * radius]
      positions.push(x, world.heightAt(x, z) + DISC.lift, z)
      // Sets the halo's middle at the centre of the disc and its edge at the rim.
      uvs.push(0.5 + u * 0.5, 0.5 + v * 0.5)
    }
  }
  const disc = triangleSoup(positions)
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
    .setIndex(gridIndex(DISC.rings + 1, DISC.sides + 1))
  const material = new MeshBasicMaterial({
    ...GLOWING,
    map: bumpCopy(haloTex()),
    color: '#ff4a10',
    opacity: 0.6,
    side: DoubleSide,
    forceSinglePass: true,
  })
  // Drawn after the smoke (4) and before the halo (6).
  addGroundMesh(world, 'lueur au sol', disc, material).renderOrder = 5
  return material
}

/**
 * A third of a turn apart, each 1.2 above the ground at its own spot.
 */
function askLights(world: MapWorld, centre: Vector3, scale: number): void {
  for (let j = 0; j < 3; j++) {
    const angle = (j / 3) * TAU + 0.4
    const [x, z] = [centre.x + Math.cos(angle) * 3.4 * scale, centre.z + Math.sin(angle) * 3.4 * scale]
    world.light({
      x,
      y: world.heightAt(x, z) + 1.2,
      z,
      color: '#ff4a14',
      power: 2.2,
      kind: LIGHT_KIND,
      prio: 4,
    })
  }
}

/**
 * Puffs start in a ring from 0.75 to 1.45 times the rock's radius. They begin unseen, and `drift`
 * sets their opacity.
 */
function addSmoke(world: MapWorld, centre: Vector3, scale: number, seed: number): Puff[] {
  const random = rng(seed)
  return Array.from({ length: PUFFS }, () => {
    const [angle, distance] = [random() * TAU, METEORITE_RADIUS * scale * (0.75 + random() * 0.7)]
    const [x, z] = [centre.x + Math.cos(angle) * distance, centre.z + Math.sin(angle) * distance]
    const color = random() < 0.5 ? '#9a2a14' : '#c2401c'
    return {
      sprite: addSprite(
        world,
        new SpriteMaterial({ map: bumpCopy(smokeTex()), color, depthWrite: false, opacity: 0 }),
        4,
      ),
      start: new Vector3(x, world.heightAt(x, z) + 0.4, z),
      phase: random(),
      life: 7 + random() * 5,
      rise: 3 + random() * 4 * (scale / 3),
      size: (1.6 + random() * 1.6) * Math.sqrt(scale),
      driftX: (random() - 0.5) * 1.5,
      driftZ: (random() - 0.5) * 1.5,
    }
  })
}

/**
 * `c` is the part of its life that the puff has behind it: a life of 10 s and a phase of 0.25 give
 * 0.75 at 5 s. The phases keep the puffs from rising together.
 */
function drift({ sprite, start, phase, life, rise, size, driftX, driftZ }: Puff, t: number): void {
  const c = fract(t / life + phase)
  sprite.position.set(2 * c * driftX, c * rise, 2 * c * driftZ).add(start)
  sprite.scale.setScalar(size * (1 + 2.2 * c))
  // Zero at the start and again from five sixths of the life on, so the leap back to the ground is
  // not seen.
  sprite.material.opacity = 0.32 * Math.sin(Math.PI * Math.min(1, 1.2 * c)) * (1 - 0.4 * c)
}
