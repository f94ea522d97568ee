// How strands move: each chases a slowly waving shape on springs, stretches and coils towards what it reaches for,
// and stays out of the body and the ground.
import { Vector3 } from 'three'
import { clamp, lerp, ramp, saturate, TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'
import { bezier, tangentAt, transport } from './tube'
import type { Capsule, LyingFibre, TendrilHost, TendrilReach, TendrilStrand } from './types'

const { sin, cos } = Math

/** Rate of the springs at the base and at the tip, per second. */
const SPRING = { base: 34, tip: 10 }
/** A body that moved further than this in one frame takes its strands along at once. */
const JUMP = 1

/**
 * Scratch shared by the whole module. `origin` hands its result to `restShape` through `_base` and
 * `_dir`, while `leaveCapsule` overwrites `_along` and `_off`, so it must not run inside
 * `reachShape`, which still needs both.
 */
const _base = new Vector3()
const _dir = new Vector3()
const _side = new Vector3()
const _curl = new Vector3()
const _wave = new Vector3()
const _off = new Vector3()
const _along = new Vector3()
const _over = new Vector3()
const _beside = new Vector3()
const _leave = new Vector3()
const _arrive = new Vector3()
const _point = new Vector3()

/**
 * Order matters: the springs chase the shape set by `restShape`, a reach bends their result, and
 * collisions come last because they need the final points and radii. A branch starts from its
 * parent's tube, so step the parent first or the branch trails by a frame.
 */
export function stepStrand(host: TendrilHost, strand: TendrilStrand, step: number, clock: number): void {
  const { tube, rest, reach } = strand
  const grow = strand.stump?.grow ?? 1
  restShape(host, strand, grow, clock)
  follow(strand, step)
  const reaching = reach?.found ? ramp(reach.progress / 0.3) : 0
  const stretch = reaching > 0 ? reachShape(strand, reach!, reaching, clock) : 1

  // Thins as it lengthens: a stretch of 2 gives about 0.81, and from about 5.5 on the floor of 0.6
  // holds.
  const scale = clamp(stretch ** -0.3, 0.6, 1) * (1 + 0.3 * (grow - 1))
  for (let i = 0; i < tube.n; i++)
    tube.r[i] = lerp(rest[i], rest[0] * (0.8 - (0.45 * i) / (tube.n - 1)), reaching) * scale
  collide(host, strand)
}

/** Leaves where the strand starts in `_base`, and its way in `_dir`. */
function origin(host: TendrilHost, strand: TendrilStrand): void {
  const skin = host.skin(strand.bi)
  if (strand.kind === 'branch') {
    const { parent, at, side, angle } = strand
    _base.copy(parent.tube.x[at])
    // `tangentAt` fills `_dir` while the arguments are evaluated, so the next line already finds
    // the parent's tangent there. With `_side` a unit vector across it, the cosine and sine mix
    // stays a unit vector.
    transport(_side.copy(side).transformDirection(skin), tangentAt(parent.tube.x, at, _dir))
    _dir.multiplyScalar(cos(angle)).addScaledVector(_side, sin(angle))
  } else {
    _base.copy(strand.base).applyMatrix4(skin)
    _dir.copy(strand.dir).transformDirection(skin)
  }
}

/** A limp strand hangs; a swollen one rises. */
function restShape(host: TendrilHost, strand: TendrilStrand, grow: number, clock: number): void {
  const { agit, mouK } = host
  const { tgt, ph, k } = strand
  const last = tgt.length - 1
  // A `grow` of 1.6 gives 0.5, and 2.2 or more gives 1; a `mouK` of 1 cancels it.
  const swell = (grow > 1.05 ? Math.min(1, (grow - 1) / 1.2) : 0) * (1 - mouK)
  const amp = strand.amp * (1 + 0.6 * (agit - 1)) * (1 - 0.85 * mouK) * (1 + 0.5 * swell)
  const sag = (strand.sag * (1 + 7 * mouK) + 0.25 * mouK) * (1 - 0.8 * swell)
  const curl = strand.curl * (1 + swell) * sin(TAU * strand.cf * clock + ph[2])
  const m = TAU * strand.f * clock
  origin(host, strand)
  _curl.copy(strand.curlAx).transformDirection(host.skin(strand.bi))
  tgt[0].copy(_base)
  for (let i = 1; i <= last; i++) {
    const s = i / last
    _wave.set(
      sin(m + ph[0] + i * k),
      sin(1.13 * m + ph[1] + 0.8 * i * k),
      sin(0.87 * m + ph[2] + 1.2 * i * k),
    )
    _wave.multiplyScalar(amp * (0.35 + s))
    // The minus covers both terms: sag pulls down, swelling adds up to 0.12 upwards at the tip.
    _wave.y -= sag * (0.2 + 0.8 * s) - 0.12 * swell * s
    _wave.addScaledVector(_side.crossVectors(_curl, _dir), curl)
    // `_dir` carries over from point to point, so bends add up towards the tip; normalising keeps
    // each segment at its share of the length.
    tgt[i].copy(tgt[i - 1]).addScaledVector(_dir.add(_wave).normalize(), (strand.len * grow) / last)
  }
}

/** Critically damped, and exact for any step. */
function follow(strand: TendrilStrand, step: number): void {
  const { pos, vel, tgt, tube } = strand
  // `pos[0]` still holds the base of the previous step, as point 0 is pinned to its target.
  const snap = !strand.init || pos[0].distanceTo(tgt[0]) > JUMP
  strand.init = true
  for (let i = 0; i < tube.n; i++) {
    if (snap || i === 0) {
      pos[i].copy(tgt[i])
      vel[i].set(0, 0, 0)
    } else {
      const w = lerp(SPRING.base, SPRING.tip, i / (tube.n - 1))
      const decay = Math.exp(-w * step)
      _off.subVectors(pos[i], tgt[i])
      // `_wave` is (velocity + w · offset) · step and must stay intact for the velocity below.
      // From rest, with offset 1, w 10 and step 0.1, it is 1: the offset becomes 2 · 0.368 = 0.74
      // and the velocity -3.7.
      _wave.copy(vel[i]).addScaledVector(_off, w).multiplyScalar(step)
      pos[i].copy(tgt[i]).addScaledVector(_off.add(_wave), decay)
      vel[i].addScaledVector(_wave, -w).multiplyScalar(decay)
    }
    // Reaches and collisions bend only this copy, so the springs never feel them.
    tube.x[i].copy(pos[i])
  }
}

/** Bends the tube along an arc to the target, winding round its fellows; tells how far that stretches it. */
function reachShape(strand: TendrilStrand, reach: TendrilReach, weight: number, clock: number): number {
  const { stump, goal, grabbed } = reach
  const { tube, ph, rj } = strand
  const extent = ramp((reach.progress - 0.1) / 0.9)
  const length = Math.max(0.05, stump.P.distanceTo(goal))
  _along.subVectors(goal, stump.P).normalize()
  _beside.crossVectors(_along, transport(_over.copy(UP), _along))
  _leave.copy(stump.P).addScaledVector(stump.N, 0.3 * length)
  _arrive.copy(goal).addScaledVector(_along, -0.25 * length)
  _arrive.addScaledVector(_over, 0.14 * length * (1 - 0.6 * extent))
  // Starts each strand at its own root rather than the stump's centre; the offset fades out over
  // the first quarter.
  _off.subVectors(tube.x[0], stump.P)
  const phase =
    (rj / Math.max(1, reach.strands.length)) * TAU + (grabbed ? 1.4 * reach.hold : 0) + 0.6 * clock
  const groping = (grabbed ? 0.12 : 1) * Math.min(0.05, 0.1 * length)

  let path = 0
  for (let i = 1; i < tube.n; i++) {
    const u = i / (tube.n - 1)
    const coil = lerp(0.007, 0.025 + 0.005 * rj, ramp((u * extent - 0.7) / 0.3))
    const angle = phase + (1.3 + 0.3 * (rj % 2)) * u * TAU
    bezier(stump.P, _leave, _arrive, goal, u * extent, _point)
      .addScaledVector(_off, Math.max(0, 1 - u / 0.25))
      .addScaledVector(_over, coil * cos(angle) + groping * u * sin(3.1 * clock + ph[1] + 1.7 * i))
      .addScaledVector(_beside, coil * sin(angle) + groping * u * cos(2.3 * clock + ph[2] + 1.3 * i))
    // The point before is already bent, so this sums the length of the blended line.
    path += tube.x[i].lerp(_point, weight).distanceTo(tube.x[i - 1])
  }
  return 1 + (Math.max(1, path / strand.len) - 1) * weight
}

/** A fibre may enter the part that it grows from. */
function collide({ capsules, floor }: TendrilHost, { kind, bi, tube }: TendrilStrand): void {
  const fibre = kind === 'fiber'
  // Skips the points nearest the root, which would otherwise be pushed off their origin.
  for (let i = fibre ? 1 : 2; i < tube.n; i++) {
    const p = tube.x[i]
    for (const capsule of capsules) if (!fibre || capsule.bi !== bi) leaveCapsule(p, capsule, tube.r[i])
    p.y = Math.max(p.y, floor + tube.r[i])
  }
}

function leaveCapsule(p: Vector3, { A, B, r }: Capsule, margin: number): void {
  const least = r + margin
  if (p.y < Math.min(A.y, B.y) - least || p.y > Math.max(A.y, B.y) + least) return
  _along.subVectors(B, A)
  _off.subVectors(p, A)
  // Clamping to the segment gives the capsule its round ends.
  _off.addScaledVector(_along, -saturate(_off.dot(_along) / _along.lengthSq()))
  const d = _off.length()
  // With `least` 0.12 and `d` 0.08 the factor is 0.5, which moves the point out by the missing
  // 0.04. On the axis there is no way out to choose, so the point stays.
  if (d < least && d > 1e-6) p.addScaledVector(_off, (least - d) / d)
}

/** It heaves on the skin, and lifts its end. */
export function stepLie(host: TendrilHost, lie: LyingFibre, time: number): void {
  const { tube, amp, ph, ph2 } = lie
  const skin = host.skin(lie.bi)
  const a = TAU * lie.f * time
  for (let i = 0; i < tube.n; i++) {
    const u = i / (tube.n - 1)
    // Lifts the last point alone, by 0.2 to 1 times `curl`.
    const end = u === 1 ? lie.curl * (0.6 + 0.4 * sin(1.7 * a + ph2)) : 0
    tube.x[i]
      .copy(lie.pts[i])
      .addScaledVector(lie.nrm[i], amp * u * (0.5 + 0.5 * sin(a + ph + 1.7 * i)) + end)
      .addScaledVector(lie.side[i], 0.35 * amp * u * sin(0.8 * a + ph2 + 1.1 * i))
      .applyMatrix4(skin)
  }
}
