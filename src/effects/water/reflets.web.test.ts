/*
 * Checks the mirrors in real pictures: worlds are put together by hand, rendered with WebGL at 96
 * by 54, and judged by the colour of single pixels, the names of what is drawn and the counters in
 * `stats`. `show` installs the reflections and puts the world alone in the scene; `frame` then
 * advances it and renders. Renderer, scene, camera and settings are shared by the tests, so the
 * settings are put back after each, and `show` empties the scene before it adds a world.
 */
import {
  Box3,
  BoxGeometry,
  Color,
  Group,
  HemisphereLight,
  InstancedMesh,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  type Object3D,
  PlaneGeometry,
  Vector3,
} from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { buildExterior } from '../../world/build'
import { newItem } from '../../world/map-model'
import { materialForKind } from '../../world/models/batch'
import type { MapWorld } from '../../world/types'
import { advance, bareWorld, GROUND_HEIGHT, rainyMap, readCanvas, screenHost } from '../dev/essais'
import { PUDDLE_PASSES } from './flaques'
import { REFLECTION_SETTINGS, ReflectionTarget, renderMirror } from './miroirs'
import { REFLECTION_PASSES } from './reflets'

const [W, H] = [96, 54]
const { renderer, scene, camera } = screenHost(W, H).vp
const gl = renderer.getContext()
/**
 * A deep copy, as the tests also write to the nested `sol`. It is cloned again after each test, or
 * the next one would write to the defaults themselves.
 */
const DEFAULTS = structuredClone(REFLECTION_SETTINGS)

afterEach(() => {
  Object.assign(REFLECTION_SETTINGS, structuredClone(DEFAULTS))
  vi.restoreAllMocks()
})

function show(world: MapWorld, eye: Vector3, at: Vector3): NonNullable<MapWorld['reflets']> {
  // Without a limit no mirror is skipped for its cost, so results don't depend on how fast the
  // machine is.
  REFLECTION_SETTINGS.budget = REFLECTION_SETTINGS.sol.budget = Number.POSITIVE_INFINITY
  REFLECTION_PASSES.reflets!(world)
  scene.clear().add(world.group, new HemisphereLight('#fff', '#000', 0.5))
  scene.background = new Color('#001')
  camera.position.copy(eye)
  camera.lookAt(at)
  frame(world)
  return world.reflets!
}

function frame(world: MapWorld): void {
  advance(world, 0, 0.01)
  renderer.render(scene, camera)
}

function colourAt(point: Vector3): number[] {
  // Turns -1..1 into a column and a row counted from the bottom: the centre gives column 48 and
  // row 27, so index 27 * 96 + 48 = 2640.
  const { x, y } = point.clone().project(camera)
  return readCanvas(renderer)[Math.floor(((y + 1) / 2) * H) * W + Math.floor(((x + 1) / 2) * W)]
}

function block(
  side: number,
  x: number,
  y: number,
  z: number,
  material: Material = new MeshLambertMaterial(),
): Mesh {
  const mesh = new Mesh(new BoxGeometry(side, side, side), material)
  mesh.position.set(x, y, z)
  return mesh
}

const lamp = (side: number, x: number, y: number, z: number, color = '#f00') =>
  block(side, x, y, z, new MeshBasicMaterial({ color }))

function sheet(material: Material, side: number, x: number, y: number, z: number): Mesh {
  return new Mesh(new PlaneGeometry(side, side).rotateX(-Math.PI / 2).translate(x, y, z), material)
}

/** A hall of 8 m with a marble floor, beside a closet. */
function hall(marble = new MeshLambertMaterial({ color: '#333' })): MapWorld {
  const rooms = [0, 8].map(x => ({
    o: newItem('room', { id: `roo-${x}`, name: x ? 'Closet' : 'Hall' }),
    pts: [],
    bb: [x, 0, x + 8, 8],
  }))
  const floor = sheet(marble, 8, 4, 0, 4)
  floor.userData = { lustre: (marble.userData.lustre = 0.95), itemId: 'roo-0' }
  const world = Object.assign(bareWorld(), {
    polys: rooms,
    floors: [],
    items: new Map(rooms.map(({ o }) => [o.id, o])),
  })
  world.group.add(floor)
  return world
}
const IN_HALL = [new Vector3(4, 1, 7.5), new Vector3(4, 0, 3)] as const

