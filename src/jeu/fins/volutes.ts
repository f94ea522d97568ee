// The billows that fire and smoke are drawn with. Dozens lie over each other: smooth spots would melt into one blob.
import type { SpriteMaterialParameters, Texture } from 'three'
import { canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { between, rngOf } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'

const COTE = 128
/** Shares of the side: how far from the middle a lump may lie, and its radius there and at that distance. */
const BOSSES = { n: 34, ecart: 0.33, centre: 0.19, bord: 0.08 }
/** A lump's middle and rim. Fire is faint and red, so that it adds up to orange and yellow rather than to white. */
const TEINTES = {
  feu: { coeur: '255,185,70', bord: '220,100,20', alpha: 0.05 },
  fumee: { coeur: '255,255,255', bord: '150,150,150', alpha: 0.5 },
}

type Sorte = keyof typeof TEINTES

const peintes: Partial<Record<Sorte, Texture>> = {}

/** Each one turned its own way. */
export function volute(sorte: Sorte): SpriteMaterialParameters {
  peintes[sorte] ??= peindre(sorte)
  return { map: peintes[sorte], rotation: between(0, TAU) }
}

function peindre(sorte: Sorte): Texture {
  const { coeur, bord, alpha } = TEINTES[sorte]
  const { canvas, ctx } = canvas2d(COTE, COTE)
  const R = rngOf(sorte)
  for (let i = 0; i < BOSSES.n; i++) {
    const [angle, loin] = [TAU * R(), Math.sqrt(R())]
    const x = COTE * (0.5 + BOSSES.ecart * loin * Math.cos(angle))
    const y = COTE * (0.5 + BOSSES.ecart * loin * Math.sin(angle))
    const rayon = COTE * (BOSSES.centre + (BOSSES.bord - BOSSES.centre) * loin)
    const fondu = ctx.createRadialGradient(x, y, 0, x, y, rayon)
    fondu.addColorStop(0, `rgba(${coeur},${alpha})`)
    fondu.addColorStop(0.7, `rgba(${bord},${0.6 * alpha})`)
    fondu.addColorStop(1, `rgba(${bord},0)`)
    ctx.fillStyle = fondu
    ctx.fillRect(0, 0, COTE, COTE)
  }
  return canvasTexture(canvas, { filter: 'smooth' })
}
