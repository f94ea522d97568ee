/*
 * Paints a wound on a mannequin's torso and reads the canvas back before and after the bleeding
 * has run its course, then samples the impact mark's texture the same way.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { makeMannequin } from '../dev/mannequin'
import { WoundDecal } from './bleeding'
import { impactMaterial } from './impact'

const alpha = (canvas: HTMLCanvasElement, x: number, y: number) =>
  canvas.getContext('2d')!.getImageData(Math.round(x), Math.round(y), 1, 1).data[3]

it('blood runs down from a hole that stays open', () => {
  const body = makeMannequin()
  body.root.updateMatrixWorld(true)
  const point = body.parts.torso.point(0.6, 0)
  const decal = new WoundDecal(body, point, new Vector3(0, 0, 1))
  const { cv, g, cx, cy, ky, ring } = decal
  const painted = (from: number, to: number) => {
    const { data } = g.getImageData(0, cy + from * ky, cv.width, (to - from) * ky)
    return data.filter((value, i) => i % 4 === 3 && value > 127).length
  }
  // At time 0 no drip shows, as each waits until `t` exceeds its delay; the limit leaves room for
  // spatter.
  expect(painted(0.05, 0.2)).toBeLessThan(40)
  // Ten seconds outlast the longest bleed, 0.6 + 4 × 1.8 + 0.5 = 8.3 s; the update that finishes
  // it draws even when `redraw` is false.
  for (let i = 0; i < 600; i++) decal.update(1 / 60, i % 4 === 0)
  expect(decal.done).toBe(true)
  expect(painted(0.05, 0.2)).toBeGreaterThan(100)
  expect(alpha(cv, cx, cy)).toBe(0)
  expect(alpha(cv, cx + ring * decal.kx, cy)).toBe(255)

  const { map } = impactMaterial(1)
  const canvas = map!.image as HTMLCanvasElement
  // Open over the channel's radius, 17.8 pixels, and painted from there to 30.
  expect([16, 19, 27, 31.5].map(x => alpha(canvas, 32 + x, 32))).toEqual([0, 255, 255, 0])
})
