/*
 * Puts ShootMode through shots, scratches, amputations and bleeding on a mannequin in a browser
 * page, and checks both the damage and what healing or disposal leaves. A fresh body, canvas,
 * camera and shooter are built before each test and shared through module variables. A shot
 * returns its report at once, but marks, severed limbs and falls follow in later frames. The tests
 * therefore advance time by hand, with step and settle, before they look at those results. Calling
 * sync completes such pending work without a frame.
 */
import { PerspectiveCamera, Scene, Vector3, Vector4, WebGLRenderer } from 'three'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Character } from '../characters/types'
import { addPatch, OCCLUSION_PATCH } from '../shared/patch'
import { dropBleed } from './blood/marks'
import { makeMannequin } from './dev/mannequin'
import { ShootMode } from './shoot'
import type { BodyReport } from './types'

/**
 * The shooter reads this variable through a callback, so a test can swap in another body or null
 * and the shooter sees it on its next look.
 */
let body: Character | null
let shooter: ShootMode
let canvas: HTMLCanvasElement

beforeEach(() => {
  body = makeMannequin()
  const container = document.createElement('div')
  canvas = document.createElement('canvas')
  // Fixed position and size make pointer coordinates predictable: the middle is clientX 10 + 200 /
  // 2 = 110 and clientY 20 + 100 / 2 = 70. The 2:1 shape matches the camera's aspect.
  canvas.style.cssText = 'position:fixed;left:10px;top:20px;width:200px;height:100px'
  container.append(canvas)
  document.body.append(container)
  const camera = new PerspectiveCamera(40, 2, 0.1, 10)
  camera.position.set(0, 1.3, 3)
  // Most tests render nothing, so the camera's world matrix has to be brought up to date by hand
  // after it was moved.
  camera.updateMatrixWorld()
  shooter = new ShootMode(
    { scene: new Scene(), container, camera, renderer: { domElement: canvas } },
    () => body,
  )
})
afterEach(() => {
  shooter.dispose()
  shooter.vp.container.remove()
})

it('reports where a ray entered the body, and nothing when it missed or nobody is there', () => {
  // The length is 3, not 1, so the report must also come out right for a direction that isn't
  // normalised.
  const dir = new Vector3(0, 0, -3)
  body!.root.position.x = 1
  const report = shooter.fireRay(new Vector3(1.03, 1.3, 2), dir) as BodyReport
  expect(report).toMatchObject({ bone: 'spine', through: 1, segments: 1, size: 1, knocked: [] })
  // The body stands 1 to the side, so the world point and the body's own point differ by exactly
  // that shift in x.
  expect(report.point.x - report.pointLocal.x).toBeCloseTo(1)
  expect(report.normal.z).toBeGreaterThan(0.8)
  // The second ray starts in front of the body and flies away from it. Its miss keeps its place as
  // null, so reports line up with the directions passed in.
  expect(shooter.fireRays(new Vector3(1, 1.3, 2), [dir, dir.clone().negate()])).toEqual([
    expect.objectContaining({ bone: 'spine' }),
    null,
  ])
  body = null
  expect(shooter.fireRay(new Vector3(1, 1.3, 2), dir)).toBe(null)
})

const AHEAD = new Vector3(0, 0, -1)
/**
 * Starting points lie on the plane z = 2 in front of the body; together with AHEAD, x and y are
 * also where the shot lands.
 */
const at = (x: number, y: number) => new Vector3(x, y, 2)
const step = (frames = 1) => {
  for (let i = 0; i < frames; i++) shooter.update(1 / 60)
}
/** Until the last shot has left nothing to do that can't wait. */
const settle = () => {
  // One frame runs even when nothing is urgent. Normal tasks may still be waiting afterwards, so
  // tests that depend on those loop on shooter.tasks as well.
  do step()
  while (shooter.urgent.length)
}

