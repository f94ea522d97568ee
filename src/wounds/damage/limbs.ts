// Judges what a body's channels did to it: which limbs hold, hang or are gone, whether the neck is cut, the
// brain hit, or the whole too much to live with. It changes nothing itself. The build worker uses it too.
import { Vector3 } from 'three'
import { FACE_LANDMARKS } from '../../characters/body/template'
import type { Character, SegmentName, Side } from '../../characters/types'
import { clamp, lerp, TAU } from '../../shared/maths'
import { nearPrism, prismContains } from '../cutting/prism'
import type * as T from '../types'

interface Limb {
  label: string
  /** From the trunk outwards. */
  bones: [string, string, string]
}
const limb = (label: string, side: Side, ...bones: Limb['bones']): Limb => ({
  label,
  bones: bones.map(bone => `${bone}.${side}`) as Limb['bones'],
})
export const LIMBS: Readonly<Record<T.LimbKey, Limb>> = {
  'arm.L': limb('Bras gauche', 'L', 'upperarm', 'forearm', 'hand'),
  'arm.R': limb('Bras droit', 'R', 'upperarm', 'forearm', 'hand'),
  'leg.L': limb('Jambe gauche', 'L', 'thigh', 'shin', 'foot'),
  'leg.R': limb('Jambe droite', 'R', 'thigh', 'shin', 'foot'),
}
const LIMB_KEYS = Object.keys(LIMBS) as T.LimbKey[]
const isLeg = (key: T.LimbKey) => key.startsWith('leg')
/**
 * `thigh.L` gives `thigh`; a name without a side comes back whole.
 */
const kindOf = (bone: string) => bone.split('.')[0]!

const INJURY_RULES = {
  /** Radius of a bone, as a share of the limb's. */
  coreK: 0.3,
  /** Share of a bone's radius that a channel must come close to, to break it. */
  coreHit: 0.5,
  /** Destroyed shares of a section that make a limb useless, and that sever it. */
  limpF: 0.35,
  severF: 0.5,
  /** Radius of the brain, as a share of the head's, and where it lies along the head. */
  brainK: 0.6,
  brainT: [FACE_LANDMARKS.noseT, 0.95],
  /** Channel of calibre 1: one point of trauma. */
  hole1: 0.0154375,
} as const

/** How many points each region bears. */
const TRAUMA_CAPACITY: Readonly<Record<T.TraumaRegion, number>> = {
  thorax: 4,
  cou: 2,
  visage: 4,
  ventre: 6,
  bassin: 6,
  membres: 12,
}
const REGION_LABELS: Record<T.TraumaRegion, string> = {
  thorax: 'thorax',
  cou: 'cou',
  visage: 'tête',
  ventre: 'ventre',
  bassin: 'bassin',
  membres: 'membres',
}
/** Where the neck is looked at, along the head. */
const NECK_RANGE = [-0.12, 0.08] as const
/**
 * The ends of a limb bone are left out of its sections.
 */
const LIMB_RANGE = [0.05, 0.95] as const
const SECTION_STEP = 0.0125
const RAYS = 24
const CORE_POINTS = 15

const LIMB_STATE_TEXTS = { ok: 'tient', limp: 'inutilisable' }
const SEVERED_TEXTS: Record<string, string> = {
  upperarm: 'arraché',
  forearm: 'arraché',
  hand: 'main arrachée',
  thigh: 'arrachée (à terre)',
  shin: 'arrachée (à terre)',
  foot: 'pied arraché',
}
const INJURY_CAUSES: Record<T.InjuryCause, string> = { fracture: 'os cassé', chair: 'chair détruite' }
const DEATH_TEXTS: Record<T.DeathCause, string> = {
  tête: 'Mort (balle dans la tête)',
  décapité: 'Mort (décapité)',
  hémorragie: 'Mort (hémorragie)',
  cœur: 'Mort (cœur touché)',
  thorax: 'Mort (thorax détruit)',
  cou: 'Mort (cou détruit)',
  visage: 'Mort (tête détruite)',
  ventre: 'Mort (ventre détruit)',
  bassin: 'Mort (bassin détruit)',
  membres: 'Mort (trop de blessures)',
  blessures: 'Mort (trop de blessures)',
}

