// How long a wounded body lasts: its blood, the wounds that let it out, and what the loss does to heart, legs
// and skin. The damage model makes one for each character and moves its clock on.
import { Color, type IUniform, Line3, type Material, Vector3, Vector4 } from 'three'
import { atlasLayout } from '../../characters/atlas'
import { NECK_SPLIT } from '../../characters/rig'
import type { AtlasKey, Character, CharacterSpec, SegmentName } from '../../characters/types'
import { lerp, roundTo, saturate } from '../../shared/maths'
import { addPatch, patchOf } from '../../shared/patch'
import type * as T from '../types'

/** Shares of the blood lost. */
export const BLOOD_THRESHOLDS = {
  II: 0.15,
  III: 0.3,
  collapse: 0.35,
  IV: 0.4,
  faint: 0.45,
  death: 0.5,
} as const
/** The most that a body loses which bleeding can't kill. */
export const UNDEAD_BLOOD_CAP = 0.32
/**
 * Indexed by `level`, 0 to 5, so the order must follow the counting there: the four classes, then
 * fainting, then death.
 */
export const BLOOD_STAGES = [
  'classe I',
  'classe II',
  'classe III',
  'classe IV',
  'inconscient',
  'mort',
] as const

/**
 * Points must rise in `lost`: `along` walks them in order and divides by the gap between
 * neighbours.
 */
type Curve = readonly (readonly [lost: number, value: number])[]
// biome-ignore format: one curve a line
const CURVES = {
  pressure: [[0, 1], [0.15, 1], [0.3, 0.8], [0.4, 0.6], [0.5, 0.4], [1, 0.2]],
  cadence: [[0, 1], [0.15, 1], [0.3, 0.8], [0.35, 0.7], [1, 0.7]],
  vigor: [[0, 1], [0.15, 1], [0.3, 0.85], [0.4, 0.4], [0.45, 0.1], [1, 0.1]],
} satisfies Record<string, Curve>

/** A hit heart fails with time constant `tau`; below `low` of its output the brain starves. */
const CIRCULATION = { tau: 4, low: 0.35, faintT: 8, deathT: 40 }
/**
 * Seconds. `update` cuts a longer frame into equal steps no longer than this, so that the pressure
 * keeps up with the loss.
 */
const STEP_MAX = 0.25

/**
 * `addSource` opens wounds, `update` runs them through `step`, and the getters derive their values
 * from the state this leaves. `down`, `faint` and `dead` are latched: closing the wounds doesn't
 * undo them, `reset` does.
 */
export class BloodVolume implements T.BloodVolume {
  readonly volume: number
  readonly mass: number
  sources: T.BleedSource[] = []
  /**
   * Millilitres, capped at `volume` by `step`, so that `fraction` ends at 1.
   */
  lost = 0
  t = 0
  /**
   * Share of the heart's output that is left; 1 is an unhurt heart.
   */
  pump = 1
  /**
   * Seconds that the brain has starved: counts up while the output is too low, and back down to 0
   * once it recovers.
   */
  isch = 0
  down = false
  faint = false
  dead = false
  halt = false
  /**
   * Changes what `stop` and `step` do; `reset` leaves it as it is.
   */
  undead = false

  constructor(spec: Pick<CharacterSpec, 'body'>) {
    this.volume = estimateBloodVolume(spec)
    this.mass = estimateBodyMass(spec)
  }

  reset(): void {
    this.halt = this.faint = this.dead = this.down = false
    // A new array, not an emptied one: a list fetched earlier keeps its wounds.
    this.sources = []
    this.lost = this.t = this.isch = 0
    this.pump = 1
  }

