import { Camera, Group, Scene, type WebGLRenderer } from 'three'
import { expect, it } from 'vitest'
import { type Culler, cullDraws } from './culling'

it('hides things from the picture, not from shadows on the way, and from mirrors as the culler wants', () => {
  const seen: string[] = []
  const scene = new Scene()
  const camera = new Camera()
  const mirror = new Camera()
  const thing = new Group()
  const look = (what: string) => seen.push(`${what} ${thing.visible ? 'whole' : 'culled'}`)
  const renderer = {
    shadowMap: { render: () => look('shadows') },
    render(_scene: Scene, by: Camera) {
      look(by === camera ? 'picture' : 'mirror')
      this.shadowMap.render()
      if (by === camera) this.render(scene, mirror)
      look('after')
    },
  }
  const culler: Culler = {
    actif: true,
    miroirs: true,
    choisir: () => true,
    cacher: () => {
      thing.visible = false
    },
    montrer: () => {
      thing.visible = true
    },
  }
  cullDraws(renderer as unknown as WebGLRenderer, scene, camera, culler)
  const draw = (by: Camera) => {
    seen.length = 0
    renderer.render(scene, by)
    expect(thing.visible).toBe(true)
    return seen.join(', ')
  }
  expect(draw(camera)).toBe(
    'picture culled, shadows whole, mirror whole, shadows whole, after whole, after culled',
  )
  culler.miroirs = false
  expect(draw(camera)).toBe(
    'picture culled, shadows whole, mirror culled, shadows whole, after culled, after culled',
  )
  expect(draw(mirror)).toBe('mirror whole, shadows whole, after whole')
  camera.userData.toutVoir = true
  expect(draw(camera)).toMatch(/^picture whole/)
})
