// The seven themes: their notes, and what each plays on a beat.
import { between, pick } from '../../shared/random'
import { bell, choir, hertz, organ, pad, pluck, pulse, stab, tom } from './instruments'
import type { Mixage } from './mixage'

export interface Theme {
  bpm: number
  /** MIDI notes: the combat layer's root, a chord a bar, the bells' scale, the drones. */
  root: number
  accords: readonly (readonly number[])[]
  gamme: readonly number[]
  bourdon: readonly number[]
  voix: keyof typeof VOIX
}

/** One beat: its number, its start and its length in seconds, and the chord of its bar. */
interface Temps {
  mix: Mixage
  theme: Theme
  b: number
  t: number
  L: number
  C: readonly number[]
}

export const MUSIC_THEMES = {
  foret: {
    bpm: 54,
    root: 50,
    accords: [
      [50, 57, 62, 65],
      [46, 53, 58, 62],
      [43, 50, 55, 58],
      [45, 52, 57, 61],
    ],
    gamme: [62, 64, 65, 67, 69, 70, 72, 74, 77],
    bourdon: [38, 45],
    voix: 'foret',
  },
  camp: {
    bpm: 76,
    root: 40,
    accords: [
      [40, 47, 52, 55],
      [41, 48, 53, 57],
      [40, 47, 52, 55],
      [38, 45, 50, 53],
    ],
    gamme: [64, 65, 67, 69, 71, 72, 74],
    bourdon: [28, 35],
    voix: 'camp',
  },
  village: {
    bpm: 50,
    root: 45,
    accords: [
      [45, 52, 57, 60],
      [41, 48, 53, 57],
      [38, 45, 50, 53],
      [40, 47, 52, 56],
    ],
    gamme: [69, 71, 72, 74, 76, 77, 80, 81],
    bourdon: [33, 40],
    voix: 'village',
  },
  manoir: {
    bpm: 66,
    root: 48,
    accords: [
      [48, 55, 60, 63],
      [44, 51, 56, 60],
      [41, 48, 53, 56],
      [43, 50, 55, 59],
    ],
    gamme: [72, 74, 75, 77, 79, 80, 83, 84],
    bourdon: [36, 43],
    voix: 'manoir',
  },
  cave: {
    bpm: 40,
    root: 36,
    accords: [
      [36, 43, 48, 51],
      [37, 44, 49, 52],
    ],
    gamme: [60, 61, 63, 67, 68],
    bourdon: [24, 31],
    voix: 'cave',
  },
  fin: {
    bpm: 44,
    root: 50,
    accords: [
      [50, 57, 62, 65],
      [46, 53, 58, 62],
      [41, 48, 53, 57],
      [48, 55, 60, 64],
    ],
    gamme: [62, 64, 65, 67, 69, 72, 74],
    bourdon: [38],
    voix: 'foret',
  },
  fuite: {
    bpm: 138,
    root: 50,
    accords: [
      [50, 57, 62, 65],
      [46, 53, 58, 62],
      [48, 55, 60, 64],
      [45, 52, 57, 61],

      [50, 57, 62, 65],
      [41, 48, 53, 57],
      [43, 50, 55, 58],
      [45, 52, 57, 61],

      [46, 53, 58, 62],
      [48, 55, 60, 64],
      [50, 57, 62, 65],
      [45, 52, 57, 61],

      [43, 50, 55, 58],
      [46, 53, 58, 62],
      [39, 46, 51, 55],
      [45, 52, 57, 61],
    ],
    gamme: [62, 65, 69, 70, 72, 74],
    bourdon: [38, 45],
    voix: 'fuite',
  },
} as const satisfies Record<string, Theme>

export type ThemeName = keyof typeof MUSIC_THEMES

/** The manor's harpsichord, a figure a bar. */
const ARPEGES = [
  [60, 63, 67, 72, 67, 63],
  [56, 60, 63, 68, 63, 60],
  [53, 56, 60, 65, 60, 56],
  [55, 59, 62, 67, 62, 59],
]

/** Beats that a chord's swell takes: it dies away while the next one rises. */
const TENUE = 5.5

const VOIX: Readonly<
  Record<'foret' | 'camp' | 'village' | 'manoir' | 'cave' | 'fuite', (temps: Temps) => void>
> = { foret, camp, village, manoir, cave, fuite }

