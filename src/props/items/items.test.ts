/*
 * Checks the items that are built in code, from a name to a model to its marker in the world.
 * Names are resolved to references first; then the builders are run directly for their geometry,
 * and the cached models are asked for through the index. The caches live as long as the module and
 * are not emptied between tests, so a test that needs a first build must use an item that no
 * earlier one has asked for.
 */
import { Box3, type BufferGeometry, Group, Mesh, MeshLambertMaterial, Raycaster, Vector3 } from 'three'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { isOnlySnapped } from '../../world/render/snap'
import { ITEM_BUILDERS } from './builders'
import {
  inventoryModelNow,
  inventoryWeaponModel,
  itemIcon,
  itemMarkerModel,
  resolveItem,
  weaponIcon,
} from './index'
import { ITEM_KEYS, ITEM_NAMES } from './names'

type ItemMesh = Mesh<BufferGeometry, MeshLambertMaterial>

// The spies sit on the shared console and on the shared map of builders, and would otherwise reach
// into the next test.
afterEach(() => vi.restoreAllMocks())

describe('names', () => {
  // A known name wins over the kind, whatever its case or apostrophe; only an unknown or absent
  // name falls to the kind's generic key. 'constructor' must give null, though every plain object
  // inherits a property of that name.
  it.each([
    ['SHERIFF’S STAR', '', { cle: 'sheriffs-star', code: 'sheriffs-star' }],
    ['sheriffs star', 'document', { cle: 'sheriffs-star', code: 'sheriffs-star' }],
    ['Remington 870 Shotgun', 'arme', { cle: 'remington-870', arme: 'shotgun' }],
    ['C4 Charges', '', { cle: 'c4-charges', url: './objets3d/c4-charges.glb' }],
    ['Clef du puits', 'Clé', { cle: 'generique-cle', code: 'generique-cle' }],
    [undefined, 'Objet de quête', { cle: 'generique-objet', code: 'generique-objet' }],
    ['constructor', 'constructor', null],
  ])('resolves %s of kind %s', (name, kind, reference) => {
    expect(resolveItem(name, kind)).toEqual(reference)
    expect(itemIcon(name, kind)).toBe(reference && `./objets/${reference.cle}.png`)
  })

  it('leads every name to one of the 44 keys, and every key but the generic ones has a name', () => {
    expect(new Set(ITEM_KEYS).size).toBe(44)
    expect(new Set(Object.values(ITEM_NAMES))).toEqual(
      new Set(ITEM_KEYS.filter(key => !key.startsWith('generique-'))),
    )
    expect([weaponIcon('rifle'), weaponIcon('toString')]).toEqual(['./objets/remington-700.png', null])
  })
})

