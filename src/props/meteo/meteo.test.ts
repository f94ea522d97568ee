/*
 * Builds small meadows under chosen weather and checks what the weather adds to the scene: falling
 * points, leaves, lightning and mist. `under` makes a world through the real build, `advance`
 * plays its animations at a given time, and the tests then look objects up by name and read their
 * buffers. Others place roofs, rims or decks by hand and call the landing grid, the precipitation
 * or the mist directly. The rain and wind uniforms, the hooks and the render mode are shared by
 * all of them, so a test has to set what it relies on.
 */
import type { HemisphereLight, InstancedMesh, Mesh, Points } from 'three'
import { describe, expect, it } from 'vitest'
import { rnd } from '../../shared/gpu-random'
import { rng } from '../../shared/random'
import { buildExterior } from '../../world/build'
import { setRenderMode } from '../../world/models/catalog'
import { mapWeather } from '../../world/outdoors/weather'
import { registerHooks } from '../../world/registre'
import type { MapDocument, MapWorld } from '../../world/types'
import { meadow, type Sketch } from '../dev/essai-dehors'
import { RAIN_UNIFORMS, WIND_UNIFORMS } from '../final'
import { LandingGrid } from './assise'
import { fog } from './brume'
import { Precipitation } from './pluie'
import { weather } from './temps'

const MAPLE: Sketch = { type: 'tree', kind: 'érable', x: 10, y: 10 }

/** Weather is the same over a blockout, which is quicker built. */
function under(
  settings: Partial<MapDocument>,
  items: Sketch[] = [],
  size: [number, number] = [30, 30],
): MapWorld {
  // Before the build, which is to find the hooks and the mode in place. Both outlast the call.
  registerHooks({ fog, weather })
  setRenderMode('esquisse')
  return buildExterior(meadow(size, items, settings))
}

function advance(world: MapWorld, t: number): void {
  // The step is a sixtieth of a second whatever the time, so a jump in `t` does not move things
  // further.
  for (const anim of world.anims) anim(t, 1 / 60)
}

// A fixed value for the processor's hash, to seven decimals, so a change in its arithmetic shows
// up here.
it('hashes as the graphics card does', () => {
  expect(rnd(1, 2, 3)).toBeCloseTo(0.9752041, 7)
})

