// What one does to the items of a map: choose, add, copy, turn, remove. Each change is one undo step.
import { mod } from '../../../shared/maths'
import { newItem } from '../../../world/map-model'
import type { MapItem, Point2 } from '../../../world/types'
import { flashMessage } from '../dialogues'
import { snapshotMap } from '../document'
import { annoncer, estInterieur, etat, requestRedraw, selection } from '../etat'
import { typeDe } from '../mots'
import { auCentimetre, decale, estOuverture, snapToWall } from './geometrie'

/** Metres: a shorter drag counts as a click. */
const GLISSE_MINIMAL = 0.4

export function selectItem(id: string | null): void {
  // Set before the signal, whose listeners run at once and read the new selection.
  etat.sel = id
  requestRedraw()
  annoncer('panneau')
}

export function poserPoint(type: string, [x, y]: Point2): void {
  // Taken before anything changes, so that one undo removes the new item and also brings back the
  // departures it replaced.
  snapshotMap()
  const item = nouveau(type, { x, y })
  if (estOuverture(item)) snapToWall(item)
  // Must come before the new item is added, or it would be removed with the old ones.
  if (type === 'spawn') retirerDeparts()
  ajouter(item)
}

export function poserRectangle(type: string, a: Point2, b: Point2): void {
  snapshotMap()
  const item = nouveau(type, { x: a[0], y: a[1] })
  const [w, d] = [Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])].map(auCentimetre)
  // Each axis is judged alone. A drag from (2, 2) to (8, 2.3) gives x = 5 and w = 6, while y stays
  // at 2 with the depth that `newItem` gave.
  if (w > GLISSE_MINIMAL) Object.assign(item, { x: (a[0] + b[0]) / 2, w })
  if (d > GLISSE_MINIMAL) Object.assign(item, { y: (a[1] + b[1]) / 2, d })
  ajouter(item)
}

export function finishShape(): void {
  const { draw } = etat
  if (!draw || !('pts' in draw)) return
  // Cleared before the count below, so a shape with too few points is dropped without an undo
  // step.
  etat.draw = null
  requestRedraw()
  // Only a point equal to the one just before it goes; a last point that closes the shape on its
  // first is kept.
  const pts = draw.pts.filter((point, i) => !memePoint(point, draw.pts[i - 1]))
  if (pts.length < (typeDe(draw.type)?.geom === 'poly' ? 3 : 2)) return
  snapshotMap()
  ajouter(nouveau(draw.type, { pts }))
}

export const memePoint = (a: Point2, b: Point2 | undefined): boolean => a[0] === b?.[0] && a[1] === b[1]

export function deleteSelected(): void {
  const item = selection()
  if (!item) return
  snapshotMap()
  etat.map.items = etat.map.items.filter(autre => autre !== item)
  selectItem(null)
}

export function duplicateSelected(): void {
  const item = selection()
  if (!item) return
  snapshotMap()
  // The deep clone keeps the copy from sharing its points with the original. The new id must
  // follow the clone to replace the old one; the item made for it is thrown away.
  ajouter({ ...structuredClone(item), id: newItem(item.type).id, ...decale(item, 1, 1) })
}

export function tournerSelection(degres: number): void {
  const item = selection()
  // Covers an empty selection as well as an item without a turn; a turn of 0 passes.
  if (item?.rot === undefined) return
  snapshotMap()
  item.rot = mod(item.rot + degres, 360)
  annoncer('panneau')
}

function nouveau(type: string, place: Partial<MapItem>): MapItem {
  const kind = etat.lastKind[type]
  return newItem(type, { ...place, ...(estInterieur() && { floor: etat.floor }), ...(kind && { kind }) })
}

function ajouter(item: MapItem): void {
  etat.map.items.push(item)
  selectItem(item.id)
}

function retirerDeparts(): void {
  const restants = etat.map.items.filter(item => item.type !== 'spawn')
  const retires = etat.map.items.length - restants.length
  etat.map.items = restants
  if (retires)
    flashMessage(
      `${retires > 1 ? 'Anciens départs retirés' : 'Ancien départ retiré'} : seul le nouveau compte`,
    )
}
