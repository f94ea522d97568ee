// The hall's fireplace: dressed limestone, columns, a flat arch, a frieze, and a hood with the family's arms.

import { ConeGeometry, type Group, Shape, type Texture } from 'three'
import { TAU } from '../../../shared/maths'
import { outline, type Profile } from '../../../shared/shapes'
import { fbm, makeTexture } from '../../../world/textures/tex'
import type { Triple } from '../../../world/types'
import { type FurnitureBuilder, furnitureBuilder, FURNITURE_MATERIALS as M } from '../../meubles/kit'
import { DOWN, dome, drum, FRONT, hoop, pane, QUARTER, SIDES } from '../../meubles/solides'
import {
  addFloorDecal,
  addStoneBlock,
  addTurned,
  addWallDecal,
  chamferedPlate,
  extrudeToRoom,
  pierced,
  roundFront,
  salonBoxUv,
  sweepProfile,
} from '../kit'
import { limestoneMaterial as L, salonDecalMaterial } from '../matieres'
import { addArmorialShield } from './armoiries'
import {
  addAshBed,
  addChamberstick,
  addFireback,
  addFireDog,
  addFireToolStand,
  addFirewood,
  addLog,
  addSplayedCheeks,
  finishFireplace,
  smoked,
} from './foyer'
import { burntHearthMaterial, mortarMaterial, scorch, soot } from './suie'

/**
 * Builds the fireplace from the floor up in one builder: hearth, jambs and columns, flat arch,
 * frieze with its shelf, then the hood that carries the shield. Heights follow on from one
 * another, with the opening's 1.6, the frieze at 2.05, the shelf's top at 2.5 and the hood above,
 * and they are mostly written as literals. Stones are set with narrow gaps over recessed mortar,
 * so the joints are real grooves. Tints darken the stone near the fire, and soot decals lie just
 * before the faces.
 */
const OPENING = { half: 0.95, height: 1.6 }
const HALF = 1.7
const JOINT = 0.008
/** How much wider the arch's stones are at their top. */
const FAN = 1.375
/**
 * The heights add up to the opening's 1.6; the arch rests on that, so a change to one course must
 * be made up in another.
 */
const COURSES = [0.32, 0.28, 0.34, 0.3, 0.36]
// biome-ignore format: profiles
const PROFILES = {
  capital: [[0.1, 0], [0.11, 0.02], [0.105, 0.05], [0.13, 0.1], [0.16, 0.13], [0.16, 0.14]],
  shelf: [[0, 0], [0.02, 0], [0.02, 0.03], [0.045, 0.04], [0.06, 0.07], [0.075, 0.09], [0.11, 0.1], [0.15, 0.12], [0.15, 0.2], [0, 0.2]],
  hoodBase: [[0, 0], [0.06, 0], [0.06, 0.04], [0.03, 0.08], [0.03, 0.12], [0, 0.12]],
  cornice: [[0, 0], [0.02, 0], [0.04, 0.03], [0.07, 0.06], [0.12, 0.1], [0.12, 0.17], [0, 0.17]],
} satisfies Record<string, Profile>
/** Width, height, and the foot from the panel's centre. */
// biome-ignore format: a table
const PANEL_FRAME = [[0.2, 0.014, 0, 0.081], [0.2, 0.014, 0, -0.095], [0.014, 0.19, 0.093, -0.095], [0.014, 0.19, -0.093, -0.095]]

export function buildHallFireplace(): Group {
  const b = furnitureBuilder(7300, 4.2)
  hearth(b)
  for (const s of SIDES) {
    jamb(b, s)
    column(b, 1.08 * s)
  }
  arch(b)
  frieze(b)
  hood(b)
  addArmorialShield(b, 3.28, -0.304)
  firebox(b)
  addFireToolStand(b, [1.48, 0.07, -0.8], 1)
  for (let k = 0; k < 6; k++) {
    const layer = Math.floor(k / 3)
    // Two layers of three. The upper is moved by half the 0.13 spacing and lies in the hollows of
    // the lower, whose underside at 0.075 just clears the hearth's top at 0.07.
    addFirewood(b, [-1.58 + 0.13 * (k % 3) + 0.065 * layer, 0.135 + 0.12 * layer, -0.98], -0.5, 0.06, 0.06)
  }
  // They stand on the shelf's top, 2.3 + 0.2; the one at -x is lit.
  for (const s of SIDES) addChamberstick(b, [1.3 * s, 2.5, -0.5], 0.36, s < 0)
  return finishFireplace(b, { box: [3.4, 1.2], top: 2.5, fire: { y: 0.12, r: 0.38, h: 0.88 } }, 2.6)
}

/** Stones of these widths side by side about the middle: each one's width less its joint, and its x. */
function course(widths: number[]): number[][] {
  let x = -widths.reduce((sum, w) => sum + w) / 2
  // For 1.24, 1.32, 1.24 the row starts at -1.9 and the centres come out at -1.28, 0 and 1.28. The
  // list must not be empty, since reduce has no starting value and would throw.
  return widths.map(w => [w - JOINT, (x += w) - w / 2])
}

