// The monster preview: five in a row, to be looked at and shot. `monster.html` runs this module.
import { Vector3 } from 'three'
import { applyPose } from '../../../characters/motion/anim'
import { Viewport } from '../../../world/render/viewport'
import type { MonsterBody } from '../../types'
import { buildMonster } from '../monster'
import { randomSeed } from '../recipe'
import { bridgeDemo, type Demo, demoMonster, makeProps, reachDemo } from './demos'
import { makeTag, placeTag } from './labels'

/**
 * `phase` shifts each monster's idle time against its neighbour's, so that the row doesn't move in
 * step.
 */
const ROW = { count: 5, gap: 0.95, phase: 1.7 }
const SHOT_DISTANCE = 3

type Shown = MonsterBody & { phase: number; tag: HTMLElement }
type DemoName = 'reach' | 'bridge'

const byId = (id: string) => document.getElementById(id)!

const vp = raiseStage()
const { marker, floater } = makeProps()
const state = {
  list: [] as Shown[],
  seeds: [] as number[],
  reach: null as Demo | null,
  bridge: null as Demo | null,
  shooting: false,
  time: 0,
}

function raiseStage(): Viewport {
  const stage = new Viewport(byId('view'))
  stage.camera.position.set(0.3, 1.45, 5.6)
  stage.controls!.target.set(0, 0.92, 0)
  stage.controls!.maxDistance = 12
  const { camera } = stage.lights.key.shadow
  Object.assign(camera, { left: -3, right: 3, top: 2.6, bottom: -0.6 }).updateProjectionMatrix()
  Object.assign(stage.scene.fog!, { near: 8, far: 18 })
  return stage
}

function spawn(seeds: number[] = Array.from({ length: ROW.count }, randomSeed)): void {
  // The demos must end before the monsters are disposed of, because ending one calls `release` on
  // its monster's tendrils.
  stopDemos()
  for (const m of state.list) m.dispose()
  state.seeds = seeds
  state.list = seeds.map((seed, i) => {
    const m = buildMonster(seed, { vp, scene: vp.scene })
    // The row is centred for a full count: five stand at −1.9, −0.95, 0, 0.95 and 1.9. A shorter
    // list of seeds starts at −1.9 too and leaves the right end empty.
    m.c.root.position.set((i - (ROW.count - 1) / 2) * ROW.gap, 0, 0)
    m.shooter.setEnabled(state.shooting)
    // Adds the two fields to the monster itself, so its methods and its `stumps` getter stay in
    // reach.
    return Object.assign(m, { phase: i * ROW.phase, tag: makeTag(m) })
  })
  byId('tags').replaceChildren(...state.list.map(({ tag }) => tag))
  byId('info').textContent = `ligaments : ${state.list.map(m => m.tendrils.triangles).join(' · ')} triangles`
  // A step of zero poses the new row and places its labels at once, without moving time on.
  frame(0, state.time)
}

/**
 * The pose comes before `update`, which refreshes the world matrices and lets the ligaments follow
 * them. Labels come last, since they read where the heads are after that.
 */
function frame(step: number, elapsed: number): void {
  state.time = elapsed
  for (const m of state.list) {
    const t = m.shooter.time(elapsed + m.phase)
    applyPose(m.c.bones, m.shooter.gait('idle', t), t)
    m.update(step, elapsed)
  }
  state.reach?.at(elapsed)
  state.bridge?.at(elapsed)
  for (const m of state.list) placeTag(m.tag, m, vp.camera)
}

// ------------------------------------------------------------------------------------- demonstrations

/** Ends the one that runs under this name; true when another takes its place. */
function setDemo(name: DemoName, make?: () => Demo): boolean {
  const old = state[name]
  if (old) {
    // A reach is known by its handle and a bridge by its id; a demo without a handle falls back on
    // the id.
    old.m.tendrils.release(old.h ?? old.id)
    old.prop.visible = false
  }
  // The old demo is released before `make` runs, because a bridge takes the same fixed id, `demo`,
  // each time.
  const demo = (state[name] = make?.() ?? null)
  if (demo) demo.prop.visible = true
  return byId(name).classList.toggle('on', demo !== null)
}

