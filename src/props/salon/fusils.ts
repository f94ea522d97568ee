// The guns of the cabinet, standing on their butts: a hammer shotgun, a lever carbine, a scoped rifle, a heavy rifle.

import { type Texture, TorusGeometry } from 'three'
import { outline, type Profile } from '../../shared/shapes'
import { fbm, makeTexture } from '../../world/textures/tex'
import { lerpRgb } from '../manoir-tex'
import { type FurnitureBuilder, FURNITURE_MATERIALS as M, type Place } from '../meubles/kit'
import { ball, hoop, moveTo, QUARTER, RIGHT, SIDES } from '../meubles/solides'
import { addChamferedBox, addTurned, extrudeToRoom, salonBoxUv } from './kit'
import { coloured, textured } from './matieres'

// biome-ignore format: outlines
const PROFILES = {
  straight: [[-0.05, 0], [0.06, 0], [0.05, 0.08], [0.032, 0.22], [0.022, 0.3], [0.03, 0.33], [0.02, 0.36], [0.018, 0.4], [-0.015, 0.4],
    [-0.02, 0.32], [-0.035, 0.18], [-0.05, 0.03]],
  pistolGrip: [[-0.06, 0], [0.068, 0], [0.058, 0.07], [0.04, 0.2], [0.028, 0.29], [0.044, 0.31], [0.036, 0.345], [0.02, 0.37], [0.02, 0.4],
    [-0.016, 0.4], [-0.018, 0.33], [-0.03, 0.2], [-0.046, 0.09], [-0.06, 0.02]],
  scope: [[0.016, 0], [0.016, 0.05], [0.011, 0.07], [0.011, 0.24], [0.019, 0.27], [0.019, 0.32]],
} satisfies Record<string, Profile>
/** `barrel` is its radius at the breech and at the muzzle. */
const GUNS = [
  { action: 'hammers', length: 1.18, stock: 'pistolGrip', barrel: [0.011, 0.0095] },
  { action: 'lever', length: 1, stock: 'straight', barrel: [0.011, 0.0085] },
  { action: 'bolt', length: 1.12, stock: 'straight', barrel: [0.011, 0.0085] },
  { action: 'plain', length: 1.2, stock: 'pistolGrip', barrel: [0.012, 0.011] },
] as const

const stockWalnutMaterial = textured('noyer-crosse', stockWalnutTexture, 0.38)
const caseHardenedMaterial = textured('jaspé', caseHardenedTexture, 0.3, { metalness: 0.7 })
const steel = coloured('acier-bronzé', '#1e2128', 0.3, 0.75, { envMapIntensity: 0.4 })

/**
 * `y` is the floor of the butt, and everything else is measured up from it. The stock's outline
 * ends at the wrist, 0.4 up, the action fills the space to the breech at 0.51, and the barrel runs
 * on to the gun's own length. The side towards +x carries the trigger and guard, the side towards
 * -x the sights.
 */
export function addLongGun(b: FurnitureBuilder, kind: number, x: number, y: number, z: number): void {
  const { action, length, stock, barrel } = GUNS[kind]
  const [wrist, breech, muzzle] = [y + 0.4, y + 0.51, y + length]
  // The bevel adds to the depth on both faces, so callers offset z by half the total: 0.026 + 2 *
  // 0.008 = 0.042 gives the stock's 0.021, and 0.02 + 2 * 0.006 the fore-end's 0.016.
  const wood = (points: Profile, depth: number, bevel: number, at: Place) =>
    b.add(
      moveTo(salonBoxUv(extrudeToRoom(outline(points.map(([px, py]) => [-px, py])), depth, bevel), 0.3), at),
      stockWalnutMaterial(),
    )
  wood(PROFILES[stock], 0.026, 0.008, [x, y, z + 0.021])
  // The plate is just wider than the foot of the stock standing on it: 0.112 for an outline 0.11
  // wide, 0.13 for one of 0.128.
  b.box(
    stock === 'straight' ? 0.112 : 0.13,
    0.012,
    0.04,
    x + 0.004,
    y,
    z,
    action === 'lever' ? M.brass() : M.iron(),
  )
  if (action === 'lever') leverAction(b, x, wrist, z)
  else lockwork(b, x, wrist, z, action)
  const double = action === 'hammers'
  // The paired barrels lie 0.021 apart with a breech radius of 0.011, so they just touch there and
  // part slightly towards the muzzle. The strip added next runs along the gap.
  for (const dz of double ? [-0.0105, 0.0105] : [0])
    b.cyl(barrel[0], barrel[1], muzzle - breech, 8, x - (double ? 0.004 : 0.002), breech, z + dz, steel())
  if (double) b.box(0.005, muzzle - breech, 0.008, x - 0.014, breech, z, steel())
  b.box(0.006, 0.008, 0.003, x - 0.014, muzzle - 0.012, z, M.brass())
  const fore = action === 'lever' ? 0.16 : 0.26
  // biome-ignore format: an outline
  wood([[-0.004, 0], [0.032, 0.02], [0.032, fore], [0.014, fore + 0.03], [-0.004, fore + 0.03]], 0.02, 0.006, [x, breech, z + 0.016])
  for (const at of [
    [x + 0.045, y + 0.12, z],
    [x + 0.034, breech + 0.22, z],
  ] as const)
    b.add(hoop(0.012, 0.0025, 3, 8, at, RIGHT), M.iron())
  if (action !== 'bolt') return
  // The scope's outline starts at 0.02 above the wrist, and both mounts meet its narrow stretch,
  // from 0.07 to 0.24 along the profile. Moving one without the other would put a mount on a
  // flared end.
  addTurned(b, PROFILES.scope, 10, [x - 0.045, wrist + 0.02, z], steel())
  for (const dy of [0.09, 0.2]) b.box(0.03, 0.014, 0.016, x - 0.028, wrist + dy, z, steel())
}

