// The Observatory's dome: a boarded shell on iron ribs that rides on a toothed ring. Its shutter stands open
// where the telescope points, and in the slit burns the sect's star. It takes no draws.

import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  type Material,
  MeshBasicMaterial,
  OctahedronGeometry,
  PlaneGeometry,
  Vector3,
} from 'three'
import { DEGREES, lerp, pointInPolygon, TAU } from '../../shared/maths'
import { centroid, pointsBounds, polygonEdgeDistance } from '../../world/geo'
import { cellHash, fbm, makeTexture, mixTones } from '../../world/textures/tex'
import type { Point2 } from '../../world/types'
import { beamBetween, furnitureLathe } from '../meubles/assemblage'
import { circlePoints, flatWithHoles } from './formes'
import { MANOR_MATERIALS as M, named } from './matieres'
import { itemsOn } from './plan'
import type { Dressing } from './types'

const DOME = {
  /** Ceiling left between the ring and the nearest wall. */
  margin: 0.35,
  /** The shell starts this far above the ceiling, and rises by this part of its radius. */
  drum: 0.4,
  rise: 0.8,
  /** Half width of the slit, as a part of the radius. */
  slit: 0.17,
  gores: 12,
  courses: 8,
  sides: 24,
  wheels: 8,
  /** From one tooth of the rack to the next. */
  pitch: 0.24,
}
const DARK_WOOD = '#2a1a10'

/** The dome in its own frame: the ceiling at y = 0, the slit towards −z. */
interface Dome {
  radius: number
  add(geo: BufferGeometry, material: Material): void
}

export function addDome(dressing: Dressing): void {
  const { decor, corners, e, C } = dressing
  const [x, z] = widestPoint(corners)
  const radius = Math.max(0.3, polygonEdgeDistance(corners, x, z) - DOME.margin)
  const soffit = flatWithHoles(corners, [circlePoints(x, z, radius, DOME.sides)], C, 'down', 2.5)
  decor.bake(soffit, M.plaster(), [e, C], 0.85, 5)

  const yaw = telescopeYaw(dressing)
  const dome: Dome = {
    radius,
    add(geo, material) {
      geo.rotateY(yaw).translate(x, C, z)
      if (material instanceof MeshBasicMaterial) decor.keep(geo, material)
      else decor.bake(geo, material, [e, C], 0.6)
    },
  }
  ring(dome)
  shell(dome)
  ribs(dome)
  slit(dome)
}

/** The centre of the largest circle that the room holds, near enough. */
function widestPoint(corners: Point2[]): Point2 {
  const [x0, y0, x1, y1] = pointsBounds(corners)
  const clear = ([x, y]: Point2) => (pointInPolygon(corners, x, y) ? polygonEdgeDistance(corners, x, y) : 0)
  let best = centroid(corners)
  for (let i = 1; i < 16; i++) {
    for (let j = 1; j < 16; j++) {
      const point: Point2 = [lerp(x0, x1, i / 16), lerp(y0, y1, j / 16)]
      if (clear(point) > clear(best) + 0.05) best = point
    }
  }
  return best
}

function telescopeYaw({ world, storey, polygon }: Dressing): number {
  const telescope = itemsOn(world, 'furniture', storey).find(
    ({ kind, x, y }) => kind === 'télescope' && pointInPolygon(polygon, x, y),
  )
  return -(telescope?.rot ?? 0) * DEGREES
}

/** `up` runs from the drum (0) to the zenith (1), `round` from one lip of the slit (0) to the other (1). */
function onShell(radius: number, round: number, up: number, inset = 0): Vector3 {
  const latitude = (up * Math.PI) / 2
  const across = (radius - inset) * Math.cos(latitude)
  const gap = Math.asin(Math.min(1, (DOME.slit * radius) / across))
  const azimuth = lerp(gap, TAU - gap, round)
  const height = DOME.drum + (DOME.rise * radius - inset) * Math.sin(latitude)
  return new Vector3(across * Math.sin(azimuth), height, -across * Math.cos(azimuth))
}

/** A surface from its points at (s, t) in the unit square; `tiles` counts its texture along both. */
function surface(
  columns: number,
  rows: number,
  tiles: Point2,
  at: (s: number, t: number) => Vector3,
): BufferGeometry {
  const geo = new PlaneGeometry(1, 1, columns, rows)
  const { position, uv } = geo.attributes
  for (let i = 0; i < uv.count; i++) {
    const [s, t] = [uv.getX(i), uv.getY(i)]
    const { x, y, z } = at(s, t)
    position.setXYZ(i, x, y, z)
    uv.setXY(i, s * tiles[0], t * tiles[1])
  }
  return geo
}

