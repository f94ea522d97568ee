// What the camera can't see is left out of the picture, and only of the picture: shadows that are drawn on the way see
// the whole house, and so do mirrors where the culler wants it.
import type { Camera, Object3D, Scene, WebGLRenderer } from 'three'

export interface Culler {
  actif: boolean
  /** Mirrors show what it hides from the eye. */
  miroirs: boolean
  /** Decides what is hidden in this picture; false when nothing is. */
  choisir(): boolean
  cacher(): void
  montrer(): void
}

/** Lets a culler work on every picture of this scene by this camera. */
export function cullDraws(renderer: WebGLRenderer, scene: Scene, camera: Camera, culler: Culler): void {
  const { shadowMap } = renderer
  const draw = renderer.render
  const drawShadows = shadowMap.render
  /** Inside the picture, with things hidden. */
  let hidden = false
  let drawing = false

  /** With everything in its place, whatever happens. */
  const whole = (body: () => void) => {
    if (!hidden) {
      body()
      return
    }
    hidden = false
    culler.montrer()
    try {
      body()
    } finally {
      culler.cacher()
      hidden = true
    }
  }

  renderer.render = (what: Object3D, by: Camera) => {
    if (drawing && culler.miroirs) {
      whole(() => draw.call(renderer, what, by))
      return
    }
    if (drawing || what !== scene || by !== camera || !culler.actif || camera.userData.toutVoir) {
      draw.call(renderer, what, by)
      return
    }
    drawing = true
    try {
      if (culler.choisir()) {
        culler.cacher()
        hidden = true
      }
      draw.call(renderer, what, by)
    } finally {
      if (hidden) culler.montrer()
      hidden = drawing = false
    }
  }
  shadowMap.render = (...shadows) => whole(() => drawShadows.apply(shadowMap, shadows))
}
