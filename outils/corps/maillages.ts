// The skin of the game's people: a few well-placed points on each body part, joined by triangles whose edges run
// along the clay's ridges and hollows.
import type { MeasuredTemplate, PartKind, PartMesh, SegmentName } from '../../src/characters/types'
import { type Champ, type P3, portee } from './champ'
import { coordonnees } from './forme'
import { mains } from './main'
import { anneauA, centre, direction, marcher, matiere, type Repere, repere, situer } from './repere'
import { type Corps, sculpter } from './sculpture'
import { AINE, type Bout, COL, FACETTES_OREILLE, LAST, SEMIS, type Semis } from './semis'

type Tri = [number, number, number]

interface Peau {
  points: P3[]
  /** Corner group of each point: points of one group share a normal. */
  groupes: number[]
  tris: Tri[]
}

const SUITE = { upperarm: 'forearm', thigh: 'shin' } as const

export function maillages(raw: MeasuredTemplate): Record<SegmentName, PartMesh> {
  const corps = sculpter('male')
  const sortie = {} as Record<SegmentName, PartMesh>
  for (const kind of ['head', 'torso', 'pelvis', 'upperarm', 'forearm', 'thigh', 'shin', 'foot'] as const) {
    const peau = kind === 'foot' ? chausser() : tendre(raw, kind, corps)
    const rep = repere(corps, kind)
    const c = milieux(raw, kind, corps.cm)
    const v = peau.points.flatMap(p => coordonnees(raw, kind, corps.cm, ...situer(rep, p, c)))
    const maille = (miroir: boolean): PartMesh => ({
      v: [...v],
      g: [...peau.groupes],
      tri: peau.tris.flatMap(([a, b, d]) => (miroir ? [a, d, b] : [a, b, d])),
    })
    if (kind === 'head' || kind === 'torso' || kind === 'pelvis') sortie[kind] = maille(false)
    else {
      sortie[`${kind}_L`] = maille(false)
      sortie[`${kind}_R`] = maille(true)
    }
  }
  Object.assign(sortie, mains(raw))
  return sortie
}

const milieux = (raw: MeasuredTemplate, kind: PartKind, cm: number) => (t: number) =>
  Array.from(anneauA(raw.parts[kind], t).c, v => v * cm)

function marcherSur(
  champ: Champ,
  r: Repere,
  c: (t: number) => ArrayLike<number>,
  a: number,
  t: number,
  dehors = 0,
  max = 14,
): P3 {
  const o = centre(r, t, c(t))
  const d = direction(r, a)
  return marcher(o, d, portee(champ, o, d, max) + dehors)
}

function tendre(raw: MeasuredTemplate, kind: keyof typeof SEMIS, corps: Corps): Peau {
  const semis: Semis = SEMIS[kind]
  const { cm } = corps
  const rep = repere(corps, kind)
  const champ = matiere(corps, kind)
  const c = milieux(raw, kind, cm)
  const poser = (k: PartKind, r: Repere, a: number, t: number, dehors = 0): P3 =>
    marcherSur(champ, r, milieux(raw, k, cm), a, t, dehors, k === 'torso' || k === 'pelvis' ? 27 : 14)
  // Where two limbs meet, both take the lower one's outline, so that a stretched arm shows no seam.
  const suite = kind in SUITE ? SUITE[kind as keyof typeof SUITE] : null
  const repSuite = suite && repere(corps, suite)
  const graines: Array<readonly [number, number]> = []
  const points: P3[] = []
  // Corners that lie deep in the next part: no clay there to follow.
  const caches = new Set<number>()
  const semer = (p: P3) => {
    const [t, a] = situer(rep, p, c)
    graines.push([a, t])
    points.push(p)
  }
  for (const [a, t, dehors = 0, axe] of semis.points) {
    if (dehors < -2.3) caches.add(points.length)
    if (axe) semer(marcherSur(champ, rep, () => [0, 0], a, t, dehors, 27))
    else {
      graines.push([a, t])
      points.push(
        suite && repSuite && t === 1 ? poser(suite, repSuite, a, 0) : poser(kind, rep, a, t, dehors),
      )
    }
  }
  if (kind === 'pelvis') {
    // The trunk ends a little outside the line where the thighs' skin begins.
    for (const [a, t] of AINE) {
      semer(marcherSur(corps.jambe, repere(corps, 'thigh'), milieux(raw, 'thigh', cm), a, t, 0.15))
      // In front and outside it turns in under the thigh's skin, so that heavy hips end round.
      if (a < 0 || a > 2) continue
      caches.add(points.length)
      semer(marcherSur(corps.jambe, repere(corps, 'thigh'), milieux(raw, 'thigh', cm), a, t + 0.03, -4))
    }
  }
  if (kind === 'torso') {
    // The neck stands in a collar of skin that turns inward.
    for (const dehors of [0.2, -1.6]) {
      for (const [a, t] of COL) {
        const p = marcherSur(corps.tete, repere(corps, 'head'), milieux(raw, 'head', cm), a, t, dehors)
        if (dehors > 0) semer(p)
        else {
          caches.add(points.length)
          semer([p[0], rep.A[1] + rep.axe[1] * rep.len * 1.0138, p[2]])
        }
      }
    }
  }
  // The surface unrolled: once around, or the left half that is mirrored afterwards.
  const plan = graines.map(([a, t]) => [a * semis.rayon, t * rep.len] as [number, number])
  let tris = retourner(delaunay(plan), plan, points, champ, caches)
  if (semis.miroir) {
    const jumeau = graines.map((_, i) =>
      Math.abs(points[i][0]) < 1e-6 ? i : points.push([-points[i][0], points[i][1], points[i][2]]) - 1,
    )
    tris = [...tris, ...tris.map(([a, b, d]) => [jumeau[a], jumeau[d], jumeau[b]] as Tri)]
  } else {
    // weld the seam at the back
    const vers = graines.map(([a, t], i) =>
      a < Math.PI - 1e-6 ? i : graines.findIndex(([b, u]) => b < 1e-6 - Math.PI && Math.abs(u - t) < 1e-6),
    )
    tris = tris.map(t => t.map(i => vers[i]) as Tri)
  }
  // Unrolled and seen from outside, a head stands upright; limbs and hips run downwards.
  if (rep.axe[1] < 0) tris = tris.map(([a, b, d]) => [a, d, b])
  const groupes = points.map((_, i) => i)
  for (const bout of semis.bouts ?? []) fermer(points, groupes, tris, rep, c, bout)
  if (kind === 'head') oreilles(points, groupes, tris, corps)
  // drop what no triangle uses
  const rang = new Map([...new Set(tris.flat())].sort((a, b) => a - b).map((v, i) => [v, i]))
  return {
    points: points.filter((_, i) => rang.has(i)),
    groupes: groupes.filter((_, i) => rang.has(i)).map(g => rang.get(g) ?? g + 1000),
    tris: tris.map(t => t.map(i => rang.get(i)!) as Tri),
  }
}

