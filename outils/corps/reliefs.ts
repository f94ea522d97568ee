// Grey-level maps of the clay's hollows and bulges, unrolled like the parts of the atlas, from which skin and
// clothes are shaded: 128 is level, darker lies deep, lighter stands out.
import { FACE_LANDMARKS } from '../../src/characters/body/template'
import type { MeasuredTemplate, PartKind } from '../../src/characters/types'
import { smoothstep, TAU } from '../../src/shared/maths'
import type { Figure } from './articulations'
import { type Champ, normale, type P3, portee } from './champ'
import { anneauA, centre, direction, marcher, matiere, PORTEES, repere } from './repere'
import { type Corps, sculpter } from './sculpture'

export interface Carte {
  w: number
  h: number
  t0: number
  t1: number
  data: string
}

const N = 128

type Plis = (t: number, u: number) => number

/**
 * With `plis` the map is a limb's or the trunk's: each row of its form is made level before they are laid on, so
 * that no part is lighter than the next where they meet.
 */
function carte(t0: number, t1: number, forme: (t: number, a: number) => number, plis?: Plis): Carte {
  const v = new Float64Array(N * N)
  for (let y = 0; y < N; y++) {
    const t = t1 - ((y + 0.5) / N) * (t1 - t0)
    const rang = Array.from({ length: N }, (_, x) => forme(t, ((x + 0.5) / N - 0.5) * TAU))
    const niveau = rang.reduce((a, b) => a + b, 0) / N
    v.set(plis ? rang.map((f, x) => (f / niveau) * (1 + plis(t, (x + 0.5) / N))) : rang, y * N)
  }
  // Mean 128, so that shading by a map darkens as much as it lights up.
  let gain = 128 / (v.reduce((a, b) => a + b, 0) / v.length)
  for (let i = 0; i < 6; i++) {
    const m = v.reduce((a, b) => a + Math.min(255, Math.max(0, b * gain)), 0) / v.length
    gain *= 128 / m
  }
  const data = Buffer.from(Uint8Array.from(v, b => Math.min(255, Math.max(0, Math.round(b * gain)))))
  return { w: N, h: N, t0, t1, data: data.toString('base64') }
}

/** Squeezes what is far from 1, so that no crease turns black and no edge glares. */
const doux = (v: number, bas: number, haut: number) =>
  v < 1 ? 1 - (1 - bas) * Math.tanh((1 - v) / (1 - bas)) : 1 + (haut - 1) * Math.tanh((v - 1) / (haut - 1))

/** How the surface bulges and how open it lies, near by and to the rest of the body, around 1. */
function modele(champ: Champ, tout: Champ, p: P3, echelle: number, force: number): number {
  const [x, y, z] = p
  const n = normale(champ, x, y, z, 0.06 * echelle)
  let creux = 0
  let courbe = 0
  for (const [e, poids] of [
    [0.3, 0.35],
    [0.9, 0.7],
    [2, 0.6],
  ]) {
    const d = e * echelle
    const dehors = champ(x + n[0] * d, y + n[1] * d, z + n[2] * d)
    const dedans = -champ(x - n[0] * d, y - n[1] * d, z - n[2] * d)
    creux += (poids * Math.max(0, d - dehors)) / d
    courbe += (poids * Math.max(-0.5, Math.min(0.5, (dehors - dedans) / d))) / 3
  }
  // Armpits, the inner leg, the throat: dark from what stands beside them.
  let voisin = 0
  for (const d of [4, 9]) {
    voisin += Math.max(0, d - tout(x + n[0] * d, y + n[1] * d, z + n[2] * d)) / d / 2
  }
  // Light falls from above, as everywhere in the game.
  return doux(1 + force * (0.4 * courbe - 0.5 * creux + 0.09 * n[1]) - 0.3 * voisin, 0.5, 1.35)
}

/** A part's clay unrolled: `ton` is asked at every place on its surface. */
function derouler(
  gabarit: MeasuredTemplate,
  corps: Corps,
  kind: PartKind,
  champ: Champ,
  ton: (p: P3, t: number, a: number) => number,
  plis?: Plis,
): Carte {
  const rep = repere(corps, kind)
  const profil = gabarit.parts[kind]
  const forme = (t: number, a: number) => {
    const c = Array.from(anneauA(profil, t).c, v => v * corps.cm)
    const o = centre(rep, t, c)
    const d = direction(rep, a)
    const r = portee(champ, o, d, PORTEES[kind])
    return r < 0.2 ? 1 : ton(marcher(o, d, r), t, a)
  }
  return carte(profil.t0, kind === 'head' ? 1 : profil.t1, forme, plis)
}

const bosse = (x: number, m: number, s: number) => Math.exp(-(((x - m) / s) ** 2))

