// The manor's eighteen framed paintings: canvas, glass, mouldings, carved corners and crest, a brass name plate.

import {
  type Group,
  type Material,
  MeshStandardMaterial,
  NoColorSpace,
  PlaneGeometry,
  type Texture,
} from 'three'
import type { Profile } from '../../shared/shapes'
import { finalMaterial } from '../final'
import { Brush, canvasTexture, LANDSCAPE_PAINTINGS, paintingTexture } from '../manoir-tex'
import {
  FURNITURE_MATERIALS,
  finishFurniture,
  furnitureBuilder,
  texturedFurnitureMaterial,
} from '../meubles/kit'
import { type GildingTone, giltMaterial } from './dorure'
import { frameMoulding, frameOrnament, offsetProfile, FRAME_PROFILES as P, profileDepthAt } from './moulures'

/**
 * A design is found by its painting's number, so the order of FRAME_DESIGNS matters. Whatever is
 * left out is simply not built.
 */
interface FrameDesign {
  /** From the canvas outward; the last is the carved one. */
  layers: [Profile, GildingTone | 'velours'][]
  corners?: boolean
  top?: boolean
  glass?: boolean
  plaque?: string
}

/** Height of a canvas's centre. */
const CENTRE = 1.75
const CARVED = { corners: true, top: true }

// biome-ignore format: one painting a line
const FRAME_DESIGNS: FrameDesign[] = [
  { layers: [[P.portrait, 'or']], ...CARVED, plaque: 'EDMUND ASHFORD · 1891' },
  { layers: [[P.portrait, 'or']], corners: true, plaque: 'MARGARET ASHFORD' },
  { layers: [[P.barbizon, 'or']] },
  { layers: [[P.barbizon, 'vieil-or']], corners: true },
  { layers: [[P.velours, 'velours'], [offsetProfile(P.portrait, 0.04, 0.009), 'or']], ...CARVED, plaque: 'SILAS CRANE · 1971' },
  { layers: [[P.baguette, 'or']], glass: true },
  { layers: [[P.filet, 'or'], [P.cuvette, 'ebene']] },
  { layers: [[P.barbizon, 'or']] },
  { layers: [[P.portrait, 'vieil-or']], corners: true },
  { layers: [[P.noir, 'ebene']] },
  { layers: [[P.noir, 'ebene']], glass: true },
  { layers: [[P.filet, 'vieil-or'], [P.cuvette, 'ebene']] },
  { layers: [[P.portrait, 'vieil-or']], corners: true },
  { layers: [[P.baguette, 'vieil-or']], glass: true },
  { layers: [[P.barbizon, 'ebene']] },
  { layers: [[P.noir, 'ebene']] },
  { layers: [[P.barbizon, 'vieil-or']] },
  { layers: [[P.portrait, 'or']], ...CARVED, plaque: 'THE LAST ASHFORD' },
]

/** Radius as a part of the carved width, height, lobes, spread. */
type Carving = readonly [number, number, number, number]
/**
 * Only the radius scales with the frame; the height is in metres. On a carved width of 0.1 a shell
 * has a radius of 0.085 and still stands 0.026 high.
 */
const CARVINGS = {
  shell: [0.85, 0.026, 5, 1.9],
  sprig: [0.75, 0.012, 2, 0.7],
  crest: [1.1, 0.03, 6, 2.4],
  leaf: [1, 0.012, 2, 0.7],
} as const satisfies Record<string, Carving>

/** The line along which a frame is carved: half its width and height, and the carved width. */
interface Carver {
  /**
   * Measured from the canvas's centre, as are the positions given to carve, which adds CENTRE
   * itself.
   */
  x: number
  y: number
  width: number
  /**
   * The direction is in radians, anticlockwise from +x. The carvers below pull this method out of
   * its object, so it must not come to rely on `this`.
   */
  carve(x: number, y: number, direction: number, carving: Carving): void
}

