// What documents share: sheets, bindings, pencils and clips, and the paint of old paper and of leather.

import { Vector3 } from 'three'
import { type Generator, lcg } from '../../../shared/random'
import type { Point, Profile, Ring } from '../../../shared/shapes'
import type { Colour, Deformer, ItemPart, Noise, Painter, Palette, RegionMap, Triple } from '../types'
import { deformParts, itemPart, partMatrix, transformParts } from './assembly'
import { type ItemAtlas, small } from './atlas'
import { ribbed, rowBands, scaleRgb, toBorder, tones } from './colours'
import {
  boxBetween,
  chamferedSlab,
  latheAlong,
  latheGeometry,
  orientAlong,
  sheetGeometry,
  straight,
} from './geometry'
import { tubeAlongCurve } from './sweeps'

/** A paper clip's bends, in lengths of the clip along x and in 0.48 of that across. */
// biome-ignore format: an outline
const CLIP: Profile = [
  [0.2, 0.32], [0.86, 0.32], [0.97, 0.14], [0.97, -0.14], [0.86, -0.42], [0.08, -0.42], [-0.03, -0.14],
  [-0.03, 0.18], [0.06, 0.5], [0.8, 0.5], [0.9, 0.36],
]

export function thinSheet(
  x0: number,
  x1: number,
  y0: number,
  y1: number,
  z: number,
  reg: RegionMap | string,
  thickness = 0.0003,
): ItemPart {
  return itemPart(boxBetween(x0, x1, y0, y1, z, z + thickness), reg)
}

/** A sheet of paper whose two pictures bend with it. */
export function bentSheet(
  [x0, x1, y0, y1]: readonly number[],
  [columns, rows]: Point,
  reg: RegionMap,
  bend: Deformer,
  ep = 0.0003,
): ItemPart[] {
  return deformParts([itemPart(sheetGeometry(x0, x1, y0, y1, columns, rows, null, { ep }), reg, 'z')], bend)
}

export function paperClip(
  x: number,
  y: number,
  z: number,
  angle: number,
  length: number,
  region: string,
  lift = 0,
): ItemPart[] {
  const bends = CLIP.map(([a, b], i): Triple => [a * length, b * 0.48 * length, i >= 7 ? lift : 0])
  return transformParts(
    [itemPart(tubeAlongCurve(bends, 0.016 * length, { k: 44 }), region)],
    partMatrix(angle, x, y, z),
  )
}

interface Binding {
  /** The boards' thickness, their overhang beyond the pages, and their chamfer. */
  couv?: number
  chasse?: number
  b?: number
  /** How round the spine is. */
  bombe?: number
  /** Heights of the raised bands. */
  nerfs?: readonly number[]
  reg?: Partial<Record<'plat' | 'plat4' | 'chant' | 'dos' | 'pages' | 'pagesH' | 'nerf', string>>
}

/** Front board, back board, pages, spine, bands. The book lies on z = 0 with its spine towards −x. */
export function bookParts(w: number, h: number, t: number, binding: Binding = {}): ItemPart[] {
  const { couv = 0.0022, chasse = 0.0028, bombe = 0.6, nerfs = [], b = 0.0007, reg = {} } = binding
  const { plat = 'plat', plat4 = 'plat4', chant = 'chant', dos = 'dos' } = reg
  const { pages = 'pages', pagesH = 'pagesH', nerf = 'nerf' } = reg
  const spine = (t / 2) * bombe
  const board = (z: number) => chamferedSlab(-w / 2 + 0.2 * spine, w / 2, -h / 2, h / 2, z, z + couv, b)
  const rounded = (rings: Ring[]) => latheAlong(rings, { n: 10, at: [-w / 2 + 1.02 * spine, 0, t / 2] })
  const block = boxBetween(
    -w / 2 + 0.4 * spine,
    w / 2 - chasse,
    -h / 2 + chasse,
    h / 2 - chasse,
    couv - 0.0001,
    t - couv + 0.0001,
  )
  return [
    itemPart(board(t - couv), { R: plat, side: chant }),
    itemPart(board(0), { L: plat4, side: chant }),
    itemPart(block, { end: pages, side: pagesH }),
    itemPart(rounded(straight(-h / 2, h / 2, spine, t / 2)), { side: dos, top: chant }),
    ...nerfs.map(y => itemPart(rounded(straight(y - 0.0022, y + 0.0022, 1.12 * spine, 0.52 * t)), nerf)),
  ]
}

interface Pencil {
  gomme?: boolean
  reg?: Partial<Record<'corps' | 'virole' | 'gomme' | 'bois' | 'mine', string>>
}

/** The eraser is at `from`. */
export function pencilParts(
  from: Triple,
  to: Triple,
  r: number,
  { reg = {}, gomme = true }: Pencil = {},
): ItemPart[] {
  const l = new Vector3(...from).distanceTo(new Vector3(...to))
  const piece = (region: string, rings: Ring[], options: Parameters<typeof latheGeometry>[1]) =>
    itemPart(orientAlong(latheGeometry(rings, { n: 6, ...options }), from, to), region)
  const parts = [
    piece(reg.corps ?? 'crayon', straight(gomme ? 0.0115 : 0, l - 0.017, r), {}),
    piece(
      reg.bois ?? 'bois',
      [
        [l - 0.017, r],
        [l - 0.003, 0.32 * r],
      ],
      { caps: [false, false] },
    ),
    piece(
      reg.mine ?? 'mine',
      [
        [l - 0.003, 0.32 * r],
        [l, 0.05 * r],
      ],
      { caps: [false, true] },
    ),
  ]
  if (!gomme) return parts
  return [
    piece(
      reg.gomme ?? 'gomme',
      [
        [0, 0.85 * r],
        [0.005, 0.9 * r],
      ],
      { flat: false },
    ),
    piece(reg.virole ?? 'virole', straight(0.005, 0.0115, 1.05 * r), {
      n: 8,
      flat: false,
      caps: [true, false],
    }),
    ...parts,
  ]
}

