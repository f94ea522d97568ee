// What went by here: six metres of tracks on the ground, towards `rot`. A boy's sneakers; something that bleeds, on
// too many feet; the place where it was shot, with the pool and the casings; casings alone; or bare feet, turned in.

import {
  CylinderGeometry,
  Float32BufferAttribute,
  Mesh,
  MeshLambertMaterial,
  MeshStandardMaterial,
} from 'three'
import type { Context2D } from '../../../shared/canvas'
import { DEGREES, TAU } from '../../../shared/maths'
import { type Generator, rngOf } from '../../../shared/random'
import { surfaceAt } from '../../../world/outdoors/roads'
import type { MapItem, MapWorld } from '../../../world/types'
import { finalMaterial, mergeByMaterial } from '../../final'
import { triangleSoup } from '../../vegetation/formes'
import { canvasTex, fillEllipse } from '../kit'

/** Metres; `maille` is how far apart a mark's corners may lie and still follow the ground. */
const PISTE = { longueur: 6, pas: 0.62, ecart: 0.13, leve: 0.05, maille: 0.35 }
/** Marks on the picture, side by side. */
const DESSINS = ['semelle', 'sabot', 'sang', 'pied gauche', 'pied droit'] as const
const CASE = 32
/** The clay that a foot pushes up, and what it leaves wet. */
const GLAISE = 'rgba(122,98,66,0.8)'
const CREUX = '#120c08'
const PIEDS_NUS = 4
const DOUILLES = 4

interface Marque {
  dessin: (typeof DESSINS)[number]
  /** Metres to the right and ahead, and by how much it is turned. */
  u: number
  v: number
  tour: number
  w: number
  l: number
}

export function buildTracks(world: MapWorld, item: MapItem): void {
  const random = rngOf(`traces:${item.id}`)
  const sorte = item.variant ?? 0
  if (sorte !== 3) {
    const marques = sorte === PIEDS_NUS ? piedsNus(random) : sorte === 0 ? semelles(random) : blessure(random)
    if (sorte === 2) marques.push({ dessin: 'sang', u: 0, v: 0, tour: TAU * random(), w: 2.1, l: 1.7 })
    world.add(tapis(world, item, marques), item, false)
  }
  if (sorte === 2 || sorte === 3)
    for (const mesh of [...douilles(world, item, random).children]) world.add(mesh, item, false)
}

function semelles(random: Generator): Marque[] {
  return pas(PISTE.pas).map((v, i) => {
    const cote = i % 2 ? 1 : -1
    const tour = 0.12 * cote + 0.15 * (random() - 0.5)
    return { dessin: 'semelle', u: cote * PISTE.ecart, v, tour, w: 0.17, l: 0.36 }
  })
}

function piedsNus(random: Generator): Marque[] {
  return pas(PISTE.pas).map((v, i) => {
    const cote = i % 2 ? 1 : -1
    const tour = -0.3 * cote + 0.15 * (random() - 0.5)
    const dessin = cote > 0 ? 'pied droit' : 'pied gauche'
    return { dessin, u: cote * PISTE.ecart * 1.3, v, tour, w: 0.24, l: 0.4 }
  })
}

/** Feet anywhere, and what ran down between them. */
function blessure(random: Generator): Marque[] {
  const sabots = pas(PISTE.pas * 0.6).map((v, i): Marque => {
    const u = (i % 2 ? 1 : -1) * (0.12 + 0.22 * random())
    return { dessin: 'sabot', u, v, tour: 0.7 * (random() - 0.5), w: 0.17, l: 0.22 }
  })
  const gouttes = pas(0.8).map((v): Marque => {
    const w = 0.22 + 0.3 * random()
    return { dessin: 'sang', u: 0.3 * (random() - 0.5), v, tour: 0.4 * random(), w, l: 1.9 * w }
  })
  return [...sabots, ...gouttes]
}

const pas = (metres: number) =>
  Array.from({ length: Math.floor(PISTE.longueur / metres) }, (_, i) => (i + 0.5) * metres)

/** From the tracks' frame to the map. */
function surPlace({ x, y, rot = 0 }: MapItem, u: number, v: number): [x: number, z: number] {
  const [sin, cos] = [Math.sin(rot * DEGREES), Math.cos(rot * DEGREES)]
  return [x + u * cos + v * sin, y + u * sin - v * cos]
}

