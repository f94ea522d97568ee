// Hats on the looking page: heads and shoulders, side by side.
import { type BufferGeometry, Group, Mesh, MeshLambertMaterial } from 'three'
import type { Planche } from '../../shared/planche-types'
import { visorGlassMaterial } from '../outfit/helmet'
import { finishMaterial } from '../paint/finish'
import { normalizeSpec } from '../spec'
import type { CharacterSpec } from '../types'
import { computeCharacter } from '../workshop/build'
import { prepareSpec } from '../workshop/wear'

/** What of a body lies above a height, lowered onto the ground. */
function couper(geometry: BufferGeometry, bas: number): BufferGeometry {
  // The geometry is changed in place and handed back, so the caller must not need the whole body
  // afterwards.
  const position = geometry.getAttribute('position')
  const index: number[] = []
  const entier = geometry.getIndex()!.array
  for (let i = 0; i < entier.length; i += 3) {
    const triangle = Array.from(entier.slice(i, i + 3))
    // One corner above the cut is enough to keep a triangle, so none is split and the rim follows
    // the mesh. Corners that hang below are flattened onto the ground further down: with bas at
    // 1.3, heights of 1.25, 1.35 and 1.4 become 0, 0.05 and 0.1.
    if (triangle.some(v => position.getY(v) > bas)) index.push(...triangle)
  }
  geometry.setIndex(index)
  // The bust is shown as a plain Mesh, which has no skeleton to use bone indices and weights.
  for (const attribut of ['skinIndex', 'skinWeight', 'color']) geometry.deleteAttribute(attribut)
  // Unused vertices would count in the box that the picture is fitted to.
  const utiles = new Set(index)
  for (let i = 0; i < position.count; i++) {
    if (utiles.has(i)) position.setY(i, Math.max(0, position.getY(i) - bas))
    else position.setXYZ(i, 0, 0.1, 0)
  }
  // Both bounds must be worked out again after the vertices have moved, since three.js keeps what
  // it computed earlier and culls by the sphere.
  geometry.computeBoundingBox()
  geometry.computeBoundingSphere()
  return geometry
}

/** Somebody from the chest up, the chest on the ground. */
export function buste(spec: CharacterSpec): Group {
  const { geometry, glass, rig, map, finishMap } = computeCharacter(prepareSpec(spec))
  // The cut lies 0.13 below the neck joint. Head and visor glass are cut at the same height, so
  // both drop by the same amount and the glass stays in front of the face.
  const bas = rig.J.neck.y - 0.13
  const material = finishMap ? finishMaterial(map, finishMap) : new MeshLambertMaterial({ map })
  const tete = new Group()
  tete.add(new Mesh(couper(geometry, bas), material))
  if (glass) tete.add(new Mesh(couper(glass, bas), visorGlassMaterial()))
  return tete
}

export function chapeaux(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    chapeaux: {
      texte:
        'hats on heads: qui=<names>, chapeau=<types, cap:back, own>, cheveux=<styles>, a row for each, or a column under one hat; tours=<degrees>, a row for each turn',
      exemple: [
        'qui=Dada',
        'qui=Dada&vue=jeu',
        'chapeau=cap,cap:back,tuque,fedora,beret,hazmat&tours=0,45,90,180&vue=grand&hauteur=0',
      ],
      montrer: async question => {
        // An empty parameter counts as a missing one and takes the default.
        const liste = (cle: string, defaut: string) => (question.get(cle) || defaut).split(',')
        const vues = liste('tours', '0').map(Number)
        const rangee = new Group()
        const coupes = liste('cheveux', 'own')
        const chapeaux = liste('chapeau', 'own')
        // With one hat the haircuts stand side by side; with several, each hat has its own column
        // and the haircuts go into rows.
        const enLigne = chapeaux.length === 1
        let colonne = 0
        for (const qui of liste('qui', 'Dada')) {
          for (const chapeau of chapeaux) {
            for (const [rang, cheveux] of coupes.entries()) {
              // The sheet is asked for again for each head, because the hat and the hair are
              // written straight into the result.
              const spec = normalizeSpec(await fiche(new URLSearchParams({ qui })))
              const { hat } = spec.outfit
              // "cap:back" gives the type "cap" and the visor "back"; a plain "cap" leaves visiere
              // undefined and the visor as the sheet has it.
              const [type, visiere] = chapeau.split(':')
              if (type !== 'own') hat.type = type as typeof hat.type
              if (visiere === 'back') hat.visor = 'back'
              if (cheveux !== 'own') spec.hair.style = cheveux as typeof spec.hair.style
              const tete = buste(spec)
              for (const [i, vue] of vues.entries()) {
                // Rows count upwards from the ground, so the first haircut and first turn end on
                // top. With several hats, two haircuts and four turns, the first pair gets 1 * 4 +
                // 3 = 7 and the last gets 0.
                const ligne = (enLigne ? 0 : coupes.length - 1 - rang) * vues.length + vues.length - 1 - i
                // Clones share geometry and materials, so a further turn costs no further build.
                const copie = tete.clone()
                copie.rotation.y = (vue * Math.PI) / 180
                copie.position.set(0.48 * (colonne + (enLigne ? rang : 0)), 0.46 * ligne, 0)
                rangee.add(copie)
              }
            }
            // Under one hat a person takes a column for each haircut: after three haircuts the
            // next person starts at column 3.
            colonne += enLigne ? coupes.length : 1
          }
        }
        return { objet: rangee, seul: true }
      },
    },
  }
}
