// Kevin's camcorder: lens towards +x, hand strap towards the viewer, mud underneath and blood on it.

import type { BufferGeometry } from 'three'
import { fromCentre } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import {
  assembleItem,
  bandAlongCurve,
  bboxMapper,
  chamferedSlab,
  discBands,
  extrudeOutline,
  ItemAtlas,
  itemPart,
  latheAlong,
  latheGeometry,
  litCorner,
  litTop,
  METAL_PALETTES,
  mixRgb,
  noiseRamp,
  ribbed,
  rowBands,
  scaleRgb,
  small,
  valueNoise,
  woven,
} from '../kit'
import type { InventoryItemModel, ItemPart, Painter, Triple } from '../types'

/**
 * Each entry is x, y, width and height in atlas pixels. The painters below test col and row
 * against these sizes, so resizing a region means retuning them: on a side 64 high, row > 61 is
 * the last two rows, and on the top, 128 wide, col > 125 is the last two columns.
 */
const REGIONS = {
  sideR: [0, 0, 128, 64],
  sideL: [128, 0, 128, 64],
  top: [0, 64, 128, 32],
  bot: [128, 64, 128, 32],
  ends: [0, 96, 64, 64],
  lens: [64, 96, 64, 32],
  glass: [128, 96, 32, 32],
  vf: [160, 96, 64, 16],
  eye: [224, 96, 32, 32],
  cup: [160, 112, 64, 16],
  strap: [64, 128, 64, 32],
  rec: [0, 160, 16, 16],
  btn: [16, 160, 16, 16],
  mic: [32, 160, 32, 16],
  batt: [128, 128, 64, 32],
  pad: [192, 128, 64, 32],
} as const

const [BLACK, MID, EDGE, DEEP, SILVER] = ['#1c1c20', '#2a2b30', '#4c4f58', '#0a0a0c', '#a8acb4']
const BLOOD = '#4a0806'
const MUD = METAL_PALETTES.boue

// biome-ignore format: a drawing
const BODY: Profile = [
  [-0.085, 0.006], [-0.079, 0], [0.056, 0], [0.066, 0.007], [0.07, 0.048], [0.066, 0.074], [0.052, 0.083],
  [-0.066, 0.085], [-0.08, 0.081], [-0.085, 0.072],
]
// biome-ignore format: a drawing
const LENS: Profile = [
  [0.062, 0.023], [0.072, 0.0245], [0.074, 0.0255], [0.093, 0.0255], [0.095, 0.0238], [0.103, 0.0238],
  [0.105, 0.026], [0.118, 0.0275], [0.118, 0.0222], [0.111, 0.0205],
]
/**
 * Starts at the very point where EYECUP ends, -0.068 with radius 0.0112, so the two tubes meet
 * without a step. Change both together.
 */
const FINDER: Profile = [
  [-0.068, 0.0112],
  [-0.066, 0.0095],
  [0.002, 0.0095],
]
// biome-ignore format: a drawing
const EYECUP: Profile = [
  [-0.091, 0.0108], [-0.088, 0.0132], [-0.074, 0.0128], [-0.068, 0.0112],
]
const MICROPHONE: Profile = [
  [0.018, 0.0062],
  [0.06, 0.0062],
  [0.064, 0.0052],
]
/** Above the lens, where who is filmed sees it. */
const RECORDING_LAMP: Triple = [0.055, 0.09, 0.012]
/**
 * Pairs of position along the axis and radius. Placed at x = -0.085, the back of BODY, the button
 * has its base flush with the case and stands out to -0.0902.
 */
const RECORD_BUTTON: Profile = [
  [-0.0052, 0.0048],
  [-0.004, 0.0062],
  [0, 0.0062],
]
// biome-ignore format: a drawing
const STRAP: Triple[] = [
  [0.05, 0.074, 0.038], [0.036, 0.07, 0.046], [0.004, 0.054, 0.051], [-0.032, 0.033, 0.05],
  [-0.058, 0.018, 0.044], [-0.066, 0.014, 0.038],
]

export function buildCamcorder(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 8)
  const body = extrudeOutline(BODY, -0.037, 0.037, 0.006)
  const parts = [
    itemPart(body, { R: 'sideR', L: 'sideL', top: 'top', bot: 'bot', end: 'ends' }),
    ...optics(),
    ...fittings(),
  ]
  // The paint goes from the case outwards and the dirt comes last, since its blots lie over
  // finished paint and lettering.
  paintShell(atlas, body)
  paintOptics(atlas)
  paintFittings(atlas)
  paintDirt(atlas)
  const model = assembleItem("Kevin's Camcorder", [[parts, atlas]], { repos: 'debout', vue: [-12, -38, 0] })
  // This is the module's own array and not a copy, so every camcorder built shares it; a caller
  // that wants to move the point must clone it first.
  model.userData.lampe = RECORDING_LAMP
  return model
}

