// The door between two maps: every kind from outside and from inside, or one through its seconds.
import { canvas2d, createCanvas } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { newItem, newMap } from '../../world/map-model'
import { describeDoor } from '../porte/description'
import { scenePorte } from '../porte/porte-scene'

const CASE = { w: 320, h: 200 }
/** The door's kind and name, and its building's kind. */
const PORTES = [
  ['porte', '', 'maison'],
  ['double porte', '', 'auberge'],
  ['porte', 'Front Door', 'manoir'],
  ['porte', '', 'manoir'],
  ['porte', '', 'grange'],
  ['porte', 'Cellar', 'manoir'],
  ['grille', '', 'manoir'],
  ['porte blindée', '', 'hangar'],
  ['porte', 'Tent', 'autre'],
]

export default {
  portes: {
    texte: 'the doors between maps, at a second of their opening',
    exemple: ['seconde=0.4', 'seconde=1.4&dedans=1'],
    montrer(question) {
      const { w, h } = CASE
      // Three columns and three rows for the nine doors, 960 by 600 in all. A tenth door would
      // need another row here.
      const { canvas, ctx } = canvas2d(3 * w, 3 * h)
      // Only the presence of `dedans` counts, so `dedans=0` also shows the inside.
      const map = newMap(question.has('dedans') ? 'interieur' : 'exterieur', { id: 'essai' })
      for (const [i, [kind, name, maison]] of PORTES.entries()) {
        const [item, building] = [
          newItem('door', { kind, name, width: undefined }),
          newItem('building', { id: 'bui-1', kind: maison }),
        ]
        const toile = createCanvas(w, h)
        const scene = scenePorte(
          toile,
          describeDoor({ item, building, name, to: null, x: 0, z: 0, out: [0, 1] }, map),
          CASE,
        )
        // An explicit 0 is kept and shows the door at its very start; only a missing parameter
        // falls back to one second.
        scene.rendre(Number(question.get('seconde') ?? 1))
        // Fills row by row: door 5 goes to column 2 of row 1, at (640, 200). The picture is copied
        // before the scene is released, and each scene is released before the next is built.
        ctx.drawImage(toile, (i % 3) * w, Math.floor(i / 3) * h)
        scene.liberer()
      }
      return { image: canvas }
    },
  },
} satisfies Planche
