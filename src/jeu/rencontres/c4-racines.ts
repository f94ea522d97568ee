// A door whose key is the C4 is no door: it is a wall of flesh that roots have grown over.
import type { BoxGeometry, Mesh } from 'three'
import type { LockRecord } from '../types'
import { buildRootWall } from './c4-racines-chair'

/** Metres that a plain leaf leaves free beside it. */
const JEU = 0.03

export const hasC4Key = ({ keys }: { keys: string[] }) => keys.some(key => /\bc4\b/i.test(key))

/** In the place of the plain leaf that it was given. */
export function dressRootWall({ pivot }: LockRecord): void {
  const planche = pivot?.children[0] as Mesh<BoxGeometry> | undefined
  if (!planche) return
  const mur = buildRootWall(planche.geometry.parameters.width + JEU)
  mur.position.x = planche.position.x
  pivot!.clear().add(mur)
}

/** It is gone: what stood in its place for shots, looks and the camera goes, too. */
export function blowRootWall({ pivot, obs, remplaces = [] }: LockRecord): void {
  if (obs) obs.off = true
  if (pivot) pivot.visible = false
  // Rays meet what shares a layer with them.
  for (const leaf of remplaces) leaf.pivot.traverse(part => part.layers.disableAll())
}
