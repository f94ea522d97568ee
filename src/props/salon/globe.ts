// The library's floor globe: tilted in a brass meridian, within a printed horizon on a mahogany stand with a compass.

import {
  type BufferGeometry,
  CylinderGeometry,
  Euler,
  Float32BufferAttribute,
  type Group,
  Quaternion,
  Shape,
  SphereGeometry,
  type Texture,
} from 'three'
import { DEGREES, TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { UP } from '../../shared/space'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
  type Place,
} from '../meubles/kit'
import { drawnTexture, onDial, polar } from '../meubles/plume'
import {
  ball,
  block,
  disc,
  drum,
  gridIndices,
  indexedGeometry,
  moveTo,
  QUARTER,
  SIDES,
  times,
  toward,
} from '../meubles/solides'
import { oldWorldMapTexture } from './globe-carte'
import { addTurned, chamferedPlate, pierced, planarUv } from './kit'
import {
  clearGlassMaterial,
  flameMahoganyMaterial as mahogany,
  polishedBrassMaterial,
  textured,
} from './matieres'

/**
 * Assembles the globe from four groups of parts put into one builder: the ball, the brass ring
 * round it, the flat horizon and the stand. They are fitted together by shared figures, with the
 * ball's centre, the yaw and the tilted axis at the root, so a change of size in one group must be
 * followed in the others. The pictures for the ring, the horizon and the compass are drawn at the
 * end, and their scales must agree with the geometry that wears them.
 */
const CENTRE: Place = [0, 0.8, 0]
const YAW = -0.5
/**
 * In the order YXZ the tilt acts first and the yaw then turns the tilted axis about the vertical.
 */
const TILT = new Quaternion().setFromEuler(new Euler(-23.44 * DEGREES, YAW, 0, 'YXZ'))
/**
 * Cloned, because applyQuaternion changes the vector that it is called on and UP is shared.
 */
const AXIS = UP.clone().applyQuaternion(TILT)
const INK = '#2a1e12'
/**
 * Twelve names, paired by position with MONTHS, so both lists must keep their order and no name
 * may hold a space.
 */
const SIGNS = 'ARIES TAURUS GEMINI CANCER LEO VIRGO LIBRA SCORPIO SAGITTAR. CAPRIC. AQUARIUS PISCES'.split(
  ' ',
)
const MONTHS = 'MARCH APRIL MAY JUNE JULY AUGUST SEPTEMBER OCTOBER NOVEMBER DECEMBER JANUARY FEBRUARY'.split(
  ' ',
)
// biome-ignore format: profiles
const PROFILES = {
  leg: [[0.03, 0], [0.026, 0.04], [0.018, 0.08], [0.034, 0.16], [0.018, 0.3], [0.03, 0.4], [0.02, 0.5], [0.028, 0.62], [0.026, 0.77]],
  hub: [[0.07, 0], [0.07, 0.04], [0.06, 0.05]],
  column: [[0.03, 0], [0.02, 0.05], [0.025, 0.2], [0.016, 0.3], [0.02, 0.32]],
} satisfies Record<string, Profile>

const mapMaterial = textured('globe', oldWorldMapTexture, 0.42, { flatShading: false })
const meridianMaterial = textured('méridien', meridianTexture, 0.3, { metalness: 0.6 })
const horizonMaterial = textured('horizon', horizonRingTexture, 0.6)
const compassMaterial = textured('boussole', compassCardTexture, 0.4)

export function buildGlobe(): Group {
  const b = furnitureBuilder(8650, 1.2)
  sphere(b)
  meridian(b)
  horizon(b)
  stand(b)
  return finishFurniture(b, 'globe', { r: 0.45 })
}

function sphere(b: FurnitureBuilder): void {
  // The first turn spins the map about its own poles, so it has to come before the tilt.
  const geo = moveTo(new SphereGeometry(0.3, 32, 20).rotateY(QUARTER - 0.3).applyQuaternion(TILT), CENTRE)
  const { normal } = geo.attributes
  // Three equal channels for a vertex, read from normals already tilted: 1 at the top, 0.9 at the
  // sides and 0.8 underneath, as seen in the room and not on the map.
  const shades = times(3 * normal.count, i => 0.9 + 0.1 * normal.getY(Math.floor(i / 3)))
  b.parts.push({ geo: geo.setAttribute('color', new Float32BufferAttribute(shades, 3)), mat: mapMaterial() })
}

function meridian(b: FurnitureBuilder): void {
  for (const s of SIDES)
    b.add(drum(0.006, 0.05, 6, toward(CENTRE, AXIS, 0.32 * s), AXIS), polishedBrassMaterial())
  const [outer, inner] = [0.334, 0.312].map(r => new Shape().absarc(0, 0, r, 0, TAU))
  // The rectangle is the square that meridianTexture draws, 0.672 metres across. It is laid on
  // while the ring is still flat in x and y; turned first, the marks would smear.
  const ring = planarUv(chamferedPlate(pierced(outer, inner), 0.006, 0, 40), [-0.336, -0.336, 0.672, 0.672])
  // Half the thickness is taken off to centre the ring, and the quarter turn with the yaw puts it
  // in the plane that holds AXIS, so the pivots meet it.
  b.add(moveTo(ring.translate(0, 0, -0.003).rotateY(QUARTER + YAW), CENTRE), meridianMaterial())
  b.add(drum(0.035, 0.004, 20, toward(CENTRE, AXIS, 0.345), AXIS), polishedBrassMaterial())
  b.add(drum(0.004, 0.02, 4, toward(CENTRE, AXIS, 0.351), AXIS), M.black())
}

