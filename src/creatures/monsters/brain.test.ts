/*
 * Runs a monster's brain frame by frame against a hand-made context, and checks its sight and
 * steering on their own. `facing` builds the brain with the context it reads, and `live` runs it
 * for some seconds. Nothing carries out the commands, so a monster told to walk stays put until a
 * test changes `context.pos`. State, clock and cooldown carry over from one `live` to the next, so
 * the order of calls within a test counts.
 */
import { BoxGeometry, Mesh, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import type { BrainContext } from '../types'
import { MonsterBrain } from './brain'
import { MONSTER_SENSES, seesTarget, steerToward } from './senses'

const STEP = 1 / 60
const at = (x: number, z: number) => new Vector3(x, 0, z)
const polar = (far: number, angle: number) => at(far * Math.sin(angle), far * Math.cos(angle))
const ORIGIN = at(0, 0)

/** A monster at the origin that faces +z. */
function facing(prey: Vector3, clear = true) {
  const brain = new MonsterBrain(5)
  // `dada` and `dadaEye` share one vector: moving the prey moves its eyes too.
  const context: BrainContext = {
    pos: at(0, 0),
    yaw: 0,
    eye: ORIGIN,
    gaze: 0,
    clear: () => clear,
    dada: prey,
    dadaEye: prey,
  }
  // The last frame always runs, so `live(0)` is exactly one frame.
  const live = (seconds: number) => {
    for (let t = STEP; t < seconds; t += STEP) brain.update(STEP, context)
    return brain.update(STEP, context)
  }
  return { brain, context, live }
}

// The rows bracket the limits, 14 m and about 0.96 rad. At 0.5 m even a prey behind is noticed,
// and the line is tested only once distance and angle allow sight.
it.each([
  [0.5, Math.PI, true, true, 1],
  [0.5, Math.PI, false, false, 1],
  [13.9, 0.95, true, true, 1],
  [14.1, 0, true, false, 0],
  [5, 0.97, true, false, 0],
])('at %d m and %d rad, line clear %s: seen %s', (far, angle, open, seen, lines) => {
  const clear = vi.fn(() => open)
  expect(seesTarget(ORIGIN, 0, polar(far, angle), MONSTER_SENSES, clear)).toBe(seen)
  expect(clear).toHaveBeenCalledTimes(lines)
})

describe('a brain', () => {
  it('notices, sets off after a moment, strikes, and waits before the next strike', () => {
    const { brain, context, live } = facing(at(0, 5))
    // Sight cuts the wait to 0.6 of `react`: 0.55 falls short of it, 0.55 + 0.15 = 0.7 is past it.
    expect(live(brain.react * 0.55)).toMatchObject({ mode: 'turn', excite: 0.6 })
    expect(live(brain.react * 0.15)).toMatchObject({ mode: 'walk', speed: 1, reach: 0 })
    // Near enough to strike, under 1.3 m, but 0.61 rad is just outside the 0.6 it must face
    // within.
    context.dada.copy(polar(1.2, 0.61))
    expect(live(0.5).mode).toBe('walk')
    context.dada.copy(at(0, 0.85))
    expect(live(0)).toMatchObject({ mode: 'attack', attack: true })
    expect(live(1.35)).toMatchObject({ mode: 'turn', speed: 0, attack: false })
    // The blow ends after 1.25 s and draws a cooldown of 0.3 to 0.9 s; about 0.1 s of it has run
    // by now.
    expect(brain.cool).toBeGreaterThan(0.15)
    live(0.9)
    expect(brain.state).toBe('attack')
  })

  it('stands before its prey until it is its turn to strike', () => {
    const { brain, context, live } = facing(at(0, 0.85))
    let mine = false
    context.turn = () => mine
    expect(live(3)).toMatchObject({ mode: 'turn', reach: 1, attack: false })
    mine = true
    expect(live(0)).toMatchObject({ mode: 'attack', attack: true })
    expect(brain.state).toBe('attack')
  })

  it('walks to a noise though it never saw anybody, searches there, and gives up', () => {
    const { brain, context, live } = facing(at(0, 9), false)
    expect(brain.hear(at(0, 6), 5, ORIGIN)).toBe(false)
    expect(brain.hear(at(0, 6), 25, ORIGIN, 'coup de feu')).toBe(true)
    expect(live(5)).toMatchObject({ mode: 'walk', speed: 1, to: at(0, 6) })
    // Half a metre from the noise is within the 0.9 m that counts as arrival.
    context.pos.z = 5.5
    const { to, speed } = live(0.1)
    expect([brain.state, speed]).toEqual(['search', 0.55])
    expect(to!.distanceTo(at(0, 6))).toBeGreaterThan(0.8)
    live(brain.giveUp)
    expect([brain.state, brain.cause]).toEqual(['idle', null])
  })

  it('gives up a chase after 15 s without sight', () => {
    const { brain, live } = facing(at(0, 9), false)
    brain.hurt(at(0, 9))
    live(14.8)
    expect(brain.state).toBe('chase')
    live(0.4)
    expect(brain.state).toBe('search')
  })

  it('follows a distant shot for as long as the way takes', () => {
    const { brain, context, live } = facing(at(0, 40), false)
    // The way is granted 1.6 * 34 / 0.5 = 108.8 s plus `react`, so the 68 s walked below don't end
    // the chase, though 15 s without sight would otherwise.
    brain.hear(at(0, 34), 35, ORIGIN, 'coup de feu')
    live(34 / brain.pace)
    expect(brain.state).toBe('chase')
    context.pos.z = 33.5
    live(0.1)
    expect(brain.state).toBe('search')
    // Nothing leads there: it doesn't walk against a wall for ever.
    brain.hear(at(0, 34), 35, ORIGIN, 'coup de feu')
    context.pos.z = 0
    live(150)
    expect(brain.state).not.toBe('chase')
  })

  it('sleeps through footsteps, and on under another floor, until the prey is at its side', () => {
    const { brain, context, live } = facing(at(0, 1.7))
    brain.asleep = true
    context.dada.z = 0.5
    // Feet 0.5 m away would wake it, but eyes 3 m up are on another level.
    context.dadaEye = new Vector3(0, 3, 0.5)
    live(1)
    expect(brain.asleep).toBe(true)
    context.dada.z = 1.7
    context.dadaEye = context.dada
    expect(brain.hear(at(0, 0.1), 5, ORIGIN, 'pas')).toBe(false)
    expect(live(1).mode).toBe('idle')
    context.dada.z = 1.5
    live(0)
    expect([brain.asleep, brain.state]).toEqual([false, 'alert'])
  })

  it('is deaf and still while held back, until it is hit', () => {
    const { brain, live } = facing(at(0, 3))
    brain.retenu = true
    expect(brain.hear(at(0, 1), 25, ORIGIN)).toBe(false)
    expect(live(2).mode).toBe('idle')
    brain.hurt(at(0, 3))
    expect(live(0).mode).toBe('walk')
  })

  it('keeps its prey against one that is a little nearer, and whoever shot it against anybody', () => {
    const { brain, context, live } = facing(at(0, 3))
    const entry = (key: string, z: number) => ({ key, name: key, pos: at(0, z), eye: at(0, z) })
    const choice = (z: number) => brain.choose([entry('dada', 3), entry('other', z)], context).key
    // The present prey at 3 m scores 3 * 0.75 - 0.5 = 1.75, so 2.8 loses to it and 1.7 wins.
    expect([choice(2.8), choice(1.7)]).toEqual(['dada', 'other'])
    brain.hurt(at(0, 3))
    expect(choice(1)).toBe('dada')
    live(4.1)
    expect(choice(1)).toBe('other')
    // The only entry is behind its back: it is taken unseen, and `seenT` rises from 0 to the 1.5 s
    // at which a prey counts as lost.
    expect(brain.choose([entry('dada', -5)], context).key).toBe('dada')
    expect(brain.seenT).toBe(1.5)
  })

  it('lies as long as its body does, and grabs nobody meanwhile', () => {
    // The prey is behind it, so that after getting up it sees nobody and stays idle.
    const { brain, context, live } = facing(at(0, -5))
    brain.grab()
    context.down = { dead: false, crawl: true }
    expect(live(1).mode).toBe('down')
    expect([brain.grab(), brain.down?.crawl]).toEqual([false, true])
    context.down = null
    live(0)
    expect([brain.state, brain.down]).toEqual(['idle', null])
  })
})

it('steers round the end of the wall, and away from a neighbour', () => {
  const wall = new Mesh(new BoxGeometry(4, 2, 0.2))
  expect(steerToward(ORIGIN, ORIGIN)).toBeNull()
  // The wall ends at x = -2; the heading leads from (-1, -3) to (-2.7, -0.45), 0.7 m beyond that
  // end.
  expect(steerToward(at(-1, -3), at(0, 3), { wall })).toBeCloseTo(Math.atan2(-1.7, 2.55))
  expect(steerToward(at(4, -3), at(4, 3), { wall })).toBe(0)
  expect(Math.tan(steerToward(ORIGIN, at(0, 5), { others: [at(-0.2, 0)] })!)).toBeCloseTo(1.37, 2)
})
