// Looks for what no eye should catch on a model: pieces that hang free, and faces of two materials in one plane.
// The test of the registries runs it over every model.
import { Box3, type Material, type Mesh, type Object3D, Ray, Triangle, Vector3 } from 'three'
import type { ModelInfo, Triple } from '../../world/types'

/** Metres: what is closer touches, and how far over the ground the lowest may begin. */
const TOUCHE = 0.017
const SOL = 0.045
/** Square metres that all looks together must see of a piece. */
const VISIBLE = 4e-3
/** Metres between two planes that count as one, and square metres that must overlap to be seen flickering. */
const MEME_PLAN = 2e-4
const TACHE = 1e-3
/** Pixels of a look at the model from one side, and the height from which one looks. */
const PIXELS = 200
export const YEUX = 1.6

export interface Face {
  a: Vector3
  b: Vector3
  c: Vector3
  n: Vector3
  mat: Material
}

export interface Morceau {
  /** Its middle and size. */
  centre: Triple
  taille: Triple
  materiaux: string[]
}

export const arrondi = (v: Vector3): Triple => v.toArray().map(x => Math.round(1000 * x) / 1000) as Triple

export function facesDe(modele: Object3D): Face[] {
  const faces: Face[] = []
  modele.updateMatrixWorld(true)
  modele.traverse(objet => {
    const { isMesh, geometry, material, matrixWorld, visible } = objet as Mesh
    if (!isMesh || !visible) return
    const mat = [material].flat()[0]
    const { index, attributes } = geometry
    const n = index?.count ?? attributes.position.count
    const coin = (i: number) =>
      new Vector3()
        .fromBufferAttribute(attributes.position, index ? index.getX(i) : i)
        .applyMatrix4(matrixWorld)
    for (let i = 0; i + 2 < n; i += 3) {
      const [a, b, c] = [coin(i), coin(i + 1), coin(i + 2)]
      const normale = b.clone().sub(a).cross(c.clone().sub(a))
      if (normale.length() > 1e-9) faces.push({ a, b, c, n: normale.normalize(), mat })
    }
  })
  return faces
}

/** Flames, halos and the like stand on nothing by right; on embers coal may lie. */
const estLumiere = ({ name, type }: Material) =>
  /flamme|halo|lueur|fumee|fumée|glow/.test(name) || type === 'SpriteMaterial'

/** What shares its corners, and what touches it. */
interface Lot {
  faces: Face[]
  boite: Box3
}

/**
 * Every piece that touches neither the ground nor the body of the model. What hangs touches the ceiling, what leans on
 * a wall that wall; and what nobody sees may lie as it likes.
 */
export function morceauxEnLair(faces: readonly Face[], { hang, wall }: ModelInfo = {}): Morceau[] {
  const solides = faces.filter(({ mat }) => !estLumiere(mat))
  const lots = reunir(soudes(solides))
  const tout = lots.reduce((boite, lot) => boite.union(lot.boite), new Box3())
  const corps = lots.reduce((x, y) => (y.faces.length > x.faces.length ? y : x), lots[0])
  const tient = ({ min, max }: Box3) =>
    min.y < SOL || max.z > tout.max.z - SOL || ((hang || wall) && max.y > tout.max.y - SOL)
  const libres = lots.filter(lot => lot !== corps && !tient(lot.boite))
  if (!libres.length) return []
  const vues = new Map<Face, number>()
  for (const { faces: pixels, pixel } of regarder(faces))
    for (const f of pixels) if (f >= 0) vues.set(faces[f], (vues.get(faces[f]) ?? 0) + pixel * pixel)
  return libres
    .filter(({ faces: lot }) => lot.reduce((somme, face) => somme + (vues.get(face) ?? 0), 0) > VISIBLE)
    .map(({ faces: lot, boite: { min, max } }) => ({
      centre: arrondi(min.clone().lerp(max, 0.5)),
      taille: arrondi(max.clone().sub(min)),
      materiaux: [...new Set(lot.map(({ mat }) => mat.name))],
    }))
}

