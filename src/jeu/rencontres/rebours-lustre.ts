// The hall's chandelier: taken out of the world's instances, it trembles on its chain and comes down.
import { Box3, Group, type InstancedMesh, Matrix4, Mesh, Vector3 } from 'three'
import type { MapItem, MapWorld } from '../../world/types'
import { PESANTEUR } from './decor'

/** Metres of height from which a piece is the chain, and stays; seconds that it trembles. */
const LUSTRE = { chaine: 2, tremble: 1.2 }
const RIEN = new Matrix4().makeScale(0, 0, 0)

export class Lustre {
  landed = false
  private age = 0
  private vitesse = 0

  /** `bas`: the pivot's height at the end of the fall. */
  private constructor(
    readonly pivot: Group,
    readonly sol: number,
    private readonly bas: number,
  ) {}

  /** Null when the world has no piece of it that could fall. */
  static decrocher(W: MapWorld, item: MapItem, sol: number): Lustre | null {
    const pieces = detacher(W, item.id)
    if (!pieces.length) return null
    const boite = new Box3()
    for (const piece of pieces) boite.expandByObject(piece)
    const pivot = new Group()
    pivot.position.set(item.x, boite.min.y, item.y)
    W.group.add(pivot)
    for (const piece of pieces) pivot.attach(piece)
    return new Lustre(pivot, sol, boite.min.y - Math.max(0.5, boite.min.y - sol - 0.02))
  }

  /** True in the frame in which it lands. */
  update(step: number): boolean {
    if (this.landed) return false
    const { position, rotation } = this.pivot
    this.age += step
    rotation.z = 0.01 * Math.sin(9 * this.age)
    if (this.age < LUSTRE.tremble) return false
    this.vitesse += PESANTEUR * step
    position.y -= this.vitesse * step
    if (position.y > this.bas) return false
    position.y = this.bas + 0.06
    rotation.set(-0.05, 0, 0.09)
    this.landed = true
    return true
  }
}

/** Meshes of their own, in the world, for the item's instances; those shrink to nothing. */
function detacher({ group }: MapWorld, id: string): Mesh[] {
  const pieces: Mesh[] = []
  group.traverse(object => {
    const lot = object as InstancedMesh
    const ids: (string | null)[] = (lot.isInstancedMesh && lot.userData.ids) || []
    for (const [i, sien] of ids.entries()) {
      if (sien !== id) continue
      const piece = new Mesh(lot.geometry, lot.material)
      const place = new Matrix4()
      lot.getMatrixAt(i, place)
      piece.applyMatrix4(place.premultiply(lot.matrixWorld))
      if (new Box3().setFromObject(piece).getSize(new Vector3()).y > LUSTRE.chaine) continue
      piece.castShadow = true
      pieces.push(piece)
      lot.setMatrixAt(i, RIEN)
      lot.instanceMatrix.needsUpdate = true
    }
  })
  return pieces
}