function optics(): ItemPart[] {
  // Shared by tube and eyecup to keep them on one axis. Each leaves its cap off at the end where
  // they join, and closes the other.
  const finder = { y: 0.1, z: -0.024 }
  return [
    itemPart(latheGeometry(LENS, { n: 12, y: 0.046, z: 0.003 }), { side: 'lens', front: 'glass' }),
    itemPart(chamferedSlab(-0.064, -0.018, 0.08, 0.093, -0.035, -0.013, 0.002), 'pad'),
    itemPart(latheGeometry(FINDER, { ...finder, caps: [false, true] }), 'vf'),
    itemPart(latheGeometry(EYECUP, { ...finder, caps: [true, false] }), { side: 'cup', back: 'eye' }),
  ]
}

function fittings(): ItemPart[] {
  // A pad sunk 0.002 into the flank at z = 0.037 and standing 0.004 proud of it. The two calls
  // below are placed so that the ends of STRAP, both at z = 0.038, finish inside a pad; move the
  // strap and the pads must follow.
  const anchor = (x: number, y: number) =>
    itemPart(chamferedSlab(x - 0.006, x + 0.006, y - 0.007, y + 0.007, 0.035, 0.041, 0.001), 'pad')
  return [
    itemPart(latheGeometry(MICROPHONE, { y: 0.0905, z: 0.012 }), 'mic'),
    itemPart(chamferedSlab(0.02, 0.05, 0.082, 0.088, 0.006, 0.018, 0.001), 'pad'),
    itemPart(bandAlongCurve(STRAP, 0.03, 0.007, [0, 1, 0.3], { k: 12 }), 'strap', 'z'),
    anchor(0.044, 0.07),
    anchor(-0.062, 0.016),
    itemPart(latheAlong(RECORD_BUTTON, { n: 10, axe: 'x', at: [-0.085, 0.064, 0.016] }), 'rec'),
    itemPart(chamferedSlab(-0.032, -0.01, 0.084, 0.0895, 0.016, 0.028, 0.0015), 'btn'),
    itemPart(chamferedSlab(-0.0905, -0.084, 0.03, 0.046, -0.02, -0.008, 0.001), 'btn'),
    itemPart(chamferedSlab(-0.03, -0.012, 0.004, 0.012, -0.04, -0.036, 0.001), 'btn'),
    itemPart(chamferedSlab(-0.1, -0.082, 0.006, 0.058, -0.03, 0.03, 0.003), 'batt'),
  ]
}

function paintShell(atlas: ItemAtlas, body: BufferGeometry): void {
  const map = bboxMapper(body)
  const shell = noiseRamp(BLACK, MID, valueNoise(81, 12), 3, 3)
  // The left side shows the body the other way round, so u is flipped before it becomes a
  // position. At u = 0.25 the right side reads x of about -0.046 and the left about 0.031, which
  // keeps the silver strip at the same place on the case.
  const flank = (mirrored: boolean) =>
    litTop(2, EDGE, (u, v, _col, row) => {
      if (row > 61) return DEEP
      const [x, y] = [map.x(mirrored ? 1 - u : u), map.y(v)]
      // The strip is bounded in model units. BODY is 0.085 high over 64 rows, about 0.0013 a row,
      // so a strip 0.002 high always catches at least one row; one much thinner could fall between
      // two.
      return y > 0.062 && y < 0.064 && x > -0.06 && x < 0.05 ? SILVER : shell(u, v)
    })
  atlas.paint('sideR', flank(false), 5)
  atlas.paint('sideL', flank(true), 5)
  atlas.lettres('sideR', 'VIDEO 8', 0.72, 0.13, { couleur: SILVER })
  atlas.lettres('sideR', 'AUTO FOCUS', 0.8, 0.25, small('#c8402c'))
  atlas.lettres('sideL', 'VIDEO 8', 0.3, 0.5, { couleur: SILVER, ech: 2 })
  atlas.cadre('sideL', DEEP, 0.2, 0.68, 0.62, 0.95)
  atlas.lettres('sideL', '8mm', 0.42, 0.82, small(SILVER))
  atlas.paint('top', (u, v, col) => (col < 2 || col > 125 ? EDGE : shell(u, v)), 5)
  atlas.lettres('top', 'W   T', 0.68, 0.72, small(SILVER))
  // The distance is taken in u and v, not in pixels, so the silver spot is an ellipse reaching
  // about 10 columns but only 2.5 rows from its centre.
  atlas.paint(
    'bot',
    (u, v) => (Math.hypot(u - 0.45, v - 0.5) < 0.08 ? SILVER : scaleRgb(shell(u, v), 0.85)),
    5,
  )
  atlas.paint('ends', litCorner(EDGE, shell), 5)
}

