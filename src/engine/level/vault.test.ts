/*
 * Runs Dada at a log lying from z = 9.4 to 10.6 and checks that the vault starts, ends and lands
 * him clear of the far side.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { finished, meadow } from '../../props/dev/essai-dehors'
import { essaiDada } from '../dev/essai-dada'
import { vault } from './vault'

it('takes Dada over a big log', async () => {
  const { jumps } = finished(
    meadow(
      [20, 20],
      [
        {
          id: 'z',
          type: 'zone',
          kind: 'tronc',
          pts: [
            [4, 9.4],
            [16, 9.4],
            [16, 10.6],
            [4, 10.6],
          ],
        },
      ],
    ),
  )
  const { moves, root, run } = await essaiDada()
  root.position.set(10, 0, 9.05)
  // The call that starts a vault returns the tag only if `moves` has a `vaultReach`; otherwise it
  // returns null.
  expect(vault(jumps, root.position, new Vector3(0, 0, 3), moves)).toBe('saut:z')
  run(3)
  expect(moves.vaultTag).toBeNull()
  expect(root.position.z).toBeGreaterThan(10.6 + 0.25)
})
