// What the accessories are made of. Names that begin with `final:wood` or `final:motte` get wet in the rain.
import {
  type Material,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Rgb } from '../../world/textures/tex'
import { barkTex } from '../../world/textures/textures'
import { fieldStoneTex, finalMaterial, mixBytes, outdoorRoughMaterial } from '../final'

/**
 * Supplies the materials of the accessories, each as a name and a factory handed to
 * `finalMaterial`. Four general makers cover textured, plain, glowing and drawn surfaces, and the
 * named materials further down are short calls to them. The textures at the end are painters: they
 * set up their noise, then answer a colour for a place (u, v). The weathered plank also has a
 * shader twin, registered as soon as this module loads, and both must give the same picture.
 */
type Overrides = MeshStandardMaterialParameters

/** Without relief: these things are small, and their shape says enough. */
export function accTextured(name: string, map: () => Texture, overrides: Overrides = {}): Material {
  // `map` is called inside the factory, so no texture is asked for until the material is really
  // made. The overrides come last and win.
  return finalMaterial(name, () => outdoorRoughMaterial(null, { map: map(), ...overrides }))
}

export function accColor(name: string, color: string, overrides: Overrides = {}): Material {
  // The prefix is added here, whereas `accTextured` takes the full name. A plain colour can
  // therefore never get a name that makes it wet in the rain.
  return finalMaterial(`final:acc:${name}`, () =>
    outdoorRoughMaterial(null, { color, roughness: 0.75, ...overrides }),
  )
}

export function accGlow(name: string, color: string): Material {
  // A basic material ignores the lights, so the colour stays the same by day and by night.
  return finalMaterial(`final:acc:${name}`, () => new MeshBasicMaterial({ color }))
}

/** A drawing that lies on a surface: paint, an engraving. */
export function accDrawing(
  name: string,
  [w, h]: [number, number],
  draw: (ctx: Context2D) => void,
  overrides: Overrides,
): Material {
  return finalMaterial(`final:acc:${name}`, () => {
    const { canvas, ctx } = canvas2d(w, h)
    draw(ctx)
    const map = canvasTexture(canvas, { filter: 'smooth', name })
    // Keeps the drawing sharper when it is seen at a slant.
    map.anisotropy = 4
    // The offset pulls the drawing forward in depth, or it would flicker against the surface that
    // it lies on. The caller's overrides come last, such as the alpha test that cuts out an
    // engraving.
    return new MeshStandardMaterial({
      map,
      envMapIntensity: 0,
      polygonOffset: true,
      polygonOffsetFactor: -2,
      ...overrides,
    })
  })
}

/**
 * These are functions, so that loading the module makes no materials.
 */
export const accStone = () => accTextured('final:pierre:acc', fieldStoneTex, { roughness: 0.95 })
export const accWood = () => accTextured('final:wood:acc', () => barkTex('mort'))
export const accMoss = () => accColor('mousse', '#3e4e26', { roughness: 1 })
export const accRope = (roughness = 0.75) => accColor('corde', '#8a7a56', { roughness })
export const rustedCastIron = () =>
  accTextured('final:acc:fonte-rouillée', castIronTex, { roughness: 0.62, metalness: 0.45 })
export const rustedIron = () =>
  accTextured('final:acc:fer-rouillé', rustTex, { roughness: 0.85, metalness: 0.25 })
export const freshEarth = () => accTextured('final:motte:terre-fraîche', freshEarthTex, { roughness: 0.98 })

export function weatheredPlank(k: number): Material {
  // `weatheredTex` uses four seeds in a row. Steps of 7 keep the planks apart: 1301 to 1304 for
  // the first, 1308 to 1311 for the next.
  return accTextured(`final:wood:planche-vieillie:${k}`, () => weatheredTex(1301 + 7 * k), {
    roughness: 0.95,
  })
}

export function grey(value: number): Rgb {
  return [value, value, value]
}

/** The sect's star as a path: eight tips, the first one upwards. */
export function traceStar(ctx: Context2D, x: number, y: number, outer: number, inner: number): void {
  // Only lays the path, and the caller strokes or fills it. The first `lineTo` after `beginPath`
  // just sets the starting point.
  ctx.beginPath()
  for (let k = 0; k < 16; k++) {
    // Even steps are tips, odd ones the notches between them. The quarter turn back puts the first
    // tip on top, since y runs downwards on a canvas.
    const [angle, radius] = [(k * Math.PI) / 8 - Math.PI / 2, k % 2 ? inner : outer]
    ctx.lineTo(x + Math.cos(angle) * radius, y + Math.sin(angle) * radius)
  }
  ctx.closePath()
}

