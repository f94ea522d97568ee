// The estate's gate: two stone pillars with lanterns, and two leaves of wrought iron that the game swings open.
import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  type Group,
  type Material,
  MeshStandardMaterial,
  Path,
  Shape,
  TorusGeometry,
  Vector2,
} from 'three'
import { mergeVertices } from 'three/addons/utils/BufferGeometryUtils.js'
import { DEGREES, TAU } from '../../shared/maths'
import type { BatchBuilder, MapItem, MapWorld, Point2 } from '../../world/types'
import { mergeByMaterial } from '../final'
import { partsOf } from '../vegetation/formes'
import { addWallLantern } from './details'
import { ball, blocks, type Finish, SIDES, STEP_STONE } from './kit'

/** Width of a pillar, height of a leaf, height of a pillar. */
export const GATE_DIMS = { pillar: 0.8, h: 3, ph: 3.5 }
/** The plate that takes the seal: over the hat of who stands before it, so that he is no lid on it. */
const PLATE = { y: 2.02, r: 0.4, thick: 0.08, star: { r: 0.27, notch: 0.13, rays: 8 } }

/**
 * Draws the pillars into the batch, but adds the leaves to the world's group as objects of their
 * own, since they have to turn. The entry pushed at the end ties the item to its leaves and to the
 * obstacle across the opening.
 */
export function gate(world: MapWorld, item: MapItem): void {
  const { batch, obstacles } = world
  const ground = world.baseY(item)
  // A width of 0 counts as missing and becomes 4.
  const half = (item.width || 4) / 2
  const yaw = -(item.rot ?? 0) * DEGREES
  // A point on the gate's line in map coordinates, where map y is the scene's z. It must agree
  // with the batch's frame: at a `rot` of 90 the yaw is -90 degrees, and an offset of 2 lands at y
  // + 2.
  const along = (offset: number): Point2 => [item.x + offset * Math.cos(yaw), item.y - offset * Math.sin(yaw)]
  // The pillars stand outside the opening: for a width of 4 their centres are at 2.4 either way,
  // and their inner faces meet the hinges at 2.
  const pillarAt = half + GATE_DIMS.pillar / 2
  batch.frame(item.x, ground, item.y, yaw, () => {
    for (const side of SIDES) pillar(batch, side * pillarAt, !item.eteint)
  })

  const flatShading = true
  const iron = new MeshStandardMaterial({
    name: 'grille:metal',
    color: '#1a1b1c',
    roughness: 0.55,
    metalness: 0.7,
    flatShading,
  })
  const wood = new MeshStandardMaterial({
    name: 'grille:bois',
    color: '#4a2a18',
    roughness: 0.9,
    flatShading,
  })
  const worn = new MeshStandardMaterial({
    name: 'grille:fond',
    color: '#cfc6ae',
    roughness: 0.6,
    flatShading,
  })
  const leaves = SIDES.map(sd => {
    const pivot = leaf(half, sd < 0, { iron, wood, worn })
    const [x, z] = along(sd * half)
    pivot.position.set(x, ground, z)
    // A leaf is built from its hinge along +x. The right one is turned half round so that it too
    // reaches the middle; `th0` keeps the resulting angle of each closed leaf.
    pivot.rotation.y = sd < 0 ? yaw : yaw + Math.PI
    world.group.add(pivot)
    return { pivot, th0: pivot.rotation.y, sd }
  })

  // Only this segment goes into the gate's entry; the pillars' circles are not kept there. Their
  // radius of 0.56 lies between a pillar's half width, 0.4, and its corner, 0.57.
  const obs = obstacles.seg(...along(-half), ...along(half), 0.08, '*')
  for (const side of SIDES) obstacles.circle(...along(side * pillarAt), 0.7 * GATE_DIMS.pillar)
  world.gates ??= []
  world.gates.push({ o: item, leaves, obs })
}

function pillar(batch: BatchBuilder, x: number, lit: boolean): void {
  const { pillar: width, ph } = GATE_DIMS
  const stone: Finish = [STEP_STONE, 'stone']
  // Sunk 0.3 into the ground, so its top is at 3.2, where the cap below is set by hand. A new `ph`
  // means moving the cap and the ball as well.
  blocks(batch, stone, [width, ph, width, x, -0.3, 0])
  blocks(batch, ['#5a5650', 'stone'], [0.96, 0.18, 0.96, x, 3.2, 0], [0.86, 0.12, 0.86, x, 0.6, 0])
  ball(batch, stone, 0.28, [x, 3.65, 0])
  batch.frame(x, 2.35, width / 2, 0, () => addWallLantern(batch, 0, 0, lit))
}

