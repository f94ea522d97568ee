// The picture of the loading screen. The page's thread is busy with the map meanwhile, so the seal's motion is
// painted ahead into two strips of film, which the style engine steps by itself.
import { canvas2d, context2d } from '../../shared/canvas'
import { clamp } from '../../shared/maths'
import type { GameOptions } from '../types'
import { bloc } from './elements'
import {
  ditherCanvas,
  ditherPixel,
  drawSealEye,
  drawSealStar,
  loadingPixelSize,
  REGARD_S,
  seuil,
} from './sceau'

type Ctx = CanvasRenderingContext2D

/** The star's frames cover an eighth of a turn, after which it looks the same. */
const STAR_FILM = { images: 24, secondes: 0.75 }
const EYE_FILM = { images: 52, secondes: REGARD_S }

/** A frame's place on the loading canvas. */
interface Cadre {
  x: number
  y: number
  w: number
  h: number
}

export function drawLoadingPicture(toile: HTMLCanvasElement, film: HTMLElement, options: GameOptions): void {
  const px = loadingPixelSize(options)
  const [W, H] = [innerWidth, innerHeight].map(cote => Math.max(1, Math.ceil(cote / px)))
  const taille = clamp(0.17 * Math.min(innerWidth, innerHeight), 104, 160) / px
  const [x, y] = [W / 2, H - Math.max(0.09 * innerHeight, 64) / px - taille / 2]
  const autour = (w: number, h: number): Cadre => ({
    x: Math.round(x - w / 2),
    y: Math.round(y - h / 2),
    w,
    h,
  })

  toile.width = W
  toile.height = H
  const ctx = context2d(toile)
  lueur(ctx, W, H)
  if (options.tramage) ditherCanvas(ctx, W, H)

  const etoile = autour(Math.ceil(taille + 4), Math.ceil(taille + 4))
  const etoiles = paintFilmStrip(STAR_FILM.images, etoile, options.tramage, false, (g, i) => {
    lueur(g, W, H)
    drawSealStar(g, x, y, taille, ((i / STAR_FILM.images) * Math.PI) / 4)
  })
  const oeil = autour(Math.ceil(0.46 * taille) + 4, Math.ceil(0.2 * taille) + 4)
  const yeux = paintFilmStrip(EYE_FILM.images, oeil, options.tramage, true, (g, i) =>
    drawSealEye(g, x, y, taille, (i / EYE_FILM.images) * EYE_FILM.secondes),
  )
  const echelle = [innerWidth / W, innerHeight / H]
  film.replaceChildren(projeter(etoiles, etoile, STAR_FILM, echelle), projeter(yeux, oeil, EYE_FILM, echelle))
}

/** Red that rises from below the screen. */
function lueur(ctx: Ctx, W: number, H: number): void {
  const degrade = ctx.createRadialGradient(W / 2, 0.95 * H, 0, W / 2, 0.95 * H, 0.6 * Math.max(W, H))
  degrade.addColorStop(0, '#2c0706')
  degrade.addColorStop(0.45, '#0c0303')
  degrade.addColorStop(1, '#000')
  ctx.fillStyle = degrade
  ctx.fillRect(0, 0, W, H)
}

/** The painter draws in the loading canvas's frame, and the dither lines up with that canvas's. */
function paintFilmStrip(
  n: number,
  cadre: Cadre,
  dither: boolean,
  hardAlpha: boolean,
  painter: (ctx: Ctx, i: number) => void,
): HTMLCanvasElement {
  const { w, h } = cadre
  const { canvas, ctx } = canvas2d(n * w, h)
  for (let i = 0; i < n; i++) {
    ctx.save()
    ctx.beginPath()
    ctx.rect(i * w, 0, w, h)
    ctx.clip()
    ctx.translate(i * w - cadre.x, -cadre.y)
    painter(ctx, i)
    ctx.restore()
  }
  const image = ctx.getImageData(0, 0, n * w, h)
  const { data } = image
  for (let y = 0, k = 0; y < h; y++) {
    for (let x = 0; x < n * w; x++, k += 4) {
      if (hardAlpha) data[k + 3] = data[k + 3] >= 128 ? 255 : 0
      if (dither) ditherPixel(data, k, seuil((x % w) + cadre.x, y + cadre.y))
    }
  }
  ctx.putImageData(image, 0, 0)
  return canvas
}

/** A window of one frame, with the strip running behind it. */
function projeter(
  bande: HTMLCanvasElement,
  cadre: Cadre,
  { images, secondes }: typeof STAR_FILM,
  [bx, by]: number[],
): HTMLElement {
  const fenetre = bloc('', bande)
  const [width, height] = [cadre.w * bx, cadre.h * by]
  fenetre.style.cssText = `left: ${cadre.x * bx}px; top: ${cadre.y * by}px; width: ${width}px; height: ${height}px`
  bande.style.cssText = `width: ${images * width}px; height: ${height}px; --film: chg-film ${secondes}s steps(${images}) infinite`
  return fenetre
}
