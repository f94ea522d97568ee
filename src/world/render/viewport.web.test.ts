/*
 * Checks the viewport in a page with WebGL: the replaced loop over point lights, the frame loop,
 * the size and the snapshots. A helper mounts a Viewport in a container of known size and keeps it
 * in `vp`, which the cleanup after each test takes down. Tests that need exact times stop the
 * renderer's own loop, fake performance.now and call the frame routine by hand; the others wait
 * for real animation frames.
 */
import {
  BoxGeometry,
  Mesh,
  MeshLambertMaterial,
  PCFShadowMap,
  PerspectiveCamera,
  PlaneGeometry,
  PointLight,
  Scene,
  ShaderChunk,
  WebGLRenderer,
} from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { replacePointLightLoop, Viewport } from './viewport'

let vp: Viewport | null = null

/**
 * Leaves the viewport in `vp` for the cleanup. A second call within one test would overwrite the
 * first, which would then not be disposed of.
 */
function viewport(style = 'width:160px;height:120px'): Viewport {
  const boite = document.createElement('div')
  boite.style.cssText = style
  document.body.append(boite)
  vp = new Viewport(boite, { orbit: false })
  return vp
}

const nextFrames = async (n: number) => {
  for (let i = 0; i < n; i++) await new Promise(requestAnimationFrame)
}

afterEach(() => {
  vi.restoreAllMocks()
  vp?.container.remove()
  vp?.dispose()
  vp = null
})

