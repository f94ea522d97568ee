// The Ashfords' arms over the hall's fireplace: a chevron and three stars on chipped red enamel, strapped to the hood.

import type { BufferGeometry, Material, Texture } from 'three'
import { saturate } from '../../../shared/maths'
import { outline, type Profile } from '../../../shared/shapes'
import { fbm, makeTexture } from '../../../world/textures/tex'
import { lerpRgb } from '../../manoir-tex'
import { type FurnitureBuilder, FURNITURE_MATERIALS as M, type Place } from '../../meubles/kit'
import { dome, moveTo, QUARTER, SIDES } from '../../meubles/solides'
import { addChamferedBox, extrudeToRoom, pierced, starPoints } from '../kit'
import { coloured, textured } from '../matieres'
import { shieldOutline } from './foyer'

/**
 * Layers a flat shield in front of a wall plane and ties it back with iron straps. Smaller z is
 * nearer the room, so plate, trim and studs take falling depths counted from the wall passed in,
 * while heights count from the shield's own origin at y. The straps get that wall depth and the
 * depth of the face they hook over, from which they work out how far their bars must reach. The
 * red of the plate is painted by layered noise.
 */
const HIGH = { y1: 4 }
// biome-ignore format: an outline
const CHEVRON: Profile = [[-0.3, -0.12], [0, 0.17], [0.3, -0.12], [0.3, -0.26], [0, 0.03], [-0.3, -0.26]]
// biome-ignore format: places
const STARS = [[-0.21, 0.32], [0.21, 0.32], [0, -0.31]]

const enamelShieldMaterial = textured('écu-émail', enamelTexture, 0.38, { metalness: 0.3 })
const wrought = coloured('fer-forgé', '#36322e', 0.55, 0.55)

export function addArmorialShield(b: FurnitureBuilder, y: number, wall: number): void {
  const [back, field, rim] = [wall - 0.03, wall - 0.07, wall - 0.09]
  const put = (geo: BufferGeometry, at: Place, mat: Material) => b.add(moveTo(geo, at), mat, HIGH)
  put(
    extrudeToRoom(shieldOutline(0.44, 0.54, -0.52, 0.11), 0.02, 0.01, [-0.44, -0.52, 0.88, 1.06], 10),
    [0, y, back],
    enamelShieldMaterial(),
  )
  // The outer line oversteps the plate by 6 mm, hiding its edge, and the hole leaves a band about
  // 5 cm wide at the sides and top.
  const border = pierced(
    shieldOutline(0.446, 0.546, -0.526, 0.115),
    shieldOutline(0.395, 0.495, -0.455, 0.075),
  )
  put(extrudeToRoom(border, 0.008, 0.006, null, 10), [0, y, field], M.brass())
  put(extrudeToRoom(outline(CHEVRON), 0.008, 0.005), [0, y, field], M.gold())
  for (const [x, dy] of STARS)
    put(extrudeToRoom(outline(starPoints(5, 0.07, 0.03)), 0.008), [x, y + dy, field], M.gold())
  // The outline ends where it began, so 18 divisions give 19 points with the last on top of the
  // first; the slice drops it, or two studs would coincide. The 0.418 half-width runs along the
  // middle of the brass band, between 0.395 and 0.446.
  for (const p of shieldOutline(0.418, 0.518, -0.49, 0.1).getSpacedPoints(18).slice(0, 18))
    put(stud(0.011), [p.x, y + p.y, rim], M.brass())
  for (const s of SIDES) hangingStrap(b, 0.24 * s, y + 0.54, wall, rim)
  footStrap(b, y - 0.52, wall, field)
}

function stud(r: number): BufferGeometry {
  // Turning by minus a quarter about x swings the dome's top from +y to -z, out towards the room.
  return dome(r, 6, 3).rotateX(-QUARTER)
}

function boltHead(b: FurnitureBuilder, x: number, y: number, wall: number): void {
  addChamferedBox(b, [0.032, 0.032, 0.016], 0.005, [x, y - 0.016, wall - 0.019], wrought(), {
    ...HIGH,
    ry: 0.3,
  })
}

function hangingStrap(b: FurnitureBuilder, x: number, top: number, wall: number, face: number): void {
  addChamferedBox(b, [0.046, 0.07, 0.01], 0.003, [x, top - 0.055, face - 0.005], wrought(), HIGH)
  b.add(stud(0.009).translate(x, top - 0.035, face - 0.01), wrought(), HIGH)
  // Reaches from the wall to the front of the hooked plate: with face 0.09 before the wall it is
  // 0.1 deep, from wall to wall - 0.1.
  b.box(0.046, 0.01, wall - face + 0.01, x, top + 0.006, (wall + face) / 2 - 0.005, wrought(), HIGH)
  b.box(0.05, 0.26, 0.012, x, top + 0.006, wall - 0.007, wrought(), HIGH)
  for (const s of SIDES)
    b.box(0.024, 0.05, 0.01, x + 0.016 * s, top + 0.25, wall - 0.006, wrought(), { ...HIGH, rz: 0.35 * s })
  for (const dy of [0.12, 0.22]) boltHead(b, x, top + dy, wall)
}

/**
 * Mirrors the hanging strap below the tip: its leg runs down from the point, so the bolts are
 * subtracted from it.
 */
function footStrap(b: FurnitureBuilder, point: number, wall: number, face: number): void {
  addChamferedBox(b, [0.046, 0.08, 0.01], 0.003, [0, point - 0.01, face - 0.01], wrought(), HIGH)
  b.box(0.046, 0.01, wall - face + 0.01, 0, point - 0.014, (wall + face) / 2 - 0.005, wrought(), HIGH)
  b.box(0.046, 0.22, 0.01, 0, point - 0.22, wall - 0.006, wrought(), HIGH)
  for (const dy of [0.08, 0.18]) boltHead(b, 0, point - dy, wall)
}

function enamelTexture(): Texture {
  return makeTexture(
    'écu:émail',
    64,
    () => {
      const [tone, chips, specks] = [fbm(7381, 4, 4), fbm(7382, 10, 3), fbm(7383, 24, 2)]
      return (u, v) => {
        let c = lerpRgb([92, 16, 12], [138, 28, 20], tone(u, v))
        // Extra wear is added at the sides and at high v. Noise of 0.5 stays enamel in the middle,
        // but at u = 0.95, v = 0.9 it scores 0.72 and shows bare metal.
        const chip = chips(u, v) + (v > 0.78 ? 0.1 : 0) + (Math.abs(u - 0.5) > 0.4 ? 0.12 : 0)
        if (chip > 0.7) c = lerpRgb([44, 40, 38], [96, 54, 30], specks(u, v))
        else if (chip > 0.67) c = lerpRgb(c, [30, 20, 18], 0.6)
        // Noise under 0.45 plus at most 0.22 of extra wear stays below 0.67, so a speck cannot
        // land on a chip or its dark rim.
        if (specks(u, v) > 0.82 && chips(u, v) < 0.45) c = lerpRgb(c, [196, 168, 146], 0.3)
        c = lerpRgb(c, [10, 8, 8], 0.6 * saturate(1.5 * (v - 0.55)))
        return lerpRgb(c, [128, 120, 108], 7 * (0.07 - v))
      }
    },
    { h: 80, repeat: false },
  )
}
