// What a map's person has in place of a damage model until something hits him: it answers like a body at rest,
// so that a whole cast costs nothing.
import type { Vector3 } from 'three'
import type { Calibre, HitReport, ShootMode } from '../../wounds/types'

export class LazyShooter {
  readonly lazy = true
  /** Of the shot that is being fired: the real one takes it for as long. */
  size: Calibre = 1
  readonly enabled = false
  readonly cadence = 1
  readonly gaits = null
  readonly pieces = []
  readonly loose = []
  readonly pallor = { value: 0 }
  readonly spatter = { removeOn() {} }
  readonly reactor = { state: 'up', perm: {}, ghost: new Set(), cuts: [], idx: {}, dead: false, down: false }
  /** The real one, while it is being built slice by slice. */
  next: ShootMode | null = null

  constructor(private readonly arm: () => ShootMode) {}

  fireRay(origin: Vector3, dir: Vector3, strength?: number): HitReport | null {
    return this.fire(real => real.fireRay(origin, dir, strength))
  }
  fireRays(origin: Vector3, dirs: Vector3[], strength?: number): (HitReport | null)[] {
    return this.fire(real => real.fireRays(origin, dirs, strength))
  }
  private fire<R>(shot: (real: ShootMode) => R): R {
    const real = this.arm()
    const before = real.size
    real.size = this.size
    try {
      return shot(real)
    } finally {
      real.size = before
    }
  }
  gait(clip: string): string {
    return clip
  }
  update(): void {}
  sync(): void {}
  setEnabled(): void {}
  dispose(): void {
    this.next?.dispose()
  }
}

/** The placeholder, when a damage model is one. */
export function asLazy(shooter: ShootMode): LazyShooter | null {
  return shooter instanceof LazyShooter ? shooter : null
}

export function isLazy(shooter: ShootMode): boolean {
  return shooter instanceof LazyShooter
}
