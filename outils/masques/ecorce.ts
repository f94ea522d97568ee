// Paints the picture of a mask: white birch bark with its dark dashes, the wood under it, soot, red cloth.
import { clamp, lerp, saturate, smoothstep } from '../../src/shared/maths'
import { type Generator, rngOf, uniform } from '../../src/shared/random'
import type { Bord, P2, Plaque, Uv } from './taille'

const { abs, floor, hypot, max, min, round, sin } = Math

const COTE = 256
type Rgb = [number, number, number]
const rgb = (hex: string): Rgb => [1, 3, 5].map(i => Number.parseInt(hex.slice(i, i + 2), 16)) as Rgb

export const TEINTES = {
  ecorce: rgb('#e3dac6'),
  rose: rgb('#cfb08c'),
  gris: rgb('#8f8d7e'),
  os: rgb('#efe7d2'),
  bois: rgb('#b07c44'),
  paille: rgb('#cfa95a'),
  brun: rgb('#4f3622'),
  noir: rgb('#060404'),
  suie: rgb('#1f1a19'),
  rouge: rgb('#7a1f22'),
  sang: rgb('#5e0f12'),
  ocre: rgb('#962620'),
} satisfies Record<string, Rgb>

/** Pieces of the picture: the plate, four strips of wood, and the rags below. */
const PLAQUE = { x: 0, y: 0, w: 182, h: 208 }
const BANDES = { x: 184, y: 0, w: 18, h: 208 }
const LOQUES = { x: 0, y: 210, w: 256, h: 46 }
const NOMBRE_LOQUES = 8

export type Bande = 'ecorce' | 'bois' | 'brule' | 'os'
const ORDRE: Bande[] = ['ecorce', 'bois', 'brule', 'os']

/** Well inside, so that no neighbour shows on an atlas of half the size. */
const dans = (x: number, y: number, w: number, h: number, u: number, v: number): Uv => [
  (x + 2 + u * (w - 4)) / COTE,
  (y + 2 + v * (h - 4)) / COTE,
]
export const surPlaque =
  ([x0, y1, x1, y0]: readonly [number, number, number, number]) =>
  ([x, y]: P2): Uv =>
    dans(
      PLAQUE.x,
      PLAQUE.y,
      PLAQUE.w,
      PLAQUE.h,
      saturate((x - x0) / (x1 - x0)),
      saturate((y1 - y) / (y1 - y0)),
    )
/** Row 0 is the root. */
export const surBande = (bande: Bande) => (u: number, v: number) =>
  dans(BANDES.x + ORDRE.indexOf(bande) * BANDES.w, BANDES.y, BANDES.w, BANDES.h, u, v)
export const surLoque = (n: number) => (u: number, v: number) => {
  const w = LOQUES.w / NOMBRE_LOQUES
  return dans(LOQUES.x + (n % NOMBRE_LOQUES) * w, LOQUES.y, w, LOQUES.h, u, v)
}

/** Something put on the bark: soot, blood, a crack, a cord, a tooth. */
export interface Couche {
  ou: Bord
  teinte: Rgb
  force?: number
  /** Centimetres over which its edge is smudged. */
  flou?: number
  /** Centimetres that the longest of its drips has run down. */
  coule?: number
  /** A thing rather than a stain: round, with a dark line about it, and it may lie over a hole. */
  pose?: boolean
}

export interface Peinture extends Pick<Plaque, 'bord' | 'cadre' | 'relief'> {
  trou: Bord
  couches: Couche[]
}

const meler = (a: Rgb, b: Rgb, t: number): Rgb => [0, 1, 2].map(i => lerp(a[i], b[i], t)) as Rgb
const fois = (a: Rgb, k: number): Rgb => a.map(v => v * k) as Rgb

/** Smooth noise, −1 to 1. */
function bruit(graine: number): Bord {
  const coin = (x: number, y: number) => {
    const h = sin(x * 127.1 + y * 311.7 + graine * 74.7) * 43758.5453
    return 2 * (h - floor(h)) - 1
  }
  return (x, y) => {
    const [i, j] = [floor(x), floor(y)]
    const [u, v] = [smoothstep(0, 1, x - i), smoothstep(0, 1, y - j)]
    return lerp(lerp(coin(i, j), coin(i + 1, j), u), lerp(coin(i, j + 1), coin(i + 1, j + 1), u), v)
  }
}

