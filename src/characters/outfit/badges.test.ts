/*
 * Checks how suit numbers are handed out and given back, then where the star ends up on a built
 * character. A spec goes into `resolveBadge`, and a ticket with a text and a `release` comes out;
 * the registry counts holds per owner, so the order of resolving and releasing matters. Tests that
 * need a registry make their own, which keeps numbers from leaking between them. The star is
 * looked up by its name under the spine bone.
 */
import { Vector3 } from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { buildCharacter } from '../index'
import { createDefaultSpec, dressHazmat } from '../spec'
import { BadgeRegistry, badgeHashNumber, resolveBadge } from './badges'

afterEach(() => vi.restoreAllMocks())

/**
 * The number is written after dressing, so it stands whatever `dressHazmat` puts there.
 */
const enCombinaison = (id: string, number = '') => {
  const spec = createDefaultSpec()
  spec.id = id
  dressHazmat(spec)
  spec.outfit.top.number = number
  return spec
}

describe('the number on a hazmat suit', () => {
  // Written digits keep their zeros and are padded to three. 0 and 1000 lie outside 1 to 999:
  // shown, but not entered in the registry.
  it.each([
    ['KZV-000000', '', '626'],
    ['KZV-HRNWS3', '', '721'],
    ['x', '7', '007'],
    ['x', '0042', '0042'],
    ['x', '0', '000'],
    ['x', '1000', '1000'],
  ])('of %s with "%s" written in the sheet is %s', (id, written, text) => {
    expect(resolveBadge(enCombinaison(id, written), new BadgeRegistry()).text).toBe(text)
  })

  it('is the same for two builds of one person, and free when both are gone', () => {
    const registry = new BadgeRegistry()
    const spec = enCombinaison('KZV-HRNWS3')
    const first = resolveBadge(spec, registry)
    const second = resolveBadge(spec, registry)
    expect(second.text).toBe(first.text)
    first.release()
    // A ticket gives back its hold once, so this second call leaves the other build's hold in
    // place.
    first.release()
    expect(registry.of(spec.id)).toBe(721)
    second.release()
    expect(registry.owners.size).toBe(0)
  })

  it('goes on to the next free one when it is taken, past 999 to 1', () => {
    const registry = new BadgeRegistry()
    registry.hold(721, 'somebody')
    expect(resolveBadge(enCombinaison('KZV-HRNWS3'), registry).text).toBe('722')
    registry.hold(999, 'somebody')
    // From 999 the next try is (998 + 1) % 999 + 1 = 1.
    expect(registry.take('another', 999)).toBe(1)
  })

  it('is worn twice, with a warning, when a sheet insists', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const registry = new BadgeRegistry()
    registry.hold(12, 'a')
    const b = resolveBadge(enCombinaison('b', '12'), registry)
    expect(b.text).toBe('012')
    expect(warn).toHaveBeenCalledWith('badges : numéro 12 déjà pris par a (b le garde, choisi à la main)')
    b.release()
    // The clash never made b an owner, so its release leaves a's hold alone.
    expect(registry.owners.get(12)?.id).toBe('a')
  })

  it('comes from the id alone without a registry', () => {
    // Null, because leaving the argument out would bring in the shared `BADGES`.
    expect(resolveBadge(enCombinaison('q'), null).text).toBe(String(badgeHashNumber('q')).padStart(3, '0'))
  })
})

describe("the sheriff's star", () => {
  const sherif = (insigne: object) => {
    const spec = createDefaultSpec()
    Object.assign(spec.outfit.insigne, { type: 'sherif' }, insigne)
    return buildCharacter(spec)
  }

  it('lies on the chest, turned with it, and goes with the person', () => {
    const personne = sherif({ side: 'R', x: 2, y: 0 })
    const etoile = personne.bones.spine.getObjectByName('insigne')!
    personne.root.updateMatrixWorld(true)
    const place = etoile.getWorldPosition(new Vector3())
    const { shoulder_L: epaule } = personne.rig.J
    // Side R is negative x, and `x: 2` moves the star 2 cm towards the middle.
    expect(place.x).toBeCloseTo(-(0.55 * epaule.x - 0.02), 2)
    expect(place.y).toBeCloseTo(epaule.y - 0.15, 2)
    expect(place.z).toBeGreaterThan(0.08)
    expect(etoile.getWorldDirection(new Vector3()).z).toBeGreaterThan(0.8)
    personne.dispose()
    expect(etoile.parent).toBeNull()
  })

  // -80 lands 0.8 m further out, beside the body; 'left' becomes NaN, which no triangle contains.
  it.each([-80, 'left'])('is left out where there is no chest (x: %s)', x => {
    expect(sherif({ x }).bones.spine.getObjectByName('insigne')).toBeUndefined()
  })
})
