// Draws clips as strips of poses, from the side and from the front, by a small renderer of its own:
//   node outils/lancer.mjs outils/clips/bande.ts <folder or file.png> <clip> [<clip>...] [--vues=cote,face,trois] [--images=10] [--de=0 --a=1.2] [--echelle=104]
// Left limbs are blue, right ones are red; the ground has a mark every 25 cm and keeps still under the feet.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { type Bone, Matrix4, Vector3 } from 'three'
import { applyPose } from '../../src/characters/anim'
import { loadMixamo, mixamoPose, mixamoRoot } from '../../src/characters/mixamo'
import { png } from '../corps/image'
import { type Figure, makeFigure } from './figure'

const W = 156
const H = 226
const LIGHT = new Vector3(-0.35, 0.8, 0.6).normalize()

type Rgb = [number, number, number]
interface Block {
  bone: string
  /** Along the bone, in its own frame: y, then centre x and z, then half-widths. */
  rings: [y: number, x: number, z: number, rx: number, rz: number][]
  color: Rgb
}

const SKIN: Rgb = [222, 180, 150]
const CLOTH: Rgb = [176, 170, 150]
const BELT: Rgb = [120, 112, 100]
const LEFT: Rgb = [96, 140, 214]
const RIGHT: Rgb = [214, 104, 90]
const dark = (c: Rgb): Rgb => [c[0] * 0.75, c[1] * 0.75, c[2] * 0.75]

function blocks(f: Figure): Block[] {
  const { J } = f.rig
  const list: Block[] = [
    {
      bone: 'hips',
      color: BELT,
      rings: [
        [-0.1, 0, -0.01, 0.1, 0.09],
        [-0.03, 0, 0, 0.165, 0.12],
        [0.09, 0, 0.01, 0.155, 0.11],
      ],
    },
    {
      bone: 'spine',
      color: CLOTH,
      rings: [
        [-0.02, 0, -0.02, 0.15, 0.11],
        [0.2, 0, -0.02, 0.175, 0.125],
        [0.36, 0, -0.03, 0.19, 0.115],
        [0.44, 0, -0.05, 0.09, 0.065],
      ],
    },
    {
      bone: 'head',
      color: SKIN,
      rings: [
        [-0.02, 0, 0, 0.055, 0.058],
        [0.03, 0, 0.01, 0.055, 0.06],
        [0.045, 0, 0.03, 0.06, 0.08],
        [0.13, 0, 0.025, 0.074, 0.095],
        [0.2, 0, 0.01, 0.068, 0.09],
        [0.225, 0, 0, 0.035, 0.05],
      ],
    },
    {
      bone: 'head',
      color: SKIN,
      rings: [
        [0.07, 0, 0.125, 0.012, 0.018],
        [0.11, 0, 0.115, 0.009, 0.01],
      ],
    },
  ]
  for (const [s, side, color] of [
    [1, 'L', LEFT],
    [-1, 'R', RIGHT],
  ] as const) {
    const arm = J.shoulder_L.distanceTo(J.elbow_L)
    const fore = J.elbow_L.distanceTo(J.wrist_L)
    const thigh = J.hip_L.distanceTo(J.knee_L)
    const shin = J.knee_L.distanceTo(J.ankle_L)
    const palm = J.wrist_L.distanceTo(J.fingers_L)
    list.push(
      {
        bone: `upperarm.${side}`,
        color,
        rings: [
          [0.05, 0, 0, 0.04, 0.045],
          [-0.03, 0, 0, 0.055, 0.058],
          [-arm, s * 0.01, 0, 0.042, 0.045],
        ],
      },
      {
        bone: `forearm.${side}`,
        color: dark(color),
        rings: [
          [0.02, 0, 0, 0.042, 0.046],
          [-0.07, 0, 0, 0.043, 0.046],
          [-fore, s * 0.02, 0, 0.026, 0.032],
        ],
      },
      {
        bone: `hand.${side}`,
        color: SKIN,
        rings: [
          [0.01, 0, 0, 0.02, 0.03],
          [-0.05, 0, 0.005, 0.02, 0.043],
          [-palm, 0, 0.01, 0.016, 0.045],
        ],
      },
      {
        bone: `hand.${side}`,
        color: SKIN,
        rings: [
          [-0.02, -s * 0.01, 0.03, 0.014, 0.016],
          [-0.08, -s * 0.02, 0.062, 0.011, 0.012],
        ],
      },
      {
        bone: `fingers.${side}`,
        color: SKIN,
        rings: [
          [0.005, 0, 0, 0.016, 0.043],
          [-palm * 0.95, 0, 0.002, 0.01, 0.034],
        ],
      },
      {
        bone: `thigh.${side}`,
        color,
        rings: [
          [0.04, 0, 0, 0.075, 0.085],
          [-0.1, 0, 0, 0.083, 0.088],
          [-thigh, -s * 0.015, 0, 0.055, 0.06],
        ],
      },
      {
        bone: `shin.${side}`,
        color: dark(color),
        rings: [
          [0.03, 0, 0, 0.052, 0.058],
          [-0.12, 0, -0.015, 0.052, 0.06],
          [-shin, 0, -0.005, 0.034, 0.038],
        ],
      },
      {
        bone: `foot.${side}`,
        color: [70, 62, 56],
        rings: [
          [0.02, 0, -0.015, 0.036, 0.05],
          [-0.045, 0, 0.05, 0.044, 0.125],
          [f.heel.y, 0, 0.07, 0.046, 0.15],
        ],
      },
    )
  }
  return list
}

