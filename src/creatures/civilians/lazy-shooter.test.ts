/*
 * Checks, against a stub that notes its own calibre at each shot, that the placeholder's calibre
 * holds only while firing.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import type { Calibre, ShootMode } from '../../wounds/types'
import { LazyShooter } from './lazy-shooter'

it('lends the real one the calibre of the shot that called for it, and no longer', () => {
  const fired: Calibre[] = []
  const fire = () => {
    fired.push(real.size)
    return null
  }
  const real = { size: 1, fireRay: fire, fireRays: fire } as unknown as ShootMode
  const lazy = new LazyShooter(() => real)
  lazy.size = 4
  lazy.fireRay(new Vector3(), new Vector3())
  lazy.fireRays(new Vector3(), [new Vector3()])
  expect(fired).toEqual([4, 4])
  // The stub's own 1 is back, though both shots saw 4.
  expect(real.size).toBe(1)
})