it('lights the point lamps as the renderer itself does, without unrolling those that cast no shadow', () => {
  const draw = (shadows: boolean) => {
    const scene = new Scene()
    const sol = new Mesh(new PlaneGeometry(8, 8), new MeshLambertMaterial({ color: '#cccccc' }))
    sol.rotation.x = -Math.PI / 2
    const caisse = new Mesh(new BoxGeometry(1, 1, 1), new MeshLambertMaterial({ color: '#ccaa88' }))
    caisse.position.y = 0.5
    caisse.castShadow = sol.receiveShadow = true
    scene.add(sol, caisse)
    for (let i = 0; i < 9; i++) {
      // Lamps 1 and 5 cast shadows and are over twenty times as strong as the other seven, so that
      // their shadows stand out in the picture.
      const lampe = new PointLight(i % 2 ? '#ff8866' : '#88aaff', i % 4 === 1 ? 9 : 0.4)
      lampe.position.set(2.5 * Math.cos(i * 0.7), 1.6, 2.5 * Math.sin(i * 0.7))
      lampe.castShadow = i % 4 === 1
      scene.add(lampe)
    }
    const camera = new PerspectiveCamera(50, 1, 0.1, 20)
    camera.position.set(3, 4, 4)
    camera.lookAt(0, 0, 0)

    const renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
    renderer.setSize(64, 64, false)
    renderer.shadowMap.enabled = shadows
    renderer.shadowMap.type = PCFShadowMap
    renderer.render(scene, camera)
    const gl = renderer.getContext()
    const pixels = new Uint8Array(64 * 64 * 4)
    gl.readPixels(0, 0, 64, 64, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    const shaders = renderer.info.programs!.map(p => Object(p).fragmentShader as WebGLShader)
    // Splitting at the call gives one piece more than there are calls. The maximum then picks the
    // lit material, as shaders for shadow maps light nothing.
    const calls = shaders.map(s => gl.getShaderSource(s)!.split('getPointLightInfo( pointLight').length - 1)
    renderer.dispose()
    return { pixels, calls: Math.max(...calls) }
  }
  const original = ShaderChunk.lights_fragment_begin
  // Both must be drawn before the chunk is replaced, since all renderers share ShaderChunk. Each
  // draw has a new renderer, which compiles from the chunk as it stands.
  const avant = [draw(true), draw(false)]
  replacePointLightLoop()
  expect(ShaderChunk.lights_fragment_begin).not.toBe(original)
  const apres = [draw(true), draw(false)]

  expect(avant.map(a => a.calls)).toEqual([9, 9])
  // Two calls for the lamps that cast shadows, and one in a loop for the other seven.
  expect(apres.map(a => a.calls)).toEqual([3, 3])
  for (const [i, { pixels }] of apres.entries()) {
    const ecarts = pixels.map((v, k) => Math.abs(v - avant[i]!.pixels[k]!))
    expect(Math.max(...ecarts)).toBeLessThanOrEqual(1)
  }
  // The shadows really are in the picture.
  expect(apres[0]!.pixels.some((v, k) => Math.abs(v - apres[1]!.pixels[k]!) > 20)).toBe(true)
})

describe('the frame loop', () => {
  it('gives the frame hook a step of 0.1 s after a stall of 3 s', () => {
    const v = viewport()
    v.renderer.setAnimationLoop(null)
    const debut = performance.now()
    const clock = vi.spyOn(performance, 'now')
    const steps: number[] = []
    v.onFrame = step => steps.push(step)
    // The gaps are 20, 3000 and 16 ms, and the middle one is capped. The first step is left out
    // below, as it counts from before the clock was faked.
    for (const ms of [1000, 1020, 4020, 4036]) {
      clock.mockReturnValue(debut + ms)
      v.frame()
    }
    expect(steps.slice(1)).toEqual([expect.closeTo(0.02), 0.1, expect.closeTo(0.016)])
  })

  it('calls the routine that stands on the viewport now', async () => {
    const v = viewport()
    const avant = v.frame
    const vide = vi.fn()
    v.frame = vide
    await nextFrames(3)
    expect(vide).toHaveBeenCalled()
    const dessine = vi.fn()
    v.onFrame = dessine
    v.frame = avant
    vide.mockClear()
    await nextFrames(3)
    expect(dessine).toHaveBeenCalled()
    expect(vide).not.toHaveBeenCalled()
  })

  it('turns the spot once in ten seconds at 6 turns a minute, only while it is on', () => {
    const v = viewport()
    v.renderer.setAnimationLoop(null)
    const debut = performance.now()
    const clock = vi.spyOn(performance, 'now')
    let ms = 1000
    const run = (seconds: number) => {
      // `ms` runs on from one call to the next. Steps of 50 ms stay below the cap of 0.1 s, so no
      // time is lost.
      for (const fin = ms + seconds * 1000; ms < fin; ) {
        clock.mockReturnValue(debut + (ms += 50))
        v.frame()
      }
    }
    clock.mockReturnValue(debut + ms)
    v.renderer.render = () => {}
    v.frame()
    v.setSpot(false, 6)
    run(1)
    expect(v.spotAngle).toBe(0.6)
    v.setSpot(true)
    // At 36° a second, 2.5 s make a quarter turn. The speed set while the spot was off still
    // holds, and 7.5 s later the angle has wrapped round to 0.6.
    run(2.5)
    expect(v.spotAngle).toBeCloseTo(0.6 + Math.PI / 2)
    run(7.5)
    expect(v.spotAngle).toBeCloseTo(0.6)
    expect(v.spotBulb.position.x).toBeCloseTo(2.3 * Math.sin(0.6))
  })
})

it('takes the size of its container, at a third of the density in the retro look', async () => {
  const v = viewport('width:0;height:120px')
  expect(v.camera.aspect).toBe(1)
  v.container.style.width = '300px'
  await nextFrames(3)
  expect(v.camera.aspect).toBe(2.5)
  v.setRetro(true)
  const { domElement } = v.renderer
  // 300 × 0.33 is 99, and 120 × 0.33 is 39.6, cut to 39. The canvas is still shown 300 px wide.
  expect([domElement.width, domElement.height]).toEqual([99, 39])
  expect([domElement.style.width, domElement.style.imageRendering]).toEqual(['300px', 'pixelated'])
})

it('keeps the middle of a wide picture in a snapshot', async () => {
  const v = viewport('width:300px;height:100px')
  v.renderer.setAnimationLoop(null)
  // Red in the middle third, blue on both sides.
  v.renderer.render = () => {
    const gl = v.renderer.getContext()
    const { width, height } = v.renderer.domElement
    gl.enable(gl.SCISSOR_TEST)
    for (const [x, w, r] of [
      [0, width, 0],
      [width / 3, width / 3, 1],
    ] as const) {
      gl.scissor(x, 0, w, height)
      gl.clearColor(r, 0, 1 - r, 1)
      gl.clear(gl.COLOR_BUFFER_BIT)
    }
  }
  const image = new Image()
  image.src = v.snapshot(50, 50)
  await image.decode()
  const toile = document.createElement('canvas').getContext('2d')!
  toile.drawImage(image, 0, 0)
  expect([image.width, image.height]).toEqual([50, 50])
  // The middle 100 × 100 px are all red. Squeezing the whole width into 50 px instead would leave
  // x = 2 and 47 blue.
  for (const x of [2, 25, 47]) expect(toile.getImageData(x, 25, 1, 1).data[0]).toBeGreaterThan(200)
})
