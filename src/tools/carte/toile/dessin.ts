// One picture of the open map, from the ground up. Drawn at most once a frame, and only when asked for.
import { canvas2d, createCanvas } from '../../../shared/canvas'
import type { Geometry2, ItemTypeInfo, MapItem, Point2 } from '../../../world/types'
import { aimanter, ancre, contour, geometrieDe } from '../edition/geometrie'
import { rayonDuPinceau } from '../edition/pinceaux'
import { bilanOuvert, changementDe, estInterieur, etat, perime, surEtage } from '../etat'
import { typeDe } from '../mots'
import type { Prise } from '../types'
import { dessinerAire, dessinerLigne, dessinerRectangle } from './formes'
import { dessinerPoint } from './points'
import { paintTerrainImage } from './relief'
import {
  type Ctx,
  cercle,
  drawChangeBadge,
  drawHandles,
  drawLabel,
  ecrireNoms,
  encrer,
  SELECTION,
  tracer,
} from './traits'
import { ecran, enMetres, px } from './vue'

/**
 * Typed as a Record so that a new geometry can't be added without a drawer for it.
 */
const DESSINS: Record<Geometry2, (ctx: Ctx, item: MapItem, type: ItemTypeInfo, choisi: boolean) => void> = {
  poly: dessinerAire,
  line: dessinerLigne,
  rect: dessinerRectangle,
  point: dessinerPoint,
}
/**
 * From the bottom up: areas lie lowest and points highest. `enCouches` keeps just the geometries
 * listed here, so one left out would never be drawn.
 */
const DU_DESSOUS: Geometry2[] = ['poly', 'line', 'rect', 'point']
/**
 * Metres, in rising order, because the scale bar takes the first that is long enough.
 */
const LONGUEURS = [0.5, 1, 2, 5, 10, 20, 50, 100, 200]

/**
 * The ground at one pixel a cell, kept from frame to frame and repainted when `perime.terrain` is
 * set.
 */
let terrain: HTMLCanvasElement | null = null
/** What lies under and over a dragged item stands still: it is drawn once for the drag. */
let fige: { prise: Prise; vue: string; dessous: HTMLCanvasElement; dessus: HTMLCanvasElement } | null = null

export function drawMap(ctx: Ctx): void {
  // Lowered before the drawing, so that a request made meanwhile isn't wiped out at the end.
  perime.dessin = false
  const { drag, layers } = etat
  const ici = enCouches(etat.map.items.filter(surEtage))
  // Stays undefined when the event layer is off or no event is open; then neither the pale removed
  // items nor any badges are drawn.
  const retires = layers.evt ? bilanOuvert()?.retraits.filter(surEtage) : undefined

  // Must come before any drawing, since setting a canvas's size clears it and resets its context.
  ajuster(ctx.canvas)
  // The dragged item is looked up by identity. If it isn't among the items of the shown floor, the
  // whole picture is drawn as usual.
  if (drag?.moved && ici.includes(drag.o)) dessinerPrise(ctx, drag, ici, retires)
  else {
    // Lets go of the two screen-sized layers once no drag needs them.
    fige = null
    dessinerFond(ctx, retires)
    dessinerItems(ctx, ici)
  }
  // After all items, so that no neighbour covers them.
  const choisi = ici.find(item => item.id === etat.sel)
  if (choisi) drawHandles(ctx, contour(choisi))
  if (retires) dessinerMarques(ctx, ici, retires)
  drawPending(ctx)
  dessinerPinceau(ctx)
  drawScaleBar(ctx)
}

/** The items that have a place, in the order in which they are drawn. */
function enCouches(items: MapItem[]): MapItem[] {
  // Worked out once and matched by index. The order within one geometry is kept: a point, an area
  // and a line come out as area, line, point.
  const geometries = items.map(geometrieDe)
  return DU_DESSOUS.flatMap(geometrie => items.filter((_, i) => geometries[i] === geometrie))
}

