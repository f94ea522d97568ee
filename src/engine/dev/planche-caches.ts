// What the engine leaves out of the picture, checked on the looking page: the same views drawn whole and culled.
import { type Light, type PointLight, Vector3 } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { rng } from '../../shared/random'
import { insidePolygon, polygonEdgeDistance } from '../../world/geo'
import { retroSnapUniform } from '../../world/render/snap'
import { Viewport } from '../../world/render/viewport'
import type { MapDocument } from '../../world/types'
import { enterWorld } from '../level/load-map'
import type { WorldRuntime } from '../types'

const SIZE = [320, 180] as const
/** Sum of the three channels from which a pixel counts as different. */
const DIFFERENT = 12

export interface View {
  eye: [number, number, number]
  /** Radians. */
  yaw: number
  pitch: number
}
export interface Difference {
  view: View
  pixels: number
  /** Draws and triangles, culled and whole. */
  draws: [number, number]
  triangles: [number, number]
}

/** A map on a stage that draws only when it is asked to. */
export class CullingCheck {
  readonly vp: Viewport
  readonly world: WorldRuntime
  /**
   * Where he stands: `world.follow` hands out this same vector, so `draw` moves him by writing
   * into it.
   */
  readonly dada = new Vector3()
  private readonly lights: PointLight[] = []

  constructor(map: MapDocument) {
    const container = document.createElement('div')
    container.style.cssText = `width:${SIZE[0]}px;height:${SIZE[1]}px`
    document.body.append(container)
    this.vp = new Viewport(container, { orbit: false })
    const { vp } = this
    vp.renderer.setAnimationLoop(null)
    vp.renderer.setPixelRatio(1)
    vp.renderer.setSize(...SIZE)
    vp.camera.fov = 40
    vp.camera.aspect = SIZE[0] / SIZE[1]
    vp.scene.add(vp.lights.key.target)
    this.world = enterWorld(map, vp)
    this.world.follow = () => this.dada
    // its shadows change with time, not with what is culled
    if (this.world.W.couches) this.world.W.couches.actif = false
    // Only the lights that cast shadows are kept, because `draw` switches the shadow map of each
    // by hand.
    vp.scene.traverse(object => {
      if ((object as Light).isLight && object.castShadow) this.lights.push(object as PointLight)
    })
    // coarse, since all are drawn for every picture
    for (const { shadow } of this.lights) shadow.mapSize.set(256, 256)
  }

