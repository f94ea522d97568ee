// The rooms of a house as cells, and the openings through which one sees from one into another. The engine
// draws only the rooms that can be seen; the furniture is instanced room by room.
import { Box3, Vector3 } from 'three'
import { angleDelta } from '../../shared/maths'
import { inBounds, insidePolygon, pointsBounds, polygonEdgeDistance, polygonOverlapsRect } from '../geo'
import type {
  Bounds,
  HingedDoor,
  HingedLeaf,
  InteriorFloor,
  MapItem,
  MapWorld,
  Point2,
  RoomCell,
  RoomCells,
  RoomGraph,
  RoomPortal,
  WallOpening,
} from '../types'

/**
 * Metres; stands in for a wall thickness that is absent or 0.
 */
const DEFAULT_THICKNESS = 0.15
/** Walls that one sees through. */
const OPEN_WALLS: ReadonlySet<string> = new Set(['grillage', 'mur effondré'])
/**
 * Compared letter for letter with the item's kind, so the spelling must match the map data.
 */
const BOARDED = 'fenêtre barricadée'
/** Shorter edges and gaps let nothing through. */
const SMALLEST_GAP = 0.2
/** Radians within which a door leaf counts as shut. */
const SHUT = 0.004
/**
 * Last resort in metres, when neither the room nor its floor gives a height.
 */
const STOREY = 2.8

/** Null outdoors, and for a house without rooms. */
/** Over the middle of an item: its room's ceiling, or its floor's. */
export function ceilingOver(world: MapWorld, item: MapItem): number {
  const { id, elevation, height } = world.floorOf(item)
  // The first match in map order wins where rooms overlap. Map items lie flat, so their y is the
  // world's z.
  const room = world.map.items.find(
    ({ type, floor = 'f0', pts = [] }) =>
      type === 'room' && floor === id && insidePolygon(pts, item.x, item.y),
  )
  // A room height of 0 counts as absent. On a floor at 3 m, a 2.8 m room gives 5.8, a world height
  // and not a headroom.
  return elevation + (room?.height || height)
}

/**
 * `i` is the cell's own position in `cells`, counted after the skipped outlines. Portals name
 * rooms by it and addOverlaps slices by it, so the list must not be reordered or filtered later.
 */
export function roomCells(world: MapWorld): RoomCells | null {
  const cells: RoomCell[] = []
  for (const { o, pts, floor: floorId } of world.polys) {
    const floor = world.floors.find(({ id }) => id === floorId)
    if (o.type !== 'room' || pts.length < 3 || !floor) continue
    cells.push({
      i: cells.length,
      id: o.id,
      nom: o.name || o.kind || '',
      floor: floor.id,
      pts,
      bb: pointsBounds(pts),
      y0: floor.elevation,
      y1: floor.elevation + (o.height || floor.height || STOREY),
    })
  }
  if (!cells.length) return null
  return {
    cells,
    // Here the margin widens the rooms, so a point near a shared edge can belong to both.
    dePoint: (x, y, z, margin = 0) => cells.filter(cell => holds(cell, x, y, z, margin)).map(({ i }) => i),
    // Here the margin shrinks the box instead, so a larger one finds fewer rooms.
    deBoite: (box, margin = 0) => cells.filter(cell => touches(cell, box, margin)).map(({ i }) => i),
  }
}

function holds({ pts, bb, y0, y1 }: RoomCell, x: number, y: number, z: number, margin: number): boolean {
  // The cheap height and bounding-box tests come first and spare most points the polygon test.
  if (y < y0 - margin || y > y1 + margin || !inBounds(bb, x, z, margin)) return false
  return insidePolygon(pts, x, z) || (margin > 0 && polygonEdgeDistance(pts, x, z) <= margin)
}

