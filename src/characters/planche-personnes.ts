// Whole people on the looking page: one from all sides, or a crowd.
import { BoxGeometry, Group, Mesh, MeshLambertMaterial, type Object3D } from 'three'
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import type { Planche } from '../shared/planche-types'
import { retroSnapUniform } from '../world/snap'
import { applyPose } from './anim'
import { buildCharacter } from './index'
import { isMixamo, loadMixamo } from './mixamo'
import { randomSpec } from './random-spec'
import { createDefaultSpec, normalizeSpec } from './spec'
import type { BuildOptions, Character, CharacterSpec } from './types'

/**
 * Only the keys are used, the paths of the sheets; the loaders behind them are not called.
 */
const FICHES = Object.keys(import.meta.glob('../../app/jeu/{players,personnages}/*.json', { query: '?url' }))

/** The sheet of somebody in the game, by id or by a part of the name; otherwise a default man or woman. */
export async function fiche(question: URLSearchParams): Promise<CharacterSpec> {
  const qui = question.get('qui') || 'KZV-HRNWS3'
  if (qui === 'homme' || qui === 'femme') return createDefaultSpec(qui === 'homme' ? 'male' : 'female')
  // The whole path is searched without regard to case, and the first match wins, so a short piece
  // of a name can find somebody else.
  const chemin = FICHES.find(f => f.toLowerCase().includes(qui.toLowerCase()))
  if (!chemin) throw new Error(`no sheet of ${qui}`)
  // `../../app/jeu/players/x.json` becomes `./players/x.json`, which the browser resolves against
  // the page's address.
  const reponse = await fetch(chemin.replace('../../app/jeu/', './'))
  return normalizeSpec(await reponse.json())
}

/** `outfit.hat.type=beret` in the query changes that field of the sheet. */
function retoucher(spec: CharacterSpec, question: URLSearchParams): void {
  // Writes into the sheet, so it has to run before the person is built. `outfit.hat.type` walks
  // through `outfit` and `hat`, then sets `type`.
  for (const [chemin, valeur] of question) {
    const cles = chemin.split('.')
    const derniere = cles.pop()!
    let lieu = spec as unknown as Record<string, unknown>
    // A step that doesn't exist leads to an empty object, where the test below finds no field, so
    // a mistyped path changes nothing.
    for (const cle of cles) lieu = (lieu?.[cle] ?? {}) as Record<string, unknown>
    // Keys without a dot, such as `pose` or `atlas`, are options of the page and never touch the
    // sheet.
    if (cles.length && Object.hasOwn(lieu, derniere)) {
      lieu[derniere] = typeof lieu[derniere] === 'boolean' ? valeur === 'true' : valeur
    }
  }
}

const options = (question: URLSearchParams): BuildOptions => ({
  detail: (question.get('detail') as BuildOptions['detail']) ?? 'normal',
  textureSize: Number(question.get('atlas')) || 512,
})

/** Side by side, a good step apart. The page snaps corners to pixels; in the game those of people don't. */
export function aligner(corps: Object3D[], ecart: number): Group {
  const rangee = new Group()
  // Runs just before each of these meshes is drawn and sets the shared uniform to zero. The mesh
  // named `visière` keeps whatever hook it has.
  const sansAccroche = () => void retroSnapUniform.value.set(0, 0)
  corps.forEach((objet, i) => {
    // Centred on zero: three people at 0.8 stand at -0.8, 0 and 0.8.
    objet.position.x = (i - (corps.length - 1) / 2) * ecart
    rangee.add(objet)
    objet.traverse(o => {
      if (o instanceof Mesh && o.name !== 'visière') o.onBeforeRender = sansAccroche
    })
  })
  return rangee
}

/**
 * Seconds between neighbours of a crowd within the same clip: person 3 is shown at 4.2, so they
 * don't all move alike.
 */
const LONGUEUR = 1.4

/** The height from one shelf to the next, and how many people stand on each. */
const ETAGE = 2.2
const PAR_RANG = 6

/** A crowd on shelves, so that it fills a picture. */
function ranger(corps: Object3D[], ecart: number): Group {
  const meuble = new Group()
  // As few shelves as hold everybody, then filled evenly: 13 people need 3 shelves of at most 5,
  // giving 5, 5 and 3.
  const rangs = Math.ceil(corps.length / PAR_RANG)
  const parRang = Math.ceil(corps.length / rangs)
  for (let rang = 0; rang < rangs; rang++) {
    // The first people stand on top: three shelves lie at 4.4, 2.2 and 0. The lowest stands on the
    // ground and gets no board.
    const etage = (rangs - 1 - rang) * ETAGE
    const rangee = aligner(corps.slice(rang * parRang, (rang + 1) * parRang), ecart)
    rangee.position.y = etage
    meuble.add(rangee)
    if (!etage) continue
    const planche = new Mesh(
      new BoxGeometry(parRang * ecart, 0.03, 0.6),
      new MeshLambertMaterial({ color: 0x77797c }),
    )
    // The board is 0.03 thick and its centre lies 0.016 down, so its top is 0.001 under the feet
    // and doesn't flicker against the soles.
    planche.position.set(0, etage - 0.016, 0)
    meuble.add(planche)
  }
  return meuble
}

