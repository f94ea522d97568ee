// The square that the crowd walks on: eight ways in and out, four obstacles, and the edited person in the middle.
import { BoxGeometry, Mesh, MeshLambertMaterial } from 'three'
import { clamp, TAU } from '../../../shared/maths'
import type { CrowdAgent, Foule, ObstacleBox, Point } from './types'

export const RAYON = 0.27
const RAYON_DU_CENTRE = 0.32
export const CENTRE: Readonly<Point> = { x: 0, z: 0 }
export const PORTAILS = 8
const CERCLE_DES_PORTAILS = 5.7

const OBSTACLES = [
  { x: -2.7, z: 1.9, hx: 0.8, hz: 0.22, angle: 0.4, h: 0.45, color: '#3a2d22' },
  { x: 2.9, z: -2.1, hx: 0.8, hz: 0.22, angle: -0.6, h: 0.45, color: '#3a2d22' },
  { x: 2.3, z: 2.7, hx: 0.12, hz: 0.12, angle: 0, h: 3, color: '#26282c' },
  { x: -2, z: -2.9, hx: 0.45, hz: 0.45, angle: 0.25, h: 0.5, color: '#3b3b36' },
]

/**
 * Scratch point for estLibre, since sortirDesBoites changes the point it gets.
 */
const _essai = { x: 0, z: 0 }

export const distance = (a: Point, b: Point): number => Math.hypot(b.x - a.x, b.z - a.z)
/**
 * Angles count from +z towards +x, as in surLeCercle: a point straight along +x is at a quarter
 * turn.
 */
export const capVers = (de: Point, vers: Point): number => Math.atan2(vers.x - de.x, vers.z - de.z)
export const surLeCercle = (angle: number, r: number): Point => ({
  x: r * Math.sin(angle),
  z: r * Math.cos(angle),
})
/**
 * The same from both sides: 3 and 12 give 3_12 in either order.
 */
export const clePaire = (a: CrowdAgent, b: CrowdAgent): string =>
  a.i < b.i ? `${a.i}_${b.i}` : `${b.i}_${a.i}`

export const portails = (): Point[] =>
  Array.from({ length: PORTAILS }, (_, k) => surLeCercle((TAU * k) / PORTAILS + 0.2, CERCLE_DES_PORTAILS))

export const boites = (): ObstacleBox[] =>
  OBSTACLES.map(({ color: _, ...o }) => ({
    ...o,
    cos: Math.cos(o.angle),
    sin: Math.sin(o.angle),
    r: Math.hypot(o.hx, o.hz),
  }))

export const volumes = (): Mesh<BoxGeometry, MeshLambertMaterial>[] =>
  OBSTACLES.map(({ x, z, hx, hz, angle, h, color }) => {
    const mesh = new Mesh(
      new BoxGeometry(2 * hx, h, 2 * hz),
      new MeshLambertMaterial({ color, flatShading: true }),
    )
    mesh.position.set(x, h / 2, z)
    // In three, a positive turn about y takes x towards -z, while sortirDesBoites takes it towards
    // +z, hence the sign.
    mesh.rotation.y = -angle
    mesh.castShadow = mesh.receiveShadow = true
    return mesh
  })

/** Moves the point to `marge` from every box that it is nearer to. */
export function sortirDesBoites(boxes: readonly ObstacleBox[], p: Point, marge: number): void {
  for (const { x, z, hx, hz, cos, sin } of boxes) {
    let u = (p.x - x) * cos + (p.z - z) * sin
    let v = (p.z - z) * cos - (p.x - x) * sin
    const bordU = clamp(u, -hx, hx)
    const bordV = clamp(v, -hz, hz)
    const d = Math.hypot(u - bordU, v - bordV)
    if (d >= marge) continue
    // Outside the box but too near, the point slides straight away from the nearest edge point: at
    // 0.1 m with a margin of 0.27 its offset grows 2.7 times. Inside, where that offset is zero,
    // it leaves by the nearer side.
    if (d > 0) {
      u = bordU + ((u - bordU) * marge) / d
      v = bordV + ((v - bordV) * marge) / d
    } else if (hx - Math.abs(u) < hz - Math.abs(v)) u = (u < 0 ? -1 : 1) * (hx + marge)
    else v = (v < 0 ? -1 : 1) * (hz + marge)
    p.x = x + u * cos - v * sin
    p.z = z + u * sin + v * cos
  }
}

/** Moves a passer-by as far as boxes, the centre and the square's edge let him. */
export function deplacer(foule: Foule, a: CrowdAgent, dx: number, dz: number): void {
  a.x += dx
  a.z += dz
  // The boxes come first and the two circles after, so the centre and the edge have the last word.
  sortirDesBoites(foule.boxes, a, RAYON)
  const d = Math.hypot(a.x, a.z)
  // Between 0.59 m and 5.8 m from the centre, with half a metre more at the edge while he fades in
  // or out.
  const permise = clamp(d, RAYON + RAYON_DU_CENTRE, a.fadeDir ? 6.3 : 5.8)
  // At the exact centre there is no direction to scale, so he goes out along +z.
  if (d === 0) a.z = permise
  else {
    a.x *= permise / d
    a.z *= permise / d
  }
}

export function estLibre(foule: Foule, p: Point, q = 0.37): boolean {
  const d = distance(CENTRE, p)
  // With the default q the lower bound is 1.09 m, so agents not yet placed, who are all at the
  // centre, don't block a point.
  if (d < RAYON_DU_CENTRE + q + 0.4 || d > 5.4) return false
  _essai.x = p.x
  _essai.z = p.z
  sortirDesBoites(foule.boxes, _essai, q)
  // Comparing with exact zero works because a point with enough room isn't written to at all.
  return distance(_essai, p) === 0 && foule.agents.every(a => distance(a, p) > 2 * q)
}
