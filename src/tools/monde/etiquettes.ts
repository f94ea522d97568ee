// The names that float over a map: buildings, rooms, doors, people. The nearest are shown, on elements that are
// used again from frame to frame.
import { type Camera, Vector3 } from 'three'
import { clamp } from '../../shared/maths'
import type { MapWorld, WorldLabel } from '../../world/types'
import { el, remplir } from '../elements'

const MAX_LABELS = 42
/** Pixels at the top of the window that belong to header and toolbar. */
const SOUS_LA_BARRE = 94
const HORS_CHAMP = 1.1

/** A label on the screen; `x` and `y` in window pixels. */
interface Placee {
  label: WorldLabel
  distance: number
  x: number
  y: number
  opacite: number
}

const _point = new Vector3()
const _reserve: Placee[] = []
const _placees: Placee[] = []

const parDistance = (a: Placee, b: Placee) => a.distance - b.distance

/** Nearest first. The answer is overwritten by the next call. */
export function placerEtiquettes(
  { labels, floors }: Pick<MapWorld, 'labels' | 'floors'>,
  camera: Camera,
  etage: string | null,
  largeur: number,
  hauteur: number,
): readonly Placee[] {
  _placees.length = 0
  for (const label of labels) {
    if (label.floor && floors.length && etage && label.floor !== etage) continue
    const distance = _point.copy(label).distanceTo(camera.position)
    if (distance > label.max) continue
    const { x, y, z } = _point.project(camera)
    const haut = ((1 - y) / 2) * hauteur
    if (Math.abs(z) > 1 || Math.max(Math.abs(x), Math.abs(y)) > HORS_CHAMP || haut < SOUS_LA_BARRE) continue

    const placee = (_reserve[_placees.length] ??= { label, distance, x, y, opacite: 1 })
    placee.label = label
    placee.distance = distance
    placee.x = ((x + 1) / 2) * largeur
    placee.y = haut
    placee.opacite = clamp(1.25 - distance / label.max, 0.25, 1)
    _placees.push(placee)
  }
  _placees.sort(parDistance)
  _placees.length = Math.min(_placees.length, MAX_LABELS)
  return _placees
}

export class Etiquettes {
  private readonly pool: { element: HTMLElement; cle: string }[] = []

  constructor(private readonly calque: HTMLElement) {}

  updateLabels(world: MapWorld, camera: Camera, etage: string | null): void {
    const placees = placerEtiquettes(world, camera, etage, innerWidth, innerHeight)
    for (let i = 0; i < placees.length; i++) {
      const { label, x, y, opacite } = placees[i]
      const { style } = this.elementPour(i, label)
      style.transform = `translate(${Math.round(x)}px, ${Math.round(y)}px) translate(-50%, -100%)`
      style.opacity = opacite.toFixed(2)
    }
    for (let i = 0; i < this.pool.length; i++) this.pool[i].element.hidden = i >= placees.length
  }

  private elementPour(rang: number, { cls = '', text, sub = '' }: WorldLabel): HTMLElement {
    const place = (this.pool[rang] ??= { element: this.calque.appendChild(el('div')), cle: '' })
    const cle = `${cls}|${text}|${sub}`
    if (place.cle !== cle) {
      place.cle = cle
      place.element.className = cls
      remplir(place.element, text, sub && el('small', '', sub))
    }
    return place.element
  }
}