it('opens a channel, marks both ends, bleeds, and heals without a trace', () => {
  // Kept to compare by identity: a shot gives the mesh another geometry object, and healing has to
  // put this very one back.
  const whole = body!.mesh.geometry
  const report = shooter.fireRay(at(0.06, 1.12), AHEAD) as BodyReport
  expect(report).toMatchObject({ mark: true, dead: false, down: false, limp: { 'arm.L': 'ok' } })
  expect(report.bleed).toHaveLength(1)
  expect(body!.mesh.geometry).not.toBe(whole)
  // The way is open now: the same ray meets nothing on its way in.
  expect(shooter.fireRay(at(0.06, 1.12), AHEAD)).toBe(null)
  expect(shooter.spatter!.last).toMatchObject({ jets: 2, k: 1 })
  // The frame of the shot has enough to do.
  step()
  // The step above did not place the marks yet. They come with the urgent tasks of the following
  // frames, which settle waits for.
  expect(shooter.marks).toHaveLength(0)
  settle()
  expect([shooter.marks.length, shooter.bleeds.length, shooter.drips.length]).toEqual([2, 2, 1])
  // Sixty frames of 1/60 make one simulated second of bleeding.
  step(60)
  expect(shooter.blood!.lost).toBeGreaterThan(1)
  expect(shooter.pools!.ml).toBeGreaterThan(0)

  shooter.clearMarks()
  expect(body!.mesh.geometry).toBe(whole)
  const { marks, bleeds, drips, blood, damage, reactor } = shooter
  expect([marks, bleeds, drips, damage!.holes, blood!.sources]).toEqual([[], [], [], [], []])
  expect(reactor!.state).toBe('up')
})

it('draws only what there is to see', () => {
  step()
  const { walls } = shooter.damage!
  // A layer mask of 0 matches no camera, so three.js skips the object; 1 is layer 0, which cameras
  // see by default.
  expect(walls.layers.mask).toBe(0)
  shooter.fireRay(at(0.06, 1.12), AHEAD)
  settle()
  expect(walls.layers.mask).toBe(1)
  shooter.clearMarks()
  step()
  expect(shooter.damage!.walls.layers.mask).toBe(0)
})

it('hides the insides of somebody through whom the camera looks at Dada, and of nobody else', () => {
  shooter.fireRay(at(0.06, 1.12), AHEAD)
  settle()
  const lungs = shooter.interior.find(({ mesh }) => mesh?.name === 'poumons')!.mesh!
  // The line from eye to dada crosses z = 0 at height (1.6 + 1.25) / 2 = 1.425, right through the
  // chest when x is 0.
  const [eye, dada] = [new Vector4(0, 1.6, 2, 0.4), new Vector4(0, 1.25, -2, 1)]
  addPatch(body!.mesh.material, {
    name: OCCLUSION_PATCH,
    uniforms: { uOccA: { value: eye }, uOccB: { value: dada } },
  })
  // Both ends move sideways together, so x = 2 leads the line past the body. The patch holds these
  // same vectors, so changing them is enough, and a w of 0 on dada switches the occlusion off.
  const shown = (x: number, strength = 1) => {
    eye.x = dada.x = x
    dada.w = strength
    step()
    return [lungs, shooter.damage!.lining].map(({ layers }) => layers.mask)
  }
  expect([shown(0), shown(2), shown(0, 0)]).toEqual([
    [0, 0],
    [1, 1],
    [1, 1],
  ])
})

it('cuts the insides of a body that healed while they were being built', () => {
  // Stops as soon as the first inner part exists, so that the healing below falls in the middle of
  // the building.
  while (!shooter.interior.length && shooter.syncStep());
  shooter.clearMarks()
  while (shooter.syncStep());
  // Parts built before and after the healing must both be registered with the damage, in the same
  // order as in shooter.interior.
  expect(shooter.damage!.interiors.map(({ part }) => part)).toEqual(shooter.interior)
})

it('judges a volley once, with the force of all that hit', () => {
  const judge = vi.spyOn(shooter, 'applyLimbs')
  // From z = 2 to the body near z = 0 each ray drifts by x / 2 * 2 = x. The first four therefore
  // land within 0.06 of the middle, and the last three pass 2, 3 and 4 to the side.
  const spread = [-0.06, -0.02, 0.02, 0.06, 2, 3, 4].map(x => new Vector3(x / 2, 0, -1))
  const reports = shooter.fireRays(at(0, 1.2), spread)
  expect(judge).toHaveBeenCalledTimes(1)
  // The spy still runs the real method. The one call carries the joint strength of the four hits,
  // about 2.
  expect(judge.mock.calls[0]![0].strength).toBeCloseTo(2)
  expect(reports.map(Boolean)).toEqual([true, true, true, true, false, false, false])
  const [first, ...others] = reports.slice(0, 4) as BodyReport[]
  expect(first!.limp).not.toBe(null)
  // The verdict belongs to the volley as a whole, so every report that hit repeats the same one.
  for (const { dead, down, limp } of others) expect({ dead, down, limp }).toMatchObject({ ...pick(first!) })
  // Bridge holes are left out, which leaves one channel per ray that hit.
  expect(shooter.damage!.holes.filter(({ bridge }) => !bridge)).toHaveLength(4)
})
/**
 * May stand below the test that uses it, because test bodies run after the whole module has been
 * evaluated.
 */
