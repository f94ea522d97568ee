// Hand tools. Shovel, pitchfork and rake stand along +y with their heads at the origin; the saw lies along +x.

import { CircleGeometry, ExtrudeGeometry, Path, PlaneGeometry } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import { outline, type Profile } from '../../../shared/shapes'
import { displaceVertices } from '../../final'
import {
  brassMaterial,
  bricColorMaterial,
  flatShape,
  hoop,
  BRIC_MATERIALS as M,
  type PartTarget,
  pin,
  remapUv,
  SIDES,
  times,
} from '../kit'

/**
 * The angle by which the shovel's blade swings towards -z from the line of its handle.
 */
const BLADE_TILT = 0.28
// biome-ignore format: an outline
const SAW_HANDLE: Profile = [
  [0.012, 0.135], [-0.04, 0.16], [-0.1, 0.155], [-0.145, 0.11], [-0.15, 0.05], [-0.128, -0.005], [-0.09, -0.03],
  [-0.05, -0.022], [-0.02, -0.01], [0.012, 0],
]
// biome-ignore format: places
const SAW_RIVETS = [[-0.02, 0.03], [-0.02, 0.105], [-0.125, 0.07]]
// biome-ignore format: an outline
const SOCKET_PLATE: Profile = [[-0.11, 0], [0.11, 0], [0.026, 0.06], [-0.026, 0.06]]
// biome-ignore format: a path
const FORK_BAR = [[-0.08, -0.08, 0], [-0.04, -0.055, 0], [0, -0.045, 0], [0.04, -0.055, 0], [0.08, -0.08, 0]]

export function addShovel(tool: PartTarget): void {
  // The plane is only a grid: e goes from -1 to 1 across the blade and t from 0 at the top to 1 at
  // the tip. The half width grows from 0.115 to 0.127 at t = 0.6, then follows an ellipse. The max
  // keeps rounding from putting a negative number under the root, and the added 0.004 keeps the
  // tip from closing to a point. The e * e term bends both sides back by 0.032, making a dish.
  const blade = displaceVertices(new PlaneGeometry(2, 1, 6, 6), v => {
    const [e, t] = [v.x, 0.5 - v.y]
    const half =
      t < 0.6 ? 0.115 + 0.02 * t : 0.127 * Math.sqrt(Math.max(0, 1 - ((t - 0.6) / 0.4) ** 2)) + 0.004
    v.set(e * half, -0.3 * t * Math.cos(BLADE_TILT), -0.3 * t * Math.sin(BLADE_TILT) - 0.032 * e * e + 0.01)
  })
  tool.add(
    remapUv(blade, (u, v) => [u, 1 - v]),
    M.steel(),
    { dark: 0.6, two: true },
  )
  for (const side of SIDES) tool.box(0.075, 0.008, 0.026, 0.07 * side, 0.002, 0.012, M.steel())
  tool.add(flatShape(SOCKET_PLATE).translate(0, -0.015, 0.016), M.steel(), { two: true })
  addSocket(tool, 0, 0.17, 0.026, 0.021, M.steel())
  // The handle starts at 0.07, inside a socket that reaches 0.17. In all three long tools the two
  // overlap like this, and the socket's radius has to stay larger than the handle's.
  addToolHandle(tool, 0.07, 1.22)
}

export function addPitchfork(tool: PartTarget): void {
  for (const x of [-0.075, -0.025, 0.025, 0.075]) {
    // biome-ignore format: a path
    const tine = [[0.3 * x, -0.035, 0], [x, -0.075, 0], [x, -0.2, -0.008], [1.02 * x, -0.33, -0.03], [1.03 * x, -0.39, -0.055]]
    // One radius for each of the five points, thinning towards the tip.
    tool.tube(tine, [0.0065, 0.006, 0.005, 0.0035, 0.0015], 5, M.iron(), { dark: 0.7 })
  }
  tool.tube(FORK_BAR, 0.008, 5, M.iron())
  addSocket(tool, -0.05, 0.11, 0.019, 0.019)
  tool.add(hoop(0.0195, 0.003, 0.112, 3, 8), M.iron())
  addToolHandle(tool, 0.04, 1.25, 0.016)
}

