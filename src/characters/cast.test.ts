// The sheets of the game's people are edited by hand and by tools: here they are read as the game does.
import { readdirSync, readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { safeFileName } from './library'
import { LABELS, normalizeSpec } from './spec'
import type { CharacterSpec } from './types'

/**
 * The slash at the end matters: without it folder names would resolve beside `jeu`, not in it.
 */
const game = new URL('../../app/jeu/', import.meta.url)
/**
 * Listed while tests are being collected, since `it.each` needs its rows by then; a missing folder
 * fails the whole file.
 */
const files = ['players', 'personnages'].flatMap(folder =>
  readdirSync(new URL(`${folder}/`, game)).map(name => ({ folder, name })),
)
const read = (folder: string, name: string): CharacterSpec =>
  JSON.parse(readFileSync(new URL(`${folder}/${name}`, game), 'utf8'))

/** Each option of a sheet with the list it comes from. */
const options = ({ face, hair, outfit: o }: CharacterSpec): [keyof typeof LABELS, string][] => [
  ['hairStyle', hair.style],
  ['locks', hair.locksLeft],
  ['locks', hair.locksRight],
  ['beard', face.beard],
  ['moustache', face.moustache],
  ['topStyle', o.top.style],
  ['sleeves', o.top.sleeves],
  ['jacketType', o.jacket.type],
  ['jacketCollar', o.jacket.collar],
  ['coatType', o.coat.type],
  ['bottomType', o.bottom.type],
  ['bottomLength', o.bottom.length],
  ['shoeType', o.shoes.type],
  ['gloves', o.gloves.type],
  ['hat', o.hat.type],
  ['visor', o.hat.visor],
  ['glasses', o.glasses.type],
  ['mask', o.mask.type],
  ['insigne', o.insigne.type],
  ...[o.top, o.jacket, o.coat, o.bottom].flatMap(cloth => [
    ['fit', cloth.fit] as [keyof typeof LABELS, string],
    ['pattern', cloth.pattern] as [keyof typeof LABELS, string],
  ]),
]

describe('the cast', () => {
  it.each(files)('$folder/$name', ({ folder, name }) => {
    const sheet = read(folder, name)
    expect(name).toBe(`${safeFileName(sheet.name)}_${sheet.id}.json`)
    // A sheet must already be in normal form: whatever `normalizeSpec` fills in or alters shows up
    // as a difference.
    expect(normalizeSpec(sheet)).toEqual(sheet)
    for (const [list, value] of options(sheet)) expect(Object.keys(LABELS[list])).toContain(value)
    // Takes every quoted string that starts with #, wherever it stands; `match` gives null when
    // there is none. Six lower-case digits pass, while "#FFF" or "#A0B1C2" stays in the list and
    // is named in the failure.
    const colours = JSON.stringify(sheet).match(/"#[^"]*"/g) ?? []
    expect(colours.filter(c => !/^"#[0-9a-f]{6}"$/.test(c))).toEqual([])
  })

  it('has the people whom the story names, each once', () => {
    const ids = files.map(({ folder, name }) => read(folder, name).id)
    // A set drops repeats, so an id used twice, even across the two folders, makes it smaller than
    // the list.
    expect(new Set(ids).size).toBe(ids.length)
    // Order and further people don't matter here.
    expect(ids).toEqual(expect.arrayContaining(['KZV-HRNWS3', 'KZV-48P6NM', 'KZV-GJVWC1', 'KZV-EPLBNV']))
  })
})
