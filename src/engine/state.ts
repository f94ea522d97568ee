// The one record that every part of the engine reads and writes, and the damage model of whoever it can shoot.
import { Vector3 } from 'three'
import { ShootMode } from '../wounds/shoot'
import type { EngineState } from './types'

/** How Dada, targets and civilians are built. */
export const DADA_BUILD = { detail: 'normal', textureSize: 512 } as const

export function createState(): EngineState {
  return {
    dada: null,
    target: null,
    rig: null,
    pistol: null,
    dist: 7,
    wall: true,
    seed: 0,
    time: 0,
    breath: 0,
    frame: 0,
    mouse: null,
    forced: null,
    view: null,
    aim: new Vector3(0, 1.3, 7),
    lowered: 0,
    bore: { origin: new Vector3(), dir: new Vector3(0, 0, 1), back: 0 },
    dot: null,
    camYaw: 0,
    pitch: 0,
    lastShot: -1,
    kickT: Number.POSITIVE_INFINITY,
    shots: 0,
    explore: { k: 0, yaw: 0, pitch: -0.18 },
    keys: new Set(),
    vel: new Vector3(),
    gaitT: 0,
    mode: 'ready',
    modeK: 1,
    holster: null,
    draw: 1,
    two: 0,
    kickOne: false,
    retro: false,
    shoulder: 0,
    side: 0,
    fp: null,
    fpK: 0,
    unseen: false,
    scope: 0,
    weapon: 'pistol',
    want: 'pistol',
    guns: {},
    sling: null,
    mounts: {},
    hands: {},
    sh: 0,
    pumpT: Number.POSITIVE_INFINITY,
    pumpStep: 3,
    pumpK: 0,
    bolt: { reach: 0, lift: 0, throw: 0 },
    kickGun: 'pistol',
    blastMs: 0,
    note: null,
    targetOn: true,
    focus: null,
    attacks: 0,
    hitT: null,
    lightHalf: 0,
    monKey: '',
    civKey: '',
  }
}

/** Shot through the hit resolver, never by a click on the body. */
export class EngineShootMode extends ShootMode {
  override onPointerDown(): void {}
}
