/*
 * Checks the kit that props are built from: materials shared by name and patched for rain or wind,
 * shade baked into vertices, parts merged by material, and map settings turned into weather. The
 * material cases read back the names of the shader patches, in order. finalMaterial keeps what it
 * makes for as long as the module lives, so each test uses names of its own; a repeated name would
 * return the earlier material and skip the factory.
 */
import {
  BoxGeometry,
  type Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  MeshStandardMaterial,
  PlaneGeometry,
} from 'three'
import { describe, expect, it } from 'vitest'
import { patchNames, patchOf } from '../shared/patch'
import {
  bakeVertexShade,
  finalMaterial,
  foliageSway,
  mapWeather,
  mergeByMaterial,
  WIND_UNIFORMS,
} from './final'

describe('materials', () => {
  it('makes one for each name', () => {
    const first = finalMaterial('final:essai', () => new MeshBasicMaterial())
    expect(finalMaterial('final:essai', () => expect.unreachable())).toBe(first)
    expect(first.name).toBe('final:essai')
  })

  // The second row has no roughness property and the third has one but fails the name test, so
  // each lacks one of the two conditions for rain.
  it.each([
    ['final:wood:essai', MeshStandardMaterial, ['snap', 'pluie']],
    ['final:wood:mat', MeshLambertMaterial, ['snap']],
    ['final:pierre:essai', MeshStandardMaterial, ['snap']],
  ])('%s gets wet only by its name and its roughness', (name, Kind, patches) => {
    expect(patchNames(finalMaterial(name, () => new Kind()))).toEqual(patches)
  })

  it('bends shadows with the leaves, after the trampling and without the snap', () => {
    const leaves = foliageSway('ronces', new MeshLambertMaterial({ alphaTest: 0.5 }))
    expect(patchNames(leaves)).toEqual(['snap', 'foule', 'sway'])
    for (const twin of [leaves.userData.depthMat, leaves.userData.distanceMat]) {
      expect(patchNames(twin)).toEqual(['foule', 'sway'])
      // Leaves and shadow twins must hold the same uniform object, not an equal copy, or a change
      // of wind would leave the shadows behind.
      expect(patchOf(twin, 'sway')!.uniforms!.uWind).toBe(WIND_UNIFORMS.uWind)
      expect(patchOf(twin, 'sway')!.uniforms!.uSway.value.toArray()).toEqual([0.5, 1.2])
      expect(twin.alphaTest).toBe(0.5)
    }
  })
})

describe('geometry', () => {
  it('shades the back of a two-sided card like its front, even over no height', () => {
    const red = (yaw: number, two: boolean) =>
      bakeVertexShade(new PlaneGeometry(1e-6, 1e-6).rotateY(yaw), {
        y0: 0,
        y1: 0,
        two,
      }).attributes.color.getX(0)
    expect(red(0, true)).toBeCloseTo(red(Math.PI, true), 4)
    // Facing the light by -0.4 gives 0.72 one-sided, and by +0.4 gives about 0.87, a ratio near
    // 0.83. The tiny plane keeps height and noise practically equal between the two.
    expect(red(0, false)).toBeLessThan(0.9 * red(Math.PI, false))
  })

  it('merges into one mesh for each material, in the order they appear', () => {
    const [a, b] = ['a', 'b'].map(name => new MeshBasicMaterial({ name }))
    const group = mergeByMaterial(
      [b, a, b].map(mat => ({ geo: bakeVertexShade(new BoxGeometry()), mat })),
      'boîtes',
    )
    expect(
      (group.children as Mesh[]).map(mesh => [mesh.name, mesh.geometry.attributes.position.count]),
    ).toEqual([
      ['b', 72],
      ['a', 36],
    ])
  })
})

// Missing settings take defaults, an explicit 0 is kept rather than replaced, and out-of-range
// values are clamped: 250 becomes 1 and -5 becomes 0.
it.each([
  [{}, { meteo: 'nuageux', force: 0.4, vent: 0.3, from: 270 }],
  [
    { meteo: 'pluie', meteoForce: 0, vent: 0, ventDir: 0 },
    { meteo: 'pluie', force: 0, vent: 0, from: 0 },
  ],
  [
    { meteoForce: 250, vent: -5 },
    { meteo: 'nuageux', force: 1, vent: 0, from: 270 },
  ],
])('reads the weather of %j', (map, weather) => {
  expect(mapWeather(map)).toEqual(weather)
})
