// The flesh that lines a bullet's channel.
import { type BufferGeometry, DoubleSide, MeshLambertMaterial, Vector3 } from 'three'
import type { HolePrism, WallCell } from '../types'
import { FleshBuilder } from './flesh'
import { keepUnderSkin } from './lining'
import { bonesReached, prismContains, prismSphere } from './prism'
import { SkinBlend, type SkinShare } from './skin-shares'

const WALL_CELL = 0.015
const WALL_COLORS = { end: [0.36, 0.04, 0.03], middle: [0.2, 0.015, 0.012] } as const

const _from = new Vector3()
const _to = new Vector3()

export function wallCells({ RA, RB }: Pick<HolePrism, 'RA' | 'RB'>): WallCell[] {
  const slices = Math.max(1, Math.ceil(RA[0]!.distanceTo(RB[0]!) / WALL_CELL))
  const cells: WallCell[] = []
  for (let j = 0; j < RA.length; j++) {
    const next = (j + 1) % RA.length
    const [a0, a1, b0, b1] = [RA[j]!, RA[next]!, RB[j]!, RB[next]!]
    _from.lerpVectors(a0, a1, 0.5)
    _to.lerpVectors(b0, b1, 0.5)
    for (let k = 0; k < slices; k++) {
      const f0 = k / slices
      const f1 = (k + 1) / slices
      const fm = (f0 + f1) / 2
      const m = new Vector3().lerpVectors(_from, _to, fm)
      cells.push({ j, f0, f1, fm, m, a0, a1, b0, b1 })
    }
  }
  return cells
}

/** One channel's wall, and what it was made from: it is made again when any of that changes what one sees. */
interface Wall {
  /** The channels close by, oldest first. */
  others: HolePrism[]
  mask?: boolean[]
  /** The cells that are drawn. */
  shown: boolean[]
  flesh: FleshBuilder
}
const _walls = new WeakMap<HolePrism, Wall>()

/** The flesh around the channels. None where one channel runs through another. */
export function holeWalls(prisms: HolePrism[]): BufferGeometry {
  return FleshBuilder.join(prisms.map(prism => holeWall(prism, prisms)))
}

/** The wall of one among these. It is kept: who has little time asks for them one by one before he joins them. */
export function holeWall(prism: HolePrism, prisms: HolePrism[]): FleshBuilder {
  return wallAmong(
    prism,
    prisms.filter(other => other !== prism && mayOpen(other, prism)),
  )
}

/** Whether a channel may run through the wall of another. */
function mayOpen(channel: HolePrism, other: HolePrism): boolean {
  if (!(bonesReached(channel) & ((1 << other.bones[0]) | (1 << other.bones[1])))) return false
  const a = prismSphere(channel)
  const b = prismSphere(other)
  return (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2 < (a[3] + b[3]) ** 2
}

function wallAmong(prism: HolePrism, others: HolePrism[]): FleshBuilder {
  const { wallMask: mask, buried } = prism
  let known = _walls.get(prism)
  if (known && (known.mask !== mask || known.others.some((other, i) => others[i] !== other)))
    known = undefined
  // Channels come one by one: only the new ones can close a cell.
  const fresh = others.slice(known?.others.length)
  if (known && !fresh.length) return known.flesh

  const cells = (prism.cells ??= wallCells(prism))
  const shown = (known?.shown ?? mask)?.slice() ?? cells.map(() => true)
  let same = !prism.hole.blind
  for (const other of fresh) same = !openCells(cells, shown, other) && same
  if (!known && buried) for (let k = 0; k < cells.length; k++) shown[k] &&= !buried(cells[k]!.m)
  const flesh = known && same ? known.flesh : wallOf(prism, shown, others)
  _walls.set(prism, { others, mask, shown, flesh })
  return flesh
}

/** Hides the cells that lie in a channel; false when none did. */
function openCells(cells: WallCell[], shown: boolean[], channel: HolePrism): boolean {
  let opened = false
  for (let k = 0; k < cells.length; k++) {
    const { m } = cells[k]!
    if (!shown[k] || !prismContains(channel, m.x, m.y, m.z)) continue
    shown[k] = false
    opened = true
  }
  return opened
}

const _middle = new Vector3()
const _normal = new Vector3()
const _corner = new Vector3()
const _blend = new SkinBlend()
const _colour: [number, number, number] = [0, 0, 0]

function wallOf(prism: HolePrism, shown: boolean[], others: HolePrism[]): FleshBuilder {
  const { A, B, u, hole, bottomless, RB, cells = [] } = prism
  _middle.copy(A).add(B).multiplyScalar(0.5)
  const flesh = new FleshBuilder(7 * RB.length)
  const hangs = wallSkin(prism)
  const corner = (a: Vector3, b: Vector3, f: number, k: number) => {
    const depth = 1 - Math.abs(f - 0.5) * 2
    const { end, middle } = WALL_COLORS
    for (let i = 0; i < 3; i++) _colour[i] = end[i]! + (middle[i]! - end[i]!) * depth
    flesh.vertex(_corner.lerpVectors(a, b, f), _normal, _colour, hangs(k, f))
  }
  for (let k = 0; k < cells.length; k++) {
    if (!shown[k]) continue
    const { j, a0, a1, b0, b1, f0 } = cells[k]!
    // Cells in a row are one face, as far as the middle, where the colour turns.
    while (shown[k + 1] && cells[k + 1]!.j === j && halfOf(cells[k + 1]!) === halfOf(cells[k]!)) k++
    const { f1 } = cells[k]!
    _normal.copy(a0).add(a1).multiplyScalar(0.5).sub(_middle)
    _normal.addScaledVector(u, -_normal.dot(u)).normalize().negate()
    const next = (j + 1) % RB.length
    corner(a0, b0, f0, j)
    corner(a1, b1, f0, next)
    corner(a1, b1, f1, next)
    corner(a0, b0, f0, j)
    corner(a1, b1, f1, next)
    corner(a0, b0, f1, j)
  }
  // The bullet stayed here.
  if (hole.blind && !bottomless && !others.some(other => prismContains(other, B.x, B.y, B.z))) {
    _normal.copy(u).negate()
    for (let j = 1; j < RB.length - 1; j++)
      for (const k of [0, j, j + 1]) flesh.vertex(RB[k]!, _normal, WALL_COLORS.middle, hangs(k, 1))
  }
  return flesh
}

const halfOf = ({ f0, f1 }: WallCell): number => (f1 <= 0.5 ? -1 : f0 >= 0.5 ? 1 : 0)

/** How a wall moves: at its mouths as the skin there, and between them less and less so. */
function wallSkin({ mouths, bones }: HolePrism): (corner: number, f: number) => number | SkinShare[] {
  if (!mouths) return (_, f) => bones[f < 0.5 ? 0 : 1]
  return (corner, f) => {
    const a = mouths[0][corner]!
    const b = mouths[1][corner]!
    if (a.length === 1 && b.length === 1 && a[0]![0] === b[0]![0]) return a
    _blend.clear()
    for (const share of a) _blend.add(0, share[0], share[1])
    for (const share of b) _blend.add(1, share[0], share[1])
    return _blend.at(f)
  }
}

let _parois: MeshLambertMaterial | null = null

/** One for every channel of every body. */
export function wallMaterial(): MeshLambertMaterial {
  _parois ??= keepUnderSkin(
    new MeshLambertMaterial({
      name: 'parois',
      // Little light finds its way into a channel, and only red comes back: fully lit, a wall looks like a plug.
      color: '#b08078',
      vertexColors: true,
      side: DoubleSide,
      emissive: '#140100',
    }),
  )
  return _parois
}
