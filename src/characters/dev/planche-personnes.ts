// Whole people on the looking page: one from all sides, or a crowd.
import { BoxGeometry, Group, Mesh, MeshLambertMaterial, type Object3D } from 'three'
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import { clamp } from '../../shared/maths'
import type { Planche } from '../../shared/planche-types'
import { retroSnapUniform } from '../../world/render/snap'
import { buildCharacter } from '../index'
import { applyPose } from '../motion/anim'
import { isMixamo, loadMixamo } from '../motion/mixamo'
import { randomSpec } from '../random-spec'
import { createDefaultSpec, normalizeSpec } from '../spec'
import type { BuildOptions, Character, CharacterSpec } from '../types'

/**
 * The glob is lazy and its loaders are never called: just its keys serve, as a list of paths that
 * begin with ../../../app/jeu/. No sheet is read until fiche fetches one.
 */
const FICHES = Object.keys(
  import.meta.glob('../../../app/jeu/{players,personnages}/*.json', { query: '?url' }),
)

/** The sheet of somebody in the game, by id or by a part of the name; otherwise a default man or woman. */
export async function fiche(question: URLSearchParams): Promise<CharacterSpec> {
  // An empty `qui=` falls back to this id too, since || also passes over the empty string.
  const qui = question.get('qui') || 'KZV-HRNWS3'
  if (qui === 'homme' || qui === 'femme') return createDefaultSpec(qui === 'homme' ? 'male' : 'female')
  // The search runs over the whole path in lower case, folder names included, and the first hit
  // wins. What counts is the file's name, not the name inside the sheet.
  const chemin = FICHES.find(f => f.toLowerCase().includes(qui.toLowerCase()))
  if (!chemin) throw new Error(`no sheet of ${qui}`)
  // The path relative to this module becomes one relative to the page:
  // ../../../app/jeu/players/x.json is fetched as ./players/x.json.
  const reponse = await fetch(chemin.replace('../../../app/jeu/', './'))
  return normalizeSpec(await reponse.json())
}

/** `outfit.hat.type=beret` in the query changes that field of the sheet. */
function retoucher(spec: CharacterSpec, question: URLSearchParams): void {
  // Runs over the whole query, so qui, pose and the like pass through here as well; they have no
  // dot, which leaves `cles` empty and the sheet untouched.
  for (const [chemin, valeur] of question) {
    const cles = chemin.split('.')
    const derniere = cles.pop()!
    let lieu = spec as unknown as Record<string, unknown>
    // A step that doesn't exist leads into a throwaway object, where the test below finds nothing
    // to change. For outfit.hat.type the walk goes through outfit and hat, and `derniere` is type.
    for (const cle of cles) lieu = (lieu?.[cle] ?? {}) as Record<string, unknown>
    if (cles.length && Object.hasOwn(lieu, derniere)) {
      // Query values are text. A boolean field becomes true for the text true and false for
      // anything else; other fields take the text itself.
      lieu[derniere] = typeof lieu[derniere] === 'boolean' ? valeur === 'true' : valeur
    }
  }
}

/**
 * A missing atlas gives Number(null), which is 0, and a word gives NaN; both end as 512.
 */
const options = (question: URLSearchParams): BuildOptions => ({
  detail: (question.get('detail') as BuildOptions['detail']) ?? 'normal',
  textureSize: Number(question.get('atlas')) || 512,
})

/** Side by side, a good step apart. The page snaps corners to pixels; in the game those of people don't. */
export function aligner(corps: Object3D[], ecart: number): Group {
  const rangee = new Group()
  // The renderer calls onBeforeRender just before it draws a mesh, so the shared uniform is zero
  // by the time a body is drawn. The mesh named visière keeps the handler it has.
  const sansAccroche = () => void retroSnapUniform.value.set(0, 0)
  corps.forEach((objet, i) => {
    // Centres the row on x = 0: three bodies with a gap of 1 stand at -1, 0 and 1, and a single
    // one at 0.
    objet.position.x = (i - (corps.length - 1) / 2) * ecart
    rangee.add(objet)
    objet.traverse(o => {
      if (o instanceof Mesh && o.name !== 'visière') o.onBeforeRender = sansAccroche
    })
  })
  return rangee
}

/**
 * Seconds of the clip between one person of a crowd and the next, so that neighbours are caught at
 * different moments.
 */
const LONGUEUR = 1.4

/** The height from one shelf to the next, and how many people stand on each. */
const ETAGE = 2.2
/**
 * An upper limit: `ranger` evens the rows out and may put fewer on each.
 */
const PAR_RANG = 6

/** A crowd on shelves, so that it fills a picture. */
function ranger(corps: Object3D[], ecart: number, hauteur = ETAGE): Group {
  const meuble = new Group()
  // Thirteen bodies need 3 shelves, and are then spread 5, 5 and 3 instead of 6, 6 and 1. With no
  // bodies the loop doesn't run and the group stays empty.
  const rangs = Math.ceil(corps.length / PAR_RANG)
  const parRang = Math.ceil(corps.length / rangs)
  for (let rang = 0; rang < rangs; rang++) {
    // The first row goes on top and the last one on the ground: two rows stand at 2.2 and 0.
    const etage = (rangs - 1 - rang) * hauteur
    const rangee = aligner(corps.slice(rang * parRang, (rang + 1) * parRang), ecart)
    rangee.position.y = etage
    meuble.add(rangee)
    // The row at height 0 stands on the ground and gets no board.
    if (!etage) continue
    const planche = new Mesh(
      new BoxGeometry(parRang * ecart, 0.03, 0.27 * hauteur),
      new MeshLambertMaterial({ color: 0x77797c }),
    )
    // The board is 0.03 thick, so with its centre 0.016 down its top lies 0.001 under the feet and
    // doesn't coincide with the soles.
    planche.position.set(0, etage - 0.016, 0)
    meuble.add(planche)
  }
  return meuble
}

