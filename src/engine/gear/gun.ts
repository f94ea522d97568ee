// A gun in the scene: its model with the muzzle flash, the laser under the barrel, and what moves at a shot.
import { Group, type Mesh, type Scene, Vector3 } from 'three'
import { BERETTA, buildBeretta } from '../../armes/pistolet'
import type { GunModel } from '../../armes/types'
import { ramp as ease } from '../../shared/maths'
import {
  FIRST_BURST,
  FLASH_INTENSITY,
  FLASH_REACH,
  flashLight,
  type MuzzleFlash,
  muzzleFlash,
  shuffleFlash,
} from '../fx/muzzle-flash'
import type * as T from '../types'
import { laserModule } from './laser'

/** Seconds that the pistol's slide takes back, and home again. */
export const PISTOL_CYCLE = { back: 0.03, ret: 0.07 }

interface GunOptions {
  name?: string
  /** Size of the muzzle flash. */
  flash?: number
  /**
   * On unless set to false, but a model without a seat for the module still gets none.
   */
  laser?: boolean
  shell?: string
}

/**
 * Model, laser module and flash all hang under root, so moving root carries the whole gun. Points
 * are kept in root's space, with the barrel along +z; world and axis take them out into the scene.
 */
export class Gun implements T.Gun {
  readonly root = new Group()
  readonly model: Group
  readonly points: T.GunPoints
  readonly pose: GunModel['pose']
  readonly muzzle: Vector3
  readonly bore: number
  readonly eject: Vector3
  readonly laser: Vector3 | null = null
  readonly flashGroup: Group
  readonly flashK: number
  readonly star: T.Gun['star']
  readonly flames: MuzzleFlash['flames']
  readonly light = flashLight()
  /**
   * In root's space, a little ahead of the muzzle; update turns it into a place in the scene.
   */
  readonly lightAt: Vector3
  readonly lightDist: number
  readonly shell: string
  /**
   * Frames of flash still to show: fire fills it, update counts it down.
   */
  flashFrames = 0

  constructor(gun: GunModel, { name = gun.name, flash = 1, laser = true, shell = '9mm' }: GunOptions = {}) {
    const { model, points } = gun
    this.model = model
    this.points = points
    this.pose = gun.pose
    this.shell = shell
    this.root.name = name
    this.root.add(model)
    this.muzzle = points.muzzle
    this.bore = points.muzzle.y
    this.eject = points.eject
    if (laser && points.laser) {
      const { module, emitter } = laserModule(points.laser)
      this.laser = emitter
      this.root.add(module)
    }
    const { group, star, flames } = muzzleFlash(this.muzzle, flash)
    this.flashGroup = group
    this.star = star
    this.flames = flames
    this.flashK = flash
    this.root.add(group)
    this.lightAt = new Vector3(0, 0, 0.05).add(this.muzzle)
    // The reach grows with the root of the flash: a flash of 1.6 carries about 1.26 times as far,
    // not 1.6 times.
    this.lightDist = FLASH_REACH * Math.sqrt(flash)
  }

  fire(): void {
    // The third frame is for flashes above 1, and it alone gets FIRST_BURST in update. The
    // pistol's flash is 1, so it starts at 2 and has no burst.
    this.flashFrames = this.flashK > 1 ? 3 : 2
    shuffleFlash({ group: this.flashGroup, star: this.star, flames: this.flames })
  }

  /** The flash lasts frames, not seconds: a slow machine shows it too. */
  update(_step?: number): void {
    const { light } = this
    if (!light.parent) this.bringLight()
    const lit = this.flashFrames > 0
    this.flashGroup.visible = lit
    if (lit) {
      // The mark says which gun lit the light last. Only that gun may put it out below; otherwise
      // an idle gun could darken another's flash on a light they have in common.
      light.userData.arme = this
      light.distance = this.lightDist
      light.intensity = FLASH_INTENSITY * this.flashK * (this.flashFrames > 2 ? FIRST_BURST : 1)
      this.world(this.lightAt, light.position)
      this.flashFrames--
    } else if (light.userData.arme === this) light.intensity = 0
  }

