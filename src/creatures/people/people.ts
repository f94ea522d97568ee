// The people of a built map: builds one for each `npc` item, and every frame lets them live their routines.
// The engine, the game's cultists or the map viewer make it; the civilians' manager borrows whoever is frightened.
import type { Mesh, Object3D } from 'three'
import { buildCharacter } from '../../characters'
import type { ProjectCharacter } from '../../characters/library'
import { applyPose } from '../../characters/motion/anim'
import { loadMixamo } from '../../characters/motion/mixamo'
import type { BuildOptions } from '../../characters/types'
import { preparer, pret } from '../../characters/workshop/atelier'
import { DEGREES } from '../../shared/maths'
import { hashStr, uniform } from '../../shared/random'
import type { MapDocument, MapItem, MapWorld, PushingBody } from '../../world/types'
import { installPallor } from '../../wounds/blood/vitals'
import type { Airlock, Conversation, MapNpc, PositionXZ } from '../types'
import { abandonAirlock } from './airlock'
import { buildStake, discard, shadowed, supplyCrate } from './belongings'
import { arm, dropGun } from './guns'
import { lay } from './lying'
import { ARM_BONES, place, pose } from './poses'
import { routineFor, startPatrol, think } from './routines'
import { npcRng, npcSheet } from './sheet'
import { floorOf, type Site, surveySite } from './site'
import { NPC_WALK } from './steering'
import { chat, greet, groups, listen, quiet, talk } from './talk'

const NPC_CLIPS = ['mx.crouch', 'mx.pickup', 'mx.talk', 'mx.talk_2', 'mx.talk_f', 'mx.wave']
/** Metres behind who is tied to it. */
const STAKE_BEHIND = 0.32
const SUIT_PICTURE = 512
const BUILD: BuildOptions = { detail: 'normal', textureSize: 256 }

/** The project's sheets by id; without them everybody is drawn by chance. */
export type ProjectSheets = ReadonlyMap<string, unknown>

export interface PeopleOptions {
  build?: BuildOptions
  /** Receives those who stand on no floor. */
  parent?: Object3D
  /** Other walkers, to be avoided; the first one is followed. */
  others?: () => readonly PositionXZ[]
  /** As `orderPeople` answers them. */
  sheets?: ProjectSheets
}

/** The workers build a map's people while the page builds the map. In the order in which `load` will ask for them. */
export async function orderPeople({ items }: MapDocument): Promise<ProjectSheets> {
  const sheets = await projectSheets()
  for (const item of items) {
    if (item.type === 'npc') preparer(npcSheet(item, sheets), npcBuild(item, sheets, BUILD)).catch(() => {})
  }
  return sheets
}

export class People implements Site {
  readonly build: BuildOptions
  readonly parent: Object3D
  readonly others: () => readonly PositionXZ[]
  readonly npcs: MapItem[]
  readonly center: PositionXZ
  readonly fences: Site['fences']
  readonly sas: Airlock | null
  readonly spots: PositionXZ[]

  readonly list: MapNpc[] = []
  convs: Conversation[] = []
  /** The project's sheets by id; from the moment they are there, people may be added. */
  persos: ProjectSheets | null = null
  /** Everybody of the map has been added. */
  ready = false
  disposed = false
  time = 0
  /** Guards so far whose weapon the map left open: every second one gets a pistol. */
  posted = 0
  private readonly sheets: ProjectSheets | undefined
  private readonly pushing = new WeakMap<MapNpc, PushingBody>()
  private readonly pushers: PushingBody[] = []

  readonly talk = talk
  readonly quiet = quiet
  readonly greet = greet

  constructor(
    readonly W: MapWorld,
    { build = BUILD, parent = W.group, others = () => [], sheets }: PeopleOptions = {},
  ) {
    this.build = build
    this.parent = parent
    this.others = others
    this.sheets = sheets
    this.npcs = W.map.items.filter(item => item.type === 'npc')
    const site = surveySite(W)
    this.center = site.center
    this.fences = site.fences
    this.sas = site.sas
    this.spots = site.spots
    W.pushers ??= []
    W.pushers.push(() => this.bodies())
  }

  // ------------------------------------------------------------------------------------------ loading

