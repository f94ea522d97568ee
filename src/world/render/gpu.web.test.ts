/*
 * Runs the compute module `./gpu` on a real WebGL 2 context and holds its results against
 * arithmetic done on the processor or worked out by hand. A test loads its own copy of the module
 * and gives it a renderer, either through a hooked object that gets drawn or through `initGpu`. It
 * then registers programs, builds buffers and vertex arrays, and sends them through `runPasses`.
 * Results come back by `readBuffer` or as rendered pixels. The renderer and `gl` are shared
 * variables, replaced before each test, so helpers that use them work only inside one.
 */
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  DataTexture,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  PerspectiveCamera,
  Points,
  PointsMaterial,
  Scene,
  WebGLRenderer,
} from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import './canvas-readback'

type Gpu = typeof import('./gpu')

// The module holds one context for the page's life, so each test loads a copy of its own.
let copies = 0
/**
 * Modules are cached by their full specifier, so a new query string (`?copie=0`, then `?copie=1`)
 * gives a new instance with its own state.
 */
const fresh = (): Promise<Gpu> => import(/* @vite-ignore */ `./gpu.ts?copie=${copies++}`)

let renderer: WebGLRenderer
let gl: WebGL2RenderingContext

// The picture is 32 by 32 pixels, and the pixel positions sampled below count on that size.
// Passing false leaves the canvas's CSS size alone.
beforeEach(() => {
  renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
  renderer.setSize(32, 32, false)
  gl = renderer.getContext() as WebGL2RenderingContext
})

// Spies sit on `gl` and on the console, so they come off first. Browsers allow only a limited
// number of live WebGL contexts, hence the forced loss after every test.
afterEach(() => {
  vi.restoreAllMocks()
  renderer.dispose()
  renderer.forceContextLoss()
})

const COLS = 5
const ROWS = 4
const STEP = 2
/**
 * Twenty heights between -0.8 and 0.8, stored row by row: column i of row j is at j * COLS + i.
 */
const heights = Array.from({ length: COLS * ROWS }, (_, i) => Math.sin(i * 1.7) * 0.8)

/** The ground as the processor sees it. */
function ground(x: number, y: number): number {
  // Stopping just short of the last column keeps i + 1 inside the grid. For x = 9.5, 4.75 is
  // clamped to 3.9999, so i = 3 and u = 0.9999: points beyond the edge stand on the edge's height.
  const fx = Math.min(Math.max(x / STEP, 0), COLS - 1.0001)
  const fy = Math.min(Math.max(y / STEP, 0), ROWS - 1.0001)
  const [i, j] = [Math.floor(fx), Math.floor(fy)]
  const [u, v] = [fx - i, fy - j]
  const h = (a: number, b: number) => heights[Math.min(b, ROWS - 1) * COLS + Math.min(a, COLS - 1)]!
  const [a, b, c, d] = [h(i, j), h(i + 1, j), h(i, j + 1), h(i + 1, j + 1)]
  // Each cell is two flat triangles that meet on the diagonal from b to c. With u = v = 0.25 the
  // first gives 0.5a + 0.25b + 0.25c. On the diagonal, u + v = 1, both formulas come to bu + cv,
  // so there is no step between them.
  return u + v <= 1 ? a + (b - a) * u + (c - a) * v : d + (c - d) * (1 - u) + (b - d) * (1 - v)
}

/**
 * One step of the fall as a vertex shader whose outputs are captured. Velocity is updated and
 * damped before it moves the point, the same order as `fallOnProcessor`; swapping the two in one
 * place only would pull the results apart. The uniforms are a float, a vec2, an array and an int,
 * so several ways of setting them get used.
 */
const FALL = (relief: string) => `${relief}
in vec3 p; in vec3 v;
out vec3 p2; out vec3 v2;
uniform float dt; uniform vec2 vent; uniform vec4 freins[2]; uniform int rebond;
void main() {
  v2 = v + vec3(vent.x, -9.8, vent.y) * dt;
  v2 *= freins[1].w;
  p2 = p + v2 * dt;
  float sol = relief(p2.xz);
  if (p2.y < sol) { p2.y = sol; v2.y = rebond == 1 ? -0.5 * v2.y : 0.0; }
}`

/**
 * Both arrays are packed x, y, z per point. `chooseMode` is handed the whole object and keeps its
 * decision in `mode`.
 */
