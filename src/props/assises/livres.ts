// Books, closed, piled and open, and the inkwell with its quill. Each rests on (x, y, z).

import {
  Box3,
  type BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  PlaneGeometry,
  Shape,
  ShapeGeometry,
  Vector3,
} from 'three'
import { boxAt } from '../../shared/shapes'
import { displaceVertices } from '../final'
import { type LatheProfile, furnitureLathe as lathe, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { alignToSegment, layFlat, planarUv, SIDES } from './formes'
import { addSeatingPart as add, addFilletBox, addRod, frameAt, inFrame, type SeatingBuilder } from './kit'
import {
  bindingLeatherMaterial,
  clearGlassMaterial,
  tintedFoodMaterial as food,
  inkMaterial,
  pageEdgeMaterial,
  twoSidedTintMaterial,
} from './matieres'
import { paperMaterial } from './papiers'

/**
 * Models books and a writing set from boards, half-round spines, page blocks and thin bent sheets.
 * Closed and open books share one cover shape; a pile is closed books stacked by the height each
 * one answers. The open book is built about the origin inside a frame, while closed books and the
 * inkwell are moved directly. Piling takes two draws from b.R() for each book, so the number of
 * books affects later draws.
 */
const { max, min, PI, sin } = Math

/** Colour, width, thickness, depth. */
export type BookSize = readonly [col: string, w: number, t: number, d: number]

/**
 * Thickness of one cover board, closed or open; the page blocks are sized and placed from it.
 */
const BOARD = 0.0035
/** The spine's raised bands, as shares of the book's depth. */
const BANDS = [-0.33, -0.12, 0.09, 0.3]
const OPEN = { w: 0.16, d: 0.23, leaves: 0.016, page: 0.148 }
// biome-ignore format: a profile
const INKWELL_COLLAR: LatheProfile = [[0.02, 0], [0.02, 0.012], [0.016, 0.012], [0.016, 0.004], [0, 0.004]]

/** From y = 0 to `t`; the corners of its fore edge, at +x, are round. */
function bookCoverGeometry(w: number, d: number, t: number, r = 0.007): BufferGeometry {
  // Drawn with the book's depth along y, which layFlat then turns to −z.
  const outline = new Shape()
    .moveTo(-w / 2, -d / 2)
    .lineTo(w / 2 - r, -d / 2)
    .absarc(w / 2 - r, r - d / 2, r, -PI / 2, 0)
    .absarc(w / 2 - r, d / 2 - r, r, 0, PI / 2)
    .lineTo(-w / 2, d / 2)
  // The bevels add 5e-4 on each face, hence the depth of t − 0.001 and the lift of 5e-4: together
  // they fill 0 to `t` exactly. The negative offset keeps the bevel from widening the outline.
  const bevel = { bevelThickness: 5e-4, bevelSize: 6e-4, bevelOffset: -6e-4, bevelSegments: 1 }
  return planarUv(
    layFlat(new ExtrudeGeometry(outline, { depth: t - 0.001, curveSegments: 3, ...bevel })).translate(
      0,
      5e-4,
      0,
    ),
  )
}

/** Answers its height. Unturned, its spine lies towards −x. */
export function addClosedBook(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  { w = 0.16, t = 0.04, d = 0.23, col = '#5a1a14', ry = 0 } = {},
): number {
  const leather = bindingLeatherMaterial(col)
  // Half a tube bulging towards −x, its axis along the depth. `swell` raises it above the leather,
  // `along` places it.
  const spine = (swell: number, length: number, along: number) =>
    new CylinderGeometry(t / 2 + swell, t / 2 + swell, length, 8, 1, true, PI, PI)
      .rotateX(PI / 2)
      .translate(-w / 2, t / 2, along)
  // A half disc closes the spine at each end; the one at −z is turned round so that it faces
  // outwards.
  const spineEnd = (s: number) =>
    new CircleGeometry(t / 2, 4, (s * PI) / 2, PI)
      .rotateY(s < 0 ? PI : 0)
      .translate(-w / 2, t / 2, (s * d) / 2)
  const bound = (geo: BufferGeometry) => ({ geo, mat: leather })
  // The page block takes what two boards leave of the thickness, so `t` must exceed 0.007. The
  // gold label sits midway between the first two bands, proud of the leather but lower than they
  // are.
  const parts = [
    ...[0, t - BOARD].map(height => bound(bookCoverGeometry(w, d, BOARD).translate(0, height, 0))),
    { geo: boxAt(w - 0.007, t - 0.007, d - 0.006, 5e-4, t / 2, 0), mat: pageEdgeMaterial() },
    ...[spine(0, d, 0), ...SIDES.map(spineEnd), ...BANDS.map(share => spine(0.0016, 0.006, share * d))].map(
      bound,
    ),
    { geo: spine(6e-4, 0.12 * d, -0.225 * d), mat: M.gold() },
  ]
  // The bands stand 1.6 mm beyond the boards above and below, so the height is measured: t = 0.04
  // answers 0.0432, and the book is raised 0.0016 to rest on them. This loop also turns the parts,
  // which must happen before they are moved.
  const bounds = new Box3()
  for (const { geo } of parts)
    bounds.union(new Box3().setFromArray(geo.rotateY(ry).attributes.position.array))
  for (const { geo, mat } of parts) add(b, geo.translate(x, y - bounds.min.y, z), mat, { dark: 0.75 })
  return bounds.max.y - bounds.min.y
}

/** Spines towards +z, each book a little off and askew by up to half of `skew`. */
export function addBookPile(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  skew: number,
  books: readonly BookSize[],
): void {
  // With y = 0.8 and a first book 0.04 thick, the second starts at 0.8432.
  let top = y
  for (const [col, w, t, d] of books)
    top += addClosedBook(b, x + 0.03 * (b.R() - 0.5), top, z, {
      col,
      w,
      t,
      d,
      ry: PI / 2 + skew * (b.R() - 0.5),
    })
}

export function addOpenBook(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  turn: number,
  { col = '#3a1a10', seed = 0 } = {},
): void {
  const [leather, shade, top] = [bindingLeatherMaterial(col), { dark: 0.8 }, BOARD + OPEN.leaves]
  inFrame(b, frameAt(x, y, z, turn), () => {
    add(b, boxAt(0.03, BOARD, OPEN.d, 0, BOARD / 2, 0), leather, shade)
    for (const s of SIDES) {
      // The boards start 6 mm from the middle and overlap the spine strip, which reaches 15 mm;
      // their lift of 0.001 keeps the faces apart. The half turn at −x points the rounded corners
      // outwards.
      const middle = s * (OPEN.w / 2 + 0.006)
      add(
        b,
        bookCoverGeometry(OPEN.w, OPEN.d, BOARD)
          .rotateY(s < 0 ? PI : 0)
          .translate(middle, 0.001, 0),
        leather,
        shade,
      )
      add(
        b,
        boxAt(OPEN.page, OPEN.leaves, 0.222, middle, top - OPEN.leaves / 2, 0),
        pageEdgeMaterial(),
        shade,
      )
      add(b, archedPage(s).translate(middle, top + 8e-4, 0), paperMaterial('page', s < 0 ? seed : seed + 1), {
        ...shade,
        two: true,
      })
    }
    const ribbon = layFlat(new PlaneGeometry(0.008, 0.09, 1, 3).translate(0, -0.045, 0))
    displaceVertices(ribbon, p => p.setY(-0.03 * max(0, p.z / 0.09 - 0.3)))
    add(b, ribbon.translate(0.01, top + 0.001, -0.105), twoSidedTintMaterial('signet', '#6a1414'), {
      ...shade,
      two: true,
    })
  })
}

/** It dips into the gutter, arches, and lies flat over its outer third. */
function archedPage(side: number): BufferGeometry {
  return displaceVertices(layFlat(new PlaneGeometry(OPEN.page, 0.22, 6, 1)).rotateY(PI), p => {
    // 0 at the gutter and 1 at the fore edge, on either side.
    const out = 0.5 + (side * p.x) / OPEN.page
    // It starts at −0.004, peaks near 0.007 at 0.31 of the width and is level from 0.625 on.
    p.y = 0.007 * sin(PI * min(1, 1.6 * out)) - 0.004 * (1 - min(1, 8 * out))
  })
}

/** Only the glass and its ink follow the turn. */
export function addInkwellAndQuill(b: SeatingBuilder, x: number, y: number, z: number, ry = 0): void {
  addFilletBox(b, 0.06, 0.042, 0.06, x, y, z, clearGlassMaterial(), { r: 0.008, seg: 2, ry, smooth: 0.7 })
  // The ink ends at y + 0.032, inside the glass, which ends at y + 0.042.
  addFilletBox(b, 0.046, 0.026, 0.046, x, y + 0.006, z, inkMaterial(), { r: 0.004, ry })
  add(b, lathe(INKWELL_COLLAR).translate(x, y + 0.04, z), M.brass(), { smooth: 0.8 })
  // Moved by its radius first, so that it swings about its rim and not its centre.
  const lid = new CylinderGeometry(0.022, 0.022, 0.004, 10).translate(0, 0, 0.022).rotateX(-1.9)
  add(b, lid.translate(x, y + 0.052, z + 0.02), M.brass(), { smooth: 0.8 })
  // The nib ends 2 mm below the top of the ink.
  addQuill(b, new Vector3(x + 0.004, y + 0.03, z - 0.004), new Vector3(x + 0.07, y + 0.235, z + 0.06))
}

function addQuill(b: SeatingBuilder, nib: Vector3, tip: Vector3): void {
  addRod(b, nib, tip, 0.0018, food('tuyau-plume', '#d8ccb0', 0.5))
  const outline = new Shape()
    .quadraticCurveTo(0.022, 0.03, 0.02, 0.1)
    .quadraticCurveTo(0.012, 0.15, 0.002, 0.165)
    .lineTo(-0.004, 0.16)
    .quadraticCurveTo(-0.012, 0.08, -0.002, 0)
  // The vane is 0.165 long, so it stops 3 mm short of the tip.
  const vane = new ShapeGeometry(outline, 4).translate(0, nib.distanceTo(tip) - 0.168, 0)
  // Both edges curl the same way, by 0.01 at x = 0.02; this must come before the vane is aligned,
  // while x still measures the distance from the shaft.
  displaceVertices(vane, p => p.setZ(0.01 * (p.x / 0.02) ** 2))
  add(b, alignToSegment(vane, nib, tip), twoSidedTintMaterial('plume', '#cfc6b6'), { two: true, dark: 0.85 })
}
