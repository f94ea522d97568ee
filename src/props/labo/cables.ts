// Cables, pipes and conduits that snake over the ground between the camp's machines.

import { Mesh, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import { surfaceAt } from '../../world/outdoors/roads'
import type { MapItem, MapWorld } from '../../world/types'
import { tubeAlong } from './kit'
import { labSurface } from './matieres'

const CABLE_KINDS: Record<string, [radius: number, colour: string, roughness: number]> = {
  câble: [0.018, '#141516', 0.85],
  tuyau: [0.05, '#3c5a78', 0.5],
  gaine: [0.035, '#d8b020', 0.6],
}
/** Metres between two bends, at most, and the width of the lane in which they wander. */
const BEND_EVERY = 0.6
const LANE = 0.25

export function cable(world: MapWorld, item: MapItem): void {
  const { kind = 'câble', pts = [] } = item
  // A kind missing from the table falls back to câble, and Object.hasOwn keeps inherited names
  // such as toString from passing for one.
  const [radius, color, roughness] = CABLE_KINDS[Object.hasOwn(CABLE_KINDS, kind) ? kind : 'câble']
  const random = rngOf(item.id)
  const points: Vector3[] = []
  for (let i = 1; i < pts.length; i++) {
    const [[x0, z0], [x1, z1]] = [pts[i - 1], pts[i]]
    const length = Math.hypot(x1 - x0, z1 - z0) || 1
    const steps = Math.max(1, Math.ceil(length / BEND_EVERY))
    // Later legs skip t = 0, because the leg before has already pushed that corner. A leg of 1.5 m
    // gets ceil(2.5) = 3 steps of 0.5 m.
    for (let t = i === 1 ? 0 : 1; t <= steps; t++) {
      // Zero at both ends of a leg, so the cable passes through the given points. Between them it
      // strays up to 0.125 m to either side; the division by the length is needed because the
      // direction it multiplies is as long as the leg.
      const aside = t % steps ? ((random() - 0.5) * LANE) / length : 0
      const x = lerp(x0, x1, t / steps) - (z1 - z0) * aside
      const z = lerp(z0, z1, t / steps) + (x1 - x0) * aside
      points.push(new Vector3(x, surfaceAt(world, x, z) + 0.9 * radius, z))
    }
  }
  // An empty `pts`, or a single point, leaves nothing to draw.
  if (points.length < 2) return
  const material = labSurface(`cable:${kind}`, roughness, { color, metalness: 0.05, flatShading: true })
  const mesh = new Mesh(tubeAlong(points, radius, 5, 3 * points.length), material)
  world.add(Object.assign(mesh, { name: kind, receiveShadow: true }), item, false)
}
