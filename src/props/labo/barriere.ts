// What cordons the site off: mesh panels on concrete feet, the signs that hang on them, and the numbered markers
// where fragments lay.

import { Float32BufferAttribute, type Group, MeshStandardMaterial, type Texture, type Vector3 } from 'three'
import { type Context2D, canvas2d, fillRect } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import type { MapItem, MapWorld, Triple } from '../../world/types'
import { mergeByMaterial } from '../final'
import { plane, QUARTER, range, SIDES, triangles } from '../vehicules/formes'
import { fitFont, write } from '../vehicules/textures'
import { labBuilder, Site } from './kit'
import { labMaterial, labNamed, labSurface, TWO_SIDED } from './matieres'
import { cachedCanvasTexture } from './textures'

/**
 * Makes the pieces of a cordon at the origin, or, for the signs, straight along a given line of
 * points. Each builder collects geometry with its material through labBuilder; the marker and the
 * panel are merged by material into a group, while the signs are handed to a Site. Textures and
 * materials are requested under names that carry the number or the wording, so every variant needs
 * a name of its own.
 */
const CARD = { w: 0.16, h: 0.2, lean: 0.32 }
const POST = 1.695
/**
 * Folds are shares of the height between bottom and top. A texture tile holds four upright wires
 * and one level wire, so five tiles per metre put uprights 5 cm apart and levels 20 cm apart.
 */
const MESH = { bottom: 0.18, top: 2.08, folds: [0.22, 0.52, 0.82], tilesPerMetre: 5 }
/** Ground and ink. */
const SIGN_COLOURS = {
  'DO NOT CROSS': ['#f2c40c', '#111111'],
  PRIVATE: ['#f0f0ea', '#b01010'],
  DANGER: ['#f0f0ea', '#111111'],
  BIOHAZARD: ['#e8901a', '#111111'],
}
type SignText = keyof typeof SIGN_COLOURS
/**
 * The order of the keys is the order in which the signs follow one another along a barrier.
 */
const SIGN_TEXTS = Object.keys(SIGN_COLOURS) as SignText[]

export function buildEvidenceMarker(number: number): Group {
  const map = cachedCanvasTexture(`marqueur:${number}`, 16, 16, ctx => {
    fillRect(ctx, '#f2c40c', 0, 0, 16, 16)
    Object.assign(ctx, { font: `bold ${number > 9 ? 9 : 11}px monospace`, textBaseline: 'middle' })
    write(ctx, '#111', String(number), 8, 9)
  })
  const material = labSurface(`marqueur:${number}`, 0.6, { map, ...TWO_SIDED })
  const { parts, add } = labBuilder(hashStr('marqueur') + number, 0.3)
  const { w, h, lean } = CARD
  // Two cards form a tent. Each stands on its lower edge, leans back by 0.32 radians and is moved
  // forward by 0.2 * sin(0.32), about 0.063, which brings its top edge to z = 0. Turning one by
  // half a circle makes the top edges meet there.
  for (const yaw of [Math.PI, 0])
    add(
      plane(w, h)
        .translate(0, h / 2, 0)
        .rotateX(-lean)
        .translate(0, 0, h * Math.sin(lean))
        .rotateY(yaw),
      material,
    )
  return mergeByMaterial(parts, 'marqueur jaune')
}

export function buildMeshBarrier(): Group {
  const { parts, add, beam, box } = labBuilder(hashStr('heras'), 2.2, {
    cadre: labMaterial('heras', '#a9afb1', 0.38, 0.65),
    plot: labMaterial('plot', '#7d7f7a', 0.95),
    grillage: wireMaterial(),
  })
  // The top rail stops 0.1 short of each post, and a slanted piece from (1.695, 2.02) to (1.595,
  // 2.12) closes each corner.
  const shoulder = POST - 0.1
  for (const s of SIDES) beam([POST * s, 0.12, 0], [POST * s, 2.02, 0], 0.021, 'cadre', 6)
  beam([-POST, 0.16, 0], [POST, 0.16, 0], 0.017, 'cadre')
  beam([-shoulder, 2.12, 0], [shoulder, 2.12, 0], 0.021, 'cadre', 6)
  for (const s of SIDES) beam([POST * s, 2.02, 0], [shoulder * s, 2.12, 0], 0.021, 'cadre', 6)
  add(foldedMesh(), 'grillage')
  // On the +x post only, so that panels set in a row the same way round get one pair at each
  // joint.
  for (const y of [0.57, 1.77]) box(0.05, 0.07, 0.07, POST, y, 0, 'cadre') // couplers
  // The foot is 0.14 high and the posts start at 0.12, so they are sunk 0.02 into it. The smaller
  // block above sits on its top and encloses the ends of the lower rail's run at 0.16.
  for (const s of SIDES) box(0.3, 0.14, 0.24, 1.575 * s, 0.07, 0, 'plot')
  for (const s of SIDES) box(0.16, 0.05, 0.14, 1.505 * s, 0.165, 0, 'plot')
  return mergeByMaterial(parts, 'barrière métallique')
}

