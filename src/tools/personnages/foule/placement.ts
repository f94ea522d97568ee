// Where passers-by start: alone, in a ring of people who talk, or on their way from one portal to another.
import type { Character } from '../../../characters/types'
import { lerp, TAU } from '../../../shared/maths'
import { type Generator, pick, uniform } from '../../../shared/random'
import { corpsDe, jouer, prendreAllure } from './figure'
import { capVers, distance, estLibre, PORTAILS, surLeCercle } from './lieu'
import type { CrowdAgent, CrowdGroup, Foule, Gait, Place, Point } from './types'

const ALLURES_RARES: Gait[] = ['walk_text', 'walk_sad', 'walk_injured']
const ESSAIS = 60
/** Metres between two neighbours of a ring. */
const COUDE_A_COUDE = 0.95

/**
 * The draws and their order belong to the seed. He begins visible at the centre, where nobody may
 * stand, so he has to be placed before the first frame.
 */
export function passant(i: number, c: Character, rng: Generator): CrowdAgent {
  const jit = uniform(rng, 0.85, 1.15)
  const lane = uniform(rng, 0.35, 0.8)
  const idleName = rng() < 0.3 ? 'idle2' : 'idle'
  // A seed's crowd depends on this draw too.
  rng()
  const pose = { name: 'walk', t: 4 * rng() }
  return {
    ...corpsDe(c),
    ...{ i, x: 0, z: 0, heading: 0, vx: 0, vz: 0, wantX: 0, wantZ: 0, speed: 0, jit, lane, rate: 1 },
    ...{ goal: 0, best: Infinity, stallT: 0, stand: false, standT: 0, deflX: 0, deflZ: 0, deflT: 0 },
    ...{ state: 'walk', gait: 'walk', ret: false, group: null, spot: null, idleH: 0, idleName },
    ...{ cool: 0, shove: null, pushX: 0, pushZ: 0, talkName: null, talkEnd: 0, phone: null },
    ...{ fade: 1, fadeDir: 0, pose, prev: null, fadeT: 0, fadeDur: 0 },
    ...{ waveT: -1, waveCool: 0, waveDue: null, look: null, lookW: 0, lookAng: 0 },
  }
}

/** No size of 1: who is left over stands alone. */
export function groupSizes(debout: number): number[] {
  const tailles: number[] = []
  for (let reste = debout; reste >= 2; reste -= tailles.at(-1)!) {
    // Leaves nobody over when two or more stand: 5 takes 3 rather than 4 and leaves 2, and 7 takes
    // 4, then 3.
    tailles.push(reste >= 6 || reste === 4 ? 4 : reste === 2 ? 2 : 3)
  }
  return tailles
}

export function placerDebout(foule: Foule, debout: CrowdAgent[]): void {
  // A copy, since splice takes the members out.
  const reste = [...debout]
  for (const taille of groupSizes(debout.length)) placerGroupe(foule, reste.splice(0, taille))
  for (const a of reste) placerSeul(foule, a)
}

export function placerMarcheur(foule: Foule, a: CrowdAgent, depuis: number | 'en route'): void {
  const { rng, portals } = foule
  // Comes first, because the velocity below needs the speed that this sets.
  prendreAllure(a, rng() < 0.15 ? pick(rng, ALLURES_RARES) : 'walk')
  const portail = depuis === 'en route' ? Math.floor(PORTAILS * rng()) : depuis
  // Three to five portals on, which is across the square: from portal 6 it is 1, 2 or 3.
  a.goal = (portail + 3 + Math.floor(3 * rng())) % PORTAILS
  const but = portals[a.goal]
  const entree = { x: portals[portail].x * 0.97, z: portals[portail].z * 0.97 }
  // Somewhere on the way if a free point turns up, or else at the portal itself, drawn in a little
  // to about 5.53 m.
  Object.assign(a, (depuis === 'en route' && surLaRoute(foule, entree, but)) || entree)
  Object.assign(a, { state: 'walk', ret: false, group: null, spot: null, stand: false, standT: 0, stallT: 0 })
  a.best = distance(a, but)
  a.heading = capVers(a, but)
  a.vx = Math.sin(a.heading) * a.speed
  a.vz = Math.cos(a.heading) * a.speed
  // A random start in the clip keeps walkers out of step.
  jouer(a, a.gait, 0, 2 * rng())
}

