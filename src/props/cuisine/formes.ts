// The kitchen's shapes: soft boxes, lofts and tubes, puddles, heaps, and the small round things of ironwork.

import {
  BoxGeometry,
  BufferGeometry,
  CatmullRomCurve3,
  CircleGeometry,
  Float32BufferAttribute,
  LatheGeometry,
  Shape,
  ShapeGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbm } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { layFlat, roundEdges } from '../assises/formes'
import { displaceVertices } from '../final'
import { type LatheProfile, furnitureLathe as lathe, type Place } from '../meubles/kit'
import { vec } from '../meubles/solides'

/**
 * Makes bare geometries for the kitchen's furniture; placing, colouring and shading are left to
 * the callers. Tubes are built in stages: a curve gives frames, each frame a ring of points, and
 * the rings are joined into a skin with optional caps. Puddles and uneven surfaces are drawn from
 * a seed, so the same arguments give the same shape again. Several helpers work on the geometry
 * they are given and return that same object.
 */
const { cos, floor, max, min, PI, round, sin } = Math

export type Route = readonly Place[]

/** Centred. Its texture lies on each face as on a sharp box. */
export function softEdgeBox(w: number, h: number, d: number, radius: number, segments = 2): BufferGeometry {
  const half = [w / 2, h / 2, d / 2]
  // The radius stays just under half of the shortest side, so a flat middle is always left. The
  // steps are odd: `segments` for each rounded edge and one for the flat part.
  const [r, steps] = [0.999 * min(radius, ...half), 2 * segments + 1]
  // Maps an even grid to lines crowded at the edges. With two segments the six lines fall at −a,
  // −a + r/2, −a + r, a − r, a − r/2 and a. Rounding absorbs small errors in `share`.
  const onGrid = (share: number, a: number) => {
    const n = round(share * steps)
    return n <= segments ? (r * n) / segments - a : a - (r * (steps - n)) / segments
  }
  const geo = new BoxGeometry(1, 1, 1, steps, steps, steps)
  const { uv, normal } = geo.attributes
  // The same grid is applied to the texture, so it is not squeezed where the lines crowd. This
  // reads the plain box's normals to learn which two sides span a face, so it comes before the
  // rounding.
  for (let i = 0; i < uv.count; i++) {
    const [across, up] = [normal.getX(i) ? d : w, normal.getY(i) ? d : h]
    uv.setXY(i, 0.5 + onGrid(uv.getX(i), across / 2) / across, 0.5 + onGrid(uv.getY(i), up / 2) / up)
  }
  displaceVertices(geo, p => p.fromArray(p.toArray().map((c, axis) => onGrid(c + 0.5, half[axis]))))
  return roundEdges(geo, half, r)
}

export function ellipseRing(
  centre: Place,
  u: Place,
  v: Place,
  ru: number,
  rv: number,
  n: number,
  scale = (_angle: number) => 1,
): Vector3[] {
  return Array.from({ length: n }, (_, i) => {
    // The ring starts at `u` and goes towards `v`, without repeating its first point. `u` and `v`
    // should be unit vectors for the radii to be true lengths.
    const a = (TAU * i) / n
    return vec(centre)
      .addScaledVector(vec(u), cos(a) * ru * scale(a))
      .addScaledVector(vec(v), sin(a) * rv * scale(a))
  })
}

/** A skin over rings of as many points each, and the caps that are asked for. */
export function loftRings(rings: readonly Vector3[][], { start = false, end = false } = {}) {
  // Needs at least two rings: with one, `last` is 0 and the texture's v has no value.
  const [m, last] = [rings[0].length, rings.length - 1]
  // Each ring's first point is repeated at its end, so the texture can run from 0 to 1 instead of
  // racing back across the last side.
  const points = rings.flatMap(ring => [...ring, ring[0]])
  const uv = points.flatMap((_, i) => [(i % (m + 1)) / m, floor(i / (m + 1)) / last])
  // With four points a row is five long: point 0 gives the triangles 0, 5, 1 and 1, 5, 6. The
  // repeated point and the last ring start none.
  const index = points.flatMap((_, a) => {
    const c = a + m + 1
    return a % (m + 1) < m && c < points.length ? [a, c, a + 1, a + 1, c, c + 1] : []
  })
  return {
    side: surface(points, uv, index),
    start: start ? cap(rings[0], false) : null,
    end: end ? cap(rings[last], true) : null,
  }
}

