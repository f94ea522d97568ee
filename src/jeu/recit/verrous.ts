// Finds a map's locks when the session begins: outdoors its gates and one-way doors, indoors every door with a
// key. Those that the story has opened stand open.

import { BoxGeometry, Group, Mesh, MeshStandardMaterial, SphereGeometry } from 'three'
import { DEGREES, distanceToSegment } from '../../shared/maths'
import { applyRetroSnap } from '../../world/render/snap'
import type { MapItem, Point2, SwingDoor, WorldGate } from '../../world/types'
import { blowRootWall, dressRootWall, hasC4Key } from '../rencontres/c4-racines'
import type { Jeu, LockRecord } from '../types'
import { LOCK_SWING } from './mesures'
import { fait, faitDePorte } from './presence'

const GRILLE = { largeur: 4, portee: 0.9 }
const PORTEE_SENS_UNIQUE = 1.7
const PORTE = { largeur: 0.9, jeu: 0.03, hauteur: 2.05, epaisseur: 0.05, obstacle: 0.08 }
const BOUTON = { rayon: 0.03, bord: 0.12, hauteur: 1 }

/**
 * A door to another map has none, nor has one whose key is missing, blank or `Aucune` in whatever
 * case.
 */
const aUneSerrure = ({ to, key }: MapItem) => !to && !!key?.trim() && key.trim().toLowerCase() !== 'aucune'

/**
 * Several keys are joined by `+`: `A + B` gives `['A', 'B']`. Empty parts fall away, so no key
 * gives an empty list.
 */
const clesDe = ({ key = '' }: MapItem) =>
  key
    .split('+')
    .map(cle => cle.trim())
    .filter(Boolean)

export function locks(jeu: Jeu): LockRecord[] {
  const { map, W } = jeu
  if (map.kind === 'interieur') {
    return map.items.flatMap(
      item => (item.type === 'door' && aUneSerrure(item) && porteFermee(jeu, item)) || [],
    )
  }
  const grilles = W.gates ?? []
  // A gate with neither key nor destination is only swung open here; its record is dropped, so it
  // doesn't count as a lock.
  for (const gate of grilles) if (!gate.o.to && !aUneSerrure(gate.o)) grille(jeu, gate, true)
  return [
    ...grilles.filter(({ o }) => aUneSerrure(o)).map(gate => grille(jeu, gate)),
    ...(W.portesSens ?? []).map(porte => sensUnique(jeu, porte)),
  ]
}

/** `k`: from shut to open. `dir`: the side of the normal on which Dada stood. */
export function tourner({ leaves, pivot, th0 }: LockRecord, dir: number, k: number): void {
  // Counted from the shut angle, not from the present one, so the same `k` gives the same pose
  // however often it is set. Leaves take precedence over a pivot.
  const angle = dir * LOCK_SWING.open * k
  if (leaves) for (const leaf of leaves) leaf.pivot.rotation.y = leaf.th0 - leaf.sd * angle
  else if (pivot) pivot.rotation.y = th0 + angle
}

function dejaOuverte(lock: LockRecord, dir: number): LockRecord {
  if (!lock.open) return lock
  if (lock.obs) lock.obs.off = true
  tourner(lock, dir, 1)
  return lock
}

/** One that is `libre` has no lock: it stands open. */
function grille(jeu: Jeu, gate: WorldGate, libre = false): LockRecord {
  const { o: d, leaves, obs } = gate
  const key = fait(jeu, `porte:${d.id}`)
  // Without `rot` the normal is [0, 1], along z; a `rot` of 90 degrees turns it to [-1, 0].
  const r = -(d.rot ?? 0) * DEGREES
  const n: Point2 = [Math.sin(r), Math.cos(r)]
  // `ouverte` is compared as text, so both `true` and `'oui'` match, while a missing one becomes
  // `'undefined'` and doesn't.
  const open = libre || !!jeu.p.faits[key] || /^(oui|yes|true)$/i.test(String(d.ouverte))
  // Measured from the gate's middle: a width of 4 gives 2 + 0.9 = 2.9.
  const reach = (d.width ?? GRILLE.largeur) / 2 + GRILLE.portee
  return dejaOuverte(
    { d, key, x: d.x, z: d.y, keys: clesDe(d), gate, leaves, th0: 0, n, reach, open, obs },
    1,
  )
}

function sensUnique(jeu: Jeu, { id, name, dedans, ...porte }: SwingDoor): LockRecord {
  const key = faitDePorte(jeu, id)
  const open = !!jeu.p.faits[key]
  return dejaOuverte(
    { ...porte, d: { id, name }, key, keys: [], sens: dedans, reach: PORTEE_SENS_UNIQUE, open },
    -1,
  )
}

