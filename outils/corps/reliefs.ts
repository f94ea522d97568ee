// Grey-level maps of the clay's hollows and bulges, unrolled like the parts of the atlas, from which skin and
// clothes are shaded: 128 is level, darker lies deep, lighter stands out.
import type { MeasuredTemplate, PartKind } from '../../src/characters/types'
import type { Figure } from './articulations'
import { type Champ, normale, type P3, portee } from './champ'
import { anneauA, centre, direction, marcher, matiere, repere } from './repere'
import { sculpter } from './sculpture'

export interface Carte {
  w: number
  h: number
  t0: number
  t1: number
  data: string
}

const N = 128
const TAU = 2 * Math.PI

function carte(t0: number, t1: number, valeur: (t: number, a: number) => number): Carte {
  const v = new Float64Array(N * N)
  for (let y = 0; y < N; y++) {
    const t = t1 - ((y + 0.5) / N) * (t1 - t0)
    for (let x = 0; x < N; x++) v[y * N + x] = valeur(t, ((x + 0.5) / N - 0.5) * TAU)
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

interface Etoffe {
  /** How coarse the forms are that count, and how strongly they do. */
  echelle: number
  force: number
  /** Creases of the cloth that is worn there. */
  plis?: (t: number, u: number) => number
}

function relief(
  gabarits: Record<Figure, MeasuredTemplate>,
  figure: Figure,
  kind: PartKind,
  e: Etoffe,
): Carte {
  const corps = sculpter(figure)
  const rep = repere(corps, kind)
  const profil = gabarits[figure].parts[kind]
  const champ = kind === 'head' ? corps.teteEntiere : matiere(corps, kind)
  const large = kind === 'torso' || kind === 'pelvis' ? 27 : 14
  return carte(profil.t0, kind === 'head' ? 1 : profil.t1, (t, a) => {
    const c = Array.from(anneauA(profil, t).c, v => v * corps.cm)
    const o = centre(rep, t, c)
    const d = direction(rep, a)
    const r = portee(champ, o, d, large)
    if (r < 0.2) return 1
    let forme = modele(champ, corps.tout, marcher(o, d, r), e.echelle, e.force)
    // A shirt spans the hollow of the breastbone.
    if (kind === 'torso' && forme < 1) forme += (1 - forme) * bosse(a, 0, 0.45) * bosse(t, 0.64, 0.22)
    return forme * (1 + (e.plis?.(t, a / TAU + 0.5) ?? 0))
  })
}

const bosse = (x: number, m: number, s: number) => Math.exp(-(((x - m) / s) ** 2))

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

// Where cloth bunches: at the groin, behind and above the knee, over the shoe, in the bend of the elbow, and
// slantwise across a shirt. Front is u 0.5; on a left leg 0.75 is outside.
const PLIS_CUISSE = froisser([
  [0.02, 0.34, 0.2, 0.6, 0.022, 0.2],
  [0.08, 0.3, 0.32, 0.5, 0.02, 0.16],
  [0, 0.42, 0.1, 0.72, 0.022, 0.16],
  [0.2, 0.1, 0.3, -0.14, 0.022, 0.14],
  [0.86, 0.36, 0.8, 0.64, 0.018, 0.13],
  [0.94, 0.86, 0.9, 1.14, 0.02, 0.22],
  [1.03, 0.84, 1.02, 1.16, 0.018, 0.2],
])
const PLIS_TIBIA = froisser([
  [0.04, 0.85, 0.08, 1.15, 0.018, 0.2],
  [0.14, 0.88, 0.2, 1.1, 0.02, 0.14],
  [0.1, 0.36, 0.22, 0.62, 0.022, 0.11],
  [0.68, 0.7, 0.76, 0.32, 0.022, 0.14],
  [0.8, 0.2, 0.84, 0.62, 0.02, 0.2],
  [0.9, 0.74, 0.87, 0.26, 0.018, 0.22],
  [0.86, 0.8, 0.92, 1.14, 0.02, 0.2],
])
const PLIS_BASSIN = froisser([
  [0.86, 0.52, 0.55, 0.66, 0.018, 0.16],
  [0.86, 0.48, 0.55, 0.34, 0.018, 0.16],
  [0.7, 0.53, 0.42, 0.64, 0.018, 0.1],
  [0.7, 0.47, 0.42, 0.36, 0.018, 0.1],
  [0.78, 0.06, 0.84, 0.2, 0.018, 0.14],
  [0.78, 0.94, 0.84, 0.8, 0.018, 0.14],
])
const PLIS_ETOFFE = froisser([
  [0.02, 0.2, 0.2, 0.62, 0.03, 0.17],
  [0.12, 0.62, 0.3, 1.06, 0.026, 0.14],
  [0.05, 0.75, 0.1, 1.15, 0.022, 0.16],
  [0.3, 0.1, 0.62, 0.44, 0.034, 0.1],
  [0.52, 0.58, 0.8, 0.9, 0.034, 0.11],
  [0.98, 0.12, 0.84, 0.5, 0.026, 0.16],
  [0.9, 0.5, 0.78, 0.84, 0.024, 0.13],
  [0.95, 0.78, 0.9, 1.1, 0.022, 0.15],
])

export function reliefs(
  gabarits: Record<Figure, MeasuredTemplate>,
): Record<'orlan' | 'maevy', Record<string, Carte>> {
  const de = (f: Figure, k: PartKind, echelle: number, force: number, plis?: Etoffe['plis']) =>
    relief(gabarits, f, k, { echelle, force, plis })
  return {
    orlan: {
      head: de('male', 'head', 0.8, 1),
      torso: de('male', 'torso', 2.5, 1.1),
      thigh: de('male', 'thigh', 3, 1.2, PLIS_CUISSE),
      shin: de('male', 'shin', 2.5, 1.2, PLIS_TIBIA),
      upperarm: de('male', 'upperarm', 2.5, 1.2),
      forearm: de('male', 'forearm', 2.5, 1.2),
      hand: de('male', 'hand', 1.2, 1),
      foot: de('male', 'foot', 1.5, 1),
      'upperarm:skin': de('male', 'upperarm', 2.5, 1.6),
      'forearm:skin': de('male', 'forearm', 2.5, 1.6),
    },
    maevy: {
      head: de('female', 'head', 0.9, 0.75),
      torso: de('female', 'torso', 2.5, 1),
      thigh: de('female', 'thigh', 3, 1.2, PLIS_CUISSE),
      pelvis: de('female', 'pelvis', 3, 1, PLIS_BASSIN),
      'upperarm:skin': de('female', 'upperarm', 2.5, 1.4),
      'forearm:skin': de('female', 'forearm', 2.5, 1.4),
      folds: carte(0, 1, (t, a) => 1 + PLIS_ETOFFE(t, a / TAU + 0.5)),
    },
  }
}
