// What map makers work with: relief, ground and items of one map, with ids that stay the same from run to run.
import { differences } from '../../src/shared/evenements'
import { smoothstep } from '../../src/shared/maths'
import { hashStr } from '../../src/shared/random'
import { pointInPolygon, polylineDistance } from '../../src/world/geo'
import { newItem, newMap } from '../../src/world/map-model'
import { fbm } from '../../src/world/textures/tex'
import type { MapDocument, MapItem, Point2, Terrain } from '../../src/world/types'
import { FICHES } from './distribution'

export type Champ = (x: number, y: number, hauteur: number) => number

export class Chantier {
  readonly map: MapDocument

  constructor(kind: string, settings: Partial<MapDocument> & { id: string; size: [number, number] }) {
    this.map = { ...newMap(kind, { id: settings.id, size: settings.size }), ...settings }
  }

  /** The same place at another moment of the story. Relief and ground stay those of `base`. */
  static evenement(
    base: MapDocument,
    id: string,
    nom: string,
    ordre: number,
    settings: Partial<MapDocument>,
  ) {
    const evenement = { base: base.id, nom, ordre }
    return new Chantier(base.kind, { ...structuredClone(base), ...settings, id, evenement })
  }

  /** Takes away the items that the test accepts. */
  retire(test: (item: MapItem) => boolean): this {
    this.map.items = this.map.items.filter(item => !test(item))
    return this
  }

  private get terrain(): Terrain {
    return this.map.terrain!
  }

  /** Gives every vertex a new height. */
  relief(champ: Champ): this {
    const { cols, rows, step, height } = this.terrain
    for (let r = 0; r < rows; r++) {
      for (let c = 0; c < cols; c++) {
        const k = r * cols + c
        height[k] = Math.round(champ(c * step, r * step, height[k]) * 100) / 100
      }
    }
    return this
  }

  /** Height at a point, as the built world has it but for the fold of a cell. */
  hauteur(x: number, y: number): number {
    const { cols, rows, step, height } = this.terrain
    const u = Math.min(Math.max(x / step, 0), cols - 1.0001)
    const v = Math.min(Math.max(y / step, 0), rows - 1.0001)
    const [c, r] = [Math.floor(u), Math.floor(v)]
    const h = (i: number, j: number) => height[(r + j) * cols + c + i]
    const haut = h(0, 0) + (h(1, 0) - h(0, 0)) * (u - c)
    const bas = h(0, 1) + (h(1, 1) - h(0, 1)) * (u - c)
    return haut + (bas - haut) * (v - r)
  }

  /**
   * Lays the bed of a road into the relief: level across, evened out along, with banks `talus` wide.
   * `leve` raises it above the ground that was there.
   */
  assise(pts: Point2[], width: number, talus = 3, leve = 0): this {
    const axe = jalons(pts, 1)
    const brut = axe.map(([x, y]) => this.hauteur(x, y))
    const lisse = brut.map((_, i) => {
      const voisins = brut.slice(Math.max(0, i - 9), i + 10)
      return voisins.reduce((a, b) => a + b, 0) / voisins.length + leve
    })
    return this.relief((x, y, h) => {
      let pres = 0
      let distance = Number.POSITIVE_INFINITY
      axe.forEach(([ax, ay], i) => {
        const d = Math.hypot(x - ax, y - ay)
        if (d < distance) [distance, pres] = [d, i]
      })
      return lisse[pres] + (h - lisse[pres]) * smoothstep(width / 2 + 0.8, width / 2 + 0.8 + talus, distance)
    })
  }

  /** Paints the cells whose middle the test accepts. */
  sol(ground: string, test: (x: number, y: number) => boolean): this {
    const { cols, rows, step, ground: cells } = this.terrain
    const index = this.map.grounds!.indexOf(ground)
    if (index < 0) throw new Error(`sol inconnu : ${ground}`)
    for (let r = 0; r < rows - 1; r++) {
      for (let c = 0; c < cols - 1; c++) {
        if (test((c + 0.5) * step, (r + 0.5) * step)) cells[r * (cols - 1) + c] = index
      }
    }
    return this
  }

