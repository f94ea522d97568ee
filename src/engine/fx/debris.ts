// What a bullet throws up where it hits the world: earth, splinters, chips, leaves, embers, sparks and dust. The hit
// resolution asks for each burst; the flight runs on the graphics card when it can, else here.

import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  InstancedMesh,
  LinearFilter,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  MeshStandardMaterial,
  type Object3D,
  Quaternion,
  Sprite,
  SpriteMaterial,
  type Texture,
  Vector3,
} from 'three'
import { clamp, saturate } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { between } from '../../shared/random'
import { chooseMode, type GpuSimulation, hookRenderer } from '../../world/render/gpu'
import { haloTex, smokeTex } from '../../world/textures/textures'
import type * as T from '../types'
import { DebrisGpu, EMBER, type GroundPlane, registerDebrisPrograms } from './debris-gpu'
import type { Chunk, DebrisSurface, Range, Spark } from './debris-types'
import { GLOWING } from './effect-material'
import { fallingFrom } from './falling'

/**
 * The slots are used in a ring, so when all are taken a new burst overwrites the oldest chunks,
 * even if they still fly. At 12 chunks for a full hit on earth, 41 such bursts fit before the
 * first slot is used again.
 */
const MAXC = 500
const MAXS = 400
const PUFFS = 48
const FLASHES = 12
/**
 * At 60 updates a second a flash is seen for about five of them.
 */
const FLASH_LIFE = 0.09
const FLASH_COLOUR = '#ffd080'
/** Chunks shrink away in their last moments. */
const FADE = 0.6
/** Seconds for which chunks are drawn after the last has gone: the graphics card answers late. */
const REST = 0.5
/** Faster falls than this bounce. */
const BOUNCE = -1.2
/** Half the base of the slope that is measured under a burst. */
const PLANE = 0.6
/** Leaves are narrow, and have hardly any thickness. */
const LEAF = new Vector3(0.45, 0.12, 0.9)
/** Metres to the camera over which chips shrink away: what is a crumb there would fill the picture here. */
const LENS = [0.3, 1.2]
/** A share of the meteorite's chips still glows. */
const EMBERS = 0.35

const colours = (...hex: string[]) => hex.map(h => new Color(h))
const dust = (n: number, colour: string, size: number, life: number) => ({
  n,
  colour: new Color(colour),
  size,
  life,
})

/**
 * Also the surface that every free chunk starts with, so that `K` is never empty.
 */
const EARTH: DebrisSurface = {
  n: 12,
  colors: colours('#3a2c1e', '#5a4630', '#2a2016', '#6a5640'),
  size: [0.018, 0.05],
  speed: [1.8, 4.8],
  up: 1.1,
  g: 9.8,
  drag: 0.6,
  dust: dust(2, '#6e5e4a', 0.75, 1.5),
}

/** By the surface of a hit; any other name is earth. */
export const DEBRIS_SURFACES: ReadonlyMap<string, DebrisSurface> = new Map<string, DebrisSurface>([
  ['terre', EARTH],
  [
    'gazon',
    {
      n: 10,
      colors: colours('#3e5422', '#2a3a18', '#5a6a2a', '#4a3a28'),
      size: [0.015, 0.045],
      speed: [1.5, 4],
      up: 1.1,
      g: 9.8,
      drag: 0.9,
      dust: dust(1, '#5e5c48', 0.55, 1.1),
    },
  ],
  [
    'bois',
    {
      n: 11,
      colors: colours('#6a4e32', '#8a6a44', '#3a2c22', '#b08a5a'),
      size: [0.02, 0.075],
      speed: [2.2, 5.5],
      up: 0.35,
      g: 9.8,
      drag: 0.5,
      flat: true,
      dust: dust(1, '#8a7656', 0.3, 0.7),
    },
  ],
  [
    'pierre',
    {
      n: 7,
      colors: colours('#5a5a58', '#3a3a38', '#7a7872'),
      size: [0.012, 0.035],
      speed: [3, 6.5],
      up: 0.6,
      g: 9.8,
      drag: 0.3,
      sparks: 12,
      dust: dust(1, '#8a8a86', 0.4, 0.9),
    },
  ],
  [
    'météore',
    {
      n: 6,
      colors: colours('#1a1414', '#3a3030', '#ff6a20'),
      size: [0.015, 0.04],
      speed: [3, 6],
      up: 0.7,
      g: 9.8,
      drag: 0.3,
      embers: true,
      sparks: 22,
      dust: dust(1, '#4a3a34', 0.4, 0.9),
    },
  ],
  [
    'eau',
    {
      n: 14,
      colors: colours('#5e6c74', '#8698a0', '#a8b6ba'),
      size: [0.008, 0.022],
      speed: [1.5, 4],
      up: 1.4,
      g: 9.8,
      drag: 0.4,
      dust: dust(1, '#8e9aa0', 0.35, 0.5),
    },
  ],
  ['métal', { n: 0, colors: [], size: [0, 0], speed: [0, 0], up: 0, g: 9.8, drag: 0, sparks: 26 }],
  [
    'feuillage',
    {
      n: 9,
      colors: colours('#2c4430', '#43603e', '#6a7a2e', '#8a2e1a'),
      size: [0.04, 0.07],
      speed: [0.8, 2.2],
      up: 0.5,
      g: 1.6,
      drag: 2.6,
      flat: true,
      flutter: true,
    },
  ],
])

