// A valve radio in burl walnut, its dial and tuning eye aglow, between a microphone and a pair of headphones.

import { CatmullRomCurve3, type Group, TorusGeometry, TubeGeometry } from 'three'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
  type Place,
  unlitFurnitureMaterial,
} from '../meubles/kit'
import { BACK, block, disc, drum, FRONT, hoop, pane, QUARTER, SIDES, toward, vec } from '../meubles/solides'
import { addChamferedBox, addTurned } from './kit'
import { coloured } from './matieres'
import { RADIO_MATERIALS as LOOK } from './radio-images'

const bakeliteMaterial = coloured('bakélite', '#2a1608', 0.2, 0.05)
const darkWalnut = coloured('noyer-sombre', '#24140a', 0.4)
const chrome = coloured('chrome-terni', '#7a7a78', 0.3, 0.8)

/**
 * The front of the set looks towards negative z: dial, cloth and knobs lie near z -0.09, the back
 * and the cable ends near 0.15.
 */
export function buildRadio(): Group {
  const b = furnitureBuilder(8800, 0.6)
  cabinet(b)
  controls(b)
  b.add(pane(0.44, 0.24, [0, 0.175, 0.151], BACK), LOOK.back())
  // It leaves the back at z 0.152 and comes down to y 0.004, its own radius, so that it lies on
  // the surface and does not sink in.
  cable(b, 0.004, 10, [0.15, 0.065, 0.152], [0.2, 0.01, 0.2], [0.26, 0.004, 0.17], [0.29, 0.004, 0.16])
  microphone(b, -0.36, -0.02)
  b.add(
    new TorusGeometry(0.075, 0.006, 4, 14, Math.PI)
      .rotateX(-QUARTER)
      .rotateY(0.4)
      .translate(0.36, 0.011, -0.04),
    M.iron(),
  )
  // The cups sit at the two ends of the half ring. Turned by 0.4 about y, the end at x 0.075 moves
  // to x 0.069 and z -0.029, hence the minus before the sine; the angle must change in all three
  // places together.
  for (const s of SIDES)
    b.cyl(
      0.032,
      0.032,
      0.022,
      12,
      0.36 + 0.075 * s * Math.cos(0.4),
      0,
      -0.04 - 0.075 * s * Math.sin(0.4),
      bakeliteMaterial(),
    )
  return finishFurniture(b, 'radio', {
    stack: true,
    box: [0.6, 0.35],
    light: { y: 0.3, z: -0.3, color: '#ffd080', power: 0.35, kind: 'lampe' },
  })
}

function cabinet(b: FurnitureBuilder): void {
  for (const s of SIDES)
    for (const z of [-0.06, 0.12]) b.cyl(0.018, 0.02, 0.025, 8, 0.2 * s, 0, z, bakeliteMaterial())
  // A depth of 0.24 about z 0.03 puts the faces at -0.09 and 0.15. The panes stand a millimetre or
  // so outside them, at -0.0915 and 0.151, since flush surfaces would flicker.
  addChamferedBox(b, [0.5, 0.3, 0.24], 0.035, [0, 0.025, 0.03], LOOK.walnut(), { seg: 3, wuv: 0.2 })
  addChamferedBox(b, [0.48, 0.02, 0.22], 0.008, [0, 0.023, 0.03], darkWalnut())
  b.add(pane(0.19, 0.2, [-0.12, 0.175, -0.0915]), LOOK.cloth(), { dark: 0.8 })
  for (let k = 0; k < 4; k++)
    addChamferedBox(b, [0.016, 0.2, 0.012], 0.005, [-0.195 + 0.05 * k, 0.075, -0.096], LOOK.walnut())
  for (const y of [0.07, 0.275])
    addChamferedBox(b, [0.2, 0.012, 0.012], 0.005, [-0.12, y, -0.096], LOOK.walnut())
}