function hearth(b: FurnitureBuilder): void {
  for (const [w, x] of course([1.24, 1.32, 1.24]))
    addStoneBlock(b, [w, 0.07, 0.6], [x, 0, -0.75], L(), {
      r: 0.012,
      j: 0.012,
      dark: 0.85,
      t: 0.78 + 0.12 * b.R(),
    })
  b.box(1.94, 0.05, 0.9, 0, 0, 0, burntHearthMaterial(), { dark: 0.6 })
  addFloorDecal(b, 2.7, 0.6, [0, 0.0715, -0.75], scorch('sole'))
}

function jamb(b: FurnitureBuilder, side: number): void {
  // A centimetre smaller than the stones on its outer faces, so mortar shows at the bottom of the
  // joints.
  b.box(0.73, OPENING.height, 0.88, 1.325 * side, 0, 0, mortarMaterial())
  let y = 0
  for (const [k, h] of COURSES.entries()) {
    // Odd courses are split at 1.42 and even ones are a single stone, so no upright joint runs on
    // into the next course.
    const joints = k % 2 ? [OPENING.half, 1.42, HALF] : [OPENING.half, HALF]
    for (let i = 1; i < joints.length; i++) {
      const [from, to] = [joints[i - 1], joints[i]]
      // Soot grows with the square of the height and most on the stone by the opening: the lowest
      // course keeps 0.996 of its tone, the top one about 0.69.
      const tint = smoked(1 - (i === 1 ? 0.4 : 0.15) * ((y + h / 2) / OPENING.height) ** 2)
      addStoneBlock(
        b,
        [to - from - JOINT, h - JOINT, 0.9],
        [(side * (from + to)) / 2, y + JOINT / 2, 0],
        L(),
        { j: 0.008, tint },
      )
    }
    y += h
  }
}

function column(b: FurnitureBuilder, x: number): void {
  const z = -0.45
  addStoneBlock(b, [0.3, 0.2, 0.3], [x, 0, z], L(), { r: 0.012, j: 0.004 })
  b.add(hoop(0.115, 0.03, 5, 12, [x, 0.23, z]), L(), { dark: 0.75 })
  b.cyl(0.105, 0.1, 1.12, 10, x, 0.25, z, L(), { dark: 0.75 })
  addTurned(b, PROFILES.capital, 10, [x, 1.36, z], L())
  for (let k = 0; k < 4; k++) {
    // The half step puts the leaves on the diagonals, under the corners of the square block.
    const angle = (TAU * (k + 0.5)) / 4
    const leaf = new ConeGeometry(0.03, 0.09, 4).rotateX(-0.5).rotateY(QUARTER - angle)
    b.add(leaf.translate(x + 0.12 * Math.cos(angle), 1.44, z + 0.12 * Math.sin(angle)), L())
  }
  addStoneBlock(b, [0.34, 0.1, 0.34], [x, 1.5, z], L(), { r: 0.01, j: 0.003 })
}

function arch(b: FurnitureBuilder): void {
  const voussoir = (corners: Profile, tint: Triple, proud = 0) => {
    // The extra depth is both added and taken off z, so a proud stone comes forward while its back
    // stays in line.
    const stone = chamferedPlate(outline(corners), 1.05 + proud, 0.008).translate(0, 0, -0.592 - proud)
    b.add(salonBoxUv(stone, 0.8, b.R(), b.R()), L(), { tint, dark: 0.75 })
  }
  for (let k = 0; k < 7; k++) {
    // Each foot is 1.9 / 7 wide less 4 mm at either end, which leaves 8 mm joints: the first runs
    // from -0.946 to -0.683.
    const [x0, x1] = [(1.9 * k) / 7 - 0.946, (1.9 * (k + 1)) / 7 - 0.954]
    // The middle stone hangs lower, rises past the others into the frieze, flares at the top and
    // stands 0.04 proud.
    const [foot, head, flare, proud] = k === 3 ? [1.55, 2.11, 0.02, 0.04] : [1.6, 2.05, 0, 0]
    voussoir(
      [
        [x0, foot],
        [x1, foot],
        [FAN * x1 + flare, head],
        [FAN * x0 - flare, head],
      ],
      smoked(0.55 + (0.4 * Math.abs(k - 3)) / 3),
      proud,
    )
  }
  // The inner edge uses the same FAN slope as the arch's end stones, so the joint between them
  // stays narrow all the way up.
  for (const s of SIDES)
    voussoir(
      [
        [HALF * s, 1.6],
        [0.954 * s, 1.6],
        [0.954 * FAN * s, 2.05],
        [HALF * s, 2.05],
      ],
      [0.95, 0.93, 0.9],
    )
  b.add(drum(0.07, 0.03, 10, [0, 1.82, -0.66], FRONT, 0.08), L(), { tint: [0.45, 0.43, 0.41] })
  addWallDecal(b, 2.4, 0.66, [0, 1.59, -0.612], soot('linteau'))
  b.box(1.92, 0.03, 0.9, 0, 1.57, 0, burntHearthMaterial())
  // Faces down 2 mm under the stones' soffit, covering the strip in front of the lining box.
  b.add(pane(1.92, 0.154, [0, 1.598, -0.525], DOWN), salonDecalMaterial('suie-dessous', soffitSootTexture()))
}