function leverAction(b: FurnitureBuilder, x: number, y: number, z: number): void {
  addChamferedBox(b, [0.034, 0.12, 0.03], 0.006, [x, y, z], M.brass())
  // The ring covers 234 of 360 degrees and is turned so that its opening faces the receiver,
  // leaving a loop that stands out towards +x.
  b.add(
    new TorusGeometry(0.03, 0.005, 4, 10, 1.3 * Math.PI)
      .rotateZ(-QUARTER - 0.4)
      .translate(x + 0.04, y + 0.02, z),
    steel(),
  )
  // Starts 0.12 above the wrist and is 0.48 long, so it ends at y + 1 of the gun, level with the
  // muzzle of the carbine, whose length is 1.
  b.cyl(0.008, 0.008, 0.48, 8, x + 0.016, y + 0.12, z, steel())
}

/**
 * Serves every action but the lever. All get the receiver, guard and trigger; the pair of hammers
 * and the bolt handle depend on `action`, and 'plain' gets neither.
 */
function lockwork(b: FurnitureBuilder, x: number, y: number, z: number, action: string): void {
  addChamferedBox(b, [0.034, 0.11, 0.034], 0.006, [x, y, z], caseHardenedMaterial(), { wuv: 0.1 })
  // Squashed along x before it is moved, so that the scale does not also shrink the offset.
  b.add(
    new TorusGeometry(0.024, 0.004, 4, 8, Math.PI)
      .rotateZ(-QUARTER)
      .scale(0.8, 1, 1)
      .translate(x + 0.014, y + 0.004, z),
    steel(),
  )
  b.box(0.012, 0.004, 0.004, x + 0.024, y - 0.004, z, steel(), { rz: 0.4 })
  for (const s of action === 'hammers' ? SIDES : []) {
    b.box(0.006, 0.05, 0.006, x - 0.02, y + 0.04, z + 0.019 * s, caseHardenedMaterial(), { rz: 0.4 })
    b.box(0.012, 0.008, 0.008, x - 0.03, y + 0.08, z + 0.019 * s, caseHardenedMaterial())
  }
  if (action !== 'bolt') return
  // The handle leans out to -z, and the ball takes the same end point; the two must move together.
  b.beam([x - 0.01, y + 0.08, z - 0.02], [x + 0.01, y + 0.08, z - 0.07], 0.004, steel())
  b.add(ball(0.009, [x + 0.01, y + 0.08, z - 0.07], 6, 4), steel())
}

function stockWalnutTexture(): Texture {
  return makeTexture('noyer de crosse', 32, () => {
    const [wander, tone] = [fbm(7911, 2, 4), fbm(7912, 8, 3)]
    return (u, v) =>
      lerpRgb(
        [44, 24, 12],
        [118, 70, 34],
        0.2 * Math.sin(40 * u + 10 * wander(u, v)) + 0.3 * tone(u, v) + 0.35,
      )
  })
}

function caseHardenedTexture(): Texture {
  return makeTexture('acier jaspé', 16, () => {
    const heat = fbm(7921, 3, 3)
    return (u, v) => {
      const n = heat(u, v)
      // Four flat colours with hard borders at 0.4, 0.55 and 0.7 of a single noise, so the patches
      // follow its contours and a colour mostly borders its neighbours in that order.
      if (n < 0.55) return n < 0.4 ? [70, 76, 96] : [120, 96, 60]
      return n < 0.7 ? [140, 140, 136] : [60, 50, 70]
    }
  })
}
