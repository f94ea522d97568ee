// The headlights of a parked vehicle: one real light for the pair, and for each lamp a beam in the air, a halo and
// a lens flare. The camp's floodlights are lit with the same light and halo.

import {
  AdditiveBlending,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  InstancedMesh,
  type Matrix4,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  SpotLight,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { addFlareSource } from '../../effects/image/flares'
import { TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { UP } from '../../shared/space'
import { haloTex } from '../../world/textures/textures'
import type { MapItem, MapWorld, ModelInfo, ModelSpot } from '../../world/types'
import { range, vector } from './formes'
import { jeepMaterials } from './matieres'

const BEAM = {
  shortest: 0.4,
  longest: 11,
  sides: 20,
  spread: 0.8,
  flattening: 0.6,
  opacity: 0.06,
  /** Metres above the ground at which it is whole. */
  clear: 0.9,
}
/** At the lamp and at the end: added to the picture, the beam fades out along its length. */
const BRIGHT = [1, 1, 0.92]
const GONE = [0, 0, 0]
/** Haze is thin along a beam's outline; and where its surface meets the ground, no line may show. */
const SOFT_EDGES: ShaderPatch = {
  name: 'faisceau',
  vertex: {
    declare: 'attribute float aSol; varying float vSol; varying vec3 vDehors, vOeil;',
    after: {
      project_vertex: 'vSol = aSol; vDehors = normalMatrix * normal; vOeil = -mvPosition.xyz;',
    },
  },
  fragment: {
    declare: 'varying float vSol; varying vec3 vDehors, vOeil;',
    after: {
      color_fragment: `float face = abs(dot(normalize(vDehors), normalize(vOeil)));
        diffuseColor.rgb *= face * face * smoothstep(0.0, ${BEAM.clear.toFixed(2)}, vSol);`,
    },
  },
}
/** Metres by which a halo and the ray that measures a beam stand clear of their lamp. */
const CLEARANCE = 0.05
const GLOW_ORDER = 7
/** Each takes a texture unit, and with one more the ground would need 17: no graphics card would draw it. */
const MOST_SHADOWS = 3

export function headlights(world: MapWorld, _item: MapItem, info: ModelInfo, matrix: Matrix4): void {
  const solids = world.pick.filter(object => object instanceof Mesh && !(object instanceof InstancedMesh))
  // nothing has been drawn yet
  for (const solid of solids) solid.updateWorldMatrix(true, false)

  for (const spot of info.spots ?? []) {
    const { light, dir } = addSpotLight(world, spot, matrix, 'phares')
    if (spot.shadow && shadowCasters(world) < MOST_SHADOWS) castShadows(light)
    for (const head of spot.heads ?? [spot.p]) {
      const pos = vector(head).applyMatrix4(matrix)
      const ray = new Raycaster(pos.clone().addScaledVector(dir, CLEARANCE), dir, 0, BEAM.longest)
      const [hit] = ray.intersectObjects(solids, false)
      world.group.add(beam(world, spot, pos, dir, hit ? Math.max(BEAM.shortest, hit.distance) : BEAM.longest))
      const glow = addHalo(world, pos, dir, { color: spot.color, opacity: 0.85, size: 0.9 })
      addFlareSource(world.group, { pos, dir, color: spot.color, angle: spot.angle, light, glow })
    }
  }
}

export function addSpotLight(world: MapWorld, spot: ModelSpot, matrix: Matrix4, kind: string) {
  const dir = vector(spot.dir).transformDirection(matrix)
  const light = new SpotLight(spot.color, spot.power, spot.distance, spot.angle, spot.penumbra, 1.5)
  light.position.fromArray(spot.p).applyMatrix4(matrix)
  light.target.position.copy(light.position).addScaledVector(dir, 10)
  light.userData.kind = kind
  world.group.add(light, light.target)
  return { light, dir }
}

export function addHalo(
  world: MapWorld,
  lamp: Vector3,
  dir: Vector3,
  { color, opacity, size }: { color: string; opacity: number; size: number },
): Sprite {
  const look = { blending: AdditiveBlending, depthWrite: false, transparent: true }
  const halo = new Sprite(new SpriteMaterial({ map: haloTex(), color, opacity, ...look }))
  halo.scale.setScalar(size)
  halo.position.copy(lamp).addScaledVector(dir, CLEARANCE)
  halo.renderOrder = GLOW_ORDER
  halo.userData.noPick = true
  world.group.add(halo)
  return halo
}

const shadowCasters = ({ group }: MapWorld) =>
  group.children.filter(child => child instanceof SpotLight && child.castShadow).length

function castShadows(light: SpotLight): void {
  light.castShadow = true
  light.shadow.mapSize.set(1024, 1024)
  Object.assign(light.shadow, { bias: -6e-4, normalBias: 0.04 })
  Object.assign(light.shadow.camera, { near: 0.3, far: light.distance })
}

function beam(
  world: MapWorld,
  { angle, color }: ModelSpot,
  lamp: Vector3,
  dir: Vector3,
  reach: number,
): Mesh {
  const slope = Math.tan(BEAM.spread * angle)
  const across = new Vector3().crossVectors(dir, UP).normalize()
  const up = new Vector3().crossVectors(across, dir).normalize()
  const around = (k: number, height: number) =>
    across
      .clone()
      .multiplyScalar(Math.cos((TAU * k) / BEAM.sides))
      .addScaledVector(up, height * Math.sin((TAU * k) / BEAM.sides))
  const rim = (k: number) =>
    around(k, BEAM.flattening).multiplyScalar(slope).add(dir).multiplyScalar(reach).add(lamp)
  const outwards = (k: number) => around(k, 1 / BEAM.flattening).addScaledVector(dir, -slope)
  const corners = range(BEAM.sides).flatMap(k => [
    { at: lamp, out: outwards(k + 0.5), shine: BRIGHT },
    { at: rim(k), out: outwards(k), shine: GONE },
    { at: rim(k + 1), out: outwards(k + 1), shine: GONE },
  ])
  const cone = new BufferGeometry()
  const fill = (name: string, size: number, of: (corner: (typeof corners)[number]) => Iterable<number>) => {
    const values = corners.flatMap(corner => [...of(corner)])
    cone.setAttribute(name, new Float32BufferAttribute(values, size))
  }
  fill('position', 3, ({ at }) => at)
  fill('normal', 3, ({ out }) => out)
  fill('color', 3, ({ shine }) => shine)
  fill('aSol', 1, ({ at }) => [at.y - world.heightAt(at.x, at.z)])
  const mesh = new Mesh(cone, beamMaterial(color))
  mesh.name = 'faisceau de phare'
  mesh.renderOrder = GLOW_ORDER
  mesh.userData.noPick = true
  return mesh
}

/** One for the page, in the colour of the first lamp. */
function beamMaterial(color: string): MeshBasicMaterial {
  const look = { transparent: true, opacity: BEAM.opacity, blending: AdditiveBlending, depthWrite: false }
  return jeepMaterials.named('faisceau', () => {
    const userData = { ps1: true }
    const material = new MeshBasicMaterial({ color, vertexColors: true, side: DoubleSide, userData, ...look })
    return addPatch(material, SOFT_EDGES)
  })
}
