import {
  BoxGeometry,
  DirectionalLight,
  Group,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Ray,
  Scene,
  Vector3,
} from 'three'
import { expect, it, vi } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import type { Viewport } from '../../world/render/viewport'
import { CollisionGrid } from '../../world/scene/collision'
import type { JumpEdge, MapDocument, MapItem, MapWorld } from '../../world/types'
import type { VaultingMoves } from '../types'
import { enterWorld } from './load-map'
import { vault } from './vault'
import { WorldGround } from './world-ground'
import { WorldSight } from './world-sight'

function stage(): Viewport {
  const lights = {
    hemi: new HemisphereLight(),
    key: new DirectionalLight(),
    fill: new DirectionalLight(),
    rim: new DirectionalLight(),
  }
  return {
    scene: new Scene(),
    camera: new PerspectiveCamera(),
    renderer: { render() {}, shadowMap: { render() {} } },
    lights,
    floor: new Mesh(),
    spot: new Group(),
    spotBulb: new Group(),
  } as unknown as Viewport
}

const exterior = (...items: MapItem[]): MapDocument => ({
  ...newMap('exterieur', { size: [40, 30] }),
  items,
})

it.each([
  ['no spawn', [], [20, 15, Math.PI]],
  ['turned by 90°', [{ x: 3, y: 4, rot: 90 }], [3, 4, Math.PI / 2]],
  ['turned by 180°', [{ x: 3, y: 4, rot: 180 }], [3, 4, 0]],
  ['turned by −90°', [{ x: 3, y: 4, rot: -90 }], [3, 4, -Math.PI / 2]],
  ['turned all the way', [{ x: 3, y: 4, rot: 360 }], [3, 4, Math.PI]],
  [
    'the last of two',
    [
      { x: 3, y: 4 },
      { x: 5, y: 6 },
    ],
    [5, 6, Math.PI],
  ],
] as const)('Dada starts where the map says: %s', (_name, spawns, [x, z, yaw]) => {
  const { spawn } = enterWorld(exterior(...spawns.map(spawn => newItem('spawn', spawn))), stage())
  expect([spawn.x, spawn.z]).toEqual([x, z])
  expect(spawn.yaw).toBeCloseTo(yaw)
})

it('tells the kinds of ground, and what a ray meets first', () => {
  const map = exterior()
  map.terrain!.ground[0] = map.grounds!.indexOf('gravier')
  map.terrain!.ground[1] = map.grounds!.indexOf('boue')
  const world = enterWorld(map, stage())
  expect([1, 3, 5].map(x => [world.groundName(x, 1), world.groundKind(x, 1)])).toEqual([
    ['gravier', 'pierre'],
    ['boue', 'terre'],
    ['herbe', 'gazon'],
  ])
  const down = world.cast(new Ray(new Vector3(1, 2, 1), new Vector3(0, -1, 0)))!
  expect(down.distance).toBeCloseTo(2, 2)
  expect(down.surface).toBe('pierre')
  expect(world.collide(new Vector3(-9, 5, 99)).toArray()).toEqual([0.5, 0, 29.5])
})

// ------------------------------------------------------------------------------------------------- floors

/** A platform of 4 × 4 m for each elevation, one beside the other, over a hall; stairs lead up at x = 20. */
function house(...elevations: number[]): WorldGround {
  const floors = [0, ...elevations].map((elevation, i) => ({ id: `f${i}`, elevation }))
  const room = (floor: string, x0: number, x1: number) => {
    const pts = [
      [x0, 0],
      [x1, 0],
      [x1, 4],
      [x0, 4],
    ]
    return { o: { type: 'room' }, pts, bb: [x0, 0, x1, 4], floor }
  }
  const polys = [room('f0', 0, 30), ...elevations.map((_, i) => room(`f${i + 1}`, 4 * i + 4, 4 * i + 8))]
  polys.push(room('f1', 18, 22))
  const stairs = [{ x: 20, y: 2.2, w: 1, d: 3, rot: 0, e0: 0, e1: elevations[0], holeFloor: 'f1' }]
  const world = { kind: 'interieur', floors, polys, stairs, size: [30, 4], obstacles: new CollisionGrid() }
  return new WorldGround(world as unknown as MapWorld, null)
}

it('steps up by 0.45 m, not by 0.5 m, and onto what lies higher only where nothing else is', () => {
  const ground = house(0.45, 0.5)
  expect(ground.height(6, 2, 0)).toBe(0.45)
  expect(ground.height(10, 2, 0)).toBe(0)
  expect(ground.height(10, 2, 0.05)).toBe(0.5)
  const cellar = house(3)
  expect(cellar.height(6, 2, -9)).toBe(0)
})

