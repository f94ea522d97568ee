/*
 * Builds each map of the game, as an interior or an exterior, and expects three checks on the
 * result to find nothing. This first import binds no name: it is there for what it runs when
 * loaded.
 */
import '../../src/props/registres'
import { expect, test } from 'vitest'
import { buildExterior } from '../../src/world/build'
import { buildInterior } from '../../src/world/interior'
import { cartesDuJeu } from '../recit/cartes'
import { enfermements } from './bousculade'
import { debords } from './encombrement'
import { ecarts } from './solidite'

test.each([...cartesDuJeu()])(
  '%s stops Dada where something is seen to stand, nowhere else, and never for good',
  async (_id, map) => {
    const world = map.kind === 'interieur' ? buildInterior(map) : buildExterior(map)
    expect(ecarts(world)).toEqual({ traverses: [], invisibles: [] })
    expect(debords(world)).toEqual([])
    expect(await enfermements(world, 2000)).toEqual([])
  },
)
