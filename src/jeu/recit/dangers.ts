// Where Dada can't stay: mist that burns, and the unseen barriers that hold him until he carries what the story needs.
import type { PositionXZ } from '../../engine/types'
import { DEGREES, pointInPolygon } from '../../shared/maths'
import type { MapItem } from '../../world/types'
import { translate } from '../etat/langue'
import { hasItem } from '../etat/partie'
import type { Jeu } from '../types'
import { BOX_SIDE, inTriggerBox } from './presence'

/** Hit points a second, and seconds between two notes. */
const MIST_DAMAGE = 2
const RAPPEL = 8
/** Metres outside a barrier at which he is put. */
const RECUL = 0.45

export function mist(jeu: Jeu, step: number): void {
  const { P, p } = jeu
  const { x, z } = P.dada.root.position
  const zone = jeu.dangers.find(({ pts }) => pointInPolygon(pts!, x, z))
  if (!zone || P.life.dead) {
    jeu.mistT = 0
    return
  }
  for (jeu.mistT += step; jeu.mistT >= 1; jeu.mistT--) {
    P.life.set(P.life.hp - MIST_DAMAGE)
    if (p.temps - (jeu.mistSaid ?? -Infinity) <= RAPPEL) continue
    jeu.mistSaid = p.temps
    P.note(translate('{zone} : ça brûle la gorge', { zone: translate(zone.name) || translate('Brume') }))
  }
}

/** True when one pushed him back on this frame, and says so. */
export function barrage(jeu: Jeu): boolean {
  const trigger = repousser(jeu)
  if (!trigger) return false
  jeu.ui.prompt(null)
  jeu.run({ trigger })
  return true
}

/** Puts him out of the barrier in which he stands, and answers which. */
export function repousser(jeu: Jeu): MapItem | undefined {
  const { dada, world, state } = jeu.P
  const { position } = dada.root
  const trigger = barriereEn(jeu, position)
  if (!trigger) {
    jeu.free ??= { x: 0, z: 0 }
    jeu.free.x = position.x
    jeu.free.z = position.z
    return
  }
  if (!jeu.free || barriereEn(jeu, jeu.free)) jeu.free = pushOutOfBox(trigger, position)
  const { x, z } = jeu.free
  position.set(x, world.ground(x, z), z)
  state.vel.set(0, 0, 0)
  return trigger
}

function barriereEn(jeu: Jeu, { x, z }: PositionXZ): MapItem | undefined {
  return jeu.triggers.find(
    item =>
      item.kind === 'barrage' &&
      inTriggerBox(item, x, z) &&
      jeu.here(item) &&
      !(item.requis && hasItem(jeu.p, item.requis)),
  )
}

/** Through its nearest side. */
export function pushOutOfBox(box: MapItem, point: PositionXZ): PositionXZ {
  const a = (box.rot ?? 0) * DEGREES
  const [cos, sin] = [Math.cos(a), Math.sin(a)]
  const [dx, dz] = [point.x - box.x, point.z - box.y]
  const [w, d] = [(box.w ?? BOX_SIDE) / 2, (box.d ?? BOX_SIDE) / 2]
  let [c, l] = [dx * cos + dz * sin, dz * cos - dx * sin]
  if (w - Math.abs(c) < d - Math.abs(l)) c = (Math.sign(c) || 1) * (w + RECUL)
  else l = (Math.sign(l) || 1) * (d + RECUL)
  return { x: box.x + c * cos - l * sin, z: box.y + c * sin + l * cos }
}
