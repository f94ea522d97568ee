// The small pictures on vehicles: tyre treads, licence plates, the sheriff's star, stencilled words.

import { RepeatWrapping, type Texture } from 'three'
import { type Context2D, fillDisc, fillRect } from '../../shared/canvas'
import { rng } from '../../shared/random'
import { canvasTexture } from '../manoir-tex/cache'
import { QUARTER, range } from './formes'

export const STENCIL_WHITE = '#e4e2d6'

/** Centred on x, in the context's font. */
export function write(ctx: Context2D, colour: string, text: string, x: number, y: number): void {
  ctx.fillStyle = colour
  ctx.textAlign = 'center'
  ctx.fillText(text, x, y)
}

/** Sets the largest bold font from `size` down to six pixels in which the text fits. */
export function fitFont(ctx: Context2D, text: string, width: number, size: number, family: string): void {
  let pixels = size
  // The font is set before the text is measured, as `measureText` uses the current one. `pixels`
  // is then already one lower: after a font of 6 it is 5, and the loop ends whether the text fits
  // or not.
  do ctx.font = `bold ${pixels--}px ${family}`
  while (ctx.measureText(text).width > width && pixels > 5)
}

export function tiling(texture: Texture): Texture {
  texture.wrapS = texture.wrapT = RepeatWrapping
  return texture
}

/** Its width runs round the tyre. `grey` answers nothing where the rubber is plain. */
function tread(
  name: string,
  [w, h]: [number, number],
  rubber: () => number,
  grey: (x: number, band: number, row: number) => number | undefined,
): Texture {
  const texture = canvasTexture(`pneu:${name}`, w, h, ctx => {
    for (const y of range(h)) {
      for (const x of range(w)) {
        // Drawn for every pixel, even where the pattern covers it, so that a change of pattern
        // leaves the grain of the other pixels as it was.
        const plain = rubber()
        const v = grey(x, Math.floor(y / 4), y % 4) ?? plain
        fillRect(ctx, `rgb(${v},${v},${v + 2})`, x, y, 1, 1)
      }
    }
  })
  // Repeats round the tyre only; across it the edge pixels are held.
  texture.wrapS = RepeatWrapping
  return texture
}

export function jeepTreadTexture(): Texture {
  const random = rng(181)
  const rubber = () => Math.round(22 + 5 * random())
  return tread('jeep', [96, 24], rubber, (x, band, row) => {
    if (band === 1 || band === 4) return row === 1 && x % 6 < 3 && x % 18 < 9 ? 52 : 20
    if (band === 2 || band === 3) return (x + (row < 2 ? 0 : 3)) % 6 < 4 ? 36 : 7
  })
}

export function truckTreadTexture(): Texture {
  const random = rng(281)
  const rubber = () => Math.round(22 + 5 * random())
  return tread('camion', [96, 24], rubber, (x, band, row) => {
    if (band === 1 || band === 4) return row === 1 && x % 6 < 3 && x % 24 < 12 ? 52 : 20
    // The two middle bands slant opposite ways and meet in a chevron: from row 0 to row 3 the
    // shift goes from 0 to 3 in band 2 and from 3 to 0 in band 3. The period of 8 goes 12 times
    // into 96, so the pattern closes round the tyre.
    if (band === 2 || band === 3) return (x + (band === 2 ? row : 3 - row)) % 8 < 5 ? 38 : 6
  })
}

export function carTreadTexture(): Texture {
  const random = rng(311)
  const rubber = () => Math.floor(24 + 5 * random())
  return tread('voiture', [64, 16], rubber, (x, band) => {
    if (band === 1 || band === 2) return (x + 2 * (band - 1)) % 5 < 3 ? 40 : 10
  })
}

export function jeepPlateTexture(): Texture {
  return canvasTexture('jeep:plaque', 64, 32, ctx => {
    fillRect(ctx, '#d8d6cc', 0, 0, 64, 32)
    fillRect(ctx, '#2a3a8a', 0, 0, 64, 7)
    fillRect(ctx, '#2a3a8a', 0, 28, 64, 4)
    Object.assign(ctx, { font: 'bold 6px monospace', fillStyle: '#e8e8e8' }).fillText('QUÉBEC', 15, 6)
    Object.assign(ctx, { font: 'bold 15px monospace', fillStyle: '#1c2a6a' }).fillText('KZV 96K', 2, 24)
    // The mud is translucent and goes on last, so that it stains the number too.
    fillRect(ctx, 'rgba(90,60,30,0.5)', 0, 22, 64, 10)
  })
}