const pick = ({ dead, down, limp }: BodyReport) => ({ dead, down, limp })

it('severs, bleeds from the stump, and keeps eight pieces that nobody holds', () => {
  shooter.sync()
  const hit = { dir: AHEAD, strength: 1 }
  shooter.severAt('arm.L', { bone: 'forearm.L', t: 0.4 }, hit)
  const [arm] = shooter.pieces
  expect(arm!.body!.geometry.attributes.position!.count).toBeGreaterThan(0)
  expect(shooter.caps.map(({ name }) => name)).toEqual(['moignon'])
  expect(shooter.blood!.sources).toMatchObject([{ kind: 'moignon', boneName: 'forearm.L' }])
  expect(shooter.reactor!.cuts).toHaveLength(1)
  expect(shooter.lastSever).toMatchObject({ key: 'arm.L', bone: 'forearm.L', t: 0.4 })
  // Any value in hold marks the piece as held, which protects it from the limit although it is the
  // oldest.
  arm!.hold = {}
  // Nine cuts, with t going from 0.9 down to 0.5, bring the total to ten pieces. Two have to go,
  // and neither may be the held arm.
  for (let i = 0; i < 9; i++) shooter.severAt('arm.R', { bone: 'hand.R', t: 0.9 - i / 20 }, hit)
  expect(shooter.pieces).toHaveLength(8)
  expect(shooter.pieces[0]).toBe(arm)
  // With all eight held there is nothing to give up, so the next cut makes nine: the limit yields
  // to held pieces.
  for (const piece of shooter.pieces) piece.hold = {}
  shooter.severAt('arm.R', { bone: 'forearm.R', t: 0.5 }, hit)
  expect(shooter.pieces).toHaveLength(9)
  shooter.severAt('neck', { bone: 'head', t: 0 }, hit)
  expect(shooter.blood!.sources.some(({ boneName }) => boneName === 'head')).toBe(false)
})

it('leaves old amputations in place when it heals, and refuses what is no limb', () => {
  // The cast gets an unknown key past the type checker, so that the refusal at run time is tested.
  expect(shooter.amputate('arm.X' as 'arm.L', { bone: 'forearm.L', t: 0.5 })).toBe(null)
  expect(shooter.amputate('arm.L', { bone: 'wing.L', t: 0.5 })).toBe(null)
  expect(shooter.caps).toEqual([])
  shooter.amputate('arm.L', { bone: 'forearm.L', t: 0.5 })
  shooter.amputate('leg.R', { bone: 'shin.R', t: 0.3 })
  shooter.clearMarks()
  expect(shooter.caps.map(({ name }) => name)).toEqual(['vieux moignon', 'vieux moignon'])
  expect(shooter.amputations.map(({ key }) => key)).toEqual(['arm.L', 'leg.R'])
  expect(shooter.reactor!.perm).toEqual({ 'arm.L': 1, 'leg.R': 1 })
  expect(shooter.limbs!.evaluate(shooter.damage).limbs['leg.R'].sever).toMatchObject({ old: true })
  // Amputations survive healing but belong to one body: once sync meets another character, the
  // list and the caps start empty.
  body = makeMannequin()
  shooter.sync()
  expect([shooter.amputations, shooter.caps]).toEqual([[], []])
})

it('shoots a hat off the head, and then hits the hat', () => {
  const crown = body!.bones.head!.getWorldPosition(new Vector3()).y + 0.24
  const report = shooter.fireRay(at(0.02, crown), AHEAD) as BodyReport
  expect(report.knocked).toEqual(['hat'])
  const [hat] = shooter.loose
  const { x, y, z } = hat!.x
  // No frame has run since the shot, so the hat is still where it was read, and a ray from 1 above
  // it straight down meets it.
  const again = shooter.fireRay(new Vector3(x, y + 1, z), new Vector3(0, -1, 0))
  expect(again).toMatchObject({ loose: 'hat' })
  shooter.clearMarks()
  expect(shooter.loose).toEqual([])
})

