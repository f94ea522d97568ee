// A house of one room, to look at and to test: four walls, and whatever the caller puts in.

import type { MapDocument, MapItem, Point2 } from '../../world/types'

export interface SalleDEssai {
  /** Its name, kind and floor material choose its style. */
  salle?: Partial<MapItem>
  /** Between the walls' centre lines, from the map's origin. */
  taille?: Point2
  hauteur?: number
  niveau?: number
  /** They get an id, and stand on the room's storey unless they name another. `f1` lies above it. */
  objets?: Partial<MapItem>[]
}

export function rectangle(x0: number, y0: number, x1: number, y1: number): Point2[] {
  // biome-ignore format: four corners
  return [[x0, y0], [x1, y0], [x1, y1], [x0, y1]]
}

export function salleDEssai({
  salle,
  taille = [8, 7],
  hauteur = 3.6,
  niveau = 0,
  objets = [],
}: SalleDEssai = {}): MapDocument {
  const pts = rectangle(0, 0, ...taille)
  const items: Partial<MapItem>[] = [
    { type: 'room', light: 'pénombre', pts, ...salle },
    { type: 'wall', kind: 'cloison', thickness: 0.15, pts: [...pts, pts[0]] },
    ...objets,
  ]
  return {
    format: 'vantorel-carte',
    version: 1,
    id: 'int-salle',
    kind: 'interieur',
    name: 'Salle',
    description: '',
    size: taille,
    floors: [
      { id: 'f0', name: 'Salle', elevation: niveau, height: hauteur },
      { id: 'f1', name: 'Dessus', elevation: niveau + hauteur + 0.2, height: 2.8 },
    ],
    items: items.map((item, i) => ({ id: `ess-${i}`, type: 'furniture', floor: 'f0', x: 0, y: 0, ...item })),
  }
}
