// What holds the tent down: guy ropes with their tensioners, awning poles, foot straps, and stakes in the ground.

import { ConeGeometry, Vector3 } from 'three'
import { UP } from '../../shared/space'
import { block, cylinder, SIDES } from '../vehicules/formes'
import { type BuilderOf, orientGeometry } from './kit'
import { labMaterial } from './matieres'
import { MILITARY_TENT, tentRoofSurface, WALL_POSTS } from './toile'

/**
 * Guy ropes take this size and foot straps the smaller one; the two need the same fields, because
 * stake() types its size from BIG.
 */
const BIG = { length: 0.2, radius: 0.011, hook: 0.045, tip: 0.04, mound: 0.08, heap: 0.024 }
const SMALL = { length: 0.11, radius: 0.0065, hook: 0.028, tip: 0.024, mound: 0.05, heap: 0.016 }
const { hw, hd, ridge, stakes } = MILITARY_TENT
const { at, zF, zB } = tentRoofSurface

type Rigging = BuilderOf<typeof riggingMaterials>
/** Height of the ground under a point of the tent's frame, from its floor. */
type Ground = (x: number, z: number) => number

export function riggingMaterials() {
  return {
    mât: labMaterial('mat', '#3d4033', 0.55, 0.35),
    sangle: labMaterial('sangle-tente', '#34362b', 0.9),
    corde: labMaterial('corde', '#8a8268', 0.9),
    sardine: labMaterial('sardine', '#8e928c', 0.45, 0.35),
    tendeur: labMaterial('tendeur', '#2a2924', 0.7),
    terre: labMaterial('terre-piquet', '#2c241a', 1),
  }
}

/**
 * Answers a new vector, so shared points such as UP and the anchors are never changed.
 */
const moved = (point: Vector3, direction: Vector3, by: number) => point.clone().addScaledVector(direction, by)

export function tentGuyRopes(rigging: Rigging, ground: Ground): void {
  const onGround = (x: number, z: number) => new Vector3(x, ground(x, z), z)
  for (const side of SIDES) {
    // Only the foot is mirrored by side; the anchor has to be on the right side already.
    const rope = (anchor: Vector3, x: number, z: number) => guyRope(rigging, anchor, onGround(side * x, z))
    const eave = (z: number, lift = -0.015) => moved(at(side, z, 0), UP, lift)
    for (const z of WALL_POSTS) rope(eave(z), hw + 1.6, z)
    rope(eave(zF, 0.04), hw + 1.2, zF - 1.3)
    rope(eave(hd), hw + 1.1, hd + 1.35)
    // Both sides tie to the same ridge point, so the two ropes splay out in a V.
    rope(new Vector3(0, ridge + 0.01, zF + 0.015), 0.85, zF - 2.4)
    rope(new Vector3(0, ridge + 0.01, zB - 0.015), 0.85, zB + 2.4)
    const corner = at(side, zF, 0)
    awningPole(rigging, onGround(corner.x - 0.03 * side, zF + 0.03), corner.y)
  }
  const strap = (x: number, z: number, outX: number, outZ: number) =>
    footStrap(rigging, new Vector3(x, 0.035, z), onGround(x + 0.17 * outX, z + 0.17 * outZ))
  for (const side of SIDES) for (const z of stakes.side) strap(side * hw, z, side, 0)
  for (const x of stakes.back) strap(x, hd, 0, 1)
  for (const x of stakes.front) strap(x, -hd, 0, -1)
}

/** Leans away from what pulls at it. Answers where that is tied. */
function stake({ beam, put }: Rigging, foot: Vector3, pulledBy: Vector3, size: typeof BIG): Vector3 {
  // Only the horizontal direction counts. A foot right below its anchor gives a zero vector, and
  // the stake then stands upright.
  const pull = pulledBy.clone().sub(foot).setY(0).normalize()
  // Tilts the stake by atan(0.45), about 24 degrees.
  const axis = moved(UP, pull, -0.45).normalize()
  const top = moved(foot, axis, size.length)
  const bend = moved(top, pull, -size.hook).addScaledVector(UP, 0.008)
  beam(moved(foot, axis, -0.04), top, size.radius, 'sardine')
  beam(top, bend, 0.85 * size.radius, 'sardine', 4)
  beam(bend, moved(bend, UP, -size.tip).addScaledVector(pull, -0.008), 0.85 * size.radius, 'sardine', 4)
  // Turning by the foot's x keeps neighbouring mounds from looking alike.
  put(new ConeGeometry(size.mound, size.heap, 9).rotateY(7 * foot.x), foot.x, foot.y + 0.002, foot.z, 'terre')
  return moved(foot, axis, 0.6 * size.length)
}

function guyRope(rigging: Rigging, anchor: Vector3, foot: Vector3): void {
  const { add, beam } = rigging
  // The rope starts where the stake says it is tied, so the stake has to be built first.
  const knot = stake(rigging, foot, anchor, BIG)
  const along = anchor.clone().sub(knot).normalize()
  const across = along.clone().cross(UP).normalize()
  const tensioner = moved(knot, along, 0.45)
  const tail = moved(tensioner, across, 0.026)
  // From the knot to the tensioner the rope is double, and single from there on. This end starts
  // inside the tensioner's block, which covers the join.
  beam(moved(tensioner, along, 0.04), anchor, 0.006, 'corde', 4)
  for (const s of SIDES)
    beam(moved(knot, across, 0.006 * s), moved(tensioner, across, 0.012 * s), 0.005, 'corde', 3)
  add(orientGeometry(block(0.045, 0.1, 0.014), moved(tensioner, along, 0.02), along, across), 'tendeur')
  beam(tail, moved(tail, UP, -0.15).addScaledVector(along, -0.03), 0.005, 'corde', 3)
  add(orientGeometry(block(0.05, 0.08, 0.01), moved(anchor, along, -0.03), along, across), 'sangle')
}

function awningPole({ beam, box, put }: Rigging, { x, y, z }: Vector3, top: number): void {
  // Sunk 0.05 into the ground, so no gap shows on a slope.
  beam([x, y - 0.05, z], [x, top - 0.02, z], 0.032, 'mât')
  put(cylinder(0.009, 0.12, 4), x, top + 0.02, z, 'mât')
  box(0.12, 0.01, 0.12, x, y + 0.005, z, 'mât')
}

function footStrap(rigging: Rigging, hem: Vector3, foot: Vector3): void {
  // Left unnormalised on purpose: its length is the strap's length, and half of it leads to the
  // strap's middle.
  const along = stake(rigging, foot, hem, SMALL).sub(hem)
  // Horizontal and square to the strap, so the strap's width lies level.
  const across = foot.clone().sub(hem).cross(UP)
  rigging.add(
    orientGeometry(block(0.03, along.length(), 0.004), moved(hem, along, 0.5), along, across),
    'sangle',
  )
}