interface Fall {
  mode: 'attente' | 'gpu' | 'cpu'
  p: Float32Array
  v: Float32Array
}

/**
 * Gives the same 40 points on every call, which lets the card and the processor start alike. The
 * ground is 8 by 6 units while x runs up to 9.5 and z up to 7, so some points start past its edge.
 * The lowest start, y = 1, is above the highest ground.
 */
function fallen(): Fall {
  const n = 40
  const p = new Float32Array(n * 3)
  const v = new Float32Array(n * 3)
  for (let i = 0; i < n; i++) {
    p.set([(i * 0.61) % 9.5, 1 + (i % 7) * 0.2, (i * 0.37) % 7], i * 3)
    v.set([Math.cos(i), 2, Math.sin(i)], i * 3)
  }
  return { mode: 'attente', p, v }
}

/**
 * The reference for `FALL`, changing its arrays in place. The wind 0.3 and -0.2, the damping 0.99
 * and the bounce of -0.5 must match the uniforms and the shader text.
 */
function fallOnProcessor({ p, v }: Fall, dt: number): void {
  for (let i = 0; i < p.length; i += 3) {
    const a = [0.3, -9.8, -0.2]
    for (let k = 0; k < 3; k++) {
      v[i + k] = (v[i + k]! + a[k]! * dt) * 0.99
      p[i + k]! += v[i + k]! * dt
    }
    const sol = ground(p[i]!, p[i + 2]!)
    if (p[i + 1]! >= sol) continue
    p[i + 1] = sol
    v[i + 1]! *= -0.5
  }
}

/**
 * Here n counts floats, not bytes. The read waits for the card to finish writing, and the binding
 * is cleared so that it doesn't leak into later calls.
 */
function readBuffer(b: WebGLBuffer, n: number): Float32Array {
  const data = new Float32Array(n)
  gl.bindBuffer(gl.ARRAY_BUFFER, b)
  gl.getBufferSubData(gl.ARRAY_BUFFER, 0, data)
  gl.bindBuffer(gl.ARRAY_BUFFER, null)
  return data
}

