// The small textures of the door's set, painted pixel by pixel, and the materials made of them.

import { Color, DoubleSide, MeshBasicMaterial, MeshLambertMaterial, type Texture, type Vector2 } from 'three'
import { canvas2d } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { lerp, ramp } from '../../shared/maths'
import { addPatch } from '../../shared/patch'
import { lcg } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import type { DoorDescription } from '../types'

type Rgb = readonly number[]
/**
 * `x` and `y` are pixels, `u` and `v` the same place as fractions from 0 to just under 1. The
 * result is red, green and blue out of 255, with no alpha.
 */
type Peintre = (x: number, y: number, u: number, v: number) => Rgb

const ROUILLE = [96, 52, 30]
const BOIS_NU = [128, 120, 106]
const MORTIER = hexToRgb('#4a4640')
const MOTIF = hexToRgb('#8a6a3a')

/**
 * Divides by w to round on the screen's scale, then multiplies back because the GPU will divide
 * again. With `uSnap.x` at 160, x/w = 0.501 gives floor(80.16 + 0.5) = 80, hence 0.5.
 */
const SNAP = /* glsl */ `gl_Position.xy = floor(gl_Position.xy / gl_Position.w * uSnap + 0.5) / uSnap * gl_Position.w;`

export type DoorMaterials = ReturnType<typeof doorMaterials>

/** `uSnap`: half the canvas's size, on which every vertex snaps to a pixel. */
export function doorMaterials(description: DoorDescription, uSnap: { value: Vector2 }) {
  const { sorte, mur, murC, dedans, couleur = '#4a3020' } = description
  // Every material made here receives the same `uSnap` object, not a copy.
  const retro = (map: Texture | null, extra = {}) => {
    const material = new MeshLambertMaterial({ map, flatShading: true, ...extra })
    addPatch(material, {
      name: 'porte-snap',
      uniforms: { uSnap },
      vertex: { declare: 'uniform vec2 uSnap;', after: { project_vertex: SNAP } },
    })
    return material
  }
  const eclairci = (k: number) => `#${new Color(couleur).multiplyScalar(k).getHexString()}`
  // One material serves both the stonework and a stone wall, so the texture is painted once. For
  // any other wall `murC` is that wall's colour, and the stones take the default grey.
  const moellons = retro(pierre((mur === 'pierre' && murC) || '#8a8478'))
  return {
    bois: retro(bois(couleur)),
    boisClair: retro(bois(eclairci(1.5), 5)),
    boisSombre: retro(bois(eclairci(0.6), 6)),
    planches: retro(bois(couleur, 9, true)),
    cadre: retro(bois(dedans ? '#3a2618' : '#d8d2c2', 21)),
    laiton: retro(fer('#b08a3a', 31)),
    fer: retro(fer(sorte === 'grille' ? '#34343a' : '#2a2826')),
    pierre: moellons,
    mur: mur === 'pierre' ? moellons : retro(parement(description)),
    /** Metres after which the wall's texture repeats. */
    echelleDuMur: mur === 'pierre' ? 1.2 : mur === 'papier' ? 0.5 : 1,
    sol: retro(plancher(description)),
    allee: retro(sol('terre', '#3a3a34', 29)),
    marche: retro(pierre('#6e6a62', 41)),
    toile: retro(toile(couleur), { side: DoubleSide }),
    vitre: retro(null, { color: '#0b0e11' }),
  }
}

/** For what shines by itself. */
export function lueur(color: string): MeshBasicMaterial {
  return new MeshBasicMaterial({ color })
}

/**
 * Stone walls don't reach this: `doorMaterials` gives them `moellons` first. Whatever is not
 * paper, planks or canvas gets siding.
 */
function parement({ mur, murC }: DoorDescription): Texture {
  if (mur === 'papier') return papier(murC ?? '#4a2a24')
  if (mur === 'planches') return bois(murC ?? '#5a4a38', 15, true)
  return mur === 'toile' ? toile(murC ?? '#6a6448') : clin(murC ?? '#b9b4a2')
}