it('marks the head under a hat where a shot went in and where it came out', () => {
  const { x, y, z } = body!.bones.head!.getWorldPosition(new Vector3())
  const report = shooter.fireRay(new Vector3(x + 0.02, y + 0.24, 2), AHEAD) as BodyReport
  expect(report).toMatchObject({ through: 1, knocked: ['hat'] })
  // Both queues must be empty here; waiting for the urgent one alone could miss marks made by
  // normal tasks.
  while (shooter.urgent.length || shooter.tasks.length) step()
  const sides = shooter.marks.map(({ geometry }) => {
    geometry.computeBoundingBox()
    // Gives 1 for a mark in front of the head bone, where the ray from z = 2 enters, and -1 for
    // one behind it.
    return Math.sign(geometry.boundingBox!.getCenter(new Vector3()).z - z)
  })
  // Sorted because the order of the two marks doesn't matter. The default sort compares strings,
  // and "-1" comes before "1".
  expect(sides.sort()).toEqual([-1, 1])
})

it('takes a limb off in the frames after the shot, and fells the body without it', () => {
  const knee = body!.rig.J.knee_L
  shooter.setSize(4)
  const report = shooter.fireRay(at(knee.x, 0.7), AHEAD) as BodyReport
  // The verdict is in the report at once, while the limb is still attached and the reactor has no
  // corpse yet.
  expect(report).toMatchObject({ down: true, limp: { 'leg.L': 'severed' } })
  step()
  expect([shooter.pieces.length, shooter.reactor!.corpse]).toEqual([0, null])
  // The severing is spread over frames, so this waits for the piece, for at most 20 frames. The
  // fall begins one step later, so that it works with the body that has already lost its leg.
  for (let i = 0; i < 20 && !shooter.pieces.length; i++) step()
  expect([shooter.pieces.length, shooter.reactor!.corpse]).toEqual([1, null])
  step()
  expect(shooter.reactor!.state).toBe('fall')
  // Whoever acts on the body before that finds it as the shot left it.
  shooter.clearMarks()
  shooter.fireRay(at(knee.x, 0.7), AHEAD)
  // Does the pending severing immediately. The pieces of the first shot went with clearMarks, so
  // exactly one is expected.
  shooter.sync()
  expect(shooter.pieces).toHaveLength(1)
})

it('closes healed channels, and no others', () => {
  shooter.fireRay(at(0.06, 1.12), AHEAD)
  const [first] = shooter.damage!.holes
  shooter.fireRay(at(-0.06, 1.3), AHEAD)
  const open = body!.mesh.geometry.attributes.position!.count
  shooter.closeHoles([first!])
  expect(shooter.damage!.holes).toHaveLength(1)
  expect(body!.mesh.geometry.attributes.position!.count).not.toBe(open)
  while (shooter.tasks.length) step()
  // This channel is already closed, so asking again must not queue another rebuild.
  shooter.closeHoles([first!])
  expect(shooter.tasks).toEqual([])
})

it('dies when the blood runs out', () => {
  shooter.sync()
  shooter.blood!.addSource({ rate: 60, tau: 1e4 })
  expect(shooter.bleed(300)).toMatchObject({ dead: true })
  step()
  expect(shooter.reactor!.state).toBe('dead')
  expect(shooter.pallor.value).toBeGreaterThan(0.9)
})

it('scratches as far as claws reach', () => {
  shooter.sync()
  expect(shooter.scratch(at(0, 1.3), AHEAD)).toBe(null)
  // The same stroke from z = 2 fell short, so how far the claws reach is decided by the distance
  // to the body.
  expect(shooter.scratch(new Vector3(0, 1.3, 1), AHEAD)?.bone).toBe('spine')
  settle()
  // One scratch leaves three marks but a single source of blood.
  expect(shooter.marks).toHaveLength(3)
  expect(shooter.blood!.sources).toMatchObject([{ label: 'griffure' }])
})

