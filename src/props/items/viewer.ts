// The inventory's showcase: one item swaying on a small transparent canvas, with a renderer of its own.
// Until its model is there, and whenever none can be shown, the item's icon stays in its place.

import {
  Box3,
  DirectionalLight,
  Group,
  HemisphereLight,
  type Object3D,
  PerspectiveCamera,
  Scene,
  SRGBColorSpace,
  Vector2,
  Vector3,
  WebGLRenderer,
} from 'three'
import { DEGREES } from '../../shared/maths'
import { retroSnapUniform } from '../../world/render/snap'

const VIEWER_SIZE = 200
const FIELD_OF_VIEW = 28
const ELEVATION = 8 * DEGREES
/** Half the view's height, in the item's widths or heights. */
const FRAMING = 0.56

/** A warm key, a cool fill, and red from behind. */
const LIGHTS = [
  { colour: '#fff1dc', intensity: 2.4, at: [-2.2, 2.6, 3] },
  { colour: '#9fb0d8', intensity: 0.7, at: [3, 0.4, 1.6] },
  { colour: '#ff5a3c', intensity: 1.6, at: [0.6, 2.2, -3.2] },
]

type Shown = Object3D | null | undefined

const _worldSnap = new Vector2()

export class InventoryViewer {
  r: WebGLRenderer | null = null
  raf = 0
  /** Grows with every showing and closing: a late model or an old loop that holds another one stops. */
  jeton = 0
  readonly scene = new Scene()
  readonly cam = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.01, 50)
  readonly pivot = new Group()

  init(): boolean {
    if (this.r) return true
    const canvas = document.createElement('canvas')
    canvas.className = 'vitrine'
    try {
      this.r = new WebGLRenderer({ canvas, alpha: true, antialias: false, powerPreference: 'low-power' })
    } catch (error) {
      console.warn("vue 3D de l'inventaire indisponible", (error as Error).message)
      return false
    }
    this.r.setPixelRatio(1)
    this.r.setSize(VIEWER_SIZE, VIEWER_SIZE, false)
    this.r.setClearColor('#000000', 0)
    this.r.outputColorSpace = SRGBColorSpace
    for (const { colour, intensity, at } of LIGHTS) {
      const light = new DirectionalLight(colour, intensity)
      light.position.fromArray(at)
      this.scene.add(light)
    }
    this.scene.add(new HemisphereLight('#c8c0d0', '#2a1210', 0.9), this.pivot)
    return true
  }

  /** Shows a model inside `element`, in place of the `icon` that is there. */
  montrer(element: HTMLElement, model: Shown | Promise<Shown>, icon?: HTMLElement | null): void {
    this.arreter()
    const token = ++this.jeton
    const show = (arrived: Shown) => {
      if (token !== this.jeton || !arrived || !element.isConnected || !this.init()) return
      const canvas = this.r!.domElement
      this.poser(arrived)
      element.append(canvas)
      this.dessiner(0)
      canvas.style.display = ''
      if (icon) icon.style.display = 'none'
      this.sway(token, canvas)
    }
    if (model instanceof Promise) model.then(show)
    else show(model)
  }

  /** Puts a clone on the pivot, turned to its view and centred, and frames it. */
  poser(model: Object3D): void {
    const turned = new Group().add(model.clone())
    if (model.userData.vue) turned.quaternion.copy(model.userData.vue)
    this.pivot.clear().add(turned)
    this.pivot.rotation.set(0, 0, 0)
    this.pivot.updateMatrixWorld(true)
    const box = new Box3().setFromObject(turned, true)
    turned.position.sub(box.getCenter(new Vector3()))
    const { x, y, z } = box.getSize(new Vector3())
    const distance = (Math.max(x, y) * FRAMING) / Math.tan((FIELD_OF_VIEW / 2) * DEGREES) + z / 2
    this.cam.position.set(0, distance * Math.sin(ELEVATION), distance * Math.cos(ELEVATION))
    this.cam.near = distance / 20
    this.cam.far = 4 * distance
    this.cam.lookAt(0, 0, 0)
    this.cam.updateProjectionMatrix()
  }

  /** One frame, `t` seconds into the showing. */
  dessiner(t: number): void {
    this.pivot.rotation.set(Math.sin(0.43 * t + 1) * 3 * DEGREES, Math.sin(0.7 * t) * 10 * DEGREES, 0)
    const snap = retroSnapUniform.value
    _worldSnap.copy(snap)
    if (snap.x > 0) snap.setScalar(VIEWER_SIZE / 2)
    this.r?.render(this.scene, this.cam)
    snap.copy(_worldSnap)
  }

  arreter(token = this.jeton): void {
    if (token !== this.jeton) return
    cancelAnimationFrame(this.raf)
    this.raf = 0
    this.r?.domElement.remove()
    this.pivot.clear()
  }

  fermer(): void {
    this.jeton++
    this.arreter()
  }

  /** Runs until another showing begins, or the canvas is hidden with its panel. */
  private sway(token: number, canvas: HTMLCanvasElement): void {
    const start = performance.now()
    const frame = () => {
      if (token !== this.jeton || !canvas.isConnected || canvas.getClientRects().length === 0)
        return this.arreter(token)
      this.dessiner((performance.now() - start) / 1000)
      this.raf = requestAnimationFrame(frame)
    }
    this.raf = requestAnimationFrame(frame)
  }
}

export const inventoryViewer = new InventoryViewer()
