// The blockout shapes of what grows and lies outdoors: trees, bushes and rocks, from a handful of cones and
// coarse polyhedra with flat colours.
import {
  BoxGeometry,
  type BufferGeometry,
  type ColorRepresentation,
  CylinderGeometry,
  DodecahedronGeometry,
  IcosahedronGeometry,
  type Mesh,
  Vector3,
} from 'three'
import { fract, TAU } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import { shadedColor } from '../textures/tex'
import type { BatchBuilder as Batch, Triple } from '../types'
import { BatchBuilder } from './batch'

export interface TreeSpecies {
  /** Height, metres. */
  h: number
  trunk: string
  leaf: string | null
}

/** By the kind of a `tree` item. */
export const TREE_SPECIES: ReadonlyMap<string, TreeSpecies> = new Map([
  ['épinette', { h: 11, trunk: '#4a3626', leaf: '#23402c' }],
  ['sapin', { h: 9, trunk: '#46342a', leaf: '#1f3a2a' }],
  ['pin', { h: 13, trunk: '#6a4630', leaf: '#2f4a28' }],
  ['bouleau', { h: 9, trunk: '#d8d4c8', leaf: '#6f7f38' }],
  ['érable', { h: 10, trunk: '#4d3a2c', leaf: '#8a4a24' }],
  ['chêne', { h: 10, trunk: '#4a3a2a', leaf: '#3a4a24' }],
  ['mort', { h: 7, trunk: '#5a5048', leaf: null }],
  ['souche', { h: 0.5, trunk: '#5a4632', leaf: null }],
])

const MIXED = ['épinette', 'épinette', 'sapin', 'pin', 'bouleau', 'érable']
/** What is drawn from for each tree of a forest, by its kind; the first for any other. */
export const FOREST_MIXES: ReadonlyMap<string, readonly string[]> = new Map([
  ['mixte', MIXED],
  ['résineux', ['épinette', 'sapin', 'pin', 'épinette']],
  ['feuillus', ['érable', 'chêne', 'bouleau', 'érable']],
  ['bouleaux', ['bouleau', 'bouleau', 'bouleau', 'épinette']],
  ['arbres morts', ['mort', 'mort', 'mort', 'souche']],
])

const _natural = new Map<string, BufferGeometry>()

/** One geometry for each species and page. */
export function treeGeometry(species: string): BufferGeometry {
  return shapeOf(species, batch => drawTree(batch, species))
}

export function bushGeometry(kind: string): BufferGeometry {
  return shapeOf(`bush:${kind}`, batch => drawBush(batch, kind))
}

/** Exact colours, in one mesh. */
function shapeOf(key: string, draw: (batch: Batch) => void): BufferGeometry {
  let geometry = _natural.get(key)
  if (!geometry) {
    const batch = new BatchBuilder()
    batch.jitter = 0
    draw(batch)
    geometry = (batch.flush(key).children[0] as Mesh).geometry
    _natural.set(key, geometry)
  }
  return geometry
}

/** A round mass of leaves, or a body. */
export function blob(radius: number): BufferGeometry {
  return new IcosahedronGeometry(radius)
}

/** A stone before it is knocked about. */
export function pebble(radius: number): BufferGeometry {
  return new DodecahedronGeometry(radius)
}

/** A cone or pole whose foot is its origin, to be put at an angle. */
export function pole(top: number, bottom: number, length: number, sides: number): BufferGeometry {
  return new CylinderGeometry(top, bottom, length, sides, 1).translate(0, length / 2, 0)
}

/** A leaf that grows from its origin along +z. */
export function blade(width: number, thickness: number, length: number): BufferGeometry {
  return new BoxGeometry(width, thickness, length).translate(0, 0, length / 2)
}

/** [height on the trunk, direction, reach, rise for each metre of reach] */
const DEAD_BRANCHES = [
  [0.45, 0.3, 2.2, 0.7],
  [0.6, 2.4, 1.8, 0.9],
  [0.75, 4.3, 1.5, 0.6],
  [0.85, 1.2, 1.1, 1],
] as const

