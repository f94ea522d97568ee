// The 3.5 seconds of a door, which its picture, its sound and the page all keep to.

export const DOOR_DURATION = 3.5

/** Seconds from the start: a moment, or a span. */
export const DOOR_TIMELINE = {
  entree: [0, 0.3],
  /** The latch. */
  pene: 0.42,
  ouvre: [0.5, 2.15],
  avance: [0.8, 3.3],
  noir: [2.95, 3.4],
  /** The new map may draw its first frame under the picture. */
  libre: 2.3,
  /** Without a map to show, the loading screen comes out from under it. */
  decouvre: [3.6, 3.9],
} as const

/** Milliseconds on a clock that the page and its worker agree on. */
export function horloge(): number {
  return performance.timeOrigin + performance.now()
}
