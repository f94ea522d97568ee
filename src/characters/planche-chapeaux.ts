// Hats on the looking page: heads and shoulders, side by side.
import { type BufferAttribute, Group, Mesh } from 'three'
import type { Planche } from '../shared/planche-types'
import { essaiCorps } from './essai-corps'
import { finishMaterial, paintFinishAtlas } from './finish'
import { buildHat } from './hats'
import { buildHazmatHelmet } from './helmet'
import { MeshBuilder } from './mesh-builder'
import { paintAtlas } from './paint'
import { normalizeSpec } from './spec'
import type { BuildContext, CharacterSpec, PaintJob } from './types'

/** Somebody from the chest up, the chest on the ground. */
function buste(spec: CharacterSpec): Mesh {
  const corps = essaiCorps(spec)
  const { gb, atlas, rig, parts, detail, garments } = corps
  // The hat and helmet builders add their geometry to `gb` and their paint jobs to `extras`, so
  // both have to run before `gb.build()` and the two painters.
  const extras: PaintJob[] = []
  const contexte: BuildContext = { spec, rig, detail, atlas, parts, glass: new MeshBuilder(atlas.size) }
  buildHat(gb, contexte, extras)
  buildHazmatHelmet(gb, contexte, extras)
  const geometry = gb.build()
  const entrees = { atlas, body: corps, extras, mats: garments.mats, spec, badge: '', geometry }
  const carte = paintAtlas(entrees)
  const finis = paintFinishAtlas(entrees)

  // The cut lies 0.14 below the neck joint and at the shoulder joints on either side. `dedans`
  // reads positions from the builder, whose vertex numbers are the ones used in its index.
  const bas = rig.J.neck.y - 0.14
  const large = Math.abs(rig.J.shoulder_L.x)
  const dedans = (i: number) => gb.pos[3 * i + 1] > bas && Math.abs(gb.pos[3 * i]) < large
  const index: number[] = []
  for (let i = 0; i < gb.idx.length; i += 3) {
    const triangle = gb.idx.slice(i, i + 3)
    // A triangle stays only if all three corners are inside, so nothing reaches past the cut.
    if (triangle.every(dedans)) index.push(...triangle)
  }
  geometry.setIndex(index)
  for (const attribut of ['skinIndex', 'skinWeight', 'color']) geometry.deleteAttribute(attribut)
  const position = geometry.getAttribute('position') as BufferAttribute
  // Unused vertices would count in the box that the picture is fitted to.
  const utiles = new Set(index)
  for (let i = 0; i < position.count; i++) {
    // Kept vertices come down by `bas`, which puts the cut at height 0 and the neck joint at 0.14.
    // The others collapse to one point low on the middle line.
    if (utiles.has(i)) position.setY(i, position.getY(i) - bas)
    else position.setXYZ(i, 0, 0.1, 0)
  }
  // The bounds are taken after the move, since the old positions would give a box in the wrong
  // place.
  geometry.computeBoundingBox()
  geometry.computeBoundingSphere()
  return new Mesh(geometry, finishMaterial(carte, finis ?? carte))
}

export function chapeaux(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    chapeaux: {
      texte:
        'hats on heads: qui=<names>, chapeau=<types, cap:back, own>, cheveux=<styles>; lists make a row, tours=<degrees> a row for each turn',
      exemple: [
        'qui=Dada',
        'qui=Dada&vue=jeu',
        'chapeau=cap,cap:back,tuque,fedora,beret,hazmat&tours=0,45,90,180&vue=grand&hauteur=0',
      ],
      montrer: async question => {
        // A key that is absent or empty falls back to its default.
        const liste = (cle: string, defaut: string) => (question.get(cle) || defaut).split(',')
        const vues = liste('tours', '0').map(Number)
        const rangee = new Group()
        for (const qui of liste('qui', 'Dada')) {
          for (const chapeau of liste('chapeau', 'own')) {
            for (const cheveux of liste('cheveux', 'own')) {
              // The sheet is asked for again in each combination, because the lines below write
              // into it.
              const spec = normalizeSpec(await fiche(new URLSearchParams({ qui })))
              const { hat } = spec.outfit
              // `cap:back` gives type `cap` and visor `back`. Plain `cap` keeps the sheet's own
              // visor, and `own:back` turns only the visor.
              const [type, visiere] = chapeau.split(':')
              if (type !== 'own') hat.type = type as typeof hat.type
              if (visiere === 'back') hat.visor = 'back'
              if (cheveux !== 'own') spec.hair.style = cheveux as typeof spec.hair.style
              const tete = buste(spec)
              // Counted before this head's copies are added: with four turns and eight children
              // already there, it gets column 2.
              const colonne = rangee.children.length / vues.length
              for (const [ligne, vue] of vues.entries()) {
                // A clone shares geometry and material, so one build and one painting serve all
                // turns.
                const copie = tete.clone()
                copie.rotation.y = (vue * Math.PI) / 180
                // The first turn is the top row: with four turns the rows lie at 1.38, 0.92, 0.46
                // and 0.
                copie.position.set(0.46 * colonne, 0.46 * (vues.length - 1 - ligne), 0)
                rangee.add(copie)
              }
            }
          }
        }
        return { objet: rangee, seul: true }
      },
    },
  }
}
