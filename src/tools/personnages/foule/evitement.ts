// Where each walker wants to go in this frame: towards his goal, and around whoever he would meet within two seconds.
import { clamp } from '../../../shared/maths'
import { CENTRE, clePaire, distance, RAYON } from './lieu'
import type { CrowdAgent, Foule, Point } from './types'

const HORIZON = 2
const VUE = 4.4
const TROP_PRES = 0.79
const PORTEE_PASSANT = 0.99
const PORTEE_CENTRE = 1.09
const DISTRAITS = 0.02

/** What the obstacles of one walker add up to. */
const _bilan = { ecart: 0, distraction: 0, poussee: 0, allure: 1 }

/**
 * Sets the wanted velocity towards a portal or, on the way back, towards his own place. It stays
 * zero for anyone who doesn't walk or has arrived. eviter bends the result afterwards, so viser
 * has to run first.
 */
export function viser(foule: Foule, a: CrowdAgent): void {
  a.wantX = a.wantZ = 0
  if (a.state !== 'walk') return
  const but = a.ret ? a.spot! : foule.portals[a.goal]
  const d = distance(a, but)
  if (d < 1e-6) return
  // Shifts the aim sideways by lane metres, so that walkers with one goal don't share one line.
  // The shift shrinks over the last two metres: with lane 0.5 it is 0.5 m at a distance of 4 m and
  // 0.25 m at 1 m.
  const file = a.ret ? 0 : (a.lane * Math.min(1, d / 2)) / d
  const dx = but.x - a.x + (but.z - a.z) * file
  const dz = but.z - a.z - (but.x - a.x) * file
  const vitesse = a.speed * (a.ret ? Math.min(0.55, 0.15 + 2 * d) : Math.min(1, 0.4 + d))
  const k = vitesse / Math.hypot(dx, dz)
  a.wantX = dx * k
  a.wantZ = dz * k
}

export function eviter(foule: Foule, a: CrowdAgent): void {
  const w = Math.hypot(a.wantX, a.wantZ)
  // The steps below divide by w, so a walker who wants to stand still must leave here.
  if (a.state !== 'walk' || a.fade <= 0.3 || w === 0) return
  _bilan.ecart = _bilan.distraction = _bilan.poussee = 0
  _bilan.allure = 1
  for (const b of foule.agents) if (b !== a && b.fade > 0.3) peser(foule, a, w, b, PORTEE_PASSANT, b)
  peser(foule, a, w, CENTRE, PORTEE_CENTRE, null)
  for (const boite of foule.boxes) peser(foule, a, w, boite, RAYON + boite.r + 0.2, null)

  const travers = (_bilan.ecart * w * 1.6 + _bilan.distraction + _bilan.poussee * w) / w
  const x = a.wantX - a.wantZ * travers
  const z = a.wantZ + a.wantX * travers
  const longueur = Math.hypot(x, z)
  // Dodging may turn him but not take him beyond w. allure never falls under 0.3, so the two
  // bounds can't cross.
  const k = longueur < 1e-6 ? 1 : clamp(longueur, 0.3 * w, _bilan.allure * w) / longueur
  a.wantX = x * k
  a.wantZ = z * k
}

/** `autre` is the obstacle itself when that is a passer-by. */
function peser(
  foule: Foule,
  a: CrowdAgent,
  w: number,
  b: Point,
  portee: number,
  autre: CrowdAgent | null,
): void {
  const ox = b.x - a.x
  const oz = b.z - a.z
  const d = Math.hypot(ox, oz)
  const fx = a.wantX / w
  const fz = a.wantZ / w
  if (d > VUE || ox * fx + oz * fz < -0.1) return
  const rx = a.wantX - (autre?.vx ?? 0)
  const rz = a.wantZ - (autre?.vz ?? 0)
  const carre = rx * rx + rz * rz
  // Seconds until the two are closest, from his wanted velocity and the other's actual one. An
  // obstacle 2 m ahead with a closing speed of 2 m/s gives 1.
  const dans = carre < 1e-6 ? 0 : clamp((ox * rx + oz * rz) / carre, 0, HORIZON)
  const mx = ox - rx * dans
  const mz = oz - rz * dans
  const manque = Math.hypot(mx, mz)
  if (manque > portee) return
  const coteFutur = mz * fx - mx * fz
  const coteActuel = oz * fx - ox * fz

  // A careless pair drifts together instead of apart, and skips the braking below too.
  if (autre?.state === 'walk' && dans < HORIZON && sontDistraits(foule, a, autre)) {
    const trop = manque - 0.9 * RAYON
    if (trop > 0)
      _bilan.distraction += (coteFutur >= 0 ? 0.8 : -0.8) * Math.min(0.8, trop / Math.max(dans, 0.3))
    return
  }
  const bouge = autre !== null && (autre.vx !== 0 || autre.vz !== 0)
  // Against somebody who moves, the side he will be on counts. Two who meet head-on both get 1 in
  // a near tie, and since they face opposite ways they part instead of mirroring each other.
  const sens = (bouge ? coteFutur > 0.03 : coteActuel > 0) ? -1 : 1
  _bilan.ecart += ((sens * (portee - manque)) / portee) * (1 - dans / HORIZON)
  if (dans < 1 && manque < TROP_PRES) _bilan.allure = Math.min(_bilan.allure, 0.3 + 0.7 * dans)
  if (d < TROP_PRES && d > 0) _bilan.poussee -= (coteActuel / d) * (TROP_PRES - d) * 3
}

/** Now and then two walkers don't see each other, and head for a collision. */
function sontDistraits(foule: Foule, a: CrowdAgent, b: CrowdAgent): boolean {
  // The key is the same from both sides, so the first to ask draws for both, and the answer holds
  // for three seconds.
  const cle = clePaire(a, b)
  let paire = foule.pairs.get(cle)
  if (!paire || paire.until <= foule.t) {
    paire = { careless: foule.rng() < DISTRAITS, until: foule.t + 3 }
    foule.pairs.set(cle, paire)
  }
  return paire.careless && (foule.pairCool.get(cle) ?? 0) <= foule.t
}
