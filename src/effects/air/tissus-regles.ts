// How a rag moves: the figures and the wind that the processor and the graphics card both go by.

import { Vector2 } from 'three'
import { WIND_UNIFORMS } from '../../world/outdoors/weather'
import type { MapWorld } from '../../world/types'

export const CLOTH_SETTINGS = {
  /** Segments of a strip. */
  n: 3,
  g: 9.8,
  /** The air's force across the cloth, and along it. */
  cn: 4.5,
  ct: 0.5,
  /** Speed kept in each substep. */
  damp: 0.985,
  wind: 9,
  /** Radians of a gust's wave to the metre. */
  gustLen: 0.22,
  /** A fire's draught: strength, distance offset, pull towards it, lift. */
  heat: { k: 22, d0: 3, in: 0.8, up: 0.45 },
  flutter: 3.5,
  turb: 0.9,
  body: { r: 0.36, h: 1.85 },
} as const

const _wind = { strength: 0, direction: new Vector2() }

/** Good until the next call. */
export function windNow(): typeof _wind {
  const wind = WIND_UNIFORMS.uWind.value
  _wind.strength = wind.length()
  if (_wind.strength > 0.001) _wind.direction.copy(wind).divideScalar(_wind.strength)
  else _wind.direction.set(1, 0)
  return _wind
}

/** Indoors there is none, and each group of rags knows its floor. */
export function hasTerrain(world: MapWorld): boolean {
  return typeof world.heightAt === 'function'
}
