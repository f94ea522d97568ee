// `__player`: through it the game session, the loading screen, the controllers and the creatures reach the engine.

import { Vector3 } from 'three'
import { LONG } from '../armes/aim'
import { GRAB, SLING } from '../armes/sling'
import { roundTo } from '../shared/maths'
import { GRIP, REACH, SUPPORT } from './gear/weapons'
import { talkFrame } from './loop'
import { CAM } from './player/cameras'
import { warmUp } from './render/warm-up'
import { addLongGun, placePistol, supportHand } from './start'
import type { CastHit, DotReport, Engine, PlayerApi } from './types'

/**
 * Coordinates are rounded to four decimals; no dot gives null.
 */
function dotReport(dot: CastHit | null): DotReport | null {
  return dot && { kind: dot.kind, point: dot.point.toArray().map(x => roundTo(x, 4)) }
}

/**
 * Values that may be replaced while the game runs are read through getters at each access; plain
 * fields are references taken once, here. The object becomes global at the end, when it is
 * complete.
 */
export function publish(engine: Engine): void {
  const { state, vp, horde, civ, targets, life, moves, shooter, focus } = engine
  const { controls, arms, range, panels, weapons } = engine
  const api: PlayerApi = {
    get dada() {
      return state.dada
    },
    get world() {
      return engine.world
    },
    note: text => panels.addNote(text),
    get target() {
      return state.target
    },
    get monsters() {
      return horde.list
    },
    horde,
    targets,
    spawnMonster: seed => range.spawnMonster(seed),
    get humans() {
      return civ.list
    },
    civ,
    spawnHuman: seed => range.spawnHuman(seed),
    clearHumans: () => range.clearHumans(),
    setContamination: on => range.setContamination(on),
    get health(): number {
      return life.hp
    },
    set health(value: unknown) {
      life.set(value)
    },
    grab: (monster, kind) => life.grab(monster, kind),
    hurt: amount => life.hurt(amount),
    life,
    clearMonsters: () => range.clearMonsters(),
    setImmortal: on => range.setImmortal(on),
    showTarget: on => range.showTarget(on),
    shooter,
    state,
    vp,
    CAM,
    focus,
    sound: engine.sound,
    setMode: mode => controls.setMode(mode),
    setRetro: on => panels.setRetro(on),
    LONG,
    SLING,
    GRAB,
    REACH,
    moves,
    warmUp: compile => warmUp(engine, compile),
    get torch() {
      return state.torch
    },
    aimAt: (x, y, z) => {
      state.forced = new Vector3(x, y, z)
    },
    fire: () => {
      // A last shot at minus infinity makes any wait since then long enough, and the cycle is
      // reset too; both have to come before the trigger is pulled.
      state.lastShot = Number.NEGATIVE_INFINITY
      arms.resetCycle()
      return arms.pullTrigger()
    },
    weapon: slot => controls.selectSlot(slot),
    arms: () => ({
      weapon: state.weapon,
      want: state.want,
      draw: roundTo(state.draw, 3),
      sh: roundTo(state.sh, 3),
      pump: roundTo(state.pumpK, 3),
      mode: state.mode,
    }),
    dot: () => dotReport(state.dot),
    view: (pos, look = [0, 1, 0]) => {
      // Without a position the fixed view ends. The arrays are copied into vectors, so the caller
      // may reuse them.
      state.view = pos ? { pos: new Vector3().fromArray(pos), look: new Vector3().fromArray(look) } : null
    },
    talkFrame: step => talkFrame(engine, step),
    spawn: seed => range.newTarget(seed),
    distance: metres => range.setDistance(metres),
    // Changes the shared GRIP and SUPPORT in place and keeps what isn't given, as Object.assign
    // ignores undefined. The pistol and the left hand are placed afterwards, so that they take up
    // the new numbers. With no rig, the curl answered is 0 for both hands.
    tune: ({ grip, support, curl } = {}) => {
      const { rig } = state
      Object.assign(GRIP, grip)
      Object.assign(SUPPORT, support)
      if (state.pistol) placePistol(engine)
      if (rig) {
        rig.left = supportHand()
        Object.assign(rig.curl, curl)
      }
      return { GRIP, SUPPORT, curl: rig?.curl ?? { R: 0, L: 0 } }
    },
    tuneLong: (key = 'shotgun', { grip, support } = {}) => {
      const row = weapons[key]
      // The row needs a grip and a support of its own, since Object.assign throws on an undefined
      // target. The hands are then computed again and stored under the key, or the state would
      // keep the old ones.
      Object.assign(row.grip!, grip)
      Object.assign(row.support!, support)
      state.hands[key] = arms.longGunHands(key)
      return { grip: row.grip, support: row.support }
    },
    addLongGun: (key, row) => addLongGun(engine, key, row),
    WEAPONS: weapons,
  }
  globalThis.__player = api
}
