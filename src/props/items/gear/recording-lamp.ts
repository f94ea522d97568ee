// The red lamp of a camera that still runs. It leads Dada across the dark to where the camera lies.

import { AdditiveBlending, Sprite, SpriteMaterial, Vector3 } from 'three'
import { smoothstep } from '../../../shared/maths'
import { haloTex } from '../../../world/textures/textures'
import type { Triple } from '../types'

/** As a part of the distance: it is as large in the picture from everywhere. */
const SIZE = 0.042
/** Metres within which it is whole, and from which it is gone: it shall not shine through the whole forest. */
const REACH = { whole: 36, gone: 48 }
/** Milliseconds; between two flashes it only glimmers. */
const BLINK = { every: 1200, lit: 800, glimmer: 0.3 }
/** Above 1 its middle is plain red, and its rim alone is soft. */
const STRENGTH = 3

const _eye = new Vector3()
const _lamp = new Vector3()

export function recordingLamp(at: Triple): Sprite {
  const look = { transparent: true, depthWrite: false, blending: AdditiveBlending }
  const material = new SpriteMaterial({
    map: haloTex(),
    color: '#ff0c20',
    fog: false,
    sizeAttenuation: false,
    ...look,
  })
  const lamp = new Sprite(material)
  lamp.scale.setScalar(SIZE)
  lamp.position.set(...at)
  // most of it stands above its place, or the ground would cover the lower half from afar
  lamp.center.set(0.5, 0.2)
  lamp.raycast = () => {}
  // by the page's clock: the world's stands still while somebody speaks of it
  lamp.onBeforeRender = (_renderer, _scene, { matrixWorld }) => {
    const lit = performance.now() % BLINK.every < BLINK.lit
    const distance = _eye
      .setFromMatrixPosition(matrixWorld)
      .distanceTo(_lamp.setFromMatrixPosition(lamp.matrixWorld))
    const near = smoothstep(REACH.gone, REACH.whole, distance)
    material.opacity = STRENGTH * near * (lit ? 1 : BLINK.glimmer)
  }
  return lamp
}
