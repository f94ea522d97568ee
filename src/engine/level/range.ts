// The target range, which the engine runs without a map: somebody to shoot at a chosen distance, a wall behind,
// monsters and people by button, and the panels that list them. Its lights also follow Dada on maps.

import type { Object3D, Vector3 } from 'three'
import { buildCharacter } from '../../characters'
import { randomSpec } from '../../characters/random-spec'
import type { Character } from '../../characters/types'
import { clamp } from '../../shared/maths'
import { byId, onClick, ouiNon, setText } from '../hud/panels'
import { DADA_BUILD } from '../state'
import type { TargetRange as Api, CivilianRecord, Engine, ListLine, MonsterRecord } from '../types'

export const TARGET_DISTANCE = { min: 3, max: 15, step: 0.5 }
/** Radius of the floor disc. */
export const FLOOR_RADIUS = 30

/** Who stands farther than this from the lit spot goes without a shadow. */
const LIGHT_REACH = 13
const MARGIN = 1.5
const MAP_SHADOWS = 25

export const randomSeed = () => Math.floor(Math.random() * 1e9)

export class TargetRange implements Api {
  constructor(private readonly engine: Engine) {
    const { state, horde, civ } = engine
    onClick('mon-add', () => this.spawnMonster(randomSeed()))
    onClick('mon-clear', () => this.clearMonsters())
    onClick('human', () => this.showTarget(!state.targetOn))
    onClick('mon-immortal', () => this.setImmortal(!horde.immortal))
    onClick('mon-dismember', () => {
      horde.dismember()
      this.refreshMonsterList(true)
    })
    onClick('civ-add', () => this.spawnHuman(randomSeed()))
    onClick('civ-clear', () => this.clearHumans())
    onClick('civ-contam', () => this.setContamination(!civ.contamination))
  }

  newTarget(seed = randomSeed()): Character {
    const { state, vp, shooter, civ, holes } = this.engine
    const target = buildCharacter(randomSpec(seed), DADA_BUILD)
    if (target.root === state.dada?.root) throw new Error('la cible ne peut pas être Dada')
    const old = state.target
    state.target = target
    state.seed = seed
    vp.stage.add(target.root)
    this.placeTarget()
    shooter.sync()
    civ.setTarget(target, shooter, () => state.targetOn)
    showBody(this.engine, state.targetOn)
    if (old) {
      old.root.removeFromParent()
      old.dispose()
    }
    holes.clear()
    return target
  }

  placeTarget(): void {
    const { state, horde, civ, shooter, panels } = this.engine
    const { target, dada } = state
    if (!target) return
    target.root.position.set(0, 0, state.dist)
    target.root.rotation.y = Math.PI
    target.root.updateMatrixWorld()
    const { wall } = shooter
    if (wall) {
      const others = [...civ.list.filter(h => !h.target), ...horde.list].map(who => who.shooter)
      for (const { spatter } of [shooter, ...others]) spatter?.removeOn(wall.mesh)
      if (dada) wall.set(state.wall, dada.root, target)
    }
    this.fitLights()
    panels.refreshStatus()
  }

  setDistance(metres: number): void {
    const { min, max, step } = TARGET_DISTANCE
    this.engine.state.dist = clamp(Math.round(metres / step) * step, min, max)
    this.placeTarget()
  }

  setWall(on: boolean): void {
    this.engine.state.wall = on
    this.placeTarget()
  }

  showTarget(on: boolean): void {
    const { state, shooter, civ, panels } = this.engine
    state.targetOn = on
    if (state.target) {
      if (!on) {
        shooter.clearMarks()
        if (civ.target) civ.reset(civ.target)
        if (state.focus === shooter) this.focusOn(null)
      }
      showBody(this.engine, on)
    }
    setText('human', `Cible humaine : ${ouiNon(on)}`)
    panels.refreshStatus()
  }

  // ------------------------------------------------------------------------------------------- the lights

  fitLights(): void {
    const { state, vp, world } = this.engine
    const { dada, dist } = state
    if (!dada) return
    const { position } = dada.root
    state.lightAt ??= position.clone()
    if (world) {
      world.placeLights(position)
      state.lightAt.copy(position)
      state.lightHalf = MAP_SHADOWS
      return
    }
    const at = state.lightAt.set(position.x / 2, 0, (position.z + dist) / 2)
    let half = Math.hypot(position.x, position.z - dist) / 2 + 3.5
    half = this.widen(half, at)
    state.lightHalf = half

    const { key, rim, fill } = vp.lights
    key.target.position.copy(at)
    key.position.set(at.x + 2.4, at.y + 5, at.z - 4)
    Object.assign(key.shadow.camera, {
      left: -half,
      right: half,
      top: half,
      bottom: -half,
      near: 0.5,
      far: 25,
    })
    key.shadow.camera.updateProjectionMatrix()
    rim.position.set(-1.2, 2.6, dist + 3)
    fill.position.set(-3, 2, -1.5)
  }