describe('a simulation on the graphics card', () => {
  it('steps as the processor does and is drawn from the buffer it writes, beside an unharmed picture', async () => {
    const gpu = await fresh()
    const scene = new Scene()
    // One red and one green texel. A textured box makes the picture depend on texture and program
    // bindings, so state left changed by the compute passes would show in it.
    const damier = new DataTexture(new Uint8Array([255, 0, 0, 255, 0, 255, 0, 255]), 2, 1)
    damier.needsUpdate = true
    const caisse = new Mesh(new BoxGeometry(2, 2, 0.1), new MeshBasicMaterial({ map: damier }))
    const camera = new PerspectiveCamera(60, 1, 0.1, 50)
    camera.position.z = 4
    scene.add(gpu.hookRenderer(caisse))
    const shoot = () => {
      renderer.render(scene, camera)
      const pixels = new Uint8Array(32 * 32 * 4)
      gl.readPixels(0, 0, 32, 32, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
      return pixels
    }
    // The module has no context until the hooked box is drawn for the first time.
    expect(gpu.gpuReady()).toBe(false)
    const temoin = shoot()
    expect(gpu.gpuReady()).toBe(true)

    const world = { map: { terrain: { step: STEP, cols: COLS, rows: ROWS, height: heights } } }
    const relief = gpu.terrainReliefTexture(world)!
    // The same world object gets the same texture back rather than a second upload.
    expect(gpu.terrainReliefTexture(world)).toBe(relief)
    const p = gpu.registerProgram('chute', FALL(gpu.RELIEF_GLSL), ['p2', 'v2'], ['p', 'v'], true)
    // A name already taken returns the program it has; the new source, which isn't even GLSL, is
    // ignored.
    expect(gpu.registerProgram('chute', 'autre', [], [])).toBe(p)

    const sim = fallen()
    const ref = fallen()
    let etats: { b: WebGLBuffer[]; vao: WebGLVertexArrayObject }[] = []
    expect(
      gpu.chooseMode(sim, [p], () => {
        // Two full states, each with buffers and a vertex array that reads them. A pass reads one
        // and writes the other, since a buffer can't be a source and a capture target at once.
        etats = [0, 1].map(() => {
          const b = [gpu.createBuffer(sim.p), gpu.createBuffer(sim.v)]
          return { b, vao: gpu.createVertexArray(b.map(tampon => ({ b: tampon, n: 3 }))) }
        })
      }),
    ).toBe(true)
    // Step 0 reads state 0 and writes state 1, step 1 goes back. After an even number of steps the
    // newest values are in state 0, which is the one read below.
    for (let i = 0; i < 60; i++) {
      const [de, vers] = [etats[i % 2]!, etats[(i + 1) % 2]!]
      const u = {
        dt: 1 / 60,
        vent: [0.3, -0.2],
        freins: new Float32Array([0, 0, 0, 0, 0, 0, 0, 0.99]),
        uRel: { tex: relief.tex, unite: 1 },
        uRelG: relief.g,
        absent: 3,
      }
      expect(gpu.runPasses([{ p, vao: de.vao, n: 40, sorties: vers.b, u, int: { rebond: 1 } }])).toBe(true)
      fallOnProcessor(ref, 1 / 60)
    }
    const [position, vitesse] = etats[0]!.b.map(b => readBuffer(b, 120))
    // 32-bit floats on both sides: after 60 steps and their bounces they agree to a tenth of a millimetre.
    for (const [i, v] of ref.p.entries()) expect(Math.abs(position![i]! - v)).toBeLessThan(1e-4)
    for (const [i, v] of ref.v.entries()) expect(Math.abs(vitesse![i]! - v)).toBeLessThan(1e-3)
    // Guards against an empty success: the reference must have moved from its start.
    expect(ref.p).not.toEqual(fallen().p)

    // The picture has to be the same byte for byte after 60 compute steps.
    expect(shoot()).toEqual(temoin)
    expect(gl.getError()).toBe(gl.NO_ERROR)
  })

  it('draws a geometry from its own buffer, and keeps the old data for picking and bounds', async () => {
    const gpu = await fresh()
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new BufferAttribute(new Float32Array([-1, 0, 0]), 3))
    geometry.setAttribute('color', new BufferAttribute(new Float32Array([1, 1, 1]), 3))
    const points = new Points(
      geometry,
      new PointsMaterial({ size: 8, sizeAttenuation: false, vertexColors: true }),
    )
    const scene = new Scene().add(gpu.hookRenderer(points))
    const camera = new PerspectiveCamera(60, 1, 0.1, 50)
    camera.position.z = 3
    const lit = () => {
      renderer.render(scene, camera)
      const pixels = new Uint8Array(32 * 32 * 4)
      gl.readPixels(0, 0, 32, 32, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
      // At distance 3 with a 60 degree view, half the picture is 1.73 units. So x = -1 falls near
      // column 6.8 and x = 1 near column 25.2, and an 8 pixel point covers column 7 or 25 of row
      // 16. The red byte is enough to tell.
      return [7, 25].map(x => pixels[(16 * 32 + x) * 4]! > 100)
    }
    expect(lit()).toEqual([true, false])

    const place = gpu.createBuffer(new Float32Array([-1, 0, 0]))
    const p = gpu.registerProgram('saut', 'in vec3 p; out vec3 q; void main() { q = -p; }', ['q'], ['p'])
    const attribute = gpu.bindGpuAttribute(geometry, 'position', place, 3, 2)
    // The pass reads its own copy of the start, because `place` is the buffer it writes. Negating
    // -1 moves the drawn point to x = 1 with no upload from the processor.
    const vao = gpu.createVertexArray([{ b: gpu.createBuffer(new Float32Array([-1, 0, 0])), n: 3 }])
    expect(gpu.runPasses([{ p, vao, n: 1, sorties: [place] }])).toBe(true)
    expect(lit()).toEqual([false, true])
    // A second attribute bound after a frame leaves the first one's buffer alive.
    gpu.bindGpuAttribute(geometry, 'color', gpu.createBuffer(new Float32Array([1, 1, 1])), 3)
    expect(lit()).toEqual([false, true])

    // The processor's copy still says -1 although the card holds 1.
    expect(attribute.getX(0)).toBe(-1)
    expect(attribute.clone()).toBe(attribute)
    attribute.addUpdateRange()
    expect(attribute.updateRanges).toEqual([])
    // The kept x of -1 plus the margin of 2 given to `bindGpuAttribute` makes 1, so the box takes
    // in the place the card moved the point to.
    expect(geometry.boundingBox!.max.x).toBe(1)
    expect(gl.getError()).toBe(gl.NO_ERROR)
  })

  it('copies a captured buffer into a texture that a later pass reads', async () => {
    const gpu = await fresh()
    gpu.initGpu(renderer)
    const tex = gpu.createFloatTexture(new Float32Array(16), 2, 2, 4)
    const couleurs = gpu.createBuffer(new Float32Array(16))
    const sortie = gpu.createBuffer(new Float32Array(4))
    // Two vertices by two instances give four captured values, instance by instance: (0, 0), (1,
    // 0), (0, 1), (1, 1) in the first two components.
    const ecrire = gpu.registerProgram(
      'ecrire',
      'out vec4 c; void main() { c = vec4(gl_VertexID, gl_InstanceID, 0.5, 7.0); }',
      ['c'],
      [],
    )
    const lire = gpu.registerProgram(
      'lire',
      'uniform highp sampler2D t; out float c; void main() { c = texelFetch(t, ivec2(gl_VertexID % 2, gl_VertexID / 2), 0).y; }',
      ['c'],
      [],
    )
    const vao = gpu.createVertexArray([])
    // Texture uploads elsewhere may leave this flag on. The copy has to put row 0 first all the
    // same; swapped rows would read back as 1, 1, 0, 0.
    renderer.state.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true)
    const ok = gpu.runPasses([
      { p: ecrire, vao, n: 2, inst: 2, sorties: [couleurs] },
      { copie: { tex, b: couleurs, w: 2, h: 2 } },
      { p: lire, vao, n: 4, sorties: [sortie], u: { t: { tex, unite: 2 } } },
    ])
    expect(ok).toBe(true)
    // Texels are read along x first, and y holds the instance number: 0 for the first row, 1 for
    // the second.
    expect([...readBuffer(sortie, 4)]).toEqual([0, 0, 1, 1])
    expect([...readBuffer(couleurs, 4)]).toEqual([0, 0, 0.5, 7])
    expect(gl.getError()).toBe(gl.NO_ERROR)
  })
})

