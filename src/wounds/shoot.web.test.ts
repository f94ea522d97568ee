import { PerspectiveCamera, Scene, Vector3 } from 'three'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Character } from '../characters/types'
import { makeMannequin } from './mannequin'
import { ShootMode } from './shoot'
import type { BodyReport } from './types'

let body: Character | null
let shooter: ShootMode
let canvas: HTMLCanvasElement

beforeEach(() => {
  body = makeMannequin()
  const container = document.createElement('div')
  canvas = document.createElement('canvas')
  canvas.style.cssText = 'position:fixed;left:10px;top:20px;width:200px;height:100px'
  container.append(canvas)
  document.body.append(container)
  const camera = new PerspectiveCamera(40, 2, 0.1, 10)
  camera.position.set(0, 1.3, 3)
  camera.updateMatrixWorld()
  shooter = new ShootMode(
    { scene: new Scene(), container, camera, renderer: { domElement: canvas } },
    () => body,
  )
})
afterEach(() => {
  shooter.dispose()
  shooter.vp.container.remove()
})

it('reports where a ray entered the body, and nothing when it missed or nobody is there', () => {
  const dir = new Vector3(0, 0, -3)
  body!.root.position.x = 1
  const report = shooter.fireRay(new Vector3(1.03, 1.3, 2), dir) as BodyReport
  expect(report).toMatchObject({ bone: 'spine', through: 1, segments: 1, size: 1, knocked: [], bleed: [] })
  expect(report.point.x - report.pointLocal.x).toBeCloseTo(1)
  expect(report.normal.z).toBeGreaterThan(0.8)
  expect(shooter.fireRays(new Vector3(1, 1.3, 2), [dir, dir.clone().negate()])).toEqual([
    expect.objectContaining({ bone: 'spine' }),
    null,
  ])
  expect(shooter.scratch(new Vector3(1, 1.3, 2), dir)).toBe(null)
  expect(shooter.scratch(new Vector3(1, 1.3, 1), dir)?.bone).toBe('spine')
  body = null
  expect(shooter.fireRay(new Vector3(1, 1.3, 2), dir)).toBe(null)
})

it('takes a plain click that hits the body and leaves all others to the camera', () => {
  const camera = vi.fn()
  canvas.addEventListener('pointerdown', camera)
  const click = (x: number, options = {}) =>
    canvas.dispatchEvent(
      new PointerEvent('pointerdown', { clientX: x, clientY: 70, bubbles: true, ...options }),
    )
  click(110)
  expect(camera).toHaveBeenCalledTimes(1)
  shooter.setEnabled(true)
  click(110)
  expect(camera).toHaveBeenCalledTimes(1)
  click(12)
  click(110, { shiftKey: true })
  click(110, { button: 2 })
  expect(camera).toHaveBeenCalledTimes(4)
})

it('takes only known calibres and blood speeds', () => {
  for (const [asked, size] of [
    ['3', 3],
    [5, 1],
    [0, 1],
  ] as const) {
    shooter.setSize(asked)
    expect(shooter.size).toBe(size)
  }
  for (const [asked, speed] of [
    [30, 30],
    [2, 5],
  ] as const) {
    shooter.setBleedSpeed(asked)
    expect(shooter.bleedSpeed).toBe(speed)
  }
})

it('runs urgent tasks alone, then normal ones until 6 ms have passed', () => {
  const done: string[] = []
  for (let i = 0; i < 10; i++) shooter.deferNow(() => done.push('urgent'))
  for (let i = 0; i < 50; i++)
    shooter.defer(() => {
      done.push('normal')
      for (const fin = performance.now() + 2; performance.now() < fin; );
    })
  shooter.runTasks()
  expect(done).toEqual(Array(10).fill('urgent'))
  shooter.runTasks()
  expect(done.length).toBeGreaterThan(10)
  expect(done.length).toBeLessThanOrEqual(14)
})

it('leaves nothing behind', () => {
  const { scene, container } = shooter.vp
  expect([scene.children.length, container.children.length]).toEqual([1, 2])
  shooter.dispose()
  shooter.dispose()
  expect([scene.children.length, container.children.length]).toEqual([0, 1])
  expect(shooter.getCharacter()).toBe(null)
})
