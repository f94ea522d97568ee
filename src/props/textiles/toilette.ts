// What was left on the commode's marble: a doily, brush, comb and hand mirror, perfumes, an open jewel box with
// its pearls, a photograph, and a candle that somebody has lit.

import {
  BoxGeometry,
  type BufferGeometry,
  CapsuleGeometry,
  CatmullRomCurve3,
  CircleGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  PlaneGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import type { Triple } from '../../world/types'
import { Brush, canvasTexture } from '../manoir-tex'
import {
  addCandle,
  FURNITURE_MATERIALS,
  type FurnitureBuilder,
  furnitureLathe,
  type LatheProfile,
} from '../meubles/kit'
import { laceTexture } from './etoffes'
import { polylineTube, roundedBlock } from './formes'
import {
  smoothMaterial,
  textileBrass,
  textileColorMaterial,
  textileGilt,
  textileGlass,
  textileMahogany,
  textileMaterial,
  textileSilver,
  textileVelvet,
} from './matieres'
import { addTextilePart as add } from './ombrage'

/**
 * The profiles are pairs of radius and height from the foot up. The last height of `body` is where
 * the stopper stands.
 */
interface Bottle {
  x: number
  z: number
  colour: string
  sides: number
  body: LatheProfile
  stopper?: LatheProfile
}

/**
 * Height of the marble's top. Several pieces below write their heights out in full (0.896, 0.9,
 * 0.902), so they have to be moved by hand if this changes.
 */
const MARBLE = 0.895
/** The shading of what lies flat, of the jewel box, and of what stands. */
const LYING = { y1: 1 }
const BOXED = { y1: 1.1 }
const STANDING = { y1: 1.2 }

// biome-ignore format: profiles
const BOTTLES: Record<string, Bottle> = {
  amber: {
    x: 0.22, z: -0.02, colour: '#8a4a10', sides: 6,
    body: [[0.001, 0], [0.026, 0], [0.028, 0.08], [0.012, 0.095], [0.008, 0.11]],
    stopper: [[0.01, 0], [0.02, 0.02], [0.022, 0.04], [0.001, 0.05]],
  },
  rose: {
    x: 0.31, z: -0.08, colour: '#a84a5a', sides: 12,
    body: [[0.001, 0], [0.025, 0.004], [0.035, 0.03], [0.03, 0.06], [0.009, 0.075], [0.007, 0.085]],
  },
  gold: {
    x: 0.15, z: -0.1, colour: '#c8b070', sides: 8,
    body: [[0.001, 0], [0.032, 0], [0.034, 0.03], [0.012, 0.042], [0.01, 0.05]],
    stopper: [[0.006, 0], [0.012, 0.01], [0.024, 0.03], [0.001, 0.045]],
  },
}
/** Out of the box, over its edge, and coiled on the marble. */
// biome-ignore format: a line
const NECKLACE: Triple[] = [
  [-0.39, 0.967, 0.02], [-0.37, 0.969, -0.055], [-0.36, 0.945, -0.066], [-0.35, 0.91, -0.075],
  [-0.32, 0.902, -0.12], [-0.26, 0.902, -0.13], [-0.24, 0.902, -0.09], [-0.28, 0.902, -0.075],
]
// biome-ignore format: a profile
const CHAMBERSTICK: LatheProfile = [
  [0.001, 0], [0.06, 0], [0.062, 0.008], [0.05, 0.012], [0.016, 0.014], [0.014, 0.05], [0.022, 0.055], [0.02, 0.062],
]

export function layToiletries(b: FurnitureBuilder): void {
  // Scaled while still upright, so the 0.56 becomes its depth: 0.36 m to each side, about 0.2 m to
  // front and back. It lies 1 mm above the marble so that the two surfaces don't flicker.
  const doily = new CircleGeometry(0.36, 28)
    .scale(1, 0.56, 1)
    .rotateX(-Math.PI / 2)
    .translate(-0.05, 0.896, -0.06)
  add(b, doily, textileMaterial('dentelle', laceTexture(), { alphaTest: 0.5, roughness: 0.9 }), LYING)
  hairbrush(b)
  comb(b)
  handMirror(b)
  addPerfumeBottle(b, BOTTLES.amber)
  addPerfumeBottle(b, BOTTLES.rose)
  // Belongs to the rose bottle, which has no stopper: its tube starts at that bottle's mouth.
  atomiser(b)
  addPerfumeBottle(b, BOTTLES.gold)
  jewelBox(b)
  pearls(b)
  photograph(b)
  chamberstick(b)
}

function hairbrush(b: FurnitureBuilder): void {
  // The parts are modelled round the origin and turned there before they are moved, which keeps
  // them together as one brush.
  const laid = (geo: BufferGeometry) => geo.rotateY(-0.6).translate(0, MARBLE, -0.09)
  const back = new SphereGeometry(0.05, 10, 5, 0, TAU, 0, Math.PI / 2)
    .scale(0.8, 0.28, 1.25)
    .translate(0, 0.012, 0)
  const bristles = roundedBlock(0.08, 0.012, 0.12, 0.005, 1).translate(0, 0.006, 0)
  // biome-ignore format: a line
  const handle = polylineTube([[0, 0.013, -0.06], [0.002, 0.015, -0.12], [0.006, 0.014, -0.17]], s => 0.012 - 0.003 * s, 6)
  add(b, laid(back), textileSilver(), LYING)
  add(b, laid(bristles), textileColorMaterial('soies', '#2a2420', { roughness: 1 }), LYING)
  add(b, laid(handle), textileSilver(), LYING)
}

function comb(b: FurnitureBuilder): void {
  const shell = textileColorMaterial('écaille', '#4a2a1a', { roughness: 0.3 })
  add(b, roundedBlock(0.16, 0.004, 0.03, 0.002, 1).rotateY(0.15).translate(-0.06, 0.898, -0.2), shell, LYING)
  for (let k = 0; k < 14; k++) {
    const tooth = new BoxGeometry(0.003, 0.003, 0.018).rotateY(0.15)
    add(b, tooth.translate(-0.12 + 0.009 * k, 0.898, -0.215 + 0.0013 * k), shell, LYING)
  }
}

function handMirror(b: FurnitureBuilder): void {
  // 1 cm thick and centred at 0.9, so its underside rests at 0.895, on the marble.
  add(b, new CylinderGeometry(0.055, 0.055, 0.01, 16).translate(-0.22, 0.9, -0.15), textileSilver(), LYING)
  // biome-ignore format: a line
  add(b, polylineTube([[-0.26, 0.9, -0.19], [-0.31, 0.901, -0.24]], 0.009, 6), textileSilver(), LYING)
}

/** Half full. */
function addPerfumeBottle(b: FurnitureBuilder, { x, z, colour, sides, body, stopper }: Bottle): void {
  const height = body.at(-1)![1]
  // The glass profile below half height, drawn in to 86% and raised 3 mm so that liquid and glass
  // don't share a surface. At least one point must lie below half height, since the next line
  // reads the last one.
  const wetted = body.filter(([, y]) => y < height / 2).map(([r, y]) => [0.86 * r, y + 0.003] as const)
  // Straight up to half height, then in to the axis as a level surface. Amber is 0.11 high: its
  // points at height 0 give radii up to 0.022 at 0.003, and the liquid closes at 0.055.
  const liquid: LatheProfile = [...wetted, [wetted.at(-1)![0], height / 2], [0.001, height / 2]]
  const perfume = textileColorMaterial(`parfum:${colour}`, colour, {
    roughness: 0.2,
    transparent: true,
    opacity: 0.85,
  })
  add(b, furnitureLathe(body, sides).translate(x, MARBLE, z), textileGlass('#c8d0c8', 0.35), STANDING)
  add(b, furnitureLathe(liquid, sides).translate(x, MARBLE, z), perfume, STANDING)
  if (!stopper) return
  const cut = furnitureLathe(stopper, 6).translate(x, MARBLE + height, z)
  // Neighbouring sides of the six meet at 60°, about 1.05 rad. That is over the crease of 0.4, so
  // the cut edges stay sharp.
  add(b, cut, textileGlass('#d8e0dc', 0.5), { ...STANDING, normals: 'smooth', crease: 0.4 })
}

/**
 * Placed in absolute coordinates: the tube leaves the rose bottle at 0.895 + 0.085 = 0.98 and the
 * tassel hangs from the foot of the bulb. Moving that bottle means moving all three.
 */
function atomiser(b: FurnitureBuilder): void {
  const bulb = new SphereGeometry(0.016, 8, 6).scale(1, 1.3, 1).translate(0.37, 0.955, -0.1)
  // biome-ignore format: a line
  const tube = polylineTube([[0.31, 0.98, -0.08], [0.34, 0.985, -0.09], [0.36, 0.97, -0.1]], 0.0025)
  // biome-ignore format: a line
  const tassel = polylineTube([[0.37, 0.935, -0.1], [0.375, 0.915, -0.11], [0.372, 0.899, -0.12]], s => 0.003 + 0.006 * s, 5)
  add(b, bulb, textileColorMaterial('poire', '#6a1a2a', { roughness: 0.5 }), STANDING)
  add(b, tube, textileColorMaterial('tube', '#3a1a1a'), STANDING)
  add(b, tassel, textileColorMaterial('gland', '#c89a3a', { roughness: 0.8 }), STANDING)
}

function jewelBox(b: FurnitureBuilder): void {
  const x = -0.36
  const wood = (geo: BufferGeometry) => add(b, geo, textileMahogany(), { ...BOXED, uvBox: 4 })
  const lining = (geo: BufferGeometry) => add(b, geo, textileVelvet('#7a1018'), BOXED)
  // Shifts the lid so that its back edge lies on the x axis, turns it there, then carries that
  // edge to the top of the box's back. Turning it last would swing it round the world's origin.
  // The front edge ends about 0.11 higher and 0.044 behind the hinge.
  const open = (geo: BufferGeometry, y: number) =>
    geo.translate(0, y, -0.06).rotateX(1.95).translate(x, 0.965, 0.06)
  wood(roundedBlock(0.17, 0.07, 0.12, 0.006, 1).translate(x, 0.93, 0))
  // Centred on the top of a solid block, so 1 mm of velvet shows above the wood.
  lining(new BoxGeometry(0.15, 0.002, 0.1).translate(x, 0.965, 0))
  wood(open(roundedBlock(0.17, 0.02, 0.12, 0.006, 1), 0.01))
  // Just under the closed lid, hence the negative height; once opened, this side looks forward and
  // up.
  lining(open(new BoxGeometry(0.15, 0.002, 0.1), -0.001))
  // The posts stand out 2 mm past the wood on the sides, front and back, and 2 mm above it.
  for (const dx of [-0.08, 0.08]) {
    for (const z of [-0.055, 0.055])
      add(b, new BoxGeometry(0.014, 0.072, 0.014).translate(x + dx, 0.931, z), textileBrass(), BOXED)
  }
}

function pearls(b: FurnitureBuilder): void {
  const nacre = textileColorMaterial('perle', '#e8e2d4', { roughness: 0.25 })
  // Points evenly spaced along the curve's length, 35 of them for 34 intervals; getPoints would
  // bunch the pearls where the knots are close.
  for (const { x, y, z } of new CatmullRomCurve3(
    NECKLACE.map(point => new Vector3(...point)),
  ).getSpacedPoints(34)) {
    // Smooth normals make a 20-faced solid pass for a round pearl. At a radius of 6.2 mm, those at
    // height 0.902 just clear the marble.
    add(b, new IcosahedronGeometry(0.0062).translate(x, y, z), nacre, { ...BOXED, normals: 'smooth' })
  }
}

function photograph(b: FurnitureBuilder): void {
  // Tilts about y = 0, so a part needs its foot there before it comes in. The top leans back,
  // towards +z.
  const leaning = (geo: BufferGeometry) => geo.rotateX(0.2).translate(-0.14, MARBLE, 0.06)
  const print = smoothMaterial('photo', {
    map: canvasTexture('textiles:portrait', 48, 64, commodePortraitPainter),
    roughness: 0.4,
  })
  add(b, leaning(roundedBlock(0.13, 0.17, 0.014, 0.004, 1).translate(0, 0.085, 0)), textileGilt(), STANDING)
  // A plane faces +z, so it is turned to look out at −z. It sits half a millimetre before the
  // frame's face at −0.007.
  add(b, leaning(new PlaneGeometry(0.096, 0.13).rotateY(Math.PI).translate(0, 0.087, -0.0075)), print, {
    y1: 1.4,
    dark: 0.9,
  })
  // Tilted against the frame's lean, so that its foot lands behind, at about z = 0.11 + 0.075 ·
  // sin 0.45 ≈ 0.143.
  add(
    b,
    roundedBlock(0.03, 0.15, 0.008, 0.002, 1).rotateX(-0.45).translate(-0.14, 0.961, 0.11),
    textileMahogany(),
    BOXED,
  )
}

/** Head and shoulders, in sepia. */
function commodePortraitPainter(ctx: Context2D, w: number, h: number): void {
  // Painted from back to front: backdrop, shoulders, face, then hair and features over it.
  const brush = new Brush(ctx, w, h)
  brush.glow(w / 2, 0.45 * h, 4, 0.7 * w, ['#c8a878', '#4a3420'])
  brush.oval('#2a1a10', w / 2, 0.92 * h, 0.42 * w, 0.3 * h)
  brush.oval('#b89a70', w / 2, 0.4 * h, 0.16 * w, 0.16 * h)
  brush.halfOval('#3a2416', 'upper', w / 2, 0.31 * h, 0.2 * w, 0.11 * h)
  for (const x of [0.3, 0.63]) brush.rect('#3a2416', x * w, 0.3 * h, 0.07 * w, 0.18 * h)
  for (const x of [0.42, 0.53]) brush.rect('#5a3a24', x * w, 0.38 * h, 0.05 * w, 2)
  brush.rect('#5a3a24', 0.47 * w, 0.49 * h, 0.08 * w, 1)
  brush.rect('#e8d8b8', 0.47 * w, 0.62 * h, 0.06 * w, 0.04 * h)
  // Has to come after the painting: white leaves the middle as it is, and the brown darkens the
  // edges.
  ctx.globalCompositeOperation = 'multiply'
  brush.glow(w / 2, h / 2, 0.3 * w, 0.75 * w, ['#ffffff', '#5a4a3a'])
}

function chamberstick(b: FurnitureBuilder): void {
  const [x, z] = [0.44, 0.02]
  const wax = (geo: BufferGeometry) => add(b, geo, FURNITURE_MATERIALS.wax(), STANDING)
  add(b, furnitureLathe(CHAMBERSTICK, 12).translate(x, MARBLE, z), textileBrass(), STANDING)
  // Stands upright just outside the dish; its lowest point, 0.917 − 0.022, touches the marble.
  add(
    b,
    new TorusGeometry(0.018, 0.004, 4, 10).rotateY(Math.PI / 2).translate(0.51, 0.917, z),
    textileBrass(),
    STANDING,
  )
  // Starts 2 mm below the holder's rim at 0.957, so no gap shows.
  addCandle(b, x, 0.955, z, 0.11, 0.013)
  for (let k = 0; k < 4; k++) {
    const angle = 1.7 * k + 0.4
    // Each run is 12 mm longer than the last and its centre 6 mm lower, so all of them start at
    // the same height: 1.035 + 0.015 + 0.004 = 1.054 for k = 0, and 1.017 + 0.033 + 0.004 for k =
    // 3.
    const run = new CapsuleGeometry(0.004, 0.03 + 0.012 * k, 2, 4)
    wax(run.translate(x + 0.013 * Math.cos(angle), 1.035 - 0.006 * k, z + 0.013 * Math.sin(angle)))
  }
  // A spilt pool, half a millimetre above the highest part of the dish's floor, 0.895 + 0.014.
  wax(new CircleGeometry(0.02, 8).rotateX(-Math.PI / 2).translate(0.46, 0.9095, 0.03))
}
