// One frame of the game, from top to bottom. Each stage reads what those above it wrote in the same frame.
import { type Object3D, Vector3 } from 'three'
import { applyPose } from '../characters/motion/anim'
import type { Character } from '../characters/types'
import { MONSTER_SENSES } from '../creatures/monsters/senses'
import { trample } from '../effects/air/trample'
import { updateCharacterWetness } from '../effects/water/wetness'
import { angleDelta, damp, ramp as ease } from '../shared/maths'
import { Refill } from '../shared/refill'
import { lookAtSpeaker, lowerGun } from './gear/lowering'
import { maskLayers } from './render/see-through'
import type { Engine, EngineState, Gait, Gun } from './types'

/** Draw progress at which the pistol's laser lights: as the pistol leaves the holster. */
const PISTOL_LASER = 0.4
const FIRST_PERSON = 0.3
/** How quickly he turns to whoever talks with him, or to what is spoken of. */
const TURNS = 4
const IN_SCOPE = 0.85
/** Seconds after a shot in which his eyes stay on what he shot at, while the muzzle jumps. */
const EYES_STAY = 0.45

const _shoulder = new Vector3()
const _laser = new Vector3()
const _looked = new Vector3()
const _speaker = new Vector3()
const _here: Character[] = []
const _hidden = new Refill<Object3D>()

/** `step` is at most 0.1 s. */
export function playerFrame(engine: Engine, step: number): void {
  const { state, vp, world, horde, civ, life, moves, controls, cameras, arms, range, focus } = engine
  const { dada, rig } = state
  if (!dada || !rig) return
  state.time += step
  state.frame++
  state.reads = false

  // those around him, and what happened to him
  civ.update(step)
  horde.update(step, state.time)
  life.update(step)
  world?.update(state.time, step)
  state.impacts?.update(step)

  // his feet
  const gait = life.dead ? 'idle' : controls.moveDada(step)
  state.footprints?.update(step, gait)
  moves.update(step)
  state.gait = gait
  if (gait !== 'idle') horde.noise(dada.root.position, MONSTER_SENSES.steps[gait], 'pas')

  range.refitLights()
  range.refreshMonsterList()
  range.refreshHumanList()

  // the eye that sees him
  cameras.updateCamera(step)
  life.camera(vp.camera, step)
  cameras.leaveOutWalls()
  vp.camera.updateMatrixWorld()
  state.bystanders?.update(step)

  // his gun and his body
  state.aim.copy(controls.aimPoint())
  lowerGun(state, step)
  moveBody(engine, gait, step, controls.turnRate())
  if (!life.dead && arms.gunInHand()) cameras.chooseShoulder()
  civ.late(step)

  // the ground and the rain on everybody
  disturbWorld(engine, step)

  // the picture
  moveLights(engine, step)
  listForDepth(engine)
  lookThroughScope(engine)
  if (state.kickT > EYES_STAY) _looked.copy(state.dot?.point ?? state.aim)
  focus.update(step, (1 - state.modeK) * (1 - ease(state.scope)), _looked)
  engine.shells.update(step)
  engine.holes.update(step)

  // what his hand still wants
  controls.letPulledGo()
}

/** In its place while a text is read: the world stands still, and he ends what he was doing, stands and breathes. */
export function talkFrame(engine: Engine, step: number): void {
  const { state, vp, life, moves, controls, cameras, laser } = engine
  if (life.dead || !state.dada || !state.rig) return
  state.reads = true
  if (state.talk) moves.crouch = false
  state.gait = controls.moveDada(step, true)
  moves.update(step)
  cameras.updateCamera(step)
  cameras.leaveOutWalls()
  vp.camera.updateMatrixWorld()
  state.bystanders?.update(step)
  if (state.mode !== 'aim' && !moves.act) turnToSpeaker(state, step)
  lookAtSpeaker(engine, step)
  lowerGun(state, step)
  moveBody(engine, state.gait, step, 0)
  moveLights(engine, step)
  laser.hide()
  lookThroughScope(engine)
}

function turnToSpeaker({ talk, shown, dada, rig }: EngineState, step: number): void {
  if (talk) _speaker.setFromMatrixPosition(talk.root.matrixWorld)
  else if (shown) _speaker.set(shown.x, 0, shown.z)
  else return
  const { x, z } = dada!.root.position
  rig!.yaw += angleDelta(rig!.yaw, Math.atan2(_speaker.x - x, _speaker.z - z)) * damp(TURNS, step)
  dada!.root.rotation.y = rig!.yaw
}

