// Pans and utensils on a wall rail, or on a rack under the ceiling. Each hangs plumb under its hook.

import {
  BoxGeometry,
  CircleGeometry,
  type Group,
  type Material,
  Matrix4,
  Quaternion,
  TorusGeometry,
  Vector3,
} from 'three'
import { boxAt } from '../../shared/shapes'
import { UP } from '../../shared/space'
import type { Triple } from '../../world/types'
import { alignToSegment, axle, CORNERS, layFlat, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
  type Place,
} from '../meubles/kit'
import { vec } from '../meubles/solides'
import { ball, frontLathe, hoop, loftedTube, softEdgeBox } from './formes'
import {
  addBlock,
  addPosed,
  addRailHook,
  type Hook,
  type PartGroup,
  partGroup,
  poseMatrix,
  railArc,
  SMOOTH,
} from './kit'
import {
  castIronMaterial,
  copperMaterial,
  groundEdgeMaterial,
  kitchenBrassMaterial,
  kitchenCutoutMaterial,
  roundTexturedMaterial,
  steelMaterial,
} from './matieres'
import { copperTexture, skimmerTexture, tinningTexture } from './textures'
import { putBloodStain, putOnBothFaces } from './viandes'

/**
 * Hangs pans, ladles and utensils from a rail on the wall, or from a two-bar rack on chains when
 * the variant is non-zero. Pans and the cleaver are modelled in frames of their own, then turned
 * so that the hanging eye is at the origin with the estimated weight below it, and finally moved
 * to a hook. The skimmer is modelled already hanging, and ladles curl over the rail without a
 * hook. The x positions of the various pieces are spread over separate lists and calls, so moving
 * one means checking its neighbours.
 */
const { max, PI, round } = Math

type PanKind = keyof typeof PANS

/** Depth and bottom, as shares of the radius. */
const PANS = {
  casserole: { depth: 0.72, bottom: 0.94 },
  sauteuse: { depth: 0.42, bottom: 0.94 },
  poêle: { depth: 0.3, bottom: 0.74 },
}
/**
 * Thickness of a pan's side and bottom, taken off the outer shell to get the inner one.
 */
const WALL = 0.004
/** The angle at which a handle rises from its pan. */
const RISE = 0.24
const WALL_RAIL = { y: 1.85, z: -0.19, r: 0.011 }
/**
 * The bars run at +z and −z, and ring is the height where the four chains meet.
 */
const RACK = { y: 2.35, z: 0.31, r: 0.0132, ring: 3.05 }
/**
 * The spaces between are taken: ladles hang at −0.48 and 0.82, the skimmer at −0.05, the cleaver
 * at 0.4.
 */
const WALL_PANS: [x: number, kind: PanKind, radius: number, roll: number][] = [
  [-0.68, 'casserole', 0.1, 0.05],
  [-0.28, 'sauteuse', 0.13, -0.04],
  [0.2, 'casserole', 0.11, 0.03],
  [0.6, 'poêle', 0.12, -0.05],
]
/** On both rails; the frying pan only on the front one. */
const RACK_PANS: typeof WALL_PANS = [
  [-0.6, 'casserole', 0.1, -0.05],
  [-0.25, 'sauteuse', 0.12, 0.04],
  [0.25, 'poêle', 0.12, -0.05],
  [0.6, 'casserole', 0.09, 0.04],
]
// biome-ignore format: profiles
const PROFILES = {
  ladle: [
    [0.001, -0.045], [0.03, -0.04], [0.045, -0.015], [0.048, 0.002], [0.044, 0.002], [0.041, -0.014], [0.027, -0.036],
    [0.001, -0.04],
  ],
  wallRosette: [[0.035, 0], [0.034, 0.006], [0.012, 0.012], [0.008, 0.02]],
  ceilingRosette: [[0.07, 0], [0.065, 0.02], [0.02, 0.04], [0.015, 0.06]],
} as const

export function buildPanRack(variant: number): Group {
  const b = furnitureBuilder(9100 + variant, variant ? 5 : 2.2)
  return (variant ? buildCeilingRack : buildWallRail)(b, castIronMaterial())
}