function dessinerPrise(ctx: Ctx, prise: Prise, ici: MapItem[], retires?: MapItem[]): void {
  // Any pan, zoom or resize changes this text, and so has the layers drawn anew in the middle of a
  // drag.
  const vue = JSON.stringify([etat.cam, ecran])
  if (fige?.prise !== prise || fige.vue !== vue) {
    // The items are already in drawing order. At rank 3 of 10, items 0 to 2 go under the dragged
    // one and 4 to 9 over it.
    const rang = ici.indexOf(prise.o)
    const [dessous, dessus] = [calque(), calque()]
    dessinerFond(dessous, retires)
    dessinerItems(dessous, ici.slice(0, rang))
    dessinerItems(dessus, ici.slice(rang + 1))
    fige = { prise, vue, dessous: dessous.canvas, dessus: dessus.canvas }
  }
  // The layers are in screen pixels; under the metre transform they would be scaled a second time.
  ctx.resetTransform()
  ctx.drawImage(fige.dessous, 0, 0)
  // This also writes the item's own name, before the upper layer goes over it.
  dessinerItems(ctx, [prise.o])
  ctx.resetTransform()
  ctx.drawImage(fige.dessus, 0, 0)
  // The handles and badges that `drawMap` adds next count in metres.
  enMetres(ctx)
}

/**
 * As large as the screen and transparent where nothing is drawn, so the upper layer lets the
 * dragged item show through.
 */
const calque = (): Ctx => createCanvas(ecran.w, ecran.h).getContext('2d')!

/** All that lies under the items of the shown floor. */
function dessinerFond(ctx: Ctx, retires: MapItem[] = []): void {
  const { map, layers } = etat
  // The backdrop is filled in pixels and covers the area outside the map too.
  ctx.resetTransform()
  ctx.fillStyle = estInterieur() ? '#101014' : '#0e0f0c'
  ctx.fillRect(0, 0, ecran.w, ecran.h)
  enMetres(ctx)
  dessinerSol(ctx)
  if (layers.grid) drawGrid(ctx)
  ctx.beginPath()
  ctx.rect(0, 0, ...map.size)
  encrer(ctx, '#d9a54a55', px(2))
  // Items of other floors show faintly. An opacity other than 1 also keeps them from being drawn
  // as selected.
  dessinerItems(ctx, enCouches(map.items.filter(item => !surEtage(item))), 0.18)
  dessinerItems(ctx, enCouches(retires), 0.25)
}

/** The canvas takes its size here, so that it never shows blank between two pictures. */
function ajuster(toile: HTMLCanvasElement): void {
  // Compared first, because assigning even the same width would clear the canvas.
  if (toile.width !== ecran.w) toile.width = ecran.w
  if (toile.height !== ecran.h) toile.height = ecran.h
}

function dessinerSol(ctx: Ctx): void {
  const { map, layers, cam } = etat
  if (estInterieur() || !layers.terrain || !map.terrain) {
    ctx.fillStyle = estInterieur() ? '#16161c' : '#26301f'
    ctx.fillRect(0, 0, ...map.size)
    return
  }
  if (perime.terrain || !terrain) {
    // Heights stand at the corners of cells: 101 columns of heights give 100 cells, and so 100
    // pixels.
    const [w, h] = [map.terrain.cols - 1, map.terrain.rows - 1]
    if (terrain?.width !== w || terrain.height !== h) terrain = canvas2d(w, h).canvas
    const pixels = paintTerrainImage(map.terrain, map.waterLevel ?? 0, layers.contours)
    terrain.getContext('2d')!.putImageData(new ImageData(pixels, w, h), 0, 0)
    perime.terrain = false
  }
  // From 6 pixels a metre up, the cells show as sharp squares. Smoothing is switched back on below
  // for the other pictures.
  ctx.imageSmoothingEnabled = cam.z < 6
  ctx.drawImage(terrain, 0, 0, ...map.size)
  ctx.imageSmoothingEnabled = true
}

function drawGrid(ctx: Ctx): void {
  const [largeur, profondeur] = etat.map.size
  const pas = pasDeGrille(etat.cam.z)
  // Indoors a stronger line falls every 5 m: every 10th at a step of 0.5, every 5th at a step of
  // 1. Outdoors it is every 5th line, whatever the step.
  const fortTousLes = estInterieur() ? 5 / pas : 5
  const couleur = (i: number) => (i % fortTousLes ? '#ffffff0d' : '#ffffff21')
  // Multiplying instead of adding up keeps rounding errors from growing across the map.
  for (let i = 0; i * pas <= largeur; i++) {
    ctx.fillStyle = couleur(i)
    ctx.fillRect(i * pas - px(0.5), 0, px(1), profondeur)
  }
  for (let i = 0; i * pas <= profondeur; i++) {
    ctx.fillStyle = couleur(i)
    ctx.fillRect(0, i * pas - px(0.5), largeur, px(1))
  }
}