function moveBody(engine: Engine, gait: Gait, step: number, turnRate: number | null): void {
  const { state, life, moves, arms } = engine
  state.breath += step
  state.kickT += step
  const kick = arms.recoilKick()
  arms.stepCycle(step)
  arms.poseGunCycles()
  if (!life.dead) {
    moves.pose(gait, step, () => standOrWalk(engine, gait, step))
    arms.handleWeapon(step, kick, turnRate)
    moves.arms(step)
    state.torch?.arms(step)
  }
  state.dada!.jiggle?.update(step)
  state.dada!.root.updateMatrixWorld()
  life.pose(step)
}

/** What shines on his gun and in his hand; and whether the camera is in his head. */
function moveLights(engine: Engine, step: number): void {
  const { state, vp } = engine
  sightAlongBore(engine)
  for (const key in state.guns) state.guns[key].update(step)
  state.torch?.update(step, vp.camera)
  if (state.unseen) hideLights(engine)
  state.fp?.set(inHead(state))
}

/** His pose while no move runs. */
function standOrWalk({ state, controls }: Engine, gait: Gait, step: number): void {
  if (gait === 'idle') applyPose(state.dada!.bones, 'idle', state.breath)
  else controls.walkPose(gait, step)
}

/** Only while the camera is there he has none, or it would look into an empty collar. */
const inHead = ({ view, fpK }: EngineState) => (!view && fpK === 1 ? 1 : 0)

function disturbWorld({ state, vp, world, horde, civ, ground }: Engine, step: number): void {
  _here.length = 0
  _here.push(state.dada!)
  for (const monster of horde.list) _here.push(monster.c)
  const walkers = _here.length
  for (const human of civ.list) if (human.on()) _here.push(human.c)
  if (world) {
    trample.update(step, _here, { ground, eye: vp.camera.position })
    world.W.puddles?.feet(step, _here.slice(0, walkers))
  }
  updateCharacterWetness(step, _here, world?.W ?? null)
}

/** What the gun in hand points at; its laser shows it. */
function sightAlongBore({ state, vp, life, civ, targets, weapons, laser }: Engine): void {
  const gun: Gun = state.guns[state.weapon]
  const { bore } = state
  gun.world(gun.muzzle, bore.origin)
  gun.axis(bore.dir)
  _shoulder.setFromMatrixPosition(state.dada!.bones['upperarm.R'].matrixWorld)
  bore.back = Math.max(0, _shoulder.subVectors(bore.origin, _shoulder).dot(bore.dir))
  const live = !life.dead && state.draw >= (weapons[state.weapon].anim?.laser ?? PISTOL_LASER)
  state.dot = live ? targets.along(bore.origin, bore.dir, bore.back) : null
  const human = state.dot?.owner?.h
  civ.inSights = human ?? null
  if (human && state.mode === 'aim') civ.aimed(human)
  if (live && gun.laser)
    laser.set(gun.world(gun.laser, _laser), state.dot?.point ?? null, bore.dir, vp.camera)
  else laser.hide()
}

/** Who isn't to be seen has no beam that begins in mid-air, nor a lens that shines there. What they light up stays. */
function hideLights({ state, laser }: Engine): void {
  laser.line.visible = false
  if (state.torch) state.torch.glow.visible = false
}

/** Transparent things, and in first person all that is his, would blur what lies behind them. */
function listForDepth({ state, focus }: Engine): void {
  focus.eyes = state.fpK > FIRST_PERSON
  if (focus.eyes) {
    _hidden.add(state.dada!.mesh)
    for (const key in state.mounts) {
      const { strap } = state.mounts[key]
      if (strap) _hidden.add(strap)
    }
    for (const key in state.guns) _hidden.add(state.guns[key].root)
  }
  _hidden.addAll(state.worldFx)
  _hidden.addAll(state.impacts?.fx)
  _hidden.addAll(state.footprints?.fx)
  _hidden.addAll(state.torch?.hide(focus.eyes))
  focus.hideInDepth = _hidden.done()
}

function lookThroughScope({ state }: Engine): void {
  const inScope = state.scope > IN_SCOPE
  const overlay = document.getElementById('scope')
  if (overlay) overlay.hidden = !inScope
  maskLayers(state.dada!.mesh, inScope)
}