/** From above and a little in front, as a face is mostly seen. */
const JOUR: P3 = [0, 0.88, 0.47]

/** Touches of the brush on either half of a face: azimuth and t, how far each reaches in both, how light. */
const TOUCHES: ReadonlyArray<readonly [a: number, t: number, da: number, dt: number, clair: number]> = [
  // the socket, deepest beside the nose; the temple
  [FACE_LANDMARKS.eyeTheta, FACE_LANDMARKS.eyeT + 0.012, 0.22, 0.036, -0.12],
  [0.19, FACE_LANDMARKS.eyeT, 0.07, 0.04, -0.1],
  [1.12, 0.58, 0.2, 0.08, -0.05],
  // forehead, the ridge of the nose, cheekbone, chin
  [0, 0.66, 0.55, 0.07, 0.05],
  [0, 0.41, 0.05, 0.07, 0.07],
  [0.62, 0.42, 0.24, 0.04, 0.06],
  [0, 0.135, 0.22, 0.03, 0.05],
  // the plane under the cheekbone, from the ear towards the mouth
  [1.3, 0.35, 0.22, 0.04, -0.04],
  [1, 0.315, 0.22, 0.045, -0.04],
  [0.72, 0.27, 0.18, 0.05, -0.03],
]

/** A face's planes by how they meet the light, the shadows that nose and jaw throw, and a few touches. */
function visage(champ: Champ, p: P3, t: number, a: number, force: number): number {
  const n = normale(champ, ...p, 0.5)
  const depart = marcher(p, n, 0.25)
  let jour = 1
  for (const d of [0.6, 1.2, 2, 3, 4.5, 6]) {
    jour = Math.min(jour, Math.max(0, 0.7 + champ(...marcher(depart, JOUR, d)) / (0.5 + 0.3 * d)))
  }
  // Behind the ears this light would only be the head's own shadow.
  const devant = 1 - smoothstep(1.3, 2.1, Math.abs(a))
  let v = 0.07 * n[1] - 0.17 * (1 - jour) * devant
  for (const [ca, ct, da, dt, clair] of TOUCHES) v += clair * bosse(Math.abs(a), ca, da) * bosse(t, ct, dt)
  return 1 + force * v
}

/** One crease seen across: a dark valley with a lit crest beside it. */
const pli = (x: number, l: number) => 0.75 * bosse(x, -l * 0.9, l) - bosse(x, l * 0.4, l * 0.7)

/** A crease from (t, u) to (t, u), thinning out towards its ends. */
type Trait = readonly [t0: number, u0: number, t1: number, u1: number, largeur: number, force: number]
const froisser = (traits: readonly Trait[]) => (t: number, u: number) => {
  let v = 0
  for (const [t0, u0, t1, u1, l, f] of traits) {
    const du = u1 - u0
    const dt = t1 - t0
    const n = Math.hypot(du, dt)
    for (const tour of [-1, 0, 1]) {
      const x = u + tour - u0
      const y = t - t0
      const s = (x * du + y * dt) / (n * n)
      if (s < 0 || s > 1) continue
      const ecart = (x * dt - y * du) / n + 0.02 * Math.sin(s * 5 + t0 * 20)
      v += f * pli(ecart, l) * (1 - (2 * s - 1) ** 4)
    }
  }
  return v
}

const LISSE = froisser([])

