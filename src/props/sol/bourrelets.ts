// Heavy things sit in the ground, not on it: churned earth round each, clods, and a mound that one walks over.
import {
  type BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  type Material,
  Mesh,
  type MeshLambertMaterialParameters,
} from 'three'
import { clamp, lerp, mod, TAU } from '../../shared/maths'
import { type Generator, rngOf } from '../../shared/random'
import { placementMatrix } from '../../world/geo'
import { applyRetroSnap } from '../../world/render/snap'
import { addSolid } from '../../world/scene/solids'
import { fbm } from '../../world/textures/tex'
import { churnTex, groundTex } from '../../world/textures/textures'
import type { MapWorld, SoilRim } from '../../world/types'
import {
  bakeVertexShade,
  displaceVertices,
  finalMaterial,
  mergeByMaterial,
  outdoorMatteMaterial,
  rainWetPatch,
} from '../final'
import { geodesicSphere, passModel, surfaceNoise, triangleSoup } from '../vegetation/formes'
import { reddened, redness } from './rougeur'
import { GROUND_REPEAT, gridIndex } from './terrain'

const DECAL = { rings: 5, sides: 18, lift: 0.035 }
/**
 * A `profile` needs this many radii, entry i at i / 24 of a turn from +x towards +z; with fewer,
 * positions become NaN.
 */
const SECTORS = 24
/** Clods that are scaled by more stand in one's way. */
const KNEE_HIGH = 1.6
/** From the thing's foot outwards: factors on the footprint's radius, the mound's width and its height. */
const CROSS_SECTION = [
  [0.88, 0, 0.75],
  [1, 0, 1],
  [1, 0.35, 0.8],
  [1, 0.7, 0.35],
  [1, 1, -0.15],
] as const

/**
 * The mesh and the walking height are both worked out from this, so that feet and earth agree.
 * `profile` is the thing's outline as a radius per sector, `bumps` scales width and height there,
 * and beyond `reach` nothing is raised.
 */
interface Mound {
  x: number
  z: number
  profile: readonly number[]
  bumps: readonly number[]
  mean: number
  height: number
  width: number
  reach: number
}

interface Sheet {
  positions: number[]
  uvs: number[]
  colors: number[]
  index: number[]
}

/**
 * Only queues the rim: `rims` builds the whole list at once, so call this before it. Without a
 * `profile` the thing gets churned earth and clods but no mound.
 */
export function soilRim(
  world: MapWorld,
  x: number,
  z: number,
  radius: number,
  profile: number[] | null = null,
  topY: number | null = null,
): void {
  world._rims ??= []
  world._rims.push([x, z, radius, profile, topY])
}

export function rims(world: MapWorld): void {
  if (!world._rims?.length) return
  // One generator serves all rims in turn, so a rim inserted in the list reshuffles the clods of
  // those after it.
  const random = rngOf(`${world.map.id}:mottes`)
  const churned = emptySheet()
  for (const rim of world._rims) {
    churn(world, churned, rim, random() * TAU)
    throwClods(world, rim, random)
  }
  const decals = geometryOf(churned).setAttribute('color', new Float32BufferAttribute(churned.colors, 3))
  decals.computeVertexNormals()
  addGroundMesh(world, 'terre retournée', decals, churnedMaterial())
  raiseMounds(world, moundsOf(world._rims))
}

/** A mesh of the ground itself: nothing to pick. */
export function addGroundMesh(
  world: MapWorld,
  name: string,
  geometry: BufferGeometry,
  material: Material,
): Mesh {
  const mesh = new Mesh(geometry, material)
  mesh.name = name
  mesh.userData.noPick = true
  world.group.add(mesh)
  return mesh
}

function emptySheet(): Sheet {
  return { positions: [], uvs: [], colors: [], index: [] }
}

function geometryOf({ positions, uvs, index }: Sheet): BufferGeometry {
  return triangleSoup(positions).setAttribute('uv', new Float32BufferAttribute(uvs, 2)).setIndex(index)
}

function churnedMaterial(): Material {
  // The offset pulls the decal towards the camera in the depth buffer, lest it flicker against the
  // terrain just below; the alpha test cuts its outline without blending.
  const overGround = { alphaTest: 0.5, polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2 }
  return finalMaterial('final:terre retournée', () => outdoorMatteMaterial(churnTex(), overGround))
}

