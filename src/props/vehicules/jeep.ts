// The army jeep with its hard top, winch and spare wheel. Odd variants have the driver's door shut and the cabin
// dark; from variant 2 on it is the sheriff's, black with his star on the doors.

import { BoxGeometry, type Group, IcosahedronGeometry } from 'three'
import type { ModelInfo } from '../../world/types'
import { displaceVertices } from '../final'
import { block, cylinder, outwards, plane, QUARTER, ring, SIDES, sleeve, wheelArchGeometry } from './formes'
import { flatColorGeometry, jeepMerge, jeepShade, type VehicleBuilder, vehicleBuilder } from './kit'
import { decal, jeepMaterials, paint } from './matieres'
import { jeepWheelParts, mountWheel } from './roues'
import { jeepPlateTexture, jeepTreadTexture, starBadgeTexture } from './textures'
import { jeepWearMaterial } from './usure'

/**
 * Part number i is shaded with this plus i, so adding, dropping or moving a part changes the grain
 * of those after it.
 */
const SEED = 41
/**
 * The front is towards -z. These z values repeat those in INFO.wheels and must change with them.
 * The mud flap hangs behind its axle by flap: 1.25 + 0.5 puts the rear pair at 1.75.
 */
const AXLES = [
  { z: -1.3, inner: 0.47, outer: 0.59, flap: 0.47 },
  { z: 1.25, inner: 0.45, outer: 0.53, flap: 0.5 },
]
const WHEEL_RADIUS = 0.4
/**
 * The open door and its star both hang from this point, so they swing together. Its y is 0, so
 * heights inside the frame are still heights above the ground.
 */
const DOOR_HINGE = [-0.86, 0, -0.42] as const
/**
 * In radians, about 65 degrees. Negative swings outwards: the free edge, 0.95 from the hinge, ends
 * near x = -1.72, z = -0.015.
 */
const DOOR_OPEN = { yaw: -1.13 }

// biome-ignore format: a table
const INFO: ModelInfo = {
  box: [1.9, 4.2],
  wheels: { front: -1.3, rear: 1.25, track: 1.6 },
  spots: [{
    p: [0, 0.9, -2.1], dir: [0, -0.08, -1], heads: [[-0.56, 0.9, -2.01], [0.56, 0.9, -2.01]],
    color: '#fff0cc', power: 160, angle: 0.5, penumbra: 0.55, distance: 48, shadow: true,
  }],
}
const CABIN_LAMP = { y: 1.6, z: 0.15, color: '#ffd9a0', power: 0.45, kind: 'lampe', prio: 3 }

/**
 * Slot names come from the keys of materials, so a misspelt one in a builder fails to compile.
 */
type Jeep = VehicleBuilder<keyof ReturnType<typeof materials>>

export function buildJeep(variant = 0): Group {
  const [shut, sheriff] = [variant % 2 === 1, variant >= 2]
  // The jeep's own shade is full at 2 m instead of 2.6, just over the roof, whose top is at 1.925.
  const jeep = vehicleBuilder(SEED, materials(sheriff), { shade: jeepShade })
  // All of them append to the same list, and a part's place in it sets its grain. They can take
  // the builder's methods apart because none of those relies on "this".
  for (const build of [bonnet, tub, underside, front, rear, wheels, hardTop, fittings, controls, seats])
    build(jeep)
  // The door comes after the shared parts, so they keep the same places, and the same grain,
  // whether it is open or shut.
  if (shut) shutDoor(jeep)
  else openDoor(jeep)
  for (const y of [0.72, 1.02]) jeep.box(0.03, 0.07, 0.05, -0.875, y, -0.42, 'métal')
  if (sheriff) stars(jeep, shut)
  // The copy keeps the lamp out of INFO, which all jeeps share. It is shallow: box, wheels and
  // spots are still the same objects and must not be changed through one model.
  return jeepMerge(jeep.parts, 'jeep', shut ? { ...INFO } : { ...INFO, light: CABIN_LAMP })
}