  get fraction(): number {
    return this.lost / this.volume
  }
  /** mL/s */
  get rate(): number {
    // `now` is the flow of the last step, or of the moment the wound opened if no step has run
    // since.
    return this.dead ? 0 : this.sources.reduce((sum, source) => sum + source.now, 0)
  }
  get pressure(): number {
    return along(CURVES.pressure, this.fraction)
  }
  get level(): number {
    const { dead, faint, fraction } = this
    if (dead) return 5
    if (faint) return 4
    const { II, III, IV } = BLOOD_THRESHOLDS
    // Counts the thresholds reached: a fraction of 0.32 passes II and III, which gives 2, 'classe
    // III'.
    return [II, III, IV].filter(threshold => fraction >= threshold).length
  }
  get stage(): string {
    return BLOOD_STAGES[this.level]!
  }
  get cadence(): number {
    return along(CURVES.cadence, this.fraction)
  }
  get vigor(): number {
    // A faint forces 0 here, since the curve itself levels off at 0.1.
    return this.faint || this.dead ? 0 : along(CURVES.vigor, this.fraction)
  }
  get pallor(): number {
    // Blood loss alone reaches full pallor at the fainting threshold, and a heart whose output has
    // sunk to 0 gives 0.6 with no blood lost. The stronger counts; they don't add up.
    return Math.max(saturate(this.fraction / BLOOD_THRESHOLDS.faint) ** 0.9, 0.6 * (1 - this.pump))
  }

  /** Opens a wound; null when it neither bleeds nor hurts the heart. */
  addSource(record: T.BleedInput): T.BleedSource | null {
    // A record gives either a list of `parts` or one flow in its own fields; with `parts`, those
    // fields are ignored. Taking them out here also keeps them out of `rest`.
    const { rate = 0, tau, floor, ext, parts = [{ rate, tau, floor, ext }], ...rest } = record
    // Parts that don't flow are dropped. A floor of 0 lets a wound dry up in time, and an `ext` of
    // 1 sends all its blood outside.
    const flows = parts
      .filter(part => part.rate > 0)
      .map(part => ({ ...part, tau: part.tau ?? 60, floor: part.floor ?? 0, ext: part.ext ?? 1 }))
    const pump = saturate(record.pump ?? 0)
    if (!flows.length && !pump) return null
    const rate0 = flows.reduce((sum, part) => sum + part.rate, 0)
    const out0 = flows.reduce((sum, part) => sum + part.rate * part.ext, 0)
    // The same flow that `step` computes at time 0, where the decay is still 1, so a new wound
    // shows its rate before the clock moves. Its own harm to the heart starts with the first step.
    const drive = this.dead || this.halt ? 0 : this.pressure * this.pump
    const source: T.BleedSource = {
      kind: 'plaie',
      label: '',
      bone: 0,
      boneName: '',
      P: new Vector3(),
      // What stands above `rest` is a default that the record may replace; what stands below it is
      // set here, whatever the record says.
      at: () => null,
      ...rest,
      parts: flows,
      pump,
      rate0,
      out0,
      now: rate0 * drive,
      out: out0 * drive,
      t: 0,
      lost: 0,
      pending: 0,
    }
    this.sources.push(source)
    return source
  }

  /** Closes wounds, and hands them back. */
  drop(test: (source: T.BleedSource) => boolean): T.BleedSource[] {
    const dropped = this.sources.filter(test)
    // Works from the list already found, so `test` runs once for each wound. The blood they let
    // out stays counted in `lost`.
    if (dropped.length) this.sources = this.sources.filter(source => !dropped.includes(source))
    return dropped
  }

  /** The heart stands still; an undead body only pauses. */
  stop(): void {
    if (this.undead) this.halt = true
    else this.dead = true
    // `update` does nothing from here on, so the last flows would otherwise stand for good.
    for (const source of this.sources) source.now = source.out = 0
  }

  update(dt: number): void {
    // Written as a negation so that NaN is turned away along with zero and negative times.
    if (!(dt > 0) || this.dead || this.halt) return
    // 0.6 s becomes three steps of 0.2 s. The loop ends early if one of them kills.
    const steps = Math.max(1, Math.ceil(dt / STEP_MAX))
    for (let i = 0; i < steps && !this.dead; i++) this.step(dt / steps)
  }