function churn(world: MapWorld, sheet: Sheet, [cx, cz, radius]: SoilRim, turn: number): void {
  const red = redness(world)
  // The vertex offset has to be counted before this rim's points are pushed; afterwards it would
  // point past them.
  sheet.index.push(...gridIndex(DECAL.rings + 1, DECAL.sides + 1, sheet.positions.length / 3))
  for (let j = 0; j <= DECAL.rings; j++) {
    for (let i = 0; i <= DECAL.sides; i++) {
      const [out, angle] = [j / DECAL.rings, (i / DECAL.sides) * TAU]
      const [x, z] = [cx + Math.cos(turn + angle) * out * radius, cz + Math.sin(turn + angle) * out * radius]
      const p = red(x, z)
      sheet.positions.push(x, world.heightAt(x, z) + DECAL.lift, z)
      sheet.uvs.push(0.5 + out * Math.cos(angle) * 0.5, 0.5 + out * Math.sin(angle) * 0.5)
      sheet.colors.push(0.9 * (1 + 0.5 * p), 0.9 * (1 - 0.5 * p), 0.9 * (1 - 0.55 * p))
    }
  }
}

function throwClods(world: MapWorld, [cx, cz, radius]: SoilRim, random: Generator): void {
  const red = redness(world)
  for (let left = clamp(Math.round(6 * radius), 4, 70); left > 0; left--) {
    const [angle, distance] = [random() * TAU, radius * (0.5 + random() * 0.55)]
    const [size, brightness] = [Math.sqrt(radius) * (0.5 + random() * 0.8), 0.75 + random() * 0.35]
    const [yaw, flatness] = [random() * 6.28, 0.7 + random() * 0.6]
    const [x, z] = [cx + Math.cos(angle) * distance, cz + Math.sin(angle) * distance]
    const placement = placementMatrix(x, world.heightAt(x, z), z, yaw, size, size * flatness, size)
    const clod = passModel('motte', buildClod)
    world.placeModel({ id: null }, clod, placement, reddened(brightness, red(x, z), 0.5))
    // The greatest height factor is 1.3 × 1.3 × √radius. At a radius of 0.8 that is 1.51, so no
    // clod there becomes an obstacle.
    if (size * flatness > KNEE_HIGH) addSolid(world, clod, placement)
  }
}

function buildClod(): Group {
  const noise = surfaceNoise(5)
  const lump = displaceVertices(geodesicSphere(0.14, 0), v => v.multiplyScalar(1 + 0.4 * noise(v, 8)))
    .scale(1, 0.55, 1)
    .translate(0, 0.02, 0)
  const geo = bakeVertexShade(lump, { y0: -0.1, y1: 0.1, dark: 0.6, seed: 5, uvScale: 0.5 })
  const clod = mergeByMaterial([{ geo, mat: earthMaterial('final:motte') }], 'motte')
  clod.userData.noPick = true
  return clod
}

/** Matte like the terrain: with a gloss, wet mounds would lie there like pale slabs in the moonlight. */
function earthMaterial(name: string, look: MeshLambertMaterialParameters = {}): Material {
  return finalMaterial(name, () => {
    const material = applyRetroSnap(outdoorMatteMaterial(groundTex('terre'), look))
    material.userData.ps1 = true
    return rainWetPatch(material)
  })
}

function moundsOf(list: readonly SoilRim[]): Mound[] {
  const noise = fbm(261, 4, 3)
  // A noise of 1 gives a bump of 1.35, which must stay below the 1.4 in `reach`, or walkers would
  // lose the mound's outer edge.
  const bumps = Array.from({ length: SECTORS }, (_, i) => 0.75 + 0.6 * noise(i / SECTORS, 0.37))
  return list.flatMap(([x, z, , profile]) => {
    if (!profile) return []
    const mean = profile.reduce((sum, r) => sum + r, 0) / profile.length
    // A mean radius of 2 gives a width of 1.1 and a height of 0.44; at 0.3 the lower limits of
    // 0.22 and 0.1 apply.
    const width = Math.max(0.22, 0.55 * mean)
    const reach = Math.max(...profile) + 1.4 * width
    return [{ x, z, profile, bumps, mean, width, reach, height: clamp(0.22 * mean, 0.1, 0.9) }]
  })
}