export function paintPencil(
  atlas: ItemAtlas,
  look: Record<'face' | 'edge' | 'shade' | 'eraser', Colour>,
  label = '',
): void {
  const { face, edge, shade, eraser } = look
  atlas.paint('crayon', rowBands([face, edge, face, edge, face, shade], [1, 2, 4, 5, 6]), 3)
  if (label) atlas.lettres('crayon', label, 0.45, 0.5, small('#2a2010', { alpha: 0.8 }))
  atlas.paint('virole', ribbed(3, '#8a7a40', '#d8c878'), 3)
  atlas.paint('gomme', eraser, 4)
  atlas.paint('bois', ribbed(4, '#b08a58', '#dab88a'), 3)
  atlas.paint('mine', '#2a2a2e', 3)
}

/** Mottled, darker at the rim, with `spots` of foxing. */
export function paintOldPaper(
  atlas: ItemAtlas,
  region: string,
  light: Colour,
  shadow: Colour,
  noise: Noise,
  border = 0.05,
  spots = 0,
  frequency = 3,
): void {
  const paper: Painter = (u, v) => {
    const c = tones(shadow, light, 0.5 + 0.5 * noise(frequency * u, frequency * v), 4)
    const e = toBorder(u, v)
    return e < border ? tones(scaleRgb(shadow, 0.9), c, e / border, 2) : c
  }
  atlas.paint(region, paper, 3)
  const { r } = atlas
  for (let k = 0; k < spots; k++)
    atlas.tache(region, r(), r(), 0.006 + 0.01 * r(), '#9a7a4a', { alpha: 0.35, n: 2 })
}

/** The cut edge of leaves that are stacked along `stacked`, grimy next to the boards. */
function paintPageEdges(
  atlas: ItemAtlas,
  region: string,
  colour: Colour,
  stacked: 'u' | 'v',
  noise: Noise | null = null,
  dirt = 0.78,
  gilt: Palette | null = null,
): void {
  const edge: Painter = (u, v, col, row) => {
    const [a, leaf] = stacked === 'u' ? [u, col] : [v, row]
    const base = gilt
      ? tones(gilt.dark, gilt.light, 0.4 + (noise ? 0.5 * noise(6 * u, 6 * v) : 0.5), 3)
      : colour
    const mottle = noise && !gilt ? 0.9 + 0.12 * noise(4 * u, 4 * v) : 1
    return scaleRgb(base, (leaf % 2 ? 0.84 : 1) * mottle * (a < 0.12 || a > 0.88 ? dirt : 1))
  }
  atlas.paint(region, edge, 4)
}

/** Both edges of a book's pages: `pages` at the fore edge, `pagesH` at head and tail. */
export function paintPageBlock(
  atlas: ItemAtlas,
  colour: Colour,
  noise: Noise,
  dirt?: number,
  gilt?: Palette,
): void {
  paintPageEdges(atlas, 'pages', colour, 'u', noise, dirt, gilt)
  paintPageEdges(atlas, 'pagesH', colour, 'v', noise, dirt, gilt)
}

/** Grained leather or plastic, lighter where it is worn. It draws once for every pixel. */
export function grainPainter(
  colour: Colour,
  noise: Noise,
  frequency = 1,
  pores = 0.08,
  wear: Noise | null = null,
  random: Generator = lcg(5),
) {
  const [shade, high] = [scaleRgb(colour, 0.68), scaleRgb(colour, 1.35)]
  return (u: number, v: number): Colour => {
    let c = tones(shade, colour, 0.45 + 0.55 * noise(4 * frequency * u, 4 * frequency * v), 4)
    if (wear) c = tones(c, high, wear(u, v), 3)
    return random() < pores ? scaleRgb(c, 0.78) : c
  }
}

/** A board's wear: from `most` at its edge, falling by `slope` over a `rim`; `inside` elsewhere. */
export function rimWear(rim: number, most: number, slope: number, inside: Noise): Noise {
  return (u, v) => {
    const e = toBorder(u, v)
    return e < rim ? most - slope * e : inside(u, v)
  }
}

/** The sheen of a rounded spine, brightest a little left of its middle. */
export function spineSheen(dark: Colour, light: Colour, noise: Noise, peak = 0.6, steps = 3): Painter {
  return (u, v) => tones(dark, light, peak - 2 * Math.abs(u - 0.45) + 0.25 * noise(2 * u, 8 * v), steps)
}

/** A line tooled around the front board, `inset` of its width from the edge. */
export function tooledFrame(atlas: ItemAtlas, inset: number, colour: Colour): void {
  atlas.cadre('plat', colour, inset, 0.7 * inset, 1 - inset, 1 - 0.7 * inset)
}
