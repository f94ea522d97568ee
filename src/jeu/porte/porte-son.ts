// The sound of a door's 3.5 seconds, as one buffer: the latch, a hinge that sticks and slips, the walk through,
// and the room round it all. The same door always sounds the same.
import { clamp, lerp, saturate, TAU } from '../../shared/maths'
import { type Generator, lcg } from '../../shared/random'
import { readOptions } from '../etat/options'
import { type SynthKit, synthKit, type Tampon } from '../son/synthese'
import type { DoorDescription } from '../types'
import { DOOR_DURATION, DOOR_TIMELINE, horloge } from './temps'

const DOOR_SAMPLE_RATE = 22050
/** Seconds that the room rings on. */
const TRAINE = 0.9
/** At full volume of effects: as loud as a door that swings beside him. */
export const DOOR_VOLUME = 0.22

interface Timbre {
  /** Resonances: hertz and Q. */
  res: readonly (readonly [number, number])[]
  /** The hinge's clicks a second, from slowest to fastest. */
  f: readonly [number, number]
  /**
   * Stretches the comb delays and raises their feedback, so a larger value gives a longer and
   * wider echo.
   */
  salle: number
  /**
   * Adds a low resonance at 95 Hz to the creak.
   */
  lourd?: boolean
  /**
   * Raises the latch's tone from 140 to 260 Hz, and adds a blow at the end of the swing.
   */
  fer?: boolean
  /**
   * A rustle takes the creak's place, so `res` and `f` go unread.
   */
  toile?: boolean
}

const DOOR_SOUND_PRESETS = new Map<string, Timbre>([
  [
    'bois',
    {
      res: [
        [470, 9],
        [1040, 14],
        [1830, 18],
        [2900, 22],
      ],
      f: [16, 260],
      salle: 1,
    },
  ],
  [
    'double',
    {
      res: [
        [400, 9],
        [930, 13],
        [1700, 17],
        [2700, 20],
      ],
      f: [14, 230],
      salle: 1.1,
    },
  ],
  [
    'manoir',
    {
      res: [
        [330, 8],
        [780, 12],
        [1450, 16],
        [2450, 18],
      ],
      f: [11, 190],
      salle: 1.3,
      lourd: true,
    },
  ],
  [
    'service',
    {
      res: [
        [520, 10],
        [1150, 15],
        [2000, 18],
        [3300, 24],
      ],
      f: [18, 300],
      salle: 1,
    },
  ],
  [
    'planches',
    {
      res: [
        [540, 6],
        [1250, 9],
        [2200, 11],
      ],
      f: [20, 200],
      salle: 0.8,
    },
  ],
  [
    'cave',
    {
      res: [
        [250, 8],
        [600, 12],
        [1120, 14],
        [1900, 16],
      ],
      f: [10, 150],
      salle: 1.6,
      lourd: true,
    },
  ],
  [
    'grille',
    {
      res: [
        [880, 32],
        [1720, 42],
        [2640, 46],
        [4100, 52],
      ],
      f: [14, 420],
      salle: 0.7,
      fer: true,
    },
  ],
  [
    'blindee',
    {
      res: [
        [170, 10],
        [420, 22],
        [1240, 30],
        [2300, 34],
      ],
      f: [8, 110],
      salle: 1.2,
      fer: true,
      lourd: true,
    },
  ],
  ['tente', { res: [], f: [0, 0], salle: 0.5, toile: true }],
])

/** The hinge's two voices: factor on the rate, amplitude, and where each reads the wander. */
const VOIX = [
  [1, 1, 0],
  [2.3, 0.45, 5],
]
/**
 * Seconds. The combs' delays scale with the room, those of the all-pass filters don't. At size 1
 * the first comb waits 655 samples; unequal lengths keep the echoes from falling together.
 */
const PEIGNES = [0.0297, 0.0371, 0.0411, 0.0437]
const PASSE_TOUT = [0.005, 0.0017]

const SR = DOOR_SAMPLE_RATE
const { pene, ouvre, avance } = DOOR_TIMELINE

type Derive = (seconds: number) => number

export interface DoorSoundPlayer {
  readonly etat: AudioContextState
  /** In step with a picture that started at this time of `horloge`. */
  jouer(debut: number): void
  /** Unless it plays. */
  fermer(): void
}

/**
 * Builds the latch, the hinge or cloth, and the walk as layers, adds the room over their sum, then
 * limits the peak. The layers draw from one generator in turn, so changing their order, or how
 * many numbers one of them draws, changes those after it.
 */
