// What a boot does to each of the twelve grounds. Nearly all are one impact, heard twice: the heel, then the toe.
import { lerp } from '../../shared/maths'
import { filteredNoise as bruit, type Mode, type SynthKit, type Tampon } from './synthese'

/**
 * What synthFootstep works out anew for each step and hands to the ground's recipe. A recipe takes
 * only the fields that matter to it.
 */
interface Foulee {
  /** Factor on the pitch, and strength. */
  p: number
  k: number
  /** Seconds from heel to toe. */
  gap: number
  run: boolean
  /**
   * From 0, dry, to 1. Some recipes ask only whether it is above 0, others scale with it.
   */
  wet: number
  /**
   * 0 sounds the full board, 1 the hollow one, and values between blend the two.
   */
  creux: number
  marbre?: boolean
  net?: boolean
  /**
   * Only 'bois', under a carpet, changes the sound.
   */
  dessous?: string
}

/** Its start, its weight, and the factor on its pitch. */
type Impact = (t0: number, w: number, m: number) => void

/**
 * Seconds into the buffer at which the heel comes down; the toe follows at TALON plus the gap.
 */
const TALON = 0.004
/** A full board, and one with a hollow under it. */
const BOIS_PLEIN: readonly Mode[] = [
  [175, 0.08, 0.55],
  [340, 0.06, 0.8],
  [610, 0.045, 0.85],
  [980, 0.032, 0.6],
  [1500, 0.022, 0.35],
]
/**
 * Matched with BOIS_PLEIN row by row when bois blends them, so both need the same number of modes
 * in the same order. Each row is frequency, decay in seconds and weight; the hollow board rings
 * lower and longer.
 */
const BOIS_CREUX: readonly Mode[] = [
  [118, 0.2, 0.7],
  [262, 0.12, 0.8],
  [471, 0.08, 0.85],
  [760, 0.05, 0.6],
  [1180, 0.035, 0.35],
]
const CARRELAGE: readonly Mode[] = [
  [2600, 0.012, 1],
  [3700, 0.01, 0.85],
  [5300, 0.008, 0.7],
  [7400, 0.006, 0.5],
  [9600, 0.005, 0.35],
]
const PIERRE: readonly Mode[] = [
  [650, 0.03, 1],
  [1350, 0.022, 0.8],
  [2300, 0.015, 0.55],
]
/**
 * Used without accorder, so these boards follow the step's pitch but keep their ratios to each
 * other.
 */
const SOUS_TAPIS: readonly Mode[] = [
  [160, 0.12, 1],
  [330, 0.08, 0.6],
  [560, 0.05, 0.3],
]
const METAL: readonly Mode[] = [
  [380, 0.12, 0.45],
  [1010, 0.14, 1],
  [1730, 0.11, 0.8],
  [2590, 0.09, 0.6],
  [3710, 0.07, 0.45],
  [5200, 0.05, 0.3],
]

export const FOOTSTEP_RECIPES = {
  herbe,
  boue,
  bois,
  carrelage,
  pierre,
  tapis,
  terre,
  gravier,
  sable,
  flaque,
  metal,
  neige,
}

export type Surface = keyof typeof FOOTSTEP_RECIPES

/**
 * Each impact is a dull thud, a rustle and a sprinkle of blades. Wet grass rustles lower, around
 * 3300 instead of 4600, and has fewer blades.
 */
function herbe(kit: SynthKit, { p, k, gap, run, wet }: Foulee): void {
  talonEtPointe(kit, gap, [0.45, 0.65], (t0, w) => {
    kit.mix(bruit(kit, 0.1, 'lp', 160, 0.7, 0.006, 0.08), t0, 0.14 * w)
    const froissement = kit.filtre(kit.bruit(0.32), 'hp', 2200 * p, 0.7)
    // The result is not taken up: the call relies on kit.filtre changing the buffer it is given.
    kit.filtre(froissement, 'bp', (wet > 0 ? 3300 : 4600) * p, 0.6)
    hacher(froissement, 64, () => kit.rnd(0.45, 1))
    kit.mix(kit.env(froissement, 0.016, run ? 0.17 : 0.24), t0, 0.5 * w)
    // A draw of 20 in a dry run, with strength 0.85, gives 20 × 1.3 × 0.94, so 24 blades; in the
    // wet it gives 11. Here any wetness above 0 counts in full.
    const brins = Math.round(kit.rnd(14, 26) * (run ? 1.3 : 1) * (wet ? 0.45 : 1) * (0.6 + 0.4 * k))
    kit.grains(t0 + 0.002, 0.2, brins, 2600 * p, 6800 * p, 0.0012, 0.004, 0.32 * w, 1.6)
  })
  if (wet) kit.bulle(0.05, kit.rnd(180, 300) * p, 0.02, 0.12, 1.6)
}

