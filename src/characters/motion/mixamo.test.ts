/*
 * Checks clip playback and the leg solver on a real skeleton, against a synthetic clip whose
 * values at a given time can be worked out by hand. The clip is encoded like a stored one and
 * served by a stubbed `fetch`, so loading and decoding run too. The bones are shared by the tests
 * and go back to rest before each one. Loaded clips, by contrast, stay in the player's
 * module-level maps, so a test that needs a fresh request must use a new name.
 */
import { Quaternion, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { essaiSquelette } from '../dev/essai-squelette'
import { applyPose } from './anim'
import { solveLeg } from './leg-solver'
import {
  legLength,
  loadMixamo,
  MIXAMO_EXPORT,
  MIXAMO_LABELS,
  type MixamoClipFile,
  mixamoBlend,
  mixamoFeetLow,
  mixamoHipsY,
  mixamoInfo,
  mixamoNearest,
  mixamoPose,
  mixamoRoot,
} from './mixamo'

const { byName: bones } = essaiSquelette()

/**
 * Little-endian, because the decoder reads it so. At a scale of 8192, rounding costs up to 1/16384
 * of a leg length, which the position tolerances of 1e-3 leave room for.
 */
const base64 = (values: number[], scale: number) => {
  const bytes = Buffer.alloc(2 * values.length)
  values.forEach((v, i) => {
    bytes.writeInt16LE(Math.round(v * scale), 2 * i)
  })
  return bytes.toString('base64')
}
/**
 * At 30 fps the last frame, 60, falls exactly on the clip's duration of 2 s.
 */
const FRAMES = 61
/** The head turns, the hips sink, and the left foot goes forward; every second rotation is stored negated. */
function clip(options: Partial<MixamoClipFile> = {}): MixamoClipFile {
  // `s` runs from 0 to 1, so that at `t` seconds it is t / 2; the head's turn in radians is `s`
  // itself.
  const frames = Array.from({ length: options.frames ?? FRAMES }, (_, i) => i / (FRAMES - 1))
  return {
    fps: 30,
    frames: frames.length,
    loop: false,
    duration: 2,
    bones: ['hips', 'spine', 'head'],
    speed: 0,
    q: base64(
      frames.flatMap((s, i) => {
        // A negated quaternion is the same rotation, but neighbours then have a negative dot
        // product, which makes the frame mixing flip one of them.
        const sign = i % 2 ? -1 : 1
        return [0, 0, 0, 1, 0, 0, 0, 1, 0, sign * Math.sin(s / 2), 0, sign * Math.cos(s / 2)]
      }),
      32767,
    ),
    hips: base64(
      frames.flatMap(s => [0, -0.3 * s, 0.1 * s]),
      8192,
    ),
    feet: base64(
      frames.flatMap(s => [0, 0.1 * s, 0.4 * s, 0, 0, 0]),
      8192,
    ),
    root: base64(
      frames.flatMap(s => [0.5 * s, -s]),
      8192,
    ),
    posScale: 8192,
    takeoff: 12,
    touchdown: 30,
    ...options,
  }
}

/**
 * Served by exact URL; a URL that isn't here gets a 404.
 */
const files = new Map<string, unknown>()
const asked = vi.fn()
beforeEach(() => {
  asked.mockClear()
  vi.stubGlobal('fetch', async (url: string) => {
    asked(url)
    const file = files.get(url)
    return file ? Response.json(file) : new Response('', { status: 404 })
  })
  // Also gives the bones their known rest positions, which the clip player measures from.
  applyPose(bones, 'rest', 0)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * A new name for each clip: a name used twice would return the clip cached under it and ignore the
 * new data.
 */
let count = 0
const load = async (file: MixamoClipFile = clip()) => {
  const name = `essai_${count++}`
  files.set(`./anims/mixamo/${name}.json`, file)
  await loadMixamo(`mx.${name}`)
  return `mx.${name}`
}
const headAt = (id: string, t: number, loop = false) => {
  applyPose(bones, 'rest', 0)
  mixamoPose(bones, id, t, loop)
  const { y, w } = bones.head.quaternion
  // The ratio y / w is the same for q and −q, so the stored sign doesn't matter.
  return 2 * Math.atan(y / w)
}
const ankle = (side: string) => {
  // Posing changes only local transforms; without this the ankle would be read from old world
  // matrices.
  bones.root.updateMatrixWorld(true)
  return new Vector3().setFromMatrixPosition(bones[`foot.${side}`].matrixWorld)
}

describe('timing', () => {
  it('plays once, holds, goes back, and begins again', async () => {
    const id = await load()
    // The cycle is 2 s of clip, 1 s of hold and 0.4 s of return. So 2.5 is in the hold, 3.2 is
    // halfway back, and 3.4 starts again.
    const cases = { 0: 0, 1: 0.5, 1.75: 0.875, 2.5: 1, 3.2: 0.5, 3.4: 0 }
    for (const [t, turn] of Object.entries(cases)) expect(headAt(id, Number(t))).toBeCloseTo(turn, 3)
    // The right blend of −q and q would be none at all: between two frames it still turns the short way.
    expect(headAt(id, 1.05)).toBeCloseTo(0.525, 3)
  })

  it('leads the last frame of a loop into the first', async () => {
    const id = await load(clip({ loop: true, duration: FRAMES / 30 }))
    expect(headAt(id, FRAMES / 30)).toBeCloseTo(0, 4)
    // Frame position 60.5 lies between the last frame, turned by 1, and the first, turned by 0. A
    // time of half a frame before zero wraps to the same place.
    expect(headAt(id, (FRAMES - 0.5) / 30)).toBeCloseTo(0.5, 3)
    expect(headAt(id, -0.5 / 30)).toBeCloseTo(0.5, 3)
  })
})

describe('the body', () => {
  it('has its hips and ankles where the clip has them, in its own leg lengths', async () => {
    const id = await load()
    // All taken at rest and copied, before the pose overwrites the bones.
    const L = legLength(bones)
    const [left, right, hips] = [ankle('L'), ankle('R'), bones.hips.position.clone()]
    expect(L).toBeCloseTo(hips.y + bones['thigh.L'].position.y - left.y, 6)
    mixamoPose(bones, id, 2)
    expect(bones.hips.position.distanceTo(hips.add(new Vector3(0, -0.3 * L, 0.1 * L)))).toBeLessThan(1e-3)
    expect(ankle('L').distanceTo(left.add(new Vector3(0, 0.1 * L, 0.4 * L)))).toBeLessThan(1e-3)
    // The clip keeps the right foot at zero offset, so this leg must bend to stay planted while
    // the hips sink.
    expect(ankle('R').distanceTo(right)).toBeLessThan(1e-3)
  })

  it('takes shorter steps, or steps to the side, from a moment on', async () => {
    const id = await load()
    const L = legLength(bones)
    const left = ankle('L')
    // Only the horizontal way is remapped: the ankle still rises by the full 0.1 L.
    mixamoPose(bones, id, 2, false, { stride: 0.5, from: 1, turn: Math.PI / 2 })
    // Forward by 0.2 L until then, and half of the other 0.2 L to the left.
    expect(ankle('L').distanceTo(left.add(new Vector3(0.1 * L, 0.1 * L, 0.2 * L)))).toBeLessThan(1e-3)
  })

  it('blends a clip in, and leaves alone what it is told to', async () => {
    const id = await load()
    const hips = bones.hips.position.clone()
    // A weight of 0 counts as done and leaves the pose untouched.
    expect(mixamoBlend(bones, id, 1, 0)).toBe(true)
    expect(bones.head.quaternion.y).toBe(0)
    expect(mixamoBlend(bones, id, 1, 1, { only: new Set(['head']) })).toBe(true)
    expect(2 * Math.asin(bones.head.quaternion.y)).toBeCloseTo(0.5, 3)
    expect(bones.hips.position.distanceTo(hips)).toBeLessThan(1e-9)
    // The clip has no leg bones, but its feet bend the legs: they come back too.
    expect(bones['thigh.L'].quaternion.w).toBeCloseTo(1, 9)
    // Blending always loops, but 2 s is frame 60 of 61 and so still the last: hips at −0.3 L, half
    // of it applied.
    mixamoBlend(bones, id, 2, 0.5)
    expect(bones.hips.position.y - hips.y).toBeCloseTo(-0.15 * legLength(bones), 3)
  })
})

it('answers about timing and travel, and with nothing while it has no clip', async () => {
  const id = await load()
  expect(mixamoInfo(id)).toEqual({
    dur: 2,
    loop: false,
    frames: FRAMES,
    fps: 30,
    label: id,
    takeoff: 0.4,
    touchdown: 1,
  })
  expect(mixamoRoot(id, 1).x).toBeCloseTo(0.25, 3)
  expect(mixamoRoot(id, 99).z).toBeCloseTo(-1, 3)
  expect(mixamoHipsY(id, 1)).toBeCloseTo(-0.15, 3)
  expect(mixamoFeetLow(id, 2)).toBeCloseTo(0, 3)
  // The negated form of a turn by 0.6, which is frame 36, or 1.2 s. The clip has no `tail`, so
  // that name is passed over.
  const turned = { head: new Quaternion(0, -Math.sin(0.3), 0, -Math.cos(0.3)), tail: new Quaternion() }
  expect(mixamoNearest(id, turned, ['head', 'tail'])).toBeCloseTo(1.2, 1)
  expect(mixamoInfo('mx.nothing')).toBeNull()
  expect(mixamoRoot('mx.nothing', 1, { x: 5, z: 5 })).toEqual({ x: 0, z: 0 })
  expect(mixamoPose(bones, 'walk', 1)).toBe(false)
})

describe('loading', () => {
  it('shares a request, and tries again after one that failed', async () => {
    files.set('./anims/mixamo/partage.json', clip())
    const [a, b] = await Promise.all([loadMixamo('mx.partage'), loadMixamo('mx.partage')])
    expect(a).toBe(b)
    expect(asked).toHaveBeenCalledTimes(1)
    // A direct load isn't held back by the retry delay, so the second call can succeed at once.
    await expect(loadMixamo('mx.absent')).rejects.toThrow('clip Mixamo « absent » introuvable (404)')
    files.set('./anims/mixamo/absent.json', clip())
    await expect(loadMixamo('mx.absent')).resolves.toHaveProperty('frames', FRAMES)
  })

  it('asks for a missing clip every few seconds, not every frame, and warns once', async () => {
    // Only `performance` is faked, since the retry delay is measured with it; `settle` needs a
    // real `setTimeout`.
    vi.useFakeTimers({ toFake: ['performance'] })
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const settle = () => new Promise(resolve => setTimeout(resolve, 5))
    for (let frame = 0; frame < 10; frame++) {
      expect(mixamoPose(bones, 'mx.perdu', frame / 60)).toBe(true)
      // The pose call claims any prefixed id, loaded or not, while the blend reports that nothing
      // was blended.
      expect(mixamoBlend(bones, 'mx.perdu', frame / 60, 1)).toBe(false)
      await settle()
      vi.advanceTimersByTime(16)
    }
    expect(asked).toHaveBeenCalledTimes(1)
    // The loop moved the clock by just 160 ms; this passes the 5 s delay.
    vi.advanceTimersByTime(6000)
    mixamoPose(bones, 'mx.perdu', 0)
    await settle()
    expect(asked).toHaveBeenCalledTimes(2)
    expect(warn.mock.calls).toEqual([['clip Mixamo « perdu » introuvable (404)']])
  })

  it('refuses a name that is a path, and a file that was cut off', async () => {
    await expect(loadMixamo('mx.../../secret')).rejects.toThrow('introuvable')
    expect(asked).not.toHaveBeenCalled()
    // Four characters decode to 3 bytes, where 61 frames of six 16-bit values need 732.
    files.set('./anims/mixamo/coupe.json', { ...clip(), feet: 'AAAA' })
    await expect(loadMixamo('mx.coupe')).rejects.toThrow('endommagé')
  })
})

it('lists 43 clips, each with a label', () => {
  // 37 menu entries, plus three phases for each of two jumps.
  expect(new Set(MIXAMO_EXPORT).size).toBe(43)
  expect(MIXAMO_LABELS['mx.jump_run_air']).toBe('Saut en courant (vol)')
  expect(MIXAMO_EXPORT.every(id => MIXAMO_LABELS[id])).toBe(true)
})

describe('solveLeg', () => {
  it('brings the ankle to its target with the knee ahead and the sole as it was', () => {
    for (const at of [
      [0.12, 0.35, 0.3],
      [0.3, 0.2, -0.35],
      [0.1, 0.75, 0.2],
    ]) {
      applyPose(bones, 'rest', 0)
      bones.hips.rotation.set(0.2, 0.5, -0.1)
      // At rest the leg bones add no turn, so the sole starts with the hips' rotation.
      const sole = new Quaternion().setFromEuler(bones.hips.rotation)
      solveLeg(bones, 'L', new Vector3(...at))
      expect(ankle('L').distanceTo(new Vector3(...at))).toBeLessThan(1e-6)
      expect(bones['shin.L'].rotation.x).toBeGreaterThan(0)
      expect(bones['foot.L'].getWorldQuaternion(new Quaternion()).angleTo(sole)).toBeLessThan(1e-6)
    }
  })

  it('straightens without a snap as the target leaves its reach', () => {
    const hip = new Vector3().setFromMatrixPosition(bones['thigh.L'].matrixWorld)
    const kneeAt = (reach: number) => {
      // The solver turns the thigh from where it stands, so each reach must start from the same
      // pose.
      applyPose(bones, 'rest', 0)
      solveLeg(bones, 'L', hip.clone().add(new Vector3(0, -reach, 0)))
      return bones['shin.L'].rotation.x
    }
    const L = legLength(bones)
    let last = kneeAt(0.96 * L)
    // Crosses 0.995 of full reach, where easing begins: a target at exactly full reach gets about
    // 0.998 of it, and the knee closes the rest gradually.
    for (let reach = 0.96; reach < 1.3; reach += 0.001) {
      const knee = kneeAt(reach * L)
      expect(knee).toBeLessThanOrEqual(last + 1e-9)
      expect(last - knee).toBeLessThan(0.04)
      last = knee
    }
  })
})
