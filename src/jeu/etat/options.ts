// The player's settings, kept on this device, and what kind of device it is.
import { readStoredJson } from '../../shared/storage'
import type { GameOptions } from '../types'
import { writeStoredJson } from './stockage'

const CLE = 'vantorel.options'

export const coarsePointer = globalThis.matchMedia?.('(pointer: coarse)').matches ?? false
export const inMobileApp = globalThis.VantorelAndroid !== undefined
/** The desktop host adds its name to the browser's. */
export const inDesktopApp = /\bVantorel\//.test(globalThis.navigator?.userAgent ?? '')

export const DEFAULT_OPTIONS: Readonly<GameOptions> = {
  musique: 0.5,
  ambiance: 0.75,
  effets: 1,
  langue: 'en',
  pixels: true,
  tramage: true,
  photo: false,
  vibrations: true,
  luminosite: inMobileApp ? 0.75 : 0.6,
  pleinEcran: true,
}

/** The volumes of records from before there was a version: who never moved them gets today's. */
const LEGACY_OPTION_DEFAULTS = { musique: 0.5, ambiance: 1, effets: 0.75 }
const VOLUMES = ['musique', 'ambiance', 'effets'] as const

/** A fresh record each time. */
export function readOptions(): GameOptions {
  const lu = readStoredJson(CLE, {})
  const garde: Partial<GameOptions> = typeof lu === 'object' ? { ...lu } : {}
  for (const cle of Object.keys(DEFAULT_OPTIONS) as (keyof GameOptions)[])
    if (!convient(cle, garde[cle])) delete garde[cle]
  const intacts = VOLUMES.every(
    cle => (garde[cle] ?? LEGACY_OPTION_DEFAULTS[cle]) === LEGACY_OPTION_DEFAULTS[cle],
  )
  if (!garde.v && intacts) for (const cle of VOLUMES) delete garde[cle]
  if (!garde.luminositeChoisie) delete garde.luminosite
  return { ...DEFAULT_OPTIONS, ...garde }
}

/** Of its default's kind; every number is a share. */
function convient(cle: keyof GameOptions, valeur: unknown): boolean {
  if (cle === 'langue') return valeur === 'en' || valeur === 'fr'
  return (
    typeof valeur === typeof DEFAULT_OPTIONS[cle] &&
    (typeof valeur !== 'number' || (valeur >= 0 && valeur <= 1))
  )
}

/** The page follows even when storage refuses. */
export function writeOptions(options: GameOptions): void {
  options.v = 2
  writeStoredJson(CLE, options)
  dispatchEvent(new CustomEvent('vantorel-options', { detail: options }))
}

/** Screen pixels to one of the game's: phones have few to spare. */
export function pixelScale(size = 3): number {
  return coarsePointer ? 2 : size
}