export function synthDoorSound(sorte: string, outside: boolean): Tampon {
  const timbre = DOOR_SOUND_PRESETS.get(sorte) ?? DOOR_SOUND_PRESETS.get('bois')!
  // The seed depends only on the length of the name: 'bois' and 'cave' draw the same numbers, and
  // their timbres tell them apart. A kind without a preset sounds like 'bois'.
  const kit = synthKit(SR, DOOR_DURATION + TRAINE, lcg(2654435769 ^ (sorte.length * 7919)))
  kit.mix(loquet(kit, timbre), 0, 0.5)
  const wander = derive(kit.R)
  if (timbre.toile) kit.mix(froissement(kit, wander), 0, 0.6)
  else kit.mix(grincement(kit, timbre, wander), 0, 0.8)
  kit.mix(marche(kit), 0, 0.12)
  resonner(kit.out, timbre.salle * (outside ? 0.6 : 1), outside ? 0.12 : 0.3)
  const crete = kit.out.reduce((most, x) => Math.max(most, Math.abs(x)), 0)
  // Only ever turns down: a peak of 1.8 is halved to 0.9, a peak of 0.5 stays. With pure silence
  // the quotient is infinite and the factor is 1.
  return kit.out.map(x => x * Math.min(1, 0.9 / crete))
}

/** With a context of its own: the game's doesn't exist yet. Null where there is no audio. */
export function doorSoundPlayer({ sorte = 'bois', dedans }: DoorDescription): DoorSoundPlayer | null {
  let ctx: AudioContext
  try {
    ctx = new AudioContext({ latencyHint: 'interactive' })
  } catch {
    return null
  }
  // A browser may keep a context suspended until the user has acted on the page. A refusal is
  // swallowed here, and jouer looks at the state again.
  if (ctx.state !== 'running') ctx.resume().catch(() => {})
  const gain = DOOR_VOLUME * readOptions().effets
  const clore = () => void ctx.close().catch(() => {})
  let joue = false
  return {
    get etat() {
      return ctx.state
    },
    jouer(debut) {
      // A context that isn't running by now is closed and the door stays silent, rather than
      // sounding late.
      if (ctx.state !== 'running' || gain <= 0) return clore()
      const samples = synthDoorSound(sorte, !dedans)
      const buffer = ctx.createBuffer(1, samples.length, SR)
      buffer.copyToChannel(samples, 0)
      const source = new AudioBufferSourceNode(ctx, { buffer })
      source.connect(new GainNode(ctx, { gain })).connect(ctx.destination)
      source.onended = clore
      // Measured after the synthesis, so that the time it took counts as delay too.
      const retard = (horloge() - debut) / 1000
      // A late start skips into the buffer: 250 ms behind the picture begins at second 0.25. A
      // start still to come waits instead, and begins at zero.
      source.start(ctx.currentTime + Math.max(0, -retard), Math.max(0, retard))
      joue = true
    },
    fermer() {
      // Once the sound has been started, the source's end closes the context, so closing here
      // would cut it off.
      if (!joue) clore()
    },
  }
}

/**
 * Two strikes, at 0.42 and 0.51 s, the second at 0.45 of the strength. Each is a burst of noise
 * that dies within milliseconds over a tone that fades ten times more slowly.
 */
function loquet({ out, R }: SynthKit, { fer }: Timbre): Tampon {
  const son = new Float32Array(out.length)
  for (const [at, amplitude] of [
    [pene, 1],
    [pene + 0.09, 0.45],
  ]) {
    const debut = Math.floor(at * SR)
    for (let i = 0; i < 0.03 * SR; i++)
      son[debut + i] += (2 * R() - 1) * Math.exp(-i / (0.0035 * SR)) * 0.5 * amplitude
    for (let i = 0; i < 0.12 * SR; i++)
      son[debut + i] +=
        Math.sin((TAU * (fer ? 260 : 140) * i) / SR) * Math.exp(-i / (0.035 * SR)) * 0.35 * amplitude
  }
  return son
}

/** A value between 0 and 1 that wanders, twelve turns a second. */
function derive(R: Generator): Derive {
  const table = Array.from({ length: 64 }, R)
  return x => {
    // The table comes round again after 64 / 12, about 5.3 seconds. At x = 0.125 the position is
    // 1.5, halfway between entries 1 and 2. A negative x would index outside the table.
    const i = Math.floor(12 * x)
    return lerp(table[i % 64], table[(i + 1) % 64], 12 * x - i)
  }
}

/**
 * One noise, loudest at mid-opening and still at both ends, goes through a high band and a low one
 * that add up in `son`.
 */
function froissement(kit: SynthKit, wander: Derive): Tampon {
  const bruit = pendant(
    kit,
    ouvre[0],
    ouvre[1] + 0.2,
    x => (2 * kit.R() - 1) * Math.sin(Math.PI * ouverture(x)) * (0.4 + 0.6 * wander(3 * x)),
  )
  const son = new Float32Array(bruit.length)
  bandPass(kit, bruit, son, 2400, 0.8, 0.7)
  bandPass(kit, bruit, son, 900, 1.2, 0.4)
  return son
}

/**
 * The clicks of both voices excite the same resonances, as a hinge shakes its leaf. The gain falls
 * as Q rises: 2 for a Q of 9, 1 for a Q of 36.
 */
