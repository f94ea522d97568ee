// Food, and what is left of it: a roast bird, grapes, fruit, a cut loaf, crumbs and bones.

import {
  type BufferGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  SphereGeometry,
  TetrahedronGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import { furnitureLathe as lathe, FURNITURE_MATERIALS as M, type Place } from '../meubles/kit'
import { vec } from '../meubles/solides'
import { alignToSegment, ellipsoid, hasVertices, planarUv, SIDES, splitFaces } from './formes'
import { addSeatingPart as add, addRod, frameAt, inFrame, type SeatingBuilder } from './kit'
import {
  breadCrustMaterial,
  tintedFoodMaterial as food,
  roastSkinMaterial,
  smoothBoneMaterial,
} from './matieres'

/**
 * Models food from deformed spheres, lathed profiles and small polyhedra, and adds the pieces to
 * the builder it is given. Shapes are made around the origin, then scaled, turned and moved, in
 * that order. The bird and the loaf are built in a local frame through inFrame, so their parts
 * keep simple coordinates. Random variation comes from the builder's R.
 */
const { abs, cos, exp, hypot, max, min, sin, sqrt } = Math

// biome-ignore format: profiles
const PROFILES = {
  drumstick: [[0.027, 0], [0.029, 0.018], [0.02, 0.05], [0.012, 0.066], [0, 0.069]],
  pear: [[0, 0], [0.026, 0.006], [0.036, 0.026], [0.03, 0.05], [0.017, 0.07], [0.013, 0.085], [0, 0.092]],
} as const
/**
 * In radians, about 137.5°: successive berries turned by it don't line up in rows.
 */
const GOLDEN_ANGLE = 2.39996
const ROASTED = { smooth: 1.2, dark: 0.8 }

const crumb = () => food('mie', '#d8c8a0', 0.9)
const stalk = () => food('rafle', '#5a4a22', 0.8)

export function addCrumbs(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  count: number,
  spreadX: number,
  spreadZ: number,
): void {
  const { R } = b
  for (let k = 0; k < count; k++) {
    // The square root spreads crumbs evenly over the ellipse: a draw of 0.25 gives half the
    // radius, and the inner half holds a quarter of the area. Without it they would crowd the
    // middle.
    const [angle, out, size] = [TAU * R(), sqrt(R()), 0.002 + 0.004 * R()]
    const geo = new TetrahedronGeometry(size).rotateX(3 * R()).rotateY(3 * R())
    geo.translate(x + spreadX * out * cos(angle), y + 0.4 * size, z + spreadZ * out * sin(angle))
    add(b, geo, R() < 0.6 ? breadCrustMaterial() : crumb(), { dark: 0.8 })
  }
}

export function addMeatBone(b: SeatingBuilder, x: number, y: number, z: number, turn: number, s = 1): void {
  const [from, to] = SIDES.map(side =>
    new Vector3(0.04 * s * side, 0, 0).applyMatrix4(frameAt(x, y + 0.008, z, turn)),
  )
  addRod(b, from, to, 0.0042 * s, smoothBoneMaterial(), { r1: 0.0036 * s })
  for (const [end, radius, width] of [
    [from, 0.011, 1.5],
    [to, 0.0075, 1.1],
  ] as const) {
    // The ends are already in the caller's space, so the knuckle is turned by itself before it
    // moves there; its long axis, z, then lies across the shaft.
    const knuckle = new SphereGeometry(radius * s, 7, 5).scale(0.8, 0.75, width).rotateY(turn)
    add(b, knuckle.translate(end.x, end.y, end.z), smoothBoneMaterial(), { smooth: 1 })
  }
  const scrap = new SphereGeometry(0.008 * s, 6, 4).scale(1.2, 0.5, 0.9).translate(x - 0.012, y + 0.007, z)
  add(b, scrap, food('chair-sèche', '#7a4a2a', 0.6), { smooth: 1 })
}

/** Breast up, tail towards +z; one leg has been carved off. */
export function addRoastPoultry(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  turn: number,
  s = 1,
): void {
  const skin = roastSkinMaterial()
  inFrame(b, frameAt(x, y, z, turn).scale(new Vector3(s, s, s)), () => {
    add(b, birdBody(), skin, ROASTED)
    for (const e of SIDES) {
      add(
        b,
        ellipsoid(0.022, 0.017, 0.048, 8, 5)
          .rotateY(0.35 * e)
          .translate(0.078 * e, 0.032, -0.055),
        skin,
        ROASTED,
      )
      add(
        b,
        ellipsoid(0.012, 0.01, 0.022, 6, 4)
          .rotateY(1.1 * e)
          .translate(0.06 * e, 0.02, -0.095),
        skin,
        ROASTED,
      )
    }
    addBirdLeg(b)
    addCarvedSide(b)
    add(b, ellipsoid(0.03, 0.022, 0.012, 8, 5).translate(0, 0.03, 0.112), M.black())
    add(b, ellipsoid(0.018, 0.012, 0.016, 6, 4).translate(0, 0.046, 0.118), skin, ROASTED)
  })
}

/** Two lobes with the keel between them. */
function birdBody(): BufferGeometry {
  const body = displaceVertices(new SphereGeometry(1, 16, 10), p => {
    // x is widened first, and the line for y reads the widened x. On the upper half the factor is
    // about 1.22 at |x| = 0.4 and 0.91 at x = 0, which leaves a groove between the lobes; the
    // underside is squashed to 0.3.
    p.x *= 1 + 0.16 * p.z
    p.y *= p.y < 0 ? 0.3 : 1 + 0.22 * exp(-((abs(p.x) - 0.4) ** 2) / 0.05) - 0.1 * exp(-(p.x ** 2) / 0.008)
  })
  // The shaping above is in units of the sphere's radius, so the real size comes after. The lowest
  // point ends at 0.02 − 0.3 × 0.072 = −0.0016, a hair under y = 0.
  return body.scale(0.085, 0.072, 0.11).translate(0, 0.02, 0)
}

function addBirdLeg(b: SeatingBuilder): void {
  const [knee, ankle] = [new Vector3(0.072, 0.045, 0.06), new Vector3(0.03, 0.07, 0.14)]
  const knob = ankle.clone().sub(knee).setLength(0.018).add(ankle)
  const thigh = ellipsoid(0.042, 0.038, 0.058, 9, 6).rotateY(0.25).translate(0.07, 0.034, 0.035)
  // The profile is 0.069 tall; knee and ankle are about 0.094 apart, so it is stretched about 1.36
  // times before it is laid between them. Change the profile's height and this divisor must
  // follow.
  const drumstick = lathe(PROFILES.drumstick, 8).scale(1, knee.distanceTo(ankle) / 0.069, 1)
  for (const geo of [thigh, alignToSegment(drumstick, knee, ankle)]) add(b, geo, roastSkinMaterial(), ROASTED)
  addRod(b, ankle, knob, 0.0055, smoothBoneMaterial(), { r1: 0.005, smooth: 1 })
  add(b, new SphereGeometry(0.0085, 6, 4).translate(knob.x, knob.y, knob.z), smoothBoneMaterial(), {
    smooth: 1,
  })
}

function addCarvedSide(b: SeatingBuilder): void {
  const meat = food('chair-volaille', '#cfae8c', 0.6)
  add(b, ellipsoid(0.036, 0.024, 0.045, 8, 5).translate(-0.066, 0.03, 0.04), meat, ROASTED)
  for (let k = 0; k < 5; k++) {
    const shred = new TetrahedronGeometry(0.008).rotateY(k)
    add(b, shred.translate(-0.08 + 0.02 * b.R(), 0.04 + 0.01 * b.R(), 0.02 + 0.012 * k), meat, { dark: 0.8 })
  }
  add(b, new SphereGeometry(0.007, 6, 4).translate(-0.085, 0.035, 0.05), smoothBoneMaterial(), { smooth: 1 })
}

/** The berries spiral down a cone from `top`; none sinks into the surface at height `lowest`. */
export function addGrapeBunch(
  b: SeatingBuilder,
  top: Place,
  bottom: Place,
  count: number,
  colour: string,
  lowest = -Infinity,
): void {
  const { R } = b
  const axis = vec(bottom).sub(vec(top))
  const length = axis.length()
  axis.normalize()
  // A nearly upright axis is almost parallel to UP, and their cross product would shrink towards
  // nothing, so x serves instead.
  const u = abs(axis.y) > 0.9 ? new Vector3(1, 0, 0) : UP.clone().cross(axis).normalize()
  const w = axis.clone().cross(u).normalize()
  const along = (distance: number) => vec(top).addScaledVector(axis, distance)
  addRod(b, along(-0.025), along(0.03), 0.0018, stalk())
  for (let k = 0; k < count; k++) {
    // The half step keeps berries off both ends: with ten, t runs from 0.05 to 0.95.
    const [t, angle] = [(k + 0.5) / count, GOLDEN_ANGLE * k]
    const spread = (0.042 * (1 - t) ** 0.55 + 0.005) * (0.6 + 0.4 * sqrt(R()))
    const { x, y, z } = along(t * length)
      .addScaledVector(u, spread * cos(angle))
      .addScaledVector(w, spread * sin(angle))
    const berry = new IcosahedronGeometry(0.0092 * (0.85 + 0.3 * R())).scale(1, 1.12, 1)
    const tint: Triple = [0.85 + 0.3 * R(), 0.85 + 0.2 * R(), 0.9 + 0.2 * R()]
    // Holds the berry's centre at least 0.0085 above `lowest`; the default of −Infinity lets the
    // bunch hang free.
    berry.translate(x, max(y, lowest + 0.0085), z)
    add(b, berry, food(`raisin:${colour}`, colour, 0.3), { smooth: 1.3, dark: 0.8, tint })
  }
}

export function addFruit(
  b: SeatingBuilder,
  kind: 'poire' | 'pomme' | 'pomme verte',
  x: number,
  y: number,
  z: number,
  s = 1,
  tilt = 0,
): void {
  if (kind === 'poire') {
    const pear = lathe(PROFILES.pear).scale(s, s, s).rotateZ(tilt).translate(x, y, z)
    const tint: Triple = [1, 0.9 + 0.15 * b.R(), 0.8 + 0.2 * b.R()]
    add(b, pear, food('poire', '#a8962a', 0.45), { smooth: 1.1, dark: 0.8, tint })
  } else {
    const peel = food(kind, kind === 'pomme verte' ? '#7a8a2a' : '#8a1a12', 0.32)
    // The sphere is centred on its origin, while the pear's profile starts at its base, so the
    // apple is raised as well as moved.
    const geo = apple()
      .scale(s, s, s)
      .rotateZ(tilt)
      .translate(x, y + 0.035 * s, z)
    add(b, geo, peel, { smooth: 1.2, dark: 0.8, tint: [1, 0.85 + 0.3 * b.R(), 0.9] })
  }
  addRod(b, [x, y + 0.06 * s, z], [x + 0.004, y + 0.075 * s, z + 0.003], 0.0016, stalk())
}

/** Hollowed at the stalk and at the eye. */
function apple(): BufferGeometry {
  return displaceVertices(new SphereGeometry(0.038, 10, 8), p => {
    // t is 0 on the axis and 1 at the equator, so both hollows fade outwards. The top ends at 0.92
    // × (0.038 − 0.012) ≈ 0.024 on the axis, below the shoulder around it.
    const t = hypot(p.x, p.z) / 0.038
    p.y = 0.92 * (p.y + (p.y > 0 ? -0.012 * exp(-6 * t * t) : 0.008 * exp(-8 * t * t)))
  })
}

/** Cut square towards +z, where its slices lie fanned. */
export function addBreadLoaf(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  turn: number,
  slices = 2,
): void {
  // Clamping z at 0.045 presses the front of the loaf onto one plane, which is the cut. The
  // flattened underside ends just about at y = 0, since 0.18 × 0.068 is nearly the 0.012 it is
  // raised.
  const loaf = displaceVertices(new SphereGeometry(1, 14, 8), p =>
    p.set(0.11 * p.x, 0.068 * p.y * (p.y < 0 ? 0.18 : 1) + 0.012, min(0.045, 0.09 * p.z)),
  )
  // The limit lies a hair under the clamp so that rounding can't lose the faces of the cut.
  const [cut, crust] = splitFaces(loaf, (_, centre) => centre.z > 0.0449)
  inFrame(b, frameAt(x, y, z, turn), () => {
    add(b, crust, breadCrustMaterial(), { smooth: 1.2, dark: 0.8 })
    if (hasVertices(cut)) add(b, planarUv(cut, 'x', 'y'), crumb(), { dark: 0.85 })
    for (let k = 0; k < slices; k++) {
      const [rim, faces] = sliceOf(0.1, 0.06, 0.013, 0.004)
      const place = frameAt(0.02 + 0.03 * k, 0.002 + 0.012 * k, 0.11 + 0.025 * k, 0.4 + 0.5 * k)
      add(b, rim.applyMatrix4(place), breadCrustMaterial(), { dark: 0.8 })
      add(b, faces.applyMatrix4(place), crumb(), { dark: 0.85 })
    }
  })
}

/** An oval slice that lies on y = 0: its rim, and its two faces. */
export function sliceOf(halfX: number, halfZ: number, thickness: number, dome = 0): BufferGeometry[] {
  // The dome is full at x = 0 and gone at the two ends: a thickness of 0.013 with a dome of 0.004
  // gives 0.017 in the middle.
  const slab = displaceVertices(new CylinderGeometry(1, 1, 1, 12), p =>
    p.set(halfX * p.x, p.y > 0 ? thickness + dome * (1 - p.x ** 2) : 0, halfZ * p.z),
  )
  // Faces whose normal points mostly sideways come back first, so callers must unpack the rim
  // before the faces.
  return splitFaces(slab, normal => abs(normal.y) < 0.6)
}
