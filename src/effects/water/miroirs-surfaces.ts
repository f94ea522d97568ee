// How puddles, open water and polished floors show a mirror's image.

import { Color, DoubleSide, type Material, Matrix4, MeshLambertMaterial, Vector2, Vector4 } from 'three'
import { addPatch, removePatch, type ShaderPatch, type StagePatch } from '../../shared/patch'
import { materialForKind } from '../../world/models/batch'
import { RAIN_UNIFORMS } from '../../world/outdoors/weather'
import { applyRetroSnap } from '../../world/render/snap'
import type { ReflectionUniforms } from '../types'

/**
 * Builds a fresh set on each call. While uReflK is 0 the shaders below return before they sample,
 * so the null tRefl goes unread; the huge uReflRect shuts out no floor until a room's is set.
 */
export function reflectionUniforms(): ReflectionUniforms {
  return {
    tRefl: { value: null },
    uReflMat: { value: new Matrix4() },
    uReflY: { value: 0 },
    uReflK: { value: 0 },
    uReflFar: { value: 30 },
    uReflT: { value: 0 },
    uReflSky: { value: new Color(0) },
    uReflBox: { value: new Vector2(1, 1) },
    uReflSRGB: { value: 0 },
    uReflTexel: { value: new Vector2(1, 1) },
    uReflRect: { value: new Vector4(-1e9, -1e9, 1e9, 1e9) },
    uReflSol: { value: new Vector2(0.7, 3) },
  }
}

/**
 * Only declares functions: unlike the patches for water and floors, it adds no call to them and no
 * world position. The spread copies the outer object but shares each value holder, so later writes
 * reach the material.
 */
export function patchPuddleReflection(material: Material, uniforms: ReflectionUniforms): void {
  chainReflectionPatch(material, 'flaques', {
    uniforms: { ...uniforms },
    fragment: { declare: `#define MIRRORED\n${RIPPLED}` },
  })
}

export function reflectiveWaterMaterial(uniforms: ReflectionUniforms): MeshLambertMaterial {
  const { map, color, opacity, userData } = materialForKind('water') as MeshLambertMaterial
  const material = new MeshLambertMaterial({
    name: 'final:eau',
    ...{ map, color, opacity },
    transparent: true,
    side: DoubleSide,
    depthWrite: false,
  })
  // The constructor above takes over only what it is given, so the scroll is carried across
  // separately.
  material.userData.scroll = userData.scroll
  return chainReflectionPatch(applyRetroSnap(material), 'eau', {
    uniforms: { ...uniforms, uRain: RAIN_UNIFORMS.uRain },
    vertex: PLACE,
    fragment: WATER,
  })
}

/** The duller the floor, the fainter and the more blurred its image. */
export function patchFloorReflection(material: Material, uniforms: ReflectionUniforms): void {
  // Without a lustre of its own a floor gets 0.25, hence a blur of 0.65; a lustre of 1 gives the
  // least blur, 0.35.
  const lustre: number = material.userData.lustre ?? 0.25
  const poli = [0.35 + 0.4 * (1 - lustre), lustre].map(v => Number(v.toFixed(2)))
  chainReflectionPatch(material, 'sol2', {
    uniforms: { ...uniforms, uReflPoli: { value: new Vector2().fromArray(poli) } },
    vertex: PLACE,
    fragment: FLOOR,
  })
}

/** A floor's material outlives its world: it then listens to the new world's mirror. */
function chainReflectionPatch<M extends Material>(
  material: M,
  kind: string,
  patch: Omit<ShaderPatch, 'name'>,
): M {
  // One name per kind, so a second call replaces the earlier patch and its uniforms instead of
  // stacking another on top.
  const name = `reflets:${kind}`
  // The renderer keeps the uniforms that it bound until the material is disposed of.
  if (removePatch(material, name)) material.dispose()
  return addPatch(material, { ...patch, name })
}

/**
 * Runs once transformed has its final local position. Instances need their own matrix as well, or
 * they would all look up the image at the mesh's origin.
 */
const PLACE: StagePatch = {
  declare: 'varying vec3 vReflWP;',
  before: {
    project_vertex: /* glsl */ `
#ifdef USE_INSTANCING
  vReflWP = (modelMatrix * instanceMatrix * vec4(transformed, 1.0)).xyz;
#else
  vReflWP = (modelMatrix * vec4(transformed, 1.0)).xyz;
#endif`,
  },
}

/**
 * inMirror first flips the point across the plane: with uReflY at 2, a height of 2.5 becomes 1.5.
 * With uReflFar at 30 the image is whole up to 18 m and gone from 28.5 m. grazingAt is 0 seen from
 * straight above and 1 along the surface.
 */