function cap(ring: readonly Vector3[], reversed: boolean): BufferGeometry {
  const centre = ring.reduce((sum, p) => sum.add(p), new Vector3()).divideScalar(ring.length)
  const offsets = ring.map(p => p.clone().sub(centre))
  // A ring shrunk to a single point has reach 0; 1 then stands in for it as the divisor.
  const reach = max(...offsets.map(offset => offset.length())) || 1
  const u = offsets[0].clone().normalize()
  const v = offsets[floor(ring.length / 4)].clone().projectOnPlane(u).normalize()
  const uv = offsets.flatMap(offset => [u, v].map(axis => 0.5 + (0.5 * offset.dot(axis)) / reach))
  // A fan from the centre, which is point 0. The two ends look opposite ways, so one of them needs
  // its corners in reverse order to face outwards.
  const index = ring.flatMap((_, e) => {
    const next = 1 + ((e + 1) % ring.length)
    return reversed ? [0, next, 1 + e] : [0, 1 + e, next]
  })
  return surface([centre, ...ring], [0.5, 0.5, ...uv], index)
}

/**
 * Sets no normals; whoever shades the result has to compute them.
 */
export function surface(points: Vector3[], uv: number[], index: number[]): BufferGeometry {
  return new BufferGeometry()
    .setFromPoints(points)
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
    .setIndex(index)
}

function joinGeometries(a: BufferGeometry, b: BufferGeometry): BufferGeometry {
  // Merging fails on unlike attributes. Both sides come from `surface`, with position, texture and
  // index, which is what the `!` relies on.
  return mergeGeometries([a, b])!
}

/** `n` lengths of `rad` sides along a curve. The radius may change along it, from 0 to 1. */
export function loftedTube(
  route: Route | CatmullRomCurve3,
  radius: number | ((t: number) => number),
  { n = 16, rad = 6, caps = true, closed = false } = {},
): BufferGeometry {
  // `closed` shapes only a curve made here. A ready-made curve keeps its own setting, so the two
  // must agree.
  const curve = route instanceof CatmullRomCurve3 ? route : new CatmullRomCurve3(route.map(vec), closed)
  const { normals, binormals } = curve.computeFrenetFrames(n, closed)
  const rings = normals.map((normal, e) => {
    // A radius of 0 would collapse the ring and leave the cap without directions for its texture,
    // so it stops at 0.0001.
    const r = max(1e-4, typeof radius === 'number' ? radius : radius(e / n))
    // The binormal is negated so that the ring runs in the sense `loftRings` needs for its skin to
    // face outwards.
    return ellipseRing(curve.getPointAt(e / n), normal, binormals[e].negate(), r, r, rad)
  })
  const capped = caps && !closed
  const { side, start, end } = loftRings(rings, { start: capped, end: capped })
  return start && end ? joinGeometries(joinGeometries(side, start), end) : side
}

/** A puddle, facing up. */
export function lobedDisc(
  radius: number,
  seed: number,
  { n = 28, rough = 0.35, sx = 1, sz = 1, lobes = 3 } = {},
): BufferGeometry {
  const g = rng(seed)
  // Frequencies are whole numbers from 1 to 4, so each wave ends where it began and the outline
  // closes without a jump.
  const waves = Array.from({ length: lobes }, () => ({ phase: TAU * g(), frequency: 1 + floor(4 * g()) }))
  const outline = Array.from({ length: n }, (_, i) => {
    const a = (TAU * i) / n
    const swell = waves.reduce((sum, { phase, frequency }) => sum + sin(a * frequency + phase), 0) / lobes
    // The swell lies between −1 and 1 and the noise adds at most 0.15. With `rough` 0.45 a point
    // can thus lie from about 0.48 to 1.52 times the radius.
    return new Vector2(cos(a) * sx, -sin(a) * sz).multiplyScalar(
      radius * (1 + rough * (swell + 0.3 * (g() - 0.5))),
    )
  })
  return layFlat(new ShapeGeometry(new Shape(outline)))
}