/**
 * A material is made once for each word and then reused, so the two paints need two words: under a
 * single one, the first jeep built would colour both kinds. The remaining words serve both.
 */
function materials(sheriff: boolean) {
  const { named, plain, metal, tyre, glass, lenses } = jeepMaterials
  const trimWear = { dust: 0.7, chips: 0.6, rust: 0.3 }
  return {
    peinture: sheriff
      ? named('peinture-noire', () => jeepWearMaterial(paint('#141518', 0.35, 0.5, 1)))
      : named('peinture', () => jeepWearMaterial(paint('#58623d', 0.45, 0.45, 0.9))),
    garniture: named('garniture', () => jeepWearMaterial(paint('#1e1f1d', 0.7, 0.25, 0.5), trimWear)),
    métal: metal('métal', '#66686a', 0.38, 0.85),
    pneu: tyre('#7c7c7c', 0.93, jeepTreadTexture(), 2.5),
    vitre: glass(),
    habitacle: plain('habitacle', '#151515', 0.9),
    siège: plain('siège', '#2e2924', 0.7),
    plaque: named('plaque', () => paint('#ffffff', 0.5, 0.3, 0, { map: jeepPlateTexture() })),
    feux: lenses(),
  }
}

function bonnet({ box, bevel }: Jeep): void {
  // Its top is at 1.12 and the lid's underside at 1.11, so the two overlap and no slit shows.
  bevel(1.3, 0.62, 1.5, 0, 0.81, -1.2, 'peinture', 0.04)
  bevel(1.4, 0.08, 1.56, 0, 1.15, -1.2, 'peinture', 0.035)
  for (const s of SIDES) {
    bevel(0.37, 0.06, 1.38, 0.83 * s, 1.03, -1.23, 'peinture', 0.025) // wing
    box(0.04, 0.03, 0.08, 0.69 * s, 1.09, -1.75, 'garniture') // catch
    bevel(0.22, 0.66, 0.05, 0.755 * s, 0.83, -0.47, 'peinture', 0.015) // cowl
  }
}

function tub({ box, bevel, put }: Jeep): void {
  box(1.6, 0.06, 2.34, 0, 0.53, 0.72, 'habitacle')
  // The passenger's panel, with a shallow dent in its outer face. The box is subdivided because
  // only vertices can move: the one at the middle of the face sinks about 8 mm, the next one back
  // about 3 mm, and the edges stay straight against their neighbours.
  const dentedDoor = displaceVertices(new BoxGeometry(0.06, 0.66, 1.23, 1, 2, 4), v => {
    if (v.x >= 0.01) v.x -= 0.028 * Math.max(0, 1 - Math.hypot((v.y - 0.05) / 0.22, (v.z - 0.12) / 0.3)) ** 2
  })
  put(dentedDoor, 0.83, 0.83, 0.165, 'peinture')
  for (const s of SIDES) {
    box(0.06, 0.24, 0.94, 0.83 * s, 1.04, 1.25, 'peinture')
    box(0.06, 0.66, 0.11, 0.83 * s, 0.83, 1.775, 'peinture')
    box(0.2, 0.36, 0.96, 0.7 * s, 0.74, 1.25, 'habitacle') // wheel house
  }
  // round the driver's door
  box(0.06, 0.66, 0.05, -0.83, 0.83, -0.425, 'peinture')
  // With the front post and the sill this leaves a doorway from z = -0.4 to 0.53, open above y =
  // 0.62.
  box(0.06, 0.66, 0.25, -0.83, 0.83, 0.655, 'peinture')
  box(0.06, 0.12, 0.95, -0.83, 0.56, 0.055, 'peinture')
  bevel(1.72, 0.75, 0.12, 0, 0.875, 1.89, 'peinture', 0.03)
}

