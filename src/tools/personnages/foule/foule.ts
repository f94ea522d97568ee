// The character editor's crowd: seeded passers-by who walk, talk, wave and collide around the edited person.
import { Group, type Object3D } from 'three'
import { buildCharacter } from '../../../characters'
import { randomSpec } from '../../../characters/random-spec'
import type { BuildOptions, Character } from '../../../characters/types'
import { clamp, saturate } from '../../../shared/maths'
import { lcg } from '../../../shared/random'
import { contacts } from './contacts'
import { eviter, viser } from './evitement'
import { corpsDe, jouer, montrer, tenirTelephone } from './figure'
import { boites, distance, portails, volumes } from './lieu'
import { avancer } from './marche'
import { converser } from './paroles'
import { garderUnTexteur, passant, placerDebout, placerMarcheur } from './placement'
import { saluts } from './saluts'
import type { CrowdAgent, Foule } from './types'

/** Seconds to appear or to vanish. */
const APPARITION = 0.6

/**
 * Spreads neighbouring numbers far apart over 32 bits. The shift makes the result unsigned, so the
 * remainder taken in figure can't be negative.
 */
const brasser = (n: number) => Math.imul(n, 2654435761) >>> 0

/**
 * Holds the state that the folder's functions work on: they get the crowd itself and change its
 * agents, groups and tables in place. spawn fills it, update moves it on by one frame, and clear
 * empties it for the next spawn.
 */
export class Crowd implements Foule {
  readonly group = new Group()
  agents: CrowdAgent[] = []
  /** Built beforehand and hidden: who leaves comes back as one of these. */
  spares: Character[] = []
  groups: Foule['groups'] = []
  boxes: Foule['boxes'] = []
  obstacles: ReturnType<typeof volumes> = []
  portals = portails()
  t = 0
  events: Foule['events'] = []
  seed = 1
  rng = lcg(0)
  opts: BuildOptions = {}
  nextSpec = 0
  lastWave = 0
  waveClock = 0
  met: Foule['met'] = new Map()
  pairs: Foule['pairs'] = new Map()
  pairCool: Foule['pairCool'] = new Map()

  constructor(scene: Object3D) {
    scene.add(this.group)
  }

  /** Returns the triangles of the `count` passers-by. */
  spawn(count = 20, seed = 1, { detail = 'ps1', textureSize = 256 }: BuildOptions = {}): number {
    this.clear()
    this.seed = seed
    // One generator serves the whole crowd, so the order of the calls below is part of what a seed
    // means.
    this.rng = lcg(brasser(seed))
    // Seed 7 takes its looks from 7000 on, 25 of them for twenty people and five spares.
    this.nextSpec = seed * 1000
    this.opts = { detail, textureSize }
    this.boxes = boites()
    this.obstacles = volumes()
    this.group.add(...this.obstacles)

    this.agents = Array.from({ length: count }, (_, i) => passant(i, this.figure(), this.rng))
    this.spares = Array.from({ length: Math.max(3, Math.round(0.25 * count)) }, () => this.figure())
    for (const { root } of this.spares) root.visible = false
    placerDebout(this, this.agents.slice(0, Math.round(0.3 * count)))
    // Includes those who found no place to stand, because placerSeul leaves them walking.
    for (const a of this.agents) if (a.state === 'walk') placerMarcheur(this, a, 'en route')
    garderUnTexteur(this, true)
    return this.agents.reduce((somme, { c }) => somme + c.stats.triangles, 0)
  }

  update(duree: number): void {
    const { agents } = this
    if (!agents.length) return
    // After a long pause, say 5 s, the crowd moves on by 0.1 s only, and a negative duration
    // counts as none.
    const step = clamp(duree, 0, 0.1)
    const demiSeconde = Math.floor(this.t * 2)
    this.t += step
    for (const a of agents) {
      a.cool = Math.max(0, a.cool - step)
      viser(this, a)
    }
    // All aim and steer before the first one moves, so each reads the others where the last frame
    // left them.
    for (const a of agents) eviter(this, a)
    for (const a of agents) {
      avancer(this, a, step)
      this.estomper(a, step)
    }
    contacts(this)
    if (this.events.length > 300) this.events = this.events.slice(-200)
    for (const groupe of this.groups) converser(this, groupe)
    saluts(this, step)
    // True when a half second has gone by: from 0.49 to 0.52 the floor goes from 0 to 1.
    if (Math.floor(this.t * 2) > demiSeconde) garderUnTexteur(this, false)
    // Last, so that the bodies show the positions and states with which the frame ends.
    for (const a of agents) montrer(a, step, this.t)
  }

  clear(): void {
    for (const a of this.agents) tenirTelephone(a, false)
    for (const figure of [...this.agents.map(a => a.c), ...this.spares]) figure.dispose()
    for (const { geometry, material } of this.obstacles) {
      geometry.dispose()
      material.dispose()
    }
    this.group.clear()
    Object.assign(this, { agents: [], spares: [], groups: [], boxes: [], obstacles: [], events: [] })
    // The tables hold times on this clock, so they have to be emptied when it goes back to 0.
    this.t = this.lastWave = this.waveClock = 0
    for (const table of [this.met, this.pairs, this.pairCool]) table.clear()
  }

  private figure(): Character {
    const n = this.nextSpec++
    const spec = randomSpec(n)
    if (brasser(n) % 100 < 6) spec.outfit.mask.type = 'cult'
    const figure = buildCharacter(spec, this.opts)
    figure.mesh.material.transparent = true
    this.group.add(figure.root)
    return figure
  }

  private estomper(a: CrowdAgent, step: number): void {
    a.fade = saturate(a.fade + (a.fadeDir * step) / APPARITION)
    if (a.fadeDir < 0 && a.fade === 0) this.revenir(a)
    else if (a.fadeDir > 0 && a.fade === 1) a.fadeDir = 0
  }

  /** He comes back as somebody else, by the portal that has the most room. */
  private revenir(a: CrowdAgent): void {
    const { spares, rng } = this
    if (spares.length) {
      // The phone hangs on the old body's hand and would go into the spares with it.
      tenirTelephone(a, false)
      a.c.root.visible = false
      // Drawn before his old body joins the spares, so he can't get that one back, and the number
      // of spares stays the same.
      const rang = Math.floor(rng() * spares.length)
      spares.push(a.c)
      Object.assign(a, corpsDe(spares.splice(rang, 1)[0]))
      jouer(a, 'walk', 0)
    }
    const autres = this.agents.filter(b => b !== a)
    // Room is the distance to the nearest other, at most 99, which also serves when he is alone.
    // Up to half a metre of chance varies the choice between similar portals.
    const place = this.portals.map(p => Math.min(99, ...autres.map(b => distance(p, b))) + 0.5 * rng())
    Object.assign(a, { fade: 0, fadeDir: 1, waveT: -1, waveDue: null, waveCool: 0, look: null, lookW: 0 })
    Object.assign(a, { talkName: null, cool: 0, shove: null, deflT: 0 })
    placerMarcheur(this, a, place.indexOf(Math.max(...place)))
    this.events.push({ t: this.t, ev: 'respawn', who: a.i })
  }
}