  refitLights(): void {
    const { lightAt, lightHalf, dada, dist } = this.engine.state
    if (!dada || !lightAt) return
    const left = ground(dada.root.position, lightAt) > 1 + dist / 2
    if (left || this.widen(lightHalf, lightAt) > lightHalf) this.fitLights()
  }

  /** Half of a shadow box around a spot, widened to hold everybody near it. */
  private widen(half: number, at: Vector3): number {
    const { horde, civ } = this.engine
    for (const { c } of horde.list) half = reach(half, c, at)
    for (const human of civ.list) if (human.on()) half = reach(half, human.c, at)
    return half
  }

  // ----------------------------------------------------------------------------------- monsters and people

  spawnMonster(seed = randomSeed()): MonsterRecord | null {
    const monster = this.engine.horde.spawn(seed)
    if (!monster) {
      this.engine.panels.showNote('8 monstres au plus')
      return null
    }
    this.fitLights()
    this.refreshMonsterList(true)
    return monster
  }

  clearMonsters(): void {
    const { state, horde, shooter } = this.engine
    if (horde.list.some(m => m.shooter === state.focus)) this.focusOn(shooter)
    horde.clear()
    this.refreshMonsterList(true)
  }

  setImmortal(on: boolean): void {
    this.engine.horde.immortal = on
    setText('mon-immortal', `Monstres immortels : ${ouiNon(on)}`)
  }

  spawnHuman(seed = randomSeed()): CivilianRecord | null {
    const human = this.engine.civ.spawn(seed)
    if (!human) {
      this.engine.panels.showNote('6 humains au plus')
      return null
    }
    this.fitLights()
    this.refreshHumanList(true)
    return human
  }

  clearHumans(): void {
    const { state, civ, shooter } = this.engine
    if (civ.list.some(h => !h.target && h.shooter === state.focus)) this.focusOn(shooter)
    civ.clear()
    this.refreshHumanList(true)
  }

  setContamination(on: boolean): void {
    this.engine.civ.contamination = on
    setText('civ-contam', `Contamination : ${ouiNon(on)}`)
  }

  refreshMonsterList(forced = false): void {
    const { state, horde } = this.engine
    const list = byId('mon-list')
    if (!list) return
    const lines = horde.lines(state.focus)
    const key = signature(lines)
    if (!forced && key === state.monKey) return
    state.monKey = key
    setText('mon-count', counted(horde.list.length, 8, 'monstre'))
    list.replaceChildren(...lines.map(row))
  }

  refreshHumanList(forced = false): void {
    const { state, civ } = this.engine
    const list = byId('civ-list')
    if (!list) return
    const lines = civ.lines(state.focus)
    const key = signature(lines)
    if (!forced && key === state.civKey) return
    state.civKey = key
    setText('civ-count', counted(civ.count, 6, 'humain'))
    list.replaceChildren(...lines.map(row))
  }

  private focusOn(shooter: Engine['shooter'] | null): void {
    const { state } = this.engine
    state.focus?.setEnabled(false)
    state.focus = shooter
    shooter?.setEnabled(true)
  }
}

function reach(half: number, who: Character, at: Vector3): number {
  const needed = ground(who.root.position, at) + MARGIN
  return needed < LIGHT_REACH ? Math.max(half, needed) : half
}

const ground = (a: Vector3, b: Vector3) => Math.hypot(a.x - b.x, a.z - b.z)
const signature = (lines: ListLine[]) => lines.map(l => l.text + l.focus).join('|')
const counted = (n: number, most: number, what: string) => `${n}/${most} ${what}${n > 1 ? 's' : ''}`

function row({ text, state, focus }: ListLine): HTMLElement {
  const line = document.createElement('div')
  line.textContent = text
  line.className = `st-${state}${focus ? ' focus' : ''}`
  return line
}

function showBody({ state, shooter }: Engine, on: boolean): void {
  const { target } = state
  if (!target) return
  const parts: (Object3D | null | undefined)[] = [target.root, ...shooter.interior.map(part => part.mesh)]
  for (const part of parts) if (part) part.visible = on
}
