// The flesh that lines a bullet's channel.
import { type BufferGeometry, DoubleSide, MeshLambertMaterial, Vector3 } from 'three'
import { FleshBuilder } from './flesh'
import { prismContains, prismSphere, prismsByBones } from './prism'
import { addShare, type SkinShare, strongest } from './skin-shares'
import type { HolePrism, WallCell } from './types'

const WALL_CELL = 0.015
const WALL_COLORS = { end: [0.36, 0.04, 0.03], middle: [0.2, 0.015, 0.012] } as const

export function wallCells({ RA, RB }: Pick<HolePrism, 'RA' | 'RB'>): WallCell[] {
  const slices = Math.max(1, Math.ceil(RA[0]!.distanceTo(RB[0]!) / WALL_CELL))
  const cells: WallCell[] = []
  for (let j = 0; j < RA.length; j++) {
    const next = (j + 1) % RA.length
    const [a0, a1, b0, b1] = [RA[j]!, RA[next]!, RB[j]!, RB[next]!]
    for (let k = 0; k < slices; k++) {
      const [f0, f1] = [k / slices, (k + 1) / slices]
      const fm = (f0 + f1) / 2
      const m = a0.clone().lerp(b0, fm).add(a1.clone().lerp(b1, fm)).multiplyScalar(0.5)
      cells.push({ j, f0, f1, fm, m, a0, a1, b0, b1 })
    }
  }
  return cells
}

/** One channel's wall, and what it was made from: it is made again when any of that changes what one sees. */
interface Wall {
  /** The channels close by. */
  others: Set<HolePrism>
  mask?: boolean[]
  /** The cells that are drawn. */
  shown: boolean[]
  flesh: FleshBuilder
}
const _walls = new WeakMap<HolePrism, Wall>()

/** The flesh around the channels. None where one channel runs through another. */
export function holeWalls(prisms: HolePrism[]): BufferGeometry {
  const prismsOf = prismsByBones(prisms)
  return FleshBuilder.join(
    prisms.map(prism => {
      const [x, y, z, radius] = prismSphere(prism)
      const [b1, b2] = prism.bones
      const others = new Set<HolePrism>()
      for (const other of prismsOf((1 << b1) | (1 << b2))) {
        const [ox, oy, oz, reach] = prismSphere(other)
        if (other !== prism && (ox - x) ** 2 + (oy - y) ** 2 + (oz - z) ** 2 < (reach + radius) ** 2)
          others.add(other)
      }
      return wallAmong(prism, others)
    }),
  )
}

function wallAmong(prism: HolePrism, others: Set<HolePrism>): FleshBuilder {
  const { wallMask: mask } = prism
  let known = _walls.get(prism)
  if (known && (known.mask !== mask || [...known.others].some(other => !others.has(other)))) known = undefined
  // Channels come one by one: only the new ones can close a cell.
  const fresh = [...others].filter(other => !known?.others.has(other))
  if (known && !fresh.length) return known.flesh

  prism.cells ??= wallCells(prism)
  const shown = prism.cells.map(
    ({ m }, k) =>
      (known ? known.shown[k]! : !mask || mask[k]!) &&
      !fresh.some(other => prismContains(other, m.x, m.y, m.z)),
  )
  const same = known?.shown.every((was, k) => was === shown[k]) && !prism.hole.blind
  const flesh = same ? known!.flesh : wallOf(prism, shown, others)
  _walls.set(prism, { others, mask, shown, flesh })
  return flesh
}

const _middle = new Vector3()
const _normal = new Vector3()
const _corner = new Vector3()
const _colour: [number, number, number] = [0, 0, 0]

function wallOf(prism: HolePrism, shown: boolean[], others: Set<HolePrism>): FleshBuilder {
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
  if (hole.blind && !bottomless && ![...others].some(other => prismContains(other, B.x, B.y, B.z))) {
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
  const known = new Map<number, SkinShare[]>()
  return (corner, f) => {
    const [a, b] = [mouths[0][corner]!, mouths[1][corner]!]
    if (a.length === 1 && b.length === 1 && a[0]![0] === b[0]![0]) return a
    const key = corner + f / 2
    let shares = known.get(key)
    if (!shares) {
      shares = []
      for (const [bone, share] of a) addShare(shares, bone, share * (1 - f))
      for (const [bone, share] of b) addShare(shares, bone, share * f)
      known.set(key, (shares = strongest(shares)))
    }
    return shares
  }
}

let _parois: MeshLambertMaterial | null = null

/** One for every channel of every body. */
export function wallMaterial(): MeshLambertMaterial {
  _parois ??= new MeshLambertMaterial({
    name: 'parois',
    vertexColors: true,
    side: DoubleSide,
    emissive: '#140100',
  })
  return _parois
}
