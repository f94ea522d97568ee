/*
 * Drives the moves on a test rig in fixed steps and measures what comes out: speeds, heights,
 * times and how far bones turn from step to step. Each test starts on the fresh rig that
 * `beforeEach` awaits, so no pose or held key carries over. Held keys go in through `hold`, while
 * single presses go through `moves.key` or a move is called directly; `run` then lets time pass,
 * and its callback samples along the way. Many bounds follow from the constants in moves.ts, so
 * changing those numbers shifts what is expected here.
 */
import { Vector3 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { essaiDada, STEP } from '../dev/essai-dada'
import type { HeldKey } from '../types'

let dada: Awaited<ReturnType<typeof essaiDada>>
beforeEach(async () => {
  dada = await essaiDada()
})

const key = (name: string, more: Partial<KeyboardEvent> = {}) =>
  ({ key: name, code: '', preventDefault() {}, ...more }) as KeyboardEvent
/**
 * Replaces the whole set of held keys; called with none, it lets go of everything.
 */
const hold = (...keys: HeldKey[]) => {
  dada.state.keys.clear()
  for (const k of keys) dada.state.keys.add(k)
}
const speed = () => Math.hypot(dada.state.vel.x, dada.state.vel.z)
const feet = () =>
  (['L', 'R'] as const).map(side =>
    new Vector3().setFromMatrixPosition(dada.bones[`foot.${side}`].matrixWorld),
  )

describe('jumps', () => {
  it('leaves a run at 3.8 m/s, half a metre high, and once for each press', () => {
    const { moves, state, run } = dada
    hold('w', 'shift')
    run(0.13)
    expect(speed()).toBeGreaterThan(1.8)
    // Above JUMP.run, so it counts as a running jump, yet below JUMP.vRun, so the take-off has to
    // raise 2 m/s to 3.8.
    state.vel.set(0, 0, 2)
    expect(moves.key(key(' '))).toBe(true)
    let apex = 0
    let flown = 0
    let launch = 0
    run(2, () => {
      apex = Math.max(apex, moves.y)
      if (moves.y > 0) flown += STEP
      if (moves.y > 0 && !launch) launch = speed()
    })
    expect(launch).toBeCloseTo(3.8, 5)
    // 3.1² / (2 · 9.81) gives 0.49 m, and 2 · 3.1 / 9.81 gives 0.63 s in the air; fixed steps come
    // out slightly lower.
    expect(apex).toBeGreaterThan(0.46)
    expect(apex).toBeLessThan(0.49)
    expect(flown).toBeCloseTo(0.62, 1)

    // `spaceHeld` is still set from the first press, so this one starts nothing until `letGo`
    // clears it.
    moves.key(key(' '))
    expect(moves.act, 'still held').toBeNull()
    moves.letGo(key(' '))
    moves.key(key(' '))
    expect(moves.act).not.toBeNull()
  })

  it('jumps on the spot when he walks backwards, and steers little in the air', () => {
    const { moves, run } = dada
    hold('s')
    run(1)
    moves.jump()
    expect(moves.act?.name).toBe('mx.jump')
    hold('w', 'shift')
    // At most 0.27 s before take-off and then 0.53 s of flight: at 0.7 s he has not landed yet.
    run(0.7)
    expect(moves.y).toBeGreaterThan(0)
    expect(speed()).toBeLessThan(1.5)
  })
})

describe('close to the ground', () => {
  it('sneaks slowly, rolls and stays down; whoever runs stands up', () => {
    const { moves, notes, run } = dada
    moves.key(key('c'))
    hold('w')
    run(1)
    expect(speed()).toBeCloseTo(0.95, 2)
    moves.key(key(' '))
    expect(moves.act?.kind).toBe('roll')
    run(0.1)
    // He comes from 0.95 m/s, which the roll raises to its minimum of 2.8.
    expect(speed()).toBeGreaterThan(2.5)
    run(1.5)
    expect([moves.act, moves.crouch]).toEqual([null, true])
    hold('w', 'shift')
    run(0.5)
    expect(moves.crouch).toBe(false)
    expect(notes.at(-1)).toBe('Debout')
    expect(speed()).toBeGreaterThan(3)
  })

  it('dodges to his side; the gun waits until the arms are back on it', () => {
    const { moves, root, run } = dada
    moves.key(key('q', { altKey: true }))
    run(0.4)
    expect(moves.suspended).toBe(true)
    while (moves.act) run(STEP)
    expect(root.position.x, 'to the left').toBeGreaterThan(0.8)
    // After the move `aimK` climbs from 0 to 0.98, which takes 0.98 · 0.3 = 0.294 s; only then is
    // `suspended` false.
    let waited = 0
    while (moves.suspended) run(STEP, () => (waited += STEP))
    expect(waited).toBeGreaterThan(0.27)
    expect(waited).toBeLessThan(0.33)
  })

  it('vaults in step with the clip: lower over a log, higher over a tall fence', () => {
    const { moves, run } = dada
    const cross = (top: number) => {
      // A finished vault leaves 0.25 s of waiting behind, in which the next would be refused.
      moves.cool = 0
      moves.vault(top + 0.18, 0, 1, 1.5, 'saut', top, 0.6)
      expect(moves.vaultTag).toBe('saut')
      const heights: number[] = []
      while (moves.act) run(STEP, () => heights.push(moves.y))
      expect(moves.y).toBe(0)
      // The offset furthest from zero, with its sign: negative over something low, positive over
      // something tall.
      return heights.reduce((a, b) => (Math.abs(b) > Math.abs(a) ? b : a))
    }
    const leg = moves.vaultReach! / 1.09
    // 0.66 is the top plus VAULT.clear, 0.5 + 0.16. At 0.8 neither drop nor lift applies, which
    // holds for legs between 0.8 and 0.96 m.
    expect(cross(0.5)).toBeCloseTo(-(leg - 0.66), 1)
    expect(cross(0.8)).toBeCloseTo(0, 5)
    expect(cross(1.1)).toBeGreaterThan(0.1)
  })
})

it('gestures call back once, squat on the way, and end where they were told', () => {
  const { moves, bones, run } = dada
  const times: number[] = []
  // `act` is still set while the callback runs, so its time can be read.
  moves.gesture('mx.crouch', { to: 1, at: 0.5, low: 0.3, onAt: () => times.push(moves.act!.t) })
  run(0.45)
  const low = bones.hips.position.y
  run(0.5)
  expect(bones.hips.position.y).toBeGreaterThan(low + 0.15)
  run(0.2)
  expect(moves.act).toBeNull()
  expect(times).toHaveLength(1)
  expect(times[0]).toBeCloseTo(0.5, 1)
})

describe('what the eye sees', () => {
  it.each([
    ['ahead', ['w'], 0.15],
    ['aside', ['a'], 0.15],
    ['back to the right', ['s', 'd'], 0.15],
    ['running', ['w', 'shift'], 0.75],
  ] as [string, HeldKey[], number][])('%s: the foot he stands on stays where it is', (_name, keys, most) => {
    hold(...keys)
    dada.run(1)
    const ground = 0.005 + Math.min(...feet().map(f => f.y))
    let before = feet()
    let planted = 0
    let slid = 0
    dada.run(2, () => {
      const now = feet()
      for (const side of [0, 1]) {
        // The foot must be down at both ends of the step, or part of its swing would count as
        // sliding.
        if (before[side].y > ground || now[side].y > ground) continue
        planted++
        slid += before[side].distanceTo(now[side]) / STEP
      }
      before = now
    })
    expect(planted).toBeGreaterThan(20)
    // Metres a second: as it touches down and leaves, it moves a little.
    expect(slid / planted).toBeLessThan(most)
  })

  it('goes from one thing to the next without a jump of any bone', () => {
    const { moves, bones, run } = dada
    let before: Record<string, number[]> | null = null
    let worst = 0
    let where = ''
    const watch = (what: string) => () => {
      const now: Record<string, number[]> = {}
      for (const name in bones) {
        const q = (now[name] = bones[name].quaternion.toArray())
        const p = before?.[name]
        if (!p) continue
        // The angle between two rotations is twice the arc cosine of their dot product. `abs`
        // because q and -q are the same rotation, `min` because a product rounded above 1 would
        // give NaN.
        const turn = 2 * Math.acos(Math.min(1, Math.abs(q.reduce((sum, x, i) => sum + x * p[i], 0))))
        if (turn > worst) {
          worst = turn
          where = `${what}: ${name} ${turn.toFixed(2)}`
        }
      }
      before = now
    }
    // `before` outlives the call, so the first step of a stretch is compared with the last step of
    // the one before it, across the change of pose.
    const go = (what: string, seconds: number, ...keys: HeldKey[]) => {
      hold(...keys)
      run(seconds, watch(what))
    }
    go('stands', 0.5)
    go('walks', 0.73, 'w')
    go('runs', 0.61, 'w', 'shift')
    go('walks on', 0.37, 'w')
    go('left', 0.5, 'a')
    go('right', 0.5, 'd')
    go('back', 0.5, 's')
    go('stops', 0.6)
    moves.toggleCrouch()
    go('crouches', 0.5)
    go('sneaks', 0.9, 'w')
    moves.roll()
    go('rolls', 1.6, 'w')
    moves.jump()
    go('jumps', 2.2)
    go('runs', 0.5, 'w', 'shift')
    moves.jump()
    go('leaps', 2.2, 'w', 'shift')
    moves.dodge('R')
    go('dodges', 1.4)
    // In 1/60 s; he drops into the crouch at 0.48.
    expect(worst, where).toBeLessThan(0.5)
  })
})
