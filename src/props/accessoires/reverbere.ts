// The village's cast-iron street lamp, with its gas mantle lit.
import {
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  MeshBasicMaterial,
  SphereGeometry,
} from 'three'
import { boxAt, type Profile } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { finalMaterial } from '../final'
import { triangleSoup } from '../vegetation/formes'
import {
  Assembly,
  around,
  curveTube,
  hoop,
  QUARTER,
  revolveProfile,
  ribbed,
  SIDES,
  taperBetween,
  tintPart,
} from './formes'
import { accGlow, rustedCastIron } from './matieres'

// biome-ignore format: (radius, height) from the ground up
const PROFILES = {
  foot: [[0.31, 0], [0.31, 0.05], [0.29, 0.07], [0.27, 0.09], [0.27, 0.12]],
  pedestal: [[0.25, 0.12], [0.25, 0.14], [0.23, 0.16], [0.23, 0.52], [0.25, 0.55], [0.25, 0.58], [0.21, 0.6]],
  base: [[0.21, 0.6], [0.2, 0.64], [0.16, 0.7], [0.13, 0.76], [0.125, 0.8], [0.14, 0.82], [0.14, 0.85], [0.115, 0.87], [0.11, 0.9]],
  shaft: [[0.1, 0.92], [0.096, 1.6], [0.088, 2.4], [0.08, 2.95], [0, 2.95]],
  capital: [[0.085, 2.95], [0.1, 2.98], [0.1, 3], [0.085, 3.02], [0.09, 3.08], [0.12, 3.14], [0.15, 3.18], [0.15, 3.2], [0, 3.2]],
  scroll: [[0.08, 2.86], [0.12, 2.96], [0.17, 3.06], [0.2, 3.17], [0.205, 3.27], [0.18, 3.32], [0.15, 3.3], [0.145, 3.25], [0.165, 3.22]],
  drop: [[0, 3.18], [0.02, 3.19], [0.03, 3.22], [0.015, 3.25], [0.02, 3.27], [0, 3.28]],
  chimney: [[0.06, 3.93], [0.06, 4.02], [0.08, 4.03], [0.08, 4.05], [0.05, 4.07], [0.02, 4.11], [0, 4.11]],
  finial: [[0, 4.11], [0.025, 4.13], [0.03, 4.16], [0.012, 4.2], [0.006, 4.26], [0, 4.28]],
} satisfies Record<string, Profile>

/** Heights of its floor and its top, and its half width at each. */
const LANTERN = { floor: 3.32, top: 3.78, narrow: 0.13, wide: 0.19 }
/**
 * The turns that repeat one side of the lantern, or one scroll, round all four sides.
 */
const QUARTERS = [0, 1, 2, 3].map(k => k * QUARTER)
const IRON_SHADE = { y1: 4.4, dark: 0.6 }

/**
 * The order matters: all the ironwork goes in first, the loop then rusts what `lamp.parts` holds,
 * and the panes and mantle follow so that the rust tint can't reach them.
 */
export function buildStreetLamp(): Group {
  const lamp = new Assembly()
  const iron = rustedCastIron()
  // The factor dips to 0.93 sixteen times round the shaft and rests at 1 between the dips, since
  // the negative half of the cosine is cut to 0. Thirty-two sides give two edges to each flute;
  // with fewer the flutes would be lost.
  const fluted = ribbed(
    revolveProfile(PROFILES.shaft, 32),
    angle => 1 - 0.07 * Math.max(0, Math.cos(16 * angle)) ** 2,
  )
  lamp.addAll(
    iron,
    IRON_SHADE,
    ...pedestal(),
    ...column(),
    ...crossbar(),
    ...scrolls(),
    ...lantern(),
    ...roof(),
  )
  // The shaft goes in apart from the others because it alone carries the uv pair.
  lamp.add(fluted, iron, { ...IRON_SHADE, uv: [1, 4] })
  for (const part of lamp.parts) {
    tintPart(part, ({ y }) => {
      // Rust is 0.35 at the ground and gone at 1.2. At y = 0 the tint is about [1.21, 1.04, 0.9],
      // a warm brown shift; above 1.2 it is [1, 1, 1].
      const rust = 0.35 * Math.max(0, 1 - y / 1.2)
      return [1 + 0.6 * rust, 1 + 0.1 * rust, 1 - 0.3 * rust]
    })
  }
  // The panes lie one behind another in view, so they don't write depth: a near one would
  // otherwise hide a far one drawn after it. `vertexColors` is what brings in the gradient set by
  // `pane`.
  const glass = finalMaterial(
    'final:acc:vitres-reverbere',
    () =>
      new MeshBasicMaterial({
        vertexColors: true,
        transparent: true,
        opacity: 0.62,
        depthWrite: false,
        side: DoubleSide,
      }),
  )
  // A new pane is built for each side because `rotateY` turns the geometry in place.
  for (const yaw of QUARTERS) lamp.raw(pane().rotateY(yaw), glass)
  // The mantle spans 3.445 to 3.515, just above the burner's end at 3.44, and the light at 3.5
  // falls inside it.
  lamp.raw(new CylinderGeometry(0.028, 0.022, 0.07, 8).translate(0, 3.48, 0), accGlow('manchon', '#fff4d8'))
  return lamp.finish('réverbère', { r: 0.2, light: { y: 3.5, z: 0, color: '#ffcf8a', power: 2 } })
}

function knob(radius: number, at: Triple): BufferGeometry {
  return new SphereGeometry(radius, 6, 4).translate(...at)
}

