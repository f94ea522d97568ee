// One picture of the open map, from the ground up. Drawn at most once a frame, and only when asked for.
import { canvas2d } from '../../../shared/canvas'
import type { Geometry2, ItemTypeInfo, MapItem, Point2 } from '../../../world/types'
import { aimanter, ancre, contour, geometrieDe } from '../edition/geometrie'
import { rayonDuPinceau } from '../edition/pinceaux'
import { bilanOuvert, changementDe, estInterieur, etat, perime, surEtage } from '../etat'
import { typeDe } from '../mots'
import { dessinerAire, dessinerLigne, dessinerRectangle } from './formes'
import { dessinerPoint } from './points'
import { paintTerrainImage } from './relief'
import {
  type Ctx,
  cercle,
  drawChangeBadge,
  drawHandles,
  drawLabel,
  encrer,
  SELECTION,
  tracer,
} from './traits'
import { ecran, px, worldToScreen } from './vue'

const DESSINS: Record<Geometry2, (ctx: Ctx, item: MapItem, type: ItemTypeInfo, choisi: boolean) => void> = {
  poly: dessinerAire,
  line: dessinerLigne,
  rect: dessinerRectangle,
  point: dessinerPoint,
}
const DU_DESSOUS: Geometry2[] = ['poly', 'line', 'rect', 'point']
const LONGUEURS = [0.5, 1, 2, 5, 10, 20, 50, 100, 200]

let terrain: HTMLCanvasElement | null = null

export function drawMap(ctx: Ctx): void {
  perime.dessin = false
  const { map, layers, cam } = etat
  const ici = map.items.filter(surEtage)
  const retires = layers.evt ? bilanOuvert()?.retraits.filter(surEtage) : undefined

  effacer(ctx)
  ctx.setTransform(cam.z, 0, 0, cam.z, ...worldToScreen(0, 0))
  dessinerSol(ctx)
  if (layers.grid) drawGrid(ctx)
  ctx.beginPath()
  ctx.rect(0, 0, ...map.size)
  encrer(ctx, '#d9a54a55', px(2))

  if (estInterieur())
    dessinerItems(
      ctx,
      map.items.filter(item => !surEtage(item)),
      0.18,
    )
  if (retires) dessinerItems(ctx, retires, 0.25)
  dessinerItems(ctx, ici, 1, etat.sel)
  if (retires) dessinerMarques(ctx, ici, retires)

  drawPending(ctx)
  dessinerPinceau(ctx)
  ctx.resetTransform()
  drawScaleBar(ctx)
}

/** The canvas takes its size here, so that it never shows blank between two pictures. */
function effacer(ctx: Ctx): void {
  if (ctx.canvas.width !== ecran.w) ctx.canvas.width = ecran.w
  if (ctx.canvas.height !== ecran.h) ctx.canvas.height = ecran.h
  ctx.fillStyle = estInterieur() ? '#101014' : '#0e0f0c'
  ctx.fillRect(0, 0, ecran.w, ecran.h)
}

function dessinerSol(ctx: Ctx): void {
  const { map, layers, cam } = etat
  if (estInterieur() || !layers.terrain || !map.terrain) {
    ctx.fillStyle = estInterieur() ? '#16161c' : '#26301f'
    ctx.fillRect(0, 0, ...map.size)
    return
  }
  if (perime.terrain || !terrain) {
    const [w, h] = [map.terrain.cols - 1, map.terrain.rows - 1]
    if (terrain?.width !== w || terrain.height !== h) terrain = canvas2d(w, h).canvas
    const pixels = paintTerrainImage(map.terrain, map.waterLevel ?? 0, layers.contours)
    terrain.getContext('2d')!.putImageData(new ImageData(pixels, w, h), 0, 0)
    perime.terrain = false
  }
  ctx.imageSmoothingEnabled = cam.z < 6
  ctx.drawImage(terrain, 0, 0, ...map.size)
  ctx.imageSmoothingEnabled = true
}

function drawGrid(ctx: Ctx): void {
  const [largeur, profondeur] = etat.map.size
  const pas = pasDeGrille(etat.cam.z)
  const fortTousLes = estInterieur() ? 5 / pas : 5
  const couleur = (i: number) => (i % fortTousLes ? '#ffffff0d' : '#ffffff21')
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
  if (estInterieur()) return zoom > 40 ? 0.5 : 1
  if (zoom > 6) return 2
  return zoom > 2 ? 10 : 50
}

function dessinerItems(ctx: Ctx, items: MapItem[], opacite: number, choisi: string | null = null): void {
  const geometries = items.map(geometrieDe)
  ctx.globalAlpha = opacite
  for (const geometrie of DU_DESSOUS) {
    for (const [i, item] of items.entries())
      if (geometries[i] === geometrie) drawItem(ctx, item, item.id === choisi)
  }
  // Last, so that no neighbour covers them.
  const tenu = items.find((item, i) => item.id === choisi && geometries[i])
  if (tenu) drawHandles(ctx, contour(tenu))
  ctx.globalAlpha = 1
}

function drawItem(ctx: Ctx, item: MapItem, choisi: boolean): void {
  const type = typeDe(item.type)!
  DESSINS[type.geom](ctx, item, type, choisi)
}

function dessinerMarques(ctx: Ctx, presents: MapItem[], retires: MapItem[]): void {
  for (const item of presents.filter(geometrieDe)) {
    const changement = changementDe(item)
    if (changement) drawChangeBadge(ctx, ancre(item), changement)
  }
  for (const item of retires.filter(geometrieDe)) drawChangeBadge(ctx, ancre(item), 'retrait')
}

function drawPending(ctx: Ctx): void {
  const { draw, mouse } = etat
  if (!draw) return
  if ('pts' in draw) {
    tracer(ctx, [...draw.pts, aimanter(mouse.wx, mouse.wy)], typeDe(draw.type)?.geom === 'poly')
    encrer(ctx, SELECTION, px(2), [px(5), px(4)])
    drawHandles(ctx, draw.pts)
    return
  }
  const [[x, y], [w, d]]: Point2[] = [draw.a, [draw.b[0] - draw.a[0], draw.b[1] - draw.a[1]]]
  ctx.beginPath()
  ctx.rect(x, y, w, d)
  encrer(ctx, SELECTION, px(2), [px(5), px(4)])
  drawLabel(ctx, `${Math.abs(w).toFixed(1)} × ${Math.abs(d).toFixed(1)} m`, x + w / 2, y + d / 2)
}

function dessinerPinceau(ctx: Ctx): void {
  const rayon = rayonDuPinceau()
  if (!rayon) return
  cercle(ctx, etat.mouse.wx, etat.mouse.wy, rayon)
  encrer(ctx, '#fff', px(1.5), [px(4), px(4)])
}

function drawScaleBar(ctx: Ctx): void {
  const metres = LONGUEURS.find(longueur => longueur >= px(120)) ?? 500
  const fin = 16 + metres * etat.cam.z
  const y = ecran.h - 18
  ctx.fillStyle = '#000a'
  ctx.fillRect(10, ecran.h - 34, metres * etat.cam.z + 60, 24)
  tracer(ctx, [
    [16, y - 5],
    [16, y + 2],
    [16, y],
    [fin, y],
    [fin, y + 2],
    [fin, y - 5],
  ])
  encrer(ctx, '#eee', 2)
  ctx.font = '11px monospace'
  ctx.fillStyle = '#eee'
  ctx.fillText(`${metres} m`, fin + 6, y)
}
