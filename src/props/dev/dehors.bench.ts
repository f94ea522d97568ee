// What the finished outdoor world costs: to build and to draw the clearing and a great forest, and how that
// grows with a map's area.
import { HemisphereLight, PerspectiveCamera, Scene, WebGLRenderer } from 'three'
import { type Banc, duree, type Mesure } from '../../shared/banc'
import type { MapDocument } from '../../world/types'
import '../registres'
import { finished, meadow } from './essai-dehors'

const FEW = { fois: 3, pendant: 0, chauffe: 1 }

function forest(side: number): MapDocument {
  const wood = {
    type: 'forest',
    kind: 'mixte',
    pts: [
      [0, 0],
      [side, 0],
      [side, side],
      [0, side],
    ] as [number, number][],
  }
  return meadow(
    [side, side],
    [wood],
    { meteo: 'pluie', fog: 'légère' },
    (x, z) => Math.sin(x / 17) + Math.cos(z / 11),
  )
}

/** From a walker's eye at (x, z), looking at the map's north-west corner. */
async function cost(
  name: string,
  map: MapDocument,
  x: number,
  z: number,
  renderer: WebGLRenderer,
): Promise<Mesure[]> {
  const building = await duree(() => finished({ ...map }), FEW)
  const world = finished({ ...map })
  const camera = new PerspectiveCamera(62, 16 / 9, 0.05, 1200)
  camera.position.set(x, world.walkAt(x, z) + 1.65, z)
  camera.lookAt(0, camera.position.y, 0)
  world.sky!.position.copy(camera.position)
  for (const anim of world.anims) anim(0, 1 / 60)
  renderer.render(new Scene().add(world.group, new HemisphereLight()), camera)
  const { calls, triangles } = renderer.info.render
  return [
    { nom: `${name}: build`, valeur: building, unite: 'ms' },
    { nom: `${name}: draws`, valeur: calls },
    { nom: `${name}: triangles`, valeur: triangles },
  ]
}

export default {
  ou: 'page',
  async mesurer() {
    const renderer = new WebGLRenderer()
    renderer.setSize(160, 90, false)
    const clearing = await cost(
      'clearing',
      await (await fetch('worlds/ext-v3ts4y.json')).json(),
      75,
      70,
      renderer,
    )
    const quarter = await cost('forest of 125 m', forest(125), 62, 62, renderer)
    const whole = await cost('forest of 250 m', forest(250), 125, 125, renderer)
    renderer.dispose()
    // four times the area, and a tenth for the clock's jitter
    const growth = ['build', 'draws', 'triangles'].map((what, i) => ({
      nom: `${what}, 250 m / 125 m`,
      valeur: whole[i].valeur / quarter[i].valeur,
      max: 4.4,
    }))
    return [...clearing, ...quarter, ...whole, ...growth]
  },
} satisfies Banc
