// Drops a sheet on a piece of furniture and lets it settle: a grid of particles, Verlet steps, links that are
// corrected in place, and friction. It runs once, while the piece is built.

import { clamp, lerp, ramp } from '../../shared/maths'
import { rng } from '../../shared/random'
import type { Triple } from '../../world/types'
import { type ClothCollider, distanceGradient, signedDistance } from './obstacles'

/** Change it with the solver, its defaults or the colliders' distances: stored cloths are then dropped anew. */
export const SOLVER_VERSION = 'tissu-1'

/** Two hands on the row nearest to `z`: they gather it, lower it to `y` and may draw it to `toZ`. */
export interface ClothHold {
  z: number
  y: number
  toZ?: number
  gather?: number
}

const DEFAULTS = {
  yaw: 0,
  /** It starts a little tight, across and along. */
  squeeze: [0.95, 0.96],
  steps: 220,
  /** Passes over the links in each step. */
  it: 3,
  seed: 1,
  fr: 0.8,
  frFloor: 0.9,
  /** Thickness. */
  th: 0.012,
  bend: 0.06,
  shear: 0.6,
  ripple: 0.02,
  holds: [] as ClothHold[],
  /** The hands let go after this part of the steps. */
  holdEnd: 0.6,
  /** Speed that a step keeps. */
  air: 0.975,
}

export interface ClothParams extends Partial<typeof DEFAULTS> {
  /** Particles across and along, and the metres between them. */
  nx: number
  nz: number
  s: number
  /** Its centre at the start. */
  at: Triple
  cols: ClothCollider[]
}

/** Of a step of 1/60 s. */
const FALL = 9.8 * (1 / 60) ** 2
const SETTLE = { from: 0.82, air: 0.9 }
/** Colliders that a particle looks at: how near, and how many. */
const NEAR = { margin: 0.15, most: 6 }

/** Pairs of particles, as offsets into the positions. */
class Links {
  readonly ends: number[] = []
  readonly rest: number[] = []
  readonly stiffness: number[] = []
}

interface Pin {
  offset: number
  x: number
  y: [from: number, to: number]
  z: [from: number, to: number]
}

/** x, y, z of the particle of column i and row j at 3·(j·nx + i). The floor is y = 0. */
export function simulateCloth(params: ClothParams): Float32Array {
  return new Cloth({ ...DEFAULTS, ...params }).settle()
}

class Cloth {
  private readonly p: Float64Array
  private readonly previous: Float64Array
  private readonly links = new Links()
  private readonly bendLinks = new Links()
  private readonly pins: Pin[]
  /** This step's contacts: how deep, which way out, how rough. */
  private readonly depth: Float64Array
  private readonly push: Float64Array
  private readonly grip: Float64Array
  private readonly near: Uint16Array
  private readonly nearCount: Uint8Array

  constructor(private readonly o: Required<ClothParams>) {
    const count = o.nx * o.nz
    this.p = new Float64Array(3 * count)
    const phase = this.layOut()
    this.link()
    this.pins = o.holds.flatMap(hold => this.pinsOf(hold, phase))
    this.pin(0)
    this.previous = this.p.slice()
    this.depth = new Float64Array(count)
    this.push = new Float64Array(3 * count)
    this.grip = new Float64Array(count)
    this.near = new Uint16Array(NEAR.most * count)
    this.nearCount = new Uint8Array(count)
  }

  settle(): Float32Array {
    const { steps, it, air, holdEnd } = this.o
    for (let step = 0; step < steps; step++) {
      const progress = step / (steps * holdEnd)
      this.integrate(step > SETTLE.from * steps ? SETTLE.air : air)
      this.hold(progress)
      this.beginContacts()
      this.collide()
      for (let k = 0; k < it; k++) {
        this.solve(this.links)
        if (k === 0) this.solve(this.bendLinks)
        this.hold(progress)
        if (k % 2 === 1 || k === it - 1) this.collide()
      }
      this.rub()
      this.hold(progress)
    }
    return Float32Array.from(this.p)
  }

  /** Level but for a ripple, which decides where it folds. Answers the ripple's first phase. */
  private layOut(): number {
    const { nx, nz, s, at, yaw, squeeze, ripple, seed } = this.o
    const { sin, cos } = Math
    const g = rng(seed)
    const phases = [6 * g(), 6 * g(), 6 * g()]
    for (let j = 0, k = 0; j < nz; j++) {
      for (let i = 0; i < nx; i++, k += 3) {
        const a = (i - (nx - 1) / 2) * s * squeeze[0]
        const b = (j - (nz - 1) / 2) * s * squeeze[1]
        const wave =
          sin(3.1 * a + phases[0]) * sin(2.3 * b + phases[1]) + 0.6 * sin(7.3 * a + 5.1 * b + phases[2])
        this.p[k] = at[0] + a * cos(yaw) + b * sin(yaw)
        this.p[k + 1] = at[1] + ripple * wave + 0.004 * (g() - 0.5)
        this.p[k + 2] = at[2] - a * sin(yaw) + b * cos(yaw)
      }
    }
    return phases[0]
  }

  private link(): void {
    const { nx, nz, s, shear, bend } = this.o
    for (let j = 0; j < nz; j++) {
      for (let i = 0; i < nx; i++) {
        const to = (links: Links, di: number, dj: number, rest: number, stiffness: number) => {
          if (i + di < 0 || i + di >= nx || j + dj >= nz) return
          links.ends.push(3 * (j * nx + i), 3 * ((j + dj) * nx + i + di))
          links.rest.push(rest)
          links.stiffness.push(stiffness)
        }
        to(this.links, 1, 0, s, 1)
        to(this.links, 0, 1, s, 1)
        to(this.links, 1, 1, s * Math.SQRT2, shear)
        to(this.links, -1, 1, s * Math.SQRT2, shear)
        if (!bend) continue
        to(this.bendLinks, 2, 0, 2 * s, bend)
        to(this.bendLinks, 0, 2, 2 * s, bend)
      }
    }
  }

