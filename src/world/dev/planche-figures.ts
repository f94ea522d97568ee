// The blockout shapes on the looking page: a whole shelf of them, or one alone.
import { Group, type Object3D } from 'three'
import type { Planche } from '../../shared/planche-types'
import { ITEM_TYPES } from '../map-model'
import { addRock, bushGeometry, TREE_SPECIES, treeGeometry } from '../models/figures'
import { itemModel, sketchFigure, spawnModel } from '../models/figures-people'
import { addFurniture, addProp, SKETCHED_FURNITURE, SKETCHED_PROPS } from '../models/figures-props'
import { cachedSketch, sketchMesh } from '../models/sketch'

/**
 * Looks up the options of an item type's `kind` field. A type without that field, or with a field
 * that has no options, gives an empty list; a type that ITEM_TYPES doesn't hold throws.
 */
const kindsOf = (type: string): readonly string[] =>
  ITEM_TYPES[type].fields.find(field => field.key === 'kind')?.options ?? []

interface Rayon {
  /**
   * These strings are both the labels under the shelf and the keys that `faire` understands, so
   * each one listed has to be one that it can build.
   */
  sortes: readonly string[]
  faire: (sorte: string) => Object3D
  /** Metres from one to the next. */
  pas: number
}

const RAYONS: Readonly<Record<string, Rayon>> = {
  arbres: { sortes: [...TREE_SPECIES.keys()], faire: kind => sketchMesh(treeGeometry(kind)), pas: 6.5 },
  buissons: { sortes: kindsOf('bush'), faire: kind => sketchMesh(bushGeometry(kind)), pas: 2.6 },
  rochers: {
    sortes: kindsOf('rock').flatMap(kind => [0, 1, 2].map(v => `${kind}#${v}`)),
    // A key holds kind and variant: `x#2` splits into `x` and `2` and is built with `v2`. The
    // sketch is cached under the whole key, so the three variants of a kind stay apart.
    faire: key => {
      const [kind, variant] = key.split('#')
      return cachedSketch(`rock/${key}`, batch => ({ r: addRock(batch, kind, `v${variant}`) })).group
    },
    pas: 8,
  },
  gens: {
    sortes: ['npc', ...kindsOf('monster')],
    faire: kind => sketchFigure(kind === 'npc' ? 'npc' : 'monster', kind, 'v1'),
    pas: 2.2,
  },
  objets: {
    sortes: ['départ', ...kindsOf('item')],
    // `départ` is put in by hand and is no item kind, hence its own branch.
    faire: kind => (kind === 'départ' ? spawnModel() : itemModel(kind)),
    pas: 0.6,
  },
  decors: {
    sortes: [...SKETCHED_PROPS, 'autre'],
    // The prefix keeps the `autre` of this shelf apart from the `autre` of the furniture.
    faire: kind => cachedSketch(`prop/${kind}`, batch => addProp(batch, kind)).group,
    pas: 5.5,
  },
  meubles: {
    sortes: [...SKETCHED_FURNITURE, 'autre'],
    faire: kind => cachedSketch(`furniture/${kind}`, batch => addFurniture(batch, kind)).group,
    pas: 4.4,
  },
}

export default {
  figures: {
    texte: 'the blockout shapes: a shelf of them (`rayon`), or one (`sorte`)',
    exemple: Object.keys(RAYONS).map(nom => `rayon=${nom}&vue=grand`),
    // An unknown shelf falls back to `arbres`. A single `sorte` is built by the shelf's own
    // `faire`, so it needs its `rayon` beside it: `npc` alone would go to the tree builder.
    montrer: question => {
      const { sortes, faire, pas } = RAYONS[question.get('rayon') ?? 'arbres'] ?? RAYONS.arbres
      const sorte = question.get('sorte')
      // they face −z, the page looks from +z
      if (sorte) return { objet: new Group().add(faire(sorte).clone().rotateY(Math.PI)) }
      const rayon = new Group()
      // Wider than deep: 20 kinds give √36 = 6 columns and 4 rows.
      const colonnes = Math.ceil(Math.sqrt(sortes.length * 1.8))
      sortes.forEach((kind, i) => {
        // Sketches can come out of a cache, and an object has only one parent in three.js. The
        // clone can be moved and turned without touching the cached one.
        const figure = faire(kind).clone()
        figure.position.set((i % colonnes) * pas, 0, Math.floor(i / colonnes) * pas * 1.2)
        // Half a turn brings the front to the viewer, and 0.5 radians more show some of a side.
        figure.rotation.y = Math.PI + 0.5
        rayon.add(figure)
      })
      return { objet: rayon, note: sortes.join(' · ') }
    },
  },
} satisfies Planche
