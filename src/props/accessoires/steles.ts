// The three headstones of the old graves: an arch, a cross, and one that is broken. They are read from −z.

import { type BufferGeometry, CircleGeometry, ExtrudeGeometry, Shape, Vector2 } from 'three'
import { clamp, lerp, TAU } from '../../shared/maths'
import { type Generator, uniform } from '../../shared/random'
import { boxAt } from '../../shared/shapes'
import { fbm } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import type { Part } from '../types'
import { geodesicSphere } from '../vegetation/formes'
import {
  type Assembly,
  around,
  curveTube,
  facingQuad,
  QUARTER,
  revolveProfile,
  SIDES,
  stoneLump,
  tintPart,
} from './formes'
import { type EngravedLine, engraveStar, engraveText, engraving } from './gravure'
import { accColor, accMoss } from './matieres'
import { graveGranite, kerbStone } from './tertre'

const EPITAPHS = {
  arched: [
    ['IN MEMORY OF', 0.045, 0.38],
    ['EZRA', 0.075, 0.47],
    ['HOLLOWAY', 0.075, 0.56],
    ['1821 - 1879', 0.05, 0.66],
    ['HE SLEEPS', 0.04, 0.78],
    ['BENEATH THE STAR', 0.04, 0.84],
  ],
  cross: [
    ['MARY ANN COLE', 0.2, 0.24],
    ['1844 - 1886', 0.16, 0.51],
    ['GATHERED UNTO THE STAR', 0.13, 0.79],
  ],
  broken: [
    ['OBADIAH WREN', 0.085, 0.55],
    ['1809 - 1868', 0.07, 0.68],
    ['THE STAR KEEPS HIM', 0.055, 0.81],
  ],
} satisfies Record<string, EngravedLine[]>

/** Half the width of a stele, and its thickness. */
const HALF = 0.3
/**
 * `slab` centres this on z, so an unbevelled front face is at −0.06 and whatever is engraved on it
 * must lie a little beyond, towards −z.
 */
const THICK = 0.12
// biome-ignore format: (radius, height)
const VASE = [[0, 0], [0.055, 0], [0.055, 0.02], [0.035, 0.035], [0.04, 0.09], [0.06, 0.15], [0.065, 0.165], [0.055, 0.17], [0, 0.17]] as const
const PLAIN: Triple = [1, 1, 1]

/** An outline given its thickness, centred on z. */
function slab(outline: Shape, depth: number, bevel = 0, curveSegments = 10): BufferGeometry {
  // The bevel adds to the depth at both ends and to the outline all round. A depth of 0.12 with a
  // bevel of 0.012 thus has its front face at −0.072, not −0.06.
  const edge = { bevelEnabled: bevel > 0, bevelSize: bevel, bevelThickness: bevel, bevelSegments: 2 }
  return new ExtrudeGeometry(outline, { depth, curveSegments, ...edge }).translate(0, 0, -depth / 2)
}

/** Granite with lichen on it, streaks down it and a damp foot. */
function weatherStone(grave: Assembly, stone: BufferGeometry, seed: number): Part {
  // Hand the stone over already tilted and set in place: the damp is measured from its y, and both
  // noises are read at its final position. Neighbouring seeds give the lichen and the runs
  // separate patterns.
  const [lichen, runs] = [fbm(seed, 4, 3), fbm(seed + 1, 2, 2)]
  return tintPart(grave.add(stone, graveGranite()), ({ x, y, z }, n) => {
    const growth = lichen(2.2 * x + 0.5, 2.2 * y + z)
    const [r, g, b] = growth > 0.64 ? [1.05, 1.02, 0.72] : growth < 0.3 ? [0.92, 0.95, 0.9] : PLAIN
    const damp = Math.max(0, 1 - y / 0.35)
    // The noise is read much faster across x than up y, which draws it out into vertical runs. The
    // last factor fades them where the surface faces up or down.
    const streak = 1.5 * Math.max(0, runs(4 * x + 3, 0.6 * y) - 0.6) * Math.max(0, 1 - Math.abs(n.y))
    // On plain stone at y = 0, without a streak, light is 0.7 and the result is about [0.64, 0.7,
    // 0.53]: darker and greener. The damp is gone at 0.35.
    const light = 1 - 0.3 * damp - 0.35 * streak
    return [r * light * (1 - 0.08 * damp), g * light, b * light * (1 - 0.25 * damp)]
  })
}

