// The door's worker: draws the animation on a canvas that the page has handed over, while the page builds its map.
import type { DoorCadence, DoorOrder, DoorWorkerMessage } from './messages'
import { type DoorScene, scenePorte } from './porte-scene'
import { DOOR_DURATION, DOOR_TIMELINE, horloge } from './temps'

/** Milliseconds between two pictures: every second refresh of a 60 Hz screen, and what counts as slow. */
const INTERVALLE = 1000 / 30 - 4
const LENT = 50

const charge = horloge()
const dire = (message: DoorWorkerMessage) => postMessage(message)
/**
 * Some workers have no `requestAnimationFrame`; a 16 ms timer then stands in for it.
 */
const bientot = (suite: () => void) =>
  'requestAnimationFrame' in globalThis ? requestAnimationFrame(suite) : setTimeout(suite, 16)

let scene: DoorScene | null = null
let debut = 0
let finie = false
const secondes = () => (horloge() - debut) / 1000

addEventListener('message', ({ data }: MessageEvent<DoorOrder>) => {
  // Catches what fails while an order is carried out. Pictures drawn later run outside it, and
  // their errors reach the page through the worker's `onerror`.
  try {
    obeir(data)
  } catch (erreur) {
    dire({ type: 'erreur', message: erreur instanceof Error ? erreur.message : String(erreur) })
  }
})

function obeir(ordre: DoorOrder): void {
  if (ordre.type === 'init') {
    const { toile, d, w, h, effet, images } = ordre
    scene = scenePorte(toile, d, {
      w,
      h,
      effet: effet !== false,
      garder: !!images,
      contexte: () => dire({ type: 'pret' }),
    })
    // The first picture is drawn before the clock is read, so that its cost doesn't eat into the
    // animation.
    scene.rendre(0)
    debut = horloge()
    dire({ type: 'debut', debut, charge, profil: scene.profil.map(([label, ms]) => [label, Math.round(ms)]) })
    paceDoorFrames(toile, images ?? [])
  } else if (ordre.type === 'taille') {
    scene?.taille(ordre.w, ordre.h)
    // A canvas that changes its size is cleared.
    if (finie) scene?.rendre(secondes())
  } else if (ordre.type === 'liberer') {
    scene?.liberer()
    // With no scene, the loops for the pictures stop at their next turn.
    scene = null
    dire({ type: 'libere' })
  }
}

function paceDoorFrames(toile: OffscreenCanvas, captures: number[]): void {
  const origine = performance.timeOrigin
  const cadence: DoorCadence = { images: 0, pire: 0, lentes: 0, lents: [] }
  let avant: number | null = null
  const image = () => {
    if (!scene) return
    const maintenant = horloge()
    const t = (maintenant - debut) / 1000
    if (avant !== null) {
      const intervalle = maintenant - avant
      // At 60 Hz a gap of 16.7 ms is skipped and one of 33.3 ms is drawn, the limit being about
      // 29.3. The picture that reaches the end is drawn whatever the gap.
      if (intervalle < INTERVALLE && t < DOOR_DURATION) return void bientot(image)
      cadence.pire = Math.max(cadence.pire, Math.round(intervalle))
      // `push` returns the new length, so `lentes` is always the number of entries in `lents`.
      if (intervalle > LENT)
        cadence.lentes = cadence.lents.push([Math.round(avant - origine), Math.round(intervalle)])
    }
    avant = maintenant
    cadence.images++
    scene.rendre(Math.min(t, DOOR_DURATION))
    // With no captures left, the comparison with undefined is false. One picture serves one
    // capture at most; `t` is its real time.
    if (t >= captures[0]) capturer(toile, captures.shift()!, t)
    finie = t >= DOOR_DURATION
    if (!finie) return void bientot(image)
    dire({ type: 'fin', origine, ...cadence })
    decouvrir()
  }
  bientot(image)
}

/**
 * Goes on past `DOOR_DURATION` while the page is uncovered, at every refresh and outside the
 * cadence already reported.
 */
function decouvrir(): void {
  const t = secondes()
  scene?.rendre(t)
  if (scene && t < DOOR_TIMELINE.decouvre[1]) bientot(decouvrir)
}

function capturer(toile: OffscreenCanvas, t: number, vrai: number): void {
  // A capture that fails is dropped without stopping the animation.
  toile.convertToBlob().then(
    blob => dire({ type: 'image', t, vrai, blob }),
    () => {},
  )
}
