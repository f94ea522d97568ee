// What a bullet leaves in a wall or in the ground: a chipped hole, and a puff of its dust.
import {
  Group,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  PlaneGeometry,
  Quaternion,
  type Scene,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { BeforeDrawing, Carrier, mayMove } from '../../shared/carrier'
import { TAU } from '../../shared/maths'
import type * as T from '../types'
import { glowTexture, pixelTexture } from './effect-material'

const MAX = 60
const SIZE = 0.03
const PUFF = { life: 0.5, speed: 0.4 }
const DUST = { size: 1, opacity: 0.6 }
/** It must be seen past the gun and the laser: in `twice` metres it looks twice as large as it would be. */
const BLOOD = { size: 3.5, opacity: 1, twice: 12 }

function holeTexture() {
  return pixelTexture(16, 16, (px, py) => {
    const [x, y] = [px - 7.5, py - 7.5]
    const angle = Math.atan2(y, x)
    const d = Math.hypot(x, y) / 8
    if (d > 0.75 + 0.25 * Math.sin(5 * angle + 1.3) * Math.sin(3 * angle)) return null
    if (d < 0.3) return '#050403'
    if (d < 0.42) return '#2a2622'
    return (7 * px + 3 * py) % 5 === 0 ? '#6a645c' : '#8c857a'
  })
}

/** Tongues that burst apart, with drops between them. */
function bloodTexture() {
  return pixelTexture(24, 24, (px, py) => {
    const [x, y] = [px - 11.5, py - 11.5]
    const angle = Math.atan2(y, x)
    const d = Math.hypot(x, y) / 12
    const edge = 0.5 + 0.2 * Math.sin(5 * angle + 1) + 0.25 * Math.sin(9 * angle) * Math.sin(3 * angle + 2)
    if (d < edge) return d < 0.6 * edge ? '#a0140c' : '#700c07'
    return d < 1 && (px * px + 5 * py) % 9 === 0 ? '#700c07' : null
  })
}

let _blood: SpriteMaterial | null = null

/** Shows from afar that a shot went into somebody: his drops of blood are smaller than a pixel there. */
export function splash(
  scene: Scene,
  { puffs }: T.BulletHoles,
  point: Vector3,
  { origin, dir }: T.EngineState['bore'],
): void {
  _blood ??= new SpriteMaterial({
    map: bloodTexture(),
    transparent: true,
    depthWrite: false,
  })
  const sprite = new Sprite(_blood.clone())
  const size = BLOOD.size * (1 + point.distanceTo(origin) / BLOOD.twice)
  sprite.userData = { size, opacity: BLOOD.opacity }
  sprite.material.rotation = TAU * Math.random()
  sprite.position.copy(point).addScaledVector(dir, -0.06)
  sprite.scale.setScalar(0.04 * size)
  scene.add(sprite)
  puffs.push({ sprite, age: 0, v: dir.clone().multiplyScalar(-PUFF.speed).setY(PUFF.speed) })
}

const FACING = new Vector3(0, 0, 1)
const _spin = new Quaternion()

export class BulletHoles implements T.BulletHoles {
  /** Oldest first. */
  readonly list: Mesh[] = []
  readonly puffs: T.BulletHoles['puffs'] = []
  private readonly geometry = new PlaneGeometry(SIZE, SIZE)
  private readonly material = new MeshLambertMaterial({
    map: holeTexture(),
    alphaTest: 0.5,
    polygonOffset: true,
    polygonOffsetFactor: -3,
    polygonOffsetUnits: -3,
  })
  private readonly dust = new SpriteMaterial({
    map: glowTexture('#8a8278', '#4a4540'),
    transparent: true,
    depthWrite: false,
    opacity: DUST.opacity,
  })

  /** What holes are in that may turn or go. */
  private readonly carriers = new Map<Mesh, Carrier>()

  constructor(private readonly scene: Scene) {
    // Never seen: with them the renderer learns to draw both before the first shot.
    const samples = new Group()
    samples.visible = false
    samples.add(new Mesh(this.geometry, this.material), new Sprite(this.dust))
    scene.add(samples)
    samples.add(new BeforeDrawing(() => this.follow()))
  }

  add(point: Vector3, normal: Vector3, on?: Object3D): void {
    const hole = new Mesh(this.geometry, this.material)
    hole.name = 'impact de balle'
    hole.position.copy(point).addScaledVector(normal, 0.001)
    hole.quaternion.setFromUnitVectors(FACING, normal)
    hole.quaternion.multiply(_spin.setFromAxisAngle(FACING, Math.random() * Math.PI))
    this.scene.add(hole)
    this.list.push(hole)
    if (on && mayMove(on)) this.carriers.set(hole, new Carrier(on))
    while (this.list.length > MAX) this.close(this.list[0]!)

    const sprite = new Sprite(this.dust.clone())
    sprite.userData = DUST
    sprite.position.copy(point).addScaledVector(normal, 0.03)
    sprite.scale.setScalar(0.04)
    this.scene.add(sprite)
    this.puffs.push({ sprite, age: 0, v: normal.clone().multiplyScalar(PUFF.speed) })
  }

  update(step: number): void {
    for (let i = this.puffs.length - 1; i >= 0; i--) {
      const puff = this.puffs[i]
      const { sprite } = puff
      puff.age += step
      if (puff.age >= PUFF.life) {
        sprite.removeFromParent()
        sprite.material.dispose()
        this.puffs.splice(i, 1)
        continue
      }
      sprite.position.addScaledVector(puff.v, step)
      const { size, opacity } = sprite.userData as typeof DUST
      sprite.scale.setScalar(size * (0.04 + 0.25 * puff.age))
      sprite.material.opacity = opacity * Math.max(0, 1 - puff.age / PUFF.life)
    }
  }

  /** Puffs blow away by themselves. */
  clear(): void {
    while (this.list.length) this.close(this.list[0]!)
  }

  private close(hole: Mesh): void {
    hole.removeFromParent()
    this.carriers.delete(hole)
    this.list.splice(this.list.indexOf(hole), 1)
  }

  private follow(): void {
    for (const [hole, carrier] of this.carriers) {
      // The scene is counting its children just now.
      if (carrier.gone) hole.visible = !this.carriers.delete(hole)
      else if (carrier.moved()) hole.applyMatrix4(carrier.by)
    }
  }
}
