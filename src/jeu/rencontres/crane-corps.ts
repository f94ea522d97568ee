// Who stands between Dada and the Heart: Crane as a man with his arms raised, then Crane as what the roots give
// back, and the two that crawl out of the cocoons.
import type { Vector3 } from 'three'
import type { CharacterSpec } from '../../characters/types'
import { type Bones, rotateBoneByEuler as turn } from '../../creatures/bones'
import { monsterSpec } from '../../creatures/monsters/recipe'
import { bearing } from '../../creatures/monsters/senses'
import type { MonsterRecord, MonsterSpec, Recipe } from '../../creatures/types'
import { lerp } from '../../shared/maths'
import type { MapItem } from '../../world/types'
import type { Jeu, MapNpc, Spawner } from '../types'
import { sansJambes } from './apparitions-sortes'

/** Where he stands, from the Heart's centre; his monster comes up at the share `retour` of that. */
const CRANE_SPOT = { x: 0, z: -3.4, retour: 0.4 }
/** Metres from the Heart; share of the way to it at which they come out. */
const COCONS = { portee: 14, n: 2, sortie: 0.12 }

export async function entreeDeCrane(
  jeu: Jeu,
  { id, perso, floor }: MapItem,
  centre: Vector3,
): Promise<MapNpc> {
  const gens = await jeu.baptises.people()
  const fiche: MapItem = {
    id: `${id}#humain`,
    type: 'npc',
    name: 'Silas Crane',
    perso,
    tenue: 'civil',
    pose: 'debout',
    behavior: 'hostile',
    x: centre.x + CRANE_SPOT.x,
    y: centre.z + CRANE_SPOT.z,
    rot: 180,
    floor,
  }
  // What a worker fails to build, the page builds itself.
  await gens.preparer(fiche, { urgent: true }).catch(() => {})
  return Object.assign(gens.add(fiche), { overlay: invoquer })
}

function invoquer(bones: Bones, { animT }: MapNpc): void {
  const s = Math.sin(1.3 * animT)
  turn(bones['upperarm.L'], -2.2 + 0.1 * s, 0, 0.35)
  turn(bones['upperarm.R'], -2.2 - 0.1 * s, 0, -0.35)
  turn(bones['forearm.L'], -0.35)
  turn(bones['forearm.R'], -0.35)
  turn(bones.head, -0.25, 0, 0.05 * s)
}

/** His own face and clothes, in a monster's skin. */
export function ficheMonstre({ P }: Jeu, { id, perso = '' }: MapItem): MonsterSpec {
  const recette = { ...monsterSpec(`crane:${id}`), missing: [] }
  const lui = P.state.people?.persos?.get(perso) as CharacterSpec | undefined
  if (!lui) return recette
  const spec = structuredClone(lui)
  spec.body.skin = recette.spec.body.skin
  return { ...recette, spec }
}

export function cocons({ map }: Jeu, { floor }: MapItem, { x, z }: Vector3): MapItem[] {
  const proche = (o: MapItem) => o.floor === floor && Math.hypot(o.x - x, o.y - z) <= COCONS.portee
  return map.items.filter(o => o.type === 'furniture' && o.kind === 'cocon' && proche(o)).slice(0, COCONS.n)
}

export function retourDeCrane(jeu: Jeu, s: Spawner, centre: Vector3): MonsterRecord | null {
  const { x, z, retour } = CRANE_SPOT
  const m = sortir(jeu, s, ficheMonstre(jeu, s.o), centre.x + retour * x, centre.z + retour * z, centre.y)
  if (!m) return null
  const { style, brain } = m
  style.speed = 1.5
  style.period *= 0.6
  style.step *= 1.3
  style.turn *= 1.6
  style.arms = 'reach2'
  style.grab = 0.7
  m.reculK = 0.5
  brain.react = 0.2
  brain.headFor(jeu.P.dada.root.position)
  brain.set('chase')
  return m
}

export function eclore(jeu: Jeu, s: Spawner, cocon: MapItem, graine: number, centre: Vector3): void {
  const [x, z] = [lerp(cocon.x, centre.x, COCONS.sortie), lerp(cocon.y, centre.z, COCONS.sortie)]
  const m = sortir(jeu, s, graine, x, z, centre.y)
  if (m) sansJambes(m, () => 0.5)
}

/** Null when the horde is full. */
function sortir(
  { P }: Jeu,
  s: Spawner,
  recette: Recipe,
  x: number,
  z: number,
  etage: number,
): MonsterRecord | null {
  const m = P.horde.spawn(recette)
  if (!m) return null
  const { root } = m.c
  root.position.set(x, P.world.ground(x, z, etage), z)
  root.rotation.y = bearing(root.position, P.dada.root.position)
  root.updateMatrixWorld(true)
  m.mapId = s.o.id
  s.mons.push(m)
  return m
}
