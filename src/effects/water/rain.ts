// How hard it rains on a world, and where one stands in water or under a roof.

import { pointInPolygon } from '../../shared/maths'
import { inBounds, toBuildingLocal } from '../../world/geo'
import { isRaining, mapWeather } from '../../world/outdoors/weather'
import type { MapWorld } from '../../world/types'

/** A finer drizzle wets nothing. */
const LEAST_RAIN = 0.02

/** 0 when dry, else 0.4 to 1. */
export function rainWetness(world: MapWorld | null | undefined): number {
  if (!world || world.map.kind === 'interieur') return 0
  const weather = mapWeather(world.map)
  return isRaining(weather) && weather.force >= LEAST_RAIN ? 0.4 + 0.6 * weather.force : 0
}

export function underBuilding(world: MapWorld, x: number, z: number): boolean {
  for (const building of world.blockers.buildings) {
    const [u, v] = toBuildingLocal(building, x, z)
    if (Math.abs(u) < (building.w ?? 8) / 2 && Math.abs(v) < (building.d ?? 6) / 2) return true
  }
  return false
}

/** The highest open water at a point: that of the whole map, or a pond's. */
export function waterLevelAt(world: MapWorld, x: number, z: number): number {
  let level = world.waterLevel
  for (const { o, pts, bb } of world.blockers.waters) {
    if (inBounds(bb, x, z) && pointInPolygon(pts, x, z)) level = Math.max(level, o.level ?? 0)
  }
  return level
}

/** Puddles included. */
export function waterDepthAt(world: MapWorld, x: number, z: number, ground: number): number {
  return Math.max(world.puddles?.depthAt(x, z) ?? 0, waterLevelAt(world, x, z) - ground)
}
