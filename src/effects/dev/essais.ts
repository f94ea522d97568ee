// Small worlds and things for the effects' tests and looking page.

import {
  Bone,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  Mesh,
  MeshLambertMaterial,
  PerspectiveCamera,
  Points,
  PointsMaterial,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import type { Character } from '../../characters/types'
import { newItem, newMap } from '../../world/map-model'
import type { MapDocument, MapWorld } from '../../world/types'
import { shapeRags, stepRags } from '../air/tissus'
import type { EmberFire, PostfxHost, RagGroup } from '../types'

export const GROUND_HEIGHT = 1

/** 32 m square, level, of one ground, in heavy rain; a road runs north along x = 16. */
export function rainyMap(ground = 'herbe', changes: Partial<MapDocument> = {}): MapDocument {
  const map = newMap('exterieur', { id: 'ext-pluie', size: [32, 32] })
  map.terrain!.height.fill(GROUND_HEIGHT)
  map.terrain!.ground.fill(map.grounds!.indexOf(ground))
  const road = newItem('path', {
    id: 'pat-route',
    kind: 'route',
    width: 6,
    pts: [
      [16, 2],
      [16, 30],
    ],
  })
  return { ...map, meteo: 'pluie', meteoForce: 100, items: [road], ...changes }
}

/** All that the simulations ask of a world. */
export function bareWorld(): MapWorld {
  return { group: new Group(), anims: [], pushers: [] } as unknown as MapWorld
}

export function advance(world: MapWorld, elapsed: number, step: number): void {
  for (const anim of world.anims) anim(elapsed, step)
}

/** Strips a metre long, on a rope along x at 1.8 m. */
export function ragGroup(world: MapWorld, xs: number[], fire: RagGroup['fire'] = null): RagGroup {
  const list = xs.map((x, i) => ({
    T: new Vector3(x, 1.8, 0),
    ax: new Vector3(1, 0, 0),
    w: 0.2,
    h: 1,
    sh: 1 / 3,
    ph: 17 * i,
  }))
  const P = new Float32Array(list.flatMap(({ T, sh }) => [0, 1, 2, 3].flatMap(j => [T.x, T.y - j * sh, T.z])))
  const geometry = new BufferGeometry().setAttribute(
    'position',
    new BufferAttribute(new Float32Array(54 * xs.length), 3),
  )
  const mesh = new Mesh(
    geometry,
    new MeshLambertMaterial({ color: '#8a2a20', side: DoubleSide, flatShading: true }),
  )
  const group: RagGroup = {
    ...{ list, mesh, P, Q: P.slice(), fire },
    ...{ cn: 4.5, fl: 3.5, wk: 1, tk: 1, ground: 0 },
    cpu: (t, step) => stepRags(world, group, t, step),
  }
  shapeRags(group)
  world.group.add(mesh)
  return group
}

/** Its embers are all born in the first step. */
export function emberFire(world: MapWorld, base: Vector3, count: number): EmberFire {
  const geometry = new BufferGeometry()
  for (const name of ['position', 'color'])
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(3 * count), 3))
  const points = new Points(geometry, new PointsMaterial({ size: 0.06, vertexColors: true }))
  points.frustumCulled = false
  world.group.add(points)
  const life = Array.from({ length: count }, () => ({ t: 0, life: 0, p: new Vector3(), v: new Vector3() }))
  return { points, life, base, r: 0.5, h: 2 }
}

/** Nothing but the named bones, which a test moves itself, and a material. */
export function puppet(...names: string[]): Character {
  const bones = Object.fromEntries(names.map(name => [name, new Bone()]))
  const root = new Group()
  for (const bone of Object.values(bones)) root.add(bone)
  return { root, bones, mesh: new Mesh(undefined, new MeshLambertMaterial()) } as unknown as Character
}

/** What the engine is to the finishing stages; `afterScene` ends its frame. */
export function screenHost(w: number, h: number, afterScene?: (host: PostfxHost) => void): PostfxHost {
  const renderer = new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true })
  const container = { clientWidth: w, clientHeight: h } as HTMLElement
  const vp: PostfxHost['vp'] = {
    ...{ renderer, container, scene: new Scene(), camera: new PerspectiveCamera(60, w / h, 0.05, 200) },
    retro: false,
    resize() {
      renderer.setPixelRatio(vp.retro ? 0.33 : 1)
      renderer.setSize(w, h)
    },
  }
  const render = () => {
    renderer.render(vp.scene, vp.camera)
    afterScene?.(host)
  }
  const setRetro = (on: boolean) => void Object.assign(vp, { retro: on }).resize()
  const host: PostfxHost = { vp, setRetro, state: { shots: 0 }, focus: { render, aa: true, eyes: false } }
  vp.resize()
  return host
}

/** Red, green and blue of every pixel of the canvas, from the bottom row up. */
export function readCanvas(renderer: WebGLRenderer): number[][] {
  const gl = renderer.getContext()
  const bytes = new Uint8Array(4 * gl.drawingBufferWidth * gl.drawingBufferHeight)
  gl.readPixels(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight, gl.RGBA, gl.UNSIGNED_BYTE, bytes)
  return Array.from({ length: bytes.length / 4 }, (_, i) => [
    bytes[4 * i],
    bytes[4 * i + 1],
    bytes[4 * i + 2],
  ])
}

/** The smallest network: one layer of 144 bytes that adds nothing to the colour. */
export const IDENTITY_LAYER = {
  nom: 'sortie',
  a: 'entree',
  cin: 8,
  cout: 3,
  k: 1,
  pas: 1,
  act: 'residu',
  w: 0,
}

/** An address for `charger`. */
export function modelAddress(model: object, weights: ArrayLike<number> = new Float32Array(36)): string {
  const poids = URL.createObjectURL(new Blob([Float32Array.from(weights)]))
  return URL.createObjectURL(new Blob([JSON.stringify({ poids, ...model })]))
}
