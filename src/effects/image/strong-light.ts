// What an eye does with too much light. A flashlight, a headlight or a muzzle flash is many times too strong for what
// stands close to it: left alone, it burns friend, monster and wall to the same white. The engine calls this once.
import { ShaderChunk } from 'three'

/**
 * What a lamp throws on a surface counts in full up to `lamp`, then less and less, and never three times as much.
 * A beam makes the eye's iris narrow, the more the closer it falls: `beam` holds at the lens, twice as much at `far`
 * metres, and far away the beam is as bright as it is.
 */
export const EASY_LIGHT = { lamp: 3, beam: 1.5, far: 20 }
/**
 * A lit surface is as bright as it is up to `start`, two thirds of what the screen can show, and never brighter than
 * `start` and `room` together, where it would begin to glow. What shines by itself may be white.
 */
export const SHOULDER = { start: 0.4, room: 0.3 }

const FUNCTIONS = /* glsl */ `
float strongest(vec3 c) { return max(c.r, max(c.g, c.b)); }
// Of each lamp by itself, before the surface answers: its form, its colours and its shadows stay.
vec3 bearable(vec3 light, float easy) {
  float peak = strongest(light);
  return peak > easy ? light * (easy * (3.0 - 2.0 * sqrt(easy / peak)) / peak) : light;
}
float iris(float metres) {
  float far = metres / ${EASY_LIGHT.far.toFixed(4)};
  return ${EASY_LIGHT.beam.toFixed(4)} * (1.0 + far * far);
}
vec3 shouldered(vec3 lit) {
  const float start = ${SHOULDER.start.toFixed(4)}, room = ${SHOULDER.room.toFixed(4)};
  float peak = strongest(lit);
  return peak > start ? lit * ((start + room - room * room / (peak - start + room)) / peak) : lit;
}
`

const POINT_FALLOFF = 'getDistanceAttenuation( lightDistance, pointLight.distance, pointLight.decay );'
const TAMED_POINT = `light.color = bearable( light.color, ${EASY_LIGHT.lamp.toFixed(4)} );`
/** By now the light has its distance, its cone and its pattern, and not yet its shadow. */
const SPOT_DONE = '#undef SPOT_LIGHT_MAP_INDEX'
const TAMED_SPOT =
  'directLight.color = bearable( directLight.color, iris( distance( spotLight.position, geometryPosition ) ) );'

/** For every material that is compiled from now on. */
export function tameStrongLight(): void {
  if (ShaderChunk.lights_pars_begin.includes(FUNCTIONS)) return
  follow('lights_pars_begin', POINT_FALLOFF, TAMED_POINT)
  follow('lights_fragment_begin', SPOT_DONE, TAMED_SPOT)
  ShaderChunk.lights_pars_begin = FUNCTIONS + ShaderChunk.lights_pars_begin
  ShaderChunk.opaque_fragment = `#if defined( LAMBERT ) || defined( PHONG ) || defined( STANDARD ) || defined( TOON )
outgoingLight = shouldered( outgoingLight - totalEmissiveRadiance ) + totalEmissiveRadiance;
#endif
${ShaderChunk.opaque_fragment}`
}

function follow(chunk: 'lights_pars_begin' | 'lights_fragment_begin', line: string, more: string): void {
  const source = ShaderChunk[chunk]
  if (!source.includes(line)) console.warn(`Lumière forte : « ${line} » introuvable`)
  ShaderChunk[chunk] = source.replace(line, () => `${line}\n${more}`)
}
