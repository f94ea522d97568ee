// What stands at one point of a map, as the editor draws it: doors and windows as bars, the rest as pictographs.
import { DEGREES } from '../../../shared/maths'
import type { ItemTypeInfo, MapItem } from '../../../world/types'
import { estOuverture, rayonDe } from '../edition/geometrie'
import { etat } from '../etat'
import { type Ctx, cercle, drawLabel, encrer, peindre, SELECTION, tracer } from './traits'
import { tamponner } from './vignettes'
import { px } from './vue'

type ParSorte = Map<string | undefined, string>

/**
 * Colours of the discs that stand for trees in a wide view; other kinds are dark green.
 */
const DISQUES: ParSorte = new Map([
  ['mort', '#5a4a3a'],
  ['bouleau', '#7a9a4a'],
])
const ARBRES: ParSorte = new Map([
  ['mort', '🪵'],
  ['souche', '🪵'],
  ['bouleau', '🌳'],
  ['érable', '🌳'],
  ['chêne', '🌳'],
])
/** Pixels per metre. */
const ZOOM_DES_ARBRES = 3
/**
 * Pixels per metre; at or below this the names of openings are left out.
 */
const ZOOM_DES_NOMS_DE_PORTES = 12
/** Pixels: a mistyped scale must not ask for a giant picture. */
const PLUS_GRAND = 512

export function dessinerPoint(ctx: Ctx, item: MapItem, type: ItemTypeInfo, choisi: boolean): void {
  const { x, y } = item
  if (estOuverture(item)) {
    ouverture(ctx, item, choisi)
    return
  }
  // A missing or zero radius draws no zone.
  if (item.type === 'monster' && item.radius) {
    cercle(ctx, x, y, item.radius)
    peindre(ctx, '#b3261e22')
    encrer(ctx, '#b3261e88', px(1))
  }
  // In a wide view trees are plain discs, even with the icon layer off. Closer up they are
  // pictographs and follow that layer.
  if (item.type === 'tree' && etat.cam.z < ZOOM_DES_ARBRES) {
    cercle(ctx, x, y, rayonDe(item))
    peindre(ctx, DISQUES.get(item.kind) ?? '#2f5a2a')
    if (choisi) encrer(ctx, SELECTION, px(2))
  } else if (etat.layers.icons) {
    // A tree kind without its own sign falls back on the icon of its type, then on a dot.
    pictogramme(ctx, item, (item.type === 'tree' && ARBRES.get(item.kind)) || type.icon || '•', choisi)
  }
}

function pictogramme(ctx: Ctx, item: MapItem, signe: string, choisi: boolean): void {
  const { x, y } = item
  const rayon = rayonDe(item)
  // The diameter in whole pixels, at least 14: a radius of 0.5 m gives 20 at zoom 20, and 14 at
  // zoom 10. Rounding also limits how many sizes the stamp cache must hold.
  const taille = Math.round(Math.max(14, 2 * rayon * etat.cam.z))
  tamponner(ctx, signe, x, y, Math.min(taille, PLUS_GRAND))
  if (choisi) {
    cercle(ctx, x, y, px(0.7 * taille))
    encrer(ctx, SELECTION, px(2))
  }
  // Stamped directly, so the count shows even when the label layer is off.
  if (item.type === 'monster' && (item.count ?? 1) > 1) {
    tamponner(ctx, `×${item.count}`, x + px(taille * 0.6), y - px(taille * 0.5), 11, '#ff9a8a')
  }
  // Below the sign by its radius or 12 pixels, whichever is more, and 8 pixels further.
  if (item.type !== 'tree') drawLabel(ctx, item.name, x, y + Math.max(rayon, px(12)) + px(8), '#f1e7c8', 11)
}

function ouverture(ctx: Ctx, item: MapItem, choisi: boolean): void {
  // Missing or zero becomes 0.9 m. The sign is dropped because `arc` throws on a negative radius.
  const largeur = Math.abs(item.width || 0.9)
  const porte = item.type === 'door'
  // Either a kind that contains this stem or a key is enough to show the opening as locked.
  const fermee = String(item.kind).includes('verrouill') || item.key
  const teinte = fermee ? '#e05050' : '#e8c070'
  const couleur = porte ? teinte : '#7fc0e8'
  const epaisseur = Math.max(0.12, px(3))
  ctx.save()
  ctx.translate(item.x, item.y)
  ctx.rotate((item.rot ?? 0) * DEGREES)
  tracer(ctx, [
    [-largeur / 2, 0],
    [largeur / 2, 0],
  ])
  encrer(ctx, couleur, epaisseur)
  if (porte && item.kind !== 'arche' && item.kind !== 'trappe') {
    // The swing is a quarter circle hinged at the left end, with the opening's width as its
    // radius. `inverse` puts it on the other side of the bar.
    const debut = item.sens === 'inverse' ? -Math.PI / 2 : 0
    ctx.beginPath()
    ctx.arc(-largeur / 2, 0, largeur, debut, debut + Math.PI / 2)
    encrer(ctx, couleur, px(1))
  }
  if (choisi) {
    ctx.beginPath()
    ctx.rect(-largeur / 2 - px(3), -epaisseur / 2 - px(3), largeur + px(6), epaisseur + px(6))
    encrer(ctx, SELECTION, px(2))
  }
  ctx.restore()
  // Back in map axes, so the name sits 0.6 m above the centre however the opening is turned. It
  // needs the icon layer as well as the label layer.
  if (etat.layers.icons && etat.cam.z > ZOOM_DES_NOMS_DE_PORTES)
    drawLabel(ctx, item.name, item.x, item.y - 0.6, '#e8c070', 10)
}