describe('models', () => {
  it.each([...ITEM_BUILDERS])(
    '%s is one mesh, centred on the ground, and bears its own name',
    (key, build) => {
      const model = build()
      const { min, max } = new Box3().setFromObject(model)
      // Opposite sides that add up to 0 mean that the model is centred on that axis.
      expect([min.y, min.x + max.x, min.z + max.z]).toEqual([0, 0, 0].map(x => expect.closeTo(x, 6)))
      expect(max.distanceTo(min)).toBeLessThan(0.52)
      expect(model.children).toHaveLength(1)
      for (const { array } of Object.values((model.children[0] as ItemMesh).geometry.attributes))
        expect(array.every(Number.isFinite)).toBe(true)
      // The name is passed as the kind too, because the generic models have no entry in
      // ITEM_NAMES.
      expect(resolveItem(model.name, model.name)?.cle).toBe(key)
    },
  )

  it('measures the first aid kit, and shares it', () => {
    const kit = inventoryModelNow('First Aid Kit')!
    expect(kit.name).toBe('objet3d:first-aid-kit')
    expect(kit.userData.taille).toMatchObject({ x: expect.closeTo(0.26, 5), y: expect.closeTo(0.0866, 5) })
    expect(inventoryModelNow('first aid kit', 'soin')).toBe(kit)
  })

  // A ray meets only the faces that look at it: where a turned part is inside out, it goes through.
  it.each([
    ["the camcorder's eyepiece", "Kevin's Camcorder", [-0.1, 0.1, -0.0327], [1, 0, 0], [224, 96, 32, 32]],
    [
      "the camcorder's record button",
      "Kevin's Camcorder",
      [-0.1005, 0.064, 0.0073],
      [1, 0, 0],
      [0, 160, 16, 16],
    ],
    [
      "the hole in the deacon's key",
      "Deacon's House Key",
      [0.07, 0.0038, -0.0085],
      [-1, 0, 0],
      [112, 64, 16, 8],
    ],
  ])('shows %s from outside', (_, name, from, along, [x, y, w, h]) => {
    const model = inventoryModelNow(name)!
    // The first hit is the nearest face. If the ray meets nothing, the destructuring throws and
    // the test fails.
    const [{ uv }] = new Raycaster(new Vector3(...from), new Vector3(...along)).intersectObject(model)
    const { width } = (model.children[0] as ItemMesh).material.map!.image as HTMLCanvasElement
    // Turns the hit into a pixel, with v flipped because image rows run downwards, and asks
    // whether it lies in the expected atlas region. Both quotients floor to 0 only inside it: with
    // x 224 and w 32, pixel 224 gives 0, 223 gives -1 and 256 gives 1.
    expect([Math.floor((uv!.x * width - x) / w), Math.floor(((1 - uv!.y) * width - y) / h)]).toEqual([0, 0])
  })

  it.each(['pistol', 'shotgun', 'rifle'])('lays the %s on its side', async id => {
    const model = (await inventoryWeaponModel(id))!
    const { min, max } = new Box3().setFromObject(model, true)
    expect([min.y, min.z + max.z]).toEqual([expect.closeTo(0, 6), expect.closeTo(0, 6)])
    expect(max.y).toBeLessThan(max.x - min.x)
  })

  it("falls back to the kind's model when a builder fails, and tries it only once", () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Only the first lookup gets the failing builder; later ones reach the real map, so the
    // generic key can be built.
    vi.spyOn(ITEM_BUILDERS, 'get').mockReturnValueOnce(() => {
      throw new Error('cassé')
    })
    expect(inventoryModelNow('Cell Key', 'clé')?.name).toBe('objet3d:generique-cle')
    // A second try would find the real builder and return a model. Null shows that the failure was
    // remembered, and with no kind there is nothing to fall back to.
    expect(inventoryModelNow('Cell Key')).toBeNull()
    expect(warn.mock.calls).toEqual([['objet 3D cell-key : modèle en échec', 'cassé']])
  })
})

describe('markers', () => {
  // The longest side decides: 0.2 / 0.05 enlarges four times, while 0.2 / 0.3 is below 1 and is
  // held at 1, so nothing shrinks.
  it.each([
    [0.05, 4],
    [0.3, 1],
  ])('scales a thing of %s m by %s', (size, scale) => {
    const model = new Group().add(new Mesh(undefined, new MeshLambertMaterial()))
    model.userData.taille = new Vector3(0.01, 0.02, size)
    expect(itemMarkerModel(model).children[0].scale.x).toBe(scale)
  })

  it("bear the lamp of Kevin's camcorder, which its showcase doesn't", () => {
    const [camcorder, seal] = [inventoryModelNow("Kevin's Camcorder")!, inventoryModelNow('Star Seal')!]
    // The camcorder itself is counted after its marker was made, which shows that the lamp went to
    // the copy and not to the shared model.
    const roots = [itemMarkerModel(camcorder), camcorder, itemMarkerModel(seal)]
    expect(roots.map(root => root.getObjectsByProperty('isSprite', true).length)).toEqual([1, 0, 0])
  })

  it("share one glowing, snapping copy of the item's material", () => {
    const model = inventoryModelNow('Star Seal')!
    const [own, a, b] = [model, itemMarkerModel(model), itemMarkerModel(model)].map(
      root => (root.getObjectByName('Star Seal') as ItemMesh).material,
    )
    expect(a).toBe(b)
    expect([a.emissiveMap === own.map, a.emissiveIntensity, isOnlySnapped(a)]).toEqual([true, 0.3, true])
    // The shared model is also what the showcase draws, so making markers must leave its material
    // as it was.
    expect([own.emissiveMap, isOnlySnapped(own)]).toEqual([null, false])
  })
})
