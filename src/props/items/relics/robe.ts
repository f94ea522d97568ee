// A piece torn from one of the sect's red robes: a hem below, one corner folded over, the sign painted in black.

import { Vector3 } from 'three'
import { clamp, TAU } from '../../../shared/maths'
import { lcg } from '../../../shared/random'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  deformParts,
  fillBox,
  fillDisc,
  ItemAtlas,
  itemPart,
  mixRgb,
  rgba,
  ribbed,
  ringPoint,
  scaleRgb,
  sheetGeometry,
  strokeLine,
  strokeSign,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../kit'
import type { Deformer, InventoryItemModel, ItemPart, Noise, Painter } from '../types'

/**
 * Builds a flat sheet of cloth, pulls its outline to a random torn edge, folds one corner over and
 * then drapes the whole. The same edge function places the loose threads and the same drape bends
 * them, so they stay attached to the cloth. In the atlas, the front gets its weave first, then the
 * sign, then the hem with its mud, each over what was there before.
 */
const REGIONS = {
  tissu: [0, 0, 160, 128],
  envers: [0, 128, 160, 128],
  effiloche: [160, 0, 64, 16],
  fil: [160, 16, 32, 8],
} as const

const [DARK, MID, LIGHT, SIGN] = ['#4a0606', '#7e100c', '#a41a12', '#0e0a0a']
/** Where the hem's stitches run, as a fraction of the cloth's height. */
const HEM = 0.186 / 0.22

/** The torn edge's distance from the middle, by direction. */
type Edge = (angle: number) => number

export function buildTornRedRobe(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 127)
  const noise = valueNoise(127, 8)
  const edge = tornEdge()
  const parts = [...cloth(edge), ...looseThreads(edge)]
  atlas.paint(
    'tissu',
    twill(0.82, (u, v) => tones(DARK, LIGHT, 0.35 + 0.45 * noise(3 * u, 3 * v), 4)),
    4,
  )
  paintSign(atlas, noise)
  paintHem(atlas)
  atlas.paint(
    'envers',
    twill(0.85, (u, v) => tones(DARK, MID, noise(3 * u + 4, 3 * v), 3)),
    4,
  )
  atlas.paint('effiloche', ribbed(2, '#c03a2a', MID), 3)
  atlas.paint('fil', ribbed(2, '#c84030', LIGHT), 3)
  return assembleItem('Torn Red Robe', [[parts, atlas]], { vue: [-36, 0, -6] })
}

/** A squarish oval, frayed by noises that are read around a circle so that it closes on itself. */
function tornEdge(): Edge {
  const [tears, frays] = [valueNoise(128, 4), valueNoise(130, 16)]
  return angle => {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // An oval with exponent 3 instead of 2, which fills out the corners: the radius is 0.138 to
    // the side, 0.1 upwards and about 0.127 at 45 degrees, where a plain ellipse would give 0.115.
    const oval = 1 / Math.cbrt((Math.abs(cos) / 0.138) ** 3 + (Math.abs(sin) / 0.1) ** 3)
    return (
      oval * (1 + 0.22 * (tears(2 * cos + 3, 2 * sin + 3) - 0.5) + 0.16 * (frays(cos + 5, sin + 5) - 0.5))
    )
  }
}

function cloth(edge: Edge): ItemPart[] {
  const tear: Deformer = p => {
    const [d, r] = [Math.hypot(p.x, p.y), edge(Math.atan2(p.y, p.x))]
    // Scaling towards the middle keeps the angle, so the vertex lands exactly on the edge for its
    // direction. Below -0.078 the hem is left out of this and gets straight limits instead.
    if (d > r && p.y > -0.078) p.multiplyScalar(r / d)
    p.y = Math.max(p.y, -0.088)
    // The hem's sides are cut straight. This level is also HEM's: 0.186 below the sheet's top at
    // 0.11 is -0.076.
    if (p.y < -0.076) p.x = clamp(p.x, -0.13, 0.125)
  }
  // Accepts points up to 6 percent beyond the torn edge, a margin outside the line to which tear
  // pulls the vertices.
  const garde = (x: number, y: number) => y > -0.094 && Math.hypot(x, y) < 1.06 * edge(Math.atan2(y, x))
  const sheet = sheetGeometry(-0.15, 0.15, -0.11, 0.11, 22, 16, tear, { ep: 0.0012, garde })
  // Fold comes before drape: drape adds a height that depends on x and y alone, so both layers of
  // the folded corner rise together and keep their distance.
  return deformParts(
    deformParts([itemPart(sheet, { R: 'tissu', L: 'envers', side: 'effiloche' }, 'z')], fold),
    drape,
  )
}

