// What a place is laid with: plate, silver and a wine glass. Each rests on (x, y, z).

import { Shape, ShapeGeometry } from 'three'
import { displaceVertices } from '../final'
import { type LatheProfile, furnitureLathe as lathe } from '../meubles/kit'
import { halfSphere, layFlat } from './formes'
import { addSeatingPart as add, type SeatingBuilder } from './kit'
import { clearGlassMaterial, porcelainMaterial, silverMaterial, wineMaterial } from './matieres'

/**
 * Makes tableware around the origin, turns it there if need be, then moves it to its place and
 * adds it to the builder. Round pieces come from a profile of radius and height spun about the
 * vertical, while cutlery is a flat outline laid down and bent. The lowest point of the plate and
 * of the upright glass is at 0, so the caller passes the height of the tabletop itself.
 */
const { min, PI } = Math

// biome-ignore format: a profile
const PLATE_PROFILE: LatheProfile = [
  [0, 0.0035], [0.066, 0.0035], [0.07, 0], [0.078, 0.001], [0.124, 0.016], [0.132, 0.021], [0.127, 0.0225],
  [0.082, 0.0085], [0, 0.0085],
]
// biome-ignore format: a profile
const WINE_GLASS_PROFILE: LatheProfile = [
  [0.032, 0], [0.006, 0.008], [0.004, 0.066], [0.03, 0.098], [0.036, 0.13], [0.0345, 0.162], [0.0325, 0.162],
  [0.0335, 0.13], [0.028, 0.1], [0, 0.074],
]
// biome-ignore format: each tine's two edges
const TINES = [[0.012, 0.008], [0.0053, 0.0013], [-0.0013, -0.0053], [-0.008, -0.012]]

/**
 * The profile runs out along the underside, round the rim and back across the top, which gives the
 * plate a real thickness. It touches the table at the ring of radius 0.07.
 */
export function addPlate(b: SeatingBuilder, x: number, y: number, z: number): void {
  add(b, lathe(PLATE_PROFILE, 11).translate(x, y, z), porcelainMaterial(), { smooth: 0.9, dark: 0.85 })
}

/** With a `tipped` turn other than 0 it lies on its side, empty. */
export function addWineGlass(b: SeatingBuilder, x: number, y: number, z: number, fill = 0, tipped = 0): void {
  const glass = lathe(WINE_GLASS_PROFILE, 8)
  // The glass is laid over before it is turned about the vertical; turning it while upright would
  // hardly show, as it is round.
  if (tipped)
    glass
      .rotateZ(PI / 2 - 0.12)
      .translate(0, 0.036, 0)
      .rotateY(tipped)
  add(b, glass.translate(x, y, z), clearGlassMaterial(), { smooth: 0.9, dark: 0.9 })
  if (tipped || fill <= 0) return
  // Half full, the level is 0.096 and the wine's radius 0.008 + 0.9 × 0.022, about 0.028. From a
  // fill of roughly 0.65 the radius stays at 0.033, narrower than the bowl's widest 0.036.
  const level = 0.076 + 0.04 * fill
  // biome-ignore format: a profile
  const wine = lathe([[0, 0.075], [min(0.033, 0.008 + 0.9 * (level - 0.074)), level], [0, level]], 8)
  add(b, wine.translate(x, y, z), wineMaterial(), { smooth: 0.9 })
}

/** Flat silver that bows up at both ends. */
export function addCutlery(
  b: SeatingBuilder,
  kind: 'fourchette' | 'couteau' | 'cuillère',
  x: number,
  y: number,
  z: number,
  turn: number,
): void {
  // This picks the outline function without calling it, so the checks below can compare functions
  // instead of names.
  const outline = kind === 'fourchette' ? fork : kind === 'couteau' ? knife : spoonHandle
  const heel = outline === fork ? 0.008 : 0.002
  // The height grows with the square of the distance from the middle: 0.002 at z = 0, 0.014 at the
  // handle's end (z = −0.1), and about 0.009 at a fork's tips.
  const flat = displaceVertices(layFlat(new ShapeGeometry(outline(), 3)), p =>
    p.setY(0.002 + (p.z < 0 ? 0.012 : heel) * (p.z / 0.1) ** 2),
  )
  add(b, flat.rotateY(turn).translate(x, y, z), silverMaterial(), { two: true, dark: 0.9 })
  if (outline !== spoonHandle) return
  // The bowl reaches back to z = 0.030 and so overlaps the handle, which ends at 0.032. Both get
  // the same turn about the origin before moving, which keeps them joined.
  const bowl = halfSphere('lower', 1, 8, 4).scale(0.019, 0.008, 0.028).translate(0, 0.009, 0.058)
  add(b, bowl.rotateY(turn).translate(x, y, z), silverMaterial(), { smooth: 1, dark: 0.9 })
}

function fork(): Shape {
  const outline = new Shape().moveTo(-0.009, -0.095).quadraticCurveTo(0, -0.102, 0.009, -0.095)
  outline.lineTo(0.0068, -0.005).lineTo(0.0028, 0.022).quadraticCurveTo(0.012, 0.03, 0.012, 0.05)
  // The outline climbs each tine's outer edge, crosses its tip and comes down the inner edge,
  // working from +x to −x. Three descents stop at 0.062, the root of a gap; the last goes on to
  // 0.05, level with the opposite shoulder.
  for (const [k, [outer, inner]] of TINES.entries())
    outline
      .lineTo(outer, 0.096)
      .lineTo(inner, 0.096)
      .lineTo(inner, k < 3 ? 0.062 : 0.05)
  return outline.quadraticCurveTo(-0.012, 0.03, -0.0028, 0.022).lineTo(-0.0068, -0.005)
}

function knife(): Shape {
  // The path ends short of its start, and the shape closes itself with a straight edge along the
  // handle.
  const outline = new Shape().moveTo(-0.0075, -0.105).quadraticCurveTo(0, -0.111, 0.0075, -0.105)
  outline.lineTo(0.006, -0.004).lineTo(0.0085, 0).lineTo(0.0085, 0.086)
  return outline
    .quadraticCurveTo(0.008, 0.106, -0.003, 0.108)
    .quadraticCurveTo(-0.008, 0.06, -0.0072, 0)
    .lineTo(-0.006, -0.004)
}

function spoonHandle(): Shape {
  return new Shape()
    .moveTo(-0.009, -0.09)
    .quadraticCurveTo(0, -0.097, 0.009, -0.09)
    .lineTo(0.0035, 0.032)
    .lineTo(-0.0035, 0.032)
}
