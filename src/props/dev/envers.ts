// Looks for missing insides on a model: backs of faces that are drawn from one side only, where a player sees through.
// The test of the registries runs it over every model.
import { BackSide, Box3, DoubleSide, FrontSide, Vector3 } from 'three'
import type { Triple } from '../../world/types'
import { arrondi, coinsDe, type Face, soudes, type Tache, YEUX } from './solidite'

/** `oeil`: from where it is seen. */
export interface Trou extends Tache {
  oeil: Triple
}

/** Metres: how far round the model somebody stands, half his width with his arm's length, and the plan's squares. */
const AUTOUR = 1.4
const LARGEUR = 0.4
const CASE = 0.2
/** Metres over the ground under which things can be stepped on. */
const MARCHE = 0.25
/** Metres from a back to what shows behind it: closer, nobody sees that something is missing. */
const CREUX = 0.02
/** Square centimetres, as seen from a metre away. */
const TROU = 10
/** Pixels of a picture a quarter turn wide, and where it begins. */
const CHAMP = 96
const PRES = 0.05

const _point = new Vector3()

const AXES = [1, -1].flatMap(s => [new Vector3(s, 0, 0), new Vector3(0, s, 0), new Vector3(0, 0, s)])

/**
 * Backs of one-sided faces, which nobody draws, where somebody looks at them who stands round the model or in it: by
 * material the worst look, in square centimetres as seen from a metre away. What is cut out of a card has a back by
 * right, and what closes on itself shows none.
 */
export function dosVisibles(faces: readonly Face[], contreUnMur = false): Trou[] {
  const ouvertes = new Set(
    soudes(faces)
      .filter(({ faces: lot }) => !estFerme(lot))
      .flatMap(({ faces: lot }) => lot),
  )
  const suspectes = faces.map(
    face => ouvertes.has(face) && face.mat.side === FrontSide && !face.mat.transparent && !face.mat.alphaTest,
  )
  if (!suspectes.includes(true)) return []
  const boite = new Box3().setFromPoints(faces.flatMap(coinsDe))
  const pires = new Map<string, Trou>()
  for (const oeil of placesDebout(faces, boite, contreUnMur)) {
    const ici = new Map<string, Trou>()
    for (const axe of AXES) trous(faces, suspectes, oeil, axe, contreUnMur ? boite.max.z : Infinity, ici)
    for (const [nom, tache] of ici) if (tache.cm2 > (pires.get(nom)?.cm2 ?? 0)) pires.set(nom, tache)
  }
  return [...pires.values()].filter(({ cm2 }) => cm2 > TROU)
}

/** Each edge is met once from either side, and the faces look outwards. */
function estFerme(faces: readonly Face[]): boolean {
  const aretes = new Map<string, number>()
  let volume = 0
  for (const { a, b, c } of faces) {
    volume += a.dot(_point.copy(b).cross(c))
    const noms = [a, b, c].map(
      ({ x, y, z }) => `${Math.round(2e3 * x)},${Math.round(2e3 * y)},${Math.round(2e3 * z)}`,
    )
    for (const [i, nom] of noms.entries()) {
      const autre = noms[(i + 1) % 3]
      const [cle, sens] = nom < autre ? [`${nom} ${autre}`, 1] : [`${autre} ${nom}`, -1]
      if (nom !== autre) aretes.set(cle, (aretes.get(cle) ?? 0) + sens)
    }
  }
  return volume > 0 && [...aretes.values()].every(somme => somme === 0)
}

