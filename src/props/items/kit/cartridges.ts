// Cartridges, their heads, and the cardboard boxes that they are sold in.

import { DEGREES, fromCentre, TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import type { Colour, ItemPart, Noise, Painter, Palette, RegionMap, Triple } from '../types'
import { itemPart, partMatrix, transformParts } from './assembly'
import { type ItemAtlas, small } from './atlas'
import { mixRgb, scaleRgb, toBorder, tones } from './colours'
import { boxBetween, latheGeometry, orientAlong } from './geometry'

/** Rings along the axis, from the head. */
interface Cartridge {
  /**
   * Pairs of distance along the axis and radius. The last ring must be the mouth, since the fired
   * look builds the lip and bore from it.
   */
  etui: Profile
  /**
   * Starts at the mouth's distance but a little narrower, 0.00451 against 0.00482 for the 9 mm,
   * which leaves a visible step.
   */
  balle?: Profile
}

// biome-ignore format: a profile
export const CARTRIDGE_9MM: Cartridge = {
  etui: [[0, 0.0045], [0.0004, 0.00498], [0.0011, 0.00498], [0.0013, 0.0042], [0.0018, 0.0042], [0.0021, 0.00496],
    [0.0191, 0.00482]],
  balle: [[0.0191, 0.00451], [0.0215, 0.00451], [0.0245, 0.0039], [0.0272, 0.0025], [0.0291, 0.0011],
    [0.0297, 0.0002]],
}

// biome-ignore format: a profile
export const CARTRIDGE_3030: Cartridge = {
  etui: [[0, 0.0061], [0.0003, 0.00645], [0.0015, 0.00645], [0.0017, 0.0054], [0.003, 0.00535], [0.0385, 0.0051],
    [0.0415, 0.0042], [0.0425, 0.0038], [0.0518, 0.0038]],
}

// biome-ignore format: a profile
export const CARTRIDGE_RIFLE: Cartridge = {
  etui: [[0, 0.0057], [0.0004, 0.006], [0.0012, 0.006], [0.0015, 0.0051], [0.0026, 0.0051], [0.0031, 0.006],
    [0.0495, 0.0056], [0.0525, 0.0045], [0.054, 0.0043], [0.0633, 0.0043]],
  balle: [[0.0633, 0.00405], [0.067, 0.00405], [0.072, 0.0037], [0.077, 0.0028], [0.081, 0.0015], [0.0838, 0.0004]],
}

interface CartridgeLook {
  n?: number
  reg?: Partial<Record<'etui' | 'balle' | 'culot' | 'creux', string>>
  /** Fired: one looks into the mouth. */
  creux?: boolean
  roule?: number
}

/** The head takes its picture only while the cartridge points towards +x. */
export function cartridgeParts(
  profile: Cartridge,
  from: Triple,
  to: Triple,
  look: CartridgeLook = {},
): ItemPart[] {
  const { n = 8, roule = 0 } = look
  const { etui = 'etui', balle = 'balle', culot = 'culot', creux = 'creux' } = look.reg ?? {}
  const turned = (rings: Profile, caps: [boolean, boolean], reg: RegionMap | string) =>
    itemPart(orientAlong(latheGeometry(rings, { n, flat: false, caps }), from, to, roule), reg)
  // The geometry is turned before its faces are matched to regions, so the head counts as `back`
  // only when it looks towards −x. The mouth is capped only under a bullet, to fill the step
  // around it; without one it stays open for the bore.
  const parts = [turned(profile.etui, [true, !!profile.balle], { side: etui, back: culot })]
  if (profile.balle) parts.push(turned(profile.balle, [false, true], balle))
  if (look.creux) {
    const mouth = profile.etui.at(-1)!
    // The wall is 0.00035 thick: a mouth of radius 0.0038 leaves a bore of 0.00345.
    const [x, bore] = [mouth[0], mouth[1] - 0.00035]
    parts.push(turned([mouth, [x + 0.00005, bore]], [false, false], etui))
    // These rings run backward along the axis, which makes a lathe face inward, so the bore is
    // visible from the mouth. The cap at its far end is the floor, 0.012 deep.
    parts.push(
      turned(
        [
          [x, bore],
          [x - 0.012, 0.98 * bore],
        ],
        [false, true],
        creux,
      ),
    )
  }
  return parts
}

/** `amorce` is the primer's share of the radius, `percute` the firing pin's dent, `marques` the headstamp. */
export function paintCartridgeHead(
  atlas: ItemAtlas,
  region: string,
  { dark, mid, light }: Palette,
  { amorce = 0.33, percute = false, marques = [] as string[], ech = 1 } = {},
): void {
  // The rim is tested first and the primer last. With `amorce` at 0.33 the primer ends in a dark
  // groove from about 0.27 to 0.33, then come the mid tone up to 0.8, a light ring up to 0.93 and
  // the dark rim.
  const head: Painter = (u, v) => {
    const a = fromCentre(u, v)
    if (a > 0.93) return dark
    if (a >= amorce) return a > 0.8 ? light : mid
    // Must come before the primer's own tones, which would otherwise cover the dent. It sits
    // slightly above the middle and stays inside the groove.
    if (percute && 2 * Math.hypot(u - 0.5, v - 0.47) < 0.32 * amorce) return scaleRgb(dark, 0.6)
    return a > 0.82 * amorce ? dark : tones('#a8a8a0', '#d8d4c4', 1 - a / amorce, 3)
  }
  atlas.paint(region, head, 4)
  // `arc` wants pixels: a region 32 wide gives 9.6, which is 0.6 of the way out, between the
  // primer and the light ring. Each text is centred on its angle, so two marks stand at the top
  // and the bottom.
  const radius = 0.3 * atlas.rect(region)[2]
  marques.forEach((text, i) => {
    atlas.arc(
      region,
      text,
      0.5,
      0.5,
      radius,
      (i * TAU) / Math.max(2, marques.length),
      small(dark, { pas: 0.22 * ech }),
    )
  })
}

/** Its floor lies at z = 0, its front wall towards −y; the lid hinges on the back wall and opens by `ouvre`. */
export function openBoxParts(
  width: number,
  depth: number,
  height: number,
  { ep = 0.0011, ouvre = 100 * DEGREES, rabat = 0.012 } = {},
): ItemPart[] {
  const [x0, x1, y0, y1] = [-width / 2, width / 2, -depth / 2, depth / 2]
  const wall = { R: 'chantC', side: 'cote', murs: true }
  // The lid is built closed, resting on the walls, with its flap hanging just outside the front
  // wall and 0.002 short of each side.
  const lid = [
    itemPart(boxBetween(x0, x1, y0, y1, height, height + ep), {
      R: 'couvercle',
      L: 'couvercleDos',
      side: 'chantC',
    }),
    itemPart(boxBetween(x0 + 0.002, x1 - 0.002, y0 - ep, y0, height - rabat, height), {
      bot: 'rabat',
      top: 'couvercleDos',
      side: 'chantC',
      murs: true,
    }),
  ]
  // Brings the hinge, at y1 and `height`, to the origin, so that the later turn by −`ouvre` swings
  // the lid about it before it is moved back. The parts are changed in place. At 100 degrees the
  // front edge rises by 0.98 of the depth and leans 0.17 of it behind the hinge.
  transformParts(lid, partMatrix(0, 0, -y1, -height))
  // Front and back take the full width, the sides fit between them and the floor fits inside all
  // four, so no two boxes overlap. The given width and depth are therefore outer sizes.
  return [
    itemPart(boxBetween(x0, x1, y0, y0 + ep, 0, height), { ...wall, bot: 'devant', top: 'dedans' }),
    itemPart(boxBetween(x0, x1, y1 - ep, y1, 0, height), { ...wall, top: 'fond', bot: 'dedans' }),
    itemPart(boxBetween(x0, x0 + ep, y0 + ep, y1 - ep, 0, height), { ...wall, front: 'dedans' }),
    itemPart(boxBetween(x1 - ep, x1, y0 + ep, y1 - ep, 0, height), { ...wall, back: 'dedans' }),
    itemPart(boxBetween(x0 + ep, x1 - ep, y0 + ep, y1 - ep, 0, ep), {
      R: 'dedans',
      L: 'dessous',
      side: 'chantC',
    }),
    ...transformParts(lid, partMatrix(0, 0, y1, height, -ouvre)),
  ]
}

/** Printed cardboard, scuffed pale along its edges. */
export function cardboardPaint(colour: Colour, noise: Noise, { usure = 0.08, k = 3 } = {}) {
  const [worn, shade] = [mixRgb(colour, '#d8d0c0', 0.55), scaleRgb(colour, 0.86)]
  return (u: number, v: number): Colour => {
    const s = toBorder(u, v)
    // The outermost 0.02 is worn everywhere; from there to `usure` only the patches where the
    // noise exceeds 0.7 are.
    if (s < 0.02 || (s < usure && noise(9 * u, 9 * v) > 0.7)) return worn
    // Noise of 0 gives 0.4, which rounds to one third, so the full shade never appears with noise
    // from 0 to 1.
    return tones(shade, colour, 0.4 + 0.6 * noise(k * u, k * v), 3)
  }
}
