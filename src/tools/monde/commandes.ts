// Toolbar, keyboard and mouse of the viewer. Moves read the place of a key, commands the letter on it.
import { bindBloomButton } from '../../effects/image/bloom'
import { bindReflectionsToggle } from '../../effects/water/miroirs'
import { renderMode } from '../../world/models/catalog'
import { estSaisie, parId } from '../elements'
import { basculerNotes, closeAsk, libeller, renderHelp, showFlash } from './ecran'
import { setLowWalls } from './etages'
import { moletter, tourner } from './navigation'
import { setFogDensity, setRetroLook, setShadowsOn, setTorchOn } from './reglages'
import type { Visionneuse } from './visionneuse'

interface Commande {
  /** Id of its button in the toolbar. */
  bouton?: string
  /** A letter, or the code of a key that has none. */
  touche?: string
  faire(v: Visionneuse): unknown
}

const COMMANDES: readonly Commande[] = [
  { bouton: 'mode', touche: 'v', faire: v => v.basculerMode() },
  { bouton: 'noteBtn', faire: v => v.setPlacing(!v.S.placing) },
  { touche: 'n', faire: v => v.noteAt(...v.viseur.cursorNdc()) },
  { bouton: 'notesBtn', touche: 'l', faire: basculerNotes },
  { bouton: 'back', faire: v => v.S.map?.parent && v.go({ to: v.S.map.parent, building: null, door: null }) },
  { bouton: 'pick', faire: v => v.openMapPicker() },
  { bouton: 'reload', touche: 'r', faire: v => v.reloadMap() },
  { bouton: 'rendu', touche: 'g', faire: v => v.toggleRenderMode() },
  { bouton: 'retro', touche: 'p', faire: v => setRetroLook(v, !v.S.retro) },
  { bouton: 'fog', touche: 'b', faire: v => setFogDensity(v, v.S.fog === 'dense' ? 'léger' : 'dense') },
  { bouton: 'torch', touche: 'f', faire: v => setTorchOn(v, !v.S.torch) },
  { bouton: 'shadows', touche: 'o', faire: v => setShadowsOn(v, !v.S.shadows) },
  { touche: 'm', faire: basculerVerrou },
  { touche: 'h', faire: basculerAide },
  { touche: 'x', faire: ({ S }) => setLowWalls(S, !S.floor.low) },
  { touche: 'e', faire: v => v.go(v.nearestDoorTarget()) },
  { touche: 'PageUp', faire: v => v.S.mode === 'walk' && v.stepFloor(1) },
  { touche: 'PageDown', faire: v => v.S.mode === 'walk' && v.stepFloor(-1) },
]

/** Keys that would scroll the page or move its focus. */
const RETENUES: ReadonlySet<string> = new Set(['Space', 'Tab', 'ArrowUp', 'ArrowDown', 'PageUp', 'PageDown'])
const [GAUCHE, DROIT] = [0, 2]
/** Pixels beyond which a press is a drag and no click. */
const GLISSE = 4
const DUREE_VITESSE = 900

export function brancherCommandes(v: Visionneuse): void {
  brancherBarre(v)
  brancherClavier(v)
  brancherSouris(v)
}

function brancherBarre(v: Visionneuse): void {
  for (const { bouton, faire } of COMMANDES) if (bouton) parId(bouton).onclick = () => void faire(v)
  // Space lifts the camera: it must not press the last button again.
  parId('toolbar').addEventListener('click', ({ target }) => {
    if (target instanceof HTMLButtonElement) target.blur()
  })
  libeller('rendu', `Rendu : ${renderMode()}`, renderMode() === 'final')
  bindReflectionsToggle(parId('reflets'))
  bindBloomButton(parId('bloom'))
}

function brancherClavier(v: Visionneuse): void {
  const { S } = v
  addEventListener('keydown', appui => {
    const { code, key, repeat, ctrlKey, metaKey, altKey } = appui
    if (estSaisie(appui.target)) return
    if (RETENUES.has(code)) appui.preventDefault()
    S.keys.add(code)
    if (repeat) return
    if (key === 'Escape') return renoncer(v)
    if (ctrlKey || metaKey || altKey) return
    const commande = COMMANDES.find(({ touche }) => touche === key.toLowerCase() || touche === code)
    if (!commande) return
    // Or the N would be the first letter of its own note.
    appui.preventDefault()
    commande.faire(v)
  })
  addEventListener('keyup', ({ code }) => S.keys.delete(code))
  addEventListener('blur', () => S.keys.clear())
}

function brancherSouris(v: Visionneuse): void {
  const { S, canvas } = v
  canvas.addEventListener('contextmenu', menu => menu.preventDefault())
  canvas.addEventListener('mousedown', ({ button, clientX: x, clientY: y }) => {
    closeAsk()
    S.drag = { button, x, y, moved: false }
  })
  addEventListener('mousemove', ({ clientX: x, clientY: y, movementX, movementY, target }) => {
    const { drag } = S
    // The labels let the mouse through to the canvas.
    Object.assign(S.mouse, { x, y, moved: true, over: target === canvas })
    if (drag && Math.hypot(x - drag.x, y - drag.y) > GLISSE) drag.moved = true
    if (S.locked || drag?.button === DROIT) tourner(S, movementX, movementY)
  })
  addEventListener('mouseup', ({ target }) => {
    const { drag } = S
    S.drag = null
    if (drag?.button === GAUCHE && !drag.moved && (target === canvas || S.locked)) {
      v.click(...v.viseur.cursorNdc())
    }
  })
  const surMolette = (cran: WheelEvent) => {
    cran.preventDefault()
    if (!cran.deltaY) return
    moletter(S, cran.deltaY)
    if (S.mode === 'fly') showFlash(`Vitesse : ${S.fly.speed.toFixed(1)} m/s`, DUREE_VITESSE)
  }
  canvas.addEventListener('wheel', surMolette, { passive: false })
  document.addEventListener('pointerlockchange', () => {
    S.locked = document.pointerLockElement === canvas
    parId('cross').hidden = !S.locked
  })
}

function renoncer(v: Visionneuse): void {
  v.notes.quitter()
  closeAsk()
  v.setPlacing(false)
}

async function basculerVerrou({ S, canvas }: Visionneuse): Promise<void> {
  if (S.locked) return document.exitPointerLock()
  try {
    await canvas.requestPointerLock()
  } catch {
    // Browsers refuse for a moment after Escape: the next M works.
  }
}

function basculerAide({ S }: Visionneuse): void {
  S.help = !S.help
  renderHelp(S)
}