/**
 * `life` counts down from `max`, and their ratio gives the age from which size and opacity follow.
 * `size` is the width reached at the end.
 */
interface Puff {
  sprite: Sprite
  life: number
  max: number
  size: number
  v: Vector3
}

const within = ([a, b]: Range) => between(a, b)

/**
 * Scratch objects, shared by all instances so that bursts and frames need not allocate them.
 * `_normal` is handed on as `n` through a whole burst, so no helper may write to it meanwhile.
 */
const _normal = new Vector3()
const _throw = new Vector3()
const _colour = new Color()
const _matrix = new Matrix4()
const _turn = new Quaternion()
const _scale = new Vector3()
const _tail = new Vector3()
/**
 * Each call of `planeAt` overwrites and returns this one object.
 */
const _plane: GroundPlane = { height: 0, slopeX: 0, slopeZ: 0, x: 0, z: 0 }

/**
 * Fixed pools of chunks, sparks, puffs and flashes, filled by `burst` and moved by `update`.
 * Chunks and sparks fly either on the card or here; puffs and flashes are moved here in both
 * cases.
 */
export class ImpactDebris implements T.ImpactDebris {
  readonly fx: Object3D[]
  readonly gpu: GpuSimulation = { mode: 'attente' }
  private readonly chunks: Chunk[]
  private readonly sparks: Spark[]
  private readonly puffs: Puff[]
  private readonly flashes: { sprite: Sprite; life: number }[]
  /**
   * Field initialisers run before the body of the constructor, which already adds the mesh and the
   * lines to the scene.
   */
  private readonly mesh = chunkMesh()
  private readonly lines = sparkLines()
  private readonly programs = registerDebrisPrograms()
  /**
   * Null until `moveToCard` has run. The `!` in `update` relies on `chooseMode` returning true
   * only after that.
   */
  private card: DebrisGpu | null = null
  /** Seconds for which chunks are still drawn; from the start, so that the card has met them. */
  private aloft = 1
  /**
   * Ring cursors: each names the slot that the next throw takes, and wraps to 0 at the end of its
   * pool.
   */
  private nextChunk = 0
  private nextSpark = 0
  private nextPuff = 0
  private nextFlash = 0

  constructor(
    scene: Object3D,
    private readonly ground: (x: number, z: number, h: number) => number,
  ) {
    // With `life` 0 and `shown` false, the flight loop passes over a slot until a burst fills it.
    this.chunks = Array.from({ length: MAXC }, () => ({
      life: 0,
      p: new Vector3(),
      v: new Vector3(),
      s: new Vector3(),
      axis: new Vector3(0, 1, 0),
      ang: 0,
      spin: 0,
      rest: false,
      ember: false,
      K: EARTH,
      shown: false,
    }))
    this.sparks = Array.from({ length: MAXS }, () => ({
      life: 0,
      max: 1,
      p: new Vector3(),
      v: new Vector3(),
      shown: false,
    }))
    const smoke = smooth(smokeTex())
    // The puffs share one texture, but each has a material of its own, because colour and opacity
    // differ from puff to puff.
    this.puffs = Array.from({ length: PUFFS }, () => ({
      sprite: idleSprite(
        new SpriteMaterial({ map: smoke, transparent: true, depthWrite: false, opacity: 0 }),
      ),
      life: 0,
      max: 1,
      size: 0,
      v: new Vector3(),
    }))
    const halo = smooth(haloTex())
    this.flashes = Array.from({ length: FLASHES }, () => ({
      sprite: idleSprite(new SpriteMaterial({ map: halo, color: FLASH_COLOUR, opacity: 0, ...GLOWING })),
      life: 0,
    }))
    // Holds the lines and the sprites; the chunk mesh is added to the scene beside them and is not
    // in this list.
    this.fx = [this.lines, ...this.puffs.map(p => p.sprite), ...this.flashes.map(f => f.sprite)]
    scene.add(hookRenderer(this.mesh), ...this.fx)
    hookRenderer(this.lines)
  }

