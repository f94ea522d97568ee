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
  MeshStandardMaterial,
  PlaneGeometry,
  type Texture,
  Vector3,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { fract, TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { canvasTexture } from '../../shared/texture'
import { displaceVertices } from '../final'
import type { Ramp } from './decor'
import { MANOR_MATERIALS as M, named } from './matieres'
import type { Dressing } from './types'

export const BREACH_RADIUS = 2.6

/** `rate` is falls a second, from `above` the ceiling down to the floor. */
const RAIN = { streaks: 160, radius: 2.2, rate: 1.3, above: 1.5, length: 0.35, slant: 0.02 }
const TARP = { roughness: 0.9, side: DoubleSide, envMapIntensity: 0 }

export function addRoofBreach(dressing: Dressing, x: number, z: number): void {
  const { decor, C } = dressing
  decor.keep(new CircleGeometry(3.4, 16).rotateX(Math.PI / 2).translate(x, C + 1.6, z), nightSky())
  brokenTimbers(dressing, x, z)
  flappingTarps(dressing, x, z)
  fallingRain(dressing, x, z)
}

export function addPatchedHole({ decor, random, e, C }: Dressing, x: number, z: number): void {
  const ramp: Ramp = [e, C]
  const hole = displaceVertices(new CircleGeometry(2.4, 14), p => {
    if (p.lengthSq() > 0) p.multiplyScalar(0.8 + 0.35 * random())
  })
  const black = named('trou-noir', () => new MeshBasicMaterial({ color: '#050404', side: DoubleSide }))
  decor.keep(hole.rotateX(Math.PI / 2).translate(x, C - 0.015, z), black)

  for (const dz of [-0.9, 0.9])
    decor.bake(boxAt(5.2, 0.28, 0.24, x, C - 0.17, z + dz), M.trim('#2a1a10'), ramp, 0.5)
  for (let k = 0; k < 9; k++) {
    const board = new BoxGeometry(0.22, 0.04, 4.4 + 0.6 * random())
      .rotateY((random() - 0.5) * 0.12)
      .translate(x - 2 + 0.5 * k, C - 0.33, z + (random() - 0.5) * 0.3)
    decor.bake(board, M.trim('#3a2a1c'), ramp, 0.6)
  }
  const red = named('bâche-rouge', () => new MeshStandardMaterial({ ...TARP, color: '#5a1210' }))
  for (let k = 0; k < 5; k++) {
    const tarp = new PlaneGeometry(0.8 + 0.6 * random(), 0.6 + 0.8 * random())
      .rotateX(Math.PI / 2 + (random() - 0.5) * 0.6)
      .rotateY(3 * random())
      .translate(x + (random() - 0.5) * 3, C - 0.4 - 0.3 * random(), z + (random() - 0.5) * 3)
    decor.bake(tarp, red, ramp, 0.6)
  }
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
  ctx.fillStyle = 'rgba(40,46,60,0.7)'
  ctx.beginPath()
  ctx.ellipse(40, 20, 22, 8, 0.3, 0, TAU)
  ctx.fill()
  return canvasTexture(canvas)
}

function brokenTimbers({ decor, random, e, C }: Dressing, x: number, z: number): void {
  const ramp: Ramp = [e, C + 1]
  for (let k = 0; k < 14; k++) {
    const angle = (TAU * k) / 14
    const radius = 2.4 + 0.8 * random()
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

function flappingTarps({ hangLater, C }: Dressing, x: number, z: number): void {
  const mat = new MeshStandardMaterial({ ...TARP, color: '#6a1410' })
  for (let k = 0; k < 4; k++) {
    const angle = (TAU * k) / 4 + 0.4
    const top = new Vector3(x + BREACH_RADIUS * Math.cos(angle), C + 0.1, z + BREACH_RADIUS * Math.sin(angle))
    const yaw = Math.PI / 2 - angle
    hangLater.push({
      top,
      yaw,
      w: 1.4,
      h: 1.1,
      n: 3,
      mat,
      kind: 'toile',
      wind: 2.4,
      name: 'bâche de la brèche',
    })
  }
}

function fallingRain({ world, room, random, e, C }: Dressing, x: number, z: number): void {
  const streaks = Array.from({ length: RAIN.streaks }, () => {
    const angle = TAU * random()
    const radius = RAIN.radius * Math.sqrt(random())
    return { x: x + radius * Math.cos(angle), z: z + radius * Math.sin(angle), phase: random() }
  })
  const ends = new BufferAttribute(new Float32Array(RAIN.streaks * 6), 3).setUsage(DynamicDrawUsage)
  const sky = C + RAIN.above
  const fall = (elapsed: number) => {
    for (let k = 0; k < streaks.length; k++) {
      const streak = streaks[k]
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
  rain.frustumCulled = false
  world.add(rain, room, false)
  world.anims.push(fall)
}