/** Dashes that run around the trunk: few long ones, many short. */
function lenticelles(g: Generator, [x0, y1, x1, y0]: Peinture['cadre']): Bord {
  const tirets = Array.from({ length: round((x1 - x0) * (y1 - y0) * 0.11) }, () => ({
    x: uniform(g, x0, x1),
    y: uniform(g, y0, y1),
    long: 0.3 + 1.8 * g() ** 3,
    gros: uniform(g, 0.11, 0.17),
    noir: uniform(g, 0.15, 0.6),
  }))
  return (x, y) => {
    let force = 0
    for (const t of tirets) {
      const [dx, dy] = [abs(x - t.x) / t.long, abs(y - t.y) / t.gros]
      if (dx < 1 && dy < 1 - 0.6 * dx) force = max(force, t.noir)
    }
    return force
  }
}

/** Scoops of a gouge: bright where one ends, dark where it went in. −1 to 1. */
function copeaux(graine: number): Bord {
  const alea = (i: number, j: number, k: number) => {
    const h = sin(i * 12.9898 + j * 78.233 + k * 37.719 + graine) * 43758.5453
    return h - floor(h)
  }
  return (x, y) => {
    const [u, v] = [x / 0.85, y / 1.9]
    let proche = Infinity
    let haut = 0
    for (let j = floor(v) - 1; j <= floor(v) + 1; j++) {
      for (let i = floor(u) - 1; i <= floor(u) + 1; i++) {
        const [du, dv] = [u - i - alea(i, j, 1), v - j - alea(i, j, 2)]
        const d = du * du + dv * dv
        if (d < proche) [proche, haut] = [d, -dv - 0.4 * du]
      }
    }
    return clamp(haut * 1.7, -1, 1)
  }
}

/** Indices into the palette of the whole picture. */
export function peindre(nom: string, peinture: Peinture): { tex: Uint8Array; pal: number[] } {
  const g = rngOf(`écorce:${nom}`)
  const image: Rgb[] = new Array(COTE * COTE).fill(TEINTES.brun)
  const remplir = ({ x, y, w, h }: typeof PLAQUE, teinte: (u: number, v: number) => Rgb) => {
    for (let r = 0; r < h; r++) {
      for (let c = 0; c < w; c++)
        image[(y + r) * COTE + x + c] = teinte((c - 1.5) / (w - 4), (r - 1.5) / (h - 4))
    }
  }
  const grain = bruit(floor(g() * 1000))
  const [x0, y1, x1, y0] = peinture.cadre
  const face = plaque(peinture, g, grain)
  remplir(PLAQUE, (u, v) => face(lerp(x0, x1, u), lerp(y1, y0, v)))
  for (const [n, bande] of ORDRE.entries()) {
    remplir({ ...BANDES, x: BANDES.x + n * BANDES.w }, (u, v) => eclisse(bande, u, v, grain))
  }
  const w = LOQUES.w / NOMBRE_LOQUES
  for (let n = 0; n < NOMBRE_LOQUES; n++) remplir({ ...LOQUES, x: n * w, w }, (u, v) => loque(n, u, v, grain))
  return reduire(image)
}

