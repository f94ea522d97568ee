// Gathers the parts of one village prop, shades them, and merges them into a model that faces −z.
// A part's place in the list seeds its shade, and all draws come from one generator: order is part of the look.

import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  type Group,
  type Material,
  Matrix4,
  type Mesh,
  MeshBasicMaterial,
} from 'three'
import { type Generator, rng } from '../../../shared/random'
import type { ModelInfo } from '../../../world/types'
import type { PartOptions } from '../../accessoires/formes'
import { bakeVertexShade, mergeByMaterial } from '../../final'
import type { Part } from '../../types'
import { boardUv, type LogOptions, logGeometry, plankBetween } from './bois'
import { type BranchOptions, branchGeometry, lashingBands } from './branches'
import {
  beamGeometry,
  lowestPoint,
  placeMatrix,
  type Spot,
  type TubeOptions,
  tubeGeometry,
  unindexed,
} from './formes'
import { BRIC_MATERIALS as M, WORN_PLANK } from './matieres'

export interface BricOptions extends PartOptions {
  /** It brings its own colours and normals. */
  raw?: boolean
}

/** Turns about x, then z, then y, before the part is moved. */
interface Turns {
  /**
   * In radians, about the shape's own origin.
   */
  rx?: number
  ry?: number
  rz?: number
}

/** Whatever parts can be added to. */
export abstract class PartTarget {
  /**
   * Every helper that needs chance draws from this one generator, so adding, removing or moving a
   * call changes the parts that come after it.
   */
  constructor(readonly R: Generator) {}

  /**
   * Both versions hand back the geometry they were given. In a collector that need not be the
   * shaded one it stores, and in a sub-assembly `put` will still move it.
   */
  abstract add(geometry: BufferGeometry, material: Material, options?: BricOptions): BufferGeometry

  addAll(geometries: readonly BufferGeometry[], material: Material, options?: BricOptions): void {
    for (const geometry of geometries) this.add(geometry, material, options)
  }

  box(
    w: number,
    h: number,
    d: number,
    x: number,
    y: number,
    z: number,
    material: Material,
    options: BricOptions & Turns = {},
  ): void {
    // Turned while still centred on the origin, then moved, so the box spins about its own middle.
    this.add(turned(new BoxGeometry(w, h, d), options).translate(x, y, z), material, options)
  }

  cyl(
    top: number,
    bottom: number,
    h: number,
    sides: number,
    x: number,
    y: number,
    z: number,
    material: Material,
    options: BricOptions & Turns & { open?: boolean } = {},
  ): void {
    const cylinder = new CylinderGeometry(top, bottom, h, sides, 1, options.open)
    this.add(turned(cylinder, options).translate(x, y, z), material, options)
  }

  beam(
    a: Spot,
    b: Spot,
    r: number,
    material: Material,
    options: BricOptions & { r1?: number; seg?: number } = {},
  ): void {
    this.add(beamGeometry(a, b, r, options.r1, options.seg), material, options)
  }

  tube(
    points: readonly Spot[],
    radii: number | readonly number[],
    sides: number,
    material: Material,
    options: BricOptions & TubeOptions = {},
  ): void {
    this.add(tubeGeometry(points, radii, sides, options), material, options)
  }

  /** A crate's board from `a` to `b`, its width towards `up`. */
  plank(a: Spot, b: Spot, width: number, thickness: number, options: BricOptions & { up?: Spot } = {}): void {
    // The board is drawn from `R` here, at the call, even when the target is a sub-assembly that
    // is placed later.
    this.add(plankBetween(a, b, width, thickness, this.R, options.up), M.boards(), options)
  }

  branch(a: Spot, b: Spot, r0: number, r1: number, options: BricOptions & BranchOptions = {}): void {
    this.add(branchGeometry(a, b, r0, r1, this.R, options), M.dead(), options)
  }

  lash(point: Spot, dirA: Spot, dirB: Spot, r: number, rope = M.rope()): void {
    // One or two bands, each added as a part of its own, so a lashing advances the shade seed of
    // later parts by one or two steps.
    this.addAll(lashingBands(point, dirA, dirB, r), rope, { dark: 0.85 })
  }
}

export class Collector extends PartTarget {
  readonly parts: Part[] = []

  constructor(private readonly seed: number) {
    super(rng(seed))
  }

