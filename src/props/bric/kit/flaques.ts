// What is spilled on the ground, and what stands in barrels and buckets: darker in the middle, catching light at the rim.

import { type BufferGeometry, Float32BufferAttribute, type Material, Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import { rng } from '../../../shared/random'
import { UP } from '../../../shared/space'
import { around } from '../../accessoires/formes'
import type { Collector } from './collecteur'
import { decalQuad, jitter, rawGeometry, type Spot, times, vec } from './formes'
import { soakedBloodMaterial, wetGroundMaterial } from './matieres'

export interface PoolOptions {
  y?: number
  /** Steps round it. */
  n?: number
  lobes?: number
  /** The shade of its middle. */
  dark?: number
  rot?: number
  /** How far its middle rises. */
  h?: number
}

interface LiquidVertex {
  position: Vector3
  normal: Vector3
  shade: number
}

export const RAW = { raw: true }

export function poolGeometry(
  x: number,
  z: number,
  rx: number,
  rz: number,
  seed: number,
  { y = 0.002, n = 32, lobes = 0.4, dark = 0.4, rot = 0, h = 0.005 }: PoolOptions = {},
): BufferGeometry {
  const R = rng(seed)
  const waves = times(5, k => [(R() * lobes) / (k + 1.2), TAU * R()])
  const reach = (angle: number) =>
    waves.reduce((sum, [size, phase], k) => sum + size * Math.cos((k + 2) * angle + phase), 1)
  const [ox, oz] = [jitter(R, 0.3), jitter(R, 0.3)]
  const vertex = (angle: number, scale: number, height: number, shade: number, slope: number) => {
    const [dx, , dz] = around(angle, reach(angle) * scale * (scale === 1 ? 1 + jitter(R, 0.12) : 1), 0)
    const position = new Vector3((dx + ox * (1 - scale)) * rx, height, (dz + oz * (1 - scale)) * rz)
    return { position, normal: vec(around(angle, slope, 1)), shade }
  }
  const ring = (scale: number, height: number, shade: number, slope: number) =>
    times(n, j => vertex((TAU * j) / n, scale, height, shade, slope))
  const rings = [ring(0.42, h, dark + 0.12, 0), ring(0.78, 0.8 * h, 0.72, 0.05), ring(1, 0, 1, 0.55)]
  return ringedSurface(vertex(0, 0, h, dark, 0), rings)
    .rotateY(rot)
    .translate(x, y, z)
}

/** `men` is the width of the lighter band where it meets its wall. */
export function liquidDisc(
  radius: number,
  y: number,
  { men = 0.02, dark = 0.45, x = 0, z = 0, n = 16 } = {},
): BufferGeometry {
  const ring = (r: number, shade: number, slope: number) =>
    times(n, j => ({
      position: vec(around((TAU * j) / n, r, 0)),
      normal: vec(around((TAU * j) / n, slope, 1)),
      shade,
    }))
  const rings = [ring(radius - men, dark + 0.2, 0), ring(radius, 1, -0.45)]
  return ringedSurface(ring(0, dark, 0)[0], rings).translate(x, y, z)
}

function ringedSurface(centre: LiquidVertex, rings: LiquidVertex[][]): BufferGeometry {
  const vertices = rings.flatMap((ring, k) =>
    ring.flatMap((here, j) => {
      const next = (j + 1) % ring.length
      const inner = rings[k - 1]
      return inner
        ? [inner[j], inner[next], ring[next], inner[j], ring[next], here]
        : [centre, ring[next], here]
    }),
  )
  return rawGeometry(
    vertices.flatMap(({ position }) => position.toArray()),
    vertices.flatMap(() => [0, 0]),
  )
    .setAttribute(
      'normal',
      new Float32BufferAttribute(
        vertices.flatMap(({ normal }) => normal.normalize().toArray()),
        3,
      ),
    )
    .setAttribute(
      'color',
      new Float32BufferAttribute(
        vertices.flatMap(({ shade }) => [shade, shade, shade]),
        3,
      ),
    )
}

/** Makes a wet stain of a pool. */
export function wetGroundShade(geometry: BufferGeometry): BufferGeometry {
  const { color } = geometry.attributes
  for (let i = 0; i < color.count; i++) {
    const r = color.getX(i) >= 0.99 ? 0.9 : 0.3 + 0.3 * color.getX(i)
    color.setXYZ(i, r, 0.97 * r, 0.94 * r)
  }
  return geometry
}

/** The wet ground round a pool of the same seed, lobes and turn. */
export function addWetGround(
  parts: Collector,
  x: number,
  z: number,
  rx: number,
  rz: number,
  seed: number,
  options: PoolOptions,
): void {
  const stain = poolGeometry(x, z, rx, rz, seed, { ...options, dark: 0.45, h: 0, y: 0.0008 })
  parts.add(wetGroundShade(stain), wetGroundMaterial(), RAW)
}

export function addSplash(
  parts: Collector,
  [x, z, r]: readonly number[],
  seed: number,
  liquid: Material,
  options: PoolOptions,
): void {
  parts.add(poolGeometry(x, z, r, 0.8 * r, seed, { h: 0.003, ...options }), liquid, RAW)
}

/** Blood that has soaked into a level surface. */
export function addBloodBlot(parts: Collector, point: Spot, width: number): void {
  parts.add(decalQuad(point, UP, width, 0.8 * width, 3 * parts.R()), soakedBloodMaterial(0))
}

export function tintColors(geometry: BufferGeometry, rgb: readonly number[]): BufferGeometry {
  const { array } = geometry.attributes.color
  for (let i = 0; i < array.length; i++) array[i] *= rgb[i % 3]
  return geometry
}
