// What Dada stands on, as his boots hear it: stairs, carpets and rooms indoors; decks, water, paths and the
// terrain outdoors.
import { roomStyle } from '../../props/manoir/style'
import { clamp, pointInPolygon, saturate } from '../../shared/maths'
import { inBounds, polylineDistance, toBuildingLocal } from '../../world/geo'
import { renderMode } from '../../world/models/catalog'
import type { MapItem, MapWorld, Point2, WorldPoly } from '../../world/types'
import type { Surface } from './pas-recettes'
import { type FootstepSurface, isSurface } from './pas-synthese'

/** Metres of water from which the ground is a puddle. */
const FLAQUE = 0.006
/**
 * Also the fallback of solDedans: outside any room, and for a room whose style and material are in
 * neither table.
 */
const PLANCHER: FootstepSurface = { sol: 'bois', creux: 0.2 }
const DALLES: FootstepSurface = { sol: 'pierre', net: true }

const FLOOR_STYLE_SURFACES = new Map<string, FootstepSurface>([
  ['marbre', { sol: 'carrelage', marbre: true }],
  ['cuisine', { sol: 'carrelage' }],
  ['parquet', { sol: 'bois', creux: 0.15 }],
  ['planches', { sol: 'bois', creux: 0.5 }],
  ['dalles', DALLES],
  ['ciment', DALLES],
  ['moquette', { sol: 'tapis' }],
  ['terre', { sol: 'terre' }],
])
/**
 * Consulted only when FLOOR_STYLE_SURFACES has no entry for the room's style.
 */
const ROOM_FLOOR_SURFACES = new Map<string | undefined, FootstepSurface>([
  ['plancher', PLANCHER],
  ['parquet', { sol: 'bois', creux: 0.15 }],
  ['carrelage', { sol: 'carrelage' }],
  ['marbre', { sol: 'carrelage', marbre: true }],
  ['tapis', { sol: 'tapis' }],
  ['béton', DALLES],
  ['pierre', DALLES],
  ['terre battue', { sol: 'terre' }],
  ['métal', { sol: 'metal' }],
])
const GROUND_SURFACES = new Map<string | undefined, Surface>([
  ['herbe', 'herbe'],
  ['herbe_haute', 'herbe'],
  ['terre', 'terre'],
  ['boue', 'boue'],
  ['gravier', 'gravier'],
  ['sable', 'sable'],
  ['roche', 'pierre'],
  ['pave', 'pierre'],
  ['neige', 'neige'],
])
/**
 * A kind that is not listed gives no surface, so solDehors skips that path and the ground under it
 * is heard.
 */
const PATH_SURFACES = new Map<string, Surface>([
  ['chemin', 'terre'],
  ['sentier', 'terre'],
  ['route', 'pierre'],
  ['voie ferrée', 'gravier'],
  ['rivière', 'flaque'],
  ['ruisseau', 'flaque'],
])

/**
 * Filled once per world by tapisDe: a carpet added to the map's items after the first step is not
 * noticed. Weak keys let a world that is dropped take its list along.
 */
const _tapis = new WeakMap<MapWorld, MapItem[]>()

/** At a point of the floor `floor`, for somebody whose feet are at height `y`. */
export function solDedans(
  world: MapWorld,
  x: number,
  z: number,
  y: number,
  floor: string | null,
): FootstepSurface {
  // Stairs come before rooms and carpets, because a flight can lie inside a room's outline and has
  // a surface and reverberation of its own.
  const marche = escalier(world, x, z, y)
  if (marche) return marche
  const room = piece(world, x, z, floor)
  const etage = world.floors.find(({ id }) => id === floor)
  // Without a room the value is 0.3, which Footsteps.pas rounds to fifths: 0.3 becomes 0.4, just
  // over its threshold, so a faint echo remains.
  const salle = room ? roomReverb(room.pts, room.o.height ?? etage?.height ?? 2.8) : 0.3
  if (tapisDe(world).some(tapis => tapis.floor === floor && surTapis(tapis, x, z)))
    return { sol: 'tapis', salle }
  if (!room) return { ...PLANCHER, salle }
  const style = renderMode() === 'final' ? roomStyle(room.o, etage ?? { elevation: 0 }).floor : ''
  return {
    ...(FLOOR_STYLE_SURFACES.get(style) ?? ROOM_FLOOR_SURFACES.get(room.o.floorMat) ?? PLANCHER),
    salle,
  }
}

export function solDehors(
  world: MapWorld,
  x: number,
  z: number,
  y: number,
  mouille: number,
): FootstepSurface {
  // Decks are tried first: a bridge stands over the water or path that the later tests would find
  // at the same x and z.
  const plancher = pont(world, x, z, y)
  if (plancher) return { sol: plancher, creux: 1, mouille }
  const sol = terrain(world, x, z)
  // Mud stays mud under a puddle, but fully wet. Any other ground turns into the puddle itself.
  if ((world.puddles?.depthAt(x, z) ?? 0) > FLAQUE)
    return sol === 'boue' ? { sol, mouille: 1 } : { sol: 'flaque' }
  // Water must stand more than FLAQUE above the ground. A world without heightAt uses the height
  // of the feet instead.
  if (sousEau(world, x, z, (world.heightAt?.(x, z) ?? y) + FLAQUE)) return { sol: 'flaque' }
  for (const { o, bb } of world.blockers?.paths ?? []) {
    const surface = PATH_SURFACES.get(o.kind ?? 'chemin')
    const e = (o.width ?? 3) / 2
    // The box is grown by half the width, since the path reaches that far beyond its line: 1.5 m
    // for the default width of 3. The first path in the list that fits wins.
    const pres = x >= bb[0] - e && z >= bb[1] - e && x <= bb[2] + e && z <= bb[3] + e
    if (surface && pres && polylineDistance(o.pts!, x, z) <= e) return { sol: surface, mouille }
  }
  return { sol, mouille }
}