/** The names of what is drawn into mirrors in a frame. */
function mirrored(world: MapWorld): string[] {
  const names: string[] = []
  const draw = renderer.renderBufferDirect
  const spy = vi.spyOn(renderer, 'renderBufferDirect').mockImplementation((...args) => {
    // What is drawn for another camera than the viewer's counts as mirrored. The true method still
    // runs, so the picture comes out as usual.
    if (args[0] !== camera) names.push(args[4].name)
    draw.apply(renderer, args)
  })
  frame(world)
  spy.mockRestore()
  return names.sort()
}

test('targets are a share of the screen, and only what the mirror covers is drawn', () => {
  const screen = {
    getDrawingBufferSize: (size: { set(x: number, y: number): never }) => size.set(1280, 720),
  } as never
  const target = new ReflectionTarget()
  const puddle = (z: number) => [{ box: new Box3(new Vector3(-0.1, 0, z), new Vector3(0.1, 0, z + 0.2)) }]
  camera.position.set(0, 2, 0)
  camera.lookAt(0, 0, -8)
  camera.updateMatrixWorld()
  renderMirror(target, screen, camera, 0, puddle(-8))
  // A third of 1280 by 720, rounded: 1280 / 3 = 426.7 gives 427.
  expect([target.width, target.height]).toEqual([427, 240])
  expect(target.viewport.width).toBeLessThan(50)
  // This puddle lies behind the camera, and the viewport expected is the whole target, here half
  // the screen: 640 by 360.
  renderMirror(target, screen, camera, 0, puddle(3), 0.5, 90)
  expect(target.viewport.toArray()).toEqual([0, 0, 640, 360])
})

test('a floor shows a lamp where a mirror would, and nothing from under itself; also in a second world', () => {
  const marble = new MeshLambertMaterial({ color: '#333' })
  // Both turns share one marble, so the second world has to take it over from the first. Its lamp
  // stands where the first turn checked for darkness.
  for (const x of [3, 5]) {
    const world = hall(marble)
    world.group.add(
      lamp(0.6, x, 1, 3),
      lamp(4, 4, -1.9, 7, '#0f0').translateY(-0.2),
      block(0.6, 6.5, 0.3, 3, marble),
    )
    const { stats } = show(world, ...IN_HALL)
    // The image of a lamp at height 1 over a floor at 0 appears at height -1. The green cube
    // reaches from -4.1 to -0.1, under the floor, and must not show.
    expect(colourAt(new Vector3(x, -1, 3))[0]).toBeGreaterThan(150)
    expect(Math.max(...colourAt(new Vector3(8 - x, -1, 3)))).toBeLessThan(40)
    expect([stats.sol?.room, gl.getError()]).toEqual(['Hall', gl.NO_ERROR])
    REFLECTION_SETTINGS.on = false
    frame(world)
    expect(colourAt(new Vector3(x, -1, 3))[0]).toBeLessThan(40)
    REFLECTION_SETTINGS.on = true
  }
})