function touches({ pts, bb, y0, y1 }: RoomCell, { min, max }: Box3, margin: number): boolean {
  // Both limits sit 2 cm low: a flat thing lying on the floor still counts, while one that starts
  // at the ceiling belongs to the storey above. The margin plays no part in height.
  if (min.y >= y1 - 0.02 || max.y <= y0 - 0.02) return false
  const [x0, x1] = shrink(min.x, max.x, margin)
  const [z0, z1] = shrink(min.z, max.z, margin)
  // Merely touching the bounds is not enough. The bounds run x0, z0, x1, z1.
  if (x0 >= bb[2] || x1 <= bb[0] || z0 >= bb[3] || z1 <= bb[1]) return false
  return polygonOverlapsRect(pts, x0, z0, x1, z1)
}

/** What would be left of less than nothing is the middle. */
function shrink(a: number, b: number, margin: number): [number, number] {
  // With a margin of 1, the range 3.9 to 3.95 becomes 3.924 to 3.926: still a range with some
  // width, so the overlap tests work on it.
  if (b - a > 2 * margin) return [a + margin, b - margin]
  const middle = (a + b) / 2
  return [middle - 0.001, middle + 0.001]
}

/** The rooms and everything one can see through: doors and the light around them, windows, gaps, stairwells. */
export function buildRoomPortals(world: MapWorld): RoomGraph | null {
  const rooms = roomCells(world)
  if (!rooms) return null
  const joints = new Joints()
  // The order of these calls sets the order of `portails`: doors and windows, passages, stairs,
  // overlaps. It cannot drop a portal of another kind, since the kind is part of the key.
  addOpenings(world, rooms, joints)
  addPassages(world, rooms, joints)
  const escaliers = addStairs(world, rooms, joints)
  addOverlaps(rooms.cells, joints)
  return { ...rooms, portails: joints.portails, dehors: joints.dehors, escaliers }
}

/**
 * Null means that nothing can shut the portal; a function is asked afresh at each call and so
 * follows the door as it moves.
 */
type OpenTest = RoomPortal['ouvert']

/** Gathers portals; what is found twice is kept once. */
class Joints {
  readonly portails: RoomPortal[] = []
  /** With a room on one side only. */
  readonly dehors: RoomPortal[] = []
  /**
   * Keys made of the room pair, the kind and the place, so one pair of rooms may have several
   * portals.
   */
  private readonly known = new Set<string>()

  add(
    sideA: readonly number[],
    sideB: readonly number[],
    pts: Vector3[],
    ouvert: OpenTest,
    sorte: RoomPortal['sorte'],
  ): void {
    // With no room on one side, `b` is −1 and no duplicate check is made; with none on either
    // side, nothing is stored.
    if (!sideA.length || !sideB.length) {
      const box = new Box3().setFromPoints(pts)
      for (const a of [...sideA, ...sideB]) this.dehors.push({ a, b: -1, pts, box, ouvert, sorte })
      return
    }
    // sorted, since the other side of a gap lists them the other way round
    const place = pts
      .map(p => `${p.x.toFixed(2)},${p.y.toFixed(2)},${p.z.toFixed(2)}`)
      .sort()
      .join(';')
    // Every room on one side is paired with every room on the other, as overlapping rooms can
    // share a side.
    for (const a of sideA) {
      for (const b of sideB) {
        // Smaller index first: an open edge found from room 1 towards 0 gets the same key as from
        // 0 towards 1, and its corners agree to the centimetre.
        const key = `${Math.min(a, b)}|${Math.max(a, b)}|${sorte}|${place}`
        // A wall standing inside a single room has that room on both sides and joins nothing.
        if (a === b || this.known.has(key)) continue
        this.known.add(key)
        this.portails.push({ a, b, pts, box: new Box3().setFromPoints(pts), ouvert, sorte })
      }
    }
  }
}