const SKIN = { clothed: false }
const round3 = (x: number) => Math.round(x * 1000) / 1000

/** What the judge reads of a character; a build without mesh or skeleton will do. */
export interface Patient extends Pick<Character, 'parts' | 'rig'> {
  skeleton: { bones: { name: string }[] }
  interieur?: Character['interieur']
}
/** Measures the space inside the ribs, whose lower end parts chest from belly. */
export type ThoraxOf<C> = (character: C) => { thorax: { slices: { y: number }[] } }

/** How much is destroyed of the section at `t`. */
type Share = T.BoneInjury['sections'][number]

interface Injury {
  from: string | null
  cause: T.InjuryCause | null
  sever: T.SeverPoint | null
}
const unhurt = (): Injury => ({ from: null, cause: null, sever: null })

/**
 * Each verdict is worked out from all channels, then merged with `sticky`, so that a cut or a
 * break outlives the shot that made it. Geometry is measured once per character; `last` holds the
 * newest report. Others write to `sticky`, `grafts` and `healed` through the methods further down,
 * and the next `evaluate` takes it in.
 */
export class LimbAssessment<C extends Patient = Character> implements T.LimbAssessment {
  last: T.InjuryReport | null = null
  death: T.Death | null = null
  /** What stays true from one verdict to the next. */
  sticky: Record<T.LimbKey, Injury> & { neck: T.SeverPoint | null }
  grafts = new Map<T.LimbKey, T.GraftRecord>()
  /** Channels that no longer count. */
  healed: Set<T.Hole> | null = null
  /**
   * Bone name to its index in the skeleton, the number by which channels name their bones.
   */
  private readonly boneOf: Map<string, number>
  private geometry: T.LimbGeometry | null = null
  /** The last answer of `sections` for each bone: most shots leave most bones alone. */
  private readonly measured = new Map<T.BoneGeometry, { prisms: T.HolePrism[]; shares: Share[] }>()
  private ribLine: number | null = null

  constructor(
    readonly c: C,
    private readonly cavities?: ThoraxOf<C>,
  ) {
    this.boneOf = new Map(c.skeleton.bones.map((bone, i) => [bone.name, i]))
    this.sticky = intact()
  }

  /**
   * Forgets the wounds but keeps geometry, shares and rib line, which hang on the character or on
   * the very channels compared.
   */
  reset(): void {
    this.sticky = intact()
    this.grafts.clear()
    this.death = this.last = this.healed = null
  }

  // ---------------------------------------------------------------------------------------- geometry

  get geo(): T.LimbGeometry {
    // The empty loop runs the generator to its end, after which the geometry is set.
    for (const _ of this.geoSteps());
    return this.geometry!
  }

  /**
   * Pauses after each limb so that a caller can spread the work. The result is stored only at the
   * end: a run given up halfway leaves nothing behind, and the next one starts over. Geometry
   * prepared beforehand is taken as it is.
   */
  *geoSteps(): T.Steps {
    if (this.geometry) return
    const prepared = this.c.interieur?.membres as T.LimbGeometry | undefined
    if (prepared) {
      this.geometry = prepared
      return
    }
    const geometry: T.LimbGeometry = {}
    for (const { bones } of Object.values(LIMBS)) {
      for (const bone of bones) geometry[bone] = this.boneGeo(bone)
      yield
    }
    geometry.neck = this.boneGeo('neck')
    this.geometry = geometry
  }

