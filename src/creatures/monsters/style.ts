// No two monsters move alike: a seed gives each its breath, its stride, its stiff leg and the habit of its arms.
import { TAU } from '../../shared/maths'
import { chance, rng, uniform, weightedPick } from '../../shared/random'
import type { MonsterStyle } from '../types'

const ARM_HABITS = [
  ['hang', 3],
  ['reach1', 2.2],
  ['reach2', 1.2],
  ['clutch', 1],
] as const

/** The fields are drawn in the order in which they stand. */
export function monsterStyle(seed = 1): MonsterStyle {
  const g = rng(seed ^ 0x9e3779b9)
  const within = (a: number, b: number) => uniform(g, a, b)
  const side = () => (chance(g, 0.5) ? 'L' : 'R')
  const sign = () => (chance(g, 0.5) ? 1 : -1)
  return {
    seed,
    breath: within(3.8, 6),
    depth: within(0.85, 1.25),
    gasp: within(0.12, 0.3),
    speed: within(0.4, 0.7),
    period: within(1.8, 2.4),
    step: within(0.24, 0.34),
    knee: within(0.28, 0.5),
    stiff: side(),
    stiffK: within(0.35, 0.9),
    arms: weightedPick(g, ARM_HABITS),
    side: side(),
    lift: within(0.85, 1.15),
    lean: within(0.14, 0.34),
    tilt: sign() * within(0.12, 0.38),
    drop: within(0.06, 0.26),
    list: sign() * within(0, 0.08),
    sway: within(0.7, 1.3),
    lurch: within(0.2, 0.45),
    hop: within(1, 1.25),
    turn: within(0.9, 1.4),
    n: Array.from({ length: 8 }, () => ({
      f1: within(0.13, 0.31),
      f2: within(0.37, 0.71),
      p1: within(0, TAU),
      p2: within(0, TAU),
    })),
  }
}
