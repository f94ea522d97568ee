// Lamps that shine into the lens. Each carries an invisible probe, drawn with the scene under an occlusion
// query; what the card answers decides the lamp's ghosts and how much it dazzles. The glow stage updates them.

import {
  type Camera,
  Color,
  type Light,
  type Object3D,
  type Scene,
  type SpotLight,
  Sprite,
  SpriteMaterial,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { smoothstep } from '../../shared/maths'
import { switchedOn } from '../switches'
import type { FlareOptions } from '../types'
import { drawGhosts } from './flare-ghosts'

/**
 * The card answers a query some frames after it was asked, so each source may have this many
 * unanswered at once.
 */
const QUERIES = 3
/** Metres towards the camera, so that the lamp's own glass doesn't hide it. */
const PROBE_SHIFT = 0.05
/** Updates that a source may spend outside the scene. */
const PATIENCE = 600
/**
 * Per second. An update of 1/60 s closes 14/60, about 23 %, of the gap to the target; from 1/14 s
 * on it closes the whole gap.
 */
const FADE_RATE = 14

interface Query {
  query: WebGLQuery
  busy: boolean
  /** The frame in which it was issued. */
  n: number
}

/**
 * `pos` and `dir` are in world space, whatever object the probe hangs from; `dir` is the way the
 * lamp shines, of unit length, and `angle` is in radians.
 */
export interface FlareSource {
  pos: Vector3
  dir: Vector3
  color: Color
  angle: number
  size: number
  r: number
  light: Light | null
  follow: boolean
  probe: Sprite
  pool: Query[]
  open: Query | null
  /** The last frame in which its probe was drawn. */
  issued: number
  dead: number
  /** The card's last answer, and that answer smoothed. */
  seen: number
  vis: number
  /** Brightness of its ghosts. */
  k: number
  dazzle: number
  /**
   * Refreshed only while the lamp is in range, visible enough and in front of the camera, so read
   * it through the two lists; elsewhere it may be stale.
   */
  ndc: Vector2
}

interface Registry {
  sources: Set<FlareSource>
  lights: WeakMap<Light, FlareSource>
  /** Only this camera's draws ask. */
  main: Camera | null
  /**
   * Raised at the end of an update, so that a draw and the update that follows it see the same
   * number.
   */
  frame: number
  last: number
}

declare global {
  var __vantorelFlares: Registry | undefined
}

// Kept on the global object so that a second evaluation of this module finds the same sources
// instead of starting an empty set.
globalThis.__vantorelFlares ??= { sources: new Set(), lights: new WeakMap(), main: null, frame: 0, last: 0 }
const registry = globalThis.__vantorelFlares

export const FLARE_SETTINGS = {
  on: switchedOn('flare'),
  far: 45,
  stats: { sources: 0, visible: 0, quads: 0 },
  list: registry.sources,
}

/** What dazzles in this frame, the strongest first. */
export const flareGlare: Pick<FlareSource, 'ndc' | 'dazzle' | 'color'>[] = []
const flareGhosts: FlareSource[] = []

/**
 * Writes neither colour nor depth, yet is still depth-tested, and that test is what the query
 * counts. Being transparent, it is drawn after the opaque walls, whose depth must be there first.
 */
const flareProbeMaterial = new SpriteMaterial({
  colorWrite: false,
  depthWrite: false,
  transparent: true,
  fog: false,
})

const _eye = new Vector3()
const _v = new Vector3()

export function addFlareSource(parent: Object3D, options: FlareOptions = {}): FlareSource {
  const {
    pos,
    dir,
    color = '#fff0cc',
    angle = 0.5,
    size = 1,
    r = 0.06,
    light = null,
    follow = false,
  } = options
  const probe = new Sprite(flareProbeMaterial)
  const source: FlareSource = {
    pos: pos?.clone() ?? new Vector3(),
    dir: dir?.clone().normalize() ?? new Vector3(0, 0, -1),
    color: new Color(color),
    angle,
    size,
    r,
    light,
    follow,
    probe,
    pool: [],
    open: null,
    issued: -1,
    dead: 0,
    seen: 0,
    vis: 0,
    k: 0,
    dazzle: 0,
    ndc: new Vector2(),
  }
  probe.name = "reflets d'objectif : sonde"
  probe.renderOrder = 999
  probe.scale.setScalar(r)
  probe.position.copy(source.pos)
  Object.assign(probe.userData, { noPick: true, noReflet: true })
  // The two hooks enclose the probe's own draw call, so the query counts its samples and nothing
  // else.
  probe.onBeforeRender = (renderer, scene, camera) => openQuery(source, contextOf(renderer), scene, camera)
  probe.onAfterRender = renderer => closeQuery(source, contextOf(renderer))
  parent.add(probe)
  registry.sources.add(source)
  if (light) registry.lights.set(light, source)
  return source
}

const contextOf = (renderer: WebGLRenderer) => renderer.getContext() as WebGL2RenderingContext

function openQuery(source: FlareSource, gl: WebGL2RenderingContext, scene: Scene, camera: Camera): void {
  // Other cameras and override passes would answer for the wrong picture, and a query already open
  // must be closed before another begins.
  if (camera !== registry.main || scene.overrideMaterial || source.open) return
  const { probe, pos, pool } = source
  // A lamp at (0, 0, -2) seen from the origin gets its probe at (0, 0, -1.95). The sum is in world
  // space, hence the conversion for a probe that hangs from something other than the scene.
  probe.position.setFromMatrixPosition(camera.matrixWorld).sub(pos).setLength(PROBE_SHIFT).add(pos)
  if (probe.parent !== scene) probe.parent?.worldToLocal(probe.position)
  // The renderer updated its matrices before this hook and derives the model-view matrix after it,
  // so the move counts only if they are rebuilt here.
  probe.updateMatrix()
  probe.updateMatrixWorld(true)
  let free = pool.find(isFree)
  if (!free && pool.length < QUERIES) {
    free = { query: gl.createQuery(), busy: false, n: -1 }
    pool.push(free)
  }
  // Also when the card is three answers behind: its last one then stands, where the flare would flicker.
  source.issued = registry.frame
  if (!free) return
  gl.beginQuery(gl.ANY_SAMPLES_PASSED_CONSERVATIVE, free.query)
  source.open = free
}

const isFree = ({ busy }: Query) => !busy

function closeQuery(source: FlareSource, gl: WebGL2RenderingContext): void {
  const { open } = source
  // Nothing was begun for this draw, and ending a query that isn't active is a WebGL error.
  if (!open) return
  gl.endQuery(gl.ANY_SAMPLES_PASSED_CONSERVATIVE)
  open.busy = true
  open.n = registry.frame
  source.open = null
}

/** Once a frame, after the scene was drawn. */
export function updateFlares(renderer: WebGLRenderer, scene: Scene, camera: Camera): void {
  const { on, stats } = FLARE_SETTINGS
  const now = performance.now()
  // Seconds, 0 on the first update. The cap keeps a long pause from counting as one huge step.
  const step = registry.last ? Math.min(0.1, (now - registry.last) / 1000) : 0
  registry.last = now
  flareGlare.length = flareGhosts.length = 0
  stats.sources = stats.visible = stats.quads = 0
  // The next frame's draws compare their camera with this one; null matches none, so no queries
  // are issued while flares are off.
  registry.main = on ? camera : null
  if (!on) return

  const gl = contextOf(renderer)
  registerFlaredLights(scene)
  for (const source of registry.sources) {
    if (!keepFlareSource(source, gl, scene)) continue
    stats.sources++
    readAnswers(source, gl)
    if (source.follow && source.light) followLight(source, source.light as SpotLight)
    // Eases towards the last answer, or towards 0 when the lamp is out or its probe wasn't drawn
    // this frame.
    source.vis += ((isLit(source) ? source.seen : 0) - source.vis) * Math.min(1, FADE_RATE * step)
    shine(source, camera)
  }
  registry.frame++
  flareGlare.sort((a, b) => b.dazzle - a.dazzle)
  stats.visible = flareGhosts.length
}

/** Into the renderer's current target of w × h pixels. */
export function drawFlares(renderer: WebGLRenderer, w: number, h: number): void {
  if (flareGhosts.length) FLARE_SETTINGS.stats.quads = drawGhosts(renderer, flareGhosts, w, h)
}

function registerFlaredLights(scene: Scene): void {
  for (const light of scene.children as SpotLight[]) {
    if (!light.isSpotLight || !light.userData.flare || registry.lights.has(light)) continue
    const { size = 1, r = 0.04 } = light.userData.flare as FlareOptions
    // The probe joins `scene.children` while that list is being walked; the loop reaches it later
    // and passes over it, since a sprite is no spot light.
    addFlareSource(scene, { color: light.color, angle: light.angle, size, r, light, follow: true })
  }
}

function keepFlareSource(source: FlareSource, gl: WebGL2RenderingContext, scene: Scene): boolean {
  const { probe, light, follow } = source
  let root: Object3D = probe
  while (root.parent) root = root.parent
  // A follower's probe hangs from the scene itself, so the light's own parent must be checked to
  // notice that the light has left.
  if (root === scene && !(follow && light && !light.parent)) {
    source.dead = 0
    return true
  }
  if (++source.dead > PATIENCE) {
    for (const { query } of source.pool) gl.deleteQuery(query)
    probe.removeFromParent()
    registry.sources.delete(source)
    // Lets the light be registered afresh if it comes back.
    if (light) registry.lights.delete(light)
  }
  return false
}

/** Never waits for the card: takes the newest answer that is there. */
function readAnswers(source: FlareSource, gl: WebGL2RenderingContext): void {
  let newest = -1
  for (const asked of source.pool) {
    if (!asked.busy || !gl.getQueryParameter(asked.query, gl.QUERY_RESULT_AVAILABLE)) continue
    asked.busy = false
    // The pool isn't in order of asking: if the answers of frames 7 and 6 arrive together, 6 is
    // freed but doesn't overwrite 7.
    if (asked.n < newest) continue
    newest = asked.n
    source.seen = gl.getQueryParameter(asked.query, gl.QUERY_RESULT) ? 1 : 0
  }
}

function followLight({ pos, dir, color, probe }: FlareSource, light: SpotLight): void {
  light.getWorldPosition(pos)
  light.target?.getWorldPosition(dir).sub(pos).normalize()
  color.copy(light.color)
  // Frustum culling comes before the probe's hook, so the probe must already stand at the lamp or
  // it would never be asked about.
  probe.position.copy(pos)
}

function isLit({ issued, light }: FlareSource): boolean {
  if (issued !== registry.frame || (light && !(light.intensity > 0))) return false
  // Hiding a parent leaves the light's own flag untouched, so the whole chain is walked. Without a
  // light the loop doesn't run and the source counts as burning.
  for (let object: Object3D | null = light; object; object = object.parent) if (!object.visible) return false
  return true
}

function shine(source: FlareSource, camera: Camera): void {
  const { far } = FLARE_SETTINGS
  const { pos, angle, vis } = source
  // Cleared first, so that a lamp that fades out or goes out of range leaves no old strength
  // behind.
  source.k = source.dazzle = 0
  const distance = _eye.setFromMatrixPosition(camera.matrixWorld).distanceTo(pos)
  if (vis < 0.01 || distance > far) return
  const facing = _eye.sub(pos).normalize().dot(source.dir)
  // Full within 0.3 of the angle, nothing beyond 2.2 times it, at most 1.45 rad. An angle of 0.5
  // gives full strength up to 0.15 rad off the axis and none past 1.1.
  const cone = smoothstep(Math.cos(Math.min(1.45, 2.2 * angle)), Math.cos(0.3 * angle), facing)
  const strength = vis * source.size * (1 - smoothstep(0.6 * far, far, distance))
  // Head-on at 2 m with size and visibility 1, `k` is 1 / (1 + (2/30)²) = 0.9956 and the dazzle 5
  // / 4 = 1.25. The squared term leaves weak ghosts outside the cone, up to a right angle.
  source.k = (strength * (0.2 * Math.max(0, facing) ** 2 + 0.8 * cone)) / (1 + (distance / 30) ** 2)
  source.dazzle = strength * cone * Math.min(1.3, 5 / (distance + 2))

  // Behind the camera the division by w would mirror the lamp back onto the screen.
  if (_v.copy(pos).applyMatrix4(camera.matrixWorldInverse).z >= 0) return
  _v.applyMatrix4(camera.projectionMatrix)
  source.ndc.set(_v.x, _v.y)
  if (source.k > 0.005) flareGhosts.push(source)
  if (source.dazzle > 0.01) flareGlare.push(source)
}
