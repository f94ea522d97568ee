// Twenty-four boards in one picture, each with its own grain, knots, cracks, stain, mould and paint.

import type { Texture } from 'three'
import { fract } from '../../../shared/maths'
import { pick, rng } from '../../../shared/random'
import { fbmSpec, registerPainterMode } from '../../../world/textures/painter'
import { fbm, makeTexture, type Painter, type Rgb } from '../../../world/textures/tex'
import { lerpRgb, parseHexColor } from '../../manoir-tex/couleurs'
import { times } from './formes'

/**
 * Paints a picture 128 pixels wide and 384 high, in which each board is a band of sixteen rows.
 * boardParams draws the boards of one kind from that kind's seed; boardPainter paints them pixel
 * by pixel, and the shader does the same from the numbers that packBoard lays out. boardAtlas
 * hands both to makeTexture, and boardV gives the texture coordinate that lands on a chosen board.
 * Marks are laid over one another in a fixed order, so moving a step changes the result in both
 * painters.
 */
export const BOARD_COUNT = 24
/** Metres of wood across the atlas. */
export const BOARD_SPAN = 1.2

const [WIDTH, ROWS] = [128, 16]
const NOISES = [fbmSpec(2202, 4, 3), fbmSpec(2203, 16, 2), fbmSpec(2204, 6, 3)]
// biome-ignore format: pairs of dark and light
const OAK = [
  [[84, 56, 34], [134, 94, 58]], [[98, 66, 40], [150, 106, 66]], [[72, 50, 32], [116, 82, 52]],
  [[110, 74, 44], [162, 118, 74]], [[86, 70, 54], [132, 112, 88]], [[64, 44, 30], [104, 74, 48]],
]
// biome-ignore format: pairs of dark and light
const WEATHERED = [
  [[92, 88, 80], [146, 140, 126]], [[106, 78, 50], [160, 120, 80]], [[78, 58, 40], [122, 92, 60]],
  [[110, 80, 56], [148, 112, 82]], [[80, 84, 70], [124, 126, 106]], [[136, 112, 80], [172, 146, 108]],
]
/**
 * `picks` holds indices into `palettes`, and repeats weigh the draw: in `gris`, palette 0 fills
 * four of the seven places.
 */
const KINDS = {
  caisse: { seed: 2201, palettes: WEATHERED, picks: [0, 0, 0, 1, 1, 2, 3, 4, 5, 1] },
  gris: { seed: 2211, palettes: WEATHERED, picks: [0, 0, 0, 0, 4, 4, 2] },
  chene: { seed: 2221, palettes: OAK, picks: [0, 1, 1, 2, 3, 3, 4, 5, 0, 1] },
}
const PAINTS = ['#6a1610', '#1c1a16', '#d0c8b0']

export type BoardKind = keyof typeof KINDS

/** Places are in pixels of the board's own sixteen rows. */
interface Board {
  /**
   * The dark colour, then the light one; the tone noise mixes between them.
   */
  pal: number[][]
  freq: number
  warp: number
  /**
   * Shifts the grain lines across the board, so that boards with similar `freq` don't line up.
   */
  ph: number
  lum: number
  /**
   * Offset along u into the tone noise.
   */
  nv: number
  knots: [x: number, row: number, radius: number][]
  cracks: [fromLeft: boolean, row: number, length: number][]
  stain: [x: number, row: number, halfWidth: number, halfHeight: number] | null
  mould: boolean
  paint: [x: number, width: number, colour: Rgb] | null
}

export function boardParams(kind: BoardKind): Board[] {
  const { seed, palettes, picks } = KINDS[kind]
  const R = rng(seed)
  // Properties draw in the order written, and a stain or a coat of paint takes further draws only
  // when present. Adding, removing or moving a draw therefore changes the boards that follow as
  // well. The factors also cap the lists at three knots and two cracks, which packBoard relies on.
  return times<Board>(BOARD_COUNT, () => ({
    pal: palettes[pick(R, picks)],
    freq: 2.5 + 5 * R(),
    warp: 0.5 + 1.5 * R(),
    ph: 9 * R(),
    lum: 0.84 + 0.26 * R(),
    nv: R(),
    knots: times(Math.floor(3.3 * R()), () => [4 + 120 * R(), 3 + 10 * R(), 1.2 + 2.2 * R()]),
    cracks: times(Math.floor(2.8 * R()), () => [R() < 0.5, 2 + Math.floor(12 * R()), 10 + 50 * R()]),
    stain: R() < 0.4 ? [128 * R(), 3 + 10 * R(), 8 + 18 * R(), 4 + 6 * R()] : null,
    mould: R() < 0.3,
    paint: R() < 0.25 && kind !== 'chene' ? [90 * R(), 14 + 30 * R(), parseHexColor(pick(R, PAINTS))] : null,
  }))
}

