// The infection under a victim's skin: round each place where a ligament went in, a bruise and dark veins that creep
// outwards and swell with his heart.
import { Color, type IUniform, type Material, Vector3, Vector4 } from 'three'
import type { Character } from '../../../characters/types'
import { addPatch, patchOf } from '../../../shared/patch'
import type { InfectionSpot } from '../../types'

/**
 * Sizes the shader's arrays and its loop as well as the list of spots, so all of them change
 * together.
 */
const INFECTION_SLOTS = 12
/** Metres at birth, m/s while its link holds, metres at most; strength gained a second; seconds to fade. */
const INFECTION_SPOT = { r0: 0.035, grow: 0.014, max: 0.17, darken: 1.5, fade: 10 }
const PATCH = 'veines'

type Uniforms = {
  uInfSpot: IUniform<Vector4[]>
  uInfK: IUniform<number[]>
  uInfBeat: IUniform<number>
  uInfSkin: IUniform<Color>
}

/**
 * `spot` claims a slot, `spread` feeds it while it is live, and `fade` drains it once its owner
 * has set `live` to false. None of this is seen until `show` copies the slots into the uniforms.
 */
export class Veins {
  readonly spots: InfectionSpot[] = Array.from({ length: INFECTION_SLOTS }, () => ({
    P: new Vector3(),
    r: 0,
    k: 0,
    live: false,
  }))
  private u: Uniforms | null = null

  /** A skin that was infected before keeps its patch. */
  install({ mesh, spec }: Character): void {
    const material: Material = mesh.userData.baseMaterial ?? mesh.material
    const uniforms: Uniforms = {
      uInfSpot: { value: this.spots.map(() => new Vector4()) },
      uInfK: { value: this.spots.map(() => 0) },
      uInfBeat: { value: 0 },
      uInfSkin: { value: new Color(spec.body.skin) },
    }
    addPatch(material, { name: PATCH, uniforms, ...INFECTION_SHADER })
    // Read back from the material, not taken from the object above: a skin that keeps its earlier
    // patch also keeps that patch's uniforms, and values written to the new ones would not reach
    // it.
    this.u = patchOf(material, PATCH)!.uniforms as Uniforms
  }

  /** Takes the slot that will be missed least. */
  spot(at: Vector3): InfectionSpot {
    // Strength is at most 1, so the 2 puts every live spot above every fading one. A fading spot
    // at 0.9 goes before a live one at 0.1, which counts 2.1. With all slots live, the weakest is
    // taken over, and whoever still holds that object then shares it with the new infection.
    const worth = ({ live, k }: InfectionSpot) => k + (live ? 2 : 0)
    const spot = this.spots.reduce((least, other) => (worth(other) < worth(least) ? other : least))
    spot.P.copy(at)
    return Object.assign(spot, { r: INFECTION_SPOT.r0, k: 0, live: true })
  }

  spread(spot: InfectionSpot, step: number): void {
    // Full size takes (0.17 − 0.035) / 0.014, about 9.6 s, while full strength takes only 0.67 s:
    // the spot darkens first and creeps afterwards.
    spot.r = Math.min(INFECTION_SPOT.max, spot.r + INFECTION_SPOT.grow * step)
    spot.k = Math.min(1, spot.k + INFECTION_SPOT.darken * step)
  }

  fade(step: number): void {
    // The radius stays, so a spot pales where it is and does not shrink.
    for (const spot of this.spots) if (!spot.live) spot.k = Math.max(0, spot.k - step / INFECTION_SPOT.fade)
  }

  clear(): void {
    for (const spot of this.spots) Object.assign(spot, { r: 0, k: 0, live: false })
  }

  /** Hands the spots to the shader. */
  show(beat: number): void {
    const { u, spots } = this
    // Before `install` there is no shader to write to.
    if (!u) return
    u.uInfBeat.value = beat
    for (let i = 0; i < spots.length; i++) {
      const { P, r, k } = spots[i]
      // Written into the existing vectors, with the radius in `w`, where the shader looks for it.
      u.uInfSpot.value[i].set(P.x, P.y, P.z, r)
      u.uInfK.value[i] = k
    }
  }
}

