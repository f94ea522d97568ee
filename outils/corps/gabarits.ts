// Measures the clay: the outlines of every body part, ring by ring.
import type { MeasuredTemplate, PartKind, PartProfile, ProfileRing } from '../../src/characters/types'
import { ARTICULATIONS, type Figure, TAILLES } from './articulations'
import { type Champ, type P3, portee } from './champ'
import { deshabiller } from './forme'
import { centre, direction, matiere, PARTIES, type Repere, rayonA, repere, SYMETRIQUES } from './repere'
import { type Corps, rentree, sculpter } from './sculpture'

const TETE = [-0.16, -0.06, 0.03, 0.1, 0.17, 0.24, 0.3, 0.345, 0.4, 0.46, 0.52, 0.58, 0.66, 0.75, 0.84, 0.92]

/** How far before the axis the middle of the skull lies (the nose doesn't count), in head lengths. */
const MILIEU_TETE = [
  -0.1, -0.095, -0.075, -0.025, 0, 0.01, 0.01, 0.005, 0, -0.01, -0.0174, -0.018, -0.022, -0.027, -0.027,
  -0.03,
]

/** Where each part begins and ends along its axis, and how many rings it has. */
const ETENDUES: Record<PartKind, { male: [number, number]; female: [number, number]; n: number }> = {
  head: { male: [-0.205, 0.97], female: [-0.205, 0.97], n: 16 },
  torso: { male: [-0.047, 1.1085], female: [-0.081, 1.0943], n: 10 },
  pelvis: { male: [-0.165, 0.99], female: [-0.15, 0.995], n: 6 },
  upperarm: { male: [-0.1, 1.11], female: [-0.095, 1.1], n: 6 },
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
  { figure: 'male', kind: 'torso', ring: 6, k: 4, r: 0.1198 },
  { figure: 'female', kind: 'torso', ring: 6, k: 0, r: 0.06518 },
  { figure: 'female', kind: 'torso', ring: 6, k: 6, r: 0.09685 },
]

const arrondi = (v: number) => Math.round(v * 1e5) / 1e5 + 0

function anneau(corps: Corps, kind: PartKind, rep: Repere, champ: Champ, t: number): ProfileRing {
  const c: [number, number] = [0, 0]
  const max = kind === 'foot' ? 14 : SYMETRIQUES.has(kind) ? 27 : 13
  const cote = (a: number) => portee(champ, centre(rep, t, c), direction(rep, a) as P3, max)
  // The centre lies half-way between front and back, and half-way between the sides.
  if (kind === 'head') c[0] = MILIEU_TETE[TETE.indexOf(t)] * rep.len
  else if (kind === 'upperarm' || kind === 'forearm')
    c[1] = -rentree(corps.figure, corps.cm, centre(rep, t, c)[1])
  const devant =
    kind === 'torso' && corps.figure === 'female' && Math.abs(t - 0.687) < 0.01 ? 0.0083 * corps.cm : 0
  for (let i = 0; i < 4 && kind !== 'head'; i++) {
    c[0] += (cote(0) - cote(Math.PI)) / 2 - devant
    if (!SYMETRIQUES.has(kind)) c[1] += (cote(Math.PI / 2) - cote(-Math.PI / 2)) / 2
  }
  const r = Array.from({ length: 16 }, (_, k) => {
    const a = (Math.PI * k) / 8
    // The game never lets hips and hem stand far out of their rings: these leave them some room.
    const jeu = kind === 'pelvis' && t > 0.4 ? 1.03 : kind === 'torso' && t < 0.13 ? 1.03 : 1
    return deshabiller(corps.figure, kind, t, a, (Math.max(0.4, cote(a)) * jeu) / corps.cm)
  })
  if (SYMETRIQUES.has(kind)) for (let k = 1; k < 8; k++) r[16 - k] = r[k]
  return { t: arrondi(t), c: c.map(v => arrondi(v / corps.cm)), r: r.map(arrondi) }
}

function profil(corps: Corps, kind: PartKind): PartProfile {
  const { n, [corps.figure]: bouts } = ETENDUES[kind]
  const [t0, t1] = bouts
  const rep = repere(corps, kind)
  const champ = matiere(corps, kind)
  const ts =
    kind === 'head'
      ? TETE
      : Array.from({ length: n }, (_, i) => t0 + (t1 - t0) * (0.04 + (0.92 * i) / (n - 1)))
  return { t0, t1, rings: ts.map(t => anneau(corps, kind, rep, champ, t)) }
}