describe('who steps a simulation', () => {
  const COMPLETION = 0x91b1

  /** The context as if it compiled in the background: a program is done when `done` says so. */
  function fakeParallelCompile(done: () => boolean) {
    // The real method is bound before the spy goes on; calling `gl.getExtension` from inside the
    // mock would call the mock again without end.
    const getExtension = gl.getExtension.bind(gl)
    vi.spyOn(gl, 'getExtension').mockImplementation(((nom: string) =>
      nom === 'KHR_parallel_shader_compile'
        ? { COMPLETION_STATUS_KHR: COMPLETION }
        : getExtension(nom)) as never)
    const getProgramParameter = gl.getProgramParameter.bind(gl)
    // The spy is returned so that a test can see which parameters were asked for.
    return vi
      .spyOn(gl, 'getProgramParameter')
      .mockImplementation((p, cle) => (cle === COMPLETION ? done() : getProgramParameter(p, cle)))
  }

  it('hands over from processor to card in the middle, with the state it had', async () => {
    const gpu = await fresh()
    let done = false
    const asked = fakeParallelCompile(() => done)
    const p = gpu.registerProgram(
      'pas',
      'in float x; out float y; void main() { y = x + 1.0; }',
      ['y'],
      ['x'],
    )
    const sim = { mode: 'attente' as 'attente' | 'gpu' | 'cpu', x: new Float32Array([10]) }
    let b: WebGLBuffer[] = []
    let vao: WebGLVertexArrayObject[] = []
    const init = vi.fn(() => {
      b = [gpu.createBuffer(sim.x), gpu.createBuffer(sim.x)]
      vao = b.map(tampon => gpu.createVertexArray([{ b: tampon, n: 1 }]))
    })
    const modes: string[] = []
    // Images 0 to 3 run on the processor and take x from 10 to 14. At image 4 `init` uploads 14
    // and the pass makes 15, at image 5 it makes 16.
    for (let image = 0; image < 6; image++) {
      // The first render comes after the first update, the driver is done before the fifth.
      if (image === 1) gpu.initGpu(renderer)
      if (image === 4) done = true
      if (gpu.chooseMode(sim, [p], init)) {
        gpu.runPasses([{ p, vao: vao[0]!, n: 1, sorties: [b[1]!] }])
        // Buffers and vertex arrays turn together, so index 0 is the newest state and `vao[0]`
        // reads `b[0]`.
        b.reverse()
        vao.reverse()
      } else sim.x[0]!++
      modes.push(sim.mode)
      // Until then nobody asks for the link, which would stall the frame.
      if (!done) expect(asked.mock.calls.every(([, cle]) => cle === COMPLETION)).toBe(true)
    }
    expect(modes).toEqual(['attente', 'attente', 'attente', 'attente', 'gpu', 'gpu'])
    expect(init).toHaveBeenCalledTimes(1)
    // Once the card has taken over, the processor's array keeps the value it handed over.
    expect(sim.x[0]).toBe(14)
    expect(readBuffer(b[0]!, 1)[0]).toBe(16)
  })

  it('stays on the processor for good after a failed link, and says so once', async () => {
    const gpu = await fresh()
    gpu.initGpu(renderer)
    const erreur = vi.spyOn(console, 'error').mockImplementation(() => {})
    const bon = gpu.registerProgram('bon', 'out float y; void main() { y = 1.0; }', ['y'], [])
    const casse = gpu.registerProgram('casse', 'out float y; void main() { y = inconnu; }', ['y'], [])
    const sim = { mode: 'attente' as 'attente' | 'gpu' | 'cpu' }
    const init = vi.fn()
    for (let i = 0; i < 3; i++) expect(gpu.chooseMode(sim, [bon, casse], init)).toBe(false)
    expect(sim.mode).toBe('cpu')
    expect(init).not.toHaveBeenCalled()
    // Exactly one message for three calls, with the program's name and the compiler's text.
    expect(erreur.mock.calls).toEqual([['calcul-gpu « casse » :', expect.stringContaining('inconnu')]])
    const sortie = gpu.createBuffer(new Float32Array([5]))
    const vao = gpu.createVertexArray([])
    const passes = [bon, casse].map(p => ({ p, vao, n: 1, sorties: [sortie] }))
    // One failed program cancels the whole list. `bon` comes first and would have written 1, yet
    // the buffer still holds 5.
    expect(gpu.runPasses(passes)).toBe(false)
    expect(readBuffer(sortie, 1)[0]).toBe(5)
  })

  it('is the processor for the whole page under calculGPU=0', async () => {
    const gpu = await fresh()
    const adresse = location.href
    history.replaceState(null, '', '?calculGPU=0')
    expect(gpu.initGpu(renderer)).toBe(false)
    // The address is put back before the second call, which shows that the refusal is remembered
    // and not read from the address again.
    history.replaceState(null, '', adresse)
    expect(gpu.initGpu(renderer)).toBe(false)
    expect(gpu.gpuReady()).toBe(false)
    const p = gpu.registerProgram('bon', 'out float y; void main() { y = 1.0; }', ['y'], [])
    expect(gpu.chooseMode({ mode: 'attente' }, [p], () => {})).toBe(false)
    const world = { map: {} }
    expect(gpu.terrainReliefTexture(world)).toBe(null)
  })
})

it('keeps a before-render callback that was there', async () => {
  const gpu = await fresh()
  const avant = vi.fn()
  const objet = new Object3D()
  objet.onBeforeRender = avant
  // Calls the hook by hand with only a renderer, so both effects show without drawing: the earlier
  // callback runs and the module gets its context.
  gpu.hookRenderer(objet).onBeforeRender(renderer, null!, null!, null!, null!, null!)
  expect(avant).toHaveBeenCalledTimes(1)
  expect(gpu.gpuReady()).toBe(true)
})

// Importing `./canvas-readback` at the top is enough to change the default; an explicit false is
// respected.
it('makes 2D canvases for read-back unless told otherwise', () => {
  const options = (o?: object) => {
    const g = document.createElement('canvas').getContext('2d', o) as CanvasRenderingContext2D
    return g.getContextAttributes().willReadFrequently
  }
  expect([options(), options({ alpha: false }), options({ willReadFrequently: false })]).toEqual([
    true,
    true,
    false,
  ])
  expect((HTMLCanvasElement.prototype.getContext as { __memoire?: boolean }).__memoire).toBe(true)
})