/** A foot as a cobbler's last: rings of six corners from heel to toe, the ankle standing in the shin. */
function chausser(): Peau {
  const points: P3[] = []
  const tris: Tri[] = []
  for (const [z, x, semelle, cote, haut, dessus, large] of LAST) {
    points.push([x + semelle, 0, z], [x + cote, haut, z], [x + large, dessus, z])
    points.push([x - large, dessus, z], [x - cote, haut, z], [x - semelle, 0, z])
  }
  const n = LAST.length - 1
  for (let i = 0; i < n; i++) {
    for (let j = 0; j < 6; j++) {
      const [a, b] = [i * 6 + j, i * 6 + ((j + 1) % 6)]
      tris.push([a, b, b + 6], [a, b + 6, a + 6])
    }
  }
  for (const [o, s] of [
    [0, 1],
    [n * 6, -1],
  ]) {
    for (const [a, b, c] of [
      [0, 2, 1],
      [0, 3, 2],
      [0, 5, 3],
      [5, 4, 3],
    ]) {
      tris.push(s > 0 ? [o + a, o + b, o + c] : [o + a, o + c, o + b])
    }
  }
  return { points, groupes: points.map((_, i) => i), tris }
}

/** Closes an end of a part with a point on its axis, or with a knuckle that fills a bent joint. */
function fermer(
  points: P3[],
  groupes: number[],
  tris: Tri[],
  rep: Repere,
  c: (t: number) => ArrayLike<number>,
  bout: Bout,
): void {
  const neuf = (p: P3, g?: number) => {
    groupes.push(g ?? points.length)
    return points.push(p) - 1
  }
  const haut = bout.t < 0.5
  const aretes = tris.flatMap(([a, b, d]) => [
    [a, b],
    [b, d],
    [d, a],
  ])
  let bord = aretes.filter(
    ([a, b]) => !aretes.some(([d, e]) => d === b && e === a) && situer(rep, points[a], c)[0] < 0.5 === haut,
  )
  const apex = centre(rep, bout.t, c(bout.t))
  if (bout.couvercle) {
    const double = new Map(bord.map(([a]) => [a, neuf(points[a])]))
    bord = bord.map(([a, b]) => [double.get(a)!, double.get(b)!])
  }
  if (bout.boule) {
    // A ball that is as wide as the limb at first, so that a slight bend opens no slit. It has its own shading:
    // the limb's outline stays smooth across the joint.
    const anneau = (largeur: number, avance: number) =>
      new Map(
        bord.map(([a]) => {
          const p = points[a]
          const [t] = situer(rep, p, c)
          const au = centre(rep, t, c(t))
          const q = [0, 1, 2].map(i => au[i] + (p[i] - au[i]) * largeur + (apex[i] - au[i]) * avance)
          return [a, neuf(q as unknown as P3)]
        }),
      )
    const rangs = [anneau(1, 0), anneau(0.95, 0.32), anneau(0.66, 0.8)]
    for (let i = 0; i < 2; i++) {
      const [u, v] = [rangs[i], rangs[i + 1]]
      for (const [a, b] of bord) {
        tris.push([u.get(b)!, u.get(a)!, v.get(a)!], [u.get(b)!, v.get(a)!, v.get(b)!])
      }
    }
    bord = bord.map(([a, b]) => [rangs[2].get(a)!, rangs[2].get(b)!])
  }
  const i = neuf(apex)
  for (const [a, b] of bord) tris.push([b, a, i])
}

