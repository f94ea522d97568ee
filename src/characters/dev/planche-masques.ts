// Bark masks on the looking page: on heads, on whole people, and their pictures.
import { Group } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { buildCharacter } from '../index'
import { applyPose } from '../motion/anim'
import { maskParams } from '../outfit/mask'
import { sculptTexture } from '../paint/mask-paint'
import { normalizeSpec } from '../spec'
import type { CharacterSpec } from '../types'
import { buste } from './planche-chapeaux'
import { aligner } from './planche-personnes'

/** The first variant, in which this person wears that carving, with those antlers when they are named. */
function porter(spec: CharacterSpec, base: number, bois: string): void {
  // The mask is changed inside the spec because maskParams takes the whole spec and works from the
  // variant in it.
  const { mask } = spec.outfit
  mask.type = 'cult'
  // The variant itself is the loop counter, so returning early leaves the fitting one in the spec.
  // When none from 0 to 1999 fits, it stays at 2000.
  for (mask.variant = 0; mask.variant < 2000; mask.variant++) {
    const params = maskParams(spec)
    if (params.base === base && (bois === '' || params.antlers === bois)) return
  }
}

export function masques(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  const liste = (question: URLSearchParams, cle: string, defaut: string) =>
    (question.get(cle) ?? defaut).split(',')
  // The list of carvings decides how many people there are; names and antlers start again when
  // they run out. Three carvings with the names A and B give A, B, A.
  const gens = async (question: URLSearchParams) => {
    const qui = liste(question, 'qui', 'Eli')
    const bois = liste(question, 'bois', '')
    const bases = liste(question, 'masque', '1,2,3,4,5,6')
    // Promise.all keeps the order of the carvings, whichever sheet arrives first.
    return Promise.all(
      bases.map(async (base, i) => {
        const spec = normalizeSpec(await fiche(new URLSearchParams({ qui: qui[i % qui.length] })))
        // The address counts masks from 1 and the carvings count from 0, so masque=6 looks for
        // base 5.
        porter(spec, Number(base) - 1, bois[i % bois.length])
        // Colours and hat are replaced only where the question names them; otherwise the sheet's
        // own remain.
        const { hat, mask } = spec.outfit
        hat.type = (question.get('chapeau') ?? hat.type) as typeof hat.type
        mask.color = question.get('ecorce') ?? mask.color
        mask.color2 = question.get('tissu') ?? mask.color2
        return spec
      }),
    )
  }
  return {
    masques: {
      texte:
        'masks on heads: masque=<1 to 6>, qui=<names>, bois=<antlers: cerf, dague, aucun…>, chapeau, ecorce and tissu=<colours>; lists make a row, tours=<degrees> a row for each turn',
      exemple: ['tours=0,40,90&vue=grand&hauteur=0&taille=1500x900', 'bois=aucun&vue=jeu'],
      montrer: async question => {
        const vues = liste(question, 'tours', '0').map(Number)
        // Anything that isn't a number, and 0 too, falls back to 0.5. Rows lie 1.15 times as far
        // apart as columns, 0.575 by default.
        const ecart = Number(question.get('ecart')) || 0.5
        const rangee = new Group()
        for (const [colonne, spec] of (await gens(question)).entries()) {
          const tete = buste(spec)
          for (const [ligne, vue] of vues.entries()) {
            const copie = tete.clone()
            copie.rotation.y = (vue * Math.PI) / 180
            // The first turn goes on top: of three, it is lifted two rows, 0.5 * 1.15 * 2 = 1.15.
            copie.position.set(ecart * colonne, ecart * 1.15 * (vues.length - 1 - ligne), 0)
            rangee.add(copie)
          }
        }
        return { objet: rangee, seul: true }
      },
    },
    baptises: {
      texte: 'the masks on whole people, ten metres away in the game view: as above',
      exemple: ['vue=jeu&distance=10', 'vue=jeu&distance=10&bois=aucun&angle=35'],
      montrer: async question => {
        const corps = (await gens(question)).map((spec, i) => {
          const { root, bones } = buildCharacter(spec)
          // The index doubles as the time within the clip, so that neighbours are taken at
          // different moments.
          applyPose(bones, 'idle', i)
          return root
        })
        return { objet: aligner(corps, Number(question.get('ecart')) || 1), seul: true }
      },
    },
    ecorce: {
      texte: 'the picture of a mask: masque=<1 to 6>',
      exemple: 'masque=1',
      montrer: question => {
        const { canvas, ctx } = canvas2d(768, 512)
        // The six carvings fill a sheet of three by two tiles, 256 pixels each: base 4 lands at
        // 256, 256.
        for (let base = 0; base < 6; base++) {
          const image = ctx.createImageData(256, 256)
          // The array may hold at most 256 * 256 * 4 = 262144 values, or set throws.
          image.data.set(sculptTexture(base))
          ctx.putImageData(image, (base % 3) * 256, Math.floor(base / 3) * 256)
        }
        const un = Number(question.get('masque'))
        // Without a number, or with 0, the whole sheet is shown.
        if (!un) return { image: canvas }
        const seul = canvas2d(256, 256)
        // The whole sheet is drawn shifted up and left until the wanted tile covers the small
        // canvas, whose edges clip the rest. For masque=5 the shift is -256 both ways.
        seul.ctx.drawImage(canvas, -((un - 1) % 3) * 256, -Math.floor((un - 1) / 3) * 256)
        return { image: seul.canvas }
      },
    },
  }
}