  /** The picture from a place, with the shadows drawn anew; and what it takes without them. */
  draw({ eye, yaw, pitch }: View, culled: boolean): { pixels: Uint8Array; calls: number; triangles: number } {
    const { vp, world } = this
    const { renderer, scene, camera } = vp
    const { W } = world
    // Both pictures of a view go through the same steps and differ in these switches alone; a map
    // without one of the caches has nothing to switch there.
    for (const culling of [W.seaux, W.etages, W.vues]) if (culling) culling.actif = culled
    // The figure's origin lies 1.6 below the eye: an eye at height 2.3 puts it at 0.7.
    this.dada.set(eye[0], eye[1] - 1.6, eye[2])
    camera.position.set(...eye)
    // Turning about the vertical first and tilting afterwards keeps the horizon level at any yaw.
    camera.rotation.set(pitch, yaw, 0, 'YXZ')
    world.placeLights(this.dada)
    world.update(1, 0)
    const render = (shadows: boolean) => {
      for (const { shadow } of this.lights) {
        shadow.autoUpdate = false
        shadow.needsUpdate = shadows
      }
      renderer.render(scene, camera)
    }
    // The first render leaves the shadow maps alone, so its counts hold just the view itself. They
    // are read before the second render, which starts the renderer's counters anew and draws the
    // shadow maps for the picture that is compared.
    render(false)
    const { calls, triangles } = renderer.info.render
    render(true)
    const gl = renderer.getContext()
    const pixels = new Uint8Array(SIZE[0] * SIZE[1] * 4)
    // Read in the same turn as the render, since the browser may empty the canvas's buffer once
    // the frame is shown. The rows come bottom first.
    gl.readPixels(0, 0, ...SIZE, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    return { pixels, calls, triangles }
  }

  compare(view: View): Difference & { whole: Uint8Array; culled: Uint8Array } {
    const whole = this.draw(view, false)
    const culled = this.draw(view, true)
    let pixels = 0
    // Four bytes a pixel, of which the last, alpha, is passed over. Differences of 4, 4 and 4 add
    // up to 12 and count; 5, 6 and 0 make 11 and don't.
    for (let i = 0; i < whole.pixels.length; i += 4) {
      let sum = 0
      for (let c = i; c < i + 3; c++) sum += Math.abs(whole.pixels[c] - culled.pixels[c])
      if (sum >= DIFFERENT) pixels++
    }
    return {
      view,
      pixels,
      draws: [culled.calls, whole.calls],
      triangles: [culled.triangles, whole.triangles],
      whole: whole.pixels,
      culled: culled.pixels,
    }
  }

  dispose(): void {
    this.vp.dispose()
    this.vp.container.remove()
  }
}

/** Places where a camera may be: in every room, or all over the ground. */
export function viewsOf({ W, ground }: WorldRuntime, count: number, seed = 1): View[] {
  const random = rng(seed)
  const rooms = W.vues?.pieces.cells
  const views: View[] = []
  while (views.length < count) {
    // Rooms take turns: with three of them, views 0 to 3 go to rooms 0, 1, 2 and 0. A point that
    // is turned down adds no view, so the same room is tried again.
    const room = rooms?.[views.length % rooms.length]
    // Without rooms it is the ground less a border of 2: a side of 40 gives 2 to 38.
    const [x0, z0, x1, z1] = room?.bb ?? [2, 2, W.size[0] - 2, W.size[1] - 2]
    const x = x0 + (x1 - x0) * random()
    const z = z0 + (z1 - z0) * random()
    // no camera gets into a wall
    if (room && (!insidePolygon(room.pts, x, z) || polygonEdgeDistance(room.pts, x, z) < 0.25)) continue
    // The eye ends up between 0.7 and 2.1 above this height, and the pitch within 0.35 radians of
    // level.
    const height = ground(x, z, room ? room.y0 : undefined)
    views.push({
      eye: [x, height + 0.7 + 1.4 * random(), z],
      yaw: 2 * Math.PI * random(),
      pitch: 0.7 * (random() - 0.5),
    })
  }
  return views
}

/** Without the marks of what the game brings itself, which it hides. */
const MARKS: ReadonlySet<string> = new Set(['trigger', 'monster', 'npc'])

export async function readMap(id: string): Promise<MapDocument> {
  const map: MapDocument = await (await fetch(`worlds/${id}.json`)).json()
  return { ...map, items: map.items.filter(({ type }) => !MARKS.has(type)) }
}

function imageOf(pixels: Uint8Array): ImageData {
  const [w, h] = SIZE
  const image = new ImageData(w, h)
  // The canvas starts at the top and WebGL at the bottom, so the rows are turned over: row 0 of
  // the image comes from row 179 of the pixels.
  for (let y = 0; y < h; y++) image.data.set(pixels.subarray((h - 1 - y) * w * 4, (h - y) * w * 4), y * w * 4)
  return image
}

const mean = (values: number[]) => Math.round(values.reduce((a, b) => a + b, 0) / values.length)

export default {
  caches: {
    texte: 'the views of a map that differ most when it is culled: whole, and culled',
    exemple: ['carte=int-essai&vues=60', 'carte=ext-essai&vues=40'],
    montrer: async question => {
      const check = new CullingCheck(await readMap(question.get('carte') ?? 'int-essai'))
      retroSnapUniform.value.set(0, 0)
      const views = viewsOf(
        check.world,
        Number(question.get('vues') ?? 40),
        Number(question.get('graine') ?? 1),
      )
      // These pictures are thrown away: first draws also compile shaders and upload textures, and
      // the comparison starts after that.
      for (let i = 0; i < 13; i++) check.draw(views[0], true)
      const found = views.map(view => check.compare(view))
      const worst = found.toSorted((a, b) => b.pixels - a.pixels).slice(0, 8)
      const { canvas, ctx } = canvas2d(SIZE[0] * 4, SIZE[1] * 4)
      ctx.fillStyle = '#fff'
      worst.forEach(({ whole, culled, pixels, view }, i) => {
        // Two pairs to a row: the fourth view, `i` = 3, has its whole picture at x 640, its culled
        // one at x 960, and both at y 180.
        const x = (i % 2) * 2 * SIZE[0]
        const y = Math.floor(i / 2) * SIZE[1]
        ctx.putImageData(imageOf(whole), x, y)
        ctx.putImageData(imageOf(culled), x + SIZE[0], y)
        const place = [...view.eye, view.yaw, view.pitch].map(n => n.toFixed(1))
        ctx.fillText(`${pixels} px  ${place}`, x + 4, y + 12)
      })
      // Index 0 is the culled value and index 1 the whole one, so the note reads culled / whole.
      const counts = (key: 'draws' | 'triangles') =>
        [0, 1].map(k => mean(found.map(difference => difference[key][k]))).join(' / ')
      const note = `${found.filter(({ pixels }) => pixels).length} of ${found.length} differ · draws ${counts('draws')} · triangles ${counts('triangles')}`
      check.dispose()
      return { image: canvas as HTMLCanvasElement, note }
    },
  },
} satisfies Planche
