// A lamp's shadow map is mostly walls and furniture that stay where they are. Their part is drawn once and kept; what
// moves is drawn over a copy of it.
import type {
  BufferAttribute,
  BufferGeometry,
  Camera,
  InstancedMesh,
  Light,
  LightShadow,
  Material,
  Mesh,
  Object3D,
  PointLight,
  Scene,
  SpotLight,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { Matrix4, Sphere, Vector3 } from 'three'
import { Refill } from '../../shared/refill'
import type { MapWorld } from '../../world/types'
import type { ShadowCache } from '../types'

/** Frames without a change after which a thing counts as standing still. */
export const SHADOW_CALM_FRAMES = 45
/** Static parts drawn anew in one frame; a lamp's first doesn't wait for its turn. */
const REBUILDS = 1
/** Metres beyond a lamp's range. */
const MARGIN = 0.5

type Caster = Mesh & Partial<Pick<InstancedMesh, 'isInstancedMesh' | 'instanceMatrix' | 'count'>>
type ShadowLight = Light & { shadow: LightShadow }

/** What a caster was like when it was last looked at. */
interface Watch {
  mw: Float64Array
  vis: boolean
  cast: boolean
  g: BufferGeometry
  /** Versions of the positions, and of the instances' places; their number. */
  pv: number
  iv: number
  ic: number
  mat: Material | Material[]
  stat: boolean
  calme: number
  /** Passes in which it came to stand still, and in which it was last met. */
  depuis: number
  vu: number
}

interface ManagedLight {
  light: ShadowLight
  /** Its static part was drawn once. */
  pret: boolean
  /** … and is what the world looks like. */
  valide: boolean
  /** Pass in which that was. */
  passe: number
  pos: Vector3
  cible: Vector3
  tex: WebGLTexture | null
  /** One for each face. */
  fbs: WebGLFramebuffer[]
  /** Edge in pixels, and the shadow map that it was made for. */
  w: number
  map: WebGLRenderTarget | null
}

const _place = new Vector3()
const _sphere = new Sphere()
const _matrix = new Matrix4()

/** Null where the graphics card can't do it, or the address says `couches=0`. */
export function installShadowCache(
  renderer: WebGLRenderer,
  scene: Scene,
  world: MapWorld,
  lights: Light[],
): ShadowCache | null {
  const gl = renderer.getContext() as WebGL2RenderingContext
  if (typeof gl.texStorage2D !== 'function' || typeof gl.blitFramebuffer !== 'function') return null
  if (new URLSearchParams(location.search).get('couches') === '0') return null
  return new LayeredShadows(renderer, gl, scene, world, lights)
}

class LayeredShadows implements ShadowCache {
  actif = true
  readonly stats = { fixes: 0, mobiles: 0, refaites: 0, copies: 0, erreurs: 0 }
  readonly geres: ManagedLight[]
  journal?: string[]

  private readonly draw: WebGLRenderer['shadowMap']['render']
  private readonly watches = new Map<Object3D, Watch>()
  private readonly still = new Refill<Object3D>()
  private readonly moving = new Refill<Object3D>()
  private readonly plain: ShadowLight[] = []
  private readonly one: ShadowLight[] = []
  private frame = -1
  private pass = 0
  /** Watched casters that this pass has met. */
  private met = 0
  private budget = 0

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly gl: WebGL2RenderingContext,
    private readonly scene: Scene,
    private readonly world: MapWorld,
    lights: Light[],
  ) {
    this.geres = (lights as ShadowLight[]).filter(isManageable).map(light => ({
      light,
      pret: false,
      valide: false,
      passe: 0,
      pos: new Vector3(),
      cible: new Vector3(),
      tex: null,
      fbs: [],
      w: 0,
      map: null,
    }))
    const { shadowMap } = renderer
    this.draw = shadowMap.render.bind(shadowMap)
    shadowMap.render = (asked, what, camera) => this.render(asked as ShadowLight[], what as Scene, camera)
  }

  private render(lights: ShadowLight[], scene: Scene, camera: Camera): void {
    const { shadowMap } = this.renderer
    const { enabled, autoUpdate, needsUpdate } = shadowMap
    if (!this.actif || scene !== this.scene || !enabled || !(autoUpdate || needsUpdate)) {
      this.draw(lights, scene, camera)
      return
    }
    const { plain } = this
    plain.length = 0
    for (const light of lights) {
      const { shadow } = light
      if (!shadow || !(shadow.autoUpdate || shadow.needsUpdate)) continue
      const own = this.actif ? this.geres.find(managed => managed.light === light) : undefined
      if (!own || !this.drawLayers(own, camera)) plain.push(light)
    }
    if (plain.length) this.drawNow(plain, camera)
    shadowMap.needsUpdate = needsUpdate
  }

  /** The renderer's own draw, for lights that it would think done already. */
  private drawNow(lights: ShadowLight[], camera: Camera): void {
    this.renderer.shadowMap.needsUpdate = true
    for (const { shadow } of lights) shadow.needsUpdate = true
    this.draw(lights, this.scene, camera)
  }

  private drawOne(light: ShadowLight, without: Object3D[], camera: Camera): void {
    this.one[0] = light
    for (const caster of without) caster.castShadow = false
    try {
      this.drawNow(this.one, camera)
    } finally {
      for (const caster of without) caster.castShadow = true
    }
  }

  /** False when this light has to be drawn whole after all. */
  private drawLayers(own: ManagedLight, camera: Camera): boolean {
    const { renderer, stats } = this
    const { light } = own
    if (this.frame !== renderer.info.render.frame) {
      this.frame = renderer.info.render.frame
      this.budget = REBUILDS
      this.classify()
    }

    const resized = own.pret && own.w !== light.shadow.mapSize.x
    if (own.valide && hasMoved(own)) {
      own.valide = false
      this.journal?.push(`lumière déplacée ${light.type}`)
    }
    if (resized || own.map !== light.shadow.map) own.valide = false

    const rebuild = !own.valide && (this.budget > 0 || !own.pret || resized)
    if (rebuild) {
      this.budget--
      this.drawOne(light, this.moving.list, camera)
      if (!this.keep(own)) return false
    }

    const { clear } = renderer
    renderer.clear = () => {
      if (rebuild) return
      const { map } = light.shadow
      const face = renderer.getActiveCubeFace()
      renderer.state.bindFramebuffer(this.gl.READ_FRAMEBUFFER, own.fbs[face])
      this.copy(own.w)
      // reading and drawing at the same place again, for the renderer too
      renderer.setRenderTarget(map as WebGLRenderTarget, face)
      stats.copies++
    }
    try {
      this.drawOne(light, own.valide ? this.still.list : this.heldBy(own), camera)
    } finally {
      renderer.clear = clear
    }
    // its turn to be built is still to come, even if nobody moves under it any more
    if (!own.valide) light.userData.ombreSale = true
    return true
  }

  /** Of what stands still, that which an older static part holds: the rest would be missing from the shadows. */
  private heldBy({ passe }: ManagedLight): Object3D[] {
    return this.still.list.filter(caster => this.watches.get(caster)!.depuis <= passe)
  }

  /** Takes over what the shadow map holds; false when the graphics card refuses. */
  private keep(own: ManagedLight): boolean {
    const { renderer, gl, stats } = this
    const { light } = own
    const map = light.shadow.map as WebGLRenderTarget
    if ((own.map !== map || own.w !== map.width) && !this.allocate(own, map)) return this.fail()

    const target = renderer.getRenderTarget()
    const face = renderer.getActiveCubeFace()
    const level = renderer.getActiveMipmapLevel()
    own.fbs.forEach((framebuffer, i) => {
      renderer.setRenderTarget(map, i)
      renderer.state.bindFramebuffer(gl.DRAW_FRAMEBUFFER, framebuffer)
      this.copy(own.w)
      stats.copies++
    })
    renderer.setRenderTarget(target, face, level)
    // asking makes the processor wait for the graphics card: once is enough
    if (!own.pret && gl.getError() !== gl.NO_ERROR) return this.fail()

    own.pret = own.valide = true
    own.passe = this.pass
    own.pos.setFromMatrixPosition(light.matrixWorld)
    if (hasTarget(light)) own.cible.setFromMatrixPosition(light.target.matrixWorld)
    stats.refaites++
    return true
  }

  private fail(): false {
    this.stats.erreurs++
    this.actif = false
    console.warn('Ombres : la carte graphique refuse les couches, tout est redessiné')
    return false
  }

  private copy(w: number): void {
    const { gl } = this
    const { state } = this.renderer
    state.setScissorTest(false)
    state.buffers.depth.setMask(true)
    gl.blitFramebuffer(0, 0, w, w, 0, 0, w, w, gl.DEPTH_BUFFER_BIT, gl.NEAREST)
  }

  private allocate(own: ManagedLight, map: WebGLRenderTarget): boolean {
    const { gl } = this
    const { state } = this.renderer
    for (const framebuffer of own.fbs) gl.deleteFramebuffer(framebuffer)
    gl.deleteTexture(own.tex)

    const cube = isPoint(own.light)
    const kind = cube ? gl.TEXTURE_CUBE_MAP : gl.TEXTURE_2D
    own.map = map
    own.w = map.width
    own.tex = gl.createTexture()
    state.bindTexture(kind, own.tex)
    gl.texStorage2D(kind, 1, gl.DEPTH_COMPONENT24, own.w, own.w)
    state.unbindTexture()

    const bound = this.renderer.getRenderTarget()
    const face = this.renderer.getActiveCubeFace()
    let complete = true
    own.fbs = Array.from({ length: cube ? 6 : 1 }, (_, i) => {
      const framebuffer = gl.createFramebuffer()
      state.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
      const side = cube ? gl.TEXTURE_CUBE_MAP_POSITIVE_X + i : gl.TEXTURE_2D
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, side, own.tex, 0)
      complete &&= gl.checkFramebufferStatus(gl.FRAMEBUFFER) === gl.FRAMEBUFFER_COMPLETE
      return framebuffer
    })
    this.renderer.setRenderTarget(bound, face)
    return complete
  }

  // ---------------------------------------------------------------------------------- who moves, who stands still

  private classify(): void {
    const { still, moving, watches, stats } = this
    this.pass++
    this.met = 0
    this.visit(this.world.group, true)
    if (this.met < watches.size) this.forgetGone()
    this.collectOthers(this.scene)
    stats.fixes = still.done().length
    stats.mobiles = moving.done().length
  }

  private forgetGone(): void {
    for (const [object, watch] of this.watches) {
      if (watch.vu === this.pass) continue
      this.watches.delete(object)
      if (watch.stat) this.invalidate(object as Caster, watch)
    }
  }

  private visit(object: Object3D, shown: boolean): void {
    const visible = shown && object.visible
    const caster = object as Caster
    const watch = this.watches.get(object)
    if (watch || (object.castShadow && isDrawn(object))) this.look(caster, watch, visible)
    const { children } = object
    for (let i = 0; i < children.length; i++) this.visit(children[i], visible)
  }

  private look(caster: Caster, watch: Watch | undefined, visible: boolean): void {
    this.met++
    if (!watch) {
      watch = newWatch()
      note(watch, caster, visible)
      this.watches.set(caster, watch)
    } else if (hasChanged(watch, caster, visible)) {
      const { stat } = watch
      watch.stat = false
      watch.calme = 0
      if (stat) this.invalidate(caster, watch)
      note(watch, caster, visible)
      if (stat) this.invalidate(caster, watch)
    } else if (!watch.stat && canStandStill(caster) && ++watch.calme >= SHADOW_CALM_FRAMES) {
      watch.stat = true
      watch.depuis = this.pass
      this.invalidate(caster, watch)
    }
    watch.vu = this.pass
    if (visible && caster.castShadow) (watch.stat ? this.still : this.moving).add(caster)
  }

  /** People, guns and effects stand outside of the world. */
  private collectOthers(object: Object3D): void {
    if (!object.visible || object === this.world.group) return
    if (object.castShadow && isDrawn(object)) this.moving.add(object)
    const { children } = object
    for (let i = 0; i < children.length; i++) this.collectOthers(children[i])
  }

  /** The lights that reach the place where a caster was noted have to draw their static part anew. */
  private invalidate(caster: Caster, { mw, g }: Watch): void {
    let noted = false
    const sphere = boundsOf(caster, g)
    if (sphere) _sphere.copy(sphere).applyMatrix4(_matrix.fromArray(mw))
    const bounded = sphere !== null && Number.isFinite(_sphere.radius + _sphere.center.lengthSq())
    for (const own of this.geres) {
      if (!own.valide) continue
      const range = isDirectional(own.light) ? 0 : (own.light as PointLight | SpotLight).distance
      if (range > 0 && bounded) {
        _place.setFromMatrixPosition(own.light.matrixWorld)
        if (_sphere.distanceToPoint(_place) >= range + MARGIN) continue
      }
      own.valide = false
      noted = true
    }
    if (noted) this.journal?.push(`${caster.name || caster.type} < ${caster.parent?.name ?? ''}`)
  }
}

