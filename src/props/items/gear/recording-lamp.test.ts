/*
 * Calls the lamp's render hook by hand, with no renderer, and reads the opacity it leaves for a
 * camera at each distance.
 */
import { PerspectiveCamera } from 'three'
import { expect, test } from 'vitest'
import { recordingLamp } from './recording-lamp'

test.each([
  [2, true],
  [31, true],
  [85, false],
])('from %i m the lamp is seen: %s', (distance, seen) => {
  const lamp = recordingLamp([0, 0, 0])
  const camera = new PerspectiveCamera()
  camera.position.z = distance
  camera.updateMatrixWorld()
  const [renderer, scene, geometry, material, group] = [] as never[]
  lamp.onBeforeRender(renderer, scene, camera, geometry, material, group)
  // This holds at every moment of the blink: up to 36 m the opacity is 3 or 0.9, and from 48 m it
  // is 0.
  expect(lamp.material.opacity > 0.5).toBe(seen)
})