function plancher({ sorte, dedans }: DoorDescription): Texture {
  if (dedans) return sorte === 'cave' ? sol('dalles', '#4a4640') : sol('planches', '#4a3424')
  return ['manoir', 'grille', 'service'].includes(sorte) ? sol('dalles', '#5a5650') : sol('terre', '#2a2a22')
}

/**
 * Takes three seeds in a row: `seed` and `seed + 1` for the noises, `seed + 2` for the knot.
 * `planches` adds the dark seams between boards.
 */
function bois(couleur: string, seed = 3, planches = false): Texture {
  const [teinte, A, B, R] = [hexToRgb(couleur), noise(seed, 4), noise(seed + 1, 16), lcg(seed + 2)] as const
  const noeud = [0.2 + 0.6 * R(), 0.2 + 0.6 * R()]
  return peindre(64, (x, _y, u, v) => {
    let k = 0.86 + 0.22 * B(4 * u, 0.25 * v) + 0.12 * (A(u, v) - 0.5)
    // One column in eleven is darkened, and the noise pushes it sideways as it goes down: when its
    // whole part is 0 the columns are 0, 11, 22; when it is 1 they are 2, 13, 24.
    if ((5 * x + Math.floor(9 * B(u, 0.5 * v))) % 11 === 0) k *= 0.82
    const d = Math.hypot(2.2 * (u - noeud[0]), v - noeud[1])
    // The knot darkens towards its middle, from 0.84 at its rim to 0.6 at its centre. The factor
    // 2.2 above makes it narrower than it is high.
    if (d < 0.06) k *= 0.6 + 4 * d
    return fois(teinte, planches && x % 13 === 0 ? 0.45 * k : k)
  })
}

function pierre(couleur: string, seed = 7): Texture {
  const [teinte, N, R] = [hexToRgb(couleur), noise(seed, 8), lcg(seed)] as const
  // The tones are drawn before any pixel; the specks below go on with the same generator, so
  // another number of tones would move them all.
  const tons = Array.from({ length: 64 }, () => 0.84 + 0.3 * R())
  return peindre(128, (x, y, u, v) => {
    // Four courses of 32 pixels, with stones 64 wide; every second course is shifted by half a
    // stone.
    const [assise, ligne] = [y >> 5, y % 32]
    const long = x + (assise % 2) * 32
    if (long % 64 < 2 || ligne < 2) return fois(MORTIER, 0.8 + 0.3 * N(3 * u, 3 * v))
    const relief = ligne < 4 ? 1.08 : ligne > 28 ? 0.85 : 1
    // `% 2` gives a stone cut by the edge one tone on both sides. In course 1, x = 100 gives
    // `long` 132 and x = 10 gives 42: both lead to tone 2.
    const ton = tons[(2 * assise + ((long >> 6) % 2)) % 64]
    return fois(teinte, ton * (0.88 + 0.24 * N(2 * u, 2 * v)) * relief * (R() < 0.04 ? 0.8 : 1))
  })
}

function clin(couleur: string, seed = 11): Texture {
  const [teinte, A, B] = [hexToRgb(couleur), noise(seed, 8), noise(seed + 1, 16)] as const
  return peindre(64, (_x, y, u, v) => {
    const s = y % 11
    // Within each board of 11 rows the shade falls from 1.01 to 0.866 over rows 0 to 8, then to
    // 0.7 and 0.45 for the shadow under its edge.
    const k = (s === 10 ? 0.45 : s === 9 ? 0.7 : 0.92 + 0.018 * (5 - s)) * (0.92 + 0.14 * B(0.3 * u, 4 * v))
    // Paint is worn off only where both noises are high, so the finer one breaks up the patches of
    // the coarser.
    return A(2 * u, 2 * v) > 0.8 && B(u, v) > 0.45
      ? fois(BOIS_NU, k)
      : fois(teinte, k * (0.94 + 0.08 * A(u, v)))
  })
}

