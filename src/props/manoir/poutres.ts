// What carries a ceiling: coffers, beams, glazing bars, cellar arches, roof timbers or ribs, and its rose.

import { BoxGeometry, CylinderGeometry, type Material, TorusGeometry } from 'three'
import { lerp } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { inBounds, pointsBounds } from '../../world/geo'
import type { Bounds } from '../../world/types'
import type { Decor, Ramp } from './decor'
import { MANOR_MATERIALS as M } from './matieres'
import type { Ceiling } from './style'
import type { Dressing } from './types'

/** The map's x or y: `bounds[axis]` is where it starts, `bounds[axis + 2]` where it ends. */
type Axis = 0 | 1

interface Underside {
  decor: Decor
  ramp: Ramp
  C: number
  bounds: Bounds
  /** Where it is open: over stairs, and over rooms inside this one. */
  wells: Bounds[]
}

interface Timber {
  width: number
  height: number
  /** Of its centre under the ceiling. */
  drop: number
  material: Material
  dark: number
}

const STUCCO = '#8a8476'

const STRUCTURES: Partial<Record<Ceiling, ((underside: Underside) => void)[]>> = {
  caissons: [coffers, rose],
  poutres: [joists],
  verrière: [glazingBars],
  cave: [arches],
  charpente: [roofTimbers],
  voûte: [ribs, rose],
  plâtre: [rose],
}

export function addCeilingStructure({ style, decor, corners, e, C }: Dressing, wells: Bounds[]): void {
  const underside: Underside = { decor, ramp: [e, C], C, bounds: pointsBounds(corners), wells }
  for (const add of STRUCTURES[style.ceil] ?? []) add(underside)
}

function coffers(underside: Underside): void {
  grid(underside, 2.6, 0.22, 0.24, M.trim(STUCCO))
  grid(underside, 2.6, 0.32, 0.08, M.trim(STUCCO))
}

function glazingBars(underside: Underside): void {
  grid(underside, 1.4, 0.06, 0.1, M.iron())
}

function joists(underside: Underside): void {
  const { bounds } = underside
  const long = extent(bounds, 0) > extent(bounds, 1) ? 0 : 1
  const count = Math.max(2, Math.round(extent(bounds, long) / 1.6))
  const timber = { width: 0.28, height: 0.32, drop: 0.16, material: M.trim('#2a180e'), dark: 0.45 }
  for (let k = 1; k < count; k++) beam(underside, other(long), at(bounds, long, k / count), timber)
}

function roofTimbers(underside: Underside): void {
  const { bounds } = underside
  const [x0, , x1] = bounds
  const rafter = { width: 0.1, height: 0.18, drop: 0.09, material: M.trim('#3a2a1c'), dark: 0.5 }
  const purlin = { width: 0.2, height: 0.22, drop: 0.3, material: M.trim('#2e2014'), dark: 0.45 }
  const tie = { width: 0.22, height: 0.22, drop: 0.62, material: M.trim('#2a1c12'), dark: 0.45 }
  for (let x = x0 + 0.3; x < x1; x += 0.6) beam(underside, 1, x, rafter)
  for (const part of [0.25, 0.5, 0.75]) beam(underside, 0, at(bounds, 1, part), purlin)
  for (let x = x0 + 2; x < x1 - 1; x += 4) beam(underside, 1, x, tie)
}

function arches({ decor, ramp, C, bounds, wells }: Underside): void {
  const short = extent(bounds, 0) < extent(bounds, 1) ? 0 : 1
  const long = other(short)
  const span = extent(bounds, short)
  const rise = Math.min(1.3, 0.28 * span)
  const radius = (span ** 2 / 4 + rise ** 2) / (2 * rise)
  const half = Math.asin(Math.min(1, span / (2 * radius)))
  const count = Math.max(1, Math.round(extent(bounds, long) / 3))
  const middle = at(bounds, short, 0.5)
  for (let k = 0; k <= count; k++) {
    const t = at(bounds, long, k / count)
    if (wells.some(well => t > well[long] - 0.3 && t < well[long + 2] + 0.3)) continue
    const arch = new TorusGeometry(radius, 0.2, 4, 14, 2 * half).rotateZ(Math.PI / 2 - half)
    if (short === 0) arch.translate(middle, C - radius, t)
    else arch.rotateY(Math.PI / 2).translate(t, C - radius, middle)
    decor.bake(arch, M.stone(), ramp, 0.5)
  }
}

function ribs({ decor, ramp, C, bounds }: Underside): void {
  const [w, d] = [extent(bounds, 0), extent(bounds, 1)]
  for (const dx of [w, -w]) {
    const rib = new BoxGeometry(Math.hypot(w, d), 0.22, 0.26).rotateY(Math.atan2(-d, dx))
    decor.bake(rib.translate(at(bounds, 0, 0.5), C - 0.11, at(bounds, 1, 0.5)), M.stone(), ramp, 0.5)
  }
}

function rose({ decor, ramp, C, bounds, wells }: Underside): void {
  const [x, z] = [at(bounds, 0, 0.5), at(bounds, 1, 0.5)]
  if (wells.some(well => inBounds(well, x, z, 0.7))) return
  decor.bake(new CylinderGeometry(0.55, 0.62, 0.06, 16).translate(x, C - 0.03, z), M.trim(STUCCO), ramp, 0.8)
  decor.bake(new CylinderGeometry(0.3, 0.4, 0.08, 12).translate(x, C - 0.07, z), M.trim(STUCCO), ramp, 0.8)
}

/** The beams along x are a little shallower, so that no two faces lie in one another where they cross. */
function grid(underside: Underside, spacing: number, width: number, depth: number, material: Material): void {
  for (const across of [0, 1] as const) {
    const count = Math.max(1, Math.round(extent(underside.bounds, across) / spacing))
    const height = across ? 0.9 * depth : depth
    const timber = { width, height, drop: height / 2, material, dark: 0.6 }
    for (let k = 1; k < count; k++)
      beam(underside, other(across), at(underside.bounds, across, k / count), timber)
  }
}

/** From wall to wall along `axis`, stopping short of every stairwell in its way. */
function beam({ decor, ramp, C, bounds, wells }: Underside, axis: Axis, place: number, timber: Timber): void {
  const { width, height, drop, material, dark } = timber
  const across = other(axis)
  const inTheWay = wells.filter(
    well => well[across] < place + width / 2 && well[across + 2] > place - width / 2,
  )
  const piece = (from: number, to: number) => {
    if (to - from <= 0.05) return
    const middle = (from + to) / 2
    const geo = axis
      ? boxAt(width, height, to - from, place, C - drop, middle)
      : boxAt(to - from, height, width, middle, C - drop, place)
    decor.bake(geo, material, ramp, dark)
  }
  let from = bounds[axis]
  for (const well of inTheWay.sort((a, b) => a[axis] - b[axis])) {
    piece(from, Math.min(well[axis], bounds[axis + 2]))
    from = Math.max(from, well[axis + 2])
  }
  piece(from, bounds[axis + 2])
}

function other(axis: Axis): Axis {
  return axis ? 0 : 1
}

function extent(bounds: Bounds, axis: Axis): number {
  return bounds[axis + 2] - bounds[axis]
}

function at(bounds: Bounds, axis: Axis, part: number): number {
  return lerp(bounds[axis], bounds[axis + 2], part)
}
