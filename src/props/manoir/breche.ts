// Where something came through the roof: the breach in the attic, with night and rain falling in, and the
// patched hole in the ceiling of the room below.

import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  CircleGeometry,
  DoubleSide,
  DynamicDrawUsage,
  LineBasicMaterial,
  LineSegments,
  type Material,
  MeshBasicMaterial,
  PlaneGeometry,
  type Texture,
  Vector3,
} from 'three'
import { shadeFlap } from '../../effects/air/rabats'
import { canvas2d, fillRect } from '../../shared/canvas'
import { clamp, fract, TAU } from '../../shared/maths'
import { between, hashStr, rng } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { canvasTexture } from '../../shared/texture'
import { displaceVertices } from '../final'
import type { Ramp } from './decor'
import { MANOR_MATERIALS as M, manorMaterial, named } from './matieres'
import type { Dressing } from './types'

/**
 * Distance from the centre of the breach at which the tarps hang; the ring of broken boards is
 * scattered around it.
 */
export const BREACH_RADIUS = 2.6

/** `rate` is falls a second, from `above` the ceiling down to the floor. */
const RAIN = { streaks: 160, radius: 2.2, rate: 1.3, above: 1.5, length: 0.35, slant: 0.02 }
/**
 * The number of folds serves both the geometry and the painted shading, so that light and dark
 * stay close to the real folds.
 */
const TARP_SIZE = { w: 1.4, h: 1.1, folds: 4 }
/** Holes in the hanging tarps: x, y, width and height in texels. */
// biome-ignore format: a table
const TEARS = [[13, 16, 2, 9], [15, 20, 1, 7], [40, 24, 3, 5], [41, 21, 1, 11]] as const
const TARP = { roughness: 0.9, side: DoubleSide, envMapIntensity: 0 }

/**
 * Timbers and rain draw from the same `random`, in this order; swapping them would change the look
 * of both.
 */
export function addRoofBreach(dressing: Dressing, x: number, z: number): void {
  const { decor, C } = dressing
  // Turned to face down, 1.6 above the ceiling, so that the rain, which starts at 1.5, begins just
  // under the sky.
  decor.keep(new CircleGeometry(3.4, 16).rotateX(Math.PI / 2).translate(x, C + 1.6, z), nightSky())
  brokenTimbers(dressing, x, z)
  flappingTarps(dressing, x, z)
  fallingRain(dressing, x, z)
}

/**
 * Built in layers from the ceiling down: the black hole at 0.015 below it, the beams, the boards
 * from 0.31 to 0.35, and the tarps from 0.355. The small steps keep the layers from fighting for
 * the same depth.
 */
export function addPatchedHole({ decor, random, e, C }: Dressing, x: number, z: number): void {
  const ramp: Ramp = [e, C]
  // The rim is pulled to between 0.8 and 1.15 of its radius, about 1.9 to 2.8 metres. The centre
  // stays put and uses up no draw.
  const hole = displaceVertices(new CircleGeometry(2.4, 14), p => {
    if (p.lengthSq() > 0) p.multiplyScalar(0.8 + 0.35 * random())
  })
  const black = named('trou-noir', () => new MeshBasicMaterial({ color: '#050404', side: DoubleSide }))
  decor.keep(hole.rotateX(Math.PI / 2).translate(x, C - 0.015, z), black)

  for (const dz of [-0.9, 0.9])
    decor.bake(boxAt(5.2, 0.28, 0.24, x, C - 0.17, z + dz), M.trim('#2a1a10'), ramp, 0.5)
  // Nine boards from x - 2 to x + 2, half a metre apart and 0.22 wide, so the black shows through
  // the gaps.
  for (let k = 0; k < 9; k++) {
    const board = new BoxGeometry(0.22, 0.04, 4.4 + 0.6 * random())
      .rotateY((random() - 0.5) * 0.12)
      .translate(x - 2 + 0.5 * k, C - 0.33, z + (random() - 0.5) * 0.3)
    decor.bake(board, M.trim('#3a2a1c'), ramp, 0.6)
  }
  for (let k = 0; k < 5; k++) {
    const tarp = nailedTarp(0.8 + 0.6 * random(), 0.6 + 0.8 * random(), 1.2 * Math.abs(random() - 0.5))
      .rotateY(3 * random())
      .translate(x + (random() - 0.5) * 3, C - 0.355 - 0.01 * random(), z + (random() - 0.5) * 3)
    decor.bake(tarp, tarpMaterial(), ramp, 0.6)
  }
}

/**
 * The alpha test drops the texels that were cleared from the canvas, so holes and hem are cut out
 * without blending.
 */