/** One squelch, and the suck of the boot that comes out. */
function boue(kit: SynthKit, { p, k, run, wet }: Foulee): void {
  // Mud is never quite dry: 0.35 is the least. The extra splash below comes only above 0.4.
  const eau = Math.max(wet, 0.35)
  kit.mix(kit.filtre(bruit(kit, 0.18, 'lp', 220 * p, 0.8, 0.012, 0.15), 'lp', 300 * p), 0.004, 0.5)
  kit.mix(kit.mode(bruit(kit, 0.03, 'lp', 200, 0.7, 0.004, 0.02), 62 * p, 0.12, 0.2), 0.006, 0.35)
  kit.mix(bruit(kit, 0.1, 'bp', 900 * p, 2.5, 0.004, 0.09, 320 * p), 0.008, 0.7)
  kit.mix(bruit(kit, 0.08, 'bp', 1100 * p, 1.4, 0.003, 0.07), 0.01, 0.35)
  if (eau > 0.4) kit.mix(bruit(kit, 0.09, 'bp', 2400 * p, 0.9, 0.002, 0.07), 0.006, 0.3 * eau)

  // The suck begins well after the tread. In a walk it can last until 0.3 + 0.16 + 0.05 = 0.51 s,
  // which is why mud needs a longer buffer than most grounds.
  const debut = run ? kit.rnd(0.13, 0.18) : kit.rnd(0.21, 0.3)
  const duree = run ? kit.rnd(0.08, 0.11) : kit.rnd(0.11, 0.16)
  const succion = kit.filtre(kit.bruit(duree + 0.05), 'bp', 260 * p, 6 + 3 * eau, 1300 * p)
  const montee = Math.round(0.85 * duree * kit.sr)
  const g = kit.chute(0.035)
  // Swells to full strength over the first 85% of duree, then falls by the factor g with each
  // sample, as when the boot comes loose.
  for (let j = 0; j < succion.length; j++) succion[j] *= j < montee ? (j / montee) ** 1.5 : g ** (j - montee)
  kit.mix(succion, debut, 0.42 * (0.7 + 0.3 * k))
  // Wetness adds up to two bubbles to the two to four drawn. They start at 80% of the suck, about
  // where it is strongest.
  for (let n = Math.round(kit.rnd(2, 4) + 2 * eau); n > 0; n--) {
    const at = debut + 0.8 * duree + kit.rnd(0, 0.05)
    kit.bulle(
      at,
      kit.rnd(220, 520 + 500 * eau) * p,
      kit.rnd(0.012, 0.025),
      kit.rnd(0.18, 0.35),
      kit.rnd(1.6, 2.4),
    )
  }
}

function bois(kit: SynthKit, { p, gap, creux }: Foulee): void {
  // Halfway hollow, at 0.5, the first mode lies at 146.5 Hz, between 175 and 118, and its decay is
  // 0.14 s.
  const planche = BOIS_PLEIN.map(([f, decay, weight], i): Mode => {
    const [f2, decay2, weight2] = BOIS_CREUX[i]
    return [lerp(f, f2, creux), lerp(decay, decay2, creux), lerp(weight, weight2, creux)]
  })
  // The last of the three numbers is the toe's pitch: here 6% above the heel's.
  talonEtPointe(kit, gap, [0.45, 0.6, 1.06], (t0, w, m) => {
    const coup = kit.filtre(kit.choc(0.003), 'lp', 3000)
    // accorder is called inside the impact, so heel and toe each get their own slight detuning.
    kit.mix(kit.modes(coup, accorder(kit, planche, p * m, 0.03), 0.35), t0, 0.85 * w)
    const toc = kit.filtre(kit.choc(0.002), 'bp', 800, 1)
    kit.mix(kit.mode(toc, lerp(820, 690, creux) * p * m, 0.03, 0.06), t0, 0.55 * w)
    kit.mix(kit.filtre(kit.choc(0.0015), 'hp', 1800), t0, 0.35 * w)
  })
}