const isPoint = (light: Light) => 'isPointLight' in light
const isDirectional = (light: Light) => 'isDirectionalLight' in light
const hasTarget = (light: Light): light is SpotLight & ShadowLight => !isPoint(light) && 'target' in light
const isManageable = (light: Light) =>
  light.castShadow && (isPoint(light) || isDirectional(light) || 'isSpotLight' in light)
const isDrawn = (object: Object3D) => 'isMesh' in object || 'isLine' in object || 'isPoints' in object

function hasMoved({ light, pos, cible }: ManagedLight): boolean {
  if (!_place.setFromMatrixPosition(light.matrixWorld).equals(pos)) return true
  return hasTarget(light) && !_place.setFromMatrixPosition(light.target.matrixWorld).equals(cible)
}

function canStandStill(caster: Caster): boolean {
  if ('isSkinnedMesh' in caster || !('isMesh' in caster) || caster.morphTargetInfluences?.length) return false
  const { customDepthMaterial: depth, customDistanceMaterial: distance } = caster
  return (!depth || depth.userData.parSorte) && (!distance || distance.userData.parSorte)
}

const newWatch = (): Watch => ({
  mw: new Float64Array(16),
  vis: false,
  cast: false,
  g: null as never,
  pv: 0,
  iv: 0,
  ic: 0,
  mat: null as never,
  stat: false,
  calme: 0,
  depuis: 0,
  vu: 0,
})

