// Shows the renderer everything that a first shot brings: wounds, blur, spent shells, the muzzle flash. Without
// this, the game would halt at that shot while the graphics card learns how to draw it.

import { Vector3 } from 'three'
import { randomSpec } from '../../characters/random-spec'
import { preparer } from '../../characters/workshop/atelier'
import { DADA_BUILD } from '../state'
import type { Engine } from '../types'

const STEP = 1 / 30

/** `compile` starts the renderer's own preparation and ends with it; without it all happens at once. */
export async function warmUp(engine: Engine, compile?: () => Promise<unknown>): Promise<void> {
  const { state, vp, shooter, shells, focus, range } = engine
  const { target, pistol, seed } = state
  if (!target) return
  const { size } = shooter
  if (pistol && !pistol.light.parent) vp.scene.add(pistol.light)
  shooter.setSize(4)
  if (compile) preparer(randomSpec(seed), DADA_BUILD)?.catch(() => {})

  target.root.visible = true
  target.root.updateMatrixWorld(true)
  const chest = new Vector3(0.06, 0.1, 0).add(target.bones.spine.getWorldPosition(new Vector3()))
  shooter.fireRay(new Vector3(0, 0, 3).add(chest), new Vector3(0, 0, -1), 1)
  for (const kind of shells.kinds) shells.eject(new Vector3(0.4, 0, 0.5).add(chest), new Vector3(), kind)

  if (compile) await compile()
  for (let i = 0; i < 8; i++) {
    shooter.update(STEP)
    focus.update(STEP, i < 4 ? 1 : 0, chest)
    focus.render()
  }
  shells.clear()
  shooter.setSize(size)
  range.newTarget(seed)
  range.showTarget(state.targetOn)
}
