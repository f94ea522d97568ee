// What the springs need to keep swinging hair out of neck, back and arms: a thinned cloud of its vertices.
import { Vector3 } from 'three'
import { BONE_INDEX } from '../rig'
import type { BuildContext, HairCollision, HairLimb, MeshBuilder } from '../types'

const { abs, atan2, hypot, max, PI, round } = Math

/** One sample is kept in each cube of this edge, metres. */
const SPACING = 0.015
/** Vertices that follow the hair bones less than this stay with the head. */
const LEAST_WEIGHT = 0.3
/** Kept between hair and body, metres. */
const GAP = 0.002

const HAIR_1 = BONE_INDEX['hair.1']
const HAIR_2 = BONE_INDEX['hair.2']
const LOCKS = [BONE_INDEX['lock.L'], BONE_INDEX['lock.R']]

interface Sample {
  x: number
  y: number
  z: number
  total: number
  second: number
  /** 0 none, 1 left, 2 right. */
  lock: number
  planar: number
  /** From the neck's axis. */
  reach: number
}

/** `first`: the first vertex after the clearance was taken. Null when no hair hangs loose. */
export function hairCollision(
  builder: MeshBuilder,
  first: number,
  { clearance, rig }: BuildContext,
): HairCollision | null {
  if (!clearance) return null
  const { axis, back, side } = clearance
  const { pos, si, sw } = builder
  const kept = new Map<string, Sample>()
  for (let v = first; v < builder.count; v++) {
    let [w1, w2, ofLock, lock] = [0, 0, 0, 0]
    for (let i = 4 * v; i < 4 * v + 4; i++) {
      if (sw[i] <= 0) continue
      if (si[i] === HAIR_1) w1 += sw[i]
      else if (si[i] === HAIR_2) w2 += sw[i]
      else if (LOCKS.includes(si[i])) {
        ofLock += sw[i]
        lock = 1 + LOCKS.indexOf(si[i])
      }
    }
    const total = lock ? ofLock : w1 + w2
    if (total < LEAST_WEIGHT) continue
    const [x, y, z] = pos.slice(3 * v, 3 * v + 3)
    const [dx, dz] = [x - axis.x, z - axis.z]
    const azimuth = atan2(dx * side.x + dz * side.z, -(dx * back.x + dz * back.z))
    const key = [lock, ...[x, y, z].map(p => round(p / SPACING))].join(' ')
    const reach = hypot(dx, dz)
    const rival = kept.get(key)
    if (rival && rival.reach <= reach) continue
    const planar = !lock && abs(azimuth) >= 0.45 * PI ? 1 : 0
    kept.set(key, { x, y, z, total, second: lock ? 0 : w2, lock, planar, reach })
  }
  if (kept.size === 0) return null

  const samples = [...kept.values()]
    .sort((a, b) => a.lock - b.lock || a.second - b.second)
    .flatMap(s => [s.x, s.y, s.z, s.total, s.second, s.lock, s.planar])
  return {
    samples: new Float32Array(samples),
    neck: axis,
    back,
    side,
    radial: clearance.trunk,
    depth: clearance.trunkBack,
    neckRadial: clearance.neck,
    limbs: (['L', 'R'] as const).flatMap(s => {
      const { [`shoulder_${s}`]: shoulder, [`elbow_${s}`]: elbow, [`wrist_${s}`]: wrist } = rig.J
      const [upper, fore] = [`upperarm.${s}`, `forearm.${s}`]
      const limb = (bones: string[], a: Vector3, b: Vector3): HairLimb => ({
        bones,
        a,
        b,
        r: girth(builder, first, BONE_INDEX[bones[bones.length - 1]], a, b),
      })
      return [limb([upper], shoulder, elbow), limb([upper, fore], elbow, wrist)]
    }),
    gap: GAP,
  }
}

const _along = new Vector3()
const _p = new Vector3()

/** Radius of a dressed limb, away from its joints. */
function girth({ pos, si }: MeshBuilder, count: number, bone: number, a: Vector3, b: Vector3): number {
  _along.subVectors(b, a)
  const length = _along.length()
  _along.normalize()
  let radius = 0
  for (let v = 0; v < count; v++) {
    if (si[4 * v] !== bone) continue
    _p.fromArray(pos, 3 * v).sub(a)
    const along = _p.dot(_along)
    if (along <= 0.2 * length || along >= 0.8 * length) continue
    radius = max(radius, _p.addScaledVector(_along, -along).length())
  }
  return radius
}
