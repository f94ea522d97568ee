// An item's one small texture, with what papers and labels need: lettering, handwriting, stains, scratches.
// Everything draws from the atlas's generator, so the order of the painting is part of the picture.

import { MeshLambertMaterial } from 'three'
import { RegionAtlas } from '../../../shared/atlas'
import { canvas2d } from '../../../shared/canvas'
import { TAU } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import type { Colour, Painter, Rgb } from '../types'
import { hexRgb, mixRgb, rgba } from './colours'
import { type FontSize, glyphRows } from './fonts'
import { fillBox, strokeBox, strokeLine } from './pen'

/** Room around the region on the canvas that system fonts are first written on. */
const MARGIN = 32

/** Handwriting is laid out for a narrow serif; some systems answer "serif" with a face that overruns a key's tag. */
const NARROW_SERIF = '"Times New Roman", "Liberation Serif", "Nimbus Roman", Times, serif'

type Align = 'left' | 'center' | 'right'

interface SystemText {
  px?: number
  police?: string
  gras?: boolean
  italique?: boolean
  couleur?: string
  align?: Align
  /** Stretch along the line. */
  sx?: number
  rot?: number
  /** The coverage from which a pixel is ink. */
  seuil?: number
  alpha?: number
}

export interface PixelText {
  police?: FontSize
  couleur?: Colour
  align?: Align
  /** Pixels for one of the font's. */
  ech?: number
  /** Blank columns between glyphs. */
  espace?: number
  rot?: number
  alpha?: number
  gras?: boolean
}

interface ArcText extends PixelText {
  /** Radians from one character to the next. */
  pas?: number
  /** Reads upright along the bottom of the ring. */
  bas?: boolean
}

interface Lines {
  u0?: number
  u1?: number
  v0?: number
  v1?: number
  pas?: number
  couleur?: Colour
  alpha?: number
  /** Handwritten, not typed. */
  main?: boolean
  /** Split into words. */
  mots?: boolean
  epais?: number
  /** How much longer than 0.3 of the others the last line may be. */
  fin?: number
}

/** Options for a text in the 3 × 5 font. */
export function small(couleur: Colour, more: ArcText = {}): ArcText {
  return { police: 3, couleur, ...more }
}

export class ItemAtlas extends RegionAtlas {
  /** Fills a region; `noise` jitters each pixel's brightness by up to that much. */
  override paint(name: string, colour: Painter | Colour, noise = 0): void {
    const painter = typeof colour === 'function' ? colour : () => colour
    super.paint(name, (u, v, col, row) => hexRgb(painter(u, v, col, row)), noise)
  }

  /** Repaints the pixels for which `touch` answers with a colour. */
  retouche(
    name: string,
    touch: (c: Rgb, u: number, v: number, col: number, row: number) => Colour | null,
  ): void {
    const [x, y, w, h] = this.rect(name)
    const image = this.g.getImageData(x, y, w, h)
    const { data } = image
    for (let row = 0, at = 0; row < h; row++) {
      for (let col = 0; col < w; col++, at += 4) {
        const old: Rgb = [data[at], data[at + 1], data[at + 2]]
        const colour = touch(old, col / Math.max(1, w - 1), row / Math.max(1, h - 1), col, row)
        if (colour) data.set(hexRgb(colour), at)
      }
    }
    this.g.putImageData(image, x, y)
  }

  /** Text in one of the system's fonts, cut to hard pixels. */
  ecrire(name: string, text: string, fu: number, fv: number, options: SystemText = {}): void {
    const { px = 8, police = 'sans-serif', gras, italique, couleur = '#000', align = 'center' } = options
    const { sx = 1, rot = 0, seuil = 0.45, alpha = 1 } = options
    const [, , w, h] = this.rect(name)
    const { ctx } = canvas2d(Math.ceil(2 * (w + MARGIN)), Math.ceil(2 * (h + MARGIN)))
    ctx.font = `${italique ? 'italic ' : ''}${gras ? 'bold ' : ''}${px}px ${police === 'serif' ? NARROW_SERIF : police}`
    ctx.textAlign = align
    ctx.textBaseline = 'middle'
    ctx.fillStyle = '#fff'
    ctx.translate(MARGIN + fu * (w - 1) + 0.5, MARGIN + fv * (h - 1) + 0.5)
    ctx.rotate(rot)
    ctx.scale(sx, 1)
    ctx.fillText(text, 0, 0)
    const { data } = ctx.getImageData(MARGIN, MARGIN, w, h)
    const ink = couleur.length === 7 ? couleur : '#000000'
    this.retouche(name, (c, _u, _v, col, row) =>
      data[(row * w + col) * 4 + 3] / 255 >= seuil ? mixRgb(c, ink, alpha) : null,
    )
  }

