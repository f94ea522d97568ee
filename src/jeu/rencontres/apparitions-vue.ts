// Where a monster can be put without the player seeing it come: how far things show, what the camera takes in, the
// slots of a group, and the hiding places round them.
import { Fog, Frustum, Matrix4, Sphere, Vector3 } from 'three'
import type { NavGrid } from '../../creatures/nav'
import { clamp, TAU } from '../../shared/maths'
import type { MapItem } from '../../world/types'
import { distanceADada } from '../recit/presence'
import type { Jeu, Spawner } from '../types'
import { DEFAULT_RADIUS, estSecte } from './statut'

/** Metres and seconds. */
export const SPAWN = {
  /** Share of the fog's range that still shows things; what is added to it; bounds of the spawn radius. */
  brume: 0.95,
  marge: 3,
  min: 20,
  max: 55,
  /** From Dada to an opening between floors, and from there to a group on the other floor. */
  etage: 8,
  pres: 14,
  /** Between two placements that aren't due, and before a slot that was in view is tried again. */
  ecart: 0.3,
  revoir: 0.15,
  /** Tests with rays in a frame. */
  rayons: 2,
  /** Beyond the spawn radius: where bodies are ordered, and from where groups are put away. */
  range: 14,
  /** Until a held monster freezes; of physics for one that is placed lying. */
  fige: 0.6,
  couche: 1.6,
  /** This near, a due group comes even in view. */
  force: 5,
  cachette: 8,
}
const CERCLE = { monstres: 1.2, secte: 1.3 }
const RECHERCHE = { pas: 1.5, directions: 12, avance: 5, deDada: 3 }
/** A body's sphere, and the points of it that rays look for: across the line of sight, along it, up. */
const SILHOUETTES = {
  couche: {
    haut: 0.25,
    rayon: 1.3,
    points: [
      [0, 0, 0.25],
      [0.85, 0, 0.25],
      [-0.85, 0, 0.25],
      [0, -0.85, 0.25],
      [0, 0.85, 0.25],
    ],
  },
  debout: {
    haut: 0.9,
    rayon: 1.05,
    points: [
      [0.32, 0, 1.2],
      [-0.32, 0, 1.2],
      [0, 0, 1.62],
      [0, 0, 0.85],
      [0, 0, 0.4],
    ],
  },
}

const _champ = new Frustum()
const _projection = new Matrix4()
const _sphere = new Sphere()
const _fond = new Vector3()
const _point = new Vector3()

export const taille = ({ count }: MapItem) => Math.max(1, Math.floor(Number(count)) || 1)

/** The index of the member that is placed next. */
export function prochain({ o, up, left = 0, tues = 0 }: Spawner): number {
  return up ? taille(o) - left : tues
}

function porteeDeBrume({ P }: Jeu): number {
  const { fog } = P.vp.scene
  return fog instanceof Fog ? fog.near + SPAWN.brume * (fog.far - fog.near) : Infinity
}

/** Metres round Dada within which groups stand ready. */
export const rayon = (jeu: Jeu): number => clamp(porteeDeBrume(jeu) + SPAWN.marge, SPAWN.min, SPAWN.max)

// -------------------------------------------------------------------------------------------- other floors

/** Whether stairs or a hole near Dada lead to that point of another floor. */
export function parOuverture(jeu: Jeu, floor: string, x: number, z: number, reach = SPAWN.etage): boolean {
  const { world, dada } = jeu.P
  const ici = world.floor
  if (!ici) return false
  for (const { box, ids } of jeu.W.etages?.ouvertures ?? []) {
    if (!ids.includes(floor) || !ids.includes(ici)) continue
    const aDada = box.distanceToPoint(dada.root.position)
    if (aDada > reach || box.distanceToPoint(_point.set(x, box.min.y, z)) > SPAWN.pres + reach - SPAWN.etage)
      continue
    box.getCenter(_point)
    if (aDada === 0 || relie(jeu, _point.x, _point.z, ici)) return true
  }
  return false
}

