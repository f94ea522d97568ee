// Work left standing: three tools against a wall, a log half sawn on its horse, a grindstone.

import { ConeGeometry, DoubleSide, type Group, Matrix4, Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import { displaceVertices } from '../../final'
import {
  alignMatrix,
  around,
  bricColorMaterial,
  bricMatte,
  bricParts,
  type Collector,
  finishBricModel,
  flatShape,
  BRIC_MATERIALS as M,
  ON_GROUND,
  pickBoard,
  pin,
  placeMatrix,
  plankGeometry,
  putZincBucket,
  QUARTER,
  SIDES,
  subAssembly,
  times,
  vec,
  Z_AXIS,
} from '../kit'
import { addPitchfork, addRake, addSaw, addShovel } from './outils-a-main'

/**
 * The shovel's handle ends at z = -0.2 + 1.22 * sin(0.33) = 0.195 and the rake's head is put at
 * 0.19, so the tools meet one wall. Another angle needs new starting points.
 */
const LEAN = 0.33
/** The axis of the log in the sawhorse's V, its radius, and where the saw has bitten. */
const LOG = { y: 0.5 + 0.155 / Math.sin(Math.atan2(0.22, 0.35)), z: 0.0024, r: 0.13, kerf: 0.52 }

export function buildTools(variant: number): Group {
  // The variant must be 0, 1 or 2; any other value picks undefined and the call throws.
  return [leaningTools, sawhorse, grindstone][variant](bricParts(3700 + variant))
}

function leaningTools(parts: Collector): Group {
  // One sub-assembly serves all three tools in turn: each is built around the origin and put in
  // place before the next is begun.
  const tool = subAssembly(parts)
  const axis = new Vector3(0, Math.cos(LEAN), Math.sin(LEAN))
  addShovel(tool)
  tool.put(alignMatrix([-0.3, 0, -0.2], axis, Z_AXIS, 0.06), ON_GROUND)
  addPitchfork(tool)
  // applyAxisAngle alters the vector it is called on, and the rake further down still reads axis.
  tool.put(
    alignMatrix([0.05, 0, -0.21], vec(axis).applyAxisAngle(vec(Z_AXIS), 0.05), Z_AXIS, -0.1),
    ON_GROUND,
  )
  addRake(tool)
  // The rake's axis points down, so its head is at the top.
  tool.put(alignMatrix([0.38, 1.45, 0.19], [0.08, -axis.y, -axis.z]), ON_GROUND)
  return finishBricModel(parts, 'outils', { r: 0.25 })
}

function sawhorse(parts: Collector): Group {
  const [piece, bark] = [subAssembly(parts), M.bark()]
  addTrestle(parts)
  piece
    .log(1.3, LOG.r, { n: 10, jit: 0.04, slant: 0.04, bark })
    .put(placeMatrix(0.3, 0, 0, 0.12, LOG.y, LOG.z))
  addKerf(parts)
  piece
    .log(0.3, 0.1274, { n: 10, jit: 0.04, slant: 0.02, bark })
    .put(placeMatrix(0, 0.5, 0, 0.82, 0, -0.42), ON_GROUND)
  addSaw(piece)
  // The saw's +x follows along and its +y follows back. The two are at right angles, -0.69 * -0.72
  // + -0.72 * 0.69 = 0, and their cross product completes a basis that neither skews nor mirrors
  // the blade.
  const [along, back] = [new Vector3(0, -0.69, -0.72).normalize(), new Vector3(0, -0.72, 0.69).normalize()]
  piece.put(
    new Matrix4().makeBasis(along, back, vec(along).cross(back)).setPosition(-0.366, 0.6, 0.12),
    ON_GROUND,
  )
  return finishBricModel(parts, 'chevalet', { r: 0.5 })
}

/**
 * The legs of a pair stand 0.052 apart in x, so they pass each other without touching. They cross
 * at y = 0.425 + 0.05 * 0.85 / 0.54 = 0.504, close to the pin and to the 0.5 from which LOG.y is
 * reckoned. There 0.155 is the log's radius plus half a leg's thickness; new leg sizes mean a new
 * log height.
 */
function addTrestle(parts: Collector): void {
  const length = Math.hypot(0.85, 0.54)
  for (const x of [-0.3, 0.3]) {
    for (const side of SIDES) {
      const leg = plankGeometry(length + 0.04, 0.05, 0.05, 0.006, ...pickBoard(parts.R, length))
      parts.add(
        leg.applyMatrix4(
          placeMatrix(0, side * QUARTER, Math.atan2(0.85, 0.54), x + 0.026 * side, 0.425, 0.05 * side),
        ),
        M.boards(),
        { y1: 0.9 },
      )
    }
  }
  for (const x of [-0.3, 0.3]) parts.add(pin('x', 0.008, 0.13, x, 0.5, LOG.z, 5), M.iron())
  for (const [y, z] of [
    [0.5, -0.0426],
    [0.19, 0.24],
    [0.19, -0.24],
  ])
    parts.plank([-0.37, y, z], [0.37, y, z], 0.05, 0.03, { y1: 0.9 })
}

/** The cut, and the dust under it. */
function addKerf(parts: Collector): void {
  const { R } = parts
  const [r, dust] = [LOG.r + 0.003, bricMatte('sciure', '#c4a478')]
  // The arc covers the top of the log and ends where its height is 0.02, so the straight line that
  // closes the shape is the bottom of the cut, just above the log's centre. The extra 0.003 of
  // radius lets the dark edge show through the bark.
  const arc = times(9, k => Math.acos(0.02 / r) * (k / 4 - 1))
  const kerf = flatShape(arc.map(t => [r * Math.sin(t), r * Math.cos(t)]))
  parts.add(
    kerf.rotateY(QUARTER).translate(LOG.kerf, LOG.y, LOG.z),
    bricColorMaterial('fente', '#140e0a', { roughness: 1, side: DoubleSide }),
  )
  const heap = displaceVertices(new ConeGeometry(0.17, 0.035, 10, 2), v => {
    v.x *= 1 + 0.12 * Math.sin(23 * v.z)
    v.z *= 0.8 + 0.1 * Math.cos(17 * v.x)
  })
  // Half the cone's height, which sets its base on the ground.
  parts.add(heap.translate(LOG.kerf, 0.0175, 0.02), dust, { dark: 0.85 })
  for (let k = 0; k < 40; k++) {
    const [dx, y, z] = around(TAU * R(), 0.12 + 0.3 * R(), 0.0015)
    parts.box(0.008 + 0.01 * R(), 0.003, 0.008 + 0.01 * R(), LOG.kerf + dx, y, z, dust)
  }
}

function grindstone(parts: Collector): Group {
  parts.add(pin('x', 0.32, 0.1, 0, 0.7, 0, 14), M.stone())
  for (const x of [-0.14, 0.14])
    for (const side of SIDES)
      parts.box(0.06, 0.75, 0.06, x, 0.37, 0.3 * side, M.plank(), { rx: -0.15 * side })
  // The tops of these rails are at 0.65 + 0.03 = 0.68, exactly where the axle of radius 0.02
  // centred on 0.7 rests.
  for (const x of [-0.14, 0.14]) parts.box(0.06, 0.06, 0.7, x, 0.65, 0, M.plank())
  parts.add(pin('x', 0.02, 0.5, 0, 0.7, 0, 5), M.iron())
  // The crank begins just past the axle's end at x = 0.25, and the grip goes through its lower
  // end.
  parts.box(0.03, 0.2, 0.03, 0.27, 0.62, 0, M.iron())
  parts.add(pin('x', 0.014, 0.1, 0.32, 0.53), M.cut())
  putZincBucket(parts, { fill: 0.2, bail: 1.2 }, placeMatrix(0, 0.6, 0, 0.47, 0, -0.3))
  return finishBricModel(parts, 'meule', { r: 0.45 })
}
