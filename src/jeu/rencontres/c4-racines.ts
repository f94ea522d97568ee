// A door whose key is the C4 is no door: it is a wall of flesh that roots have grown over.
import { BoxGeometry, type Material, type Mesh, QuadraticBezierCurve3, TubeGeometry, Vector3 } from 'three'
import { between } from '../../shared/random'
import type { LockRecord } from '../types'
import { autour, matiere, piece } from './decor'

export const CHAIR = '#3a0d0a'
export const RACINE = '#2a1810'
/** Metres; `jeu` is the gap that a plain leaf leaves. */
const MUR = { hauteur: 2.2, epaisseur: 0.3, jeu: 0.03, leve: 0.075 }
const RACINES = { n: 9, saillie: 0.18 }

export const hasC4Key = ({ keys }: { keys: string[] }) => keys.some(key => /\bc4\b/i.test(key))

export function dressRootWall({ pivot }: LockRecord): void {
  const mur = pivot?.children[0] as Mesh<BoxGeometry> | undefined
  if (!mur) return
  const largeur = mur.geometry.parameters.width + MUR.jeu
  mur.geometry.dispose()
  mur.geometry = bomber(new BoxGeometry(largeur, MUR.hauteur, MUR.epaisseur, 6, 6, 1))
  mur.material = matiere(CHAIR, 0.45, { emissive: '#1a0302' })
  mur.position.y += MUR.leve
  for (const bouton of mur.children) bouton.visible = false
  const ecorce = matiere(RACINE, 0.8)
  for (let i = 0; i < RACINES.n; i++) mur.add(racine(largeur, ecorce))
}

/** It is gone: what stood in its place for shots, looks and the camera goes, too. */
export function blowRootWall({ pivot, obs, remplaces = [] }: LockRecord): void {
  if (obs) obs.off = true
  if (pivot) pivot.visible = false
  // Rays meet what shares a layer with them.
  for (const leaf of remplaces) leaf.pivot.traverse(part => part.layers.disableAll())
}

function bomber(geometry: BoxGeometry): BoxGeometry {
  const { position } = geometry.attributes
  for (let i = 0; i < position.count; i++) {
    const [x, y] = [position.getX(i), position.getY(i)]
    position.setZ(i, position.getZ(i) * (1 + 0.6 * Math.sin(7 * x + 5 * y) * Math.cos(3 * y)))
  }
  geometry.computeVertexNormals()
  return geometry
}

function racine(largeur: number, ecorce: Material): Mesh {
  const z = Math.random() < 0.5 ? -RACINES.saillie : RACINES.saillie
  const depart = new Vector3(autour(largeur / 2), between(-1, 1.1), z)
  const fin = new Vector3(autour(0.6), autour(0.8), 0).add(depart)
  const milieu = depart
    .clone()
    .lerp(fin, 0.5)
    .setZ(1.8 * z)
  return piece(
    new TubeGeometry(new QuadraticBezierCurve3(depart, milieu, fin), 8, between(0.03, 0.07), 5),
    ecorce,
  )
}
