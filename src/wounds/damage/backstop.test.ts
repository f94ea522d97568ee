/*
 * Checks where the wall is put for two viewpoints, and how its opacity follows the distance of the
 * eye from its face.
 */
import { Group, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { BackstopWall } from './backstop'

const at = (x: number, y: number, z: number) => ({ position: new Vector3(x, y, z) })

it('stands behind the body and fades before it gets into the view', () => {
  const wall = new BackstopWall(new Group())
  const { mesh } = wall
  expect(mesh.visible).toBe(false)
  wall.set(true, at(0, 5, 0), null)
  // Without a body it is placed from the origin: 1.45 m to the face plus half of 0.12 makes 1.51,
  // and the viewer's height doesn't count.
  expect(mesh.position.toArray()).toEqual([0, 1.25, -1.51])

  wall.set(true, at(3, 1.6, 0), null)
  expect(mesh.position.x).toBeCloseTo(-1.51)
  const face = -1.45
  for (const [distance, opacity] of [
    [0.2, 0.15 / 0.35],
    [0.5, 1],
    [0.01, 0],
    [-1, 0],
    [2, 1],
  ] as const) {
    wall.update(at(face + distance, 1.6, 0))
    expect(mesh.visible).toBe(opacity > 0)
    expect(mesh.material.opacity).toBeCloseTo(opacity)
    expect([mesh.material.transparent, mesh.material.depthWrite]).toEqual([opacity < 1, opacity === 1])
  }
})
