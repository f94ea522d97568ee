// `__fire`, for the console of a page where bodies are shot for testing: shoots at one damage model and reads
// its state.
import { Vector3 } from 'three'
import type { Death, HitReport, InjuryReport, LimbState, SeverPoint, ShootMode } from '../types'

type Point = Vector3 | readonly [number, number, number]

/** How a bone is aimed at. */
interface BoneShot {
  /** Fraction of the way to the next bone. */
  t?: number
  /** Whence the shot comes, seen from the bone; from the camera when missing. */
  from?: Point | null
  /**
   * Metres along the world's axes, added once the aim lies between bone and child, so it does not
   * turn with the bone.
   */
  offset?: Point
  strength?: number
}

interface LimbSummary {
  dead: boolean | undefined
  down: boolean | undefined
  state: string | undefined
  death: Death['cause'] | null
  neck: SeverPoint | null
  lines: string[]
  pieces: string[]
  lastSever: ShootMode['lastSever']
  /**
   * Each limb under its own key, such as `leg.L`. Spread last into the summary, these would
   * replace a fixed entry of the same name.
   */
  [limb: string]: unknown
}

interface FireHook {
  shooter: ShootMode
  ndc(x: number, y: number, strength?: number): HitReport | null
  ray(origin: Point, dir: Point, strength?: number): HitReport | null
  bone(name: string, options?: BoneShot): HitReport | null
  state(): object | undefined
  limbs(full?: boolean): LimbSummary | null
  clear(): void
  loose(): { kind: string; asleep: boolean; pos: number[] }[]
  bleed(seconds: number): object | null
  blood(): object | null
}

declare global {
  var __fire: FireHook | undefined
}

/** Metres from the aim. */
const RANGE = 3

/**
 * Gives a new vector in both cases, so that fireAtBone may normalise and shift it in place without
 * changing what the console passed.
 */
const vector = (p: Point) => ('isVector3' in p ? p.clone() : new Vector3(...p))

/** The last one installed counts. */
export function installFireDebugHook(shooter: ShootMode): void {
  globalThis.__fire = {
    shooter,
    ndc: (x, y, strength) => shooter.fireNDC({ x, y }, strength),
    ray: (origin, dir, strength) => shooter.fireRay(vector(origin), vector(dir), strength),
    bone: (name, options) => fireAtBone(shooter, name, options),
    // Read anew at each call. Without a reactor there is nothing to tell; `limbs` is written after
    // the reactor's own entries and wins over one of that name.
    state: () => {
      const { reactor, limbs } = shooter
      return reactor ? { ...reactor.debug(), limbs: limbs?.last?.limbs ?? null } : undefined
    },
    limbs: (full = false) => summary(shooter, full),
    clear: () => shooter.clearMarks(),
    loose: () =>
      shooter.loose.map(({ kind, asleep, x }) => ({
        kind,
        asleep,
        pos: x.toArray().map(value => Math.round(value * 1000) / 1000),
      })),
    bleed: seconds => shooter.bleed(seconds),
    blood: () => shooter.blood?.debug() ?? null,
  }
}

function fireAtBone(
  shooter: ShootMode,
  name: string,
  { t = 0.5, from = null, offset = [0, 0, 0], strength = 1 }: BoneShot = {},
): HitReport | null {
  shooter.sync()
  const bones = shooter.char?.bones
  // Own keys only, so that a name such as `constructor` ends in the error below and not in
  // something inherited.
  const bone = bones && Object.hasOwn(bones, name) ? bones[name] : null
  if (!bone) throw new Error(`__fire : pas d'os « ${name} »`)
  shooter.char!.root.updateMatrixWorld(true)
  const aim = bone.getWorldPosition(new Vector3())
  // The first child bone counts where there are several. A bone without one is aimed at where it
  // begins, and `t` plays no part.
  const child = bone.children.find(object => 'isBone' in object)
  if (child) aim.lerp(child.getWorldPosition(new Vector3()), t)
  aim.add(vector(offset))
  // Only the direction of `from` counts: [0, 0, 5] starts the shot 3 m from the aim along +z. It
  // must not be zero, or origin and aim coincide and no direction is left.
  const origin = from
    ? vector(from).normalize().multiplyScalar(RANGE).add(aim)
    : shooter.vp.camera.position.clone()
  return shooter.fireRay(origin, aim.sub(origin).normalize(), strength)
}

function summary(shooter: ShootMode, full: boolean): LimbSummary | null {
  const { limbs, damage, reactor, status, pieces, lastSever } = shooter
  // The last verdict serves as long as there is one; judging happens here only when nothing has
  // been judged yet.
  const report: InjuryReport | null = limbs?.last ?? limbs?.evaluate(damage) ?? null
  if (!report) return null
  const shown = status.hidden ? limbs!.lines(report) : [...status.children].map(row => row.textContent ?? '')
  const short = ({ state, from, cause, sever, text }: LimbState) => ({ state, from, cause, sever, text })
  return {
    dead: reactor?.dead,
    down: reactor?.down,
    state: reactor?.state,
    death: report.death?.cause ?? null,
    neck: report.neck.sever,
    lines: shown,
    pieces: pieces.map(({ cut }) => cut.bone),
    lastSever,
    ...Object.fromEntries(
      Object.entries(report.limbs).map(([key, limb]) => [key, full ? limb : short(limb)]),
    ),
  }
}
