// A yard and the ritual place on a meadow, for the tests and the looking page of the village's props.
import { registerHooks, registerModels } from '../../world/registre'
import type { MapDocument } from '../../world/types'
import { BRIC_MODELS, BRIC_PASSES } from '../bric'
import { RITUAL_PASSES } from '../rituel'
import { meadow, type Sketch } from './essai-dehors'

registerModels(BRIC_MODELS)
registerHooks({ ...BRIC_PASSES, ...RITUAL_PASSES })

// biome-ignore format: kind, variant, x, z
const YARD: [string, number, number, number][] = [
  ['corde à linge', 0, 20, 23], ['épouvantail', 0, 16.5, 20], ['potager', 0, 14, 19], ['latrines', 0, 26, 24],
  ['poulailler', 0, 25, 20], ['tas de bois', 0, 21, 27], ['tas de bois', 2, 22.5, 18], ['tonneau', 1, 24.6, 24],
  ['tonneau', 3, 19, 18.5], ['brouette', 0, 17.5, 17], ['botte de foin', 1, 16, 26], ['pompe', 0, 20.5, 20.5],
  ['caisse', 2, 20.5, 16.5], ['totem', 0, 13, 24], ['séchoir', 1, 28.5, 21],
]

export function yard(settings: Partial<MapDocument> = {}): MapDocument {
  return meadow(
    [40, 40],
    YARD.map(([kind, variant, x, y]) => ({ type: 'prop', kind, variant, x, y })),
    settings,
  )
}

/** Its centre is at 30, 30. */
export function ritualPlace(
  item: Partial<Sketch> = {},
  settings: Partial<MapDocument> = {},
  relief?: (x: number, z: number) => number,
): MapDocument {
  return meadow([60, 60], [{ type: 'prop', kind: 'place rituelle', x: 30, y: 30, ...item }], settings, relief)
}
