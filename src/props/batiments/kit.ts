// What all finished buildings are drawn with. A building stands in its own frame: x across its width, its front
// at +z, y = 0 at its floor. In a facade's frame x runs along the wall as seen from outside, and z points out.
import {
  BoxGeometry,
  type BufferGeometry,
  Color,
  ConeGeometry,
  CylinderGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { extrude, type Profile } from '../../shared/shapes'
import type {
  BatchBuilder,
  BuildingDoorSpot,
  BuildingHookOptions,
  MapItem,
  MapWorld,
  Triple,
} from '../../world/types'

export const STOREY_HEIGHT = 2.9
export const TRIM_COLOR = '#d8d2c2'
export const SHUTTER_COLORS = ['#24332a', '#2a2420', '#5a1e18', '#1e2630']
export const SIDING_COLORS = ['#c8c2b0', '#b9b4a2', '#a8b0a0', '#c4b8a0', '#9aa4a8']
export const DARK_GLASS = '#0b0e11'
export const STEP_STONE = '#6e6a62'
export const QUARTER = Math.PI / 2

export interface BuildingRecord extends Pick<BuildingHookOptions, 'w' | 'd' | 'floors' | 'doors' | 'r'> {
  cond: Partial<BuildingHookOptions['cond']>
  /** For the choices that hold for the whole building: its colours, the side of its chimney. */
  seed: number
  W: Site
}

/** As much of a world as there is: a building can be drawn without one. */
export type Site = Partial<MapWorld> | null

/** Answers the height of its top above its floor. */
export type BuildingBuilder = (
  batch: BatchBuilder,
  world: Site,
  item: MapItem,
  record: BuildingRecord,
) => number

export interface Facade {
  id: 'avant' | 'arrière' | 'droite' | 'gauche'
  x: number
  z: number
  yaw: number
  L: number
}

/** A colour and a material of the batch. */
export type Finish = readonly [color: string, kind: string]
/** Width, height, depth, and the point that it stands on. */
export type Block = readonly [w: number, h: number, d: number, x: number, y: number, z: number]

export const TRIM: Finish = [TRIM_COLOR, 'wood']
export const SIDES = [-1, 1] as const

const UNIT_BOX = new BoxGeometry(1, 1, 1)

export function buildingFacades(w: number, d: number): Facade[] {
  return [
    { id: 'avant', x: 0, z: d / 2, yaw: 0, L: w },
    { id: 'arrière', x: 0, z: -d / 2, yaw: Math.PI, L: w },
    { id: 'droite', x: w / 2, z: 0, yaw: QUARTER, L: d },
    { id: 'gauche', x: -w / 2, z: 0, yaw: -QUARTER, L: d },
  ]
}

export function facadeOfOpening({ nx, nz, lx, lz }: Omit<BuildingDoorSpot, 'width'>): {
  id: Facade['id']
  u: number
} {
  if (nz > 0) return { id: 'avant', u: lx }
  if (nz < 0) return { id: 'arrière', u: -lx }
  return nx > 0 ? { id: 'droite', u: -lz } : { id: 'gauche', u: lz }
}

/** Where along a facade its doors are. */
export function doorsOn({ doors }: BuildingRecord, id: Facade['id']): number[] {
  return doors.map(facadeOfOpening).flatMap(opening => (opening.id === id ? [opening.u] : []))
}

/** Draws in the frame of each side of a box w by d, at the height y. */
export function eachFacade(
  batch: BatchBuilder,
  w: number,
  d: number,
  draw: (facade: Facade) => void,
  y = 0,
): void {
  for (const facade of buildingFacades(w, d))
    batch.frame(facade.x, y, facade.z, facade.yaw, () => draw(facade))
}

/** The middles of `count` equal bays of a wall. */
export function bays(length: number, count: number): number[] {
  return Array.from({ length: Math.max(0, count) }, (_, j) => -length / 2 + (length / count) * (j + 0.5))
}

export function awayFrom(doors: readonly number[], u: number, distance: number): boolean {
  return doors.every(door => Math.abs(door - u) >= distance)
}

/** From `first` in steps of `step`, up to but without `end`. */
export function every(step: number, first: number, end: number): number[] {
  return Array.from(
    { length: Math.max(0, Math.ceil((end - first) / step - 1e-9)) },
    (_, i) => first + i * step,
  )
}

export function corners(w: number, d: number): [number, number][] {
  return SIDES.flatMap(sx => SIDES.map((sz): [number, number] => [(sx * w) / 2, (sz * d) / 2]))
}

/** Darker or lighter by a factor on its light. */
export function scaleHex(color: string, k: number): string {
  return `#${new Color(color).multiplyScalar(k).getHexString()}`
}

/** A colour as the building's condition leaves it. */
export function worn({ cond }: BuildingRecord, color: string): string {
  return scaleHex(color, cond.k ?? 1)
}

// ----------------------------------------------------------------------------------------------- shapes

export function blocks(batch: BatchBuilder, [color, kind]: Finish, ...list: Block[]): void {
  for (const [w, h, d, x, y, z] of list) batch.box(w, h, d, x, y, z, color, kind)
}

/** The grain of a door runs up. */
export function doorWood(batch: BatchBuilder, color: string, ...list: Block[]): void {
  for (const [w, h, d, x, y, z] of list) batch.box(w, h, d, x, y, z, color, 'wood', 0, { uv: 'turned' })
}

/** Slats keep their very colour: jitter would turn them into stripes. */
export function slats(batch: BatchBuilder, [color, kind]: Finish, ...list: Block[]): void {
  for (const [w, h, d, x, y, z] of list) batch.box(w, h, d, x, y, z, color, kind, 0, { jitter: 0 })
}

/** Any shape, placed by its own origin. */
export function place(
  batch: BatchBuilder,
  [color, kind]: Finish,
  geometry: BufferGeometry,
  at: Readonly<Triple>,
  turn: Readonly<Triple> = [0, 0, 0],
  scale: Readonly<Triple> = [1, 1, 1],
): void {
  batch.put(geometry, color, kind, ...at, ...turn, ...scale)
}

/** A box placed by its centre, so that it can be tilted. */
export function slab(batch: BatchBuilder, finish: Finish, size: Triple, centre: Triple, turn?: Triple): void {
  place(batch, finish, UNIT_BOX, centre, turn, size)
}

/** A cylinder that stands on a point. */
export function drum(
  batch: BatchBuilder,
  [color, kind]: Finish,
  [foot, top, height]: Triple,
  sides: number,
  [x, y, z]: Triple,
): void {
  batch.cyl(top, foot, height, sides, x, y, z, color, kind)
}

export function strut(
  batch: BatchBuilder,
  [color, kind]: Finish,
  from: Triple,
  to: Triple,
  w: number,
  h = w,
): void {
  batch.beam(new Vector3(...from), new Vector3(...to), w, h, color, kind)
}

export function ball(batch: BatchBuilder, finish: Finish, radius: number, centre: Triple, stretch = 1): void {
  place(batch, finish, new SphereGeometry(radius, 8, 6), centre, undefined, [1, stretch, 1])
}

/** Its sides are square to the frame; placed by its centre. */
export function pyramid(
  batch: BatchBuilder,
  finish: Finish,
  radius: number,
  height: number,
  centre: Triple,
  top = 0,
): void {
  const shape = top ? new CylinderGeometry(top, radius, height, 4) : new ConeGeometry(radius, height, 4)
  place(batch, finish, shape, centre, [0, Math.PI / 4, 0])
}

/** A flat outline in x and y, from z0 to z1. */
export function plate(
  batch: BatchBuilder,
  finish: Finish,
  outline: Profile,
  z0: number,
  z1: number,
  x = 0,
  y = 0,
): void {
  place(batch, finish, extrude(outline, z0, z1), [x, y, 0])
}

export function triangle(base: number, height: number): Profile {
  return [
    [-base / 2, 0],
    [base / 2, 0],
    [0, height],
  ]
}

/** The same gable at both ends of a ridge that runs along x, flush with the walls. */
export function gableEnds(
  batch: BatchBuilder,
  finish: Finish,
  outline: Profile,
  length: number,
  y: number,
  thickness: number,
): void {
  for (const side of SIDES) {
    batch.frame((side * length) / 2, y, 0, side * QUARTER, () => plate(batch, finish, outline, -thickness, 0))
  }
}
