// A map's weather settings, and the wind and rain that every swaying, wet or flapping thing shares. The weather
// pass writes the uniforms once a frame; materials bind these very holders, simulations read their values.
import { Vector2 } from 'three'
import { clamp, DEGREES } from '../../shared/maths'
import type { MapDocument } from '../types'

export interface Weather {
  /** `clair`, `nuageux`, `pluie`, `orage`, `neige` or `brouillard`. */
  meteo: string
  /** 0 to 1, as is `vent`. */
  force: number
  vent: number
  /** Degrees the wind comes from: 0 north, 90 east. */
  from: number
}

export const RAIN_UNIFORMS = {
  /** 0 dry, 1 streaming. */
  uRain: { value: 0 },
  uRainT: { value: 0 },
}

export const WIND_UNIFORMS = {
  uTime: { value: 0 },
  /** Where it blows to in (x, z), times its strength 0 to 1. */
  uWind: { value: new Vector2(0.3, 0) },
  uGust: { value: 0.5 },
}

/** Materials whose names begin so darken and turn glossy in the rain by themselves. */
export const RAIN_WET_NAMES = /^final:(meteor|bark|wood|motte|bourrelet)/

/** A setting of 0 is a calm, not a missing one. */
export function mapWeather(map: Pick<MapDocument, 'meteo' | 'meteoForce' | 'vent' | 'ventDir'>): Weather {
  return {
    meteo: map.meteo || 'nuageux',
    force: clamp(map.meteoForce ?? 40, 0, 100) / 100,
    vent: clamp(map.vent ?? 30, 0, 100) / 100,
    from: map.ventDir ?? 270,
  }
}

export function isRaining({ meteo }: Weather): boolean {
  return meteo === 'pluie' || meteo === 'orage'
}

/** The unit vector in (x, z) along which the wind blows. */
export function windDirection({ from }: Weather): Vector2 {
  return new Vector2(-Math.sin(from * DEGREES), Math.cos(from * DEGREES))
}
