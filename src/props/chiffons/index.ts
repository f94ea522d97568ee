// Strips of cloth that hang from a rope or a rail: the sect's rags, laundry, the manor's drapes.
// This makes their one mesh; the world's cloth simulation moves it.

import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  DynamicDrawUsage,
  type Material,
  Mesh,
  MeshDepthMaterial,
  RGBADepthPacking,
  Sphere,
  type Texture,
} from 'three'
import { CLOTH_SETTINGS, clothSimulation, shapeRags, stepRags } from '../../effects/air/tissus'
import type { RagGroup, RagStrip } from '../../effects/types'
import type { ItemOwner, MapWorld } from '../../world/types'

/** A strip as it is asked for; `tint` multiplies its texture. */
export interface Rag extends Omit<RagStrip, 'sh'> {
  tint: readonly [number, number, number] | readonly number[]
}

export interface RagOptions {
  /** The air's force across the cloth, and how much it flutters. */
  cn?: number
  flutter?: number
  /** Factors on the wind and the turbulence. */
  wind?: number
  turb?: number
  /** Where bodies stand in a world without terrain. */
  ground?: number
}

const { n: SEGMENTS } = CLOTH_SETTINGS
/** The six corners of a segment: rows below its top, and 1 on the right side. */
// biome-ignore format: two triangles
const CORNERS = [[0, 0], [0, 1], [1, 1], [0, 0], [1, 1], [1, 0]]

/** How far a strip gets from its rope, in lengths. */
const STRETCH = 1.3

/** The heat of `fire` draws the strips towards it and lifts them. */
export function hangRags(
  world: MapWorld,
  item: ItemOwner,
  rags: readonly Rag[],
  material: Material & { map?: Texture | null },
  fire: RagGroup['fire'] = null,
  {
    cn = CLOTH_SETTINGS.cn,
    flutter = CLOTH_SETTINGS.flutter,
    wind = 1,
    turb = 1,
    ground = 0,
  }: RagOptions = {},
): void {
  if (!rags.length) return
  const list = rags.map(rag => ({ ...rag, sh: rag.h / SEGMENTS }))
  const P = Float32Array.from(list.flatMap(hangingNodes))
  const mesh = ragMesh(rags, material)
  const cpu = (elapsed: number, step: number) => stepRags(world, group, elapsed, step)
  const group: RagGroup = {
    list,
    mesh,
    P,
    Q: P.slice(),
    cn,
    fl: flutter,
    wk: wind,
    tk: turb,
    fire,
    ground,
    cpu,
  }
  shapeRags(group)
  bound(mesh, rags)
  world.add(mesh, item, false)
  clothSimulation(world).ajouter(group)
}

/** Wherever the wind takes them: their vertices move without telling. */
function bound({ geometry }: Mesh, rags: readonly Rag[]): void {
  const reach = Math.max(...rags.map(({ w, h }) => w + STRETCH * h))
  const box = new Box3().setFromPoints(rags.map(({ T }) => T)).expandByScalar(reach)
  geometry.boundingBox = box
  geometry.boundingSphere = box.getBoundingSphere(new Sphere())
}

function hangingNodes({ T, sh }: RagStrip): number[] {
  return Array.from({ length: SEGMENTS + 1 }, (_, k) => [T.x, T.y - k * sh, T.z]).flat()
}

function ragMesh(rags: readonly Rag[], material: Material & { map?: Texture | null }): Mesh {
  const { map = null, alphaTest } = material
  const mesh = new Mesh(ragGeometry(rags), material)
  mesh.name = 'chiffons'
  mesh.userData.loose = true
  mesh.castShadow = mesh.receiveShadow = true
  mesh.userData.noPick = true
  // so that the holes show in the shadow
  mesh.customDepthMaterial = new MeshDepthMaterial({
    depthPacking: RGBADepthPacking,
    map,
    alphaTest,
    side: DoubleSide,
  })
  return mesh
}

/** All normals point up: a strip is lit alike however it blows. */
function ragGeometry(rags: readonly Rag[]): BufferGeometry {
  const [uv, colours, normals]: number[][] = [[], [], []]
  for (const [s, { tint }] of rags.entries()) {
    for (let segment = 0; segment < SEGMENTS; segment++) {
      for (const [down, right] of CORNERS) {
        const row = segment + down
        const shade = (0.95 - (0.25 * row) / SEGMENTS) * (0.94 + 0.03 * ((7 * s + 3 * row + right) % 5))
        uv.push(right, 1 - row / SEGMENTS)
        colours.push(...tint.map(k => k * shade))
        normals.push(0, 1, 0)
      }
    }
  }
  return new BufferGeometry()
    .setAttribute(
      'position',
      new BufferAttribute(new Float32Array(normals.length), 3).setUsage(DynamicDrawUsage),
    )
    .setAttribute('uv', new BufferAttribute(Float32Array.from(uv), 2))
    .setAttribute('color', new BufferAttribute(Float32Array.from(colours), 3))
    .setAttribute('normal', new BufferAttribute(Float32Array.from(normals), 3))
}
