// One crate of any size, nailed together board by board.

import { type BufferGeometry, CircleGeometry, type Material, type Matrix4, TorusGeometry } from 'three'
import type { Generator } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import type { Triple } from '../../../world/types'
import {
  BOARD_SPAN,
  type BricOptions,
  boardV,
  boxAt,
  type Collector,
  decalQuad,
  jitter,
  BRIC_MATERIALS as M,
  mapUv,
  pickBoard,
  placeMatrix,
  QUARTER,
  randomPlank,
  SIDES,
  type Spot,
  type StencilWord,
  type SubAssembly,
  slab,
  stencilDecal,
  subAssembly,
  times,
  vec,
} from '../kit'

/**
 * The walls, the floor and the lid share this thickness, so the offsets in Crate that use BOARD,
 * or half of it, must move with it.
 */
const BOARD = 0.018
/**
 * Half the thickness is written out as 0.01 in the batten methods and the cover, so a change here
 * has to be made there too.
 */
const [BATTEN, BATTEN_THICKNESS] = [0.07, 0.02]
/**
 * The skids are this tall, and the walls and the floor start at this height.
 */
const SKID = 0.05
/** The turn that takes +z out of each wall. */
const WALL_TURNS = { front: Math.PI, back: 0, left: -QUARTER, right: QUARTER }

/**
 * The top stands apart because the lid needs a tilt, while a wall needs just a turn about the
 * upright axis.
 */
type Face = keyof typeof WALL_TURNS | 'top'
/** `at` is its part of the wall's height, or of the lid's depth. */
type Label = [word: StencilWord, height: number, face: Face, offset?: number, at?: number]

/**
 * The sizes are those of the box of boards. Battens and irons stand out past `w` and `d` by a
 * little over 0.02 on each side.
 */
export interface CrateOptions {
  w: number
  d: number
  /** Without the lid's cleats. */
  H: number
  x?: number
  y?: number
  z?: number
  ry?: number
  lid?: boolean
  rails?: boolean
  brace?: boolean
  /** Which board of the front wall, counted from below. */
  broken?: number
  labels?: Label[]
  handles?: boolean
}

/** Answers the height of its top. */
export function addCrate(parts: Collector, options: CrateOptions): number {
  // `broken` falls back to -1, an index that no board has, so a crate is whole unless told
  // otherwise.
  const {
    H,
    x = 0,
    y = 0,
    z = 0,
    ry = 0,
    lid = true,
    rails = true,
    brace = false,
    broken = -1,
    labels = [],
    handles,
  } = options
  // The shading range moves with `y`: the upper crate of a stack gets the same range above its own
  // foot as one on the ground. The steps that follow work in the crate's own frame, centred on x =
  // z = 0 with the skids' underside at 0.
  const crate = new Crate(subAssembly(parts), options.w, options.d, H, lid, {
    y0: y,
    y1: y + H + 0.4,
    dark: 0.62,
  })
  crate.skids()
  // The inside can be seen just through an open top or a missing board, so other crates go without
  // a floor.
  if (!lid || broken >= 0) crate.floor()
  // The front is the wall at negative z, so the broken board goes to that side alone. The walls
  // must come before the battens, which need their board heights to place the nails. The steps
  // draw from one generator, so a new order would change the boards.
  const long = SIDES.map(side => crate.longWall(side, side < 0 ? broken : -1))
  const short = SIDES.map(side => crate.shortWall(side))
  for (const [k, side] of SIDES.entries()) crate.longBattens(side, long[k], rails, brace)
  for (const [k, side] of SIDES.entries()) crate.shortBattens(side, short[k])
  if (lid) crate.cover()
  for (const sx of SIDES) for (const sz of SIDES) crate.cornerIrons(sx, sz)
  if (handles) for (const side of SIDES) crate.handle(side)
  for (const label of labels) crate.label(label)
  // Turns and moves the finished crate as one piece; it has to come last, after the parts are
  // gathered.
  crate.pieces.put(placeMatrix(0, ry, 0, x, y, z))
  // The cleats are 0.02 thick and lie on the lid, so a crate with H = 0.54 answers 0.56, where the
  // next one can stand.
  return lid ? H + 0.02 : H
}

