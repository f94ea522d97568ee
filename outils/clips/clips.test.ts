/*
 * Holds the exported clips to measured limits: first every clip to general ones for timing, jerk
 * and contact with the ground, then single clips to the distances, moments and heights that are
 * written out in the tests. All clips are loaded once before the first test. Most of the named
 * checks pose one shared skeleton and read bones from it, so each reading has to be taken before
 * the next pose; contact and depth are measured on whole bodies instead. Two clips are also
 * generated again from their source movements and compared with the stored text.
 */
import { readFileSync } from 'node:fs'
import { Quaternion, Vector3 } from 'three'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { applyPose } from '../../src/characters/motion/anim'
import {
  loadMixamoAll,
  MIXAMO_EXPORT,
  MIXAMO_MENU,
  type MixamoClipFile,
  mixamoFeetLow,
  mixamoHipsY,
  mixamoInfo,
  mixamoPose,
  mixamoRoot,
} from '../../src/characters/motion/mixamo'
import * as combats from './combats'
import { encode } from './encodeur'
import { makeFigure } from './figure'
import { fetchFromDisk, Person } from './gens'
import * as marches from './marches'
import { measureContact, measureDepth, measureJerk } from './mesure'
import { animate } from './mouvement'

const folder = new URL('../../app/jeu/anims/mixamo/', import.meta.url)
const read = (name: string) => readFileSync(new URL(`${name}.json`, folder), 'utf8')

// The tables of it.each are built before this hook runs, so they may use names and plain numbers,
// but nothing out of a loaded clip. The stubbed fetch is needed only while the clips load.
beforeAll(async () => {
  vi.stubGlobal('fetch', fetchFromDisk)
  await loadMixamoAll()
  vi.unstubAllGlobals()
})

/**
 * Built at module level and not in beforeAll, because the keys also feed an it.each table further
 * down.
 */
const people = Object.fromEntries(
  ['Dada', 'femme', 'lourd', 'lourde', 'petit'].map(who => [who, new Person(who)]),
)
/**
 * Pairs every clip of the menu with two bodies, and cuts the prefix of three characters: "mx.walk"
 * would give ["walk", "Dada"] and ["walk", "femme"].
 */
const ON_BODIES = MIXAMO_MENU.flatMap(([, clips]) => clips).flatMap(([id]) =>
  ['Dada', 'femme'].map(who => [id.slice(3), who]),
)
/** The trunk comes down on the ground, and the toes drag. */
const FALLS = ['roll', 'death']
/** Clips that are meant to leave the ground. */
const LEAVES = /^(run|jump|vault|climb|tread|swim)/

const { bones, L } = makeFigure()
/**
 * Goes back to rest first, so that a bone which the clip doesn't drive can't keep its place from
 * an earlier pose. The world matrices are updated by hand because nothing renders here, and
 * `place` reads them straight afterwards.
 */
const show = (name: string, t: number) => {
  applyPose(bones, 'rest', 0)
  mixamoPose(bones, `mx.${name}`, t, true)
  bones.root.updateMatrixWorld(true)
}
const place = (name: string, bone: string, t: number) => {
  show(name, t)
  return new Vector3().setFromMatrixPosition(bones[bone].matrixWorld)
}
const info = (name: string) => mixamoInfo(`mx.${name}`)!
/**
 * In leg lengths; the tests multiply by L where they compare with the figure's own measure.
 */
const root = (name: string, t: number) => mixamoRoot(`mx.${name}`, t)
/**
 * Thirty samples a second with both ends included. The count is rounded, so the last one may miss
 * `to` a little: 0.36 to 1.55 gives 37 samples and ends at 1.56.
 */
const times = (from: number, to: number) =>
  Array.from({ length: Math.round((to - from) * 30) + 1 }, (_, i) => from + i / 30)

describe('every clip', () => {
  it.each([...MIXAMO_EXPORT])('%s is sound', id => {
    const name = id.slice(3)
    const file: MixamoClipFile = JSON.parse(read(name))
    const { dur, frames, fps, loop } = info(name)
    expect(fps).toBe(30)
    // A loop needs one more interval to get from its last frame back to the first. 33 frames last
    // 1.1 s as a loop, but 32/30 s when played once.
    expect(dur).toBeCloseTo((loop ? frames : frames - 1) / 30, 3)
    expect(file.bones.length).toBeLessThanOrEqual(17)
    expect(measureJerk(id, frames, loop).most).toBeLessThan(0.85)
  })

  it.each(ON_BODIES)('%s keeps %s on the ground, and the hands out of the flesh', (name, who) => {
    const id = `mx.${name}`
    const { frames } = info(name)
    // The game turns the two-handed blow back by as much as the clip turns away.
    const back = name === 'attack_2h' ? (frame: number) => -combats.attack_2h.away!(frame) : undefined
    const { feet, body, hover, slide } = measureContact(people[who], id, frames, back)
    expect(feet.most).toBeLessThan(FALLS.includes(name) ? 0.03 : 0.015)
    expect(body.most).toBeLessThan(FALLS.includes(name) ? 0.08 : 0.015)
    if (!FALLS.includes(name)) expect(slide.most).toBeLessThan(0.15)
    // The pattern is tied to the start of the name only, so jump_run and jump_run_air are let off
    // as well.
    if (!FALLS.includes(name) && !LEAVES.test(name)) expect(hover.most).toBeLessThan(0.04)
    expect(measureDepth(people[who], id, frames).most).toBeLessThan(0.03)
  })

  it('comes out of the keyframe tool as it lies in the game', () => {
    for (const [name, movement] of Object.entries({ walk: marches.walk, hit: combats.hit })) {
      // Compared character by character, final newline included: a change to either movement or to
      // the encoder fails here until the stored clip is written again.
      expect(`${JSON.stringify(encode(movement, animate(movement)))}\n`).toBe(read(name))
    }
  })
})