  /** One impact: `strength` is 1 for a bullet, less for each pellet of a volley. */
  burst(point: Vector3, normal: Vector3, surface = 'terre', strength = 1): void {
    const K = DEBRIS_SURFACES.get(surface) ?? EARTH
    // Works on a copy, so the caller's normal stays as it was and need not have length 1.
    const n = _normal.copy(normal).normalize()
    // Rounded to whole chunks: stone at strength 0.4 gives 7 × 0.4 = 2.8, so 3 chunks. A very weak
    // hit may round to none.
    this.throwChunks(point, n, K, Math.round(K.n * strength))
    // Only surfaces with sparks flash, and only if at least one spark is left after rounding.
    const sparks = Math.round((K.sparks ?? 0) * strength)
    if (sparks > 0) {
      this.throwSparks(point, n, sparks)
      this.flash(point, n, strength)
    }
    if (K.dust) this.raiseDust(point, n, K.dust, strength)
  }

  update(step: number): void {
    // A step of zero leaves everything as it is and does not even ask for the mode.
    if (step === 0) return
    if (chooseMode(this.gpu, this.programs.all, () => this.moveToCard())) this.card!.update(step)
    else {
      this.flyChunks(step)
      this.flySparks(step)
    }
    this.updatePuffs(step)
    // A chunk thrown with 5 s to live sets this to at least 5.5. Once it has run out the instance
    // count drops to 0 and the whole mesh costs no drawing, until the next burst raises it again.
    this.aloft -= step
    this.mesh.count = this.aloft > 0 ? MAXC : 0
  }

  /** Flashes fade by themselves. */
  clear(): void {
    // `shown` is left alone on purpose: it makes the next flight pass visit the emptied slots once
    // more and write them out as invisible.
    for (const chunk of this.chunks) chunk.life = 0
    for (const spark of this.sparks) spark.life = 0
    for (const puff of this.puffs) {
      puff.life = 0
      puff.sprite.visible = false
    }
    this.card?.clear()
    this.aloft = REST
    // The step must not be zero, or `update` would return before it had wiped the picture. This
    // one is too short to matter to the flashes.
    this.update(1e-4)
  }

  private moveToCard(): void {
    // The card gets the same arrays and objects that are used here, not copies, so what already
    // flies can go on.
    const { programs, chunks, sparks, mesh, lines, groundUnder } = this
    this.card = new DebrisGpu(programs, chunks, sparks, mesh, lines, groundUnder)
  }

  // ---------------------------------------------------------------------------------------------- a burst

  private throwChunks(point: Vector3, n: Vector3, K: DebrisSurface, count: number): void {
    // Kept for the card, which is told the first slot and the count. The range may wrap: from slot
    // 495, 12 chunks fill 495 to 499 and then 0 to 6.
    const first = this.nextChunk
    for (let k = 0; k < count; k++) {
      const slot = this.nextChunk
      this.nextChunk = (slot + 1) % MAXC
      const chunk = this.chunks[slot]
      const r = within(K.size)
      chunk.K = K
      chunk.ember = !!K.embers && Math.random() < EMBERS
      // Starts 2 cm off the surface, so that the chunk does not begin inside what was hit.
      chunk.p.copy(point).addScaledVector(n, 0.02)
      thrown(n, 0.9, K.up, chunk.v).multiplyScalar(within(K.speed))
      // The middle axis is the thickness. A flat splinter with `r` = 0.04 is 0.01 thick and
      // between 0.024 and 0.064 along the other two.
      chunk.s.set(r * between(0.6, 1.4), r * (K.flat ? 0.25 : between(0.5, 1)), r * between(0.6, 1.6))
      if (K.flutter) chunk.s.multiply(LEAF)
      chunk.axis.randomDirection()
      chunk.ang = between(0, 6.28)
      chunk.spin = between(6, 18) * (K.flutter ? 0.4 : 1)
      chunk.life = chunk.ember ? between(1.2, 2.2) : between(3, 5)
      // The longest life in the air decides, so a short burst never cuts off an earlier one.
      this.aloft = Math.max(this.aloft, chunk.life + REST)
      chunk.rest = false
      if (chunk.ember) _colour.copy(EMBER).multiplyScalar(2.2)
      else {
        const i = Math.floor(Math.random() * K.colors.length)
        _colour.copy(K.colors[i]).multiplyScalar(between(0.8, 1.15))
      }
      this.mesh.setColorAt(slot, _colour)
    }
    // Metal throws no chunks. Without this return it would still measure the ground or upload
    // unchanged colours.
    if (count === 0) return
    // On the processor only the colours are sent now; the next `flyChunks` writes the matrices.
    if (this.card) this.card.addChunks(first, count, this.planeAt(point))
    else this.mesh.instanceColor!.needsUpdate = true
  }

