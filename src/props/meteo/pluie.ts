// Rain and snow over the whole map. They start on the processor and move to the graphics card once it is ready.
import {
  BufferAttribute,
  BufferGeometry,
  LineBasicMaterial,
  LineSegments,
  Points,
  PointsMaterial,
  type Vector2,
  Vector3,
} from 'three'
import { mod } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { type Weather, windDirection } from '../../world/outdoors/weather'
import {
  bindGpuAttribute,
  chooseMode,
  createBuffer,
  createFloatTexture,
  createVertexArray,
  type GpuPass,
  type GpuSimulation,
  hookRenderer,
  runPasses,
} from '../../world/render/gpu'
import type { MapWorld } from '../../world/types'
import { LandingGrid, MARGIN, SPACING } from './assise'
import { HIDDEN, hiddenPoints, Splashes } from './eclaboussures'
import { DRAW_MODES, RAIN_DRAW, RAIN_STEP } from './pluie-gpu'

/** Particles at full force, metres a second down, and along the wind at its strongest. */
const RAIN = { name: 'pluie', count: 10_000, fall: 13, drift: 9, vertices: 2 }
/**
 * One vertex makes a flake, where a streak of rain needs two. Code compares `kind` with this very
 * object, so a copy of it would be treated as rain.
 */
const SNOW = { name: 'neige', count: 7000, fall: 1.3, drift: 3.5, vertices: 1 }
/**
 * Height in metres over which the drops are spread at the start, and by which a landed drop is
 * raised again.
 */
const TOP = 28
const STREAK = 0.55
/** Metres from the camera within which a drop may splash, and how many may in one frame. */
const SPLASH_RANGE = 30
const SPLASHES_A_FRAME = 80
/**
 * Two groups of four floats for each drop: 8 × 4 bytes.
 */
const STATE_BYTES = 32
const PROGRAMS = [RAIN_STEP, RAIN_DRAW]
/**
 * Stands in for the camera when the world has no sky. It is shared, so callers may only read it.
 */
const NOWHERE = new Vector3()

export class Precipitation implements GpuSimulation {
  mode: GpuSimulation['mode'] = 'attente'
  private readonly kind: typeof RAIN
  private readonly count: number
  private readonly wind: Vector2
  /**
   * Metres a second over the ground: x along x, y along z.
   */
  private readonly drift: Vector2
  private readonly landing: LandingGrid
  private readonly drops: Float32Array
  private readonly drawn: BufferAttribute
  private readonly mesh: Points | LineSegments
  private readonly splashes: Splashes | null
  /** The card's two states, and for each the passes that read it. */
  private states: WebGLBuffer[] = []
  /**
   * `passes[i]` reads `states[i]` and writes `states[1 - i]`.
   */
  private passes: GpuPass[][] = []
  /**
   * The state that the next step reads. It changes only after the passes have run.
   */
  private current = 0
  /**
   * The passes hold these same arrays, so they are changed in place; a new array put here would
   * not reach them.
   */
  private readonly uniforms = { step: [TOP, 0, 0, 0], draw: [STREAK, 0, 0, 0], camera: [0, 0, 0] }
  private readonly toCard = () => this.moveToCard()

  constructor(
    private readonly world: MapWorld,
    weather: Weather,
    random: Generator,
  ) {
    this.kind = weather.meteo === 'neige' ? SNOW : RAIN
    // Rain at force 0.5 has 5000 drops. The number is fixed from here on, and each buffer is sized
    // by it.
    this.count = Math.round(this.kind.count * weather.force)
    this.wind = windDirection(weather)
    // Cloned first, because `multiplyScalar` changes its vector and `wind` must stay a bare
    // direction for the splashes.
    this.drift = this.wind.clone().multiplyScalar(weather.vent * this.kind.drift)
    this.landing = new LandingGrid(world)
    this.drops = firstDrops(this.count, this.landing, random)
    this.drawn = hiddenPoints(this.count * this.kind.vertices)
    this.mesh = hookRenderer(precipitationMesh(this.kind, this.drawn))
    this.splashes =
      this.kind === RAIN
        ? new Splashes(this.landing, this.wind.x * weather.vent, this.wind.y * weather.vent)
        : null
    this.uniforms.step[1] = this.kind.fall
    this.uniforms.draw[1] = weather.vent
    this.mesh.userData.essai = {
      cpu: (t: number, step: number) => this.stepOnProcessor(t, step),
      tampon: null,
      // A function, since the current state changes with each step on the card.
      etat: () => this.states[this.current],
      gouttes: this.drops,
      dernier: 0,
    }
    world.group.add(this.mesh)
    if (this.splashes) world.group.add(this.splashes.points)
  }

