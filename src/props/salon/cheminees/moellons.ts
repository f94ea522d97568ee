// The hunter's fireplace: rubble stone under a carved oak beam, with a stag's skull on its breast.

import {
  CatmullRomCurve3,
  CylinderGeometry,
  type Group,
  MeshStandardMaterial,
  Shape,
  type Texture,
  TorusGeometry,
  TubeGeometry,
} from 'three'
import { saturate } from '../../../shared/maths'
import { fbm, makeTexture } from '../../../world/textures/tex'
import type { Triple } from '../../../world/types'
import { finalMaterial } from '../../final'
import { lerpRgb } from '../../manoir-tex'
import {
  type FurnitureBuilder,
  furnitureBuilder,
  type LatheProfile,
  FURNITURE_MATERIALS as M,
  stretchBetween,
} from '../../meubles/kit'
import { BACK, ball, drum, pane, QUARTER, RIGHT, SIDES, times, toward, vec } from '../../meubles/solides'
import { stagSkullGeometry } from '../../sculptures/massacre'
import {
  addChamferedBox,
  addFloorDecal,
  addStoneBlock,
  addTurned,
  addWallDecal,
  chamferedPlate,
  extrudeToRoom,
  pierced,
} from '../kit'
import { coloured, limestoneMaterial, waxedOakMaterial as O, OPEN_BRASS, textured } from '../matieres'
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
  shieldOutline,
  smoked,
} from './foyer'
import { carvedBeamMaterial } from './poutre'
import { burntHearthMaterial, mortarMaterial, scorch, soot } from './suie'

type Span = readonly [from: number, to: number]

/**
 * Height of the shelf's upper face: shelf() starts its slab at 1.42 and makes it 0.1 thick. The
 * tankards, the chamberstick, the breast and its soot all stand on this value, so the slab and the
 * constant must change together.
 */
const SHELF = 1.52
// biome-ignore format: a profile
const TANKARD: LatheProfile = [[0.04, 0], [0.042, 0.01], [0.036, 0.03], [0.038, 0.13], [0.034, 0.14]]

const rubbleStoneMaterial = textured('moellons', rubbleTexture, 0.95)
const bellBrass = coloured('laiton-pavillon', '#9a7a30', 0.35, 0.75, OPEN_BRASS)
const pewter = coloured('étain', '#6a6a66', 0.45, 0.6)

/**
 * The parts stack by fixed heights: piers to 0.95, beam from 0.96 to 1.28, one course to 1.42, the
 * shelf to SHELF, then the breast up to 2.72. The room lies towards negative z, so a smaller z is
 * nearer the viewer. Every rubble wall draws its sizes from b.R, so adding or reordering walls
 * also changes the stones of the walls after them.
 */
export function buildStoneFireplace(): Group {
  const b = furnitureBuilder(7302, 2.8)
  hearth(b)
  addRubbleWall(b, [-1.15, -0.55], [0, 0.95], -0.3, 0.6, nearOpening)
  addRubbleWall(b, [0.55, 1.15], [0, 0.95], -0.3, 0.6, nearOpening)
  lintel(b)
  // Only 0.14 high, and a course draws at least 0.12, so what would be left is under the 0.09
  // minimum and the wall comes out as a single course.
  addRubbleWall(b, [-1.15, 1.15], [1.28, 1.42], -0.28, 0.58)
  shelf(b)
  breast(b)
  trophy(b)
  firebox(b)
  huntingHorn(b)
  for (const [x, z] of [
    [0.45, -0.27],
    [0.62, -0.25],
  ]) {
    addTurned(b, TANKARD, 10, [x, SHELF, z], pewter())
    // A torus arc of half a turn covers the upper half of the ring; the quarter turn swings it to
    // the +x side as a handle. The 1.59 is half of the tankard's 0.14 height above the shelf and
    // is written out, so it does not follow SHELF.
    b.add(
      new TorusGeometry(0.035, 0.007, 4, 8, Math.PI).rotateZ(-QUARTER).translate(x + 0.04, 1.59, z),
      pewter(),
    )
  }
  addChamberstick(b, [0.95, SHELF, -0.27], 0.26, false)
  // Logs 0 to 2 form the lower layer at x = -1.25, -1.13 and -1.01. Logs 3 and 4 lie 0.11 higher
  // and half a step along, at -1.19 and -1.07, over the gaps between them.
  for (let k = 0; k < 5; k++) {
    const layer = Math.floor(k / 3)
    addFirewood(b, [-1.25 + 0.12 * (k % 3) + 0.06 * layer, 0.12 + 0.11 * layer, -0.85], -0.42, 0.05, 0.055)
  }
  addFireToolStand(b, [1.25, 0.06, -0.62], 0.9)
  return finishFireplace(b, { box: [2.3, 0.9], top: SHELF, fire: { y: 0.12, r: 0.22, h: 0.5225 } }, 1.8)
}

