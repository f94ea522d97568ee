// Puts a computed person into a scene: material, skeleton, skinned mesh, visor, springs, star.
import {
  type BufferGeometry,
  Group,
  type Material,
  MeshLambertMaterial,
  type MeshLambertMaterialParameters,
  type MeshPhongMaterialParameters,
  SkinnedMesh,
  type Texture,
  type Vector3,
} from 'three'
import { clamp } from '../../shared/maths'
import { breastSprings, createJiggle } from '../motion/jiggle'
import { pinInsigne } from '../outfit/badges'
import { visorMesh } from '../outfit/helmet'
import { finishMaterial } from '../paint/finish'
import { buildSkeleton } from '../rig'
import type {
  BadgeTicket,
  BuildOptions,
  Character,
  CharacterBuild,
  CharacterSpec,
  SpringSettings,
} from '../types'

/** The body's material; also that of a hat or a mask that was knocked off. */
export function characterMaterial(
  map: Texture,
  finishMap: Texture | null,
  settings: MeshLambertMaterialParameters & MeshPhongMaterialParameters = {},
): Material {
  // Without a finish map the plain Lambert material is enough. `settings` is spread after `map`,
  // so a `map` inside it would win.
  return finishMap ? finishMaterial(map, finishMap, settings) : new MeshLambertMaterial({ map, ...settings })
}

const HAIR_JOINTS = ['hair_1', 'hair_2', 'lock_L', 'lock_R'] as const
const SIDES = ['L', 'R'] as const

/** Completes the rig, in place, with the joints that only the finished body knows. */
export function finishRig({ rig, parts, hairJoints }: CharacterBuild): { L?: Vector3; R?: Vector3 } {
  const { J } = rig
  const anchors: { L?: Vector3; R?: Vector3 } = parts.torso.breastAnchors ?? {}
  for (const side of SIDES) {
    // A hand without its own finger joint borrows the wrist. Cloning gives each joint its own
    // vector, so moving one later cannot drag the other along.
    J[`fingers_${side}`] = (parts[`hand_${side}`].fingerJoint ?? J[`wrist_${side}`]).clone()
    J[`breast_${side}`] = anchors[side]?.clone() ?? parts.torso.center(0.6)
  }
  // Hair joints that this hairstyle lacks still get a place in the head, so `J` holds all four
  // names whatever the hair.
  for (const joint of HAIR_JOINTS) J[joint] = hairJoints[joint]?.clone() ?? parts.head.center(0.6)
  return anchors
}

/** `build` belongs to this one character from here on. */
export function assembleCharacter(
  build: CharacterBuild,
  options: BuildOptions,
  badge: BadgeTicket,
  spec: CharacterSpec = build.spec,
): Character {
  const { geometry, map, finishMap, parts, rig } = build
  const material = characterMaterial(map, finishMap)
  material.name = `${spec.id}_mat`
  // Must come before `buildSkeleton`, which reads the rig that this call completes in place.
  const anchors = finishRig(build)
  const { bones, byName, skeleton } = buildSkeleton(rig)

  const mesh = new SkinnedMesh<BufferGeometry, Material>(geometry, material)
  mesh.name = spec.name || spec.id
  mesh.castShadow = true
  mesh.receiveShadow = true
  mesh.frustumCulled = false
  // The bones hang under the mesh, with world matrices up to date, before `bind`, because binding
  // takes their current pose as the rest pose.
  mesh.add(bones[0])
  mesh.updateMatrixWorld(true)
  mesh.bind(skeleton)

  const root = new Group()
  root.name = spec.id
  root.userData.spec = spec
  root.add(mesh)
  const glass = build.glass && visorMesh(build.glass, mesh, skeleton)
  if (glass) root.add(glass)

  const triangles = (part: BufferGeometry | null) => (part?.index?.count ?? 0) / 3
  const insigne = pinInsigne({ mesh, skeleton, bones: byName, rig }, spec.outfit.insigne)
  return {
    root,
    mesh,
    glass,
    map,
    finishMap,
    skeleton,
    bones: byName,
    rig,
    spec,
    badge: badge.text,
    stats: {
      triangles: triangles(geometry) + triangles(build.glass),
      vertices: geometry.attributes.position.count,
      bones: bones.length,
      texture: map.image.width,
    },
    parts,
    opts: options,
    jiggle: createJiggle(byName, springs(build, spec, anchors), build.hairCol),
    interieur: build.interieur ?? null,
    // Frees the GPU resources and gives the badge back, but does not take `root` out of its scene.
    dispose() {
      geometry.dispose()
      skeleton.dispose()
      map.dispose()
      finishMap?.dispose()
      material.dispose()
      glass?.geometry.dispose()
      glass?.material.dispose()
      badge.release()
      insigne?.dispose()
    },
  }
}

function springs(
  { hairJoints, hairLength = 0.2 }: CharacterBuild,
  { body: { sex, chest } }: CharacterSpec,
  anchors: { L?: Vector3 },
): SpringSettings[] {
  const list: SpringSettings[] = []
  if (anchors.L) {
    // Up to 0.5 `chest` counts as it is, above that it grows quadratically: 0.75 becomes 0.75 + 8
    // * 0.0625 = 1.25. With `sex` 1 that gives 0.625, while `chest` 1 gives 1.5 and is capped at
    // 1. With `sex` 0 the same `chest` 1 gives only 0.075.
    const grown = chest + 8 * Math.max(0, chest - 0.5) ** 2
    list.push(...breastSprings(Math.min(1, (sex * grown + (1 - sex) * 0.15 * chest) / 2)))
  }
  if (hairJoints.hair_1) {
    // Longer hair may swing further, up to a length of 0.4. The default 0.2 gives h = 0.5, so
    // limits of 0.0175 and 0.035.
    const h = clamp(hairLength / 0.4, 0.1, 1)
    list.push({ name: 'hair.1', f: 2.4, zeta: 0.22, gain: 1, max: 0.035 * h })
    list.push({ name: 'hair.2', f: 2, zeta: 0.2, gain: 1.2, max: 0.07 * h })
  }
  // Tests the build's own joints, not the rig, where `finishRig` has filled in a fallback for
  // missing locks that should not swing.
  for (const side of SIDES) {
    if (hairJoints[`lock_${side}`]) list.push({ name: `lock.${side}`, f: 2.8, zeta: 0.2, gain: 1, max: 0.03 })
  }
  return list
}
