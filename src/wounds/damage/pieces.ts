// A severed limb or head: everything beyond the cut, with its wounds, on bones of its own. It is thrown off,
// tumbles, bleeds out and lies there, until somebody shoots it or picks it up.
import {
  Bone,
  type BufferGeometry,
  Group,
  type Material,
  type MeshLambertMaterial,
  Quaternion,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { keepPicture } from '../blood/bleeding'
import { throwBack } from '../blood/obstacles'
import { DripEmitter, groundHeight } from '../blood/pools'
import { cutMaterial, freshStumpCap } from '../cutting/cutplane'
import { clipByPlanes, cutByPrisms, planeTouches } from '../cutting/cutting'
import { liningMaterial } from '../cutting/lining'
import { boundAsBody } from '../cutting/skin'
import { Ragdoll } from '../ragdoll/ragdoll'
import type { RagdollOptions } from '../ragdoll/ragdoll-layout'
import type * as T from '../types'

/** m/s along the shot, and upwards. */
const PIECE_THROW = 0.8
const PIECE_LIFT = 0.3
/** rad/s */
const PIECE_SPIN = 3
/** Seconds after which it counts as lying, even when it doesn't rest yet. */
const LYING = 2.5
/** Its open end bleeds onto the ground when it is no higher than this. */
const POOL_HEIGHT = 0.2
/**
 * Factor on the strength of a kick that reaches the simulation; a holder gets the strength without
 * it.
 */
const KICK = 1.5

export interface PieceOptions {
  cut: T.CutPlane
  damage: T.HoleDamage
  /** What lies on the body: marks, stumps, glasses. */
  attached?: SkinnedMesh[]
  /** The body as it was shown, in the world. */
  pose: T.ShownPose
  /**
   * Expected at length one, since it is multiplied by the throw speed; without it the piece gets
   * only lift and spin.
   */
  dir?: Vector3 | null
  limits: T.LimitsOf
  pools?: T.BloodPools | null
  /**
   * Scales throw and lift, but not the spin.
   */
  speed?: number
}

/**
 * The constructor copies the meshes first, then builds the ragdoll, then the drips, which need the
 * ragdoll to find the open end. From then on update moves the bones, except while somebody holds
 * the piece: then the holder places them, and release starts a new ragdoll from wherever they are.
 */
export class SeveredPiece implements T.SeveredPiece {
  readonly cut: T.CutPlane
  readonly root = new Group()
  readonly order: number[]
  /**
   * Covers the whole skeleton of the body, with -1 where the parent isn't one of its bones.
   */
  readonly parentOf: number[]
  /**
   * Indexed like the body's bones, with gaps for those left behind.
   */
  readonly bones: (Bone | undefined)[] = []
  readonly skeleton: Skeleton
  meshes: SkinnedMesh[] = []
  readonly body: SkinnedMesh | null
  sim: Ragdoll
  hold: T.PieceHolder | null = null
  claim?: unknown
  /**
   * Seconds since the cut or the last release; it runs on while the piece is held.
   */
  t = 0
  pooled = false
  readonly drips: DripEmitter | null = null
  private readonly pools: T.BloodPools | null
  private readonly limits: T.LimitsOf
  /** Lets go of the pictures of the marks that it took along: their body may be done with them long before. */
  private readonly borrowed: (() => void)[] = []
  private readonly plan: RagdollOptions

  constructor(
    readonly character: Character,
    { cut, damage, attached = [], pose, dir, limits, pools = null, speed = 1 }: PieceOptions,
  ) {
    const { bones, boneInverses } = character.skeleton
    this.cut = cut
    this.pools = pools
    this.limits = limits
    this.root.name = `morceau ${cut.bone}`
    // Compared as numbers, because the default sort would put 10 before 9.
    this.order = [...cut.sub].sort((a, b) => a - b)
    this.parentOf = bones.map(bone => bones.indexOf(bone.parent as Bone))
    // Skin indices keep the body's numbering, so the new skeleton needs a bone in each slot; those
    // left behind share this one.
    const spare = new Bone()
    this.root.add(spare)
    for (const i of this.order) {
      const bone = new Bone()
      bone.name = bones[i]!.name
      this.root.add(bone)
      this.bones[i] = bone
    }
    this.skeleton = new Skeleton(
      bones.map((_, i) => this.bones[i] ?? spare),
      boneInverses.map(inverse => inverse.clone()),
    )

    this.body = this.copyBody(damage)
    this.copyRest(damage, attached)

    const { bone, C, F, r } = cut
    // Kept for release, which must build the same ragdoll again. A cut radius of 0.05 gives 0.04
    // here, and thin ones stop at 0.01.
    this.plan = { only: cut.names, cuts: [{ bone, C, F, r: Math.max(0.01, 0.8 * r), piece: true }] }
    this.sim = new Ragdoll(character, pose, limits, null, this.plan)
    const push = new Vector3(0, PIECE_LIFT * speed, 0)
    if (dir) push.addScaledVector(dir, PIECE_THROW * speed)
    this.sim.push(push, PIECE_SPIN)
    if (pools && this.cutPoint())
      this.drips = new DripEmitter(this.root, pools, () => this.cutPoint(), {
        duration: 7,
        rate: 14,
        pulse: 0,
        max: 120,
      })
    // A step of no length, to put the bones in place before the piece is first drawn.
    this.update(0)
  }

  // ------------------------------------------------------------------------------------------- meshes

  private copyBody({ c: { mesh }, walls }: T.HoleDamage): SkinnedMesh | null {
    const skin = this.severed(mesh.geometry)
    const material: Material = mesh.userData.baseMaterial ?? mesh.material
    const body = this.add(skin, material, 'morceau')
    // When nothing is left beyond the cut, add has already disposed of the geometry, so the lining
    // can't use it.
    if (body) {
      body.castShadow = true
      // Sleeves and torn skin are seen from within.
      this.add(skin, liningMaterial(), 'dedans')
    }
    this.add(this.severed(walls.geometry), walls.material as Material, 'parois')
    return body
  }

  private copyRest({ src, interiors, prisms }: T.HoleDamage, attached: SkinnedMesh[]): void {
    const { cut } = this
    // Whether the plane touches is asked of the source geometry, but what gets clipped is the mesh
    // as it is now.
    const copy = (mesh: SkinnedMesh, source: BufferGeometry) => {
      if (mesh.geometry.attributes.position?.count && planeTouches(source, cut))
        this.add(this.severed(mesh.geometry), mesh.material as Material, mesh.name)
    }
    for (const { part, src: whole } of interiors)
      if (part.mesh?.isSkinnedMesh && whole) copy(part.mesh, whole)
    // Remembered as a count because copy may skip some; only the pictures of attached things are
    // borrowed, not those of the interiors.
    const firstAttached = this.meshes.length
    for (const mesh of attached) copy(mesh, (mesh.userData as T.AttachedData).src ?? mesh.geometry)
    for (const { material } of this.meshes.slice(firstAttached)) {
      const { map } = material as MeshLambertMaterial
      this.borrowed.push(keepPicture(material as Material) ?? (() => map?.dispose()))
    }
    const bones = interiors.flatMap(({ src: whole }) => whole ?? [])
    let cap = freshStumpCap(cut, src, bones, -1)
    if (prisms.length) {
      // The cap is made without holes, so the channels are cut through it afterwards, and the
      // uncut one is disposed of here because nothing else holds it.
      const whole = cap
      cap = cutByPrisms(whole, prisms)
      whole.dispose()
    }
    this.add(cap, cutMaterial(), 'coupe')
  }

  private severed(geometry: BufferGeometry): BufferGeometry {
    return clipByPlanes(geometry, [this.cut], true)
  }

  /**
   * Takes over the geometry: an empty one is disposed of at once, the others go with the piece.
   */
  private add(geometry: BufferGeometry, material: Material, name: string): SkinnedMesh | null {
    if (!geometry.attributes.position?.count) {
      geometry.dispose()
      return null
    }
    rebindOutside(geometry, this.cut.sub, this.cut.bi)
    const mesh = boundAsBody(new SkinnedMesh(geometry, material))
    mesh.name = name
    // Bounds worked out for one pose don't follow the bones, and culling by them could hide a
    // piece that is in view.
    mesh.frustumCulled = false
    mesh.receiveShadow = true
    // Given a bind matrix, three.js keeps the copied inverses; otherwise it would work them out
    // anew from bones that haven't been placed yet.
    mesh.bind(this.skeleton, this.character.mesh.bindMatrix)
    this.root.add(mesh)
    this.meshes.push(mesh)
    return mesh
  }

  // ------------------------------------------------------------------------------------------- motion

  /** The middle of its open end. */
  private cutPoint(): Vector3 | null {
    const { x, key } = this.sim
    return x[key[`cut:${this.cut.bone}`]!] ?? null
  }

  update(step: number): void {
    // Comes before the check for a holder, so a piece goes on dripping in somebody's hand.
    this.drips?.update(step)
    this.t += step
    if (this.hold) return
    const { sim } = this
    if (!sim.asleep) {
      // The first point stands for the whole piece when looking for ground and obstacles. The
      // floor has to be set before the simulation steps.
      const { x, y, z } = sim.x[0]!
      sim.floorY = groundHeight(x, z, y)
      throwBack(sim.x[0]!, sim.v[0]!, sim.v, step)
    }
    sim.update(step)
    sim.applyWorld(this.bones, this.order, this.parentOf)
    if (!this.pooled && this.pools && (sim.asleep || this.t > LYING)) this.layPool(this.pools)
  }

  private layPool(pools: T.BloodPools): void {
    // Set even when the open end turns out to be too high, so there is one try for each time it
    // lies down.
    this.pooled = true
    const end = this.cutPoint()
    // The third value given to the pools grows with the cut: a radius of 0.04 gives 0.08 + 0.06 =
    // 0.14, and it never exceeds 0.18.
    const { floorY } = this.sim
    if (end && end.y - floorY < POOL_HEIGHT)
      pools.add(end.x, end.z, 0.08 + Math.min(0.1, 1.5 * this.cut.r), 0.01, floorY)
  }

  kick(point: Vector3, dir: Vector3, strength = 1): void {
    if (this.hold) this.hold.hit?.(point, dir, strength)
    else this.sim.kick({ point, dir, strength: strength * KICK })
  }

  /**
   * A given pose serves as the previous one, together with its time step, so movement can carry
   * over. Without it both poses are equal. Bones that the piece lacks get a zero place, just to
   * keep the numbering.
   */
  release(push: Vector3 | null = null, pose: Pick<T.ShownPose, 'P' | 'Q' | 'dt'> | null = null): void {
    this.hold = null
    const P = this.parentOf.map((_, i) => this.bones[i]?.position.clone() ?? new Vector3())
    const Q = this.parentOf.map((_, i) => this.bones[i]?.quaternion.clone() ?? new Quaternion())
    const shown = { P, Q, Pp: pose?.P ?? P, Qp: pose?.Q ?? Q, dt: pose?.dt ?? 1 / 60 }
    this.sim = new Ragdoll(this.character, shown, this.limits, null, this.plan)
    if (push) this.sim.push(push, PIECE_SPIN / 2)
    else this.sim.wake()
    // Starts the wait for lying down again, so the piece can leave another pool where it lands.
    this.t = 0
    this.pooled = false
  }

  dispose(): void {
    this.root.removeFromParent()
    this.drips?.dispose()
    for (const { geometry } of this.meshes) geometry.dispose()
    // Emptied while letting go, so a second call can't give the same picture back twice. Materials
    // aren't disposed of, because the body shares them.
    for (const letGo of this.borrowed.splice(0)) letGo()
    this.skeleton.dispose()
    this.meshes = []
  }
}

/** Skin that also hung on bones left behind follows the cut one. */
function rebindOutside({ attributes }: BufferGeometry, sub: ReadonlySet<number>, bone: number): void {
  // Writes into the geometry itself, which must therefore be the piece's own copy. Weights stay as
  // they are: with bones 5 to 7 kept and 5 as the cut one, indices 4 and 5 become 5 and 5, and
  // their sum of weights is unchanged.
  const { array } = attributes.skinIndex!
  for (let i = 0; i < array.length; i++) if (!sub.has(array[i]!)) array[i] = bone
}
