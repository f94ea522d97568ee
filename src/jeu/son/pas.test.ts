/*
 * Tests footsteps from the finished sound back to what sets it off. First come the synthesised
 * buffers, measured for peak, brightness and length, with seeded generators where two sounds are
 * compared. Then a simulated walk drives a second character whose feet are watched for strikes.
 * Last, small maps are built and asked what ground lies at given coordinates, indoors and out.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { buildCharacter, prepareSpec } from '../../characters/index'
import { createDefaultSpec } from '../../characters/spec'
import { essaiDada, STEP } from '../../engine/dev/essai-dada'
import type { HeldKey } from '../../engine/types'
import { rng } from '../../shared/random'
import { buildExterior } from '../../world/build'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import type { MapItem, Point2 } from '../../world/types'
import { footTrackers, strikes } from './pas'
import { FOOTSTEP_RECIPES } from './pas-recettes'
import { synthFootstep, synthWoodCreak } from './pas-synthese'
import { solDedans, solDehors } from './sols'

const SR = 32000
const crete = (samples: Float32Array) => samples.reduce((most, x) => Math.max(most, Math.abs(x)), 0)
/** How bright a sound is: the energy of its slope beside its own. */
const eclat = (x: Float32Array) =>
  x.reduce((e, v, i) => e + (v - (x[i - 1] ?? 0)) ** 2, 0) / x.reduce((e, v) => e + v * v, 0)
/**
 * A square from its corner nearest the origin: carre(2, 2, 25) reaches from 2 to 27 both ways.
 */
const carre = (x: number, y: number, cote: number): Point2[] => [
  [x, y],
  [x + cote, y],
  [x + cote, y + cote],
  [x, y + cote],
]

describe('a synthesised step', () => {
  it.each(Object.keys(FOOTSTEP_RECIPES))('on %s sounds, does not clip, and ends in silence', surface => {
    const step = synthFootstep(SR, surface, { rand: rng(1), mouille: 0.5, salle: 0.4, dessous: 'bois' })
    expect(crete(step)).toBeGreaterThan(0.1)
    expect(crete(step)).toBeLessThan(0.8)
    // Math.abs matters: a negative sample faded by 0 becomes −0, which toBe tells apart from 0.
    expect(Math.abs(step.at(-1)!)).toBe(0)
  })

  it('lasts as long as its ground rings; an unknown ground is earth', () => {
    // Seconds times the rate: 0.34 × 32000 = 10880 for earth, which has no duration of its own,
    // and 0.62 × 32000 = 19840 for mud.
    expect(['terre', 'boue'].map(surface => synthFootstep(SR, surface).length)).toEqual([10880, 19840])
    // 'constructor' is inherited by plain objects, so a careless lookup would find something
    // there. Equal seeds make the two buffers equal sample by sample.
    expect(synthFootstep(SR, 'constructor', { rand: rng(4) })).toEqual(
      synthFootstep(SR, 'terre', { rand: rng(4) }),
    )
  })

  it('is brighter on tiles than on boards than on a carpet, and dull and soft in a crouch', () => {
    // The same seed for all three, so that the ground makes the difference and not a luckier draw.
    const [tiles, boards, carpet] = ['carrelage', 'bois', 'tapis'].map(s =>
      synthFootstep(SR, s, { rand: rng(2) }),
    )
    expect(eclat(tiles)).toBeGreaterThan(3 * eclat(boards))
    expect(eclat(boards)).toBeGreaterThan(eclat(carpet))
    const crouched = synthFootstep(SR, 'carrelage', { rand: rng(2), allure: 'accroupi' })
    expect(eclat(crouched)).toBeLessThan(eclat(tiles) / 2)
    expect(crete(crouched)).toBeLessThan(crete(tiles) / 2)
  })

  it('may be followed by a creak of the asked length and level', () => {
    const creak = synthWoodCreak(SR, { rand: rng(3), len: 0.42 })
    // The buffer adds 0.08 s to the asked length: 0.5 × 32000 = 16000.
    expect(creak).toHaveLength(16000)
    expect(crete(creak)).toBeCloseTo(0.16)
  })
})

