// The programs of what lives in the cellar. The motion is a uniform, so that all living materials share them.
// uVif: motion, base emission, its gain at a beat, sap. uVifA: three amplitudes, and 1 where there is sap.

/** Each reads its own meaning into the vertices: see `livingTube` and `dropPoints`. */
export const CELLAR_MOTIONS = {
  rien: 0,
  braises: 1,
  sol: 2,
  mur: 3,
  cocon: 4,
  tentacule: 5,
  gouttes: 6,
  nappe: 7,
  coulee: 8,
} as const

/** Centre and radii, in the cocoon's own frame. */
export const COCOON_SHAPE = { c: [0, 1.2, 0.08], r: [0.42, 0.98, 0.34] } as const

/**
 * The numbers go into the GLSL text below, so that the table and the shader's branches cannot
 * disagree. `rien` and `coulee` have no branch: their vertices stay where they are, and sap and
 * glow alone can animate them.
 */
const { braises, sol, mur, cocon, tentacule, gouttes, nappe } = CELLAR_MOTIONS

/**
 * Declared in both the vertex and the fragment program, which must agree on the varyings and on
 * the beat. `bell` is 1 at zero and about 0.37 at `width`. A heartbeat cycle lasts 3.33 s: a full
 * beat, then one of 0.6 at phase 0.16, which is 0.533 s later. The last bell, around phase 1, is
 * the rise of the next beat; without it the glow would jump when the phase wraps. Adding 0.5
 * rounds the motion, as a plain cast would cut 4.999 to 4.
 */
const tete = /* glsl */ `
uniform float uLiveT;
uniform vec4 uVif;
uniform vec4 uVifA;
varying vec3 vLiveP;
varying vec3 vLiveN;
varying float vLiveW;

float bell(float x, float width) { x /= width; return exp(-x * x); }
float heartbeat(float t) {
  float ph = fract(0.3 * t);
  return bell(ph, 0.05) + 0.6 * bell(ph - 0.16, 0.05) + bell(ph - 1.0, 0.05);
}
int liveMotion() { return int(uVif.x + 0.5); }`

/**
 * Displacements in the vertex program. Those of strands are scaled by the weight `lw`, so a vertex
 * of weight 0 stays attached. `sapH` sends out a ring at each of the two beats, hence the same
 * 0.533 s, and flattens towards 1.4 m from the centre. `breathe` keeps `ax` above 0.04 to avoid
 * dividing by zero on the axis. `drip` lets a drop grow for 1.6 to 4.2 s, then fall: over 2 m that
 * takes sqrt(4 / 9.81), about 0.64 s, and `min` stops it at the bottom before the cycle restarts.
 */
