// Hides the edge of an exterior: unseen walls, ground that goes on, a belt of forest that opens where a footpath
// leaves, and two rings of far trees.
import {
  type BufferGeometry,
  ClampToEdgeWrapping,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  type Material,
  MeshBasicMaterial,
} from 'three'
import { clamp, lerp, ramp } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import { placementMatrix } from '../../world/geo'
import { groundTex, treelineTex } from '../../world/textures/textures'
import type { MapDocument, MapWorld, Point2 } from '../../world/types'
import { bakeVertexShade, finalMaterial, outdoorMatteMaterial } from '../final'
import { buildTree } from '../vegetation/arbres'
import { mapUv, passModel, triangleSoup } from '../vegetation/formes'
import { addGroundMesh } from './bourrelets'
import { TERRAIN_MATERIAL } from './peau'
import { GROUND_REPEAT, groundPaths } from './terrain'

/**
 * Serves both as the distance of each wall's centre line from the edge and as its half thickness,
 * so the outer face falls exactly on the map's edge and a walker is stopped 0.8 m inside it, less
 * his own radius.
 */
const WALL_INSET = 0.4
/** Metres beyond the edge: how far the ground goes on, where it has levelled off, how deep the forest is. */
const SKIRT = 90
const LEVELLED = 14
const BELT = 26
/**
 * Each tree may shift by up to 1 m on each axis, so two neighbours in a row can come as close as
 * 0.4 m.
 */
const TREE_SPACING = 2.4
const FAR_FORESTS = [
  { beyond: 48, height: 24, color: '#7c8c80', repeat: 9 },
  { beyond: 90, height: 34, color: '#5c6a62', repeat: 13 },
]

/** Where a footpath leaves the map; `nrm` points out of it. */
export interface Exit {
  /**
   * The point is clamped onto the map's edge, even when the path was drawn past it. `half` is half
   * the path's width.
   */
  x: number
  z: number
  nrm: Point2
  half: number
}

/** The land round the map. */
interface Outside {
  /** The height at which it levels off. */
  level: number
  distance(x: number, z: number): number
  height(x: number, z: number): number
}

/**
 * The exits are worked out once and handed to both the tracks and the belt, so the gap among the
 * trees lies where the track runs. The walls take no account of exits: a path that leads out is
 * for the eye alone.
 */
export function border(world: MapWorld): void {
  const outside = outsideOf(world)
  const exits = mapExits(world.map)
  closeEdges(world)
  addUndergrowth(world, outside)
  if (exits.length) addTracks(world, outside, exits)
  const trees = plantBelt(world, outside, exits)
  addFarForests(world, outside)
  world.stats = { ...world.stats, pourtour: trees }
}

/**
 * Looks at the listed points of a path, not at where its segments cross the edge, so a path needs
 * a point within 1.5 m of the edge, or beyond it, to have an exit. On a map of 100 by 100 the
 * point [100, 51] is 0 m from a side and 49 m from an end, which gives the normal [1, 0].
 */
export function mapExits(map: MapDocument): Exit[] {
  const [w, d] = map.size
  const exits: Exit[] = []
  for (const { pts, half } of groundPaths(map)) {
    for (const [px, pz] of pts) {
      const [fromSide, fromEnd] = [Math.min(px, w - px), Math.min(pz, d - pz)]
      if (fromSide > 1.5 && fromEnd > 1.5) continue
      // The nearer edge decides the direction; at equal distances, as in a corner, the exit leads
      // out along z.
      const nrm: Point2 = fromSide < fromEnd ? [px < w / 2 ? -1 : 1, 0] : [0, pz < d / 2 ? -1 : 1]
      const [x, z] = [clamp(px, 0, w), clamp(pz, 0, d)]
      // Points less than 3 m from an exit already found belong to it, and the first one met keeps
      // its position and width.
      if (!exits.some(exit => Math.hypot(exit.x - x, exit.z - z) < 3)) exits.push({ x, z, nrm, half })
    }
  }
  return exits
}

/**
 * The level is the mean of 80 heights, 20 from each side of the map.
 */
function outsideOf({ map, heightAt }: MapWorld): Outside {
  const [w, d] = map.size
  let sum = 0
  for (let i = 0; i < 20; i++) {
    const [x, z] = [(w * i) / 20, (d * i) / 20]
    sum += heightAt(x, 0) + heightAt(x, d) + heightAt(0, z) + heightAt(w, z)
  }
  const level = sum / 80
  // Zero anywhere on the map; round a corner it is measured to the corner itself, so lines of
  // equal distance are rounded there.
  const distance = (x: number, z: number) => Math.hypot(x - clamp(x, 0, w), z - clamp(z, 0, d))
  // Starts from the height of the nearest point on the map and goes over to the common level. The
  // 4 cm drop keeps this land just under the map's own ground along the seam.
  const height = (x: number, z: number) =>
    lerp(heightAt(clamp(x, 0, w), clamp(z, 0, d)), level, ramp(distance(x, z) / LEVELLED)) - 0.04
  return { level, distance, height }
}

