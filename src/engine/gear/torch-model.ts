// The flashlight itself: a turned aluminium body with a pocket clip, and the light that it throws.

import {
  AdditiveBlending,
  BoxGeometry,
  type CanvasTexture,
  CircleGeometry,
  Color,
  CylinderGeometry,
  DoubleSide,
  Group,
  LatheGeometry,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  NearestFilter,
  type Scene,
  ShaderMaterial,
  SpotLight,
  Sprite,
  SpriteMaterial,
  Vector2,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { canvasTexture } from '../../shared/texture'
import { GLOWING } from '../fx/effect-material'

/** Radius and height, from the tail to the lens. The beam leaves along the height. */
export const TORCH_PROFILE: readonly (readonly [radius: number, height: number])[] = [
  [0, -0.004],
  [0.0066, -0.004],
  [0.0076, 0],
  [0.0138, 0],
  [0.0138, 0.024],
  [0.0128, 0.026],
  [0.0128, 0.034],
  [0.0128, 0.112],
  [0.0128, 0.134],
  [0.0196, 0.158],
  [0.0196, 0.206],
  [0.0209, 0.209],
  [0.0209, 0.22],
  [0.0168, 0.22],
  [0.0168, 0.2165],
]
type Band = 'rubber' | 'cap' | 'body' | 'knurl' | 'flare' | 'fins' | 'bezel' | 'dark'
/** What each stretch between two points of the profile is made of. */
export const TORCH_BANDS: readonly Band[] = [
  'rubber',
  'rubber',
  'cap',
  'cap',
  'body',
  'body',
  'knurl',
  'body',
  'flare',
  'fins',
  'bezel',
  'bezel',
  'bezel',
  'dark',
]
/**
 * These figures repeat the profile and must change with it: `lens` and `r` are its last point,
 * `body` is the tube's radius, `head` the widest one, and `len` runs from tail to rim, 0.22 +
 * 0.004 = 0.224.
 */
export const TORCH_SIZE = { lens: 0.2165, r: 0.0168, body: 0.0128, head: 0.0209, len: 0.224 }
export const TORCH_LIGHT = {
  color: '#ffedd2',
  intensity: 300,
  distance: 50,
  /** Wide enough that his own back doesn't hide all that it lights. */
  angle: 0.64,
  penumbra: 0.5,
  decay: 1,
  shadow: 2048,
  /** Opacity, length and width of the light that hangs in the air. */
  cone: 0.09,
  coneLen: 7,
  coneK: 0.37,
  glow: 0.045,
}
export const LENS = { lit: '#fff7e4', dark: '#5d666e' }

const COLOURS: Record<Band, (x: number, y: number) => string> = {
  rubber: () => '#0c0c0d',
  cap: () => '#212226',
  body: () => '#18191c',
  knurl: (x, y) => ((x + y) % 2 ? '#0d0d10' : '#2d2e34'),
  flare: () => '#1c1d21',
  fins: x => (x % 2 ? '#101114' : '#2b2c32'),
  bezel: () => '#4d5057',
  dark: () => '#050506',
}
/**
 * Texel rows for each band. LatheGeometry spreads v evenly over the points of the profile, however
 * long a stretch is, so 14 bands of 4 rows make 56 and each falls on its own stretch.
 */
const ROWS = 4
/** Rows where an edge catches the light. */
const EDGES = new Map([
  [10 * ROWS, '#777a83'],
  [4 * ROWS - 1, '#2e3035'],
])

function bodyTexture(): CanvasTexture {
  const [w, h] = [16, ROWS * TORCH_BANDS.length]
  const { canvas, ctx } = canvas2d(w, h)
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      // An edge row goes before its band's colour: row 40 is the first of band 10, a bezel, and
      // row 15 the last of band 3, a cap.
      ctx.fillStyle = EDGES.get(y) ?? COLOURS[TORCH_BANDS[Math.floor(y / ROWS)]](x, y)
      ctx.fillRect(x, y, 1, 1)
    }
  }
  const texture = srgb(canvas)
  // Row 0 has to meet v = 0, the tail; flipped, the bands would run from the lens.
  texture.flipY = false
  // Set after `srgb`, which asks for a smooth filter: that would blur the narrow bands into one
  // another.
  texture.magFilter = texture.minFilter = NearestFilter
  texture.generateMipmaps = false
  return texture
}