const sommet = /* glsl */ `
float sapRing(float rho, float since) { return since < 0.0 ? 0.0 : bell(rho - 0.55 * since, 0.09) * exp(-0.9 * since); }
float sapH(vec2 p, float t) {
  float rho = length(p);
  float tb = fract(0.3 * t) / 0.3;
  float ripples = 0.004 * sin(3.1 * p.x + 0.35 * t) * sin(2.7 * p.y - 0.28 * t) + 0.0025 * sin(5.3 * (p.x + p.y) + 0.5 * t);
  return (ripples + 0.007 * sapRing(rho, tb) + 0.0045 * sapRing(rho, tb - 0.533)) * (1.0 - smoothstep(1.1, 1.4, rho));
}

// A strand: its weight, the metres along it, its phase.
vec3 crawl(vec3 p, float lw, float ld, float lph, float t) {
  vec2 rad = length(p.xz) < 0.02 ? vec2(1.0, 0.0) : normalize(p.xz);
  float wave = 0.65 * sin(2.4 * ld - 1.25 * t + lph) + 0.35 * sin(5.1 * ld - 2.3 * t + 1.7 * lph);
  p.xz += (vec2(-rad.y, rad.x) * wave + rad * 0.3 * sin(0.8 * t + 2.1 * lph)) * lw * uVifA.x;
  p.y += max(0.0, sin(1.6 * ld - 0.9 * t + 1.3 * lph)) * lw * lw * uVifA.y;
  return p;
}
vec3 climb(vec3 p, float lw, float ld, float lph, float t) {
  float wave = 0.65 * sin(2.0 * ld - 1.1 * t + lph) + 0.35 * sin(3.9 * ld - 2.1 * t + 1.3 * lph);
  float peel = 0.55 + 0.45 * sin(1.7 * ld - 0.9 * t + 1.9 * lph);
  return p + lw * vec3(wave * uVifA.x, sin(0.7 * t + lph) * uVifA.z, -peel * uVifA.y);
}
vec3 swing(vec3 p, float lw, float ld, float lph, float t) {
  vec3 o = vec3(sin(1.3 * t + 3.1 * ld + lph), 0.7 * sin(1.05 * t + 2.3 * ld + 1.7 * lph), cos(0.95 * t + 2.7 * ld + 2.3 * lph));
  // neither into the floor nor into the wall
  o.y = mix(abs(o.y), o.y, smoothstep(0.04, 0.3, p.y));
  o.z = mix(o.z, min(o.z, 0.0), smoothstep(0.25, 0.42, p.z));
  return p + o * lw * 0.22;
}

// It breathes and swells at each beat; a bulge wanders round it, and every ten seconds the face presses out.
vec3 breathe(vec3 p, float t) {
  vec3 d = p - vec3(${COCOON_SHAPE.c.map(x => x.toFixed(4))});
  float ax = max(length(d.xz), 0.04);
  vec2 rd = d.xz / ax;
  float q = d.y / ${COCOON_SHAPE.r[1].toFixed(4)};
  float free = clamp(1.0 - q * q, 0.0, 1.0) * (1.0 - smoothstep(0.5, 0.8, ax));
  float th = 0.42 * t + 2.2 * sin(0.27 * t);
  float near = max(0.0, dot(rd, vec2(cos(th), sin(th))));
  float bulge = bell(d.y - 0.5 * sin(0.33 * t + 1.0), 0.24) * near * near * near;
  float front = max(0.0, -rd.y);
  float face = bell(d.y - 0.42, 0.18) * front * front * front * front * smoothstep(0.1, 1.0, sin(0.6 * t));
  float breath = sin(0.85 * t);
  p.xz += rd * (0.014 * breath + 0.02 * heartbeat(uLiveT) + 0.075 * bulge + 0.045 * face) * free;
  p.y += 0.012 * breath * free * sign(d.y);
  return p;
}

vec3 drip(vec3 p, vec3 outward, float key, float fall, float t) {
  float H = max(0.01, fall);
  float tg = 1.6 + 2.6 * fract(0.6180339 * key);
  float tc = mod(t + 9.0 * fract(0.3719 * key), tg + sqrt(2.0 * H / 9.81));
  float grow = clamp(tc / tg, 0.0, 1.0);
  float f = max(0.0, tc - tg);
  float rr = uVifA.x * mix(0.3, 1.0, grow * grow);
  vec3 o = outward * rr;
  o.y *= 1.0 + 0.8 * grow + (f > 0.0 ? 1.4 : 0.0);
  return p + o - vec3(0.0, rr * (0.5 + 0.9 * grow) + min(H, 4.905 * f * f), 0.0);
}`

/**
 * Tilts the pool's normal by the slope between heights 3 cm apart: a rise of 0.003 there is a
 * slope of 0.1. It reads `position`, since `transformed` is not declared yet at this point, and
 * must use the same time as the displacement in `bouge`, or the light would not follow the
 * ripples.
 */