function underside({ add, box, put }: Jeep): void {
  for (const s of SIDES) {
    // Written out so that x0 is the smaller on both sides; multiplying by s would swap the ends on
    // the left.
    const [x0, x1] = s < 0 ? [-0.99, -0.8] : [0.8, 0.99]
    for (const { z, inner, outer, flap } of AXLES) {
      add(wheelArchGeometry(WHEEL_RADIUS, z, x0, x1, inner, outer, 0.25, Math.PI - 0.25, 6), 'garniture')
      box(0.22, 0.38, 0.012, 0.84 * s, 0.33, z + flap, 'garniture')
    }
  }
  for (const s of SIDES) box(0.1, 0.12, 3.6, 0.45 * s, 0.4, 0, 'garniture')
  for (const { z } of AXLES) {
    put(sleeve(0.045, 1.42, 6, 'x'), 0, WHEEL_RADIUS, z, 'métal')
    put(new IcosahedronGeometry(0.13), 0.12, WHEEL_RADIUS, z, 'métal')
  }
  put(sleeve(0.035, 1.75, 6, 'z'), 0.56, 0.3, 1.2, 'métal') // exhaust
  box(0.2, 0.13, 0.5, 0.56, 0.3, 0.55, 'métal')
}

function front({ box, bevel, put }: Jeep): void {
  box(1.24, 0.5, 0.04, 0, 0.86, -1.96, 'peinture')
  // Seven slots, from x = -0.36 to 0.36. They stand 1 mm before the panel's face at -1.98, or the
  // two would flicker.
  for (let k = -3; k <= 3; k++) put(plane(0.07, 0.36, '-z'), 0.12 * k, 0.86, -1.981, 'garniture')
  // The lens fronts end at z = -2.01, which is where INFO places the heads of the light. Move both
  // together, or beam and halo will leave the lamp.
  for (const x of [-0.56, 0.56]) {
    put(cylinder(0.125, 0.03, 12, 'z'), x, 0.9, -1.975, 'métal')
    // Lenses carry their colour in their vertices. Their material is unlit, so the builder skips
    // the baked shade, which would overwrite that colour.
    put(flatColorGeometry(cylinder(0.1, 0.03, 12, 'z'), '#fff3d2'), x, 0.9, -1.995, 'feux')
    put(flatColorGeometry(block(0.12, 0.05, 0.02), '#c86a10'), 0.8 * x, 0.68, -1.985, 'feux')
  }
  for (const z of [-2.06, 2.05]) bevel(1.9, 0.16, 0.2, 0, 0.5, z, 'garniture', 0.03) // both bumpers
  // the winch: drum, end plates, fairlead, hook
  put(cylinder(0.075, 0.42, 8, 'x'), 0, 0.66, -2.07, 'métal')
  for (const s of SIDES) box(0.07, 0.17, 0.17, 0.25 * s, 0.66, -2.07, 'garniture')
  box(0.22, 0.05, 0.03, 0, 0.64, -2.165, 'métal')
  box(0.04, 0.06, 0.05, 0, 0.6, -2.19, 'métal')
  for (const s of SIDES)
    put(ring(0.045, 0.013, 4, 6, Math.PI).rotateY(QUARTER), 0.6 * s, 0.47, -2.19, 'métal')
}

function rear({ box, put }: Jeep): void {
  box(0.08, 0.08, 0.16, 0, 0.44, 2.19, 'métal')
  for (const x of [-0.7, 0.7]) {
    // The layers step outwards by about a centimetre: tailgate to 1.95, backing plate to 1.962,
    // lenses to 1.972.
    const lens = (h: number, y: number, colour: string) =>
      put(flatColorGeometry(block(0.11, h, 0.02), colour), x, y, 1.962, 'feux')
    box(0.15, 0.31, 0.02, x, 0.88, 1.952, 'garniture')
    lens(0.13, 0.95, '#7a0c08')
    lens(0.05, 0.85, '#b05a0c')
    lens(0.04, 0.79, '#b8b4a8')
  }
  box(0.32, 0.16, 0.012, 0, 0.67, 1.958, 'plaque')
  box(0.14, 0.03, 0.025, 0.45, 1.13, 1.96, 'métal') // handle
  box(0.12, 0.3, 0.1, 0, 1.15, 2, 'métal') // the spare wheel's bracket
}

