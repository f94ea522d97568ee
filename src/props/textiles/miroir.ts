// A real mirror, old and foxed, in front of a piece of furniture's glass. Each draws the scene once more, so they
// keep a budget: only from near and in front, only the part of the view that they fill, and small.

import {
  Box2,
  type BufferGeometry,
  type Camera,
  Matrix4,
  NearestFilter,
  type Object3D,
  PerspectiveCamera,
  PlaneGeometry,
  type Scene,
  type ShaderMaterial,
  ShapeGeometry,
  SRGBColorSpace,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { Reflector } from 'three/addons/objects/Reflector.js'
import { UP } from '../../shared/space'
import { retroSnapUniform } from '../../world/render/snap'
import type { MapItem, MapWorld, MirrorInfo } from '../../world/types'
import { archedPanelShape } from './formes'
import { foxedTainTexture } from './tain'

declare module '../../world/types' {
  interface MapWorld {
    _miroirs?: FoxedMirror[]
  }
}

/**
 * Shown within `far` metres, and sees `depth` more; `res` pixels on its longer side; all but the nearest are
 * drawn anew once in `others` frames.
 */
const MIRROR_SETTINGS = { far: 10, res: 256, depth: 6, others: 4 }

const FOXED_MIRROR_SHADER = {
  name: 'MiroirPiqué',
  uniforms: {
    color: { value: null },
    tDiffuse: { value: null },
    textureMatrix: { value: null },
    tFox: { value: null },
  },
  vertexShader: /* glsl */ `
#include <common>
#include <logdepthbuf_pars_vertex>
uniform mat4 textureMatrix;
varying vec4 vTarget;
varying vec2 vGlass;
void main() {
  vTarget = textureMatrix * vec4(position, 1.0);
  vGlass = uv;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  #include <logdepthbuf_vertex>
}`,
  fragmentShader: /* glsl */ `
#include <logdepthbuf_pars_fragment>
uniform vec3 color;
uniform sampler2D tDiffuse;
uniform sampler2D tFox;
varying vec4 vTarget;
varying vec2 vGlass;
void main() {
  #include <logdepthbuf_fragment>
  // old glass is not quite flat
  vec4 q = vTarget;
  q.xy += vec2(sin(31.0 * vGlass.y + 4.0 * vGlass.x), sin(23.0 * vGlass.x - 3.0 * vGlass.y)) * 0.0022 * q.w;
  vec3 c = sRGBTransferEOTF(texture2DProj(tDiffuse, q)).rgb * color;
  vec3 fox = texture2D(tFox, vGlass).rgb;
  c = mix(c, c * vec3(0.32, 0.27, 0.2) + vec3(0.006, 0.004, 0.002), fox.g);
  c = mix(c, vec3(0.012, 0.01, 0.008), fox.r);
  gl_FragColor = vec4(c * (1.0 - 0.18 * fox.b), 1.0);
  #include <tonemapping_fragment>
  #include <colorspace_fragment>
}`,
}

const SCREEN = new Box2(new Vector2(-1, -1), new Vector2(1, 1))
const _rect = new Box2()
const _point = new Vector3()
const _flat = new Vector2()
const _buffer = new Vector2()

export function mirror(world: MapWorld, item: MapItem, info: MirrorInfo, placement: Matrix4): Reflector {
  const foxed = new FoxedMirror(world, item, info, placement)
  if (!world._miroirs) world.anims.push(scheduler(world, (world._miroirs = [])))
  world._miroirs.push(foxed)
  return foxed.glass
}

/** An arched plate facing +z, with its texture over its whole width and height. */
export function archedPlate(w: number, h: number, arch: number): BufferGeometry {
  const plate = new ShapeGeometry(archedPanelShape(w, h, arch), 12)
  const { uv } = plate.attributes
  for (let i = 0; i < uv.count; i++) uv.setXY(i, uv.getX(i) / w + 0.5, uv.getY(i) / h + 0.5)
  return plate
}

/** Every frame: which mirrors show, and which of them draw anew. The others keep their last reflection. */
function scheduler(world: MapWorld, mirrors: FoxedMirror[]): () => void {
  let frame = 0
  return () => {
    frame++
    for (const each of mirrors) each.lookFrom(world.camPos)
    for (let i = 0; i < mirrors.length; i++) {
      const { glass, distance } = mirrors[i]
      let rank = 0
      for (let j = 0; j < mirrors.length; j++) {
        const nearer = mirrors[j].distance < distance || (mirrors[j].distance === distance && j < i)
        if (nearer && mirrors[j].glass.visible) rank++
      }
      mirrors[i].due = glass.visible && (rank === 0 || (frame + rank) % MIRROR_SETTINGS.others === 0)
    }
  }
}

class FoxedMirror {
  readonly glass: Reflector
  distance = Number.POSITIVE_INFINITY
  /** It draws its reflection the next time that the main camera sees it. */
  due = false
  private readonly centre: Vector3
  private readonly facing: Vector3
  private readonly corners: Vector3[]
  /** The main camera, narrowed to the mirror. */
  private readonly eye = new PerspectiveCamera()
  private readonly hidden: Object3D[] = []
  private readonly snap = new Vector2()
  private readonly reflect: (renderer: WebGLRenderer, scene: Scene, camera: Camera) => void

  constructor(
    private readonly world: MapWorld,
    private readonly item: MapItem,
    { pos, size: [w, h], normal = [0, 0, -1], arch = 0 }: MirrorInfo,
    placement: Matrix4,
  ) {
    const glass = (this.glass = foxedGlass(w, h, arch))
    const z = new Vector3(...normal).normalize()
    const x = UP.clone().cross(z).normalize()
    const matrix = new Matrix4()
      .makeBasis(x, z.clone().cross(x), z)
      .setPosition(...pos)
      .premultiply(placement)
    matrix.decompose(glass.position, glass.quaternion, glass.scale)
    world.add(glass, item, false).updateMatrixWorld(true)

    this.centre = glass.position.clone()
    this.facing = z.transformDirection(placement)
    this.corners = [-w, w].flatMap(dx =>
      [-h, h].map(dy => new Vector3(dx / 2, dy / 2, 0).applyMatrix4(matrix)),
    )
    this.reflect = glass.onBeforeRender.bind(glass) as FoxedMirror['reflect']
    glass.onBeforeRender = (renderer, scene, camera) => this.beforeRender(renderer, scene, camera)
  }

  lookFrom(place: Vector3 | undefined): void {
    this.distance = place?.distanceTo(this.centre) ?? 0
    this.glass.visible =
      !place ||
      (this.distance < MIRROR_SETTINGS.far && _point.subVectors(place, this.centre).dot(this.facing) > 0.02)
  }

  private beforeRender(renderer: WebGLRenderer, scene: Scene, camera: Camera): void {
    const { camPos } = this.world
    if (!this.due || !(camera instanceof PerspectiveCamera) || (camPos && camera.position !== camPos)) return
    this.due = false
    if (!this.narrow(renderer, camera)) return

    const { width, height } = this.glass.getRenderTarget()
    const target = renderer.getRenderTarget()
    const { autoUpdate } = renderer.shadowMap
    this.snap.copy(retroSnapUniform.value)
    if (this.snap.x > 0) retroSnapUniform.value.set(width / 2, height / 2)
    this.hideClutter(scene)
    try {
      this.reflect(renderer, scene, this.eye)
    } catch (error) {
      // what the reflector puts back only when it gets to its end
      this.glass.visible = true
      renderer.shadowMap.autoUpdate = autoUpdate
      renderer.setRenderTarget(target)
      throw error
    } finally {
      retroSnapUniform.value.copy(this.snap)
      for (const object of this.hidden) object.visible = true
      this.hidden.length = 0
    }
  }

  /** Fits the eye and the target to the mirror's rectangle on the screen; false when it has none. */
  private narrow(renderer: WebGLRenderer, camera: PerspectiveCamera): boolean {
    const { min, max } = this.screenRect(camera)
    if (!(max.x - min.x >= 0.001 && max.y - min.y >= 0.001)) return false
    const { x: W, y: H } = renderer.getDrawingBufferSize(_buffer)
    const w = ((max.x - min.x) / 2) * W
    const h = ((max.y - min.y) / 2) * H

    const { eye, glass } = this
    const { far, depth, res } = MIRROR_SETTINGS
    eye.matrixWorld.copy(camera.matrixWorld)
    eye.fov = camera.fov
    eye.zoom = camera.zoom
    eye.near = camera.near
    eye.far = Math.min(camera.far, far + depth)
    // the reflector turns the offset round by itself
    eye.setViewOffset(W, H, ((min.x + 1) / 2) * W, ((1 - max.y) / 2) * H, w, h)
    eye.aspect = camera.aspect
    eye.updateProjectionMatrix()
    glass.getReflectionCamera(eye).layers.mask = camera.layers.mask

    const scale = res / Math.max(w, h)
    glass.getRenderTarget().setSize(inSixteens(w * scale), inSixteens(h * scale))
    return true
  }

  private screenRect(camera: PerspectiveCamera): Box2 {
    _rect.makeEmpty()
    for (const corner of this.corners) {
      if (_point.copy(corner).applyMatrix4(camera.matrixWorldInverse).z > -camera.near) return SCREEN
      _point.applyMatrix4(camera.projectionMatrix)
      _rect.expandByPoint(_flat.set(_point.x, _point.y))
    }
    return _rect.expandByScalar(0.02).intersect(SCREEN)
  }

  /** Triggers, the other storeys, and what only the tools show. */
  private hideClutter(scene: Scene): void {
    const { world } = this
    const own = world.parentOf(this.item)
    for (const volume of world.soft) this.hide(volume)
    for (const { group } of world.floors) if (group !== own) this.hide(group)
    for (const child of scene.children)
      if (child.userData.noReflet || child.name === 'notes') this.hide(child)
  }

  private hide(object: Object3D): void {
    if (!object.visible) return
    object.visible = false
    this.hidden.push(object)
  }
}

function inSixteens(pixels: number): number {
  return 16 * Math.max(1, Math.round(pixels / 16))
}

function foxedGlass(w: number, h: number, arch: number): Reflector {
  const glass = new Reflector(arch > 0 ? archedPlate(w, h, arch) : new PlaneGeometry(w, h), {
    textureWidth: MIRROR_SETTINGS.res,
    textureHeight: MIRROR_SETTINGS.res,
    clipBias: 0.003,
    color: '#b4baae',
    multisample: 0,
    shader: FOXED_MIRROR_SHADER,
  })
  // Drawn into as the screen is: for a linear target, every material that it shows would be compiled once more.
  const { texture } = Object.assign(glass.getRenderTarget(), { isXRRenderTarget: true })
  texture.colorSpace = SRGBColorSpace
  texture.minFilter = texture.magFilter = NearestFilter
  texture.generateMipmaps = false
  const material = glass.material as ShaderMaterial
  material.uniforms.tFox.value = foxedTainTexture(w, h, arch)
  // the plate 3 mm behind it snaps to pixels, and would show through at a slant
  material.setValues({ polygonOffset: true, polygonOffsetFactor: -1, polygonOffsetUnits: -1 })
  glass.name = 'miroir'
  glass.userData.noPick = true
  return glass
}
