// What the stoker left before the boiler: raked-out ash, a heap of coal, his shovel and his fire iron.

import { BoxGeometry, IcosahedronGeometry, OctahedronGeometry, TorusGeometry } from 'three'
import { UP } from '../../shared/space'
import { fbm } from '../../world/textures/tex'
import { displaceVertices } from '../final'
import { block, drum, RIGHT, SIDES } from '../meubles/solides'
import { fadedStain, moundGeometry } from './flaques'
import type { CellarBuilder } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'

/**
 * `rx` and `rz` are the radii of the outline, `height` the middle's; a greater `slope` makes the
 * sides fall away sooner.
 */
const ASH = { x: -1.78, z: 0, rx: 0.32, rz: 0.42, height: 0.09, slope: 1.2 }
const COAL = { x: -2.2, z: -0.95, rx: 0.62, rz: 0.52, height: 0.4, slope: 0.9 }

type Heap = typeof ASH

export function ashHeap(b: CellarBuilder): void {
  const { R } = b
  const outline = { n: 20, rings: 5, fr: (angle: number) => 1 + 0.12 * Math.sin(3 * angle) }
  const mound = moundGeometry(ASH.x, ASH.z, ASH.rx, ASH.rz, (x, z) => heightOf(ASH, x, z) + 0.003, outline)
  b.add(mound, M.ash(), { y1: 0.3, dark: 0.7 })
  for (let k = 0; k < 10; k++) {
    // The cinders are strewn over a rectangle, so some fall outside the oval; there `heightOf`
    // gives 0 and they lie on the floor. z is taken about 0, which is also `ASH.z`.
    const [x, z, size] = [ASH.x + 0.6 * (R() - 0.5), 0.8 * (R() - 0.5), 0.012 + 0.02 * R()]
    b.add(new IcosahedronGeometry(size).translate(x, heightOf(ASH, x, z) + size / 2, z), M.ash(), { y1: 0.3 })
  }
}

export function stokersCorner(b: CellarBuilder): void {
  coalHeap(b)
  shovel(b)
  b.beam([-1.62, 0, 0.55], [-1.51, 1.25, 0.6], 0.012, M.iron())
  // Starts where the straight part ends, as the bent tip of the same iron.
  b.beam([-1.51, 1.25, 0.6], [-1.47, 1.32, 0.66], 0.012, M.iron())
  b.add(fadedStain(-2, -0.6, 0.95, 0.85, 4331, [0.25, 0.24, 0.23], 0.75, { lobes: 0.4 }), M.stain())
  b.add(fadedStain(-1.75, 0, 0.4, 0.55, 4332, [0.35, 0.33, 0.32]), M.stain())
}

/** 0 at its middle, 1 on its outline; squared. */
function spread(heap: Heap, x: number, z: number): number {
  // Left squared because `heightOf` needs it so: on the coal, 0.31 m from the middle along x gives
  // (0.31 / 0.62)² = 0.25.
  return ((x - heap.x) / heap.rx) ** 2 + ((z - heap.z) / heap.rz) ** 2
}

function heightOf(heap: Heap, x: number, z: number): number {
  // With that 0.25 the coal is 0.4 × 0.75^0.9 ≈ 0.31 m high. The clamp gives 0 outside the
  // outline, where a negative base under a fractional power would be NaN.
  return heap.height * Math.max(0, 1 - spread(heap, x, z)) ** heap.slope
}

function coalHeap(b: CellarBuilder): void {
  const { R } = b
  const noise = fbm(4310, 4, 3)
  // Adding 5 keeps the numbers positive at the heap's negative coordinates, since `%` keeps the
  // sign of its left side.
  const heightAt = (x: number, z: number) =>
    heightOf(COAL, x, z) * (0.9 + 0.2 * noise((0.7 * x + 5) % 1, (0.7 * z + 5) % 1))
  const fr = (angle: number) => 1 + 0.12 * Math.sin(3 * angle + 1) + 0.07 * Math.sin(7 * angle)
  b.add(moundGeometry(COAL.x, COAL.z, COAL.rx, COAL.rz, heightAt, { fr, s: 3, edge: 0.0065 }), M.coalHeap(), {
    y1: 0.5,
    dark: 0.45,
  })
  // Counts only lumps that were laid; a rejected place is drawn again, so there are 360 in the
  // end.
  for (let lumps = 0; lumps < 360; ) {
    const [x, z] = [COAL.x + (2 * R() - 1) * COAL.rx * 1.15, COAL.z + (2 * R() - 1) * COAL.rz * 1.15]
    // Up to 1.2 is allowed, so lumps stray about 10% beyond the outline and break its edge.
    if (spread(COAL, x, z) > 1.2) continue
    // The product of two draws favours small lumps, between 0.016 and 0.061.
    const size = 0.016 + 0.045 * R() * R()
    const lump = size > 0.04 ? new IcosahedronGeometry(size) : new OctahedronGeometry(size)
    lump
      .scale(1, 0.65 + 0.3 * R(), 0.8 + 0.3 * R())
      .rotateX(3 * R())
      .rotateY(3 * R())
    // Sunk 2 cm into the mound, but never lower than half its size above the floor. A lump of 0.04
    // on bare floor would come to −0.006 and is put at 0.02 instead.
    b.add(lump.translate(x, Math.max(0.5 * size, heightAt(x, z) + 0.35 * size - 0.02), z), M.coal(), {
      y1: 0.5,
      dark: 0.5,
    })
    lumps++
  }
}

/**
 * The parts are made upright round the foot of the blade, then tilted, turned and moved as one.
 * The foot ends at 0.08 m, deep in coal that is about 0.35 m high there.
 */
function shovel(b: CellarBuilder): void {
  // Six segments across, so that the bend below has vertices to move.
  const blade = new BoxGeometry(0.27, 0.32, 0.004, 6, 1, 1).translate(0, 0.16, 0)
  const steel = [
    displaceVertices(blade, p => (p.z += 0.03 * (p.x / 0.135) ** 2)),
    ...SIDES.map(s => block(0.004, 0.3, 0.045, [0.135 * s, 0.16, 0.022])),
    drum(0.03, 0.12, 8, [0, 0.37, 0.01], UP, 0.02),
  ]
  const wood = [
    drum(0.018, 0.62, 6, [0, 0.73, 0.01]),
    new TorusGeometry(0.06, 0.012, 5, 10, Math.PI).rotateZ(Math.PI).translate(0, 1.1, 0.01),
    drum(0.014, 0.12, 6, [0, 1.1, 0.01], RIGHT),
  ]
  // The transforms change each geometry in place and return it, so `includes` still finds it by
  // identity.
  for (const geo of [...steel, ...wood])
    b.add(
      geo.rotateX(-0.55).rotateY(-0.9).translate(-2.02, 0.08, -1.07),
      steel.includes(geo) ? M.steel() : M.handle(),
      { y1: 1.2 },
    )
}
