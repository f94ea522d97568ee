// Areas, lines and rectangles of a map, as the editor draws them.
import { DEGREES } from '../../../shared/maths'
import { pointsBounds } from '../../../world/geo'
import type { ItemTypeInfo, MapItem, Point2 } from '../../../world/types'
import { ancre, contour } from '../edition/geometrie'
import { type Ctx, drawLabel, encrer, peindre, SELECTION, tracer } from './traits'
import { champVisible, px } from './vue'

interface Trait {
  couleur: string
  /** Metres. */
  largeur: number
  /**
   * Dash and gap in metres; without them the line is solid.
   */
  tirets?: number[]
}

/** Dashes in metres for each metre of width. */
const PATH_STYLES = new Map<string | undefined, Omit<Trait, 'largeur'>>([
  ['route', { couleur: '#57534d' }],
  ['chemin', { couleur: '#7a5f3d' }],
  ['sentier', { couleur: '#9b8159', tirets: [3, 3] }],
  ['rivière', { couleur: '#2f6fa0' }],
  ['ruisseau', { couleur: '#3d82b8' }],
  ['voie ferrée', { couleur: '#3a3634', tirets: [1, 2] }],
])
/**
 * By kind; any other cable is nearly black.
 */
const CABLES = new Map<string | undefined, string>([
  ['gaine', '#d8b020'],
  ['tuyau', '#5a82a8'],
])
const CLOTURES = new Map<string | undefined, string>([
  ['haie', '#3d6b2e'],
  ['muret de pierre', '#8a8578'],
])
/**
 * Metres between two step lines.
 */
const MARCHE = 0.28
const NOM = '#f1e7c8'

export function dessinerAire(ctx: Ctx, item: MapItem, type: ItemTypeInfo, choisi: boolean): void {
  const points = contour(item)
  const piece = item.type === 'room'
  tracer(ctx, points, true)
  // Two hex digits of opacity are appended, so `type.fill` must be a six-digit colour. `99` is 60
  // %, `ee` about 93 %.
  peindre(ctx, `${type.fill}${piece ? 'ee' : '99'}`)
  // Has to follow the fill directly: `boiser` clips to the path that `tracer` left. It then
  // replaces that path, which is why `border` traces the outline again.
  if (item.type === 'forest') boiser(ctx, points, item.density ?? 3)
  border(ctx, points, type, choisi)
  // A room without a name shows its kind; other areas go straight to the label of their type.
  drawLabel(ctx, item.name || (piece && item.kind) || type.label, ...ancre(item), piece ? '#cfd8ee' : NOM)
}

export function dessinerLigne(ctx: Ctx, item: MapItem, _type: ItemTypeInfo, choisi: boolean): void {
  const { couleur, largeur, tirets } = traitDe(item)
  // Square ends reach half a thickness beyond the last point, which closes the corner where two
  // walls meet. Both settings are put back below, since other strokes count on the defaults.
  ctx.lineCap = item.type === 'wall' ? 'square' : 'round'
  ctx.lineJoin = item.type === 'wall' ? 'miter' : 'round'
  tracer(ctx, contour(item))
  encrer(ctx, choisi ? SELECTION : couleur, largeur, tirets)
  ctx.lineCap = 'butt'
  ctx.lineJoin = 'miter'
  drawLabel(ctx, item.name, ...ancre(item), NOM, 11)
}

export function dessinerRectangle(ctx: Ctx, item: MapItem, type: ItemTypeInfo, choisi: boolean): void {
  const { x, y, w = 0, d = 0 } = item
  const coins = contour(item)
  const batiment = item.type === 'building'
  tracer(ctx, coins, true)
  peindre(ctx, `${type.fill}dd`)
  border(ctx, coins, type, choisi)

  // From here to the restore, the origin is the item's centre and the axes turn with it. The
  // outline was drawn before, in map coordinates.
  ctx.save()
  ctx.translate(x, y)
  ctx.rotate((item.rot ?? 0) * DEGREES)
  // Any direction other than `descend`, even a missing one, points the arrow the other way.
  if (item.type === 'stairs') marches(ctx, w, d, item.dir === 'descend' ? 1 : -1)
  if (batiment) {
    tracer(ctx, [
      [-w / 2, 0],
      [w / 2, 0],
    ])
    encrer(ctx, '#0006', px(1))
  }
  ctx.restore()

  drawLabel(ctx, item.name || (batiment && item.kind) || type.label, x, y, batiment ? '#ffe2b8' : '#eee')
  // 14 pixels below the name, but held half a metre inside the depth: with d = 10 at 2 pixels a
  // metre, min(4.5, 7) gives 4.5 m.
  if (batiment && item.interior)
    drawLabel(ctx, '🚪 intérieur', x, y + Math.min(d / 2 - 0.5, px(14)), '#d9a54a', 10)
}

