// All that stands on the manor's cornice: the mansard, the flat roof with its cresting and its hole, the chimneys,
// the tower over the entrance and the observatory.
import { CircleGeometry, ConeGeometry, SphereGeometry, TorusGeometry } from 'three'
import { TAU } from '../../shared/maths'
import type { BatchBuilder } from '../../world/types'
import {
  type BuildingRecord,
  ball,
  bays,
  blocks,
  drum,
  eachFacade,
  every,
  type Finish,
  place,
  pyramid,
  QUARTER,
  SIDES,
  STEP_STONE,
  slab,
  worn,
} from './kit'
import { addDormer, MANOR_EAVES, manorGlass, manorStone } from './manoir-baies'

/**
 * `depth` is how far the slope leans back over its height. From the eaves at 9.95 it rises to
 * 13.15, the underside of the flat roof.
 */
const MANSARD = { height: 3.2, depth: 1.6 }
/**
 * The upper face; the slab itself is 0.2 m thick and hangs below it.
 */
const FLAT_ROOF = 13.35
/** Over the room that it ruined: metres from the left end and from the back. */
const HOLE = { x: 32, z: 10, size: 4.4 }
const CRESTING: Finish = ['#141516', 'metal']
const NIGHT: Finish = ['#0a0b0c', 'glow']

/** `entrance` is where the pavilion stands along the front. */
export function addManorRoofs(batch: BatchBuilder, record: BuildingRecord, entrance: number): void {
  const { w, d } = record
  mansard(batch, record, entrance)
  flatRoof(batch, record)
  chimneys(batch, record)
  // The tower's frame starts on the cornice. Being 6 m deep and centred 2.5 m behind the front, it
  // stands half a metre out over the wall.
  batch.frame(entrance, MANOR_EAVES, d / 2 - 2.5, 0, () => tower(batch, record))
  // This frame starts at the ground instead, and the drum is tall enough to rise 3 m above the
  // flat roof.
  batch.frame(w / 2 - 6, 0, -d / 2 + 5, 0, () => observatory(batch, record))
  // The hole needs 1.5 m of roof beyond its right and front edges. Its far edges lie at 34.2 and
  // 12.2, so a manor narrower than 35.7 m or shallower than 13.7 m goes without.
  const onRoof = HOLE.x + HOLE.size / 2 <= w - 1.5 && HOLE.z + HOLE.size / 2 <= d - 1.5
  // HOLE counts from the left and back walls, the batch from the middle: at w = 40 the hole's x of
  // 32 becomes 12. The 2 cm lift it off the roof, which is not cut open.
  if (onRoof) batch.frame(HOLE.x - w / 2, FLAT_ROOF + 0.02, HOLE.z - d / 2, 0, () => hole(batch, record))
}

function mansard(batch: BatchBuilder, record: BuildingRecord, entrance: number): void {
  const { height, depth } = MANSARD
  const { slate } = manorStone(record)
  // atan2(1.6, 3.2), about 0.46 radians from the vertical. The slab takes the hypotenuse, about
  // 3.58 m, as its length and sits at half the height and half the depth, so its ends meet cornice
  // and flat roof.
  const lean = Math.atan2(depth, height)
  eachFacade(
    batch,
    record.w,
    record.d,
    ({ id, L }) => {
      slab(
        batch,
        slate,
        [L + 0.2, Math.hypot(height, depth), 0.15],
        [0, height / 2, -depth / 2],
        [-lean, 0, 0],
      )
      // One dormer for every full 5.2 m: a side of 30 m gets 5.
      for (const u of bays(L, Math.floor(L / 5.2))) {
        // The front leaves 6 m free to either side of the entrance, for the tower. The offset of
        // -0.65 undoes the dormer's own depth and brings its face into the facade's plane.
        if (id !== 'avant' || Math.abs(u - entrance) >= 6)
          batch.frame(u, 0.5, -0.65, 0, () => addDormer(batch, 0, 0, record))
      }
    },
    MANOR_EAVES,
  )
}

function flatRoof(batch: BatchBuilder, record: BuildingRecord): void {
  const { w, d } = record
  // One cone serves for the spears of all four sides.
  const spear = new ConeGeometry(0.05, 0.14, 4)
  blocks(batch, [worn(record, '#24262a'), 'metal'], [w - 3, 0.2, d - 3, 0, FLAT_ROOF - 0.2, 0])
  // Runs once per side, on a rectangle 10 cm inside the roof's edge. A spear's centre at 0.6 puts
  // its foot at 0.53, slightly inside the bar, which ends at 0.55.
  const cresting = ({ L }: { L: number }) => {
    blocks(batch, CRESTING, [L, 0.04, 0.04, 0, 0.5, 0])
    for (const x of every(0.35, -L / 2, L / 2)) {
      blocks(batch, CRESTING, [0.03, 0.55, 0.03, x, 0, 0])
      place(batch, CRESTING, spear, [x, 0.6, 0])
    }
  }
  eachFacade(batch, w - 3.2, d - 3.2, cresting, FLAT_ROOF)
}

