/*
 * Checks the solid round a bullet's channel: its size and ends, the coarse ball test, and a cut
 * that merely touches a triangle. The tests share one channel, 0.1 m along z and wider at its
 * exit, and spread it into variants instead of changing it. The last one goes through cutByPrisms.
 */
import { BufferAttribute, BufferGeometry, Vector3 } from 'three'
import { expect, it } from 'vitest'
import type { CutCache } from '../types'
import { cutByPrisms } from './cutting'
import { holePrism, nearPrism, prismContains } from './prism'

const hole = {
  A: new Vector3(),
  B: new Vector3(0, 0, 0.1),
  r: 0.0154375,
  rOut: 0.0154375 * 1.25,
  b1: 2,
  b2: 2,
}

it('makes a solid round a channel, a little longer than it', () => {
  const prism = holePrism(hole)
  expect(prism.planes).toHaveLength(12)
  expect(prism.L).toBeCloseTo(0.124, 9)
  // The radius shrinks by 0.0386 per metre towards the entry, so 0.012 before it 0.014974 is left;
  // times 1.0515 for the ring's corners, plus 0.002 of slack, that is 0.017745.
  expect(prism.reachA).toBeCloseTo(0.017745, 6)
  expect(prism.reachB).toBeCloseTo(0.022777, 6)
  const inside = [-0.013, -0.011, 0, 0.1, 0.111, 0.113].map(z => prismContains(prism, 0, 0, z))
  expect(inside).toEqual([false, true, true, true, true, false])
  const blind = holePrism({ ...hole, blind: true })
  expect(blind.L).toBeCloseTo(0.112, 9)
  expect(prismContains(blind, 0, 0, 0.101)).toBe(false)
  // Beside a nose it reaches further out.
  const long = holePrism(hole, 0.03)
  expect([-0.031, -0.029, 0.113].map(z => prismContains(long, 0, 0, z))).toEqual([false, true, false])
})

it('never calls a ball far that touches the solid, in any direction', () => {
  for (const [x, y, z] of [
    [0.3, -0.1, 0.2],
    [0, 1, 0],
    [-1, 0.05, 0.4],
  ] as const) {
    const u = new Vector3(x, y, z).normalize()
    const prism = holePrism({ ...hole, B: u.clone().multiplyScalar(0.1), rOut: 0.05 })
    for (const corner of [...prism.RA, ...prism.RB]) {
      expect(prismContains(prism, corner.x * 0.999, corner.y * 0.999, corner.z * 0.999)).toBe(true)
      // The centre lies half as far again from the axis as the corner. For the ring at the origin
      // the ball just reaches its corner, the tightest case.
      const { x, y, z } = corner
        .clone()
        .addScaledVector(corner.clone().addScaledVector(u, -corner.dot(u)), 0.5)
      expect(nearPrism(prism, x, y, z, 0.5 * corner.length())).toBe(true)
    }
  }
})

it('leaves a triangle whole that it only touches at a corner', () => {
  const prism = holePrism(hole)
  const { n, d } = prism.planes[0]!
  const corner = n
    .clone()
    .multiplyScalar(d)
    .setZ(prism.A.z + 0.05)
  const side = new Vector3().crossVectors(n, prism.u)
  const points = [-1, 1].map(s => corner.clone().add(n).addScaledVector(side, s))
  const geometry = new BufferGeometry().setAttribute(
    'position',
    new BufferAttribute(new Float64Array([corner, ...points].flatMap(p => p.toArray())), 3),
  )
  // The sides slant, so setting z took the corner off its plane. A plane laid through it anew
  // gives the corner height 0 and the other two points height 1.
  const touching = { ...prism, planes: [{ n, d: n.dot(corner) }] }
  const cache: CutCache = []
  cutByPrisms(geometry, [touching], { cache })
  expect(cache).toEqual([null])
})
