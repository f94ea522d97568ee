/*
 * Paints each kind through `tileTexture` and reads the pixels back, to check size, opacity and
 * that no two tiles are alike.
 */
import { expect, test } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { TILE_PAINTERS, tileTexture } from './tiles'

const pixels = (kind: string) => readPixels(tileTexture(kind).image as HTMLCanvasElement)

test('every kind has a full tile of its own, and the chain is open between its wires', () => {
  const vus = new Set<string>()
  // `vc` has no painter: it stands for the fallback, whose seed must set it apart from `noise`.
  for (const kind of [...TILE_PAINTERS.keys(), 'vc']) {
    const { data, height } = pixels(kind)
    expect(height).toBe(kind === 'wallpaper' ? 64 : 32)
    let trous = 0
    for (let k = 3; k < data.length; k += 4) if (data[k]! < 128) trous++
    expect(trous > 300, kind).toBe(kind === 'chain')
    if (kind !== 'chain') expect(trous, kind).toBe(0)
    vus.add(data.join())
  }
  expect(vus.size).toBe(TILE_PAINTERS.size + 1)
  expect(tileTexture('vc')).toBe(tileTexture('vc'))
})
