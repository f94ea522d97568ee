// Drops that run down wet things, for people and for walls alike.

import { glslHash } from './noise'

/**
 * GLSL needs a function declared before its call, hence the hash first. A column holds a drop when
 * `h1` is below `density`, so about one in ten does at 0.1. With `col` 0.04, column 2 starts at
 * 0.08 and its drop runs somewhere between 0.09 and 0.11, clear of the neighbours.
 */
export const WET_FUNCTIONS = /* glsl */ `${glslHash('wetHash')}
float wetHash3(vec3 p) { return wetHash(p.xy + p.z * vec2(17.13, 31.71)); }

// One drop at most in each column 'col' wide, drawn in texels of 'px'. Answers its trail, its head and its glint.
vec3 wetDrips(vec2 p, float t, float density, float speed, float px, float col, float len) {
  vec2 q = (floor(p / px) + 0.5) * px;
  float c = floor(q.x / col);
  float h1 = wetHash(vec2(c, 3.7)), h2 = wetHash(vec2(c, 11.3)), h3 = wetHash(vec2(c, 5.9));
  float x = (c + 0.25 + 0.5 * h2) * col, dx = abs(q.x - x);
  if (h1 >= density || dx > px) return vec3(0.0);
  // It moves in jerks.
  float rate = 0.5 + 0.9 * h3, clock = t * rate + 37.0 * h1;
  float run = (floor(clock) + smoothstep(0.0, 0.5, fract(clock))) / rate * speed * (0.7 + 0.6 * h2);
  float y = mod(q.y + run + 13.0 * h2, len * (0.45 + 1.1 * h3));
  float trail = 1.0 - smoothstep(0.0, (0.05 + 0.2 * h1 / max(density, 0.01)) * min(len, 1.0), y);
  float head = step(y, 1.9 * px);
  return vec3(trail * step(dx, 0.5 * px), head, head * step(0.95 * px, y) * step(q.x, x));
}`