function gabarit(figure: Figure): MeasuredTemplate {
  const corps = sculpter(figure)
  const parts = Object.fromEntries(PARTIES.map(k => [k, profil(corps, k)])) as Record<PartKind, PartProfile>
  parts.head.rings[10].c = figure === 'male' ? [-0.00214, 0] : parts.head.rings[10].c
  for (const m of RELEVES) {
    if (m.figure !== figure) continue
    const r = parts[m.kind].rings[m.ring].r as number[]
    const avant = rayonA(r, Math.PI - 0.5)
    r[m.k] = m.r
    if (m.k === 6) {
      // This one stands well outside the clay. The mesh has a corner half a radian beside the spine: there the
      // outline stays that of the clay.
      const part = (8 * (Math.PI - 0.5)) / Math.PI - 6
      r[7] = arrondi((avant - m.r * (1 - part)) / part)
    }
    for (let k = 1; k < 8; k++) r[16 - k] = r[k]
  }
  // The shoulders turn down between two rings: room for them to stay square.
  const [epaule, col] = [parts.torso.rings[7].r as number[], parts.torso.rings[8].r as number[]]
  for (const k of [4, 12]) epaule[k] = arrondi(epaule[k] * 1.15)
  for (const k of [3, 4, 5, 11, 12, 13]) col[k] = arrondi(col[k] * 1.3)
  return { height: TAILLES[figure], joints: ARTICULATIONS[figure], parts }
}

/**
 * Beyond its second and second-to-last rings a limb follows the man's mesh, scaled by what the woman's ring is to
 * the man's there. Those rings are set so that it meets its neighbour exactly at the joint.
 */
function ajusterJoints(femme: MeasuredTemplate, raw: MeasuredTemplate): void {
  for (const [kind, t] of [
    ['upperarm', 1],
    ['forearm', 0],
    ['thigh', 1],
    ['shin', 0],
  ] as const) {
    const i = t ? raw.parts[kind].rings.length - 2 : 1
    const [f, h] = [sculpter('female'), sculpter('male')].map(c =>
      anneau(c, kind, repere(c, kind), matiere(c, kind), t),
    )
    const modele = raw.parts[kind].rings[i]
    const ring = femme.parts[kind].rings[i]
    ring.r = Array.from(modele.r, (r, k) => arrondi((r * f.r[k]) / h.r[k]))
    ring.c = Array.from(modele.c, (c, k) => arrondi(c + f.c[k] - h.c[k]))
  }
}

/** The same for a woman's trunk, at her neck, shoulders and thighs. */
function ajusterTronc(femme: MeasuredTemplate, raw: MeasuredTemplate): void {
  const [f, h] = [sculpter('female'), sculpter('male')].map(c => {
    const cou = anneau(c, 'head', repere(c, 'head'), c.tete, -0.06).r
    return Array.from(cou, (r, k) => {
      const t = 0.944
      const a = (Math.PI * k) / 8
      return deshabiller(c.figure, 'torso', t, a, r)
    })
  })
  const col = femme.parts.torso.rings[8]
  col.r = Array.from(raw.parts.torso.rings[8].r, (r, k) => arrondi((r * f[k]) / h[k]))
  // Her shoulders slope down to lower arms than his.
  femme.parts.torso.rings[7].r = Array.from(femme.parts.torso.rings[7].r, (r, k) =>
    arrondi(r * (1 - 0.1 * Math.sin((Math.PI * k) / 8) ** 8)),
  )
  // Her thighs begin higher beside the trunk than his: they stay under its skin.
  femme.parts.thigh.rings[1].r = Array.from(femme.parts.thigh.rings[1].r, r => arrondi(r * 0.95))
  // Below its second-to-last ring the pelvis follows that ring: it is measured where the thighs come out.
  const bas = [f, h].map((_, i) => {
    const c = sculpter(i ? 'male' : 'female')
    return BAS_DU_TRONC.map((t, k) => anneau(c, 'pelvis', repere(c, 'pelvis'), matiere(c, 'pelvis'), t).r[k])
  })
  femme.parts.pelvis.rings[4].r = Array.from(raw.parts.pelvis.rings[4].r, (r, k) => {
    const j = k > 8 ? 16 - k : k
    return arrondi((r * bas[0][j] * RECOUVREMENT[j]) / bas[1][j])
  })
}

/** How far down the pelvis's axis the thighs come out, from the front to the back. */
const BAS_DU_TRONC = [0.9, 0.87, 0.7, 0.67, 0.69, 0.78, 0.93, 0.95, 0.9]
/** How far her trunk's skin laps over her thighs there. */
const RECOUVREMENT = [1.02, 1.02, 1, 0.99, 1, 1.05, 1.03, 1, 1]

/** The end rings of a scan are ragged; the template smooths them around, the raw one keeps them. */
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
  ajusterJoints(female, raw)
  ajusterTronc(female, raw)
  return { male, female, raw }
}
