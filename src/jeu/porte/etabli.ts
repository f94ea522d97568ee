// The bench on which the door's set is put together: parts with flat faces and textures projected along the axes.
import {
  BufferAttribute,
  type BufferGeometry,
  ExtrudeGeometry,
  type Group,
  type Material,
  Mesh,
  type Shape,
} from 'three'
import { box } from '../../shared/shapes'
import type { DoorMaterials } from './matieres'

/** From, to: in either order, so that a part can be mirrored by a sign. */
export type Bornes = readonly [number, number]

export const COTES = [-1, 1] as const

export class Etabli {
  constructor(
    readonly groupe: Group,
    readonly m: DoorMaterials,
  ) {}

  /** The texture repeats every `echelle` metres. */
  piece(forme: BufferGeometry, material: Material, echelle = 1): void {
    const geometry = forme.index ? forme.toNonIndexed() : forme
    geometry.computeVertexNormals()
    const { position, normal } = geometry.attributes
    const uv = new BufferAttribute(new Float32Array(2 * position.count), 2)
    for (let i = 0; i < position.count; i++) {
      const [x, y, z] = [position.getX(i) / echelle, position.getY(i) / echelle, position.getZ(i) / echelle]
      const [nx, ny, nz] = [normal.getX(i), normal.getY(i), normal.getZ(i)].map(Math.abs)
      if (ny >= nx && ny >= nz) uv.setXY(i, x, z)
      else uv.setXY(i, nx >= nz ? z : x, y)
    }
    this.groupe.add(new Mesh(geometry.setAttribute('uv', uv), material))
  }

  boite(x: Bornes, y: Bornes, z: Bornes, material: Material, echelle = 1): void {
    const [[x0, x1], [y0, y1], [z0, z1]] = [x, y, z].map(bornes => bornes.toSorted((a, b) => a - b))
    this.piece(box(x0, x1, y0, y1, z0, z1), material, echelle)
  }

  /** Four strips round a rectangle, from `dedans` inside its edge to `dehors` outside. */
  cadre(
    [x0, x1]: Bornes,
    [y0, y1]: Bornes,
    z: Bornes,
    [dedans, dehors]: Bornes,
    material: Material,
    echelle: number,
  ): void {
    for (const y of [
      [y0 - dehors, y0 + dedans],
      [y1 - dedans, y1 + dehors],
    ] as const)
      this.boite([x0 - dehors, x1 + dehors], y, z, material, echelle)
    for (const x of [
      [x0 - dehors, x0 + dedans],
      [x1 - dedans, x1 + dehors],
    ] as const)
      this.boite(x, [y0 + dedans, y1 - dedans], z, material, echelle)
  }

  /** The cross of two bars that divides a pane. */
  croisillon(x: Bornes, y: Bornes, z: Bornes, material: Material): void {
    this.boite(autour((x[0] + x[1]) / 2, 0.015), y, z, material, 0.6)
    this.boite(x, autour((y[0] + y[1]) / 2, 0.015), z, material, 0.6)
  }

  profil(contour: Shape, [z0, z1]: Bornes, curveSegments: number, material: Material, echelle: number): void {
    const forme = new ExtrudeGeometry(contour, { depth: z1 - z0, bevelEnabled: false, curveSegments })
    this.piece(forme.translate(0, 0, z0), material, echelle)
  }
}

export function autour(centre: number, demi: number): Bornes {
  return [centre - demi, centre + demi]
}