  /**
   * The neck has no part of its own: it is the lower end of the head's, and channels of head or
   * spine concern it. A hand takes in its fingers' channels.
   */
  boneGeo(name: string): T.BoneGeometry {
    const neck = name === 'neck'
    const [kind, side] = name.split('.')
    const concerned = neck ? ['head', 'spine'] : kind === 'hand' ? [name, `fingers.${side}`] : [name]
    const bones = concerned.flatMap(bone => this.boneOf.get(bone) ?? [])
    const part = this.c.parts[(neck ? 'head' : name.replace('.', '_')) as SegmentName]
    // Without sections nothing can be severed, and without a core nothing can break.
    if (!part) return { bones, sections: [], core: [] }

    const [t0, t1] = neck ? NECK_RANGE : LIMB_RANGE
    // One section about every 12.5 mm, both ends included, and never fewer than six. A part 0.4 m
    // long gives 0.9 × 0.4 / 0.0125 = 28.8, hence 29.
    const count = Math.max(6, Math.ceil(((t1 - t0) * part.len) / SECTION_STEP))
    const sections = Array.from({ length: count }, (_, k) => {
      const t = lerp(t0, t1, k / (count - 1))
      const C = part.center(t).clone()
      const p = new Float32Array(RAYS * 4 * 3)
      const w = new Float32Array(RAYS * 4)
      let [rMax, wSum] = [0, 0]
      for (let ray = 0; ray < RAYS; ray++) {
        const angle = ((ray + 0.5) / RAYS) * TAU
        const skin = C.distanceTo(part.point(t, angle, SKIN))
        const dir = part.dir(angle)
        rMax = Math.max(rMax, skin)
        for (let e = 0; e < 4; e++) {
          const i = ray * 4 + e
          // The root spreads the four points of a ray evenly over area and not over length: 0.34,
          // 0.59, 0.77 and 0.91 of the way to the skin. Odd rays are shifted outwards a little, so
          // that neighbours don't line up in rings.
          const r = skin * Math.sqrt((e + 0.5 + (ray % 2 ? 0.25 : 0)) / 4.25)
          p[i * 3] = C.x + dir.x * r
          p[i * 3 + 1] = C.y + dir.y * r
          p[i * 3 + 2] = C.z + dir.z * r
          // A ray stands for a wedge whose area grows with the square of its length, so points on
          // the wide side of a section weigh more.
          w[i] = skin * skin
          wSum += w[i]!
        }
      }
      return { t: round3(t), C, rMax, p, w, wSum }
    })
    // The bone as a chain of points from 0.04 to 0.96 along the part, each with 0.3 of the mean
    // skin distance in eight directions as its radius.
    const core = Array.from({ length: CORE_POINTS }, (_, k) => {
      const t = 0.04 + (0.92 * k) / (CORE_POINTS - 1)
      const C = part.center(t).clone()
      let mean = 0
      for (let a = 0; a < 8; a++) mean += C.distanceTo(part.point(t, (a / 8) * TAU, SKIN)) / 8
      return { t, p: C.toArray() as [number, number, number], r: INJURY_RULES.coreK * mean }
    })
    return { bones, sections, core }
  }

  // ------------------------------------------------------------------------------------------ injuries

  prismsOf(prisms: T.HolePrism[], bones: number[]): T.HolePrism[] {
    // A channel counts for a bone when it names any of the bones concerned and was not healed by
    // `rise`.
    return prisms.filter(
      prism => prism.bones.some(bone => bones.includes(bone)) && !this.healed?.has(prism.hole),
    )
  }