/** Eyes of somebody who walks up to the model from outside, and into it where there is room. */
function placesDebout(faces: readonly Face[], boite: Box3, contreUnMur: boolean): Vector3[] {
  const [x0, z0] = [boite.min.x - AUTOUR, boite.min.z - AUTOUR]
  const nx = Math.ceil((boite.max.x + AUTOUR - x0) / CASE)
  const nz = Math.ceil((boite.max.z + (contreUnMur ? -LARGEUR : AUTOUR) - z0) / CASE)
  const prises = new Uint8Array(nx * nz)
  const bloquer = (x: number, z: number) => {
    const r = Math.ceil(LARGEUR / CASE)
    const [i, j] = [Math.floor((x - x0) / CASE), Math.floor((z - z0) / CASE)]
    for (let q = Math.max(0, j - r); q <= Math.min(nz - 1, j + r); q++)
      for (let p = Math.max(0, i - r); p <= Math.min(nx - 1, i + r); p++)
        if (Math.hypot(p - i, q - j) * CASE <= LARGEUR) prises[q * nx + p] = 1
  }
  for (const { a, b, c } of faces) {
    if (Math.max(a.y, b.y, c.y) < MARCHE || Math.min(a.y, b.y, c.y) > YEUX) continue
    const n = Math.ceil(Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)) / CASE)
    for (let s = 0; s <= n; s++) {
      for (let t = 0; s + t <= n; t++) {
        _point
          .copy(a)
          .multiplyScalar(1 - (s + t) / n)
          .addScaledVector(b, s / n)
          .addScaledVector(c, t / n)
        if (_point.y >= MARCHE && _point.y <= YEUX) bloquer(_point.x, _point.z)
      }
    }
  }
  const ecart = Math.max(0.7, (Math.max(nx, nz) * CASE) / 8)
  const yeux: Vector3[] = []
  const atteintes = [0]
  prises[0] = 1
  for (const k of atteintes) {
    const [i, j] = [k % nx, Math.floor(k / nx)]
    const oeil = new Vector3(x0 + (i + 0.5) * CASE, YEUX, z0 + (j + 0.5) * CASE)
    if (yeux.every(autre => autre.distanceTo(oeil) > ecart)) yeux.push(oeil)
    for (const [p, q] of [
      [i + 1, j],
      [i - 1, j],
      [i, j + 1],
      [i, j - 1],
    ]) {
      if (p < 0 || q < 0 || p >= nx || q >= nz || prises[q * nx + p]) continue
      prises[q * nx + p] = 1
      atteintes.push(q * nx + p)
    }
  }
  return yeux
}

/** Adds to `taches` what is missing in a quarter turn around `axe`, before the ground and the wall at z = `mur`. */
function trous(
  faces: readonly Face[],
  suspectes: readonly boolean[],
  oeil: Vector3,
  axe: Vector3,
  mur: number,
  taches: Map<string, Trou>,
): void {
  const u = axe.y ? new Vector3(1, 0, 0) : new Vector3(-axe.z, 0, axe.x)
  const v = u.clone().cross(axe)
  const deDos = ({ n, a }: Face) => n.dot(_point.copy(a).sub(oeil)) > 0
  const dos = photographier(faces, (face, f) => suspectes[f] && deDos(face), oeil, [u, v, axe])
  if (!dos.faces.some(f => f >= 0)) return
  const dessin = photographier(
    faces,
    face =>
      !face.mat.transparent && (face.mat.side === DoubleSide || deDos(face) === (face.mat.side === BackSide)),
    oeil,
    [u, v, axe],
  )
  const vers = new Vector3()
  const manque = (k: number) => {
    const f = dos.faces[k]
    if (f < 0) return false
    vers
      .copy(axe)
      .addScaledVector(u, milieu(k % CHAMP))
      .addScaledVector(v, milieu(Math.floor(k / CHAMP)))
    const sol = vers.y < 0 ? oeil.y / -vers.y : Infinity
    const fond = Math.min(dessin.profondeurs[k], sol, vers.z > 0 ? (mur - oeil.z) / vers.z : Infinity)
    return (fond - dos.profondeurs[k]) * faces[f].n.dot(vers) > CREUX
  }
  for (let k = 0; k < CHAMP * (CHAMP - 1); k++) {
    // a slit between two boards is no hole; the last of the four leaves its ray in `vers`
    if (k % CHAMP === CHAMP - 1 || ![k + CHAMP + 1, k + CHAMP, k + 1, k].every(manque)) continue
    const { mat } = faces[dos.faces[k]]
    const tache = taches.get(mat.name) ?? { quoi: mat.name, ou: [0, 0, 0], oeil: arrondi(oeil), cm2: 0 }
    if (!tache.cm2) tache.ou = arrondi(oeil.clone().addScaledVector(vers, dos.profondeurs[k]))
    tache.cm2 += (2e2 / CHAMP) ** 2 / vers.length() ** 3
    taches.set(mat.name, tache)
  }
}