export function carPlateTexture(state: string, number: string, ground: string, ink: string, stateInk = ink) {
  return canvasTexture(`voiture:plaque:${state}:${number}`, 64, 32, ctx => {
    fillRect(ctx, ground, 0, 0, 64, 32)
    ctx.strokeStyle = ink
    // Half pixels centre the line, one wide by default, on whole pixels; on whole coordinates it
    // would blur over two.
    ctx.strokeRect(1.5, 1.5, 61, 29)
    ctx.font = 'bold 6px monospace'
    write(ctx, stateInk, state, 32, 8)
    ctx.font = 'bold 13px monospace'
    write(ctx, ink, number, 32, 23)
  })
}

export function starBadgeTexture(): Texture {
  return canvasTexture('jeep:étoile', 128, 128, ctx => {
    ctx.translate(64, 64)
    // Painted from the largest down, each disc covering the middle of the one before. What stays
    // is a light ring from 57 to 62, a dark band for the letters from 40 to 57, and a thin light
    // ring inside it.
    for (const [i, radius] of [62, 57, 40, 38].entries())
      fillDisc(ctx, i % 2 ? '#141518' : '#e8e4d8', 0, 0, radius)
    Object.assign(ctx, { font: 'bold 13px monospace', textBaseline: 'middle' })
    writeOnArc(ctx, 'SHERIFF', -1)
    writeOnArc(ctx, 'VODEZ IVADUV', 1)
    paintStar(ctx)
  })
}

/** `side` is −1 over the centre and 1 under it: both read upright, from left to right. */
function writeOnArc(ctx: Context2D, text: string, side: number): void {
  // Each letter gets 0.21 radians, so seven take 1.47. From 15 letters on the cap holds the arc
  // just short of a half turn, and the words above and below cannot meet.
  const span = Math.min(0.95 * Math.PI, 0.21 * text.length)
  for (const [k, letter] of [...text].entries()) {
    ctx.save()
    // Letters sit at the middle of equal shares of the arc. The first of seven over the centre
    // turns by −0.63, to the left, and the fourth by 0. Under the centre the sign flips, since
    // there a turn the other way leads left.
    ctx.rotate(-side * span * ((k + 0.5) / text.length - 0.5))
    write(ctx, '#e8e4d8', letter, 0, 48 * side)
    ctx.restore()
  }
}

function paintStar(ctx: Context2D): void {
  const corners = range(12).map((k): [number, number] => {
    const [angle, radius] = [-QUARTER + (k * Math.PI) / 6, k % 2 ? 15 : 33]
    return [radius * Math.cos(angle), radius * Math.sin(angle)]
  })
  Object.assign(ctx, { fillStyle: '#d4a838', strokeStyle: '#6a4a10', lineWidth: 2 })
  ctx.beginPath()
  // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is needed.
  for (const corner of corners) ctx.lineTo(...corner)
  ctx.closePath()
  ctx.fill()
  ctx.stroke()
  for (const k of range(6)) {
    fillDisc(ctx, '#d4a838', ...corners[2 * k], 4)
    ctx.stroke()
  }
  fillDisc(ctx, '#b08420', 0, 0, 9)
}

/** The aluminium of the pickup's tool box. */
export function treadPlateTexture(): Texture {
  const texture = canvasTexture('voiture:tôle striée', 32, 32, ctx => {
    fillRect(ctx, '#7a7e80', 0, 0, 32, 32)
    for (const row of range(4)) {
      for (const column of range(4)) {
        const x = 8 * column + 4 * (row % 2)
        fillRect(ctx, '#c8ccce', x, 8 * row + 1, 5, 2)
        fillRect(ctx, '#4a4e50', x, 8 * row + 3, 5, 1)
      }
    }
  })
  return tiling(texture)
}

/** Words sprayed through a stencil, on a clear ground; some of the paint has come off. */
export function stencilTextTexture(text: string, w = 64, h = 16, colour = STENCIL_WHITE): Texture {
  return canvasTexture(`pochoir:${text}:${w}:${h}:${colour}`, w, h, ctx => {
    fitFont(ctx, text, w - 4, h - 2, 'monospace')
    ctx.textBaseline = 'middle'
    write(ctx, colour, text, w / 2, h / 2 + 1)
    // At 64 by 16 this makes 82 passes, and some may hit the same pixel. The draws have no seed,
    // so the wear differs each time the picture is painted.
    for (let i = 0; i < 0.08 * w * h; i++)
      ctx.clearRect(Math.floor(w * Math.random()), Math.floor(h * Math.random()), 1, 1)
  })
}
