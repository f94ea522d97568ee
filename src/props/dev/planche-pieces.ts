// Every room of a storey as one first sees it: from its door.
import { DEGREES } from '../../shared/maths'
import type { Planche, Sujet } from '../../shared/planche-types'
import { feuille, OEIL, Visite } from '../../world/dev/visite'
import { centroid, polygonEdgeDistance } from '../../world/geo'
import { setRenderMode } from '../../world/models/catalog'
import type { MapDocument, MapItem } from '../../world/types'

/** Metres from the door into the room; steps of time in which the lamps come over to it. */
const SEUIL = 0.7
const ATTENTE = 8
/**
 * Metres to the camera's far plane; what lies beyond is not drawn.
 */
const PORTEE = 22
const INVISIBLES = new Set(['trigger', 'monster', 'npc', 'spawn'])

function depuisLaPorte(visite: Visite, { pts, floor }: MapItem, rang: number): void {
  const [cx, cz] = centroid(pts!)
  // A door is a point and belongs to a room when it lies within 10 cm of the outline on the same
  // storey, so one between two rooms counts for both.
  const portes = visite.map.items.filter(
    item => item.type === 'door' && item.floor === floor && polygonEdgeDistance(pts!, item.x, item.y) < 0.1,
  )
  // The rank wraps: `porte=3` in a room of two doors takes the second. Without a door, `rang % 0`
  // is NaN, the lookup finds nothing, and the outline's first corner stands in with `rot` 0.
  const { x, y: z, rot = 0 } = portes[rang % portes.length] ?? { x: pts![0][0], y: pts![0][1] }
  const [nx, nz] = [Math.sin(rot * DEGREES), Math.cos(rot * DEGREES)]
  // The door's normal may point out of the room, so the sign of its dot product with the way to
  // the centroid picks the side. A door at 5, 0 with `rot` 0 and a centroid at 5, 3 give +3, which
  // puts the eye at z = 0.7.
  const pas = SEUIL * Math.sign((cx - x) * nx + (cz - z) * nz)
  // The floor is measured at the centroid, and that one height serves both eye and target.
  const y = visite.sol(cx, cz, floor) + OEIL
  visite.viser([x + nx * pas, y + 0.1, z + nz * pas], [cx, y - 0.2, cz])
}

export default {
  pieces: {
    texte: 'the rooms of a storey, each from its door (`porte`: which of them; `noms`: only these rooms)',
    exemple: ['carte=int-essai&etage=f0'],
    montrer: async (question, renderer): Promise<Sujet> => {
      setRenderMode('final')
      const map: MapDocument = await (await fetch(`worlds/${question.get('carte')}.json`)).json()
      // A parameter that is absent stays undefined and lets everything through. Storeys must match
      // exactly, names only in part.
      const [etages, noms] = ['etage', 'noms'].map(cle => question.get(cle)?.split(','))
      const pieces = map.items.filter(
        ({ type, floor, name = '' }) =>
          type === 'room' &&
          (etages?.includes(floor ?? '') ?? true) &&
          (noms?.some(n => name.includes(n)) ?? true),
      )
      // a furnished manor is slow to draw: only what can be in the pictures is built
      const items = map.items.filter(
        ({ type, floor }) =>
          !INVISIBLES.has(type) && (type !== 'furniture' || pieces.some(p => p.floor === floor)),
      )
      const visite = new Visite({ ...map, items })
      visite.camera.far = PORTEE
      // The camera keeps its old projection until this call, so a new `far` alone would change
      // nothing.
      visite.camera.updateProjectionMatrix()
      renderer.shadowMap.enabled = false
      // the paintings are files
      await new Promise(suite => setTimeout(suite, 1500))
      const { canvas, poser } = feuille(4, pieces.length)
      // The clock runs on from room to room and never goes back: the first room gets steps 2 to 9,
      // the second 10 to 17.
      let temps = 1
      for (const piece of pieces) {
        // Without `porte`, `Number(null)` gives 0, the first door found.
        depuisLaPorte(visite, piece, Number(question.get('porte')))
        for (let i = 0; i < ATTENTE; i++) visite.avancer(++temps)
        poser(visite.prendre(renderer), piece.name ?? '')
      }
      return { image: canvas }
    },
  },
} satisfies Planche
