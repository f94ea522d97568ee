// Brings Dada into the world: himself, what he carries, somebody to shoot at, and the map that the address names.

import { Euler, Quaternion, Vector3 } from 'three'
import { AimRig } from '../armes/aim'
import { Sling } from '../armes/sling'
import { buildCharacter } from '../characters'
import { parseCharacterFile } from '../characters/library'
import { randomSpec } from '../characters/random-spec'
import { normalizeSpec } from '../characters/spec'
import type { CharacterSpec } from '../characters/types'
import { chauffer, distribuer, eteindre, preparer } from '../characters/workshop/atelier'
import { orderPeople, People, type ProjectSheets } from '../creatures/people'
import { bindReflectionsToggle } from '../effects/water/miroirs'
import { closeKept, openKept } from '../shared/kept'
import { readStoredJson } from '../shared/storage'
import { ImpactDebris } from './fx/debris'
import { Footprints } from './fx/footprints'
import { LongGun, Pistol } from './gear/gunfx'
import { Flashlight } from './gear/torch'
import { GRIP, gunFrame, SUPPORT } from './gear/weapons'
import { byId } from './hud/panels'
import { fetchMap, loadWorld } from './level/load-map'
import { randomSeed } from './level/range'
import { playerFrame } from './loop'
import { seesHimself } from './player/cameras'
import { Bystanders } from './render/bystanders'
import {
  fadeMeteorite,
  fadeOpenLeaves,
  firstPersonHead,
  hideAtLens,
  installOcclusionDither,
} from './render/see-through'
import { warmUp } from './render/warm-up'
import { DADA_BUILD } from './state'
import type { Engine, LongGun as LongGunApi, WeaponRow, WorldRuntime } from './types'

const PLAYER_SHEET = './players/Dada_KZV-HRNWS3.json'
const MAP_ID = /^[A-Za-z0-9_-]{1,80}$/
const SHELLS_ON_MAPS = 250
const HELP_FADES_MS = 9000
const HINT_MS = 600
/** After which workers that have been given Dada will never bring him. */
const WORKERS_MS = 30_000

/** Ends when the frame loop runs; a failure is shown where the player looks. */
export async function startPlayer(engine: Engine, mapId: string | null): Promise<void> {
  const loading = byId('loading')
  try {
    if (mapId && !MAP_ID.test(mapId)) throw new Error(`carte « ${mapId} » introuvable`)
    chauffer()
    const [sheet, map] = await Promise.all([fetchDada(), mapId ? fetchMap(mapId) : null])
    const stranger = randomSeed()
    // The workers build everybody while the page builds the map.
    const builds = [sheet, randomSpec(stranger)].map(spec => preparer(spec, DADA_BUILD))
    let [world, people]: [WorldRuntime | null, ProjectSheets | undefined] = [null, undefined]
    if (map) {
      if (loading) loading.textContent = 'Construction de la carte…'
      ;[people] = await Promise.all([orderPeople(map), openKept(map.id, map), globalThis.__attenteBatir?.()])
      distribuer()
      world = await loadWorld(map, engine.vp)
    }
    // Everybody is then built on the page, also those whom the game waits for after him.
    const late = setTimeout(eteindre, WORKERS_MS, 'les ouvriers ne répondent pas')
    await Promise.allSettled(builds)
    clearTimeout(late)
    await buildDada(engine, sheet)
    engine.range.newTarget(stranger)
    if (world) enterMap(engine, world, people)
    closeKept()
    await globalThis.__attenteRendu?.()
    if (!globalThis.__chauffeAuJeu) await warmUp(engine)
    engine.panels.setRetro(wantsRetro())
    engine.vp.onFrame = step => playerFrame(engine, step)
    if (loading) loading.hidden = true
    // The loop asked for this display frame before: its picture is there when this runs.
    requestAnimationFrame(ready)
  } catch (error) {
    console.error(error)
    if (loading) {
      loading.hidden = false
      loading.classList.add('erreur')
      loading.textContent = `Erreur : ${error instanceof Error ? error.message : error}`
    }
    ready()
  }
}

/** The game's page says so itself, once its loading screen has lifted. */
const ready = () => {
  if (!document.body.classList.contains('jeu')) document.documentElement.dataset.pret = ''
}

function wantsRetro(): boolean {
  return (readStoredJson('vantorel.prefs', {}) as { retro?: unknown }).retro === true
}

// ------------------------------------------------------------------------------------------------------ Dada

async function fetchDada(): Promise<CharacterSpec> {
  const answer = await fetch(PLAYER_SHEET)
  if (!answer.ok) throw new Error('la fiche de Dada est introuvable')
  const [sheet] = await parseCharacterFile(answer)
  return normalizeSpec(sheet)
}

async function buildDada(engine: Engine, sheet: CharacterSpec): Promise<void> {
  const { state, vp, arms } = engine
  const dada = buildCharacter(sheet, DADA_BUILD)
  state.dada = dada
  vp.stage.add(dada.root)
  state.fp = firstPersonHead(dada)

  const pistol = new Pistol()
  state.pistol = pistol
  state.guns = { pistol }
  placePistol(engine)
  dada.bones['hand.R'].add(pistol.root)
  state.holster = arms.fitHolster(dada, pistol)
  state.rig = new AimRig(dada, pistol, supportHand())
  state.sling = new Sling(dada)
  for (const [key, row] of Object.entries(engine.weapons)) {
    if (row.build) await addLongGun(engine, key, row)
  }
  state.torch = new Flashlight({
    vp,
    state,
    weapons: engine.weapons,
    life: engine.life,
    moves: engine.moves,
    sound: engine.sound,
    note: text => engine.panels.showNote(text),
    ground: engine.ground,
  })
}

