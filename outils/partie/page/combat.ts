// How the pilot fights: like a fair player, who takes a moment to aim and whose hand isn't a vice. He shoots what
// comes for him until it is down; his last magazine he keeps for what he can't outrun, and for the Heart.
import type { Vector3 } from 'three'
import type { Character } from '../../../src/characters/types'
import type { WeaponKey } from '../../../src/jeu/types'
import { angleDelta } from '../../../src/shared/maths'
import { between } from '../../../src/shared/random'
import { DERNIER_CHARGEUR } from '../types'
import { cartouches } from './compte'
import type { Joueur } from './joueur'
import { PAS } from './machine'
import { aPlat, capVers } from './mains'

const TOUCHES: Readonly<Record<WeaponKey, string>> = { pistol: '1', rifle: '3', shotgun: '4' }
/** Metres within which he turns on a monster, one that crawls, and a cultist; and from which he backs away. */
const GARDE = { monstre: 8, rampant: 4, baptise: 18, recul: 2.8, etage: 2.2 }
/** Metres up to which he goes for the head, takes the shotgun, and from which the rifle. */
const PORTEE = { tete: 7, pompe: 4.5, carabine: 11 }
/** Radians: his hand's error at most, near enough to fire, off the picture's middle to raise and to lower the gun. */
const MAIN = { erreur: 0.045, assez: 0.02, lever: 0.3, baisser: 0.6 }
/** Seconds of aiming before a shot; without one until he gives up; of leaving that enemy alone then; out of sight. */
const TEMPS = { visee: 0.55, patience: 5, oubli: 4, memoire: 1 }
/** Metres a second from which an enemy can't be left behind. */
const VIF = 1.5

export interface Ennemi {
  corps: Character
  /** The id of its group on the map. */
  groupe: string | undefined
  /** It is after Dada, within so many metres of which he minds. */
  garde: number
  tireur: boolean
  rampe: boolean
  vif: boolean
}

const erreur = () => (MAIN.erreur * (between(-1, 1) + between(-1, 1))) / 2
const trembler = () => ({ cote: erreur(), haut: erreur() })

export class Combat {
  private readonly laisses = new Map<Character, number>()
  private readonly vus = new Map<Character, number>()
  private readonly evites = new Set<Character>()
  private viseT = 0
  private tremble = trembler()
  private readonly point: Vector3
  private readonly oeil: Vector3

  constructor(private readonly j: Joueur) {
    this.point = j.ici.clone()
    this.oeil = j.ici.clone()
  }

  /** All who stand or crawl on his floor, nearest first. */
  ennemis(): Ennemi[] {
    const { jeu, P, ici } = this.j
    const tous: Ennemi[] = []
    for (const m of P.horde.list) {
      const { reactor } = m.shooter
      const rampe = reactor?.state === 'crawl'
      if (m.gone || m.feint || reactor?.dead || (m.coriace !== undefined && reactor?.down)) continue
      const vient = rampe || ['alert', 'chase', 'attack', 'grab'].includes(m.state)
      const garde = !vient ? 0 : rampe ? GARDE.rampant : GARDE.monstre
      tous.push({
        corps: m.c,
        groupe: m.mapId,
        garde,
        tireur: false,
        rampe,
        vif: !rampe && m.style.speed > VIF,
      })
    }
    for (const { h, s, state, melee } of jeu.baptises.list) {
      if (state === 'mort' || h.state === 'dead') continue
      const rampe = !!h.shooter.reactor?.down
      const garde = state === 'combat' && !rampe ? (melee ? GARDE.monstre + 3 : GARDE.baptise) : 0
      tous.push({ corps: h.c, groupe: s.o.id, garde, tireur: !melee, rampe, vif: !rampe })
    }
    return tous
      .filter(({ corps }) => Math.abs(corps.root.position.y - ici.y) < GARDE.etage || !jeu.levels)
      .sort((a, b) => this.distance(a) - this.distance(b))
  }

  distance({ corps }: Ennemi): number {
    return aPlat(this.j.ici, corps.bones.spine.getWorldPosition(this.point))
  }

  /**
   * Whom he should shoot now. Those of the group `voulu` he goes after himself, and with his last round.
   * `garde`: he has other things to do, and lets all but gunmen come that near.
   */
  menace(voulu?: string, garde = Infinity): Ennemi | undefined {
    const { jeu, temps, compte } = this.j
    const reste = cartouches(jeu)
    return this.ennemis().find(ennemi => {
      const exige = !!voulu && ennemi.groupe === voulu
      const portee = exige ? GARDE.monstre : Math.min(ennemi.tireur ? Infinity : garde, ennemi.garde)
      if (this.distance(ennemi) > portee || !this.voit(ennemi)) return false
      compte.evenement()
      if (reste > (exige || ennemi.vif ? 0 : DERNIER_CHARGEUR))
        return (this.laisses.get(ennemi.corps) ?? 0) < temps
      if (!this.evites.has(ennemi.corps)) compte.chiffres.evites++
      this.evites.add(ennemi.corps)
      return false
    })
  }

