// Trees: those of the forests, and those that stand alone, lean, lie across the road or are in splinters.

import { Matrix4, Quaternion, Vector3 } from 'three'
import { clamp, DEGREES, lerp, TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { UP } from '../../shared/space'
import { catalogPlacement, FENCE_JUMP_MAX, placementMatrix } from '../geo'
import { SKETCHED_WOOD } from '../models/batch'
import { cachedBuild, catalogKeys, catalogModel, renderMode } from '../models/catalog'
import { TREE_SPECIES, treeGeometry } from '../models/figures'
import { sketchMesh } from '../models/sketch'
import { FINAL_HOOKS } from '../registre'
import type { CatalogModel, ColliderSegment, MapItem, MapWorld, ModelInfo, Tint } from '../types'

/**
 * Puts one tree of the map into the world: its model, what a walker bumps into, and its label. A
 * tree in splinters goes to shatteredTree, whose true means all is done; otherwise placeTree puts
 * up a model or a sketch. The model and its matrix then go on to fallenColliders, which turns the
 * trunk's nodes into segments, a jump and a record in world.futs. Random choices are seeded from
 * the item's id. The module-level vectors and slope matrix are scratch space, overwritten at each
 * use.
 */
export interface PlacedTree {
  model: CatalogModel
  M: Matrix4
}

export function treeHandler(world: MapWorld, item: MapItem): void {
  const { id, x, y: z, rot, etat } = item
  const species = TREE_SPECIES.has(item.kind ?? '') ? item.kind! : 'épinette'
  const scale = item.scale || 1
  const variant = hashStr(id) % 3
  if (etat === 'en miettes' && shatteredTree(world, item, species, scale, variant)) return

  const random = rng(hashStr(id))
  // A rot of 90 gives a yaw of 90 degrees, hence (sin, cos) = (1, 0), the same heading
  // fallDirection takes from it. Without a rot the yaw uses up the first draw, so giving a tree a
  // rot also changes its tint.
  const yaw = rot == null ? random() * 6.28 : Math.PI - rot * DEGREES
  const tint = 0.9 + random() * 0.2
  const ground = world.heightAt(x, z)
  const placed = placeTree(world, item, species, x, ground - 0.1, z, yaw, scale, tint, variant)
  world.obstacles.circle(x, z, (species === 'souche' ? 0.4 : 0.3) * scale)
  if (etat && etat !== 'intact') fallenColliders(world, item, placed)
  const top = TREE_SPECIES.get(species)!.h * scale
  world.label(item.name ?? '', x, ground + top + 1, z, { max: 50 })
}

/** Null when the tree had to be sketched. A forest plants its trees intact. */
export function placeTree(
  world: MapWorld,
  item: MapItem,
  species: string,
  x: number,
  y: number,
  z: number,
  yaw: number,
  scale: number,
  tint: number,
  variant = 0,
): PlacedTree | null {
  const etat = item.type === 'tree' ? item.etat : undefined
  const model = catalogModel({ type: 'tree', kind: species, etat, variant })
  if (!model) {
    const sketch = cachedBuild(`tree/${species}`, () => sketchMesh(treeGeometry(species), SKETCHED_WOOD))
    world.placeModel(item, sketch.group, placementMatrix(x, y, z, yaw, scale), tint)
    return null
  }
  const M = catalogPlacement(model.entry, x, y, z, yaw, scale)
  const lies = model.final && model.root.userData.info?.fut
  // Multiplied on the right, the pitch turns about the model's own x axis before the yaw applies,
  // so the trunk tips along its length.
  if (lies) M.multiply(_slope.makeRotationX(slopeAhead(world, x, z, Math.sin(yaw), Math.cos(yaw))))
  world.placeModel(item, model.root, M, model.final ? redTint(world, x, z, tint) : 1)
  return { model, M }
}

const _slope = new Matrix4()

/** The pitch of what lies from a point towards (dx, dz), as far as a trunk reaches. */
function slopeAhead({ heightAt }: MapWorld, x: number, z: number, dx: number, dz: number): number {
  // Only two heights are read, at the foot and 9 m on, so bumps between them go unseen. A rise of
  // 1.5 m gives about -9.5 degrees, and a negative turn about x lifts the +z end.
  return -Math.atan2(heightAt(x + dx * TRUNK, z + dz * TRUNK) - heightAt(x, z), TRUNK)
}

/** What grows near the meteorite turns red. */
export function redTint(world: MapWorld, x: number, z: number, tint = 1): Tint {
  const red = renderMode() === 'final' ? (FINAL_HOOKS.redness?.(world)(x, z) ?? 0) : 0
  if (red < 0.02) return tint
  // At red 1 and tint 1 this gives 1.55, 0.5 and 0.45.
  return [tint * (1 + 0.55 * red), tint * (1 - 0.5 * red), tint * (1 - 0.55 * red)]
}

/** Metres: the lower end of a trunk stops nobody. */
const STEPPED_OVER = 0.25
/** About the length of a fallen trunk. */
const TRUNK = 9
const _node = new Vector3()
const _axis = new Vector3()

/** The trunk of a broken tree, as far as it lies low enough to bump into; a thin one can be vaulted. */
export function fallenColliders(world: MapWorld, item: MapItem, placed: PlacedTree | null): void {
  const info: ModelInfo | undefined = placed?.model.root.userData.info
  if (!placed || !info?.fut?.length) return
  const { M } = placed
  // Rotation leaves the length of a matrix column alone, so this is the scale, which the radii
  // need since applyMatrix4 moves only the centres.
  const k = _axis.setFromMatrixColumn(M, 0).length()
  const nodes = info.fut.map(([x, y, z, radius]) => {
    const p = _node.set(x, y, z).applyMatrix4(M)
    return { x: p.x, y: p.y, z: p.z, r: radius * k, ground: world.heightAt(p.x, p.z) }
  })
  // One tag covers the whole trunk: a single node above FENCE_JUMP_MAX makes it null, and then no
  // jump is recorded.
  const top = Math.max(...nodes.map(height))
  const tag = top <= FENCE_JUMP_MAX ? `saut:${item.id}` : null

  const obs: ColliderSegment[] = []
  const clearance = ({ y, r, ground }: TrunkNode) => y - r - ground
  const inTheWay = withoutLowEnd(nodes)
  for (let i = 1; i < inTheWay.length; i++) {
    const a = inTheWay[i - 1]
    const b = inTheWay[i]
    // A piece is left out only if both its ends clear the ground by more than 1.9: gaps of 2.4 and
    // 1.5 still get a segment.
    if (Math.min(clearance(a), clearance(b)) > 1.9) continue
    obs.push(world.obstacles.seg(a.x, a.z, b.x, b.z, Math.max(0.08, (a.r + b.r) / 2), '*', tag))
  }
  // Having a segment means inTheWay holds at least two nodes, so its last one exists. The jump
  // runs straight from the foot to that shortened end.
  if (tag && obs.length) {
    const a = nodes[0]
    const b = inTheWay.at(-1)!
    world.jumps ??= []
    world.jumps.push({ ax: a.x, az: a.z, bx: b.x, bz: b.z, r: Math.max(...nodes.map(n => n.r)), top, tag })
  }
  if (info.motte) {
    const [x1, z1, x2, z2, radius] = info.motte
    const a = new Vector3(x1, 0, z1).applyMatrix4(M)
    const b = new Vector3(x2, 0, z2).applyMatrix4(M)
    obs.push(world.obstacles.seg(a.x, a.z, b.x, b.z, radius * k))
  }
  world.futs ??= []
  world.futs.push({ id: item.id, pts: nodes.map(({ x, y, z, r }) => ({ x, y, z, r })), obs, tag })
}

interface TrunkNode {
  x: number
  y: number
  z: number
  r: number
  ground: number
}

const height = ({ y, r, ground }: TrunkNode) => y + r - ground

/** A trunk up to where one steps over it. */
function withoutLowEnd(nodes: readonly TrunkNode[]): readonly TrunkNode[] {
  // Searching from the end keeps a dip in the middle of the trunk; if no node is high enough, -1
  // leads to an empty list.
  const last = nodes.findLastIndex(node => height(node) >= STEPPED_OVER)
  if (last < 0 || last === nodes.length - 1) return nodes.slice(0, last + 1)
  const [a, b] = [nodes[last], nodes[last + 1]]
  // The divisor is above zero, since a reaches 0.25 and b does not. Heights of 0.65 and 0.05 give
  // t = 0.4 / 0.6, about 0.67, where the trunk is 0.25 high.
  const t = (height(a) - STEPPED_OVER) / (height(a) - height(b))
  const at = (key: keyof TrunkNode) => lerp(a[key], b[key], t)
  const end = { x: at('x'), y: at('y'), z: at('z'), r: at('r'), ground: at('ground') }
  return [...nodes.slice(0, last + 1), end]
}

const SPLINTERS = ['copeau', 'copeau', 'copeau', 'écorce', 'écorce', 'brindille', 'rameau']

/** A tree blown to pieces: its crown lies on the next kind of ground, splinters where it stood. */
export function shatteredTree(
  world: MapWorld,
  item: MapItem,
  species: string,
  scale: number,
  variant: number,
): boolean {
  // A false sends treeHandler on to plant the tree in the usual way, so nothing may be placed
  // before the last of these checks.
  if (renderMode() !== 'final') return false
  const query = { type: 'tree', kind: species, etat: 'en miettes', variant }
  const model = catalogModel(query)
  // an intact model of the species is no answer
  if (model?.entry.key !== catalogKeys(query)[0]) return false

  const { id, x, y: z } = item
  const { dx, dz, distance } = fallDirection(world, item)
  const fx = x + dx * (distance + 0.3)
  const fz = z + dz * (distance + 0.3)
  const h = world.heightAt(fx, fz)
  const ahead = world.heightAt(fx + dx * 6, fz + dz * 6)
  const pitch = -Math.atan2(ahead - h, 6)
  const M = placementMatrix(fx, h - 0.1, fz, Math.atan2(dx, dz), scale, scale, scale, pitch)
  world.placeModel(item, model.root, M, redTint(world, fx, fz))
  fallenColliders(world, item, { model, M })
  // The seed is shifted by one so that the splinters don't replay the draw fallDirection may have
  // used for its angle.
  scatterSplinters(world, item, rng(hashStr(id) + 1))
  world.obstacles.circle(fx + dx * 1.2, fz + dz * 1.2, 0.6 * scale)
  return true
}

function scatterSplinters(world: MapWorld, item: MapItem, random: () => number): void {
  for (let i = 0; i < 34; i++) {
    const splinter = SPLINTERS[Math.floor(random() * SPLINTERS.length)]
    const piece = catalogModel({ type: 'tree', kind: `débris:${splinter}` })
    if (!piece) return
    const angle = random() * TAU
    // The square root spreads the splinters evenly over the disc: a draw of 0.25 gives 1.05, half
    // the radius, which encloses a quarter of the area.
    const distance = Math.sqrt(random()) * 2.1
    const x = item.x + Math.cos(angle) * distance
    const z = item.y + Math.sin(angle) * distance
    const lying = new Quaternion().setFromUnitVectors(UP, world.normalAt(x, z))
    lying.multiply(new Quaternion().setFromAxisAngle(UP, random() * TAU))
    const size = 0.8 + random() * 0.5
    const M = placementMatrix(0, 0, 0)
    M.compose(new Vector3(x, world.heightAt(x, z), z), lying, new Vector3(size, size, size))
    world.placeModel(item, piece.root, M, redTint(world, x, z, 0.85 + random() * 0.3))
  }
}

/** Towards `rot`, or else to where another kind of ground is nearest: off the path, into the ditch. */
function fallDirection(world: MapWorld, item: MapItem): { dx: number; dz: number; distance: number } {
  const { x, y: z, rot } = item
  const here = groundKind(world, x, z)
  const reach = (dx: number, dz: number) => {
    for (let d = 0.5; d <= 10; d += 0.5) if (groundKind(world, x + dx * d, z + dz * d) !== here) return d
    return 10.5
  }
  if (rot != null) {
    const dx = Math.sin(rot * DEGREES)
    const dz = -Math.cos(rot * DEGREES)
    return { dx, dz, distance: reach(dx, dz) }
  }
  let nearest = { dx: 0, dz: 0, distance: 10.5 }
  for (let k = 0; k < 32; k++) {
    const dx = Math.cos((TAU * k) / 32)
    const dz = Math.sin((TAU * k) / 32)
    const distance = reach(dx, dz)
    if (distance < nearest.distance) nearest = { dx, dz, distance }
  }
  if (nearest.distance <= 10) return nearest
  // When all 32 directions find nothing, the crown falls about 1.5 m off at an angle drawn from
  // the id.
  const angle = rng(hashStr(item.id))() * TAU
  return { dx: Math.cos(angle), dz: Math.sin(angle), distance: 1.5 }
}

function groundKind({ map }: MapWorld, x: number, z: number): string | undefined {
  const { step, cols, rows, ground } = map.terrain!
  // Kinds are stored for the cells between grid points, one fewer than the points each way, and a
  // place off the map takes the nearest edge cell. With step 2, cols 5 and rows 5, (7.3, 2.5)
  // falls in column 3, row 1, index 1 * 4 + 3 = 7.
  const c = clamp(Math.floor(x / step), 0, cols - 2)
  const r = clamp(Math.floor(z / step), 0, rows - 2)
  return map.grounds?.[ground?.[r * (cols - 1) + c] ?? 0]
}
