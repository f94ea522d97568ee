/*
 * Records the game's audio into sample buffers and compares levels in decibels, mostly one
 * recording against another instead of against fixed limits. Small callbacks act on the running
 * audio; jouer records two stereo seconds with one of them fired at t = 0, while longer sessions
 * hold a theme, a place or a danger level. Several measurements leave out the first seconds or the
 * moments just after a change, because gains glide to their new values. Channel 0 is the left ear
 * and channel 1 the right.
 */
import { Vector3 } from 'three'
import { beforeAll, describe, expect, it } from 'vitest'
import type { CastHit } from '../../engine/types'
import { bandes, CADENCE, enregistrer, enregistrerStereo, niveaux, relief, type Seance } from '../dev/studio'
import { DOOR_VOLUME, synthDoorSound } from '../porte/porte-son'
import { stab } from './instruments'
import type { FootstepSurface } from './pas-synthese'
import type { GameAudio } from './son'
import { MUSIC_THEMES, type ThemeName } from './themes'

const FORET = {
  id: 'ext-v3ts4y',
  kind: 'exterieur',
  meteo: 'pluie',
  meteoForce: 50,
  lumiere: 'nuit',
} as const
const MANOIR = { id: 'int-ashford-manor', kind: 'interieur' } as const
const A_DROITE = new Vector3(5, 0, 0)

/** One sound by itself. */
const jouer = (son: (audio: GameAudio) => void) =>
  enregistrerStereo({ secondes: 2, chaque: (_, t, audio) => t === 0 && son(audio) })
/**
 * Sum of squares, not divided by the length: parts of unequal length are compared by their total,
 * not by their loudness.
 */
const energie = (samples: Float32Array) => samples.reduce((somme, x) => somme + x * x, 0)
/** A pistol's shot, as the engine tells of it. */
const toucher =
  (reactor = { dead: false }, point = A_DROITE) =>
  ({ jeu }: GameAudio) =>
    jeu.P.targets.onBody!({ point, kind: 'monstre', owner: { m: {}, shooter: { reactor } } } as CastHit, 1)
/**
 * Puts a fixed ground in place of the lookup, so that the step does not depend on where Dada
 * stands.
 */
const marcher = (sol: FootstepSurface) => (audio: GameAudio) => {
  const { pas } = audio.actif!
  pas.sol = () => sol
  pas.pas(1, 'marche', 1.4)
}

// Each row pairs a scene with the ground that goes with it. The scene is recorded once as the
// background, and each sound, recorded by itself, must then stand out from it.
describe.each<[string, Seance, FootstepSurface]>([
  ['forest rain', { secondes: 24, theme: 'foret', lieu: FORET }, { sol: 'herbe', mouille: 0.65 }],
  [
    'the manor',
    { secondes: 24, theme: 'manoir', lieu: MANOIR },
    { sol: 'tapis', dessous: 'bois', salle: 0.4 },
  ],
])('in %s one hears', (_, seance, sol) => {
  let fond: number[]
  beforeAll(async () => {
    // Drops the first 6 of the 24 seconds, so that the background is taken from the 18 that
    // follow.
    fond = bandes((await enregistrer(seance)).subarray(6 * CADENCE))
  })

  it.each<[string, (audio: GameAudio) => void]>([
    ['a monster that rises', audio => audio.reconstitution('reveil', A_DROITE)],
    ['its flesh that closes', audio => audio.reconstitution('chair', A_DROITE)],
    ['its bones that crack', audio => audio.reconstitution('os', A_DROITE)],
    ['one that is hit', toucher()],
    ["Dada's own steps", marcher(sol)],
    ['a door that opens', audio => audio.porte()],
    ['a thing that is taken', audio => audio.objet('soin')],
    ['a text that opens', audio => void audio.jeu.ui.texte('')],
  ])('%s', async (_, son) => {
    // Index 1 is the right ear, the side on which A_DROITE lies.
    expect(relief((await jouer(son))[1], fond)).toBeGreaterThan(6)
  })
})

