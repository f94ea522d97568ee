// When Dada runs at a low fence or a log, he vaults it.
import type { Vector3 } from 'three'
import type { JumpEdge } from '../../world/types'
import type { VaultingMoves } from '../types'

/** Metres a second below which nobody vaults. */
const RUN_UP = 0.6
/** The ends of an edge are left out. */
const END = 0.03
/** Cosine between Dada's way and the way to the edge. */
const HEAD_ON = 0.55
/** Metres that he clears an edge by. */
const CLEARANCE = 0.18

/** The tag of the colliders that he passes through meanwhile. */
export function vault(
  jumps: readonly JumpEdge[] | undefined,
  position: Vector3,
  velocity: Vector3,
  moves: VaultingMoves,
): string | null {
  if (moves.vaultTag) return moves.vaultTag
  if (!jumps || moves.act || moves.crouch) return null
  const speed = Math.hypot(velocity.x, velocity.z)
  if (speed < RUN_UP) return null
  const { vaultReach } = moves
  for (const { ax, az, bx, bz, r, top, tag } of jumps) {
    const ux = bx - ax
    const uz = bz - az
    const along = ((position.x - ax) * ux + (position.z - az) * uz) / (ux * ux + uz * uz || 1e-9)
    if (along < END || along > 1 - END) continue
    const dx = ax + ux * along - position.x
    const dz = az + uz * along - position.z
    const gap = Math.max(1e-6, Math.hypot(dx, dz))
    if (gap > (vaultReach ? Math.max(vaultReach, r + 0.4) : r + 0.85)) continue
    if ((velocity.x * dx + velocity.z * dz) / (speed * gap) < HEAD_ON) continue
    const distance = 2 * (r + 0.35) + 0.6
    if (moves.vault(top + CLEARANCE, dx / gap, dz / gap, distance, tag, top, gap)) {
      return vaultReach ? tag : null
    }
  }
  return null
}
