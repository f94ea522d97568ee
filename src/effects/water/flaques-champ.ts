// Where the puddles of a map lie, and how deep they are: shallow pits are dug into the soft ground, and each fills
// until it would run over.

import { smoothstep, TAU } from '../../shared/maths'
import { type Generator, hashStr, rng } from '../../shared/random'
import type { MapWorld } from '../../world/types'
import { type Grid, type SoftGround, surveyGround, vertexX, vertexZ } from './flaques-sol'
import { type Noise, puddleNoise } from './noise'

/** The water is drawn at least so far above the ground. */
export const PUDDLE_LIFT = 0.015
/** Metres between the places where a pit may be. */
const LATTICE = 2.1
/**
 * Negative, so that vertices which no basin or bank reaches count as dry.
 */
const FAR_FROM_WATER = -0.05

export interface PuddleField extends Grid {
  /** Depth of the water, negative outside a puddle: its outline is where this passes 0. */
  D: Float32Array
  /** Height of its surface. */
  Y: Float32Array
  count: number
}

/**
 * An ellipse with half-axes `radius * stretch` and `radius`; `angle` turns the longer one from x
 * towards z.
 */
interface Pit {
  x: number
  z: number
  radius: number
  stretch: number
  angle: number
  depth: number
}

/**
 * `members` are vertex indices of the grid, and `level` is the height of the water's surface, not
 * its depth.
 */
interface Basin {
  members: number[]
  level: number
}

/**
 * Every seed comes from the map's id, so the same ground and force give the same puddles again.
 * All pits are dug before basins are sought, since a basin may span several of them.
 */
export function computePuddleField(world: MapWorld, { force }: { force: number }): PuddleField | null {
  const { terrain, id } = world.map
  const seed = hashStr(`${id}:flaques`)
  const ground = terrain && surveyGround(world, terrain, puddleNoise(seed + 21))
  if (!ground) return null
  const [coarse, fine] = [puddleNoise(seed + 7), puddleNoise(seed + 13)]
  const ragged: Noise = (x, z) =>
    (coarse(x / 0.9, z / 0.9) - 0.5) * 0.75 + (fine(x / 0.37, z / 0.37) - 0.5) * 0.3
  const dug = new Float32Array(ground.surface.length)
  for (const pit of sowPits(ground, force, rng(seed))) dig(ground, pit, ragged, dug)
  // Strength scales the digging: where it is 0, the bottom stays equal to the surface and the
  // vertex can't join a basin.
  const bottom = ground.surface.map((height, v) => height - dug[v] * ground.strength[v])
  return fill(ground, bottom, findBasins(ground, bottom, 0.02 + 0.04 * force))
}

/** More and larger in heavy rain and in hollows; some have a smaller one beside them. */
function* sowPits(ground: SoftGround, force: number, random: Generator): Iterable<Pit> {
  const { x0, z0, cs, nx, nz } = ground
  const draws = (n: number) => Array.from({ length: n }, () => random())
  for (let row = z0; row < z0 + (nz - 1) * cs; row += LATTICE) {
    for (let column = x0; column < x0 + (nx - 1) * cs; column += LATTICE) {
      // All seven numbers are drawn before the place is judged, so a rejected place uses up as
      // many as an accepted one without a satellite.
      const [dx, dz, chance, size, stretch, angle, satellite] = draws(7)
      const [x, z] = [column + dx * LATTICE, row + dz * LATTICE]
      const [i, j] = [Math.round((x - x0) / cs), Math.round((z - z0) / cs)]
      const v = j * nx + i
      // The shift inside the lattice can carry a pit past the far edges. There `v` would wrap into
      // the next row or read beyond the array, so the bounds are tested as well as the strength.
      if (i >= nx || j >= nz || ground.strength[v] < 0.5) continue
      const hollow = ground.hollow[v]
      if (chance > 0.32 + 0.3 * force + 0.15 * hollow) continue
      // Squaring `size` favours small pits. On level ground at force 1 the radius runs from 0.38
      // to 1.10 m.
      const radius = (0.32 + 0.6 * size * size) * (1 + 0.3 * hollow) * (0.85 + 0.35 * force)
      const depth = 0.05 * (1 + 0.5 * hollow) * Math.min(1.5, ground.soil[v])
      const pit = { x, z, radius, depth, stretch: 1 + 0.9 * stretch, angle: Math.PI * angle }
      yield pit
      if (satellite < 0.45) yield satelliteOf(pit, draws(6))
    }
  }
}

/**
 * The centre lies 0.7 to 1.2 radii from the pit's own, so the two often overlap and findBasins
 * joins them.
 */
function satelliteOf(pit: Pit, [bearing, distance, size, stretch, angle, depth]: number[]): Pit {
  const away = pit.radius * (0.7 + 0.5 * distance)
  return {
    x: pit.x + Math.cos(TAU * bearing) * away,
    z: pit.z + Math.sin(TAU * bearing) * away,
    radius: pit.radius * (0.45 + 0.35 * size),
    stretch: 1 + 0.6 * stretch,
    angle: Math.PI * angle,
    depth: pit.depth * (0.7 + 0.3 * depth),
  }
}

