/*
 * Orders characters from background workers and holds the results against what the page computes
 * from an equal sheet. A sheet made by `personne` goes to a workshop opened with `ouvrir`, comes
 * back as a promise of a build, and `comparer` checks it through pixel counts, hashes and sampled
 * values. The bare import of `embauche` matters for its side effect: it registers how a worker is
 * started. Workshops opened here collect in `ouverts`, so that they can be shut down after each
 * test.
 */
import type { BufferGeometry, CanvasTexture } from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { buildCharacter, computeCharacter, prepareSpec } from '../characters/index'
import { paintMonsterSkin } from '../characters/paint/monster-skin'
import { randomSpec } from '../characters/random-spec'
import { createDefaultSpec, dressHazmat } from '../characters/spec'
import type { CharacterBuild, CharacterSpec, SegmentName } from '../characters/types'
import { Atelier, preparer } from '../characters/workshop/atelier'
import { readPixels } from '../shared/canvas'
import { rngOf } from '../shared/random'
import { type BodyShells, bodyShells, PART_BONES } from '../wounds/anatomy/skin-depth'
import { LimbAssessment } from '../wounds/damage/limbs'
import type { LimbGeometry } from '../wounds/types'
import './embauche'

const PETIT = { detail: 'ps1', textureSize: 128 } as const
let ouverts: Atelier[] = []

/**
 * Tests that need their own workshop get it here, because `afterEach` shuts down only what is on
 * the list.
 */
function ouvrir(ouvriers = 1, reserve = 48): Atelier {
  const atelier = new Atelier({ ouvriers, reserve })
  ouverts.push(atelier)
  return atelier
}

afterEach(() => {
  for (const atelier of ouverts) atelier.eteindre()
  ouverts = []
  vi.restoreAllMocks()
})

/**
 * The spread copies just the top level: what `change` does to hair or outfit lands in the objects
 * that `createDefaultSpec` returned.
 */
const personne = (id: string, change: (spec: CharacterSpec) => void = () => {}) => {
  const spec = { ...createDefaultSpec('male'), id }
  change(spec)
  return spec
}

/**
 * A missing geometry stays null, so two missing ones are equal. Attributes are compared in order
 * as well, and a geometry without an index throws.
 */
const octets = (geometry: BufferGeometry | null) =>
  geometry && [
    ...Object.entries(geometry.attributes).map(([nom, { array }]) => `${nom} ${empreinte(array)}`),
    `index ${empreinte(geometry.index!.array)}`,
    geometry.boundingBox,
    geometry.boundingSphere,
  ]

/** Comparing a hundred thousand numbers one by one takes the test runner seconds. */
function empreinte(array: ArrayBufferView & { length: number }): string {
  // Offset and length keep the hash to this array's own bytes when it is a view into a larger
  // buffer.
  const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength)
  let h = 2166136261
  // FNV-1a over the bytes. `Math.imul` keeps the product to 32 bits, where a plain multiplication
  // would lose low bits.
  for (const byte of bytes) h = Math.imul(h ^ byte, 16777619)
  // Type and length are part of the result, so equal bytes in another kind of array still differ.
  // The shift makes the hash unsigned: -1 becomes 4294967295.
  return `${array.constructor.name} ${array.length} ${h >>> 0}`
}

/** Differing pixels, so that a failure doesn't print a megabyte. */
function ecarts(a: CanvasTexture | null, b: CanvasTexture | null): number | string {
  if (!a || !b) return a === b ? 0 : 'one of them is missing'
  // Four channel bytes are read as one number, so a pixel that differs in red and blue counts
  // once.
  const [x, y] = [a, b].map(({ image }) => new Uint32Array(readPixels(image).data.buffer))
  return x.length === y.length ? x.filter((pixel, i) => pixel !== y[i]).length : 'of another size'
}

function comparer(ouvrier: CharacterBuild, page: CharacterBuild): void {
  expect(ecarts(ouvrier.map, page.map), 'atlas').toBe(0)
  expect(ecarts(ouvrier.finishMap, page.finishMap), 'finish atlas').toBe(0)
  expect(ouvrier.map).toMatchObject({ name: page.map.name, flipY: false, colorSpace: page.map.colorSpace })
  expect(octets(ouvrier.geometry)).toEqual(octets(page.geometry))
  expect(octets(ouvrier.glass)).toEqual(octets(page.glass))
  expect(ouvrier.rig.J).toEqual(page.rig.J)
  expect(ouvrier.hairJoints).toEqual(page.hairJoints)
  expect(ouvrier.hairCol?.samples).toEqual(page.hairCol?.samples)
  expect(ouvrier.hairCol?.limbs).toEqual(page.hairCol?.limbs)
  // `radial` is a function and can't be compared by content, so its answers are, at three angles
  // just below the neck.
  if (page.hairCol) {
    const { y } = page.rig.J.neck
    for (const angle of [0, 1, 3]) {
      expect(ouvrier.hairCol!.radial(y - 0.1, angle)).toBe(page.hairCol.radial(y - 0.1, angle))
    }
  }
  for (const [nom, segment] of Object.entries(page.parts)) {
    const autre = ouvrier.parts[nom as keyof typeof page.parts]
    expect(autre.meshPositions, nom).toEqual(segment.meshPositions)
    expect(autre.paintInfo, nom).toEqual(segment.paintInfo)
    // Functions don't survive the message from a worker, so this also shows that the received part
    // can compute points again.
    expect(autre.point(0.5, 1), nom).toEqual(segment.point(0.5, 1))
  }
}

