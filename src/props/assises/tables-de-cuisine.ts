// The two pine tables of the kitchen, with a meal half made on them.

import {
  type BufferGeometry,
  CylinderGeometry,
  type Group,
  IcosahedronGeometry,
  Path,
  Shape,
  ShapeGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector2,
} from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import { displaceVertices } from '../final'
import { finishFurniture, furnitureLathe as lathe, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { addCutlery } from './couvert'
import {
  alignToSegment,
  board,
  filletBoxGeometry,
  flatDisc,
  hasVertices,
  layFlat,
  planarUv,
  splitFaces,
} from './formes'
import {
  addSeatingPart as add,
  addFilletBox,
  addRod,
  addTableFrame,
  frameAt,
  inFrame,
  type SeatingBuilder,
} from './kit'
import {
  clearGlassMaterial,
  tintedFoodMaterial as food,
  hamSliceMaterial,
  reflecting,
  smoothBoneMaterial,
  smoothStuff,
  wineMaterial,
} from './matieres'
import { addBreadLoaf, addCrumbs, sliceOf } from './mets'
import { porkRindTexture } from './textures'

const { cos, max, PI, sin } = Math

/**
 * Height of the working surface for both tables. Several heights below, such as 0.781, 0.796,
 * 0.804 and 0.815, are written out as this value plus an offset, so a change here must be carried
 * into each of them.
 */
const TOP = 0.78

// biome-ignore format: profiles
const PROFILES = {
  bowl: [
    [0.05, 0], [0.055, 0.004], [0.1, 0.03], [0.118, 0.07], [0.12, 0.075], [0.112, 0.075], [0.093, 0.032],
    [0.05, 0.012], [0, 0.012],
  ],
  tumbler: [[0.03, 0], [0.031, 0.002], [0.034, 0.1], [0.031, 0.1], [0.028, 0.006], [0, 0.006]],
  wine: [[0, 0.006], [0.029, 0.006], [0.031, 0.054], [0, 0.054]],
  jug: [[0.05, 0], [0.065, 0.06], [0.06, 0.13], [0.045, 0.17], [0.05, 0.19], [0.046, 0.19], [0.04, 0.17], [0, 0.17]],
  carrot: [[0, 0], [0.016, 0.005], [0.014, 0.05], [0.007, 0.12], [0, 0.14]],
  onion: [[0, 0], [0.03, 0.01], [0.036, 0.035], [0.02, 0.06], [0.004, 0.075], [0, 0.078]],
  garlic: [[0, 0], [0.018, 0.006], [0.02, 0.018], [0.008, 0.032], [0, 0.04]],
} as const

const stoneware = () => smoothStuff('grès', { color: '#7a5a3a', roughness: 0.25, ...reflecting(0.6) })
const carrot = () => food('carotte', '#c86a1a', 0.5)
const onion = () => food('oignon', '#b8905a', 0.4)
const potato = () => food('patate', '#a88a5a', 0.7)

/**
 * The bowls and the roots draw from the shared b.R(). An added, removed or reordered call that
 * draws from it therefore changes the tints, turns and places of what is built after it.
 */
export function buildKitchenTable(b: SeatingBuilder): Group {
  addTableFrame(b, 2, 0.9, TOP, M.pine(), 0.04)
  // The board is 0.035 thick, so its upper face lies at 0.78 + 0.035 = 0.815. That is the height
  // given to the ham, and the blood disc at 0.816 clears it by 0.001 so the two faces don't
  // flicker.
  addFilletBox(b, 0.5, 0.035, 0.36, -0.45, TOP, 0.08, M.oak(), { r: 0.01, dark: 0.75 })
  add(b, flatDisc(0.1, 10).scale(1.5, 1, 1).translate(-0.5, 0.816, 0.1), M.blood(), { dark: 0.9 })
  addHamJoint(b, -0.45, 0.815, 0.08, 0.3)
  addCleaver(b, 0, TOP, 0.14, 0.35)
  // Raised 0.001 above the wood, since a flat shape at exactly TOP would share its plane with the
  // table and flicker.
  add(b, splash().translate(-0.3, 0.781, 0.3), M.blood(), { dark: 0.9 })
  addBreadLoaf(b, -0.02, TOP, -0.26, -0.2, 1)
  addCutlery(b, 'couteau', 0.12, TOP, -0.32, 1.9)
  addCrumbs(b, -0.02, TOP, -0.22, 26, 0.2, 0.12)
  addCrumbs(b, 0.3, TOP, 0, 12, 0.3, 0.3)
  addStewBowl(b, 0.3, TOP, -0.2, 'ragoût')
  addStewBowl(b, 0.6, TOP, -0.06, 'légumes')
  addStewBowl(b, 0.36, TOP, 0.2, 'vide')
  addDrinks(b)
  addRoots(b)
  return finishFurniture(b, 'table de cuisine', { box: [2, 0.9], top: TOP })
}

export function buildSmallKitchenTable(b: SeatingBuilder): Group {
  addTableFrame(b, 1.2, 0.75, TOP, M.pine(), 0.035)
  addBreadLoaf(b, -0.28, TOP, -0.1, 0.4, 1)
  addCutlery(b, 'couteau', -0.08, TOP, -0.2, 1.7)
  addCrumbs(b, -0.25, TOP, -0.08, 18, 0.16, 0.1)
  addStewBowl(b, 0.18, TOP, 0.12, 'ragoût')
  addStewBowl(b, 0.4, TOP, -0.14, 'vide')
  add(b, lathe(PROFILES.jug, 12).translate(0.45, TOP, 0.2), stoneware(), { smooth: 0.9 })
  for (const i of [0, 1]) addOnion(b, -0.45 + 0.08 * i, 0.24 - 0.04 * i)
  return finishFurniture(b, 'petite table de cuisine', { box: [1.2, 0.75], top: TOP })
}

function splash(): BufferGeometry {
  // Twelve points round a wavy ring. The wave factor stays between 0.3 and 1.1, so the radius
  // never reaches zero and the outline can't cross itself. At t = 0 it is 0.7 + 0.25 + 0.1 = 1.05,
  // which puts the first point at x = 1.4 * 0.14 * 1.05, about 0.206.
  const outline = Array.from({ length: 12 }, (_, i) => {
    const t = (TAU * i) / 12
    return new Vector2(1.4 * cos(t), sin(t)).multiplyScalar(
      0.14 * (0.7 + 0.3 * sin(3 * t + 1) + 0.1 * cos(5 * t)),
    )
  })
  return layFlat(new ShapeGeometry(new Shape(outline)))
}

/** The shank points to +x; three slices lie before the cut. */
function addHamJoint(b: SeatingBuilder, x: number, y: number, z: number, turn: number): void {
  // Shapes a unit sphere into the joint, with p still in -1..1 when it is read. The girth is full
  // up to the middle and falls to 0.55 at the shank. Any vertex with p.x below about -0.733 is
  // held at x = -0.11, which makes the flat cut. The lower half is squashed to 0.3, so the
  // underside ends near -0.0055, just sunk into the board.
  const joint = displaceVertices(new SphereGeometry(1, 14, 9), p => {
    const girth = 1 - 0.45 * max(0, p.x)
    p.set(max(-0.11, 0.15 * p.x), 0.085 * girth * p.y * (p.y < 0 ? 0.3 : 1) + 0.02, 0.095 * girth * p.z)
  })
  // A face lying wholly on the cut has its centre at -0.11 and passes the test. A face with two
  // corners there and the third forward of -0.1085 goes to the rind. The limit depends on the
  // -0.11 clamp above, so the two must move together.
  const [cut, rind] = splitFaces(joint, (_, centre) => centre.x < -0.1095)
  inFrame(b, frameAt(x, y, z, turn), () => {
    add(b, rind, smoothStuff('couenne', { map: porkRindTexture(), roughness: 0.4 }), {
      smooth: 1.1,
      dark: 0.8,
    })
    // The cut looks along x, so its texture is laid out over z and y. The check skips the part
    // when no face fell on the cut, which can happen if the sphere's divisions or the clamp
    // change.
    if (hasVertices(cut)) add(b, planarUv(cut, 'z', 'y'), hamSliceMaterial(), { dark: 0.9 })
    // The bone starts at x = 0.13, inside the meat that reaches 0.15, so no gap shows where it
    // comes out. The knob below covers its far end.
    addRod(b, [0.13, 0.03, 0], [0.2, 0.045, 0.01], 0.011, smoothBoneMaterial(), { seg: 7 })
    add(b, new SphereGeometry(0.016, 7, 5).translate(0.2, 0.046, 0.01), smoothBoneMaterial(), { smooth: 1 })
    for (let i = 0; i < 3; i++) {
      const [fat, faces] = sliceOf(0.075, 0.06, 0.006)
      // Each slice shifts, rises by 0.005 and turns by a further 0.4, which fans the pile out: the
      // first lies at x = -0.17 turned 0.5, the third at x = -0.23 turned 1.3. Fat and faces take
      // the same matrix, so they stay together.
      const place = frameAt(-0.17 - 0.03 * i, 0.005 * i, 0.03 + 0.03 * i, 0.5 + 0.4 * i)
      add(b, fat.applyMatrix4(place), food('gras', '#d8c0a0', 0.5), { dark: 0.85 })
      add(b, planarUv(faces).applyMatrix4(place), hamSliceMaterial(), { dark: 0.9 })
    }
  })
}

function addCleaver(b: SeatingBuilder, x: number, y: number, z: number, turn: number): void {
  const steel = smoothStuff('acier', {
    color: '#8a8c90',
    roughness: 0.32,
    metalness: 0.75,
    ...reflecting(1.2),
  })
  const blade = new Shape().moveTo(-0.09, 0.04).lineTo(0.09, 0.04).quadraticCurveTo(0.105, 0, 0.095, -0.045)
  blade.lineTo(-0.085, -0.045).lineTo(-0.09, 0)
  // The hanging hole has to be in the shape before board() turns the outline into a solid.
  blade.holes.push(new Path().absarc(0.07, 0.022, 0.008, 0, TAU))
  inFrame(b, frameAt(x, y, z, turn), () => {
    add(b, layFlat(board(blade, 0.003, 0, 6)).translate(0, 0.003, 0), steel, { smooth: 0.3 })
    add(b, boxAt(0.18, 0.0035, 0.008, 0.004, 0.0018, 0.041), steel, { tint: [1.25, 1.25, 1.25] })
    add(b, filletBoxGeometry(0.014, 0.014, 0.022, 0.004).translate(-0.096, 0.007, -0.024), steel)
    add(b, filletBoxGeometry(0.11, 0.02, 0.026, 0.008).translate(-0.158, 0.01, -0.024), M.oak(), {
      smooth: 0.6,
    })
    // The rivets are 0.022 long in a handle 0.02 thick, so their heads stand 0.001 proud of the
    // wood instead of sharing its surface.
    for (const rivet of [-0.188, -0.158, -0.128])
      add(b, new CylinderGeometry(0.0035, 0.0035, 0.022, 6).translate(rivet, 0.01, -0.024), M.brass())
  })
}

/**
 * Everything is built in a frame whose origin is the middle of the bowl's foot, so the makers of
 * the contents count heights from there: the inner floor is at 0.012 and the rim at 0.075. The
 * tint takes one random number whatever the contents.
 */
function addStewBowl(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  contents: 'ragoût' | 'légumes' | 'vide',
): void {
  inFrame(b, frameAt(x, y, z), () => {
    add(b, lathe(PROFILES.bowl, 14), stoneware(), {
      smooth: 0.9,
      tint: [1, 0.9 + 0.1 * b.R(), 0.85],
      dark: 0.85,
    })
    if (contents === 'ragoût') addStew(b)
    else if (contents === 'légumes') addWholeVegetables(b)
    else addDregsAndSpoon(b)
  })
}

function addStew(b: SeatingBuilder): void {
  // At height 0.055 the inner wall has a radius of about 0.103 and the outer wall about 0.111. A
  // disc of 0.104 therefore ends inside the stoneware and leaves no slit round the sauce.
  add(b, flatDisc(0.104, 14).translate(0, 0.055, 0), food('ragoût', '#4a2a12', 0.15), { dark: 0.9 })
  for (let i = 0; i < 8; i++) {
    // The distance is drawn evenly from 0 to 0.07 and not by area, so the pieces crowd towards the
    // middle and stay clear of the wall.
    const [angle, out] = [TAU * b.R(), 0.07 * b.R()]
    // Pieces 0, 3 and 6 are carrot rounds and the other five are meat; the same test picks the
    // material below.
    const piece = i % 3 ? new IcosahedronGeometry(0.013) : new CylinderGeometry(0.009, 0.009, 0.006, 6)
    piece.translate(out * cos(angle), 0.058, out * sin(angle))
    add(b, piece, i % 3 ? food('viande', '#5a2a16', 0.5) : carrot(), { smooth: 1.1 })
  }
}

function addWholeVegetables(b: SeatingBuilder): void {
  for (let i = 0; i < 6; i++) {
    // Piece 0 sits in the middle, higher up at 0.06, and the other five lie round it at 60, 120,
    // 180, 240 and 300 degrees.
    const [angle, out] = [(TAU * i) / 6, i ? 0.05 : 0]
    const lump = new IcosahedronGeometry(0.026).scale(1.1, 0.85, 1).rotateY(3 * b.R())
    lump.translate(out * cos(angle), i ? 0.04 : 0.06, out * sin(angle))
    add(b, lump, i % 2 ? potato() : onion(), { smooth: 1.2, tint: [1, 0.9 + 0.1 * b.R(), 0.9] })
  }
}

function addDregsAndSpoon(b: SeatingBuilder): void {
  // Just above the inner floor at 0.012. The disc is wider than the floor there, so its edge
  // disappears into the sloping wall.
  add(b, flatDisc(0.06, 10).translate(0, 0.0125, 0), food('fond', '#3a2412', 0.6))
  // The handle leaves the bowl at a height of about 0.081, which with its radius of 0.005 just
  // clears the rim at 0.075. A lower far end would cut through the stoneware.
  addRod(b, [-0.03, 0.015, 0], [0.13, 0.09, 0.05], 0.005, M.pine())
  add(b, new SphereGeometry(0.022, 8, 6).scale(1, 0.3, 1.3).translate(-0.035, 0.019, 0), M.pine(), {
    smooth: 1,
  })
}

function addDrinks(b: SeatingBuilder): void {
  add(b, lathe(PROFILES.tumbler, 8).translate(0.86, TOP, 0.24), clearGlassMaterial(), { smooth: 0.9 })
  // The wine shares the first tumbler's centre and starts at its inner floor, 0.006. Its radius at
  // the surface, 0.031, falls between the inner and outer walls of the glass, so no gap shows. The
  // second tumbler stays empty.
  add(b, lathe(PROFILES.wine, 8).translate(0.86, TOP, 0.24), wineMaterial(), { smooth: 0.9 })
  add(b, lathe(PROFILES.tumbler, 8).translate(0.95, TOP, 0.06), clearGlassMaterial(), { smooth: 0.9 })
  add(b, lathe(PROFILES.jug, 12).translate(0.86, TOP, -0.3), stoneware(), { smooth: 0.9 })
  // An arc of PI is the upper half of a ring; the quarter turn points its bulge to +x, away from
  // the jug.
  const handle = new TorusGeometry(0.04, 0.008, 5, 8, PI).rotateZ(-PI / 2)
  add(b, handle.translate(0.92, 0.89, -0.3), stoneware(), { smooth: 1 })
}

function addRoots(b: SeatingBuilder): void {
  for (let i = 0; i < 3; i++) {
    // The height is TOP plus 0.016, the carrot's greatest radius, so the root rests on the wood.
    // This point is the crown: the root runs from it towards +x, and the three leaves below fan
    // out from it towards -x.
    const [x, y, z] = [-0.78 + 0.04 * i, 0.796, -0.3 + 0.05 * i]
    const root = alignToSegment(lathe(PROFILES.carrot, 7), [x, y, z], [x + 0.13, y - 0.004, z + 0.04])
    add(b, root, carrot(), { smooth: 1.1 })
    for (let j = 0; j < 3; j++)
      addRod(
        b,
        [x, y, z],
        [x - 0.06, y + 0.02 + 0.01 * j, z + 0.02 * (j - 1)],
        0.003,
        food('fane', '#3a5a1a', 0.8),
      )
  }
  for (const i of [0, 1]) addOnion(b, -0.82 + 0.08 * i, 0.3 - 0.05 * i)
  add(b, lathe(PROFILES.garlic, 8).translate(-0.7, TOP, 0.36), food('ail', '#e0d6c4', 0.6), { smooth: 1.1 })
  for (let i = 0; i < 3; i++) {
    // Squashed to 0.8, a lump reaches at most 0.024 from its centre, hence the height of 0.804
    // below. The turn about y comes after the squash and leaves that height alone.
    const lump = new IcosahedronGeometry(0.03).scale(1.3, 0.8, 1).rotateY(3 * b.R())
    add(b, lump.translate(-0.9 + 0.07 * i, 0.804, 0.15 + 0.06 * (b.R() - 0.5)), potato(), { smooth: 1.2 })
  }
}

function addOnion(b: SeatingBuilder, x: number, z: number): void {
  add(b, lathe(PROFILES.onion, 9).translate(x, TOP, z), onion(), { smooth: 1.1 })
}
