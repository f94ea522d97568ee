// Everything that is put on a finished body, for `computeCharacter`, which sets the order.

import { buildClearance } from '../body/clearance'
import { buildFacialHair } from '../outfit/beard'
import { buildCollar, buildHood } from '../outfit/collar'
import { buildGlasses } from '../outfit/glasses'
import { buildHair } from '../outfit/hair'
import { hairCollision } from '../outfit/hair-collision'
import { buildHat } from '../outfit/hats'
import { buildHazmatHelmet } from '../outfit/helmet'
import { buildMask, wearsMask } from '../outfit/mask'
import { buildSkirt } from '../outfit/skirt'
import type {
  AtlasRegion,
  BodyParts,
  BuildContext,
  BuildStep,
  CharacterSpec,
  Clearance,
  CollarExtra,
  HairCollision,
  MeshBuilder,
  PaintJob,
  SkirtExtra,
} from '../types'

/** A step for a piece that only some clothes have. */
type GarmentStep<Extra> = (
  builder: MeshBuilder,
  context: BuildContext,
  extra: Extra,
  extras: PaintJob[],
) => void

export interface Steps {
  /** Skirts and the tails of coats. */
  buildSkirt: (
    builder: MeshBuilder,
    context: BuildContext,
    extra: SkirtExtra,
    extras: PaintJob[],
    outer: AtlasRegion,
    lining: AtlasRegion,
  ) => void
  buildCollar: GarmentStep<CollarExtra>
  buildHood: GarmentStep<{ mat: string }>
  buildClearance: (parts: BodyParts, builder: MeshBuilder) => Clearance
  buildHair: BuildStep
  buildFacialHair: BuildStep
  buildHat: BuildStep
  buildHazmatHelmet: BuildStep
  buildMask: BuildStep
  buildGlasses: BuildStep
  /** `first`: the first vertex after the clearance was taken. */
  hairCollision: (builder: MeshBuilder, first: number, context: BuildContext) => HairCollision | null

  wearsMask: (spec: CharacterSpec) => boolean
}

export const STEPS: Steps = {
  buildSkirt,
  buildCollar,
  buildHood,
  buildClearance,
  buildHair,
  buildFacialHair,
  buildGlasses,
  buildHat,
  buildHazmatHelmet,
  buildMask,
  wearsMask,
  hairCollision,
}
