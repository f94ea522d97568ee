// One frame of one monster: it looks, its brain decides, and the body turns, walks, strikes or crawls.
import { Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { angleDelta, clamp } from '../../shared/maths'
import type { HitReactor } from '../../wounds/types'
import type {
  Backstop,
  BrainContext,
  GaitInput,
  Horde,
  LimbStatuses,
  MonsterRecord,
  MotionCommand,
  PreyEntry,
} from '../types'
import { CHASE_LIMITS } from './brain'
import { STRIKE_DELAY } from './gait'
import { sleepSlump } from './gait-poses'
import { type HitRecoil, limbStatus, recoilOf } from './recoil'
import { bearing, groundDistance, steerToward } from './senses'

/** rad/s that a crawler turns, metres at which it claws, and seconds between two claws. */
const CRAWL_ATTACK = { turn: 0.7, stop: 1.15, grab: 2.2 }
/**
 * Handed to the horde's collide for the root of a crawler.
 */
const CRAWL_RADIUS = 0.3
/** Shares of its rate of turn, and of its speed on a bad leg. */
const SLOWED = { alert: 0.7, recoil: 0.25, lame: 0.85 }
/** Radians beside its heading within which a strike lands. */
const STRIKE_ARC = 1

/** The monster that is being stepped, and its surroundings. */
interface Frame {
  h: Horde
  m: MonsterRecord
  step: number
  wall: Backstop | null
}

/**
 * One set of scratch objects serves all monsters. It holds good only for the step that filled it,
 * so nothing here may be kept, and stepMonster must not run inside itself.
 */
const _frame = {} as Frame
const _context: BrainContext = {
  pos: new Vector3(),
  yaw: 0,
  eye: new Vector3(),
  gaze: 0,
  // Reads `_frame` when it is called and not when it is made, so stepMonster must fill the frame
  // before the brain runs.
  clear: (from, to) => !_frame.h.blocked(from, to, _frame.wall),
  dada: new Vector3(),
  dadaEye: new Vector3(),
  // The `!` leans on think, which gives the monster a prey before it calls brain.update.
  turn: () => _frame.h.blows.take(_frame.m.prey!.key, _frame.m, STRIKE_DELAY),
}
const _down = { dead: false, crawl: false }
const _limbs = {} as LimbStatuses
/**
 * Holds the same object as `_limbs`, so limbStatus, which fills that in place, also refreshes the
 * gait's input.
 */
const _gait: GaitInput = { limbs: _limbs }
const _steering = { others: [] as Vector3[], wall: null as Backstop | null }
const _piece = new Vector3()
const _v = new Vector3()

/**
 * The order matters. limbStatus comes first, because pace, the attack and the pose read `_limbs`.
 * think then sets `_context.down`, which picks between lying and standing. Only a monster on its
 * feet is kept apart from others.
 */
export function stepMonster(
  h: Horde,
  m: MonsterRecord,
  step: number,
  elapsed: number,
  dada: Vector3,
  prey: readonly PreyEntry[],
  wall: Backstop | null,
): void {
  _frame.h = h
  _frame.m = m
  _frame.step = step
  _frame.wall = wall
  limbStatus(m, _limbs)
  const { reactor } = m.shooter
  const recoil = recoilOf(m.shooter, m.reculK ?? 1)
  const command = think(_frame, prey)
  if (reactor && _context.down) lie(_frame, reactor, recoil)
  else {
    stand(_frame, command, recoil)
    h.keepApart(m, dada, wall)
  }
  // Set after the body has moved, so that the floor of the strands follows this frame's height.
  m.tendrils.floor = m.c.root.position.y
  m.update(step, elapsed)
}

/**
 * Refills the shared context from the body as the last frame left it, since the new pose comes
 * later. getWorldDirection also brings the head's world matrix up to date, so the eye is read
 * after it.
 */
function think({ h, m, step }: Frame, offered: readonly PreyEntry[]): MotionCommand {
  const { brain, c } = m
  const { reactor } = m.shooter
  const before = brain.state
  h.at(m, _context.pos)
  c.bones.head.getWorldDirection(_v)
  _context.gaze = Math.atan2(_v.x, _v.z)
  _context.eye.setFromMatrixPosition(c.bones.head.matrixWorld)
  _context.yaw = c.root.rotation.y
  _down.dead = Boolean(reactor?.dead)
  _down.crawl = reactor?.state === 'crawl'
  _context.down = _down.dead || reactor?.down ? _down : null

  // A living monster chooses again each frame and a dead one keeps its prey. A dead one without
  // prey still chooses, because the next lines read `m.prey`.
  if (!_down.dead || !m.prey) m.prey = brain.choose(offered, _context)
  _context.dada = m.prey.pos
  _context.dadaEye = m.prey.eye
  const command = brain.update(step, _context)
  // Compared with the state before the brain ran, so onDown is called on entering the state and
  // not on each frame spent in it.
  if (brain.state === 'down' && before !== 'down') h.onDown(m)
  return command
}

function poseGait(
  { m, step }: Frame,
  speed: number,
  look: number,
  reach: number,
  excite: number,
  rise?: number,
) {
  _gait.speed = speed
  _gait.turn = m.yawRate
  _gait.look = look
  _gait.reach = reach
  _gait.excite = excite
  // Written even when it is undefined, or the rise of the monster stepped before would linger in
  // the shared input.
  _gait.rise = rise
  return m.anim.pose(step, _gait)
}

// -------------------------------------------------------------------------------------------- on its feet

function stand(frame: Frame, command: MotionCommand, recoil: HitRecoil | null): void {
  // overrule changes the command, so it comes before the turn, the speed and the attack that obey
  // it.
  const { m, step } = frame
  const { root, bones } = m.c
  const staggers = Boolean(recoil?.busy)
  overrule(m, command, staggers)
  const error = turn(frame, command, staggers)
  // The error from before the turn brakes the walk by its squared cosine: full speed at 0, a
  // quarter at 60 degrees, none from 90 degrees on.
  const speed = command.mode === 'walk' ? command.speed * pace(m) * Math.max(0, Math.cos(error)) ** 2 : 0
  if (command.attack) m.anim.attack(_limbs)

  const yaw = root.rotation.y
  const look = command.look === null ? 0 : angleDelta(yaw, command.look)
  const { surge, lunge, strike } = poseGait(frame, speed, look, command.reach, command.excite)
  if (m.brain.asleep) sleepSlump(bones, m.brain.time)
  // `surge` scales the walking speed, while `lunge` is added to it and so carries the body forward
  // even when the speed is 0.
  root.position.addScaledVector(_v.set(Math.sin(yaw), 0, Math.cos(yaw)), (speed * surge + lunge) * step)
  if (recoil) root.position.add(recoil.take(_v))
  if (strike) land(frame)
}

/** A limb that it hauls in, and a hit that makes it stagger, come before what the brain wants. */
function overrule({ reasm, anim, brain }: MonsterRecord, command: MotionCommand, staggers: boolean): void {
  // With neither a piece nor a stagger the command stands. Either one stops the walk and the
  // attack. Only a piece also gives a new point to face.
  const piece = reasm?.pick?.piece
  if (!piece && !staggers) return
  command.mode = 'turn'
  command.speed = 0
  command.attack = false
  if (piece) {
    command.to = _piece.copy(piece.bones[piece.cut.bi]!.position).setY(0)
    command.look = null
    command.reach = 0.25
    command.excite = 0.7
  }
  if (!staggers) return
  // Breaks off the blow under way. The brain is sent back to the chase only from an attack, and
  // its cooldown is raised, never shortened: 0.1 becomes 0.4, 1.2 stays.
  anim.attackU = null
  if (brain.state !== 'attack') return
  brain.set('chase')
  brain.cool = Math.max(brain.cool, 0.4)
}

/** Tells how far off its heading was before the turn. */
function turn(frame: Frame, command: MotionCommand, staggers: boolean): number {
  const { m, step } = frame
  const { rotation } = m.c.root
  const wanted = heading(frame, command)
  const error = wanted === null ? 0 : angleDelta(rotation.y, wanted)
  const wary = command.mode === 'turn' && m.state === 'alert'
  // The shares multiply. At a style turn of 1.2 and a step of 1/60 the limit is 0.02 rad, or 0.005
  // when it staggers.
  const most = m.style.turn * (wary ? SLOWED.alert : 1) * (staggers ? SLOWED.recoil : 1) * step
  const change = clamp(error, -most, most)
  rotation.y = angleDelta(0, rotation.y + change)
  // The rate really turned, after the clamp; a step of 0 would divide by zero.
  m.yawRate = step > 0 ? change / step : 0
  return error
}

/**
 * Null means there is nothing to face: turn then reports no error, and a walk goes straight on
 * unbraked. On the spot it takes the plain bearing, and only a walk steers round others and the
 * wall.
 */
function heading({ h, m, wall }: Frame, { mode, to }: MotionCommand): number | null {
  const { pos } = _context
  if (!to) return null
  if (mode !== 'walk') return bearing(pos, to)
  _steering.wall = wall
  // The array is shared, so the neighbours of the monster stepped before must go first.
  _steering.others.length = 0
  for (const other of h.list) if (h.inTheWay(m, other)) _steering.others.push(other.c.root.position)
  return steerToward(pos, h.toward(m, pos, to), _steering)
}

function pace({ style, shooter }: MonsterRecord): number {
  // One bad leg or two cost the same: a speed of 0.6 drops to 0.51 at a cadence of 1.
  const lame = _limbs['leg.L'] !== 'ok' || _limbs['leg.R'] !== 'ok'
  return style.speed * (lame ? SLOWED.lame : 1) * shooter.cadence
}

function land({ h, m, wall }: Frame): void {
  // The prey may have moved since the blow began, so distance, arc and line of sight are tested
  // when it lands. The sight test runs last, only for a blow that passed the others.
  const { position, rotation } = m.c.root
  const prey = m.prey!
  if (groundDistance(position, prey.pos) > CHASE_LIMITS.reach) return
  if (Math.abs(angleDelta(rotation.y, bearing(position, prey.pos))) > STRIKE_ARC) return
  if (!h.blocked(_context.eye, prey.eye, wall)) h.onAttack(m, prey)
}

// ------------------------------------------------------------------------------------------ on the ground

/** The damage model lays corpse and crawl over the rest pose; only rising has a pose of the gait's. */
function lie(frame: Frame, reactor: HitReactor, recoil: HitRecoil | null): void {
  const { m } = frame
  // Cleared before poseGait, which hands it to the gait as the rate of turn.
  m.yawRate = 0
  if (reactor.state === 'rise') poseGait(frame, 0, 0, 0, 0.9, reactor.riseK.u)
  else applyPose(m.c.bones, 'rest', 0)
  if (reactor.state !== 'crawl') return
  if (recoil) m.c.root.position.add(recoil.take(_v))
  crawl(frame, reactor)
}

function crawl({ h, m, step, wall }: Frame, { crawl: crawler }: HitReactor): void {
  // The crawler's position and yaw are in the root's space, so world points go through
  // worldToLocal. The root is recentred and collided first, since both may change that space.
  const { root } = m.c
  const prey = m.prey!
  h.recentre(m)
  h.collide?.(root.position, CRAWL_RADIUS)
  if (!m.brain.retenu) {
    // `aim` is `_v` itself, which the distance below overwrites, so its bearing must be taken
    // first.
    const aim = root.worldToLocal(_v.copy(h.toward(m, _context.pos, prey.pos, false)))
    const most = CRAWL_ATTACK.turn * step * (crawler.speed > 0.02 ? 1 : 0.35)
    crawler.yaw += clamp(angleDelta(crawler.yaw, bearing(crawler.pos, aim)), -most, most)
    const far = groundDistance(crawler.pos, root.worldToLocal(_v.copy(prey.pos)))
    // Leaving here skips the last line, so `rest` is not raised, and the claw timer does not run
    // while the prey is out of reach or hidden.
    if (far > CRAWL_ATTACK.stop || h.blocked(_context.eye, prey.eye, wall)) return
    m.grabT -= step
    // The blow is asked for only once the timer has run out. If it is refused, the timer stays
    // there and the next frame asks again.
    if (m.grabT <= 0 && h.blows.take(prey.key, m)) {
      m.grabT = CRAWL_ATTACK.grab
      h.onAttack(m, prey)
    }
  }
  // Reached when it is held back or has its prey within reach. A longer rest is left as it is.
  crawler.rest = Math.max(crawler.rest, 0.1)
}
