// The mark of a bullet on skin or cloth: a dark red ring whose middle is the mouth of the channel.

import {
  BufferAttribute,
  BufferGeometry,
  type CanvasTexture,
  type MeshStandardMaterial,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import { CHANNEL_RADIUS, perpendicularUnit, RING_RADIUS } from '../measures'
import { bloodMaterial } from './blood-material'
import { projectDecal } from './decals'

/** Width of the ring at calibre 1. */
const RING_BAND = (11 / 32) * RING_RADIUS
const RING_SIDES = 12
const RING_PIXELS = 64
/** The drawn ring stays off the edge of its picture. */
const RING_REACH = 30
const RING_COLOR = '#a5140e'
/** Half the depth of a mark's projection at calibre 1. */
export const MARK_DEPTH = 0.03

const outerRadius = (calibre: number) => CHANNEL_RADIUS * calibre + RING_BAND * Math.sqrt(calibre)

/** Half the side of the decal. */
export function ringRadius(calibre: number): number {
  return (outerRadius(calibre) * RING_PIXELS) / 2 / RING_REACH
}

export function markDepth(calibre: number): number {
  return MARK_DEPTH * (1 + 0.5 * (calibre - 1))
}

const _materials = new Map<number, MeshStandardMaterial>()

/** One for each calibre, for the whole page. */
export function impactMaterial(calibre = 1): MeshStandardMaterial {
  const known = _materials.get(calibre)
  if (known) return known
  const { canvas, ctx } = canvas2d(RING_PIXELS, RING_PIXELS)
  const polygon = (radius: number) => {
    ctx.beginPath()
    for (let i = 0; i < RING_SIDES; i++) {
      const angle = ((i + 0.5) / RING_SIDES) * TAU
      const middle = RING_PIXELS / 2
      ctx.lineTo(middle + Math.cos(angle) * radius, middle + Math.sin(angle) * radius)
    }
    ctx.closePath()
    ctx.fill()
  }
  ctx.fillStyle = RING_COLOR
  polygon(RING_REACH)
  ctx.globalCompositeOperation = 'destination-out'
  polygon((RING_REACH * CHANNEL_RADIUS * calibre) / outerRadius(calibre))
  const map = pixelTexture(canvas)
  const material = bloodMaterial({
    name: 'impact',
    map,
    bump: true,
    roughness: 0.22,
    envMapIntensity: 0.25,
    alphaTest: 0.5,
    polygonOffset: true,
    polygonOffsetFactor: -4,
    polygonOffsetUnits: -4,
  })
  _materials.set(calibre, material)
  return material
}

/** A canvas whose pixels are seen as such. */
export function pixelTexture(canvas: HTMLCanvasElement): CanvasTexture {
  return canvasTexture(canvas, { filter: 'pixels' })
}

/** Point and normal in the frame of the body's mesh. */
export function impactRing(
  character: Character,
  point: Vector3,
  normal: Vector3,
  scale = 1,
  source?: BufferGeometry,
  calibre = 1,
  bones: Set<number> | null = null,
): SkinnedMesh | null {
  const n = normal.clone().normalize()
  const up = Math.abs(n.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(1, 0, 0)
  const tangent = perpendicularUnit(up, n).applyAxisAngle(n, Math.random() * TAU)
  const half = ringRadius(calibre) * scale
  const depth = markDepth(calibre)
  const box = [
    [-half, half],
    [-half, half],
    [-depth, depth],
  ] as const
  return projectDecal(character, point, n, tangent, box, impactMaterial(calibre), source, bones)
}

/** A speck with the shader of a wound: a scene that compiles it in advance doesn't stop at the first shot. */
export function impactProbe({ skeleton, mesh }: Character): SkinnedMesh {
  const geometry = new BufferGeometry()
  const set = (name: string, values: ArrayLike<number> & ArrayBufferView, size: number) =>
    geometry.setAttribute(name, new BufferAttribute(values as Float32Array, size))
  set('position', new Float32Array([0, 0, 0, 0.001, 0, 0, 0, 0.001, 0]), 3)
  set('normal', new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]), 3)
  set('uv', new Float32Array([0, 0, 1, 0, 0, 1]), 2)
  set('skinIndex', new Uint16Array(12), 4)
  set('skinWeight', new Float32Array([1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0]), 4)
  const probe = new SkinnedMesh(geometry, impactMaterial(1))
  probe.name = 'sonde des impacts'
  probe.bind(skeleton, mesh.bindMatrix)
  probe.frustumCulled = false
  probe.receiveShadow = true
  return probe
}
