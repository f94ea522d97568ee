// Built maps and textures on the looking page: a map from a walker's eye or from above, all its lights side by
// side, or its things one by one.

import { Raycaster, Vector3, type WebGLRenderer } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche, Sujet } from '../../shared/planche-types'
import { centroid } from '../geo'
import { setFloorView } from '../interior'
import { ITEM_TYPES } from '../map-model'
import { pickItemId } from '../models/batch'
import { loadCatalog, setRenderMode } from '../models/catalog'
import { isShown } from '../scene/world'
import type { MapDocument, MapItem } from '../types'
import batiments from './planche-batiments'
import formes from './planche-figures'
import textures from './planche-textures'
import { feuille, IMAGE, OEIL, Visite } from './visite'

/**
 * Each entry is both the value given to `eclairer` and the caption of its picture; their order is
 * that of the rows.
 */
const LUMIERES = ['jour', 'matin', 'aube', 'nuit', 'nuit très noire', 'nuit très très noire']

async function lireCarte(question: URLSearchParams): Promise<MapDocument> {
  // The render mode is set before the catalogue is loaded, and both are done before any caller
  // builds the map.
  setRenderMode(question.get('rendu') ?? 'esquisse')
  await loadCatalog()
  const reponse = await fetch(`api/cartes/${question.get('carte') ?? 'ext-essai'}`)
  // `lumiere` replaces the map's own light only if the question has it; otherwise `false` is
  // spread, which adds nothing.
  return { ...(await reponse.json()), ...(question.has('lumiere') && { lumiere: question.get('lumiere')! }) }
}

/** Where the map puts the player; `lieu=x,z,degrees` in the question wins. */
function seTenir(visite: Visite, question: URLSearchParams): void {
  // `8,6,90` stands at x 8, z 6 and looks east. With two numbers the heading is 0, north.
  const lieu = question.get('lieu')?.split(',').map(Number)
  // With several spawns the last one in the list counts.
  const depart = visite.map.items.findLast(({ type }) => type === 'spawn')
  const [w, d] = visite.map.size
  // A map without a spawn puts the walker in its middle, looking north. The `y` of an item is the
  // z of the world.
  const [x, z, degres = 0] = lieu ?? [depart?.x ?? w / 2, depart?.y ?? d / 2, depart?.rot ?? 0]
  visite.marcher(x, z, degres, question.get('etage') ?? depart?.floor)
}

/** From a few steps away, on the side from which one sees it best. */
function regarder(visite: Visite, item: MapItem): void {
  // Things drawn as a line or polygon are looked at in the mean of their points, all others at
  // their own position.
  const [x, z] = item.pts?.length ? centroid(item.pts) : [item.x, item.y]
  const taille = Math.max(item.w ?? 0, item.d ?? 0, item.type === 'tree' ? 5 : 1.2)
  // The distance grows with the thing: at 2 m across the eye stands 4.1 m away and looks at a
  // point 0.97 m above the floor. From 4.5 m across, that point stays at 1.8 m.
  const loin = 1.5 + taille * 1.3
  const vers = new Vector3(x, visite.sol(x, z, item.floor) + Math.min(1.8, 0.3 + taille / 3), z)
  const rayon = new Raycaster()
  // three.js needs the camera to test a ray against sprites.
  rayon.camera = visite.camera
  // Rays are tested against world matrices, which are otherwise refreshed by a render, and none
  // may have happened since the last change.
  visite.world.group.updateMatrixWorld(true)
  let meilleur = 0
  // Eight directions, an eighth of a turn apart. The start at 0.4 keeps them off the axes of the
  // map.
  for (let cap = 0.4; cap < 2 * Math.PI; cap += Math.PI / 4) {
    const px = x + loin * Math.sin(cap)
    const pz = z + loin * Math.cos(cap)
    const oeil = new Vector3(px, visite.sol(px, pz, item.floor) + OEIL, pz)
    // what stands between counts; the thing itself doesn't
    rayon.set(vers, oeil.sub(vers).normalize())
    rayon.far = loin
    // Hits come sorted by distance, so the first one that is shown and belongs to another item is
    // the nearest obstacle.
    const obstacle = rayon
      .intersectObjects(visite.world.pick, true)
      .find(touche => pickItemId(touche) !== item.id && isShown(touche.object))
    // Stays 15 cm in front of the obstacle, so that the camera isn't inside its surface: one at 2
    // m leaves 1.85 m.
    const libre = Math.min(loin, (obstacle?.distance ?? loin) - 0.15)
    // A later direction has to gain more than a centimetre, so among equally free ones the first
    // is kept. The camera is moved at each gain and ends at the best. If no direction has room, it
    // stays where it was.
    if (libre <= meilleur + 0.01) continue
    meilleur = libre
    const de = rayon.ray.at(libre, new Vector3())
    visite.viser([de.x, de.y, de.z], [vers.x, vers.y, vers.z])
  }
}

/**
 * In pink, what jumps when the eye moves by half a millimetre: surfaces that lie in one another and shimmer.
 * Edges and coarse textures do so too, as single pixels.
 */