interface Picture {
  w: number
  h: number
  rgb: Uint8Array
  z: Float32Array
}

function triangle(p: Picture, ox: number, oy: number, a: Vector3, b: Vector3, c: Vector3, color: Rgb): void {
  const area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)
  if (area === 0) return
  const x0 = Math.max(0, Math.floor(Math.min(a.x, b.x, c.x)))
  const x1 = Math.min(W - 1, Math.ceil(Math.max(a.x, b.x, c.x)))
  const y0 = Math.max(0, Math.floor(Math.min(a.y, b.y, c.y)))
  const y1 = Math.min(H - 1, Math.ceil(Math.max(a.y, b.y, c.y)))
  for (let y = y0; y <= y1; y++) {
    for (let x = x0; x <= x1; x++) {
      const u = ((b.x - x) * (c.y - y) - (b.y - y) * (c.x - x)) / area
      const v = ((c.x - x) * (a.y - y) - (c.y - y) * (a.x - x)) / area
      const w = 1 - u - v
      if (u < 0 || v < 0 || w < 0) continue
      const z = u * a.z + v * b.z + w * c.z
      const i = (oy + y) * p.w + ox + x
      if (z <= p.z[i]) continue
      p.z[i] = z
      p.rgb.set(color, 3 * i)
    }
  }
}

/** View by name: x to the right of the picture, y up, z towards the eye. */
function view(name: string): Matrix4 {
  const yaw = { cote: 90, face: 0, trois: 38, dos: 180, gauche: -90, haut: 0 }[name] ?? Number(name)
  const tilt = name === 'trois' ? 14 : name === 'haut' ? 80 : 0
  return new Matrix4()
    .makeRotationX((tilt * Math.PI) / 180)
    .multiply(new Matrix4().makeRotationY((yaw * Math.PI) / 180))
}