/**
 * Label, sheet and seed of the monster skin. Null means no such skin, while 0 is a real seed and
 * must not pass for a missing one.
 */
const GENS: [string, CharacterSpec, number | null][] = [
  ['a plain man', personne('KZV-A'), null],
  [
    'long hair and a long coat',
    personne('KZV-B', s => {
      s.hair.style = 'long'
      s.outfit.coat.type = 'long'
    }),
    null,
  ],
  [
    'an open blazer',
    personne('KZV-C', s => {
      s.outfit.jacket.type = 'blazer'
      s.outfit.jacket.finish = 'leather'
    }),
    null,
  ],
  ['a hazmat suit', dressHazmat(personne('KZV-D')), null],
  ['a monster', personne('KZV-E'), 0],
  [
    'a monster in an open coat',
    personne('KZV-F', s => {
      s.outfit.coat.type = 'mid'
    }),
    7,
  ],
  ...[1, 2].map((i): [string, CharacterSpec, null] => [`somebody (${i})`, randomSpec(`atelier ${i}`), null]),
]

describe('a build from a worker', () => {
  it('is the one that the page makes, byte for byte', async () => {
    const atelier = ouvrir(2)
    // Everybody is ordered before the first await, so requests pile up for the two workers; the
    // loop then awaits them in list order.
    const faits = GENS.map(([, spec, monstre]) => atelier.preparer(spec, {}, { monstre }))
    for (const [i, [nom, sheet, monstre]] of GENS.entries()) {
      const ouvrier = await faits[i]
      const spec = prepareSpec(sheet)
      const pris = atelier.prendre(spec, {}, monstre)!
      expect(pris.F, nom).toBe(ouvrier)
      // The badge text goes into the build, so the page has to use the one from the build it took.
      const page = computeCharacter(spec, {}, pris.badge.text)
      if (monstre !== null) {
        const { parts, map } = page
        // Paints into the page's atlas in place, before the comparison. The seed string must match
        // the worker's: 7 gives `peau:7` on both sides.
        paintMonsterSkin({ spec, parts, mesh: { material: { map } } }, rngOf(`peau:${monstre}`))
      }
      comparer(ouvrier!, page)
      pris.badge.release()
    }
    // Six named people and two random ones: eight done, eight taken, none failed.
    expect(atelier.mesures).toMatchObject({ faites: GENS.length, prises: GENS.length, ratees: 0 })
  })

  it('brings along what wounds need, as the page would measure it', async () => {
    const build = await ouvrir().preparer(personne('KZV-CIBLE'), { ...PETIT, interieur: true })
    const character = buildCharacter(personne('KZV-CIBLE'), PETIT)
    const { membres, coques } = build!.interieur as { membres: LimbGeometry; coques: BodyShells }
    expect(character.interieur).toBeNull()
    expect(membres).toEqual(new LimbAssessment(character).geo)
    const shells = bodyShells(character)
    // The snapshot leaves out parts without a shell, so equal keys mean that each part got one.
    expect(Object.keys(coques)).toEqual(Object.keys(PART_BONES))
    for (const part of Object.keys(PART_BONES) as SegmentName[])
      expect({ ...shells[part] }, part).toEqual(coques[part])

    // Attached only now: earlier, the page's own measurements above could have been taken from the
    // worker's data and compared with themselves.
    character.interieur = build!.interieur!
    // Identity, not equality: the limbs must be taken over instead of measured again.
    expect(new LimbAssessment(character).geo).toBe(membres)
    const { torso } = bodyShells(character)
    expect(torso!.r).toBe(coques.torso!.r)
    // The shells arrive as plain fields, so a working `depth` shows that the page gave them their
    // methods back.
    expect(torso!.depth(character.parts.torso.center(0.5))).toBeGreaterThan(0.05)
  })

  it('that fails costs only itself', async () => {
    const dire = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const atelier = ouvrir()
    const rate = atelier.preparer(personne('KZV-A'), { textureSize: -1 })
    // Queued behind the bad request on the same single worker, which has to catch the error and go
    // on serving.
    const suivant = atelier.preparer(personne('KZV-A'), PETIT)
    await expect(rate).rejects.toThrow('atelier éteint')
    expect(dire).toHaveBeenCalledWith('atelier :', expect.any(String))
    expect((await suivant)?.spec.id).toBe('KZV-A')
    expect(atelier.atelierActif()).toBe(true)
  })
})

it('is what `buildCharacter` takes when somebody was prepared', async () => {
  const spec = personne('KZV-PRET')
  const pret = await preparer(spec, PETIT)
  expect(pret).not.toBeNull()
  // The order of these two lines counts: the first call uses up the prepared build, so the second,
  // with the same sheet and options, has to make a new geometry.
  expect(buildCharacter(spec, PETIT).mesh.geometry).toBe(pret!.geometry)
  expect(buildCharacter(spec, PETIT).mesh.geometry).not.toBe(pret!.geometry)
})
