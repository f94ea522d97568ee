/*
 * Drives the real Controls with key, pointer and wheel events from a page helper, then checks the
 * engine's shared state and the calls that reach stubbed arms, range and notes. Each test gets a
 * fresh page and engine, while the spies and the list of notes are shared and emptied beforehand.
 * The page has to come first and the Controls last, because their constructor takes the canvas
 * from the engine and starts listening at once. Aiming and walking are called directly, on
 * positions simple enough to work out by hand.
 */
import { PerspectiveCamera, type Ray, Vector2, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { essaiDada } from '../dev/essai-dada'
import { essaiPage } from '../dev/essai-page'
import type { Engine } from '../types'
import { Controls } from './controls'

let engine: Engine
let state: Engine['state']
let at: ReturnType<typeof essaiPage>
let controls: Controls
const notes: string[] = []
/**
 * A trigger that returns null counts as refused, so each click also goes through the code that may
 * keep it for later.
 */
const calls = { fire: vi.fn(() => null), struggle: vi.fn(() => true), distance: vi.fn(), monster: vi.fn() }

beforeEach(async () => {
  at = essaiPage()
  const dada = await essaiDada()
  engine = dada.engine
  state = engine.state
  notes.length = 0
  // mockClear forgets the calls but keeps the return values given above.
  for (const call of Object.values(calls)) call.mockClear()
  Object.assign(engine, {
    vp: { renderer: { domElement: at.canvas } },
    panels: { showNote: (text: string) => notes.push(text), refreshStatus() {} },
    sound: { unlock() {} },
    arms: { pullTrigger: calls.fire },
    range: { setDistance: calls.distance, spawnMonster: calls.monster },
    weapons: {
      pistol: { slot: 1, name: 'pistolet', recoilT: 0.1 },
      rifle: { slot: 3, name: 'carabine', recoilT: 0.1 },
    },
  })
  Object.assign(engine.life, { struggle: calls.struggle })
  // selectSlot wants a weapon both in the table and among these guns; slots 1 and 3 are filled, so
  // 2 is empty.
  state.guns = { pistol: {}, rifle: {} } as unknown as typeof state.guns
  // Without a target keyDown returns before it reads any walking or command key.
  state.target = state.dada
  controls = new Controls(engine)
})
afterEach(() => vi.unstubAllGlobals())

describe('keys', () => {
  it('moves with both layouts, and lets go when the window does', () => {
    for (const key of ['z', 'Q', 'Shift']) at.down(key)
    expect([...state.keys]).toEqual(['w', 'a', 'shift'])
    at.up('z')
    expect(state.keys.has('w')).toBe(false)
    at.blur()
    expect(state.keys.size).toBe(0)
    expect(state.mouseOff).toBe(true)
  })

  it('leaves the browser its own shortcuts, but none beside the keys of a dodge', () => {
    // Both return before the walking keys are looked up, so S is never held.
    const kept = [{ ctrlKey: true }, { altKey: true }].map(more => at.down('s', more).defaultPrevented)
    expect(kept).toEqual([false, true])
    expect(state.keys.size).toBe(0)
  })

  it('lets go of a key by its place, whatever it writes by then', () => {
    at.down('a', { code: 'KeyA' })
    // The release finds its walking key through the code stored at the press, as the letter no
    // longer matches.
    at.up('æ', 'KeyA')
    for (const code of ['ShiftLeft', 'ShiftRight']) at.down('Shift', { code })
    // Both Shifts stand for one held key, which goes only when no pressed place still maps to it.
    at.up('Shift', 'ShiftLeft')
    expect([...state.keys]).toEqual(['shift'])
    at.up('Shift', 'ShiftRight')
    expect(state.keys.size).toBe(0)
  })

  it('tears at what holds him: one blow for each press, wherever A lies', () => {
    // Pressed before he is held, this one walks; the first blow below has to take it out of the
    // held keys.
    at.down('a')
    Object.assign(engine.life.infest, { held: true })
    at.down('q')
    // A repeat is swallowed without a blow, hence three blows from four presses.
    at.down('q', { repeat: true })
    at.down('ф', { code: 'KeyA' })
    at.down('ArrowRight')
    expect(calls.struggle.mock.calls).toEqual([['L'], ['L'], ['R']])
    expect(state.keys.size).toBe(0)
  })

  it('draws what hangs in a slot, out of the holster too', () => {
    at.down('e')
    expect([state.mode, state.draw], 'stowed before the first picture, it is in its place').toEqual([
      'holster',
      0,
    ])
    // An empty slot returns before anything changes, so the gun stays stowed.
    at.down('2')
    expect(notes).toEqual(['Emplacement 2 : vide'])
    expect(state.mode).toBe('holster')
    at.down('3')
    expect([state.want, state.mode]).toEqual(['rifle', 'ready'])
    // as he runs, or on a French keyboard
    at.down('!', { code: 'Digit1' })
    expect(state.want).toBe('pistol')
  })

  it.each([
    ['ц', 'KeyW', 'w'],
    ['ф', 'KeyA', 'a'],
    ['σ', 'KeyS', 's'],
    ['q', 'KeyA', 'a'],
    ['z', 'KeyW', 'w'],
  ] as const)('%s at the place of %s walks by %s', (key, code, held) => {
    at.down(key, { code })
    expect([...state.keys]).toEqual([held])
    at.up(key, code)
    expect(state.keys.size).toBe(0)
  })

  it('has no range on a map', () => {
    at.down('n')
    expect(calls.monster).toHaveBeenCalledOnce()
    engine.world = {} as Engine['world']
    at.down('n')
    expect(calls.monster).toHaveBeenCalledOnce()
    expect(notes).toEqual(["Sur une carte : cible, monstres et civils viendront à l'étape suivante"])
  })
})

describe('mouse', () => {
  it('takes the pointer with the first click and fires with the next', () => {
    // The first press only asks for the lock and returns before the trigger.
    at.click()
    expect(at.canvas.requestPointerLock).toHaveBeenCalledOnce()
    expect(calls.fire).not.toHaveBeenCalled()
    at.lock(true)
    expect(state.mouse?.toArray()).toEqual([0, 0])
    at.click()
    expect(calls.fire).toHaveBeenCalledOnce()
    at.click(2)
    expect(state.mode).toBe('aim')
    at.click(2)
    expect(state.mode).toBe('ready')
  })

  it('plays on where the browser gives no lock', () => {
    at.click()
    // The lock is still missing, but it has been asked for once, so this press goes on to the
    // trigger.
    at.click()
    expect(calls.fire).toHaveBeenCalledOnce()
    // Without a lock the position counts: three quarters across gives 2 × 0.75 - 1, a quarter down
    // gives 1 - 2 × 0.25.
    at.move({ clientX: 600, clientY: 100 })
    expect(state.mouse?.toArray()).toEqual([0.5, 0.5])
  })

  it('keeps one click for a gun that is on its way, and forgets it with the gun stowed or changed, or too late', () => {
    vi.stubGlobal(
      'PointerEvent',
      class extends Event {
        button = 0
      },
    )
    at.lock(true)
    // At frame 0 stowing would also set the draw to 0, as for someone who arrives with the gun
    // stowed.
    state.frame = 1
    // Returns how many shots the kept click adds: the two direct clicks each reach the trigger and
    // are subtracted.
    const clicks = (meanwhile = () => {}) => {
      calls.fire.mockClear()
      controls.setMode('ready')
      state.pumpT = 0.1
      for (const _ of [0, 1]) at.click()
      controls.letPulledGo()
      meanwhile()
      state.pumpT = Number.POSITIVE_INFINITY
      // The first call presses again and clears the wish, so the second must add nothing.
      for (const _ of [0, 1]) controls.letPulledGo()
      return calls.fire.mock.calls.length - 2
    }
    expect(clicks()).toBe(1)
    expect(clicks(() => controls.setMode('holster'))).toBe(0)
    expect(clicks(() => controls.selectSlot(1))).toBe(0)
    const later = () => {
      // 0.4 s is longer than the third of a second for which a click is kept.
      state.time += 0.4
    }
    expect(clicks(later)).toBe(0)
    // one that the gun's pace refuses is no wish for later
    at.click()
    expect(state.pulled).toBe(false)
  })

  it('freezes the aim while it is free', () => {
    at.lock(true)
    state.aim.set(1, 2, 3)
    // Losing the lock copies the current aim into the forced one; the move after it is ignored
    // while the mouse is free.
    at.lock(false)
    at.move({ clientX: 0, clientY: 0 })
    expect(controls.aimPoint()).toEqual(new Vector3(1, 2, 3))
    at.click()
    expect([state.mouseOff, state.forced]).toEqual([false, null])
    expect(calls.fire).not.toHaveBeenCalled()
  })

  it('turns him from the edges where nobody holds the mouse, and looks round him with the gun stowed', () => {
    state.mouse = new Vector2(0.05, 0)
    expect(controls.turnRate()).toBe(0)
    state.mouse.x = 1
    expect(controls.turnRate()).toBeCloseTo(-1, 9)
    state.gait = 'run'
    expect(2.2 * controls.turnRate()!).toBeCloseTo(-3.2, 9)

    at.lock(true)
    controls.setMode('holster')
    const { yaw } = state.explore
    // 100 pixels turn the view by 0.32, while the huge push upwards stops at the pitch limit of
    // 0.55.
    at.move({ movementX: 100, movementY: -1000 })
    expect(state.explore.yaw).toBeCloseTo(yaw - 0.32, 9)
    expect(state.explore.pitch).toBe(0.55)
    expect(state.mouse?.x).toBe(0)
  })

  it('aims before his feet when the pointer lies on the ground behind him', () => {
    // He stands at the origin facing +z, so this point lies 0.9 behind him. It lacks 1.5 to be 0.6
    // ahead and is moved along his view only: -0.9 + 1.5 = 0.6.
    const point = new Vector3(-0.2, 0, -0.9)
    engine.cameras = { aimCamera: new PerspectiveCamera() } as unknown as Engine['cameras']
    engine.targets = { cast: () => ({ point }) } as unknown as Engine['targets']
    state.mouse = new Vector2(0, -1)
    expect(controls.aimPoint().toArray()).toEqual([-0.2, 0, 0.6])
    point.z = 3
    expect(controls.aimPoint()).toEqual(point)

    // past the target, with nothing to hit
    engine.targets.cast = () => null
    // He is his own target here, so the target's plane runs through him and not 0.6 ahead. The aim
    // falls back to 20 m along the ray: 9 + 20 = 29.
    state.dada!.root.position.z = 12
    engine.cameras.aimCamera.position.z = 9
    engine.cameras.aimCamera.rotation.y = Math.PI
    state.mouse.y = 0
    expect(controls.aimPoint().z).toBeCloseTo(29)
  })

  it('aims past what stands between the camera and him, and at who stands beside him', () => {
    const things = [
      { z: -1.5, kind: 'décor' },
      { z: -0.2, kind: 'monstre', owner: {} },
      { z: 5, kind: 'décor' },
    ]
    // Takes the first thing beyond the ray's origin, so the list must stay sorted by z.
    const cast = ({ origin }: Ray) => {
      const [hit] = things.filter(({ z }) => z > origin.z)
      return hit && { ...hit, distance: hit.z - origin.z, point: new Vector3(0.4, 1, hit.z) }
    }
    const aimCamera = new PerspectiveCamera()
    aimCamera.position.set(0.4, 1, -3)
    aimCamera.rotation.y = Math.PI
    Object.assign(engine, { cameras: { aimCamera }, targets: { cast } })
    state.mouse = new Vector2()
    // The camera is 3 m behind him and the search starts 0.5 m short of him, at z -0.5. That skips
    // the scenery at -1.5 but still finds the monster at -0.2.
    expect(controls.aimPoint().z).toBe(-0.2)
    things.splice(1, 1)
    for (const mode of ['ready', 'aim'] as const) {
      controls.setMode(mode)
      expect(controls.aimPoint().z).toBe(5)
    }
  })

  it('sends the target away, or zooms on a map', () => {
    // Only the sign of the scroll counts, so 3 moves the target by a single step.
    at.wheel(3)
    expect(calls.distance).toHaveBeenCalledWith(7.5)
    engine.world = {} as Engine['world']
    // Twenty steps would bring the zoom to about 0.1, so it stops at the minimum.
    for (let i = 0; i < 20; i++) at.wheel(-3)
    expect(state.camZoom).toBe(0.72)
    // With Shift the sideways scroll stands in for the missing vertical one: 0.72 × 1.12 = 0.8064.
    at.wheel(0, { deltaX: 3, shiftKey: true })
    expect(state.camZoom).toBeCloseTo(0.8064, 9)
  })
})

it('keeps off people, more so with a long gun, and stays on the floor', () => {
  const { position } = state.dada!.root
  const human = new Vector3(0, 0, 0.5)
  engine.civ.standing = () => [human]
  const stand = () => {
    for (let i = 0; i < 9; i++) controls.moveDada(1 / 60)
  }
  stand()
  expect(position.distanceTo(human)).toBeCloseTo(0.65, 9)
  // A pistol with a build keeps him 1.1 from people instead of 0.65.
  engine.weapons.pistol.build = () => null as never
  stand()
  expect(position.distanceTo(human)).toBeCloseTo(1.1, 9)
  // From far outside, a single step brings him back to the edge at -29.
  position.set(0, 0, -40)
  controls.moveDada(1 / 60)
  expect(position.z).toBeCloseTo(-29, 9)
})
