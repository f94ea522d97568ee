// Blood on the floor: where somebody was shot, where he was dragged, where he crawled. The pools are still wet.

import { type Group, MeshLambertMaterial, MeshStandardMaterial } from 'three'
import { TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import { builtMaterial, finalMaterial, overlay } from '../final'
import type { Dot } from '../manoir-tex'
import { finishFurniture, furnitureBuilder } from '../meubles/kit'
import { polar } from '../meubles/plume'
import { pane, QUARTER, SIDES, times } from '../meubles/solides'
import { BloodBrush, type BloodKind } from './sang-pinceau'

/**
 * The first two numbers of canvas keep the proportions of metres, so that round marks stay round;
 * a unit is about a centimetre on the floor. The third is the texels in a unit.
 */
const DECALS = [
  { metres: [2.6, 2.4], canvas: [256, 236, 1.5], draw: spatter },
  { metres: [1.4, 4.4], canvas: [128, 400, 1.25], draw: dragTrail },
  { metres: [1.4, 1.4], canvas: [160, 160, 2], draw: handprints },
] as const
/** Base, length, tilt and width. */
// biome-ignore format: a table
const FINGERS = [[-3.1, -4.8, 5.6, -0.22, 1.8], [-1.05, -5.3, 6.4, -0.07, 1.95], [1, -5.2, 6, 0.06, 1.9], [3, -4.6, 4.6, 0.2, 1.6]]

/**
 * The variant must already lie between 0 and 2, since beyond the table there is nothing to take
 * apart and the call would throw.
 */
export function buildBloodDecal(variant: number): Group {
  const b = furnitureBuilder(8700 + variant)
  const {
    metres: [w, d],
    canvas: [width, height, scale],
    draw,
  } = DECALS[variant]
  // One brush yields the textures of both layers, so the recipe for the wet material also makes
  // the dry one under its own name. That is why this comes before the first pane, which looks the
  // dry one up by that name.
  const fresh = finalMaterial(`final:meuble:sang-frais:${variant}`, () => {
    const brush = new BloodBrush(`sang:${variant}`, width, height, scale)
    draw(brush)
    const { map, wet, rough, bump } = brush.textures()
    // The wet layer is lit with roughness and relief, which lets it shine. The dry one takes only
    // the colour.
    const material = new MeshStandardMaterial({
      map: wet,
      roughnessMap: rough,
      bumpMap: bump,
      bumpScale: 0.8,
      alphaTest: 0.5,
      ...overlay(6),
    })
    finalMaterial(
      `final:meuble:sang:${variant}`,
      () => new MeshLambertMaterial({ map, alphaTest: 0.5, ...overlay(4) }),
    )
    return material
  })
  b.add(pane(w, d, [0, 0.004, 0], UP), builtMaterial(`final:meuble:sang:${variant}`)!, { dark: 1 })
  // The wet pane lies 0.6 mm above the dry one, and its higher overlay number goes with that
  // order.
  b.add(pane(w, d, [0, 0.0046, 0], UP), fresh, { dark: 1 })
  return finishFurniture(b, 'sang', { flat: true })
}

function spatter(brush: BloodBrush): void {
  const { R, w, h } = brush
  // The origin is left of the middle, since most of the blood flies to the right: 260 marks reach
  // 0.55 of the width that way, and 70 reach 0.22 back over a wider angle.
  const origin: Dot = [0.42 * w, 0.5 * h]
  brush.spray(origin, 0, 1.1, 260, 18, 0.55 * w, 3.4)
  brush.spray(origin, Math.PI, 2.2, 70, 10, 0.22 * w, 2.2)
  for (let k = 0; k < 5; k++) {
    const angle = 0.9 * (R() - 0.5)
    brush.blob(polar(...origin, 40 + 70 * R(), angle), 5 + 6 * R(), 'drop', { spikes: 0.4, jag: 0.4, n: 16 })
  }
  // Each streak is twelve points, from 30 to 129 units out. The sine shifts the point they are
  // measured from and makes the line waver.
  for (let streak = 0; streak < 3; streak++) {
    const angle = 0.7 * (R() - 0.5)
    brush.line(
      times(12, k => polar(origin[0], origin[1] + 2 * Math.sin(k), 30 + 9 * k, angle)),
      1.6,
      'drop',
    )
  }
  // The pool comes after the sprays, so it covers their beginnings.
  brush.pool(origin, 18, 17, 14, 1.3)
  for (let k = 0; k < 3; k++)
    brush.blob([origin[0] - 30 - 14 * k, origin[1] + 30 + 8 * k], 6 - k, 'smear', { sx: 2, rot: 0.6 })
}

function dragTrail(brush: BloodBrush): void {
  const { R, w, h } = brush
  const [x, y] = [0.5 * w, 0.9 * h]
  // Y grows down the canvas, so minus a quarter turn points up it, the way the trail runs.
  brush.spray([x, y], -QUARTER, 2.6, 90, 12, 60, 2.6)
  brush.pool([x, y], 9, 12, 9, 1.4)
  for (const f of times(46, k => k / 46)) {
    // The trail narrows to a little under half its width, from about 28 units to 13, with 15
    // percent of chance either way.
    const width = 28 * (1 - 0.55 * f) * (0.85 + 0.3 * R())
    // Past 0.6 of the way the trail begins to break: the chance of a gap is 15 percent there and
    // 35 at 0.8.
    if (f > 0.6 && R() < f - 0.45) continue
    brush.blob(
      [x + 6 * Math.sin(5 * f), y - 18 - f * (0.84 * h - 18)],
      width / 2,
      f < 0.25 ? 'pool2' : 'smear',
      { n: 12, jag: 0.3, sy: 0.55 },
    )
  }
  // Nine thin lines, 3.5 units apart, run along the trail. Those of kind pool2 go onto the wet
  // layer as well.
  for (let k = 0; k < 9; k++) {
    const start = x - 14 + 3.5 * k + 2 * (R() - 0.5)
    brush.line(
      times(20, j => [start + 2 * Math.sin(0.6 * j + k), y - 30 - 15 * j]),
      0.8,
      R() < 0.5 ? 'dry' : 'pool2',
    )
  }
  // One hand to either side of the trail, with opposite thumbs. The smear runs from each back down
  // towards the pool.
  for (const [hx, hy, turn, side] of [
    [x - 26, 0.62 * h, -2.6, 1],
    [x + 25, 0.44 * h, -0.5, -1],
  ]) {
    drawHandprint(brush, [hx, hy], turn, 1.1, 'print', side)
    brush.line(
      [
        [hx, hy],
        [hx + 6, hy + 30],
      ],
      2,
      'smear',
    )
  }
  for (let k = 0; k < 40; k++) {
    const at: Dot = [x + (R() - 0.5) * 0.8 * w, h * (0.06 + 0.84 * R())]
    brush.drop(at, 0.8 + 1.6 * R(), 0.6 * (R() - 0.5) - QUARTER, 1 + 1.5 * R(), R() < 0.5 ? 'drop' : 'dry')
  }
}

/**
 * The way leads up the canvas: a pool near the bottom, then three prints with alternating thumbs.
 * The last is smeared, and four lines carry on from it almost to the upper edge.
 */
function handprints(brush: BloodBrush): void {
  const { R, w, h } = brush
  brush.pool([0.62 * w, 0.82 * h], 6, 7, 6, 1.5)
  drawHandprint(brush, [0.55 * w, 0.6 * h], 0.2, 1.15, 'print', 1)
  drawHandprint(brush, [0.32 * w, 0.42 * h], -0.35, 1.15, 'print', -1)
  drawHandprint(brush, [0.62 * w, 0.24 * h], 0.15, 1.15, 'smear', 1)
  for (let k = 0; k < 4; k++)
    brush.line(
      [
        [0.58 * w + 7 * k, 0.2 * h],
        [0.6 * w + 7 * k, 0.06 * h + 3 * k],
      ],
      2,
      'smear',
    )
  for (let k = 0; k < 4; k++)
    brush.line(
      [
        [0.3 * w + 6 * k, 0.36 * h],
        [0.27 * w + 6.5 * k, 0.3 * h],
      ],
      1.6,
      'dry',
    )
  for (let k = 0; k < 30; k++)
    brush.drop(
      [w * (0.2 + 0.6 * R()), h * (0.1 + 0.8 * R())],
      0.8 + 1.8 * R(),
      TAU * R(),
      1 + 1.2 * R(),
      R() < 0.5 ? 'drop' : 'dry',
    )
}

/** The creases of the skin, and a few gaps, stay clean. */
function drawHandprint(
  brush: BloodBrush,
  at: Dot,
  turn: number,
  scale: number,
  kind: BloodKind,
  side: number,
): void {
  const { R } = brush
  // Hand coordinates have the palm about 0, 0 and the fingers towards negative y. This scales
  // them, turns them and moves them to the given place; widths are not included, so they are
  // multiplied by scale at each call.
  const placed = (...dots: Dot[]) =>
    dots.map(([x, y]) => polar(...polar(...at, x * scale, turn), y * scale, turn + QUARTER))
  // An oval, slightly wavy from the sine of three times the angle, whose half nearest the wrist is
  // pushed 0.6 further down.
  const palm = times(12, (k): Dot => {
    const a = (TAU * k) / 12
    return [4.2 * Math.cos(a) * (1 + 0.1 * Math.sin(3 * a)), 5 * Math.sin(a) + (Math.sin(a) > 0 ? 0.6 : 0)]
  })
  brush.poly(placed(...palm), kind)
  // A finger is a stroke with a wider pad at 0.9 of its length. Two creases cross it at 0.38 and
  // 0.68, which on the longest one is 2.4 and 4.4 units from the base.
  for (const [x, y, length, tilt, width] of FINGERS) {
    const along = (f: number) => polar(x, y, length * f, tilt - QUARTER)
    brush.line(placed(...[0, 0.5, 0.92].map(along)), width * scale, kind)
    brush.blob(placed(along(0.9))[0], 0.55 * width * scale, kind, { n: 8 })
    for (const f of [0.38, 0.68])
      brush.erase(placed(...SIDES.map(s => polar(...along(f), 0.4 * width * s, tilt))), 0.35 * scale)
  }
  // Side 1 puts the thumb at negative x, and -1 mirrors it.
  brush.line(placed([-4 * side, 0.5], [-6.5 * side, -2.5], [-8 * side, -4.6]), 2 * scale, kind)
  for (let k = 0; k < 3; k++)
    brush.erase(
      placed([-3.4 + 0.4 * k, -1.6 + 1.7 * k], [0, -2 + 1.5 * k], [3.4, -2.8 + 1.7 * k]),
      0.45 * scale,
    )
  // Gaps come after the paint, or later strokes would fill them. They also cut through any blood
  // that was there before the hand.
  for (let k = 0; k < 7; k++) {
    const [[x, y]] = placed([7 * (R() - 0.5), 8 * (R() - 0.4)])
    brush.erase(
      [
        [x, y],
        [x + R() * scale, y + R() * scale],
      ],
      (0.6 + R()) * scale,
    )
  }
  brush.erase(placed([-0.5, 1.5], [1.5, 3.5]), 1.6 * scale)
}
