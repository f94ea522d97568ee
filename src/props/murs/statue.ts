// The veiled woman with the star, in weathered limestone on a base that bears the sect's sign.

import { CylinderGeometry, type Group, MeshStandardMaterial, PlaneGeometry } from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { fbm, makeTexture } from '../../world/textures/tex'
import { finalMaterial } from '../final'
import { canvasTexture } from '../manoir-tex'
import {
  FURNITURE_MATERIALS,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  texturedFurnitureMaterial,
} from '../meubles/kit'
import { decodeStatueMesh } from '../sculptures/statues'
import { addMoss, mixFactors, shadeStatueMesh, type Weathering } from './pierre'

/**
 * The height at which base() ends: its last slab starts at 0.9 and is 0.09 thick. Figure, candles
 * and weathering all measure from here, so change both together.
 */
const BASE_TOP = 0.99
const STONE = [0.56, 0.55, 0.52]
const DARK = [0.2, 0.18, 0.15]
const MOSS = [0.2, 0.26, 0.12]
const SOOT = [0.06, 0.055, 0.05]

/**
 * moss() and candleStubs() draw from the same b.R() sequence, so swapping them, or adding a draw
 * to the first, moves everything placed after it.
 */
export function buildStatue(): Group {
  const b = furnitureBuilder(8750)
  base(b)
  // Turned to face −z and set 2.5 mm in front of the 0.86 block, whose side is at -0.43; flush
  // with it, the two surfaces would flicker.
  b.add(new PlaneGeometry(0.62, 0.52).rotateY(Math.PI).translate(0, 0.5, -0.4325), engravingMaterial())
  const { geometry, occlusion } = decodeStatueMesh('statue')
  // The mesh is raised before it is shaded, because weathering() subtracts BASE_TOP from the
  // heights it is given.
  const geo = shadeStatueMesh(geometry.translate(0, BASE_TOP, 0), occlusion, weathering())
  b.parts.push({ geo, mat: statueLimestoneMaterial() })
  moss(b)
  candleStubs(b)
  return finishFurniture(b, 'statue', { box: [1.05, 1.05] })
}

function base(b: FurnitureBuilder): void {
  const stone = statueLimestoneMaterial()
  const slab = (side: number, height: number, y: number, dark?: number) =>
    b.box(side, height, side, 0, y, 0, stone, { dark })
  slab(1.05, 0.12, 0)
  slab(0.98, 0.04, 0.12, 0.6)
  // The four rods lie in the gap between 0.16, where the second slab ends, and 0.2, where the
  // block begins.
  for (const z of [-0.47, 0.47])
    b.cyl(0.025, 0.025, 0.96, 6, 0, 0.18, z, stone, { rz: Math.PI / 2, dark: 0.6 })
  for (const x of [-0.47, 0.47])
    b.cyl(0.025, 0.025, 0.96, 6, x, 0.18, 0, stone, { rx: Math.PI / 2, dark: 0.6 })
  slab(0.86, 0.6, 0.2, 0.6)
  slab(0.92, 0.04, 0.8)
  slab(0.98, 0.06, 0.84)
  slab(1.04, 0.09, 0.9)
}

/** Dark hollows, run-off down the steep faces, moss at the feet and wherever water stands. */
function weathering(): Weathering {
  const [growth, runs, patches] = [fbm(8764, 3, 3), fbm(8765, 24, 2), fbm(8766, 5, 3)]
  return (p, n, open) => {
    const h = p.y - BASE_TOP
    // The angle round the figure as 0 to 1: +x gives 0.5, +z gives 0.75, and the jump from 1 to 0
    // is on the −x side.
    const around = Math.atan2(p.z, p.x) / TAU + 0.5
    const [up, hollow] = [Math.max(0, n.y), 1 - open]
    // An open face looking up gets 1 × 1.1, a closed one looking sideways 0.32 × 0.85, about 0.27.
    const light = (0.32 + 0.68 * open ** 0.7) * (0.85 + 0.25 * up)
    const stone = mixFactors(STONE, DARK, 0.75 * hollow + 0.4 * (patches(3 * around, 0.4 * h) - 0.5)).map(
      c => c * light,
    )
    // The small factor on h draws the noise out into vertical runs. Noise under 0.55 leaves no
    // streak, nor does a level face; noise of 0.75 on an open upright face gives 3.2 × 0.2 × 0.4,
    // about 0.26.
    const streak =
      3.2 *
      Math.max(0, runs(2 * around, 0.04 * h) - 0.55) *
      (0.4 + 0.6 * hollow) *
      Math.max(0, 1 - Math.abs(n.y))
    // The first term is growth from the feet, gone at 0.55 m; the second is standing water, which
    // needs a face both upward and hollow and fades out by 1.4 m.
    const green =
      Math.max(0, 1 - h / 0.55) * (0.5 + 0.5 * up) * (0.4 + growth(4 * around, h)) +
      0.5 * up * hollow * Math.max(0, 1 - h / 1.4)
    // Moss is mixed last, over the soot, and capped at 0.85 so that some stone still shows.
    return mixFactors(mixFactors(stone, SOOT, streak), MOSS, Math.min(0.85, 1.1 * green))
  }
}

