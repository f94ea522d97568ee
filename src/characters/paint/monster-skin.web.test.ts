/*
 * Checks what painting the monster skin does to a character's texture, pixel by pixel. A helper
 * builds a figure in a chosen shirt colour, reads its texture before and after the paint, and
 * returns both copies along with the regions of the parts. The tests compare the two copies inside
 * those regions, for the torso, the whites of the eyes and the padding beside each part, and also
 * try meshes that carry no image.
 */
import { expect, it } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { rngOf } from '../../shared/random'
import { createDefaultSpec } from '../spec'
import type { AtlasRegion, Colour } from '../types'
import { computeCharacter } from '../workshop/build'
import { prepareSpec } from '../workshop/wear'
import { paintMonsterSkin } from './monster-skin'

/**
 * Doubles as a shirt colour in the first test, so that colour alone can't tell cloth from skin
 * there.
 */
const PEAU = '#c3cfc6'

/** Somebody before and after, in a shirt of this colour. */
function mort(chemise: Colour) {
  const sheet = createDefaultSpec('male')
  sheet.id = 'KZV-MORT'
  sheet.body.skin = PEAU
  sheet.shading.clothes = 0
  Object.assign(sheet.outfit.top, { style: 'shirt', sleeves: 'short', color: chemise })
  const spec = prepareSpec(sheet)
  const { parts, map } = computeCharacter(spec)
  // Has to be read before the paint, which works on this same image.
  const avant = readPixels(map.image)
  paintMonsterSkin({ spec, parts, mesh: { material: { map } } }, rngOf('peau:1'))
  const apres = readPixels(map.image)
  const pixel = ({ data, width }: ImageData, x: number, y: number) => [
    ...data.subarray(4 * (y * width + x), 4 * (y * width + x) + 3),
  ]
  const dans = ({ x, y, w, h }: AtlasRegion) =>
    Array.from({ length: w * h }, (_, i) => [x + (i % w), y + Math.floor(i / w)] as const)
  return { parts, avant, apres, pixel, dans }
}

it('soils clothes in the same places when they are as grey as the skin', () => {
  const [gris, rouge] = [PEAU, '#d02020'].map(chemise => {
    const { parts, avant, apres, pixel, dans } = mort(chemise)
    return dans(parts.torso.region)
      .filter(([x, y]) => `${pixel(avant, x, y)}` !== `${pixel(apres, x, y)}`)
      .map(String)
  })
  // Makes one per cent a workable margin: with 501 stained pixels, up to five may differ.
  expect(gris.length).toBeGreaterThan(500)
  // The faintest stains round to nothing on one colour and not on the other.
  const seuls = [...gris.filter(p => !rouge.includes(p)), ...rouge.filter(p => !gris.includes(p))]
  expect(seuls.length).toBeLessThan(0.01 * gris.length)
})

it('clouds the eyes, and goes on across the seam of each part', () => {
  const { parts, avant, apres, pixel, dans } = mort('#3050a0')
  const blancs = dans(parts.head.region).filter(([x, y]) => `${pixel(avant, x, y)}` === '230,225,216')
  // With no whites found, the loop below would pass without checking anything.
  expect(blancs.length).toBeGreaterThan(0)
  for (const [x, y] of blancs) expect(pixel(apres, x, y)).toEqual([205, 206, 190])
  for (const { region } of Object.values(parts)) {
    const { x, y, w, h, pad } = region
    for (let row = y; row < y + h; row++) {
      for (let c = 0; c < pad; c++) {
        // The padding on the right repeats the first columns of the region.
        expect(pixel(apres, x + w + c, row)).toEqual(pixel(apres, x + c, row))
      }
    }
  }
})

it('leaves alone whoever has no painted texture', () => {
  const { spec, parts } = computeCharacter(prepareSpec(createDefaultSpec('male')))
  expect(() => paintMonsterSkin({ spec, parts, mesh: { material: {} } })).not.toThrow()
  expect(() => paintMonsterSkin({ spec, parts, mesh: { material: { map: { image: null } } } })).not.toThrow()
})