  /** The destroyed share of each section; `wide` counts healed channels too. */
  sections(name: string, prisms: T.HolePrism[], wide = false): Share[] {
    const geometry = this.geo[name]
    if (!geometry) return []
    const { bones } = geometry
    const candidates = wide
      ? prisms.filter(prism => prism.bones.some(bone => bones.includes(bone)))
      : this.prismsOf(prisms, bones)
    const known = this.measured.get(geometry)
    // Compared by identity and order, so a prism must be replaced, not altered, for its change to
    // be seen. The same array is handed back on a match, which `summaryOf` relies on for its own
    // store.
    if (
      known?.prisms.length === candidates.length &&
      known.prisms.every((prism, i) => prism === candidates[i])
    )
      return known.shares
    const shares = geometry.sections.map(section => ({
      t: section.t,
      f: destroyedShare(section, candidates),
    }))
    this.measured.set(geometry, { prisms: candidates, shares })
    return shares
  }

  /** Whether both bones of a leg can still carry. */
  legSound(side: Side, prisms: T.HolePrism[]): boolean {
    // Healed channels count here as well: flesh that is gone carries nothing, even after the body
    // rose. A bone without geometry passes as sound.
    return [`thigh.${side}`, `shin.${side}`].every(bone =>
      this.sections(bone, prisms, true).every(({ f }) => f <= INJURY_RULES.severF),
    )
  }

  fracture(name: string, prisms: T.HolePrism[]): { t: number; d: number } | null {
    const { core = [], bones = [] } = this.geo[name] ?? {}
    if (!core.length) return null
    // Stops at the first stretch of bone that is hit, which need not be the nearest one.
    for (const { hole } of this.prismsOf(prisms, bones)) {
      const { A, B, r, rOut = r } = hole
      for (let k = 1; k < core.length; k++) {
        const a = core[k - 1]!
        const b = core[k]!
        const { distance, s } = segmentDistance(A, B, _a.fromArray(a.p), _b.fromArray(b.p))
        // The channel may widen from `r` to `rOut`, so its radius is taken where it passes
        // closest. With a limb radius of 0.06 the bone has 0.018; a channel of 0.0154 breaks it
        // when its axis comes within 0.0154 + 0.009 = 0.0244.
        if (distance < lerp(r, rOut, s) + INJURY_RULES.coreHit * Math.max(a.r, b.r))
          return { t: (a.t + b.t) / 2, d: distance }
      }
    }
    return null
  }

  /** The first channel through the brain. */
  lethal(prisms: T.HolePrism[]): { t: number; prism: T.HolePrism } | null {
    const { head } = this.c.parts
    const bone = this.boneOf.get('head')
    if (!head || bone === undefined) return null
    const { brainT, brainK } = INJURY_RULES
    for (const prism of this.prismsOf(prisms, [bone])) {
      const { A, B, r, rOut = r } = prism.hole
      // Walks the channel in steps of 4 mm at most; a channel of 0.22 m takes 55.
      const steps = Math.max(2, Math.ceil(A.distanceTo(B) / 0.004))
      for (let i = 0; i <= steps; i++) {
        const s = i / steps
        const p = head.project(_a.lerpVectors(A, B, s))
        if (p.t < brainT[0] || p.t > brainT[1]) continue
        const skin = head.center(p.t).distanceTo(head.point(p.t, p.th, SKIN))
        // Brain radius plus half the channel's: where the skin is 0.09 from the middle, a channel
        // of 0.0154 must pass within 0.054 + 0.0077.
        if (p.r < brainK * skin + 0.5 * lerp(r, rOut, s)) return { t: round3(p.t), prism }
      }
    }
    return null
  }

  region({ A, B, b1 }: T.Hole): T.TraumaRegion {
    const bone = this.c.skeleton.bones[b1]?.name ?? ''
    // The middle of the channel decides, not its entry, and only the first of its two bones is
    // asked.
    const middle = _a.lerpVectors(A, B, 0.5)
    if (bone === 'head') {
      const { head } = this.c.parts
      return head && head.project(middle).t < NECK_RANGE[1] ? 'cou' : 'visage'
    }
    if (bone.startsWith('spine') || bone.startsWith('breast'))
      return middle.y >= this.ribHeight() ? 'thorax' : 'ventre'
    return bone === 'hips' ? 'bassin' : 'membres'
  }

