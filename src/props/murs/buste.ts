// Edmund Ashford in marble, on a fluted column with his name at its foot.

import { CylinderGeometry, type Group, type Material, MeshStandardMaterial, PlaneGeometry } from 'three'
import { mod, TAU } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'
import { finalMaterial } from '../final'
import { canvasTexture } from '../manoir-tex'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  furnitureMaterial,
  type LatheProfile,
  statuaryMarbleMaterial,
  statuaryMarbleTexture,
  texturedFurnitureMaterial,
} from '../meubles/kit'
import { decodeStatueMesh } from '../sculptures/statues'
import { mixFactors, shadeStatueMesh } from './pierre'

// biome-ignore format: profiles
const PROFILES = {
  base: [[0.235, 0], [0.24, 0.03], [0.215, 0.045], [0.2, 0.06], [0.21, 0.075], [0.19, 0.095], [0.18, 0.12], [0, 0.12]],
  capital: [[0.17, 0], [0.185, 0.015], [0.18, 0.03], [0.2, 0.06], [0.24, 0.1], [0.25, 0.11], [0, 0.11]],
  socle: [[0.13, 0], [0.13, 0.015], [0.115, 0.025], [0.07, 0.06], [0.065, 0.08], [0.09, 0.095], [0.1, 0.11], [0, 0.11]],
} satisfies Record<string, LatheProfile>
/**
 * The socle stands at 1.14 and is 0.11 high.
 */
const SOCLE_TOP = 1.25
/** Twenty flutes of six samples. */
const SHAFT_SAMPLES = 120
const [MARBLE, GRIME, YELLOWED] = [
  [0.86, 0.85, 0.82],
  [0.36, 0.33, 0.28],
  [0.84, 0.78, 0.62],
]

/**
 * Stacks the parts by fixed heights: plinth to 0.08, base to 0.2, shaft to 0.98, capital to 1.09,
 * slab to 1.14, socle to 1.25, then the bust. A change to one height has to be carried through to
 * those above it.
 */
export function buildBust(): Group {
  const b = furnitureBuilder(8450)
  column(b)
  // Half a turn makes the plate face −z, the front. The plinth's face lies at −0.25, so the plate
  // stands 1.5 mm proud of it and the two do not flicker.
  b.add(new PlaneGeometry(0.2, 0.05).rotateY(Math.PI).translate(0, 0.04, -0.2515), cartoucheMaterial())
  bust(b)
  // down the edge of the capital's slab
  const wax = new CylinderGeometry(0.012, 0.004, 0.07, 4).translate(0.12, 1.11, -0.262)
  b.add(wax, furnitureMaterial('cire-noire', '#14100e'))
  return finishFurniture(b, 'buste', { box: [0.56, 0.56] })
}

function column(b: FurnitureBuilder): void {
  const [marble, polished] = [statuaryMarbleMaterial(), polishedMarbleMaterial()]
  b.box(0.5, 0.08, 0.5, 0, 0, 0, marble, { dark: 0.7 })
  b.add(furnitureLathe(PROFILES.base, 28).translate(0, 0.08, 0), marble, { dark: 0.7 })
  // The shaft is open at both ends: the base is 0.18 wide in radius where the shaft's 0.175
  // begins, and the capital's 0.17 covers its narrowed top of 0.1645.
  addFlutedShaft(b, polished, 0, 0, 0.2, 0.78, 0.175)
  b.add(furnitureLathe(PROFILES.capital, 28).translate(0, 0.98, 0), marble, { y0: 0.9, y1: 1.2 })
  b.box(0.52, 0.05, 0.52, 0, 1.09, 0, marble, { y0: 0.9, y1: 1.2 })
  b.add(furnitureLathe(PROFILES.socle, 24).translate(0, 1.14, 0), polished, { y0: 1.1, y1: 1.3 })
}

/**
 * Starts from a smooth cylinder on the axis and moves its vertices inward, then out to `x` and
 * `z`. The shift comes last because the angle of each vertex is measured about the origin.
 */
