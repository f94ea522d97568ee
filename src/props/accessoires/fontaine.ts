// The dry fountain: an octagon of stagnant water and dead leaves round a column with a stone mourner on it.

import { CylinderGeometry, DoubleSide, type Group, type Material, PlaneGeometry, type Texture } from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { fbm, makeTexture } from '../../world/textures/tex'
import { decodeAccessoryMesh, type VertexTint } from '../sculptures/accessoires'
import { Assembly, around, QUARTER, revolveProfile, ribbed, SIDES } from './formes'
import { accColor, accStone, accTextured, grey } from './matieres'

/**
 * Stacks a fountain from the ground up into one Assembly, which merges its parts by material at
 * the end. Wall, water and leaves come first and share one seeded random stream, so an extra draw
 * changes whatever is drawn after it. Column, bowl, plinth and statue then stand at fixed heights
 * that depend on each other. The sculpted statue is used if it can be decoded, otherwise a figure
 * of simple shapes takes its place.
 */
const BASIN = 2.6
/**
 * The bowl ends at 1.55 + 0.35 / 2 = 1.725. The dry disc, 0.04 thick about this height, therefore
 * shows 0.025 above it.
 */
const UPPER_FLOOR = 1.73
/**
 * UPPER_FLOOR plus the plinth's height of 0.25. If either changes, this must follow, or the moss
 * starts at the wrong height.
 */
const STATUE_FEET = 1.98
const LEAF_COLORS = ['#6a3a1a', '#8a5a22', '#4a3018']
// biome-ignore format: (radius, height)
const PLINTH = [[0.5, 0], [0.5, 0.04], [0.46, 0.06], [0.42, 0.2], [0.47, 0.22], [0.47, 0.25], [0, 0.25]] as const

export function buildFountain(): Group {
  const fountain = new Assembly(500)
  basin(fountain, rng(97))
  const column = new CylinderGeometry(0.35, 0.5, 1.4, 8).translate(0, 0.7, 0)
  fountain.addAll(accStone(), {}, column, new CylinderGeometry(1, 0.3, 0.35, 10).translate(0, 1.55, 0))
  const dry = accColor('vasque-seche', '#2a2622', { roughness: 1 })
  fountain.add(new CylinderGeometry(0.85, 0.85, 0.04, 10).translate(0, UPPER_FLOOR, 0), dry)
  const marble = accTextured('final:acc:marbre', marbleTex)
  fountain.add(
    revolveProfile(PLINTH, 8)
      .rotateY(Math.PI / 8)
      .translate(0, UPPER_FLOOR, 0),
    marble,
    { y1: 4 },
  )

  // The tint goes into the decoder, so the mesh joins through `raw` and gets no second shading
  // from `add`.
  const statue = decodeAccessoryMesh('statue', weathering())
  if (statue)
    fountain.raw(
      statue,
      accTextured('final:acc:pierre-statue', statueStoneTex, { flatShading: false, roughness: 0.9 }),
    )
  else fallbackStatue(fountain, marble)
  return fountain.finish('fontaine à sec', { r: 2.9 })
}

function basin(fountain: Assembly, random: Generator): void {
  // Side of an octagon whose sides lie BASIN from the middle: 5.2 × tan 22.5° ≈ 2.15. The walls
  // get 0.06 more, so that they meet at the corners.
  const side = 2 * BASIN * Math.tan(Math.PI / 8)
  const shade = () => uniform(random, 0.9, 1.1)
  for (let k = 0; k < 8; k++) {
    const yaw = QUARTER - (TAU * k) / 8 - Math.PI / 8
    fountain.add(boxAt(side + 0.06, 0.6, 0.35, 0, 0.3, BASIN).rotateY(yaw), accStone(), {
      tint: [shade(), shade(), shade()],
    })
    // every second slab a hair higher: their corners overlap
    fountain.add(boxAt(side + 0.2, 0.1, 0.5, 0, 0.65 + (k % 2) * 0.004, BASIN).rotateY(yaw), accStone(), {
      dark: 0.85,
    })
  }
  const water = new CylinderGeometry(2.5, 2.5, 0.08, 8).rotateY(Math.PI / 8).translate(0, 0.12, 0)
  fountain.add(
    water,
    accColor('eau-croupie', '#1a2016', { roughness: 0.25, metalness: 0.1, envMapIntensity: 1 }),
  )
  for (let k = 0; k < 26; k++) {
    const place = around(TAU * random(), 2.2 * random(), 0.17)
    // Laid flat first, so that the next turn is about the vertical. At 0.17 the leaves lie just
    // above the water, whose top is at 0.12 + 0.04 = 0.16.
    const leaf = new PlaneGeometry(0.14, 0.1)
      .rotateX(-QUARTER)
      .rotateY(6 * random())
      .translate(...place)
    fountain.add(leaf, accColor(`feuilles-mortes-${k % 3}`, LEAF_COLORS[k % 3], { side: DoubleSide }))
  }
}

/** Streaks where the rain runs down, moss in the hollows and at its feet. */
function weathering(): VertexTint {
  const [moss, runs] = [fbm(1511, 3, 3), fbm(1512, 24, 2)]
  // The noise is stretched along the height (0.06 against 0.6 round the figure), which draws it
  // out into long runs. Faces that look straight up or down get no streak.
  return (p, n, open) => {
    const streak =
      2.6 *
      Math.max(0, runs(0.6 * Math.atan2(p.z, p.x) + 2, 0.06 * p.y) - 0.55) *
      Math.max(0, 1 - Math.abs(n.y))
    // Full at the feet, gone 0.4 above them.
    const foot = 0.5 * Math.max(0, 1 - (p.y - STATUE_FEET) / 0.4) * moss(2 * p.x + 1, 2 * p.z + 1)
    const dirt = 1.2 * Math.max(0, n.y) * (1 - open) + foot
    // Green loses least, so dirt looks mossy: with no streak and a dirt of 0.5 the factors are
    // 0.775, 0.94 and 0.7.
    return [0.45, 0.12, 0.6].map(loss => (1 - 0.75 * streak) * (1 - loss * dirt))
  }
}

/** A crude winged figure, for a game that has lost its sculpted one. */
function fallbackStatue(fountain: Assembly, marble: Material): void {
  // The robe reaches from 1.97 to 3.07, so it sinks a little into the plinth and into the head,
  // which starts at 3.025.
  const robe = ribbed(new CylinderGeometry(0.16, 0.3, 1.1, 8, 3), angle => 1 + 0.06 * Math.sin(6 * angle))
  const head = new CylinderGeometry(0.17, 0.16, 0.35, 8)
  const wings = SIDES.map(side =>
    boxAt(0.06, 0.95, 0.45, 0, 0.45, -0.25)
      .rotateX(0.25)
      .rotateY(side * 0.35)
      .translate(side * 0.12, 2.5, -0.1),
  )
  fountain.addAll(marble, { y1: 4 }, robe.translate(0, 2.52, 0), head.translate(0, 3.2, 0), ...wings)
}

function marbleTex(): Texture {
  return makeTexture('marbre sale', 32, () => {
    const clouds = fbm(931, 4, 3)
    return (u, v) => {
      const value = 150 + 70 * clouds(u, v)
      return [value, value - 4, value - 10]
    }
  })
}

function statueStoneTex(): Texture {
  return makeTexture('pierre de statue', 64, () => {
    const [clouds, pits] = [fbm(1501, 5, 4), fbm(1502, 30, 2)]
    return (u, v) => grey(185 + 50 * (clouds(u, v) - 0.5) - (pits(u, v) > 0.8 ? 22 : 0))
  })
}