  /** Text in a pixel font, sampled without smoothing however it is turned or scaled. */
  lettres(name: string, text: string, fu: number, fv: number, options: PixelText = {}): void {
    const { couleur = '#000000', align = 'center', ech = 1, rot = 0, alpha = 1 } = options
    const { width, height, lit } = typeset(text, options)
    const [x, y, w, h] = this.rect(name)
    const [anchorX, anchorY] = [fu * (w - 1), fv * (h - 1)]
    const left = align === 'left' ? 0 : align === 'right' ? -width : -width / 2
    const [cos, sin] = [Math.cos(rot), Math.sin(rot)]
    const reach = Math.ceil(Math.hypot(width + 2, height + 2) * ech)
    const [col0, col1] = [Math.max(0, Math.floor(anchorX - reach)), Math.min(w, anchorX + reach + 1)]
    const [row0, row1] = [Math.max(0, Math.floor(anchorY - reach)), Math.min(h, anchorY + reach + 1)]
    const image = this.g.getImageData(x, y, w, h)
    const { data } = image
    for (let row = row0; row < row1; row++) {
      for (let col = col0; col < col1; col++) {
        const dx = col + 0.5 - anchorX
        const dy = row + 0.5 - anchorY
        if (!lit((dx * cos + dy * sin) / ech - left, (dy * cos - dx * sin) / ech + height / 2)) continue
        const at = (row * w + col) * 4
        data.set(mixRgb([data[at], data[at + 1], data[at + 2]], couleur, alpha), at)
      }
    }
    this.g.putImageData(image, x, y)
  }

  /** Text on a circle of `radius` pixels; angle 0 is the top, and it grows clockwise. */
  arc(
    name: string,
    text: string,
    fu: number,
    fv: number,
    radius: number,
    angle: number,
    options: ArcText = {},
  ): void {
    const { pas = 0.3, bas = false } = options
    const [, , w, h] = this.rect(name)
    const characters = [...text]
    characters.forEach((character, k) => {
      const offset = (k - (characters.length - 1) / 2) * pas
      const a = bas ? angle - offset : angle + offset
      const u = fu + (radius * Math.sin(a)) / Math.max(1, w - 1)
      const v = fv - (radius * Math.cos(a)) / Math.max(1, h - 1)
      this.lettres(name, character, u, v, { ...options, rot: bas ? a - Math.PI : a })
    })
  }

  /** Lines of writing too small to be read. */
  lignes(name: string, options: Lines = {}): void {
    const { u0 = 0.1, u1 = 0.9, v0 = 0.1, v1 = 0.9, pas = 0.06, couleur = '#302820', alpha = 0.85 } = options
    const { main = true, mots = true, epais = 1, fin = 0.6 } = options
    const { r } = this
    const span = u1 - u0
    this.draw(name, (g, X, Y, w) => {
      g.fillStyle = rgba(couleur)
      g.globalAlpha = alpha
      for (let v = v0, n = 0; v <= v1 + 1e-6; v += pas, n++) {
        const end = v + pas > v1 + 1e-6 ? u0 + span * (0.3 + r() * fin) : u1 - r() * 0.08 * span
        for (let u = u0 + (main && n === 0 ? 0.06 : 0); u < end; ) {
          const wordEnd = mots ? Math.min(end, u + (0.04 + r() * 0.12) * span) : end
          for (let col = Math.round(X(u)); col < Math.round(X(wordEnd)); col++) {
            const wobble = main ? Math.round(Math.sin(col * 1.7 + n) * 0.6 + (r() - 0.5) * 0.9) : 0
            g.fillRect(col, Math.round(Y(v)) + wobble, 1, epais + (main && r() < 0.25 ? 1 : 0))
          }
          u = wordEnd + (0.012 + r() * 0.02) * span * (w <= 60 ? 2 : 1)
        }
      }
    })
  }