/** The corners of a slab in a wall: from s0 to s1 along u from P, from y0 to y1, and h to both sides. */
function slab([px, pz]: Point2, [ux, uz]: Point2, [s0, s1]: Point2, [y0, y1]: Point2, h: number): Vector3[] {
  // The sideways direction is (−uz, ux). For a wall along z at x = 4, u is (0, 1) and o = h lands
  // at x = 4 − h. The eight corners are a point set, not an outline in drawing order.
  const corners: Vector3[] = []
  for (const s of [s0, s1]) {
    for (const o of [-h, h]) {
      for (const y of [y0, y1]) corners.push(new Vector3(px + s * ux - o * uz, y, pz + s * uz + o * ux))
    }
  }
  return corners
}

function addOpenings(world: MapWorld, rooms: RoomCells, joints: Joints): void {
  for (const [wallId, openings] of world.openings) {
    const wall = world.items.get(wallId)
    if (!wall?.pts) continue
    const { elevation } = world.floorOf(wall)
    // Openings are centred on the wall's line, so half the thickness lies on either side.
    const half = (wall.thickness || DEFAULT_THICKNESS) / 2
    for (const opening of openings) addOpening(world, rooms, joints, wall.pts, opening, elevation, half)
  }
}

function addOpening(
  world: MapWorld,
  rooms: RoomCells,
  joints: Joints,
  wall: readonly Point2[],
  { k, a, b, item, door, top, sill = 0 }: WallOpening,
  elevation: number,
  half: number,
): void {
  // `a` and `b` are metres from the start of segment `k`, not from the start of the whole wall.
  const p = wall[k]
  const direction = directionOf(p, wall[k + 1])
  if (!direction) return
  // A door that leads to another map has no room of this house behind it.
  if (door ? item.to : item.kind === BOARDED) return
  const { u } = direction
  // Without a matching hinged door the opening is an arch, and can never be shut.
  const hinged = door ? world.battants?.find(({ o }) => o.id === item.id) : undefined
  const low = elevation + (door ? 0 : sill)
  const high = elevation + top
  const middle = (a + b) / 2
  // The height at which rooms are looked up: 1 m above the floor for a door, mid-pane for a
  // window. A sill of 0.9 and a top of 2.1 give 1.5 above the floor.
  const eye = door ? elevation + 1 : (low + high) / 2
  const side = (o: number) =>
    rooms.dePoint(p[0] + u[0] * middle - u[1] * o, eye, p[1] + u[1] * middle + u[0] * o, 0.05)
  // The probes stand 0.3 m clear of the wall's faces, so they land in the rooms and not in the
  // wall: 0.375 m from its middle at the default thickness.
  const beyond = side(half + 0.3)
  const near = side(-half - 0.3)
  // The slab stands 2 cm proud of each face.
  const join = (span: Point2, band: Point2, ouvert: OpenTest, sorte: RoomPortal['sorte']) =>
    joints.add(beyond, near, slab(p, u, span, band, half + 0.02), ouvert, sorte)

  // The door state is read when the test is called, not here, so the graph need not be rebuilt
  // when a door moves.
  join([a, b], [low, high], hinged ? () => !isShut(hinged) : null, door ? 'porte' : 'fenêtre')
  if (!hinged) return
  // light shows round a shut door
  join([a, b], [high - 0.025, high + 0.003], null, 'jour')
  join([a - 0.005, a + 0.012], [low, high], null, 'jour')
  join([b - 0.012, b + 0.005], [low, high], null, 'jour')
  // Double doors also let light through where the leaves meet.
  if (hinged.leaves.length > 1) join([middle - 0.012, middle + 0.012], [low, high], null, 'jour')
}

function isShut({ leaves }: HingedDoor): boolean {
  // One open leaf is enough to see through.
  return leaves.every(isLeafShut)
}

/** A leaf that was torn off or hidden shuts nothing. */
function isLeafShut({ pivot, th0 }: HingedLeaf): boolean {
  // `th0` is the leaf's shut angle. angleDelta takes out full turns, so a leaf at 2π from it is
  // still shut.
  return !!pivot.parent && pivot.visible && Math.abs(angleDelta(th0, pivot.rotation.y)) < SHUT
}