  /** One item; its id comes from its type and place unless the story needs a name for it. */
  pose(type: string, fields: Partial<MapItem>): MapItem {
    const lieu = JSON.stringify([fields.floor, fields.pts ?? [fields.x, fields.y]])
    const id = fields.id ?? `${type.slice(0, 3)}-${code(`${this.map.id}:${type}:${fields.kind}:${lieu}`)}`
    if (this.map.items.some(item => item.id === id)) throw new Error(`${this.map.id} : deux fois ${id}`)
    const quelquun = type === 'npc' || type === 'monster'
    const perso = fields.perso ?? (quelquun ? FICHES.get(fields.name) : undefined)
    const item = newItem(type, { ...arrondi(fields), ...(perso && { perso }), id })
    this.map.items.push(item)
    return item
  }

  /** Several points of one type and kind: [x, y, further fields]. */
  semer(type: string, kind: string, places: [number, number, Partial<MapItem>?][]): void {
    for (const [x, y, more] of places) this.pose(type, { kind, x, y, ...more })
  }
}

/** Soft hills: about −1 to 1, `metres` from one to the next. */
export function collines(seed: number, metres: number): (x: number, y: number) => number {
  const noise = fbm(seed, 4, 3)
  return (x, y) => noise(x / (4 * metres), y / (4 * metres)) * 2 - 1
}

export function pres(pts: Point2[], distance: number): (x: number, y: number) => boolean {
  return (x, y) => polylineDistance(pts, x, y) < distance
}

export function dans(pts: Point2[]): (x: number, y: number) => boolean {
  return (x, y) => pointInPolygon(pts, x, y)
}

/** Points along a line, `pas` metres apart. */
export function jalons(pts: Point2[], pas: number): Point2[] {
  const points: Point2[] = [pts[0]]
  for (let i = 1; i < pts.length; i++) {
    const [ax, ay] = pts[i - 1]
    const [bx, by] = pts[i]
    const n = Math.max(1, Math.round(Math.hypot(bx - ax, by - ay) / pas))
    for (let k = 1; k <= n; k++) points.push([ax + ((bx - ax) * k) / n, ay + ((by - ay) * k) / n])
  }
  return points
}

/** An outline of `n` points that is nearly an ellipse. */
export function cercle(x: number, y: number, rx: number, ry: number, n: number): Point2[] {
  return Array.from({ length: n }, (_, k) => {
    const angle = (k / n) * 2 * Math.PI
    const bosse = 1 + 0.08 * Math.sin(3 * angle + x)
    return [x + rx * bosse * Math.cos(angle), y + ry * bosse * Math.sin(angle)]
  })
}

/** The `rot` of something that points from a to b: 0 north, 90 east. */
export function cap(ax: number, ay: number, bx: number, by: number): number {
  return Math.round((Math.atan2(bx - ax, ay - by) * 180) / Math.PI + 360) % 360
}

/**
 * The file's text: settings a line each, relief a row of the grid a line, items a line each. Of an event only
 * its differences from `base` are kept.
 */
export function texte(map: MapDocument, base?: MapDocument): string {
  const lignes = Object.entries(base ? differences(base, map) : map).map(([key, value]) => {
    if (key === 'items' || key === 'ajouts')
      return `  "${key}": [\n${(value as MapItem[]).map(o => `    ${JSON.stringify(o)}`).join(',\n')}\n  ]`
    if (key === 'terrain') return `  "terrain": ${grille(value)}`
    return `  ${JSON.stringify(key)}: ${JSON.stringify(value)}`
  })
  return `{\n${lignes.join(',\n')}\n}\n`
}

function grille({ step, cols, rows, height, ground }: Terrain): string {
  const rangees = (list: number[], width: number) =>
    Array.from({ length: list.length / width }, (_, r) => `      ${list.slice(r * width, (r + 1) * width)}`)
  return `{
    "step": ${step},
    "cols": ${cols},
    "rows": ${rows},
    "height": [\n${rangees(height, cols).join(',\n')}\n    ],
    "ground": [\n${rangees(ground, cols - 1).join(',\n')}\n    ]
  }`
}

function code(text: string): string {
  return hashStr(text).toString(36).padStart(7, '0').slice(-6)
}

/** Centimetres are enough for a map. */
function arrondi<T>(value: T): T {
  if (typeof value === 'number') return (Math.round(value * 100) / 100) as T
  if (Array.isArray(value)) return value.map(arrondi) as T
  if (value && typeof value === 'object') {
    return Object.fromEntries(Object.entries(value).map(([k, v]) => [k, arrondi(v)])) as T
  }
  return value
}
