// The risen on the looking page: ordinary people whose paint was spoiled.

import { mixColor } from '../../shared/colours'
import type { Planche } from '../../shared/planche-types'
import { rngOf } from '../../shared/random'
import { buildCharacter } from '../index'
import { applyPose } from '../motion/anim'
import { paintMonsterSkin } from '../paint/monster-skin'
import { randomSpec } from '../random-spec'
import type { Character, CharacterSpec } from '../types'
import { aligner } from './planche-personnes'

/** The pallor of the dead, and clothes that have lain in the ground. */
function blemir(spec: CharacterSpec, graine: string): void {
  // The same seed gives the same colours. They are drawn in turn from one generator, so a new draw
  // put between them would change those after it.
  const g = rngOf(`monstre:${graine}`)
  const parmi = (liste: string[]) => liste[Math.floor(g() * liste.length)]
  spec.body.skin = parmi(['#c3cfc6', '#b7c6c1', '#aebfbd', '#bdcabb', '#a9bab4'])
  spec.face.lipColor = parmi(['#7d7f86', '#6f7378', '#77706f'])
  spec.face.eyeColor = parmi(['#c9d0cc', '#b8c2c0', '#aab6b8'])
  spec.face.makeup = 0
  // Age rises by 0.3 and is held between 0.45 and 1: 0.1 becomes 0.45, 0.5 becomes 0.8 and 0.9
  // becomes 1.
  spec.face.age = Math.max(0.45, Math.min(1, spec.face.age + 0.3))
  // Weight drops by 0.25 but not below -0.9, so -0.8 becomes -0.9.
  spec.body.weight = Math.max(-0.9, spec.body.weight - 0.25)
  spec.shading = { skin: 0.95, clothes: 0.85 }
  spec.hair.color = mixColor(spec.hair.color, '#8a8a84', 0.35)
  const { top, jacket, coat, bottom, shoes, hat, glasses } = spec.outfit
  // Both colours of each garment are mixed twice, first with a grey and then with a brown. The
  // second mix works on the result of the first, so their order matters.
  for (const habit of [top, jacket, coat, bottom, shoes, hat]) {
    for (const cle of ['color', 'color2'] as const) {
      habit[cle] = mixColor(mixColor(habit[cle], '#6a6a66', 0.4), '#4f4638', 0.45)
    }
  }
  // Dark glasses would cover the eye colour chosen above; other glasses stay on.
  if (glasses.type === 'sunglasses') glasses.type = 'none'
}

/** Bent as they stand: the head hangs to one side, one shoulder lower than the other. */
function vouter({ bones }: Character, t: number, i: number): void {
  // Even and odd places lean to opposite sides.
  const cote = i % 2 ? 1 : -1
  // The clip has to be set first, since the lines below add to its angles or replace them. Each
  // person is 0.37 seconds ahead of the one before, which keeps them out of step.
  applyPose(bones, 'walk_injured', t + i * 0.37)
  bones.spine.rotation.x += 0.18
  bones.spine.rotation.z += 0.06 * cote
  bones.head.rotation.x = -0.16
  bones.head.rotation.z += 0.3 * cote
  for (const s of ['L', 'R'] as const) {
    // The arms drop the clip's swing for a slow one of their own, between -0.15 and 0.05 radians,
    // that repeats about every 2.1 seconds.
    bones[`upperarm.${s}`].rotation.set(-0.05 - 0.1 * Math.sin(3 * t + i), 0, s === 'L' ? 0.02 : -0.02)
    bones[`forearm.${s}`].rotation.x = -0.16
    bones[`hand.${s}`].rotation.x = 0.18
    bones[`fingers.${s}`].rotation.z = s === 'L' ? -0.5 : 0.5
  }
}

export const monstres: Planche = {
  monstre: {
    texte:
      'the risen: graine=<seed>, combien=<number>, tours=<degrees>, atlas=1 for the painted texture, vif=1 for the same people alive',
    exemple: ['vue=jeu', 'combien=6&vue=grand&taille=1400x600&hauteur=0', 'atlas=1', 'vue=bande&combien=1'],
    montrer: question => {
      const graine = question.get('graine') || 'mort'
      const gens = Array.from({ length: Number(question.get('combien')) || 4 }, (_, i) => {
        // One name seeds the person, the pallor and the skin, so a seed and a place in the row
        // bring back the same figure.
        const nom = `${graine} ${i}`
        const spec = randomSpec(nom)
        // Leaving before the sheet is spoiled gives the same people with their own colours. They
        // are still bent like the others below.
        if (question.get('vif')) return buildCharacter(spec)
        blemir(spec, nom)
        const mort = buildCharacter(spec)
        // The skin is painted on the finished character, so this has to follow the build.
        paintMonsterSkin(mort, rngOf(`peau:${nom}`))
        return mort
      })
      if (question.get('atlas')) {
        // Only the first person's texture is shown, however many were built.
        return { image: (gens[0].mesh.material as unknown as { map: HTMLCanvasElement }).map }
      }
      const poser = (t: number) => {
        for (const [i, mort] of gens.entries()) vouter(mort, t, i)
      }
      // Everybody is posed once here, so they are already bent before temps is first called.
      poser(0.3)
      const tour = ((Number(question.get('tours')) || 0) * Math.PI) / 180
      // rotateY turns the root itself and returns it, so the list holds the roots and no copies.
      const corps = gens.map(({ root }) => root.rotateY(tour))
      return { objet: aligner(corps, Number(question.get('ecart')) || 0.9), seul: true, temps: poser }
    },
  },
}
