// A critically damped spring: follows a goal without a jerk and without swinging past it.
import type { Sprung } from '../types'

/** `stiffness` a second: half of the way takes 1.7 / `stiffness` seconds. Stable for any step. */
export function pull(sprung: Sprung, goal: number, stiffness: number, step: number): void {
  const off = sprung.at - goal
  const push = (sprung.speed + stiffness * off) * step
  const fall = Math.exp(-stiffness * step)
  sprung.speed = (sprung.speed - stiffness * push) * fall
  sprung.at = goal + (off + push) * fall
}

export function hold(sprung: Sprung, at: number): void {
  sprung.at = at
  sprung.speed = 0
}
