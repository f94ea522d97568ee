// What lies where a tree was smashed: chips, strips of bark, twigs and sprigs, as a scatter and one by one.
import { BoxGeometry, type Group, type Material, PlaneGeometry, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { bakeVertexShade, mergeByMaterial } from '../final'
import type { Part } from '../types'
import { limbBetween } from './formes'
import { barkMaterial, brokenWoodMaterial, needleMaterial } from './matieres'

/**
 * The literal names form the type of a piece, so a name added here also needs a case in
 * `piecePart`.
 */
export const DEBRIS_PIECES = ['copeau', 'écorce', 'brindille', 'rameau'] as const

/**
 * Shared by the scatter and the single pieces, so that both look alike; the seed is added at each
 * use.
 */
const CHIP_SHADE = { y0: 0, y1: 0.1, dark: 0.7, uvScale: 0.3 }
const SPRIG_SHADE = { y0: 0, y1: 1, dark: 0.6, two: true }

/**
 * The seed is a constant, so each call lays out the same 36 pieces, which are then merged by
 * material.
 */
export function buildTreeDebris(): Group {
  const seed = hashStr('débris de bois')
  const random = rng(seed)
  const bark = barkMaterial('épinette')
  const spot = (radius: number, y: number) => {
    // The square root spreads the pieces evenly over the disc; a plain draw would heap them in the
    // middle. A draw of 0.25 lands at half the radius.
    const [angle, distance] = [random() * TAU, Math.sqrt(random()) * radius]
    return new Vector3(Math.cos(angle) * distance, y, Math.sin(angle) * distance)
  }
  const parts: Part[] = []
  for (let k = 0; k < 24; k++) {
    const { x, y, z } = spot(1.9, 0.02)
    const chip = new BoxGeometry(0.05 + random() * 0.07, 0.03, 0.2 + random() * 0.5)
      .rotateX((random() - 0.5) * 0.3)
      .rotateY(random() * Math.PI)
      .translate(x, y, z)
    const geo = bakeVertexShade(chip, { ...CHIP_SHADE, seed: seed + k })
    // Drawn after the shape: a little over half of the chips show broken wood, the others bark.
    parts.push({ geo, mat: random() < 0.55 ? brokenWoodMaterial() : bark })
  }
  for (let k = 0; k < 7; k++) {
    // The start is 3 cm up, which is also the radius there, so the thick end rests on the ground.
    const start = spot(1.6, 0.03)
    const [angle, length] = [random() * TAU, 0.6 + random() * 0.8]
    const end = new Vector3(start.x + Math.cos(angle) * length, 0.06, start.z + Math.sin(angle) * length)
    parts.push({ geo: limbBetween(start, end, 0.03, 0.008, seed + 40 + k, 4), mat: bark })
  }
  for (let k = 0; k < 5; k++) {
    const { x, y, z } = spot(1.5, 0.05)
    const sprig = new PlaneGeometry(0.5 + random() * 0.4, 0.8 + random() * 0.5)
      .rotateX(-Math.PI / 2 + (random() - 0.5) * 0.3)
      .rotateY(random() * Math.PI)
      .translate(x, y, z)
    parts.push({
      geo: bakeVertexShade(sprig, { ...SPRIG_SHADE, seed: seed + 60 + k }),
      mat: needleMaterial('sapin'),
    })
  }
  return mergeByMaterial(parts, 'débris de bois')
}

/**
 * A single piece lies about the origin, to be placed by its caller. Its seed comes from its name,
 * so a kind has one shape.
 */
export function buildTreeDebrisPiece(piece: (typeof DEBRIS_PIECES)[number]): Group {
  return mergeByMaterial([piecePart(piece, hashStr(`débris:${piece}`))], `débris ${piece}`)
}

function piecePart(piece: (typeof DEBRIS_PIECES)[number], seed: number): Part {
  const chip = (width: number, length: number, mat: Material): Part => ({
    geo: bakeVertexShade(new BoxGeometry(width, 0.03, length).translate(0, 0.015, 0), {
      ...CHIP_SHADE,
      seed,
    }),
    mat,
  })
  switch (piece) {
    case 'brindille': {
      // A single draw bends the twig's end up to 0.1 to either side.
      const end = new Vector3(0.45, 0.05, (rng(seed)() - 0.5) * 0.2)
      return {
        geo: limbBetween(new Vector3(-0.45, 0.03, 0), end, 0.03, 0.008, seed, 4),
        mat: barkMaterial('épinette'),
      }
    }
    case 'rameau': {
      // Laid flat without the random tilt of the scatter, 4 cm above the ground.
      const sprig = new PlaneGeometry(0.55, 0.85).rotateX(-Math.PI / 2).translate(0, 0.04, 0)
      return { geo: bakeVertexShade(sprig, { ...SPRIG_SHADE, seed }), mat: needleMaterial('sapin') }
    }
    // Bark and chip are the same box in other proportions and material: the bark wider and
    // shorter, the chip narrow and long.
    case 'écorce':
      return chip(0.11, 0.3, barkMaterial('épinette'))
    case 'copeau':
      return chip(0.06, 0.36, brokenWoodMaterial())
  }
}