const tarpMaterial = () =>
  named('bâche-rouge', () => manorMaterial(tornTarpTexture(), { ...TARP, alphaTest: 0.5 }))

/** Under the boards, its belly sagging and one corner torn loose by `loose` metres. */
function nailedTarp(w: number, h: number, loose: number): BufferGeometry {
  return displaceVertices(new PlaneGeometry(w, h, 5, 4).rotateX(Math.PI / 2), p => {
    const [u, v] = [p.x / w + 0.5, p.z / h + 0.5]
    // The belly is deepest in the middle, 1.6 / 16 = 0.1 metres, and zero along the edges. The
    // cube keeps the tear near one corner: the full `loose` at u = v = 1, but a 64th of it in the
    // middle.
    p.y = -1.6 * u * (1 - u) * v * (1 - v) - loose * (u * v) ** 3
  })
}

/** What one sees through a roof; the fog of the house doesn't reach it. */
function nightSky(): Material {
  return named(
    'ciel-brèche',
    () => new MeshBasicMaterial({ map: breachSkyTexture(), fog: false, side: DoubleSide }),
  )
}

function breachSkyTexture(): Texture {
  const { canvas, ctx } = canvas2d(64, 64)
  ctx.fillStyle = '#0a1020'
  ctx.fillRect(0, 0, 64, 64)
  for (let k = 0; k < 40; k++) {
    ctx.fillStyle = `rgba(230,236,255,${between(0.4, 1)})`
    ctx.fillRect(between(0, 64), between(0, 64), 1, 1)
  }
  // Painted after the stars, so that the cloud dims those behind it.
  ctx.fillStyle = 'rgba(40,46,60,0.7)'
  ctx.beginPath()
  ctx.ellipse(40, 20, 22, 8, 0.3, 0, TAU)
  ctx.fill()
  return canvasTexture(canvas)
}

function brokenTimbers({ decor, random, e, C }: Dressing, x: number, z: number): void {
  // The timbers lie above the ceiling, so their shading goes on rising for a metre beyond it.
  const ramp: Ramp = [e, C + 1]
  for (let k = 0; k < 14; k++) {
    const angle = (TAU * k) / 14
    const radius = 2.4 + 0.8 * random()
    // Tilt and turn come before the move, while the board is still centred on the origin;
    // afterwards they would swing it around the origin.
    const board = new BoxGeometry(0.16, 0.06, 1.2 + 1.4 * random())
      .rotateX((random() - 0.5) * 0.9)
      .rotateY(angle)
      .translate(x + radius * Math.cos(angle), C + 0.2 + 0.6 * random(), z + radius * Math.sin(angle))
    decor.bake(board, M.trim('#2a1c12'), ramp, 0.5)
  }
  for (let k = 0; k < 4; k++) {
    const angle = TAU * random()
    const beam = new BoxGeometry(0.14, 0.16, 2.2)
      .rotateX(0.4 + 0.5 * random())
      .rotateY(angle)
      .translate(x + 1.6 * Math.cos(angle), C + 0.3, z + 1.6 * Math.sin(angle))
    decor.bake(beam, M.trim('#3a2a1c'), ramp, 0.45)
  }
}

/**
 * Handed to `hangLater` instead of being baked, since these cloths move in the wind. Takes no
 * random draws.
 */
function flappingTarps({ hangLater, C }: Dressing, x: number, z: number): void {
  for (let k = 0; k < 4; k++) {
    const angle = (TAU * k) / 4 + 0.4
    const top = new Vector3(x + BREACH_RADIUS * Math.cos(angle), C + 0.1, z + BREACH_RADIUS * Math.sin(angle))
    // A turn about y by this yaw points +z along (cos angle, sin angle), straight out from the
    // centre.
    const yaw = Math.PI / 2 - angle
    hangLater.push({
      top,
      yaw,
      w: TARP_SIZE.w,
      h: TARP_SIZE.h,
      n: 3,
      mat: tarpMaterial(),
      geo: foldedTarp,
      kind: 'toile',
      wind: 2.4,
      name: 'bâche de la brèche',
    })
  }
}

/** Nailed flat on top, and in ever deeper folds down to its torn hem. */
function foldedTarp(index: number, count: number, height: number): BufferGeometry {
  const { w, folds } = TARP_SIZE
  // The top edge is brought to y = 0, and the extra 4 millimetres let neighbouring strips overlap
  // instead of showing a slit.
  const cloth = new PlaneGeometry(w, height + 0.004, 4 * folds, 1).translate(0, -height / 2, 0)
  const { position, uv } = cloth.attributes
  for (let i = 0; i < position.count; i++) {
    // Runs from 0 at the nails to 1 at the hem across the strips. With a count of 3, strip 1
    // covers 1/3 to 2/3, so folds and picture meet those of the strips above and below.
    const down = (index + 1 - uv.getY(i)) / count
    uv.setY(i, 1 - down)
    position.setZ(i, 0.07 * down * Math.sin(TAU * folds * uv.getX(i) + 2 * down))
  }
  return shadeFlap(cloth, '#ffffff', { dark: 0.9, seed: index + 1 })
}