/**
 * The stacks start at 12.55, below the flat roof's top at 13.35, so no gap shows at their foot.
 */
function chimneys(batch: BatchBuilder, { w, d }: BuildingRecord): void {
  const [left, right, back, front] = [-w / 2, w / 2, -d / 2 + 4, d / 2 - 4]
  const places = [
    [left + 6, back],
    [left + 6, front],
    [right - 14, back],
    [right - 6, front],
    [-6, 0],
    [8, -3],
  ]
  for (const [x, z] of places) {
    blocks(batch, ['#5a2e24', 'brick'], [1.4, 3.6, 0.8, x, 12.55, z])
    blocks(batch, [STEP_STONE, 'stone'], [1.6, 0.15, 1, x, 16.15, z])
    for (const side of SIDES)
      drum(batch, ['#6a3a2a', 'brick'], [0.14, 0.14, 0.45], 8, [x + side * 0.35, 16.3, z])
  }
}

/**
 * Heights count from the cornice. Walls end at 4.2 and their ledge at 4.55; the roof, placed by
 * its middle at 6.45, spans 4.55 to 8.35, where the iron platform and its mast take over.
 */
function tower(batch: BatchBuilder, record: BuildingRecord): void {
  const { wall, dressed, slate } = manorStone(record)
  blocks(batch, wall, [6, 4.2, 6, 0, 0, 0])
  eachFacade(batch, 6, 6, () => {
    place(batch, NIGHT, new CircleGeometry(0.5, 12), [0, 2.6, 0.04])
    place(batch, dressed, new TorusGeometry(0.55, 0.1, 4, 12), [0, 2.6, 0.04])
  })
  blocks(batch, dressed, [6.5, 0.35, 6.5, 0, 4.2, 0])
  pyramid(batch, slate, 3.3, 3.8, [0, 6.45, 0], 1.2)
  blocks(batch, CRESTING, [2, 0.2, 2, 0, 8.35, 0], [0.08, 2.2, 0.08, 0, 8.55, 0])
  ball(batch, CRESTING, 0.16, [0, 10.8, 0])
}

function observatory(batch: BatchBuilder, record: BuildingRecord): void {
  const { wall, dressed } = manorStone(record)
  drum(batch, wall, [3.6, 3.4, 16.35], 16, [0, 0, 0])
  // Four rings of six panes, a sixth of a turn apart. Turning the frame about the drum's axis lets
  // each pane use the same position, and each draws its own number for its light.
  for (const y of [1.5, 4.7, 7.9, 11.1]) {
    for (let i = 0; i < 6; i++) {
      batch.frame(0, 0, 0, (i / 6) * TAU + 0.3, () =>
        blocks(batch, manorGlass(record.r() < 0.1), [0.6, 1.4, 0.06, 0, y, 3.6]),
      )
    }
  }
  drum(batch, dressed, [3.7, 3.7, 0.4], 16, [0, 16.35, 0])
  // The last two angles keep only the upper half of the sphere, which rests on the ring's top at
  // 16.75.
  place(batch, ['#3a4a48', 'metal'], new SphereGeometry(3.5, 16, 8, 0, TAU, 0, QUARTER), [0, 16.75, 0])
  slab(batch, NIGHT, [0.9, 3.4, 3.6], [0, 18.15, 1], [-0.6, 0, 0])
}

/** Something glows below; boards and tarpaulins were thrown over it. */
function hole(batch: BatchBuilder, { r: random }: BuildingRecord): void {
  blocks(batch, ['#4a0c06', 'glow'], [HOLE.size, 0.03, HOLE.size, 0, 0, 0])
  // Seven boards from z = -1.9 to 1.82. At 0.62 m apart and 0.32 m wide they let the glow through
  // between them, and each lies 5 mm higher than the one before, so crossing boards do not
  // flicker.
  for (let i = 0; i < 7; i++) {
    const x = (random() - 0.5) * 0.4
    slab(
      batch,
      ['#5a4a38', 'boards'],
      [4.6, 0.06, 0.32],
      [x, 0.05 + 0.005 * i, -1.9 + 0.62 * i],
      [0, (random() - 0.5) * 0.3, 0],
    )
  }
  slab(batch, ['#5a5a3a', 'vc'], [2.6, 0.03, 2.2], [-0.9, 0.12, 0.9])
  slab(batch, ['#3a4a5a', 'vc'], [2.6, 0.03, 2.2], [0.9, 0.12, -0.8], [0, 0.4, 0])
}