export function boardAtlas(kind: BoardKind = 'caisse'): Texture {
  const [oak, h] = [kind === 'chene', ROWS * BOARD_COUNT]
  return makeTexture(`planches ${kind}`, WIDTH, () => boardPainter(boardParams(kind), oak), {
    h,
    // The table holds 24 boards of 40 numbers, then one noise coordinate per pixel row. The shader
    // finds the latter at 960 + y, so both sizes are written into its code.
    gpu: () => ({
      mode: 'planches',
      i: [+oak],
      f: NOISES,
      d: [...boardParams(kind).flatMap(packBoard), ...times(h, noiseRow)],
    }),
  })
}

/** The v of the part `f` across a board. */
export function boardV(row: number, f: number): number {
  // Row 0 is at the top, where v is near 1. The 3% left out at each edge is about half a pixel of
  // the sixteen, which keeps samples off the neighbouring board.
  return 1 - (row + 0.03 + 0.94 * f) / BOARD_COUNT
}

/** Gives every board its own band of the noises. */
function noiseRow(y: number): number {
  // Row 20 is row 4 of board 1: 0.173 + 4.5 / 16 * 0.06 = 0.19. A board spans only 0.06 of the
  // noise across its width, so the patterns stretch along the wood.
  return (Math.floor(y / ROWS) * 0.173 + (((y % ROWS) + 0.5) / ROWS) * 0.06) % 1
}

function boardPainter(boards: Board[], oak: boolean): Painter {
  const [broad, fine, spots] = NOISES.map(spec => fbm(...spec))
  return (u, _v, x, y) => {
    const { pal, freq, warp, ph, lum, nv, knots, cracks, stain, mould, paint } = boards[Math.floor(y / ROWS)]
    const [d, s] = [y % ROWS, noiseRow(y)]
    // A running count of grain lines across the board, bent by noise. Its fraction decides below
    // where a dark line falls, so the knots have to push it before that test.
    let grain = ((d + 0.5) / ROWS) * freq + (broad(0.7 * u, s) - 0.5) * warp * 3 + ph
    let knot = 0
    for (const [kx, ky, kr] of knots) {
      // Dividing x by 1.6 makes knots longer along the board than across it.
      const distance = Math.hypot((x - kx) / 1.6, d - ky)
      // Pushes the grain apart on either side of the knot, less with distance: for a radius of 2
      // at distance 3, by 1.6 / 4.2 = 0.38 of a line.
      if (distance < 3 * kr) grain += ((d < ky ? -0.8 : 0.8) * kr) / (distance + 1.2)
      // 2 is the core and 1 the rim; the maximum keeps a core visible where another knot's rim
      // overlaps it.
      if (distance < kr) knot = Math.max(knot, distance < 0.55 * kr ? 2 : 1)
    }
    let c = lerpRgb(pal[0], pal[1], 0.3 + 0.55 * broad(1.3 * u + nv, s) + (fine(2 * u, s) - 0.5) * 0.35)
    if (fract(grain) < 0.2) c = lerpRgb(c, [44, 34, 26], 0.3)
    if (knot) c = knot === 2 ? lerpRgb(c, [36, 24, 16], 0.85) : lerpRgb(c, [70, 48, 30], 0.55)
    // A crack is one pixel row high and starts from an end of the board. The exact comparison
    // works because `row` is drawn as a whole number.
    for (const [fromLeft, row, length] of cracks)
      if (d === row && (fromLeft ? x < length : x > WIDTH - length)) c = lerpRgb(c, [24, 20, 16], 0.8)
    // Below 1 inside the ellipse; without a stain it is 1, so the next test fails. The outer band,
    // above 0.78, is darkened more than the middle, like a tide mark.
    const wet = stain ? ((x - stain[0]) / stain[2]) ** 2 + ((d - stain[1]) / stain[3]) ** 2 : 1
    if (wet < 1) c = lerpRgb(c, [40, 34, 28], wet > 0.78 ? 0.42 : 0.18)
    if (mould && (x < 22 || x > 106) && spots(3 * u, s) > 0.55) c = lerpRgb(c, [36, 44, 30], 0.5)
    // Paint keeps to the eight middle rows and flakes off where the noise is low.
    if (paint && x > paint[0] && x < paint[0] + paint[1] && d >= 4 && d <= 11 && spots(4 * u, 2 * s) > 0.45)
      c = lerpRgb(c, paint[2], 0.7)
    if (d === 0 || d === 15)
      c = lerpRgb(c, spots(5 * u, s) > (oak ? 0.8 : 0.5) ? [196, 178, 146] : [40, 34, 28], oak ? 0.6 : 0.42)
    if (d === 1 || d === 14) c = lerpRgb(c, [30, 26, 22], 0.12)
    if (x < 2 || x > 125) c = lerpRgb(c, [30, 24, 18], 0.3)
    // Brightness comes last, from 0.84 to 1.1, so wood and marks lighten or darken together.
    return c.map(channel => Math.min(255, Math.round(channel * lum))) as Rgb
  }
}

