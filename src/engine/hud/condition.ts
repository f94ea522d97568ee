// How Dada is, as the player sees it: the condition panel, the red at the edges, the struggle, the word of death.
// Pages that lack an element simply don't show it.
import { saturate } from '../../shared/maths'
import type { Life } from '../types'
import { EcgTrace } from './ecg'
import { byId, onClick, ouiNon } from './panels'

/** Share of the health above which each holds. */
export const CONDITION_LEVELS = [
  { above: 0.66, key: 'fine', fr: 'Bien' },
  { above: 0.33, key: 'caution', fr: 'Attention' },
  { above: -Infinity, key: 'danger', fr: 'Danger' },
] as const
export const DEAD_LEVEL = { key: 'dead', fr: 'Mort' } as const

/**
 * Keyed by the level's key, plus 'caution low' for the lower part of caution, which only the panel
 * tells apart.
 */
export const CONDITION_COLORS: Record<string, string> = {
  fine: '#58d05c',
  caution: '#e8c33a',
  'caution low': '#e8892a',
  danger: '#e8392e',
  dead: '#8a2a24',
}
const LOW = 0.5

/** Beats a minute. */
export const HEART_RATES = { fine: 68, caution: 92, danger: 128, held: 22 }
/** How unevenly a heart beats. */
const JITTER = { danger: 0.16, else: 0.04 }
/** Seconds from his last breath to the word. */
const WORD_OF_DEATH = 1.4

/** What the panel shows of a life. */
export type Patient = Pick<Life, 'hp' | 'max' | 'dead' | 'level' | 'need' | 'infest'> & {
  taps: number
  beatK: number
  flashK: number
  deathT: number
}

const IDS = [
  'cond',
  'cond-label',
  'cond-fill',
  'cond-hp',
  'god',
  'vignette',
  'struggle',
  'struggle-taps',
  'dead',
] as const

/**
 * Call draw() with the current life to bring the page up to date; beat() runs the heart's trace
 * and takes its colour from what draw() last showed.
 */
export class ConditionPanel {
  readonly el = Object.fromEntries(IDS.map(id => [id, byId(id)])) as Record<
    (typeof IDS)[number],
    HTMLElement | null
  >
  readonly ecg = new EcgTrace(byId('ecg') as HTMLCanvasElement | null)
  /** The page is touched only where this changes. */
  readonly shown = { key: '', hp: -1, vig: -1, taps: -1 }

  constructor(life: Pick<Life, 'heal' | 'restart' | 'invincible' | 'setInvincible'>) {
    onClick('heal', () => life.heal())
    onClick('god', () => life.setInvincible(!life.invincible))
    onClick('restart', () => life.restart())
  }

  /** True when the heart beats. */
  beat(step: number, { level, dead, infest }: Patient): boolean {
    const { key } = level
    // The dead have no rate of their own, so that of 'fine' fills in while `flat` is set. Being
    // held adds to any rate: in danger 128 + 22 = 150.
    return this.ecg.step(step, {
      bpm: HEART_RATES[key === 'dead' ? 'fine' : key] + (infest.held ? HEART_RATES.held : 0),
      colour: CONDITION_COLORS[this.shown.key] ?? CONDITION_COLORS.fine,
      flat: dead,
      jitter: key === 'danger' ? JITTER.danger : JITTER.else,
    })
  }

  showInvincible(on: boolean): void {
    this.write('god', `Invincible : ${ouiNon(on)}`)
  }

  draw(life: Patient): void {
    const { el, shown } = this
    const { hp, max, dead, level, deathT } = life
    const held = life.infest.held && !dead

    // At 45 of 100 the level is caution and the share is under LOW. The key with its space then
    // gives the element two classes, `st-caution` and `low`.
    const key = level.key === 'caution' && hp / max <= LOW ? 'caution low' : level.key
    if (key !== shown.key) {
      shown.key = key
      if (el.cond) {
        el.cond.className = `cond st-${key}`
        el.cond.style.setProperty('--cond', CONDITION_COLORS[key])
      }
      this.write('cond-label', level.fr)
    }
    // Rounded up, so that 0.4 still reads as 1 and a living man is not shown with 0. The bar is
    // redrawn only when this number changes, but with the exact share.
    const whole = Math.ceil(hp)
    if (whole !== shown.hp) {
      shown.hp = whole
      this.write('cond-hp', String(whole))
      if (el['cond-fill']) el['cond-fill'].style.width = `${(100 * hp) / max}%`
    }

    const red = redAtTheEdges(life, held)
    // The -1 that `shown` starts with lies outside the range, so the first draw() always writes.
    // After that, changes too small to see don't touch the page.
    if (Math.abs(red - shown.vig) > 0.01) {
      shown.vig = red
      if (el.vignette) el.vignette.style.opacity = red.toFixed(2)
    }
    const taps = held ? saturate(life.taps / life.need) : 0
    if (Math.abs(taps - shown.taps) > 0.005) {
      shown.taps = taps
      if (el['struggle-taps']) el['struggle-taps'].style.width = `${100 * taps}%`
    }
    // `hidden` equal to `held` means that the element is in the wrong state; otherwise it is left
    // alone.
    if (el.struggle && el.struggle.hidden === held) el.struggle.hidden = !held
    el.dead?.classList.toggle('on', dead && deathT > WORD_OF_DEATH)
  }

  private write(id: (typeof IDS)[number], text: string): void {
    const element = this.el[id]
    if (element) element.textContent = text
  }
}

/**
 * Opacity from 0 to 1. The parts add up: held and in danger at the height of a beat gives 0.7 +
 * 0.32 = 1.02, cut to 1. Death overrides them all with a steady 0.55.
 */
function redAtTheEdges({ dead, level, beatK, flashK }: Patient, held: boolean): number {
  if (dead) return 0.55
  let red = 0.7 * flashK
  if (held) red += 0.3 + 0.4 * beatK
  if (level.key === 'danger') red += 0.12 + 0.2 * beatK
  return Math.min(1, red)
}
