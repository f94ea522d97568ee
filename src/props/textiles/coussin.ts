// The cushion on which the doe and the key with the moon lie ready under the library's lamp. Both are stitched on it in
// gold, so their places still show when they are taken.

import type { Group } from 'three'
import { UP } from '../../shared/space'
import { finishFurniture, furnitureBuilder, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { disc, hoop, SIDES } from '../meubles/solides'
import { seatCushion } from './formes'

const SIZE = { w: 0.5, h: 0.1, d: 0.34 }
/** Just clear of the velvet's dome. */
const STITCHED = SIZE.h + 0.022

export function buildLaidCushion(): Group {
  const { w, h, d } = SIZE
  const b = furnitureBuilder(9150, 0.12)
  const gold = { dark: 0.95 }
  b.add(seatCushion(w, h, d, { r: 0.04, bulge: 0.018 }).translate(0, h / 2, 0), M.velvet('#8a1410'), {
    dark: 0.8,
  })
  b.add(disc(0.085, 16, [-0.12, STITCHED, 0], UP), M.gold(), gold)
  b.add(hoop(0.088, 0.009, 4, 16, [-0.12, STITCHED, 0], UP), M.brass(), gold)
  b.add(hoop(0.045, 0.013, 4, 12, [0.1, STITCHED, 0.06], UP), M.gold(), gold)
  b.box(0.024, 0.014, 0.17, 0.1, STITCHED - 0.007, -0.05, M.gold(), gold)
  for (const z of [-0.12, -0.07]) b.box(0.06, 0.014, 0.022, 0.13, STITCHED - 0.007, z, M.gold(), gold)
  for (const sx of SIDES)
    for (const sz of SIDES)
      b.beam([sx * 0.22, 0.05, sz * 0.14], [sx * 0.27, 0.02, sz * 0.18], 0.016, M.gold(), gold)
  return finishFurniture(b, 'coussin', { stack: true, flat: true })
}
