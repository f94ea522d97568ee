// A bare page for developers: a few people side by side, chosen by the address, and `__dbg` for the console.
import * as THREE from 'three'
import { buildCharacter } from '../../characters'
import { applyPose } from '../../characters/motion/anim'
import { randomSpec } from '../../characters/random-spec'
import { createDefaultSpec } from '../../characters/spec'
import type { Character, CharacterSpec, DetailName, Sex } from '../../characters/types'
import { type ReferenceMode, Viewport } from '../../world/render/viewport'
import { parId } from '../elements'

const ECART = 0.75

const adresse = new URLSearchParams(location.search)
const detail = (adresse.get('detail') ?? 'normal') as DetailName
const [graine, ref, cam, anim] = ['seed', 'ref', 'cam', 'anim'].map(nom => adresse.get(nom))
const vp = new Viewport(parId('v'))
const chars: Character[] = []

function aligner(fiches: unknown[], ecart: number, textureSize: number, decalage = 0): number[] {
  vp.stage.clear()
  // Emptied in place and never replaced: the frame loop and `__dbg` hold this same array, so both
  // see the new people.
  for (const ancienne of chars.splice(0)) ancienne.dispose()
  for (const [k, fiche] of fiches.entries()) {
    const personne = buildCharacter(fiche, { detail, textureSize })
    // Centres the row on x = 0 before the shift: five people at 0.75 stand at -1.5, -0.75, 0, 0.75
    // and 1.5.
    personne.root.position.x = (k - (fiches.length - 1) / 2) * ecart + decalage
    vp.stage.add(personne.root)
    chars.push(personne)
  }
  return chars.map(({ stats }) => stats.triangles)
}

function variant(sexe: Sex, changer: (spec: CharacterSpec) => void): CharacterSpec {
  const spec = createDefaultSpec(sexe)
  changer(spec)
  return spec
}

const fiches =
  graine === null
    ? [createDefaultSpec('male'), createDefaultSpec('female')]
    : [0, 1, 2, 3, 4].map(k => randomSpec(Number(graine) + k))
// With a reference the whole row moves 0.4 along x. The camera code below reads the position of
// `chars[0]`, so the people must be placed first.
aligner(fiches, ECART, Number(adresse.get('tex') ?? 512), ref ? 0.4 : 0)
vp.showReference(ref, (adresse.get('refmode') ?? 'side') as ReferenceMode).catch(erreur =>
  console.warn('Référence introuvable', erreur),
)

if (cam === 'side') vp.camera.position.set(3.6, 1.1, 0)
if (cam === 'face') {
  const { x } = chars[0].root.position
  vp.camera.position.set(x, 1.62, 1.1)
  vp.controls!.target.set(x, 1.6, 0)
}
// Reads `chars` anew at each frame, so people brought in later by `__dbg.show` move as well.
vp.onFrame = (_, temps) => {
  if (anim) for (const { bones } of chars) applyPose(bones, anim, temps)
}
parId('info').textContent = chars
  .map(({ spec, stats }) => `${spec.name}: ${JSON.stringify(stats)}`)
  .join('\n')

/**
 * Lets the console swap the people without a reload; unlike the first row, they come without the
 * shift and with a fixed texture size of 512.
 */
const show = (liste: unknown[], ecart = ECART) => aligner(liste, ecart, 512)
Object.assign(window, {
  __dbg: { vp, chars, buildCharacter, createDefaultSpec, randomSpec, applyPose, THREE, show, variant },
})
// Set last, so that whoever waits for `data-pret` finds the people built and `__dbg` in place. The
// reference may still be loading, as nothing awaits it.
document.documentElement.dataset.pret = ''
