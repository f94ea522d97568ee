// The carving on the stone fireplace's beam: a stag at bay between two hounds, and vines to either side.

import type { Texture } from 'three'
import { saturate, TAU } from '../../../shared/maths'
import { fbm } from '../../../world/textures/tex'
import { type Dot, lerpRgb } from '../../manoir-tex'
import { type Pen, polar } from '../../meubles/plume'
import { times } from '../../meubles/solides'
import { grey, reliefCanvasTexture, textured } from '../matieres'

/**
 * Length of one vine in drawing units. Starting at 18 and 160, they run to 96 and 238, which keeps
 * them clear of the middle panel (100 to 156) and of the rosettes' centres at 8 and 248.
 */
const VINE = 78

export const carvedBeamMaterial = textured('poutre-sculptée', carvedBeamTexture, 0.55)

function carvedBeamTexture(): Texture {
  const [pores, wander] = [fbm(7431, 8, 3), fbm(7432, 2, 4)]
  return reliefCanvasTexture('cheminée:poutre sculptée', 512, 64, carve, (x, y, height, slope) => {
    const [u, v] = [x / 512, y / 64]
    const grain = 0.5 + 0.5 * Math.sin(0.85 * y + 9 * wander(u, v))
    let c = lerpRgb([34, 20, 10], [138, 96, 56], 0.85 * height + 0.15 * pores(4 * u, v) + 0.1 * grain)
    c = lerpRgb(c, slope > 0 ? [196, 152, 98] : [10, 6, 3], 0.6 * Math.abs(slope))
    if (height < 0.3) c = lerpRgb(c, [16, 10, 6], 0.4)
    // Soot over the fire: full at mid-length, nothing from 0.3 to either side, and growing
    // downwards from v = 0.2. At u = 0.5 and v = 0.7 it is 0.75.
    const overFire = saturate(1 - Math.abs(u - 0.5) / 0.3) * saturate(1.5 * (v - 0.2))
    return lerpRgb(c, [8, 6, 5], overFire * (0.75 + 0.4 * wander(3 * u, v)))
  })
}

/**
 * Shapes are drawn in 256 by 32 units and doubled to fill the 512 by 64 canvas. The greys are read
 * back as height, lighter standing higher, and later shapes cover earlier ones: the ground and
 * bands must come first and the animals last.
 */
function carve(pen: Pen): void {
  pen.ctx.scale(2, 2)
  pen.fill(grey(70))
  for (const y of [1, 28]) pen.rect(grey(200), 0, y, 256, 3)
  for (const y of [5, 26]) pen.rect(grey(150), 0, y, 256, 1)
  for (const start of [18, 160]) vine(pen, start)
  for (const x of [8, 248]) {
    for (let k = 0; k < 6; k++)
      pen.oval(grey(210), ...polar(x, 16, 3.5, (TAU * k) / 6), 3, 1.6, (TAU * k) / 6)
    pen.oval(grey(240), x, 16, 1.8)
  }
  // Darker than the ground's 70, so the scene lies in a sunken panel from which the pale figures
  // stand out.
  pen.rect(grey(45), 100, 6, 56, 20)
  pen.frame(grey(200), 1.5, 100, 6, 56, 20)
  pen.rect(grey(150), 101, 23, 54, 2)
  stag(pen)
  hound(pen, 112, 1)
  hound(pen, 148, -1)
  for (const x of [104, 152]) pen.polygon(grey(160), [x, 23], [x + 2.5, 9], [x + 5, 23])
}

function vine(pen: Pen, start: number): void {
  const stem = (along: number): Dot => [start + along, 16 + 6 * Math.sin(0.16 * along)]
  // One point per unit from 0 to VINE, both ends included, hence the + 1.
  pen.line(grey(170), 2, ...times(VINE + 1, stem))
  // A leaf every 10 units from 6 to 66, on alternate sides of the stem. Leaves 1 and 4 also get a
  // small oval on the opposite side.
  for (let k = 0; 6 + 10 * k < VINE - 4; k++) {
    const [x, y] = stem(6 + 10 * k)
    const side = k % 2 ? -1 : 1
    pen.oval(grey(215), x + 3, y + 5 * side, 4.5, 2.2, 0.7 * side)
    pen.rect(grey(120), x + 2, y + 5 * side, 3, 1)
    if (k % 3 !== 1) continue
    pen.oval(grey(235), x - 2, y - 5 * side, 1.8, 2.4)
    pen.rect(grey(150), x - 4, y - 5 * side + (side > 0 ? -3 : 1), 4, 2)
  }
}

function stag(pen: Pen): void {
  const hide = grey(225)
  pen.oval(hide, 128, 17, 7, 3.2)
  pen.polygon(hide, [133, 16], [137, 11], [139, 12], [136, 17])
  pen.oval(hide, 139, 11, 2.4, 1.3, 0.3)
  // Math.sign moves each foot one unit away from the body's middle at 128: the leg at 123 ends at
  // 122, the one at 133 at 134.
  for (const x of [123, 125, 131, 133]) pen.line(hide, 1, [x, 19], [x + Math.sign(x - 128), 24])
  pen.line(hide, 1, [138, 10], [136, 7], [134, 7])
  pen.line(hide, 1, [136, 7], [137, 5])
  pen.line(hide, 1, [139, 10], [141, 7], [143, 7])
  pen.line(hide, 1, [141, 7], [141, 5])
}

/**
 * `facing` mirrors the head, the tail and the body's tilt; the legs are the same either way. The
 * hound at 112 faces right and the one at 148 left, both towards the stag.
 */
function hound(pen: Pen, x: number, facing: number): void {
  const coat = grey(200)
  pen.oval(coat, x, 19, 4.5, 2, 0.2 * facing)
  pen.oval(coat, x + 5 * facing, 17, 2, 1.3)
  pen.line(coat, 1, [x - 3, 20], [x - 5, 24])
  pen.line(coat, 1, [x + 3, 20], [x + 4, 24])
  pen.line(coat, 1, [x - 4 * facing, 18], [x - 7 * facing, 16])
}