/** The pistol's place in the right hand. */
export function placePistol({ state }: Engine): void {
  const { root } = state.pistol!
  root.position.set(...GRIP.pos)
  gunFrame(GRIP, root.quaternion)
}

/** The left hand on the pistol. */
export const supportHand = () => ({
  pos: new Vector3(...SUPPORT.pos),
  quat: new Quaternion().setFromEuler(new Euler(...SUPPORT.rot)),
})

/** A gun that hangs on his back, with a row in the table of weapons. */
export async function addLongGun(engine: Engine, key: string, row: WeaponRow): Promise<LongGunApi> {
  const { state, weapons, arms } = engine
  if (!row.build) throw new Error(`l'arme « ${key} » n'a pas de modèle`)
  const [ancien, attache] = [state.guns[key], state.mounts[key]]
  for (const objet of [ancien?.root, attache?.group, attache?.strap]) objet?.removeFromParent()
  weapons[key] = row
  const { name, flash, shell, laser = true } = row
  const gun = new LongGun(row.build(), { name, flash, shell, laser })
  state.guns[key] = gun
  state.mounts[key] = state.sling!.add(gun, row.mount)
  state.hands[key] = arms.longGunHands(key)
  arms.placeGun(key, false)
  return gun
}

// ------------------------------------------------------------------------------------------------------- map

function enterMap(engine: Engine, world: WorldRuntime, sheets?: ProjectSheets): void {
  const { state, vp, range, civ, horde, targets } = engine
  const dada = state.dada!
  const { position } = dada.root
  engine.world = world
  range.showTarget(false)
  range.setWall(false)

  const { x, z, yaw } = world.spawn
  position.set(x, world.ground(x, z), z)
  world.follow = () => position
  dada.root.rotation.y = state.rig!.yaw = state.camYaw = yaw

  const { map, W } = world
  if (!document.body.classList.contains('jeu')) document.title = `Vantorel · ${map.name || map.id} (joueur)`
  document.body.classList.add('world')
  for (const bar of document.querySelectorAll<HTMLElement>('.mon-bar')) bar.hidden = true
  setTimeout(() => document.querySelector('.help')?.classList.add('faded'), HELP_FADES_MS)
  const back = byId('backWorld') as HTMLAnchorElement | null
  if (back) {
    back.href = `monde.html?${new URLSearchParams({ carte: map.id })}`
    back.hidden = false
  }

  range.fitLights()
  engine.shells.max = SHELLS_ON_MAPS
  state.impacts = new ImpactDebris(vp.scene, engine.ground)
  state.footprints = new Footprints(vp.scene, world, dada)
  targets.onImpact = (hit, strength) => state.impacts!.burst(hit.point, hit.normal, hit.surface, strength)
  state.worldFx = world.transparent()
  civ.collide = horde.collide = (at, radius) => world.collide(at, radius)
  horde.world = world
  W.pushers ??= []
  W.pushers.push(() => [{ x: position.x, z: position.z, vx: state.vel.x, vz: state.vel.z }])
  state.thinning = installOcclusionDither(
    W,
    vp.camera,
    () => position,
    () => (state.fpK > 0.3 || state.scope > 0.5 || state.view ? 0 : 1),
    () => (state.view ? 0 : 1),
  )
  hideAtLens(
    dada.root,
    W,
    state.thinning,
    () => seesHimself(state),
    hidden => {
      state.unseen = hidden
    },
  )
  fadeOpenLeaves(W, vp.camera, () => position)
  fadeMeteorite(W, vp.camera)
  state.bystanders = new Bystanders(engine, state.thinning)
  if (map.items.some(item => item.type === 'npc')) bringPeople(engine, world, sheets)
  W.reflets?.during(() => showForReflections(engine))
  const toggle = byId('reflets')
  if (toggle) bindReflectionsToggle(toggle)
  setTimeout(
    () => engine.panels.showNote('Cliquez dans la vue pour jouer (Échap : libérer la souris)'),
    HINT_MS,
  )
}

/** The map's people; who isn't built yet comes while one walks already. */
function bringPeople({ state, civ, panels }: Engine, { W }: WorldRuntime, sheets?: ProjectSheets): void {
  const { position } = state.dada!.root
  const others = [position]
  const people = new People(W, { others: () => others, sheets })
  state.people = people
  W.anims.push((_time, step) => people.update(step))
  const inGame = document.body.classList.contains('jeu')
  people
    .load((done: number, total: number) => {
      if (!inGame && done < total) panels.showNote(`Personnages : ${done} / ${total}…`)
    })
    .then(() => {
      for (const person of people.list) {
        // The game adopts those whom it added itself in the meantime.
        if (person.dead || !people.npcs.includes(person.o)) continue
        civ.adopt(person, { guard: person.o.tenue === 'garde armé' })
      }
    })
    .catch(error => console.warn('personnages', error))
}

/** Puddles and panes show all of him, whatever the camera hides. */
function showForReflections({ state }: Engine): () => void {
  const { fp } = state
  const body = state.dada!.mesh
  const hidden = [body, ...Object.values(state.guns).map(gun => gun.root)].filter(o => !o.visible)
  const layers = body.layers.mask
  const faded = fp?.amount ?? 0
  for (const o of hidden) o.visible = true
  body.layers.enable(0)
  fp?.set(0)
  return () => {
    for (const o of hidden) o.visible = false
    body.layers.mask = layers
    fp?.set(faded)
  }
}
