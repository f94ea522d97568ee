// Lady Ashford's dressing commode: four drawers under a marble top, and an arched swing mirror on two columns.

import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  type Group,
  Shape,
  ShapeGeometry,
  TorusGeometry,
} from 'three'
import { displaceVertices } from '../final'
import {
  FURNITURE_MATERIALS,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  type LatheProfile,
  statuaryMarbleTexture,
} from '../meubles/kit'
import { archedPanelShape, roundedBlock } from './formes'
import { smoothMaterial, textileBrass, textileGilt, textileMahogany } from './matieres'
import { archedPlate } from './miroir'
import { addTextilePart, type TextileOptions } from './ombrage'
import { darkGlassTexture } from './tain'
import { layToiletries } from './toilette'

/** The glass: its size, the rise of its arch, and its centre. */
const COMMODE_MIRROR = { w: 0.62, h: 0.62, arch: 0.085, y: 1.33, z: 0.19 }
/**
 * Each front is given by its centre and size, and `pulls` are the handles' offsets from that
 * centre. The small fronts end flush with the wide ones: 0.28 + 0.53 / 2 = 0.545 = 1.09 / 2. The
 * rows are 0.02 apart, so a taller front needs its neighbours moved.
 */
const DRAWERS = [
  { x: -0.28, y: 0.73, w: 0.53, h: 0.17, pulls: [0] },
  { x: 0.28, y: 0.73, w: 0.53, h: 0.17, pulls: [0] },
  { x: 0, y: 0.53, w: 1.09, h: 0.19, pulls: [-0.32, 0.32] },
  { x: 0, y: 0.3, w: 1.09, h: 0.23, pulls: [-0.32, 0.32] },
]
// biome-ignore format: a profile
const COLUMN: LatheProfile = [
  [0.024, 0], [0.03, 0.03], [0.018, 0.08], [0.022, 0.3], [0.016, 0.42], [0.026, 0.45], [0.018, 0.5], [0.02, 0.56],
]
// biome-ignore format: a profile
const FINIAL: LatheProfile = [[0.022, 0], [0.03, 0.02], [0.012, 0.05], [0.018, 0.07], [0.001, 0.1]]

const GRAIN: TextileOptions = { uvBox: 2.2, y1: 1.4 }
/**
 * Names no `y1` or `uvBox`, because it goes through `wood`, which fills them in from GRAIN.
 */
const ROUNDED: TextileOptions = { normals: 'smooth', crease: 0.8 }
/**
 * Goes to `addTextilePart` directly, so it has to bring its own `y1`.
 */
const CHASED: TextileOptions = { y1: 1.4, normals: 'smooth' }

export function buildCommode(): Group {
  const b = furnitureBuilder(8970)
  const { w, h, arch, y, z } = COMMODE_MIRROR
  carcass(b)
  for (const drawer of DRAWERS) addCommodeDrawer(b, drawer)
  for (const side of [-1, 1]) mirrorStand(b, side)
  mirrorFrame(b)
  layToiletries(b)
  // The box is the marble's footprint. The mirror takes the same size and arch as the plate in
  // `mirrorFrame` and lies 3 mm in front of it, facing −z like the drawers.
  return finishFurniture(b, 'commode', {
    box: [1.24, 0.52],
    top: 0.9,
    light: { y: 1.12, z: 0.02, color: '#ffb060', power: 0.45, kind: 'bougie', prio: 1 },
    mirror: { pos: [0, y, z - 0.003], size: [w, h], normal: [0, 0, -1], arch },
  })
}

/**
 * `options` is spread last, so a caller can override GRAIN one key at a time.
 */
function wood(b: FurnitureBuilder, geo: BufferGeometry, options: TextileOptions = {}): void {
  addTextilePart(b, geo, textileMahogany(), { ...GRAIN, ...options })
}

function brass(b: FurnitureBuilder, geo: BufferGeometry): void {
  addTextilePart(b, geo, textileBrass(), GRAIN)
}

/**
 * Stacked from the floor, each layer starting where the last one ends: plinth 0.09 to 0.14, body
 * to 0.84, upper board to 0.865, marble to 0.895. The feet reach 0.1, a centimetre into the
 * plinth. Changing one height means moving everything above it, the mirror stands included.
 */
function carcass(b: FurnitureBuilder): void {
  for (const x of [-0.54, 0.54]) {
    for (const z of [-0.19, 0.19]) {
      const foot = displaceVertices(roundedBlock(0.12, 0.1, 0.12, 0.02), p => {
        // The block is still centred here, so p.y runs from −0.05 to 0.05 and the scale from 0.82
        // at the floor to 1 at the top. Moving the foot into place first would spoil this.
        const taper = 0.82 + (0.18 * (p.y / 0.05 + 1)) / 2
        p.set(p.x * taper, p.y, p.z * taper)
      })
      wood(b, foot.translate(x, 0.05, z), ROUNDED)
    }
  }
  wood(b, roundedBlock(1.2, 0.05, 0.5, 0.015).translate(0, 0.115, 0))
  wood(b, roundedBlock(1.14, 0.7, 0.46, 0.012, 1).translate(0, 0.49, 0.01))
  wood(b, roundedBlock(1.2, 0.025, 0.5, 0.01).translate(0, 0.8525, 0))
  const marble = smoothMaterial('marbre-veiné', { map: statuaryMarbleTexture(), roughness: 0.22 })
  addTextilePart(b, roundedBlock(1.24, 0.03, 0.52, 0.012).translate(0, 0.88, 0), marble, { y1: 1 })
}

