// The view onto the map: metres to pixels and back, framing, zooming.
import { clamp } from '../../../shared/maths'
import type { Bounds, Point2 } from '../../../world/types'
import { estInterieur, etat, requestRedraw } from '../etat'

/** Pixels per metre. */
const ZOOM_DEDANS = [4, 200] as const
const ZOOM_DEHORS = [0.6, 60] as const
const ZOOM_PAR_CRAN = 0.0015
const PLUS_PETIT = 100

/** The canvas, in pixels. */
export const ecran = { w: PLUS_PETIT, h: PLUS_PETIT }

export function fitCanvas(toile: HTMLCanvasElement): void {
  const { clientWidth, clientHeight } = toile.parentElement!
  ecran.w = Math.max(PLUS_PETIT, clientWidth)
  ecran.h = Math.max(PLUS_PETIT, clientHeight)
  requestRedraw()
}

export function screenToWorld(sx: number, sy: number): Point2 {
  const { x, y, z } = etat.cam
  return [(sx - ecran.w / 2) / z + x, (sy - ecran.h / 2) / z + y]
}

export function worldToScreen(wx: number, wy: number): Point2 {
  const { x, y, z } = etat.cam
  return [(wx - x) * z + ecran.w / 2, (wy - y) * z + ecran.h / 2]
}

/** From now on the context draws in map metres. */
export function enMetres(ctx: CanvasRenderingContext2D): void {
  ctx.setTransform(etat.cam.z, 0, 0, etat.cam.z, ...worldToScreen(0, 0))
}

/** Screen pixels, in metres. */
export const px = (pixels: number): number => pixels / etat.cam.z

export const champVisible = (): Bounds => [...screenToWorld(0, 0), ...screenToWorld(ecran.w, ecran.h)]

export function cadrer(): void {
  const [largeur, profondeur] = etat.map.size
  const z = Math.min(ecran.w / (largeur * 1.1), ecran.h / (profondeur * 1.1))
  etat.cam = { x: largeur / 2, y: profondeur / 2, z }
}

/** The map point under (sx, sy) stays there. */
export function zoomer(sx: number, sy: number, molette: number): void {
  const { cam } = etat
  const [min, max] = estInterieur() ? ZOOM_DEDANS : ZOOM_DEHORS
  const [wx, wy] = screenToWorld(sx, sy)
  cam.z = clamp(cam.z * Math.exp(-ZOOM_PAR_CRAN * molette), min, max)
  cam.x = wx - px(sx - ecran.w / 2)
  cam.y = wy - px(sy - ecran.h / 2)
}