function addFlutedShaft(
  b: FurnitureBuilder,
  material: Material,
  x: number,
  z: number,
  bottom: number,
  height: number,
  radius: number,
): void {
  const shaft = new CylinderGeometry(radius, radius, height, SHAFT_SAMPLES, 1, true).translate(
    0,
    bottom + height / 2,
    0,
  )
  const { position } = shaft.attributes
  for (let k = 0; k < position.count; k++) {
    const y = position.getY(k)
    const angle = Math.atan2(position.getZ(k), position.getX(k))
    // Samples lie 3° apart, and rounding takes the angle back to a whole sample. At the seam,
    // sample 120 and sample 0 both give phase 0, so the edge closes.
    const phase = (Math.round((mod(angle, TAU) / TAU) * SHAFT_SAMPLES) % 6) / 6
    // Within a flute the samples have factors of about 1, 0.954, 0.928, 0.931, 0.963 and 1. The
    // last sample and the first of the next flute keep the full radius, which leaves a flat ridge
    // between them.
    const flute = phase < 0.8 ? 1 - 0.075 * Math.sin((Math.PI * phase) / 0.8) : 1
    // Narrows evenly by 6 % from bottom to top.
    const r = radius * flute * (1 - (0.06 * (y - bottom)) / height)
    position.setXYZ(k, x + r * Math.cos(angle), y, z + r * Math.sin(angle))
  }
  b.add(shaft, material, { y0: 0, y1: 1.3, dark: 0.75, two: true })
}

function bust(b: FurnitureBuilder): void {
  const { geometry, occlusion } = decodeStatueMesh('buste')
  geometry.computeBoundingBox()
  // Puts the lowest point of the mesh on the socle, wherever its own origin lies. The bounding box
  // is null until it has been computed.
  geometry.translate(0, SOCLE_TOP - geometry.boundingBox!.min.y, 0)
  const stains = fbm(8451, 6, 3)
  const geo = shadeStatueMesh(geometry, occlusion, (p, n, open) => {
    // Hollows gather grime: with the noise at 0.5, the share of GRIME is 0 where `open` is 1 and
    // 0.9 where it is 0. The noise shifts that by up to 0.125 either way.
    const grimy = mixFactors(
      MARBLE,
      GRIME,
      0.9 * (1 - open) ** 1.4 + 0.25 * (stains(3 * p.x + 0.5, 2 * p.y) - 0.5),
    )
    // Only faces that look upward turn yellow, by at most 0.35. The darkening comes last and dims
    // every tone alike, down to 0.45 where `open` is 0.
    return mixFactors(grimy, YELLOWED, 0.35 * Math.max(0, n.y)).map(c => c * (0.45 + 0.55 * open ** 0.6))
  })
  b.parts.push({ geo, mat: polishedMarbleMaterial() })
}

function polishedMarbleMaterial(): MeshStandardMaterial {
  return finalMaterial('final:meuble:marbre-statuaire-poli', () => {
    const map = statuaryMarbleTexture()
    return texturedFurnitureMaterial(map, {
      flatShading: false,
      bumpMap: map,
      bumpScale: 0.6,
      roughness: 0.32,
    })
  })
}

function cartoucheMaterial(): MeshStandardMaterial {
  return finalMaterial('final:meuble:cartouche-ashford', () => {
    // The canvas is 4 to 1, like the plate of 0.2 by 0.05, so the letters keep their proportions.
    const map = canvasTexture('cartouche-ashford', 128, 32, (ctx, w, h) => {
      ctx.fillStyle = '#d8d2c4'
      ctx.fillRect(0, 0, w, h)
      ctx.strokeStyle = '#8a8478'
      ctx.lineWidth = 2
      ctx.strokeRect(3, 3, 122, 26)
      ctx.fillStyle = '#3a3630'
      ctx.textAlign = 'center'
      ctx.font = 'bold 13px serif'
      // The last argument condenses the name to 118 pixels if the machine's serif runs wider,
      // which keeps it inside the frame.
      ctx.fillText('EDMUND ASHFORD', w / 2, 15, w - 10)
      ctx.font = '9px serif'
      ctx.fillText('MDCCCXCI', w / 2, 26)
    })
    return new MeshStandardMaterial({ map, roughness: 0.4, envMapIntensity: 0 })
  })
}
