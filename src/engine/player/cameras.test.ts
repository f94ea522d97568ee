import { Object3D, type Ray, Vector2, Vector3 } from 'three'
import { beforeEach, expect, it } from 'vitest'
import { essaiDada, STEP } from '../dev/essai-dada'
import { occlusionUniforms } from '../render/see-through'
import type { Engine, WorldRuntime } from '../types'
import { Cameras } from './cameras'

let dada: Awaited<ReturnType<typeof essaiDada>>
let cameras: Cameras
let camera: Engine['vp']['camera']

beforeEach(async () => {
  dada = await essaiDada()
  const { engine, state, bones } = dada
  camera = engine.vp.camera
  state.mouse = new Vector2()
  state.guns = { pistol: {} } as unknown as typeof state.guns
  state.fp = {
    amount: 0,
    set() {},
    eye: (out = new Vector3()) => out.setFromMatrixPosition(bones.head.matrixWorld),
  }
  cameras = new Cameras(engine)
  film(1)
})

/** A map with nothing but what stops the camera, which faces him. */
function enter(
  blockCamera: WorldRuntime['blockCamera'],
  {
    floor = null,
    ...more
  }: { floor?: string | null; stairs?: object[]; seuils?: object[]; house?: number; ends?: number } = {},
): void {
  const cast = ({ origin, direction }: Ray, far = 80) => {
    const at = (distance: number) => new Vector3().copy(direction).multiplyScalar(distance).add(origin)
    const distance = blockCamera(origin, at(far))
    return distance === null ? null : { distance, point: at(distance), normal: new Vector3(0, 0, 1) }
  }
  const obstacles = {
    cast(ax: number, az: number, bx: number, bz: number) {
      const [from, to] = [new Vector3(ax, 1.6, az), new Vector3(bx, 1.6, bz)]
      if (ax < (more.ends ?? -Infinity)) return 1
      const wall = more.house === undefined ? blockCamera : wallAt(() => more.house!)
      return Math.min(1, (wall(from, to) ?? Infinity) / from.distanceTo(to))
    },
  }
  const W = { obstacles, ...more }
  const voit: WorldRuntime['voit'] = (from, to) => blockCamera(from, to) === null
  const world = { collide: () => {}, vault: () => null, floor, W, blockCamera, cast, voit }
  dada.engine.world = world as unknown as WorldRuntime
}

/** Something behind him at this z, so wide to both sides. */
function wallAt(z: () => number, half = () => 9): WorldRuntime['blockCamera'] {
  return (from, to) => {
    const share = (from.z - z()) / (from.z - to.z)
    const x = from.x + (to.x - from.x) * share
    return share > 0 && share < 1 && Math.abs(x) < half() ? share * from.distanceTo(to) : null
  }
}

/** Largest way of the camera in one frame. */
function film(seconds: number): number {
  let most = 0
  const before = new Vector3().copy(camera.position)
  dada.run(seconds, () => {
    cameras.updateCamera(STEP)
    cameras.leaveOutWalls()
    cameras.chooseShoulder()
    most = Math.max(most, before.distanceTo(camera.position))
    before.copy(camera.position)
  })
  return most
}

it('stands behind his right shoulder, goes into his eyes to aim, and over a shoulder to aim aside', () => {
  const { state } = dada
  expect(camera.position.z).toBeCloseTo(-3, 1)
  expect(camera.position.x, 'his right lies at −x').toBeLessThan(-0.3)
  expect(camera.fov).toBeCloseTo(50, 1)

  state.mode = 'aim'
  state.aim.set(0, 1.3, 7)
  film(2)
  expect(camera.position.z).toBeGreaterThan(-0.2)
  expect([camera.near, Math.round(camera.fov)]).toEqual([0.02, 58])
  expect(state.fpK).toBeGreaterThan(0.95)

  state.aim.set(4, 1.3, 6)
  film(2)
  expect(state.shoulder, 'aims to his left').toBe(-1)
  expect(camera.position.x).toBeCloseTo(0.62, 1)
  expect(Math.round(camera.fov)).toBe(40)
})

