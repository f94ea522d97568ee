// The flesh of organs: wet from outside, dark and raw where a channel opens them.
import {
  type BufferGeometry,
  DoubleSide,
  type IUniform,
  type Material,
  MeshPhongMaterial,
  type MeshPhongMaterialParameters,
  SkinnedMesh,
  Vector4,
} from 'three'
import type { Character } from '../../characters/types'
import { addPatch } from '../../shared/patch'
import { boundAsBody } from '../cutting/skin'

const WET = { shininess: 22, specular: '#3c2a2a' }

export function organMaterial(settings: MeshPhongMaterialParameters = {}): MeshPhongMaterial {
  const material = new MeshPhongMaterial({
    vertexColors: true,
    flatShading: true,
    side: DoubleSide,
    ...settings,
  })
  return addPatch(material, {
    name: 'organe-coupe',
    fragment: {
      after: {
        color_fragment: 'if (!gl_FrontFacing) diffuseColor.rgb *= vec3(0.55, 0.2, 0.18);',
        specularmap_fragment: 'if (!gl_FrontFacing) specularStrength = 2.0;',
        emissivemap_fragment: 'if (!gl_FrontFacing) totalEmissiveRadiance += 0.35 * diffuseColor.rgb;',
      },
    },
  })
}

let _organes: MeshPhongMaterial | null = null

/** One for the lungs and guts of every body. */
export const organsMaterial = (): MeshPhongMaterial =>
  (_organes ??= organMaterial({ ...WET, name: 'organes' }))

export interface BrainMaterial extends MeshPhongMaterial {
  /** Pulls every vertex towards a point of bind space (xyz) by a share (w). */
  userData: { drain: IUniform<Vector4> }
}

/** Windings a finger wide and the cleft between the halves, finer than the triangles, with blood in them. */
const FURROWS = /* glsl */ `
vec3 pli = floor(vCerveau * 700.0) * 0.4;
pli += 1.1 * sin(pli.yzx * 0.63 + 1.0);
float sillon = abs(dot(sin(pli), cos(pli.yzx)));
sillon = min(sillon, abs(vCerveau.x) * 110.0);
diffuseColor.rgb *= mix(vec3(0.42, 0.08, 0.07), vec3(1.05, 0.95, 0.9), smoothstep(0.05, 0.7, sillon));`

/** Each brain has its own: it shrinks by itself as it runs out. */
export function brainMaterial(): BrainMaterial {
  const drain = { value: new Vector4() }
  const material = addPatch(organMaterial({ ...WET, name: 'cerveau' }), {
    name: 'organe-cerveau',
    uniforms: { uDrain: drain },
    vertex: {
      declare: 'uniform vec4 uDrain;\nvarying vec3 vCerveau;',
      after: { begin_vertex: 'vCerveau = position;\ntransformed = mix(transformed, uDrain.xyz, uDrain.w);' },
    },
    fragment: { declare: 'varying vec3 vCerveau;', after: { color_fragment: FURROWS } },
  })
  material.userData.drain = drain
  return material as BrainMaterial
}

export function organMesh(
  { skeleton, mesh }: Character,
  geometry: BufferGeometry,
  name: string,
  material: Material = organsMaterial(),
): SkinnedMesh {
  const organ = boundAsBody(new SkinnedMesh(geometry, material))
  organ.name = name
  organ.frustumCulled = false
  organ.bind(skeleton, mesh.bindMatrix)
  return organ
}
