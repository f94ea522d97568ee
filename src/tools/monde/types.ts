// The records of the 3D map viewer. Only types live here.
import type { Vector3 } from 'three'
import type { People } from '../../creatures/people/people'
import type { LightPreset, MapDocument, MapItem, MapWorld, Point2, Triple } from '../../world/types'
import type { Walker } from './marcheur'

export type Mode = 'fly' | 'walk'
export type FogDensity = 'léger' | 'dense'

/** A built world, with what tells whether it is still the map's. */
export interface ViewedWorld extends MapWorld {
  /** The map file as it was served. */
  text: string
  /** Render mode and catalogue that it was built with. */
  sig: string
  buildMs: number
  people?: People
}

/** The free camera looks along (−sin yaw · cos pitch, sin pitch, −cos yaw · cos pitch). */
export interface CameraPose {
  pos: Vector3
  yaw: number
  pitch: number
}

export interface CameraFlight {
  /** Seconds gone, of `dur`. */
  t: number
  dur: number
  from: CameraPose
  to: CameraPose
}

/** Forward, right and up: each −1, 0 or 1. */
export interface MoveInput {
  f: number
  r: number
  u: number
  run: boolean
}

export interface ArrivalPoint {
  x: number
  y: number
  z: number
  /** Unit direction on the ground, x and z. */
  dir: Point2
  floor: string | null
}

/** What a door or a building leads to. */
export interface EnterTarget {
  to: string
  building: MapItem | null
  door: { x: number; z: number } | null
  /** The door item; a building has none. */
  item?: MapItem
  label?: string
}

/** How a map is entered from another. `door` lies in the map just left. */
export interface Passage {
  from: MapDocument
  building?: MapItem | null
  /** A door item has `y`, a door of the built world `z`. */
  door?: { x: number; z: number } | MapItem | null
}

/** What is remembered from one visit to the next. */
export interface ViewSettings {
  retro: boolean
  fog: FogDensity
  torch: boolean
  mode: Mode
  shadows: boolean
}

export interface ViewerState extends ViewSettings {
  map: MapDocument | null
  world: ViewedWorld | null
  worlds: Map<string, ViewedWorld>
  fly: CameraPose & { speed: number }
  /** The camera sits at (sin yaw · cos pitch, sin pitch, cos yaw · cos pitch) × `dist` from the walker's head. */
  orbit: { yaw: number; pitch: number; dist: number }
  /** Codes of the keys held down. */
  keys: Set<string>
  /** `moved`: since the last tooltip. */
  mouse: { x: number; y: number; over: boolean; moved: boolean }
  drag: { button: number; x: number; y: number; moved: boolean } | null
  locked: boolean
  help: boolean
  /** The selected floor (null: all), whether those above it are cut away, and whether walls are low. */
  floor: { sel: string | null; cut: boolean; low: boolean }
  /** The next click pins a note. */
  placing: boolean
  flight: CameraFlight | null
  walker: Walker | null
  walkerReady: Promise<Walker> | null
  perso: string
  persoFile: File | null
  time: number
  frame: number
  /** A map is being opened. */
  busy: boolean
  start?: ArrivalPoint
  amb?: LightPreset
}

export interface CharacterChoice {
  id?: string
  label?: string
  spec?: unknown
  file?: { text(): Promise<string> }
}

/** One entry of `worlds/<id>.notes.json`. */
export interface MapNote {
  id: string
  pos: Triple
  normal?: Triple
  text: string
  status: string
  /** ISO 8601, as is `updated`. */
  created: string
  /** Id of the item that it is pinned on. */
  target: string | null
  /** The view that it was pinned from. */
  camera?: { pos: Triple; dir: Triple }
  targetType?: string
  targetName?: string
  floor?: string
  updated?: string
  /** The assistant's answer: shown here, never written. */
  reponse?: string
}

/** A note before its text; its numbers are not rounded yet. */
export interface NoteDraft {
  pos: Triple
  normal: Triple
  target: string | null
  targetType: string
  targetName: string
  floor: string | null
  camera: { pos: Triple; dir: Triple }
}

export interface NoteBoardUi {
  popup: HTMLElement
  panel: HTMLElement
  describe(note: MapNote): string
  onFly(note: MapNote): void
  /** After every refresh. */
  onChange(): void
  flash(text: string): void
  floorVisible(floor?: string | null): boolean
}
