// The brush that blood is painted with. Each mark goes onto four layers: colour, what is still wet, roughness, relief.

import type { Texture } from 'three'
import { canvas2d, readPixels } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, hashStr, rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { keepPicture, restorePicture } from '../../world/textures/kept-pictures'
import {
  type FbmSpec,
  fbmSpec,
  painterInputTexture,
  queuePainterJob,
  registerPainterMode,
} from '../../world/textures/painter'
import { fbm } from '../../world/textures/tex'
import type { Dot } from '../manoir-tex'
import { Pen, polar } from '../meubles/plume'
import { QUARTER, times } from '../meubles/solides'
import { grey } from './matieres'

/** Colour, and the greys of its roughness and its relief. Only pools stay wet. */
// biome-ignore format: a table
const BLOOD_KINDS = {
  pool: ['#200101', 12, 255], pool2: ['#360303', 28, 215], smear: ['#420504', 120, 90], drop: ['#4a0605', 190, 60],
  mist: ['#5a0a06', 225, 40], edge: ['#1e0503', 215, 70], dry: ['#2e0c06', 240, 30], print: ['#420705', 200, 60],
} as const

export type BloodKind = keyof typeof BLOOD_KINDS

/**
 * Keeps four canvases of one size in step, so that a mark has its colour, roughness and relief in
 * the same place. The generator is shared with the callers, who draw numbers from it between
 * marks: one more or one fewer call to R changes everything painted afterwards.
 */
export class BloodBrush {
  readonly R: Generator
  private readonly colour: Pen
  private readonly fresh: Pen
  private readonly rough: Pen
  private readonly bump: Pen
  private readonly seed: number

  /** It draws on w × h units, each `scale` texels. */
  constructor(
    private readonly key: string,
    readonly w: number,
    readonly h: number,
    private readonly scale: number,
  ) {
    this.seed = (hashStr(key) % 100000) + 1
    // The seed comes from the key alone, so a key gives the same marks in every run.
    this.R = rng(this.seed)
    ;[this.colour, this.fresh, this.rough, this.bump] = times(4, () => {
      const { ctx } = canvas2d(Math.round(w * scale), Math.round(h * scale))
      // Callers think in units and the canvas holds more texels: 256 units at scale 1.5 make 384.
      ctx.scale(scale, scale)
      ctx.lineCap = ctx.lineJoin = 'round'
      return new Pen(ctx, w, h)
    })
    // Where nothing is painted the floor counts as fully rough and without relief. The colour and
    // wet layers stay transparent there.
    this.rough.fill('#fff')
    this.bump.fill('#000')
  }

  poly(points: Dot[], kind: BloodKind): void {
    this.mark(kind, (pen, paint) => pen.polygon(paint, ...points))
    // A dry mark over a pool must also take away the wet layer, which is laid above the colour and
    // would hide it.
    if (!kind.startsWith('pool')) cutOut(this.fresh, () => this.fresh.polygon('#000', ...points))
  }

  line(points: Dot[], width: number, kind: BloodKind): void {
    this.mark(kind, (pen, paint) => pen.line(paint, width, ...points))
  }

  /**
   * Roughness and relief keep the mark, but it no longer shows, since the colour and wet layers
   * decide which texels are seen.
   */
  erase(points: Dot[], width: number): void {
    for (const pen of [this.colour, this.fresh]) cutOut(pen, () => pen.line('#000', width, ...points))
  }

  blob(
    [x, y]: Dot,
    r: number,
    kind: BloodKind,
    { n = 14, jag = 0.25, spikes = 0, sx = 1, sy = 1, rot = 0 } = {},
  ): void {
    const { R } = this
    // Points on a circle, each with its own radius: jag 0.25 gives 0.875 to 1.125 of r, and a
    // spike multiplies that by 1.3 to 1.7.
    const ring = times(n, k => {
      const [a, b] = polar(
        0,
        0,
        r * (1 - jag / 2 + jag * R()) * (R() < spikes ? 1.3 + 0.4 * R() : 1),
        (TAU * k) / n,
      )
      // Going a * sx along rot and then b * sy at right angles to it stretches the ring first and
      // turns it afterwards.
      return polar(...polar(x, y, a * sx, rot), b * sy, rot + QUARTER)
    })
    this.poly(ring, kind)
  }

