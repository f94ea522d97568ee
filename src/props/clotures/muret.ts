// One section of a dry-stone wall: courses of field stones round a dark core, under a coping of slabs.
import { BoxGeometry, type BufferGeometry, type Group } from 'three'
import { type Generator, rng } from '../../shared/random'
import { fbm, type Noise } from '../../world/textures/tex'
import type { ModelOptions, Triple } from '../../world/types'
import {
  bakeVertexShade,
  displaceVertices,
  fieldStoneTex,
  finalMaterial,
  mergeByMaterial,
  outdoorRoughMaterial,
} from '../final'
import { partsOf } from '../vegetation/formes'

const HALF = 0.75
/** Where the courses end and the coping begins. */
const COURSES = 1.93
const HEIGHTS = { y0: 0, y1: 2.05 }

/** From afar one sees the faces of its stones alone. */
export function buildDryStoneWall({ lod = false }: ModelOptions = {}): Group {
  // `lod` changes no draw, so the near and the far wall have the same stones in the same places.
  const random = rng(5507)
  const stones = [...courses(random, lod), ...coping(random)]
  // Thinner than the stones, which are at least 0.52 deep, so it shows in the joints alone. Its
  // top at 1.95 ends inside the coping.
  const core = bakeVertexShade(new BoxGeometry(2 * HALF, 1.95, 0.43).translate(0, 0.975, 0), {
    ...HEIGHTS,
    dark: 0.3,
    seed: 5,
  })
  const stone = finalMaterial('final:pierre:muret', () =>
    outdoorRoughMaterial(fieldStoneTex(), { roughness: 0.95, bumpScale: 5 }),
  )
  const joint = finalMaterial('final:pierre:joint', () =>
    outdoorRoughMaterial(null, { color: '#2a2724', roughness: 1 }),
  )
  return mergeByMaterial([...partsOf(stones, stone), { geo: core, mat: joint }], 'muret de pierre')
}

function courses(random: Generator, far: boolean): BufferGeometry[] {
  const noise = fbm(511, 3, 2)
  const stones: BufferGeometry[] = []
  // The last course is cut to fit, and the small margin keeps a rounding error from starting
  // another.
  for (let y = 0; y < COURSES - 1e-9; ) {
    const height = Math.min(COURSES - y, 0.18 + 0.16 * random())
    // Each course starts up to 0.1 before or after the section's end, so upright joints don't line
    // up from one course to the next.
    for (let x = -HALF + (random() - 0.5) * 0.2; x < HALF - 1e-9; ) {
      const length = Math.min(HALF - x, 0.28 + 0.38 * random())
      if (length > 0.06)
        stones.push(fieldStone(random, noise, x + length / 2, y + height / 2, length, height, far))
      x += length
    }
    y += height
  }
  return stones
}

function fieldStone(
  random: Generator,
  noise: Noise,
  x: number,
  y: number,
  length: number,
  height: number,
  far: boolean,
): BufferGeometry {
  // An undivided face takes six indices, so leaving out the first 24 drops the ends, top and
  // bottom. Stones within 0.1 m of the section's end keep all their faces, as they may be seen
  // from the side.
  const parts = far ? 1 : 2
  const stone = new BoxGeometry(
    length - 0.025,
    Math.abs(height - 0.02),
    0.55 + (random() - 0.5) * 0.06,
    parts,
    1,
    parts,
  )
  // the last two of a box's six faces are front and back; the first two are its ends
  if (far) stone.setIndex([...stone.index!.array.slice(Math.abs(x) + length / 2 < HALF - 0.1 ? 24 : 0)])
  // Each stone reads the noise at a place of its own; otherwise stones of one size would be dented
  // alike.
  const offset = 50 * random()
  displaceVertices(stone, v => {
    // The noise depends on position alone. The corners that a box repeats for each face therefore
    // move together, and no seams open.
    const swell = noise(4 * v.x + offset, 4 * v.y + 3 * v.z + offset) - 0.5
    v.set(
      v.x * (1 + swell * 0.14),
      v.y + swell * 0.025,
      v.z * (1 + (noise(5 * v.z + offset, 3 * v.x) - 0.5) * 0.1),
    )
  })
  const bright = 0.78 + 0.35 * random()
  stone.rotateY((random() - 0.5) * 0.06).translate(x, y, (random() - 0.5) * 0.04)
  const seed = Math.floor(1e6 * random())
  const tint: Triple = [bright, bright * (0.97 + 0.05 * random()), bright * (0.94 + 0.06 * random())]
  return bakeVertexShade(stone, { ...HEIGHTS, dark: 0.75, seed, tint })
}

function coping(random: Generator): BufferGeometry[] {
  const slabs: BufferGeometry[] = []
  // Slabs are 0.12 thick about 1.99, so they rest at 1.93, right where the courses end. A
  // remainder of 5 cm or less gets no slab of its own.
  for (let x = -HALF; x < 0.7; ) {
    const length = Math.min(HALF - x, 0.5 + 0.3 * random())
    const slab = new BoxGeometry(length - 0.02, 0.12, 0.69)
      .rotateY((random() - 0.5) * 0.05)
      .translate(x + length / 2, 1.99, 0)
    slabs.push(bakeVertexShade(slab, { ...HEIGHTS, dark: 0.85, seed: Math.floor(1e6 * random()) }))
    x += length
  }
  return slabs
}
