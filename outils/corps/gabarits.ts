// Measures the clay: the outlines of every body part, ring by ring.
import { remapTemplateVertex } from '../../src/characters/body/deform'
import type {
  MeasuredTemplate,
  PartKind,
  PartMesh,
  PartProfile,
  ProfileRing,
} from '../../src/characters/types'
import { ARTICULATIONS, type Figure, TAILLES } from './articulations'
import { portee } from './champ'
import { deshabiller } from './forme'
import { maillages } from './maillages'
import { anneauA, centre, direction, matiere, PARTIES, PORTEES, rayonA, repere, SYMETRIQUES } from './repere'
import { type Corps, sculpter } from './sculpture'

const TETE = [-0.16, -0.06, 0.03, 0.1, 0.17, 0.24, 0.3, 0.345, 0.4, 0.46, 0.52, 0.58, 0.66, 0.75, 0.84, 0.92]

/** How far before the axis the middle of the skull lies (the nose doesn't count), in head lengths. */
const MILIEU_TETE = [
  -0.09, -0.085, -0.065, -0.02, 0.005, 0.01, 0.01, 0.005, 0, -0.01, -0.0174, -0.018, -0.022, -0.027, -0.035,
  -0.05,
]

/**
 * An open coat is painted by azimuth, narrow up to the ribs and then suddenly wide. A ring whose centre lies further
 * back shows more of it, one further forward less: up to this t, so many centimetres. That evens its edges to a V.
 */
const AVANCE_TRONC = [
  [0.29, 0],
  [0.41, -0.8],
  [0.53, -1.6],
  [0.65, -0.4],
  [0.75, 0],
  [Infinity, 1.2],
]

/** Where each part begins and ends along its axis, and how many rings it has. */
const ETENDUES: Record<PartKind, { male: [number, number]; female: [number, number]; n: number }> = {
  head: { male: [-0.205, 0.97], female: [-0.205, 0.97], n: 16 },
  torso: { male: [-0.047, 1.1085], female: [-0.081, 1.0943], n: 10 },
  pelvis: { male: [-0.165, 0.99], female: [-0.15, 0.995], n: 6 },
  upperarm: { male: [-0.03, 1.11], female: [-0.03, 1.1], n: 6 },
  forearm: { male: [-0.11, 1.06], female: [-0.1, 1.05], n: 6 },
  hand: { male: [-0.1, 1], female: [-0.1, 1], n: 5 },
  thigh: { male: [-0.19, 1.14], female: [-0.18, 1.13], n: 7 },
  shin: { male: [-0.11, 1.05], female: [-0.1, 1.05], n: 7 },
  foot: { male: [0, 1], female: [0, 1], n: 7 },
}

/** Radii that are given for the two figures: they hold to the last digit. */
const RELEVES: Array<{ figure: Figure; kind: PartKind; ring: number; k: number; r: number }> = [
  { figure: 'male', kind: 'head', ring: 10, k: 0, r: 0.0517 },
  { figure: 'male', kind: 'head', ring: 10, k: 8, r: 0.0517 },
  { figure: 'male', kind: 'head', ring: 10, k: 3, r: 0.03719 },
  { figure: 'male', kind: 'torso', ring: 6, k: 0, r: 0.07243 },
  { figure: 'male', kind: 'torso', ring: 6, k: 8, r: 0.07243 },
  { figure: 'male', kind: 'torso', ring: 6, k: 3, r: 0.12063 },
  { figure: 'female', kind: 'torso', ring: 6, k: 0, r: 0.06518 },
  { figure: 'female', kind: 'torso', ring: 6, k: 6, r: 0.09685 },
]

const arrondi = (v: number) => Math.round(v * 1e5) / 1e5 + 0

/** How far the clay reaches from a point near the axis, in centimetres. */
function sonder(corps: Corps, kind: PartKind, t: number, c: ArrayLike<number>, a: number): number {
  const rep = repere(corps, kind)
  return portee(matiere(corps, kind), centre(rep, t, c), direction(rep, a), PORTEES[kind])
}

