/*
 * Draws tiny scenes and judges materials by the pixels that come out, or by the picture that they
 * reflect. The shared camera sees a square of two metres on 40 pixels a side, so a pixel is 5 cm
 * wide. brightAt turns lit pixels back into metres for the tests of position; the others compare
 * amounts of light with worked values.
 */
import {
  BufferGeometry,
  Color,
  DirectionalLight,
  Fog,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  Points,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { expect, test } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { puppet, readCanvas } from '../dev/essais'
import { emberMaterial } from './braises'
import { candleFlameGeometry, candleFlameMaterial } from './flammes'
import { shadeFlap } from './rabats'
import { applyTrample, trample } from './trample'
import { refreshSkyReflection, smokedGlassMaterial, useSkyReflection } from './vitre'

const SIDE = 40
const renderer = new WebGLRenderer()
renderer.setSize(SIDE, SIDE)
const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)

/** Where the bright pixels lie on average, in metres. */
function brightAt(scene: Scene): [x: number, y: number] {
  renderer.render(scene, camera)
  const lit = readCanvas(renderer).flatMap(([red], i) => (red > 128 ? i : []))
  // Half a pixel is added to take each one at its centre: column 20 gives 20.5 / 40 * 2 - 1 =
  // 0.025 m. With nothing lit, the mean is NaN.
  const mean = (of: (i: number) => number) =>
    (lit.reduce((sum, i) => sum + of(i) + 0.5, 0) / lit.length / SIDE) * 2 - 1
  return [mean(i => i % SIDE), mean(i => Math.floor(i / SIDE))]
}

test.each([
  { kind: 'herbe', after: 0, side: 1 },
  { kind: 'herbe', after: 1.5, side: 0 },
  { kind: 'buisson', after: 0, side: 1 },
  { kind: 'buisson', after: 1.1, side: -1 },
  { kind: null, after: 0, side: 0 },
])('$kind leans to side $side, $after s after a foot stood on its left', ({ kind, after, side }) => {
  applyTrample(new MeshBasicMaterial(), 'herbe')
  const blade = new PlaneGeometry(0.1, 1).translate(0, 0.5, 0)
  const plant = new InstancedMesh(blade, applyTrample(new MeshBasicMaterial(), kind), 1)
  const walker = puppet('foot.L')
  walker.root.position.x = -0.15
  // The rows share this field, so old steps go first. One short update sets the foot down, and the
  // next, without walkers, lets the time pass.
  trample.clear()
  trample.update(0.01, [walker])
  trample.update(after, [])
  const [x] = brightAt(new Scene().add(plant))
  expect(Math.abs(x) < 0.002 ? 0 : Math.sign(x)).toBe(side)
})

test('a far spark gives no more light than the part of a pixel that it covers', () => {
  const red = [4, 8].map(far => {
    // The middle of an even number of pixels is a corner between four; one centimetre aside, the
    // point falls inside a single pixel.
    const geometry = new BufferGeometry().setFromPoints([new Vector3(0.01, 0.01, -far)])
    const scene = new Scene().add(new Points(geometry, emberMaterial({ color: 'red', size: 0.1 })))
    renderer.render(scene, new PerspectiveCamera(50, 1, 0.1, 50))
    return readCanvas(renderer).reduce((sum, [red]) => sum + red, 0)
  })
  // half a pixel across, and a quarter
  expect(red.map(sum => Math.round((16 * sum) / 255))).toEqual([4, 1])
})

test('an instanced flame burns on its own wick', () => {
  const flames = new InstancedMesh(candleFlameGeometry(0, 0, 0, 0.5), candleFlameMaterial(), 1)
  flames.setMatrixAt(0, new Matrix4().makeTranslation(0.5, -0.5, 0))
  const [x, y] = brightAt(new Scene().add(flames))
  expect(x).toBeCloseTo(0.5, 1)
  expect(y).toBeGreaterThan(-0.47)
  expect(y).toBeLessThan(-0.25)
})

// At 60 degrees the line of sight crosses 1 / cos 60° = 2 thicknesses of glass, hence the square
// of 0.58.
test.each([
  [0, 0.58 * 0.96],
  [Math.PI / 3, 0.58 ** 2 * 0.93],
])('smoked glass turned by %f lets %f through', (turn, through) => {
  const pane = new Mesh(shadeFlap(new PlaneGeometry(), '#fff'), smokedGlassMaterial({ envMapIntensity: 0 }))
  const scene = new Scene().add(pane.rotateY(turn))
  scene.background = new Color('#fff')
  renderer.render(scene, camera)
  // Index 40 * 41 / 2 = 820 is row 20, column 20, in the middle of the pane. A precision of 1.7
  // digits tolerates about 0.01.
  expect(readCanvas(renderer)[(SIDE * (SIDE + 1)) / 2][0] / 255).toBeCloseTo(through, 1.7)
})

test('the reflected sky follows the light of the scene, looked at once in sixty draws', () => {
  const chrome = useSkyReflection(new MeshStandardMaterial())
  const sun = new DirectionalLight('#fff', 2)
  const scene = new Scene().add(sun)
  const texel = (x: number, y: number) =>
    readPixels(chrome.envMap!.image as HTMLCanvasElement).data[4 * (256 * y + x)]
  const draws = (n: number) => Array.from({ length: n }, () => refreshSkyReflection(scene))
  draws(1)
  const night = chrome.envMap
  expect([texel(128, 0), texel(0, 64)]).toEqual([255, 4])
  // A millimetre is too little to repaint the sky, so after a full round of sixty draws the
  // texture must still be the same object.
  sun.position.x = 0.001
  draws(60)
  expect(chrome.envMap).toBe(night)
  scene.fog = new Fog('#dde')
  draws(60)
  expect(texel(0, 64)).toBe(0x1c)
})
