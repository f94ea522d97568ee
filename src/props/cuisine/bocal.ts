// One preserve jar: glass, what is in it, a zinc lid or a tied cloth, a label. Not all of them hold fruit.

import { CylinderGeometry, DoubleSide, type Material } from 'three'
import { fract } from '../../shared/maths'
import { pick } from '../../shared/random'
import { ellipsoid, layFlat } from '../assises/formes'
import { displaceVertices } from '../final'
import { type FurnitureBuilder, furnitureLathe as lathe, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { jarLabelAtlas } from './etiquettes'
import { ball, hoop, intoAtlasCell, loftedTube, type Route } from './formes'
import { addPosed, type PartGroup, poseMatrix, SMOOTH, addSmoothPart as smooth } from './kit'
import { facetedMaterial, kitchenCutoutMaterial, kitchenMaterial, reflectingMaterial } from './matieres'

/**
 * Builds one jar from the base up, in a local frame whose y = 0 is the jar's foot. addJar draws
 * the fill level first, because the contents and a specimen both depend on it, then adds glass,
 * contents and a closure in one posed group. The label goes on separately in the builder's
 * coordinates, which lets other vessels use it too. Fill and closure come from the builder's
 * shared generator, so an extra draw here shifts what later pieces receive.
 */
const { atan2, cos, hypot, max, min, PI, sin } = Math

export type Preserve = keyof typeof PRESERVES
export type Specimen = 'œil' | 'doigts' | 'fœtus'

interface Contents {
  colour: string
  opacity: number
  /** What floats in it. */
  bits?: [colour: string, radius: number, stretch: number]
}

/**
 * The satisfies clause checks the entries yet keeps their exact shape, so the keys form the
 * Preserve type and abricots is known to have bits. A new entry also joins the shelf's random
 * choice.
 */
export const PRESERVES = {
  cornichons: { colour: '#7a8a3a', opacity: 0.75, bits: ['#4a5a20', 0.012, 2.2] },
  confiture: { colour: '#3a0c14', opacity: 1 },
  groseilles: { colour: '#7a1418', opacity: 0.95 },
  prunes: { colour: '#5a2a10', opacity: 0.8, bits: ['#3a1428', 0.02, 1] },
  miel: { colour: '#a8641a', opacity: 0.85 },
  saumure: { colour: '#8a8a60', opacity: 0.6, bits: ['#d8d0b0', 0.014, 1.2] },
  abricots: { colour: '#b0601a', opacity: 0.85, bits: ['#d88a2a', 0.022, 1] },
  betteraves: { colour: '#4a0a20', opacity: 1 },
  graisse: { colour: '#d8ccaa', opacity: 1 },
} satisfies Record<string, Contents>
const CLOTHS = ['#8a7a5a', '#7a2a20', '#5a5a6a']

export const zincMaterial = () => facetedMaterial('zinc', '#6a6a62', 0.45, 0.6)
export const bitsMaterial = (key: Preserve, colour: string) =>
  kitchenMaterial(`morceaux:${key}`, colour, { roughness: 0.3 })

export function jarGlassMaterial(): Material {
  // Without depth writes, the glass does not hide translucent contents that happen to be drawn
  // after it.
  const clear = { transparent: true, opacity: 0.3, depthWrite: false }
  return reflectingMaterial('verre', {
    color: '#a8bcb4',
    roughness: 0.06,
    metalness: 0.1,
    envMapIntensity: 1.2,
    ...clear,
  })
}

/**
 * Blending is on only below full opacity: confiture at 1 is drawn as a solid, cornichons at 0.75
 * are blended.
 */
function preserveMaterial(key: Preserve): Material {
  const { colour, opacity } = PRESERVES[key]
  return reflectingMaterial(`bocal:${key}`, {
    color: colour,
    roughness: 0.12,
    envMapIntensity: 0.4,
    opacity,
    transparent: opacity < 1,
  })
}

export function addJar(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  r: number,
  h: number,
  key: Preserve,
  label: number | null,
  specimen?: Specimen,
  labelYaw = 0,
): void {
  // The fill is 0.6 to 0.85 of the height, so 0.12 to 0.17 in a jar of 0.2. Even at 0.85 h, where
  // the shoulder has begun to narrow, the glass is still about 0.94 r wide, outside the contents'
  // 0.92 r.
  const level = h * (0.6 + 0.25 * b.R())
  addPosed(b, poseMatrix(x, y, z), jar => {
    // biome-ignore format: a profile
    jar.put(lathe([[0.001, 0], [r, 0.01], [r, 0.82 * h], [0.78 * r, 0.93 * h], [0.78 * r, h]], 8), jarGlassMaterial(), SMOOTH)
    putContents(jar, key, r, level)
    if (b.R() < 0.55) putZincLid(jar, r, h)
    else putClothCover(jar, r, h, pick(b.R, CLOTHS))
  })
  // Tested against null because 0 is a valid label. The smaller limit sets the paper's height:
  // with r = 0.055 and h = 0.2, 1.1 r = 0.0605 wins over 0.084.
  if (label !== null) addJarLabel(b, x, y + 0.45 * h, z, r, min(0.42 * h, 1.1 * r), label, labelYaw)
  if (specimen) addPosed(b, poseMatrix(x, y, z), jar => putSpecimen(jar, specimen, r, h, level))
}

/** Centred at height y, on the side towards −z. */
export function addJarLabel(
  b: FurnitureBuilder,
  x: number,
  y: number,
  z: number,
  r: number,
  h: number,
  label: number,
  yaw = 0,
  arc = 1.5,
): void {
  // A cylinder's angle starts at +z, so PI is the −z side, and half the arc is taken off to centre
  // the paper there. The extra 1.2 mm of radius holds it off the glass.
  const paper = new CylinderGeometry(r + 0.0012, r + 0.0012, h, 6, 1, true, PI - arc / 2, arc)
  smooth(
    b,
    intoAtlasCell(paper, label, 4).rotateY(yaw).translate(x, y, z),
    kitchenCutoutMaterial('étiquettes', jarLabelAtlas()),
  )
}

function putContents(jar: PartGroup, key: Preserve, r: number, level: number): void {
  // biome-ignore format: a profile
  jar.put(lathe([[0.001, 0.004], [0.92 * r, 0.006], [0.92 * r, level - 0.004], [0.001, level]], 8), preserveMaterial(key), SMOOTH)
  // Widened to Contents, since the exact type of an entry without bits has no such property to
  // read.
  const { bits }: Contents = PRESERVES[key]
  if (!bits) return
  const [colour, size, stretch] = bits
  for (let k = 0; k < 3; k++) {
    const bit = ellipsoid(size, size * stretch, size, 5, 3)
    // The bits turn 2.3 radians apart, at heights spread by fract. With level 0.12 they sit at
    // 0.02, 0.0496 and 0.0792; the level must exceed 0.04 for the spread to stay positive.
    bit.translate(0.5 * r * cos(2.3 * k), 0.02 + fract(0.37 * k) * (level - 0.04), 0.5 * r * sin(2.3 * k))
    jar.put(bit, bitsMaterial(key, colour), SMOOTH)
  }
}

function putZincLid(jar: PartGroup, r: number, h: number): void {
  // biome-ignore format: a profile
  const lid = lathe([[0.84 * r, 0], [0.84 * r, 0.02], [0.8 * r, 0.024], [0.001, 0.026]], 8)
  // The lid is modelled from its lower edge up, then lowered so that its skirt covers the top 6 mm
  // of the neck.
  jar.put(lid.translate(0, h - 0.006, 0), zincMaterial())
}

function putClothCover(jar: PartGroup, r: number, h: number, colour: string): void {
  // a ring of vertices over the mouth keeps the cloth from sinking through the glass
  // biome-ignore format: a profile
  const cloth = displaceVertices(lathe([[1.35 * r, 0], [0.78 * r, 0], [0, 0]]), p => {
    const out = hypot(p.x, p.z) / r
    // Zero up to the mouth at 0.78 r, one at the cloth's edge, since 0.78 + 0.57 = 1.35.
    const hang = max(0, (out - 0.78) / 0.57)
    // Five waves round the jar that fade to nothing at the centre. Over the mouth they reach
    // 0.0023, less than the 0.004 lift, so the cloth stays clear of the rim.
    const ruffle = 0.003 * sin(5 * atan2(p.z, p.x)) * out
    // setY comes last because the scaling also touches y. At the edge the radius shrinks from 1.35
    // r to 0.918 r and the cloth drops by half of r.
    p.multiplyScalar(1 - 0.32 * hang).setY(h + 0.004 - 0.5 * r * hang + ruffle)
  })
  jar.put(cloth, facetedMaterial(`tissu-bocal:${colour}`, colour, 0.95, 0, { side: DoubleSide }), SMOOTH)
  jar.put(
    layFlat(hoop(0.84 * r, 0.0025)).translate(0, h - 0.012, 0),
    facetedMaterial('ficelle', '#a89870', 1),
  )
}

function putSpecimen(jar: PartGroup, specimen: Specimen, r: number, h: number, level: number): void {
  const pale = kitchenMaterial('chair-pâle', '#c8a890', { roughness: 0.4 })
  if (specimen === 'fœtus') jar.put(ball(0.6 * r, 0, 0.5 * level, 0, [0.8, 1, 0.75]), pale, SMOOTH)
  else if (specimen === 'œil') {
    jar.put(ball(0.5 * r, 0, 0.55 * level, 0), M.china(), SMOOTH)
    // The iris reaches 0.58 r towards −z, past the white's 0.5 r, so it shows as a bulge on the
    // side where an unturned label sits.
    jar.put(
      ball(0.22 * r, 0, 0.55 * level, -0.36 * r),
      kitchenMaterial('iris', '#3a5a2a', { roughness: 0.2 }),
      SMOOTH,
    )
  } else {
    // The fingers end at half the jar's height, under the lowest possible fill of 0.6 h.
    for (let k = 0; k < 3; k++) {
      // biome-ignore format: a route
      const finger: Route = [[0.35 * r * (k - 1), 0.012, 0], [r * (0.33 * k - 0.3), 0.3 * h, 0.004], [r * (0.3 * k - 0.2), 0.5 * h, -0.006]]
      jar.put(loftedTube(finger, 0.009, { n: 4, rad: 5 }), pale, SMOOTH)
    }
  }
}
