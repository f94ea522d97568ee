// What a map costs: to build, by its number of items, and to draw, beside the same triangles without a world.
import {
  BufferAttribute,
  BufferGeometry,
  type InstancedMesh,
  type Material,
  Matrix4,
  Mesh,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { type Banc, duree, type Mesure, mediane } from '../../shared/banc'
import { rng } from '../../shared/random'
import { buildExterior } from '../build'
import { newItem, newMap } from '../map-model'
import { setRenderMode } from '../models/catalog'
import type { MapDocument, MapItem, MapWorld, Point2 } from '../types'

const COTE = 200
/** Metres between vertices: coarse, so that the items are what takes time. */
const PAS = 4
/**
 * Ten places, repeated. The rare types take over places that would be trees, so fifty items hold
 * 22 trees, 10 props, 5 each of bush, fence and rock, and 3 rare ones. 250, 500 and 1000 are
 * multiples of fifty and share these proportions.
 */
const MELANGE = ['tree', 'prop', 'tree', 'bush', 'fence', 'tree', 'rock', 'prop', 'tree', 'tree']

/** One of each in fifty. */
const RARES = new Map([
  [9, 'item'],
  [29, 'light'],
  [49, 'building'],
])

/** The same mix on the same ground, whatever the number. */
function carteDe(nombre: number): MapDocument {
  const hasard = rng(nombre)
  // One more vertex than there are steps: 200 / 4 + 1 = 51 a side, so 2601 heights.
  const cols = COTE / PAS + 1
  const height = Array.from(
    { length: cols * cols },
    (_, i) => Math.sin((i % cols) / 9) + Math.sin(i / cols / 7),
  )
  const items: MapItem[] = []
  for (let i = 0; i < nombre; i++) {
    // Draws from 0 to 1 put the start between 5 and 190, so a fence, which runs 5 m further, still
    // ends inside the 200 m.
    const x = 5 + hasard() * (COTE - 15)
    const y = 5 + hasard() * (COTE - 15)
    const pts: Point2[] = [
      [x, y],
      [x + 5, y + 4],
    ]
    const type = RARES.get(i % 50) ?? MELANGE[i % MELANGE.length]
    const place = type === 'fence' ? { pts } : { x, y }
    items.push(newItem(type, { id: `${type}-${i}`, ...place }))
  }
  const terrain = { step: PAS, cols, rows: cols, height, ground: [] }
  return { ...newMap(), id: `banc-${nombre}`, size: [COTE, COTE], terrain, items }
}

/** Every visible triangle of the world, one mesh for each material. */
function aplatir(world: MapWorld): Scene {
  // For each material, three flat lists: positions, texture coordinates and colours. They must
  // grow in step, one entry per vertex, since meshes with different attributes are joined in them.
  const piles = new Map<Material, number[][]>()
  const matrice = new Matrix4()
  const sommet = new Vector3()
  // The world hasn't been rendered yet at this point, so its matrices have to be brought up to
  // date by hand before they are read.
  world.group.updateMatrixWorld(true)
  world.group.traverseVisible(objet => {
    const maille = objet as InstancedMesh
    if (!maille.isMesh) return
    const { index, attributes } = maille.geometry
    const materiau = maille.material as Material
    let pile = piles.get(materiau)
    if (!pile) piles.set(materiau, (pile = [[], [], []]))
    for (let n = 0; n < (maille.isInstancedMesh ? maille.count : 1); n++) {
      matrice.copy(maille.matrixWorld)
      if (maille.isInstancedMesh) {
        maille.getMatrixAt(n, matrice)
        // An instance's matrix is relative to its mesh; multiplying the mesh's own from the left
        // brings it into the world.
        matrice.premultiply(maille.matrixWorld)
      }
      for (let i = 0; i < (index ?? attributes.position).count; i++) {
        // Indexed vertices are written out once per use, so the result needs no index and each
        // three entries are a triangle.
        const k = index ? index.getX(i) : i
        sommet.fromBufferAttribute(attributes.position, k).applyMatrix4(matrice)
        pile[0].push(sommet.x, sommet.y, sommet.z)
        pile[1].push(attributes.uv?.getX(k) ?? 0, attributes.uv?.getY(k) ?? 0)
        const couleur = attributes.color
        // White where a mesh has no colours, which leaves the material's colour as it is.
        pile[2].push(couleur?.getX(k) ?? 1, couleur?.getY(k) ?? 1, couleur?.getZ(k) ?? 1)
      }
    }
  })
  const scene = new Scene()
  for (const [materiau, [position, uv, color]] of piles) {
    const forme = new BufferGeometry()
    forme.setAttribute('position', new BufferAttribute(new Float32Array(position), 3))
    forme.setAttribute('uv', new BufferAttribute(new Float32Array(uv), 2))
    forme.setAttribute('color', new BufferAttribute(new Float32Array(color), 3))
    forme.computeVertexNormals()
    scene.add(new Mesh(forme, materiau))
  }
  // Cloned, because adding a lamp to this scene would take it away from its parent in the world.
  for (const lampe of world.lights) scene.add(lampe.clone())
  return scene
}

/**
 * Times the synchronous call alone. For a render this is mostly the work of issuing the draws, as
 * the graphics card may still be busy when it returns.
 */
function chrono(appel: () => unknown): number {
  const debut = performance.now()
  appel()
  return performance.now() - debut
}

export default {
  ou: 'page',
  async mesurer() {
    setRenderMode('esquisse')
    const mesures: Mesure[] = []
    const parElement: number[] = []
    buildExterior(carteDe(1000)) // shapes that are made once for all maps
    for (const nombre of [250, 500, 1000]) {
      const temps = await duree(() => buildExterior(carteDe(nombre)), { fois: 7 })
      parElement.push(temps / nombre)
      mesures.push({ nom: `build, ${nombre} items`, valeur: temps, unite: 'ms' })
    }
    // Near 1 when the cost grows in line with the number of items. With 20 ms for 250 and 100 ms
    // for 1000 it would be 0.1 / 0.08 = 1.25, above the maximum.
    mesures.push({
      nom: 'build time per item, 1000 beside 250',
      valeur: parElement[2] / parElement[0],
      max: 1.15,
    })

    const world = buildExterior(carteDe(1000))
    const scene = new Scene().add(world.group)
    const camera = new PerspectiveCamera(62, 16 / 9, 0.05, 1200)
    camera.position.set(COTE / 2, 4, COTE - 10)
    camera.lookAt(COTE / 2, 0, COTE / 2)
    world.camPos = camera.position
    // Flattened before any animation has run, so the copy keeps the pose in which the world was
    // built.
    const nu = aplatir(world)
    // so small that the graphics card has next to nothing to fill
    const renderer = new WebGLRenderer()
    renderer.setSize(16, 9)
    const dessiner = (quoi: Scene) => {
      renderer.render(quoi, camera)
      // three.js resets this counter at each render, so it holds the draws of this one alone.
      return renderer.info.render.calls
    }
    const gl = renderer.getContext()
    const pixel = new Uint8Array(4)
    /** Programs compiled, and nothing left in the queue of the graphics card. */
    const vider = (quoi: Scene) => {
      dessiner(quoi)
      // Reading a pixel back makes the browser wait until the drawing is done; otherwise leftover
      // work could spill into the next timing.
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
    }
    let t = 0
    const jeu: number[] = []
    const seul: number[] = []
    // The two scenes take turns, so that a slowdown of the machine during the run weighs on both.
    for (let tour = 0; tour < 60; tour++) {
      vider(scene)
      jeu.push(
        chrono(() => {
          // Time advances by a fixed sixtieth of a second, whatever the real frame took, so the
          // animations get the same steps in every run.
          t += 1 / 60
          for (const anim of world.anims) anim(t, 1 / 60)
          dessiner(scene)
        }),
      )
      vider(nu)
      seul.push(chrono(() => dessiner(nu)))
    }
    const dessins = [dessiner(scene), dessiner(nu)]
    mesures.push(
      { nom: 'frame of the world', valeur: mediane(jeu), unite: 'ms' },
      { nom: 'bare render of the same triangles', valeur: mediane(seul), unite: 'ms' },
      { nom: 'draws of the world', valeur: dessins[0] },
      { nom: 'draws beside the bare render', valeur: dessins[0] / dessins[1], max: 6 },
    )
    renderer.dispose()
    return mesures
  },
} satisfies Banc
