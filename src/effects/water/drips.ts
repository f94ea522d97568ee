// While it rains, drops run down walls, rocks and vehicles, and beads twinkle on their flat tops. The exterior's
// builder calls the hook, which finds these surfaces by the names of their materials.

import type { Material, Mesh, Object3D } from 'three'
import { addPatch, patchOf, type ShaderPatch } from '../../shared/patch'
import { WET_FILM } from '../../shared/wet'
import { RAIN_UNIFORMS } from '../../world/outdoors/weather'
import type { FinalHooks, MapWorld } from '../../world/types'
import { rainWetness } from './rain'
import { WET_FUNCTIONS } from './wet-glsl'

/**
 * The outer group ties both anchors to every alternative, so the whole name has to match: 'brick'
 * drips, 'brick:old' does not.
 */
const DRIP_MATERIAL_PATTERN = new RegExp(
  `^(${[
    'final:meteor(:fragment|:debris)?',
    'final:jeep:(peinture|peinture-noire|garniture|métal|vitre)',
    'final:voiture:(carrosserie:[^:]+|garniture|chrome|vitre)',
    'final:voiture:pickup:(rouge|blanc|garniture|chrome|vitre|alu)',
    'stone|ballast|brick|concrete|flagstone|metal|siding|logs|boards|plaster',
  ].join('|')})$`,
)

export const DRIP_PASSES: FinalHooks = { drips }

/** The groups of the worlds on which it rains. */
const dripWorlds = new Set<WeakRef<Object3D>>()

/** Materials outlive their world: they drip only while a rainy one is in a scene. */
const dripRain = {
  // Worked out at each reading, so patched materials follow worlds that come and go. The first
  // group found with a parent decides; without one the value is 0 and the shader skips its whole
  // block.
  get value(): number {
    for (const world of dripWorlds) {
      const group = world.deref()
      if (group?.parent) return RAIN_UNIFORMS.uRain.value
      // The weak reference lets a discarded world be collected. Its empty entry is dropped here,
      // which a Set allows while it is being walked.
      if (!group) dripWorlds.delete(world)
    }
    return 0
  },
}

function drips(world: MapWorld): void {
  if (!rainWetness(world)) return
  dripWorlds.add(new WeakRef(world.group))
  let gouttes = 0
  world.group.traverse(object => {
    if (!(object as Mesh).isMesh) return
    for (const material of [(object as Mesh).material].flat()) {
      // A material shared by several meshes is patched once, so `gouttes` counts newly patched
      // materials, not meshes.
      if (!DRIP_MATERIAL_PATTERN.test(material.name) || hasDrips(material)) continue
      installDrips(material, !('isMeshStandardMaterial' in material))
      gouttes++
    }
  })
  world.stats = { ...world.stats, gouttes }
}

/** `base`: the material doesn't darken in the rain by itself, so that is added too. */
function installDrips<M extends Material>(material: M, base = false): M {
  return hasDrips(material) ? material : addPatch(addPatch(material, dripPatch(base)), WET_FILM)
}

const hasDrips = (material: Material) => !!(patchOf(material, 'gouttes') ?? patchOf(material, 'gouttes:base'))

/**
 * Runs before the drips are mixed in, because it sets the film values that they then raise with
 * max(). With uGtRain at 1, a flat top has drenched = 0.8 and keeps 74% of its colour; a wall has
 * 0.5 and keeps 84%.
 */
const DRENCHED = /* glsl */ `
  float drenched = uGtRain * (0.5 + 0.3 * max(facet.y, 0.0));
  diffuseColor.rgb *= 1.0 - 0.32 * drenched;
  wetFilmK = 0.35 * drenched;
  wetFilmShine = 40.0;`

/**
 * The two variants need separate names because their shader text differs. Batch and instance
 * matrices are applied to the position, so copies of one mesh don't share a pattern. The normal is
 * saved before normal maps bend it, then turned into world space by multiplying with the view
 * rotation from the left. Steepness is 1 on a wall and 0 on a flat top: above 0.3 drips run,
 * thinned to 0.35 of their density up to 0.55; below that, only faces that look up get beads.
 */
const dripPatch = (base: boolean): ShaderPatch => ({
  name: base ? 'gouttes:base' : 'gouttes',
  uniforms: { uGtRain: dripRain, uGtTime: RAIN_UNIFORMS.uRainT },
  vertex: {
    declare: 'varying vec3 vGtPos;',
    before: {
      project_vertex: /* glsl */ `
{
  vec4 placed = vec4(transformed, 1.0);
  #ifdef USE_BATCHING
    placed = batchingMatrix * placed;
  #endif
  #ifdef USE_INSTANCING
    placed = instanceMatrix * placed;
  #endif
  vGtPos = (modelMatrix * placed).xyz;
}`,
    },
  },
  fragment: {
    declare: `uniform float uGtRain, uGtTime;\nvarying vec3 vGtPos;\n${WET_FUNCTIONS}`,
    before: { normal_fragment_maps: 'vec3 gtFacet = normal;' },
    after: {
      emissivemap_fragment: /* glsl */ `
if (uGtRain > 0.0) {
  vec3 facet = gtFacet * mat3(viewMatrix), drip = vec3(0.0);
  float steep = 1.0 - abs(facet.y);
  if (steep > 0.3) {
    vec2 wall = vec2(abs(facet.x) > abs(facet.z) ? vGtPos.z : vGtPos.x, vGtPos.y);
    drip = wetDrips(wall, uGtTime, 0.06 + 0.35 * uGtRain, 0.25 * (steep > 0.55 ? 1.0 : 0.35), 0.02, 0.06, 1.0);
  } else if (facet.y > 0.0) {
    // Each bead twinkles on its own clock.
    vec2 cell = floor(vGtPos.xz / 0.02);
    drip.y = step(0.993 - 0.01 * uGtRain, wetHash(cell));
    drip.z = drip.y * step(0.45, wetHash(cell + floor(0.8 * uGtTime + 9.0 * wetHash(cell + 5.0))));
  }
  ${base ? DRENCHED : ''}
  diffuseColor.rgb *= 1.0 - 0.35 * drip.x - 0.5 * drip.y;
  wetFilmK = drip.z > 0.0 ? 1.6 : max(wetFilmK, 0.25 * drip.x + 0.3 * drip.y);
  wetFilmShine = drip.z > 0.0 ? 14.0 : max(wetFilmShine, 60.0 * max(drip.x, drip.y));
  #if NUM_HEMI_LIGHTS > 0
    wetFilmAcc += drip.z * (0.5 * hemisphereLights[0].skyColor + 0.003);
  #endif
}`,
    },
  },
})
