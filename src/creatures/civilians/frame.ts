// One frame of one human, from top to bottom. A person of the map stays with `People` as long as nothing frightens him.
import { applyPose } from '../../characters/motion/anim'
import { stillPose } from '../people/routines'
import type { CivilianRecord, MapNpc } from '../types'
import { pose } from './body'
import type { Civilians } from './civilians'
import { hurt, letGo } from './harm'
import { isLazy } from './lazy-shooter'
import { crawl, move, recoilIn } from './legs'
import { think, watch } from './mind'
import { corpse } from './turning'

/** Cooldowns and shoves are advanced once a frame, by Dada's infestation. */
const VICTIM_ONLY = { monsters: false }

export function stepHuman(civ: Civilians, h: CivilianRecord, step: number): void {
  h.t += step
  if (h.npc && staysWithPeople(civ, h, h.npc, step)) return
  if (h.on()) live(civ, h, step)
  else {
    h.animT += step
    applyPose(h.c.bones, 'idle', h.animT)
    h.shooter.update(step)
  }
  h.c.jiggle?.update(step)
  h.c.root.updateMatrixWorld()
}

function live(civ: Civilians, h: CivilianRecord, step: number): void {
  const { infest } = h
  const { reactor } = h.shooter
  if (h.state === 'dead') {
    if (reactor && !reactor.dead && !isLazy(h.shooter)) civ.reset(h)
  } else if (reactor?.dead || h.hp <= 0) civ.die(h)
  recoilIn(h)
  infest.update(step, VICTIM_ONLY)
  h.aimT = Math.max(0, h.aimT - step)
  h.screamT = Math.max(0, h.screamT - step)

  if (h.state !== 'dead') {
    if (reactor?.down) {
      letGo(h, 'fall')
      civ.set(h, 'down')
    } else if (h.state === 'down') civ.set(h, 'alert')
    hurt(civ, h, infest.drain() * step, infest.first()?.m ?? null)
  }
  if (h.state === 'dead') {
    corpse(civ, h, step)
    return
  }
  watch(civ, h, step)
  if (h.state === 'down') {
    crawl(civ, h, step)
    return
  }
  think(civ, h, step)
  move(civ, h, step)
  pose(h, step, civ.time)
  h.shooter.update(step)
}

function staysWithPeople(civ: Civilians, h: CivilianRecord, npc: MapNpc, step: number): boolean {
  if (npc.gone) return true
  if (h.hostile && h.state !== 'dead' && !h.shooter.reactor?.down) {
    stepHostile(civ, h, npc)
    return true
  }
  const unhurt = isLazy(h.shooter) && h.state !== 'dead'
  const kept = stillPose(npc)
  // Who is tied up or too hurt to stand can't jump at a noise.
  if (unhurt && (kept === 'attaché' || kept === 'allongé')) {
    civ.set(h, 'idle')
    h.aimT = 0
  }
  if (unhurt && h.state === 'idle' && !h.wary && h.aimT <= 0) {
    npc.external = false
    watch(civ, h, step)
    return true
  }
  if (!npc.external) takeOver(npc)
  return false
}

/** The game moves him and `People` poses him; his wounds come on top of that pose. */
function stepHostile(civ: Civilians, h: CivilianRecord, npc: MapNpc): void {
  npc.external = false
  npc.after ??= step => {
    if (h.hostile && h.state !== 'dead') h.shooter.update(step)
  }
  if (!h.shooter.reactor?.dead && h.hp > 0) recoilIn(h)
  else {
    npc.external = true
    civ.die(h)
  }
}

/** On his feet and at his place, however he leaned or lay. */
function takeOver(npc: MapNpc): void {
  const { position, rotation } = npc.c.root
  npc.external = true
  position.set(npc.x, position.y, npc.z)
  rotation.set(0, npc.yaw, 0)
}