  /** Until nobody is left to shoot. Answers whether there was anybody. */
  async seDefendre(voulu?: string, garde?: number): Promise<boolean> {
    const { j } = this
    let ennemi = this.menace(voulu, garde)
    if (!ennemi) return false
    const avant = { coups: j.P.state.shots, vie: j.P.life.hp, groupe: ennemi.groupe }
    let arme = this.choisir(ennemi)
    for (let dernier = j.temps; ennemi; ennemi = this.menace(voulu, garde)) {
      if (!j.jeu.p.munitions[arme] || (arme === 'rifle' && this.distance(ennemi) < PORTEE.pompe))
        arme = this.choisir(ennemi)
      if (await this.affronter(ennemi, arme)) dernier = j.temps
      if (j.temps - dernier > TEMPS.patience) {
        this.laisses.set(ennemi.corps, j.temps + TEMPS.oubli)
        dernier = j.temps
      }
      await j.pas()
    }
    j.mains.tenir()
    const nom = j.jeu.map.items.find(({ id }) => id === avant.groupe)?.name
    const coups = j.P.state.shots - avant.coups
    const sante = `health ${avant.vie | 0} → ${j.P.life.hp | 0}`
    if (coups || j.P.life.hp < avant.vie)
      await j.dire(`fight: ${nom}, ${coups} × ${arme}, ${cartouches(j.jeu)} left, ${sante}`)
    return true
  }

  /** One frame of it; true when a shot left. */
  async affronter(ennemi: Ennemi, arme: WeaponKey): Promise<boolean> {
    const { mains, ici, P } = this.j
    const loin = this.distance(ennemi)
    const point = this.mire(ennemi, arme === 'pistol' && loin < PORTEE.tete)
    if (loin < GARDE.recul && !ennemi.tireur) mains.aller(capVers(point, ici), loin < GARDE.recul / 2)
    else mains.tenir()
    const cap = capVers(ici, point)
    point.x += Math.cos(cap) * this.tremble.cote * loin
    point.z -= Math.sin(cap) * this.tremble.cote * loin
    point.y += this.tremble.haut * loin
    const ecart = this.epauler(point, arme)
    const { dot } = P.state
    // At arm's length they move too fast to be followed: he fires as soon as the dot is on one of them.
    if (loin < GARDE.recul && ecart < Infinity && this.ennemis().some(({ corps }) => corps === dot?.owner?.c))
      return this.tirer()
    const dessus = dot?.owner?.c === ennemi.corps
    const libre = dessus || (!dot?.owner?.h?.ami && (dot?.distance ?? Infinity) > loin - 0.8)
    return libre && ecart < MAIN.assez * (dessus ? 1 + 4 / loin : 1) && this.tirer()
  }

  /** Draws, turns, raises the gun and follows the point; answers how far off it is, once he has aimed a while. */
  epauler(point: Vector3, arme: WeaponKey): number {
    const { mains, ici, P } = this.j
    const { state } = P
    const cap = capVers(ici, point)
    const deCote = Math.abs(angleDelta(state.camYaw, cap))
    if (deCote > (state.mode === 'aim' ? MAIN.baisser : MAIN.lever)) {
      mains.regarder(cap)
      this.viseT = 0
      return Infinity
    }
    if (state.mode === 'holster' || state.want !== arme) mains.touche(TOUCHES[arme])
    else if (state.mode === 'ready') {
      mains.pointer(0, 0)
      mains.clic(2)
    }
    const ecart = mains.viser(point)
    this.viseT = state.draw >= 1 && state.weapon === arme ? this.viseT + PAS : 0
    return this.viseT >= TEMPS.visee ? ecart : Infinity
  }

  async tirer(): Promise<boolean> {
    const { state } = this.j.P
    const avant = state.shots
    await this.j.mains.clic(0)
    if (state.shots === avant) return false
    this.tremble = trembler()
    this.viseT = 0
    return true
  }

  choisir(ennemi?: Ennemi): WeaponKey {
    const { armes, munitions } = this.j.jeu.p
    const loin = ennemi ? this.distance(ennemi) : PORTEE.tete
    const gouts: WeaponKey[] =
      loin > PORTEE.carabine
        ? ['rifle', 'pistol', 'shotgun']
        : loin < PORTEE.pompe || munitions.pistol < munitions.shotgun
          ? ['shotgun', 'pistol', 'rifle']
          : ['pistol', 'shotgun', 'rifle']
    return gouts.find(arme => armes.includes(arme) && munitions[arme] > 0) ?? 'pistol'
  }

  /** The middle of the skull, or of the chest. */
  private mire({ corps: { bones }, rampe }: Ennemi, tete: boolean): Vector3 {
    if (tete || rampe) return bones.head.localToWorld(this.point.set(0, 0.14, 0.01))
    const cou = bones.head.getWorldPosition(this.oeil)
    return bones.spine.getWorldPosition(this.point).lerp(cou, 0.6)
  }

  /** Or has just seen: he doesn't stow his gun each time a door swings between them. */
  private voit(ennemi: Ennemi): boolean {
    const { P, temps } = this.j
    const point = this.mire(ennemi, false)
    if (P.world.vue(P.dada.bones.head.getWorldPosition(this.oeil), point)) this.vus.set(ennemi.corps, temps)
    return temps - (this.vus.get(ennemi.corps) ?? -Infinity) < TEMPS.memoire
  }
}