/**
 * The four segments share their end points, so the ring has no gap at the corners.
 */
function closeEdges({ map, obstacles }: MapWorld): void {
  const [near, east, south] = [WALL_INSET, map.size[0] - WALL_INSET, map.size[1] - WALL_INSET]
  obstacles.seg(near, near, east, near, WALL_INSET)
  obstacles.seg(east, near, east, south, WALL_INSET)
  obstacles.seg(east, south, near, south, WALL_INSET)
  obstacles.seg(near, south, near, near, WALL_INSET)
}

/**
 * Texture coordinates come from world x and z, so separate sheets carry the pattern at one scale
 * and without a shift between them.
 */
function groundSheet(coordinates: readonly number[]): BufferGeometry {
  return mapUv(triangleSoup(coordinates), v => [v.x / GROUND_REPEAT, v.z / GROUND_REPEAT])
}

/** Close along the map, where they must meet its relief; wide beyond. */
function gridLines(size: number): number[] {
  // Both 0 and `size` have to be among the lines, so that no cell straddles the edge. A size of 5
  // gives 0, 2, 4, 5 along the map; the last line before 0 is at -2, and the last of all at size +
  // 88.
  const lines: number[] = []
  for (let at = -SKIRT; at < 0; at += 4) lines.push(at)
  for (let at = 0; at < size; at += 2) lines.push(at)
  for (let at = size; at <= size + SKIRT; at += 4) lines.push(at)
  return lines
}

function addUndergrowth(world: MapWorld, outside: Outside): void {
  const [w, d] = world.map.size
  const [xs, zs] = [gridLines(w), gridLines(d)]
  const corner = (x: number, z: number) => [x, outside.height(x, z), z]
  const coordinates: number[] = []
  for (let j = 1; j < zs.length; j++) {
    for (let i = 1; i < xs.length; i++) {
      const [x0, x1, z0, z1] = [xs[i - 1], xs[i], zs[j - 1], zs[j]]
      // The map has its own ground here. Testing all four sides is enough because a cell lies
      // either wholly inside or wholly outside.
      if (x0 >= 0 && x1 <= w && z0 >= 0 && z1 <= d) continue
      const [left, right] = [corner(x0, z1), corner(x1, z0)]
      // This order of corners makes both triangles face up; swapping two of them would turn a face
      // to the ground.
      coordinates.push(...corner(x0, z0), ...left, ...right, ...right, ...left, ...corner(x1, z1))
    }
  }
  const geometry = bakeVertexShade(groundSheet(coordinates), {
    y0: -1,
    y1: 0,
    dark: 0.55,
    seed: 11,
    tint: [0.62, 0.62, 0.6],
  })
  const grass = finalMaterial('final:sous-bois', () => outdoorMatteMaterial(groundTex('herbe')))
  // flat as it is, it throws no shadow
  addGroundMesh(world, 'sous-bois', geometry, grass).receiveShadow = true
}

/** The triangles of one track, which narrows to nothing among the trees. */
function track(mapId: string, outside: Outside, { x, z, nrm: [nx, nz], half }: Exit): number[] {
  // Seeded by the map and the exit's position, so a track keeps its ragged outline whatever other
  // exits there are.
  const random = rngOf(`${mapId}:sortie:${x}:${z}`)
  // Fifteen stations, 1 m apart, run from 0.6 m inside the edge to 13.4 m outside it, so the track
  // overlaps the end of the worn path.
  const stations = Array.from({ length: 15 }, (_, k) => {
    const out = k - 0.6
    // With a half of 1.5 this goes from about 1.56 down to 0.16, give or take 0.15. The floor of
    // 0.15 equals the largest cut, so the two edges can't cross.
    const width = Math.max(0.15, half * (1 - out / 15)) + (random() - 0.5) * 0.3
    return [width, -width].map(side => {
      const [px, pz] = [x + nx * out + nz * side, z + nz * out - nx * side]
      // This is 3.5 cm above the undergrowth but, with the drop in `height`, still 5 mm below the
      // map's height where the two overlap.
      return [px, outside.height(px, pz) + 0.035, pz]
    })
  })
  return stations.slice(1).flatMap(([c0, c1], k) => {
    // `slice(1)` shifts the index by one, so `stations[k]` is the station before the current one.
    const [p0, p1] = stations[k]
    return [...p0, ...p1, ...c0, ...c0, ...p1, ...c1]
  })
}

