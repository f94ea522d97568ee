// A speck of everything that only appears while one plays: monsters' skins, wounds, a hat shot off, rubble. They stand
// in the scene behind the loading screen, so that the warm-up compiles their shaders and no fight waits for one.

import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  type InstancedMesh,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshDepthMaterial,
  MeshDistanceMaterial,
  Ray,
  SkinnedMesh,
  Vector3,
} from 'three'
import { visorMesh } from '../characters/outfit/helmet'
import type { Character } from '../characters/types'
import { characterMaterial } from '../characters/workshop/assemble'
import { ligamentMaterial } from '../effects/ligament'
import { installCharacterWetness } from '../effects/water/wetness'
import { WHITE_TEXTURE } from '../engine/render/programs'
import { occlusionUniforms, patchOcclusion } from '../engine/render/see-through'
import type { MapWorld } from '../world/types'
import { spilledGutMaterial } from '../wounds/anatomy/gut-spill'
import { impactMaterial } from '../wounds/blood/impact'
import { installPallor } from '../wounds/blood/vitals'
import { cutMaterial, oldStumpMaterial } from '../wounds/cutting/cutplane'
import { impactProbe } from '../wounds/shoot'
import { exclamationSprite } from './recit/gens-marques'
import { muzzleSprite } from './recit/gens-tir'
import { matiere } from './rencontres/decor'
import type { Moteur } from './types'

/** Answers what takes them away again. Their materials are never disposed of: that would free the shaders too. */
export function poserEchantillons({ dada, vp, targets, state, life, world }: Moteur): () => void {
  const { map, W } = world
  const eau = map.kind !== 'interieur' || !!W.puddles || !!W.blockers?.waters.length
  // His own skin gets now what his first frame or his first puddle would add to it.
  life.infest.install(dada)
  if (eau) installCharacterWetness(dada)

  const sonde = impactProbe(dada)
  const grain = grainDe(sonde.geometry)
  const poser = (material: Material) => portant(new Mesh(grain, material))
  const lier = (material: Material) => {
    const mesh = portant(new SkinnedMesh(grain, material))
    mesh.bind(dada.skeleton, dada.mesh.bindMatrix)
    return mesh
  }
  const echantillons = new Group().add(
    sonde,
    exclamationSprite(),
    muzzleSprite(),
    visorMesh(sonde.geometry, dada.mesh, dada.skeleton),
    ...[...peaux(dada, eau), cutMaterial(), oldStumpMaterial()].map(lier),
    ...[...chapeaux(), impactMaterial(), ligamentMaterial(), spilledGutMaterial(), ...decors()].map(poser),
    ...lustres(W),
  )
  vp.scene.add(echantillons)

  const [pieds, haut] = [dada.root.position.clone(), new Vector3(0, 1, 0)]
  // The first ray sorts the map's triangles into cells, which would halt the frame in which he draws.
  world.cast(new Ray(pieds, haut), 1)
  targets.holes.add(pieds, haut)
  state.impacts?.burst(pieds, haut, 'météore', 0.3)
  return () => {
    echantillons.removeFromParent()
    sonde.geometry.dispose()
    grain.dispose()
    targets.holes.clear()
    state.impacts?.clear()
  }
}

/** With colours, and with normals that lean: a material that it is the first to wear keeps its flat shading. */
function grainDe(sonde: BufferGeometry): BufferGeometry {
  const uns = () => new BufferAttribute(new Float32Array(9).fill(1), 3)
  return new BufferGeometry().copy(sonde).setAttribute('color', uns()).setAttribute('normal', uns())
}

function portant<M extends Mesh>(mesh: M): M {
  mesh.castShadow = mesh.receiveShadow = true
  mesh.frustumCulled = false
  // A shared pair would keep the shader of the first side that it met.
  mesh.customDepthMaterial = new MeshDepthMaterial()
  mesh.customDistanceMaterial = new MeshDistanceMaterial()
  return mesh
}

/** Matt, and with something that shines. */
const FINITIONS = [null, WHITE_TEXTURE]
const OUI_NON = [true, false]

/** A monster's, and that of one of the map's people, who is thinned out before the camera; dry and soaked. */
function peaux(dada: Character, eau: boolean): Material[] {
  const peaux: Material[] = []
  for (const finition of FINITIONS)
    for (const deLaCarte of OUI_NON)
      for (const trempe of eau ? OUI_NON : [false]) {
        const material = characterMaterial(WHITE_TEXTURE.clone(), finition)
        const corps = { ...dada, mesh: new SkinnedMesh(undefined, material) }
        installPallor(corps)
        if (trempe) installCharacterWetness(corps)
        if (deLaCarte) patchOcclusion(material, occlusionUniforms())
        peaux.push(material)
      }
  return peaux
}

const chapeaux = () =>
  FINITIONS.map(finition => characterMaterial(WHITE_TEXTURE.clone(), finition, { side: DoubleSide }))

/** What the encounters and the endings build: faceted or not, of one side or two; dust, a halo, a timer's screen. */
function decors(): Material[] {
  return [
    matiere('#fff', 1),
    matiere('#fff', 1, { flatShading: false }),
    matiere('#fff', 1, { side: DoubleSide }),
    // A suit that hangs in a tent, once the graphics card swings it.
    matiere('#fff', 1, { vertexColors: true }),
    new MeshBasicMaterial(),
    new MeshBasicMaterial({ transparent: true }),
    new MeshBasicMaterial({ transparent: true, blending: AdditiveBlending }),
    new MeshBasicMaterial({ toneMapped: false }),
  ]
}

/** A chandelier leaves the world's instances when it falls. */
function lustres({ map, group }: MapWorld): Mesh[] {
  const ids = new Set(map.items.filter(({ kind }) => kind === 'lustre').map(({ id }) => id))
  const pieces: Mesh[] = []
  group.traverse(object => {
    const { isInstancedMesh, userData, geometry, material } = object as InstancedMesh
    if (isInstancedMesh && userData.ids?.some((id: string) => ids.has(id)))
      pieces.push(portant(new Mesh(geometry, material)))
  })
  return pieces
}