function carrelage(kit: SynthKit, { p, gap, run, marbre }: Foulee): void {
  // Marble rings a tenth lower and dies away sooner: the first mode goes from 2600 Hz and 0.012 s
  // to 2340 Hz and 0.009 s.
  const dalle = marbre
    ? CARRELAGE.map(([f, decay, weight]): Mode => [0.9 * f, 0.75 * decay, weight])
    : CARRELAGE
  talonEtPointe(kit, gap, [0.4, 0.6, 1.1], (t0, w, m) => {
    const coup = kit.filtre(kit.choc(0.0012), 'hp', 900)
    kit.mix(kit.modes(coup, accorder(kit, dalle, p * m, 0.1), 0.05), t0, 0.85 * w)
    kit.mix(kit.filtre(kit.choc(0.0009), 'hp', 2000), t0, 0.9 * w)
    kit.mix(
      bruit(kit, 0.03, 'lp', (marbre ? 150 : 180) * p * m, 0.6, 0.0008, 0.018),
      t0,
      (marbre ? 0.2 : 0.16) * w,
    )
    kit.mix(bruit(kit, 0.025, 'bp', 1100 * p * m, 0.5, 0.0006, 0.012), t0, 0.12 * w)
  })
  // A scuff that belongs to the whole step and not to heel or toe, so it is mixed in once.
  if (run) kit.mix(bruit(kit, 0.05, 'hp', 3500, 0.7, 0.003, 0.035), 0.01, 0.12)
}

function pierre(kit: SynthKit, { p, gap, net }: Foulee): void {
  talonEtPointe(kit, gap, [0.4, 0.6, 1.08], (t0, w, m) => {
    const coup = kit.filtre(kit.choc(0.002), 'lp', 4000)
    kit.mix(kit.modes(coup, accorder(kit, PIERRE, p * m, 0.05), 0.06), t0, 0.75 * w)
    kit.mix(bruit(kit, 0.05, 'lp', 160 * p * m, 0.7, 0.001, 0.035), t0, 0.22 * w)
    // Clean stone gains a sharp click, and below it loses part of its scrape and half of its grit.
    if (net) kit.mix(kit.filtre(kit.choc(0.001), 'hp', 2200), t0, 0.45 * w)
    kit.mix(bruit(kit, 0.07, 'bp', 2600 * p * m, 1.2, 0.003, 0.05), t0 + 0.004, (net ? 0.16 : 0.26) * w)
    kit.grains(
      t0 + 0.002,
      0.06,
      Math.round(kit.rnd(8, 18) * (net ? 0.5 : 1)),
      3500,
      8000,
      0.0004,
      0.0012,
      0.22 * w,
      1.2,
    )
  })
}

function tapis(kit: SynthKit, { p, gap, dessous }: Foulee): void {
  talonEtPointe(kit, gap, [0.45, 0.6], (t0, w) => {
    kit.mix(bruit(kit, 0.16, 'lp', 340 * p, 0.7, 0.008, 0.12), t0, 0.85 * w)
    kit.mix(kit.mode(bruit(kit, 0.03, 'lp', 200, 0.7, 0.006, 0.02), 82 * p, 0.08, 0.14), t0, 0.35 * w)
    kit.mix(bruit(kit, 0.14, 'bp', 1800 * p, 0.6, 0.02, 0.12), t0, 0.14 * w)
    // Leaves only this impact; the toe still gets its turn.
    if (dessous !== 'bois') return
    const planche = SOUS_TAPIS.map(([f, decay, weight]): Mode => [f * p, decay, weight])
    kit.mix(kit.modes(kit.filtre(kit.choc(0.004), 'lp', 1200), planche, 0.25), t0, 0.4 * w)
  })
}

