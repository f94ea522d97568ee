// A lump that broke off the meteorite: black fused crust, dented and cracked, and five fractures that still glow.
import { Float32BufferAttribute, type Group, type Material, Triangle, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { fbm, makeTexture, mixTones, type Painter, type Rgb } from '../../world/textures/tex'
import { bakeVertexShade, finalMaterial, mergeByMaterial, outdoorRoughMaterial } from '../final'
import type { Part } from '../types'
import { geodesicSphere, surfaceNoise, triangleSoup } from '../vegetation/formes'

const unit = (x: number, y: number, z: number) => new Vector3(x, y, z).normalize()

/**
 * Flattens the lump: its height is 0.74 of the round shape's.
 */
const STRETCH = new Vector3(1.15, 0.74, 1.04)
/** Planes through the centre; each shows where the direction leans towards `side` by more than `from`. */
const CRACKS = [
  { normal: unit(0.25, 0.3, 1), side: unit(0.5, 0.7, -0.4), from: -0.15 },
  { normal: unit(1, -0.15, 0.3), side: unit(-0.6, 0.55, 0.45), from: 0.05 },
]
/**
 * Reach to either side of the crack's plane, so a crack is twice as wide.
 */
const CRACK_WIDTH = 0.026
/**
 * Factors for red, green and blue on the baked shade.
 */
const CRACK_SHADE = [0.3, 0.26, 0.25]
/**
 * Planes with unit normals, at a distance from the centre. Whatever reaches beyond one is pressed
 * flat onto it.
 */
const FRACTURES = [
  { normal: unit(0.85, 0.3, -0.42), distance: 0.26 },
  { normal: unit(-0.82, 0.38, 0.3), distance: 0.255 },
  { normal: unit(0.15, 0.12, 0.98), distance: 0.235 },
  { normal: unit(0.35, 0.88, 0.3), distance: 0.205 },
  { normal: unit(-0.2, 0.25, -0.95), distance: 0.255 },
]
/**
 * The height of the lowest corner, a little under 0 so that the lump sits in the ground.
 */
const LOWEST = -0.04

interface Corner {
  p: Vector3
  surface: 'crust' | 'crack' | 'fracture'
}

/**
 * Shapes the corners of a sphere, sets them at their height, then parts the faces into crust and
 * fracture, which have a material each. The seed is fixed, so the lump is the same each time.
 */
export function buildMeteoriteDebris(): Group {
  const seed = hashStr('météorite:débris')
  const shape = lumpShape(seed)
  const { position } = geodesicSphere(1, 5).attributes
  const corners = Array.from({ length: position.count }, (_, i) =>
    shape(new Vector3().fromBufferAttribute(position, i).normalize()),
  )
  const lowest = Math.min(...corners.map(({ p }) => p.y))
  // One shift for all corners: if the lowest is at -0.2, each rises by 0.16. Each corner has its
  // own vector, so none is moved twice.
  for (const { p } of corners) p.y += LOWEST - lowest

  const faces = Array.from({ length: corners.length / 3 }, (_, t) => corners.slice(3 * t, 3 * t + 3))
  // All three corners must be on a fracture. A face across the border counts as crust, so each
  // face is in exactly one skin.
  const broken = (face: Corner[]) => face.every(({ surface }) => surface === 'fracture')
  const crust = faces.filter(face => !broken(face))
  return mergeByMaterial(
    [skin(crust, seed + 6, crustMaterial()), skin(faces.filter(broken), seed + 7, fractureMaterial())],
    'débris',
  )
}

/** Where the lump's surface lies in each direction, and what it is there. */
function lumpShape(seed: number): (direction: Vector3) => Corner {
  const random = rng(seed + 7)
  const noise = surfaceNoise(seed)
  const dents = Array.from({ length: 16 }, () => ({
    direction: unit(2 * random() - 1, 2 * random() - 1, 2 * random() - 1),
    radius: 0.24 + random() * 0.2,
    depth: 0.012 + random() * 0.014,
  }))
  // The order matters: dents change the radius, the stretch comes next, and cracks and fractures
  // are measured on the stretched lump. Fractures come last and so cut off cracks as well.
  return u => {
    let radius = 0.3 * (1 + 0.2 * noise(u, 2.2) + 0.045 * noise(u, 7))
    // The dent fades smoothly to its edge: full depth in the middle, 0.56 of it at half the
    // radius, nothing beyond.
    for (const dent of dents)
      radius -= dent.depth * Math.max(0, 1 - (u.angleTo(dent.direction) / dent.radius) ** 2) ** 2
    const p = u.clone().multiplyScalar(radius).multiply(STRETCH)
    let surface: Corner['surface'] = 'crust'
    // Deepest on the plane itself, 0.024, and half that at 0.013 from it. Where the two cracks
    // meet, both may sink the corner.
    for (const { normal, side, from } of CRACKS) {
      const distance = Math.abs(p.dot(normal))
      if (distance >= CRACK_WIDTH || u.dot(side) <= from) continue
      p.addScaledVector(u, -0.024 * (1 - distance / CRACK_WIDTH))
      surface = 'crack'
    }
    const facing = new Vector3()
    for (const { normal, distance } of FRACTURES) {
      // With a dot product of 0.29 and a distance of 0.26, the corner goes back 0.03 along the
      // normal and lies on the plane. The next plane measures it from there.
      const beyond = p.dot(normal) - distance
      if (beyond <= 0) continue
      p.addScaledVector(normal, -beyond)
      // Summed, so that a corner pressed by several planes is roughened along their mean
      // direction.
      facing.add(normal)
      surface = 'fracture'
    }
    // Roughened after all the cuts, or a later plane would flatten it again. The test also keeps a
    // zero `facing` out of the sum.
    if (surface === 'fracture')
      p.addScaledVector(facing.normalize(), 0.02 * noise(p, 6) + 0.006 * noise(p, 23))
    return { p, surface }
  }
}

function skin(faces: readonly Corner[][], seed: number, mat: Material): Part {
  const corners = faces.flat()
  const geometry = triangleSoup(corners.flatMap(({ p }) => p.toArray()))
  geometry.setAttribute('uv', new Float32BufferAttribute(faces.flatMap(planarUv), 2))
  const geo = bakeVertexShade(geometry, { y0: LOWEST, y1: 0.36, dark: 0.55, seed, uvScale: 2.4 })
  const colors = geo.attributes.color.array
  // Runs after the bake, which supplies the colours, and relies on vertex `i` still being corner
  // `i`, with three numbers to a colour.
  corners.forEach(({ surface }, i) => {
    if (surface === 'crack') for (let k = 0; k < 3; k++) colors[3 * i + k] *= CRACK_SHADE[k]
  })
  return { geo, mat }
}

/**
 * Projects the face along the axis that its normal is nearest to, so the texture is not badly
 * stretched. A normal of (0.2, 0.9, 0.3) gives x and z. All three corners use the same axis.
 */
function planarUv(face: readonly Corner[]): number[] {
  const [nx, ny, nz] = Triangle.getNormal(face[0].p, face[1].p, face[2].p, new Vector3())
    .toArray()
    .map(Math.abs)
  if (nx >= ny && nx >= nz) return face.flatMap(({ p }) => [p.z, p.y])
  return face.flatMap(({ p }) => (ny >= nz ? [p.x, p.z] : [p.x, p.y]))
}

// --------------------------------------------------------------------------------------------- textures

const times = (tone: Rgb, r: number, g = r, b = r): Rgb => [tone[0] * r, tone[1] * g, tone[2] * b]
/**
 * One draw fixed by the texel and `k`, so a texture comes out the same whenever it is painted.
 */
const speck = (x: number, y: number, k: number) => rng(53 * x + 17 * y + k)()

/** 1 along the lines where the noise crosses its middle, 0 beyond `width` of them. */
function veins(seed: number, base: number, width: number): (u: number, v: number) => number {
  // With a width of 0.06, noise of 0.5 gives 1, 0.515 gives 0.5, and 0.53 or more gives 0.
  const noise = fbm(seed, base, 4)
  return (u, v) => Math.max(0, (width - 2 * Math.abs(noise(u, v) - 0.5)) / width)
}

function painted(name: string, painter: Painter) {
  return makeTexture(`météorite:${name}`, 128, () => painter)
}

function crustMaterial(): Material {
  return finalMaterial('final:meteor:debris:croute', () => {
    // The same `vein` is used for the colour and for the glow, so the light comes out of the
    // painted cracks.
    const [grain, flow, pits, vein] = [fbm(311, 4, 4), fbm(313, 2, 3), fbm(323, 8, 3), veins(317, 3, 0.06)]
    const map = painted('croûte', (u, v, x, y) => {
      const n = grain(u, v)
      // Nine stripes over the height, bent by `flow`. The sine is above the limit for about three
      // tenths of each wave.
      const band = 0.5 + 0.5 * Math.sin((v + 0.35 * flow(u, v)) * TAU * 9) > 0.8 ? 1 : 0
      let tone: Rgb = [10 + 22 * n + 7 * band, 9 + 18 * n + 5 * band, 9 + 15 * n + 4 * band]
      if (speck(x, y, 1) > 0.982) tone = [92, 84, 78]
      return mixTones(times(tone, pits(u, v) < 0.3 ? 0.55 : 1), [3, 2, 2], vein(u, v))
    })
    const emissiveMap = painted('croûte:lueur', (u, v) => times([150, 34, 8], vein(u, v) ** 1.4))
    const glow = { emissive: '#ff3a0c', emissiveMap, emissiveIntensity: 0.85 }
    return outdoorRoughMaterial(map, { ...glow, roughness: 0.2, metalness: 0.35, bumpScale: 3.2 })
  })
}

function fractureMaterial(): Material {
  return finalMaterial('final:meteor:debris:coeur', () => {
    const [noise, pits, vein] = [fbm(311, 4, 4), fbm(323, 8, 3), veins(319, 4, 0.032)]
    // The noise has the same seed as the crust's grain; the shift keeps the two patterns from
    // matching.
    const grain = (u: number, v: number) => noise(u + 0.37, v + 0.11)
    const map = painted('cœur', (u, v, x, y) => {
      // A single draw decides both kinds of speck, so a texel is pale (1.4 in 100), dark (3 in
      // 100) or neither.
      const [n, draw] = [grain(u, v), speck(x, y, 2)]
      let tone: Rgb = [50 + 54 * n, 16 + 22 * n, 11 + 12 * n]
      if (draw > 0.986) tone = [138, 128, 116]
      else if (draw < 0.03) tone = [24, 9, 7]
      else if (pits(u + 0.5, v) > 0.72) tone = times(tone, 1.25, 1.1, 1)
      return mixTones(tone, [230, 96, 34], vein(u, v))
    })
    const emissiveMap = painted('cœur:lueur', (u, v) => {
      // `ember` does not depend on the veins, so the whole fracture glows faintly and its cracks
      // strongly.
      const [ember, heat] = [8 + 12 * grain(u, v), vein(u, v) ** 1.2]
      return [ember + 190 * heat, 0.25 * ember + 60 * heat, 14 * heat]
    })
    const glow = { emissive: '#ff5a14', emissiveMap, emissiveIntensity: 0.8 }
    return outdoorRoughMaterial(map, { ...glow, roughness: 0.82, metalness: 0.08, bumpScale: 5.5 })
  })
}
