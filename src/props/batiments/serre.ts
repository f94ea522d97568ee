// The conservatory that leans on the manor's left wall, and its glazed door, which opens only from inside.
// Drawn in that facade's frame, at the manor's side door.
import { BoxGeometry, Group, IcosahedronGeometry, type Material, Mesh, MeshLambertMaterial } from 'three'
import { materialForKind } from '../../world/models/batch'
import { applyRetroSnap } from '../../world/render/snap'
import type { BatchBuilder, MapItem, Point2, Triple } from '../../world/types'
import {
  type BuildingRecord,
  blocks,
  every,
  type Finish,
  place,
  QUARTER,
  SIDES,
  type Site,
  STEP_STONE,
  scaleHex,
  slab,
  strut,
} from './kit'
import { across, addDeck, addRoof, footing, frameObstacleSeg, framePoint } from './terrain'

/**
 * Half the length along x, so the room spans x from -4.5 to 4.5. It runs from z = 0 at the back to
 * DEPTH in front, and the heights below are measured from the frame's zero.
 */
const HALF = 4.5
const DEPTH = 6
const FLOOR = 0.2
const EAVES = 4.4
const PITCH = 0.32
/** In the end wall towards the back of the manor. */
const DOORWAY = { from: 2.04, to: 2.96 }
const IRON: Finish = ['#1c1e1c', 'metal']
const GLASS: Finish = ['#6e8784', 'verre']

/** The stretches of the end walls: x, and from where to where in z. */
const END_WALLS = [
  [HALF, 0, DEPTH],
  [-HALF, 0, DOORWAY.from],
  [-HALF, DOORWAY.to, DEPTH],
]

export function addConservatory(batch: BatchBuilder, item: MapItem, record: BuildingRecord): void {
  // The one generator feeds the panes first and the plants after them, so another draw in panes
  // shifts every plant.
  const { W: world, r: random } = record
  footing(batch, world, across(0, HALF, 0, DEPTH, FLOOR), -0.3, STEP_STONE)
  // The walkable deck starts at z = -0.3, a little behind the footing's edge at z = 0, so it
  // overlaps what lies behind the room.
  addDeck(batch, world, [across(0, HALF, -0.3, DEPTH, FLOOR)], 'pierre')
  ironwork(batch)
  kneeWalls(batch, world)
  panes(batch, record)
  // The quarter turn lays the door's +x along the wall's +z and its +z towards -x, which is
  // outside this wall. The frame stays at height 0 because addGreenhouseDoor adds FLOOR itself.
  batch.frame(-HALF, 0, DOORWAY.from, -QUARTER, () =>
    addGreenhouseDoor(batch, world, item, 0, 0, DOORWAY.to - DOORWAY.from),
  )
  glassRoof(batch, world)
  for (let i = 0; i < 6; i++) {
    const plant = new IcosahedronGeometry(0.4 + 0.3 * random())
    const withered: Finish = [scaleHex('#3a3020', 0.8 + 0.4 * random()), 'leaves']
    // Centres keep 1 from the walls, more than the largest radius of 0.7, so no plant pokes
    // through the glass.
    place(batch, withered, plant, [-3.5 + 7 * random(), 0.4, 1 + 4 * random()])
  }
}

function ironwork(batch: BatchBuilder): void {
  // Blocks are placed by their underside: 4.2 from FLOOR at 0.2 ends at 4.4, which is EAVES.
  const post = (x: number, z: number) => blocks(batch, IRON, [0.08, 4.2, 0.08, x, FLOOR, z])
  for (const x of every(1, -HALF, HALF + 1)) post(x, DEPTH)
  // Posts stand at whole z. Those at 2 and 3 are 0.04 thick to each side, so they leave exactly
  // 2.04 to 2.96 free, the DOORWAY.
  for (const side of SIDES) for (const z of every(1, 0, DEPTH)) post(side * HALF, z)
  for (const y of [1.2, EAVES]) blocks(batch, IRON, [2 * HALF, 0.08, 0.08, 0, y, DEPTH])
  // This rail sits on the knee wall and has to break at the door, hence END_WALLS; the eaves rail
  // below passes over the door and runs unbroken.
  for (const [x, from, to] of END_WALLS) blocks(batch, IRON, [0.08, 0.08, to - from, x, 1.2, (from + to) / 2])
  for (const side of SIDES) blocks(batch, IRON, [0.08, 0.08, DEPTH, side * HALF, EAVES, DEPTH / 2])
  blocks(batch, IRON, [0.1, 0.08, 1.02, -HALF, 2.55, 2.5])
}

function kneeWalls(batch: BatchBuilder, world: Site): void {
  const stone: Finish = ['#5e5a54', 'stone']
  // From FLOOR, a height of 1 brings the stone up to 1.2, the underside of the lower rail.
  blocks(batch, stone, [2 * HALF, 1, 0.16, 0, FLOOR, DEPTH])
  frameObstacleSeg(batch, world, -HALF, DEPTH, HALF, DEPTH, 0.1)
  for (const [x, from, to] of END_WALLS) {
    blocks(batch, stone, [0.16, 1, to - from, x, FLOOR, (from + to) / 2])
    // Only the stretches beside the door block the way here; the gap is closed by the segment the
    // door registers.
    frameObstacleSeg(batch, world, x, from, x, to, 0.1)
  }
}

