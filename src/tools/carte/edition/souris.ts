// The mouse on the canvas: it moves the view, and works with the current tool.
import type { MapItem } from '../../../world/types'
import { commitChange, snapshotMap } from '../document'
import { annoncer, etat, perime, requestRedraw, selection, surEtage } from '../etat'
import { typeDe } from '../mots'
import { terrainHeightAt } from '../toile/relief'
import { px, screenToWorld, zoomer } from '../toile/vue'
import type { Prise } from '../types'
import { aimanter, decale, estOuverture, etire, handleAt, hitTest, snapToWall } from './geometrie'
import { passerPinceau, rayonDuPinceau } from './pinceaux'
import { finishShape, memePoint, poserPoint, poserRectangle, selectItem } from './retouches'

/** Pixels that a hand may tremble during a click. */
const TREMBLEMENT = 3

export function brancherSouris(toile: HTMLCanvasElement): void {
  const situer = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = toile.getBoundingClientRect()
    viser(clientX - left, clientY - top)
  }
  toile.oncontextmenu = evenement => evenement.preventDefault()
  toile.ondblclick = finishShape
  toile.onmousedown = evenement => {
    situer(evenement)
    presser(evenement)
  }
  // Listened to on the window so that a drag goes on outside the canvas; with no button down, only
  // moves over the canvas count.
  addEventListener('mousemove', evenement => {
    if (evenement.target !== toile && !etat.mouse.down) return
    situer(evenement)
    glisser()
  })
  addEventListener('mouseup', evenement => {
    // Another button let go during a gesture does not end it.
    if (evenement.button === etat.mouse.button) relacher()
  })
  // Losing focus counts as a release, since the mouseup may go to another window.
  addEventListener('blur', relacher)
  const rouler = (evenement: WheelEvent) => {
    evenement.preventDefault()
    situer(evenement)
    zoomer(etat.mouse.sx, etat.mouse.sy, evenement.deltaY)
    // The flag is set directly because `requestRedraw` would also drop the event's computed
    // changes, which a move of the view leaves valid.
    perime.dessin = true
    annoncer('statut')
  }
  // Not passive, otherwise `preventDefault` would be ignored and the page could scroll.
  toile.addEventListener('wheel', rouler, { passive: false })
}

/** The brush's share of a frame. */
export function tenirPinceau(dt: number): void {
  const { mouse, space, pan } = etat
  // Only the left button paints, and not while the view is being moved.
  if (!mouse.down || mouse.button !== 0 || space || pan || !rayonDuPinceau()) return
  passerPinceau(dt)
  requestRedraw()
}

function viser(sx: number, sy: number): void {
  const { mouse, pan, cam } = etat
  // The camera is worked out from where the pan began, so small errors don't add up. It must move
  // before the conversion below, which depends on it.
  if (pan) {
    cam.x = pan.x - px(sx - pan.sx)
    cam.y = pan.y - px(sy - pan.sy)
  }
  const [wx, wy] = screenToWorld(sx, sy)
  Object.assign(mouse, { sx, sy, wx, wy })
}

function presser({ button, shiftKey, detail }: MouseEvent): void {
  const { mouse, cam, tool, toolType, brush } = etat
  // A second button pressed during a gesture is ignored, or it would overwrite the state of the
  // first.
  if (mouse.down) return
  // Shift is read at the press; the moves that follow don't update it.
  Object.assign(mouse, { down: true, button, shift: shiftKey })
  if (button !== 0 || etat.space) etat.pan = { sx: mouse.sx, sy: mouse.sy, x: cam.x, y: cam.y }
  else if (tool === 'select') saisir(mouse.wx, mouse.wy)
  else if (rayonDuPinceau()) {
    // One undo step for the whole stroke, however many frames it lasts.
    snapshotMap()
    etat.flatten = brush.mode === 'flatten' ? terrainHeightAt(etat.map.terrain, mouse.wx, mouse.wy) : null
  } else if (toolType) dessiner(toolType, detail > 1)
}

