// The strokes that the map is drawn with. The context stands in map metres.
import type { Point2 } from '../../../world/types'
import { etat } from '../etat'
import type { Changement } from '../types'
import { POLICE, SOMBRE, tamponner } from './vignettes'
import { enMetres, px, worldToScreen } from './vue'

export type Ctx = CanvasRenderingContext2D

export const SELECTION = '#ffcf5a'

export const CHANGE_BADGES: Record<Changement, { couleur: string; signe: string }> = {
  ajout: { couleur: '#4fcf7f', signe: '+' },
  modif: { couleur: '#ffcf5a', signe: '~' },
  retrait: { couleur: '#e05050', signe: '×' },
}

/**
 * Leaves the path open to a fill or a stroke by the caller. On an empty path the first `lineTo`
 * acts as a `moveTo`.
 */
export function tracer(ctx: Ctx, points: readonly Point2[], ferme = false): void {
  ctx.beginPath()
  for (const [x, y] of points) ctx.lineTo(x, y)
  if (ferme) ctx.closePath()
}

export function cercle(ctx: Ctx, x: number, y: number, rayon: number): void {
  ctx.beginPath()
  // `arc` throws on a negative radius.
  ctx.arc(x, y, Math.max(0, rayon), 0, Math.PI * 2)
}

export function encrer(ctx: Ctx, couleur: string, largeur: number, tirets: readonly number[] = []): void {
  ctx.strokeStyle = couleur
  ctx.lineWidth = largeur
  // Set at every stroke, so that no dashes are left over from the one before.
  ctx.setLineDash(tirets)
  ctx.stroke()
}

export function peindre(ctx: Ctx, couleur: string): void {
  ctx.fillStyle = couleur
  // The path survives the fill, so `encrer` can outline the same shape next.
  ctx.fill()
}

type Nom = Parameters<typeof tamponner>

/**
 * One queue for all contexts; each entry carries its own. `dessinerItems` empties it before it
 * returns, so names stay on the layer of their items.
 */
const noms: Nom[] = []

/** Written by the next `ecrireNoms`, over whatever is drawn until then. */
export function drawLabel(
  ctx: Ctx,
  texte: string | undefined,
  x: number,
  y: number,
  couleur = '#eee',
  taille = 12,
): void {
  // `tamponner` takes the size before the colour, the reverse of this function.
  if (etat.layers.labels && texte) noms.push([ctx, texte, x, y, taille, couleur])
}

export function ecrireNoms(): void {
  for (const nom of noms) tamponner(...nom)
  // Emptied in place, or the same names would be written again at the next call.
  noms.length = 0
}

export function drawHandles(ctx: Ctx, points: readonly Point2[]): void {
  ctx.fillStyle = SELECTION
  // Squares of 6 screen pixels at any zoom, provided that the context stands in metres.
  for (const [x, y] of points) ctx.fillRect(x - px(3), y - px(3), px(6), px(6))
}

export function drawChangeBadge(ctx: Ctx, [x, y]: Point2, changement: Changement): void {
  const { couleur, signe } = CHANGE_BADGES[changement]
  // Moves the origin 9 pixels right of and above the anchor and counts in pixels from there, so
  // the badge keeps its size at any zoom.
  ctx.setTransform(1, 0, 0, 1, ...worldToScreen(x + px(9), y - px(9)))
  cercle(ctx, 0, 0, 6)
  peindre(ctx, couleur)
  encrer(ctx, SOMBRE, 1.5)
  Object.assign(ctx, {
    font: `bold 10px ${POLICE}`,
    textAlign: 'center',
    textBaseline: 'middle',
    fillStyle: SOMBRE,
  })
  ctx.fillText(signe, 0, 0.5)
  // Callers draw several badges in a row and go on in metres afterwards.
  enMetres(ctx)
}