/** Between the sides, and half-way between front and back. */
function milieu(corps: Corps, kind: PartKind, t: number): [number, number] {
  const rep = repere(corps, kind)
  if (kind === 'head') return [MILIEU_TETE[TETE.indexOf(t)] * rep.len, 0]
  const champ = matiere(corps, kind)
  // An arm's flesh lies beside its axis, a toe's below: the search starts where the clay is deepest.
  let c: [number, number] = [0, 0]
  for (let f = -3; f <= 3; f++) {
    for (let o = SYMETRIQUES.has(kind) ? 0 : -11; o <= 0; o++) {
      if (champ(...centre(rep, t, [f, o])) < champ(...centre(rep, t, c))) c = [f, o]
    }
  }
  const cote = (a: number) => sonder(corps, kind, t, c, a)
  for (let i = 0; i < 4; i++) {
    c[0] += (cote(0) - cote(Math.PI)) / 2
    if (!SYMETRIQUES.has(kind)) c[1] += (cote(Math.PI / 2) - cote(-Math.PI / 2)) / 2
  }
  // A sole is laid on away from the centre: the higher that lies, the nearer the ball of a shoe comes to the ground.
  if (kind === 'foot' && t > 0.4 && t < 0.9) c[0] += 0.45
  if (kind === 'torso') c[0] += AVANCE_TRONC.find(([jusque]) => t < jusque)![1]
  if (kind === 'torso' && corps.figure === 'female' && Math.abs(t - 0.687) < 0.01) c[0] -= 0.6
  return c
}

function anneau(corps: Corps, kind: PartKind, t: number): ProfileRing {
  // The foot is shorter than its axis.
  const ici = kind === 'foot' ? Math.min(t, 0.92) : t
  const c = milieu(corps, kind, ici)
  const r = Array.from({ length: 16 }, (_, k) => {
    const a = (Math.PI * k) / 8
    const rayon = Math.max(0.4, sonder(corps, kind, ici, c, a)) * jeu(kind, t)
    return deshabiller(corps.figure, kind, t, a, rayon / corps.cm)
  })
  if (SYMETRIQUES.has(kind)) for (let k = 1; k < 8; k++) r[16 - k] = r[k]
  return { t: arrondi(t), c: c.map(v => arrondi(v / corps.cm)), r: r.map(arrondi) }
}

/**
 * Rings that stand a little off the clay. The game never lets hem and hips stand far out of theirs, and it lays hair
 * and hats on the skull's, which must hold its corners.
 */
function jeu(kind: PartKind, t: number): number {
  if (kind === 'head') return t > 0.55 ? 1.015 : 1
  return (kind === 'pelvis' && t > 0.4) || (kind === 'torso' && t < 0.13) ? 1.03 : 1
}

function profil(corps: Corps, kind: PartKind): PartProfile {
  const { n, [corps.figure]: bouts } = ETENDUES[kind]
  const [t0, t1] = bouts
  const ts =
    kind === 'head'
      ? TETE
      : Array.from({ length: n }, (_, i) => t0 + (t1 - t0) * (0.04 + (0.92 * i) / (n - 1)))
  return { t0, t1, rings: ts.map(t => anneau(corps, kind, t)) }
}

function gabarit(figure: Figure): MeasuredTemplate {
  const corps = sculpter(figure)
  const parts = Object.fromEntries(PARTIES.map(k => [k, profil(corps, k)])) as Record<PartKind, PartProfile>
  if (figure === 'male') parts.head.rings[10].c = [-0.00214, 0]
  for (const { kind, ring, k, r } of RELEVES.filter(releve => releve.figure === figure)) {
    const rayons = parts[kind].rings[ring].r as number[]
    rayons[k] = rayons[(16 - k) % 16] = r
  }
  return { height: TAILLES[figure], joints: ARTICULATIONS[figure], parts }
}

/** What a corner of the mesh asks of the four radii around it: that their weighted sum be `rayon`. */
interface Voeu {
  parts: Array<[ring: number, k: number, part: number]>
  rayon: number
}

/**
 * A woman wears the man's mesh, scaled by what her rings are to his, and beyond the second and second-to-last ring
 * by those. So her rings are moved, as little as will do, until the corners that lie on his clay lie on hers.
 */
