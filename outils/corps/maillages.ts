// The skin of the game's people: rows of corners stretched over the man's clay, and his carved head and feet.
import type { PartSeam } from '../../src/characters/data/forms'
import type { MeasuredTemplate, PartKind, PartMesh, SegmentName } from '../../src/characters/types'
import { type Cage, doubler, type Tri } from './cage'
import { type P3, portee } from './champ'
import { coordonnees } from './forme'
import { mains } from './main'
import { anneauA, centre, direction, marcher, matiere, PORTEES, repere, SYMETRIQUES, situer } from './repere'
import { sculpter } from './sculpture'
import { type Bout, COUTURES, type Graine, SEMIS, type Semis } from './semis'

/** The rings on the way to an end's point: their width, and how far towards the point they lie. */
const ANNEAUX: Record<Bout['forme'], [largeur: number, avance: number][]> = {
  pointe: [],
  couvercle: [],
  boule: [
    [0.87, 0.42],
    [0.54, 0.84],
  ],
  col: [[0.3, 1]],
}

/** In a row, in place of a corner. */
const TROU = -1

export function maillages(raw: MeasuredTemplate): Record<SegmentName, PartMesh> {
  const corps = sculpter('male')
  const { tete, oreilles, pied } = corps.cages
  const sortie = {} as Record<SegmentName, PartMesh>
  for (const kind of ['head', 'torso', 'pelvis', 'upperarm', 'forearm', 'thigh', 'shin', 'foot'] as const) {
    const { points, tris } =
      kind === 'head' ? reunir(tete, oreilles) : kind === 'foot' ? pied : tendre(raw, kind)
    const v = points.flatMap(p => coordonnees(raw, kind, corps.cm, ...partie(raw, kind).situer(p)))
    const maille = (miroir: boolean): PartMesh => ({
      v: [...v],
      g: points.map((_, i) => i),
      tri: tris.flatMap(([a, b, c]) => (miroir ? [a, c, b] : [a, b, c])),
    })
    if (kind === 'head' || kind === 'torso' || kind === 'pelvis') sortie[kind] = maille(false)
    else {
      sortie[`${kind}_L`] = maille(false)
      sortie[`${kind}_R`] = maille(true)
    }
  }
  return Object.assign(sortie, mains(raw))
}

export function coutures(raw: MeasuredTemplate): PartSeam[] {
  return (['L', 'R'] as const).flatMap(cote =>
    COUTURES.map(({ haut, bas, souple }): PartSeam => {
      const [dessus, dessous] = [tendre(raw, haut), tendre(raw, bas)]
      const tronc = haut === 'torso' || haut === 'pelvis'
      // A right limb has the left one's vertices; a trunk has others on its right.
      const surLeHaut = ([x, y, z]: P3) => rangsDe(dessus, [tronc && cote === 'R' ? -x : x, y, z])
      const stitches = dessous.points.flatMap((p, i): PartSeam['stitches'] => {
        const [en, ici] = [surLeHaut(p), rangsDe(dessous, p)]
        return en.length && ici[0] === i ? [[en, ici]] : []
      })
      const seam: PartSeam = { upper: tronc ? haut : `${haut}_${cote}`, lower: `${bas}_${cote}`, stitches }
      if (!souple) return seam
      // A lid's point goes with its rim.
      const pointes = ({ debut, fins = [] }: Semis) =>
        [debut, ...fins].flatMap(bout => (typeof bout?.pointe === 'object' ? [bout.pointe] : []))
      seam.soft = [dessus.points.map(() => 0), dessous.points.map(() => 0)]
      const [enHaut, enBas] = seam.soft
      for (const i of [...stitches.flatMap(([en]) => en), ...pointes(SEMIS[haut]).flatMap(surLeHaut)])
        enHaut[i] = 0.5
      souple.forEach((part, n) => {
        const rang = SEMIS[bas].rangs[n].map(graine => poser(raw, bas, graine))
        for (const p of n === 0 ? [...rang, ...pointes(SEMIS[bas])] : rang) {
          for (const i of rangsDe(dessous, p)) enBas[i] = part
        }
      })
      return seam
    }),
  )
}

const rangsDe = ({ points }: Cage, p: P3) =>
  points.flatMap((q, i) => (q.every((x, k) => x === p[k]) ? [i] : []))

function reunir(a: Cage, b: Cage): Cage {
  const suite = b.tris.map(tri => tri.map(i => i + a.points.length) as Tri)
  return { points: [...a.points, ...b.points], tris: [...a.tris, ...suite] }
}