/** Where no wall stands along the edge of a room. */
function addPassages(world: MapWorld, rooms: RoomCells, joints: Joints): void {
  const walls = world.map.items.filter(
    ({ type, pts, kind }) => type === 'wall' && (pts?.length ?? 0) >= 2 && !OPEN_WALLS.has(kind ?? ''),
  )
  // Keyed by the floor object itself, so floorOf must return the very objects held in
  // `world.floors`, or a wall is left out and its edge looks open.
  const wallsOf = new Map(
    world.floors.map(floor => [floor, walls.filter(wall => world.floorOf(wall) === floor)]),
  )
  for (const cell of rooms.cells) {
    const outward = windingOf(cell.pts)
    cell.pts.forEach((p, i) => {
      const direction = directionOf(p, cell.pts[(i + 1) % cell.pts.length])
      if (!direction || direction.length < SMALLEST_GAP) return
      const { u, length } = direction
      // All floors are tried because a room may be taller than its storey and meet the walls of
      // the next one.
      for (const floor of world.floors) {
        const band = commonBand(cell, floor)
        if (!band) continue
        // Probe 1.2 m above the bottom of the band, or lower where the band is short: 0 to 2.8
        // gives 1.2, 0 to 1 gives 0.8.
        const height = Math.min(band[1] - 0.2, band[0] + 1.2)
        for (const gap of gapsAlong(p, u, length, wallsOf.get(floor)!)) {
          const s = (gap[0] + gap[1]) / 2
          // Steps 0.3 m out of the room from the middle of the gap; `outward` makes this hold
          // whichever way the outline is drawn.
          const x = p[0] + u[0] * s + outward * u[1] * 0.3
          const z = p[1] + u[1] * s - outward * u[0] * 0.3
          // If the probe finds no room, the gap is filed under `dehors`.
          joints.add([cell.i], rooms.dePoint(x, height, z, 0.05), slab(p, u, gap, band, 0.2), null, 'passage')
        }
      }
    })
  }
}

function commonBand({ y0, y1 }: RoomCell, { elevation, height }: InteriorFloor): Point2 | null {
  const ceiling = elevation + height
  // Less than about 0.1 m of shared height is ignored: a room from 0 to 2.8 has no band on a floor
  // at 3.
  if (elevation >= y1 - 0.1 || ceiling <= y0 + 0.1) return null
  return [Math.max(y0, elevation), Math.min(y1, ceiling)]
}

/** The parts of an edge, in metres from p, that no wall runs along. */
function gapsAlong(p: Point2, u: Point2, length: number, walls: readonly MapItem[]): Point2[] {
  const covered: Point2[] = []
  for (const { pts, thickness } of walls) {
    // Walls need not lie exactly on the room's edge: with the default thickness, up to 0.375 m
    // aside still counts.
    const reach = (thickness || DEFAULT_THICKNESS) / 2 + 0.3
    const along = pts!.map(([x, z]) => (x - p[0]) * u[0] + (z - p[1]) * u[1])
    const beside = pts!.map(([x, z]) => Math.abs((z - p[1]) * u[0] - (x - p[0]) * u[1]) <= reach)
    for (let i = 1; i < along.length; i++) {
      // Both ends must lie near the edge's line, so a long wall that merely crosses it covers
      // nothing.
      if (!beside[i - 1] || !beside[i]) continue
      // Stretched by 5 cm at both ends, so that small cracks between walls do not open a view.
      const from = Math.min(along[i - 1], along[i]) - 0.05
      const to = Math.max(along[i - 1], along[i]) + 0.05
      if (to > 0 && from < length) covered.push([Math.max(0, from), Math.min(length, to)])
    }
  }
  // The sweep below needs the stretches in order of their start.
  covered.sort((a, b) => a[0] - b[0])
  const gaps: Point2[] = []
  let end = 0
  // The empty stretch at the end closes the last gap. On a 4 m edge, cover of [0, 1] and [2, 4]
  // leaves [1, 2]; with no walls the whole edge is one gap.
  for (const [from, to] of [...covered, [length, length]]) {
    if (from - end > SMALLEST_GAP) gaps.push([end, from])
    // A stretch may lie inside an earlier, longer one, so the end must never move back.
    end = Math.max(end, to)
  }
  return gaps
}

