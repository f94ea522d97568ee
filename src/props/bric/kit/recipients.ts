// The bucket, the bottle and the milk can, which stand about in several props. Each stands on the origin.

import { CylinderGeometry, type Material, type Matrix4, TorusGeometry } from 'three'
import type { Profile } from '../../../shared/shapes'
import { hoop, pin, QUARTER, revolveProfile, SIDES } from '../../accessoires/formes'
import { type Collector, type PartTarget, subAssembly } from './collecteur'
import { bricMatte } from './fabriques'
import { liquidDisc, RAW } from './flaques'
import { flatDisc } from './formes'
import { BRIC_MATERIALS as M } from './matieres'

/**
 * Glass colours for putBottle, whose colour argument goes straight to M.glass.
 */
export const AMBER_GLASS = '#4a2a10'
export const GREEN_GLASS = '#1e3a22'

// biome-ignore format: a profile
const BOTTLE: Profile = [
  [0, 0], [0.034, 0], [0.038, 0.008], [0.038, 0.17], [0.033, 0.2], [0.016, 0.232], [0.0125, 0.25], [0.013, 0.272],
  [0.0155, 0.278], [0, 0.28],
]
// biome-ignore format: a profile
export const MILK_CAN: Profile = [[0.01, 0], [0.16, 0], [0.17, 0.38], [0.12, 0.46], [0.08, 0.52], [0.09, 0.6], [0.01, 0.6]]

export interface BucketOptions {
  /** The height of what it holds. */
  fill?: number
  /** Radians by which its handle has fallen towards −z. */
  bail?: number
  /**
   * Read only when fill is above zero; water stands in when it is left out.
   */
  liquid?: Material
}

export function addZincBucket(bucket: PartTarget, { fill = 0, bail = 0, liquid }: BucketOptions = {}): void {
  const zinc = M.zinc()
  // Radius of the side at height y. It must agree with the cylinder below: 0.12 at the foot, and
  // 0.12 + 0.1 * 0.3 = 0.15 at the rim. Hoops, handle lugs and liquid take their place from it.
  const wall = (y: number) => 0.12 + 0.1 * y
  bucket.cyl(0.15, 0.12, 0.3, 14, 0, 0.15, 0, zinc, { open: true, uv: [2, 1], y1: 0.3 })
  for (const y of [0.09, 0.204]) bucket.add(hoop(wall(y) + 0.002, 0.0045, y, 3, 14), zinc)
  // The side is an open cylinder, so the bottom needs two discs: a dark one inside and, below, one
  // turned over to face the ground.
  bucket.add(flatDisc(0.119, 14).translate(0, 0.014, 0), zinc, { dark: 0.45 })
  bucket.add(flatDisc(0.12, 14).rotateX(Math.PI).translate(0, 0.001, 0), zinc)
  bucket.add(hoop(0.152, 0.007, 0.3), zinc)
  for (const side of SIDES) {
    bucket.box(0.006, 0.05, 0.034, side * (wall(0.265) + 0.002), 0.265, 0, zinc)
    bucket.add(pin('x', 0.004, 0.012, side * (wall(0.27) + 0.006), 0.27), M.iron())
  }
  // The half ring stands upright at bail 0 and turns about the line between its pins, at height
  // 0.27.
  bucket.add(new TorusGeometry(0.158, 0.0035, 3, 12, Math.PI).rotateX(-bail).translate(0, 0.27, 0), M.iron())
  // The grip follows the top of the arc through the same turn: at a bail of a quarter turn it lies
  // at y 0.27, z -0.158.
  bucket.add(pin('x', 0.014, 0.09, 0, 0.27 + 0.158 * Math.cos(bail), -0.158 * Math.sin(bail)), M.cut(), {
    tint: [0.6, 0.5, 0.4],
  })
  // Fill is a height, not a share: 0.2 gives a disc of radius 0.14 - 0.002 = 0.138, just clear of
  // the side.
  if (fill > 0)
    bucket.add(
      liquidDisc(wall(fill) - 0.002, fill, { men: 0.018, dark: 0.5, n: 14 }).rotateY(QUARTER),
      liquid ?? M.water(),
      RAW,
    )
}

export function putZincBucket(
  parts: Collector,
  options: BucketOptions,
  matrix: Matrix4,
  ground = false,
): void {
  // The bucket is built about its own origin, and the matrix then places it as one piece.
  const bucket = subAssembly(parts)
  addZincBucket(bucket, options)
  bucket.put(matrix, { ground })
}

export function addBottle(bottle: PartTarget, glass: Material, label = true): void {
  bottle.add(revolveProfile(BOTTLE, 8), glass, { dark: 0.7 })
  // The cork runs from 0.275 to 0.301, so its lower end sits inside the mouth, which closes at
  // 0.28.
  bottle.cyl(0.0115, 0.011, 0.026, 6, 0, 0.288, 0, bricMatte('liege', '#8a6a44'))
  if (!label) return
  // Slightly wider than the glass, 0.0392 against 0.038, so that the two surfaces don't fight. The
  // arc of 2.2 radians is centred on π, which turns the label towards -z.
  const band = new CylinderGeometry(0.0392, 0.0392, 0.075, 8, 1, true, Math.PI - 1.1, 2.2)
  bottle.add(band.translate(0, 0.12, 0), M.label(), { dark: 0.8 })
}

export function putBottle(parts: Collector, colour: string, matrix: Matrix4, ground = false): void {
  const bottle = subAssembly(parts)
  addBottle(bottle, M.glass(colour))
  bottle.put(matrix, { ground })
}