it('stays before a shut door that has a crack just where the way to it leads', () => {
  const door = wallAt(() => -1.5)
  enter(door)
  film(2)
  const crack = camera.position.x * (-1.5 / camera.position.z)
  enter((from, to) => {
    const x = from.x + ((to.x - from.x) * (from.z + 1.5)) / (from.z - to.z)
    return Math.abs(x - crack) < 0.01 ? null : door(from, to)
  })
  film(2)
  expect(camera.position.z).toBeGreaterThan(-1.5)
})

it('never looks through his head, on any way into his eyes and out of them', () => {
  const { state, run } = dada
  /** How often it went in or out, looked at in each frame. */
  const passages = (change: () => void) => {
    change()
    let [count, inside] = [0, state.fpK === 1]
    run(2, () => {
      cameras.updateCamera(STEP)
      cameras.chooseShoulder()
      const far = camera.position.distanceTo(state.fp!.eye())
      if (state.fpK === 1) expect(far).toBeLessThan(0.3)
      else expect(far).toBeGreaterThan(0.9)
      if (inside !== (state.fpK === 1)) count++
      inside = state.fpK === 1
    })
    return count
  }
  expect([
    passages(() => {
      state.mode = 'aim'
      state.aim.set(0, 1.3, 7)
    }),
    passages(() => state.aim.set(4, 1.3, 6)),
    passages(() => state.aim.set(0, 1.3, 7)),
    passages(() => {
      state.mode = 'holster'
    }),
    passages(() => {
      state.mode = 'aim'
    }),
    passages(() => {
      dada.engine.life.dead = true
      state.mode = 'ready'
    }),
  ]).toEqual([1, 1, 1, 1, 1, 1])
})

it('sets out for his eyes once the gun is half drawn, each time, and stays there while he takes another', () => {
  const { state } = dada
  const share = (mode: 'aim' | 'ready', draw: number, seconds: number) => {
    Object.assign(state, { mode, draw })
    film(seconds)
    return Math.round(state.fpK)
  }
  expect(share('aim', 0.4, 0.5)).toBe(0)
  expect(share('aim', 0.6, 1)).toBe(1)
  expect(share('aim', 0, 1)).toBe(1)
  share('ready', 1, 0.2)
  expect(share('aim', 0, 1)).toBe(0)
})

it('follows ledges and sudden starts without a jump', () => {
  const { root, state, moves } = dada
  moves.update = () => {}
  root.position.y = 0.4
  expect(film(0.5), 'a ledge of 0.4 m').toBeLessThan(0.06)
  expect(camera.position.y).toBeCloseTo(2.5, 1)
  state.vel.z = 3
  expect(film(STEP), 'of the 0.05 m that he went').toBeLessThan(0.025)
  // Put elsewhere, it is there at once.
  root.position.set(20, 0.4, 0)
  film(STEP)
  expect(camera.position.x).toBeCloseTo(19.6, 1)
})

it('comes in before a wall, goes into it when it is close, and lets a post go by', () => {
  let [wall, half] = [-1.5, 9]
  enter(
    wallAt(
      () => wall,
      () => half,
    ),
  )
  film(1)
  expect(camera.position.z).toBeGreaterThan(-1.3)
  expect(camera.position.z).toBeLessThan(-1.1)
  wall = -0.5
  film(1)
  expect(camera.position.z, 'behind it').toBeLessThan(-0.8)
  wall = -9
  film(4)
  ;[wall, half] = [-1, 0.3]
  film(0.1)
  expect(camera.position.z, 'a trunk that goes by').toBeLessThan(-1.8)
  film(2)
  expect(camera.position.z, 'one that stays').toBeGreaterThan(-1.2)
  wall = -9
  film(4)
  ;[wall, half] = [-1, 9]
  film(STEP)
  expect(camera.position.z, 'a wall that a turn brings behind him').toBeGreaterThan(-1.2)
  wall = -9
  film(0.1)
  expect(camera.position.z, 'out slowly').toBeGreaterThan(-1.8)
})