  step(dt: number): void {
    this.t += dt
    // Read once, before this step's loss, so that the order of the wounds doesn't change their
    // flows.
    const { pressure, sources, volume } = this
    let pump = 1
    // A pass of its own, because the flows below need the output left by all the wounds together.
    // Each factor sinks from 1 towards 1 − `pump`: a wound of 0.5 leaves 0.68 after 4 s.
    for (const source of sources) {
      source.t += dt
      pump *= 1 - source.pump * (1 - Math.exp(-source.t / CIRCULATION.tau))
    }
    this.pump = pump
    let loss = 0
    for (const source of sources) {
      source.now = source.out = 0
      for (const { rate, tau, floor, ext } of source.parts) {
        // Falls from `rate` to `rate * floor`, then scales with pressure and heart. A thigh artery
        // at 15 mL/s with tau 200 and floor 0.45 is down to 9.8 after 200 s, before that scaling.
        const flow = rate * (floor + (1 - floor) * Math.exp(-source.t / tau)) * pressure * pump
        source.now += flow
        source.out += flow * ext
      }
      source.lost += source.now * dt
      // `lost` counts what leaves the vessels, `pending` what comes out of the body. This class
      // only adds to `pending`.
      source.pending += source.out * dt
      loss += source.now * dt
    }
    this.lost = Math.min(volume, this.lost + loss)
    // Returns before the thresholds, so blood loss neither fells, faints nor kills the undead.
    // Their cap lies between III and collapse, which holds `level` at 2.
    if (this.undead) {
      this.lost = Math.min(this.lost, UNDEAD_BLOOD_CAP * volume)
      this.isch = 0
      return
    }
    // With an unhurt heart the pressure alone gets this low only past 0.6 of the blood, after
    // death by loss; so starving needs a hurt heart. One wholly destroyed, with no blood lost,
    // falls below after about 4.2 s, which puts the faint near 12 s and death near 44 s.
    const starved = pump * pressure < CIRCULATION.low
    this.isch = starved ? this.isch + dt : Math.max(0, this.isch - dt)
    const { fraction, isch } = this
    if (fraction >= BLOOD_THRESHOLDS.collapse) this.down = true
    // `faint` brings `down` with it, because a starved brain can get here with hardly any blood
    // lost.
    if (fraction >= BLOOD_THRESHOLDS.faint || isch >= CIRCULATION.faintT) this.faint = this.down = true
    if (fraction >= BLOOD_THRESHOLDS.death || isch >= CIRCULATION.deathT) this.stop()
  }

  get text(): string {
    const { volume, lost, fraction, stage, pump, dead, rate } = this
    const litres = (ml: number) => `${comma(ml / 1000)} L`
    const heart = pump < 0.98 && !dead ? ', cœur touché' : ''
    // From 9.95 on, one decimal would round to 10,0, so whole numbers take over.
    const flow = rate < 9.95 ? comma(rate) : Math.round(rate)
    // The small addition makes up for floating point: 0.29 * 100 is 28.999…, which would show as
    // 28.
    const percent = Math.floor(fraction * 100 + 1e-6)
    return `Sang : ${litres(volume - lost)} / ${litres(volume)} (−${percent} %, ${stage}${heart}) — perte ${flow} mL/s`
  }

  /**
   * A rounded snapshot: its wounds are new plain objects, so holding or changing it doesn't touch
   * the live state.
   */
  debug() {
    const { t, down, faint, dead, stage, level } = this
    return {
      volume: Math.round(this.volume),
      mass: roundTo(this.mass, 1),
      lost: Math.round(this.lost),
      fraction: roundTo(this.fraction, 3),
      rate: roundTo(this.rate, 2),
      stage,
      level,
      pump: roundTo(this.pump, 3),
      t: roundTo(t, 1),
      vigor: roundTo(this.vigor, 2),
      cadence: roundTo(this.cadence, 2),
      pallor: roundTo(this.pallor, 2),
      down,
      faint,
      dead,
      sources: this.sources.map(({ kind, label, boneName, now, rate0, lost }) => ({
        kind,
        label,
        bone: boneName,
        now: roundTo(now, 2),
        rate0: roundTo(rate0, 2),
        lost: Math.round(lost),
      })),
    }
  }
}

/**
 * Decimal comma, for the French text.
 */