function saisir(x0: number, y0: number): void {
  const choisi = selection()
  // The handles of the selected item come before the hit test, so they can be seized even where
  // another item lies on top.
  const h = (choisi && surEtage(choisi) && handleAt(choisi, x0, y0)) || undefined
  const o = h ? choisi : hitTest(x0, y0)
  if (!h) selectItem(o?.id ?? null)
  // Each move starts again from this deep copy, so neither rounding nor snapping builds up along
  // the drag.
  etat.drag = o ? { o, h, x0, y0, orig: structuredClone(o), moved: false } : null
}

function dessiner(type: string, doubleClic: boolean): void {
  const point = aimanter(etat.mouse.wx, etat.mouse.wy)
  const geometrie = typeDe(type)?.geom
  if (geometrie === 'point') poserPoint(type, point)
  else if (geometrie === 'rect') etat.draw = { type, a: point, b: point }
  else {
    const pts = etat.draw && 'pts' in etat.draw ? etat.draw.pts : []
    // The second press of a double click usually falls on the same snapped point, which is not
    // added twice.
    if (!memePoint(point, pts.at(-1))) pts.push(point)
    etat.draw = { type, pts }
    // The `dblclick` that follows calls `finishShape` again, which finds no drawing and returns.
    if (doubleClic) finishShape()
  }
  requestRedraw()
}

function glisser(): void {
  const { drag, draw, mouse } = etat
  if (drag) tirer(drag)
  if (draw && 'b' in draw) draw.b = aimanter(mouse.wx, mouse.wy)
  if (drag || draw || etat.pan || rayonDuPinceau()) perime.dessin = true
  annoncer('statut')
}

/** The undo step is taken at the first real change: a mere click leaves the map and its history alone. */
function tirer(prise: Prise): void {
  const { o, x0, y0 } = prise
  // Once the drag has begun the threshold no longer applies, so the item can be brought back to
  // its start.
  if (!prise.moved && Math.hypot(etat.mouse.wx - x0, etat.mouse.wy - y0) < px(TREMBLEMENT)) return
  const tire = itemTire(prise)
  // With the grid on, many moves give the same item; they cost neither an undo step nor a redraw.
  if (JSON.stringify(tire) === JSON.stringify(o)) return
  if (!prise.moved) snapshotMap()
  prise.moved = true
  // Written into the same object, so the map and the current drag go on sharing it.
  Object.assign(o, tire)
  requestRedraw()
}

function itemTire({ orig, h, x0, y0 }: Prise): MapItem {
  const { wx, wy } = etat.mouse
  if (h) return { ...orig, ...etire(orig, h, aimanter(wx, wy)) }
  // The shift is snapped, not the position: with a grid of 1 m, an item at 2.3 dragged by 1.2 goes
  // to 3.3 and keeps its offset.
  const [dx, dy] = aimanter(wx - x0, wy - y0)
  if (!dx && !dy) return orig
  const item = { ...orig, ...decale(orig, dx, dy) }
  // Slid along its wall, a door keeps the side that it opens to.
  if (estOuverture(item) && snapToWall(item) && (item.rot! - (orig.rot ?? 0)) % 180 === 0)
    item.rot = orig.rot ?? 0
  return item
}

function relacher(): void {
  const { mouse, pan, drag, draw } = etat
  if (!mouse.down) return
  mouse.down = false
  etat.pan = etat.drag = null
  // A press that moved the view must not finish a rectangle or count as a brush stroke.
  if (pan) return
  if (drag?.moved) {
    commitChange(false)
    // A rectangle ends with the release. A drawing made of points has no `b` and waits for
    // `finishShape`.
    annoncer('panneau')
  } else if (draw && 'b' in draw) {
    etat.draw = null
    poserRectangle(draw.type, draw.a, draw.b)
  } else if (rayonDuPinceau()) {
    commitChange(false)
    annoncer('panneau')
  }
}
