// The console table, which leans on its wall, with an enamel vase and two candlesticks.

import { type Group, SplineCurve, Vector2 } from 'three'
import {
  addCandle,
  finishFurniture,
  furnitureBuilder,
  type LatheProfile,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
  turnedPost,
} from '../meubles/kit'
import { enamelVaseTexture } from './dessins'
import { SIDES } from './formes'
import { addSeatingPart as add, type SeatingBuilder } from './kit'
import { tintedFoodMaterial as food, reflecting, smoothStuff } from './matieres'

/**
 * Sets a marble-topped table against its wall and dresses it with a vase and two candlesticks, all
 * standing at the height of the top. The vase is the involved part: its outline is smoothed first,
 * then searched for its neck, foot and belly, and those places tell the texture where to paint.
 * Shape and picture therefore stay in step when the profile is edited.
 */
const { abs, min } = Math

/**
 * The slab starts at 0.82 and is 0.05 thick; a change to either must be repeated here.
 */
const TOP = 0.87

// biome-ignore format: profiles
const PROFILES = {
  candlestick: [[0.05, 0], [0.012, 0.03], [0.012, 0.25], [0.03, 0.27], [0, 0.27]],
  vase: [
    [0.056, 0], [0.06, 0.012], [0.05, 0.03], [0.085, 0.08], [0.118, 0.16], [0.112, 0.24], [0.08, 0.31], [0.05, 0.37],
    [0.044, 0.41], [0.056, 0.44], [0.07, 0.455],
  ],
  lip: [[0.066, 0.459], [0.058, 0.452]],
  throat: [[0.058, 0.452], [0.047, 0.432], [0.041, 0.405], [0.03, 0.375], [0, 0.365]],
} as const

export function buildConsole(): Group {
  const b = furnitureBuilder(8500)
  b.box(1.4, 0.05, 0.42, 0, 0.82, 0, M.dmarble())
  b.box(1.3, 0.12, 0.36, 0, 0.7, 0, M.wood())
  // There are legs at the front alone, since the wall carries the back.
  for (const s of SIDES) b.add(turnedPost(0.7, 0.03).translate(0.6 * s, 0, -0.12), M.wood())
  addEnamelVase(b, -0.35, TOP, 0)
  for (const s of SIDES) {
    b.add(lathe(PROFILES.candlestick).translate(0.25 + 0.15 * s, TOP, 0.02), M.brass())
    // The candle starts at 1.14, the top plus the candlestick's height of 0.27.
    addCandle(b, 0.25 + 0.15 * s, 1.14, 0.02, 0.12, 0.014, s < 0)
  }
  return finishFurniture(b, 'console', { box: [1.4, 0.42], top: TOP })
}

/** Its bands are painted where its profile is narrowest, its medallion on its belly. */
function addEnamelVase(b: SeatingBuilder, x: number, y: number, z: number): void {
  // Thirty equal steps give 31 points; with the centre of the base and the two of the lip, the
  // profile has 34.
  const wall = new SplineCurve(PROFILES.vase.map(([r, h]) => new Vector2(r, h))).getSpacedPoints(30)
  const profile: LatheProfile = [[0, 0], ...wall.map(p => [p.x, p.y] as const), ...PROFILES.lip]
  const placeOfLeast = (cost: (r: number, h: number) => number) => {
    const costs = profile.map(([r, h]) => cost(r, h))
    // A place is a point's index over the last index, 33 here, because a lathe spreads v evenly by
    // point and not by length. On a tie the first point wins.
    return costs.indexOf(min(...costs)) / (profile.length - 1)
  }
  const narrowest = (low: number, high: number) =>
    placeOfLeast((r, h) => (h > low && h < high ? r : Infinity))
  const belly = placeOfLeast((_, h) => abs(h - 0.205))
  const map = enamelVaseTexture(belly, narrowest(0.3, 0.43), narrowest(0.02, 0.06))
  const enamel = smoothStuff('vase-émail', { map, roughness: 0.22, ...reflecting(0.9) })
  add(b, lathe(profile, 28).translate(x, y, z), enamel, { smooth: 0.9, dark: 0.85 })
  // The throat begins at the lip's last point, so no gap shows, and closes at the axis to hide the
  // hollow body.
  add(b, lathe(PROFILES.throat, 28).translate(x, y, z), food('col', '#4a4236', 0.6), { smooth: 0.9 })
}
