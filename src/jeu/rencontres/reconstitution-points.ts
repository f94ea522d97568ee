// The needlework of a monster that revives: which holes make one wound, the crossed stitches over it, and the
// ligaments that moor the body to the ground meanwhile.
import { Color, Vector3 } from 'three'
import type { MonsterRecord, Tendrils } from '../../creatures/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { Hole } from '../../wounds/types'

/** Metres: least half-length, radius of the flesh under it, thickness. Seconds until it closes, and lets go. */
export const STITCH = { L: 0.08, R: 0.11, epais: 0.022, ferme: 0.75, lache: 0.95, max: 4 }
/** Metres between the entries of two holes of one wound. */
const LIEN = 0.07
/** New flesh is paler than the old. */
const TEINTE = { couleur: new Color('#c9a596'), point: 0.3, amarre: 0.45 }

/** One mouth of a hole, in bind space. */
interface Levre {
  P: Vector3
  n: Vector3
  os: number
  r: number
}

/** The highest first. */
export function plaies(trous: readonly Hole[]): Hole[][] {
  const restent = [...trous]
  const groupes: Hole[][] = []
  while (restent.length) {
    const plaie = [restent.pop()!]
    for (const { A } of plaie)
      for (let i = restent.length - 1; i >= 0; i--)
        if (restent[i].A.distanceTo(A) < LIEN) plaie.push(...restent.splice(i, 1))
    groupes.push(plaie)
  }
  const haut = (plaie: Hole[]) => Math.max(...plaie.map(({ A }) => A.y))
  return groupes.sort((a, b) => haut(b) - haut(a))
}

/** Answers the ids of the stitches. */
export function recoudre({ tendrils, c }: MonsterRecord, trous: Hole[], nom: () => string): string[] {
  return trous
    .flatMap(levres)
    .slice(0, STITCH.max / 2)
    .filter(({ os }) => c.skeleton.bones[os])
    .flatMap(levre => croiser(tendrils, levre, nom))
}

function levres({ A, B, r, rOut = r, b1, b2, blind, bridge }: Hole): Levre[] {
  if (bridge) return []
  const u = B.clone().sub(A).normalize()
  const entree = { P: A, n: u.clone().negate(), os: b1, r }
  return blind ? [entree] : [entree, { P: B, n: u, os: b2, r: rOut }]
}

function croiser(tendrils: Tendrils, { P, n, os, r }: Levre, nom: () => string): string[] {
  const { L, R, epais } = STITCH
  const i = (Math.abs(n.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(1, 0, 0)).projectOnPlane(n).normalize()
  const h = Math.max(L, 3 * r)
  // The body curves away under the ends.
  const fond = R - Math.sqrt(Math.max(0, R * R - h * h)) - 0.003
  const depart = between(0, Math.PI)
  const normale = new Vector3()
  const dir = () => normale.copy(n).transformDirection(tendrils.skin(os))
  const bout = (v: Vector3, cote: number) => {
    const [lie, pose] = [
      P.clone()
        .addScaledVector(v, cote * h)
        .addScaledVector(n, -fond),
      new Vector3(),
    ]
    return () => pose.copy(lie).applyMatrix4(tendrils.skin(os))
  }
  return [depart, depart + Math.PI / 2].map(angle => {
    const v = i.clone().applyAxisAngle(n, angle)
    const options = { thickness: epais, strands: 4, dirA: dir, dirB: dir, sag: 0 }
    return teinter(tendrils, tendrils.bridge(nom(), bout(v, 1), bout(v, -1), options), TEINTE.point)
  })
}

/** Answers the ids of the moorings. */
export function amarrer({ tendrils, c: { bones } }: MonsterRecord, nom: () => string): string[] {
  const attaches = [bones.spine, bones.hips, bones[Math.random() < 0.5 ? 'thigh.L' : 'thigh.R']]
  const hanches = bones.hips.getWorldPosition(new Vector3()).setY(tendrils.floor + 0.01)
  const depart = between(0, TAU)
  return attaches.map((os, k) => {
    const angle = depart + (k / attaches.length) * TAU + between(0, 0.6)
    const sol = new Vector3().setFromCylindricalCoords(between(0.55, 0.9), angle, 0).add(hanches)
    const id = tendrils.bridge(nom(), os, sol, { thickness: 0.035, strands: 4, sag: 0.25 })
    return teinter(tendrils, id, TEINTE.amarre)
  })
}

function teinter({ bridges }: Tendrils, id: string, part: number): string {
  for (const { base } of bridges.get(id)?.tubes ?? [])
    for (const couleur of base) couleur.lerp(TEINTE.couleur, part)
  return id
}
