// The sect's sigil on a floor: a star in blood, an eye washed over it in chalk, a ring of words. Three layers
// are drawn here, and `sceau-usure.ts` wears them into one.

import { type Group, MeshStandardMaterial, PlaneGeometry, type Texture } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { finalMaterial } from '../final'
import { Brush, starDots, trace } from '../manoir-tex'
import { finishFurniture, furnitureBuilder } from '../meubles/kit'
import { brushLettering } from './lettres'
import { wornSigil } from './sceau-usure'

/** Metres. The great one lies round a basin. */
const SIGILS = [
  { radius: 6.4, hole: 2.7 },
  { radius: 2.2, hole: 0 },
]
export const SIGIL_COUNT = SIGILS.length

/**
 * The 41 characters, laid three times, make 123 equal slots of about 2.9° each. The single spaces
 * at both ends join into the same double gap that parts the phrases. A letter that `BRUSH_GLYPHS`
 * lacks would leave a blank.
 */
const RING_TEXT = ' THE STAR SEES  HE FELL FOR US  WORMWOOD '
/** Parts of the radius. */
const SHAPE = {
  star: 0.86,
  waist: 0.86 * 0.46,
  eyeWidth: 0.83,
  eyeHeight: 0.54,
  rings: [0.915, 0.975],
  moons: 0.62,
}
const BLOOD = '#4e0806'

/** The layers are drawn in metres about their centre; `K` is pixels a metre. */
interface Sigil {
  radius: number
  pupil: number
  K: number
  /**
   * Shared by the star, the spatters and the ring of words, so one draw more or less in an early
   * step changes all that follows.
   */
  G: Generator
}

const _textures = new Map<string, Texture>()

export function buildSymbol(n: number): Group {
  const { radius, hole } = SIGILS[n]
  const b = furnitureBuilder(8300 + n)
  const material = finalMaterial(`final:meuble:symbole:${n}`, () => {
    // The picture's alpha is 0 or 255, so a test at 0.5 cuts it cleanly without sorting. The
    // negative offset pulls its depth towards the camera, to keep it from flickering against the
    // floor just below.
    const decal = { alphaTest: 0.5, polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -4 }
    return new MeshStandardMaterial({
      map: sigilTexture(n, radius, hole),
      roughness: 0.5,
      envMapIntensity: 0,
      ...decal,
    })
  })
  b.add(new PlaneGeometry(2 * radius, 2 * radius).rotateX(-Math.PI / 2).translate(0, 0.007, 0), material, {
    dark: 1,
  })
  return finishFurniture(b, 'symbole', { flat: true })
}

/** The first call for a variant decides its radius and its hole. */
export function sigilTexture(n: number, radius: number, hole: number): Texture {
  const key = `symbole:${n}`
  const known = _textures.get(key)
  if (known) return known

  const size = n === 0 ? 1024 : 512
  // The picture spans the whole diameter: 1024 / 12.8 = 80 pixels a metre for the great sigil,
  // about 116 for the small one.
  const K = size / (2 * radius)
  // Passed as a function so that a restored picture costs no drawing. The generator is made
  // inside, so each run starts from the same seed. Round a hole of 2.7 the pupil reaches 3.18,
  // which leaves a dark rim 0.48 wide.
  const layers = () =>
    drawLayers({ radius, pupil: hole > 0 ? hole + 0.48 : 0.2 * radius, K, G: rng(3960 + n) }, size, hole)
  const texture = wornSigil(key, n, size, layers, K, hole)
  _textures.set(key, texture)
  return texture
}

/** Blood, wash and chalk. */
function drawLayers(sigil: Sigil, size: number, hole: number): Context2D[] {
  const { K } = sigil
  const [blood, wash, chalk] = Array.from({ length: 3 }, () => {
    const { ctx } = canvas2d(size, size)
    ctx.setTransform(K, 0, 0, K, size / 2, size / 2)
    ctx.lineCap = ctx.lineJoin = 'round'
    return new Brush(ctx, size, size)
  })
  bloodStar(blood, sigil)
  spatters(blood, sigil)
  eye(blood, wash, sigil, hole > 0)
  chalkLines(chalk.ctx, sigil)
  ringText(chalk.ctx, sigil)
  return [blood.ctx, wash.ctx, chalk.ctx]
}

function starPath(ctx: Context2D, cx: number, cy: number, outer: number, inner: number): void {
  ctx.beginPath()
  trace(ctx, starDots(cx, cy, outer, inner))
  ctx.closePath()
}

function eyePath(ctx: Context2D, radius: number): void {
  const [w, h] = [SHAPE.eyeWidth * radius, SHAPE.eyeHeight * radius]
  ctx.beginPath()
  ctx.moveTo(-w, 0)
  // A quadratic curve rises only half as high as its control point, so 2h puts the lid's top at h.
  ctx.quadraticCurveTo(0, -2 * h, w, 0)
  ctx.quadraticCurveTo(0, 2 * h, -w, 0)
  ctx.closePath()
}

function circlePath(ctx: Context2D, x: number, y: number, radius: number): void {
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, TAU)
}

function stroke(ctx: Context2D, width: number, colour?: string): void {
  if (colour) ctx.strokeStyle = colour
  ctx.lineWidth = width
  ctx.stroke()
}