  /** The workers build everybody at once; the page adds one in each turn of the event loop. */
  async load(progress?: (done: number, total: number) => void): Promise<void> {
    this.persos = this.sheets ?? (await projectSheets())
    for (const clip of NPC_CLIPS) loadMixamo(clip).catch(() => {})
    const order = (item: MapItem) => preparer(npcSheet(item, this.persos), this.buildOf(item))
    const builds = this.npcs.map(order)
    for (const [i, item] of this.npcs.entries()) {
      if (!this.disposed) await builds[i].catch(() => null)
      if (this.disposed) return
      try {
        this.add(item)
      } catch (error) {
        console.warn(`personnage « ${item.name || item.id} » ignoré`, error)
      }
      // Who has the same sheet was promised the same build, and it is gone.
      const twin = builds.indexOf(builds[i], i + 1)
      if (twin > 0 && !this.pret(this.npcs[twin])) builds[twin] = order(this.npcs[twin])
      progress?.(i + 1, this.npcs.length)
      await new Promise(resume => setTimeout(resume))
    }
    this.convs = groups(this.list)
    this.ready = true
  }

  async preparer(item: MapItem, { urgent = false } = {}): Promise<unknown> {
    return preparer(npcSheet(item, this.persos), this.buildOf(item), { urgent })
  }

  /** Adding this one wouldn't hold the page up. */
  pret(item: MapItem): boolean {
    return pret(npcSheet(item, this.persos), this.buildOf(item))
  }

  buildOf(item: MapItem): BuildOptions {
    return npcBuild(item, this.persos, this.build)
  }

  add(item: MapItem): MapNpc {
    const npc = this.newNpc(item)
    if (item.pose === 'mort') lay(this, npc)
    if (item.tenue === 'garde armé' || item.tenue === 'baptisé') arm(this, npc)
    if (item.pose === 'porte') giveCrate(npc)
    if (item.pose === 'attaché') this.stake(npc)
    if (npc.routine.kind === 'patrol') startPatrol(this, npc)
    npc.parent.add(npc.c.root)
    this.hideMarker(item.id)
    this.list.push(npc)
    place(this, npc, 0)
    if (npc.dead) dropGun(this, npc)
    return npc
  }

  private newNpc(o: MapItem): MapNpc {
    const c = buildCharacter(npcSheet(o, this.persos), this.buildOf(o))
    shadowed(c.root)
    // Left to his first wound, it would have his skin compiled again in the frame of the shot.
    installPallor(c)
    const R = npcRng(hashStr(o.id) + 1)
    const floor = floorOf(this.W, o)
    const rot = (o.rot ?? 0) * DEGREES
    return {
      o,
      c,
      R,
      floor,
      parent: floor?.group ?? this.parent,
      x: o.x,
      z: o.y,
      yaw: Math.atan2(Math.sin(rot), -Math.cos(rot)),
      speed: uniform(R, ...NPC_WALK.speed),
      animT: 20 * R(),
      gaitT: 4 * R(),
      wait: 4 * R(),
      female: c.spec.body.sex >= 0.5,
      moving: false,
      running: false,
      goal: null,
      stuckT: 0,
      last: { x: o.x, z: o.y },
      routine: routineFor(o, this.sas),
    }
  }

  private stake(npc: MapNpc): void {
    const { stake, ropes } = buildStake()
    const x = npc.x - STAKE_BEHIND * Math.sin(npc.yaw)
    const z = npc.z - STAKE_BEHIND * Math.cos(npc.yaw)
    stake.position.set(x, this.groundAt(x, z, npc), z)
    npc.parent.add(stake)
    Object.assign(npc, { stake, ropes })
  }

  /** The figure that stood in for the person. */
  private hideMarker(id: string): void {
    this.W.group.traverse(object => {
      if (!(object as Mesh).isMesh && object.userData.itemId === id) object.visible = false
    })
  }

  // ------------------------------------------------------------------------------------- for the game

  groundAt(x: number, z: number, npc: MapNpc | null = null): number {
    // Who follows Dada through a house gets onto its stairs.
    if (npc?.floor && npc.routine.kind === 'follow') return this.W.ground(x, z, { floor: npc.floor.id })
    return this.W.walkAt?.(x, z) ?? this.W.heightAt?.(x, z) ?? npc?.floor?.elevation ?? 0
  }

  /** Unties somebody; the post stays. */
  free(npc: MapNpc): void {
    discard(npc.ropes)
    npc.ropes = null
  }

  /** They chat no more; who is left alone falls silent. */
  leaveGroups(leaving: readonly MapNpc[]): void {
    for (const conv of this.convs) {
      const staying = conv.members.filter(member => !leaving.includes(member))
      const members = staying.length > 1 ? staying : []
      for (const member of conv.members) {
        if (members.includes(member)) continue
        member.conv = null
        if (member.talk?.ambient) quiet(member)
      }
      conv.members = members
    }
    this.convs = this.convs.filter(conv => conv.members.length > 0)
  }