/** The last course, and the last stone of each, take what is left: no slivers. Corner stones go right through. */
function addRubbleWall(
  b: FurnitureBuilder,
  [x0, x1]: Span,
  [y0, y1]: Span,
  front: number,
  depth: number,
  tintAt?: (x: number, y: number) => Triple,
): void {
  const { R } = b
  // Gives the drawn size, or everything that is left when the remainder would be smaller than
  // `least`. With 0.2 left and a draw of 0.13, 0.07 would remain, below 0.09, so the course takes
  // the whole 0.2. A draw larger than what is left gives a negative remainder and is cut the same
  // way, so no stone overruns the wall.
  const upTo = (left: number, size: number, least: number) => (left - size < least ? left : size)
  // The mortar core sits 0.025 behind the nominal front and slightly inside the ends, so it shows
  // only in the joints between the stones.
  b.box(x1 - x0 - 0.01, y1 - y0, depth - 0.03, (x0 + x1) / 2, y0, front + 0.01 + depth / 2, mortarMaterial())
  // The last course ends at y1 apart from rounding. The 0.04 margin keeps such a rounding
  // remainder from starting one more, paper-thin course; the loop over x does the same for the
  // stones.
  for (let y = y0, h = 0; y < y1 - 0.04; y += h) {
    h = upTo(y1 - y, 0.12 + 0.13 * R(), 0.09)
    for (let x = x0, w = 0; x < x1 - 0.04; x += w) {
      w = upTo(x1 - x, 0.14 + 0.2 * R(), 0.1)
      // x still equals x0 exactly on the first stone, while the right end is a sum of widths and
      // needs a tolerance. Stones between the two are only facing, 0.13 to 0.18 deep.
      const d = x === x0 || x + w > x1 - 1e-6 ? depth : 0.13 + 0.05 * R()
      // Taking 0.024 off the width and height leaves the joints, half on each side. The random
      // shift in z lets a stone stand up to 0.014 proud of the front.
      addStoneBlock(
        b,
        [w - 0.024, h - 0.024, d],
        [x + w / 2, y + 0.012, front + d / 2 - 0.014 * R()],
        rubbleStoneMaterial(),
        {
          r: 0.03,
          j: 0.022,
          s: 0.7,
          tint: tintAt?.(x + w / 2, y + h / 2),
        },
      )
    }
  }
}

/**
 * Darkening fades with distance from the top of the opening and is gone at |x| = 0.9 or 0.7 above
 * or below y = 1. A stone centred on (0.62, 0.85) gets 1 - 0.55 * 0.31 * 0.79, about 0.87.
 */
function nearOpening(x: number, y: number): Triple {
  return smoked(1 - 0.55 * saturate(1 - Math.abs(x) / 0.9) * saturate(1 - Math.abs(y - 1) / 0.7))
}

