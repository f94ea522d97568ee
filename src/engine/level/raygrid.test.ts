import {
  BackSide,
  BoxGeometry,
  type BufferGeometry,
  DoubleSide,
  FrontSide,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  SphereGeometry,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { rng } from '../../shared/random'
import { buildRayGrid, gridWalk } from './raygrid'

const SIDES = [FrontSide, BackSide, DoubleSide] as const

function still<M extends Mesh>(mesh: M, place: (mesh: M) => void): M {
  place(mesh)
  mesh.updateMatrix()
  mesh.matrixAutoUpdate = false
  return mesh
}

it('answers as a test of every mesh would', () => {
  const random = rng(5)
  const between = (a: number, b: number) => a + (b - a) * random()
  const fine = new SphereGeometry(1, 32, 24)
  const shapes: BufferGeometry[] = [new BoxGeometry(1, 2, 1), fine, fine.toNonIndexed()]
  const meshes = Array.from({ length: 60 }, (_, i) =>
    still(new Mesh(shapes[i % 3], new MeshBasicMaterial({ side: SIDES[i % 3] })), mesh => {
      mesh.position.set(between(-30, 30), between(-2, 2), between(-30, 30))
      mesh.rotation.set(between(0, 3), between(0, 3), between(0, 3))
      mesh.scale.set(between(0.5, 3), between(0.5, 3), between(0.5, 3))
    }),
  )
  const trees = new InstancedMesh(shapes[0], new MeshBasicMaterial(), 20)
  for (let i = 0; i < 20; i++) {
    trees.setMatrixAt(i, new Matrix4().makeTranslation(between(-30, 30), 0, between(-30, 30)))
  }
  const rocks = new InstancedMesh(fine, new MeshBasicMaterial(), 80)
  const turned = new Mesh()
  for (let i = 0; i < 80; i++) {
    turned.position.set(between(-30, 30), between(-2, 2), between(-30, 30))
    turned.rotation.set(between(0, 3), between(0, 3), between(0, 3))
    turned.scale.setScalar(between(0.3, 1.5))
    turned.updateMatrix()
    rocks.setMatrixAt(i, turned.matrix)
  }
  meshes.push(
    still(trees, () => {}),
    still(rocks, mesh => mesh.scale.setScalar(0.8)),
    still(new Mesh(new BoxGeometry(200, 0.1, 200), new MeshBasicMaterial()), mesh => mesh.translateY(-3)),
  )
  const moving = new Mesh(shapes[1], new MeshBasicMaterial())
  const grid = buildRayGrid([...meshes, moving])
  expect(grid.stats).toEqual({ fixes: 62, mobiles: 1, toujours: 1 })
  moving.position.set(3, 0, 4)
  moving.updateMatrixWorld()

  let hits = 0
  for (let i = 0; i < 600; i++) {
    if (i === 300) {
      // half of them are taken away
      for (let k = 0; k < 40; k++) rocks.setMatrixAt(k, new Matrix4().makeScale(0, 0, 0))
      rocks.instanceMatrix.needsUpdate = true
    }
    const caster = new Raycaster(
      new Vector3(between(-40, 40), between(-2, 3), between(-40, 40)),
      new Vector3(between(-1, 1), i % 5 ? between(-0.2, 0.2) : -1, i % 7 ? between(-1, 1) : 0).normalize(),
      i % 3 ? 0 : between(0, 20),
      i % 2 ? Infinity : between(5, 60),
    )
    const { far } = caster
    const [wanted] = caster.intersectObjects([...meshes, moving], false)
    const found = grid.premier(caster)
    expect(caster.far).toBe(far)
    expect(found?.object).toBe(wanted?.object)
    expect(found?.instanceId).toBe(wanted?.instanceId)
    if (!wanted || !found) continue
    hits++
    expect(found.distance).toBeCloseTo(wanted.distance, 4)
    expect(found.point.distanceTo(wanted.point)).toBeLessThan(1e-3)
    expect(found.face!.normal.distanceTo(wanted.face!.normal)).toBeLessThan(1e-3)
    expect(found.faceIndex).toBe(wanted.faceIndex)
  }
  expect(hits).toBeGreaterThan(200)
})

it('leaves out what the raycaster does not see', () => {
  const hidden = still(new Mesh(new BoxGeometry(), new MeshBasicMaterial()), mesh => mesh.layers.set(3))
  const caster = new Raycaster(new Vector3(0, 0, 5), new Vector3(0, 0, -1))
  const grid = buildRayGrid([hidden])
  expect(grid.premier(caster)).toBeNull()
  caster.layers.enable(3)
  expect(grid.premier(caster)?.distance).toBeCloseTo(4.5)
})

it.each([
  ['along x', [0.5, 0.5, 1, 0, 0, 2.6], ['0,0 0', '1,0 0.5', '2,0 1.5', '3,0 2.5']],
  ['backwards, across the origin', [0.5, 0.25, -0.8, -0.6, 0, 1], ['0,0 0', '0,-1 0.417', '-1,-1 0.625']],
  ['straight down', [3.5, -1.5, 0, 0, 0, 100], ['3,-2 0']],
] as const)('gridWalk goes %s', (_name, [x, z, dx, dz, t0, t1], cells) => {
  const seen: string[] = []
  gridWalk(x, z, dx, dz, t0, t1, 1, (i, j, t) => {
    seen.push(`${i},${j} ${Number(t.toFixed(3))}`)
    return false
  })
  expect(seen).toEqual(cells)
})

it('gridWalk gives up after 4096 cells', () => {
  let cells = 0
  gridWalk(0, 0, 1, 0, 0, Infinity, 1, () => ++cells < 0)
  expect(cells).toBe(4096)
})
