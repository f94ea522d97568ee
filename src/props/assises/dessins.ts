// What is drawn with a canvas's own calls: the room that lacquer and glass reflect, the piano's strings and
// name, the lamp's halo, the enamel of the vase.

import { EquirectangularReflectionMapping, type Texture } from 'three'
import { canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { Brush, type CanvasPainter, wander } from '../manoir-tex'

/**
 * Paints small canvases and turns them into textures that are kept for the life of the module. The
 * keyed pictures go through one cache, which runs a painter the first time its key is asked for;
 * the reflected room has a slot of its own because it is painted small, enlarged and given a
 * panorama mapping. Brush coordinates are canvas pixels with y running down, so places measured
 * upwards on a model have to be flipped.
 */
const { cos, floor, PI, sin } = Math

/** A ceiling lamp, two candles, a fire, a small flame: x, y, radius, colour. */
const REFLECTED_GLOWS = [
  [64, 5, 12, 'rgba(255,224,170,1)'],
  [86, 26, 4, 'rgba(255,206,130,1)'],
  [98, 26, 4, 'rgba(255,206,130,1)'],
  [112, 40, 10, 'rgba(210,96,30,0.7)'],
  [44, 28, 3, 'rgba(255,206,130,0.9)'],
] as const
const COBALT = '#2c4080'

/**
 * Callers share the stored texture itself, so changing its repeat or offset for one object would
 * change it for the others.
 */
const _textures = new Map<string, Texture>()
let _room: Texture | undefined

/** The first call with a key decides its size and its picture. */
export function seatingCanvasTexture(
  key: string,
  w: number,
  h: number,
  painter: CanvasPainter,
  { linear = false } = {},
): Texture {
  let texture = _textures.get(key)
  if (!texture) {
    const { canvas, ctx } = canvas2d(w, h)
    painter(ctx, w, h)
    texture = canvasTexture(canvas, { filter: linear ? 'smooth' : 'near', name: `assises:${key}` })
    texture.anisotropy = 4
    _textures.set(key, texture)
  }
  return texture
}

/** A dim panelled room with a window and lamps. */
export function paintedEnvMap(): Texture {
  if (!_room) {
    // The room is painted at half size and doubled without smoothing, so each pixel becomes a
    // crisp block of 2 × 2.
    const [small, { canvas, ctx }] = [canvas2d(128, 64), canvas2d(256, 128)]
    paintRoom(new Brush(small.ctx, 128, 64))
    ctx.imageSmoothingEnabled = false
    ctx.drawImage(small.canvas, 0, 0, 256, 128)
    _room = canvasTexture(canvas, { filter: 'smooth', name: 'assises:reflets' })
    // This mapping makes three.js read the picture by direction, as a panorama around the viewer,
    // and not by an object's own uv.
    _room.mapping = EquirectangularReflectionMapping
  }
  return _room
}

function paintRoom(brush: Brush): void {
  for (let y = 0; y < 64; y++) {
    const t = y / 64
    // Three bands run from top to bottom: a ceiling brightening from 6 to 15, a wall from 18 to
    // 24, and a floor darkening from 22 to about 7. Row 32 has t = 0.5 and level 22.8, hence
    // rgb(25,22,20), slightly warm.
    const level = t < 0.3 ? 6 + 30 * t : t < 0.56 ? 18 + 24 * (t - 0.3) : 22 - 34 * (t - 0.56)
    brush.rect(`rgb(${floor(1.12 * level)},${floor(level)},${floor(0.9 * level)})`, 0, y, 128, 1)
  }
  // The panel joints cover rows 20 to 35, the wall's band between t = 0.3 and 0.56.
  for (let x = 0; x < 128; x += 9) brush.rect('rgba(0,0,0,0.3)', x, 20, 1, 16)
  brush.rect('#4a5878', 20, 16, 14, 20)
  brush.rect('#10141e', 26, 16, 2, 20)
  brush.rect('#10141e', 20, 25, 14, 2)
  for (const [x, y, radius, colour] of REFLECTED_GLOWS) brush.glow(x, y, 0, radius, [colour, 'rgba(0,0,0,0)'])
}

/** Steel in the treble, copper slanting across the bass, and two rows of hitch pins. */
export function pianoStringsTexture(): Texture {
  return seatingCanvasTexture('cordes', 256, 256, (ctx, w, h) => {
    const brush = new Brush(ctx, w, h)
    for (let x = 3; x < 0.62 * w; x += 3) brush.rect('rgb(168,168,174)', x, 0, 1, h)
    // Each copper string ends 34 pixels further left at the top, so the first ones, starting near
    // 169, cross over the steel that stops before 159.
    for (let x = 0.66 * w; x < 253; x += 4) brush.line('rgb(178,112,58)', 1.4, [x, h], [x - 34, 0])
    for (let x = 3; x < 253; x += 2) {
      brush.rect('rgb(196,196,200)', x, 246, 1, 2)
      brush.rect('rgb(196,196,200)', x + 1, 251, 1, 2)
    }
  })
}

export function makerPlateTexture(): Texture {
  const painter: CanvasPainter = (ctx, w, h) => {
    new Brush(ctx, w, h).fill('#0c0a0a')
    ctx.fillStyle = '#c8a050'
    ctx.font = 'bold 10px serif'
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillText('BRAMWELL & SONS', w / 2, 9)
  }
  return seatingCanvasTexture('marque', 128, 16, painter, { linear: true })
}

export function lampHaloTexture(): Texture {
  const whites = [1, 0.4, 0].map(alpha => `rgba(255,255,255,${alpha})`)
  // The glow's radius is half the canvas, and it is fully transparent there, so the square's edge
  // does not show.
  const painter: CanvasPainter = (ctx, w, h) => new Brush(ctx, w, h).glow(16, 16, 0, 16, whites, [0, 0.45, 1])
  return seatingCanvasTexture('halo', 32, 32, painter, { linear: true })
}

/** The three are places along the vase's profile, from 0 to 1. */
export function enamelVaseTexture(belly: number, neck: number, foot: number): Texture {
  // The cache key ignores the three places: a second vase with another profile would get the first
  // one's picture unless it had its own key.
  return seatingCanvasTexture('vase', 256, 256, paintEnamelVase(belly, neck, foot), { linear: true })
}

function paintEnamelVase(belly: number, neck: number, foot: number): CanvasPainter {
  return (ctx, w, h) => {
    const brush = new Brush(ctx, w, h)
    // The fixed seed makes the specks and cracks the same on each run.
    paintGlaze(brush, rng(9381))
    for (const [place, line] of [
      [neck, 5],
      [foot, -6],
    ]) {
      // Places count up from the foot while canvas rows count down, hence 1 − place. Subtracting
      // 1.5 centres the band of 3 on its line.
      brush.rect(COBALT, 0, (1 - place) * h - 1.5, w, 3)
      // The thin line falls on the belly's side of both bands: 5 pixels below the neck's and 6
      // above the foot's.
      brush.rect(COBALT, 0, (1 - place) * h + line, w, 1)
    }
    // Half the width is the point opposite the seam, where the two edges of the picture meet on
    // the vase.
    paintMedallion(brush, w / 2, (1 - belly) * h)
  }
}

function paintGlaze(brush: Brush, g: Generator): void {
  brush.fill('#e6dfcd')
  for (let k = 0; k < 1400; k++) {
    const speck = `rgba(${g() < 0.5 ? '140,126,100' : '255,252,240'},${0.04 + 0.07 * g()})`
    brush.rect(speck, 256 * g(), 256 * g(), 1 + 3 * g(), 1 + g())
  }
  for (let k = 0; k < 40; k++)
    brush.line('rgba(110,96,74,0.16)', 0.6, ...wander(g, [256 * g(), 256 * g()], 4, 18))
}

function paintMedallion(brush: Brush, x: number, y: number): void {
  brush.ring(COBALT, 1.6, x, y, 13, 15)
  brush.ring(COBALT, 0.8, x, y, 16, 18)
  for (let k = 0; k < 6; k++) {
    // The first petal points straight up, and each oval is turned by its own angle so that its
    // long axis runs outwards.
    const a = (TAU * k) / 6 - PI / 2
    brush.oval('#3a54a0', x + 5.6 * cos(a), y + 6.4 * sin(a), 3.8, 2.1, a)
  }
  brush.oval('#c8a040', x, y, 2.2)
  for (let k = 0; k < 16; k++) {
    const a = (TAU * k) / 16
    brush.rect(COBALT, x + 20.5 * cos(a) - 0.8, y + 23 * sin(a) - 0.8, 1.6, 1.6)
  }
}