function pasDeGrille(zoom: number): number {
  // Coarser steps as the view widens, so that the lines don't run together: just above 2 pixels a
  // metre, 10 m still take 20 pixels.
  if (estInterieur()) return zoom > 40 ? 0.5 : 1
  if (zoom > 6) return 2
  return zoom > 2 ? 10 : 50
}

function dessinerItems(ctx: Ctx, items: MapItem[], opacite = 1): void {
  enMetres(ctx)
  ctx.globalAlpha = opacite
  for (const item of items) drawItem(ctx, item, opacite === 1 && item.id === etat.sel)
  // Written while the opacity still holds, so that faint items get faint names.
  ecrireNoms()
  ctx.globalAlpha = 1
}

function drawItem(ctx: Ctx, item: MapItem, choisi: boolean): void {
  const type = typeDe(item.type)!
  DESSINS[type.geom](ctx, item, type, choisi)
}

function dessinerMarques(ctx: Ctx, presents: MapItem[], retires: MapItem[]): void {
  for (const item of presents) {
    const changement = changementDe(item)
    if (changement) drawChangeBadge(ctx, ancre(item), changement)
  }
  // Items without a geometry weren't drawn, so they get no badge either.
  for (const item of retires.filter(geometrieDe)) drawChangeBadge(ctx, ancre(item), 'retrait')
}

function drawPending(ctx: Ctx): void {
  const { draw, mouse } = etat
  if (!draw) return
  if ('pts' in draw) {
    // The snapped mouse position stands in as the last point, which previews the next click. It
    // gets no handle, as it isn't placed yet.
    tracer(ctx, [...draw.pts, aimanter(mouse.wx, mouse.wy)], typeDe(draw.type)?.geom === 'poly')
    encrer(ctx, SELECTION, px(2), [px(5), px(4)])
    drawHandles(ctx, draw.pts)
    return
  }
  // Width and depth are negative when the drag goes left or up. From (10, 4) to (6, 7) they are −4
  // and 3; the label reads 4.0 × 3.0 m and its centre still comes out right, at (8, 5.5).
  const [[x, y], [w, d]]: Point2[] = [draw.a, [draw.b[0] - draw.a[0], draw.b[1] - draw.a[1]]]
  ctx.beginPath()
  ctx.rect(x, y, w, d)
  encrer(ctx, SELECTION, px(2), [px(5), px(4)])
  drawLabel(ctx, `${Math.abs(w).toFixed(1)} × ${Math.abs(d).toFixed(1)} m`, x + w / 2, y + d / 2)
  // `drawLabel` only queues the text, and the items' names are already written by now.
  ecrireNoms()
}

function dessinerPinceau(ctx: Ctx): void {
  const rayon = rayonDuPinceau()
  if (!rayon) return
  cercle(ctx, etat.mouse.wx, etat.mouse.wy, rayon)
  encrer(ctx, '#fff', px(1.5), [px(4), px(4)])
}

function drawScaleBar(ctx: Ctx): void {
  // The shortest length that takes at least 120 pixels: at 6 pixels a metre, 20 m. When even 200 m
  // is too short, 500 m is used.
  const metres = LONGUEURS.find(longueur => longueur >= px(120)) ?? 500
  const fin = 16 + metres * etat.cam.z
  const y = ecran.h - 18
  ctx.resetTransform()
  ctx.fillStyle = '#000a'
  ctx.fillRect(10, ecran.h - 34, metres * etat.cam.z + 60, 24)
  // One unbroken line that doubles back over each end tick, in pixels.
  tracer(ctx, [
    [16, y - 5],
    [16, y + 2],
    [16, y],
    [fin, y],
    [fin, y + 2],
    [fin, y - 5],
  ])
  encrer(ctx, '#eee', 2)
  Object.assign(ctx, {
    font: '11px monospace',
    textAlign: 'left',
    textBaseline: 'alphabetic',
    fillStyle: '#eee',
  })
  ctx.fillText(`${metres} m`, fin + 6, y)
}