/** Ears stand off the skull like half a shell: a rim, a hollow in front of it, a back. */
function oreilles(points: P3[], groupes: number[], tris: Tri[], corps: Corps): void {
  const o = corps.oreille
  for (const s of [1, -1]) {
    const n = points.length
    for (const [x, y, z] of o) {
      groupes.push(points.length)
      points.push([x * s, y, z])
    }
    for (const [a, b, d] of FACETTES_OREILLE) tris.push(s > 0 ? [n + a, n + b, n + d] : [n + a, n + d, n + b])
  }
}

const aire = (a: number[], b: number[], c: number[]) =>
  (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])

/** Triangles between points of the plane such that no point lies in another triangle's circle. */
export function delaunay(pts: Array<[number, number]>): Tri[] {
  const n = pts.length
  // A hair of disorder, always the same, so that no four points share a circle.
  const P = pts.map(([x, y], i) => [x + Math.sin(i * 12.9898) * 1e-5, y + Math.sin(i * 78.233) * 1e-5])
  P.push([-1e4, -1e4], [1e4, -1e4], [0, 1e4])
  let tris: Tri[] = [[n, n + 1, n + 2]]
  for (let i = 0; i < n; i++) {
    const [px, py] = P[i]
    const mauvais = tris.filter(([a, b, c]) => {
      const [ax, ay] = [P[a][0] - px, P[a][1] - py]
      const [bx, by] = [P[b][0] - px, P[b][1] - py]
      const [cx, cy] = [P[c][0] - px, P[c][1] - py]
      return (
        (ax * ax + ay * ay) * (bx * cy - cx * by) -
          (bx * bx + by * by) * (ax * cy - cx * ay) +
          (cx * cx + cy * cy) * (ax * by - bx * ay) >
        0
      )
    })
    const aretes = mauvais.flatMap(([a, b, c]) => [
      [a, b],
      [b, c],
      [c, a],
    ])
    const contour = aretes.filter(([a, b]) => !aretes.some(([c, d]) => c === b && d === a))
    const sort = new Set(mauvais)
    tris = tris.filter(t => !sort.has(t))
    for (const [a, b] of contour) tris.push([a, b, i])
  }
  return tris.filter(t => t.every(i => i < n) && aire(pts[t[0]], pts[t[1]], pts[t[2]]) > 1e-3)
}

/** Turns edges that cut through the clay or bridge a hollow, as long as the triangles stay decent. */
function retourner(
  tris: Tri[],
  plan: Array<[number, number]>,
  p: P3[],
  champ: Champ,
  caches: ReadonlySet<number>,
): Tri[] {
  const ecart = (a: number, b: number) => {
    let e = 0
    for (const f of [0.25, 0.5, 0.75]) {
      const q = [0, 1, 2].map(i => p[a][i] + (p[b][i] - p[a][i]) * f)
      e += Math.abs(champ(q[0], q[1], q[2]))
    }
    return e / 3 + 0.015 * Math.hypot(p[a][0] - p[b][0], p[a][1] - p[b][1], p[a][2] - p[b][2])
  }
  for (let tour = 0; tour < 12; tour++) {
    let change = false
    for (let i = 0; i < tris.length; i++) {
      for (let j = i + 1; j < tris.length; j++) {
        const [t, u] = [tris[i], tris[j]]
        const commun = t.filter(v => u.includes(v))
        if (commun.length !== 2 || t.some(v => caches.has(v)) || u.some(v => caches.has(v))) continue
        const c = t.find(v => !u.includes(v))!
        const d = u.find(v => !t.includes(v))!
        const k = t.indexOf(c)
        const [a, b] = [t[(k + 1) % 3], t[(k + 2) % 3]]
        // c, a, d, b is the quadrilateral; both new triangles must keep some body
        const s = aire(plan[c], plan[a], plan[d])
        const w = aire(plan[c], plan[d], plan[b])
        const seuil = 0.12 * (s + w)
        if (s < seuil || w < seuil || s <= 0 || w <= 0) continue
        if (ecart(c, d) < ecart(a, b) - 0.01) {
          tris[i] = [c, a, d]
          tris[j] = [c, d, b]
          change = true
        }
      }
    }
    if (!change) break
  }
  return tris
}