it.each(['holster', 'ready'] as const)(
  'keeps him in the picture as he backs up to a wall and walks away from it, without a leap: %s',
  mode => {
    const { state } = dada
    const { uOccC } = (state.thinning = occlusionUniforms())
    let wall = -2.4
    enter(wallAt(() => wall))
    state.mode = mode
    film(3)
    let [most, within] = [0, 0]
    for (let t = -2; t < 2; t += STEP) {
      wall = -0.35 - Math.max(0, 1.5 * Math.abs(t) - 1)
      most = Math.max(most, film(STEP))
      expect(camera.position.distanceTo(state.fp!.eye())).toBeGreaterThan(0.9)
      const beyond = wall - camera.position.z
      if (beyond > 0) within++
      const { z, w } = uOccC.value
      if (Math.abs(beyond) > 0.1) expect(z * wall < w, 'the wall is left out').toBe(beyond > 0)
    }
    expect(within).toBeGreaterThan(20)
    expect(most).toBeLessThan(0.15)
  },
)

it.each([
  ['holster', 1.3],
  ['ready', 1.3],
  ['ready', 3.5],
] as const)(
  'comes softly after him through a doorway, and of its wall nothing is drawn: %s at %s m/s',
  (mode, pace) => {
    const { state, root, moves } = dada
    const { uOccC, house } = (state.thinning = occlusionUniforms())
    moves.update = () => {}
    const doorway = { floor: 'f0', x: 0, y: 0, z: 0, n: [0, -1], u: [-1, 0], w: 1.2, thickness: 0.24 }
    enter(() => null, { floor: 'f0', seuils: [doorway] })
    state.mode = mode
    const stand = (z: number) => root.position.setZ(z)
    stand(-1)
    film(2)
    expect(camera.position.z, 'before it').toBeLessThan(-3.8)
    let most = 0
    for (let z = -1; z < pace; z += pace * STEP) {
      stand(z)
      // Two pictures may come at the same moment.
      cameras.updateCamera(0)
      most = Math.max(most, film(STEP))
    }
    expect(camera.position.z, 'a second later').toBeGreaterThan(-0.2)
    expect(most / STEP, 'metres a second').toBeLessThan(pace + 5)
    stand(0.4)
    film(2)
    expect(camera.position.z, 'close behind it').toBeLessThan(-0.4)
    for (const { w } of [uOccC.value, house[0]]) expect(w).toBeCloseTo(0.04, 1)
    // Somebody else's doorway is no wall.
    doorway.x = 3
    film(3)
    expect(camera.position.z).toBeLessThan(-2.4)
  },
)

it("leaves out the thing behind him, and of the house's walls only one that it is in", () => {
  const { state } = dada
  const { uOccC, house } = (state.thinning = occlusionUniforms())
  const leftOut = (wall: number, ends?: number) => {
    enter(
      wallAt(() => -0.5),
      { house: wall, ends },
    )
    film(2)
    return [uOccC.value, house[0]].map(({ z }) => z > 0.9)
  }
  expect(leftOut(-2)).toEqual([true, false])
  expect(leftOut(-0.95)).toEqual([true, true])
  expect([leftOut(-0.95, 0), leftOut(-2, 0)], 'it ends behind him').toEqual([
    [true, true],
    [true, false],
  ])
  // Put there from far away, he has the camera behind him.
  dada.root.position.x = 5
  film(STEP)
  dada.root.updateMatrixWorld(true)
  film(STEP)
  expect(camera.position.distanceTo(state.fp!.eye())).toBeLessThan(1.2)
})

it.each(['holster', 'ready'] as const)(
  'stays in his storey where there is only the next behind him: %s',
  mode => {
    const { engine, state } = dada
    state.mode = mode
    engine.ground = (_x, z) => (z < -1 ? 5.2 : 0)
    enter(() => null, { floor: 'cave' })
    state.pitch = 0.1
    film(2)
    expect(camera.position.y).toBeLessThan(2.3)
  },
)

