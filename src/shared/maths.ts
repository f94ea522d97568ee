// Small things used everywhere.

export const TAU = Math.PI * 2
/** Degrees times this are radians. */
export const DEGREES = Math.PI / 180

export function clamp(x: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, x))
}

/** Into 0..1. */
export function saturate(x: number): number {
  return Math.max(0, Math.min(1, x))
}

export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t
}

/** Smooth step from 0 at `a` to 1 at `b`; falls from 1 to 0 when `a` > `b`. */
export function smoothstep(a: number, b: number, x: number): number {
  if (a === b) return x < a ? 0 : 1
  const s = saturate((x - a) / (b - a))
  return s * s * (3 - 2 * s)
}

/** The smooth step between 0 and 1. */
export function ramp(x: number): number {
  const s = saturate(x)
  return s * s * (3 - 2 * s)
}

/** The remainder made non-negative. */
export function mod(a: number, m: number): number {
  return ((a % m) + m) % m
}

export function fract(x: number): number {
  return x - Math.floor(x)
}

/** The shortest turn from angle `a` to angle `b`, in −π..π. */
export function angleDelta(a: number, b: number): number {
  return mod(b - a + Math.PI, TAU) - Math.PI
}

/** Part of the way to a goal after `step` seconds at `rate` per second, the same for every frame rate. */
export function damp(rate: number, step: number): number {
  return 1 - Math.exp(-rate * step)
}

export function distanceToSegment(
  x: number,
  y: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const dx = bx - ax
  const dy = by - ay
  const l2 = dx * dx + dy * dy
  const t = l2 > 0 ? saturate(((x - ax) * dx + (y - ay) * dy) / l2) : 1
  return Math.hypot(x - ax - dx * t, y - ay - dy * t)
}

/** Even-odd rule; a point on a left edge is inside, on a right edge outside. */
export function pointInPolygon(
  polygon: readonly (readonly [number, number])[],
  x: number,
  y: number,
): boolean {
  let inside = false
  for (let i = 0, j = polygon.length - 1; i < polygon.length; j = i++) {
    const a = polygon[i]
    const b = polygon[j]
    if (a[1] > y !== b[1] > y && x < ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]) + a[0]) inside = !inside
  }
  return inside
}

/** 0 in the middle of the region, 1 on the circle that touches its sides. */
export function fromCentre(u: number, v: number): number {
  return 2 * Math.hypot(u - 0.5, v - 0.5)
}

export function roundTo(x: number, decimals: number): number {
  return Number(x.toFixed(decimals))
}
