// From a sheet to a person: `computeCharacter` does the heavy work and also runs in a worker,
// `assembleCharacter` puts the result into a scene. Everybody in the game comes through `buildCharacter`.

import { atlasLayout } from '../atlas'
import { buildBodySegments } from '../body/body-segments'
import { standingRig } from '../body/carriage'
import { garmentLayers } from '../body/garments'
import { MeshBuilder } from '../body/mesh-builder'
import { bodyTemplate } from '../body/template'
import { resolveBadge } from '../outfit/badges'
import { openFront } from '../outfit/skirt'
import { paintFinishAtlas } from '../paint/finish'
import { paintAtlas } from '../paint/paint'
import type {
  BuildContext,
  BuildOptions,
  Character,
  CharacterBuild,
  CharacterSpec,
  PaintJob,
  ReservedBuild,
} from '../types'
import { assembleCharacter } from './assemble'
import { detailOf, textureSizeOf } from './detail'
import { STEPS } from './steps'
import { hazmatHair, prepareSpec, wearsHazmatHelmet } from './wear'

/** Answers with a build that was finished beforehand, for a prepared sheet. */
export type ReserveHook = (spec: CharacterSpec, options: BuildOptions) => ReservedBuild | null

let reserve: ReserveHook | null = null

/** Who keeps finished builds plugs in here; there is one place. */
export function brancherReserve(hook: ReserveHook): void {
  reserve = hook
}

/** `reserved` is a finished build to take; null builds anew without asking the reserve. */
export function buildCharacter(
  sheet: unknown,
  options: BuildOptions = {},
  reserved?: ReservedBuild | null,
): Character {
  const spec = prepareSpec(sheet)
  const ready = reserved === undefined && !options.faceRef ? reserve?.(spec, options) : reserved
  if (ready) return assembleCharacter(ready.F, options, ready.badge, spec)
  const badge = resolveBadge(spec, options.badges)
  try {
    return assembleCharacter(computeCharacter(spec, options, badge.text), options, badge, spec)
  } catch (error) {
    badge.release()
    throw error
  }
}

/**
 * Geometry and textures of a prepared sheet; touches no scene. The order of the steps is binding: hair lies
 * over collars, hats over hair, masks over beards, and each reads what the earlier ones left in the mesh.
 */
export function computeCharacter(
  spec: CharacterSpec,
  options: BuildOptions = {},
  badge = '',
): CharacterBuild {
  const detail = detailOf(options)
  const atlas = atlasLayout(textureSizeOf(options))
  const prof = bodyTemplate(spec.body.sex)
  const garments = garmentLayers(spec)
  const rig = standingRig({ spec, prof, garments, atlas, detail })
  const gb = new MeshBuilder(atlas.size)
  const glass = new MeshBuilder(atlas.size)
  const body = buildBodySegments({ spec, prof, rig, garments, atlas, detail, gb })

  const context: BuildContext = { spec, rig, detail, atlas, parts: body.parts, glass }
  const extras: PaintJob[] = []
  const { regions } = atlas
  const { skirt, tails, collar, hood } = garments.extras
  if (skirt) STEPS.buildSkirt(gb, context, skirt, extras, regions.skirt, regions.lining)
  extras.push(...openFront(body.parts.pelvis, garments.mats))
  if (tails) STEPS.buildSkirt(gb, context, tails, extras, regions.tails, regions.tailsLining)
  if (collar) STEPS.buildCollar(gb, context, collar, extras)
  if (hood) STEPS.buildHood(gb, context, hood, extras)
  context.clearance = STEPS.buildClearance(body.parts, gb)

  const dressed = gb.count
  const helmet = wearsHazmatHelmet(spec)
  context.spec = hazmatHair(spec)
  STEPS.buildHair(gb, context, extras)
  context.spec = spec
  STEPS.buildFacialHair(gb, context, extras)
  STEPS.buildHat(gb, context, extras)
  STEPS.buildHazmatHelmet(gb, context, extras)
  if (!helmet) {
    STEPS.buildMask(gb, context, extras)
    if (!STEPS.wearsMask(spec)) STEPS.buildGlasses(gb, context, extras)
  }
  const hairCol = STEPS.hairCollision(gb, dressed, context)

  const geometry = gb.build()
  const visor = glass.count > 0 ? glass.build() : null
  glass.dispose()
  gb.dispose()
  const { mats } = garments
  const { faceRef } = options
  const painted = { atlas, body, extras, mats, faceRef, badge, geometry }
  return {
    spec,
    rig,
    parts: body.parts,
    geometry,
    glass: visor,
    map: paintAtlas({ ...painted, spec: hazmatHair(spec) }),
    finishMap: paintFinishAtlas({ ...painted, spec }),
    hairJoints: context.hairJoints ?? {},
    hairLength: context.hairLength,
    hairCol,
    clearance: context.clearance,
  }
}