it('stands aside of him while somebody talks, with both in the picture, and comes back', () => {
  const { state, bones, root } = dada
  root.updateMatrixWorld(true)
  const head = new Object3D()
  const other = { bones: { head } } as unknown as typeof state.talk
  const seen = (point: Vector3) => point.project(camera)
  /** Where the wall beside him stands. */
  let wall = 9
  enter((_from: Vector3, to: Vector3) => (to.x > wall && Math.abs(to.x) > 0.5 ? 0.1 : null))
  for (const [x, z] of [
    [0, 0.8],
    [0.9, 1.5],
    [-1, 9],
  ])
    for (wall of [9, 1.2]) {
      head.position.set(x, 1.6, z)
      head.updateMatrixWorld()
      state.talk = other
      film(1)
      camera.updateMatrixWorld()
      const his = seen(new Vector3().setFromMatrixPosition(bones.head.matrixWorld))
      const theirs = seen(head.position.clone())
      expect(Math.abs(his.x - theirs.x), 'side by side').toBeGreaterThan(0.3)
      for (const { x, y, z } of [his, theirs])
        expect([Math.abs(x) < 0.8, y > 0, y < 0.8, z < 1]).not.toContain(false)
      expect(camera.position.x).toBeLessThan(wall)
      state.talk = null
      film(2)
      expect(camera.position.z).toBeCloseTo(-3, 1)
    }
  // A wall behind him is left out again once he is seen from before it.
  const { uOccC } = (state.thinning = occlusionUniforms())
  enter(wallAt(() => -0.5))
  film(1)
  expect(uOccC.value.z).toBe(1)
  head.position.set(1.5, 1.6, 0.3)
  head.updateMatrixWorld()
  state.talk = other
  film(1)
  expect([camera.position.z > -0.5, uOccC.value.z]).toEqual([true, 0])
  state.talk = null
  film(2)
  expect(uOccC.value.z).toBe(1)
  enter((_from: Vector3, to: Vector3) => (to.x > wall && Math.abs(to.x) > 0.5 ? 0.1 : null))
  film(4)
  // Nor does it go into the next room for that.
  const doorway = { floor: 'f0', x: 0, y: 0, z: -0.5, n: [0, 1], u: [1, 0], w: 1.2, thickness: 0.24 }
  enter(() => null, { floor: 'f0', seuils: [doorway] })
  state.talk = other
  film(2)
  expect(camera.position.z).toBeGreaterThan(-1.1)
  state.talk = null
  enter((_from: Vector3, to: Vector3) => (to.x > wall && Math.abs(to.x) > 0.5 ? 0.1 : null))
  film(4)
  // Walls on both sides leave it where it is.
  wall = -9
  state.talk = other
  film(1)
  expect(camera.position.z).toBeCloseTo(-3, 1)
})

it('comes in behind his back beside a long wall, and not for a trunk', () => {
  let from = -9
  enter((a: Vector3, b: Vector3) => {
    const share = (a.x + 0.5) / (a.x - b.x)
    return b.x < -0.5 && a.z + (b.z - a.z) * share > from ? share * a.distanceTo(b) : null
  })
  film(2)
  expect(camera.position.x).toBeGreaterThan(-0.25)
  from = -0.3
  film(2)
  expect(camera.position.x).toBeLessThan(-0.4)
})

it('stays out of a staircase, and hangs over the steps that he comes down', () => {
  const { root } = dada
  const flight = { x: 0, y: -2.5, w: 2, d: 4, rot: 0, e0: 0, e1: 3.6 }
  enter(() => null, { stairs: [flight] })
  film(1)
  // They climb away from him, and three metres behind they are higher than his camera.
  expect(camera.position.y).toBeGreaterThan(2.5)
  Object.assign(flight, { rot: 180, y: -3.5 })
  film(1)
  expect(camera.position.z, 'before its high end').toBeGreaterThan(-1.6)
  // One that passes behind him is no way for the camera.
  Object.assign(flight, { rot: 90, y: -3, e1: 5.2 })
  film(2)
  expect(camera.position.z, 'before its side').toBeGreaterThan(-2)
  expect(camera.position.y).toBeLessThan(2.3)
  expect(root.position.z).toBe(0)
})