function horizon(b: FurnitureBuilder): void {
  // An open tube from 0.77 to 0.80, its top level with the ball's centre. The inner radius of 0.35
  // clears the meridian's 0.334.
  const band = (r: number) => new CylinderGeometry(r, r, 0.03, 48, 1, true).translate(0, 0.785, 0)
  b.add(band(0.43), mahogany())
  // mirrored, so that it faces the sphere
  b.add(band(0.35).scale(-1, 1, 1), mahogany(), { two: true })
  b.add(flatRingGeometry(0.35, 0.43, 64).translate(0, 0.8005, 0), horizonMaterial())
  // Turned over to face the floor, closing the hollow between the two bands.
  b.add(flatRingGeometry(0.35, 0.43, 32).rotateX(Math.PI).translate(0, 0.77, 0), mahogany())
}

/** Its print is read from outside the stand. */
function flatRingGeometry(inner: number, outer: number, n: number): BufferGeometry {
  // The last pair of points repeats the first in place but has u = 1 instead of 0; without it the
  // final segment would run the whole print backwards.
  const positions = times(n + 1, k =>
    [inner, outer].map(r => [r * Math.cos((TAU * k) / n), 0, -r * Math.sin((TAU * k) / n)]),
  )
  return indexedGeometry(positions.flat(2), gridIndices(n + 1, 2), {
    uv: times(n + 1, k => [k / n, 1, k / n, 0]).flat(),
  })
}

function stand(b: FurnitureBuilder): void {
  for (let k = 0; k < 4; k++) {
    // A radius of 0.39 is the middle of the horizon's band, and the leg's profile ends at 0.77,
    // just where its underside lies.
    const [x, z] = polar(0, 0, 0.39, QUARTER * (k + 0.5) + YAW)
    addTurned(b, PROFILES.leg, 8, [x, 0, z], mahogany())
    b.add(ball(0.03, [x, 0.02, z]), mahogany())
    b.beam([0.95 * x, 0.14, 0.95 * z], [0, 0.14, 0], 0.018, mahogany())
  }
  addTurned(b, PROFILES.hub, 16, [0, 0.12, 0], mahogany())
  // Clears the hub's top at 0.17 by a millimetre, with the glass 3 millimetres higher. The column
  // passes through both.
  b.add(disc(0.058, 16, [0, 0.171, 0], UP).rotateY(YAW), compassMaterial())
  b.add(disc(0.058, 16, [0, 0.174, 0], UP), clearGlassMaterial())
  addTurned(b, PROFILES.column, 10, [0, 0.17, 0], mahogany())
  // Clasps the foot of the meridian, whose rim comes down to 0.8 - 0.334 = 0.466.
  b.add(block(0.03, 0.06, 0.03, [0, 0.467, 0]), M.brass())
}

function horizonRingTexture(): Texture {
  return drawnTexture('globe:horizon', 512, 24, pen => {
    const tick = (share: number, from: number, to: number) =>
      pen.line(INK, 0.8, [512 * share, from], [512 * share, to])
    pen.fill('#ddd0aa')
    for (const y of [0.5, 6.5, 12.5, 18.5, 23.5]) pen.line(INK, 0.8, [0, y], [512, y])
    for (let degree = 0; degree < 360; degree += 2) tick(degree / 360, 0, degree % 10 ? 3 : 6.5)
    for (let k = 0; k < 12; k++) {
      pen.text(INK, '5px serif', SIGNS[k], (512 * (k + 0.5)) / 12, 11.5)
      pen.text(INK, '5px serif', MONTHS[k], (512 * (k + 0.5)) / 12, 17.5)
      tick(k / 12, 6.5, 23.5)
    }
    for (let day = 0; day < 365; day += 5) tick(day / 365, 18.5, 20.5)
    for (const [k, point] of 'N NE E SE S SW W NW'.split(' ').entries())
      pen.text(INK, 'bold 4px serif', point, 64 * k + 3, 22.8)
    // Stains scattered by remainders, with no generator: k = 6 gives x = 582 % 512 = 70 and y = 78
    // % 24 = 6.
    for (let k = 0; k < 60; k++) pen.rect('rgba(120,80,30,0.25)', (97 * k) % 512, (13 * k) % 24, 3, 2)
  })
}

function meridianTexture(): Texture {
  return drawnTexture('globe:méridien', 256, 256, pen => {
    // Metres to pixels, on the same 0.336 as the ring's mapping: the rim falls at 127.2 and the
    // figures at 121.9.
    const [rim, figures] = [0.334, 0.32].map(r => (128 * r) / 0.336)
    pen.fill('#b89448')
    for (let degree = 0; degree < 360; degree += 2) {
      pen.line(
        '#2a1e10',
        0.8,
        onDial(128, rim, degree / 360),
        onDial(128, rim - (degree % 10 ? 4 : 8), degree / 360),
      )
      const [x, y] = onDial(128, figures, degree / 360)
      // Counts down from 90 at the top to 0 at the side and up again: 30 gives 60, 90 gives 0, 150
      // gives 60.
      if (degree % 30 === 0) pen.text('#2a1e10', '6px serif', String(Math.abs(90 - (degree % 180))), x, y + 2)
    }
  })
}

function compassCardTexture(): Texture {
  return drawnTexture('globe:boussole', 32, 32, pen => {
    pen.fill('#e0d4b0')
    for (let k = 0; k < 8; k++) {
      // The first point is red to mark north, and the half points are shorter and paler.
      const colour = k % 2 ? '#6a5030' : k ? '#2a1a10' : '#8a1a10'
      pen.polygon(
        colour,
        onDial(16, k % 2 ? 7 : 14, k / 8),
        ...SIDES.map(s => onDial(16, 2.5, k / 8 + (0.4 * s) / TAU)),
      )
    }
  })
}
