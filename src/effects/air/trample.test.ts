/*
 * Drives `trample` with puppets in fixed time steps and checks the points and the box that it
 * would send to the plants' shader. The tests share that one module-level tracker, which is
 * emptied after each of them.
 */
import { MeshLambertMaterial, Vector3 } from 'three'
import { afterEach, expect, test } from 'vitest'
import { puppet } from '../dev/essais'
import { applyTrample, TRAMPLE_UNIFORMS, trample } from './trample'

const STEP = 0.05

afterEach(() => trample.clear())

function walk(speed: number, seconds: number) {
  const walker = puppet('foot.L')
  for (let t = 0; t < seconds; t += STEP) {
    trample.update(STEP, [walker])
    walker.bones['foot.L'].position.x += speed * STEP
  }
  return trample.points
}

// Has to run first: `clear` doesn't reset the flag that a bending material sets.
test('nothing is tracked until a material bends', () => {
  applyTrample(new MeshLambertMaterial())
  expect(walk(0, 0.2)).toEqual([])
  applyTrample(new MeshLambertMaterial(), 'herbe')
  expect(walk(0, 3)).toEqual([[0, 0, 0.4, 0]])
})

test('a slow foot leaves a trail of at most five drops, a fast one only presses where it is', () => {
  const trail = walk(0.6, 2.05).map(([x]) => x)
  // A step covers 0.03, so the gap of 0.22 is passed after eight, at 0.24. The drop at 1.2 is the
  // sixth and pushes out the one at 0.
  expect(trail).toEqual([0.24, 0.48, 0.72, 0.96, 1.2])
  trample.clear()
  // The first sighting counts as standing still and leaves a drop, which has expired by now.
  expect(walk(3, 2.5)).toHaveLength(1)
})

test('low hips press harder than a foot, high ones not at all, and the plants rise once he is gone', () => {
  const body = puppet('hips')
  const ground = () => 10
  body.bones.hips.position.y = 10.95
  trample.update(STEP, [body], { ground })
  expect(trample.points).toEqual([])
  body.bones.hips.position.y = 10.4
  trample.update(STEP, [body], { ground })
  expect(trample.points).toEqual([[0, 0, 0.62, -0.25]])
  expect(TRAMPLE_UNIFORMS.uTrampBox.value.z).toBeCloseTo(1.7 * 0.62)
  // The weight goes from -0.25 to 1.95, just under the limit of 2; the next 0.1 passes it.
  trample.update(2.2, [])
  expect(trample.points).toHaveLength(1)
  trample.update(0.1, [])
  expect(TRAMPLE_UNIFORMS.uTrampBox.value.toArray()).toEqual([1, 1, -1, -1])
})

test('of forty feet the thirty-two nearest the camera are sent', () => {
  const crowd = Array.from({ length: 40 }, (_, i) => {
    const walker = puppet('foot.L')
    walker.root.position.x = i
    return walker
  })
  trample.update(STEP, crowd, { eye: new Vector3(39, 2, 0) })
  expect(trample.points.map(([x]) => x)).toEqual(Array.from({ length: 32 }, (_, i) => 39 - i))
})