  update(t: number, step: number): void {
    if (chooseMode(this, PROGRAMS, this.toCard)) this.stepOnCard(t, step)
    else this.stepOnProcessor(t, step)
  }

  /** The sky is kept at the camera. */
  private get eye(): Vector3 {
    return this.world.sky?.position ?? NOWHERE
  }

  /**
   * Moves each drop, sends the landed ones back up, then writes their vertices. The shader
   * `RAIN_STEP` follows the same rules, so a change to the motion belongs in both.
   */
  private stepOnProcessor(t: number, step: number): ArrayLike<number> {
    const { drops, drift, landing, splashes, drawn, eye } = this
    const snow = this.kind === SNOW
    splashes?.update(step)
    let started = 0
    for (let i = 0; i < this.count; i++) {
      // Adding `i` to the angle gives each flake its own phase, or the whole snowfall would sway
      // as one.
      let x = drops[3 * i] + (drift.x + (snow ? 0.3 * Math.sin(1.3 * t + i) : 0)) * step
      let y = drops[3 * i + 1] - this.kind.fall * step
      let z = drops[3 * i + 2] + (drift.y + (snow ? 0.3 * Math.cos(1.1 * t + 0.7 * i) : 0)) * step
      const base = landing.at(x, z)
      // A drop must sink 0.2 m below the surface before it counts as landed. A flake at 1.3 m a
      // second thus rests there for about 0.15 s, held at the surface by `draw`.
      if (y < base - 0.2) {
        const seen = Math.hypot(x - eye.x, z - eye.z) < SPLASH_RANGE
        if (splashes && seen && started < SPLASHES_A_FRAME && Math.random() < 0.6) {
          splashes.start(x, base, z)
          started++
        }
        // Wraps the place into the grid's box, which begins at -MARGIN. This is done only on
        // landing, so that a drop is not seen to jump sideways in mid-fall.
        x = mod(x + MARGIN, landing.box[2]) - MARGIN
        // Added, not set, so the depth it overshot is kept: -0.3 becomes 27.7, and drops that
        // landed together do not fall into line.
        y += TOP
        z = mod(z + MARGIN, landing.box[3]) - MARGIN
      }
      drops[3 * i] = x
      drops[3 * i + 1] = y
      drops[3 * i + 2] = z
      this.draw(i * this.kind.vertices, x, y, z)
      // The streak's upper end lies where the wind would have had it 0.04 s ago: at a drift of 9 m
      // a second, 0.36 m upwind.
      if (!snow) this.draw(2 * i + 1, x - drift.x * 0.04, y + STREAK, z - drift.y * 0.04)
    }
    drawn.needsUpdate = true
    return drawn.array
  }

  /** Nothing shows under what it fell on: a roof has a room below. */
  private draw(vertex: number, x: number, y: number, z: number): void {
    // Takes the surface under this vertex itself, so the two ends of a streak across a roof's edge
    // may be held at different heights.
    this.drawn.setXYZ(vertex, x, Math.max(y, this.landing.at(x, z)), z)
  }

