// What is in and about a hearth: lining, fireback, ashes, andirons, logs, fire tools, a chamberstick, a shield.

import {
  type BufferGeometry,
  type Group,
  IcosahedronGeometry,
  type Material,
  PlaneGeometry,
  Shape,
  type Texture,
  TorusGeometry,
} from 'three'
import { saturate, TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'
import { fbm } from '../../../world/textures/tex'
import type { ModelInfo, Triple } from '../../../world/types'
import { displaceVertices } from '../../final'
import { lerpRgb } from '../../manoir-tex'
import {
  addCandle,
  beamBetween,
  type FurnitureBuilder,
  finishFurniture,
  FURNITURE_MATERIALS as M,
  type Place,
} from '../../meubles/kit'
import type { Pen } from '../../meubles/plume'
import { BACK, ball, drum, hoop, moveTo, QUARTER, SIDES, vec } from '../../meubles/solides'
import { addTurned, extrudeToRoom, salonHash } from '../kit'
import { coloured, grey, reliefCanvasTexture, textured, traceStar } from '../matieres'
import {
  ashesMaterial,
  burntHearthMaterial,
  charredLogMaterial,
  cinderMaterial,
  firewoodMaterial,
} from './suie'

/**
 * Supplies the pieces a hearth is put together from, for fireplaces that differ in size and style.
 * Most functions take a builder and a position and add their geometry straight to it, while a few
 * return a bare shape or geometry for the caller to place. Irregular pieces draw on the builder's
 * random numbers, so the order of calls affects the result. finishFireplace closes the work and
 * comes after the last piece has been added.
 */
const firebackMaterial = textured('contrecœur', firebackTexture, 0.7, { metalness: 0.4 })
const bristles = coloured('soies-noires', '#1a1612', 1)

/**
 * The fire's light is spread in last, so it replaces any light already in info. Callers choose
 * just its power; colour and position are common to the fireplaces.
 */
export function finishFireplace(b: FurnitureBuilder, info: ModelInfo, power: number): Group {
  return finishFurniture(b, 'cheminée', {
    ...info,
    light: { y: 0.6, z: -0.6, color: '#ff8a3a', power, kind: 'feu' },
  })
}

/** Stone that smoke has warmed and darkened. */
export function smoked(tone: number): Triple {
  // Green loses 3% and blue 6%, which warms the grey: a tone of 0.5 gives 0.5, 0.485, 0.47.
  return [tone, 0.97 * tone, 0.94 * tone]
}

export function lump(radius: number): BufferGeometry {
  // Without a detail argument this is the plain twenty-faced solid, whose flat facets suit coal.
  // Each call makes a new one, so callers may scale and move it in place.
  return new IcosahedronGeometry(radius)
}

/** Two cheeks at ±x that close in by `splay` over `depth`. */
export function addSplayedCheeks(
  b: FurnitureBuilder,
  thickness: number,
  h: number,
  x: number,
  splay: number,
  depth: number,
): void {
  // x is the middle of the cheek. With splay 0.16 over depth 0.87 the box is 0.885 long and turned
  // by 0.18 radians, so from x = 0.89 it runs from 0.97 in front to 0.81 at the back.
  for (const s of SIDES)
    b.box(thickness, h, Math.hypot(splay, depth), s * x, 0, -0.015, burntHearthMaterial(), {
      ry: Math.atan2(-splay * s, depth),
      dark: 0.5,
    })
}

export function addAshBed(b: FurnitureBuilder, w: number, d: number, [x, y, z]: Place, height: number): void {
  const bed = displaceVertices(new PlaneGeometry(w, d, 10, 6).rotateX(-QUARTER), p => {
    // A dome over the ellipse inscribed in the rectangle: 1 in the middle, 0.75 halfway to an edge
    // along an axis, and cut to 0 outside, where the corners would otherwise dip below the floor.
    // It also scales the roughness, so the rim stays flat.
    const heap = Math.max(0, 1 - ((2 * p.x) / w) ** 2 - ((2 * p.z) / d) ** 2)
    // its flat corners lie under the hearth's top, not in one plane with it
    p.y = heap * (height + 0.012 * (salonHash(p.x, 1, p.z) - 0.5)) - 0.004
  })
  b.add(bed.translate(x, y, z), ashesMaterial(), { dark: 0.8 })
  for (let k = 0; k < 9; k++) {
    // The square root spreads the lumps evenly over the area instead of crowding the centre, and
    // the factor 0.4 keeps their centres inside the heap, which ends at 0.5.
    const [angle, out] = [TAU * b.R(), 0.4 * Math.sqrt(b.R())]
    const at: Place = [
      x + Math.cos(angle) * w * out,
      y + 0.03 + 0.5 * height * (1 - out),
      z + Math.sin(angle) * d * out,
    ]
    b.add(moveTo(lump(0.018 + 0.025 * b.R()).scale(1, 0.6, 1), at), k % 3 ? M.coals() : cinderMaterial())
  }
}

export function addLog(
  b: FurnitureBuilder,
  from: Place,
  to: Place,
  r: number,
  mat: Material = charredLogMaterial(),
): void {
  const log = displaceVertices(beamBetween(from, to, r, r * (0.85 + 0.2 * b.R()), 7), p => {
    // Shifts a point by at most an eighth of the radius. The line after it reads the x changed
    // here, so swapping the two gives another shape.
    p.x += (salonHash(3 * p.x, 3 * p.y, 3 * p.z) - 0.5) * 0.25 * r
    p.y += (salonHash(p.y, p.z, p.x) - 0.5) * 0.2 * r
  })
  // Three repeats per unit of length keep the bark at one scale on short and long logs.
  b.add(log, mat, { dark: 0.6, uv: [1, 3 * vec(from).distanceTo(vec(to))] })
}

/** A log of a stack, from `front` back to the depth `back`, where it lies up to `skew` aside. */
export function addFirewood(
  b: FurnitureBuilder,
  [x, y, front]: Place,
  back: number,
  skew: number,
  r: number,
): void {
  // The random part is centred, so a skew of 0.06 puts the back end within 0.03 to either side of
  // x.
  addLog(b, [x, y, front], [x + skew * (b.R() - 0.5), y, back], r, firewoodMaterial())
}

/** Its post stands on (x, y, z); its bar runs back into the fire. */
export function addFireDog(
  b: FurnitureBuilder,
  [x, y, z]: Place,
  post: number,
  length: number,
  finial: Material,
): void {
  // biome-ignore format: a profile
  addTurned(b, [
    [0.03, 0], [0.045, 0.03], [0.022, 0.07], [0.02, 0.42 * post], [0.038, 0.5 * post], [0.018, 0.57 * post],
    [0.016, 0.9 * post], [0.028, 0.95 * post], [0.012, post],
  ], 8, [x, y + 0.05, z], M.iron())
  // The post ends at y + 0.05 + post; the ball's centre is 0.03 above that and its radius 0.042,
  // so it sits down over the tip.
  b.add(ball(0.042, [x, y + 0.08 + post, z]), finial)
  b.add(hoop(0.032, 0.008, 4, 10, [x, y + 0.05 + post / 2, z]), finial)
  for (const s of SIDES) {
    b.beam([x, y + 0.09, z], [x + 0.13 * s, y + 0.025, z - 0.07], 0.013, M.iron())
    b.add(
      new TorusGeometry(0.022, 0.008, 4, 8, 1.4 * Math.PI)
        .rotateY(QUARTER)
        .translate(x + 0.14 * s, y + 0.03, z - 0.08),
      M.iron(),
    )
  }
  // The bar's centre is 0.14 above y and its top 0.155: logs meant to rest on it need their axis
  // at that height plus their own radius.
  b.beam([x, y + 0.14, z + 0.02], [x, y + 0.14, z + length], 0.015, M.iron())
  b.beam([x, y + 0.14, z + length - 0.02], [x, y, z + length], 0.013, M.iron())
}

export function addFireToolStand(b: FurnitureBuilder, [x, y, z]: Place, k: number): void {
  const bar = y + 0.7 * k
  // The tools hang from the bar and end at y + 0.1k - 0.02. The shovel's blade reaches 0.05 lower
  // still, so k has to stay above 0.7 to keep it clear of the ground.
  const [neck, foot] = [bar - 0.14, bar - 0.02 - 0.6 * k]
  const iron = M.iron()
  // biome-ignore format: a profile
  addTurned(b, [[0.12 * k, 0], [0.12 * k, 0.015], [0.05 * k, 0.03], [0.016, 0.07]], 10, [x, y, z], iron)
  b.cyl(0.011, 0.011, 0.72 * k, 6, x, y + 0.05, z, iron)
  b.add(ball(0.024, [x, y + 0.79 * k, z], 6, 4), M.brass())
  b.beam([x - 0.09, bar, z], [x + 0.09, bar, z], 0.007, iron)
  b.beam([x, bar, z - 0.09], [x, bar, z + 0.09], 0.007, iron)
  // Adds what the tools share: a brass handle from neck to just under the bar, a ring, and a shaft
  // down to foot. The tongs pass false because their two legs replace the shaft.
  const hang = (tx: number, tz: number, shaft = true) => {
    // biome-ignore format: a profile
    addTurned(b, [[0.01, 0], [0.017, 0.025], [0.013, 0.08], [0.019, 0.1], [0.008, 0.12]], 6, [tx, neck, tz], M.brass())
    b.add(hoop(0.012, 0.004, 3, 6, [tx, bar - 0.005, tz], BACK), iron)
    if (shaft) b.cyl(0.006, 0.006, neck - foot, 4, tx, foot, tz, iron)
  }
  // poker, shovel, brush, tongs
  hang(x - 0.085, z)
  b.beam([x - 0.085, foot, z], [x - 0.035, foot + 0.04, z], 0.006, iron)
  b.beam([x - 0.085, foot, z], [x - 0.085, foot - 0.02, z], 0.006, iron)
  hang(x + 0.085, z)
  b.box(0.11, 0.15, 0.004, x + 0.085, foot - 0.05, z, iron, { rx: 0.08 })
  hang(x, z - 0.085)
  b.box(0.07, 0.1, 0.03, x, foot - 0.04, z - 0.085, bristles())
  hang(x, z + 0.085, false)
  for (const s of SIDES)
    b.beam([x + 0.008 * s, neck, z + 0.085], [x + 0.02 * s, foot + 0.02, z + 0.085], 0.006, iron)
}

export function addChamberstick(b: FurnitureBuilder, [x, y, z]: Place, h: number, lit: boolean): void {
  // biome-ignore format: a profile
  addTurned(b, [
    [0.075, 0], [0.075, 0.015], [0.02, 0.05], [0.014, 0.5 * h], [0.03, 0.55 * h], [0.013, 0.6 * h], [0.013, 0.92 * h],
    [0.06, 0.95 * h], [0.065, h],
  ], 8, [x, y, z], M.iron())
  // The candle starts inside the cup, and the 0.07h makes up the rest of it, so 0.2 shows above
  // the rim when lit and 0.26 when not.
  addCandle(b, x, y + 0.93 * h, z, (lit ? 0.2 : 0.26) + 0.07 * h, 0.026, lit)
  b.add(drum(0.026, 0.03, 6, [x + 0.018, y + h + 0.03, z - 0.012], UP, 0.03), M.wax(), { dark: 0.9 })
}

/**
 * Runs clockwise from the top left corner back to it, so the outline is closed. The side curves
 * use fixed heights of 0.06, -0.24 and -0.4 that don't scale: top - r must stay above 0.06 and the
 * point below -0.4. The rounded tip ends 0.011 above point, at -0.509 for -0.52.
 */
export function shieldOutline(half: number, top: number, point: number, r: number): Shape {
  return new Shape()
    .moveTo(r - half, top)
    .lineTo(half - r, top)
    .quadraticCurveTo(half, top, half, top - r)
    .lineTo(half, 0.06)
    .bezierCurveTo(half, -0.24, 0.6 * half, -0.4, 0.05, point + 0.03)
    .quadraticCurveTo(0, point - 0.008, -0.05, point + 0.03)
    .bezierCurveTo(-0.6 * half, -0.4, -half, -0.24, -half, 0.06)
    .lineTo(-half, top - r)
    .quadraticCurveTo(-half, top, r - half, top)
}

export function addFireback(b: FurnitureBuilder, w: number, h: number, at: Place): void {
  const outline = new Shape()
    .moveTo(-w / 2, 0)
    .lineTo(w / 2, 0)
    .lineTo(w / 2, 0.66 * h)
    .quadraticCurveTo(w / 2, 0.84 * h, 0.28 * w, 0.86 * h)
    .quadraticCurveTo(0.03, 0.88 * h, 0, h)
    .quadraticCurveTo(-0.03, 0.88 * h, -0.28 * w, 0.86 * h)
    .quadraticCurveTo(-w / 2, 0.84 * h, -w / 2, 0.66 * h)
  b.add(moveTo(extrudeToRoom(outline, 0.025, 0.008, [-w / 2, 0, w, h]), at), firebackMaterial(), {
    dark: 0.5,
  })
}

function firebackTexture(): Texture {
  const [tone, rust] = [fbm(7391, 6, 3), fbm(7392, 16, 2)]
  return reliefCanvasTexture('cheminée:contrecœur', 64, 56, castArms, (x, y, height, slope) => {
    // The divisors are the canvas size given above and must change with it.
    const [u, v] = [x / 64, y / 56]
    let c = lerpRgb([30, 28, 27], [62, 58, 54], 0.8 * height + 0.3 * tone(u, v))
    c = lerpRgb(c, slope > 0 ? [120, 112, 104] : [6, 5, 5], 0.55 * Math.abs(slope))
    if (rust(u, v) > 0.7) c = lerpRgb(c, [92, 48, 26], 0.5)
    // Darkens the upper rows, from a weight of 0.36 at the top to none at v = 0.6.
    return lerpRgb(c, [8, 7, 7], 0.5 * saturate(1.2 * (0.6 - v)))
  })
}

/**
 * Brighter greys stand higher: ground 80, shield 150, stars and chevron 210 and 220. The shield is
 * drawn before them, as it would paint them out.
 */
function castArms(pen: Pen): void {
  pen.fill(grey(80))
  pen.frame(grey(190), 2, 3, 3, pen.w - 6, pen.h - 4)
  pen.shape(grey(150), ctx => {
    ctx.moveTo(22, 12)
    ctx.lineTo(42, 12)
    ctx.lineTo(42, 26)
    ctx.quadraticCurveTo(42, 36, 32, 40)
    ctx.quadraticCurveTo(22, 36, 22, 26)
  })
  pen.line(grey(220), 3, [24, 31], [32, 21], [40, 31])
  for (const [x, y] of [
    [27, 16],
    [37, 16],
    [32, 35],
  ])
    pen.polygon(grey(210), ...traceStar(5, x, y, 2.4, 1))
  for (const s of SIDES) {
    for (const r of [6, 2]) pen.ring(grey(170), 1.5, 32 + 18 * s, 24, r)
    pen.bow(grey(170), 1.5, [32 + 12 * s, 30], [32 + 20 * s, 44], [32 + 10 * s, 46])
  }
  pen.text(grey(200), 'bold 8px serif', '1702', 32, 52)
}
