// The red dot: the module under a barrel, and the beam that shows where the barrel points.
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  type Camera,
  CircleGeometry,
  Group,
  Line,
  LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  type Scene,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import type { LaserSeat } from '../../armes/types'
import { GLOWING, glowTexture, pixelTexture } from '../fx/effect-material'
import type * as T from '../types'

/**
 * Length of the beam when it meets nothing; a hit farther off is still drawn to its full distance.
 */
const RANGE = 40

/** Hangs under the barrel; `emitter` is where the beam leaves. */
export function laserModule({ bottom, front, size }: LaserSeat): { module: Group; emitter: Vector3 } {
  const [length, height, width] = size
  // The module's top sits 0.001 under the barrel: with bottom at 0.05 and a height of 0.02, the
  // centre is at 0.039 and the top at 0.049.
  const centre = bottom - height / 2 - 0.001
  const module = new Group()
  module.name = 'module laser'
  const box = new Mesh(
    new BoxGeometry(width, height, length),
    new MeshLambertMaterial({ color: '#151517', flatShading: true }),
  )
  box.position.set(0, centre, front - length / 2)
  box.castShadow = true
  // Just ahead of the box's face, so that the lens placed here does not flicker against it.
  const emitter = new Vector3(0, centre, front + 0.0005)
  const lens = new Mesh(new CircleGeometry(0.004, 8), new MeshBasicMaterial({ color: '#ff2a18', fog: false }))
  lens.position.copy(emitter)
  const glow = new Sprite(
    new SpriteMaterial({ ...GLOWING, map: glowTexture('#ff3a24', '#a00800'), color: '#ff4030' }),
  )
  glow.scale.setScalar(0.018)
  glow.position.copy(emitter).setZ(emitter.z + 0.003)
  module.add(box, lens, glow)
  return { module, emitter }
}

function dotTexture() {
  return pixelTexture(16, 16, (x, y) => {
    // 7.5 is the middle of 16 pixels. The corner comes to 1.33 and stays clear; a pixel next to
    // the middle comes to 0.09 and is palest.
    const d = Math.hypot(x - 7.5, y - 7.5) / 8
    return d > 1 ? null : d < 0.3 ? '#ffd8cc' : d < 0.65 ? '#ff2a14' : '#c40c04'
  })
}

/**
 * Holds the beam's far end when nothing is hit, otherwise the way from the hit to the camera; set
 * never needs both at once.
 */
const _eye = new Vector3()

export class LaserSight implements T.LaserSight {
  readonly line: Line<BufferGeometry, LineBasicMaterial>
  readonly dot: Sprite
  readonly halo: Sprite

  constructor(scene: Scene) {
    const geometry = new BufferGeometry().setAttribute(
      'position',
      new BufferAttribute(new Float32Array(6), 3),
    )
    this.line = new Line(geometry, new LineBasicMaterial({ ...GLOWING, color: '#ff2414', opacity: 0.65 }))
    this.line.name = 'faisceau laser'
    // The ends move in every set, but the bounds used for culling are not worked out anew, so the
    // beam could vanish while in view.
    this.line.frustumCulled = false
    const flat = { transparent: true, depthWrite: false, fog: false, toneMapped: false }
    this.dot = new Sprite(new SpriteMaterial({ ...flat, map: dotTexture() }))
    this.dot.name = 'point laser'
    this.halo = new Sprite(
      new SpriteMaterial({
        ...GLOWING,
        map: glowTexture('#ff2a18', '#900600'),
        color: '#ff6050',
        opacity: 0.8,
      }),
    )
    this.dot.renderOrder = this.halo.renderOrder = 2
    scene.add(this.line, this.halo, this.dot)
    this.hide()
  }

  /** From the emitter to what the barrel points at; with nothing there, into the distance. */
  set(from: Vector3, hit: Vector3 | null, direction: Vector3, camera: Camera, range = RANGE): void {
    const { line, dot, halo } = this
    const end = hit ?? _eye.copy(direction).multiplyScalar(range).add(from)
    const { position } = line.geometry.attributes
    position.setXYZ(0, from.x, from.y, from.z)
    position.setXYZ(1, end.x, end.y, end.z)
    position.needsUpdate = true
    line.visible = true
    dot.visible = halo.visible = hit !== null
    if (!hit) return
    // A little before the wall, and never too small to be seen.
    _eye.setFromMatrixPosition(camera.matrixWorld).sub(hit)
    // Read before the next line normalises _eye, after which its length would be 1.
    const far = _eye.length()
    // Towards the camera by 0.004 of the distance: 0.008 at 2 units, and no more than 0.025 from
    // 6.25 units on. In the wall's own plane the dot would be partly swallowed.
    dot.position.copy(hit).addScaledVector(_eye.normalize(), Math.min(0.025, 0.004 * far))
    halo.position.copy(dot.position)
    // Growing with distance keeps the dot about equally big on the screen: 0.055 at 10 units.
    // Nearer than about 2.2 the floor of 0.012 holds. The random factor, 0.93 to 1.07, makes it
    // shimmer.
    const size = Math.max(0.012, 0.0055 * far) * (0.93 + 0.14 * Math.random())
    dot.scale.setScalar(size)
    halo.scale.setScalar(2.4 * size)
    halo.material.opacity = 0.45 + 0.2 * Math.random()
  }

  hide(): void {
    this.line.visible = this.dot.visible = this.halo.visible = false
  }
}