function hearth(b: FurnitureBuilder): void {
  addStoneBlock(b, [1.36, 0.06, 0.62], [-0.68, 0, -0.62], limestoneMaterial(), { r: 0.015, j: 0.02, t: 0.7 })
  addStoneBlock(b, [1.3, 0.06, 0.6], [0.68, 0, -0.6], limestoneMaterial(), { r: 0.015, j: 0.02, t: 0.66 })
  b.box(1.1, 0.045, 0.6, 0, 0, 0, burntHearthMaterial(), { dark: 0.6 })
  // Lies 0.0015 above the slabs' top at 0.06, so the two surfaces do not flicker against each
  // other.
  addFloorDecal(b, 1.9, 0.62, [0, 0.0615, -0.6], scorch('sole'))
}

function lintel(b: FurnitureBuilder): void {
  b.box(1.34, 0.014, 0.08, 0, 0.946, -0.32, M.iron())
  for (let k = 0; k < 7; k++) b.add(ball(0.008, [-0.6 + 0.2 * k, 0.954, -0.362], 5, 3), M.iron())
  // The beam's front face is at -0.04 - 0.68 / 2 = -0.38. The carved panel at -0.382 and the soot
  // at -0.386 are each set a little nearer the room; keep that order when moving the beam, or one
  // will hide or flicker through another.
  addChamferedBox(b, [2.5, 0.32, 0.68], 0.025, [0, 0.96, -0.04], O())
  b.add(pane(2.42, 0.26, [0, 1.12, -0.382]), carvedBeamMaterial())
  for (const y of [0.985, 1.255]) b.add(drum(0.014, 2.44, 6, [0, y, -0.384], RIGHT), O())
  for (const s of SIDES) {
    b.add(drum(0.09, 0.02, 10, [1.255 * s, 1.12, -0.04], RIGHT), O())
    b.add(ball(0.03, [1.265 * s, 1.12, -0.04], 6, 4), O())
  }
  addWallDecal(b, 1.3, 0.4, [0, 0.95, -0.386], soot('poutre'))
  b.box(1.08, 0.006, 0.4, 0, 0.956, -0.05, M.black())
}

function shelf(b: FurnitureBuilder): void {
  const bracket = new Shape()
    .moveTo(0, 0)
    .lineTo(0.03, 0)
    .quadraticCurveTo(0.03, 0.08, 0.13, 0.12)
    .lineTo(0.13, 0.16)
    .lineTo(0, 0.16)
  // The quarter turn sends the outline's x towards the room and the plate's thickness along x,
  // hence the 0.045 that centres its 0.09. From 1.26 the bracket's 0.16 reaches the shelf's
  // underside at 1.42.
  for (const s of SIDES)
    b.add(
      chamferedPlate(bracket, 0.09, 0.005, 4)
        .rotateY(QUARTER)
        .translate(0.95 * s - 0.045, 1.26, -0.28),
      O(),
    )
  addChamferedBox(b, [2.6, 0.1, 0.62], 0.02, [0, 1.42, -0.02], O())
}

function breast(b: FurnitureBuilder): void {
  addRubbleWall(b, [-0.95, 0.95], [SHELF, 2.72], -0.2, 0.5)
  addStoneBlock(b, [2.02, 0.09, 0.56], [0, 2.72, 0.03], limestoneMaterial(), { r: 0.02, j: 0.008, t: 0.8 })
  // The wall's front is at -0.2 and its stones are shifted forward by up to 0.014, so the decal is
  // hung at -0.218 to stay in front of them.
  addWallDecal(b, 1.1, 0.6, [0, SHELF, -0.218], soot('trumeau', 0.35))
}

