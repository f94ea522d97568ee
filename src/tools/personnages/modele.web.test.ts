/*
 * Exports real characters and reads the results back with independent tools. The model goes from
 * buildCharacter through exportCharacterGlb to the glTF validator, then to three's loader, where
 * its mesh, user data and clips are compared with the source. The atlas is decoded as an image and
 * its colours are counted. Both tests need a browser's canvas and image functions.
 */
import { validateBytes } from 'gltf-validator'
import { AnimationMixer, type Bone, type SkinnedMesh } from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { expect, test } from 'vitest'
import { buildCharacter } from '../../characters'
import { createDefaultSpec, dressHazmat } from '../../characters/spec'
import { exportCharacterGlb, exporterAtlas, GLB_CLIPS } from './modele'

const sherif = createDefaultSpec('female')
sherif.name = 'Jo'
sherif.outfit.insigne.type = 'sherif'

test.each([
  ['with a star and loose hair, animated', sherif, true],
  ['in a suit with a visor, still', dressHazmat(createDefaultSpec('male')), false],
])('a wounded person %s is written whole, as a valid model', async (_, spec, animations) => {
  const personne = buildCharacter(spec, { detail: 'ps1', textureSize: 128 })
  // The count is taken before the mesh is cut down to one triangle. The file can match it only if
  // the export builds the person afresh instead of writing the damaged mesh.
  const indices = personne.mesh.geometry.index!.count
  personne.mesh.geometry.setIndex([0, 1, 2])
  const octets = await (await exportCharacterGlb(personne, { animations })).arrayBuffer()

  const { issues } = await validateBytes(new Uint8Array(octets))
  // Severity 0 is the validator's level for errors; warnings and hints are let through.
  expect(issues.messages.filter(({ severity }) => severity === 0)).toEqual([])
  const lu = await new GLTFLoader().parseAsync(octets, '')
  const corps = lu.scene.getObjectByProperty('isSkinnedMesh', true) as SkinnedMesh
  expect(corps.geometry.index!.count).toBe(indices)
  expect(corps.geometry.attributes.color).toBeUndefined()
  expect(lu.scene.children[0].userData.vantorel).toEqual({ id: spec.id, name: spec.name, version: 1 })
  expect(lu.animations).toHaveLength(animations ? GLB_CLIPS.length : 0)
  if (!animations) return

  const cuisse = corps.skeleton.bones.find(({ name }) => name.startsWith('thigh')) as Bone
  const mixer = new AnimationMixer(lu.scene)
  mixer.clipAction(lu.animations.find(({ name }) => name === 'Marche')!).play()
  // Eight steps of 0.14 s cover 1.12 s of walking. The mixer keeps writing to the same quaternion,
  // so each step needs a clone.
  const pas = Array.from({ length: 8 }, () => {
    mixer.update(0.14)
    return cuisse.quaternion.clone()
  })
  // The thigh must turn by more than 0.3 radians, about 17°, from the first sample; a clip that is
  // present but moves nothing fails here.
  expect(Math.max(...pas.map(q => q.angleTo(pas[0])))).toBeGreaterThan(0.3)
})

test('the atlas is written as it is painted', async () => {
  const png = await createImageBitmap(
    await exporterAtlas(buildCharacter(sherif, { detail: 'ps1', textureSize: 128 })),
  )
  const ctx = new OffscreenCanvas(128, 128).getContext('2d')!
  ctx.drawImage(png, 0, 0)
  // Seen as 32-bit numbers, each pixel is one value, so the set's size is the number of distinct
  // colours: a blank atlas would give 1.
  expect(new Set(new Uint32Array(ctx.getImageData(0, 0, 128, 128).data.buffer)).size).toBeGreaterThan(200)
})
