// Before the page leaves a map: gives back its shaders, the one thing that takes the graphics card long. A page that
// leaves with them stands still until they are gone, and nothing moves on the screen for a second or more.
import type { PlayerApi } from '../../engine/types'

/** Milliseconds between two frames, and to a frame that doesn't come because nobody sees the window. */
const MS = { part: 40, image: 100 }

/** Nothing is drawn any more from here on. */
export async function releaseShaders(player: Pick<PlayerApi, 'vp'> | undefined): Promise<void> {
  const vp = player?.vp
  if (!vp) return
  vp.frame = vp.renderer.render = () => {}
  const gl = vp.renderer.getContext()
  let debut = performance.now()
  for (const program of [...(vp.renderer.info.programs ?? [])]) {
    ;(program as unknown as { destroy(): void }).destroy()
    // The answer comes when the card is done with it.
    gl.getError()
    if (performance.now() - debut < MS.part) continue
    await Promise.race([new Promise(requestAnimationFrame), new Promise(fini => setTimeout(fini, MS.image))])
    debut = performance.now()
  }
}
