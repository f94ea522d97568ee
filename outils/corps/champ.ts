// Clay: signed distance fields that melt into each other. The bodies of `sculpture.ts` are made of it.

import { DEGREES } from '../../src/shared/maths'

/** Distance to a surface, negative inside, in centimetres. */
export type Champ = (x: number, y: number, z: number) => number
export type P3 = readonly [number, number, number]

/** An ellipsoid, turned by `rot` degrees about x, then y, then z. */
export function ellipsoide(c: P3, r: P3, rot?: P3): Champ {
  const [cx, cy, cz] = c
  const [a, b, d] = [1 / r[0], 1 / r[1], 1 / r[2]]
  const m = rot ? inverse(rot) : null
  return (x, y, z) => {
    let px = x - cx
    let py = y - cy
    let pz = z - cz
    if (m) {
      const qx = m[0] * px + m[1] * py + m[2] * pz
      const qy = m[3] * px + m[4] * py + m[5] * pz
      pz = m[6] * px + m[7] * py + m[8] * pz
      px = qx
      py = qy
    }
    px *= a
    py *= b
    pz *= d
    const k0 = Math.sqrt(px * px + py * py + pz * pz)
    const k1 = Math.sqrt(px * px * a * a + py * py * b * b + pz * pz * d * d)
    return k1 < 1e-9 ? -Math.min(r[0], r[1], r[2]) : (k0 * (k0 - 1)) / k1
  }
}

function inverse(rot: P3): number[] {
  const [a, b, c] = rot.map(v => v * DEGREES)
  const [sa, ca, sb, cb, sc, cc] = [
    Math.sin(a),
    Math.cos(a),
    Math.sin(b),
    Math.cos(b),
    Math.sin(c),
    Math.cos(c),
  ]
  // R = Rz · Ry · Rx; its transpose takes a point back into the ellipsoid's own axes.
  return [
    cc * cb,
    sc * cb,
    -sb,
    cc * sb * sa - sc * ca,
    sc * sb * sa + cc * ca,
    cb * sa,
    cc * sb * ca + sc * sa,
    sc * sb * ca - cc * sa,
    cb * ca,
  ]
}

/** A sausage from `a` to `b` whose radius runs from `ra` to `rb`. */
function boudin(a: P3, b: P3, ra: number, rb = ra): Champ {
  const [ax, ay, az] = a
  const [bx, by, bz] = [b[0] - ax, b[1] - ay, b[2] - az]
  const n = 1 / (bx * bx + by * by + bz * bz)
  return (x, y, z) => {
    const px = x - ax
    const py = y - ay
    const pz = z - az
    const h = Math.min(1, Math.max(0, (px * bx + py * by + pz * bz) * n))
    const dx = px - bx * h
    const dy = py - by * h
    const dz = pz - bz * h
    return Math.sqrt(dx * dx + dy * dy + dz * dz) - (ra + (rb - ra) * h)
  }
}

/** A bent sausage through several points. */
export function cordon(points: ReadonlyArray<readonly [number, number, number, number]>): Champ {
  const bouts = points
    .slice(1)
    .map((p, i) => boudin([points[i][0], points[i][1], points[i][2]], [p[0], p[1], p[2]], points[i][3], p[3]))
  return (x, y, z) => {
    let d = Infinity
    for (const b of bouts) d = Math.min(d, b(x, y, z))
    return d
  }
}

/**
 * A tailor's dummy: outlines measured at several heights `s`, with the surface drawn smoothly between them.
 * A row is [s, centre u, centre v, half-width towards −u, towards +u, towards −v, towards +v, squareness],
 * squareness 2 being an ellipse, 4 nearly a box. `axes` says which of x, y, z are s, u and v.
 */
