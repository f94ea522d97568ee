// Three old sheets fanned under a half-open letter: any document that has no model of its own.

import type { Vector3 } from 'three'
import { DEGREES } from '../../../shared/maths'
import {
  assembleItem,
  bentSheet,
  ItemAtlas,
  paintOldPaper,
  partMatrix,
  rgba,
  transformParts,
  valueNoise,
} from '../kit'
import type { InventoryItemModel, Noise } from '../types'

const REGIONS = {
  f1: [0, 0, 96, 128],
  f2: [96, 0, 96, 128],
  lettre: [0, 128, 128, 96],
  verso: [192, 0, 64, 64],
  lettreDos: [128, 128, 96, 64],
} as const

/** From the lowest: its picture, its turn in degrees, and its place. */
const SHEETS = [
  { region: 'f2', turn: -9, x: -0.012, y: 0.004 },
  { region: 'f1', turn: 4, x: 0.006, y: -0.006 },
  { region: 'f1', turn: -2, x: 0, y: 0.002 },
]
/** The letter's two folds lie this far from its middle. */
const FOLD = 0.023

export function buildGenericDocument(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 167)
  // The position in SHEETS sets the height, 0.0004, 0.0013 and 0.0022, so reordering the list
  // restacks the pile. Each sheet is bent first, in its own axes, and then turned, so the dog-ear
  // turns with it.
  const sheets = SHEETS.flatMap(({ region, turn, x, y }, k) => {
    const sheet = bentSheet([-0.105, 0.105, -0.137, 0.137], [6, 8], { R: region, L: 'verso' }, dogEar)
    return transformParts(sheet, partMatrix(turn * DEGREES, x, y, 0.0004 + 0.0009 * k))
  })
  // Nine divisions over a height of 0.138 put a row of points exactly on both folds, at 0.023
  // either side of the middle. A count not divisible by three would blunt the folds.
  const letter = bentSheet(
    [-0.105, 0.105, -0.069, 0.069],
    [8, 9],
    { R: 'lettre', L: 'lettreDos' },
    foldInThree,
  )
  const parts = [...sheets, ...transformParts(letter, partMatrix(14 * DEGREES, 0.01, -0.01, 0.0045))]
  paintPapers(atlas, valueNoise(167, 6))
  return assembleItem('Document', [[parts, atlas]], { vue: [-32, 0, 0] })
}

function dogEar(p: Vector3): void {
  // Lifts the lower right corner, by the full 0.012 at x = 0.105, y = -0.137. Clamping at zero
  // keeps the rest flat; without it the square would raise the left side as well.
  p.z += 0.012 * Math.max(0, (p.x - 0.06) / 0.045) ** 2 * Math.max(0, (-p.y - 0.09) / 0.047)
}

function foldInThree(p: Vector3): void {
  // Swings each outer third up about its fold without stretching it: the distance past the fold is
  // split into cosine along the sheet and sine upwards. The top edge, 0.046 beyond, comes to y =
  // 0.066 and z = 0.016; the bottom, at 35 degrees, reaches z = 0.026.
  const beyond = Math.abs(p.y) - FOLD
  if (beyond <= 0) return
  const angle = (p.y > 0 ? 20 : 35) * DEGREES
  p.y = Math.sign(p.y) * (FOLD + beyond * Math.cos(angle))
  p.z += beyond * Math.sin(angle)
}

function paintPapers(atlas: ItemAtlas, noise: Noise): void {
  paintOldPaper(atlas, 'f1', '#e0d2a8', '#b49c6c', noise, 0.05, 8)
  atlas.lignes('f1', { v0: 0.12, v1: 0.88, pas: 0.045, couleur: '#3a2e20', alpha: 0.8 })
  paintOldPaper(atlas, 'f2', '#d6c69a', '#a88e60', noise, 0.05, 8)
  atlas.lignes('f2', { v1: 0.6, pas: 0.05, couleur: '#2a2a3a', alpha: 0.7, main: false })
  paintOldPaper(atlas, 'lettre', '#ece2c4', '#c0ac80', noise, 0.03)
  atlas.lignes('lettre', { u0: 0.08, u1: 0.92, pas: 0.07, couleur: '#2a2018' })
  // The creases fall on the folds of the shape: FOLD is a sixth of the letter's height from its
  // middle, which gives 1/3 and 2/3.
  for (const v of [1 / 3, 2 / 3]) atlas.filet('lettre', rgba([120, 96, 60], 0.4), 0, 1, v)
  paintOldPaper(atlas, 'verso', '#d0c098', '#a08860', noise)
  paintOldPaper(atlas, 'lettreDos', '#e0d4b4', '#b8a478', noise)
}
