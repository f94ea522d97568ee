// Draws clips as strips of poses on the game's own people, by a small renderer of its own:
//   node outils/lancer.mjs outils/clips/bande.ts <file.png> <clip>[:<from>:<to>]... [--qui=Dada,femme] [--vues=cote,dos,trois] [--images=12] [--echelle=110] [--ecart=1.3]
// Left limbs are blue, right ones red, what is under the ground is pink. The ground has a mark every 25 cm and
// keeps still under the feet. `=walk` is a formula instead of a clip.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { MathUtils, Matrix4, Vector3 } from 'three'
import { isMixamo, loadMixamo } from '../../src/characters/motion/mixamo'
import { png } from '../corps/image'
import { fetchFromDisk, type Part, Person } from './gens'

type Rgb = readonly number[]

const SKIN: Rgb = [226, 184, 152]
const LEFT: Rgb = [96, 140, 214]
const RIGHT: Rgb = [214, 104, 90]
const BURIED: Rgb = [255, 0, 220]
const INK: Rgb = [50, 50, 50]
/** Limbs are in the colour of their side. */
const COLOURS: Partial<Record<Part, Rgb>> = {
  head: SKIN,
  hand: SKIN,
  torso: [200, 192, 168],
  pelvis: [150, 142, 128],
  foot: [96, 84, 74],
  hair: [110, 84, 60],
  extra: [184, 168, 130],
}
/** Degrees round the body and above it; a number is an angle of its own. */
const VIEWS: Record<string, [number, number]> = {
  cote: [90, 0],
  gauche: [-90, 0],
  face: [0, 0],
  dos: [180, 0],
  trois: [38, 12],
  jeu: [160, 16],
}
/** From the eye's point of view. */
const LIGHT = new Vector3(-0.4, 0.65, 0.65).normalize()

const options = new Map<string, string>()
const words: string[] = []
for (const word of process.argv.slice(2)) {
  const option = /^--(\w+)=(.*)$/.exec(word)
  if (option) options.set(option[1], option[2])
  else words.push(word)
}
const [file, ...clips] = words
const people = (options.get('qui') ?? 'Dada').split(',').map(who => new Person(who))
const views = (options.get('vues') ?? 'cote,dos').split(',')
const count = Number(options.get('images') ?? 12)
/** Pixels a metre. */
const scale = Number(options.get('echelle') ?? 110)
const W = Math.round(Number(options.get('ecart') ?? 1.3) * scale)
const H = Math.round(2.25 * scale)
const width = W * count
const height = H * clips.length * people.length * views.length
const rgb = new Uint8Array(3 * width * height).fill(128)
const depth = new Float32Array(width * height).fill(Number.NEGATIVE_INFINITY)

globalThis.fetch = fetchFromDisk
let row = 0
for (const clip of clips) {
  const [name, ...stretch] = clip.split(':')
  const id = name.startsWith('=') ? name.slice(1) : `mx.${name}`
  const { dur, loop } = isMixamo(id) ? await loadMixamo(id) : { dur: 1.1, loop: true }
  const [from = 0, to = loop ? dur - dur / count : dur] = stretch.map(Number)
  for (const person of people) {
    for (let i = 0; i < count; i++) {
      const travel = person.pose(id, from + ((to - from) * i) / (count - 1))
      views.forEach((view, k) => {
        draw(person, travel, view, (i + 0.5) * W, (row + k + 0.95) * H)
      })
    }
    row += views.length
  }
}
mkdirSync(dirname(file), { recursive: true })
writeFileSync(file, png(width, height, rgb))

/** One pose, with the middle of its ground at a pixel. */
function draw(person: Person, travel: Vector3, view: string, x: number, y: number): void {
  const [yaw, tilt] = (VIEWS[view] ?? [Number(view), 0]).map(MathUtils.degToRad)
  const eye = new Matrix4().makeRotationX(tilt).multiply(new Matrix4().makeRotationY(yaw))
  const onPaper = (p: Vector3) => {
    const seen = p.clone().applyMatrix4(eye).multiplyScalar(scale)
    return seen.set(x + seen.x, y - seen.y, seen.z)
  }
  const mark = (px: number, py: number, w: number, h: number) => {
    const corner = (u: number, v: number) => new Vector3(px + u * w, py + v * h, -1e4)
    fill(corner(0, 0), corner(1, 0), corner(1, 1), INK)
    fill(corner(0, 0), corner(1, 1), corner(0, 1), INK)
  }
  mark(x - W / 2 + 3, y, W - 6, 1)
  const gone = onPaper(travel).x - x
  for (let at = (-gone % (scale / 4)) - scale / 2; at < W / 2; at += scale / 4) mark(x + at, y, 1, 6)

  const spots = person.points.map(onPaper)
  for (const corners of person.triangles) {
    const [a, b, c] = corners.map(i => person.points[i])
    const normal = b.clone().sub(a).cross(c.clone().sub(a)).transformDirection(eye)
    const light = 0.4 + 0.7 * Math.max(0, normal.dot(LIGHT))
    const own = COLOURS[person.parts[corners[0]]] ?? (person.side(corners[0]) > 0 ? LEFT : RIGHT)
    const colour = (a.y + b.y + c.y < -0.03 ? BURIED : own).map(v => Math.min(255, v * light))
    if (normal.z > 0) fill(spots[corners[0]], spots[corners[1]], spots[corners[2]], colour)
  }
}

function fill(a: Vector3, b: Vector3, c: Vector3, colour: Rgb): void {
  const area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)
  if (area === 0) return
  const x1 = Math.min(width - 1, Math.max(a.x, b.x, c.x))
  const y1 = Math.min(height - 1, Math.max(a.y, b.y, c.y))
  for (let y = Math.max(0, Math.ceil(Math.min(a.y, b.y, c.y))); y <= y1; y++) {
    for (let x = Math.max(0, Math.ceil(Math.min(a.x, b.x, c.x))); x <= x1; x++) {
      const u = ((b.x - x) * (c.y - y) - (b.y - y) * (c.x - x)) / area
      const v = ((c.x - x) * (a.y - y) - (c.y - y) * (a.x - x)) / area
      const z = u * a.z + v * b.z + (1 - u - v) * c.z
      const i = y * width + x
      if (u < 0 || v < 0 || u + v > 1 || z <= depth[i]) continue
      depth[i] = z
      rgb.set(colour, 3 * i)
    }
  }
}