/** Faces that hang together by their corners. */
export function soudes(faces: readonly Face[]): Lot[] {
  const groupes = new Groupes(faces.length)
  const coins = new Map<string, number>()
  for (const [f, { a, b, c }] of faces.entries()) {
    for (const { x, y, z } of [a, b, c]) {
      const cle = `${Math.round(2e3 * x)},${Math.round(2e3 * y)},${Math.round(2e3 * z)}`
      const deja = coins.get(cle)
      if (deja === undefined) coins.set(cle, f)
      else groupes.joindre(f, deja)
    }
  }
  return groupes.lots(faces.map(face => ({ faces: [face], boite: new Box3().setFromPoints(coinsDe(face)) })))
}

/** Pieces that touch, sorted along x so that only neighbours are compared. */
function reunir(morceaux: Lot[]): Lot[] {
  const tries = morceaux.sort((l, m) => l.boite.min.x - m.boite.min.x)
  const groupes = new Groupes(tries.length)
  const large = new Box3()
  for (const [i, l] of tries.entries()) {
    large.copy(l.boite).expandByScalar(TOUCHE)
    for (let j = i + 1; j < tries.length && tries[j].boite.min.x <= large.max.x; j++)
      if (large.intersectsBox(tries[j].boite) && !groupes.ensemble(i, j) && seTouchent(l, tries[j]))
        groupes.joindre(i, j)
  }
  return groupes.lots(tries)
}

class Groupes {
  private readonly parents: Int32Array

  constructor(taille: number) {
    this.parents = Int32Array.from({ length: taille }, (_, i) => i)
  }

  ensemble(i: number, j: number): boolean {
    return this.racine(i) === this.racine(j)
  }

  joindre(i: number, j: number): void {
    this.parents[this.racine(i)] = this.racine(j)
  }

  lots(morceaux: readonly Lot[]): Lot[] {
    const lots = new Map<number, Lot>()
    for (const [i, { faces, boite }] of morceaux.entries()) {
      const r = this.racine(i)
      const lot = lots.get(r) ?? { faces: [], boite: new Box3() }
      for (const face of faces) lot.faces.push(face)
      lot.boite.union(boite)
      lots.set(r, lot)
    }
    return [...lots.values()]
  }

  private racine(i: number): number {
    const { parents } = this
    while (parents[i] !== i) i = parents[i] = parents[parents[i]]
    return i
  }
}

export const coinsDe = ({ a, b, c }: Face) => [a, b, c]

function seTouchent(l: Lot, m: Lot): boolean {
  const commun = l.boite.clone().expandByScalar(TOUCHE).intersect(m.boite.clone().expandByScalar(TOUCHE))
  const proches = (lot: Lot) =>
    lot.faces
      .map(face => ({ face, boite: new Box3().setFromPoints(coinsDe(face)) }))
      .filter(({ boite }) => boite.intersectsBox(commun))
  const [ici, la] = [proches(l), proches(m)]
  return ici.some(({ face, boite }) => {
    boite.expandByScalar(TOUCHE)
    return la.some(autre => boite.intersectsBox(autre.boite) && facesSeTouchent(face, autre.face))
  })
}

const _triangle = new Triangle()
const _rayon = new Ray()
const _point = new Vector3()
const _autre = new Vector3()

function facesSeTouchent(f: Face, g: Face): boolean {
  return perce(f, g) || perce(g, f) || aretesProches(f, g)
}

/** A corner of `f` lies on `g`, or an edge of `f` runs through it. */
function perce(f: Face, g: Face): boolean {
  _triangle.set(g.a, g.b, g.c)
  const coins = coinsDe(f)
  for (const [i, coin] of coins.entries()) {
    if (_triangle.closestPointToPoint(coin, _point).distanceTo(coin) < TOUCHE) return true
    _rayon.origin.copy(coin)
    _rayon.direction.copy(coins[(i + 1) % 3]).sub(coin)
    const longueur = _rayon.direction.length()
    _rayon.direction.normalize()
    if (_rayon.intersectTriangle(g.a, g.b, g.c, false, _point) && _point.distanceTo(coin) <= longueur)
      return true
  }
  return false
}

function aretesProches(f: Face, g: Face): boolean {
  const [p, q] = [coinsDe(f), coinsDe(g)]
  return p.some((a, i) => {
    _rayon.origin.copy(a)
    _rayon.direction.copy(p[(i + 1) % 3]).sub(a)
    const longueur = _rayon.direction.length()
    _rayon.direction.normalize()
    return q.some((c, j) => {
      const ecart = Math.sqrt(_rayon.distanceSqToSegment(c, q[(j + 1) % 3], _point, _autre))
      return ecart < TOUCHE && _point.distanceTo(a) <= longueur + TOUCHE
    })
  })
}

