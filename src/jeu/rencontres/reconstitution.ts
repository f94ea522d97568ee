// A monster of the map doesn't stay dead. It lies for a while, jolts, moors itself to the ground, sews its wounds shut
// from the top down, and gets up; two or three times.
import { Vector3 } from 'three'
import { randomSeed } from '../../creatures/monsters/recipe'
import { groundDistance } from '../../creatures/monsters/senses'
import type { MonsterRecord, Tendrils } from '../../creatures/types'
import { between, pick } from '../../shared/random'
import type { HitReactor } from '../../wounds/types'
import { translate } from '../etat/langue'
import type * as T from '../types'
import { amarrer, plaies, recoudre, STITCH } from './reconstitution-points'

/** Seconds, unless they are counts. */
const REVIVAL = {
  vies: [2, 3],
  /** Lying still; the shortest stitching, and the longest. */
  gisant: [4, 7],
  reprise: 3.2,
  max: 22,
  /** Between two stitchings, each of which takes a seventh of the wounds. */
  trou: 0.55,
  plaies: 7,
  /** More time for one that hauls a limb in, and for each new hole. */
  ramasse: 9,
  tir: 0.6,
  spasme: [0.25, 0.65],
  note: 25,
} as const
/** New holes that count in one frame: a volley is no more than three bullets. */
const TROUS_PAR_IMAGE = 3
const RELEVE = { craque: 0.45, max: 8 }
/** Metres within which Dada is told. */
const TEMOIN = { distance: 22, hauteur: 3 }

const trousDe = ({ shooter }: MonsterRecord) => shooter.damage?.holes ?? []

/** The ligaments of a dead body hang. */
export function amollir(tendrils: Tendrils): void {
  tendrils.mou = true
  animer(tendrils, 1, 1)
  for (const reach of tendrils.reaches.values()) tendrils.release(reach)
}

/** A dead body with nothing left to stand on lives again, and will crawl. */
export function ramper({ shooter: { reactor, limbs, damage, blood }, tendrils }: MonsterRecord): void {
  if (!reactor) return
  blood?.reset()
  limbs?.rise(damage)
  Object.assign(reactor, { killQ: null, vigor: 1, state: 'fall' })
  reactor.corpse?.wake()
  tendrils.agitation = 1.6
}

function animer(tendrils: Tendrils, agitation: number, pousse: number): void {
  tendrils.agitation = agitation
  for (const stump of tendrils.stumps) stump.growTo = pousse
}

export class MonsterRevival implements T.MonsterRevival {
  private time = 0
  private noteT = -Infinity
  private n = 0

  constructor(private readonly jeu: T.Jeu) {}

  armer(m: MonsterRecord, seed = randomSeed()): void {
    m.vies = REVIVAL.vies[(seed >>> 0) % REVIVAL.vies.length]
  }

  update(step: number): void {
    const { horde } = this.jeu.P
    this.time += step
    if (horde.immortal) return
    for (const m of horde.list) {
      const { reactor } = m.shooter
      if (!reactor || m.gone) continue
      if (m.recon) this.etape(m, m.recon, reactor, step)
      else if (m.vies && reactor.dead && !m.feint && m.coriace === undefined) this.tombe(m)
    }
  }

  private tombe(m: MonsterRecord): void {
    this.jeu.P.horde.reasm.endPick(m)
    m.recon = {
      etat: 'gisant',
      t: 0,
      duree: between(...REVIVAL.gisant),
      trous: trousDe(m).length,
      spasme: 0.15,
      prochain: 0.4,
      points: [],
      retard: 0,
      amarres: [],
      craque: false,
    }
    amollir(m.tendrils)
  }

  private etape(m: MonsterRecord, r: T.Revival, reactor: HitReactor, step: number): void {
    r.t += step
    if (r.etat === 'releve') this.stepReleve(m, r, reactor)
    else if (!reactor.dead) this.fin(m, r)
    else if (r.etat === 'reprise') this.stepReprise(m, r, step)
    else if (r.t >= r.duree) this.reprise(m, r)
  }

  // ---------------------------------------------------------------------------------------- stitching

  private reprise(m: MonsterRecord, r: T.Revival): void {
    Object.assign(r, { etat: 'reprise', t: 0, trous: trousDe(m).length })
    m.reprise = true
    m.tendrils.mou = false
    animer(m.tendrils, 2.6, 1.7)
    r.amarres = amarrer(m, () => `amarre${++this.n}`)
    for (let i = 0; i < 3; i++) secousse(m, 1.6)
    this.son('reveil', m)
    if (this.time - this.noteT <= REVIVAL.note || !this.proche(m)) return
    this.noteT = this.time
    this.jeu.P.note(translate('Il se reconstitue !'))
  }