const positionsOf = ({ attributes }: BufferGeometry) => (attributes.position as BufferAttribute)?.version ?? 0

function note(watch: Watch, caster: Caster, visible: boolean): void {
  watch.mw.set(caster.matrixWorld.elements)
  watch.vis = visible
  watch.cast = caster.castShadow
  watch.g = caster.geometry
  watch.pv = positionsOf(caster.geometry)
  watch.mat = caster.material
  watch.iv = caster.instanceMatrix?.version ?? 0
  watch.ic = caster.isInstancedMesh ? caster.count! : 0
}

function hasChanged(watch: Watch, caster: Caster, visible: boolean): boolean {
  const { geometry, material, castShadow, instanceMatrix, matrixWorld } = caster
  if (watch.vis !== visible || watch.cast !== castShadow || watch.g !== geometry || watch.mat !== material) {
    return true
  }
  if (watch.pv !== positionsOf(geometry)) return true
  if (instanceMatrix && (watch.iv !== instanceMatrix.version || watch.ic !== caster.count)) return true
  const { elements } = matrixWorld
  for (let i = 0; i < 16; i++) if (watch.mw[i] !== elements[i]) return true
  return false
}

/** Null when nobody can tell. */
function boundsOf(caster: Caster, geometry: BufferGeometry): Sphere | null {
  const bounded = (caster.isInstancedMesh ? caster : geometry) as InstancedMesh | BufferGeometry
  if (!bounded.boundingSphere) bounded.computeBoundingSphere()
  return bounded.boundingSphere
}
