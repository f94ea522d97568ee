// Tables, chairs and the kitchen on the looking page: many pieces on one sheet, each filling its cell.
import {
  AmbientLight,
  Box3,
  Color,
  DirectionalLight,
  type Group,
  PerspectiveCamera,
  Scene,
  Sphere,
  Vector3,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { installGpuPainter } from '../../world/textures/painter'
import { SEATING_MODELS } from '../assises'
import { KITCHEN_MODELS } from '../cuisine'

const MODELES = { ...SEATING_MODELS, ...KITCHEN_MODELS }
const CELLULE = 400
const COLONNES = 4
/** From the piece towards the eye. */
const RECUL = new Vector3(-0.35, 0.5, -1).normalize()
/** Rods and chains above this height are left out of the frame. */
const PLAFOND = 2.7

function cadrer(piece: Group): PerspectiveCamera {
  const boite = new Box3().setFromObject(piece)
  boite.max.y = Math.min(boite.max.y, PLAFOND)
  const { center, radius } = boite.getBoundingSphere(new Sphere())
  const camera = new PerspectiveCamera(25, 1, radius, 10 * radius)
  camera.position.copy(center).addScaledVector(RECUL, 3.9 * radius)
  camera.lookAt(center)
  return camera
}

export default {
  cuisine: {
    texte: 'tables, chairs and kitchen furniture, each in a cell of its own',
    exemple: 'meubles=table:0;piano;poêle;bocaux:1',
    async montrer(question, renderer) {
      installGpuPainter(renderer)
      const pieces = (question.get('meubles') ?? 'poêle').split(';').map(texte => {
        const [sorte, variante = 0] = texte.split(':')
        return MODELES[`furniture/${sorte}`]({ variant: Number(variante) }) as Group
      })
      // the painter fills its canvases once this turn is over
      await Promise.resolve()
      const soleil = new DirectionalLight('#fff2dc', 2.6)
      soleil.position.set(-1, 2, -2)
      const scene = new Scene().add(soleil, new AmbientLight('#ffffff', 1.8))
      scene.background = new Color('#4a4e54')
      const { canvas, ctx } = canvas2d(COLONNES * CELLULE, Math.ceil(pieces.length / COLONNES) * CELLULE)
      renderer.setSize(CELLULE, CELLULE)
      for (const [i, piece] of pieces.entries()) {
        renderer.render(scene.add(piece), cadrer(piece))
        ctx.drawImage(renderer.domElement, (i % COLONNES) * CELLULE, Math.floor(i / COLONNES) * CELLULE)
        scene.remove(piece)
      }
      return { image: canvas }
    },
  },
} satisfies Planche
