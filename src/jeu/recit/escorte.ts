// Those whom Dada has taken along: they follow him over floors and from map to map, until the game ends.
// The list lives in the game's record; on each map they are found among its people, or built anew.
import { groundDistance } from '../../creatures/monsters/senses'
import type { People } from '../../creatures/people'
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import type * as T from '../types'
import { montrer } from './gens'
import { shortName } from './gens-noms'

const ESCORT = {
  /** Metres behind Dada, and more for each rank. */
  behind: 1.8,
  rank: 0.4,
  /** Seconds on another floor, and metres off, after which one is put behind him. */
  lag: 0.9,
  far: 14,
}
const PERSONNE: readonly T.EscortEntry[] = []

export class Escort implements T.Escort {
  /** Seconds that each has spent on another floor than Dada. */
  private readonly retards = new Map<T.MapNpc, number>()
  private demande = false

  constructor(private readonly jeu: T.Jeu) {}

  get list(): readonly T.EscortEntry[] {
    return this.jeu.p.escorte ?? PERSONNE
  }

  has({ o }: T.MapNpc): boolean {
    return this.list.some(({ id }) => id === o.id)
  }

  prendre(p: T.MapNpc): void {
    const { p: partie, P } = this.jeu
    const { id, name, role, tenue, perso, compte } = p.o
    if (!this.has(p)) partie.escorte = [...this.list, { id, o: { name, role, tenue, perso, compte } }]
    saveCurrentGame(partie)
    this.adopt(p, false)
    P.note(translate('{nom} te suit', { nom: shortName(p.o) }))
  }

  /** He is a civilian no more: never prey, never frightened, never hurt. */
  adopt(p: T.MapNpc, placer: boolean): void {
    const { civ, state } = this.jeu.P
    const civil = civ.list.find(h => h.npc === p)
    if (civil) civ.release(civil)
    state.people?.leaveGroups([p])
    state.people?.free(p)
    Object.assign(p, { talk: null, external: false, waiting: false, forced: true, escorte: true })
    montrer(p, true)
    p.routine = { kind: 'follow', rank: this.rang(p) }
    if (placer) this.behind(p)
  }

  behind(p: T.MapNpc): void {
    const { P, W } = this.jeu
    const { position, rotation } = P.dada.root
    const etage = this.ailleurs(p) && W.floors.find(({ id }) => id === P.world.floor)
    if (etage) {
      p.floor = etage
      p.parent = etage.group.add(p.c.root)
      if (p.rig && p.gun) etage.group.add(p.gun)
    }
    const recul = ESCORT.behind + ESCORT.rank * this.rang(p)
    p.yaw = rotation.y
    p.x = position.x - Math.sin(p.yaw) * recul
    p.z = position.z - Math.cos(p.yaw) * recul
    W.obstacles.resolve(p, 0.3, p.floor?.id)
    p.c.root.position.set(p.x, position.y, p.z)
    p.nav = {}
  }

  update(step: number): void {
    if (!this.list.length) return
    const { people: gens } = this.jeu.P.state
    if (!gens && !this.demande) {
      this.demande = true
      this.jeu.baptises.people()
    }
    if (!gens?.ready) return
    for (const entree of this.list) {
      const p = this.trouver(entree) ?? this.batir(gens, entree)
      if (p.escorte) this.retenir(p, step)
      else this.adopt(p, true)
    }
  }

  /** The names of those who count for the ending and are alive. */
  sauves(): string[] {
    return this.list.filter(entree => entree.o.compte && this.trouver(entree)).map(({ o }) => o.name ?? '')
  }

  /** Nobody is left on the stairs, or lost in the woods. */
  private retenir(p: T.MapNpc, step: number): void {
    const ailleurs = this.ailleurs(p)
    const retard = ailleurs ? (this.retards.get(p) ?? 0) + step : 0
    const perdu = ailleurs
      ? retard > ESCORT.lag
      : groundDistance(p, this.jeu.P.dada.root.position) > ESCORT.far
    this.retards.set(p, perdu ? 0 : retard)
    if (perdu) this.behind(p)
  }

  private batir(gens: People, { id, o }: T.EscortEntry): T.MapNpc {
    const { P, levels } = this.jeu
    const { x, z } = P.dada.root.position
    const floor = levels ? P.world.floor : null
    return gens.add({ ...o, id, type: 'npc', pose: 'debout', behavior: 'immobile', x, y: z, floor })
  }

  private trouver({ id }: T.EscortEntry): T.MapNpc | undefined {
    return this.jeu.P.state.people?.list.find(p => p.o.id === id && !p.dead)
  }

  private ailleurs(p: T.MapNpc): boolean {
    return this.jeu.levels && p.floor?.id !== this.jeu.P.world.floor
  }

  private rang({ o }: T.MapNpc): number {
    return 1 + this.list.findIndex(({ id }) => id === o.id)
  }
}
