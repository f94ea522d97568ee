// The fire that leaps from a muzzle, and the light that it throws: one for all guns, so that the number of lights
// never changes.
import {
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PointLight,
  Sprite,
  SpriteMaterial,
  type Vector3,
} from 'three'
import { GLOWING, glowTexture, pixelTexture } from './effect-material'

const FLAME = { length: 0.16, height: 0.06 }
/** Reach of a pistol's flash; it grows with the square root of the flash's size. */
export const FLASH_REACH = 6
export const FLASH_INTENSITY = 40
/** The first of three frames burns brighter. */
export const FIRST_BURST = 1.6

let light: PointLight | null = null

/** `userData.arme` names the gun that lit it last. */
export function flashLight(): PointLight {
  if (light) return light
  light = new PointLight('#ffb050', 0, FLASH_REACH, 2)
  light.name = 'éclair des tirs'
  return light
}

/** Its root is the first column. */
function flameTexture() {
  const halves = Array.from({ length: 32 }, (_, x) => {
    const n = x / 32
    return 8 * (n < 0.25 ? 0.5 + 2 * n : 1 - (n - 0.25) / 0.75) * (0.8 + 0.2 * Math.random())
  })
  return pixelTexture(32, 16, (x, y) => {
    const n = x / 32
    const off = Math.abs(y + 0.5 - 8) / Math.max(0.5, halves[x])
    if (off > 1) return null
    const heat = (1 - off) * (1 - 0.7 * n)
    return heat > 0.55 ? '#fff6d0' : heat > 0.3 ? '#ffc04a' : '#ff6a12'
  })
}

export interface MuzzleFlash {
  group: Group
  star: Sprite
  flames: Mesh<PlaneGeometry, MeshBasicMaterial>[]
}

/** Hidden until it is lit. */
export function muzzleFlash(muzzle: Vector3, scale: number): MuzzleFlash {
  const group = new Group()
  group.name = 'flamme de bouche'
  group.position.copy(muzzle)
  group.scale.setScalar(scale)
  group.visible = false
  const star = new Sprite(new SpriteMaterial({ ...GLOWING, map: glowTexture('#ffd27a', '#ff7a1a') }))
  const material = new MeshBasicMaterial({ ...GLOWING, map: flameTexture(), side: DoubleSide })
  const flames = [0, Math.PI / 2].map(turn => {
    const flame = new PlaneGeometry(FLAME.length, FLAME.height)
    flame
      .translate(FLAME.length / 2, 0, 0)
      .rotateX(turn)
      .rotateY(-Math.PI / 2)
    return new Mesh(flame, material)
  })
  group.add(star, ...flames)
  return { group, star, flames }
}

/** No two shots burn alike. */
export function shuffleFlash({ group, star, flames }: MuzzleFlash): void {
  star.scale.setScalar(0.14 + 0.08 * Math.random())
  star.material.rotation = Math.random() * Math.PI
  for (const flame of flames) flame.scale.set(1, 0.8 + 0.5 * Math.random(), 0.7 + 0.6 * Math.random())
  group.rotation.z = Math.random() * Math.PI
}