/** From x = 0 to `length`, splintered at one end or both. */
export function brokenBoardGeometry(
  length: number,
  width: number,
  thickness: number,
  R: Generator,
  raggedStart: boolean,
  raggedEnd: boolean,
): BufferGeometry {
  // Gives the points of one end from the lower side to the upper. Odd points bite in by up to 0.07
  // and even ones by up to 0.025, which makes the teeth. The first and last points keep their
  // exact height, so the long sides stay straight.
  const edge = (x: number, inward: number, ragged: boolean): Point[] =>
    ragged
      ? times(7, i => [
          x + inward * (i % 2 ? 0.07 : 0.025) * R(),
          width * (i / 6 - 0.5) + (i % 6 ? jitter(R, width / 12) : 0),
        ])
      : SIDES.map(side => [x, (side * width) / 2])
  // The second edge is reversed so that the outline goes up one end and down the other;
  // unreversed, it would cross itself. The splinters cut into the length, so the board never grows
  // past it.
  const board = slab([...edge(length, -1, raggedEnd), ...edge(0, 1, raggedStart).reverse()], thickness)
  const [row, u0, flipU] = pickBoard(R, length)
  return mapUv(board, ({ x, y }) => [
    u0 + (flipU ? length - x : x) / BOARD_SPAN,
    boardV(row, y / width + 0.5),
  ])
}

/** Boards of uneven widths that fill a length. */
function splitBoards(
  length: number,
  gap: number,
  R: Generator,
  count = Math.max(3, Math.round(length / 0.14)),
): [centre: number, width: number][] {
  // Weights run from 0.75 to 1.25. Without a count from the caller there is a board to about 0.14,
  // and at least three: a wall of 0.492 gets four, one of 0.45 gets three. The list is thus not
  // empty, which the sum without a start value relies on.
  const weights = times(count, () => 0.75 + 0.5 * R())
  const total = weights.reduce((sum, weight) => sum + weight)
  let start = 0
  // The gaps are taken off first and the rest is shared by weight. With length 0.4, gap 0.005 and
  // three equal boards, each is 0.13 wide and the centres are 0.065, 0.2 and 0.335. They count
  // from 0, so the callers shift them.
  return weights.map(weight => {
    const width = (weight / total) * (length - gap * (count - 1))
    start += width + gap
    return [start - gap - width / 2, width]
  })
}

/**
 * Gathers the boards, irons and nails of one crate into `pieces`. Nothing here places the crate
 * itself: addCrate calls the steps in order and then puts the whole.
 */
class Crate {
  private readonly R: Generator
  /** The walls' height above the skids. */
  private readonly wall: number

  constructor(
    readonly pieces: SubAssembly,
    private readonly w: number,
    private readonly d: number,
    private readonly H: number,
    private readonly lid: boolean,
    private readonly shade: BricOptions,
  ) {
    this.R = pieces.R
    // The lid lies on top of the walls, within H, so it takes its thickness from them. With H =
    // 0.56 the walls are 0.492 high; without a lid they would be 0.51.
    this.wall = (lid ? H - BOARD : H) - SKID
  }

  /**
   * Two runners along x. They reach 0.02 past each end, flush with the outer faces of the short
   * walls' battens.
   */
  skids(): void {
    for (const side of SIDES)
      this.board([this.w + 0.04, SKID, 0.07], placeMatrix(0, 0, 0, 0, SKID / 2, side * (this.d / 2 - 0.07)))
  }

  floor(): void {
    // The floor lies between the walls, yet its board count comes from the full depth: a depth of
    // 0.5 gives four boards, where the inner 0.464 would give three.
    const inside = this.d - 2 * BOARD
    for (const [z, width] of splitBoards(inside, 0.006, this.R, Math.max(3, Math.round(this.d / 0.14))))
      this.board(
        [this.w - 2 * BOARD, width, BOARD],
        placeMatrix(-QUARTER, 0, 0, 0, SKID + BOARD / 2, z - inside / 2),
      )
  }