  private stepReprise(m: MonsterRecord, r: T.Revival, step: number): void {
    const nouveaux = trousDe(m).length - r.trous
    if (nouveaux > 0) r.retard += REVIVAL.tir * Math.min(TROUS_PAR_IMAGE, nouveaux)
    r.spasme -= step
    if (r.spasme <= 0) {
      r.spasme = between(...REVIVAL.spasme)
      secousse(m, between(0.8, 1.6))
      if (Math.random() < 0.45) this.son('os', m)
    }
    this.serrer(m, r)
    // Counted after the closing, so that a shot in the next frame isn't taken for one of those closed.
    r.trous = trousDe(m).length
    if (r.t >= r.prochain) this.piquer(m, r)

    const blesse = r.trous > 0 || r.points.length > 0
    const ramasse = !!m.reasm?.pick && r.t < REVIVAL.reprise + REVIVAL.ramasse + r.retard
    if (r.t >= REVIVAL.reprise + r.retard && (r.t >= REVIVAL.max || (!blesse && !ramasse))) this.lever(m, r)
  }

  /** Lays stitches over the highest wounds that have none. */
  private piquer(m: MonsterRecord, r: T.Revival): void {
    r.prochain = r.t + REVIVAL.trou
    const ouvertes = plaies(trousDe(m).filter(trou => !r.points.some(({ trous }) => trous.includes(trou))))
    if (!ouvertes.length) return
    const trous = ouvertes.slice(0, Math.ceil(ouvertes.length / REVIVAL.plaies)).flat()
    const ids = recoudre(m, trous, () => `recoud${++this.n}`)
    r.points.push({ at: r.t, trous, ids, ferme: false })
  }

  /** Stitches that have been drawn tight close their holes, and wither. */
  private serrer(m: MonsterRecord, r: T.Revival): void {
    for (const point of r.points) {
      if (point.ferme || r.t - point.at < STITCH.ferme) continue
      point.ferme = true
      m.shooter.closeHoles(point.trous)
      this.son('chair', m)
    }
    while (r.points.length && r.t - r.points[0].at >= STITCH.lache)
      for (const id of r.points.shift()!.ids) m.tendrils.release(id)
  }

  // ------------------------------------------------------------------------------------------- rising

  private lever(m: MonsterRecord, r: T.Revival): void {
    const { horde } = this.jeu.P
    const { blood, interior } = m.shooter
    delier(m, r)
    horde.reasm.endPick(m)
    blood?.reset()
    if (!trousDe(m).length) for (const organe of interior) organe.reset?.()
    animer(m.tendrils, m.tendrils.agitation, 1)
    m.vies = (m.vies ?? 1) - 1
    r.etat = 'releve'
    r.t = 0
    if (horde.reasm.canRise(m) && horde.rise(m)) this.son('os', m)
    else ramper(m)
  }

  private stepReleve(m: MonsterRecord, r: T.Revival, { state, dead, riseK }: HitReactor): void {
    if (state === 'rise' && !r.craque && riseK.x > RELEVE.craque) {
      r.craque = true
      this.son('os', m)
    }
    if (dead || state === 'up' || state === 'crawl' || r.t > RELEVE.max) this.fin(m, r)
  }

  private fin(m: MonsterRecord, r: T.Revival): void {
    delier(m, r)
    if (!m.shooter.reactor?.dead) Object.assign(m.tendrils, { agitation: 1, mou: false })
    m.recon = null
  }

  private proche({ c }: MonsterRecord): boolean {
    const [lui, dada] = [c.root.position, this.jeu.P.dada.root.position]
    return groundDistance(lui, dada) < TEMOIN.distance && Math.abs(lui.y - dada.y) < TEMOIN.hauteur
  }

  private son(sorte: 'chair' | 'os' | 'reveil', { c }: MonsterRecord): void {
    this.jeu.son.reconstitution(sorte, c.bones.hips.getWorldPosition(new Vector3()))
  }
}

function delier(m: MonsterRecord, r: T.Revival): void {
  for (const id of [...r.amarres, ...r.points.flatMap(({ ids }) => ids)]) m.tendrils.release(id)
  r.amarres = []
  r.points = []
  m.reprise = false
}

function secousse({ shooter }: MonsterRecord, strength: number): void {
  const corps = shooter.reactor?.corpse
  if (!corps?.x.length) return
  const dir = new Vector3(between(-0.5, 0.5), 1.6, between(-0.5, 0.5)).normalize()
  corps.kick({ point: pick(Math.random, corps.x).clone(), dir, strength })
}