const milieu = (pixel: number) => (2 * pixel + 1) / CHAMP - 1

/** The depth of each pixel along the picture's axis, and the face, or −1. */
interface Image {
  profondeurs: Float32Array
  faces: Int32Array
}

const BORDS: ((p: Triple) => boolean)[] = [
  ([, , z]) => z < PRES,
  ([x, , z]) => x > z,
  ([x, , z]) => -x > z,
  ([, y, z]) => y > z,
  ([, y, z]) => -y > z,
]

/** The nearest of the faces that `prendre` takes, in a square picture a quarter turn wide. */
function photographier(
  faces: readonly Face[],
  prendre: (face: Face, f: number) => boolean,
  oeil: Vector3,
  [u, v, axe]: Vector3[],
): Image {
  const image = {
    profondeurs: new Float32Array(CHAMP ** 2).fill(Infinity),
    faces: new Int32Array(CHAMP ** 2).fill(-1),
  }
  for (const [f, face] of faces.entries()) {
    const points = coinsDe(face).map((p): Triple => {
      _point.copy(p).sub(oeil)
      return [_point.dot(u), _point.dot(v), _point.dot(axe)]
    })
    if (BORDS.some(dehors => points.every(dehors))) continue
    if (!prendre(face, f)) continue
    const devant = points.flatMap((p, i) => {
      const q = points[(i + 1) % 3]
      const garde = p[2] >= PRES ? [p] : []
      if (p[2] >= PRES === q[2] >= PRES) return garde
      const t = (PRES - p[2]) / (q[2] - p[2])
      return [...garde, p.map((x, k) => x + (q[k] - x) * t) as Triple]
    })
    for (let i = 2; i < devant.length; i++) remplir(image, f, [devant[0], devant[i - 1], devant[i]])
  }
  return image
}

function remplir({ profondeurs, faces }: Image, f: number, points: Triple[]): void {
  const [a, b, c] = points.map(([x, y, z]) => [
    ((x / z + 1) * CHAMP - 1) / 2,
    ((y / z + 1) * CHAMP - 1) / 2,
    1 / z,
  ])
  const aire = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
  if (Math.abs(aire) < 1e-9) return
  const bornes = (axe: number) => [
    Math.max(0, Math.ceil(Math.min(a[axe], b[axe], c[axe]))),
    Math.min(CHAMP - 1, Math.floor(Math.max(a[axe], b[axe], c[axe]))),
  ]
  const [[x0, x1], [y0, y1]] = [bornes(0), bornes(1)]
  for (let y = y0; y <= y1; y++) {
    for (let x = x0; x <= x1; x++) {
      const s = ((b[0] - x) * (c[1] - y) - (b[1] - y) * (c[0] - x)) / aire
      const t = ((c[0] - x) * (a[1] - y) - (c[1] - y) * (a[0] - x)) / aire
      if (s < 0 || t < 0 || s + t > 1) continue
      const profondeur = 1 / (s * a[2] + t * b[2] + (1 - s - t) * c[2])
      const k = y * CHAMP + x
      if (profondeur >= profondeurs[k]) continue
      profondeurs[k] = profondeur
      faces[k] = f
    }
  }
}
