import { Group, PerspectiveCamera, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { applyPose } from '../../characters/motion/anim'
import { makeMannequin } from '../../wounds/dev/mannequin'
import { maskLayers } from '../render/see-through'
import type { Grip, GripKind, Horde, MonsterRecord, WorldRuntime } from '../types'
import { Life } from './life'

const STEP = 1 / 60

/** A page whose elements remember what was written into them; the heart's screen is missing. */
function page() {
  const elements = new Map<
    string,
    { textContent: string; className: string; hidden: boolean; style: object }
  >()
  vi.stubGlobal('document', {
    getElementById(id: string) {
      if (id === 'ecg') return null
      if (!elements.has(id))
        elements.set(id, {
          textContent: '',
          className: '',
          hidden: true,
          style: {
            setProperty(name: string, value: string) {
              Object.assign(this, { [name]: value })
            },
          },
          ...{ classList: { toggle() {} }, addEventListener() {} },
        })
      return elements.get(id)
    },
  })
  return (id: string) => elements.get(id)!
}

function monster(x = 0, z = 1): MonsterRecord {
  const root = new Group()
  root.position.set(x, 0, z)
  const brain = { state: 'chase', goal: null, cool: 0, set: (state: string) => void (brain.state = state) }
  return { c: { root }, brain, grabCool: 9, id: 'm' } as unknown as MonsterRecord
}

/** Holds him for as long as nobody tells it to let go. */
class Holder {
  dada = null
  grips = new Map<MonsterRecord, Grip>()
  willing = true
  rate = 0
  beat = 0
  reasons: string[] = []
  get held() {
    return this.grips.size > 0
  }
  install() {}
  update() {}
  late() {}
  drain = () => (this.held ? this.rate : 0)
  first = () => [...this.grips.values()][0] ?? null
  grab(m: MonsterRecord, { kind, feed = false }: { kind: GripKind; feed?: boolean }) {
    if (!this.willing) return null
    const grip = { m, kind, feed, links: [], rate: this.rate }
    this.grips.set(m, grip as never)
    return grip
  }
  release(m: MonsterRecord, reason: string) {
    this.reasons.push(reason)
    return this.grips.delete(m)
  }
  clear() {
    this.grips.clear()
  }
  stats = () => ({ grips: this.grips.size, stubs: 0, last: null, spots: 0 })
}

let life: Life
let holder: Holder
let horde: Horde
let shown: ReturnType<typeof page>
const dada = makeMannequin()
const gun = new Group()

beforeEach(() => {
  shown = page()
  horde = { list: [], floorR: 30, world: null, standing: () => true } as unknown as Horde
  applyPose(dada.bones, 'rest', 0)
  dada.root.position.set(0, 0, 0)
  dada.root.rotation.y = 0
  dada.root.updateMatrixWorld(true)
  const vp = { stage: new Group(), camera: new PerspectiveCamera() }
  life = new Life({ vp: vp as never, horde, dada: () => dada, dropGun: () => gun })
  holder = new Holder()
  life.infest = holder as never
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const run = (seconds: number) => {
  for (let t = STEP / 2; t < seconds; t += STEP) {
    life.update(STEP)
    life.pose(STEP)
  }
}

describe('health', () => {
  it.each([
    [100, 'Bien', 'cond st-fine', '#58d05c'],
    [66, 'Attention', 'cond st-caution', '#e8c33a'],
    [50, 'Attention', 'cond st-caution low', '#e8892a'],
    [33, 'Danger', 'cond st-danger', '#e8392e'],
    ['what', 'Mort', 'cond st-dead', '#8a2a24'],
  ])('shows %s as %s', (health, label, classes, colour) => {
    life.set(health)
    expect(shown('cond-label').textContent).toBe(label)
    expect(shown('cond').className).toBe(classes)
    expect(shown('cond').style).toMatchObject({ '--cond': colour })
  })

  it('takes nothing from the invincible, who still feel it', () => {
    life.setInvincible(true)
    expect(life.hurt(30)).toBe(0)
    expect([life.hp, life.flashK, life.shakeK]).toEqual([100, 1, 0.8])
    expect(life.jolt.om.length()).toBeGreaterThan(2)
    expect(shown('god').textContent).toBe('Invincible : oui')
    life.setInvincible(false)
    expect([life.hurt(30), life.hurt(Number.NaN), life.hurt(90), life.hurt(1)]).toEqual([30, 0, 70, 0])
    expect(life.dead).toBe(true)
  })
})

describe('attacks', () => {
  it.each([
    ['swipe', 'chase', false, 'Griffé !', 6, 10],
    ['swipe', 'chase', true, 'Agrippé !', 6, 10],
    ['bite', 'chase', false, 'Mordu !', 10, 15],
    ['bite', 'chase', true, 'Mordu, agrippé !', 10, 15],
    ['both', 'chase', false, 'Griffé !', 6, 10],
    ['both', 'chase', true, 'Agrippé !', 3, 5],
    ['both', 'down', true, 'Griffé !', 4, 7],
  ])('%s by one that is in state %s, willing to hold %s: %s', (kind, state, willing, text, least, most) => {
    const m = monster()
    Object.assign(m, { anim: { kind } })
    Object.assign(m.brain, { state })
    holder.willing = willing
    vi.spyOn(Math, 'random').mockReturnValue(0.1)
    expect(life.attack(m)).toBe(text)
    expect(100 - life.hp).toBeCloseTo(least + 0.1 * (most - least))
    expect(holder.held).toBe(willing && state !== 'down')
  })

  it('feeds on the dead, without a word', () => {
    life.set(0)
    expect(life.attack(monster())).toBeNull()
    expect(holder.first()).toMatchObject({ kind: 'both', feed: true })
  })
})

describe('the struggle', () => {
  const taps = (sides: string) => {
    for (const [i, side] of [...sides].entries()) if (life.struggle(side as 'L' | 'R')) return i + 1
    return null
  }

  it.each([
    [100, 'LRLRLRLRLRLR', 6],
    [1, 'LRLRLRLRLRLR', 10],
    // the first counts whole, each repeated one half
    [100, 'LLLLLLLLLLLL', 11],
  ])('at %i health, %s frees him at the %ith tap', (health, sides, needed) => {
    life.set(health)
    holder.grab(monster(), { kind: 'both' })
    expect(taps(sides)).toBe(needed)
    expect(holder.reasons).toEqual(['struggle'])
    expect(life.slow).toBe(1)
  })

  it('forgets taps with time, and drains him until he dies of it', () => {
    holder.rate = 8
    holder.grab(monster(), { kind: 'both' })
    expect(life.slow).toBe(0.32)
    taps('LRL')
    run(1)
    expect(life.taps).toBeCloseTo(1.9)
    expect(life.hp).toBeCloseTo(92)
    expect(shown('struggle').hidden).toBe(false)
    life.set(1)
    run(0.2)
    expect(life.dead).toBe(true)
    expect(shown('struggle').hidden).toBe(true)
  })
})

describe('death', () => {
  it('lets him fall away from who killed him, and keeps the camera over him', () => {
    const camera = new PerspectiveCamera()
    camera.position.set(0.3, 1.6, -2.5)
    life.hurt(200, monster(0, 1))
    expect([life.slow, life.reactor?.dead]).toEqual([0, true])
    for (let i = 0; i < 240; i++) {
      camera.position.set(0.3, 1.6, -2.5)
      run(STEP)
      life.camera(camera, STEP)
    }
    const hips = life.at()!
    expect(dada.bones.hips.getWorldPosition(new Vector3()).y).toBeLessThan(0.4)
    expect(dada.bones.head.getWorldPosition(new Vector3()).z).toBeLessThan(-0.5)
    expect(camera.position.y).toBeGreaterThan(3)
    expect(Math.hypot(camera.position.x - hips.x, camera.position.z - hips.z)).toBeCloseTo(2.1, 0)
  })

  it('lies where he fell to, a storey below, for those who come to feed', () => {
    const ledge = (_x: number, z: number) => (z > -0.2 ? 4 : 1)
    horde.world = {} as WorldRuntime
    life = new Life({ vp: life.vp as never, horde, dada: () => dada, ground: ledge })
    life.infest = holder as never
    dada.root.position.y = 4
    dada.root.updateMatrixWorld(true)
    expect(life.at()).toBeNull()
    life.hurt(200, monster(0, 1))
    expect(life.at()!.y).toBe(4)
    run(4)
    expect([life.at()!.y, dada.root.position.y]).toEqual([1, 4])
  })

  it('shows the gun that falls from his hand, though he was looking through its scope', () => {
    dada.bones['hand.R'].add(gun)
    maskLayers(dada.mesh, true)
    life.set(0)
    expect([gun.parent, gun.layers.mask, dada.mesh.layers.mask]).toEqual([life.vp.stage, 1, 1])
  })

  it.each([
    ['on the range', null],
    ['on a map', 40],
  ])('%s he stands up again with room around him', (_where, height) => {
    const near = monster(0, 1)
    const far = monster(8, 0)
    horde.list.push(near, far)
    // the range has a floor of 30 m, a map none
    dada.root.position.set(height ? 300 : 0, height ?? 0, 0)
    for (const m of horde.list) m.c.root.position.add(dada.root.position)
    const collide = vi.fn((point: Vector3) => point.setY(41))
    if (height) horde.world = { collide } as unknown as WorldRuntime
    life.set(0)
    life.restart()
    const way = near.c.root.position.clone().sub(dada.root.position)
    expect(Math.hypot(way.x, way.z)).toBeGreaterThanOrEqual(5)
    expect(Math.hypot(way.x, way.z)).toBeLessThanOrEqual(6.5)
    expect(near.c.root.position.y).toBe(height ? 41 : 0)
    expect(Math.abs(near.c.root.rotation.y)).toBeCloseTo(Math.PI)
    expect([near.brain.state, near.brain.cool, near.grabCool]).toEqual(['alert', 1, 2])
    expect([far.brain.state, collide.mock.calls.length]).toEqual(['chase', height ? 1 : 0])
    expect([life.hp, life.reactor, life.hurt(10)]).toEqual([100, null, 0])
    run(2.1)
    expect(life.hurt(10)).toBe(10)
  })
})
