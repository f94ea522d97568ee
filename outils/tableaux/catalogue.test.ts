/*
 * Checks the stored PNG files against the catalogue: the sizes of all of them, and the pixels of
 * one that is painted again.
 */
import { readFileSync } from 'node:fs'
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { CIMAISE, TABLEAUX } from './catalogue'

const fichier = (nom: string) => readFileSync(new URL(`${nom}.png`, CIMAISE))
/** Not the file's own bytes, which depend on the compressor's version. */
const pixels = (png: Buffer) => inflateSync(png.subarray(41, -16))

test('all 26 pictures are there, each at its size', () => {
  expect(TABLEAUX).toHaveLength(26)
  for (const { nom, large, haut } of TABLEAUX) {
    // A PNG's header holds the width at byte 16 and the height at byte 20, both big-endian.
    expect([nom, fichier(nom).readUInt32BE(16), fichier(nom).readUInt32BE(20)]).toEqual([nom, large, haut])
  }
})

test('the same strokes give the stored picture', () => {
  // Entry 18 is the first after the 18 framed pictures, `chevalet-0`.
  const { nom, image } = TABLEAUX[18]
  expect(pixels(image()).equals(pixels(fichier(nom)))).toBe(true)
})