// Where cloth bunches: at the groin, behind and above the knee, over the shoe, in the bend of the elbow, and
// slantwise across a shirt. Front is u 0.5; on a left leg 0.75 is outside.
const PLIS_CUISSE = froisser([
  [0.02, 0.34, 0.2, 0.6, 0.022, 0.2],
  [0.08, 0.3, 0.32, 0.5, 0.02, 0.16],
  [0, 0.42, 0.1, 0.72, 0.022, 0.16],
  [0.2, 0.1, 0.3, -0.14, 0.022, 0.14],
  [0.3, 0.68, 0.88, 0.56, 0.026, 0.1],
  [0.3, 0.94, 0.84, 1.06, 0.026, 0.1],
  [0.86, 0.36, 0.8, 0.64, 0.018, 0.13],
  [0.94, 0.86, 0.9, 1.14, 0.02, 0.22],
  [1.03, 0.84, 1.02, 1.16, 0.018, 0.2],
])
const PLIS_TIBIA = froisser([
  [0.04, 0.85, 0.08, 1.15, 0.018, 0.2],
  [0.14, 0.88, 0.2, 1.1, 0.02, 0.14],
  [0.1, 0.36, 0.22, 0.62, 0.022, 0.11],
  [0.12, 0.52, 0.78, 0.46, 0.026, 0.11],
  [0.2, 0.8, 0.8, 0.88, 0.026, 0.1],
  [0.68, 0.7, 0.76, 0.32, 0.022, 0.14],
  [0.8, 0.2, 0.84, 0.62, 0.02, 0.2],
  [0.9, 0.74, 0.87, 0.26, 0.018, 0.22],
  [0.86, 0.8, 0.92, 1.14, 0.02, 0.2],
])
// A shirt hangs from the shoulders: it drags from the armpits, and falls in long folds to the hem.
const PLIS_TRONC = froisser([
  [0.62, 0.7, 0.24, 0.6, 0.016, 0.11],
  [0.62, 0.3, 0.2, 0.39, 0.016, 0.11],
  [0.58, 0.75, 0.02, 0.69, 0.014, 0.12],
  [0.58, 0.25, 0.06, 0.31, 0.014, 0.12],
  [0.64, 0.83, 0.16, 0.92, 0.016, 0.12],
  [0.64, 0.17, 0.1, 0.09, 0.016, 0.12],
  [0.5, 0.985, -0.04, 0.97, 0.014, 0.08],
])
const PLIS_BASSIN = froisser([
  [0.86, 0.52, 0.55, 0.66, 0.018, 0.16],
  [0.86, 0.48, 0.55, 0.34, 0.018, 0.16],
  [0.7, 0.53, 0.42, 0.64, 0.018, 0.1],
  [0.7, 0.47, 0.42, 0.36, 0.018, 0.1],
  [0.78, 0.06, 0.84, 0.2, 0.018, 0.14],
  [0.78, 0.94, 0.84, 0.8, 0.018, 0.14],
])
// This one lies on sleeves, and twice around the trunk with its middle at the sides: it gathers at elbow, cuff and
// hem, and leaves chest and shoulder blades smooth.
const PLIS_ETOFFE = froisser([
  [0.1, 0.26, 0.16, 0.7, 0.016, 0.14],
  [0.24, 0.3, 0.17, 0.62, 0.018, 0.1],
  [0.07, 0.66, 0.13, 0.94, 0.014, 0.07],
  [0.13, 0.06, 0.07, 0.34, 0.014, 0.07],
  [0.36, 0.34, 0.68, 0.44, 0.03, 0.06],
  [0.4, 0.72, 0.7, 0.62, 0.03, 0.06],
  [0.87, 0.28, 0.81, 0.68, 0.016, 0.13],
  [0.89, 0.4, 0.88, 0.86, 0.014, 0.15],
  [0.84, 0.74, 0.87, 0.98, 0.014, 0.08],
])

export function reliefs(
  gabarits: Record<Figure, MeasuredTemplate>,
): Record<'orlan' | 'maevy', Record<string, Carte>> {
  /** `echelle`: how coarse the forms are that count; `force`: how strongly they do. */
  const de = (f: Figure, kind: PartKind, echelle: number, force: number, plis = LISSE, argile?: 'brasNu') => {
    const corps = sculpter(f)
    const champ = argile ? corps[argile] : matiere(corps, kind)
    return derouler(gabarits[f], corps, kind, champ, p => modele(champ, corps.tout, p, echelle, force), plis)
  }
  const tete = (f: Figure, force: number) => {
    const corps = sculpter(f)
    return derouler(gabarits[f], corps, 'head', corps.tete, (p, t, a) => visage(corps.tete, p, t, a, force))
  }
  return {
    orlan: {
      head: tete('male', 1),
      torso: de('male', 'torso', 2.5, 0.5, PLIS_TRONC),
      thigh: de('male', 'thigh', 2, 0.6, PLIS_CUISSE),
      shin: de('male', 'shin', 1.5, 0.6, PLIS_TIBIA),
      upperarm: de('male', 'upperarm', 1.5, 0.6),
      forearm: de('male', 'forearm', 1.5, 0.6),
      hand: de('male', 'hand', 1.2, 1),
      foot: de('male', 'foot', 1, 0.8),
      'upperarm:skin': de('male', 'upperarm', 1.5, 1.2, LISSE, 'brasNu'),
      'forearm:skin': de('male', 'forearm', 1.2, 1.2, LISSE, 'brasNu'),
    },
    maevy: {
      head: tete('female', 0.7),
      torso: de('female', 'torso', 2.5, 0.5, PLIS_TRONC),
      thigh: de('female', 'thigh', 2, 0.6, PLIS_CUISSE),
      pelvis: de('female', 'pelvis', 2, 0.4, PLIS_BASSIN),
      'upperarm:skin': de('female', 'upperarm', 1.2, 1, LISSE, 'brasNu'),
      'forearm:skin': de('female', 'forearm', 1, 1, LISSE, 'brasNu'),
      folds: carte(0, 1, () => 1, PLIS_ETOFFE),
    },
  }
}