const comma = (x: number) => x.toFixed(1).replace('.', ',')

/**
 * Straight lines between the points, level beyond both ends. On the pressure curve 0.35 lies
 * halfway from 0.3 to 0.4, which gives 0.7.
 */
function along(curve: Curve, x: number): number {
  let [x0, y0] = curve[0]!
  // Also keeps the loop's first turn, which meets this same point again, from dividing by zero.
  if (x <= x0) return y0
  for (const [x1, y1] of curve) {
    if (x <= x1) return lerp(y0, y1, (x - x0) / (x1 - x0))
    ;[x0, y0] = [x1, y1]
  }
  return y0
}

// ------------------------------------------------------------------------------------------ the body

/** Kilograms, from the sheet's proportions. */
export function estimateBodyMass({ body }: Pick<CharacterSpec, 'body'>): number {
  const { height, weight, muscle, belly, chest, sex, legThickness, armThickness } = body
  const limbs = 0.7 * (legThickness - 1) + 0.3 * (armThickness - 1)
  // Kilograms per square metre, with the height in centimetres. With both thicknesses at 1 and the
  // other terms at 0 it is 23, so 180 cm weighs 74.5 kg.
  const index = 23 + 5.5 * weight + 3 * muscle + 2 * belly + chest * sex + 3 * limbs
  // The lower bound keeps extreme proportions from giving a mass, and so a blood volume, of zero
  // or less; `fraction` divides by that volume.
  return Math.max(14, index) * (height / 100) ** 2
}

/** Millilitres; fat holds little blood. */
export function estimateBloodVolume(spec: Pick<CharacterSpec, 'body'>): number {
  const { sex, weight, belly } = spec.body
  // 70 mL for each kilogram at `sex` 0, 65 at 1: the 74.5 kg body above holds about 5.2 L. A
  // negative `weight` earns no bonus, as it has already lowered the mass.
  return estimateBodyMass(spec) * lerp(70, 65, sex) * (1 - 0.12 * Math.max(0, weight) - 0.04 * belly)
}

// ------------------------------------------------------------------------------------------ wounds

type LimbRegion = 'thigh' | 'shin' | 'foot' | 'upperarm' | 'forearm' | 'hand'

/**
 * mL/s: `flesh` for a channel of calibre 1, the `artery` when it is cut through, `rate` inside the trunk. Most of
 * what a lung, the belly or the heart loses stays inside; `cap` is the area beyond which it loses no more.
 */
export const BLEED_REGIONS = {
  thigh: { flesh: 2, artery: 15, tau: 200, floor: 0.45, label: 'artère fémorale' },
  shin: { flesh: 1.2, artery: 6, tau: 180, floor: 0.1, label: 'artères tibiales' },
  foot: { flesh: 0.8, artery: 1.5, tau: 90, floor: 0, label: 'pied' },
  upperarm: { flesh: 1.2, artery: 12, tau: 300, floor: 0, label: 'artère brachiale' },
  forearm: { flesh: 0.8, artery: 3.5, tau: 180, floor: 0, label: 'artères radiale et cubitale' },
  hand: { flesh: 0.6, artery: 1.2, tau: 90, floor: 0, label: 'main' },
  neck: { flesh: 2, artery: 30, tau: 150, floor: 0.4, label: 'carotide' },
  head: { flesh: 2, tau: 90, label: 'visage' },
  trunk: { flesh: 1 },
  thorax: { rate: 7, tau: 240, floor: 0.2, ext: 0.3, cap: 6, label: 'poumon' },
  belly: { rate: 9, tau: 300, floor: 0.25, ext: 0.3, cap: 6, label: 'ventre' },
  heart: { rate: 60, tau: 60, floor: 0.3, ext: 0.35, label: 'cœur' },
}
/**
 * Plain flesh dries up: after 50 s about 37 % of its flow is left.
 */
const FLESH = { tau: 50, floor: 0, ext: 1 }
/**
 * Bounds what a huge hole can lose from flesh: a thigh stops at 2 * 16 = 32 mL/s.
 */
const FLESH_AREA_MAX = 16

