// Between the window and the world: what lies under the cursor, and where a point shows.
import { type Camera, Raycaster, Vector2, Vector3 } from 'three'
import type { MapItem, WorldHit } from '../../world/types'
import { LOINTAIN } from './plateau'
import type { ViewerState } from './types'

const _ndc = new Vector2()

export class Viseur {
  readonly raycaster = new Raycaster()

  constructor(
    private readonly S: ViewerState,
    private readonly camera: Camera,
  ) {
    this.raycaster.params.Line.threshold = 0.05
  }

  /** In window pixels; the middle while the pointer is locked or away from the view. */
  curseur(): [x: number, y: number] {
    const { locked, mouse } = this.S
    return locked || !mouse.over ? [innerWidth / 2, innerHeight / 2] : [mouse.x, mouse.y]
  }

  /** From −1 to 1, y up, as every `x` and `y` below. */
  cursorNdc(): [x: number, y: number] {
    const [x, y] = this.curseur()
    return [(2 * x) / innerWidth - 1, 1 - (2 * y) / innerHeight]
  }

  viser(x: number, y: number): Raycaster {
    this.camera.updateMatrixWorld()
    this.raycaster.setFromCamera(_ndc.set(x, y), this.camera)
    this.raycaster.far = LOINTAIN
    return this.raycaster
  }

  pickAt(x: number, y: number): WorldHit | null {
    return this.S.world?.raycast(this.viser(x, y), this.S.floor.sel) ?? null
  }

  itemDe(id?: string | null): MapItem | undefined {
    return id ? this.S.world?.items.get(id) : undefined
  }

  toScreen(point: Vector3): [x: number, y: number] {
    const { x, y } = new Vector3().copy(point).project(this.camera)
    return [((x + 1) / 2) * innerWidth, ((1 - y) / 2) * innerHeight]
  }
}
