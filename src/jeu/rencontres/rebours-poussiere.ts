// Dust in a house that is coming down: it trickles from the ceilings, trails what falls, and rises where that lands.
import { type Object3D, Sprite, SpriteMaterial, type Texture, type Vector3 } from 'three'
import { between } from '../../shared/random'
import { tacheDouce } from './decor'

const OPACITE = 0.5

interface Bouffee {
  /** Metres, seconds, and the factor by which it grows. */
  size: number
  life: number
  color: string
  grow?: number
  /** A trickle, which sinks. */
  falling?: boolean
}

let tache: Texture | undefined

export class Poussiere {
  private readonly puffs = new Set<Bouffee & { sprite: Sprite; age: number; chute: number }>()

  constructor(private readonly parent: Object3D) {}

  puff(at: Vector3, bouffee: Bouffee): void {
    tache ??= tacheDouce(0.9, 0.5, 0.35)
    const sprite = new Sprite(
      new SpriteMaterial({ map: tache, color: bouffee.color, opacity: 0, depthWrite: false }),
    )
    sprite.position.copy(at)
    this.parent.add(sprite)
    this.puffs.add({ ...bouffee, sprite, age: 0, chute: bouffee.falling ? between(0.8, 1.8) : 0 })
  }

  update(step: number): void {
    for (const puff of this.puffs) {
      puff.age += step
      const { sprite, age, life, size, grow = 1, falling, chute } = puff
      const r = age / life
      sprite.position.y -= chute * step
      if (falling) sprite.scale.set(0.35 * size, size * (1 + r), 1)
      else sprite.scale.setScalar(size * (1 + (grow - 0.5) * r))
      sprite.material.opacity = OPACITE * (1 - r) * Math.min(1, 6 * age)
      if (r < 1) continue
      sprite.removeFromParent().material.dispose()
      this.puffs.delete(puff)
    }
  }
}