describe('what falls', () => {
  // An undefined count means that no object of that name exists: a storm at 2 % has no falling
  // points, yet the ground is still wet.
  it.each([
    ['pluie', 40, 'pluie', 2 * 4000, 0.64],
    ['neige', 100, 'neige', 7000, 0],
    ['orage', 2, 'pluie', undefined, 0.412],
  ])('%s at %i', (meteo, meteoForce, name, vertices, wetness) => {
    const world = under({ meteo, meteoForce, vent: 50, ventDir: 0 })
    advance(world, 1)
    expect(
      (world.group.getObjectByName(name) as Points | undefined)?.geometry.attributes.position.count,
    ).toBe(vertices)
    expect(RAIN_UNIFORMS.uRain.value).toBeCloseTo(wetness)
    expect(WIND_UNIFORMS.uWind.value.toArray()).toEqual([expect.closeTo(0), 0.5])
  })

  it('lands on top of what sits in a rim', () => {
    // The first rim has a mean radius of 2 m and a top of 1.5, so its centre answers 1.5 and a
    // point 3 m away the bare ground. The second has no top and raises nothing. The far point is
    // clamped to the grid's corner.
    const world = under({})
    world._rims = [
      [10, 10, 3, new Array(24).fill(2), 1.5],
      [20, 20, 3, new Array(24).fill(2), null],
    ]
    const landing = new LandingGrid(world)
    expect([landing.at(10, 10), landing.at(13, 10), landing.at(20, 20), landing.at(-500, 500)]).toEqual([
      1.5, 0, 0, 0,
    ])
  })

  it('stays outside a tent, and so do its splashes', () => {
    const world = under({})
    const [half, eaves, ridge] = [2.9, 2, 3.4]
    // A ridge of 3.4 m at x = 15.1 that slopes to 2 m at the sides, and null outside. The centre
    // lies off the grid's nodes, and the radius of 4.2 takes in the corners, 4.1 m away.
    const canvas = (x: number, z: number) =>
      Math.max(Math.abs(x - 15.1), Math.abs(z - 14.8)) < half
        ? ridge - ((ridge - eaves) * Math.abs(x - 15.1)) / half
        : null
    world.roofs = [{ x: 15.1, z: 14.8, r: 4.2, at: canvas }]
    world.sky!.position.set(15, 0, 15)
    const storm = mapWeather({ ...world.map, meteo: 'orage', meteoForce: 100, vent: 70, ventDir: 250 })
    const rain = new Precipitation(world, storm, rng(1))
    const shown = { pluie: 0, éclaboussures: 0 }
    let inside = 0
    // Two seconds, looked at after each step, so that a point that is inside for a single frame is
    // caught.
    for (let i = 0; i < 120; i++) {
      rain.update(i / 60, 1 / 60)
      for (const name of ['pluie', 'éclaboussures'] as const) {
        const { position } = (world.group.getObjectByName(name) as Points).geometry.attributes
        for (let k = 0; k < position.count; k++) {
          const [x, y, z] = [position.getX(k), position.getY(k), position.getZ(k)]
          // Points that are hidden far below the ground do not count.
          if (y < -1) continue
          shown[name]++
          if (y < (canvas(x, z) ?? 0)) inside++
        }
      }
    }
    // Without this the next check would pass if nothing fell at all.
    expect(Math.min(shown.pluie, shown.éclaboussures)).toBeGreaterThan(1000)
    expect(inside).toBe(0)
  })

  // At 35 the wind just equals the least strength, which gives no leaves; at 100 all 750 come, but
  // not from a fallen tree.
  it.each([
    [35, MAPLE, undefined],
    [100, MAPLE, 750],
    [100, { ...MAPLE, etat: 'tombé' }, undefined],
  ])('leaves in a wind of %i', (vent, tree, count) => {
    expect(
      (under({ vent }, [tree]).group.getObjectByName('feuilles au vent') as InstancedMesh | undefined)?.count,
    ).toBe(count)
  })
})

it('strikes twice, three seconds into a storm', () => {
  const world = under({ meteo: 'orage' })
  // Just before the strike, then 0, 0.1, 0.2 and 0.99 s after it: flash, dip, second flash, dark.
  // The strike dates from the first frame past 3 s, here 3.01, and the next comes 3 s later at the
  // earliest.
  const intensities = [2.9, 3.01, 3.11, 3.21, 4].map(t => {
    advance(world, t)
    return (world.group.getObjectByName('éclair') as HemisphereLight).intensity
  })
  expect(intensities).toEqual([0, 3.2, 0.4, 2.4, 0])
})

describe('fog', () => {
  it('is absent from clear air', () => {
    expect(under({ fog: 'aucune' }).group.getObjectByName('brume')).toBeUndefined()
  })

  it('lies in four sheets, but not under a deck', () => {
    const world = under({}, [], [200, 100])
    Object.assign(world.map, { fog: 'épaisse', meteo: 'brouillard', meteoForce: 100 })
    // The first deck covers just the column at x = 0, as the next one lies at 3.125 m. The second
    // covers everything but lets the mist through.
    world.decks = [{ at: x => (x < 1 ? 1 : null) }, { at: () => 1, brume: true }]
    fog(world)
    const sheets = world.group.getObjectByName('brume')!.children as Mesh[]
    // Six indices make a cell, and a 200 × 100 map has 64 by 32 of them.
    expect(sheets.map(({ geometry }) => geometry.index!.count / 6)).toEqual(new Array(4).fill(64 * 32))
    const { color } = sheets[0].geometry.attributes
    // No mist under the deck, and beside it 0.62 + 0.45 held at 0.9, which the lowest sheet shows
    // with a factor of 1.
    expect([color.getW(0), color.getW(1)]).toEqual([0, expect.closeTo(0.9)])
  })
})