  private pinsOf({ z, y, toZ, gather = 1 }: ClothHold, phase: number): Pin[] {
    const { p } = this
    const { nx, nz, s, at, squeeze } = this.o
    const row = clamp(Math.round((z - at[2]) / (s * squeeze[1]) + (nz - 1) / 2), 0, nz - 1)
    const middle = 3 * (row * nx + Math.floor((nx - 1) / 2))
    return Array.from({ length: nx }, (_, i) => {
      const offset = 3 * (row * nx + i)
      const drawn = gather * (1 + 0.06 * Math.sin(1.3 * i + phase))
      const z0 = lerp(p[middle + 2], p[offset + 2], drawn)
      const z1 = toZ === undefined ? z0 : toZ + (z0 - p[middle + 2])
      return { offset, x: lerp(p[middle], p[offset], drawn), y: [p[offset + 1], y], z: [z0, z1] }
    })
  }

  private pin(lowered: number, positions = this.p): void {
    for (const { offset, x, y, z } of this.pins) {
      positions[offset] = x
      positions[offset + 1] = lerp(y[0], y[1], lowered)
      positions[offset + 2] = lerp(z[0], z[1], lowered)
    }
  }

  private hold(progress: number): void {
    if (progress >= 1) return
    const lowered = ramp(1.4 * progress)
    this.pin(lowered)
    this.pin(lowered, this.previous)
  }

  private integrate(damping: number): void {
    const { p, previous } = this
    for (let k = 0; k < p.length; k++) {
      const speed = (p[k] - previous[k]) * damping
      previous[k] = p[k]
      p[k] += speed
    }
    for (let k = 1; k < p.length; k += 3) p[k] -= FALL
  }

  private beginContacts(): void {
    const { p, near, nearCount } = this
    const { margin, most } = NEAR
    for (const record of [this.depth, this.push, this.grip, nearCount]) record.fill(0)
    for (const [c, { bb }] of this.o.cols.entries()) {
      const [x0, y0, z0, x1, y1, z1] = bb.map((side, k) => (k < 3 ? side - margin : side + margin))
      for (let i = 0, k = 0; k < p.length; i++, k += 3) {
        const within =
          p[k] > x0 && p[k] < x1 && p[k + 1] > y0 && p[k + 1] < y1 && p[k + 2] > z0 && p[k + 2] < z1
        if (within && nearCount[i] < most) near[most * i + nearCount[i]++] = c
      }
    }
  }

  private collide(): void {
    const { p, near, nearCount } = this
    const { cols, th, fr, frFloor } = this.o
    for (let i = 0, k = 0; k < p.length; i++, k += 3) {
      if (p[k + 1] < th / 2) this.touch(i, 0, 1, 0, th / 2 - p[k + 1], frFloor)
      for (let n = 0; n < nearCount[i]; n++) {
        const distance = signedDistance(cols[near[NEAR.most * i + n]], p[k], p[k + 1], p[k + 2])
        if (distance < th)
          this.touch(i, distanceGradient[0], distanceGradient[1], distanceGradient[2], th - distance, fr)
      }
    }
  }

  private touch(i: number, nx: number, ny: number, nz: number, amount: number, friction: number): void {
    move(this.p, 3 * i, nx, ny, nz, amount)
    move(this.push, 3 * i, nx, ny, nz, amount)
    this.depth[i] += amount
    this.grip[i] = Math.max(this.grip[i], friction)
  }

  private solve({ ends, rest, stiffness }: Links): void {
    const { p } = this
    for (let n = 0; n < rest.length; n++) {
      const a = ends[2 * n]
      const b = ends[2 * n + 1]
      const dx = p[b] - p[a]
      const dy = p[b + 1] - p[a + 1]
      const dz = p[b + 2] - p[a + 2]
      const length = Math.sqrt(dx * dx + dy * dy + dz * dz)
      if (length < 1e-9) continue
      let correction = (length - rest[n]) / length
      // soft links give way when pressed, so that the cloth folds
      if (stiffness[n] < 0.9 && correction < 0) correction *= 0.3
      correction *= 0.5 * stiffness[n]
      move(p, a, dx, dy, dz, correction)
      move(p, b, dx, dy, dz, -correction)
    }
  }

  /** A particle in contact sticks or slides, and loses most of its speed away from what it touched. */
  private rub(): void {
    const { p, previous, push, depth, grip } = this
    for (let i = 0, k = 0; k < p.length; i++, k += 3) {
      if (depth[i] <= 0) continue
      const pushed = Math.sqrt(push[k] ** 2 + push[k + 1] ** 2 + push[k + 2] ** 2) || 1
      const [nx, ny, nz] = [push[k] / pushed, push[k + 1] / pushed, push[k + 2] / pushed]
      const [dx, dy, dz] = [p[k] - previous[k], p[k + 1] - previous[k + 1], p[k + 2] - previous[k + 2]]
      const away = dx * nx + dy * ny + dz * nz
      const [tx, ty, tz] = [dx - away * nx, dy - away * ny, dz - away * nz]
      const slid = Math.sqrt(tx * tx + ty * ty + tz * tz)
      const limit = grip[i] * depth[i]
      move(p, k, tx, ty, tz, slid <= limit ? -1 : -limit / slid)
      if (away > 0) move(previous, k, nx, ny, nz, 0.8 * away)
    }
  }
}

function move(positions: Float64Array, k: number, x: number, y: number, z: number, amount: number): void {
  positions[k] += x * amount
  positions[k + 1] += y * amount
  positions[k + 2] += z * amount
}
