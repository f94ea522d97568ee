// What the taxidermist works with: hide, hair, antler, glass eyes, ivory, and walnut for the shields.

import { Color, DoubleSide, MeshStandardMaterial, type MeshStandardMaterialParameters } from 'three'
import { fract, TAU } from '../../shared/maths'
import { fbm, makeTexture, type Rgba } from '../../world/textures/tex'
import { finalMaterial } from '../final'
import { lerpRgb } from '../manoir-tex'
import { furnitureMaterial, texturedFurnitureMaterial, unlitFurnitureMaterial } from '../meubles/kit'

const LOCKS_SIZE = 32
/** The share of the candidate locks that grow, from the innermost shell outwards. */
const LOCK_DENSITY = [0.62, 0.44, 0.27]

/**
 * Functions, so that no texture is painted until a part asks for its material. Those made by
 * trophyMaterial multiply in vertex colours, so their geometry needs a colour attribute.
 */
export const TROPHY_MATERIALS = {
  fur: () => trophyMaterial('peau', { map: furGrainTexture(), roughness: 0.95 }),
  nose: () => trophyMaterial('truffe', { roughness: 0.14, metalness: 0.05 }),
  mouth: () => trophyMaterial('gueule', { roughness: 0.22 }),
  antler: () =>
    trophyMaterial('bois', {
      map: antlerTexture(),
      bumpMap: antlerTexture(),
      bumpScale: 1.2,
      roughness: 0.5,
    }),
  // The alpha test keeps or drops whole texels instead of blending, so the nested shells need no
  // sorting. Both sides are drawn because locks are also seen from behind through the gaps.
  shell: (n: number) =>
    trophyMaterial(`poils:${n}`, { map: furLocksTexture(n), alphaTest: 0.5, roughness: 1, side: DoubleSide }),
  ivory: () => furnitureMaterial('défense', '#ded3b6', { roughness: 0.3 }),
  claw: () => furnitureMaterial('griffe', '#2a2420', { roughness: 0.35 }),
  varnish: () =>
    finalMaterial('final:meuble:noyer-écusson', () =>
      texturedFurnitureMaterial(varnishedWalnutTexture(), { roughness: 0.18, metalness: 0.05 }),
    ),
  catch: () => unlitFurnitureMaterial('reflet-œil', '#fff6e0'),
  pupil: () => furnitureMaterial('pupille-animale', '#030202', { roughness: 0.04, metalness: 0.2 }),
}

export function glassEyeMaterial(colour: string): MeshStandardMaterial {
  return finalMaterial(`final:meuble:œil-de-verre:${colour}`, () => {
    // A little over half the iris colour is given off as light, so the eyes stay visible in a dark
    // room.
    const emissive = new Color(colour).multiplyScalar(0.55)
    return new MeshStandardMaterial({
      color: colour,
      emissive,
      roughness: 0.04,
      metalness: 0.25,
      envMapIntensity: 0,
    })
  })
}

/**
 * The overrides are spread last and so win over the defaults.
 */
function trophyMaterial(key: string, overrides: MeshStandardMaterialParameters): MeshStandardMaterial {
  return finalMaterial(
    `final:meuble:trophée:${key}`,
    () =>
      new MeshStandardMaterial({
        vertexColors: true,
        roughness: 0.9,
        metalness: 0,
        envMapIntensity: 0,
        ...overrides,
      }),
  )
}

function furGrainTexture() {
  return makeTexture('fourrure:grain', 32, () => {
    const [fine, drift] = [fbm(8201, 16, 2), fbm(8202, 3, 2)]
    return (u, v) => {
      // Nine waves across the tile, folded by the absolute value into eighteen strands and bent by
      // the slow noise.
      const hairs = Math.abs(Math.sin(TAU * 9 * u + 5 * drift(u, v))) * (0.6 + 0.4 * fine(0.3 * u, v))
      const g = 150 + 70 * hairs + 60 * (fine(u, 0.2 * v) - 0.5)
      return [g, g, g]
    }
  })
}

function antlerTexture() {
  return makeTexture('bois de cerf', 32, () => {
    const [tone, pearls] = [fbm(8205, 8, 3), fbm(8206, 20, 2)]
    return (u, v) => {
      // The sine is this close to zero only near its crossings, which leaves six thin, wavering
      // furrows across the tile.
      const furrow = Math.abs(Math.sin(TAU * 3 * u + 4 * tone(u, v))) < 0.08
      const g = 165 + 90 * (tone(u, v) - 0.5) + (pearls(u, v) > 0.66 ? 40 : 0) - (furrow ? 45 : 0)
      return [g, g, g]
    }
  })
}

function varnishedWalnutTexture() {
  return makeTexture('noyer verni', 64, () => {
    const [figure, pores] = [fbm(8203, 3, 3), fbm(8204, 24, 2)]
    return (u, v) => {
      const s = Math.sin(Math.PI * (26 * u + 7 * figure(u, v) + 1.5 * pores(u, 0.2 * v)))
      // Squaring s keeps the figure between 0 and 1. With noise from 0 to 1 the blend stays
      // between 0.4 and 0.95, so neither end colour is reached.
      return lerpRgb([42, 20, 10], [118, 62, 30], 0.55 + 0.25 * s * s + 0.3 * (pores(u, v) - 0.5))
    }
  })
}

function furLocksTexture(shell: number) {
  const painter = () => {
    // The locks are grown once for the tile; the function returned then only looks up its texel.
    const locks = growLocks(shell)
    return (_u: number, _v: number, x: number, y: number): Rgba => {
      const q = locks[y * LOCKS_SIZE + x]
      // Outer shells are lighter, as if catching more light. A bright lock can pass 1, hence the
      // clamp.
      const channel = (base: number) => Math.round(255 * Math.min(1, q * (base + 0.06 * shell)))
      return [channel(0.9), channel(0.88), channel(0.85), q ? 255 : 0]
    }
  }
  return makeTexture(`fourrure:mèches:${shell}`, LOCKS_SIZE, painter, { alpha: true })
}

/** Brightness by texel, 0 where no hair grows. Locks run down, drift sideways and pale towards their tips. */
function growLocks(shell: number): Float64Array {
  // A fixed hash, not a random draw: a shell gets the same locks on each run, and a different set
  // from the others.
  const hash = (s: number) => fract(Math.sin(127.1 * s + 311.7 * shell) * 43758.5453)
  const texels = new Float64Array(LOCKS_SIZE * LOCKS_SIZE)
  // Three candidates start in each column. Where two locks cross, the later one overwrites the
  // earlier.
  for (let k = 0; k < LOCKS_SIZE; k++) {
    for (let j = 0; j < 3; j++) {
      if (hash(7 * k + 31 * j) >= LOCK_DENSITY[shell - 1]) continue
      const start = Math.floor(LOCKS_SIZE * hash(13 * k + 17 * j))
      const length = 5 + Math.floor(9 * hash(3 * k + j))
      const brightness = 0.75 + 0.4 * hash(k + 5 * j)
      for (let m = 0; m < length; m++) {
        // Both coordinates wrap, so a lock leaving one edge comes in at the other and the tile
        // repeats without a seam. The column moves one on after every 6 texels.
        const [row, column] = [(start + m) % LOCKS_SIZE, (k + Math.floor(m / 6)) % LOCKS_SIZE]
        // For a length of 10, the factor climbs from 0.85 at the root to 0.985 at the tip. It
        // never reaches 0, which would mean no hair.
        texels[row * LOCKS_SIZE + column] = brightness * (0.85 + (0.15 * m) / length)
      }
    }
  }
  return texels
}
