// What stands on the marble fireplace: a clock between candlesticks and vases, before a gilt mirror.

import { Shape, ShapeGeometry, TorusGeometry } from 'three'
import { outline, type Profile } from '../../../shared/shapes'
import { addCandle, type FurnitureBuilder, furnitureLathe, FURNITURE_MATERIALS as M } from '../../meubles/kit'
import { BACK, ball, disc, hoop, SIDES } from '../../meubles/solides'
import {
  addChamferedBox,
  addTurned,
  chamferedPlate,
  clockHand,
  extrudeToRoom,
  pierced,
  planarUv,
  STOPPED_AT,
} from '../kit'
import { coloured } from '../matieres'
import { foxedGlassMaterial, blackMarbleMaterial as K, mantelDialMaterial } from './fonte-matieres'

/**
 * Sets the ornaments on the marble shelf and hangs the mirror behind them. SHELF repeats the
 * height of the board's top, 1.43 + 0.07, and several pieces use literal heights derived from it,
 * so a change here must be carried through to them. Smaller z is nearer the room, so the clock's
 * face, ring and hands step forward by a few millimetres, and the mirror stands well behind at
 * positive z.
 */
const SHELF = 1.5
const HIGH = { y1: 3 }
// biome-ignore format: profiles
const PROFILES = {
  pediment: [[-0.19, 0], [0.19, 0], [0, 0.07]],
  candlestick: [[0.05, 0], [0.012, 0.03], [0.012, 0.22], [0.035, 0.24]],
  vase: [[0.05, 0], [0.055, 0.02], [0.03, 0.05], [0.07, 0.14], [0.06, 0.22], [0.03, 0.26], [0.04, 0.3]],
  crest: [[0.001, 0], [0.06, 0.02], [0.08, 0.06], [0.05, 0.1], [0.02, 0.14], [0.001, 0.16]],
} satisfies Record<string, Profile>

const redMarble = coloured('marbre-rouge', '#6a2a22', 0.2)

export function mantelGarniture(b: FurnitureBuilder): void {
  mantelClock(b)
  for (const s of SIDES) {
    addTurned(b, PROFILES.candlestick, 10, [0.75 * s, SHELF, -0.12], M.brass())
    // 1.74 is SHELF plus the candlestick's 0.24. The one on the +x side is lit, the other not.
    addCandle(b, 0.75 * s, 1.74, -0.12, 0.15, 0.015, s > 0)
    addTurned(b, PROFILES.vase, 10, [s, SHELF, -0.05], M.china())
  }
}

export function overmantelMirror(b: FurnitureBuilder): void {
  // The difference between the two arches is the frame's width: 0.1 at the sides, 0.08 at the
  // foot, 0.09 at the crown.
  const [frame, glass] = [arched(0.66, 0, 0.78, 1.02, 1.08), arched(0.56, 0.08, 0.76, 0.95, 0.99)]
  b.add(extrudeToRoom(pierced(frame, glass), 0.035, 0.015, null, 10).translate(0, 1.58, 0.33), M.gold(), HIGH)
  // The rectangle is the glass's bounds, 1.12 wide and from 0.08 up to 0.99, so the picture spans
  // it once.
  const pane = planarUv(new ShapeGeometry(glass, 10), [-0.56, 0.08, 1.12, 0.91])
  // A flat shape faces +z; the half turn makes it face the room.
  b.add(pane.rotateY(Math.PI).translate(0, 1.58, 0.32), foxedGlassMaterial(), HIGH)
  // The last of 37 points repeats the first and is dropped. Shrinking the outline brings the beads
  // onto the frame: 0.66 becomes 0.62, between the glass at 0.56 and the outer edge.
  for (const { x, y } of frame.getSpacedPoints(36).slice(0, 36))
    b.add(ball(0.014, [0.94 * x, 1.592 + 0.97 * y, 0.26], 5, 3, [1, 1, 0.6]), M.gold(), HIGH)
  b.add(furnitureLathe(PROFILES.crest, 8).scale(1.4, 1, 0.3).translate(0, 2.62, 0.29), M.gold(), HIGH)
  for (const s of SIDES) {
    const scroll = new TorusGeometry(0.05, 0.012, 4, 10, 1.5 * Math.PI).rotateZ(s > 0 ? -0.6 : Math.PI + 0.6)
    b.add(scroll.translate(0.13 * s, 2.63, 0.29), M.gold(), HIGH)
  }
}

function arched(half: number, foot: number, spring: number, shoulder: number, crown: number): Shape {
  // Two curves meet at the crown. As the shoulder is lower than the crown, they meet in a slight
  // point rather than a smooth round.
  return new Shape()
    .moveTo(-half, foot)
    .lineTo(half, foot)
    .lineTo(half, spring)
    .quadraticCurveTo(half, shoulder, 0, crown)
    .quadraticCurveTo(-half, shoulder, -half, spring)
    .closePath()
}

function mantelClock(b: FurnitureBuilder): void {
  addChamferedBox(b, [0.42, 0.04, 0.17], 0.008, [0, SHELF, -0.1], K())
  for (const s of SIDES)
    for (const t of SIDES) b.add(ball(0.012, [0.18 * s, 1.496, -0.1 + 0.04 * t], 6, 4), M.gold())
  addChamferedBox(b, [0.32, 0.25, 0.14], 0.01, [0, 1.54, -0.1], K())
  for (const s of SIDES) {
    b.cyl(0.016, 0.016, 0.21, 8, 0.145 * s, 1.56, -0.175, redMarble())
    for (const y of [1.54, 1.77]) b.cyl(0.022, 0.022, 0.02, 8, 0.145 * s, y, -0.175, M.gold())
  }
  b.add(chamferedPlate(outline(PROFILES.pediment), 0.15, 0).translate(0, 1.79, -0.175), K())
  b.box(0.36, 0.02, 0.16, 0, 1.79, -0.1, K())
  b.add(disc(0.07, 16, [0, 1.66, -0.172]), mantelDialMaterial())
  b.add(hoop(0.074, 0.008, 4, 16, [0, 1.66, -0.173], BACK), M.gold())
  for (const [turns, length, w] of [
    [STOPPED_AT.hour, 0.55, 0.075],
    [STOPPED_AT.minute, 0.85, 0.05],
  ]) {
    // Outlined in fractions of 0.065, just under the dial's radius of 0.07, so the minute hand is
    // about 0.055 long and the hour hand 0.036.
    const hand = [
      [-w, 0],
      [w, 0],
      [0.02, length],
      [-0.02, length],
    ].map(([x, y]) => [0.065 * x, 0.065 * y] as const)
    b.add(clockHand(hand, turns, [0, 1.66, -0.176]), M.black())
  }
}
