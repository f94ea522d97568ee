// The way out of a thing: the nearest place where a body has room, and from which it can walk on. For who was put into
// a thing, by an older game, a push or a scene.
import type { CollisionGrid } from './collision'

/** Metres between two places that are tried, and as far as one looks. */
const STEP = 0.1
export const FAR = 3
/** So many places that hang together lead on; fewer are a pocket between things. */
const POCKET = 100

const ROW = 2 * Math.round(FAR / STEP) + 1
const NEIGHBOURS = [1, -1, ROW, -ROW]
const UNKNOWN = 0
const TAKEN = 1
const SEEN = 2

/** The places of the square round somebody, nearest first. */
let _nearestFirst: Uint16Array | null = null
const _known = new Uint8Array(ROW * ROW)
const _file = new Uint16Array(ROW * ROW)

export class WayOut {
  private x = 0
  private z = 0
  private r = 0
  private floor = '*'
  private ignored: string | null = null

  constructor(private readonly grid: CollisionGrid) {}

  take(p: { x: number; z: number }, r: number, floor: string, ignored: string | null, far: number): boolean {
    Object.assign(this, { x: p.x, z: p.z, r, floor, ignored })
    _nearestFirst ??= sorted()
    _known.fill(UNKNOWN)
    let pocket = -1
    for (const place of _nearestFirst) {
      if (Math.hypot(this.xOf(place) - this.x, this.zOf(place) - this.z) > far) break
      if (_known[place] !== UNKNOWN || !this.fits(place) || this.isBehindWall(place)) continue
      if (this.leadsOn(place)) {
        this.put(p, place)
        return true
      }
      if (pocket < 0) pocket = place
    }
    if (pocket < 0) return false
    this.put(p, pocket)
    return true
  }

  private leadsOn(first: number): boolean {
    let count = 0
    const enter = (place: number) => {
      if (_known[place] !== UNKNOWN || !this.fits(place)) return
      _known[place] = SEEN
      _file[count++] = place
    }
    enter(first)
    for (let k = 0; k < count && count < POCKET; k++) {
      const place = _file[k]
      const column = place % ROW
      // beyond the square there is more
      if (column === 0 || column === ROW - 1 || place < ROW || place >= ROW * (ROW - 1)) return true
      for (const step of NEIGHBOURS) enter(place + step)
    }
    return count >= POCKET
  }

  private fits(place: number): boolean {
    const has = this.grid.fits(this.xOf(place), this.zOf(place), this.r, this.floor, this.ignored)
    if (!has) _known[place] = TAKEN
    return has
  }

  private isBehindWall(place: number): boolean {
    return this.grid.parts(this.x, this.z, this.xOf(place), this.zOf(place), this.floor, this.ignored)
  }

  private put(p: { x: number; z: number }, place: number): void {
    p.x = this.xOf(place)
    p.z = this.zOf(place)
  }

  private xOf(place: number): number {
    return this.x + ((place % ROW) - (ROW - 1) / 2) * STEP
  }

  private zOf(place: number): number {
    return this.z + (Math.floor(place / ROW) - (ROW - 1) / 2) * STEP
  }
}

function sorted(): Uint16Array {
  const half = (ROW - 1) / 2
  const far = (place: number) => Math.hypot((place % ROW) - half, Math.floor(place / ROW) - half)
  return Uint16Array.from({ length: ROW * ROW }, (_, place) => place)
    .filter(place => far(place) <= half)
    .sort((a, b) => far(a) - far(b))
}