/** About one in eight is missing. */
function panes(batch: BatchBuilder, { r: random }: BuildingRecord): void {
  for (const x of every(1, -4, HALF))
    if (random() > 0.12) blocks(batch, GLASS, [0.95, 3.2, 0.02, x, 1.25, DEPTH])
  for (const x of [-HALF, HALF]) {
    for (const z of every(1, 0.5, DEPTH)) {
      // Drawn before the doorway is tested, so the place above the door uses up a draw too. That
      // short pane starts at 2.65, over the lintel, and is put in whatever the draw says.
      const whole = random() > 0.12
      if (x < 0 && z > DOORWAY.from && z < DOORWAY.to) blocks(batch, GLASS, [0.02, 1.8, 0.92, x, 2.65, z])
      else if (whole) blocks(batch, GLASS, [0.02, 3.2, 0.95, x, 1.25, z])
    }
  }
}

function glassRoof(batch: BatchBuilder, world: Site): void {
  // With a depth of 6 and a pitch of 0.32 the rise is about 1.99, so the roof falls from about
  // 6.39 at z = 0 to 4.4 at the front.
  const rise = DEPTH * Math.tan(PITCH)
  addRoof(batch, world, across(0, HALF, 0, DEPTH, EAVES + rise, EAVES))
  for (const x of every(1, -HALF, HALF + 1))
    strut(batch, IRON, [x, EAVES, DEPTH], [x, EAVES + rise, 0], 0.06, 0.08)
  // The sheet is as long as the slope, 6 / cos(0.32) or about 6.32, and turns about its centre,
  // hence the position at half the rise and half the depth. A positive turn about x lowers the
  // front.
  slab(
    batch,
    GLASS,
    [2 * HALF, 0.02, DEPTH / Math.cos(PITCH)],
    [0, EAVES + rise / 2, DEPTH / 2],
    [PITCH, 0, 0],
  )
}

/** Hinged at (x, z) of the current frame; the leaf runs along +x, and +z is outside. */
export function addGreenhouseDoor(
  batch: BatchBuilder,
  world: Site,
  item: MapItem,
  x: number,
  z: number,
  width: number,
): void {
  // Without a group to hang in or obstacles to register with, no door is made at all.
  if (!world?.group || !world.obstacles) return
  const [hinge, latch, middle] = [0, width, width / 2].map(along => framePoint(batch, x + along, FLOOR, z))
  // Subtracting the hinge cancels the frame's translation and leaves the outward direction on the
  // map.
  const out = framePoint(batch, x, FLOOR, z + 1).sub(hinge)
  const pivot = glazedLeaf(width)
  pivot.position.copy(hinge)
  // Turns the leaf's +z onto the outward direction, which also brings its +x onto the line from
  // hinge to latch. The same angle is stored as th0, the door's resting angle.
  pivot.rotation.y = Math.atan2(out.x, out.z)
  world.group.add(pivot)
  world.portesSens ??= []
  world.portesSens.push({
    id: `${item.id}:serre`,
    name: 'Greenhouse Door',
    pivot,
    th0: pivot.rotation.y,
    x: middle.x,
    z: middle.z,
    n: [out.x, out.z] satisfies Point2,
    dedans: [-out.x, -out.z],
    obs: world.obstacles.seg(hinge.x, hinge.z, latch.x, latch.z, 0.08),
  })
}

/**
 * The origin is at the foot of the hinge side, so turning the group swings the door. Sizes here go
 * with box centres, unlike the blocks above, which are placed by their underside.
 */
function glazedLeaf(width: number): Group {
  const leaf = new Group()
  const matte = (name: string, color: string) =>
    applyRetroSnap(new MeshLambertMaterial({ name, color, flatShading: true }))
  const iron = matte('serre:metal', IRON[0])
  const add = (material: Material, size: Triple, centre: Triple) => {
    const mesh = new Mesh(new BoxGeometry(...size), material)
    mesh.position.set(...centre)
    // Compared by identity, so the iron parts must share this one material; the wood and the glass
    // cast no shadow.
    mesh.castShadow = material === iron
    leaf.add(mesh)
    return mesh
  }
  for (const x of [0.03, width - 0.03]) add(iron, [0.06, 2.3, 0.06], [x, 1.15, 0])
  for (const y of [0.03, 0.95, 2.27]) add(iron, [width, 0.06, 0.06], [width / 2, y, 0])
  add(matte('serre:bois', '#3a3632'), [width - 0.1, 0.9, 0.04], [width / 2, 0.5, 0])
  // The later render order draws the pane after things of lower order, so that what is behind it
  // is already there to show through.
  add(materialForKind('verre'), [width - 0.1, 1.2, 0.015], [width / 2, 1.58, 0]).renderOrder = 2
  for (const side of SIDES) add(iron, [0.12, 0.03, 0.05], [width - 0.12, 1.05, side * 0.05])
  return leaf
}
