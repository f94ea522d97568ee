// A twisted bundle of ligaments between two moving points: a limb that is pulled back on, two bodies that merge, a
// victim that is held. A pale pulse runs along each strand.
import { Vector3 } from 'three'
import { LIGAMENT_COLORS } from '../../../effects/ligament'
import { ramp, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import { mixed } from './grow'
import { bezier, points, rampTube, Tube, tangentAt, transport } from './tube'
import type { TendrilBridge, TendrilHost, TendrilTarget } from './types'

const { sin, cos } = Math
const { dark, red, mid, mid2, tip } = LIGAMENT_COLORS
const POINTS = 12
/** Share of the span that it keeps to the direction of each end. */
const STIFF = 0.32

/**
 * stepBridge resolves both ends into `_a` and `_b`, and centreLine reads them from there.
 */
const _a = new Vector3()
const _b = new Vector3()
const _leave = new Vector3()
const _arrive = new Vector3()
const _tangent = new Vector3()
const _across = new Vector3()
const _side = new Vector3()
/**
 * One centre line serves all bridges: centreLine writes it, and twine must use it before the next
 * bridge is stepped.
 */
const _centre = points(POINTS)

/**
 * The draws come in a fixed order, three colours for each strand, then the phases, then the twist,
 * so a generator with the same seed spins the same bundle. Above four strands each tube has three
 * sides instead of four.
 */
export function spinStrands(K: number, g: Generator): Pick<TendrilBridge, 'K' | 'tubes' | 'ph' | 'twist'> {
  const tubes = Array.from({ length: K }, (_, j) =>
    rampTube(
      new Tube(POINTS, K > 4 ? 3 : 4),
      mixed(dark, red, g()),
      mixed(j % 2 ? mid : red, mid2, 0.5 * g()),
      mixed(dark, mid, g()),
    ),
  )
  const ph = tubes.map(() => TAU * g())
  // Between 1.2 and 2.2 turns over the whole length, to either side.
  return { K, tubes, ph, twist: (g() < 0.5 ? -1 : 1) * (1.2 + g()) }
}

export function stepBridge(host: TendrilHost, bridge: TendrilBridge, time: number): void {
  // If an end can't be found, the points collapse and the radii go to 0: the bundle vanishes but
  // keeps its place in the mesh until the end is back.
  if (host.resolveTarget(bridge.a, _a) && host.resolveTarget(bridge.b, _b)) {
    centreLine(host, bridge, time)
    twine(bridge, time)
    return
  }
  for (const { x, r } of bridge.tubes) {
    for (const p of x) p.set(0, 0, 0)
    r.fill(0)
  }
}

/** It grows from its first end to its second. */
function centreLine(host: TendrilHost, { a, b, dirA, dirB, e, sag }: TendrilBridge, time: number): void {
  // The floor keeps the span above zero when both ends meet.
  const span = Math.max(0.01, _a.distanceTo(_b))
  wayOut(host, a, dirA, _a, _b, _leave)
    .multiplyScalar(STIFF * span)
    .add(_a)
  wayOut(host, b, dirB, _b, _a, _arrive)
    .multiplyScalar(STIFF * span)
    .add(_b)
  for (let k = 0; k < POINTS; k++) {
    // All twelve points are spread over the part that has grown, so the tube lengthens without
    // being laid out anew.
    const q = (k / (POINTS - 1)) * ramp(e)
    // Zero at both ends and equal to the span halfway, so swaying and sagging never pull an end
    // off its point. At a span of 1 and a sag of 0.5 the middle hangs 0.07 lower.
    const slack = span * 4 * q * (1 - q)
    const wave = 0.9 * time + 3 * q
    const p = bezier(_a, _leave, _arrive, _b, q, _centre[k])
    p.x += 0.02 * slack * sin(wave)
    p.y += 0.02 * slack * sin(wave + 2.1) - 0.14 * slack * sag
    p.z += 0.02 * slack * sin(wave + 4.2)
  }
}

function wayOut(
  host: TendrilHost,
  end: TendrilTarget,
  given: TendrilTarget | null,
  here: Vector3,
  there: Vector3,
  out: Vector3,
): Vector3 {
  // A usable given direction comes first, then the normal of the stump it ends on, and last the
  // straight way to the other end. A given direction that can't be resolved skips the stump.
  if (host.resolveTarget(given, out) && out.lengthSq() > 1e-10) return out.normalize()
  const stump = !given && typeof end === 'string' ? host.stump(end) : null
  return stump ? out.copy(stump.N) : out.subVectors(there, here).normalize()
}

function twine({ K, tubes, ph, twist, thickness, e, ref }: TendrilBridge, time: number): void {
  _across.copy(ref)
  for (let k = 0; k < POINTS; k++) {
    _side.crossVectors(tangentAt(_centre, k, _tangent), transport(_across, _tangent))
    // Keeps the first point's frame for the next call, so that the bundle doesn't jump about its
    // axis between frames.
    if (k === 0) ref.copy(_across)
    const u = k / (POINTS - 1)
    // A quarter at the ends and 1 in the middle, so the strands gather where they attach.
    const belly = e > 0 ? 0.25 + 0.75 * Math.sqrt(sin(Math.PI * u)) : 0
    for (let j = 0; j < K; j++) {
      const { x, r, c, base } = tubes[j]
      const angle = (j / K + twist * u) * TAU + 0.35 * time + 0.25 * sin(0.7 * time + ph[j])
      const off = thickness * 0.5 * belly * (0.75 + 0.25 * sin(1.1 * time + ph[j] + 5 * u))
      const pulse = sin(TAU * (2.2 * u - 0.75 * time) + ph[j])
      x[k]
        .copy(_centre[k])
        .addScaledVector(_across, off * cos(angle))
        .addScaledVector(_side, off * sin(angle))
      // The pulse swells a strand by up to 40 percent and thins it as much; only its positive half
      // brightens the colour.
      r[k] = thickness * (0.16 + 0.05 * (j % 2)) * (0.55 + 0.45 * belly) * (1 + 0.4 * pulse)
      c[k].lerpColors(base[k], tip, 0.35 * Math.max(0, pulse) ** 2)
    }
  }
}