  /**
   * An arrow function held in a field, so it keeps its `this` when `moveToCard` hands it over by
   * itself.
   */
  private readonly groundUnder = (x: number, y: number, z: number): number =>
    this.ground(x, z, fallingFrom(y))

  private planeAt({ x, y, z }: Vector3): GroundPlane {
    // Central differences: on a slope of 0.2 the heights 0.6 m to either side differ by 0.24, and
    // 0.24 / 1.2 gives 0.2 again. All five heights are asked for from the `y` of the hit, so they
    // are sought from the same storey.
    const ground = (atX: number, atZ: number) => this.groundUnder(atX, y, atZ)
    _plane.height = ground(x, z)
    _plane.slopeX = (ground(x + PLANE, z) - ground(x - PLANE, z)) / (2 * PLANE)
    _plane.slopeZ = (ground(x, z + PLANE) - ground(x, z - PLANE)) / (2 * PLANE)
    _plane.x = x
    _plane.z = z
    return _plane
  }

  private throwSparks(point: Vector3, n: Vector3, count: number): void {
    const first = this.nextSpark
    for (let k = 0; k < count; k++) {
      const spark = this.sparks[this.nextSpark]
      this.nextSpark = (this.nextSpark + 1) % MAXS
      spark.p.copy(point).addScaledVector(n, 0.01)
      thrown(n, 1.1, 0.4, spark.v).multiplyScalar(between(4, 11))
      spark.max = spark.life = between(0.15, 0.5)
    }
    // Without the card nothing more is needed: `flySparks` finds the new sparks by their life.
    this.card?.addSparks(first, count)
  }

  private flash(point: Vector3, n: Vector3, strength: number): void {
    const flash = this.flashes[this.nextFlash]
    this.nextFlash = (this.nextFlash + 1) % FLASHES
    flash.life = FLASH_LIFE
    flash.sprite.position.copy(point).addScaledVector(n, 0.05)
    // The root keeps weak hits visible: strength 1 gives a width of 0.7, strength 0.4 still about
    // 0.52.
    flash.sprite.scale.setScalar(0.5 * Math.sqrt(strength) + 0.2)
    flash.sprite.material.opacity = 1
    flash.sprite.visible = true
  }

  private raiseDust(
    point: Vector3,
    n: Vector3,
    { n: count, colour, size, life }: NonNullable<DebrisSurface['dust']>,
    strength: number,
  ): void {
    // The number of puffs does not depend on `strength`, which only makes them smaller: a quarter
    // of the strength halves the size.
    for (let i = 0; i < count; i++) {
      const puff = this.puffs[this.nextPuff]
      this.nextPuff = (this.nextPuff + 1) % PUFFS
      const { sprite } = puff
      sprite.material.color.copy(colour)
      // Starts unseen, because `updatePuffs` fades it in.
      sprite.material.opacity = 0
      sprite.position.copy(point).addScaledVector(n, 0.08 + 0.1 * i)
      sprite.visible = true
      puff.v.copy(n).multiplyScalar(between(0.4, 0.9))
      puff.v.y += between(0.2, 0.5)
      puff.size = size * between(0.8, 1.25) * Math.sqrt(strength)
      puff.max = puff.life = life * between(0.85, 1.2)
      // The same quarter of the size with which `updatePuffs` begins, so the first update causes
      // no jump.
      sprite.scale.setScalar(0.25 * puff.size)
    }
  }

  // ------------------------------------------------------------------------------- the flight, on the processor

