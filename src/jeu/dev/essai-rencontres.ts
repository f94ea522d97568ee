// A session for the encounters' tests: the stand-in engine, with a real horde, real people and a real body for Dada,
// stepped by hand. The camera looks from behind him along +z. Needs a document.
import { Vector3 } from 'three'
import { essaiCivils, SMALL_BUILD } from '../../creatures/dev/essai-civils'
import { People } from '../../creatures/people'
import type { MapItem } from '../../world/types'
import { stepCharges } from '../rencontres/c4'
import { finish } from '../rencontres/coriaces'
import { FinalCountdown } from '../rencontres/rebours'
import { MonsterRevival } from '../rencontres/reconstitution'
import type { Jeu } from '../types'
import { sessionDEssai } from './faux-moteur'

const STEP = 1 / 30
const rien = () => {}

export async function essaiRencontres(
  items: Partial<MapItem>[],
  options?: Parameters<typeof sessionDEssai>[1],
) {
  const { jeu, notes, agir } = sessionDEssai(items, options)
  const { P } = jeu
  const { dada, horde, civ } = essaiCivils()
  const people = new People(jeu.W, { build: SMALL_BUILD })
  // Returns what was really lost, not what was asked: life stops at zero, so 30 points against 10
  // left give back 10.
  const hurt = (points: number) => {
    const avant = P.life.hp
    P.life.set(avant - points)
    return avant - P.life.hp
  }
  // The real bodies are written into the same `P` that the session already holds, so code that
  // reads `jeu.P` finds them as well.
  Object.assign(P, { dada, horde, civ })
  Object.assign(P.life, { hurt, shakeK: 0 })
  Object.assign(P.world, { voit: () => true, vue: () => true })
  Object.assign(P.state, { people, time: 0, bore: { origin: new Vector3() }, dot: null })
  Object.assign(horde, { immortal: false, collide: rien, ready: () => true, prepare: async () => null })
  Object.assign(jeu.sound, { now: () => null, blast: rien, rifle: rien })
  Object.assign(jeu.son, { reconstitution: rien, blessure: rien })
  Object.assign(jeu.baptises, { people: async () => people })
  Object.assign(jeu.escorte, { sauves: () => [] })
  // These replace the placeholders that the session came with, whose `update` did nothing.
  jeu.recon = new MonsterRevival(jeu)
  jeu.rebours = new FinalCountdown(jeu)
  jeu.spawners = jeu.map.items.filter(({ type }) => type === 'monster').map(o => ({ o, mons: [], up: false }))
  await people.load()

  // Only the body turns with `yaw`. The camera stays 2 behind at eye height and looks along +z,
  // and both matrices are refreshed by hand since nothing is rendered.
  const poser = (x: number, z: number, yaw = 0) => {
    const { camera } = P.vp
    dada.root.position.set(x, 0, z)
    dada.root.rotation.y = yaw
    dada.root.updateMatrixWorld()
    camera.position.set(x, 1.6, z - 2)
    camera.lookAt(x, 1.6, z + 10)
    camera.updateMatrixWorld()
  }
  /** Answers the seconds that went by. */
  const vivre = (secondes: number, assez?: () => unknown) => {
    let t = 0
    // Half a step of slack keeps the rounding of the summed `t` from adding a step: one second
    // makes 30 steps, not 31. `assez` is asked before each step, so when it already holds nothing
    // moves and 0 comes back.
    for (; t < secondes - STEP / 2 && !assez?.(); t += STEP) {
      jeu.dt = STEP
      // Both clocks receive the same value, so what reads the engine's time agrees with what reads
      // the saved game's.
      P.state.time = jeu.p.temps += STEP
      horde.update(STEP, P.state.time)
      jeu.monsters()
      jeu.recon.update(STEP)
      finish(jeu, STEP)
      stepCharges(jeu, STEP)
      jeu.crane?.update(STEP)
      jeu.rebours.update(STEP)
    }
    return t
  }
  /** Aims for a frame, fires in the next. */
  const tirer = (point: Vector3) => {
    // The gun's line starts above Dada's feet at a height of 1.4, wherever he was last put.
    P.state.bore.origin.copy(dada.root.position).setY(1.4)
    Object.assign(P.state, { dot: { point } })
    // The aim has to be in place for a whole step before the counter rises, and the second step
    // lets the encounters notice the new count. One shot therefore costs two steps of game time,
    // and the dot stays where it was.
    vivre(STEP)
    P.state.shots++
    vivre(STEP)
  }
  poser(20, 20)
  return { jeu: jeu as Jeu, notes, agir, horde, poser, vivre, tirer }
}