/** A part of the man, around the centres of his rings. */
function partie(raw: MeasuredTemplate, kind: PartKind) {
  const corps = sculpter('male')
  const rep = repere(corps, kind)
  const champ = matiere(corps, kind)
  const c = (t: number) => Array.from(anneauA(raw.parts[kind], t).c, v => v * corps.cm)
  const milieu = (t: number) => centre(rep, t, c(t))
  return { rep, champ, milieu, situer: (p: P3) => situer(rep, p, c) }
}

function poser(raw: MeasuredTemplate, kind: PartKind, graine: Graine): P3 {
  if (!('a' in graine)) return graine
  const { a, t, dehors = 0, sur = kind } = graine
  const { rep, champ, milieu } = partie(raw, sur)
  const d = direction(rep, a)
  return marcher(milieu(t), d, portee(champ, milieu(t), d, PORTEES[sur]) + dehors)
}

function tendre(raw: MeasuredTemplate, kind: keyof typeof SEMIS): Cage {
  const { rangs, debut, fins = [] }: Semis = SEMIS[kind]
  const { rep, champ, milieu, situer } = partie(raw, kind)
  const moitie = SYMETRIQUES.has(kind)
  const points: P3[] = []
  const tris: Tri[] = []
  const neuf = (p: P3) => points.push(p) - 1
  const semees = new Map<Graine, number>()
  const semer = (graine: Graine) => {
    if (!semees.has(graine)) semees.set(graine, neuf(poser(raw, kind, graine)))
    return semees.get(graine)!
  }
  /** A trunk's rows run from the front to the back; every other one closes. */
  const tour = (rang: number[]) => (Math.abs(points[rang[0]][0]) < 1e-6 ? rang : [...rang, rang[0]])

  const ecart = (i: number, j: number) =>
    Math.abs(champ(...(points[i].map((x, k) => (x + points[j][k]) / 2) as unknown as P3)))
  const angle = (i: number, j: number) => Math.abs(situer(points[i])[1] - situer(points[j])[1])
  /** Joins a row to the next along the axis. Of two diagonals it takes the one that keeps to the clay. */
  const coudre = (u: number[], v: number[]) => {
    let [i, j] = [0, 0]
    while (i < u.length - 1 || j < v.length - 1) {
      if (i === j && [u[i], v[j], u[i + 1], v[j + 1]].includes(TROU)) {
        i++
        j++
        continue
      }
      let parU = j === v.length - 1
      if (i < u.length - 1 && !parU) {
        if (u.length !== v.length) parU = angle(u[i + 1], v[j]) < angle(u[i], v[j + 1])
        else parU = i === j ? ecart(u[i + 1], v[j]) < ecart(u[i], v[j + 1]) : i < j
      }
      const [a, b, c] = parU ? [u[i], u[++i], v[j]] : [u[i], v[j + 1], v[j++]]
      // A trunk's axis points up; limbs and hips run downwards.
      tris.push(rep.axe[1] > 0 ? [a, b, c] : [a, c, b])
    }
  }
  /** The rows from a rim to its point. Where they begin with corners of their own, so does their shading. */
  const fermer = ({ bord, pointe, forme }: Bout, rang: Graine[]): number[][] => {
    const coins = (bord ?? rang).map(semer)
    const but = typeof pointe === 'number' ? milieu(pointe) : pointe
    const anneaux = ANNEAUX[forme].map(([largeur, avance]) =>
      coins.map(coin => {
        const p = points[coin]
        const au = milieu(situer(p)[0])
        return neuf(au.map((x, i) => x + (p[i] - x) * largeur + (but[i] - x) * avance) as unknown as P3)
      }),
    )
    const suite = [
      forme === 'couvercle' || forme === 'col' ? coins.map(coin => neuf(points[coin])) : coins,
      ...anneaux,
    ].map(tour)
    return forme === 'col' ? suite : [...suite, [neuf(but)]]
  }

  const nappes = [rangs.map(rang => tour(rang.map(graine => (graine ? semer(graine) : TROU))))]
  if (debut) nappes.push(fermer(debut, rangs[0] as Graine[]).reverse())
  for (const fin of fins) nappes.push(fermer(fin, rangs.at(-1) as Graine[]))
  for (const nappe of nappes) for (let n = 1; n < nappe.length; n++) coudre(nappe[n - 1], nappe[n])
  return moitie ? doubler({ points, tris }) : { points, tris }
}