function paintOptics(atlas: ItemAtlas): void {
  const barrel: Painter = (u, _v, col, row) => {
    // Turns u back into a position along LENS, which runs from 0.062 to 0.118. The ribbed ring
    // between 0.074 and 0.093 and the wider highlight past 0.105 follow points of that profile, so
    // these numbers have to change with it.
    const x = 0.062 + 0.056 * u
    const focusRing = x > 0.074 && x < 0.093
    if (focusRing) return col % 2 ? DEEP : MID
    return row < (x > 0.105 ? 4 : 3) ? EDGE : BLACK
  }
  const glass: Painter = (u, v) => {
    const r = fromCentre(u, v)
    if (r > 0.78) return BLACK
    // An arc of a circle centred on (0.58, 0.58), with a radius between 0.175 and 0.245, cut to
    // the quarter where u and v are both below 0.56. The point (0.43, 0.43) gives 0.424 and is
    // lit; (0.5, 0.5) gives 0.226 and is not.
    const reflection = Math.abs(2 * Math.hypot(u - 0.58, v - 0.58) - 0.42) < 0.07 && u < 0.56 && v < 0.56
    if (reflection) return '#e0f0ff'
    return r < 0.2 ? '#3a2848' : mixRgb('#1c3a58', '#081018', 1.2 * r)
  }
  const eyepiece = discBands(0.42, 0.42, ['#9ab0c8', '#0a1418'], [0.08])
  atlas.paint('lens', barrel, 4)
  atlas.lettres('lens', '10x', 0.15, 0.5, small(SILVER))
  atlas.paint('glass', glass)
  atlas.paint('vf', rowBands([EDGE, MID], [3]), 5)
  atlas.paint('cup', ribbed(4, DEEP, '#202022'), 4)
  atlas.paint('eye', (u, v, col, row) => (fromCentre(u, v) < 0.6 ? eyepiece(u, v, col, row) : '#1a1a1c'))
}

function paintFittings(atlas: ItemAtlas): void {
  const [grille, tube] = [woven(2, EDGE, DEEP), rowBands([EDGE, MID], [3])]
  const webbing: Painter = (_u, _v, col, row) => {
    if (row < 3 || row > 28) return '#3a3a40'
    // Moving one column every four rows makes the dark threads slant: column 5 is dark in rows 4
    // to 7, column 4 in rows 8 to 11.
    return (col + Math.floor(row / 4)) % 6 === 0 ? '#121214' : '#26262b'
  }
  atlas.paint('mic', (u, v, col, row) => (u > 0.82 ? grille : tube)(u, v, col, row), 4)
  atlas.paint('strap', webbing, 5)
  atlas.lettres('strap', 'VIDEO', 0.5, 0.5, small('#8a8c94'))
  atlas.paint('rec', discBands(0.4, 0.4, ['#ff6a5a', '#c01a12'], [0.25]), 6)
  atlas.paint('btn', rowBands(['#5a5c64', '#2e2f34'], [3]), 5)
  atlas.paint('batt', (_u, _v, _col, row) => (row % 5 === 0 ? DEEP : row < 2 ? EDGE : '#24252a'), 5)
  atlas.paint('pad', rowBands([EDGE, MID], [2]), 5)
}

function paintDirt(atlas: ItemAtlas): void {
  const { r } = atlas
  for (const side of ['sideR', 'sideL']) {
    // Each blot takes three draws from r, in the order of the arguments: across, down, size.
    // Adding or reordering blots therefore changes all those that follow. Mud is kept to the foot
    // of the side, from 0.82 down, and the smaller blood spots to its middle.
    for (let k = 0; k < 6; k++)
      atlas.tache(side, 0.1 + 0.8 * r(), 0.82 + 0.15 * r(), 0.04 + 0.05 * r(), MUD, { alpha: 0.85 })
    for (let k = 0; k < 4; k++)
      atlas.tache(side, 0.2 + 0.6 * r(), 0.3 + 0.4 * r(), 0.01 + 0.02 * r(), BLOOD, { alpha: 0.9, n: 4 })
  }
  atlas.tache('bot', 0.5, 0.5, 0.25, MUD, { n: 12 })
  atlas.tache('top', 0.85, 0.4, 0.04, BLOOD, { n: 5 })
  atlas.tache('lens', 0.6, 0.85, 0.08, MUD, { n: 5 })
}