function border(ctx: Ctx, points: Point2[], type: ItemTypeInfo, choisi: boolean): void {
  tracer(ctx, points, true)
  // Width and dashes are given in pixels, so a border looks equally thick at any zoom.
  encrer(ctx, choisi ? SELECTION : (type.stroke ?? NOM), px(choisi ? 2.5 : 1.5), type.dash?.map(px))
}

/** Fills the current path with little firs; only those on the screen are traced. */
function boiser(ctx: Ctx, points: Point2[], densite: number): void {
  // The density counts trees per 100 m²: 4 gives a spacing of 5 m. Spacing never falls below 2 m,
  // and a density of zero or less counts as 0.1, so there is no division by zero.
  const a = Math.max(2, 10 / Math.sqrt(Math.max(0.1, densite)))
  const [x0, y0, x1, y1] = pointsBounds(points)
  const [gauche, haut, droite, bas] = champVisible()
  // Starts on the area's own grid, one step before the screen's edge, so the firs don't slide when
  // the view pans. From 0 with a = 5 and the edge at 23, it starts at 15.
  const premier = (debut: number, bord: number) => debut + a * Math.max(0, Math.floor((bord - debut) / a) - 1)
  ctx.save()
  ctx.clip()
  for (let y = premier(y0, haut); y <= Math.min(y1, bas + a); y += a) {
    // Every other row shifts by half a step. The parity comes from the map position, so a row
    // keeps its shift whichever row the loop starts at.
    const decalage = Math.round(y / a) % 2 ? a / 2 : 0
    ctx.beginPath()
    for (let x = premier(x0, gauche) + decalage; x <= Math.min(x1, droite + a); x += a) {
      ctx.moveTo(x, y - 0.35 * a)
      ctx.lineTo(x + 0.25 * a, y + 0.2 * a)
      ctx.lineTo(x - 0.25 * a, y + 0.2 * a)
    }
    peindre(ctx, '#2f5a2a')
  }
  ctx.restore()
}

function traitDe({ type, kind, width, thickness }: MapItem): Trait {
  if (type === 'path') {
    const { couleur, tirets } = PATH_STYLES.get(kind) ?? PATH_STYLES.get('chemin')!
    const largeur = width ?? 0
    // The line is at least 2 pixels wide, but dashes follow the real width, or 1 m if that is
    // less: a `sentier` 2 m wide gets dashes and gaps of 6 m.
    return { couleur, largeur: Math.max(largeur, px(2)), tirets: tirets?.map(t => t * Math.max(largeur, 1)) }
  }
  if (type === 'cable') {
    return {
      couleur: CABLES.get(kind) ?? '#1a1c1e',
      largeur: Math.max(kind === 'tuyau' ? 0.12 : 0.06, px(1.5)),
    }
  }
  if (type === 'wall') {
    const largeur = Math.max(thickness ?? 0, px(2.5))
    if (kind === 'mur effondré') return { couleur: '#7a6a5a', largeur, tirets: [0.4, 0.3] }
    return { couleur: '#c9c3b8', largeur, tirets: kind === 'grillage' ? [0.1, 0.15] : [] }
  }
  // Every line type not handled above ends here and is dashed, whatever its kind.
  return { couleur: CLOTURES.get(kind) ?? '#9a7b52', largeur: Math.max(0.3, px(2)), tirets: [1.2, 0.6] }
}

/** In the stair's own frame; the arrow points along `sens` × depth. */
function marches(ctx: Ctx, w: number, d: number, sens: number): void {
  ctx.beginPath()
  // The edges themselves get no line. A depth of 1 m gives lines at −0.22, 0.06 and 0.34.
  for (let v = -d / 2 + MARCHE; v < d / 2; v += MARCHE) {
    ctx.moveTo(-w / 2, v)
    ctx.lineTo(w / 2, v)
  }
  encrer(ctx, '#d9a54a88', px(1))
  const pointe = 0.35 * d * sens
  tracer(ctx, [
    [-0.2 * w, 0.2 * d * sens],
    [0, pointe],
    [0.2 * w, 0.2 * d * sens],
  ])
  // Added to the path of the arrowhead, so that one stroke draws both.
  ctx.moveTo(0, -pointe)
  ctx.lineTo(0, pointe)
  encrer(ctx, SELECTION, px(2))
}
