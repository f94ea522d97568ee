// The mailboxes of four families, each on whatever its owner had to hand. Crane no longer fetches his mail.

import { type BufferGeometry, ExtrudeGeometry, type Group, type Shape, TorusGeometry } from 'three'
import type { Generator } from '../../../shared/random'
import { displaceVertices } from '../../final'
import {
  archShape,
  boxAt,
  bricColorMaterial,
  bricParts,
  bricSurface,
  type Collector,
  drumTex,
  finishBricModel,
  jitter,
  BRIC_MATERIALS as M,
  MILK_CAN,
  pin,
  placeMatrix,
  QUARTER,
  revolveProfile,
  type SubAssembly,
  stencilDecal,
  subAssembly,
  X_AXIS,
  Z_AXIS,
} from '../kit'

/** The straight sides are `WALL` high under a half-round top. */
const [WIDTH, WALL, LENGTH, SHEET] = [0.17, 0.11, 0.47, 0.006]
/**
 * Indexed directly by the variant, so only 0 to 3 will do. `dents` multiplies the depth of the
 * blows, and `flag` is an angle about the pivot: 0.05 lies almost along the box, a quarter turn
 * stands upright. `full` opens the door, adds the mail and makes the box lean.
 */
const MAILBOXES = [
  { name: 'PIKE', paint: '#a02c1c', bare: false, dents: 1, flag: 0.05, full: false, support: woodenPost },
  {
    name: 'HARLAN',
    paint: '#9a9c9a',
    bare: true,
    dents: 1,
    flag: QUARTER,
    full: false,
    support: weldedChain,
  },
  { name: 'MOSS', paint: '#7a3a24', bare: false, dents: 2.2, flag: 0.05, full: false, support: milkCanPost },
  { name: 'CRANE', paint: '#c8c4b4', bare: false, dents: 1, flag: QUARTER, full: true, support: woodenPost },
] as const

export function buildMailbox(variant: number): Group {
  const parts = bricParts(5100 + variant)
  const { name, paint, bare, dents, flag, full, support } = MAILBOXES[variant]
  const box = subAssembly(parts)
  const steel = bricSurface(
    `final:bric:boite:${paint}`,
    () => drumTex(paint),
    bare ? { roughness: 0.4, metalness: 0.6 } : { roughness: 0.6, metalness: 0.3 },
  )
  box.add(dentedShell(dents, parts.R), steel, { y1: 0.3, dark: 0.6 })
  // The back wall ends flush with the shell, from 0.229 to 0.235. The other end is left to the
  // door.
  box.add(pressed(archShape(WIDTH, WALL), SHEET).translate(0, 0, LENGTH / 2 - SHEET), steel, { dark: 0.5 })
  // The door is modelled with its bottom edge at the origin, so turning comes before the move to
  // the front end. At -1.75, about 100 degrees, it drops outwards to just below level.
  const hinge = placeMatrix(full ? -1.75 : 0, 0, 0, 0, 0, -LENGTH / 2)
  box.add(
    pressed(archShape(WIDTH + SHEET, WALL), SHEET)
      .translate(0, 0, -SHEET)
      .applyMatrix4(hinge),
    steel,
    { dark: 0.6 },
  )
  // The handle takes the same matrix as the door, or it would stay behind when the door opens.
  box.add(boxAt(0.03, 0.035, 0.008, 0, 0.185, -0.01).applyMatrix4(hinge), M.iron())
  addFlag(box, flag)
  box.add(stencilDecal(name, 0.07, 0.282).rotateY(-QUARTER).translate(-0.087, 0.065, 0), M.stencil())
  if (full) addMail(box)
  const lean = full ? 0.07 : 0
  // The box's floor is at 1.02, where each support's top surface ends: the iron plates at 1.014
  // plus half of 0.012. Move one and the other must follow.
  box.put(placeMatrix(0, 0, lean, 0, 1.02, 0))
  support(parts, lean)
  return finishBricModel(parts, 'boîte aux lettres', { r: 0.15 })
}

function pressed(shape: Shape, depth: number, steps = 1): BufferGeometry {
  return new ExtrudeGeometry(shape, { depth, steps, bevelEnabled: false, curveSegments: 4 })
}

/**
 * Cutting a smaller arch out of the larger one leaves a sheet-thick tube, open at both ends. Two
 * blows then push its round top inwards, while the straight sides keep their shape.
 */