  private flyChunks(step: number): void {
    const { mesh, chunks } = this
    let moved = false
    for (let slot = 0; slot < MAXC; slot++) {
      const chunk = chunks[slot]
      // A chunk that dies in flight is written at scale zero in that same pass. `shown` catches
      // those emptied from outside, by `clear`: they get one more pass and are then skipped.
      if (chunk.life <= 0 && !chunk.shown) continue
      moved = true
      if (chunk.life > 0) this.flyChunk(chunk, slot, step)
      chunk.shown = chunk.life > 0
      if (chunk.ember) {
        // An ember keeps full glow until 1.375 s before its end (2.2 / 1.6), then cools evenly: at
        // 0.5 s the factor is 0.8. It never falls below 0.15.
        mesh.setColorAt(slot, _colour.copy(EMBER).multiplyScalar(clamp(chunk.life * 1.6, 0.15, 2.2)))
      }
      _turn.setFromAxisAngle(chunk.axis, chunk.ang)
      // With 0.3 s left a chunk has half its size, at 0 none.
      _scale.copy(chunk.s).multiplyScalar(saturate(chunk.life / FADE))
      mesh.setMatrixAt(slot, _matrix.compose(chunk.p, _turn, _scale))
    }
    if (!moved) return
    mesh.instanceMatrix.needsUpdate = true
    mesh.instanceColor!.needsUpdate = true
  }

  private flyChunk(chunk: Chunk, slot: number, step: number): void {
    const { p, v, s, K } = chunk
    chunk.life -= step
    // A chunk at rest only ages; the ground under it is not asked for again.
    if (chunk.rest) return
    v.y -= K.g * step
    // The exponential makes the braking the same however the time is cut into steps.
    v.multiplyScalar(Math.exp(-K.drag * step))
    if (K.flutter) {
      // The slot number shifts the phase, so leaves of one burst do not sway in time.
      v.x += Math.sin(chunk.life * 7 + slot) * 1.2 * step
      v.z += Math.cos(chunk.life * 6 + slot) * 1.2 * step
    }
    // The ground is asked for from the height before the move. From the new, lower height, a fast
    // chunk that has just passed through a floor could be given the storey below.
    const before = p.y
    p.addScaledVector(v, step)
    chunk.ang += chunk.spin * step
    const floor = this.groundUnder(p.x, before, p.z) + s.y / 2
    if (p.y >= floor) return
    p.y = floor
    // A chunk that lands at −4 goes up again at 1.2, with half its sideways speed and half its
    // spin. Slower ones, and leaves at any speed, stay where they touch.
    if (v.y < BOUNCE && !K.flutter) {
      v.set(v.x * 0.5, v.y * -0.3, v.z * 0.5)
      chunk.spin *= 0.5
    } else {
      chunk.rest = true
      v.set(0, 0, 0)
    }
  }

  private flySparks(step: number): void {
    const { geometry } = this.lines
    const position = geometry.getAttribute('position') as BufferAttribute
    const colour = geometry.getAttribute('color') as BufferAttribute
    let moved = false
    for (let i = 0; i < MAXS; i++) {
      const spark = this.sparks[i]
      if (spark.life <= 0 && !spark.shown) continue
      moved = true
      // Set before ageing, unlike for the chunks: a spark that runs out in this step is drawn once
      // more, dim, and turned black in the next.
      spark.shown = spark.life > 0
      if (!spark.shown) {
        // Black adds nothing under additive blending, so the line vanishes and its position can
        // stay as it was.
        colour.setXYZ(2 * i, 0, 0, 0)
        colour.setXYZ(2 * i + 1, 0, 0, 0)
        continue
      }
      const { p, v } = spark
      spark.life -= step
      v.y -= 6 * step
      v.multiplyScalar(Math.exp(-1.5 * step))
      p.addScaledVector(v, step)
      const k = Math.max(0, spark.life / spark.max)
      // The tail trails by 25 ms of flight: 0.2 m at 8 m/s.
      _tail.copy(p).addScaledVector(v, -0.025)
      position.setXYZ(2 * i, p.x, p.y, p.z)
      position.setXYZ(2 * i + 1, _tail.x, _tail.y, _tail.z)
      // Blue fades fastest and red slowest, so a spark goes from near white to red: the head is
      // (1.2, 0.85, 0.3) when new and about (0.7, 0.29, 0.04) at half its life.
      colour.setXYZ(2 * i, k + 0.2, 0.75 * k * k + 0.1, 0.3 * k ** 3)
      colour.setXYZ(2 * i + 1, 0.6 * k, 0.25 * k * k, 0)
    }
    if (moved) position.needsUpdate = colour.needsUpdate = true
  }

