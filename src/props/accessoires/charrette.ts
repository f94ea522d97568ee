// An abandoned farm cart with one wheel gone to pieces: on its shafts, or thrown on its side as a barricade.

import {
  Box3,
  BoxGeometry,
  type BufferAttribute,
  type BufferGeometry,
  CylinderGeometry,
  type Group,
  TorusGeometry,
} from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import { Assembly, boardBetween, pin, QUARTER, revolveProfile, SIDES, taperBetween } from './formes'
import { accColor, rustedIron, weatheredPlank } from './matieres'

const LENGTH = 2.6
/**
 * Heights of the planks' middles. They are 0.155 apart and 0.13 high, which leaves gaps of 2.5 cm.
 */
const SIDE_PLANKS = [0.85, 1.005, 1.16]
/**
 * Middle of a hub; x changes sign with the side. The tyre reaches 0.593 from it, so at this height
 * the wheels sink about 1 cm into the ground.
 */
const WHEEL = { x: 0.9, y: 0.58, z: 0.2 }
// biome-ignore format: (radius, place along the axle)
const HUB = [[0, -0.13], [0.05, -0.13], [0.1, -0.1], [0.11, -0.04], [0.11, 0.04], [0.1, 0.1], [0.05, 0.13], [0, 0.13]] as const

const frameWood = () => weatheredPlank(3)
const wheelWood = () => weatheredPlank(4)

export function buildCart(overturned: boolean): Group {
  // A fixed seed for each pose, so a cart looks the same at each build. Another draw in the middle
  // would change all that come after it.
  const random = rng(overturned ? 211 : 207)
  const cart = cartBody(random, !overturned)
  if (overturned) {
    overturn(cart, random)
    return cart.finish('charrette renversée', { box: [2.2, 3.2] })
  }
  cart.add(boxAt(0.5, 0.04, 0.2).rotateY(0.6).translate(0.95, 0.02, 1.3), weatheredPlank(1))
  cart.add(
    new CylinderGeometry(0.018, 0.022, 0.22, 5).rotateZ(QUARTER).rotateY(0.9).translate(1.15, 0.02, 0),
    wheelWood(),
  )
  // The straw lies just on the floor, whose boards end at 0.75 + 0.0225, so 0.7725.
  for (let i = 0; i < 18; i++) {
    const wisp = boxAt(uniform(random, 0.18, 0.3), 0.006, 0.006).rotateY(6 * random())
    wisp.translate(uniform(random, -0.65, 0.65), uniform(random, 0.775, 0.785), uniform(random, -1.1, 1.1))
    cart.add(wisp, accColor('paille', '#a08850', { roughness: 1 }))
  }
  return cart.finish('charrette', { r: 1.3, wheels: { front: -1.2, rear: 1.2, track: 2 * WHEEL.x } })
}

/** On its right side, in the middle of its obstacle, with planks leaning at its front. */
function overturn(cart: Assembly, random: Generator): void {
  const bounds = new Box3()
  for (const { geo } of cart.parts) {
    // Nearly a quarter turn clockwise, seen from +z: what was at +x, the side of the broken wheel,
    // comes to lie below. The 0.08 keeps the cart from lying quite square.
    geo.rotateZ(0.08 - QUARTER)
    bounds.union(new Box3().setFromBufferAttribute(geo.attributes.position as BufferAttribute))
  }
  // A second loop, because the middle is known only after all the parts have been turned and
  // measured.
  for (const { geo } of cart.parts) geo.translate(-(bounds.min.x + bounds.max.x) / 2, 0.8, 0)
  // Added after the turn and the shift, so these planks keep the place given here. They lean at
  // most 0.45 radians to either side.
  for (let k = 0; k < 4; k++) {
    const plank = boxAt(0.2, uniform(random, 2.2, 2.8), 0.05).rotateZ((random() - 0.5) * 0.9)
    cart.add(plank.translate(-0.3 + 0.35 * k, 1, -1.4 - 0.2 * random()), weatheredPlank(k % 3), { y1: 2.4 })
  }
}

/**
 * Builds the cart standing, for both poses; `upright` changes only the shafts. Planking and wheels
 * draw from the same generator, so their order decides how both look.
 */
function cartBody(random: Generator, upright: boolean): Assembly {
  const cart = new Assembly(740)
  planking(cart, random)
  frame(cart)
  stakes(cart)
  shafts(cart, upright)
  cart.add(boxAt(1.86, 0.08, 0.08, 0, 0.55, WHEEL.z), rustedIron())
  for (const side of SIDES) wheel(cart, random, side)
  return cart
}

function planking(cart: Assembly, random: Generator): void {
  const plank = (i: number, [length, height, width]: Triple, at: Triple, yaw = QUARTER) => {
    // Four segments along the board give the wave vertices to bend. It is 4 mm high, and `i`
    // shifts it so that neighbours do not match. The board lies along x until `yaw` turns it.
    const board = displaceVertices(new BoxGeometry(length, height, width, 4), v =>
      v.setY(v.y + 0.004 * Math.sin(2.1 * v.x + i)),
    )
    const tint: Triple = [
      uniform(random, 0.85, 1.15),
      uniform(random, 0.85, 1.1),
      uniform(random, 0.82, 1.06),
    ]
    cart.add(board.rotateY(yaw).translate(...at), weatheredPlank(i % 3), {
      seed: 700 + i,
      uv: [0.7 * length, 1],
      dark: 0.6,
      tint,
    })
  }
  for (let i = 0; i < 6; i++) {
    // The fifth floor board is 2.1 long and moved back by 0.25: it runs from -0.8 to 1.3 and
    // leaves a hole of half a metre at the shafts' end.
    const short = i === 4
    plank(
      i,
      [short ? 2.1 : LENGTH, 0.045, uniform(random, 0.22, 0.26)],
      [-0.66 + 0.264 * i, 0.75, short ? 0.25 : 0],
    )
  }
  for (const side of SIDES) {
    for (const [row, y] of SIDE_PLANKS.entries()) {
      // The top plank on the right runs from -1.3 to 0.9, so its last 0.4 m is missing. It keeps
      // its index, and with it its seed and wood.
      const broken = side > 0 && row === 2
      plank(13 + 3 * side + row, [broken ? 2.2 : LENGTH, 0.13, 0.04], [side * 0.76, y, broken ? -0.2 : 0])
    }
  }
  for (const end of SIDES) {
    for (const [row, y] of SIDE_PLANKS.entries())
      plank(20 + end + row, [1.48, 0.13, 0.04], [0, y, (end * LENGTH) / 2], 0)
  }
}

