import { Vector3 } from 'three'
import { afterEach, expect, it, vi } from 'vitest'
import { SoundKit } from '../../sons/son-kit'
import { CADENCE, enregistrer, niveaux, type Seance } from '../dev/studio'
import { DEFAULT_OPTIONS } from '../etat/options'
import { Mixage } from './mixage'
import { Musique } from './musique'
import { Footsteps } from './pas'
import { GameAudio } from './son'
import { MUSIC_THEMES, type ThemeName, zoneTheme } from './themes'
import type { Ecoute } from './types'

// Fake timers and spies would otherwise carry over into the next test, even when an expectation
// has failed midway.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each([
  ['int-ashford-manor', 'b1', 'cave'],
  ['int-ashford-manor', 'f0', 'manoir'],
  ['int-deacons-house', null, 'village'],
  ['ext-v3ts4y--camp-overrun', null, 'camp'],
  ['ext-v3ts4y--the-fall', null, 'foret'],
])('%s on floor %s has the theme %s', (carte, floor, theme) => {
  expect(zoneTheme(carte, floor)).toBe(theme)
})

it.each(Object.keys(MUSIC_THEMES) as ThemeName[])(
  'the theme %s is heard, well under the guns',
  async theme => {
    const { crete, moyen } = niveaux(await enregistrer({ secondes: 8, theme }), 4)
    // The lower bound catches a theme that plays next to nothing, the upper one a theme whose
    // peaks crowd the other sounds.
    expect(moyen).toBeGreaterThan(-50)
    expect(crete).toBeLessThan(-8)
  },
)

it('a volume of 0 also silences what the reverberation would bring back', async () => {
  const muet = await enregistrer({ secondes: 4, theme: 'manoir', danger: 1, volumes: { musique: 0 } })
  expect(niveaux(muet).crete).toBeLessThan(-100)
})

it('a theme that is fading in follows the volume that is set meanwhile', async () => {
  const ctx = new OfflineAudioContext(2, 4 * CADENCE, CADENCE)
  const mix = new Mixage(ctx, ctx.createBuffer(1, 1, CADENCE), DEFAULT_OPTIONS)
  new Musique(mix).setTheme('manoir')
  // The volume changes after the fade has been asked for but before anything is rendered. Four
  // seconds later the gain must have settled within 0.0005 of the new level, not the old one.
  mix.regler({ ...DEFAULT_OPTIONS, musique: 0.1 })
  await ctx.startRendering()
  expect(mix.mus.gain.value).toBeCloseTo(mix.niveau('musique'), 3)
})

it('a gun is silent before the kit is unlocked, and follows the volume after', async () => {
  // No context has been connected to this kit yet, and the call must still not throw.
  expect(() => new SoundKit().blast()).not.toThrow()
  const tir = (volume: number) =>
    enregistrer({
      secondes: 2,
      chaque: (kit, t) => (t === 0 ? kit.setVolume(volume) : t === 1 && kit.shot()),
    })
  const [fort, muet] = await Promise.all([tir(1), tir(0)])
  expect(niveaux(fort, 1, 1.1).crete).toBeGreaterThan(-9)
  expect(niveaux(muet).crete).toBeLessThan(-80)
})

it('a fight does not clip', async () => {
  const chaque: Seance['chaque'] = (kit, _, son) => {
    // Each call adds a blast and a wounded monster on top of the music at full danger, so that the
    // sum is tested and not one sound alone.
    kit.blast()
    son.blessure({ x: 0, y: 0, z: -2 }, 1, 'monstre')
  }
  const salve = await enregistrer({ secondes: 8, theme: 'camp', danger: 1, chaque })
  expect(niveaux(salve).crete).toBeLessThan(0)
})

it('keeps five variants of a step, never plays one twice in a row, and forgets the oldest of 24 sounds', () => {
  vi.useFakeTimers()
  const ctx = new OfflineAudioContext(1, 128, CADENCE)
  const pas = new Footsteps(
    {} as Ecoute,
    new Mixage(ctx, ctx.createBuffer(1, 1, CADENCE), DEFAULT_OPTIONS),
    0,
  )
  const maker = vi.fn(() => new Float32Array(4))
  const joues = Array.from({ length: 40 }, () => {
    // 50 ms is longer than the 40 ms after which Footsteps adds a variant, so each of the first
    // four calls yields one more before the next call. With the one made at once that is five, and
    // the other calls make none.
    vi.advanceTimersByTime(50)
    return pas.tampon('terre', maker)
  })
  expect(maker).toHaveBeenCalledTimes(5)
  expect(joues.some((buffer, i) => buffer === joues[i - 1])).toBe(false)
  // 'terre' and the first 23 keys fill the 24 places; the last key pushes out 'terre', the oldest.
  // Asking for it again must therefore build a new buffer.
  for (let i = 0; i < 24; i++) pas.tampon(`sol ${i}`, () => new Float32Array(4))
  expect(joues).not.toContain(pas.tampon('terre', maker))
})

it('chooses the theme and the danger from the session, and sounds once for a thing that is taken', () => {
  vi.useFakeTimers()
  const sound = new SoundKit()
  sound.connect(new OfflineAudioContext(2, 128, CADENCE) as unknown as AudioContext)
  // An offline context does not run before it renders, and GameAudio builds its parts only once
  // the state is 'running'.
  vi.spyOn(sound.ctx!, 'state', 'get').mockReturnValue('running')
  const monstre = (x: number, y = 0, retenu = false) => ({
    c: { root: { position: new Vector3(x, y, 0) } },
    shooter: {},
    brain: { retenu },
  })
  // Only the first monster counts: the second is too far, the third 4 m higher, the fourth held
  // back. One out of three gives the danger of 1/3 below.
  const list = [monstre(17), monstre(19), monstre(2, 4), monstre(2, 0, true)]
  const P = {
    dada: { root: { position: new Vector3() } },
    world: { floor: 'b1' },
    horde: { list },
    life: { dead: false },
    targets: {},
    sound: new SoundKit(),
  }
  const ui = { menu: vi.fn(), texte: vi.fn(), chapitre: vi.fn() }
  const ajouter = vi.fn()
  const jeu = {
    P,
    sound,
    ui,
    ajouter,
    map: { items: [] },
    carte: 'int-ashford-manor',
    levels: true,
    taken: new Set(['pris']),
  } as unknown as Ecoute
  // The constructor wraps the methods of `jeu`, so the mocks have to be in place before it.
  const son = new GameAudio(jeu)
  const theme = (plus: object) => {
    Object.assign(jeu, plus)
    son.update(0.1)
    return son.actif?.musique.theme
  }
  // Each entry is added to the session and stays, so the order also tests precedence: `cine` over
  // `p.fin` over `rebours`. The first update only builds the parts, hence no theme yet.
  const suite = [{}, {}, { rebours: { on: true } }, { p: { fin: {} } }, { cine: {} }]
  expect(suite.map(theme)).toEqual([undefined, 'cave', 'fuite', null, 'fin'])
  expect(son.danger).toBeCloseTo(1 / 3)
  expect(P.sound.ctx).toBe(sound.ctx)

  const objet = vi.spyOn(son, 'objet')
  // Both calls reach the original `ajouter`, but the thing already in `taken` makes no sound.
  for (const id of ['pris', 'neuf']) jeu.ajouter!({ id, type: 'item', kind: 'clé', x: 0, y: 0 })
  expect([objet.mock.calls, ajouter.mock.calls.length]).toEqual([[['clé']], 2])
})