test('a floor leaves out what is small, faint, flat, hung on a wall or in another room', () => {
  const world = hall()
  const placed = (geometry: BoxGeometry, y: number) => {
    const mesh = new InstancedMesh(geometry, new MeshLambertMaterial(), 1)
    mesh.setMatrixAt(0, new Matrix4().makeTranslation(4, y, 2))
    return mesh
  }
  // Three of these must show. The flame is smaller than the cup yet stays, being unlit; the closet
  // juts into the hall from x = 7.7 but belongs to the room next door by its itemId.
  const things: Record<string, Object3D> = {
    table: block(1, 4, 0.5, 3),
    flame: lamp(0.05, 4, 1, 2),
    chair: placed(new BoxGeometry(), 0.5),
    cup: block(0.1, 4, 1, 3),
    pane: block(1, 3, 1, 3, new MeshLambertMaterial({ transparent: true })),
    rug: sheet(new MeshLambertMaterial({ side: 2 }), 2, 4, 0.02, 4),
    picture: placed(new BoxGeometry(1, 1, 0.05), 1.6),
    closet: Object.assign(block(1, 8.2, 0.5, 1), { userData: { itemId: 'roo-8' } }),
    ghost: Object.assign(block(1, 5, 0.5, 3), { userData: { noReflet: true } }),
  }
  for (const [name, thing] of Object.entries(things)) world.group.add(Object.assign(thing, { name }))
  show(world, ...IN_HALL)
  expect(mirrored(world)).toEqual(['chair', 'flame', 'table'])
})

test('one pass a frame; one that fails leaves everything as it was', () => {
  const world = hall()
  const bomb = lamp(1, 4, 1, 3)
  world.group.add(bomb)
  const api = show(world, ...IN_HALL)
  // No advance comes before this render, so no pass is due and the count stays at 1.
  renderer.render(scene, camera)
  expect(api.stats.frames).toBe(1)

  const after = vi.fn()
  api.during(() => after)
  const state = () =>
    JSON.stringify([scene.toJSON().object, renderer.getRenderTarget(), renderer.shadowMap.autoUpdate])
  const before = state()
  vi.spyOn(renderer, 'render').mockImplementation(() => {
    throw new Error('perdu')
  })
  advance(world, 0, 0.01)
  expect(() => api.pass(renderer, scene, camera)).toThrow('perdu')
  expect(after).toHaveBeenCalledOnce()
  expect(state()).toBe(before)
})

test('a floor over its budget is drawn every other frame, and keeps its image between', () => {
  const world = hall()
  const api = show(world, ...IN_HALL)
  // Even a mean cost of 0 exceeds -1. `show` drew pass 1; of passes 2 to 7 the even ones draw,
  // which makes 4, and the last is a skipped one whose strength is still 1.
  REFLECTION_SETTINGS.sol.budget = -1
  for (let i = 0; i < 6; i++) frame(world)
  expect([api.stats.frames, api.uniforms.floors.uReflK.value]).toEqual([4, 1])
})

// The two drops lie on either side of the 0.35 m below which planes are merged.
test.each([
  [0.3, 1],
  [0.4, 2],
])('puddles %f m above a pond take %d mirrors, and both show a lamp', (drop, mirrors) => {
  const world = buildExterior(rainyMap())
  PUDDLE_PASSES.puddles!(world)
  const level = GROUND_HEIGHT + 0.095
  world.terrain.visible = false
  world.group.add(
    sheet(materialForKind('water'), 6, 23, level - drop, 16),
    new Group().add(lamp(30, 16, 17, -12)),
  )
  const { stats } = show(world, new Vector3(19, 3, 26), new Vector3(19, 1, 18))
  expect(stats.mirrors).toBe(mirrors)
  const { position, aWater } = world.puddles!.mesh.geometry.attributes
  // Picks a puddle vertex within 2 m of (17, 18) whose `aWater` is above 0, the limit for the
  // mirror's tiles.
  const deep = Array.from({ length: position.count }, (_, i) => i).find(
    i => aWater.getX(i) > 0.03 && Math.hypot(position.getX(i) - 17, position.getZ(i) - 18) < 2,
  )!
  for (const point of [
    new Vector3().fromBufferAttribute(position, deep),
    new Vector3(22, level - drop, 17),
  ]) {
    const [red, green] = colourAt(point)
    expect(red).toBeGreaterThan(green + 60)
  }
  expect(gl.getError()).toBe(gl.NO_ERROR)
})
