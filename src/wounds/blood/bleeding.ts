// The blood around a bullet hole: a wet pool, drips that run down the body, spatter and, from larger weapons,
// a splash. It is painted over a few seconds and then stays as it is.
import {
  type BufferGeometry,
  type CanvasTexture,
  type Material,
  type MeshStandardMaterial,
  type SkinnedMesh,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { clamp, lerp, TAU } from '../../shared/maths'
import { CHANNEL_RADIUS, EXIT_FACTOR, perpendicularUnit } from '../measures'
import type * as T from '../types'
import { bloodMaterial } from './blood-material'
import { type DecalBox, MIN_FACING, projectDecal } from './decals'
import { MARK_DEPTH, pixelTexture, ringRadius } from './impact'

export const BLOOD_COLORS = { blood: '#a3130c', dark: '#6e0906', bright: '#c8231a' } as const

/** Half width, extent above the hole and below it, in metres at calibre 1, and the canvas for it. */
const WOUND_BOX = { across: 0.065, above: 0.05, below: 0.24 }
const WOUND_CANVAS = [64, 256] as const
/** Seconds until the pool has its size, and until the splash has landed. */
const POOL_TIME = 0.6
const SPLASH_TIME = 0.15
/** Rows of a drip from one bright one to the next. */
const GLINT_EVERY = 7

/** On the surface, in metres from the hole: across and down. */
interface Spot {
  x: number
  y: number
}
interface Drip extends Spot {
  length: number
  width: number
  delay: number
  tau: number
  /** Metres to either side, and turns in radians for each metre. */
  wobble: number
  frequency: number
}
interface Flight {
  angle: number
  from: number
  to: number
  size: number
  color: string
}

const rand = Math.random
const around = () => rand() - 0.5
const times = <X>(n: number, make: () => X): X[] => Array.from({ length: n }, make)

export class WoundDecal implements T.WoundDecal {
  readonly cv: HTMLCanvasElement
  readonly g: Context2D
  readonly tex: CanvasTexture
  readonly mat: MeshStandardMaterial
  mesh: SkinnedMesh | null
  t = 0
  done = false
  on: T.AccessoryKind | null = null
  wait = 0

  /** The hole in the middle, if there is one, and the ring around it. */
  holeR: number
  readonly ring: number
  /** Pixels for each metre, and the hole's place. */
  readonly kx: number
  readonly ky: number
  readonly cx: number
  readonly cy: number

  readonly pool: { r0: number; r1: number }
  readonly smear: (Spot & { rx: number; ry: number })[]
  readonly drips: Drip[]
  readonly spatter: (Spot & { size: number })[]
  readonly splash: { drops: Flight[]; streaks: Flight[] }
  /** Drips draw together over their first `conv` metres, by this much. */
  readonly conv: number
  readonly pinch: number
  readonly end: number
  private sheet: Sheet | null

  /** Point and normal in the frame of the body's mesh. */
  constructor(
    character: Character,
    point: Vector3,
    normal: Vector3,
    scale = 1,
    source?: BufferGeometry,
    calibre = 1,
    bones: Set<number> | null = null,
  ) {
    /** What a weapon is above the smallest. */
    const more = calibre - 1
    this.holeR = CHANNEL_RADIUS * calibre * scale
    const { ring, reach, across, above, below, width, height } = extentOf(calibre, scale)
    this.ring = ring
    const { n, down, tilt, steep } = hang(normal, calibre)

    const depth = MARK_DEPTH * (1 + 1.5 * more)
    // Over a belly or a shoulder the box must follow the slope.
    const slope = more && !steep && tilt >= 0.15 && n.y > 0 ? n.y / tilt : 0
    const [lower, upper] = [clamp(-below * slope, -0.2, 0.2), clamp(above * slope, -0.2, 0.2)]
    const box: DecalBox = [
      [-across, across],
      [-above, below],
      [-depth + Math.min(0, lower, upper), depth + Math.max(0, lower, upper)],
    ]

    this.sheet = takeSheet(width, height)
    const { canvas, ctx, tex, mat } = this.sheet
    this.cv = canvas
    this.g = ctx
    this.tex = tex
    this.mat = mat
    const tangent = new Vector3().crossVectors(down, n)
    const facing = more ? 0.3 : MIN_FACING
    this.mesh = projectDecal(character, point, n, tangent, box, this.mat, source, bones, facing)
    this.kx = canvas.width / (2 * across)
    this.ky = canvas.height / (above + below)
    this.cx = across * this.kx
    this.cy = above * this.ky

    this.pool = { r0: ring, r1: ring + (0.008 + 0.007 * rand()) * (1 + 0.8 * more) }
    this.smear = times(Math.round(2 * more), () => ({
      x: around() * 1.2 * ring,
      y: ring * (0.9 + 0.8 * rand()),
      rx: ring * (0.3 + 0.3 * rand()),
      ry: ring * (0.4 + 0.5 * rand()),
    }))
    this.conv = 0.02 * (1 + more)
    this.pinch = 0.5 / (1 + 0.5 * more)
    this.drips = times(4 + Math.floor(4 * rand()) + Math.floor(more * (3.4 + 1.4 * rand())), () => {
      const angle = around() * 2 * (1.3 + 0.35 * more)
      return {
        x: Math.sin(angle) * ring,
        y: Math.cos(angle) * ring,
        length: (0.06 + 0.16 * rand()) * Math.max(tilt, 0.15) * (1 + 0.6 * more),
        width: (0.004 + 0.005 * rand()) * (1 + 0.3 * more),
        delay: 0.6 * rand(),
        tau: (0.5 + 1.3 * rand()) * (1 + 0.2 * more),
        wobble: around() * 0.004 * (1 + 0.5 * more),
        frequency: (30 + 60 * rand()) / (1 + 0.3 * more),
      }
    })
    this.spatter = times(6 + Math.floor(8 * rand()), () => {
      const [angle, far] = [TAU * rand(), ring * (1.3 + 1.6 * rand())]
      const size = (0.0015 + 0.003 * rand()) * (1 + 0.3 * more)
      return { x: Math.cos(angle) * far, y: Math.sin(angle) * far, size }
    })
    this.splash = splash(ring, reach - ring, more)
    this.end = Math.max(...this.drips.map(({ delay, tau }) => delay + 4 * tau)) + 0.5
    this.draw()
  }

  update(step: number, redraw = true): void {
    if (this.done) return
    this.t += step
    this.done = this.t >= this.end
    if (redraw || this.done) this.draw()
  }

  draw(): void {
    const { g, cv, t, pool } = this
    const grown = Math.min(1, t / POOL_TIME)
    g.clearRect(0, 0, cv.width, cv.height)
    g.fillStyle = BLOOD_COLORS.dark
    const radius = lerp(pool.r0, pool.r1, grown)
    this.ellipse(0, 0, radius, radius)
    for (const { x, y, rx, ry } of this.smear)
      this.ellipse(x, y * (0.5 + 0.5 * grown), rx * (0.6 + 0.4 * grown), ry * (0.5 + 0.5 * grown))
    g.fillStyle = BLOOD_COLORS.blood
    for (const { x, y, size } of this.spatter) this.rectangle(x, y, size, size)
    this.drawSplash()
    for (const drip of this.drips) if (t > drip.delay) this.drawDrip(drip, t - drip.delay)
    if (this.holeR) {
      g.globalCompositeOperation = 'destination-out'
      this.ellipse(0, 0, this.holeR, this.holeR)
      g.globalCompositeOperation = 'source-over'
    }
    this.tex.needsUpdate = true
  }

  private drawSplash(): void {
    const { g, splash, kx, ky } = this
    const flown = 1 - (1 - Math.min(1, this.t / SPLASH_TIME)) ** 3
    const square = (angle: number, far: number, size: number) =>
      this.rectangle(Math.cos(angle) * far - size / 2, Math.sin(angle) * far - size / 2, size, size)
    for (const { angle, from, to, size, color } of splash.drops) {
      g.fillStyle = color
      square(angle, lerp(from, to, flown), size)
    }
    for (const { angle, from, to, size, color } of splash.streaks) {
      g.fillStyle = color
      const length = (to - from) * flown
      const squares = Math.max(1, Math.ceil((length * Math.max(kx, ky)) / 1.5))
      for (let i = 0; i < squares; i++) {
        const f = i / squares
        square(angle, from + length * f, size * (1 - 0.7 * f))
      }
    }
  }

  private drawDrip(drip: Drip, age: number): void {
    const { g, kx, ky, cx, cy, conv, pinch } = this
    const length = drip.length * (1 - Math.exp(-age / drip.tau))
    const rows = Math.max(1, Math.ceil(length * ky))
    // One outline through every few rows: a rectangle for each would cost seven times the calls.
    const stations: [left: number, y: number, width: number][] = []
    for (let i = 0; i < rows + GLINT_EVERY; i += GLINT_EVERY) {
      const share = Math.min(1, i / rows)
      const run = length * share
      const x = this.dripX(drip, drip.y + run, Math.min(1, run / conv) * pinch)
      const width = drip.width * (1 - 0.35 * share)
      stations.push([cx + (x - width / 2) * kx, cy + (drip.y + run) * ky, Math.max(1, width * kx)])
    }
    g.fillStyle = BLOOD_COLORS.blood
    g.beginPath()
    for (const [left, y] of stations) g.lineTo(left, y)
    for (const [left, y, width] of stations.toReversed()) g.lineTo(left + width, y)
    g.fill()
    g.fillStyle = BLOOD_COLORS.bright
    for (const [left, y, width] of stations) g.fillRect(left, y, width, 1)
    g.fillStyle = BLOOD_COLORS.dark
    const tip = drip.y + length
    this.ellipse(this.dripX(drip, tip, pinch), tip + 1 / ky, 0.9 * drip.width, 1.2 * drip.width, 1.2)
  }

  /** Where a drip is across when it has come down to y; one from above the hole runs around it. */
  private dripX({ x, y: start, wobble, frequency }: Drip, y: number, drawn: number): number {
    const at = x * (1 - drawn) + wobble * Math.sin(y * frequency)
    if (start >= 0 || Math.abs(y) >= this.ring) return at
    const edge = Math.sqrt(this.ring ** 2 - y * y)
    return x < 0 ? Math.min(at, -edge) : Math.max(at, edge)
  }

  private ellipse(x: number, y: number, rx: number, ry: number, least = 1): void {
    const { g, kx, ky, cx, cy } = this
    g.beginPath()
    g.ellipse(cx + x * kx, cy + y * ky, Math.max(1, rx * kx), Math.max(least, ry * ky), 0, 0, TAU)
    g.fill()
  }

  private rectangle(x: number, y: number, w: number, h: number): void {
    const { g, kx, ky, cx, cy } = this
    g.fillRect(cx + x * kx, cy + y * ky, Math.max(1, w * kx), Math.max(1, h * ky))
  }

  /** The mesh's geometry is freed with its mark. */
  dispose(): void {
    if (this.sheet) letGo(this.sheet)
    this.sheet = null
    this.done = true
  }
}

/** Round the hole, in metres: the ring, how far the splash flies, the decal's box; and its canvas in pixels. */
function extentOf(calibre: number, scale: number) {
  const more = calibre - 1
  const ring = 0.94 * ringRadius(calibre) * 0.8 * (more ? scale : 1)
  const reach = 2.9 * ring + 0.02 * more
  const across = more ? reach + 0.008 : WOUND_BOX.across
  const above = more ? reach + 0.008 : WOUND_BOX.above
  const below = more ? ring + 0.22 * (1 + 0.6 * more) + 0.012 : WOUND_BOX.below
  const detail = 1 / (1 + 0.15 * more)
  const pixels = (size: number, share: number) => Math.ceil((size * detail * share) / 4) * 4
  const width = pixels(WOUND_CANVAS[0], across / WOUND_BOX.across)
  const height = pixels(WOUND_CANVAS[1], (above + below) / (WOUND_BOX.above + WOUND_BOX.below))
  return { ring, reach, across, above, below, width, height }
}

/** What a decal is painted on. */
interface Sheet extends ReturnType<typeof canvas2d> {
  tex: CanvasTexture
  mat: MeshStandardMaterial
  /** Its decal, and whatever went off with a piece of that. */
  users: number
}

const STOCK_MAX = 16

/** Sheets that no decal uses, by size: making one costs a shot more than painting it. */
const _stock = new Map<string, Sheet[]>()

function stockOf(w: number, h: number): Sheet[] {
  const size = `${w} × ${h}`
  let list = _stock.get(size)
  if (!list) _stock.set(size, (list = []))
  return list
}

const _sheets = new WeakMap<Material, Sheet>()

function takeSheet(w: number, h: number): Sheet {
  const sheet = stockOf(w, h).pop() ?? newSheet(w, h)
  sheet.users = 1
  return sheet
}

function letGo(sheet: Sheet): void {
  if (--sheet.users > 0) return
  const stock = stockOf(sheet.canvas.width, sheet.canvas.height)
  if (stock.length < STOCK_MAX) stock.push(sheet)
  sheet.tex.dispose()
  sheet.mat.dispose()
}

/**
 * For a severed limb or a hat that carries blood off: no later wound is painted on its picture until the answer is
 * called, once. Null when the material isn't a wound's.
 */
export function keepPicture(material: Material): (() => void) | null {
  const sheet = _sheets.get(material)
  if (!sheet) return null
  sheet.users++
  return () => letGo(sheet)
}

function newSheet(w: number, h: number): Sheet {
  const { canvas, ctx } = canvas2d(w, h)
  const tex = pixelTexture(canvas)
  tex.flipY = false
  const mat = bloodMaterial({
    name: 'sang',
    map: tex,
    bump: true,
    roughness: 0.18,
    envMapIntensity: 0.25,
    alphaTest: 0.5,
    polygonOffset: true,
    polygonOffsetFactor: -3,
    polygonOffsetUnits: -3,
  })
  const sheet = { canvas, ctx, tex, mat, users: 0 }
  _sheets.set(mat, sheet)
  return sheet
}

/** Sheets that are kept ready: for a pistol's wounds, a blast's, a rifle's, and round a stump. */
const READY = [
  { calibre: 1, scale: 1, count: 6 },
  { calibre: 2, scale: 1, count: 9 },
  { calibre: 2, scale: EXIT_FACTOR, count: 9 },
  { calibre: 4, scale: 1, count: 1 },
  { calibre: 4, scale: EXIT_FACTOR, count: 1 },
  { calibre: 3, scale: 0.3, count: 3 },
]

/** Makes one of the sheets that are missing; false when none was. */
export function stockSheets(): boolean {
  for (const { calibre, scale, count } of READY) {
    const { width, height } = extentOf(calibre, scale)
    const list = stockOf(width, height)
    if (list.length >= count) continue
    const sheet = newSheet(width, height)
    // Touched once, it has its memory.
    sheet.ctx.clearRect(0, 0, width, height)
    list.push(sheet)
    return true
  }
  return false
}

interface Hang {
  n: Vector3
  /** Down along the surface. */
  down: Vector3
  /** 1 on a wall, 0 on a floor. */
  tilt: number
  steep: boolean
}

function hang(normal: Vector3, calibre: number): Hang {
  const n = normal.clone().normalize()
  const down = new Vector3(0, -1, 0).addScaledVector(n, n.y)
  const tilt = down.length()
  const steep = calibre > 1 && Math.abs(n.y) <= 0.5
  if (steep) {
    n.setY(0).normalize()
    down.set(0, -1, 0)
  } else if (tilt < 0.15) {
    perpendicularUnit(Math.abs(n.x) < 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 0, 1), n, down)
  }
  return { n, down: down.normalize(), tilt, steep }
}

/** What a large bullet throws over the skin, beyond the ring. */
function splash(ring: number, reach: number, more: number): WoundDecal['splash'] {
  const { blood, dark } = BLOOD_COLORS
  const drops = times(Math.round(more * (30 + 15 * rand())), () => {
    const far = rand() ** 1.6
    const size = (0.0015 + 0.004 * rand()) * (1 + 0.25 * more) * (1 - 0.6 * far)
    const color = rand() < 0.25 ? dark : blood
    return { angle: TAU * rand(), from: ring, to: ring + reach * far, size, color }
  })
  const streaks = times(Math.round(more * (8 + 5 * rand())), () => ({
    angle: TAU * rand(),
    from: ring * (0.9 + 0.15 * rand()),
    to: ring + reach * (0.15 + 0.6 * rand() ** 1.3),
    size: (0.002 + 0.003 * rand()) * (1 + 0.25 * more),
    color: blood,
  }))
  return { drops, streaks }
}