it('looks for walls along real ways only, even when he is set down inside a staircase', () => {
  const flight = { x: 0, y: 0, w: 9, d: 9, rot: 90, e0: 0, e1: 5.2 }
  const blockCamera = (from: Vector3, to: Vector3) => {
    expect(from.distanceTo(to)).not.toBeNaN()
    return null
  }
  enter(blockCamera, { stairs: [flight] })
  film(1)
  expect(camera.position.z).toBeGreaterThan(-1)
})

it('comes down a staircase behind him without a hop', () => {
  const { root, state, moves } = dada
  moves.update = () => {}
  // From a floor 3.6 m up, whose slab begins behind the first step, down to z = 2.
  const flight = { x: 0, y: 0, w: 2, d: 4, rot: 0, e0: 0, e1: 3.6 }
  enter(
    (from: Vector3, to: Vector3) => {
      const share = (from.y - 3.6) / (from.y - to.y)
      const under = share > 0 && share < 1 && from.z + (to.z - from.z) * share < -2
      return under ? share * from.distanceTo(to) : null
    },
    { stairs: [flight] },
  )
  for (const mode of ['ready', 'holster'] as const) {
    state.mode = mode
    const at = (z: number) => root.position.set(0, 3.6 * Math.min(1, Math.max(0, 0.5 - z / 4)), z)
    at(-4)
    film(2)
    let most = 0
    for (let z = -4; z < 6; z += 1.5 * STEP) {
      at(z)
      most = Math.max(most, film(STEP))
    }
    expect(most, mode).toBeLessThan(0.06)
  }
})

it('stays above the ground and before the wall, however low he is', () => {
  const { state, moves } = dada
  state.mode = 'holster'
  state.explore.pitch = 0.55
  film(2)
  moves.toggleCrouch()
  film(2)
  expect(camera.position.y, 'on the range').toBeGreaterThanOrEqual(0.3)
  enter(wallAt(() => -1.5))
  state.explore.pitch = 0
  film(2)
  expect(moves.crouch).toBe(true)
  expect(camera.position.z, 'before it').toBeGreaterThan(-1.5)
})

it('changes the shoulder only between two fights', () => {
  const { state } = dada
  state.mode = 'aim'
  state.aim.set(0, 1.3, 7)
  film(1)
  state.kickT = 0
  state.aim.set(4, 1.3, 6)
  film(1)
  expect([state.shoulder, state.fpK]).toEqual([0, 1])
  state.kickT = 3
  film(1)
  expect(state.shoulder).toBe(-1)
  const monster = { c: { root: { position: new Vector3(0.3, 0, 0.8) } } }
  dada.engine.horde = {
    list: [monster],
    standing: () => true,
    onOneLevel: () => true,
    at: () => monster.c.root.position,
  } as unknown as Engine['horde']
  film(1)
  expect(state.shoulder, 'with one at his throat').toBe(0)
})

it('keeps a view that a script sets', () => {
  const { state } = dada
  state.view = { pos: new Vector3(1, 2, 3), look: new Vector3(1, 2, 9) }
  film(STEP)
  expect(camera.position.toArray()).toEqual([1, 2, 3])
  expect(cameras.aimCamera.position).toEqual(camera.position)
  state.view = null
  film(STEP)
  expect(camera.position.z).toBeLessThan(-2)
})

it('looks over no sights while his hands are at something else', () => {
  const { engine, state, moves } = dada
  const sights = new Vector3(0, 0.4, 0.2)
  const gun = { world: (_at: Vector3, out: Vector3) => out.copy(sights) }
  Object.assign(engine.weapons, { shotgun: { eye: { at: [0, 0, 0], k: 0.85, up: 0 } } })
  Object.assign(state.guns, { shotgun: gun })
  Object.assign(state, { weapon: 'shotgun', mode: 'aim', draw: 1, sh: 1 })
  film(2)
  expect(camera.position.y).toBeLessThan(0.9)
  moves.gesture('mx.crouch', { to: 3 })
  film(1.5)
  expect(camera.position.y).toBeGreaterThan(1)
})