function addTracks(world: MapWorld, outside: Outside, exits: readonly Exit[]): void {
  const geometry = groundSheet(exits.flatMap(exit => track(world.map.id, outside, exit)))
  geometry.computeVertexNormals()
  const { count } = geometry.attributes.position
  // The track gets no baked shade, so it is given one even vertex colour.
  geometry.setAttribute('color', new Float32BufferAttribute(new Float32Array(count * 3).fill(0.92), 3))

  const slot = world.terrainSlots?.indexOf('terre') ?? -1
  let material = world.terrain.material as Material
  // The terrain's own material can be shared only if earth has a slot in it. Each vertex then puts
  // its full weight on that slot: for slot 1 the four weights are 0, 1, 0, 0. Otherwise the track
  // takes a plain earth material, which needs no weights.
  if (slot >= 0 && material.name === TERRAIN_MATERIAL) {
    const splat = new Float32Array(count * 4).map((_, i) => Number(i % 4 === slot))
    geometry.setAttribute('splat', new Float32BufferAttribute(splat, 4))
  } else {
    material = finalMaterial('final:sentier-pourtour', () => outdoorMatteMaterial(groundTex('terre')))
  }
  addGroundMesh(world, 'sentier (pourtour)', geometry, material).receiveShadow = true
}

/**
 * Splits the offset from the exit into a part along the normal and a part across it. With a half
 * of 1.5 the clear strip is 2.9 m to each side at the edge and about 1.3 m at 18 m, so it outlasts
 * the track.
 */
function inCorridor({ x, z, nrm: [nx, nz], half }: Exit, px: number, pz: number): boolean {
  const along = (px - x) * nx + (pz - z) * nz
  const across = Math.abs((px - x) * nz - (pz - z) * nx)
  return along > -1 && along < 18 && across < half + 1.4 - 0.09 * along
}

/** One entry for each living tree, so that the belt is mixed as the map's own wood is. */
function beltSpecies({ items }: MapDocument): string[] {
  const living = items.flatMap(o =>
    o.type === 'tree' && o.kind && !['mort', 'souche'].includes(o.kind) ? [o.kind] : [],
  )
  // The list must not be empty, since the planter draws an index from its length.
  return living.length ? living : ['épinette', 'sapin', 'pin']
}

/**
 * One seeded sequence serves the whole belt. A skipped place uses two draws and a planted one
 * more, so adding a draw or changing an exit alters the trees that come after.
 */
function plantBelt(world: MapWorld, outside: Outside, exits: readonly Exit[]): number {
  const { id, size } = world.map
  const random = rngOf(`${id}:pourtour`)
  const kinds = beltSpecies(world.map)
  let planted = 0
  for (let row = -BELT; row <= size[1] + BELT; row += TREE_SPACING) {
    for (let column = -BELT; column <= size[0] + BELT; column += TREE_SPACING) {
      const [x, z] = [column + (random() - 0.5) * 2, row + (random() - 0.5) * 2]
      const distance = outside.distance(x, z)
      // Drops the places on the map itself as well as those less than 0.8 m outside it.
      if (distance < 0.8 || exits.some(exit => inCorridor(exit, x, z))) continue
      const species = kinds[Math.floor(random() * kinds.length)]
      const [far, variant, scale] = [distance > 7, Math.floor(3 * random()), 0.85 + random() * 0.45]
      const model = beltTree(species, variant, far)
      // the first row is seen from all over the map
      if (!far) model.userData.lod ??= beltTree(species, variant, true)
      model.userData.noPick = true
      // Sunk by 10 cm, so that the foot of the trunk doesn't show a gap on a slope.
      const placement = placementMatrix(x, outside.height(x, z) - 0.1, z, random() * 6.28, scale)
      world.placeModel({ id: null }, model, placement, 0.7 + random() * 0.35)
      planted++
    }
  }
  return planted
}

/**
 * The key has to name every argument that varies, or two different trees would share one model.
 */
function beltTree(species: string, variant: number, far: boolean): Group {
  return passModel(`pourtour:${species}:${variant}:${far}`, () => buildTree(species, 'intact', variant, far))
}

function addFarForests(world: MapWorld, { level }: Outside): void {
  const [w, d] = world.map.size
  for (const { beyond, height, color, repeat } of FAR_FORESTS) {
    // Measured from the centre of the map: a map of 100 by 100 gets rings of radius 98 and 140.
    const radius = Math.max(w, d) / 2 + beyond
    // A clone for each ring, as their repeats differ and setting one on a common texture would
    // change the other.
    const map = treelineTex().clone()
    map.repeat.set(repeat, 1)
    // or its solid foot would bleed into its top, as a line across the sky
    map.wrapT = ClampToEdgeWrapping
    // The ring is seen from within, where a cylinder shows its back faces, hence both sides.
    const material = new MeshBasicMaterial({ map, color, alphaTest: 0.5, side: DoubleSide })
    const ring = new CylinderGeometry(radius, radius, height, 56, 1, true)
    // A cylinder is centred on its own middle, so half the height lifts it until its foot is 1.5 m
    // below the level of the land.
    addGroundMesh(world, 'forêt lointaine', ring, material).position.set(
      w / 2,
      level - 1.5 + height / 2,
      d / 2,
    )
  }
}
