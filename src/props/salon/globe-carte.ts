// The map on the library's globe, printed in London in 1851 and varnished since.

import type { Texture } from 'three'
import { DEGREES, lerp, TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { fbm } from '../../world/textures/tex'
import type { Dot } from '../manoir-tex'
import { drawnTexture, onDial, type Pen } from '../meubles/plume'
import { SIDES, times } from '../meubles/solides'
import { GLOBE_INLAND_SEAS, GLOBE_OUTLINES } from './data/cotes'
import { TIMES } from './matieres'

/**
 * Paints an aged world map on a flat sheet, twice as wide as it is high, for the globe's ball to
 * wear. The sheet is built up in layers: sea, lands, grid, polar ice, lettering and three
 * ornaments, then a brown wash and the wear. Geography is held in degrees of longitude and
 * latitude and becomes pixels through one projection. A single seeded generator speckles the sea
 * first and spots the finished picture last.
 */
const [W, H] = [512, 256]
const INK = '#3a2412'
const COAST = '#4a3420'
// biome-ignore format: a table
const GLOBE_LAND_COLOURS: Record<string, string> = {
  amn: '#d6c48a', grl: '#d8d0c0', baf: '#d8d0c0', ams: '#d8aa96', eur: '#c4cc8e', afr: '#dcc278', mad: '#dcc278', aus: '#cfa2b0',
  tas: '#cfa2b0', nzn: '#cfa2b0', nzs: '#cfa2b0', gbr: '#d4a088', irl: '#d4a088', jap: '#d8b08a', hok: '#d8b08a',
}
/** From, to, and how many peaks. */
// biome-ignore format: a table
const MOUNTAINS = [
  [-125, 58, -108, 38, 9], [-76, 5, -70, -40, 12], [6, 45.5, 15, 47, 3], [41, 43, 47, 42, 2], [72, 36, 95, 28, 7],
  [59, 65, 58, 52, 4], [-8, 31, -2, 34, 2], [100, 30, 104, 24, 2],
]
// biome-ignore format: a table
const RIVERS = [
  [-90, 29.5, -91, 35, -90, 41, -94, 47], [-50, -1, -60, -3, -70, -4, -76, -5], [31, 31, 32.5, 22, 32.5, 15, 31, 5],
  [29, 45, 23, 44, 19, 45.5, 10, 48], [121, 31, 112, 30, 104, 29, 98, 33], [88.5, 22, 84, 25, 80, 27], [62, 69, 66, 62, 70, 56],
]
// biome-ignore format: a table
const LABELS = [
  ['NORTH AMERICA', -100, 46, '9px'], ['SOUTH', -58, -8, '8px'], ['AMERICA', -60, -16, '8px'], ['EUROPE', 18, 51, '7px'],
  ['ASIA', 95, 50, '11px'], ['AFRICA', 20, 8, '10px'], ['AUSTRALIA', 134, -25, '7px'], ['ATLANTIC', -38, 30, 'italic 8px'],
  ['OCEAN', -36, 24, 'italic 8px'], ['PACIFIC OCEAN', -150, 10, 'italic 9px'], ['GREAT SOUTH SEA', 160, -30, 'italic 7px'],
  ['INDIAN OCEAN', 78, -18, 'italic 8px'], ['ARCTIC SEA', 40, 78, 'italic 7px'], ['SOUTHERN OCEAN', 30, -58, 'italic 8px'],
  ['Tropic of Cancer', -150, 25.5, 'italic 5px'], ['Equator', -160, 1.6, 'italic 5px'], ['TERRA AUSTRALIS INCOGNITA', -40, -76, '7px'],
] as const

export function oldWorldMapTexture(): Texture {
  return drawnTexture('globe:carte ancienne', W, H, pen => {
    const R = rng(8661)
    pen.fill('#93a89c')
    // Three numbers are drawn for a speck, 12000 in all. Another count would shift the sequence,
    // and with it the dark spots that age scatters at the end.
    for (let k = 0; k < 4000; k++)
      pen.rect(R() < 0.5 ? 'rgba(90,100,80,0.08)' : 'rgba(220,214,180,0.08)', W * R(), H * R(), 2, 1)
    lands(pen)
    graticule(pen)
    // The two waves keep the edge of the ice between 64 and 76 degrees south; the bottom corners
    // then close it into a solid shape.
    const ice = sampled(10, lon => -70 + 4 * Math.sin(0.05 * lon) + 2 * Math.sin(0.13 * lon))
    pen.polygon('rgba(214,206,180,0.8)', [0, H], ...ice, [W, H])
    for (const [text, lon, lat, font] of LABELS) pen.text(INK, `${font} ${TIMES}`, text, ...at(lon, lat))
    // The origin moves to the given place, so the ornaments are drawn in small coordinates about
    // 0, 0.
    pen.turned(at(-128, -34), 0, () => cartouche(pen))
    pen.turned(at(-32, 5), 0, () => windRose(pen))
    pen.turned(at(65, -32), 0, () => ship(pen))
    pen.fill('rgba(170,120,30,0.15)')
    // Stays last, for it reworks pixels that are already there: ink laid after it would look
    // fresh.
    age(pen, R)
  })
}

/**
 * Degrees spread evenly over the sheet, with y growing southwards. The ship's 65, -32 gives x =
 * 245 / 360 * 512 = 348.4 and y = 122 / 180 * 256 = 173.5.
 */
function at(lon: number, lat: number): Dot {
  return [((lon + 180) / 360) * W, ((90 - lat) / 180) * H]
}

function projected(degrees: readonly number[]): Dot[] {
  return times(degrees.length / 2, i => at(degrees[2 * i], degrees[2 * i + 1]))
}

/**
 * Both edges of the map are included, hence the + 1: a step of 10 gives 37 points. The step must
 * divide 360.
 */
function sampled(step: number, latitude: (lon: number) => number): Dot[] {
  return times(360 / step + 1, i => at(step * i - 180, latitude(step * i - 180)))
}

function lands(pen: Pen): void {
  // The first pair is repeated at the end, so that the coast drawn as an open line still closes.
  const [outlines, seas] = [GLOBE_OUTLINES, GLOBE_INLAND_SEAS].map(table =>
    Object.entries(table).map(([key, degrees]) => ({
      key,
      dots: projected([...degrees, degrees[0], degrees[1]]),
    })),
  )
  pen.ctx.lineJoin = 'round'
  // Strokes narrow from 9.6 to 2.4 pixels as they darken, so the shading deepens towards the
  // shore. The land painted next hides their inner half.
  for (let k = 1; k <= 4; k++)
    for (const { dots } of outlines) pen.line(`rgba(60,80,70,${0.09 * k})`, 12 - 2.4 * k, ...dots)
  for (const { key, dots } of outlines) pen.polygon(GLOBE_LAND_COLOURS[key] ?? '#d8be8c', ...dots)
  // Inland seas go over the land that holds them, and under the coast line that they share with
  // it.
  for (const { dots } of seas) pen.polygon('#a8b498', ...dots)
  for (const { dots } of [...outlines, ...seas]) pen.line(COAST, 0.9, ...dots)
  for (const [lon0, lat0, lon1, lat1, peaks] of MOUNTAINS) {
    // Peaks are spaced from one end of the range to the other inclusive, so a range needs at least
    // two: one would divide by zero.
    for (const [x, y] of times(peaks, k =>
      at(lerp(lon0, lon1, k / (peaks - 1)), lerp(lat0, lat1, k / (peaks - 1))),
    ))
      pen.line('#6a4a2a', 0.8, [x - 2, y + 1.5], [x, y - 1.5], [x + 2, y + 1.5])
  }
  for (const river of RIVERS) pen.line('#5a7a8a', 0.8, ...projected(river))
}

function graticule(pen: Pen): void {
  const faint = 'rgba(70,50,30,0.45)'
  for (let lon = -180; lon <= 180; lon += 15) pen.line(faint, 0.6, at(lon, 90), at(lon, -90))
  for (let lat = -75; lat <= 75; lat += 15) pen.line(faint, 0.6, at(-180, lat), at(180, lat))
  pen.rect('#2a1e12', 0, H / 2 - 1.2, W, 2.4)
  // W / 72 is five degrees. Light bars start at -175 and recur every ten, so dark and light still
  // alternate where the map's edges meet.
  for (let lon = -175; lon < 180; lon += 10) pen.rect('#e8dcc0', at(lon, 0)[0], H / 2 - 0.6, W / 72, 1.2)
  pen.ctx.setLineDash([3, 2])
  for (const lat of [23.44, -23.44, 66.56, -66.56])
    pen.line('rgba(90,40,20,0.7)', 0.8, at(-180, lat), at(180, lat))
  // The sun's yearly path: it swings between the two tropics and is back at latitude 0 on both
  // edges, so it joins up round the ball.
  pen.line('rgba(140,40,30,0.8)', 0.8, ...sampled(4, lon => 23.44 * Math.sin(lon * DEGREES)))
  // The dash belongs to the canvas and would otherwise carry over to the lines drawn later.
  pen.ctx.setLineDash([])
}

function cartouche(pen: Pen): void {
  pen.oval('#e4d8b4', 0, 0, 34, 18)
  pen.ring(COAST, 1.2, 0, 0, 34, 18)
  pen.ring(COAST, 1.2, 0, 0, 31, 15.5)
  for (const s of SIDES) {
    for (const y of [-8, 8]) pen.ring(COAST, 1.2, 37 * s, y, 4)
    pen.bow(COAST, 1.2, [33 * s, -9], [44 * s, 0], [33 * s, 9])
  }
  pen.text('#2a1a0e', `bold 6px ${TIMES}`, 'THE NEW', 0, -7)
  pen.text('#2a1a0e', `bold 7px ${TIMES}`, 'TERRESTRIAL GLOBE', 0, 1)
  pen.text('#2a1a0e', 'italic 5px serif', 'with the latest discoveries', 0, 7)
  pen.text('#2a1a0e', 'italic 5px serif', 'London 1851', 0, 12)
}

function windRose(pen: Pen): void {
  for (let k = 0; k < 16; k++) {
    const [length, colour] = k % 4 === 0 ? [13, '#8a2a1a'] : k % 2 ? [6, '#8a6a3a'] : [9, INK]
    // A thin triangle: its tip, then two base points 0.25 radians to either side, divided by TAU
    // because onDial counts in turns.
    pen.polygon(
      colour,
      onDial(0, length, k / 16),
      ...SIDES.map(s => onDial(0, 2.4, k / 16 + (0.25 * s) / TAU)),
    )
  }
  pen.ring(INK, 0.6, 0, 0, 10)
}

function ship(pen: Pen): void {
  pen.polygon(INK, [-7, 0], [7, 0], [5, 2.5], [-5, 2.5])
  for (const mast of [-4, 0, 4]) {
    pen.rect('#e8dcc0', mast - 2, -8, 4, 3)
    pen.rect('#e8dcc0', mast - 2.4, -4.5, 4.8, 3.6)
    pen.line(INK, 0.5, [mast, 0], [mast, -9])
  }
}

/** Hands have rubbed the tropics pale, and flies have been. */
function age({ ctx }: Pen, R: Generator): void {
  const image = ctx.getImageData(0, 0, W, H)
  const noise = fbm(8662, 6, 3)
  for (let i = 0; i < W * H; i++) {
    const v = Math.floor(i / W) / H
    const n = noise((i % W) / W, v)
    // Within 25 degrees of the equator, noise above 0.62 lightens further. At n = 0.8 the factor
    // is 0.82 + 0.24 + 0.144 = 1.204, against 1.06 elsewhere.
    const rubbed = Math.abs(90 - 180 * v) < 25 ? 0.8 * Math.max(0, n - 0.62) : 0
    const k = (0.82 + 0.3 * n + rubbed) * (R() < 0.004 ? 0.6 : 1)
    // Image data clamps at 255, so a factor above 1 cannot wrap round. Green and blue are cut a
    // little more than red, which yellows the paper.
    image.data[4 * i] *= k
    image.data[4 * i + 1] *= 0.98 * k
    image.data[4 * i + 2] *= 0.92 * k
  }
  ctx.putImageData(image, 0, 0)
}