function buildWallRail(b: FurnitureBuilder, iron: Material): Group {
  const { y, z, r } = WALL_RAIL
  const hook = (x: number) => addRailHook(b, x, y, z, r, iron)
  // The rail runs from −0.845 to 0.895, and the knobs at −0.86 and 0.91 cover its ends.
  b.add(axle(r, 1.74, 8).translate(0.025, y, z), iron)
  for (const x of [-0.86, 0.91]) b.add(ball(0.02, x, y, z), iron)
  for (const x of [-0.78, 0.07, 0.86]) {
    // The arm is centred at half the rail's z, so it spans exactly from the wall at 0 to the rail.
    addBlock(b, 0.012, 0.03, 0.19, 0.004, x, 1.835, z / 2, iron)
    b.add(
      hoop(0.016, 0.005)
        .rotateY(PI / 2)
        .translate(x, y, z),
      iron,
    )
    b.add(frontLathe(PROFILES.wallRosette, 8).translate(x, y, 0), iron)
    for (const s of SIDES) b.add(ball(0.005, x + 0.022 * s, y, -0.007), iron)
  }
  // Side −1 turns the openings away from the wall.
  for (const [x, kind, radius, roll] of WALL_PANS) addHangingPan(b, hook(x), kind, radius, -1, roll)
  for (const x of [-0.48, 0.82]) addLadle(b, x, y, z, r)
  addHangingUtensil(b, hook(-0.05), 'écumoire')
  addHangingUtensil(b, hook(0.4), 'couperet')
  return finishFurniture(b, 'casseroles au mur', { wall: true })
}

function buildCeilingRack(b: FurnitureBuilder, iron: Material): Group {
  const { y, z, r } = RACK
  const hook = (x: number, dir: number) => addRailHook(b, x, y, dir * z, r, iron, { dir })
  for (const s of SIDES) b.add(axle(r, 1.6, 8).translate(0, y, s * z), iron)
  for (const x of [-0.8, 0.8]) {
    addBlock(b, 0.03, 0.01, 0.66, 0.004, x, 2.345, 0, iron)
    for (const s of SIDES) b.add(ball(0.022, x, y, s * z), iron)
  }
  addBlock(b, 0.025, 0.01, 0.62, 0.004, 0, 2.345, 0, iron)
  addSuspension(b, iron)
  // Pans open outwards from their own bar. On the +z bar the frying pan's entry becomes a
  // casserole with the same radius, 0.12.
  for (const s of SIDES) {
    for (const [x, kind, radius, roll] of RACK_PANS)
      addHangingPan(b, hook(x, s), s > 0 && kind === 'poêle' ? 'casserole' : kind, radius, s, roll)
  }
  addLadle(b, 0, y, -z, r)
  addHangingUtensil(b, hook(0, 1), 'couperet')
  return finishFurniture(b, 'casseroles au plafond', { flat: true })
}

/** Four chains to a ring, and a twisted bar from there to the ceiling. */
function addSuspension(b: FurnitureBuilder, iron: Material): void {
  b.add(layFlat(hoop(0.05, 0.009)).translate(0, RACK.ring, 0), iron)
  for (const [sx, sz] of CORNERS) {
    b.add(hoop(0.018, 0.005).translate(0.8 * sx, 2.38, RACK.z * sz), iron)
    // The upper ends lie on the ring itself: offsets of 0.04 and 0.03 give a distance of 0.05, its
    // radius.
    addChain(b, [0.8 * sx, 2.39, RACK.z * sz], [0.04 * sx, RACK.ring - 0.01, 0.03 * sz], iron)
  }
  b.beam([-0.05, RACK.ring, 0], [0.05, RACK.ring, 0], 0.008, iron)
  b.beam([0, RACK.ring, 0], [0, 3.12, 0], 0.008, iron)
  b.add(hoop(0.02, 0.006).translate(0, 3.12, 0), iron)
  // The 24 divisions along the height give the twist vertices to turn; with end vertices alone the
  // bar would have no spiral.
  const bar = new BoxGeometry(0.016, 1.75, 0.016, 1, 24, 1).translate(0, 0.875, 0)
  // Nine radians per unit of height make about two and a half turns over 1.75. The bar then rises
  // to span 3.15 to 4.9.
  b.add(displaceVertices(bar, p => p.applyAxisAngle(UP, 9 * p.y)).translate(0, 3.15, 0), iron)
  b.add(hoop(0.02, 0.006).translate(0, 4.9, 0), iron)
  b.add(lathe(PROFILES.ceilingRosette).rotateX(PI).translate(0, 4.99, 0), iron)
}

function addChain(b: FurnitureBuilder, from: Place, to: Place, mat: Material, size = 0.075): void {
  const length = vec(from).distanceTo(vec(to))
  // The pitch is rounded so that whole links fill the distance, with at least one. A rack chain is
  // about 1.04 long, and 1.04 / 0.0585 gives 18 links.
  const count = max(1, round(length / (0.78 * size)))
  for (let k = 0; k < count; k++) {
    // Links stand about 0.084 tall at a pitch near 0.058, so neighbours overlap; turning alternate
    // ones by a quarter makes them look threaded together.
    const link = new TorusGeometry(0.26 * size, 0.06 * size, 3, 5)
      .scale(1, 1.75, 1)
      .rotateY(k % 2 ? PI / 2 : 0)
    b.add(alignToSegment(link.translate(0, (length * (k + 0.5)) / count, 0), from, to), mat)
  }
}