function fold(p: Vector3): void {
  // How far the point lies beyond the diagonal crease; zero or less stays put. For (0.09, 0.06), t
  // is 0.105 - 0.072 = 0.033, and the point moves to about (0.044, 0.014), at height 0.0046 if it
  // was at 0. Negating z along with the mirroring makes this a turn, so the reverse shows and the
  // triangles are not flipped inside out.
  const t = 0.7 * p.x + 0.7 * p.y - 0.072
  if (t > 0) p.set(p.x - 1.4 * t, p.y - 1.4 * t, 0.0026 + 0.06 * t - p.z)
}

function drape(p: Vector3): void {
  const { x, y } = p
  const ridge = Math.max(0, 1 - Math.abs(0.8 * x + 0.6 * y - 0.02) / 0.03)
  const folds = 0.011 * Math.sin(19 * x + 1) * Math.cos(12 * y) + 0.005 * Math.sin(43 * x - 29 * y + 2)
  p.z += folds + 0.018 * ridge ** 2 + 0.014 * Math.max(0, x / 0.14) ** 2 + 0.014
}

function looseThreads(edge: Edge): ItemPart[] {
  const random = lcg(129)
  const parts: ItemPart[] = []
  for (let k = 0; k < 16; k++) {
    const angle = TAU * random()
    // Slightly inside the edge, so that the thread starts within the cloth.
    const root = ringPoint([0, 0], 0.985 * edge(angle), angle)
    // The fold's crease is at 0.072; stopping at 0.06 keeps threads, which are never folded, clear
    // of it. The hem has no torn edge to fray.
    const [folded, hemmed] = [0.7 * (root[0] + root[1]) > 0.06, root[1] < -0.078]
    if (folded || hemmed) continue
    const [direction, length] = [angle + random() - 0.5, 0.01 + 0.02 * random()]
    const [x, y] = ringPoint(root, length, direction)
    const points = [
      new Vector3(...root, 0),
      new Vector3(...ringPoint(root, length / 2, direction), -0.001),
      new Vector3(x + (random() - 0.5) * 0.006, y + (random() - 0.5) * 0.006, -0.002),
    ]
    points.forEach(drape)
    parts.push(itemPart(tubeAlongCurve(points, 0.0005, { n: 3, k: 5 }), 'fil'))
  }
  return parts
}

function twill(shade: number, dye: Painter): Painter {
  // Darkens one pixel in four and shifts by two on the next row: columns 0, 4, 8 on row 0, then 2,
  // 6, 10 on row 1.
  return (u, v, col, row) => scaleRgb(dye(u, v, col, row), (col + 2 * row) % 4 === 0 ? shade : 1)
}

function paintSign(atlas: ItemAtlas, noise: Noise): void {
  atlas.draw('tissu', (g, X, Y, _w, h) => {
    const [x, y, k] = [X(0.43), Y(0.53), h / 160]
    strokeSign(g, SIGN, x, y, k, 3.2, 2.2)
    fillDisc(g, SIGN, x, y, 5 * k)
    const drip: Profile = [
      [x + 4, y + 30 * k],
      [x + 5, y + 30 * k + 9],
    ]
    strokeLine(g, SIGN, 1.2, drip)
  })
  const cracked = mixRgb(DARK, MID, 0.5)
  // Red below 40 picks out the sign, whose red is 14. The darkest dye has 74, or about 61 after
  // the weave's shading, so the cloth is left alone.
  atlas.retouche('tissu', ([red], u, v) => (red < 40 && noise(30 * u, 30 * v) > 0.72 ? cracked : null))
}

/** Muddy from the ground, then doubled and stitched. */
function paintHem(atlas: ItemAtlas): void {
  const { r } = atlas
  // The mud goes on before the hem's shadow and stitches, which therefore stay visible over it.
  for (let k = 0; k < 6; k++)
    atlas.tache('tissu', r(), 0.65 + 0.35 * r(), 0.02 + 0.03 * r(), '#3a2414', { alpha: 0.6, n: 4 })
  atlas.draw('tissu', (g, X, Y) => {
    const row = Math.round(Y(HEM))
    fillBox(g, rgba([40, 0, 0], 0.35), X(0), row, X(1) - X(0), Math.round(Y(0.9) - Y(HEM)))
    for (let x = Math.round(X(0)); x < X(1); x += 4) fillBox(g, LIGHT, x, row + 1, 2, 1)
  })
}
