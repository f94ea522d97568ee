// The sheets that lie on desks and the pages of open books. A kind and a number always paint the same one.

import { DoubleSide, type Material, PlaneGeometry, type Texture } from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import type { Rgb } from '../../world/textures/tex'
import { displaceVertices } from '../final'
import { Brush, type Dot } from '../manoir-tex'
import { seatingCanvasTexture } from './dessins'
import { PAPER_INK, paintPaperGround, paintStaff, scribbleDigits, scribbleLine, typeLine } from './ecritures'
import { layFlat } from './formes'
import { addSeatingPart as add, type SeatingBuilder } from './kit'
import { facetedStuff } from './matieres'

/**
 * Paints sheets of paper on small canvases and lays them as gently curled planes. addPaperSheet
 * asks paperMaterial for a kind and a number; that leads to paperTexture, which picks a ground and
 * a painter from SHEETS, paints the ground and then lets the painter write on it, both drawing
 * from one seeded generator. The painters use fixed pixel positions that fit a canvas of 128 by
 * 176.
 */
const { cos, floor, min, PI, sin } = Math

export type PaperKind = 'lettre' | 'notes' | 'registre' | 'partition' | 'page'

type SheetPainter = (brush: Brush, g: Generator, n: number) => void

const SHEETS: Record<PaperKind, { ground: Rgb; paint: SheetPainter }> = {
  lettre: { ground: [216, 202, 170], paint: paintLetter },
  notes: { ground: [216, 202, 170], paint: paintNotes },
  registre: { ground: [216, 202, 170], paint: paintLedger },
  partition: { ground: [226, 218, 194], paint: paintScore },
  page: { ground: [222, 210, 180], paint: paintPage },
}
/**
 * Serves a kind that gets past the type at run time: the letter's ground under a printed page.
 */
const UNKNOWN_SHEET = { ...SHEETS.lettre, paint: paintPage }
const ENGRAVED = 'rgba(28,24,20,0.9)'
const PRINTED = 'rgba(30,26,22,0.9)'

function paperTexture(kind: PaperKind, n = 0): Texture {
  return seatingCanvasTexture(`papier:${kind}:${n}`, 128, 176, (ctx, w, h) => {
    const { ground, paint } = SHEETS[kind] ?? UNKNOWN_SHEET
    // The seed comes from the number and the kind's first letter: 'lettre' with n = 0 gives 9100 +
    // 3 × 108 = 9424. 'partition' and 'page' share a seed, but their painters differ.
    const g = rng(9100 + 37 * n + 3 * kind.charCodeAt(0))
    paintPaperGround(ctx, w, h, g, ground)
    paint(new Brush(ctx, w, h), g, n)
  })
}

export function paperMaterial(kind: PaperKind, n = 0): Material {
  return facetedStuff(`papier:${kind}:${n}`, paperTexture(kind, n), 0.9, { side: DoubleSide })
}

/** Its corners curl up. Unturned, it reads from −z. */
/** Of sheets that lie a hair apart: they would curl through each other. */
export const PILED = { curl: 8e-4 }

export function addPaperSheet(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  turn: number,
  kind: PaperKind,
  n = 0,
  { curl = 0.006 } = {},
): void {
  // The lift is full at the corners, where both ratios are ±1, and zero along both middle lines.
  // It is made in the plane's own z, so it must come before the sheet is laid flat.
  const sheet = displaceVertices(new PlaneGeometry(0.21, 0.28, 3, 4), p =>
    p.setZ(curl * ((p.x / 0.105) * (p.y / 0.14)) ** 2),
  )
  layFlat(sheet).rotateY(PI + turn)
  add(b, sheet.translate(x, y, z), paperMaterial(kind, n), { two: true, dark: 0.85 })
}

export function jarLabelTexture(): Texture {
  return seatingCanvasTexture('étiquette', 32, 24, (ctx, w, h) => {
    const g = rng(9351)
    paintPaperGround(ctx, w, h, g, [214, 200, 160])
    ctx.strokeStyle = 'rgba(90,30,20,0.8)'
    ctx.strokeRect(1.5, 1.5, 29, 21)
    ctx.fillStyle = 'rgba(90,30,20,0.9)'
    ctx.fillRect(8, 6, 16, 2)
    typeLine(ctx, g, 6, 26, 12)
    typeLine(ctx, g, 9, 23, 16)
  })
}

function paintLetter(brush: Brush, g: Generator): void {
  const { ctx } = brush
  scribbleLine(ctx, g, 78, 116, 14, 2)
  scribbleLine(ctx, g, 12, 46, 27, 2.3)
  let y = 37
  // Both loops watch y, so no line of text starts at 150 or below it, however long the paragraphs
  // are drawn. Five paragraphs of two lines end at 37 + 60 + 10 = 107; the signature follows from
  // wherever y stopped.
  for (let paragraph = 0; paragraph < 5 && y < 150; paragraph++, y += 2) {
    const lines = 2 + floor(4 * g())
    for (let k = 0; k < lines && y < 150; k++, y += 6)
      scribbleLine(ctx, g, k ? 10 : 18, k === lines - 1 ? 50 + 60 * g() : 118, y, 2.1)
  }
  // the signature, and the same pen's flourish under it
  scribbleLine(ctx, g, 64, 110, min(166, y + 7), 2.7)
  // Sets no stroke style of its own: the curve takes what the context holds after the signature,
  // so it must follow it.
  ctx.beginPath()
  ctx.moveTo(60, min(169, y + 10))
  ctx.bezierCurveTo(80, y + 15, 100, y + 5, 118, y + 11)
  ctx.stroke()
  if (g() < 0.7) brush.oval('rgba(20,12,8,0.85)', 20 + 80 * g(), 60 + 70 * g(), 2.5, 1.8, g())
}