export const personnes: Planche = {
  personne: {
    texte:
      'somebody, finished: qui=<ids, names, homme, femme> or graine=<seed>, pose=<clip>, instant=<seconds>, tours=<degrees>, detail, atlas, and any field of the sheet (outfit.hat.type=beret); in the game view from four sides',
    exemple: [
      'qui=Dada',
      'qui=Dada&vue=jeu',
      'qui=Dada&pose=walk&vue=bande',
      'graine=7&vue=jeu',
      'qui=Marsh&outfit.hat.type=none',
      'qui=Dada,Reyes,Pierce,Dawson,Vozi,Eli,Crane,Pike,Marsh,Lindqvist,Brody&vue=grand&taille=1600x500&hauteur=0',
    ],
    montrer: async question => {
      const graine = question.get('graine')
      const pose = question.get('pose') ?? 'idle'
      if (isMixamo(pose)) await loadMixamo(pose)
      const gens: Character[] = []
      const debut = performance.now()
      for (const qui of (question.get('qui') || 'Dada').split(',')) {
        // With a seed, the names in `qui` only set how many people are built, and each is drawn
        // from that same seed.
        const spec = graine ? randomSpec(graine) : await fiche(new URLSearchParams({ qui }))
        retoucher(spec, question)
        gens.push(buildCharacter(spec, options(question)))
      }
      // The time includes fetching the sheets as well as building.
      const duree = performance.now() - debut
      const poser = (t: number) => {
        for (const { bones } of gens) applyPose(bones, pose, t)
      }
      // The pose has to be set before the copies below are made, as they take over the bones as
      // they stand.
      poser(Number(question.get('instant')) || 0)
      const note = `${gens.map(g => `${g.spec.name} ${g.badge}`).join(', ')}: ${duree.toFixed(0)} ms`
      const ecart = Number(question.get('ecart')) || 1

      // An explicit `tours` wins. Otherwise the game view shows one person from four sides, and
      // anything else gives a plain row, which the page can animate through `temps`.
      const tours =
        question.get('tours') ?? (question.get('vue') === 'jeu' && gens.length === 1 && '0,90,180,270')
      if (!tours)
        return {
          objet: aligner(
            gens.map(g => g.root),
            ecart,
          ),
          seul: true,
          temps: poser,
          note,
        }
      const copies = gens.flatMap(({ root }) =>
        tours.split(',').map(degres => {
          // `clone` from SkeletonUtils gives each copy bones of its own; a plain `clone()` would
          // leave the skinned meshes tied to the skeleton of the original. The copies hold still,
          // since `poser` moves only the originals.
          const copie = clone(root)
          copie.rotation.y = (Number(degres) * Math.PI) / 180
          return copie
        }),
      )
      return { objet: aligner(copies, ecart), seul: true, note }
    },
  },
  foule: {
    texte: 'random people side by side: graine=<seed>, combien=<number>, pose=<clip>, detail, atlas',
    exemple: ['vue=grand&taille=1280x1160&hauteur=0', 'graine=5&vue=jeu&hauteur=0'],
    montrer: async question => {
      const graine = question.get('graine') || 'foule'
      const combien = Number(question.get('combien')) || 12
      const pose = question.get('pose') ?? 'idle'
      if (isMixamo(pose)) await loadMixamo(pose)
      const debut = performance.now()
      const gens = Array.from({ length: combien }, (_, i) => {
        // Each person has a seed of their own, `foule 0`, `foule 1` and so on, so a larger
        // `combien` adds people without changing the first ones.
        const spec = randomSpec(`${graine} ${i}`)
        retoucher(spec, question)
        const personne = buildCharacter(spec, options(question))
        applyPose(personne.bones, pose, i * LONGUEUR)
        return personne
      })
      const duree = (performance.now() - debut) / combien
      return {
        objet: ranger(
          gens.map(g => g.root),
          Number(question.get('ecart')) || 0.8,
        ),
        seul: true,
        note: `${duree.toFixed(0)} ms each`,
      }
    },
  },
}
