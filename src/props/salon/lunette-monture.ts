// What carries the telescope: an oak tripod, and an equatorial mount with its circles and counterweights.

import { ConeGeometry, RingGeometry, type Texture, type Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { outline, type Profile } from '../../shared/shapes'
import { type FurnitureBuilder, FURNITURE_MATERIALS as M, type Place } from '../meubles/kit'
import { drawnTexture, onDial } from '../meubles/plume'
import {
  BACK,
  ball,
  block,
  disc,
  drum,
  LEFT,
  orientAlong,
  QUARTER,
  RIGHT,
  SIDES,
  times,
  toward,
  vec,
} from '../meubles/solides'
import { addChamferedBox, addTurned, chamferedPlate } from './kit'
import {
  coloured,
  flameMahoganyMaterial,
  polishedBrassMaterial as P,
  steelMaterial,
  textured,
  twoSidedBrassMaterial,
} from './matieres'

/**
 * Unit vector 0.76 radians (about 43.5 degrees) above the horizontal, rising toward +z. The polar
 * drum, the hour wheel and PIVOT are all placed along it, so a new angle here also moves the
 * telescope that hangs from PIVOT.
 */
const POLE = vec([0, Math.sin(0.76), Math.cos(0.76)])
const HOURS = ['XII', 'I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX', 'X', 'XI']
// biome-ignore format: profiles
const PROFILES = {
  spare: [[0.012, 0], [0.012, 0.05], [0.018, 0.055], [0.018, 0.07], [0, 0.066]],
  head: [[0.17, 0], [0.17, 0.03], [0.14, 0.05], [0.12, 0.08], [0.12, 0.1]],
} satisfies Record<string, Profile>

/** Where the declination axis crosses the polar one. */
export const PIVOT = onPole(0.3)

const painted = coloured('fonte-peinte', '#2e2c28', 0.5, 0.4)
/**
 * A label is asked for only where k is a multiple of 4, so k / 4 is a whole number from 0 to 23
 * and the numerals run round twice: k = 48 gives 12 % 12 = 0, XII again.
 */
const hourCircle = textured(
  'cercle-horaire',
  () => settingCircleTexture('horaire', 96, 4, k => HOURS[(k / 4) % 12]),
  0.3,
  { metalness: 0.5 },
)
/**
 * Divisions are 5 degrees apart and every sixth is labelled: k = 0, 6, 12, 18, 24 read 90, 60, 30,
 * 0, 30, and at k = 36 the remainder starts over at 90.
 */
const declinationCircle = textured(
  'cercle-déclinaison',
  () => settingCircleTexture('déclinaison', 72, 6, k => String(Math.abs(90 - ((5 * k) % 180)))),
  0.3,
  { metalness: 0.5 },
)

export function tripod(b: FurnitureBuilder): void {
  const knees = times(3, k => leg(b, (TAU * k) / 3 + QUARTER))
  // The legs differ only by a turn about the vertical, so one knee's height (about 0.59) serves
  // for all three.
  const { y } = knees[0]
  for (const [k, knee] of knees.entries()) b.beam(knee, knees[(k + 1) % 3], 0.007, M.brass())
  // The outline takes -z as its second coordinate because rotateX(-QUARTER) turns y into -z. With
  // both signs negative, each tray corner lands in line with its knee, at 0.55 of its distance
  // from the centre.
  const tray = chamferedPlate(outline(knees.map(({ x, z }) => [0.55 * x, -0.55 * z])), 0.015, 0)
  b.add(tray.rotateX(-QUARTER).translate(0, y - 0.06, 0), M.oak())
  for (const knee of knees) b.beam(knee, [0.55 * knee.x, y - 0.05, 0.55 * knee.z], 0.006, M.brass())
  // The tray's underside is at y - 0.06 and it is 0.015 thick, so y - 0.045 stands these pieces on
  // its upper face.
  for (let n = 0; n < 4; n++)
    addTurned(b, PROFILES.spare, 8, [-0.08 + 0.05 * n, y - 0.045, 0.04], n % 2 ? P() : M.black())
  addTurned(b, PROFILES.head, 16, [0, 1.22, 0], flameMahoganyMaterial())
  b.cyl(0.13, 0.13, 0.02, 16, 0, 1.32, 0, M.brass())
}

export function equatorialMount(b: FurnitureBuilder): void {
  addChamferedBox(b, [0.13, 0.09, 0.22], 0.015, [0, 1.33, 0.02], painted())
  // Each arc starts straight up and sweeps 0.96 radians toward +z, covering elevations from 90
  // down to about 35 degrees, which takes in the tilt of POLE. The ring has no thickness, hence
  // the two-sided brass.
  for (const s of SIDES)
    b.add(
      new RingGeometry(0.1, 0.13, 10, 1, QUARTER, 0.96).rotateY(QUARTER).translate(0.058 * s, 1.38, 0.02),
      twoSidedBrassMaterial(),
      { two: true },
    )
  // Centred at 0.08 and 0.42 long, it reaches from -0.13 to 0.29 along the pole, just short of
  // PIVOT at 0.3. The collars below sit 0.01 inside either end.
  b.add(drum(0.058, 0.42, 14, onPole(0.08), POLE, 0.052), M.brass())
  for (const at of [-0.12, 0.28]) b.add(drum(0.064, 0.03, 14, onPole(at), POLE), P())
  hourDrive(b)
  declinationAxis(b)
}

export function knob(b: FurnitureBuilder, r: number, at: Place): void {
  b.add(ball(r, at, 8, 6, [1, 1.3, 1]), flameMahoganyMaterial())
}

/**
 * Runs while the module loads, to set PIVOT, so POLE has to be declared above that constant.
 */
function onPole(along: number): Vector3 {
  return toward([0, 1.36, 0], POLE, along)
}

/** Answers where the spreader meets it. */
function leg(b: FurnitureBuilder, angle: number): Vector3 {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [head, foot, side] = [
    vec([0.12 * cos, 1.24, 0.12 * sin]),
    vec([0.62 * cos, 0.06, 0.62 * sin]),
    vec([-sin, 0, cos]),
  ]
  // Left at full length, so factors given to `toward` are fractions of the leg: 0.55 lands at
  // height 1.24 - 0.55 * 1.18 = 0.591. The clone keeps `foot` intact for the ferrule.
  const down = foot.clone().sub(head)
  for (const s of SIDES)
    b.beam(toward(head, side, 0.035 * s), toward(foot, side, 0.012 * s), 0.022, M.oak(), {
      r1: 0.016,
      seg: 4,
    })
  for (const f of [0.04, 0.5]) {
    // The turn brings the block's width onto `side` before it is tilted down the leg. The width
    // shrinks with f because the two stiles converge.
    const clamp = block(0.11 - 0.06 * f, 0.03, 0.05).rotateY(QUARTER - angle)
    b.add(orientAlong(clamp, toward(head, down, f), down), M.brass())
  }
  // A cone is centred on its height, so from 0.04 its tip reaches down to about 0.003, just above
  // the floor.
  b.add(orientAlong(new ConeGeometry(0.02, 0.08, 6), [foot.x, 0.04, foot.z], down), M.brass())
  return toward(head, down, 0.55)
}

function hourDrive(b: FurnitureBuilder): void {
  const wheel = onPole(-0.135)
  b.add(drum(0.12, 0.014, 32, onPole(-0.16), POLE), P())
  // The drum's lower face is at -0.167; the printed disc lies 0.0005 beyond it so that the two
  // don't flicker. `negate` works in place, so POLE must be cloned.
  b.add(disc(0.112, 32, onPole(-0.1675), POLE.clone().negate()), hourCircle())
  b.add(drum(0.115, 0.03, 40, wheel, POLE), M.brass())
  // Teeth are laid out in a flat ring about the y axis, then `orientAlong` carries each to the
  // wheel and its tilt.
  for (let k = 0; k < 40; k++) {
    const tooth = block(0.008, 0.026, 0.008, [
      0.118 * Math.cos((TAU * k) / 40),
      0,
      0.118 * Math.sin((TAU * k) / 40),
    ])
    b.add(orientAlong(tooth, wheel, POLE), M.brass())
  }
  const worm = toward(wheel, [0.1, -0.08, 0], 1)
  b.add(drum(0.014, 0.16, 8, worm, vec(BACK).cross(POLE)), steelMaterial())
  b.beam(worm, toward(worm, [0.12, -0.5, -0.1], 1), 0.004, steelMaterial())
  knob(b, 0.022, toward(worm, [0.12, -0.52, -0.1], 1))
}

function declinationAxis(b: FurnitureBuilder): void {
  const at = (x: number, up = 0) => toward(PIVOT, [x, up, 0], 1)
  b.add(drum(0.046, 0.36, 14, PIVOT, RIGHT), M.brass())
  for (const s of SIDES) b.add(drum(0.056, 0.025, 14, at(0.17 * s), RIGHT), P())
  b.add(drum(0.1, 0.012, 32, at(0.205), RIGHT), P())
  b.add(disc(0.094, 32, at(0.1985), LEFT), declinationCircle())
  b.beam(at(-0.18), at(-0.72), 0.013, steelMaterial())
  // The weights hang on the side away from the tube, which sits at +0.34. Each is 0.075 long,
  // leaving a gap of 0.025 between them.
  for (const x of [-0.46, -0.56]) {
    b.add(drum(0.08, 0.075, 16, at(x), RIGHT), M.iron())
    b.add(drum(0.008, 0.05, 6, at(x, 0.1)), steelMaterial())
  }
  b.add(drum(0.022, 0.03, 10, at(-0.73), RIGHT), P())
}

function settingCircleTexture(
  name: string,
  divisions: number,
  step: number,
  label: (k: number) => string,
): Texture {
  return drawnTexture(`télescope:${name}`, 128, 128, pen => {
    const ink = '#1c1a18'
    pen.fill('#2a241a')
    pen.oval('#c6c4ba', 64, 64, 63)
    pen.ctx.textBaseline = 'middle'
    for (let k = 0; k < divisions; k++) {
      // Long ticks fall on each `step`, medium ones halfway, short ones elsewhere. `step` should
      // be even, or no whole k falls on the halfway mark.
      const [turns, length] = [k / divisions, k % step === 0 ? 11 : k % (step / 2) === 0 ? 7 : 4]
      pen.line(ink, 0.8, onDial(64, 62, turns), onDial(64, 62 - length, turns))
      if (k % step === 0)
        pen.turned(onDial(64, 44, turns), TAU * turns, () => pen.text(ink, '8px serif', label(k), 0, 0))
    }
    pen.ring(ink, 0.8, 64, 64, 36)
    pen.oval('#8a7a50', 64, 64, 34)
    // Multiplying and wrapping scatters the specks without a random source, so the picture is the
    // same each time: k = 4 gives (20, 84).
    for (let k = 0; k < 30; k++) pen.rect('rgba(40,30,20,0.25)', (37 * k) % 128, (53 * k) % 128, 2, 2)
  })
}