  private updatePuffs(step: number): void {
    for (const puff of this.puffs) {
      const { sprite, v } = puff
      // `visible` doubles as the mark of a puff in use.
      if (!sprite.visible) continue
      puff.life -= step
      sprite.visible = puff.life > 0
      const q = saturate(1 - puff.life / puff.max)
      sprite.position.addScaledVector(v, step)
      v.multiplyScalar(Math.exp(-2 * step))
      // Grows quickly at first: after a quarter of its life a puff already has 0.625 of its full
      // size.
      sprite.scale.setScalar(puff.size * (0.25 + 0.75 * Math.sqrt(q)))
      // Rises over the first eighth of the life to about 0.48, then falls evenly to 0.
      sprite.material.opacity = 0.55 * (1 - q) * Math.min(1, 8 * q)
    }
    for (const flash of this.flashes) {
      if (!flash.sprite.visible) continue
      flash.life -= step
      flash.sprite.material.opacity = Math.max(0, flash.life / FLASH_LIFE)
      flash.sprite.visible = flash.life > 0
    }
  }
}

/** Away from the surface, scattered by `spread`. */
function thrown(n: Vector3, spread: number, up: number, out: Vector3): Vector3 {
  // With a spread of 0.9 on level ground, every direction keeps at least 0.1 along the normal, so
  // chunks leave the floor; sparks, at 1.1, may just graze it. `up` acts along the world's y axis,
  // not the normal. The result has length 1, so it sets only the direction and the caller
  // multiplies in the speed.
  _throw.set(between(-1, 1), between(-1, 1), between(-1, 1))
  out.copy(n).addScaledVector(_throw, spread)
  out.y += up * Math.random()
  return out.normalize()
}

/**
 * Runs before the instance matrix is applied, so each chunk shrinks about its own centre: gone at
 * 0.3 m, half size at 0.75 m, whole from 1.2 m. `toFixed` keeps a decimal point in the number, as
 * GLSL needs for a float.
 */
const SMALL_AT_THE_LENS: ShaderPatch = {
  name: 'éclats',
  vertex: {
    after: {
      begin_vertex: /* glsl */ `
transformed *= smoothstep(${LENS[0].toFixed(2)}, ${LENS[1].toFixed(2)}, length((modelViewMatrix * instanceMatrix[3]).xyz));`,
    },
  },
}

function chunkMesh(): InstancedMesh {
  const material = addPatch(new MeshStandardMaterial(), SMALL_AT_THE_LENS)
  // A box of side 1, so the scale in an instance's matrix is its size in metres.
  const mesh = new InstancedMesh(new BoxGeometry(1, 1, 1), material, MAXC)
  mesh.name = "éclats d'impact"
  mesh.castShadow = true
  // The chunks fly far from wherever bounds were once measured, and culling by those would make
  // them vanish.
  mesh.frustumCulled = false
  _matrix.makeScale(0, 0, 0)
  _colour.set('#ffffff')
  for (let i = 0; i < MAXC; i++) {
    mesh.setMatrixAt(i, _matrix)
    // The first call creates `instanceColor`, which the other methods take for granted with `!`.
    mesh.setColorAt(i, _colour)
  }
  mesh.instanceMatrix.setUsage(DynamicDrawUsage)
  return mesh
}

function sparkLines(): LineSegments {
  const geometry = new BufferGeometry()
  for (const name of ['position', 'color']) {
    // Two ends of three numbers for each spark. All zero at first, so unused lines are black and
    // do not show.
    const attribute = new BufferAttribute(new Float32Array(6 * MAXS), 3).setUsage(DynamicDrawUsage)
    geometry.setAttribute(name, attribute)
  }
  const lines = new LineSegments(geometry, new LineBasicMaterial({ vertexColors: true, ...GLOWING }))
  lines.name = 'flammèches'
  lines.frustumCulled = false
  return lines
}

function idleSprite(material: SpriteMaterial): Sprite {
  const sprite = new Sprite(material)
  sprite.visible = false
  return sprite
}

/** Puffs this large would show the texels. */
function smooth(texture: Texture): Texture {
  texture.magFilter = texture.minFilter = LinearFilter
  // The minifying filter set above reads no mipmaps, so none are made.
  texture.generateMipmaps = false
  texture.needsUpdate = true
  return texture
}
