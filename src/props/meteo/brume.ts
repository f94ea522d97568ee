// Ground mist: four drifting sheets that follow the relief, thicker in the map's banks of mist, orange over a
// meteorite, and cleared under raised floors.
import { DoubleSide, Float32BufferAttribute, Group, Mesh, MeshBasicMaterial, type Texture } from 'three'
import { clamp, DEGREES } from '../../shared/maths'
import { pointInPolygon, polygonEdgeDistance } from '../../world/geo'
import { mapWeather } from '../../world/outdoors/weather'
import { lightPreset } from '../../world/scene/light-presets'
import { fogTex } from '../../world/textures/textures'
import type { MapWorld, Point2 } from '../../world/types'
import { smoothCopy } from '../final'
import { meteorites } from '../sol/terrain'
import { triangleSoup } from '../vegetation/formes'

/**
 * Added to the share that the weather brings. A word that is absent here, or no word, counts as 0
 * in `fog`.
 */
const FOG_DENSITY: ReadonlyMap<string, number> = new Map([
  ['aucune', 0],
  ['légère', 0.32],
  ['épaisse', 0.62],
])

/** Metres above the ground, and a factor on the opacity. */
const FOG_LAYERS = [
  [0.1, 1],
  [0.32, 0.8],
  [0.62, 0.55],
  [1, 0.32],
] as const

interface MistPoint {
  x: number
  y: number
  z: number
  density: number
  glow: number
}

interface MistGrid {
  points: MistPoint[]
  index: number[]
}

export function fog(world: MapWorld): void {
  const { map } = world
  const { meteo, force, vent, from } = mapWeather(map)
  // In full-strength 'brouillard', 'légère' gives 0.32 + 0.45 = 0.77, while 'épaisse' would give
  // 1.07 and is held at 0.9.
  const base = Math.min(
    0.9,
    (FOG_DENSITY.get(map.fog ?? '') ?? 0) + (meteo === 'brouillard' ? 0.45 * force : 0),
  )
  const banks = map.items.flatMap(o =>
    o.type === 'zone' && o.kind === 'brume' && o.pts && o.pts.length >= 3 ? [o.pts] : [],
  )
  // Without a base or a bank there is nothing to see, so neither the group nor its animation is
  // added.
  if (!base && !banks.length) return

  const grid = mistGrid(world, base, banks)
  // A texture for each sheet, because the animation below gives each its own offset.
  const veils = FOG_LAYERS.map(() => smoothCopy(fogTex()))
  const group = new Group().add(...veils.map((veil, k) => sheet(grid, k, veil, lightPreset(map).mist)))
  group.name = 'brume'
  world.group.add(group)

  const speed = 0.004 + 0.03 * vent
  const [sin, cos] = [Math.sin(from * DEGREES), Math.cos(from * DEGREES)]
  world.anims.push(t => {
    for (let k = 0; k < veils.length; k++) {
      // The offset comes from the time itself, not from sums of steps, so a skipped frame loses
      // nothing. Higher sheets go faster: 1, 1.3, 1.6 and 1.9 times the speed. Raising an offset
      // moves the pattern the other way, hence a wind from 0° carries it towards +z.
      const drift = t * speed * (1 + 0.3 * k)
      veils[k].offset.set(sin * drift + 0.002 * t, -cos * drift)
    }
  })
}

function mistGrid(
  { map, heightAt, decks = [] }: MapWorld,
  base: number,
  banks: readonly Point2[][],
): MistGrid {
  const [width, depth] = map.size
  // About 64 cells along the longer side. A 200 × 100 map has cells of 3.125 m, 64 by 32 of them;
  // a 30 m map stops at 1.5 m, which makes 20.
  const cell = clamp(Math.max(width, depth) / 64, 1.5, 4)
  const [columns, rows] = [Math.ceil(width / cell), Math.ceil(depth / cell)]
  const impacts = meteorites(map)
  const grid: MistGrid = { points: [], index: [] }
  for (let j = 0; j <= rows; j++) {
    for (let i = 0; i <= columns; i++) {
      // The last row and column are pulled back onto the map's edge, so their cells may be
      // narrower.
      const [x, z] = [Math.min(width, i * cell), Math.min(depth, j * cell)]
      const sheltered = decks.some(deck => !deck.brume && deck.at(x, z) !== null)
      const density = sheltered
        ? 0
        : Math.min(
            0.92,
            banks.reduce((sum, bank) => sum + bankDensity(bank, x, z), base),
          )
      // Distance in radii of the closest meteorite. The cap at 2.2 gives a glow of 0 where there
      // is none, and keeps the base of the fractional power from going negative, which would yield
      // NaN.
      const nearest = Math.min(2.2, ...impacts.map(o => Math.hypot(x - o.x, z - o.z) / o.radius))
      const [a, below] = [grid.points.length, grid.points.length + columns + 1]
      grid.points.push({ x, y: heightAt(x, z), z, density, glow: (1 - nearest / 2.2) ** 1.1 })
      // A row has `columns` + 1 points, so `below` is the same column one row on. The last row and
      // column only close the cells before them.
      if (i < columns && j < rows) grid.index.push(a, below, a + 1, a + 1, below, below + 1)
    }
  }
  return grid
}

/** Half its strength on the outline, all of it 15 m inside, none 15 m outside. */
function bankDensity(outline: readonly Point2[], x: number, z: number): number {
  // Positive inside, negative outside. At 7.5 m inside, the strength is 0.55 × 0.75, about 0.41.
  const inward = polygonEdgeDistance(outline, x, z) * (pointInPolygon(outline, x, z) ? 1 : -1)
  return 0.55 * clamp(0.5 + inward / 30, 0, 1)
}

function sheet({ points, index }: MistGrid, k: number, veil: Texture, color: string): Mesh {
  const [height, opacity] = FOG_LAYERS[k]
  // Four components, so that three reads the last as the vertex's opacity. At full glow red rises
  // to 1.75 while green and blue fall to 0.38 and 0.3.
  const colors = points.flatMap(({ density, glow }) => [
    1 + 0.75 * glow,
    1 - 0.62 * glow,
    1 - 0.7 * glow,
    Math.min(0.95, density * opacity * (1 + 0.6 * glow)),
  ])
  // The veil spans 16 m, shifted from sheet to sheet so that the patterns do not coincide.
  const uvs = points.flatMap(({ x, z }) => [x / 16 + 0.37 * k, z / 16 + 0.21 * k])
  const geometry = triangleSoup(points.flatMap(({ x, y, z }) => [x, y + height, z]))
    .setAttribute('color', new Float32BufferAttribute(colors, 4))
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
    .setIndex(index)
  // the veil is white with its pattern in alpha, which an alpha map would not read
  const material = new MeshBasicMaterial({
    color,
    map: veil,
    vertexColors: true,
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
    opacity: 0.26,
  })
  const mesh = new Mesh(geometry, material)
  mesh.renderOrder = 2 + k
  mesh.userData.noPick = true
  return mesh
}