/** A limb that is gone. */
export const STUMP_BLEEDING: Record<LimbRegion, { rate: number; tau: number; floor: number }> = {
  thigh: { rate: 14, tau: 200, floor: 0.45 },
  shin: { rate: 8, tau: 180, floor: 0.12 },
  foot: { rate: 3, tau: 100, floor: 0 },
  upperarm: { rate: 13, tau: 300, floor: 0 },
  forearm: { rate: 4.5, tau: 180, floor: 0 },
  hand: { rate: 2.5, tau: 90, floor: 0 },
}

/** The wound where a limb came off at `bone`; null for the neck. */
export function stumpBleedSource(bone: string): T.BleedInput | null {
  // 'thigh.L' gives 'thigh'.
  const region = bone.split('.')[0]!
  // An own-key test, so that a name which plain objects inherit can't pass for a region.
  if (!Object.hasOwn(STUMP_BLEEDING, region)) return null
  const { label } = BLEED_REGIONS[region as LimbRegion]
  return { kind: 'moignon', label, parts: [{ ...STUMP_BLEEDING[region as LimbRegion], ext: 1 }] }
}

/**
 * `geo` supplies the bone cores that `limbWound` measures the channel against.
 */
export interface HoleBleedOptions {
  limbs: Pick<T.LimbAssessment, 'geo'>
  /** Area of the channel that the rates are meant for. */
  unit?: number
}

const SKIN = { clothed: false }
/**
 * Scratch vectors, shared by the functions below and overwritten on the next use: read them at
 * once or copy them.
 */
const _p = new Vector3()
const _onChannel = new Vector3()
const _onOther = new Vector3()

/** How a bullet's channel bleeds, by what it passed. */
export function holeBleedSource(
  character: Character,
  hole: T.Hole,
  { limbs, unit = 1 }: HoleBleedOptions,
): T.BleedInput {
  const { A, B, r, rOut = r, b1, b2, blind } = hole
  const names = [b1, b2].map(bone => character.skeleton.bones[bone]?.name ?? '')
  // Both ends count, a blind channel's entry alone. With 0.005 at each end and a `unit` of 0.00005
  // the area is 1, where the table's flesh rates apply as written.
  const area = (r * r + (blind ? 0 : rOut * rOut)) / unit
  // The rounded area is for the record; the flows use the exact one.
  const record = { bone: b1, P: A.clone().add(B).multiplyScalar(0.5), area: roundTo(area, 2) }
  const channel: Channel = { axis: new Line3(A, B), length: A.distanceTo(B), r, rOut, area }
  // The bone at the entry picks the kind of wound; what is neither limb nor head counts as trunk,
  // an unknown bone included.
  const entry = limbOf(names[0]!)
  // Both bones go in, so a shot from one limb segment into the next is measured against both. The
  // rates and the label come from the entry.
  if (entry) return { ...record, ...limbWound(channel, entry, boneKeys(names), limbs.geo) }
  if (/^(head|hair|lock)/.test(names[0]!)) return { ...record, ...headWound(channel, character) }
  return { ...record, ...trunkWound(channel, character) }
}

interface Channel {
  axis: Line3
  length: number
  r: number
  rOut: number
  /** Of both ends, in units of the reference channel. */
  area: number
}

/**
 * The flow grows with the area up to the cap; `tau` is open because the face bleeds on for longer
 * than other flesh.
 */
const fleshOf = ({ area }: Channel, rate: number, tau = FLESH.tau): T.BleedPart => ({
  ...FLESH,
  rate: rate * Math.min(area, FLESH_AREA_MAX),
  tau,
})

/** A large wound opens an artery a little wider, not more. */
const arteryOf = ({ area }: Channel, name: LimbRegion | 'neck', share: number): T.BleedPart => {
  // The root reaches its cap of 1.3 at an area of 1.69, so a severed thigh artery gives 19.5 mL/s
  // at the utmost.
  const { artery, tau, floor } = BLEED_REGIONS[name]
  return { rate: artery * share * Math.min(1.3, Math.sqrt(area)), tau, floor, ext: 1, artery: true }
}

