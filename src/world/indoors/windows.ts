// What fills a window in a wall: glass in its frame, boards, or what a stone left of the pane. A house whose map names
// a `lumiere` shows that sky in its windows; the others stand in the dark.
import { BoxGeometry, Float32BufferAttribute, PlaneGeometry, Shape, ShapeGeometry, Vector3 } from 'three'
import { lightPreset } from '../scene/light-presets'
import type { BatchBuilder, InteriorFloor, MapWorld, WallOpening } from '../types'

const FRAME = '#5a4636'
const GLASS = '#8fb4c8'
/** [share of the height, tilt] of the three boards over a barricaded window. */
const BOARDS = [
  [0.25, 0.15],
  [0.55, -0.1],
  [0.82, 0.2],
]

/** Metres from the middle of a wall to what lies on either side. */
const BESIDE = 0.3

const BOX = new BoxGeometry(1, 1, 1)
/** The light behind dirty panes, as shares of the sky's: the upper corners, then the lower ones, where the land lies. */
const SKY = new PlaneGeometry(1, 1).setAttribute(
  'color',
  new Float32BufferAttribute(
    [0.6, 0.6, 0.35, 0.35].flatMap(share => [share, share, share]),
    3,
  ),
)

const _beside = new Vector3()

/** Drawn in the frame of the wall's segment: x along it, z across. */
export function windowFill(
  batch: BatchBuilder,
  opening: WallOpening,
  thickness: number,
  world: MapWorld,
  floor: InteriorFloor,
): void {
  const { a, b, top, sill = 0, item } = opening
  const width = b - a
  const height = top - sill
  const middle = (a + b) / 2
  const depth = thickness + 0.04
  for (const y of [sill, top - 0.06]) batch.box(width, 0.06, depth, middle, y, 0, FRAME, 'wood')
  for (const x of [a + 0.03, b - 0.03])
    batch.box(0.06, height - 0.12, depth, x, sill + 0.06, 0, FRAME, 'wood')

  const lit = showSky(batch, opening, world, floor)
  if (item.kind === 'fenêtre barricadée') {
    if (!lit) batch.box(width, height, 0.02, middle, sill, 0, '#07090b', 'glow')
    for (const [share, tilt] of BOARDS) {
      const y = sill + share * height
      const z = thickness / 2 + 0.04
      batch.put(BOX, '#6a5038', 'boards', middle, y, z, 0, 0, tilt, width + 0.3, 0.16, 0.04)
    }
  } else if (item.kind === 'vitre brisée') {
    batch.put(brokenPane(width, height), GLASS, 'glass', middle, sill)
  } else {
    if (!lit) batch.box(width - 0.08, height - 0.08, 0.02, middle, sill + 0.04, 0, GLASS, 'glass')
    batch.box(0.04, height, 0.04, middle, sill, 0, FRAME, 'wood')
  }
}

/** False where there is none to show. */
function showSky(
  batch: BatchBuilder,
  { a, b, top, sill = 0 }: WallOpening,
  world: MapWorld,
  { id }: InteriorFloor,
): boolean {
  if (!world.map.lumiere) return false
  const middle = (a + b) / 2
  const rooms = [-1, 1].filter(side => {
    const { x, z } = _beside.set(middle, 0, BESIDE * side).applyMatrix4(batch.top)
    return world.polyAt(x, z, id)?.type === 'room'
  })
  if (rooms.length !== 1) return false
  // Only the room sees it: while Dada stands with his back to the window, the camera looks in from behind.
  const [room] = rooms
  const { sky } = lightPreset(world.map)
  const [width, height] = [b - a - 0.08, top - sill - 0.08]
  const [y, z, turn] = [(sill + top) / 2, -0.01 * room, room < 0 ? Math.PI : 0]
  batch.put(SKY, sky, 'glow', middle, y, z, 0, turn, 0, width, height, 1, { jitter: 0 })
  return true
}

function brokenPane(width: number, height: number): ShapeGeometry {
  return new ShapeGeometry(
    new Shape()
      .moveTo(-width / 2, 0)
      .lineTo(width / 2, 0)
      .lineTo(width / 2, 0.35 * height)
      .lineTo(0, 0.15 * height)
      .lineTo(-width / 2, 0.6 * height),
  )
}