function controls(b: FurnitureBuilder): void {
  b.add(pane(0.21, 0.08, [0.11, 0.225, -0.092]), LOOK.dial())
  for (const y of [0.18, 0.265]) addChamferedBox(b, [0.226, 0.01, 0.01], 0.003, [0.11, y, -0.095], M.brass())
  for (const x of [0, 0.22]) addChamferedBox(b, [0.01, 0.095, 0.01], 0.003, [x, 0.18, -0.095], M.brass())
  b.box(0.002, 0.07, 0.002, 0.148, 0.19, -0.095, unlitFurnitureMaterial('aiguille-radio', '#a01810'))
  b.add(disc(0.016, 12, [0.11, 0.15, -0.092]), LOOK.eye())
  b.add(hoop(0.018, 0.003, 4, 12, [0.11, 0.15, -0.093], BACK), M.brass())
  b.box(0.07, 0.016, 0.004, -0.12, 0.29, -0.093, M.brass())
  // The knobs are paired about x 0.11, the middle of the dial: the large ones 0.085 to either
  // side, the small ones 0.03.
  for (const [x, r] of [
    [0.025, 0.022],
    [0.195, 0.022],
    [0.08, 0.017],
    [0.14, 0.017],
  ])
    addRadioKnob(b, x, 0.085, -0.09, r)
  b.add(pane(0.06, 0.012, [0.11, 0.115, -0.0915]), LOOK.bands())
}

/**
 * Two drums end to end: the first reaches from z to z - 0.022, the second from there to z - 0.03.
 * The china mark lies just in front and 0.3 r above the centre, so it scales with the knob.
 */
function addRadioKnob(b: FurnitureBuilder, x: number, y: number, z: number, r: number): void {
  b.add(drum(1.08 * r, 0.022, 12, [x, y, z - 0.011], FRONT, r), bakeliteMaterial())
  b.add(drum(r, 0.008, 12, [x, y, z - 0.026], FRONT, 0.7 * r), bakeliteMaterial())
  b.add(block(0.003, 0.9 * r, 0.002, [x, y + 0.3 * r, z - 0.031]), M.china())
}

function microphone(b: FurnitureBuilder, x: number, z: number): void {
  const head: Place = [x, 0.26, z]
  addTurned(
    b,
    [
      [0.06, 0],
      [0.06, 0.012],
      [0.03, 0.02],
      [0.012, 0.03],
    ],
    12,
    [x, 0, z],
    M.iron(),
  )
  b.cyl(0.006, 0.006, 0.18, 6, x, 0.03, z, chrome())
  b.add(hoop(0.055, 0.005, 4, 16, head, BACK), chrome())
  b.cyl(0.004, 0.004, 0.03, 6, x, 0.2, z, chrome())
  // Four arms at 45, 135, 225 and 315 degrees join the ring, from 0.052 out, to the capsule, whose
  // radius is 0.03.
  for (let k = 0; k < 4; k++) {
    const out: Place = [Math.cos(QUARTER * (k + 0.5)), Math.sin(QUARTER * (k + 0.5)), 0]
    b.beam(toward(head, out, 0.052), toward(head, out, 0.03), 0.002, chrome())
  }
  b.add(drum(0.03, 0.03, 12, head, FRONT), chrome())
  b.add(disc(0.026, 12, toward(head, FRONT, 0.016)), LOOK.grille())
  // Its start follows x, but the other points are fixed to the back of the set, so a microphone
  // that moves far needs new ones.
  cable(b, 0.0035, 12, [x, 0.005, 0.03], [-0.3, 0.004, 0.12], [-0.2, 0.004, 0.16], [-0.15, 0.055, 0.152])
}

/**
 * The curve passes through the points in the order given. TubeGeometry puts no caps on its ends.
 */
function cable(b: FurnitureBuilder, r: number, segments: number, ...through: Place[]): void {
  b.add(new TubeGeometry(new CatmullRomCurve3(through.map(vec)), segments, r, 4), M.black())
}
