// The wall behind somebody who is shot for practice: blood that goes through him lands on it. It fades when
// whoever looks comes close, so that it never stands in the view.

import { BoxGeometry, type CanvasTexture, type Group, Mesh, MeshLambertMaterial, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { canvas2d } from '../../shared/canvas'
import { saturate, TAU } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import type * as T from '../types'

/** Metres; `dist` from the hips to the wall's face. */
export const WALL_SIZE = { w: 3, h: 2.5, t: 0.12, dist: 1.45 }

/** The face is gone at 5 cm, and whole from 40. */
const FADE = { from: 0.05, over: 0.35 }

const _anchor = new Vector3()
const _from = new Vector3()

export class BackstopWall implements T.BackstopWall {
  on = false
  alpha = 1
  /** Of the face that looks at the viewer. */
  readonly n = new Vector3(0, 0, 1)
  readonly mesh: Mesh<BoxGeometry, MeshLambertMaterial>

  constructor(group: Group) {
    const { w, h, t } = WALL_SIZE
    this.mesh = new Mesh(new BoxGeometry(w, h, t), new MeshLambertMaterial({ map: wallTexture() }))
    this.mesh.name = 'mur'
    this.mesh.castShadow = this.mesh.receiveShadow = true
    this.mesh.visible = false
    group.add(this.mesh)
  }

  /** Stands behind the character, as seen from the viewpoint, and stays there. */
  set(on: boolean, viewpoint: { position: Vector3 }, character: Character | null): void {
    const { mesh, n } = this
    this.on = mesh.visible = Boolean(on)
    if (!this.on) return
    const hips = character?.bones.hips
    if (hips) hips.getWorldPosition(_anchor)
    else _anchor.set(0, 0, 0)
    n.subVectors(viewpoint.position, _anchor).setY(0)
    if (n.lengthSq() < 1e-6) n.set(0, 0, 1)
    n.normalize()
    const { h, t, dist } = WALL_SIZE
    mesh.position.copy(_anchor).addScaledVector(n, -(dist + t / 2))
    mesh.position.y = h / 2
    mesh.rotation.y = Math.atan2(n.x, n.z)
    mesh.updateMatrixWorld()
    this.update(viewpoint)
  }

  update({ position }: { position: Vector3 }): void {
    if (!this.on) return
    const { mesh, n } = this
    const before = _from.subVectors(position, mesh.position).dot(n) - WALL_SIZE.t / 2
    const alpha = saturate((before - FADE.from) / FADE.over)
    mesh.visible = alpha > 0
    if (alpha === this.alpha) return
    this.alpha = alpha
    const { material } = mesh
    const through = alpha < 1
    if (material.transparent !== through) {
      material.transparent = through
      material.depthWrite = !through
      material.needsUpdate = true
    }
    material.opacity = alpha
  }

  dispose(): void {
    const { geometry, material } = this.mesh
    this.mesh.removeFromParent()
    geometry.dispose()
    material.map?.dispose()
    material.dispose()
  }
}

/** A square metre of concrete as it came out of its forms. */
function wallTexture(): CanvasTexture {
  const { canvas, ctx } = canvas2d(64, 64)
  const grain = ctx.createImageData(64, 64)
  for (let i = 0; i < grain.data.length; i += 4) {
    const l = 86 + Math.floor(20 * Math.random())
    grain.data.set([l, l - 1, l - 4, 255], i)
  }
  ctx.putImageData(grain, 0, 0)
  for (let n = 0; n < 8; n++) {
    ctx.fillStyle = `rgba(28, 26, 22, ${0.06 + 0.1 * Math.random()})`
    ctx.beginPath()
    const [x, y] = [64 * Math.random(), 64 * Math.random()]
    ctx.ellipse(x, y, 4 + 10 * Math.random(), 3 + 8 * Math.random(), 0, 0, TAU)
    ctx.fill()
  }
  // The joint between two forms, and the holes of their ties.
  ctx.fillStyle = 'rgba(18,18,16,0.55)'
  ctx.fillRect(0, 62, 64, 1)
  ctx.fillStyle = '#2c2b28'
  ctx.fillRect(15, 30, 3, 3)
  ctx.fillRect(47, 30, 3, 3)
  const texture = canvasTexture(canvas, { filter: 'pixels', repeat: true })
  texture.repeat.set(WALL_SIZE.w, WALL_SIZE.h)
  return texture
}
