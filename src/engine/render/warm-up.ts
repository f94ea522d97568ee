// Shows the renderer everything that a first shot brings: wounds, blur, spent shells, the muzzle flash. Without
// this, the game would halt at that shot while the graphics card learns how to draw it.

import { Vector3 } from 'three'
import type { Engine } from '../types'

const STEP = 1 / 30
const FRAMES = 8

/** `compile` starts the renderer's own preparation and ends with it; without it all happens at once. */
export async function warmUp(engine: Engine, compile?: () => Promise<unknown>): Promise<void> {
  const { state, vp, shooter, shells, focus, range, holes } = engine
  const { target, pistol, seed } = state
  if (!target) return
  const { size } = shooter
  if (pistol && !pistol.light.parent) vp.scene.add(pistol.light)
  shooter.setSize(4)

  target.root.visible = true
  target.root.updateMatrixWorld(true)
  const chest = new Vector3(0.06, 0.1, 0).add(target.bones.spine.getWorldPosition(new Vector3()))
  shooter.fireRay(new Vector3(0, 0, 3).add(chest), new Vector3(0, 0, -1), 1)
  for (const kind of shells.kinds) shells.eject(new Vector3(0.4, 0, 0.5).add(chest), new Vector3(), kind)

  if (compile) await compile()
  const { shadowMap } = vp.renderer
  const { autoUpdate } = shadowMap
  // With `compile` the lamps' shadows are drawn, and what throws them is known.
  if (compile) shadowMap.autoUpdate = false
  for (let i = 0; i < FRAMES; i++) {
    shooter.update(STEP)
    focus.update(STEP, i < FRAMES / 2 ? 1 : 0, chest)
    // Once with the blur and once without, when the wound has been at work for a moment.
    if (i % (FRAMES / 2) === FRAMES / 2 - 1) focus.render()
  }
  shadowMap.autoUpdate = autoUpdate
  shells.clear()
  shooter.setSize(size)
  if (state.targetOn) range.newTarget(seed)
  else holes.clear()
  // Hiding him heals him: on a map nobody sees him again.
  range.showTarget(state.targetOn)
}
