// Spent shells: they fly out of a gun, clink on the ground and stay lying there.

import {
  type BufferGeometry,
  CylinderGeometry,
  Group,
  type Material,
  Mesh,
  MeshLambertMaterial,
  Quaternion,
  type Scene,
  Vector2,
  type Vector3,
} from 'three'
import { UP } from '../../shared/space'
import type * as T from '../types'
import { fallingFrom } from './falling'

const GRAVITY = 9.81
/**
 * Holds while `max` is unset; a `max` of 0 counts and leaves no shells at all.
 */
const MAX = 30
/** Slower than this, up or down, it lies still. */
const RESTS_BELOW = 0.25

interface Kind {
  /** Height of its axis when it lies. */
  r: number
  /**
   * Shared by all shells of the kind, so taking a shell out of the scene must not dispose of them.
   */
  pieces: [BufferGeometry, Material][]
}

/** Along z, its mouth ahead. */
const cylinder = (front: number, back: number, length: number, sides: number, z: number) =>
  new CylinderGeometry(front, back, length, sides).rotateX(Math.PI / 2).translate(0, 0, z)

/**
 * Metres, with the pieces set end to end: in '12' the hull runs from −0.017 to 0.035 and the brass
 * from −0.034 to −0.017.
 */
function buildKinds(): Map<string, Kind> {
  const brass = new MeshLambertMaterial({ color: '#c9a24a', emissive: '#2a1a00' })
  const hull = new MeshLambertMaterial({ color: '#b3161a', emissive: '#2a0202' })
  return new Map<string, Kind>([
    ['9mm', { r: 0.0048, pieces: [[cylinder(0.0048, 0.0048, 0.019, 6, 0), brass]] }],
    [
      '12',
      {
        r: 0.0108,
        pieces: [
          [cylinder(0.0102, 0.0102, 0.052, 8, 0.009), hull],
          [cylinder(0.0108, 0.0108, 0.017, 8, -0.0255), brass],
        ],
      },
    ],
    [
      'rifle',
      {
        r: 0.0062,
        pieces: [
          [cylinder(0.0062, 0.0062, 0.05, 8, -0.006), brass],
          [cylinder(0.0036, 0.0062, 0.016, 6, 0.027), brass],
        ],
      },
    ],
  ])
}

type Shell = T.ShellCasings['list'][number]

const _tilt = new Quaternion()

export class ShellCasings implements T.ShellCasings {
  /** Oldest first. */
  readonly list: Shell[] = []
  readonly kinds: readonly string[]
  max?: number
  /**
   * Without it the floor lies at height 0.
   */
  ground: T.ShellCasings['ground'] = null
  normal: T.ShellCasings['normal'] = null
  private readonly table = buildKinds()

  constructor(
    private readonly scene: Scene,
    public onBounce: T.ShellCasings['onBounce'] = null,
  ) {
    this.kinds = [...this.table.keys()]
    // Never seen: with them the renderer learns to draw shells before the first shot.
    const samples = new Group()
    samples.visible = false
    for (const { pieces } of this.table.values()) samples.add(...pieces.map(piece => new Mesh(...piece)))
    scene.add(samples)
  }

  eject(position: Vector3, velocity: Vector3, kind = '9mm'): void {
    // A kind that the table doesn't know flies as '9mm'.
    const { r, pieces } = this.table.get(kind) ?? this.table.get('9mm')!
    const group = new Group()
    group.name = 'douille'
    for (const [geometry, material] of pieces) {
      const mesh = new Mesh(geometry, material)
      mesh.castShadow = true
      group.add(mesh)
    }
    group.position.copy(position)
    group.rotation.set(6 * Math.random(), 6 * Math.random(), 0)
    this.scene.add(group)
    const spin = new Vector2(20 * Math.random() - 10, 25)
    // The velocity is copied, because `fly` changes it and callers may pass a scratch vector.
    this.list.push({ group, r, v: velocity.clone(), spin, rest: false })
    // A loop, since `max` may have been lowered by more than one since the last shot.
    while (this.list.length > (this.max ?? MAX)) this.list.shift()!.group.removeFromParent()
  }

  update(step: number): void {
    for (const shell of this.list) if (!shell.rest) this.fly(shell, step)
  }

  clear(): void {
    for (const { group } of this.list) group.removeFromParent()
    this.list.length = 0
  }

  private fly(shell: Shell, step: number): void {
    const { v, spin, r } = shell
    const { position, rotation } = shell.group
    v.y -= GRAVITY * step
    // Taken before the move, so that the ground is asked for from where the step began and not
    // from a point already below it.
    const from = fallingFrom(position.y)
    position.addScaledVector(v, step)
    rotation.x += spin.x * step
    rotation.y += spin.y * step
    const floor = (this.ground?.(position.x, position.z, from) ?? 0) + r
    // A shell that is rising isn't caught, even below the floor.
    if (position.y >= floor || v.y >= 0) return
    position.y = floor
    // Has to come before the speed is turned round. An impact at 3 m/s or more reports 1, one at
    // 1.5 m/s reports 0.5.
    this.onBounce?.(Math.min(1, -v.y / 3))
    // Falling at 3 m/s it leaves with 1.05, then with about 0.37, and at the third contact 0.13 is
    // below `RESTS_BELOW`: it lies still.
    v.set(0.5 * v.x, -0.35 * v.y, 0.5 * v.z)
    spin.multiplyScalar(0.5)
    if (v.y < RESTS_BELOW) this.lie(shell)
  }

  /** On its side, along the slope. */
  private lie(shell: Shell): void {
    const { position, rotation, quaternion } = shell.group
    shell.rest = true
    // Without pitch the axis, which is z, lies level, and the heading stays. The tilt is
    // multiplied in from the left, so it acts in the world after the heading; it expects a normal
    // of unit length.
    rotation.set(0, rotation.y, 0)
    const normal = this.normal?.(position.x, position.z)
    if (normal) quaternion.premultiply(_tilt.setFromUnitVectors(UP, normal))
  }
}
