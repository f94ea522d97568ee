// A stuffed animal from its sculpted mesh: hide, three shells of hair, glass eyes, teeth, tusks or claws.

import {
  BufferAttribute,
  BufferGeometry,
  CylinderGeometry,
  type Material,
  Quaternion,
  SphereGeometry,
  Vector3,
} from 'three'
import { UP } from '../../shared/space'
import { bakeVertexShade } from '../final'
import { type FurnitureBuilder, type Place, stretchBetween } from '../meubles/kit'
import { linearOf, metresOf, projectBoxUv } from '../sculptures/format'
import { type DecodedTrophy, decodeTrophyMesh } from '../sculptures/trophees'
import { glassEyeMaterial, TROPHY_MATERIALS } from './trophee-matieres'

/** By a vertex's region byte: the material, and its texture's repeats a metre. */
const REGIONS = [
  ['fur', 30],
  ['nose', 30],
  ['mouth', 30],
  ['antler', 12],
] as const
const IVORY_SHADE = { y0: 0, y1: 3, dark: 0.85 }

interface TrophyOptions {
  /** Pupils are horizontal slits, as a grazer's. */
  slit?: boolean
  /** The mesh's horns are dark claws, not tusks. */
  claws?: boolean
  /** Factor on the length of the hair. */
  fur?: number
}

/**
 * Adds everything to b and returns the decoded mesh, so that the caller can place a shield by its
 * `plaque` without decoding again. An animal without teeth or horns just skips those loops.
 */
export function addTrophyHead(
  b: FurnitureBuilder,
  key: string,
  { slit = false, claws = false, fur = 1 }: TrophyOptions = {},
): DecodedTrophy {
  const trophy = decodeTrophyMesh(key)
  addHide(b, trophy)
  addFurShells(b, trophy, fur)
  for (const eye of trophy.eyes) addEye(b, eye, trophy.iris, slit)
  for (const [x, y, z, tipX, tipY, tipZ, r] of trophy.teeth ?? []) {
    b.add(
      taperedRodBetween([x, y, z], [tipX, tipY, tipZ], r, 0.18 * r),
      TROPHY_MATERIALS.ivory(),
      IVORY_SHADE,
    )
  }
  for (const [points, r] of trophy.horns ?? []) {
    addHorn(b, points, r, claws ? TROPHY_MATERIALS.claw() : TROPHY_MATERIALS.ivory())
  }
  return trophy
}

function addHide(b: FurnitureBuilder, { v, i, c, ao, r }: DecodedTrophy): void {
  const positions = metresOf(v)
  // Normals are taken from the whole mesh before it is split by material; computed region by
  // region, they would leave a visible crease along each border.
  const normals = vertexNormalsOf(positions, i)
  // Colours have three bytes to a vertex, occlusion one, hence the division of k. The factor runs
  // from 0.51 in a closed fold to 1.6 in the open.
  const colours = Float32Array.from(
    c,
    (byte, k) => linearOf(byte) * (0.32 + 0.68 * (ao[Math.floor(k / 3)] / 255) ** 0.8) * 1.6,
  )
  const triangles = REGIONS.map((): number[] => [])
  for (let t = 0; t < i.length; t += 3) {
    const [first, second, third] = [r[i[t]], r[i[t + 1]], r[i[t + 2]]]
    // A majority vote of the three corners: if first and third agree they win, otherwise the
    // second either matches one of them or all three differ and it decides.
    triangles[first === third ? first : second].push(i[t], i[t + 1], i[t + 2])
  }
  REGIONS.forEach(([material, uvScale], region) => {
    // An empty region must add nothing, or the model would gain a mesh without vertices.
    if (!triangles[region].length) return
    const geo = trophyRegionGeometry(positions, normals, colours, triangles[region], uvScale)
    b.parts.push({ geo, mat: TROPHY_MATERIALS[material]() })
  })
}