function paintNotes(brush: Brush, g: Generator): void {
  const { ctx } = brush
  scribbleLine(ctx, g, 14, 72, 16, 2.7)
  brush.rect(PAPER_INK, 13, 18, 60, 1)
  for (let y = 28; y < 168; y += 6) {
    // Rows 70 to 100 end at x = 70, clear of the drawing, a circle of radius 15 around (92, 86)
    // that starts at x = 77.
    const besideSketch = y >= 70 && y <= 100
    if (besideSketch) {
      scribbleLine(ctx, g, 10, 70, y, 2.1)
      continue
    }
    const indent = g() < 0.2 ? 18 : 10
    scribbleLine(ctx, g, indent, 80 + 38 * g(), y, 2.1)
    if (g() < 0.12) brush.rect(PAPER_INK, indent, y - 2, 30 + 40 * g(), 1)
  }
  paintStarAndEye(brush, 92, 86)
  brush.oval('rgba(96,22,12,0.45)', 26 + 60 * g(), 128 + 30 * g(), 7, 4, g())
}

function paintStarAndEye(brush: Brush, x: number, y: number): void {
  const points = Array.from({ length: 8 }, (_, k): Dot => {
    // Steps three sevenths of a turn at a time, from the top. The eighth point lands on the first
    // after three full turns and closes the star.
    const a = -PI / 2 + (3 * k * TAU) / 7
    return [x + 15 * cos(a), y + 15 * sin(a)]
  })
  brush.ring(PAPER_INK, 0.8, x, y, 15)
  brush.line(PAPER_INK, 0.8, ...points)
  brush.ring(PAPER_INK, 0.8, x, y, 4, 2)
  brush.oval(PAPER_INK, x, y, 1)
}

function paintLedger(brush: Brush, g: Generator): void {
  const { ctx, w, h } = brush
  for (let y = 16; y < h - 6; y += 6) brush.rect('rgba(70,90,140,0.35)', 4, y, w - 8, 1)
  for (const x of [17, 87, 106]) brush.rect('rgba(150,40,40,0.45)', x, 8, 1, h - 14)
  scribbleLine(ctx, g, 30, 90, 11, 2.4)
  // Writing sits one pixel above the rules, which share this step of 6. The words end by x = 84,
  // left of the red line at 87.
  for (let y = 22; y < h - 8; y += 6) {
    if (g() < 0.12) continue
    scribbleDigits(ctx, g, 4, y - 1)
    scribbleLine(ctx, g, 20, 50 + 34 * g(), y - 1, 1.9)
    scribbleDigits(ctx, g, 90, y - 1, 3)
    if (g() < 0.7) scribbleDigits(ctx, g, 109, y - 1, 3)
  }
}

function paintScore(brush: Brush, g: Generator): void {
  const { ctx, w } = brush
  brush.rect(ENGRAVED, 36, 9, 56, 2)
  typeLine(ctx, g, 50, 80, 15)
  typeLine(ctx, g, 92, 118, 21)
  for (const top of [30, 66, 102, 138]) {
    const barlines = [38 + floor(6 * g()), 72 + floor(6 * g()), 100 + floor(4 * g()), w - 7]
    // The two staves of a pair get the same bar positions, so that the lines ruled below run
    // straight through both.
    for (const hand of [0, 14]) paintStaff(ctx, g, 10, w - 6, top + hand, barlines)
    for (const x of [...barlines, 8]) brush.rect(ENGRAVED, x, top, 1, 23)
    brush.rect(ENGRAVED, 7, top + 2, 1, 19)
  }
}

/** Every third opens a chapter. */
function paintPage(brush: Brush, g: Generator, n: number): void {
  const { ctx, w, h } = brush
  const opening = n % 3 === 0
  if (opening) {
    brush.rect(PRINTED, 40, 18, 48, 2)
    brush.rect(PRINTED, 12, 33, 7, 7)
  } else typeLine(ctx, g, 48, 80, 9, 'rgba(30,26,22,0.6)')
  for (let row = opening ? 34 : 14; row < h - 16; row += 4) {
    const indent = g() < 0.1 ? 5 : 0
    const short = g() < 0.08 ? 20 + 40 * g() : 0
    // Rows 34 and 38 start at x = 21, clear of the capital, which fills 12 to 19.
    const besideCapital = opening && row < 42
    typeLine(ctx, g, 12 + (besideCapital ? 9 : indent), w - 12 - short, row)
  }
  brush.rect('rgba(30,26,22,0.7)', w / 2 - 2, h - 9, 4, 1)
}