export function mannequin(
  mesures: ReadonlyArray<readonly number[]>,
  axes: readonly [number, number, number],
): Champ {
  const rows = [...mesures].sort((a, b) => a[0] - b[0])
  const n = rows.length
  const S = Float64Array.from(rows, r => r[0])
  // Tangents that never overshoot: what was measured stays the widest or the narrowest place.
  const V = new Float64Array(n * 7)
  const T = new Float64Array(n * 7)
  for (let i = 0; i < n; i++) {
    for (let j = 0; j < 7; j++) {
      V[i * 7 + j] = rows[i][j + 1]
      if (i === 0 || i === n - 1) continue
      const h0 = S[i] - S[i - 1]
      const h1 = S[i + 1] - S[i]
      const d0 = (rows[i][j + 1] - rows[i - 1][j + 1]) / h0
      const d1 = (rows[i + 1][j + 1] - rows[i][j + 1]) / h1
      if (d0 * d1 <= 0) continue
      const w0 = 2 * h1 + h0
      const w1 = h1 + 2 * h0
      T[i * 7 + j] = (w0 + w1) / (w0 / d0 + w1 / d1)
    }
  }
  const o = new Float64Array(7)
  const [as, au, av] = axes
  return (x, y, z) => {
    const ps = as === 0 ? x : as === 1 ? y : z
    const pu = au === 0 ? x : au === 1 ? y : z
    const pv = av === 0 ? x : av === 1 ? y : z
    const s = Math.min(S[n - 1], Math.max(S[0], ps))
    let i = 1
    while (i < n - 1 && s > S[i]) i++
    const h = S[i] - S[i - 1]
    const f = (s - S[i - 1]) / h
    const f2 = f * f
    const f3 = f2 * f
    const h01 = 3 * f2 - 2 * f3
    const h00 = 1 - h01
    const h10 = (f3 - 2 * f2 + f) * h
    const h11 = (f3 - f2) * h
    const a = (i - 1) * 7
    for (let j = 0; j < 7; j++) {
      o[j] = h00 * V[a + j] + h10 * T[a + j] + h01 * V[a + 7 + j] + h11 * T[a + 7 + j]
    }
    const du = pu - o[0]
    const dv = pv - o[1]
    let qu = du / (du < 0 ? o[2] : o[3])
    let qv = dv / (dv < 0 ? o[4] : o[5])
    qu *= qu
    qv *= qv
    const carre = (o[6] - 2) / 2
    const q = Math.sqrt(qu + qv) * (1 - carre) + Math.sqrt(Math.sqrt(qu * qu + qv * qv)) * carre
    const cote = q < 1e-6 ? -Math.min(o[2], o[3], o[4], o[5]) : Math.sqrt(du * du + dv * dv) * (1 - 1 / q)
    const bout = Math.abs(ps - s)
    return bout === 0 ? cote : cote <= 0 ? bout : Math.sqrt(cote * cote + bout * bout)
  }
}

/** The same field, asked for in full only near the box that holds its surface. */
export function dansBoite(champ: Champ, min: P3, max: P3): Champ {
  return (x, y, z) => {
    const dx = Math.max(min[0] - x, x - max[0], 0)
    const dy = Math.max(min[1] - y, y - max[1], 0)
    const dz = Math.max(min[2] - z, z - max[2], 0)
    const d = Math.sqrt(dx * dx + dy * dy + dz * dz)
    return d > 10 ? d : champ(x, y, z)
  }
}

/** A lump that is built up in the order in which one says so. */
export class Argile {
  private gestes: { champ: Champ; k: number }[] = []

  /** Adds clay, melting over a width of `k`. */
  plus(k: number, ...champs: Champ[]): this {
    for (const champ of champs) this.gestes.push({ champ, k })
    return this
  }

  /** The lump as one field. */
  fondre(): Champ {
    return (x, y, z) => this.gestes.reduce((d, { champ, k }) => fonte(d, champ(x, y, z), k), 1e3)
  }
}

/** The smaller of two distances, rounded where they are within `k` of each other. */
export function fonte(a: number, b: number, k: number): number {
  const h = k - Math.abs(a - b)
  const m = Math.min(a, b)
  return h <= 0 || k <= 0 ? m : m - (h * h) / (4 * k)
}

export function union(...champs: Champ[]): Champ {
  return (x, y, z) => {
    let d = Infinity
    for (const c of champs) d = Math.min(d, c(x, y, z))
    return d
  }
}

/** How far from `o` along the unit vector `d` the outermost surface lies, looked for from `max` inwards; 0 if none. */
export function portee(champ: Champ, o: P3, d: P3, max: number, pas = 0.35): number {
  const f = (r: number) => champ(o[0] + d[0] * r, o[1] + d[1] * r, o[2] + d[2] * r)
  let hors = max
  while (hors > 0) {
    const v = f(hors)
    if (v <= 0) break
    const dedans = hors - Math.max(pas * 0.5, Math.min(v * 0.6, 4))
    if (dedans <= 0) {
      if (f(0) > 0) return 0
    }
    if (f(Math.max(0, dedans)) <= 0) {
      let a = Math.max(0, dedans)
      let b = hors
      for (let i = 0; i < 22; i++) {
        const m = (a + b) / 2
        if (f(m) <= 0) a = m
        else b = m
      }
      return (a + b) / 2
    }
    hors = dedans
  }
  return Math.max(0, hors)
}

export function normale(champ: Champ, x: number, y: number, z: number, e = 0.05): P3 {
  const nx = champ(x + e, y, z) - champ(x - e, y, z)
  const ny = champ(x, y + e, z) - champ(x, y - e, z)
  const nz = champ(x, y, z + e) - champ(x, y, z - e)
  const l = Math.hypot(nx, ny, nz) || 1
  return [nx / l, ny / l, nz / l]
}
