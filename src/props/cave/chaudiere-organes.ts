// The boiler's valves, pipes and gauges.

import { TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Place } from '../meubles/kit'
import {
  ball,
  block,
  disc,
  drum,
  FRONT,
  hoop,
  LEFT,
  orientAlong,
  pane,
  RIGHT,
  toward,
} from '../meubles/solides'
import type { CellarBuilder } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { around, pipeRun, rivetGeometry, tryCock, valveWheel } from './robinets'

const UNSHADED = { dark: 1 }

export function fittings(b: CellarBuilder): void {
  stopValve(b)
  leverValve(b)
  pressureGauge(b)
  waterGauge(b)
  // The three cocks straddle the water level of 1.475 shown by the gauge glass: one below, one
  // about level with it, one above.
  for (const y of [1.36, 1.47, 1.58]) tryCock(b, [-1.45, y, 0.16], LEFT, 0.06)
  feedPipe(b)
  // Just in front of the shell, whose wider rings have a radius of 0.689.
  b.add(pane(0.3, 0.15, [-0.35, 1.3, -0.695]), M.plate(), UNSHADED)
  for (const x of [-0.48, -0.22]) b.add(orientAlong(rivetGeometry(0.6), [x, 1.3, -0.695], FRONT), M.brass())
}

/** On the dome, with the lagged steam pipe that leaves it. */
function stopValve(b: CellarBuilder): void {
  // Sits on the crown of the steam dome, which tops out at about 2.23.
  b.add(ball(0.075, [0.35, 2.25, 0]), M.castIron())
  b.cyl(0.035, 0.03, 0.18, 8, 0.35, 2.28, 0, M.castIron())
  b.beam([0.35, 2.43, 0], [0.35, 2.55, 0], 0.01, M.steel())
  valveWheel(b, [0.35, 2.54, 0], UP, 0.13)
  // biome-ignore format: a path
  pipeRun(b, [[0.35, 2.25, 0], [0.35, 2.25, 0.55], [0.35, 4.65, 0.55]], 0.05, M.pipe(), { flanges: [[0, 0.5], [1, 0.08]] })
  // Wraps the riser from 2.55 to 4.3; the bands, 4 mm wider in radius, run from 2.63 to 4.23 and
  // so stay on it.
  b.add(drum(0.085, 1.75, 10, [0.35, 3.425, 0.55]), M.lagging())
  for (let j = 0; j < 6; j++) b.add(drum(0.089, 0.02, 10, [0.35, 2.63 + 0.32 * j, 0.55]), M.steel())
}

function leverValve(b: CellarBuilder): void {
  b.cyl(0.09, 0.09, 0.03, 12, -0.55, 1.82, 0, M.castIron())
  b.cyl(0.055, 0.05, 0.2, 10, -0.55, 1.85, 0, M.castIron())
  b.box(0.03, 0.14, 0.03, -0.45, 1.85, 0, M.castIron())
  // Reaches from the post at −0.45 over the valve at −0.55 to the weight at −1.05. The weight is
  // 0.6 m from the post and the valve 0.1, which gives it its leverage.
  b.box(0.7, 0.025, 0.02, -0.77, 2.04, 0, M.steel(), { rz: -0.04 })
  b.add(ball(0.075, [-1.05, 1.96, 0]), M.castIron())
  b.beam([-1.05, 2.03, 0], [-1.05, 2.065, 0], 0.008, M.steel())
}

function pressureGauge(b: CellarBuilder): void {
  const z = -0.32
  // biome-ignore format: a path
  pipeRun(b, [[-1.45, 1.62, z], [-1.57, 1.62, z], [-1.57, 1.78, z]], 0.01, M.brass())
  b.add(hoop(0.035, 0.008, 5, 12, [-1.57, 1.815, z], RIGHT), M.brass())
  b.beam([-1.57, 1.85, z], [-1.57, 1.9, z], 0.01, M.brass())
  // The dial is turned 0.7 radians off the pipes' own direction; everything below is placed along
  // `face`, so the gauge can be turned by this one angle.
  const [centre, face]: Place[] = [[-1.58, 1.98, z], around(Math.PI + 0.7, 1)]
  b.add(drum(0.1, 0.05, 16, centre, face), M.brass())
  b.add(hoop(0.095, 0.01, 4, 16, toward(centre, face, 0.025), face), M.brass())
  // The case is 0.05 deep, so its front is 0.025 from the centre. The dial lies 2 mm before it, as
  // coplanar faces would flicker.
  b.add(disc(0.088, 16, toward(centre, face, 0.027), face), M.dial(), UNSHADED)
}

/** The boiler is half full. */
function waterGauge(b: CellarBuilder): void {
  // Keeps the whole gauge in one plane, z = 0.33, and by default on the axis of the glass.
  const at = (y: number, x = -1.535): Place => [x, y, 0.33]
  for (const y of [1.28, 1.66]) {
    b.beam(at(y, -1.45), at(y), 0.014, M.brass())
    b.add(block(0.045, 0.05, 0.045, at(y)), M.brass())
    b.add(block(0.07, 0.01, 0.01, at(y + 0.025, -1.57)), M.brass())
  }
  // Fits between the two blocks, from 1.3 to 1.64, with its ends just inside them.
  b.add(drum(0.013, 0.34, 8, at(1.47)), M.gaugeGlass())
  // Stands from 1.305 to 1.475, half the height of the glass. To change the level, change length
  // and centre together, or the foot of the column moves.
  b.add(drum(0.0095, 0.17, 8, at(1.39)), M.water(), UNSHADED)
  // Three guard rods, a third of a turn apart, clear of the glass.
  for (let j = 0; j < 3; j++)
    b.add(drum(0.003, 0.34, 4, toward(at(1.47), around((TAU * j) / 3 + 0.5, 1), 0.024)), M.brass())
  // The drain starts at the underside of the lower block, 1.28 − 0.025.
  pipeRun(b, [at(1.255), at(1), at(0.9, -1.615)], 0.008, M.brass())
}

/**
 * The pipe rises from the floor and ends at z = −0.62, inside the shell, which reaches about 0.68
 * at that height, so its open end is hidden.
 */
function feedPipe(b: CellarBuilder): void {
  const at = (y: number, z: number): Place => [0.85, y, z]
  // biome-ignore format: a path
  pipeRun(b, [at(0, -0.86), at(1.05, -0.86), at(1.05, -0.62)], 0.035, M.pipe(), { flanges: [[0, 0.35], [1, 0.4]] })
  b.add(block(0.1, 0.14, 0.1, at(0.62, -0.86)), M.castIron())
  b.add(drum(0.05, 0.05, 8, at(0.71, -0.86), UP, 0.04), M.castIron())
  b.add(ball(0.06, at(1.05, -0.78)), M.castIron())
  // Runs out past the riser at −0.86, so that the wheel turns clear of it.
  b.beam(at(1.05, -0.83), at(1.05, -0.92), 0.01, M.steel())
  valveWheel(b, at(1.05, -0.92), FRONT, 0.09)
}
