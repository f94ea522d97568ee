// Paints the picture of a mask: white birch bark with its dark dashes, the wood under it, soot, red cloth.
import { clamp, lerp, saturate, smoothstep } from '../../src/shared/maths'
import { type Generator, rngOf, uniform } from '../../src/shared/random'
import type { Bord, P2, Uv } from './taille'

const { abs, floor, hypot, max, min, round, sin } = Math

export const COTE = 256
type Rgb = [number, number, number]
const rgb = (hex: string): Rgb => [1, 3, 5].map(i => Number.parseInt(hex.slice(i, i + 2), 16)) as Rgb

export const TEINTES = {
  ecorce: rgb('#e3dac6'),
  rose: rgb('#d8c0a2'),
  gris: rgb('#b9b2a2'),
  bois: rgb('#b98d5c'),
  brun: rgb('#6a4a2e'),
  noir: rgb('#0c0907'),
  suie: rgb('#2a2320'),
  rouge: rgb('#7a1f22'),
  sang: rgb('#6b1216'),
} satisfies Record<string, Rgb>

/** Fractions of the picture: the plate, four strips of wood, and the rags below. */
const PLAQUE = { x: 0, y: 0, w: 180, h: 200 }
const BANDES = { x: 182, y: 0, w: 12, h: 200 }
const CORNE = { x: 230, y: 0, w: 26, h: 200 }
const LOQUES = { x: 0, y: 202, w: 256, h: 54 }
export const NOMBRE_LOQUES = 8

export type Bande = 'ecorce' | 'bois' | 'brule' | 'os'
const ORDRE: Bande[] = ['ecorce', 'bois', 'brule', 'os']