interface Limb {
  region: LimbRegion
  key: string
}

function limbOf(bone: string): Limb | null {
  const [, name, side] = /^(upperarm|forearm|hand|fingers|thigh|shin|foot)\.([LR])$/.exec(bone) ?? []
  if (!name) return null
  // Fingers have no entry of their own in the tables and bleed as the hand.
  const region = (name === 'fingers' ? 'hand' : name) as LimbRegion
  return { region, key: `${region}.${side}` }
}

/**
 * A set, so that a limb with both entry and exit is measured once; bones outside the limbs drop
 * out.
 */
const boneKeys = (names: string[]) => new Set(names.flatMap(name => limbOf(name)?.key ?? []))

/** The artery runs along the bone. */
function limbWound(
  channel: Channel,
  { region, key: vessel }: Limb,
  keys: Set<string>,
  geometry: T.LimbGeometry,
): T.BleedInput {
  let share = 0
  const bone = new Line3()
  for (const key of keys) {
    // A limb without geometry adds nothing to `share`, which leaves a flesh wound.
    const core = geometry[key]?.core ?? []
    for (let i = 1; i < core.length; i++) {
      const [a, b] = [core[i - 1]!, core[i]!]
      const radius = Math.max(a.r, b.r)
      bone.start.fromArray(a.p)
      bone.end.fromArray(b.p)
      // Also fills `_onChannel`, which the next line needs for the channel's width at that spot.
      const distance = Math.sqrt(channel.axis.distanceSqToLine3(bone, _onChannel, _onOther))
      // Whole when the axis passes within the channel's radius plus half the bone's, nothing
      // beyond one and a half. With a channel of 0.005, a bone of 0.012 and a distance of 0.014
      // the share is 0.009 / 0.012 = 0.75.
      share = Math.max(share, saturate((radiusAt(channel, _onChannel) + 1.5 * radius - distance) / radius))
    }
  }
  const parts = [fleshOf(channel, BLEED_REGIONS[region].flesh)]
  if (share > 0) parts.push(arteryOf(channel, region, share))
  // A graze adds some arterial flow all the same, but the wound is named after the artery only
  // past half.
  const cut = share > 0.5
  return {
    kind: cut ? 'artère' : 'chair',
    label: cut ? BLEED_REGIONS[region].label : 'chair',
    vessel: cut ? vessel : null,
    art: roundTo(share, 2),
    region,
    parts,
  }
}

/** Its radius beside a point of its axis. */
function radiusAt({ axis, length, r, rOut }: Channel, p: Vector3): number {
  // A channel of no length would divide by zero; it keeps the entry's radius.
  return lerp(r, rOut, length > 0 ? axis.start.distanceTo(p) / length : 0)
}

/**
 * About one sample a centimetre, and at least two.
 */
const samplesOf = ({ length }: Channel) => Math.max(2, Math.ceil(length / 0.01))

function headWound(channel: Channel, { parts: { head } }: Character): T.BleedInput {
  const n = samplesOf(channel)
  let share = 0
  for (let i = 0; i <= n; i++) {
    const { t, th, r } = head.project(channel.axis.at(i / n, _p))
    // Points from the split upwards can't reach the neck's artery; a channel with no others bleeds
    // as a face.
    if (t >= NECK_SPLIT) continue
    const skin = head.point(t, th, SKIN).distanceTo(head.center(t))
    const reach = lerp(channel.r, channel.rOut, i / n) + 0.5 * skin
    // For a neck of 0.06 and a channel of 0.005 the artery is spared from 0.035 off the middle
    // outwards, and fully cut from 0.02 inwards.
    share = Math.max(share, saturate((reach - r) / (0.25 * skin)))
  }
  if (!share) {
    const { flesh, tau, label } = BLEED_REGIONS.head
    return { kind: 'chair', label, region: 'head', parts: [fleshOf(channel, flesh, tau)] }
  }
  return {
    kind: 'artère',
    label: BLEED_REGIONS.neck.label,
    vessel: 'neck',
    art: roundTo(share, 2),
    region: 'neck',
    parts: [fleshOf(channel, BLEED_REGIONS.neck.flesh), arteryOf(channel, 'neck', share)],
  }
}