/**
 * The number n selects design, size, picture and seed together. It must be a whole number from 0
 * to 17: outside the table the destructuring throws. Carving and plate come after the mouldings
 * because they are placed by the last layer's profile.
 */
export function buildTableau(n: number): Group {
  const { layers, corners, top, glass, plaque } = FRAME_DESIGNS[n]
  const [w, h] = canvasSize(n)
  const b = furnitureBuilder(8100 + n)
  // One span for mouldings and carvings, so that their shading agrees where they meet. A canvas
  // 1.2 high gives 0.85 to 2.35.
  const ramp = { y0: CENTRE - h / 2 - 0.3, y1: CENTRE + h / 2 }

  const canvas = finalMaterial(`final:meuble:toile:${n}`, () => paintingCanvasMaterial(paintingTexture(n)))
  b.add(facingRoom(w, h).translate(0, CENTRE, -0.025), canvas)
  // The room is on the −z side, so the glass at -0.031 lies 6 mm in front of the canvas. The extra
  // centimetre slips its edges under the frame.
  if (glass) b.add(facingRoom(w + 0.01, h + 0.01).translate(0, CENTRE, -0.031), pictureGlassMaterial())
  for (const [profile, tone] of layers) {
    b.add(frameMoulding(w, h, CENTRE, profile), frameToneMaterial(tone), { ...ramp, dark: 0.75 })
  }

  // The furthest offset of any point in any layer, since the widest point need not be the last one
  // of a profile.
  const outer = Math.max(...layers.flatMap(([profile]) => profile.map(([offset]) => offset)))
  const [profile, tone] = layers.at(-1)!
  const width = outer - profile[0][0]
  // Just past the middle of the carved layer. If that runs from 0.04 to 0.14, the width is 0.1 and
  // the line falls at 0.095.
  const line = profile[0][0] + 0.55 * width
  // Bedded 6 mm below the moulding's surface, so that no gap opens under an ornament where the
  // profile curves away.
  const sunk = profileDepthAt(profile, line) - 0.006
  const carver: Carver = {
    x: w / 2 + line,
    y: h / 2 + line,
    width,
    carve(x, y, direction, [radius, height, lobes, spread]) {
      const ornament = frameOrnament(x, CENTRE + y, sunk, direction, radius * width, height, lobes, spread)
      b.add(ornament, frameToneMaterial(tone), { ...ramp, dark: 0.7 })
    },
  }
  if (corners) carveCorners(carver)
  if (top) carveCrest(carver)
  if (plaque) {
    // Depth grows towards the room and the room is at −z, hence the sign; the last 2 mm keep the
    // plate clear of the moulding.
    const z = -profileDepthAt(profile, 0.55 * outer) - 0.002
    b.box(0.26, 0.045, 0.004, 0, CENTRE - h / 2 - 0.55 * outer - 0.022, z, cartelMaterial(plaque), {
      dark: 0.9,
    })
  }

  // The whole outline on the wall, frame included. A crest rises above the moulding, so it adds
  // 0.06 to the top alone.
  const hang = {
    bottom: CENTRE - h / 2 - outer,
    top: CENTRE + h / 2 + outer + (top ? 0.06 : 0),
    half: w / 2 + outer,
  }
  return finishFurniture(b, 'tableau', { wall: true, hang })
}

/** A plane that looks towards −z. */
export function facingRoom(w: number, h: number): PlaneGeometry {
  return new PlaneGeometry(w, h).rotateY(Math.PI)
}

/** It glows a little, so that the picture can just be read in the dark. */
export function paintingCanvasMaterial(map: Texture, roughness = 0.7): MeshStandardMaterial {
  // White lets the emissive map through unchanged; three's default emissive is black, which would
  // cancel the glow.
  const glow = { emissive: '#ffffff', emissiveMap: map, emissiveIntensity: 0.12 }
  return new MeshStandardMaterial({ map, roughness, envMapIntensity: 0, ...glow })
}

