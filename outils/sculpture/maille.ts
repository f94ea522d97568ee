// Triangle meshes in centimetres whose vertices know what they are made of, and what one does to them.
// Everything is modelled with its face to +z and turned round when it is stored.
import { MeshoptSimplifier } from 'meshoptimizer'
import { Box3, CatmullRomCurve3, Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { hexToRgb } from '../../src/shared/colours'
import { DEGREES, lerp, TAU } from '../../src/shared/maths'
import type { P3 } from '../corps/champ'

await MeshoptSimplifier.ready

/** sRGB bytes, then fur length in millimetres, a trophy's region, and gloss from 0 to 1. */
export type Matiere = readonly number[]
export const POIL = 3
export const REGION = 4
export const ECLAT = 5

export function matiere(couleur: string, { poil = 0, region = 0, eclat = 0 } = {}): Matiere {
  return [...hexToRgb(couleur), poil, region, eclat]
}

/** Regions don't mix: the nearer one holds. */
export function meler(a: Matiere, b: Matiere, t: number): Matiere {
  if (t <= 0) return a
  return t >= 1 ? b : a.map((v, k) => (k === REGION ? (t < 0.5 ? v : b[k]) : lerp(v, b[k], t)))
}

export interface Maille {
  p: P3[]
  m: Matiere[]
  i: number[]
}

/** A point of a line, with the radius there. */
export type Noeud = readonly [number, number, number, number]

/** Scaled, turned by degrees about z, then x, then y, and moved. */
export function pose(en: P3, [rx, ry, rz]: P3 = [0, 0, 0], taille = 1): Matrix4 {
  const tour = new Quaternion().setFromEuler(new Euler(rx * DEGREES, ry * DEGREES, rz * DEGREES, 'YXZ'))
  return new Matrix4().compose(new Vector3(...en), tour, new Vector3(taille, taille, taille))
}

export const porter = (p: P3, m: Matrix4): P3 => new Vector3(...p).applyMatrix4(m).toArray()
export const tordre = (a: Maille, f: (p: P3) => P3): Maille => ({ ...a, p: a.p.map(f) })
export const placer = (a: Maille, m: Matrix4): Maille => tordre(a, p => porter(p, m))

export function refleter(a: Maille): Maille {
  return { ...tordre(a, ([x, y, z]) => [-x, y, z]), i: a.i.toReversed() }
}

export function reunir(...mailles: Maille[]): Maille {
  let base = 0
  const i = mailles.flatMap(a => {
    const debut = base
    base += a.p.length
    return a.i.map(k => k + debut)
  })
  return { p: mailles.flatMap(a => a.p), m: mailles.flatMap(a => a.m), i }
}

export const triangles = (...mailles: Maille[]) => mailles.reduce((n, a) => n + a.i.length / 3, 0)

export function bornes(a: Maille): [P3, P3] {
  const boite = new Box3().setFromArray(a.p.flat())
  return [boite.min.toArray(), boite.max.toArray()]
}

/** Stretches a mesh until it fills the box exactly. */
export function ajuster(a: Maille, min: P3, max: P3): Maille {
  const [bas, haut] = bornes(a)
  const axe = (p: P3, k: number) => lerp(min[k], max[k], (p[k] - bas[k]) / (haut[k] - bas[k]))
  return tordre(a, p => [axe(p, 0), axe(p, 1), axe(p, 2)])
}

/** The triangles `index` of a mesh, without the vertices that they no longer use. */
export function extraire(a: Maille, index: Iterable<number>): Maille {
  const rang = new Map<number, number>()
  const i = Array.from(index, k => rang.get(k) ?? rang.set(k, rang.size).size - 1)
  const gardes = [...rang.keys()]
  return { p: gardes.map(k => a.p[k]), m: gardes.map(k => a.m[k]), i }
}

export function normales({ p, i }: Maille): P3[] {
  const sommes = p.map(() => new Vector3())
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]
  for (let t = 0; t < i.length; t += 3) {
    a.fromArray(p[i[t]])
    const face = b
      .fromArray(p[i[t + 1]])
      .sub(a)
      .cross(c.fromArray(p[i[t + 2]]).sub(a))
    for (let k = 0; k < 3; k++) sommes[i[t + k]].add(face)
  }
  return sommes.map(n => n.normalize().toArray())
}

/** Down to `budget` triangles. Creases and the borders of colours keep theirs longest; `soin` protects more. */
export function simplifier(a: Maille, budget: number, soin: (p: P3) => number = () => 1): Maille {
  if (triangles(a) <= budget) return a
  const n = normales(a)
  const traits = a.p.flatMap((p, k) => [...n[k], (a.m[k][0] + a.m[k][1]) / 255].map(v => v * soin(p)))
  const [index] = MeshoptSimplifier.simplifyWithAttributes(
    Uint32Array.from(a.i),
    Float32Array.from(a.p.flat()),
    3,
    Float32Array.from(traits),
    4,
    [0.35, 0.35, 0.35, 1.2],
    null,
    budget * 3,
    1,
    ['LockBorder'],
  )
  return extraire(a, index)
}

/** `n` + 1 nodes on the smooth curve through `noeuds`. */
export function lisser(noeuds: readonly Noeud[], n: number): Noeud[] {
  const courbe = new CatmullRomCurve3(noeuds.map(([x, y, z]) => new Vector3(x, y, z)))
  return Array.from({ length: n + 1 }, (_, k) => {
    const rang = (k / n) * (noeuds.length - 1)
    const avant = Math.min(noeuds.length - 2, Math.floor(rang))
    return [...courbe.getPoint(k / n).toArray(), lerp(noeuds[avant][3], noeuds[avant + 1][3], rang - avant)]
  })
}

/** A closed tube with a ring at each node: for what is too thin to survive simplification. */
export function tube(
  noeuds: readonly Noeud[],
  cotes: number,
  teinte: (long: number, cote: number) => Matiere,
): Maille {
  const a: Maille = { p: [], m: [], i: [] }
  const points = noeuds.map(([x, y, z]) => new Vector3(x, y, z))
  const fin = points.length - 1
  const travers = new Vector3(0.71, 0.02, 0.7)
  points.forEach((centre, k) => {
    const axe = points[Math.min(fin, k + 1)]
      .clone()
      .sub(points[Math.max(0, k - 1)])
      .normalize()
    travers.projectOnPlane(axe).setLength(noeuds[k][3])
    for (let c = 0; c < cotes; c++) {
      a.p.push(
        travers
          .clone()
          .applyAxisAngle(axe, (TAU * c) / cotes)
          .add(centre)
          .toArray(),
      )
      a.m.push(teinte(k / fin, c))
      const [ici, voisin] = [k * cotes + c, k * cotes + ((c + 1) % cotes)]
      if (k < fin) a.i.push(ici, voisin, voisin + cotes, ici, voisin + cotes, ici + cotes)
    }
  })
  for (let c = 1; c + 1 < cotes; c++) a.i.push(0, c + 1, c, fin * cotes, fin * cotes + c, fin * cotes + c + 1)
  return a
}
