/*
 * Follows a finish from the painted atlas to the lit material, on real canvases and a WebGL
 * renderer. The value that finishGrey gives a finish links the three groups: the atlas tests look
 * for it in the painted texels, while the export and material tests fill small textures with it
 * and check what is made of them. The material tests share one renderer, created before them and
 * disposed afterwards, and each rendered frame is copied to a 2D canvas to be read.
 */
import {
  BoxGeometry,
  Color,
  CubeTexture,
  DirectionalLight,
  Mesh,
  PerspectiveCamera,
  PMREMGenerator,
  Scene,
  SphereGeometry,
  SRGBColorSpace,
  type Texture,
  WebGLRenderer,
} from 'three'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { canvas2d, readPixels } from '../../shared/canvas'
import { essaiCorps } from '../dev/essai-corps'
import { createDefaultSpec } from '../spec'
import type { CharacterSpec, Finish, HandTri } from '../types'
import { atlasTexture } from './brush'
import {
  FINISH_LOOKS,
  FINISHES,
  finishGrey,
  finishMaterial,
  metalRoughnessMap,
  paintFinishAtlas,
} from './finish'

/**
 * One flat colour all over, so it makes no difference which texel gets sampled. The colour atlas
 * passes false for `data`, the greys keep true. From the default name `x_finis` the export test
 * expects `x_metal_rugosite`.
 */
function uni(colour: string, name = 'x_finis', data = true) {
  const { canvas, ctx } = canvas2d(4, 4)
  ctx.fillStyle = colour
  ctx.fillRect(0, 0, 4, 4)
  return atlasTexture(canvas, name, data)
}
const grey = (finish: Finish) => `rgb(${[0, 1, 2].map(() => finishGrey(finish)).join()})`

describe('the atlas of finishes', () => {
  // Each call starts from a fresh default spec, so no change leaks into the next test. The atlas
  // is 256 texels wide, which the index sums below rely on.
  const peindre = (change: (spec: CharacterSpec) => void) => {
    const spec = createDefaultSpec('male')
    change(spec)
    const corps = essaiCorps(spec, 256)
    const texture = paintFinishAtlas({
      atlas: corps.atlas,
      body: corps,
      extras: [],
      mats: corps.garments.mats,
      spec,
    })
    return { texture, regions: corps.atlas.regions, parts: corps.parts }
  }

  it('is left out when all is matte, or unheard of', () => {
    expect(peindre(() => {}).texture).toBeNull()
    // Object.assign gets a finish past the type checker that the Finish type doesn't list; it has
    // to count as matte.
    expect(peindre(spec => Object.assign(spec.outfit.top, { finish: 'chrome' })).texture).toBeNull()
  })

  it('leaves the fingers matte in fingerless leather gloves', () => {
    const { texture, parts } = peindre(({ outfit }) => {
      Object.assign(outfit.gloves, { type: 'fingerless', finish: 'leather' })
    })
    const { data } = readPixels(texture!.image as HTMLCanvasElement)
    const middle = (corners: number[]) => (corners[0] + corners[1] + corners[2]) / 3
    // Reads the red byte under each triangle's centre. A centre at x 10.6, y 3.2 gives texel 3 *
    // 256 + 10 = 778, so byte 3112.
    const finishes = (tris: HandTri[]) =>
      tris.map(({ x, y }) => data[4 * (Math.floor(middle(y)) * 256 + Math.floor(middle(x)))])
    for (const { handTris } of [parts.hand_L, parts.hand_R]) {
      // Triangles that straddle the edge of the glove fall between the two ranges of t and are
      // left out. An empty selection fails too: an empty set isn't the set of matte, and 0 isn't
      // greater than 0.
      const fingers = finishes(handTris!.filter(({ t }) => Math.min(...t) > 0.7))
      const palm = finishes(handTris!.filter(({ t }) => Math.min(...t) > 0.05 && Math.max(...t) < 0.66))
      expect(new Set(fingers)).toEqual(new Set([finishGrey('matte')]))
      // Some triangles are too thin to own the texel under their middle.
      expect(palm.filter(grey => grey === finishGrey('leather')).length).toBeGreaterThan(0.8 * palm.length)
    }
  })

  it('tells the jacket from the shirt in its opening, and from bare skin', () => {
    const { texture, regions } = peindre(({ outfit }) => {
      Object.assign(outfit.top, { style: 'tshirt', finish: 'satin' })
      Object.assign(outfit.jacket, { type: 'bomber', open: true, finish: 'leather' })
    })
    const { data } = readPixels(texture!.image as HTMLCanvasElement)
    const { torso, head } = regions
    const at = (x: number, y: number) => data[4 * (Math.floor(y) * 256 + Math.floor(x))]
    // At this height the middle of the torso region lies in the jacket's opening, and a fifth of
    // the way across lies on the jacket itself.
    expect(at(torso.x + 0.5 * torso.w, torso.y + 0.6 * torso.h)).toBe(finishGrey('satin'))
    expect(at(torso.x + 0.2 * torso.w, torso.y + 0.6 * torso.h)).toBe(finishGrey('leather'))
    expect(at(head.x + 0.5 * head.w, head.y + 0.6 * head.h)).toBe(finishGrey('matte'))
  })
})