describe('the clips that the game counts on', () => {
  it.each([
    ['walk', 1.375, 1.25],
    ['run', 2.24, 3.2],
    ['sneak', 1.32, 1.1],
  ])('%s covers its ground in two steps', (name, ground, speed) => {
    const { dur, frames, loop } = info(name)
    expect(loop).toBe(true)
    // The travel of the first frame times the number of frames, which takes the speed to be even
    // throughout. For walk, 1.375 at a speed of 1.25 makes a cycle of 1.1 s, or 33 frames.
    const travelled = (root(name, 1 / 30).z * L * frames).toFixed(2)
    expect(Number(travelled)).toBeCloseTo(ground, 1)
    expect(ground / dur).toBeCloseTo(speed, 2)
    const [left, right] = measureContact(people.Dada, `mx.${name}`, frames).bears
    expect(left / frames).toBeGreaterThan(0.25)
    expect(Math.abs(left - right)).toBeLessThanOrEqual(2)
  })

  it.each(['walk', 'run', 'sneak'])('%s swings each arm forward with the other leg', name => {
    // Positive when the right limb is in front of the left one.
    const ahead = (bone: string, t: number) => place(name, `${bone}.R`, t).z - place(name, `${bone}.L`, t).z
    // The left foot lands at 0, the right one half-way.
    expect(ahead('hand', 0)).toBeGreaterThan(0.25)
    expect(ahead('hand', info(name).dur / 2)).toBeLessThan(-0.25)
    expect(ahead('foot', 0)).toBeLessThan(-0.25)
  })

  it.each(Object.keys(people))('%s gets about with no hand in a thigh, by clip or by formula', who => {
    for (const id of ['mx.walk', 'mx.run', 'mx.sneak', 'walk', 'run', 'walk_sad', 'idle']) {
      // The id is passed as the message, since the loop would otherwise not tell which of the
      // seven motions failed.
      expect(measureDepth(people[who], id, 40).most, id).toBeLessThan(0.012)
    }
    const { feet, hover } = measureContact(people[who], 'mx.walk', info('walk').frames)
    expect(feet.most).toBeLessThan(0.015)
    expect(hover.most).toBeLessThan(0.025)
  })

  it('crouch stays down, and breathes', () => {
    expect(info('crouch').loop).toBe(true)
    const heights = times(0, info('crouch').dur).map(t => place('crouch', 'head', t).y)
    expect(Math.max(...heights)).toBeLessThan(1.25)
    expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(0.004)
  })

  it.each([
    ['jump', 0.53],
    ['jump_run', 0.63],
  ])('%s leaves the ground for as long as the game does', (name, air) => {
    const { takeoff, touchdown, dur } = info(name)
    expect(takeoff).toBeGreaterThanOrEqual(8 / 30)
    // The time in the air has to agree in two places: between the two marks of the whole jump, and
    // in the length of the separate _air clip.
    expect(touchdown! - takeoff!).toBeCloseTo(air, 2)
    expect(dur - touchdown!).toBeGreaterThan(0.4)
    expect(mixamoFeetLow(`mx.${name}`, (takeoff! + touchdown!) / 2)).toBeGreaterThan(0.2)
    expect(info(`${name}_air`).dur).toBeCloseTo(air, 2)
  })

  it('vault carries both feet over the rail at 1.09 leg lengths', () => {
    const all = times(0, info('vault').dur)
    const low = all.map(t => mixamoFeetLow('mx.vault', t))
    const top = Math.max(...low)
    expect(top).toBeCloseTo(1, 1)
    // Takes the moment at which the lower foot is highest, and wants the root within 0.08 of the
    // rail just then.
    expect(Math.abs(root('vault', all[low.indexOf(top)]).z - 1.09)).toBeLessThan(0.08)
    expect((root('vault', 1).z - root('vault', 0).z) * L).toBeCloseTo(1.6, 2)
  })

  it('roll goes once round, head over heels', () => {
    const up = times(0, info('roll').dur).map(t => {
      show('roll', t)
      return new Vector3(0, 1, 0).applyQuaternion(bones.hips.getWorldQuaternion(new Quaternion()))
    })
    const turned = up.slice(1).reduce((sum, v, i) => {
      const step = Math.atan2(v.z, v.y) - Math.atan2(up[i].z, up[i].y)
      // Wraps each step into half a turn either way before adding it. From 170° to -170° the plain
      // difference is -340°, but the wrapped one is 20°; without this the sum would lose a whole
      // turn there.
      return sum + Math.atan2(Math.sin(step), Math.cos(step))
    }, 0)
    expect(turned).toBeCloseTo(2 * Math.PI, 0)
    expect(root('roll', 2).z * L).toBeGreaterThan(2)
  })

  it.each([
    ['dodge_L', 1],
    ['dodge_R', -1],
  ])('%s steps aside', (name, side) => {
    // The sign makes both directions positive: L goes towards +x and R towards -x.
    expect(root(name, 2).x * side * L).toBeGreaterThan(0.8)
    expect(root(name, 2).z).toBeCloseTo(0, 2)
  })

  it('hit staggers back all through the stretch that is played', () => {
    const z = times(0.36, 1.55).map(t => root('hit', t).z)
    // The slice shifts the index by one, so z[i] is the sample just before v.
    z.slice(1).forEach((v, i) => {
      expect(v).toBeLessThanOrEqual(z[i])
    })
    expect(z[0] - z[z.length - 1]).toBeGreaterThan(0.4)
    expect(info('hit').dur).toBeGreaterThan(1.55)
  })

  it.each([
    ['talk', 4],
    ['talk_2', 4],
    ['talk_f', 4.2],
    ['wave', 5.9],
  ])('%s begins and ends with hanging hands, and uses them between', (name, long) => {
    const { dur } = info(name)
    expect(dur).toBeCloseTo(long, 1)
    const height = (t: number) => Math.max(place(name, 'hand.L', t).y, place(name, 'hand.R', t).y)
    const hanging = height(0)
    expect(height(dur)).toBeCloseTo(hanging, 1)
    const most = Math.max(...times(0, dur * 0.8).map(height))
    // A wave has to rise above the head, while the talking clips need only lift a hand 0.15 above
    // where it hangs.
    expect(most).toBeGreaterThan(name === 'wave' ? place(name, 'head', 1).y : hanging + 0.15)
  })

  it.each(['pickup', 'lid'])('%s bends down to it', name => {
    const { dur } = info(name)
    const dip = times(0, dur).map(t => mixamoHipsY(`mx.${name}`, t))
    expect(dip[0] - Math.min(...dip)).toBeGreaterThan(0.05)
    expect(dip[0] - dip[dip.length - 1]).toBeLessThan(0.02)
  })

  it('pickup has the right hand near the floor from 37 to 47 %', () => {
    const { dur } = info('pickup')
    for (const share of [0.37, 0.42, 0.47]) {
      expect(place('pickup', 'hand.R', share * dur).y).toBeLessThan(0.25)
      expect(place('pickup', 'head', share * dur).y).toBeLessThan(0.85)
    }
  })

  it('open has the hand on a handle at 1.35 s, standing', () => {
    expect(info('open').dur).toBeGreaterThanOrEqual(3.1)
    const hand = place('open', 'hand.R', 1.35)
    expect(hand.y).toBeGreaterThan(1)
    expect(hand.y).toBeLessThan(1.2)
    expect(hand.z).toBeGreaterThan(0.35)
    expect(mixamoHipsY('mx.open', 1.35)).toBeGreaterThan(-0.05)
  })

  it.each([
    ['attack_1h', 0.87, 0],
    ['attack_2h', 0.78, 1.5],
  ])('%s strikes before the body at its moment', (name, strike, turn) => {
    expect(info(name).dur).toBeGreaterThanOrEqual(1.6)
    // Turns the hand about the vertical axis to make up for a clip that turns the body away.
    // Heights stay as they are, so only the reach in z depends on it.
    const hand = (t: number) => place(name, 'hand.R', t).applyAxisAngle(new Vector3(0, 1, 0), turn)
    expect(hand(strike).z).toBeGreaterThan(0.45)
    // It comes down from above the shoulder, and is at its fastest about then.
    expect(hand(strike - 0.25).y).toBeGreaterThan(1.5)
    // More than 0.2 in the last tenth of a second, so a slow lowering of the arm doesn't pass as a
    // blow.
    expect(hand(strike - 0.1).y - hand(strike).y).toBeGreaterThan(0.2)
    expect(hand(strike + 0.15).y).toBeLessThan(hand(strike).y)
  })

  it.each(['draw_sword', 'sheathe_sword'])('%s moves the upper body only', name => {
    for (const t of times(0, info(name).dur)) {
      expect(Math.abs(mixamoHipsY(`mx.${name}`, t))).toBeLessThan(0.005)
      expect(mixamoFeetLow(`mx.${name}`, t)).toBeLessThan(0.005)
    }
    // Across the belly, to the left hip.
    const reach = times(0, info(name).dur).map(t => place(name, 'hand.R', t).x)
    // Left is +x, so the right hand must get past the middle of the body.
    expect(Math.max(...reach)).toBeGreaterThan(0.05)
  })
})
