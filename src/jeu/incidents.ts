// What can happen to the window in the middle of a fight must not cost the player his game.
import { CLE_PARTIE, saveCurrentGame } from './etat/partie'
import { leaveFor } from './interface/chargement'
import { positionDe } from './recit/voyage'
import type { Jeu } from './types'

export function parerAuxIncidents(jeu: Jeu): void {
  addEventListener('blur', () => {
    if (jeu.pret && !jeu.ui.open && !jeu.cine && !jeu.busy && !jeu.P.life.dead) void jeu.pause()
  })
  // The game goes on in another window: this one's state of it is old, and must not be written over the new one.
  addEventListener('storage', ({ key }) => {
    if (key !== CLE_PARTIE || !enCours(jeu)) return
    jeu.pret = false
    leaveFor('titre')
  })
  // What lived on the graphics card is gone: the map is built again, with Dada where he stood.
  jeu.P.vp.renderer.domElement.addEventListener('webglcontextlost', () => {
    if (!enCours(jeu)) return
    jeu.pret = false
    if (!jeu.P.life.dead) saveCurrentGame({ ...jeu.p, arrivee: { ...positionDe(jeu), carte: jeu.carte } })
    leaveFor(`carte=${encodeURIComponent(jeu.carte)}`)
  })
}

/** Also under the chapter's card, but neither while the map loads nor when the page is leaving. */
const enCours = ({ pret, ui }: Jeu) => pret || !!ui.open
