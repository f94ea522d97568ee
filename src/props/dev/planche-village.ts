// The village's props on the looking page: each in a frame of its own, in a yard, at the ritual place, and in the wind.
import {
  Box3,
  Color,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  PerspectiveCamera,
  Scene,
  Sphere,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { flameTime } from '../../shared/horloge'
import type { Planche } from '../../shared/planche-types'
import { UP } from '../../shared/space'
import { feuille, IMAGE } from '../../world/dev/visite'
import { retroSnapUniform } from '../../world/render/snap'
import type { MapDocument, Triple } from '../../world/types'
import { BRIC_MODELS } from '../bric'
import { flatDisc } from '../bric/kit'
import { WIND_UNIFORMS } from '../final'
import { ritualPlace, yard } from './essai-village'
import { visit } from './planche-dehors'

/** From the front, a little to the side and from above. */
const EYE = new Vector3(0.45, 0.42, -1).normalize()

/** Draws a model on bare ground by grey day; `focus` is the ball that fills the frame. */
function portrait(
  renderer: WebGLRenderer,
  model: Object3D,
  turn = 0,
  focus = new Box3().setFromObject(model).getBoundingSphere(new Sphere()),
): HTMLCanvasElement {
  const sun = new DirectionalLight('#fff4e0', 2.2)
  // The sun goes round with the eye, so a model seen from behind is lit from the same side of the
  // picture as from the front.
  sun.position.set(-3, 6, -5).applyAxisAngle(UP, turn)
  const ground = new Mesh(flatDisc(30, 8), new MeshLambertMaterial({ color: '#6a6652' }))
  // Adding a model takes it out of its former scene, which lets one model sit for several
  // portraits.
  const scene = new Scene().add(model, sun, ground, new HemisphereLight('#d8dce4', '#5a5244', 2))
  scene.background = new Color('#8a9098')
  const camera = new PerspectiveCamera(30, IMAGE.largeur / IMAGE.hauteur, 0.1, 100)
  // The model stays put and the eye circles it; `EYE` is copied first because these calls change
  // the vector they work on. At 3.5 radii the ball spans 16.6° to each side of the axis against
  // the frame's 15° up and down, so its rim is cropped slightly.
  camera.position
    .copy(EYE)
    .applyAxisAngle(UP, turn)
    .multiplyScalar(3.5 * focus.radius)
    .add(focus.center)
  camera.lookAt(focus.center)
  // This uniform is shared, so the zero stays in force for later draws until something sets it
  // again.
  retroSnapUniform.value.set(0, 0)
  renderer.setSize(IMAGE.largeur, IMAGE.hauteur, false)
  renderer.render(scene, camera)
  // This is the renderer's own canvas, not a copy: callers must put it on their sheet before the
  // next portrait draws over it.
  return renderer.domElement
}

/**
 * `caisse:1` becomes `prop/caisse` with variant 1; without a colon the variant is 0.
 */
function build(name: string): Object3D {
  const [kind, variant = 0] = name.split(':')
  return BRIC_MODELS[`prop/${kind}`]({ variant: Number(variant) }) as Object3D
}

/** Each view is the eye's and the target's `x,y,z`. */
async function tour(map: MapDocument, views: string, renderer: WebGLRenderer) {
  // One visit serves all the views, so the wait below is paid once and they all show the same
  // moment.
  const visite = await visit(map, renderer)
  // long enough for the smoke to rise and the cloth to find the wind
  for (let t = 0.3; t < 12; t += 0.05) visite.avancer(t)
  const list = views.split(';')
  const sheet = feuille(Math.min(2, list.length), list.length)
  for (const view of list) {
    // Six numbers: `20,1.7,13,20,1,20` puts the eye at 20, 1.7, 13 and looks at 20, 1, 20.
    const numbers = view.split(',').map(Number)
    visite.viser(numbers.slice(0, 3) as Triple, numbers.slice(3) as Triple)
    // The sky is centred on the eye, so this comes after `viser` and before the picture; a world
    // without a sky skips it.
    visite.world.sky?.position.copy(visite.camera.position)
    sheet.poser(visite.prendre(renderer), view)
  }
  return { image: sheet.canvas }
}

export default {
  bric: {
    texte: 'props of the yards, a frame each: kind:variant, then @degrees and x,y,z,radius to look at',
    exemple: 'choses=tonneau:2;caisse:1@180;totem@0,0,1.5,-0.3,0.4',
    async montrer(question, renderer) {
      const things = (question.get('choses') ?? 'tonneau').split(';')
      const sheet = feuille(Math.min(4, things.length), things.length)
      for (const thing of things) {
        const [name, view = '0'] = thing.split('@')
        // Missing numbers come out undefined: `caisse:1@180` has only a turn, while
        // `totem@0,0,1.5,-0.3,0.4` has no turn and a ball of radius 0.4 around 0, 1.5, −0.3.
        const [degrees, x, y, z, radius] = view.split(',').map(Number)
        // It has to be undefined, not null, for `portrait` to fall back on its default and measure
        // the whole model.
        const focus = radius ? new Sphere(new Vector3(x, y, z), radius) : undefined
        sheet.poser(portrait(renderer, build(name), (degrees * Math.PI) / 180, focus), name)
      }
      return { image: sheet.canvas }
    },
  },
  epouvantail: {
    texte: 'the scarecrow in the wind, and its crow, at several times',
    exemple: 'temps=0.3,2.6,14.48,24',
    async montrer(question, renderer) {
      const moments = (question.get('temps') ?? '0.3,2.6,14.48,24').split(',').map(Number)
      // One column for each moment and two rows, so four moments make eight pictures, all of one
      // model that moves only by the uniforms.
      const [model, sheet] = [build('épouvantail'), feuille(moments.length, 2 * moments.length)]
      WIND_UNIFORMS.uWind.value.set(1, 0)
      // The first pass frames the whole model, the second a ball of 22 cm radius; being the outer
      // loop, it fills the sheet row by row.
      for (const focus of [undefined, new Sphere(new Vector3(-0.66, 1.72, 0.08), 0.22)]) {
        for (const t of moments) {
          // The two clocks are separate uniforms and must agree, or parts that follow different
          // ones would show different moments in one picture.
          flameTime.value = WIND_UNIFORMS.uTime.value = t
          sheet.poser(portrait(renderer, model, 0, focus), `${t} s`)
        }
      }
      return { image: sheet.canvas }
    },
  },
  cour: {
    texte: 'a yard by grey day',
    exemple: 'vues=20,1.7,13,20,1,20',
    // Only the light and the views come from the query; weather and wind are fixed here, so sheets
    // with the same query share them.
    montrer: (question, renderer) =>
      tour(
        yard({ lumiere: question.get('lumiere') ?? 'jour', meteo: 'nuageux', vent: 50 }),
        question.get('vues') ?? '20,1.7,13,20,1,20',
        renderer,
      ),
  },
  rituel: {
    texte: 'the ritual place by night',
    exemple: 'vues=30,1.7,48,30,3.5,30;21.5,1.7,32.5,30,3,30',
    // The default holds two views parted by a semicolon, which `tour` sets side by side.
    montrer: (question, renderer) =>
      tour(
        ritualPlace({}, { lumiere: question.get('lumiere') ?? 'nuit', vent: 40 }),
        question.get('vues') ?? '30,1.7,48,30,3.5,30;21.5,1.7,32.5,30,3,30',
        renderer,
      ),
  },
} satisfies Planche