/** Forty numbers. */
function packBoard({ pal, freq, warp, ph, lum, nv, knots, cracks, stain, mould, paint }: Board): number[] {
  // Fills each list to a fixed length, so every field keeps its offset: knots start at 11, cracks
  // at 21, the stain at 28, mould at 33 and paint at 34. The leading count or 1 tells the shader
  // whether the zeros after it mean anything.
  const padded = (values: (number | boolean)[], length: number) => times(length, k => Number(values[k] ?? 0))
  return [
    ...pal.flat(),
    ...[freq, warp, ph, lum, nv],
    ...padded([knots.length, ...knots.flat()], 10),
    ...padded([cracks.length, ...cracks.flat()], 7),
    ...padded(stain ? [1, ...stain] : [], 5),
    +mould,
    ...padded(paint ? [1, ...paint.flat()] : [], 6),
  ]
}

// The same steps as `boardPainter`: change both together.
registerPainterMode(
  'planches',
  /* glsl */ `
vec3 tab3(int i) { return vec3(tab(i), tab(i + 1), tab(i + 2)); }
vec4 peindre_planches(int x, int y, float u, float v) {
  int b = uD + 40 * (y / 16), row = y % 16;
  float px = float(x), d = float(row), s = tab(uD + 960 + y);
  bool oak = uI.x == 1;
  float grain = (d + 0.5) / 16.0 * tab(b + 6) + (fbm(0, 0.7 * u, s) - 0.5) * tab(b + 7) * 3.0 + tab(b + 8);
  int knot = 0;
  for (int k = 0; k < int(tab(b + 11)); k++) {
    vec3 n = tab3(b + 12 + 3 * k);
    float dist = length(vec2((px - n.x) / 1.6, d - n.y));
    if (dist < 3.0 * n.z) grain += (d < n.y ? -0.8 : 0.8) * n.z / (dist + 1.2);
    if (dist < n.z) knot = max(knot, dist < 0.55 * n.z ? 2 : 1);
  }
  float tone = 0.3 + 0.55 * fbm(0, 1.3 * u + tab(b + 10), s) + (fbm(1, 2.0 * u, s) - 0.5) * 0.35;
  vec3 c = mixC(tab3(b), tab3(b + 3), tone);
  if (fract(grain) < 0.2) c = mixC(c, vec3(44, 34, 26), 0.3);
  if (knot > 0) c = knot == 2 ? mixC(c, vec3(36, 24, 16), 0.85) : mixC(c, vec3(70, 48, 30), 0.55);
  for (int k = 0; k < int(tab(b + 21)); k++) {
    vec3 n = tab3(b + 22 + 3 * k);
    if (d == n.y && (n.x > 0.5 ? px < n.z : px > 128.0 - n.z)) c = mixC(c, vec3(24, 20, 16), 0.8);
  }
  if (tab(b + 28) > 0.5) {
    vec2 e = vec2((px - tab(b + 29)) / tab(b + 31), (d - tab(b + 30)) / tab(b + 32));
    if (dot(e, e) < 1.0) c = mixC(c, vec3(40, 34, 28), dot(e, e) > 0.78 ? 0.42 : 0.18);
  }
  if (tab(b + 33) > 0.5 && (x < 22 || x > 106) && fbm(2, 3.0 * u, s) > 0.55) c = mixC(c, vec3(36, 44, 30), 0.5);
  bool painted = tab(b + 34) > 0.5 && px > tab(b + 35) && px < tab(b + 35) + tab(b + 36) && row >= 4 && row <= 11;
  if (painted && fbm(2, 4.0 * u, 2.0 * s) > 0.45) c = mixC(c, tab3(b + 37), 0.7);
  if (row == 0 || row == 15)
    c = mixC(c, fbm(2, 5.0 * u, s) > (oak ? 0.8 : 0.5) ? vec3(196, 178, 146) : vec3(40, 34, 28), oak ? 0.6 : 0.42);
  if (row == 1 || row == 14) c = mixC(c, vec3(30, 26, 22), 0.12);
  if (x < 2 || x > 125) c = mixC(c, vec3(30, 24, 18), 0.3);
  return vec4(rond(c * tab(b + 9)), 255.0);
}`,
)
