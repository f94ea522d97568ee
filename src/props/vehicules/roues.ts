// The parts of one wheel of the jeep, the truck and the cars. Each names the slot of its material.

import { type BufferGeometry, ConeGeometry, LatheGeometry, Vector2 } from 'three'
import { TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { block, cylinder, disc, dome, layAlong, QUARTER, range, ring } from './formes'
import type { Collector } from './kit'

export interface WheelPart<K extends string> {
  geo: BufferGeometry
  key: K
}
type MilitaryPart = WheelPart<'pneu' | 'peinture' | 'métal' | 'garniture'>
export type CarWheelSlot = 'pneu' | 'jante' | 'chrome' | 'garniture' | 'brûlé'

/** Radius, the three axles from the front, and half the track. */
export const TRUCK_WHEELS = { r: 0.55, z: [-2.6, 1.35, 2.65], x: 0.98 } as const

const part = <K extends string>(key: K, geo: BufferGeometry): WheelPart<K> => ({ geo, key })
const nut = (radius: number, height: number) => new ConeGeometry(radius, height, 4, 1, true)

function onCircle(geometry: BufferGeometry, radius: number, angle: number, y: number): BufferGeometry {
  return geometry.translate(radius * Math.cos(angle), y, radius * Math.sin(angle))
}

/** `wall` holds [radius, half width] from the rim over the bead to the shoulder; both walls are alike. */
function tyre(radius: number, wall: Profile, segments: number): BufferGeometry {
  const inner = wall.map(([r, y]) => new Vector2(r, -y))
  const outer = wall.map(([r, y]) => new Vector2(r, y)).reverse()
  return new LatheGeometry([...inner, new Vector2(radius, 0), ...outer], segments)
}

/** Round y, the outer face up. */
export function jeepWheelParts(): MilitaryPart[] {
  // biome-ignore format: an outline
  const wall: Profile = [[0.251, 0.125], [0.25, 0.14], [0.34, 0.152], [0.392, 0.11]]
  return [
    part('pneu', tyre(0.4, wall, 16)),
    part('peinture', cylinder(0.252, 0.26, 16)),
    part('métal', cylinder([0.07, 0.085], 0.3, 6)),
    ...range(5).flatMap(k => [
      part('métal', onCircle(nut(0.018, 0.024), 0.11, (TAU * k) / 5, 0.142)),
      part('garniture', onCircle(disc(0.032, 4, '+y'), 0.18, (TAU * k) / 5 + 0.63, 0.1305)),
    ]),
  ]
}

/** Round y, the outer face up. */
export function truckWheelParts(): MilitaryPart[] {
  // biome-ignore format: an outline
  const wall: Profile = [[0.321, 0.155], [0.32, 0.18], [0.46, 0.195], [TRUCK_WHEELS.r - 0.01, 0.15]]
  const parts: MilitaryPart[] = [
    part('pneu', tyre(TRUCK_WHEELS.r, wall, 18)),
    part('peinture', cylinder(0.322, 0.32, 18)),
    part('métal', cylinder([0.11, 0.13], 0.42, 8)),
    part('métal', cylinder(0.17, 0.02, 10).translate(0, 0.165, 0)),
  ]
  for (const k of range(8)) {
    parts.push(part('métal', onCircle(nut(0.02, 0.03), 0.145, (TAU * k) / 8, 0.185)))
    if (k % 2) parts.push(part('garniture', onCircle(disc(0.04, 5, '+y'), 0.24, (TAU * k) / 8, 0.1605)))
  }
  return parts
}

/** Round x, the outer face to the right. A `bare` one has lost its tyre and its cap in a fire. */
export function carWheelParts(
  radius: number,
  w: number,
  { cap = 'petit', bare = false }: { cap?: 'petit' | 'grand'; bare?: boolean } = {},
): WheelPart<CarWheelSlot>[] {
  const rim = 0.62 * radius
  const around = (count: number, x: number, r: number, make: () => BufferGeometry) =>
    range(count).map(k =>
      make().translate(x, r * Math.cos((TAU * k) / count), r * Math.sin((TAU * k) / count)),
    )
  // as many corners as the tyre, and a little wider than its hole: none sees through between them
  const barrel = cylinder(1.01 * rim, 0.9 * w, 16, 'x')
  const nuts = around(5, 0.46 * w, 0.07, () => cylinder(0.012, 0.02, 5, 'x'))
  if (bare) {
    const flanges = [0.45, -0.45].map(k =>
      ring(rim, 0.02, 4, 12)
        .rotateY(QUARTER)
        .translate(k * w, 0, 0),
    )
    return [barrel, ...flanges, ...nuts].map(geo => part('brûlé', geo))
  }
  const hub = (r: number, x: number) => layAlong(dome(r, 8, 4), 'x').translate(x, 0, 0)
  const cover = cylinder([0.98 * rim, 0.95 * rim], 0.03, 12, 'x').translate(0.46 * w, 0, 0)
  const caps = cap === 'petit' ? [hub(0.075, 0.46 * w)] : [cover, hub(0.06, 0.48 * w)]
  // biome-ignore format: an outline
  const wall: Profile = [[rim, 0.43 * w], [rim, w / 2], [radius - 0.05, w / 2 + 0.01], [radius - 0.01, w / 2 - 0.04]]
  return [
    part('pneu', layAlong(tyre(radius, wall, 16), 'x')),
    part('jante', barrel),
    ...[...nuts, ...caps].map(geo => part('chrome', geo)),
    ...around(8, 0.455 * w, 0.78 * rim, () => block(0.01, 0.03, 0.05)).map(geo => part('garniture', geo)),
  ]
}

/** A wheel of the jeep or the truck, looking out of the side that it stands on. */
export function mountWheel<K extends string>(
  { put }: Collector<K>,
  parts: readonly WheelPart<K>[],
  x: number,
  y: number,
  z: number,
): void {
  for (const { geo, key } of parts) put(geo.rotateZ(-Math.sign(x) * QUARTER), x, y, z, key)
}

/** The left ones are turned round: mirrored, they would be inside out. */
export function mountCarWheel<K extends string>(
  { put }: Collector<K>,
  parts: readonly WheelPart<K>[],
  x: number,
  y: number,
  z: number,
): void {
  for (const { geo, key } of parts) put(geo.rotateY(x < 0 ? Math.PI : 0), x, y, z, key)
}
