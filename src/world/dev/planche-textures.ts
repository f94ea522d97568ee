// Textures on the looking page: one by name, or all named ones side by side, each tiled 2 × 2.

import type { Texture } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { installGpuPainter } from '../textures/painter'
import * as t from '../textures/textures'
import { TILE_PAINTERS, tileTexture } from '../textures/tiles'

/**
 * The order here is the order on the sheet. `texture` searches this list too, so a texture missing
 * here and in `tuiles` can't be called up by name.
 */
const toutes = (): Texture[] => [
  ...['bouleau', ...t.BARK_TONES.keys()].map(t.barkTex),
  ...[...t.LEAF_TONES.keys()].map(t.leafTex),
  ...t.SOLS.map(t.groundTex),
  ...['épinette', 'sapin', 'pin', 'bouleau', 'érable', 'chêne', 'mort', 'buisson'].map(t.leafCardTex),
  ...['épinette', 'sapin', 'pin', 'fougères'].map(t.needleTex),
  ...[t.grassTex(true), t.grassTex(), t.singleLeafTex(), t.brokenWoodTex(), t.churnTex(), t.treelineTex()],
  ...[t.meteorTex(), t.meteorGlow(), t.haloTex(), t.smokeTex(), t.fogTex(), t.cloudTex(0.4), t.cloudTex(0.8)],
]

const tuiles = (): Texture[] => [...TILE_PAINTERS.keys()].map(tileTexture)

/** Cells of 128 pixels on a middle green, the colour least like any of them. */
function feuille(textures: Texture[], colonnes = 9): HTMLCanvasElement {
  // A cell has a margin of 4 pixels, 2 × 64 pixels of tiles, and the rest below for the name,
  // whose baseline lies 144 pixels down.
  const [cote, haut] = [136, 152]
  // The last row may stay partly empty: 20 textures in 9 columns make 3 rows, a canvas of 1224 ×
  // 456.
  const { canvas, ctx } = canvas2d(colonnes * cote, Math.ceil(textures.length / colonnes) * haut)
  ctx.fillStyle = '#41506a'
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  // Texture pixels stay hard-edged when they are scaled.
  ctx.imageSmoothingEnabled = false
  ctx.font = '11px sans-serif'
  for (const [i, texture] of textures.entries()) {
    const image = texture.image as HTMLCanvasElement
    const x = (i % colonnes) * cote + 4
    const y = Math.floor(i / colonnes) * haut + 4
    // The longer side becomes 64 pixels and the other keeps its proportion: an image of 32 × 128
    // is drawn 16 wide and 64 high.
    const h = (64 * image.height) / Math.max(image.width, image.height)
    const w = (64 * image.width) / Math.max(image.width, image.height)
    // The four copies touch, so an edge that doesn't continue on the opposite side shows as a
    // seam.
    for (const [a, b] of [
      [0, 0],
      [1, 0],
      [0, 1],
      [1, 1],
    ] as const)
      ctx.drawImage(image, x + a * w, y + b * h, w, h)
    ctx.fillStyle = '#fff'
    ctx.fillText(texture.name, x, y + 140)
  }
  return canvas
}

export default {
  textures: {
    texte: 'the named textures, all on one sheet; `tuiles` for the blockout’s grain',
    exemple: ['', 'tuiles'],
    montrer: async (question, renderer) => {
      // The painter is installed before the first texture is asked for, so that it is in place
      // when they are made.
      installGpuPainter(renderer)
      const textures = question.has('tuiles') ? tuiles() : toutes()
      // Gives microtasks that are already queued their turn before the sheet reads the images.
      await Promise.resolve()
      return { image: feuille(textures) }
    },
  },
  texture: {
    texte: 'one of them, by its name, tiled',
    exemple: ['nom=bark:épinette', 'nom=tuile:brick'],
    montrer: question => {
      const nom = question.get('nom')
      // The first match wins, with named textures before tiles. Both lists are built in full for
      // the search.
      const texture = [...toutes(), ...tuiles()].find(x => x.name === nom)
      // Without `nom` the search is for null, which no texture name equals, so that ends here as
      // well.
      if (!texture) throw new Error(`texture « ${nom} » inconnue`)
      return { image: texture, carreler: true }
    },
  },
} satisfies Planche