  /** One that flew along `angle`: it has a tail and, when fast, a satellite. */
  drop(at: Dot, r: number, angle: number, stretch: number, kind: BloodKind): void {
    // With r 2 and stretch 1.5 the tail ends 9.6 from the centre, and the satellite sits at 12.4
    // with a radius of 0.8.
    const tip = r * (1.2 + 2.4 * stretch)
    this.blob(at, r, kind, { n: 10, jag: 0.15, sx: stretch, rot: angle })
    this.poly(
      [
        polar(...at, 0.6 * r, angle + QUARTER),
        polar(...at, tip, angle),
        polar(...at, 0.6 * r, angle - QUARTER),
      ],
      kind,
    )
    if (stretch > 1.3) this.blob(polar(...at, tip + 1.4 * r, angle), 0.4 * r, kind, { n: 6 })
  }

  /** Lobes that wander round `start`: a dried edge, the wet body, and its deepest places. */
  pool(start: Dot, count: number, r: number, step: number, wide: number): void {
    const { R } = this
    let [dx, dy] = [0, 0]
    // The lobes are fixed before anything is painted, because the passes below go over the same
    // shapes. The first lies on start itself, as the offset changes after it is read. Keeping only
    // 0.6 of the old offset holds the walk within 2.5 steps of start.
    const lobes = times(count, () => {
      const [angle, long, radius] = [TAU * R(), R() < 0.3, r * (0.5 + 0.8 * R())]
      const lobe = { x: start[0] + dx, y: start[1] + dy, radius, sx: long ? 1.8 + R() : 1, rot: TAU * R() }
      dx = 0.6 * dx + step * wide * Math.cos(angle)
      dy = 0.6 * dy + step * Math.sin(angle)
      return lobe
    })
    // All the edges come before all the bodies. Done lobe by lobe, a later edge would cross an
    // earlier body and, not being a pool kind, cut a hole in its wet layer.
    for (const { x, y, radius, ...shape } of lobes)
      this.blob([x, y], radius + 0.14 * r, 'edge', { n: 26, jag: 0.16, ...shape })
    for (const { x, y, radius, ...shape } of lobes)
      this.blob([x, y], radius, 'pool2', { n: 26, jag: 0.12, ...shape })
    // Small lobes get no deep place. Those that pass are over 0.55 r, so at least 0.33 r is left
    // after the subtraction.
    for (const { x, y, radius, ...shape } of lobes.filter(({ radius }) => radius > 0.55 * r))
      this.blob([x + 3 * (R() - 0.5), y + 3 * (R() - 0.5)], radius - 0.22 * r, 'pool', {
        n: 22,
        jag: 0.12,
        ...shape,
      })
  }

  spray(
    from: Dot,
    angle: number,
    spread: number,
    count: number,
    near: number,
    far: number,
    big: number,
    small = 0.8,
  ): void {
    const { R } = this
    for (let k = 0; k < count; k++) {
      // A power below 1 pushes the marks outwards: 0.5 becomes 0.62.
      const out = R() ** 0.7
      const heading = angle + (R() - 0.5) * spread * (1 + 0.3 * out)
      // The size falls from big towards small with distance. At the far end it nears the default
      // 0.8, and whatever is under 0.9 becomes a four-cornered speck.
      const [at, size] = [
        polar(...from, near + (far - near) * out, heading),
        small + (big - small) * (1 - out) * R(),
      ]
      if (size < 0.9) this.blob(at, 0.8, 'mist', { n: 4 })
      else this.drop(at, size, heading, 1 + 2.4 * out, R() < 0.3 ? 'mist' : 'drop')
    }
  }

