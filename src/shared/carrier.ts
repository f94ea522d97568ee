// What a mark lies on when that may turn or go: a door, a wall that is blown up. The mark follows it without being its
// child, because passes that study the world count children.
import { Matrix4, Object3D } from 'three'

export class Carrier {
  /** How it moved, in the world, when `moved` last said so. */
  readonly by = new Matrix4()
  private readonly last = new Matrix4()

  constructor(readonly object: Object3D) {
    object.updateWorldMatrix(true, false)
    this.last.copy(object.matrixWorld)
  }

  /** Taken out of the scene. What is only hidden may be a storey that this one picture leaves out. */
  get gone(): boolean {
    let top = this.object
    while (top.parent) top = top.parent
    return !('isScene' in top)
  }

  /** Whether it has moved since the last call. */
  moved(): boolean {
    const { object, last, by } = this
    object.updateWorldMatrix(true, false)
    if (object.matrixWorld.equals(last)) return false
    by.copy(last).invert().premultiply(object.matrixWorld)
    last.copy(object.matrixWorld)
    return true
  }
}

/** What never moves again is placed once and for all; everything else may carry marks away. */
export const mayMove = (object: Object3D): boolean => object.matrixAutoUpdate

/**
 * Acts when the scene places its things, just before each drawing: what follows a door would otherwise hang one frame
 * behind it.
 */
export class BeforeDrawing extends Object3D {
  constructor(private readonly act: () => void) {
    super()
    this.matrixAutoUpdate = false
  }

  override updateMatrixWorld(): void {
    this.act()
  }
}