function addFurShells(b: FurnitureBuilder, { sv, si, sf, sc }: DecodedTrophy, fur: number): void {
  const roots = metresOf(sv)
  const normals = vertexNormalsOf(roots, si)
  for (let shell = 1; shell <= 3; shell++) {
    const positions = roots.map((root, k) => {
      // The hair length is in millimetres. The shells stand at about 0.22, 0.55 and 0.88 of it:
      // hair of 30 gives 6.5, 16.5 and 26.5 mm.
      const length = (sf[Math.floor(k / 3)] / 1000) * ((shell - 0.35) / 3) * fur
      // Only the y coordinate sags, and more so further out: a quarter of its own length at the
      // third shell, about 6.6 mm in that example. It scales with the length, so fur at 0 leaves
      // the shells on their roots.
      const droop = k % 3 === 1 ? (0.25 * length * shell) / 3 : 0
      return root + normals[k] * length - droop
    })
    const colours = Float32Array.from(sc, byte => linearOf(byte) * (1.25 + 0.18 * shell))
    const geo = trophyRegionGeometry(positions, normals, colours, si, 34)
    b.parts.push({ geo, mat: TROPHY_MATERIALS.shell(shell) })
  }
}

function addEye(b: FurnitureBuilder, eye: readonly number[], iris: string, slit: boolean): void {
  const [x, y, z, radius] = eye
  // An eye holds its centre, its radius, then the direction of its gaze from index 4 on.
  const gaze = new Vector3().fromArray(eye, 4).normalize()
  const side = gaze.clone().cross(UP).normalize()
  const ball = new SphereGeometry(radius, 9, 6).translate(x, y, z).toNonIndexed()
  b.parts.push({ geo: ball, mat: glassEyeMaterial(iris) })

  // Turned from −z, where the animals look: the shortest turn from +z would roll a slit far out of level.
  const pupil = new SphereGeometry(0.52 * radius, 6, 4)
    .scale(slit ? 1.35 : 1, slit ? 0.62 : 1, 0.5)
    .applyQuaternion(new Quaternion().setFromUnitVectors(new Vector3(0, 0, -1), gaze))
    .translate(...new Vector3(x, y, z).addScaledVector(gaze, 0.8 * radius).toArray())
  b.parts.push({ geo: bakeVertexShade(pupil, { y0: 0, y1: 4, dark: 1 }), mat: TROPHY_MATERIALS.pupil() })

  // Forward 0.9, up 0.38 and aside 0.22 of the radius: for a level gaze that is almost exactly one
  // radius from the centre, so the glint sits half out of the ball.
  const glint = new Vector3(x, y + 0.38 * radius, z)
    .addScaledVector(gaze, 0.9 * radius)
    .addScaledVector(side, -0.22 * radius)
  b.add(new SphereGeometry(0.16 * radius, 5, 4).translate(...glint.toArray()), TROPHY_MATERIALS.catch())
}

function addHorn(b: FurnitureBuilder, points: readonly Place[], radius: number, material: Material): void {
  const last = points.length - 1
  // Tapers to a blunt tip, not to nothing. With four points the radii are 1.12, 0.79, 0.45 and
  // 0.12 of the given one, and neighbouring rods share a radius at their joint.
  const radiusAt = (j: number) => radius * (1 - j / last) + 0.12 * radius
  for (let j = 0; j < last; j++) {
    b.add(taperedRodBetween(points[j], points[j + 1], radiusAt(j), radiusAt(j + 1)), material, IVORY_SHADE)
  }
}

function taperedRodBetween(a: Place, b: Place, rA: number, rB: number): BufferGeometry {
  // three's cylinder takes its top radius first, and the top is the end that goes to b.
  return stretchBetween(new CylinderGeometry(rB, rA, 1, 6, 1), a, b)
}

function vertexNormalsOf(positions: Float32Array, indices: Uint16Array): Float32Array {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3))
  // Triangles that share a vertex through the index are averaged there, which is what makes the
  // hide look smooth.
  geometry.setIndex(new BufferAttribute(indices, 1)).computeVertexNormals()
  return geometry.attributes.normal.array as Float32Array
}

function trophyRegionGeometry(
  positions: Float32Array,
  normals: Float32Array,
  colours: Float32Array,
  triangles: Iterable<number>,
  uvScale = 30,
): BufferGeometry {
  const indexed = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(positions, 3))
    .setAttribute('normal', new BufferAttribute(normals, 3))
    .setAttribute('color', new BufferAttribute(colours, 3))
    .setIndex([...triangles])
  // Unindexed before the projection, so that a corner shared by triangles facing different ways
  // can have a different uv in each. It also copies out just this region's vertices from the
  // arrays the regions share.
  return projectBoxUv(indexed.toNonIndexed(), uvScale)
}
