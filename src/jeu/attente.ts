// What stands in for the parts of the game that don't exist yet: nobody follows, hunts, sounds or ends.
// Whoever builds one points its importers at the real file and takes it out of here.
import type { Vector3 } from 'three'
import type { MapDocument, WorldDoor } from '../world/types'
import { gameAtChapter } from './etat/partie'
import type * as T from './types'

// ---------------------------------------------------------------- monsters, C4, countdown, endings

export const rayon = (_jeu: T.Jeu): number => 55
export const parOuverture = (_jeu: T.Jeu, _floor: string, _x: number, _z: number, _reach?: number) => false
export const preparer = (
  _jeu: T.Jeu,
  _s: T.Spawner,
  _all?: boolean,
  _assemble?: boolean,
): Promise<unknown>[] => []
export function monsters(_jeu: T.Jeu, _loading?: boolean): void {}
export function wakeSpawners(_jeu: T.Jeu, _position: Vector3): void {}
export function finish(_jeu: T.Jeu, _step: number): void {}

export class MonsterRevival implements T.MonsterRevival {
  constructor(readonly jeu: T.Jeu) {}
  update(): void {}
}

export const C4_TUNING = { safe: 6 }
export const hasC4Key = (lock: { keys: string[] }) => lock.keys.some(key => /\bc4\b/i.test(key))
export function dressRootWall(_lock: T.LockRecord): void {}
export function plantCharge(_jeu: T.Jeu, _lock: T.LockRecord): void {}
export function stepCharges(_jeu: T.Jeu, _step: number): void {}
export function detonate(_jeu: T.Jeu): void {}

export class FinalCountdown implements T.FinalCountdown {
  readonly on = false
  constructor(readonly jeu: T.Jeu) {}
  start(): void {}
  async fin(): Promise<void> {}
  update(): void {}
}

/** The real one is loaded on demand. */
export async function reprendre(_jeu: T.Jeu): Promise<void> {}

// --------------------------------------------------------------------------------------------- the shell

export class TouchControls {
  static voulu = () => false
  constructor(readonly jeu: T.Jeu) {}
}

export class GamepadController {
  readonly active = false
  constructor(readonly options: { ui: T.GameUi; jeu: T.Jeu }) {}
}

export const describeDoor = (_door: WorldDoor, _map: MapDocument): T.DoorDescription | null => null
export const takeDoorHandOff = (): T.DoorDescription | null => null
export const startDoorTransition = (_layer: HTMLElement, _door: T.DoorDescription): T.DoorTransition | null =>
  null
export function beginDoorTransition(_door: T.DoorDescription): void {}

type PrewarmEntry = { carte: string; chapitre: number }
export const prewarmStep = async (
  _params: URLSearchParams,
  _titleDue: boolean,
): Promise<PrewarmEntry | null> => null
export const prewarmGame = (entry: PrewarmEntry): T.GameState => gameAtChapter(entry.chapitre)
export function prewarmNextMap(): void {}

/** The real one is loaded on demand, and lifts the loading screen itself. */
export class Titre {
  async attach(): Promise<void> {}
}