function draw(
  p: Picture,
  ox: number,
  oy: number,
  f: Figure,
  parts: Block[],
  eye: Matrix4,
  root: Vector3,
): void {
  const bones: Record<string, Bone> = f.bones
  bones.root.updateMatrixWorld(true)
  const spot = (v: Vector3) => {
    v.applyMatrix4(eye)
    return v.set(W / 2 + v.x * scale, H - 18 - v.y * scale, v.z)
  }
  // Marks on the ground, still in the world.
  for (let i = -5; i <= 5; i++) {
    for (const along of [0, 1]) {
      const at = (along ? root.x : root.z) * 4
      const d = (Math.round(at) + i - at) / 4
      const m = Math.round(at) + i
      const shade: Rgb = m % 4 === 0 ? [30, 30, 30] : [96, 96, 96]
      const half = 0.012
      const corner = (x: number, z: number) =>
        spot(along ? new Vector3(d + x, 0, z * 3) : new Vector3(x * 3, 0, d + z))
      const q = [corner(-half, -half), corner(half, -half), corner(half, half), corner(-half, half)]
      for (const v of q) v.y = Math.min(H - 1, v.y + 1)
      triangle(p, ox, oy, q[0], q[1], q[2], shade)
      triangle(p, ox, oy, q[0], q[2], q[3], shade)
      const tick = q[0].clone()
      triangle(
        p,
        ox,
        oy,
        tick,
        tick.clone().add(new Vector3(1.5, 0, 0)),
        tick.clone().add(new Vector3(0, 7, 0)),
        shade,
      )
    }
  }
  const sides = 8
  for (const part of parts) {
    const matrix = bones[part.bone].matrixWorld
    const rings = part.rings.map(([y, x, z, rx, rz]) =>
      Array.from({ length: sides }, (_, k) => {
        const a = ((k + 0.5) / sides) * 2 * Math.PI
        return new Vector3(x + rx * 1.06 * Math.sin(a), y, z + rz * 1.06 * Math.cos(a)).applyMatrix4(matrix)
      }),
    )
    const face = (a: Vector3, b: Vector3, c: Vector3) => {
      const normal = b.clone().sub(a).cross(c.clone().sub(a)).normalize()
      const seen = normal.clone().transformDirection(eye)
      if (seen.z < 0) normal.negate()
      const light = 0.45 + 0.6 * Math.max(0, normal.dot(LIGHT))
      const color = part.color.map(v => Math.min(255, v * light)) as Rgb
      triangle(p, ox, oy, spot(a.clone()), spot(b.clone()), spot(c.clone()), color)
    }
    for (let r = 0; r + 1 < rings.length; r++) {
      for (let k = 0; k < sides; k++) {
        const n = (k + 1) % sides
        face(rings[r][k], rings[r][n], rings[r + 1][n])
        face(rings[r][k], rings[r + 1][n], rings[r + 1][k])
      }
    }
    for (const ring of [rings[0], rings[rings.length - 1]]) {
      for (let k = 1; k + 1 < sides; k++) face(ring[0], ring[k], ring[k + 1])
    }
  }
}

const options = new Map<string, string>()
const rest: string[] = []
for (const a of process.argv.slice(2)) {
  const m = /^--(\w+)=(.*)$/.exec(a)
  if (m) options.set(m[1], m[2])
  else rest.push(a)
}
const [out, ...names] = rest
const scale = Number(options.get('echelle') ?? 104)
const views = (options.get('vues') ?? 'cote,face').split(',')
const count = Number(options.get('images') ?? 10)
const figure = makeFigure()
const parts = blocks(figure)
const folder = new URL('../../app/jeu/anims/mixamo/', import.meta.url)

globalThis.fetch = async url => new Response(readFileSync(new URL(String(url).split('/').pop()!, folder)))

for (const name of names) {
  const procedural = name.startsWith('=')
  const id = procedural ? name.slice(1) : `mx.${name}`
  let duration = Number(options.get('duree') ?? 1)
  if (!procedural) {
    duration = (await loadMixamo(id)).dur
  }
  const from = Number(options.get('de') ?? 0)
  const to = Number(options.get('a') ?? duration)
  const columns = Math.min(count, 10)
  const lines = Math.ceil(count / columns)
  const width = W * columns
  const height = H * views.length * lines
  const picture: Picture = {
    w: width,
    h: height,
    rgb: new Uint8Array(3 * width * height).fill(132),
    z: new Float32Array(width * height).fill(Number.NEGATIVE_INFINITY),
  }
  for (let i = 0; i < count; i++) {
    const t = from + ((to - from) * i) / (count - 1)
    applyPose(figure.bones, 'rest', 0)
    if (procedural) applyPose(figure.bones, id, t)
    else mixamoPose(figure.bones, id, Math.min(t, duration))
    const at = procedural ? { x: 0, z: 0 } : mixamoRoot(id, t)
    const root = new Vector3(at.x, 0, at.z).multiplyScalar(figure.L)
    views.forEach((v, row) => {
      const line = Math.floor(i / columns) * views.length + row
      draw(picture, (i % columns) * W, line * H, figure, parts, view(v), root)
    })
  }
  const file = out.endsWith('.png') ? out : join(out, `${name.replace('=', '')}.png`)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, png(width, height, picture.rgb))
  console.log(file)
}