function escalier({ stairs, floors }: MapWorld, x: number, z: number, y: number): FootstepSurface | null {
  for (const volee of stairs) {
    const { w, d, e0, e1, from } = volee
    const [u, v] = toBuildingLocal(volee, x, z)
    if (Math.abs(u) > w / 2 || Math.abs(v) > d / 2) continue
    // The flight rises from e0 at v = d/2 to e1 at v = -d/2. With e0 = 0, e1 = 3, d = 4 and v = 1
    // the step is at 0.75 m. Feet more than 0.4 m from it are on another level.
    if (Math.abs(e0 + ((e1 - e0) * (d / 2 - v)) / d - y) > 0.4) continue
    // A flight that descends, or that starts on a floor below -0.5 m, is stone. A floor that is
    // not found counts as 0.
    if (e1 < e0 || (floors.find(({ id }) => id === from)?.elevation ?? 0) < -0.5)
      return { ...DALLES, salle: 0.6 }
    // A runner lies down the middle.
    if (Math.abs(u) < 0.31 * w) return { sol: 'tapis', dessous: 'bois', salle: 0.4 }
    return { sol: 'bois', creux: 0.5, salle: 0.4 }
  }
  return null
}

/** The smallest room round a point. */
function piece(
  world: MapWorld,
  x: number,
  z: number,
  floor: string | null,
): Pick<WorldPoly, 'o' | 'pts'> | null {
  // A polygon without a floor, or a null `floor`, matches on every level. Sorting by area lets a
  // small room win over a larger one that surrounds it.
  const autour = world.polys
    .filter(poly => poly.o.type === 'room' && (!poly.floor || !floor || poly.floor === floor))
    .filter(({ bb, pts }) => inBounds(bb, x, z) && pointInPolygon(pts, x, z))
    .sort((a, b) => aire(a.pts) - aire(b.pts))
  const o = autour[0]?.o ?? world.polyAt(x, z, floor)
  return o?.pts ? { o, pts: o.pts } : null
}

/** 0 for 50 m³, 1 for 5,000. */
function roomReverb(outline: readonly Point2[], height: number): number {
  // 10 m by 10 m by 4 m is 400 m³: (2.6 - 1.7) / 2 gives about 0.45. The floor of 1 keeps an
  // outline without area from reaching the logarithm as 0.
  return saturate((Math.log10(Math.max(1, aire(outline) * height)) - 1.7) / 2)
}

/**
 * The shoelace formula. For the first point, `at(-1)` is the last one, which closes the outline,
 * and the absolute value accepts either winding.
 */
function aire(pts: readonly Point2[]): number {
  return (
    Math.abs(pts.reduce((somme, [x, y], i) => somme + x * pts.at(i - 1)![1] - y * pts.at(i - 1)![0], 0)) / 2
  )
}

function tapisDe(world: MapWorld): MapItem[] {
  if (!_tapis.has(world))
    _tapis.set(
      world,
      world.map.items.filter(({ type, kind }) => type === 'furniture' && kind === 'tapis'),
    )
  return _tapis.get(world)!
}

function surTapis(tapis: MapItem, x: number, z: number): boolean {
  // Variants 2, 5, 8 and so on are long runners, the others broad rugs; no variant counts as 0.
  const [w, d] = (tapis.variant ?? 0) % 3 === 2 ? [1, 4] : [3.2, 2.2]
  const [u, v] = toBuildingLocal(tapis, x, z)
  return Math.abs(u) <= w / 2 && Math.abs(v) <= d / 2
}

function pont({ decks = [] }: MapWorld, x: number, z: number, y: number): Surface | null {
  let surface: Surface | null = null
  let haut = -Infinity
  for (const deck of decks) {
    // Of the decks within 0.3 m of the feet the highest wins, and the first one listed if two are
    // level. Null means that the deck does not cover this point.
    const h = deck.at(x, z)
    if (h === null || Math.abs(h - y) > 0.3 || h <= haut) continue
    haut = h
    surface = isSurface(deck.sol) ? deck.sol : 'bois'
  }
  return surface
}

function terrain({ map: { terrain, grounds } }: MapWorld, x: number, z: number): Surface {
  if (!terrain || !grounds) return 'terre'
  const { step, rows, cols, ground } = terrain
  // Cells lie row by row, with one fewer per row than there are columns of points. With a step of
  // 2 and 5 columns, x = 3 and z = 5 give 2 * 4 + 1 = 9. Clamping gives points off the terrain the
  // nearest border cell.
  const cell =
    clamp(Math.floor(z / step), 0, rows - 2) * (cols - 1) + clamp(Math.floor(x / step), 0, cols - 2)
  return GROUND_SURFACES.get(grounds[ground[cell]]) ?? 'terre'
}

function sousEau({ waterLevel, blockers }: MapWorld, x: number, z: number, height: number): boolean {
  // This level holds for the whole map, whereas each of the waters below counts only inside its
  // outline.
  if (waterLevel !== undefined && waterLevel > height) return true
  return (blockers?.waters ?? []).some(
    ({ o, bb, pts }) => (o.level ?? 0) > height && inBounds(bb, x, z) && pointInPolygon(pts, x, z),
  )
}