function moss(b: FurnitureBuilder): void {
  for (let k = 0; k < 9; k++) {
    const angle = TAU * b.R()
    const distance = 0.33 + 0.08 * b.R()
    addMoss(b, 0.035 + 0.04 * b.R(), 0.45, distance * Math.cos(angle), 1, distance * Math.sin(angle))
  }
}

function candleStubs(b: FurnitureBuilder): void {
  const wax = FURNITURE_MATERIALS.wax()
  for (let k = 0; k < 4; k++) {
    const x = 0.7 * (b.R() - 0.5)
    // At most 0.48 out, plus a foot of radius 0.03, keeps a stub within the slab's edge at -0.52.
    const z = -0.4 - 0.08 * b.R()
    b.cyl(0.025, 0.03, 0.05 + 0.12 * b.R(), 6, x, BASE_TOP, z, wax)
    // down the top slab's edge, and no further
    const run = 0.05 + 0.04 * b.R()
    b.add(new CylinderGeometry(0.008, 0.004, run, 4).translate(x, BASE_TOP - run / 2, -0.522), wax)
  }
}

function statueLimestoneTexture() {
  return makeTexture('calcaire statue', 64, () => {
    const [tone, pits, beds] = [fbm(8761, 4, 4), fbm(8762, 32, 2), fbm(8763, 2, 3)]
    return (u, v) => {
      const a = 182 + 44 * (tone(u, v) - 0.5) - (pits(u, v) > 0.8 ? 16 : 0) + 22 * (beds(u, 0.3 * v) - 0.5)
      return [a, 0.985 * a, 0.955 * a]
    }
  })
}

function statueLimestoneMaterial(): MeshStandardMaterial {
  return finalMaterial('final:meuble:calcaire-statue', () => {
    const map = statueLimestoneTexture()
    // The colour map is also the bump map, so the dark pits read as hollows.
    return texturedFurnitureMaterial(map, {
      flatShading: false,
      bumpMap: map,
      bumpScale: 1.6,
      roughness: 0.88,
    })
  })
}

function engravingMaterial(): MeshStandardMaterial {
  return finalMaterial('final:meuble:œil-gravé-étoile', () => {
    const map = canvasTexture('œil-gravé-étoile', 64, 64, engrave)
    return new MeshStandardMaterial({ map, roughness: 0.95, envMapIntensity: 0 })
  })
}

/** A weeping eye inside an eight-pointed star. */
function engrave(ctx: Context2D): void {
  ctx.fillStyle = '#76726a'
  ctx.fillRect(0, 0, 64, 64)
  // The broad dark star goes first; the thin pale one, 2 pixels smaller, is drawn over its inner
  // side like a lit edge.
  strokeStar(ctx, 29, 12, 3, '#3a3630')
  strokeStar(ctx, 27, 11, 1, '#a8a298')
  ctx.strokeStyle = ctx.fillStyle = '#2a2622'
  ctx.lineWidth = 2.5
  ctx.beginPath()
  ctx.ellipse(32, 32, 11, 5.5, 0, 0, TAU)
  ctx.stroke()
  ctx.beginPath()
  ctx.arc(32, 32, 3.2, 0, TAU)
  ctx.fill()
  ctx.fillStyle = 'rgba(20, 16, 12, 0.5)'
  // Tears 8, 14 and 20 pixels long, twice over; the longest ends at 58, inside the 64-pixel tile.
  for (let k = 0; k < 6; k++) ctx.fillRect(28 + 2 * k, 38, 1, 8 + 6 * (k % 3))
}

function strokeStar(ctx: Context2D, outer: number, inner: number, width: number, colour: string): void {
  ctx.beginPath()
  // Points every 22.5° from the top, outer radius on even k and inner on odd. The first lineTo
  // after beginPath only sets the starting point.
  for (let k = 0; k < 16; k++) {
    const [angle, r] = [(k * Math.PI) / 8 - Math.PI / 2, k % 2 ? inner : outer]
    ctx.lineTo(32 + r * Math.cos(angle), 32 + r * Math.sin(angle))
  }
  ctx.closePath()
  ctx.strokeStyle = colour
  ctx.lineWidth = width
  ctx.stroke()
}