function plaque(peinture: Peinture, g: Generator, grain: Bord): (x: number, y: number) => Rgb {
  const { bord, cadre, relief, trou, couches } = peinture
  const tirets = lenticelles(g, cadre)
  const entaille = copeaux(g() * 1000)
  const pele = (x: number, y: number) => grain(x / 3.4 + 9, y / 1.3) + 0.22 * grain(x * 0.9, y * 3.5)

  /** Papery bark that has come off in strips; rain has run down it, and hands have held it by the edge. */
  const ecorce = (x: number, y: number): Rgb => {
    let teinte = fois(TEINTES.ecorce, 1.02 + 0.05 * grain(x * 0.3, y * 2.6))
    if (pele(x, y) > 0.62) teinte = fois(TEINTES.rose, pele(x, y + 0.25) > 0.62 ? 1 : 0.55)
    else teinte = meler(teinte, TEINTES.suie, tirets(x, y))
    const pluie = smoothstep(0.1, 0.9, grain(x * 1.7, y * 0.13 + 4))
    teinte = meler(teinte, TEINTES.gris, 0.3 * pluie + 0.45 * smoothstep(1.8, 0.2, bord(x, y)))
    return meler(teinte, TEINTES.brun, smoothstep(0.36, 0.2, bord(x, y) + 0.15 * grain(x * 2, y * 2)))
  }

  const couvre = ({ ou, flou = 0.12, coule = 0 }: Couche, x: number, y: number) => {
    const rature = (0.07 + 0.3 * flou) * grain(x * 2.6, y * 1.5 + 3)
    let part = smoothstep(-flou, 0.3 * flou, ou(x, y) + rature)
    const goutte = coule * saturate(1.25 * grain(x * 2.1 + 5, 0.5 + 0.02 * y)) ** 1.5
    for (let d = 0.2; d < goutte && part < 0.9; d += 0.2) {
      if (ou(x, y + d) > 0) part = max(part, 0.92 - (0.35 * d) / goutte)
    }
    return part
  }

  return (x, y) => {
    const e = 0.2
    const dx = (relief(x + e, y) - relief(x - e, y)) / (2 * e)
    const dy = (relief(x, y + e) - relief(x, y - e)) / (2 * e)
    const creux =
      (relief(x + 0.9, y) + relief(x - 0.9, y) + relief(x, y + 0.9) + relief(x, y - 0.9)) / 4 - relief(x, y)
    const copeau = entaille(x, y)

    let teinte = ecorce(x, y)
    for (const couche of couches) {
      if (couche.pose) continue
      // What stands out is rubbed bare again.
      const use = 1 - 0.3 * smoothstep(-0.12, -0.4, creux) * (1 + copeau) * 0.5
      const tache = fois(couche.teinte, 1 + 0.22 * copeau)
      teinte = meler(teinte, tache, couvre(couche, x, y) * (couche.force ?? 1) * use)
    }
    // Light from above, and dirt where hollows lie.
    const jour = (0.8 - 0.6 * dy) / hypot(1, 0.5 * dx, dy) / 0.8
    teinte = fois(teinte, clamp(0.3 + 0.7 * jour, 0.5, 1.12) * (1 + 0.05 * copeau))
    teinte = meler(teinte, TEINTES.brun, 0.55 * smoothstep(0.05, 0.5, creux) * saturate(teinte[1] / 90))
    teinte = meler(teinte, TEINTES.noir, smoothstep(-0.2, 0.05, trou(x, y)))

    for (const { ou, teinte: chose, pose, force = 1 } of couches) {
      const d = pose ? ou(x, y) : -1
      if (d < -0.14) continue
      const rond = lerp(0.7, 1, smoothstep(0, 0.22, d)) * (1 + 0.12 * grain(x * 1.3, y * 0.8))
      teinte = d < 0 ? fois(teinte, 0.4) : fois(chose, force * rond)
    }
    return teinte
  }
}

/** A strip of wood: `u` across its ridge, `v` from its root to its point. */
function eclisse(bande: Bande, u: number, v: number, grain: Bord): Rgb {
  const { bois, brun, ecorce, gris, os, sang, suie } = TEINTES
  const veine = grain(u * 6 + 7 * ORDRE.indexOf(bande), v * 5)
  const lisiere = smoothstep(0.36, 0.5, abs(u - 0.5) + 0.04 * veine)
  const teintes: Record<Bande, Rgb> = {
    ecorce: meler(grain(u * 2.2, v * 30) > 0.6 ? gris : ecorce, brun, 0.8 * lisiere),
    bois: meler(meler(brun, bois, smoothstep(0, 0.3, v)), ecorce, smoothstep(0.3, 0.9, v + 0.15 * veine)),
    brule: meler(suie, gris, 0.4 * lisiere + 0.25 * smoothstep(0.7, 1, v)),
    os: meler(meler(os, brun, 0.55 * lisiere), sang, smoothstep(0.76, 0.82, v + 0.1 * veine)),
  }
  return fois(
    teintes[bande],
    (u < 0.5 ? 1.02 : 0.86) * (1 + 0.09 * veine) * lerp(0.5, 1, smoothstep(0, 0.1, v)),
  )
}