  // -------------------------------------------------------------------------------------------- frame

  update(step: number): void {
    this.time += step
    for (const conv of this.convs) chat(conv, step)
    for (const npc of this.list) {
      const { kind } = npc.routine
      if (npc.gone || npc.external || (kind !== 'sas' && kind !== 'wander')) abandonAirlock(this.sas, npc)
      if (npc.dead) this.layOut(npc)
      else if (npc.gone) continue
      else if (npc.external) this.taken(npc)
      else this.live(npc, step)
    }
  }

  private layOut(npc: MapNpc): void {
    if (npc.laid) return
    npc.laid = true
    place(this, npc, 0)
    pose(this, npc, 0)
  }

  private live(npc: MapNpc, step: number): void {
    if (npc.ext) handedBack(npc)
    if (npc.talk) listen(npc, step)
    else think(this, npc, step)
    place(this, npc, step)
    pose(this, npc, step)
  }

  /** The civilians' manager moves the body: the record follows it, and what he held falls. */
  private taken(npc: MapNpc): void {
    const { root } = npc.c
    if (!npc.ext && npc.routine.kind === 'still')
      npc.post ??= { x: npc.x, z: npc.z, yaw: npc.talk?.yaw0 ?? npc.yaw }
    if (npc.talk?.ambient) npc.talk = null
    npc.x = root.position.x
    npc.z = root.position.z
    npc.yaw = root.rotation.y
    npc.moving = npc.running = false
    if (npc.ext) return
    npc.ext = true
    if (npc.crate) {
      const { x, z } = root.localToWorld(npc.crate.position.clone())
      npc.parent.add(npc.crate)
      npc.crate.position.set(x, this.groundAt(x, z, npc) + 0.15, z)
      npc.crate.rotation.set(0, npc.yaw, 0)
    }
    if (npc.rig) dropGun(this, npc)
  }

  /** Those whom flaps and rags give way to. */
  private bodies(): PushingBody[] {
    this.pushers.length = 0
    for (const npc of this.list) {
      if (npc.gone) continue
      const body = this.pushing.get(npc) ?? { x: 0, z: 0 }
      const speed = npc.moving ? npc.speed : 0
      body.x = npc.x
      body.z = npc.z
      body.vx = speed * Math.sin(npc.yaw)
      body.vz = speed * Math.cos(npc.yaw)
      this.pushing.set(npc, body)
      this.pushers.push(body)
    }
    return this.pushers
  }

  dispose(): void {
    this.disposed = true
    for (const { c, gun, pool, stake, crate, blade, holster } of this.list.splice(0)) {
      for (const thing of [gun, pool, stake, crate, blade, holster]) discard(thing)
      c.root.removeFromParent()
      c.dispose()
    }
    this.convs = []
  }
}

/**
 * Enemies are meant to be shot: their insides are worked out with their bodies. A suit bears a number, which takes
 * a finer picture to be read.
 */
function npcBuild(item: MapItem, sheets: ProjectSheets | null, build: BuildOptions): BuildOptions {
  const suit = npcSheet(item, sheets).outfit.top.style === 'hazmat'
  const own = suit ? { ...build, textureSize: SUIT_PICTURE } : build
  return item.behavior === 'hostile' ? { ...own, interieur: true } : own
}

async function projectSheets(): Promise<ProjectSheets> {
  try {
    const reply = await fetch('./api/personnages', { cache: 'no-store' })
    const characters: ProjectCharacter[] = reply.ok ? await reply.json() : []
    return new Map(characters.map(({ spec }) => [spec.id, spec]))
  } catch {
    return new Map()
  }
}

function giveCrate(npc: MapNpc): void {
  const { root, bones } = npc.c
  npc.crate = supplyCrate()
  root.add(npc.crate)
  applyPose(bones, 'rest', 0)
  npc.armRest = ARM_BONES.map(name => bones[name].quaternion.clone())
}

/** The fright is over: a pause, and back to work. */
function handedBack(npc: MapNpc): void {
  npc.ext = false
  npc.goal = null
  npc.wait = 1 + 2 * npc.R()
  if (!npc.crate) return
  npc.c.root.add(npc.crate)
  npc.crate.rotation.set(0, 0, 0)
}