function trophy(b: FurnitureBuilder): void {
  const rim = pierced(shieldOutline(0.18, 0.23, -0.25, 0.065), shieldOutline(0.15, 0.2, -0.21, 0.05))
  b.add(extrudeToRoom(shieldOutline(0.17, 0.22, -0.24, 0.06), 0.03, 0.01).translate(0, 2.02, -0.222), O(), {
    y1: 3,
  })
  b.add(extrudeToRoom(rim, 0.01, 0.006).translate(0, 2.02, -0.27), O(), { y1: 3, tint: [0.75, 0.72, 0.7] })
  b.add(drum(0.012, 0.03, 6, [0, 2.04, -0.285], BACK), M.iron(), { y1: 3 })
  // translate() changes a geometry in place, so the clone leaves the one returned by
  // stagSkullGeometry where it was. The material takes its colours from the vertices, which the
  // geometry therefore has to carry.
  b.parts.push({
    geo: stagSkullGeometry().clone().translate(0, 1.78, -0.274),
    mat: finalMaterial(
      'final:meuble:crâne-de-cerf',
      () => new MeshStandardMaterial({ vertexColors: true, roughness: 0.62 }),
    ),
  })
}

function firebox(b: FurnitureBuilder): void {
  addSplayedCheeks(b, 0.04, 0.95, 0.505, 0.12, 0.57)
  b.box(0.86, 0.95, 0.04, 0, 0, 0.27, burntHearthMaterial(), { dark: 0.5 })
  // The 0.045 used for the fireback, the ashes and the fire dogs is the thickness of the burnt
  // sole laid in hearth().
  addFireback(b, 0.7, 0.62, [0, 0.045, 0.24])
  addAshBed(b, 0.9, 0.46, [0, 0.045, 0.03], 0.06)
  for (const s of SIDES) addFireDog(b, [0.3 * s, 0.045, -0.24], 0.36, 0.44, M.iron())
  addLog(b, [-0.45, 0.26, -0.1], [0.44, 0.27, -0.06], 0.065)
  addLog(b, [-0.42, 0.27, 0.08], [0.46, 0.26, 0.1], 0.07)
  // The third log rests higher, at z near 0, over the gap between the two below it.
  addLog(b, [-0.2, 0.37, 0], [0.3, 0.38, -0.02], 0.05)
}

function huntingHorn(b: FurnitureBuilder): void {
  // Nine points 0.75 radians apart make 6 radians, just short of a full turn, while the radius
  // shrinks from 0.11 to 0.078. The 0.6 flattens the loop in depth.
  const coil = new CatmullRomCurve3(
    times(9, k => {
      const r = 0.11 - 0.004 * k
      return vec([-0.55 + r * Math.cos(0.75 * k), 1.55 + 0.001 * k, -0.27 + 0.6 * r * Math.sin(0.75 * k)])
    }),
  )
  const end = coil.getPoint(1)
  b.add(new TubeGeometry(coil, 30, 0.009, 5), M.brass())
  // The bell starts where the tube ends and follows its last tangent for 0.12, so it stays in line
  // if the coil's points change.
  b.add(
    stretchBetween(
      new CylinderGeometry(0.06, 0.012, 1, 10, 1, true),
      end,
      toward(end, coil.getTangent(1), 0.12),
    ),
    bellBrass(),
  )
}

function rubbleTexture(): Texture {
  return makeTexture('cheminée:moellons', 64, () => {
    const [tone, grain, ochre] = [fbm(7371, 4, 4), fbm(7372, 16, 3), fbm(7373, 8, 2)]
    return (u, v) => {
      // With both noises at 0.5 the mix is 0.45 + 0.15 - 0.1 = 0.5. The same grain decides below
      // where it passes 0.74 and darkens the stone into pits.
      let c = lerpRgb([84, 78, 68], [148, 136, 116], 0.9 * tone(u, v) + 0.3 * grain(u, v) - 0.1)
      c = lerpRgb(c, [128, 108, 80], 2.5 * (ochre(u, v) - 0.64))
      return grain(u, v) > 0.74 ? lerpRgb(c, [46, 42, 38], 0.5) : c
    }
  })
}
