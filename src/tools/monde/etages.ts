// The floors of an interior: which of them are drawn, how high their walls stand, and the panel that says so.
import { clamp } from '../../shared/maths'
import { setFloorView, setWallsLow } from '../../world/interior'
import { bouton, coche, el, parId, remplir } from '../elements'
import type { ViewerState } from './types'

export function setFloor(S: ViewerState, id: string | null, cut = S.floor.cut): void {
  S.floor.sel = id
  S.floor.cut = cut
  renderFloorsPanel(S)
}

export function setLowWalls(S: ViewerState, on: boolean): void {
  S.floor.low = on
  renderFloorsPanel(S)
}

export function stepFloor(S: ViewerState, delta: number): void {
  const floors = S.world?.floors ?? []
  if (!floors.length) return
  const rang = floors.findIndex(({ id }) => id === S.floor.sel)
  setFloor(S, floors[clamp(Math.max(0, rang) + delta, 0, floors.length - 1)].id)
}

/** Also makes the world show what the panel says. */
export function renderFloorsPanel(S: ViewerState): void {
  const { world } = S
  const { sel, cut, low } = S.floor
  const panneau = parId('floors')
  panneau.hidden = !world?.floors.length
  if (!world?.floors.length) return
  setFloorView(world, sel, cut)
  setWallsLow(world, low)
  // The lamps keep their shadows until something moves under them: they must draw these walls anew.
  world.ombres = undefined

  const touche = (id: string | null, nom: string, ...suite: (Node | string)[]) => {
    const choix = bouton(nom, () => setFloor(S, id), { className: id === sel ? 'actif' : '' })
    choix.append(...suite)
    return choix
  }
  const mursBas = coche('murs bas', low, on => setLowWalls(S, on))
  mursBas.title = 'Murs ramenés à 1 m pour voir les pièces de haut (X)'
  remplir(
    panneau,
    el('h2', '', 'Étages'),
    ...world.floors
      .toReversed()
      .map(({ id, name, elevation }) => touche(id, name, ' ', el('span', 'aide', `${elevation} m`))),
    touche(null, 'Tous'),
    coche('couper au-dessus', cut, on => setFloor(S, sel, on)),
    mursBas,
  )
}