/**
 * The front's outer face is at z = −0.24, 2 cm proud of the body. The brass is set against that
 * plane, so its depths must follow if the front moves.
 */
function addCommodeDrawer(b: FurnitureBuilder, { x, y, w, h, pulls }: (typeof DRAWERS)[number]): void {
  wood(b, roundedBlock(w, h, 0.03, 0.008, 1).translate(x, y, -0.225))
  for (const pull of pulls) {
    for (const post of [-0.026, 0.026]) {
      brass(b, roundedBlock(0.016, 0.03, 0.006, 0.003, 1).translate(x + pull + post, y + 0.012, -0.243))
    }
    // The half ring opens upwards, so it is turned over to hang. The tilt then swings its lowest
    // point 0.026 · sin 0.25 ≈ 0.0064 towards the drawer, where the 0.0035 tube just meets the
    // face at −0.24.
    const bail = new TorusGeometry(0.026, 0.0035, 4, 10, Math.PI).rotateZ(Math.PI).rotateX(-0.25)
    brass(b, bail.translate(x + pull, y + 0.012, -0.25))
  }
  brass(b, new CylinderGeometry(0.014, 0.014, 0.004, 10).rotateX(Math.PI / 2).translate(x, y + 0.01, -0.242))
  addTextilePart(
    b,
    new BoxGeometry(0.004, 0.012, 0.002).translate(x, y + 0.008, -0.2445),
    FURNITURE_MATERIALS.black(),
  )
}

function mirrorStand(b: FurnitureBuilder, side: number): void {
  const { y, z } = COMMODE_MIRROR
  const x = 0.43 * side
  wood(b, roundedBlock(0.07, 0.05, 0.07, 0.01, 1).translate(x, 0.92, z))
  // Starts on top of the foot block, and COLUMN is 0.56 high, so the finial sits at 0.945 + 0.56 =
  // 1.505.
  wood(b, furnitureLathe(COLUMN, 8).translate(x, 0.945, z))
  addTextilePart(b, furnitureLathe(FINIAL, 8).translate(x, 1.505, z), textileGilt(), GRAIN)
  // The pivot lies at the height of the glass's centre and bridges the gap between frame and
  // column.
  brass(b, new CylinderGeometry(0.012, 0.012, 0.06, 8).rotateZ(Math.PI / 2).translate(0.395 * side, y, 0.2))
}

function mirrorFrame(b: FurnitureBuilder): void {
  const { w, h, arch, y, z } = COMMODE_MIRROR
  // Both rings share one opening, 2 mm smaller than the glass on each side, so they lap over its
  // edge.
  const surround = (size: number, rise: number) => {
    const shape = archedPanelShape(size, size, rise)
    shape.holes.push(archedPanelShape(w - 0.004, h - 0.004, arch))
    return shape
  }
  const crest = new Shape()
    .moveTo(-0.12, 0)
    .bezierCurveTo(-0.1, 0.05, -0.05, 0.03, -0.03, 0.07)
    .bezierCurveTo(-0.02, 0.1, 0.02, 0.1, 0.03, 0.07)
    .bezierCurveTo(0.05, 0.03, 0.1, 0.05, 0.12, 0)
  wood(b, bevelled(surround(0.72, 0.095), 0.02, 0.008, 2, 8).translate(0, y, 0.182), ROUNDED)
  addTextilePart(
    b,
    bevelled(surround(0.636, 0.087), 0.006, 0.003, 1, 12).translate(0, y, 0.178),
    textileGilt(),
    CHASED,
  )
  addTextilePart(b, bevelled(crest, 0.012, 0.004, 1, 6).translate(0, 1.68, 0.186), textileGilt(), CHASED)
  wood(b, new ShapeGeometry(archedPanelShape(0.7, 0.7, 0.095), 10).translate(0, y, 0.21))
  const plate = smoothMaterial('glace', { map: darkGlassTexture(), roughness: 0.15, metalness: 0.7 })
  // Turned before it is moved: the turn is about the origin and would otherwise carry the plate to
  // z = −0.19.
  addTextilePart(b, archedPlate(w, h, arch).rotateY(Math.PI).translate(0, y, z), plate, { y1: 1.4 })
}

function bevelled(
  shape: Shape,
  depth: number,
  bevel: number,
  bevelSegments: number,
  curveSegments: number,
): BufferGeometry {
  // The bevel adds to the shape on both faces and round the outline. The wooden frame is thus 0.02
  // + 2 · 0.008 = 0.036 thick and ends at z = 0.21, where its backing lies.
  return new ExtrudeGeometry(shape, {
    depth,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments,
    curveSegments,
  })
}