/** Somebody always walks with his eyes on his phone. Later on, only one who is still appearing may take it up. */
export function garderUnTexteur(foule: Foule, auDebut: boolean): void {
  const marcheurs = foule.agents.filter(a => a.state === 'walk' && !a.ret && a.fadeDir >= 0)
  if (marcheurs.length < 2 || marcheurs.some(a => a.gait === 'walk_text')) return
  // At the start a plain walker is taken or, failing that, the first walker whatever his gait.
  const elu =
    marcheurs.find(a => a.gait === 'walk' && (auDebut || a.fadeDir > 0)) ?? (auDebut && marcheurs[0])
  if (!elu) return
  prendreAllure(elu, 'walk_text')
  // Keeps the time of the old clip, so the new one doesn't start from its beginning.
  jouer(elu, 'walk_text', auDebut ? 0 : undefined, elu.pose.t)
}

/**
 * Serves both the first placing and the end of a walk back. It snaps the position but not the
 * heading, which rester turns gradually to idleH.
 */
export function tenirSaPlace(a: CrowdAgent, place: Place): void {
  Object.assign(a, {
    x: place.x,
    z: place.z,
    spot: place,
    idleH: place.h,
    state: 'idle',
    ret: false,
    stand: false,
  })
  jouer(a, a.idleName)
}

function surLaRoute(foule: Foule, de: Point, vers: Point): Point | null {
  const { rng } = foule
  for (let essai = 0; essai < 40; essai++) {
    const part = uniform(rng, 0.1, 0.9)
    const p = {
      x: lerp(de.x, vers.x, part) + (rng() - 0.5) * 1.5,
      z: lerp(de.z, vers.z, part) + (rng() - 0.5) * 1.5,
    }
    if (estLibre(foule, p)) return p
  }
  return null
}

function placerSeul(foule: Foule, a: CrowdAgent): void {
  const { rng } = foule
  for (let essai = 0; essai < ESSAIS; essai++) {
    const p = surLeCercle(TAU * rng(), uniform(rng, 1.5, 5))
    if (!estLibre(foule, p)) continue
    a.heading = TAU * rng()
    tenirSaPlace(a, { ...p, h: a.heading })
    return
  }
  // With no room found he becomes a walker, and the next loop in spawn gives him a route.
  a.state = 'walk'
}

function placerGroupe(foule: Foule, members: CrowdAgent[]): void {
  const { rng } = foule
  for (let essai = 0; essai < ESSAIS; essai++) {
    const centre = surLeCercle(TAU * rng(), uniform(rng, 1.8, 4.5))
    const places = ringSpots(centre, members.length, TAU * rng())
    // All places are tested before anyone moves, so a ring is taken whole or not at all.
    if (!places.every(p => estLibre(foule, p, 0.42))) continue
    const next = foule.t + uniform(rng, 0.5, 2.5)
    const group: CrowdGroup = {
      members,
      cx: centre.x,
      cz: centre.z,
      speaker: null,
      until: 0,
      next,
      last: null,
    }
    foule.groups.push(group)
    for (const [k, a] of members.entries()) {
      a.group = group
      a.heading = places[k].h
      tenirSaPlace(a, places[k])
    }
    return
  }
  // No ring fitted, so the members are placed one by one and their group stays null.
  for (const a of members) placerSeul(foule, a)
}

function ringSpots(centre: Point, n: number, depart: number): Place[] {
  // The radius at which neighbours on the ring are 0.95 m apart: 0.475 m for two, about 0.67 m for
  // four. For one, the sine is almost zero and would blow it up.
  const rayon = n > 1 ? COUDE_A_COUDE / (2 * Math.sin(Math.PI / n)) : 0
  return Array.from({ length: n }, (_, k) => {
    const b = depart + (TAU * k) / n
    const p = { x: centre.x + rayon * Math.cos(b), z: centre.z + rayon * Math.sin(b) }
    return { ...p, h: capVers(p, centre) }
  })
}