/** What a portrait shows below the neck and to either side, and its height. */
const BUSTE = { sous: 0.1, cote: 0.15, haut: 0.48 }

/** Head and shoulders, standing on their cut. */
function buste({ mesh, rig }: Character): Mesh {
  // Works on a copy, since one person may give several busts. The shift puts the cut at y = 0: a
  // neck joint at 1.5 moves down by 1.4 and ends at 0.1.
  const forme = mesh.geometry.clone().translate(0, BUSTE.sous - rig.J.neck.y, 0)
  const { position } = forme.attributes
  const coins = [...forme.index!.array]
  // Takes a place in the index list, finds the triangle it belongs to (place 7 lies in 6 to 8) and
  // keeps that triangle if a corner is above the cut. The three corners get the same answer, so
  // the list stays in threes.
  const montre = (i: number) => coins.slice(i - (i % 3), i - (i % 3) + 3).some(c => position.getY(c) > 0)
  forme.setIndex(coins.filter((_, i) => montre(i)))
  for (let i = 0; i < position.count; i++) {
    // Corners under the cut are drawn up to it, which gives triangles that cross it a level edge;
    // wide shoulders are pressed flat at 0.15 to either side.
    position.setXY(i, clamp(position.getX(i), -BUSTE.cote, BUSTE.cote), Math.max(0, position.getY(i)))
  }
  // The box reads every vertex, also those that no triangle uses any more. They were clamped with
  // the rest and can't stretch it below the cut.
  forme.computeBoundingBox()
  // A plain Mesh has no skeleton, so a bust shows the geometry as built and takes no pose. The
  // material is shared with the person.
  return new Mesh(forme, mesh.material)
}

/** Those whom `qui` names, or the person of a seed, with the query's changes. */
async function batir(question: URLSearchParams, parDefaut: string): Promise<Character[]> {
  const graine = question.get('graine')
  const gens: Character[] = []
  for (const qui of (question.get('qui') || parDefaut).split(',')) {
    // A seed wins over names. Otherwise fiche gets a query of its own with one name in it, as it
    // would look for the whole list Dada,Pike as a single name.
    const spec = graine ? randomSpec(graine) : await fiche(new URLSearchParams({ qui }))
    retoucher(spec, question)
    gens.push(buildCharacter(spec, options(question)))
  }
  return gens
}

const TROUPE = 'Dada,Reyes,Pierce,Dawson,Vozi,Eli,Crane,Pike,HM45RS,Lindqvist,Brody,HM45HZ'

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
      `qui=${TROUPE}&vue=grand&taille=1600x500&hauteur=0`,
    ],
    montrer: async question => {
      const pose = question.get('pose') ?? 'idle'
      // The clip is loaded before the clock starts and doesn't count in the note's time; fetching
      // the sheets does, because `batir` does it.
      if (isMixamo(pose)) await loadMixamo(pose)
      const debut = performance.now()
      const gens = await batir(question, 'Dada')
      const duree = performance.now() - debut
      const poser = (t: number) => {
        for (const { bones } of gens) applyPose(bones, pose, t)
      }
      poser(Number(question.get('instant')) || 0)
      const note = `${gens.map(g => `${g.spec.name} ${g.badge}`).join(', ')}: ${duree.toFixed(0)} ms`
      const ecart = Number(question.get('ecart')) || 1

      // Four sides are the default for a lone person in the game view. Otherwise this is null or
      // false, and an empty `tours=` counts as none too: the people themselves are then shown and
      // can move.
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
      // The clone from SkeletonUtils gives each copy bones of its own, in the pose set above;
      // Object3D's own clone would leave the skins bound to the first skeleton. `poser` moves the
      // bones of the originals, so no `temps` is handed over with copies.
      const copies = gens.flatMap(({ root }) =>
        tours.split(',').map(degres => {
          const copie = clone(root)
          copie.rotation.y = (Number(degres) * Math.PI) / 180
          return copie
        }),
      )
      return { objet: aligner(copies, ecart), seul: true, note }
    },
  },
  visages: {
    texte: 'the faces of the cast, or of qui=<ids, names>: tours=<degrees>, and any field of the sheet',
    exemple: ['vue=grand&taille=1600x900&hauteur=0', 'qui=Dada&tours=0,40,90&vue=grand&hauteur=0'],
    montrer: async question => {
      const tours = (question.get('tours') ?? '0').split(',').map(degres => (Number(degres) * Math.PI) / 180)
      const gens = await batir(question, TROUPE)
      // Two people and three angles give six busts, with those of one person next to each other.
      const bustes = gens.flatMap(personne => tours.map(tour => buste(personne).rotateY(tour)))
      // A bust is at most 0.3 wide from the front, so a step of 0.315 leaves a narrow gap.
      return { objet: ranger(bustes, 2.1 * BUSTE.cote, BUSTE.haut), seul: true }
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
        // Each person has a seed made of the common one and his number, such as "foule 0", which
        // doesn't depend on how many are asked for.
        const spec = randomSpec(`${graine} ${i}`)
        retoucher(spec, question)
        const personne = buildCharacter(spec, options(question))
        // The fourth person, i = 3, is posed at 4.2 seconds.
        applyPose(personne.bones, pose, i * LONGUEUR)
        return personne
      })
      // Building and posing together, shared out per head.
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
