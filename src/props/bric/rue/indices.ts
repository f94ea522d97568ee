// What the missing left on their way: a boy's bicycle, laid down with its lock on; red wool torn off by barbed wire;
// a dog's lead, tied to a post, its collar still buckled.

import { DoubleSide, type Group, TorusGeometry } from 'three'
import type { Profile } from '../../../shared/shapes'
import type { Triple } from '../../../world/types'
import {
  bricColorMaterial,
  bricParts,
  type Collector,
  finishBricModel,
  flatShape,
  jitter,
  BRIC_MATERIALS as M,
  ON_GROUND,
  placeMatrix,
  QUARTER,
  SIDES,
  type SubAssembly,
  subAssembly,
} from '../kit'

const ROUE = { r: 0.32, empattement: 0.52 }
// biome-ignore format: points
const CADRE = {
  arriere: [0, ROUE.r, ROUE.empattement], pedalier: [0, 0.29, 0.08], selle: [0, 0.78, 0.22],
  direction: [0, 0.74, -0.34], avant: [0, ROUE.r, -ROUE.empattement], potence: [0, 0.96, -0.3],
} as const

/** From the post that it is tied to, down to the collar. */
// biome-ignore format: a path
const LAISSE = [[0.04, 1.05, 0], [0.1, 0.74, 0.03], [0.24, 0.42, 0.06], [0.46, 0.16, 0.04], [0.72, 0.04, -0.04], [0.94, 0.06, 0.02], [1.04, 0.16, 0]]
const COLLIER = { r: 0.13, at: [1.12, 0.11, 0], leve: 0.65 } as const
/** Height of the middle wire, and the barbs that hold something. */
const FIL = 1.235
const ACCROCS = [-0.42, -0.2, 0.02, 0.13, 0.36]
const TOUFFE = [0.003, 0.017, 0.01, 0.021, 0.004]
// biome-ignore format: its outline, hanging from the wire
const LAMBEAU: Profile = [[-0.03, 0.01], [0.03, 0.015], [0.12, 0], [0.115, -0.07], [0.135, -0.12], [0.1, -0.16], [0.105, -0.23], [0.075, -0.19], [0.05, -0.29], [0.035, -0.2], [0, -0.24], [0.005, -0.15], [-0.035, -0.17], [-0.02, -0.08]]
const INDICES = [bicycle, redWool, dogsLead]

export function buildClue(variant: number): Group {
  return INDICES[variant](bricParts(5700 + variant))
}

function bicycle(parts: Collector): Group {
  const velo = subAssembly(parts)
  addBicycle(velo)
  // on its rims and one end of the handlebar
  velo.put(placeMatrix(0, 0, QUARTER - 0.28, 0.5), ON_GROUND)
  return finishBricModel(parts, 'vélo couché', { r: 0.35 })
}

/** A sleeve caught on the middle wire: a torn rag of knitting, tufts on the barbs, and pulled threads. */
function redWool(parts: Collector): Group {
  const { R } = parts
  const laine = bricColorMaterial('laine-rouge', '#c02a20', { side: DoubleSide, emissive: '#5a0c08' })
  const rag = flatShape(LAMBEAU).rotateX(0.12).translate(0.02, FIL, 0.012)
  parts.add(rag, laine, { two: true })
  for (const x of ACCROCS) {
    const turn = () => jitter(R, 0.03)
    const tuft = TOUFFE.map((_, k): Triple => [x + 0.025 * (k - 2), FIL + turn() / 2, 0])
    parts.tube(tuft, TOUFFE, 5, laine)
    for (let k = 0; k < 4; k++) {
      const [long, lean] = [0.07 + 0.2 * R() ** 2, jitter(R, 0.1)]
      const thread = [0, 0.35, 0.7, 1].map(
        (t): Triple => [x + jitter(R, 0.02) + lean * t, FIL - long * t, turn()],
      )
      parts.tube(thread, [0.011, 0.008, 0.007, 0.003], 3, laine)
    }
  }
  return finishBricModel(parts, 'laine aux barbelés', { r: 0 })
}

/** Tied round a post, of which it has none of its own. */
function dogsLead(parts: Collector): Group {
  const cuir = bricColorMaterial('laisse', '#d0402a', { emissive: '#48100a' })
  const { r, at, leve } = COLLIER
  parts.tube(LAISSE, 0.022, 5, cuir)
  for (const y of [1.03, 1.08])
    parts.add(new TorusGeometry(0.045, 0.02, 5, 10).rotateX(QUARTER).translate(0, y, 0), cuir)
  parts.add(new TorusGeometry(r, 0.026, 5, 14).rotateX(QUARTER - leve).translate(...at), cuir)
  parts.box(
    0.07,
    0.07,
    0.07,
    at[0],
    at[1] + r * Math.sin(leve),
    r * Math.cos(leve),
    bricColorMaterial('boucle', '#d8b04a'),
  )
  return finishBricModel(parts, 'laisse', { r: 0 })
}

function addBicycle(velo: SubAssembly): void {
  const { arriere, pedalier, selle, direction, avant, potence } = CADRE
  const email = bricColorMaterial('velo-email', '#f0e8cc', { emissive: '#3a382c' })
  const pneu = bricColorMaterial('velo-pneu', '#8c877a')
  const noir = bricColorMaterial('velo-noir', '#3a3a3e')
  for (const [, y, z] of [arriere, avant]) {
    velo.add(new TorusGeometry(ROUE.r, 0.042, 5, 20).rotateY(QUARTER).translate(0, y, z), pneu)
    for (let k = 0; k < 6; k++)
      velo.cyl(0.007, 0.007, 2 * ROUE.r, 3, 0, y, z, M.iron(), { rx: (k * Math.PI) / 6 })
  }
  for (const [a, b] of [
    [arriere, pedalier],
    [arriere, selle],
    [pedalier, selle],
    [pedalier, direction],
    [selle, direction],
    [avant, potence],
  ])
    velo.beam(a, b, 0.034, email)
  velo.beam([-0.28, 0.98, -0.26], [0.28, 0.98, -0.26], 0.026, email)
  velo.box(0.13, 0.05, 0.26, 0, 0.86, 0.24, noir)
  velo.beam(selle, [0, 0.86, 0.24], 0.014, M.iron())
  for (const s of SIDES) {
    velo.beam([0.05 * s, 0.29, 0.08], [0.06 * s, 0.29 + 0.15 * s, 0.08], 0.01, M.iron())
    velo.box(0.09, 0.02, 0.08, 0.11 * s, 0.29 + 0.15 * s, 0.08, noir)
  }
  velo.box(
    0.05,
    0.06,
    0.03,
    0,
    0.7,
    0.33,
    bricColorMaterial('catadioptre', '#d82018', { emissive: '#581008' }),
  )
  velo.add(new TorusGeometry(0.1, 0.014, 4, 12).translate(0, 0.5, 0.44), noir)
}