function ajuster(femme: MeasuredTemplate, raw: MeasuredTemplate, kind: PartKind, { v }: PartMesh): void {
  const [lui, elle] = [sculpter('male'), sculpter('female')]
  const [modele, { rings }] = [raw.parts[kind], femme.parts[kind]]
  const miroir = (k: number) => (SYMETRIQUES.has(kind) && k % 16 > 8 ? 16 - k : k % 16)
  const voeux: Voeu[] = []
  for (let i = 0; i < v.length; i += 3) {
    const a = v[i + 1]
    const { t, s, sInt } = remapTemplateVertex(kind, v[i], v[i + 2], a)
    // The armhole is the trunk's to cut.
    if (kind === 'upperarm' && t < 0.05) continue
    const ref = Math.min(modele.rings.at(-2)!.t, Math.max(modele.rings[1].t, t))
    const [ici, dedans, sien] = [anneauA(modele, t), anneauA(modele, ref), anneauA(femme.parts[kind], ref)]
    const h =
      s === undefined
        ? Math.min(sInt! * rayonA(dedans.r, a), v[i + 2] * rayonA(ici.r, a))
        : s * rayonA(ici.r, a)
    const argile = (corps: Corps, c: number[]) =>
      deshabiller(
        corps.figure,
        kind,
        t,
        a,
        sonder(
          corps,
          kind,
          t,
          c.map(x => x * corps.cm),
          a,
        ) / corps.cm,
      )
    const surLui = argile(lui, Array.from(ici.c))
    if (Math.abs(h - surLui) * lui.cm > 0.7) continue
    const surElle = argile(
      elle,
      Array.from(ici.c, (x, j) => x + sien.c[j] - dedans.c[j]),
    )
    const n = Math.max(
      1,
      rings.findIndex(ring => ring.t >= ref),
    )
    const f = (ref - rings[n - 1].t) / (rings[n].t - rings[n - 1].t)
    const p = ((a / Math.PI) * 8 + 16) % 16
    const [k, g] = [Math.floor(p), p % 1]
    voeux.push({
      parts: [
        [n - 1, miroir(k), (1 - f) * (1 - g)],
        [n - 1, miroir(k + 1), (1 - f) * g],
        [n, miroir(k), f * (1 - g)],
        [n, miroir(k + 1), f * g],
      ],
      rayon: (surElle / surLui) * rayonA(dedans.r, a),
    })
  }
  const mesures = rings.map(ring => Array.from(ring.r))
  const r = mesures.map(rayons => [...rayons])
  const releves = RELEVES.filter(m => m.figure === 'female' && m.kind === kind)
  for (let tour = 0; tour < 3000; tour++) {
    const pente = r.map((rayons, n) => rayons.map((x, k) => 0.04 * (x - mesures[n][k])))
    for (const { parts, rayon } of voeux) {
      const ecart = parts.reduce((somme, [n, k, part]) => somme + part * r[n][k], 0) - rayon
      for (const [n, k, part] of parts) pente[n][k] += part * ecart
    }
    for (const { ring, k } of releves) pente[ring][k] = 0
    r.forEach((rayons, n) => {
      for (let k = 0; k < 16; k++) rayons[k] -= 0.02 * pente[n][k]
    })
  }
  rings.forEach((ring, n) => {
    ring.r = r[n].map((_, k) => arrondi(r[n][miroir(k)]))
  })
}

/** The man's template smooths these end rings around; the raw one keeps them as they were measured. */
const LISSES: Array<[PartKind, number[]]> = [
  ['head', [0, 1, 2, 13, 14, 15]],
  ['torso', [0, 9]],
  ['pelvis', [0]],
]

export function gabarits(): Record<'male' | 'female' | 'raw', MeasuredTemplate> {
  const raw = gabarit('male')
  raw.parts.head.t1 = 1
  const male = structuredClone(raw)
  male.parts.head.t1 = 0.97
  for (const [kind, rings] of LISSES) {
    for (const i of rings) {
      const r = raw.parts[kind].rings[i].r
      male.parts[kind].rings[i].r = Array.from(r, (v, k) =>
        arrondi((r[(k + 15) % 16] + 2 * v + r[(k + 1) % 16]) / 4),
      )
    }
  }
  const female = gabarit('female')
  // Her foot is his, a size smaller.
  const fin = (v: ArrayLike<number>) => Array.from(v, x => arrondi(x * 0.95))
  female.parts.foot.rings = raw.parts.foot.rings.map(({ t, c, r }) => ({ t, c: fin(c), r: fin(r) }))
  const mailles = maillages(raw)
  for (const kind of ['torso', 'pelvis'] as const) ajuster(female, raw, kind, mailles[kind])
  for (const kind of ['upperarm', 'forearm', 'thigh', 'shin'] as const)
    ajuster(female, raw, kind, mailles[`${kind}_L`])
  return { male, female, raw }
}
