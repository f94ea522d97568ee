// How props stand on uneven ground: vehicles on their four wheels, crates on their lowest corner; and the outline
// of a model where it meets the ground.
import { type Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { clamp, DEGREES, mod, TAU } from '../../shared/maths'
import { PROP_TILT_MAX, placementMatrix } from '../geo'
import { deckHeight } from '../scene/settle'
import type { CatalogEntry, MapWorld, ModelInfo } from '../types'
import { surfaceAt } from './roads'

/** A point of a frame turned by `yaw`, as an offset on the map. */
function turned(yaw: number, across: number, along: number): [number, number] {
  const c = Math.cos(yaw)
  const s = Math.sin(yaw)
  return [across * c + along * s, along * c - across * s]
}

export function wheeledPlacement(
  world: MapWorld,
  entry: CatalogEntry,
  x: number,
  z: number,
  yaw: number,
  scale: number,
  { front, rear, track }: NonNullable<ModelInfo['wheels']>,
): Matrix4 {
  const s = entry.scale * scale
  const under = (across: number, along: number) => {
    const [dx, dz] = turned(yaw, across * s, along * s)
    return Math.max(surfaceAt(world, x + dx, z + dz), deckHeight(world, x + dx, z + dz))
  }
  const frontLeft = under(-track / 2, front)
  const frontRight = under(track / 2, front)
  const rearLeft = under(-track / 2, rear)
  const rearRight = under(track / 2, rear)
  const drop = (frontLeft + frontRight - rearLeft - rearRight) / 2
  const lean = (frontRight + rearRight - frontLeft - rearLeft) / 2
  const pitch = Math.asin(clamp(drop / ((rear - front) * s), -1, 1))
  const roll = Math.asin(clamp(lean / (track * s), -1, 1))
  const y = (frontLeft + frontRight + rearLeft + rearRight) / 4
  return placementMatrix(x, y, z, yaw + entry.rotY * DEGREES, s, s, s, pitch, roll)
}

const _up = new Vector3()

export function boxPlacement(
  world: MapWorld,
  entry: CatalogEntry,
  x: number,
  z: number,
  yaw: number,
  scale: number,
  [width, depth]: readonly [number, number],
): Matrix4 {
  const s = entry.scale * scale
  const u = ((width * scale) / 2) * 0.9
  const v = ((depth * scale) / 2) * 0.9
  const corners = [turned(yaw, -u, -v), turned(yaw, u, -v), turned(yaw, -u, v), turned(yaw, u, v)]
  const heights = corners.map(([dx, dz]) => surfaceAt(world, x + dx, z + dz))
  const [h0, h1, h2, h3] = heights
  const tilt = (rise: number, run: number) => clamp(Math.atan2(rise / 2, run), -PROP_TILT_MAX, PROP_TILT_MAX)
  const pitch = tilt(h0 + h1 - h2 - h3, 2 * v)
  const roll = tilt(h1 + h3 - h0 - h2, 2 * u)
  const placement = placementMatrix(x, 0, z, yaw + entry.rotY * DEGREES, s, s, s, pitch, roll)
  const up = _up.setFromMatrixColumn(placement, 1).normalize()
  // as low as the corner that would float most needs
  const y = Math.min(
    ...corners.map(([dx, dz], i) => heights[i] + (up.x * dx + up.z * dz) / Math.max(0.2, up.y)),
  )
  return placement.setPosition(x, y, z)
}

const _vertex = new Vector3()
const _whole = placementMatrix(0, 0, 0)

/** How far a placed model reaches from (cx, cz) in each sector of the compass where it meets the ground; or null. */
export function radialProfile(
  world: MapWorld,
  model: Object3D,
  placement: Matrix4,
  cx: number,
  cz: number,
  sectors = 24,
): number[] | null {
  const meshes = meshesOf(model)
  let top = Number.NEGATIVE_INFINITY
  for (const { geometry } of meshes) {
    if (!geometry.boundingBox) geometry.computeBoundingBox()
    top = Math.max(top, geometry.boundingBox!.max.y)
  }
  const tolerance = Math.max(0.08, 0.12 * top) * _vertex.setFromMatrixColumn(placement, 1).length()

  const radii: number[] = new Array(sectors).fill(0)
  let met = false
  for (const mesh of meshes) {
    _whole.multiplyMatrices(placement, mesh.matrixWorld)
    const { position } = mesh.geometry.attributes
    for (let i = 0; i < position.count; i++) {
      const { x, y, z } = _vertex.fromBufferAttribute(position, i).applyMatrix4(_whole)
      if (Math.abs(y - surfaceAt(world, x, z)) > tolerance) continue
      const sector = Math.floor(mod(Math.atan2(z - cz, x - cx) / TAU, 1) * sectors) % sectors
      radii[sector] = Math.max(radii[sector], Math.hypot(x - cx, z - cz))
      met = true
    }
  }
  if (!met) return null
  for (let pass = 0; pass < sectors; pass++) {
    for (let i = 0; i < sectors; i++) {
      if (radii[i] > 0) continue
      radii[i] = 0.98 * Math.max(radii[(i + 1) % sectors], radii[(i + sectors - 1) % sectors])
    }
  }
  return radii
}

export function meshesOf(model: Object3D): Mesh[] {
  const meshes: Mesh[] = []
  model.updateMatrixWorld()
  model.traverse(object => {
    if ((object as Mesh).isMesh) meshes.push(object as Mesh)
  })
  return meshes
}