function bloodStar(blood: Brush, { radius, G }: Sigil): void {
  const { ctx } = blood
  const [outer, inner] = [SHAPE.star * radius, SHAPE.waist * radius]
  blood.shape(BLOOD, () => starPath(ctx, 0, 0, outer, inner))
  // The clip takes the star's path, still current after the fill, so no other path may be begun in
  // between.
  ctx.save()
  ctx.clip()
  for (let k = 0; k < 260; k++) brushMark(ctx, G, outer)
  ctx.restore()
  // The brush marks have replaced the current path, so the star is traced again before its
  // outline.
  starPath(ctx, 0, 0, outer, inner)
  stroke(ctx, 0.16, 'rgba(24,2,2,0.85)')
  starPath(ctx, 0, 0, 0.64 * outer, 0.7 * inner)
  stroke(ctx, 0.07, 'rgba(16,2,2,0.9)')
}

/** Whoever painted it walked round and round. */
function brushMark(ctx: Context2D, G: Generator, reach: number): void {
  const angle = TAU * G()
  // The square root spreads the marks evenly over the disc: a draw of 0.25 gives half the reach,
  // and that inner disc holds a quarter of the area.
  const distance = Math.sqrt(G()) * reach
  const [x, y] = [distance * Math.cos(angle), distance * Math.sin(angle)]
  const heading = angle + Math.PI / 2 + 0.9 * (G() - 0.5)
  const length = 0.4 + 1.4 * G()
  const colour = G() < 0.5 ? `rgba(20,2,2,${0.12 + 0.2 * G()})` : `rgba(122,18,12,${0.1 + 0.18 * G()})`
  const width = 0.08 + 0.3 * G()
  const [dx, dy] = [(length / 2) * Math.cos(heading), (length / 2) * Math.sin(heading)]
  ctx.beginPath()
  ctx.moveTo(x - dx, y - dy)
  ctx.quadraticCurveTo(x + 0.4 * length * (G() - 0.5), y + 0.4 * length * (G() - 0.5), x + dx, y + dy)
  stroke(ctx, width, colour)
}

function spatters(blood: Brush, { radius, G }: Sigil): void {
  const inner = SHAPE.waist * radius
  for (let k = 0; k < 140; k++) {
    const angle = TAU * G()
    const distance = inner + G() * (radius - inner)
    // Multiplying two draws favours small drops: two halves give 0.0375, while the largest come
    // near 0.105.
    const size = 0.015 + 0.09 * G() * G()
    blood.oval(
      '#3e0604',
      distance * Math.cos(angle),
      distance * Math.sin(angle),
      size * (1 + G()),
      size,
      angle,
    )
  }
}

function eye(blood: Brush, wash: Brush, { radius, pupil }: Sigil, holed: boolean): void {
  const iris = pupil + 0.22
  wash.shape('rgba(214,202,172,0.62)', ctx => eyePath(ctx, radius))
  // Erases the wash over the iris so that the blood shows there. The mode is not set back, so
  // anything painted on this layer afterwards would erase too.
  wash.ctx.globalCompositeOperation = 'destination-out'
  wash.oval('#000000', 0, 0, iris)

  blood.ctx.save()
  eyePath(blood.ctx, radius)
  blood.ctx.clip()
  // The great iris, 3.18 + 0.22 = 3.4, just fits under a lid 0.54 × 6.4 ≈ 3.46 high. With a wider
  // hole or a flatter eye, the clip would start to cut it.
  blood.oval(BLOOD, 0, 0, iris)
  blood.ctx.restore()
  blood.oval('#100604', 0, 0, pupil)
  if (!holed) blood.oval('#7a1008', 0, 0, 0.28 * pupil)
}

function chalkLines(ctx: Context2D, { radius, pupil }: Sigil): void {
  const circle = (x: number, y: number, r: number, width: number) => {
    circlePath(ctx, x, y, r)
    stroke(ctx, width)
  }
  // Only the alpha of this layer reaches the finished picture, where `CHALK` supplies the colour.
  // The fill is set for `ringText`, whose brush blots are filled, so these lines must come first.
  ctx.fillStyle = ctx.strokeStyle = '#e8e0cc'
  starPath(ctx, 0, 0, SHAPE.star * radius + 0.05, SHAPE.waist * radius + 0.05)
  stroke(ctx, 0.075)
  eyePath(ctx, radius)
  stroke(ctx, 0.09)
  circle(0, 0, pupil + 0.22, 0.05)
  for (const ring of SHAPE.rings) circle(0, 0, ring * radius, 0.06)
  for (let k = 0; k < 4; k++) {
    const angle = Math.PI / 4 + (k * Math.PI) / 2
    circle(SHAPE.moons * radius * Math.cos(angle), SHAPE.moons * radius * Math.sin(angle), 0.32, 0.04)
  }
}

/** Three times round, tops outward. The brush wobbles by pixels, so it is drawn in pixels. */
function ringText(ctx: Context2D, { radius, K, G }: Sigil): void {
  const [inner, outer] = SHAPE.rings
  // `radius * K` is half the picture's size, 512 pixels for the great sigil: the letters stand
  // about 484 pixels out and are about 19 high.
  const distance = ((inner + outer) / 2) * radius * K
  const height = 0.62 * (outer - inner) * radius * K
  for (const [i, character] of [...RING_TEXT.repeat(3)].entries()) {
    ctx.save()
    // Cancels the layer's scale but keeps its centre as the origin. The save and restore round
    // each letter stop the turns from adding up.
    ctx.scale(1 / K, 1 / K)
    ctx.rotate((i * TAU) / (3 * RING_TEXT.length))
    ctx.translate(0, -distance)
    brushLettering(ctx, G, character, 0, 0, height, 1.2 * height)
    ctx.restore()
  }
}