/** It opens towards `side` along z; `roll` turns it about the plumb line. */
function addHangingPan(
  b: FurnitureBuilder,
  { low, w }: Hook,
  kind: PanKind,
  radius: number,
  side = -1,
  roll = 0,
): void {
  const pan = partGroup()
  putPanBody(pan, kind, radius)
  const { ring, middle } = putPanHandle(pan, radius)
  // An estimate of the balance point: a spot inside the pan, moved a quarter of the way to the
  // handle's middle. A casserole of radius 0.1 gets about x = 0.055, y = −0.020.
  const weight = new Vector3(0, -0.45 * PANS[kind].depth * radius, 0).lerp(middle, 0.25)
  // Sends the handle's +x straight up and the pan's opening towards side. The third axis carries
  // side too, which keeps this a rotation and not a mirror image for either value.
  const handleUp = new Matrix4().makeBasis(UP, new Vector3(0, 0, side), new Vector3(side, 0, 0))
  // Both points are turned in place first, since plumbMatrix must see them as the pan will hang.
  // The pan's geometry then goes through the same two turns, handleUp before the swing.
  const hung = plumbMatrix(ring.applyMatrix4(handleUp), weight.applyMatrix4(handleUp)).multiply(handleUp)
  // The eye's inner radius is 0.015 − 0.006 = 0.009, hence the drop that rests its inner edge on
  // the hook. The roll is about the vertical through the eye, so it leaves the balance untouched.
  pan.place(b, poseMatrix(low.x, low.y + w - 0.009, low.z, roll).multiply(hung))
}

/** Brings `eye` to the origin, and `weight` straight under it. */
function plumbMatrix(eye: Vector3, weight: Vector3): Matrix4 {
  // Turns the line from weight to eye upright. The two points must differ, or there is no
  // direction to turn.
  const swing = new Quaternion().setFromUnitVectors(eye.clone().sub(weight).normalize(), UP)
  // Read from right to left: the eye moves to the origin first, so the rotation leaves it there.
  return new Matrix4().makeRotationFromQuaternion(swing).multiply(poseMatrix(-eye.x, -eye.y, -eye.z))
}

/** Its rim lies on y = 0. */
function putPanBody(pan: PartGroup, kind: PanKind, r: number): void {
  // For a casserole of radius 0.1, low is −0.072 and bottom is 0.094. Kinds other than the frying
  // pan are copper outside and tinned inside.
  const [low, bottom, copper] = [-PANS[kind].depth * r, PANS[kind].bottom * r, kind !== 'poêle']
  // The inner shell is set in by the wall's thickness; both profiles share the point at r + 0.004,
  // which closes the rim.
  const [innerLow, inner] = [low + WALL, bottom - WALL]
  // biome-ignore format: a profile
  const outside = lathe([[0.001, low], [bottom - 0.012, low], [bottom, low + 0.008], [r - 0.002, -0.012], [r + 0.004, 0.002]], 12)
  // biome-ignore format: a profile
  const inside = lathe([[r + 0.004, 0.002], [r - WALL, 0.002], [inner, innerLow + 0.008], [inner - 0.012, innerLow], [0.001, innerLow]], 12)
  pan.put(
    outside,
    copper ? roundTexturedMaterial('cuivre-martelé', copperTexture(), 0.3, 0.6) : castIronMaterial(),
    { smooth: copper },
  )
  pan.put(
    inside,
    copper ? roundTexturedMaterial('étamage', tinningTexture(), 0.4, 0.5) : castIronMaterial(),
    { smooth: copper },
  )
}

/** Along +x. Answers the middles of its ring and of its bar. */
function putPanHandle(pan: PartGroup, r: number): { ring: Vector3; middle: Vector3 } {
  // A pan of radius 0.1 gets a handle 0.23 long. The root matrix tilts it by RISE about the point
  // where it meets the pan.
  const [iron, length, root] = [
    castIronMaterial(),
    1.5 * r + 0.08,
    poseMatrix(r + 0.007, -0.012, 0, 0, 0, RISE),
  ]
  // Uses the same matrix as the bar, so the returned points stay on the handle if its slope
  // changes.
  const along = (distance: number) => new Vector3(distance, 0, 0).applyMatrix4(root)
  pan.put(boxAt(0.007, 0.05, 0.03, r + 0.006, -0.032, 0), iron)
  // Two rivets, with one head on the plate outside and another just inside the inner wall.
  for (const y of [-0.02, -0.046]) {
    pan.put(ball(0.0045, r + 0.01, y, 0, [0.6, 1, 1]), copperMaterial(), SMOOTH)
    pan.put(ball(0.004, r - WALL - 0.002, y, 0, [0.6, 1, 1]), copperMaterial(), SMOOTH)
  }
  pan.put(boxAt(length, 0.008, 0.024, length / 2, 0, 0).applyMatrix4(root), iron)
  const eye = layFlat(new TorusGeometry(0.015, 0.006, 3, 10)).scale(1, 0.6, 1)
  // With the hole's radius of 0.009, this offset puts the hole's near edge exactly at the end of
  // the bar. The flattening before it thins the ring without narrowing the hole.
  pan.put(eye.translate(length + 0.009, 0, 0).applyMatrix4(root), iron)
  return { ring: along(length + 0.009), middle: along(length / 2) }
}

