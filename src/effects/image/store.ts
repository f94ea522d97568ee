// Where the chosen retro look is kept: in this machine's storage, and in the project's settings file, from which
// every build takes its default. Nothing here throws.

import { saturate } from '../../shared/maths'
import { writeStoredText } from '../../shared/storage'
import type { PostfxPreset } from '../types'

const STORED = 'vantorel.postfx'

export const PIXEL_SIZES: readonly number[] = [1, 2, 3, 4, 5, 6, 8]
export const DEFAULT_POSTFX: Readonly<PostfxPreset> = { id: 'psx', k: 1, px: 3 }

export const postfxStore = {
  lire(): PostfxPreset | null {
    try {
      return checkedPreset(JSON.parse(localStorage.getItem(STORED) ?? 'null'))
    } catch {
      return null
    }
  },

  async projet(): Promise<PostfxPreset | null> {
    try {
      const answer = await fetch('./reglages.json', { cache: 'no-store' })
      return answer.ok ? checkedPreset((await answer.json()).postfx) : null
    } catch {
      return null
    }
  },

  /** Only the development server accepts it. */
  async versProjet(postfx: PostfxPreset): Promise<boolean> {
    try {
      const headers = { 'Content-Type': 'application/json' }
      return (await fetch('./api/reglages', { method: 'PUT', headers, body: JSON.stringify({ postfx }) })).ok
    } catch {
      return false
    }
  },

  garder(preset: PostfxPreset): boolean {
    void postfxStore.versProjet(preset)
    return writeStoredText(STORED, JSON.stringify(preset))
  },

  /** The look to start with. This machine's choice wins, and is offered to the project. */
  async choisi(): Promise<PostfxPreset | null> {
    const stored = postfxStore.lire()
    const project = await postfxStore.projet()
    if (!stored) return project
    if (stored.id !== project?.id || stored.k !== project.k || stored.px !== project.px) {
      void postfxStore.versProjet(stored)
    }
    return stored
  },
}

/** What is missing or impossible takes the default's value; without an id it is no preset. */
export function checkedPreset(record: unknown): PostfxPreset | null {
  const { id, k, px } = (record ?? {}) as Record<string, unknown>
  if (typeof id !== 'string') return null
  return {
    id,
    k: typeof k === 'number' && Number.isFinite(k) ? saturate(k) : DEFAULT_POSTFX.k,
    px: PIXEL_SIZES.find(size => size === px) ?? DEFAULT_POSTFX.px,
  }
}
