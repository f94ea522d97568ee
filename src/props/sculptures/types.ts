// Meshes too organic to be modelled at run time, as `outils/sculpture/` stores them: base64, little-endian.

type Triple = readonly [number, number, number]

/** What every stored mesh has. */
export interface EmbeddedShape {
  /** Positions: signed 16-bit millimetres. */
  v: string
  /** Triangles: unsigned 16-bit indices. */
  i: string
  tri?: number
  box?: readonly [Triple, Triple]
  /** `pendu` hangs from y = 0; everything else stands on it. */
  repere?: 'bas' | 'pendu'
}

export interface EmbeddedMesh extends EmbeddedShape {
  /** sRGB bytes, three a vertex. */
  c: string
  /** A byte a vertex: 0 is fully occluded, 255 open. */
  ao: string
}

/** Stone has no colour of its own: its builder weathers it. */
export interface StatueMesh extends EmbeddedShape {
  ao: string
  /** The indices have 32 bits. */
  big?: boolean
}

export interface TrophyMesh extends EmbeddedMesh {
  /** A byte a vertex: 0 fur, 1 nose, 2 mouth, 3 antler. */
  r: string
  /** Fur length at the head's own vertices, millimetres. */
  f: string
  /** The surface that the fur shells grow from: positions, triangles, fur length in millimetres, colours. */
  sv: string
  si: string
  sf: string
  sc: string
  /** Centre, radius, direction of the gaze. */
  eyes: readonly (readonly number[])[]
  iris: string
  /** The shield's width, height and centre height. */
  plaque: Triple
  /** Root, tip, radius at the root. */
  teeth?: readonly (readonly number[])[]
  /** Tusks or claws: a polyline and its radius at the base. */
  horns?: readonly (readonly [readonly Triple[], number])[]
}