it.each([1, -1])('what is at his side is heard on that side: %i', async cote => {
  // The clone is needed: multiplyScalar changes the vector in place, and A_DROITE is shared with
  // the other tests.
  const at = A_DROITE.clone().multiplyScalar(cote)
  const sons: ((audio: GameAudio) => void)[] = [
    audio => audio.reconstitution('reveil', at),
    toucher(undefined, at),
    audio => audio.porte(at),
    ({ jeu }) => jeu.sound.rifle(at),
    ({ jeu }) => jeu.sound.blast(at, 1),
  ]
  // The factor turns the difference round for the left side: with cote −1, a left ear that is 8 dB
  // louder gives −1 × −8 = 8.
  for (const [gauche, droite] of await Promise.all(sons.map(jouer)))
    expect(cote * (niveaux(droite).moyen - niveaux(gauche).moyen)).toBeGreaterThan(6)
})

it('a monster that is hit is heard through the shot, and groans only while it lives', async () => {
  // Looks only at 0.2 to 0.35 s, after the first crack of the shot, where a groan can be told from
  // its tail.
  const apres = (samples: Float32Array) => bandes(samples.subarray(0.2 * CADENCE, 0.35 * CADENCE))
  const [vivant, mort] = await Promise.all([false, true].map(dead => jouer(toucher({ dead }))))
  const [tir] = await jouer(({ jeu }) => jeu.sound.blast())
  const reste = apres(tir)
  // The band in which the hit rises furthest above the shot's tail. For the living one such band
  // is enough; for the dead even the best one must lie more than 6 dB below, and so they all do.
  const sur = ([, son]: Float32Array[]) => Math.max(...apres(son).map((niveau, i) => niveau - reste[i]))
  expect(sur(vivant)).toBeGreaterThan(6)
  expect(sur(mort)).toBeLessThan(-6)
})

it("other people's shots are softer than his, and the softer the further off", async () => {
  // Without a place the shot is his own.
  const tir = async (at?: Vector3) =>
    niveaux(await enregistrer({ secondes: 2, chaque: (kit, t) => t === 0 && kit.blast(at) })).moyen
  const [sien, pres, loin] = [await tir(), await tir(new Vector3(0, 0, 4)), await tir(new Vector3(0, 0, 25))]
  expect(sien - pres).toBeGreaterThan(3)
  expect(pres - loin).toBeGreaterThan(6)
})

it.each(Object.keys(MUSIC_THEMES) as ThemeName[])(
  'danger swells the theme %s, but not the flight',
  async theme => {
    // Gives two figures, the mean level and the level of the upper bands together, so that the
    // fight has to be heard in both.
    const niveau = async (danger: number, chaque?: Seance['chaque']) => {
      const son = (await enregistrer({ secondes: 24, theme, danger, chaque })).subarray(4 * CADENCE)
      // The bands from 250 Hz on.
      const aigus = bandes(son).slice(6)
      // Decibels are turned back into powers before they are added: two bands at −20 dB make about
      // −17, not −40.
      return [niveaux(son).moyen, 10 * Math.log10(aigus.reduce((somme, x) => somme + 10 ** (x / 10), 0))]
    }
    const calme = await niveau(0)
    // Silences the theme's own track, so that this recording holds the combat layer alone.
    const combat = await niveau(1, (_, __, { actif }) => actif!.mix.doser(actif!.mix.theme, 0, 0.001))
    for (const [i, seul] of combat.entries()) {
      // How much louder the theme becomes with the layer on top, adding powers. A layer as loud as
      // the theme gives 10 × log10(2), about 3 dB; one 20 dB below it gives only 0.04.
      const gain = 10 * Math.log10(1 + 10 ** ((seul - calme[i]) / 10))
      if (theme === 'fuite') expect(gain).toBeLessThan(0.1)
      else expect(gain).toBeGreaterThan(3)
    }
  },
)