/**
 * The vertex part passes on the position before skinning, so spots must be given in bind space,
 * and the pattern stays put on the skin however the body moves. Veins are thresholded noise: the
 * threshold rises from 0.8 at the centre to 0.93 at the ragged edge, which thins them outwards,
 * and a beat of 1 lowers it by 0.04, which swells them. Where the texture's colour is far from
 * `uInfSkin`, as on cloth, veins keep 0.3 of their strength and the bruise 0.55. Overlapping spots
 * take the stronger value and do not add up.
 */
const INFECTION_SHADER = {
  vertex: { declare: 'varying vec3 vInfBind;', after: { begin_vertex: 'vInfBind = position;' } },
  fragment: {
    declare: /* glsl */ `
varying vec3 vInfBind;
uniform vec4 uInfSpot[${INFECTION_SLOTS}];
uniform float uInfK[${INFECTION_SLOTS}];
uniform float uInfBeat;
uniform vec3 uInfSkin;

float infCorner(vec3 cell, vec3 f, vec3 corner) {
  vec3 p = cell + corner;
  p = vec3(dot(p, vec3(127.1, 311.7, 74.7)), dot(p, vec3(269.5, 183.3, 246.1)), dot(p, vec3(113.5, 271.9, 124.6)));
  return dot(-1.0 + 2.0 * fract(sin(p) * 43758.5453), f - corner);
}

float infNoise(vec3 p) {
  vec3 i = floor(p), f = fract(p), w = f * f * (3.0 - 2.0 * f);
  const vec2 o = vec2(0.0, 1.0);
  return 1.6 * mix(
    mix(mix(infCorner(i, f, o.xxx), infCorner(i, f, o.yxx), w.x), mix(infCorner(i, f, o.xyx), infCorner(i, f, o.yyx), w.x), w.y),
    mix(mix(infCorner(i, f, o.xxy), infCorner(i, f, o.yxy), w.x), mix(infCorner(i, f, o.xyy), infCorner(i, f, o.yyy), w.x), w.y),
    w.z);
}

// x: vein, y: bruise. On a grid of 4 mm, so that they look painted in coarse texels.
vec2 infVeins(vec3 at) {
  vec3 q = floor(at * 240.0) / 240.0 + 0.002;
  vec2 found = vec2(0.0);
  for (int i = 0; i < ${INFECTION_SLOTS}; i++) {
    float k = uInfK[i], radius = uInfSpot[i].w;
    vec3 d = q - uInfSpot[i].xyz;
    float r = length(d);
    if (k < 0.004 || r > 1.3 * radius) continue;
    float edge = radius * (0.8 + 0.35 * infNoise(13.0 * d + 3.7 * float(i)));
    vec3 w = 22.0 * d + 5.1 * float(i);
    w += 0.7 * vec3(infNoise(0.45 * w + 1.7), infNoise(0.45 * w + 9.2), infNoise(0.45 * w + 4.4));
    float thin = mix(0.8, 0.93, r / max(edge, 0.001)) - 0.04 * uInfBeat;
    float vein = step(thin, 1.0 - abs(infNoise(w))) + 0.75 * step(thin + 0.03, 1.0 - abs(infNoise(2.2 * w + 7.0)));
    found.x = max(found.x, min(1.0, vein) * (1.0 - smoothstep(0.55 * edge, edge, r)) * k);
    found.y = max(found.y, (1.0 - smoothstep(0.015, 0.03 + 0.35 * radius, r)) * k);
  }
  return found;
}`,
    after: {
      map_fragment: /* glsl */ `
{
  vec2 infection = infVeins(vInfBind);
  float bare = 1.0;
  #ifdef USE_MAP
    bare = 1.0 - smoothstep(0.06, 0.18, distance(sampledDiffuseColor.rgb, uInfSkin));
  #endif
  diffuseColor.rgb *= mix(vec3(1.0), vec3(0.55, 0.36, 0.6), infection.y * (0.55 + 0.45 * bare));
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.04, 0.008, 0.045), infection.x * mix(0.3, 1.0, bare));
}`,
    },
  },
}
