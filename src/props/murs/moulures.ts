// The carving of picture frames: mouldings swept round a canvas, and the shells and leaves set on them.
// The wall is the plane z = 0, and everything faces −z.

import { BufferGeometry, Float32BufferAttribute, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import type { Point, Profile } from '../../shared/shapes'

/** From the inner lip to the back edge: offset outward from the canvas's edge, and depth in front of the wall. */
// biome-ignore format: one profile a row
export const FRAME_PROFILES = {
  portrait: [
    [-0.008, 0.026], [-0.008, 0.04], [0.003, 0.047], [0.012, 0.039], [0.03, 0.037], [0.048, 0.06], [0.066, 0.077],
    [0.086, 0.074], [0.098, 0.06], [0.108, 0.057], [0.118, 0.047], [0.122, 0.033], [0.122, 0],
  ],
  barbizon: [
    [-0.008, 0.026], [-0.008, 0.037], [0.005, 0.043], [0.013, 0.039], [0.062, 0.05], [0.072, 0.056], [0.088, 0.07],
    [0.102, 0.072], [0.113, 0.06], [0.118, 0.04], [0.118, 0],
  ],
  baguette: [[-0.006, 0.026], [-0.006, 0.036], [0.005, 0.042], [0.02, 0.05], [0.034, 0.046], [0.044, 0.034], [0.044, 0]],
  noir: [[-0.006, 0.026], [-0.006, 0.04], [0.004, 0.046], [0.05, 0.05], [0.062, 0.042], [0.062, 0]],
  filet: [[-0.008, 0.026], [-0.008, 0.036], [0.004, 0.041], [0.014, 0.034]],
  cuvette: [[0.014, 0.034], [0.018, 0.052], [0.03, 0.046], [0.068, 0.056], [0.082, 0.05], [0.088, 0.036], [0.088, 0]],
  velours: [[-0.008, 0.026], [-0.008, 0.031], [0.04, 0.035]],
} as const satisfies Record<string, Profile>

/** Outward from the canvas: top, right, bottom, left. */
// biome-ignore format: four directions
const SIDES = [[0, 1], [1, 0], [0, -1], [-1, 0]]
/** Metres of moulding that the gilding's texture covers. */
const GRAIN = 0.5
const TO_THE_ROOM = new Vector3(0, 0, -1)

interface Corner {
  p: Vector3
  uv: Point
}

export function offsetProfile(profile: Profile, dx: number, dz = 0): Profile {
  return profile.map(([offset, depth]) => [offset + dx, depth + dz])
}

export function profileDepthAt(profile: Profile, x: number): number {
  for (let k = 1; k < profile.length; k++) {
    const [[x0, z0], [x1, z1]] = [profile[k - 1], profile[k]]
    if (x0 !== x1 && (x - x0) * (x - x1) <= 0) return lerp(z0, z1, (x - x0) / (x1 - x0))
  }
  return profile.at(-1)![1]
}

/** Four mitred sides round a canvas of w × h whose centre is `yc` high. */
export function frameMoulding(w: number, h: number, yc: number, profile: Profile): BufferGeometry {
  const arcs = [0]
  for (let k = 1; k < profile.length; k++) {
    arcs.push(arcs[k - 1] + Math.hypot(profile[k][0] - profile[k - 1][0], profile[k][1] - profile[k - 1][1]))
  }
  const girth = arcs.at(-1) || 1
  return triangles(push => {
    for (const [ox, oy] of SIDES) {
      const [half, distance] = ox ? [h / 2, w / 2] : [w / 2, h / 2]
      const corner = (k: number, end: number): Corner => {
        const [offset, depth] = profile[k]
        const [out, along] = [distance + offset, end * (half + offset)]
        return {
          p: new Vector3(ox * out - oy * along, yc + oy * out + ox * along, -depth),
          uv: [(along + 0.37 * (ox + oy + 2)) / GRAIN, arcs[k] / girth],
        }
      }
      for (let k = 0; k + 1 < profile.length; k++) {
        const rise = profile[k + 1][1] - profile[k][1]
        const normal = new Vector3(-ox * rise, -oy * rise, profile[k][0] - profile[k + 1][0])
        if (normal.length() < 1e-6) continue
        push(corner(k, -1), corner(k, 1), corner(k + 1, 1), normal)
        push(corner(k, -1), corner(k + 1, 1), corner(k + 1, -1), normal)
      }
    }
  })
}

/** A raised fan, shell or leaf, that opens from (cx, cy) towards `direction` and stands on the depth `z0`. */
export function frameOrnament(
  cx: number,
  cy: number,
  z0: number,
  direction: number,
  radius: number,
  height: number,
  lobes = 5,
  spread = 2.3,
): BufferGeometry {
  const corner = (dx: number, dy: number, raise: number): Corner => ({
    p: new Vector3(cx + dx, cy + dy, -(z0 + raise)),
    uv: [(dx / radius) * 0.3 + 0.5, (dy / radius) * 0.3 + 0.5],
  })
  const peak = corner(0, 0, height)
  const rim = Array.from({ length: 2 * lobes + 1 }, (_, j) => {
    const t = j / (2 * lobes)
    const angle = direction + (t - 0.5) * spread
    const r = radius * (j % 2 ? 1 : 0.9) * (1 - 0.18 * (2 * t - 1) ** 2)
    return corner(r * Math.cos(angle), r * Math.sin(angle), (j % 2 ? 0.45 : 0.12) * height)
  })
  const base = rim.map(({ p, uv }): Corner => ({ p: p.clone().setZ(-z0), uv: [uv[0], 0.95] }))
  return triangles(push => {
    for (let j = 0; j < 2 * lobes; j++) {
      const outward = rim[j].p
        .clone()
        .lerp(rim[j + 1].p, 0.5)
        .sub(peak.p)
        .setZ(0)
      push(peak, rim[j], rim[j + 1], TO_THE_ROOM)
      push(rim[j], rim[j + 1], base[j + 1], outward)
      push(rim[j], base[j + 1], base[j], outward)
    }
  })
}

function triangles(draw: (push: ReturnType<typeof trianglePusher>) => void): BufferGeometry {
  const [positions, uvs]: number[][] = [[], []]
  draw(trianglePusher(positions, uvs))
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(positions, 3))
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
}

/** Winds each triangle so that it faces the way that is wanted. */
function trianglePusher(positions: number[], uvs: number[]) {
  return (a: Corner, b: Corner, c: Corner, wanted: Vector3) => {
    const normal = b.p.clone().sub(a.p).cross(c.p.clone().sub(a.p))
    for (const { p, uv } of normal.dot(wanted) < 0 ? [a, c, b] : [a, b, c]) {
      positions.push(p.x, p.y, p.z)
      uvs.push(...uv)
    }
  }
}
