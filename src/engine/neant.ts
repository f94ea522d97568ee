// What stands in for the managers of higher floors until they exist: nobody hunts, nothing sounds or glows.
// Only the human target of the range is real, since it must stand, bleed and fall.

import { Vector3, type WebGLRenderer } from 'three'
import { applyPose } from '../characters/motion/anim'
import type { Character } from '../characters/types'
import type { MapWorld } from '../world/types'
import type { ShootMode } from '../wounds/types'
import type * as T from './types'

export class Horde implements T.Horde {
  list: T.MonsterRecord[] = []
  immortal = true
  floorR: number
  collide: T.Horde['collide'] = null
  world: T.WorldRuntime | null = null

  constructor(readonly options: T.HordeOptions) {
    this.floorR = options.floorR
  }

  at(who: { c: Character; shooter: ShootMode }, out = new Vector3()): Vector3 {
    return groundOf(who, out)
  }
  standing(who: { c: Character; shooter: ShootMode }): boolean {
    return stands(who)
  }
  noise(): number {
    return 0
  }
  hurt(): void {}
  spawn(): T.MonsterRecord | null {
    return null
  }
  clear(): void {}
  dismember(): void {}
  lines(): T.ListLine[] {
    return []
  }
  update(): void {}
}

export class Civilians implements T.Civilians {
  list: T.HumanRecord[] = []
  contamination = true
  collide: T.Civilians['collide'] = null
  private time = 0
  private readonly places: Vector3[] = []

  constructor(readonly options: T.CiviliansOptions) {}

  get target(): T.HumanRecord | null {
    return this.list.find(h => h.target) ?? null
  }
  get count(): number {
    return this.list.filter(h => h.on()).length
  }

  setTarget(c: Character, shooter: ShootMode, on: () => boolean): T.HumanRecord {
    const { target } = this
    if (target) return Object.assign(target, { c, shooter, on })
    const human: T.HumanRecord = { c, shooter, name: 'cible', target: true, on }
    this.list.unshift(human)
    return human
  }

  standing(): Vector3[] {
    const dada = this.options.dada()
    this.places.length = 0
    for (const h of this.list) {
      if (!h.on() || !stands(h)) continue
      if (dada && Math.abs(h.c.root.position.y - dada.root.position.y) > 1.6) continue
      this.places.push(h.c.root.position)
    }
    return this.places
  }

  /** The damage model bends the pose, so it follows it. */
  update(step: number): void {
    this.time += step
    for (const { c, shooter, on } of this.list) {
      if (!on()) continue
      const t = shooter.time(this.time)
      applyPose(c.bones, shooter.gait('idle', t), t)
      c.jiggle?.update(step)
      c.root.updateMatrixWorld()
      shooter.update(step)
    }
  }

  late(): void {}
  prey(): T.Prey[] {
    return []
  }
  attacked(): void {}
  alarm(): void {}
  reset(): void {}
  heal(): void {}
  noise(): number {
    return 0
  }
  shot(): void {}
  aimed(): void {}
  spawn(): T.HumanRecord | null {
    return null
  }
  clear(): void {
    this.list = this.list.filter(h => h.target)
  }
  adopt(): T.HumanRecord | null {
    return null
  }
  lines(): T.ListLine[] {
    return []
  }
}

export class People implements T.People {
  list: T.MapPerson[] = []
  constructor(
    readonly world: MapWorld,
    readonly options: { others: () => Vector3[] },
  ) {}
  update(_step: number): void {}
  async load(_progress?: (done: number, total: number) => void): Promise<void> {}
}

export class Infestation implements T.Infestation {
  dada: Character | null = null
  readonly held = false
  readonly grips = new Map<T.MonsterRecord, T.Grip>()
  beat = 0
  constructor(readonly options: { scene: object; horde: T.Horde }) {}
  install(character: Character): void {
    this.dada = character
  }
  update(): void {}
  late(): void {}
  drain(): number {
    return 0
  }
  first(): T.Grip | null {
    return null
  }
  grab(): T.Grip | null {
    return null
  }
  release(): boolean {
    return false
  }
  clear(): void {}
  stats() {
    return { grips: 0, stubs: 0, last: null, spots: 0 }
  }
}

export class SoundKit implements T.SoundKit {
  readonly ctx = null
  unlock(): void {}
  shot(): void {}
  blast(): void {}
  rifle(): void {}
  pump(): void {}
  bolt(): void {}
  clink(): void {}
  burst(): void {}
}

/** Metres at which monsters hear shots and steps. */
export const MONSTER_SENSES = {
  shot: { pistol: 25, rifle: 32, shotgun: 35 },
  steps: { run: 5, walk: 2 },
}

/** An empty map of the ways: everything is free. */
export function navGridOf(_world: MapWorld): T.NavGrid {
  return OPEN_GROUND
}
const OPEN_GROUND: T.NavGrid = {
  libreEntre: () => true,
  degager: () => null,
  vers: (_agent, _position, goal) => goal,
  coince: () => null,
}

export function updateCharacterWetness(
  _step: number,
  _characters: Character[],
  _world: MapWorld | null,
): void {}

/** The glow stage, after every frame. */
export function renderBloom(_renderer: WebGLRenderer, _scene: object, _camera: object): void {}
/** With nothing to switch, the button stays hidden. */
export function bindBloomButton(_button: HTMLElement | null): void {}
export function bindReflectionsToggle(_button: HTMLElement | null): void {}

function stands({ shooter }: { shooter: ShootMode }): boolean {
  return !!shooter.reactor && !shooter.reactor.dead && !shooter.reactor.down
}

/** Under the hips once somebody is down. */
function groundOf({ c, shooter }: { c: Character; shooter: ShootMode }, out: Vector3): Vector3 {
  const lying = shooter.reactor && shooter.reactor.state !== 'up'
  if (lying) out.setFromMatrixPosition(c.bones.hips.matrixWorld)
  else out.copy(c.root.position)
  return out.setY(0)
}