function trunkWound(channel: Channel, character: Character): T.BleedInput {
  const { area } = channel
  const { chest, belly } = cavityLengths(channel, character)
  const heart = heartShare(channel, character)
  const parts = [fleshOf(channel, BLEED_REGIONS.trunk.flesh)]
  const organ = ({ rate, tau, floor, ext }: typeof BLEED_REGIONS.heart, share: number) => {
    if (share > 0) parts.push({ rate: rate * share, tau, floor, ext })
  }
  const { thorax: LUNG, belly: GUT, heart: HEART } = BLEED_REGIONS
  // Six centimetres of lung count in full: three, at area 1 and with the heart missed, give 3.5
  // mL/s. What the heart takes is left out of the lung's share.
  organ(LUNG, saturate(chest / 0.06) * (1 - heart) * Math.min(area, LUNG.cap))
  organ(GUT, saturate(belly / 0.06) * Math.min(area, GUT.cap))
  organ(HEART, heart * Math.min(1.5, Math.sqrt(area)))
  const hit = heart > 0.3
  // The label goes to the heart first, then to the cavity with the longer path, the chest on a
  // tie. A centimetre or less names no organ, though it still bleeds.
  const worst = hit ? HEART : chest >= belly && chest > 0.01 ? LUNG : belly > 0.01 ? GUT : null
  return {
    kind: hit ? 'cœur' : chest + belly > 0.01 ? 'interne' : 'chair',
    label: worst?.label ?? 'chair',
    pump: heart,
    region: 'trunk',
    cavity: roundTo(chest + belly, 3),
    heart: roundTo(heart, 2),
    parts,
  }
}

/** How far the channel runs through the chest and through the belly, in metres. */
function cavityLengths(channel: Channel, { rig, parts }: Character): { chest: number; belly: number } {
  const { waist, neck } = rig.J as Record<'waist' | 'neck', Vector3>
  const diaphragm = lerp(waist.y, neck.y, 0.33)
  const n = samplesOf(channel)
  const lengths = { chest: 0, belly: 0 }
  for (let i = 0; i < n; i++) {
    // Midpoints, so that each sample stands for an equal piece and the pieces add up to the
    // channel's length.
    channel.axis.at((i + 0.5) / n, _p)
    const name: SegmentName = _p.y > waist.y ? 'torso' : 'pelvis'
    const part = parts[name]
    if (_p.y > neck.y || !part) continue
    const { t, th, r } = part.project(_p)
    // The outer quarter is wall, not cavity, so a shot along the ribs adds nothing.
    if (r > 0.75 * part.point(t, th, SKIN).distanceTo(part.center(t))) continue
    // The part changes at the waist but the cavity a third of the way up to the neck, so the lower
    // torso counts as belly.
    lengths[_p.y > diaphragm ? 'chest' : 'belly'] += channel.length / n
  }
  return lengths
}

/** How much of the heart a channel destroys, 0 to 1. */
function heartShare(channel: Channel, { rig, parts: { torso } }: Character): number {
  const { waist, neck } = rig.J as Record<'waist' | 'neck', Vector3>
  // Scales the heart's size and offsets to the body's height.
  const k = rig.H / 1.78
  const height = lerp(waist.y, neck.y, 0.37) + 0.045 * k
  const t = (height - waist.y) / (neck.y - waist.y)
  const depth = torso ? torso.center(t).z : lerp(waist.z, neck.z, t)
  // Without a torso part, a fixed depth stands in for the front of the chest.
  const ribs = torso ? torso.point(t, 0, SKIN).z - 0.034 : depth + 0.08
  const heart = new Vector3(0.016 * k, height, lerp(depth, ribs, 0.3))
  // `true` clamps to the channel's ends, so a bullet that stopped short of the heart doesn't hit
  // it.
  channel.axis.closestPointToPoint(heart, true, _onChannel)
  const edge = radiusAt(channel, _onChannel)
  // At scale 1 a channel of 0.005 destroys all of it within 0.06 of the centre and nothing beyond
  // 0.065; at 0.062 the share is 0.6. The lower bound avoids dividing by a zero radius.
  return saturate((0.06 * k + edge - _onChannel.distanceTo(heart)) / Math.max(edge, 0.001))
}

