// Blood, wherever it lies or flies: wet, but too thick and dark to take on the colour of the sky.
import {
  type BufferGeometry,
  IcosahedronGeometry,
  LatheGeometry,
  type MeshStandardMaterial,
  Vector2,
} from 'three'
import { addPatch, type ShaderPatch } from '../shared/patch'
import { setWetness, type WetOptions, wetMaterial } from '../shared/wet'

const WETNESS = 0.4

/** What it mirrors is weak and comes back red: a blue light in its back must not turn it purple. */
const THICK: ShaderPatch = {
  name: 'sang',
  fragment: {
    after: {
      lights_physical_fragment: 'material.specularF90 = 0.12;\nmaterial.specularColorBlended *= 0.3;',
      emissivemap_fragment: 'wetFilmAcc *= 0.25;\nwetFilmK *= 0.25;\nwetFilmShine = 300.0;',
      aomap_fragment: `
  const vec3 throughBlood = vec3(1.0, 0.3, 0.24);
  wetFilmAcc *= throughBlood;
  reflectedLight.directSpecular *= throughBlood;`,
    },
  },
}

export function bloodMaterial(options: WetOptions): MeshStandardMaterial {
  const material = wetMaterial(options)
  setWetness(material, WETNESS)
  return addPatch(material, THICK)
}

/** A drop torn off by a bullet: few faces, shaded as if it were round. */
export function sprayDrop(): BufferGeometry {
  const geometry = new IcosahedronGeometry(1, 0)
  geometry.setAttribute('normal', geometry.attributes.position!.clone())
  return geometry
}

/** A drop that falls: one metre wide and long, its round end upwards, which is turned to where it flies. */
export function fallingDrop(): BufferGeometry {
  const outline = [
    [0, -0.5],
    [0.16, -0.22],
    [0.4, 0.06],
    [0.46, 0.24],
    [0.3, 0.42],
    [0, 0.5],
  ]
  return new LatheGeometry(
    outline.map(([x, y]) => new Vector2(x, y)),
    6,
  )
}
