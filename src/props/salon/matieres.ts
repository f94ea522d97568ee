// The stone, wood, glass and metal that the salon's furniture shares, and the makers of its further materials.

import {
  DoubleSide,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { canvas2d, readPixels } from '../../shared/canvas'
import { clamp, saturate, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { fbm, makeTexture, type Rgb } from '../../world/textures/tex'
import { finalMaterial, overlay, smoothCopy } from '../final'
import { canvasTexture, type Dot, lerpRgb } from '../manoir-tex'
import { furnitureMaterial, texturedFurnitureMaterial } from '../meubles/kit'
import { Pen } from '../meubles/plume'
import { starPoints } from './kit'

type Look = MeshStandardMaterialParameters

/** Answers the maker of the one material of that name. */
export function textured(name: string, map: () => Texture, roughness: number, look: Look = {}) {
  // Calling this draws nothing: `map` runs only inside the callback given to `finalMaterial`.
  // `look` is spread last, so it can override the roughness.
  return () =>
    finalMaterial(`final:meuble:${name}`, () => texturedFurnitureMaterial(map(), { roughness, ...look }))
}

export function coloured(name: string, colour: string, roughness: number, metalness = 0, look: Look = {}) {
  return () => furnitureMaterial(name, colour, { roughness, metalness, ...look })
}

export const TIMES = '"Times New Roman", serif'
/**
 * For open or flat metal that can be seen from behind, where one-sided faces would vanish.
 */
export const OPEN_BRASS: Look = { envMapIntensity: 0.4, side: DoubleSide }

/**
 * These constants are makers, to be called wherever a material is needed. They may name texture
 * functions from further down because function declarations are hoisted.
 */
export const limestoneMaterial = textured('calcaire', limestoneTexture, 0.9)
export const flameMahoganyMaterial = textured('acajou-verni', flameMahoganyTexture, 0.2)
export const waxedOakMaterial = textured('chêne-ciré', waxedOakTexture, 0.5)
export const twoSidedBrassMaterial = coloured('laiton-2f', '#9a7a30', 0.35, 0.75, OPEN_BRASS)
export const polishedBrassMaterial = coloured('laiton-poli', '#b48c3c', 0.22, 0.8, { envMapIntensity: 0.6 })
export const steelMaterial = coloured('acier', '#5a5a5e', 0.35, 0.7)

/**
 * The map's alpha is multiplied by the opacity, so plain glass at 0.32 comes out near 0.12.
 * Without depth writing, the pane doesn't hide transparent things drawn after it.
 */
export function clearGlassMaterial(): MeshStandardMaterial {
  return finalMaterial(
    'final:meuble:verre-clair',
    () =>
      new MeshStandardMaterial({
        map: smoothCopy(glassStreaksTexture()),
        transparent: true,
        opacity: 0.36,
        roughness: 0.04,
        metalness: 0.25,
        depthWrite: false,
        side: DoubleSide,
      }),
  )
}

/** Draws over the surface that it lies on. The first call with a name decides its picture and opacity. */
export function salonDecalMaterial(name: string, map: Texture, opacity = 1): MeshBasicMaterial {
  // A basic material ignores the lights, so the picture keeps its own colours in shadow. Here
  // `map` is a finished texture, not a function as in `textured`.
  return finalMaterial(
    `final:meuble:${name}`,
    () =>
      new MeshBasicMaterial({
        map,
        opacity,
        transparent: true,
        depthWrite: false,
        ...overlay(4),
      }),
  )
}

/** A carving: `relief` draws its heights as greys, and `shade` colours each texel by its height and its slope. */
export function reliefCanvasTexture(
  key: string,
  w: number,
  h: number,
  relief: (pen: Pen) => void,
  shade: (x: number, y: number, height: number, slope: number) => Rgb,
): Texture {
  return canvasTexture(key, w, h, ctx => {
    const pen = new Pen(canvas2d(w, h).ctx, w, h)
    // Black is height 0, the ground of the carving. An opaque ground also makes soft edges blend
    // to intermediate greys; over transparency they would read back at full height.
    pen.fill('#000')
    relief(pen)
    const { data } = readPixels(pen.ctx.canvas)
    // Reads the red channel alone, which suffices for greys. Coordinates are clamped, so
    // neighbours beyond the border repeat the edge texel.
    const heightAt = (x: number, y: number) => data[4 * (clamp(y, 0, h - 1) * w + clamp(x, 0, w - 1))] / 255
    const image = ctx.createImageData(w, h)
    for (let y = 0; y < h; y++) {
      for (let x = 0; x < w; x++) {
        // Compares the upper left neighbour with the lower right: 0.6 against 0.2 gives 2.5 * 0.4
        // = 1, the limit. The value is positive where the surface falls away toward the lower
        // right.
        const slope = clamp(2.5 * (heightAt(x - 1, y - 1) - heightAt(x + 1, y + 1)), -1, 1)
        image.data.set([...shade(x, y, heightAt(x, y), slope), 255], 4 * (y * w + x))
      }
    }
    ctx.putImageData(image, 0, 0)
  })
}

/**
 * In `reliefCanvasTexture`, level 255 reads as height 1 and 128 as about 0.5.
 */
export function grey(level: number): string {
  return `rgb(${level},${level},${level})`
}

/** A star on a canvas, closed, its first point up. */
export function traceStar(n: number, cx: number, cy: number, outer: number, inner: number): Dot[] {
  // Canvas y grows downward, hence cy - y. The closing dot is the same array as the first, so
  // altering one alters both.
  const dots = starPoints(n, outer, inner).map(([x, y]): Dot => [cx + x, cy - y])
  return [...dots, dots[0]]
}

function limestoneTexture(): Texture {
  return makeTexture('cheminée:calcaire', 64, () => {
    // The noise fields are made once per texture, and the function returned below samples them for
    // each texel.
    const [tone, grain, pits, dirt] = [fbm(7311, 3, 4), fbm(7312, 12, 2), fbm(7313, 32, 1), fbm(7314, 2, 3)]
    return (u, v) => {
      let c = lerpRgb([144, 136, 120], [180, 172, 154], 0.8 * tone(u, v) + 0.2 * grain(u, v))
      // Dirt counts only above 0.55: a value of 0.8 gives 2 * 0.25 = 0.5, halved to a blend of
      // 0.25.
      c = lerpRgb(c, [116, 108, 94], 0.5 * saturate(2 * (dirt(u, v) - 0.55)))
      return pits(u, v) > 0.82 ? lerpRgb(c, [104, 98, 88], 0.5) : c
    }
  })
}

function flameMahoganyTexture(): Texture {
  return makeTexture('acajou flammé', 64, () => {
    const [wander, tone, pores] = [fbm(7501, 2, 4), fbm(7502, 8, 3), fbm(7503, 32, 1)]
    return (u, v) => {
      // The distance from u = 0.5 mirrors the bands into a chevron. Four whole cycles over v, and
      // equal distances at u = 0 and 1, let this part of the phase meet at the borders.
      const flame = 0.5 + 0.5 * Math.sin(TAU * (2.2 * Math.abs(u - 0.5) + 4 * v + 2.5 * wander(u, v)))
      const c = lerpRgb([46, 17, 9], [104, 44, 22], 0.35 * flame + 0.3 * tone(u, v) + 0.2)
      return pores(u, v) > 0.86 ? lerpRgb(c, [30, 11, 6], 0.2) : c
    }
  })
}

function waxedOakTexture(): Texture {
  return makeTexture('chêne ciré', 32, () => {
    const [tone, pores] = [fbm(7441, 2, 4), fbm(7442, 16, 2)]
    return (u, v) => {
      const grain = 0.5 + 0.5 * Math.sin(60 * v + 12 * tone(u, v))
      // Scaling u by 0.3 stretches the tone along u, so its streaks follow the grain lines, which
      // mainly vary with v.
      return lerpRgb([58, 36, 20], [104, 70, 40], 0.6 * tone(0.3 * u, v) + 0.25 * grain + 0.15 * pores(u, v))
    }
  })
}

function glassStreaksTexture(): Texture {
  return makeTexture(
    'verre:reflets',
    32,
    () => {
      const smears = fbm(7511, 4, 2)
      return (u, v) => {
        // Constant along slanting lines, so the two highlights, a broad one at 0.2 and a thin one
        // at 0.3, cross the pane diagonally.
        const s = (u + 0.6 * v) % 1
        const light =
          0.7 * saturate(1 - Math.abs(s - 0.2) / 0.04) + 0.5 * saturate(1 - Math.abs(s - 0.3) / 0.012)
        // Smears start above 0.55; the second term darkens a border 0.12 wide, rising to 4 * 0.12
        // = 0.48 at the very edge. Dirt also raises the alpha, so grime is less transparent.
        const dirt = 0.8 * saturate(smears(u, v) - 0.55) + 4 * saturate(0.12 - Math.min(u, v, 1 - u, 1 - v))
        return [
          220 - 110 * dirt,
          230 - 110 * dirt,
          226 - 110 * dirt,
          255 * saturate(0.32 + 0.55 * light + 0.5 * dirt),
        ]
      }
    },
    { alpha: true },
  )
}

/** A crack in a glaze: it wanders from `start` in steps of up to `dx` by `dy`. */
export function crazing(R: Generator, start: Dot, steps: number, dx: number, dy: number): Dot[] {
  const dots = [start]
  // Each dot starts from the one before, so the offsets add up, and the result has steps + 1 dots.
  // Every step draws twice from R, x first; another order or count changes whatever R yields
  // afterwards.
  for (let k = 0; k < steps; k++) dots.push([dots[k][0] + dx * (R() - 0.5), dots[k][1] + dy * (R() - 0.5)])
  return dots
}
