// Chance on the graphics card, which keeps no generator: a hash of a particle's number, of how often it has
// started again, and of a number for each use.

export const RND_GLSL = /* glsl */ `
uint hh(uint x) {
  x ^= x >> 16; x *= 0x7feb352du; x ^= x >> 15; x *= 0x846ca68bu; x ^= x >> 16;
  return x;
}
float rnd(uint a, uint b, uint c) {
  return float(hh(a * 0x9E3779B9u ^ hh(b * 0x85EBCA6Bu ^ hh(c)))) / 4294967295.0;
}
`

/** What the card's `rnd` answers, for whoever checks it. */
export function rnd(a: number, b: number, c: number): number {
  return hh(Math.imul(a, 0x9e3779b9) ^ hh(Math.imul(b, 0x85ebca6b) ^ hh(c))) / 4294967295
}

function hh(seed: number): number {
  let x = Math.imul(seed ^ (seed >>> 16), 0x7feb352d)
  x = Math.imul(x ^ (x >>> 15), 0x846ca68b)
  return (x ^ (x >>> 16)) >>> 0
}
