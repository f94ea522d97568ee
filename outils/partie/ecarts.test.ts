// A player strays from the path, and turns where he likes: the real camera, in the woods of chapters 1, 2 and 5.
import { type Ray, Scene, Vector2, Vector3, Vector4 } from 'three'
import { beforeAll, expect, it } from 'vitest'
import '../../src/props/registres'
import { essaiDada } from '../../src/engine/dev/essai-dada'
import { WorldGround } from '../../src/engine/level/world-ground'
import { WorldSight } from '../../src/engine/level/world-sight'
import { Cameras } from '../../src/engine/player/cameras'
import { CROWNS, OCCLUSION_CONE } from '../../src/engine/render/see-through-cut'
import type { Moteur } from '../../src/jeu/types'
import { rngOf } from '../../src/shared/random'
import { buildExterior } from '../../src/world/build'
import { cartesDuJeu } from '../recit/cartes'
import { Regard } from './page/vue'

const PLACES = 150
/** Metres from the path. */
const ECART = 7
const PAS = 1 / 25

/**
 * Puts him at a place and answers how much of him is hidden, or null if something already stands
 * there. A strength of 0 leaves the crowns whole.
 */
let regarder: (x: number, z: number, cap: number, strength: number) => number | null
let sentiers: [number, number][][]

beforeAll(async () => {
  const map = cartesDuJeu().get('ext-v3ts4y--the-fall')!
  sentiers = map.items.filter(({ type }) => type === 'path').map(({ pts }) => pts as [number, number][])
  const W = buildExterior(map)
  new Scene().add(W.group)
  W.group.updateMatrixWorld(true)
  const sol = new WorldGround(W, null)
  const vue = new WorldSight(W, sol)
  const { engine, state, root, bones } = await essaiDada()
  const { camera } = engine.vp
  const world = {
    W,
    floor: null,
    cast: (ray: Ray, loin: number) => vue.cast(ray, loin),
    blockCamera: (a: Vector3, b: Vector3) => vue.blockCamera(a, b),
  }
  Object.assign(engine, { world, ground: (x: number, z: number) => sol.height(x, z) })
  Object.assign(state, { mouse: new Vector2(), guns: { pistol: {} } })
  // With the amount at 0 the view stays out of his eyes. The eye is read from the head bone's
  // world matrix, which must be up to date.
  state.fp = {
    amount: 0,
    set() {},
    eye: (out = new Vector3()) => out.setFromMatrixPosition(bones.head.matrixWorld),
  }
  // A function, so that each slot gets a vector of its own and writing to one leaves the others
  // alone.
  const noWall = () => new Vector4(0, 0, 0, -1)
  // These are the very objects that the state holds: they are changed in place further down, and
  // never replaced, so that the measurement sees the new values.
  const { uOccA, uOccB, crowns, plants } = (state.thinning = {
    uOccA: { value: new Vector4() },
    uOccB: { value: new Vector4() },
    uOccC: { value: noWall() },
    uOccD: { value: noWall() },
    house: [noWall(), noWall()],
    crowns: new Vector3(0, 0, CROWNS.way),
    plants: new Vector3(0, 0, CROWNS.way),
    bodies: new Vector3(),
  })
  const cameras = new Cameras(engine)
  const regard = new Regard({
    state,
    dada: { root, bones },
    vp: engine.vp,
    life: engine.life,
    world,
  } as unknown as Moteur)

  regarder = (x, z, cap, strength) => {
    root.position.set(x, sol.height(x, z), z)
    // Tried on a copy: if the collision pushes it more than a centimetre aside, the place is
    // taken.
    const libre = sol.collide(root.position.clone(), 0.35)
    if (Math.hypot(libre.x - x, libre.z - z) > 0.01) return null
    state.camYaw = state.rig!.yaw = cap
    root.updateMatrixWorld(true)
    // One camera serves all the places, so it gets about a second of steps to come round to this
    // one. Its position is read only afterwards.
    for (let t = 0; t < 1; t += PAS) cameras.updateCamera(PAS)
    cameras.leaveOutWalls()
    const { x: cx, y: cy, z: cz } = camera.position
    uOccA.value.set(cx, cy, cz, OCCLUSION_CONE.r)
    uOccB.value.set(x, root.position.y + OCCLUSION_CONE.chest, z, OCCLUSION_CONE.k)
    crowns.set(camera.position.distanceTo(root.position), strength, CROWNS.way)
    plants.set(CROWNS.low, strength, CROWNS.way)
    return regard.cache()
  }
})

it('sees him wherever he strays among the firs, which it would not through whole crowns', () => {
  const hasard = rngOf('écarts')
  let [vus, caches, sansTri] = [0, 0, 0]
  while (vus < PLACES) {
    const sentier = sentiers[Math.floor(hasard() * sentiers.length)]
    const [x0, z0] = sentier[Math.floor(hasard() * sentier.length)]
    // A draw of 0.25 at 10 gives 10 - 3.5 = 6.5; at 4 it would give 0.5, which is raised to 3.
    const [x, z] = [x0, z0].map(at => Math.max(3, at + (2 * hasard() - 1) * ECART))
    const cap = hasard() * 2 * Math.PI
    const part = regarder(x, z, cap, CROWNS.k)
    // A taken place doesn't count, so the loop draws on until 150 free ones are measured.
    if (part === null) continue
    vus++
    if (part > 0.5) caches++
    // The same place and heading with whole crowns; it can't be null, as the place has just been
    // found free.
    if (regarder(x, z, cap, 0)! > 0.5) sansTri++
  }
  expect(caches).toBe(0)
  // At least 7 of the 150 must be hidden by whole crowns, or the zero above would prove nothing.
  expect(sansTri / vus, 'the measurement itself').toBeGreaterThan(0.04)
})