/** The moulded curb, the rail on it, the wheels that carry the shell and the brass rack that turns it. */
function ring({ radius: r, add }: Dome): void {
  // biome-ignore format: a profile, from the top down so that it faces inward
  const curb = furnitureLathe([
    [r + 0.1, DOME.drum + 0.05], [r + 0.1, 0.06], [r - 0.16, 0.06], [r - 0.16, -0.08], [r - 0.08, -0.1],
    [r - 0.06, -0.2], [r + 0.1, -0.2], [r + 0.18, 0],
  ], DOME.sides)
  add(curb, M.trim(DARK_WOOD))
  // biome-ignore format: a profile
  add(furnitureLathe([[r, DOME.drum + 0.12], [r - 0.12, DOME.drum + 0.1], [r - 0.12, DOME.drum - 0.06], [r + 0.1, DOME.drum - 0.06]], DOME.sides), M.iron())
  for (let k = 0; k < DOME.wheels; k++) {
    const angle = (TAU * (k + 0.5)) / DOME.wheels
    const onRail = (geo: BufferGeometry) =>
      geo
        .rotateX(Math.PI / 2)
        .translate(0, 0.2, r - 0.1)
        .rotateY(angle)
    add(onRail(new CylinderGeometry(0.14, 0.14, 0.06, 10)), M.iron())
    add(onRail(new CylinderGeometry(0.04, 0.04, 0.12, 6)), M.brass())
  }
  const teeth = Math.round((TAU * r) / DOME.pitch)
  for (let k = 0; k < teeth; k++) {
    add(
      new BoxGeometry(0.09, 0.09, 0.08).translate(0, DOME.drum + 0.02, r - 0.14).rotateY((TAU * k) / teeth),
      M.brass(),
    )
  }
}

function shell({ radius, add }: Dome): void {
  const tiles: Point2 = [Math.ceil(radius * 2), Math.ceil(radius * 1.6)]
  add(
    surface(2 * DOME.gores, 2 * DOME.courses, tiles, (s, t) => onShell(radius, s, t)),
    M.wall('planches'),
  )
}

function ribs({ radius, add }: Dome): void {
  const bar = (a: Vector3, b: Vector3, r: number, material: Material) =>
    add(beamBetween(a, b, r, r, 4), material)
  for (let k = 0; k <= DOME.gores; k++) {
    const lip = k === 0 || k === DOME.gores
    const at = (course: number) => onShell(radius, k / DOME.gores, course / DOME.courses, 0.04)
    for (let j = 0; j < DOME.courses; j++)
      bar(at(j), at(j + 1), lip ? 0.1 : 0.055, lip ? M.trim(DARK_WOOD) : M.iron())
  }
  for (const up of [0.25, 0.5, 0.75]) {
    const at = (k: number) => onShell(radius, k / DOME.sides, up, 0.04)
    for (let k = 0; k < DOME.sides; k++) bar(at(k), at(k + 1), 0.03, M.iron())
  }
}

/** The night closes the shell all round, so that nothing else shows through the slit from any side. */
function slit({ radius, add }: Dome): void {
  const outside = (azimuth: number, latitude: number, r: number) =>
    new Vector3(
      r * Math.cos(latitude) * Math.sin(azimuth),
      DOME.drum + DOME.rise * r * Math.sin(latitude),
      -r * Math.cos(latitude) * Math.cos(azimuth),
    )
  const night = surface(16, 8, [1, 1], (s, t) => outside(TAU * s, lerp(-0.05, Math.PI / 2, t), radius + 0.3))
  spreadStars(night, radius)
  add(night, starrySky())
  const { x, y, z } = outside(0.06, 0.72, radius + 0.15)
  const ember = named('étoile', () => new MeshBasicMaterial({ color: '#ff4a20', fog: false }))
  add(new OctahedronGeometry(0.018 * radius).translate(x, y, z), ember)
}

/** Lays the sky's picture along the slit, where it is seen. */
function spreadStars({ attributes: { position, uv } }: BufferGeometry, radius: number): void {
  for (let i = 0; i < uv.count; i++) {
    uv.setXY(i, position.getX(i) / radius, Math.atan2(position.getY(i), -position.getZ(i)))
  }
}

/** Finer than the breach's: here one looks up on purpose. */
function starrySky(): Material {
  const map = makeTexture('ciel de la coupole', 128, () => {
    const haze = fbm(3951, 3, 3)
    return (u, v, x, y) => {
      const night = mixTones([8, 12, 26], [24, 32, 56], haze(u, v) ** 2)
      return cellHash(x, y) < 0.012
        ? mixTones(night, [230, 236, 255], 0.15 + 0.85 * cellHash(y, x + 1) ** 3)
        : night
    }
  })
  return named('ciel-coupole', () => new MeshBasicMaterial({ map, fog: false, side: DoubleSide }))
}
