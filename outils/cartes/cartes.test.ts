/*
 * Checks the map files in the game folder in two ways. The raw text of each generated map must
 * equal what its generator gives now, while the parsed `ext-` and `int-` maps are checked for
 * sound items, openings set in walls and named strangers without a sheet. The helpers below
 * collect faults as text or item ids, so a failed test names the items to mend.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { carte } from '../../app/serveur/http'
import { segmentDistance } from '../../src/world/geo'
import { ITEM_TYPES } from '../../src/world/map-model'
import type { MapDocument, MapItem, Point2 } from '../../src/world/types'
import { CARTES, fichierDe } from './toutes'

const DOSSIER = 'app/jeu/worlds'
const lire = (name: string) => readFileSync(join(DOSSIER, name), 'utf8')

// Compares outside `expect`, so a stale map gives the short message and not a diff of two whole
// files.
test.each(Object.keys(CARTES))('%s is in the game as its generator makes it', id => {
  expect(fichierDe(id) === lire(`${id}.json`), 'relancer outils/cartes/cartes.ts').toBe(true)
})

/**
 * Read while the file loads, since `describe.each` needs its list before any test runs.
 */
const maps = readdirSync(DOSSIER)
  .filter(name => /^(ext|int)-[\w-]+\.json$/.test(name))
  .map(name => carte(DOSSIER, name.slice(0, -'.json'.length)) as MapDocument)

describe.each(maps.map(map => [map.id, map] as const))('%s', (_, map) => {
  test('has only items that builders and editor know, each with its own id, on the map', () => {
    expect(new Set(map.items.map(item => item.id)).size).toBe(map.items.length)
    const faults = map.items.flatMap(item => faultsOf(item, map).map(fault => `${item.id} : ${fault}`))
    expect(faults).toEqual([])
  })

  test('has every window and inner door in a wall', () => {
    // Outer doors are exempt: on a map that isn't `interieur` only windows must touch a wall.
    const loose = map.items.filter(
      item =>
        (item.type === 'window' || (item.type === 'door' && map.kind === 'interieur')) && !inWall(item, map),
    )
    expect(loose.map(item => item.id)).toEqual([])
  })
})

test('whoever has a name and no uniform has a sheet of his own, and so the age and clothes of the story', () => {
  const strangers = maps
    .filter(({ id }) => !id.includes('essai'))
    .flatMap(({ items }) => items)
    .filter(({ type, name, tenue, perso }) => type === 'npc' && name && tenue === 'civil' && !perso)
  expect(strangers.map(({ name }) => name)).toEqual([])
})

function faultsOf(item: MapItem, map: MapDocument): string[] {
  // An unknown type ends the check here, because the lines below need its entry in `ITEM_TYPES`.
  if (!Object.hasOwn(ITEM_TYPES, item.type)) return [`type ${item.type}`]
  const { fields, geom, maps: kinds } = ITEM_TYPES[item.type]
  const faults: string[] = []
  if (!(kinds as readonly string[]).includes(map.kind)) faults.push(`pas sur une carte ${map.kind}`)
  for (const { key, options } of fields) {
    const value = (item as unknown as Record<string, unknown>)[key]
    if (options && value !== undefined && !options.includes(value as string)) faults.push(`${key} ${value}`)
  }
  const points: Point2[] = geom === 'poly' || geom === 'line' ? (item.pts ?? []) : [[item.x, item.y]]
  if (points.length < (geom === 'poly' ? 3 : geom === 'line' ? 2 : 1)) faults.push('trop peu de points')
  const [w, d] = map.size
  if (!points.every(([x, y]) => x >= 0 && y >= 0 && x <= w && y <= d)) faults.push('hors de la carte')
  if (item.floor && !map.floors?.some(floor => floor.id === item.floor)) faults.push(`étage ${item.floor}`)
  return faults
}

/**
 * Measures from the opening's centre to each wall segment of the same floor. With the default
 * thickness the limit is 0.15 / 2 + 0.35 = 0.425.
 */
function inWall(opening: MapItem, map: MapDocument): boolean {
  return map.items.some(
    wall =>
      wall.type === 'wall' &&
      wall.floor === opening.floor &&
      wall.pts!.some(
        (point, i) =>
          i > 0 &&
          segmentDistance(opening.x, opening.y, wall.pts![i - 1], point) <
            (wall.thickness ?? 0.15) / 2 + 0.35,
      ),
  )
}