  private ribHeight(): number {
    if (this.ribLine === null) {
      const { waist, neck } = this.c.rig.J
      const slices = this.cavities?.(this.c).thorax?.slices
      // The lowest slice of the measured cavity if there is one, else 35 % of the way from waist
      // to neck. Kept for good, as it depends on the character alone.
      this.ribLine = slices?.at(-1)?.y ?? lerp(waist!.y, neck!.y, 0.35)
    }
    return this.ribLine
  }

  trauma(holes: T.Hole[]): T.InjuryReport['trauma'] {
    const pts: Partial<Record<T.TraumaRegion, number>> = {}
    for (const hole of holes) {
      // Bridges, holes without a bone and healed ones weigh nothing.
      if (hole.bridge || hole.b1 === undefined || this.healed?.has(hole)) continue
      const region = this.region(hole)
      // Points to one decimal, at least half a point. Three times the radius of calibre 1 gives 3;
      // a quarter of it would give 0.3 and is raised to 0.5.
      const points = Math.max(0.5, Math.round((10 * hole.r) / INJURY_RULES.hole1) / 10)
      pts[region] = (pts[region] ?? 0) + points
    }
    let [total, most] = [0, 0]
    let worst: T.TraumaRegion | null = null
    for (const region of Object.keys(pts) as T.TraumaRegion[]) {
      const share = pts[region]! / TRAUMA_CAPACITY[region]
      // Shares of different regions add up, so wounds that none would die of alone can kill
      // together.
      total += share
      // On a tie the region met first stays the worst.
      if (share <= most) continue
      most = share
      worst = region
    }
    return { pts, total, worst }
  }

  // ------------------------------------------------------------------------------------------- verdict

  evaluate(damage: Pick<T.HoleDamage, 'holes' | 'prisms'> | null): T.InjuryReport {
    const prisms = damage?.prisms ?? []
    const limbs = {} as T.InjuryReport['limbs']
    for (const key of LIMB_KEYS) limbs[key] = this.judgeLimb(key, prisms)

    let neckFresh = false
    // Asked only while the neck holds. `rise` clears the death but not this cut, so a second look
    // would behead the risen body again.
    if (!this.sticky.neck) {
      const gone = this.sections('neck', prisms, true).find(({ f }) => f > INJURY_RULES.severF)
      if (gone) {
        neckFresh = true
        this.sticky.neck = { bone: 'head', t: gone.t, f: round3(gone.f) }
        // Replaces a cause set earlier; the causes below only fill in when there is none.
        this.death = { cause: 'décapité' }
      }
    }
    if (!this.death) {
      const brain = this.lethal(prisms)
      if (brain) this.death = { cause: 'tête', t: brain.t }
    }
    const trauma = this.trauma(damage?.holes ?? [])
    // The small margin lets sums of fractions, such as twelve times 1/12, count as full despite
    // rounding.
    if (!this.death && trauma.total >= 1 - 1e-6) {
      const { worst, pts } = trauma
      // A region that is full by itself gives its name to the death. With 3/4 of the chest and 2/6
      // of the belly the total is 1.08, but neither is full, so the cause is `blessures`.
      const alone = worst && pts[worst]! / TRAUMA_CAPACITY[worst] >= 1 - 1e-6
      this.death = { cause: alone ? worst : 'blessures' }
    }
    const legs = [limbs['leg.L'], limbs['leg.R']]
    // One leg freshly lost is enough to fall; otherwise both must be useless or without a foot. A
    // body with one old stump thus stands while the other leg holds.
    const fallen = legs.some(leg => leg.severedLeg) || legs.every(leg => leg.disabled || leg.footGone)
    this.last = {
      dead: Boolean(this.death),
      death: this.death,
      limbs,
      trauma,
      down: !this.death && fallen,
      neck: { sever: this.sticky.neck, fresh: neckFresh },
    }
    return this.last
  }

