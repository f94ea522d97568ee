// The camcorder's network as its file describes it: fetched, and checked before any of its numbers enters a shader.

import type { PhotoLayer, PhotoModel } from '../types'
import type { Size } from './photo-gl'

/** The network's input: colour and depth, then normal and sky. */
export const INPUT = 'entree'
const INPUT_GROUPS = 2
const AFFINE_GROUPS = 3
const MOST = { channels: 1024, kernel: 15, stride: 8 }

/** Channels go in groups of four, one texel each. */
export interface LayerPlan extends PhotoLayer {
  /** Groups taken from `a` and from `b`, and those that it makes. */
  ga: number
  gb: number
  go: number
  /** Floats of one output group's weights on `a` (with the bias), and on `b`. */
  sizeA: number
  sizeB: number
}

export interface LoadedModel {
  layers: LayerPlan[]
  affine?: string
  weights: Float32Array
}

export async function fetchModel(address: string): Promise<LoadedModel> {
  const described = await fetch(address, { cache: 'no-cache' })
  if (!described.ok) throw new Error(`modèle absent (${address})`)
  const model: PhotoModel = await described.json()
  const stored = await fetch(new URL(model.poids, new URL(address, location.href)), { cache: 'no-cache' })
  if (!stored.ok) throw new Error(`poids absents (${model.poids})`)
  const bytes = await stored.arrayBuffer()
  const weights = new Float32Array(bytes, 0, Math.floor(bytes.byteLength / 4))
  return { layers: planLayers(model, weights.length), affine: model.affine, weights }
}

/** Throws for a model that can't run on a file of so many weights. */
export function planLayers({ couches, affine }: PhotoModel, floats: number): LayerPlan[] {
  if (!Array.isArray(couches) || !couches.length) throw new Error('modèle sans couche')
  const groups = new Map([[INPUT, INPUT_GROUPS]])
  const plans = couches.map(layer => {
    const plan = planLayer(layer, groups, floats)
    groups.set(plan.nom, plan.go)
    return plan
  })
  if (affine && groups.get(affine) !== AFFINE_GROUPS) throw new Error(`couche ${affine} : 12 canaux attendus`)
  return plans
}

function planLayer(layer: PhotoLayer, groups: ReadonlyMap<string, number>, floats: number): LayerPlan {
  const { nom, a, b, cin, cout, k, pas, w } = layer
  const demand = (holds: boolean, what: string) => {
    if (!holds) throw new Error(`couche ${nom} : ${what}`)
  }
  const whole = (field: string, value: unknown, least: number, most: number, multiple = 1) =>
    demand(
      typeof value === 'number' && value >= least && value <= most && value % multiple === 0,
      `« ${field} » impossible`,
    )

  demand(!groups.has(nom), 'nom déjà pris')
  whole('cin', cin, 4, MOST.channels, 4)
  if (b) whole('ca', layer.ca, 4, cin, 4)
  whole('cout', cout, 1, MOST.channels)
  whole('k', k, 1, MOST.kernel)
  whole('pas', pas, 1, MOST.stride)
  whole('w', w, 0, floats)
  const ga = (b ? layer.ca! : cin) / 4
  const gb = cin / 4 - ga
  demand(ga <= (groups.get(a) ?? 0), `entrée ${a} inconnue ou trop étroite`)
  demand(!b || gb <= (groups.get(b) ?? -1), `entrée ${b} inconnue ou trop étroite`)
  const plan = {
    ...layer,
    ga,
    gb,
    go: Math.ceil(cout / 4),
    sizeA: (k * k * ga * 4 + 1) * 4,
    sizeB: k * k * gb * 16,
  }
  demand(w + plan.go * (plan.sizeA + plan.sizeB) <= floats, 'poids incomplets')
  return plan
}

export function outputSize({ haut, pas }: Pick<PhotoLayer, 'haut' | 'pas'>, [w, h]: Size): Size {
  return haut ? [2 * w, 2 * h] : [Math.ceil(w / pas), Math.ceil(h / pas)]
}