export function archedHeadstone(grave: Assembly, random: Generator): void {
  // A kerb stone is made along z, so a quarter turn lays it across the grave as the plinth.
  weatherStone(grave, kerbStone(random, 0.32, 0.15, 0.82, 0.02).rotateY(QUARTER), 1781)
  const [roll, pitch] = [uniform(random, -0.025, 0.025), uniform(random, -0.03, 0.03)]
  // Tilting before lifting makes the stele pivot on its foot, at the plinth's top of 0.15. The
  // slab, the moulding and the inscription must share this one tilt, or the letters would sink
  // into the stone or float off it.
  const tilted = (piece: BufferGeometry) => piece.rotateZ(roll).rotateX(pitch).translate(0, 0.15, 0)

  const outline = new Shape()
    .moveTo(-HALF, 0)
    .lineTo(HALF, 0)
    .lineTo(HALF, 0.62)
    .absarc(0, 0.62, HALF, 0, Math.PI)
  weatherStone(grave, tilted(slab(outline, THICK, 0.012)), 1783)
  // The moulding follows the arch 0.035 inside its edge. Its centre line lies on the bevelled
  // front face, so half of the tube stands out.
  const arch = Array.from({ length: 15 }, (_, k): Triple => {
    const angle = (k / 14) * Math.PI
    return [0.265 * Math.cos(angle), 0.62 + 0.265 * Math.sin(angle), -0.072]
  })
  weatherStone(
    grave,
    tilted(curveTube([[0.265, 0.1, -0.072], ...arch, [-0.265, 0.1, -0.072]], 0.009, 5, 40)),
    1785,
  )

  // The canvas is 2 by 3, like the quad of 0.5 by 0.75 that carries it, so the letters aren't
  // stretched. The other two inscriptions keep to the same rule.
  const inscription = engraving('stèle-cintrée', 256, 384, chisel => {
    engraveStar(chisel, 128, 65.28, 43.52)
    engraveText(chisel, EPITAPHS.arched)
    chisel.stroke((dx, dy) => chisel.ctx.fillRect(76.8 + dx, 274.56 + dy, 102.4, 3))
  })
  // Two millimetres in front of the face, so that the two surfaces don't flicker through each
  // other.
  grave.raw(tilted(facingQuad(0.5, 0.75).translate(0, 0.485, -0.074)), inscription)
  deadFlowers(grave, random, 0.22, -0.2)
}

export function crossHeadstone(grave: Assembly, random: Generator): void {
  weatherStone(grave, kerbStone(random, 0.44, 0.12, 0.58, 0.02).rotateY(QUARTER), 1791)
  // The upper step stands on the lower one and ends at 0.12 + 0.24 = 0.36, the height to which
  // `tilted` lifts the cross.
  weatherStone(grave, kerbStone(random, 0.3, 0.24, 0.42, 0.018).rotateY(QUARTER).translate(0, 0.12, 0), 1792)
  const plaque = engraving('socle-croix', 320, 144, chisel => engraveText(chisel, EPITAPHS.cross))
  grave.raw(facingQuad(0.4, 0.18).translate(0, 0.245, -0.152), plaque)

  const roll = uniform(random, -0.025, 0.025)
  const tilted = (piece: BufferGeometry) => piece.rotateZ(roll).translate(0, 0.36, 0)
  const bar = (half: number, y0: number, y1: number) =>
    new Shape().moveTo(-half, y0).lineTo(half, y0).lineTo(half, y1).lineTo(-half, y1)
  const round = (x: number, y: number, radius: number) => new Shape().absarc(x, y, radius, 0, TAU)
  const trefoils = [
    [0, 1],
    [-1, 0],
    [1, 0],
  ].flatMap(([dx, dy]) => {
    // Each of the three arm ends is 0.3 from the crossing at (0, 0.66). Swapping dx and dy gives
    // the direction across the arm, for the two side lobes. For the top arm the main lobe is at
    // (0, 0.96) and the others at (±0.062, 0.905).
    const [x, y] = [0.3 * dx, 0.66 + 0.3 * dy]
    return [
      round(x, y, 0.068),
      ...SIDES.map(side =>
        round(x - 0.055 * dx + side * 0.062 * dy, y - 0.055 * dy + side * 0.062 * dx, 0.052),
      ),
    ]
  })
  // each a hair thinner than the one before: their faces overlap
  const pieces = [bar(0.065, 0, 0.91), bar(0.25, 0.595, 0.725), ...trefoils].map((shape, i) =>
    slab(shape, 0.11 - 0.001 * i, 0.01, 7),
  )
  // The boss is thicker than the arms, so it stands out from them. Its front is at −0.07 − 0.008 =
  // −0.078, and the medallion lies a millimetre beyond.
  pieces.push(slab(round(0, 0.66, 0.11), 0.14, 0.008, 7))
  for (const [i, piece] of pieces.entries()) weatherStone(grave, tilted(piece), 1793 + i)

  const medallion = engraving('médaillon-croix', 128, 128, chisel => engraveStar(chisel, 64, 64, 51.2))
  // A circle faces +z when made; half a turn makes it face the reader at −z.
  grave.raw(tilted(new CircleGeometry(0.1, 16).rotateY(Math.PI).translate(0, 0.66, -0.079)), medallion)
  deadFlowers(grave, random, -0.24, -0.22)
}

