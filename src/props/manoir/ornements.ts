// What hangs on a dressed wall: drapes at its windows, candle sconces, a cobweb in the corner.

import { BufferGeometry, CylinderGeometry, Float32BufferAttribute, type Material, Vector3 } from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../effects/air/flammes'
import { beamBetween } from '../meubles/assemblage'
import { wallBox, wallPoint } from './formes'
import { MANOR_MATERIALS as M } from './matieres'
import { MANOR_DIMENSIONS } from './style'
import type { Dressing, Wall, WallCut } from './types'

/** A drape's panel: its width, and how far it reaches over the window. */
const PANEL = { width: 0.6, overlap: 0.12 }
const SCONCE = { first: 2.16, height: 2.15 }

export function addDrapes(
  { decor, drapes, random, e }: Dressing,
  wall: Wall,
  window: WallCut,
  colour: string,
): void {
  const { u0, u1, y1, opening } = window
  const rod = e + y1 + 0.32
  const hem = e + opening!.dy + 0.04
  let [left, right] = [u0 - 0.12, u1 + 0.12]
  for (const p0 of [u0 + PANEL.overlap - PANEL.width, u1 - PANEL.overlap]) {
    const p1 = p0 + PANEL.width
    if (!roomForPanel(wall, window, p0 - 0.05, p1 + 0.05)) continue
    const k = 0.85 + 0.25 * random()
    drapes.push({
      T: wallPoint(wall, (p0 + p1) / 2, 0.1, rod - 0.02),
      ax: new Vector3(wall.d[0], 0, wall.d[1]),
      w: PANEL.width,
      h: rod - hem,
      tint: [k, k, k],
      ph: 100 * random(),
    })
    left = Math.min(left, p0 - 0.12)
    right = Math.max(right, p1 + 0.12)
  }
  decor.bake(
    wallBox(wall, left, right, rod - 0.02, rod + 0.02, 0.14, 0.03),
    M.brass(),
    [e, rod],
    undefined,
    21,
  )
  const pelmet = wallBox(wall, left - 0.05, right + 0.05, rod - 0.05, rod + 0.3, 0.12, 0.08)
  decor.bake(pelmet, M.drape(colour), [e, rod + 0.3], 0.55, 22)
}

/** Half of them burn, and ask for a light. */
export function addSconces(dressing: Dressing, wall: Wall): void {
  const { world, floor, style, random, e } = dressing
  const height = style.sconce ?? SCONCE.height
  for (let u = SCONCE.first; u < wall.length - 1; u += MANOR_DIMENSIONS.sconce) {
    if (wall.cuts.some(cut => cut.y0 < height + 0.6 && cut.u0 - 0.8 < u && u < cut.u1 + 0.8)) continue
    if (wall.furniture.some(piece => Math.abs(piece.u - u) < piece.half + 0.35)) continue
    const lit = random() < 0.5
    addSconce(dressing, wall, u, e + height, lit)
    if (!lit) continue
    const { x, y, z } = wallPoint(wall, u, 0.35, e + height + 0.35)
    world.light({
      x,
      y,
      z,
      color: '#ffb868',
      power: 0.55,
      kind: 'bougie',
      prio: 1,
      floor: floor.id,
      room: true,
    })
  }
}

/** Spans the corner between this wall and the one before it. */
export function addCornerCobweb({ decor, random, C }: Dressing, wall: Wall): void {
  const size = 0.5 + 0.4 * random()
  const web = new BufferGeometry().setFromPoints([
    wallPoint(wall, 0.03, 0.03, C),
    wallPoint(wall, 0.03 + size, 0.03, C),
    wallPoint(wall, 0.03, 0.03 + size, C - 0.6 * size),
  ])
  web.setAttribute('uv', new Float32BufferAttribute([0, 1, 1, 1, 0, 0], 2))
  web.setAttribute('normal', new Float32BufferAttribute([0, -1, 0, 0, -1, 0, 0, -1, 0], 3))
  decor.keep(web, M.web())
}

function roomForPanel({ length, furniture, cuts }: Wall, window: WallCut, q0: number, q1: number): boolean {
  return (
    q0 > 0.05 &&
    q1 < length - 0.05 &&
    !furniture.some(({ tall, u, half }) => tall && q1 > u - half && q0 < u + half) &&
    !cuts.some(cut => cut !== window && cut.opening && q1 > cut.u0 - 0.12 && q0 < cut.u1 + 0.12)
  )
}

function addSconce({ decor }: Dressing, wall: Wall, u: number, y: number, lit: boolean): void {
  const at = (v: number, dy: number) => wallPoint(wall, u, v, y + dy)
  const add = (geo: BufferGeometry, material: Material) =>
    decor.bake(geo, material, [y - 0.5, y + 0.5], 0.7, 31)
  const end = at(0.26, 0.06)
  const onArm = (geo: BufferGeometry, dy: number) => geo.translate(end.x, end.y + dy, end.z)

  add(beamBetween(at(-0.005, 0), at(0.025, 0), 0.09, 0.07, 8), M.brass())
  add(beamBetween(at(0.02, 0), end, 0.012, 0.012, 5), M.brass())
  add(onArm(new CylinderGeometry(0.05, 0.03, 0.03, 8), 0.015), M.brass())
  add(onArm(new CylinderGeometry(0.018, 0.02, lit ? 0.16 : 0.08, 6), lit ? 0.11 : 0.07), M.wax())
  if (!lit) return
  const { x, z } = at(0, 0)
  decor.keep(
    candleFlameGeometry(end.x, end.y + 0.194, end.z, 0.055, (7.3 * x + 3.1 * z) % 1),
    candleFlameMaterial(),
  )
}