it.each<['menu' | 'texte' | 'chapitre', ThemeName, number]>([
  ['menu', 'camp', 0],
  ['texte', 'manoir', 0],
  ['chapitre', 'foret', 0],
  ['menu', 'fuite', -6],
])(
  'under a %s the fight in the theme %s is silent, and comes back with the game',
  async (ecran, theme, reste) => {
    // The screen is up from second 10 to second 20.
    const [debut, fin] = [10, 20]
    const jouer = async (danger: number, chaque?: Seance['chaque']) => {
      const son = await enregistrer({ secondes: 30, theme, danger, volumes: { effets: 0 }, chaque })
      const niveau = (de: number, a: number) => niveaux(son, de, a).moyen
      // Three seconds after each change are left out while the gains settle: under the screen it
      // measures 13 to 20, afterwards 23 to 30.
      return { avant: niveau(5, debut), pendant: niveau(debut + 3, fin), apres: niveau(fin + 3, 30) }
    }
    const calme = await jouer(0)
    const combat = await jouer(1, (_, t, { jeu }) => {
      if (t >= debut && t < fin) void jeu.ui[ecran]('' as never, '')
    })
    // The calm run never opens a screen. With the fight gone the two should match, hence a rest of
    // 0; the flight's theme is itself lowered, hence −6.
    expect(combat.pendant - calme.pendant).toBeLessThan(reste + 2)
    for (const en of ['avant', 'apres'] as const) expect(combat[en] - combat.pendant).toBeGreaterThan(3)
  },
)

it('music stays in front of its echo', async () => {
  const [son] = await jouer(({ actif }) => stab(actif!.mix, [60], 0.05, 0.1))
  // The first quarter second must hold more than twice the energy of all that follows, though that
  // lasts seven times as long.
  const fin = 0.25 * CADENCE
  expect(energie(son.subarray(0, fin))).toBeGreaterThan(2 * energie(son.subarray(fin)))
})

it('music that has stopped is silent, its echo too', async () => {
  const son = await enregistrer({
    secondes: 11,
    // Called again and again with the same theme, which is harmless: setTheme returns at once when
    // nothing changes.
    chaque: (_, t, { actif }) => actif!.musique.setTheme(t < 2 ? 'cave' : null),
  })
  expect(niveaux(son, 1, 2).moyen).toBeGreaterThan(-60)
  // The drones are stopped 4.8 s after the theme ends at second 2, so silence is asked for only
  // from second 9.
  expect(niveaux(son, 9).crete).toBeLessThan(-70)
})

it('rain does not repeat every few seconds, lies all around, and loops without a seam', async () => {
  const [gauche, droite] = await enregistrerStereo({ secondes: 19, lieu: { ...FORET, meteoForce: 80 } })
  // Correlation divided by both energies: 1 for the same signal, near 0 for unrelated ones,
  // whatever their loudness.
  const semblable = (a: Float32Array, b: Float32Array) =>
    a.reduce((somme, x, i) => somme + x * b[i], 0) / Math.sqrt(energie(a) * energie(b))
  const extrait = (t: number, samples = gauche) => samples.subarray(t * CADENCE, (t + 1) * CADENCE)
  expect(semblable(extrait(7), extrait(7, droite))).toBeLessThan(0.3)
  // Compares the second that starts at 7 with those at 9, 11, 14 and 18; the last one ends just
  // where the recording does.
  for (const apres of [2, 4, 7, 11]) expect(semblable(extrait(7), extrait(7 + apres))).toBeLessThan(0.7)
  // 110 windows of a tenth of a second, from 7 to 18: a gap or a jump at the loop's seam would
  // widen their spread.
  const seconde = Array.from({ length: 110 }, (_, i) => niveaux(gauche, 7 + i / 10, 7.1 + i / 10).moyen)
  expect(Math.max(...seconde) - Math.min(...seconde)).toBeLessThan(6)
})

it('a door between two maps is about as loud as one that swings, and softer than a pistol', async () => {
  // Mean level of the loudest 0.4 s, tried every 0.2 s, so that silence after a short sound does
  // not count against it.
  const force = (samples: Float32Array) =>
    Math.max(...Array.from({ length: 8 }, (_, i) => niveaux(samples, i / 5, i / 5 + 0.4).moyen))
  const [battante] = await jouer(audio => audio.porte())
  const pistolet = await enregistrer({ secondes: 2, chaque: (kit, t) => t === 0 && kit.shot() })
  // Taken straight from the synthesiser, not from a recording, so DOOR_VOLUME has to be applied by
  // hand.
  const porte = synthDoorSound('bois', true)
  // Made at half the rate.
  const scene = Float32Array.from({ length: 2 * porte.length }, (_, i) => DOOR_VOLUME * porte[i >> 1])
  expect(Math.abs(force(scene) - force(battante))).toBeLessThan(10)
  expect(force(scene)).toBeLessThan(force(pistolet) - 3)
})