const MIRROR = /* glsl */ `
uniform sampler2D tRefl;
uniform mat4 uReflMat;
uniform float uReflY, uReflK, uReflFar, uReflSRGB;
uniform vec2 uReflBox;

vec4 inMirror(vec3 p) { return uReflMat * vec4(p.x, 2.0 * uReflY - p.y, p.z, 1.0); }
float mirrorFade(vec3 p) { return uReflK * (1.0 - smoothstep(0.6 * uReflFar, 0.95 * uReflFar, distance(p, cameraPosition))); }
float grazingAt(vec3 p) { return 1.0 - abs(normalize(cameraPosition - p).y); }

// Alpha 0 is sky. Added light piles up above 1 in a target of floats.
vec4 mirrorTexel(vec2 uv) {
  vec4 texel = textureLod(tRefl, uv, 0.0);
  texel = vec4(max(texel.rgb, 0.0), saturate(texel.a));
  return uReflSRGB > 0.5 ? sRGBTransferEOTF(texel) : texel;
}`

/**
 * The floor of 1e-4 on the lengths matters when the camera looks straight down, as its back axis
 * then has no extent on the ground. Where the image holds only sky, reflet shows the colour passed
 * in.
 */
const RIPPLED = /* glsl */ `${MIRROR}
// 'slope' shifts the image, along the camera's axes laid on the ground.
vec4 refletAt(vec3 p, vec2 slope, out float k) {
  k = mirrorFade(p);
  if (k <= 0.0) return vec4(0.0);
  vec2 right = vec2(viewMatrix[0][0], viewMatrix[2][0]), back = vec2(viewMatrix[0][2], viewMatrix[2][2]);
  vec2 shift = vec2(dot(slope, right) / max(length(right), 1e-4), dot(slope, back) / max(length(back), 1e-4));
  vec4 c = inMirror(p);
  return mirrorTexel(clamp(c.xy / c.w + 0.09 * shift, vec2(0.0), uReflBox));
}

vec3 reflet(vec3 sky, vec3 p, vec2 slope) {
  float k;
  vec4 image = refletAt(p, slope, k);
  return mix(sky, image.rgb + sky * (1.0 - image.a), k);
}`

/**
 * Positions snap to 1/24 m, which makes the ripples blocky. Each slope stays within 0.05 when dry
 * and 0.15 at uRain 1. The chunk comes before the lighting, so the darkened diffuse colour still
 * counts, while the image is added as emission and stays unlit.
 */
const WATER: StagePatch = {
  declare: `varying vec3 vReflWP;\nuniform float uReflT, uRain;\nuniform vec3 uReflSky;\n${RIPPLED}`,
  after: {
    emissivemap_fragment: /* glsl */ `
{
  vec2 q = floor(24.0 * vReflWP.xz) / 24.0;
  vec2 waves = vec2(
    sin(2.3 * q.y + 1.4 * uReflT) + sin(3.9 * q.x - 1.9 * uReflT),
    cos(2.1 * q.x + 1.2 * uReflT) + cos(3.3 * q.y + 1.7 * uReflT));
  float k, grazing = grazingAt(vReflWP);
  vec4 image = refletAt(vReflWP, waves * (0.025 + 0.05 * uRain), k);
  k *= 0.25 + 0.75 * grazing * grazing;
  diffuseColor.rgb *= 1.0 - 0.7 * k;
  totalEmissiveRadiance += (image.rgb + uReflSky * 1.5 * (1.0 - image.a)) * k;
}`,
  },
}

/**
 * Here the alpha of refletSol is the image's strength, not its cover. It fades over the last 3
 * texels and between 8 and 25 cm off the plane. At full strength a lustre of 0.25 shines 0.05 from
 * above and 0.175 at a grazing angle.
 */
const FLOOR: StagePatch = {
  declare: /* glsl */ `
varying vec3 vReflWP;
uniform vec2 uReflTexel, uReflSol;
uniform vec2 uReflPoli; // blur, lustre
uniform vec4 uReflRect;
${MIRROR}

vec3 floorTexel(vec2 uv, float x, float y) {
  return mirrorTexel(clamp(uv + vec2(x, y) * uReflTexel * uReflPoli.x, 0.5 * uReflTexel, uReflBox)).rgb;
}

// The image, and its strength: none at the image's edge, off the plane or outside the room.
vec4 refletSol(vec3 p) {
  vec4 c = inMirror(p);
  if (uReflK <= 0.0 || c.w < 0.0 || p.xz != clamp(p.xz, uReflRect.xy, uReflRect.zw)) return vec4(0.0);
  vec2 uv = c.xy / max(c.w, 1e-4), edge = min(uv, uReflBox - uv) / uReflTexel;
  float k = mirrorFade(p) * smoothstep(0.0, 3.0, min(edge.x, edge.y)) * (1.0 - smoothstep(0.08, 0.25, abs(p.y - uReflY)));
  vec3 sum = floorTexel(uv, 1.0, 0.4) + floorTexel(uv, -1.0, -0.4) + floorTexel(uv, -0.4, 1.0) + floorTexel(uv, 0.4, -1.0);
  return vec4(sum / 4.0, k);
}`,
  after: {
    emissivemap_fragment: /* glsl */ `
{
  vec4 image = refletSol(vReflWP);
  float grazing = grazingAt(vReflWP), shine = uReflPoli.y * (0.2 + 0.5 * grazing * grazing) * image.a;
  diffuseColor.rgb *= 1.0 - uReflSol.x * shine;
  totalEmissiveRadiance += image.rgb * shine * uReflSol.y;
}`,
  },
}
