// The charge's transmitter: an olive box, an arming switch, and a red button whose striped guard stands open.
// It lies with its face towards +z, and measures 0.09 × 0.07 × 0.05 m.

import type { BufferGeometry } from 'three'
import {
  assembleItem,
  bboxMapper,
  chamferedSlab,
  discBands,
  fillBox,
  ItemAtlas,
  itemPart,
  latheAlong,
  latheGeometry,
  METAL_PALETTES,
  orientAlong,
  paintMetalBand,
  partMatrix,
  rectPoints,
  rodBetween,
  rowBands,
  small,
  toBorder,
  tones,
  transformParts,
  valueNoise,
} from '../../src/props/items/kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../../src/props/items/types'
import { DEGREES } from '../../src/shared/maths'
import type { Point, Profile } from '../../src/shared/shapes'

/**
 * Left, top, width and height in pixels on a sheet of 128, with the names that parts and painting
 * share.
 */
const REGIONS = {
  facade: [0, 0, 96, 64],
  devant: [0, 64, 96, 24],
  flanc: [0, 88, 64, 24],
  garde: [96, 0, 32, 32],
  bouton: [96, 32, 32, 32],
  acier: [96, 64, 32, 16],
  noir: [96, 80, 32, 16],
  temoin: [96, 96, 16, 16],
} as const

const OLIVE = { sombre: '#343c24', moyen: '#56623a', clair: '#7e8a5a' }
const [JAUNE, NOIR, CRAIE] = ['#e0b830', '#17171a', '#e4e0cc']
/**
 * Height of the box's face. The controls are placed from it, so they rise with a thicker box.
 */
const FACE = 0.026
/**
 * The places of button and switch serve the geometry and also the lettering, which takes its x
 * from them.
 */
const BOUTON: Point = [0.02, -0.002]
const INTERRUPTEUR: Point = [-0.026, -0.002]
/**
 * Shut, the guard would reach from y = 0.014 down to -0.012, just past the button's lower rim at
 * -0.0118. A larger button or another hinge needs a new `cote`.
 */
const GARDE = { cote: 0.026, charniere: 0.014, ouverture: 116 * DEGREES }

/**
 * The box's geometry is made first because the painting measures it to place screws and words.
 */
export function detonateur(): InventoryItemModel {
  const atlas = new ItemAtlas(128, REGIONS, 277)
  const bruit = valueNoise(277, 6)
  const boite = chamferedSlab(-0.045, 0.045, -0.031, 0.031, 0, FACE, 0.003)
  const pieces = [
    itemPart(boite, { R: 'facade', bot: 'devant', side: 'flanc', murs: true }),
    ...bouton(),
    ...interrupteur(),
    ...antenne(),
  ]
  peindreBoite(atlas, bruit, boite)
  peindreCommandes(atlas, bruit)
  return assembleItem('Detonator', [[pieces, atlas]], { vue: [-40, 16, -4] })
}

/**
 * The first number of each ring is its height over the face, the second its radius.
 */
function surLaFace(anneaux: Profile, [x, y]: Point, n: number, region: string): ItemPart {
  return itemPart(latheAlong(anneaux, { n, axe: 'z', at: [x, y, FACE] }), region)
}

function bouton(): ItemPart[] {
  const [x, demi] = [BOUTON[0], GARDE.cote / 2]
  // Modelled shut, with the hinge edge at y = 0, so that the turn goes round the hinge. Opened by
  // 116 degrees, the free edge comes to lie 0.0114 beyond the hinge and 0.0234 above it, at a
  // height of about 0.05, the highest point of the model.
  const volet = itemPart(chamferedSlab(-demi, demi, -GARDE.cote, 0, -0.0007, 0.0007, 0.0004), {
    R: 'garde',
    L: 'garde',
    side: 'noir',
  })
  const gond = (dx: number): Triple => [x + dx, GARDE.charniere, FACE + 0.001]
  return [
    surLaFace(
      [
        [0, 0.0125],
        [0.003, 0.012],
      ],
      BOUTON,
      12,
      'acier',
    ),
    surLaFace(
      [
        [0.003, 0.0098],
        [0.007, 0.0098],
        [0.009, 0.007],
      ],
      BOUTON,
      12,
      'bouton',
    ),
    itemPart(rodBetween(gond(-demi), gond(demi), 0.0018), 'acier'),
    ...transformParts([volet], partMatrix(0, x, GARDE.charniere, FACE + 0.0005, -GARDE.ouverture)),
  ]
}

