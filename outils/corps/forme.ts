// A sheet's body reshapes the template rings when a person is built: it slims a man's torso, rounds the buttocks,
// and so on. The clay shows people as they stand in the game, so the rings hold the clay with that taken out again.
import { segmentShapes } from '../../src/characters/body/body'
import { createDefaultSpec } from '../../src/characters/spec'
import type { MeasuredTemplate, PartKind } from '../../src/characters/types'
import type { Figure } from './articulations'
import { anneauA, rayonA } from './repere'

const FORMES = {
  male: segmentShapes(createDefaultSpec('male').body),
  female: segmentShapes(createDefaultSpec('female').body),
}

/** The template radius that the default sheet of the figure's sex turns into `r`. */
export function deshabiller(figure: Figure, kind: PartKind, t: number, a: number, r: number): number {
  const formes = FORMES[figure]
  const forme = formes[kind]
  const ajout = forme(t, a, 0)
  // A woman's shoulder blades are laid on afterwards.
  if (kind === 'torso') r -= formes.backRelief?.(t, a) ?? 0
  return (r - ajout) / (forme(t, a, 1) - ajout)
}

const arrondi = (v: number) => Math.round(v * 1e4) / 1e4 + 0

/** A surface point as the game stores it: axis position, azimuth, radius over the raw ring's. */
export function coordonnees(
  raw: MeasuredTemplate,
  kind: PartKind,
  cm: number,
  t: number,
  a: number,
  r: number,
): [number, number, number] {
  const ring = anneauA(raw.parts[kind], t)
  const k = deshabiller('male', kind, t, a, r / cm) / rayonA(ring.r, a)
  return [arrondi(stocker(kind, t, a)), arrondi(a), arrondi(Math.max(0, k))]
}

/** The game draws in the pelvis's leg openings: stored positions allow for it. */
function stocker(kind: PartKind, t: number, a: number): number {
  if (kind === 'pelvis' && t > 0.52 && Math.abs(a) > 0.45 && Math.abs(a) < 2) return 0.52 + (t - 0.52) / 0.45
  return t
}