function papier(couleur: string, seed = 13): Texture {
  const [teinte, N] = [hexToRgb(couleur), noise(seed, 4)] as const
  return peindre(64, (x, y, u, v) => {
    // Keeps the pixels at most 2 steps from the middle of each 16-pixel cell, 13 in all. Four
    // cells fill the 64 pixels exactly, so the pattern joins at the edges.
    const losange = Math.abs((x % 16) - 8) + Math.abs((y % 16) - 8) < 3
    return fois(losange ? MOTIF : fois(teinte, x % 16 < 8 ? 1 : 0.9), 0.78 + 0.34 * N(u, v))
  })
}

function fer(couleur: string, seed = 17): Texture {
  const [teinte, N, R] = [hexToRgb(couleur), noise(seed, 8), lcg(seed)] as const
  // Six tenths of the way from the metal to the rust: a red of 42 becomes 42 + 0.6 * 54 = 74.4.
  const rouille = teinte.map((c, i) => c + 0.6 * (ROUILLE[i] - c))
  return peindre(32, (_x, _y, u, v) =>
    N(u, v) > 0.68 || R() < 0.03 ? rouille : fois(teinte, 0.9 + 0.2 * N(2 * u, 2 * v)),
  )
}

function sol(sorte: 'planches' | 'dalles' | 'terre', couleur: string, seed = 19): Texture {
  const [teinte, N, R] = [hexToRgb(couleur), noise(seed, 8), lcg(seed)] as const
  return peindre(64, (x, y, u, v) => {
    if (sorte === 'planches')
      return fois(teinte, (y % 12 === 0 ? 0.45 : 1) * (0.85 + 0.25 * N(0.25 * u, 4 * v)))
    // The speck weakens only the noise, not the 0.65 before it: at full noise the factor goes from
    // 1.15 to 0.95.
    if (sorte === 'terre') return fois(teinte, 0.65 + 0.5 * N(3 * u, 3 * v) * (R() < 0.15 ? 0.6 : 1))
    const k = x % 32 < 2 || y % 32 < 2 ? 0.5 : 0.85 + 0.25 * N(2 * u, 2 * v)
    return fois(teinte, R() < 0.05 ? 0.85 * k : k)
  })
}

function toile(couleur: string, seed = 23): Texture {
  const [teinte, N] = [hexToRgb(couleur), noise(seed, 4)] as const
  // A chequer of single pixels for the weave; the side is even, so it carries on across the edges.
  return peindre(32, (x, y, u, v) => fois(teinte, ((x + y) % 2 ? 0.94 : 1.02) * (0.82 + 0.3 * N(u, v))))
}

/** Smooth noise over `n` × `n` cells, which repeats every 1. */
function noise(seed: number, n: number): (a: number, b: number) => number {
  const table = Array.from({ length: n * n }, lcg(seed))
  // The remainders wrap the last cell round to the first: with n = 4, a = 0.9 falls in column 3
  // and blends with column 0. Coordinates must not be negative, or the index would miss the table.
  const at = (i: number, j: number) => table[(j % n) * n + (i % n)]
  return (a, b) => {
    const [i, j] = [Math.floor(a * n), Math.floor(b * n)]
    const [s, t] = [ramp(a * n - i), ramp(b * n - j)]
    return lerp(lerp(at(i, j), at(i + 1, j), s), lerp(at(i, j + 1), at(i + 1, j + 1), s), t)
  }
}

function peindre(cote: number, peintre: Peintre): Texture {
  const { canvas, ctx } = canvas2d(cote, cote)
  const image = ctx.createImageData(cote, cote)
  // Sets every alpha to opaque; the painters then write three channels and leave the fourth alone.
  // The array clamps, so a factor above 1 stops at 255 instead of wrapping.
  image.data.fill(255)
  // Row by row, left to right: painters that draw random numbers depend on this order for the same
  // picture each time.
  for (let y = 0; y < cote; y++)
    for (let x = 0; x < cote; x++) image.data.set(peintre(x, y, x / cote, y / cote), 4 * (y * cote + x))
  ctx.putImageData(image, 0, 0)
  return canvasTexture(canvas, { filter: 'pixels', repeat: true })
}

function fois(couleur: Rgb, k: number): Rgb {
  return couleur.map(c => c * k)
}