/** The break on the front face from left to right, and how much higher it runs on the back at each x. */
function breakLine(random: Generator): { front: Vector2[]; deeper(x: number): number } {
  const offsets: number[] = []
  let walk = 0
  const front = Array.from({ length: 17 }, (_, j) => {
    const t = j / 16
    // A random walk with steps of up to 0.025, held within 0.05 of the sloping line so that the
    // break can't wander off.
    walk = clamp(walk + (random() - 0.5) * 0.05, -0.05, 0.05)
    const notch = 0.07 * Math.max(0, 1 - Math.abs(t - 0.2) / 0.1)
    // The line falls from 0.55 to 0.35, with a notch of up to 0.07 around a fifth of the way
    // along. Walk and jitter included, it stays between about 0.29 and 0.61; the height tests in
    // `brokenHeadstone` depend on that.
    const point = new Vector2(lerp(-HALF, HALF, t), 0.55 - 0.2 * t + walk + (random() - 0.5) * 0.014 - notch)
    // One offset for each point, in the same order, since `deeper` finds them by index. They go
    // from about 0.035 on the left to −0.035 on the right.
    offsets.push(0.035 - 0.07 * t + (random() - 0.5) * 0.02)
    return point
  })
  // every vertex that asks stands on one of the points
  return { front, deeper: x => offsets[Math.round(((x + HALF) / (2 * HALF)) * 16)] }
}

