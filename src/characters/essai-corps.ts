// A whole body without the rest of a person, for tests of what stands on it.
import { atlasLayout } from './atlas'
import { bodySegmentDefs } from './body'
import { buildBodySegments } from './body-segments'
import { garmentLayers } from './garments'
import { MeshBuilder } from './mesh-builder'
import { computeRig } from './rig'
import { createDefaultSpec } from './spec'
import { bodyTemplate } from './template'
import type {
  BuiltBody,
  CharacterSpec,
  DetailLevel,
  GarmentLayer,
  SegmentContext,
  SegmentName,
} from './types'

/** The row `normal`. */
export const ESSAI_DETAIL: DetailLevel = {
  torso: 12,
  head: 12,
  limb: 8,
  hand: 6,
  foot: 8,
  ringStep: 1,
  hair: 12,
  extra: 12,
  subdiv: 2,
  uvTol: 2.5,
}

/**
 * Gathers what the body's segments are built from, in the order in which one thing needs another:
 * the template and the garments first, then the rig, which takes the height of the sole from them.
 */
export function essaiContexte(
  spec: CharacterSpec = createDefaultSpec('male'),
  taille = 512,
): SegmentContext & { gb: MeshBuilder } {
  const prof = bodyTemplate(spec.body.sex)
  const garments = garmentLayers(spec)
  const rig = computeRig(spec, prof, garments.sole)
  const gb = new MeshBuilder(taille)
  // The atlas and the builder must have the same size: the builder divides texel coordinates by
  // its own.
  return { spec, prof, rig, garments, atlas: atlasLayout(taille), detail: ESSAI_DETAIL, gb }
}

export function essaiCorps(
  spec?: CharacterSpec,
  taille?: number,
): SegmentContext & BuiltBody & { gb: MeshBuilder } {
  // Arguments left out arrive as undefined and so take the defaults of `essaiContexte`.
  const context = essaiContexte(spec, taille)
  // What the segments return goes over the context where names coincide. The builder `gb` comes
  // back with the body in it, ready for build().
  return { ...context, ...buildBodySegments(context) }
}

/** One part in clothes of the test's own; nothing is emitted. */
export function essaiSegment(name: SegmentName, items: GarmentLayer[] = [], sole = 0) {
  const context = essaiContexte()
  // Must come before `bodySegmentDefs`, which is given this context. The rig is already computed
  // by now, with the default man's own sole.
  context.garments = { ...context.garments, items, sole }
  const { defs, make } = bodySegmentDefs(context)
  // The name has to be among the rows that the default man gets.
  return make(defs.find(row => row.name === name)!)
}