function wheels(jeep: Jeep): void {
  for (const { z } of AXLES)
    for (const x of [0.8, -0.8]) mountWheel(jeep, jeepWheelParts(), x, WHEEL_RADIUS, z)
  // The spare. Placing a geometry moves it for good, so fresh parts are asked for here too. The
  // turn must come before put, as it pivots about the origin.
  for (const { geo, key } of jeepWheelParts()) jeep.put(geo.rotateX(QUARTER), 0, 1.15, 2.2, key)
}

function hardTop({ box, bevel }: Jeep): void {
  // A lean of 0.18 carries the top edge back to about z = -0.395, under the bar that follows.
  box(1.5, 0.62, 0.04, 0, 1.45, -0.45, 'vitre', 0.18)
  box(1.62, 0.05, 0.06, 0, 1.77, -0.39, 'garniture')
  for (const s of SIDES)
    for (const z of [-0.43, 0.57, 1.8])
      box(0.06, 0.74, 0.07, 0.82 * s, 1.49, z, z < 0 ? 'garniture' : 'peinture')
  bevel(1.7, 0.08, 2.32, 0, 1.885, 0.68, 'peinture', 0.03)
  box(1.4, 0.5, 0.04, 0, 1.5, 1.83, 'vitre')
  // The passenger's window only; the driver's comes with his door, open or shut.
  box(0.03, 0.6, 0.95, 0.84, 1.46, 0.07, 'vitre')
  for (const s of SIDES) box(0.03, 0.6, 1.15, 0.84 * s, 1.46, 1.18, 'vitre')
}

function fittings(jeep: Jeep): void {
  const { box, bevel, put } = jeep
  for (const s of SIDES) {
    // Tilted within the plane of the glass first, then leaned by the windscreen's own 0.18, so
    // that the blade lies along it.
    const wiper = block(0.44, 0.014, 0.014).rotateZ(s < 0 ? 0.1 : 0.16)
    put(wiper.rotateX(0.18), 0.32 * s, 1.2, -0.52, 'garniture')
  }
  for (const s of SIDES) {
    // the mirror: arm, head, glass
    box(0.16, 0.025, 0.025, 0.92 * s, 1.3, -0.36, 'garniture')
    bevel(0.05, 0.15, 0.19, s, 1.37, -0.36, 'garniture', 0.015)
    box(0.04, 0.12, 0.012, s, 1.37, -0.262, 'métal')
  }
  // The driver's side gets its seams from shutDoor, since an open door leaves none.
  seamsAndHandle(jeep, 1)
  for (const y of [0.72, 1.02]) box(0.02, 0.07, 0.05, 0.872, y, -0.4, 'métal')
  put(cylinder(0.05, 0.02, 8, 'x'), -0.865, 1.03, 1.5, 'métal') // fuel cap
}

function seamsAndHandle({ box, put }: Jeep, s: number): void {
  // The panels' outer face is at 0.86, and the seams lie 1 mm outside it.
  for (const z of [-0.41, 0.53]) put(plane(0.008, 0.62, outwards(s)), 0.861 * s, 0.84, z, 'garniture')
  put(plane(0.94, 0.008, outwards(s)), 0.861 * s, 0.54, 0.06, 'garniture')
  box(0.025, 0.03, 0.11, 0.872 * s, 1.05, 0.4, 'métal')
}

