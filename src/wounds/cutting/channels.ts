// Turns what a ray crosses into the stretches that it spends inside a body. A body is many shells that run into each
// other, some of them open, under clothes that may have one side only: ways in and out don't simply alternate.

import type { Vector3 } from 'three'
import { BONES } from '../../characters/rig'
import { isSkin } from './cutplane'
import { boneOfHit, type Channel, isWayIn, type SkinCrossing } from './ray'

/** A way out this close behind the way in belongs to a thin shell, not to a body. */
const SHELL = 0.004
const CHANNELS_MAX = 3
/** A gap that a channel bridges within one bone: from nose to cheek, from thumb to palm. */
const GAP = 0.04
/** From a body to the outermost of its clothes, and from a joint's skin to that of the part set into it. */
const LAYERS = 0.15

interface Crossing {
  hit: SkinCrossing
  at: number
  entering: boolean
  bone: string
  /** `arm.L`, `leg.R` and so on; empty for trunk and head. */
  limb: string
  /** Hair, a hat, the tail of a coat. */
  worn: boolean
}

/** Crossings that belong together, in the ray's order. Where a shell is open, it lacks a way in or out. */
type Stretch = Crossing[]

const wayIn = (stretch: Stretch) => stretch.find(({ entering }) => entering)
const wayOut = (stretch: Stretch) => stretch.findLast(({ entering }) => !entering)
const startOf = (stretch: Stretch): number => stretch[0]!.at
const endOf = (stretch: Stretch): number => stretch.at(-1)!.at
const byStart = (a: Stretch, b: Stretch): number => startOf(a) - startOf(b)

function isClosed(stretch: Stretch): boolean {
  const entry = stretch.find(({ entering, worn }) => entering && !worn) ?? wayIn(stretch)
  const exit = wayOut(stretch)
  return Boolean(entry && exit && entry.at <= exit.at)
}

/**
 * At most three channels; `dir` in the frame of the body's mesh. Limbs that lie against each other get one each, and
 * what is worn round a limb is part of its channel.
 */
export function channelsAlong(hits: SkinCrossing[], dir: Vector3): Channel[] {
  const crossings = hits.map(hit => crossingOf(hit, dir))
  const first = wayIn(crossings)
  if (!first) return []
  const flesh = joinAtJoints(stretchesOf(crossings.filter(({ worn }) => !worn))).filter(wayIn)
  const loose = crossings.filter(crossing => crossing.worn && !dress(flesh, crossing))
  // A sheet of cloth doesn't hold a bullet: it shows a hole of its own only where the shot is seen to land.
  const cloth = stretchesOf(loose).filter(stretch => isClosed(stretch) || stretch.includes(first))
  const channels = [...flesh, ...cloth]
    .map(stretch => ({ in: wayIn(stretch)!.hit, out: isClosed(stretch) ? wayOut(stretch)!.hit : null }))
    .filter(channel => !channel.out || channel.out.distance > channel.in.distance + SHELL)
    .sort((a, b) => a.in.distance - b.in.distance)
  return channels.length ? channels.slice(0, CHANNELS_MAX) : [{ in: first.hit, out: null }]
}

function crossingOf(hit: SkinCrossing, dir: Vector3): Crossing {
  const bone = BONES[boneOfHit(hit)]!.name
  const [, arm, leg, side] = /^(?:(upperarm|forearm|hand|fingers)|(thigh|shin|foot))(.*)/.exec(bone) ?? []
  const limb = arm ? `arm${side}` : leg ? `leg${side}` : ''
  const worn = !isSkin(hit.object.geometry, hit.face.a)
  return { hit, at: hit.distance, entering: isWayIn(hit, dir), bone, limb, worn }
}

/** Limb by limb: a stretch goes on while the ray is inside, and over a small gap in the same bone. */
function stretchesOf(crossings: Crossing[]): Stretch[] {
  const stretches: Stretch[] = []
  const open = new Map<string, { stretch: Stretch; depth: number }>()
  for (const crossing of crossings) {
    const { at, entering, bone, limb } = crossing
    let run = open.get(limb)
    const last = run?.stretch.at(-1)
    const anew = entering && !run?.depth && !(last?.bone === bone && at < last.at + GAP)
    if (!run || anew) {
      open.set(limb, (run = { stretch: [], depth: 0 }))
      stretches.push(run.stretch)
    }
    run.stretch.push(crossing)
    run.depth = Math.max(0, run.depth + (entering ? 1 : -1))
  }
  return stretches
}

/** What lies wholly in something else is part of it; so is a thigh of the pelvis, and a shell of the one that closes it. */
function joinAtJoints(stretches: Stretch[]): Stretch[] {
  const joined: Stretch[] = []
  for (const stretch of stretches.sort(byStart)) {
    const last = joined.findLast(other => belongTogether(other, stretch))
    if (last) add(last, ...stretch)
    else joined.push(stretch)
  }
  return joined
}

function belongTogether(first: Stretch, second: Stretch): boolean {
  if (endOf(second) <= endOf(first)) return true
  const gap = startOf(second) - endOf(first)
  if (isClosed(first) && isClosed(second)) return gap < 0 && meetAt(/^thigh/, first, second)
  return (gap < LAYERS || !(wayOut(first) || wayIn(second))) && meetAt(/^(thigh|upperarm)/, first, second)
}

/** Whether one is of the trunk and the other of such a bone. */
function meetAt(bones: RegExp, a: Stretch, b: Stretch): boolean {
  const trunk = (stretch: Stretch) => stretch.some(({ limb }) => !limb)
  const root = (stretch: Stretch) => stretch.some(({ bone }) => bones.test(bone))
  return (trunk(a) && root(b)) || (root(a) && trunk(b))
}

/** Gives a crossing of something worn to the nearest flesh that may wear it; false when there is none. */
function dress(flesh: Stretch[], cloth: Crossing): boolean {
  let nearest: Stretch | null = null
  let least = LAYERS
  for (const stretch of flesh) {
    const bare = stretch.filter(({ worn }) => !worn)
    const away = Math.max(startOf(bare) - cloth.at, cloth.at - endOf(bare))
    // A coat hangs round trunk and legs alike.
    const wears = ({ limb }: Crossing) => limb === cloth.limb || !`${limb}${cloth.limb}`.includes('arm')
    if (away >= least || !(away <= 0 || bare.some(wears))) continue
    nearest = stretch
    least = away
  }
  if (nearest) add(nearest, cloth)
  return nearest !== null
}

function add(stretch: Stretch, ...crossings: Crossing[]): void {
  stretch.push(...crossings)
  stretch.sort((a, b) => a.at - b.at)
}
