/*
 * Builds whole people through `buildCharacter` and `computeCharacter` and checks what comes out:
 * size, skeleton, repeatability, fallbacks for bad input, and which build steps run under a hazmat
 * suit. The last test checks when a finished build is taken from the reserve. Two pieces of module
 * state are changed on the way, the reserve hook and the `STEPS` table, and each is put back after
 * use so that tests don't depend on their order.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { brancherReserve, buildCharacter, computeCharacter, prepareSpec } from '../index'
import { BADGES } from '../outfit/badges'
import { createDefaultSpec, dressHazmat } from '../spec'
import type { CharacterSpec, ReservedBuild } from '../types'
import { STEPS } from './steps'

afterEach(() => {
  vi.restoreAllMocks()
  // The hook is a plain module variable, which restoring mocks leaves alone. One that answers null
  // makes `buildCharacter` build anew.
  brancherReserve(() => null)
})

const personne = (change: (spec: CharacterSpec) => void = () => {}, sex: 'male' | 'female' = 'male') => {
  const spec = createDefaultSpec(sex)
  // A fixed id, because a sheet without one gets a new id at each preparation.
  spec.id = 'KZV-ESSAI1'
  change(spec)
  return spec
}

describe('a person', () => {
  it('stands on the ground, as tall as the sheet says, on all 24 bones', () => {
    const { mesh, stats, root, rig, bones } = buildCharacter(personne(s => (s.body.height = 182)))
    const { min, max } = mesh.geometry.boundingBox!
    expect(min.y).toBeCloseTo(0, 1)
    // One decimal allows an error below 0.05: 182 gives 1.82, plus the sole under the foot.
    expect(max.y).toBeCloseTo(1.82 + rig.sole, 1)
    expect(stats).toMatchObject({ bones: 24, texture: 512 })
    expect(root.name).toBe('KZV-ESSAI1')
    expect(mesh.skeleton.bones).toContain(bones['lock.L'])
    for (const value of mesh.geometry.attributes.position.array) expect(value).not.toBeNaN()
  })

  it('is the same every time, and no other than somebody else', () => {
    const build = (spec: CharacterSpec) =>
      Array.from(computeCharacter(prepareSpec(spec)).geometry.attributes.position.array)
    const spec = personne()
    expect(build(spec)).toEqual(build(structuredClone(spec)))
    expect(build(personne(s => (s.body.belly = 1)))).not.toEqual(build(spec))
  })

  it('takes the usual numbers where the sheet has some that are none', () => {
    const torn = personne(spec => {
      Object.assign(spec.face, { nose: 'long', age: {} })
      Object.assign(spec.hair, { lockPosition: 'temple', locksLeft: '1' })
      Object.assign(spec.shading, { skin: 'x', clothes: '0.7' })
    })
    // `locksLeft` is a string in valid sheets too, so '1' must survive; the other torn values fall
    // back to the defaults.
    const sound = personne(spec => (spec.hair.locksLeft = '1'))
    const { face, hair, shading } = prepareSpec(sound)
    expect(prepareSpec(torn)).toMatchObject({ face, hair, shading })
  })

  it('is built at the normal level when the options name none that exists', () => {
    const triangles = (detail: string) =>
      buildCharacter(personne(), { detail: detail as 'ps1' }).stats.triangles
    // Every plain object inherits `constructor`, so a lookup without the own-key check would find
    // a function instead of a level.
    expect(triangles('constructor')).toBe(triangles('normal'))
    expect(triangles('ps1')).toBeLessThan(triangles('normal'))
    expect(triangles('high')).toBeGreaterThan(triangles('normal'))
  })
})

describe('a hazmat suit', () => {
  it('hides the chest, the hair, the mask and the glasses', () => {
    const seen: Record<string, CharacterSpec> = {}
    const steps = { ...STEPS }
    onTestFinished(() => void Object.assign(STEPS, steps))
    for (const step of ['buildHair', 'buildFacialHair', 'buildMask', 'buildGlasses'] as const) {
      // Takes the spec at the moment of the call: `computeCharacter` swaps `context.spec` for the
      // hair step and puts it back right after.
      STEPS[step] = (_, { spec }) => void (seen[step] = spec)
    }
    const suited = personne(spec => {
      dressHazmat(spec)
      spec.body.chest = 1
      spec.hair.style = 'long'
      spec.outfit.mask.type = 'cult'
      spec.outfit.glasses.type = 'glasses'
    }, 'female')
    const { glass, jiggle, badge, dispose } = buildCharacter(suited)
    expect(seen.buildHair.hair).toMatchObject({ style: 'buzz', locksLeft: '0' })
    expect(seen.buildFacialHair.hair.style).toBe('long')
    // With the helmet on, the mask and glasses steps are skipped, so their stubs leave no key.
    expect(Object.keys(seen)).toEqual(['buildHair', 'buildFacialHair'])
    expect(glass).not.toBeNull()
    expect(jiggle).toBeNull()
    expect(BADGES.owners.has(Number(badge))).toBe(true)
    dispose()
    // Disposing gives the number back; an owner left over from an earlier test would fail here
    // too.
    expect(BADGES.owners.size).toBe(0)
  })
})

describe('a finished build', () => {
  it('is taken from the reserve, unless the caller brings one, wants none, or lays a photograph over', () => {
    const build = () => computeCharacter(prepareSpec(personne()))
    const ready: ReservedBuild = { F: build(), badge: { text: '123', release: vi.fn() } }
    const own: ReservedBuild = { F: build(), badge: { text: '9', release() {} } }
    const hook = vi.fn(() => ready)
    brancherReserve(hook)
    // Null is not the same as leaving the argument out: only undefined lets the reserve be asked.
    expect(buildCharacter(personne(), {}, null).badge).toBe('')
    expect(buildCharacter(personne(), {}, own).badge).toBe('9')
    expect(buildCharacter(personne(), { faceRef: { mode: 'mix', image: null } }).badge).toBe('')
    expect(hook).not.toHaveBeenCalled()
    const taken = buildCharacter(personne())
    expect(taken.badge).toBe('123')
    expect(taken.mesh.geometry).toBe(ready.F.geometry)
  })
})