function controls({ add, box, put, within }: Jeep): void {
  box(1.55, 0.18, 0.3, 0, 1.22, -0.3, 'habitacle') // dashboard
  box(1.6, 0.6, 0.03, 0, 0.86, -0.432, 'habitacle') // bulkhead
  box(0.26, 0.16, 1, 0, 0.64, 0.05, 'habitacle') // tunnel
  box(0.03, 0.26, 0.03, 0, 0.84, -0.05, 'métal', -0.3)
  // The frame's origin is the hub, and the pitch turns the wheel's face up and back towards the
  // driver. Along local -z the column runs down into the dashboard.
  within([-0.42, 1.3, -0.07], { pitch: -0.55 }, () => {
    add(ring(0.18, 0.022), 'garniture')
    add(cylinder([0.045, 0.05], 0.05, 8, 'z'), 'métal')
    put(cylinder([0.026, 0.032], 0.3, 6, 'z'), 0, 0, -0.17, 'garniture')
    // Moved out first and turned after, so that each spoke swings about the hub: right, left and
    // down, from 0.04 to 0.18, the radius of the rim.
    for (const turn of [0, Math.PI, -QUARTER])
      add(block(0.14, 0.03, 0.014).translate(0.11, 0, 0).rotateZ(turn), 'garniture')
  })
}

function seats({ box, bevel }: Jeep): void {
  for (const x of [-0.42, 0.42]) {
    box(0.4, 0.3, 0.38, x, 0.71, 0.33, 'habitacle')
    bevel(0.5, 0.16, 0.52, x, 0.94, 0.33, 'siège', 0.03)
    // The backrest and the headrest share the lean of 0.17, and the headrest is set further back
    // to follow it.
    bevel(0.5, 0.62, 0.12, x, 1.33, 0.64, 'siège', 0.03, 0.17)
    box(0.28, 0.16, 0.1, x, 1.73, 0.71, 'siège', 0.17)
  }
  box(1.1, 0.3, 0.42, 0, 0.71, 1.3, 'habitacle')
  bevel(1.5, 0.16, 0.48, 0, 0.94, 1.3, 'siège', 0.03)
  bevel(1.5, 0.58, 0.12, 0, 1.31, 1.6, 'siège', 0.03, 0.17)
}

function shutDoor(jeep: Jeep): void {
  // The same size and place as the passenger's panel, mirrored, but without the dent.
  jeep.box(0.06, 0.66, 1.23, -0.83, 0.83, 0.165, 'peinture')
  jeep.box(0.03, 0.6, 0.95, -0.84, 1.46, 0.07, 'vitre')
  seamsAndHandle(jeep, -1)
}

function openDoor({ box, bevel, within }: Jeep): void {
  // Here the door runs along +z from its hinge, with the cabin towards +x: the lining is at 0.035
  // and the handle at -0.04. Shade is baked after the swing, so the light suits the turned faces.
  within(DOOR_HINGE, DOOR_OPEN, () => {
    bevel(0.06, 0.55, 0.95, 0, 0.88, 0.475, 'peinture', 0.015)
    box(0.05, 0.05, 0.95, 0, 1.72, 0.475, 'peinture')
    box(0.05, 0.6, 0.05, 0, 1.44, 0.93, 'peinture')
    box(0.02, 0.5, 0.88, 0.035, 0.88, 0.475, 'habitacle')
    box(0.02, 0.56, 0.88, 0, 1.44, 0.46, 'vitre')
    box(0.025, 0.03, 0.11, -0.04, 1.05, 0.8, 'métal')
  })
}

function stars({ put, within }: Jeep, shut: boolean): void {
  const gloss = { roughness: 0.4, metalness: 0.2, envMapIntensity: 0.6 }
  // Passed as a material, not a slot name, so an army jeep never asks for the texture. Being a
  // decal, it skips the baked shade.
  const star = jeepMaterials.named('etoile', () =>
    decal({ map: starBadgeTexture(), transparent: true, alphaTest: 0.5, ...gloss }),
  )
  put(plane(0.4, 0.4, '+x'), 0.865, 0.9, -0.13, star)
  // On the open door the star is given in the door's frame, 3 mm outside its face at -0.03, and is
  // smaller because that panel is only 0.55 high.
  if (shut) put(plane(0.4, 0.4, '-x'), -0.865, 0.9, -0.13, star)
  else within(DOOR_HINGE, DOOR_OPEN, () => put(plane(0.36, 0.36, '-x'), -0.033, 0.88, 0.3, star))
}
