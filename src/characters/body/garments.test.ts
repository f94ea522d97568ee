/*
 * Checks how an outfit becomes layers of cloth, and the pattern tiles and colour sums that paint
 * it. A partial outfit is completed by `normalizeSpec` and turned into layers by `garmentLayers`;
 * `stack` then reads which materials cover one point, innermost first. Many expectations therefore
 * rest on the defaults of a sheet as well as on the options named in the test. The coordinates are
 * picked where two garments overlap, since only there does their order show.
 */
import { describe, expect, it } from 'vitest'
import { mixColor, shadeColor } from '../../shared/colours'
import { patternTile } from '../paint/patterns'
import { normalizeSpec } from '../spec'
import type { ChainName, OutfitSpec } from '../types'
import { garmentLayers, layerEdges, layersAt } from './garments'

type Outfit = { [K in keyof OutfitSpec]?: Partial<OutfitSpec[K]> }
const dressed = (outfit: Outfit, sex = 0) => garmentLayers(normalizeSpec({ body: { sex }, outfit }))
const stack = (g: ReturnType<typeof garmentLayers>, chain: ChainName, x: number) =>
  layersAt(g.items, chain, x).map(l => l.mat)

describe('garmentLayers', () => {
  it.each([
    { fit: 'loose', to: 1, flare: 0.14, loose: 0.17 },
    { fit: 'normal', to: 0.985, flare: 0.02, loose: 0.05 },
  ] as const)('long jeans, $fit', ({ fit, ...leg }) => {
    const { items } = dressed({ bottom: { type: 'jeans', length: 'long', fit } })
    expect(items.find(l => l.chain === 'leg' && l.mat === 'bottom')).toMatchObject(leg)
  })

  it('a shirt lies under the trousers when tucked, over them when not, and the belt over both', () => {
    const shirt = { style: 'shirt', fit: 'loose' } as const
    const tucked = dressed({ top: { ...shirt, tucked: true } })
    const free = dressed({ top: shirt })
    // Trousers reach up to 1.06 and a shirt starts at 1, so both cover 1.03. Tucked, the shirt has
    // layer 1.5 against the trousers' 2; free, it has 3.
    expect(stack(tucked, 'trunk', 1.03)).toEqual(['top', 'bottom'])
    expect(stack(free, 'trunk', 1.03)).toEqual(['bottom', 'top'])
    expect(stack(tucked, 'trunk', 0.95)).toEqual(['top', 'bottom', 'belt'])
    // The band under the waist keeps 0.4 of the loose fit's 0.16.
    expect(layersAt(tucked.items, 'trunk', 0.95)[0].loose).toBeCloseTo(0.4 * 0.16)
    // Without trousers or skirt the belt is dropped and the shirt hangs down to 0.6 over the
    // underwear.
    expect(stack(dressed({ top: shirt, bottom: { type: 'none' } }), 'trunk', 0.95)).toEqual(['under', 'top'])
  })

  it('boots go over the hems, sneakers under them', () => {
    // At 0.97 the trousers, which end at 0.985, overlap boots that begin at 0.8 and sneakers that
    // begin at 0.955.
    expect(stack(dressed({ shoes: { type: 'boots' } }), 'leg', 0.97)).toEqual(['bottom', 'shoes'])
    expect(stack(dressed({ shoes: { type: 'sneakers' } }), 'leg', 0.97)).toEqual(['shoes', 'bottom'])
    expect(dressed({ shoes: { type: 'barefoot' } })).toMatchObject({ sole: 0, shoe: 'barefoot' })
  })

  it.each([
    { name: 'shirt', jacket: 'none', collar: 'auto', coat: 'none', expected: 'shirt' },
    { name: 'hoodie over it', jacket: 'hoodie', collar: 'auto', coat: 'none', expected: undefined },
    { name: 'blazer over it', jacket: 'blazer', collar: 'auto', coat: 'none', expected: 'lapel' },
    { name: 'blazer without collar', jacket: 'blazer', collar: 'none', coat: 'none', expected: 'shirt' },
    { name: 'coat over all', jacket: 'blazer', collar: 'band', coat: 'long', expected: 'coat' },
  ] as const)('collar: $name', ({ jacket, collar, coat, expected }) => {
    const { extras } = dressed({
      top: { style: 'shirt' },
      jacket: { type: jacket, collar },
      coat: { type: coat },
    })
    expect(extras.collar?.type).toBe(expected)
    expect(extras.hood !== null).toBe(jacket === 'hoodie')
  })

  it('a belt needs something to hold', () => {
    expect(dressed({ belt: { enabled: true } }).mats.belt).toBeDefined()
    expect(dressed({ belt: { enabled: true }, bottom: { type: 'none' } }).mats.belt).toBeUndefined()
  })

  it('an option that no table knows falls back, also when it names something of every object', () => {
    // Every plain object inherits this name, so a lookup without an own-key check would return a
    // function and the sums would become NaN.
    const odd = 'constructor' as never
    const { items, sole, extras } = dressed({
      top: { style: odd, fit: odd, sleeves: odd },
      bottom: { fit: odd, length: odd },
      jacket: { type: odd },
      coat: { type: odd },
      shoes: { type: odd },
    })
    expect(sole).toBe(0.025)
    expect(extras.tails).toBeNull()
    expect(items.every(l => [l.from, l.to, l.thick, l.loose].every(Number.isFinite))).toBe(true)
  })

  it('edges are listed once', () => {
    const { items } = dressed({ shoes: { type: 'barefoot' }, top: { sleeves: 'long' } })
    // The default sort compares as text, which still puts the negative start first.
    expect(layerEdges(items, 'arm').sort()).toEqual([-0.4, 0.965])
    expect(layerEdges(items, 'leg').sort()).toEqual([-0.1, 0.985])
  })
})

describe('cloth', () => {
  it('tiles are shared, and span their length on the body', () => {
    const tile = patternTile('plaid', '#ff0000', '#0000ff', 2)
    // `toBe` asks for the same object, so the second call must not paint again.
    expect(patternTile('plaid', '#ff0000', '#0000ff', 2)).toBe(tile)
    expect(tile.meters).toBeCloseTo(0.28)
    expect(patternTile('toString', '#ff0000', '#0000ff')).toMatchObject({ meters: 1, canvas: { width: 1 } })
  })

  it('colours mix, go on past their ends, and stay colours', () => {
    // Half of 255 is 127.5 and rounds up to 80 in hex.
    expect(mixColor('#000000', '#ff8000', 0.5)).toBe('#804000')
    expect(mixColor('#404040', '#808080', 1.5)).toBe('#a0a0a0')
    // Red would reach 446 and the other channels -64; they stop at 255 and 0.
    expect(mixColor('#404040', '#ff0000', 2)).toBe('#ff0000')
    expect(shadeColor('#808080', -0.5)).toBe('#404040')
    expect(shadeColor('#000000', 0.2)).toBe('#333333')
  })
})