function soffitSootTexture(): Texture {
  return makeTexture(
    'cheminée:suie dessous',
    16,
    () => {
      const density = fbm(7335, 4, 2)
      // The fourth value is opacity, which needs the alpha option below: noise of 0.5 gives about
      // 191.
      return (u, v) => [10, 8, 7, 255 * (0.55 + 0.4 * density(u, v))]
    },
    { alpha: true },
  )
}

function frieze(b: FurnitureBuilder): void {
  // 0 over the middle of the fire, rising to 1 from 1.1 outwards; the tints are built on it, so
  // the panel at x = 0 gets 0.55 and the outermost full tone.
  const clean = (x: number) => Math.min(1, Math.abs(x) / 1.1)
  for (const [w, x] of course([1.15, 1.1, 1.15]))
    addStoneBlock(b, [w, 0.45, 1.05], [x, 2.05, -0.075], L(), { j: 0.004 })
  for (let k = 0; k < 7; k++) {
    const x = -1.44 + 0.48 * k
    const tone = { tint: smoked(0.55 + 0.45 * clean(x)) }
    const flower = extrudeToRoom(
      pierced(quatrefoilShape(0.036), quatrefoilShape(0.024)),
      0.016,
      0.006,
      null,
      4,
    )
    b.add(flower.translate(x, 2.15, -0.6), L(), tone)
    b.add(dome(0.026, 8, 4).scale(1, 0.6, 1).rotateX(-QUARTER).translate(x, 2.15, -0.6), L(), tone)
    for (const [w, h, dx, dy] of PANEL_FRAME) b.box(w, h, 0.02, x + dx, 2.15 + dy, -0.608, L(), tone)
  }
  for (let k = 0; k < 46; k++) {
    // 46 blocks at 0.071 run from -1.6 to 1.595, with gaps about as wide as the blocks.
    const x = -1.6 + 0.071 * k
    const tone = 0.6 + 0.4 * clean(x)
    b.box(0.036, 0.05, 0.036, x, 2.25, -0.618, L(), { tint: [tone, tone, tone] })
  }
  b.add(sweepProfile(PROFILES.shelf, roundFront(HALF, -0.6, 0.45), 2.3, 0.8), L(), { dark: 0.8 })
}

function quatrefoilShape(r: number): Shape {
  const shape = new Shape()
  // Each half circle ends where the next begins, the first at (r, r), so the outline closes by
  // itself. It reaches 2r from the centre: 0.072 for the outer one, inside the panel frame's
  // 0.081.
  for (const angle of [0, QUARTER, Math.PI, 3 * QUARTER])
    shape.absarc(r * Math.cos(angle), r * Math.sin(angle), r, angle - QUARTER, angle + QUARTER)
  return shape
}

function hood(b: FurnitureBuilder): void {
  b.box(2.78, 1.3, 0.73, 0, 2.6, 0.085, mortarMaterial())
  for (let row = 0; row < 3; row++) {
    // Both patterns add up to 2.8, so the rows end flush while their joints are staggered.
    for (const [w, x] of course(row % 2 ? [0.95, 0.9, 0.95] : [0.7, 1.4, 0.7]))
      addStoneBlock(b, [w, 0.432, 0.75], [x, 2.62 + 0.44 * row, 0.075], L(), { j: 0.01 })
  }
  const path = roundFront(1.4, -0.3, 0.45)
  b.add(sweepProfile(PROFILES.hoodBase, path, 2.5, 0.8), L())
  b.add(sweepProfile(PROFILES.cornice, path, 3.94, 0.8), L())
  addWallDecal(b, 1.9, 0.9, [0, 2.62, -0.308], soot('hotte', 0.5))
}

function firebox(b: FurnitureBuilder): void {
  addSplayedCheeks(b, 0.05, OPENING.height, 0.89, 0.16, 0.87)
  b.box(1.6, OPENING.height, 0.05, 0, 0, 0.41, burntHearthMaterial(), { dark: 0.5 })
  addFireback(b, 1.1, 0.95, [0, 0.05, 0.38])
  addAshBed(b, 1.5, 0.7, [0, 0.05, 0.02], 0.08)
  for (const s of SIDES) addFireDog(b, [0.5 * s, 0.05, -0.36], 0.52, 0.66, M.brass())
  // The fire dogs' bars have their top at 0.205, and this log's 0.29 less its radius of 0.085
  // meets it; the next log's 0.3 less 0.095 does the same.
  addLog(b, [-0.75, 0.29, -0.12], [0.72, 0.3, -0.06], 0.085)
  addLog(b, [-0.7, 0.3, 0.14], [0.74, 0.29, 0.1], 0.095)
  addLog(b, [-0.4, 0.42, 0.02], [0.45, 0.41, 0.05], 0.07)
  addLog(b, [0.2, 0.08, -0.28], [0.55, 0.07, -0.2], 0.045)
}
