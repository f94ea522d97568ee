// One footstep as a buffer of samples: its ground's recipe, shaped by the gait and by the room. And the creak
// that sometimes follows on boards.
import type { Generator } from '../../shared/random'
import { FOOTSTEP_RECIPES, type Surface } from './pas-recettes'
import { type SynthKit, synthKit, type Tampon } from './synthese'

/** Strength, and seconds from heel to toe. */
const GAITS = {
  course: { k: 0.85, gap: [0.03, 0.05] },
  marche: { k: 0.78, gap: [0.085, 0.125] },
  accroupi: { k: 0.4, gap: [0.11, 0.15] },
} as const

/**
 * Applied after kit.norm has evened out the recipes, so how loud a recipe mixes its parts matters
 * only within that recipe. The balance between grounds is set here.
 */
const SURFACE_LEVELS: Readonly<Record<Surface, number>> = {
  herbe: 0.32,
  boue: 0.6,
  bois: 0.68,
  carrelage: 0.7,
  pierre: 0.85,
  tapis: 0.55,
  terre: 0.7,
  gravier: 0.42,
  sable: 0.35,
  flaque: 0.42,
  metal: 0.5,
  neige: 0.22,
}
/**
 * Seconds, for grounds that ring or splash on longer than USUAL_DURATION.
 */
const SURFACE_DURATIONS: Readonly<Partial<Record<Surface, number>>> = {
  boue: 0.62,
  bois: 0.5,
  metal: 0.6,
  flaque: 0.5,
  carrelage: 0.36,
  pierre: 0.38,
}
const USUAL_DURATION = 0.34
/**
 * Delays of the four reflections as multiples of the first, spaced unevenly.
 */
const REFLECTION_RATIOS = [1, 1.62, 2.31, 3.17]

export type Allure = keyof typeof GAITS

/** What lies under a foot. Amounts from 0 to 1. */
export interface FootstepSurface {
  sol: Surface
  creux?: number
  marbre?: boolean
  /** Clean, hard stone. */
  net?: boolean
  /** Under a carpet. */
  dessous?: 'bois'
  /** The room's reverberation; absent outdoors. */
  salle?: number
  mouille?: number
}

/**
 * The gait is a plain string: an unknown or absent one counts as a walk.
 */
export interface FootstepSettings extends Omit<FootstepSurface, 'sol'> {
  rand?: Generator
  allure?: string
  force?: number
  /** −1 left, 1 right. */
  pied?: number
}

/**
 * Asks for an own key, so that inherited names such as 'constructor' do not pass for grounds.
 */
export function isSurface(name: string | undefined): name is Surface {
  return name !== undefined && Object.hasOwn(FOOTSTEP_RECIPES, name)
}

export function synthFootstep(sr: number, name: string, settings: FootstepSettings = {}): Tampon {
  const {
    rand = Math.random,
    force = 1,
    pied = 0,
    mouille = 0,
    creux = 0,
    marbre,
    net,
    dessous,
    salle,
  } = settings
  const surface = isSurface(name) ? name : 'terre'
  const allure = Object.hasOwn(GAITS, settings.allure ?? '') ? (settings.allure as Allure) : 'marche'
  const kit = synthKit(sr, SURFACE_DURATIONS[surface] ?? USUAL_DURATION, rand)
  const { out } = kit
  const k = GAITS[allure].k * force
  // The right foot sounds 3% higher and the left 3% lower, with a random 8% either way on top.
  // Foot 0 shifts nothing.
  const p = (1 + 0.03 * Math.sign(pied)) * kit.rnd(0.92, 1.08) * (allure === 'accroupi' ? 0.94 : 1)
  const gap = kit.rnd(GAITS[allure].gap[0], GAITS[allure].gap[1])
  FOOTSTEP_RECIPES[surface](kit, {
    p,
    k,
    gap,
    run: allure === 'course',
    wet: mouille,
    creux,
    marbre,
    net,
    dessous,
  })
  // Before the crouch filter, so that the echoes are dulled too, and before the levelling, so that
  // they do not make the step louder. A room of 0 still reflects; only an absent one is dry.
  if (salle !== undefined) earlyReflections(kit, salle)
  if (allure === 'accroupi') kit.filtre(out, 'lp', 1800, 0.6)

  kit.norm(out)
  // kit.norm has removed the strength of the recipe, so it is put back here: a walk's 0.78 gives a
  // factor of about 0.73, a crouch's 0.4 about 0.32.
  const level = SURFACE_LEVELS[surface] * k ** 1.25 * kit.rnd(0.85, 1.12)
  const fade = Math.round(0.002 * sr)
  // Fades over the last 2 ms. The last sample is multiplied by 0, so the step ends without a
  // click.
  for (let i = 0; i < out.length; i++) out[i] *= level * Math.min(1, (out.length - 1 - i) / fade)
  return out
}

