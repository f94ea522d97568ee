// What can happen to the window in the middle of a fight must not cost the player his game.
import { saveCurrentGame } from './etat/partie'
import { leaveFor } from './interface/chargement'
import { positionDe } from './recit/voyage'
import type { Jeu } from './types'

export function parerAuxIncidents(jeu: Jeu): void {
  addEventListener('blur', () => {
    if (jeu.pret && !jeu.ui.open && !jeu.cine && !jeu.busy && !jeu.P.life.dead) void jeu.pause()
  })
  // What lived on the graphics card is gone: the map is built again, with Dada where he stood.
  jeu.P.vp.renderer.domElement.addEventListener('webglcontextlost', () => {
    if (!jeu.pret) return
    jeu.pret = false
    if (!jeu.P.life.dead) saveCurrentGame({ ...jeu.p, arrivee: { ...positionDe(jeu), carte: jeu.carte } })
    leaveFor(`carte=${encodeURIComponent(jeu.carte)}`)
  })
}