  private judgeLimb(key: T.LimbKey, prisms: T.HolePrism[]): T.LimbState {
    const { label, bones: names } = LIMBS[key]
    const { limpF, severF } = INJURY_RULES
    const before = this.sticky[key]
    /** Distance from the trunk; what there is not lies beyond everything. */
    const rank = (bone: string | null | undefined) => (bone ? names.indexOf(bone) : names.length)

    const bones: Record<string, T.BoneInjury> = {}
    let from: string | null = null
    let cause: T.InjuryCause | null = null
    const wide: Record<string, Share[]> = {}
    for (const name of names) {
      const sections = this.sections(name, prisms)
      // Severing looks at healed channels too, since holes from before and after rising can
      // together cut a limb through; use of the limb looks at the live ones only. With nothing
      // healed both are the same.
      wide[name] = this.healed?.size ? this.sections(name, prisms, true) : sections
      const fracture = Boolean(this.fracture(name, prisms))
      const { worst, shown } = summaryOf(sections)
      bones[name] = { fracture, worst: round3(worst), sections: shown }
      // The injury nearest to the trunk names the limb's; the loop goes on because the report
      // wants every bone.
      if (from || !(fracture || worst > limpF)) continue
      from = name
      cause = fracture ? 'fracture' : 'chair'
    }
    // An earlier injury stays unless the new one is as near to the trunk or nearer: a broken upper
    // arm is not replaced by a broken forearm.
    if (rank(before.from) < rank(from)) ({ from, cause } = before)

    let fresh: T.SeverPoint | null = null
    for (const name of names) {
      // Goes outwards and stops past the old cut, where nothing is left to lose. On the cut bone
      // itself only a smaller `t` is news: after a cut at 0.5, one at 0.3 counts and one at 0.7
      // does not.
      if (fresh || rank(name) > rank(before.sever?.bone)) break
      const limit = name === before.sever?.bone ? before.sever.t : Infinity
      const gone = wide[name]!.find(({ t, f }) => f > severF && t < limit)
      if (gone) fresh = { bone: name, t: gone.t, f: round3(gone.f) }
    }
    const sever = fresh ?? before.sever
    // A cut nearer to the trunk than the break takes its place as the origin; a break above the
    // cut keeps it.
    if (sever && rank(sever.bone) < rank(from)) {
      from = sever.bone
      cause = 'chair'
    }
    // Stored before any graft is applied, so that taking the graft away brings the stump back.
    this.sticky[key] = { from, cause, sever }

    const state = sever ? 'severed' : from ? 'limp' : 'ok'
    const foot = sever && kindOf(sever.bone) === 'foot'
    // An old cut does not bring the body down by itself, yet through `from` the leg stays disabled
    // unless only the foot is missing.
    const severedLeg = isLeg(key) && Boolean(sever && !foot && !sever.old)
    const limbState: T.LimbState = {
      label,
      state,
      from,
      cause,
      sever,
      fresh: Boolean(fresh),
      disabled: isLeg(key) && (severedLeg || Boolean(from && kindOf(from) !== 'foot')),
      severedLeg,
      footGone: isLeg(key) && Boolean(foot),
      text: `${label} : ${sever ? severedText(key, sever) : heldText(state as 'ok' | 'limp', cause)}`,
      bones,
    }
    const grafted = this.grafts.get(key)
    // A graft holds until a fresh cut lands nearer to the trunk. `state` stays `severed` even so:
    // readers must look at `grafted` to tell the two apart.
    if (grafted && sever && !fresh)
      Object.assign(limbState, {
        from: grafted.limp ? sever.bone : null,
        disabled: false,
        severedLeg: false,
        footGone: false,
        grafted,
        text: `${label} : ${grafted.text}`,
      })
    return limbState
  }

  // --------------------------------------------------------------------------- what others do to a body

