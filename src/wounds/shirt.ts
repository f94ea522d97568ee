// What a body wears under its jacket, around the waist: where hem and belt part as it bends back, one sees this,
// and not its guts. Channels go through it.
import { BufferGeometry, Float32BufferAttribute, MeshLambertMaterial, Uint16BufferAttribute } from 'three'
import { BONE_INDEX } from '../characters/rig'
import type { Character } from '../characters/types'
import { smoothstep, TAU } from '../shared/maths'
import type { CavityMap } from './cavity-map'
import { organMesh } from './organ-material'
import type { InteriorPart } from './types'

/** Metres below and above the waist, and between two rows. */
const [BELOW, ABOVE, ROW] = [0.1, 0.12, 0.02]
const SECTORS = 24
/** Under the skin, or what is painted on it. */
const UNDER = 0.012

let _toile: MeshLambertMaterial | null = null

export function shirtPart(character: Character, map: CavityMap): InteriorPart {
  _toile ??= new MeshLambertMaterial({ name: 'chemise', color: '#2c221b' })
  const waist = character.rig.J.waist!.y
  const rows = Math.round((BELOW + ABOVE) / ROW) + 1
  const position: number[] = []
  const skinIndex: number[] = []
  const skinWeight: number[] = []
  const index: number[] = []
  for (let row = 0; row < rows; row++) {
    const y = waist - BELOW + row * ROW
    const up = smoothstep(waist - 0.05, waist + 0.05, y)
    for (let i = 0; i < SECTORS; i++) {
      const angle = (TAU * i) / SECTORS
      const r = map.rTh(y, angle) - UNDER
      position.push(Math.sin(angle) * r, y, map.cz(y) + Math.cos(angle) * r)
      skinIndex.push(BONE_INDEX.hips!, BONE_INDEX.spine!, 0, 0)
      skinWeight.push(1 - up, up, 0, 0)
      const [a, b] = [row * SECTORS + i, row * SECTORS + ((i + 1) % SECTORS)]
      if (row + 1 < rows) index.push(a, b, b + SECTORS, a, b + SECTORS, a + SECTORS)
    }
  }
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new Float32BufferAttribute(position, 3))
  geometry.setAttribute('skinIndex', new Uint16BufferAttribute(skinIndex, 4))
  geometry.setAttribute('skinWeight', new Float32BufferAttribute(skinWeight, 4))
  geometry.setIndex(index)
  geometry.computeVertexNormals()
  const mesh = organMesh(character, geometry, 'chemise', _toile)
  const dispose = () => {
    if (mesh.geometry !== geometry) mesh.geometry.dispose()
    geometry.dispose()
  }
  return { name: 'chemise', mesh, dispose }
}