export function addRake(tool: PartTarget): void {
  tool.box(0.38, 0.02, 0.018, 0, 0, 0, M.iron())
  // Twelve teeth from -0.176 to 0.176, centred on the bar.
  for (const x of times(12, k => -0.176 + 0.032 * k))
    tool.tube(
      [
        [x, 0, 0.005],
        [x, -0.005, 0.04],
        [x, -0.016, 0.07],
      ],
      [0.004, 0.0033, 0.0018],
      4,
      M.iron(),
    )
  // The two stays run in from the bar to y = 0.12, where the socket, which begins at 0.11, hides
  // their ends.
  for (const s of SIDES)
    tool.tube(
      [
        [0.15 * s, 0.008, 0],
        [0.1 * s, 0.06, 0],
        [0.04 * s, 0.1, 0],
        [0.012 * s, 0.12, 0],
      ],
      0.004,
      4,
      M.iron(),
    )
  addSocket(tool, 0.11, 0.2, 0.018, 0.017)
  addToolHandle(tool, 0.15, 1.45, 0.015)
}

export function addSaw(tool: PartTarget): void {
  // Each tooth is two points, its tip at 0.7 of the pitch and its root at the end, so the steep
  // side faces the toe. Seventy of them reach 70 * 0.0085 = 0.595, just short of the blade's end
  // at 0.6.
  const teeth = times(
    70,
    (k): Profile => [
      [0.0085 * k + 0.00595, -0.006],
      [0.0085 * (k + 1), 0],
    ],
  ).flat()
  const blade = flatShape([[0, 0], ...teeth, [0.6, 0.05], [-0.005, 0.12], [-0.005, 0]])
  tool.add(blade, M.steel(), { uv: 1 / 0.3, dark: 0.85, two: true })
  const shape = outline(SAW_HANDLE)
  // The grip hole must be in the shape before the extrusion, which builds its triangles at once.
  shape.holes.push(new Path().absellipse(-0.078, 0.072, 0.03, 0.042, 0, TAU))
  const handle = new ExtrudeGeometry(shape, {
    depth: 0.02,
    bevelThickness: 0.003,
    bevelSize: 0.003,
    bevelSegments: 1,
    curveSegments: 8,
  })
  // Moving the handle back by half its depth puts the blade, at z = 0, in the middle of the wood.
  tool.add(handle.translate(0, 0, -0.01), bricColorMaterial('poignee-scie', '#6a3a1e', { roughness: 0.55 }), {
    dark: 0.85,
  })
  for (const [x, y] of SAW_RIVETS)
    for (const turn of [0, Math.PI])
      tool.add(
        new CircleGeometry(0.0065, 6).translate(0, 0, 0.0135).rotateY(turn).translate(x, y, 0),
        brassMaterial(),
      )
}

/** A little bowed, thinner towards its rounded end. */
function addToolHandle(tool: PartTarget, y0: number, y1: number, r = 0.017): void {
  // The sine is zero at both ends, so the bow leaves them on the axis. The end cap adds an eighth
  // point, and the list of radii needs its eighth entry to match.
  const points = times(7, k => [0.004 * Math.sin((Math.PI * k) / 6), lerp(y0, y1, k / 6), 0])
  tool.tube(
    [...points, [0, y1 + 0.6 * r, 0]],
    [...times(7, k => r * (1 - 0.02 * k)), 0.55 * r],
    6,
    M.handle(),
    { dark: 0.8 },
  )
}

function addSocket(
  tool: PartTarget,
  y0: number,
  y1: number,
  r0: number,
  r1: number,
  material = M.iron(),
): void {
  tool.tube(
    times(3, k => [0, lerp(y0, y1, k / 2), 0]),
    [r0, (r0 + r1) / 2, r1],
    7,
    material,
    { dark: 0.7 },
  )
  // The rivet sits on the -z side, at 0.6 of the socket's height.
  tool.add(pin('z', 0.004, 0.006, 0, lerp(y0, y1, 0.6), -r1 - 0.001, 5), material)
}