export function brokenHeadstone(grave: Assembly, random: Generator): void {
  // Both halves are cut from this one line, so their broken edges match.
  const { front, deeper } = breakLine(random)
  const lichen = fbm(1721, 5, 3)
  // Only the back face moves, and there only the vertices on the break, which makes the broken
  // surface slant through the stone. There is no bevel, so these vertices keep the x of the
  // break's points, as `deeper` needs.
  const sloped = (outline: Shape, onBreak: (y: number) => boolean) =>
    displaceVertices(slab(outline, THICK, 0, 6), v => {
      if (v.z > 0 && onBreak(v.y)) v.y += deeper(v.x)
    })

  const leaning = (piece: BufferGeometry) => piece.rotateZ(0.06).rotateX(-0.1).translate(0, 0.1, 0)
  const stump = leaning(
    sloped(new Shape([new Vector2(-HALF, 0), new Vector2(HALF, 0), ...front.toReversed()]), y => y > 0.2),
  )
  tintPart(grave.add(stump, graveGranite(), { tint: [0.9, 0.95, 0.88], y1: 1 }), ({ x, y }, n) => {
    // Surfaces that look upwards above 0.3 are the break: paler, like freshly exposed stone.
    if (n.y > 0.35 && y > 0.3) return [1.45, 1.38, 1.25]
    return lichen(2 * x + 0.5, 2 * y) > 0.62 ? [0.92, 1.05, 0.65] : PLAIN
  })
  const inscription = engraving('stèle-brisée', 256, 256, chisel => engraveText(chisel, EPITAPHS.broken))
  grave.raw(leaning(facingQuad(0.46, 0.46).translate(0, 0.27, -0.062)), inscription)
  grave.add(boxAt(0.74, 0.14, 0.3, 0, 0.05, 0.01), graveGranite())

  // The same points, now run from left to right and closed over the arch. Below 0.66 there is
  // nothing but the break, as the straight sides end at 0.78.
  const top = sloped(new Shape(front).lineTo(HALF, 0.78).absarc(0, 0.78, HALF, 0, Math.PI), y => y < 0.66)
  // The piece is first brought near the origin, so that the turns don't fling it away. The quarter
  // turn sends its front face downwards and its arch towards −z: it lies on its face in the grass.
  top.translate(0, -0.42, 0).rotateX(-QUARTER).rotateY(0.1).translate(-0.04, 0.11, -0.92)
  // Raises the left part in proportion to its distance from the middle, about 2 cm at the far
  // edge, so that the piece doesn't lie flat.
  displaceVertices(top, v => v.setY(v.y + 0.06 * Math.max(0, -v.x)))
  tintPart(
    grave.add(top, graveGranite(), { tint: [0.88, 0.95, 0.85], dark: 0.7, y1: 0.6 }),
    ({ x, z }, n) => {
      // Now that the slab is lying down, the surfaces with a level normal are its edges.
      if (Math.abs(n.y) < 0.3) return [1.25, 1.2, 1.1]
      return lichen(2 * x + 3, 2 * z) > 0.6 ? [0.94, 1.06, 0.7] : PLAIN
    },
  )
  chipsAndMoss(grave, random)
}

function chipsAndMoss(grave: Assembly, random: Generator): void {
  for (let i = 0; i < 9; i++) {
    const size = uniform(random, 0.025, 0.065)
    const chip = stoneLump(random, size, { flat: uniform(random, 0.35, 0.6), cuts: 6, lumpy: 0.3 })
    // A fan of 1.1 radians either side of −QUARTER, narrowed in x below.
    const [x, y, z] = around(
      uniform(random, -1.1, 1.1) - QUARTER,
      uniform(random, 0.2, 0.65),
      0.05 + 0.2 * size,
    )
    // The upper side keeps a weathered tone and the other sides are pale.
    tintPart(grave.add(chip.translate(0.7 * x, y, z - 0.05), graveGranite()), (_, n) =>
      n.y > 0.5 ? [0.95, 1, 0.92] : [1.35, 1.3, 1.2],
    )
  }
  for (let i = 0; i < 6; i++) {
    const patch = geodesicSphere(uniform(random, 0.03, 0.06), 0).scale(1.6, 0.4, 1.2)
    const [x, y, z] = around(TAU * random(), uniform(random, 0.35, 0.65), 0.012)
    grave.add(patch.translate(x, y, z - 0.2), accMoss())
  }
}

function deadFlowers(grave: Assembly, random: Generator, x: number, z: number): void {
  // The vase ends at 0.03 + 0.17 = 0.2, and the stems start at 0.18, inside it.
  weatherStone(grave, revolveProfile(VASE, 10).translate(x, 0.03, z), 1787)
  for (let i = 0; i < 6; i++) {
    const [angle, lean, height] = [TAU * random(), uniform(random, 0.15, 0.5), uniform(random, 0.12, 0.22)]
    // A point at a given share of the stem's sideways reach, which is lean times height. The
    // middle point has 0.6 of the height but 0.4 of the reach, so the stem rises first and bends
    // over later.
    const out = (part: number, y: number): Triple => [
      x + part * lean * height * Math.cos(angle),
      y,
      z + part * lean * height * Math.sin(angle),
    ]
    const drooping = () => out(1, 0.2 + height - 0.03 * random())
    const stem = curveTube([out(0, 0.18), out(0.4, 0.2 + 0.6 * height), drooping()], 0.003, 3, 6)
    grave.add(stem, accColor('tige-sèche', '#5a4a2a', { roughness: 1 }))
    grave.add(
      geodesicSphere(uniform(random, 0.012, 0.02), 0).translate(...drooping()),
      accColor('fleur-fanée', '#4a2a1c', { roughness: 1 }),
    )
  }
}
