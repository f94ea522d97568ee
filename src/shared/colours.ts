// Arithmetic on "#rrggbb" colours, for everybody who paints.

type Colour = string

const byte = (v: number) => Math.min(255, Math.max(0, Math.round(v)))

export function hexToRgb(colour: Colour): [number, number, number] {
  const n = Number.parseInt(colour.slice(1), 16)
  return [(n >> 16) & 255, (n >> 8) & 255, n & 255]
}

export function rgbToHex([r, g, b]: ArrayLike<number> & Iterable<number>): Colour {
  return `#${((byte(r) << 16) | (byte(g) << 8) | byte(b)).toString(16).padStart(6, '0')}`
}

/** Outside 0 to 1, `t` goes on past either colour. */
export function mixColor(a: Colour, b: Colour, t: number): Colour {
  const from = hexToRgb(a)
  const to = hexToRgb(b)
  return rgbToHex(from.map((v, i) => v + (to[i] - v) * t))
}

/** Towards black by −`s`, or towards white by `s`. */
export function shadeColor(colour: Colour, s: number): Colour {
  return s < 0 ? mixColor(colour, '#000000', -s) : mixColor(colour, '#ffffff', s)
}