/** A fault by its materials, the place, and square centimetres. */
export interface Tache {
  quoi: string
  ou: Triple
  cm2: number
}

/** Where two materials fight for one plane that somebody can see: behind a piece of `contreUnMur` stands nobody. */
export function plansConfondus(faces: readonly Face[], contreUnMur = false): Tache[] {
  const plans = new Map<string, Face[]>()
  for (const face of faces) {
    const { a, n, mat } = face
    if (mat.transparent || mat.polygonOffset || estLumiere(mat)) continue
    const d = Math.round(n.dot(a) / (2 * MEME_PLAN))
    const cle = `${Math.round(300 * n.x)},${Math.round(300 * n.y)},${Math.round(300 * n.z)}|`
    for (const dd of [d, d + 1]) if (!plans.get(cle + dd)?.push(face)) plans.set(cle + dd, [face])
  }
  const paires = new Map<Face, Map<Face, number>>()
  for (const lot of plans.values()) {
    if (lot.every(({ mat }) => mat === lot[0].mat)) continue
    const boites = lot.map(face => new Box3().setFromPoints(coinsDe(face)).expandByScalar(MEME_PLAN))
    for (const [i, f] of lot.entries()) {
      for (let j = i + 1; j < lot.length; j++) {
        const g = lot[j]
        if (f.mat === g.mat || !boites[i].intersectsBox(boites[j])) continue
        if (Math.abs(f.n.dot(g.a) - f.n.dot(f.a)) > MEME_PLAN) continue
        const aire = commune(f, g)
        if (aire < 1e-6) continue
        if (!paires.has(f)) paires.set(f, new Map())
        paires.get(f)!.set(g, aire)
      }
    }
  }
  const taches = (garder: (face: Face) => boolean) => {
    const trouves = new Map<string, Tache>()
    for (const [f, autres] of paires) {
      for (const [g, aire] of autres) {
        if (!garder(f) && !garder(g)) continue
        const quoi = [f.mat.name, g.mat.name].sort().join(' / ')
        const deja = trouves.get(quoi)
        if (deja) deja.cm2 += 1e4 * aire
        else trouves.set(quoi, { quoi, ou: arrondi(f.a), cm2: 1e4 * aire })
      }
    }
    return [...trouves.values()].filter(({ cm2 }) => cm2 > 1e4 * TACHE)
  }
  if (!taches(() => true).length) return []
  const enVue = new Set(regarder(faces, contreUnMur).flatMap(({ faces: vues }) => [...new Set(vues)]))
  const vues = new Set(faces.filter((_, f) => enVue.has(f)))
  return taches(face => vues.has(face))
}

/** Area that two triangles of one plane share. */
function commune(f: Face, g: Face): number {
  const axe = Math.abs(f.n.x) > 0.7 ? 'x' : Math.abs(f.n.y) > 0.7 ? 'y' : 'z'
  const plat = ({ x, y, z }: Vector3): [number, number] =>
    axe === 'x' ? [y, z] : axe === 'y' ? [z, x] : [x, y]
  const triangle = ({ a, b, c }: Face) => {
    const t = [a, b, c].map(plat)
    return aireDe(t) < 0 ? t.reverse() : t
  }
  let reste = triangle(f)
  const outil = triangle(g)
  for (const [i, [ax, ay]] of outil.entries()) {
    const [bx, by] = outil[(i + 1) % 3]
    const dedans = ([x, y]: [number, number]) => (bx - ax) * (y - ay) - (by - ay) * (x - ax)
    reste = reste.flatMap((p, k) => {
      const q = reste[(k + 1) % reste.length]
      const [dp, dq] = [dedans(p), dedans(q)]
      const garde = dp >= 0 ? [p] : []
      if (dp >= 0 === dq >= 0) return garde
      const t = dp / (dp - dq)
      return [...garde, [p[0] + (q[0] - p[0]) * t, p[1] + (q[1] - p[1]) * t] as [number, number]]
    })
    if (reste.length < 3) return 0
  }
  return Math.abs(aireDe(reste)) / Math.max(0.5, Math.abs(f.n[axe]))
}

