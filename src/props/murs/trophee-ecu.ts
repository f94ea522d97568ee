// The four heads of the trophy room, each on a walnut shield with a brass label.

import { BoxGeometry, ExtrudeGeometry, type Group, MeshStandardMaterial, Shape } from 'three'
import { finalMaterial } from '../final'
import { canvasTexture } from '../manoir-tex'
import { type FurnitureBuilder, finishFurniture, furnitureBuilder } from '../meubles/kit'
import { addTrophyHead } from './trophee'
import { TROPHY_MATERIALS } from './trophee-matieres'

export const TROPHY_HEADS = [
  { key: 'cerf', label: 'WHITETAIL · 1883', slit: true },
  { key: 'orignal', label: 'BULL MOOSE · 1879', slit: true },
  { key: 'ours', label: 'BLACK BEAR · 1886', slit: false },
  { key: 'sanglier', label: 'WILD BOAR · 1888', slit: false },
]

/** From the shield's point round to it again, in half sizes: each curve's control point and its end. */
const SHIELD = [
  [0.55, -0.92, 0.92, -0.45],
  [1.05, -0.05, 0.88, 0.35],
  [0.98, 0.78, 0.62, 1],
  [0.3, 0.86, 0, 0.98],
  [-0.3, 0.86, -0.62, 1],
  [-0.98, 0.78, -0.88, 0.35],
  [-1.05, -0.05, -0.92, -0.45],
  [-0.55, -0.92, 0, -1],
]
const BOARD = { depth: 0.022, bevelThickness: 0.008, bevelSize: 0.012, bevelSegments: 2, curveSegments: 4 }
const PANEL = { depth: 0.004, bevelThickness: 0.002, bevelSize: 0.004, bevelSegments: 1, curveSegments: 3 }

export function buildTrophyHead(variant: number): Group {
  const { key, label, slit } = TROPHY_HEADS[variant]
  const b = furnitureBuilder(8200 + variant)
  const { plaque } = addTrophyHead(b, key, { slit })
  addTrophyPlaque(b, ...plaque, label)
  return finishFurniture(b, 'tête de trophée', { wall: true })
}

function addTrophyPlaque(
  b: FurnitureBuilder,
  width: number,
  height: number,
  y: number,
  label?: string,
): void {
  const [X, Y] = [width / 2, height / 2]
  const outline = new Shape().moveTo(0, -Y)
  for (const [cx, cy, x1, y1] of SHIELD) outline.quadraticCurveTo(cx * X, cy * Y, x1 * X, y1 * Y)
  // The outline is symmetric, so a half turn mirrors it without turning its faces inside out.
  const board = new ExtrudeGeometry(outline, BOARD).translate(0, y, 0.008).rotateY(Math.PI)
  const panel = new ExtrudeGeometry(outline, PANEL)
    .scale(0.8, 0.8, 1)
    .rotateY(Math.PI)
    .translate(0, y, -0.038)
  b.add(board, TROPHY_MATERIALS.varnish(), { y0: y - Y, y1: y + Y, dark: 0.7 })
  b.add(panel, TROPHY_MATERIALS.varnish(), { y0: y - Y, y1: y + Y, dark: 0.55 })
  // On the panel's face: any deeper, and the panel's point would cut through the lettering.
  if (label)
    b.add(new BoxGeometry(0.11, 0.028, 0.004).translate(0, y - 0.8 * Y, -0.044), labelMaterial(label))
}

function labelMaterial(label: string): MeshStandardMaterial {
  return finalMaterial(`final:meuble:plaque-laiton:${label}`, () => {
    const map = canvasTexture(`plaque-laiton:${label}`, 64, 16, (ctx, w, h) => {
      ctx.fillStyle = '#9a7a34'
      ctx.fillRect(0, 0, w, h)
      ctx.strokeStyle = '#5a4416'
      ctx.strokeRect(1.5, 1.5, 61, 13)
      ctx.fillStyle = '#3a2a0c'
      ctx.font = '8px serif'
      ctx.textAlign = 'center'
      ctx.fillText(label, w / 2, 11, w - 6)
    })
    return new MeshStandardMaterial({ map, roughness: 0.3, metalness: 0.7, envMapIntensity: 0.4 })
  })
}
