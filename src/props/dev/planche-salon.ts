// The salon and the cellar on the looking page: furniture from the front, and what moves by the page's clock.
import {
  Box3,
  Color,
  DirectionalLight,
  HemisphereLight,
  type Object3D,
  PerspectiveCamera,
  Scene,
  Vector3,
} from 'three'
import { flameTime } from '../../shared/horloge'
import type { Planche } from '../../shared/planche-types'
import { feuille, IMAGE, Visite } from '../../world/dev/visite'
import { setRenderMode } from '../../world/models/catalog'
import { FINAL_MODELS } from '../../world/registre'
import { oldWorldMapTexture } from '../salon/globe-carte'
import { salleDEssai } from './salle-essai'

export default {
  faces: {
    texte: 'furniture from the front in plain light: kind:variant, and @y,distance to come closer',
    exemple: 'meubles=cheminée:1;horloge;horloge@1.9,1;globe;tapis:1',
    montrer(question, renderer) {
      const meubles = (question.get('meubles') ?? 'horloge').split(';')
      const { canvas, poser } = feuille(4, meubles.length)
      const camera = new PerspectiveCamera(35, IMAGE.largeur / IMAGE.hauteur, 0.1, 50)
      // One lamp does for all pieces, because adding it to the next scene takes it out of the
      // last.
      const soleil = new DirectionalLight('#fff', 2.5)
      soleil.position.set(1, 2, -3)
      renderer.setSize(IMAGE.largeur, IMAGE.hauteur, false)
      for (const texte of meubles) {
        const [, kind, variant, pres] = /^([^:@]*)(?::(\d+))?(?:@(.*))?$/.exec(texte)!
        const modele = FINAL_MODELS[`furniture/${kind}`]({ variant: Number(variant) }) as Object3D
        const boite = new Box3().setFromObject(modele)
        const [taille, centre] = [boite.getSize(new Vector3()), boite.getCenter(new Vector3())]
        // Without a close-up the distance follows the largest side, with width and depth counting
        // less than height. A piece 1 m high, 4 m wide and 0.5 m deep gives 1.9 × 2.4 = 4.56 m.
        const [y, recul] = pres?.split(',').map(Number) ?? [
          centre.y,
          1.9 * Math.max(taille.y, 0.6 * taille.x, 0.8 * taille.z),
        ]
        // The first vector only sets a direction, which `setLength` stretches to the distance. A
        // piece lower than 0.4 of its depth, such as a rug, is seen from well above. `setY`
        // changes `centre` itself, so the `lookAt` below aims at the chosen height too.
        camera.position
          .set(0.25, taille.y < 0.4 * taille.z ? 1.3 : 0.15, -1)
          .setLength(recul)
          .add(centre.setY(y))
        camera.lookAt(centre)
        // A fresh scene for each piece, or the earlier ones would stand in the picture.
        const scene = new Scene().add(modele, soleil, new HemisphereLight('#fff', '#666', 2.5))
        scene.background = new Color('#6a6862')
        renderer.render(scene, camera)
        poser(renderer.domElement, texte)
      }
      return { image: canvas }
    },
  },

  battement: {
    texte: 'one beat of the Heart, in its chamber',
    montrer(_question, renderer) {
      setRenderMode('final')
      // The cocoons take their index as variant: 0 at x = 2.6, 1 at x = 7.2.
      const objets = [
        { kind: 'fragment', x: 5, y: 4.2 },
        { kind: 'racines', variant: 1, x: 5, y: 0.09, rot: 180 },
        { kind: 'os', x: 6, y: 5.2 },
        ...[2.6, 7.2].map((x, variant) => ({ kind: 'cocon', variant, x, y: 0.6, rot: 180 })),
      ]
      const visite = new Visite(
        salleDEssai({ salle: { name: 'Cellar' }, taille: [10, 9], hauteur: 4.8, niveau: -5, objets }),
      )
      // The room's floor lies at −5, so the eye is 1.7 m above it and the target 0.8 m.
      visite.viser([5.6, -3.3, 7.6], [5, -4.2, 2.5])
      const instants = [0, 0.27, 0.53, 1, 2, 3.2]
      const { canvas, poser } = feuille(3, instants.length)
      for (const t of instants) {
        // The beat is posed by setting the shared clock before each picture, with no steps
        // between, so the instants may lie as far apart as one likes.
        flameTime.value = t
        // Asks for new shadows with the next render, even where the renderer does not refresh them
        // by itself; otherwise they could stay those of an earlier instant.
        renderer.shadowMap.needsUpdate = true
        poser(visite.prendre(renderer), `${t} s`)
      }
      return { image: canvas }
    },
  },

  mappemonde: { texte: 'the map on the globe', montrer: () => ({ image: oldWorldMapTexture() }) },
} satisfies Planche
