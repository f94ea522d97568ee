// A session for tests, on a world that is really built but an engine that only takes notes: Dada is a point, and
// his gestures end when the test says so.
import { Group, PerspectiveCamera, Scene, Vector3 } from 'three'
import type { GestureOptions } from '../../engine/types'
import { buildExterior } from '../../world/build'
import { buildInterior } from '../../world/interior'
import { newMap } from '../../world/map-model'
import type { MapDocument, MapItem } from '../../world/types'
import { lireCarte } from '../arrivee'
import { newGame } from '../etat/partie'
import { SwingDoors } from '../recit/battants'
import { LOCK_SWING } from '../recit/mesures'
import { locks } from '../recit/verrous'
import { Jeu } from '../session'
import type { GameState, Moteur } from '../types'

export interface Essai {
  jeu: Jeu
  /** What the engine was asked to show, and what was said. */
  notes: string[]
  /**
   * Texts given to `jeu.dire`, in order; what the engine's `note` shows goes to `notes` instead.
   */
  dits: string[]
  /** With `gestes` on, the gesture that waits for its moment. */
  corps: { gestes: boolean; geste?: GestureOptions }
  /**
   * Moves and turns Dada's root on the ground, at height 0; the camera is left alone.
   */
  poser(x: number, z: number, yaw?: number): void
  /** The action key, on whatever is offered. */
  agir(): Promise<void>
}

const rien = () => {}

export function sessionDEssai(
  items: Partial<MapItem>[],
  { partie = newGame(), carte = {} }: { partie?: GameState; carte?: Partial<MapDocument> } = {},
): Essai {
  // Later entries win: the defaults of a new map, then `carte`, then the items, so items inside
  // `carte` are ignored. An item gets its rank as id (`o0`, `o1`) and the place (10, 10) unless it
  // brings its own.
  const map: MapDocument = {
    ...newMap(carte.kind ?? 'exterieur', { id: 'essai', size: [40, 40] }),
    ...carte,
    items: items.map((item, i) => ({ id: `o${i}`, x: 10, y: 10, ...item }) as MapItem),
  }
  const [notes, dits] = [[] as string[], [] as string[]]
  // One object shared by the test and the engine: the test switches `gestes` on in it and finds
  // the pending gesture there. It must be changed in place, never replaced.
  const corps: Essai['corps'] = { gestes: false }
  const jeu = new Jeu(partie)
  lireCarte(jeu, fauxMoteur(map, notes, corps))
  // Comes after `lireCarte` so that these placeholders win over anything set before under the same
  // names. `partir` calls its callback at once, so leaving a map takes no time.
  Object.assign(jeu, {
    pret: true,
    win: { lift: null, lid: null, open: LOCK_SWING.clip },
    baptises: { list: [], noise: rien, update: rien },
    escorte: { has: () => false, update: rien },
    rebours: { on: false, update: rien },
    recon: { update: rien },
    sound: { unlock: rien },
    son: { update: rien, porte: rien, soin: rien, partir: (quitter: () => void) => quitter() },
    manette: { active: true },
    dire: async (texte: string) => void dits.push(texte),
  })
  jeu.hideAids()
  // The locks and the doors are given the session, so they come after it has its map and its
  // placeholders.
  jeu.locked = locks(jeu)
  jeu.battants = new SwingDoors(jeu)
  const { root } = jeu.P.dada
  const poser = (x: number, z: number, yaw = 0) => {
    root.position.set(x, 0, z)
    root.rotation.y = yaw
  }
  // With nothing in reach it resolves without doing anything; otherwise it waits until the action
  // has run to its end.
  const agir = async () => {
    const cible = jeu.near()
    if (cible) await jeu.run(cible)
  }
  return { jeu, notes, dits, corps, poser, agir }
}

function fauxMoteur(map: MapDocument, notes: string[], corps: Essai['corps']): Moteur {
  const W = map.kind === 'interieur' ? buildInterior(map) : buildExterior(map)
  const life = {
    infest: { held: false },
    hp: 100,
    max: 100,
    dead: false,
    // Life never falls below zero, and `dead` is worked out anew at each call: `set(-5)` leaves 0
    // and dead, and a later `set(40)` brings him back.
    set(hp: number) {
      life.hp = Math.max(0, hp)
      life.dead = hp <= 0
    },
  }
  const moves = {
    act: null as object | null,
    // With `gestes` off the gesture is refused and `act` stays as it was. With it on, the same
    // options are held in `act` and in `corps.geste`; nothing here plays or ends them, so the test
    // must call what they contain.
    gesture(_clip: string, options: GestureOptions) {
      if (!corps.gestes) return false
      moves.act = corps.geste = options
      return true
    },
  }
  const state = {
    mode: 'holster',
    want: 'pistol',
    weapon: 'pistol',
    shots: 0,
    mounts: {},
    keys: new Set(),
    vel: new Vector3(),
    rig: { yaw: 0 },
    explore: {},
  }
  // Only what the tests touch, cast to the full type. The floor is the first that the built world
  // lists, or null when it has none.
  return {
    dada: { root: new Group(), bones: {} },
    world: { W, map, floor: W.floors[0]?.id ?? null, ground: () => 0 },
    vp: { scene: new Scene(), camera: new PerspectiveCamera() },
    horde: { list: [] },
    civ: { list: [] },
    state,
    life,
    moves,
    note: (texte: string) => notes.push(texte),
    view: rien,
    weapon: rien,
  } as unknown as Moteur
}
