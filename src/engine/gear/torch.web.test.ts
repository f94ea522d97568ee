// What the flashlight shows, on the graphics card.
import {
  Color,
  Mesh,
  MeshLambertMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three'
import { expect, test } from 'vitest'
import { EASY_LIGHT, SHOULDER, tameStrongLight } from '../../effects/image/strong-light'
import { buildBeam, TORCH_LIGHT } from './torch-model'

const COLOURS = {
  skin: '#c79a78',
  khaki: '#8a7a52',
  coat: '#2c2a30',
  wound: '#7a1410',
  mask: '#5a4632',
  paper: '#d8d0b8',
  ink: '#2a2018',
}
/** Steps of 255 by which one tells two colours apart through the dither. */
const APART = 16
const METRES = [2, 4, 8, 15]

/** A card that the lamp looks at, `aside` of the beam's middle; answers the colour that is seen. */
function stage() {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
  renderer.setSize(8, 8, false)
  const scene = new Scene()
  const { light } = buildBeam(scene)
  light.castShadow = false
  light.intensity = TORCH_LIGHT.intensity
  const card = new Mesh(new PlaneGeometry(90, 90), new MeshLambertMaterial())
  scene.add(card)
  // Half a degree of view takes in under a hundredth of the distance, about 13 cm at 15 m, so the
  // one pixel read is a single spot of the beam.
  const camera = new PerspectiveCamera(0.5, 1, 0.1, 100)
  const bytes = new Uint8Array(4)
  return (colour: string, metres: number, aside = 0): number[] => {
    card.material.color.set(colour)
    card.position.z = -metres
    light.target.position.set(0, 0, -metres)
    // `aside` is a share of the distance and so stands for an angle: 0.45 at 6 m looks 2.7 m from
    // the middle.
    camera.lookAt(aside * metres, 0, -metres)
    renderer.render(scene, camera)
    const gl = renderer.getContext()
    gl.readPixels(4, 4, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, bytes)
    return [...bytes.slice(0, 3)]
  }
}

test('tells skin, cloth, wounds and writing apart from 2 to 15 m, and leaves what it lights weakly as it was', () => {
  // These readings need the light untamed, so they are all taken before tameStrongLight(), which
  // is given no stage to limit it to.
  const burnt = stage()
  expect(burnt(COLOURS.khaki, 4)).toEqual([255, 255, 255])
  const dim = METRES.concat(30, 44).flatMap(metres =>
    [0.2, 0.45, 0.55, 0.6, 0.65].map(aside => ({
      metres,
      aside,
      before: burnt(COLOURS.mask, metres, aside),
    })),
  )

  tameStrongLight()
  const seen = stage()
  for (const metres of METRES) {
    const colours = Object.entries(COLOURS).map(([name, colour]) => ({ name, rgb: seen(colour, metres) }))
    expect(Math.max(...colours.flatMap(({ rgb }) => rgb))).toBeLessThan(225)
    for (const [i, a] of colours.entries()) {
      for (const b of colours.slice(i + 1)) {
        // Two colours are as far apart as their most different channel. Coat and ink, both nearly
        // black, are let off.
        const apart = Math.max(...a.rgb.map((value, k) => Math.abs(value - b.rgb[k])))
        if (a.name !== 'coat' || b.name !== 'ink')
          expect(apart, `${a.name} and ${b.name} at ${metres} m`).toBeGreaterThan(APART)
      }
    }
  }

  // A Lambert surface sends back its colour times the light over pi, which gives the mask's linear
  // red here. As a byte it is the limit below which both stages must agree exactly; readings of 0
  // are left out, as they would agree without proving anything.
  const easy = new Color(COLOURS.mask).r * (EASY_LIGHT.beam / Math.PI)
  expect(easy).toBeLessThan(SHOULDER.start)
  const limit = 255 * new Color(easy, 0, 0).convertLinearToSRGB().r
  const weak = dim.filter(({ before }) => before[0] < limit && before[0] > 0)
  // An empty list would let the loop below pass without a single comparison.
  expect(weak.length).toBeGreaterThan(5)
  for (const { metres, aside, before } of weak) expect(seen(COLOURS.mask, metres, aside)).toEqual(before)
})

test('lights what stands beside the back that hides the middle of its beam', () => {
  tameStrongLight()
  expect(Math.min(...stage()(COLOURS.khaki, 6, 0.45))).toBeGreaterThan(60)
})