  /**
   * The caller's options come last and win over the defaults, even the seed. An option passed
   * explicitly as undefined also replaces its default. The seed follows the place in the list: the
   * fifth part of a prop with seed 7 gets 13 × 4 + 7 = 59. Raw parts take a place too.
   */
  add(geometry: BufferGeometry, mat: Material, { raw, ...options }: BricOptions = {}): BufferGeometry {
    const geo = raw
      ? geometry
      : shadedFor(mat, geometry, {
          y1: 1.5,
          dark: 0.55,
          seed: 13 * this.parts.length + this.seed,
          ...options,
        })
    // Works on the stored geometry, since `boardUv` reads vertices in threes and needs a shape
    // without index. It takes two draws from `R`, so giving a part this material shifts the later
    // ones.
    if (!raw && mat.name === WORN_PLANK) boardUv(geo, this.R)
    this.parts.push({ geo, mat })
    return geometry
  }
}

/** Parts built at the origin, then placed as one piece. */
export class SubAssembly extends PartTarget {
  /**
   * Waits unshaded and in order of adding. A piece gets its place in the collector's list, and
   * with it its seed, only in `put`.
   */
  private readonly pending: [BufferGeometry, Material, BricOptions][] = []

  constructor(private readonly collector: Collector) {
    // Shares the collector's generator instead of starting its own, so the draws of both
    // interleave in the order of the calls.
    super(collector.R)
  }

  add(geometry: BufferGeometry, material: Material, options: BricOptions = {}): BufferGeometry {
    this.pending.push([geometry, material, options])
    return geometry
  }

  /**
   * Adds two pieces for a whole log and three for a split one. Without a given bark, one more draw
   * chooses between two materials. Giving one saves that draw and so alters what follows. Returns
   * itself, so that `put` can be chained.
   */
  log(length: number, radius: number, options: LogOptions & { bark?: Material } = {}): this {
    const { bark, split, caps } = logGeometry(length, radius, this.R, options)
    this.add(bark, options.bark ?? (this.R() < 0.5 ? M.bark() : M.dead()), { dark: 0.5 })
    if (split) this.add(split, M.cut(), { dark: 0.6, tint: [0.82, 0.76, 0.7] })
    this.add(caps, M.rings(), { dark: 0.7 })
    return this
  }

  /** With `ground`, its lowest point comes to lie at `lift`. It may be filled again afterwards. */
  put(matrix = new Matrix4(), { ground = false, lift = 0 } = {}): void {
    // Empties the list while taking it, which is what lets the assembly be filled and placed again
    // without repeating old pieces.
    const pieces = this.pending.splice(0)
    const geometries = pieces.map(([geometry]) => geometry.applyMatrix4(matrix))
    // One rise for all the pieces together, so they keep their places relative to each other. If
    // the lowest point is at −0.12 and `lift` is 0.02, everything goes up by 0.14.
    const rise = ground ? lift - lowestPoint(...geometries) : 0
    // The collector shades each piece after this last move, so the shade follows its final height.
    // Here `y1` defaults to 1.2 instead of the collector's 1.5, and a piece's own value still
    // wins.
    for (const [geometry, material, options] of pieces)
      this.collector.add(geometry.translate(0, rise, 0), material, { y1: 1.2, ...options })
  }
}

/**
 * Meant as the second argument of `put`. The lift stays 0.
 */
export const ON_GROUND = { ground: true }

export function bricParts(seed: number): Collector {
  return new Collector(seed)
}

export function subAssembly(collector: Collector): SubAssembly {
  return new SubAssembly(collector)
}

/** What glows or lets light through takes no shade. */
export function shadedFor(
  material: Material,
  geometry: BufferGeometry,
  { uv, ...options }: PartOptions,
): BufferGeometry {
  // The options are dropped here: a tint or a darkness given for such a part has no effect.
  if (material instanceof MeshBasicMaterial || material.transparent) return unindexed(geometry)
  return bakeVertexShade(geometry, { uvScale: uv, ...options })
}

/**
 * Call it once all parts are in and every sub-assembly has been put, because pending pieces are
 * not in `parts`.
 */
export function finishBricModel({ parts }: Collector, name: string, info: ModelInfo): Group {
  const group = mergeByMaterial(parts, name)
  group.userData.info = info
  for (const mesh of group.children as Mesh<BufferGeometry, Material>[]) {
    // Materials without shadow twins give undefined here, and three then uses its own. The depth
    // twin serves directional and spot lights, the distance twin point lights.
    mesh.customDepthMaterial = mesh.material.userData.depthMat
    mesh.customDistanceMaterial = mesh.material.userData.distanceMat
  }
  return group
}

/**
 * Changes the geometry in place and returns the same object.
 */
function turned(geometry: BufferGeometry, { rx = 0, ry = 0, rz = 0 }: Turns): BufferGeometry {
  return geometry.applyMatrix4(placeMatrix(rx, ry, rz))
}
