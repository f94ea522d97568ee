// The hands: a palm, a block of fingers bent a little at each joint, a thumb; and the picture that is laid on them.
import type { MeasuredTemplate, PartMesh } from '../../src/characters/types'
import type { P3 } from './champ'
import { coordonnees } from './forme'
import { anneauA, repere, situer } from './repere'
import { sculpter } from './sculpture'

/** A point of the hand in centimetres: down from the wrist, towards the thumb, out of the back of the hand. */
type Q = [u: number, v: number, w: number]

/** Rings of six corners: thumb's edge, two on the back, little finger's edge, two in the palm. */
function anneauMain(
  u: number,
  v: number,
  w: number,
  large: number,
  dos: number,
  paume: number,
  biais = 0,
): Q[] {
  const e = large * 0.55
  return [
    [u - biais, v + large, w + (dos - paume) * 0.2],
    [u, v + e, w + dos],
    [u, v - e, w + dos * 0.95],
    [u - biais, v - large, w + (dos - paume) * 0.2],
    [u, v - e, w - paume],
    [u, v + e, w - paume],
  ]
}

const ANNEAUX: Q[][] = [
  anneauMain(-1.5, 0.2, 0, 2.7, 1.9, 1.9),
  anneauMain(1.6, 0.1, 0, 3.3, 2.05, 2.2),
  [
    // the ball of the thumb fills the palm's upper half
    [5.4, 4.3, -0.9],
    [5.8, 2.4, 1.7],
    [5.8, -2.2, 1.6],
    [5.4, -4.1, -0.2],
    [5.6, -2.2, -2],
    [5.2, 2.8, -2.9],
  ],
  anneauMain(10.8, -0.1, 0, 4.35, 1.7, 1.35, 0.5),
  anneauMain(14.2, -0.1, -0.8, 4.1, 1.25, 1.1, 0.5),
  anneauMain(16.8, 0.1, -1.7, 3.8, 1, 1, 0.6),
]
const BOUT: Q[] = [
  [18.3, 2.9, -2.5],
  [19.6, 1, -3],
  [18.9, -1.2, -2.9],
  [16.9, -3.3, -2.2],
]
/** The thumb: two rings of four corners, and its end. */
const POUCE: Q[][] = [
  [
    [3, 2.6, 0],
    [4, 1.8, 0],
    [5, 1.6, -1.6],
    [3, 2.2, -1.5],
  ],
  [
    [6.6, 5.7, -0.7],
    [7.6, 3.8, -0.5],
    [7.6, 3.4, -2.9],
    [6.5, 5.1, -3.2],
  ],
  [
    [11, 6.5, -1.9],
    [11.4, 5, -1.7],
    [11.3, 4.8, -3.2],
    [10.9, 6.2, -3.5],
  ],
]
const BOUT_POUCE: Q = [12.4, 5.8, -2.9]

function facettes(): { q: Q[]; tris: Array<[number, number, number]> } {
  const q: Q[] = []
  const tris: Array<[number, number, number]> = []
  const tube = (anneaux: Q[][]) => {
    const n = anneaux[0].length
    const debut = q.length
    for (const a of anneaux) q.push(...a)
    for (let i = 0; i + 1 < anneaux.length; i++) {
      for (let j = 0; j < n; j++) {
        const [a, b] = [debut + i * n + j, debut + i * n + ((j + 1) % n)]
        tris.push([a, b, b + n], [a, b + n, a + n])
      }
    }
    return q.length - n
  }
  const d = tube(ANNEAUX)
  // a lid inside the sleeve, with corners of its own
  const l = q.push(...ANNEAUX[0]) - 6
  for (let j = 1; j < 5; j++) tris.push([l, l + j + 1, l + j])
  const b = q.length
  q.push(...BOUT)
  // fingertips: a low ridge from the index to the little finger
  tris.push([d, d + 1, b], [d + 1, b + 1, b], [d + 1, b + 2, b + 1], [d + 1, d + 2, b + 2])
  tris.push([d + 2, b + 3, b + 2], [d + 2, d + 3, b + 3], [d + 3, d + 4, b + 3], [d + 4, b + 2, b + 3])
  tris.push([d + 4, d + 5, b + 2], [d + 5, b + 1, b + 2], [d + 5, b, b + 1], [d + 5, d, b])
  const p = tube(POUCE)
  const e = q.push(BOUT_POUCE) - 1
  for (let j = 0; j < 4; j++) tris.push([p + j, p + ((j + 1) % 4), e])
  return { q, tris }
}

