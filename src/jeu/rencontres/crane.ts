// The last fight. Bullets don't reach Crane; the Heart behind which he stands opens now and then, and takes one hit
// each time. Three hits turn him into a monster, three more end it. While it is shut it lashes out.
import type { Vector3 } from 'three'
import { randomSeed } from '../../creatures/monsters/recipe'
import { bearing, groundDistance } from '../../creatures/monsters/senses'
import type { MonsterRecord } from '../../creatures/types'
import { clamp, saturate } from '../../shared/maths'
import { between } from '../../shared/random'
import { passingThings } from '../../world/scene/passing'
import type { MapItem } from '../../world/types'
import { translate } from '../etat/langue'
import { montrer } from '../recit/gens'
import { fait, sonEtage } from '../recit/presence'
import type * as T from '../types'
import { estMonstre, estMort } from './apparitions-groupes'
import { Heart, LASH_TUNING, Lash } from './crane-coeur'
import { cocons, eclore, entreeDeCrane, ficheMonstre, retourDeCrane } from './crane-corps'
import { type Boss, Garde } from './crane-garde'
import { centreDuCoeur, enterrer, HAUTEUR_DU_COEUR } from './statut'

/**
 * Metres from the core within which a shot counts; seconds of a cycle by phase, open, and moving. `pause` comes on top
 * of the first cycle of phase 2: without it the Heart would open while Crane and the two from the cocoons still rise.
 */
const HEART_TUNING = { r: 0.85, every: [12, 11], open: 3.6, swing: 0.6, hits: 3, pause: 10 }
/** How far open it must be to be hurt. */
const VULNERABLE = 0.55
const AFFOLES: ReadonlySet<string> = new Set(['alert', 'flee', 'cornered'])

export class CraneFight implements T.CraneFight {
  readonly center: Vector3
  readonly core: Vector3
  readonly heart: Heart
  /** 0 until Crane stands at the Heart. */
  phase: 0 | 1 | 2 = 0
  hits = 0
  done = false
  lashes: Lash[] = []
  private t = 0
  /** Seconds left of the Heart's cycle, and until it may lash. */
  private heartT = 4
  private lashT = 2.5
  /** Openings so far, the one in which it was last hit, and how far its cycle would have it open. */
  private ouverture = 0
  private touche = -1
  private kCycle = 0
  private couvee: { cocon: MapItem; graine: number }[] = []
  /** It may have been with him before his first words. */
  private readonly garde: Garde
  /** What the roots give back of him, until it has first gone down. */
  private debout: MonsterRecord | null = null

  constructor(
    private readonly jeu: T.Jeu,
    private readonly s: Boss,
  ) {
    this.center = centreDuCoeur(jeu, s.o)
    this.core = this.center.clone().setY(this.center.y + HAUTEUR_DU_COEUR)
    this.heart = new Heart(jeu.W, this.core)
    this.garde = s.garde ?? new Garde(jeu, this.center.y)
    this.start().catch(error => console.error('Crane', error))
  }

  /** Crane, until the roots take him. */
  get human(): T.MapNpc | null {
    return this.garde.lui
  }

  private async start(): Promise<void> {
    const { jeu, s, center, garde } = this
    // Without him there is still the Heart to be shot, and a way on.
    garde.lui = await (s.entree ?? entreeDeCrane(jeu, s.o, center)).catch(error => {
      console.error('Crane', error)
      return null
    })
    this.phase = 1
    jeu.P.note(translate("Crane : « Le Cœur m'a choisi, shérif. Tu ne peux rien contre lui. »"))
    this.couvee = cocons(jeu, s.o, center).map(cocon => ({ cocon, graine: randomSeed() }))
    const recettes = [ficheMonstre(jeu, s.o), ...this.couvee.map(({ graine }) => graine)]
    await Promise.all(recettes.map(recette => jeu.P.horde.prepare(recette, { garder: true })))
  }

  update(step: number): void {
    if (!this.phase) {
      this.garde.update()
      return
    }
    this.t += step
    this.battre(step)
    if (this.done) return
    if (this.human) this.human.yaw = bearing(this.human, this.jeu.P.dada.root.position)
    this.compterLesTirs()
    if (this.done) return
    this.fouetter(step)
    if (this.debout?.state === 'down') this.tomber()
  }

  /** Now bullets reach him: nobody should take that for the way to end it. */
  private tomber(): void {
    this.debout = null
    this.jeu.P.note(translate('Crane tombe. Le Cœur le protège encore : il le relève.'))
  }