/** What the reflector makes of the bulb, by the distance from the middle: hot spot, dark ring, bright ring, spill. */
function beamLevel(d: number): number {
  // The pieces nearly meet: 1 - 6 × 0.11 = 0.34 at 0.24, then up to 0.412 at 0.36, where the spill
  // starts at 0.4. At 0.665, halfway through the spill, 0.4 × 0.5 ** 1.3 leaves about 0.16.
  if (d < 0.13) return 1
  if (d < 0.24) return 1 - 6 * (d - 0.13)
  if (d < 0.36) return 0.34 + 0.6 * (d - 0.24)
  // Past 0.97 the base would soon turn negative, and a negative number to the power of 1.3 is NaN.
  return d < 0.97 ? 0.4 * (1 - (d - 0.36) / 0.61) ** 1.3 : 0
}

function beamTexture(size = 256): CanvasTexture {
  const { canvas, ctx } = canvas2d(size, size)
  const image = ctx.createImageData(size, size)
  const half = size / 2
  for (let i = 0; i < size * size; i++) {
    const d = Math.hypot((i % size) + 0.5 - half, Math.floor(i / size) + 0.5 - half) / half
    const grey = Math.round(255 * Math.max(0, beamLevel(d)))
    image.data.set([grey, grey, grey, 255], 4 * i)
  }
  ctx.putImageData(image, 0, 0)
  return canvasTexture(canvas, { filter: 'smooth', data: true })
}

function glowTexture(size = 64): CanvasTexture {
  const { canvas, ctx } = canvas2d(size, size)
  const half = size / 2
  const gradient = ctx.createRadialGradient(half, half, 0, half, half, half)
  gradient.addColorStop(0, '#ffffff')
  gradient.addColorStop(0.15, '#fff3d8')
  gradient.addColorStop(0.4, 'rgba(255,200,120,0.35)')
  // Clear at the inscribed circle and beyond it, so the sprite's square corners don't show.
  gradient.addColorStop(1, 'rgba(0,0,0,0)')
  ctx.fillStyle = gradient
  ctx.fillRect(0, 0, size, size)
  return srgb(canvas)
}

function srgb(canvas: HTMLCanvasElement): CanvasTexture {
  return canvasTexture(canvas, { filter: 'smooth' })
}

/** +z is where it shines, the clip lies on +y. */
export function buildTorch(): { root: Group; lens: MeshBasicMaterial } {
  const root = new Group()
  root.name = 'lampe torche'
  const { lens: at, r, body } = TORCH_SIZE
  const profile = TORCH_PROFILE.map(([radius, height]) => new Vector2(radius, height))
  // The lathe turns about y, and a quarter turn about x lays its height along +z. This and the
  // shifts below go into the geometry itself, because `buildMount` reads the raw vertices of the
  // root's children and would miss a mesh's own position.
  const turned = new Mesh(
    new LatheGeometry(profile, 8).rotateX(Math.PI / 2),
    new MeshLambertMaterial({ map: bodyTexture(), flatShading: true }),
  )
  const lens = new MeshBasicMaterial({ color: LENS.dark, toneMapped: false })
  const glass = new Mesh(new CircleGeometry(r, 8).translate(0, 0, at), lens)
  const steel = new MeshLambertMaterial({ color: '#2a2b30', flatShading: true })
  const spring = new Mesh(new BoxGeometry(0.0085, 0.0016, 0.064).translate(0, body + 0.0026, 0.04), steel)
  const foot = new Mesh(new BoxGeometry(0.0085, 0.0042, 0.006).translate(0, body + 0.0012, 0.008), steel)
  root.add(turned, glass, spring, foot)
  for (const part of root.children) {
    part.receiveShadow = true
    part.castShadow = part !== glass
  }
  return { root, lens }
}