function drawTree(batch: Batch, species: string): void {
  const { h, trunk, leaf } = TREE_SPECIES.get(species) ?? TREE_SPECIES.get('épinette')!
  const crown = (
    radius: number,
    [x, y, z]: Triple,
    [sx, sy, sz]: Triple,
    shade = 1,
    turn = 0,
    colour: ColorRepresentation = leaf!,
  ) => batch.put(blob(radius), shadedColor(colour, shade), 'vc', x, y, z, 0, turn, 0, sx, sy, sz)

  switch (species) {
    case 'souche':
      batch.cyl(0.35, 0.45, 0.5, 6, 0, 0, 0, trunk)
      batch.cyl(0.32, 0.32, 0.02, 6, 0, 0.5, 0, '#8a7050')
      return
    case 'mort':
      batch.cyl(0.12, 0.28, h, 5, 0, 0, 0, trunk)
      for (const [up, angle, reach, rise] of DEAD_BRANCHES) {
        const from = new Vector3(0, up * h, 0)
        const to = new Vector3(reach * Math.cos(angle), up * h + rise * reach, reach * Math.sin(angle))
        batch.beam(from, to, 0.12, 0.12, trunk)
      }
      return
    case 'épinette':
    case 'sapin': {
      const [tiers, radius] = species === 'sapin' ? [3, 2.4] : [4, 1.9]
      batch.cyl(0.14, 0.24, 0.3 * h, 5, 0, 0, 0, trunk)
      for (let e = 0; e < tiers; e++) {
        const bottom = radius * (1 - e / (tiers + 0.6))
        const green = shadedColor(leaf!, 0.85 + 0.08 * e)
        batch.cyl(0, bottom, h * (0.42 - 0.05 * e), 7, 0, h * (0.18 + (0.62 * e) / tiers), 0, green)
      }
      return
    }
    case 'pin':
      batch.cyl(0.16, 0.26, 0.78 * h, 5, 0, 0, 0, trunk)
      crown(2.2, [0, 0.8 * h, 0], [1.2, 0.6, 1.2])
      crown(1.6, [0.9, 0.88 * h, 0.4], [1, 0.55, 1], 1.15)
      return
    case 'bouleau':
      batch.cyl(0.1, 0.16, 0.7 * h, 5, 0, 0, 0, trunk)
      crown(1.8, [0, 0.72 * h, 0], [1, 1.3, 1], 1, 0.4)
      crown(1.2, [0.6, 0.6 * h, 0.3], [1, 1.1, 1], 1.15)
      return
    default: {
      const oak = species === 'chêne'
      const t = oak ? 0.42 : 0.3
      const spread: Triple = oak ? [1.5, 0.75, 1.5] : [1.2, 1, 1.2]
      batch.cyl(0.6 * t, t, 0.5 * h, 6, 0, 0, 0, trunk)
      crown(2.8, [0, 0.62 * h, 0], spread)
      crown(2, [1.4, 0.55 * h, 0.8], spread, 1.12, 0.6)
      crown(1.9, [-1.2, 0.58 * h, -0.9], spread, 0.88, 1.1)
    }
  }
}

function drawBush(batch: Batch, kind: string): void {
  switch (kind) {
    case 'fougères':
      for (let e = 0; e < 7; e++) {
        batch.put(blade(0.25, 0.02, 0.9), '#3f6a2a', 'vc', 0, 0.05, 0, -0.5, (TAU * e) / 7, 0)
      }
      return
    case 'hautes herbes':
      for (let e = 0; e < 9; e++) {
        const t = 2.4 * e
        const out = 0.2 + 0.2 * (e % 3)
        const stalk = pole(0, 0.06, 0.9 + 0.2 * (e % 4), 3)
        batch.put(stalk, '#7a7a3a', 'vc', out * Math.cos(t), 0, out * Math.sin(t), 0.15, t, 0.1)
      }
      return
    case 'ronces':
      batch.put(blob(0.7), '#2c3a22', 'vc', 0, 0.45, 0, 0, 0, 0, 1.3, 0.7, 1.1)
      for (let e = 0; e < 8; e++) {
        const t = 0.8 * e
        const cane = pole(0, 0.04, 0.6, 3)
        batch.put(cane, '#4a3a2a', 'vc', 0.5 * Math.cos(t), 0.3, 0.5 * Math.sin(t), 1.1, t, 0)
      }
      return
    default:
      batch.put(blob(0.8), '#34502a', 'vc', 0, 0.55, 0, 0, 0, 0, 1.2, 0.8, 1.1)
      batch.put(blob(0.55), '#3e5e30', 'vc', 0.5, 0.4, 0.3, 0, 0, 0, 1, 0.8, 1)
  }
}