  /**
   * Hands over the drops where the processor left them, so the change of mode does not restart the
   * fall.
   */
  private moveToCard(): void {
    const { count, kind, landing, drift, wind, uniforms, splashes } = this
    // Eight floats a drop: place, number of landings, place of the last splash, its time. The time
    // of -100 makes that splash long over, since droplets live less than 0.45 s.
    const state = new Float32Array(8 * count)
    for (let i = 0; i < count; i++)
      state.set([...this.drops.subarray(3 * i, 3 * i + 3), 0, 0, HIDDEN, 0, -100], 8 * i)
    this.states = [createBuffer(state), createBuffer(state)]
    const drawn = drawFromCard(this.mesh, this.drawn)
    // Three droplets for each drop, as any drop may have splashed.
    const droplets = splashes && drawFromCard(splashes.points, hiddenPoints(3 * count))
    this.mesh.userData.essai.tampon = drawn

    const base = {
      uBase: { tex: createFloatTexture(landing.heights, landing.columns, landing.rows), unite: 0 },
      uGrille: [-MARGIN, -MARGIN, SPACING, 0],
      uGrille2: [landing.columns, landing.rows],
    }
    const stepUniforms = {
      ...base,
      uBox: landing.box,
      uP: uniforms.step,
      uV: [drift.x, drift.y],
      uCam: uniforms.camera,
    }
    const u = { ...base, uP: uniforms.draw, uV: [drift.x, drift.y, wind.x, wind.y] }
    // Reads one state as two vec4, at bytes 0 and 16. Divisor 0 moves on with each vertex, for the
    // step; divisor 1 with each instance, for drawing.
    const reading = (b: WebGLBuffer, div: number) =>
      createVertexArray([0, 16].map(dec => ({ b, n: 4, pas: STATE_BYTES, dec, div })))
    // The step comes first in each list, because the drawing passes read the state that it has
    // just written.
    this.passes = this.states.map((from, i) => {
      const to = this.states[1 - i]
      const draw = { p: RAIN_DRAW, vao: reading(to, 1), inst: count, u }
      const int = { uNeige: Number(kind === SNOW) }
      const uMode = kind === SNOW ? DRAW_MODES.flakes : DRAW_MODES.streaks
      return [
        { p: RAIN_STEP, vao: reading(from, 0), n: count, sorties: [to], u: stepUniforms, int },
        { ...draw, n: kind.vertices, sorties: [drawn], int: { uMode } },
        ...(droplets ? [{ ...draw, n: 3, sorties: [droplets], int: { uMode: DRAW_MODES.splashes } }] : []),
      ]
    })
  }

  /**
   * Fills in this frame's values, then runs the passes. If they do not run, the states are not
   * swapped and the next frame starts from the same one.
   */
  private stepOnCard(t: number, step: number): void {
    const { uniforms } = this
    uniforms.step[2] = step
    uniforms.step[3] = uniforms.draw[2] = t
    this.eye.toArray(uniforms.camera)
    if (!runPasses(this.passes[this.current])) return
    this.current = 1 - this.current
    this.mesh.userData.essai.dernier = t
    this.mesh.geometry.attributes.position.needsUpdate = true
    if (this.splashes) this.splashes.points.geometry.attributes.position.needsUpdate = true
  }
}

/**
 * Heights are counted from the surface below each drop, from 0 to 28 m, so the first landings of
 * rain spread over about two seconds.
 */
function firstDrops(count: number, landing: LandingGrid, random: Generator): Float32Array {
  const drops = new Float32Array(3 * count)
  for (let i = 0; i < count; i++) {
    const [x, y, z] = [landing.box[2] * random() - MARGIN, TOP * random(), landing.box[3] * random() - MARGIN]
    drops.set([x, y + landing.at(x, z), z], 3 * i)
  }
  return drops
}

function precipitationMesh(kind: typeof RAIN, position: BufferAttribute): Points | LineSegments {
  const geometry = new BufferGeometry().setAttribute('position', position)
  const faint = { transparent: true, depthWrite: false }
  const mesh =
    kind === SNOW
      ? new Points(
          geometry,
          new PointsMaterial({ ...faint, color: '#c8d0dc', opacity: 0.8, size: 2, sizeAttenuation: false }),
        )
      : new LineSegments(geometry, new LineBasicMaterial({ ...faint, color: '#7f8a9c', opacity: 0.45 }))
  mesh.name = kind.name
  // The vertices move all the time, so bounds worked out once would no longer fit and the mesh
  // could vanish from view.
  mesh.frustumCulled = false
  mesh.userData.noPick = true
  return mesh
}

/** From now on the mesh shows the buffer that is answered, which begins as `first`. */
function drawFromCard(mesh: Points | LineSegments, first: BufferAttribute): WebGLBuffer {
  const buffer = createBuffer(first.array)
  // Before the attribute is replaced: disposal frees the buffers of the attributes that the
  // geometry holds at that moment.
  mesh.geometry.dispose()
  mesh.geometry.setAttribute('position', new BufferAttribute(first.array, 3))
  bindGpuAttribute(mesh.geometry, 'position', buffer, 3, Infinity)
  mesh.userData.calculGPU = mesh.name
  return buffer
}
