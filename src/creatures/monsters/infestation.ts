// The hold that monsters have on one victim: ligaments buried in his arms, neck and chest, the health that they draw
// and the veins that spread from them. Its owner says when an attack is a grab and when the victim breaks free.
import { type Object3D, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import { UP } from '../../shared/space'
import type * as T from '../types'
import type { GrabSource, Grip, GripKind, GripLink, Horde, MonsterRecord, ReleaseReason } from '../types'
import { bestSources, chooseZone, GRAB_SOURCES, grabSources, type Zone } from './grab/anchors'
import { LigamentStubs } from './grab/stubs'
import { Veins } from './grab/veins'
import { rounded } from './recipe'

/** That an attack of each kind also grabs. */
export const GRAB_CHANCE = { swipe: 0.2, bite: 0.35, both: 1 }
/** Seconds until a monster may grab again; health a second. */
const GRAB_COOLDOWN = [3.5, 6] as const
const DRAIN_RATE = [4, 8] as const
const LINKS_PER_ATTACK = { both: 3, swipe: 2, bite: 2, feed: 3 }
const CHEST_ABOVE_SPINE = 0.2
/** Growth of its bridge from which a link holds, and from which it leaves a stub; metres at which it snaps. */
const LINK = { holds: 0.92, stub: 0.25, snaps: 1.2 }
/** Seconds that an anchor stays for its bridge to wither on. */
const LINGER = 1.2
/** m/s with which a monster is thrown back, and for how many seconds. */
const SHOVE = { struggle: 1.6, shot: 0.9, T: 0.35 }

const _at = new Vector3()

export class Infestation implements T.Infestation {
  readonly horde: Pick<Horde, 'list' | 'standing' | 'at'>
  /** Oldest first. */
  readonly grips = new Map<MonsterRecord, Grip>()
  readonly stubs: LigamentStubs
  readonly veins = new Veins()
  victim: Character | null = null
  time = 0
  /** The victim's pulse, 0 to 1; the owner writes it. */
  beat = 0
  last: { id: number; why: ReleaseReason; t: number } | null = null
  private skip: (bone: number) => boolean = () => false
  private readonly trash: { anchor: Object3D; t: number }[] = []
  private n = 0

  constructor({ scene, horde }: { scene: Object3D; horde: Infestation['horde'] }) {
    this.horde = horde
    this.stubs = new LigamentStubs(scene)
  }

  /** `skip` tells the bones that can take no link. */
  install(victim: Character, { skip }: { skip?: (bone: number) => boolean } = {}): void {
    this.victim = victim
    this.skip = skip ?? (() => false)
    this.veins.install(victim)
  }

  get dada(): Character | null {
    return this.victim
  }
  get held(): boolean {
    return this.grips.size > 0
  }
  first(): Grip | null {
    return this.grips.values().next().value ?? null
  }

  /** Health a second. */
  drain(): number {
    let sum = 0
    for (const { links, rate } of this.grips.values()) if (links.some(link => link.in)) sum += rate
    return sum
  }

  // ------------------------------------------------------------------------------------------ seizing

  canGrab(m: MonsterRecord): boolean {
    if (!this.victim || !m.tendrils || this.grips.has(m) || m.busy || m.grabCool > 0) return false
    return m.brain.state !== 'down' && this.horde.standing(m)
  }

  /** `feed`: the victim is dead already. */
  grab(
    m: MonsterRecord,
    { kind = 'both', feed = false }: { kind?: GripKind; feed?: boolean } = {},
  ): Grip | null {
    const { victim } = this
    if (!victim || !this.canGrab(m)) return null
    m.c.root.updateMatrixWorld(true)
    victim.root.updateMatrixWorld(true)
    const chest = victim.bones.spine.getWorldPosition(new Vector3())
    chest.y += CHEST_ABOVE_SPINE
    const used = new Map<string, number>()
    const sources = bestSources(grabSources(m, kind), chest, LINKS_PER_ATTACK[feed ? 'feed' : kind] ?? 2)
    const ends = sources.flatMap(source => {
      const zone = chooseZone(victim, source, used, this.skip)
      return zone ? { source, zone } : []
    })
    if (!ends.length || !m.brain.grab()) return null

    const grip: Grip = { m, links: [], rate: feed ? 0 : between(...DRAIN_RATE), t: 0, kind, feed, used }
    grip.links = ends.map(({ source, zone }) => this.link(grip, source, zone))
    m.busy = 'grab'
    this.grips.set(m, grip)
    return grip
  }

  private link(g: Grip, s: GrabSource, { name, P, anchor, bone }: Zone): GripLink {
    const { tendrils } = g.m
    const { thick, strands } = GRAB_SOURCES[s.kind]
    bone.add(anchor)
    const link: GripLink = {
      g,
      s,
      anchor,
      id: `infiltration:${++this.n}`,
      zone: name,
      e: 0,
      in: false,
      t: 0,
      h: s.key ? tendrils.reach(s.key, anchor, { maxDist: 1.6, count: 3, speed: 2.2 }) : null,
      f: between(1.1, 2.1),
      ph: [between(0, TAU), between(0, TAU), between(0, TAU)],
      spot: this.veins.spot(P),
    }
    const outOfSkin = () =>
      anchor.parent ? _at.copy(anchor.userData.n).transformDirection(anchor.parent.matrixWorld) : _at.copy(UP)
    tendrils.bridge(link.id, s.world, anchor, {
      thickness: thick,
      strands,
      sag: 0.55,
      dirA: () => this.wobble(s.normal(), link, 0),
      dirB: () => this.wobble(outOfSkin(), link, 1),
    })
    return link
  }

  /** Makes an end of the bundle writhe: 0 at the monster, 1 at the victim. */
  private wobble(dir: Vector3, { f, ph }: GripLink, end: 0 | 1): Vector3 {
    const a = this.time * f + ph[end]
    dir.x += 0.9 * Math.sin(a)
    dir.y += 0.9 * Math.sin(1.37 * a + ph[2])
    dir.z += 0.9 * Math.cos(0.83 * a + 1.3 * end)
    return dir
  }

  // ------------------------------------------------------------------------------------------- frames

  /** `monsters`: also runs the monsters' cooldowns and shoves, which only one victim of a page may do. */
  update(step: number, { dead = false, monsters = true }: { dead?: boolean; monsters?: boolean } = {}): void {
    const { trash } = this
    this.time += step
    if (monsters) for (const m of this.horde.list) this.recover(m, step)
    for (const grip of this.grips.values()) this.hold(grip, step, dead)
    this.veins.fade(step)
    for (const waiting of trash) waiting.t -= step
    while (trash.length && trash[0].t <= 0) trash.shift()!.anchor.removeFromParent()
  }

  private recover(m: MonsterRecord, step: number): void {
    const { shove } = m
    if (m.grabCool > 0) m.grabCool -= step
    if (!shove) return
    shove.t -= step
    if (shove.t <= 0 || !this.horde.standing(m)) m.shove = null
    else m.c.root.position.addScaledVector(shove.dir, ((shove.v * shove.t) / SHOVE.T) * step)
  }

  private hold(grip: Grip, step: number, dead: boolean): void {
    const { m, links } = grip
    const { state } = m.brain
    const listed = this.horde.list.includes(m)
    if (!listed || state !== 'grab') {
      this.release(m, !listed ? 'gone' : state === 'down' ? 'down' : 'shot')
      return
    }
    grip.t += step
    for (let i = links.length - 1; i >= 0; i--) {
      const link = links[i]
      link.e = m.tendrils.bridges.get(link.id)?.e ?? 0
      link.in = link.e > LINK.holds || Boolean(link.h?.grabbed)
      if (!dead && lengthOf(link) > LINK.snaps) this.cut(link)
      else if (link.in) {
        link.t += step
        this.veins.spread(link.spot, step)
      }
    }
    if (!links.length) this.release(m, 'snap')
  }

  /** After the victim's pose is final; `refresh` makes the ligaments end exactly on it. */
  late(step: number, refresh = true): void {
    if (refresh) for (const { tendrils } of this.grips.keys()) tendrils.update(0, tendrils.time)
    this.stubs.update(step, this.time, this.victim?.root.position.y)
    this.veins.show(this.beat)
  }

  // --------------------------------------------------------------------------------------- letting go

  /** Breaks one link, and leaves its end in the victim. */
  cut(link: GripLink): void {
    const { g, s, anchor } = link
    this.unlink(link)
    const grown = g.m.tendrils.bridges.get(link.id)?.e ?? link.e
    if (grown > LINK.stub && anchor.parent)
      this.stubs.add(anchor, s.world().sub(anchor.getWorldPosition(_at)), GRAB_SOURCES[s.kind].thick)
    else this.trash.push({ anchor, t: LINGER })
  }

  /** Ends one link without a trace. */
  drop(link: GripLink): void {
    this.unlink(link)
    link.g.m.tendrils.removeBridge(link.id)
    if (link.h) link.h.progress = 0
    link.anchor.removeFromParent()
  }

  private unlink(link: GripLink): void {
    const { links, m } = link.g
    if (links.includes(link)) links.splice(links.indexOf(link), 1)
    m.tendrils.release(link.id)
    m.tendrils.release(link.h)
    link.spot.live = false
  }

  release(m: MonsterRecord, why: ReleaseReason = 'snap'): boolean {
    const grip = this.grips.get(m)
    if (!grip) return false
    while (grip.links.length) this.cut(grip.links[0])
    this.grips.delete(m)
    this.last = { id: m.id, why, t: rounded(this.time, 2) }
    if (m.busy === 'grab') m.busy = null
    m.grabCool = between(...GRAB_COOLDOWN)
    if (why !== 'gone' && why !== 'down') m.brain.letGo(why === 'struggle' ? 1.6 : 1)
    if ((why === 'struggle' || why === 'shot') && this.victim) {
      const dir = this.horde.at(m).sub(this.victim.root.position).setY(0)
      if (dir.lengthSq() > 1e-8) m.shove = { dir: dir.normalize(), v: SHOVE[why], t: SHOVE.T }
    }
    return true
  }

  /** As if nothing had ever held him. */
  clear(): void {
    for (const { m, links } of this.grips.values()) {
      while (links.length) this.drop(links[0])
      if (m.busy === 'grab') m.busy = null
      m.brain.letGo(1)
    }
    this.grips.clear()
    this.stubs.clear()
    for (const { anchor } of this.trash.splice(0)) anchor.removeFromParent()
    this.veins.clear()
    this.late(0, false)
  }

  dispose(): void {
    this.clear()
    this.stubs.dispose()
    this.victim = null
  }

  stats() {
    return {
      grips: [...this.grips.values()].map(({ m, kind, feed, rate, t, links }) => ({
        id: m.id,
        kind,
        feed,
        rate: rounded(rate, 2),
        t: rounded(t, 2),
        links: links.map(linkStats),
      })),
      stubs: this.stubs.list.length,
      last: this.last,
      spots: this.veins.spots
        .filter(({ k }) => k > 0)
        .map(({ r, k, live }) => ({ r: rounded(r, 3), k: rounded(k, 2), live })),
    }
  }
}

const lengthOf = ({ s, anchor }: GripLink) => s.world().distanceTo(anchor.getWorldPosition(_at))

function linkStats(link: GripLink) {
  const { s, zone, anchor, e, h } = link
  return {
    from: s.kind,
    key: s.key ?? null,
    zone,
    bone: anchor.parent?.name ?? null,
    e: rounded(e, 2),
    in: link.in,
    len: rounded(lengthOf(link), 3),
    reach: h && { progress: rounded(h.progress, 2), grabbed: h.grabbed },
    at: anchor
      .getWorldPosition(_at)
      .toArray()
      .map(x => rounded(x, 3)),
  }
}
