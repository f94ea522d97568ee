// How each hair style is cut: its hairline, how far it falls, how thick it stands.
import { lerp, ramp, smoothstep } from '../../shared/maths'

/** Values over backness: 0 in front of the face, 1 at the back of the head. */
export type Knots = readonly (readonly [backness: number, value: number])[]

export interface HairStyleEntry {
  /** Height of the hairline on the head, 0 neck joint to 1 crown. A mohawk has none: it is all crest. */
  edge?: Knots
  /** How far hair hangs below the hairline, in head lengths. */
  fall?: Knots
  /** Metres. */
  thick: { top: number; side: number; back: number; front?: number }
  /** How far the hairline goes up and down from lock to lock; the share by which hanging locks differ. */
  jag: number
  /** A fringe, cut straighter than the rest. */
  bangs?: boolean
  tail?: 'ponytail' | 'bun'
  /** Metres by which the surface swells and sinks. */
  bumpy?: number
  curls?: boolean
  tufts?: number
  crest?: boolean
}

const thick = (top: number, side: number, back: number, front?: number) => ({ top, side, back, front })

const SHORT_EDGE: Knots = [
  [0, 0.775],
  [0.1, 0.77],
  [0.2, 0.7],
  [0.3, 0.62],
  [0.4, 0.56],
  [0.46, 0.45],
  [0.52, 0.53],
  [0.75, 0.38],
  [1, 0.3],
]
const TIED: HairStyleEntry = {
  edge: [
    [0, 0.75],
    [0.1, 0.74],
    [0.2, 0.68],
    [0.4, 0.56],
    [0.5, 0.5],
    [0.75, 0.4],
    [1, 0.34],
  ],
  thick: thick(0.008, 0.005, 0.007),
  jag: 0.006,
}

/** Shaved and bald heads have no entry: their hair is painted on the scalp. */
export const HAIR_STYLES: ReadonlyMap<string, HairStyleEntry> = new Map<string, HairStyleEntry>([
  ['short', { edge: SHORT_EDGE, thick: thick(0.013, 0.006, 0.009), jag: 0.012 }],
  ['styled', { edge: SHORT_EDGE, thick: thick(0.016, 0.006, 0.009, 0.03), jag: 0.012 }],
  [
    'bob',
    {
      edge: [
        [0, 0.63],
        [0.15, 0.62],
        [0.3, 0.52],
        [0.5, 0.46],
        [1, 0.44],
      ],
      fall: [
        [0, 0],
        [0.22, 0],
        [0.34, 0.26],
        [0.5, 0.32],
        [1, 0.3],
      ],
      thick: thick(0.016, 0.014, 0.016),
      jag: 0.12,
      bangs: true,
    },
  ],
  [
    'long',
    {
      edge: [
        [0, 0.66],
        [0.12, 0.64],
        [0.3, 0.52],
        [0.5, 0.46],
        [1, 0.44],
      ],
      fall: [
        [0, 0],
        [0.2, 0],
        [0.3, 0.3],
        [0.48, 0.42],
        [0.62, 1.2],
        [0.8, 1.4],
        [1, 1.45],
      ],
      thick: thick(0.015, 0.013, 0.016),
      jag: 0.1,
      bangs: true,
    },
  ],
  ['ponytail', { ...TIED, tail: 'ponytail' }],
  ['bun', { ...TIED, tail: 'bun' }],
  [
    'afro',
    {
      edge: [
        [0, 0.74],
        [0.12, 0.72],
        [0.25, 0.63],
        [0.5, 0.42],
        [0.75, 0.3],
        [1, 0.24],
      ],
      thick: thick(0.07, 0.055, 0.06),
      jag: 0.02,
      bumpy: 0.008,
    },
  ],
  [
    'messy',
    {
      edge: [
        [0, 0.755],
        [0.1, 0.745],
        [0.2, 0.68],
        [0.4, 0.56],
        [0.46, 0.46],
        [0.52, 0.52],
        [0.75, 0.36],
        [1, 0.27],
      ],
      thick: thick(0.018, 0.008, 0.012),
      jag: 0.03,
      tufts: 22,
    },
  ],
  [
    'curly',
    {
      edge: [
        [0, 0.72],
        [0.12, 0.7],
        [0.22, 0.64],
        [0.35, 0.52],
        [0.5, 0.44],
        [1, 0.4],
      ],
      fall: [
        [0, 0],
        [0.22, 0],
        [0.34, 0.18],
        [0.5, 0.26],
        [1, 0.3],
      ],
      thick: thick(0.036, 0.03, 0.034),
      jag: 0.1,
      bumpy: 0.016,
      curls: true,
    },
  ],
  ['mohawk', { thick: thick(0, 0, 0), jag: 0, crest: true }],
])

/** The value at `x`, eased from knot to knot. */
export function easedLookup(knots: Knots, x: number): number {
  if (x <= knots[0][0]) return knots[0][1]
  const i = knots.findIndex(([at]) => at >= x)
  if (i < 0) return knots[knots.length - 1][1]
  const [xa, ya] = knots[i - 1]
  const [xb, yb] = knots[i]
  return lerp(ya, yb, ramp((x - xa) / (xb - xa)))
}

/** How far hair stands off the scalp, at a backness and a height on the head. */
export function hairThickness({ thick }: HairStyleEntry, backness: number, t: number): number {
  const { top, side, back, front } = thick
  const middle = lerp(side, top, smoothstep(0.5, 0.9, t))
  let thickness =
    backness < 0.5
      ? lerp(top, middle, smoothstep(0.05, 0.45, backness))
      : lerp(middle, back, smoothstep(0.5, 0.9, backness))
  thickness *= 0.6 + 0.4 * smoothstep(0.45, 0.8, t)
  thickness += 0.3 * (top - side) * smoothstep(0.75, 0.95, t)
  if (front) {
    const quiff = smoothstep(0.62, 0.85, t) * (1 - 0.4 * smoothstep(0.9, 1, t))
    thickness += front * Math.exp(-((backness / 0.18) ** 2)) * quiff
  }
  return thickness
}
