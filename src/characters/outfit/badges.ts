// What ties a person to the sheet: the number on a hazmat suit, and the sheriff's star.

import {
  type Bone,
  type BufferGeometry,
  type CanvasTexture,
  CircleGeometry,
  ExtrudeGeometry,
  Group,
  type Material,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  Quaternion,
  Shape,
  type Skeleton,
  type SkinnedMesh,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import { hashStr } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { BONE_INDEX } from '../rig'
import type {
  BadgeTicket,
  CharacterSpec,
  BadgeRegistry as Contract,
  OutfitSpec,
  PinnedInsigne,
  Rig,
} from '../types'

const { PI, cos, sin, max, min } = Math

// ------------------------------------------------------------------------------------ hazmat numbers

export const MAX_BADGE = 999

/** The number that somebody gets when it is free, so that it stays the same from build to build. */
export function badgeHashNumber(id = ''): number {
  return (hashStr(`badge:${id}`) % MAX_BADGE) + 1
}

export class BadgeRegistry implements Contract {
  readonly owners: Contract['owners'] = new Map()

  reset(): void {
    this.owners.clear()
  }

  /** The number that was handed out to this person, or 0. */
  of(id: string): number {
    for (const [number, owner] of this.owners) if (owner.id === id && !owner.manual) return number
    return 0
  }

  hold(number: number, id: string, manual = false): number {
    const owner = this.owners.get(number)
    if (!owner) this.owners.set(number, { id, refs: 1, manual })
    else if (owner.id === id) owner.refs++
    else {
      console.warn(`badges : numéro ${number} déjà pris par ${owner.id} (${id} le garde, choisi à la main)`)
    }
    return number
  }

  /** The person's own number again, or the first free one from `preferred` on. */
  take(id: string, preferred: number): number {
    const held = this.of(id)
    if (held) return this.hold(held, id)
    for (let i = 0; i < MAX_BADGE; i++) {
      const number = ((preferred - 1 + i) % MAX_BADGE) + 1
      if (!this.owners.has(number)) return this.hold(number, id)
    }
    return this.hold(preferred, id)
  }

  release(number: number, id: string): void {
    const owner = this.owners.get(number)
    if (owner?.id !== id) return
    if (--owner.refs <= 0) this.owners.delete(number)
  }
}

/** Numbers everybody whose builder brings no registry of his own. */
export const BADGES = new BadgeRegistry()

export function resolveBadge(spec: CharacterSpec, registry: Contract | null = BADGES): BadgeTicket {
  const { top } = spec.outfit
  if (top.style !== 'hazmat') return { text: '', release() {} }
  const id = spec.id || ''
  const digits = String(top.number ?? '')
    .replace(/\D/g, '')
    .slice(0, 4)
  let number = Number(digits)
  if (!digits) number = registry ? registry.take(id, badgeHashNumber(id)) : badgeHashNumber(id)
  else if (number >= 1 && number <= MAX_BADGE) registry?.hold(number, id, true)
  let held = true
  return {
    text: (digits || String(number)).padStart(3, '0'),
    release() {
      if (held) registry?.release(number, id)
      held = false
    },
  }
}

// ------------------------------------------------------------------------------------------ insignia

/** Metres. */
const STAR_SIZES = { R: 0.031, r: 0.0165, depth: 0.0024, ball: 0.0043, disc: 0.0118, gap: 0.003 }
const STAR_GOLD = { color: '#d8b25a', metalness: 0.62, roughness: 0.3 }
/** A metal with nothing around it to mirror would be dark: what lights the star lights all of its gold. */
const GOLD_LEAF: ShaderPatch = {
  name: 'dorure',
  fragment: { after: { lights_physical_fragment: 'material.diffuseContribution = diffuseColor.rgb;' } },
}
const gold = (map: CanvasTexture | null = null) =>
  addPatch(new MeshStandardMaterial({ ...STAR_GOLD, map }), GOLD_LEAF)
const SLOPE_REACH = 0.02

export const INSIGNIA: ReadonlyMap<string, () => Group> = new Map([['sherif', buildSheriffStar]])

/** Pins the star on the chest, where it follows the spine. Null when there is none, or no chest under it. */
export function pinInsigne(
  {
    mesh,
    skeleton,
    bones,
    rig,
  }: {
    mesh: SkinnedMesh<BufferGeometry, Material>
    skeleton: Skeleton
    bones: Record<string, Bone>
    rig: Rig
  },
  insigne: OutfitSpec['insigne'],
): PinnedInsigne | null {
  const make = INSIGNIA.get(insigne.type)
  const { spine } = bones
  if (!make || !spine) return null

  const shoulder = rig.J.shoulder_L
  const side = insigne.side === 'R' ? -1 : 1
  const x = side * (0.55 * Math.abs(shoulder.x) - insigne.x / 100)
  const y = shoulder.y - 0.15 + insigne.y / 100
  const depth = chestDepthLookup(mesh.geometry)
  const z = depth(x, y)
  if (z === null) return null
  const slope = (dx: number, dy: number) =>
    ((depth(x + dx, y + dy) ?? z) - (depth(x - dx, y - dy) ?? z)) / (2 * SLOPE_REACH)
  const normal = new Vector3(-slope(SLOPE_REACH, 0), -slope(0, SLOPE_REACH), 1).normalize()

  const group = make()
  group.name = 'insigne'
  const place = new Matrix4().compose(
    new Vector3(x, y, z).addScaledVector(normal, STAR_SIZES.gap),
    new Quaternion().setFromUnitVectors(new Vector3(0, 0, 1), normal),
    new Vector3(1, 1, 1),
  )
  place.premultiply(mesh.bindMatrix).premultiply(skeleton.boneInverses[skeleton.bones.indexOf(spine)])
  place.decompose(group.position, group.quaternion, group.scale)
  spine.add(group)
  return {
    group,
    dispose() {
      group.removeFromParent()
      group.traverse(part => {
        if (!(part instanceof Mesh)) return
        part.geometry.dispose()
        part.material.map?.dispose()
        part.material.dispose()
      })
    },
  }
}

const CHEST_BONES = new Set(['spine', 'hips', 'breast.L', 'breast.R'].map(name => BONE_INDEX[name]))

/** How far forward the chest reaches at a point seen from the front; null beside the body. */
export function chestDepthLookup(geometry: BufferGeometry): (x: number, y: number) => number | null {
  const { position, skinIndex, skinWeight } = geometry.attributes
  const index = geometry.index!
  const ofChest = (vertex: number) => {
    let slot = 0
    for (let s = 1; s < 4; s++) {
      if (skinWeight.getComponent(vertex, s) > skinWeight.getComponent(vertex, slot)) slot = s
    }
    return CHEST_BONES.has(skinIndex.getComponent(vertex, slot))
  }
  const corners: number[] = []
  for (let i = 0; i < index.count; i += 3) {
    const [a, b, c] = [index.getX(i), index.getX(i + 1), index.getX(i + 2)]
    if (max(position.getZ(a), position.getZ(b), position.getZ(c)) > 0 && ofChest(a)) corners.push(a, b, c)
  }
  return (x, y) => {
    let nearest: number | null = null
    for (let i = 0; i < corners.length; i += 3) {
      const [a, b, c] = [corners[i], corners[i + 1], corners[i + 2]]
      const [ax, ay] = [position.getX(a) - x, position.getY(a) - y]
      const [bx, by] = [position.getX(b) - x, position.getY(b) - y]
      const [cx, cy] = [position.getX(c) - x, position.getY(c) - y]
      const wa = bx * cy - by * cx
      const wb = cx * ay - cy * ax
      const wc = ax * by - ay * bx
      const area = wa + wb + wc
      // Also true of a place that is no number.
      if (Math.abs(area) < 1e-12 || !(min(wa / area, wb / area, wc / area) >= 0)) continue
      const z = (wa * position.getZ(a) + wb * position.getZ(b) + wc * position.getZ(c)) / area
      if (nearest === null || z > nearest) nearest = z
    }
    return nearest
  }
}

/** Six points with a ball on each, and an engraved disc in the middle. Faces +z. */
export function buildSheriffStar(): Group {
  const { R, r, depth, ball, disc } = STAR_SIZES
  const outline = new Shape()
  trace(outline, 12, PI / 2, R, r)
  const bevel = { bevelThickness: 0.0007, bevelSize: 0.0007, bevelSegments: 1, curveSegments: 1 }
  const metal: BufferGeometry[] = [
    struck(new ExtrudeGeometry(outline, { depth, bevelEnabled: true, ...bevel })),
    new TorusGeometry(disc, 0.0011, 6, 28).translate(0, 0, depth + 0.0012),
  ]
  for (let k = 0; k < 6; k++) {
    const angle = PI / 2 + (k * PI) / 3
    const reach = R + 0.55 * ball
    const [x, y] = [reach * cos(angle), reach * sin(angle)]
    metal.push(new SphereGeometry(ball, 10, 8).translate(x, y, depth / 2 + 0.0005))
  }
  // One piece: a star costs two draws, not nine.
  const plain = metal.map(part => (part.index ? part.toNonIndexed() : part))
  const points = new Mesh(mergeGeometries(plain), gold())
  const engraved = new Mesh(
    new CircleGeometry(disc, 28).translate(0, 0, depth + 0.0009),
    gold(starDiscTexture()),
  )
  const star = new Group()
  for (const part of [points, engraved]) {
    part.castShadow = true
    part.receiveShadow = true
    star.add(part)
  }
  return star
}

/** Shades the flat face as if it were struck from behind: some of its points catch the light from any side. */
function struck(star: BufferGeometry): BufferGeometry {
  const { position, normal } = star.attributes
  const face = new Vector3()
  for (let i = 0; i < normal.count; i++) {
    if (normal.getZ(i) < 0.99) continue
    face.set(position.getX(i), position.getY(i), STAR_SIZES.R).normalize()
    normal.setXYZ(i, face.x, face.y, face.z)
  }
  return star
}

/** A star's outline: `points` corners, in turn far out and near. */
function trace(
  path: { moveTo(x: number, y: number): void; lineTo(x: number, y: number): void },
  points: number,
  from: number,
  far: number,
  near: number,
): void {
  for (let k = 0; k < points; k++) {
    const angle = from + (k * TAU) / points
    const reach = k % 2 ? near : far
    const [x, y] = [reach * cos(angle), reach * sin(angle)]
    if (k) path.lineTo(x, y)
    else path.moveTo(x, y)
  }
}

const DISC = 128
const LETTER_STEP = 0.27

export function starDiscTexture(): CanvasTexture {
  const { canvas, ctx } = canvas2d(DISC, DISC)
  const middle = DISC / 2
  const shine = ctx.createRadialGradient(0.4 * DISC, 0.35 * DISC, 4, middle, middle, middle)
  shine.addColorStop(0, '#f4dc98')
  shine.addColorStop(1, '#b88f3e')
  ctx.fillStyle = shine
  ctx.fillRect(0, 0, DISC, DISC)
  ctx.strokeStyle = '#6e5320'
  ctx.lineWidth = 3
  ctx.beginPath()
  ctx.arc(middle, middle, 0.44 * DISC, 0, TAU)
  ctx.stroke()

  ctx.fillStyle = '#5c4418'
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.translate(middle, middle)
  /** Along the top (1) or the bottom (−1), readable from left to right. */
  const letter = (text: string, px: number, radius: number, way: 1 | -1) => {
    ctx.font = `bold ${px}px sans-serif`
    const letters = [...text]
    letters.forEach((sign, i) => {
      const angle = way * ((i - (letters.length - 1) / 2) * LETTER_STEP - PI / 2)
      ctx.save()
      ctx.translate(radius * cos(angle), radius * sin(angle))
      ctx.rotate(angle + (way * PI) / 2)
      ctx.fillText(sign, 0, 0)
      ctx.restore()
    })
  }
  letter('SHERIFF', 19, 0.32 * DISC, 1)
  letter('VODEZ IVADUV', 13, 0.33 * DISC, -1)
  ctx.beginPath()
  trace(ctx, 10, -PI / 2, 16, 7)
  ctx.closePath()
  ctx.fill()

  return canvasTexture(canvas, { filter: 'smooth' })
}
