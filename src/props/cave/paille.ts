// A prisoner's bed of straw, hollowed where he lay, with his blanket and his bowl. Its head is towards −z.

import type { BufferGeometry, Group } from 'three'
import { smoothstep, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { fbm } from '../../world/textures/tex'
import { displaceVertices } from '../final'
import { furnitureLathe, type LatheProfile } from '../meubles/kit'
import { gridIndices, indexedGeometry, QUARTER } from '../meubles/solides'
import { fadedStain, moundGeometry } from './flaques'
import { CELLAR_FLOOR_LIFT, cellarBuilder, finishCellarPiece } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'

/**
 * Builds the bed around one surface, `heightAt`: the litter's mound lies just under it, the straws
 * take their height and slope from it, and the blanket is draped over it. A change to that
 * function or to `BED` thus moves all three together. Bowl, spoon-like strip and stain have fixed
 * places of their own. Each straw's place is drawn before its shape, from the builder's one
 * generator, so an extra draw alters the straws after it.
 */
const BED = { rx: 0.72, rz: 0.95, straws: 1320, strays: 130 }
// biome-ignore format: a profile
const BOWL: LatheProfile = [[0, 0.002], [0.05, 0.003], [0.068, 0.035], [0.072, 0.042], [0.069, 0.043]]

const lumps = fbm(4751, 4, 3)

export function buildStrawBed(): Group {
  const b = cellarBuilder(4750, 0.4)
  // Stays between 0.89 and 1.15. The whole multipliers 5 and 11 make the outline close on itself
  // after a full turn.
  const fr = (angle: number) => 1.02 + 0.08 * Math.sin(5 * angle + 1) + 0.05 * Math.sin(11 * angle)
  const litter = moundGeometry(0, 0, BED.rx, BED.rz, (x, z) => heightAt(x, z) - 0.006, {
    n: 44,
    rings: 10,
    fr,
    s: 1.6,
  })
  b.add(litter, M.litter(), { y1: 0.25, dark: 0.45 })
  // The first 1320 straws land on the bed, the last 130 beyond its outline.
  for (let k = 0; k < BED.straws + BED.strays; k++)
    b.add(strewn(b.R, k < BED.straws ? onBed(b.R) : astray(b.R)), M.straw(), { two: true, y1: 0.3 })
  b.add(blanket(), M.blanket(), { y1: 0.3, dark: 0.6 })
  // Squeezes the round bowl in three waves, by up to 6% and along x only.
  const bowl = displaceVertices(
    furnitureLathe(BOWL, 12),
    p => (p.x *= 1 + 0.06 * Math.sin(3 * Math.atan2(p.z, p.x))),
  )
  b.add(bowl.translate(-0.78, 0, -0.95), M.tin(), { y1: 0.3 })
  b.box(0.012, 0.004, 0.13, -0.66, 0.002, -0.9, M.tin(), { ry: 0.7 })
  b.add(fadedStain(0.05, 0.1, 0.95, 1.2, 4761, [0.55, 0.45, 0.32], 0.35), M.stain())
  return finishCellarPiece(b, 'paille', { flat: true })
}

/** 0 at the bed's middle, 1 on its outline; squared. */
function spread(x: number, z: number): number {
  return (x / BED.rx) ** 2 + (z / BED.rz) ** 2
}

/**
 * The heap is capped at 0.11, which holds out to a spread of about 0.46, and slopes down from
 * there. The hollow takes up to 0.045 away near the middle, and the pillow adds up to 0.03 at z =
 * −0.68.
 */
function heightAt(x: number, z: number): number {
  const e = spread(x, z)
  if (e >= 1) return 0
  const heap = Math.min(0.11, 0.16 * (1 - e) ** 0.6) * (0.85 + 0.3 * lumps(0.6 * x + 0.5, 0.5 * z + 0.5))
  const hollow = 0.045 * Math.exp(-(((x - 0.04) / 0.22) ** 2) - ((z + 0.05) / 0.48) ** 2)
  const pillow = 0.03 * Math.exp(-((x / 0.25) ** 2) - ((z + 0.68) / 0.15) ** 2)
  return Math.max(0, (heap - hollow + pillow) * smoothstep(1, 0.75, e))
}

function onBed(R: Generator): number[] {
  // Draws again until a point falls inside, about four tries in five, which keeps the density
  // even. The limit of 1.06 lets a few straws lie just over the edge.
  for (;;) {
    const [x, z] = [0.74 * (2 * R() - 1), 0.98 * (2 * R() - 1)]
    if (spread(x, z) <= 1.06) return [x, z]
  }
}

function astray(R: Generator): number[] {
  const [angle, k] = [TAU * R(), 1 + 0.7 * R()]
  return [BED.rx * k * Math.cos(angle), BED.rz * k * Math.sin(angle)]
}

/** Most lie along the slope; some stand on edge, some stick up. */
function strewn(R: Generator, [x, z]: number[]): BufferGeometry {
  const onMound = spread(x, z) < 1
  // The product of two draws favours short straws: 0.1 to 0.48, and about one in seven gets 0.15
  // more.
  const length = 0.1 + 0.38 * R() * R() + (R() < 0.15 ? 0.15 : 0)
  const yaw = TAU * R()
  const gx = (heightAt(x + 0.01, z) - heightAt(x - 0.01, z)) / 0.02
  const gz = (heightAt(x, z + 0.01) - heightAt(x, z - 0.01)) / 0.02
  const lift = R() < 0.12 && onMound ? 0.35 + 0.5 * R() : 0
  // After the yaw a straw points to (cos, −sin) in x and z, hence the minus sign: this is the
  // slope along its own length.
  const tilt = 0.9 * Math.atan(gx * Math.cos(yaw) - gz * Math.sin(yaw)) + 0.25 * (R() - 0.5) + lift
  const roll = R() < 0.3 ? QUARTER + 0.6 * (R() - 0.5) : 0.9 * (R() - 0.5)
  // A raised straw turns about its middle. At a lift of 0.52 its lower half drops by a quarter of
  // its length, which this makes up for.
  const y = (onMound ? heightAt(x, z) + CELLAR_FLOOR_LIFT + 0.012 * R() : 0.0075) + (lift ? length / 4 : 0)
  const straw = strip(
    length,
    Math.floor(16 * R()),
    [0.25, 0.3, 0.35].map(most => most * (R() - 0.5)),
  )
  // The order matters: roll about its own length, tilt, turn, and only then move, or it would
  // swing round the bed's origin.
  return straw.rotateX(roll).rotateZ(tilt).rotateY(yaw).translate(x, y, z)
}

/** Along x, showing one band of the straw's texture. */
function strip(length: number, band: number, bends: number[]): BufferGeometry {
  const [positions, uv]: number[][] = [[], []]
  let [x, y, angle] = [-length / 2, 0, 0]
  // Three bends make three pieces but need four pairs of points; the added 0 yields the last pair.
  for (const [k, bend] of [...bends, 0].entries()) {
    positions.push(x, y, -0.01, x, y, 0.01)
    // Band 3 of the 16 covers v from 0.8125 down to 0.75.
    uv.push(k / 3, 1 - band / 16, k / 3, 1 - (band + 1) / 16)
    angle += bend
    x += (length / 3) * Math.cos(angle)
    y += (length / 3) * Math.sin(angle)
  }
  return indexedGeometry(positions, gridIndices(4, 2), { uv })
}

/** Thrown askew, with one corner folded back. */
function blanket(): BufferGeometry {
  const [positions, uv]: number[][] = [[], []]
  for (let j = 0; j <= 24; j++) {
    for (let i = 0; i <= 18; i++) {
      const [flat, along] = [0.95 * (i / 18 - 0.5), 1.3 * (j / 24 - 0.5)]
      const folded = flat > 0.266 && along > 0.325
      // Mirrors the corner about the line at 0.266, a little shortened: the edge at 0.475 comes
      // back to 0.088. The extra 0.022 of height below keeps the flap above the cloth it covers.
      const across = folded ? 0.266 - 0.85 * (flat - 0.266) : flat
      const x = 0.08 + across * Math.cos(0.25) - along * Math.sin(0.25)
      const z = 0.32 + across * Math.sin(0.25) + along * Math.cos(0.25)
      const creases =
        0.018 * Math.sin(17 * across + 4 * along) * Math.sin(9 * along + 1) +
        0.012 * lumps(across + 0.5, along + 0.5)
      positions.push(x, heightAt(x, z) + 0.012 + creases + (folded ? 0.022 : 0), z)
      uv.push(i / 18, j / 24)
    }
  }
  // The 25 rows of 19 points must match the two loops above.
  return indexedGeometry(positions, gridIndices(25, 19, { flip: true }), { uv })
}
