// Looks for what no eye should catch on a model: pieces that hang free, faces of two materials in one plane, and the
// backs of faces that are drawn from one side only. The test of the registries runs it over every model.
import { FrontSide, type Material, type Mesh, type Object3D, Vector3 } from 'three'
import type { ModelInfo, Triple } from '../../world/types'

/** Metres: the grid in which pieces touch each other, and how far over the ground the lowest may begin. */
const MAILLE = 0.01
const SOL = 0.03
/** Metres between two planes that count as one, and square metres that must overlap to be seen flickering. */
const MEME_PLAN = 2e-4
const TACHE = 8e-4
/** Pixels of a look at the model from one side, and the height from which one looks. */
const PIXELS = 200
const YEUX = 1.6

interface Face {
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

const arrondi = (v: Vector3): Triple => v.toArray().map(x => Math.round(1000 * x) / 1000) as Triple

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

/** Flames, halos and the like stand on nothing by right. */
const estLumiere = ({ name, type }: Material) =>
  /flamme|halo|lueur|fumee|fumée|glow|braise/.test(name) || type === 'SpriteMaterial'

/** Every piece that touches neither the ground nor the body of the model. */
export function morceauxEnLair(faces: readonly Face[], { hang, wall }: ModelInfo = {}): Morceau[] {
  const solides = faces.filter(({ mat }) => !estLumiere(mat))
  const min = new Vector3(Infinity, Infinity, Infinity)
  const max = min.clone().negate()
  for (const { a, b, c } of solides) for (const q of [a, b, c]) [min.min(q), max.max(q)]
  const cote = (axe: 'x' | 'y' | 'z') => Math.ceil((max[axe] - min[axe]) / MAILLE) + 4
  const [parY, parX] = [cote('z'), cote('z') * cote('y')]
  const cases = new Cases(1 << 20)
  const parents: number[] = []
  const racine = (i: number): number => {
    while (parents[i] !== i) i = parents[i] = parents[parents[i]]
    return i
  }
  const caseDe = new Int32Array(solides.length)
  for (const [f, { a, b, c }] of solides.entries()) {
    const pas = Math.max(1, Math.ceil(Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)) / MAILLE))
    let derniere = -1
    for (let i = 0; i <= pas; i++) {
      for (let j = 0; j <= pas - i; j++) {
        const [u, v] = [i / pas, j / pas]
        const w = 1 - u - v
        const x = Math.round((w * a.x + u * b.x + v * c.x - min.x) / MAILLE) + 1
        const y = Math.round((w * a.y + u * b.y + v * c.y - min.y) / MAILLE) + 1
        const z = Math.round((w * a.z + u * b.z + v * c.z - min.z) / MAILLE) + 1
        const id = cases.place(x * parX + y * parY + z)
        if (id === derniere) continue
        if (id === parents.length) parents.push(id)
        if (derniere >= 0) parents[racine(id)] = racine(derniere)
        derniere = id
      }
    }
    caseDe[f] = derniere
  }
  for (let id = 0; id < parents.length; id++) {
    for (const [dx, dy, dz] of VOISINS) {
      const voisin = cases.trouve(cases.cles[id] + dx * parX + dy * parY + dz)
      if (voisin >= 0) parents[racine(voisin)] = racine(id)
    }
  }

  const groupes = new Map<number, Face[]>()
  for (const [f, face] of solides.entries()) {
    const r = racine(caseDe[f])
    if (!groupes.get(r)?.push(face)) groupes.set(r, [face])
  }
  const lots = [...groupes.values()].map(lot => {
    const [min, max] = [
      new Vector3(Infinity, Infinity, Infinity),
      new Vector3(-Infinity, -Infinity, -Infinity),
    ]
    for (const { a, b, c } of lot) for (const q of [a, b, c]) [min.min(q), max.max(q)]
    return { lot, min, max }
  })
  const corps = lots.reduce((x, y) => (y.lot.length > x.lot.length ? y : x), lots[0])
  return lots
    .filter(l => l !== corps && l.min.y > SOL && !(hang || wall))
    .map(({ lot, min, max }) => ({
      centre: arrondi(min.clone().lerp(max, 0.5)),
      taille: arrondi(max.clone().sub(min)),
      materiaux: [...new Set(lot.map(({ mat }) => mat.name))],
    }))
}
/** Half of a cell's neighbours: the others have it as theirs. */
const VOISINS = [-1, 0, 1]
  .flatMap(x => [-1, 0, 1].flatMap(y => [-1, 0, 1].map((z): Triple => [x, y, z])))
  .slice(14)

