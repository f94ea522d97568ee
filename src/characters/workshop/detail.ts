// How finely a person is built, from crowds to close-ups.
import type { BuildOptions, DetailLevel, DetailName } from '../types'

const level = (
  [torso, head, limb, hand, foot]: number[],
  ringStep: number,
  hair: number,
  extra: number,
  subdiv: number,
  uvTol: number,
): DetailLevel => ({ torso, head, limb, hand, foot, ringStep, hair, extra, subdiv, uvTol })

export const DETAIL_LEVELS: Record<DetailName, DetailLevel> = {
  ps1: level([8, 8, 6, 4, 6], 2, 8, 8, 2, 5),
  normal: level([12, 12, 8, 6, 8], 1, 12, 12, 2, 2.5),
  high: level([16, 16, 12, 8, 10], 1, 16, 16, 3, 1.2),
}

/** The level that the options ask for; `normal` when they name none that exists. */
export function detailOf({ detail }: BuildOptions): DetailLevel {
  return detail && Object.hasOwn(DETAIL_LEVELS, detail) ? DETAIL_LEVELS[detail] : DETAIL_LEVELS.normal
}

/** Edge of the atlas in pixels. */
export function textureSizeOf({ textureSize }: BuildOptions): number {
  return textureSize || 512
}