it.each<[Finish, number, number]>([
  ['matte', 255, 0],
  ['satin', 153, 0],
  ['plastic', 64, 0],
  ['rubber', 158, 0],
  ['leather', 128, 0],
  ['vinyl', 20, 0],
  ['metal', 89, 255],
])('%s is exported with roughness %d and metal %d', (finish, rough, metal) => {
  const map = metalRoughnessMap(uni(grey(finish)))
  expect(map.name).toBe('x_metal_rugosite')
  // Three.js reads roughness from green and metalness from blue, so the two expected values sit in
  // the middle of the texel.
  expect([...readPixels(map.image as HTMLCanvasElement).data.slice(0, 4)]).toEqual([255, rough, metal, 255])
})

describe('the material', () => {
  let renderer: WebGLRenderer
  beforeAll(() => {
    // Without this the browser may clear the drawing buffer once a frame is presented, and
    // drawImage would copy an empty picture.
    renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
    renderer.setSize(64, 64, false)
  })
  afterAll(() => renderer.dispose())

  /** The brightest texel of a red ball, and the darkest one on it. */
  function balle(finish: Finish, { envMap = null as Texture | null, light = 2 } = {}) {
    const material = finishMaterial(uni('#802010', 'x_atlas', false), uni(grey(finish)), { envMap })
    const scene = new Scene()
    const lamp = new DirectionalLight(0xffffff, light)
    lamp.position.set(1, 1, 3)
    scene.add(lamp, new Mesh(new SphereGeometry(1, 48, 32), material))
    const camera = new PerspectiveCamera(40, 1, 0.1, 10)
    // From 3.2 away a ball of radius 1 spans about 18 degrees to each side, just inside the 20
    // that the camera sees.
    camera.position.z = 3.2
    renderer.render(scene, camera)
    const { canvas, ctx } = canvas2d(64, 64)
    ctx.drawImage(renderer.domElement, 0, 0)
    const { data } = readPixels(canvas)
    let brightest = 0
    // Blue is the weakest channel of #802010, so a high blue comes from the white highlight and
    // not from the paint.
    for (let i = 0; i < data.length; i += 4) brightest = Math.max(brightest, data[i + 2])
    // The pixel at column 32, row 32, whatever its brightness: its red, green and blue start at
    // byte 8320.
    return { brightest, middle: [...data.slice(4 * (32 * 64 + 32), 4 * (32 * 64 + 32) + 3)] }
  }

  it('shines by the finish of the texel', () => {
    const blue = Object.fromEntries(FINISHES.map(finish => [finish, balle(finish).brightest]))
    expect(blue.vinyl).toBeGreaterThan(blue.leather + 60)
    expect(blue.leather).toBeGreaterThan(blue.matte)
    // A metal glints in its own colour: this one is red.
    expect(blue.metal).toBeLessThan(blue.vinyl / 2)
  })

  it.each(['cube', 'filtered'])('reflects its surroundings, a %s map, and is not lit by them', kind => {
    const faces = Array.from({ length: 6 }, () => uni('#ffffff').image as HTMLCanvasElement)
    const cube = new CubeTexture(faces)
    cube.colorSpace = SRGBColorSpace
    cube.needsUpdate = true
    let envMap: Texture = cube
    if (kind === 'filtered') {
      const room = new Scene()
      room.background = new Color(0xffffff)
      room.add(new Mesh(new BoxGeometry(0.01, 0.01, 0.01)))
      envMap = new PMREMGenerator(renderer).fromScene(room).texture
    }
    // With the lamp at zero, whatever is seen must come from the surroundings.
    const dark = { envMap, light: 0 }
    expect(balle('matte', dark).middle).toEqual([0, 0, 0])
    expect(balle('vinyl', dark).middle[2]).toBeGreaterThan(20)
    // Metal tints what it reflects, so even white surroundings come back red.
    const [red, , blue] = balle('metal', dark).middle
    expect(red).toBeGreaterThan(2 * blue)
    expect(balle('vinyl', { light: 0 }).middle).toEqual([0, 0, 0])
    expect(FINISH_LOOKS.matte.env).toBe(0)
  })
})