/** A fold down the middle, worn pale at its edge, soaked dark at the hem. */
function loque(n: number, u: number, v: number, grain: Bord): Rgb {
  const pli = sin(u * 7 + n * 2.1 + 1.5 * sin(v * 3 + n))
  const long = lerp(0.5, 1, smoothstep(0, 0.16, v)) * lerp(1, 0.6, smoothstep(0.62, 1, v))
  const lisiere = abs(u - 0.5) > 0.43 ? 1.2 : 1
  return fois(TEINTES.rouge, (1.15 + 0.28 * pli) * (1 + 0.12 * grain(u * 9 + 5 * n, v * 6)) * long * lisiere)
}

/** The 64 colours that serve a picture best: the fullest box is cut in half until there are enough. */
function reduire(image: Rgb[]): { tex: Uint8Array; pal: number[] } {
  const entiers = image.map(t => t.map(v => clamp(round(v), 0, 255)) as Rgb)
  const comptes = new Map<number, number>()
  for (const [r, g, b] of entiers) {
    const cle = (r << 16) | (g << 8) | b
    comptes.set(cle, (comptes.get(cle) ?? 0) + 1)
  }
  type Boite = { couleurs: [number, number][]; canal: number; poids: number }
  const canaux = (cle: number) => [cle >> 16, (cle >> 8) & 255, cle & 255]
  const boite = (couleurs: [number, number][]): Boite => {
    const etendues = [0, 1, 2].map(k => {
      const v = couleurs.map(([cle]) => canaux(cle)[k])
      return v.reduce((a, b) => max(a, b)) - v.reduce((a, b) => min(a, b))
    })
    const canal = etendues.indexOf(max(...etendues))
    return { couleurs, canal, poids: etendues[canal] * couleurs.reduce((s, [, n]) => s + n, 0) ** 0.4 }
  }
  const boites = [boite([...comptes].sort((a, b) => a[0] - b[0]))]
  while (boites.length < 64) {
    boites.sort((a, b) => b.poids - a.poids)
    const { couleurs, canal } = boites.shift()!
    couleurs.sort((a, b) => canaux(a[0])[canal] - canaux(b[0])[canal] || a[0] - b[0])
    const moitie = couleurs.reduce((s, [, n]) => s + n, 0) / 2
    let ici = 0
    let coupe = 0
    while (coupe < couleurs.length - 1 && ici < moitie) ici += couleurs[coupe++][1]
    coupe = clamp(coupe, 1, couleurs.length - 1)
    boites.push(boite(couleurs.slice(0, coupe)), boite(couleurs.slice(coupe)))
  }
  const palette = boites
    .map(({ couleurs }): Rgb => {
      const total = couleurs.reduce((s, [, n]) => s + n, 0)
      return [0, 1, 2].map(k =>
        round(couleurs.reduce((s, [cle, n]) => s + canaux(cle)[k] * n, 0) / total),
      ) as Rgb
    })
    .sort((a, b) => b[0] + b[1] + b[2] - a[0] - a[1] - a[2])
  const proches = new Map<number, number>()
  const tex = new Uint8Array(entiers.length)
  entiers.forEach(([r, g, b], i) => {
    const cle = (r << 16) | (g << 8) | b
    let n = proches.get(cle)
    if (n === undefined) {
      let mieux = Infinity
      n = 0
      for (const [k, p] of palette.entries()) {
        const d = (p[0] - r) ** 2 + (p[1] - g) ** 2 + (p[2] - b) ** 2
        if (d < mieux) [mieux, n] = [d, k]
      }
      proches.set(cle, n)
    }
    tex[i] = n
  })
  return { tex, pal: palette.flat() }
}