// ------------------------------------------------------------------------------------------ pallor

const PALLOR = 'peau-paleur'

/** Lets the skin of a character go pale, and only that; who writes the value decides how much, 0 to 1. */
export function installPallor(character: Character): IUniform<number> {
  const { mesh, spec } = character
  const material: Material = mesh.userData.baseMaterial ?? mesh.material
  // Without a texture there is nothing to patch; the caller gets a loose uniform that it can write
  // to without effect.
  if (!('map' in material && material.map)) return { value: 0 }
  const known = patchOf(material, PALLOR)
  // A second call gets the uniform already in the shader, so the patch goes in once. Write to its
  // `value`; a new object wouldn't reach the shader.
  if (known) return known.uniforms!.uPallor!
  const uPallor = { value: 0 }
  addPatch(material, {
    name: PALLOR,
    uniforms: {
      uPallor,
      uSkin: { value: new Color(spec.body.skin) },
      uPorte: { value: wornColours(spec) },
      uNu: { value: bareRegions(character) },
    },
    fragment: { declare: PALE_HEAD, after: { map_fragment: PALE_SKIN } },
  })
  return uPallor
}

/** The colours of hair and clothes; black stands for what isn't worn. */
function wornColours({ hair, outfit }: CharacterSpec): Color[] {
  const { top, jacket, coat, bottom, shoes, gloves, hat, mask } = outfit
  // Nine entries, the length of `uPorte` in the shader; the two must change together.
  const all = [hair, top, jacket, coat, bottom, shoes, gloves, hat, mask]
  return all.map(thing => {
    const kind = 'type' in thing ? thing.type : thing.style
    return new Color(['none', 'bald', 'barefoot'].includes(kind) ? 0 : thing.color)
  })
}

/** Where on the atlas no cloth lies, from corner to corner. */
function bareRegions({ spec, stats }: Character): Vector4[] {
  const { size, regions } = atlasLayout(stats.texture || 512)
  const keys: AtlasKey[] =
    spec.outfit.gloves.type === 'none' ? ['head', 'hand', 'handR'] : ['head', 'head', 'head']
  return keys.map(key => {
    const { x, y, w, h } = regions[key]
    // Atlas pixels become texture coordinates from 0 to 1.
    return new Vector4(x, y, x + w, y + h).divideScalar(size)
  })
}

/**
 * `teinteDe` divides the brightness out. Black stays at zero, far from any real hue, so the
 * entries for what isn't worn don't win against the skin.
 */
const PALE_HEAD = /* glsl */ `
uniform float uPallor;
uniform vec3 uSkin;
uniform vec3 uPorte[9];
uniform vec4 uNu[3];
vec3 teinteDe(vec3 c) {
  return c / max(c.r + c.g + c.b, 0.0001);
}`

/** Skin is told from clothes and hair by its hue, whatever the painted shading; a tan coat is nearer to its own. */
const PALE_SKIN = /* glsl */ `
if (uPallor > 0.0) {
  vec3 teinte = teinteDe(diffuseColor.rgb);
  float ecart = distance(teinte, teinteDe(uSkin));
  float peau = 1.0 - smoothstep(0.03, 0.07, ecart);
  bool nu = false;
  for (int i = 0; i < 3; i++) nu = nu || vMapUv == clamp(vMapUv, uNu[i].xy, uNu[i].zw);
  if (!nu)
    for (int i = 0; i < 9; i++) peau *= smoothstep(-0.005, 0.005, distance(teinte, teinteDe(uPorte[i])) - ecart);
  float clarte = dot(diffuseColor.rgb, vec3(0.2126, 0.7152, 0.0722));
  vec3 cire = clarte * vec3(0.9, 0.95, 1.0) * 1.1 + 0.01;
  diffuseColor.rgb = mix(diffuseColor.rgb, cire, 0.6 * uPallor * peau);
}`