export function zoneTheme(carte: string, floor?: string | null): ThemeName {
  if (carte.includes('ashford')) return floor === 'b1' ? 'cave' : 'manoir'
  if (/elk-hollow|deacon|meeting/.test(carte)) return 'village'
  return /scientists|camp/.test(carte) ? 'camp' : 'foret'
}

export function play(mix: Mixage, theme: Theme, b: number, t: number, L: number): void {
  VOIX[theme.voix]({ mix, theme, b, t, L, C: theme.accords[Math.floor(b / 4) % theme.accords.length] })
}

/** Drums and stabs that climb a semitone every other bar. */
export function combatBeat(mix: Mixage, { root }: Theme, b: number, t: number, L: number): void {
  if (b % 4 === 0) tom(mix, t, 0.4, mix.combatBus)
  if (b % 4 === 2) tom(mix, t, 0.28, mix.combatBus, 90)
  const note = root + (b % 8 >= 4 ? 1 : 0)
  for (const k of [0, 1]) stab(mix, [note + 12, note + 19], t + (k * L) / 2, 0.25, mix.combatBus)
}

function foret({ mix, theme, b, t, L, C }: Temps): void {
  const { gamme } = theme
  if (b % 4 === 0) pad(mix, C, t, TENUE * L, 0.05, 700)
  if (Math.random() < 0.28) bell(mix, auHasard(theme), t + between(0, 0.5 * L), 0.07)
  if (b % 32 !== 24 || Math.random() >= 0.6) return
  const k = Math.floor(between(0, gamme.length - 2))
  bell(mix, hertz(gamme[k + 2]), t, 0.06)
  bell(mix, hertz(gamme[k]), t + L, 0.06)
}

function camp({ mix, theme, b, t, L, C }: Temps): void {
  if (b % 4 === 0) pad(mix, C, t, TENUE * L, 0.045, 600)
  pulse(mix, hertz(C[0]), t, 0.45 * L, b % 4 === 0 ? 0.13 : 0.07)
  pulse(mix, hertz(C[0]), t + L / 2, 0.4 * L, 0.05)
  if (b % 4 === 3 && Math.random() < 0.3) bell(mix, auHasard(theme), t, 0.04)
}

function village({ mix, theme, b, t, L, C }: Temps): void {
  if (b % 4 === 0) {
    organ(mix, C, t, 4 * L, 0.035)
    choir(mix, octave(C.slice(1)), t, TENUE * L, 0.035)
  }
  if (Math.random() < 0.18) bell(mix, auHasard(theme), t, 0.05)
}

function manoir({ mix, theme, b, t, L, C }: Temps): void {
  const arpege = ARPEGES[Math.floor(b / 4) % ARPEGES.length]
  if (b % 4 === 0) organ(mix, C, t, 4 * L, 0.03)
  for (const k of [0, 1]) pluck(mix, hertz(arpege[(2 * b + k) % arpege.length]), t + (k * L) / 2, 0.075)
  if (b % 16 === 12 && Math.random() < 0.5) bell(mix, auHasard(theme), t, 0.04)
}

function cave({ mix, theme, b, t, L, C }: Temps): void {
  if (b % 4 === 0) pad(mix, C, t, TENUE * L, 0.05, 380)
  if (Math.random() < 0.12) bell(mix, auHasard(theme) / 2, t, 0.05)
}

/** Lasts for minutes: each phrase of four chords has voices of its own, every other one ends in a roll. */
function fuite({ mix, b, t, L, C }: Temps): void {
  const phrase = Math.floor(b / 16)
  pulse(mix, hertz(C[0] - 12), t, 0.4 * L, 0.11)
  pulse(mix, hertz(C[0]), t + L / 2, 0.4 * L, 0.11)
  if (b % 2 === 0) tom(mix, t, b % 4 === 0 ? 0.32 : 0.22)
  else stab(mix, octave(C.slice(1)), t, 0.045)
  if (phrase % 4 > 1) stab(mix, octave(C.slice(1)), t + L / 2, 0.03)
  if (phrase % 3 > 0 && Math.random() < 0.6) pluck(mix, 4 * hertz(pick(Math.random, C)), t + L / 2, 0.03)
  if (phrase % 2 > 0 && b % 16 >= 12) tom(mix, t + L / 2, 0.2, mix.theme, 90)
  if (b % 4 === 0) pad(mix, octave(C), t, TENUE * L, 0.035, 1400)
}

function auHasard({ gamme }: Theme): number {
  return hertz(pick(Math.random, gamme))
}

function octave(notes: readonly number[]): number[] {
  return notes.map(note => note + 12)
}