  /** Once, when all is drawn. */
  textures(): Record<'map' | 'wet' | 'rough' | 'bump', Texture> {
    const grain = fbmSpec(this.seed % 997, 8, 3)
    const { ctx } = this.bump
    // The canvas is drawn onto itself texel for texel, so the scale must go first. The blur turns
    // the steps of the relief into slopes; a second call would blur it again.
    ctx.resetTransform()
    ctx.filter = `blur(${1.5 * this.scale}px)`
    ctx.drawImage(ctx.canvas, 0, 0)
    const [rough, bump] = [this.rough, this.bump].map(pen =>
      canvasTexture(pen.ctx.canvas, { filter: 'smooth', data: true }),
    )
    return {
      map: grained(`${this.key}:couleur`, this.colour, grain),
      wet: grained(`${this.key}:mouillé`, this.fresh, grain),
      rough,
      bump,
    }
  }

  private mark(kind: BloodKind, draw: (pen: Pen, paint: string) => void): void {
    const [colour, roughness, relief] = BLOOD_KINDS[kind]
    draw(this.colour, colour)
    draw(this.rough, grey(roughness))
    draw(this.bump, grey(relief))
    if (kind.startsWith('pool')) draw(this.fresh, colour)
  }
}

/**
 * This mode removes as much as the new paint covers, so only its alpha counts and its colour is of
 * no matter.
 */
function cutOut({ ctx }: Pen, draw: () => void): void {
  ctx.globalCompositeOperation = 'destination-out'
  draw()
  ctx.globalCompositeOperation = 'source-over'
}

/** Mottles a layer, and makes its edges hard. */
function grained(key: string, { ctx }: Pen, spec: FbmSpec): Texture {
  const texture = canvasTexture(ctx.canvas, { filter: 'pixels', name: key })
  // A picture restored under this key needs no noise, so the work ends here.
  if (restorePicture(key, ctx)) return texture
  // The strokes are copied now, because the finished picture goes onto the same canvas.
  const drawn = readPixels(ctx.canvas)
  const { width, height } = drawn
  const noise = fbm(...spec)
  const texel = (x: number, y: number) => {
    const [r, g, b, alpha] = drawn.data.subarray(4 * (y * width + x), 4 * (y * width + x + 1))
    // Noise of 0.5 leaves red as it was, while 0 and 1 make it 0.85 and 1.15 times as bright.
    // Alpha becomes 255 above 110 and 0 otherwise, which removes the soft rims of the strokes.
    const k = alpha ? 0.85 + 0.3 * noise(x / width, y / height) : 0
    return [r * k, 0.95 * g * k, 0.9 * b * k, alpha > 110 ? 255 : 0]
  }
  const reference = () => {
    const image = ctx.createImageData(width, height)
    // Empty texels can be skipped, as new image data starts out transparent black.
    for (let i = 0; i < width * height; i++)
      if (drawn.data[4 * i + 3]) image.data.set(texel(i % width, Math.floor(i / width)), 4 * i)
    return image
  }
  const sample = (points: readonly Dot[]) => Uint8ClampedArray.from(points.flatMap(point => texel(...point)))
  const job = () => ({ mode: 'grain', f: [spec], e: [painterInputTexture(drawn)] })
  // When the job isn't taken, the processor paints the picture at once and keeps it for the next
  // time.
  if (!queuePainterJob(key, ctx.canvas, texture, width, height, job, reference, sample)) {
    const image = reference()
    ctx.putImageData(image, 0, 0)
    keepPicture(key, image)
  }
  return texture
}

// The same sum as texel, in values from 0 to 255. Its factors and the limit of 110 must change
// together with those above, for the reference and the samples come from there.
registerPainterMode(
  'grain',
  /* glsl */ `
vec4 peindre_grain(int x, int y, float u, float v) {
  vec4 drawn = lire(uE0, x, y);
  return vec4(drawn.rgb * vec3(1.0, 0.95, 0.9) * (0.85 + 0.3 * fbm(0, u, v)), drawn.a > 110.0 ? 255.0 : 0.0);
}`,
)
