// When a map's monster groups are due, or near enough to be made ready; and those of them that must stand before
// the loading screen lifts.
import { Vector3 } from 'three'
import type { MapItem } from '../../world/types'
import { saveCurrentGame } from '../etat/partie'
import { dansLHistoire, distanceADada, elevationDe, sonEtage } from '../recit/presence'
import type { Jeu, Spawner, SpawnerStatus } from '../types'

/** Metres, and factors on a group's radius: `min`, `k` for those that burst out; `far`, `farK` for other sleepers. */
export const SPAWN_DISTANCES = { min: 8, k: 1.6, far: 14, farK: 2.5, noise: 32, ambush: 3, ambushK: 0.5 }
export const DEFAULT_RADIUS = 3
/** Metres from the floor to the Heart's core. */
export const HAUTEUR_DU_COEUR = 0.3

/** Their groups wait until Dada comes near, or a noise wakes them. */
export const SLEEPER_BEHAVIOURS: ReadonlySet<string | undefined> = new Set(['surgit', 'embuscade', 'dort'])

export const estSecte = ({ kind }: MapItem) => kind === 'secte (masqué)'
export const estCrane = ({ kind, name = '' }: MapItem) => kind === 'boss' && /crane/i.test(name)

/** Null while the story keeps the group away. */
export function etat(jeu: Jeu, { o, woke }: Spawner, radius: number): SpawnerStatus | null {
  if (!dansLHistoire(jeu, o) || (estSecte(o) && jeu.rebours.on)) return null
  const aPlat = distanceADada(jeu, o.x, o.y)
  const ici = sonEtage(jeu, o)
  const du = ici && (!SLEEPER_BEHAVIOURS.has(o.behavior) || !!woke || aPlat <= reveil(o))
  const d = ici ? aPlat : Math.hypot(aPlat, jeu.P.dada.root.position.y - elevationDe(jeu, o))
  const proche = !du && d <= radius && (ici || jeu.parOuverture(o.floor!, o.x, o.y))
  return { du, proche, ici, d }
}

function reveil(o: MapItem): number {
  const { min, k, far, farK } = SPAWN_DISTANCES
  const rayon = o.radius ?? DEFAULT_RADIUS
  return o.behavior === 'surgit' || estSecte(o) ? Math.max(min, k * rayon) : Math.max(far, farK * rayon)
}

/** The group is finished, on this visit and on every later one. */
export function enterrer({ p, carte }: Jeu, spawner: Spawner): void {
  if (spawner.dead) return
  spawner.dead = true
  p.morts[carte] = [...(p.morts[carte] ?? []), spawner.o.id]
  saveCurrentGame(p)
}

/** On the floor, under the fragment of this item's floor; without one, at the item. */
export function centreDuCoeur(jeu: Jeu, item: Pick<MapItem, 'x' | 'y' | 'floor'>): Vector3 {
  const coeur =
    jeu.map.items.find(o => o.type === 'furniture' && o.kind === 'fragment' && o.floor === item.floor) ?? item
  return new Vector3(coeur.x, elevationDe(jeu, coeur), coeur.y)
}

/** Cultists who are up and about stand on the map from the start. */
const secteDebout = (jeu: Jeu, { o }: Spawner) =>
  estSecte(o) && !SLEEPER_BEHAVIOURS.has(o.behavior) && jeu.here(o) && !jeu.rebours.on

const attendreLesGens = (jeu: Jeu) => jeu.baptises.people().catch(() => {})

/** Builds the members of the groups that the player may meet first. */
export async function preparerChargement(jeu: Jeu): Promise<void> {
  const rayon = jeu.rayon()
  const premiers = jeu.spawners.filter(spawner => {
    if (spawner.dead || spawner.up || estCrane(spawner.o)) return false
    const statut = jeu.etat(spawner, rayon)
    return statut?.du || statut?.proche || secteDebout(jeu, spawner)
  })
  await Promise.all(
    premiers.map(async spawner => {
      if (estSecte(spawner.o)) await attendreLesGens(jeu)
      await Promise.all(jeu.preparer(spawner, true))
    }),
  )
}

/** Puts them on the map, behind the loading screen. */
export async function premiersGroupes(jeu: Jeu): Promise<void> {
  const { horde, civ } = jeu.P
  const anciens = new Set(horde.list)
  await Promise.all(
    jeu.spawners
      .filter(spawner => !spawner.up && secteDebout(jeu, spawner))
      .map(spawner => {
        spawner.up = true
        return jeu.baptises.spawn(spawner).catch(error => console.warn('baptisés', error))
      }),
  )
  const rayon = jeu.rayon()
  if (jeu.spawners.some(s => estSecte(s.o) && !s.up && jeu.etat(s, rayon)?.proche)) await attendreLesGens(jeu)
  jeu.monsters(true)

  // None of them may act before the player can.
  jeu.endormis = horde.list.filter(monster => !anciens.has(monster) && !monster.brain.asleep)
  for (const { brain } of jeu.endormis) brain.asleep = true
  // Or the first shot would wait for it.
  for (const { h, state } of jeu.baptises.list) if (state !== 'mort') civ.arm(h)
}

/** On the first frame of play. */
export function reveiller(jeu: Jeu): void {
  while (jeu.endormis.length) jeu.endormis.pop()!.brain.asleep = false
}