/**
 * The door is hung along the nearest wall. With no wall to give it a direction it yields null,
 * which `locks` drops.
 */
function porteFermee(jeu: Jeu, d: MapItem): LockRecord | null {
  const u = axeDuMur(jeu, d)
  if (!u) return null
  const { W } = jeu
  const largeur = d.width ?? PORTE.largeur
  // From the door's middle to either end: 0.9 wide at x 5 in a wall along x, it blocks from 4.55
  // to 5.45.
  const [dx, dz] = [(u[0] * largeur) / 2, (u[1] * largeur) / 2]
  const key = fait(jeu, `porte:${d.id}`)
  const open = !!jeu.p.faits[key]
  // A turn about y takes the x axis to (cos, -sin) in x and z, hence the minus that lays the board
  // along the wall.
  const th0 = Math.atan2(-u[1], u[0])
  const lock: LockRecord = { d, key, x: d.x, z: d.y, keys: clesDe(d), th0, n: [-u[1], u[0]], open }
  // A door that is open from the start gets no obstacle, so `dejaOuverte` has none to switch off.
  if (!open)
    lock.obs = W.obstacles.seg(
      d.x - dx,
      d.y - dz,
      d.x + dx,
      d.y + dz,
      PORTE.obstacle,
      d.floor || '*',
      null,
      true,
    )

  const vantaux = W.battants?.find(({ o }) => o.id === d.id)?.leaves ?? []
  const racines = hasC4Key(lock)
  if (vantaux.length && !racines) lock.leaves = vantaux
  else {
    // The scene's leaves would stand in the same opening as the new board. Where roots replace
    // them, they are kept in `remplaces`.
    for (const { pivot } of vantaux) pivot.removeFromParent()
    const etage = W.floors.find(({ id }) => id === d.floor) ?? W.floors[0]
    lock.pivot = panneau(largeur)
    lock.pivot.position.set(d.x - dx, etage?.elevation ?? 0, d.y - dz)
    lock.pivot.rotation.y = th0
    W.group.add(lock.pivot)
    if (racines) {
      lock.remplaces = vantaux
      dressRootWall(lock)
      if (open) blowRootWall(lock)
    }
  }
  return dejaOuverte(lock, 1)
}

/** Unit direction of the nearest stretch of wall on the door's floor. */
function axeDuMur({ map }: Jeu, porte: MapItem): Point2 | null {
  let axe: Point2 | null = null
  let plusPres = Infinity
  for (const { type, pts = [], floor } of map.items) {
    // A wall or a door that names no floor matches every floor.
    if (type !== 'wall' || (floor && porte.floor && floor !== porte.floor)) continue
    for (let i = 1; i < pts.length; i++) {
      const [[ax, az], [bx, bz]] = [pts[i - 1], pts[i]]
      const longueur = Math.hypot(bx - ax, bz - az)
      const distance = distanceToSegment(porte.x, porte.y, ax, az, bx, bz)
      // A stretch without length has no direction and would divide by zero. On a tie the earlier
      // stretch stays.
      if (!longueur || distance >= plusPres) continue
      plusPres = distance
      axe = [(bx - ax) / longueur, (bz - az) / longueur]
    }
  }
  return axe
}

/** A plain board on its hinge, with a brass knob on each face. */
function panneau(largeur: number): Group {
  const bois = applyRetroSnap(
    new MeshStandardMaterial({ color: '#4a3222', roughness: 0.9, flatShading: true }),
  )
  const laiton = applyRetroSnap(
    new MeshStandardMaterial({ color: '#b08a3a', roughness: 0.4, metalness: 0.7 }),
  )
  const planche = new Mesh(new BoxGeometry(largeur - PORTE.jeu, PORTE.hauteur, PORTE.epaisseur), bois)
  // The box is centred on its origin, so this shift brings its edge to the hinge and its foot to
  // the ground, with a gap of 0.015 at either end.
  planche.position.set(largeur / 2, PORTE.hauteur / 2, 0)
  planche.castShadow = planche.receiveShadow = true
  for (const face of [-1, 1]) {
    const bouton = new Mesh(new SphereGeometry(BOUTON.rayon, 6, 4), laiton)
    // The knobs are children of the board, so their height counts from its middle: 1 - 1.025 =
    // -0.025.
    bouton.position.set(largeur / 2 - BOUTON.bord, BOUTON.hauteur - PORTE.hauteur / 2, face * PORTE.epaisseur)
    planche.add(bouton)
  }
  return new Group().add(planche)
}