const normale = /* glsl */ `
if (liveMotion() == ${nappe}) {
  float level = sapH(position.xz, uLiveT);
  vec2 rise = vec2(sapH(position.xz + vec2(0.03, 0.0), uLiveT), sapH(position.xz + vec2(0.0, 0.03), uLiveT)) - level;
  objectNormal = normalize(vec3(-rise.x / 0.03, 1.0, -rise.y / 0.03));
}`

// Reads the attribute `normal`: the shadow programs have no `objectNormal`.
const bouge = /* glsl */ `
{
  int motion = liveMotion();
  float livePh = 0.0;
  #ifdef USE_INSTANCING
    livePh = fract(dot(instanceMatrix[3].xz, vec2(0.1371, 0.2913))) * 37.0;
  #endif
  float liveT = uLiveT + livePh;
  float lw = fract(uv.x), lph = 0.0314 * floor(uv.x);
  vLiveP = transformed;
  vLiveN = motion == ${nappe} ? vec3(0.0, 1.0, 0.0) : normal;
  vLiveW = motion == ${sol} || motion == ${mur} || motion == ${tentacule} ? lw : 0.0;
  if (motion == ${sol}) transformed = crawl(transformed, lw, uv.y, lph, liveT);
  else if (motion == ${mur}) transformed = climb(transformed, lw, uv.y, lph, liveT);
  else if (motion == ${cocon}) transformed = breathe(transformed, liveT);
  else if (motion == ${tentacule}) transformed = swing(breathe(transformed, liveT), lw, uv.y, lph, liveT);
  else if (motion == ${gouttes}) transformed = drip(transformed, normal, floor(uv.x), uv.y, liveT + livePh);
  else if (motion == ${nappe}) transformed.y += sapH(transformed.xz, uLiveT);
}`

/**
 * `clot` is declared outside the test because `lueur` reads it even where there is no sap; it is
 * then 0 and dims nothing. The first noise sample shifts the second, which bends the pattern. With
 * k1 at 0.5 and k2 at 0.85 or more, `clot` is 0.8 and red is multiplied by 0.65. The pattern is
 * read at the resting position, so it does not swim when the vertices move.
 */
const couleur = /* glsl */ `
float clot = 0.0;
if (uVifA.w > 0.5) {
  float t = uLiveT;
  // on steep faces the pattern slides down
  vec2 q = abs(normalize(vLiveN).y) > 0.5 ? 0.55 * vLiveP.xz : vec2(1.6 * (vLiveP.x + vLiveP.z), 0.5 * vLiveP.y + 0.035 * t);
  float k1 = texture2D(tNoise, q + vec2(0.006, 0.004) * t).r;
  float k2 = texture2D(tNoise, 1.7 * q - vec2(0.005, -0.007) * t + 0.35 * k1).g;
  clot = smoothstep(0.4, 0.85, k2) * (0.6 + 0.4 * k1);
  diffuseColor.rgb *= mix(vec3(1.25, 1.05, 1.0), vec3(0.5, 0.32, 0.3), clot);
}`

/**
 * Scales the emission already computed. With a base of 0.3 and a gain of 1, it goes from 0.3
 * between beats to about 1.3 on the strong one and 0.9 on the weak one. A strand's tip keeps a
 * fifth of that. Embers flicker besides, between 0.4 and 1 times.
 */
const lueur = /* glsl */ `
totalEmissiveRadiance *= (uVif.y + uVif.z * heartbeat(uLiveT)) * (1.0 - 0.8 * vLiveW) * (1.0 - uVif.w * clot);
if (liveMotion() == ${braises}) {
  totalEmissiveRadiance *= 0.7 + 0.18 * sin(7.0 * uLiveT + 37.0 * vLiveP.z + 21.0 * vLiveP.y) + 0.12 * sin(13.0 * uLiveT + 53.0 * vLiveP.x);
}`

/**
 * `couleur` must run before `lueur`, which needs its `clot`. `bouge` serves the shadow programs
 * too, so that shadows move with their objects.
 */
export const livingShaderParts = { tete, sommet, normale, bouge, couleur, lueur }
