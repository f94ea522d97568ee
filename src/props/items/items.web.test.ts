/*
 * Checks in a real browser what needs a canvas, a loaded file or animation frames. Builders are
 * run twice and their pixels compared; model files go through the index, whose caches last for the
 * whole run; the showcase is driven through its one shared viewer. Since that viewer and the snap
 * uniform outlive each test, they are put back afterwards.
 */
import { Box3, type BufferGeometry, type Mesh, type MeshLambertMaterial } from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { isOnlySnapped, retroSnapUniform } from '../../world/render/snap'
import { ITEM_BUILDERS } from './builders'
import { inventoryModel, inventoryModelNow, loadItemModel, preloadItemModels } from './index'
import type { InventoryItemModel } from './types'
import { inventoryViewer as viewer } from './viewer'

type ItemMesh = Mesh<BufferGeometry, MeshLambertMaterial>

/**
 * Promises that are already settled run their callbacks before the frame comes, so a late model
 * has had its chance by then.
 */
const nextFrame = () => new Promise(requestAnimationFrame)

afterEach(() => vi.restoreAllMocks())

it.each([...ITEM_BUILDERS])('%s wears painted pixels only, the same each time', (_, build) => {
  const [a, b] = [build(), build()].map(model => model.children[0] as ItemMesh)
  const [first, second] = [a, b].map(mesh => readPixels(mesh.material.map!.image as HTMLCanvasElement))
  const { uv, position } = a.geometry.attributes
  // Alpha of the pixel under a vertex: four bytes each, alpha last, rows counted from the top. On
  // a 128-pixel canvas, u 0.5 and v 0.75 give column 64, row 32 and byte 4 * (32 * 128 + 64) + 3 =
  // 16643.
  const alphaAt = (i: number) =>
    first.data[
      4 * (Math.floor((1 - uv.getY(i)) * first.height) * first.width + Math.floor(uv.getX(i) * first.width)) +
        3
    ]
  expect(new Set(Array.from({ length: uv.count }, (_, i) => alphaAt(i)))).toEqual(new Set([255]))
  expect(first.data.every((byte, i) => byte === second.data[i])).toBe(true)
  expect(position.array.every((x, i) => x === b.geometry.attributes.position.array[i])).toBe(true)
})

describe('model files', () => {
  it.each([
    ['C4 Charges', [0.28, 0.06, 0.16]],
    ['Detonator', [0.09, 0.05, 0.07]],
  ])('%s comes later, then at once', async (name, [x, y, z]) => {
    // Asking for the model now doesn't start a load. The next line does, and the preload then
    // joins the same promise, which is why both end with the same object.
    expect(inventoryModelNow(name)).toBeNull()
    const coming = inventoryModel(name)
    await preloadItemModels([{ type: 'item', name }])
    const model = inventoryModelNow(name)!
    expect(await coming).toBe(model)
    const { min, max } = new Box3().setFromObject(model, true)
    expect([...min, ...max]).toEqual([-x / 2, 0, -z / 2, x / 2, y, z / 2].map(m => expect.closeTo(m, 3)))
    // A file without a valid view gets the identity, whose w is 1. Less than 0.99 means a turn of
    // more than some 16 degrees, so the view was read from the file.
    expect(model.userData.vue!.w).toBeLessThan(0.99)
    const { material } = model.getObjectByProperty('isMesh', true) as ItemMesh
    expect([material.type, !!material.map, isOnlySnapped(material)]).toEqual([
      'MeshLambertMaterial',
      true,
      true,
    ])
  })

  it('gives nothing for a file that is no model, and warns once', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const reference = { cle: 'faux', url: './objets/detonator.png' }
    // Both calls are made before the file is read, so they share one load and one warning.
    expect(await Promise.all([loadItemModel(reference), loadItemModel(reference)])).toEqual([null, null])
    expect(warn.mock.calls).toEqual([
      ['objet 3D faux illisible : forme provisoire à la place', expect.any(String)],
    ])
  })
})

describe('the showcase', () => {
  const [seal, star] = ['Star Seal', "Sheriff's Star"].map(name => inventoryModelNow(name)!)

  function panel() {
    const box = document.body.appendChild(document.createElement('div'))
    return { box, icon: box.appendChild(new Image()) }
  }

  afterEach(() => {
    viewer.fermer()
    document.body.replaceChildren()
    retroSnapUniform.value.set(0, 0)
  })

  it("takes the icon's place and fills most of its transparent canvas", () => {
    const { box, icon } = panel()
    viewer.montrer(box, seal, icon)
    expect(icon.style.display).toBe('none')
    const copy = new OffscreenCanvas(200, 200)
    // Copied with no await after showing, since a WebGL canvas may be cleared once the browser has
    // put it on the page.
    copy.getContext('2d')!.drawImage(box.querySelector<HTMLCanvasElement>('canvas.vitrine')!, 0, 0)
    // The middle row alone, row 100 of 200. Between 150 and 180 of its pixels must be covered,
    // which leaves a margin at the sides.
    const across = readPixels(copy).data.subarray(4 * 200 * 100, 4 * 200 * 101)
    const covered = across.filter((byte, i) => i % 4 === 3 && byte > 0).length
    expect(covered).toBeGreaterThan(150)
    expect(covered).toBeLessThan(180)
  })

  it.each<[string, (box: HTMLElement) => void, string[]]>([
    ['another entry was opened', box => viewer.montrer(box, star), [star.name]],
    ['the view was closed', () => viewer.fermer(), []],
    ['its box is gone', box => box.remove(), []],
  ])('ignores a late model when %s', async (_, meanwhile, shown) => {
    const { box, icon } = panel()
    // Even a resolved promise delivers only after the running code, so `meanwhile` always comes
    // first.
    const late: Promise<InventoryItemModel> = Promise.resolve(seal)
    viewer.montrer(box, late, icon)
    meanwhile(box)
    await nextFrame()
    expect(viewer.pivot.children.map(turned => turned.children[0].name)).toEqual(shown)
    expect(icon.style.display).toBe('')
  })

  it('sways until its panel is hidden', async () => {
    const { box } = panel()
    viewer.montrer(box, Promise.resolve(seal))
    await vi.waitUntil(() => viewer.pivot.rotation.y > 0, 60_000)
    // The loop notices the hidden panel on its next frame, stops itself and takes its canvas away.
    box.hidden = true
    await nextFrame()
    expect([viewer.raf, box.querySelector('canvas')]).toEqual([0, null])
  })

  it.each([
    [240, 100],
    [0, 0],
  ])('draws with the snap grid of the world at %s set to %s, and puts it back', (world, own) => {
    viewer.init()
    retroSnapUniform.value.setScalar(world)
    const seen: number[] = []
    // Stands in for the drawing and notes the grid at that very moment; the value after `dessiner`
    // shows whether it was put back. With the world's snap at 0 the showcase doesn't snap either.
    vi.spyOn(viewer.r!, 'render').mockImplementation(() => seen.push(retroSnapUniform.value.y))
    viewer.dessiner(1)
    expect([...seen, retroSnapUniform.value.y]).toEqual([own, world])
  })
})
