// The search behind the navigation grid: regions that hang together, and a weighted A* through them.
// It knows only points and their indices; `nav.ts` turns them into metres.

export const NAV_SEARCH = {
  /** Points expanded by one search. */
  max: 12000,
  /** Milliseconds between two searches, for all walkers together. */
  ecart: 6,
  /** Weight of the heuristic: ways a little longer, far fewer points. */
  poids: 1.5,
}

/** The eight neighbours, straight ones first. */
const NAV_STEPS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
  [-1, -1],
] as const

/** Buffers for one search at a time, shared by all floors of a world. */
export class GridSearch {
  /** Points expanded by the last search. */
  expanded = 0
  private readonly cout: Float32Array
  private readonly de: Int32Array
  /** Stamps of the search that last saw and closed a point: nothing is cleared between searches. */
  private readonly vu: Uint32Array
  private readonly clos: Uint32Array
  private tour = 0
  private readonly pile: Int32Array
  /** The heap; an expanded point adds at most eight entries. */
  private readonly tas = new Int32Array(NAV_STEPS.length * (NAV_SEARCH.max + 1))
  private readonly prio = new Float32Array(this.tas.length)
  private size = 0

  constructor(
    private readonly nx: number,
    private readonly nz: number,
  ) {
    const points = nx * nz
    this.cout = new Float32Array(points)
    this.de = new Int32Array(points)
    this.vu = new Uint32Array(points)
    this.clos = new Uint32Array(points)
    this.pile = new Int32Array(points)
  }

  /** Numbers the regions of free points from 1; blocked points get 0. */
  regions(occ: Uint16Array, comp: Int32Array): void {
    const { nx, pile } = this
    let region = 0
    let top = 0
    const join = (k: number) => {
      if (occ[k] || comp[k]) return
      comp[k] = region
      pile[top++] = k
    }
    comp.fill(0)
    for (let first = 0; first < occ.length; first++) {
      if (occ[first] || comp[first]) continue
      region++
      join(first)
      while (top > 0) {
        const k = pile[--top]
        const i = k % nx
        if (i > 0) join(k - 1)
        if (i < nx - 1) join(k + 1)
        if (k >= nx) join(k - nx)
        if (k + nx < occ.length) join(k + nx)
      }
    }
  }

  /** The point of a region nearest to (i, j), which may lie off the grid. */
  nearestIn(comp: Int32Array, region: number, i: number, j: number): number {
    let best = -1
    let least = Infinity
    for (let row = 0; row < this.nz; row++) {
      const across = (row - j) ** 2
      if (across >= least) continue
      for (let column = 0, k = row * this.nx; column < this.nx; column++, k++) {
        if (comp[k] !== region) continue
        const distance = across + (column - i) ** 2
        if (distance >= least) continue
        least = distance
        best = k
      }
    }
    return best
  }

  /** The points from `start` to `goal`, or as near to it as the search came. */
  path(occ: Uint16Array, start: number, goal: number): number[] {
    const { nx, nz, cout, de, vu, clos } = this
    const tour = ++this.tour
    const gi = goal % nx
    const gj = Math.floor(goal / nx)
    let best = start
    let bestLeft = Infinity
    this.size = this.expanded = 0
    cout[start] = 0
    de[start] = -1
    vu[start] = tour
    this.push(start, 0)

    while (this.size > 0) {
      const k = this.pop()
      if (clos[k] === tour) continue
      clos[k] = tour
      const i = k % nx
      const j = (k - i) / nx
      const left = octile(i - gi, j - gj)
      if (left < bestLeft) {
        bestLeft = left
        best = k
      }
      if (k === goal || ++this.expanded > NAV_SEARCH.max) break
      for (const step of NAV_STEPS) {
        const a = i + step[0]
        const b = j + step[1]
        const next = b * nx + a
        if (a < 0 || b < 0 || a >= nx || b >= nz || occ[next] || clos[next] === tour) continue
        const diagonal = a !== i && b !== j
        if (diagonal && (occ[j * nx + a] || occ[b * nx + i])) continue
        const cost = cout[k] + (diagonal ? Math.SQRT2 : 1)
        if (vu[next] === tour && cost >= cout[next]) continue
        vu[next] = tour
        cout[next] = cost
        de[next] = k
        this.push(next, cost + NAV_SEARCH.poids * octile(a - gi, b - gj))
      }
    }

    const path: number[] = []
    for (let k = best; k >= 0; k = de[k]) path.push(k)
    return path.reverse()
  }

  private push(point: number, priority: number): void {
    const { tas, prio } = this
    let at = this.size++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (prio[parent] <= priority) break
      tas[at] = tas[parent]
      prio[at] = prio[parent]
      at = parent
    }
    tas[at] = point
    prio[at] = priority
  }

  private pop(): number {
    const { tas, prio } = this
    const first = tas[0]
    const last = --this.size
    let at = 0
    for (let child = 1; child < last; child = 2 * at + 1) {
      if (child + 1 < last && prio[child + 1] < prio[child]) child++
      if (prio[child] >= prio[last]) break
      tas[at] = tas[child]
      prio[at] = prio[child]
      at = child
    }
    tas[at] = tas[last]
    prio[at] = prio[last]
    return first
  }
}

function octile(di: number, dj: number): number {
  const dx = Math.abs(di)
  const dz = Math.abs(dj)
  return dx + dz + (Math.SQRT2 - 2) * Math.min(dx, dz)
}