function dentedShell(force: number, R: Generator): BufferGeometry {
  const section = archShape(WIDTH, WALL)
  section.holes.push(archShape(WIDTH, WALL, SHEET))
  // A blow is an angle over the half-round top, a place along the length, and a depth.
  const blow = (least: number, more: number) => [Math.PI * R(), jitter(R, LENGTH), least + more * R()]
  const dents = [blow(0.012, 0.015), blow(0.01, 0.01)]
  // a dent needs vertices between the two ends
  return displaceVertices(pressed(section, LENGTH, 6).translate(0, 0, -LENGTH / 2), v => {
    if (v.y < WALL) return
    const angle = Math.atan2(v.y - WALL, v.x)
    // The blows add up, each fading smoothly: to about a third at 0.28 radians or 0.077 m from its
    // centre.
    const depth = dents.reduce(
      (sum, [at, z, deep]) => sum + deep * Math.exp(-((angle - at) ** 2) / 0.08 - (v.z - z) ** 2 / 0.006),
      0,
    )
    // Vertices are drawn towards the arch's centre. With a force of 1 and a depth of 0.02, k is
    // 0.765, so a radius of 0.085 shrinks to 0.065; inner and outer faces move together.
    const k = 1 - (force * depth) / (WIDTH / 2)
    v.set(v.x * k, WALL + (v.y - WALL) * k, v.z)
  })
}

/**
 * Both pieces are modelled from the pivot towards the door, so they must turn before they are
 * moved to the pin at 0.07, 0.155.
 */
function addFlag(box: SubAssembly, raised: number): void {
  box.add(pin('x', 0.008, 0.01, 0.091, 0.07, 0.155), M.iron())
  for (const piece of [boxAt(0.004, 0.018, 0.2, 0, 0, -0.1), boxAt(0.004, 0.07, 0.08, 0, 0.02, -0.21)])
    box.add(
      piece.rotateX(raised).translate(0.095, 0.07, 0.155),
      bricColorMaterial('drapeau', '#a01810', { roughness: 0.6 }),
    )
}

/**
 * The letters reach from about -0.14 to -0.29, past the front end at -0.235, so this suits an open
 * door only.
 */
function addMail(box: SubAssembly): void {
  const [{ R }, paper] = [box, bricColorMaterial('papier', '#d8d2c0', { roughness: 0.9 })]
  for (let k = 0; k < 3; k++) {
    const ry = jitter(R, 0.3)
    box.box(0.11 - 0.01 * k, 0.004, 0.15, jitter(R, 0.04), 0.03 + 0.012 * k, -0.215, paper, {
      rx: 0.15 + 0.08 * k,
      ry,
      tint: [1, 1 - 0.08 * k, 1 - 0.15 * k],
    })
  }
  box.cyl(
    0.025,
    0.025,
    0.2,
    8,
    0.03,
    0.05,
    -0.205,
    bricColorMaterial('journal', '#bab4a2', { roughness: 0.95 }),
    { rx: QUARTER + 0.2 },
  )
  box.add(stencilDecal('R.F.D. 2', 0.045, 0.14).rotateY(QUARTER).translate(0.087, 0.03, -0.05), M.stencil())
}

function woodenPost(parts: Collector, lean: number): void {
  parts.plank([0, -0.05, 0], [lean, 1, 0], 0.09, 0.09, { up: Z_AXIS, y1: 1.2 })
  parts.plank([-0.11, 1.008, 0], [0.11, 1.008, 0], 0.025, 0.42)
  parts.plank([0, 0.77, 0.05], [0, 0.99, 0.18], 0.04, 0.03, { up: X_AXIS })
}

function weldedChain(parts: Collector): void {
  // Every other link is turned a quarter. The centres climb by 0.045 from 0.2 to 0.965, less than
  // a link's height, so neighbours interlock; the lowest sinks into the stone, whose top is at
  // 0.18.
  for (let k = 0; k < 18; k++) {
    const link = new TorusGeometry(0.03, 0.009, 4, 8).scale(1, 1.6, 1).rotateY((k % 2) * QUARTER)
    parts.add(link.translate(0.015 * Math.sin(0.35 * k), 0.2 + 0.045 * k, 0), M.rust(), {
      tint: [0.6, 0.55, 0.5],
    })
  }
  parts.box(0.3, 0.2, 0.3, 0, 0.08, 0, M.stone())
  parts.box(0.2, 0.012, 0.36, 0, 1.014, 0, M.iron())
}

function milkCanPost(parts: Collector): void {
  parts.add(revolveProfile(MILK_CAN, 12), M.zinc(), { tint: [0.7, 0.55, 0.45], y1: 0.7 })
  // Centred at 0.81, the pipe spans 0.6 to 1.02 and so meets the plate.
  parts.cyl(0.03, 0.03, 0.42, 7, 0, 0.81, 0, M.rust())
  parts.box(0.2, 0.012, 0.36, 0, 1.014, 0, M.rust())
}
