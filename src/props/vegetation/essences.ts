// The species of trees and how each grows. Metres; `h` is the height and `rb` the trunk's radius at its foot.

interface Trunk {
  h: number
  rb: number
}

export interface ConiferShape extends Trunk {
  form: 'conifer'
  whorls: number
  /** Radius of the lowest and of the highest whorl, and the height of the lowest. */
  r0: number
  r1: number
  y0: number
  /** Of the boughs, as parts of the whorl's radius. */
  droop: number
  w: number
  rise?: number
  /** The dark cones inside: their radius and their colour as factors, and their number. */
  core: number
  coreDark: number
  coreTiers: number
  /** Least and most boughs of a whorl. */
  nb: readonly [number, number]
  /** Each bough is one strip for each of these angles. */
  rolls: readonly number[]
  spire: number
  /** Clusters of cards for each whorl. */
  fill: number
}

export interface CrownShape extends Trunk {
  form: 'crown'
  /** Height of the crown's centre. */
  y: number
  spread: number
  /** Least and greatest radius of a cluster of leaves. */
  r: readonly [number, number]
  /** The trunk's share of the height. */
  trunk: number
  limbs: number
  flat?: boolean
}

export type TreeShape = ConiferShape | CrownShape | (Trunk & { form: 'dead' | 'stump' })

const CONIFER = { form: 'conifer', rb: 0.24, core: 0.3, coreDark: 0.12 } as const

// biome-ignore format: a species a row
export const TREE_SHAPES: ReadonlyMap<string, TreeShape> = new Map<string, TreeShape>([
  ['épinette', { ...CONIFER, h: 11, whorls: 12, r0: 2.1, r1: 0.35, y0: 1.1, droop: 0.34, w: 0.72, coreTiers: 4,
    nb: [6, 8], rolls: [0.42, -0.42], spire: 1.3, fill: 3 }],
  ['pin', { form: 'crown', h: 13, rb: 0.28, y: 9.8, spread: 2.4, r: [1, 1.5], trunk: 0.7, limbs: 6, flat: true }],
  ['sapin', { ...CONIFER, h: 9.5, whorls: 13, r0: 1.95, r1: 0.22, y0: 0.45, droop: 0.06, w: 1, rise: 0.06,
    coreTiers: 5, nb: [7, 8], rolls: [0.45, -0.45], spire: 1.6, fill: 4 }],
  ['bouleau', { form: 'crown', h: 9.5, rb: 0.16, y: 6.6, spread: 1.7, r: [0.75, 1.1], trunk: 0.6, limbs: 5 }],
  ['érable', { form: 'crown', h: 10, rb: 0.28, y: 6.8, spread: 2.7, r: [1, 1.5], trunk: 0.5, limbs: 5 }],
  ['chêne', { form: 'crown', h: 9, rb: 0.4, y: 6, spread: 3.3, r: [1.1, 1.7], trunk: 0.42, limbs: 6 }],
  ['mort', { form: 'dead', h: 8, rb: 0.24 }],
  ['souche', { form: 'stump', h: 0.6, rb: 0.32 }],
])

/** An unknown species grows like a spruce. */
export function treeShape(species: string): TreeShape {
  return TREE_SHAPES.get(species) ?? TREE_SHAPES.get('épinette')!
}
