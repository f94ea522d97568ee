// Limbs that come off without a shot: torn from a body that lies, by another monster or by the range's button.

import { Quaternion, Vector3 } from 'three'
import { between, chance, pick } from '../../../shared/random'
import type { CutKey, LimbKey, SeveredPiece } from '../../../wounds/types'
import { SIDES } from '../../bones'
import type { Body, MonsterRecord } from '../../types'
import { BONE_CHAINS, segmentOf } from '../chains'
import { rounded } from '../recipe'

export interface TornLimb {
  id: number
  key: LimbKey
  bone: string
  t: number
}

/** `way` is where the piece is thrown, in the world. */
export function tearLimb(
  { c, shooter }: Body,
  key: CutKey,
  { bone, t }: { bone: string; t: number },
  way?: Vector3 | null,
): SeveredPiece | null {
  const { damage, reactor, limbs, pieces } = shooter
  if (!damage || !reactor || !segmentOf(c, bone)) return null
  const dir = way?.clone().applyQuaternion(c.mesh.getWorldQuaternion(new Quaternion()).invert())
  const newest = pieces.at(-1)
  limbs?.tear(key, bone, t)
  shooter.severAt(key, { bone, t }, dir ? { dir, strength: 1 } : null)
  if (key !== 'neck') reactor.setLimp(bone)
  const report = limbs?.evaluate(damage)
  if (report?.dead) reactor.kill({ dir, strength: 0.4, head: 0 })
  else if (report?.down) reactor.fall({ dir, strength: 0.6 })
  shooter.showLimbs()
  return pieces.at(-1) === newest ? null : pieces.at(-1)!
}

/** One or two of the limbs that are still whole. */
export function dismember(m: MonsterRecord): TornLimb[] {
  const whole = SIDES.flatMap(b =>
    (['arm', 'leg'] as const).map(chain => ({ chain, key: b[chain], b })),
  ).filter(({ key }) => !m.tendrils.stump(key))
  const torn: TornLimb[] = []
  for (let left = chance(Math.random, 0.5) ? 1 : 2; left > 0 && whole.length; left--) {
    const [{ chain, key, b }] = whole.splice(Math.floor(Math.random() * whole.length), 1)
    const bone = `${pick(Math.random, BONE_CHAINS[chain].slice(0, 2))}.${b.side}`
    const t = rounded(between(0.35, 0.65), 3)
    const way = new Vector3(b.s, 0.3, between(-0.5, 0.5)).applyQuaternion(m.c.root.quaternion)
    if (tearLimb(m, key, { bone, t }, way.multiplyScalar(0.8))) torn.push({ id: m.id, key, bone, t })
  }
  return torn
}