// The two numbers bound the strikes per second, both feet together.
it.each([
  ['walking', ['w'], 1.4, 2.4],
  ['running', ['w', 'shift'], 2.2, 3.6],
])('hears each foot in turn come down while %s', async (_, keys, least, most) => {
  const { state, bones, root, run } = await essaiDada()
  const dada = buildCharacter(prepareSpec(createDefaultSpec('male')))
  const feet = footTrackers(dada)!
  const heard: number[] = []
  const listen = () => {
    // Carries the simulated pose over to the character whose feet are tracked, after each step of
    // the run.
    for (const [name, bone] of Object.entries(dada.bones)) bone.quaternion.copy(bones[name].quaternion)
    // The hips move by the change since the last step, not to the same height, so this character
    // keeps its own starting height.
    dada.bones.hips.position.y += bones.hips.position.y - hips
    hips = bones.hips.position.y
    // The bones have just been moved by hand, so their world matrices must be brought up to date
    // before the feet are asked.
    dada.root.updateMatrixWorld(true)
    for (const foot of feet) if (strikes(foot, 0)) heard.push(foot.pied)
  }
  let hips = bones.hips.position.y
  run(1, listen)
  // A second of standing still must not count as a step.
  expect(heard).toEqual([])
  for (const key of keys) state.keys.add(key as HeldKey)
  run(1 + STEP, listen)
  // The steps of setting off are thrown away. Emptying the array in place keeps it the one that
  // listen fills.
  heard.length = 0
  run(5, listen)
  expect(root.position.distanceTo(new Vector3())).toBeGreaterThan(5)
  expect(heard.length / 5).toBeGreaterThan(least)
  expect(heard.length / 5).toBeLessThan(most)
  // The first strike is compared with undefined and so passes; after that no foot may come down
  // twice running.
  expect(heard.every((pied, i) => pied !== heard[i - 1])).toBe(true)
})

describe('the ground under a foot', () => {
  const items = (...fields: Partial<MapItem>[]) => fields.map(item => newItem(item.type!, item))
  // The second room lies inside the first, so a point in it belongs to both and the smaller one
  // has to win. The stairs climb from 0 to 3.
  const maison = buildInterior({
    ...newMap('interieur', { size: [40, 30] }),
    floors: [
      { id: 'f0', name: '', elevation: 0 },
      { id: 'f1', name: '', elevation: 3 },
    ],
    items: items(
      { type: 'room', name: 'Kitchen', floor: 'f0', pts: carre(2, 2, 25), height: 9 },
      { type: 'room', floorMat: 'terre battue', floor: 'f0', pts: carre(3, 3, 3) },
      { type: 'furniture', kind: 'tapis', variant: 2, floor: 'f0', x: 10, y: 10 },
      { type: 'stairs', floor: 'f0', toFloor: 'f1', x: 20, y: 20, w: 2, d: 4 },
    ),
  })
  // Coordinates come as x, z, then height. Only the fields named in a row are compared, so the
  // others may hold anything.
  it.each([
    ['a vast kitchen', 15, 15, 0, { sol: 'carrelage', salle: 1 }],
    ['the closet within it', 4, 4, 0, { sol: 'terre', salle: 0 }],
    ['a runner', 10.4, 11.9, 0, { sol: 'tapis' }],
    ['beside the runner', 10.6, 10, 0, { sol: 'carrelage' }],
    ['the middle of the stairs', 20, 20, 1.5, { sol: 'tapis', dessous: 'bois' }],
    ['their edge', 20.8, 20, 1.5, { sol: 'bois', creux: 0.5 }],
    ['under them', 20, 19, 0, { sol: 'carrelage' }],
  ])('indoors: %s', (_, x, z, y, surface) => {
    expect(solDedans(maison, x, z, y, 'f0')).toMatchObject(surface)
  })

  const pre = buildExterior({
    ...newMap('exterieur', { size: [40, 40] }),
    waterLevel: -1,
    items: items(
      {
        type: 'path',
        kind: 'route',
        width: 4,
        pts: [
          [0, 10],
          [40, 10],
        ],
      },
      { type: 'water', level: 0.2, pts: carre(20, 20, 5) },
    ),
  })
  // Set by hand after the build: a deck gives its height at a point, or null where it does not
  // reach. This one covers x above 35 at 0.5.
  pre.decks = [{ at: x => (x > 35 ? 0.5 : null), sol: 'metal' }]
  // The road is 4 wide around z = 10, so 11.9 is just on it. The two deck rows differ only in
  // height: at 0.5 one stands on the metal, at 0 on the grass below.
  it.each([
    ['wet grass', 5, 30, 0, { sol: 'herbe', mouille: 0.6 }],
    ['a road', 5, 11.9, 0, { sol: 'pierre' }],
    ['a pond', 22, 22, 0, { sol: 'flaque' }],
    ['a deck', 37, 30, 0.5, { sol: 'metal', creux: 1 }],
    ['under the deck', 37, 30, 0, { sol: 'herbe' }],
  ])('outdoors: %s', (_, x, z, y, surface) => {
    // The last argument is the wetness, which the first row expects back as mouille.
    expect(solDehors(pre, x, z, y, 0.6)).toMatchObject(surface)
  })
})
