// The player engine. The player page runs this module by itself, the game loads it for every visit to a map:
// it builds the stage, puts the parts of the engine together, publishes `__player` and lets Dada in.

import { CircleGeometry } from 'three'
import { Civilians } from '../creatures/civilians'
import { Horde } from '../creatures/monsters/horde'
import { tameStrongLight } from '../effects/image/strong-light'
import { SoundKit } from '../sons/son-kit'
import { Viewport } from '../world/render/viewport'
import { publish } from './api'
import { BulletHoles, LaserSight, ShellCasings } from './gear/gunfx'
import { WEAPONS, WeaponHandling } from './gear/weapons'
import { byId, Panels } from './hud/panels'
import { FLOOR_RADIUS, TargetRange } from './level/range'
import { Targets } from './level/targets'
import { CAM, Cameras } from './player/cameras'
import { Controls } from './player/controls'
import { Life } from './player/life'
import { Moves } from './player/moves'
import { FocusRenderer } from './render/frame-renderer'
import { startPlayer } from './start'
import { createState, DADA_BUILD, EngineShootMode } from './state'
import type { Engine, Shootable } from './types'

const STEP_MAX = 0.1

/** The stage: a dark hall with a wide floor. Maps bring their own ground and light. */
function raiseStage(container: HTMLElement): Viewport {
  tameStrongLight()
  const vp = new Viewport(container, { orbit: false })
  vp.camera.fov = CAM.fov
  vp.camera.far = 80
  vp.camera.updateProjectionMatrix()
  Object.assign(vp.scene.fog!, { near: 9, far: 32 })
  vp.floor.geometry.dispose()
  vp.floor.geometry = new CircleGeometry(FLOOR_RADIUS, 64)
  vp.floor.material.map!.repeat.set(60, 60)
  vp.scene.add(vp.lights.key.target)
  return vp
}

function assemble(vp: Viewport): Engine {
  const state = createState()
  const shooter = new EngineShootMode(vp, () => state.target)
  const engine = { vp, state, shooter, world: null, weapons: WEAPONS } as unknown as Engine
  engine.ground = (x, z, h) => engine.world?.ground(x, z, h) ?? 0
  state.focus = shooter
  shooter.setEnabled(true)
  // Maps hide it, and blood that falls there lands on their own ground.
  const floor = () => (vp.floor.visible ? vp.floor : null)
  shooter.surfaces = () => [floor()].filter(o => o !== null)

  const dada = () => state.dada
  const wall = () => shooter.wall?.mesh ?? null
  const standingWall = () => (state.wall ? wall() : null)
  const surfaces = () => [floor(), standingWall()].filter(o => o !== null)
  const shared = {
    vp,
    ShootModeClass: EngineShootMode,
    floorR: FLOOR_RADIUS,
    dada,
    wall: standingWall,
    surfaces,
  }

  engine.panels = new Panels(engine)
  engine.focus = new FocusRenderer(vp)
  engine.sound = new SoundKit()
  engine.laser = new LaserSight(vp.scene)
  engine.holes = new BulletHoles(vp.scene)
  engine.shells = new ShellCasings(vp.scene, strength => engine.sound.clink(strength))
  engine.shells.ground = engine.ground
  engine.shells.normal = (x, z) => engine.world?.W.normalAt?.(x, z) ?? null

  engine.horde = new Horde({
    ...shared,
    avoid: () => engine.civ.standing(),
    dadaPos: () => engine.life.at(),
    donors: () => engine.civ.list.map(human => human.shooter),
    prey: () => engine.civ.prey(),
    onAttack: (monster, prey) => {
      if (prey.h) return void engine.civ.attacked(monster, prey.h)
      engine.civ.alarm(monster)
      engine.panels.flashAttack(engine.life.attack(monster))
    },
  })
  engine.civ = new Civilians({ ...shared, horde: engine.horde, build: DADA_BUILD })
  engine.targets = new Targets({
    list: () => shootable(engine),
    wall,
    floorR: FLOOR_RADIUS,
    frame: () => state.frame,
    holes: engine.holes,
    world: () => engine.world,
  })
  engine.life = new Life({
    vp,
    horde: engine.horde,
    dada,
    viewLocked: () => state.view !== null,
    dropGun: () => (engine.arms.gunInHand() ? state.guns[state.weapon].root : null),
    ground: engine.ground,
    onDeath: () => {
      engine.controls.setMode('ready')
      state.keys.clear()
      // The mouse is needed for the button of the death screen.
      if (document.pointerLockElement) document.exitPointerLock()
    },
  })
  engine.moves = new Moves({
    state,
    life: engine.life,
    ground: engine.ground,
    note: (text: string) => engine.panels.showNote(text),
    toHand: () => {
      if (WEAPONS[state.weapon].build && engine.arms.gunInHand()) engine.arms.placeGun(state.weapon, true)
    },
  })
  engine.arms = new WeaponHandling(engine)
  engine.range = new TargetRange(engine)
  engine.cameras = new Cameras(engine)
  engine.controls = new Controls(engine)
  return engine
}

/** Everybody who can be shot, humans first. The list is good until the next call. */
function shootable({ civ, horde }: Engine): Shootable[] {
  _shootable.length = 0
  for (const h of civ.list) if (h.on()) _shootable.push({ c: h.c, shooter: h.shooter, h })
  for (const m of horde.list) _shootable.push({ c: m.c, shooter: m.shooter, m })
  return _shootable
}
const _shootable: Shootable[] = []

const vp = raiseStage(byId('view')!)
const engine = assemble(vp)

vp.frame = () => {
  vp.timer.update()
  const step = Math.min(STEP_MAX, vp.timer.getDelta())
  vp.onFrame?.(step, vp.timer.getElapsed())
  engine.focus.render()
}
const resize = vp.resize.bind(vp)
vp.resize = () => {
  resize()
  engine.focus.resize()
}

publish(engine)
startPlayer(engine, new URLSearchParams(location.search).get('carte'))
