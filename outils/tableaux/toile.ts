// The underpainting: washes, shapes and lines, in the finished picture's pixels with y down.
// It is held at twice that size, so that the brush has something to go by.
import { hexToRgb } from '../../src/shared/colours'
import { distanceToSegment, lerp, pointInPolygon, saturate, smoothstep } from '../../src/shared/maths'
import { type Generator, rngOf, uniform } from '../../src/shared/random'
import type { Profile } from '../../src/shared/shapes'
import { bruit } from '../sculpture/glaise'
import { lisser } from '../sculpture/maille'

export const FINESSE = 2

/** Left, top, right, bottom. */
type Zone = readonly number[]
type Couverture = (x: number, y: number) => number
/** x, y and the line's width there. */
export type Appui = readonly [number, number, number]

/** Noise with its finer echoes, about −1 to 1. */
export function nuee(x: number, y: number): number {
  return (
    0.6 * bruit(x, y, 1) +
    0.32 * bruit(2.1 * x, 2.1 * y, 2) +
    0.18 * bruit(4.3 * x, 4.3 * y, 3) +
    0.1 * bruit(9 * x, 9 * y, 4)
  )
}

function enveloppe(points: readonly (readonly number[])[], marge: number): Zone {
  const [xs, ys] = [points.map(p => p[0]), points.map(p => p[1])]
  return [Math.min(...xs) - marge, Math.min(...ys) - marge, Math.max(...xs) + marge, Math.max(...ys) + marge]
}

export class Toile {
  /** sRGB from 0 to 255, three a sample. */
  readonly rgb: Float32Array
  readonly hasard: Generator

  constructor(
    nom: string,
    readonly large: number,
    readonly haut: number,
  ) {
    this.rgb = new Float32Array(large * haut * FINESSE * FINESSE * 3)
    this.hasard = rngOf(`toile:${nom}`)
  }

  entre(a: number, b: number): number {
    return uniform(this.hasard, a, b)
  }

  /** Lays a colour as thickly as `couverture` says, from 0 to 1. */
  lavis(couleur: string, couverture: Couverture, zone?: Zone): void {
    const c = hexToRgb(couleur)
    this.parcourir(zone, (k, x, y) => {
      const part = saturate(couverture(x, y))
      if (part > 0) for (let j = 0; j < 3; j++) this.rgb[k + j] += (c[j] - this.rgb[k + j]) * part
    })
  }

  /** Colours from top to bottom, each with the height at which it is pure. */
  degrade(...paliers: [number, string][]): void {
    paliers.forEach(([y1, couleur], k) => {
      const y0 = paliers[k - 1]?.[0]
      this.lavis(couleur, (_, y) => (k ? (y - y0) / (y1 - y0) : 1))
    })
  }

  /** Light that is added, and falls off round an oval. */
  lueur(x: number, y: number, rx: number, ry: number, couleur: string, force = 1): void {
    const c = hexToRgb(couleur)
    this.parcourir([x - 3 * rx, y - 3 * ry, x + 3 * rx, y + 3 * ry], (k, px, py) => {
      const d = Math.hypot((px - x) / rx, (py - y) / ry)
      const part = force * Math.exp(-d * 1.3) * smoothstep(3, 2, d)
      for (let j = 0; j < 3; j++) this.rgb[k + j] += (255 - this.rgb[k + j]) * saturate((part * c[j]) / 255)
    })
  }

  tache(x: number, y: number, rx: number, ry: number, couleur: string, flou = 0.1, force = 1): void {
    const bord: Couverture = (px, py) =>
      force * smoothstep(1 + flou, 1 - flou, Math.hypot((px - x) / rx, (py - y) / ry))
    this.lavis(couleur, bord, [x - 2 * rx, y - 2 * ry, x + 2 * rx, y + 2 * ry])
  }

  forme(couleur: string, contour: Profile, force: number | Couverture = 1): void {
    const part = typeof force === 'number' ? () => force : force
    this.lavis(couleur, (x, y) => (pointInPolygon(contour, x, y) ? part(x, y) : 0), enveloppe(contour, 1))
  }

  pan(couleur: string, x: number, y: number, large: number, haut: number, force = 1): void {
    this.lavis(couleur, () => force, [x, y, x + large, y + haut])
  }

  /** A smooth line through its points. */
  trait(couleur: string, appuis: readonly Appui[], force = 1): void {
    const ligne = lisser(
      appuis.map(([x, y, l]) => [x, y, 0, l / 2]),
      appuis.length > 2 ? appuis.length * 4 : 6,
    )
    for (let k = 1; k < ligne.length; k++) {
      const [a, b] = [ligne[k - 1], ligne[k]]
      const r = (a[3] + b[3]) / 2
      const bord: Couverture = (x, y) =>
        force * saturate(2 * (r - distanceToSegment(x, y, a[0], a[1], b[0], b[1])) + 0.5)
      this.lavis(couleur, bord, enveloppe([a, b], r + 1))
    }
  }

  /** Still water below `rive`, which shows what stands above it. */
  miroir(rive: number, eau: string, trouble: number): void {
    const [avant, c] = [this.rgb.slice(), hexToRgb(eau)]
    this.parcourir([0, rive, this.large, this.haut], (k, x, y) => {
      const onde = bruit(x / 16, y / 1.1) * (1 + (y - rive) * 0.09)
      const source = this.rang(x + onde, 2 * rive - y + onde * 1.6)
      for (let j = 0; j < 3; j++) this.rgb[k + j] = lerp(avant[source + j], c[j], trouble)
    })
  }

  private rang(x: number, y: number): number {
    const borne = (v: number, max: number) => Math.floor(saturate(v / max) * (max * FINESSE - 1))
    return 3 * (borne(y, this.haut) * this.large * FINESSE + borne(x, this.large))
  }

  private parcourir(zone: Zone | undefined, faire: (k: number, x: number, y: number) => void): void {
    const [x0, y0, x1, y1] = (zone ?? [0, 0, this.large, this.haut]).map(v =>
      Math.max(0, Math.round(v * FINESSE)),
    )
    const [large, haut] = [this.large * FINESSE, this.haut * FINESSE]
    for (let j = y0; j < Math.min(haut, y1); j++) {
      for (let i = x0; i < Math.min(large, x1); i++)
        faire(3 * (j * large + i), (i + 0.5) / FINESSE, (j + 0.5) / FINESSE)
    }
  }
}