function tapis(world: MapWorld, item: MapItem, marques: Marque[]): Mesh {
  const positions: number[] = []
  const uvs: number[] = []
  const index: number[] = []
  for (const { dessin, u, v, tour, w, l } of marques) {
    const [sin, cos] = [Math.sin(tour), Math.cos(tour)]
    const n = Math.max(1, Math.ceil(Math.max(w, l) / PISTE.maille))
    const debut = positions.length / 3
    for (let j = 0; j <= n; j++) {
      for (let i = 0; i <= n; i++) {
        const [a, b] = [w * (i / n - 0.5), l * (j / n - 0.5)]
        const [x, z] = surPlace(item, u + a * cos + b * sin, v + b * cos - a * sin)
        positions.push(x, surfaceAt(world, x, z) + PISTE.leve, z)
        uvs.push((DESSINS.indexOf(dessin) + i / n) / DESSINS.length, j / n)
        const e = debut + (n + 1) * (j - 1) + i - 1
        if (i && j) index.push(e, e + 1, e + n + 1, e + 1, e + n + 2, e + n + 1)
      }
    }
  }
  const geometry = triangleSoup(positions)
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
    .setIndex(index)
  geometry.computeVertexNormals()
  return Object.assign(new Mesh(geometry, matiere()), { name: 'traces', receiveShadow: true, renderOrder: 1 })
}

function matiere() {
  const dessus = { depthWrite: false, polygonOffset: true, polygonOffsetFactor: -3, polygonOffsetUnits: -6 }
  return finalMaterial(
    'final:bric:traces',
    () => new MeshLambertMaterial({ map: dessins(), transparent: true, ...dessus }),
  )
}

function dessins() {
  return canvasTex('traces', CASE * DESSINS.length, CASE, ctx => {
    semelle(ctx, CASE / 2)
    // two toes, and the clay that they pushed up
    for (const cote of [-1, 1]) fillEllipse(ctx, GLAISE, 1.5 * CASE + 5.5 * cote, 16, 6.5, 14)
    for (const cote of [-1, 1]) fillEllipse(ctx, CREUX, 1.5 * CASE + 5 * cote, 16, 4, 11, 0.12 * cote)
    const random = rngOf('traces:sang')
    for (let k = 0; k < 26; k++) {
      const [angle, r] = [TAU * random(), 11 * Math.sqrt(random())]
      const taille = Math.max(1, 6 - 0.4 * r)
      const rouge = k % 3 ? '#3a0a07' : '#56130c'
      fillEllipse(ctx, rouge, 2.5 * CASE + r * Math.cos(angle), 16 + r * Math.sin(angle), taille)
    }
    piedNu(ctx, 3.5 * CASE, -1)
    piedNu(ctx, 4.5 * CASE, 1)
  })
}

/** A sole with its ribs, and the clay round it. */
function semelle(ctx: Context2D, x: number): void {
  fillEllipse(ctx, GLAISE, x, 20, 11, 12)
  fillEllipse(ctx, GLAISE, x, 7, 8.5, 7)
  fillEllipse(ctx, CREUX, x, 20, 8, 10)
  fillEllipse(ctx, CREUX, x, 7, 6, 5)
  ctx.fillStyle = '#4a3a28'
  for (const y of [4, 8, 14, 18, 22, 26]) ctx.fillRect(x - 5, y, 10, 1)
}

/** Heel, outer edge, ball and five toes; `cote` is 1 for the right foot. */
function piedNu(ctx: Context2D, x: number, cote: number): void {
  const creux = (u: number, y: number, rx: number, ry: number) =>
    fillEllipse(ctx, CREUX, x + cote * u, y, rx, ry)
  fillEllipse(ctx, GLAISE, x, 18, 10, 14)
  creux(0, 27, 4.5, 4.5)
  creux(2.5, 20, 3, 6)
  creux(0, 13, 6.5, 4.5)
  for (const [u, y, r] of [
    [-5, 5.5, 2.6],
    [-1, 3.6, 1.6],
    [2, 4, 1.5],
    [4.6, 5.4, 1.4],
    [6.8, 7.6, 1.3],
  ])
    creux(u, y, r, r)
}

function douilles(world: MapWorld, item: MapItem, random: Generator) {
  const mat = finalMaterial(
    'final:bric:douilles',
    () => new MeshStandardMaterial({ color: '#d8a640', roughness: 0.3, metalness: 0.4, emissive: '#4a2c08' }),
  )
  const parts = Array.from({ length: DOUILLES }, (_, k) => {
    const [x, z] = surPlace(item, 1.3 + 0.5 * random(), 0.3 * k - 0.5 + 0.2 * random())
    const geo = new CylinderGeometry(0.022, 0.022, 0.09, 6).rotateZ(Math.PI / 2).rotateY(TAU * random())
    return { geo: geo.translate(x, surfaceAt(world, x, z) + 0.04, z), mat }
  })
  return mergeByMaterial(parts, 'douilles')
}