// The same steps as `weatheredTex`: change both together.
registerPainterMode(
  'planche',
  /* glsl */ `
vec4 peindre_planche(int x, int y, float u, float v) {
  float w = 5.0 * fbm(0, 0.25 * u, v);
  float g = 0.5 + 0.5 * sin(fract(7.0 * v + w) * 6.283185307);
  vec3 c = mixC(vec3(92.0, 74.0, 56.0), vec3(138.0, 132.0, 122.0), 1.3 * fbm(3, 0.5 * u, v) - 0.2);
  c = mixC(c, vec3(44.0, 36.0, 30.0), 0.35 * g + 0.3 * (fbm(1, u, 4.0 * v) - 0.5));
  if (fbm(2, u, v) > 0.78) c = mixC(c, vec3(40.0, 28.0, 20.0), 0.7);
  if (abs(sin(fract(3.3 * v + 0.8 * w) * 6.283185307)) < 0.025) c = mixC(c, vec3(20.0, 16.0, 12.0), 0.8);
  return vec4(c, 255.0);
}`,
)

/** A plank that years outdoors have silvered; its grain runs along u. */
export function weatheredTex(seed: number): Texture {
  // The order counts: the shader calls these by number, 0 for the wobble, 1 for the fibres, 2 for
  // the knots and 3 for the silver.
  const f = [fbmSpec(seed, 3, 3), fbmSpec(seed + 1, 30, 2), fbmSpec(seed + 2, 4, 2), fbmSpec(seed + 3, 2, 2)]
  const painter = () => {
    const [wobble, fibres, knots, silver] = f.map(spec => fbm(...spec))
    return (u: number, v: number) => {
      // Slow along u, so that the lines of the grain bend gently over the length of the plank.
      const w = 5 * wobble(0.25 * u, v)
      // Seven bands across v, shifted by the wobble: with w = 0 and v = 0.25 the sine is −1 and
      // the grain 0.
      const grain = 0.5 + 0.5 * Math.sin((7 * v + w) * TAU)
      let tone = mixBytes([92, 74, 56], [138, 132, 122], 1.3 * silver(0.5 * u, v) - 0.2)
      // The fibres only push the dark share up or down: full grain with fibres at 0.5 gives 0.35.
      tone = mixBytes(tone, [44, 36, 30], 0.35 * grain + 0.3 * (fibres(u, 4 * v) - 0.5))
      if (knots(u, v) > 0.78) tone = mixBytes(tone, [40, 28, 20], 0.7)
      // Thin cracks where the sine passes through zero, about 1.6% of its phase. They use the same
      // wobble and so bend along with the grain.
      return Math.abs(Math.sin((3.3 * v + 0.8 * w) * TAU)) < 0.025 ? mixBytes(tone, [20, 16, 12], 0.8) : tone
    }
  }
  // The seed is part of the name, so that planks of different seeds do not share one picture. The
  // mode must match the one registered above.
  return makeTexture(`planche vieillie:${seed}`, 64, painter, { gpu: () => ({ mode: 'planche', f }) })
}

/** The ritual place has a cast iron of its own, under another key. */
function castIronTex(): Texture {
  return makeTexture('fonte rouillée:réverbère', 64, () => {
    const [grain, runs, patches, pits] = [fbm(1201, 6, 3), fbm(1202, 9, 3), fbm(1203, 3, 2), fbm(1204, 20, 2)]
    return (u, v) => {
      const iron = mixBytes([26, 27, 29], [50, 50, 53], 0.8 * grain(u, v) + 0.3 * pits(u, v))
      // Rust starts where the noise passes 0.58 and grows quickly: 0.7 gives a share of 0.48. The
      // slower v stretches it into runs.
      const tone = mixBytes(iron, [104, 50, 20], 4 * (runs(u, 0.3 * v) - 0.58))
      return patches(3 * u, v) > 0.72 ? mixBytes(tone, [76, 42, 24], 0.55) : tone
    }
  })
}

function rustTex(): Texture {
  return makeTexture('fer rouillé', 32, () => {
    // The scabs add a fixed 0.3 above their threshold, which gives them a hard edge.
    const [grain, scabs] = [fbm(1211, 8, 3), fbm(1212, 3, 2)]
    return (u, v) => mixBytes([46, 30, 22], [118, 58, 24], 0.9 * grain(u, v) + (scabs(u, v) > 0.6 ? 0.3 : 0))
  })
}

/** Clay from below, lighter than the ground that it lies on. */
function freshEarthTex(): Texture {
  return makeTexture('terre fraîche', 64, () => {
    const [clods, crumbs, pebbles] = [fbm(1401, 8, 3), fbm(1402, 30, 2), fbm(1403, 24, 2)]
    return (u, v) => {
      // Clods set the broad tone and crumbs the fine grain. A few pebbles are then mixed over it.
      const tone = mixBytes([82, 56, 32], [168, 120, 72], 0.9 * clods(u, v) + 0.3 * crumbs(u, v))
      return pebbles(u, v) > 0.86 ? mixBytes(tone, [104, 96, 86], 0.45) : tone
    }
  })
}
