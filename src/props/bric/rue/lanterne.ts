// A red paraffin lantern on an iron crook. Its flame glows, but asks for no light.

import { DoubleSide, type Group } from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../../effects/air/flammes'
import { TAU } from '../../../shared/maths'
import {
  around,
  bricColorMaterial,
  bricParts,
  finishBricModel,
  hoop,
  lanternGlassMaterial,
  BRIC_MATERIALS as M,
  paintedSteelMaterial,
  pin,
  placeMatrix,
  revolveProfile,
  SIDES,
  type SubAssembly,
  subAssembly,
  times,
} from '../kit'

// biome-ignore format: profiles
const PROFILES = {
  fount: [[0, 0], [0.085, 0], [0.095, 0.012], [0.095, 0.05], [0.082, 0.062], [0.05, 0.068], [0.05, 0.075], [0, 0.075]],
  globe: [[0.045, 0.075], [0.065, 0.11], [0.072, 0.16], [0.062, 0.21], [0.04, 0.25]],
  soot: [[0.065, 0.2], [0.06, 0.218], [0.047, 0.245]],
  wire: [[0.05, 0.078], [0.075, 0.12], [0.08, 0.165], [0.068, 0.215], [0.045, 0.252]],
  top: [[0, 0.262], [0.04, 0.25], [0.07, 0.262], [0.075, 0.272], [0.05, 0.29], [0.03, 0.31], [0.03, 0.33], [0.045, 0.34], [0, 0.35]],
  guard: [[0.088, 0.04], [0.1, 0.12], [0.1, 0.27], [0.06, 0.3]],
} as const
// biome-ignore format: paths
const PATHS = {
  crook: [[0, -0.1, 0], [0.01, 1.2, 0], [0, 2.1, 0]],
  hook: [[0, 2.1, 0], [-0.06, 2.2, 0], [-0.2, 2.24, 0], [-0.34, 2.2, 0], [-0.4, 2.12, 0]],
  bail: [[-0.1, 0.27, 0], [-0.08, 0.38, 0], [0, 0.42, 0], [0.08, 0.38, 0], [0.1, 0.27, 0]],
}

export function buildCrookLantern(): Group {
  const parts = bricParts(5300)
  // The foot starts 0.1 below the ground, and the last point is also the hook's first, so the two
  // tubes join.
  parts.tube(PATHS.crook, [0.032, 0.03, 0.026], 6, M.iron(), { y1: 2.2 })
  parts.tube(PATHS.hook, 0.016, 6, M.iron())
  const lantern = subAssembly(parts)
  addLantern(lantern)
  // The bail's top is 0.42 above the lantern's base, so 1.7 hangs it at 2.12, the very end of the
  // hook.
  lantern.put(placeMatrix(0, 0, 0, -0.4, 1.7, 0))
  // The flame is added outside the sub-assembly, in the model's own coordinates: 1.8 is 0.1 above
  // the lantern's base, within the globe. If the lantern moves, these numbers must move too.
  parts.add(candleFlameGeometry(-0.4, 1.8, 0, 0.06, 0.3), candleFlameMaterial())
  return finishBricModel(parts, 'lanterne sur crosse', { r: 0.1 })
}

function addLantern(lantern: SubAssembly): void {
  const [paint, iron] = [paintedSteelMaterial('#7a2418'), M.iron()]
  // The cage wires and the slots in the chimney share these six angles.
  const sixths = times(6, k => (TAU * k) / 6)
  lantern.add(revolveProfile(PROFILES.fount, 14), paint, { y1: 0.4 })
  lantern.cyl(0.015, 0.015, 0.02, 6, 0.06, 0.068, 0.03, iron)
  // Multiplying the radius by the side mirrors one profile into two arms. They pass through 0.1,
  // 0.27, where the bail's ends are fixed.
  for (const side of SIDES)
    lantern.tube(
      PROFILES.guard.map(([r, y]) => [r * side, y, 0]),
      0.009,
      6,
      paint,
    )
  lantern.add(revolveProfile(PROFILES.globe, 14), lanternGlassMaterial())
  // The soot band runs 1 to 4 mm outside the glass, so the two surfaces don't fight. It is an open
  // strip, hence both sides are drawn.
  lantern.add(
    revolveProfile(PROFILES.soot, 14),
    bricColorMaterial('suie', '#1c1612', { roughness: 1, side: DoubleSide }),
    { dark: 1 },
  )
  // The extra 0.3 keeps the wires out of line with the slots above.
  for (const angle of sixths)
    lantern.tube(
      PROFILES.wire.map(([r, y]) => around(angle + 0.3, r + 0.006, y)),
      0.002,
      3,
      iron,
    )
  // The hoop's outer edge, 0.081 + 0.003, just touches the inside of the wires at their widest.
  lantern.add(hoop(0.081, 0.003, 0.165, 3, 14), iron)
  // The burner stands on the fount's top: 0.085 less half of 0.02 is 0.075.
  lantern.cyl(0.02, 0.024, 0.02, 8, 0, 0.085, 0, iron)
  lantern.add(pin('z', 0.008, 0.004, 0.03, 0.085), iron)
  lantern.add(revolveProfile(PROFILES.top, 12), paint, { y1: 0.4 })
  // The negative angle turns each slot to face outwards, 1 mm proud of the neck's 0.03 radius.
  for (const angle of sixths)
    lantern.box(0.012, 0.006, 0.004, ...around(angle, 0.031, 0.32), M.dark(), { ry: -angle })
  lantern.tube(PATHS.bail, 0.003, 4, iron)
}
