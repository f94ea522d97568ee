// The finished outdoor world on the looking page: one map from several places, or one place in each weather.
import { Points, type WebGLRenderer } from 'three'
import type { Planche } from '../../shared/planche-types'
import { feuille, Visite } from '../../world/dev/visite'
import { setRenderMode } from '../../world/models/catalog'
import { installGpuPainter } from '../../world/textures/painter'
import type { MapDocument } from '../../world/types'
import { fieldCamp } from './essai-camp'
import { hamlet } from './essai-dehors'

/** A player sees no marks of these. */
const UNSEEN = ['trigger', 'monster', 'spawn', 'note']
const WEATHERS = ['clair', 'nuageux', 'pluie', 'orage', 'neige', 'brouillard']

/** `carte` names a map of the game; without it, a made-up one. The question may change its light and weather. */
async function readMap(question: URLSearchParams): Promise<MapDocument> {
  const id = question.get('carte')
  const map: MapDocument = id
    ? await (await fetch(`api/cartes/${id}`)).json()
    : question.has('camp')
      ? fieldCamp()
      : hamlet()
  for (const key of ['lumiere', 'meteo', 'fog'] as const) map[key] = question.get(key) ?? map[key]
  for (const key of ['meteoForce', 'vent'] as const)
    if (question.has(key)) map[key] = Number(question.get(key))
  map.items = map.items.filter(({ type }) => !UNSEEN.includes(type))
  return { ...map, items: map.items.filter(({ type }) => type !== 'trigger' && type !== 'spawn') }
}

export async function visit(map: MapDocument, renderer: WebGLRenderer): Promise<Visite> {
  setRenderMode('final')
  installGpuPainter(renderer)
  const visite = new Visite(map)
  // points are measured in the screen's pixels, and the game draws one for every three of them
  visite.scene.traverse(object => {
    if (object instanceof Points && object.material.sizeAttenuation === false) object.material.size /= 3
  })
  // the painter fills its canvases once this turn is over
  await Promise.resolve()
  return visite
}

/** `x,z,degrees` for a walker's eye, or the eye's and the target's `x,height above the ground,z`. */
function look(visite: Visite, place: string, renderer: WebGLRenderer): HTMLCanvasElement {
  const numbers = place.split(',').map(Number)
  const lifted = ([x, y, z]: number[]): [number, number, number] => [x, visite.sol(x, z) + y, z]
  if (numbers.length < 6) visite.marcher(numbers[0], numbers[1], numbers[2] ?? 0)
  else visite.viser(lifted(numbers), lifted(numbers.slice(3)))
  visite.world.sky?.position.copy(visite.camera.position)
  return visite.prendre(renderer)
}

export default {
  dehors: {
    texte: 'an exterior in its finished look, from several places',
    exemple: [
      'lieux=8,77,60;60,60,0;99,50,0',
      'carte=ext-v3ts4y&lieux=62,54,305',
      'camp&lieux=40,74,0;48,54,0',
    ],
    async montrer(question, renderer) {
      const visite = await visit(await readMap(question), renderer)
      const places = (question.get('lieux') ?? '8,77,60').split(';')
      const sheet = feuille(Math.min(places.length, places.length > 4 ? 3 : 2), places.length)
      for (const place of places) sheet.poser(look(visite, place, renderer), place)
      return { image: sheet.canvas }
    },
  },
  meteos: {
    texte: 'one place in each weather',
    exemple: 'lieu=8,77,60&meteoForce=90&vent=80',
    async montrer(question, renderer) {
      const map = await readMap(question)
      const sheet = feuille(3, WEATHERS.length)
      for (const meteo of WEATHERS) {
        const visite = await visit({ ...map, meteo }, renderer)
        // the first lightning strikes at three seconds
        visite.avancer(2.8)
        sheet.poser(look(visite, question.get('lieu') ?? '8,77,60', renderer), meteo)
      }
      return { image: sheet.canvas }
    },
  },
} satisfies Planche
