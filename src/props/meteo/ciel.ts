// The sky over an exterior: stars with their milky band, two layers of cloud, and the lightning of a storm.
import {
  Color,
  DoubleSide,
  Float32BufferAttribute,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  Points,
  PointsMaterial,
  type Texture,
  Vector3,
} from 'three'
import { smoothstep } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { isRaining, type Weather } from '../../world/outdoors/weather'
import { cloudTex } from '../../world/textures/textures'
import type { LightPreset, MapWorld, Triple } from '../../world/types'
import { smoothCopy } from '../final'
import { triangleSoup } from '../vegetation/formes'

const STARS = 9000
const STAR_DISTANCE = 800
const MILKY_AXIS = new Vector3(0.3, 0.9, 0.3).normalize()

/**
 * A weather that is absent here gets 0.4 in `cloudLayers`.
 */
const CLOUD_COVER: ReadonlyMap<string, number> = new Map([
  ['clair', 0.12],
  ['nuageux', 0.55],
  ['pluie', 0.85],
  ['orage', 0.95],
  ['neige', 0.75],
  ['brouillard', 0.45],
])

/** `cover` and `shade` are factors on the weather's. */
const CLOUD_LAYERS = [
  { height: 120, repeat: 2.5, cover: 1, shade: 1, speed: 1 },
  { height: 60, repeat: 4, cover: 0.8, shade: 0.82, speed: 2.4 },
]
const LIT_CLOUD = new Color('#c8d0e8')

export interface CloudLayer {
  texture: Texture
  speed: number
  mesh: Mesh<PlaneGeometry, MeshBasicMaterial>
  base: Color
}

/**
 * The number of draws varies with the rejected points, so one draw more or less changes the stars
 * that follow for the same seed.
 */
export function starField(preset: LightPreset, random: Generator): Points {
  const positions: number[] = []
  const colors: number[] = []
  const star = new Vector3()
  for (let i = 0; i < STARS; i++) {
    // Points are drawn in a box and kept within the unit ball, since normalising the box's corners
    // too would crowd the stars there. Those near the centre are dropped as well. The box goes
    // just 0.1 below the centre, which leaves few stars under the horizon.
    do star.set(2 * random() - 1, 1.1 * random() - 0.1, 2 * random() - 1)
    while (star.lengthSq() < 0.05 || star.lengthSq() > 1)
    star.normalize()
    // One star in three loses 85 to 100 % of its component along the axis, which gathers it near
    // the plane across that axis: the milky band. Those that end up well under the horizon are
    // mirrored above it.
    if (i % 3 === 0) {
      star.addScaledVector(MILKY_AXIS, -star.dot(MILKY_AXIS) * (0.85 + 0.15 * random())).normalize()
      if (star.y < -0.05) star.y = -star.y
    }
    positions.push(...star.multiplyScalar(STAR_DISTANCE))
    // The cube favours faint stars: brightness runs from 0.45 to 1.4, but a draw of 0.5 gives just
    // 0.57.
    colors.push(...starTint(0.45 + 0.95 * random() ** 3, random()))
  }
  const material = new PointsMaterial({
    size: 1.6,
    sizeAttenuation: false,
    vertexColors: true,
    fog: false,
    depthWrite: false,
    transparent: preset.stars < 1,
    opacity: preset.stars,
  })
  const stars = new Points(
    triangleSoup(positions).setAttribute('color', new Float32BufferAttribute(colors, 3)),
    material,
  )
  stars.name = 'étoiles'
  stars.visible = preset.stars > 0
  // Behind the clouds, which are drawn at -9 and -8.
  stars.renderOrder = -10
  return stars
}

/**
 * `hue` is a draw from 0 to 1: 15 % of the stars are bluish, 10 % warm, the others white.
 */
function starTint(n: number, hue: number): Triple {
  if (hue < 0.15) return [0.8 * n, 0.85 * n, n]
  return hue > 0.9 ? [n, 0.9 * n, 0.7 * n] : [n, n, n]
}

export function cloudLayers(preset: LightPreset, weather: Weather): CloudLayer[] {
  // The force scales the cover from 0.55 to 1.45 times. At full force 'nuageux' reaches 0.80, and
  // 'orage' would pass 1 and is capped.
  const cover = Math.min(1, (CLOUD_COVER.get(weather.meteo) ?? 0.4) * (0.55 + 0.9 * weather.force))
  return CLOUD_LAYERS.map((layer, k) => {
    // The material copies this colour into its own, so `lightning` can tint the material and still
    // start from an unchanged base.
    const base = new Color(preset.cloud).multiplyScalar((isRaining(weather) ? 0.62 : 1) * layer.shade)
    const texture = smoothCopy(cloudTex(cover * layer.cover))
    texture.repeat.setScalar(layer.repeat)
    const material = new MeshBasicMaterial({
      map: texture,
      color: base,
      vertexColors: true,
      transparent: true,
      depthWrite: false,
      fog: false,
      side: DoubleSide,
      forceSinglePass: true,
    })
    const mesh = new Mesh(cloudSheet(), material)
    mesh.name = 'nuages'
    mesh.position.y = layer.height
    mesh.renderOrder = -9 + k
    return { texture, speed: layer.speed, mesh, base }
  })
}

/** Fades out towards the horizon. Turned so that v runs along +z, or the clouds would drift upwind. */
function cloudSheet(): PlaneGeometry {
  const sheet = new PlaneGeometry(1600, 1600, 16, 16).rotateX(Math.PI / 2)
  const { position } = sheet.attributes
  const colors: number[] = []
  for (let i = 0; i < position.count; i++) {
    // Opaque up to 250 m from the centre, half at 510 m, and gone at 770 m, before the sheet's
    // border at 800 m can show.
    colors.push(1, 1, 1, smoothstep(770, 250, Math.hypot(position.getX(i), position.getZ(i))))
  }
  return sheet.setAttribute('color', new Float32BufferAttribute(colors, 4))
}

/** Answers its step, which takes the world's time. */
export function lightning(
  world: MapWorld,
  clouds: readonly CloudLayer[],
  force: number,
  random: Generator,
): (t: number) => void {
  // Stays in the scene at zero between strikes, because a change in the number of lights makes
  // three rebuild the programs of lit materials.
  const light = new HemisphereLight('#c8d4ff', '#303040', 0)
  light.name = 'éclair'
  world.group.add(light)
  let last = -10
  let next = 3
  return t => {
    // The wait is 3 to 7 s at full force and up to 15 s at none. A flash is over in 0.9 s, so it
    // has died before the next.
    if (t > next) {
      last = t
      next = t + 3 + random() * (12 - 8 * force)
    }
    light.intensity = flash(t - last)
    // The first flash, 3.2, lights the clouds fully; the second, 2.4, takes them 0.8 of the way.
    for (const { mesh, base } of clouds)
      mesh.material.color.lerpColors(base, LIT_CLOUD, Math.min(1, light.intensity / 3))
  }
}

/** A flash, a dip, a second flash and its fading. */
function flash(age: number): number {
  if (age < 0.08) return 3.2
  if (age < 0.16) return 0.4
  if (age < 0.26) return 2.4
  // From 2.4 at 0.26 s it falls to 0.6 at 0.58 s and to exactly 0 from 0.9 s on.
  return 2.4 * Math.max(0, 1 - (age - 0.26) / 0.64) ** 2
}