/** A disc with a height at every point; `out` goes from 0 in its middle to 1 on its ragged rim. */
export function radialSurface(
  radius: number,
  rings: number,
  sectors: number,
  height: (x: number, z: number, out: number) => number,
  seed: number,
  jitter = 0.15,
): BufferGeometry {
  const noise = fbm(seed % 991, 3, 3)
  const points = [new Vector3(0, height(0, 0, 0), 0)]
  const index: number[] = []
  for (let i = 1; i <= rings; i++) {
    for (let j = 0; j < sectors; j++) {
      const [c, s] = [cos((TAU * j) / sectors), sin((TAU * j) / sectors)]
      // Only the outermost ring is ragged. The noise is read along a small circle, so the last
      // sector meets the first smoothly.
      const ragged = i < rings ? 1 : 1 + 2 * jitter * (noise(0.3 * c + 0.5, 0.3 * s + 0.5) - 0.5)
      const reach = (radius * ragged * i) / rings
      // `next` wraps to the ring's first point. In the first ring of ten, the last point is 10 and
      // its next is 10 − 9 + 0 = 1.
      const [here, next] = [points.length, points.length - j + ((j + 1) % sectors)]
      points.push(new Vector3(c * reach, height(c * reach, s * reach, i / rings), s * reach))
      if (i === 1) index.push(0, next, here)
      else index.push(here - sectors, next - sectors, here, next - sectors, next, here)
    }
  }
  return surface(
    points,
    points.flatMap(({ x, z }) => [0.5 + x / (2 * radius), 0.5 + z / (2 * radius)]),
    index,
  )
}

export function partialLathe(
  points: LatheProfile,
  segments: number,
  start: number,
  arc: number,
): BufferGeometry {
  // `segments` divides the arc and not a full turn. Angles are in radians from +z towards +x.
  return new LatheGeometry(
    points.map(([r, y]) => new Vector2(r, y)),
    segments,
    start,
    arc,
  )
}

/** A knob, a rivet, a drop. */
export function ball(
  radius: number,
  x: number,
  y: number,
  z: number,
  stretch: Readonly<Triple> = [1, 1, 1],
): BufferGeometry {
  // Below a radius of 0.012 a ball is too small for its corners to show much, so it gets far
  // fewer.
  const [around, down] = radius < 0.012 ? [5, 3] : [8, 6]
  return new SphereGeometry(radius, around, down).scale(...stretch).translate(x, y, z)
}

/** A ring of wire, or a part of one, in the xy plane. */
export function hoop(radius: number, wire: number, arc = TAU): BufferGeometry {
  return new TorusGeometry(radius, wire, 4, radius < 0.03 ? 8 : 14, arc)
}

/** Upright, looking along z towards `side`. */
export function facingDisc(radius: number, segments: number, side = -1): BufferGeometry {
  // A circle faces +z by itself, so only a negative `side` needs the half turn.
  return new CircleGeometry(radius, segments).rotateY(side < 0 ? PI : 0)
}

/** A turned part whose axis points to −z, into the room. */
export function frontLathe(profile: LatheProfile, segments: number): BufferGeometry {
  return lathe(profile, segments).rotateX(-PI / 2)
}

/** Every vertex goes out or in by `wave`, from −1 to 1, times `amount`. */
export function rippled(geo: BufferGeometry, amount: number, wave: (p: Vector3) => number): BufferGeometry {
  // The scaling is about the origin, so the shape should still be centred there.
  return displaceVertices(geo, p => p.multiplyScalar(1 + amount * wave(p)))
}

/** Narrows the texture coordinates to one cell of an atlas four cells wide, counted from its top left. */
export function intoAtlasCell(geo: BufferGeometry, cell: number, rows: number): BufferGeometry {
  const { uv } = geo.attributes
  for (let i = 0; i < uv.count; i++)
    uv.setXY(i, ((cell % 4) + uv.getX(i)) / 4, (rows - 1 - floor(cell / 4) + uv.getY(i)) / rows)
  return geo
}
