/*
 * Builds each stored exterior and interior map in both render modes and fails on any console
 * warning. It then checks that the spawn isn't pushed aside by obstacles and, indoors, that the
 * rooms hang together.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { buildExterior } from './build'
import { buildRoomPortals } from './indoors/rooms'
import { buildInterior } from './interior'
import { setRenderMode } from './models/catalog'
import type { MapDocument } from './types'

const WORLDS = new URL('../../app/jeu/worlds/', import.meta.url)
const maps = readdirSync(WORLDS)
  .filter(file => /^(ext|int)-.*\.json$/.test(file))
  .map((file): MapDocument => JSON.parse(readFileSync(new URL(file, WORLDS), 'utf8')))
  .filter(({ kind }) => kind === 'exterieur' || kind === 'interieur')

afterEach(() => {
  vi.restoreAllMocks()
  setRenderMode('final')
})

test.each(maps.flatMap(map => ['esquisse', 'final'].map(mode => [map.id, mode, map] as const)))(
  '%s (%s) is built whole, and its spawn leaves room to stand',
  (_id, mode, map) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    setRenderMode(mode)
    const inside = map.kind === 'interieur'
    const world = inside ? buildInterior(map, { pieces: true }) : buildExterior(map)
    expect(warn.mock.calls).toEqual([])
    const { x, z, floor } = world.spawn!
    // `resolve` must give back the very point it was given for a body of radius 0.35; a spawn
    // without a floor is tried with `*`.
    expect(world.obstacles.resolve({ x, z }, 0.35, floor ?? '*')).toEqual({ x, z })
    if (!inside) return

    // every room can be walked to from the first
    const graph = buildRoomPortals(world)!
    const reached = new Set([0])
    // A `Set` also visits what is added while it is being walked, so this loop spreads from room 0
    // until no new room turns up. Links count both ways.
    for (const room of reached) {
      for (const { a, b, sorte } of graph.portails) {
        if (!['porte', 'passage', 'escalier'].includes(sorte)) continue
        if (a === room) reached.add(b)
        if (b === room) reached.add(a)
      }
    }
    expect(reached.size).toBe(graph.cells.length)
  },
)
