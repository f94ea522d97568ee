// A small camp made on the spot, for the tests and the looking page.
import { registerHooks, registerModels } from '../../world/registre'
import type { MapDocument, MapItem, MapWorld } from '../../world/types'
import { CAMP_MODELS, CAMP_PASSES } from '../labo'
import { CAR_MODELS, CAR_PASSES } from '../vehicules'
import { finished, meadow, type Sketch } from './essai-dehors'

/**
 * The fields of `more` come last in the spread, so they can add a turn or a variant and can also
 * replace the fields set before them. `y` is the plan's second axis, which becomes z in the world.
 */
export const prop = (kind: string, x: number, y: number, more: Partial<MapItem> = {}): Sketch => ({
  type: 'prop',
  kind,
  x,
  y,
  ...more,
})

/** Builds it in the finished look, with the camp's own families. */
export function pitched(map: MapDocument): MapWorld {
  // `finished` registers the outdoor, fence, accessory and building families but not these, so the
  // camp's own must be in the registry before it starts to build.
  registerModels({ ...CAMP_MODELS, ...CAR_MODELS })
  registerHooks({ ...CAMP_PASSES, ...CAR_PASSES })
  return finished(map)
}

/**
 * `fieldCamp` deals these out with `i % 4`, so that number has to follow the length of this list.
 * The ninth pose, at index 8, wears outfit 0 again.
 */
const OUTFITS = ['combinaison', 'blouse', 'garde armé', 'civil']
/**
 * A pose's index also sets its place in the line: the first stands at x = 33, the last at 33 + 1.2
 * × 8 = 42.6.
 */
const POSES = ['debout', 'penché', 'accroupi', 'assis', 'marche', 'porte', 'garde', 'patrouille', 'mort']

/** On a hillside: the dome in the north, the equipment along z = 50, the vehicles along z = 66. */
export function fieldCamp(): MapDocument {
  // biome-ignore format: a table
  const items: Sketch[] = [
    prop('enceinte de verre', 40, 24, { rot: 180 }),
    prop('météorite', 40, 24),
    prop('tente militaire', 24, 46, { rot: 150 }),
    prop('poste de travail', 46, 50),
    prop('poste de travail', 49, 50, { variant: 1 }),
    prop('générateur', 52, 50, { rot: 180 }),
    prop('caméra', 43.5, 50, { rot: 120 }),
    prop('marqueur jaune', 43, 51, { variant: 7 }),
    prop('projecteur', 34, 50, { rot: 20 }),
    prop('projecteur', 54, 56, { rot: -30 }),
    prop('projecteur', 22, 57, { rot: 20 }),
    ...[0, 1, 2].map(variant => prop('caisses de matériel', 55 + 3 * variant, 50, { variant })),
    prop('camion militaire', 12, 66, { rot: 30, variant: 1, traces: 10 }),
    prop('jeep', 24, 66, { variant: 2, traces: 12 }),
    prop('jeep', 32, 66, { variant: 1, rot: 60, eteint: true }),
    prop('voiture', 42, 66, { rot: -20, traces: 9 }),
    prop('voiture', 54, 66, { rot: 70, variant: 1 }),
    prop('voiture', 66, 66, { rot: 100, variant: 2 }),
    { type: 'path', kind: 'chemin', width: 4, pts: [[0, 84], [80, 82]] },
    { type: 'fence', kind: 'barrière métallique', height: 2, pts: [[44, 46], [68, 46], [68, 56]] },
    { type: 'cable', pts: [[52, 50.6], [54, 56]] },
    { type: 'cable', kind: 'gaine', pts: [[52, 50.6], [46, 53], [34, 50]] },
    ...POSES.map((pose, i) => ({ type: 'npc', pose, tenue: OUTFITS[i % 4], x: 33 + 1.2 * i, y: 55, rot: 140 })),
  ]
  // The slope falls from 7.2 m at z = 0 to nothing at z = 90, and a swell of 0.7 m either way runs
  // across it along x.
  return meadow([80, 90], items, { lumiere: 'jour' }, (x, z) => 0.08 * (90 - z) + 0.7 * Math.sin(x / 7))
}
