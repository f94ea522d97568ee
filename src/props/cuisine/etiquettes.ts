// What is written in the kitchen: the labels of the jars, the range's dial and its maker's plate.

import type { Texture } from 'three'
import type { Context2D } from '../../shared/canvas'
import { type Generator, rng } from '../../shared/random'
import { Brush, canvasTexture } from '../manoir-tex'

const { cos, floor, PI, round, sin } = Math

/** In the order of the atlas's cells. */
const JAR_LABELS = [
  ['Cornichons', 'août 1897'],
  ['Confit. mûres', '1898'],
  ['Prunes', "à l'eau-de-vie"],
  ['Miel', 'des ruches'],
  ['Saumure', 'ne pas ouvrir'],
  ['Cerises', 'juillet 98'],
  ['Coings', 'gelée'],
  ['Groseilles', '1896'],
  ['Abricots', 'au sirop'],
  ['Échalotes', 'vinaigre'],
  ['Betteraves', '1898'],
  ['Pêches', 'sept. 97'],
  ['Rillettes', 'M. Ashford'],
  ['Spécimen n° 7', 'S. C.'],
  ['N° 12 ???', 'Crane'],
  ["Graisse d'oie", '1898'],
]
/**
 * Picked by column, so labels above one another in the atlas share a paper.
 */
const PAPERS = ['#d8c8a0', '#e0d4b0', '#cdbb8e', '#d4c49a']
/**
 * The first family installed is used, so letter widths differ between machines; the width limits
 * given to write keep the words inside the frame.
 */
const CURSIVE = '"URW Chancery L", "Z003", "Brush Script MT", cursive, serif'
/** From this label on, the ink is red. */
const FIRST_RED = 13

export function jarLabelAtlas(): Texture {
  return canvasTexture('cuisine:étiquettes', 256, 128, (ctx, w, h) => {
    // One generator serves all sixteen labels in turn. An extra draw anywhere changes the shape
    // and stains of every label after it.
    const [brush, g] = [new Brush(ctx, w, h), rng(9201)]
    for (const i of JAR_LABELS.keys()) {
      ctx.save()
      ctx.translate((i % 4) * 64, floor(i / 4) * 32)
      brush.polygon(
        PAPERS[i % 4],
        [2 + 2 * g(), 2 + 2 * g()],
        [62 - 2 * g(), 2 + 2 * g()],
        [62 - 3 * g(), 30 - 2 * g()],
        [2 + 2 * g(), 30 - 3 * g()],
      )
      // Relies on the paper's outline still being the current path. Ink and stains are then cut
      // off at its crooked edge and can't reach the next cell; restore lifts the clip.
      ctx.clip()
      writeLabel(brush, g, i)
      ageLabel(brush, g)
      ctx.restore()
    }
  })
}

function writeLabel(brush: Brush, g: Generator, i: number): void {
  const [{ ctx }, [title, subtitle]] = [brush, JAR_LABELS[i]]
  ctx.strokeStyle = 'rgba(90,60,30,0.6)'
  // The half pixels centre a one-pixel stroke on a pixel row, which keeps the frame sharp.
  ctx.strokeRect(4.5, 4.5, 55, 23)
  ctx.strokeRect(6.5, 6.5, 51, 19)
  const ink = i >= FIRST_RED ? 'rgba(60,20,16,0.95)' : 'rgba(58,36,20,0.9)'
  // Titles of more than 11 characters get the smaller size: "Confit. mûres" has 13 and is set at
  // 9px, "Échalotes" has 9 and is set at 11px. The limit of 50 fits the inner frame, which is 51
  // wide.
  write(ctx, title, `italic ${title.length > 11 ? 9 : 11}px ${CURSIVE}`, ink, 32 + (g() - 0.5) * 2, 13, 50)
  write(ctx, subtitle, 'italic 7px serif', 'rgba(70,46,26,0.8)', 32, 22, 46)
  brush.line('rgba(70,46,26,0.5)', 1, [14, 18], [50, 18 + (g() - 0.5) * 1.5])
}

/** Three stains, and on every other one a torn corner. */
function ageLabel(brush: Brush, g: Generator): void {
  for (let k = 0; k < 3; k++) {
    const stain = `rgba(${round(90 + 40 * g())},${round(50 + 20 * g())},20,${0.12 + 0.2 * g()})`
    brush.oval(stain, 64 * g(), 32 * g(), 2 + 7 * g())
  }
  // Decided by a draw for each label, so about half are torn, in no fixed pattern.
  if (g() >= 0.5) return
  // Erases to transparency instead of painting, whatever the polygon's colour. The mode stays on
  // until the caller's restore, so nothing may be drawn on this label afterwards.
  brush.ctx.globalCompositeOperation = 'destination-out'
  brush.polygon('#000', [64, 32], [50 + 6 * g(), 32], [64, 20 + 6 * g()])
}

export function ovenDialTexture(): Texture {
  return canvasTexture('cuisine:cadran', 32, 32, (ctx, w, h) => {
    const brush = new Brush(ctx, w, h)
    brush.oval('#d8d0b8', 16, 16, 15)
    for (let i = 0; i <= 8; i++) {
      // Nine ticks over 270 degrees, from lower left over the top to lower right, with the gap at
      // the bottom. The middle one, i = 4, runs from (16, 5) to (16, 2).
      const a = PI * (0.75 + (1.5 * i) / 8)
      brush.line('#2a2420', 1, [16 + 11 * cos(a), 16 + 11 * sin(a)], [16 + 14 * cos(a), 16 + 14 * sin(a)])
    }
    brush.rect('#8a2a1a', 19, 6, 7, 3)
    brush.line('#111', 1, [16, 16], [8, 22])
    brush.oval('rgba(90,70,30,0.35)', 20, 20, 8)
  })
}

export function rangePlateTexture(): Texture {
  return canvasTexture('cuisine:plaque-fabricant', 64, 16, (ctx, w, h) => {
    new Brush(ctx, w, h).fill('#26221e')
    ctx.strokeStyle = '#6a6458'
    ctx.strokeRect(0.5, 0.5, 63, 15)
    // The black copy goes first, one pixel right and down, and shows as a shadow under the pale
    // letters.
    write(ctx, 'LA FAVORITE', 'bold 8px serif', '#000', 33, 9)
    write(ctx, 'LA FAVORITE', 'bold 8px serif', '#a89a80', 32, 8)
  })
}

/** Centred on (x, y). */
export function write(
  ctx: Context2D,
  text: string,
  font: string,
  ink: string,
  x: number,
  y: number,
  widest?: number,
): void {
  // These settings stay on the context after the call; the labels and decors undo them with their
  // own restore.
  ctx.font = font
  ctx.fillStyle = ink
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  // An undefined limit counts as none in the canvas standard; a given one squeezes longer text to
  // fit.
  ctx.fillText(text, x, y, widest)
}
