// Where the joints of the two reference figures lie, in fractions of their height, left side.
import type { TemplateJoint } from '../../src/characters/types'

/**
 * Keys both tables below, so a further name here makes the compiler ask for its height and its
 * full set of joints.
 */
export type Figure = 'male' | 'female'

/** Height of the reference figures in metres. */
export const TAILLES: Record<Figure, number> = { male: 1.7976, female: 1.6557 }

/**
 * Triples are x to the side, y up from the floor, z with the toes at plus and the heel at minus.
 * Multiply by the figure's entry in TAILLES for metres: the male knee lies 0.32526 * 1.7976 =
 * 0.585 m up. Joints on the middle line have x = 0; for the right side, negate x.
 */
export const ARTICULATIONS: Record<Figure, Record<TemplateJoint, [number, number, number]>> = {
  male: {
    neck: [0, 0.87721, -0.01295],
    headTop: [0, 1, -0.01295],
    waist: [0, 0.62007, 0.01774],
    shoulder: [0.14122, 0.83985, -0.02501],
    elbow: [0.14743, 0.69592, -0.02626],
    wrist: [0.16018, 0.55646, -0.02649],
    knee: [0.06047, 0.32526, -0.0056],
    ankle: [0.06122, 0.04872, -0.01645],
    hip: [0.07041, 0.54277, -0.00803],
    handEnd: [0.15612, 0.44643, -0.00765],
    toe: [0.06122, 0.00017, 0.11105],
    heel: [0.06122, 0.00017, -0.05952],
    hips: [0, 0.58121, -0.00803],
    crotch: [0, 0.50306, -0.00803],
    heelMid: [0.06139, 0.02193, -0.05953],
    toeMid: [0.06139, 0.02193, 0.11105],
  },
  female: {
    neck: [0, 0.87353, 0.00031],
    headTop: [0, 1, 0.00031],
    waist: [0, 0.64052, -0.01903],
    shoulder: [0.10229, 0.83524, -0.01478],
    elbow: [0.12273, 0.69157, -0.0129],
    wrist: [0.13632, 0.56056, -0.01427],
    knee: [0.05226, 0.33226, -0.0111],
    ankle: [0.05498, 0.04598, 0.00557],
    hip: [0.05047, 0.57848, -0.02686],
    handEnd: [0.1407, 0.45126, -0.02825],
    toe: [0.05498, 0.00019, 0.10894],
    heel: [0.05498, 0.00019, -0.05835],
    hips: [0, 0.60949, -0.02686],
    crotch: [0, 0.51846, -0.02686],
    heelMid: [0.05871, 0.02069, -0.05835],
    toeMid: [0.05871, 0.02069, 0.10894],
  },
}
