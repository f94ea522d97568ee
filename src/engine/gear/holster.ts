// The leather on Dada's right hip, cut to his body and to his pistol.
import {
  BoxGeometry,
  ExtrudeGeometry,
  Group,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  Quaternion,
  Shape,
  Vector2,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import type { Pistol } from '../types'

/**
 * The gap goes outwards from the hip's surface, drop down from the waist, back behind the hip
 * joint. The wall counts on both sides: the width comes to 0.034 + 0.012 = 0.046.
 */
export const HOLSTER = { gap: 0.024, drop: 0.035, back: 0.035, wall: 0.006, color: '#17120e' }

/** The pistol hangs in it muzzle down: hang its root on the group, without offset. */
export function fitHolster(dada: Character, pistol: Pistol): Group {
  const { gap, drop, back } = HOLSTER
  const { J } = dada.rig
  const top = J.waist.y - drop
  const length = pistol.muzzle.z + 0.012
  const group = new Group()
  group.name = 'étui'
  // The pistol's z, its barrel, turns to point down, and its y to point ahead; x stays.
  const place = new Matrix4().makeBasis(new Vector3(1, 0, 0), new Vector3(0, 0, 1), new Vector3(0, -1, 0))
  // Outwards on the right is towards negative x, hence the minus before gap. Height above the
  // pistol's root now runs ahead, so taking off bore puts the barrel's own line at back behind the
  // joint.
  place.setPosition(hipSurface(dada, top, length) - gap, top, J.hip_R.z - pistol.bore - back)
  const hips = dada.skeleton.bones.indexOf(dada.bones.hips)
  // From the mesh's space through the bind pose into that of the hips bone, so the group can be
  // its child and follow it.
  place.premultiply(dada.mesh.bindMatrix).premultiply(dada.skeleton.boneInverses[hips])
  place.decompose(group.position, group.quaternion, group.scale)
  const leather = new MeshLambertMaterial({ color: HOLSTER.color, flatShading: true })
  const loop = new BoxGeometry(0.008, 0.035, 0.05).translate(0.026, pistol.bore - 0.004, 0.018)
  for (const geometry of [shell(pistol, length), loop]) {
    const mesh = new Mesh(geometry, leather)
    mesh.castShadow = mesh.receiveShadow = true
    group.add(mesh)
  }
  dada.bones.hips.add(group)
  return group
}

/** How far his right hip, with what he wears, stands out. */
function hipSurface({ rig, mesh, skeleton }: Character, top: number, length: number): number {
  const { x, z } = rig.J.hip_R
  const { position, skinIndex } = mesh.geometry.attributes
  // Starts at the joint itself, which is the answer when no vertex lies in the band.
  let surface = x
  for (let i = 0; i < position.count; i++) {
    // Only the first bone of each vertex is looked at, which keeps a hanging arm out of the
    // measure.
    const { name } = skeleton.bones[skinIndex.getX(i)]
    if (name !== 'hips' && name !== 'thigh.R') continue
    const y = position.getY(i)
    if (y < top - length || y > top + 0.03 || Math.abs(position.getZ(i) - z) > 0.07) continue
    surface = Math.min(surface, position.getX(i))
  }
  return surface
}

/** Follows the pistol's underside, narrower towards the muzzle. */
function shell(pistol: Pistol, length: number): ExtrudeGeometry {
  const { wall } = HOLSTER
  const { bore } = pistol
  const hull = pistol.hull()
  const guard = pistol.points.guard!.z
  const under = (from: number) => {
    const heights = hull.filter(p => p.z >= from && p.z <= length).map(p => p.y)
    // With no points in the stretch the bore stands in, as the least of an empty list would be
    // infinite.
    return (heights.length ? Math.min(...heights) : bore) - wall
  }
  const profile = [
    [0.005, bore + 0.019 + wall],
    [length + 0.005, bore + 0.019 + wall],
    [length + 0.005, under(length - 0.035)],
    [guard + 0.075, under(guard)],
    [guard, under(guard)],
    [guard, bore - 0.031 - wall],
    [0.005, bore - 0.031 - wall],
  ]
  const width = 0.034 + 2 * wall
  const geometry = new ExtrudeGeometry(new Shape(profile.map(([x, y]) => new Vector2(x, y))), {
    depth: width,
    bevelEnabled: false,
  })
  // A quarter turn about y lays the profile's length along the barrel; centred first, the leather
  // keeps equal halves left and right.
  geometry.translate(0, 0, -width / 2).applyQuaternion(new Quaternion(0, -Math.SQRT1_2, 0, Math.SQRT1_2))
  const { position } = geometry.attributes
  for (let i = 0; i < position.count; i++) {
    // At the muzzle end the sides come in by 18 percent, from 0.023 to about 0.019 each; beyond
    // length the taper stops.
    position.setX(i, position.getX(i) * (1 - 0.18 * Math.min(1, position.getZ(i) / length)))
  }
  geometry.computeVertexNormals()
  return geometry
}
