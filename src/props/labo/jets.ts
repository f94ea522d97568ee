// The mist that the airlock's ceiling sprays while somebody is being decontaminated.

import { BufferAttribute, BufferGeometry, Points, PointsMaterial, type Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import type { MapWorld } from '../../world/types'

/** A drop reaches the floor in under two thirds of a second, so its slot is free before the pool comes round. */
const POOL = 320
const DROPS_PER_SECOND = 480
const GRAVITY = 6
/**
 * After a stall, one step emits at most 480 × 0.05 = 24 drops and moves them only a short way.
 */
const LONGEST_STEP = 0.05
const HIDDEN = -999

/**
 * Keeps the airlock object and reads spraying at every step, so its owner can switch the mist on
 * and off. There must be at least one nozzle.
 */
export function addJets(
  world: MapWorld,
  airlock: { nozzles: readonly Vector3[]; spraying: number },
  floor: number,
  seed: number,
): void {
  const positions = Float32Array.from({ length: 3 * POOL }, (_, i) => (i % 3 === 1 ? HIDDEN : 0))
  const velocities = new Float32Array(3 * POOL)
  const lives = new Float32Array(POOL)
  const attribute = new BufferAttribute(positions, 3)
  const random = rng(seed)
  // One running count picks both the slot and the nozzle, so the nozzles take turns.
  let emitted = 0
  // Carries the fraction of a drop over: at 144 steps a second, 3.33 are due, 3 fall and 0.33
  // waits.
  let owed = 0

  const emit = () => {
    const slot = emitted % POOL
    airlock.nozzles[emitted++ % airlock.nozzles.length].toArray(positions, 3 * slot)
    const angle = TAU * random()
    const speed = 0.4 + 0.9 * random()
    velocities[3 * slot] = speed * Math.cos(angle)
    velocities[3 * slot + 1] = -(1.6 + 1.2 * random())
    velocities[3 * slot + 2] = speed * Math.sin(angle)
    lives[slot] = 0.7 + 0.3 * random()
  }
  const fall = (slot: number, dt: number) => {
    const y = 3 * slot + 1
    lives[slot] -= dt
    velocities[y] -= GRAVITY * dt
    for (let k = y - 1; k <= y + 1; k++) positions[k] += velocities[k] * dt
    if (lives[slot] > 0 && positions[y] >= floor) return
    lives[slot] = 0
    positions[y] = HIDDEN
  }
  world.anims.push((_elapsed, step) => {
    const dt = Math.min(step, LONGEST_STEP)
    // Stopping the spray only stops new drops; those in the air still fall.
    if (airlock.spraying > 0) for (owed += DROPS_PER_SECOND * dt; owed >= 1; owed--) emit()
    for (let slot = 0; slot < POOL; slot++) {
      if (lives[slot] <= 0) continue
      fall(slot, dt)
      // Set only when a drop has moved, so an idle pool uploads nothing.
      attribute.needsUpdate = true
    }
  })

  const mist = new Points(
    new BufferGeometry().setAttribute('position', attribute),
    new PointsMaterial({ size: 0.032, color: '#b4c4cc', transparent: true, opacity: 0.6, depthWrite: false }),
  )
  mist.name = 'jets de décontamination'
  // The bounds three computes once would not follow the drops, and could hide the mist while it is
  // in view.
  mist.frustumCulled = false
  mist.userData.noPick = true
  world.group.add(mist)
}
