// The army's ridge tent as a model: sheets of canvas on a frame of tubes, with a clothes rail and cases inside.

import { type BufferGeometry, type Group, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { type Generator, hashStr, rng } from '../../shared/random'
import { UP } from '../../shared/space'
import type { Point2 } from '../../world/types'
import { cylinder, range, ring, SIDES } from '../vehicules/formes'
import { mergeModel } from '../vehicules/kit'
import { riggingMaterials, tentGuyRopes } from './haubans'
import { type BuilderOf, labBuilder } from './kit'
import { labMaterial, TWO_SIDED } from './matieres'
import {
  endWrinkle,
  MILITARY_TENT,
  type Stitch,
  sideWrinkle,
  splitBreakpoints,
  splitRange,
  tentCanvasMaterial,
  tentRoofSurface,
  tentSheetGeometry,
  wallCanvas,
} from './toile'

const { hw, hd, wall, ridge, door, ov, win, rack } = MILITARY_TENT
const { at, normal, zF, zB, L, SUP, POLES, bw } = tentRoofSurface
/**
 * The row of cases along a wall, and the posts in the middle and of the clothes rail: what one walks round. The
 * ridge's front post stands in the doorway, and would leave no way in.
 */
export const TENT_CASES = { x: -2.2, z: -0.025, w: 0.75, d: 6.3 }
export const TENT_POSTS: readonly Point2[] = [
  ...POLES.slice(1).map((z): Point2 => [0, z]),
  [rack.x, rack.z0],
  [rack.x, rack.z1],
]
/** Metres between two samples of the canvas, at most. */
const GRAIN = 0.14
/** Samples are rounded to five decimals. */
const NEARLY = 1e-4
const WINDOW_EDGES = win.z.flatMap(z => [z - win.w / 2, z + win.w / 2])
const ALONG = splitBreakpoints([zF, ...SUP, zB, ...WINDOW_EDGES], GRAIN)
const UP_THE_ROOF = splitBreakpoints([0, bw, 1 - door / 2 / (hw + ov), 1], GRAIN / L)

interface Tent extends BuilderOf<typeof materials> {
  /** Canvas carries a shade of its own. */
  sew(geometry: BufferGeometry, cloth: 'toile' | 'toit' | 'renfort'): void
  seed: number
}

export function buildMilitaryTent(variant = 0, withoutRopes = false): Group {
  const table = materials()
  const builder = labBuilder(hashStr('tente') + variant, ridge, table)
  const tent: Tent = {
    ...builder,
    seed: 11 + 7 * variant,
    sew: (geo, cloth) => builder.parts.push({ geo, mat: table[cloth] }),
  }
  roof(tent)
  const sideFeet = SIDES.map(side => sideWall(tent, side))
  const endFeet = SIDES.map(end => endWall(tent, end))
  skirts(tent, sideFeet, endFeet)
  for (const build of [hems, windows, poles, posts, clothesRail]) build(tent)
  cases(tent, rng(900 + variant))
  if (!withoutRopes) tentGuyRopes(builder, () => 0)
  // biome-ignore format: the walls
  const model = mergeModel(tent.parts, 'tente militaire', {
    segs: [
      [-hw, -hd, -hw, hd], [hw, -hd, hw, hd], [-hw, hd, hw, hd],
      [-hw, -hd, -door / 2, -hd], [door / 2, -hd, hw, -hd],
    ],
  })
  // He walks through the pole in the doorway: it stops no camera, and stands before nobody.
  for (const { name, userData } of model.children) userData.ajoure = userData.loose = name === table.mât.name
  return model
}

function materials() {
  return {
    ...riggingMaterials(),
    mât: labMaterial('mat-de-tente', '#3d4033', 0.55, 0.35),
    toile: wallCanvas(),
    toit: tentCanvasMaterial('toile-toit', '#4f5638'),
    renfort: tentCanvasMaterial('toile-renfort', '#40462f'),
    moustiquaire: labMaterial('moustiquaire', '#1e221b', 1, 0.1, TWO_SIDED),
    caisse: labMaterial('caisse-olive', '#4d5638', 0.75),
    mallette: labMaterial('mallette-grise', '#3a3d40', 0.55),
    portant: labMaterial('portant', '#8a8e90', 0.4, 0.6),
  }
}

function roof({ sew, seed }: Tent): void {
  for (const side of SIDES) {
    const rows = ALONG.map(z => UP_THE_ROOF.map((v): Stitch => [at(side, z, v), z, v * L]))
    sew(tentSheetGeometry(rows, normal(side), seed + side), 'toit')
  }
}

/** Hangs plumb, and bends over to the roof only near its top. */
const hanging = (x: number, y: number, top: Vector3) => lerp(x, top.x, (y / top.y) ** 8)

/** Answers the points of its foot. */
function sideWall({ sew, seed }: Tent, side: number): Vector3[] {
  const along = ALONG.filter(z => Math.abs(z) < hd + NEARLY)
  const below = splitRange(0, win.y0, 0.25)
  const heights = [...below, ...splitRange(win.y0, win.y1, 0.21).slice(1)]
  const drops = along.map(z => {
    const top = at(side, z, bw)
    return [...heights.map(y => Math.min(y, top.y)), (win.y1 + top.y) / 2, top.y].map((y): Stitch => {
      const x = hanging(side * hw, y, top) + side * sideWrinkle(side, z, y, top.y)
      return [new Vector3(x, y, z), side * z, y]
    })
  })
  const isWindow = (drop: number, level: number) =>
    level >= below.length - 1 &&
    level < heights.length - 1 &&
    win.z.some(z => Math.abs((along[drop] + along[drop + 1]) / 2 - z) < win.w / 2)
  sew(tentSheetGeometry(drops, new Vector3(side, 0, 0), seed + 3 + side, isWindow), 'toile')
  return drops.map(([[foot]]) => foot)
}

/** Answers the points of its foot. */
function endWall({ sew, seed }: Tent, end: number): Vector3[] {
  const rising = UP_THE_ROOF.filter(v => v > bw - NEARLY)
  const gable = [
    ...rising.map(v => [-1, v]),
    ...rising
      .toReversed()
      .slice(1)
      .map(v => [1, v]),
  ]
  const across = gable.map(([side, v]) => side * (hw + ov) * (1 - v))
  const heights = splitRange(0, wall, 0.25)
  const drops = gable.map(([side, v], i) => {
    const top = at(side, end * hd, v)
    const above = range(7).map(k => lerp(Math.min(wall, top.y), top.y, (k + 1) / 7))
    return [...heights.map(y => Math.min(y, top.y)), ...above].map((y): Stitch => {
      const x = hanging(across[i], y, top)
      return [new Vector3(x, y, end * (hd + endWrinkle(end, across[i], y, top.y))), -x * end, y]
    })
  })
  const isDoor = (drop: number, level: number) =>
    end < 0 && level < heights.length - 1 && Math.abs(across[drop] + across[drop + 1]) < door
  sew(tentSheetGeometry(drops, new Vector3(0, 0, end), seed + 6 + end, isDoor), 'toile')
  return drops.map(([[foot]]) => foot)
}

/** The strips along each wall's foot that lie inwards on the floor. */
function skirts({ sew, seed }: Tent, sideFeet: Vector3[][], [front, back]: Vector3[][]): void {
  const skirt = (feet: Vector3[], inward: Vector3, lift: number) => {
    const rows = feet.map((foot, i): Stitch[] => {
      const edge = foot.clone().addScaledVector(inward, 0.15 + 0.02 * Math.sin(1.7 * i))
      const u = foot.x + foot.z
      return [
        [foot.clone().setY(0.014 + lift), u, 0],
        [edge.setY(0.008 + lift), u, 0.15],
      ]
    })
    sew(tentSheetGeometry(rows, UP, seed + 9), 'renfort')
  }
  for (const [i, side] of SIDES.entries()) skirt(sideFeet[i], new Vector3(-side, 0, 0), 0)
  for (const side of SIDES)
    skirt(
      front.filter(({ x }) => side * x > door / 2 - NEARLY),
      new Vector3(0, 0, 1),
      0.006,
    )
  skirt(back, new Vector3(0, 0, -1), 0.006)
}

/** The valances under both eaves, and the cap over the ridge. */
function hems({ sew, seed }: Tent): void {
  for (const side of SIDES) {
    const rows = ALONG.map((z): Stitch[] => {
      const hem = new Vector3(side * (0.012 + 0.01 * Math.sin(9 * z + side)), -0.12, 0)
      return [
        [at(side, z, 0), z, 0],
        [at(side, z, 0).add(hem), z, 0.12],
      ]
    })
    sew(tentSheetGeometry(rows, new Vector3(side, 0, 0), seed + 12 + side), 'renfort')
  }
  const edge = (side: number, z: number) => at(side, z, 0.955).addScaledVector(normal(side), 0.007)
  const cap = ALONG.map(z =>
    [edge(-1, z), new Vector3(0, ridge + 0.009, z), edge(1, z)].map(
      (point, i): Stitch => [point, z, 0.07 * i],
    ),
  )
  sew(tentSheetGeometry(cap, UP, seed + 14), 'renfort')
}

function windows({ box, put, quad }: Tent): void {
  const { w, y0, y1 } = win
  for (const side of SIDES) {
    const [net, frame, roll] = [-0.006, 0.004, 0.058].map(out => side * (hw + out))
    for (const z of win.z) {
      const [z0, z1] = [z - w / 2, z + w / 2]
      quad([net, y0, z0], [net, y0, z1], [net, y1, z1], [net, y1, z0], 'moustiquaire')
      for (const y of [y0, y1]) box(0.012, 0.04, w + 0.04, frame, y, z, 'renfort')
      for (const edge of [z0, z1]) box(0.012, y1 - y0 + 0.04, 0.04, frame, (y0 + y1) / 2, edge, 'renfort')
      put(cylinder(0.05, 1.18, 8, 'z'), roll, 1.82, z, 'toile')
      for (const s of SIDES) put(ring(0.054, 0.007, 3, 8), roll, 1.82, z + 0.35 * s, 'sangle')
    }
  }
}

function poles({ beam, box, put }: Tent): void {
  for (const z of POLES) {
    beam([0, 0, z], [0, ridge - 0.07, z], 0.045, 'mât', 6)
    put(cylinder(0.054, 0.1, 6), 0, 1.3, z, 'mât')
    box(0.2, 0.012, 0.2, 0, 0.006, z, 'mât')
    put(cylinder(0.011, 0.16, 5), 0, ridge, z, 'mât')
    put(cylinder(0.032, 0.014, 8), 0, ridge + 0.016, z, 'sangle')
  }
  beam([0, ridge - 0.045, zF + 0.02], [0, ridge - 0.045, zB - 0.02], 0.035, 'mât')
}

function posts({ beam, box }: Tent): void {
  for (const side of SIDES) {
    for (const z of [-hd + 0.06, -hd / 2, 0, hd / 2, hd - 0.06]) {
      const x = side * (hw - (Math.abs(z) > hd / 2 ? 0.06 : 0.075))
      beam([x, 0, z], [x, at(side, z, bw).y - 0.04, z], 0.035, 'mât')
      box(0.12, 0.01, 0.12, x, 0.005, z, 'mât')
    }
  }
  const [x, z] = [door / 2, -hd + 0.04]
  for (const s of SIDES) beam([x * s, 0, z], [x * s, wall + 0.02, z], 0.035, 'mât')
  beam([-x, wall, z], [x, wall, z], 0.03, 'mât')
}

function clothesRail({ beam, box }: Tent): void {
  const { x, y, z0, z1 } = rack
  for (const z of [z0, z1]) beam([x, 0, z], [x, y, z], 0.02, 'portant', 4)
  beam([x, y, z0 - 0.05], [x, y, z1 + 0.05], 0.018, 'portant')
  for (const z of [z0, z1]) box(0.5, 0.03, 0.05, x, 0.02, z, 'portant')
}

function cases({ box }: Tent, random: Generator): void {
  const { x } = TENT_CASES
  for (const k of range(6)) {
    const z = -2.9 + 1.15 * k
    if (k % 2 === 0) box(0.75, 0.55, 0.55, x, 0.275, z, 'caisse', 0.2 * random())
    else {
      box(0.75, 0.35, 0.55, x, 0.175, z, 'mallette', 0.2 * random())
      box(0.6, 0.3, 0.45, x, 0.5, z, 'mallette', 0.3 * random())
    }
  }
}
