// The viewer's one state record, and the part of it that is kept between visits.
import { Vector3 } from 'three'
import type { ViewerState, ViewSettings } from './types'

const CLE = 'vantorel.monde.vue'

export function newViewerState(largeur: number, hauteur: number): ViewerState {
  return {
    map: null,
    world: null,
    worlds: new Map(),
    mode: 'fly',
    fly: { pos: new Vector3(), yaw: 0, pitch: -0.3, speed: 8 },
    orbit: { yaw: 0, pitch: 0.42, dist: 5 },
    keys: new Set(),
    mouse: { x: largeur / 2, y: hauteur / 2, over: false, moved: true },
    drag: null,
    locked: false,
    retro: true,
    fog: 'léger',
    torch: false,
    help: true,
    shadows: true,
    floor: { sel: null, cut: true, low: false },
    placing: false,
    flight: null,
    walker: null,
    walkerReady: null,
    perso: 'dada',
    persoFile: null,
    time: 0,
    frame: 0,
    busy: false,
  }
}

/** What is absent or unreadable has its default. */
export function readViewSettings(): ViewSettings {
  const { retro, fog, torch, mode, shadows } = lireStock()
  return {
    retro: retro !== false,
    fog: fog === 'dense' ? fog : 'léger',
    torch: torch === true,
    mode: mode === 'walk' ? mode : 'fly',
    shadows: shadows !== false,
  }
}

export function saveViewSettings({ retro, fog, torch, mode, shadows }: ViewSettings): void {
  try {
    localStorage.setItem(CLE, JSON.stringify({ retro, fog, torch, mode, shadows }))
  } catch {
    // the choices then last as long as the page
  }
}

function lireStock(): Record<string, unknown> {
  try {
    return JSON.parse(localStorage.getItem(CLE) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

/** The walker, while he is the one who is steered. */
export const marcheurActif = ({ mode, walker }: ViewerState) => (mode === 'walk' && walker?.c ? walker : null)

export const estInterieur = (carte: { kind: string } | null): boolean => carte?.kind === 'interieur'