/** Half a pixel inside, so that no neighbour shows. */
const dans = (x: number, y: number, w: number, h: number, u: number, v: number): Uv => [
  (x + 1 + u * (w - 2)) / COTE,
  (y + 1 + v * (h - 2)) / COTE,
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
/** A beak's own piece of horn, from brow to throat. */
export const surCorne = (u: number, v: number) => dans(CORNE.x, CORNE.y, CORNE.w, CORNE.h, u, v)
export const surLoque = (n: number) => (u: number, v: number) => {
  const w = LOQUES.w / NOMBRE_LOQUES
  return dans(LOQUES.x + (n % NOMBRE_LOQUES) * w, LOQUES.y, w, LOQUES.h, u, v)
}

/** A stroke of a finger, a brush or a knife. */
export interface Trait {
  points: readonly P2[]
  large: number
  teinte: Rgb
  /** 0 to 1; a dry brush leaves gaps. */
  force?: number
}

export interface Peinture {
  cadre: readonly [number, number, number, number]
  relief: Bord
  /** 0 to 1 each: holes, the bare wood of cuts, soot. */
  trou: Bord
  bois: Bord
  suie: Bord
  traits: Trait[]
  /** The colour that the bark leans to. */
  fond?: Rgb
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
  const tirets = Array.from({ length: round((x1 - x0) * (y1 - y0) * 0.24) }, () => ({
    x: uniform(g, x0, x1),
    y: uniform(g, y0, y1),
    long: 0.16 + 1.7 * g() ** 4,
    gros: uniform(g, 0.07, 0.14),
    noir: uniform(g, 0.15, 0.75),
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
  const { cadre, relief, trou, bois, suie, traits, fond = TEINTES.ecorce } = peinture
  const g = rngOf(`écorce:${nom}`)
  const image: Rgb[] = new Array(COTE * COTE).fill(TEINTES.brun)
  const large = bruit(floor(g() * 1000))
  const fin = bruit(floor(g() * 1000))
  const dashes = lenticelles(g, cadre)
  const entaille = copeaux(g() * 1000)
  const [x0, y1, x1, y0] = cadre

  for (let r = 0; r < PLAQUE.h; r++) {
    for (let c = 0; c < PLAQUE.w; c++) {
      const x = x0 + ((c - 0.5) / (PLAQUE.w - 2)) * (x1 - x0)
      const y = y1 - ((r - 0.5) / (PLAQUE.h - 2)) * (y1 - y0)
      const nuage = large(x / 3.1, y / 1.7)
      // Bark: cream, going pink where a layer has come off, grey where it is old.
      let teinte = meler(fond, TEINTES.rose, smoothstep(0.15, 0.75, nuage))
      teinte = meler(teinte, TEINTES.gris, smoothstep(0.1, 0.8, -nuage) * 0.7)
      // A knife goes through the white into the tan: slopes are cut, what stands high keeps its skin.
      const e = 0.22
      const dx = (relief(x + e, y) - relief(x - e, y)) / (2 * e)
      const dy = (relief(x, y + e) - relief(x, y - e)) / (2 * e)
      const pente = hypot(dx, dy)
      const coupe = max(saturate(bois(x, y)), 0.8 * smoothstep(0.45, 1.15, pente + 0.3 * nuage))
      teinte = meler(teinte, TEINTES.suie, dashes(x, y) * (1 - smoothstep(0.2, 0.5, coupe)))
      const copeau = entaille(x, y)
      const chair = fois(meler(TEINTES.rose, TEINTES.bois, coupe), 0.98 + 0.1 * fin(x * 5, y * 0.9))
      teinte = meler(teinte, chair, smoothstep(0.3, 0.42, coupe))
      if (coupe > 0.27 && coupe < 0.34) teinte = fois(teinte, 0.74)
      teinte = fois(teinte, 1 + copeau * (0.07 + 0.2 * smoothstep(0.25, 0.5, coupe)))

      // Light from above, and dark where hollows lie.
      const jour = (0.12 * dx - 0.62 * dy + 0.78) / hypot(1, dx, dy) / 0.78
      const autour =
        (relief(x + 1, y) + relief(x - 1, y) + relief(x, y + 1) + relief(x, y - 1)) / 4 - relief(x, y)
      teinte = fois(teinte, clamp(0.35 + 0.65 * jour, 0.58, 1.18) * clamp(1 - 0.42 * autour, 0.55, 1.08))

      for (const { points, large: l, teinte: t, force = 0.9 } of traits) {
        const d = distance(points, x, y)
        const sec = fin(x * 3, y * 3) * 0.16
        if (d < l / 2 + sec * l) teinte = meler(teinte, t, force * (fin(x * 7, y * 7) > 0.62 ? 0.5 : 1))
      }
      const feu = saturate(suie(x, y) + 0.25 * fin(x * 1.6, y * 1.6) * suie(x, y))
      const charbon = fois(TEINTES.suie, 0.75 + 0.35 * copeau + 0.3 * fin(x * 0.7, y * 4))
      teinte = meler(teinte, charbon, smoothstep(0.25, 0.85, feu) * 0.95)
      const vide = trou(x, y)
      teinte = meler(teinte, TEINTES.brun, 0.75 * smoothstep(-0.45, 0, vide) * (vide < 0 ? 1 : 0))
      if (vide >= 0) teinte = meler(TEINTES.brun, TEINTES.noir, smoothstep(0, 0.3, vide) * 0.6 + 0.4)
      image[(PLAQUE.y + r) * COTE + PLAQUE.x + c] = teinte
    }
  }

  // Four strips of wood, root above, point below.
  for (const [n, bande] of ORDRE.entries()) {
    for (let r = 0; r < BANDES.h; r++) {
      for (let c = 0; c < BANDES.w; c++) {
        const u = (c + 0.5) / BANDES.w
        const v = r / BANDES.h
        const veine = 0.5 + 0.5 * fin(u * 5 + 7 * n, v * 9 + n)
        // The ridge in the middle catches the light on one side.
        let k = (u < 0.5 ? 1.05 : 0.74) * (0.82 + 0.26 * veine)
        let t: Rgb = TEINTES.bois
        if (bande === 'ecorce') {
          t = fond
          const tiret = fin(n + floor(u * 2) * 3.7, v * 26)
          if (tiret > 0.62) k *= 0.45
        } else if (bande === 'brule') {
          t = meler(TEINTES.brun, TEINTES.noir, saturate(0.35 + 0.6 * v))
        } else if (bande === 'os') {
          t = meler(TEINTES.bois, [240, 232, 214], smoothstep(0.02, 0.3, v))
        } else if (v > 0.75) t = meler(t, TEINTES.brun, (v - 0.75) * 2)
        k *= lerp(0.62, 1, smoothstep(0, 0.12, v))
        image[(BANDES.y + r) * COTE + BANDES.x + n * BANDES.w + c] = fois(t, k)
      }
    }
  }

  // Horn: polished along its ridge, ringed where it grew, black from the point back to the throat.
  for (let r = 0; r < CORNE.h; r++) {
    for (let c = 0; c < CORNE.w; c++) {
      const [u, v] = [abs((c + 0.5) / CORNE.w - 0.5) * 2, r / CORNE.h]
      let t = meler(TEINTES.gris, TEINTES.ecorce, smoothstep(0, 0.5, v))
      t = meler(t, TEINTES.bois, 0.5 * smoothstep(0.25, 0.7, u))
      t = meler(t, TEINTES.brun, 0.8 * smoothstep(0.66, 0.9, u))
      const anneau = sin(v * 95 + 5 * u + 2 * fin(u * 3, v * 12))
      t = fois(t, (anneau > 0.55 ? 0.84 : 1) * (1.06 - 0.35 * u) * (c > CORNE.w / 2 ? 0.9 : 1))
      const dessous = smoothstep(0.55, 0.6, v + 0.02 * fin(u * 6, 3))
      t = meler(t, fois(TEINTES.suie, 1.1 - 0.4 * u), 0.92 * dessous)
      if (hypot((u - 0.46) / 0.16, (v - 0.17) / 0.035) < 1) t = TEINTES.noir
      image[(CORNE.y + r) * COTE + CORNE.x + c] = t
    }
  }

  // Rags: a fold down the middle, worn pale at its edge, soaked dark at the hem.
  const l = LOQUES.w / NOMBRE_LOQUES
  for (let r = 0; r < LOQUES.h; r++) {
    for (let c = 0; c < LOQUES.w; c++) {
      const n = floor(c / l)
      const u = (c % l) / l
      const v = r / LOQUES.h
      const pli = sin(u * 9 + n * 2.1 + 1.5 * sin(v * 3 + n))
      const trame = (r + c) % 4 === 0 ? 0.9 : 1
      let k = (1.12 + 0.3 * pli) * trame * (0.94 + 0.12 * fin(c * 0.35, r * 0.12))
      k *= lerp(0.55, 1, smoothstep(0, 0.16, v)) * lerp(1, 0.55, smoothstep(0.62, 1, v))
      if (u < 0.07 || u > 0.93) k *= 1.25
      image[(LOQUES.y + r) * COTE + c] = fois(TEINTES.rouge, k)
    }
  }
  return reduire(image)
}

function distance(points: readonly P2[], x: number, y: number): number {
  let proche = Infinity
  for (let i = 0; i + 1 < points.length; i++) {
    const [ax, ay] = points[i]
    const [ux, uy] = [points[i + 1][0] - ax, points[i + 1][1] - ay]
    const t = clamp(((x - ax) * ux + (y - ay) * uy) / (ux * ux + uy * uy || 1), 0, 1)
    proche = min(proche, hypot(x - ax - ux * t, y - ay - uy * t))
  }
  return proche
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
