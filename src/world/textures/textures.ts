// The textures of the outdoor world, by name: bark and leaves for each species, grounds, grass, clouds, smoke,
// the meteorite. Each is painted once per page, on the graphics card when it can (`painter-modes.ts`).

import type { Texture } from 'three'
import { hexToRgb } from '../../shared/colours'
import { clamp, distanceToSegment, fract, TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { fbmSpec } from './painter'
import './painter-modes'
import { fbm, makeTexture, mixTones, type Rgb, type Rgba } from './tex'

/** The ground kinds; their order is known to the graphics card. */
export const SOLS = ['herbe', 'herbe_haute', 'terre', 'boue', 'gravier', 'sable', 'roche', 'neige', 'pave']

/** Dark and light. */
export const BARK_TONES = new Map<string, [string, string]>([
  ['épinette', ['#3a2c22', '#5a4636']],
  ['sapin', ['#3e322a', '#5e5044']],
  ['pin', ['#5a3420', '#8a5a36']],
  ['érable', ['#3c342e', '#5c544c']],
  ['chêne', ['#33291f', '#5a4a3a']],
  ['mort', ['#4a443c', '#7a7266']],
  ['souche', ['#3a2e24', '#6a5440']],
])

/** Dark, middle and light. */
export const LEAF_TONES = new Map<string, [string, string, string]>([
  ['épinette', ['#16241a', '#2c4430', '#43603e']],
  ['sapin', ['#182a1c', '#2e4a32', '#4a6a44']],
  ['pin', ['#1e2c1a', '#36502c', '#566e3a']],
  ['bouleau', ['#3a4a1c', '#6a7a2e', '#a0a048']],
  ['érable', ['#4a1a12', '#8a2e1a', '#c0582a']],
  ['chêne', ['#2a3418', '#4a5426', '#6e6e34']],
  ['mort', ['#2a241c', '#4a4032', '#6a5a46']],
  ['buisson', ['#1c2a16', '#34482a', '#566a38']],
  ['fougères', ['#22341a', '#46602e', '#7a8a40']],
  ['ronces', ['#1e1a16', '#3a3424', '#5a4a30']],
  ['hautes herbes', ['#4a4a26', '#7a7038', '#a89a58']],
])

/**
 * Decides between needles and broad leaves in `leafTex`, `leafCardTex` and `formesDeRameau`; any
 * other name, known or not, gets broad leaves.
 */
const CONIFERES = new Set(['épinette', 'sapin', 'pin'])
/**
 * One array shared by all painters for their holes. `poser` only reads what a painter returns, and
 * nothing else may write into it.
 */
const RIEN: Rgba = [0, 0, 0, 0]

/** The first draw of a generator seeded for this very pixel. */
const tirage = (seed: number) => rng(seed)()
const opaque = (c: Rgb): Rgba => [c[0], c[1], c[2], 255]

// ------------------------------------------------------------------------------------------------ trees

export function barkTex(species: string): Texture {
  // Birch has no entry in `BARK_TONES`; without this early return it would be painted with the
  // tones of épinette.
  if (species === 'bouleau') return ecorceDeBouleau()
  // An unknown species borrows these tones but keeps its own name in the key and in the grain's
  // seed, so it is still a texture of its own.
  const [sombre, clair] = BARK_TONES.get(species) ?? BARK_TONES.get('épinette')!
  const p = [hexToRgb(sombre), hexToRgb(clair)]
  // The same specs feed the painter and the card, which must draw the same noises. Their order is
  // the one the painter unpacks: grain, streaks, plates, moss.
  const f = [
    fbmSpec(21 + (hashStr(species) % 50), 4, 4),
    fbmSpec(31, 16, 2),
    fbmSpec(41, 6, 2),
    fbmSpec(51, 6, 3),
  ]
  const pin = species === 'pin'
  const painter = () => {
    const [grain, stries, plaques, mousse] = f.map(spec => fbm(...spec))
    const ecaille = hexToRgb('#b07a4a')
    const vert = hexToRgb('#55663a')
    return (u: number, v: number) => {
      // Squeezing v draws the noise out along the trunk: 16 cells across u but only 0.12 * 16 =
      // 1.92 down v, hence long upright streaks.
      const l = stries!(u, 0.12 * v)
      // The weight can reach 1.2 and pass the light tone. For épinette, red would be 58 + 32 * 1.2
      // = 96.4, which is harmless because `mixTones` does not clamp and the bytes do.
      let t = mixTones(p[0]!, p[1]!, 0.7 * grain!(u, v) + 0.5 * l)
      if (l < 0.38) t = mixTones(t, [16, 12, 10], 0.55)
      if (pin && plaques!(u, 2 * v) > 0.6) t = mixTones(t, ecaille, 0.35)
      // Moss comes last so that it also covers cracks and plates; each step mixes into the result
      // of the one before.
      if (mousse!(u, v) > 0.7) t = mixTones(t, vert, 0.45)
      return t
    }
  }
  // The first integer separates this bark from the birch, which sends 0 to the same mode; the
  // second switches on the plates of the pine.
  const gpu = () => ({ mode: 'ecorce', i: [1, pin ? 1 : 0], p, f })
  return makeTexture(`bark:${species}`, 64, painter, { gpu })
}

function ecorceDeBouleau(): Texture {
  const f = [fbmSpec(11, 4, 3), fbmSpec(12, 2, 3), fbmSpec(13, 8, 2)]
  const painter = () => {
    const [grain, entailles, lichen] = f.map(spec => fbm(...spec))
    const [a, b, noir, vert] = ['#c9c4b4', '#e8e4d8', '#1c1a18', '#6a6a50'].map(hexToRgb)
    return (u: number, v: number) => {
      let t = mixTones(a!, b!, grain!(u, v))
      // The reverse of the streaks above: one cell across u and sixteen down v give short, wide
      // notches lying across the trunk.
      const o = entailles!(0.5 * u, 8 * v)
      // The notch darkens gradually from its edge: 0.72 gives a share of 0.6, and from about 0.79
      // on the minimum holds it at full black.
      if (o > 0.62) t = mixTones(t, noir!, Math.min(1, (o - 0.62) * 6))
      if (lichen!(u, v) > 0.72) t = mixTones(t, vert!, 0.4)
      return t
    }
  }
  return makeTexture('bark:bouleau', 64, painter, { gpu: () => ({ mode: 'ecorce', i: [0], f }) })
}

export function leafTex(kind: string): Texture {
  const [a, b, c] = tonsDeFeuille(kind, 'buisson')
  const conifere = CONIFERES.has(kind)
  const f = fbmSpec(71 + (hashStr(kind) % 40), conifere ? 8 : 6, 4)
  const painter = () => {
    const masse = fbm(...f)
    return (u: number, v: number, x: number, y: number) => {
      const n = masse(u, v)
      // Both halves give exactly the middle tone at 0.45, so no step shows where they meet; 0.225,
      // for instance, lies halfway between dark and middle.
      let t = n < 0.45 ? mixTones(a, b, n / 0.45) : mixTones(b, c, (n - 0.45) / 0.55)
      // Darkens one pixel in five along slanted lines: columns 0, 5, 10 in row 0, then 2, 7, 12 in
      // row 1. Conifers leave here and take no random speckles.
      if (conifere) return (x + 3 * y) % 5 === 0 ? mixTones(t, a, 0.5) : t
      // The seed depends on the pixel alone, not on those painted before it, so `makeTexture` can
      // compute scattered sample points and get the same colours as in the full picture.
      const d = tirage(131 * x + 7 * y + 3)
      if (d > 0.93) t = mixTones(t, c, 0.6)
      if (d < 0.05) t = mixTones(t, [8, 10, 8], 0.6)
      return t
    }
  }
  const gpu = () => ({ mode: 'feuillage', p: [a, b, c], i: [conifere ? 1 : 0], f: [f] })
  return makeTexture(`leaf:${kind}`, 64, painter, { gpu })
}

function tonsDeFeuille(kind: string, sinon: string): [Rgb, Rgb, Rgb] {
  // `sinon` has to be a key of `LEAF_TONES`, since nothing catches a second miss. The cast
  // restores the length of three that `map` loses.
  return (LEAF_TONES.get(kind) ?? LEAF_TONES.get(sinon)!).map(hexToRgb) as [Rgb, Rgb, Rgb]
}

/** A leaf: 8 numbers, as the graphics card reads them. A needle uses the first six. */
type Forme = number[]

/** What a bunch of foliage is made of; the last shape lies on top. */
function formesDeRameau(species: string): { formes: Forme[]; brindilles: Forme[] } {
  // Painter and card job each call this function and must get identical shapes, which the seed
  // ensures. Every draw counts: one more or one less call of `g` shifts all the shapes after it,
  // twigs included.
  const g = rng(hashStr(`card:${species}`))
  const formes: Forme[] = []
  if (CONIFERES.has(species)) {
    for (let i = 0; i < 9; i++) {
      const x = 0.5 + (g() - 0.5) * 0.55
      const y = 0.5 + (g() - 0.5) * 0.55
      // Clumps near the middle are lighter: 0.3 at the centre, 0.15 at a distance of 0.2, almost
      // nothing at the far corners.
      const clarte = Math.max(0, 0.6 - 1.5 * Math.hypot(x - 0.5, y - 0.5)) * 0.5
      for (let k = 0; k < 16; k++) {
        const angle = g() * TAU
        const longueur = 0.1 + 0.12 * g()
        const [bx, by] = [x + Math.cos(angle) * longueur, y + Math.sin(angle) * longueur]
        // A needle is a segment from the clump's centre to its tip, then its radius and its share
        // of the light tone. Tips in the upper half, where v is below 0.5, gain 0.25 as if lit
        // from above. Two zeros fill up the eight places.
        formes.push([x, y, bx, by, 0.012, clarte + (by < 0.5 ? 0.25 : 0), 0, 0])
      }
    }
  } else {
    const taille = species === 'bouleau' ? 0.045 : 0.06
    const largeur = species === 'érable' ? 0.9 : 0.55
    for (let i = species === 'chêne' ? 60 : 52; i > 0; i--) {
      // The square root spreads the leaves evenly over a disc of radius 0.42; a plain draw would
      // crowd them in the middle.
      const loin = Math.sqrt(g()) * 0.42
      const angle = g() * TAU
      const r = taille * (0.7 + 0.6 * g())
      // Half a turn is enough, an ellipse being the same after 180 degrees.
      const tour = g() * Math.PI
      const ton = 0.35 + 0.5 * g()
      // Unlike needle clumps, leaves get lighter outwards: nothing up to a distance of about 0.14,
      // then up to roughly 0.4 at the rim.
      const clarte = Math.max(0, 1.8 * loin - 0.25) * 0.8
      const [x, y] = [0.5 + loin * Math.cos(angle), 0.5 + loin * Math.sin(angle)]
      // Centre, cosine and sine of the turn, half length, half width, tone, light. Both the leaf
      // test in `leafCardTex` and the card job depend on these places.
      formes.push([x, y, Math.cos(tour), Math.sin(tour), r, r * largeur, ton, clarte])
    }
  }
  const brindilles = Array.from({ length: 5 }, () => {
    const angle = g() * TAU
    // A twig runs from the middle of the card outwards. It is padded to eight numbers so that it
    // can follow the leaves in one flat list.
    return [0.5, 0.5, 0.5 + 0.38 * Math.cos(angle), 0.5 + 0.38 * Math.sin(angle), 0, 0, 0, 0]
  })
  return { formes, brindilles }
}

/** A card of foliage: a bunch of needles or leaves round a few twigs. */
export function leafCardTex(species: string): Texture {
  const [a, b, c] = tonsDeFeuille(species, 'buisson')
  const conifere = CONIFERES.has(species)
  const painter = () => {
    const { formes, brindilles } = formesDeRameau(species)
    // Searching from the last shape back to the first lets the first hit be the visible one, and
    // the painter can stop there.
    const dessus = formes.toReversed()
    const touche = (u: number, v: number, s: Forme, r: number) =>
      distanceToSegment(u, v, s[0]!, s[1]!, s[2]!, s[3]!) < r
    return (u: number, v: number, x: number, y: number): Rgba => {
      for (const s of dessus) {
        if (conifere) {
          if (!touche(u, v, s, s[4]!)) continue
          const e = tirage(61 * x + 17 * y + 5)
          return opaque(mixTones(mixTones(a, b, 0.4 + 0.4 * e), c, s[5]!))
        }
        const du = u - s[0]!
        const dv = v - s[1]!
        // Turns the offset into the leaf's own axes and divides by its half sizes, so that the
        // leaf becomes the unit circle and `q` below 1 means inside.
        const lx = (du * s[2]! + dv * s[3]!) / s[4]!
        const ly = (dv * s[2]! - du * s[3]!) / s[5]!
        const q = lx * lx + ly * ly
        if (q >= 1) continue
        let t = mixTones(mixTones(a, b, s[6]!), c, s[7]! * (1 - 0.5 * q))
        // The midrib follows the long axis and ends before the tip, where `q` reaches 0.8.
        if (Math.abs(ly) < 0.12 && q < 0.8) t = mixTones(t, a, 0.45)
        // Lightens the rim on the upper side only, since v grows downwards.
        if (dv < -0.01 && q > 0.55) t = mixTones(t, c, 0.25)
        return opaque(t)
      }
      // Reached only when no leaf or needle covers the pixel, so twigs always lie behind the
      // foliage.
      return brindilles.some(s => touche(u, v, s, 0.012)) ? [58, 44, 30, 255] : RIEN
    }
  }
  const gpu = () => {
    const { formes, brindilles } = formesDeRameau(species)
    const d = [...formes, ...brindilles].flat()
    // The first integer is the number of leaves or needles, which marks where the twigs begin in
    // `d`.
    return { mode: 'feuilles', p: [a, b, c], i: [formes.length, conifere ? 1 : 0], d }
  }
  return makeTexture(`leafcard:${species}`, 64, painter, { alpha: true, gpu })
}

/** A conifer's sprig, its stem down the middle. */
export function needleTex(species: string): Texture {
  const [a, b, c] = tonsDeFeuille(species, 'épinette')
  const f = fbmSpec(151 + (hashStr(species) % 30), 8, 3)
  const painter = () => {
    const bruit = fbm(...f)
    return (u: number, v: number, x: number, y: number): Rgba => {
      // Half the width of the sprig: about 0.47 at v = 0, narrowing to a quarter of that at v = 1,
      // with the noise moving the edge by up to 15 percent either way.
      const demi = 0.47 * (1 - 0.75 * v) * (0.85 + 0.3 * bruit(u, v))
      const cote = Math.abs(u - 0.5)
      // The stem is settled before the outline and the gaps, so neither can cut into it.
      if (cote < 0.025 && v < 0.97) return [52, 40, 28, 255]
      if (cote > demi) return RIEN
      // Cuts slanted gaps between the needles, about 38 percent of each stripe, but only in the
      // outer part, so the sprig stays whole round its stem.
      if (fract(22 * v + 18 * cote) > 0.62 && cote > 0.55 * demi) return RIEN
      let t = mixTones(a, b, 0.9 * bruit(2 * u, 2 * v))
      if (fract(9 * v + 2.5 * cote) < 0.16) t = mixTones(t, [40, 32, 22], 0.5)
      const eclat = tirage(37 * x + 11 * y) > 0.9 ? 0.35 : 0
      // At 0.1 from the stem the light share is 0.14, or 0.49 for the one pixel in ten or so that
      // glints.
      t = mixTones(t, c, Math.max(0, 0.5 - cote) * 0.35 + eclat)
      if (cote > 0.8 * demi) t = mixTones(t, a, 0.4)
      return opaque(t)
    }
  }
  const gpu = () => ({ mode: 'aiguilles', p: [a, b, c], f: [f] })
  return makeTexture(`needles:${species}`, 64, painter, { alpha: true, gpu })
}

/** One leaf, white: its users tint it. */
export function singleLeafTex(): Texture {
  const painter =
    () =>
    (u: number, v: number): Rgba => {
      const nu = (u - 0.5) / 0.46
      const nv = (v - 0.5) / 0.3
      const q = nu * nu + nv * nv
      if (q > 1) return RIEN
      const k = Math.abs(nv) < 0.12 ? 0.7 : 1
      // The edge keeps 80 percent of the brightness, 204 off the midrib, so a tint still shows
      // some relief.
      const clair = Math.round(255 * k * (0.8 + 0.2 * (1 - q)))
      return [clair, clair, Math.round(235 * k), 255]
    }
  // There is no card job here, so the processor paints these 16 × 16 pixels unless a kept picture
  // is restored.
  return makeTexture('feuille seule', 16, painter, { alpha: true, repeat: false })
}

/** Freshly broken wood. */
export function brokenWoodTex(): Texture {
  // The third entry is the scale of u and v for the card. It repeats the 0.3 written in the
  // painter below, and the two must change together.
  const p = [hexToRgb('#8a6a44'), hexToRgb('#c8a878'), [0.3, 1]]
  const f = fbmSpec(61, 8, 3)
  const painter = () => {
    const fibres = fbm(...f)
    return (u: number, v: number) => mixTones(p[0]!, p[1]!, fibres(0.3 * u, v))
  }
  return makeTexture('wood:cassure', 32, painter, { gpu: () => ({ mode: 'melange', p, f: [f] }) })
}

/** The edge of a forest far away. */
export function treelineTex(): Texture {
  const p = [hexToRgb('#070b08'), hexToRgb('#1c2a1c')]
  const f = fbmSpec(191, 8, 3)
  const painter = () => {
    const profil = profilDeLisiere()
    const bruit = fbm(...f)
    return (u: number, v: number, x: number): Rgba => {
      // The profile alternates height and tone for each column. Being indexed by `x`, it ties the
      // texture to a width of 256.
      const cime = profil[2 * x]!
      const haut = 1 - v
      if (haut > cime) return RIEN
      // Brightens each tree from its foot to its top: halfway up, the factor is 0.75.
      const k = 0.5 + (0.5 * haut) / Math.max(0.01, cime)
      return opaque(mixTones(p[0]!, p[1]!, k * (0.5 + 0.5 * profil[2 * x + 1]!) * (0.7 + 0.5 * bruit(u, v))))
    }
  }
  const gpu = () => ({ mode: 'lisiere', p, f: [f], d: profilDeLisiere() })
  return makeTexture('treeline', 256, painter, { w: 256, h: 64, alpha: true, gpu })
}

/** For each of 256 columns, the height of the highest tree there and its tone. */
function profilDeLisiere(): Float32Array {
  const g = rng(181)
  const arbres = Array.from({ length: 46 }, () => ({
    x: g(),
    h: 0.45 + 0.5 * g(),
    w: 0.025 + 0.035 * g(),
    ton: g(),
  }))
  const profil = new Float32Array(512)
  for (let col = 0; col < 256; col++) {
    // Starts below any visible height, so a column whose trees all fall short of the ground line
    // simply stays empty.
    let cime = -1
    let ton = 0
    for (const arbre of arbres) {
      // Each tree also stands one width to the left and to the right, which makes the edges join:
      // a tree at 0.99 is only 0.01 away from column 0.
      for (const s of [-1, 0, 1]) {
        const a = Math.abs(col / 256 - arbre.x - s)
        // The outline drops by 0.18 for each tree width from the trunk; bands where it drops 15
        // percent faster give it ragged branches.
        const p = arbre.h - (a / arbre.w) * 0.18 * (fract(300 * a) > 0.5 ? 1.15 : 1)
        if (p > cime) [cime, ton] = [p, arbre.ton]
      }
    }
    profil[2 * col] = cime
    profil[2 * col + 1] = ton
  }
  return profil
}

// ----------------------------------------------------------------------------------------------- ground

type PeintreDeSol = (n: number, l: number, d: number, x: number, u: number, v: number) => Rgb

/**
 * Ground painters name their colours as text for every pixel, so each is converted once and kept.
 * The arrays are shared: mix from them, never write into them.
 */
const _teintes = new Map<string, Rgb>()
const teinte = (hex: string): Rgb => {
  let c = _teintes.get(hex)
  if (!c) _teintes.set(hex, (c = hexToRgb(hex)))
  return c
}
const entre = (a: string, b: string, t: number) => mixTones(teinte(a), teinte(b), t)
const vers = (c: Rgb, b: string, t: number) => mixTones(c, teinte(b), t)

/** From a broad noise, a fine one and the pixel's own draw. */
const PEINTRES_DE_SOL = new Map<string, PeintreDeSol>([
  [
    'herbe',
    (n, l, d) => {
      let t = entre('#25331a', '#4a5e2c', n)
      if (d > 0.86) t = vers(t, '#6a7a3a', 0.6)
      return l < 0.3 ? vers(t, '#3a3220', 0.35) : t
    },
  ],
  [
    'herbe_haute',
    (n, _l, d, x) => {
      let t = entre('#2a3418', '#5a6a2a', n)
      // `Math.floor(3 * d)` is 0, 1 or 2, so whatever the column, about one pixel in three turns
      // light, without regular stripes.
      if ((x + Math.floor(3 * d)) % 3 === 0) t = vers(t, '#7a7a3a', 0.4)
      return d < 0.08 ? vers(t, '#141a0e', 0.6) : t
    },
  ],
  [
    'terre',
    (n, l, d) => {
      let t = entre('#2e2318', '#5a4630', n)
      if (d > 0.94) t = vers(t, '#8a7a62', 0.7)
      return l > 0.68 ? vers(t, '#1a140e', 0.4) : t
    },
  ],
  ['boue', (n, _l, d) => entre('#1e1812', '#3a2e22', 0.8 * n + (d > 0.95 ? 0.4 : 0))],
  [
    'gravier',
    (n, _l, d) => {
      const t = entre('#4a4640', '#7a746a', n)
      // The one draw sorts the pixels: about 40 percent light, 20 percent dark and the rest plain.
      if (d > 0.6) return vers(t, '#9a948a', 0.4)
      return d < 0.2 ? vers(t, '#2a2824', 0.5) : t
    },
  ],
  ['sable', (n, _l, d) => entre('#7a6a48', '#a89470', 0.7 * n + 0.3 * d)],
  [
    'roche',
    (n, l) => {
      const t = entre('#3a3a38', '#6a6862', n)
      return l < 0.35 ? vers(t, '#1a1a18', 0.5) : t
    },
  ],
  ['neige', n => entre('#a8b0b8', '#dfe4ea', n)],
  [
    'pave',
    (n, _l, _d, _x, u, v) => {
      const bx = Math.floor(8 * u)
      const by = Math.floor(8 * v)
      // The seed is the stone's place in the 8 × 8 grid, not the pixel's, so a whole stone shares
      // one tone.
      const t = entre('#3a3836', '#5e5a56', tirage(31 * bx + by))
      // At 64 pixels a stone is 8 wide, and only its first column and first row fall below 0.1
      // (the next is at 0.125), so joints are one pixel thick.
      const joint = 8 * u - bx < 0.1 || 8 * v - by < 0.1
      return joint ? mixTones(t, [12, 12, 12], 0.6) : vers(t, '#2a2826', 0.4 * n)
    },
  ],
])

const solInconnu: PeintreDeSol = n => entre('#25331a', '#4a5e2c', n)

export function groundTex(sol: string): Texture {
  // The name seeds the broad noise and the pixel draws, so even unknown grounds, which all share
  // the plain painter, differ by more than their key.
  const h = hashStr(sol)
  const f = [fbmSpec(81 + (h % 60), 4, 4), fbmSpec(91, 16, 2)]
  const peintre = PEINTRES_DE_SOL.get(sol) ?? solInconnu
  const painter = () => {
    const [large, fin] = f.map(spec => fbm(...spec))
    return (u: number, v: number, x: number, y: number) =>
      peintre(large!(u, v), fin!(u, v), tirage(977 * x + 131 * y + h), x, u, v)
  }
  // An unknown ground sends -1 as its kind. `| 0` turns the hash into a signed 32-bit integer.
  const gpu = () => ({ mode: 'sol', i: [SOLS.indexOf(sol), h | 0], f })
  return makeTexture(`ground:${sol}`, 64, painter, { gpu })
}

/** Blades of grass, their feet on the lower edge. */
export function grassTex(long = false): Texture {
  const p = (long ? ['#2a3214', '#5a6224', '#9a9446'] : ['#1e2a12', '#3e5422', '#6a7e34']).map(hexToRgb)
  /** x, height, lean, half width at the foot, two tones. */
  const brins = () => {
    const g = rng(long ? 171 : 172)
    return Array.from({ length: long ? 26 : 34 }, () => {
      const x = 0.06 + 0.88 * g()
      const h = long ? 0.55 + 0.45 * g() : 0.35 + 0.5 * g()
      const penche = (g() - 0.5) * 0.35
      const w = 0.018 + 0.02 * g()
      const ton = g()
      return [x, h, penche, w, 0.3 + 0.5 * ton, 0.6 + 0.4 * ton, 0, 0]
    })
  }
  const painter = () => {
    const touffe = brins()
    return (u: number, v: number): Rgba => {
      const haut = 1 - v
      // The first blade that covers the pixel wins, so earlier blades stand in front, the opposite
      // of the order in `leafCardTex`.
      for (const [x, h, penche, w, ton, pointe] of touffe as [
        number,
        number,
        number,
        number,
        number,
        number,
      ][]) {
        if (haut > h) continue
        const t = haut / h
        // The lean grows with the square of the height, which keeps the foot in place: a lean of
        // 0.1 shifts the blade by 0.025 halfway up. The width shrinks evenly to nothing at the
        // tip.
        if (Math.abs(u - (x + penche * t * t)) >= w * (1 - t)) continue
        return opaque(mixTones(mixTones(p[0]!, p[1]!, ton), p[2]!, t * t * pointe))
      }
      return RIEN
    }
  }
  const gpu = () => {
    const touffe = brins()
    return { mode: 'herbe', p, i: [touffe.length], d: touffe.flat() }
  }
  return makeTexture(`grass:${long ? 'long' : 'court'}`, 64, painter, { alpha: true, repeat: false, gpu })
}

/** Earth that something has dug through: a ragged patch with furrows, laid on the ground. */
export function churnTex(): Texture {
  const f = [fbmSpec(241, 4, 4), fbmSpec(251, 8, 3)]
  const painter = () => {
    const [masse, contour] = f.map(spec => fbm(...spec))
    return (u: number, v: number, x: number, y: number): Rgba => {
      const [du, dv] = [u - 0.5, v - 0.5]
      const r = 2 * Math.sqrt(du * du + dv * dv)
      const angle = Math.atan2(dv, du)
      const n = masse!(u, v)
      // The angle is brought to 0..1, over which the noise tiles, so the ragged outline closes
      // where `atan2` jumps from π to -π. The second noise term ties the edge to the patch's own
      // mottling.
      const bord = 0.72 + (contour!(angle / TAU + 0.5, 0.3) - 0.5) * 0.5 + (n - 0.5) * 0.25
      if (r > bord) return RIEN
      let t = entre('#20160e', '#4a3a28', n)
      // Eighteen dark rays run outwards, bent by the noise. The factor of the angle must stay
      // whole, or a furrow would break at the same jump.
      if (Math.abs(Math.sin(9 * angle + 4 * n)) < 0.22) t = vers(t, '#140e09', 0.5)
      if (tirage(71 * x + 13 * y + 9) > 0.9) t = vers(t, '#6e5a42', 0.6)
      if (r > bord - 0.12) t = vers(t, '#5a4630', 0.35)
      return opaque(t)
    }
  }
  const gpu = () => ({ mode: 'motte', f })
  return makeTexture('terre retournée', 64, painter, { alpha: true, repeat: false, gpu })
}

// ----------------------------------------------------------------------------------------- air and light

/** Clouds over `cover` of the sky, in steps of a twentieth. */
export function cloudTex(cover = 0.4): Texture {
  // Rounding before the key is built limits how many cloud textures can exist; the painter and the
  // card use the rounded value too.
  const t = Math.round(cover * 20) / 20
  const f = [fbmSpec(221, 4, 5), fbmSpec(231, 8, 3)]
  const painter = () => {
    const [masse, fin] = f.map(spec => fbm(...spec))
    return (u: number, v: number): Rgba => {
      const m = 0.85 * masse!(u, v) + 0.15 * fin!(u, v)
      // More cover lowers the threshold: at 0.4 clouds begin where `m` is 0.572 and reach their
      // full alpha of 235 at 0.792; at 1 they begin at 0.2.
      return [255, 255, 255, Math.round(235 * clamp((m - 0.62 * (1 - t) - 0.2) / 0.22, 0, 1))]
    }
  }
  const gpu = () => ({ mode: 'voile', i: [3], p: [[1 - t, 0, 0]], f })
  return makeTexture(`nuages:${t}`, 128, painter, { alpha: true, gpu })
}

/**
 * 0 in the middle, 1 halfway along an edge, about 1.41 in the corners. Callers cap it at 1,
 * because a negative number raised to a fractional power is NaN.
 */
const duCentre = (u: number, v: number) => 2 * Math.hypot(u - 0.5, v - 0.5)

/** The warm glow round a lamp or a spark. */
export function haloTex(): Texture {
  const painter =
    () =>
    (u: number, v: number): Rgba => {
      const q = (1 - Math.min(1, duCentre(u, v))) ** 2.2
      return [255, Math.round(120 + 90 * q), Math.round(40 + 60 * q), Math.round(255 * q)]
    }
  const gpu = () => ({ mode: 'voile', i: [4] })
  return makeTexture('halo', 64, painter, { alpha: true, repeat: false, gpu })
}

export function fogTex(): Texture {
  const f = fbmSpec(141, 3, 4)
  const painter = () => {
    const masse = fbm(...f)
    return (u: number, v: number): Rgba => {
      return [255, 255, 255, Math.round((Math.max(0, masse(u, v) - 0.3) / 0.7) * 255)]
    }
  }
  return makeTexture('fog', 64, painter, { alpha: true, gpu: () => ({ mode: 'voile', i: [1], f: [f] }) })
}

/** One puff. */
export function smokeTex(): Texture {
  const f = fbmSpec(211, 4, 4)
  const painter = () => {
    const masse = fbm(...f)
    return (u: number, v: number): Rgba => {
      const r = Math.min(1, duCentre(u, v))
      // Taking off 0.12 clears the faint outer haze. In the middle, a noise of 0.5 gives 0.88, an
      // alpha of 224; stronger noise can pass 1, hence the cap on the next line.
      const a = Math.max(0, (1 - r) ** 1.6 * (0.55 + 0.9 * masse(u, v)) - 0.12)
      return [255, 255, 255, Math.round(Math.min(1, a) * 255)]
    }
  }
  const gpu = () => ({ mode: 'voile', i: [2], f: [f] })
  return makeTexture('fumee', 64, painter, { alpha: true, repeat: false, gpu })
}

// -------------------------------------------------------------------------------------------- meteorite

export function meteorTex(): Texture {
  const f = [fbmSpec(101, 4, 4), fbmSpec(111, 8, 3)]
  const painter = () => {
    const [masse, creux] = f.map(spec => fbm(...spec))
    return (u: number, v: number, x: number, y: number) => {
      let t = entre('#121010', '#3a3430', masse!(u, v))
      if (creux!(u, v) < 0.32) t = mixTones(t, [4, 3, 3], 0.7)
      return tirage(53 * x + 17 * y) > 0.97 ? vers(t, '#7a6a5a', 0.5) : t
    }
  }
  return makeTexture('meteor:roche', 128, painter, { gpu: () => ({ mode: 'meteore', i: [0], f }) })
}

/** The cracks that glow in it. */
export function meteorGlow(): Texture {
  const f = fbmSpec(121, 3, 4)
  const painter = () => {
    const masse = fbm(...f)
    return (u: number, v: number) => {
      // Turns the noise into ridges: 1 where it crosses 0.5, falling off to both sides. Only
      // values within 0.07 of 0.5 glow, which leaves thin lines; 0.535 gives a ridge of 0.93 and a
      // share of about 0.35.
      const arete = 1 - 2 * Math.abs(masse(u, v) - 0.5)
      return entre('#000000', '#ff7a1a', Math.max(0, (arete - 0.86) / 0.14) ** 1.5)
    }
  }
  return makeTexture('meteor:braise', 128, painter, { gpu: () => ({ mode: 'meteore', i: [1], f: [f] }) })
}