const aireDe = (points: readonly (readonly number[])[]): number =>
  points.reduce((somme, [x, y], i) => {
    const [u, v] = points[(i + 1) % points.length]
    return somme + (x * v - u * y) / 2
  }, 0)

/** What a look from one side meets first, in each pixel: the face, and where. */
interface Regard {
  vers: Vector3
  pixel: number
  /** −1 where it meets nothing. */
  faces: Int32Array
}

/**
 * Looks at the model from around, as far as somebody can who stands before it: not from behind a wall, on nothing high
 * from above, and on nothing low from below.
 */
function regarder(faces: readonly Face[], contreUnMur = false): Regard[] {
  const angles = contreUnMur ? [-70, -35, 0, 35, 70] : [0, 60, 120, 180, 240, 300]
  return angles.flatMap(angle => {
    const t = (angle * Math.PI) / 180
    return [
      regard(faces, new Vector3(Math.sin(t), -0.25, Math.cos(t)), SOL, YEUX),
      regard(faces, new Vector3(Math.sin(t), -0.8, Math.cos(t)), SOL, 1),
      regard(faces, new Vector3(Math.sin(t), 0.25, Math.cos(t)), YEUX, 9),
    ]
  })
}

function regard(faces: readonly Face[], direction: Vector3, bas: number, haut: number): Regard {
  const vers = direction.normalize()
  const u = new Vector3(0, 1, 0).cross(vers).normalize()
  const v = vers.clone().cross(u)
  const points = faces.map(({ a, b, c }) => [a, b, c].map((q): Triple => [q.dot(u), q.dot(v), q.dot(vers)]))
  let [u0, u1, v0, v1] = [Infinity, -Infinity, Infinity, -Infinity]
  for (const triangle of points) {
    for (const [x, y] of triangle) {
      u0 = Math.min(u0, x)
      u1 = Math.max(u1, x)
      v0 = Math.min(v0, y)
      v1 = Math.max(v1, y)
    }
  }
  const pixel = Math.max(u1 - u0, v1 - v0, 0.1) / PIXELS
  const profondeurs = new Float32Array((PIXELS + 1) ** 2).fill(Infinity)
  const vues = new Int32Array((PIXELS + 1) ** 2).fill(-1)
  for (const [f, [a, b, c]] of points.entries()) {
    const aire = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
    if (Math.abs(aire) < 1e-10) continue
    const deFace = faces[f].n.dot(vers) < 0
    const x0 = Math.max(0, Math.ceil((Math.min(a[0], b[0], c[0]) - u0) / pixel))
    const x1 = Math.min(PIXELS, Math.floor((Math.max(a[0], b[0], c[0]) - u0) / pixel))
    const y0 = Math.max(0, Math.ceil((Math.min(a[1], b[1], c[1]) - v0) / pixel))
    const y1 = Math.min(PIXELS, Math.floor((Math.max(a[1], b[1], c[1]) - v0) / pixel))
    for (let j = y0; j <= y1; j++) {
      for (let i = x0; i <= x1; i++) {
        const [x, y] = [u0 + i * pixel, v0 + j * pixel]
        const s = ((b[0] - x) * (c[1] - y) - (b[1] - y) * (c[0] - x)) / aire
        const t = ((c[0] - x) * (a[1] - y) - (c[1] - y) * (a[0] - x)) / aire
        if (s < 0 || t < 0 || s + t > 1) continue
        const z = s * a[2] + t * b[2] + (1 - s - t) * c[2]
        const k = j * (PIXELS + 1) + i
        // of two sheets back to back, the one that faces the eye is drawn
        if (z >= profondeurs[k] + (deFace ? 3e-3 : -1e-4)) continue
        profondeurs[k] = Math.min(z, profondeurs[k])
        vues[k] = f
      }
    }
  }
  for (const [k, f] of vues.entries()) {
    const hauteur =
      u.y * (u0 + (k % (PIXELS + 1)) * pixel) + v.y * (v0 + Math.floor(k / (PIXELS + 1)) * pixel)
    const y = hauteur + vers.y * profondeurs[k]
    if (f >= 0 && (y < bas || y > haut)) vues[k] = -1
  }
  return { vers, pixel, faces: vues }
}