function dig(ground: SoftGround, pit: Pit, ragged: Noise, dug: Float32Array): void {
  const { x0, z0, cs, nx, nz } = ground
  // The margin of 1.4 leaves room for the ragged noise to push the edge outwards.
  const reach = pit.radius * pit.stretch * 1.4
  const [cos, sin] = [Math.cos(pit.angle), Math.sin(pit.angle)]
  const first = (offset: number) => Math.max(0, Math.floor((offset - reach) / cs))
  const last = (offset: number, n: number) => Math.min(n - 1, Math.ceil((offset + reach) / cs))
  for (let j = first(pit.z - z0); j <= last(pit.z - z0, nz); j++) {
    for (let i = first(pit.x - x0); i <= last(pit.x - x0, nx); i++) {
      const v = j * nx + i
      if (ground.strength[v] <= 0) continue
      const x = vertexX(ground, v)
      const z = vertexZ(ground, v)
      // Offsets are turned into the pit's own axes and scaled, so the plain ellipse has its edge
      // at 1. The pit is fully deep up to 0.6 and fades out at 1.
      const along = ((x - pit.x) * cos + (z - pit.z) * sin) / (pit.radius * pit.stretch)
      const across = ((z - pit.z) * cos - (x - pit.x) * sin) / pit.radius
      // The deeper pit wins where two overlap; adding them would dig a hole deeper than either.
      dug[v] = Math.max(dug[v], pit.depth * smoothstep(1, 0.6, Math.hypot(along, across) + ragged(x, z)))
    }
  }
}

/** Pits that run into each other are one basin. Only those that hold water are answered. */
function findBasins(ground: SoftGround, bottom: Float32Array, rainfall: number): Basin[] {
  const { nx, nz, surface, hollow, shore } = ground
  const isDug = (v: number) => surface[v] - bottom[v] > 0.001
  const met = new Uint8Array(bottom.length)
  const basins: Basin[] = []
  for (let start = 0; start < bottom.length; start++) {
    if (met[start] || !isDug(start)) continue
    const members = [start]
    met[start] = 1
    let [lowest, rim, sunken, spills] = [bottom[start], Number.POSITIVE_INFINITY, 0, false]
    // The list grows while it is walked.
    for (const v of members) {
      const [i, j] = [v % nx, Math.floor(v / nx)]
      // A side beyond the grid gives false. It is compared strictly further down, because 0 is a
      // valid index.
      const neighbours = [i > 0 && v - 1, i < nx - 1 && v + 1, j > 0 && v - nx, j < nz - 1 && v + nx]
      lowest = Math.min(lowest, bottom[v])
      sunken = Math.max(sunken, hollow[v])
      // A basin that touches the shore or the grid's edge is left out, as its water would run off.
      spills ||= shore[v] === 1 || neighbours.includes(false)
      for (const next of neighbours) {
        if (next === false || met[next]) continue
        if (isDug(next)) {
          met[next] = 1
          members.push(next)
        } else rim = Math.min(rim, bottom[next])
      }
    }
    // The water stops at the lowest undug neighbour or when the rain is used up. With the lowest
    // point at 1.00, the rim at 1.05 and a rainfall of 0.04, the level is 1.04; in a full hollow
    // the rain would reach 1.088, so the rim holds it at 1.05.
    const level = Math.min(rim, lowest + rainfall * (1 + 1.2 * sunken))
    if (!spills && level - lowest >= 0.004 && members.length >= 3) basins.push({ members, level })
  }
  return basins
}

function fill(ground: SoftGround, bottom: Float32Array, basins: Basin[]): PuddleField {
  const { x0, z0, cs, nx, nz, surface, strength } = ground
  const D = new Float32Array(bottom.length).fill(FAR_FROM_WATER)
  const Y = surface.map(height => height + PUDDLE_LIFT)
  const inBasin = new Set(basins.flatMap(({ members }) => members))
  /** The level of the water beside the vertices around it. */
  const banks = new Map<number, number>()
  // These offsets need no bounds test: basins at the grid's edge were dropped, so all eight
  // neighbours exist.
  const around = [-nx - 1, -nx, -nx + 1, -1, 1, nx - 1, nx, nx + 1]
  let count = 0
  for (const { members, level } of basins) {
    for (const v of members) {
      // Weak ground caps the depth: strength 0.5 allows 1.6 cm, and 0.3 or less stays dry.
      D[v] = Math.min(level - bottom[v], (strength[v] - 0.3) * 0.08)
      Y[v] = Math.max(Y[v], level)
    }
    const wet = members.filter(v => D[v] > 0)
    if (wet.length >= 2) count++
    for (const v of wet.flatMap(v => around.map(offset => v + offset))) {
      if (!inBasin.has(v)) banks.set(v, Math.max(level, banks.get(v) ?? level))
    }
  }
  for (const [v, level] of banks) {
    // Kept below 0 so that the outline closes before this vertex. The rim was sought among four
    // neighbours but banks are taken from eight, so a diagonal one can lie lower than the water.
    D[v] = Math.min(-0.0001, level - bottom[v])
    // Raising the bank to the water's level keeps the surface flat up to its outline.
    Y[v] = Math.max(Y[v], level)
  }
  return { x0, z0, cs, nx, nz, D, Y, count }
}