function terre(kit: SynthKit, { p, gap, wet }: Foulee): void {
  talonEtPointe(kit, gap, [0.45, 0.6], (t0, w) => {
    kit.mix(bruit(kit, 0.12, 'lp', 320 * p, 0.7, 0.004, 0.09), t0, 0.6 * w)
    kit.mix(kit.mode(bruit(kit, 0.02, 'lp', 300, 0.7, 0.003, 0.015), 88 * p, 0.07, 0.12), t0, 0.3 * w)
    kit.mix(bruit(kit, 0.1, 'bp', 1400 * p, 0.9, 0.006, 0.07), t0 + 0.003, 0.4 * w)
    kit.grains(
      t0 + 0.002,
      0.06,
      Math.round(kit.rnd(5, 12) * (1 - 0.5 * wet)),
      1200 * p,
      3000 * p,
      0.0015,
      0.004,
      0.4 * w,
    )
  })
  // Comes after the toe, since its time is counted from the gap. Its strength grows with the
  // wetness.
  if (wet > 0.2) kit.bulle(gap + kit.rnd(0.06, 0.12), kit.rnd(160, 300) * p, 0.02, 0.18 * wet, 2)
}

function gravier(kit: SynthKit, { p, k, gap, run }: Foulee): void {
  talonEtPointe(kit, gap, [0.5, 0.7], (t0, w) => {
    kit.mix(bruit(kit, 0.08, 'lp', 250 * p, 0.7, 0.003, 0.06), t0, 0.35 * w)
    const crissement = kit.filtre(kit.bruit(0.2), 'bp', 2200 * p, 0.7)
    // Squaring the draw favours low levels: half of them fall below 0.25, so a few loud crackles
    // stand out from a quiet crunch.
    hacher(crissement, 16, () => kit.R() ** 2)
    kit.mix(kit.env(crissement, 0.003, 0.14), t0, 0.3 * w)
    // The impact's weight scales the number of stones as well as their strength: a draw of 115 in
    // a walk gives 102 under the heel, and 61 under a toe that weighs 0.6.
    const cailloux = Math.round(kit.rnd(90, 140) * (run ? 1.35 : 1) * (0.5 + 0.5 * k) * w)
    kit.grains(t0 + 0.001, 0.16, cailloux, 1300 * p, 5600 * p, 0.0005, 0.0016, 0.7 * w, 1.4)
  })
}

function sable(kit: SynthKit, { p, gap }: Foulee): void {
  talonEtPointe(kit, gap, [0.5, 0.65], (t0, w) => {
    kit.mix(bruit(kit, 0.12, 'lp', 180 * p, 0.7, 0.01, 0.1), t0, 0.4 * w)
    kit.mix(kit.filtre(bruit(kit, 0.24, 'bp', 2200 * p, 0.8, 0.025, 0.16), 'lp', 5000), t0, 0.7 * w)
    kit.grains(t0 + 0.005, 0.15, Math.round(kit.rnd(60, 100)), 4000, 9000, 0.0002, 0.0005, 0.18 * w, 1)
  })
}

function flaque(kit: SynthKit, { p, gap }: Foulee): void {
  talonEtPointe(kit, 1.2 * gap, [0.4, 0.55], (t0, w) => {
    kit.mix(bruit(kit, 0.07, 'lp', 600 * p, 0.7, 0.002, 0.05), t0, 0.4 * w)
    kit.mix(bruit(kit, 0.16, 'bp', 1800 * p, 0.8, 0.002, 0.12), t0, 0.7 * w)
    kit.mix(bruit(kit, 0.1, 'hp', 5000, 0.7, 0.003, 0.08), t0 + 0.004, 0.2 * w)
    for (let n = Math.round(kit.rnd(4, 7) * w); n > 0; n--) {
      const at = t0 + kit.rnd(0.005, 0.12)
      // Spreads the pitches evenly by ratio, not by hertz: a draw of 0.5 gives about 1350 before
      // the factor p, not 1650.
      kit.bulle(
        at,
        700 * p * (2600 / 700) ** kit.R(),
        kit.rnd(0.005, 0.014),
        kit.rnd(0.18, 0.4) * w,
        kit.rnd(1.3, 1.9),
      )
    }
  })
  // Late drops, up to 0.38 s after the start; the usual 0.34 s would cut them off.
  for (let gouttes = Math.round(kit.rnd(3, 6)); gouttes > 0; gouttes--)
    kit.bulle(kit.rnd(0.14, 0.38), kit.rnd(1500, 4000), kit.rnd(0.004, 0.01), kit.rnd(0.1, 0.2), 1.5)
}

