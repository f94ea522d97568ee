// Names and pictographs, each painted once and stamped from then on: a large map holds a thousand of them, and
// setting text is by far the slowest thing that a canvas does.
import { createCanvas } from '../../../shared/canvas'
import { ecran, enMetres, worldToScreen } from './vue'

export const POLICE = 'Pictogrammes, system-ui, sans-serif'
export const SOMBRE = '#0c0a09'

const GARDEES = 2000
const MARGE = 3

const vignettes = new Map<string, HTMLCanvasElement>()

/** A text of `taille` pixels centred on a map point. With a colour it is outlined; without, it is a pictograph. */
export function tamponner(
  ctx: CanvasRenderingContext2D,
  texte: string,
  x: number,
  y: number,
  taille: number,
  couleur = '',
): void {
  const [sx, sy] = worldToScreen(x, y)
  const portee = taille * texte.length
  if (sx < -portee || sx > ecran.w + portee || sy < -taille || sy > ecran.h + taille) return
  const cle = `${taille}${couleur} ${texte}`
  let vignette = vignettes.get(cle)
  if (!vignette) {
    if (vignettes.size >= GARDEES) vignettes.clear()
    vignette = peindreVignette(texte, taille, couleur)
    vignettes.set(cle, vignette)
  }
  ctx.resetTransform()
  ctx.drawImage(vignette, Math.round(sx - vignette.width / 2), Math.round(sy - vignette.height / 2))
  enMetres(ctx)
}

function peindreVignette(texte: string, taille: number, couleur: string): HTMLCanvasElement {
  const vignette = createCanvas(1, Math.ceil(taille * 1.3) + 2 * MARGE)
  const ctx = vignette.getContext('2d')!
  const font = `${couleur ? 600 : 400} ${taille}px ${POLICE}`
  ctx.font = font
  vignette.width = Math.ceil(ctx.measureText(texte).width) + 2 * MARGE
  Object.assign(ctx, {
    font,
    textAlign: 'center',
    textBaseline: 'middle',
    lineJoin: 'round',
    lineWidth: 3,
    strokeStyle: SOMBRE,
    fillStyle: couleur || '#eee',
  })
  if (couleur) ctx.strokeText(texte, vignette.width / 2, vignette.height / 2)
  ctx.fillText(texte, vignette.width / 2, vignette.height / 2)
  return vignette
}