function frame(cart: Assembly): void {
  // The beams end at 0.725, right under the floor boards, whose underside is at 0.7275.
  for (const side of SIDES) cart.add(boxAt(0.1, 0.12, 2.7, side * 0.46, 0.665), frameWood(), { uv: [1, 3] })
  for (const z of [-1.15, -0.4, 0.4, 1.15]) cart.add(boxAt(1.5, 0.07, 0.09, 0, 0.64, z), frameWood())
}

function stakes(cart: Assembly): void {
  for (const side of SIDES) {
    for (const z of [-1.2, -0.4, 0.4, 1.2]) {
      cart.add(boxAt(0.07, 0.72, 0.07, side * 0.81, 0.98, z), frameWood(), { uv: [1, 2] })
      const bolts = [0.88, 1.18].map(y => pin('x', 0.012, 0.03, side * 0.85, y, z))
      cart.addAll(rustedIron(), {}, boxAt(0.1, 0.06, 0.1, side * 0.81, 0.72, z), ...bolts)
    }
    // Two strips at each corner, one on the side and one on the end, make an angle iron.
    for (const end of SIDES) {
      cart.add(boxAt(0.012, 0.42, 0.05, side * 0.785, 1.05, end * 1.31), rustedIron())
      cart.add(boxAt(0.05, 0.42, 0.012, side * 0.75, 1.05, end * 1.325), rustedIron())
    }
  }
}

/** Upright, their ends rest on the ground. */
function shafts(cart: Assembly, upright: boolean): void {
  // Height and depth of the tips, then the height of the crossbar. The bar has to meet the shafts
  // at z = -2: upright they are at 0.66 - 0.56 / 2.15, about 0.40, there. Move the tips and `bar`
  // must follow.
  const [y, z, bar] = upright ? [0.1, -3.15, 0.41] : [0.7, -3.2, 0.71]
  for (const side of SIDES) {
    const x = side * 0.34
    cart.add(boardBetween([side * 0.4, 0.66, -1], [x, y, z], 0.075, 0.08), frameWood(), { uv: [3, 1] })
    cart.add(taperBetween([x, y, z], [x, y, z - 0.08], 0.03, 0.02), rustedIron())
  }
  cart.add(boardBetween([-0.38, bar, -2], [0.38, bar, -2], 0.07, 0.07), frameWood())
}

/** The right one has a short spoke, a piece missing from its rim, and a burst tyre. */
function wheel(cart: Assembly, random: Generator, side: number): void {
  const broken = side > 0
  // One roll for the whole wheel, so its damage keeps together while the two wheels stand
  // differently.
  const roll = TAU * random()
  // Pieces are built around the origin with the axle along x; they roll first and move out after,
  // or they would swing around the cart's origin.
  const mounted = (piece: BufferGeometry) => piece.rotateX(roll).translate(side * WHEEL.x, WHEEL.y, WHEEL.z)
  // A torus lies flat in x and y, so `start` is turned there before the quarter turn puts its axis
  // on the axle.
  const arc = (radius: number, tube: number, [sides, segments]: number[], length: number, start: number) =>
    new TorusGeometry(radius, tube, sides, segments, length).rotateZ(start).rotateY(QUARTER)

  cart.add(mounted(revolveProfile(HUB, 10).rotateZ(QUARTER)), frameWood())
  cart.add(mounted(arc(0.11, 0.012, [3, 10], TAU, 0).translate(side * 0.06, 0, 0)), rustedIron())
  for (let k = 0; k < 12; k++) {
    // A whole spoke ends at 0.52, the middle of the rim; the short one stops at 0.3.
    const length = broken && k === 3 ? 0.2 : 0.42
    cart.add(
      mounted(taperBetween([0, 0.1, 0], [0, 0.1 + length, 0], 0.024, 0.018, 5).rotateX((TAU * k) / 12)),
      wheelWood(),
    )
  }
  for (let k = 0; k < 6; k++) {
    // Each sixth leaves a joint of 0.04 radians, 2 cm at this radius. The second piece on the
    // broken wheel leaves 0.35, about 18 cm.
    const felloe = arc(0.52, 0.045, [4, 5], TAU / 6 - (broken && k === 1 ? 0.35 : 0.04), (TAU * k) / 6 + 0.02)
    const shade = uniform(random, 0.9, 1.1)
    cart.add(mounted(felloe), wheelWood(), { tint: [shade, shade, shade] })
  }
  // The burst tyre is open for 0.4 radians, about 23 cm, in another place than the gap in the rim.
  cart.add(mounted(arc(0.575, 0.018, [3, 24], broken ? TAU - 0.4 : TAU, broken ? 0.95 : 0)), rustedIron())
}
