// The droplets that rain throws up near the camera, as the processor moves them.
import { BufferAttribute, BufferGeometry, Points, PointsMaterial } from 'three'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { LandingGrid } from './assise'

/** The height at which a point is out of sight. */
export const HIDDEN = -999
const DROPLETS = 900

/** Points that all begin out of sight. */
export function hiddenPoints(count: number): BufferAttribute {
  // The middle one of each three numbers is y, the one that hides the point.
  return new BufferAttribute(
    new Float32Array(3 * count).map((_, i) => (i % 3 === 1 ? HIDDEN : 0)),
    3,
  )
}

/**
 * A ring of droplets that are reused without allocation. `start` writes positions but does not
 * mark them for upload; `update` does, so it has to run after the starts of a frame.
 */
export class Splashes {
  readonly points: Points
  private readonly position = hiddenPoints(DROPLETS)
  private readonly velocities = new Float32Array(3 * DROPLETS)
  private readonly lives = new Float32Array(DROPLETS)
  private oldest = 0

  /** The wind's speed in x and z, which carries them. */
  constructor(
    private readonly landing: LandingGrid,
    private readonly windX: number,
    private readonly windZ: number,
  ) {
    this.points = new Points(
      new BufferGeometry().setAttribute('position', this.position),
      new PointsMaterial({
        color: '#a8b6cc',
        size: 2,
        sizeAttenuation: false,
        transparent: true,
        opacity: 0.85,
        depthWrite: false,
      }),
    )
    this.points.name = 'éclaboussures'
    // The bounding sphere that three would compute once does not follow points that move.
    this.points.frustumCulled = false
  }

  /**
   * Throws three droplets and takes over the oldest slots, alive or not: 300 impacts go round the
   * ring. The wind is added here once and stays in their velocity.
   */
  start(x: number, y: number, z: number): void {
    for (let k = 0; k < 3; k++) {
      const i = this.oldest
      this.oldest = (i + 1) % DROPLETS
      const angle = between(0, TAU)
      const speed = between(0.5, 1.4)
      this.position.setXYZ(i, x, y + 0.02, z)
      this.velocities[3 * i] = speed * Math.cos(angle) + this.windX
      this.velocities[3 * i + 1] = between(1.1, 2.3)
      this.velocities[3 * i + 2] = speed * Math.sin(angle) + this.windZ
      this.lives[i] = between(0.25, 0.45)
    }
  }

  update(step: number): void {
    const { lives, velocities, position, landing } = this
    for (let i = 0; i < DROPLETS; i++) {
      if (lives[i] <= 0) continue
      lives[i] -= step
      velocities[3 * i + 1] -= 9.8 * step
      for (let k = 3 * i; k < 3 * i + 3; k++) position.array[k] += velocities[k] * step
      // A droplet that meets the ground or a roof dies, and the next line hides it in the same
      // step. From then on its slot is skipped until `start` takes it again.
      if (position.getY(i) < landing.at(position.getX(i), position.getZ(i))) lives[i] = 0
      if (lives[i] <= 0) position.setY(i, HIDDEN)
    }
    position.needsUpdate = true
  }
}
