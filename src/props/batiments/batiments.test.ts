/*
 * Builds small meadows with a few buildings on them and checks the finished world: colours and
 * materials, walking heights, obstacles, doors and gates. Most tests go through drawn(), which
 * runs the whole construction and records what was handed to the batch. Where a colour proves that
 * a part exists, the test looks for its colour and material as one string; the rest ask the world
 * itself. The expected places follow from the centre and size in each sketch, so moving HOUSE or
 * MANOR means working them out again.
 */
import { Color, type Mesh, Raycaster, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import { BatchBuilder } from '../../world/models/batch'
import type { MapItem, MapWorld } from '../../world/types'
import { finished, meadow, placesOf, type Sketch } from '../dev/essai-dehors'
import { BUILDING_PASSES } from '.'

const HOUSE: Sketch = {
  id: 'bui-000001',
  type: 'building',
  kind: 'maison',
  x: 15,
  y: 15,
  w: 8,
  d: 6,
  condition: 'habité',
}
const MANOR: Sketch = { type: 'building', kind: 'manoir', x: 35, y: 20, w: 46, d: 24 }

/** The world, and each colour that its batch was given, with the material. */
function drawn(
  items: Sketch[],
  relief?: (x: number, z: number) => number,
): { world: MapWorld; finishes: Set<string> } {
  // The spy has to be in place before the world is built, and its calls read before mockRestore,
  // which clears them. The original method still runs, so the world is complete.
  const geo = vi.spyOn(BatchBuilder.prototype, 'geo')
  const world = finished(meadow([70, 44], items, {}, relief))
  const finishes = new Set(
    geo.mock.calls.map(([, color, kind]) => `#${new Color(color).getHexString()} ${kind}`),
  )
  geo.mockRestore()
  return { world, finishes }
}

// The cases fix the edges of the rule: the name counts whatever its capitals, a manor counts from
// a width of exactly 30, and a kind named after an inherited object property must not be found in
// a lookup.
it.each([
  [{ kind: 'chapelle', name: 'Old TOMB' }, true],
  [{ kind: 'chapelle' }, false],
  [{ kind: 'manoir', w: 30 }, true],
  [{ kind: 'manoir', w: 29.9 }, false],
  [{ kind: 'constructor' }, false],
])('handles %j: %s', (item, handled) => {
  expect(BUILDING_PASSES.building!.handles(item as MapItem)).toBe(handled)
})

describe('a house', () => {
  it('takes its colours from its id, and only some bear the star', () => {
    const { finishes } = drawn([HOUSE])
    expect([...finishes]).toEqual(
      expect.arrayContaining(['#c8c2b0 siding', '#2a2420 boards', '#4a3a30 shingles']),
    )
    expect(finishes).not.toContain('#8a1810 vc')
    expect(drawn([{ ...HOUSE, id: 'bui-000002' }]).finishes).toContain('#8a1810 vc')
  })

  it('has its porch at its real door, with steps down to the slope and no grass through it', () => {
    const { world } = drawn([HOUSE, { type: 'door', kind: 'porte', x: 19, y: 16 }], x => -0.1 * x)
    // The ground falls towards +x, so the house's left wall, at 15 - 8 / 2 = 11, stands on the
    // highest ground, and the floor is reckoned from there. The door is on the opposite wall at x
    // = 19, where the drop is greatest.
    const floor = world.heightAt(11, 15) + 0.25
    expect(world.walkAt(20, 16)).toBeCloseTo(floor - 0.05)
    expect(world.walkAt(15, 19)).toBe(world.heightAt(15, 19))
    // Walks out from the porch in strides of 0.1; no single stride may drop by 0.18 or more, so a
    // missing step would show up.
    for (let x = 20; x < 25; x += 0.1)
      expect(world.walkAt(x, 16) - world.walkAt(x + 0.1, 16)).toBeLessThan(0.18)
    expect(world.obstacles.resolve({ x: 21.1, z: 16 }, 0.3)).toEqual({ x: 21.1, z: 16 })
    expect(placesOf(world, 'herbe').filter(({ x, z }) => world.decks![0].at(x, z) !== null)).toEqual([])
  })
})

it.each([
  ['the firewood of a house', 'maison', 'decor:wood', 15.1],
  ['the drums of a cabin', 'cabane', 'decor:metal', 12.6],
])('%s stands on the ground beside the raised floor', (_what, kind, mesh, z) => {
  const { world } = drawn([{ ...HOUSE, kind }])
  world.group.updateMatrixWorld(true)
  // The ray runs 0.1 above the ground towards the left wall at x = 11. A pile set at floor height
  // would be passed over, and the first hit would then come too late or not at all; both fail.
  const ankleHigh = new Raycaster(new Vector3(8, world.heightAt(8, z) + 0.1, z), new Vector3(1, 0, 0))
  const [hit] = ankleHigh.intersectObject(world.group.getObjectByName(mesh)!)
  expect(hit?.point.x).toBeLessThan(10.9)
})

it('enters a mausoleum where its door is drawn', () => {
  const { world } = drawn([{ ...HOUSE, kind: 'chapelle', name: 'Caveau' }])
  expect(world.doors).toMatchObject([{ x: 15, z: 19.3 }])
})

describe('the manor', () => {
  it('has a conservatory at its left door, whose own door faces the back', () => {
    const { world, finishes } = drawn([MANOR, { type: 'door', kind: 'porte', x: 12, y: 22 }])
    // The expected door is compared to five places, since turned coordinates carry rounding errors
    // and may give -0 for 0.
    const close = (value: number) => expect.closeTo(value, 5)
    expect(world.portesSens).toMatchObject([
      { name: 'Greenhouse Door', x: close(9.5), z: close(17.5), n: [close(0), close(-1)] },
    ])
    expect(finishes).toContain('#4a0c06 glow')
  })

  it('has no hole beside a narrow roof, and no conservatory without that door', () => {
    const { world, finishes } = drawn([{ ...MANOR, w: 30 }])
    expect(finishes).not.toContain('#4a0c06 glow')
    expect(world.portesSens).toBeUndefined()
  })
})

it('hangs a gate of thirteen pickets a leaf, which opens between its pillars', () => {
  const { world } = drawn([{ type: 'door', kind: 'grille', x: 20, y: 20, width: 4, to: 'ext-essai' }])
  expect(world.doors).toMatchObject([{ to: 'ext-essai', x: 20, z: 20 }])
  const [{ leaves, obs }] = world.gates!
  for (const { pivot } of leaves) {
    const { position } = (pivot.children[0] as Mesh).geometry.attributes
    const feet = new Set<number>()
    // Each picket's foot has corners at two values of x, so a leaf of thirteen gives 26 different
    // ones. The set drops repeated corners, and the height test allows for rounding.
    for (let i = 0; i < position.count; i++)
      if (Math.abs(position.getY(i) - 0.08) < 1e-4) feet.add(position.getX(i))
    expect(feet.size).toBe(2 * 13)
  }
  // A body of radius 0.3 set just beside the gate line counts as blocked when the resolver moves
  // it along z.
  const blocked = (x: number) => world.obstacles.resolve({ x, z: 20.1 }, 0.3).z !== 20.1
  expect(blocked(20)).toBe(true)
  // Switching off the gate's obstacle frees the middle, while x = 22.4, beyond the gate's half
  // width of 2, stays blocked by the pillar.
  obs.off = true
  expect([blocked(20), blocked(22.4)]).toEqual([false, true])
})
