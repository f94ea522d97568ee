// Forms of the measured data that only the builder reads.
import type { SegmentName } from '../types'

/** A picture of a hand, stored without its empty margin. */
export interface HandImage {
  /** The full image in pixels: the space of the texture coordinates. */
  size: [number, number]
  /** Per hand mesh one pair (u, v) a vertex, in the mesh's vertex order, 0 to 1 of the full image. */
  uv: { hand_L: ArrayLike<number>; hand_R: ArrayLike<number> }
  /** The stored rectangle. */
  x0: number
  y0: number
  w: number
  h: number
  /** Base64 of its RGB bytes, rows from the top; 0, 0, 0 is empty. */
  data: string
}

/** The reference man and woman. */
export type ReliefFigure = 'orlan' | 'maevy'

/** Grey levels of a part's surface: once around it, front in the middle; first row at `t1`, last at `t0`. */
export interface ReliefMap {
  w: number
  h: number
  t0: number
  t1: number
  /** Base64 of w × h bytes. */
  data: string
}

/** A bark mask as it was carved. Units of its own: x towards the wearer's left, y up, z to the front. */
export interface MaskSculpt {
  name: string
  /** Triples x, y, z. */
  v: ArrayLike<number>
  /** A pair a vertex, 0 to 1 of the texture. */
  uv: ArrayLike<number>
  tri: ArrayLike<number>
  /** Places on the face, as x and y. Above `top` are horns, below `chin` hang rags. */
  feat: Record<'eyeL' | 'eyeR' | 'top' | 'chin' | 'cheekL' | 'cheekR', readonly [x: number, y: number]>
  /** Base64 of 256 × 256 palette indices, rows from the top. */
  tex: string
  /** 64 colours as RGB triples. */
  pal: ArrayLike<number>
}

/** Corners that two part meshes have in common, as indices of their vertices. */
export interface PartSeam {
  /** The one nearer the waist, and the one that hangs from it. */
  upper: SegmentName
  lower: SegmentName
  /** For each corner its vertices in either mesh: first that of the skin, then those of lids. */
  stitches: [upper: number[], lower: number[]][]
  /** Per vertex of either mesh, how far it goes with the other part's bone. None where a ball fills the joint. */
  soft?: [upper: number[], lower: number[]]
}