function grincement(kit: SynthKit, timbre: Timbre, wander: Derive): Tampon {
  const [premiere, seconde] = VOIX.map(voix => clics(kit, timbre, wander, voix))
  const train = premiere.map((x, i) => x + seconde[i])
  const son = new Float32Array(train.length)
  for (const [f, Q] of timbre.res) bandPass(kit, train, son, f, Q, 6 / Math.sqrt(Q))
  if (timbre.lourd) bandPass(kit, train, son, 95, 3, 1.2)
  if (!timbre.fer) return son
  // Iron strikes its stop.
  const butee = ouvre[1] + 0.05
  // A pulse of 4 ms at 2.2 s that falls from 3 to nothing. The resonances answer it with three
  // times their Q, so they ring longer than under the creak.
  const choc = pendant(kit, butee, butee + 0.004, x => 3 * saturate(1 - (x - butee) / 0.004))
  for (const [f, Q] of timbre.res) bandPass(kit, choc, son, f, 3 * Q, 0.4)
  return son
}

/** The hinge slips fastest in the middle of the swing. */
function clics(
  kit: SynthKit,
  { f: [lent, vif] }: Timbre,
  wander: Derive,
  [facteur, amplitude, decalage]: number[],
): Tampon {
  const { R } = kit
  let [phase, jitter] = [0, 1]
  return pendant(kit, ouvre[0], ouvre[1] + 0.15, x => {
    // The limit of 1 matters: past it the sine turns negative, and a negative number to the power
    // 0.8 is NaN, which would stay in `phase` for good.
    const elan = Math.sin(Math.PI * Math.min(1, 1.05 * ouverture(x))) ** 0.8
    // Adds the fraction of a click that falls to this sample. At 260 clicks a second a click comes
    // about every 85 samples.
    phase +=
      ((facteur * (lent + (vif - lent) * elan ** 1.7 * (0.65 + 0.7 * wander(x + decalage)))) / SR) * jitter
    if (phase < 1) return 0
    // Taking off 1 instead of resetting keeps the remainder, so rounding to whole samples doesn't
    // slow the rate.
    phase -= 1
    // Drawn anew for each click: the next gap shrinks or grows by up to about a fifth, which keeps
    // the creak from becoming a steady note.
    jitter = 0.82 + 0.36 * R()
    return (
      amplitude *
      (0.45 + 0.55 * R()) *
      (0.3 + 0.7 * elan) *
      (R() < 0.07 ? 0.15 : 1) *
      (wander(x + 3) > 0.25 ? 1 : 0.3)
    )
  })
}

/**
 * Low noise that swells from 1.6 s to its height at 2.6 s and is gone at 3.6 s. The 1.6 and 2 in
 * the envelope repeat the start and length of the span, so they must move with `avance`.
 */
function marche(kit: SynthKit): Tampon {
  const bruit = pendant(
    kit,
    avance[0] + 0.8,
    avance[1] + 0.3,
    x => (2 * kit.R() - 1) * Math.sin(Math.PI * clamp((x - 1.6) / 2, 0, 1)),
  )
  return kit.filtre(bruit, 'bp', 180, 0.7)
}

/** Four combs side by side, then two all-pass filters; `humide` of that is added. */
function resonner(son: Tampon, taille: number, humide: number): void {
  // Feedback must stay below 1 for the echo to die away. Size 1 gives 0.76, size 1.6 about 0.8.
  const retour = Math.min(0.84, 0.7 + 0.06 * taille)
  let echo = new Float32Array(son.length)
  for (const secondes of PEIGNES) {
    const D = Math.round(secondes * SR * taille)
    const y = new Float32Array(son.length)
    // Before D samples have passed there is nothing to repeat, so the comb starts there.
    for (let n = D; n < son.length; n++) {
      y[n] = son[n - D] + retour * y[n - D]
      echo[n] += 0.25 * y[n]
    }
  }
  for (const secondes of PASSE_TOUT) {
    const D = Math.round(secondes * SR)
    const y = new Float32Array(son.length)
    for (let n = 0; n < son.length; n++) y[n] = -0.7 * echo[n] + (n >= D ? echo[n - D] + 0.7 * y[n - D] : 0)
    echo = y
  }
  // Written back only now, because the combs above must read the dry sound.
  for (let n = 0; n < son.length; n++) son[n] += humide * echo[n]
}

function bandPass(kit: SynthKit, input: Tampon, output: Tampon, f: number, Q: number, gain: number): void {
  // The copy keeps `input` whole for the next band; callers send one buffer through several. The
  // result is added to `output`, never put in its place.
  const bande = kit.filtre(input.slice(), 'bp', f, Q)
  for (let n = 0; n < output.length; n++) output[n] += gain * bande[n]
}

/** Silence, but for what `sample` gives between two seconds. */
function pendant({ out }: SynthKit, de: number, a: number, sample: (seconds: number) => number): Tampon {
  const son = new Float32Array(out.length)
  // Goes forward one sample at a time and leaves out the end; clics relies on that order, since it
  // carries its phase from call to call.
  for (let n = Math.floor(de * SR); n < Math.floor(a * SR); n++) son[n] = sample(n / SR)
  return son
}

/**
 * Even progress, without the easing that the picture gives the leaf.
 */
function ouverture(seconds: number): number {
  return saturate((seconds - ouvre[0]) / (ouvre[1] - ouvre[0]))
}