it('walks on the stairs in the hole of the floor above', () => {
  const ground = house(2.8)
  expect(ground.height(20, 3.8, 0)).toBe(0)
  expect(ground.height(20, 2.2, 1.4)).toBeCloseTo(1.4)
  expect(ground.height(20, 2.2, 2.8)).toBeCloseTo(1.4)
  expect(ground.height(18.5, 2, 2.8)).toBe(2.8)
  const dada = new Vector3(20, 0, 3.6)
  ground.followed = () => dada
  while (dada.z > 0.52) {
    dada.z -= 0.05
    ground.collide(dada)
  }
  expect([dada.y, ground.floor]).toEqual([2.8, 'f1'])
})

it('a floor that is set holds until Dada himself collides', () => {
  const ground = house(2.8)
  const dada = new Vector3(6, 0, 2)
  ground.followed = () => dada
  ground.floor = 'f7'
  expect(ground.floor).toBe('f0')
  ground.floor = 'f1'
  expect(ground.collide(new Vector3(6, 0, 2)).y).toBe(0)
  expect(ground.floor).toBe('f1')
  expect(ground.collide(dada).y).toBe(2.8)
  dada.y = 0
  expect(ground.floor).toBe('f0')
})

// -------------------------------------------------------------------------------------------------- sight

const glass = new MeshBasicMaterial({ transparent: true, name: 'glass' })
const wall = new MeshBasicMaterial({ name: 'brick' })
const hedge = new MeshBasicMaterial({ name: 'haie:feuillage' })

/** Sheets across the way from z = 0 to z = 20, one each metre. */
function sheets(...materials: MeshBasicMaterial[]): WorldSight {
  const pick = materials.map((material, i) => {
    const mesh = new Mesh(new BoxGeometry(4, 4, 0.01), material)
    mesh.position.z = i + 1
    mesh.updateMatrix()
    mesh.matrixAutoUpdate = false
    return mesh
  })
  const world = { kind: 'exterieur', pick, floors: [], stairs: [], polys: [], obstacles: new CollisionGrid() }
  return new WorldSight(world as unknown as MapWorld, new WorldGround(world as unknown as MapWorld, null))
}
const A = new Vector3(0, 0, 0)
const B = new Vector3(0, 0, 20)

it.each<[string, MeshBasicMaterial[], boolean]>([
  ['five panes and a wall', [...Array(5).fill(glass), wall], false],
  ['six panes and a wall', [...Array(6).fill(glass), wall], true],
  ['a hedge', [hedge], true],
  ['a wall', [wall], false],
])('voit looks past %s', (_name, materials, seen) => {
  const sight = sheets(...materials)
  expect(sight.voit(A, B)).toBe(seen)
  expect(sight.vue(A, B)).toBe(false)
})

it('the camera stops at walls and passes hedges', () => {
  expect(sheets(hedge, wall).blockCamera(A, B)).toBeCloseTo(1.995)
  expect(sheets(hedge).blockCamera(A, B)).toBeNull()
})

it.each([
  ['carrelage', 'pierre'],
  ['cartouche', 'pierre'],
  ['carrosserie', 'métal'],
  ['birch bark card', 'bois'],
  ['grass card', 'feuillage'],
])('%s is hit as %s', (name, surface) => {
  const hit = sheets(new MeshBasicMaterial({ name })).cast(new Ray(A, new Vector3(0, 0, 1)))
  expect(hit?.surface).toBe(surface)
})

// -------------------------------------------------------------------------------------------------- vault

it.each([
  ['head on', { x: 5, z: 0.6, vx: 0, vz: -3 }, 'haie'],
  ['at its end', { x: 0.2, z: 0.6, vx: 0, vz: -3 }, null],
  ['along it', { x: 5, z: 0.6, vx: 3, vz: -1 }, null],
  ['from too far', { x: 5, z: 1.2, vx: 0, vz: -3 }, null],
  ['too slowly', { x: 5, z: 0.6, vx: 0, vz: -0.5 }, null],
])('Dada runs at a fence %s', (_name, { x, z, vx, vz }, tag) => {
  const fence: JumpEdge = { ax: 0, az: 0, bx: 10, bz: 0, r: 0.1, top: 0.9, tag: 'haie' }
  const leap = vi.fn(() => true)
  const moves = { vaultTag: null, vaultReach: 0.7, act: null, crouch: false, vault: leap }
  const found = vault(
    [fence],
    new Vector3(x, 0, z),
    new Vector3(vx, 0, vz),
    moves as unknown as VaultingMoves,
  )
  expect(found).toBe(tag)
  if (tag)
    expect(leap).toHaveBeenCalledWith(expect.closeTo(1.08), 0, -1, expect.closeTo(1.5), 'haie', 0.9, 0.6)
  else expect(leap).not.toHaveBeenCalled()
})
