// Blood, wherever it lies or flies: wet, but too thick and dark to take on the colour of the sky.
import type { MeshStandardMaterial } from 'three'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { setWetness, type WetOptions, wetMaterial } from '../../shared/wet'

const WETNESS = 0.4

/** What it mirrors is weak and comes back red: a blue light in its back must not turn it purple. */
const THICK: ShaderPatch = {
  name: 'sang',
  fragment: {
    after: {
      lights_physical_fragment: `
  material.specularF90 = 0.12;
  material.specularColor *= 0.3;
  material.specularColorBlended *= 0.3;`,
      emissivemap_fragment: 'wetFilmAcc *= 0.25;\nwetFilmK *= 0.25;\nwetFilmShine = 300.0;',
      aomap_fragment: `
  const vec3 throughBlood = vec3(1.0, 0.3, 0.24);
  wetFilmAcc *= throughBlood;
  reflectedLight.directSpecular *= throughBlood;
  reflectedLight.indirectSpecular *= throughBlood * throughBlood;`,
    },
  },
}

export function bloodMaterial(options: WetOptions): MeshStandardMaterial {
  const material = wetMaterial(options)
  setWetness(material, WETNESS)
  return addPatch(material, THICK)
}

/** In radii: how far a pool's disc is drawn out, and between what its shore runs. */
const SHORE = { disc: '1.2', out: '1.05', in: '0.7' }

/**
 * Blood finds the hollows of a floor: its shore runs in tongues, it clots in dark patches and thins to a brighter
 * red. All of it is told by the place on the ground, so pools that meet become one.
 */
const PUDDLE: ShaderPatch = {
  name: 'flaque',
  vertex: {
    declare: 'varying vec4 vFlaque;',
    after: {
      begin_vertex: `
  transformed.xz *= ${SHORE.disc};
  vFlaque = vec4((modelMatrix * vec4(transformed, 1.0)).xz, length(transformed.xz), length(modelMatrix[0].xyz));`,
    },
  },
  fragment: {
    declare: /* glsl */ `
/** Place on the ground, radii from the middle, and the radius in metres. */
varying vec4 vFlaque;
float creux(vec2 p) {
  vec2 f = smoothstep(0.0, 1.0, fract(p));
  vec2 i = mod(floor(p), 64.0);
  vec4 x = mod(i.x + vec4(0.0, 1.0, 0.0, 1.0), 64.0);
  vec4 y = mod(i.y + vec4(0.0, 0.0, 1.0, 1.0), 64.0);
  vec4 h = fract(sin(x * 12.9898 + y * 78.233) * 437.585);
  return mix(mix(h.x, h.y, f.x), mix(h.z, h.w, f.x), f.y);
}`,
    after: {
      color_fragment: /* glsl */ `
  vec2 sol = vFlaque.xy;
  float large = smoothstep(0.08, 0.3, vFlaque.w);
  float bosse = mix(creux(sol * 23.0), creux(sol * 3.7), 0.86 * large);
  float rive = (mix(${SHORE.out}, ${SHORE.in}, smoothstep(0.15, 0.95, bosse)) - vFlaque.z) * vFlaque.w;
  vec2 dx = dFdx(sol);
  vec2 dy = dFdy(sol);
  vec2 versRive = (dFdy(rive) * vec2(dx.y, -dx.x) - dFdx(rive) * vec2(dy.y, -dy.x)) * sign(dx.x * dy.y - dx.y * dy.x);
  if (rive < 0.0) discard;
  vec2 grain = floor(sol * 80.0) / 80.0;
  float caillot = 0.55 * creux(grain * 7.0 + 9.0) + 0.3 * creux(grain * 17.0) + 0.15 * creux(grain * 43.0);
  float mince = 1.0 - smoothstep(0.0, 0.05, rive);
  diffuseColor.rgb *= mix(1.35, 0.55, smoothstep(0.35, 0.7, caillot)) + 0.45 * mince * large;`,
      normal_fragment_maps: /* glsl */ `
  vec2 onde = 0.3 * (vec2(creux(sol * 11.0 + 3.0), creux(sol * 11.0 + 31.0)) - 0.5);
  // Along its shore it rounds off, and finds every lamp.
  onde += versRive / max(length(versRive), 1e-12) * (1.0 - smoothstep(0.0, min(0.016, 0.1 * vFlaque.w), rive));
  normal = normalize(mat3(viewMatrix) * vec3(onde.x, 1.0, onde.y));`,
      emissivemap_fragment: `
  wetFilmK *= 6.0;
  wetFilmShine = 140.0;`,
    },
  },
}

/** For a `liquidDisc` that lies on the ground. */
export function poolMaterial(name: string, color: string): MeshStandardMaterial {
  const over = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2 }
  return addPatch(bloodMaterial({ name, color, envMapIntensity: 0.12, ...over }), PUDDLE)
}