function foldedMesh() {
  const { bottom, top, folds, tilesPerMetre } = MESH
  // A shallow crease: the sheet steps out by 0.04 and returns within 0.1 of height. With the
  // shares in MESH, the creases come at about 0.6, 1.17 and 1.74.
  const fold = (y: number) => [
    [y - 0.05, 0],
    [y, 0.04],
    [y + 0.05, 0],
  ]
  const profile = [[bottom, 0], ...folds.flatMap(share => fold(bottom + (top - bottom) * share)), [top, 0]]
  const rows = profile.map(([y, z]) => SIDES.map((s): Triple => [POST * s, y, z]))
  // Each strip between two neighbouring rows becomes two triangles. Because of the slice, i points
  // to the lower row while d and c belong to the upper one.
  const corners = rows.slice(1).flatMap(([d, c], i) => [...rows[i], c, rows[i][0], c, d])
  // Taken from the corners in the same order, one pair per corner. The values run to about 17
  // across and 9.5 up, so the texture has to repeat.
  const uv = corners.flatMap(([x, y]) => [(x + POST) * tilesPerMetre, (y - bottom) * tilesPerMetre])
  return triangles(corners).setAttribute('uv', new Float32BufferAttribute(uv, 2))
}

/** Blended, since wires that are drawn or not drawn make moiré arcs from afar: there it becomes a thin veil. */
function wireMaterial() {
  return labNamed('grillage-v', () => {
    const { canvas, ctx } = canvas2d(16, 16)
    fillRect(ctx, '#000000', 0, 0, 16, 16)
    for (const wire of range(4)) fillRect(ctx, '#ffffff', 4 * wire, 0, 1, 16)
    fillRect(ctx, '#ffffff', 0, 0, 16, 1)
    // White in the alpha map is wire and black is gap. About 30 percent of the tile is white,
    // which is the veil's strength once the wires blur together. Without depth writing, the gaps
    // do not hide what is drawn later behind them, and the single pass spares drawing the two
    // sides separately.
    return new MeshStandardMaterial({
      color: '#b9bfc1',
      alphaMap: canvasTexture(canvas, { repeat: true, data: true, name: 'labo:grillage-v' }),
      transparent: true,
      depthWrite: false,
      forceSinglePass: true,
      roughness: 0.4,
      metalness: 0.6,
      envMapIntensity: 0,
      ...TWO_SIDED,
    })
  })
}

/** On every third panel from the second, and on both its faces. */
export function placeBarrierSigns(world: MapWorld, item: MapItem, points: Vector3[], height: number): void {
  const seed = hashStr(item.id)
  const { parts, put } = labBuilder(seed + 7)
  // The barrier's id picks the first wording, so the same barrier gets the same signs each time;
  // the others follow in turn.
  let next = Math.floor(SIGN_TEXTS.length * rng(seed)())
  // Panel k runs from point k to k + 1. Eight points make seven panels, and the signs go on k = 1
  // and 4; fewer than three points give none.
  for (let k = 1; k + 1 < points.length; k += 3) {
    const [a, b] = [points[k], points[k + 1]]
    const text = SIGN_TEXTS[next++ % SIGN_TEXTS.length]
    const material = labSurface(`pancarte:${text}`, 0.6, { map: barrierSignTexture(text), metalness: 0.1 })
    const yaw = -Math.atan2(b.z - a.z, b.x - a.x)
    for (const turn of [yaw, yaw + Math.PI]) {
      // The shift comes before the turn, so each of the two signs moves 0.035 out from its own
      // side of the panel.
      const sign = plane(0.64, 0.44).translate(0, 0, 0.035).rotateY(turn)
      put(sign, (a.x + b.x) / 2, Math.min(a.y, b.y) + 0.62 * height, (a.z + b.z) / 2, material)
    }
  }
  new Site(world, item).raise(parts, 'pancartes')
}

function barrierSignTexture(text: SignText): Texture {
  // 64 by 44 pixels for a plate of 0.64 by 0.44 keeps the pixels square.
  return cachedCanvasTexture(`pancarte:${text}`, 64, 44, (ctx, w, h) => paintBarrierSign(ctx, w, h, text))
}

function paintBarrierSign(ctx: Context2D, w: number, h: number, text: SignText): void {
  const [ground, ink] = SIGN_COLOURS[text]
  const middle = w / 2
  const line = (words: string, colour: string, size: number, y: number) => {
    ctx.font = `bold ${size}px sans-serif`
    write(ctx, colour, words, middle, y)
  }
  const circle = (x: number, y: number, radius: number) => {
    ctx.beginPath()
    ctx.arc(x, y, radius, 0, TAU)
    ctx.stroke()
  }
  fillRect(ctx, ground, 0, 0, w, h)
  Object.assign(ctx, { strokeStyle: ink, lineWidth: 2 }).strokeRect(2, 2, w - 4, h - 4)
  if (text === 'DANGER') {
    ctx.fillStyle = '#c01010'
    ctx.ellipse(middle, 14, 26, 9, 0, 0, TAU)
    ctx.fill()
    line(text, '#ffffff', 11, 18)
    line('KEEP OUT', ink, 7, 34)
  } else if (text === 'BIOHAZARD') {
    // Three circles a third of a turn apart, each centred 6 from the middle with radius 6, so all
    // of them pass through it.
    for (const angle of range(3).map(k => -QUARTER + (k * TAU) / 3))
      circle(middle + 6 * Math.cos(angle), 15 + 6 * Math.sin(angle), 6)
    circle(middle, 15, 4)
    line(text, ink, 8, 37)
  } else {
    ctx.textBaseline = 'middle'
    fitFont(ctx, text, w - 8, 12, 'sans-serif')
    // Any wording other than PRIVATE that gets here is drawn as these two fixed lines, so a new
    // entry in SIGN_COLOURS needs a branch of its own.
    if (text === 'PRIVATE') write(ctx, ink, text, middle, h / 2)
    else for (const [i, words] of ['DO NOT', 'CROSS'].entries()) write(ctx, ink, words, middle, 16 + 13 * i)
  }
}