/** An octagon with a panel on each face; the one in front is the service door. */
function pedestal(): BufferGeometry[] {
  // Each piece is built in front of the +z face and then swung round the axis. The door, k = 6,
  // turns by 90° − 270° = −180° and so ends up facing −z.
  const panels = Array.from({ length: 8 }, (_, k) => {
    const hinges = [0.25, 0.43].map(y => boxAt(0.02, 0.03, 0.01, -0.06, y, 0.22))
    const door = [boxAt(0.13, 0.28, 0.012, 0, 0.34, 0.21), knob(0.012, [0.04, 0.34, 0.222]), ...hinges]
    return (k === 6 ? door : [boxAt(0.11, 0.24, 0.012, 0, 0.34, 0.21)]).map(piece =>
      piece.rotateY(QUARTER - (k * Math.PI) / 4),
    )
  })
  // Half a side's turn brings the flats, not the edges, behind the panels. The pedestal's flat
  // lies at 0.23 × cos 22.5° ≈ 0.2125, so a panel reaching 0.216 stands a few millimetres proud.
  return [
    ...[PROFILES.foot, PROFILES.pedestal].map(profile => revolveProfile(profile, 8).rotateY(Math.PI / 8)),
    ...panels.flat(),
  ]
}

function column(): BufferGeometry[] {
  // The lowest ring covers the break between the base, which stops at 0.9, and the shaft, which
  // starts at 0.92.
  const rings = [hoop(0.115, 0.016, 0.92, 5), hoop(0.098, 0.014, 1.35), hoop(0.098, 0.014, 2.2)]
  return [revolveProfile(PROFILES.base), ...rings, revolveProfile(PROFILES.capital)]
}

/** For the lamplighter's ladder. */
function crossbar(): BufferGeometry[] {
  const ends = SIDES.flatMap(side => [
    knob(0.03, [side * 0.35, 3.04, 0]),
    taperBetween([side * 0.285, 3.04, 0], [side * 0.335, 3.04, 0], 0.022, 0.026),
  ])
  // The bar ends at 0.34, inside the knobs that span 0.32 to 0.38, so its cut ends don't show.
  return [boxAt(0.68, 0.035, 0.035, 0, 3.04, 0), ...ends]
}

function scrolls(): BufferGeometry[] {
  return QUARTERS.flatMap(quarter => {
    // On the diagonals the scrolls rise to the lantern's lower corners, which are 0.13 × √2 ≈
    // 0.184 from the axis; the profile passes 0.18 at the same height, 3.32.
    const angle = quarter + Math.PI / 4
    const points = PROFILES.scroll.map(([distance, y]) => around(angle, distance, y))
    return [curveTube(points, u => 0.013 - 0.005 * u, 5, 24), knob(0.016, around(angle, 0.16, 3.23))]
  })
}

function lantern(): BufferGeometry[] {
  const { floor, top, narrow, wide } = LANTERN
  // A cone of four sides is a pyramid whose radius runs to its corners, hence the √2 to get
  // `narrow` as its half width. It is turned point down, and once lifted it spans 3.22 to 3.32,
  // meeting the floor plate that closes its open end.
  const funnel = new ConeGeometry(narrow * Math.SQRT2, 0.1, 4, 1, true).rotateX(Math.PI).rotateY(Math.PI / 4)
  // One corner post and one glazing bar, repeated by the four turns. The bar is at 3.55, halfway
  // up, where the half width is 0.16, so its ends meet the posts.
  const frame = QUARTERS.flatMap(yaw => [
    taperBetween([narrow, floor, narrow], [wide, top, wide], 0.012, 0.014, 4).rotateY(yaw),
    taperBetween([-0.16, 3.55, 0.16], [0.16, 3.55, 0.16], 0.006, 0.006, 4).rotateY(yaw),
  ])
  const plates = [boxAt(0.3, 0.03, 0.3, 0, floor), boxAt(0.41, 0.03, 0.41, 0, top)]
  const burner = taperBetween([0, floor, 0], [0, 3.44, 0], 0.012)
  return [funnel.translate(0, 3.27, 0), revolveProfile(PROFILES.drop, 8), ...plates, ...frame, burner]
}

/** Lit from below by the flame. */
function pane(): BufferGeometry {
  // Two triangles as (side, high): −1 or 1 for left or right, 0 or 1 for bottom or top. Positions
  // and colours are both mapped from this list, so they stay in step.
  const corners = [
    [-1, 0],
    [1, 0],
    [1, 1],
    [-1, 0],
    [1, 1],
    [-1, 1],
  ]
  const { narrow, wide } = LANTERN
  // The glass runs from 3.335 to 3.765, the inner faces of the two plates, which are 0.03 thick
  // and centred on the floor and the top.
  const positions = corners.flatMap(([side, high]) =>
    high ? [side * wide, 3.765, wide] : [side * narrow, 3.335, narrow],
  )
  const colors = corners.flatMap(([, high]) => (high ? [0.42, 0.28, 0.15] : [0.95, 0.68, 0.34]))
  return triangleSoup(positions).setAttribute('color', new Float32BufferAttribute(colors, 3))
}

function roof(): BufferGeometry[] {
  const fins = Array.from({ length: 6 }, (_, k) =>
    boxAt(0.012, 0.03, 0.006, 0, 3.98, 0.062).rotateY((k * Math.PI) / 3),
  )
  // The pyramid spans 3.8 to 3.96. The chimney starts lower than its point, at 3.93, and is wide
  // enough there to swallow it.
  return [
    new ConeGeometry(0.29, 0.16, 4).rotateY(Math.PI / 4).translate(0, 3.88, 0),
    boxAt(0.42, 0.02, 0.42, 0, 3.8),
    revolveProfile(PROFILES.chimney, 8),
    ...fins,
    revolveProfile(PROFILES.finial, 8),
  ]
}
