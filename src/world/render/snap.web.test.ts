/*
 * Draws the same random triangles with and without the vertex snap and counts the bytes that
 * differ. The tests switch the snap through `retroSnapUniform`, shared by all snapped materials,
 * and watch the renderer's program count to show that neither the switch nor a shared material
 * compiles anything new. Renderer, target and camera serve both tests, so a count is taken only
 * after a first draw.
 */
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  type Material,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Scene,
  Vector2,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { afterEach, expect, test } from 'vitest'
import { rng } from '../../shared/random'
import { applyRetroSnap, applyRetroSnapShared, isOnlySnapped, retroSnapUniform } from './snap'

const [W, H] = [96, 64]
const renderer = new WebGLRenderer()
const cible = new WebGLRenderTarget(W, H)
const camera = new PerspectiveCamera(50, W / H, 0.1, 20)

// The grid is shared state: left on, it would move the corners of the next test.
afterEach(() => void retroSnapUniform.value.set(0, 0))

/** Eight triangles somewhere in view, as their 24 corners. */
function coins(): Vector3[] {
  // Seeded anew on each call, so every picture starts from the same corners.
  const g = rng(3)
  return Array.from({ length: 24 }, () => new Vector3((g() - 0.5) * 3, (g() - 0.5) * 2, -2 - 2 * g()))
}

function image(points: Vector3[], material: Material): Uint8Array {
  const geometry = new BufferGeometry().setFromPoints(points)
  geometry.setAttribute(
    'color',
    new BufferAttribute(
      new Float32Array(72).map((_, i) => (i % 7) / 7),
      3,
    ),
  )
  const scene = new Scene()
  scene.add(new Mesh(geometry, material))
  renderer.setRenderTarget(cible)
  renderer.render(scene, camera)
  const octets = new Uint8Array(W * H * 4)
  renderer.readRenderTargetPixels(cible, 0, 0, W, H, octets)
  return octets
}

/**
 * Counts channel bytes, not pixels, and lets differences of up to 2 pass as rounding.
 */
const ecart = (a: Uint8Array, b: Uint8Array) =>
  a.reduce((n, v, i) => n + (Math.abs(v - b[i]!) > 2 ? 1 : 0), 0)
const couleurs = () => new MeshBasicMaterial({ vertexColors: true, side: DoubleSide })

test('corners land on whole pixels, and the switch compiles nothing', () => {
  const nu = image(coins(), couleurs())
  const material = applyRetroSnap(couleurs())
  expect(ecart(image(coins(), material), nu)).toBe(0)
  const programmes = renderer.info.programs!.length

  retroSnapUniform.value.set(W / 2, H / 2)
  const saute = image(coins(), material)
  expect(renderer.info.programs!.length).toBe(programmes)
  expect(ecart(saute, nu)).toBeGreaterThan(50)

  // The same corners, put on whole pixels beforehand.
  const grille = new Vector2(W / 2, H / 2)
  const ronds = coins().map(p => {
    p.project(camera)
    // Same rounding as the shader: with 48 cells per unit, 0.51 becomes floor(24.98) / 48 = 0.5.
    p.x = Math.floor(p.x * grille.x + 0.5) / grille.x
    p.y = Math.floor(p.y * grille.y + 0.5) / grille.y
    return p.unproject(camera)
  })
  // Snap off, so that only the rounding done above moves these corners.
  retroSnapUniform.value.set(0, 0)
  expect(ecart(image(ronds, material), saute)).toBeLessThan(12)
})

test('materials that never snap share the snapped program; patched ones are left alone', () => {
  const saute = applyRetroSnap(couleurs())
  const fixe = applyRetroSnapShared(couleurs())
  const autre = couleurs()
  // A program key of its own is enough for the material to be left as it is.
  autre.customProgramCacheKey = () => 'autre'
  expect(applyRetroSnapShared(autre).customProgramCacheKey()).toBe('autre')
  expect([saute, fixe, autre].map(isOnlySnapped)).toEqual([true, true, false])

  const nu = image(coins(), fixe)
  const programmes = renderer.info.programs!.length
  retroSnapUniform.value.set(W / 2, H / 2)
  // Its grid stays at zero, so the shared switch doesn't reach it.
  expect(ecart(image(coins(), fixe), nu)).toBe(0)
  expect(ecart(image(coins(), saute), nu)).toBeGreaterThan(50)
  expect(renderer.info.programs!.length).toBe(programmes)
})
