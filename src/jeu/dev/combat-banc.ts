// A fight for the benchmarks: Dada stands and fires at whoever is nearest, and monsters come as the game brings them.
import { Vector3 } from 'three'
import type { Character } from '../../characters/types'
import type { MonsterRecord } from '../../creatures/types'
import { fait } from '../recit/presence'
import type { CraneFight } from '../rencontres/crane'
import { PAS, patienter, type Visite } from './visite-banc'

/** The slots of his three guns. */
export const ARMES = [1, 3, 4]

/** Seconds for which he aims, or a monster stands beside its prey, and frames that carry on what one has begun. */
const AVANT = 0.6
const SUITE = 6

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
export function viser(visite: Visite): void {
  const { dada, horde } = visite.P
  const loin = ({ c }: MonsterRecord) => c.root.position.distanceTo(dada.root.position)
  const [proche] = horde.list.filter(m => !m.shooter.reactor?.dead).sort((a, b) => loin(a) - loin(b))
  if (proche) viserLui(visite, proche.c)
}

function viserLui({ P }: Visite, { bones }: Character): void {
  P.aimAt(...(bones.spine.getWorldPosition(_cible).toArray() as [number, number, number]))
}

export interface Premieres {
  /** Milliseconds of the frames in which each happens. */
  appears: number[]
  'is first shot at': number[]
  'is first bitten': number[]
}

/** A monster comes as the game brings it, is shot, and bites somebody; one of the map's people is shot as well. */
export async function premieresFois(visite: Visite): Promise<Premieres> {
  const { P } = visite
  const { horde, civ, dada } = P
  const { position } = dada.root
  const temps: Premieres = { appears: [], 'is first shot at': [], 'is first bitten': [] }
  const image = (quand: keyof Premieres, avant = () => {}) =>
    temps[quand].push(
      visite.chrono(() => {
        avant()
        visite.image()
      }),
    )

  const recette = ++graine
  await horde.prepare(recette, { garder: true })
  while (!horde.ready(recette)) {
    image('appears')
    await patienter()
  }
  let venu!: MonsterRecord
  image('appears', () => (venu = horde.spawn(recette)!))
  for (let i = 0; i < SUITE; i++) image('appears')

  // Friends can't be wounded.
  const indemnes = () => civ.list.filter(h => h.on() && civ.alive(h) && 'lazy' in h.shooter && !h.ami)
  for (const c of [venu.c, indemnes()[0]?.c]) {
    if (!c) continue
    await visite.passerLesTextes()
    epauler(visite, ARMES[0])
    for (let t = 0; t < AVANT; t += PAS) {
      c.root.position.copy(position).add(dada.root.getWorldDirection(_cible).multiplyScalar(3))
      viserLui(visite, c)
      visite.image()
    }
    image('is first shot at', () => P.fire())
    for (let i = 0; i < SUITE; i++) image('is first shot at')
  }

  const [proie] = indemnes()
  if (proie) {
    for (let t = 0; t < AVANT && !proie.bitten; t += PAS) {
      venu.c.root.position.copy(proie.c.root.position).x += 0.9
      image('is first bitten')
    }
    image('is first bitten', () => proie.bitten || civ.attacked(venu, proie))
    for (let i = 0; i < SUITE; i++) image('is first bitten')
  }
  horde.retire(venu)
  return temps
}