  /** Torn off by a monster; the next verdict tells. */
  tear(key: T.CutKey, bone: string, t: number): void {
    if (key === 'neck') {
      // A neck already cut and a death already told are left alone; a limb's record below is
      // overwritten whole.
      this.sticky.neck ??= { bone: 'head', t, f: 1 }
      this.death ??= { cause: 'décapité' }
    } else if (Object.hasOwn(LIMBS, key)) {
      this.sticky[key] = { from: bone, cause: 'chair', sever: { bone, t, f: 1 } }
    }
  }

  /** Gone long ago. */
  amputate(key: T.LimbKey, bone: string, t: number): void {
    if (Object.hasOwn(LIMBS, key))
      this.sticky[key] = { from: bone, cause: 'chair', sever: { bone, t, f: 1, old: true } }
  }

  graft(key: T.LimbKey, record: T.GraftRecord | null): void {
    // Null takes the graft off; either way the change shows at the next verdict.
    if (record) this.grafts.set(key, record)
    else this.grafts.delete(key)
  }

  /** The dead stands up: old wounds no longer count, and limbs that are gone stay gone. */
  rise(damage: T.HoleDamage | null): void {
    this.death = null
    // Must be filled before the new verdict, or the same channels would kill again. Holes added
    // later are not in the set and count as usual.
    this.healed = new Set(damage?.holes)
    for (const key of LIMB_KEYS) {
      const { sever, from, cause } = this.sticky[key]
      // Cuts are kept as old ones, while limbs that were merely limp become whole.
      this.sticky[key] = sever ? { from, cause, sever: { ...sever, old: true } } : unhurt()
    }
    if (damage) this.evaluate(damage)
  }

  /** Death by something else than the channels themselves. */
  bleedOut(cause: T.DeathCause = 'hémorragie'): void {
    this.death ??= { cause }
    // Alters the last report in place, so whoever holds it sees the death without a new verdict.
    if (this.last) Object.assign(this.last, { dead: true, death: this.death, down: false })
  }

  // --------------------------------------------------------------------------------------------- texts

  rows(report: T.InjuryReport | null = this.last, note = ''): T.StatusRow[] {
    if (!report) return []
    const rows: T.StatusRow[] = []
    if (report.dead)
      rows.push({ text: DEATH_TEXTS[report.death?.cause ?? 'tête'] ?? DEATH_TEXTS.tête, kind: 'dead' })
    else if (report.down) rows.push({ text: note ? `À terre (${note})` : 'À terre', kind: 'down' })
    const { pts, total } = report.trauma
    // Limb wounds are named from three points on, though they weigh in the total from the first.
    const shown = (Object.keys(pts) as T.TraumaRegion[]).filter(r => r !== 'membres' || pts[r]! >= 3)
    if (!report.dead && shown.length) {
      const regions = shown.map(
        r => `${REGION_LABELS[r]} ${Math.round(pts[r]! * 10) / 10}/${TRAUMA_CAPACITY[r]}`,
      )
      // The total may pass 1, the text stops at 100 %.
      const percent = Math.round(Math.min(1, total) * 100)
      rows.push({ text: `Gravité ${percent} % : ${regions.join(', ')}`, kind: 'limp' })
    }
    for (const { text, state } of Object.values(report.limbs)) rows.push({ text, kind: state })
    return rows
  }

  lines(report: T.InjuryReport | null = this.last): string[] {
    return this.rows(report).map(({ text }) => text)
  }
}

/**
 * New objects at each call: one shared between judges would carry wounds from body to body.
 */
const intact = (): LimbAssessment['sticky'] => ({
  'arm.L': unhurt(),
  'arm.R': unhurt(),
  'leg.L': unhurt(),
  'leg.R': unhurt(),
  neck: null,
})

/**
 * Keyed by the array itself, so an entry can go once `measured` has replaced it.
 */
const _summaries = new WeakMap<Share[], { worst: number; shown: Share[] }>()