export interface Beam {
  light: SpotLight
  cone: Mesh<CylinderGeometry, ShaderMaterial>
  glow: Sprite
}

/** Always in the scene, dark or lit: another number of lights would compile every material again. */
export function buildBeam(scene: Scene): Beam {
  const { color, distance, angle, penumbra, decay, shadow } = TORCH_LIGHT
  const light = new SpotLight(color, 0, distance, angle, penumbra, decay)
  light.name = 'faisceau de la lampe'
  light.map = beamTexture()
  // `shadow` is both the switch and the map's size. three projects `light.map` only while the
  // light casts shadows, so 0 would cost the beam its rings too.
  light.castShadow = shadow > 0
  light.shadow.mapSize.set(shadow, shadow)
  light.shadow.camera.near = 0.4
  light.shadow.bias = -0.0006
  light.shadow.normalBias = 0.02
  light.shadow.radius = 2.5
  // The shadow map is drawn on request: once at the start, then in the frames in which
  // `Flashlight.update` finds the lamp shining.
  light.shadow.autoUpdate = false
  light.shadow.needsUpdate = true

  const glow = new Sprite(new SpriteMaterial({ ...GLOWING, map: glowTexture(), color: '#ffe6bd' }))
  glow.name = 'lueur de la lampe'
  const cone = buildCone()
  glow.renderOrder = cone.renderOrder = 3
  glow.visible = cone.visible = false
  light.userData.flare = { size: 0.7, r: 0.03, glow }
  // The target must be in the scene too, or its world matrix would not follow when
  // `Flashlight.update` moves it.
  scene.add(light, light.target, cone, glow)
  return { light, cone, glow }
}

/** Dust and damp in the beam: densest near the lens, gone at its end. */
function buildCone(): Beam['cone'] {
  const { color, angle, coneK } = TORCH_LIGHT
  // One metre long, from z = 0 to 1, so a scale in metres sets its length, and `position.z` in the
  // shader is the share of the way. The far radius is tan(0.64 × 0.37), about 0.24: at 7 m that
  // makes 1.7 m, well inside the lit circle.
  const geometry = new CylinderGeometry(Math.tan(angle * coneK), 0.012, 1, 12, 1, true)
  geometry.translate(0, 0.5, 0).rotateX(Math.PI / 2)
  // Alpha falls along the beam and towards the silhouette, where normal and view stand square to
  // each other, so no hard outline shows. Halfway along and seen face on, 0.09 × 0.5 ** 2.2 leaves
  // about 0.02. `abs` serves the inner side, which is drawn as well.
  const material = new ShaderMaterial({
    uniforms: { color: { value: new Color(color) }, opacity: { value: 0 } },
    vertexShader: `
      varying float vAlong;
      varying vec3 vNormale;
      varying vec3 vOeil;
      void main() {
        vAlong = position.z;
        vec4 vu = modelViewMatrix * vec4(position, 1.0);
        vNormale = normalMatrix * normal;
        vOeil = -vu.xyz;
        gl_Position = projectionMatrix * vu;
      }`,
    fragmentShader: `
      uniform vec3 color;
      uniform float opacity;
      varying float vAlong;
      varying vec3 vNormale;
      varying vec3 vOeil;
      void main() {
        float facing = abs(dot(normalize(vNormale), normalize(vOeil)));
        float along = clamp(vAlong, 0.0, 1.0);
        float alpha = opacity * pow(1.0 - along, 2.2) * smoothstep(0.0, 0.05, along) * pow(facing, 1.6);
        gl_FragColor = vec4(color, alpha);
        #include <colorspace_fragment>
      }`,
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    side: DoubleSide,
  })
  const cone = new Mesh(geometry, material)
  cone.name = 'cône de la lampe'
  cone.frustumCulled = false
  return cone
}