/** A plate that rattles twice after it is struck. */
function metal(kit: SynthKit, { p, gap }: Foulee): void {
  talonEtPointe(kit, gap, [0.4, 0.55, 1.04], (t0, w, m) => {
    const coup = kit.filtre(kit.choc(0.002), 'hp', 300)
    const tole = kit.modes(coup, accorder(kit, METAL, p * m, 0.02), 0.45)
    kit.mix(tole, t0, 0.75 * w)
    // The same rendered plate is mixed in again, so the rattle keeps the pitch of the blow.
    // Another call to accorder would detune it.
    kit.mix(tole, t0 + kit.rnd(0.016, 0.022), 0.22 * w)
    kit.mix(tole, t0 + kit.rnd(0.034, 0.042), 0.1 * w)
    kit.mix(bruit(kit, 0.06, 'lp', 200 * p * m, 0.7, 0.002, 0.05), t0, 0.35 * w)
    kit.mix(bruit(kit, 0.05, 'bp', 2500 * p * m, 1, 0.001, 0.03), t0, 0.3 * w)
  })
}

function neige(kit: SynthKit, { p, gap }: Foulee): void {
  talonEtPointe(kit, gap, [0.45, 0.6], (t0, w) => {
    kit.mix(bruit(kit, 0.1, 'lp', 200 * p, 0.7, 0.008, 0.08), t0, 0.45 * w)
    for (let n = Math.round(kit.rnd(28, 42) * w); n > 0; n--) {
      // The root crowds the crackles towards the end: half of them fall in the last 0.04 of the
      // 0.13 s. The late ones are also louder, by the factor 0.4 + 0.6 × v.
      const v = Math.sqrt(kit.R())
      kit.ping(
        t0 + 0.13 * v,
        kit.rnd(500, 1800) * p,
        kit.rnd(0.003, 0.008),
        kit.R() * 0.6 * w * (0.4 + 0.6 * v),
      )
    }
    kit.mix(
      kit.filtre(bruit(kit, 0.12, 'bp', 820 * p, 4, 0.03, 0.08, 980 * p), 'lp', 3000),
      t0 + 0.02,
      0.12 * w,
    )
  })
}

/** The toe weighs between `least` and `most` of the heel. */
function talonEtPointe(
  kit: SynthKit,
  gap: number,
  [least, most, pitch = 1]: readonly number[],
  impact: Impact,
): void {
  // The heel is the measure for both weight and pitch. Its random draws come before the toe's, so
  // swapping the two calls would change what a given seed sounds like.
  impact(TALON, 1, 1)
  impact(TALON + gap, kit.rnd(least, most), pitch)
}

/** At another pitch, and each mode off by up to `ecart`: no two boards ring alike. */
function accorder(kit: SynthKit, modes: readonly Mode[], pitch: number, ecart: number): Mode[] {
  // Each mode has its own draw. At pitch 1.06 and ecart 0.03, a mode of 175 Hz moves to 185.5 and
  // lands between about 180 and 191. New rows are returned, so the shared tables stay as they are.
  return modes.map(([f, decay, weight]) => [f * pitch * kit.rnd(1 - ecart, 1 + ecart), decay, weight])
}

/** A new level every so many samples. */
function hacher(x: Tampon, every: number, level: () => number): void {
  // Replaced at once, since sample 0 already draws a level. The buffer is changed in place.
  let niveau = 1
  for (let i = 0; i < x.length; i++) {
    if (i % every === 0) niveau = level()
    x[i] *= niveau
  }
}
