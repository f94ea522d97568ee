// Tough monsters: what would kill another only throws them down, a set number of times. When they have used those
// up, somebody whom the map names may step in and finish them.
import { Quaternion, Vector3 } from 'three'
import { bearing } from '../../creatures/monsters/senses'
import { turnTowards } from '../../creatures/people'
import type { MonsterRecord } from '../../creatures/types'
import { translate } from '../etat/langue'
import { montrer } from '../recit/gens'
import { sonEtage } from '../recit/presence'
import type { Finisher, Jeu, MapNpc, Spawner } from '../types'
import { enterrer } from './statut'

/**
 * Seconds: down before it rises, and after a piece that it has hauled in, or it wouldn't get to the next; the finisher's
 * aim, his whole part, and the wait for one who isn't there.
 */
const TOUGH = { rise: 2.8, next: 0.5, aim: 0.7, fin: 1.9, absent: 3 }
/** Strength of his bullet, metres within which it is heard, rad/s at which he turns. */
const COUP_DE_GRACE = { force: 3, bruit: 30, tour: 6 }

const resteDebout = ({ finished, rises = 0, coriace = 0 }: MonsterRecord) => !finished && rises < coriace

export function endurcir(m: MonsterRecord, coriace: number): void {
  const { reactor, blood } = m.shooter
  m.coriace = coriace
  m.rises = 0
  if (blood) blood.undead = coriace > 0
  if (!reactor) return
  const tuer = reactor.kill.bind(reactor)
  reactor.kill = (coup = {}) => {
    if (resteDebout(m) && !m.feint)
      reactor.fall({ point: coup.point, dir: coup.dir, strength: coup.strength ?? 1 })
    else tuer(coup)
  }
}

/** Once a frame for each. */
export function tough(jeu: Jeu, s: Spawner, m: MonsterRecord): void {
  const { reactor } = m.shooter
  if (!reactor || m.feint) return
  const tombe = (reactor.dead || reactor.down) && reactor.state !== 'rise' && reactor.state !== 'turn'
  if (m.heal && reactor.state === 'up') guerir(m)
  m.downT = m.finished || !tombe ? 0 : (m.downT ?? 0) + jeu.dt
  // A leg that is on its way may carry it.
  if (m.reasm?.pick && resteDebout(m) && !jeu.P.horde.reasm.canRise(m))
    m.downT = Math.min(m.downT, TOUGH.rise - TOUGH.next)
  if (m.downT < TOUGH.rise) return
  if (resteDebout(m)) relever(jeu, s, m)
  else if (!s.o.acheve) m.finished = m.done = true
  else if (!jeu.finisher) {
    m.finished = true
    jeu.finisher = { name: s.o.acheve, m, s, t: 0, shot: false }
  }
}

function relever({ P }: Jeu, { o }: Spawner, m: MonsterRecord): void {
  const { blood } = m.shooter
  m.downT = 0
  blood?.reset()
  if (!P.horde.reasm.canRise(m)) {
    // It crawls on with what it has left, and the next blow may kill it.
    m.rises = m.coriace
    if (blood) blood.undead = false
    return
  }
  if (!P.horde.rise(m)) return
  const nom = translate(o.name ?? '').replace(/\s*\([^)]*\)\s*$/, '')
  if (!m.heal) P.note(translate('{nom} se relève !', { nom }))
  m.heal = true
}

function guerir(m: MonsterRecord): void {
  m.heal = false
  m.rises = (m.rises ?? 0) + 1
  m.shooter.clearMarks()
  if (m.shooter.blood) m.shooter.blood.undead = resteDebout(m)
}

// -------------------------------------------------------------------------------------------- the finisher

export function finish(jeu: Jeu, step: number): void {
  const { finisher } = jeu
  const { people } = jeu.P.state
  // A map without people has nobody to wait for.
  if (!finisher || (people && !people.ready)) return
  const { name, m, s } = finisher
  const p = people?.list.find(({ o }) => o.name === name && sonEtage(jeu, o) && jeu.chapitreOk(o))
  finisher.t += step
  if (p) viser(jeu, p, finisher, step)
  if (finisher.t < (p ? TOUGH.fin : TOUGH.absent)) return
  m.done = true
  jeu.finisher = null
  if (!p) return
  p.aimAt = null
  p.forced = !!p.escorte
  enterrer(jeu, s)
}

function viser(jeu: Jeu, p: MapNpc, finisher: Finisher, step: number): void {
  const { m } = finisher
  montrer(p, true)
  p.waiting = false
  p.forced = true
  p.kick = Math.max(0, (p.kick ?? 0) - 4 * step)
  p.aimAt = m.c.bones.spine.getWorldPosition(p.aimAt ?? new Vector3())
  turnTowards(p, bearing(p, p.aimAt), COUP_DE_GRACE.tour * step)
  if (finisher.shot || finisher.t < TOUGH.aim) return
  finisher.shot = true
  tirer(jeu, p, m, p.aimAt)
}

function tirer(jeu: Jeu, p: MapNpc, { c, shooter }: MonsterRecord, cible: Vector3): void {
  const bouche =
    p.long?.root.localToWorld(p.long.muzzle.clone()) ?? p.c.bones.head.getWorldPosition(new Vector3())
  const sens = cible.clone().sub(bouche).normalize()
  p.kick = 1
  jeu.muzzle(bouche)
  jeu.sound.rifle(bouche)
  jeu.son.blessure(cible, COUP_DE_GRACE.force, 'monstre')
  shooter.fireRay(bouche.clone(), sens.clone(), COUP_DE_GRACE.force)
  const dir = sens.applyQuaternion(c.mesh.getWorldQuaternion(new Quaternion()).invert())
  shooter.reactor?.kill({ point: c.mesh.worldToLocal(cible.clone()), dir, strength: 0.6, head: 0.3 })
  jeu.P.horde.noise(bouche, COUP_DE_GRACE.bruit, 'coup de feu')
}