/** Draws a rock; the same text gives the same stones. Answers the radius of its footprint. */
export function addRock(batch: Batch, kind: string, seed: string): number {
  const g = rngOf(seed)
  const stone = (radius: number, x: number, z: number, flat = 0.7) => {
    // a few large facets do for a stone, but a boulder stands before the camera
    const boulder = radius > 1
    const round = boulder ? new IcosahedronGeometry(radius, 1) : pebble(radius)
    const shape = footed(knocked(round, seed.length, boulder ? 0.36 : 0.5, flat), radius)
    const tilt = boulder ? 0.3 : 1
    const rx = 0.4 * tilt * g()
    const ry = 6 * g()
    const rz = 0.3 * tilt * g()
    const y = 0.55 * radius * flat
    // the grain of granite: the tile named stone is masonry
    batch.put(shape, '#6e6c66', 'ballast', x, y, z, rx, ry, rz)
  }
  switch (kind) {
    case 'pierres':
      for (let i = 0; i < 5; i++) {
        const radius = 0.25 + 0.3 * g()
        const x = 2.2 * (g() - 0.5)
        const z = 2.2 * (g() - 0.5)
        stone(radius, x, z)
      }
      return 1.2
    case 'gros rocher':
      stone(1.8, 0, 0, 0.8)
      stone(1.1, 1.8, 0.6, 0.6)
      return 2.3
    case 'falaise': {
      const wall = knocked(new BoxGeometry(9, 7, 3, 4, 3, 1).toNonIndexed(), seed.length, 0.3)
      const { position } = wall.attributes
      for (let i = 0; i < position.count; i++) if (position.getY(i) < -2) position.setY(i, -3.5)
      batch.put(wall, '#5e5c58', 'ballast', 0, 3.2, 0, 0.05, 0, 0.04)
      stone(1.6, -3, 2)
      stone(1.2, 3.5, 1.8)
      return 4.5
    }
    default:
      stone(0.9, 0, 0)
      return 0.9
  }
}

/** Pulls each corner in or out; corners that coincide move together, so the stone stays closed. */
function knocked(shape: BufferGeometry, salt: number, depth: number, flat = 1): BufferGeometry {
  const { position } = shape.attributes
  // copies of a corner differ in the last digit, which must not decide how it rounds
  const clean = (value: number) => Math.round(value * 1e5) / 1e5
  for (let i = 0; i < position.count; i++) {
    const x = position.getX(i)
    const y = position.getY(i)
    const z = position.getZ(i)
    const hash = sinHash(Math.round(97 * clean(x) + 31 * clean(y) + 13 * clean(z)) + salt)
    const k = 1 + depth * (hash - 0.5)
    position.setXYZ(i, x * k, y * k * flat, z * k)
  }
  return shape
}

/** Its sides go down into the ground: a stone that narrows below its middle seems to hover, on a slope it does. */
function footed(shape: BufferGeometry, radius: number): BufferGeometry {
  const { position } = shape.attributes
  for (let i = 0; i < position.count; i++) {
    const [x, y, z] = [position.getX(i), position.getY(i), position.getZ(i)]
    const out = Math.hypot(x, z)
    if (y > 0 || out < 0.05 * radius) continue
    const k = Math.max(1, (0.95 * radius) / out)
    position.setXYZ(i, x * k, y, z * k)
  }
  return shape
}

function sinHash(v: number): number {
  return fract(Math.sin(12.9898 * v) * 43758.5453)
}