  world(point: Vector3, out: Vector3): Vector3 {
    // Takes matrixWorld as it stands: after moving the gun, its matrices must be updated first, or
    // the point lags behind.
    return out.copy(point).applyMatrix4(this.root.matrixWorld)
  }

  axis(out: Vector3): Vector3 {
    return out.set(0, 0, 1).transformDirection(this.root.matrixWorld)
  }

  hull(): Vector3[] {
    const found: Vector3[] = []
    // Parents and children both, since the places below are worked out from world matrices.
    this.root.updateWorldMatrix(true, true)
    const toRoot = this.root.matrixWorld.clone().invert()
    const visit = (o: Mesh['parent'] & object) => {
      // The flash is no part of the gun's body, and would make the outline too big. The laser
      // module does count, so what is cut to this hull leaves room for it.
      if (o === this.flashGroup) return
      if ((o as Mesh).isMesh) {
        const { position } = (o as Mesh).geometry.attributes
        const place = toRoot.clone().multiply(o.matrixWorld)
        for (let i = 0; i < position.count; i++) {
          found.push(new Vector3().fromBufferAttribute(position, i).applyMatrix4(place))
        }
      }
      o.children.forEach(visit)
    }
    visit(this.root)
    return found
  }

  private bringLight(): void {
    let top: Mesh['parent'] = this.root
    while (top.parent) top = top.parent
    // A gun not yet hung in a scene gets no light; update tries again as long as the light has no
    // parent.
    if ((top as Scene).isScene) top.add(this.light)
  }
}

export class Pistol extends Gun implements T.Pistol {
  /**
   * Seconds since the shot; infinity means that the slide is at rest.
   */
  slideT = Number.POSITIVE_INFINITY
  cocked = false

  constructor() {
    super(buildBeretta())
  }

  override fire(): void {
    super.fire()
    this.slideT = 0
    this.cocked = true
  }

  override update(step = 1 / 60): void {
    super.update()
    const { back, ret } = PISTOL_CYCLE
    const t = this.slideT
    if (t === Number.POSITIVE_INFINITY) {
      this.pose({ slide: 0, hammer: this.cocked ? BERETTA.cock : 0 })
      return
    }
    // Halfway back at 0.015 seconds, fully back at 0.03, then eased home until 0.1.
    const s = t < back ? t / back : 1 - ease((t - back) / ret)
    // The hammer falls at the shot; the slide cocks it again.
    this.pose({ slide: BERETTA.slide * s, hammer: t > 0 ? BERETTA.cock + BERETTA.push * s : 0 })
    // The pose is set before time moves on, so the first update after a shot shows t at 0 with the
    // hammer down. A step longer than 0.1 then goes straight to rest, with the hammer cocked.
    this.slideT = t + step > back + ret ? Number.POSITIVE_INFINITY : t + step
  }
}

export class LongGun extends Gun implements T.LongGun {
  readonly butt: Vector3
  readonly support: Vector3
  readonly bolt?: Vector3
  readonly eyepiece?: Vector3
  readonly length: number

  constructor(gun: GunModel, { flash = 1.6, shell = '12', ...options }: GunOptions = {}) {
    super(gun, { ...options, flash, shell })
    const { butt, pump, fore, bolt, eyepiece } = gun.points
    // The shoulder and the left hand both need a place on the gun, so a model lacking either is
    // refused here, before anything tries to pose it. Either pump or fore will do for the hand;
    // the pump wins when there are both.
    if (!butt || !(pump ?? fore)) throw new Error(`armes : « ${gun.name} » ne s'épaule pas`)
    this.butt = butt
    this.support = (pump ?? fore)!
    this.bolt = bolt
    this.eyepiece = eyepiece
    this.length = gun.length ?? 1
  }
}