/** False only when the grid knows that Dada can't walk there. */
function relie({ P }: Jeu, x: number, z: number, floor: string): boolean {
  const chemins: NavGrid | undefined = P.world.chemins
  if (!chemins) return true
  const { c } = chemins
  const { position } = P.dada.root
  const grille = chemins.grille(floor)
  const depart = chemins.proche(grille, Math.round(position.x / c), Math.round(position.z / c), 6)
  const but = chemins.proche(grille, Math.round(x / c), Math.round(z / c), Math.ceil(3 / c))
  if (depart < 0 || but < 0) return true
  if (grille.sale) chemins.composantes(grille)
  return grille.comp[depart] === grille.comp[but]
}

// ---------------------------------------------------------------------------------------------- the camera

/** Once a frame, before `vu` is asked. */
export function champ({ P }: Jeu): void {
  const { projectionMatrix, matrixWorldInverse } = P.vp.camera
  _champ.setFromProjectionMatrix(_projection.multiplyMatrices(projectionMatrix, matrixWorldInverse))
}

/** Whether a body at `p` shows. Without `rayons` walls don't count: it may show. */
export function vu(jeu: Jeu, p: Vector3, couche = false, rayons = true): boolean {
  const { vp, world } = jeu.P
  const oeil = world.W.lookout ?? vp.camera.position
  const silhouette = couche ? SILHOUETTES.couche : SILHOUETTES.debout
  _sphere.set(p, silhouette.rayon).center.y += silhouette.haut
  if (!_champ.intersectsSphere(_sphere) || _sphere.distanceToPoint(oeil) > porteeDeBrume(jeu)) return false
  return !rayons || degage(jeu, p, couche)
}

/** Whether no wall hides a body at `p`, be it beside the picture. */
export function degage({ P }: Jeu, p: Vector3, couche = false): boolean {
  const { vp, world } = P
  const oeil = world.W.lookout ?? vp.camera.position
  const silhouette = couche ? SILHOUETTES.couche : SILHOUETTES.debout
  const { x, z } = _fond.subVectors(p, oeil).setY(0).normalize()
  return silhouette.points.some(([cote, fond, haut]) =>
    world.voit(oeil, _point.set(p.x - z * cote + x * fond, p.y + haut, p.z + x * cote + z * fond), 0.1),
  )
}

// -------------------------------------------------------------------------------------------------- places

function auSol({ P, W }: Jeu, { floor }: MapItem, x: number, z: number): Vector3 {
  return new Vector3(x, P.world.ground(x, z, W.floors.find(({ id }) => id === floor)?.elevation), z)
}

const grilleDe = ({ P }: Jeu, { floor }: MapItem) => floor || P.world.floor || '*'

/** The next member's slot: the group's point, or a ring round it. */
export function place(jeu: Jeu, s: Spawner): Vector3 {
  const { o } = s
  const i = prochain(s)
  const angle = (i / taille(o)) * TAU
  const r = i === 0 ? 0 : estSecte(o) ? CERCLE.secte : CERCLE.monstres
  const voulu = { x: o.x + r * Math.sin(angle), z: o.y + r * Math.cos(angle) }
  const { x, z } = jeu.P.world.chemins?.degager(voulu, grilleDe(jeu, o)) ?? voulu
  return auSol(jeu, o, x, z)
}

/** A free place near the group's point that the camera doesn't see. */
export function cachette(jeu: Jeu, s: Spawner, couche: boolean): Vector3 | null {
  const { o } = s
  const { pas, directions, avance, deDada } = RECHERCHE
  const { chemins } = jeu.P.world
  const [centre, etage] = [{ x: o.x, z: o.y }, grilleDe(jeu, o)]
  const portee = clamp(o.radius ?? DEFAULT_RADIUS, DEFAULT_RADIUS, SPAWN.cachette)
  s.cacheK = ((s.cacheK ?? 0) + avance) % directions
  let rayons = SPAWN.rayons
  for (let r = pas; r <= portee + 0.01; r += pas) {
    for (let k = 0; k < directions; k++) {
      const angle = ((s.cacheK + k) / directions) * TAU
      const [x, z] = [o.x + r * Math.sin(angle), o.y + r * Math.cos(angle)]
      if (distanceADada(jeu, x, z) < deDada) continue
      const p = auSol(jeu, o, x, z)
      if (chemins && (!chemins.libreEntre(centre, p, etage) || chemins.degager(p, etage))) continue
      if (!vu(jeu, p, couche, false) || (rayons-- > 0 && !vu(jeu, p, couche))) return p
    }
  }
  return null
}