  /** A stain of `n` blobs, or the open ring that a cup leaves. `radius` is a fraction of the region's width. */
  tache(
    name: string,
    fu: number,
    fv: number,
    radius: number,
    colour: Colour,
    { n = 7, alpha = 0.75, anneau = false } = {},
  ): void {
    const { r } = this
    this.draw(name, (g, X, Y, w) => {
      const R = radius * w
      g.fillStyle = g.strokeStyle = rgba(colour)
      g.globalAlpha = alpha
      if (anneau) {
        g.lineWidth = Math.max(1, 0.12 * R)
        g.beginPath()
        g.ellipse(X(fu), Y(fv), R, 0.92 * R, r() * 3, 0.3, TAU - 0.2)
        g.stroke()
        return
      }
      for (let k = 0; k < n; k++) {
        const [direction, distance, size] = [r() * TAU, r() * 0.8 * R, R * (0.25 + r() * 0.6)]
        const x = Math.round(X(fu) + Math.cos(direction) * distance)
        const y = Math.round(Y(fv) + Math.sin(direction) * distance)
        g.beginPath()
        g.ellipse(x, y, size, size * (0.6 + r() * 0.5), r() * 3, 0, TAU)
        g.fill()
      }
    })
  }

  rayures(name: string, count: number, colour: Colour, { alpha = 0.5, long = 0.25 } = {}): void {
    const { r } = this
    this.draw(name, (g, X, Y, w, h) => {
      g.globalAlpha = alpha
      for (let k = 0; k < count; k++) {
        const [x, y, direction] = [Math.round(X(r())), Math.round(Y(r())), r() * Math.PI]
        const length = (0.3 + r()) * long * Math.max(w, h)
        const end: Point = [
          Math.round(x + Math.cos(direction) * length),
          Math.round(y + Math.sin(direction) * length),
        ]
        strokeLine(g, colour, 1, [[x, y], end])
      }
    })
  }

  /** A stroke through points given as fractions of the region. */
  trait(name: string, colour: Colour, width: number, ...points: Point[]): void {
    this.draw(name, (g, X, Y) =>
      strokeLine(
        g,
        colour,
        width,
        points.map(([u, v]) => [X(u), Y(v)]),
      ),
    )
  }

  /** A ruled line, one whole pixel high. */
  filet(name: string, colour: Colour, u0: number, u1: number, v: number): void {
    const { round } = Math
    this.draw(name, (g, X, Y) => fillBox(g, colour, round(X(u0)), round(Y(v)), round(X(u1) - X(u0)), 1))
  }

  /** A frame on whole pixels, moved `shift` pixels down and to the right. */
  cadre(name: string, colour: Colour, u0: number, v0: number, u1: number, v1: number, shift = 0): void {
    const { round } = Math
    this.draw(name, (g, X, Y) => {
      const [x, y] = [round(X(u0)) + 0.5 + shift, round(Y(v0)) + 0.5 + shift]
      strokeBox(g, colour, 1, x, y, round(X(u1) - X(u0)), round(Y(v1) - Y(v0)))
    })
  }

  /** A new material with a new texture: ask for it once all is painted. */
  material(): MeshLambertMaterial {
    return new MeshLambertMaterial({ map: this.texture(), flatShading: true })
  }
}

/** A text's box in font pixels, and whether a point of it is ink. */
function typeset(text: string, { police = 5, espace = 1, gras = false }: PixelText) {
  const glyphs = [...text].map(character => glyphRows(police, character))
  const pitch = police + espace
  const lit = (x: number, y: number) => {
    const n = Math.floor(x / pitch)
    if (n < 0 || n >= glyphs.length || y < 0) return false
    const row = glyphs[n][Math.floor(y)]
    const col = Math.floor(x - n * pitch)
    return row !== undefined && (row[col] || (gras && col >= 1 && row[col - 1]))
  }
  return { width: pitch * glyphs.length - espace, height: glyphs[0]?.length ?? 0, lit }
}
