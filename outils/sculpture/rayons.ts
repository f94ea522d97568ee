// Parallel rays through a mesh, a whole bundle at a time: for occlusion, shadows and the painters' sittings.
import { Vector3 } from 'three'
import type { P3 } from '../corps/champ'
import { bornes, type Maille, normales } from './maille'

const DIRECTIONS = 96

/** Calls `touche` for each pixel that a triangle covers, with its depth and its second and third weights. */
export function balayer(
  p: readonly P3[],
  index: readonly number[],
  large: number,
  haut: number,
  touche: (pixel: number, z: number, triangle: number, u: number, v: number) => void,
): void {
  for (let t = 0; t < index.length; t += 3) {
    const [a, b, c] = [p[index[t]], p[index[t + 1]], p[index[t + 2]]]
    const aire = (b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])
    if (aire === 0) continue
    const x1 = Math.min(large - 1, Math.max(a[0], b[0], c[0]))
    const y1 = Math.min(haut - 1, Math.max(a[1], b[1], c[1]))
    for (let y = Math.max(0, Math.ceil(Math.min(a[1], b[1], c[1]))); y <= y1; y++) {
      for (let x = Math.max(0, Math.ceil(Math.min(a[0], b[0], c[0]))); x <= x1; x++) {
        const u = ((x - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (y - a[1])) / aire
        const v = ((b[0] - a[0]) * (y - a[1]) - (x - a[0]) * (b[1] - a[1])) / aire
        if (u < 0 || v < 0 || u + v > 1) continue
        touche(y * large + x, a[2] + u * (b[2] - a[2]) + v * (c[2] - a[2]), t, u, v)
      }
    }
  }
}

/** For each vertex, how squarely light from the direction `vers` meets it: 0 where the mesh is in the way. */
export function eclairement(
  a: Maille,
  n: readonly P3[],
  vers: P3,
  cote: number,
  boite = bornes(a),
): number[] {
  const [min, max] = boite.map(coin => new Vector3(...coin))
  const centre = min.clone().lerp(max, 0.5)
  const echelle = (cote - 8) / min.distanceTo(max)
  const w = new Vector3(...vers).normalize()
  const u = new Vector3(0.31, 0.9, 0.17).cross(w).normalize()
  const v = w.clone().cross(u)
  const q = new Vector3()
  const voir = (point: Vector3): P3 => {
    point.sub(centre).multiplyScalar(echelle)
    return [point.dot(u) + cote / 2, point.dot(v) + cote / 2, point.dot(w)]
  }
  const proche = new Float32Array(cote * cote).fill(-Infinity)
  const vus = a.p.map(p => voir(q.fromArray(p)))
  balayer(vus, a.i, cote, cote, (pixel, z) => {
    if (z > proche[pixel]) proche[pixel] = z
  })
  return vus.map(([x, y, z], k) => {
    const face = q.fromArray(n[k]).dot(w)
    if (face <= 0) return 0
    // Lifted off its own surface, or it would shade itself.
    const pixel = Math.round(y + 1.5 * q.dot(v)) * cote + Math.round(x + 1.5 * q.dot(u))
    return proche[pixel] > z + 1.5 * face + 0.7 ? 0 : face
  })
}

/** The share of the sky that each vertex sees, from 0 to 1. */
export function occlusion(a: Maille, directions = DIRECTIONS, cote = 400): number[] {
  const [n, boite] = [normales(a), bornes(a)]
  const ouvert = a.p.map(() => 0)
  for (let k = 0; k < directions; k++) {
    const y = 1 - (2 * k + 1) / directions
    const [r, angle] = [Math.sqrt(1 - y * y), k * 2.399963]
    eclairement(a, n, [r * Math.cos(angle), y, r * Math.sin(angle)], cote, boite).forEach((part, s) => {
      ouvert[s] += part
    })
  }
  return ouvert.map(somme => Math.min(1, (4 * somme) / directions))
}
