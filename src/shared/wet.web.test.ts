/*
 * Renders a dark ball under a lamp and compares its brightest colour byte bare, patched but dry,
 * and wet.
 */
import {
  DirectionalLight,
  HemisphereLight,
  type Material,
  Mesh,
  MeshLambertMaterial,
  MeshPhongMaterial,
  MeshPhysicalMaterial,
  MeshToonMaterial,
  PerspectiveCamera,
  Scene,
  SphereGeometry,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { expect, test, vi } from 'vitest'
import { setWetness, wetMaterial, wetSheen } from './wet'

const renderer = new WebGLRenderer()
const cible = new WebGLRenderTarget(48, 48)
const camera = new PerspectiveCamera(40, 1, 0.1, 10)
camera.position.z = 3.4
const lampe = new DirectionalLight(0xffffff, 2)
lampe.position.set(1, 2, 3)

/** The brightest pixel of a dark ball. */
function eclat(material: Material): number {
  const scene = new Scene()
  // The hemisphere light also brings the film's rim code, behind `NUM_HEMI_LIGHTS > 0`, into the
  // compiled shader.
  scene.add(new Mesh(new SphereGeometry(1, 24, 16), material), lampe, new HemisphereLight(0x334455, 0, 0.5))
  renderer.setRenderTarget(cible)
  renderer.render(scene, camera)
  const octets = new Uint8Array(48 * 48 * 4)
  renderer.readRenderTargetPixels(cible, 0, 0, 48, 48, octets)
  // Skips every fourth byte: the alpha of an opaque ball would otherwise be the maximum.
  return octets.reduce((max, v, i) => (i % 4 === 3 ? max : Math.max(max, v)), 0)
}

test('every lit material can be wetted and dried in place', () => {
  const erreurs = vi.spyOn(console, 'error')
  const color = 0x301008
  for (const material of [
    new MeshLambertMaterial({ color }),
    new MeshPhongMaterial({ color, specular: 0 }),
    new MeshPhysicalMaterial({ color, roughness: 1 }),
    new MeshToonMaterial({ color }),
  ]) {
    // A clone is measured, so `material` itself is first rendered with its patches on.
    const nu = eclat(material.clone())
    expect(wetSheen(material)).toBe(material)
    // At wetness 0 `wetFilmK` stays 0 and the film adds no light, hence strict equality.
    expect(eclat(material)).toBe(nu)
    setWetness(material, 1)
    expect(eclat(material), material.type).toBeGreaterThan(nu + 40)
  }
  expect(eclat(wetMaterial({ color, roughness: 1 }))).toBeGreaterThan(60)
  // three reports shaders that fail to compile through `console.error`, so a broken patch shows
  // here.
  expect(erreurs).not.toHaveBeenCalled()
})