/** A bone's largest share, and all of them as a report gives them. */
function summaryOf(shares: Share[]) {
  let summary = _summaries.get(shares)
  if (!summary) {
    const worst = shares.reduce((most, { f }) => Math.max(most, f), 0)
    _summaries.set(shares, (summary = { worst, shown: shares.map(({ t, f }) => ({ t, f: round3(f) })) }))
  }
  return summary
}

/**
 * Shared between calls to spare an array each time, and emptied before the return so that it holds
 * on to no channel.
 */
const _near: T.HolePrism[] = []

function destroyedShare({ C, rMax, p, w, wSum }: T.BoneSection, prisms: T.HolePrism[]): number {
  let near = 0
  // A coarse test around the whole section first; the costly test of each point then sees only
  // channels that come near.
  for (let k = 0; k < prisms.length; k++)
    if (nearPrism(prisms[k]!, C.x, C.y, C.z, rMax)) _near[near++] = prisms[k]!
  let gone = 0
  for (let i = 0; near && i < w.length; i++) {
    let k = 0
    // Stops at the first channel that holds the point, so overlapping channels don't count it
    // twice. With 96 points of equal weight, 34 inside give 0.354: just over what makes a limb
    // limp.
    while (k < near && !prismContains(_near[k]!, p[i * 3]!, p[i * 3 + 1]!, p[i * 3 + 2]!)) k++
    if (k < near) gone += w[i]!
  }
  _near.length = 0
  return gone / wSum
}

function severedText(key: T.LimbKey, { bone, old }: T.SeverPoint): string {
  // An old stump has one word for all its bones, agreeing with arm or leg; a new one is told by
  // the bone cut.
  return old ? (isLeg(key) ? 'amputée' : 'amputé') : SEVERED_TEXTS[kindOf(bone)]!
}

function heldText(state: 'ok' | 'limp', cause: T.InjuryCause | null): string {
  return LIMB_STATE_TEXTS[state] + (cause ? ` (${INJURY_CAUSES[cause]})` : '')
}

/**
 * Scratch vectors. `fracture` hands `_a` and `_b` to `segmentDistance`, which must therefore write
 * only to the other three.
 */
const _a = new Vector3()
const _b = new Vector3()
const _d1 = new Vector3()
const _d2 = new Vector3()
const _r = new Vector3()

/** The least distance between two segments, and how far along the first it is found. */
function segmentDistance(A: Vector3, B: Vector3, C: Vector3, D: Vector3): { distance: number; s: number } {
  _d1.subVectors(B, A)
  _d2.subVectors(D, C)
  _r.subVectors(A, C)
  const a = _d1.lengthSq()
  const e = _d2.lengthSq()
  const c = _d1.dot(_r)
  const f = _d2.dot(_r)
  // Squared length below which a segment is taken for a point, to avoid dividing by almost
  // nothing.
  const point = 1e-12
  let s = 0
  let t = 0
  if (a > point && e > point) {
    const b = _d1.dot(_d2)
    const spread = a * e - b * b
    // Close to zero for parallel segments, whatever their length. Then `s` stays 0 and the best
    // `t` is sought for that end.
    if (spread > 1e-12 * a * e) s = clamp((b * f - c * e) / spread, 0, 1)
    t = (b * s + f) / e
    // The nearest point lies past an end of the second segment: it is held there, and `s` is
    // solved again for that end.
    if (t < 0 || t > 1) {
      t = clamp(t, 0, 1)
      s = clamp((b * t - c) / a, 0, 1)
    }
  } else if (a > point) s = clamp(-c / a, 0, 1)
  else if (e > point) t = clamp(f / e, 0, 1)
  // `_r` begins as A − C; moving both ends along their segments makes it the gap between the two
  // nearest points.
  return { distance: _r.addScaledVector(_d1, s).addScaledVector(_d2, -t).length(), s }
}
