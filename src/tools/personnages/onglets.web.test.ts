/*
 * Checks that each setting in the panel has an effect on the built person. A section's controls
 * are tried on sheets dressed so that they are shown; one value is changed, both sheets are built,
 * and their fingerprints must differ. Fingerprints are cached by the sheet's JSON text, since
 * neighbouring controls often start from the same sheet. The last test shows that equal sheets
 * give equal fingerprints, on which the comparison rests.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { buildCharacter } from '../../characters'
import { createDefaultSpec } from '../../characters/spec'
import type { CharacterSpec } from '../../characters/types'
import { readPixels } from '../../shared/canvas'
import { modifier, valeurA } from './fiche'
import { PANEL_TABS, type PanelControl, type PanelSection } from './onglets'

/** What a section's controls need in order to be shown and to be seen. */
const TENUES: Record<string, Record<string, unknown>[]> = {
  Cheveux: [{ 'hair.locksLeft': '1' }],
  'Barbe et moustache': [{ 'face.beard': 'full' }],
  Chandail: [{ 'outfit.top.pattern': 'dots' }, { 'outfit.top.style': 'hazmat' }],
  Veste: [{ 'outfit.jacket.type': 'bomber', 'outfit.jacket.pattern': 'dots' }],
  Manteau: [{ 'outfit.coat.type': 'long', 'outfit.coat.pattern': 'dots' }],
  'Pantalon / jupe': [
    { 'outfit.bottom.type': 'pants', 'outfit.bottom.pattern': 'dots' },
    { 'outfit.bottom.type': 'skirt' },
  ],
  Chapeau: ['cap', 'hazmat', 'tuque'].map(type => ({ 'outfit.hat.type': type })),
  Lunettes: [{ 'outfit.glasses.type': 'glasses' }],
  Masque: [{ 'outfit.mask.type': 'cult' }],
  Insigne: [{ 'outfit.insigne.type': 'sherif' }],
  Gants: [{ 'outfit.gloves.type': 'full' }],
  Ceinture: [{ 'outfit.belt.enabled': true, 'outfit.top.tucked': true }],
}

/**
 * The fixed ID keeps the sheet's text, and so its cache key, independent of the ID that a default
 * sheet comes with.
 */
const femme = { ...createDefaultSpec('female'), id: 'KZV-ESSAI' }
const connues = new Map<string, string>()

/**
 * Works on a deep clone, so the shared base sheet stays as it was for the tests that follow.
 */
function avec(spec: CharacterSpec, changements: Record<string, unknown>): CharacterSpec {
  const copie = structuredClone(spec)
  for (const [path, valeur] of Object.entries(changements)) modifier(copie, path, valeur, false)
  return copie
}

/** Shape, paint, and where things are pinned. */
async function empreinte(spec: CharacterSpec): Promise<string> {
  const cle = JSON.stringify(spec)
  if (connues.has(cle)) return connues.get(cle)!
  const personne = buildCharacter(spec, { detail: 'ps1', textureSize: 128, badges: null })
  const places: number[] = []
  personne.root.traverse(objet => places.push(...objet.getWorldPosition(new Vector3())))
  const toiles = [personne.map, personne.finishMap].flatMap(t => (t ? [readPixels(t.image).data] : []))
  const octets = [personne.mesh.geometry.attributes.position.array, new Float32Array(places), ...toiles]
  const somme = await crypto.subtle.digest('SHA-1', await new Blob(octets as BlobPart[]).arrayBuffer())
  personne.dispose()
  // Joined into text, two digests can be compared by value with toBe; two arrays would differ by
  // identity.
  connues.set(cle, new Uint8Array(somme).join())
  return connues.get(cle)!
}

/**
 * Goes to the far end for a clear difference: a height of 170 becomes 210, and 210 becomes 140.
 * The sex is set to 0 because the base sheet is female. What remains is a toggle, which is
 * inverted; actions are handled by the caller.
 */
function autreValeur(controle: PanelControl, valeur: unknown): unknown {
  if (controle.type === 'range') return valeur === controle.max ? controle.min : controle.max
  if ('options' in controle) return controle.options.findLast(option => option.value !== valeur)!.value
  return controle.type === 'color'
    ? '#20e0f0'
    : controle.type === 'text'
      ? '4242'
      : controle.type === 'sex'
        ? 0
        : !valeur
}

test.each(PANEL_TABS.flatMap(({ sections }) => sections))(
  'every control of $title changes the person',
  async ({ title, controls }: PanelSection) => {
    const fiches = (TENUES[title] ?? [{}]).map(tenue => avec(femme, tenue))
    for (const controle of controls) {
      // Takes the first outfit that shows the control: in 'Chandail' the dotted top serves most
      // rows and the hazmat top the number. A new control with a condition needs an outfit in
      // TENUES that meets it.
      const avant = fiches.find(fiche => controle.show?.(fiche) ?? true)!
      const apres =
        controle.type === 'action'
          ? avec(avant, { '@action': controle.action })
          : avec(avant, { [controle.path]: autreValeur(controle, valeurA(avant, controle.path)) })
      // A soft expectation lets the remaining controls be tried after a failure, and the label
      // tells which one had no effect.
      expect.soft(await empreinte(apres), controle.label).not.toBe(await empreinte(avant))
    }
  },
  180_000,
)

test('the same sheet gives the same person, or the above would prove nothing', async () => {
  const premiere = await empreinte(femme)
  // Without this the second call would return the cached text, and the sheet would be compared
  // with itself.
  connues.clear()
  expect(await empreinte(femme)).toBe(premiere)
})