function combats(visite: Visite, renderer: WebGLRenderer): HTMLCanvasElement {
  const { largeur, hauteur } = IMAGE
  const { canvas, ctx } = canvas2d(largeur, hauteur)
  const lire = () => {
    // `prendre` hands out the renderer's own canvas, which the next picture overwrites, so the
    // pixels are copied first. Without `retro` nothing is animated or snapped between the two
    // shots, and only the eye's move can make a difference.
    ctx.drawImage(visite.prendre(renderer, false), 0, 0)
    return ctx.getImageData(0, 0, largeur, hauteur)
  }
  const avant = lire()
  // A camera looks along its own −z, so this is half a millimetre backwards. It isn't undone; the
  // caller places the camera anew for each picture.
  visite.camera.translateZ(0.0005)
  const apres = lire()
  for (let i = 0; i < avant.data.length; i += 4) {
    // The differences of red, green and blue are added up: 10 + 8 + 6 = 24 is still let through,
    // 25 turns pink.
    const saut = [0, 1, 2].reduce((somme, c) => somme + Math.abs(avant.data[i + c] - apres.data[i + c]), 0)
    if (saut > 24) apres.data.set([255, 0, 255], i)
  }
  ctx.putImageData(apres, 0, 0)
  return canvas
}

/**
 * Keys are the names by which the page finds a view. Where two are equal, the later one replaces
 * the earlier.
 */
export default {
  ...textures,
  ...formes,
  ...batiments,

  carte: {
    texte: 'a map from a walker’s eye, or from above',
    exemple: [
      'carte=ext-essai',
      'carte=ext-essai&dessus=1&lumiere=jour',
      'carte=int-essai&lieu=8,6,90&etage=f1',
    ],
    montrer: async (question): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      if (question.has('dessus')) {
        // Seen from above, the ground is often farther off than the normal fog reaches, so the fog
        // is moved out of the way.
        visite.eclairer(visite.map.lumiere, false)
        visite.survoler()
        setFloorView(visite.world, question.get('etage'), true)
      } else seTenir(visite, question)
      const { scene, camera, world } = visite
      return {
        scene,
        camera,
        // The scene is handed over live, and the page's clock drives the world's animations
        // through this.
        temps: t => visite.avancer(t),
        note: `${world.lights.length} lights · ${world.lodTiles?.length ?? 0} tiles · ${world.obstacles.count} colliders`,
      }
    },
  },

  lumieres: {
    texte: 'a map in each light, from a walker’s eye and from above',
    exemple: ['carte=ext-essai', 'carte=ext-v3ts4y', 'carte=int-essai'],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      // Two pictures for each light, side by side: from the eye on the left, from above on the
      // right.
      const { canvas, poser } = feuille(2, LUMIERES.length * 2)
      for (const lumiere of LUMIERES) {
        // The light comes before the place: `viser`, called by `seTenir`, sets the sun by the
        // direction that `eclairer` has stored. The other way round, the picture would have the
        // sun of the light before.
        visite.eclairer(lumiere)
        seTenir(visite, question)
        poser(visite.prendre(renderer), lumiere)
        visite.eclairer(lumiere, false)
        visite.survoler()
        poser(visite.prendre(renderer), `${lumiere}, from above`)
      }
      return { image: canvas }
    },
  },

  promenade: {
    texte: 'a map from several places: x,z,degrees, one after the other',
    exemple: [
      'carte=ext-essai&lumiere=jour&lieux=20,48,60;36,50,330;60,50,20;80,66,180',
      'carte=int-essai&lieux=8,10,300;12,3,250&combats=1',
    ],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      const lieux = (question.get('lieux') ?? '').split(';')
      const { canvas, poser } = feuille(3, lieux.length)
      for (const lieu of lieux) {
        // All three numbers are needed, as `marcher` has no default heading.
        const [x, z, degres] = lieu.split(',').map(Number)
        visite.marcher(x, z, degres, question.get('etage'))
        if (!question.has('combats')) poser(visite.prendre(renderer), lieu)
        else poser(combats(visite, renderer), lieu)
      }
      return { image: canvas }
    },
  },

  elements: {
    texte: 'the things of a map one by one, by type',
    exemple: [
      'carte=ext-essai&type=prop',
      'carte=ext-essai&type=building,fence',
      'carte=int-essai&type=furniture',
    ],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      // Types are compared whole: `building,fence` shows these two. Without `type`, every type in
      // ITEM_TYPES counts.
      const types = question.get('type')?.split(',') ?? Object.keys(ITEM_TYPES)
      // At most 60 things, which in 4 columns limits the sheet to 15 rows.
      const items = visite.map.items.filter(({ type }) => types.includes(type)).slice(0, 60)
      const { canvas, poser } = feuille(4, items.length)
      // Daylight unless the question says otherwise, even if the map has a light of its own.
      visite.eclairer(question.get('lumiere') ?? 'jour')
      for (const item of items) {
        // The storey is switched before `regarder`, whose rays skip what isn't shown. `etage`
        // finds something here, because inside there is at least one floor.
        if (visite.dedans) setFloorView(visite.world, visite.etage(item.floor)!.id, true)
        regarder(visite, item)
        poser(visite.prendre(renderer), `${item.type} ${item.kind ?? ''} ${item.id}`)
      }
      return { image: canvas }
    },
  },
} satisfies Planche