function startReach(): boolean {
  const m = demoMonster(state.list)
  // Without a maimed monster `make` is undefined: the demo that was running ends, none follows,
  // and the result is false.
  return setDemo('reach', m && (() => reachDemo(m, marker)))
}

function startBridge(): boolean {
  // Prefers a monster that isn't busy with the reach, but shares it when no other has a stump.
  const m = demoMonster(state.list, state.reach?.m)
  return setDemo('bridge', m && (() => bridgeDemo(m, floater)))
}

function stopDemos(): void {
  setDemo('reach')
  setDemo('bridge')
}

// -------------------------------------------------------------------------------------------- shooting

function toggleShooting(): void {
  // `toggle` returns the new state, which is kept so that `spawn` can give it to later monsters.
  state.shooting = byId('shoot').classList.toggle('on', !state.shooting)
  for (const { shooter } of state.list) shooter.setEnabled(state.shooting)
}

/** At the share `t` of a bone, from the direction `from`. */
function shoot(index: number, name: string, { t = 0.5, from = [0, 0.1, 1], strength = 1 } = {}) {
  const { c, shooter } = state.list[index]
  const bone = c.bones[name]
  // A bone with no child bone is its own end, so there `t` makes no difference and the shot goes
  // to its joint.
  const next = bone.children.find(child => 'isBone' in child) ?? bone
  const aim = bone.getWorldPosition(new Vector3()).lerp(next.getWorldPosition(new Vector3()), t)
  const back = new Vector3().fromArray(from).normalize()
  // `back` points from the target to the shooter. The origin is worked out first, 3 units along
  // it; only then does `negate` turn the same vector round into the line of fire.
  return shooter.fireRay(aim.addScaledVector(back, SHOT_DISTANCE), back.negate(), strength)
}

function stats() {
  return state.list.map(({ seed, missing, tendrils, shooter }) => {
    const limbs = shooter.limbs?.last?.limbs
    const texts = limbs && Object.fromEntries(Object.entries(limbs).map(([key, { text }]) => [key, text]))
    return { seed, missing, tendrils: tendrils.stats(), limbs: texts ?? null }
  })
}

// ------------------------------------------------------------------------------------------------ start

const BUTTONS = {
  reroll: () => spawn(),
  reach: () => (state.reach ? setDemo('reach') : startReach()),
  bridge: () => (state.bridge ? setDemo('bridge') : startBridge()),
  shoot: toggleShooting,
}
for (const [id, action] of Object.entries(BUTTONS))
  byId(id).addEventListener('click', ({ detail }) => {
    action()
    // After a click with the mouse, Space must heal and not press the button again.
    if (detail) byId(id).blur()
  })

addEventListener('keydown', event => {
  // With a button in focus the target isn't the body, so Space still presses that button.
  if (event.code !== 'Space' || event.target !== document.body) return
  event.preventDefault()
  for (const { shooter } of state.list) shooter.clearMarks()
})

const handle = {
  vp,
  state,
  spawn,
  startReach,
  startBridge,
  stopDemos,
  shoot,
  stats,
  // A getter, because `spawn` puts a new array in place of the old one.
  get list() {
    return state.list
  },
}
Object.assign(globalThis, { __monsters: handle })

const asked = new URLSearchParams(location.search).get('seeds')?.split(',')
vp.scene.add(marker, floater)
// Blank entries go first, as `Number('')` would make them seed 0: `?seeds=12,,x,7` gives 12 and 7.
// Without the parameter the argument is undefined and `spawn` draws random seeds; with no usable
// entry the row is empty.
spawn(
  asked
    ?.filter(text => text.trim())
    .map(Number)
    .filter(Number.isFinite),
)
vp.onFrame = frame
// Set last, once the row is built and the frame callback is in place.
document.documentElement.dataset.pret = ''
