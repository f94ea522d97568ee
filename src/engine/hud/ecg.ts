// The heart's trace on the condition panel: a dot of light that runs across a small screen.

export const ECG_STYLE = { speed: 32, bg: '#040806', grid: '#0d1d12' }
/** Columns that are wiped ahead of the dot. */
const GAP = 4
const GRID = 5

/** Centre and width in seconds, height: the five bumps of a heartbeat. */
const BUMPS = [
  [0.04, 0.022, 0.13],
  [0.1, 0.008, -0.14],
  [0.115, 0.011, 1],
  [0.135, 0.01, -0.32],
  [0.3, 0.045, 0.22],
] as const

/** `t` seconds after the beat. */
export function ecgWave(t: number): number {
  let height = 0
  for (const [c, w, a] of BUMPS) height += a * Math.exp(-(((t - c) / w) ** 2))
  return height
}

export interface Pulse {
  bpm: number
  colour: string
  /** No heart beats. */
  flat?: boolean
  /** Unevenness of the beats. */
  jitter?: number
}

export class EcgTrace {
  readonly ctx: CanvasRenderingContext2D | null
  /** The column that was written last, and the height there. */
  x = 0
  y: number | null = null
  private columns = 0
  private sinceBeat = 0.6
  private period = 0.9

  constructor(readonly canvas: HTMLCanvasElement | null) {
    this.ctx = canvas?.getContext('2d') ?? null
    if (canvas && this.ctx) for (let x = 0; x < canvas.width; x++) this.wipe(x)
  }

  /** True when a beat started. */
  step(step: number, { bpm, colour, flat = false, jitter = 0.04 }: Pulse): boolean {
    const { canvas, ctx } = this
    if (!canvas || !ctx) return false
    const { width, height } = canvas
    let beat = false
    this.columns += step * ECG_STYLE.speed
    for (; this.columns >= 1; this.columns--) {
      this.sinceBeat += 1 / ECG_STYLE.speed
      if (!flat && this.sinceBeat >= this.period) {
        beat = true
        this.sinceBeat -= this.period
        this.period = (60 / bpm) * (1 + jitter * (2 * Math.random() - 1))
      }
      const wave = flat ? 0 : ecgWave(this.sinceBeat)
      const y = Math.round(0.7 * height - wave * 0.6 * height)
      this.x = (this.x + 1) % width
      for (let i = 0; i < GAP; i++) this.wipe((this.x + i) % width)
      const from = this.y ?? y
      ctx.fillStyle = colour
      ctx.fillRect(this.x, Math.min(from, y), 1, Math.abs(from - y) + 1)
      this.y = y
    }
    return beat
  }

  private wipe(x: number): void {
    const { height } = this.canvas!
    const ctx = this.ctx!
    const line = x % GRID === 0
    ctx.fillStyle = line ? ECG_STYLE.grid : ECG_STYLE.bg
    ctx.fillRect(x, 0, 1, height)
    if (line) return
    ctx.fillStyle = ECG_STYLE.grid
    for (let y = 2; y < height; y += GRID) ctx.fillRect(x, y, 1, 1)
  }
}
