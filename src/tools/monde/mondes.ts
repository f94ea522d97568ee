// Reads maps and builds them. A world is kept for as long as neither its file nor the way of drawing it changes.
import { buildExterior } from '../../world/build'
import { checkMap } from '../../world/check-map'
import { buildInterior } from '../../world/interior'
import { catalogSignature, preloadMapModels, renderMode } from '../../world/models/catalog'
import { TREE_SPECIES } from '../../world/models/figures'
import type { MapDocument } from '../../world/types'
import { chemin, estRefus, ID_CARTE, lireTexte } from '../client'
import { showFlash } from './ecran'
import { estInterieur, marcheurActif } from './etat'
import { loadCharacterModules } from './fiches'
import type { ViewedWorld, ViewerState } from './types'

const DUREE_PROGRES = 800

/**
 * The file is read again on each call, even for a world that is kept, because its text is half of
 * what decides whether that world still holds.
 */
export async function mondeDe(S: ViewerState, id: string): Promise<ViewedWorld> {
  const { text, map } = await fetchMapText(id)
  await preloadMapModels(
    map,
    [...TREE_SPECIES.keys()].map(essence => `tree/${essence}`),
  )
  // Lets the page show that it is building.
  await new Promise(reprendre => setTimeout(reprendre))

  // Taken after the waiting, and nothing is awaited from here to the end of the build, so the
  // signature describes the state in which the world is built.
  const sig = `${renderMode()}|${catalogSignature()}`
  const connu = S.worlds.get(id)
  if (connu?.text === text && connu.sig === sig) return connu

  const debut = performance.now()
  const bati = estInterieur(map) ? buildInterior(map) : buildExterior(map)
  const world: ViewedWorld = Object.assign(bati, {
    text,
    sig,
    buildMs: Math.round(performance.now() - debut),
  })
  // Only now: a build that fails leaves the old world whole.
  connu?.people?.dispose()
  S.worlds.set(id, world)

  world.pushers ??= []
  world.pushers.push(() => {
    // Kept worlds keep this function too, so it asks each time whether its world is the one on
    // show; the others get an empty list.
    const walker = S.world === world && marcheurActif(S)
    return walker ? [walker.poussee(S.time)] : []
  })
  // Not awaited: the map shows at once and its people come in later. If they fail, the map stays,
  // with a warning.
  if (renderMode() === 'final' && map.items.some(({ type }) => type === 'npc')) {
    peupler(S, id, world).catch(erreur => console.warn('personnages', erreur))
  }
  return world
}

async function fetchMapText(id: string): Promise<{ text: string; map: MapDocument }> {
  const introuvable = new Error(`carte « ${id} » introuvable dans worlds/`)
  // A malformed id is turned down before any request, with the same message as a missing file.
  if (!ID_CARTE.test(id)) throw introuvable
  const text = await lireTexte(chemin('cartes', id)).catch(erreur => {
    throw estRefus(erreur, 404) ? introuvable : erreur
  })
  return { text, map: checkMap(JSON.parse(text)) }
}

async function peupler(S: ViewerState, id: string, world: ViewedWorld): Promise<void> {
  const { People } = await loadCharacterModules()
  // The map may have been rebuilt while the module loaded; its old world must not be peopled any
  // more.
  if (S.worlds.get(id) !== world) return
  const people = new People(world)
  // Set before the loading starts, so that a rebuild in the meantime finds these people and
  // disposes of them.
  world.people = people
  world.anims.push((_temps, step) => people.update(step))
  await people.load((faits, total) => {
    if (faits < total && S.world === world) showFlash(`Personnages : ${faits} / ${total}…`, DUREE_PROGRES)
  })
}