// ------------------------------------------------------------------------------------------ the picture

/** The stored rectangle of the full image of 256 × 256. */
const CADRE = { x0: 34, y0: 31, w: 96, h: 193 }
/** Where the back and the palm are drawn, in 255ths of the image: fingers to the right, thumb up. */
const VUES = { dos: [35, 32, 92, 60], paume: [35, 161, 92, 60] } as const
const LONG = [-1.6, 19.8]
const LARGE = [-4.7, 7.5]

function uvDe([u, v]: Q, vue: keyof typeof VUES): [number, number] {
  const [x, y, w, h] = VUES[vue]
  return [
    Math.round(x + ((u - LONG[0]) / (LONG[1] - LONG[0])) * w) / 255,
    Math.round(y + ((LARGE[1] - v) / (LARGE[1] - LARGE[0])) * h) / 255,
  ]
}

export interface ImageMain {
  size: [number, number]
  uv: { hand_L: number[]; hand_R: number[] }
  x0: number
  y0: number
  w: number
  h: number
  data: string
}

export function mains(raw: MeasuredTemplate): { hand_L: PartMesh; hand_R: PartMesh } {
  return maillesEtUv(raw).mailles
}

function maillesEtUv(raw: MeasuredTemplate) {
  const { cm } = sculpter('male')
  const rep = repere(sculpter('male'), 'hand')
  const { q, tris } = facettes()
  const L = (p: Q): P3 =>
    [0, 1, 2].map(i => rep.A[i] + rep.axe[i] * p[0] + rep.f[i] * p[1] + rep.o[i] * p[2]) as unknown as P3
  const c = (t: number) => Array.from(anneauA(raw.parts.hand, t).c, v => v * cm)
  const v: number[] = []
  const g: number[] = []
  const uv: number[] = []
  const tri: number[] = []
  const rangs = new Map<string, number>()
  for (const t of tris) {
    // the corners run clockwise seen from outside in (u, v, w)
    const [a, b, d] = t.map(i => q[i])
    const nw = (b[0] - a[0]) * (d[1] - a[1]) - (b[1] - a[1]) * (d[0] - a[0])
    const vue = nw > 0 ? 'dos' : 'paume'
    for (const i of [t[0], t[2], t[1]]) {
      const cle = `${i}${vue}`
      let r = rangs.get(cle)
      if (r === undefined) {
        r = g.length
        rangs.set(cle, r)
        const [tt, aa, rr] = situer(rep, L(q[i]), c)
        v.push(...coordonnees(raw, 'hand', cm, tt, aa, rr))
        g.push(i)
        uv.push(...uvDe(q[i], vue))
      }
      tri.push(r)
    }
  }
  const droite = tri.map((_, i) => tri[i - (i % 3) + [0, 2, 1][i % 3]])
  return { mailles: { hand_L: { v, g, tri }, hand_R: { v: [...v], g: [...g], tri: droite } }, uv }
}

const S = (a: number, b: number, x: number) => {
  const s = Math.min(1, Math.max(0, (x - a) / (b - a)))
  return s * s * (3 - 2 * s)
}
const bosse = (x: number, m: number, s: number) => Math.exp(-(((x - m) / s) ** 2))