/** Its own handle is bent over the rail. */
function addLadle(b: FurnitureBuilder, x: number, y: number, z: number, rail: number, side = -1): void {
  // Rail radius plus the handle's own 0.004, so the bent tube touches the rail without cutting
  // into it.
  const bend = rail + 0.004
  const down = (drop: number, out: number): Triple => [x, y - drop, z + side * (bend + out)]
  const handle = [
    ...railArc(x, y, z, bend, side, PI + 0.7, 0, 9),
    down(0.1, 0),
    down(0.3, 0.004),
    down(0.4, 0.012),
  ]
  b.add(loftedTube(handle, 0.004, { n: 22, rad: 4 }), castIronMaterial())
  // Tilted by 1.2 radians, so the bowl opens towards side, at the lower end of the handle.
  b.add(
    lathe(PROFILES.ladle)
      .rotateX(1.2 * side)
      .translate(...down(0.44, 0.05)),
    castIronMaterial(),
  )
}

function addHangingUtensil(b: FurnitureBuilder, { low, w }: Hook, kind: 'écumoire' | 'couperet'): void {
  // Both utensils have a hanging hole of radius 0.007 (0.011 − 0.004 and 0.01 − 0.003), hence the
  // drop below the hook.
  const pose = poseMatrix(low.x, low.y + w - 0.007, low.z)
  if (kind === 'écumoire') addPosed(b, pose, putSkimmer)
  else
    addPosed(
      b,
      pose.multiply(plumbMatrix(new Vector3(0.17, 0.065, 0), new Vector3(0.06, 0.05, 0))),
      putLightCleaver,
    )
}

function putSkimmer(group: PartGroup): void {
  // The disc has vertices just at its centre and rim, so this makes a shallow cone 12 mm deep:
  // 0.0056 is about 0.075 squared, which leaves the rim near z = 0.
  const dish = displaceVertices(new CircleGeometry(0.075, 16), p =>
    p.setZ(0.012 * (1 - p.lengthSq() / 0.0056)),
  )
  group.put(hoop(0.011, 0.004), castIronMaterial())
  // The handle ends at −0.315 and the dish begins at −0.31, so they overlap by 5 mm.
  group.put(softEdgeBox(0.016, 0.3, 0.005, 0.002).translate(0, -0.165, 0), castIronMaterial())
  group.put(dish.translate(0, -0.385, 0), kitchenCutoutMaterial('écumoire', skimmerTexture()), { two: true })
}

function putLightCleaver(group: PartGroup): void {
  group.put(softEdgeBox(0.2, 0.085, 0.005, 0.002).translate(0.1, 0.0425, 0), steelMaterial())
  group.put(boxAt(0.2, 0.012, 0.0025, 0.1, 0.004, 0), groundEdgeMaterial())
  // This centre is also the eye given to plumbMatrix in addHangingUtensil; change one and the
  // cleaver no longer hangs from its hole.
  group.put(hoop(0.01, 0.003).translate(0.17, 0.065, 0), steelMaterial())
  // The blade's faces are at ±0.0025. The black disc sits at 0.0028 and the blood at 0.0029, so
  // neither sinks into the steel.
  putOnBothFaces(group, 0.007, [0.17, 0.065, 0.0028], M.black())
  group.put(softEdgeBox(0.125, 0.028, 0.022, 0.008).translate(-0.0625, 0.06, 0), M.wood())
  // Rivets lie 0.5 mm outside the handle, whose half thickness is 0.011.
  for (const x of [-0.03, -0.065, -0.1])
    putOnBothFaces(group, 0.0045, [x, 0.06, 0.0115], kitchenBrassMaterial())
  putBloodStain(group, 0.022, [0.07, 0.025, 0.0029], 9157)
  putBloodStain(group, 0.014, [0.14, 0.03, 0.0029], 9164)
  putBloodStain(group, 0.01, [0.04, 0.05, 0.0029], 9171)
}