/** Numbers cells in the order in which they are met. */
class Cases {
  readonly cles: number[] = []
  private table: Int32Array

  constructor(taille: number) {
    this.table = new Int32Array(taille).fill(-1)
  }

  trouve(cle: number): number {
    const masque = this.table.length - 1
    for (let i = Math.imul(cle, 0x9e3779b1) >>> 8; ; i++) {
      const id = this.table[i & masque]
      if (id < 0 || this.cles[id] === cle) return id
    }
  }

  place(cle: number): number {
    const connue = this.trouve(cle)
    if (connue >= 0) return connue
    if (this.cles.length * 2 > this.table.length) this.grandir()
    this.inscrire(cle, this.cles.length)
    this.cles.push(cle)
    return this.cles.length - 1
  }

  private inscrire(cle: number, id: number): void {
    const masque = this.table.length - 1
    let i = Math.imul(cle, 0x9e3779b1) >>> 8
    while (this.table[i & masque] >= 0) i++
    this.table[i & masque] = id
  }

  private grandir(): void {
    this.table = new Int32Array(2 * this.table.length).fill(-1)
    for (const [id, cle] of this.cles.entries()) this.inscrire(cle, id)
  }
}

/** A fault by its materials, the place, and square centimetres. */
export interface Tache {
  quoi: string
  ou: Triple
  cm2: number
}

/** Where two materials fight for one plane that somebody can see. */
export function plansConfondus(faces: readonly Face[], regards: readonly Regard[]): Tache[] {
  const enVue = new Set(regards.flatMap(({ faces: vues }) => [...new Set(vues)]))
  const plans = new Map<string, Face[]>()
  for (const [f, face] of faces.entries()) {
    if (!enVue.has(f)) continue
    const { a, n, mat } = face
    if (mat.transparent || mat.polygonOffset || estLumiere(mat)) continue
    const d = Math.round(n.dot(a) / (2 * MEME_PLAN))
    const cle = `${n
      .toArray()
      .map(x => Math.round(300 * x))
      .join()}|`
    for (const dd of [d, d + 1]) if (!plans.get(cle + dd)?.push(face)) plans.set(cle + dd, [face])
  }
  const trouves = new Map<string, Tache>()
  const vus = new Set<string>()
  for (const lot of plans.values()) {
    if (new Set(lot.map(({ mat }) => mat)).size < 2 || lot.length > 4000) continue
    for (const [i, f] of lot.entries()) {
      for (let j = i + 1; j < lot.length; j++) {
        const g = lot[j]
        if (f.mat === g.mat || Math.abs(f.n.dot(g.a) - f.n.dot(f.a)) > MEME_PLAN) continue
        const aire = commune(f, g)
        if (aire < 1e-6) continue
        const paire = `${faces.indexOf(f)}:${faces.indexOf(g)}`
        if (vus.has(paire)) continue
        vus.add(paire)
        const entre = [f.mat.name, g.mat.name].sort().join(' / ')
        const deja = trouves.get(entre)
        if (deja) deja.cm2 += 1e4 * aire
        else trouves.set(entre, { quoi: entre, ou: arrondi(f.a), cm2: 1e4 * aire })
      }
    }
  }
  return [...trouves.values()].filter(({ cm2 }) => cm2 > 1e4 * TACHE)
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
export function regarder(faces: readonly Face[], contreUnMur = false): Regard[] {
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

/** Backs of one-sided faces that are the nearest thing, by material: the worst look, in square centimetres. */
export function enversVisibles(faces: readonly Face[], regards: readonly Regard[]): Tache[] {
  const pires = new Map<string, Tache>()
  for (const { vers, pixel, faces: vues } of regards) {
    const ici = new Map<string, Tache>()
    for (const f of vues) {
      if (f < 0) continue
      const { mat, n, a } = faces[f]
      if (mat.side !== FrontSide || n.dot(vers) <= 0.05 || mat.transparent) continue
      const deja = ici.get(mat.name)
      const cm2 = 1e4 * pixel * pixel
      if (deja) deja.cm2 += cm2
      else ici.set(mat.name, { quoi: mat.name, ou: arrondi(a), cm2 })
    }
    for (const [nom, tache] of ici) if (tache.cm2 > (pires.get(nom)?.cm2 ?? 0)) pires.set(nom, tache)
  }
  return [...pires.values()].filter(({ cm2 }) => cm2 > 30)
}
