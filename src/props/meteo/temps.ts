// Gives an exterior its sky and its weather, and drives the wind and rain that all its materials share.
import { Group } from 'three'
import { rngOf } from '../../shared/random'
import {
  isRaining,
  mapWeather,
  RAIN_UNIFORMS,
  WIND_UNIFORMS,
  windDirection,
} from '../../world/outdoors/weather'
import { lightPreset } from '../../world/scene/light-presets'
import type { MapWorld } from '../../world/types'
import { cloudLayers, lightning, starField } from './ciel'
import { windLeaves } from './feuilles'
import { Precipitation } from './pluie'

/**
 * In seconds. After a long pause rain then falls 1.3 m at most in one frame, not through the whole
 * sky.
 */
const LONGEST_STEP = 0.1

/**
 * `random` is handed in turn to the stars, the drops and the lightning, so changing the order of
 * these calls changes what a given map looks like.
 */
export function weather(world: MapWorld): void {
  const settings = mapWeather(world.map)
  const { meteo, force, vent } = settings
  const direction = windDirection(settings)
  const preset = lightPreset(world.map)
  const random = rngOf(`${world.map.id}:étoiles`)

  const clouds = cloudLayers(preset, settings)
  world.sky = new Group().add(starField(preset, random), ...clouds.map(({ mesh }) => mesh))
  world.sky.name = 'ciel'
  world.group.add(world.sky)

  const falls = (isRaining(settings) || meteo === 'neige') && force > 0.02
  const precipitation = falls ? new Precipitation(world, settings, random) : null
  const strike = meteo === 'orage' ? lightning(world, clouds, force, random) : null
  const leaves = windLeaves(world, direction, vent)
  // Any rain wets the ground to at least 0.4; force 0.5 gives 0.7.
  const wetness = isRaining(settings) ? 0.4 + 0.6 * force : 0

  world.anims.push((t, frameStep = 1 / 60) => {
    const step = Math.min(LONGEST_STEP, frameStep)
    RAIN_UNIFORMS.uRain.value = wetness
    RAIN_UNIFORMS.uRainT.value = WIND_UNIFORMS.uTime.value = t
    // The product of two sines at different speeds lies between -1 and 1, so the gust stays from 0
    // to 1 without an even beat.
    WIND_UNIFORMS.uGust.value =
      0.5 + 0.5 * Math.sin(t * (0.37 + 0.4 * vent)) * Math.sin(t * (0.71 + 0.5 * vent) + 1.3)
    WIND_UNIFORMS.uWind.value.copy(direction).multiplyScalar(vent)
    for (const { texture, speed } of clouds) {
      // Worked out afresh from `t`, so nothing adds up from frame to frame and `step` plays no
      // part.
      texture.offset.copy(direction).multiplyScalar(-(0.003 + 0.03 * vent) * speed * t)
    }
    precipitation?.update(t, step)
    strike?.(t)
    leaves?.update(t, step)
  })
}