function canvasSize(n: number): [number, number] {
  // Tested first, so this picture keeps its own size whatever LANDSCAPE_PAINTINGS holds.
  if (n === 3) return [1.6, 1.2]
  return LANDSCAPE_PAINTINGS.includes(n) ? [1.3, 0.95] : [0.9, 1.2]
}

function carveCorners({ x, y, width, carve }: Carver): void {
  const step = 0.3 * width
  for (const sy of [1, -1]) {
    for (const sx of [1, -1]) {
      // Points out of the corner: π/4 at +x +y, 3π/4 at −x +y. The shell is then drawn back along
      // it by 0.3 of the width.
      const diagonal = Math.atan2(sy, sx)
      carve(sx * x - step * Math.cos(diagonal), sy * y - step * Math.sin(diagonal), diagonal, CARVINGS.shell)
      // The two sprigs start a step away from the corner and run along its two sides towards their
      // middles: at +x +y, one heads for −x and the other down.
      carve(sx * (x - step), sy * y, Math.atan2(0, -sx), CARVINGS.sprig)
      carve(sx * x, sy * (y - step), Math.atan2(-sy, 0), CARVINGS.sprig)
    }
  }
}

function carveCrest({ y, width, carve }: Carver): void {
  const up = Math.PI / 2
  carve(0, y - 0.2 * width, up, CARVINGS.crest)
  for (const side of [-1, 1]) carve(0.5 * width * side, y, up + side * (up - 0.2), CARVINGS.leaf)
}

function frameToneMaterial(tone: GildingTone | 'velours'): Material {
  return tone === 'velours' ? FURNITURE_MATERIALS.velvet('#4a0a0e') : giltMaterial(tone)
}

/** All but clear, with two faint streaks of reflection. */
function pictureGlassMaterial(): Material {
  return finalMaterial('final:meuble:verre-tableau', () => {
    const alphaMap = canvasTexture('reflet du verre', 32, 32, (ctx, w, h) => {
      const brush = new Brush(ctx, w, h)
      // A band leaning 19.2 pixels to the right over the full height: the first covers 6 to 13 at
      // the bottom and 25.2 to 32.2 at the top.
      const streak = (colour: string, x: number, width: number) =>
        brush.polygon(colour, [x, h], [x + width, h], [x + width + 19.2, 0], [x + 19.2, 0])
      brush.fill('#080808')
      streak('#262626', 6, 7)
      streak('#1c1c1c', 17, 3)
    })
    // The greys are opacities, not colours, and must be read raw: 8/255 is about 3% for the clear
    // glass, 38/255 about 15% for the stronger streak. Decoded as sRGB they would nearly vanish.
    alphaMap.colorSpace = NoColorSpace
    // Without depth writing, the pane cannot hide what is drawn behind it afterwards.
    return new MeshStandardMaterial({
      color: '#dfe8e8',
      transparent: true,
      depthWrite: false,
      roughness: 0.06,
      alphaMap,
    })
  })
}

function cartelMaterial(text: string): Material {
  // The text is part of both keys, so each name gets its own plate.
  return finalMaterial(`final:meuble:cartel:${text}`, () => {
    const plate = canvasTexture(`cartel:${text}`, 96, 16, (ctx, w, h) => {
      new Brush(ctx, w, h).gradient(['#d8b868', '#a88440', '#6a5024'])
      ctx.strokeStyle = '#3a2810'
      ctx.strokeRect(1.5, 1.5, w - 3, h - 3)
      ctx.fillStyle = '#20160a'
      ctx.font = 'bold 8px serif'
      ctx.textAlign = 'center'
      ctx.textBaseline = 'middle'
      // The last argument squeezes a long name into the plate's width less 8 pixels.
      ctx.fillText(text, w / 2, h / 2 + 0.5, w - 8)
    })
    return texturedFurnitureMaterial(plate, { metalness: 0.6, roughness: 0.4, envMapIntensity: 0.5 })
  })
}
