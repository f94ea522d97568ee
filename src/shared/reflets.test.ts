/*
 * Runs `isEmissiveMaterial` over a table of materials, each beside its expected answer, and
 * compares the two columns at once.
 */
import { AdditiveBlending, MeshBasicMaterial, MeshLambertMaterial, MeshStandardMaterial } from 'three'
import { expect, test } from 'vitest'
import { isEmissiveMaterial } from './reflets'

test('what shines by itself', () => {
  // A plain Lambert material has an emissive colour too, but black: its channels sum to 0.
  const cas = [
    [null, false],
    [new MeshLambertMaterial(), false],
    [new MeshLambertMaterial({ blending: AdditiveBlending }), true],
    [new MeshBasicMaterial(), true],
    [new MeshBasicMaterial({ transparent: true }), false],
    [new MeshStandardMaterial({ emissive: 0xff8000 }), true],
    [new MeshStandardMaterial({ emissive: 0xff8000, emissiveIntensity: 0 }), false],
  ] as const
  expect(cas.map(([m]) => isEmissiveMaterial(m))).toEqual(cas.map(([, attendu]) => attendu))
})