  /** Answers the heights of its boards. */
  longWall(side: number, broken: number): number[] {
    const { w, R } = this
    // The outer face lies at d / 2, and the boards run the full width, with the short walls held
    // between them.
    const z = (side * (this.d - BOARD)) / 2
    return splitBoards(this.wall, 0.004, R).map(([centre, width], k) => {
      const y = SKID + centre
      // Two stubs take the board's place, one from each end, with their splinters towards the
      // hole. At w = 0.66 the stubs measure 0.12 to 0.22 and 0.10 to 0.18, so at least 0.26 stays
      // open between them.
      if (k === broken) {
        const [left, right] = [0.12 + 0.1 * R(), 0.1 + 0.08 * R()]
        this.add(brokenBoardGeometry(left, width, BOARD, R, false, true).translate(-w / 2, y, z), M.boards())
        this.add(
          brokenBoardGeometry(right, width, BOARD, R, true, false).translate(w / 2 - right, y, z),
          M.boards(),
        )
      } else this.board([w, width, BOARD], placeMatrix(0, 0, 0, 0, y, z))
      // The broken board's height is answered too, so its stubs are still nailed to the battens.
      return y
    })
  }

  /**
   * The boards are two thicknesses shorter than the depth to fit between the long walls, and a
   * quarter turn swings their length from x to z.
   */
  shortWall(side: number): number[] {
    return splitBoards(this.wall, 0.004, this.R).map(([centre, width]) => {
      this.board(
        [this.d - 2 * BOARD, width, BOARD],
        placeMatrix(0, QUARTER, 0, (side * (this.w - BOARD)) / 2, SKID + centre, 0),
      )
      return SKID + centre
    })
  }

  /**
   * Frames a long wall with an upright at each end, and on request a rail at top and bottom and
   * one diagonal. `heights` are what longWall answered for the same side.
   */
  longBattens(side: number, heights: number[], rails: boolean, brace: boolean): void {
    const { w, wall } = this
    // The middle of a batten lies half its thickness out from the wall, so its back touches the
    // boards; the nails go another 0.01 out, on its face.
    const [z, middle] = [side * (this.d / 2 + 0.01), SKID + wall / 2]
    const nail = (x: number, y: number) => this.nail([x, y, z + side * 0.01], [0, 0, side])
    for (const x of SIDES.map(end => (end * (w - BATTEN)) / 2)) {
      this.board([wall, BATTEN, BATTEN_THICKNESS], placeMatrix(0, 0, QUARTER, x, middle, z))
      for (const y of heights) nail(x, y)
    }
    // The rails fit between the uprights and end flush with the wall's lower and upper edges.
    for (const y of rails ? [SKID + BATTEN / 2, SKID + wall - BATTEN / 2] : []) {
      this.board([w - 2 * BATTEN, BATTEN, BATTEN_THICKNESS], placeMatrix(0, 0, 0, 0, y, z))
      for (const end of SIDES) nail((end * w) / 4, y)
    }
    if (!brace) return
    // The diagonal spans the opening inside the frame. For w = 0.6 and a wall of 0.492 that is
    // 0.46 by 0.352, so the board is about 0.579 + 0.042 = 0.621 long. Its ends run into the
    // thicker battens, which hide them. The angle's sign follows the side, so the lean looks the
    // same from outside either wall.
    const [run, rise] = [w - 2 * BATTEN, wall - 2 * BATTEN]
    this.board(
      [Math.hypot(run, rise) + 0.042, 0.063, 0.015],
      placeMatrix(0, 0, side * Math.atan2(rise, run), 0, middle, z - side * 0.003),
    )
    nail(0, middle)
  }

  /**
   * Just the two uprights and their nails, one for each height that shortWall answered; rails and
   * diagonal belong to the long walls.
   */
  shortBattens(side: number, heights: number[]): void {
    const x = side * (this.w / 2 + 0.01)
    for (const z of SIDES.map(end => (end * (this.d - BATTEN)) / 2)) {
      this.board(
        [this.wall, BATTEN, BATTEN_THICKNESS],
        placeMatrix(0, QUARTER, QUARTER, x, SKID + this.wall / 2, z),
      )
      for (const y of heights) this.nail([x + side * 0.01, y, z], [side, 0, 0])
    }
  }

  cover(): void {
    const { w, d, H } = this
    // The lid hangs over by 0.02 at front and back and so covers the tops of the battens there.
    for (const [centre, width] of splitBoards(d + 0.04, 0.005, this.R)) {
      const z = centre - d / 2 - 0.02
      this.board([w + 0.04, width, BOARD], placeMatrix(-QUARTER, 0, 0, 0, H - BOARD / 2, z))
      // These nails stand over the middle of the short walls' thickness. The next pair goes
      // through the cleats, so it starts 0.02 higher, on their upper face.
      for (const end of SIDES) this.nail([(end * (w - BOARD)) / 2, H, z], UP)
      for (const end of SIDES) this.nail([end * (w / 2 - 0.1), H + 0.02, z], UP)
    }
    for (const end of SIDES)
      this.board([d + 0.01, 0.06, 0.02], placeMatrix(-QUARTER, QUARTER, 0, end * (w / 2 - 0.1), H + 0.01, 0))
  }