function addStairs(world: MapWorld, rooms: RoomCells, joints: Joints): RoomGraph['escaliers'] {
  return world.stairs.map(({ x, y, corners, e0, e1 }) => {
    // The two ends may come in either order, for stairs that go up or down.
    const low = Math.min(e0, e1)
    const high = Math.max(e0, e1)
    const [x0, z0, x1, z1] = pointsBounds(corners)
    const box = new Box3(
      new Vector3(x0 - 0.3, low - 0.1, z0 - 0.3),
      new Vector3(x1 + 0.3, high + 2.2, z1 + 0.3),
    )
    const around: Point2[] = [[x, y], ...corners]
    // Several points round the stairs often hit the same room; the Set keeps it once.
    const cellsAt = (height: number) => [
      ...new Set(around.flatMap(([px, pz]) => rooms.dePoint(px, height, pz, 0.3))),
    ]
    // Looked up 1 m above each landing: ends at 0 and 3 are probed at 1 and 4.
    const foot = cellsAt(low + 1)
    const head = cellsAt(high + 1)
    joints.add(foot, head, cornersOf(box), null, 'escalier')
    // `cells` also keeps a room that holds both foot and head, for which no portal is made.
    return { box, cells: [...new Set([...foot, ...head])] }
  })
}

/** Rooms drawn over one another are one room to the eye. */
function addOverlaps(cells: readonly RoomCell[], joints: Joints): void {
  for (const a of cells) {
    // Starting after `a` visits each pair once and never pairs a room with itself.
    for (const b of cells.slice(a.i + 1)) {
      const common: Bounds = [
        Math.max(a.bb[0], b.bb[0]),
        Math.max(a.bb[1], b.bb[1]),
        Math.min(a.bb[2], b.bb[2]),
        Math.min(a.bb[3], b.bb[3]),
      ]
      const low = Math.max(a.y0, b.y0)
      const high = Math.min(a.y1, b.y1)
      // Rooms that only share an edge have no common width, and stacked storeys no common height.
      if (common[2] - common[0] < 0.05 || common[3] - common[1] < 0.05 || high - low < 0.1) continue
      // Bounding boxes can overlap where outlines do not, as with a room set in the notch of an
      // L-shaped one.
      if (!polygonOverlapsRect(a.pts, ...common) || !polygonOverlapsRect(b.pts, ...common)) continue
      const box = new Box3(new Vector3(common[0], low, common[1]), new Vector3(common[2], high, common[3]))
      joints.add([a.i], [b.i], cornersOf(box), null, 'recouvrement')
    }
  }
}

function directionOf([px, pz]: Point2, [qx, qz]: Point2): { u: Point2; length: number } | null {
  const length = Math.hypot(qx - px, qz - pz)
  // Points within 1 cm of each other give no direction, which also avoids a division by zero.
  return length > 0.01 ? { u: [(qx - px) / length, (qz - pz) / length], length } : null
}

/** 1 or −1: which way round the outline is drawn. */
function windingOf(pts: readonly Point2[]): number {
  // The shoelace sum, twice the signed area: a 4 × 4 square drawn from (0, 0) by way of (4, 0)
  // gives 32, hence 1.
  const area = pts.reduce((sum, [x, z], i) => {
    const [nx, nz] = pts[(i + 1) % pts.length]
    return sum + x * nz - nx * z
  }, 0)
  // An outline of zero area counts as 1, since 0 would cancel the outward step in addPassages.
  return Math.sign(area) || 1
}

function cornersOf({ min, max }: Box3): Vector3[] {
  return [min.x, max.x].flatMap(x =>
    [min.z, max.z].flatMap(z => [min.y, max.y].map(y => new Vector3(x, y, z))),
  )
}