function raiseMounds(world: MapWorld, mounds: readonly Mound[]): void {
  if (!mounds.length) return
  const { heightAt } = world
  const sheet = emptySheet()
  for (const mound of mounds) {
    sheet.index.push(...gridIndex(CROSS_SECTION.length, SECTORS + 1, sheet.positions.length / 3))
    CROSS_SECTION.forEach(([foot, wide, high]) => {
      for (let k = 0; k <= SECTORS; k++) {
        const [i, angle] = [k % SECTORS, (k / SECTORS) * TAU]
        // With a foot of 2, a width of 1.1 and a bump of 1, the row [1, 0.35, 0.8] lies at 2.385.
        // The outermost row dips below the ground, which buries the sheet's edge.
        const distance = mound.profile[i] * foot + mound.width * wide * mound.bumps[i]
        const [x, z] = [mound.x + Math.cos(angle) * distance, mound.z + Math.sin(angle) * distance]
        sheet.positions.push(x, heightAt(x, z) + mound.height * high * mound.bumps[i], z)
        // as the terrain has it: wrapped round, the earth's grain would look like planks
        sheet.uvs.push(x / GROUND_REPEAT, z / GROUND_REPEAT)
      }
    })
  }
  // The shading comes first: it supplies the colour attribute that the loop then reddens.
  const geometry = bakeVertexShade(geometryOf(sheet), { y0: -2, y1: 1, dark: 0.75, seed: 7 })
  const [{ position, color }, red] = [geometry.attributes, redness(world)]
  for (let i = 0; i < position.count; i++) {
    const p = red(position.getX(i), position.getZ(i))
    const [r, g, b] = [color.getX(i), color.getY(i), color.getZ(i)]
    color.setXYZ(i, r * (1 + 0.5 * p), g * (1 - 0.5 * p), b * (1 - 0.55 * p))
  }
  const earth = earthMaterial('final:bourrelet', { side: DoubleSide })
  addGroundMesh(world, 'bourrelet de terre', geometry, earth)
  // Where mounds overlap, the highest counts and not their sum. Starting from 0 keeps the sunken
  // outer edge from lowering anyone.
  world.walkAt = (x, z) => {
    let highest = 0
    for (const mound of mounds) highest = Math.max(highest, moundHeight(mound, x - mound.x, z - mound.z))
    return heightAt(x, z) + highest
  }
}

/**
 * Retraces the cross-section that `raiseMounds` builds, blending foot and bump between the two
 * nearest sectors. Change the two functions together.
 */
function moundHeight({ profile, bumps, width, height, reach }: Mound, dx: number, dz: number): number {
  if (dx * dx + dz * dz > reach * reach) return 0
  const distance = Math.hypot(dx, dz)
  // Straight towards -z the angle is -0.25 of a turn, which wraps to 0.75 and gives sector 18.
  const sector = mod(Math.atan2(dz, dx) / TAU, 1) * SECTORS
  // A tiny negative angle can round up to sector 24; the remainder brings it back to 0.
  const i = Math.floor(sector) % SECTORS
  const foot = lerp(profile[i], profile[(i + 1) % SECTORS], sector % 1)
  const bump = lerp(bumps[i], bumps[(i + 1) % SECTORS], sector % 1)
  let innerRadius = 0
  // Starting at the first row's height keeps the earth level from the centre out to 0.88 of the
  // foot.
  let innerHeight = height * CROSS_SECTION[0][2] * bump
  for (const row of CROSS_SECTION) {
    const radius = foot * row[0] + width * row[1] * bump
    const rowHeight = height * row[2] * bump
    // With foot 2, width 1.1, height 0.44 and bump 1, a distance of 2.2 falls between the radii 2
    // and 2.385, about 0.52 of the way from 0.44 down to 0.352: 0.394. The 0.0001 avoids a
    // division by zero where two radii coincide.
    if (distance <= radius)
      return lerp(innerHeight, rowHeight, (distance - innerRadius) / (radius - innerRadius || 0.0001))
    innerRadius = radius
    innerHeight = rowHeight
  }
  // `reach` is measured from the longest radius, so a point within it can still lie beyond a
  // shorter side.
  return 0
}
