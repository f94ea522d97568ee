// What the character editor keeps in the browser between two visits. None of it is worth an error message.

import { isMixamo, MIXAMO_LABELS } from '../../characters/motion/mixamo'
import { createDefaultSpec, normalizeSpec } from '../../characters/spec'
import type { CharacterSpec, DetailName } from '../../characters/types'
import { readStoredText, writeStoredText } from '../../shared/storage'

/**
 * Stored data is found by these keys, so renaming one leaves behind what browsers already hold
 * under it.
 */
export const CLE_PREFERENCES = 'vantorel.prefs'
export const CLE_COPIE = 'vantorel.session'
/** Mark of the sheet that the working copy began as. */
export const CLE_ORIGINE = 'vantorel.session.origine'
export const CLE_ONGLET = 'vantorel.tab'

export interface EditorPrefs {
  detail: DetailName
  texSize: number
  anim: string
  retro: boolean
  rotate: boolean
  spot: boolean
  /** Turns a minute. */
  spotSpeed: number
  /**
   * From here on the fields are optional and have no default below, so a reader must expect
   * undefined.
   */
  animChosen?: boolean
  faceRef?: string
  shoot?: boolean
  shootSize?: number
  bleedSpeed?: number
  shootWall?: boolean
}

const PREFERENCES: EditorPrefs = {
  detail: 'normal',
  texSize: 512,
  anim: 'idleAuto',
  retro: false,
  rotate: false,
  spot: false,
  spotSpeed: 8,
}

/**
 * Stored fields are laid over the defaults, so a missing one keeps its default; spreading null
 * adds nothing.
 */
export function lirePreferences(): EditorPrefs {
  const prefs = { ...PREFERENCES, ...lireObjet(CLE_PREFERENCES) }
  // A stored 'idle' without the mark of a choice becomes 'idleAuto', as does a Mixamo clip that
  // has no label.
  const jamaisChoisie = prefs.anim === 'idle' && !prefs.animChosen
  const disparue = isMixamo(prefs.anim) && !Object.hasOwn(MIXAMO_LABELS, prefs.anim)
  if (jamaisChoisie || disparue || typeof prefs.anim !== 'string') prefs.anim = 'idleAuto'
  return prefs
}

/**
 * The working copy passes through normalizeSpec; without a readable one, the default male sheet
 * takes its place.
 */
export function lireCopie(): CharacterSpec {
  return normalizeSpec(lireObjet(CLE_COPIE) ?? createDefaultSpec('male'))
}

/**
 * A string is written as it stands, without JSON quotes.
 */
export function retenir(cle: string, valeur: string | object): void {
  writeStoredText(cle, typeof valeur === 'string' ? valeur : JSON.stringify(valeur))
}

function lireObjet(cle: string): object | null {
  try {
    // A missing entry is parsed as the text 'null' and so gives null without an exception.
    const lu = JSON.parse(readStoredText(cle) ?? 'null')
    return typeof lu === 'object' ? lu : null
  } catch {
    return null
  }
}