  private battre(step: number): void {
    const { every, open, swing } = HEART_TUNING
    const cycle = every[this.phase - 1]
    this.heartT -= step
    const a = cycle - this.heartT
    if (this.heartT <= 0) this.heartT = cycle
    const k = saturate(Math.min(a, open + 2 * swing - a) / swing)
    if (k > 0 && !this.kCycle) this.ouverture++
    this.kCycle = k
    const voulue = this.done ? 1 : this.touche === this.ouverture ? 0 : k
    const vue = this.heart.k + clamp(voulue - this.heart.k, -step / swing, step / swing)
    this.heart.pose(vue, Math.max(0, Math.sin(0.6 * Math.PI * this.t)) ** 6)
  }

  // -------------------------------------------------------------------------------------------- shots

  private compterLesTirs(): void {
    const { garde, core } = this
    if (!garde.tire()) return
    const ouvert = this.heart.k > VULNERABLE && this.touche !== this.ouverture
    if (ouvert && garde.coup.end.distanceTo(core) <= HEART_TUNING.r) this.hurtHeart()
    else garde.ward()
  }

  private hurtHeart(): void {
    const { P } = this.jeu
    this.jeu.muzzle(this.core)
    this.touche = this.ouverture
    P.horde.noise(this.core, 40, 'cri')
    this.hits = (this.hits + 1) % HEART_TUNING.hits
    if (this.hits)
      P.note(this.phase === 1 ? translate('Le Cœur hurle. Crane titube.') : translate('Le Cœur se tord.'))
    else if (this.phase === 1) this.toPhase2()
    else this.end()
  }

  // ------------------------------------------------------------------------------------------- lashes

  private fouetter(step: number): void {
    const { P, W } = this.jeu
    const dada = P.dada.root.position
    this.lashT -= step
    if (this.lashT <= 0 && !this.kCycle && this.aPortee(dada)) {
      const [tot, tard] = LASH_TUNING.every[this.phase - 1]
      this.lashT = between(tot, tard)
      const lash = new Lash(this.center, dada.clone().setY(dada.y + 1.1))
      passingThings(W).add(lash.mesh)
      this.lashes.push(lash)
    }
    for (const lash of this.lashes) {
      lash.update(step, this.t)
      if (lash.tested || !lash.frappe) continue
      lash.tested = true
      if (groundDistance(dada, lash.cible) <= LASH_TUNING.hit && !P.moves.act) P.life.hurt(LASH_TUNING.damage)
    }
    if (this.lashes[0]?.fini) this.lashes.shift()!.dispose()
  }

  private aPortee(dada: Vector3): boolean {
    const { jeu, center, s } = this
    if (jeu.P.life.dead || !sonEtage(jeu, s.o) || groundDistance(dada, center) > LASH_TUNING.reach)
      return false
    return jeu.W.obstacles.cast(center.x, center.z, dada.x, dada.z, s.o.floor || '*') >= 1
  }

  // ------------------------------------------------------------------------------------------- phases

  private toPhase2(): void {
    const { jeu, s, center } = this
    this.phase = 2
    // It opens when a cycle begins, which is when one cycle's seconds are left.
    this.heartT = 2 * HEART_TUNING.every[1] + HEART_TUNING.pause
    jeu.P.note(translate("Crane hurle. Les racines l'enlacent, le tirent dans le cratère… et le rendent."))
    if (this.human) montrer(this.human, false)
    this.garde.lui = null
    this.debout = retourDeCrane(jeu, s, center)
    jeu.P.horde.immortal = true
    for (const { cocon, graine } of this.couvee) eclore(jeu, s, cocon, graine, center)
  }

  private end(): void {
    const { jeu, s } = this
    const { horde, civ } = jeu.P
    jeu.p.faits[fait(jeu, `boss:${s.o.id}`)] = true
    enterrer(jeu, s)
    horde.immortal = false
    for (const m of s.mons.filter(estMonstre)) {
      if (!estMort(m)) m.shooter.reactor?.kill({ strength: 0.4, head: 0.5 })
      m.done = true
    }
    for (const lash of this.lashes.splice(0)) lash.dispose()
    jeu.P.note(translate("Crane s'effondre. Le Cœur est à nu, il bat à vide : les charges de C4."))
    // The captives can be talked to again.
    for (const h of civ.list) {
      if (!h.npc || h.hostile || !AFFOLES.has(h.state)) continue
      civ.set(h, 'idle')
      Object.assign(h, { wary: false, spotted: false, aimT: 0 })
    }
    this.done = true
  }
}
