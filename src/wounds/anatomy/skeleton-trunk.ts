// Lays out the bones of head and trunk by the joints of the rig and by what room their skin leaves.
import { Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { perpendicularUnit } from '../measures'
import {
  type BoneColour,
  type BoneTube,
  boneTube,
  ringFrames,
  ringPoints,
  shape2d,
  TUBE_SHAPES,
  type TubeRing,
  tubeSegments,
} from './bone-tube'
import { backOf, besides, frontOf, type Layout, mix, moved, SIDES, times, X, Y, Z } from './skeleton-layout'
import { distanceToSkin, pullInside, topHeightField } from './skin-depth'

const DOWN = new Vector3(0, -1, 0)
const { box: BOX, tri: TRI, r5: R5, r6: R6, r8: R8, r10: R10 } = TUBE_SHAPES

// -------------------------------------------------------------------------------------------- head

/** From the top down: share of the skull's height, what the face and the temples keep from the skin. */
const SKULL_LEVELS = [
  [0.05, 0.012, 0.014],
  [0.13, 0.012, 0.013],
  [0.22, 0.012, 0.013],
  [0.32, 0.012, 0.013],
  [0.4, 0.016, 0.013],
  [0.53, 0.02, 0.012],
  [0.66, 0.026, 0.015],
  [0.77, 0.016, 0.02],
] as const

export interface Skull {
  tube: BoneTube
  /** The hollow's rings, inside the skull's first six. */
  inner: TubeRing[]
  /** Thickness of the wall. */
  wall: number
}

/**
 * Measures the room inside the skin at eight levels, then lays out the skull, the rings of its
 * hollow and the jaw. The hollow is not a tube yet: finishSkull builds it once the fitting has
 * changed the skull. layoutSpine starts the neck at the skull's seventh ring.
 */
export function layoutHead(layout: Layout): Skull {
  const { J, s } = layout
  const head = layout.maps('head')
  const { neck, headTop } = J as { neck: Vector3; headTop: Vector3 }
  const high = new Vector3(0, lerp(neck.y, headTop.y, 0.6), neck.z)
  // The lower of the rig's top and the skin straight above a point 60 % up the head, so a joint
  // set above the skin can't stretch the skull.
  const top = Math.min(headTop.y, high.y + distanceToSkin(head, high, Y))
  // Under the chin, not down the throat.
  const throat = frontOf(head, neck) + 0.01 * s
  const low = new Vector3(0, lerp(neck.y, top, 0.3), Math.max(neck.z + 0.03 * s, throat))
  const bottom = low.y - distanceToSkin(head, low, DOWN)
  const tall = top - bottom

  const levels = SKULL_LEVELS.map(([f, face, temple]) => {
    const p = new Vector3(0, top - f * tall, neck.z)
    return {
      y: p.y,
      front: frontOf(head, p) - face,
      back: backOf(head, p) + 0.014,
      half: besides(head, p) - temple,
    }
  })
  // The level at 0.32 sets the skull's size, capped at usual measures. The centre is counted from
  // the back, so spare room stays in front: at s = 1, room from -0.10 to 0.11 would allow 0.105,
  // but D becomes 0.095 and Zc -0.005.
  const widest = levels[3]!
  const D = Math.min(0.095 * s, (widest.front - widest.back) / 2)
  const W = Math.min(0.072 * s, widest.half)
  const Zc = widest.back + D
  const wall = 0.006 * s
  const brow = levels[4]!.y
  // An ellipse over the brow: 1 at its height, sqrt(1 - 0.25) = 0.87 halfway up. The floor of 0.08
  // stops it at 0.28, which keeps the top rings from closing to a point.
  const dome = (y: number) => Math.sqrt(Math.max(0.08, 1 - ((y - brow) / (top - 0.014 - brow)) ** 2))

  const ring = (y: number, back: number, front: number, a: number, b: number): TubeRing => ({
    c: new Vector3(0, y, (back + front) / 2),
    u: X.clone(),
    v: Z.clone(),
    a,
    b,
  })
  const rings = levels.map((level, i) => {
    const n = i < 3 ? dome(level.y) : 1
    // The two lowest rings give up the back of the head: ring 6 reaches no further back than half
    // of D, ring 7 starts just in front of the centre. Their half widths are held to 0.85 and 0.62
    // of W.
    let back = Math.max(level.back, Zc - D * n)
    if (i === 6) back = Math.max(back, Zc - 0.5 * D)
    if (i === 7) back = Math.max(back, Zc + 0.05 * D)
    const front = Math.min(level.front, Zc + (i < 4 ? D * n : 1.12 * D))
    const half = Math.min(level.half, W * (i < 6 ? 1.03 * n : i === 6 ? 0.85 : 0.62))
    return ring(level.y, back, front, Math.max(0.008, half), Math.max(0.008, (front - back) / 2))
  })
  // ring() makes new vectors, so what the fitting does to the skull doesn't reach these. From ring
  // 3 on the front wall is double, and rings 4 and 5 come no further forward than 0.55 D, short of
  // the face.
  const inner = rings.slice(0, 6).map(({ c, a, b }, i) => {
    const back = c.z - b + wall
    const front = Math.min(c.z + b, Zc + D * (i < 4 ? 1 : 0.55)) - wall * (i < 3 ? 1 : 2)
    return ring(c.y, back, front, Math.max(0.002, a - wall), Math.max(0.002, (front - back) / 2))
  })
  const tube = layout.add('head', rings, { shape: R10, hulls: head, paint: paintSkull })

  // The jaw hangs in a bow from its left angle round the chin.
  const hinge = new Vector3(0, bottom + 0.08 * tall, Zc)
  const chin = frontOf(head, hinge) - 0.01 - 0.006 * s
  const [half, thick] = [0.013 * s, 0.0045 * s]
  // Four points from the left angle to the chin. x starts at 0 because the room to the side is
  // measured from the middle line; the limit or that room, whichever is less, then sets it.
  const bow = (
    [
      [0.8 * rings[5]!.a, 0.6, Zc],
      [0.8 * W, 0.84, Zc + 0.08 * D],
      [0.55 * W, 0.89, Zc + 0.6 * D],
      [0, 0.9, Math.min(chin, Zc + 0.95 * D)],
    ] as const
  ).map(([limit, f, z]) => {
    const p = new Vector3(0, Math.max(top - f * tall, bottom + 0.01 + 0.8 * half), z)
    const room = distanceToSkin(head, p, X) - 0.01 - thick - 0.002
    p.x = Math.max(0, Math.min(limit, room))
    return p
  })
  const mirrored = bow.slice(0, 3).map(({ x, y, z }) => new Vector3(-x, y, z))
  const line = [...bow, ...mirrored.reverse()]
  const palate = new Vector3(0, rings[7]!.c.y, Zc)
  for (const p of line) pullInside(head, p, 0.01 + 0.004 * s, palate)
  const upright = (j: number, tangent: Vector3) => {
    const { x, z } = line[j]!
    return perpendicularUnit(new Vector3(x, 0, z - (Zc + 0.3 * D)), Y).cross(tangent)
  }
  const paint = (interval: number, edge: number) =>
    interval >= 1 && interval <= 4 && edge === 1 ? 'tooth' : null
  layout.add('head', ringFrames(line, half, thick, upright), { shape: BOX, hulls: head, paint })
  return { tube, inner, wall }
}

/** Edges 1 to 3 face forward. */
function paintSkull(interval: number, edge: number): BoneColour | null {
  if (interval === 4 && (edge === 1 || edge === 3)) return 'dark'
  if (interval === 5 && edge === 2) return 'dark'
  return interval === 6 && edge >= 1 && edge <= 3 ? 'tooth' : null
}

/** After the fitting: lowers the dome under the top of the head, and hollows the skull out. */
export function finishSkull(layout: Layout, { tube, inner, wall }: Skull): BoneTube {
  const { rings } = tube
  const top = topHeightField(layout.shells.tris(['head']))
  // Goes from the top down through four rings. Each is lowered to 12 mm under the top of the skin,
  // unless that would bring it closer than 3 mm to the ring below: the order of the rings takes
  // precedence.
  for (let i = 0; i < 4; i++) {
    const ring = rings[i]!
    const { a, b, c } = ring
    c.y = Math.max(Math.min(c.y, top(c) - 0.012), rings[i + 1]!.c.y + 0.003)
    const fits = (f: number) =>
      ringPoints({ ...ring, a: a * f, b: b * f }, R10).every(p => p.y <= top(p) - 0.01)
    if (fits(1)) continue
    // Six halvings between a share of 0.1, the least it may shrink to, and the full size. f is the
    // largest that fitted so far; the search settles it to 0.9 / 64, about 0.014.
    let [f, over] = [0.1, 1]
    for (let n = 0; n < 6; n++) {
      const mid = (f + over) / 2
      if (fits(mid)) f = mid
      else over = mid
    }
    ring.a *= f
    ring.b *= f
    ring.fa = (ring.fa ?? 1) * f
    ring.fb = (ring.fb ?? 1) * f
  }
  // Covers the whole layout, not the skull alone, so this has to come after the other tubes are
  // added and their rings are final. The hollow joins the list later and gets its own call.
  for (const each of layout.tubes) tubeSegments(each)

  inner.forEach((ring, i) => {
    const { c, fa = 1, fb = 1 } = rings[i]!
    // The hollow's ring takes the height of the skull's ring and keeps its offset in depth,
    // scaled: 10 mm in front of it with fb = 0.8 becomes 8 mm.
    ring.c.set(0, c.y, c.z + (ring.c.z - c.z) * fb)
    ring.a *= fa
    ring.b *= fb
    keepWall(ring, rings[i]!, 0.5 * wall)
  })
  // A point replaces the first inner ring: one wall's thickness under the skull's top ring, but at
  // least 3 mm over the next inner ring, so that the lid can't turn inside out.
  const lid = new Vector3(0, Math.max(rings[0]!.c.y - wall, inner[1]!.c.y + 0.003), inner[0]!.c.z)
  const hollow = boneTube('head', inner.slice(1), { shape: R8, inv: true, tip0: lid })
  tubeSegments(hollow)
  tube.hollow = hollow
  layout.tubes.push(hollow)
  return hollow
}

const NOTCH = 0.001

/** The hollow is shorter than the skull, so its corners may lie further out: draws them in until they don't. */
function keepWall(ring: TubeRing, { c, a, b }: TubeRing, wall: number): void {
  // Twenty rounds at most. A corner counts as outside when it crosses one of the edges of the
  // skull's outline, shrunk by the wall. Corners out at the side alone narrow the ring; those
  // before or behind shorten it.
  for (let n = 0; n < 20; n++) {
    const outside = ringPoints(ring, R8).filter(({ x, z }) =>
      R10.pl.some(([nx, nz, o]) => (nx * x) / (a - wall) + (nz * (z - c.z)) / (b - wall) > o),
    )
    if (!outside.length) return
    const behind = outside.some(({ z }) => z < ring.c.z - NOTCH)
    const before = outside.some(({ z }) => z > ring.c.z + NOTCH)
    if (!behind && !before) ring.a -= NOTCH
    for (const [cut, forward] of [
      [behind, 1],
      [before, -1],
    ] as const) {
      if (!cut) continue
      // Half a notch off the half depth and half a notch of shift move the offending end by 1 mm
      // and leave the far end where it is. With both ends out the shifts cancel and each end gives
      // way by 1 mm.
      ring.b -= NOTCH / 2
      ring.c.z += (forward * NOTCH) / 2
    }
  }
}

// ------------------------------------------------------------------------------------------- spine

/** Half width and depth of the body, half width and length of the processes, share of the trunk behind it. */
const VERTEBRAE = {
  cervical: { w: 0.009, d: 0.008, pw: 0.021, pl: 0.02, q: 0.42 },
  thoracic: { w: 0.013, d: 0.012, pw: 0.027, pl: 0.036, q: 0.3 },
  lumbar: { w: 0.02, d: 0.016, pw: 0.033, pl: 0.032, q: 0.36 },
}
export const { thoracic: THORACIC, lumbar: LUMBAR } = VERTEBRAE

interface Vertebra {
  kind: (typeof VERTEBRAE)[keyof typeof VERTEBRAE]
  top: number
  bottom: number
  y: number
  z: number
}

export interface Spine {
  /** Top and bottom of the thoracic vertebrae, bottom of the lumbar ones. */
  yT: number
  yTL: number
  yL: number
  /** The twelve that carry ribs. */
  thoracic: Vertebra[]
  /** Depth of the body's middle line, and of the bones, at a height. */
  middle: (y: number) => number
  at: (y: number) => number
}

export function layoutSpine(layout: Layout, skull: Skull): Spine {
  const { J, s, k } = layout
  const { neck, waist, hips } = J as { neck: Vector3; waist: Vector3; hips: Vector3 }
  const span = neck.y - waist.y
  // With the neck at 1.50, the waist at 1.10, the hips at 0.95 and s = 1: yT = 1.478, yL = 0.96
  // and yTL = 1.167. The thoracic part takes the upper 60 %, the lumbar one the lower 40 %.
  const yT = neck.y - 0.055 * span
  const yL = hips.y + 0.01 * s
  const yTL = yL + 0.4 * (yT - yL)
  const middle = (y: number) =>
    y >= neck.y ? neck.z : y > waist.y ? lerp(waist.z, neck.z, (y - waist.y) / span) : waist.z
  const mapsAt = (y: number) =>
    y > yT - 0.02
      ? layout.maps('head', 'torso')
      : y > waist.y
        ? layout.maps('torso')
        : layout.maps('torso', 'pelvis')

  const vertebrae: Vertebra[] = []
  // Fills the list from the top down; at() and the slice that picks the thoracic ones rely on that
  // order and on the counts 7, 12 and 5.
  const stack = (kind: Vertebra['kind'], count: number, from: number, to: number) => {
    for (let i = 0; i < count; i++) {
      const top = lerp(from, to, i / count)
      const bottom = lerp(from, to, (i + 1) / count)
      const y = (top + bottom) / 2
      const maps = mapsAt(y)
      const p = new Vector3(0, y, middle(y))
      const back = backOf(maps, p)
      // Whichever is further forward: the usual share of the trunk's depth, or the place that
      // leaves the process 14 mm under the skin of the back. Thoracic at k = 1, with skin from
      // -0.10 to 0.12: -0.034 against -0.05, so the share decides.
      const z = Math.max(back + 0.014 + kind.pl * k, lerp(back, frontOf(maps, p), kind.q))
      vertebrae.push({ kind, top, bottom, y, z })
    }
  }
  stack(VERTEBRAE.cervical, 7, skull.tube.rings[6]!.c.y, yT)
  stack(VERTEBRAE.thoracic, 12, yT, yTL)
  stack(VERTEBRAE.lumbar, 5, yTL, yL)
  // A copy, so that smoothing reads unsmoothed neighbours. The weights are 1, 2, 1; at both ends
  // the missing neighbour counts as the bone itself.
  const rough = vertebrae.map(({ z }) => z)
  vertebrae.forEach((vertebra, i) => {
    const z = rough[i]!
    vertebra.z = ((rough[i - 1] ?? z) + 2 * z + (rough[i + 1] ?? z)) / 4
  })
  const at = (y: number) => {
    // findIndex gives 0 above the top bone and -1 below the lowest; the array's own at() turns
    // these into the first and the last, so the depth is held constant beyond the ends.
    const below = vertebrae.findIndex(vertebra => vertebra.y <= y)
    if (below <= 0) return vertebrae.at(below)!.z
    const [a, b] = [vertebrae[below - 1]!, vertebrae[below]!]
    return lerp(b.z, a.z, (y - b.y) / (a.y - b.y))
  }

  for (const { kind, top, bottom, y, z } of vertebrae) {
    const { w, d, pw, pl } = kind
    // The body lies in front; one process points back, two to the sides.
    const outline: [number, number][] = [
      [-w, -d],
      [w, -d],
      [pw, 0.3 * pl],
      [0, pl],
      [-pw, 0.3 * pl],
    ]
    // Begins 22 % up, which leaves a gap to the vertebra below. The outline already holds the
    // sizes, hence a and b of 1.
    const rings = [lerp(bottom, top, 0.22), top].map(height => ({
      c: new Vector3(0, height, z),
      u: X.clone(),
      v: Z.clone().negate(),
      a: 1,
      b: 1,
    }))
    layout.add(y > neck.y ? 'head' : y > waist.y ? 'spine' : 'hips', rings, {
      shape: shape2d(outline.map(([x, y]) => [x * k, y * k])),
      hulls: mapsAt(y),
    })
  }
  return { yT, yTL, yL, thoracic: vertebrae.slice(7, 19), middle, at }
}

// -------------------------------------------------------------------------------------------- ribs

/** By rib: width and depth of its bow, how far it falls towards the front, and the angle its bone reaches. */
const RIB_WIDTH = [0.5, 0.68, 0.79, 0.87, 0.93, 0.97, 1, 1, 0.98, 0.94, 0.86, 0.78]
const RIB_DEPTH = [0.52, 0.68, 0.78, 0.86, 0.92, 0.96, 0.99, 1, 0.98, 0.94, 0.84, 0.74]
const RIB_DROP = [0.026, 0.04, 0.054, 0.064, 0.074, 0.083, 0.09, 0.094, 0.094, 0.09, 0.052, 0.032]
const RIB_SWEEP = [2.55, 2.35, 2.3, 2.25, 2.2, 2.2, 2.25, 2.3, 2.35, 2.4, 1.95, 1.5]
/** Half widths of the breastbone where the first seven meet it. */
const JOINTS = [0.026, 0.015, 0.016, 0.017, 0.017, 0.015, 0.012]

/** Wider than the breastbone. */
const RIB_LEAST = 0.034

interface RibBow {
  a: number
  b: number
  cz: number
}

export interface RibCage {
  /** Half the thickness of a rib. */
  thick: number
  /** Height of the thorax against a usual one. */
  me: number
  bows: RibBow[]
  /** Top of the breastbone, and its front at the first rib. */
  ySt: number
  zSt: number
  /** The line of each rib, on each side. */
  lines: Record<'L' | 'R', Vector3[][]>
}

export function layoutRibs(layout: Layout, spine: Spine): RibCage {
  const { k } = layout
  const torso = layout.maps('torso')
  const { thoracic: T } = spine
  const me = (spine.yT - spine.yTL) / 0.28
  const thick = 0.0055 * k
  const ySt = (T[1]!.y + T[2]!.y) / 2 + 0.008 * me
  const yJ = [0.012, 0.048, 0.07, 0.0875, 0.105, 0.1225, 0.14].map(down => ySt - down * me)
  const xJ = times(JOINTS, k)

  const bows = T.map(({ y, z }, i): RibBow => {
    const height = y - 0.45 * RIB_DROP[i]! * me
    const p = new Vector3(0, height, spine.middle(height))
    // A thin neck has no room for the first rib: it keeps a width, and is pulled inside like the others.
    const a = Math.max(RIB_LEAST * k, Math.min(0.142 * k * RIB_WIDTH[i]!, besides(torso, p) - 0.022))
    const back = Math.max(z - 0.032 * k, backOf(torso, p) + 0.022)
    const front = Math.min(back + 0.196 * k * RIB_DEPTH[i]!, frontOf(torso, p) - 0.018)
    const b = Math.max(RIB_LEAST * k, front - back) / 2
    return { a, b, cz: back + b }
  })
  /** The angle from the back at which a bow reaches the breastbone. */
  const atJoint = (i: number) => Math.PI - Math.asin(Math.min(1, xJ[i]! / bows[i]!.a))
  // The joint's depth follows from the bow itself: with a = 0.14 and a joint 0.017 from the middle
  // the angle is 3.02 and its cosine -0.993, so the cartilage ends almost at the front of the
  // ellipse.
  const zJ = xJ.map((_, i) => bows[i]!.cz - bows[i]!.b * Math.cos(atJoint(i)))

  const lines: RibCage['lines'] = { L: [], R: [] }
  for (const [side, sign] of SIDES) {
    // Ribs must come in order: those at index 7 to 9 read the finished line of index 6 on the same
    // side.
    for (let i = 0; i < 12; i++) {
      const { a, b, cz } = bows[i]!
      const { y, z } = T[i]!
      const drop = RIB_DROP[i]! * me
      const sweep = RIB_SWEEP[i]!
      // Angle 0 is at the back, a quarter turn at the side, a half turn at the front.
      const on = (angle: number, height: number) =>
        new Vector3(sign * a * Math.sin(angle), height, cz - b * Math.cos(angle))
      // Four stations on the long bows, three on the first and the last two. The exponent 1.3
      // makes a rib fall slowly at first: halfway round its sweep it has lost 0.41 of its drop.
      const stations = i === 0 || i > 9 ? [0.6, (0.6 + sweep) / 2, sweep] : [0.5, 1.15, 1.75, sweep]
      const line = [
        new Vector3(sign * (0.013 * k + 0.004), y, z + 0.002),
        ...stations.map(angle => on(angle, y - drop * (angle / sweep) ** 1.3)),
      ]
      // Points added from here on are cartilage; paint uses the count to colour from the last bony
      // point onwards. The ribs at index 10 and 11 add none and end free, with a tip 10 mm further
      // out.
      const bony = line.length
      if (i < 7) {
        line.push(on((sweep + atJoint(i)) / 2, (y - drop + yJ[i]!) / 2))
        line.push(new Vector3(sign * xJ[i]!, yJ[i]!, zJ[i]!))
      } else if (i < 10) {
        // Their cartilage leans on that of the seventh.
        const [from, to] = lines[side][6]!.slice(-2)
        line.push(on(Math.min(sweep + 0.3, Math.PI - 0.3), y - drop + 0.004))
        // For index 7, 8 and 9 the factor is 0.35, 0.23 and 0.11, so each leans on that cartilage
        // further from the breastbone than the one before, and is set lower by 8, 16 and 24 mm
        // times me.
        line.push(moved(mix(from!, to!, 0.35 - 0.12 * (i - 7)), [Y, -0.008 * (i - 6) * me], [Z, -0.003]))
      }
      for (const p of line) pullInside(torso, p, 0.01 + thick, new Vector3(0, p.y, spine.at(p.y) + 0.04 * k))
      lines[side].push(line)

      const [before, end] = line.slice(-2) as [Vector3, Vector3]
      // The head of a rib points straight out of the bow: nothing there says which way is up.
      const upright = (j: number, tangent: Vector3) =>
        j === 0
          ? new Vector3(0, sign, 0)
          : tangent.clone().cross(new Vector3(line[j]!.x, 0, line[j]!.z - cz).normalize())
      layout.add('spine', ringFrames(line, thick, 0.0032 * k, upright), {
        shape: TRI,
        hulls: torso,
        tip1: i > 9 ? moved(end, [end.clone().sub(before).normalize(), 0.01]) : null,
        paint: ring => (ring >= bony - 1 ? 'cart' : null),
      })
    }
  }

  const breastbone = [
    [ySt + 0.004 * me, 0],
    [yJ[0]!, 0],
    [yJ[1]!, 1],
    [yJ[3]!, 3],
    [yJ[5]!, 5],
    [yJ[6]!, 6],
  ].map(([y, joint]) => new Vector3(0, y, zJ[joint!]! - 0.002))
  const wide = times([0.024, 0.026, 0.015, 0.017, 0.016, 0.011], k)
  const deep = times([0.008, 0.008, 0.006, 0.006, 0.006, 0.005], k)
  layout.add('spine', ringFrames(breastbone, wide, deep, X), {
    shape: BOX,
    hulls: torso,
    tip1: moved(breastbone.at(-1)!, [Y, -0.04 * me], [Z, -0.006]),
  })
  return { thick, me, bows, ySt, zSt: zJ[0]!, lines }
}

// --------------------------------------------------------------------------------------- shoulders

export function layoutShoulders(layout: Layout, spine: Spine, cage: RibCage): void {
  const { k } = layout
  const { me, ySt, zSt, thick, bows } = cage
  const { thoracic: T } = spine
  const torso = layout.maps('torso')
  // Depth just behind the ribs at a distance x from the middle: the back of the rib's ellipse,
  // less half a rib and 9 mm times k. An x beyond the bow counts as its side, where the root would
  // otherwise be of a negative number.
  const behind = (x: number, rib: number) => {
    const { a, b, cz } = bows[rib]!
    return cz - b * Math.sqrt(Math.max(0, 1 - (x / a) ** 2)) - thick - 0.009 * k
  }
  for (const [side, sign] of SIDES) {
    const shoulder = layout.J[`shoulder_${side}`]!

    const lateral = moved(shoulder, [X, -0.02 * k * sign], [Y, 0.024 * k])
    // Moves lateral in place before the collarbone and the ridge of the shoulder blade use it;
    // both are laid out to end there.
    pullInside(
      torso,
      lateral,
      0.006 + 0.009 * k,
      new Vector3(0.55 * shoulder.x, shoulder.y - 0.01, shoulder.z),
    )
    const medial = new Vector3(sign * 0.018 * k, ySt + 0.004 * me, zSt + 0.002)
    const line = [
      [0, 0, 0],
      [0.25, 0.01, 0.003],
      [0.55, 0.006, 0.004],
      [0.8, -0.002, 0.002],
      [1, 0, 0],
    ].map(([t, forward, up]) => {
      const p = moved(mix(medial, lateral, t!), [Z, forward! * k], [Y, up! * k])
      const anchor = new Vector3(0.85 * p.x, p.y - 0.03, spine.at(p.y) + 0.07)
      return pullInside(torso, p, 0.01 + 0.009 * k, anchor)
    })
    const wide = times([0.006, 0.0062, 0.0058, 0.006, 0.0085], k)
    const deep = times([0.0055, 0.0055, 0.005, 0.0045, 0.004], k)
    layout.add('spine', ringFrames(line, wide, deep, Y), { shape: BOX, hulls: torso, margin: 0.006 })

    const upper = new Vector3(sign * 0.062 * k, T[1]!.y, behind(0.062 * k, 1))
    const lower = new Vector3(sign * 0.085 * k, T[6]!.y - 0.01 * me, behind(0.085 * k, 6))
    const socket = moved(shoulder, [X, -0.026 * k * sign], [Y, -0.004 * k], [Z, -0.024 * k])
    const middle = mix(upper, socket, 0.5)
    const axis = socket.clone().sub(upper).normalize()
    const half = (upper.distanceTo(socket) / 2) * 0.96
    const out = axis.clone().cross(middle.clone().sub(lower)).normalize()
    // The cross product changes side with the mirrored bone; turning it towards negative z makes
    // out point backwards on both.
    if (out.z > 0) out.negate()

    const second = mix(lower, middle, 0.55)
    const blade = ringFrames(
      [lower, second, middle],
      [0.004, 0.55 * half, half],
      times([0.003, 0.004, 0.005], k),
      axis,
    )
    layout.add('spine', blade, {
      shape: BOX,
      hulls: torso,
      tip0: moved(lower, [lower.clone().sub(second).normalize(), 0.006]),
      tip1: moved(middle, [Y, 0.006]),
    })
    const root = moved(mix(upper, lower, 0.22), [out, 0.004])
    const ridge = [
      root,
      moved(mix(root, lateral, 0.45), [out, 0.011 * k]),
      moved(mix(root, lateral, 0.8), [out, 0.007 * k], [Y, 0.004 * k]),
      lateral,
    ]
    layout.add('spine', ringFrames(ridge, times([0.004, 0.009, 0.007, 0.006], k), 0.0035 * k, out), {
      shape: BOX,
      hulls: torso,
    })
  }
}

// ------------------------------------------------------------------------------------------ pelvis

/** Where the thigh turns in the pelvis: the rig's hip lies further out. */
export function hipSocket({ J }: Layout, side: 'L' | 'R'): Vector3 {
  const hip = J[`hip_${side}`]!
  return new Vector3(0.74 * hip.x, hip.y, hip.z)
}

export function layoutPelvis(layout: Layout, spine: Spine): void {
  const { s, k } = layout
  const hulls = layout.maps('pelvis', 'torso', 'thigh_L', 'thigh_R')
  const wide = Math.abs(layout.J.hip_L!.x) / 0.125
  const { yL } = spine
  const zS = spine.at(yL) - 0.006 * s

  const sacrum = [
    [0, 0],
    [-0.04, -0.022],
    [-0.078, -0.03],
    [-0.105, -0.022],
  ].map(([dy, dz]) => {
    const p = new Vector3(0, yL + dy! * s, zS + dz! * s)
    return pullInside(hulls, p, 0.01 + 0.01 * s, new Vector3(0, p.y + 0.03, p.z + 0.05))
  })
  const across = times([0.046, 0.038, 0.022, 0.008], k * wide)
  layout.add('hips', ringFrames(sacrum, across, times([0.017, 0.013, 0.009, 0.005], k), X), {
    shape: R5,
    hulls,
    tip1: moved(sacrum.at(-1)!, [Y, -0.012 * s], [Z, 0.004 * s]),
  })

  for (const [side, sign] of SIDES) {
    const socket = hipSocket(layout, side)
    const aim = moved(socket, [Y, 0.024 * s], [X, 0.004 * sign])

    // Each ring spans part of the way from the crest to the socket; together they are the wing.
    const crest = [
      [0.035, yL - socket.y - 0.01 * s, zS - 0.03 * s - socket.z],
      [0.085, 0.1 * s, -0.062 * s],
      [0.125, 0.108 * s, -0.016 * s],
      [0.115, 0.064 * s, 0.05 * s],
    ].map(([x, dy, dz]) => {
      // The first row's dy starts from yL and takes socket.y off again, so that point hangs on the
      // sacrum; the heights of the other three follow the hip.
      const p = new Vector3(sign * x! * s * wide, socket.y + dy!, socket.z + dz!)
      return pullInside(hulls, p, 0.01 + 0.008 * s, new Vector3(sign * 0.03 * s, p.y, zS + 0.04 * s))
    })
    // Centre at a share of the way, half width of the same share: a ring reaches from the crest to
    // twice its share, here 40, 84, 100 and 50 % of the way to the point above the socket.
    const share = [0.2, 0.42, 0.5, 0.25]
    const inward = crest.map(p => aim.clone().sub(p))
    const wing = ringFrames(
      crest.map((p, j) => moved(p, [inward[j]!, share[j]!])),
      inward.map((f, j) => f.length() * share[j]!),
      times([0.008, 0.006, 0.006, 0.007], k),
      j => inward[j]!,
    )
    layout.add('hips', wing, { shape: BOX, hulls })

    const cup = [moved(socket, [X, -0.017 * s * sign]), moved(socket, [X, 0.005 * s * sign])]
    const girth = times([0.021, 0.028], k)
    layout.add('hips', ringFrames(cup, girth, girth, Z), { shape: R6, hulls })

    // Leaves the front of the socket, passes close to the middle line, sinks under the joint and
    // comes back up behind it; with the cup between its ends it encloses an opening.
    const ring = [
      moved(socket, [Z, 0.022 * s], [Y, -0.004 * s], [X, -0.012 * s * sign]),
      new Vector3(sign * 0.009 * s, socket.y - 0.03 * s, socket.z + 0.052 * s),
      new Vector3(sign * 0.035 * s * wide, socket.y - 0.07 * s, socket.z + 0.012 * s),
      new Vector3(sign * 0.06 * s * wide, socket.y - 0.075 * s, socket.z - 0.028 * s),
      moved(socket, [Z, -0.024 * s], [Y, -0.01 * s], [X, -0.01 * s * sign]),
    ]
    for (const p of ring) pullInside(hulls, p, 0.01 + 0.008 * s, new Vector3(0.5 * p.x, socket.y, socket.z))
    const tall = times([0.008, 0.007, 0.005, 0.009, 0.01], k)
    const deep = times([0.006, 0.009, 0.005, 0.008, 0.01], k)
    layout.add('hips', ringFrames(ring, tall, deep, X), { shape: BOX, hulls })
  }
}