  cornerIrons(sx: number, sz: number): void {
    // The outer corner of the battens; the plates are measured inwards from here, and two of them
    // meet in an angle around it.
    const [x, z] = [sx * (this.w / 2 + 0.02), sz * (this.d / 2 + 0.02)]
    const plate = (box: BufferGeometry) => this.add(box, M.rust(), { tint: [0.42, 0.38, 0.36] })
    // A plate is 0.06 tall, so the lower one starts at 0.05, the top of the skids, and the upper
    // one ends at H.
    for (const y of [0.08, this.H - 0.03]) {
      plate(boxAt(0.08, 0.06, 0.0025, x - sx * 0.04, y, z + sz * 0.00125))
      plate(boxAt(0.0025, 0.06, 0.08, x + sx * 0.00125, y, z - sz * 0.04))
      for (const up of SIDES) {
        this.nail([x - sx * 0.028, y + up * 0.0096, z + sz * 0.0025], [0, 0, sz])
        this.nail([x + sx * 0.0025, y + up * 0.0096, z - sz * 0.028], [sx, 0, 0])
      }
    }
    // This cap rests on the lid, so an open crate goes without it.
    if (this.lid) plate(boxAt(0.08, 0.003, 0.08, x - sx * 0.04, this.H + 0.0015, z - sz * 0.04))
  }

  handle(side: number): void {
    const y = SKID + 0.78 * this.wall
    // Half a ring, flipped to hang down and turned into the plane of the short wall. Its ends come
    // at z = ±0.055, where the dark discs below mark the holes.
    const loop = new TorusGeometry(0.055, 0.011, 4, 8, Math.PI)
    this.add(loop.applyMatrix4(placeMatrix(0, QUARTER, Math.PI, side * (this.w / 2 + 0.032), y, 0)), M.rope())
    for (const end of SIDES)
      this.add(
        new CircleGeometry(0.014, 6)
          .rotateY(side * QUARTER)
          .translate(side * (this.w / 2 + 0.002), y, end * 0.055),
        M.dark(),
      )
  }

  label([word, height, face, offset = 0, at = 0.5]: Label): void {
    const { w, d } = this
    if (face === 'top') {
      // The word gets w - 0.3 of room, less than the w - 0.26 between the cleats' inner edges.
      const place = placeMatrix(-QUARTER, Math.PI, 0, offset, this.H + 0.0035, (at - 0.5) * d)
      this.add(stencilDecal(word, height, w - 0.3).applyMatrix4(place), M.stencil())
      return
    }
    // Seen from the left or the right, the crate's depth is the wall's width and its width is how
    // far the wall lies out. The 0.17 taken off keeps the word between the two uprights of 0.07.
    const [width, depth] = face === 'front' || face === 'back' ? [w, d] : [d, w]
    const decal = stencilDecal(word, height, width - 0.17).translate(
      offset,
      SKID + this.wall * at,
      depth / 2 + 0.0035,
    )
    // The word is set out on the +z wall first and then turned about the crate's axis. The turn
    // has to follow the shift, or it would spin the word without carrying it to its wall.
    this.add(decal.rotateY(WALL_TURNS[face]), M.stencil())
  }

  private add(geometry: BufferGeometry, material: Material, options?: BricOptions): void {
    // The piece's own options come last and win over the crate's shading.
    this.pieces.add(geometry, material, { ...this.shade, ...options })
  }

  private board(size: Triple, place: Matrix4): void {
    this.add(randomPlank(this.R, ...size).applyMatrix4(place), M.boards())
  }

  /**
   * Takes a point on the surface and the direction out of it. Each nail draws a number for its
   * turn, so one more nail changes the boards made after it.
   */
  private nail(point: Spot, normal: Spot): void {
    // a decal stands 2 mm proud, a nail's head 1.2
    this.add(
      decalQuad(vec(point).addScaledVector(vec(normal), -0.0008), normal, 0.011, 0.011, 1.5 * this.R()),
      M.nail(),
    )
  }
}
