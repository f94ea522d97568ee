// The servants' bell board: twelve bells on their springs, each over the name of its room. The study has a new master.

import { type BufferGeometry, CatmullRomCurve3, type Group, type Texture, TubeGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import type { Profile } from '../../shared/shapes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { drawnTexture, type Pen } from '../meubles/plume'
import { BACK, ball, drum, pane, SIDES, times, vec } from '../meubles/solides'
import { addChamferedBox, addPanelBox, roundFront, sweepProfile } from './kit'
import { flameMahoganyMaterial as mahogany, polishedBrassMaterial, steelMaterial, textured } from './matieres'

// biome-ignore format: two rows
const BELL_ROOMS = [
  'Front Door', 'Great Hall', 'Dining Room', 'Library', 'Music Room', 'Trophy Room',
  'Conservatory', 'Chapel', 'Master Bedroom', 'Blue Bedroom', 'Study', 'Observatory',
]
/**
 * The browser takes the first of these that is installed, so the lettering can differ between
 * machines.
 */
const SCRIPT = '"Z003", "URW Chancery L", "Apple Chancery", "Segoe Script", "Brush Script MT", cursive'
// biome-ignore format: profiles
const PROFILES = {
  cornice: [[0, 0], [0.01, 0], [0.025, 0.02], [0.05, 0.04], [0.05, 0.06], [0, 0.06]],
  bell: [[0.001, 0], [0.012, 0.004], [0.022, 0.02], [0.026, 0.04], [0.036, 0.055], [0.038, 0.06], [0.032, 0.06], [0.022, 0.04], [0.017, 0.02], [0.001, 0.008]],
} satisfies Record<string, Profile>

const labels = textured('étiquettes-sonnettes', bellLabelsTexture, 0.8)

export function buildBellBoard(): Group {
  const b = furnitureBuilder(8850, 2.8)
  addPanelBox(b, [1.6, 0.7, 0.03], [0, 2, -0.015], mahogany())
  for (const y of [1.99, 2.675]) addChamferedBox(b, [1.64, 0.035, 0.03], 0.008, [0, y, -0.03], mahogany())
  for (const s of SIDES) addChamferedBox(b, [0.035, 0.7, 0.03], 0.008, [0.8 * s, 2, -0.03], mahogany())
  b.add(sweepProfile(PROFILES.cornice, roundFront(0.83, -0.045, 0), 2.71, 0.4), mahogany())
  // Six to a row, the upper row first. The board faces negative z, so x falls as k rises and the
  // names read from left to right: k 7, the Chapel, hangs at x 0.39 in the lower row. A thirteenth
  // room would land on top of the seventh.
  for (let k = 0; k < BELL_ROOMS.length; k++) bell(b, k, 0.65 - 0.26 * (k % 6), k < 6 ? 2.47 : 2.16)
  return finishFurniture(b, 'tableau des sonnettes', { wall: true })
}

function bell(b: FurnitureBuilder, k: number, x: number, y: number): void {
  addChamferedBox(b, [0.04, 0.05, 0.006], 0.004, [x, y + 0.08, -0.033], M.brass())
  b.add(drum(0.006, 0.02, 6, [x, y + 0.105, -0.045], BACK), M.brass())
  // The upper bells have a wire that goes up to the cornice.
  if (k < 6) b.beam([x + 0.012, y + 0.13, -0.036], [x + 0.012, 2.7, -0.036], 0.0012, steelMaterial())
  b.add(coilSpringGeometry(0.016, 4, 0.03).translate(x, y + 0.105, -0.045), steelMaterial())
  // The strip starts where the spring ends. After four whole turns the coil is back at x + 0.016
  // and has come forward to z -0.075; a broken number of turns would part them.
  b.beam([x + 0.016, y + 0.105, -0.075], [x + 0.03, y + 0.04, -0.09], 0.0025, steelMaterial())
  // The profile is drawn with its mouth up, so half a turn about x hangs it mouth down, from y +
  // 0.04 to y - 0.02.
  b.add(
    furnitureLathe(PROFILES.bell)
      .rotateX(Math.PI)
      .translate(x + 0.03, y + 0.04, -0.09),
    polishedBrassMaterial(),
  )
  // The clapper shows just below the mouth and sits 4 mm to one side, in the middle or 4 mm to the
  // other, so that neighbours differ.
  b.add(ball(0.008, [x + 0.03 + 0.004 * ((k % 3) - 1), y - 0.025, -0.09], 6, 4), M.iron())
  addChamferedBox(b, [0.19, 0.06, 0.006], 0.004, [x, y - 0.135, -0.033], M.brass())
  const card = pane(0.17, 0.0425, [x, y - 0.105, -0.0365])
  const { uv } = card.attributes
  // All the names share one tall texture with the first at the top, where v is 1. This squeezes
  // the card's v into its own twelfth: for the Study, k 10, 0 to 1 becomes 0.083 to 0.167.
  for (let i = 0; i < uv.count; i++) uv.setY(i, 1 - (k + 1 - uv.getY(i)) / BELL_ROOMS.length)
  b.add(card, labels(), { dark: 1 })
}

/**
 * Eight points to a turn and one tube segment between neighbours; four turns make 33 points and 32
 * segments. The coil runs from z 0 to -length.
 */
function coilSpringGeometry(r: number, turns: number, length: number): BufferGeometry {
  const helix = times(8 * turns + 1, i =>
    vec([r * Math.cos((TAU * i) / 8), r * Math.sin((TAU * i) / 8), (-length * i) / (8 * turns)]),
  )
  return new TubeGeometry(new CatmullRomCurve3(helix), 8 * turns, 0.0018, 3)
}

function bellLabelsTexture(): Texture {
  return drawnTexture('sonnettes:étiquettes', 256, 64 * BELL_ROOMS.length, pen => {
    // One generator serves all the labels in turn, so a room added early in the list changes the
    // stains and the slant of those after it.
    const R = rng(8851)
    for (const [k, room] of BELL_ROOMS.entries())
      pen.turned([0, 64 * k], 0, () => label(pen, R, room, k % 3 === 1 ? '#3a2412' : '#1c1410'))
  })
}

/**
 * It draws from 0, 0 to 256, 64 and relies on the caller to have moved the origin to the label's
 * corner.
 */
function label(pen: Pen, R: Generator, room: string, ink: string): void {
  const paper = pen.ctx.createLinearGradient(0, 0, 0, 64)
  paper.addColorStop(0, '#e8dcbc')
  paper.addColorStop(1, '#d4c49a')
  pen.rect(paper, 0, 0, 256, 64)
  pen.frame('#3a2a1a', 2, 6, 6, 244, 52)
  pen.frame('#3a2a1a', 1, 10, 10, 236, 44)
  pen.turned([128, 40], 0.05 * (R() - 0.5), () => {
    pen.text(ink, `italic 30px ${SCRIPT}`, room, 0, 0)
    // This leaves only the turned block, so the stains and the wash below still go onto every
    // card. For the Study the old name is struck through and the new one written under it.
    if (room !== 'Study') return
    pen.line('#1c1410', 2, [-40, -9], [40, -11])
    pen.text('#5a1a14', `italic 20px ${SCRIPT}`, 'Mr. Crane', 50, 14)
  })
  for (let k = 0; k < 6; k++) pen.oval('rgba(60,40,20,0.22)', 256 * R(), 64 * R(), 1 + 4 * R())
  // The wash comes last, over ink and frame, and darkens each card by a different amount.
  pen.rect(`rgba(90,70,40,${0.1 + 0.2 * R()})`, 0, 0, 256, 64)
}