/** From its hinge along +x to the middle of the gate. The star hangs on one leaf, and covers both. */
function leaf(width: number, starred: boolean, { iron, wood, worn }: Record<string, Material>): Group {
  const bars = [
    ...pickets(width),
    ...[0.15, 1.05, 2.45].map(y => new BoxGeometry(width - 0.04, 0.06, 0.06).translate(width / 2, y, 0)),
    new BoxGeometry(0.08, GATE_DIMS.h, 0.08).translate(0.04, GATE_DIMS.h / 2, 0),
    ...[0, 1, 2].map(i =>
      new TorusGeometry(0.16, 0.016, 4, 8, Math.PI)
        .rotateZ(i === 1 ? 0 : Math.PI)
        .translate(0.35 + (i * (width - 0.6)) / 2, 1.35, 0),
    ),
  ]
  const trim: BufferGeometry[] = [0.4, 2].map(y =>
    new TorusGeometry(0.06, 0.02, 4, 8).rotateX(Math.PI / 2).translate(0.02, y, 0),
  )
  const hollow: BufferGeometry[] = []
  if (starred) {
    // An extrusion runs from z = 0 to its depth, so it's moved back by half to sit centred on the
    // leaf. Its centre is 0.02 short of the leaf's end, which lets nearly half of it reach over
    // the other leaf.
    bars.push(starPlate().translate(width - 0.02, PLATE.y, -PLATE.thick / 2))
    // Slightly wider than the star, so that no gap shows at the tips, and thinner than the plate:
    // 0.05 against 0.08 leaves a hollow 0.015 deep on both faces.
    const bottom = new CylinderGeometry(PLATE.star.r + 0.02, PLATE.star.r + 0.02, 0.05, 12)
    hollow.push(bottom.rotateX(Math.PI / 2).translate(width - 0.02, PLATE.y, 0))
  }
  const parts = [...partsOf(bars, iron), ...partsOf(trim, wood), ...partsOf(hollow, worn)]
  // The geometry keeps the hinge at its origin, so turning the group about y swings the leaf.
  return mergeByMaterial(parts, 'battant de grille')
}

/** The star is cut through it, on a bottom that seals have worn bright. */
function starPlate(): BufferGeometry {
  const { r, thick, star } = PLATE
  const plate = new Shape().absarc(0, 0, r, 0, TAU)
  // Sixteen points, 22.5 degrees apart, alternate between the tips at 0.27 and the notches at
  // 0.13.
  const points = Array.from({ length: 2 * star.rays }, (_, k) => {
    const [radius, angle] = [k % 2 ? star.notch : star.r, (k * Math.PI) / star.rays]
    return new Vector2(radius * Math.cos(angle), radius * Math.sin(angle))
  })
  plate.holes.push(new Path(points))
  // An extrusion comes without an index, while boxes, cones and tori have one; mergeVertices gives
  // it one, so that it matches the other bars.
  return mergeVertices(new ExtrudeGeometry(plate, { depth: thick, bevelEnabled: false, curveSegments: 8 }))
}

/** They rise in a curve towards the middle. */
function pickets(width: number): BufferGeometry[] {
  // At least five, which also keeps count - 1 from being zero. A leaf of 2 gets 13, about 0.157
  // apart, from x = 0.08 by the hinge post to 1.96.
  const count = Math.max(5, Math.round(width / 0.16))
  return Array.from({ length: count }, (_, i) => {
    const x = 0.08 + (i * (width - 0.12)) / (count - 1)
    // The square keeps the curve flat near the hinge: on a leaf of 2 the height goes from 2.6 to
    // about 2.98.
    const height = GATE_DIMS.h - 0.4 + 0.4 * (x / width) ** 2
    return [
      new BoxGeometry(0.04, height, 0.04).translate(x, 0.08 + height / 2, 0),
      new ConeGeometry(0.05, 0.18, 4).translate(x, 0.08 + height + 0.09, 0),
    ]
  }).flat()
}
