// A material that swings whatever is drawn with it, one beat a second, by the page's clock.

import type { MeshStandardMaterial, MeshStandardMaterialParameters } from 'three'
import { runFlameClock } from '../../shared/horloge'
import { addPatch } from '../../shared/patch'
import { furnitureMaterial } from '../meubles/kit'
import { addShadowTwins } from '../meubles/ombres'

/** It turns about the axis along z through (0, `pivot`) of the model. The first call with a key decides. */
export function pendulumMaterial(
  key: string,
  colour: string,
  look: MeshStandardMaterialParameters,
  { pivot, amplitude }: { pivot: number; amplitude: number },
): MeshStandardMaterial {
  const material = furnitureMaterial(key, colour, look)
  if (material.userData.balancier) return material
  material.userData.balancier = true
  const declare = /* glsl */ `
uniform float uSwingT;
mat2 swingTurn() {
  float phase = 0.0;
  #ifdef USE_INSTANCING
    phase = dot(instanceMatrix[3].xz, vec2(1.7, 2.3));
  #endif
  float a = ${amplitude.toFixed(4)} * sin(PI * uSwingT + phase);
  return mat2(cos(a), sin(a), -sin(a), cos(a));
}`
  const axis = `vec2(0.0, ${pivot.toFixed(4)})`
  const moved = { begin_vertex: `transformed.xy = ${axis} + swingTurn() * (transformed.xy - ${axis});` }
  const patch = { name: `balancier:${pivot}:${amplitude}`, uniforms: { uSwingT: runFlameClock() } }
  addShadowTwins(material, { ...patch, vertex: { declare, after: moved } })
  return addPatch(material, {
    ...patch,
    vertex: {
      declare,
      after: { ...moved, beginnormal_vertex: 'objectNormal.xy = swingTurn() * objectNormal.xy;' },
    },
  })
}
