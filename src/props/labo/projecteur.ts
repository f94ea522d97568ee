// The camp's floodlight: two lamps on a telescopic mast, its tripod weighted with sandbags. And what lights it.

import { type Group, type Matrix4, SphereGeometry, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import { lightPreset } from '../../world/scene/light-presets'
import type { MapItem, MapWorld, ModelInfo, Triple } from '../../world/types'
import {
  block,
  cylinder,
  flatRing,
  plane,
  QUARTER,
  range,
  roundedBoxShape,
  SIDES,
  vector,
} from '../vehicules/formes'
import { mergeModel } from '../vehicules/kit'
import { addHalo, addSpotLight } from '../vehicules/phares'
import { type BuilderOf, boxProjectedUv, labBuilder, orientGeometry, sandbagGeometry, tubeAlong } from './kit'
import { fittingMaterials, labelMaterial, labMaterial, labPlainMaterial, wornLabMaterial } from './matieres'
import { projectorGlassTexture, tentCanvasTexture } from './textures'

const HEAD = { x: 0.36, y: 2.81, tilt: 0.35 }
const LAMP = { color: '#f2efe2', power: 70, angle: 0.6, penumbra: 0.45, distance: 32 }
const DAYLIGHT = ['jour', 'matin']
const LEG_ANGLES = range(3).map(k => QUARTER + (k * TAU) / 3)
// biome-ignore format: radius, length, height of the middle
const MAST = [[0.04, 0.98, 0.81], [0.032, 0.72, 1.66], [0.025, 0.66, 2.31]]
// biome-ignore format: radius, height
const RINGS = { clamps: [[0.05, 1.3], [0.042, 2]], ties: [[0.036, 2.3], [0.043, 1.75], [0.043, 1.5]] }
// biome-ignore format: paths
const CABLES: Record<'mast' | 'supply', Triple[]> = {
  mast: [
    [0, 2.5, -0.04], [0, 2.2, -0.037], [0, 2.02, -0.06], [0, 1.9, -0.044], [0, 1.6, -0.044], [0, 1.32, -0.068],
    [0, 1.22, -0.055], [0, 1.16, -0.08], [0, 1.06, -0.09],
  ],
  supply: [[0.04, 0.78, -0.105], [0.05, 0.6, -0.135], [0.06, 0.25, -0.165], [0.09, 0.02, -0.2], [0.12, 0.012, -0.12]],
}

type Floodlight = BuilderOf<typeof materials>

export function buildFloodlight(): Group {
  const floodlight = labBuilder(hashStr('projecteur'), 3, materials())
  for (const build of [tripod, sandbags, mast]) build(floodlight)
  const heads = SIDES.map(side => head(floodlight, side))
  for (const build of [mastCable, ballast, supplyCable]) build(floodlight)
  const dir: Triple = [0, -Math.sin(HEAD.tilt), -Math.cos(HEAD.tilt)]
  return mergeModel(floodlight.parts, 'projecteur', {
    lamps: [{ p: [0, 2.74, -0.2], dir, heads, ...LAMP }],
    r: 0.6,
  })
}

export function lamps(world: MapWorld, _item: MapItem, info: ModelInfo, matrix: Matrix4): void {
  if (DAYLIGHT.includes(lightPreset(world.map).key)) return
  for (const lamp of info.lamps ?? []) {
    const { dir } = addSpotLight(world, lamp, matrix, 'projecteur')
    for (const face of lamp.heads ?? [])
      addHalo(world, vector(face).applyMatrix4(matrix), dir, { color: lamp.color, opacity: 0.8, size: 1.1 })
  }
}

function materials() {
  return {
    ...fittingMaterials(),
    mât: wornLabMaterial('mât de projecteur', '#9a9ea0', 0.35, 0.5, 0.15),
    tête: wornLabMaterial('tête de projecteur', '#3a3e41', 0.18, 0.55, 0.1),
    boîtier: wornLabMaterial('boîtier de projecteur', '#c9a227', 0.25, 0.55),
    grille: labMaterial('grille-projecteur', '#2a2c2e', 0.45, 0.6),
    verre: labPlainMaterial('verre-projecteur', '#ffffff', projectorGlassTexture()),
    sac: labMaterial('sac-de-sable', '#8c7c56', 0.95, 0, { map: tentCanvasTexture() }),
  }
}

const around = (angle: number, radius: number, y: number) =>
  new Vector3(radius * Math.cos(angle), y, radius * Math.sin(angle))

function tripod({ add, box, put }: Floodlight): void {
  put(cylinder(0.065, 0.09, 10), 0, 1.12, 0, 'mât')
  put(cylinder(0.055, 0.06, 10), 0, 0.42, 0, 'mât')
  for (const angle of LEG_ANGLES) {
    const [top, foot, across] = [
      around(angle, 0.07, 1.12),
      around(angle, 0.78, 0.05),
      around(angle + QUARTER, 1, 0),
    ]
    const down = foot.clone().sub(top).normalize()
    const knee = top.clone().lerp(foot, 0.62)
    const bar = (a: Vector3, b: Vector3, size: number) =>
      add(
        orientGeometry(block(size, a.distanceTo(b), size), a.clone().lerp(b, 0.5), b.clone().sub(a), across),
        'mât',
      )
    bar(top, foot, 0.036)
    add(orientGeometry(block(0.06, 0.07, 0.05), top.clone().addScaledVector(down, 0.03), down, across), 'mât')
    bar(around(angle, 0.055, 0.42), knee, 0.022)
    add(orientGeometry(cylinder(0.009, 0.05, 6), knee, across, down), 'molette')
    box(0.14, 0.012, 0.14, foot.x, 0.006, foot.z, 'mât', -angle)
    add(orientGeometry(block(0.05, 0.06, 0.04), [foot.x, 0.04, foot.z], down, across), 'mât')
  }
}

function sandbags({ add, put, within }: Floodlight): void {
  for (const [k, angle] of LEG_ANGLES.entries()) {
    within(around(angle, 0.75, 0), { yaw: -angle - QUARTER + (k - 1) * 0.15 }, () => {
      put(sandbagGeometry(0.5, 0.14, 0.3), 0, 0.012, 0, 'sac')
      put(cylinder([0.026, 0.018], 0.05, 6, 'x'), 0.265, 0.045, 0, 'sac')
    })
    if (k === 0)
      within(around(angle, 0.45, 0.012).setX(0.12), { yaw: 0.4 - angle }, () =>
        add(sandbagGeometry(0.46, 0.13, 0.28), 'sac'),
      )
  }
}

function mast({ box, put }: Floodlight): void {
  for (const [radius, length, y] of MAST) put(cylinder(radius, length, 8), 0, y, 0, 'mât')
  for (const [radius, y] of RINGS.clamps) {
    put(cylinder(radius, 0.07, 8), 0, y, 0, 'mât')
    put(cylinder(0.008, 0.07, 6, 'x'), radius + 0.03, y, 0, 'molette')
    put(cylinder(0.018, 0.02, 8, 'x'), radius + 0.07, y, 0, 'noir')
  }
  box(0.08, 0.08, 0.07, 0, 2.62, 0, 'mât')
  box(1.2, 0.045, 0.045, 0, 2.62, 0, 'mât')
  for (const s of SIDES) box(0.03, 0.05, 0.05, 0.615 * s, 2.62, 0, 'noir')
}

/** One lamp in its yoke. Answers the middle of its face. */
function head(floodlight: Floodlight, side: number): Triple {
  const { add, box, put, within } = floodlight
  const x = HEAD.x * side
  const pivot = new Vector3(x, HEAD.y, 0)
  const tilted = (point: Triple) =>
    vector(point)
      .applyAxisAngle(new Vector3(1, 0, 0), -HEAD.tilt)
      .add(pivot)
  for (const s of SIDES) {
    box(0.012, 0.19, 0.04, x + 0.2 * s, 2.715, 0, 'mât')
    put(cylinder(0.022, 0.03, 8, 'x'), x + 0.222 * s, HEAD.y, 0, 'molette')
    put(cylinder(0.014, 0.035, 6, 'x'), x + 0.186 * s, HEAD.y, 0, 'mât')
  }
  within(pivot, { pitch: -HEAD.tilt }, () => housing(floodlight))
  const gland = tilted([-0.08 * side, -0.1, 0.04])
  add(
    tubeAlong(
      [gland, [0.6 * gland.x, 2.66, 0.07], [0.12 * x, 2.6, 0.06], [0.1 * x, 2.53, 0], [0, 2.49, -0.04]],
      0.008,
    ),
    'câble',
  )
  return tilted([0, 0, -0.14]).toArray()
}

function housing({ box, put }: Floodlight): void {
  put(boxProjectedUv(roundedBoxShape(0.34, 0.27, 0.12, 0.02), 3), 0, 0, -0.06, 'tête')
  for (const fin of range(8)) box(0.006, 0.23, 0.045, -0.14 + 0.04 * fin, 0, 0.0225, 'tête')
  for (const s of SIDES) box(0.35, 0.028, 0.02, 0, 0.125 * s, -0.13, 'noir')
  for (const s of SIDES) box(0.028, 0.27, 0.02, 0.161 * s, 0, -0.13, 'noir')
  put(plane(0.296, 0.224, '-z'), 0, 0, -0.1295, 'verre')
  for (const rod of range(5)) put(cylinder(0.0035, 0.31, 4, 'x'), 0, -0.09 + 0.045 * rod, -0.147, 'grille')
  for (const s of SIDES) put(cylinder(0.0035, 0.23, 4), 0.06 * s, 0, -0.15, 'grille')
  for (const s of SIDES) put(cylinder(0.008, 0.05, 5), 0.1 * s, 0.16, -0.06, 'noir') // handle
  put(cylinder(0.009, 0.2, 6, 'x'), 0, 0.185, -0.06, 'noir')
}

function mastCable({ add, put }: Floodlight): void {
  add(tubeAlong(CABLES.mast, 0.011, 5), 'câble')
  for (const [radius, y] of RINGS.ties) put(flatRing(radius, 0.005, 3), 0, y, 0, 'noir')
}

function ballast({ box, cyl, put }: Floodlight): void {
  put(boxProjectedUv(roundedBoxShape(0.18, 0.24, 0.1, 0.012), 3), 0, 0.92, -0.105, 'boîtier')
  for (const y of [0.85, 0.99]) put(flatRing(0.045, 0.006, 3), 0, y, 0, 'noir')
  put(cylinder(0.026, 0.02, 10, 'z'), 0.035, 0.96, -0.165, 'noir') // switch
  box(0.008, 0.04, 0.012, 0.035, 0.96, -0.179, 'molette')
  put(cylinder(0.012, 0.01, 8, 'z'), -0.045, 0.99, -0.16, 'noir')
  put(new SphereGeometry(0.01, 6, 4), -0.045, 0.99, -0.166, 'voyant')
  put(plane(0.12, 0.03, '-z'), 0, 0.87, -0.1555, labelMaterial('2 x 1000 W'))
  for (const s of SIDES) cyl(0.013, 0.015, 0.025, 6, 0.04 * s, 0.79, -0.105, 'noir')
}

function supplyCable({ add, put }: Floodlight): void {
  add(tubeAlong(CABLES.supply, 0.009, 5), 'câble')
  put(flatRing(0.15, 0.009, 4, 16), 0.02, 0.014, 0, 'câble')
  put(flatRing(0.13, 0.009, 4, 16), 0.03, 0.03, 0.01, 'câble')
}
