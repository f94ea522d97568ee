import { expect, it } from 'vitest'
import { hertz } from './instruments'
import type { Mixage } from './mixage'
import { MUSIC_THEMES, play, type Theme, type ThemeName } from './themes'

interface Son {
  type: OscillatorType
  note: number
  debut: number
  fin: number
}

/** Every note that a theme plays, as the desk is asked for it. */
function partition(theme: Theme, temps: number): Son[] {
  const sons: Son[] = []
  const noeud = {
    frequency: { setValueAtTime: () => noeud.frequency, exponentialRampToValueAtTime: () => {} },
  }
  const mix = {
    voix: () => noeud,
    env: () => noeud,
    gain: () => noeud,
    filtre: () => noeud,
    noiseHit: () => {},
    osc(type: OscillatorType, frequency: number, debut: number, fin: number) {
      sons.push({ type, note: Math.round(69 + 12 * Math.log2(frequency / hertz(69))), debut, fin })
      return noeud
    },
  } as unknown as Mixage
  const L = 60 / theme.bpm
  for (let b = 0; b < temps; b++) play(mix, theme, b, b * L, L)
  return sons
}

it.each(Object.keys(MUSIC_THEMES) as ThemeName[])(
  'what %s holds is the chord of its bar, each in turn',
  nom => {
    const theme: Theme = MUSIC_THEMES[nom]
    const L = 60 / theme.bpm
    const tenus = partition(theme, 4 * theme.accords.length).filter(
      ({ type, debut, fin }) => type !== 'sine' && fin - debut > 3 * L,
    )
    for (const [mesure, accord] of theme.accords.entries()) {
      const t = (4 * mesure + 3.5) * L
      const entendu = tenus.filter(({ debut, fin }) => debut < t && t < fin).map(({ note }) => note % 12)
      expect(new Set(entendu)).toEqual(new Set(accord.map(note => note % 12)))
    }
  },
)

it('the flight does not come round for more than a minute', () => {
  const { fuite } = MUSIC_THEMES
  const L = 60 / fuite.bpm
  const tours = Array.from({ length: 12 }, () => [] as string[])
  for (const { type, note, debut } of partition(fuite, 16 * tours.length))
    tours[Math.floor(debut / L / 16 + 1e-6)]?.push(`${type} ${note} ${(debut % (16 * L)).toFixed(2)}`)
  expect(new Set(tours.map(tour => tour.sort().join())).size).toBe(tours.length)
})
