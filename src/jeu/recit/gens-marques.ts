// The exclamation mark over whoever has something new to say.

import { Sprite, SpriteMaterial } from 'three'
import { canvas2d } from '../../shared/canvas'
import { canvasTexture } from '../../shared/texture'
import { passingThings } from '../../world/scene/passing'
import type { Jeu } from '../types'
import { estLibre } from './gens'

/** Metres above the head's bone, and by which it bobs; and so near to the lens it would fill the picture. */
const MARQUE = { hauteur: 0.62, danse: 0.05, pres: 2 }

let matiere: SpriteMaterial | null = null

export function exclam(jeu: Jeu, step: number): void {
  const { group } = jeu.W
  const { state, vp } = jeu.P
  jeu.exT = (jeu.exT ?? 0) + step
  jeu.marks ??= new Map()
  for (const p of state.people?.list ?? []) {
    let marque = jeu.marks.get(p)
    if (!estLibre(p) || !jeu.aDire(p)) {
      marque?.removeFromParent()
      jeu.marks.delete(p)
      continue
    }
    if (!marque) {
      marque = exclamationSprite()
      passingThings(jeu.W).add(marque)
      jeu.marks.set(p, marque)
    }
    marque.position.setFromMatrixPosition(p.c.bones.head.matrixWorld)
    marque.position.y += MARQUE.hauteur + MARQUE.danse * Math.sin(3 * jeu.exT + p.x)
    const pres = marque.position.distanceTo(vp.camera.position) < MARQUE.pres
    marque.visible = !jeu.ui.open && !pres && !state.bystanders?.hides(p.c)
    group.worldToLocal(marque.position)
  }
}

export function exclamationSprite(): Sprite {
  matiere ??= new SpriteMaterial({ map: peindre(), fog: false, transparent: true, alphaTest: 0.5 })
  const sprite = new Sprite(matiere)
  sprite.scale.set(0.2, 0.4, 1)
  sprite.renderOrder = 10
  return sprite
}

function peindre() {
  const { canvas, ctx } = canvas2d(8, 16)
  ctx.fillStyle = '#000'
  ctx.fillRect(1, 0, 6, 11)
  ctx.fillRect(1, 12, 6, 4)
  ctx.fillStyle = '#ffd24a'
  ctx.fillRect(2, 1, 4, 9)
  ctx.fillRect(2, 13, 4, 2)
  return canvasTexture(canvas, { filter: 'pixels' })
}