/** Wood that sticks and slips, faster and faster, heard through the board's three resonances. */
export function synthWoodCreak(
  sr: number,
  { rand = Math.random, len, amp = 0.16 }: { rand?: Generator; len?: number; amp?: number } = {},
): Tampon {
  const length = len ?? 0.25 + 0.25 * rand()
  const kit = synthKit(sr, length + 0.08, rand)
  const slips = stickSlip(kit, length)
  const low = kit.norm(kit.mode(slips, kit.rnd(520, 760), 0.025, length + 0.05))
  const middle = kit.norm(kit.mode(slips, kit.rnd(1300, 1900), 0.018, length + 0.05))
  // Filtered as a copy, because kit.filtre works on the buffer it is given.
  const high = kit.norm(kit.filtre(slips.slice(), 'bp', kit.rnd(2500, 3200), 1.5))
  const creak = kit.filtre(
    low.map((x, j) => x + 0.7 * middle[j] + 0.25 * (high[j] ?? 0)),
    'lp',
    4000,
  )
  // The creak swells over a quarter to a half of its length, then fades. Past the end of the slips
  // the base would turn negative and its power NaN; Math.max holds it at 0.
  const rise = Math.round(length * kit.rnd(0.25, 0.5) * sr)
  for (let j = 0; j < creak.length; j++)
    creak[j] *= j < rise ? (j / rise) ** 0.7 : Math.max(0, 1 - (j - rise) / (slips.length - rise)) ** 1.5
  kit.mix(creak, 0, amp)
  return kit.out
}

function earlyReflections(kit: SynthKit, salle: number): void {
  const { out, sr } = kit
  // Read from a copy: otherwise each reflection would be reflected again by the next.
  const dry = out.slice()
  for (const [i, ratio] of REFLECTION_RATIOS.entries()) {
    const n = i + 1
    // A room of 0.4 puts the first reflection at about 10 ms and the fourth at about 33, each off
    // by up to 15%.
    const delay = Math.round((0.004 + 0.016 * salle) * ratio * kit.rnd(0.85, 1.15) * sr)
    const gain = 0.26 * 0.6 ** n * (0.4 + 0.6 * salle)
    let dull = 0
    for (let j = 0; j + delay < out.length; j++) {
      // A running average that takes the edge off the reflected sound.
      dull += (0.35 + 0.1 * n) * (dry[j] - dull)
      out[j + delay] += gain * dull
    }
  }
}

function stickSlip(kit: SynthKit, length: number): Tampon {
  const slips = kit.vide(length)
  const first = kit.rnd(60, 110)
  const growth = kit.rnd(1.3, 2.2)
  let level = 1
  for (let j = 0; j < slips.length; ) {
    // Slips per second: a start of 80 with a growth of 2 reaches 160 at the end, before the random
    // spread.
    const rate = first * growth ** (j / slips.length) * kit.rnd(0.75, 1.3)
    if (kit.R() < 0.08) level = kit.rnd(0.2, 1)
    slips[j] = level * kit.rnd(0.4, 1)
    // A half-strength kick back right after each slip.
    if (j + 1 < slips.length) slips[j + 1] = -0.5 * slips[j]
    // Now and then the wood sticks for three times as long.
    j += Math.round(kit.sr / rate) * (kit.R() < 0.06 ? 3 : 1)
  }
  return slips
}