function interrupteur(): ItemPart[] {
  const [x, y] = INTERRUPTEUR
  // The second point lies about a metre off and gives the direction: 0.4 towards -y for 0.972
  // upwards, a lean of some 22 degrees.
  const levier = orientAlong(
    latheGeometry(
      [
        [0, 0.0014],
        [0.012, 0.0024],
        [0.0135, 0.0014],
      ],
      { n: 6 },
    ),
    [x, y, FACE + 0.002],
    [x, y - 0.4, 1],
  )
  return [
    surLaFace(
      [
        [0, 0.0052],
        [0.0025, 0.0052],
      ],
      INTERRUPTEUR,
      6,
      'acier',
    ),
    itemPart(levier, 'acier'),
    surLaFace(
      [
        [0, 0.0036],
        [0.002, 0.0034],
        [0.0035, 0.0016],
      ],
      [-0.007, 0.011],
      8,
      'temoin',
    ),
  ]
}

/** Telescopic, folded along the back. */
function antenne(): ItemPart[] {
  // Position along the rod, then radius. Two rings at the same position make a square step, as at
  // 0.012, where the thinner tube comes out of the thicker.
  const brins: Profile = [
    [-0.034, 0.0026],
    [0.012, 0.0026],
    [0.012, 0.0018],
    [0.036, 0.0018],
    [0.036, 0.003],
    [0.041, 0.003],
  ]
  // The holder overlaps the box's edge by 1 mm and swallows the first 2 mm of the rod, which
  // otherwise runs free of the box.
  return [
    itemPart(chamferedSlab(-0.042, -0.032, 0.03, 0.039, 0.014, 0.025, 0.001), 'noir'),
    itemPart(latheGeometry(brins, { n: 6, y: 0.0352, z: 0.021 }), 'acier'),
  ]
}

function peindreBoite(atlas: ItemAtlas, bruit: Noise, boite: BufferGeometry): void {
  // Turns model coordinates into shares of the region. Words follow their control sideways through
  // it, but their heights are fixed shares and must be moved by hand.
  const plan = bboxMapper(boite)
  // The paint is gone along the edges, where pockets and hands have rubbed.
  const tole: Painter = (u, v) => {
    const bord = toBorder(u, v)
    // The noise needed for bare metal rises with the distance from the edge: 0.45 at the rim, 0.7
    // at 0.05, and from 0.06 on there is none.
    if (bord < 0.06 && bruit(3 * u, 3 * v) > 0.45 + 5 * bord) return '#9a9c94'
    return bord < 0.04 ? OLIVE.clair : tones(OLIVE.sombre, OLIVE.moyen, 0.55 + 0.5 * bruit(u, v), 3)
  }
  for (const region of ['facade', 'devant', 'flanc']) atlas.paint(region, tole, 4)
  // On the 96 × 64 region this dark plate leaves a border of 8 pixels all round, in which the
  // screws sit. It covers the paint, so it comes after it and before the words.
  atlas.draw('facade', (g, X, Y) => fillBox(g, '#202420', Math.round(X(0.08)), Math.round(Y(0.13)), 80, 48))
  atlas.rayures('facade', 6, OLIVE.clair, { alpha: 0.4, long: 0.08 })
  for (const [x, y] of rectPoints(-0.0395, -0.0255, 0.0395, 0.0255))
    atlas.screw('facade', plan, x, y, 1.6, '#a0a4ac', NOIR)
  atlas.lettres('facade', 'ARM', plan.u(INTERRUPTEUR[0]), 0.31, { couleur: '#f05030' })
  atlas.lettres('facade', 'SAFE', plan.u(INTERRUPTEUR[0]) + 0.03, 0.79, { couleur: CRAIE })
  atlas.lettres('facade', 'FIRE', plan.u(BOUTON[0]), 0.83, { couleur: JAUNE })
  atlas.lettres('devant', 'FIRING DEVICE', 0.5, 0.4, { couleur: JAUNE })
  atlas.lettres('devant', 'U.S.  CH 3', 0.5, 0.74, small(JAUNE))
}

function peindreCommandes(atlas: ItemAtlas, bruit: Noise): void {
  const { acier } = METAL_PALETTES
  // Column plus row is constant along a diagonal, hence slanting stripes, 8 pixels of yellow and 8
  // of black by turns along a row.
  atlas.paint('garde', (_u, _v, col, row) => ((col + row) % 16 < 8 ? JAUNE : NOIR), 5)
  atlas.rayures('garde', 4, acier.light)
  atlas.paint('bouton', discBands(0.42, 0.4, ['#ff7a5a', '#d82014', '#96120c'], [0.12, 0.44]), 4)
  // Moves the steel one step brighter, in a copy: the shared palette stays as it is.
  paintMetalBand(atlas, 'acier', { ...acier, mid: acier.light, light: acier.hi }, bruit)
  atlas.paint('noir', rowBands(['#44464c', NOIR], [3]), 3)
  atlas.paint('temoin', discBands(0.4, 0.4, ['#e0ffc0', '#40c838'], [0.18]))
}
