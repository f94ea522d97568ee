// A fight for the benchmarks: Dada stands and fires at whoever is nearest, and monsters come as the game brings them.
import { Vector3 } from 'three'
import type { MonsterRecord } from '../../creatures/types'
import { fait } from '../recit/presence'
import type { CraneFight } from '../rencontres/crane'
import { patienter, type Visite } from './visite-banc'

/** The slots of his three guns. */
export const ARMES = [1, 3, 4]

const _cible = new Vector3()
let graine = 100

/** Built by a worker and put together frame by frame, until so many are on their feet. */
export async function faireVenir(visite: Visite, nombre: number): Promise<MonsterRecord[]> {
  const { horde, dada } = visite.P
  const venus: MonsterRecord[] = []
  const graines = Array.from({ length: Math.max(0, nombre - horde.alive()) }, () => ++graine)
  await Promise.all(graines.map(recette => horde.prepare(recette, { garder: true })))
  for (const recette of graines) {
    while (!horde.ready(recette)) {
      horde.reserve.avancer()
      await patienter()
    }
    const monstre = horde.spawn(recette)
    if (monstre) venus.push(monstre)
  }
  horde.noise(dada.root.position, 20)
  return venus
}

/** As if he had walked in: Crane comes, and the Heart lashes out. */
export async function eveillerLeCoeur(visite: Visite): Promise<void> {
  const { jeu } = visite
  jeu.p.faits[fait(jeu, jeu.triggers.find(({ name }) => name === 'The Heart')!.id)] = true
  for (let i = 0; !(jeu.crane as CraneFight | null)?.phase; i++) {
    if (i > 3000) throw new Error('Crane does not come')
    await visite.passerLesTextes()
    visite.avancer()
    await patienter(20)
  }
}

export function epauler({ P, jeu }: Visite, arme: number): void {
  for (const nom of Object.keys(jeu.p.munitions) as (keyof typeof jeu.p.munitions)[])
    jeu.p.munitions[nom] = 99
  P.weapon(arme)
  P.setMode('aim')
}

/** At the nearest that still lives. */
export function viser({ P }: Visite): void {
  const loin = ({ c }: MonsterRecord) => c.root.position.distanceTo(P.dada.root.position)
  const [proche] = P.horde.list.filter(m => !m.shooter.reactor?.dead).sort((a, b) => loin(a) - loin(b))
  if (proche)
    P.aimAt(...(proche.c.bones.spine.getWorldPosition(_cible).toArray() as [number, number, number]))
}
