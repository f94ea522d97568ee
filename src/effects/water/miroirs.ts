// A level mirror: the scene seen from a camera under its plane, drawn small, and only where the mirror shows.
// The reflection pass owns the moment; the settings and their button are here.

import {
  type Box3,
  HalfFloatType,
  LinearFilter,
  type Material,
  Matrix4,
  NearestFilter,
  PerspectiveCamera,
  Plane,
  type RenderItem,
  Vector2,
  Vector3,
  Vector4,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { clamp } from '../../shared/maths'
import { UP } from '../../shared/space'
import { bindSwitch, switchedOn } from '../switches'

/** `res`: a target's height in screen heights. `far`: metres. `budget`: above so many ms, every other frame. */
export const REFLECTION_SETTINGS = {
  on: switchedOn('reflets'),
  res: 1 / 3,
  far: 30,
  every: 1,
  budget: 2.5,
  /** Trees are mirrored in their far models. */
  lod: true,
  /** Floors: `dim` darkens them under the image, `gain` lifts the image, `fill` the ambient light in it. */
  sol: { res: 0.5, far: 22, dim: 0.4, gain: 3, fill: 2, budget: 2 },
}

/** Pixels. */
const MIN_MIRROR_HEIGHT = 180
const MIN_SIDE = 8
/** What lies further under the plane is cut away. */
const MIRROR_CLIP_OFFSET = 0.03
/** In device coordinates: ripples look a little beyond the mirror's edge. */
const MARGIN = 0.08

const _size = new Vector2()
const _v = new Vector3()
const _corner = new Vector4()
const _bounds = new Vector4()
const _matrix = new Matrix4()
const _plane = new Plane()
const _clip = new Vector4()

export function bindReflectionsToggle(button: HTMLElement | null | undefined): void {
  bindSwitch(button, 'Reflets', REFLECTION_SETTINGS)
}

/** The image lies in its corner; its `viewport` tells how large it is. */
export class ReflectionTarget extends WebGLRenderTarget {
  /** So flagged, it is tone mapped and encoded like the screen, by the same programs. */
  readonly isXRRenderTarget = true
  /** The last texel of the image, and the size of one. */
  readonly box = new Vector2(1, 1)
  readonly texel = new Vector2(1, 1)
  readonly cam = new PerspectiveCamera()
  /** From the world to the image. */
  readonly mat = new Matrix4()
  y = 0

  constructor(smooth = false) {
    const filter = smooth ? LinearFilter : NearestFilter
    super(4, 4, { type: HalfFloatType, minFilter: filter, magFilter: filter })
    this.texture.name = 'reflets'
    this.scissorTest = true
  }
}

const mirrorTargets: ReflectionTarget[] = []
let floorTarget: ReflectionTarget | undefined

/** Every world of the page draws into the same few. */
export const waterMirrorTarget = (index: number) => (mirrorTargets[index] ??= new ReflectionTarget())
export const floorMirrorTarget = () => (floorTarget ??= new ReflectionTarget(true))

/** Readies a target and its camera for the mirror at height `y` that covers these boxes. */
export function renderMirror(
  target: ReflectionTarget,
  renderer: Pick<WebGLRenderer, 'getDrawingBufferSize'>,
  camera: PerspectiveCamera,
  y: number,
  boxes: readonly { box: Box3 }[],
  res = REFLECTION_SETTINGS.res,
  leastHeight = MIN_MIRROR_HEIGHT,
): void {
  const screen = renderer.getDrawingBufferSize(_size)
  const H = Math.max(leastHeight, Math.round(screen.y * res))
  const W = Math.max(1, Math.round((H * screen.x) / Math.max(1, screen.y)))
  if (target.width !== W || target.height !== H) target.setSize(W, H)
  const { cam } = target
  mirrorCamera(cam, camera, y)

  const seen = projectedBounds(cam, boxes, y)
  const left = clamp(Math.floor(((seen.x - MARGIN + 1) / 2) * W), 0, W - MIN_SIDE)
  const top = clamp(Math.floor(((1 - seen.w - MARGIN) / 2) * H), 0, H - MIN_SIDE)
  const w = Math.max(MIN_SIDE, Math.min(W, Math.ceil(((seen.z + MARGIN + 1) / 2) * W)) - left)
  const h = Math.max(MIN_SIDE, Math.min(H, Math.ceil(((1 - seen.y + MARGIN) / 2) * H)) - top)
  if (w < W || h < H) cam.setViewOffset(W, H, left, top, w, h)
  target.scissor.copy(target.viewport.set(0, 0, w, h))
  target.box.set((w - 0.5) / W, (h - 0.5) / H)
  target.texel.set(1 / W, 1 / H)
  target.mat.makeScale(w / W / 2, h / H / 2, 0.5).setPosition(w / W / 2, h / H / 2, 0.5)
  target.mat.multiply(cam.projectionMatrix).multiply(cam.matrixWorldInverse)
  clipUnder(cam, y - MIRROR_CLIP_OFFSET)
  target.y = y
}

/** Opaque things by their program: a room holds many materials on few programs. */
export function programSortOrder(renderer: WebGLRenderer): (a: RenderItem, b: RenderItem) => number {
  const program = (material: Material) =>
    (renderer.properties.get(material) as { currentProgram?: { id: number } }).currentProgram?.id ?? -1
  const id = (material: Material) => (material as Material & { id: number }).id
  return (a, b) =>
    a.groupOrder - b.groupOrder ||
    a.renderOrder - b.renderOrder ||
    program(a.material) - program(b.material) ||
    id(a.material) - id(b.material) ||
    a.z - b.z ||
    a.id - b.id
}

function mirrorCamera(cam: PerspectiveCamera, camera: PerspectiveCamera, y: number): void {
  const { matrixWorld } = camera
  cam.fov = camera.fov
  cam.aspect = camera.aspect
  cam.near = camera.near
  cam.far = camera.far
  cam.zoom = camera.zoom
  cam.filmGauge = camera.filmGauge
  cam.filmOffset = camera.filmOffset
  cam.layers.mask = camera.layers.mask
  cam.position.setFromMatrixPosition(matrixWorld).setY(2 * y - cam.position.y)
  cam.up.setFromMatrixColumn(matrixWorld, 1).y *= -1
  _v.setFromMatrixColumn(matrixWorld, 2).negate().y *= -1
  cam.lookAt(_v.add(cam.position))
  cam.updateMatrixWorld()
  cam.clearViewOffset()
}

/** Min x, min y, max x, max y on the mirrored camera's screen; all of it when a box reaches behind the camera. */
function projectedBounds(cam: PerspectiveCamera, boxes: readonly { box: Box3 }[], y: number): Vector4 {
  _matrix.multiplyMatrices(cam.projectionMatrix, cam.matrixWorldInverse)
  const seen = _bounds.set(1e9, 1e9, -1e9, -1e9)
  for (const { box } of boxes) {
    const { min, max } = box
    for (let i = 0; i < 8; i++) {
      _corner.set(i & 1 ? max.x : min.x, 2 * y - (i & 2 ? max.y : min.y), i & 4 ? max.z : min.z, 1)
      if (_corner.applyMatrix4(_matrix).w < 0.05) return seen.set(-1, -1, 1, 1)
      const p = _corner.divideScalar(_corner.w)
      seen.set(Math.min(seen.x, p.x), Math.min(seen.y, p.y), Math.max(seen.z, p.x), Math.max(seen.w, p.y))
    }
  }
  return seen
}

/** Tilts the near plane into the mirror's, which clips without a change to any shader. */
function clipUnder(cam: PerspectiveCamera, height: number): void {
  const { normal, constant } = _plane.set(UP, -height).applyMatrix4(cam.matrixWorldInverse)
  const P = cam.projectionMatrix.elements
  _clip.set(normal.x, normal.y, normal.z, constant)
  _corner.set(
    (Math.sign(normal.x) + P[8]) / P[0],
    (Math.sign(normal.y) + P[9]) / P[5],
    -1,
    (1 + P[10]) / P[14],
  )
  _clip.multiplyScalar(2 / _clip.dot(_corner))
  P[2] = _clip.x
  P[6] = _clip.y
  P[10] = _clip.z + 1
  P[14] = _clip.w
}