it('takes a plain click that hits the body and leaves all others to the camera', () => {
  // Stands for camera controls on the same canvas: it hears a click only if the shooter has not
  // taken it.
  const camera = vi.fn()
  canvas.addEventListener('pointerdown', camera)
  const click = (x: number, options = {}) =>
    canvas.dispatchEvent(
      new PointerEvent('pointerdown', { clientX: x, clientY: 70, bubbles: true, ...options }),
    )
  click(110)
  expect(camera).toHaveBeenCalledTimes(1)
  shooter.setEnabled(true)
  click(110)
  expect(camera).toHaveBeenCalledTimes(1)
  // Two pixels from the left edge, this ray passes beside the body, so the camera gets the click.
  click(12)
  click(110, { shiftKey: true })
  click(110, { button: 2 })
  expect(camera).toHaveBeenCalledTimes(4)
})

it('takes only known calibres and blood speeds', () => {
  // The pairs run in order on one shooter: after '3' was accepted as the number 3, an unknown 5
  // gives 1 rather than keeping 3.
  for (const [asked, size] of [
    ['3', 3],
    [5, 1],
    [0, 1],
  ] as const) {
    shooter.setSize(asked)
    expect(shooter.size).toBe(size)
  }
  for (const [asked, speed] of [
    [30, 30],
    [2, 5],
  ] as const) {
    // The same holds here: 2 is unknown and falls back to 5, not to the 30 set just before.
    shooter.setBleedSpeed(asked)
    expect(shooter.bleedSpeed).toBe(speed)
  }
})

it('runs urgent tasks alone, then normal ones until 6 ms have passed', () => {
  const done: string[] = []
  for (let i = 0; i < 10; i++) shooter.deferNow(() => done.push('urgent'))
  for (let i = 0; i < 50; i++)
    shooter.defer(() => {
      done.push('normal')
      // Spins for 2 ms, because the time budget is measured by the clock while the tasks run.
      for (const fin = performance.now() + 2; performance.now() < fin; );
    })
  shooter.runTasks()
  expect(done).toEqual(Array(10).fill('urgent'))
  shooter.runTasks()
  expect(done.length).toBeGreaterThan(10)
  // Three tasks of 2 ms use up the 6 ms; the bound of 10 + 4 leaves room for one more.
  expect(done.length).toBeLessThanOrEqual(14)
})

it('leaves nothing behind', () => {
  const { scene, container } = shooter.vp
  expect([scene.children.length, container.children.length]).toEqual([1, 2])
  shooter.dispose()
  // Disposing twice must do no harm; afterEach even adds a third time.
  shooter.dispose()
  expect([scene.children.length, container.children.length]).toEqual([0, 1])
  expect(shooter.getCharacter()).toBe(null)
})

it('drips from where the wound is now, also when no picture was drawn since the body fell', () => {
  shooter.setSize(4)
  expect(shooter.fireRay(at(body!.rig.J.knee_L.x, 0.7), AHEAD)).toMatchObject({ down: true })
  step(240)
  const { sources } = shooter.blood!
  expect(sources.length).toBeGreaterThan(0)
  // Nothing is rendered here, so no renderer refreshes the world matrices. The source must do so
  // itself, or it would still report the height of the standing knee.
  for (const source of sources) expect(source.at!()!.y).toBeLessThan(0.4)
})

it('leaves no texture behind when a limb that carried marks is cleared away', () => {
  const renderer = new WebGLRenderer({ canvas })
  const { scene, camera } = shooter.vp
  scene.add(body!.root)
  const draw = (frames: number) => {
    step(frames)
    renderer.render(scene, camera)
    // Counts textures that were uploaded to the GPU, which happens when they are first drawn.
    return renderer.info.memory.textures
  }
  const maim = (dropped: boolean) => {
    draw(2)
    const knee = body!.bones['shin.L'].getWorldPosition(new Vector3())
    shooter.fireRay(at(knee.x, knee.y - 0.12), AHEAD)
    do draw(1)
    while (shooter.urgent.length)
    // The cut lies above the wound in the shin, so the marks leave with the piece.
    shooter.severAt('leg.L', { bone: 'thigh.L', t: 0.6 }, null)
    draw(5)
    // Newer marks push these off the body, while the piece still shows them.
    if (dropped) for (const bleed of shooter.bleeds.splice(0)) dropBleed(shooter.group, bleed)
    draw(1)
    shooter.clearMarks()
    return draw(1)
  }
  // The first round gives the count to compare with, including textures that stay loaded after
  // first use.
  const clean = maim(false)
  expect(maim(true)).toBe(clean)
  renderer.dispose()
})
