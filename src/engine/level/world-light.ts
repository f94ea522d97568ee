// Sky, fog and the light that falls on a whole map: the sun or moon with its shadow, which goes along with Dada.
import {
  type Camera,
  Color,
  Fog,
  Mesh,
  MeshBasicMaterial,
  type PerspectiveCamera,
  PlaneGeometry,
  type Texture,
  Vector3,
} from 'three'
import type { Viewport } from '../../world/render/viewport'
import { fbm, makeTexture, type Rgba } from '../../world/textures/tex'
import type { LightPreset, MapWorld } from '../../world/types'

const INSIDE = { sky: '#08080b', hemi: '#8a8ea4', fog: [4, 26] } as const
const FAR = 1200
const SHADOW_MAP = 4096
/** Metres along an edge of the box that has shadows. */
const SHADOW_BOX = 50
const TEXEL = SHADOW_BOX / SHADOW_MAP
const SUN_AWAY = 120
const DISC_AWAY = 600
/** Texels across the disc: about as many as the picture has for it. */
const DISC_TEXELS = 16

const _sun = new Vector3()

export class WorldLight {
  /** Sun or moon in the sky. */
  private readonly disc: Mesh

  constructor(
    private readonly vp: Viewport,
    private readonly preset: LightPreset,
    inside: boolean,
  ) {
    const { scene, lights } = vp
    const { hemi, sun, disc, fogK } = preset
    const sky = new Color(inside ? INSIDE.sky : preset.sky)
    const [near, far] = inside ? INSIDE.fog : [10 * fogK, 75 * fogK]
    scene.background = sky
    scene.fog = new Fog(sky, near, far)
    const camera = vp.camera as PerspectiveCamera
    camera.far = FAR
    camera.updateProjectionMatrix()

    lights.hemi.color.set(inside ? INSIDE.hemi : hemi[0])
    lights.hemi.groundColor.set(hemi[1])
    lights.hemi.intensity = inside ? 0.7 * preset.inside : hemi[2] * 0.76
    lights.key.color.set(sun[0])
    lights.key.intensity = inside ? 0.12 * preset.inside : sun[1] * 1.47
    lights.fill.intensity = 0.12
    lights.rim.intensity = 0
    const { shadow } = lights.key
    shadow.mapSize.set(SHADOW_MAP, SHADOW_MAP)
    shadow.map?.dispose()
    shadow.map = null
    shadow.radius = 1

    const map = discTexture(disc[0] === 'lune')
    const material = new MeshBasicMaterial({ color: disc[1], map, alphaTest: 0.5, fog: false })
    this.disc = new Mesh(new PlaneGeometry(14, 14), material)
    this.disc.name = 'astre'
    this.disc.visible = !inside && disc[0] !== null
    this.disc.scale.setScalar(disc[0] === 'soleil' ? 1.4 : 1)
    scene.add(this.disc)
  }

  /** Centres the shadows on a point, in whole texels so that they don't crawl as Dada walks. */
  place({ x, z }: Vector3, height: number): void {
    const { key } = this.vp.lights
    key.target.position.set(Math.round(x / TEXEL) * TEXEL, height, Math.round(z / TEXEL) * TEXEL)
    key.position.copy(key.target.position).addScaledVector(this.direction, SUN_AWAY)
    const half = SHADOW_BOX / 2
    Object.assign(key.shadow.camera, {
      left: -half,
      right: half,
      top: half,
      bottom: -half,
      near: 1,
      far: 260,
    })
    key.shadow.camera.updateProjectionMatrix()
  }

  /** Sky and disc stay as far from the camera as they are. */
  follow(camera: Camera, { sky }: MapWorld): void {
    sky?.position.copy(camera.position)
    this.disc.position.copy(camera.position).addScaledVector(this.direction, DISC_AWAY)
    this.disc.lookAt(camera.position)
  }

  private get direction(): Vector3 {
    return _sun.fromArray(this.preset.dir)
  }
}

/** Cuts the square round; the moon has its dark seas. */
function discTexture(moon: boolean): Texture {
  const painter = () => {
    const seas = fbm(7, 4, 2)
    return (u: number, v: number): Rgba => {
      const inside = Math.hypot(u + 0.5 / DISC_TEXELS - 0.5, v + 0.5 / DISC_TEXELS - 0.5) < 0.5
      const grey = moon && seas(u, v) < 0.45 ? 196 : 255
      return [grey, grey, grey, inside ? 255 : 0]
    }
  }
  return makeTexture(moon ? 'lune' : 'soleil', DISC_TEXELS, painter, { repeat: false, alpha: true })
}
