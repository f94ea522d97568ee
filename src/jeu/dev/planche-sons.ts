// The game's sounds as spectrograms, side by side: time to the right, pitch upwards, each with its levels.
import { canvas2d } from '../../shared/canvas'
import { saturate, TAU } from '../../shared/maths'
import type { Planche } from '../../shared/planche-types'
import { FOOTSTEP_RECIPES } from '../son/pas-recettes'
import { synthFootstep } from '../son/pas-synthese'
import { MUSIC_THEMES, type ThemeName } from '../son/themes'
import { CADENCE, enregistrer, niveaux, type Seance } from './studio'

const CASE = { l: 240, h: 96, colonnes: 5 }
/** Hertz at the bottom and at the top; samples that a column looks at; decibels from black to white. */
const SPECTRE = { bas: 30, haut: 10000, fenetre: 1024, dynamique: 85 }
const COEUR = { id: 'fur-coeur', type: 'furniture', kind: 'fragment', x: 4, y: 0 }

const SEANCES: [string, Seance][] = [
  ...(Object.keys(MUSIC_THEMES) as ThemeName[]).map((theme): [string, Seance] => [
    theme,
    { secondes: 24, theme },
  ]),
  ['combat', { secondes: 24, theme: 'village', danger: 1 }],
  ['nuit', { secondes: 24, lieu: {} }],
  ['orage', { secondes: 24, lieu: { meteo: 'orage', meteoForce: 90 } }],
  ['cave', { secondes: 24, lieu: { kind: 'interieur', items: [COEUR] } }],
  ...(['shot', 'blast', 'rifle', 'pump', 'bolt'] as const).map((arme): [string, Seance] => [
    arme,
    { secondes: 1, chaque: (kit, t) => t === 0 && kit[arme]() },
  ]),
  ...(['monstre', 'humain'] as const).map((gorge): [string, Seance] => [
    `${gorge} that is hit`,
    { secondes: 1, chaque: (_, t, son) => t === 0 && son.blessure({ x: 0, y: 0, z: -5 }, 1, gorge) },
  ]),
  [
    'a minute of fighting',
    {
      secondes: 60,
      theme: 'camp',
      danger: 1,
      lieu: { meteo: 'orage', meteoForce: 90 },
      // True at 2, 7, 12 and so on, so a shot falls every five seconds and the first does not
      // coincide with the start.
      chaque: (kit, t) => t % 5 === 2 && kit.shot(),
    },
  ],
]

export default {
  sons: {
    texte: 'themes, ambiences, guns and footsteps as spectrograms',
    async montrer() {
      const sons = await Promise.all(
        SEANCES.map(async ([nom, seance]) => [nom, await enregistrer(seance)] as const),
      )
      // The footsteps come straight from their synthesis, without a recorded session, and are
      // added behind the sessions, whose order `Promise.all` has kept.
      for (const sol of Object.keys(FOOTSTEP_RECIPES)) sons.push([sol, synthFootstep(CADENCE, sol)])
      const { l, h, colonnes } = CASE
      // Each cell is 2 wider and 16 higher than its picture, for a gap and a line of text. The
      // number of rows is rounded up, so a last row that is not full still fits.
      const { canvas, ctx } = canvas2d(colonnes * (l + 2), Math.ceil(sons.length / colonnes) * (h + 16))
      for (const [i, [nom, samples]] of sons.entries()) {
        const [x, y] = [(i % colonnes) * (l + 2), Math.floor(i / colonnes) * (h + 16)]
        const { crete, moyen } = niveaux(samples)
        ctx.putImageData(spectrogramme(samples), x, y + 14)
        ctx.fillStyle = '#fff'
        ctx.fillText(`${nom}: peak ${crete.toFixed(1)}, mean ${moyen.toFixed(0)} dB`, x, y + 11)
      }
      return { image: canvas }
    },
  },
} satisfies Planche

/**
 * Measures one frequency for each row directly instead of using a Fourier transform, which lets
 * the rows be spaced evenly in pitch. Recordings must have at least `fenetre` samples, or the
 * windows would start before the first one.
 */
function spectrogramme(samples: Float32Array): ImageData {
  const { l, h } = CASE
  const { bas, haut, fenetre, dynamique } = SPECTRE
  const image = new ImageData(l, h)
  // A Hann window without its usual half: the weights average 1, so they sum to `fenetre` and the
  // level below needs no other correction.
  const hann = Float32Array.from({ length: fenetre }, (_, i) => 1 - Math.cos((TAU * i) / fenetre))
  for (let y = 0; y < h; y++) {
    // Radians per sample, falling by the same ratio from row to row: 10000 Hz at the top, about
    // 548 Hz at row 48, and just above 30 Hz in the last row.
    const w = (TAU * haut * (bas / haut) ** (y / h)) / CADENCE
    // The weighted waves depend on the row alone, so they are worked out once and serve all its
    // 240 columns.
    const [cos, sin] = [Math.cos, Math.sin].map(onde => hann.map((poids, i) => poids * onde(w * i)))
    for (let x = 0; x < l; x++) {
      // Spreads the windows over the recording; `x / l` stays below 1, so the last one still ends
      // inside it.
      const debut = Math.floor((x / l) * (samples.length - fenetre))
      let [re, im] = [0, 0]
      for (let i = 0; i < fenetre; i++) {
        re += samples[debut + i] * cos[i]
        im += samples[debut + i] * sin[i]
      }
      // A steady tone of amplitude 1 gives 0 dB and k = 1, -42.5 dB gives 0.5, and -85 dB or less
      // gives black. Pure silence makes the logarithm -Infinity, which also ends at 0.
      const k = saturate(1 + (20 * Math.log10((2 * Math.hypot(re, im)) / fenetre)) / dynamique)
      // The image data clamps at 255, so the factors may overshoot: k = 1 turns white, while k =
      // 0.5 gives about (240, 82, 46), an orange.
      image.data.set([480 * k, 330 * k * k, 255 * k ** 4 + 60 * k, 255], 4 * (y * l + x))
    }
  }
  return image
}
