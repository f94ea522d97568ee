// Where a surface is seen so edge-on that its relief has no direction, three's bump mapping answers a normal that isn't
// a number, and a blurred picture spreads it. There the surface keeps its own. Runs once when this module is loaded.
import { ShaderChunk } from 'three'

const SAFE = /* glsl */ `
vec3 orZero( vec3 v ) { return dot( v, v ) > 0.0 ? normalize( v ) : vec3( 0.0 ); }
vec3 perturbNormalArb(`

const MENDS: [from: string, to: string][] = [
  ['vec3 perturbNormalArb(', SAFE],
  ['normalize( dFdx( surf_pos.xyz ) )', 'orZero( dFdx( surf_pos.xyz ) )'],
  ['normalize( dFdy( surf_pos.xyz ) )', 'orZero( dFdy( surf_pos.xyz ) )'],
  [
    'return normalize( abs( fDet ) * surf_norm - vGrad );',
    'vec3 bent = orZero( abs( fDet ) * surf_norm - vGrad );\n\t\treturn bent == vec3( 0.0 ) ? surf_norm : bent;',
  ],
]

for (const [from, to] of ShaderChunk.bumpmap_pars_fragment.includes(SAFE) ? [] : MENDS) {
  const source = ShaderChunk.bumpmap_pars_fragment
  if (!source.includes(from)) console.warn(`Relief : « ${from} » introuvable`)
  ShaderChunk.bumpmap_pars_fragment = source.replace(from, () => to)
}
