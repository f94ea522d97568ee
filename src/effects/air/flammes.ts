// The flames of candles and lanterns. Each is twelve vertices at its wick, which one shared material blows up
// into a flickering drop and its halo: they may be merged or instanced, and cost the processor nothing.

import {
  AdditiveBlending,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  LinearFilter,
  ShaderMaterial,
  type Texture,
} from 'three'
import { canvas2d, writePixels } from '../../shared/canvas'
import { flameTime, runFlameClock } from '../../shared/horloge'
import { canvasTexture } from '../../shared/texture'

/** The drop fills the left half of the texture, the halo the right. */
const SIDE = 64
const HALF = SIDE / 2
const CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 0],
  [1, 1],
  [0, 1],
]

type Texel = [red: number, green: number, blue: number, coverage: number]

/** The page's clock in seconds, for every material that moves by itself. Runs from the first flame material on. */
export { flameTime }

let material: ShaderMaterial | null = null

export function candleFlameMaterial(): ShaderMaterial {
  if (material) return material
  material = new ShaderMaterial({
    name: 'final:flamme-de-bougie',
    uniforms: { uTime: flameTime, uMap: { value: candleFlameTexture() } },
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    vertexColors: true,
    transparent: true,
    depthWrite: false,
    blending: AdditiveBlending,
    side: DoubleSide,
  })
  runFlameClock()
  return material
}

/** A flame `size` metres tall on the wick at (x, y, z). Its colours carry phase, size, and 1 for the halo. */
export function candleFlameGeometry(
  x: number,
  y: number,
  z: number,
  size = 0.05,
  phase = Math.random(),
): BufferGeometry {
  const vertices = [0, 1].flatMap(part => CORNERS.map(([u, v]) => ({ part, uv: [(part + u) / 2, v] })))
  const attribute = (of: (vertex: (typeof vertices)[number]) => number[], itemSize: number) =>
    new Float32BufferAttribute(vertices.flatMap(of), itemSize)
  const geometry = new BufferGeometry()
  geometry.attributes.position = attribute(() => [x, y, z], 3)
  geometry.attributes.normal = attribute(() => [0, 1, 0], 3)
  geometry.attributes.uv = attribute(({ uv }) => uv, 2)
  geometry.attributes.color = attribute(({ part }) => [phase, size, part], 3)
  return geometry
}

/** Colours are multiplied by their coverage: flames are added to the image, where black is nothing. */
function candleFlameTexture(): Texture {
  const { canvas, ctx } = canvas2d(SIDE, SIDE)
  const image = ctx.createImageData(SIDE, SIDE)
  for (let y = 0; y < SIDE; y++) {
    const height = 1 - (y + 0.5) / SIDE
    for (let x = 0; x < SIDE; x++) {
      const across = (((x % HALF) + 0.5) / HALF) * 2 - 1
      const [r, g, b, coverage] = x < HALF ? drop(across, height) : halo(across, height)
      image.data.set([r * coverage, g * coverage, b * coverage, 255].map(Math.round), 4 * (y * SIDE + x))
    }
  }
  writePixels(ctx, image, 0, 0)
  const texture = canvasTexture(canvas, { filter: 'smooth', name: 'flamme de bougie' })
  texture.minFilter = LinearFilter
  texture.generateMipmaps = false
  return texture
}

function drop(across: number, h: number): Texel {
  const halfWidth = 0.95 * Math.sin(Math.PI * Math.min(1, 1.08 * h) ** 0.55) * (1 - h) ** 0.35
  const r = Math.abs(across) / Math.max(0.02, halfWidth)
  if (r >= 1 || h <= 0.02) return [0, 0, 0, 0]
  const e = 1 - r
  const hot = Math.max(0, 1 - 1.8 * r) * Math.max(0, 1 - 2.2 * Math.abs(h - 0.32))
  const blue = Math.max(0, 1 - h / 0.22)
  return [
    Math.min(255, 255 * (0.95 * e + 0.05) * (1 - 0.7 * blue) + 60 * blue + 120 * hot),
    Math.min(255, 255 * (0.42 * e + 0.5 * hot) * (1 - 0.6 * blue) + 80 * blue + 150 * hot),
    Math.min(255, 255 * (0.12 * e + 0.55 * hot) * (1 - 0.2 * blue) + 200 * blue + 90 * hot),
    Math.min(1, 1.6 * e) * Math.min(1, 14 * h) * (blue > 0.5 ? 0.55 : 1),
  ]
}

function halo(across: number, h: number): Texel {
  const r = (1 - Math.min(1, Math.hypot(across, 2 * h - 1))) ** 2.4
  return [255, 170 + 60 * r, 90 + 40 * r, 0.6 * r]
}

const VERTEX = /* glsl */ `
uniform float uTime;
varying vec2 vUv;
varying float vBright;

void main() {
  vec4 wick = vec4(position, 1.0);
  #ifdef USE_INSTANCING
    wick = instanceMatrix * wick;
  #endif
  vec3 p = (modelMatrix * wick).xyz;
  float t = uTime, ph = 100.0 * color.r, s = color.g;
  float f = 0.86 + 0.07 * sin(11.0 * t + ph) + 0.05 * sin(23.0 * t + 1.3 * ph) + 0.04 * sin(37.0 * t + 0.7 * ph);
  // now and then the flame sinks
  f -= 0.06 * step(0.985, fract(sin(floor(9.0 * t + ph) * 12.9898) * 43758.5));
  vec3 right = vec3(viewMatrix[0][0], viewMatrix[1][0], viewMatrix[2][0]);
  if (color.b > 0.5) {
    vec3 up = vec3(viewMatrix[0][1], viewMatrix[1][1], viewMatrix[2][1]);
    p.y += 0.42 * s;
    p += (right * (2.0 * uv.x - 1.5) + up * (uv.y - 0.5)) * 3.2 * s * (0.9 + 0.12 * f);
    vBright = 0.5 + 0.25 * f;
  } else {
    vec3 sway = right * (0.07 * sin(4.3 * t + ph) + 0.03 * sin(9.1 * t + 2.1 * ph))
      + vec3(sin(2.9 * t + ph), 0.0, cos(3.3 * t + ph)) * 0.03;
    p += right * (2.0 * uv.x - 0.5) * s * (0.4 + 0.03 * sin(17.0 * t + ph)) + sway * s * uv.y * uv.y;
    p.y += (uv.y * f - 0.06) * s;
    vBright = 1.0;
  }
  vUv = uv;
  gl_Position = projectionMatrix * viewMatrix * vec4(p, 1.0);
}`

const FRAGMENT = /* glsl */ `
uniform sampler2D uMap;
varying vec2 vUv;
varying float vBright;

void main() {
  gl_FragColor = vec4(texture2D(uMap, vUv).rgb * vBright * 1.4, 1.0);
}`
