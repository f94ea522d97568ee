// Everything that is put on a finished body, for `computeCharacter`, which sets the order.
import { buildFacialHair } from './beard'
import { buildClearance } from './clearance'
import { buildCollar, buildHood } from './collar'
import { buildGlasses } from './glasses'
import { buildHair } from './hair'
import { hairCollision } from './hair-collision'
import { buildHat } from './hats'
import { buildHazmatHelmet } from './helmet'
import { buildMask, wearsMask } from './mask'
import { buildSkirt } from './skirt'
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
} from './types'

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
