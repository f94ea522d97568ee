/*
 * Holds the game's item files against the lists of names: icons by file name and PNG header,
 * models by the glTF validator.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { validateBytes } from 'gltf-validator'
import { expect, it } from 'vitest'
import { ITEM_KEYS, MODEL_FILE_KEYS } from '../../src/props/items/names'

const JEU = new URL('../../app/jeu/', import.meta.url)
const PNG_AVEC_ALPHA = 6

it('every item has its icon, 128 × 128 with transparency, and there are no others', () => {
  const noms = readdirSync(new URL('objets/', JEU))
  expect(noms.toSorted()).toEqual(ITEM_KEYS.map(cle => `${cle}.png`).sort())
  for (const nom of noms) {
    const png = readFileSync(new URL(`objets/${nom}`, JEU))
    // In a PNG, width and height stand at bytes 16 and 20, the colour type at 25.
    expect([png.readUInt32BE(16), png.readUInt32BE(20), png[25]], nom).toEqual([128, 128, PNG_AVEC_ALPHA])
  }
})

it.each(MODEL_FILE_KEYS)('%s.glb is valid glTF', async cle => {
  const { issues } = await validateBytes(new Uint8Array(readFileSync(new URL(`objets3d/${cle}.glb`, JEU))))
  // Severity 0 means error; warnings pass.
  expect(issues.messages.filter(({ severity }) => severity === 0)).toEqual([])
})