/** Red canvas with its seams and eyelets, bleached where the rain runs, its hem in shreds. */
function tornTarpTexture(): Texture {
  // At 40 texels a metre this matches the cloth of 1.4 by 1.1 metres.
  const { canvas, ctx } = canvas2d(56, 44)
  // A fixed seed of its own: the shreds stay the same from house to house, and the room's draws
  // are left alone.
  const random = rng(hashStr('bâche de la brèche'))
  fillRect(ctx, '#6a1c16', 0, 0, 56, 44)
  for (let x = 0; x < 56; x++) {
    const fold = Math.sin((TAU * TARP_SIZE.folds * x) / 56)
    fillRect(ctx, fold > 0 ? `rgba(190,90,70,${0.22 * fold})` : `rgba(10,2,4,${-0.5 * fold})`, x, 4, 1, 40)
  }
  for (let k = 0; k < 26; k++)
    fillRect(
      ctx,
      k % 3 ? 'rgba(20,8,8,0.35)' : 'rgba(170,130,110,0.25)',
      Math.floor(56 * random()),
      4 + Math.floor(20 * random()),
      1,
      6 + Math.floor(14 * random()),
    )
  fillRect(ctx, '#4a120e', 0, 0, 56, 4)
  for (const x of [0, 18, 37, 55]) fillRect(ctx, '#3a0e0c', x, 0, 1, 44)
  for (let x = 4; x < 56; x += 9) fillRect(ctx, '#9a8a6a', x, 1, 2, 2)
  for (let x = 0, hem = 4; x < 56; x += 2) {
    // The hem wanders by up to 2.5 texels a step between 1 and 9. One step in five jumps to a
    // depth of 4 to 18, and the clamp brings the next ordinary step back to 9 at most, so deep
    // cuts stay narrow.
    hem = random() < 0.2 ? 4 + 14 * random() : clamp(hem + 5 * (random() - 0.5), 1, 9)
    ctx.clearRect(x, 44 - Math.round(hem), 2, 44)
  }
  // Cleared last, because a later fill would close the holes again.
  for (const [x, y, w, h] of TEARS) ctx.clearRect(x, y, w, h)
  return canvasTexture(canvas)
}

function fallingRain({ world, room, random, e, C }: Dressing, x: number, z: number): void {
  const streaks = Array.from({ length: RAIN.streaks }, () => {
    const angle = TAU * random()
    // The square root spreads the streaks evenly over the disc; without it they would crowd in the
    // middle. A draw of 0.25 gives half the radius, 1.1 metres.
    const radius = RAIN.radius * Math.sqrt(random())
    return { x: x + radius * Math.cos(angle), z: z + radius * Math.sin(angle), phase: random() }
  })
  // Six numbers a streak: x, y and z of its upper and its lower end.
  const ends = new BufferAttribute(new Float32Array(RAIN.streaks * 6), 3).setUsage(DynamicDrawUsage)
  const sky = C + RAIN.above
  const fall = (elapsed: number) => {
    for (let k = 0; k < streaks.length; k++) {
      const streak = streaks[k]
      // Worked out from the elapsed time alone, so no error builds up over frames. At time 0 a
      // phase of 0.5 puts the streak halfway between sky and floor; a fall takes about 0.77
      // seconds and then starts again at the top.
      const top = sky - fract(RAIN.rate * elapsed + streak.phase) * (sky - e)
      ends.setXYZ(2 * k, streak.x, top, streak.z)
      ends.setXYZ(2 * k + 1, streak.x + RAIN.slant, top - RAIN.length, streak.z)
    }
    ends.needsUpdate = true
  }
  // in place at once: the world sorts what it is given into rooms by its bounds
  fall(0)
  const rain = new LineSegments(
    new BufferGeometry().setAttribute('position', ends),
    new LineBasicMaterial({ color: '#8aa0b8', transparent: true, opacity: 0.45 }),
  )
  rain.name = 'pluie de la brèche'
  // Culling would go by a bounding sphere computed once, while the streaks keep moving.
  rain.frustumCulled = false
  world.add(rain, room, false)
  world.anims.push(fall)
}
