// The key of the deacon's house: a brass barrel key with a trefoil bow, tied to a slice of wood with his name.

import type { BufferGeometry } from 'three'
import { DEGREES } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import {
  assembleItem,
  bboxMapper,
  ellipsePoints,
  extrudeOutline,
  ItemAtlas,
  itemPart,
  keyShaftParts,
  METAL_PALETTES,
  noiseRamp,
  paintBrassShaft,
  partMatrix,
  polarPoints,
  rgba,
  ribbed,
  ringPoint,
  rowBands,
  type Shaft,
  stringLoop,
  tones,
  transformParts,
  valueNoise,
  woven,
} from '../kit'
import type { InventoryItemModel, Noise, Painter } from '../types'

const REGIONS = {
  bow: [0, 0, 48, 48],
  bowDos: [48, 0, 48, 48],
  chant: [96, 0, 32, 16],
  tige: [96, 16, 32, 16],
  panneton: [96, 32, 32, 16],
  bois: [0, 48, 48, 48],
  boisDos: [48, 48, 48, 48],
  boisChant: [96, 48, 32, 16],
  ficelle: [96, 64, 16, 8],
  creux: [112, 64, 16, 8],
} as const

const { laiton } = METAL_PALETTES
const WOOD = { dark: '#6a4a2a', mid: '#9a7448', light: '#c09a68' }
/**
 * The radius swings between 0.0115 at the tips and 0.0069 in the hollows. Subtracting Math.PI
 * inside the cosine puts one lobe at 180 degrees, pointing away from the shaft, with the others at
 * 60 degrees either side of +x.
 */
const TREFOIL = polarPoints(-0.0125, 0, 30, angle => 0.0115 * (0.8 + 0.2 * Math.cos(3 * (angle - Math.PI))))
/**
 * The reg entry sends one part of the shaft to the creux region, which paintKey fills with a
 * single near-black colour. The name has to match the one in REGIONS.
 */
const SHAFT: Shaft = {
  colliers: [
    [0.004, 0.0038],
    [0.01, 0.0034],
  ],
  bw: 0.0105,
  bh: 0.0098,
  ep: 0.0028,
  encoches: [
    [0.3, 0.45, 0.0034],
    [0.65, 0.8, 0.0052],
  ],
  bout: 0.0006,
  creuse: 0.0015,
  reg: { creux: 'creux' },
}
const FOB = ellipsePoints(0, 0, 0.0155, 16)
/**
 * The centre's 0.0105 is repeated in the stringLoop call, where ringPoint carries it through
 * FOB_TURN and FOB_AT to find the hole in the finished key, at about (-0.0331, -0.0094). Change
 * both together or the string misses the hole.
 */
const FOB_HOLE = ellipsePoints(0.0105, 0, 0.0021, 8)
const FOB_AT: Point = [-0.043, -0.013]
const FOB_TURN = 20 * DEGREES

export function buildDeaconsHouseKey(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 88)
  const noise = valueNoise(88, 6)
  const bow = extrudeOutline(TREFOIL, -0.0016, 0.0016, 0.0005, [ellipsePoints(-0.0137, 0, 0.0048, 12)])
  const fob = extrudeOutline(FOB, -0.0021, 0.0021, 0.0007, [FOB_HOLE])
  const parts = [
    itemPart(bow, { R: 'bow', L: 'bowDos', side: 'chant' }),
    ...keyShaftParts(-0.0028, 0.05, 0.0028, SHAFT),
    ...transformParts(
      [itemPart(fob, { R: 'bois', L: 'boisDos', side: 'boisChant' })],
      partMatrix(FOB_TURN, ...FOB_AT, -0.0009),
    ),
    ...stringLoop(
      [-0.017, -0.001, 0.0003],
      [...ringPoint(FOB_AT, 0.0105, FOB_TURN), 0.0012],
      0.00055,
      'ficelle',
      { mou: 0.0025 },
    ),
  ]
  // Both painters measure a geometry's bounding box, so they run before assembleItem, which
  // applies each part's matrix to its geometry in place. transformParts only stores the matrix,
  // and the fob is therefore still centred on its own origin here, matching FOB and FOB_HOLE.
  paintKey(atlas, noise, bow)
  paintFob(atlas, noise, fob)
  atlas.paint('ficelle', woven(3, '#5a4a38', '#9a8466'), 3)
  return assembleItem("Deacon's House Key", [[parts, atlas]], { vue: [-40, 0, 6] })
}

function paintKey(atlas: ItemAtlas, noise: Noise, bow: BufferGeometry): void {
  const map = bboxMapper(bow)
  atlas.paint('bow', (u, v) => tones(laiton.mid, laiton.light, 0.3 + 0.5 * noise(3 * u, 3 * v), 3), 5)
  atlas.outline('bow', map, TREFOIL, rgba(laiton.hi))
  // The hole is cut at radius 0.0048 but outlined at 0.0055, so that the dark line falls on the
  // metal around it and not over the opening.
  atlas.outline('bow', map, ellipsePoints(-0.0137, 0, 0.0055, 12), rgba(laiton.dark))
  atlas.paint('bowDos', noiseRamp(laiton.dark, laiton.mid, noise, 3, 3), 5)
  atlas.paint('chant', rowBands([laiton.light, laiton.dark], [4]), 4)
  paintBrassShaft(atlas)
  atlas.paint('creux', '#120c04')
}

function paintFob(atlas: ItemAtlas, noise: Noise, fob: BufferGeometry): void {
  const map = bboxMapper(fob)
  const pale = noiseRamp(WOOD.mid, WOOD.light, noise, 3, 2)
  // The rings are centred at x = -0.03, outside the fob's radius of 0.0155, so only arcs cross the
  // wood. The factor 900 repeats them every 2π / 900, about 0.007, and the 1.4 squeezes them in y.
  // Noise shifts the phase to make them waver. A sine above 0.6 holds for roughly 30 % of each
  // cycle, which keeps the dark lines narrower than the pale wood between them.
  const growthRings: Painter = (u, v) => {
    const year = 900 * Math.hypot(map.x(u) + 0.03, 1.4 * map.y(v)) + 3 * noise(4 * u, 4 * v)
    return Math.sin(year) > 0.6 ? WOOD.mid : pale(u, v)
  }
  atlas.paint('bois', growthRings, 5)
  // Outlines and lettering follow the grain, since painting the region afterwards would cover
  // them.
  atlas.outline('bois', map, FOB, WOOD.dark, 2)
  atlas.outline('bois', map, FOB_HOLE, WOOD.dark)
  atlas.ecrire('bois', 'Pike', 0.4, 0.5, {
    px: 17,
    police: 'serif',
    gras: true,
    italique: true,
    couleur: '#2e2824',
    seuil: 0.4,
  })
  atlas.paint('boisDos', (u, v) => tones(WOOD.dark, WOOD.mid, noise(5 * u, 2 * v), 3), 5)
  atlas.paint('boisChant', ribbed(5, WOOD.dark, WOOD.mid), 4)
}