/** Light and colour of the hand at a place seen from the back or from the palm: a fingerless leather glove on skin. */
function peindre(u: number, v: number, dos: boolean): [number, number, number] {
  const pouce = v > 3.6 + S(11, 6, u) * 0.6 && u > 4 && u < 13
  let l = 1
  // four fingers, round across, dark between them
  const doigt = (v + 4.2) / 2.1
  const dans = doigt - Math.floor(doigt) - 0.5
  const loin = S(10.6, 13, u)
  if (!pouce && v > -4.4 && v < 4.4)
    l *= 1 - loin * (0.1 * (dans * 2) ** 2 + 0.42 * S(0.36, 0.5, Math.abs(dans)))
  // each finger ends, and bends, a little elsewhere
  const n = Math.min(3, Math.max(0, Math.floor(doigt)))
  const bout = [17.6, 19.2, 19.9, 18.9][n]
  const pli = [0.72, 0.74, 0.75, 0.74]
  if (!pouce) {
    const p1 = bout * pli[n]
    const p2 = bout * 0.88
    if (dos) l *= 1 + 0.1 * bosse(u, p1, 0.5) - 0.3 * bosse(u, p1 + 0.1, 0.16) - 0.14 * bosse(u, p2, 0.2)
    else l *= 1 - 0.34 * bosse(u, p1, 0.2) - 0.26 * bosse(u, p2, 0.18) + 0.07 * bosse(u, (p1 + p2) / 2, 0.7)
  } else if (dos) l *= 1 - 0.25 * bosse(u, 9.6, 0.25)
  else l *= 1 - 0.2 * bosse(u, 9.4, 0.25)
  const finPouce = pouce && u > 10.4 && v > 5.4 && v < 7
  const ongle = dos && (pouce ? finPouce : u > bout - 1.5 && u < bout - 0.1 && Math.abs(dans) < 0.27)
  // the glove reaches over the knuckles
  const gant = u < (dos ? 12.6 : 12.2) + 0.25 * Math.cos(dans * 6) && !(pouce && u > 8.4)
  if (gant) {
    if (dos) {
      l *= 1 + 0.22 * bosse(u, 10.6, 0.9) * (1 - 1.6 * dans * dans * 2)
      for (const s of [-2.1, 0, 2.1]) l *= 1 - 0.18 * bosse(v, s * (0.55 + u * 0.04), 0.25) * S(3, 8, u)
      l *= 1 - 0.4 * bosse(u, 1.6, 0.25) + 0.12 * bosse(u, 0.8, 0.5)
    } else {
      l *=
        1 -
        0.24 * bosse(u, 8.6 + 0.25 * (v - 1) ** 2 * 0.12, 0.22) -
        0.2 * bosse(v, 1.2 + (u - 3) * 0.22, 0.25) * S(9, 7, u)
      l *= 1 + 0.1 * bosse(v, 2.8, 1.3) * bosse(u, 4, 2.4)
    }
    l *= 1 - 0.45 * bosse(u, 12.4, 0.2) * (pouce ? 0 : 1)
    const g = 92 * l
    return [g * 1.02, g, g * 0.97]
  }
  if (ongle) return [224 * Math.min(1.08, l * 1.05), 178 * l, 156 * l]
  const [r, ve, b] = dos ? [198, 146, 112] : [208, 152, 120]
  return [r * l, ve * l, b * l]
}

export function imageMain(raw: MeasuredTemplate): ImageMain {
  const { x0, y0, w, h } = CADRE
  const data = Buffer.alloc(w * h * 3)
  for (const vue of ['dos', 'paume'] as const) {
    const [vx, vy, vw, vh] = VUES[vue].map(n => (n / 255) * 256)
    for (let y = 0; y < h; y++) {
      for (let x = 0; x < w; x++) {
        const px = x + x0 + 0.5
        const py = y + y0 + 0.5
        if (px < vx - 1.5 || px > vx + vw + 1.5 || py < vy - 1.5 || py > vy + vh + 1.5) continue
        const u = LONG[0] + ((px - vx) / vw) * (LONG[1] - LONG[0])
        const v = LARGE[1] - ((py - vy) / vh) * (LARGE[1] - LARGE[0])
        data.set(
          peindre(u, v, vue === 'dos').map(c => Math.max(2, Math.min(255, Math.round(c)))),
          (y * w + x) * 3,
        )
      }
    }
  }
  const { uv } = maillesEtUv(raw)
  return { size: [256, 256], uv: { hand_L: uv, hand_R: [...uv] }, ...CADRE, data: data.toString('base64') }
}
